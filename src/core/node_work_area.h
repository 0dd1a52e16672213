// What the library knows about an open node, shared by the node's handles: what the connect learns, and what
// calls change later.
#pragma once

#include "core/handle_record.h"
#include "core/link/image.h"
#include "core/link/queues.h"
#include "core/link/sessions.h"
#include "core/link/symbols.h"
#include "core/types.h"

namespace kalep
{

// ---- What the connect learns -------------------------------------------------------------------------
// Read without a lock, though some of it comes late: what a busy controller did not tell at first, and what
// is looked up when it is needed.

// Facts of the whole node.
struct SystemWords {
    u16 max_axes;     // 32, 48, 72 or 96
    u16 max_spindles; // 8, 14, 16, 24 or 32
    u16 max_paths;
    u16 max_path_groups;
    u16 system_word5;
    u16 kernel_layout_version;
    u16 ctrl_axes, ctrl_servos, ctrl_spindles;
    u16 path_count;
    u16 path_group_count;
    u16 system_word11;
    char model_code[2];
    char mt_letters[2]; // of the second and the first path
    char series[4];
    char version[4];
    u16 addinfo;
    u16 capability_word; // bit 0: most functions answer 6 without it, but all of today's controllers have it
    u16 option_word_9968;
    u8 table153_flag6, table153_flag7;
    u32 program_feature_flags[4];
    u16 index_table_count;
    i32 cached_max_axes_raw, cached_max_spindles_raw; // -1: not yet read
};

struct PathSystemRow {
    char type_letters[2]; // a blank and M mill, T lathe, L laser, P punch press or W wire cutter
    u16 path_kind;        // 1 or 2
    u16 path_word48;
    u16 axes, servo_axes, spindles;
    u16 group_no;
    u16 row_word7, row_word8, row_word9;
    u16 alt_axes; // in the alternative numbering
};
static_assert(sizeof(PathSystemRow) == 22);

struct DncTable {
    u32 address; // offset in the common memory
    u16 entries;
};

// An entry of the kernel's task directory.
struct TaskDescriptor {
    u32 offset; // its own place in the common memory
    u32 offsets[3];
    u16 areas[3];
    u16 first_word, second_word;
};

inline constexpr u32 MAX_MAPPED_MACROS = 10;
struct MappedMacros {
    u32 count;
    u32 numbers[MAX_MAPPED_MACROS];
};

// How many parameters, settings or diagnosis items there are, and between which numbers.
struct NumberRange {
    u32 count, lowest, highest;
};

struct ParamStatistics {
    NumberRange params_table, params_scan; // as the kernel tells, which nothing asks for, and counted
    NumberRange settings_table, settings_scan;
};
static_assert(sizeof(ParamStatistics) == 48);

// Where the kernel keeps tool offsets: a table for each sort of value, in groups of offset slots.
struct ToolOffsetLayout {
    u32 group_stride;
    struct {
        CncAddress base;
        u32 element_size;  // 8: a double, else one byte
        u32 number_stride; // bytes from one slot to the next
        u32 per_group;     // slots
    } rows[12];
};
static_assert(sizeof(ToolOffsetLayout) == 196);

// The place of a sort of value in a path's slots.
struct ToolOffsetItem {
    u8 present;
    u8 layout_row;
    u16 position;
};

struct ToolOffsetPathDescriptor {
    CncAddress inch_address; // a word, 1 when the path's programs are in inches
    CncAddress decimals_address;
    u32 max_number;
    u32 slot_base;
    u32 split;
    u32 low_slot_base; // of the offsets up to number `split`
    ToolOffsetItem items[32];
};

// Points of pitch error compensation that follow each other.
struct PitchRange {
    u32 start, end;
    u16 attribute;
};

struct ChannelPairs {
    u16 count;
    u16 first[8], second[8];
};

// What the controller answered about the node. The node information map keeps this record as it is: for
// another layout, raise the version in CMakeLists.txt. Programs with the old one share the map otherwise, and
// misread it.
struct NodeAnswers {
    ParamStatistics param_stats;
    ChannelPairs channel_pairs;
    u32 capability_bits; // cnc_chkversion may add some
    u16 mcs_counts[3];   // of parameters in MCS sets (kalep/params.h)
};

// Features and table sizes of the node (handle/configuration.cpp).
struct NodeConfig : NodeAnswers {
    NumberRange diag_stats;
    u32 diag_index_count;
    u32 diag_index_number[32], diag_index_row[32];
    ToolOffsetLayout tofs_layout, tofs_layout_bg;
    u32 pitch_range_count;
    PitchRange pitch_ranges[8];
    u8 has_pitch_error_words; // values of two bytes
    u8 request_remap;
    u8 class_flag_is_optional; // handles may leave CLASS_FLAG out (link/queues.h)
    u16 transfer_mode; // a level: the higher, the newer the requests that the controller knows, whatever for
    u8 tool_mng_flag;
    u8 tool_edge_data_flag;
    u8 tool_edge_option_flag;
    u8 has_su_offsets;      // a vector of them (cnc_rdsuofs_vect)
    u8 has_nutator_offsets; // the same (cnc_rdnutatortofs_vect)
    u8 alt_axis_feature;
    u8 hidden_path_flag;
    u16 hidden_path_count;
    u8 function64_gate;
    u8 feature_14_30;
    u8 axis_letters_in_alarms; // parameter 3132 replaces the first letter of the axis's name
    u8 bg_macro_enabled;
    u8 opens_laser;     // the functions of laser machines, whatever the machine is,
    u8 opens_punch_too; // and those of punch presses
    u8 param_lock;
    u8 has_program_queue; // queue 4 takes the requests about programs
    u8 macro_ext_a;
    u8 macro_ext_b;
    u8 condense_choice; // how programs are condensed when the handle leaves that to the node; it stays 0
    u8 exec_text_parts; // of executing texts: 0, 1 or 2 (cnc_rdexecprog3). It stays 0: the texts tell

