// The values of parameters, settings and diagnoses, in the records of callers.
#include "cnc/params/param_values.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include <kalep/params.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/numbers.h"

using namespace kalep;

namespace
{

// ---- Values ------------------------------------------------------------------------------------------

// The records of callers who want integers, and of those who want all digits of real values.
template <typename Pair>
struct Callers {
    using One = ParamDataRecord;
    using OfRange = ParamRangeRecord;
    static constexpr auto read = &ParamSource::read;
};
template <>
struct Callers<RealPair> {
    using One = ParamData64Record;
    using OfRange = ParamRange64Record;
    static constexpr auto read = &ParamSource::read64;
};

// How callers get a value: the code of its type, and its bytes.
struct ValueForm {
    u8 code, bytes;
};
constexpr ValueForm PARAM_FORMS[] = {
    {PARAM_TYPE_BITS, 1},                 // PARAM_BIT
    {PARAM_TYPE_BYTE, 1},                 // PARAM_BYTE
    {PARAM_TYPE_WORD, 2},                 // PARAM_WORD
    {PARAM_TYPE_TWO_WORD, 4},             // PARAM_TWO_WORD
    {PARAM_TYPE_REAL, sizeof(ValuePair)}, // PARAM_REAL
    {5, 0},                               // no values
    {6, 0},                               //
    {7, 0},                               //
};
constexpr ValueForm DIAG_FORMS[] = {
    {DIAG_TYPE_BITS, 1},                 // PARAM_BIT
    {DIAG_TYPE_BYTE, 1},                 // PARAM_BYTE
    {DIAG_TYPE_WORD, 2},                 // PARAM_WORD
    {DIAG_TYPE_TWO_WORD, 4},             // PARAM_TWO_WORD
    {DIAG_TYPE_REAL, sizeof(ValuePair)}, // PARAM_REAL
    {DIAG_TYPE_BITS2, 1},                // another sort of bits
};

template <typename Pair>
ValueForm value_form(const ParamSource& source, ParamType type)
{
    ValueForm form = source.diagnoses ? DIAG_FORMS[type] : PARAM_FORMS[type];
    if (type == PARAM_REAL) form.bytes = sizeof(Pair);
    return form;
}

// Callers that know 8 axes don't know real values either: they get their digits.
template <typename Pair>
ValueForm known_form(const HandleRecord& record, const ParamSource& source, ParamType type)
{
    const bool only_digits = type == PARAM_REAL && record.options[LIBOPT_AXIS_LIMIT_8];
    return value_form<Pair>(source, only_digits ? PARAM_TWO_WORD : type);
}

void put_value(const ValuePair& value, ParamType, u32 bytes, std::byte* to)
{
    std::memcpy(to, &value, bytes);
}

void put_value(const RealPair& value, ParamType type, u32 bytes, std::byte* to)
{
    static_assert(sizeof value == sizeof(ParamReal64Value));
    if (bytes == sizeof value) {
        std::memcpy(to, &value, bytes);
        return;
    }
    const bool has_no_sign = type != PARAM_REAL && value.value >= 0x1p31 && value.value < 0x1p32;
    const i32 digits = has_no_sign ? static_cast<u32>(value.value) : f64_to_i32(value.value);
    std::memcpy(to, &digits, bytes);
}

// Zeros for elements that the item doesn't have.
template <typename Pair>
void put_values(const ParamReading<Pair>& item, u32 count, u32 bytes, std::byte* to)
{
    for (u32 i = 0; i < count; ++i)
        put_value(i < item.count ? item.values[i] : Pair{}, item.type, bytes, to + bytes * i);
}

template <typename Head>
void put_head(Head& head, i32 number, u8 code, i32 axis)
{
    head.number = static_cast<i16>(number);
    if constexpr (std::is_same_v<Head, ParamRangeRecord>)
        head.type_and_axis = static_cast<u16>(code << 8 | (axis & 0xFF));
    else
        head.axis = static_cast<i16>(axis);
    if constexpr (requires { head.type; }) head.type = code;
}

// ---- One number --------------------------------------------------------------------------------------

// Callers know these by their numbers; the controller's own word counts only where both sorts are mixed.
template <typename Pair>
bool is_for_spindles(const ParamSource& source, const ParamReading<Pair>& item)
{
    if (source.diagnoses || item.number < 3620 || item.number > 4999) return false;
    return (item.number >= 4000 && item.number < 4800) || item.kind == PARAM_PER_SPINDLE;
}

// As many as callers expect, and where there is room also those that they write back besides.
template <typename Pair>
u32 count_elements(HandleRecord& record, const ParamSource& source, const ParamReading<Pair>& item, u32 room)
{
    if (item.axis != ALL_ELEMENTS) return 1;
    const u32 written = count_shown_elements(record, item.kind == PARAM_PER_SPINDLE);
    return std::max(count_shown_elements(record, is_for_spindles(source, item)),
                    std::min({written, item.count, room}));
}

template <typename Pair>
i16 read_one(HandleRecord& record, const ParamSource& source, i16 number, i16 axis, i16 length,
             typename Callers<Pair>::One* data)
{
    const auto put = [&](const ParamReading<Pair>& item) -> i16 {
        const bool tells_type = std::is_same_v<Pair, RealPair>; // so that every caller knows it
        const ValueForm form =
            tells_type ? value_form<Pair>(source, item.type) : known_form<Pair>(record, source, item.type);
        const i32 room = length - static_cast<i32>(offsetof(typename Callers<Pair>::One, values));
        if (room < 0) return RC_LENGTH;
        const u32 count = count_elements(record, source, item, form.bytes ? room / form.bytes : 0);
        if (std::cmp_less(room, form.bytes * count)) return RC_LENGTH;
        put_head(*data, number, form.code, item.axis);
        put_values(item, count, form.bytes, reinterpret_cast<std::byte*>(&data->values));
        return RC_OK;
    };
    const ItemRange one{.first = number, .last = number, .axis = axis, .set = source.set};
    return (source.*Callers<Pair>::read)(record, one, put);
}

i16 read_of_set(u16 handle, const ParamSet& set, i16 number, i16 axis, i16 length, ParamDataRecord* data)
{
    const ParamSource source{.read = read_set_param, .set = set};
    return framed<read_one<ValuePair>>(handle, source, number, static_cast<i8>(axis), length, data);
}

} // namespace

