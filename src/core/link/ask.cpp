#include "core/link/ask.h"

#include <algorithm>

#include "core/link/gateway.h"

namespace kalep
{

Reply ask(HandleRecord& record, const Question& question, Output answer)
{
    if (question.data.bytes.size() > QUEUE_DATA_BYTES) return {RC_LENGTH};
    KernelRequest request = request_of(question);
    u32 copied = 0;
    const i16 result = kernel_request_sync(record, request, question.data.bytes, answer, copied);
    if (result == RC_OK) std::ranges::fill(answer.bytes.subspan(copied), std::byte{});
    return reply_of(result, request, copied);
}

} // namespace kalep
