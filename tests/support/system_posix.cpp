#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <utility>

#include <spawn.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <ucontext.h>
#include <unistd.h>

#include "support/system.h"

namespace kalep::test
{

namespace
{

// For named objects and settings.
void use_place(const std::string& place)
{
    for (const char* variable : {"KALEP_SHARED_DIR", "KALEP_CONFIG_DIR", "XDG_CONFIG_HOME"})
        setenv(variable, place.c_str(), 1);
}

} // namespace

// The library is loaded before main: only a program started anew has a place of its own from the beginning.
// The first one stays to clear that place, also after a crash. To debug the tests, set KALEP_SHARED_DIR to an
// empty folder yourself: then there is only one program.
void isolate(char** arguments)
{
    if (const char* own_place = std::getenv("KALEP_SHARED_DIR")) return use_place(own_place);
    char place[] = "/dev/shm/kalep-tests-XXXXXX";
    if (!mkdtemp(place)) std::abort();

    static pid_t tests;
    tests = fork();
    if (tests == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        use_place(place);
        execv(own_program().c_str(), arguments);
        _exit(127);
    }
    for (const int ending : {SIGINT, SIGTERM}) std::signal(ending, [](int signal) { ::kill(tests, signal); });
    int status = 0;
    waitpid(tests, &status, 0);
    std::filesystem::remove_all(place);
    if (WIFEXITED(status)) std::exit(WEXITSTATUS(status));
    std::fprintf(stderr, "The tests broke off: %s\n", strsignal(WTERMSIG(status)));
    std::exit(128 + WTERMSIG(status));
}

std::string own_program()
{
    return std::filesystem::read_symlink("/proc/self/exe");
}

void open_window() {}

// ---- Children ------------------------------------------------------------------------------------------

Child::Child(const std::string& program, const std::vector<std::string>& arguments)
{
    std::vector<char*> all = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments) all.push_back(const_cast<char*>(argument.c_str()));
    all.push_back(nullptr);
    pid_t id;
    if (posix_spawn(&id, program.c_str(), nullptr, nullptr, all.data(), environ) != 0) return;
    id_ = static_cast<u32>(id);
    handle_ = id;
}

Child::~Child()
{
    kill();
    wait();
}

u32 Child::id() const
{
    return id_;
}

// The exit code stays uncollected until wait().
void Child::kill()
{
    if (handle_ < 0) return;
    ::kill(handle_, SIGKILL);
    siginfo_t ignored;
    waitid(P_PID, handle_, &ignored, WEXITED | WNOWAIT);
}

int Child::wait()
{
    if (handle_ < 0) return -1;
    int status = 0;
    waitpid(std::exchange(handle_, -1), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// ---- Steps ---------------------------------------------------------------------------------------------

namespace
{

const std::function<void()>* between = nullptr;

void trap(int, siginfo_t*, void* context)
{
    constexpr int SINGLE_STEP = 0x100;
    greg_t& flags = static_cast<ucontext_t*>(context)->uc_mcontext.gregs[REG_EFL];
    flags = between ? flags | SINGLE_STEP : flags & ~SINGLE_STEP;
    if (between) (*between)();
}

} // namespace

void between_instructions(const std::function<void()>& other, const std::function<void()>& body)
{
    struct sigaction action = {}, old;
    action.sa_sigaction = trap;
    action.sa_flags = SA_SIGINFO;
    sigaction(SIGTRAP, &action, &old);
    between = &other;
    std::raise(SIGTRAP);
    body();
    between = nullptr;
    sigaction(SIGTRAP, &old, nullptr);
}

// ---- Settings ------------------------------------------------------------------------------------------

namespace
{

std::filesystem::path settings_file(platform::Settings where)
{
    if (where == platform::Settings::machine) return std::string(getenv("KALEP_CONFIG_DIR")) + "/kalep.conf";
    return std::string(getenv("XDG_CONFIG_HOME")) + "/kalep/libopt.conf";
}

} // namespace

void write_setting(platform::Settings where, std::string_view name, u32 value)
{
    write_text_setting(where, name, std::to_string(value));
}

void write_text_setting(platform::Settings where, std::string_view name, std::string_view text)
{
    remove_setting(where, name);
    std::filesystem::create_directories(settings_file(where).parent_path());
    std::ofstream(settings_file(where), std::ios::app) << name << '=' << text << '\n';
}

void remove_setting(platform::Settings where, std::string_view name)
{
    std::ifstream file(settings_file(where));
    std::string others;
    for (std::string line; std::getline(file, line);)
        if (!line.starts_with(std::string(name) + '=')) others += line + '\n';
    if (file.is_open()) std::ofstream(settings_file(where)) << others;
}

} // namespace kalep::test
