#include <gtest/gtest.h>

#include <functional>

#include <kalep/ethernet_board.h>

#include "support/boards.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct EthernetSettings : testing::Test {
    Machine machine;
    const u16 h = machine.handle();
    Boards boards;

    void expect_details(u16 detail, u16 detail2)
    {
        EXPECT_EQ(machine.record().detail_error, detail);
        EXPECT_EQ(machine.record().detail_error2, detail2);
    }
};

} // namespace

TEST_F(EthernetSettings, ReadWords)
{
    u16 word;
    const struct {
        std::function<i16()> read;
        const char* asked;
    } cases[] = {
        {[&] { return eth_rdembdev(h, &word); }, "board 0003()"},
        {[&] { return eth_rdhost(h, -7, &word); }, "board 0012(-7)"},
        {[&] { return eth_rddsformat(h, &word); }, "board 0018()"},
        {[&] { return eth_dsformat(h, 2, &word); }, "board 0019(2) 02 00"},
        {[&] { return eth_dschkdsk(h, &word); }, "board 001A()"},
        {[&] { return eth_rdrmdinquiry(h, 7, &word); }, "board 001B(7)"},
        {[&] { return eth_rdunsolicmode(h, 7, &word); }, "board 001D(7)"},
    };
    for (const auto& [read, asked] : cases) {
        boards.answer = board_answer<u16>({0x8005, 6});
        machine.expect(read(), asked);
        EXPECT_EQ(word, 0x8005) << asked;
        boards.answer = reject_board_message({});
        machine.expect(read(), asked, RC_REJECTED);
        EXPECT_EQ(word, 0xFFFF) << asked;
        expect_details(5, 347);
    }
    word = 1;
    machine.expect(eth_dsformat(h, 3, &word), "", RC_DATA);
    EXPECT_EQ(word, 0xFFFF);
    expect_details(2, 304);
}

TEST_F(EthernetSettings, WriteWhatIsInItsRange)
{
    const struct {
        std::function<i16(i16)> write;
        i16 good, bad;
        u16 code;
        const char* asked;
    } cases[] = {
        {[&](i16 value) { return eth_wrembdev(h, value); }, 5, 6, 3, "board 0004(5)"},
        {[&](i16 value) { return eth_embrestart(h, value); }, 1, 0, 3, "board 0005(1)"},
        {[&](i16 mode) { return eth_wrdsmode(h, 7, mode); }, 3, 4, 302, "board 0007(3, path 7)"},
        {[&](i16 mode) { return eth_wrdsmode(h, 7, mode); }, 0, -1, 302, "board 0007(path 7)"},
        {[&](i16 number) { return eth_wrhost(h, number, 9); }, 5, 6, 3, "board 0013(5) 09 00"},
        {[&](i16 number) { return eth_wrrmdinquiry(h, number, 9); }, 5, 6, 3, "board 001C(5) 09 00"},
        {[&](i16 number) { return eth_wrunsolicmode(h, number, -9); }, 5, 6, 3, "board 001E(5, -9)"},
        {[&](i16 number) { return eth_applyunsolicprm(h, number); }, 5, -1, 3, "board 0020(5)"},
        {[&](i16 kind) { return net_backup_param(h, kind, "A"); }, 15, 16, 2, "board 0021(15, path 0) A"},
        {[&](i16 kind) { return net_restore_param(h, kind, "A"); }, 27, 28, 2, "board 0022(27, path 0) A"},
        {[&](i16 kind) { return net_restore_param(h, kind, "A"); }, 0, 8, 2, "board 0022(path 0) A"},
    };
    for (const auto& [write, good, bad, code, asked] : cases) {
        machine.expect(write(good), asked);
        machine.expect(write(bad), "", RC_DATA);
        expect_details(2, code);
    }
    machine.expect(eth_disconqavclnt(h, 0xFFFFFFFE), "board 0025(-2)");
    machine.expect(eth_disconqavclntall(h), "board 0026()");
}

TEST_F(EthernetSettings, NameFilesOfParameters)
{
    const std::string name(511, 'N'), long_name(512, 'N');
    machine.expect(net_backup_param(h, 9, name.c_str()), "board 0021(9, path 0) " + name);
    for (const char* refused : {static_cast<const char*>(nullptr), long_name.c_str()}) {
        machine.expect(net_restore_param(h, 9, refused), "", RC_PROTECTED);
        expect_details(18, 9);
    }
}

