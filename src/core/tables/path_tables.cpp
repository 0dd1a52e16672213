#include "core/tables/path_tables.h"

#include <algorithm>

#include "core/tables/modal_blocks.h"

namespace kalep
{

// ---- Status ------------------------------------------------------------------------------------------

i32 read_run_state(HandleRecord& record, u32 path, i32& state)
{
    constexpr Table NEWER_STATUS{.symbol = 158, .row = 44};
    if (read_row(record, NEWER_STATUS, path, 20, state) == 0) return 0;
    return read_row(record, PATH_STATUS, path, 20, state);
}

i32 read_path_state38(HandleRecord& record, u32 path, u16& state)
{
    u16 code;
    if (i32 absent = read_row(record, PATH_STATUS, path, 38, code)) return absent;
    state = code == 2 ? 1 : code == 3 ? 2 : 0;
    return 0;
}

i32 read_machine_state(HandleRecord& record, u32 path, u8& state)
{
    CncAddress address;
    if (i32 absent = read_row(record, {.symbol = 214, .row = 8}, path, 0, address)) return absent;
    state = kread<u8>(record, address);
    return 0;
}

i32 read_restart_words(HandleRecord& record, std::span<u16> words)
{
    for (u32 path = 0; path < words.size(); ++path)
        if (i32 absent = read_row(record, RESTART, path, 0, words[path])) return absent;
    return 0;
}

i32 read_5ax_data_triplet(HandleRecord& record, u32 path, u32 kind, u16 (&axes)[5])
{
    constexpr u16 NONE = 0xFFFF;
    u16 row[5];
    if (i32 absent = read_row(record, {.symbol = 169, .row = 10}, 2 * path + kind - 1, 0, row)) return absent;
    if (std::ranges::find(row, NONE) != std::end(row)) return INDEX_OUT_OF_RANGE;
    std::ranges::copy(row, axes);
    return 0;
}

// ---- Feed and speed ----------------------------------------------------------------------------------

i32 read_feed_mode(HandleRecord& record, u32 path, u32 block, u8& mode)
{
    constexpr u32 FEED_GROUP = 4; // of G codes
    ModalLayout layout;
    if (block >= std::size(layout.gcodes)) return INDEX_OUT_OF_RANGE;
    if (i32 absent = read_modal_layout(record, path, layout)) return absent;
    mode = kread<u8>(record, layout.start + layout.gcodes[block] + FEED_GROUP) & 0x7F;
    return 0;
}

// ---- Programs ----------------------------------------------------------------------------------------

i32 read_mdi_program_state(HandleRecord& record, u32 path, u16& state)
{
    i32 mode;
    if (read_operation_mode(record, path, mode) != 0 || mode != 0) return TABLE_ABSENT;
    return read_row(record, {.symbol = 109, .row = 4}, path, 0, state);
}

i32 read_dnc_program_name(HandleRecord& record, u32 path, char (&name)[36], i32& number)
{
    constexpr Table DNC_PROGRAM{.symbol = 184, .row = 40};
    if (i32 absent = read_row(record, DNC_PROGRAM, path, 0, number)) return absent;
    if (number < 0) return 0;
    read_row(record, DNC_PROGRAM, path, 4, name);
    return read_row(record, DNC_PROGRAM, path, 0, number); // it may have changed meanwhile
}

// ---- Configuration -----------------------------------------------------------------------------------

namespace
{

i32 read_kind(HandleRecord& record, u32 path, u32 offset, u8& kind)
{
    u32 word;
    if (i32 absent = read_row(record, PATH_CONFIGURATION, path, offset, word)) return absent;
    kind = word == 1 ? 1 : 2;
    return 0;
}

} // namespace

i32 read_path_mt_kind(HandleRecord& record, u32 path, u8& kind)
{
    return read_kind(record, path, 0, kind);
}
i32 read_path_kind_flag(HandleRecord& record, u32 path, u8& kind)
{
    return read_kind(record, path, 4, kind);
}

i32 PathCount::operator()(HandleRecord& record, u32 path, i32& count) const
{
    const CncAddress address = kernel_symbol_address(record, PATH_CONFIGURATION.symbol);
    if (!address) return TABLE_ABSENT;
    const CncAddress place = address + path * PATH_CONFIGURATION.row + offset;
    const bool current = path == record.path_index;
    count = current ? kread_cached(record, place, record.counts.*kept) : kread<i32>(record, place);
    count = std::clamp(count, 0, most);
    return 0;
}

i32 read_path_ref_unit_code(HandleRecord& record, u32 path, u32& code)
{
    u32 axis;
    if (i32 absent = read_reference_axis(record, path, axis)) return absent;
    return read_row(record, {.symbol = 2, .row = 4}, axis, 0, code);
}

} // namespace kalep
