#include <cstring>
#include <vector>

#include <kalep/modal.h>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::ProgramBlock;
using test::Machine;

namespace
{

constexpr u8 UNTOUCHED = 0xEE;

using Export = i16 KALEP_CALL(u16 handle, i16 type, i16 block, ModalRecord*);
struct Program {
    Export* read;
    bool background;
};
constexpr Program PROGRAMS[] = {{cnc_modal, false}, {cnc_modal_bg, true}};

ModalRecord read(Machine& machine, Export* reader, i16 type, i16 block = 0, i16 result = RC_OK)
{
    ModalRecord modal;
    std::memset(&modal, UNTOUCHED, sizeof modal);
    EXPECT_EQ(reader(machine.handle(), type, block, &modal), result) << "type " << type;
    EXPECT_EQ(modal.type, type);
    EXPECT_EQ(modal.block, block);
    return modal;
}

struct Value {
    i32 value;
    u8 flags;
    i8 decimals;
    bool operator==(const Value&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Value& value)
{
    return out << value.value << ", flags " << int{value.flags} << ", decimals " << int{value.decimals};
}

Value value_of(const ModalRecord& modal, u32 index = 0)
{
    const auto& [value, flags, decimals, reserved] = modal.data.values[index];
    EXPECT_EQ(reserved[0], UNTOUCHED);
    return {value, flags, decimals};
}

} // namespace

TEST(Modal, TellsTheGCodesOfEachBlock)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(55, 0, 30); // groups
    for (const auto& [reader, background] : PROGRAMS)
        for (const u32 block : {0, 1, 2}) {
            const ProgramBlock programmed{.number = 1 + block, .background = background};
            const u8 code = 10 * block + background;
            for (u32 group = 0; group < 30; ++group) controller.set_gcode(programmed, group, group);
            controller.set_gcode(programmed, 1, 0x80 | code);
            controller.set_one_shot_gcode(programmed, 0, {.number = 4, .code = code});
            SCOPED_TRACE(testing::Message() << "block " << block << ", background " << background);

            const ModalRecord some = read(machine, reader, -1, block), all = read(machine, reader, -5, block);
            EXPECT_EQ(some.data.gcodes[0], 0);
            EXPECT_EQ(some.data.gcodes[1], 0x80 | code);
            EXPECT_EQ(some.data.gcodes[3], 0) << "a group that the path does not have";
            EXPECT_EQ(some.data.gcodes[20], 20);
            EXPECT_EQ(some.data.gcodes[21], UNTOUCHED);
            EXPECT_EQ(all.data.gcodes[24], background ? UNTOUCHED : 24);
            EXPECT_EQ(read(machine, reader, 1, block).data.gcodes[0], 0x80 | code);
            EXPECT_EQ(read(machine, reader, 3, block).data.gcodes[0], 0);
            EXPECT_EQ(read(machine, reader, -4, block).data.gcodes[0], 0x80 | code);
            EXPECT_EQ(read(machine, reader, 300, block).data.gcodes[0], 0x80 | code);
        }
    EXPECT_EQ(read(machine, cnc_modal, 1, -1).data.gcodes[0], 0) << "the block before";
}

TEST(Modal, TellsTheValuesOfLetters)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{3031, simulator::BYTE, {5}}});
    for (const auto& [reader, background] : PROGRAMS) {
        const ProgramBlock current{.background = background};
        controller.set<u8>(background ? 111 : 54, 61, 1); // several M codes in a block
        controller.set_value(current, 'F', 1'234'567'890);
        controller.set_value(current, 'S', 1200);
        controller.set_value(current, 'M', 8);
        controller.set_value(current, 'M', 30, 0, 1);
        controller.set_value(current, 'R', -2500, 3);
        controller.keep_value(current, "R", 7);
        controller.keep_value(current, "A", 90);
        controller.keep_value(current, "G", 1);
        SCOPED_TRACE(testing::Message() << "background " << background);

        // What is in the command buffer hides what stays in force.
        const struct {
            i16 type;
            Value value;
        } letters[] = {
            {103, {123'456'789, 0x89, -1}}, // F
            {106, {8, 0x88, 0}},            // M, with 8 digits where no parameter says how many
            {107, {1200, 0x85, 0}},         // S
            {109, {-2500, 0xC4, 3}},        // R
            {112, {90, 0x82, 0}},           // A
            {113, {0, 0, 0}},               // C
            {125, {30, 0x88, 0}},           // the second M code
        };
        const ModalRecord all = read(machine, reader, -2);
        for (const auto& [type, value] : letters) {
            SCOPED_TRACE(type);
            EXPECT_EQ(value_of(read(machine, reader, type)), value);
            EXPECT_EQ(value_of(all, type - 100), value);
        }
    }
}

