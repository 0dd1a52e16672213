// Executes the blocks of a remote packet. Everything in them is big-endian.
#pragma once

#include <span>

#include "remote/call.h"

namespace kalep
{

struct RemoteResponseBlock {
    u16 length;
    u16 request_class, path, command; // as in the request
    i16 result;
    u16 detail_error, detail_error2;
    u16 data_length;
};
static_assert(sizeof(RemoteResponseBlock) == 16);

// Executes a block that holds a RemoteRequestBlock at least, and tells how long its answer is. `response` is
// the room that the packet still has for answers. Throws a PacketError.
u32 remote_request_dispatch(HandleRecord& record, std::span<const std::byte> block,
                            std::span<std::byte> response);

// The same for a block that is for the PMC, whatever its class says and whoever has locked the node.
u32 pmc_request_dispatch(HandleRecord& record, std::span<const std::byte> block,
                         std::span<std::byte> response);

} // namespace kalep
