#include "boards/ethernet_commands.h"

#include <functional>

#include "support/boards.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct EthernetCommands : testing::Test {
    Machine machine;
    const u16 h = machine.handle();
    Boards boards;

    void expect_refused(i16 result, u16 detail, u16 detail2, const char* asked = "")
    {
        machine.expect(result, asked, RC_DATA);
        EXPECT_EQ(machine.record().detail_error, detail);
        EXPECT_EQ(machine.record().detail_error2, detail2);
    }
    // A page of zeros with some words.
    void answer(std::initializer_list<std::pair<u32, u16>> words)
    {
        boards.answer = {.length = BOARD_DATA_BYTES};
        for (const auto& [offset, word] : words) std::memcpy(boards.answer.data + offset, &word, 2);
    }
};

} // namespace

TEST_F(EthernetCommands, HaveACodeForTheUsualDeviceAndOneForTheOthers)
{
    EthernetState state;
    EthernetKey key{{1}};
    EthernetSetting setting{{2}, 3, {4, 5}, {6, 7}};
    EthernetAddresses addresses[2]{};
    EthernetValues values[2]{};
    EthernetBytes bytes;
    EthernetProgress progress;
    EthernetFile file;
    EthernetFileState file_state;
    u16 count;
    const struct {
        std::function<i16(i16 device)> call;
        std::string usual, other; // up to the data
    } cases[] = {
        {[&](i16 device) { return ethernet_0029(h, &state, device); }, "0029()", "0038(0, 0, 0, 5)"},
        {[&](i16 device) { return ethernet_002A(h, &key, &setting, device); }, "002A()", "0039(0, 0, 0, 5)"},
        {[&](i16 device) { return ethernet_002B(h, 7, 1, addresses, device); }, "002B(7, 1)",
         "003A(7, 1, 0, 5)"},
        {[&](i16 device) { return ethernet_002C(h, 7, 2, values, addresses, device); }, "002C(7, 2)",
         "003B(7, 2, 0, 5)"},
        {[&](i16 device) { return ethernet_002D(h, &bytes, device); }, "002D()", "003C(0, 0, 0, 5)"},
        {[&](i16 device) { return ethernet_002E(h, &progress, device); }, "002E()", "003D(0, 0, 0, 5)"},
        {[&](i16 device) { return ethernet_002F(h, 7, 8, &(count = 1), &file, device); }, "002F(7, 8, 1)",
         "003E(7, 8, 1, 5)"},
        {[&](i16 device) { return ethernet_0030(h, 7, &file_state, device); }, "0030(7)", "003F(7, 0, 0, 5)"},
        {[&](i16 device) { return ethernet_0031(h, "A", device); }, "0031() A", "0040(0, 0, 0, 5) A"},
        {[&](i16 device) { return ethernet_0032(h, 7, nullptr, nullptr, nullptr, device); },
         "0032(7, missing 7)", "0041(7, 0, 0, 5, missing 7)"},
        {[&](i16 device) { return ethernet_0033(h, 7, 8, 9, nullptr, nullptr, device); },
         "0033(7, 8, 9, missing 3)", "0042(7, 8, 9, 5, missing 3)"},
        {[&](i16 device) { return ethernet_0034(h, 7, nullptr, nullptr, device); }, "0034(7, missing 3)",
         "0043(7, 0, 0, 5, missing 3)"},
        {[&](i16 device) { return ethernet_0035(h, "A", device); }, "0035() A[40]", "0044(0, 0, 0, 5) A[40]"},
        {[&](i16 device) { return ethernet_0036(h, nullptr, device); }, "0036(missing 1)",
         "0045(0, 0, 0, 5, missing 1)"},
        {[&](i16 device) { return ethernet_0037(h, "A", device); }, "0037() A", "0046(0, 0, 0, 5) A"},
    };
    for (const auto& [call, usual, other] : cases) {
        EXPECT_EQ(call(3), RC_OK) << usual;
        EXPECT_EQ(machine.posted().substr(0, 6 + usual.size()), "board " + usual);
        EXPECT_EQ(call(5), RC_OK) << other;
        EXPECT_EQ(machine.posted().substr(0, 6 + other.size()), "board " + other);
    }
    machine.expect(ethernet_002A(h, &key, &setting), "board 002A() 1 0*15 2 0*5 3 4 5 6 7 0*8",
                   "23*u8 x8 2*u16 2*u32 8*u8"_record);
}

