#include "cnc/programs/files/card_files.h"

#include "core/link/channels.h"
#include "support/mortal_machine.h"
#include "support/part.h"

using namespace kalep;
using test::Machine;

namespace
{

// A result with its detail word.
using Outcome = std::pair<i16, int>;
Outcome outcome(Machine& machine, i16 result)
{
    return {result, static_cast<i16>(std::exchange(machine.record().detail_error, u16{0}))};
}

constexpr char NAME_OF_20[] = "ABCDEFGHIJKLMNOP.TXT";

} // namespace

TEST(CardFiles, AreListedOneByOne)
{
    Machine machine;
    simulator::MemoryCard& card = machine.controller.card();
    const u16 h = machine.handle();
    card.files = {{"A.NC", "O1\n"}, {"ABCDEFGHIJKLMNO.TXT", ""}, {"C", "123456", 0xFF9F, 0xBF7F}};
    CardFileRecord file;
    for (const u32 first : {1u, 0xFFFFFFFF}) {
        ASSERT_EQ(cnc_rdmcdfinfo(h, first, &file), RC_OK);
        EXPECT_EQ(Text(file.name), "A.NC");
        EXPECT_EQ((std::vector<u32>{file.size, file.year, file.month, file.day, file.hour, file.minute}),
                  (std::vector<u32>{3, 2025, 1, 1, 9, 30}));
    }
    ASSERT_EQ(cnc_rdmcdfinfo(h, 2, &file), RC_OK);
    EXPECT_EQ(Text(file.name), "ABCDEFGHIJKLMNO.TXT");
    ASSERT_EQ(cnc_rdmcdfinfo(h, 3, &file), RC_OK);
    EXPECT_EQ((std::vector<u32>{file.size, file.year, file.month, file.day, file.hour, file.minute}),
              (std::vector<u32>{6, 2107, 12, 31, 23, 59}));
    ASSERT_EQ(cnc_rdmcdfinfo(h, 4, &file), RC_OK);
    EXPECT_EQ(Text(file.name), "");
    EXPECT_EQ(file.size, 0u);
    EXPECT_TRUE(card.is_open());
    EXPECT_EQ(cnc_canmcdfinfo(h), RC_OK);
    EXPECT_FALSE(card.is_open());
    EXPECT_EQ(card.posted, (std::vector<u16>{5, 5, 11, 11, 11, 8}));
    for (const u32 wrong : {0u, 0x10002u, 0x80000000u}) EXPECT_EQ(cnc_rdmcdfinfo(h, wrong, &file), RC_NUMBER);
}

TEST(CardFiles, AreFoundAndDeleted)
{
    Machine machine;
    simulator::MemoryCard& card = machine.controller.card();
    const u16 h = machine.handle();
    card.files = {{"A", ""}, {"B", ""}, {"C", ""}};
    u8 found;
    EXPECT_EQ(cnc_chkmcdfile(h, "B", &found), RC_OK);
    EXPECT_EQ(found, 1);
    EXPECT_EQ(cnc_delmcdfile(h, "B"), RC_OK);
    EXPECT_EQ(cnc_chkmcdfile(h, "B", &found), RC_OK);
    EXPECT_EQ(found, 0);
    EXPECT_EQ(card.posted, (std::vector<u16>{1, 2, 6, 1, 2}));
    EXPECT_EQ(outcome(machine, cnc_delmcdfile(h, "B")), (Outcome{RC_DATA, 14}));
    EXPECT_EQ(cnc_delmcdfilebynum(h, 2), RC_OK);
    ASSERT_EQ(card.files.size(), 1u);
    EXPECT_EQ(card.files[0].name, "A");

    card.posted.clear();
    for (const u32 wrong : {0u, 0x10001u, 0xFFFFFFFF}) // that would be a word with the number 1
        EXPECT_EQ(outcome(machine, cnc_delmcdfilebynum(h, wrong)), (Outcome{RC_NUMBER, 6}));
    for (const char* wrong : {"", NAME_OF_20}) {
        char comment[52];
        EXPECT_EQ(cnc_delmcdfile(h, wrong), RC_DATA);
        EXPECT_EQ(cnc_chkmcdfile(h, wrong, &found), RC_DATA);
        EXPECT_EQ(cnc_rdmcdprgcmnt(h, wrong, comment), RC_DATA);
    }
    EXPECT_TRUE(card.posted.empty());
    EXPECT_FALSE(card.is_open());
}

