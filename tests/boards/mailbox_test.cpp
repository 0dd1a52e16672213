#include "boards/mailbox.h"

#include "core/link/gateway.h"
#include "core/link/views.h"
#include "core/node_work_area.h"
#include "support/channels.h"
#include "support/machine.h"

using namespace kalep;

namespace
{

struct BoardMailboxes : testing::Test {
    test::Machine machine;
    HandleRecord& record = machine.record();
    static constexpr u32 FIRST_SYMBOL = 390; // of six tables that the library doesn't know

    BoardMailboxes()
    {
        for (u32 i = 0; i < 6; ++i)
            record.node_work_area->board_mailboxes[i] = machine.controller.table(FIRST_SYMBOL + i);
        record.options[LIBOPT_REQUEST_TIMING] = 1;
        record.options[LIBOPT_REQUEST_TIMEOUT] = 2;
    }
    BoardMailbox& mailbox(u32 index)
    {
        const CncAddress address = record.node_work_area->board_mailboxes[index];
        return *reinterpret_cast<BoardMailbox*>(machine.controller.memory(address, sizeof(BoardMailbox)));
    }

    // What the board does while the library waits.
    void take(BoardMailbox& mailbox)
    {
        EXPECT_EQ(mailbox.message.value, MAILBOX_POSTED);
        EXPECT_EQ(mailbox.answer.status, BOARD_BUSY);
        mailbox.message.value = MAILBOX_TAKEN;
    }
    void take_and_answer(BoardMailbox& mailbox, const BoardAnswer& answer)
    {
        machine.at_next_sleep([this, &mailbox, answer] {
            take(mailbox);
            machine.at_next_sleep([&mailbox, answer] { mailbox.answer = answer; });
        });
    }
};

} // namespace

TEST_F(BoardMailboxes, CarryMessagesAndAnswers)
{
    BoardMailbox& used = mailbox(3);
    used.message.data[100] = std::byte{9}; // left by somebody
    const BoardAnswer answer{.detail = 7,
                             .detail2 = 8,
                             .length = 3,
                             .data = {std::byte{'B'}, std::byte{'A'}, std::byte{0}, std::byte{'C'}}};
    take_and_answer(used, answer);
    char text[5] = "----";
    const BoardRequest request{.command = 0x0315,
                               .arguments = {-1, 0x00010002},
                               .data = std::span("xyz", 3),
                               .path = 2,
                               .value = 77,
                               .missing_outputs = 5};
    const Reply reply = board_request_mailbox(record, request, text);
    EXPECT_EQ(reply, RC_OK);
    EXPECT_EQ(reply.bytes, 3u);
    EXPECT_EQ(std::string_view(text, 5), std::string_view("ABC\0\0", 5));
    EXPECT_EQ(record.detail_error, 7);
    EXPECT_EQ(record.detail_error2, 8);

    const BoardMessage& sent = used.message;
    EXPECT_EQ(sent.value, MAILBOX_FREE);
    EXPECT_EQ(sent.path, 2);
    EXPECT_EQ(sent.command, 0x0315);
    EXPECT_EQ(sent.arguments[0], 0xFFFFFFFF);
    EXPECT_EQ(sent.arguments[1], 0x00020001u);
    EXPECT_EQ(sent.missing_outputs, 5);
    EXPECT_EQ(sent.length, 3);
    EXPECT_EQ(std::string_view(reinterpret_cast<const char*>(sent.data), 4), std::string_view("yx\0z", 4));
    EXPECT_EQ(sent.data[100], std::byte{});

    take_and_answer(used, {.status = -3});
    EXPECT_EQ(board_request_mailbox(record, request, text), RC_PROTECTED);
    EXPECT_EQ(used.message.value, MAILBOX_FREE);
}

TEST_F(BoardMailboxes, BelongToCommands)
{
    constexpr int NONE = -1;
    const struct {
        u16 command;
        int mailbox;
    } cases[] = {
        {0x0000, NONE}, {0x0001, 0}, {0x00FE, 0}, {0x00FF, NONE}, {0x0100, NONE}, {0x0101, 1},
        {0x02FE, 1},    {0x0301, 3}, {0x03FE, 3}, {0x03FF, NONE}, {0x0401, 2},    {0x05FE, 2},
        {0x0601, 4},    {0x07FE, 5}, {0x0801, 0}, {0x0901, NONE}, {0x0BFE, 0},    {0x0C01, 0},
    };
    for (const auto& [command, index] : cases) {
        record.detail_error = 9;
        const i16 in_vain = index == NONE ? RC_SYSTEM : RC_TIMEOUT;
        EXPECT_EQ(board_request_mailbox(record, {.command = command}), in_vain) << command;
        EXPECT_EQ(record.detail_error, 0);
        for (int i = 0; i < 6; ++i) {
            EXPECT_EQ(mailbox(i).message.value, i == index ? MAILBOX_POSTED : MAILBOX_FREE) << command;
            mailbox(i).message.value = MAILBOX_FREE;
        }
    }
    record.node_work_area->board_mailboxes[0] = 0;
    EXPECT_EQ(board_request_mailbox(record, {.command = 1}), RC_SYSTEM);
    EXPECT_EQ(test::taken_channels(), "");
}

TEST_F(BoardMailboxes, AreFreeAgainAfterACallerGaveUp)
{
    BoardMailbox& used = mailbox(0);
    machine.at_next_sleep([&] { take(used); });
    EXPECT_EQ(board_request_mailbox(record, {.command = 1}), RC_TIMEOUT) << "taken, but never answered";
    EXPECT_EQ(used.message.value, MAILBOX_FREE);
    record.options[LIBOPT_REQUEST_TIMEOUT] = 0;
    machine.at_next_sleep([&] { take(used); });
    EXPECT_EQ(board_request_mailbox(record, {.command = 1}), RC_SYSTEM);

    EXPECT_EQ(board_request_mailbox(record, {.command = 1}), RC_SYSTEM) << "never taken";
    EXPECT_EQ(board_request_mailbox(record, {.command = 2}), RC_BUSY);
    take(used);
    EXPECT_EQ(board_request_mailbox(record, {.command = 2}), RC_BUSY) << "the board works on it";
    EXPECT_EQ(used.message.command, 1);
    used.answer.status = 0;
    take_and_answer(used, {});
    EXPECT_EQ(board_request_mailbox(record, {.command = 2}), RC_OK);
}
