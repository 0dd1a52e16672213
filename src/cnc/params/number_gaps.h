// One series of controllers leaves numbers of parameters and diagnoses out: they exist, but serve another
// function.
#pragma once

#include <span>

#include "core/handle_record.h"

namespace kalep
{

struct NumberGap {
    i32 first, last;

    bool holds(i32 number) const { return number >= first && number <= last; }
};

// In ascending order; none on other controllers.
std::span<const NumberGap> param_gaps(HandleRecord& record);
std::span<const NumberGap> diag_gaps(HandleRecord& record);

bool in_gap(std::span<const NumberGap> gaps, i32 number);

} // namespace kalep
