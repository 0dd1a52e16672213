#include "cnc/offsets/fixture_offsets.h"

#include "core/handle/frame.h"

namespace kalep
{

namespace
{

constexpr i16 HIGHEST = 8;

// Fixture offsets and dynamic offsets differ in their commands.
struct Commands {
    u16 active_number, active_values;
    u16 read, write;
};
constexpr Commands FIXTURE{0x0025, 0x0026, 0x101F, 0x201F};
constexpr Commands DYNAMIC{0x0076, 0x10E0, 0x10E1, 0x21CC};

template <const Commands& commands>
i16 read_active(HandleRecord& record, i16 axis, u32 per_number, u32* number, std::span<ValuePair> values,
                u32& count)
{
    OffsetValues wanted;
    if (i16 wrong =
            find_offset_values(record, AxisNumbering::standard, 1, axis, per_number, values.size(), wanted))
        return wrong;
    if (i16 failed = ask(record, {.command = commands.active_number}, *number)) return failed;
    count = wanted.count();
    std::ranges::fill(values.first(count), ValuePair{});
    const auto& [first, axes] = wanted.axes;
    return ask(record, {.command = commands.active_values, .arg1 = first, .arg2 = first + axes - 1},
               values.first(axes));
}

i16 find_numbered(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number, std::size_t room,
                  OffsetValues& found)
{
    if (first < 1) return RC_NUMBER;
    if (i16 wrong = cut_numbers(first, last, HIGHEST + 1)) return wrong;
    return find_offset_values(record, AxisNumbering::standard, last - first + 1, axis, per_number, room,
                              found);
}

template <const Commands& commands>
i16 read_numbered(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                  std::span<ValuePair> values, u32& count)
{
    OffsetValues wanted;
    if (i16 wrong = find_numbered(record, first, axis, last, per_number, values.size(), wanted)) return wrong;
    count = wanted.count();
    std::ranges::fill(values.first(count), ValuePair{});
    u32 used = wanted.used();
    return in_pieces(&used, {.of = OFFSETS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        OffsetEntry entries[OFFSETS_IN_REQUEST];
        for (u32 i = 0; i < n; ++i)
            entries[i] = {0, 0, first + wanted.number(done + i), wanted.axes.first + wanted.axis(done + i)};
        const std::span asked(entries, n);
        const Reply reply = ask(record, {.command = commands.read, .data = asked, .type = DATA_QUADS}, asked);
        if (reply == RC_OK)
            for (u32 i = 0; i < n; ++i)
                values[wanted.place(done + i)] = {entries[i].value, entries[i].decimals};
        return {reply, n};
    });
}

template <const Commands& commands>
i16 write_numbered(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                   std::span<const ValuePair> values)
{
    OffsetValues written;
    if (i16 wrong = find_numbered(record, first, axis, last, per_number, values.size(), written))
        return wrong;
    AxisDecimals decimals;
    read_axis_decimals(record, AxisNumbering::standard, written.axes, decimals);
    return send_offsets(record, {.command = commands.write, .flags = record.options.write_flags()}, first,
                        written, decimals, values.data());
}

} // namespace

i16 cnc_rdactfixofs_impl(HandleRecord& record, i16 axis, u32 per_number, u32* number,
                         std::span<ValuePair> values, u32& count)
{
    return read_active<FIXTURE>(record, axis, per_number, number, values, count);
}

i16 cnc_rdfixofs_impl(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                      std::span<ValuePair> values, u32& count)
{
    return read_numbered<FIXTURE>(record, first, axis, last, per_number, values, count);
}

i16 cnc_wrfixofs_impl(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                      std::span<const ValuePair> values)
{
    return write_numbered<FIXTURE>(record, first, axis, last, per_number, values);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

template <const Commands& commands>
i16 read_active_offset(HandleRecord& record, i16 axis, FixtureOffsetRecord* offset)
{
    u32 shown, number, count;
    if (i16 wrong = count_shown_values(record, axis, shown)) return wrong;
    ValuePair values[MAX_AXES];
    if (i16 failed = read_active<commands>(record, axis, shown, &number, values, count)) return failed;
    offset->number = static_cast<i16>(number);
    show_axes<ValuePair>(axis, {values, count}, *offset);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdactfixofs(u16 handle, i16 axis, FixtureOffsetRecord* offset)
{
    return framed<read_active_offset<FIXTURE>, Gate::capability>(handle, axis, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfixofs(u16 handle, i16 first, i16 axis, i16 last, i16 length,
                                         FixtureOffsetRangeRecord* offsets)
{
    return framed<read_offset_range<cnc_rdfixofs_impl, FixtureOffsetRangeRecord>, Gate::capability>(
        handle, first, axis, last, length, offsets);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfixofs(u16 handle, i16 length, const FixtureOffsetRangeRecord* offsets)
{
    return framed<write_offset_range<cnc_wrfixofs_impl, FixtureOffsetRangeRecord>, Gate::capability>(
        handle, length, offsets);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdactdofs(u16 handle, i16 axis, FixtureOffsetRecord* offset)
{
    return framed<read_active_offset<DYNAMIC>, Gate::capability>(handle, axis, offset);
}

// No dynamic offset is read or written when the range has numbers that don't exist.

KALEP_EXPORT i16 KALEP_CALL cnc_rddofs(u16 handle, i16 first, i16 axis, i16 last, i16 length,
                                       FixtureOffsetRangeRecord* offsets)
{
    return framed<Gate::capability>(handle, {offsets}, [=](HandleRecord& record) -> i16 {
        if (last > HIGHEST) return RC_NUMBER;
        return read_offset_range<read_numbered<DYNAMIC>>(record, first, axis, last, length, offsets);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrdofs(u16 handle, i16 length, const FixtureOffsetRangeRecord* offsets)
{
    return framed<Gate::capability>(handle, {offsets}, [=](HandleRecord& record) -> i16 {
        if (has_room<FixtureOffsetRangeRecord>(length, 0) && offsets->last > HIGHEST) return RC_NUMBER;
        return write_offset_range<write_numbered<DYNAMIC>>(record, length, offsets);
    });
}
