#include "core/pmc/memory.h"

#include <cstring>
#include <mutex>

#include "core/handle_record.h"
#include "core/link/views.h"
#include "core/permanent.h"
#include "core/pmc/work_areas.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

struct MappedMemory {
    platform::SharedMemory view;
    SimulatorAddress start = 0;
};

constinit Permanent<MappedMemory> common;
SimulatorAddress cnc_memory = 0;

constinit Permanent<MappedMemory> io, safety_io;
constinit Permanent<std::recursive_mutex> io_lock; // several threads may be the first to use the I/O memory

platform::SharedMemory open_map(u16 node, std::string_view name)
{
    return platform::SharedMemory::open(format_object_name(name, node));
}

bool read_settings(u16 node, PmcSettings& settings)
{
    const platform::SharedMemory map = open_map(node, "PMC_SETTING_INFO");
    if (map.size() < sizeof settings) return false;
    std::memcpy(&settings, map.data(), sizeof settings);
    return true;
}

std::byte* pointer(const MappedMemory& memory, SimulatorAddress address, std::uint64_t bytes)
{
    const u32 offset = address - memory.start; // beyond every view for an address below the start
    return offset + bytes <= memory.view.size() ? memory.view.data() + offset : nullptr;
}

void map_ioram(u16 node)
{
    PmcSettings settings;
    if (io->view || !read_settings(node, settings)) return;
    *io = {open_map(node, "KRB_PMC_IORAM"), settings.io_memory};
    *safety_io = {open_map(node, "KRB_PMCS_IORAM"), settings.safety_io_memory};
}

} // namespace

bool pmc_map_common_ram(u16 node)
{
    PmcSettings settings;
    if (!read_settings(node, settings)) return false;
    *common = {open_map(node, "SIM_VERO_COMMON_RAM_PC"), settings.common_memory};
    cnc_memory = settings.cnc_memory;
    return static_cast<bool>(common->view);
}

void pmc_unmap_common_ram()
{
    *common = {};
}

std::byte* pmc_common_ram_pointer(SimulatorAddress address, std::uint64_t bytes)
{
    return pointer(*common, address, bytes);
}

std::byte* pmc_cnc_memory_pointer(SimulatorAddress address, std::uint64_t bytes)
{
    constexpr u16 AREAS = 32; // that the PMC can name
    const CncAddress place = address - cnc_memory;
    return view_address(address_area(place) % AREAS, address_offset(place), bytes);
}

std::byte* pmc_ioram_pointer(const HandleRecord& record, u32 unit_type, SimulatorAddress address,
                             std::uint64_t bytes)
{
    const std::lock_guard lock(*io_lock);
    map_ioram(record.node);
    const bool safety = unit_type == SAFETY_PMC && safety_io->view;
    return pointer(safety ? *safety_io : *io, address, bytes);
}

bool pmc_has_safety_pmc(const HandleRecord& record)
{
    const std::lock_guard lock(*io_lock);
    map_ioram(record.node);
    return safety_io->start != 0;
}

void pmc_unmap_ioram()
{
    const std::lock_guard lock(*io_lock);
    *io = {};
    *safety_io = {};
}

} // namespace kalep
