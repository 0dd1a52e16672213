#include "cnc/offsets/input_limits.h"

namespace kalep
{

namespace
{

// Of the 64-bit form, one for each limit.
struct Limit64 {
    f64 value;
    i32 decimals;
    u32 unused;
    u32 attributes;
    u32 unused2;
};

} // namespace

i16 ask_input_limits(HandleRecord& record, const Question& question, ValuePair* first, ValuePair* second,
                     u32* attributes)
{
    struct {
        ValuePair first;
        u32 first_attributes, unused;
        ValuePair second;
        u32 second_attributes;
    } limits;
    if (i16 failed = ask(record, question, limits)) return failed;
    *first = limits.first;
    *second = limits.second;
    *attributes = limits.first_attributes | limits.second_attributes;
    return RC_OK;
}

i16 ask_input_limits64(HandleRecord& record, const Question& question, DoublePosition* first,
                       DoublePosition* second, u32* attributes)
{
    Limit64 limits[2];
    if (i16 failed = ask(record, question, limits)) return failed;
    *first = {limits[0].value, limits[0].decimals};
    *second = {limits[1].value, limits[1].decimals};
    *attributes = limits[0].attributes | limits[1].attributes;
    return RC_OK;
}

} // namespace kalep
