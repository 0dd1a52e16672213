#include "core/tables/program_tables.h"

#include <string>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(ProgramTables, TheBlockThatRunsIsTheLastOneWritten)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const CncAddress texts = controller.table(399);
    controller.set<u32>(103, 0, 8, 3, 16, 0, texts); // after three blocks the ring begins anew
    controller.set<u32>(103, 20, 5, 4, 100);
    controller.set_text(399, 0, "G1 X1");
    controller.set_text(399, 16, "G28;");
    controller.set_text(399, 32, "0123456789abcdef too long");
    const auto read = [&](std::size_t room) {
        std::string text(room, '-');
        u32 length = 77;
        EXPECT_EQ(read_exec_program_text(machine.record(), EXEC_TEXT, 0, text, length, -1), 0);
        return text.substr(0, length);
    };
    EXPECT_EQ(read(100), "G1 X1");
    controller.set<u32>(103, 0, 4);
    EXPECT_EQ(read(100), "G28;");
    EXPECT_EQ(read(2), "G2");
    controller.set<u32>(103, 0, 6);
    EXPECT_EQ(read(100), "0123456789abcdef") << "no longer than a slot";
    controller.set<u32>(103, 4, 0);
    EXPECT_EQ(read(100), "") << "no ring";
}

TEST(ProgramTables, NamesAreNotReadWhileTheyAreWritten)
{
    Machine machine;
    const struct {
        u8 writing, last, begun, done;
        i32 executed, main;
    } cases[] = {{2, 1, 5, 5, 0, 0}, {3, 1, 5, 5, -5, -5}, {2, 2, 5, 5, -5, -5}, {2, 1, 5, 4, -5, 0}};
    for (const auto& c : cases) {
        machine.controller.set<u32>(137, 256, 1234);
        machine.controller.set<u8>(137, 260, c.writing, c.last, c.begun, c.done);
        machine.controller.set_text(137, 264, "//STORAGE/O1234");
        machine.controller.set<u32>(212, 256, 5);
        machine.controller.set<u8>(212, 260, c.writing, c.last);
        machine.controller.set_text(212, 262, "//STORAGE/O5");
        ProgramPath name = "";
        u32 number = 0;
        EXPECT_EQ(read_exec_program_name(machine.record(), 1, name, number), c.executed);
        EXPECT_STREQ(name, c.executed ? "" : "//STORAGE/O1234");
        EXPECT_EQ(number, c.executed ? 0 : 1234u);
        EXPECT_EQ(read_main_program_name(machine.record(), 1, name, number), c.main);
        if (c.main == 0) {
            EXPECT_STREQ(name, "//STORAGE/O5");
        }
    }
}

TEST(ProgramTables, ANameThatStaysBusyIsGivenUpAfterASecond)
{
    Machine machine;
    machine.controller.set_text(78, 36, "O0001");
    machine.controller.table(148);
    char name[36];
    EXPECT_EQ(read_exeprgname_record(machine.record(), 1, name), 0);
    EXPECT_STREQ(name, "O0001");
    machine.controller.set<u8>(148, 33, 1);
    const u32 before = platform::ticks();
    EXPECT_EQ(read_exeprgname_record(machine.record(), 1, name), NOT_CONSISTENT);
    EXPECT_NEAR(platform::ticks() - before, 1000, 10);
}

TEST(ProgramTables, ThePointersOptionsAreAskedFor)
{
    Machine machine;
    machine.controller.set<u8>(150, 8, 4, 4, 0, 0, 0, 0, 9, 9);
    ActptOptions options{};
    EXPECT_EQ(actpt_option_exchange(machine.record(), 1, true, options), 0) << "nothing is asked";
    EXPECT_EQ(machine.controller.get<u8>(150, 8), 4);
    machine.at_next_sleep([&] { machine.controller.set<u8>(150, 9, 0xFB, 7, 8); });
    EXPECT_EQ(actpt_option_exchange(machine.record(), 1, false, options), 0);
    EXPECT_EQ(machine.controller.get<u16>(150, 14), 0);
    EXPECT_EQ(options.first, 7);
    EXPECT_EQ(options.second, 8);
    EXPECT_EQ(actpt_option_exchange(machine.record(), 1, false, options), NOT_CONSISTENT) << "no answer";
}

TEST(ProgramTables, NewerKernelsCountMoreChanges)
{
    Machine machine;
    for (u32 i = 0; i < 11; ++i) machine.controller.set<u32>(310, 52 + 4 * i, 100 + i);
    for (u32 i = 0; i < 7; ++i) machine.controller.set<u32>(313, 4 * i, 200 + i);
    u32 counts[19];
    EXPECT_EQ(read_update_counts(machine.record(), 1, counts), NOT_FOUND);
    EXPECT_EQ(read_update_counts(machine.record(), 1, std::span(counts).first(3)), TABLE_ABSENT);
    machine.controller.set<u32>(313, 108, 1);
    EXPECT_EQ(read_update_counts(machine.record(), 1, std::span(counts).first(18)), TABLE_ABSENT);
    machine.controller.set<u32>(313, 108, 2);
    EXPECT_EQ(read_update_counts(machine.record(), 1, std::span(counts).first(18)), 0);
    EXPECT_EQ(std::vector(counts, counts + 18),
              (std::vector<u32>{100, 101, 200, 102, 103, 203, 104, 201, 202, 105, 106, 107, 108, 109, 204,
                                205, 206, 110}));
}

} // namespace

} // namespace kalep