    // Learnt at the connect, though nothing asks for them. flag_N is a bit of parameter N.
    u8 flag_9915, flag_9947, flag_9976, flag_11350, flag_11354, flag_11356, flag_11375;
    u32 config_words_269[4];
};

// What the controller answered about a path. The node information map keeps this record, too: as above.
struct PathAnswers {
    u32 tofs_count;
    u32 zofs_count, zofs_ext_count;
    u32 macro_local_first, macro_local_last;
    u32 answer_1035[2]; // nothing asks for it
    u32 max_1035_a, max_1035_b;
    u32 intchk_count;
    u32 rtm_vars_count, rtm_var_count;
    u32 item_table_size;
    u16 pmacro_local_count[3], pmacro_common1_count[3], pmacro_common5_count[3];
    u16 tofs_type_word;
    u16 macro_code; // 0xFFFF: no custom macros
    u8 tofs_flag_a, tofs_flag_b, tofs_flag_c, tofs_flag_d, tofs_flag_e;
    u8 tofs_compound;
    u8 pmacro_kind_present[3];
    u8 rtm_present;
    u8 opmsg_types_present, opmsg_type4_present;
    u8 item_table_present;
};

// An address that the path's current block programs.
struct CmdBufferItem {
    u8 letter, second_letter;
    u16 unused;
    i32 number; // tells addresses of the same letter apart
    u32 value_index;
    CncAddress address; // of the kernel's item, when its letter may change; else 0
};
static_assert(sizeof(CmdBufferItem) == 16);

// The addresses as they were when they were last read.
struct CmdCache {
    u8 enabled;
    u8 kind; // of the path then: 1 mill, 2 lathe
    u32 count;
    CmdBufferItem items[20];
};

// Where the values of the addresses O and N lie.
struct OnValues {
    u8 kind; // of the path, as above
    u32 offsets[2];
};

// Word variables of P-code macros.
struct PmacroWords {
    u8 present;
    u8 flag;
    u16 attr;
    u32 count;
};

inline constexpr u16 LASER_UNIT_NONE = 0xFFFF;

// Features and table sizes of one path.
struct PathBlock {
    PathAnswers answers;
    ToolOffsetPathDescriptor tofs_path_desc;
    u8 macro_name_table;
    u8 opnl_enabled;
    u16 opnl_switch_count;
    u8 o8_programs; // program numbers have 8 digits
    u32 pmacro_block1_count, pmacro_block2_count;
    u16 pmacro_block1_size, pmacro_block2_size;
    PmacroWords pmacro_words;
    u8 opmsg_16_types;
    // A bit for each axis. Where the controller marks the axis, its position of background editing is halved
    // if the bit is set, else doubled.
    u32 halved_axes;
    u8 has_punch_tool_data, has_punch_multi_tools;
    u8 allows_both_punch_kinds; // tools and multi-tools side by side
    u8 has_punch_zones, allows_more_punch_zones;
    u8 laser_pscd_enabled; // there are tables of processing conditions
    u8 laser_pscd_gen2;    // they are those of the second generation
    u8 laser_edge2_enabled;
    u8 laser_nozzle_a, laser_nozzle_b, laser_nozzle_c; // any of them: nozzle coordinates
    u8 laser_trend_alt, laser_trend_enabled;
    u8 laser_increment_bits;
    u8 laser_axis_flags[MAX_AXES]; // bit 7: feeds have other decimals
    u16 laser_unit_index;          // the row of the path's laser in tables of laser units
    u8 laser_unit_ext1, laser_unit_ext2;
    u8 small_c_board; // the C board has less memory (cnc/machine/c_board.cpp)
    u8 laser_pierce_limit;
    u8 laser_trend_ready, diag8777_byte;
    u8 punch_feature;
    u8 laser_inch_power_flag;
    u8 has_edm_cram;                 // a memory of machines that erode (cnc/machine/edm_cram.cpp)
    u8 free_tool_numbers_by_path;    // each path has its own lowest free numbers of tools
    u8 screen_may_close_files_early; // before a client has written all (remote/screen/mailbox.cpp)
    u8 index_table_large;
    u8 laser_bits_29900, laser_bits_29901, laser_bits_26202;

