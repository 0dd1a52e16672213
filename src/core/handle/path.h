// The controller path that a call addresses, and what the node knows about it.
#pragma once

#include "core/node_work_area.h"
#include "core/path_visit.h"

namespace kalep
{

// The handle's path becomes the one that the call reads and asks. The frame does this before each body.
void select_path(HandleRecord& record);

// What the path has and can do (path_block), and what it is (path_row).
inline PathBlock& path_block(HandleRecord& record)
{
    return record.node_work_area->paths[record.path_index];
}
inline PathSystemRow& path_row(HandleRecord& record)
{
    return record.node_work_area->path_rows[record.path_index];
}

// The queue of requests about programs: 4 where the node has one for them, else 1.
inline i16 program_queue(const HandleRecord& record)
{
    return record.node_work_area->config.has_program_queue ? 4 : 1;
}

// The node's paths without those that the handle does not see (LIBOPT_HIDE_PATHS).
u16 visible_path_count(const HandleRecord& record);

// Two characters as one big-endian word.
constexpr u16 letters_word(const char (&letters)[2])
{
    return static_cast<u16>(static_cast<u8>(letters[0]) << 8 | static_cast<u8>(letters[1]));
}

// ---- The machine -------------------------------------------------------------------------------------

inline constexpr u16 MT_MILL = 0x204D;
inline constexpr u16 MT_LATHE = 0x2054;

u16 path_machine_type(HandleRecord& record);            // one of the two, whatever else the machine is
u16 path_machine_type_by_offsets(HandleRecord& record); // also a lathe when it has a lathe's tool offsets
u16 model_code_word(const HandleRecord& record);

// ---- What the path has right now; 0 when the controller does not say ---------------------------------

i32 path_axes_count(HandleRecord& record);
i32 path_servo_count(HandleRecord& record);
i32 path_spindle_count(HandleRecord& record);

// ---- For callers -------------------------------------------------------------------------------------

bool path_is_w_type(HandleRecord& record); // of a wire cutter
i32 program_digits(HandleRecord& record);  // digits of a program number: 4 or 8

// The counts that callers see. LIBOPT_AXIS_LIMIT_8 and some controller series report others than the path
// has.
i32 shown_axis_count(HandleRecord& record);
i32 shown_servo_count(HandleRecord& record);
i32 shown_spindle_count(HandleRecord& record);
i32 shown_axis_limit(HandleRecord& record);          // room for all axes in callers' records
bool shows_maximum_axes(const HandleRecord& record); // due to the controller's series, whatever the path has

// ---- DNC ---------------------------------------------------------------------------------------------

// A row of the path's DNC table. Row 1 leads to the header of DNC operation (cnc/programs/transfer/dnc.cpp),
// whose ring is found by `dnc_tasks`.
struct DncEntry {
    u16 first, second;
    u32 third;
};
// RC_UNKNOWN when the path has no such entry, RC_NO_OPTION when it is empty.
i16 read_dnc_entry(HandleRecord& record, u32 index, DncEntry& entry);

} // namespace kalep
