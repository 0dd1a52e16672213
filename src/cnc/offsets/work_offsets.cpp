#include "cnc/offsets/work_offsets.h"

#include "cnc/axes/axis_numbering.h"
#include "cnc/offsets/input_limits.h"
#include "cnc/offsets/stored_offsets.h"
#include "core/handle/frame.h"
#include "core/tables/axis_rows.h"
#include "core/tables/node_tables.h"
#include "core/tables/paged.h"

namespace kalep
{

namespace
{

// ---- Numbers -----------------------------------------------------------------------------------------

constexpr u32 ALTERNATIVE = 10'000, ALTERNATIVE_END = 10'307;

// The same numbers without ALTERNATIVE. First come the standard offsets, then the extended ones.
struct Numbers {
    u32 alternative; // ALTERNATIVE or 0
    u32 first, last;
    u32 standard;

    u32 count() const { return last - first + 1; }
};

i16 find_numbers(HandleRecord& record, u32 first, u32 last, Numbers& numbers)
{
    const PathAnswers& answers = path_block(record).answers;
    if (answers.zofs_count == 0) return RC_NO_OPTION;
    if (first > last) return RC_NUMBER;
    const u32 alternative = first >= ALTERNATIVE && first < ALTERNATIVE_END ? ALTERNATIVE : 0;
    numbers = {alternative, first - alternative, last - alternative, answers.zofs_count};
    return cut_numbers(numbers.first, numbers.last, answers.zofs_count + answers.zofs_ext_count);
}

// ---- Reading -----------------------------------------------------------------------------------------

struct OffsetTable {
    u16 symbol;
    u16 entries; // of the standard offsets: 8 bytes with an address each
};
constexpr OffsetTable CURRENT{76, 24}, BACKGROUND{121, 20};
constexpr NodeField<CncAddress[2]> read_alternative_tables{{.symbol = 237}}; // current, background

struct Heading {
    CncAddress extended;
    u32 axis_stride; // of the background's
    u32 unused;
    u32 standard, extended_count;
};

// Where the offsets are.
struct Places {
    CncAddress entries;
    u32 with_entry;    // the first numbers
    CncAddress others; // follow each other
    u32 number_stride, axis_stride;
    u32 count;
};

i32 find_places(HandleRecord& record, OffsetData data, bool alternative, Places& places)
{
    const bool background = data == OffsetData::background;
    const auto [symbol, entries] = background ? BACKGROUND : CURRENT;
    Heading heading;
    if (i32 absent = read_row(record, {.symbol = symbol}, 0, 0, heading)) return absent;
    if (heading.standard == 0) return TABLE_ABSENT;
    places = {.entries = kernel_symbol_address(record, symbol) + entries,
              .with_entry = heading.standard,
              .others = heading.extended,
              .number_stride = sizeof(f64),
              .axis_stride = heading.axis_stride,
              .count = heading.standard + heading.extended_count};
    if (alternative) {
        CncAddress tables[2];
        if (i32 absent = read_alternative_tables(record, tables)) return absent;
        places.with_entry = 0;
        places.others = tables[background];
    }
    if (background) return 0;
    i32 axes;
    if (i32 absent = read_max_axes(record, axes)) return absent;
    places.number_stride = sizeof(f64) * axes;
    places.axis_stride = sizeof(f64);
    return 0;
}

template <typename Value>
i16 read_offsets(HandleRecord& record, OffsetData data, u32 first, i16 axis, u32 last, u32 per_number,
                 std::span<Value> values, u32& count)
{
    Numbers numbers;
    if (i16 wrong = find_numbers(record, first, last, numbers)) return wrong;
    StoredOffsets offsets;
    if (i16 wrong =
            find_stored_offsets(record, data, numbers.count(), axis, per_number, values.size(), offsets))
        return wrong;
    Places places;
    if (find_places(record, data, numbers.alternative, places) != 0) return RC_NO_OPTION;
    if (numbers.last >= places.count) return RC_SYSTEM;

    const MappedAxes& axes = offsets.axes;
    const bool in_pages = data == OffsetData::current && numbers.last >= places.with_entry;
    PagedReader pages = in_pages ? paged_reader_init(record) : paged_reader_init_direct(record);
    for (u32 i = 0; i < numbers.count(); ++i) {
        const u32 number = numbers.first + i;
        f64 stored[MAX_AXES];
        if (number < places.with_entry) {
            const auto address = kread<CncAddress>(record, places.entries + 8 * number);
            read_axis_rows(record, address, places.axis_stride, axes, stored);
        } else {
            const CncAddress address = places.others + places.number_stride * (number - places.with_entry);
            for (u32 k = 0; k < axes.count; ++k)
                paged_read(pages, address + places.axis_stride * axes.node_axes[k], stored + k, 1);
        }
        show_stored(offsets, stored, &values[i * offsets.values.per_number]);
    }
    count = offsets.values.count();
    return RC_OK;
}

// ---- Writing -----------------------------------------------------------------------------------------

struct Commands {
    u16 standard, extended;
};
constexpr Commands COMMANDS{0x2015, 0x2016}, COMMANDS_ALTERNATIVE_AXES{0x2234, 0x2235};

template <typename Value>
i16 write_offsets(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                  std::span<const Value> values)
{
    constexpr bool doubles = std::is_same_v<Value, DoublePosition>; // have no commands for alternative axes
    const auto numbering = axis_numbering(record);
    const auto sent_in = doubles ? AxisNumbering::standard : numbering;
    Numbers numbers;
    if (i16 wrong = find_numbers(record, first, last, numbers)) return wrong;
    OffsetValues written;
    if (i16 wrong =
            find_offset_values(record, numbering, numbers.count(), axis, per_number, values.size(), written))
        return wrong;
    AxisDecimals decimals;
    if (read_axis_decimals(record, numbering, written.axes, decimals) != 0 && sent_in != numbering)
        return RC_UNKNOWN;

    const auto [standard, extended] =
        sent_in == AxisNumbering::standard ? COMMANDS : COMMANDS_ALTERNATIVE_AXES;
    const auto send = [&](u16 command, u32 from, u32 end, u32 counted_from) {
        written.numbers = end - from;
        return send_offsets(record, {.command = command}, numbers.alternative + from - counted_from, written,
                            decimals, values.data() + (from - numbers.first) * written.per_number, sent_in);
    };
    const u32 end = numbers.last + 1, split = std::clamp(numbers.standard, numbers.first, end);
    if (i16 failed = send(standard, numbers.first, split, 0)) return failed;
    return send(extended, split, end, numbers.standard);
}

// ---- Input limits ------------------------------------------------------------------------------------

i16 limits_question(HandleRecord& record, i32 number, i16 axis, Question& question)
{
    Numbers numbers;
    if (i16 wrong = find_numbers(record, number, number, numbers)) return wrong;
    if (axis < 1 || axis > path_axes_count(record)) return RC_ATTRIBUTE;
    const bool extended = numbers.first >= numbers.standard;
    question.command = extended ? 0x107A : 0x1079;
    question.arg1 = axis - 1;
    question.arg2 = numbers.alternative + numbers.first - (extended ? numbers.standard : 0);
    return RC_OK;
}

} // namespace

i16 read_zofs(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
              std::span<ValuePair> values, u32& count)
{
    return read_offsets(record, OffsetData::current, first, axis, last, per_number, values, count);
}

i16 read_zofs_bg(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                 std::span<ValuePair> values, u32& count)
{
    return read_offsets(record, OffsetData::background, first, axis, last, per_number, values, count);
}

i16 read_zofs64(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                std::span<DoublePosition> values, u32& count)
{
    return read_offsets(record, OffsetData::current, first, axis, last, per_number, values, count);
}

i16 write_zofs(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
               std::span<const ValuePair> values)
{
    return write_offsets(record, first, axis, last, per_number, values);
}

i16 write_zofs64(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                 std::span<const DoublePosition> values)
{
    if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
    return write_offsets(record, first, axis, last, per_number, values);
}

i16 cnc_rdzofsinfo_impl(HandleRecord& record, u32* count)
{
    const PathAnswers& answers = path_block(record).answers;
    if (answers.zofs_count == 0) return RC_NO_OPTION;
    *count = answers.zofs_count + answers.zofs_ext_count;
    return RC_OK;
}

i16 cnc_zofs_rnge_impl(HandleRecord& record, i32 number, i16 axis, ValuePair* first, ValuePair* second,
                       u32* attributes)
{
    Question question{};
    if (i16 wrong = limits_question(record, number, axis, question)) return wrong;
    return ask_input_limits(record, question, first, second, attributes);
}

i16 cnc_zofs_rnge64_impl(HandleRecord& record, i32 number, i16 axis, DoublePosition* first,
                         DoublePosition* second, u32* attributes)
{
    if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
    Question question{.type = DATA_MONITORS};
    if (i16 wrong = limits_question(record, number, axis, question)) return wrong;
    return ask_input_limits64(record, question, first, second, attributes);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

template <auto read>
i16 read_one(HandleRecord& record, i16 number, i16 axis, i16 length, WorkOffsetRecord* offset)
{
    u32 shown, count;
    if (i16 wrong = count_shown_values(record, axis, shown)) return wrong;
    if (!has_room<WorkOffsetRecord>(length, shown)) return RC_LENGTH;
    ValuePair values[MAX_AXES];
    if (i16 failed = read(record, number, axis, number, shown, std::span(values), count)) return failed;
    offset->number = number;
    show_axes<ValuePair>(axis, {values, count}, *offset);
    return RC_OK;
}

template <auto write, typename Record>
i16 write_one(HandleRecord& record, i16 length, const Record* offset)
{
    return write_axis_record(record, length, *offset, [&](auto values) {
        return write(record, offset->number, offset->axis, offset->number, values.size(), values);
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdzofs(u16 handle, i16 number, i16 axis, i16 length, WorkOffsetRecord* offset)
{
    return framed<read_one<read_zofs>>(handle, number, axis, length, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdzofs_bg(u16 handle, i16 number, i16 axis, i16 length,
                                          WorkOffsetRecord* offset)
{
    return framed<read_one<read_zofs_bg>, Gate::capability>(handle, number, axis, length, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdzofsr(u16 handle, i16 first, i16 axis, i16 last, i16 length,
                                        WorkOffsetRangeRecord* offsets)
{
    return framed<read_offset_range<read_zofs, WorkOffsetRangeRecord>>(handle, first, axis, last, length,
                                                                       offsets);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdzofsr_bg(u16 handle, i16 first, i16 axis, i16 last, i16 length,
                                           WorkOffsetRangeRecord* offsets)
{
    return framed<read_offset_range<read_zofs_bg, WorkOffsetRangeRecord>, Gate::capability>(
        handle, first, axis, last, length, offsets);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdzofsr64(u16 handle, i16 first, i16 axis, i16 last, i16 length,
                                          WorkOffset64RangeRecord* offsets)
{
    return framed<read_offset_range<read_zofs64, WorkOffset64RangeRecord>, Gate::capability>(
        handle, first, axis, last, length, offsets);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrzofs(u16 handle, i16 length, const WorkOffsetRecord* offset)
{
    return framed<write_one<write_zofs, WorkOffsetRecord>>(handle, length, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrzofs64(u16 handle, i16 length, const WorkOffset64Record* offset)
{
    return framed<write_one<write_zofs64, WorkOffset64Record>, Gate::capability>(handle, length, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrzofsr(u16 handle, i16 length, const WorkOffsetRangeRecord* offsets)
{
    return framed<write_offset_range<write_zofs, WorkOffsetRangeRecord>>(handle, length, offsets);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdzofsinfo(u16 handle, i16* count)
{
    return framed(handle, {count}, [=](HandleRecord& record) {
        u32 offsets;
        const i16 failed = cnc_rdzofsinfo_impl(record, &offsets);
        if (!failed) *count = static_cast<i16>(offsets);
        return failed;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_zofs_rnge(u16 handle, i16 number, i16 axis, OffsetLimitRecord* limits)
{
    return framed<read_input_limits<cnc_zofs_rnge_impl, i16, i16>>(handle, number, axis, limits);
}

KALEP_EXPORT i16 KALEP_CALL cnc_zofs_rnge64(u16 handle, i16 number, i16 axis, OffsetLimit64Record* limits)
{
    return framed<read_input_limits64<cnc_zofs_rnge64_impl, 0, i16, i16>, Gate::capability>(handle, number,
                                                                                            axis, limits);
}
