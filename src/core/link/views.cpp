#include "core/link/views.h"

#include <array>
#include <cstdio>
#include <cstring>

#include "core/link/executor.h"
#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

// The areas of a simulator that publishes no list of them.
struct NamedArea {
    u16 area;
    const char* name;
};
constexpr NamedArea SHARED_AREA_FALLBACK[] = {
    {0, "SIM_VERO_PARA_RAM"},  {1, "SIM_VERO_FTRQ_RAM1"}, {2, "SIM_VERO_FTRQ_RAM2"},
    {3, "SIM_VERO_FTRQ_RAM3"}, {4, "SIM_VERO_FTRQ_RAM4"}, {12, "SIM_VERO_TLFE_RAM"},
    {16, "SIM_VERO_TOFS_RAM"}, {20, "SIM_VERO_ABFB_RAM"}, {24, "SIM_VERO_BG_EXP"},
    {28, "SIM_VERO_VQGD_EXP"}, {32, "ZELT_MMCMEM"},       {36, "SIM_VERO_ABUF_RAM"},
    {40, "SIM_VERO_MBUF_RAM"}, {44, "SIM_VERO_LBUF_RAM"}, {52, "SIM_VERO_WATC_RAM"},
    {56, "SIM_VERO_MCR_RAM"},  {60, "SIM_VERO_AUTS_RAM"},
};

constexpr int AREAS = 64;
constexpr u32 AREA_NAME_BYTES = 32;
constexpr u32 SIMULATOR_PID_OFFSET = 0xCC200;
constexpr std::string_view SIMULATOR_PROGRAMS[] = {"VMRHOST.EXE", "KRHOST.EXE"};

struct Attachment {
    i32 count = 0;
    u16 node = 0;
    u32 simulator_id = 0;
    platform::Process simulator;
    std::array<platform::SharedMemory, AREAS> areas;
};
constinit Permanent<Attachment> attachment;

bool map_area(u16 area, std::string_view name, u16 node)
{
    attachment->areas[area] = platform::SharedMemory::open(format_object_name(name, node));
    return static_cast<bool>(attachment->areas[area]);
}

bool map_listed_areas(const platform::SharedMemory& list, u16 node)
{
    if (list.size() < AREAS * AREA_NAME_BYTES) return false;
    for (u16 area = 0; area < AREAS; ++area) {
        const char* name = reinterpret_cast<const char*>(list.data()) + area * AREA_NAME_BYTES;
        if (*name && !map_area(area, {name, strnlen(name, AREA_NAME_BYTES)}, node)) return false;
    }
    return true;
}

bool map_areas(u16 node)
{
    if (auto list = platform::SharedMemory::open(format_object_name("SIM_VERO_MEM_MAP_FILE_LIST", node)))
        return map_listed_areas(list, node);
    for (const NamedArea& row : SHARED_AREA_FALLBACK)
        if (!map_area(row.area, row.name, node)) return false;
    return true;
}

void unmap_all_views()
{
    attachment->areas = {};
    attachment->simulator = {};
    forget_executor();
}

u32 read_simulator_pid()
{
    u32 id = view_get<u32>(COMMON_AREA, SIMULATOR_PID_OFFSET);
    return id ? id : platform::find_process(SIMULATOR_PROGRAMS);
}

} // namespace

std::string format_object_name(std::string_view base, u16 node)
{
    std::string name(base);
    if (node == 9) return name; // the only one whose objects have no suffix
    char suffix[8];
    std::snprintf(suffix, sizeof suffix, "_%03u", node);
    return name + suffix;
}

i16 attach_views(u16 node)
{
    const bool renewing = attached_simulator_ended();
    if (attachment->count > 0 && !renewing) {
        ++attachment->count;
        return RC_OK;
    }
    // Our own views would keep the memory of the ended simulator alive under its names.
    unmap_all_views();
    if (!map_areas(node)) {
        unmap_all_views();
        return renewing ? RC_SIMULATOR_GONE : RC_NO_SHARED_MEMORY;
    }
    attachment->node = node;
    attachment->simulator_id = read_simulator_pid();
    attachment->simulator = platform::Process(attachment->simulator_id);
    ++attachment->count;
    return RC_OK;
}

void detach_views()
{
    if (--attachment->count == 0) unmap_all_views();
}

u16 attached_node()
{
    return attachment->node;
}

bool attached_simulator_ended()
{
    return attachment->count > 0 && !attachment->simulator.lives();
}

u32 attached_simulator()
{
    return attachment->simulator_id;
}

bool simulator_lives(u16 node)
{
    return attachment->node == node && attachment->simulator.lives();
}

std::byte* view_address(u16 area, u32 offset, ByteCount length)
{
    if (area >= AREAS) return nullptr;
    // The first part of the common memory lies behind the rest of its view.
    if (area == COMMON_AREA && offset < 0x40000) offset += 0x200000;
    const platform::SharedMemory& view = attachment->areas[area];
    return std::uint64_t{offset} + length.bytes <= view.size() ? view.data() + offset : nullptr;
}

u32 view_bytes_from(const std::byte* place)
{
    for (const platform::SharedMemory& view : attachment->areas)
        if (place >= view.data() && place < view.data() + view.size())
            return view.data() + view.size() - place;
    return 0;
}

} // namespace kalep