TEST_F(EthernetSettings, ReadRecords)
{
    boards.answer = counting_answer();
    u16 modes[11] = {};
    machine.expect(eth_rddsmode(h, modes), "board 0006()");
    EXPECT_EQ(modes[9], 0x1413);
    EXPECT_EQ(modes[10], 0);

    EthServerState state{.reserved = 99};
    machine.expect(eth_rddsstate(h, 0x0201, &state), "board 0011(path 513)");
    EXPECT_EQ(state.reserved, 99);
    EXPECT_EQ(state.word2, 0x0807);
    EXPECT_EQ(state.value, 0x0C0B0A09u);
    EXPECT_EQ(state.word4, 0x100F);
    state = {};
    machine.expect(eth_rddsstate(h, 1, &state), "board 0011()", RC_PATH);
    expect_details(0, 0);
    EXPECT_EQ(state.value, 0u);

    EthUnsolicitedState unsolicited;
    machine.expect(eth_rdunsolicstate(h, 2, &unsolicited), "board 001F(2)");
    EXPECT_EQ(std::strlen(unsolicited.text), 63u) << "it fills its field";
    EXPECT_EQ(unsolicited.value, 0x4241);
}

TEST_F(EthernetSettings, ListClients)
{
    boards.answer = counting_answer();
    boards.answer.data[1] = {};
    EthClients clients;
    std::memset(&clients, 0xA5, sizeof clients);
    for (const auto& [count, result] : {std::pair(2, RC_OK), {10, RC_OK}, {11, RC_DATA}, {0xFF, RC_DATA}}) {
        boards.answer.data[0] = static_cast<std::byte>(count);
        machine.expect(eth_rdqavclntinfo(h, &clients), "board 0024()", result);
        EXPECT_EQ(clients.count, count);
        EXPECT_EQ(clients.reserved, 0);
        const u32 last = result == RC_OK ? count - 1 : 0;
        const u8 first = static_cast<u8>(4 + 72 * last + 64 + 1);
        const u32 value = first | (first + 1) << 8 | (first + 2) << 16 | (first + 3) << 24;
        EXPECT_EQ(clients.entries[last].values[0], result == RC_OK ? value : 0);
        if (last < 9) {
            EXPECT_EQ(clients.entries[last + 1].values[0], 0u);
        }
    }
}

TEST_F(EthernetSettings, ReadAndWriteTexts)
{
    char text[BOARD_DATA_BYTES + 1];
    u16 value;
    const struct {
        std::function<i16()> read;
        const char* asked;
        bool has_value = true;
    } readers[] = {
        {[&] { return eth_rddsm198dir(h, 3, text); }, "board 0014(path 3)", false},
        {[&] { return eth_rddsm198host(h, 3, &value, text); }, "board 0016(path 3)"},
        {[&] { return eth_rdembm198host(h, 3, &value, text); }, "board 004B(path 3)"},
    };
    for (const auto& [read, asked, has_value] : readers) {
        const std::string answer = has_value ? "\x05\x01HOST" : "HOST";
        boards.answer = board_answer(std::vector<char>(answer.begin(), answer.end()));
        std::memset(text, 'x', sizeof text);
        machine.expect(read(), asked);
        EXPECT_STREQ(text, "HOST");
        EXPECT_EQ(text[5], 'x') << "the caller may have no more room";
        if (has_value) {
            EXPECT_EQ(value, 0x0105);
        }

        boards.answer = board_answer(std::vector<char>(BOARD_DATA_BYTES, 'L'));
        machine.expect(read(), asked);
        EXPECT_EQ(std::strlen(text), BOARD_DATA_BYTES - (has_value ? 2u : 1u));
        EXPECT_EQ(text[BOARD_DATA_BYTES], 'x');

        boards.answer = reject_board_message({});
        machine.expect(read(), asked, RC_REJECTED);
        EXPECT_STREQ(text, "");
        if (has_value) {
            EXPECT_EQ(value, 0xFFFF);
        }
    }

    boards.answer = {};
    machine.expect(eth_wrdsm198dir(h, 3, "DIR"), "board 0015(path 3) DIR");
    machine.expect(eth_wrdsm198host(h, 3, 5, "ABC"), "board 0017(path 3) 05 00 41 42 43");
    machine.expect(eth_wrembm198host(h, 3, 5, "ABC"), "board 004C(path 3) 05 00 41 42 43 00");
    const std::string name(BOARD_DATA_BYTES - 2, 'N'), long_name = name + "NNN";
    EXPECT_EQ(eth_wrdsm198host(h, 3, 5, name.c_str()), RC_OK);
    machine.posted();
    machine.expect(eth_wrembm198host(h, 3, 5, name.c_str()), "", RC_LENGTH);
    machine.expect(eth_wrdsm198dir(h, 3, long_name.c_str()), "", RC_LENGTH);
}
