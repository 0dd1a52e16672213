#include "core/tables/diagnosis_tables.h"

#include <algorithm>

#include "core/tables/axis_tables.h"
#include "core/tables/node_tables.h"
#include "core/tables/params.h"

namespace kalep
{

namespace
{

constexpr u32 FIRST_ROW = 28;
constexpr u32 MAX_ROWS = 0x10000; // callers know 16-bit numbers

struct DiagRow {
    u32 number;
    u32 next, previous; // numbers; maybe the other way round
    u8 unused[37];
    u8 group2;
    u8 type;
    u8 axis_kind;
    u32 flags;
    u8 more[16];
};
static_assert(sizeof(DiagRow) == DIAGNOSES.row && offsetof(DiagRow, group2) == 49);

constexpr u16 TYPES[] = {4, 3, 3, 2, 2, 1, 1, 0, 5}; // by the row's type; 4 for all others

constexpr bool bit(u32 flags, int number)
{
    return flags >> number & 1;
}

// Nothing tells which neighbour a row names first. Numbers ascend, and only the outer rows lead to the other
// end of the table: the second row shows it.
bool names_previous_first(HandleRecord& record, CncAddress address, u32 rows)
{
    if (rows < 3) return false; // both are the same row
    const auto second = kread<DiagRow>(record, address + FIRST_ROW + DIAGNOSES.row);
    return second.next < second.number && second.number < second.previous;
}

} // namespace

i32 find_diag_descriptor(HandleRecord& record, u32 number, u32 row, DiagDescriptor& descriptor)
{
    const CncAddress address = kernel_symbol_address(record, DIAGNOSES.symbol);
    if (!address) return TABLE_ABSENT;
    const u32 rows = std::min(kread<u32>(record, address), MAX_ROWS);
    const auto place = [&] { return address + FIRST_ROW + row * DIAGNOSES.row; };
    while (row < rows && kread<u32>(record, place()) < number) ++row;
    if (row >= rows) {
        descriptor.number = -1;
        return NOT_FOUND;
    }
    const DiagRow found = kread<DiagRow>(record, place());
    descriptor.number = static_cast<i32>(found.number);
    descriptor.row = row;
    descriptor.previous = found.previous;
    descriptor.next = found.next;
    if (names_previous_first(record, address, rows)) std::swap(descriptor.previous, descriptor.next);
    descriptor.type = found.type < std::size(TYPES) ? TYPES[found.type] : 4;
    descriptor.axis_kind = found.axis_kind;
    descriptor.group2 = found.group2;
    descriptor.group4 =
        bit(found.flags, 0) | bit(found.flags, 1) << 1 | bit(found.flags, 2) << 2 | bit(found.flags, 4) << 3;
    const bool is_signed = found.type == 1 || found.type == 3 || found.type == 5;
    descriptor.group5 = is_signed | bit(found.flags, 3) << 1 | bit(found.flags, 5) << 2;
    return 0;
}

i32 find_diag_row_hint(const HandleRecord& record, i32 number, u32& row)
{
    const NodeConfig& config = record.node_work_area->config;
    if (number < 0 || static_cast<u32>(number) > config.diag_stats.highest) return NOT_FOUND;
    row = 0;
    for (u32 i = 0; i < config.diag_index_count; ++i)
        if (config.diag_index_number[i] <= static_cast<u32>(number)) row = config.diag_index_row[i];
    return 0;
}

// ---- Values ------------------------------------------------------------------------------------------

namespace
{

// Of the path's laser unit.
i32 read_laser_diagnosis(HandleRecord& record, u32 path, u32 number, i32& value)
{
    constexpr i32 LASER_UNIT = 15030; // parameter: 0 or 1 the first, 2 the second
    constexpr RowField<i16> read_906{{.symbol = 202, .row = 16}, 6};
    constexpr RowField<i16> read_8505{{.symbol = 191, .row = 36}, 28};
    if (number != 906 && number != 8505) return TABLE_ABSENT;

    ParamCursor cursor;
    ParamReadRecord unit;
    if (param_cursor_init(record, cursor, {.path = static_cast<i32>(path)}) != 0 ||
        param_read(cursor, LASER_UNIT, 0, unit) != 0 || unit.values[0].value < 0 || unit.values[0].value > 2)
        return TABLE_ABSENT;
    i16 word;
    if (i32 absent = (number == 906 ? read_906 : read_8505)(record, unit.values[0].value == 2, word))
        return absent;
    value = word;
    return 0;
}

} // namespace

i32 read_special_diagnosis(HandleRecord& record, u32 path, u32 number, i32 axis, AxisNumbering numbering,
                           i32& value)
{
    switch (number) {
    case 308:
    case 309: {
        u8 byte;
        if (i32 missing = read_axis_diagnosis(record, path, axis, numbering, number, byte)) return missing;
        value = byte;
        return 0;
    }
    case 4900: {
        u32 word;
        if (i32 absent = read_diagnosis_4900(record, word)) return absent;
        value = static_cast<i32>(word);
        return 0;
    }
    default:
        return read_laser_diagnosis(record, path, number, value);
    }
}

} // namespace kalep
