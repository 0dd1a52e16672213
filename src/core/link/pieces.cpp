#include "core/link/pieces.h"

#include <array>

namespace kalep
{

Piece ask_list(HandleRecord& record, const Question& question, std::span<const std::byte> sent,
               std::span<std::byte> records, u32 record_bytes)
{
    std::array<std::byte, QUEUE_DATA_BYTES> answer;
    const auto room = std::span(answer).first(std::min(records.size(), answer.size()));
    const Reply reply = ask(record, question, sent, room);
    if (reply != RC_OK) return {reply, 0};
    const u32 count = reply.bytes / record_bytes;
    std::copy_n(answer.begin(), count * record_bytes, records.begin());
    return {RC_OK, count};
}

} // namespace kalep