u32 kalep::count_shown_elements(HandleRecord& record, bool spindles)
{
    const bool of_spindles = spindles && !shows_maximum_axes(record);
    return std::clamp(of_spindles ? shown_spindle_count(record) : shown_axis_count(record), 0, MAX_AXES);
}

namespace
{

// ---- A range -----------------------------------------------------------------------------------------

template <typename Pair>
i16 read_some(HandleRecord& record, const ParamSource& source, i16* start, i16 axis, i16* end, i16* length,
              void* buffer)
{
    std::byte* const bytes = static_cast<std::byte*>(buffer);
    i32 used = 0, first = 0, last = 0;
    const auto put = [&](const ParamReading<Pair>& item) -> i16 {
        const ValueForm form = known_form<Pair>(record, source, item.type);
        const u32 count = item.axis == ALL_ELEMENTS ? shown_axis_limit(record) : 1;
        typename Callers<Pair>::OfRange head{};
        const i32 size = sizeof head + (form.bytes * count + 3) / 4 * 4;
        if (used + size > *length) return RC_LENGTH;
        std::fill_n(bytes + used, size, std::byte{});
        put_head(head, item.number, form.code, item.axis);
        std::memcpy(bytes + used, &head, sizeof head);
        put_values(item, count, form.bytes, bytes + used + sizeof head);
        if (used == 0) first = item.number;
        last = item.number;
        used += size;
        return RC_OK;
    };
    if (i16 failed = (source.*Callers<Pair>::read)(record, {*start, *end, axis}, put)) return failed;
    *length = static_cast<i16>(used);
    *start = static_cast<i16>(first);
    *end = static_cast<i16>(last);
    return RC_OK;
}

// ---- A list ------------------------------------------------------------------------------------------

i16 read_listed(HandleRecord& record, const ParamSource& source, i32 number, ParamExtRecord& to)
{
    ParamInfo info;
    Neighbours around;
    const auto keep = [&](const ParamInfo& found) { info = found; };
    if (i16 failed = source.read_attrs(record, number, 1, around, keep)) return failed;
    const auto& [group1, group2, group3, group4, group5] = info.groups;
    const ItemRange range{.first = number, .last = number, .axis = ALL_ELEMENTS, .patient = true};
    return source.read(record, range, [&](const ParamReadRecord& item) {
        const bool setting = group3 == 1, other_setting = group3 == 2;
        to.type = known_form<ValuePair>(record, source, item.type).code;
        to.kind = info.kind == PARAM_SINGLE ? 0 : 2 * info.kind - 1;
        to.attributes = (group5 & 1) | setting << 1 | other_setting << 2;
        if (!source.diagnoses) to.attributes |= (group5 & 6) << 2;
        to.attribute_code = source.diagnoses ? group2 : group2 << 2 | group1;
        if (record.options[LIBOPT_AXIS_LIMIT_8]) {
            if (item.type != PARAM_REAL) to.type = 0;
            to.kind &= 3;
            to.attribute_code = 0;
        }
        put_values(item, std::size(to.values), sizeof to.values[0], reinterpret_cast<std::byte*>(to.values));
        return RC_OK;
    });
}

i16 read_list(HandleRecord& record, const ParamSource& source, const u32* numbers, i16 count,
              ParamExtRecord* records)
{
    if (!source.diagnoses && record.node_work_area->config.param_lock) return RC_PROTECTED;
    for (i32 i = 0; i < count; ++i) {
        const i16 result = read_listed(record, source, numbers[i], records[i]);
        if (result != RC_OK && !is_refusal(result)) return result;
        records[i].number = numbers[i];
        if (result != RC_OK) records[i].type = -1;
    }
    return RC_OK;
}

} // namespace

