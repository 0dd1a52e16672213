// What callers are told of axes, and what they do to them, in the alternative numbering: the path's X, Y and
// Z are its axes 2, 3 and 1. Every value tells by itself to which axis it belongs.
#include <string>

#include <kalep/kalep.h>

#include "support/laser.h"

using namespace kalep;
using simulator::answer_of;

namespace
{

constexpr std::string_view LETTERS = "XYZ"; // in the standard order
constexpr i32 value_of(u32 axis)
{
    return 1000 + 10 * static_cast<i32>(axis);
}
char letter_of(f64 value)
{
    for (u32 axis = 0; axis < LETTERS.size(); ++axis)
        if (value == value_of(axis)) return LETTERS[axis];
    return '?';
}
// A function may tell the name, too.
char letter_of(f64 value, char name)
{
    return letter_of(value) == name ? name : '?';
}

// ---- The machine -------------------------------------------------------------------------------------

void number_anew(simulator::Controller& controller, const std::vector<i32>& axes)
{
    constexpr u32 AXES = 264, COUNTS = 265, CHANGES = 263;
    for (u32 i = 0; i < 32; ++i) controller.set<i32>(AXES, 4 * i, i < axes.size() ? axes[i] : -1);
    controller.set<u32>(COUNTS, 0, static_cast<u32>(axes.size()));
    controller.table(CHANGES);
}

// `at_one_moment`: what has two readers is read by the one that reads all axes as they are at one moment.
struct AxesMachine : test::LaserMachine {
    explicit AxesMachine(bool at_one_moment)
        : LaserMachine({{1006, simulator::BIT | simulator::PER_AXIS, {0, 0, 8}}, // Z
                        {3104, simulator::BIT, {0}},
                        {3115, simulator::BIT | simulator::PER_AXIS, {0}},
                        {3132, simulator::BYTE | simulator::PER_AXIS, {0}},
                        {3194, simulator::BIT, {0x08}},
                        {9908, simulator::BYTE, {0x40}},
                        {9991, simulator::BYTE, {0x02}},
                        {11300, simulator::BYTE, {at_one_moment ? 32.0 : 0}}})
    {
        number_anew(controller, {2, 0, 1});
        for (u32 axis = 0; axis < LETTERS.size(); ++axis) fill(axis);
        controller.set<u16>(164, 4, 1); // positions with more digits
        controller.set<u8>(188, 0, 1);  // safety values are in units of the last decimal place
        for (u32 i = 0; i < LETTERS.size(); ++i)
            for (const u32 table : {84, 88}) controller.set<i32>(table, 8 * i, value_of(i), 3); // 5-axis data

        controller.answer(0x000D, {});
        controller.answer(0x2198, {});
        controller.answer(0x0027, answer_of<u32>({0, 1, 2}));
        for (const u16 command : {0x0028, 0x0029})
            controller.answer(command, answer_of<i32>({1000, 3, 1010, 3, 1020, 3, 0, 0, 0, 0}, DATA_PAIRS));
        controller.on(0x006A, [](const KernelQueueEntry& entry) {
            return answer_of<i32>({value_of(entry.arg1)}, DATA_BYTES_4);
        });
        record().options[LIBOPT_ALT_AXIS_MODE] = 1;
        record().options[OPTION_POSITIONS_AT_ONCE] = at_one_moment;
    }

private:
    void fill(u32 axis)
    {
        const i32 value = value_of(axis);
        for (const u32 table :
             {4, 5, 6, 7, 10, 11, 12, 13, 15, 16, 18, 22, 39, 51, 74, 75, 125, 151, 222, 223, 267, 294, 318})
            controller.set<i32>(table, 8 * axis, value, 3);
        for (const u32 table : {100, 119}) controller.set<i32>(table, 4 * axis, value);
        for (const u32 table : {286, 287, 288, 289, 320, 321})
            controller.set<f64>(table, 16 * axis + 8, value);
        controller.set<u8>(211, axis, static_cast<u8>(axis));

        // Positions of background editing: halved on the axis that parameter 1006 names, doubled on others.
        for (const u32 table : {105, 106, 176})
            controller.set<i32>(table, 8 * axis, axis == 2 ? value * 2 : value / 2, 3);
        controller.set<u32>(178, 4 * axis, 0x4040);

        // Safety values: the axes have 3, 4 and 5 places, but Y's values are whole.
        constexpr i32 UNITS[] = {1'000, 1, 100'000};
        controller.set<u32>(2, 4 * axis, 0x10 * (axis + 1));
        controller.set<u8>(268, axis, axis == 1);
        controller.set<i32>(141, 8 * axis, value * UNITS[axis], value * UNITS[axis]);
        for (const u32 table : {143, 144}) controller.set<i32>(table, 8 * axis, value, value);
    }
};

// ---- What functions tell -----------------------------------------------------------------------------
// The letters of the caller's axes 1, 2 and 3.

template <typename Letter>
std::string each(Letter letter)
{
    return {letter(0), letter(1), letter(2)};
}

f64 value_in(i32 data)
{
    return data;
}
f64 value_in(const ExDigitPositionRecord& data)
{
    return data.value;
}

// All axes at once, and each by itself.
template <typename Record>
std::string positions(u16 h, i16(KALEP_CALL* read)(u16, i16, i16, Record*))
{
    Record all{}, one{};
    EXPECT_EQ(read(h, -1, sizeof all, &all), RC_OK);
    return each([&](i16 i) {
        EXPECT_EQ(read(h, i + 1, sizeof one, &one), RC_OK);
        return letter_of(value_in(one.data[0]), letter_of(value_in(all.data[i])));
    });
}
template <i16 type>
i16 KALEP_CALL machine3(u16 h, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return cnc_machine3(h, axis, length, type, positions);
}
template <i16 type>
i16 KALEP_CALL machine4(u16 h, i16 axis, i16 length, ExDigitMachineRecord* positions)
{
    return cnc_machine4(h, axis, length, type, positions);
}

std::string long_positions(u16 h, i16(KALEP_CALL* read)(u16, ExDigitPositionRecord*))
{
    ExDigitPositionRecord positions[3];
    EXPECT_EQ(read(h, positions), RC_OK);
    return each([&](i16 i) { return letter_of(positions[i].value); });
}

std::string next_distances(u16 h, i16(KALEP_CALL* read)(u16, i16, i16, NextDistance*))
{
    NextDistance all, one;
    EXPECT_EQ(read(h, -1, sizeof all, &all), RC_OK);
    return each([&](i16 i) {
        EXPECT_EQ(read(h, i, 12, &one), RC_OK);
        return letter_of(one.data[0], letter_of(all.data[i]));
    });
}

std::string dynamic_data(u16 h)
{
    Dynamic2Record all, one;
    EXPECT_EQ(cnc_rddynamic2(h, -1, sizeof all, &all), RC_OK);
    return each([&](i16 i) {
        EXPECT_EQ(cnc_rddynamic2(h, i + 1, sizeof one, &one), RC_OK);
        char letter = letter_of(one.pos[0]);
        for (u32 kind = 0; kind < 4; ++kind)
            letter = letter_of(all.pos[32 * kind + i], letter_of(one.pos[kind], letter));
        return letter;
    });
}

std::string position_elements(u16 h)
{
    PosElementRecord elements[3][4];
    i16 count = 3;
    EXPECT_EQ(cnc_rdposition(h, -1, &count, elements[0]), RC_OK);
    return each([&](i16 i) {
        char letter = elements[i][0].name;
        for (const PosElementRecord& element : elements[i]) letter = letter_of(element.data, letter);
        return letter;
    });
}

std::string axis_data(u16 h, u16 type)
{
    AxisDataRecord data[3];
    i16 count = 3;
    EXPECT_EQ(cnc_rdaxisdata(h, 1, &type, 1, &count, data), RC_OK);
    return each([&](i16 i) { return letter_of(data[i].data, data[i].name[0]); });
}

std::string servo_items(u16 h)
{
    const u16 servos = 1;
    AxisDataItemRecord items[3];
    i16 count = 3;
    EXPECT_EQ(cnc_rdaxisdata(h, 6, &servos, 12, &count, items), RC_OK);
    return each([&](i16 i) { return letter_of(items[i].data, items[i].name[0]); });
}

std::string safety_values(u16 h, i16 kind)
{
    SafetyStsRecord values[3];
    i16 count = 3;
    EXPECT_EQ(cnc_get_safetysts(h, kind, 1, &count, values), RC_OK);
    return each([&](i16 i) { return letter_of(values[i].values[1], values[i].name[0]); });
}

std::string restart_positions(u16 h)
{
    RestartPositionsRecord read;
    EXPECT_EQ(cnc_rdbrstrinfo(h, &read), RC_OK);
    return each([&](i16 i) { return letter_of(read.positions[i], letter_of(read.positions[32 + i])); });
}

std::string move_states(u16 h)
{
    u8 all[3], one;
    i16 count = 3;
    EXPECT_EQ(cnc_rdmovestate(h, -1, &count, all), RC_OK);
    return each([&](i16 i) {
        EXPECT_EQ(cnc_rdmovestate(h, i + 1, &count, &one), RC_OK);
        return letter_of(value_of(one), letter_of(value_of(all[i])));
    });
}

// These have an order of their own, and tell the numbers of their axes.
std::string five_axis_data(u16 h, i16(KALEP_CALL* read)(u16, i16*, Axis5Value*))
{
    Axis5Value values[5];
    i16 count;
    std::string letters = "???";
    EXPECT_EQ(read(h, &count, values), RC_OK);
    for (i16 i = 0; i < 3; ++i) letters.at(values[i].axis) = letter_of(values[i].data, values[i].name[0]);
    return letters;
}
std::string manual_data(u16 h)
{
    Manual5Axis manual;
    std::string letters = "???";
    EXPECT_EQ(cnc_rd5axmandt(h, &manual), RC_OK);
    for (i16 i = 0; i < 3; ++i) letters.at(manual.axes[i]) = letter_of(manual.data.tip[i]);
    return letters;
}
std::string tool_tips(u16 h, i16(KALEP_CALL* read)(u16, Tooltip3D*))
{
    Tooltip3D tips[2];
    std::string letters = "???";
    EXPECT_EQ(read(h, tips), RC_OK);
    for (i16 i = 0; i < 3; ++i) letters.at(tips[1].axes[i]) = letter_of(tips[1].data[i]);
    return letters;
}

// ---- What functions do -------------------------------------------------------------------------------

std::string restart_axes(AxesMachine& machine)
{
    return each([&](i16 i) {
        EXPECT_EQ(cnc_setrstraxis(machine.handle(), i + 1), RC_OK);
        return LETTERS.at(machine.controller.posted.back().entry.arg2);
    });
}

std::string torque_limits(AxesMachine& machine)
{
    const TorqueDataRecord limits{.axis = -1, .data = {0, 1, 2}};
    EXPECT_EQ(cnc_wrtrqlimit(machine.handle(), sizeof limits, &limits), RC_OK);
    std::string letters = "???";
    for (const simulator::Posted& posted : std::span(machine.controller.posted).last(3))
        letters.at(posted.data<u32>().at(0)) = LETTERS.at(posted.entry.arg1);
    return letters;
}

} // namespace

