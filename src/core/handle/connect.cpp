#include "core/handle/connect.h"

#include <algorithm>
#include <cstring>

#include "core/handle/node_info.h"
#include "core/handle/path.h"
#include "core/link/gateway.h"
#include "core/link/views.h"
#include "core/pmc/work_areas.h"
#include "core/tables/axes.h"
#include "core/tables/node_tables.h"
#include "core/tables/paged.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// ---- The kernel's task directory, in the common memory -----------------------------------------------

constexpr u32 TASK_DIRECTORY_OFFSET = 12;
constexpr u16 SYMBOL_DIRECTORY_TASK = 9;
constexpr u16 DNC_TASK = 0x106;
constexpr u16 QUEUE_TASKS[QUEUE_KINDS] = {4, 5, 10, 11, 12};

constexpr u32 DNC_ENTRY_COUNT = 0x4C;
constexpr u32 DNC_TABLE_ADDRESS = 0x50;

struct StoredDescriptor {
    u16 first_word;
    u16 segment1;
    u32 offset1;
    u16 second_word;
    u16 unused[4];
    u16 segment2;
    u32 offset2;
    u16 unused2;
    u16 segment3;
    u32 offset3;
};
static_assert(sizeof(StoredDescriptor) == 32);
static_assert(offsetof(StoredDescriptor, segment2) == 18 && offsetof(StoredDescriptor, segment3) == 26);

// Addresses are stored with a segment, of which every fourth area number is one.
constexpr u16 area_of(u16 segment)
{
    return segment * 4;
}

template <typename T>
T common(u32 offset)
{
    return view_get<T>(COMMON_AREA, offset);
}

TaskDescriptor read_task_descriptor(u16 number)
{
    const u32 group = number >> 8;
    const u32 place =
        common<u32>(TASK_DIRECTORY_OFFSET) + (group <= 3 ? group * 512 : 0) + (number & 0xFF) * 32;
    const auto stored = common<StoredDescriptor>(place);
    return {place,
            {stored.offset1, stored.offset2, stored.offset3},
            {area_of(stored.segment1), area_of(stored.segment2), area_of(stored.segment3)},
            stored.first_word,
            stored.second_word};
}

struct StoredAddress {
    u16 segment;
    u16 second_word;
    u32 offset;
};

CncAddress read_address(u32 place)
{
    const auto stored = common<StoredAddress>(place);
    return cnc_address(area_of(stored.segment), stored.offset);
}

void load_path_queue_tables(NodeWorkArea& node, int path)
{
    node.dnc_tasks[path] = read_task_descriptor(DNC_TASK);
    node.dnc_tables[path] = {common<u32>(DNC_TABLE_ADDRESS), common<u16>(DNC_ENTRY_COUNT)};
    for (int kind = 0; kind < QUEUE_KINDS; ++kind) {
        const TaskDescriptor task = read_task_descriptor(QUEUE_TASKS[kind]);
        const int lanes = std::min<int>(task.first_word, QUEUE_LANES);
        for (int lane = 0; lane < lanes; ++lane)
            node.queue_entries[kind][path][lane] = read_address(common<u32>(task.offsets[0] + 8 * lane + 4));
    }
}

// ---- System information ------------------------------------------------------------------------------

// The first step that holds the value; the first of all when none does.
u16 round_up(i32 value, std::initializer_list<u16> steps)
{
    const auto step = std::ranges::find_if(steps, [&](u16 step) { return value <= step; });
    return step == steps.end() ? *steps.begin() : *step;
}

void load_maxima(HandleRecord& record)
{
    SystemWords& system = record.node_work_area->system;
    system.cached_max_axes_raw = system.cached_max_spindles_raw = -1;
    i32 axes = 0, spindles = 0, paths = 0, groups = 0;
    read_max_axes(record, axes);
    read_max_spindles(record, spindles);
    read_max_paths(record, paths);
    read_max_groups(record, groups);
    system.max_axes = round_up(axes, {32, 48, 72, 96});
    system.max_spindles = round_up(spindles, {8, 14, 16, 24, 32});
    system.max_paths = static_cast<u16>(paths <= 10 ? 10 : std::max(paths, 15));
    system.max_path_groups = static_cast<u16>(std::max(groups, 3));
    system.system_word5 = 3;
    system.kernel_layout_version = 3;
    read_layout_version(record, system.kernel_layout_version);
}

// One particular model has program functions of its own.
constexpr u16 PROGRAM_MODEL = letters_word({'K', '9'});
constexpr u8 PROGRAM_MODEL_ADDINFO = 4;

u16 load_addinfo(HandleRecord& record, u8 system_kind)
{
    SystemWords& system = record.node_work_area->system;
    u8 layout_flags = 0;
    read_connect_layout_flags(record, layout_flags);
    const u8 high = read_addinfo_high(record);
    system.table153_flag6 = read_sysconfig_byte6(record) != 0;
    system.table153_flag7 = read_sysconfig_byte7(record) != 0;
    if (model_code_word(record) == PROGRAM_MODEL && high == PROGRAM_MODEL_ADDINFO)
        system.program_feature_flags[0] = 3;

    u16 addinfo = (system_kind == 3 ? 10 : 2) | high << 8 | 0x40;
    if (layout_flags & 1) addinfo |= 0x20;
    if (system.table153_flag6) addinfo |= 0x10;
    return addinfo;
}

char type_letter(u8 machine_kind, u8 path_kind)
{
    switch (machine_kind) {
    case 4:
        return 'L';
    case 5:
        return 'P';
    case 6:
        return 'W';
    default:
        return path_kind == 2 ? 'T' : 'M';
    }
}

