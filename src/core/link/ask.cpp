#include "core/link/ask.h"

#include <algorithm>
#include <array>

namespace kalep
{

Reply ask(HandleRecord& record, const Question& question, std::span<const std::byte> sent,
          std::span<std::byte> answer)
{
    KernelRequest request{};
    request.command = question.command;
    request.kind = question.kind;
    request.arg1 = question.arg1.bits;
    request.arg2 = question.arg2.bits;
    request.arg3 = question.arg3.bits;
    request.data_type = question.type;
    request.flags = question.flags;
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
    return {result, request.data_length, request.detail, request.third};
}

} // namespace kalep
