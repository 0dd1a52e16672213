#include "core/tables/service_tables.h"

#include <string>
#include <tuple>

#include "core/tables/axis_tables.h"
#include "core/tables/spindle_tables.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(ServiceTables, SamplesAreTakenOnce)
{
    Machine machine;
    machine.controller.table(148);
    GrpPosRecord positions[2];
    machine.controller.table(302);
    EXPECT_EQ(read_grouped_positions3(machine.record(), positions), TABLE_ABSENT) << "no block is full";
    machine.controller.set<u8>(302, 1924, 1);
    machine.controller.set<u32>(302, 1924 + 4, 1, 2, 3, 4, 0x99060005, 10);
    EXPECT_EQ(read_grouped_positions3(machine.record(), positions), 0);
    EXPECT_EQ(positions[0].values[3], 4u);
    EXPECT_EQ(positions[0].word, 5);
    EXPECT_EQ(positions[0].byte, 6);
    EXPECT_EQ(positions[0].reserved, 0);
    EXPECT_EQ(positions[1].values[0], 10u);
    EXPECT_EQ(read_grouped_positions3(machine.record(), positions), TABLE_ABSENT);

    machine.controller.set<u32>(192, 0, 1, 2, 3, 4, 5, 6, 7, 8, 0x00060005);
    const u32 first[] = {0, 5, 7};
    for (const u32 kind : {1u, 2u}) {
        EXPECT_EQ(read_grouped_positions2(machine.record(), kind, positions), 0);
        EXPECT_EQ(positions[0].values[0], first[kind]);
        EXPECT_EQ(positions[0].values[3], first[kind] + 1);
        EXPECT_EQ(positions[0].byte, 6);
    }
    EXPECT_EQ(read_grouped_positions2(machine.record(), 0, positions), TABLE_ABSENT);
    EXPECT_EQ(read_grouped_positions2(machine.record(), 3, positions), TABLE_ABSENT);
}

TEST(ServiceTables, ToolsOfAnAnimationHaveNumbersInTheirGroup)
{
    Machine machine;
    machine.controller.set<u32>(334, 4, machine.controller.table(399));
    const i16 numbers[] = {2000, 2001, 1999, 2999, 3000, 2002};
    for (u32 i = 0; i < std::size(numbers); ++i)
        machine.controller.set<i16>(399, 12 * (i + 1), numbers[i], 7);
    AnmToolRadiusRecord tools[8];
    u32 count = 5;
    EXPECT_EQ(read_anm_tool_radius(machine.record(), 2, 0, 2, count, tools), 0);
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(tools[0].number, 1);
    EXPECT_EQ(tools[1].number, 999);
    EXPECT_EQ(tools[1].word, 7);
}

TEST(ServiceTables, ATiltedPlaneMayHaveNoCoordinates)
{
    Machine machine;
    machine.controller.set<u32>(243, 44 + 12, 1, 2, 3);
    machine.controller.set<u16>(243, 44 + 24, 9, 8, 7);
    TwpFeature feature{};
    EXPECT_EQ(read_twp_feature_coord(machine.record(), 1, 2, feature), BAD_ARGUMENT);
    for (const i8 state : {-1, 0, 1}) {
        machine.controller.set<i8>(243, 44 + 42, state);
        EXPECT_EQ(read_twp_feature_coord(machine.record(), 1, 1, feature), state > 0 ? 0 : NO_COORDINATES);
        EXPECT_EQ(feature.values[2], 3u);
        EXPECT_EQ(feature.words[0][1], 8);
    }
    machine.controller.set<u8>(243, 44 + 43, 1);
    EXPECT_EQ(read_twp_feature_coord(machine.record(), 1, 1, feature), NOT_CONSISTENT);
}

// The record has all fields of the kernel's row but its first word, at their places.
TEST(ServiceTables, TheMachineManagerTellsWhatIsAskedFor)
{
    Machine machine;
    for (u32 i = 0; i < 95; ++i) machine.controller.set<u32>(97, 4 * i, 100 + i);
    const struct {
        u32 kind, first, end; // words of the record
    } cases[] = {{0, 0, 2}, {1, 0, 2}, {2, 2, 62}, {3, 62, 92}, {4, 0, 0}};
    for (const auto& [kind, first, end] : cases) {
        u32 words[94]{};
        EXPECT_EQ(read_kmm_data(machine.record(), kind, std::as_writable_bytes(std::span(words))), 0);
        for (u32 i = 0; i < std::size(words); ++i)
            EXPECT_EQ(words[i], (i >= first && i < end) || i >= 92 ? 101 + i : 0) << kind << ' ' << i;
    }
}