TEST(AlternativeNumbering, MeansTheAxesWhoseNamesAreShown)
{
    for (const bool at_one_moment : {false, true}) {
        AxesMachine machine(at_one_moment);
        const u16 h = machine.handle();
        AxisNameRecord names[3];
        i16 count = 3;
        EXPECT_EQ(cnc_rdaxisname(h, &count, names), RC_OK);
        const std::string shown = each([&](i16 i) { return names[i].name; });
        EXPECT_EQ(shown, "ZXY");

        const struct {
            const char* function;
            std::string axes;
        } cases[] = {
            {"cnc_absolute", positions(h, cnc_absolute)},
            {"cnc_absolute2", positions(h, cnc_absolute2)},
            {"cnc_relative", positions(h, cnc_relative)},
            {"cnc_machine", positions(h, cnc_machine)},
            {"cnc_machine3, type 0", positions(h, machine3<0>)},
            {"cnc_machine3, type 1", positions(h, machine3<1>)},
            {"cnc_machine3, type 2", positions(h, machine3<2>)},
            {"cnc_machine4, type 0", positions(h, machine4<0>)},
            {"cnc_machine4, type 1", positions(h, machine4<1>)},
            {"cnc_machine4, type 2", positions(h, machine4<2>)},
            {"cnc_distance", positions(h, cnc_distance)},
            {"cnc_slide", positions(h, cnc_slide)},
            {"cnc_allowance", positions(h, cnc_allowance)},
            {"cnc_rdlnzlmcn", positions(h, cnc_rdlnzlmcn)},
            {"cnc_absolute_bg", positions(h, cnc_absolute_bg)},
            {"cnc_relative_bg", positions(h, cnc_relative_bg)},
            {"cnc_machine_bg", positions(h, cnc_machine_bg)},
            {"cnc_absolute_qgd", positions(h, cnc_absolute_qgd)},
            {"cnc_absolute2_exdgt", long_positions(h, cnc_absolute2_exdgt)},
            {"cnc_machine_exdgt", long_positions(h, cnc_machine_exdgt)},
            {"cnc_distance_exdgt", long_positions(h, cnc_distance_exdgt)},
            {"cnc_nextdistance", next_distances(h, cnc_nextdistance)},
            {"cnc_nextdistance_bg", next_distances(h, cnc_nextdistance_bg)},
            {"cnc_rddynamic2", dynamic_data(h)},
            {"cnc_rdposition", position_elements(h)},
            {"cnc_rdbrstrinfo", restart_positions(h)},
            {"cnc_rdmovestate", move_states(h)},
            {"cnc_rdaxisdata, items", servo_items(h)},
            {"cnc_get_safetysts, kind 1", safety_values(h, 1)},
            {"cnc_get_safetysts, kind 2", safety_values(h, 2)},
            {"cnc_get_safetysts, kind 3", safety_values(h, 3)},
            {"cnc_rd5dtooltip", five_axis_data(h, cnc_rd5dtooltip)},
            {"cnc_rd5dmacmov", five_axis_data(h, cnc_rd5dmacmov)},
            {"cnc_rd5axmandt", manual_data(h)},
            {"cnc_rd5axovrlap", positions(h, cnc_rd5axovrlap)},
            {"cnc_rd3dtooltip", tool_tips(h, cnc_rd3dtooltip)},
            {"cnc_rd3dmovrlap", tool_tips(h, cnc_rd3dmovrlap)},
            {"cnc_setrstraxis", restart_axes(machine)},
            {"cnc_wrtrqlimit", torque_limits(machine)},
        };
        for (const auto& [function, axes] : cases)
            EXPECT_EQ(axes, shown) << function << (at_one_moment ? ", at one moment" : "");
        for (u16 type = 0; type < 19; ++type) EXPECT_EQ(axis_data(h, type), shown) << "data " << type;
    }
}

