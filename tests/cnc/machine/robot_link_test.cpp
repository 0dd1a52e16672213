#include <gtest/gtest.h>

#include <kalep/robot.h>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

// Answers as many records as are asked for, but no more than there are. Each begins with its number.
template <typename Record>
simulator::Handler records_from(u32 KernelQueueEntry::* first, u32 KernelQueueEntry::* wanted, u32 there)
{
    return [=](const KernelQueueEntry& entry) {
        std::vector<Record> records(std::min(entry.*wanted, there - std::min(there, entry.*first)));
        for (u32 i = 0; i < records.size(); ++i)
            *reinterpret_cast<u8*>(&records[i]) = static_cast<u8>(entry.*first + i);
        return answer_of(records);
    };
}

simulator::Answer page()
{
    return answer_of(std::vector<u8>(1984, 0x11));
}

u16 detail_of(u16 handle)
{
    DetailErrorRecord detail;
    EXPECT_EQ(cnc_getdtailerr(handle, &detail), RC_OK);
    return detail.error;
}

} // namespace

TEST(RobotSignals, AreReadInPieces)
{
    Machine machine;
    const u16 h = machine.handle();
    RoboSignalRecord signals[33] = {};
    const auto read = [&](u8 selector, i8 kind, u16 start, u16 count) {
        const i16 result = cnc_robo_rdsignals(h, selector, kind, start, &count, signals);
        return std::pair(result, count);
    };
    const auto answer = [&](u32 there) {
        machine.controller.on(
            0x21D3, records_from<RoboSignalRecord>(&KernelQueueEntry::arg1, &KernelQueueEntry::arg2, there));
    };
    answer(216);
    EXPECT_EQ(read(1, 5, 100, 32), (std::pair<i16, u16>(RC_OK, 32)));
    EXPECT_EQ(machine.posted(), "21D3(100, 24, 65541); 21D3(124, 8, 65541)");
    EXPECT_EQ(signals[31].bytes[0], 131);
    answer(110);
    EXPECT_EQ(read(0, 5, 100, 32), (std::pair<i16, u16>(RC_OK, 10)));
    EXPECT_EQ(machine.posted(), "21D3(100, 24, 5)");

    signals[4].bytes[0] = 77;
    machine.controller.answer(0x21D3, page());
    EXPECT_EQ(read(0, 3, 0, 4), (std::pair<i16, u16>(RC_OK, 4)));
    EXPECT_EQ(signals[3].data[75], 0x11);
    EXPECT_EQ(signals[4].bytes[0], 77);

    machine.controller.on(0x21D3, [](const KernelQueueEntry& entry) { //
        return entry.arg1 == 0 ? page() : refused(RC_MODE);
    });
    EXPECT_EQ(read(0, 5, 0, 32), (std::pair<i16, u16>(RC_MODE, 24)));
    machine.posted();

    const struct {
        u8 selector;
        i8 kind;
        u16 start, count;
        i16 result;
    } refusals[] = {
        {2, 0, 300, 0, RC_ATTRIBUTE}, {2, 8, 300, 0, RC_ATTRIBUTE}, {0, -1, 0, 1, RC_ATTRIBUTE},
        {2, 5, 216, 0, RC_NUMBER},    {2, 5, 215, 0, RC_LENGTH},    {2, 5, 0, 33, RC_LENGTH},
        {2, 7, 15, 17, RC_LENGTH},    {2, 7, 15, 16, RC_DATA},
    };
    for (const auto& row : refusals) {
        const std::pair<i16, u16> wanted(row.result, row.count);
        EXPECT_EQ(read(row.selector, row.kind, row.start, row.count), wanted)
            << int{row.kind} << ' ' << row.start;
    }
    EXPECT_EQ(machine.posted(), "");
}

