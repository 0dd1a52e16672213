// Parameters in which a path keeps the settings of its machine, like the zones of a punch press.
//
//     PathParams params(record);
//     ValuePair value;
//     if (params.read(15092, value) != RC_OK) return RC_DATA;
#pragma once

#include "core/handle_record.h"
#include "core/tables/params.h"

namespace kalep
{

// While this lives, an option of the handle is off.
class WithoutOption
{
public:
    WithoutOption(HandleRecord& record, i32 option) : value_(record.options[option]), before_(value_)
    {
        value_ = 0;
    }
    ~WithoutOption() { value_ = before_; }
    WithoutOption(const WithoutOption&) = delete;

private:
    i32& value_;
    const i32 before_;
};

// While this lives, the parameters are those of the current path, whatever the handle wants.
struct OwnParams : WithoutOption {
    explicit OwnParams(HandleRecord& record) : WithoutOption(record, LIBOPT_PARAM_COMMON) {}
};

// The same with the standard numbers of its axes: the kernel names axes by these.
class PathParams
{
public:
    explicit PathParams(HandleRecord& record)
        : record_(record), own_(record), standard_axes_(record, LIBOPT_ALT_AXIS_MODE)
    {
    }

    i16 read(i32 number, ValuePair& value, i32 axis = 0);
    i16 write(i32 number, const ValuePair& value, ParamType type, i32 axis = 0);

    // Real values that belong together, in one request and in the decimal places in which they are read.
    struct Value {
        i32 number, value;
    };
    i16 write(std::span<const Value> values);

private:
    HandleRecord& record_;
    const OwnParams own_;
    const WithoutOption standard_axes_;
};

} // namespace kalep
