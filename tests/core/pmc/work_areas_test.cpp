#include "core/pmc/work_areas.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <utility>

#include "simulator/pmc.h"
#include "support/pmc_handle.h"

namespace kalep::test
{
namespace
{

struct PmcWorkAreas : testing::Test {
    simulator::Pmc pmc{0, 2};
    PmcHandle handle;

    const PmcNodeWorkArea& connected()
    {
        pmc.publish();
        return reconnected();
    }
    const PmcNodeWorkArea& reconnected()
    {
        EXPECT_EQ(handle.connect(), RC_OK);
        return *handle.record.pmc_node_area;
    }
};

// The numbers of a path's programs.
std::vector<u32> programs(const PmcNodeWorkArea& node, u32 path)
{
    std::vector<u32> numbers;
    while (const PmcProgramRecord* program = pmc_program_record(node, path, numbers.size()))
        numbers.push_back(program->number);
    return numbers;
}

TEST(PmcExports, AnswerRecordsWithoutAWorkArea)
{
    HandleRecord bare{};
    for (HandleRecord* record : {static_cast<HandleRecord*>(nullptr), &bare}) {
        EXPECT_EQ(pmc_initialize_node_work_area(record), RC_SYSTEM);
        EXPECT_EQ(pmc_initialize_handle_work_area(record), RC_SYSTEM);
        EXPECT_EQ(pmc_notify_handle_close(record), RC_SYSTEM);
        EXPECT_EQ(pmc_release_node_work_area(record), RC_SYSTEM);
        EXPECT_EQ(pmc_initialize_node_mutex(record), RC_SYSTEM);
        EXPECT_EQ(pmc_giveout_node_mutex(record), RC_SYSTEM);
        EXPECT_EQ(pmc_delete_node_mutex(record), RC_OK);
    }
    u32 size = 0;
    EXPECT_EQ(pmc_handle_work_area_size(&size), RC_OK);
    EXPECT_EQ(size, 40u);
    EXPECT_EQ(pmc_node_work_area_size(&size), RC_OK);
    EXPECT_EQ(size, 3068u);
    EXPECT_EQ(pmc_handle_work_area_size(nullptr), RC_DATA);
    EXPECT_EQ(pmc_node_work_area_size(nullptr), RC_DATA);
}

TEST_F(PmcWorkAreas, AHandleStartsWithTheFirstProgramOfTheFirstPath)
{
    handle.area.path = handle.area.program = handle.area.detail1 = handle.area.detail2 = 1;
    connected();
    EXPECT_EQ(handle.area.record, &handle.record);
    EXPECT_EQ(handle.area.node, handle.record.pmc_node_area);
    EXPECT_EQ(handle.area.path | handle.area.program | handle.area.detail1 | handle.area.detail2, 0);
    EXPECT_EQ(handle.area.application, 1);
}

TEST_F(PmcWorkAreas, TheConfigurationIsLoaded)
{
    pmc.paths[0] = {.unit_type = 1, .timers = 250, .data_table_groups = 100, .extra_relay_groups = 12};
    pmc.paths[1] = {.unit_type = 3, .timers = 40, .data_table_groups = 7, .extra_relay_groups = 0};
    const PmcNodeWorkArea& node = connected();

    ASSERT_EQ(node.path_count, 2);
    for (u32 p = 0; p < 2; ++p) {
        SCOPED_TRACE(p);
        const PmcPath& path = node.paths[p];
        const SimulatorAddress directory = pmc.path_directories[p];
        EXPECT_EQ(path.index, p);
        EXPECT_EQ(path.unit_type, pmc.paths[p].unit_type);
        EXPECT_EQ(path.timers, pmc.paths[p].timers);
        EXPECT_EQ(path.data_table_groups, pmc.paths[p].data_table_groups);
        EXPECT_EQ(path.extra_relay_groups, pmc.paths[p].extra_relay_groups);
        EXPECT_EQ(path.data_table_control.address, pmc.item(directory, 0).address);
        EXPECT_EQ(path.data_table_control.size, 2 + 8 * pmc.paths[p].data_table_groups);
        EXPECT_EQ(path.extra_relay_control.address, pmc.item(directory, 7).address);

        ASSERT_EQ(path.areas.size(), pmc.areas.size() / 2);
        EXPECT_EQ(path.areas[4].letter, 'R');
        EXPECT_EQ(path.areas[4].address, pmc.area(p, 'R').address);

        EXPECT_EQ(programs(node, p), std::vector<u32>{0});
        const PmcProgramRecord& program = *pmc_program_record(node, p, 0);
        ASSERT_EQ(program.status.size(), 13u);
        pmc.write<u32>(pmc.item(directory, 4).address + 8, 0x00050001);
        EXPECT_EQ(program.status[2], 0x00050001u);
        EXPECT_EQ(pmc_resolve_dir_entry(program.directory, 2).size(), 256u);
    }
    EXPECT_EQ(pmc_program_record(node, 2, 0), nullptr);

    pmc.write<u8>(pmc.mailbox + 1, 77);
    ASSERT_GT(node.mailbox.size(), 36u);
    EXPECT_EQ(node.mailbox[1], std::byte{77});
}

TEST_F(PmcWorkAreas, CncSignalsComeInPairs)
{
    pmc.publish();
    const SimulatorAddress list = pmc.item(pmc.node_directory, 3).address;
    pmc.item(list, 1).size = 0x10005; // sizes have 16 bits
    pmc.write<u32>(list, 3);          // the second pair is not complete
    const PmcNodeWorkArea& node = reconnected();
    EXPECT_EQ(node.cnc_signals[0].into_cnc.address, pmc.item(list, 0).address);
    EXPECT_EQ(node.cnc_signals[0].into_cnc.size, 256);
    EXPECT_EQ(node.cnc_signals[0].out_of_cnc.address, pmc.item(list, 1).address);
    EXPECT_EQ(node.cnc_signals[0].out_of_cnc.size, 5);
    EXPECT_EQ(node.cnc_signals[1].into_cnc.size, 0);
}

TEST_F(PmcWorkAreas, AnIoGroupIsAsLongAsItsShortestPart)
{
    pmc.publish();
    const SimulatorAddress groups = pmc.item(pmc.path_directories[0], 5).address;
    pmc.item(groups, 1).size = 5;
    pmc.item(groups, 5).size = 6;
    const PmcPath& path = reconnected().paths[0];
    EXPECT_EQ(path.y_groups[0].size, 5u);
    EXPECT_EQ(path.y_groups[0].follows, pmc.item(groups, 0).address);
    EXPECT_EQ(path.x_groups[0].size, 6u);
    EXPECT_EQ(path.x_groups[0].follows, pmc.item(groups, 3).address);
    EXPECT_EQ(path.x_groups[0].values, pmc.item(groups, 4).address);
    EXPECT_EQ(path.x_groups[0].machine, pmc.item(groups, 5).address);
    EXPECT_EQ(path.x_groups[1].size, 0u);
}

TEST_F(PmcWorkAreas, ListedProgramsAreSortedByPath)
{
    pmc.paths.push_back({.unit_type = 4});
    pmc.programs = {{1, 20}, {0, 5}, {1, 10}};
    const PmcNodeWorkArea& node = connected();
    EXPECT_EQ(programs(node, 0), std::vector<u32>{5});
    EXPECT_EQ(programs(node, 1), (std::vector<u32>{20, 10}));
    EXPECT_EQ(node.paths[1].first_program, 1);
    EXPECT_EQ(pmc_program_record(node, 1, 1)->directory, pmc.program_directories[2]);
    EXPECT_EQ(programs(node, 2), std::vector<u32>{});
    EXPECT_EQ(node.paths[2].unit_type, 4u); // known without a program
}

TEST_F(PmcWorkAreas, ProgramsBeyondThe41stAreIgnored)
{
    for (u32 number = 1; number <= 50; ++number) pmc.programs.push_back({.path = 0, .number = number});
    pmc.programs.push_back({.path = 1, .number = 51});
    const PmcNodeWorkArea& node = connected();
    std::vector<u32> first41(41);
    std::iota(first41.begin(), first41.end(), 1);
    EXPECT_EQ(programs(node, 0), first41);
    EXPECT_EQ(programs(node, 1), std::vector<u32>{});
}

TEST_F(PmcWorkAreas, AreasOutOfPathOrderBelongToNoPath)
{
    std::ranges::rotate(pmc.areas, pmc.areas.begin() + pmc.areas.size() / 2); // path 1 first
    const PmcNodeWorkArea& node = connected();
    EXPECT_EQ(node.paths[0].areas.size(), 0u);
    EXPECT_EQ(node.paths[1].areas.size(), pmc.areas.size() / 2);
}

TEST_F(PmcWorkAreas, ANodeHasOneToSixPaths)
{
    const SimulatorAddress count = pmc.item(pmc.node_directory, 0).address;
    const struct {
        u32 length, paths;
        i16 result;
    } cases[] = {{8, 6, RC_OK}, {8, 0, RC_PATH}, {8, 7, RC_PATH}, {8, 0x10001, RC_PATH}, {7, 1, RC_PATH}};
    for (const auto& [length, paths, result] : cases) {
        pmc.write<u32>(count, length, paths);
        EXPECT_EQ(handle.connect(), result) << paths;
        EXPECT_EQ(handle.area.node->path_count, result == RC_OK ? paths : 0);
        EXPECT_EQ(pmc_program_record(*handle.area.node, 0, 0) != nullptr, result == RC_OK);
    }
}

// Whatever the simulator's tables say, nothing outside the common memory is read.
TEST_F(PmcWorkAreas, WhatLiesOutsideTheCommonMemoryIsMissing)
{
    pmc.programs = {{.path = 0, .number = 3}};
    pmc.publish();
    pmc.write<u32>(pmc.mailbox, 0xFFFF); // as the count of a table: more items than there is memory
    const PmcDirectoryItem endless_table{pmc.mailbox, 100};
    const PmcDirectoryItem nowhere{0xFFFFFFF0, 100};
    const PmcDirectoryItem too_long{pmc.mailbox, 0x20000};
    const PmcDirectoryItem wraps{pmc.mailbox, 0xFFFFFFFF};

    PmcDirectoryItem& areas = pmc.item(pmc.node_directory, 1);
    PmcDirectoryItem& mailboxes = pmc.item(pmc.node_directory, 2);
    PmcDirectoryItem& mailbox = pmc.item(mailboxes.address, 2);
    PmcDirectoryItem& list = pmc.item(pmc.node_directory, 4);
    PmcDirectoryItem& status = pmc.item(pmc.program_directories[0], 4);
    PmcDirectoryItem& groups = pmc.item(pmc.program_directories[0], 5);

    using Node = const PmcNodeWorkArea&;
    const auto no_areas = [](Node node) { return node.paths[0].areas.empty(); };
    const auto no_mailbox = [](Node node) { return node.mailbox.empty(); };
    const auto no_list = [](Node node) { return node.programs[0].number == 0; };
    const auto no_status = [](Node node) { return node.programs[0].status.empty(); };
    const auto no_groups = [](Node node) { return node.paths[0].x_groups[0].size == 0; };

    const struct {
        PmcDirectoryItem& item;
        PmcDirectoryItem broken;
        bool (*missing)(Node);
    } cases[] = {
        {areas, nowhere, no_areas},
        {areas, endless_table, no_areas},
        {mailboxes, nowhere, no_mailbox},
        {mailbox, too_long, no_mailbox},
        {mailbox, wraps, no_mailbox},
        {list, nowhere, no_list},
        {list, endless_table, no_list},
        {list, {list.address, 0}, no_list},
        {status, too_long, no_status},
        {groups, nowhere, no_groups},
        {groups, {groups.address, 7}, no_groups}, // less than the head of a directory
    };
    int index = 0;
    for (const auto& [item, broken, missing] : cases) {
        SCOPED_TRACE(index++);
        EXPECT_FALSE(missing(reconnected()));
        const PmcDirectoryItem sound = std::exchange(item, broken);
        EXPECT_TRUE(missing(reconnected()));
        item = sound;
    }
}

TEST_F(PmcWorkAreas, WhatLiesBeyondADirectorysCountIsMissing)
{
    pmc.programs = {{.path = 0, .number = 3}};
    pmc.publish();
    pmc.write<u32>(pmc.node_directory, 4);
    pmc.write<u32>(pmc.item(pmc.node_directory, 2).address, 2);
    const PmcNodeWorkArea& node = reconnected();
    EXPECT_EQ(programs(node, 0), std::vector<u32>{0});
    EXPECT_TRUE(node.mailbox.empty());
}

TEST_F(PmcWorkAreas, ReleaseForgetsTheConfigurationOfItsOwnNodeOnly)
{
    const PmcNodeWorkArea& node = connected();
    {
        PmcHandle other(1); // of a node whose simulator has ended
        pmc_initialize_handle_work_area(&other.record);
        EXPECT_EQ(pmc_release_node_work_area(&other.record), RC_OK);
    }
    EXPECT_EQ(node.path_count, 2);

    EXPECT_EQ(pmc_release_node_work_area(&handle.record), RC_OK);
    EXPECT_EQ(node.path_count, 0);
    EXPECT_EQ(pmc_common_ram_pointer(pmc.mailbox, 1), nullptr);
    EXPECT_EQ(pmc_release_node_work_area(&handle.record), RC_OK);
}

TEST(PmcNode, WithoutAPmcIsAnswered)
{
    PmcHandle handle;
    EXPECT_EQ(handle.connect(), RC_PATH);
}

} // namespace
} // namespace kalep::test