TEST(RobotSignals, GetTheirNamesInPieces)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<RoboSignalName> names(33);
    for (u32 i = 0; i < names.size(); ++i) std::ranges::fill_n(names[i].text, 75, 'A' + i);
    const auto write = [&](i8 kind, u16 start, u16 count) {
        const i16 result = cnc_robo_wrsignalname(h, kind, start, &count, names.data());
        return std::pair(result, count);
    };
    const auto taken = [](u32 names) {
        return simulator::Answer{.type = DATA_BYTES, .length = static_cast<i16>(76 * names)};
    };

    // The names of the first piece that weren't taken don't keep the second one back.
    machine.controller.on(0x21CD,
                          [=](const KernelQueueEntry& entry) { return taken(entry.arg1 == 7 ? 20 : 4); });
    EXPECT_EQ(write(6, 7, 30), (std::pair<i16, u16>(RC_OK, 24)));
    ASSERT_EQ(machine.controller.posted.size(), 2u);
    const auto& second = machine.controller.posted[1];
    EXPECT_EQ(second.entry.arg1, 33u);
    EXPECT_EQ(second.entry.arg2, 4u);
    EXPECT_EQ(second.entry.arg3, 6u);
    const auto sent = second.data<RoboSignalName>();
    ASSERT_EQ(sent.size(), 4u);
    for (u32 i = 0; i < 4; ++i) EXPECT_STREQ(sent[i].text, names[26 + i].text);

    machine.controller.on(0x21CD, [=](const KernelQueueEntry& entry) { //
        return entry.arg1 == 7 ? taken(0) : refused(RC_PROTECTED);
    });
    EXPECT_EQ(write(6, 7, 30), (std::pair<i16, u16>(RC_PROTECTED, 0)));
    machine.posted();

    names[1].text[75] = 'x';
    EXPECT_EQ(write(6, 0, 2), (std::pair<i16, u16>(RC_DATA, 2)));
    EXPECT_EQ(write(7, 0, 1), (std::pair<i16, u16>(RC_ATTRIBUTE, 1)));
    EXPECT_EQ(write(8, 0, 1), (std::pair<i16, u16>(RC_ATTRIBUTE, 1)));
    EXPECT_EQ(write(1, 24, 1), (std::pair<i16, u16>(RC_NUMBER, 1)));
    EXPECT_EQ(write(1, 0, 25), (std::pair<i16, u16>(RC_LENGTH, 25)));
    EXPECT_EQ(write(1, 0, 0), (std::pair<i16, u16>(RC_LENGTH, 0)));
    EXPECT_EQ(machine.posted(), "");
}

TEST(RobotSignals, AreWrittenAndCleared)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown({});
    RoboSignalRecord signals[17] = {{{1, 2}, 3, {4}}, {{5, 6}, 7, {8}}};
    constexpr RecordLayout SIGNAL = "2*u8 u16 u8 75*x8"_record;
    machine.expect(cnc_robo_wrsignals2(h, 2, 255, 2, signals), "227B(2, 255, 2) 1 2 3 4 5 6 7 8", SIGNAL);
    machine.expect(cnc_robo_clrsignals(h), "227C()");

    machine.controller.answer(0x227A, page());
    u16 count = 16;
    machine.expect(cnc_robo_rdsignals2(h, 1, 1, 3, &count, signals), "227A(1, 3, 16)");
    EXPECT_EQ(count, 16);
    EXPECT_EQ(signals[15].word, 0x1111);
    EXPECT_EQ(signals[16].word, 0);

    const struct {
        i8 kind;
        u16 start, count;
        i16 result;
    } refusals[] = {{0, 0, 1, RC_ATTRIBUTE},
                    {3, 0, 1, RC_ATTRIBUTE},
                    {1, 256, 0, RC_NUMBER},
                    {1, 0, 0, RC_LENGTH},
                    {1, 0, 17, RC_LENGTH}};
    for (const auto& row : refusals) {
        machine.record().detail_error = 7;
        machine.expect(cnc_robo_wrsignals2(h, row.kind, row.start, row.count, signals), "", row.result);
        EXPECT_EQ(detail_of(h), 0);
        machine.record().detail_error = 7;
        count = row.count;
        machine.expect(cnc_robo_rdsignals2(h, 0, row.kind, row.start, &count, signals), "", row.result);
        EXPECT_EQ(detail_of(h), 0);
    }
    machine.expect(cnc_robo_rdsignals2(h, 2, 0, 0, &count, signals), "", RC_DATA);
}

