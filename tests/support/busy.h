// A controller that is busy for a moment:
//
//     machine.controller.disturb(busy_at(2));
//     EXPECT_EQ(cnc_rdltrendamsr(h, 0, &count, records), RC_OK); // its second request is sent twice
//
// A queue that is taken by a stream, until this one is destroyed:
//
//     const TakenQueue writes(machine.record(), 2, 1); // lane 2, kind 1
//     EXPECT_EQ(cnc_delete(h, 5), RC_BUSY);
#pragma once

#include "core/link/channels.h"
#include "core/node_work_area.h"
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

class TakenQueue
{
public:
    TakenQueue(HandleRecord& record, int lane, int kind)
        : channel_(record, lane, kind, false), session_(record.node_work_area->sessions[lane][kind])
    {
        session_.owner = &record;
    }
    ~TakenQueue() { session_ = {}; }

private:
    const Channel channel_;
    Session& session_;
};

} // namespace kalep::test
