#include "cnc/params/param_writer.h"

#include <algorithm>
#include <utility>

#include "cnc/params/number_gaps.h"
#include "cnc/params/param_source.h"
#include "core/link/sessions.h"

namespace kalep
{

namespace
{

constexpr u16 WRITE = 0x2017;
constexpr u8 FOR_PARAMS = 0x20, FOR_SETTINGS = 0xA0; // flags

// ---- Values for elements -----------------------------------------------------------------------------

// Element -1: there is only one. Path 0: the element is one of the whole controller.
constexpr u32 selector_of(i32 path_no, i32 type, i32 element)
{
    return path_no << 16 | static_cast<u8>(type) << 8 | static_cast<u8>(element);
}

// A set gets each value by itself.
template <typename Pair>
i16 write_to_set(HandleRecord& record, const ParamSet& set, const ParamWriteEntry<Pair>& entry)
{
    ParamSetValue value{.value = static_cast<f64>(entry.value),
                        .decimals = entry.decimals,
                        .type = static_cast<u8>(entry.selector >> 8),
                        .number = entry.number,
                        .axis = static_cast<i8>(entry.selector)};
    return set.family->write(record, static_cast<i16>(set.number), value);
}

i32 convert_zero(ParamCursor& cursor, u32 attribute, i32 element, ValuePair& zero)
{
    return param_real_to_fixed(cursor, attribute, element, 0, zero);
}
i32 convert_zero(ParamCursor& cursor, u32 attribute, i32 element, RealPair& zero)
{
    return param_real_to_fixed64(cursor, attribute, element, 0, zero);
}

// Calls take(entry) for each element that the path has and that gets a value. RC_ATTRIBUTE when it lacks the
// one that the item names.
template <typename Pair, typename Take>
i16 make_entries(ParamCursor& cursor, const ParamInfo& info, const ParamElements& elements,
                 const ParamWriting<Pair>& item, Take take)
{
    const bool real = info.type == PARAM_REAL;
    const i32 type = item.type != OWN_TYPE ? item.type : real ? PARAM_REAL : PARAM_TWO_WORD;
    const bool renumbered =
        elements.kind == PARAM_PER_AXIS && cursor.scope.numbering == AxisNumbering::alternative;
    const bool named = item.axis != ALL_ELEMENTS;
    const u32 count = std::min(elements.numbers.size(), item.values.size());
    for (u32 i = 0; i < count; ++i) {
        const i8 element = elements.numbers[i];
        if (element == NO_ELEMENT && named) return RC_ATTRIBUTE;
        if (element == NO_ELEMENT) continue;
        Pair value = item.values[i];
        if (!real)
            value.decimals = 0;
        else if (value.decimals < 0) {
            Pair zero;
            if (convert_zero(cursor, info.attribute, element, zero) != 0) return RC_UNKNOWN;
            value.decimals = zero.decimals;
        }
        const i32 index = named ? item.axis - 1 : elements.kind == PARAM_SINGLE ? -1 : i;
        const i16 ended = take({.value = value.value,
                                .decimals = value.decimals,
                                .number = info.number,
                                .selector = renumbered ? selector_of(0, type, element)
                                                       : selector_of(cursor.scope.path + 1, type, index)});
        if (ended) return ended;
    }
    return RC_OK;
}

i16 open_cursor(HandleRecord& record, const ParamScope& scope, ParamCursor& cursor)
{
    if (record.node_work_area->config.param_lock) return RC_PROTECTED;
    return param_cursor_init(record, cursor, scope) == 0 ? RC_OK : RC_UNKNOWN;
}

i16 element_fault(i32 failed)
{
    return failed == INDEX_OUT_OF_RANGE ? RC_ATTRIBUTE : RC_UNKNOWN;
}

bool find_param(ParamCursor& cursor, i32 number, ParamInfo& info)
{
    return param_cursor_info(cursor, number, info) == 0 && info.number == static_cast<u32>(number);
}

} // namespace

// ---- One after the other -----------------------------------------------------------------------------

template <typename Pair>
i16 ParamWriter<Pair>::open(i32 first)
{
    if (in_gap(sink_.guidance ? GLVN_GAPS : param_gaps(record_), first)) return RC_NUMBER;
    if (!sink_.set.exists()) return RC_NUMBER;
    ParamScope scope = param_scope(record_, sink_.numbers);
    if (sink_.of_path || sink_.set.family) scope.path = record_.path_index;
    if (std::is_same_v<Pair, RealPair> || sink_.set.family) scope.numbering = AxisNumbering::standard;
    const i16 failed = open_cursor(record_, scope, cursor_);
    open_ = !failed;
    return failed;
}

template <typename Pair>
i16 ParamWriter<Pair>::find(i32 number, ParamInfo& info)
{
    if (!open_)
        if (i16 failed = open(number)) return failed;
    return find_param(cursor_, number, info) ? RC_OK : RC_NUMBER;
}

template <typename Pair>
i16 ParamWriter<Pair>::write(const ParamWriting<Pair>& item)
{
    ParamInfo info;
    if (i16 failed = find(item.number, info)) return failed;
    ParamElements elements;
    if (i32 failed = param_attr_decode(cursor_, info.attribute, item.axis, elements))
        return element_fault(failed);
    return make_entries(cursor_, info, elements, item, [&](const ParamWriteEntry<Pair>& entry) {
        if (sink_.set.family) return write_to_set(record_, sink_.set, entry);
        entries_[count_++] = entry;
        return count_ == std::size(entries_) ? send() : i16{RC_OK};
    });
}

template <typename Pair>
i16 ParamWriter<Pair>::finish()
{
    if (!open_) return RC_LENGTH;
    return count_ == 0 ? i16{RC_OK} : send();
}

template <typename Pair>
i16 ParamWriter<Pair>::send()
{
    const u8 flags = sink_.numbers == ParamClass::settings ? FOR_SETTINGS : FOR_PARAMS;
    const std::span entries(entries_, std::exchange(count_, 0));
    return ask(record_, {.command = WRITE,
                         .data = entries,
                         .type = std::is_same_v<Pair, RealPair> ? DATA_MONITORS : DATA_QUADS,
                         .flags = static_cast<u8>(flags | record_.options.write_flags())});
}

template class ParamWriter<ValuePair>;
template class ParamWriter<RealPair>;

i16 write_params(HandleRecord& record, const ParamWriteRecord& item, const ParamSink& sink)
{
    ParamWriter<ValuePair> writer(record, sink);
    if (i16 failed = writer.write(item)) return failed;
    return writer.finish();
}

// ---- Without waiting ---------------------------------------------------------------------------------

namespace
{

// The one that an axis names which doesn't fit the parameter: the controller judges.
i32 find_named_element(ParamCursor& cursor, u32 attribute, i32 axis, ParamElements& elements)
{
    if (i32 failed = param_attr_decode(cursor, attribute, ALL_ELEMENTS, elements)) return failed;
    const u32 index = std::max(axis, 1) - 1;
    if (axis < 0 || index >= elements.numbers.size()) return INDEX_OUT_OF_RANGE;
    elements.numbers = elements.numbers.subspan(index, 1);
    return 0;
}

} // namespace

i16 cnc_start_async_wrparam_impl(HandleRecord& record, const ParamWriteRecord& item)
{
    ParamCursor cursor;
    if (i16 failed = open_cursor(record, param_scope(record, ParamClass::parameters), cursor)) return failed;
    ParamWriteEntry<ValuePair> entries[MAX_AXES];
    u32 count = 0;
    const auto add = [&](const ParamWriteEntry<ValuePair>& entry) {
        entries[count++] = entry;
        return RC_OK;
    };

    ParamInfo info;
    if (find_param(cursor, item.number, info)) {
        ParamElements elements;
        i32 failed = param_attr_decode(cursor, info.attribute, item.axis, elements);
        if (failed == INDEX_OUT_OF_RANGE)
            failed = find_named_element(cursor, info.attribute, item.axis, elements);
        if (failed) return element_fault(failed);
        if (i16 failed = make_entries(cursor, info, elements, item, add)) return failed;
    } else
        add({item.values[0].value, item.values[0].decimals, static_cast<u32>(item.number),
             selector_of(cursor.scope.path + 1, item.type, -1)});
    if (count == 0) return RC_ATTRIBUTE;
    return kernel_request_async_start(
        record,
        {.command = WRITE, .data = std::span(entries, count), .type = DATA_QUADS, .flags = FOR_PARAMS});
}

i16 cnc_end_async_wrparam_impl(HandleRecord& record, u16* result)
{
    touch(result);
    Reply reply;
    if (i16 failed = kernel_request_async_end(record, {.command = WRITE}, {}, reply)) return failed;
    *result = static_cast<u16>(reply.result);
    return RC_OK;
}

} // namespace kalep
