#include "cnc/servo/bus_settings.h"

#include <cstddef>

#include "cnc/servo/bus_rows.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

static_assert(sizeof(VlnkAmpRow) == 42 && offsetof(VlnkAmpRow, value) == 38);
static_assert(sizeof(VlnkPlsmodRow) == 60 && offsetof(VlnkPlsmodRow, values) == 4);
static_assert(sizeof(VlnkAxisRow) == 32 && offsetof(VlnkAxisRow, settings) == 16);
static_assert(sizeof(VlnkMainteRow) == 58 && offsetof(VlnkMainteRow, words) == 48);
static_assert(sizeof(VlnkInfo) == 34);
static_assert(sizeof(QvlkAsSvAxisRow) == 36 && offsetof(QvlkAsSvAxisRow, settings) == 16);

// Line 1 has 100 amplifiers and 60 pulse modules, line 2 has 3 and none. There are 60 axes.
struct BusMachine : Machine {
    BusMachine()
    {
        std::vector<u16> lines = {2, 100, 60, 3, 0};
        lines.resize(17);
        controller.answer(0x1067, answer_of(lines, DATA_BYTES));
        record().node_work_area->system.ctrl_axes = 60;
        controller.answer_unknown({});
    }
};

TEST(ServoBusSettings, AreReadUpToTheLastRow)
{
    BusMachine machine;
    const test::BusList lists[] = {
        {"amplifiers", 0x1063, 42,
         [](u16 h, i16 start, i16* count, void* rows) {
             return cnc_rdvlnk_amp(h, 1, start, count, static_cast<VlnkAmpRow*>(rows));
         },
         100, 96,
         "1063(5, 22, 1); 1063(27, 22, 1); 1063(49, 22, 1); 1063(71, 7, 1); 1063(78, 22, 1); "
         "1063(100, 1, 1)"},
        {"pulse modules", 0x1064, 60,
         [](u16 h, i16 start, i16* count, void* rows) {
             return cnc_rdvlnk_plsmod(h, 1, start, count, static_cast<VlnkPlsmodRow*>(rows));
         },
         100, 56, "1064(5, 16, 1); 1064(21, 16, 1); 1064(37, 16, 1); 1064(53, 3, 1); 1064(56, 5, 1)"},
        {"axes",
         0x1065,
         32,
         [](u16 h, i16 start, i16* count, void* rows) {
             return cnc_rdvlnk_axis(h, start, count, static_cast<VlnkAxisRow*>(rows));
         },
         100,
         56,
         "1065(5, 30); 1065(35, 26)",
         {2, 3, 30, 31}},
        {"maintenance",
         0x1066,
         58,
         [](u16 h, i16 start, i16* count, void* rows) {
             return cnc_rdvlnk_mainte(h, start, count, static_cast<VlnkMainteRow*>(rows));
         },
         100,
         56,
         "1066(5, 16); 1066(21, 16); 1066(37, 16); 1066(53, 4); 1066(57, 4)",
         {2, 3}},
    };
    for (const test::BusList& list : lists) expect_rows(machine, list);
}

TEST(ServoBusSettings, EndWhereTheControllerHasNoMoreRows)
{
    BusMachine machine;
    const u16 handle = machine.handle();
    const struct {
        u32 there;
        i16 refusal, result, count;
        i16 body_result;
        u32 body_count;
    } cases[] = {{30, RC_NUMBER, RC_OK, 30, RC_OK, 30},
                 {44, RC_NUMBER, RC_OK, 44, RC_OK, 44},
                 {73, RC_NUMBER, RC_OK, 73, RC_OK, 73},
                 {0, RC_NUMBER, RC_NUMBER, 90, RC_NUMBER, 0},
                 {44, RC_DATA, RC_DATA, 90, RC_DATA, 44}};
    for (const auto& c : cases) {
        machine.controller.on(0x1063, [&](const KernelQueueEntry& entry) {
            const u32 left = c.there + 1 - std::min(entry.arg1, c.there + 1);
            return left ? answer_of(std::vector<VlnkAmpRow>(std::min(left, entry.arg2))) : refused(c.refusal);
        });
        VlnkAmpRow rows[90];
        i16 count = 90;
        EXPECT_EQ(cnc_rdvlnk_amp(handle, 1, 1, &count, rows), c.result);
        EXPECT_EQ(count, c.count);
        u32 room = 90;
        EXPECT_EQ(cnc_rdvlnk_amp_impl(machine.record(), 1, 1, &room, rows), c.body_result);
        EXPECT_EQ(room, c.body_count);
    }
}

