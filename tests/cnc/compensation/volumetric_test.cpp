#include <kalep/compensation.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

// Each value names its point and component.
void answer_points(Machine& machine)
{
    machine.controller.on(0x100D, [](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        std::vector<i32> values;
        for (u32 point = entry.arg2; point <= entry.arg3; ++point)
            for (i32 component = 1; component <= 3; ++component) values.push_back(10 * point + component);
        return answer_of(values);
    });
}

} // namespace

TEST(VolumetricCompensation, ReadsFromAComponentToAnother)
{
    Machine machine;
    const u16 h = machine.handle();
    answer_points(machine);
    i32 values[78] = {};
    VolcRecord range{.start_point = 1, .start_component = 2, .count = 3};
    machine.expect(cnc_rdvolc(h, &range, values), "100D(0, 1, 2) 0 0");
    EXPECT_EQ(range.end_point, 2);
    EXPECT_EQ(range.end_component, 1);
    EXPECT_EQ(std::vector<i32>(values, values + 4), (std::vector<i32>{12, 13, 21, 0}));
    range = {.start_point = 7, .start_component = 3, .end_point = 33, .end_component = 2, .mode = 1};
    EXPECT_EQ(cnc_rdvolc(h, &range, values), RC_OK);
    EXPECT_EQ(range.count, 78);
    EXPECT_EQ(values[77], 332);

    const struct {
        VolcRecord range;
        u16 detail;
    } wrong[] = {
        {{0, 1, 1, 1, 0, 1}, 1}, {{15626, 1, 15626, 1, 0, 1}, 1}, {{1, 4, 1, 1, 0, 1}, 2},
        {{2, 1, 1, 1, 0, 1}, 3}, {{1, 1, 1, 0, 0, 1}, 4},         {{1, 1, 27, 1, 0, 1}, 5},
        {{1, 3, 1, 2, 0, 1}, 5}, {{1, 1, 0, 0, 79, 0}, 5},        {{1, 1, 0, 0, 0, 0}, 5},
        {{1, 1, 1, 1, 1, 2}, 6}, {{15625, 2, 0, 0, 3, 0}, 5},
    };
    for (auto [range, detail] : wrong) {
        machine.posted();
        machine.expect(cnc_rdvolc(h, &range, values), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, detail);
    }
}

TEST(VolumetricCompensation, WritesPointByPoint)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x2014, 0x224F}) machine.controller.answer(command, {});
    const i32 values[] = {1, 2, 3, 4, 5};
    const struct {
        VolcRecord range;
        const char* requests;
    } cases[] = {
        {{5, 3, 7, 1, 0, 1}, "2014(5, 2, 2) 1; 2014(6, 0, 2) 2 3 4; 2014(7) 5"},
        {{5, 2, 5, 3, 0, 1}, "2014(5, 1, 2) 1 2"},
        {{5, 1, 5, 2, 0, 1}, "2014(5, 0, 1) 1 2"},
        {{5, 2, 6, 3, 0, 1}, "2014(5, 1, 2) 1 2; 2014(6, 0, 2) 3 4 5"},
        {{15625, 2, 0, 0, 2, 0}, "2014(15625, 1, 2) 1 2"},
    };
    for (auto [range, requests] : cases) machine.expect(cnc_wrvolc(h, &range, values), requests);
}

TEST(VolumetricCompensation, HasTwoPointsForARotaryOne)
{
    Machine machine;
    const u16 h = machine.handle();
    answer_points(machine);
    for (const u16 command : {0x2014, 0x224F}) machine.controller.answer(command, {});
    i32 values[480] = {};
    u32 count = 2;
    EXPECT_EQ(cnc_rdrotvolc(h, 3, &count, values), RC_OK);
    EXPECT_EQ(values[0], 51);
    EXPECT_EQ(values[11], 83);
    machine.posted();
    count = 1;
    machine.expect(cnc_wrrotvolc(h, 3, &count, values), "2014(5, 0, 2) 51 52 53; 2014(6, 0, 2) 61 62 63");
    count = 80;
    std::ranges::fill(values, 7);
    machine.expect(cnc_wrrotvolc2(h, 1, &count, values), "224F(1, 0, 2) 7*480");
    machine.expect(cnc_wrrotvolc(h, 1, &count, values), "", RC_DATA);
    count = 2;
    machine.expect(cnc_rdrotvolc(h, 7812, &count, values), "", RC_DATA);
}

TEST(VolumetricCompensation, TellsItsAmounts)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.set<i32>(19, 0, 1, -2, 3, 4, 5);
    i32 amounts[5] = {};
    EXPECT_EQ(cnc_rdvolccomp(h, amounts), RC_OK);
    EXPECT_EQ(std::to_array(amounts), (std::array{1, -2, 3, 0, 0}));
    machine.controller.set_parameters({{9827, simulator::BYTE, {0x80}}, {10796, simulator::BYTE, {0x80}}});
    EXPECT_EQ(cnc_rdvolccomp(h, amounts), RC_OK);
    EXPECT_EQ(amounts[4], 5);

    for (const u16 command : {0x20E1, 0x20E0, 0x302E, 0x302D}) machine.controller.answer(command, {});
    machine.expect(cnc_dvpunchvolc(h, 0), "20E1()");
    machine.expect(cnc_dvreadvolc(h, 0), "20E0()");
    machine.controller.set<u16>(153, 0, 1);
    machine.expect(cnc_dvpunchvolc(h, 0), "302E()");
    machine.expect(cnc_dvreadvolc(h, 0), "302D()");
}
