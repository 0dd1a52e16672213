#include <kalep/axis_data.h>

#include <string>
#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

enum DataClass : u16 { POSITIONS = 1, SERVOS, SPINDLES, SELECTED_SPINDLE, SPEEDS, ITEMS, PLAIN_POSITIONS };

struct Shown {
    std::string name;
    i32 data;
    i16 dec, unit, flag;
    bool operator==(const Shown&) const = default;
    friend void PrintTo(const Shown& shown, std::ostream* out)
    {
        *out << shown.name << ' ' << shown.data << ' ' << shown.dec << ' ' << shown.unit << ' ' << shown.flag;
    }
};

std::string name_of(const char (&name)[4])
{
    return {name, strnlen(name, sizeof name)};
}

constexpr i16 ROOM = 8;

struct Read {
    i16 result;
    std::vector<std::vector<Shown>> rows; // of each type
};

Read read(Machine& machine, u16 data_class, const std::vector<u16>& types)
{
    AxisDataRecord data[4 * ROOM];
    std::ranges::fill(data, AxisDataRecord{.name = {'o', 'l', 'd'}, .reserved = 7});
    i16 count = ROOM;
    Read read{.result =
                  cnc_rdaxisdata(machine.handle(), data_class, types.data(), types.size(), &count, data)};
    if (read.result != RC_OK) {
        EXPECT_EQ(count, ROOM);
        return read;
    }
    for (u32 row = 0; row < types.size(); ++row) {
        read.rows.emplace_back();
        for (i16 i = 0; i < ROOM; ++i) {
            const AxisDataRecord& record = data[row * ROOM + i];
            EXPECT_EQ(record.reserved, 7);
            if (i < count)
                read.rows.back().push_back(
                    {name_of(record.name), record.data, record.dec, record.unit, record.flag});
            else
                EXPECT_EQ(name_of(record.name), "old");
        }
    }
    return read;
}

Shown first(Machine& machine, u16 data_class, u16 type)
{
    const Read one = read(machine, data_class, {type});
    EXPECT_EQ(one.result, RC_OK) << type;
    return one.result == RC_OK ? one.rows[0].at(0) : Shown{};
}

std::string names(Machine& machine)
{
    const Read axes = read(machine, POSITIONS, {0});
    std::string names;
    for (const Shown& axis : axes.rows.at(0)) names += axis.name;
    return names;
}

} // namespace

TEST(AxisData, StandInARowForEachType)
{
    Machine machine;
    machine.controller.set<i32>(5, 0, 10, 3, 11, 3, 12, 3);
    machine.controller.set<i32>(6, 0, 20, 2, 21, 2, 22, 2);
    const Read both = read(machine, POSITIONS, {0, 1});
    ASSERT_EQ(both.result, RC_OK);
    EXPECT_EQ(both.rows[0], (std::vector<Shown>{{"X", 10, 3, 0, 1}, {"Y", 11, 3, 0, 1}, {"Z", 12, 3, 0, 1}}));
    EXPECT_EQ(both.rows[1], (std::vector<Shown>{{"X", 20, 2, 0, 1}, {"Y", 21, 2, 0, 1}, {"Z", 22, 2, 0, 1}}));
}

TEST(AxisData, OfPositionsComeFromTheTablesOfTheirTypes)
{
    Machine machine;
    machine.record().options[OPTION_UNSCALED_POSITIONS] = 1;
    const u32 tables[] = {5, 6, 4, 7, 18, 18, 12, 13, 15, 16, 75, 74, 51, 10, 11, 22, 222, 223, 318};
    for (const u32 table : tables) machine.controller.set<i32>(table, 0, table, 3);
    machine.controller.set<i32>(156, 0, 156, 3);
    for (u16 type = 0; type < std::size(tables); ++type) {
        EXPECT_EQ(first(machine, POSITIONS, type).data, tables[type]) << type;
        if (type >= 15) continue;
        EXPECT_EQ(first(machine, PLAIN_POSITIONS, type).data, type == 0 ? 156 : tables[type]) << type;
    }
    EXPECT_EQ(read(machine, POSITIONS, {0, 19}).result, RC_ATTRIBUTE);
    EXPECT_EQ(read(machine, PLAIN_POSITIONS, {15}).result, RC_ATTRIBUTE);
}

