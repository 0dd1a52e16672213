#include "cnc/punch_tools/zones.h"

#include <gtest/gtest.h>

#include "cnc/params/path_params.h"
#include "punch_press.h"

using namespace kalep;
using namespace test;
using namespace simulator;

namespace
{

constexpr u32 PLACES = 198, ZONE_AXIS = 4;
constexpr u8 MORE_SAFETY_ZONES = 0x10, MORE_TOOL_ZONES = 0x20; // of 16503

// The zones' parameters hold their own numbers, in units of the last decimal place.
std::vector<Parameter> zone_parameters(bool widths = false, u8 more = 0)
{
    std::vector<Parameter> parameters = {{16500, BYTE, {double(widths)}},
                                         {9982, BYTE, {1}},
                                         {16503, BYTE, {double(more)}},
                                         {16534, BYTE, {4}}};
    const auto add = [&](u16 first, u16 last) {
        for (u16 number = first; number <= last; ++number)
            parameters.push_back({number, REAL, {number * 1e6}});
    };
    add(16505, 16532);
    add(16540, 16543);
    add(16551, 16558);
    add(16930, 16956);
    return parameters;
}

class ZoneMachine : public PunchPress
{
public:
    explicit ZoneMachine(bool widths = false, u8 more = 0) : PunchPress(zone_parameters(widths, more))
    {
        set_axis_word(ZONE_AXIS, 0);
    }

    void set_widths(bool widths) // while the handle is open
    {
        EXPECT_EQ(PathParams(record()).write(16500, {widths, -1}, PARAM_BYTE), RC_OK);
    }

    std::vector<i32> safety_zone(i16 zone)
    {
        u16 count = 1;
        SafetyZone read{};
        EXPECT_EQ(cnc_rdsafetyzone(handle(), zone, &count, &read), RC_OK);
        EXPECT_EQ(read.flags, 7);
        return {std::begin(read.values), std::end(read.values)};
    }
    i16 write(i16 zone, const SafetyZone& values)
    {
        u16 count = 1;
        return cnc_wrsafetyzone(handle(), zone, &count, &values);
    }
    void expect_details(u16 item, u16 zone)
    {
        EXPECT_EQ(record().detail_error, item);
        EXPECT_EQ(record().detail_error2, zone);
    }
};

using Values = std::vector<i32>;

} // namespace

TEST(Zones, MustExist)
{
    const struct {
        u8 more;
        i16 first;
        u16 count;
        i16 safety, tool;
    } cases[] = {
        {0, 1, 4, RC_OK, RC_OK},
        {0, 3, 4, RC_LENGTH, RC_OK},
        {0, 5, 1, RC_NUMBER, RC_OK},
        {0, 0, 1, RC_NUMBER, RC_NUMBER},
        {0, 1, 0, RC_LENGTH, RC_LENGTH},
        {0, 12, 2, RC_NUMBER, RC_LENGTH},
        {0, 13, 1, RC_NUMBER, RC_NUMBER},
        {MORE_SAFETY_ZONES, 1, 8, RC_OK, RC_OK},
        {MORE_SAFETY_ZONES, 1, 13, RC_LENGTH, RC_LENGTH},
        {MORE_TOOL_ZONES, 5, 12, RC_NUMBER, RC_OK},
        {MORE_TOOL_ZONES, 16, 0xFFFF, RC_NUMBER, RC_LENGTH},
    };
    for (const auto& [more, first, wanted, safety, tool] : cases) {
        ZoneMachine machine(false, more);
        const u16 h = machine.handle();
        SafetyZone safety_zones[16]{};
        ToolZone tool_zones[16]{};
        const auto check = [&](auto call, auto* zones, i16 result) {
            u16 count = wanted;
            EXPECT_EQ(call(h, first, &count, zones), result) << first;
            EXPECT_EQ(count, result == RC_OK ? wanted : 0) << first;
        };
        check(cnc_rdsafetyzone, safety_zones, safety);
        check(cnc_wrsafetyzone, safety_zones, safety);
        check(cnc_rdtoolzone, tool_zones, tool);
        check(cnc_wrtoolzone, tool_zones, tool);
    }
}

