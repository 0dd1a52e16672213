// The values that the blocks of a path command: of the addresses in the command buffer, of the addresses that
// stay in force, and of axes.
//
// -2 for a wrong block, -4 without room.
#pragma once

#include <span>

#include "core/node_work_area.h"
#include "core/tables/modal_blocks.h"

namespace kalep
{

struct ModalValueItem {
    u8 letter, second_letter;
    i32 number; // as in CmdBufferItem; of an axis from 1 on
    f64 value;
    i32 decimals;
    u32 flags; // of the kernel, and MODAL_MARK
};
enum : u32 {
    VALUE_WITH_POINT = 0x0010, // programmed with a decimal point
    VALUE_GIVEN = 0x0800,
    VALUE_COMMANDED = 0x8000,
};

inline constexpr u32 MAX_MODAL_VALUES = 60;

// Those that stay in force.
i32 read_modal_value_table(HandleRecord& record, ModalSet set, u32 path, i32 block,
                           std::span<ModalValueItem> values, u32& count);

// Of addresses in the command buffer. Some of them count only in certain machines and are left out: -3 when
// it is the only one asked for.
i32 read_item_values(HandleRecord& record, ModalSet set, u32 path, i32 block,
                     std::span<const CmdBufferItem> items, std::span<ModalValueItem> values, u32& count);

// Of one axis, or of all axes of the path with -1. Axes without a value have no flags. -3 for an axis that
// the path does not have.
i32 read_axis_modal_values(HandleRecord& record, ModalSet set, u32 path, i32 block, i32 axis,
                           std::span<ModalValueItem> values, u32& count);

} // namespace kalep
