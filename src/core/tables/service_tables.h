// What the kernel tells to the services of a machine: monitors, histories, tools, patterns and the like.
// Records are those of the functions that hand them out.
#pragma once

#include <span>

#include <kalep/offsets.h>
#include <kalep/path_tables.h>
#include <kalep/positions.h>

#include "core/tables/table.h"

namespace kalep
{

// ---- Numbers and states ------------------------------------------------------------------------------

inline constexpr RowField<u16> read_qset_tofs_number{{.symbol = 101, .row = 4}};
inline constexpr RowField<u16> read_qset_zofs_number{{.symbol = 102, .row = 4}};
inline constexpr NodeField<u8> read_safety_status_byte{{.symbol = 188}};
inline constexpr PathField<u8[2]> read_interpolation_types{{.symbol = 99, .row = 4}};
inline constexpr PathField<u8[2]> read_interpolation_types_bg{{.symbol = 118, .row = 4}};
inline constexpr PathField<u16[2]> read_io_assignment{{.symbol = 213, .row = 4}};
inline constexpr RowField<u8> read_edge_active{{.symbol = 220, .row = 1}};

// Of one of the five rotary axes and centres. Mode 0: of the node; 1: of the path.
i32 read_volcomp_value(HandleRecord& record, u32 path, u32 index, u32 mode, u32& value);
// The free tool numbers of the node, or with another kind than 0 of a row.
i32 read_tool_free_min_num(HandleRecord& record, u32 row, u32 kind, u16 (&numbers)[8]);
// Index -1: a word for each of `count` paths; else that of one path, from 1 on.
i32 read_hdck_nochange_info(HandleRecord& record, i32 index, u32 count, std::span<i32> words);
struct LearningTransferEntry {
    u16 words[3];
};
i32 read_learning_transfer_entry(HandleRecord& record, u16 kind, u32 number, LearningTransferEntry& entry);

// ---- Key history -------------------------------------------------------------------------------------

struct KeyHistoryRing {
    CncAddress buffer;
    u32 size;
    u16 first, next;
};
i32 read_key_history_ring(HandleRecord& record, KeyHistoryRing& ring);
void key_history_put_byte(CncAddress address, u8 key);
void key_history_set_index(HandleRecord& record, u16 next);

// ---- Machine manager and state recording -------------------------------------------------------------

inline constexpr NodeField<u32> read_kmm_alarm{{.symbol = 97}};
// What a kind (0 to 3) asks for, each field at its place in the record of all.
i32 read_kmm_data(HandleRecord& record, u32 kind, std::span<std::byte, 376> data);

inline constexpr NodeField<u8> read_msr_monitor_counts{
    {.symbol = 235}}; // units, and from bit 4 on PMC blocks
struct MsrMonitorUnit {
    u8 byte;
    u32 words[2];
    struct {
        u8 bytes[4];
        u32 word;
    } items[16];
    u32 values[16];
};
i32 read_msr_monitor_unit(HandleRecord& record, i32 unit,
                          MsrMonitorUnit& data); // -4 for one that is not there
struct MsrMonitorPmcInfo {
    struct {
        u8 bytes[3];
        u32 address;
    } items[2];
    u16 values[2][32]; // the low bytes are filled
};
i32 read_msr_monitor_pmcinfo(HandleRecord& record, i32 block, MsrMonitorPmcInfo& info);

// ---- Positions and coordinates -----------------------------------------------------------------------

inline constexpr int NO_COORDINATES = 4;
struct TwpFeature {
    u32 values[3];
    u16 words[3][3];
};
// Of a tilted working plane, of two kinds. NO_COORDINATES when there are none; the record is filled all the
// same.
i32 read_twp_feature_coord(HandleRecord& record, u32 path, u32 kind, TwpFeature& feature);

i32 read_actpos_w_block(HandleRecord& record, u32 index, u32 (&words)[6]);

// A block of samples, which the kernel may use again afterwards. -1 when none is full.
i32 read_grouped_positions3(HandleRecord& record, std::span<GrpPosRecord> positions);
i32 read_grouped_positions2(HandleRecord& record, u32 kind, std::span<GrpPosRecord> positions);

// ---- Patterns and tools ------------------------------------------------------------------------------

struct RctSelection {
    u32 pattern;
    u16 value;
};
inline constexpr RowField<RctSelection> read_rct_pattern_select{{.symbol = 291, .row = 32}};
struct FssSelection {
    u16 pattern;
    i8 kind;
    u8 unused[5];
    char name[24];
};
inline constexpr RowField<FssSelection> read_fss_pattern_select{{.symbol = 322, .row = 32}};
i32 read_fct_fss_info(HandleRecord& record, u32 row, std::span<std::byte, 32> info);

// One sort of data about the current state of a spindle's orientation and cutting; -1: all of them.
i32 read_soc_current_data(HandleRecord& record, i32 kind, u32 row, std::span<std::byte, 72> data);

// Those of a group out of the first `count` entries of a list; `count`: how many there are.
i32 read_anm_tool_radius(HandleRecord& record, i32 group, u32 kind, u32 list, u32& count,
                         std::span<AnmToolRadiusRecord> tools);

i32 read_pt_comment(HandleRecord& record, u32 row, PtCommentRecord& comment);

// ---- Index tables ------------------------------------------------------------------------------------

// Where the kernel keeps them, and what it says about each.
inline constexpr NodeField<CncAddress> find_index_tables{{.symbol = 227}, 4};
inline constexpr NodeField<CncAddress> find_index_information{{.symbol = 228}, 4};

// ---- Fine torque -------------------------------------------------------------------------------------

// Of mode 0 or 1; mode 1 has information only where the function is present.
struct FtrqInfo {
    u8 present, bits, data_kind;
};
i32 read_ftrq_info(HandleRecord& record, u32 path, u32 mode, FtrqInfo& info);
struct FtrqStoreCount {
    CncAddress data;
    u32 stored; // how many
};
i32 read_ftrq_store_count(HandleRecord& record, u32 path, u32 mode, FtrqStoreCount& count);

// ---- Servo buses -------------------------------------------------------------------------------------

struct QvlkComstatDetail {
    u32 words[2];
    u8 bytes[2];
};
i32 read_qvlk_comstat_detail(HandleRecord& record, u32 group, i32 selector, i32 item,
                             QvlkComstatDetail& detail);

} // namespace kalep
