#include "core/link/board.h"

#include "core/link/channels.h"
#include "support/channels.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

// What boards answer, one after the other; the last answer holds for all that follow.
std::vector<BoardAnswer> answers;
std::vector<BoardMessage> received;

struct Boards {
    Boards(std::initializer_list<BoardAnswer> given)
    {
        answers = given;
        received.clear();
        board_exchange = [](const BoardMessage& message) {
            received.push_back(message);
            return answers[std::min(received.size(), answers.size()) - 1];
        };
    }
    ~Boards() { board_exchange = reject_board_message; }
};

} // namespace

TEST(Boards, RejectEverythingWhereThereAreNone)
{
    Machine machine;
    HandleRecord& record = machine.record();
    EXPECT_EQ(board_request(record, {.command = 1}), RC_REJECTED);
    EXPECT_EQ(record.detail_error, 5);
    EXPECT_EQ(record.detail_error2, 347);
}

TEST(Boards, AnswerWithAStatusAndData)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.path_no = 2;
    BoardAnswer good{.detail = 7, .detail2 = 8, .length = 2, .data = {std::byte{3}, std::byte{4}}};
    const Boards boards{{.status = BOARD_BUSY}, {.status = BOARD_BUSY}, good};

    std::string taken;
    machine.at_next_sleep([&] { taken = test::taken_channels(); });
    u8 answer[3] = {9, 9, 9};
    EXPECT_EQ(board_request(record, {.command = 0x0102, .arguments = {1, 2, 3, 4}, .data = "AB"}, answer),
              RC_OK);
    EXPECT_EQ(record.detail_error, 7);
    EXPECT_EQ(record.detail_error2, 8);
    EXPECT_EQ(answer[1], 4);
    EXPECT_EQ(answer[2], 0);
    ASSERT_EQ(received.size(), 3u) << "a busy board is asked again";
    EXPECT_EQ(taken, "7/1 ") << "others have to wait";
    const BoardMessage& sent = received.back();
    EXPECT_EQ(sent.path, 2);
    EXPECT_EQ(sent.command, 0x0102);
    EXPECT_EQ(sent.arguments[3], 4u);
    EXPECT_EQ(sent.length, 3);
    EXPECT_STREQ(reinterpret_cast<const char*>(sent.data), "AB");

    const std::pair<i16, i16> results[] = {{-3, RC_PROTECTED}, {-8, RC_BUSY}, {2, RC_PATH},
                                           {8, RC_ATTRIBUTE},  {10, RC_DATA}, {11, RC_UNKNOWN}};
    for (const auto& [status, result] : results) {
        answers = {{.status = status, .length = 1, .data = {std::byte{5}}}};
        EXPECT_EQ(board_request(record, {.command = 1}, answer), result);
        EXPECT_EQ(answer[0], 3);
    }
    answers = {{.length = 0xFFFF}}; // longer than an answer can be
    std::byte much[3000];
    EXPECT_EQ(board_request(record, {.command = 1}, much), RC_OK);
    EXPECT_EQ(board_request(record, {.command = 1, .data = much}), RC_LENGTH);
}

TEST(Boards, MayStayBusyForTooLong)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const Boards boards{{.status = BOARD_BUSY}};
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    for (const auto& [seconds, result] : {std::pair(0, RC_SYSTEM), {2, RC_TIMEOUT}}) {
        record.options[LIBOPT_REQUEST_TIMEOUT] = seconds;
        record.detail_error = 7;
        EXPECT_EQ(board_request(record, {.command = 1}), result);
        EXPECT_EQ(record.detail_error, 0);
    }
    EXPECT_EQ(test::taken_channels(), "");
}

} // namespace kalep
