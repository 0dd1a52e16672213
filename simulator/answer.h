// What the stand-in answers to a request, and its PMC to a command.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>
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
    i16 result = RC_OK;  // of a refusal, instead of its status: see refused()
};

// A refusal by the result that callers shall get, whatever status means it for the command.
inline Answer refused(i16 result, u16 detail = 0)
{
    return {.detail = detail, .result = result};
}

// The status that result_of(status) turns into the result. Without any, says so and lets the call fail.
template <typename ResultOf>
u16 status_for(u16 command, i16 result, ResultOf result_of)
{
    for (u16 status = 1; status <= 100; ++status)
        if (result_of(status) == result) return status;
    std::fprintf(stderr, "command %04X has no status for the result %d\n", command, result);
    return 0xFFFF;
}

// An answer that carries items.
template <PlainData T>
Answer answer_of(const std::vector<T>& items, u16 type = data_type_of<T>())
{
    const auto bytes = std::as_bytes(std::span(items));
    return {.type = type,
            .length = static_cast<i16>(bytes.size() / data_item_size(type)),
            .data = {bytes.begin(), bytes.end()}};
}

// The text that came with a request, from this byte on. It ends at a zero, or with the data.
inline std::string_view text_sent(const KernelQueueEntry& entry, i32 from = 0)
{
    const auto* const text = reinterpret_cast<const char*>(entry.data) + from;
    return {text, strnlen(text, std::max(entry.data_length - from, 0))};
}

} // namespace kalep::simulator
