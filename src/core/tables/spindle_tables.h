// Values, states and names of spindles. Spindles count from 0 in their path; -1 is the path's selected
// spindle, which may belong to another path.
#pragma once

#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

inline constexpr Table SPINDLE_SIGNALS{.symbol = 35, .row = 8};
inline constexpr Table SPINDLE_NAMES{.symbol = 77, .row = 36};

// ---- Which spindles there are ------------------------------------------------------------------------

inline constexpr TableCount read_spindle_total{SYSTEM, 52, MAX_SPINDLES};
inline constexpr TableCount read_path_spindle_total{PATH_SPINDLES, 0, MAX_SPINDLES};

// The selected spindle, when its path has it.
i32 active_spindle_checked(HandleRecord& record, u32 path, i32& index, i32& spindle_path);
// The path and index of a spindle of the controller.
i32 locate_node_spindle(HandleRecord& record, i32 node_spindle, i32& path, i32& index);

// ---- Speed and load ----------------------------------------------------------------------------------

inline constexpr SpindleField<ValuePair> read_spindle_actual_speed{{.symbol = 9, .row = 8}};
inline constexpr SpindleField<i32> read_spindle_kind_word{{.symbol = 3, .row = 8}};
inline constexpr SpindleField<u16> read_spindle_load_meter{{.symbol = 24, .row = 4}};
inline constexpr SpindleField<i32[3]> read_spindle_monitor_row{{.symbol = 36, .row = 12}};
inline constexpr SpindleField<i32> read_spindle_load_torque{{.symbol = 38, .row = 4}};
inline constexpr SpindleField<i32> read_spindle_load{{.symbol = 48, .row = 4}};
inline constexpr SpindleField<i32> read_spindle_word49{{.symbol = 49, .row = 4}};
inline constexpr SpindleField<i32[2]> read_spindle_speeds{{.symbol = 50, .row = 8}};
inline constexpr SpindleField<i32[2]> read_spindle_pair335{{.symbol = 335, .row = 8}};

struct SpindleValues {
    u16 word;
    u16 unused;
    i32 values[3];
};
inline constexpr SpindleField<SpindleValues> read_spindle_entry283{{.symbol = 283, .row = 16}};

struct SpindleCommand {
    i32 value;
    u32 path;
    u8 states[2];
};
inline constexpr SpindleField<SpindleCommand> read_spindle_command{{.symbol = 327, .row = 16}};

struct SmrtlmItem {
    u32 value;
    u16 words[2];
};
i32 read_smrtlm_spindle_data(HandleRecord& record, u32 path, i32 spindle, SmrtlmItem (&items)[12]);

// ---- States ------------------------------------------------------------------------------------------

inline constexpr SpindleField<u32> read_spindle_opmode{{.symbol = 30, .row = 4}};
inline constexpr SpindleField<u32> read_spindle_alarm{{.symbol = 34, .row = 4}};
inline constexpr SpindleField<i32[2]> read_spindle_safety{{.symbol = 142, .row = 8}};
inline constexpr SpindleField<u8[4]> read_spindle_control_di{SPINDLE_SIGNALS, 0};
inline constexpr SpindleField<u8[4]> read_spindle_control_do{SPINDLE_SIGNALS, 4};

inline constexpr SpindleField<i32> read_spindle_position_error{{.symbol = 31, .row = 4}};
inline constexpr SpindleField<i32> read_spindle_position_error2{{.symbol = 32, .row = 4}};
inline constexpr SpindleField<i32> read_spindle_sync_error{{.symbol = 33, .row = 4}};
// The spindle with which a spindle of the controller is synchronised; -1 when it is not.
i32 read_spindle_sync_partner(HandleRecord& record, u32 node_spindle, i32& partner);

// How far the path's synchronised spindles are apart; zeros without any.
struct SpindleSyncErrors {
    u32 master, slave, third;
};
i32 read_spindle_sync_errors(HandleRecord& record, u32 path, SpindleSyncErrors& errors);

// ---- Names -------------------------------------------------------------------------------------------

i32 read_spindle_name(HandleRecord& record, u32 path, i32 spindle, KernelName& name);
inline constexpr SpindleField<u32> read_spindle_name_word{SPINDLE_NAMES, 12}; // 0: a lone S gets a number

} // namespace kalep
