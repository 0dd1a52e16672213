#include "cnc/five_axis/data_3d.h"

#include <algorithm>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 AXES = 169; // a row for each kind

// Each value tells its command, kind and place: 2812 is the third one of kind 1.
simulator::Answer values(const KernelQueueEntry& entry)
{
    std::vector<u32> pairs;
    for (u32 i = 0; i <= entry.arg2; ++i) {
        pairs.push_back(100 * (entry.command == 0x0028 ? 28 : 29) + 10 * entry.arg3 + i);
        pairs.push_back(3);
    }
    return simulator::answer_of(pairs, DATA_PAIRS);
}

struct Machine3D : Machine {
    Machine3D()
    {
        for (const u16 command : {0x0028, 0x0029, 0x002A}) controller.on(command, values);
        controller.answer(0x2026, {});
        controller.set<u16>(AXES, 0, 0, 1, 2, 4, 3, 5, 6, 7, 8, 9);
        handle();
    }
};

} // namespace

TEST(Data3D, HasTheAxesOfItsValues)
{
    Machine3D machine;
    const u16 h = machine.handle();
    Tooltip3D tips[2];
    machine.expect(cnc_rd3dtooltip(h, tips), "0028(0, 4, 1); 0028(0, 4, 2)");
    EXPECT_EQ(std::vector(tips[0].axes, tips[0].axes + 5), (std::vector<u16>{0, 1, 2, 4, 3}));
    EXPECT_EQ(std::vector(tips[1].axes, tips[1].axes + 5), (std::vector<u16>{5, 6, 7, 8, 9}));
    EXPECT_EQ(std::vector(tips[1].data, tips[1].data + 5), (std::vector<i32>{2820, 2821, 2822, 2823, 2824}));

    // The controller is asked where its table has no axis. It may tell less than five.
    machine.controller.set<u16>(AXES, 2, NO_AXIS);
    machine.controller.answer(0x0027, simulator::answer_of<u32>({0x10004, 0xFFFF, 2, 1}));
    machine.expect(cnc_rd3dmovrlap(h, tips), "0027(0, 4, 1); 0029(0, 4, 1); 0029(0, 4, 2)");
    EXPECT_EQ(std::vector(tips[0].axes, tips[0].axes + 5), (std::vector<u16>{4, NO_AXIS, 2, 1, NO_AXIS}));
    EXPECT_EQ(tips[0].data[4], 2914);
}

TEST(Data3D, ShowsPulsesInAnOrderOfTheirOwn)
{
    Machine3D machine;
    Pulse3D pulses[2];
    i32 changes[2];
    machine.expect(cnc_rd3dpulse(machine.handle(), pulses), "002A(0, 5, 1); 002A(0, 5, 2)");
    EXPECT_EQ(std::vector(pulses[0].data, pulses[0].data + 5),
              (std::vector<i32>{2910, 2911, 2914, 2912, 2913}));
    EXPECT_EQ(pulses[1].data[2], 2924);
    machine.expect(cnc_rd3dofschg(machine.handle(), changes), "002A(0, 5, 1); 002A(0, 5, 2)");
    EXPECT_EQ(changes[0], 2915);
    EXPECT_EQ(changes[1], 2925);
}

TEST(Data3D, MayHaveOnlyTheFirstKind)
{
    Machine3D machine;
    const u16 h = machine.handle();
    i16 refusal = RC_NO_OPTION;
    const auto refuse_second = [&](const KernelQueueEntry& entry) {
        return entry.arg3 == 2 ? simulator::refused(refusal) : values(entry);
    };
    const auto read = [&](auto reader, auto old, i16 result) {
        decltype(old) records[2] = {old, old};
        EXPECT_EQ(reader(h, records), result);
        EXPECT_EQ(std::memcmp(&records[0], &old, sizeof old) == 0, result != RC_OK);
        EXPECT_EQ(std::memcmp(&records[1], &old, sizeof old), 0);
    };
    machine.controller.on(0x002A, refuse_second);
    read(cnc_rd3dpulse, Pulse3D{{7, 7, 7, 7, 7}}, RC_OK);
    read(cnc_rd3dofschg, 7, RC_OK);
    refusal = RC_REJECTED;
    read(cnc_rd3dpulse, Pulse3D{{7, 7, 7, 7, 7}}, RC_REJECTED);

    // Once the controller has told the axes, it has the kind, too.
    const Tooltip3D old{.data = {7}};
    refusal = RC_NO_OPTION;
    machine.controller.on(0x0028, refuse_second);
    read(cnc_rd3dtooltip, old, RC_NO_OPTION);
    machine.controller.set<u16>(AXES, 10, NO_AXIS);
    machine.controller.answer(0x0027, simulator::refused(RC_NO_OPTION));
    read(cnc_rd3dtooltip, old, RC_OK);
    machine.controller.set<u16>(AXES, 0, NO_AXIS);
    read(cnc_rd3dtooltip, old, RC_NO_OPTION);
}

TEST(Data3D, ClearsPulses)
{
    Machine3D machine;
    const u16 h = machine.handle();
    const struct {
        i16 which, result;
        const char* requests;
    } cases[] = {
        {1, RC_OK, "2026(0, 0, 1, type 5) 0 0"},
        {3, RC_OK, "2026(4, 0, 1, type 5) 0 0"},
        {5, RC_OK, "2026(3, 0, 1, type 5) 0 0"},
        {6, RC_OK, "2026(0, 0, 2, type 5) 0 0"},
        {9, RC_OK, "2026(2, 0, 2, type 5) 0 0"},
        {-1, RC_OK, "2026(-1, 0, 1, type 5) 0 0; 2026(-1, 0, 2, type 5) 0 0"},
        {0, RC_DATA, ""},
        {11, RC_DATA, ""},
        {-2, RC_DATA, ""},
    };
    for (const auto& [which, result, requests] : cases)
        machine.expect(cnc_clr3dplsmov(h, which), requests, result);
    machine.controller.answer(0x2026, simulator::refused(RC_PROTECTED));
    machine.expect(cnc_clr3dplsmov(h, -1), "2026(-1, 0, 1, type 5) 0 0", RC_PROTECTED);
}

// The tables have the next path's rows there.
TEST(Data3D, HasNoThirdKind)
{
    Machine3D machine;
    HandleRecord& record = machine.record();
    u16 axes[5];
    ValuePair five[5], six[6];
    for (const i16 kind : {0, 3, -1}) {
        machine.expect(read_3d_axis_numbers(record, kind, axes), "", RC_ATTRIBUTE);
        machine.expect(cnc_rd3dtooltip_impl(record, kind, five), "", RC_ATTRIBUTE);
        machine.expect(cnc_rd3dmovrlap_impl(record, kind, five), "", RC_ATTRIBUTE);
        machine.expect(read_3d_pulse_values(record, kind, six), "", RC_ATTRIBUTE);
    }
}

TEST(Data3D, NeedsTheCapability)
{
    Machine3D machine;
    const u16 h = machine.handle();
    machine.record().call.capability = 0;
    Tooltip3D tips[2];
    Pulse3D pulses[2];
    i32 changes[2];
    machine.expect(cnc_rd3dtooltip(h, tips), "", RC_NO_OPTION);
    machine.expect(cnc_rd3dmovrlap(h, tips), "", RC_NO_OPTION);
    machine.expect(cnc_rd3dpulse(h, pulses), "", RC_NO_OPTION);
    machine.expect(cnc_rd3dofschg(h, changes), "", RC_NO_OPTION);
    machine.expect(cnc_clr3dplsmov(h, 1), "", RC_NO_OPTION);
}
