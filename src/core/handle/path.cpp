#include "core/handle/path.h"

#include <algorithm>

#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

constexpr u16 LATHE_TOOL_OFFSETS = 4;

// Series that report the maximum of the node instead of the path's own count; the last has no such spindles.
constexpr char MAXIMUM_COUNT_MODELS[][2] = {
    {'M', '1'}, {'M', '2'}, {'M', '3'}, {'M', '4'}, {'M', '5'}, {'M', '6'}, {'M', '7'},
    {'M', '8'}, {'M', '9'}, {'N', '1'}, {'N', '2'}, {'N', '3'}, {'N', '4'}, {'N', '5'},
};

bool reports_maximum(const HandleRecord& record, std::size_t models)
{
    const u16 model = model_code_word(record);
    return std::ranges::any_of(std::span(MAXIMUM_COUNT_MODELS).first(models),
                               [&](const char(&code)[2]) { return letters_word(code) == model; });
}

template <typename Count>
i32 count_or_zero(HandleRecord& record, const Count& read_count)
{
    i32 count = 0;
    read_count(record, record.path_index, count);
    return count;
}

} // namespace

void select_path(HandleRecord& record)
{
    work_on_path(record, record.path_no - 1);
}

u16 visible_path_count(const HandleRecord& record)
{
    const u16 paths = record.node_work_area->system.path_count;
    const NodeConfig& config = record.node_work_area->config;
    if (!record.options[LIBOPT_HIDE_PATHS] || !config.hidden_path_flag) return paths;
    return paths - std::min(paths, config.hidden_path_count);
}

u16 path_machine_type(HandleRecord& record)
{
    return path_row(record).path_kind == 2 ? MT_LATHE : MT_MILL;
}

u16 path_machine_type_by_offsets(HandleRecord& record)
{
    return path_block(record).answers.tofs_type_word == LATHE_TOOL_OFFSETS ? MT_LATHE
                                                                           : path_machine_type(record);
}

u16 model_code_word(const HandleRecord& record)
{
    return letters_word(record.node_work_area->system.model_code);
}

i32 path_axes_count(HandleRecord& record)
{
    return count_or_zero(record, read_path_axis_count);
}
i32 path_servo_count(HandleRecord& record)
{
    return count_or_zero(record, read_path_servo_axis_count);
}
i32 path_spindle_count(HandleRecord& record)
{
    return count_or_zero(record, read_path_spindle_count);
}

bool path_is_w_type(HandleRecord& record)
{
    return letters_word(path_row(record).type_letters) == letters_word({' ', 'W'});
}

i32 program_digits(HandleRecord& record)
{
    return path_block(record).o8_programs ? 8 : 4;
}

bool shows_maximum_axes(const HandleRecord& record)
{
    return !record.options[LIBOPT_AXIS_LIMIT_8] && reports_maximum(record, 14);
}

i32 shown_axis_count(HandleRecord& record)
{
    if (record.options[LIBOPT_AXIS_LIMIT_8]) return std::min<i32>(path_row(record).axes, 8);
    if (reports_maximum(record, 14)) return record.node_work_area->system.max_axes;
    return path_axes_count(record);
}

i32 shown_servo_count(HandleRecord& record)
{
    if (record.options[LIBOPT_AXIS_LIMIT_8]) return std::min<i32>(path_row(record).servo_axes, 8);
    if (reports_maximum(record, 14)) return record.node_work_area->system.max_axes;
    return path_servo_count(record);
}

i32 shown_spindle_count(HandleRecord& record)
{
    if (record.options[LIBOPT_AXIS_LIMIT_8]) return std::min<i32>(path_row(record).spindles, 4);
    if (reports_maximum(record, 13)) return record.node_work_area->system.max_spindles;
    return path_spindle_count(record);
}

i32 shown_axis_limit(HandleRecord& record)
{
    return record.options[LIBOPT_AXIS_LIMIT_8] ? 8 : record.node_work_area->system.max_axes;
}

i16 read_dnc_entry(HandleRecord& record, u32 index, DncEntry& entry)
{
    const DncTable& table = record.node_work_area->dnc_tables[record.path_index];
    if (index >= table.entries) return RC_UNKNOWN;
    entry = view_get<DncEntry>(COMMON_AREA, table.address + 8 * index);
    return entry.first == 0 || entry.third == 0 ? RC_NO_OPTION : RC_OK;
}

} // namespace kalep