TEST(ServiceTables, MonitorsAreThoseThatTheKernelCounts)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    MsrMonitorUnit unit{};
    MsrMonitorPmcInfo info{};
    EXPECT_EQ(read_msr_monitor_unit(machine.record(), 0, unit), TABLE_ABSENT);
    controller.set<u8>(235, 0, 0x32); // 2 units, 3 blocks
    for (const i32 wrong : {-1, 2})
        EXPECT_EQ(read_msr_monitor_unit(machine.record(), wrong, unit), BAD_ARGUMENT);
    for (const i32 wrong : {-1, 3})
        EXPECT_EQ(read_msr_monitor_pmcinfo(machine.record(), wrong, info), BAD_ARGUMENT);

    controller.set<u8>(235, 172 + 4, 1);
    controller.set<u32>(235, 172 + 8, 2, 3);
    controller.set<u8>(235, 172 + 16 + 8 * 15, 4, 5, 6, 7, 8);
    controller.set<u16>(235, 172 + 144 + 2 * 15, 9);
    EXPECT_EQ(read_msr_monitor_unit(machine.record(), 1, unit), 0);
    EXPECT_EQ(unit.byte, 1);
    EXPECT_EQ(unit.words[1], 3u);
    EXPECT_EQ(unit.items[15].bytes[3], 7);
    EXPECT_EQ(unit.items[15].word, 8u);
    EXPECT_EQ(unit.values[15], 9u);

    controller.set<u8>(303, 2 * 144 + 12, 1, 2, 3);
    controller.set<u32>(303, 2 * 144 + 16, 4);
    controller.set<u16>(303, 2 * 144 + 20 + 2 * 32, 0x0705);
    EXPECT_EQ(read_msr_monitor_pmcinfo(machine.record(), 2, info), 0);
    EXPECT_EQ(info.items[1].bytes[2], 3);
    EXPECT_EQ(info.items[1].address, 4u);
    EXPECT_EQ(info.values[1][0], 5);
}

TEST(ServiceTables, CurrentDataAreFilledByTheirKind)
{
    constexpr u32 ROW = 72;
    Machine machine;
    machine.controller.set<u32>(304, 4, machine.controller.table(399));
    for (u32 i = 0; i < ROW; ++i) machine.controller.set<u8>(399, ROW + i, 100 + i);
    const std::pair<i32, std::string> cases[] = {
        {-1, "0-3 8-13 16-23 28-35 40-43 48-48 52-67"},
        {0, "0-1"},
        {1, "2-3"},
        {2, "8-13"},
        {3, "16-23"},
        {4, "28-35"},
        {5, "40-43"},
        {6, "48-48 52-67"},
    };
    for (const auto& [kind, bytes] : cases) {
        u8 data[ROW + 1]{};
        EXPECT_EQ(read_soc_current_data(machine.record(), kind, 1,
                                        std::as_writable_bytes(std::span(data).first<ROW>())),
                  0);
        std::string filled;
        for (u32 i = 0; i < ROW; ++i) {
            if (data[i] && (i == 0 || !data[i - 1]))
                filled += (filled.empty() ? "" : " ") + std::to_string(i);
            if (data[i] && !data[i + 1]) filled += '-' + std::to_string(i);
            EXPECT_EQ(data[i], data[i] ? 100 + i : 0);
        }
        EXPECT_EQ(filled, bytes) << kind;
    }
    std::byte data[ROW];
    for (const i32 wrong : {-2, 7})
        EXPECT_EQ(read_soc_current_data(machine.record(), wrong, 1, data), BAD_ARGUMENT);
}

TEST(ServiceTables, PatternsComeFromTheNodeAndFromARow)
{
    Machine machine;
    machine.controller.set<u16>(323, 0, 1, 2, 3, 4, 5, 6, 7, 8);
    machine.controller.set<u16>(324, 14, 11, 12, 13, 14, 15, 16, 17);
    u16 info[16]{};
    EXPECT_EQ(read_fct_fss_info(machine.record(), 1, std::as_writable_bytes(std::span(info))), 0);
    EXPECT_EQ(std::vector(info, info + 16),
              (std::vector<u16>{0, 1, 2, 11, 3, 4, 5, 6, 7, 8, 12, 13, 14, 15, 16, 17}));
}

