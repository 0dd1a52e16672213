#include "core/link/board.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/link/gateway.h"

namespace kalep
{

namespace
{

constexpr u16 BOARD_LOCK = 0x8002;

constexpr struct {
    i16 status, result;
} RESULTS[] = {
    {0, RC_OK},        {-2, RC_REJECTED}, {-3, RC_PROTECTED}, {-4, RC_NO_OPTION}, {-5, RC_SYSTEM},
    {-6, RC_MODE},     {-7, 14},          {-8, RC_BUSY},      {1, RC_SYSTEM},     {2, RC_PATH},
    {3, RC_UNKNOWN},   {4, RC_ATTRIBUTE}, {5, RC_ATTRIBUTE},  {6, RC_ATTRIBUTE},  {7, RC_ATTRIBUTE},
    {8, RC_ATTRIBUTE}, {9, RC_LENGTH},    {10, RC_DATA},
};

i16 board_status_to_result(i16 status)
{
    const auto row = std::ranges::find(RESULTS, status, [](const auto& row) { return row.status; });
    return row == std::end(RESULTS) ? i16{RC_UNKNOWN} : row->result;
}

i16 system_when_busy(i16 in_vain)
{
    return in_vain == RC_BUSY ? i16{RC_SYSTEM} : in_vain;
}

i16 exchange_with_board(HandleRecord& record, const BoardMessage& message, BoardAnswer& answer)
{
    return system_when_busy(try_until(Patience(record), [&] {
        answer = board_exchange(message);
        return answer.status != BOARD_BUSY;
    }));
}

} // namespace

BoardAnswer reject_board_message(const BoardMessage& message)
{
    return {.board_handle = message.board_handle, .status = -2, .detail = 5, .detail2 = 347};
}

i16 wait_for_board(HandleRecord& record, FunctionRef<bool()> answered)
{
    return system_when_busy(wait_for_answer(Patience(record), answered));
}

Reply board_request(HandleRecord& record, const BoardRequest& request, Output answer)
{
    return board_request_by(exchange_with_board, record, request, answer);
}

Reply board_request_by(BoardTransport transport, HandleRecord& record, const BoardRequest& request,
                       Output answer)
{
    const std::span<const std::byte> sent = request.data.bytes;
    record.detail_error = record.detail_error2 = 0;
    if (sent.size() > BOARD_DATA_BYTES) return {RC_LENGTH};
    BoardMessage message{.value = request.value,
                         .path = request.path.value_or(record.path_no),
                         .command = request.command,
                         .missing_outputs = request.missing_outputs,
                         .length = static_cast<u16>(sent.size())};
    std::ranges::transform(request.arguments, message.arguments, &Argument::bits);
    std::ranges::copy(sent, message.data);

    const Channel channel(record, BOARD_LOCK, true);
    if (channel.result() != RC_OK) return {channel.result()};
    BoardAnswer answered;
    if (i16 failed = transport(record, message, answered)) return {failed};

    record.detail_error = answered.detail;
    record.detail_error2 = answered.detail2;
    const i16 result = board_status_to_result(answered.status);
    if (result != RC_OK) return {result};
    const u32 length = std::min<u32>({answered.length, BOARD_DATA_BYTES, answer.bytes.size()});
    std::byte* const rest = std::copy_n(answered.data, length, answer.bytes.data());
    std::fill(rest, answer.bytes.data() + answer.bytes.size(), std::byte{});
    return {.result = RC_OK, .bytes = length};
}

} // namespace kalep