TEST(SafetyZones, HaveLimits)
{
    ZoneMachine machine(false, MORE_SAFETY_ZONES);
    EXPECT_EQ(machine.safety_zone(2), (Values{16509, 16508, 16510}));
    EXPECT_EQ(machine.safety_zone(8), (Values{16940, 16939, 16941}));
    EXPECT_EQ(machine.write(2, {.flags = 5, .values = {-1, 77, 999999999}}), RC_OK);
    EXPECT_EQ(machine.safety_zone(2), (Values{-1, 16508, 999999999}));
    EXPECT_EQ(machine.write(2, {.flags = 6, .values = {0, 5, -1000000000}}), RC_DATA);
    machine.expect_details(3, 2);
    EXPECT_EQ(machine.safety_zone(2), (Values{-1, 5, 999999999}));
}

TEST(SafetyZones, StayWhenTheyAreWrittenBack)
{
    ZoneMachine machine;
    machine.controller.set<u32>(2, 0, 0x20); // the path has four decimal places
    machine.set_axis_word(ZONE_AXIS, -1);    // zones name no axis
    const Values before = machine.safety_zone(1);
    EXPECT_EQ(machine.write(1, {.flags = 7, .values = {before[0], before[1], before[2]}}), RC_OK);
    EXPECT_EQ(machine.safety_zone(1), before);
}

TEST(SafetyZones, HaveAWidthAndACentre)
{
    ZoneMachine machine(true);
    EXPECT_EQ(machine.safety_zone(1), (Values{16540, 16505, 16507})) << "the centre is cut";
    const auto limits = [&] {
        machine.set_widths(false);
        const Values values = machine.safety_zone(1);
        machine.set_widths(true);
        return Values{values[0], values[1]}; // the lower one first
    };
    EXPECT_EQ(machine.write(1, {.flags = 3, .values = {100, 1000}}), RC_OK);
    EXPECT_EQ(limits(), (Values{950, 1050}));
    EXPECT_EQ(machine.write(1, {.flags = 2, .values = {0, -1000}}), RC_OK);
    EXPECT_EQ(limits(), (Values{-1050, -950}));
    EXPECT_EQ(machine.write(1, {.flags = 5, .values = {41, 0, 7}}), RC_OK);
    EXPECT_EQ(limits(), (Values{-1020, -980}));
    EXPECT_EQ(machine.safety_zone(1), (Values{41, -1000, 7}));

    const struct {
        SafetyZone zone;
        u16 item;
    } wrong[] = {{{.flags = 1, .values = {-1}}, 1},
                 {{.flags = 1, .values = {1000000000}}, 1},
                 {{.flags = 2, .values = {0, 999999999}}, 2},
                 {{.flags = 3, .values = {10, -999999999}}, 2},
                 {{.flags = 4, .values = {0, 0, 1000000000}}, 3}};
    for (const auto& [zone, item] : wrong) {
        machine.posted();
        machine.expect(machine.write(1, zone), "", RC_DATA);
        machine.expect_details(item, 1);
    }
}

// A zone with one new limit and one old one would be no zone.
TEST(SafetyZones, MoveInOneRequest)
{
    ZoneMachine machine(true);
    machine.controller.answer(0x2017, refused(RC_PROTECTED));
    machine.handle();
    EXPECT_EQ(machine.write(3, {.flags = 3, .values = {100, 1000}}), RC_PROTECTED);
    EXPECT_EQ(machine.controller.count(0x2017), 1);
    EXPECT_EQ(machine.controller.posted.back().entry.data_length, 3);
    machine.expect_details(1, 3);
}