TEST(CardFiles, HaveComments)
{
    const struct {
        std::string text, of_head, or_lines;
    } cases[] = {
        {"%\nO1(PART ONE)\nG00\n%", "PART ONE", "PART ONE"},
        {"%\r\nO1 (PART\r\nG00\r\n%", "PART", "PART"},
        {"%\nO1\nG00(X)\n\nM30\n%", "", "G00(X);M30;"},
        {"%\nO1", "", ""},
        {"O1(HERE IS ITS HEAD)", "", ""},
        {"%\nO1()\nG00\n%", "", ""},
        {"%\nO1(" + std::string(60, 'C') + ")", std::string(51, 'C'), std::string(51, 'C')},
        {"%\nO1\n" + std::string(60, 'L'), "", std::string(51, 'L')},
        {"%" + std::string(249, ' ') + "\nO1(TOO LATE)", "TO", "TO"}, // 256 bytes are read
    };
    Machine machine;
    simulator::MemoryCard& card = machine.controller.card();
    const u16 h = machine.handle();
    for (const auto& c : cases) {
        card.files = {{"A.NC", c.text}};
        char comment[53];
        comment[52] = '#';
        EXPECT_EQ(cnc_rdmcdprgcmnt(h, "A.NC", comment), RC_OK);
        EXPECT_STREQ(comment, c.of_head.c_str()) << c.text;
        EXPECT_EQ(cnc_rdmcdprgcmnt3(h, "A.NC", comment), RC_OK);
        EXPECT_STREQ(comment, c.or_lines.c_str()) << c.text;
        EXPECT_EQ(comment[52], '#');
    }
    EXPECT_EQ(card.posted.size(), 6 * std::size(cases)); // select, read and leave
}

TEST(CardFiles, TellWhyTheCardRefuses)
{
    Machine machine;
    simulator::MemoryCard& card = machine.controller.card();
    const u16 h = machine.handle();
    const std::pair<u16, i16> cases[] = {{1, RC_REJECTED}, {2, RC_NOT_READY}, {3, RC_PROTECTED},
                                         {6, RC_DATA},     {8, RC_OK},        {16, RC_REJECTED},
                                         {19, RC_DATA},    {23, RC_REJECTED}};
    for (const auto& [status, result] : cases) {
        card.fault = status;
        EXPECT_EQ(outcome(machine, cnc_delmcdfile(h, "A")), (Outcome{result, status}));
    }
}

TEST(CardFiles, WaitForTheirTurn)
{
    Machine machine;
    simulator::MemoryCard& card = machine.controller.card();
    const u16 h = machine.handle();
    card.files = {{"A", ""}};
    HandleRecord& other = *get_handle_record(machine.open());
    ASSERT_EQ(lock_channel(other, 0x8003, false), RC_OK);
    EXPECT_EQ(outcome(machine, cnc_delmcdfile(h, "A")), (Outcome{RC_REJECTED, -1}));
    unlock_channel(other, 0x8003);

    card.silent = true;
    EXPECT_EQ(outcome(machine, cnc_delmcdfile(h, "A")), (Outcome{RC_REJECTED, -2}));
    EXPECT_EQ(outcome(machine, cnc_delmcdfile(h, "A")), (Outcome{RC_REJECTED, -1})); // still waits
    card.silent = false;
    machine.controller.serve();
    EXPECT_EQ(cnc_delmcdfile(h, "A"), RC_OK);

    machine.controller.remove_table(196);
    EXPECT_EQ(cnc_canmcdfinfo(h), RC_NOT_AVAILABLE);
}

TEST(CardFiles, AreNotCheckedWithoutAnAnswer)
{
    test::MortalMachine machine;
    simulator::MemoryCard& card = machine.controller.card();
    card.files = {{"A", ""}};
    const u16 h = machine.open();
    CardFileRecord file;
    u8 found = 2;
    for (const bool lives : {true, false}) {
        card.silent = false;
        machine.controller.serve();
        ASSERT_EQ(cnc_rdmcdfinfo(h, 1, &file), RC_OK); // leaves the mailbox open
        card.silent = true;
        if (!lives) machine.at_next_sleep([&] { machine.kill(); });
        EXPECT_EQ(cnc_chkmcdfile(h, "A", &found), lives ? RC_REJECTED : RC_SIMULATOR_GONE);
        EXPECT_EQ(found, 0);
        EXPECT_EQ(std::exchange(get_handle_record(h)->detail_error, 0), lives ? 0xFFFE : 0);
    }
}

TEST(CardFiles, AreMissingOnlyOnACardThatIsThere)
{
    Machine machine;
    simulator::MemoryCard& card = machine.controller.card();
    const u16 h = machine.handle();
    card.files = {{"A", ""}};
    card.failing = card_command::SELECT;
    const std::pair<u16, Outcome> cases[] = {{2, {RC_NOT_READY, 2}}, {5, {RC_NOT_READY, 5}},
                                             {7, {RC_PROTECTED, 7}}, {1, {RC_REJECTED, 1}},
                                             {14, {RC_OK, 14}},      {0, {RC_OK, 0}}};
    for (const auto& [status, expected] : cases) {
        card.fault = status;
        u8 found = 2;
        EXPECT_EQ(outcome(machine, cnc_chkmcdfile(h, "A", &found)), expected);
        EXPECT_EQ(found, status == 0);
        EXPECT_EQ(card.posted.back(), card_command::LEAVE);
    }
    card.failing = card_command::LIST_FIRST;
    card.fault = 2;
    CardFileRecord file;
    EXPECT_EQ(cnc_rdmcdfinfo(h, 1, &file), RC_NOT_READY);
}

