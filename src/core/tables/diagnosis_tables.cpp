#include "core/tables/diagnosis_tables.h"

#include <algorithm>

namespace kalep
{

namespace
{

constexpr u32 FIRST_ROW = 28;
constexpr u32 MAX_ROWS = 0x10000; // callers know 16-bit numbers

struct DiagRow {
    u32 number;
    u32 next, previous;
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
    descriptor.type = found.type < std::size(TYPES) ? TYPES[found.type] : 4;
    descriptor.axis_kind = found.axis_kind;
    descriptor.group2 = found.group2;
    descriptor.group4 =
        bit(found.flags, 0) | bit(found.flags, 1) << 1 | bit(found.flags, 2) << 2 | bit(found.flags, 4) << 3;
    const bool is_signed = found.type == 1 || found.type == 3 || found.type == 5;
    descriptor.group5 = is_signed | bit(found.flags, 3) << 1 | bit(found.flags, 5) << 2;
    return 0;
}

} // namespace kalep
