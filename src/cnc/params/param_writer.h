// Writes parameters and settings of the current path. The kernel's tables tell what a number is, the
// controller gets the values:
//
//     const ValuePair value{5, -1};
//     return write_params(record, {.number = 13634, .axis = 0, .values = {&value, 1}});
#pragma once

#include "cnc/params/param_sets.h"
#include "core/tables/params.h"

namespace kalep
{

inline constexpr i32 OWN_TYPE = -1;

template <typename Pair>
struct ParamWriting {
    i32 number;
    i32 axis; // an axis argument, as in core/tables/params.h

    // Of the first elements: those without a value stay as they are. Negative decimals stand for those that a
    // real value of the element has.
    std::span<const Pair> values;

    i32 type = OWN_TYPE; // as a ParamType
};
using ParamWriteRecord = ParamWriting<ValuePair>;
using ParamWriteRecord64 = ParamWriting<RealPair>;

// What exported functions choose from.
struct ParamSink {
    ParamClass numbers = ParamClass::parameters;
    bool guidance = false; // only guidance parameters
    bool of_path = false;  // also with LIBOPT_PARAM_COMMON
    ParamSet set = {};     // of a path
};
inline constexpr ParamSink PARAM_SINK, SETTING_SINK{ParamClass::settings}, GUIDANCE_SINK{.guidance = true};

i16 write_params(HandleRecord& record, const ParamWriteRecord& item, const ParamSink& sink = PARAM_SINK);

// How the controller gets a value.
template <typename Pair>
struct ParamWriteEntry;
template <>
struct ParamWriteEntry<ValuePair> {
    i32 value, decimals;
    u32 number;
    u32 selector; // of the element, and the type
};
template <>
struct ParamWriteEntry<RealPair> {
    f64 value;
    i32 decimals;
    u32 unused;
    u32 number;
    u32 selector;
};
static_assert(sizeof(ParamWriteEntry<ValuePair>) == 16 && sizeof(ParamWriteEntry<RealPair>) == 24);

// Writes one number after the other, 32 values in a request. What was sent before a failure stays written.
template <typename Pair>
class ParamWriter
{
public:
    ParamWriter(HandleRecord& record, const ParamSink& sink) : record_(record), sink_(sink) {}

    i16 find(i32 number, ParamInfo& info); // RC_NUMBER when it can't be written
    i16 write(const ParamWriting<Pair>& item);
    i16 finish(); // sends the last values; RC_LENGTH when nothing was written

private:
    i16 open(i32 first);
    i16 send();

    HandleRecord& record_;
    const ParamSink sink_;
    bool open_ = false;
    ParamCursor cursor_;
    u32 count_ = 0;
    ParamWriteEntry<Pair> entries_[32];
};

// Posts the request and does not wait. The controller judges numbers that the tables don't have.
i16 cnc_start_async_wrparam_impl(HandleRecord& record, const ParamWriteRecord& item);
// Collects what the controller says; RC_BUSY while it works.
i16 cnc_end_async_wrparam_impl(HandleRecord& record, u16* result);

} // namespace kalep
