// What every PMC function works on: the state of its handle, and the configuration of the simulated PMC.
#pragma once

#include <span>
#include <vector>

#include <kalep/pmc.h>
#include <kalep/pmc_signals.h>

#include "core/pmc/memory.h"
#include "core/types.h"

namespace kalep
{

// Parameters that a handle is reading or writing as text. It ends with the handle.
struct PmcParameterText {
    virtual ~PmcParameterText() = default;
};

// ---- The simulator's tables --------------------------------------------------------------------------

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
    SimulatorAddress follows; // a bit for each signal: 1 follows the machine, 0 is overridden
    SimulatorAddress values;  // of what is overridden
    SimulatorAddress machine;
    u32 size; // 0: there is none
};

struct PmcPath {
    u16 index;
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
    std::span<std::byte> mailbox;
    PmcPath paths[PMC_PATHS];
    PmcProgramRecord programs[PMC_PROGRAMS];
    CncSignals cnc_signals[MAX_PATHS];
};

// Null when the path has no such program.
const PmcProgramRecord* pmc_program_record(const PmcNodeWorkArea& node, u32 path, u32 program);

// The bytes that an item of a directory names; none when it is missing or they lie outside the common memory.
std::span<std::byte> pmc_resolve_dir_entry(SimulatorAddress directory, u32 index);

// Closes what outlives the last handle, of all nodes: the library is unloaded.
void pmc_close_nodes();

// ---- The handle's state ------------------------------------------------------------------------------

// Also lives in memory that a caller of the remote server brings: its size is fixed.
struct PmcHandleWorkArea {
    HandleRecord* record;
    PmcNodeWorkArea* node;
    u16 path, program;    // selected, from 0
    u16 detail1, detail2; // why the PMC refused the last command
    u32 unused[3];
    u32 language; // of the PMC's messages
    PmcParameterText* parameter_text;
    u8 application;
};
static_assert(sizeof(PmcHandleWorkArea) == 40);

// Every PMC body calls this first: the details of the last command no longer count. Returns the selected
// path, or null when there is no such path any more: RC_NOT_AVAILABLE for functions that work on it.
const PmcPath* pmc_enter(HandleRecord& record);
// The same for bodies that send no command: they have nothing to settle with the PMC, and wait for nobody.
const PmcPath* pmc_enter_memory(HandleRecord& record);

// A path by its number, a negative one for the selected path, or by its unit type. Null when there is none.
const PmcPath* pmc_path(const HandleRecord& record, i32 path);
const PmcPath* pmc_path_of_unit(const HandleRecord& record, u32 unit_type);

// ---- Without a handle --------------------------------------------------------------------------------
// What the process knows of the PMC that a handle opened last. The areas are forgotten when it is released.

struct PmcKnownPaths {
    u32 count;
    u32 unit_types[PMC_PATHS];
};
PmcKnownPaths pmc_known_paths();
std::vector<PmcAreaEntry> pmc_known_areas(u32 path);

bool pmc_configuration_is_free(); // no other thread has locked it

} // namespace kalep
