#include "cnc/params/param_info.h"

#include <kalep/params.h>

#include "cnc/params/path_params.h"
#include "core/handle/frame.h"

namespace kalep
{

template <typename Record>
i16 read_numbers(HandleRecord& record, const ParamSource& source, Record* numbers)
{
    using Number = decltype(Record::count);
    NumberRange range;
    if (i16 failed = source.read_numbers(record, &range)) return failed;
    *numbers = {static_cast<Number>(range.lowest), static_cast<Number>(range.highest),
                static_cast<Number>(range.count)};
    return RC_OK;
}

// ---- What a number is --------------------------------------------------------------------------------

namespace
{

constexpr u16 PARAM_TYPES[] = {0, 1, 2, 3, 0x1003, 5, 6, 7};
constexpr u16 DIAG_TYPES[] = {0, 1, 2, 3, 0x1003, 8};

u16 param_word(const ParamInfo& info)
{
    u16 word = PARAM_TYPES[info.type];
    if (info.groups[2] == 1) word |= 0x10;
    if (info.groups[2] == 2) word |= 0x20;
    if (info.groups[4] & 1) word |= 0x08;
    if (info.groups[4] & 2) word |= 0x40;
    if (info.groups[4] & 4) word |= 0x80;
    return word;
}

u16 diagnosis_word(const ParamInfo& info)
{
    return DIAG_TYPES[info.type] | (info.groups[4] & 1) << 4;
}

u16 attribute_word(const HandleRecord& record, const ParamSource& source, const ParamInfo& info)
{
    u16 word = source.diagnoses ? diagnosis_word(info) : param_word(info);
    if (info.kind != PARAM_SINGLE) word |= 0x04 + ((info.kind - 1) << 8);
    return record.options[LIBOPT_AXIS_LIMIT_8] ? word & 0x1FF : word;
}

} // namespace

template <typename Record, typename Count>
i16 read_infos(HandleRecord& record, const ParamSource& source, i32 start, Count* count,
               decltype(Record::number)* previous, decltype(Record::number)* next, Record* records)
{
    using Number = decltype(Record::number);
    const i32 room = *count;
    if (room <= 0) return RC_LENGTH;
    *count = 0;
    Neighbours around;
    const auto put = [&](const ParamInfo& info) {
        Record& to = records[(*count)++];
        const Number number = static_cast<Number>(info.number);
        const auto& [group1, group2, group3, group4, group5] = info.groups;
        if constexpr (requires { to.attributes; })
            to = {number, attribute_word(record, source, info)};
        else
            to = {number, info.type, info.kind, group1, group2, group3, group4, group5};
    };
    if (i16 failed = source.read_attrs(record, start, room, around, put)) return failed;
    *previous = static_cast<Number>(around.previous);
    *next = static_cast<Number>(around.next);
    return RC_OK;
}

template i16 read_numbers(HandleRecord&, const ParamSource&, ParamNum32*);
template i16 read_infos(HandleRecord&, const ParamSource&, i32, u32*, u32*, u32*, ParamInfo32*);
template i16 read_infos(HandleRecord&, const ParamSource&, i32, u32*, u32*, u32*, ParamWord32*);

namespace
{

i16 read_words(HandleRecord& record, const ParamSource& source, i16 start, u16 count, ParamInfoRecord* list)
{
    if (count == 0) return RC_LENGTH;
    if (start < 0) return RC_NUMBER;
    list->count = count;
    list->previous = list->next = start;
    return read_infos(record, source, start, &list->count, &list->previous, &list->next, list->entries);
}

constexpr auto list_infos = read_infos<ParamInfo2Record, i16>;

} // namespace

} // namespace kalep

using namespace kalep;

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdparanum(u16 handle, ParamNumRecord* numbers)
{
    return framed<read_numbers<ParamNumRecord>>(handle, PARAM_ITEMS, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsetnum(u16 handle, ParamNumRecord* numbers)
{
    return framed<read_numbers<ParamNumRecord>>(handle, SETTING_ITEMS, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddiagnum(u16 handle, ParamNumRecord* numbers)
{
    return framed<read_numbers<ParamNumRecord>>(handle, DIAG_ITEMS, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdoptfuncinfo(u16 handle, i16 function)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        constexpr struct {
            u16 parameter;
            u8 mask;
        } FUNCTIONS[] = {{9928, 0x01}, {9932, 0x40}, {9922, 0x80}, {9930, 0x01}, {9933, 0x08},
                         {9945, 0x02}, {9945, 0x10}, {9927, 0x02}, {9943, 0x10}};
        if (function < 0 || function >= std::ssize(FUNCTIONS)) return RC_ATTRIBUTE;
        const OwnParams own(record);
        const auto [parameter, mask] = FUNCTIONS[function];
        const auto look = [&](const ParamReadRecord& read) -> i16 {
            return read.values[0].value & mask ? RC_OK : RC_NO_OPTION;
        };
        const i16 result = read_params(record, {parameter, parameter, ALL_ELEMENTS}, look);
        return result == RC_NUMBER ? i16{RC_NO_OPTION} : result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdparainfo(u16 handle, i16 start, u16 count, ParamInfoRecord* list)
{
    return framed<read_words>(handle, PARAM_ITEMS, start, count, list);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsetinfo(u16 handle, i16 start, u16 count, ParamInfoRecord* list)
{
    return framed<read_words>(handle, SETTING_ITEMS, start, count, list);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddiaginfo(u16 handle, i16 start, u16 count, ParamInfoRecord* list)
{
    return framed<read_words>(handle, DIAG_ITEMS, start, count, list);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdparainfo2(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                            ParamInfo2Record* records)
{
    return framed<list_infos>(handle, PARAM_ITEMS, start, count, previous, next, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdparainfo3(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                            ParamInfo2Record* records)
{
    return with_common_params(handle, 1,
                              [=] { return cnc_rdparainfo2(handle, start, count, previous, next, records); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsetinfo2(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                           ParamInfo2Record* records)
{
    return framed<list_infos>(handle, SETTING_ITEMS, start, count, previous, next, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddiaginfo2(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                            ParamInfo2Record* records)
{
    return framed<list_infos>(handle, DIAG_ITEMS, start, count, previous, next, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdglvnparainfo(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                               ParamInfo2Record* records)
{
    return framed<list_infos>(handle, GLVN_PARAM_ITEMS, start, count, previous, next, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdglvndiaginfo(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                               ParamInfo2Record* records)
{
    return framed<list_infos>(handle, GLVN_DIAG_ITEMS, start, count, previous, next, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcs_rdparainfo2(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                                ParamInfo2Record* records)
{
    return framed<list_infos, Gate::capability>(handle, MCS_ITEMS, start, count, previous, next, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_s5s_rdparainfo2(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                                ParamInfo2Record* records)
{
    return framed<Gate::capability>(
        handle, {count, previous, next, records}, [=](HandleRecord& record) -> i16 {
            if (*count >= 0) return list_infos(record, S5S_ITEMS, start, count, previous, next, records);
            *count = 0;
            return RC_NUMBER; // other lists say RC_LENGTH
        });
}
