#include "cnc/programs/transfer/pgdock.h"

#include <atomic>
#include <cstring>
#include <mutex>

#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

// In the order of their pointers.
constexpr const char* NAMES[] = {
    "zbin_open2",
    "zbin_close",
    "zbin_get_current_folder",
    "zbin_set_current_folder",
    "zbin_findfirst",
    "zbin_findnext",
    "zbin_findclose",
    "zbin_open_program",
    "zbin_close_program",
    "zbin_seek",
    "zbin_read",
    "zbin_write",
    "zbin_get_program_entry",
    "zbin_verify",
    "zbin_open_program_check",
};
static_assert(sizeof(Pgdock) == sizeof NAMES);

constinit Permanent<std::recursive_mutex> loading;
constinit Permanent<platform::Module> library;
constinit Pgdock library_entries{};
constinit std::atomic<const Pgdock*> published;

} // namespace

[[gnu::naked, gnu::noipa]] i16 call_in_any_convention(const void* /*function*/, ...)
{
    asm(R"(
        pushl %ebp
        movl %esp, %ebp
        andl $-16, %esp
        subl $12, %esp # the words below end on 16 bytes again
        pushl 28(%ebp)
        pushl 24(%ebp)
        pushl 20(%ebp)
        pushl 16(%ebp)
        pushl 12(%ebp)
        call *8(%ebp)
        leave # finds the stack, whatever is left on it
        ret
    )");
}

bool find_pgdock_entries(FunctionRef<void*(const char* name)> find, Pgdock& entries)
{
    const bool newer = find("zbin_open2_qav2") != nullptr;
    void* found[std::size(NAMES)];
    for (u32 i = 0; i < std::size(NAMES); ++i) {
        const bool needed = newer || i + 1 < std::size(NAMES);
        found[i] = find((std::string(NAMES[i]) + (newer ? "_qav2" : "")).c_str());
        if (!found[i] && needed) return false;
    }
    std::memcpy(&entries, found, sizeof entries);
    return true;
}

const Pgdock* load_pgdock_entries()
{
    if (const Pgdock* entries = published) return entries;
    const std::lock_guard lock(*loading);
    if (published) return published;
    platform::Module found = platform::Module::load("Pgdock.dll");
    if (!found || !find_pgdock_entries([&](const char* name) { return found.find(name); }, library_entries))
        return nullptr;
    *library = std::move(found);
    published = &library_entries;
    return published;
}

std::string pgdock_path(Text path)
{
    return "/" + std::string(path.substr(std::string_view("//MEMCARD").size()));
}

} // namespace kalep
