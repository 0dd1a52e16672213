// Sets of parameters: the values that parameters have in a numbered set, beside the path's. There are two
// families of sets. The controller keeps their values, while its tables tell what the parameters are.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

struct ParamSetQuery {
    i32 type; // ParamType
    i32 set;
    u32 number;
    i32 axis;
};

struct ParamSetValue {
    f64 value;
    i32 decimals;
    i32 type; // ParamType
    u32 number;
    i32 axis;
};

struct ParamSetFamily {
    i32 highest; // number of a set; they count from 1
    // The values of one number, for the axis of the query or, with ALL_ELEMENTS, for the first axes.
    i16 (*read)(HandleRecord& record, ParamSetQuery query, std::span<ValuePair> values);
    i16 (*write)(HandleRecord& record, i16 set, ParamSetValue& value);
};
extern const ParamSetFamily MCS_SETS, S5S_SETS;

// Without a family: the path's own values.
struct ParamSet {
    const ParamSetFamily* family = nullptr;
    i32 number = 0;

    bool exists() const { return !family || (number >= 1 && number <= family->highest); }
};

// ---- Requests for MCS sets ---------------------------------------------------------------------------

// At most 32 values; they are written on success only.
i16 send_group_param_query(HandleRecord& record, const ParamSetQuery& query, std::span<ValuePair> values);

// The record also receives the answer.
i16 send_group_param_record(HandleRecord& record, i16 set, ParamSetValue& value);

} // namespace kalep
