#include "cnc/axes/exdigit_positions.h"

#include <algorithm>
#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// Symbols of kernel tables.
constexpr u32 SCALES = 65, SEQ = 148, FEATURES = 164;

struct Row {
    i16 dec, dgt;
    u32 unused;
    f64 value;
};

void set_rows(Machine& machine, u32 symbol, f64 first)
{
    for (u32 axis = 0; axis < 5; ++axis)
        machine.controller.set<Row>(symbol, sizeof(Row) * axis, Row{3, -15, 0xFFFFFFFF, first + axis});
}

std::vector<f64> values(std::span<const ExDigitPositionRecord> records)
{
    std::vector<f64> values;
    for (const ExDigitPositionRecord& record : records) values.push_back(record.value);
    return values;
}

constexpr f64 OLD = 77;

} // namespace

TEST(ExDigitPositions, AreWrittenForThePathsAxes)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        i16(KALEP_CALL* call)(u16, ExDigitPositionRecord*);
        u32 symbol;
        i32 others;
    } cases[] = {{cnc_absolute2_exdgt, 286, 0},
                 {cnc_machine_exdgt, 287, 0},
                 {cnc_relative2_exdgt, 288, 0},
                 {cnc_distance_exdgt, 289, 0},
                 {cnc_absolute2_exdgt, 296, 1}};
    machine.controller.set<i32>(264, 0, 4, 1, 2); // the path has only two
    machine.controller.set<u32>(265, 0, 2);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.symbol);
        ExDigitPositionRecord positions[4] = {{OLD, 0, 0}, {OLD, 0, 0}, {OLD, 0, 0}, {OLD, 0, 0}};
        record.options[OPTION_OTHER_ABSOLUTES] = c.others;
        record.options[LIBOPT_ALT_AXIS_MODE] = 0;
        machine.controller.set<u16>(FEATURES, 4, 1);
        EXPECT_EQ(c.call(machine.handle(), positions), RC_NO_OPTION);
        EXPECT_EQ(positions[0].value, OLD);

        set_rows(machine, c.symbol, 1e15);
        EXPECT_EQ(c.call(machine.handle(), positions), RC_OK);
        EXPECT_EQ(values(positions), (std::vector<f64>{1e15, 1e15 + 1, 1e15 + 2, OLD}));
        EXPECT_EQ(positions[2].dec, 3);
        EXPECT_EQ(positions[2].dgt, -15);

        std::ranges::fill(positions, ExDigitPositionRecord{OLD, 0, 0});
        record.options[LIBOPT_ALT_AXIS_MODE] = 1;
        EXPECT_EQ(c.call(machine.handle(), positions), RC_OK);
        EXPECT_EQ(values(positions), (std::vector<f64>{1e15 + 4, 1e15 + 1, OLD, OLD}));

        machine.controller.set<u16>(FEATURES, 4, 0xFFFE);
        EXPECT_EQ(c.call(machine.handle(), positions), RC_NO_OPTION);
    }
    u32 count;
    ExDigitPositionRecord position;
    machine.controller.set<u16>(FEATURES, 4, 1);
    EXPECT_EQ(read_positions_exdgt(record, 22, {&position, 1}, count), RC_NUMBER);
}

TEST(ExDigitPositions, NeedTheirFeatureTable)
{
    Machine machine;
    ExDigitPositionRecord position;
    EXPECT_EQ(cnc_machine_exdgt(machine.handle(), &position), RC_UNKNOWN);
}

