// Which diagnosis numbers exist, what each one is, and the values of those that stand in tables.
#pragma once

#include "core/node_work_area.h"
#include "core/tables/table.h"

namespace kalep
{

inline constexpr Table DIAGNOSES{.symbol = 68, .row = 72};

inline constexpr NodeField<NumberRange> read_diagnosis_range{DIAGNOSES, 4};

struct DiagDescriptor {
    i32 number;
    u32 row;
    u32 previous, next;         // numbers
    u16 type;                   // 0 bit, 1 byte, 2 word, 3 two-word, 4 real, 5 another sort of bit
    u16 axis_kind;              // 1 a value per axis, 2 per spindle, 3 per path, 4 per machine group
    u16 group2, group4, group5; // attributes, as callers get them
};

// The first diagnosis from `row` on whose number is at least this one; -3, and the number -1, when there is
// none.
i32 find_diag_descriptor(HandleRecord& record, u32 number, u32 row, DiagDescriptor& descriptor);

// The row from which the search for a number is short; -3 above the highest number.
i32 find_diag_row_hint(const HandleRecord& record, i32 number, u32& row);

// A diagnosis of the path, or of its axis, that needs no request; -1 for nearly all numbers.
i32 read_special_diagnosis(HandleRecord& record, u32 path, u32 number, i32 axis, AxisNumbering numbering,
                           i32& value);

} // namespace kalep
