#include "core/tables/path_tables.h"

#include <string_view>
#include <vector>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u32 PATH = 1;

TEST(PathTables, TheRunStateComesFromTheNewerTableWhereThereIsOne)
{
    Machine machine;
    machine.controller.set<u32>(1, 44 * PATH + 20, 3);
    i32 state;
    EXPECT_EQ(read_run_state(machine.record(), PATH, state), 0);
    EXPECT_EQ(state, 3);
    machine.controller.set<u32>(158, 44 * PATH + 20, 8);
    EXPECT_EQ(read_run_state(machine.record(), PATH, state), 0);
    EXPECT_EQ(state, 8);
}

TEST(PathTables, CodesAreReducedToStates)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        u32 word;
        u8 kind;
        u16 state38;
    } cases[] = {{0, 2, 0}, {1, 1, 0}, {2, 2, 1}, {3, 2, 2}, {4, 2, 0}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.word);
        machine.controller.set<u32>(40, 56 * PATH, expected.word, 1);
        machine.controller.set<u16>(1, 44 * PATH + 38, expected.word);
        u8 kind, flag;
        u16 state;
        EXPECT_EQ(read_path_mt_kind(record, PATH, kind), 0);
        EXPECT_EQ(read_path_kind_flag(record, PATH, flag), 0);
        EXPECT_EQ(read_path_state38(record, PATH, state), 0);
        EXPECT_EQ(kind, expected.kind);
        EXPECT_EQ(flag, 1);
        EXPECT_EQ(state, expected.state38);
    }
}

TEST(PathTables, SomeStatesStandElsewhere)
{
    Machine machine;
    HandleRecord& record = machine.record();
    u8 state;
    EXPECT_EQ(read_machine_state(record, PATH, state), TABLE_ABSENT);
    machine.controller.set<u32>(214, 8 * PATH, machine.controller.table(216, 5));
    machine.controller.set<u8>(216, 5, 0x19);
    EXPECT_EQ(read_machine_state(record, PATH, state), 0);
    EXPECT_EQ(state, 0x19);

    machine.controller.set<u32>(40, 56 * PATH + 36, 4);
    machine.controller.set<u32>(2, 4 * 4, 0x21);
    u32 code;
    EXPECT_EQ(read_path_ref_unit_code(record, PATH, code), 0);
    EXPECT_EQ(code, 0x21u);
}

TEST(PathTables, ARestartWordForEachPath)
{
    Machine machine;
    for (u32 path = 0; path < 3; ++path) machine.controller.set<u16>(164, 8 * path, 10 + path, 99);
    u16 words[4] = {0, 0, 0, 7};
    EXPECT_EQ(read_restart_words(machine.record(), std::span(words).first(3)), 0);
    EXPECT_EQ(std::vector(words, words + 4), (std::vector<u16>{10, 11, 12, 7}));
}

TEST(PathTables, TheMdiProgramHasAStateInItsModeOnly)
{
    Machine machine;
    machine.controller.set<u16>(109, 4 * PATH, 4);
    u16 state = 7;
    machine.controller.set<u32>(1, 44 * PATH + 12, 1);
    EXPECT_EQ(read_mdi_program_state(machine.record(), PATH, state), TABLE_ABSENT);
    EXPECT_EQ(state, 7);
    machine.controller.set<u32>(1, 44 * PATH + 12, 0);
    EXPECT_EQ(read_mdi_program_state(machine.record(), PATH, state), 0);
    EXPECT_EQ(state, 4);
}

TEST(PathTables, ADncProgramHasANameWithItsNumberOnly)
{
    Machine machine;
    char name[36] = "before";
    i32 number;
    machine.controller.set<i32>(184, 40 * PATH, -2);
    machine.controller.set_text(184, 40 * PATH + 4, "A PROGRAM WITH A NAME OF 36 LETTERS.");
    EXPECT_EQ(read_dnc_program_name(machine.record(), PATH, name, number), 0);
    EXPECT_EQ(number, -2);
    EXPECT_STREQ(name, "before");
    machine.controller.set<i32>(184, 40 * PATH, 12);
    EXPECT_EQ(read_dnc_program_name(machine.record(), PATH, name, number), 0);
    EXPECT_EQ(number, 12);
    EXPECT_EQ(std::string_view(name, 36), "A PROGRAM WITH A NAME OF 36 LETTERS.");
}

TEST(PathTables, FiveAxesOrNone)
{
    Machine machine;
    u16 axes[5] = {};
    machine.controller.set<u16>(169, 10 * (2 * PATH + 1), 1, 2, 3, 4, 5);
    machine.controller.set<u16>(169, 10 * (2 * PATH), 1, 2, 3, 0xFFFF, 5);
    EXPECT_EQ(read_5ax_data_triplet(machine.record(), PATH, 1, axes), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(axes[0], 0);
    EXPECT_EQ(read_5ax_data_triplet(machine.record(), PATH, 2, axes), 0);
    EXPECT_EQ(std::vector(axes, axes + 5), (std::vector<u16>{1, 2, 3, 4, 5}));
}

TEST(PathTables, CountsOfTheCurrentPathAreReadOnceACall)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.counts = {-1, -1, -1};
    const u32 current = record.path_index;
    i32 count;
    EXPECT_EQ(read_path_axis_count(record, current, count), 0);
    EXPECT_EQ(count, 3);
    machine.controller.set<u32>(40, 8, 1, 1, 1);
    EXPECT_EQ(read_path_axis_count(record, current, count), 0);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(read_path_axis_count(record, PATH, count), 0);
    EXPECT_EQ(count, 2);
}

} // namespace

} // namespace kalep
