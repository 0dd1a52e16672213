#include "core/pmc/work_areas.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <utility>
#include <vector>

#include "core/handle_record.h"
#include "core/link/views.h"
#include "core/permanent.h"
#include "core/pmc/late_answers.h"
#include "core/pmc/locks.h"
#include "core/pmc/permissions.h"
#include "core/pmc/settle.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr u32 NODE_WORK_AREA_BYTES = 3068; // what servers allocate; the library uses a block of its own

constinit PmcNodeWorkArea loaded{};
constinit Permanent<std::vector<PmcAreaEntry>> loaded_areas;
constinit PmcKnownPaths known_paths{};

// Callers without a handle read these while another thread may open the node or free its last handle.
constinit Permanent<std::recursive_mutex> configuration;

// ---- Reading the simulator's directories -------------------------------------------------------------

// Zeros where there is no common memory.
template <typename T>
T read(SimulatorAddress address)
{
    T value{};
    if (const std::byte* place = pmc_common_ram_pointer(address, sizeof value))
        std::memcpy(&value, place, sizeof value);
    return value;
}

// Items of a table; none unless all of them lie in the common memory.
template <typename T>
std::vector<T> read_items(SimulatorAddress address, u32 count)
{
    const std::byte* place = pmc_common_ram_pointer(address, sizeof(T) * std::uint64_t{count});
    if (!place || count == 0) return {};
    std::vector<T> items(count);
    std::memcpy(items.data(), place, sizeof(T) * count);
    return items;
}

u32 item_count(SimulatorAddress directory)
{
    return read<u32>(directory);
}

PmcDirectoryItem directory_item(SimulatorAddress directory, u32 index)
{
    if (index >= item_count(directory)) return {};
    return read<PmcDirectoryItem>(directory + 8 + index * sizeof(PmcDirectoryItem));
}

PmcTable table(PmcDirectoryItem item)
{
    return {item.address, static_cast<u16>(item.size)};
}

// Items of the node's directory.
enum : u32 { NODE_PATHS, NODE_AREAS, NODE_MAILBOXES, NODE_CNC_SIGNALS, NODE_PROGRAMS };

// Items of a path's and of a program's directory.
enum : u32 {
    PATH_DATA_TABLE_CONTROL = 0,
    PROGRAM_STATUS = 4,
    PATH_IO_GROUPS = 5,
    PATH_SETTINGS = 6,
    PATH_EXTRA_RELAY_CONTROL = 7,
};

SimulatorAddress configuration_root(u16 node)
{
    const auto map = platform::SharedMemory::open(format_object_name("SIM_VERO_KBN4_AREA", node));
    SimulatorAddress root = 0;
    if (map.size() >= 16) std::memcpy(&root, map.data() + 12, sizeof root);
    return root;
}

SimulatorAddress path_directory(SimulatorAddress root, u32 path)
{
    return read<u32>(root + 16 + 16 * path);
}

// ---- Loading the configuration -----------------------------------------------------------------------

u32 path_count(SimulatorAddress node_directory)
{
    struct Paths {
        u32 length, count;
    };
    const auto paths = read<Paths>(directory_item(node_directory, NODE_PATHS).address);
    return paths.length >= sizeof paths ? paths.count : 0;
}

void load_areas(PmcNodeWorkArea& node, SimulatorAddress list)
{
    *loaded_areas = read_items<PmcAreaEntry>(list + 4, read<u16>(list));
    // The table is ordered by path; what is not belongs to no path.
    auto next = loaded_areas->begin();
    for (u32 path = 0; path < node.path_count; ++path) {
        const auto end = std::find_if(next, loaded_areas->end(),
                                      [&](const PmcAreaEntry& area) { return area.path != path; });
        node.paths[path].areas = {next, end};
        next = end;
    }
}

void load_cnc_signals(PmcNodeWorkArea& node, SimulatorAddress list)
{
    const u32 rows = std::min<u32>(item_count(list) / 2, MAX_PATHS);
    for (u32 row = 0; row < rows; ++row)
        node.cnc_signals[row] = {table(directory_item(list, 2 * row)),
                                 table(directory_item(list, 2 * row + 1))};
}

