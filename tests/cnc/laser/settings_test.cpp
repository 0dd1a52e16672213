#include "cnc/laser/settings.h"

#include "cnc/params/path_params.h"
#include "support/laser.h"

using namespace kalep;
using namespace simulator;
using test::LaserMachine;

namespace
{

std::vector<Parameter> settings()
{
    return {{15093, WORD, {1}},         {15092, WORD, {2}},    {15040, WORD, {3}},      {15041, WORD, {4}},
            {15042, WORD, {5}},         {15080, WORD, {6}},    {15081, WORD, {7}},      {15083, WORD, {8}},
            {15087, TWO_WORD, {70000}}, {15100, WORD, {9}},    {15136, WORD, {10}},     {15135, WORD, {11}},
            {15002, BIT, {0x85}},       {15000, BIT, {0x84}},  {29260, BIT, {0}},       {15017, BIT, {0}},
            {15530, REAL, {1.5e9}},     {15531, REAL, {-2e9}}, {15532, REAL, {12.25e9}}};
}

std::vector<i32> read_duty(u16 handle)
{
    LaserDutyRecord duty;
    EXPECT_EQ(cnc_rdlpwrdty(handle, &duty), RC_OK);
    return {duty.mask, duty.item1, duty.item2};
}
std::vector<i32> read_edges(u16 handle)
{
    LaserEdgeProcRecord edges;
    EXPECT_EQ(cnc_rdledgprc(handle, &edges), RC_OK);
    return {edges.mask, edges.item1, edges.item2, edges.item3};
}
std::vector<i32> read_piercing(u16 handle)
{
    LaserPierceProcRecord piercing;
    EXPECT_EQ(cnc_rdlprcprc(handle, &piercing), RC_OK);
    return {piercing.mask, piercing.item1, piercing.item2, piercing.item3, piercing.item4};
}
std::vector<i32> read_gas(u16 handle)
{
    LaserGasSelectRecord gas;
    EXPECT_EQ(cnc_rdlagslt(handle, &gas), RC_OK);
    return {gas.mask, gas.item1, gas.item2, gas.item3, gas.item4};
}

i32 read_parameter(LaserMachine& machine, i32 number)
{
    ValuePair value{};
    EXPECT_EQ(PathParams(machine.record()).read(number, value), RC_OK);
    return value.value;
}

} // namespace

TEST(LaserSettings, AreParameters)
{
    LaserMachine machine(settings());
    const u16 h = machine.handle();
    EXPECT_EQ(read_duty(h), (std::vector<i32>{2, 0, 2}));
    EXPECT_EQ(read_edges(h), (std::vector<i32>{7, 3, 4, 5}));
    EXPECT_EQ(read_piercing(h), (std::vector<i32>{15, 6, 7, 8, 70000}));
    EXPECT_EQ(read_gas(h), (std::vector<i32>{13, 9, 0, 10, 11}));

    const LaserDutyRecord duty{.mask = 3, .item1 = -5, .item2 = 100};
    EXPECT_EQ(cnc_wrlpwrdty(h, &duty), RC_OK);
    const LaserEdgeProcRecord edges{.mask = 0xFFFF, .item1 = 9999, .item2 = 32767, .item3 = 100};
    EXPECT_EQ(cnc_wrledgprc(h, &edges), RC_OK) << "items that don't exist don't matter";
    const LaserPierceProcRecord piercing{.mask = 10, .item1 = 1, .item2 = 1, .item3 = 1, .item4 = 99999999};
    EXPECT_EQ(cnc_wrlprcprc(h, &piercing), RC_OK);
    const LaserGasSelectRecord gas{.mask = 13, .item1 = 15, .item2 = 1, .item3 = 9999, .item4 = 32767};
    EXPECT_EQ(cnc_wrlagslt(h, &gas), RC_OK);

    EXPECT_EQ(read_parameter(machine, 15093), -5);
    EXPECT_EQ(read_duty(h), (std::vector<i32>{2, 0, 100}));
    EXPECT_EQ(read_edges(h), (std::vector<i32>{7, 9999, 32767, 100}));
    EXPECT_EQ(read_piercing(h), (std::vector<i32>{15, 6, 1, 8, 99999999}));
    EXPECT_EQ(read_gas(h), (std::vector<i32>{13, 15, 0, 9999, 32767}));

    // In the form that the controller expects of their parameters.
    machine.posted();
    const LaserPierceProcRecord two{.mask = 12, .item3 = 1, .item4 = 2};
    machine.expect(cnc_wrlprcprc(h, &two),
                   "2017(flags 20, type 6) 1 0 15083 66303; 2017(flags 20, type 6) 2 0 15087 66559");
}

