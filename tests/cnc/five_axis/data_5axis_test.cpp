#include "cnc/five_axis/data_5axis.h"

#include <string>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 AXES = 169, TIPS = 84, TD_R1_R2 = 85, C1_C2 = 86, VR_H1_H2 = 87, MOVES = 88;
constexpr u32 AXIS_BITS = simulator::BIT | simulator::PER_AXIS;

// The first path has five axes. Tables begin with the rows of its two kinds: 100 and more are of the second.
struct Machine5Axis : Machine {
    Machine5Axis() : Machine({.axes = "XYZBC"})
    {
        controller.set_parameters({{9908, simulator::BYTE, {0x40}}, {3115, AXIS_BITS, {0}}});
        controller.set<u16>(AXES, 0, 2, 0, 1, 4, 3, 0, 1, 2, 3, 4);
        controller.answer(0x2026, {});
        for (const auto& [table, n] :
             {std::pair{TIPS, 3}, {TD_R1_R2, 3}, {C1_C2, 2}, {VR_H1_H2, 3}, {MOVES, 5}})
            for (i32 i = 0; i < n; ++i) {
                controller.set<i32>(table, 8 * i, 10 * (table - 83) + i, 3);
                controller.set<i32>(table, 8 * (n + i), 100 + i, 4);
            }
        handle();
    }
    void set_axes(const std::vector<u32>& axes) // the table can't tell of an axis that is missing
    {
        controller.set<u16>(AXES, 0, NO_AXIS);
        controller.answer(0x0027, simulator::answer_of(axes));
    }
};

using Texts = std::vector<std::string>;

Texts read(u16 handle, decltype(cnc_rd5dtooltip)* reader)
{
    Axis5Value values[6];
    values[5].data = 77;
    i16 count = 77;
    EXPECT_EQ(reader(handle, &count, values), RC_OK);
    EXPECT_EQ(values[5].data, 77);
    Texts texts;
    for (const Axis5Value& value : std::span(values, count))
        texts.push_back(std::string(value.name, strnlen(value.name, 4)) + ' ' + std::to_string(value.data) +
                        ' ' + std::to_string(value.dec) + ", axis " + std::to_string(value.axis) +
                        ", state " + std::to_string(value.state));
    return texts;
}

} // namespace

TEST(Data5Axis, NamesItsAxes)
{
    Machine5Axis machine;
    const u16 h = machine.handle();
    machine.controller.set<u32>(65, 4 * 2, 0x30); // a scale word, which is part of the state
    EXPECT_EQ(read(h, cnc_rd5dtooltip),
              (Texts{"Z 10 3, axis 2, state 96", "X 11 3, axis 0, state 0", "Y 12 3, axis 1, state 0"}));
    EXPECT_EQ(read(h, cnc_rd5dmacmov).back(), "B 54 3, axis 3, state 0");

    machine.controller.set_parameters({{9908, simulator::BYTE, {0x40}}, {3115, AXIS_BITS, {1}}});
    machine.set_axes({0xFFFF, 1, 200}); // not shown, and not known
    EXPECT_EQ(read(h, cnc_rd5dtooltip),
              (Texts{" 0 -1, axis 65535, state 0", "Y 11 3, axis 1, state 1", " 12 3, axis 200, state 0"}));
}

TEST(Data5Axis, HasNamedPulses)
{
    Machine5Axis machine;
    const struct {
        i16 type;
        Texts pulses;
    } types[] = {{0, {"TD 20", "R1 21", "R2 22"}}, {1, {"C1 30", "C2 31"}}, {2, {"VR 40", "H1 41", "H2 42"}}};
    for (const auto& [type, wanted] : types) {
        Pulse5Entry pulses[3];
        i16 count = 77;
        EXPECT_EQ(cnc_rd5dpulse(machine.handle(), type, &count, pulses), RC_OK);
        Texts texts;
        for (const Pulse5Entry& pulse : std::span(pulses, count)) {
            texts.push_back(std::string(pulse.name) + ' ' + std::to_string(pulse.data));
            EXPECT_EQ(pulse.dec, 3);
        }
        EXPECT_EQ(texts, wanted);
    }
    for (const i16 type : {-1, 3}) {
        i16 count = 77;
        Pulse5Entry pulse;
        EXPECT_EQ(cnc_rd5dpulse(machine.handle(), type, &count, &pulse), RC_DATA);
        EXPECT_EQ(count, 0);
    }
}