TEST(ToolZones, AreReadAndWritten)
{
    ZoneMachine machine(false, MORE_TOOL_ZONES);
    const u16 h = machine.handle();
    ToolZone zones[16]{};
    u16 count = 16;
    EXPECT_EQ(cnc_rdtoolzone(h, 1, &count, zones), RC_OK);
    EXPECT_EQ(zones[0].flags, 3);
    EXPECT_EQ(zones[0].values[1], 16518);
    EXPECT_EQ(zones[8].values[0], 16551);
    EXPECT_EQ(zones[15].values[1], 16949);

    zones[0] = {.flags = 1, .values = {5, -1}};
    zones[1] = {.flags = 3, .values = {6, -1}};
    count = 3;
    EXPECT_EQ(cnc_wrtoolzone(h, 9, &count, zones), RC_DATA);
    EXPECT_EQ(count, 1);
    machine.expect_details(2, 10);
    count = 2;
    EXPECT_EQ(cnc_rdtoolzone(h, 9, &count, zones), RC_OK);
    EXPECT_EQ(zones[0].values[0], 5);
    EXPECT_EQ(zones[0].values[1], 16552);
    EXPECT_EQ(zones[1].values[0], 6);
}

TEST(Zones, AreWrittenWhateverAxisTheirPathNames)
{
    {
        ZoneMachine machine;
        machine.set_axis_word(ZONE_AXIS, 77);
        EXPECT_EQ(machine.write(1, {.flags = 1, .values = {5}}), RC_OK);
        EXPECT_EQ(machine.safety_zone(1)[0], 5);
    }
    PunchPress machine(zone_parameters());
    const u16 h = machine.handle();
    u16 count = 1;
    const SafetyZone zone{.flags = 1, .values = {5}};
    machine.expect(cnc_wrsafetyzone(h, 1, &count, &zone), "", RC_NOT_AVAILABLE);
    EXPECT_EQ(count, 0);
}

TEST(Zones, AreReadAndSentDirectly)
{
    ZoneMachine machine;
    Controller& controller = machine.controller;
    const u16 h = machine.handle();
    machine.record().options[LIBOPT_ZONE_DIRECT] = 1;
    SafetyZone zones[2] = {{.flags = 7, .reserved = 9, .values = {1, 2, 3}}, {.flags = 1, .values = {4}}};
    ToolZone tool_zones[2] = {{.flags = 1, .reserved = 9, .values = {5, 6}}, {}};
    u16 count = 2;
    EXPECT_EQ(cnc_rdsafetyzone(h, 2, &count, zones), RC_DATA) << "no table";
    controller.set<u32>(PLACES, 28, controller.table(PLACES, 0x1000));
    controller.set<i32>(PLACES, 0x1000 + 16, 0, -21, 22, 23, 0, 31, 32, 33);
    SafetyZone read[2];
    machine.posted();
    machine.expect(cnc_rdsafetyzone(h, 2, &count, read), "");
    EXPECT_EQ(read[0].values[0], -21);
    EXPECT_EQ(read[1].values[2], 33);

    controller.answer(0x2222, {.length = 2});
    controller.answer(0x2223, {.length = 1});
    machine.expect(cnc_wrsafetyzone(h, 2, &count, zones), "2222(2, 2) 7 1 2 3 1 4 0 0", "4*i32"_record);
    EXPECT_EQ(count, 2);
    machine.expect(cnc_wrtoolzone(h, 2, &count, tool_zones), "2223(2, 2) 1 5 6 0 0 0", "3*i32"_record);
    EXPECT_EQ(count, 1);
    Answer answer = refused(RC_PROTECTED, 3);
    answer.third = 2;
    controller.answer(0x2223, answer);
    EXPECT_EQ(cnc_wrtoolzone(h, 2, &count, tool_zones), RC_DATA);
    EXPECT_EQ(count, 0);
    machine.expect_details(3, 2);
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    for (const Answer& none : {Answer{.silent = true}, refused(RC_BUSY)}) {
        controller.answer(0x2223, none);
        count = 1;
        EXPECT_EQ(cnc_wrtoolzone(h, 2, &count, tool_zones), RC_BUSY) << "nobody said that the data are wrong";
    }
}