TEST(CardFiles, AreNotWaitedForWithoutTheSimulator)
{
    test::MortalMachine machine;
    machine.controller.card().files = {{"A", ""}};
    for (const bool is_open : {false, true}) { // it ends before or after the mailbox has opened
        const u16 h = machine.open();
        CardFileRecord file;
        EXPECT_EQ(is_open ? cnc_rdmcdfinfo(h, 1, &file) : i16{RC_OK}, RC_OK);
        machine.at_next_sleep([&] { machine.kill(); });
        EXPECT_EQ(cnc_delmcdfile(h, "A"), RC_SIMULATOR_GONE);
        machine.revive();
        machine.controller.card().files = {{"A", ""}};
        EXPECT_EQ(cnc_delmcdfile(machine.open(), "A"), RC_OK);
        machine.controller.card().files = {{"A", ""}};
    }
}

// ---- Reads that are broken off -----------------------------------------------------------------------
// While a file is read, the address of the data is not in its place.

namespace
{

// The controller has still to answer.
bool is_being_read(const simulator::MemoryCard& card)
{
    constexpr u16 TURN = 0x8000;
    const u16 command = watched(card.mailbox().command);
    return (command & ~TURN) == card_command::READ && ((command ^ card.mailbox().command_answer) & TURN) != 0;
}

const test::Part reader{"reads comments", [](const std::string&) {
                            u16 handle;
                            char comment[52];
                            i16 result = cnc_allclibhndl2(0, &handle);
                            while (result == RC_OK) result = cnc_rdmcdprgcmnt(handle, "A.NC", comment);
                            return int{result};
                        }};

} // namespace

TEST(CardFiles, AreListedAfterAReaderWasKilled)
{
    Machine machine;
    simulator::MemoryCard& card = machine.controller.card();
    card.files = {{"A.NC", "%\nO1(PART)\n"}};
    const u16 h = machine.handle();
    test::Child program(test::own_program(), {"reads comments", ""});
    ASSERT_TRUE(test::comes_true([&] {
        for (int polls = 0; polls < 1000 && !is_being_read(card); ++polls) machine.controller.serve();
        return is_being_read(card);
    }));
    program.kill();

    CardFileRecord file;
    EXPECT_EQ(outcome(machine, cnc_rdmcdfinfo(h, 1, &file)), (Outcome{RC_REJECTED, -1})); // not yet answered
    machine.controller.serve();
    EXPECT_EQ(cnc_rdmcdfinfo(h, 1, &file), RC_OK);
    EXPECT_EQ(Text(file.name), "A.NC");
}

TEST(CardFiles, AreReadAgainAfterALateAnswer)
{
    Machine machine;
    simulator::MemoryCard& card = machine.controller.card();
    card.files = {{"A.NC", "%\nO1(PART)\n"}};
    const u16 h = machine.handle();
    char comment[52];
    const std::function<void()> fall_silent = [&] {
        card.silent = is_being_read(card);
        if (!card.silent) machine.at_next_sleep(fall_silent);
    };
    machine.at_next_sleep(fall_silent);
    EXPECT_EQ(outcome(machine, cnc_rdmcdprgcmnt(h, "A.NC", comment)), (Outcome{RC_REJECTED, -2}));
    EXPECT_EQ(card.mailbox().buffer, 256u) << "the controller has still to read how much is wanted";
    card.silent = false;
    machine.controller.serve();
    EXPECT_EQ(cnc_rdmcdprgcmnt(h, "A.NC", comment), RC_OK);
    EXPECT_STREQ(comment, "PART");
}

TEST(CardFiles, AreRefusedWhenNobodyKnowsWhereTheirDataAre)
{
    test::MortalMachine machine; // whose simulator nobody has asked for a file yet
    simulator::MemoryCard& card = machine.controller.card();
    card.files = {{"A.NC", ""}};
    const u16 h = machine.handle();
    CardFileRecord file;
    char comment[52];
    card.mailbox().buffer = 256;
    EXPECT_EQ(outcome(machine, cnc_rdmcdfinfo(h, 1, &file)), (Outcome{RC_REJECTED, -1}));
    EXPECT_EQ(outcome(machine, cnc_rdmcdprgcmnt(h, "A.NC", comment)), (Outcome{RC_REJECTED, -1}));
    EXPECT_EQ(cnc_delmcdfile(h, "A.NC"), RC_OK);
}
