// Parameters in which a path keeps the settings of its machine, like the zones of a punch press.
//
//     PathParams params(record);
//     ValuePair value;
//     if (params.read(15092, value) != RC_OK) return RC_DATA;
#pragma once

#include "core/tables/params.h"

namespace kalep
{

// While this lives, the parameters are those of the current path and its axes have their standard numbers,
// whatever the handle's options say: the kernel names axes by these.
class PathParams
{
public:
    explicit PathParams(HandleRecord& record);
    ~PathParams();
    PathParams(const PathParams&) = delete;

    i16 read(i32 number, ValuePair& value, i32 axis = 0);
    i16 write(i32 number, const ValuePair& value, ParamType type, i32 axis = 0);

    // Real values that belong together, in one request.
    struct Value {
        i32 number, value;
    };
    i16 write(std::span<const Value> values, i32 decimals);

private:
    HandleRecord& record_;
    const i32 common_, numbering_;
};

} // namespace kalep
