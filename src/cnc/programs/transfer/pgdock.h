// Pgdock.dll, a library of the machine's own software. It keeps the programs on the memory card, in an image
// of which a process has one open at a time.
#pragma once

#include <string>

#include "core/function_ref.h"
#include "core/text/text.h"
#include "core/types.h"

#include <kalep/types.h>

namespace kalep
{

// What it tells of a program or a folder.
struct PgdockEntry {
    u32 word; // in a listing: 0 for a folder
    char name[36];
    std::byte reserved[472]; // more than it is known to write
};

// Calls a function with up to five words. It may take them off the stack, or leave them to its caller.
i16 call_in_any_convention(const void* function, ...);

// Its functions, as it exports them with "zbin_" before their names. They answer 0 for a success.
struct Pgdock {
    template <typename... Arguments>
    struct Entry {
        i16(KALEP_CALL* function)(Arguments...); // or in another convention: nothing tells

        explicit operator bool() const { return function != nullptr; }
        i16 operator()(Arguments... arguments) const
        {
            static_assert((sizeof(Arguments) + ... + 0) <= 5 * sizeof(u32));
            return call_in_any_convention(reinterpret_cast<const void*>(function), arguments...);
        }
    };

    enum Mode : u32 { READ = 1, WRITE = 2 };
    enum Place : u32 { START = 2 };

    Entry<const char* /*image*/, u32 /*mode*/> open2;
    Entry<> close;
    Entry<u32 /*1*/, char* /*path*/> get_current_folder; // what it answers is not known
    Entry<const char* /*path*/> set_current_folder;
    Entry<const char* /*pattern*/, PgdockEntry*, u32* /*listing*/> findfirst;
    Entry<u32 /*listing*/, PgdockEntry*> findnext;
    Entry<u32 /*listing*/> findclose;
    Entry<const char* /*name*/, u32* /*program*/> open_program;
    Entry<u32 /*program*/> close_program;
    Entry<u32 /*program*/, u32 /*0*/, u32 /*place*/> seek;
    Entry<u32 /*program*/, char* /*text*/, u32* /*count*/> read; // at most 4096 bytes
    Entry<u32 /*program*/, const char* /*text*/, u32* /*count*/> write;
    Entry<u32 /*program*/, PgdockEntry*> get_program_entry;
    Entry<const char* /*text*/, u32 /*length*/, void* /*out*/, u32 /*with a head*/, u32 /*0*/> verify;
    Entry<const char* /*path*/, u32 /*operation*/, u32* /*in use*/> open_program_check; // may be missing
};

// Null where the library or one of its functions is missing. Once loaded, it stays until the process ends.
const Pgdock* load_pgdock_entries();

// All of them from one set: the newer one, where the library has it.
bool find_pgdock_entries(FunctionRef<void*(const char* name)> find, Pgdock& entries);

// The library's own form of a path that begins with "//MEMCARD/".
std::string pgdock_path(Text path);

} // namespace kalep