TEST(Data5Axis, IsReadAtOnce)
{
    Machine5Axis machine;
    machine.set_axes({2, 0xFFFF, 1, 4, 3});
    Manual5Axis manual;
    EXPECT_EQ(cnc_rd5axmandt(machine.handle(), &manual), RC_OK);
    i32 values[12];
    static_assert(sizeof manual == 8 + sizeof values);
    std::memcpy(values, &manual.data, sizeof values);
    EXPECT_EQ(std::vector(manual.axes, manual.axes + 3), (std::vector<i16>{2, -1, 1}));
    EXPECT_EQ(std::vector(values, values + 12),
              (std::vector<i32>{10, 0, 12, 30, 31, 0, 20, 21, 22, 40, 41, 42}));
}

TEST(Data5Axis, IsZeroWithoutItsTables)
{
    Machine machine;
    machine.controller.set_parameters({{9908, simulator::BYTE, {0x40}}});
    machine.controller.set<u16>(AXES, 0, 0, 1, 2, 3, 4);
    Manual5Axis manual;
    EXPECT_EQ(cnc_rd5axmandt(machine.handle(), &manual), RC_OK);
    const Manual5Values none{};
    EXPECT_EQ(std::memcmp(&manual.data, &none, sizeof none), 0);
}

TEST(Data5Axis, ShowsOverlapsAtThePlacesOfTheirAxes)
{
    Machine5Axis machine;
    HandleRecord& record = machine.record();
    const struct {
        bool limit;
        i16 axis, length, result;
        std::vector<i32> overlaps; // then zeros up to the length
    } cases[] = {
        {false, -1, 100, RC_LENGTH, {}},
        {false, -1, 131, RC_LENGTH, {}},
        {false, -1, 132, RC_OK, {51, 52, 50, 54, 0}}, // the last axis is missing
        {false, -1, 200, RC_OK, {51, 52, 50, 54, 0}},
        {false, 3, 8, RC_OK, {50}},
        {false, 5, 8, RC_OK, {0}},
        {false, 32, 8, RC_OK, {0}},
        {false, 3, 7, RC_LENGTH, {}},
        {false, 3, -1, RC_LENGTH, {}},
        {false, 0, 8, RC_ATTRIBUTE, {}},
        {false, 33, 8, RC_ATTRIBUTE, {}},
        {true, -1, 24, RC_OK, {51, 52, 50, 54, 0}},
        {true, -1, 23, RC_LENGTH, {}},
        {true, 6, 8, RC_ATTRIBUTE, {}},
    };
    machine.set_axes({2, 0, 1, 0xFFFF, 3});
    for (const auto& [limit, axis, length, result, wanted] : cases) {
        SCOPED_TRACE(testing::Message() << "axis " << axis << ", length " << length);
        record.options[LIBOPT_AXIS_LIMIT_8] = limit;
        Overlap5Axis overlaps{7, 7, {}};
        std::ranges::fill(overlaps.data, 77);
        EXPECT_EQ(cnc_rd5axovrlap(machine.handle(), axis, length, &overlaps), result);
        EXPECT_EQ(overlaps.axis, result ? 7 : axis);
        std::vector<i32> expected = wanted;
        if (result == RC_OK) expected.resize((length - 4) / 4);
        expected.resize(96, 77);
        EXPECT_EQ(std::vector(overlaps.data, overlaps.data + 96), expected);
    }

    // A body writes only what it answers.
    i32 values[] = {77, 77};
    u32 count;
    EXPECT_EQ(cnc_rd5axovrlap_impl(record, 1, values, count), RC_OK);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(values[0], 51);
    EXPECT_EQ(values[1], 77);
}