TEST(LaserSettings, TellWhichItemIsWrong)
{
    LaserMachine machine(settings());
    const u16 h = machine.handle();
    const auto expect = [&](i16 result, u16 item) {
        EXPECT_EQ(result, RC_DATA) << item;
        EXPECT_EQ(machine.record().detail_error, item);
        EXPECT_EQ(machine.record().detail_error2, 0);
        machine.record().detail_error2 = 7;
    };
    const auto write_duty = [&](LaserDutyRecord duty) { return cnc_wrlpwrdty(h, &duty); };
    const auto write_edges = [&](LaserEdgeProcRecord edges) { return cnc_wrledgprc(h, &edges); };
    const auto write_piercing = [&](LaserPierceProcRecord data) { return cnc_wrlprcprc(h, &data); };
    const auto write_gas = [&](LaserGasSelectRecord gas) { return cnc_wrlagslt(h, &gas); };

    expect(write_duty({.mask = 3, .item1 = 20, .item2 = 101}), 2);
    EXPECT_EQ(read_parameter(machine, 15093), 20) << "what stands before it is written";
    expect(write_edges({.mask = 7, .item1 = 10000, .item2 = 1, .item3 = 1}), 1);
    expect(write_edges({.mask = 2, .item2 = 0}), 2);
    expect(write_edges({.mask = 4, .item3 = 101}), 3);
    expect(write_piercing({.mask = 1, .item1 = -1}), 1);
    expect(write_piercing({.mask = 2, .item2 = -1}), 2);
    expect(write_piercing({.mask = 4, .item3 = 101}), 3);
    expect(write_piercing({.mask = 8, .item4 = 100000000}), 4);
    expect(write_gas({.mask = 1, .item1 = 16}), 1);
    expect(write_gas({.mask = 2}), 2);
    expect(write_gas({.mask = 4, .item3 = 10000}), 3);
    expect(write_gas({.mask = 8, .item4 = -1}), 4);
    EXPECT_EQ(read_edges(h), (std::vector<i32>{7, 3, 4, 5}));
    EXPECT_EQ(read_piercing(h), (std::vector<i32>{15, 6, 7, 8, 70000}));
    EXPECT_EQ(read_gas(h), (std::vector<i32>{13, 9, 0, 10, 11}));

    machine.controller.answer(0x2017, refused(RC_PROTECTED));
    expect(write_gas({.mask = 8, .item4 = 1}), 4);
    machine.controller.answer(0x2017, refused(RC_BUSY));
    LaserDisplacementRecord displacement{.mask = 1, .value = 1};
    EXPECT_EQ(write_gas({.mask = 8, .item4 = 1}), RC_BUSY);
    EXPECT_EQ(cnc_wrldsplc2(h, &displacement), RC_BUSY);
    EXPECT_EQ(cnc_wrlpwrslt(h, 1), RC_BUSY);
}

TEST(LaserSettings, HaveLimitsThatDependOnTheController)
{
    const struct {
        u8 bit7, ext2, pierce_limit;
        i16 highest;
    } cases[] = {{0, 0, 0, 9999}, {1, 0, 0, 32767}, {1, 0, 1, 9999}, {0, 1, 1, 32767}, {1, 1, 1, 32767}};
    for (const auto& [bit7, ext2, pierce_limit, highest] : cases) {
        std::vector<Parameter> parameters = settings();
        std::ranges::find(parameters, 29260, &Parameter::number)->values = {bit7 * 128.0};
        std::ranges::find(parameters, 15017, &Parameter::number)->values = {0x20};
        LaserMachine machine(parameters);
        const u16 h = machine.handle();
        PathBlock& path = path_block(machine.record());
        path.laser_unit_ext2 = ext2;
        path.laser_pierce_limit = pierce_limit;
        const i16 too_high = highest == 32767 ? -1 : highest + 1;
        LaserEdgeProcRecord edges{.mask = 5, .item1 = highest, .item3 = 10000};
        EXPECT_EQ(cnc_wrledgprc(h, &edges), RC_OK) << highest;
        edges.item1 = too_high;
        EXPECT_EQ(cnc_wrledgprc(h, &edges), RC_DATA) << highest;
        edges = {.mask = 4, .item3 = 10001};
        EXPECT_EQ(cnc_wrledgprc(h, &edges), RC_DATA);
    }
}

