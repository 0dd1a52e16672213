#include "remote/connected.h"
#include "support/laser.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;
using simulator::BYTE;

namespace
{

// A number, and values without decimals.
Bytes numbered(u32 number, std::vector<u32> values, u32 room)
{
    values.resize(room);
    Bytes bytes = dwords({number});
    for (const u32 value : values) bytes = bytes + dwords({value}) + words({10, 0});
    return bytes;
}

// Words of the kernel that count from 1, and how a client sees them: as words (W), as double words (D) or not
// at all (-).
std::vector<u16> counted(u32 count)
{
    std::vector<u16> values(count);
    for (u32 i = 0; i < count; ++i) values[i] = static_cast<u16>(i + 1);
    return values;
}
Bytes counted(const std::string& fields, u16 first = 1)
{
    Bytes bytes;
    for (u16 word = first; const char field : fields) {
        if (field == 'D') append(bytes, word + 1, 2);
        append(bytes, field == '-' ? 0 : word, 2);
        word += field == 'D' ? 2 : 1;
    }
    return bytes;
}

TEST(LaserCommands, ReadWhatTheUnitDoes)
{
    Connected<LaserMachine> machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{0, BYTE, {0}}, {3135, BYTE, {1}}, {9991, BYTE, {0x02}}});
    path_block(machine.record()).laser_nozzle_b = 1;
    controller.set<i16>(191, 36, 1, 2, 3, 4, 5, -6);
    controller.set<i32>(191, 36 + 12, 70, -80);
    controller.set<i16>(191, 36 + 20, 7);
    controller.set<u8>(191, 36 + 22, 0, 9, 10);
    controller.set<u8>(201, 4, 0, 0, 0, 12);
    controller.set_value({}, 'F', 123);
    controller.set<i16>(202, 16 + 2, 1, -2, 3);
    controller.set<i32>(8, 0, 12345, 2);
    controller.set<i16>(203, 18 + 2, 5, 6, -7);
    controller.set<u16>(207, 2, 0xFFFE);
    controller.set<u16>(208, 2, 80);
    controller.set<u16>(209, 2, 90);
    controller.set<u32>(241, 32, 0, 1, 2, 0x00040003, 0x06050005, 0x0A090807);
    controller.set<u32>(242, 24, 0, 0x00020001, 0x00040003, 0x00060005);
    controller.set<i32>(267, 0, 100, 3, -200, 3, 300, 3);
    machine.set_table(LaserTable::comment, std::vector<char>{'M', 'S', '\0'});

    const auto negative = [](i32 value) { return static_cast<u32>(value); };
    const auto position = [](u32 value, u32 decimals) { return dwords({value}) + words({10, decimals}); };
    Bytes positions = position(100, 3) + position(negative(-200), 3) + position(300, 3);
    for (u32 i = 3; i < machine.record().node_work_area->system.max_axes; ++i)
        positions = positions + position(0, 0);
    machine.expect({
        {{.command = 266}, RC_OK, numbered(15, {1, negative(-2), 3, 12345, 2}, 8), ""},
        {{.command = 267},
         RC_OK,
         numbered(0x3FF, {1230, 1, 2, 3, 4, 5, negative(-6), 7, 70, negative(-80), 12, 1, 9, 10}, 25),
         ""},
        {{.command = 268}, RC_OK, numbered(0, {0, 0, 0, 0, 0xFFFE}, 8), ""},
        {{.command = 269}, RC_OK, dwords({3, 5, 6, negative(-7), 0, 0, 0, 0, 0}), ""},
        {{.command = 270}, RC_OK, text("MS", 32), ""},
        {{.command = 601}, RC_OK, words({80}), ""},
        {{.command = 603}, RC_OK, words({90}), ""},
        {{.command = 624},
         RC_OK,
         dwords({1, 2}) + words({3, 4, 5}) + Bytes{5, 6, 7, 8, 9, 10} + Bytes(8),
         ""},
        {{.command = 625}, RC_OK, words({1, 2, 3, 4, 5, 6}) + Bytes(8), ""},
        {{.command = 653, .a1 = 2}, RC_OK, position(negative(-200), 3), ""},
        {{.command = 653, .a1 = 0xFFFF}, RC_OK, positions, ""},
    });
}