TEST(ServoBusSettings, NeedALineAndANumberThatExist)
{
    BusMachine machine;
    const u16 handle = machine.handle();
    const struct {
        i16 line, start, count, result;
    } cases[] = {{0, 1, 1, RC_ATTRIBUTE}, {3, 1, 1, RC_ATTRIBUTE}, {-1, 1, 1, RC_ATTRIBUTE},
                 {2, 0, 1, RC_NUMBER},    {2, 4, 1, RC_NUMBER},    {2, -1, 1, RC_NUMBER},
                 {0, 0, 0, RC_LENGTH},    {2, 1, -1, RC_LENGTH}};
    VlnkAmpRow rows[1];
    const u16 numbers[1]{};
    for (const auto& c : cases) {
        i16 count = c.count;
        machine.expect(cnc_rdvlnk_amp(handle, c.line, c.start, &count, rows), "", c.result);
        EXPECT_EQ(count, c.count);
        machine.expect(cnc_wrvlnk_axis_num(handle, c.line, c.start, c.count, numbers), "", c.result);
    }
    VlnkPlsmodRow module;
    VlnkAxisRow axis{};
    i16 count = 1;
    machine.expect(cnc_rdvlnk_plsmod(handle, 2, 1, &count, &module), "", RC_NUMBER); // it has none
    machine.expect(cnc_rdvlnk_axis(handle, 61, &count, &axis), "", RC_NUMBER);
    machine.expect(cnc_wrvlnk_axis(handle, 61, 0, 1, &axis), "", RC_NUMBER);
    machine.expect(cnc_wrvlnk_axis(handle, 61, 0, 0, &axis), "", RC_LENGTH);

    // Remote clients call the bodies alone.
    u32 none = 0;
    EXPECT_EQ(cnc_rdvlnk_axis_impl(machine.record(), 1, &none, &axis), RC_LENGTH);
    EXPECT_EQ(cnc_wrvlnk_axis_num_impl(machine.record(), 1, 1, 0, numbers), RC_LENGTH);
    EXPECT_EQ(cnc_wrvlnk_axis_impl(machine.record(), 1, 0, 0, &axis), RC_LENGTH);
}

TEST(ServoBusSettings, TellTheLinesOfTheBus)
{
    BusMachine machine;
    VlnkInfo info;
    std::memset(&info, 0x77, sizeof info);
    machine.expect(cnc_rdvlnk_info(machine.handle(), &info), "");
    EXPECT_EQ(info.line_count, 2);
    EXPECT_EQ(info.lines[0].amplifiers, 100);
    EXPECT_EQ(info.lines[0].pulse_modules, 60);
    EXPECT_EQ(info.lines[1].amplifiers, 3);
    EXPECT_EQ(info.lines[1].pulse_modules, 0);
    EXPECT_EQ(info.lines[2].amplifiers, 0x7777);
}

TEST(ServoBusSettings, KnowNoLineWhenTheControllerReportsNone)
{
    Machine machine;
    VlnkInfo info{7, {{8, 9}}};
    machine.expect(cnc_rdvlnk_info(machine.handle(), &info), "");
    EXPECT_EQ(info.line_count, 0);
    EXPECT_EQ(info.lines[0].amplifiers, 8);
    for (const i16 line : {1, 8}) {
        VlnkAmpRow row;
        i16 count = 1;
        machine.expect(cnc_rdvlnk_amp(machine.handle(), line, 1, &count, &row), "", RC_ATTRIBUTE);
    }
}