TEST_F(EthernetCommands, NameTheirNumber)
{
    u16 value;
    u32 values[4];
    EthernetNames names;
    EthernetConnection connection;
    const EthernetTarget target{.byte = 1, .values = {2, 3, 4}};
    boards.answer = board_answer<u16>({2});
    machine.expect(ethernet_0028(h, &names), "board 0028()");
    machine.expect(ethernet_0028(h, 5, &names), "board 0028(5)");
    EXPECT_EQ(names.count, 2);
    expect_refused(ethernet_0028(h, 6, &names), 2, 3);
    machine.expect(ethernet_0047(h, 7), "board 0047(0, 0, 0, 7)");
    machine.expect(ethernet_0051(h, 7, &value), "board 0051(7)");
    EXPECT_EQ(value, 2);
    machine.expect(ethernet_0052(h, 5, 9), "board 0052(5) 09 00");
    expect_refused(ethernet_0052(h, 0, 9), 2, 3);
    machine.expect(ethernet_004F(h, 7, &connection), "board 004F(0, 0, 0, 7)");
    machine.expect(ethernet_0050(h, 7, &target, &(values[0] = 5)), "board 0050(0, 0, 0, 7) 1 0*12 2 3 4 5",
                   "17*u32"_record);
    expect_refused(ethernet_004A(h, 1, nullptr), 5, 0);
    expect_refused(ethernet_004F(h, 7, nullptr), 5, 0);
    expect_refused(ethernet_0050(h, 7, &target, nullptr), 5, 0);
    expect_refused(ethernet_0050(h, 7, nullptr, values), 5, 0);
}

TEST_F(EthernetCommands, ReadRecords)
{
    boards.answer = counting_answer();
    EthernetReport report;
    EXPECT_EQ(ethernet_0027(h, &report), RC_OK);
    EXPECT_EQ(report.words[1], 0x0807);
    EXPECT_EQ(report.values[5], 0x201F1E1Du);
    EthernetProgress progress;
    EXPECT_EQ(ethernet_002E(h, &progress), RC_OK);
    EXPECT_EQ(progress.bytes[1], 8);
    EXPECT_EQ(progress.value, 0x0C0B0A09u);
    EthernetFileState file;
    EXPECT_EQ(ethernet_0030(h, 1, &file), RC_OK);
    EXPECT_EQ(std::strlen(file.name), 39u);
    EXPECT_EQ(file.byte, 45);
    EXPECT_EQ(file.words[0], 0x302F);
    EthernetDeviceState device;
    EXPECT_EQ(ethernet_0048(h, &device), RC_OK);
    EXPECT_EQ(device.values[7], 0x34333231u);

    for (const auto& [kind, count] : {std::pair(1, 4), {2, 2}, {4, 2}, {5, 0}, {0, 0}}) {
        u32 values[4] = {};
        EXPECT_EQ(ethernet_004A(h, kind, values), count ? RC_OK : RC_DATA);
        EXPECT_EQ(std::ranges::count_if(values, [](u32 value) { return value != 0; }), count);
    }
}

TEST_F(EthernetCommands, ListFiles)
{
    EthernetFile files[17] = {};
    const struct {
        u16 room, answered;
        i16 result;
        u16 stored;
    } cases[] = {{16, 16, RC_OK, 16}, {3, 16, RC_OK, 3},   {3, 2, RC_OK, 2}, {3, 17, RC_NOT_AVAILABLE, 0},
                 {0, 1, RC_DATA, 0},  {17, 1, RC_DATA, 0}, {3, 0, RC_OK, 0}};
    for (const auto& [room, answered, result, stored] : cases) {
        boards.answer = counting_answer();
        std::memcpy(boards.answer.data, &answered, 2);
        u16 count = room;
        std::memset(files, 0, sizeof files);
        EXPECT_EQ(ethernet_002F(h, 1, 2, &count, files), result) << answered;
        EXPECT_EQ(count, stored);
        if (stored > 0) {
            EXPECT_EQ(files[0].values[1], 0x0C0B0A09u);
        }
        EXPECT_EQ(files[stored].values[1], 0u);
    }
    boards.answer = reject_board_message({});
    u16 count = 3;
    EXPECT_EQ(ethernet_002F(h, 1, 2, &count, files), RC_REJECTED);
    EXPECT_EQ(count, 0);
}

