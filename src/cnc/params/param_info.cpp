// Which parameters, settings and diagnoses there are, in the records of callers.
#include <algorithm>

#include <kalep/params.h>

#include "cnc/params/param_source.h"
#include "core/handle/frame.h"

using namespace kalep;

namespace
{

i16 read_numbers(HandleRecord& record, const ParamSource& source, ParamNumRecord* numbers)
{
    NumberRange range;
    if (i16 failed = source.read_numbers(record, &range)) return failed;
    numbers->lowest = static_cast<u16>(range.lowest);
    numbers->highest = static_cast<u16>(range.highest);
    numbers->count = static_cast<u16>(range.count);
    return RC_OK;
}

i16 read_infos(HandleRecord& record, const ParamSource& source, i16 start, i16* count, u16* previous,
               u16* next, ParamInfo2Record* records)
{
    const i16 room = *count;
    if (room <= 0) return RC_LENGTH;
    *count = 0;
    Neighbours around;
    const auto put = [&](const ParamInfo& info) {
        const auto& [group1, group2, group3, group4, group5] = info.groups;
        const u16 number = static_cast<u16>(info.number);
        records[(*count)++] = {number, info.type, info.kind, group1, group2, group3, group4, group5};
    };
    if (i16 failed = source.read_attrs(record, start, room, around, put)) return failed;
    *previous = static_cast<u16>(around.previous);
    *next = static_cast<u16>(around.next);
    return RC_OK;
}

// ---- All in one word ---------------------------------------------------------------------------------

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

i16 read_words(HandleRecord& record, const ParamSource& source, i16 start, u16 count, ParamInfoRecord* list)
{
    if (count == 0) return RC_LENGTH;
    if (start < 0) return RC_NUMBER;
    list->count = 0;
    list->previous = list->next = start;
    Neighbours around;
    const auto put = [&](const ParamInfo& info) {
        u16 word = source.diagnoses ? diagnosis_word(info) : param_word(info);
        if (info.kind != PARAM_SINGLE) word |= 0x04 + ((info.kind - 1) << 8);
        if (record.options[LIBOPT_AXIS_LIMIT_8]) word &= 0x1FF;
        list->entries[list->count++] = {static_cast<u16>(info.number), word};
    };
    if (i16 failed = source.read_attrs(record, start, count, around, put)) return failed;
    list->previous = static_cast<u16>(around.previous);
    list->next = static_cast<u16>(around.next);
    return RC_OK;
}

} // namespace

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdparanum(u16 handle, ParamNumRecord* numbers)
{
    return framed<read_numbers>(handle, PARAM_ITEMS, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsetnum(u16 handle, ParamNumRecord* numbers)
{
    return framed<read_numbers>(handle, SETTING_ITEMS, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddiagnum(u16 handle, ParamNumRecord* numbers)
{
    return framed<read_numbers>(handle, DIAG_ITEMS, numbers);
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
    return framed<read_infos>(handle, PARAM_ITEMS, start, count, previous, next, records);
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
    return framed<read_infos>(handle, SETTING_ITEMS, start, count, previous, next, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddiaginfo2(u16 handle, i16 start, i16* count, u16* previous, u16* next,
                                            ParamInfo2Record* records)
{
    return framed<read_infos>(handle, DIAG_ITEMS, start, count, previous, next, records);
}