TEST(ExDigitPositions, AreReadAgainWhileTheKernelWrites)
{
    Machine machine;
    machine.controller.set<u16>(FEATURES, 4, 1);
    const std::pair<u32, u32> tables[] = {{286, 14}, {287, 15}, {288, 16}, {289, 17}, {296, 18}};
    const i16 kinds[] = {0, 1, 2, 7, 41};
    for (u32 i = 0; i < std::size(tables); ++i) {
        const auto [symbol, seq] = tables[i];
        ExDigitPositionRecord positions[3];
        u32 count;
        set_rows(machine, symbol, 1);
        machine.controller.set<u8>(SEQ, seq, 1);
        machine.at_next_sleep([&] {
            set_rows(machine, symbol, 11);
            machine.controller.set<u8>(SEQ, seq, 2);
        });
        EXPECT_EQ(read_positions_exdgt(machine.record(), kinds[i], positions, count), RC_OK) << symbol;
        EXPECT_EQ(values(positions), (std::vector<f64>{11, 12, 13})) << symbol;
        machine.controller.set<u8>(SEQ, seq, 1);
        EXPECT_EQ(read_positions_exdgt(machine.record(), kinds[i], positions, count), RC_NO_OPTION) << symbol;
    }
}

TEST(ExDigitPositions, OfTheMachineHaveTypes)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u16>(FEATURES, 4, 1);
    set_rows(machine, 320, 1);
    set_rows(machine, 287, 11);
    set_rows(machine, 321, 21);
    machine.controller.set<u8>(SEQ, 21, 0xF4);
    const struct {
        i16 axis, length, type, result, status;
        std::vector<f64> values;
    } cases[] = {
        {-1, 56, 0, RC_OK, 0x7A, {1, 2, 3}}, {-1, 56, 1, RC_OK, 0, {11, 12, 13}},
        {-1, 56, 2, RC_OK, 0, {21, 22, 23}}, {2, 24, 0, RC_OK, 0x7A, {2}},
        {2, 24, 1, RC_OK, 0, {12}},          {-1, 55, 1, RC_LENGTH, 7, {}},
        {2, 23, 1, RC_LENGTH, 7, {}},        {4, 56, 1, RC_ATTRIBUTE, 7, {}},
        {0, 56, 1, RC_ATTRIBUTE, 7, {}},     {1, 56, 3, RC_ATTRIBUTE, 7, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message()
                     << "type " << c.type << ", axis " << c.axis << ", length " << c.length);
        ExDigitMachineRecord positions{7, 7, 7, {}};
        std::ranges::fill(positions.data, ExDigitPositionRecord{OLD, 0, 0});
        EXPECT_EQ(cnc_machine4(machine.handle(), c.axis, c.length, c.type, &positions), c.result);
        EXPECT_EQ(positions.status, c.status);
        EXPECT_EQ(positions.axis, c.result == RC_OK ? c.axis : 7);
        EXPECT_EQ(values(std::span(positions.data, c.values.size())), c.values);
        EXPECT_EQ(positions.data[c.values.size()].value, OLD);
    }
    ExDigitMachineRecord positions;
    record.call.capability = 0;
    EXPECT_EQ(cnc_machine4(machine.handle(), 1, 56, 1, &positions), RC_NO_OPTION);
    EXPECT_EQ(cnc_machine4(0, 1, 56, -1, &positions), RC_ATTRIBUTE); // before the handle is looked at
}

TEST(ExDigitPositions, MayBeWholeNumbersOfTheMachine)
{
    Machine machine;
    machine.controller.set<u16>(FEATURES, 4, 1);
    machine.controller.set<u32>(SCALES, 0, 0, 1u << 22, 0);
    machine.controller.set<i32>(173, 8, -5, 2);
    set_rows(machine, 287, 11);
    machine.record().options[OPTION_OTHER_MACHINE_POSITIONS] = 1;

    ExDigitPositionRecord positions[3];
    EXPECT_EQ(cnc_machine_exdgt(machine.handle(), positions), RC_OK);
    EXPECT_EQ(values(positions), (std::vector<f64>{11, -5, 13}));
    EXPECT_EQ(positions[1].dec, 2);
    EXPECT_EQ(positions[1].dgt, 9);

    ExDigitMachineRecord one;
    EXPECT_EQ(cnc_machine4(machine.handle(), 2, 24, 1, &one), RC_OK);
    EXPECT_EQ(one.data[0].value, -5);
}
