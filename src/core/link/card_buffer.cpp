#include "core/link/card_buffer.h"

#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

// In shared memory: another layout needs another name.
struct KnownBuffer {
    u32 simulator;
    CncAddress buffer;
};
constinit Permanent<platform::SharedMemory> known_buffers; // by node

} // namespace

bool create_card_buffers()
{
    constexpr u32 BYTES = MAX_NODES * sizeof(KnownBuffer);
    *known_buffers = platform::SharedMemory::create("ZavorKalepCardBuffers", BYTES);
    return known_buffers->size() >= BYTES;
}

void close_card_buffers()
{
    *known_buffers = {};
}

CncAddress& known_card_buffer()
{
    KnownBuffer& known = reinterpret_cast<KnownBuffer*>(known_buffers->data())[attached_node()];
    if (known.simulator != attached_simulator()) known = {attached_simulator(), 0};
    return known.buffer;
}

} // namespace kalep