TEST(AxisData, TellHowPositionsAreShown)
{
    Machine machine;
    machine.controller.set_parameters({{3104, simulator::BIT, {0}},
                                       {3115, simulator::BIT | simulator::PER_AXIS, {0}},
                                       {3132, simulator::BYTE | simulator::PER_AXIS, {0}},
                                       {3133, simulator::BYTE | simulator::PER_AXIS, {0}}});
    machine.controller.set<u32>(40, 20, 0, 1);                 // the machine counts in inches
    machine.controller.set<u32>(65, 0, 0x0FED'CBA9 & ~0x8000); // a scale word of all kinds of bits
    machine.controller.set<i32>(18, 0, 254, 3);
    for (const u32 table : {4, 74, 318}) machine.controller.set<i32>(table, 0, 1, 3);
    const u32 status = 3 | (0x0FED'CBA9 & ~0x8000) << 4; // shown everywhere but in the distance to go
    const auto flag = [&](int bit) {
        return (status >> bit & 1) | (status >> 3 & 0xFF) | (status >> 11 & 0x7F00);
    };
    const auto machine_flag = (status & 1) | (status >> 11 & 0xFF) | (status >> 18 & 0x3F00);
    const struct {
        u16 type;
        i16 unit;
        u32 flag;
    } cases[] = {{0, 0, flag(1)}, {1, 1, machine_flag}, {3, 0, flag(2)},      {4, 0, flag(1)},
                 {5, 1, flag(1)}, {11, 0, flag(1)},     {18, 1, machine_flag}};
    machine.controller.set<i32>(1, 12, 3);
    for (const auto& c : cases) {
        const Shown shown = first(machine, POSITIONS, c.type);
        EXPECT_EQ(shown.unit, c.unit) << c.type;
        EXPECT_EQ(shown.flag, static_cast<i16>(c.flag)) << c.type;
    }

    machine.controller.set<u8>(164, 6, 5); // the path's attribute, where it has one
    machine.record().node_work_area->path_rows[0].path_word48 = 5;
    AxisDataRecord record;
    const u16 type = 0;
    i16 count = 1;
    EXPECT_EQ(cnc_rdaxisdata(machine.handle(), POSITIONS, &type, 1, &count, &record), RC_OK);
    EXPECT_EQ(record.attr, 5);
}

// Names and units are read again only when something has changed that they depend on.
TEST(AxisData, KeepTheNamesOfTheirPath)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    HandleRecord& record = machine.record();
    EXPECT_EQ(names(machine), "XYZ"); // though the controller's configuration is the first one, 0
    controller.set_text(44, 8, "A");
    EXPECT_EQ(names(machine), "XYZ");
    controller.set<u32>(71, 0, 1);
    EXPECT_EQ(names(machine), "AYZ");

    EXPECT_EQ(cnc_setpath(machine.handle(), 2), RC_OK);
    EXPECT_EQ(names(machine), "XZ");
    EXPECT_EQ(cnc_setpath(machine.handle(), 1), RC_OK);
    EXPECT_EQ(names(machine), "AYZ");

    controller.set<i32>(264, 0, 4, 2, -1);
    controller.set<u32>(265, 0, 2);
    record.options[LIBOPT_ALT_AXIS_MODE] = 1;
    EXPECT_EQ(names(machine), "ZZ");
    record.options[LIBOPT_ALT_AXIS_MODE] = 0;
    EXPECT_EQ(names(machine), "AYZ");

    controller.set<u32>(181, 0, 1);
    controller.set_text(181, 4, "Q");
    controller.set_parameters({{3104, simulator::BIT, {0}},
                               {3132, simulator::BYTE | simulator::PER_AXIS, {0}},
                               {3115, simulator::BIT | simulator::PER_AXIS, {0}},
                               {8169, simulator::BIT | simulator::PER_AXIS, {0x10, 0}}});
    record.options[OPTION_SECOND_NAMES] = 1;
    EXPECT_EQ(names(machine), "QYZ");
}

TEST(AxisData, FollowTheUnitsOfTheirPathAndTheNumbering)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const auto units = [&] {
        return std::pair<int, int>(first(machine, POSITIONS, 0).unit, first(machine, POSITIONS, 1).unit);
    };
    EXPECT_EQ(units(), std::pair(0, 0));
    controller.set<u32>(40, 20, 1); // programs are in inches
    EXPECT_EQ(units(), std::pair(1, 0));
    controller.set<u32>(40, 24, 1); // the machine, too
    EXPECT_EQ(units(), std::pair(1, 1));

    controller.set<i32>(264, 0, 2, 0, 1);
    controller.set<u32>(265, 0, 3);
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;
    EXPECT_EQ(names(machine), "ZXY");
    controller.set<i32>(264, 0, 0, 1, 2);
    controller.set<u32>(263, 0, 1);
    EXPECT_EQ(names(machine), "XYZ");
}