TEST(RobotSignals, AreSelected)
{
    constexpr RecordLayout SELECTED = "i8 u8 u16"_record;
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x10E3, page());
    RoboSelectedSignal signals[17] = {};
    u16 count = 16;
    machine.expect(cnc_robo_rdselectedsignals(h, 15, &count, signals), "10E3(15, 16)");
    EXPECT_EQ(count, 16);
    EXPECT_EQ(signals[15].number, 0x1111);
    EXPECT_EQ(signals[16].number, 0);
    for (const auto& [number, wanted, result] :
         {std::tuple<u16, u16, i16>{16, 0, RC_NUMBER}, {0, 0, RC_LENGTH}, {0, 17, RC_LENGTH}}) {
        count = wanted;
        machine.expect(cnc_robo_rdselectedsignals(h, number, &count, signals), "", result);
        machine.expect(cnc_robo_wrselectedsignals(h, number, &count, signals), "", result);
    }

    machine.controller.answer(0x21D2, {.type = DATA_BYTES, .length = 4});
    const RoboSelectedSignal good[] = {{0, 9, 256}, {2, 0, 24}, {4, 0, 8}, {6, 0, 256}};
    count = 4;
    machine.expect(cnc_robo_wrselectedsignals(h, 3, &count, good), "21D2(3, 4) 0 9 256 2 0 24 4 0 8 6 0 256",
                   SELECTED);
    EXPECT_EQ(count, 1);

    for (const auto& [wrong, detail] : {std::pair<RoboSelectedSignal, u16>{{7, 0, 300}, 1},
                                        {{-1, 0, 1}, 1},
                                        {{1, 0, 25}, 2},
                                        {{3, 0, 9}, 2},
                                        {{5, 0, 257}, 2}}) {
        const RoboSelectedSignal sent[] = {{0, 0, 0}, wrong};
        count = 2;
        machine.expect(cnc_robo_wrselectedsignals(h, 0, &count, sent), "", RC_DATA);
        EXPECT_EQ(detail_of(h), detail);
    }
}

TEST(RobotGroups, AreListedInPieces)
{
    Machine machine;
    const u16 h = machine.handle();
    RoboGroupListEntry groups[17] = {};
    const auto answer = [&](u32 there) {
        machine.controller.on(0x21D5, records_from<RoboGroupListEntry>(&KernelQueueEntry::arg1,
                                                                       &KernelQueueEntry::arg2, there));
    };
    answer(16);
    u16 count = 16;
    machine.expect(cnc_robo_rdgrouplist(h, 2, &count, groups), "21D5(2, 6); 21D5(8, 6); 21D5(14, 4)");
    EXPECT_EQ(count, 14);
    EXPECT_EQ(groups[13].data[0], 15);
    answer(10);
    count = 16;
    machine.expect(cnc_robo_rdgrouplist(h, 0, &count, groups), "21D5(0, 6); 21D5(6, 6)");
    EXPECT_EQ(count, 10);

    machine.controller.on(0x21D5, [](const KernelQueueEntry& entry) { //
        return entry.arg1 == 0 ? page() : refused(RC_MODE);
    });
    count = 16;
    machine.expect(cnc_robo_rdgrouplist(h, 0, &count, groups), "21D5(0, 6); 21D5(6, 6)", RC_MODE);
    EXPECT_EQ(count, 16);
    count = 17;
    machine.expect(cnc_robo_rdgrouplist(h, 0, &count, groups), "", RC_LENGTH);
    machine.expect(cnc_robo_rdgrouplist(h, 16, &count, groups), "", RC_NUMBER);
}

TEST(RobotGroups, AreWritten)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown({});
    RoboGroupRecord group{.byte = 1};
    std::ranges::fill_n(group.text1, 212, 'a');
    std::ranges::fill_n(group.text2, 32, 'b');
    machine.expect(cnc_robo_wrgroup(h, 15, &group),
                   "21CF(15) 1 " + std::string(212, 'a') + " " + std::string(32, 'b'), "u8 t213 t33"_record);
    machine.expect(cnc_robo_wrgroup(h, 16, &group), "", RC_NUMBER);
    group.text2[32] = 'b';
    machine.expect(cnc_robo_wrgroup(h, 0, &group), "", RC_DATA);
    EXPECT_EQ(detail_of(h), 3);
    group.text1[212] = 'a';
    machine.expect(cnc_robo_wrgroup(h, 0, &group), "", RC_DATA);
    EXPECT_EQ(detail_of(h), 2);
}

// All paths must stand in the right mode. The last one is looked at first.
TEST(RobotGroups, AreSelectedWhileTheMachineStands)
{
    constexpr u32 STATUS = 1, ROW = 2 * 44, MODE = 12, RUN_STATE = 20; // of the last path
    Machine machine({.paths = 3});
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.answer_unknown({});
    controller.set<i32>(STATUS, MODE, 2);
    controller.set<i32>(STATUS, ROW + MODE, 3);
    machine.expect(cnc_robo_selectgroup(h, 15), "21D0(15)");
    EXPECT_EQ(controller.count(0x21D0), 0);
    machine.expect(cnc_robo_selectgroup(h, 16), "", RC_NUMBER);

    controller.set<i32>(STATUS, RUN_STATE, 2);
    machine.expect(cnc_robo_selectgroup(h, 0), "", RC_REJECTED);
    controller.set<i32>(STATUS, ROW + MODE, 1);
    machine.expect(cnc_robo_selectgroup(h, 0), "", RC_MODE);
    controller.set<i32>(STATUS, ROW + RUN_STATE, 2);
    machine.expect(cnc_robo_selectgroup(h, 0), "", RC_REJECTED);
}

