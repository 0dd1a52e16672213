#include "cnc/servo/wave_machine.h"
#include "cnc/servo/waving_machine.h"
#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;

namespace
{

// Cells that count up behind a head.
Answer cells(std::vector<u8> head, u32 size, u32 bytes)
{
    head.resize(size);
    for (u32 i = 1; i <= bytes; ++i) head.push_back(i);
    return answer_of(head);
}

Bytes entry(u8 type, Bytes cell)
{
    cell.resize(8);
    return Bytes{type, 0, 0, 0} + cell;
}

} // namespace

// ---- The waveform diagnosis --------------------------------------------------------------------------

TEST(WaveCommands, KeepSettings)
{
    Connected<WaveMachine> machine;
    for (u32 i = FIRST_SIGNAL; i < WAVE_CHANNELS; ++i) machine.channels[i].signal.address = ~0u;
    const auto signal = [](u16 word, u8 letter, u8 bit, u32 address) {
        return words({word, WAVE_KIND_SIGNAL}) + Bytes{letter, bit, 0, 0} + dwords({address, 0});
    };
    Bytes settings = words({10, 0, 7}) + Bytes{2, 6} + dwords({0x10005}) + words({8, 11, 12, 0}) +
                     dwords({90000, 80000}) + words({14, 16}) + dwords({40}) + words({0, 9}) + Bytes(8) +
                     dwords({0x10000});
    for (u32 i = 1; i < WAVE_CHANNELS; ++i)
        settings = settings + (i == 8    ? signal(9, 1, 3, 100)
                               : i == 39 ? signal(1, 4, 7, 200)
                                         : words({0, WAVE_KIND_NONE}) + Bytes(12));
    machine.client.expect({
        {{.command = 553, .data = settings}, 0, {}},
        {{.command = 552}, 0, settings},
    });
    EXPECT_EQ(machine.condition.letter, 'G');
    EXPECT_EQ(machine.condition.address, 0x10005u);
    EXPECT_EQ(machine.channels[0].axis, 17u);
    EXPECT_EQ(machine.channels[39].signal.address, 200u);
    machine.posted();
    settings.pop_back();
    machine.expect_failure({.command = 553, .data = settings}, PacketError::no_data);
}

TEST(WaveCommands, ReadSamples)
{
    Connected<WaveMachine> machine;
    machine.condition.wave_channel_word = 6;
    machine.condition.signal_channel_word = 8;
    machine.channels[2] = {{}, 8, 3};
    machine.channels[9].signal = {'G', 100, 7, 0x102};
    machine.controller.answer(0x203F, {});
    machine.controller.answer(0x0050, answer_of<u16>({3}));
    machine.controller.answer(0x1049, answer_of<u32>({2031, 12, 24, 18, 30, 59}));
    machine.controller.answer(0x10A6, answer_of<u32>({0x10203, 4, 5}));
    const Bytes time = words({2031, 12, 24, 18, 30, 59});
    machine.expect({
        {{.command = 130}, 0, {}, "203F(1)"},
        {{.command = 132}, 0, words({3}), "0050()"},
        {{.command = 131}, 0, {}, "203F()"},
        {{.command = 554, .a1 = 2},
         0,
         words({9, 0, 0, 0}) + dwords({0, 3, 6, 0}) + time,
         "1040(); 1049(); 1041(2, 2)"},
        {{.command = 554, .a1 = 9},
         0,
         words({WAVE_KIND_SIGNAL, 0, 2}) + Bytes{2, 7} + dwords({100, 0, 8, 0}) + time,
         "1040(); 1049(); 1041(9, 9)"},
        {{.command = 554, .a1 = 40}, RC_NUMBER, {}, ""},
        {{.command = 555, .a1 = 130, .a2 = 70000, .a3 = 3}, 0, words({0x203, 4, 5}), "10A6(130, 70000, 3)"},
        {{.command = 555, .a1 = 130, .a3 = 5}, 0, words({0x203, 4, 5}), "10A6(130, 0, 5)"},
        {{.command = 555, .a1 = 48, .a3 = 1}, RC_NUMBER, {}, ""},
    });
    machine.expect_failure({.command = 555, .a3 = 0x80000001}, PacketError::no_room);
}

// ---- The tool table of SOC ---------------------------------------------------------------------------

TEST(WaveCommands, MoveSocToolData)
{
    Connected<Machine> machine;
    simulator::Controller& controller = machine.controller;
    // Of the last row two columns are left.
    controller.answer(0x2283, answer_of<u8>({1, 2, 0, 9, 3, 4, 2, 9}));
    controller.answer(0x2284, cells({}, 0, 16));
    controller.answer(0x2285, {});
    const Bytes entries = entry(0, {1}) + entry(2, {10, 9});
    const auto request = [](u16 command, Bytes data = {}) {
        return Request{.command = command, .a1 = 64, .a2 = 5, .a3 = 1, .a4 = 2, .data = data};
    };
    machine.expect({
        {request(840), 0, {2, 1, 0, 0, 4, 3, 2, 0}, "2283(1665, 1, 2) 00*8"},
        {request(841), 0, entries, "2283(1665, 1, 2) 00*8; 2284(1665, 1, 2) 00*16"},
        {request(842, entries), 0, {}, "2285(1665, 1, 2) 01 00*7 09 0A 00*6"},
        {{.command = 840, .a1 = 65, .a2 = 1, .a4 = 1}, RC_NUMBER, {}, ""},
        {{.command = 841, .a2 = 0xFFFF, .a4 = 1}, RC_LENGTH, {}, ""},
    });
    machine.expect_failure(request(842, Bytes(23)), PacketError::no_data);

    // As much as a request carries.
    EXPECT_EQ(machine.client.ask({.command = 840, .a2 = 65, .a4 = 26}).data.size(), 19 * 26 * 4u);
    EXPECT_EQ(machine.client.ask({.command = 841, .a2 = 65, .a4 = 26}).data.size(), 9 * 26 * 12u);
}