TEST(LaserSettings, HaveSwitchesAmongOtherBits)
{
    LaserMachine machine(settings());
    const u16 h = machine.handle();
    const struct {
        i16(KALEP_CALL* read)(u16, u16*);
        i16(KALEP_CALL* write)(u16, i16);
        i32 number, off, on;
    } switches[] = {{cnc_rdlpwrslt, cnc_wrlpwrslt, 15002, 0x85, 0xC5},
                    {cnc_rdlpwrctrl, cnc_wrlpwrctrl, 15000, 0x84, 0x85}};
    for (const auto& [read, write, number, off, on] : switches) {
        u16 state = 7;
        EXPECT_EQ(read(h, &state), RC_OK);
        EXPECT_EQ(state, 0);
        EXPECT_EQ(write(h, 1), RC_OK);
        EXPECT_EQ(read_parameter(machine, number) & 0xFF, on);
        EXPECT_EQ(read(h, &state), RC_OK);
        EXPECT_EQ(state, 1);
        for (const i16 wrong : {2, -1}) EXPECT_EQ(write(h, wrong), RC_DATA);
        EXPECT_EQ(read_parameter(machine, number) & 0xFF, on);
        EXPECT_EQ(write(h, 0), RC_OK);
        EXPECT_EQ(read_parameter(machine, number) & 0xFF, off);
    }
}

TEST(LaserSettings, KeepTheDisplacementWithinItsLimits)
{
    constexpr u32 SENSORS = 300; // table
    LaserMachine machine(settings());
    machine.controller.remove_table(SENSORS);
    const u16 h = machine.handle();
    LaserDisplacementRecord read;
    EXPECT_EQ(cnc_rdldsplc2(h, &read), RC_OK);
    EXPECT_EQ(read.mask, 3);
    EXPECT_EQ(read.value, 1500);
    EXPECT_EQ(read.decimals, 3);
    EXPECT_EQ(read.sensor, 0xFF) << "the controller doesn't tell";
    machine.controller.set<u8>(SENSORS, 0, 4);
    EXPECT_EQ(cnc_rdldsplc2(h, &read), RC_OK);
    EXPECT_EQ(read.sensor, 4);

    const struct {
        i32 value;
        i16 decimals;
        i32 written; // in 1/1000; 0: not
    } cases[] = {
        {1225, 2, 12250}, {12251, 3, 0},    {-2, 0, -2000},
        {-20001, 4, 0},   {12, -1, 12000}, // as the limits take it, not the controller's own decimals
        {13, -1, 0},      {12, 200, 12000},
    };
    for (const auto& [value, decimals, written] : cases) {
        LaserDisplacementRecord data{.mask = 1, .value = value, .decimals = decimals, .sensor = 1};
        const i32 before = read_parameter(machine, 15530);
        EXPECT_EQ(cnc_wrldsplc2(h, &data), written ? RC_OK : RC_DATA) << value;
        EXPECT_EQ(read_parameter(machine, 15530), written ? written : before) << value;
        EXPECT_EQ(data.sensor, written ? 0xFF : 1);
        EXPECT_EQ(machine.record().detail_error, written ? 0 : 1);
        machine.record().detail_error = 0;
    }
    machine.posted();
    LaserDisplacementRecord nothing{.mask = 2, .value = 5, .sensor = 1};
    machine.expect(cnc_wrldsplc2(h, &nothing), "");
    EXPECT_EQ(nothing.sensor, 0xFF);
}

TEST(LaserSettings, NeedALaserAndItsParameters)
{
    LaserDutyRecord duty{.mask = 1};
    LaserDisplacementRecord displacement{};
    u16 word = 7;
    {
        test::Machine mill;
        EXPECT_EQ(cnc_rdlpwrdty(mill.handle(), &duty), RC_NOT_AVAILABLE);
        EXPECT_EQ(cnc_wrlpwrdty(mill.handle(), &duty), RC_NOT_AVAILABLE);
        EXPECT_EQ(cnc_rdldsplc2(mill.handle(), &displacement), RC_NOT_AVAILABLE);
        EXPECT_EQ(cnc_wrlpwrslt(mill.handle(), 1), RC_NOT_AVAILABLE);
    }
    LaserMachine machine; // without the parameters
    const u16 h = machine.handle();
    EXPECT_EQ(cnc_rdlpwrdty(h, &duty), RC_DATA);
    EXPECT_EQ(duty.mask, 1);
    EXPECT_EQ(cnc_rdldsplc2(h, &displacement), RC_DATA);
    EXPECT_EQ(cnc_rdlpwrctrl(h, &word), RC_DATA);
    machine.posted();
    machine.expect(cnc_wrlpwrctrl(h, 1), "", RC_DATA);
    displacement = {.mask = 1};
    machine.expect(cnc_wrldsplc2(h, &displacement), "", RC_DATA);
    for (const auto old : {cnc_rdldsplc(h, nullptr), cnc_wrldsplc(h, nullptr)})
        EXPECT_EQ(old, RC_NOT_AVAILABLE);

    path_block(machine.record()).laser_unit_index = LASER_UNIT_NONE;
    EXPECT_EQ(cnc_rdlpwrdty(h, &duty), RC_CNC_CODE_9);
    EXPECT_EQ(cnc_wrlpwrslt(h, 2), RC_CNC_CODE_9);
    EXPECT_EQ(cnc_rdldsplc2(h, &displacement), RC_DATA) << "of the path, not of its unit";
}
