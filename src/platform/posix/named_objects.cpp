// Shared memory and mutexes with names.
//
// Shared memory is a file that each of its users holds under a shared lock. The system drops the lock of a
// process that was killed: whoever gets the exclusive lock knows that the file has no user left.
#include <fcntl.h>
#include <pthread.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <mutex>
#include <string>
#include <utility>

#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

std::string shared_directory()
{
    const char* directory = std::getenv("KALEP_SHARED_DIR");
    return directory ? directory : "/dev/shm";
}

// While it lives, no other thread of any process makes, opens or removes a named object.
class DirectoryLock
{
public:
    DirectoryLock() : directory_(open(shared_directory().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
    {
        while (flock(directory_, LOCK_EX) < 0 && errno == EINTR) {
        }
    }
    ~DirectoryLock() { close(directory_); }
    DirectoryLock(const DirectoryLock&) = delete;
    DirectoryLock& operator=(const DirectoryLock&) = delete;

private:
    int directory_;
};

// Open to every user, whatever the file creation mask.
int open_shared_file(const std::string& path, bool create)
{
    constexpr int FLAGS = O_RDWR | O_CLOEXEC | O_NOFOLLOW;
    int file = open(path.c_str(), FLAGS);
    if (file < 0 && errno == ENOENT && create) {
        file = open(path.c_str(), FLAGS | O_CREAT, 0666);
        fchmod(file, 0666);
    }
    return file;
}

bool has_other_users(int file)
{
    return flock(file, LOCK_EX | LOCK_NB) < 0;
}

} // namespace

// ---- Shared memory -----------------------------------------------------------------------------------

SharedMemory SharedMemory::create(std::string_view name, u32 size)
{
    SharedMemory memory;
    const DirectoryLock lock;
    std::string path(name);
    std::ranges::replace(path, '/', '\\'); // which no name contains
    path = shared_directory() + "/kalep:" + path;
    const int file = open_shared_file(path, size > 0);
    if (file < 0) return memory;

    const bool fresh = !has_other_users(file); // new, or left by users that were killed
    const bool sized = !fresh || (ftruncate(file, 0) == 0 && ftruncate(file, size) == 0);
    const off_t whole = sized ? lseek(file, 0, SEEK_END) : 0;
    void* const data = mmap(nullptr, whole, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (data == MAP_FAILED) { // also when there is nothing to map: only opened, and all its users are gone
        if (fresh) unlink(path.c_str());
        close(file);
        return memory;
    }
    flock(file, LOCK_SH);
    memory.data_ = static_cast<std::byte*>(data);
    memory.size_ = static_cast<u32>(whole);
    memory.created_ = fresh;
    memory.handle_ = file;
    return memory;
}

// Memory without a size is never made.
SharedMemory SharedMemory::open(std::string_view name, Access access)
{
    SharedMemory memory = create(name, 0);
    if (memory && access == Access::read) mprotect(memory.data_, memory.size_, PROT_READ);
    return memory;
}

SharedMemory::~SharedMemory()
{
    if (!data_) return;
    munmap(data_, size_);
    const DirectoryLock lock;
    const int file = static_cast<int>(handle_);
    std::error_code ignored;
    if (!has_other_users(file))
        unlink(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), ignored).c_str());
    close(file);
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

// ---- Mutexes -----------------------------------------------------------------------------------------
// All of them live in one shared memory. It stays mapped until the process ends: when a thread dies, the
// system finds the mutexes that it held by a list that runs through them.

namespace
{

struct SharedMutex {
    char name[104];
    pthread_mutex_t mutex;
};

struct MutexTable {
    u32 count;
    SharedMutex mutexes[16384];
};

MutexTable* mutex_table()
{
    static constinit Permanent<SharedMemory> memory;
    static constinit std::mutex mapping;
    const std::lock_guard guard(mapping);
    if (!*memory) *memory = SharedMemory::create("mutexes", sizeof(MutexTable));
    return memory->size() == sizeof(MutexTable) ? reinterpret_cast<MutexTable*>(memory->data()) : nullptr;
}

void initialise(pthread_mutex_t& mutex)
{
    pthread_mutexattr_t kind;
    pthread_mutexattr_init(&kind);
    pthread_mutexattr_setpshared(&kind, PTHREAD_PROCESS_SHARED);
    pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
    pthread_mutex_init(&mutex, &kind);
    pthread_mutexattr_destroy(&kind);
}

} // namespace

NamedMutex NamedMutex::create(std::string_view name)
{
    NamedMutex mutex;
    MutexTable* const table = mutex_table();
    if (!table || name.size() >= sizeof SharedMutex::name) return mutex;

    const DirectoryLock lock;
    const u32 room = std::size(table->mutexes);
    const u32 count = std::min(table->count, room);
    const auto* found =
        std::ranges::find_if(table->mutexes, table->mutexes + count, [&](const SharedMutex& shared) {
            return name == std::string_view(shared.name, strnlen(shared.name, sizeof shared.name));
        });
    const u32 place = found - table->mutexes;
    if (place == room) return mutex;
    SharedMutex& shared = table->mutexes[place];
    if (place == count) {
        shared.name[name.copy(shared.name, name.size())] = '\0';
        initialise(shared.mutex);
        ++table->count; // last: a process may be killed anywhere here
        mutex.created_ = true;
    }
    mutex.handle_ = &shared.mutex;
    return mutex;
}

NamedMutex::~NamedMutex() = default;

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
    auto* const mutex = static_cast<pthread_mutex_t*>(handle_);
    int error = mutex ? pthread_mutex_trylock(mutex) : EINVAL;
    if (error == EBUSY && milliseconds == NO_LIMIT) {
        error = pthread_mutex_lock(mutex);
    } else if (error == EBUSY && milliseconds > 0) {
        timespec limit;
        clock_gettime(CLOCK_MONOTONIC, &limit);
        limit.tv_nsec += milliseconds % 1000 * 1'000'000;
        limit.tv_sec += milliseconds / 1000 + limit.tv_nsec / 1'000'000'000;
        limit.tv_nsec %= 1'000'000'000;
        error = pthread_mutex_clocklock(mutex, CLOCK_MONOTONIC, &limit);
    }
    switch (error) {
    case 0:
        return Lock::obtained;
    case EOWNERDEAD:
        pthread_mutex_consistent(mutex);
        return Lock::abandoned;
    case EBUSY:
    case ETIMEDOUT:
        return Lock::timed_out;
    default:
        return Lock::failed;
    }
}

void NamedMutex::release() const
{
    if (handle_) pthread_mutex_unlock(static_cast<pthread_mutex_t*>(handle_));
}

} // namespace kalep::platform
