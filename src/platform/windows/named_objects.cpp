// Shared memory and mutexes with names.
#include <windows.h>

#include <string>
#include <utility>

#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

// An access list that is present but null lets every user in.
SECURITY_DESCRIPTOR everyone = {
    SECURITY_DESCRIPTOR_REVISION, 0, SE_DACL_PRESENT, nullptr, nullptr, nullptr, nullptr};
SECURITY_ATTRIBUTES open_to_everyone = {sizeof open_to_everyone, &everyone, TRUE};

constexpr std::intptr_t NO_HANDLE = -1;

} // namespace

// ---- Shared memory -------------------------------------------------------------------------------------

SharedMemory SharedMemory::create(std::string_view name, u32 size)
{
    HANDLE mapping = CreateFileMappingA(INVALID_HANDLE_VALUE, &open_to_everyone, PAGE_READWRITE, 0, size,
                                        std::string(name).c_str());
    if (!mapping) return {};
    const bool existed = GetLastError() == ERROR_ALREADY_EXISTS;
    SharedMemory memory = open(name);
    memory.created_ = memory && !existed;
    CloseHandle(mapping);
    return memory;
}

SharedMemory SharedMemory::open(std::string_view name, Access access)
{
    const DWORD rights = access == Access::read ? FILE_MAP_READ : FILE_MAP_READ | FILE_MAP_WRITE;
    HANDLE mapping = OpenFileMappingA(rights, FALSE, std::string(name).c_str());
    if (!mapping) return {};
    SharedMemory memory;
    memory.handle_ = reinterpret_cast<std::intptr_t>(mapping); // keeps the name alive
    memory.data_ = static_cast<std::byte*>(MapViewOfFile(mapping, rights, 0, 0, 0));
    MEMORY_BASIC_INFORMATION view;
    if (memory && VirtualQuery(memory.data_, &view, sizeof view)) memory.size_ = view.RegionSize;
    return memory;
}

SharedMemory::~SharedMemory()
{
    if (data_) UnmapViewOfFile(data_);
    if (handle_ != NO_HANDLE) CloseHandle(reinterpret_cast<HANDLE>(handle_));
}

SharedMemory::SharedMemory(SharedMemory&& other) noexcept
{
    *this = std::move(other);
}

SharedMemory& SharedMemory::operator=(SharedMemory&& other) noexcept
{
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    std::swap(created_, other.created_);
    std::swap(handle_, other.handle_);
    return *this;
}

// ---- Mutexes -------------------------------------------------------------------------------------------

NamedMutex NamedMutex::create(std::string_view name)
{
    NamedMutex mutex;
    mutex.handle_ = CreateMutexA(&open_to_everyone, FALSE, std::string(name).c_str());
    mutex.created_ = mutex.handle_ && GetLastError() != ERROR_ALREADY_EXISTS;
    return mutex;
}

NamedMutex::~NamedMutex()
{
    if (handle_) CloseHandle(handle_);
}

NamedMutex::NamedMutex(NamedMutex&& other) noexcept
    : handle_(std::exchange(other.handle_, nullptr)), created_(other.created_)
{
}

NamedMutex& NamedMutex::operator=(NamedMutex&& other) noexcept
{
    std::swap(handle_, other.handle_);
    std::swap(created_, other.created_);
    return *this;
}

Lock NamedMutex::lock(u32 milliseconds) const
{
    switch (WaitForSingleObject(handle_, milliseconds)) {
    case WAIT_OBJECT_0:
        return Lock::obtained;
    case WAIT_ABANDONED:
        return Lock::abandoned;
    case WAIT_TIMEOUT:
        return Lock::timed_out;
    default:
        return Lock::failed;
    }
}

void NamedMutex::release() const
{
    ReleaseMutex(handle_);
}

} // namespace kalep::platform
