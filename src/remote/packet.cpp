// Packets of remote clients: a count of blocks, then the blocks, each beginning with its length. The answer
// is built the same way.
#include <algorithm>

#include <kalep/eth.h>

#include "remote/byte_order.h"
#include "remote/dispatcher.h"
#include "remote/session.h"

namespace kalep
{

namespace
{

constexpr u16 EMPTY_ANSWER = 36; // a call code

// Commands with long answers. The first of them leaves less room for all answers.
constexpr u16 LARGE_TRANSFERS[] = {141, 144, 147, 240};
constexpr u32 LARGE_TRANSFER_RESERVE = 2040;

u16 read_word(const std::byte* bytes)
{
    return bswap16(load_u16(bytes));
}
void write_word(std::byte* bytes, u16 value)
{
    store_u16(bytes, bswap16(value));
}

struct Answer {
    std::byte* next;
    u32 room = REMOTE_ANSWER_BUDGET;
    bool reserved = false;
};

void answer_block(HandleRecord& record, std::span<const std::byte> block, Answer& answer)
{
    if (block.size() < sizeof(RemoteRequestBlock) || block.size() > MAX_REQUEST_BLOCK)
        throw PacketError::no_data;
    const u16 command = read_word(&block[offsetof(RemoteRequestBlock, command)]);
    if (!answer.reserved && std::ranges::find(LARGE_TRANSFERS, command) != std::end(LARGE_TRANSFERS)) {
        answer.reserved = true;
        answer.room -= std::min(answer.room, LARGE_TRANSFER_RESERVE);
    }
    const u32 written = remote_request_dispatch(record, block, {answer.next, answer.room});
    answer.next += written;
    answer.room -= written;
}

i32 answer_packet(HandleRecord& record, const std::byte* packet, std::byte* answer, const ErrorWords& errors)
try {
    const u16 blocks = read_word(packet);
    const std::byte* block = packet + sizeof blocks;
    Answer answers{answer + sizeof blocks};
    for (u16 i = 0; i < blocks; ++i) {
        const u16 length = read_word(block);
        answer_block(record, {block, length}, answers);
        block += length;
    }
    write_word(answer, blocks);
    errors.report(RC_OK);
    return answers.next - answer;
} catch (PacketError error) {
    return errors.report(RC_REMOTE_FAILED, static_cast<u16>(error));
}

} // namespace

} // namespace kalep

using namespace kalep;

KALEP_EXPORT i32 KALEP_CALL eth_remotecontrol(void* session, const void* packet, void* answer, u16 code,
                                              i16* error, u16* detail, u16* detail2)
{
    const ErrorWords errors{error, detail, detail2};
    if (!answer || (!packet && code != EMPTY_ANSWER)) return errors.report(RC_DATA);
    return run_in_session(session, errors, [&](HandleRecord& record) -> i32 {
        std::byte* const to = static_cast<std::byte*>(answer);
        if (code == EMPTY_ANSWER) {
            write_word(to, 0);
            return sizeof(u16);
        }
        return answer_packet(record, static_cast<const std::byte*>(packet), to, errors);
    });
}

KALEP_EXPORT i16 KALEP_CALL PmcProcessCB(void* session, const void* request, void* response, u32 capacity)
{
    if (!request || !response) return RC_DATA;
    i16 error = RC_OK;
    const i32 refused = run_in_session(session, {&error, nullptr, nullptr}, [&](HandleRecord& record) -> i32 {
        const std::byte* const block = static_cast<const std::byte*>(request);
        const u32 length =
            sizeof(RemoteRequestBlock) + read_word(&block[offsetof(RemoteRequestBlock, data_length)]);
        const u32 room = std::min<u32>(capacity, UINT16_MAX); // as long as its header can tell
        try {
            pmc_request_dispatch(record, {block, length}, {static_cast<std::byte*>(response), room});
            return RC_OK;
        } catch (PacketError error) {
            return static_cast<i32>(error);
        }
    });
    return error ? error : static_cast<i16>(refused);
}
