// The commands of remote clients, in a table for each family.
#pragma once

#include <span>

#include "core/types.h"

namespace kalep
{

class Call;

struct Command {
    u16 number;             // 1 to 961
    i16 (*run)(Call& call); // its result goes into the answer
};

std::span<const Command> alarm_commands();
std::span<const Command> modal_commands();
std::span<const Command> status_commands();

} // namespace kalep
