#include "cnc/axes/axis_names.h"

#include <cstring>
#include <string>
#include <vector>

#include <kalep/kalep.h>

#include "core/node_work_area.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using namespace simulator;
using test::Machine;

constexpr u32 PATH_ROW = 56; // of table 40

// Names one after the other, with the first zeros of each.
std::string text(std::span<const ExAxisNameRecord> names)
{
    std::string joined;
    for (const ExAxisNameRecord& name : names) {
        if (!joined.empty()) joined += ' ';
        joined += std::string(name.name, strnlen(name.name, sizeof name.name));
    }
    return joined;
}

template <typename Read, typename Argument>
std::string names_of(HandleRecord& record, Read read, Argument argument)
{
    std::vector<ExAxisNameRecord> names(4 * MAX_AXES);
    u32 count = 0;
    const i16 result = read(record, argument, names, count);
    return result == RC_OK ? text(std::span(names).first(count)) : std::to_string(result);
}

// The lathe with three axes, which are the controller's axes 4 to 6.
void furnish_lathe(Machine& machine, std::string_view letters)
{
    machine.controller.set<u32>(0, 8, 6);
    machine.controller.set<u32>(40, PATH_ROW + 8, 3);
    machine.controller.set<u32>(41, 4 * (32 + 2), 5);
    for (u32 i = 0; i < 3; ++i) {
        machine.controller.set<u32>(44, 16 * (3 + i), 1, 1);
        machine.controller.set<char>(44, 16 * (3 + i) + 8, letters[i]);
    }
    ASSERT_EQ(cnc_setpath(machine.handle(), 2), RC_OK);
}

using Values = std::vector<double>;

Values of_lathe(Values values)
{
    values.insert(values.begin(), {0, 0, 0});
    return values;
}

} // namespace