TEST_F(EthernetCommands, ReadAndWriteAddresses)
{
    EthernetAddresses entries[3] = {};
    answer({{0, 0x0201}, {4, 1}, {8, 0x1234}, {100 + 52, 2}, {100 + 56 + 14, 0x5678}, {200, 9}});
    EXPECT_EQ(ethernet_002B(h, 1, 2, entries), RC_OK);
    EXPECT_EQ(entries[0].bytes[1], 2);
    EXPECT_EQ(entries[0].addresses[0].number, 0x1234u);
    EXPECT_EQ(entries[1].addresses[1].words[7], 0x5678);
    EXPECT_EQ(entries[2].bytes[0], 0);

    const EthernetValues values[2] = {{{1, 2, 3, 4, 5}}, {{6}}};
    EXPECT_EQ(ethernet_002C(h, 1, 2, values, entries), RC_OK);
    const BoardMessage& sent = boards.posted.back();
    ASSERT_EQ(sent.length, 240);
    EXPECT_EQ(std::memcmp(&sent.data[20], &entries[0], 100), 0);
    EXPECT_EQ(std::memcmp(&sent.data[120], &values[1], 20), 0);
    EXPECT_EQ(std::memcmp(&sent.data[140], &entries[1], 100), 0);

    answer({{0, 7}, {100 + 52, 3}});
    machine.posted();
    expect_refused(ethernet_002B(h, 1, 2, entries), 77, 1043, "board 002B(1, 2)");
    EXPECT_EQ(entries[0].bytes[0], 1) << "nothing is written";
    for (const i16 count : {0, 17, -1}) {
        expect_refused(ethernet_002B(h, 1, count, entries), 2, 1002);
        expect_refused(ethernet_002C(h, 1, count, values, entries), 2, 1002);
    }
}

TEST_F(EthernetCommands, TellWhichRecordsAreMissing)
{
    EthernetBlock block;
    EthernetCounters counters{{1}};
    EthernetPartner partner{.type = 9};
    EthernetUser user{.type = 9};
    std::memset(&block, 9, sizeof block);
    boards.answer = reject_board_message({});
    machine.expect(ethernet_0032(h, 7, block.state, nullptr, block.details), "board 0032(7, missing 2)",
                   RC_REJECTED);
    EXPECT_EQ(block.state[31], 0) << "the others are zeros";
    EXPECT_EQ(block.setting[0], 9);
    EXPECT_EQ(block.details[215], 0);
    machine.expect(ethernet_0034(h, 7, &counters, &partner), "board 0034(7)", RC_REJECTED);
    EXPECT_EQ(counters.values[0], 0u);
    EXPECT_EQ(partner.type, 0);

    boards.answer = counting_answer();
    EXPECT_EQ(ethernet_0032(h, 7, nullptr, block.setting, block.details), RC_OK);
    EXPECT_EQ(block.setting[0], 33);
    EXPECT_EQ(block.details[0], 97);
    EXPECT_EQ(block.state[0], 0);
    machine.posted();
    EXPECT_EQ(ethernet_0033(h, 7, 8, 9, nullptr, block.details), RC_OK);
    const BoardMessage& sent = boards.posted.back();
    EXPECT_EQ(sent.missing_outputs, 1);
    EXPECT_EQ(sent.length, 312);
    EXPECT_EQ(sent.data[95], std::byte{});
    EXPECT_EQ(sent.data[96], std::byte{97});

    for (const u16 type : {1, 2}) {
        answer({{0, type}, {2, 5}, {20, 'U'}, {64, type}, {68, 'P'}, {108, 6}});
        EXPECT_EQ(ethernet_0036(h, &user), RC_OK);
        EXPECT_EQ(user.type, type);
        EXPECT_EQ(user.words[0], type == 1 ? 5 : 0);
        EXPECT_STREQ(user.name, type == 1 ? "U" : "");
        EXPECT_EQ(ethernet_0034(h, 7, nullptr, &partner), RC_OK);
        EXPECT_EQ(partner.type, type);
        EXPECT_STREQ(partner.name, type == 1 ? "P" : "");
        EXPECT_EQ(partner.words[0], type == 1 ? 6 : 0);
    }
}

TEST_F(EthernetCommands, TellNames)
{
    const std::string name(512, 'N'), too_long(513, 'N');
    machine.expect(ethernet_0035(h, name.c_str()), "board 0035() " + name.substr(0, 39) + " 00");
    EXPECT_EQ(ethernet_0035(h, nullptr), RC_OK);
    machine.posted();
    machine.expect(ethernet_0049(h, nullptr), "board 0049()");
    machine.expect(ethernet_0049(h, "AB"), "board 0049() AB");
    machine.expect(ethernet_004E(h, 7, nullptr), "board 004E(0, 0, 0, 7)");
    machine.expect(ethernet_004E(h, 7, name.c_str()), "board 004E(0, 0, 0, 7) " + name);
    machine.expect(ethernet_004E(h, 7, too_long.c_str()), "", RC_LENGTH);
    for (const char* refused : {static_cast<const char*>(nullptr), name.c_str()}) {
        machine.expect(ethernet_0031(h, refused), "", RC_PROTECTED);
        machine.expect(ethernet_0037(h, refused), "", RC_PROTECTED);
        EXPECT_EQ(machine.record().detail_error, 18);
    }
}
