// Values of diagnoses that the controller tells only when it is asked.
#pragma once

#include <span>

#include "core/link/ask.h"
#include "core/tables/params.h"

namespace kalep
{

template <typename Pair>
struct WantedValue {
    Pair* value; // written when the controller answers
    u32 number;
    u32 element; // axis, spindle, path or group, from 0 on
};
using WantedDiagnosis = WantedValue<ValuePair>;
using WantedDiagnosis64 = WantedValue<RealPair>; // only where the node has function64_gate
inline constexpr u32 MAX_WANTED_DIAGNOSES = 32;

Reply read_diag_values_by_request(HandleRecord& record, std::span<const WantedDiagnosis> wanted);
Reply read_diag_values_by_request(HandleRecord& record, std::span<const WantedDiagnosis64> wanted);

// The value of a diagnosis that the current path has only one of: 0 and RC_OK when there is none, also 0 when
// the question fails.
Reply read_diagnosis(HandleRecord& record, u32 number, i32& value);

} // namespace kalep
