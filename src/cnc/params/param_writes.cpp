// Writes parameters and settings from the records of callers.
#include <algorithm>
#include <cstring>

#include <kalep/params.h>

#include "cnc/params/number_gaps.h"
#include "cnc/params/param_source.h"
#include "cnc/params/param_values.h"
#include "cnc/params/param_writer.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/link/queues.h"

using namespace kalep;

namespace
{

// ---- Values ------------------------------------------------------------------------------------------

u32 value_bytes(i32 type, u32 real)
{
    // Indexed by type, for the types below PARAM_REAL. A real takes the size passed in, since a
    // ValuePair and a RealPair differ; a type above it gives 0, so its elements take no bytes.
    constexpr u8 BYTES[] = {1, 1, 2, 4};
    return type < PARAM_REAL ? BYTES[type] : type == PARAM_REAL ? real : 0;
}

template <typename T>
T load(const std::byte* from)
{
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

// Integers load signed, so a byte 0xFF gives -1, and keep decimals at -1, which leaves the places
// to the element. Only a whole pair brings its own. With 0 bytes the value is 0.
template <typename Pair>
Pair load_value(const std::byte* from, u32 bytes)
{
    Pair pair{.value = 0, .decimals = -1};
    switch (bytes) {
    case 1:
        pair.value = load<i8>(from);
        break;
    case 2:
        pair.value = load<i16>(from);
        break;
    case 4:
        pair.value = load<i32>(from);
        break;
    case sizeof(Pair):
        pair = load<Pair>(from);
        // In a ValuePair only the low 16 bits of the decimals count: 0x0000FFFF becomes -1 and
        // 0x00010003 becomes 3.
        if (std::is_same_v<Pair, ValuePair>) pair.decimals = static_cast<i16>(pair.decimals);
    }
    return pair;
}

// ---- One number --------------------------------------------------------------------------------------

template <typename Pair, typename Record>
i16 write_one(HandleRecord& record, const ParamSink& sink, i16 length, const Record* data)
{
    constexpr i32 HEAD = offsetof(Record, values);
    static_assert(sizeof data->values.reals[0] == sizeof(Pair));
    const i32 number = sink.guidance ? param_of_glvn(data->number) : data->number;
    // Only the low byte counts: 255 turns into -1, and a negative axis stands for all elements.
    const i8 axis = static_cast<i8>(data->axis);
    ParamWriter<Pair> writer(record, sink);
    ParamInfo info;
    // Must come before the length check, which needs the type and kind from info. A number that
    // can't be written is therefore reported ahead of a wrong length.
    if (i16 failed = writer.find(number, info)) return failed;
    if (length < HEAD) return RC_NUMBER;

    // Under this option a real value arrives as a plain two-word integer. Its decimals stay -1,
    // while info.type still goes to the writer as PARAM_REAL.
    const bool as_digits = info.type == PARAM_REAL && record.options[LIBOPT_AXIS_LIMIT_8];
    const u32 bytes = value_bytes(as_digits ? PARAM_TWO_WORD : info.type, sizeof(Pair));
    const u32 count = axis < 0 ? count_shown_elements(record, info.kind == PARAM_PER_SPINDLE) : 1;
    // The length has to match exactly: a type of 2 bytes needs HEAD + 16 for all of 8 axes and
    // HEAD + 2 for a single one.
    if (length != static_cast<i32>(HEAD + bytes * count)) return RC_LENGTH;
    const std::byte* const from = reinterpret_cast<const std::byte*>(&data->values);
    Pair values[MAX_AXES];
    for (u32 i = 0; i < count; ++i) values[i] = load_value<Pair>(from + bytes * i, bytes);
    if (i16 failed = writer.write({number, axis, {values, count}, info.type})) return failed;
    return writer.finish();
}

i16 write_to_set(u16 handle, const ParamSetFamily& family, i16 set, i16 length, const ParamDataRecord* data)
{
    // A set of -1 is taken as set 1; other values go into the sink as given.
    const ParamSink sink{.set = {&family, set == -1 ? 1 : set}};
    return framed<write_one<ValuePair, ParamDataRecord>>(handle, sink, length, data);
}

// ---- A list ------------------------------------------------------------------------------------------

// Callers that know 8 axes don't know real values either: they give the digits.
i16 find_type(const HandleRecord& record, i32& type)
{
    // Without the option the type passes unchanged. With it, PARAM_REAL is refused and a two-word
    // type becomes OWN_TYPE, so the item no longer insists on a type.
    if (!record.options[LIBOPT_AXIS_LIMIT_8]) return RC_OK;
    if (type == PARAM_REAL) return RC_ATTRIBUTE;
    if (type == PARAM_TWO_WORD) type = OWN_TYPE;
    return RC_OK;
}

// Calls take(item) for one number after the other.
template <typename Take>
i16 read_items(HandleRecord& record, i32 length, const std::byte* list, Take take)
{
    // An item is a head and its values, padded to a multiple of 4 bytes. A length of 0 gives no
    // items and RC_OK here; write_list then gets RC_LENGTH from finish.
    for (i32 at = 0; at < length;) {
        const i32 room = length - at - static_cast<i32>(sizeof(ParamRangeRecord));
        if (room < 0) return RC_LENGTH;
        const auto head = load<ParamRangeRecord>(list + at);
        const std::byte* const from = list + at + sizeof head;
        // The low byte is the axis, the rest the type: 0x02FF gives axis -1 and type 2.
        const i8 axis = static_cast<i8>(head.type_and_axis);
        i32 type = head.type_and_axis >> 8;
        // Taken from the type as the caller wrote it. find_type may turn that into OWN_TYPE, which
        // has no size in the table, so it has to run after this line.
        const u32 bytes = value_bytes(type, sizeof(ValuePair));
        // All elements means the shown axis limit here, whatever the kind of the number, since no
        // table is looked up while reading. write_one counts spindles separately.
        const u32 count = axis < 0 ? shown_axis_limit(record) : 1;
        // Rounded up to 4: one value of 2 bytes fills 4, five values of 1 byte fill 8.
        const i32 size = (bytes * count + 3) / 4 * 4;
        if (i16 wrong = find_type(record, type)) return wrong;
        // Has to precede the loop below, which would otherwise read past the end of the list.
        if (size > room) return RC_LENGTH;

        ValuePair values[MAX_AXES];
        for (u32 i = 0; i < count; ++i) values[i] = load_value<ValuePair>(from + bytes * i, bytes);
        const i16 number = static_cast<i16>(head.number);
        if (i16 failed = take(ParamWriteRecord{number, axis, {values, count}, type})) return failed;
        at += sizeof head + size;
    }
    return RC_OK;
}

// Nothing is written of a list that is wrong in itself.
i16 write_list(HandleRecord& record, const ParamSink& sink, i16 length, const void* list)
{
    const std::byte* const bytes = static_cast<const std::byte*>(list);
    // The first pass writes nothing and finds cut-off items and refused types before anything is
    // sent. The second can still fail in the writer, after part of the list has gone out.
    if (i16 wrong = read_items(record, length, bytes, [](const auto&) { return RC_OK; })) return wrong;
    ParamWriter<ValuePair> writer(record, sink);
    if (i16 failed = read_items(record, length, bytes, [&](const auto& item) { return writer.write(item); }))
        return failed;
    return writer.finish();
}

} // namespace

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_wrparam(u16 handle, i16 length, const ParamDataRecord* record)
{
    return framed<write_one<ValuePair, ParamDataRecord>>(handle, PARAM_SINK, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrparam3(u16 handle, i16 length, i16 common, const ParamDataRecord* record)
{
    return with_common_params(handle, common, [=] { return cnc_wrparam(handle, length, record); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrparam64(u16 handle, i16 length, i16 common, const ParamData64Record* record)
{
    return with_common_params(handle, common, [=] {
        return framed<Gate::capability>(handle, {record}, [=](HandleRecord& handle_record) -> i16 {
            // Comes before write_one, so without the function no number is looked up and no length
            // judged.
            if (!handle_record.node_work_area->config.function64_gate) return RC_NO_OPTION;
            return write_one<RealPair>(handle_record, PARAM_SINK, length, record);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrset(u16 handle, i16 length, const ParamDataRecord* record)
{
    return framed<write_one<ValuePair, ParamDataRecord>>(handle, SETTING_SINK, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrglvnparam(u16 handle, i16 length, i16 common, const ParamDataRecord* record)
{
    return with_common_params(handle, common, [=] {
        return framed<write_one<ValuePair, ParamDataRecord>>(handle, GUIDANCE_SINK, length, record);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcs_wrparam(u16 handle, i16 set, i16 length, const ParamDataRecord* record)
{
    return write_to_set(handle, MCS_SETS, set, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_s5s_wrparam(u16 handle, i16 set, i16 length, const ParamDataRecord* record)
{
    return write_to_set(handle, S5S_SETS, set, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrparas(u16 handle, i16 length, const void* list)
{
    return framed<write_list>(handle, PARAM_SINK, length, list);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrparas3(u16 handle, i16 length, i16 common, const void* list)
{
    return with_common_params(handle, common, [=] { return cnc_wrparas(handle, length, list); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrsets(u16 handle, i16 length, const void* list)
{
    return framed<write_list>(handle, SETTING_SINK, length, list);
}

// ---- Without waiting ---------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_wrparam(u16 handle, const AsyncParamRecord* parameter)
{
    return framed<Gate::capability>(handle, {parameter}, [=](HandleRecord& record) -> i16 {
        i32 type = parameter->type;
        if (i16 wrong = find_type(record, type)) return wrong;
        ValuePair values[MAX_AXES];
        const u32 count = parameter->axis == ALL_ELEMENTS ? shown_axis_limit(record) : 1;
        for (u32 i = 0; i < count; ++i) {
            const auto& [value, decimals] = parameter->values[i];
            // Decimals count only for a type given as PARAM_REAL; for others, OWN_TYPE included,
            // -1 replaces them.
            values[i] = {value, type == PARAM_REAL ? decimals : -1};
        }
        const i32 number = static_cast<i32>(parameter->number);
        // The values lie on this stack frame and the request isn't waited for, so they have to be
        // copied before the call returns.
        return cnc_start_async_wrparam_impl(record, {number, parameter->axis, {values, count}, type});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_wrparam(u16 handle, u16* result)
{
    return framed<cnc_end_async_wrparam_impl, Gate::capability>(handle, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_async_busy_state(u16 handle, u16* state)
{
    // Answers 0 or 1 from the record's own state; the lambda asks the controller nothing.
    return framed<Gate::capability>(handle, {state}, [=](HandleRecord& record) -> i16 {
        *state = record.lane_busy_state != 0;
        return RC_OK;
    });
}

// ---- In stages ---------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_preset_prm(u16 handle, u32 count, const PresetParamRecord* settings)
{
    return framed<Gate::capability>(handle, {settings}, [=](HandleRecord& record) -> i16 {
        // Dividing the room, instead of multiplying count, keeps a huge count from overflowing. A
        // count of 0 passes and gives an empty span.
        if (count > QUEUE_DATA_BYTES / sizeof *settings) return RC_LENGTH;
        return ask(record, {.command = 0x2144, .arg1 = count, .data = std::span(settings, count)});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_validate_prm(u16 handle, u16 argument)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) {
        // The argument goes to the controller as it is, and ask gets no place for an answer, so
        // the result code is all that comes back.
        return ask(record, {.command = 0x2145, .arg1 = argument, .type = DATA_WORDS});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_cancel_prm(u16 handle, u16 argument)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x2146, .arg1 = argument, .type = DATA_WORDS});
    });
}
