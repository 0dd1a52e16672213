// The state of path table operation, by axis, by spindle and by path. `kind` 0 and 1 are its two sorts of
// tables.
//
// The caller's record gets the fields that the kernel's row has, each at its own offset. It stays as it was
// while there is no table of the kind.
#pragma once

#include <span>

#include "core/link/symbols.h"

namespace kalep
{

// Axes and spindles count from 1 here.
i32 read_pt_axis_table_status(HandleRecord& record, u32 path, u16 kind, i16 axis,
                              std::span<std::byte> status);
i32 read_pt_spindle_table_status(HandleRecord& record, u32 path, u16 kind, i16 spindle,
                                 std::span<std::byte> status);
i32 read_pt_axfunc_table_status(HandleRecord& record, u32 path, u16 kind, std::span<std::byte> status);

} // namespace kalep
