// The modal data of a path: the G codes in force and the values of the other addresses. Blocks count from the
// current one on. What the kernel does not have is 0.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/modal_blocks.h"

namespace kalep
{

struct ModalGCode {
    u8 code; // counted within its group
    u8 flag;
};

// `type` is -1 for all groups from 0 on, 0 to 24 for one, and -2 or 100 for the G code that holds in this
// block only.
i16 read_modal_gcodes(HandleRecord& record, ModalSet set, i16 type, i16 block, std::span<ModalGCode> codes,
                      u32& count);

struct ModalDataItem {
    i32 value;
    u16 flags; // of ModalValue
    i16 decimals;
};

// Values of letters have the types 0 to 28: A to F, H to L, M with the second to the fifth M code, N to Z.
// -1 reads all of them, in this order. -2 stands for the first 8 axes, 100 to 107 for one.
inline constexpr u32 MODAL_LETTERS = 29;
i16 read_modal_data(HandleRecord& record, ModalSet set, i16 type, i16 block, std::span<ModalDataItem> items,
                    u32& count);

} // namespace kalep
