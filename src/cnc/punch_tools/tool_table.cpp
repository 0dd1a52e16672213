#include "cnc/punch_tools/tool_table.h"

#include "core/handle/path.h"
#include "core/numbers.h"
#include "core/tables/path_tables.h"
#include "core/tables/punch_tables.h"

namespace kalep
{

i16 check_punch_option(const HandleRecord& record)
{
    const NodeWorkArea& node = *record.node_work_area;
    if (node.config.opens_laser && node.config.opens_punch_too) return RC_OK;
    const char letter = node.system.mt_letters[1];
    if (letter != 'P' && letter != 'L') return RC_NOT_AVAILABLE;
    return node.paths[record.path_index].punch_feature ? RC_OK : RC_NO_OPTION;
}

// ---- Items of a record -------------------------------------------------------------------------------

namespace
{

// Both kinds of tools have these two.
constexpr u8 SHARED_SLOTS[] = {3, 4};

constexpr u8 OF_TOOL = offsetof(ToolDataRecord, decimals);
constexpr PunchItem TOOL_ITEMS[] = {
    {offsetof(ToolDataRecord, item1), ItemForm::integer, 0, 15},
    {offsetof(ToolDataRecord, item2), ItemForm::signed_value, OF_TOOL, 0, 0},
    {offsetof(ToolDataRecord, item3), ItemForm::signed_value, OF_TOOL + 1, 1, 1},
    {offsetof(ToolDataRecord, item4), ItemForm::value, OF_TOOL + 2, 2, 2},
    {offsetof(ToolDataRecord, item5), ItemForm::integer, 0, 16},
    {offsetof(ToolDataRecord, item6), ItemForm::integer, 0, 13},
    {offsetof(ToolDataRecord, item7), ItemForm::integer, 0, 14},
    {offsetof(ToolDataRecord, item8), ItemForm::value, OF_TOOL + 3, SHARED_SLOTS[0]},
    {offsetof(ToolDataRecord, item9), ItemForm::angle, OF_TOOL + 4, SHARED_SLOTS[1]},
    {offsetof(ToolDataRecord, item10), ItemForm::byte, 0, 18},
    {offsetof(ToolDataRecord, item11), ItemForm::length, OF_TOOL + 5, 5},
    {offsetof(ToolDataRecord, item12), ItemForm::length, OF_TOOL + 6, 6},
    {offsetof(ToolDataRecord, item13), ItemForm::fine_angle, OF_TOOL + 7, 7},
};

constexpr u8 OF_MULTI = offsetof(MultiToolRecord, decimals);
constexpr PunchItem MULTI_TOOL_ITEMS[] = {
    {offsetof(MultiToolRecord, item17), ItemForm::word, 0, 17},
    {offsetof(MultiToolRecord, item8), ItemForm::value, OF_MULTI, SHARED_SLOTS[0]},
    {offsetof(MultiToolRecord, item9), ItemForm::angle, OF_MULTI + 1, SHARED_SLOTS[1]},
    {offsetof(MultiToolRecord, item20), ItemForm::signed_value, OF_MULTI + 2, 8, 0},
    {offsetof(MultiToolRecord, item21), ItemForm::signed_value, OF_MULTI + 3, 9, 1},
    {offsetof(MultiToolRecord, item22), ItemForm::byte, 0, 19},
    {offsetof(MultiToolRecord, item23), ItemForm::length, OF_MULTI + 4, 10},
    {offsetof(MultiToolRecord, item24), ItemForm::length, OF_MULTI + 5, 11},
    {offsetof(MultiToolRecord, item25), ItemForm::fine_angle, OF_MULTI + 6, 12},
};

constexpr RecordLayout TOOL_LAYOUT = "u16 2*x8 9*i32 u8 3*x8 3*i32 8*i8 4*x8"_record;
constexpr RecordLayout MULTI_TOOL_LAYOUT = "2*u16 4*i32 u8 3*x8 3*i32 7*i8 21*x8"_record;
static_assert(TOOL_LAYOUT.size == sizeof(ToolDataRecord) && sizeof(ToolDataRecord) == 68);
static_assert(MULTI_TOOL_LAYOUT.size == sizeof(MultiToolRecord) && sizeof(MultiToolRecord) == 64);

} // namespace

constexpr ToolKind TOOLS{
    TOOL_ITEMS, &ToolDataInfo::tools, &ToolDataInfo::sizes, TOOL_LAYOUT, 0x21B4, 14,
};
constexpr ToolKind MULTI_TOOLS{
    MULTI_TOOL_ITEMS, &ToolDataInfo::multi_tools, &ToolDataInfo::multi_sizes, MULTI_TOOL_LAYOUT, 0x21B5, 15,
};

u16 ToolKind::items_of(const ToolDataInfo& info) const
{
    u16 present = 0;
    for (u32 i = 0; i < items.size(); ++i) present |= ((info.*sizes)[i] != 0) << i;
    return present;
}

// ---- Stored values -----------------------------------------------------------------------------------

namespace
{

struct Units {
    PunchAxes axes;
    u32 programs_more, machine_more; // whether the path's values have one more decimal place
};

constexpr i32 POWERS_OF_10[] = {1, 10, 100, 1000, 10000, 100000, 1000000, 10000000};
constexpr i32 HIGHEST_ANGLES[] = {0, 0, 35999, 359999, 3599999, 35999999, 359999999}; // by decimal places

struct Scale {
    f64 divisor; // of the stored value
    u32 one_more;
};

Scale scale_of(ItemForm form, const Units& units)
{
    switch (form) {
    case ItemForm::length:
        return {units.programs_more ? 2.54e9 : 1e8, units.programs_more};
    case ItemForm::angle:
        return {1e9, 0};
    case ItemForm::fine_angle:
        return {1e8, 0};
    default:
        return {1e9, units.machine_more};
    }
}

bool in_range(ItemForm form, f64 value, i32 unit, u32 decimals)
{
    const f64 power = POWERS_OF_10[decimals];
    if (form == ItemForm::angle || form == ItemForm::fine_angle)
        return value >= 0 && value <= HIGHEST_ANGLES[decimals] / power;
    const f64 highest = (unit == 1 ? 99999999 : 999999999) / power;
    return value >= (form == ItemForm::signed_value ? -highest : 0) && value <= highest;
}

// False when callers can't have the value.
bool convert(const PunchItem& item, const Units& units, f64 stored, ValuePair& converted)
{
    constexpr u8 DECIMALS[] = {3, 2, 4, 5, 6}; // by units
    const u32 own = units.axes.units[item.unit] >= 0 ? item.unit : PunchItem::ANY_UNIT;
    const i32 unit = units.axes.units[own];
    const auto [divisor, one_more] = scale_of(item.form, units);
    u32 decimals = 0;
    if (unit >= 0 && unit < static_cast<i32>(std::size(DECIMALS)))
        decimals = DECIMALS[unit] + (one_more && !units.axes.no_more_decimals[own]);

    const f64 value = stored / divisor;
    if (!in_range(item.form, value, unit, decimals)) return false;
    converted = {static_cast<i32>(round_half_away(value * POWERS_OF_10[decimals])),
                 static_cast<i32>(decimals)};
    return true;
}

// ---- Tools -------------------------------------------------------------------------------------------

template <typename Tool>
void read_item(HandleRecord& record, const PunchItem& item, i16 size, CncAddress address, const Units& units,
               Tool& tool)
{
    switch (item.form) {
    case ItemForm::byte:
        return put_field(tool, item.place, kread<u8>(record, address));
    case ItemForm::word:
        return put_field(tool, item.place, kread<u16>(record, address));
    case ItemForm::integer:
        if (size == 2) put_field<u32>(tool, item.place, kread<u16>(record, address));
        if (size == 4) put_field(tool, item.place, kread<u32>(record, address));
        return;
    default:
        ValuePair value{0, -1};
        convert(item, units, kread<f64>(record, address), value);
        put_field(tool, item.place, value.value);
        put_field(tool, item.decimals, static_cast<i8>(value.decimals));
    }
}

// From one tool to the next. Some items of tools and multi-tools lie in the same slots.
i16 stride_of(HandleRecord& record, const ToolDataInfo& info, u8 slot, i16 size)
{
    const PathBlock& path = path_block(record);
    const bool of_tools =
        path.has_punch_tool_data && path.has_punch_multi_tools && !path.allows_both_punch_kinds;
    i16 shared = 0;
    if (slot == SHARED_SLOTS[0]) shared = of_tools ? info.sizes[7] : info.multi_sizes[1];
    if (slot == SHARED_SLOTS[1]) shared = of_tools ? info.sizes[8] : info.multi_sizes[2];
    return shared ? shared : size; // a path without multi-tools may tell no size for theirs
}

} // namespace

i32 read_tool_data_info(HandleRecord& record, ToolDataInfo& info)
{
    PunchPlaces places;
    if (i32 absent = read_punch_places(record, record.path_index, places)) return absent;
    if (!places.info) return TABLE_ABSENT;
    info = {};
    kread(record, places.info, reinterpret_cast<i16*>(&info),
          offsetof(ToolDataInfo, reserved2) / sizeof(i16));
    info.reserved = 0;
    return 0;
}

template <typename Tool>
i32 read_tool_records(HandleRecord& record, const ToolDataInfo& info, i32 first, std::span<Tool> tools)
{
    const ToolKind& kind = KIND_OF<Tool>;
    const u32 path = record.path_index;
    PunchPlaces places;
    u32 offsets[20];
    Units units;
    if (i32 absent = read_punch_places(record, path, places)) return absent;
    if (!places.tools) return TABLE_ABSENT;
    if (i32 absent = read_punch_tool_row(record, path, offsets)) return absent;
    if (i32 absent = read_punch_axis_row(record, path, units.axes)) return absent;
    if (i32 absent = read_programs_in_inch(record, path, units.programs_more)) return absent;
    if (i32 absent = read_machine_in_inch(record, path, units.machine_more)) return absent;

    const u16 present = kind.items_of(info);
    for (Tool& tool : tools) {
        const i32 index = first + (&tool - tools.data()) - 1;
        tool = {.items = present};
        for (u32 i = 0; i < kind.items.size(); ++i) {
            if (!(present >> i & 1)) continue;
            const PunchItem& item = kind.items[i];
            const i16 size = (info.*kind.sizes)[i];
            const CncAddress address =
                places.tools + offsets[item.slot] + index * stride_of(record, info, item.slot, size);
            read_item(record, item, size, address, units, tool);
        }
    }
    return 0;
}

template i32 read_tool_records(HandleRecord&, const ToolDataInfo&, i32, std::span<ToolDataRecord>);
template i32 read_tool_records(HandleRecord&, const ToolDataInfo&, i32, std::span<MultiToolRecord>);

} // namespace kalep
