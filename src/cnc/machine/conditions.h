// What the axes of the path are allowed to do.
#pragma once

#include <span>

#include "core/handle_record.h"

namespace kalep
{

// The condition of one axis, from 1 on, or of all with -1. `count` becomes 1 or the node's maximum of axes;
// those that the path does not have get 0.
i16 cnc_allowcnd_impl(HandleRecord& record, i16 axis, std::span<u16> words, u32& count);

} // namespace kalep
