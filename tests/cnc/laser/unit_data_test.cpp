#include "cnc/laser/unit_data.h"

#include <string>

#include "support/laser.h"

using namespace kalep;
using simulator::BYTE;
using simulator::Controller;
using simulator::Parameter;
using test::LaserMachine;
using test::Machine;

namespace
{

template <typename T, std::size_t N>
std::vector<T> list(const T (&items)[N])
{
    return {items, items + N};
}

// Records whose bytes tell their place: 0, 1, 2 and so on, from `first`.
std::vector<u8> counted(u32 bytes, u32 first = 0)
{
    std::vector<u8> values(bytes);
    for (u32 i = 0; i < bytes; ++i) values[i] = static_cast<u8>(first + i);
    return values;
}
template <typename Record>
std::vector<u8> bytes_of(const Record& record, u32 first = 0, u32 end = sizeof(Record))
{
    const auto* bytes = reinterpret_cast<const u8*>(&record);
    return {bytes + first, bytes + end};
}

TEST(LaserUnitData, IsThatOfThePathsUnit)
{
    LaserMachine machine;
    Controller& controller = machine.controller;
    controller.set<i16>(202, 16 + 2, 1, -2, 3, 4);
    controller.set<i32>(8, 0, 12345, 2);
    controller.set<i16>(203, 18 + 2, 5, 6, -7, 8);
    controller.set<u16>(207, 2, 70);
    controller.set<u16>(208, 2, 80);
    controller.set<u16>(209, 2, 90);
    const u16 h = machine.handle();

    LaserPowerRecord power;
    EXPECT_EQ(cnc_rdlpwrdat(h, &power), RC_OK);
    EXPECT_EQ(power.mask, 15);
    EXPECT_EQ(list(power.words), (std::vector<i16>{1, -2, 3}));
    EXPECT_EQ(power.feed, 12345);
    EXPECT_EQ(power.feed_decimals, 2);
    EXPECT_EQ(list(power.reserved), std::vector<u8>(7));

    LaserActNumRecord numbers;
    EXPECT_EQ(cnc_rdlactnum(h, &numbers), RC_OK);
    EXPECT_EQ(numbers.mask, 3);
    EXPECT_EQ(list(numbers.words), (std::vector<i16>{5, 6, -7}));
    EXPECT_EQ(list(numbers.reserved), std::vector<u8>(10));

    u16 word;
    EXPECT_EQ(cnc_rdlagingmode(h, &word), RC_OK);
    EXPECT_EQ(word, 80);
    EXPECT_EQ(cnc_rdlagingtime(h, &word), RC_OK);
    EXPECT_EQ(word, 90);
    EXPECT_EQ(cnc_rdlerrz(h, &word), RC_OK);
    EXPECT_EQ(word, 70);
    controller.set<u16>(301, 0, 71, 72); // by path
    EXPECT_EQ(cnc_rdlerrz(h, &word), RC_OK);
    EXPECT_EQ(word, 71);
    EXPECT_EQ(machine.posted(), "");
}

TEST(LaserUnitData, CommandsAFeedInThePathsUnits)
{
    const struct {
        i32 value, decimals; // as the program has it
        double parameter3135, parameter0;
        i32 feed;
        u8 feed_decimals;
    } cases[] = {
        {12345, 3, 2, 4, 123450, 4}, //
        {-12345, 3, 1, 0, -123, 1},  // towards zero
        {12345, 3, 4, 0, 12, 0},     // no such number of decimals
        {12345, 3, -1, 0, 12, 0},    {500'000'000, 0, 3, 4, INT32_MAX, 5},
    };
    for (const auto& c : cases) {
        LaserMachine machine({{0, BYTE, {c.parameter0}}, {3135, BYTE, {c.parameter3135}}});
        machine.controller.set<i16>(191, 36, 1, 2, 3, 4, 5, 6);
        machine.controller.set<i32>(191, 36 + 12, 70, 80);
        machine.controller.set<i16>(191, 36 + 20, 7);
        machine.controller.set<u8>(191, 36 + 22, 0xEE, 9, 10, 0xEE, 11);
        machine.controller.set<u8>(201, 4, 0, 0, 0, 12);
        machine.controller.set_value({}, 'F', c.value, c.decimals);
        LaserCmdRecord data;
        std::memset(&data, 0xEE, sizeof data);
        EXPECT_EQ(cnc_rdlcmddat(machine.handle(), &data), RC_OK);
        EXPECT_EQ(data.feed, c.feed);
        EXPECT_EQ(data.feed_decimals, c.feed_decimals);
        EXPECT_EQ(data.mask, 0x3FF);
        EXPECT_EQ(list(data.words), (std::vector<i16>{1, 2, 3, 4, 5, 6, 7}));
        EXPECT_EQ(list(data.values), (std::vector<i32>{70, 80}));
        EXPECT_EQ(list(data.bytes), (std::vector<u8>{9, 10}));
        EXPECT_EQ(data.unit_byte, 12);
        EXPECT_EQ(data.extension, 0);
        EXPECT_EQ(list(data.zeros), (std::vector<i16>{0, 0}));

        path_block(machine.record()).laser_unit_ext2 = 1;
        EXPECT_EQ(cnc_rdlcmddat(machine.handle(), &data), RC_OK);
        EXPECT_EQ(data.mask, 0xBFF);
        EXPECT_EQ(data.extension, 11);
    }
}

TEST(LaserUnitData, HasNoFeedWithoutACommand)
{
    LaserMachine machine({{0, BYTE, {0}}, {3135, BYTE, {3}}});
    machine.controller.table(191);
    LaserCmdRecord data;
    EXPECT_EQ(cnc_rdlcmddat(machine.handle(), &data), RC_OK);
    EXPECT_EQ(data.feed, 0);
    EXPECT_EQ(data.feed_decimals, 3);
    machine.controller.set_parameters({{0, BYTE, {0}}});
    EXPECT_EQ(cnc_rdlcmddat(machine.handle(), &data), RC_DATA);
}

TEST(LaserUnitData, HasACommentOf24Characters)
{
    LaserMachine machine;
    const std::string longest = "STAINLESS STEEL OF 10 MM";
    const struct {
        std::string text, read;
        i16 result;
    } cases[] = {{"", "", RC_OK},
                 {"STEEL", "STEEL", RC_OK},
                 {longest, longest, RC_OK},
                 {longest + "!", longest, RC_LENGTH}};
    for (const auto& [text, read, result] : cases) {
        machine.set_table(LaserTable::comment,
                          std::vector<char>(text.c_str(), text.c_str() + text.size() + 1));
        char comment[26];
        std::memset(comment, '#', sizeof comment);
        EXPECT_EQ(cnc_rdlcmmt(machine.handle(), comment), result) << text;
        EXPECT_EQ(std::string(comment, 25), read + std::string(25 - read.size(), '\0'));
        EXPECT_EQ(comment[25], '#');
    }
}

// ---- What the kernel changes meanwhile ---------------------------------------------------------------

TEST(LaserUnitData, IsReadBetweenTheChangesOfTheKernel)
{
    LaserMachine machine;
    Controller& controller = machine.controller;
    const u16 h = machine.handle();
    for (u32 i = 0; i < 32; ++i) controller.set<u8>(241, 32 + i, i);
    for (u32 i = 0; i < 24; ++i) controller.set<u8>(242, 24 + i, i);
    controller.set<u32>(241, 32, 3); // busy
    controller.set<u32>(242, 24, 0x100);

    LaserHsStateRecord state{};
    machine.at_next_sleep([&] { controller.set<u32>(241, 32, 4); });
    EXPECT_EQ(cnc_rdlhsstate(h, &state), RC_OK);
    EXPECT_EQ(bytes_of(state, 0, 20), counted(20, 4));
    EXPECT_EQ(list(state.reserved), (std::vector<u32>{0, 0}));

    LaserPowerOffsetRecord offset{};
    EXPECT_EQ(cnc_rdlpoweroffset(h, &offset), RC_OK);
    EXPECT_EQ(bytes_of(offset, 0, 12), counted(12, 4));
    EXPECT_EQ(list(offset.reserved), (std::vector<u32>{0, 0}));

    controller.set<u32>(241, 32, 1);
    state.words[0] = 5;
    EXPECT_EQ(cnc_rdlhsstate(h, &state), RC_BUSY);
    EXPECT_EQ(state.words[0], 5);
}

// ---- Lists -------------------------------------------------------------------------------------------

template <typename Entry>
using ReadList = i16(KALEP_CALL*)(u16 handle, u32 first, i32* count, Entry* entries);

template <typename Entry>
void expect_list(ReadList<Entry> read, LaserTable table, i32 entries, u32 size)
{
    LaserMachine machine;
    machine.set_table(table, counted(size * entries));
    const u16 h = machine.handle();
    std::vector<Entry> found(entries);
    const i32 last = entries - 1;
    const struct {
        u32 first;
        i32 count;
        i16 result;
        i32 read;
    } cases[] = {
        {0, entries, RC_OK, entries},
        {3, 2, RC_OK, 2},
        {static_cast<u32>(last), 1, RC_OK, 1},
        {static_cast<u32>(last), 2, RC_LENGTH, 0},
        {0, -1, RC_LENGTH, 0},
        {0, 0, RC_OK, 0},
        {static_cast<u32>(entries), 1, RC_NUMBER, 0},
        {0xFFFFFFFF, 2, RC_NUMBER, 0},
    };
    for (const auto& c : cases) {
        i32 count = c.count;
        EXPECT_EQ(read(h, c.first, &count, found.data()), c.result) << c.first << ", " << c.count;
        EXPECT_EQ(count, c.read);
        for (i32 i = 0; i < count; ++i)
            EXPECT_EQ(bytes_of(found[i]), counted(sizeof(Entry), size * (c.first + i)));
    }
}

TEST(LaserUnitData, HasListsOfWhatWasRecorded)
{
    expect_list<PowerOffsetHistoryEntry>(cnc_rdpwofsthis, LaserTable::power_offset_history, 30, 24);
    expect_list<ManagementTimeEntry>(cnc_rdmngtime, LaserTable::management_times, 30, 8);
    expect_list<DischargeAlarmEntry>(cnc_rddischrgalm, LaserTable::discharge_alarms, 5, 216);

    LaserMachine machine;
    machine.set_table(LaserTable::discharge, counted(188));
    DischargeRecord discharge{};
    EXPECT_EQ(cnc_rddischarge(machine.handle(), &discharge), RC_OK);
    EXPECT_EQ(bytes_of(discharge, 0, 22), counted(22));
    EXPECT_EQ(discharge.reserved, 0);
    EXPECT_EQ(bytes_of(discharge, 24), counted(164, 24));
}

// ---- The nozzle --------------------------------------------------------------------------------------

TEST(LaserUnitData, TellsWhereTheNozzleIs)
{
    for (const double at_one_moment : {0x00, 0x20}) {
        LaserMachine machine({{9991, BYTE, {0x02}}, {11300, BYTE, {at_one_moment}}});
        machine.controller.set<i32>(267, 0, 100, 3, -200, 3, 300, 3, 400, 3); // X and Z of path 2 follow
        const u16 h = machine.handle();
        AxisPositionRecord read{.status = 7};
        EXPECT_EQ(cnc_rdlnzlmcn(h, -1, 4 + 3 * 4, &read), RC_OK);
        EXPECT_EQ(read.status, 7);
        EXPECT_EQ(read.axis, -1);
        EXPECT_EQ(std::vector(read.data, read.data + 4), (std::vector<i32>{100, -200, 300, 0}));
        EXPECT_EQ(cnc_rdlnzlmcn(h, 2, 8, &read), RC_OK);
        EXPECT_EQ(read.axis, 2);
        EXPECT_EQ(read.data[0], -200);
        EXPECT_EQ(cnc_rdlnzlmcn(h, -1, 4 + 3 * 4 - 1, &read), RC_LENGTH);
        EXPECT_EQ(cnc_rdlnzlmcn(h, 4, 8, &read), RC_ATTRIBUTE);
        EXPECT_EQ(cnc_rdlnzlmcn(h, 0, 8, &read), RC_ATTRIBUTE);
    }
    LaserMachine without_nozzle;
    AxisPositionRecord read;
    EXPECT_EQ(cnc_rdlnzlmcn(without_nozzle.handle(), -1, sizeof read, &read), RC_NO_OPTION);
}

// ---- Refusals ----------------------------------------------------------------------------------------

struct Reading {
    const char* name;
    std::function<i16(u16 handle)> read;
    u32 table; // that it reads
    i16 without_table;
};

std::vector<Reading> readings()
{
    static union {
        LaserPowerRecord power;
        LaserActNumRecord numbers;
        char comment[25];
        LaserHsStateRecord state;
        LaserPowerOffsetRecord offset;
        u16 word;
        PowerOffsetHistoryEntry power_offset;
        ManagementTimeEntry time;
        DischargeRecord discharge;
        DischargeAlarmEntry alarm;
    } r;
    const auto counted = [](auto read, auto* entry) {
        return [=](u16 h) {
            i32 count = 1;
            const i16 result = read(h, 0, &count, entry);
            EXPECT_TRUE(count == 0 || result != RC_CNC_CODE_9);
            return result;
        };
    };
    return {
        {"cnc_rdlpwrdat", [](u16 h) { return cnc_rdlpwrdat(h, &r.power); }, 202, RC_UNKNOWN},
        {"cnc_rdlactnum", [](u16 h) { return cnc_rdlactnum(h, &r.numbers); }, 203, RC_NO_OPTION},
        {"cnc_rdlcmmt", [](u16 h) { return cnc_rdlcmmt(h, r.comment); }, 200, RC_UNKNOWN},
        {"cnc_rdlhsstate", [](u16 h) { return cnc_rdlhsstate(h, &r.state); }, 241, RC_NOT_AVAILABLE},
        {"cnc_rdlpoweroffset", [](u16 h) { return cnc_rdlpoweroffset(h, &r.offset); }, 242, RC_NOT_AVAILABLE},
        {"cnc_rdlerrz", [](u16 h) { return cnc_rdlerrz(h, &r.word); }, 207, RC_UNKNOWN},
        {"cnc_rdlagingmode", [](u16 h) { return cnc_rdlagingmode(h, &r.word); }, 208, RC_UNKNOWN},
        {"cnc_rdlagingtime", [](u16 h) { return cnc_rdlagingtime(h, &r.word); }, 209, RC_UNKNOWN},
        {"cnc_rdpwofsthis", counted(cnc_rdpwofsthis, &r.power_offset), 200, RC_UNKNOWN},
        {"cnc_rdmngtime", counted(cnc_rdmngtime, &r.time), 200, RC_NO_OPTION},
        {"cnc_rddischrgalm", counted(cnc_rddischrgalm, &r.alarm), 200, RC_NO_OPTION},
        {"cnc_rddischarge", [](u16 h) { return cnc_rddischarge(h, &r.discharge); }, 200, RC_NO_OPTION},
    };
}

TEST(LaserUnitData, NeedsALaserItsUnitAndItsTables)
{
    {
        Machine mill;
        for (const Reading& r : readings()) EXPECT_EQ(r.read(mill.handle()), RC_NOT_AVAILABLE) << r.name;
        AxisPositionRecord positions;
        EXPECT_EQ(cnc_rdlnzlmcn(mill.handle(), -1, sizeof positions, &positions), RC_NOT_AVAILABLE);
    }
    LaserMachine machine;
    for (const Reading& r : readings()) {
        EXPECT_EQ(r.read(machine.handle()), r.without_table) << r.name;
        if (r.table != 200) continue;
        machine.controller.table(200); // with addresses of 0
        EXPECT_EQ(r.read(machine.handle()), r.without_table) << r.name;
    }
    path_block(machine.record()).laser_unit_index = LASER_UNIT_NONE;
    for (const Reading& r : readings()) EXPECT_EQ(r.read(machine.handle()), RC_CNC_CODE_9) << r.name;
    machine.controller.set<u16>(301, 0, 71);
    u16 error;
    EXPECT_EQ(cnc_rdlerrz(machine.handle(), &error), RC_OK) << "the path's own";
    machine.record().call.capability = 0;
    for (const Reading& r : readings()) EXPECT_EQ(r.read(machine.handle()), RC_NO_OPTION) << r.name;
}

} // namespace
