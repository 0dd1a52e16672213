#include "cnc/offsets/work_shift.h"

#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using simulator::answer_of;
using test::Machine;

constexpr u32 ROWS = 93, SECOND_SETS = 170, BACKGROUND = 122;
constexpr f64 UNIT = 100'000; // of X and Z

// Path 2 is a lathe with the axes X and Z, the fourth and the fifth of the controller.
struct Lathe : Machine {
    explicit Lathe(const simulator::Setup& setup = {}) : Machine(setup)
    {
        EXPECT_EQ(cnc_setpath(handle(), 2), RC_OK);
        posted();
    }
};

} // namespace

TEST(WorkShift, HasTwoKindsInTwoSets)
{
    Lathe machine;
    const u16 h = machine.handle();
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(ROWS, 4, controller.table(ROWS, 0x100), 0, controller.table(ROWS, 0x400));
    controller.set<f64>(ROWS, 0x100 + 8 * 3, 1 * UNIT, 2 * UNIT);
    controller.set<f64>(ROWS, 0x200 + 8 * 3, 11 * UNIT, 12 * UNIT);
    controller.set<f64>(ROWS, 0x400 + 8 * 3, 21 * UNIT, 22 * UNIT);
    controller.set<f64>(ROWS, 0x500 + 8 * 3, 31 * UNIT, 32 * UNIT);
    controller.set<u16>(SECOND_SETS, 10, 0x100 / 8);
    controller.set<u32>(BACKGROUND, 0, controller.table(BACKGROUND, 0x100), 0x40);
    controller.set<f64>(BACKGROUND, 0x100 + 3 * 0x40, 41 * UNIT);
    controller.set<f64>(BACKGROUND, 0x100 + 4 * 0x40, 42 * UNIT);

    WorkShiftRecord shift{.reserved = 7};
    const auto x_and_z = [&](i16 result) {
        EXPECT_EQ(result, RC_OK);
        EXPECT_EQ(shift.reserved, 7);
        EXPECT_EQ(shift.axis, -1);
        return std::vector<i32>{shift.data[0], shift.data[1]};
    };
    EXPECT_EQ(x_and_z(cnc_rdwkcdshft(h, -1, 12, &shift)), (std::vector<i32>{1, 2}));
    EXPECT_EQ(x_and_z(cnc_rdwkcdshft2(h, -1, 12, 1, &shift)), (std::vector<i32>{11, 12}));
    EXPECT_EQ(x_and_z(cnc_rdwkcdshft3(h, 1, -1, 12, &shift)), (std::vector<i32>{11, 12}));
    EXPECT_EQ(x_and_z(cnc_rdwkcdsfms(h, -1, 12, &shift)), (std::vector<i32>{21, 22}));
    EXPECT_EQ(x_and_z(cnc_rdwkcdsfms2(h, -1, 12, 1, &shift)), (std::vector<i32>{31, 32}));
    EXPECT_EQ(x_and_z(cnc_rdwkcdsfms3(h, 1, -1, 12, &shift)), (std::vector<i32>{31, 32}));
    EXPECT_EQ(x_and_z(cnc_rdwkcdshft_bg(h, -1, 12, &shift)), (std::vector<i32>{41, 42}));
    EXPECT_EQ(cnc_rdwkcdshft(h, 2, 8, &shift), RC_OK);
    EXPECT_EQ(shift.data[0], 2);

    WorkShift64Record exact{.data = {{0, 0, 7}}};
    EXPECT_EQ(cnc_rdwkcdshft64(h, 0, -1, 39, &exact), RC_LENGTH);
    EXPECT_EQ(cnc_rdwkcdshft64(h, 0, -1, 40, &exact), RC_OK);
    EXPECT_EQ(exact.data[1].value, 2);
    EXPECT_EQ(exact.data[1].decimals, 3);
    EXPECT_EQ(exact.data[0].reserved, 7);
    EXPECT_EQ(cnc_rdwkcdsfms64(h, 1, 1, 24, &exact), RC_OK);
    EXPECT_EQ(exact.data[0].value, 31);

    controller.set<u16>(SECOND_SETS, 10, 0xFFFF);
    EXPECT_EQ(cnc_rdwkcdshft2(h, 1, 8, 1, &shift), RC_NO_OPTION);
}

TEST(WorkShift, IsSentWithItsSetAmongTheFlags)
{
    Lathe machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown({});
    const WorkShiftRecord all{.axis = -1, .data = {10, -20}}, z{.axis = 2, .data = {30}};
    machine.expect(cnc_wrwkcdshft(h, 12, &all), "2073(path 2, type 6) 10 3 0 0 -20 3 0 1");
    machine.expect(cnc_wrwkcdshft2(h, 1, 8, &z), "2073(path 2, flags 20, type 6) 30 3 0 1");
    machine.expect(cnc_wrwkcdshft3(h, 1, 8, &z), "2073(path 2, flags 20, type 6) 30 3 0 1");
    machine.expect(cnc_wrwkcdsfms(h, 8, &z), "20E8(path 2, type 6) 30 3 0 1");

    machine.record().options[OPTION_WRITE_FLAG] = 1;
    machine.expect(cnc_wrwkcdsfms2(h, 0, 8, &z), "20E8(path 2, flags 40, type 6) 30 3 0 1");
    machine.expect(cnc_wrwkcdsfms3(h, 1, 8, &z), "20E8(path 2, flags 60, type 6) 30 3 0 1");

    const WorkShift64Record exact{.axis = -1, .data = {{0.5, 4}, {2, -1}}};
    machine.expect(cnc_wrwkcdshft64(h, 0, 40, &exact), "", RC_NO_OPTION);
    machine.record().node_work_area->config.function64_gate = 1;
    machine.expect(cnc_wrwkcdshft64(h, 0, 40, &exact),
                   "2073(path 2, flags 40, type 9) 0.5 4 0 0 0 2 3 0 0 1");
    machine.expect(cnc_wrwkcdsfms64(h, 1, 40, &exact),
                   "20E8(path 2, flags 60, type 9) 0.5 4 0 0 0 2 3 0 0 1");
}

