// A controller whose wave comes in pieces, one whenever it is served, and then ends.
#pragma once

#include <deque>

#include "core/link/queues.h"
#include "support/machine.h"

namespace kalep::test
{

struct WavingMachine : Machine {
    std::deque<std::vector<u8>> pieces;

    WavingMachine()
    {
        for (const u16 command : {0x3084, 0x308E})
            controller.on(command, [this](KernelQueueEntry& entry) { return send(entry); });
    }

private:
    std::optional<simulator::Answer> send(KernelQueueEntry& entry)
    {
        if (stream_state(entry) == StreamState::not_yet) {
            entry.ring_read = entry.ring_write = 0;
            publish(entry.stream_state, i16{1});
            return {};
        }
        if (pieces.empty()) {
            stream_mark_end(entry);
            return simulator::Answer{};
        }
        stream_ring_write(entry, std::as_bytes(std::span(pieces.front())));
        pieces.pop_front();
        return {};
    }
};

} // namespace kalep::test