void load_programs(PmcNodeWorkArea& node, SimulatorAddress root, PmcDirectoryItem list)
{
    struct Listed {
        u32 path, number;
        SimulatorAddress directory;
        u32 unused;
    };
    const auto listed = read_items<Listed>(list.address + 16, list.size ? read<u16>(list.address) : 0);

    u8 next = 0;
    for (u32 path = 0; path < node.path_count; ++path) {
        node.paths[path].first_program = next;
        if (listed.empty()) node.programs[next++] = {0, path_directory(root, path), {}};
        for (const Listed& program : listed)
            if (program.path == path && next < PMC_PROGRAMS)
                node.programs[next++] = {program.number, program.directory, {}};
        node.paths[path].program_count = next - node.paths[path].first_program;
    }

    for (PmcProgramRecord& program : std::span(node.programs, next)) {
        const std::span<std::byte> words = pmc_resolve_dir_entry(program.directory, PROGRAM_STATUS);
        program.status = {reinterpret_cast<const u32*>(words.data()),
                          std::min<std::size_t>(words.size() / 4, 13)};
    }
}

PmcIoGroup io_group(SimulatorAddress groups, u32 first)
{
    const PmcDirectoryItem follows = directory_item(groups, first);
    const PmcDirectoryItem values = directory_item(groups, first + 1);
    const PmcDirectoryItem machine = directory_item(groups, first + 2);
    return {follows.address, values.address, machine.address,
            std::min({follows.size, values.size, machine.size})};
}

void load_path(PmcPath& path, SimulatorAddress directory)
{
    path.data_table_control = table(directory_item(directory, PATH_DATA_TABLE_CONTROL));
    path.extra_relay_control = table(directory_item(directory, PATH_EXTRA_RELAY_CONTROL));

    const PmcDirectoryItem groups = directory_item(directory, PATH_IO_GROUPS);
    const u32 count = groups.size < 8 ? 0 : std::min((groups.size - 8) / 48, 6u);
    for (u32 group = 0; group < count; ++group) {
        path.y_groups[group] = io_group(groups.address, 6 * group);
        path.x_groups[group] = io_group(groups.address, 6 * group + 3);
    }

    const SimulatorAddress settings = directory_item(directory, PATH_SETTINGS).address;
    path.unit_type = read<u32>(settings);
    path.timers = read<u16>(settings + 66);
    path.data_table_groups = read<u16>(settings + 96);
    path.extra_relay_groups = read<u16>(settings + 110);
}

bool load(PmcNodeWorkArea& node)
{
    if (!pmc_map_common_ram(node.node)) return false;
    const SimulatorAddress root = configuration_root(node.node);
    const SimulatorAddress directory = read<u32>(root + 4);
    const u32 paths = path_count(directory);
    if (paths == 0 || paths > PMC_PATHS) return false;
    node.path_count = static_cast<u16>(paths);

    load_areas(node, directory_item(directory, NODE_AREAS).address);
    // The first mailbox serves tasks of the simulator, the third applications.
    node.mailbox = pmc_resolve_dir_entry(directory_item(directory, NODE_MAILBOXES).address, 2);
    load_cnc_signals(node, directory_item(directory, NODE_CNC_SIGNALS).address);
    load_programs(node, root, directory_item(directory, NODE_PROGRAMS));
    for (u32 path = 0; path < paths; ++path) {
        const PmcProgramRecord* first = pmc_program_record(node, path, 0);
        load_path(node.paths[path], first ? first->directory : path_directory(root, path));
        node.paths[path].index = static_cast<u16>(path);
    }
    return true;
}

// What the process owes the PMC outlives the last handle, but not the simulator.
struct Served {
    u16 node = 0;
    u32 simulator = 0;
    platform::Process process = {}; // no later one has its number while it is watched
};
constinit Permanent<Served> served;

void forget_other_simulator(u16 node)
{
    const u32 simulator = attached_simulator();
    if (served->node == node && served->simulator == simulator && served->process.lives()) return;
    *served = {node, simulator, platform::Process(simulator)};
    pmc_forget_objects();
    pmc_forget_unsettled();
}

void unload()
{
    loaded = {};
    *loaded_areas = {};
    pmc_unmap_common_ram();
    pmc_unmap_ioram();
}

} // namespace

const PmcProgramRecord* pmc_program_record(const PmcNodeWorkArea& node, u32 path, u32 program)
{
    if (path >= node.path_count || program >= node.paths[path].program_count) return nullptr;
    return &node.programs[node.paths[path].first_program + program];
}

std::span<std::byte> pmc_resolve_dir_entry(SimulatorAddress directory, u32 index)
{
    const PmcDirectoryItem item = directory_item(directory, index);
    std::byte* data = pmc_common_ram_pointer(item.address, item.size);
    return {data, data ? item.size : 0};
}

void pmc_close_nodes()
{
    *served = {};
    pmc_close_late_answers();
    pmc_close_node_mutexes();
}