// Its first axis is Z. Some positions are always in the standard numbering.
TEST(AxisData, BelongToTheAxisThatIsShown)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{3104, simulator::BIT, {0}},
                               {3115, simulator::BIT | simulator::PER_AXIS, {0, 0, 1}}, // hides Z
                               {3132, simulator::BYTE | simulator::PER_AXIS, {'A', 'B', 'C'}}});
    controller.set<i32>(264, 0, 2, 0, 1, -1);
    controller.set<u32>(265, 0, 3);
    controller.set<i32>(6, 0, 10, 3, 11, 3, 12, 3);
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;

    const Shown a{"A", 10, 3, 0, 1}, b{"B", 11, 3, 0, 1}, c{"C", 12, 3, 0, 0};
    for (int again = 0; again < 2; ++again) {
        const Read positions = read(machine, POSITIONS, {1}), plain = read(machine, PLAIN_POSITIONS, {1});
        ASSERT_EQ(positions.result, RC_OK);
        ASSERT_EQ(plain.result, RC_OK);
        EXPECT_EQ(positions.rows[0], (std::vector{c, a, b}));
        EXPECT_EQ(plain.rows[0], (std::vector{a, b, c}));
    }
    machine.record().node_work_area->config.function64_gate = 1;
    AxisData64Record exact[3];
    const u16 type = 0;
    i16 count = 3;
    EXPECT_EQ(cnc_rdaxisdata64(machine.handle(), POSITIONS, &type, 1, &count, exact), RC_OK);
    EXPECT_EQ(name_of(exact[2].name), "C");
    EXPECT_EQ(exact[2].flag, 0);
}

TEST(AxisData, OfServosAndSpindles)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(28, 0, -1234, 2, 5, 1, 0, 0, 0, 0, 0, 0, 0, 0);
    controller.set<i32>(48, 0, 4);
    controller.set<i32>(50, 0, 5, 7);
    controller.set<i32>(9, 0, 3, 1);
    controller.set<i32>(49, 0, 6);
    controller.set<i32>(283, 0, 0x5, 8, 9, 10);
    controller.set<i32>(327, 0, 11, 0, 0);
    controller.set<i32>(335, 0, 12, 2);
    const Read servos = read(machine, SERVOS, {0, 1, 2});
    ASSERT_EQ(servos.result, RC_OK);
    EXPECT_EQ(servos.rows[0], (std::vector<Shown>{{"X", 12, 0, 8, 0}, {"Y", 0, 0, 8, 0}, {"Z", 0, 0, 8, 0}}));
    EXPECT_EQ(servos.rows[1][0], (Shown{"X", -12, 0, 8, 0}));
    EXPECT_EQ(servos.rows[2][0], (Shown{"X", 50, 2, 9, 0}));
    EXPECT_EQ(read(machine, SERVOS, {3}).result, RC_ATTRIBUTE);

    const Shown spindle[] = {{"", 4, 0, 8, 0},  {"", 5, 0, 5, 0},  {"", 3, 1, 5, 0}, {"", 7, 0, 5, 0},
                             {"", 6, 0, 8, 0},  {"", 8, 0, 8, 5},  {"", 9, 0, 8, 5}, {"", 10, 0, 10, 5},
                             {"", 11, 0, 8, 0}, {"", 12, 2, 11, 0}};
    for (u16 type = 0; type < std::size(spindle); ++type) {
        Shown expected = spindle[type];
        expected.name = "S";
        EXPECT_EQ(first(machine, SELECTED_SPINDLE, type), expected) << type;
        expected.name = "S1";
        if (type == 8) continue; // only of the selected one
        EXPECT_EQ(first(machine, SPINDLES, type), expected) << type;
    }
    EXPECT_EQ(read(machine, SPINDLES, {8}).result, RC_ATTRIBUTE);
    EXPECT_EQ(read(machine, SPINDLES, {10}).result, RC_ATTRIBUTE);
    machine.record().node_work_area->system.ctrl_spindles = 0;
    EXPECT_EQ(read(machine, SPINDLES, {10}).result, RC_NO_OPTION);
}

