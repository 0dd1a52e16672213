// When the library comes. It stays to the end of the process.
#include <pthread.h>
#include <unistd.h>

#include <cstdlib>

#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

// Built before every other object of the program, as if it were loaded first.
struct Library {
    pthread_key_t used; // set in the threads that use the library; its destructor runs at their end

    Library()
    {
        pthread_key_create(&used, [](void*) { on_thread_end(); });
        if (!on_load()) std::abort(); // nothing else refuses a load here
    }
};
[[gnu::init_priority(101)]] Library library;

} // namespace

u32 thread_id()
{
    thread_local constinit u32 id = 0;
    if (id == 0) {
        id = static_cast<u32>(gettid());
        pthread_setspecific(library.used, &library);
    }
    return id;
}

std::optional<FileVersion> own_version()
{
    return FileVersion{KALEP_VERSION_MAJOR, KALEP_VERSION_MINOR, KALEP_VERSION_PATCH, 0};
}

} // namespace kalep::platform