TEST(ServoBusSettings, AreWrittenInPieces)
{
    BusMachine machine;
    const u16 handle = machine.handle();
    const std::vector<u16> numbers(2000, 0xFFFE);
    // What is beyond the last amplifier is left out.
    machine.expect(cnc_wrvlnk_axis_num(handle, 1, 41, 2000, numbers.data()),
                   "207C(41, 32, 1) 65534*32; 207C(73, 28, 1) 65534*28");
    machine.expect(cnc_wrqvlk_as_axis_num(handle, 3, 5, 70, numbers.data()),
                   "21ED(5, 32, 3) 65534*32; 21ED(37, 32, 3) 65534*32; 21ED(69, 6, 3) 65534*6");
    const u16 two[] = {7, 8};
    machine.expect(cnc_wrqvlk_as_spdl_num(handle, 0, 1, 2, two), "21EF(1, 2) 7 8");

    // A refusal ends the write, whatever it is.
    machine.controller.on(0x21ED, [](const KernelQueueEntry& entry) {
        return entry.arg1 == 37 ? refused(RC_NUMBER) : simulator::Answer{};
    });
    machine.expect(cnc_wrqvlk_as_axis_num(handle, 3, 5, 70, numbers.data()),
                   "21ED(5, 32, 3) 65534*32; 21ED(37, 32, 3) 65534*32", RC_NUMBER);
}

TEST(ServoBusSettings, OfAxesAreSentWithoutWhatCannotBeSet)
{
    BusMachine machine;
    const u16 handle = machine.handle();
    const std::vector<VlnkAxisRow> axes(40, {1, {2, 2}, {3, 3, 3}, {}, {4, 4}});
    machine.expect(cnc_wrvlnk_axis(handle, 1, -2, 32, axes.data()),
                   "207D(1, -2, 30) 0*480; 207D(31, -2, 2) 0*32", "u16"_record);
    VlnkAxisRow axis = axes[0];
    std::ranges::copy(std::vector{1, 2, 3, 4, 5, 6, 7}, axis.settings);
    machine.expect(cnc_wrvlnk_axis(handle, 60, 9, 1, &axis), "207D(60, 9, 1) 0*8 1 2 3 4 5 6 7 0",
                   "u16"_record);
    machine.expect(cnc_wrvlnk_axis(handle, 60, 9, 40, axes.data()), "207D(60, 9, 1) 0*16", "u16"_record);

    const std::vector<QvlkAsSvAxisRow> servos(30, {1, 2, 3, {4, 5}, {}});
    machine.expect(cnc_wrqvlk_as_sv_axis(handle, 1, -2, 30, servos.data()),
                   "21F0(1, 14, -2) 0*252; 21F0(15, 14, -2) 0*252; 21F0(29, 2, -2) 0*36", "u16"_record);
    const QvlkAsSvAxisRow servo{1, 2, 3, {4, 5}, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}};
    machine.expect(cnc_wrqvlk_as_sv_axis(handle, 5, 0, 1, &servo), "21F0(5, 1) 0*8 1 2 3 4 5 6 7 8 9 10",
                   "u16"_record);
}

TEST(ServoBusSettings, OfTheSecondGenerationCheckTheirNumbers)
{
    Machine machine;
    const u16 handle = machine.handle();
    const u16 numbers[1]{};
    const QvlkAsSvAxisRow servo{};
    const struct {
        i16 line, start, count, result;
    } cases[] = {{-1, 0, 0, RC_ATTRIBUTE}, {0, 0, 0, RC_NUMBER}, {0, 1, 0, RC_LENGTH}};
    for (const auto& c : cases) {
        machine.expect(cnc_wrqvlk_as_axis_num(handle, c.line, c.start, c.count, numbers), "", c.result);
        machine.expect(cnc_wrqvlk_as_spdl_num(handle, c.line, c.start, c.count, numbers), "", c.result);
    }
    machine.expect(cnc_wrqvlk_as_sv_axis(handle, 0, 0, 0, &servo), "", RC_LENGTH);
    machine.expect(cnc_wrqvlk_as_sv_axis(handle, 0, 0, 1, &servo), "", RC_NUMBER);
}

TEST(ServoBusSettings, Act)
{
    BusMachine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x10F2, answer_of<u16>({0x1234}, DATA_BYTES));
    u16 value = 0;
    machine.expect(cnc_rdqvlk_as_hrv(handle, &value), "10F2()");
    EXPECT_EQ(value, 0x1234);
    machine.expect(cnc_wrqvlk_as_hrv(handle, 0xFFFE), "21EE(65534)");
    machine.expect(cnc_vlnk_autoset(handle, -2), "207E(-2)");
    machine.expect(cnc_vlnk_reset(handle, 3), "207F(3)");
    machine.expect(cnc_qvlk_autoset(handle), "21F1()");
    machine.expect(cnc_qvlk_reset(handle), "21F2()");
}

} // namespace
