// Graphics that the controller draws while it works: a path of its own writes commands into a ring.
#include <bit>

#include <kalep/screens.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/link/ring.h"
#include "core/link/views.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

struct DynamicGraphics {
    u32 start_argument;
    u32 ring_size;     // bytes
    u32 position_path; // paths count from 0
    u32 path;
};

i16 find_graphics(const HandleRecord& record, DynamicGraphics& graphics)
{
    graphics = std::bit_cast<DynamicGraphics>(record.node_work_area->area32_words);
    return graphics.path < MAX_PATHS ? RC_OK : RC_NO_OPTION;
}

i16 read_commands(const DynamicGraphics& graphics, std::span<std::byte> commands, u32& count)
{
    constexpr u32 RING = 0xBF400, READ = 0xBFFF8, WRITTEN = 0xBFFFC;
    count = 0;
    const std::byte* const ring = view_address(COMMON_AREA, RING, graphics.ring_size);
    const u32 read = view_get<u32>(COMMON_AREA, READ);
    const u32 written = view_get<u32>(COMMON_AREA, WRITTEN);
    if (!ring || read >= graphics.ring_size || written >= graphics.ring_size) return RC_UNKNOWN;
    std::atomic_thread_fence(std::memory_order_acquire);

    const u32 there = (written + graphics.ring_size - read) % graphics.ring_size;
    count = std::min<u32>(commands.size(), there);
    const u32 next = copy_from_ring({ring, graphics.ring_size}, read, commands.first(count));
    std::atomic_thread_fence(std::memory_order_release);
    view_put(COMMON_AREA, READ, next);
    return RC_OK;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_startdyngrph(u16 handle)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord& record) -> i16 {
        DynamicGraphics graphics;
        if (i16 missing = find_graphics(record, graphics)) return missing;
        const PathVisit visit(record, graphics.path);
        return ask(record, {.command = 0x10D6, .arg1 = graphics.start_argument, .type = DATA_WORDS});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_stopdyngrph(u16 handle)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord& record) -> i16 {
        DynamicGraphics graphics;
        if (i16 missing = find_graphics(record, graphics)) return missing;
        const PathVisit visit(record, graphics.path);
        return ask(record, {.command = 0x0071, .type = DATA_WORDS});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdgrphcmd(u16 handle, i16* count, u8* commands)
{
    return framed<Gate::capability>(handle, {count, commands}, [=](HandleRecord& record) -> i16 {
        DynamicGraphics graphics;
        if (i16 missing = find_graphics(record, graphics)) return missing;
        if (*count < 1 || static_cast<u32>(*count) >= graphics.ring_size) return RC_LENGTH;
        u32 read;
        const i16 result = read_commands(graphics, std::as_writable_bytes(std::span(commands, *count)), read);
        *count = read;
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdactpos_w(u16 handle, u16 length, u32* words)
{
    return framed<Gate::capability>(handle, {words}, [=](HandleRecord& record) -> i16 {
        DynamicGraphics graphics;
        if (i16 missing = find_graphics(record, graphics)) return missing;
        u32 position[6];
        if (length != sizeof position) return RC_LENGTH;
        if (read_actpos_w_block(record, graphics.position_path, position) != 0) return RC_NOT_AVAILABLE;
        std::ranges::copy(position, words);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_data_copy(u16 handle, u16 position_path, u16 graphics_path, u16 kind)
{
    constexpr u16 PATHS = 16, KINDS = 6;
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        DynamicGraphics graphics;
        if (i16 missing = find_graphics(record, graphics)) return missing;
        const u16 first = position_path - 1, second = graphics_path - 1;
        const bool are_those = first < PATHS && first == static_cast<u16>(graphics.position_path) &&
                               second < PATHS && second == static_cast<u16>(graphics.path);
        if (!are_those || first == second) return RC_DATA;
        if (kind < 1 || kind > KINDS) return RC_ATTRIBUTE;
        return ask(record, {.command = 0x21A2, .arg1 = first, .arg2 = second, .arg3 = kind});
    });
}
