// System information: what kind of controller a node is, and what it consists of.
#pragma once

#include "core/handle_record.h"

#include <kalep/status.h>

namespace kalep
{

// The node in 260 words, as remote clients get it too.
struct PathSummary {
    u16 type_letters;
    u16 path_kind;
    u16 word48;
    u16 axes;
    u16 row_words[6]; // servo axes, spindles, group and three more
    u16 tofs_type_word;
    u16 tofs_compound;
    u16 flags;
    u16 unused[3];
};
struct NodeSystemSummary {
    u16 series_number; // 0: one that the library doesn't know
    u16 constant5, constant3;
    u16 max_axes, max_spindles, max_paths, max_path_groups, system_word5;
    u16 ctrl_axes, ctrl_servos, ctrl_spindles;
    u16 path_count; // without paths that the handle does not see
    u16 path_group_count, system_word11;
    u16 capability_word; // for remote sessions option_word_9968, with bit 0 set
    u16 addinfo;         // without bits 0 to 2
    u16 has_tool_edges;
    u16 date, time; // of the controller, packed as in MS-DOS
    u16 unused;
    PathSummary paths[MAX_PATHS];
};
static_assert(sizeof(NodeSystemSummary) == 520);

enum class SummaryFor : u16 { application = 0, remote_session = 1 };

i16 cnc_sysinfo_impl(HandleRecord& record, SysInfoRecord* info);
void read_sysinfo_ex(HandleRecord& record, SummaryFor reader, NodeSystemSummary& summary);

// `count` is the records that have room, then the records read.
i16 cnc_rdsyssoft3_impl(HandleRecord& record, i16 start, i16* count, i16* word, SysSoftRecord* records);
i16 cnc_rdsyssoft3_str_impl(HandleRecord& record, i16 start, i16* count, i16* word,
                            SysSoftTextRecord* records);
i16 cnc_rdsyshard_impl(HandleRecord& record, i16 start, i16* count, SysHardRecord* records);
i16 cnc_rdsyshard_str_impl(HandleRecord& record, i16 start, i16* count, i16* word,
                           SysHardTextRecord* records);

// ---- Small facts -------------------------------------------------------------------------------------

i16 cnc_chglang_impl(HandleRecord& record, i8 language);
i16 cnc_rdipltp_impl(HandleRecord& record, u8* a, u8* b);
i16 cnc_rdipltp_bg_impl(HandleRecord& record, u8* a, u8* b);
i16 cnc_rdioassigned_impl(HandleRecord& record, u16* a, u16* b);
i16 cnc_chkversion_impl(HandleRecord& record, u32* bits);
bool macroinfo_model_check(HandleRecord& record);

} // namespace kalep
