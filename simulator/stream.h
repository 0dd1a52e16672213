// How the stand-in opens the stream of a request: empty, and ready for the library.
#pragma once

#include "core/link/queues.h"

namespace kalep::simulator
{

inline void open_stream(KernelQueueEntry& entry)
{
    entry.ring_read = entry.ring_write = 0;
    publish(entry.stream_state, i16{1});
}

} // namespace kalep::simulator