    // Renewed by their readers, under a lock, when the path changes its kind (tables/command_buffer.cpp).
    CmdCache cmd_cache;
    OnValues on_value;
};

// The ring of the data server, and a word for each direction (cnc/programs/files/data_server_streams.h).
// Nothing tells where they are, so all stay 0.
struct DataServerPlaces {
    CncAddress ring;
    CncAddress read_state, write_state;
};

// ---- What calls change later -------------------------------------------------------------------------
// Each part is guarded by those who use it, in their own way.

// Programs that the controller reads from the folders of a device. Any handle of the node may go on with it.
struct FolderReading {
    u16 mode; // 0: nothing is read
    u16 background;
    char file[235];
    char folder[246];      // of the last file that was told
    HandleRecord* reader;  // whose read it is; null: its handle has closed, and others may begin
    bool alone;            // it holds the other paths
    bool holds[MAX_PATHS]; // paths, for as long as a read runs; whoever ends it releases them
    HandleRecord* holder;  // who holds them
};

// What the controller samples for the node's handles (cnc/servo/sampling.h).
struct Sampling {
    SampledChannels channels;      // those that any handle declared last
    SampledChannels next_channels; // others while the controller is asked for them
    u32 key;                       // from the controller; goes along with most requests
    u16 position_items;            // cnc/servo/position_sampling.cpp
};

// Where the 3D interference check writes its findings, as the last start found it (cnc/check3d/rings.cpp).
// Under the library lock: another handle may start meanwhile.
struct Check3dRing {
    i16 version, level; // below 1: there is none
    u32 slots, slot_bytes;
    i16 paths, entries; // in each slot
    u32 place;          // of the first slot in the common memory
};

// What the connect asked and nobody answered: a bit for each row of the tables in handle/configuration.cpp.
struct MissingFacts {
    u64 of_node;
    u64 of_paths[MAX_PATHS];
};

struct NodeWorkArea {
    // What the connect learns.
    SystemWords system;
    PathSystemRow path_rows[MAX_PATHS];
    SymbolDirectory symbols;
    PageMap page_map;
    MappedMacros mapped_macros;
    DncTable dnc_tables[MAX_PATHS];
    TaskDescriptor dnc_tasks[MAX_PATHS];
    CncAddress queue_entries[QUEUE_KINDS][MAX_PATHS][QUEUE_LANES]; // 0: none
    u32 area32_words[4];
    u32 open_word_a, open_word_b;
    DataServerPlaces data_server;
    CncAddress board_mailboxes[6]; // boards/mailbox.h; nobody fills them, 0: none
    NodeConfig config;
    PathBlock paths[MAX_PATHS];
    MemoryImage image;

    // What calls change later.
    SessionOwnerTable sessions; // by lane and kind
    char last_copied[256];      // the file that a copy or move has told last (cnc/programs/file_sessions.cpp)
    MissingFacts missing;
    FolderReading folder_reading;
    Sampling sampling;
    const HandleRecord* histories_stopped_by; // last (cnc/histories/recording.h)
    Check3dRing check3d;
};

} // namespace kalep