TEST(AxisNames, DependOnTheirPositions)
{
    const struct {
        const char* what;
        Values letters, relative_letters, options;
        u32 keeps_letters, keeps_names;
        const char *absolute, *machine, *relative;
    } cases[] = {
        {"letters of a lathe", {0}, {0}, {0}, 0, 0, "X Z C", "X Z C", "U W H"},
        {"letters of parameters", {2, 0x42, 0x2D}, {0}, {0}, 0, 0, "2 B C", "2 B C", "U W H"},
        {"no letters", {10, '0', 'a'}, {0}, {0}, 1, 0, "X 0 C", "X 0 C", "X 0 C"},
        {"relative letters", {'Q', 0, 0}, {'P', 0, 9}, {0}, 0, 0, "Q Z C", "Q Z C", "P W 9"},
        {"the same for all positions", {'Q', 0, 0}, {'P', 0, 9}, {0}, 1, 0, "Q Z C", "Q Z C", "Q Z C"},
        {"with the path's number", {0}, {0}, {4, 0xFB, 0xFF}, 0, 0, "X2 Z C2", "X Z C", "U2 W H2"},
        {"without it", {0}, {0}, {4, 4, 4}, 0, 1, "X Z C", "X Z C", "U W H"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Machine machine;
        furnish_lathe(machine, "XZC");
        machine.controller.set_parameters({{3115, BIT | PER_AXIS, of_lathe(c.options)},
                                           {3132, BYTE | PER_AXIS, of_lathe(c.letters)},
                                           {3133, BYTE | PER_AXIS, of_lathe(c.relative_letters)}});
        machine.controller.set<u32>(40, PATH_ROW + 44, c.keeps_letters);
        machine.controller.set<u32>(44, 16 * 3 + 4, c.keeps_names);
        EXPECT_EQ(names_of(machine.record(), read_axis_names, NAME_PLAIN), "X Z C");
        EXPECT_EQ(names_of(machine.record(), read_axis_names, NAME_ABSOLUTE), c.absolute);
        EXPECT_EQ(names_of(machine.record(), read_axis_names, NAME_MACHINE), c.machine);
        EXPECT_EQ(names_of(machine.record(), read_axis_names, NAME_RELATIVE), c.relative);
    }
}

// In the alternative numbering the lathe begins with its last axis.
TEST(AxisNames, BelongToTheAxisThatIsShown)
{
    Machine machine;
    furnish_lathe(machine, "XZC");
    machine.controller.set_parameters({{3115, BIT | PER_AXIS, of_lathe({4, 0, 0})},
                                       {3132, BYTE | PER_AXIS, of_lathe({'Q', 0, 0})},
                                       {3133, BYTE | PER_AXIS, of_lathe({0, 'P', 0})},
                                       {8169, BIT | PER_AXIS, of_lathe({0, 0x20, 0})},
                                       {17101, BYTE | PER_AXIS, of_lathe({0, 'R', 0})}});
    machine.controller.set<u32>(40, PATH_ROW + 44, 0);
    for (u32 axis = 3; axis < 6; ++axis) {
        machine.controller.set<u32>(44, 16 * axis + 4, 0);
        machine.controller.set<u16>(181, 8 * axis, 2);
        machine.controller.set_text(181, 8 * axis + 4, std::string("N") + static_cast<char>('1' + axis));
    }
    machine.controller.set<i32>(264, 4 * 32, 5, 3, 4);
    machine.controller.set<u32>(265, 4, 3);
    HandleRecord& record = machine.record();
    record.options[LIBOPT_ALT_AXIS_MODE] = record.options[OPTION_SECOND_NAMES] = 1;
    EXPECT_EQ(names_of(record, read_axis_names, NAME_ABSOLUTE), "C Q2 Z");
    EXPECT_EQ(names_of(record, read_axis_names, NAME_RELATIVE), "H U2 P");
    EXPECT_EQ(names_of(record, read_axis_names, SECOND_NAMES + NAME_MACHINE), "C Q N5");
    record.node_work_area->system.table153_flag6 = 1;
    EXPECT_EQ(names_of(record, read_axis_names, NAME_RELATIVE), "C Q2 R");
}

TEST(AxisNames, HaveThePathsNumberAmongSeveralVisiblePaths)
{
    Machine machine;
    furnish_lathe(machine, "XZC");
    machine.controller.set<u32>(44, 16 * 3 + 4, 0);
    machine.controller.set_parameters(
        {{3115, BIT | PER_AXIS, {4}}, {3132, BYTE | PER_AXIS, {0}}, {3133, BYTE | PER_AXIS, {0}}});
    NodeWorkArea& node = *machine.record().node_work_area;
    const struct {
        u16 paths;
        u8 hidden_flag;
        u16 hidden;
        const char* names;
    } cases[] = {
        {2, 0, 1, "X2 Z2 C2"}, {2, 1, 0, "X2 Z2 C2"}, {2, 1, 1, "X Z C"},
        {3, 1, 1, "X2 Z2 C2"}, {4, 1, 3, "X Z C"},
    };
    for (const auto& c : cases) {
        node.system.path_count = c.paths;
        node.config.hidden_path_flag = c.hidden_flag;
        node.config.hidden_path_count = c.hidden;
        EXPECT_EQ(names_of(machine.record(), read_axis_names, NAME_ABSOLUTE), c.names) << c.paths << c.hidden;
    }
    node.system.path_count = 2;
}

TEST(AxisNames, SomeControllersCallARelativeAE)
{
    const struct {
        std::string_view axes, model;
        double enabled, unless_e_exists;
        const char* relative;
    } cases[] = {
        {"XEA", " 0", 1, 0, "U E E"}, {"XEA", " 0", 1, 4, "U E A"}, {"XZA", " 0", 1, 4, "U W E"},
        {"XZA", " 0", 2, 0, "U W A"}, {"XZA", "K3", 1, 0, "U W A"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.relative);
        Machine machine;
        furnish_lathe(machine, c.axes);
        machine.controller.set_parameters({{3115, BIT | PER_AXIS, {}},
                                           {3132, BYTE | PER_AXIS, {}},
                                           {3133, BYTE | PER_AXIS, {}},
                                           {3400, BIT, {c.unless_e_exists}},
                                           {9897, BIT, {c.enabled}}});
        std::ranges::copy(c.model, machine.record().node_work_area->system.model_code);
        EXPECT_EQ(names_of(machine.record(), read_axis_names, NAME_RELATIVE), c.relative);
    }
}

TEST(AxisNames, MayBeReplacedOrSecondNames)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set_parameters({{3132, BYTE | PER_AXIS, {0, 0, 'B'}},
                                       {8169, BIT | PER_AXIS, {0x10, 0x20, 0}},
                                       {17101, BYTE | PER_AXIS, {'Q', 0, 'R'}}});
    for (u32 axis = 0; axis < 3; ++axis) {
        machine.controller.set<u16>(181, 8 * axis, 2);
        machine.controller.set_text(181, 8 * axis + 4, std::string("N") + static_cast<char>('1' + axis));
    }
    EXPECT_EQ(names_of(record, read_axis_names, NAME_EACH), "X X X X Y Y Y Y Z B B B");
    EXPECT_EQ(names_of(record, read_axis_names, SECOND_NAMES), std::to_string(RC_ATTRIBUTE))
        << "without OPTION_SECOND_NAMES";

    record.options[OPTION_SECOND_NAMES] = 1;
    EXPECT_EQ(names_of(record, read_axis_names, SECOND_NAMES + NAME_EACH), "X N1 X N1 Y Y N2 Y Z B B B");
    EXPECT_EQ(names_of(record, read_axis_names, SECOND_NAMES + NAME_MACHINE), "X N2 B");
    EXPECT_EQ(names_of(record, read_axis_names, NAME_MACHINE), "X Y B") << "the second names only on demand";

    record.node_work_area->system.table153_flag6 = 1;
    EXPECT_EQ(names_of(record, read_axis_names, NAME_RELATIVE), "Q Y B") << "0 replaces nothing";
    EXPECT_EQ(names_of(record, read_axis_names, NAME_ABSOLUTE), "X Y B");
}

