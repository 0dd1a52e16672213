// Time, threads and processes.
#include <windows.h>

#include <algorithm>
#include <atomic>
#include <string>
#include <utility>

#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

constexpr DWORD HIGH_RESOLUTION = 2; // a flag that older headers lack, and systems before Windows 10

// Sleep() ends with a tick of the system's clock, up to 16 ms too late. A timer of each sleep's own needs no
// care when threads end or the library is unloaded, and costs some microseconds.
void system_sleep(u64 microseconds)
{
    HANDLE timer =
        CreateWaitableTimerExW(nullptr, nullptr, HIGH_RESOLUTION, TIMER_MODIFY_STATE | SYNCHRONIZE);
    if (!timer) return Sleep(static_cast<DWORD>((microseconds + 999) / 1000));
    LARGE_INTEGER due;
    due.QuadPart = -10 * static_cast<LONGLONG>(microseconds); // from now on, in steps of 100 ns
    SetWaitableTimer(timer, &due, 0, nullptr, nullptr, FALSE);
    WaitForSingleObject(timer, INFINITE);
    CloseHandle(timer);
}

constexpr Clock SYSTEM_CLOCK = {[] { return u32{GetTickCount()}; }, system_sleep};
constinit std::atomic<const Clock*> current_clock = &SYSTEM_CLOCK;

constexpr std::intptr_t NO_HANDLE = -1; // which the system takes for the calling process

// Found by its name: whoever links ntdll gets functions of C from it, too.
const auto shutdown_in_progress = reinterpret_cast<BOOLEAN(NTAPI*)()>(
    reinterpret_cast<void*>(GetProcAddress(GetModuleHandleA("ntdll"), "RtlDllShutdownInProgress")));

} // namespace

u32 ticks()
{
    return current_clock.load()->ticks();
}

void sleep(u32 milliseconds)
{
    current_clock.load()->sleep(u64{1000} * milliseconds);
}

void nap()
{
    current_clock.load()->sleep(100);
}

void replace_clock(const Clock* clock)
{
    current_clock = clock ? clock : &SYSTEM_CLOCK;
}

u32 thread_id()
{
    return GetCurrentThreadId();
}

u32 process_id()
{
    return GetCurrentProcessId();
}

bool process_ends()
{
    return shutdown_in_progress();
}

// ---- Watched processes ---------------------------------------------------------------------------------

Process::Process(u32 id)
{
    if (HANDLE process = OpenProcess(SYNCHRONIZE, FALSE, id))
        handle_ = reinterpret_cast<std::intptr_t>(process);
}

Process::~Process()
{
    if (handle_ != NO_HANDLE) CloseHandle(reinterpret_cast<HANDLE>(handle_));
}

Process::Process(Process&& other) noexcept : handle_(std::exchange(other.handle_, NO_HANDLE)) {}

Process& Process::operator=(Process&& other) noexcept
{
    std::swap(handle_, other.handle_);
    return *this;
}

bool Process::lives() const
{
    return handle_ != NO_HANDLE && WaitForSingleObject(reinterpret_cast<HANDLE>(handle_), 0) == WAIT_TIMEOUT;
}

// ---- Processes by number and start ---------------------------------------------------------------------

namespace
{

u64 start_of(HANDLE process)
{
    FILETIME start = {}, others[3];
    GetProcessTimes(process, &start, &others[0], &others[1], &others[2]);
    return u64{start.dwHighDateTime} << 32 | start.dwLowDateTime;
}

} // namespace

u64 process_start()
{
    return start_of(GetCurrentProcess());
}

bool may_live(u32 id, u64 start)
{
    HANDLE process = OpenProcess(SYNCHRONIZE | PROCESS_QUERY_LIMITED_INFORMATION, FALSE, id);
    if (!process) return GetLastError() == ERROR_ACCESS_DENIED;
    const bool lives = start_of(process) == start && WaitForSingleObject(process, 0) == WAIT_TIMEOUT;
    CloseHandle(process);
    return lives;
}

// ---- Processes by their windows --------------------------------------------------------------------------

namespace
{

// File name of a process's program in upper case; empty when the process does not tell it.
std::string program_name(u32 id)
{
    HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, id);
    if (!process) return {};
    char path[MAX_PATH];
    DWORD length = sizeof path;
    const bool known = QueryFullProcessImageNameA(process, 0, path, &length);
    CloseHandle(process);
    if (!known) return {};

    CharUpperBuffA(path, length);
    const std::string_view name(path, length);
    return std::string(name.substr(name.rfind('\\') + 1));
}

struct Search {
    std::span<const std::string_view> names;
    u32 found = 0;
};

BOOL CALLBACK look_at_window(HWND window, LPARAM parameter)
{
    Search& search = *reinterpret_cast<Search*>(parameter);
    if (GetWindow(window, GW_OWNER)) return TRUE;
    DWORD id = 0;
    GetWindowThreadProcessId(window, &id);
    const std::string program = program_name(id);
    const bool wanted =
        std::ranges::any_of(search.names, [&](auto name) { return program.find(name) != program.npos; });
    if (wanted) search.found = id;
    return !wanted;
}

} // namespace

u32 find_process(std::span<const std::string_view> names)
{
    Search search{names};
    EnumWindows(look_at_window, reinterpret_cast<LPARAM>(&search)); // from the topmost down
    return search.found;
}

} // namespace kalep::platform