TEST(AxisData, OfFeedAndSpeed)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(8, 0, 10, 1);
    controller.set<i32>(9, 0, 11, 0);
    controller.set<i32>(43, 0, 0x10001, 12, 2);
    controller.set<i32>(89, 0, 13, 3);
    controller.set<i32>(155, 0, 14, 4);
    controller.set<i32>(186, 0, 15);
    controller.set<u16>(186, 4, 5, 4);
    const auto expect = [&](const std::vector<Shown>& expected) {
        for (u16 type = 0; type < expected.size(); ++type)
            EXPECT_EQ(first(machine, SPEEDS, type), expected[type]) << type;
    };
    expect({{"F", 10, 1, 3, 0},
            {"S", 11, 0, 5, 1},
            {"F", 12, 2, 3, 2},
            {"F", 13, 3, 3, 0},
            {"S", 14, 4, 5, 0},
            {"F", 15, 5, 6, 1}});
    controller.set<u32>(40, 20, 1);  // inches
    controller.set<u32>(40, 28, -1); // no spindle is selected
    controller.set<i32>(43, 0, 0x10000);
    expect({{"F", 10, 1, 4, 0},
            {"S", 0, 0, 5, 0},
            {"F", 12, 2, 4, 0},
            {"F", 13, 3, 4, 0},
            {"S", 14, 4, 5, 0},
            {"F", 15, 5, 7, 0}});
    controller.set<u16>(186, 6, 0xFFFB);
    EXPECT_EQ(first(machine, SPEEDS, 5).unit, 4);
    EXPECT_EQ(read(machine, SPEEDS, {6}).result, RC_ATTRIBUTE);
}

TEST(AxisData, OfItemsAreAskedForOneByOne)
{
    using simulator::answer_of;
    Machine machine;
    const auto item = [](const KernelQueueEntry& entry) {
        return answer_of<i32>({static_cast<i32>(100 * entry.arg1 + entry.arg2)}, DATA_BYTES_4);
    };
    for (const u16 command : {0x006A, 0x006B}) machine.controller.on(command, item);
    AxisDataItemRecord items[4];
    const auto read = [&](u16 type, i16 number, i16 count) {
        EXPECT_EQ(cnc_rdaxisdata(machine.handle(), ITEMS, &type, number, &count, items), RC_OK);
        return count;
    };
    EXPECT_EQ(read(1, 12, 4), 3);
    EXPECT_EQ(
        machine.posted(),
        "006A(0, 12, type 4) 00 00 00 00; 006A(1, 12, type 4) 00 00 00 00; 006A(2, 12, type 4) 00 00 00 00");
    EXPECT_EQ(name_of(items[2].name), "Z");
    EXPECT_EQ(items[2].data, 212);
    EXPECT_EQ(read(2, 7, 4), 1);
    EXPECT_EQ(machine.posted(), "006B(0, 7, type 4) 00 00 00 00");
    EXPECT_EQ(name_of(items[0].name), "S1");
    EXPECT_EQ(items[0].data, 7);

    const u16 type = 3;
    i16 count = 4;
    EXPECT_EQ(cnc_rdaxisdata(machine.handle(), ITEMS, &type, 1, &count, items), RC_ATTRIBUTE);
}

