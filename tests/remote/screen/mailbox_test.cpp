#include "remote/screen/screen_client.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct ScreenMailbox : testing::Test, ScreenClient {
    // What the screen program wants, and of which file.
    void expect_request(u16 wanted, std::string_view file)
    {
        u16 request = 0;
        char text[200] = {};
        machine.controller.serve();
        EXPECT_EQ(remote_mailbox_wait_request(area(), request, text, &error), 0) << error;
        EXPECT_EQ(request, wanted);
        const bool has_head = wanted == READ_FILE || wanted == WRITE_FILE;
        EXPECT_EQ(std::string_view(text, has_head ? 4 : 0), std::string_view("\0\1\0\1", has_head ? 4 : 0));
        EXPECT_STREQ(text + (has_head ? 4 : 0), std::string(file).c_str());
    }
    void expect_none(i16 code)
    {
        u16 request;
        char text[200];
        machine.controller.serve();
        EXPECT_EQ(remote_mailbox_wait_request(area(), request, text, &error), -1);
        EXPECT_EQ(error, code);
    }
    void answer(u16 request, u32 code = 0, const Bytes& data = {})
    {
        EXPECT_EQ(remote_mailbox_answer(area(), request, code, sent(data), &error), 0);
    }
    i32 read(std::string& text, i32& more)
    {
        std::byte buffer[1450];
        const i32 bytes = remote_mailbox_read(area(), buffer, more, &error);
        if (bytes > 0) text.append(reinterpret_cast<const char*>(buffer), bytes);
        return bytes;
    }
    void send(std::string_view text, i32 result = 0)
    {
        EXPECT_EQ(remote_mailbox_write(area(), std::as_bytes(std::span(text)), &error), result);
    }
    std::vector<u32> answers() { return std::exchange(screen.answers, {}); }
};
using Codes = std::vector<u32>;

std::string numbered(u32 size)
{
    std::string text;
    while (text.size() < size) text += std::to_string(text.size()) + ' ';
    return text.substr(0, size);
}

} // namespace

TEST_F(ScreenMailbox, ReadsAFileInBlocks)
{
    const std::string first = numbered(2000), second = numbered(900);
    expect_none(NO_COMMAND);
    screen.post(OPEN_TO_WRITE, "D:\\DIR\\PART.NC");
    screen.post(READ_BLOCK, first);
    screen.post(READ_BLOCK, second);
    screen.post(CLOSE_FILE);
    expect_request(WRITE_FILE, "PART.NC");
    answer(WRITE_FILE);
    std::string text;
    i32 more;
    EXPECT_EQ(read(text, more), 1450);
    EXPECT_EQ(more, 1);
    EXPECT_EQ(read(text, more), 1450);
    EXPECT_EQ(more, 1);
    EXPECT_EQ(read(text, more), 0);
    EXPECT_EQ(more, 0);
    EXPECT_EQ(text, first + second);
    EXPECT_EQ(answers(), Codes(4));
    EXPECT_EQ(read(text, more), -1);
    EXPECT_EQ(error, RC_NOT_AVAILABLE) << "nothing is open";
}

TEST_F(ScreenMailbox, TellsACutFileFromAWholeOne)
{
    std::string text;
    i32 more;
    screen.post(OPEN_TO_WRITE, "PART");
    screen.post(READ_BLOCK, "O12");
    screen.post(2); // the program gives up
    expect_request(WRITE_FILE, "PART");
    answer(WRITE_FILE);
    EXPECT_EQ(read(text, more), -1);
    EXPECT_EQ(error, COMMAND_REFUSED);
    EXPECT_EQ(answers(), Codes(3));

    // A block that becomes smaller while it is read has nothing left.
    screen.post(OPEN_TO_WRITE, "PART");
    screen.post(READ_BLOCK, numbered(2000));
    screen.post(CLOSE_FILE);
    expect_request(WRITE_FILE, "PART");
    answer(WRITE_FILE);
    EXPECT_EQ(read(text, more), 1450);
    screen.mailbox().block_size = 100;
    EXPECT_EQ(read(text, more), 0);
    EXPECT_EQ(error, RC_OK);
}