TEST(ServiceTables, FineTorqueHasTwoKinds)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u8>(171, 40, 1, 0, 4, 5, 6, 7); // widths, then a byte of each kind
    controller.set<u32>(171, 40 + 24, 10, 11, 0, controller.table(399));
    controller.set<u32>(399, 0, 99);
    FtrqInfo info{};
    EXPECT_EQ(read_ftrq_info(machine.record(), 1, 1, info), 0);
    EXPECT_EQ((std::vector<int>{info.present, info.bits, info.data_kind}), (std::vector{1, 16, 7}));
    EXPECT_EQ(read_ftrq_info(machine.record(), 1, 0, info), 0);
    EXPECT_EQ((std::vector<int>{info.present, info.bits, info.data_kind}), (std::vector{1, 8, 6}));
    EXPECT_EQ(read_ftrq_info(machine.record(), 1, 2, info), NOT_FOUND);

    FtrqStoreCount count{7, 7};
    EXPECT_EQ(read_ftrq_store_count(machine.record(), 1, 0, count), 0);
    EXPECT_EQ(count.data, 10u);
    EXPECT_EQ(count.stored, 0u);
    EXPECT_EQ(read_ftrq_store_count(machine.record(), 1, 1, count), 0);
    EXPECT_EQ(count.data, 11u);
    EXPECT_EQ(count.stored, 99u);

    controller.set<u8>(171, 40, 0);
    EXPECT_EQ(read_ftrq_info(machine.record(), 1, 0, info), 0);
    EXPECT_EQ(info.present, 0);
    EXPECT_EQ(read_ftrq_info(machine.record(), 1, 1, info), NOT_FOUND);
}

TEST(ServiceTables, ACommentHasTheLinesThatItHas)
{
    constexpr u32 ROW = 328;
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(221, 4, controller.table(399));
    controller.set<u32>(399, ROW, 7);
    controller.set_text(399, ROW + 8 + 32, "SECOND");
    const struct {
        i8 kept;
        i8 wanted, read;
        u8 busy;
        i32 result;
    } cases[] = {{2, 10, 2, 4, 0}, {10, 2, 2, 4, 0}, {-1, 5, 0, 1, 0}, {2, 2, 2, 1, NOT_CONSISTENT}};
    for (const auto& c : cases) {
        controller.set<i8>(399, ROW + 4, c.kept, 9, c.busy);
        PtCommentRecord comment{.count = c.wanted};
        EXPECT_EQ(read_pt_comment(machine.record(), 1, comment), c.result);
        EXPECT_EQ(comment.word, 7u);
        EXPECT_EQ(comment.byte, 9);
        EXPECT_EQ(comment.count, c.read);
        EXPECT_STREQ(comment.lines[1], c.result == 0 && c.read ? "SECOND" : "");
    }
}

TEST(ServiceTables, RowsAreChosenByKind)
{
    Machine machine;
    HandleRecord& record = machine.record();
    simulator::Controller& controller = machine.controller;
    controller.set<u16>(146, 0, 1, 0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 0, 4);
    LearningTransferEntry entry;
    for (const auto& [kind, number, word] :
         {std::tuple(0, 5, 1), std::tuple(1, 5, 2), std::tuple(2, 1, 3), std::tuple(2, 2, 4)}) {
        EXPECT_EQ(read_learning_transfer_entry(record, kind, number, entry), 0);
        EXPECT_EQ(entry.words[0], word);
    }

    controller.set<u32>(19, 4 * 4, 5);
    controller.set<u32>(281, 4 * (5 + 4), 6);
    u32 value = 0;
    EXPECT_EQ(read_volcomp_value(record, 1, 4, 0, value), 0);
    EXPECT_EQ(value, 5u);
    EXPECT_EQ(read_volcomp_value(record, 1, 4, 1, value), 0);
    EXPECT_EQ(value, 6u);
    EXPECT_EQ(read_volcomp_value(record, 1, 5, 1, value), INDEX_OUT_OF_RANGE);

    controller.set<i32>(189, 4, 10, 20, 30);
    i32 words[3]{};
    EXPECT_EQ(read_hdck_nochange_info(record, -1, 2, words), 0);
    EXPECT_EQ(std::vector(words, words + 3), (std::vector<i32>{10, 20, 0}));
    EXPECT_EQ(read_hdck_nochange_info(record, 2, 2, words), 0);
    EXPECT_EQ(words[0], 20);
    for (const i32 wrong : {0, 3}) EXPECT_EQ(read_hdck_nochange_info(record, wrong, 2, words), NOT_FOUND);
}