TEST(AxisNames, NeedTheirRoom)
{
    Machine machine;
    ExAxisNameRecord names[12];
    const struct {
        i16 kind;
        u32 room;
        i16 result;
    } cases[] = {{NAME_PLAIN, 3, RC_OK}, {NAME_PLAIN, 2, RC_LENGTH}, {NAME_MACHINE, 2, RC_LENGTH},
                 {NAME_EACH, 12, RC_OK}, {NAME_EACH, 11, RC_LENGTH}, {-2, 12, RC_ATTRIBUTE},
                 {4, 12, RC_ATTRIBUTE}};
    for (const auto& c : cases) {
        u32 count = 99;
        EXPECT_EQ(read_axis_names(machine.record(), c.kind, std::span(names).first(c.room), count), c.result)
            << c.kind << ", " << c.room;
        EXPECT_EQ(count, c.result == RC_OK ? c.room : 99);
    }
    machine.controller.set_parameters({});
    u32 count;
    EXPECT_EQ(read_axis_names(machine.record(), NAME_ABSOLUTE, names, count), RC_UNKNOWN);
}

TEST(AxisNames, CallersGetAsManyAsTheyHaveRoomFor)
{
    Machine machine;
    machine.controller.set<u32>(44, 16, 3);
    machine.controller.set_text(44, 16 + 8, "Y12x"); // the name ends after its 3 characters

    AxisNameRecord names[4];
    std::memset(names, '*', sizeof names);
    i16 count = 2;
    EXPECT_EQ(cnc_rdaxisname(machine.handle(), &count, names), RC_OK);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(std::string(&names[0].name, 6), std::string("X\0Y1**", 6));
    count = 4;
    EXPECT_EQ(cnc_rdaxisname(machine.handle(), &count, names), RC_OK);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(names[3].name, '*');
    for (const i16 none : {0, -1}) {
        count = none;
        EXPECT_EQ(cnc_rdaxisname(machine.handle(), &count, names), RC_LENGTH);
    }

    ExAxisNameRecord long_names[4];
    std::memset(long_names, '*', sizeof long_names);
    count = 4;
    EXPECT_EQ(cnc_exaxisname(machine.handle(), 0, &count, long_names), RC_OK);
    EXPECT_EQ(std::string(long_names[1].name, 4), std::string("Y12\0", 4));
    EXPECT_EQ(cnc_exaxisname(machine.handle(), 2, &count, long_names), RC_ATTRIBUTE);

    machine.controller.set<i32>(41, 4 * 2, -1); // the third axis is taken away
    count = 4;
    EXPECT_EQ(cnc_exaxisname(machine.handle(), 0, &count, long_names), RC_OK);
    EXPECT_EQ(count, 2);
}

