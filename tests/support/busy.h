// A controller that is busy for a moment:
//
//     machine.controller.disturb(busy_at(2));
//     EXPECT_EQ(cnc_rdltrendamsr(h, 0, &count, records), RC_OK); // its second request is sent twice
#pragma once

#include "simulator/controller.h"

namespace kalep::test
{

inline constexpr u16 BUSY = 55; // a status that means so for every command

// For the request with this number, from 1 on.
inline simulator::Handler busy_at(u32 number)
{
    return [=, asked = 0u](const KernelQueueEntry&) mutable -> std::optional<simulator::Answer> {
        if (++asked != number) return std::nullopt;
        return simulator::Answer{.status = BUSY};
    };
}

} // namespace kalep::test
