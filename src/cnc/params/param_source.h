// Parameters, settings and diagnoses of the current path. All three are read in the same way:
//
//     read_params(record, {.first = 1000, .last = 1010, .axis = ALL_ELEMENTS}, [&](const auto& item) {
//         sum += item.values[0].value;
//         return RC_OK;
//     });
#pragma once

#include "cnc/params/param_sets.h"
#include "core/function_ref.h"
#include "core/tables/params.h"

namespace kalep
{

// What a cursor sees for the handle.
ParamScope param_scope(const HandleRecord& record, ParamClass numbers);

// ---- Values ------------------------------------------------------------------------------------------

struct ItemRange {
    i32 first, last;
    i32 axis = 0;          // an axis argument, as in core/tables/params.h
    u32 room = 0xFFFFFFFF; // for items; RC_LENGTH when there are more
    ParamSet set = {};     // for read_set_param
    bool patient = false;  // asks a busy controller again; diagnoses for which it stays busy count as refused
    bool drops_places = true; // as in ParamScope; not for readers that take the digits alone
};

// Gets the items one by one. What it answers but RC_OK ends the reading and is its result.
template <typename Pair>
using TakeItemOf = FunctionRef<i16(const ParamReading<Pair>& item)>;
using TakeItem = TakeItemOf<ValuePair>;
using TakeItem64 = TakeItemOf<RealPair>;

// Every item of the range that exists; RC_NUMBER when there is none.
i16 read_params(HandleRecord& record, const ItemRange& range, TakeItem take);
i16 read_settings(HandleRecord& record, const ItemRange& range, TakeItem take);
i16 read_diagnoses(HandleRecord& record, const ItemRange& range, TakeItem take);

// With all digits of real values, on controllers that have them; RC_NO_OPTION on the others.
i16 read_params64(HandleRecord& record, const ItemRange& range, TakeItem64 take);
i16 read_diagnoses64(HandleRecord& record, const ItemRange& range, TakeItem64 take);

// Parameters and diagnoses of the guidance, by its own numbers. The items have those of the parameters.
i16 read_glvn_params(HandleRecord& record, const ItemRange& range, TakeItem take);
i16 read_glvn_diagnoses(HandleRecord& record, const ItemRange& range, TakeItem take);

// The first number of the range, as it is in the range's set.
i16 read_set_param(HandleRecord& record, const ItemRange& range, TakeItem take);

// ---- Which numbers there are -------------------------------------------------------------------------

// The numbers around a list. The lowest one follows the highest.
struct Neighbours {
    u32 previous, next;
};

using TakeInfo = FunctionRef<void(const ParamInfo& info)>;

// The first `room` items from a number on; RC_NUMBER when there is none.
i16 read_param_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take);
i16 read_setting_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take);
i16 read_diag_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take);
i16 read_glvn_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take);
i16 read_glvn_diag_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take);

// Parameters that sets have. Only so many as an MCS request tells: ask again from around.next on.
i16 read_mcs_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take);
i16 read_s5s_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take);

i16 read_param_numbers(HandleRecord& record, NumberRange* numbers);
i16 read_setting_numbers(HandleRecord& record, NumberRange* numbers);
i16 read_diag_numbers(HandleRecord& record, NumberRange* numbers);

// ---- What exported functions and remote commands choose from -----------------------------------------

struct ParamSource {
    i16 (*read)(HandleRecord& record, const ItemRange& range, TakeItem take);
    i16 (*read_attrs)(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take);
    i16 (*read_numbers)(HandleRecord& record, NumberRange* numbers) = nullptr;
    i16 (*read64)(HandleRecord& record, const ItemRange& range, TakeItem64 take) = nullptr;
    bool diagnoses = false; // their types and attributes have codes of their own
    ParamSet set = {};
};
inline constexpr ParamSource PARAM_ITEMS{read_params, read_param_attrs, read_param_numbers, read_params64};
inline constexpr ParamSource SETTING_ITEMS{read_settings, read_setting_attrs, read_setting_numbers};
inline constexpr ParamSource DIAG_ITEMS{read_diagnoses, read_diag_attrs, read_diag_numbers, read_diagnoses64,
                                        true};
inline constexpr ParamSource GLVN_PARAM_ITEMS{read_glvn_params, read_glvn_attrs};
inline constexpr ParamSource GLVN_DIAG_ITEMS{
    .read = read_glvn_diagnoses, .read_attrs = read_glvn_diag_attrs, .diagnoses = true};
inline constexpr ParamSource MCS_ITEMS{.read_attrs = read_mcs_attrs}, S5S_ITEMS{.read_attrs = read_s5s_attrs};

// LIBOPT_PARAM_COMMON for one exported call.
i16 with_common_params(u16 handle, i16 common, FunctionRef<i16()> call);

} // namespace kalep
