#include <gtest/gtest.h>

#include <kalep/handles.h>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

const NodeWorkArea& connected(Machine& machine)
{
    return *machine.record().node_work_area;
}

} // namespace

TEST(Connect, RoundsTheMaximaUpToWhatCallersKnow)
{
    const struct {
        u32 axes, max_axes, spindles, max_spindles, paths, max_paths, groups, max_groups;
    } cases[] = {
        {0, 32, 0, 8, 0, 10, 0, 3},     {33, 48, 9, 14, 10, 10, 3, 3},    {49, 72, 15, 16, 11, 15, 4, 4},
        {96, 96, 32, 32, 15, 15, 8, 8}, {100, 32, 33, 8, 20, 20, 20, 20},
    };
    for (const auto& c : cases) {
        Machine machine;
        machine.controller.set<u32>(0, 4, c.axes);
        machine.controller.set<u32>(166, 0, c.groups, c.paths);
        machine.controller.set<u32>(166, 20, c.spindles);
        const SystemWords& system = connected(machine).system;
        EXPECT_EQ(system.max_axes, c.max_axes) << c.axes;
        EXPECT_EQ(system.max_spindles, c.max_spindles) << c.spindles;
        EXPECT_EQ(system.max_paths, c.max_paths) << c.paths;
        EXPECT_EQ(system.max_path_groups, c.max_groups) << c.groups;
    }
}

TEST(Connect, TellsMachinesByTheirLetters)
{
    const std::pair<u32, std::string> cases[] = {{1, "TM"}, {10, " L"}, {11, " P"}, {12, " W"}};
    for (const auto& [kind, letters] : cases) {
        Machine machine;
        machine.controller.set<u32>(236, 0, kind);
        const NodeWorkArea& node = connected(machine);
        EXPECT_EQ(std::string(node.system.mt_letters, 2), letters) << kind;
        EXPECT_EQ(node.path_rows[0].type_letters[1], letters[1]) << kind;
        EXPECT_EQ(node.system.index_table_count, 8);
    }
}

TEST(Connect, NeedsTheseTablesAndNoOthers)
{
    for (u32 symbol = 0; symbol < CACHED_SYMBOLS; ++symbol) {
        Machine machine;
        machine.controller.remove_table(symbol);
        const bool needed =
            std::ranges::count(std::initializer_list<u32>{0, 17, 40, 45, 46, 47, 52, 68, 79, 80}, symbol);
        u16 handle = 0;
        EXPECT_EQ(cnc_allclibhndl2(0, &handle), needed ? RC_UNKNOWN : RC_OK) << symbol;
        cnc_freelibhndl(handle);
    }
}

TEST(Connect, HoldsThePathsToItsArrays)
{
    Machine machine;
    machine.controller.set<u32>(0, 32, 1000);
    EXPECT_EQ(connected(machine).system.path_count, MAX_PATHS); // the sanitizers watch the rest
}

TEST(Configuration, AsksEachPathInOrder)
{
    Machine machine;
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    std::vector<u16> asked[2];
    for (const simulator::Posted& posted : machine.controller.posted)
        if (posted.entry.path_index < 2) asked[posted.entry.path_index].push_back(posted.entry.command);
    const std::vector<u16> path = {0x0012, 0x0070, 0x0013, 0x0014, 0x0016, 0x0017,
                                   0x1035, 0x005B, 0x0069, 0x0038, 0x1133};
    std::vector<u16> first = {0x1067, 0x0074, 0x2218, 0x1128};
    first.insert(first.end(), path.begin(), path.end());
    EXPECT_EQ(asked[0], first);
    EXPECT_EQ(asked[1], path);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

TEST(Configuration, KeepsWhatTheControllerAnswers)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x0012, answer_of<u32>({10, 400, 2, 1, 0, 7}));
    controller.answer(0x0016, answer_of<u32>({1, 33}));
    controller.answer(0x0017, answer_of<u32>({0x50003}));
    controller.answer(0x0074, answer_of<u32>({0xFFFFFFFF}));
    controller.answer(0x1128, answer_of<u16>({1}, DATA_BYTES));
    controller.answer(0x1133, answer_of<u32>({64}));
    controller.answer(0x1067,
                      answer_of<u16>({9, 11, 12, 21, 22, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, DATA_BYTES));
    controller.set<u8>(123, 0, 0, 1, 1); // P-code macros of kinds 1 and 0, path 1
    controller.on(0x108A, [](KernelQueueEntry& entry) -> simulator::Answer {
        return {.status = static_cast<u16>(entry.arg3 == 1 && entry.arg1 == 999 ? 5 : 0)};
    });
    controller.set_parameters({{9820, simulator::BYTE, {0x40}},
                               {9928, simulator::BYTE, {0xA0}},
                               {11317, simulator::BYTE, {1}},
                               {9905, simulator::BYTE, {0x10}},
                               {1006, simulator::BYTE | simulator::PER_AXIS, {0, 8, 0, 0, 0}}});

    const NodeWorkArea& node = connected(machine);
    const PathBlock& path = node.paths[0];
    EXPECT_EQ(path.answers.tofs_type_word, 4); // 10 is a lathe's layout with more to it
    EXPECT_EQ(path.answers.tofs_compound, 1);
    EXPECT_EQ(path.answers.tofs_count, 400u);
    EXPECT_EQ(path.answers.tofs_flag_a, 1);
    EXPECT_EQ(path.answers.tofs_flag_c, 0);
    EXPECT_EQ(path.answers.tofs_flag_d, 1);
    EXPECT_EQ(path.answers.macro_local_last, 33u);
    EXPECT_EQ(path.answers.macro_code, 3);
    EXPECT_EQ(path.answers.item_table_size, 64u);
    EXPECT_EQ(path.cmd_cache_enabled, 1);
    EXPECT_EQ(path.opnl_switch_count, 16);
    EXPECT_EQ(path.o8_programs, 1);
    EXPECT_EQ(path.axis_mask_1006, 2u);
    EXPECT_EQ(path.opmsg_16_types, 1);
    EXPECT_EQ(std::vector<u32>(path.answers.pmacro_common5_count, path.answers.pmacro_common5_count + 3),
              (std::vector<u32>{500, 50, 0}));
    EXPECT_EQ(node.config.capability_bits, 0xFF007FF7);
    EXPECT_EQ(node.config.param_lock, 1);
    EXPECT_EQ(node.config.flag_9905, 1);
    EXPECT_EQ(node.config.channel_pairs.count, 8); // of the 9 announced
    EXPECT_EQ(node.config.channel_pairs.second[1], 22);
}

TEST(Configuration, HasDefaultsForWhatIsRefused)
{
    Machine machine;
    const PathBlock& path = connected(machine).paths[0];
    EXPECT_EQ(path.answers.macro_code, 0xFFFF); // no custom macros
    EXPECT_EQ(path.state_table_index, 0xFFFF);
    EXPECT_EQ(path.answers.item_table_present, 0);
}
