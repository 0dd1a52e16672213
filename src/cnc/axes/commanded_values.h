// What a block of the path commands. Blocks are those of the kernel (core/tables/modal_blocks.h), and less
// than 0 means the current one.
#pragma once

#include <span>

#include "core/handle_record.h"

#include <kalep/modal.h>

namespace kalep
{

struct GCodeNumberItem {
    u16 group; // from 100 on: of G codes that hold in this block only
    u16 flags;
    i32 number; // in units of its last decimal place
    i32 decimals;
};
i16 read_gcodes(HandleRecord& record, i16 type, i16 block, std::span<GCodeNumberItem> codes, u32& count);

// "G01", or "G05.1" with decimals; a longer text is cut.
GCodeRecord format_gcode_text(const GCodeNumberItem& item);

i16 read_commanded_values(HandleRecord& record, i16 type, i16 block, std::span<CommandRecord> values,
                          u32& count);
i16 cnc_rdcommand64_impl(HandleRecord& record, i16 type, i16 block, std::span<Command64Record> values,
                         u32& count);

i16 cnc_rdrepeatval_impl(HandleRecord& record, i32* count);
i16 cnc_rdrepeatval_ext_impl(HandleRecord& record, i32* count, i32* wanted);
i16 cnc_rdcoordnum_impl(HandleRecord& record, i16* number);
i16 cnc_rdhdnxt_impl(HandleRecord& record, i32* first, i32* second); // two words of the next block

} // namespace kalep
