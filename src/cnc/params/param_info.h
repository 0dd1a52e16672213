// Which parameters, settings and diagnoses there are, in the records of callers (kalep/params.h) and in the
// wider ones of remote clients.
#pragma once

#include "cnc/params/param_source.h"

namespace kalep
{

struct ParamNum32 {
    u32 lowest, highest, count;
};

// What a number is, as ParamInfo2Record and in the one word of ParamInfoRecord.
struct ParamInfo32 {
    u32 number;
    u16 type, kind, group1, group2, group3, group4, group5, unused;
};
struct ParamWord32 {
    u32 number, attributes;
};

template <typename Record>
i16 read_numbers(HandleRecord& record, const ParamSource& source, Record* numbers);

// `count` is the room, then the records written.
template <typename Record, typename Count>
i16 read_infos(HandleRecord& record, const ParamSource& source, i32 start, Count* count,
               decltype(Record::number)* previous, decltype(Record::number)* next, Record* records);

} // namespace kalep
