// What the library sets up when a process loads it.
#pragma once

#include "core/types.h"

namespace kalep
{

i16 initialisation_error(); // RC_OK, or what every allocation answers because loading went wrong

// A word of the map "ZavorCasExecControlInformation", which other programs read.
enum class CasWord { exec_bit = 2, control_size = 3 };
void store_cas_word(CasWord word, u32 value);

} // namespace kalep
