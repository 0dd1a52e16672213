#include "core/link/ask.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/link/gateway.h"
#include "platform/platform.h"

namespace kalep
{

Reply ask(HandleRecord& record, const Question& question, Output answer)
{
    if (question.data.bytes.size() > QUEUE_DATA_BYTES) return {RC_LENGTH};
    touch(question.data.bytes);
    touch(answer.bytes);
    KernelRequest request = request_of(question);
    u32 copied = 0;
    const i16 result = kernel_request_sync(record, request, question.data.bytes, answer, copied);
    if (result == RC_OK) std::ranges::fill(answer.bytes.subspan(copied), std::byte{});
    return reply_of(result, request, copied);
}

Reply ask_patiently(HandleRecord& record, const Question& question, Output answer)
{
    return until_answered(record, [&] { return ask(record, question, answer); });
}

Reply until_answered(HandleRecord& record, FunctionRef<Reply()> ask_once)
{
    const u32 begun = platform::ticks();
    const auto is_busy = [](const Reply& reply) { return reply == RC_BUSY && !reply.is_unanswered(); };
    const u16 left = record.busy_patience;
    for (;;) {
        const Reply reply = ask_once();
        if (!is_busy(reply)) return reply;
        record.busy_patience = left - std::min<u32>(left, platform::ticks() - begun);
        if (record.busy_patience == 0) return reply;
        if (i16 gone = Patience::endless(record).sleep()) return {gone};
    }
}

} // namespace kalep