// A letter that only stays in force is found by its type; among all, M, S and T are those of the block.
TEST(Modal, KeepsSpindleSpeedsApart)
{
    Machine machine;
    machine.controller.set<u32>(66, 0, 2); // only O and N are in the command buffer
    machine.controller.keep_value({}, "S", 1200);
    EXPECT_EQ(value_of(read(machine, cnc_modal, 107)), (Value{1200, 0x88, 0}));
    EXPECT_EQ(value_of(read(machine, cnc_modal, -2), 7), (Value{0, 0, 0}));
}

TEST(Modal, TellsTheValuesOfAxes)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const auto& [reader, background] : PROGRAMS) {
        controller.set_parameters({{3401, simulator::BYTE, {0}}});
        controller.keep_value({.background = background}, "X", 12.5, 1); // with a decimal point
        controller.keep_value({.background = background}, "Z", -70);
        SCOPED_TRACE(testing::Message() << "background " << background);

        const ModalRecord all = read(machine, reader, -3);
        EXPECT_EQ(value_of(all, 0), (Value{1250, 0xC4, 0})) << "in units of the axis";
        EXPECT_EQ(value_of(all, 1), (Value{0, 0x40, 0})) << "Y is not programmed";
        EXPECT_EQ(value_of(all, 2), (Value{-70, 0xC2, 0}));
        EXPECT_EQ(value_of(all, 3), (Value{0, 0, 0}));
        EXPECT_EQ(value_of(read(machine, reader, 202)), (Value{-70, 0xC2, 0}));

        controller.set_parameters({{3401, simulator::BYTE, {1}}}); // all values have a decimal point
        EXPECT_EQ(value_of(read(machine, reader, 202)), (Value{-70'000, 0xC5, 0}));
    }
    controller.set<u32>(40, 8, 9); // axes
    EXPECT_EQ(value_of(read(machine, cnc_modal, -3)), (Value{0, 0, 0}));
}

TEST(Modal, RefusesWhatThereIsNot)
{
    Machine machine;
    const struct {
        i16 type, block, result;
    } cases[] = {
        {-6, 0, RC_NUMBER},    {400, 0, RC_NUMBER},   {25, 0, RC_NUMBER},
        {127, 0, RC_NUMBER},   {208, 0, RC_NUMBER},   {301, 0, RC_NUMBER},
        {-1, 3, RC_ATTRIBUTE}, {-2, 3, RC_ATTRIBUTE}, {0, -5, RC_OK},
    };
    for (const auto& [reader, background] : PROGRAMS) {
        for (const auto& [type, block, result] : cases) read(machine, reader, type, block, result);
        ModalRecord modal{};
        EXPECT_EQ(reader(999, -6, 0, &modal), RC_NUMBER);
        EXPECT_EQ(reader(999, -1, 0, &modal), RC_BAD_HANDLE);
        EXPECT_EQ(reader(machine.handle(), -1, 0, nullptr), RC_DATA);
    }
    read(machine, cnc_modal, 126);
    machine.record().node_work_area->path_rows[0].type_letters[1] = 'W';
    read(machine, cnc_modal, 124);
    read(machine, cnc_modal, 125, 0, RC_NUMBER);
}

TEST(Modal, TellsSingleNumbersOfTheCurrentBlock)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(1, 8, 4711);
    controller.set_value({}, 'O', 100);
    controller.set_value({}, 'N', 20);
    controller.set_gcode({}, 5, 0x81);
    controller.set_one_shot_gcode({}, 2, {.number = 4, .code = 6});
    const struct {
        i16 type, result;
        i32 value;
    } cases[] = {{0, RC_OK, 4711},     {1, RC_OK, 100},        {2, RC_OK, 20},        {205, RC_OK, 0x10001},
                 {203, RC_OK, 0},      {249, RC_OK, 0},        {302, RC_OK, 0x10006}, {300, RC_OK, 0},
                 {3, RC_ATTRIBUTE, 7}, {250, RC_ATTRIBUTE, 7}, {304, RC_ATTRIBUTE, 7}};
    for (const auto& [type, result, expected] : cases) {
        i32 value = 7;
        EXPECT_EQ(cnc_rdmodalval(machine.handle(), type, &value), result) << type;
        EXPECT_EQ(value, expected) << type;
    }
}