TEST(WorkShift, KnowsTheAlternativeNumbering)
{
    Lathe machine;
    const u16 h = machine.handle();
    simulator::Controller& controller = machine.controller;
    controller.answer_unknown({});
    controller.set<i32>(264, 4 * 32, 1, 4, 0); // Y of path 1, Z and X
    controller.set<u32>(265, 4, 3);
    controller.set<u32>(2, 4, 0x20); // Y has four decimals
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;
    const WorkShiftRecord y{.axis = 1, .data = {10}};
    machine.expect(cnc_wrwkcdshft(h, 8, &y), "", RC_UNKNOWN); // nothing tells of changes
    controller.set<u32>(263, 0, 1);
    machine.expect(cnc_wrwkcdshft(h, 8, &y), "2236(path 2, type 6) 10 4 0 0");

    // The other requests know the standard one only.
    machine.record().node_work_area->config.function64_gate = 1;
    machine.expect(cnc_wrwkcdsfms(h, 8, &y), "", RC_ATTRIBUTE); // not of this path
    controller.set<i32>(264, 4 * 32, 4, 3, -1);
    controller.set<u32>(265, 4, 2);
    const WorkShiftRecord z{.axis = 1, .data = {10}};
    const WorkShift64Record exact{.axis = 1, .data = {{0.5, -1}}};
    machine.expect(cnc_wrwkcdsfms(h, 8, &z), "20E8(path 2, type 6) 10 3 0 1");
    machine.expect(cnc_wrwkcdshft64(h, 0, 24, &exact), "2073(path 2, type 9) 0.5 3 0 0 1");
    machine.expect(cnc_wrwkcdsfms64(h, 0, 24, &exact), "20E8(path 2, type 9) 0.5 3 0 0 1");
}

TEST(WorkShift, ChecksItsArguments)
{
    Lathe machine;
    const u16 h = machine.handle();
    WorkShiftRecord shift{.axis = 1};
    EXPECT_EQ(cnc_rdwkcdshft(h, 1, 8, &shift), RC_NO_OPTION); // the kernel has no such table
    EXPECT_EQ(cnc_rdwkcdshft_bg(h, 1, 8, &shift), RC_NO_OPTION);
    machine.controller.table(ROWS);
    const struct {
        i16 set, axis, length, read, written;
    } cases[] = {
        {0, 0, 12, RC_ATTRIBUTE, RC_ATTRIBUTE}, {0, 3, 12, RC_ATTRIBUTE, RC_ATTRIBUTE},
        {0, -1, 11, RC_LENGTH, RC_LENGTH},      {2, 1, 8, RC_DATA, RC_DATA},
        {-1, 1, 8, RC_DATA, RC_DATA},
    };
    for (const auto& [set, axis, length, read, written] : cases) {
        shift.axis = axis;
        EXPECT_EQ(cnc_rdwkcdshft2(h, axis, length, set, &shift), read) << set << ", " << axis;
        EXPECT_EQ(cnc_wrwkcdshft2(h, set, length, &shift), written) << set << ", " << axis;
    }
    EXPECT_EQ(machine.record().detail_error, 100);

    EXPECT_EQ(cnc_setpath(h, 1), RC_OK); // a mill
    EXPECT_EQ(cnc_rdwkcdshft(h, 1, 8, &shift), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_rdwkcdshft_bg(h, 1, 8, &shift), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_wrwkcdsfms(h, 8, &shift), RC_NOT_AVAILABLE);
}

TEST(WorkShift, TellsItsLimits)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x107B, answer_of<i32>({-100, 3, 1, 0, 200, 4, 2}));
    OffsetLimitRecord limits;
    machine.expect(cnc_wksft_rnge(h, 3, &limits), "107B(2)");
    EXPECT_EQ(limits.second_limit, 200);
    machine.expect(cnc_wksft_rnge(h, 4, &limits), "", RC_ATTRIBUTE);

    OffsetLimit64Record exact;
    machine.expect(cnc_wksft_rnge64(h, 3, &exact), "", RC_NO_OPTION);
    machine.record().node_work_area->config.function64_gate = 1;
    machine.controller.answer(
        0x107B, answer_of<u32>({0, 0x3FF00000, 3, 0, 1, 0, 0, 0x40000000, 4, 0, 2, 0}, DATA_MONITORS));
    machine.expect(cnc_wksft_rnge64(h, 3, &exact), "107B(2)");
    EXPECT_EQ(exact.first_limit, 1);
    EXPECT_EQ(exact.second_limit, 2);
    EXPECT_EQ(exact.decimals, 4); // of the second one
    EXPECT_EQ(exact.attributes, 3);
}

} // namespace kalep