TEST_F(ScreenMailbox, FillsBlocksUpToTheirLength)
{
    const std::string text = numbered(40'000);
    screen.post(OPEN_TO_READ, "Z:\\DIR\\PART.NC");
    screen.post(WRITE_BLOCK, "", 40'000);
    screen.post(WRITE_BLOCK, "", 40'000);
    screen.post(CLOSE_FILE);
    expect_request(READ_FILE, "Z:\\DIR\\PART.NC");
    answer(READ_FILE, 0, dwords({40'000}));
    u32 size;
    std::memcpy(&size, screen.mailbox().value, sizeof size);
    EXPECT_EQ(size, 40'000u);
    send(text);
    EXPECT_EQ(screen.received.size(), 32768u);
    EXPECT_EQ(remote_mailbox_end(area(), 7, &error), 0);
    EXPECT_EQ(screen.received, text);
    EXPECT_EQ(answers(), (Codes{0, 0, 7, 0})) << "the code goes with the block";

    // Nothing was written, and then in the wrong direction.
    screen.post(OPEN_TO_READ, "/PART");
    screen.post(WRITE_BLOCK, "", 100);
    screen.post(CLOSE_FILE);
    expect_request(READ_FILE, "PART");
    answer(READ_FILE, 0, dwords({0}));
    EXPECT_EQ(remote_mailbox_close(area(), 0, &error), 0);
    EXPECT_EQ(answers(), (Codes{0, EMPTY_BLOCK, 0}));
    screen.post(OPEN_TO_READ, "PART");
    screen.post(READ_BLOCK, "O12");
    screen.post(CLOSE_FILE);
    expect_request(READ_FILE, "PART");
    answer(READ_FILE, 0, dwords({0}));
    send("O12", -1);
    EXPECT_EQ(answers(), (Codes{0, FILE_IS_WRITTEN, 0}));
}

TEST_F(ScreenMailbox, RefusesTheEndOfAFileThatIsNotWrittenYet)
{
    for (const bool may_end : {false, true}) { // by the controller's parameters
        machine.record().node_work_area->paths[0].screen_may_close_files_early = may_end;
        screen.post(OPEN_TO_READ, "PART");
        screen.post(CLOSE_FILE);
        if (!may_end) screen.post(CLOSE_FILE);
        expect_request(READ_FILE, "PART");
        answer(READ_FILE, 0, dwords({3}));
        send("O12", -1);
        EXPECT_EQ(answers(), may_end ? Codes({0, 0}) : Codes({0, OUT_OF_PLACE, 0}));
    }
}

TEST_F(ScreenMailbox, AnswersByItselfWhatIsOutOfPlace)
{
    struct Case {
        u8 command;
        u32 code;
    };
    for (const auto& [command, code] :
         {Case{1, 0}, Case{38, 0}, Case{44, 0}, Case{2, 0}, Case{45, 0}, Case{5, 117}, Case{6, 117},
          Case{7, 117}, Case{37, 117}, Case{0, 129}, Case{9, 129}, Case{35, 129}, Case{39, 129},
          Case{46, 129}, Case{255, 129}}) {
        screen.post(command);
        expect_none(COMMAND_REFUSED);
        machine.controller.serve();
        EXPECT_EQ(answers(), Codes{code}) << int{command};
    }
    screen.post(OPEN_TO_READ, "PART");
    screen.post(OPEN_TO_WRITE, "OTHER");
    expect_request(READ_FILE, "PART");
    answer(READ_FILE, 0, dwords({0}));
    expect_none(COMMAND_REFUSED);
    EXPECT_EQ(answers(), (Codes{0, ALREADY_OPEN}));
}

TEST_F(ScreenMailbox, ListsFiles)
{
    const auto information = [](u32 number, std::string_view name) {
        return dwords({number}) + words({0x102, 0x304}) + dwords({0x5060708}) + text(name, 13);
    };
    screen.post(OPEN_LIST, "DIR");
    expect_request(LIST_FILES, "DIR");
    answer(LIST_FILES, 0, information(9, "PART-1"));
    const std::byte* const record = screen.mailbox().block;
    EXPECT_EQ(std::to_integer<u8>(record[21]), 9);
    EXPECT_EQ(load_u16(record + 22), 0x102);
    EXPECT_EQ(load_u16(record + 28), 0x506);
    EXPECT_STREQ(reinterpret_cast<const char*>(record + 30), "PART-1");

    screen.post(NEXT_IN_LIST);
    screen.post(NEXT_IN_LIST);
    Bytes list = words({3});
    for (const char* name : {"PART-2", "A-LONGER-NAME"}) {
        list = list + information(1, name);
        list.resize(list.size() + 268 - INFORMATION_BYTES);
    }
    EXPECT_EQ(remote_mailbox_answer_list(area(), sent(list), &error), 0) << "it ends with what was sent";
    EXPECT_STREQ(reinterpret_cast<const char*>(record + 30), "A-LONGER-NAM");
    screen.post(NEXT_IN_LIST);
    EXPECT_EQ(remote_mailbox_close_second(area(), 0, &error), 0);
    EXPECT_EQ(answers(), (Codes{0, 0, 0, LIST_CLOSED}));

    screen.post(FILE_REQUEST, "DIR/PART");
    expect_request(OTHER_REQUEST, "PART");
    EXPECT_EQ(remote_screen_refresh(area(), &error), 0);
    EXPECT_EQ(answers(), Codes{FULL_PICTURE});
}

// The screen program waits on for a whole one.
TEST_F(ScreenMailbox, RefusesAnswersThatAreTooShort)
{
    const auto refused = [&](i32 result) {
        EXPECT_EQ(result, -1);
        EXPECT_EQ(error, RC_LENGTH);
        EXPECT_EQ(answers(), Codes{});
    };
    screen.post(OPEN_TO_READ, "PART");
    expect_request(READ_FILE, "PART");
    refused(remote_mailbox_answer(area(), READ_FILE, 0, sent(Bytes(3)), &error));
    answer(READ_FILE, 1);
    EXPECT_EQ(answers(), Codes{1});
    screen.post(OPEN_LIST, "DIR");
    expect_request(LIST_FILES, "DIR");
    refused(remote_mailbox_answer(area(), LIST_FILES, 0, sent(Bytes(INFORMATION_BYTES - 1)), &error));
    refused(remote_mailbox_answer_list(area(), sent(Bytes(1)), &error));
    answer(LIST_FILES, 2);
    EXPECT_EQ(answers(), Codes{2});
    refused(remote_screen_start_value(area(), sent(Bytes(3)), &error));
}

TEST_F(ScreenMailbox, ForgetsWhatBrokeOffWithTheScreenSession)
{
    for (const u8 opened : {OPEN_TO_READ, OPEN_LIST}) {
        const u16 request = opened == OPEN_LIST ? LIST_FILES : READ_FILE;
        screen.post(opened, "PART");
        expect_request(request, "PART");
        answer(request, 0, Bytes(INFORMATION_BYTES));
        EXPECT_EQ(remote_screen_stop_post(area(), &error), 0);
        machine.controller.serve();
        EXPECT_EQ(remote_screen_stop_poll(area(), &error), 0);
        EXPECT_EQ(opened == OPEN_LIST ? remote_mailbox_close_second(area(), 0, &error)
                                      : remote_mailbox_end(area(), 0, &error),
                  -1);
        EXPECT_EQ(error, RC_REJECTED);

        EXPECT_EQ(remote_screen_start(area(), &error), 0);
        screen.post(opened, "NEXT");
        expect_request(request, "NEXT");
        answer(request, 1);
    }
}

TEST_F(ScreenMailbox, EndsWithTheScreenSession)
{
    expect_none(NO_COMMAND);
    EXPECT_EQ(remote_screen_stop_post(area(), &error), 0);
    machine.controller.serve();
    EXPECT_EQ(remote_screen_stop_poll(area(), &error), 0);
    expect_none(RC_REJECTED);

    EXPECT_EQ(remote_screen_finish(area(), &error), 0);
    EXPECT_EQ(remote_screen_init(area(), &error), 0);
    expect_request(MAILBOX_IS_OFF, "");
    EXPECT_EQ(remote_mailbox_attach(area(), &error), 0);
    expect_none(NO_COMMAND);

    // Somebody who has not attached touches nothing.
    Client other;
    ASSERT_GT(other.open(), 0);
    screen.post(1);
    machine.controller.serve();
    EXPECT_EQ(remote_mailbox_ack_30(other.area(), &error), -1);
    EXPECT_EQ(error, RC_NOT_AVAILABLE);
    EXPECT_EQ(answers(), Codes{});

    // While somebody waits for a block.
    screen.post(1);
    screen.post(OPEN_TO_READ, "PART");
    expect_none(COMMAND_REFUSED);
    expect_none(COMMAND_REFUSED);
    expect_request(READ_FILE, "PART");
    answer(READ_FILE, 0, dwords({0}));
    machine.at_next_sleep([&] { remote_screen_finish(other.area(), &other.error); });
    send("O12", -1);
    EXPECT_EQ(error, RC_NOT_AVAILABLE);
    EXPECT_EQ(remote_mailbox_attach(area(), &error), 0); // for all others
}
