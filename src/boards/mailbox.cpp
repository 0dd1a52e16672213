#include "boards/mailbox.h"

#include <bit>

#include "core/handle_record.h"
#include "core/link/views.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr struct {
    u16 first, last; // commands
    u8 mailbox;
} MAILBOXES[] = {
    {0x0001, 0x00FE, 0}, {0x0101, 0x02FE, 1}, {0x0301, 0x03FE, 3}, {0x0401, 0x05FE, 2}, {0x0601, 0x06FE, 4},
    {0x0701, 0x07FE, 5}, {0x0801, 0x08FE, 0}, {0x0B01, 0x0BFE, 0}, {0x0C01, 0x0CFE, 0},
};

// Null when there is none.
BoardMailbox* mailbox_for_command(const HandleRecord& record, u16 command)
{
    const auto has_command = [&](const auto& row) { return command >= row.first && command <= row.last; };
    const auto row = std::ranges::find_if(MAILBOXES, has_command);
    if (row == std::end(MAILBOXES)) return nullptr;
    const CncAddress address = record.node_work_area->board_mailboxes[row->mailbox];
    if (address == 0) return nullptr;
    return reinterpret_cast<BoardMailbox*>(view_address(address, sizeof(BoardMailbox)));
}

void exchange_bytes(std::byte* data, u32 length)
{
    for (u32 i = 0; i < length; i += 2) std::swap(data[i], data[i + 1]);
}

i16 mailbox_post(BoardMailbox& mailbox, const BoardMessage& message)
{
    // A caller that gave up before the board took its message leaves it to the board. Once that has answered,
    // nobody else frees the mailbox.
    const u16 flag = watched(mailbox.message.value);
    const bool left_behind = flag == MAILBOX_TAKEN && watched(mailbox.answer.status) != BOARD_BUSY;
    if (flag != MAILBOX_FREE && !left_behind) return RC_BUSY;

    BoardMessage stored = message;
    stored.value = MAILBOX_FREE;
    for (u32& argument : stored.arguments) argument = std::rotl(argument, 16);
    exchange_bytes(stored.data, stored.length);
    mailbox.message = stored;
    mailbox.answer = {.status = BOARD_BUSY};
    publish(mailbox.message.value, u16{MAILBOX_POSTED});
    return RC_OK;
}

void mailbox_read_answer(const BoardMailbox& mailbox, BoardAnswer& answer)
{
    answer = mailbox.answer;
    answer.length = std::min<u16>(answer.length, BOARD_DATA_BYTES);
    exchange_bytes(answer.data, answer.length);
}

void mailbox_release(BoardMailbox& mailbox)
{
    publish(mailbox.message.value, u16{MAILBOX_FREE});
}

i16 exchange_by_mailbox(HandleRecord& record, const BoardMessage& message, BoardAnswer& answer)
{
    BoardMailbox* const mailbox = mailbox_for_command(record, message.command);
    if (!mailbox) return RC_SYSTEM;
    if (i16 failed = mailbox_post(*mailbox, message)) return failed;
    const auto is_taken = [&] { return watched(mailbox->message.value) == MAILBOX_TAKEN; };
    if (i16 in_vain = wait_for_board(record, is_taken)) return in_vain;
    const auto is_answered = [&] { return watched(mailbox->answer.status) != BOARD_BUSY; };
    const i16 in_vain = wait_for_board(record, is_answered);
    if (!in_vain) mailbox_read_answer(*mailbox, answer);
    mailbox_release(*mailbox);
    return in_vain;
}

} // namespace

Reply board_request_mailbox(HandleRecord& record, const BoardRequest& request, Output answer)
{
    return board_request_by(exchange_by_mailbox, record, request, answer);
}

} // namespace kalep
