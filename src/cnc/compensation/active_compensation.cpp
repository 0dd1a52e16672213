#include "cnc/compensation/active_compensation.h"

#include <algorithm>

#include <kalep/modal.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"

namespace kalep
{

namespace
{

// The controller answers rows of four words.
constexpr u32 ROW = 4;

// Single words by their places in the answer, then the first two words of each row from `first_row` on.
template <std::size_t word_count, std::size_t value_count>
i16 read_state(HandleRecord& record, u16 command, const u8 (&places)[word_count], u32 (&words)[word_count],
               u32 first_row, ValuePair (&values)[value_count])
{
    u32 answer[ROW * (2 + value_count)];
    if (i16 failed = ask(record, {.command = command}, answer)) return failed;
    for (u32 i = 0; i < word_count; ++i) words[i] = answer[places[i]];
    for (u32 i = 0; i < value_count; ++i) {
        const u32* row = answer + ROW * (first_row + i);
        values[i] = {static_cast<i32>(row[0]), static_cast<i32>(row[1])};
    }
    return RC_OK;
}

// One row for the path, then one for each axis.
struct AxisStates {
    u32 word;
    u32 unused[3];
    struct {
        ValuePair first, second;
    } axes[MAX_AXES];
};

i16 read_axis_states(HandleRecord& record, u16 command, AxisStates& states)
{
    return ask(record, {.command = command, .arg2 = path_axes_count(record) - 1}, states);
}

} // namespace

i16 cnc_rdradofs_impl(HandleRecord& record, u32 (&words)[3], ValuePair (&values)[2])
{
    return read_state(record, 0x2D, {0, 2, 3}, words, 1, values);
}

i16 cnc_rdfixcycle_impl(HandleRecord& record, u32 (&words)[6], ValuePair (&values)[6])
{
    return read_state(record, 0x2F, {0, 2, 3, 4, 6, 7}, words, 2, values);
}

i16 cnc_rdcdrotate_impl(HandleRecord& record, u32 (&words)[3], ValuePair (&values)[3])
{
    return read_state(record, 0x30, {0, 2, 3}, words, 1, values);
}

i16 cnc_rd3dcdcnv_impl(HandleRecord& record, u32 (&words)[5], ValuePair (&values)[14])
{
    return read_state(record, 0x31, {0, 1, 4, 5, 6}, words, 2, values);
}

i16 cnc_rd3dtofs_impl(HandleRecord& record, u32 (&words)[4], ValuePair (&values)[3])
{
    return read_state(record, 0x34, {0, 4, 5, 6}, words, 2, values);
}

i16 cnc_rdlenofs_impl(HandleRecord& record, u32& word, std::span<ValuePair> values)
{
    AxisStates states;
    if (i16 failed = read_axis_states(record, 0x2E, states)) return failed;
    word = states.word;
    for (u32 i = 0; i < values.size(); ++i) values[i] = states.axes[i].first;
    return RC_OK;
}

i16 cnc_rdmirimage_impl(HandleRecord& record, u32& word, u32& axes, std::span<ValuePair> values)
{
    AxisStates states;
    if (i16 failed = read_axis_states(record, 0x32, states)) return failed;
    word = states.word;
    axes = 0;
    for (u32 i = 0; i < 32; ++i) axes |= u32{states.axes[i].second.value != 0} << i;
    for (u32 i = 0; i < values.size(); ++i) values[i] = states.axes[i].first;
    return RC_OK;
}

i16 cnc_rdscaling_impl(HandleRecord& record, u32& word, std::span<ValuePair> values)
{
    AxisStates states;
    if (i16 failed = read_axis_states(record, 0x33, states)) return failed;
    word = states.word;
    for (u32 i = 0; i < values.size(); ++i)
        values[i] = i % 2 ? states.axes[i / 2].second : states.axes[i / 2].first;
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Callers get the lower halves of the words, and the first value of each pair.
template <std::size_t word_count, std::size_t value_count, typename Record>
i16 read_record(u16 handle, i16 (*body)(HandleRecord&, u32 (&)[word_count], ValuePair (&)[value_count]),
                Record* state)
{
    return framed<Gate::capability>(handle, {state}, [&](HandleRecord& record) -> i16 {
        u32 words[word_count];
        ValuePair values[value_count];
        if (i16 failed = body(record, words, values)) return failed;
        std::ranges::copy(words, state->words);
        std::ranges::transform(values, state->values, &ValuePair::value);
        return RC_OK;
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdradofs(u16 handle, RadiusOffsetRecord* offset)
{
    return read_record(handle, cnc_rdradofs_impl, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcdrotate(u16 handle, CoordRotationRecord* rotation)
{
    return read_record(handle, cnc_rdcdrotate_impl, rotation);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd3dcdcnv(u16 handle, ThreeDConversionRecord* conversion)
{
    return read_record(handle, cnc_rd3dcdcnv_impl, conversion);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd3dtofs(u16 handle, ThreeDToolOffsetRecord* offset)
{
    return read_record(handle, cnc_rd3dtofs_impl, offset);
}

// Two of the words stand among the values.
KALEP_EXPORT i16 KALEP_CALL cnc_rdfixcycle(u16 handle, FixedCycleRecord* cycle)
{
    return framed<Gate::capability>(handle, {cycle}, [&](HandleRecord& record) -> i16 {
        u32 words[6];
        ValuePair values[6];
        if (i16 failed = cnc_rdfixcycle_impl(record, words, values)) return failed;
        std::copy_n(words, 4, cycle->words);
        for (int i = 0; i < 3; ++i) cycle->values[i] = values[i].value;
        for (int i = 3; i < 5; ++i) cycle->values[i] = words[i + 1];
        for (int i = 5; i < 8; ++i) cycle->values[i] = values[i - 2].value;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlenofs(u16 handle, LengthOffsetRecord* offset)
{
    return framed<Gate::capability>(handle, {offset}, [&](HandleRecord& record) -> i16 {
        u32 word;
        ValuePair pairs[MAX_AXES];
        const std::span values(pairs, shown_axis_limit(record));
        if (i16 failed = cnc_rdlenofs_impl(record, word, values)) return failed;
        offset->word = word;
        std::ranges::transform(values, offset->values, &ValuePair::value);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmirimage(u16 handle, MirrorImageRecord* mirror)
{
    return framed<Gate::capability>(handle, {mirror}, [&](HandleRecord& record) -> i16 {
        u32 word, axes;
        ValuePair pairs[MAX_AXES];
        const std::span values(pairs, shown_axis_limit(record));
        if (i16 failed = cnc_rdmirimage_impl(record, word, axes, values)) return failed;
        mirror->word = word;
        mirror->axes = axes;
        std::ranges::transform(values, mirror->values, &ValuePair::value);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdscaling(u16 handle, ScalingRecord* scaling)
{
    return framed<Gate::capability>(handle, {scaling}, [&](HandleRecord& record) -> i16 {
        const u32 axes = shown_axis_limit(record);
        u32 word;
        ValuePair pairs[2 * MAX_AXES];
        if (i16 failed = cnc_rdscaling_impl(record, word, std::span(pairs, 2 * axes))) return failed;
        scaling->word = word;
        for (u32 i = 0; i < axes; ++i) {
            scaling->values[i] = pairs[2 * i].value;
            scaling->values[axes + i] = pairs[2 * i + 1].value;
        }
        return RC_OK;
    });
}
