// What the controller itself exchanges with a device or file (kalep/devices.h). Such a transfer is one
// request: it is waited for, or started and collected later.
//
//     Question question = device_question(record, {0x209E, 0x3019});
//     question.data = device.c_str();
//     return device_transfer(record, question, step, status);
#pragma once

#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/text/program_names.h"

namespace kalep
{

enum class Step : u8 { whole, start, end };

inline constexpr Optional<i16> NO_STATUS{nullptr};

// `status`: the transfer's own result, when an end collects it.
i16 device_transfer(HandleRecord& record, const Question& question, Step step, i16* status,
                    Output answer = {});

// The controller has a command for each generation of devices.
struct DeviceCommands {
    u16 older, extended;
};
Question device_question(HandleRecord& record, const DeviceCommands& commands);

// <folder>,"name" for a transfer. RC_DATA for a folder (detail 1) or a name (detail 2) that is too long.
i16 put_target(HandleRecord& record, Text folder, Text name, FolderArgument& target);

// ---- Data, by their type -----------------------------------------------------------------------------

enum class DeviceWay : u8 { punch, read };
i16 transfer_data(HandleRecord& record, DeviceWay way, i16 type, Text device, Step step, i16* status);
i16 cnc_stop_async_read_punch_impl(HandleRecord& record);

// ---- Programs ----------------------------------------------------------------------------------------
// A null text as their path or folder, not an empty one, means all. `background` is one of these:

inline constexpr u16 FOREGROUND = 0, BACKGROUND = 1; // the second has the memory of background editing

inline constexpr u32 ALL_PROGRAMS = 0xFFFFFFFF;
i16 punch_program(HandleRecord& record, u32 number, Text device, u16 background);
i16 read_program(HandleRecord& record, u32 number, Text device, u16 background, char* name);

i16 punch_programs(HandleRecord& record, Text programs, Text device, u16 background, Step step, i16* status);
i16 start_reading_programs(HandleRecord& record, Text folder, Text name, u16 background);
i16 end_reading_programs(HandleRecord& record, Text folder, u16 background, i16* status, char* name);
i16 punch_folder(HandleRecord& record, i16 type, Text folder, Text name, u16 background, Step step,
                 i16* status);

// ---- Folders of programs on a device -----------------------------------------------------------------

i16 read_folder(HandleRecord& record, Text folder, Text file, u16 background, Step step, i16* status);
// For a handle that closes. Its reads go on without it, and the paths are released when the controller has
// done with them.
void release_paths_of_reads(HandleRecord& record); // that no read needs any more
void leave_reads(HandleRecord& record);            // asks nobody

} // namespace kalep