TEST(WaveCommands, MoveSocToolDataOfTheController)
{
    Connected<Machine> machine;
    simulator::Controller& controller = machine.controller;
    const std::vector<u8> place = {7, 0, 8, 0, 1, 0, 2, 0, 100, 0, 50, 0};
    std::vector<u8> attributes = place;
    attributes.resize(40);
    for (const u8 byte : {1, 2, 3, 0, 3, 4, 4, 0}) attributes.push_back(byte);
    controller.answer(0x22B4, answer_of(attributes));
    controller.answer(0x22B5, cells({7, 0, 8, 0, 1, 0, 2, 0, 0, 0, 0, 0, 3, 4}, 80, 16));
    controller.answer(0x22B6, answer_of<u16>({7, 8, 1, 2, 100, 50}));
    // Two words, and a value with decimals.
    const Bytes entries = entry(3, {4, 3, 2, 1}) + entry(4, {12, 11, 10, 9, 0, 10, 14, 13});
    const Request wanted{.a1 = 7, .a2 = 3, .a3 = 8, .a4 = 2};
    const auto request = [&](u16 command, Bytes data = {}) {
        Request request = wanted;
        request.command = command;
        request.data = data;
        return request;
    };
    machine.expect({
        {request(899), 0, words({7, 8, 1, 2}) + Bytes{1, 2, 3, 0, 3, 4, 4, 0}, "22B4(458760, 3, 2)"},
        {request(900), 0, words({1, 2}) + entries, "22B4(458760, 3, 2); 22B5(458760, 1, 2)"},
        {request(901, entries + entries + entries),
         0,
         {1, 0, 2, 0},
         "22B6(458760, 3, 2) 01 02 03 04 00 00 00 00 09 0A 0B 0C 0D 0E 00 00 "
         "01 02 03 04 00 00 00 00 09 0A 0B 0C 0D 0E 00 00 01 02 03 04 00 00 00 00 09 0A 0B 0C 0D 0E 00 00"},
        // A row that no request carries.
        {{.command = 901, .a2 = 1, .a4 = 0x7FFF}, 0, {1, 0, 2, 0}, "22B6(0, 0, 32767)"},
    });
    machine.expect_failure(request(901, Bytes(71)), PacketError::no_data);

    // The table has changed between the types and the cells.
    controller.answer(0x22B5, cells({7, 0, 8, 0, 1, 0, 1, 0}, 80, 8));
    EXPECT_EQ(machine.client.ask(request(900)), (Response{900, RC_LENGTH, {}}));
    controller.answer(0x22B4, refused(RC_REJECTED));
    EXPECT_EQ(machine.client.ask(request(900)), (Response{900, RC_REJECTED, {}}));
}

// ---- The data and waves of SOC -----------------------------------------------------------------------

TEST(WaveCommands, ReadSocData)
{
    Connected<Machine> machine;
    machine.expect({{{.command = 839, .a1 = 3}, RC_NO_OPTION, {}, ""}});
    const CncAddress table = machine.controller.table(390);
    for (u32 i = 0; i < 72; ++i) machine.controller.set<u8>(390, i, i);
    machine.controller.set<u32>(304, 4, table);
    machine.expect({
        {{.command = 839, .a1 = 3}, 0, Bytes(16) + words({0x1110, 0x1312, 0x1514, 0x1716}) + Bytes(48), ""},
        {{.command = 839, .a1 = 6},
         0,
         Bytes(48) + Bytes{0x30, 0, 0, 0} + words({0x3534, 0x3736, 0x3938, 0x3B3A}) +
             dwords({0x3F3E3D3C, 0x43424140}) + Bytes(4),
         ""},
        {{.command = 839, .a1 = 7}, RC_ATTRIBUTE, {}, ""},
    });
}

TEST(WaveCommands, ReadSocWavesInPieces)
{
    Connected<WavingMachine> machine;
    machine.pieces = {{1, 2, 3, 4, 5, 6}};
    machine.expect({
        {{.command = 845, .a1 = 2}, RC_NOT_AVAILABLE, {}, ""},
        {{.command = 898, .a1 = 7, .data = dwords({1, 2, 3, 4})}, 0, {}, "308E(7) 1 2 3 4"},
    });
    machine.controller.serve();
    machine.client.expect({
        {{.command = 845, .a1 = 2}, 0, dwords({0}) + words({0x201, 0x403})},
        {{.command = 845, .a1 = 2}, 0, dwords({0}) + words({0x605})},
    });
    machine.controller.serve();
    machine.client.expect({
        {{.command = 845, .a1 = 2}, RC_END_OF_DATA, {}},
        {{.command = 846}, 0, {}},
        {{.command = 846}, RC_NOT_AVAILABLE, {}},
    });
    machine.posted();
    machine.expect_failure({.command = 845, .a1 = 2473}, PacketError::no_room);
    machine.expect_failure({.command = 898, .data = Bytes(15)}, PacketError::no_data);
}