TEST(AxisData, CheckTheirNumbersBeforeTheHandle)
{
    const u16 types[5] = {};
    const struct {
        u16 data_class;
        i16 types, count, result, result64;
    } cases[] = {
        {1, 1, 0, RC_LENGTH, RC_LENGTH},         {0, 5, 0, RC_LENGTH, RC_LENGTH},
        {0, 5, 1, RC_ATTRIBUTE, RC_ATTRIBUTE},   {1, 0, 1, RC_ATTRIBUTE, RC_ATTRIBUTE},
        {8, 2, 1, RC_NUMBER, RC_NUMBER},         {0, 2, 1, RC_NUMBER, RC_NUMBER},
        {6, 5, 1, RC_BAD_HANDLE, RC_NUMBER},     {2, 1, 1, RC_BAD_HANDLE, RC_NUMBER},
        {1, 4, 1, RC_BAD_HANDLE, RC_BAD_HANDLE},
    };
    AxisDataRecord data[5];
    AxisData64Record data64[5];
    for (const auto& c : cases) {
        i16 count = c.count;
        EXPECT_EQ(cnc_rdaxisdata(0, c.data_class, types, c.types, &count, data), c.result) << c.data_class;
        EXPECT_EQ(cnc_rdaxisdata64(0, c.data_class, types, c.types, &count, data64), c.result64)
            << c.data_class;
        EXPECT_EQ(cnc_rdaxisdata(0, c.data_class, nullptr, c.types, &count, data), RC_DATA);
        EXPECT_EQ(cnc_rdaxisdata(0, c.data_class, types, c.types, nullptr, data), RC_DATA);
    }
}

TEST(AxisData, MayHaveAllTheirDigits)
{
    Machine machine;
    AxisData64Record data[4];
    const u16 type = 0, none = 18;
    i16 count = 4;
    EXPECT_EQ(cnc_rdaxisdata64(machine.handle(), 1, &type, 1, &count, data), RC_NO_OPTION);
    machine.record().node_work_area->config.function64_gate = 1;
    machine.controller.set<f64>(5, 0, 1e12, -2, 3);
    EXPECT_EQ(cnc_rdaxisdata64(machine.handle(), 1, &type, 1, &count, data), RC_OK);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(data[0].data, 1e12);
    EXPECT_EQ(data[0].dec, 3);
    EXPECT_EQ(name_of(data[1].name), "Y");
    EXPECT_EQ(cnc_rdaxisdata64(machine.handle(), 1, &none, 1, &count, data), RC_ATTRIBUTE);
}

// ---- Short records -----------------------------------------------------------------------------------

TEST(AxisDataElements, StandInAColumnForEachType)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.set<i32>(4, 0, 10, 3, 11, 3, 12, 3);
    PosElementRecord elements[3 * 4] = {};
    i16 count = 3;
    EXPECT_EQ(cnc_rdposition(handle, 2, &count, elements), RC_OK);
    for (int axis = 0; axis < 3; ++axis) {
        EXPECT_EQ(elements[4 * axis + 2].data, 10 + axis);
        EXPECT_EQ(elements[4 * axis + 2].name, "XYZ"[axis]);
        for (int other : {0, 1, 3}) EXPECT_EQ(elements[4 * axis + other].name, 0);
    }
    count = 32767;
    EXPECT_EQ(cnc_rdposition(handle, -1, &count, elements), RC_OK);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(elements[5].data, -200000);
    EXPECT_EQ(elements[5].disp, 1);

    for (const i16 type : {-2, 4}) EXPECT_EQ(cnc_rdposition(0, type, &count, elements), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_rdhndintrpt(0, 2, &count, elements), RC_ATTRIBUTE);
    count = 0;
    EXPECT_EQ(cnc_rdhndintrpt(0, 1, &count, elements), RC_LENGTH);
    EXPECT_EQ(cnc_rdhndintrpt(0, 1, nullptr, elements), RC_DATA);
}