TEST(ServiceTables, ServoBusDetailsLieByLineAndSlave)
{
    Machine machine;
    machine.controller.set<u32>(239, 0, 0, machine.controller.table(399));
    machine.controller.set<u32>(399, 0, 0);
    const struct {
        u16 version;
        u32 group;
        i32 selector, item;
        u32 words, bytes;
    } cases[] = {{3, 2, 1, 0, 256, 1624},  {4, 1, 1, 5, 32, 2088},   {3, 1, 2, 2, 776, 1754},
                 {4, 2, 2, 1, 1280, 2400}, {3, 3, 2, 0, 1552, 1948}, {4, 4, 2, 0, 2072, 2598}};
    for (const auto& c : cases) {
        machine.controller.set<u16>(292, 0, c.version);
        machine.controller.set<u32>(399, c.words, 11, 22);
        machine.controller.set<u8>(399, c.bytes, 33, 44);
        QvlkComstatDetail detail{};
        EXPECT_EQ(read_qvlk_comstat_detail(machine.record(), c.group, c.selector, c.item, detail), 0);
        EXPECT_EQ(detail.words[1], 22u) << c.words;
        EXPECT_EQ(detail.bytes[1], 44) << c.bytes;
        machine.controller.set<u32>(399, c.words, 0, 0);
        machine.controller.set<u8>(399, c.bytes, 0, 0);
    }
    QvlkComstatDetail detail{};
    EXPECT_EQ(read_qvlk_comstat_detail(machine.record(), 5, 1, 1, detail), TABLE_ABSENT);
}

TEST(AxisTables, TheNextDistanceNeedsARecordOfItsLength)
{
    Machine machine;
    machine.controller.set<i32>(100, 0, 10, 20, 31);
    machine.controller.set<i32>(100, 128, 3, 3, 4);
    machine.controller.set<u32>(65, 8, 1u << 28); // halves the third one
    const struct {
        i32 axis, length, result;
        std::vector<i32> values;
    } cases[] = {{-1, 28, 0, {10, 20, 15}},
                 {-1, 27, BAD_ARGUMENT, {}},
                 {2, 12, 0, {15}},
                 {2, 16, BAD_ARGUMENT, {}},
                 {3, 12, INDEX_OUT_OF_RANGE, {}}};
    for (const auto& c : cases) {
        ValuePair values[32];
        u32 count = 0;
        EXPECT_EQ(read_next_distance(machine.record(), 0, c.axis, AxisNumbering::standard, NEXT_DISTANCES,
                                     Scaling::by_axis, c.length, values, count),
                  c.result);
        std::vector<i32> read;
        for (u32 i = 0; i < count; ++i) read.push_back(values[i].value);
        EXPECT_EQ(read, c.values) << c.axis << ' ' << c.length;
    }
}

TEST(SpindleTables, SynchronisedSpindlesTellHowFarTheyAreApart)
{
    Machine machine;
    machine.controller.set<u32>(0, 16, 2);
    machine.controller.set<u32>(53, 0, 10, 11, 20, 21);
    const struct {
        u32 modes[2];
        i32 masters[2];
        SpindleSyncErrors errors; // of the second path, which has the second spindle
    } cases[] = {{{0, 0}, {0, 0}, {0, 0, 0}}, {{0, 3}, {0, 0}, {10, 20, 21}}, {{3, 3}, {1, 1}, {20, 10, 21}}};
    for (const auto& c : cases) {
        machine.controller.set<u32>(30, 0, c.modes[0], c.modes[1]);
        for (u32 i = 0; i < 2; ++i) machine.controller.set<i32>(3, 8 * i + 4, c.masters[i]);
        SpindleSyncErrors errors{9, 9, 9};
        EXPECT_EQ(read_spindle_sync_errors(machine.record(), 1, errors), 0);
        EXPECT_EQ(errors.master, c.errors.master);
        EXPECT_EQ(errors.slave, c.errors.slave);
        EXPECT_EQ(errors.third, c.errors.third);
    }
}

} // namespace

} // namespace kalep
