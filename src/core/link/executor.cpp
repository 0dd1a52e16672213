#include "core/link/executor.h"

#include <cstring>
#include <mutex>

#include "core/link/views.h"
#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

struct Executor {
    platform::Module module;
    std::span<std::byte> sram;
};
constinit Permanent<std::recursive_mutex> finding;
constinit Permanent<Executor> executor;

} // namespace

i16 find_executor_sram(u16 node, std::span<std::byte>& sram)
{
    constexpr std::ptrdiff_t HEAD = 8; // bytes at the top that are no data
    const std::lock_guard lock(*finding);
    if (!executor->module) {
        const auto published =
            platform::SharedMemory::open(format_object_name("SIM_VERO_EXECUTED_CEXE1_DLL", node));
        if (!published) return RC_NOT_AVAILABLE;
        const char* const path = reinterpret_cast<const char*>(published.data());
        platform::Module module = platform::Module::map({path, strnlen(path, published.size())});
        if (!module) return RC_SYSTEM;
        auto* const top = static_cast<std::byte*>(module.find("sram_var_top"));
        auto* const end = static_cast<std::byte*>(module.find("sram_var_end"));
        if (!top || !end) return RC_NOT_AVAILABLE;
        if (end - top > HEAD) executor->sram = {top + HEAD, end};
        executor->module = std::move(module);
    }
    sram = executor->sram;
    return RC_OK;
}

void forget_executor()
{
    const std::lock_guard lock(*finding);
    executor->sram = {};
    executor->module = {};
}

} // namespace kalep
