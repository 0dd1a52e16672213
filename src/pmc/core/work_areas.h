// What every PMC function works on: the state of its handle, and the configuration of the simulated PMC.
#pragma once

#include <span>

#include "core/types.h"
#include "pmc/core/memory.h"

#include <kalep/pmc.h>

namespace kalep
{

struct PmcParameterText;

// ---- The simulator's tables --------------------------------------------------------------------------

// A memory area of a PMC path. It has two names: a letter and a type, each with byte numbers of its own.
struct PmcAreaEntry {
    u16 path;
    u16 letter;
    u32 letter_start; // number of its first byte under the letter
    u32 size;
    SimulatorAddress address;
    SimulatorAddress second_address;
    u16 attribute;
    u8 unused;
    u8 type;
    u32 type_start; // number of its first byte under the type
    u32 unused2[2];
};
static_assert(sizeof(PmcAreaEntry) == 36);
static_assert(offsetof(PmcAreaEntry, attribute) == 20);
static_assert(offsetof(PmcAreaEntry, type_start) == 24);

// Directories begin with the number of their items; the items follow from offset 8.
struct PmcDirectoryItem {
    SimulatorAddress address;
    u32 size;
};

// ---- The node's configuration ------------------------------------------------------------------------

inline constexpr int PMC_PATHS = 6;
inline constexpr int PMC_PROGRAMS = 41;
inline constexpr u32 SAFETY_PMC = 9; // unit type

// A table that the simulator keeps in its memory.
struct PmcTable {
    SimulatorAddress address;
    u16 size; // 0: there is none
};

// Machine signals that can be overridden, a byte of each kind for every signal byte.
struct PmcIoGroup {
    SimulatorAddress enables, values, signals;
    u32 size; // 0: there is none
};

struct PmcPath {
    u32 unit_type;
    std::span<const PmcAreaEntry> areas;
    PmcTable data_table_control, extra_relay_control;
    PmcIoGroup x_groups[6], y_groups[6];
    u16 data_table_groups, extra_relay_groups, timers; // at most
    u8 first_program, program_count;
};

struct PmcProgramRecord {
    u32 number;
    SimulatorAddress directory;
    std::span<const u32> status; // of the program's objects
};

struct CncSignals {
    PmcTable into_cnc, out_of_cnc;
};

// One for the process, as it is attached to one simulator at a time.
struct PmcNodeWorkArea {
    u16 node;       // whose configuration this is
    u16 path_count; // 0: nothing is loaded
    u32 default_language;
    i32 poll_limit; // polls before a command gives up; below 1: no limit
    std::span<std::byte> mailbox;
    PmcPath paths[PMC_PATHS];
    PmcProgramRecord programs[PMC_PROGRAMS];
    CncSignals cnc_signals[MAX_PATHS];
};

// Null when the path has no such program.
const PmcProgramRecord* pmc_program_record(const PmcNodeWorkArea& node, u32 path, u32 program);

// The bytes that an item of a directory names; none when it is missing or they lie outside the common memory.
std::span<std::byte> pmc_resolve_dir_entry(SimulatorAddress directory, u32 index);

// ---- The handle's state ------------------------------------------------------------------------------

// Also lives in memory that a caller of the remote server brings: its size is fixed.
struct PmcHandleWorkArea {
    HandleRecord* record;
    PmcNodeWorkArea* node;
    u16 path, program;    // selected, from 0
    u16 detail1, detail2; // why the PMC refused the last command
    u32 unused[3];
    i32 language;                     // -1: the node's default
    PmcParameterText* parameter_text; // being read or written
    u8 application;
};
static_assert(sizeof(PmcHandleWorkArea) == 40);

} // namespace kalep
