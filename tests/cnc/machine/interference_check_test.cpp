#include <kalep/machine.h>

#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using test::Machine;

TEST(InterferenceChecks, HaveValuesForTheAxesOfAPlane)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x005B, answer_of<u32>({40}));
    controller.set_parameters({{1022, simulator::BYTE | simulator::PER_AXIS, {1, 2, 3}}});
    const u16 h = machine.handle();
    controller.on(0x106E, [](KernelQueueEntry& entry) -> std::optional<Answer> {
        std::vector<i32> pairs;
        for (i32 i = 0; i < entry.data_length; ++i)
            pairs.insert(pairs.end(), {static_cast<i32>(100 * entry.arg1) + i, 3});
        return answer_of(pairs, DATA_PAIRS);
    });
    u32 entries;
    EXPECT_EQ(cnc_rdintinfo(h, &entries), RC_OK);
    EXPECT_EQ(entries, 40u);
    struct {
        i16 first, type, last, reserved;
        i32 values[60];
    } read{};
    auto* record = reinterpret_cast<IntChkRecord*>(&read);
    EXPECT_EQ(cnc_rdintchk(h, 35, -1, 50, 8 + 4 * 36, record), RC_OK);
    EXPECT_EQ(read.last, 40);
    EXPECT_EQ(read.values[29], 3529);
    EXPECT_EQ(read.values[30], 4000); // of the second request
    EXPECT_EQ(cnc_rdintchk(h, 35, -1, 50, 8 + 4 * 36 - 1, record), RC_LENGTH);
    EXPECT_EQ(cnc_rdintchk(h, 41, -1, 50, 1000, record), RC_NUMBER);
    EXPECT_EQ(cnc_rdintchk(h, 1, 6, 1, 1000, record), RC_ATTRIBUTE);

    controller.answer(0x2090, {});
    read = {2, 4, 3, 0, {7, 8}};
    machine.posted();
    machine.expect(cnc_wrintchk(h, 16, record), "2090(2, 3, 4, type 5) 7 3 8 3");
    read.type = -1;
    machine.expect(cnc_wrintchk(h, 55, record), "", RC_LENGTH);
    read = {39, 0, 41, 0, {}}; // of which the last one does not exist
    machine.expect(cnc_wrintchk(h, 8 + 4 * 2, record), "", RC_LENGTH);
    machine.expect(cnc_wrintchk(h, 8 + 4 * 3, record), "2090(39, 40, type 5) 0 3 0 3");
    controller.on(0x2090, [](const KernelQueueEntry& entry) {
        return entry.arg1 == 1 ? Answer{} : simulator::refused(RC_NUMBER);
    });
    read = {1, 0, 40, 0, {}};
    EXPECT_EQ(cnc_wrintchk(h, 8 + 4 * 40, record), RC_NUMBER); // the last 8 have not been written
}

TEST(InterferenceChecks, NeedTwoPaths)
{
    Machine machine({.paths = 1});
    machine.controller.answer(0x005B, answer_of<u32>({40}));
    u32 entries;
    EXPECT_EQ(cnc_rdintinfo(machine.handle(), &entries), RC_NOT_AVAILABLE);
}

TEST(InterferenceChecks, AreSentWithTheDecimalsOfTheirAxes)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x005B, answer_of<u32>({40}));
    controller.answer(0x2090, {});
    // X is the third axis of space, Y the first, and Z stands for the one that is missing. On the lathe, X is
    // the third, Z the first.
    controller.set_parameters(
        {{1022, simulator::BYTE | simulator::PER_AXIS, {3, 1, 0, 3, 1}}, {1031, simulator::BYTE, {3}}});
    controller.set<u32>(2, 0, 0x00, 0x10, 0x20, 0x30, 0x40); // 2 to 6 decimals
    controller.set<u32>(40, 24, 1); // one more on the mill, for OPTION_CHECK_AS_MACHINE
    const u16 h = machine.handle();

    constexpr struct {
        i16 path, type;
        u32 option;
        const char* sent;
    } CASES[] = {
        {1, -1, 0, "2090(1, 1, -1, type 5) 1 3 2 4 3 2 4 3 5 4 6 2"},
        {1, 4, 0, "2090(1, 1, 4, type 5) 1 4"},
        {1, 5, 1, "2090(1, 1, 5, type 5) 1 3"},
        {2, -1, 0, "2090(1, 1, -1, path 2, type 5) 1 6 2 5 3 6 4 5 5 6 6 5 7 6 8 5"},
        {2, 2, 0, "2090(1, 1, 2, path 2, type 5) 1 6"},
        {2, 3, 0, "2090(1, 1, 3, path 2, type 5) 1 5"},
    };
    struct {
        i16 first, type, last, reserved;
        i32 values[8];
    } written{1, 0, 1, 0, {1, 2, 3, 4, 5, 6, 7, 8}};
    for (const auto& c : CASES) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, c.sent);
        ASSERT_EQ(cnc_setpath(h, c.path), RC_OK);
        ASSERT_EQ(cnc_setlibopt(h, OPTION_CHECK_AS_MACHINE, &c.option, sizeof c.option), RC_OK);
        written.type = c.type;
        machine.expect(cnc_wrintchk(h, sizeof written, reinterpret_cast<IntChkRecord*>(&written)), c.sent);
    }
}