TEST(RobotGroups, AreNotSelectedWhenAPathIsUnknown)
{
    Machine machine;
    machine.controller.remove_table(1);
    machine.expect(cnc_robo_selectgroup(machine.handle(), 0), "", RC_UNKNOWN);
}

TEST(RobotAlarmMessages, AreReadAndWritten)
{
    Machine machine;
    const u16 h = machine.handle();
    RoboAlarmMessage messages[5] = {{"Door open"}, {"Gripper"}};
    machine.controller.answer(0x21CE, {.type = DATA_BYTES, .length = 152});
    u16 count = 2;
    machine.expect(cnc_robo_wralmmsg(h, 3, &count, messages), "21CE(3, 2) Door open[152] Gripper[152]");
    EXPECT_EQ(count, 1);
    std::ranges::fill(messages[0].text, 'x');
    machine.expect(cnc_robo_wralmmsg(h, 3, &count, messages), "", RC_DATA);

    machine.controller.answer(0x21D4, page());
    count = 4;
    machine.expect(cnc_robo_rdalmmsg(h, 0, &count, messages), "21D4(0, 4)");
    EXPECT_EQ(count, 4);
    EXPECT_EQ(messages[3].text[151], 0x11);
    EXPECT_EQ(messages[4].text[0], 0);
    for (const auto& [number, wanted, result] :
         {std::tuple<u16, u16, i16>{4, 0, RC_NUMBER}, {0, 0, RC_LENGTH}, {0, 5, RC_LENGTH}}) {
        count = wanted;
        machine.expect(cnc_robo_rdalmmsg(h, number, &count, messages), "", result);
        machine.expect(cnc_robo_wralmmsg(h, number, &count, messages), "", result);
    }
}

TEST(RobotSettings, AreCheckedWhereTheyAreWritten)
{
    constexpr RecordLayout SETTING = "3*(2*u8 u16) i8 3*u8 2*u16 4*u8"_record;
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown({});
    const RoboComSetting good{{{1, 2, 3}, {5, 3, 6}, {5, 12, 9}}, -1, {1, 2, 3}, {999, 999}, {4, 5, 6, 7}};
    const char* const sent = " 1 2 3 5 3 6 5 12 9 -1 1 2 3 999 999 4 5 6 7";
    machine.expect(cnc_robo_wrcomsetting(h, 0xFFFF, &good), std::string("21D1(65535)") + sent, SETTING);

    const struct {
        u16 detail, bit;
        RoboComSetting setting;
    } faults[] = {
        {1, 0, {{{6, 5}}}},
        {2, 0, {{{1, 3}}}},
        {4, 1, {{{}, {6, 5}}}},
        {5, 1, {{{}, {1, 2}}}},
        {7, 2, {{{}, {}, {6, 5}}}},
        {8, 2, {{{}, {}, {1, 2}}}},
        {10, 2, {{{}, {}, {1, 5}}, 8}},
        {11, 3, {.words = {1000, 0}}},
        {12, 4, {.words = {0, 1000}}},
    };
    for (const auto& [detail, bit, setting] : faults) {
        machine.expect(cnc_robo_wrcomsetting(h, 1 << bit, &setting), "", RC_DATA);
        EXPECT_EQ(detail_of(h), detail);
        EXPECT_EQ(cnc_robo_wrcomsetting(h, ~(1 << bit), &setting), RC_OK) << detail;
        machine.posted();
    }
    const RoboComSetting unused{.entries = {{0, 99}, {0, 99}, {0, 99}}, .byte = 8};
    EXPECT_EQ(cnc_robo_wrcomsetting(h, 7, &unused), RC_OK);
}

TEST(RobotSettings, AreRead)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x10E2, page());
    RoboComSetting settings[2] = {};
    machine.expect(cnc_robo_rdcomsetting(h, settings), "10E2()");
    EXPECT_EQ(settings[0].bytes2[3], 0x11);
    EXPECT_EQ(settings[1].entries[0].kind, 0);

    // Nobody knows how much room the caller has, so nothing is written but the answer.
    machine.controller.answer(0x1132, answer_of<u8>({1, 2, 3}));
    u8 properties[4] = {77, 77, 77, 77};
    machine.expect(cnc_robo_rdponprop(h, properties), "1132()");
    EXPECT_EQ(std::vector(properties, properties + 4), (std::vector<u8>{1, 2, 3, 77}));
}