const PmcPath* pmc_enter(HandleRecord& record)
{
    pmc_return_left_objects(record);
    return pmc_enter_memory(record);
}

const PmcPath* pmc_enter_memory(HandleRecord& record)
{
    record.pmc_handle_area->detail1 = record.pmc_handle_area->detail2 = 0;
    return pmc_path(record, -1);
}

const PmcPath* pmc_path(const HandleRecord& record, i32 path)
{
    const PmcHandleWorkArea& area = *record.pmc_handle_area;
    const u32 index = path < 0 ? area.path : path;
    return index < area.node->path_count ? &area.node->paths[index] : nullptr;
}

const PmcPath* pmc_path_of_unit(const HandleRecord& record, u32 unit_type)
{
    const PmcNodeWorkArea& node = *record.pmc_handle_area->node;
    const std::span paths(node.paths, node.path_count);
    const auto found = std::ranges::find(paths, unit_type, &PmcPath::unit_type);
    return found != paths.end() ? &*found : nullptr;
}

PmcKnownPaths pmc_known_paths()
{
    const std::lock_guard lock(*configuration);
    return known_paths;
}

std::vector<PmcAreaEntry> pmc_known_areas(u32 path)
{
    const std::lock_guard lock(*configuration);
    if (path >= loaded.path_count) return {};
    return {loaded.paths[path].areas.begin(), loaded.paths[path].areas.end()};
}

bool pmc_configuration_is_free()
{
    return std::unique_lock(*configuration, std::try_to_lock).owns_lock();
}

} // namespace kalep

// ---- Exports -----------------------------------------------------------------------------------------

using namespace kalep;

static bool has_work_area(const HandleRecord* record)
{
    return record && record->pmc_handle_area;
}

int16_t KALEP_CALL pmc_node_work_area_size(uint32_t* size)
{
    if (!size) return RC_DATA;
    *size = NODE_WORK_AREA_BYTES;
    return RC_OK;
}

int16_t KALEP_CALL pmc_handle_work_area_size(uint32_t* size)
{
    if (!size) return RC_DATA;
    *size = sizeof(PmcHandleWorkArea);
    return RC_OK;
}

int16_t KALEP_CALL pmc_initialize_node_work_area(HandleRecord* record)
{
    if (!has_work_area(record)) return RC_SYSTEM;
    pmc_create_node_mutexes(record->node);

    const std::lock_guard lock(*configuration);
    unload(); // the memory of a simulator that has ended would stay
    forget_other_simulator(record->node);
    loaded.node = record->node;
    PmcHandleWorkArea& area = *record->pmc_handle_area;
    area.record = record;
    area.node = &loaded;
    if (!load(loaded)) {
        unload();
        return RC_PATH;
    }
    known_paths.count = loaded.path_count;
    std::ranges::transform(loaded.paths, known_paths.unit_types, &PmcPath::unit_type);
    area.path = area.program = 0;
    area.parameter_text = nullptr;
    return RC_OK;
}

int16_t KALEP_CALL pmc_initialize_handle_work_area(HandleRecord* record)
{
    if (!has_work_area(record)) return RC_SYSTEM;
    record->pmc_node_area = &loaded;
    PmcHandleWorkArea& area = *record->pmc_handle_area;
    area = {};
    area.record = record;
    area.node = &loaded;
    area.application = 1;
    return RC_OK;
}

int16_t KALEP_CALL pmc_notify_handle_close(HandleRecord* record)
{
    if (!has_work_area(record)) return RC_SYSTEM;
    pmc_leave_objects(*record);
    delete std::exchange(record->pmc_handle_area->parameter_text, nullptr);
    return RC_OK;
}

int16_t KALEP_CALL pmc_release_node_work_area(HandleRecord* record)
{
    if (!has_work_area(record) || !record->pmc_handle_area->node) return RC_SYSTEM;
    const std::lock_guard lock(*configuration);
    if (loaded.node == record->node) unload(); // another node's may have taken its place
    return RC_OK;
}

int16_t KALEP_CALL pmc_initialize_node_mutex(HandleRecord* record)
{
    if (!has_work_area(record)) return RC_SYSTEM;
    pmc_create_node_mutexes(record->node);
    return RC_OK;
}

int16_t KALEP_CALL pmc_delete_node_mutex(HandleRecord*)
{
    return RC_OK;
}

int16_t KALEP_CALL pmc_giveout_node_mutex(HandleRecord* record)
{
    if (!has_work_area(record)) return RC_SYSTEM;
    pmc_giveout_node_mutex_impl(*record);
    return RC_OK;
}