// Readers ask there; writers have no request for it.
TEST(AlternativeNumbering, MayShowAnAxisOfAnotherPath)
{
    AxesMachine machine(false);
    const u16 h = machine.handle();
    number_anew(machine.controller, {4, 1}); // Z of path 2, and Y
    const u16 servos = 1;
    AxisDataItemRecord items[3];
    i16 count = 3;
    machine.expect(cnc_rdaxisdata(h, 6, &servos, 12, &count, items),
                   "006A(1, 12, path 2, type 4) 00 00 00 00; 006A(1, 12, type 4) 00 00 00 00");
    EXPECT_EQ(count, 2);

    AxisPositionRecord position;
    machine.controller.set<i32>(105, 8 * 4, 2000, 3);
    machine.controller.set<u32>(178, 4 * 4, 0x40);
    EXPECT_EQ(cnc_absolute_bg(h, 1, sizeof position, &position), RC_OK);
    EXPECT_EQ(position.data[0], 1000); // by its own parameter 1006

    Axis5Value tips[3];
    EXPECT_EQ(cnc_rd5dtooltip(h, &count, tips), RC_OK);
    for (const auto& [tip, axis] : {std::pair{0, 0xFFFF}, {1, 1}, {2, 0xFFFF}})
        EXPECT_EQ(tips[tip].axis, axis);
    machine.posted();

    for (const i16 axis : {-1, 0, 1, 3}) {
        const TorqueDataRecord limits{.axis = axis, .data = {50, 50, 50}};
        machine.expect(cnc_setrstraxis(h, axis), "", RC_ATTRIBUTE);
        machine.expect(cnc_wrtrqlimit(h, sizeof limits, &limits), "", RC_ATTRIBUTE);
    }
    machine.expect(cnc_setrstraxis(h, 2), "2198(0, 1)");
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 0;
    machine.expect(cnc_setrstraxis(h, 100), "2198(0, 99)"); // the controller refuses it
}