i16 load_path_row(HandleRecord& record, u16 path, u8 machine_kind)
{
    const PathVisit visit(record, path);
    SystemWords& system = record.node_work_area->system;
    PathSystemRow& row = path_row(record);
    u8 mt_kind, kind_flag;
    u32 group, word48;
    i32 alt_axes;
    if (read_path_mt_kind(record, path, mt_kind) || read_path_kind_flag(record, path, kind_flag) ||
        read_path_group_index(record, path, group) || read_path_word48(record, path, word48))
        return RC_UNKNOWN;

    const char letter = type_letter(machine_kind, mt_kind);
    row.type_letters[0] = ' ';
    row.type_letters[1] = letter;
    row.path_kind = kind_flag;
    row.path_word48 = static_cast<u16>(word48);
    row.axes = static_cast<u16>(path_axes_count(record));
    row.servo_axes = static_cast<u16>(path_servo_count(record));
    row.spindles = static_cast<u16>(path_spindle_count(record));
    row.group_no = static_cast<u16>(group + 1);
    row.row_word7 = 1;
    row.alt_axes = read_alt_axis_count(record, path, alt_axes) == 0 ? static_cast<u16>(alt_axes) : row.axes;

    const bool own_letters = machine_kind >= 4 && machine_kind <= 6;
    if (word48 == 1) system.addinfo |= 1;
    if (path == 0) system.mt_letters[1] = letter;
    if (path == 1 && !own_letters) system.mt_letters[0] = letter;
    if (path == 2) system.addinfo |= 4;
    return RC_OK;
}

u16 count_hidden_paths(HandleRecord& record)
{
    u16 table[10];
    if (read_paxis_path_table(record, table) != 0) return 0;
    return static_cast<u16>(
        std::ranges::count_if(table, [](u16 path) { return static_cast<i16>(path) > 0; }));
}

// Tells the kernel that somebody reads along, and takes four of its words.
void load_area32_words(HandleRecord& record)
{
    constexpr u32 READER_FLAG = 0xBFFE4;
    constexpr u32 WORDS = 0xBFFE8;
    constexpr u32 READER_SYMBOL = 185;
    if (!kernel_symbol_address(record, READER_SYMBOL)) return;
    view_read(COMMON_AREA, WORDS, record.node_work_area->area32_words, 4);
    view_put<u32>(COMMON_AREA, READER_FLAG, 1);
}

} // namespace

i16 load_node_system_info(HandleRecord& record)
{
    NodeWorkArea& node = *record.node_work_area;
    SystemWords& system = node.system;

    const TaskDescriptor task = read_task_descriptor(SYMBOL_DIRECTORY_TASK);
    load_symbol_directory(record, read_address(common<u32>(task.offsets[0] + 4)));
    read_image_header(record);
    load_page_map_descriptor(record);
    if (read_mapped_macro_count(record, node.mapped_macros.count) == 0)
        read_mapped_macro_numbers(record,
                                  std::span(node.mapped_macros.numbers).first(node.mapped_macros.count));
    load_maxima(record);

    SystemHeader header;
    i32 axes, servos, spindles, paths, groups;
    if (read_system_header(record, header) || read_node_axis_total(record, axes) ||
        read_node_servo_total(record, servos) || read_node_spindle_total(record, spindles) ||
        read_path_count(record, paths) || read_node_group_count(record, groups))
        return RC_UNKNOWN;
    u8 machine_kind = header.kind;
    read_machine_kind(record, machine_kind);

    system.ctrl_axes = static_cast<u16>(axes);
    system.ctrl_servos = static_cast<u16>(servos);
    system.ctrl_spindles = static_cast<u16>(spindles);
    system.path_count = static_cast<u16>(paths);
    system.path_group_count = static_cast<u16>(groups);
    std::memcpy(system.series, header.series, sizeof system.series);
    std::memcpy(system.version, header.version, sizeof system.version);
    std::memcpy(system.model_code, header.model_code, sizeof system.model_code);
    std::memset(system.mt_letters, ' ', sizeof system.mt_letters);
    node.config.hidden_path_count = count_hidden_paths(record);
    system.addinfo = load_addinfo(record, header.kind);
    system.capability_word = 0xFFFF;
    load_area32_words(record);

    for (u16 path = 0; path < system.path_count; ++path)
        if (i16 failed = load_path_row(record, path, machine_kind)) return failed;
    system.index_table_count = system.path_count > 1 ? 8 : 4;
    return RC_OK;
}

void load_queue_tables(HandleRecord& record)
{
    NodeWorkArea& node = *record.node_work_area;
    for (int path = 0; path < node.system.path_count; ++path) load_path_queue_tables(node, path);
}

i16 node_connect(HandleRecord& record)
{
    const NodeWorkArea& node = *record.node_work_area;

    if (i16 failed = load_node_system_info(record)) return failed;
    image_lay_out(record, node.system.path_count, max_spindles_of_node(record));
    if (node.image.mode != 2 || !restore_node_image(record)) image_copy(record);
    load_queue_tables(record);

    // Somebody may have a stream open for hours on the queues that the configuration is asked through.
    Patience patience = Patience::up_to(record, CONNECT_TURN);
    const Channel reads(record, 0, 0, true, patience), more_reads(record, 1, 0, true, patience);
    for (const Channel* channel : {&reads, &more_reads})
        if (i16 taken = channel->result()) return taken;

    if (i16 failed = pmc_initialize_node_work_area(&record)) return failed;
    if (i16 failed = pmc_initialize_handle_work_area(&record)) return failed;
    return configure_paths(record);
}

} // namespace kalep