TEST(Data5Axis, OfTheSecondKindAlsoBeginsAtTheStart)
{
    Machine5Axis machine;
    HandleRecord& record = machine.record();
    const u16 axes[] = {0, 1, NO_AXIS, 3, 4};
    ValuePair values[5];
    Pulse5Entry pulses[3];
    u32 count;
    EXPECT_EQ(cnc_rd5dtooltip_impl(record, 2, count, axes, values), RC_OK);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(values[0], (ValuePair{100, 4}));
    EXPECT_EQ(values[2], (ValuePair{0, -1}));
    EXPECT_EQ(cnc_rd5dmacmov_impl(record, 2, count, axes, values), RC_OK);
    EXPECT_EQ(count, 5u);
    EXPECT_EQ(values[4], (ValuePair{104, 4}));
    for (const auto read : {rd5dpulse_td_r1_r2, rd5dpulse_c1_c2, rd5dpulse_vr_h1_h2}) {
        EXPECT_EQ(read(record, 2, count, pulses), RC_OK);
        EXPECT_EQ(pulses[0].data, 100);
        EXPECT_EQ(pulses[count - 1].data, 100 + static_cast<i32>(count) - 1);
        for (const i16 kind : {0, 3}) EXPECT_EQ(read(record, kind, count, pulses), RC_ATTRIBUTE);
    }
    for (const i16 kind : {0, 3}) {
        EXPECT_EQ(cnc_rd5dtooltip_impl(record, kind, count, axes, values), RC_ATTRIBUTE);
        EXPECT_EQ(cnc_rd5dmacmov_impl(record, kind, count, axes, values), RC_ATTRIBUTE);
    }
}

TEST(Data5Axis, ClearsPulsesByTwoNumberings)
{
    Machine5Axis machine;
    const u16 h = machine.handle();
    const i16 which[] = {1, 2, 3, 4, 5, 6, 7, 8, -1};
    const i16 places[] = {0, 1, 4, 2, 3, 6, 7, 8, -1}, other_places[] = {2, 3, 4, 0, 1, 8, 6, 7, -1};
    for (u32 i = 0; i < std::size(which); ++i) {
        const auto request = [](i16 place) {
            return "2026(" + std::to_string(place) + ", 0, 1, type 5) 0 0";
        };
        machine.expect(cnc_clr5dplsmov(h, which[i]), request(places[i]));
        machine.expect(cnc_clr5axpls(h, which[i]), request(other_places[i]));
    }
    for (const i16 none : {0, 9, -2}) {
        machine.expect(cnc_clr5dplsmov(h, none), "", RC_DATA);
        machine.expect(cnc_clr5axpls(h, none), "", RC_NUMBER);
    }
    machine.expect(cnc_clr5axpls_impl(machine.record(), 3), "", RC_NUMBER); // two axes
}

TEST(Data5Axis, IsAnOption)
{
    Machine5Axis machine;
    const u16 h = machine.handle();
    const struct {
        std::vector<simulator::Parameter> parameters;
        u32 capability;
        i16 result;
    } cases[] = {{{{9908, simulator::BYTE, {0xBF}}}, 1, RC_NO_OPTION},
                 {{}, 1, RC_UNKNOWN},
                 {{{9908, simulator::BYTE, {0x40}}}, 0, RC_NO_OPTION}};
    for (const auto& [parameters, capability, result] : cases) {
        machine.controller.set_parameters(parameters);
        machine.record().call.capability = capability;
        i16 count = 0;
        Axis5Value values[5];
        Pulse5Entry pulses[3];
        Manual5Axis manual;
        Overlap5Axis overlaps;
        machine.expect(cnc_rd5dtooltip(h, &count, values), "", result);
        machine.expect(cnc_rd5dmacmov(h, &count, values), "", result);
        machine.expect(cnc_rd5dpulse(h, 0, &count, pulses), "", result);
        machine.expect(cnc_rd5axmandt(h, &manual), "", result);
        machine.expect(cnc_rd5axovrlap(h, 1, 8, &overlaps), "", result);
        machine.expect(cnc_clr5dplsmov(h, 1), "", result);
        machine.expect(cnc_clr5axpls(h, 1), "", result);
    }
}