TEST(AxisNames, OfThePathOrTheController)
{
    Machine machine;
    machine.controller.set<u32>(44, 16, 2);
    machine.controller.set_text(44, 16 + 8, "YA");
    machine.controller.set<u32>(44, 16 * 4, 2);
    machine.controller.set_text(44, 16 * 4 + 8, "ZA");
    const auto read = [&](i16 type, u32 scope) {
        ExAxisNameRecord names[10];
        i16 count = 10;
        const i16 result = cnc_exaxisname2(machine.handle(), type, scope, &count, names);
        return result == RC_OK ? text(std::span(names).first(count)) : std::to_string(result);
    };
    EXPECT_EQ(read(0, 0), "X YA Z");
    EXPECT_EQ(read(0, 1), "X YA Z X ZA");
    EXPECT_EQ(read(2, 0), std::to_string(RC_UNKNOWN)) << "the controller does not say which are cut";
    machine.controller.set<u8>(279, 4 * 4, 1); // the last one, in rows of 4 bytes
    EXPECT_EQ(read(2, 0), "X YA Z");
    EXPECT_EQ(read(2, 1), "X YA Z X Z");
    EXPECT_EQ(read(1, 1), "S1 S1");
    EXPECT_EQ(read(3, 0), std::to_string(RC_ATTRIBUTE));

    machine.controller.set<i32>(264, 0, 4, 3);
    machine.controller.set<i32>(265, 0, 2);
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;
    EXPECT_EQ(read(0, 0), "ZA X") << "in the alternative numbering";
    EXPECT_EQ(read(2, 0), "Z X");
    EXPECT_EQ(read(0, 0x10000), "X YA Z X ZA");
}

TEST(SpindleNames, GetNumbersWhenTheyAreOnlyCalledS)
{
    constexpr u32 SPINDLES = 11, ROW = 36;
    Machine machine;
    machine.controller.set<u32>(0, 16, SPINDLES + 1);
    machine.controller.set<u32>(166, 20, 16); // the most that a path can have
    machine.controller.set<u32>(40, 16, SPINDLES);
    machine.controller.set<u32>(91, 0, SPINDLES, 1);
    for (u32 i = 0; i < 16; ++i) machine.controller.set<i32>(42, 4 * i, i < SPINDLES ? i : -1);
    machine.controller.set<u32>(42, 4 * 16, SPINDLES); // of path 2
    for (u32 i = 0; i <= SPINDLES; ++i) {
        machine.controller.set<u32>(77, ROW * i + 4, 1, 3);
        machine.controller.set_text(77, ROW * i + 20, "S");
        machine.controller.set_text(77, ROW * i + 28, "TOP");
    }
    machine.controller.set<u32>(77, ROW * 1 + 12, 1); // only the path's first spindle decides
    machine.controller.set<u8>(35, 8 * 2 + 5, 2);     // the third has its other name
    HandleRecord& record = machine.record();
    EXPECT_EQ(names_of(record, read_spindle_names, 0), "S1 S2 TOP S4 S5 S6 S7 S8 S9 S10 S11");
    EXPECT_EQ(names_of(record, read_spindle_names, -1), "S1 S2 TOP S4 S5 S6 S7 S8 S9 S10 S11");
    EXPECT_EQ(names_of(record, read_exspindle_names, 0), "S1 S2 TOP S4 S5 S6 S7 S8 S9 S10 S11");
    EXPECT_EQ(names_of(record, read_exspindle_names, 1), "S1 S2 TOP S4 S5 S6 S7 S8 S9 S10 S11 S1");
    machine.controller.set<u32>(77, 12, 1);
    EXPECT_EQ(names_of(record, read_exspindle_names, 1), "S S TOP S S S S S S S S S1");

    for (const auto read : {cnc_rdspdlname, cnc_rdspdlnamem}) {
        SpindleNameRecord names[3];
        i16 count = 3;
        EXPECT_EQ(read(machine.handle(), &count, names), RC_OK);
        EXPECT_EQ(count, 3);
        EXPECT_EQ(std::string(&names[2].name, 4), std::string("TOP\0", 4));
    }
}

TEST(SpindleNames, OfTheActiveSpindle)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set_text(77, 36 + 20, "B");
    machine.controller.set<u32>(40, 28, 0, 1); // the one of path 2
    EXPECT_EQ(names_of(record, read_spindle_names, 1), "B");
    machine.controller.set<i32>(40, 28, -1, -1);
    EXPECT_EQ(names_of(record, read_spindle_names, 1), "");
    EXPECT_EQ(names_of(record, read_spindle_names, 2), std::to_string(RC_ATTRIBUTE));
    EXPECT_EQ(names_of(record, read_spindle_names, -2), std::to_string(RC_ATTRIBUTE));

    machine.controller.set<u32>(40, 16, 0);
    EXPECT_EQ(names_of(record, read_spindle_names, 0), "");
    EXPECT_EQ(names_of(record, read_exspindle_names, 0), "-2");
}

} // namespace kalep