u8 kalep::type_code(const ParamSource& source, ParamType type)
{
    return value_form<ValuePair>(source, type).code;
}

i16 kalep::read_range(HandleRecord& record, const ParamSource& source, i16* start, i16 axis, i16* end,
                      i16* length, void* buffer)
{
    return read_some<ValuePair>(record, source, start, axis, end, length, buffer);
}

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdparam(u16 handle, i16 number, i16 axis, i16 length, ParamDataRecord* record)
{
    return framed<read_one<ValuePair>>(handle, PARAM_ITEMS, number, axis, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdparam3(u16 handle, i16 number, i16 axis, i16 length, i16 common,
                                         ParamDataRecord* record)
{
    return with_common_params(handle, common,
                              [=] { return cnc_rdparam(handle, number, axis, length, record); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdset(u16 handle, i16 number, i16 axis, i16 length, ParamDataRecord* record)
{
    return framed<read_one<ValuePair>>(handle, SETTING_ITEMS, number, axis, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_diagnoss(u16 handle, i16 number, i16 axis, i16 length,
                                         ParamDataRecord* record)
{
    return framed<read_one<ValuePair>>(handle, DIAG_ITEMS, number, axis, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdparam64(u16 handle, i16 number, i16 axis, i16 length, i16 common,
                                          ParamData64Record* record)
{
    return with_common_params(handle, common, [=] {
        return framed<read_one<RealPair>, Gate::capability>(handle, PARAM_ITEMS, number, axis, length,
                                                            record);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_diagnoss64(u16 handle, i16 number, i16 axis, i16 length,
                                           ParamData64Record* record)
{
    return framed<read_one<RealPair>, Gate::capability>(handle, DIAG_ITEMS, number, axis, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdglvnparam(u16 handle, u16 number, i16 axis, i16 length, i16 common,
                                            ParamDataRecord* record)
{
    return with_common_params(handle, common, [=] {
        return framed<read_one<ValuePair>>(handle, GLVN_PARAM_ITEMS, number, axis, length, record);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_glvndiagnoss(u16 handle, i16 number, i16 axis, i16 length,
                                             ParamDataRecord* record)
{
    return framed<read_one<ValuePair>>(handle, GLVN_DIAG_ITEMS, number, axis, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcs_rdparam(u16 handle, u8 set, i16 number, i16 axis, i16 length,
                                            ParamDataRecord* record)
{
    return read_of_set(handle, {&MCS_SETS, set}, number, axis, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_s5s_rdparam(u16 handle, u8 set, i16 number, i16 axis, i16 length,
                                            ParamDataRecord* record)
{
    return read_of_set(handle, {&S5S_SETS, set}, number, axis, length, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdparar(u16 handle, i16* start, i16 axis, i16* end, i16* length, void* buffer)
{
    return framed<read_range>(handle, PARAM_ITEMS, start, axis, end, length, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdparar3(u16 handle, i16* start, i16 axis, i16* end, i16* length, i16 common,
                                         void* buffer)
{
    return with_common_params(handle, common,
                              [=] { return cnc_rdparar(handle, start, axis, end, length, buffer); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsetr(u16 handle, i16* start, i16 axis, i16* end, i16* length, void* buffer)
{
    return framed<read_range>(handle, SETTING_ITEMS, start, axis, end, length, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_diagnosr(u16 handle, i16* start, i16 axis, i16* end, i16* length,
                                         void* buffer)
{
    return framed<read_range>(handle, DIAG_ITEMS, start, axis, end, length, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_diagnosr64(u16 handle, i16* start, i16 axis, i16* end, i16* length,
                                           void* buffer)
{
    return framed<read_some<RealPair>, Gate::capability>(handle, DIAG_ITEMS, start, axis, end, length,
                                                         buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdparam_ext(u16 handle, const u32* numbers, i16 count,
                                            ParamExtRecord* records)
{
    return framed<read_list>(handle, PARAM_ITEMS, numbers, count, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddiag_ext(u16 handle, const u32* numbers, i16 count, ParamExtRecord* records)
{
    return framed<read_list>(handle, DIAG_ITEMS, numbers, count, records);
}
