// Data of axes and spindles with their names and units.
#include <kalep/axis_data.h>

#include <algorithm>
#include <cstdlib>
#include <span>

#include "cnc/axes/axis_names.h"
#include "cnc/axes/axis_numbering.h"
#include "cnc/axes/axis_status.h"
#include "cnc/axes/axis_units.h"
#include "cnc/axes/positions64.h"
#include "cnc/axes/speeds.h"
#include "cnc/axes/spindle_data.h"
#include "cnc/servo/monitors.h"
#include "cnc/status/statinfo.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/node_work_area.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"
#include "core/text/text.h"

using namespace kalep;

namespace
{

// ---- The caller's records ----------------------------------------------------------------------------

using Types = std::span<const u16>; // of data, as callers number them

bool are_below(u16 end, Types types)
{
    return std::ranges::all_of(types, [=](u16 type) { return type < end; });
}

// Each type has a row of records, as long as the caller's count. The count then tells how many were written
// in each: those of the `existing` axes that find room.
template <typename Record, typename Fill>
i16 fill_rows(Types types, i32 existing, i16* count, Record* data, Fill fill)
{
    const i16 room = *count, shown = static_cast<i16>(std::min<i32>(room, existing));
    for (const u16 type : types) {
        if (i16 failed = fill(type, std::span(data, shown))) return failed;
        data += room;
    }
    *count = shown;
    return RC_OK;
}

template <typename Record, typename Value>
void put(Record& to, const ExAxisNameRecord& name, const Value& value, i32 unit, u32 flag)
{
    copy_text(name.name, to.name);
    to.data = value.value;
    to.dec = static_cast<i16>(value.decimals);
    to.unit = static_cast<i16>(unit);
    to.flag = static_cast<i16>(flag);
}

// ---- Names and units, which seldom change ------------------------------------------------------------

// RC_UNKNOWN where the controller does not tell when its configuration changes.
i16 refresh_axis_cache(HandleRecord& record, AxisNumbering numbering)
{
    AxisCache& cache = record.axis_cache;
    AxisCache::Key now{.read = true,
                       .path_index = record.path_index,
                       .numbering = static_cast<i32>(numbering),
                       .second_names = record.options[OPTION_SECOND_NAMES]};
    if (read_axis_generation(record, now.generation) != 0 ||
        read_programs_in_inch(record, record.path_index, now.programs_in_inch) != 0 ||
        read_machine_in_inch(record, record.path_index, now.machine_in_inch) != 0)
        return RC_UNKNOWN;
    if (numbering == AxisNumbering::alternative) read_alt_axis_map_counter(record, now.numbering_changes);
    if (cache.key == now) return RC_OK;

    cache = {};
    u32 count;
    const i16 every_name = record.options[OPTION_SECOND_NAMES] ? SECOND_NAMES + NAME_EACH : NAME_EACH;
    i32 axes;
    if (read_numbered_axis_count(record, record.path_index, numbering, axes) != 0) return RC_UNKNOWN;
    cache.axes = static_cast<u16>(axes);
    if (i16 failed = read_axis_names_in(record, numbering, every_name, cache.names, count)) return failed;
    if (i16 failed =
            read_axis_unit_codes_in(record, numbering, UNITS_OF_AXES, cache.units, cache.machine_units))
        return failed;
    if (i16 failed = read_axis_unit_codes_in(record, numbering, UNITS_OF_AXES_SHOWN, cache.units,
                                             cache.shown_machine_units))
        return failed;
    cache.key = now;
    return RC_OK;
}

// ---- Positions ---------------------------------------------------------------------------------------

struct PositionType {
    i16 kind;
    AxisNameKind name = NAME_ABSOLUTE;
    u16 (AxisCache::*units)[MAX_AXES] = &AxisCache::units;
};
constexpr PositionType POSITION_TYPES[] = {
    {0}, // 0
    {1, NAME_MACHINE, &AxisCache::shown_machine_units},
    {2, NAME_RELATIVE},
    {3},
    {11},
    {12, NAME_ABSOLUTE, &AxisCache::machine_units}, // 5
    {13},
    {14},
    {15},
    {16},
    {17}, // 10
    {18, NAME_RELATIVE},
    {8},
    {9},
    {10},
    {37}, // 15
    {38},
    {39},
    {46, NAME_MACHINE, &AxisCache::shown_machine_units},
};

// What callers get of an axis's status word.
u32 position_flag(const PositionType& type, u32 status)
{
    if (type.name == NAME_MACHINE) return (status & 1) | (status >> 11 & 0xFF) | (status >> 18 & 0x3F00);
    const u32 shown = type.kind == 3 ? status >> 2 : status >> 1;
    return (shown & 1) | (status >> 3 & 0xFF) | (status >> 11 & 0x7F00);
}

template <typename Position>
using PositionReader = i16(HandleRecord& record, i16 kind, i16 axis, std::span<Position> positions,
                           u32& count);

// `numbering`: in which the reader has its axes.
template <typename Record, typename Position>
i16 read_position_data(HandleRecord& record, PositionReader<Position>* read, AxisNumbering numbering,
                       u16 end_of_types, Types types, i16* count, Record* data)
{
    if (!are_below(end_of_types, types)) return RC_ATTRIBUTE;
    if (i16 failed = refresh_axis_cache(record, numbering)) return failed;
    const AxisCache& cache = record.axis_cache;
    u8 attribute;
    u32 status[MAX_AXES], all;
    if (i16 failed = get_position_attribute(record, &attribute)) return failed;
    if (i16 failed = read_axis_status_in(record, numbering, ALL_AXES, status, all)) return failed;

    return fill_rows(types, cache.axes, count, data, [&](u16 number, std::span<Record> row) -> i16 {
        const PositionType& type = POSITION_TYPES[number];
        Position positions[MAX_AXES];
        if (i16 failed = read(record, type.kind, ALL_AXES, std::span(positions), all)) return failed;
        for (u32 axis = 0; axis < row.size(); ++axis) {
            put(row[axis], cache.names[4 * axis + type.name], positions[axis], (cache.*type.units)[axis],
                position_flag(type, status[axis]));
            if constexpr (requires { row[axis].attr; }) row[axis].attr = attribute;
        }
        return RC_OK;
    });
}

// ---- Servos and spindles -----------------------------------------------------------------------------

i16 read_servo_data(HandleRecord& record, Types types, i16* count, AxisDataRecord* data)
{
    struct Type {
        i16 kind, unit;
        bool has_sign;
    };
    constexpr Type TYPES[] = {{SERVO_CURRENT, 8, false}, {SERVO_CURRENT, 8, true}, {SERVO_VALUE2, 9, true}};
    if (!are_below(std::size(TYPES), types)) return RC_ATTRIBUTE;
    u16 servos;
    u32 all;
    ExAxisNameRecord names[MAX_AXES];
    if (i16 failed = read_counted_names(record, COUNT_SERVOS, names, servos)) return failed;

    return fill_rows(types, servos, count, data, [&](u16 number, std::span<AxisDataRecord> row) -> i16 {
        const auto& [kind, unit, has_sign] = TYPES[number];
        ValuePair values[MAX_AXES];
        if (i16 failed = servo_monitor_by_kind(record, kind, values, all)) return failed;
        for (u32 axis = 0; axis < row.size(); ++axis) {
            ValuePair& value = values[axis];
            if (!has_sign) value.value = static_cast<i32>(std::abs(i64{value.value}));
            put(row[axis], names[axis], value, unit, 0);
        }
        return RC_OK;
    });
}

i16 read_spindle_rows(HandleRecord& record, i16 spindle, Types types, i16* count, AxisDataRecord* data)
{
    struct Type {
        i16 kind, unit;
    };
    constexpr Type TYPES[] = {{4, 8}, {5, 5}, {3, 5},   {7, 5},  {6, 8},
                              {8, 8}, {9, 8}, {10, 10}, {11, 8}, {12, 11}};
    if (record.node_work_area->system.ctrl_spindles == 0) return RC_NO_OPTION;
    if (!are_below(std::size(TYPES), types)) return RC_ATTRIBUTE;
    const CountType counted = spindle == ACTIVE_SPINDLE ? COUNT_ACTIVE_SPINDLE : COUNT_SPINDLES;
    u16 spindles;
    u32 all;
    ExAxisNameRecord names[MAX_AXES];
    if (i16 failed = read_counted_names(record, counted, names, spindles)) return failed;

    return fill_rows(types, spindles, count, data, [&](u16 number, std::span<AxisDataRecord> row) -> i16 {
        const auto& [kind, unit] = TYPES[number];
        ValuePair values[MAX_SPINDLES];
        u16 words[MAX_SPINDLES];
        if (i16 failed = read_spindle_data(record, kind, spindle, values, words, all)) return failed;
        for (u32 i = 0; i < row.size(); ++i) put(row[i], names[i], values[i], unit, words[i]);
        return RC_OK;
    });
}

// ---- Feed and speed ----------------------------------------------------------------------------------

constexpr ExAxisNameRecord FEED{"F"}, SPEED{"S"};
constexpr i16 UNIT_OF_SPEED = 5;

i16 read_speed_data(HandleRecord& record, Types types, i16* count, AxisDataRecord* data)
{
    if (!are_below(6, types)) return RC_ATTRIBUTE;
    u16 has_spindle, feed_unit, same;
    u32 named;
    ExAxisNameRecord spindle = SPEED;
    if (i16 failed = read_axis_count(record, COUNT_ACTIVE_SPINDLE, &has_spindle)) return failed;
    if (has_spindle)
        if (i16 failed = read_spindle_names(record, NAME_OF_ACTIVE, {&spindle, 1}, named)) return failed;
    if (i16 failed = read_axis_unit_codes(record, UNIT_OF_FEED, {&feed_unit, 1}, {&same, 1})) return failed;

    return fill_rows(types, 1, count, data, [&](u16 type, std::span<AxisDataRecord> row) -> i16 {
        ValuePair value{};
        ExAxisNameRecord name = FEED;
        i32 unit = feed_unit;
        u32 flag = 0;
        u16 word = 0;
        u8 has_other_unit = 0;
        i16 failed = RC_OK;
        switch (type) {
        case 0:
            failed = get_actual_feed(record, value);
            break;
        case 1:
            failed = get_actual_spindle_speed(record, value);
            name = spindle;
            unit = UNIT_OF_SPEED;
            flag = has_spindle;
            break;
        case 2:
            failed = rdaxisdata_speed_item2(record, 1, value, &word);
            flag = word ? 2 : 0;
            break;
        case 3:
            failed = rdaxisdata_speed_item3(record, value);
            break;
        case 4:
            failed = rdaxisdata_speed_item4(record, value);
            name = SPEED;
            unit = UNIT_OF_SPEED;
            break;
        case 5:
            failed = rdaxisdata_speed_item5(record, value, &has_other_unit);
            if (has_other_unit) unit = feed_unit + 3;
            flag = has_spindle;
            break;
        }
        if (failed) return failed;
        put(row[0], name, value, unit, flag);
        return RC_OK;
    });
}

// ---- Items by their numbers --------------------------------------------------------------------------

i16 read_items(HandleRecord& record, u16 type, i16 item, i16* count, AxisDataItemRecord* data)
{
    constexpr u16 OF_SERVOS = 1, OF_SPINDLES = 2;
    if (type != OF_SERVOS && type != OF_SPINDLES) return RC_ATTRIBUTE;
    const bool servos = type == OF_SERVOS;
    u16 existing;
    ExAxisNameRecord names[MAX_AXES];
    if (i16 failed = read_counted_names(record, servos ? COUNT_SERVOS : COUNT_SPINDLES, names, existing))
        return failed;

    const i16 shown = static_cast<i16>(std::min<i32>(*count, existing));
    Question question{
        .command = servos ? u16{0x006A} : u16{0x006B}, .arg2 = item, .type = DATA_BYTES_4, .length = 4};
    for (i16 i = 0; i < shown; ++i) {
        i32 value, path = record.path_index, place = i;
        if (servos && find_standard_axis(record, axis_numbering(record), i, path, place) != 0)
            return RC_UNKNOWN;
        const PathVisit visit(record, path);
        question.arg1 = place;
        if (i16 failed = ask(record, question, value)) return failed;
        copy_text(names[i].name, data[i].name);
        data[i].data = value;
    }
    *count = shown;
    return RC_OK;
}

// ---- Every class -------------------------------------------------------------------------------------

enum DataClass : u16 {
    POSITIONS = 1,
    SERVOS = 2,
    SPINDLES = 3,
    SELECTED_SPINDLE = 4,
    SPEEDS = 5,
    ITEMS = 6,
    PLAIN_POSITIONS = 7,
};

i16 read_axis_data(HandleRecord& record, u16 data_class, Types types, i16* count, AxisDataRecord* data)
{
    switch (data_class) {
    case POSITIONS:
        return read_position_data(record, read_positions, axis_numbering(record), 19, types, count, data);
    case SERVOS:
        return read_servo_data(record, types, count, data);
    case SPINDLES:
        return read_spindle_rows(record, ALL_SPINDLES, types, count, data);
    case SELECTED_SPINDLE:
        return read_spindle_rows(record, ACTIVE_SPINDLE, types, count, data);
    case SPEEDS:
        return read_speed_data(record, types, count, data);
    case PLAIN_POSITIONS:
        return read_position_data(record, read_positions_plain, AxisNumbering::standard, 15, types, count,
                                  data);
    default:
        return RC_NUMBER;
    }
}

// Callers learn what is wrong with their numbers even when their handle is bad.
i16 check_request(u16 data_class, const u16* types, i16 type_count, const i16* count)
{
    if (!types || !count) return RC_DATA;
    if (*count < 1) return RC_LENGTH;
    if (data_class != ITEMS && (type_count < 1 || type_count > 4)) return RC_ATTRIBUTE;
    return RC_OK;
}

// ---- Short records -----------------------------------------------------------------------------------

void show_position(const AxisDataRecord& data, PosElementRecord& element)
{
    element = {data.data, data.dec, data.unit, static_cast<i16>(data.flag & 1), data.name[0], data.name[1]};
}

void show_speed(const AxisDataRecord& data, PosElementRecord& element)
{
    show_position(data, element);
    element.unit -= UNIT_OF_FEED;
}

void show_manual_feed(const AxisDataRecord& data, PosElementRecord& element)
{
    show_speed(data, element);
    element.disp = data.flag;
    element.name = data.flag & 2 ? 'D' : 'J';
    element.suffix = 'F';
}

void show_load(const AxisDataRecord& data, LoadElementRecord& element)
{
    element.data = data.data;
    element.dec = data.dec;
    element.unit = data.unit != 8;
    element.name = data.name[0];
    element.suffix1 = data.name[1];
    element.suffix2 = data.name[2];
}

// `type` is a place in the list of types, or ALL_TYPES. Every axis has an element for each type of the list.
constexpr i16 ALL_TYPES = -1;

template <typename Element>
i16 read_elements(u16 handle, u16 data_class, Types list, i16 type, i16* count, Element* elements,
                  void (*show)(const AxisDataRecord& data, Element& element))
{
    const u32 columns = list.size();
    if (type < ALL_TYPES || type >= static_cast<i32>(columns)) return RC_ATTRIBUTE;
    const Types types = type == ALL_TYPES ? list : list.subspan(type, 1);
    if (i16 wrong = check_request(data_class, types.data(), 1, count)) return wrong;
    return framed(handle, {elements}, [&](HandleRecord& record) -> i16 {
        AxisDataRecord data[4 * MAX_AXES];
        const i16 room = std::min<i16>(*count, MAX_AXES);
        i16 axes = room;
        if (i16 failed = read_axis_data(record, data_class, types, &axes, data)) return failed;
        for (u32 i = 0; i < types.size(); ++i)
            for (i16 axis = 0; axis < axes; ++axis)
                show(data[i * room + axis], elements[axis * columns + std::max<i16>(type, 0) + i]);
        *count = axes;
        return RC_OK;
    });
}

} // namespace

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdaxisdata(u16 handle, u16 data_class, const u16* types, i16 type_count,
                                           i16* count, void* data)
{
    if (i16 wrong = check_request(data_class, types, type_count, count)) return wrong;
    if (data_class < POSITIONS || data_class > PLAIN_POSITIONS) return RC_NUMBER;
    if (data_class == ITEMS)
        return framed<read_items>(handle, types[0], type_count, count,
                                  static_cast<AxisDataItemRecord*>(data));
    return framed<read_axis_data>(handle, data_class, Types(types, type_count), count,
                                  static_cast<AxisDataRecord*>(data));
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdaxisdata64(u16 handle, u16 data_class, const u16* types, i16 type_count,
                                             i16* count, AxisData64Record* data)
{
    if (i16 wrong = check_request(data_class, types, type_count, count)) return wrong;
    if (data_class != POSITIONS) return RC_NUMBER;
    return framed<read_position_data<AxisData64Record, DoublePosition>>(
        handle, read_positions64, AxisNumbering::standard, 18, Types(types, type_count), count, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspdlspeed(u16 handle, i16 spindle, i16 type, i32* speeds)
{
    constexpr i16 ALL = -1;
    constexpr u16 SPEED_TYPE = 3;
    if (!speeds) return RC_DATA;
    if (spindle != ALL && spindle < 1) return RC_NUMBER;
    if (type < 1 || type > 3) return RC_ATTRIBUTE;
    constexpr i16 MOST_OF_ALL = 24; // callers have no room for more
    AxisDataRecord read[MAX_SPINDLES];
    i16 count = spindle == ALL ? MOST_OF_ALL : std::size(read);
    if (i16 failed = cnc_rdaxisdata(handle, SPINDLES, &SPEED_TYPE, 1, &count, read)) return failed;
    if (spindle > count) return RC_NUMBER;
    const i16 first = spindle == ALL ? 0 : spindle - 1, end = spindle == ALL ? count : spindle;
    std::transform(read + first, read + end, speeds, [](const AxisDataRecord& speed) { return speed.data; });
    return RC_OK;
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdposition(u16 handle, i16 type, i16* count, PosElementRecord* positions)
{
    constexpr u16 TYPES[] = {0, 1, 2, 3};
    return read_elements(handle, POSITIONS, TYPES, type, count, positions, show_position);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdhndintrpt(u16 handle, i16 type, i16* count, PosElementRecord* distances)
{
    constexpr u16 TYPES[] = {4, 5};
    return read_elements(handle, POSITIONS, TYPES, type, count, distances, show_position);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspeed(u16 handle, i16 type, PosElementRecord* speeds)
{
    constexpr u16 TYPES[] = {0, 1}, OTHER_TYPES[] = {0, 4};
    i16 count = 1;
    if (type == 2 || type == -2)
        return read_elements(handle, SPEEDS, OTHER_TYPES, type == 2 ? 1 : ALL_TYPES, &count, speeds,
                             show_speed);
    return read_elements(handle, SPEEDS, TYPES, type, &count, speeds, show_speed);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdjogdrun(u16 handle, i16, PosElementRecord* feed)
{
    constexpr u16 TYPES[] = {2};
    i16 count = 1;
    return read_elements(handle, SPEEDS, TYPES, ALL_TYPES, &count, feed, show_manual_feed);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsvmeter(u16 handle, i16* count, LoadElementRecord* loads)
{
    constexpr u16 TYPES[] = {0};
    return read_elements(handle, SERVOS, TYPES, ALL_TYPES, count, loads, show_load);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspmeter(u16 handle, i16 type, i16* count, LoadElementRecord* loads)
{
    constexpr u16 TYPES[] = {0, 1};
    return read_elements(handle, SPINDLES, TYPES, type, count, loads, show_load);
}
