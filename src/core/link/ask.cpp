#include "core/link/ask.h"

#include <algorithm>
#include <array>

namespace kalep
{

KernelRequest request_of(const Question& question)
{
    return {
        .arg1 = question.arg1.bits,
        .arg2 = question.arg2.bits,
        .arg3 = question.arg3.bits,
        .kind = question.kind,
        .command = question.command,
        .data_type = question.type,
        .flags = question.flags,
    };
}

Reply ask(HandleRecord& record, const Question& question, std::span<const std::byte> sent,
          std::span<std::byte> answer)
{
    KernelRequest request = request_of(question);
    if (sent.size() > QUEUE_DATA_BYTES) return {RC_LENGTH};
    if (const u32 item = data_item_size(question.type))
        request.data_length = static_cast<i16>(sent.size() / item);

    // A refused request may carry data too: the caller sees none of them.
    std::array<std::byte, QUEUE_DATA_BYTES> received;
    RequestData data{sent, std::span(received).first(std::min<std::size_t>(answer.size(), received.size()))};
    const i16 result = kernel_request_sync(record, request, data);
    if (result == RC_OK) {
        const auto rest = std::copy_n(received.begin(), data.copied, answer.begin());
        std::fill(rest, answer.end(), std::byte{0});
    }
    // A request that nobody answered still has the length of what it sent.
    const bool answered = result == RC_OK || request.status != 0;
    return {result, answered ? request.data_length : i16{0}, request.detail, request.third, data.copied};
}

} // namespace kalep