TEST(AxisDataElements, OfSpeedsAndLoads)
{
    Machine machine;
    const u16 handle = machine.handle();
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(8, 0, 10, 1);
    controller.set<i32>(9, 0, 11, 0);
    controller.set<i32>(155, 0, 14, 4);
    controller.set<i32>(43, 0, 0, 12, 2);
    controller.set<i32>(28, 0, -1234, 2);
    controller.set<i32>(48, 0, 4);
    controller.set<i32>(50, 0, 5);
    const auto expect = [](const PosElementRecord& element, const PosElementRecord& expected) {
        EXPECT_EQ(std::memcmp(&element, &expected, sizeof element), 0)
            << element.data << ' ' << element.unit << ' ' << element.name << element.suffix;
    };
    const PosElementRecord none{}, feed{10, 1, 0, 0, 'F', 0}, speed{11, 0, 2, 1, 'S', 0},
        other{14, 4, 2, 0, 'S', 0};
    const struct {
        i16 type;
        PosElementRecord elements[2];
    } cases[] = {
        {-1, {feed, speed}}, {0, {feed, none}}, {1, {none, speed}}, {2, {none, other}}, {-2, {feed, other}}};
    for (const auto& [type, expected] : cases) {
        PosElementRecord elements[2] = {};
        EXPECT_EQ(cnc_rdspeed(handle, type, elements), RC_OK);
        for (const int column : {0, 1}) expect(elements[column], expected[column]);
    }
    PosElementRecord manual;
    EXPECT_EQ(cnc_rdjogdrun(handle, 77, &manual), RC_OK);
    expect(manual, {12, 2, 0, 0, 'J', 'F'});
    controller.set<u32>(43, 0, 1);
    EXPECT_EQ(cnc_rdjogdrun(handle, 77, &manual), RC_OK);
    expect(manual, {12, 2, 0, 2, 'D', 'F'});

    LoadElementRecord loads[3];
    i16 count = 3;
    EXPECT_EQ(cnc_rdsvmeter(handle, &count, loads), RC_OK);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(loads[0].data, 12);
    EXPECT_EQ(loads[0].unit, 0);
    EXPECT_EQ(loads[0].name, 'X');
    EXPECT_EQ(cnc_rdspmeter(handle, -1, &count, loads), RC_OK);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(loads[0].data, 4);
    EXPECT_EQ(loads[1].data, 5);
    EXPECT_EQ(loads[1].unit, 1);
    EXPECT_EQ(loads[1].suffix1, '1');
}

TEST(SpindleSpeeds, OfOneSpindleOrAll)
{
    Machine machine;
    machine.controller.set<i32>(40, 16, 2);
    machine.controller.set<i32>(42, 0, 0, 1);
    machine.controller.set<i32>(50, 0, 99, 300, 99, 400);
    const u16 h = machine.handle();
    const struct {
        i16 spindle, type, result;
        std::vector<i32> speeds;
    } cases[] = {
        {-1, 1, RC_OK, {300, 400}}, {1, 2, RC_OK, {300}},     {2, 3, RC_OK, {400}},
        {3, 1, RC_NUMBER, {}},      {0, 1, RC_NUMBER, {}},    {-2, 1, RC_NUMBER, {}},
        {1, 0, RC_ATTRIBUTE, {}},   {1, 4, RC_ATTRIBUTE, {}},
    };
    for (const auto& [spindle, type, result, speeds] : cases) {
        i32 read[3] = {77, 77, 77};
        EXPECT_EQ(cnc_rdspdlspeed(h, spindle, type, read), result) << spindle << ' ' << type;
        std::vector<i32> expected = speeds;
        expected.resize(3, 77);
        EXPECT_EQ(std::vector(read, read + 3), expected);
    }
    EXPECT_EQ(cnc_rdspdlspeed(h, 1, 1, nullptr), RC_DATA);
}

TEST(SpindleSpeeds, OfLargeControllers)
{
    Machine machine;
    machine.controller.set<u32>(166, 20, 32); // that the controller could have
    machine.controller.set<u32>(40, 16, 32);
    for (i32 i = 0; i < 32; ++i) {
        machine.controller.set<i32>(42, 4 * i, i);
        machine.controller.set<i32>(50, 8 * i, 0, 1 + i);
    }
    i32 read[32] = {};
    EXPECT_EQ(cnc_rdspdlspeed(machine.handle(), 32, 1, read), RC_OK);
    EXPECT_EQ(read[0], 32);
    EXPECT_EQ(cnc_rdspdlspeed(machine.handle(), -1, 1, read), RC_OK); // callers have room for 24
    EXPECT_EQ(read[23], 24);
    EXPECT_EQ(read[24], 0);
}
