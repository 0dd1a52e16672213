// The memory that the simulated PMC shares. Its tables name places by addresses of the simulator's process;
// they become pointers only here, and only where all the bytes lie in a mapped view.
#pragma once

#include "core/types.h"

namespace kalep
{

struct HandleRecord;

using SimulatorAddress = u32; // an address in the simulator's process

// The map "PMC_SETTING_INFO": where the simulator has its memories.
struct PmcSettings {
    u32 unused[10];
    SimulatorAddress io_memory;
    SimulatorAddress safety_io_memory; // 0: no safety PMC
    u32 unused2[3];
    SimulatorAddress common_memory;
    u32 unused3[11];
    SimulatorAddress cnc_memory;
};
static_assert(offsetof(PmcSettings, io_memory) == 40);
static_assert(offsetof(PmcSettings, common_memory) == 60);
static_assert(offsetof(PmcSettings, cnc_memory) == 108);

// ---- Common memory: the PMC's configuration and its mailbox ------------------------------------------
// Mapped while the node's configuration is loaded (work_areas.h).

bool pmc_map_common_ram(u16 node);
void pmc_unmap_common_ram();

// Null unless all the bytes lie in the common memory.
std::byte* pmc_common_ram_pointer(SimulatorAddress address, std::uint64_t bytes);

// A place in the areas of the controller (core/link/views.h), where the PMC has tables of its own. Null
// unless all the bytes lie there.
std::byte* pmc_cnc_memory_pointer(SimulatorAddress address, std::uint64_t bytes);

// ---- I/O memory: the signals -------------------------------------------------------------------------
// Mapped when first used.

// A place in the signals of a PMC; null unless all the bytes lie there. Safety PMCs have a memory of their
// own where the simulator shares one.
std::byte* pmc_ioram_pointer(const HandleRecord& record, u32 unit_type, SimulatorAddress address,
                             std::uint64_t bytes);
bool pmc_has_safety_pmc(const HandleRecord& record);
void pmc_unmap_ioram();

} // namespace kalep
