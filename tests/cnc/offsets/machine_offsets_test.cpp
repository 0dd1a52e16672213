#include <gtest/gtest.h>

#include <kalep/offsets.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 LAYOUT = 145, VALUES = 399;
constexpr u32 GROUP = 4096, SLOT = 32, PER_GROUP = 20; // four values in a slot

void publish_offsets(simulator::Controller& controller)
{
    const CncAddress values = controller.table(VALUES);
    controller.set<u32>(LAYOUT, 0, GROUP);
    controller.set<u32>(LAYOUT, 4, values, 0, 8, SLOT, PER_GROUP);               // doubles
    controller.set<u32>(LAYOUT, 24, values + 3 * GROUP, 0, 1, 1, 2 * PER_GROUP); // bytes
    controller.set<u32>(17, 8, 3);                                               // decimal places
}

} // namespace

TEST(MachineOffsets, HaveFiveValuesForEachType)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    MachineOffsetRecord offset{};
    EXPECT_EQ(cnc_rdmofs(h, 1, 0, &offset), RC_NO_OPTION);
    publish_offsets(controller);
    // Offset 5 has the slots from 20 on: the first of the second group.
    for (u32 slot = 0; slot < 5; ++slot)
        for (u32 position = 0; position < 4; ++position)
            controller.set<f64>(VALUES, GROUP + slot * SLOT + 8 * position, 50.0 * (10 * position + slot));
    controller.set<u8>(VALUES, 3 * GROUP + 20, 100, 101, 102, 103, 104);

    const i32 first_values[] = {0, 0, 10, 0, 10, 20, 30, 100}; // by type
    for (i16 type = 0; type < 8; ++type) {
        EXPECT_EQ(cnc_rdmofs(h, 5, type, &offset), RC_OK);
        for (i32 i = 0; i < 5; ++i) EXPECT_EQ(offset.values[i], first_values[type] + i) << type;
    }
    EXPECT_EQ(cnc_rdmofs(h, 0, 0, &offset), RC_NUMBER);
    EXPECT_EQ(cnc_rdmofs(h, 11, 8, &offset), RC_NUMBER);
    EXPECT_EQ(cnc_rdmofs(h, 10, 8, &offset), RC_DATA);
    EXPECT_EQ(cnc_rdmofs(h, 10, -1, &offset), RC_DATA);

    controller.set<u32>(LAYOUT, 20, 0); // no slots in a group
    EXPECT_EQ(cnc_rdmofs(h, 5, 0, &offset), RC_NO_OPTION);
}

TEST(MachineOffsets, AreWrittenAndCleared)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.set<u32>(17, 8, 4);
    machine.controller.answer(0x212F, {});
    machine.controller.answer(0x2130, {});
    machine.expect(cnc_wrmofs(h, 3, 2, 1, -500), "212F(3, 2, 1, type 5) -500 4");

    const struct {
        u16 offsets; // of the path
        i16 codes[7];
    } cases[] = {
        // by the type from -2 on; 0: there is none
        {0, {0, -1, 100, 0, 0, 0, 107}},
        {1, {0, -2, 101, 102, 0, 0, 107}},
        {2, {0, -3, 103, 104, 105, 106, 107}},
        {3, {}},
    };
    for (const auto& c : cases) {
        machine.record().node_work_area->paths[0].answers.tofs_type_word = c.offsets;
        for (i16 type = -2; type <= 4; ++type) {
            const i16 code = c.codes[type + 2];
            machine.expect(cnc_clrmofs(h, 9, type), code ? "2130(9, " + std::to_string(code) + ")" : "",
                           code ? RC_OK : RC_ATTRIBUTE);
        }
        machine.expect(cnc_clrmofs(h, 9, 5), "", RC_ATTRIBUTE);
    }
}

TEST(MachineOffsets, BelongToMills)
{
    Machine machine;
    const u16 h = machine.handle();
    publish_offsets(machine.controller);
    ASSERT_EQ(cnc_setpath(h, 2), RC_OK); // a lathe
    MachineOffsetRecord offset;
    machine.expect(cnc_rdmofs(h, 1, 0, &offset), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_wrmofs(h, 1, 0, 0, 0), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_clrmofs(h, 1, 0), "", RC_NOT_AVAILABLE);
}
