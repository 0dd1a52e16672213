// One series of controllers leaves numbers of parameters and diagnoses out: they exist, but belong to the
// guidance, which has numbers of its own for them.
#pragma once

#include "core/tables/params.h"

namespace kalep
{

// In ascending order; none on other controllers.
std::span<const NumberGap> param_gaps(HandleRecord& record);
std::span<const NumberGap> diag_gaps(HandleRecord& record);

// All parameters that are none of the guidance.
inline constexpr NumberGap GLVN_GAPS[] = {{0, 981}, {983, 3699}, {5000, HIGHEST_PARAM}};

// The guidance knows its parameters as 0 and 100 to 1399. Other numbers lead into its gaps.
i32 param_of_glvn(i32 number);
u32 glvn_of_param(u32 param);

} // namespace kalep
