// The functions of laser machines.
#pragma once

#include "core/node_work_area.h"

namespace kalep
{

// RC_OK where the controller has them, else RC_NOT_AVAILABLE.
inline i16 check_laser_option(const HandleRecord& record)
{
    const NodeWorkArea& node = *record.node_work_area;
    return node.config.flag_9958_b2 || node.system.mt_letters[1] == 'L' ? RC_OK : RC_NOT_AVAILABLE;
}

} // namespace kalep