TEST(LaserCommands, ReadWhatItHasRecorded)
{
    Connected<LaserMachine> machine;
    machine.set_table(LaserTable::power_offset_history, counted(30 * 12));
    machine.set_table(LaserTable::management_times, counted(30 * 4));
    machine.set_table(LaserTable::discharge, counted(94));
    machine.set_table(LaserTable::discharge_alarms, counted(5 * 108));
    const std::string values(40, 'D'), alarm = "WWWWWWDDWWWWDWWWW" + values + "WWWWWWWW";
    machine.expect({
        {{.command = 348, .a1 = 1, .a2 = 2}, RC_OK, counted("DDWWWWWW", 13) + counted("DDWWWWWW", 25), ""},
        {{.command = 349, .a1 = 29, .a2 = 1}, RC_OK, counted("DD", 29 * 4 + 1), ""},
        {{.command = 349, .a1 = 29, .a2 = 2}, RC_LENGTH, {}, ""},
        {{.command = 351}, RC_OK, counted("WWWWWWWWWWW-D" + values), ""},
        {{.command = 352, .a1 = 3, .a2 = 2}, RC_OK, counted(alarm + alarm, 3 * 108 + 1), ""},
    });
    machine.expect_failure({.command = 348, .a2 = 0xFFFFFFFF}, PacketError::no_room);
}

TEST(LaserCommands, ReadAlarmsWhileTheHistoryIsStopped)
{
    Connected<LaserMachine> machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x1108, answer_of<u32>({2}));
    controller.answer(0x1046, answer_of<char>({'H', 'O', 'T'}));
    controller.on(0x222B, [](const KernelQueueEntry& entry) {
        std::vector<u8> alarm(90); // one at a time
        alarm[0] = static_cast<u8>(entry.arg1 + 1);
        alarm[2] = 3;
        alarm[4] = 4;
        alarm[17] = 5;
        return answer_of(alarm);
    });
    const Bytes first = words({1, 3, 4, 0, 0, 0, 0, 0, 0x500, 3}) + text("HOT", 64) + Bytes(6);
    const Bytes second = words({2, 3, 4, 0, 0, 0, 0, 0, 0x500, 0}) + Bytes(70);
    const Request request{.command = 902, .a1 = 1, .a2 = 9, .a3 = 4};
    machine.expect({{request, RC_NOT_AVAILABLE, {}, ""}});
    EXPECT_EQ(machine.client.ask({.command = 103}).result, RC_OK);
    machine.posted();
    machine.expect({
        {request, RC_OK, dwords({2, 2}) + first + second, "222B(0, 1); 1046(3, 4); 222B(1, 1)"},
        {{.command = 902, .a1 = 1, .a2 = 9, .a3 = 1}, RC_LENGTH, {}, ""},
        {{.command = 902, .a1 = 3, .a2 = 9, .a3 = 1}, RC_NUMBER, {}, ""},
    });
    EXPECT_EQ(machine.client.ask({.command = 104}).result, RC_OK);
    machine.posted();
    machine.expect({{request, RC_NOT_AVAILABLE, {}, ""}});
}

TEST(LaserCommands, ReadTrendData)
{
    Connected<LaserMachine> machine;
    PathBlock& path = path_block(machine.record());
    path.laser_trend_enabled = path.laser_trend_ready = 1;
    path.laser_bits_29900 = 3;
    const auto records = [](u32 bytes) {
        const std::vector<u16> words = counted(bytes / 2);
        const auto* first = reinterpret_cast<const u8*>(words.data());
        return answer_of<u8>({first, first + bytes});
    };
    machine.controller.answer(0x22C3, records(6));
    machine.controller.answer(0x3090, records(2 * 512));
    machine.controller.answer(0x3091, records(1024));
    machine.expect({{{.command = 915}, RC_OK, words({1, 2, 3}) + Bytes(22), "22C3()"}});

    const struct {
        Request request;
        u32 bytes; // of the answer
        const char* asked;
    } cases[] = {
        {{.command = 916, .a1 = 5, .a2 = 3}, 2 * 512, "3090(5, 3)"},
        {{.command = 917, .a1 = 5, .a2 = 1}, 1024, "3091(5, 1)"},
    };
    for (const auto& [request, bytes, asked] : cases) {
        Response response = machine.client.ask(request);
        EXPECT_EQ(response.data.size(), bytes);
        response.data.resize(18);
        EXPECT_EQ(response.data, counted("DDWWWWW"));
        EXPECT_EQ(machine.posted(), asked);
    }
    machine.expect_failure({.command = 917, .a2 = 5}, PacketError::no_room);
}

} // namespace
