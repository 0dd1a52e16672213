// What a path does, and how it is configured. Paths count from 0.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

inline constexpr Table PATH_STATUS{.symbol = 1, .row = 44};
inline constexpr Table PATH_STATUS_BG{.symbol = 110, .row = 44}; // of background editing
inline constexpr Table PATH_CONFIGURATION{.symbol = 40, .row = 56};
inline constexpr Table PATH_FIGURES{.symbol = 17, .row = 12};
inline constexpr Table PATH_SPINDLES{.symbol = 91, .row = 4}; // how many there are
inline constexpr Table RESTART{.symbol = 164, .row = 8};

// ---- Status ------------------------------------------------------------------------------------------

inline constexpr PathField<u32> read_running_program_number{PATH_STATUS, 0};
inline constexpr PathField<u32> read_sequence_number{PATH_STATUS, 4};
inline constexpr PathField<u32> read_main_program_number{PATH_STATUS, 8};
inline constexpr PathField<i32> read_operation_mode{PATH_STATUS, 12}; // 0: MDI
inline constexpr PathField<i32> read_manual_mode{PATH_STATUS, 16};
i32 read_run_state(HandleRecord& record, u32 path, i32& state);
inline constexpr PathField<i32> read_edit_code{PATH_STATUS, 24};
inline constexpr PathField<u32> read_status_bits{PATH_STATUS, 28};
inline constexpr PathField<u32> read_pending_alarm_kinds{PATH_STATUS, 32};
i32 read_path_state38(HandleRecord& record, u32 path, u16& state); // 0, 1 or 2
inline constexpr PathField<u32> read_pending_messages{PATH_STATUS, 40};

inline constexpr PathField<u32> read_running_program_number_bg{PATH_STATUS_BG, 0};
inline constexpr PathField<u32> read_sequence_number_bg{PATH_STATUS_BG, 4};
inline constexpr PathField<i32> read_operation_mode_bg{PATH_STATUS_BG, 12};
inline constexpr PathField<i32> read_manual_mode_bg{PATH_STATUS_BG, 16};
inline constexpr PathField<i32> read_run_state_bg{PATH_STATUS_BG, 20};
inline constexpr PathField<i32> read_edit_code_bg{PATH_STATUS_BG, 24};
inline constexpr PathField<u32> read_status_bits_bg{PATH_STATUS_BG, 28};
inline constexpr PathField<u32> read_pending_alarm_kinds_bg{PATH_STATUS_BG, 32};

i32 read_machine_state(HandleRecord& record, u32 path, u8& state);
inline constexpr PathField<u32> read_aux_status{{.symbol = 219, .row = 4}};
inline constexpr PathField<u32> read_laser_status_word{{.symbol = 234, .row = 8}};   // by laser unit
inline constexpr PathField<u8[2]> read_laser_unit_flags{{.symbol = 248, .row = 36}}; // by laser unit, too
inline constexpr PathField<u32> read_block_count{{.symbol = 14, .row = 4}};
inline constexpr PathField<u16> read_restart_state{{.symbol = 308, .row = 2}};
inline constexpr PathField<char[27]> read_tcode_message{{.symbol = 225, .row = 27}};

inline constexpr PathField<u16> read_restart_confirm_state{RESTART, 2};
inline constexpr PathField<u16> read_exdigit_features{RESTART, 4};
inline constexpr PathField<u8> read_position_attribute{RESTART, 6};
i32 read_restart_words(HandleRecord& record, std::span<u16> words); // one for each path from 0 on

// The axes of 5-axis machining of a kind, which counts from 1; -2 when the path doesn't have all of them.
i32 read_5ax_data_triplet(HandleRecord& record, u32 path, u32 kind, u16 (&axes)[5]);

// ---- Feed and speed ----------------------------------------------------------------------------------

inline constexpr PathField<ValuePair> read_path_actual_feed{{.symbol = 8, .row = 8}};
inline constexpr PathField<ValuePair> read_path_pair89{{.symbol = 89, .row = 8}};
inline constexpr PathField<ValuePair> read_path_pair155{{.symbol = 155, .row = 8}};
inline constexpr PathField<u32[3]> read_spcss_values{{.symbol = 72, .row = 12}};

struct PathSpeed {
    i32 value;
    i16 decimals;
    u16 flags; // callers get bit 2
};
inline constexpr PathField<PathSpeed> read_path_speed186{{.symbol = 186, .row = 8}};
i32 read_feed_mode(HandleRecord& record, u32 path, u32 block, u8& mode); // of the blocks 0 to 2

// ---- Programs ----------------------------------------------------------------------------------------

i32 read_mdi_program_state(HandleRecord& record, u32 path, u16& state); // -1 in other modes, too
// The name only with a number that is not negative.
i32 read_dnc_program_name(HandleRecord& record, u32 path, char (&name)[36], i32& number);

// ---- Configuration -----------------------------------------------------------------------------------

i32 read_path_mt_kind(HandleRecord& record, u32 path, u8& kind);   // 1 mill, 2 lathe
i32 read_path_kind_flag(HandleRecord& record, u32 path, u8& kind); // 1 or 2

// A TableCount that the record keeps for its current path.
struct PathCount {
    u16 offset;
    i32 PathCounts::* kept;
    i32 most = MAX_AXES;

    i32 operator()(HandleRecord& record, u32 path, i32& count) const;
};
inline constexpr PathCount read_path_axis_count{8, &PathCounts::axes};
inline constexpr PathCount read_path_servo_axis_count{12, &PathCounts::servos};
inline constexpr PathCount read_path_spindle_count{16, &PathCounts::spindles, MAX_SPINDLES};
inline constexpr TableCount read_alt_axis_count{{.symbol = 265, .row = 4}, 0, MAX_AXES};

// Nonzero: values have one more decimal place on axes whose unit code has bit 0 clear.
inline constexpr PathField<u32> read_programs_in_inch{PATH_CONFIGURATION, 20};
inline constexpr PathField<u32> read_machine_in_inch{PATH_CONFIGURATION, 24};

inline constexpr PathField<u32> read_path_kind{PATH_CONFIGURATION, 0}; // 0: G codes of a lathe
inline constexpr PathField<u32> read_reference_axis{PATH_CONFIGURATION, 36};
inline constexpr PathField<u32> read_path_group_index{PATH_CONFIGURATION, 40};
inline constexpr PathField<u32> read_gcode_system{PATH_CONFIGURATION, 44};
inline constexpr PathField<u32> read_path_word48{PATH_CONFIGURATION, 48};
i32 read_path_ref_unit_code(HandleRecord& record, u32 path, u32& code);

struct PathFigures {
    u32 word;
    u32 max_offset_number;
    u32 decimals;
};
inline constexpr PathField<PathFigures> read_path_figure_info{PATH_FIGURES};

} // namespace kalep
