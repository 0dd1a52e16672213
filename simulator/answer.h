// What the stand-in answers to a request, and its PMC to a command.
#pragma once

#include <vector>

#include "core/link/queues.h"

namespace kalep::simulator
{

struct Answer {
    u16 status = 0;
    u16 detail = 0;
    u16 third = 0;
    u16 type = DATA_NONE;
    i16 length = 0; // items
    std::vector<std::byte> data = {};
    u32 delay = 0;       // milliseconds from the serve() that finds the request to the answer
    bool silent = false; // never answers, unless the request is cancelled
};

// An answer that carries items.
template <PlainData T>
Answer answer_of(const std::vector<T>& items, u16 type = data_type_of<T>())
{
    const auto bytes = std::as_bytes(std::span(items));
    return {.type = type,
            .length = static_cast<i16>(bytes.size() / data_item_size(type)),
            .data = {bytes.begin(), bytes.end()}};
}

} // namespace kalep::simulator