TEST(PunchWrites, AreAlwaysMarked)
{
    ZoneMachine machine;
    set_punch_tools(machine.controller, {{1}});
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    record.options[LIBOPT_ZONE_DIRECT] = record.options[LIBOPT_REQUEST_NOFLAG10] = 1;
    record.node_work_area->config.class_flag_is_optional = 1;
    for (const u16 command : {0x2222, 0x2223, 0x21B4}) machine.controller.answer(command, {.length = 1});
    u16 zones = 1;
    i16 tools = 1;
    const SafetyZone safety_zone{};
    const ToolZone tool_zone{};
    const ToolDataRecord tool{};
    EXPECT_EQ(cnc_wrsafetyzone(h, 1, &zones, &safety_zone), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.flags, 0x14);
    EXPECT_EQ(cnc_wrtoolzone(h, 1, &zones, &tool_zone), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.flags, 0x14);
    EXPECT_EQ(cnc_wrtooldata(h, 1, &tools, &tool), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.flags, 0x14);
}

TEST(Zones, OneIsActive)
{
    ZoneMachine machine(false, MORE_TOOL_ZONES);
    Controller& controller = machine.controller;
    const u16 h = machine.handle();
    ActiveToolZone zone{};
    EXPECT_EQ(cnc_rdacttlzone(h, &zone), RC_NOT_AVAILABLE);
    const CncAddress number = controller.table(PLACES, 0x800);
    controller.set<u32>(PLACES, 20, number);
    for (const u16 beyond : {16, 0xFFFF}) {
        controller.write<u16>(number, beyond);
        EXPECT_EQ(cnc_rdacttlzone(h, &zone), RC_DATA);
        EXPECT_EQ(zone.zone, 0);
    }
    controller.write<u16>(number, 12);
    EXPECT_EQ(cnc_rdacttlzone(h, &zone), RC_OK);
    EXPECT_EQ(zone.zone, 13);
    EXPECT_EQ(zone.values[1], 16943);

    machine.record().options[LIBOPT_ZONE_DIRECT] = 1;
    EXPECT_EQ(cnc_rdacttlzone(h, &zone), RC_DATA);
    controller.set<u32>(PLACES, 36, controller.table(PLACES, 0x1000));
    controller.set<i32>(PLACES, 0x1000 + 12 * 12, 0, 131, 132);
    EXPECT_EQ(cnc_rdacttlzone(h, &zone), RC_OK);
    EXPECT_EQ(zone.values[0], 131);
    EXPECT_EQ(zone.values[1], 132);
}

TEST(Zones, OneIsSelected)
{
    ZoneMachine machine;
    const u16 h = machine.handle();
    u16 zone = 99;
    EXPECT_EQ(cnc_rdsetzone(h, &zone), RC_OK);
    EXPECT_EQ(zone, 4);
    EXPECT_EQ(cnc_wrsetzone(h, 5), RC_DATA);
    EXPECT_EQ(cnc_wrsetzone(h, -1), RC_DATA);
    EXPECT_EQ(cnc_wrsetzone(h, 0), RC_OK);
    EXPECT_EQ(cnc_rdsetzone(h, &zone), RC_OK);
    EXPECT_EQ(zone, 0);

    auto parameters = zone_parameters();
    parameters[3].values = {5};
    machine.controller.set_parameters(parameters);
    EXPECT_EQ(cnc_rdsetzone(h, &zone), RC_OK);
    EXPECT_EQ(zone, 0xFFFF);
}

TEST(Zones, NeedTheirFunction)
{
    PunchPress machine(zone_parameters(), TOOL_DATA);
    const u16 h = machine.handle();
    u16 count = 1, zone = 7;
    SafetyZone safety{};
    ActiveToolZone active{};
    EXPECT_EQ(cnc_rdsafetyzone(h, 1, &count, &safety), RC_NO_OPTION);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(cnc_rdsetzone(h, &zone), RC_NO_OPTION);
    EXPECT_EQ(cnc_wrsetzone(h, 1), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdacttlzone(h, &active), RC_NO_OPTION);
}
