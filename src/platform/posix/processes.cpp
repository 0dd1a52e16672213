// Time, threads and processes.
#include <fcntl.h>
#include <poll.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cctype>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>
#include <string>
#include <thread>
#include <utility>

#include "platform/platform.h"

namespace kalep::platform
{

// ---- Time --------------------------------------------------------------------------------------------

namespace
{

u32 system_ticks()
{
    using namespace std::chrono;
    return static_cast<u32>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void system_sleep(u64 microseconds)
{
    std::this_thread::sleep_for(std::chrono::microseconds(microseconds));
}

constexpr Clock SYSTEM_CLOCK = {system_ticks, system_sleep};
constinit std::atomic<const Clock*> current_clock = &SYSTEM_CLOCK;

} // namespace

u32 ticks()
{
    return current_clock.load(std::memory_order_relaxed)->ticks();
}

void sleep(u32 milliseconds)
{
    current_clock.load(std::memory_order_relaxed)->sleep(u64{1000} * milliseconds);
}

void nap()
{
    current_clock.load(std::memory_order_relaxed)->sleep(100);
}

void replace_clock(const Clock* clock)
{
    current_clock = clock ? clock : &SYSTEM_CLOCK;
}

// ---- Processes ---------------------------------------------------------------------------------------

u32 process_id()
{
    return static_cast<u32>(getpid());
}

bool process_ends()
{
    return false;
}

// The handle is a descriptor of the process or, where the system has none, of its status file. Neither ever
// stands for a later process of the same number.
Process::Process(u32 id) : handle_(syscall(SYS_pidfd_open, id, 0))
{
    if (handle_ < 0 && errno == ENOSYS)
        handle_ = open(("/proc/" + std::to_string(id) + "/stat").c_str(), O_RDONLY | O_CLOEXEC);
}

Process::~Process()
{
    if (handle_ >= 0) close(handle_);
}

Process::Process(Process&& other) noexcept : handle_(std::exchange(other.handle_, -1)) {}

Process& Process::operator=(Process&& other) noexcept
{
    std::swap(handle_, other.handle_);
    return *this;
}

bool Process::lives() const
{
    if (handle_ < 0) return false;
    pollfd watched = {static_cast<int>(handle_), POLLIN, 0};
    poll(&watched, 1, 0);
    if (!watched.revents) return true;

    // The process has ended, or this is its status file, which can always be read: "17 (name) S ...".
    char text[128];
    const ssize_t length = pread(handle_, text, sizeof text, 0);
    if (length <= 0) return false;
    const std::string_view status(text, length);
    const std::size_t name_end = status.rfind(')');
    return name_end + 2 < status.size() && status[name_end + 2] != 'Z' && status[name_end + 2] != 'X';
}

namespace
{

// 0 when there is no such process, or the system hides those of other users.
u64 start_of(u32 id)
{
    std::ifstream file("/proc/" + std::to_string(id) + "/stat");
    std::string status;
    std::getline(file, status, '\0'); // doesn't throw when the process ends in this moment
    // "17 (name) S ...": a name may hold anything, also blanks and parentheses.
    std::istringstream fields(status.substr(status.rfind(')') + 1));
    std::string start;
    for (int field = 3; field <= 22; ++field) fields >> start;
    return std::strtoull(start.c_str(), nullptr, 10);
}

} // namespace

u64 process_start()
{
    return start_of(process_id());
}

bool may_live(u32 id, u64 start)
{
    const u64 now = start_of(id);
    return (now == start || now == 0) && Process(id).lives();
}

u32 find_process(std::span<const std::string_view> names)
{
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator("/proc", ignored)) {
        const u32 id = static_cast<u32>(std::atoi(entry.path().filename().c_str()));
        if (id == 0) continue;
        std::string program; // its first 15 characters
        std::getline(std::ifstream(entry.path() / "comm"), program);
        std::ranges::transform(program, program.begin(), [](unsigned char c) { return std::toupper(c); });
        const bool wanted =
            std::ranges::any_of(names, [&](auto name) { return program.find(name) != program.npos; });
        if (wanted && Process(id).lives()) return id;
    }
    return 0;
}

} // namespace kalep::platform
