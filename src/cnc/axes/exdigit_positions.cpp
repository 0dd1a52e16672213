#include "cnc/axes/exdigit_positions.h"

#include <algorithm>

#include "cnc/axes/axis_numbering.h"
#include "cnc/axes/positions.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/axis_rows.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

struct Source {
    i16 kind;
    u16 symbol;
    u8 seq; // the path's byte that tells of changes
};
constexpr Source KINDS[] = {{0, 286, 14}, {1, 287, 15}, {2, 288, 16}, {7, 289, 17}, {41, 296, 18}};
constexpr Source MACHINE_KINDS[] = {{1, 287, 15}, {22, 320, 21}, {23, 321, 22}};

struct Row {
    i16 dec, dgt;
    u32 unused;
    f64 value;
};

constexpr i32 WHOLE_NUMBER_DIGITS = 9;

i16 check_feature(HandleRecord& record)
{
    u16 features;
    if (read_exdigit_features(record, record.path_index, features) != 0) return RC_UNKNOWN;
    return features & 1 ? RC_OK : RC_NO_OPTION;
}

// `count` becomes how many of the axes the path has; the others are 0.
i16 read_sources(HandleRecord& record, std::span<const Source> sources, i16 kind, i16 axis,
                 const AxisRange& range, std::span<ExDigitPositionRecord> positions, u32& count, u8& byte)
{
    const auto source = std::ranges::find(sources, kind, &Source::kind);
    if (source == sources.end()) return RC_NUMBER;
    MappedAxes axes;
    Row rows[MAX_AXES];
    if (map_path_axes(record, record.path_index, axis_numbering(record), range.first, range.count, axes) !=
            0 ||
        read_axis_rows_at_once(record, {source->symbol, sizeof(Row)}, axes, source->seq, rows, byte) != 0)
        return RC_NO_OPTION;

    count = axes.count;
    std::ranges::fill(positions, ExDigitPositionRecord{});
    for (u32 i = 0; i < count; ++i) positions[i] = {rows[i].value, rows[i].dec, rows[i].dgt};
    if (kind != POS_MACHINE) return RC_OK;
    return for_other_machine_positions(record, POS_OTHER_MACHINE, axis, [&](u32 i, const ValuePair& other) {
        if (i < count) positions[i] = {static_cast<f64>(other.value), other.decimals, WHOLE_NUMBER_DIGITS};
    });
}

} // namespace

i16 read_positions_exdgt(HandleRecord& record, i16 kind, std::span<ExDigitPositionRecord> positions,
                         u32& count)
{
    if (i16 missing = check_feature(record)) return missing;
    if (kind == POS_ABSOLUTE2 && record.options[OPTION_OTHER_ABSOLUTES]) kind = 41;
    u8 byte;
    return read_sources(record, KINDS, kind, ALL_AXES, {0, static_cast<u32>(positions.size())}, positions,
                        count, byte);
}

i16 read_machine4_positions(HandleRecord& record, i16 kind, i16 axis,
                            std::span<ExDigitPositionRecord> positions, u32& count, u8& status)
{
    status = 0;
    if (i16 missing = check_feature(record)) return missing;
    AxisRange range;
    u32 existing;
    u8 byte;
    if (i16 wrong = check_axis_argument(record, axis, positions.size(), range)) return wrong;
    if (i16 failed = read_sources(record, MACHINE_KINDS, kind, axis, range, positions, existing, byte))
        return failed;
    count = range.count;
    if (kind == POS_MACHINE_TYPE0) status = byte >> 1;
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

i16 copy_exdgt_positions(HandleRecord& record, i16 kind, ExDigitPositionRecord* positions)
{
    ExDigitPositionRecord read[MAX_AXES];
    u32 count;
    if (i16 failed = read_positions_exdgt(record, kind, read, count)) return failed;
    std::copy_n(read, count, positions);
    return RC_OK;
}

i16 copy_machine4_positions(HandleRecord& record, i16 kind, i16 axis, i16 length,
                            ExDigitMachineRecord* positions)
{
    const i32 shown = shown_axis_count(record);
    if (axis > shown) return RC_ATTRIBUTE;
    ExDigitPositionRecord read[MAX_AXES];
    u32 count;
    u8 status;
    if (i16 failed = read_machine4_positions(record, kind, axis, read, count, status)) return failed;

    const i32 copied = std::min<i32>(count, shown);
    if (static_cast<u16>(length) < 8 + 16 * copied) return RC_LENGTH;
    std::copy_n(read, copied, positions->data);
    positions->axis = axis;
    positions->status = status;
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_absolute2_exdgt(u16 handle, ExDigitPositionRecord* positions)
{
    return framed<copy_exdgt_positions>(handle, POS_ABSOLUTE2, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_relative2_exdgt(u16 handle, ExDigitPositionRecord* positions)
{
    return framed<copy_exdgt_positions>(handle, POS_RELATIVE2, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_machine_exdgt(u16 handle, ExDigitPositionRecord* positions)
{
    return framed<copy_exdgt_positions>(handle, POS_MACHINE, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_distance_exdgt(u16 handle, ExDigitPositionRecord* positions)
{
    return framed<copy_exdgt_positions>(handle, POS_DISTANCE, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_machine4(u16 handle, i16 axis, i16 length, i16 type,
                                         ExDigitMachineRecord* positions)
{
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    return framed<copy_machine4_positions, Gate::capability>(handle, MACHINE_TYPES[type], axis, length,
                                                             positions);
}
