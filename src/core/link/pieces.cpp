#include "core/link/pieces.h"

#include "core/link/gateway.h"

namespace kalep
{

Piece ask_list(HandleRecord& record, const Question& question, Output records)
{
    const Reply reply = until_answered(record, [&]() -> Reply {
        KernelRequest request = request_of(question);
        u32 copied = 0;
        const i16 result = kernel_request_sync(record, request, question.data.bytes, records, copied);
        return reply_of(result, request, copied);
    });
    return {reply, reply.bytes / records.record};
}

} // namespace kalep
