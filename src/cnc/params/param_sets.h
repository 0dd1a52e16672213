// Values that parameters have in a set of their own, beside the path's. The controller keeps them: each
// function sends one request.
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
// At most 32 values; they are written on success only.
i16 send_group_param_query(HandleRecord& record, const ParamSetQuery& query, std::span<ValuePair> values);

struct ParamSetValue {
    f64 value;
    i32 decimals;
    i32 type; // ParamType
    u32 number;
    i32 axis;
};
// The record also receives the answer.
i16 send_group_param_record(HandleRecord& record, i16 set, ParamSetValue& value);

} // namespace kalep
