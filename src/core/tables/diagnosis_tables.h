// Which diagnosis numbers exist, and what each one is.
#pragma once

#include "core/node_work_area.h"
#include "core/tables/table.h"

namespace kalep
{

inline constexpr Table DIAGNOSES{.symbol = 68, .row = 72};

inline constexpr NodeField<NumberRange> read_param_table_header{DIAGNOSES, 4};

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

} // namespace kalep
