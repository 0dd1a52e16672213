#include "core/tables/gcode_tables.h"

#include <algorithm>

#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

constexpr u16 NO_CODE = 0xFFFF;
constexpr u16 WITH_DECIMAL = 0x8000;
constexpr u32 NO_GROUP = 0xFFFFFFFF;

// Which of `all` groups are asked for.
struct Groups {
    u32 first, end;
};
i32 choose_groups(i32 group, u32 all, u32 room, Groups& groups)
{
    if (room == 0) return BAD_ARGUMENT;
    if (group < 0)
        groups = {0, std::min(all, room)};
    else
        groups = {static_cast<u32>(group), static_cast<u32>(group) + 1};
    return groups.end <= all ? 0 : NOT_FOUND;
}

// Some groups have more codes than their tables have elements.
u32 element_of(const GCodePlace& place)
{
    const u32 code = place.code;
    if (place.group == 13) {
        const u32 last = place.path_kind != 0 && place.six_in_group13 ? 6 : 5;
        return code <= last ? code : 0;
    }
    if (place.path_kind == 0) return place.group == 15 && code >= 10 && code <= 29 ? 10 : code;
    if (place.group == 22 || place.group == 29) return code < 9 ? 0 : code;
    if (place.group == 1 && code > 10) return 10;
    return code;
}

} // namespace

i32 read_gcode_group(HandleRecord& record, const GCodePlace& place, u32& number, u32& decimals)
{
    const u16 word = kread<u16>(record, place.table + 2 * (place.first + element_of(place)));
    if (word == NO_CODE) return 1;
    number = word & ~WITH_DECIMAL;
    decimals = (word & WITH_DECIMAL) != 0;
    if (place.path_kind == 1 && place.variant && place.group == 5 && (number == 20 || number == 21))
        number += 50;
    return 0;
}

i32 read_gcode_table(HandleRecord& record, ModalSet set, u32 path, i32 block, i32 group,
                     std::span<GCodeItem> items, u32& count)
{
    ModalBlock place;
    u32 path_kind, system;
    if (i32 failed = find_modal_block(record, set, path, block, place)) return failed;
    if (read_path_kind(record, path, path_kind) || read_gcode_system(record, path, system))
        return TABLE_ABSENT;
    if (path_kind == 0 && system > 2) return TABLE_ABSENT;

    // The groups' first elements in the table of numbers that comes next.
    const u32 symbol = path_kind == 0 ? 57 + 2 * system : 55;
    const CncAddress table = kernel_symbol_address(record, symbol);
    const CncAddress numbers = kernel_symbol_address(record, symbol + 1);
    if (!table || !numbers) return TABLE_ABSENT;

    Groups groups;
    const u32 all = std::min(kread<u32>(record, table), MAX_GCODE_GROUPS);
    if (i32 wrong = choose_groups(group, all, items.size(), groups)) return wrong;
    u32 elements[MAX_GCODE_GROUPS];
    u8 codes[MAX_GCODE_GROUPS];
    kread(record, table + 4, elements, groups.end);
    kread(record, place.gcodes, codes, groups.end);
    const ModalMarks marks = read_modal_marks(record, set, path, block);
    const bool six_in_group13 = read_sysconfig_byte6(record) != 0;

    count = 0;
    for (u32 g = groups.first; g < groups.end; ++g) {
        if (elements[g] == NO_GROUP) continue;
        GCodeItem& item = items[count++];
        item = {.group = g, .code = codes[g] & 0x7Fu, .number = NO_GCODE, .flags = codes[g] & 0x80u};
        if (marks.gcodes[g] & 1) item.flags |= MODAL_MARK;
        read_gcode_group(
            record,
            {numbers, elements[g], g, item.code, path_kind, place.layout.gcode_variant != 0, six_in_group13},
            item.number, item.decimals);
    }
    return group >= 0 && count == 0 ? NOT_FOUND : 0;
}

i32 read_gcode_ext_table(HandleRecord& record, ModalSet set, u32 path, i32 block, i32 group,
                         std::span<GCodeItem> items, u32& count)
{
    struct Code {
        u32 number, decimals, flags, code;
    };
    if (block < 0 || block > LAST_BLOCK) return INDEX_OUT_OF_RANGE;
    Groups groups;
    if (i32 wrong = choose_groups(group, ONE_SHOT_GROUPS, items.size(), groups)) return wrong;
    const bool last = block == LAST_BLOCK;
    const Table table = last ? modal_tables(set).last_one_shot_gcodes : modal_tables(set).one_shot_gcodes;
    const u32 blocks = last ? 1 : 3; // side by side in each group

    count = 0;
    for (u32 g = groups.first; g < groups.end; ++g) {
        Code code;
        const u32 place = blocks * g + (last ? 0 : block);
        if (i32 absent = read_row(record, table, path, sizeof code * place, code)) return absent;
        if (code.number != NO_GCODE)
            items[count++] = {g, code.code, code.number, code.decimals, code.flags | 0x80};
    }
    return group >= 0 && count == 0 ? NOT_FOUND : 0;
}

} // namespace kalep
