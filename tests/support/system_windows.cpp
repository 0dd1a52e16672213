#include <windows.h>

#include <cstdlib>
#include <utility>

#include "support/system.h"

namespace kalep::test
{

// ---- The library's surroundings ------------------------------------------------------------------------
// It is a part of this program, no DLL: the program tells it what the system would.

namespace
{

void NTAPI tell_thread_end(void*, DWORD reason, void*)
{
    if (reason == DLL_THREAD_DETACH) platform::on_thread_end();
}
[[gnu::used, gnu::section(".CRT$XLE")]] const PIMAGE_TLS_CALLBACK thread_callback = tell_thread_end;

constexpr const char* USER_KEY = "Software\\kalep-tests\\user";
constexpr const char* MACHINE_KEY = "Software\\kalep-tests\\machine";

// This process takes a key of the user for another root of the registry.
void replace_root(HKEY root, const char* name)
{
    HKEY key;
    if (RegCreateKeyA(HKEY_CURRENT_USER, name, &key) != ERROR_SUCCESS) std::abort();
    RegOverridePredefKey(root, key);
    RegCloseKey(key);
}

} // namespace

// Test runs take turns: named objects belong to all programs of a session.
void isolate(char**)
{
    static const platform::NamedMutex turn = platform::NamedMutex::create("kalep-tests");
    if (!std::getenv("KALEP_TEST_CHILD")) {
        turn.lock(platform::NO_LIMIT);
        SetEnvironmentVariableA("KALEP_TEST_CHILD", "1");
        RegDeleteTreeA(HKEY_CURRENT_USER, "Software\\kalep-tests");
    }
    replace_root(HKEY_LOCAL_MACHINE, MACHINE_KEY);
    replace_root(HKEY_CURRENT_USER, USER_KEY);

    if (!platform::on_load()) std::abort();
}

std::string own_program()
{
    char path[MAX_PATH];
    return {path, GetModuleFileNameA(nullptr, path, sizeof path)};
}

void open_window()
{
    CreateWindowA("STATIC", "kalep", WS_OVERLAPPED, 0, 0, 1, 1, nullptr, nullptr, nullptr, nullptr);
}

// ---- Children ------------------------------------------------------------------------------------------

namespace
{

HANDLE system_handle(std::intptr_t handle)
{
    return reinterpret_cast<HANDLE>(handle);
}

} // namespace

Child::Child(const std::string& program, const std::vector<std::string>& arguments)
{
    std::string command = '"' + program + '"';
    for (const std::string& argument : arguments) command += " \"" + argument + '"';
    STARTUPINFOA startup = {};
    startup.cb = sizeof startup;
    PROCESS_INFORMATION process;
    // The child inherits no handles: they would keep named objects alive.
    if (!CreateProcessA(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup,
                        &process))
        return;
    CloseHandle(process.hThread);
    handle_ = reinterpret_cast<std::intptr_t>(process.hProcess);
    id_ = process.dwProcessId;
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

void Child::kill()
{
    if (handle_ == -1) return;
    TerminateProcess(system_handle(handle_), static_cast<UINT>(-1));
    WaitForSingleObject(system_handle(handle_), INFINITE);
}

int Child::wait()
{
    if (handle_ == -1) return -1;
    const HANDLE process = system_handle(std::exchange(handle_, -1));
    DWORD code;
    WaitForSingleObject(process, INFINITE);
    GetExitCodeProcess(process, &code);
    CloseHandle(process);
    return static_cast<int>(code);
}

// ---- Steps ---------------------------------------------------------------------------------------------

namespace
{

const std::function<void()>* between = nullptr;

LONG NTAPI trap(EXCEPTION_POINTERS* exception)
{
    if (exception->ExceptionRecord->ExceptionCode != EXCEPTION_SINGLE_STEP) return EXCEPTION_CONTINUE_SEARCH;
    constexpr DWORD SINGLE_STEP = 0x100;
    DWORD& flags = exception->ContextRecord->EFlags;
    flags = between ? flags | SINGLE_STEP : flags & ~SINGLE_STEP;
    if (between) (*between)();
    return EXCEPTION_CONTINUE_EXECUTION;
}

} // namespace

void between_instructions(const std::function<void()>& other, const std::function<void()>& body)
{
    void* const handler = AddVectoredExceptionHandler(1, trap);
    between = &other;
    RaiseException(EXCEPTION_SINGLE_STEP, 0, 0, nullptr);
    body();
    between = nullptr;
    RemoveVectoredExceptionHandler(handler);
}

// ---- Settings ------------------------------------------------------------------------------------------

namespace
{

struct Place {
    HKEY root;
    const char* key;
};

Place place_of(platform::Settings where)
{
    switch (where) {
    case platform::Settings::user:
        return {HKEY_CURRENT_USER, "Software\\ZAVOR\\KALEP\\LIBOPT"};
    case platform::Settings::machine:
        return {HKEY_LOCAL_MACHINE, "Software\\ZAVOR\\KALEP"};
    case platform::Settings::pgdock:
        return {HKEY_CURRENT_USER, "Software\\ZAVOR\\Pgdockctrl\\Node0"};
    case platform::Settings::visorel:
        return {HKEY_CURRENT_USER, "Software\\ZAVOR\\Visorel\\Menu\\File\\InOut"};
    }
    std::abort();
}

void write_value(platform::Settings where, std::string_view name, DWORD type, const void* data, DWORD size)
{
    const auto [root, key] = place_of(where);
    RegSetKeyValueA(root, key, std::string(name).c_str(), type, data, size);
}

} // namespace

void write_setting(platform::Settings where, std::string_view name, u32 value)
{
    write_value(where, name, REG_DWORD, &value, sizeof value);
}

void write_text_setting(platform::Settings where, std::string_view name, std::string_view text)
{
    const std::string terminated(text);
    write_value(where, name, REG_SZ, terminated.c_str(), terminated.size() + 1);
}

void remove_setting(platform::Settings where, std::string_view name)
{
    const auto [root, key] = place_of(where);
    RegDeleteKeyValueA(root, key, std::string(name).c_str());
}

} // namespace kalep::test
