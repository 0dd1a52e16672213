/*
 * Asks the controller for the JOG-MDI buffer, writes or clears it, and reads a path's block
 * distance from the tables. The number of entries in an answer depends on the node's max_axes, so
 * both readers work out their lengths at run time. cnc_rdjogmdi_impl fills a record that has
 * MAX_AXES places, and cnc_rdjogmdi packs it for its callers. cnc_rdjogmdi2 lets the answer land
 * in the caller's record and tidies it there.
 */
#include "cnc/offsets/jog_mdi.h"

#include <algorithm>
#include <cstring>

#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/node_work_area.h"
#include "core/tables/program_tables.h"

namespace kalep
{

i16 cnc_rdjogmdi_impl(HandleRecord& record, JogMdiRecord* jog)
{
    struct Tail { // stands after the last entry that the controller can have
        u8 unused[32];
        u32 values[6];
        u8 bytes[8];
    };
    struct {
        JogMdiEntry entries[MAX_AXES];
        Tail room;
    } answer;
    *jog = {};
    // Must not exceed MAX_AXES, else `length` would be more than `answer` holds.
    const u32 most = record.node_work_area->system.max_axes;
    const u32 length = most * sizeof(JogMdiEntry) + sizeof(Tail);
    const std::span bytes = std::as_writable_bytes(std::span(&answer, 1)).first(length);
    const Question question{.command = 0x1081, .type = DATA_BYTES, .length = static_cast<i16>(length)};
    if (i16 failed = ask(record, question, bytes)) return failed;

    // With 8 axes the tail begins at entries[8], not at `room`, which is its place for MAX_AXES
    // alone. Hence the copy.
    Tail tail;
    std::memcpy(&tail, &answer.entries[most], sizeof tail);
    for (u32 i = 0; i < std::size(jog->items); ++i) jog->items[i] = {tail.bytes[i], {}, tail.values[i]};
    std::copy_n(&tail.bytes[4], 2, jog->bytes);
    jog->last_item = {tail.bytes[6], {}, tail.values[5]};

    const auto is_free = [](const JogMdiEntry& entry) { return entry.bytes[0] == 0; };
    // The first free entry ends the list: what stands behind it stays zero in the record, and
    // `count` is its index, or `most` when none is free.
    const auto end = std::find_if(answer.entries, answer.entries + most, is_free);
    std::copy(answer.entries, end, jog->entries);
    jog->count = end - answer.entries;
    return RC_OK;
}

i16 cnc_wrjogmdi_impl(HandleRecord& record, const char* text)
{
    return ask(record, {.command = 0x209A, .data = text, .type = DATA_BYTES_4});
}

i16 cnc_wrjogmdiclr_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x209B});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdjogmdi(u16 handle, JogMdiRecord* jog)
{
    return framed<Gate::capability>(handle, {jog}, [&](HandleRecord& record) -> i16 {
        JogMdiRecord read;
        const i16 result = cnc_rdjogmdi_impl(record, &read);
        // Callers have max_axes entries and the count directly behind them: with 8 axes it goes to
        // entries + 8, not to where JogMdiRecord has its member. This is done after a failure too;
        // the body clears its record before it asks, so callers then get zeros.
        JogMdiEntry* const end = jog->entries + record.node_work_area->system.max_axes;
        std::memcpy(jog, &read, reinterpret_cast<std::byte*>(end) - reinterpret_cast<std::byte*>(jog));
        std::memcpy(end, &read.count, sizeof read.count);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdjogmdi2(u16 handle, JogMdi2Record* jog)
{
    return framed<Gate::capability>(handle, {jog}, [&](HandleRecord& record) -> i16 {
        const u32 most = record.node_work_area->system.max_axes;
        const u32 length = offsetof(JogMdi2Record, entries) + most * sizeof(JogMdi2Entry);
        const std::span bytes(reinterpret_cast<std::byte*>(jog), length);
        std::ranges::fill(bytes, std::byte{});
        const Question question{.command = 0x22D3, .type = DATA_BYTES, .length = static_cast<i16>(length)};
        if (i16 failed = ask(record, question, bytes)) return failed;
        for (JogMdi2Item& item : jog->items1) item.reserved = 0;
        for (JogMdi2Item& item : jog->items2) item.reserved = 0;
        // The count is cut before it serves as an index. With a count of 3 and 8 axes, entries 3
        // to 7 are cleared, whatever the controller sent there.
        jog->count = std::min(jog->count, most);
        std::fill(jog->entries + jog->count, jog->entries + most, JogMdi2Entry{});
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrjogmdi(u16 handle, const char* text)
{
    return framed<cnc_wrjogmdi_impl, Gate::capability>(handle, text);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrjogmdiclr(u16 handle)
{
    return framed<cnc_wrjogmdiclr_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdblkdist(u16 handle, BlockDistanceRecord* distance)
{
    return framed<Gate::capability>(handle, {distance}, [&](HandleRecord& record) -> i16 {
        BlockDistance read;
        // An absent table means a missing option, any other failure that the caller may try again.
        // The caller's record changes on success alone.
        const i32 failed = read_block_distance(record, record.path_index, read);
        if (failed) return failed == TABLE_ABSENT ? RC_NO_OPTION : RC_BUSY;
        *distance = {read.distance, read.word};
        return RC_OK;
    });
}
