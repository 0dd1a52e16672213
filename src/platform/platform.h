// Everything the library needs from an operating system. platform/posix and platform/windows implement it;
// no other source file includes a system header.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "core/function_ref.h"
#include "core/types.h"

namespace kalep::platform
{

// ---- Time --------------------------------------------------------------------------------------------

u32 ticks(); // milliseconds since some moment; wraps after 49 days
void sleep(u32 milliseconds);
void nap(); // a tenth of a millisecond, or the shortest sleep that the system has

// Tests put a clock of their own in place of the system's, so that waiting takes no time.
struct Clock {
    u32 (*ticks)();
    void (*sleep)(u64 microseconds);
};
void replace_clock(const Clock* clock); // null: the system's clock again

// ---- Threads and processes ---------------------------------------------------------------------------

u32 thread_id();
u32 process_id();

// True when the process ends and the system has stopped all other threads, whatever locks they held: only
// modules still clean up. Never on POSIX.
bool process_ends();

// A process that is watched for its end. A process that has ended does not live, also while somebody still
// holds a handle of it or has not collected its exit code.
class Process
{
public:
    Process() = default;
    explicit Process(u32 id); // watches nothing when there is no such process
    ~Process();
    Process(Process&& other) noexcept;
    Process& operator=(Process&& other) noexcept;

    bool lives() const;

private:
    std::intptr_t handle_ = -1;
};

// When this process began, in steps of the system: tells it from those that get its number later.
u64 process_start();

// False once the process that began then has certainly ended. One of another user may not let itself be seen.
bool may_live(u32 id, u64 start);

// The process that owns the topmost window of a program whose file name contains one of the names, compared
// in upper case; 0 when there is none. Where no windows exist, any running process of such a name.
u32 find_process(std::span<const std::string_view> names);

// ---- Named objects -----------------------------------------------------------------------------------
// Shared between all processes and open to every user; they vanish with the last process that uses them,
// also when that process was killed.

enum class Access { read, write };

class SharedMemory
{
public:
    SharedMemory() = default;
    static SharedMemory create(std::string_view name, u32 size); // or opens what exists, at its size
    static SharedMemory open(std::string_view name, Access access = Access::write); // maps all of it
    ~SharedMemory();
    SharedMemory(SharedMemory&& other) noexcept;
    SharedMemory& operator=(SharedMemory&& other) noexcept;

    explicit operator bool() const { return data_ != nullptr; }
    std::byte* data() const { return data_; }
    u32 size() const { return size_; }
    bool created() const { return created_; } // this call made it, filled with zeros

private:
    std::byte* data_ = nullptr;
    u32 size_ = 0;
    bool created_ = false;
    std::intptr_t handle_ = -1;
};

enum class Lock {
    obtained,
    abandoned, // obtained too; the last owner ended without releasing it
    timed_out,
    failed,
};

inline constexpr u32 NO_LIMIT = 0xFFFFFFFF; // a lock's time-out: wait as long as it takes

// Belongs to the thread that locked it, which may lock it again; each lock wants its release.
class NamedMutex
{
public:
    NamedMutex() = default;
    static NamedMutex create(std::string_view name); // or opens what exists
    ~NamedMutex();
    NamedMutex(NamedMutex&& other) noexcept;
    NamedMutex& operator=(NamedMutex&& other) noexcept;

    explicit operator bool() const { return handle_ != nullptr; }
    bool created() const { return created_; } // this call made it: no other process had it open
    Lock lock(u32 milliseconds) const;        // 0: only tries
    void release() const;                     // does nothing in a thread that does not own it

private:
    void* handle_ = nullptr;
    bool created_ = false;
};

// ---- Windows of other programs -----------------------------------------------------------------------

struct Desktop {
    u32 (*find)(const char* window_class); // 0: no program shows such a window
    // Waits for what the window answers; nothing when it is gone or takes longer.
    std::optional<u32> (*send)(u32 window, u32 message, u32 first, u32 second, u32 milliseconds);
    void (*show)(u32 window, i32 command);
};
extern const Desktop SYSTEM_DESKTOP;             // empty where the system has no such windows
inline const Desktop* desktop = &SYSTEM_DESKTOP; // tests put theirs in its place

// ---- Settings ----------------------------------------------------------------------------------------

enum class Settings {
    user,    // Software\ZAVOR\KALEP\LIBOPT of the current user
    machine, // Software\ZAVOR\KALEP of the machine
    // Those of other programs, for the current user:
    pgdock,  // SOFTWARE\ZAVOR\Pgdockctrl\Node0
    visorel, // Software\ZAVOR\Visorel\Menu\File\InOut
};

// A 32-bit number; nothing when it is missing or of another type.
std::optional<u32> read_setting(Settings where, std::string_view name);

// A text of less than 260 bytes; an empty one when it is missing.
std::string read_text_setting(Settings where, std::string_view name);

// ---- Modules -----------------------------------------------------------------------------------------

// A library in a file of its own, used by the names of what it exports.
class Module
{
public:
    Module() = default;
    // By its file name, in the folders of the program, of this library and of the system, then in those of
    // PATH. Never in the current folder, in which anybody may have left a file of that name.
    static Module load(std::string_view name);
    // By its path and without running any of its code, for the data that it shares with other processes:
    // those in a section of their own.
    static Module map(std::string_view path);
    ~Module(); // unloads it
    Module(Module&& other) noexcept;
    Module& operator=(Module&& other) noexcept;

    explicit operator bool() const { return handle_ != nullptr; }
    void* find(const char* name) const; // null: it exports no such thing

private:
    void* handle_ = nullptr;
    u32 mapped_ = 0; // bytes of a module that does not run
};

// ---- Text --------------------------------------------------------------------------------------------

u16 ansi_code_page();

// Converts text of a code page to UTF-16. Returns the characters written; 0 when the code page is unknown
// or the text does not fit.
u32 to_utf16(u16 code_page, std::string_view text, std::span<u16> wide);

// The two bytes of a character in code page 950, the first one above; 0 when it has none there.
u16 code_in_page_950(u16 character);

// ---- The library itself ------------------------------------------------------------------------------

struct FileVersion {
    u16 major, minor, build, revision;
};
std::optional<FileVersion> own_version();

// Some components of the simulator end a call by raising this code. It is no C++ exception: the frames that
// it leaves run no destructors.
inline constexpr u32 CALL_ABORTED = 0xE0008001;

// Runs the body; false when CALL_ABORTED ended it. Every other exception passes through. Programs that catch
// it, such as an access violation, go on: `left` runs before, as destructors don't.
bool guarded(FunctionRef<void()> body, FunctionRef<void()> left = [] {});
[[noreturn]] void raise(u32 code);

// The system calls these when it loads the library, when a thread of the process ends, and when it unloads
// the library; POSIX never does. The core implements them (core/handle/library.cpp).
//
// Nothing is cleaned up when the process itself ends: threads may still be at work, or have been stopped with
// locks taken. Other processes clear what it leaves, as after a kill.
bool on_load(); // false refuses the load
void on_thread_end();
void on_unload();

} // namespace kalep::platform
