// Facts and states of the whole controller.
#pragma once

#include <span>

#include "core/tables/table.h"

namespace kalep
{

inline constexpr Table SYSTEM{.symbol = 0};
inline constexpr Table LIMITS{.symbol = 166};
inline constexpr Table SYSTEM_CONFIGURATION{.symbol = 153};
inline constexpr Table KERNEL_LAYOUT{.symbol = 292};
inline constexpr Table MAPPED_MACROS{.symbol = 298};
inline constexpr Table MAPPED_MACRO_VALUES{.symbol = 299, .row = 8};

// ---- What the controller is --------------------------------------------------------------------------

struct SystemHeader {
    u8 kind; // 1, 2 or 3
    char series[4];
    char version[4];
    char model_code[4];
};
i32 read_system_header(HandleRecord& record, SystemHeader& header);

// 1 to 3 as the system's kind, 4 to 6 for machines of their own kind.
i32 read_machine_kind(HandleRecord& record, u8& kind);

// ---- What it has -------------------------------------------------------------------------------------

i32 read_max_axes(HandleRecord& record, i32& count);     // read once and kept
i32 read_max_spindles(HandleRecord& record, i32& count); // the same

inline constexpr TableCount read_node_axis_total{SYSTEM, 8, MAX_AXES};
inline constexpr TableCount read_node_servo_total{SYSTEM, 12, MAX_AXES};
inline constexpr TableCount read_node_spindle_total{SYSTEM, 16, MAX_SPINDLES};
inline constexpr TableCount read_path_count{SYSTEM, 32, MAX_PATHS};
inline constexpr TableCount read_node_group_count{SYSTEM, 36, MAX_PATHS};
inline constexpr NodeField<i32> read_max_groups{LIMITS, 0};
inline constexpr NodeField<i32> read_max_paths{LIMITS, 4};

// ---- How it is configured ----------------------------------------------------------------------------

inline constexpr NodeFieldOrZero<u16> read_transfer_mode{SYSTEM_CONFIGURATION, 0};
inline constexpr NodeFieldOrZero<u8> read_addinfo_high{SYSTEM_CONFIGURATION, 4};
inline constexpr NodeFieldOrZero<u8> read_sysconfig_byte6{SYSTEM_CONFIGURATION, 6};
inline constexpr NodeFieldOrZero<u8> read_sysconfig_byte7{SYSTEM_CONFIGURATION, 7};
bool has_double_positions(HandleRecord& record);
bool corrects_tenfold_units(HandleRecord& record);
i32 read_dtsv_state(HandleRecord& record, u16& state); // -1 also without a data server

inline constexpr NodeField<u16> read_layout_version{KERNEL_LAYOUT, 0};
inline constexpr NodeField<u8> read_connect_layout_flags{KERNEL_LAYOUT, 2};
inline constexpr NodeField<u32[4]> read_config_words_269{{.symbol = 269}};
inline constexpr NodeField<u16[10]> read_paxis_path_table{{.symbol = 249}};
inline constexpr NodeFieldOrZero<u8> read_zofs_option_byte{{.symbol = 306}};
i32 read_capability_bits(HandleRecord& record, u32& bits); // adds bits to those that are known

// ---- Macro variables that the kernel shares ----------------------------------------------------------

i32 read_mapped_macro_count(HandleRecord& record, u32& count); // at most 10
i32 read_mapped_macro_numbers(HandleRecord& record, std::span<u32> numbers);
i32 read_mapped_macro_value(HandleRecord& record, u32 path, u32 index, f64& value);

// ---- States ------------------------------------------------------------------------------------------

i32 read_cnc_date(HandleRecord& record, std::span<u32, 3> date); // year, month, day
i32 read_cnc_time(HandleRecord& record, std::span<u32, 3> time); // hour, minute, second

i32 read_analog_input(HandleRecord& record, u32 input, u16& value); // of the analog inputs 0 and 1

struct TdiState {
    u16 words[4];
    u8 byte;
};
inline constexpr NodeField<TdiState> read_tdi_status{{.symbol = 312}};

// Counts the changes of the axes' alternative numbering.
inline constexpr NodeField<u32> read_alt_axis_map_counter{{.symbol = 263}};
inline constexpr NodeField<u16> read_selected_path_no{{.symbol = 333}};
inline constexpr NodeField<u32> read_vc_program_number{{.symbol = 311}};
inline constexpr NodeField<u16> read_sysfolder_num{{.symbol = 165}};
inline constexpr NodeField<u32> read_axis_generation{{.symbol = 71}};
inline constexpr NodeField<u16> read_word172{{.symbol = 172}};
inline constexpr NodeField<u32> read_diagnosis_4900{{.symbol = 238}};

} // namespace kalep
