#include <kalep/pmc_data.h>

#include <algorithm>
#include <limits>
#include <memory>

#include <kalep/pmc.h>

#include "pmc/data/reals.h"
#include "support/pmc_machine.h"

using namespace kalep;
using simulator::answer_of;
using test::host::Bytes;

namespace
{

// Groups of the given sizes, one behind the other.
struct Group {
    u8 type;
    u16 size;
};
void divide(u16 handle, decltype(pmc_wrcntldata) write, const std::vector<Group>& list)
{
    PmcDataGroups groups{.first = 1, .last = static_cast<i16>(list.size())};
    u16 address = 0;
    for (std::size_t i = 0; i < list.size(); address += list[i++].size)
        groups.groups[i] = {.type = list[i].type, .size = list[i].size, .address = address};
    EXPECT_EQ(write(handle, sizeof groups, &groups), RC_OK);
}

using Details = std::pair<u16, u16>;
Details details(u16 handle)
{
    u16 details[2];
    pmc_getdtailerr(handle, details);
    return {details[0], details[1]};
}

struct PmcDataFunctions : test::PmcMachine {
};
struct PmcDataOfTheSecondPath : test::SecondPmc {
};

} // namespace

TEST_F(PmcDataFunctions, DivideTablesIntoGroups)
{
    divide(h, pmc_wrcntldata, {{0, 10}, {1, 20}, {2, 40}, {3, 1}});
    u16 count = 0;
    EXPECT_EQ(pmc_rdcntlgrp(h, &count), RC_OK);
    EXPECT_EQ(count, 4);

    PmcDataGroups read{};
    EXPECT_EQ(pmc_rdcntldata(h, 3, 10, 6 + 8 * 8, &read), RC_OK);
    EXPECT_EQ(read.last, 4);
    EXPECT_EQ(read.groups[1].address, 70);
    EXPECT_EQ(pmc_rdcntldata(h, 3, 10, 6 + 7 * 8, &read), RC_LENGTH);
    EXPECT_EQ(pmc_rdcntldata(h, 0, 1, sizeof read, &read), RC_NUMBER);

    // Two new ones, before the second.
    const u32 editor = request(5, 16);
    const u32 reserved = pmc.read<u32>(pmc.path_directories[0] + 8) + 2 + 8 + 6; // bytes of the second one
    pmc.write<u16>(reserved, 7);
    const PmcDataGroup added[2] = {{.size = 5, .address = 100}, {.size = 5, .address = 105}};
    EXPECT_EQ(pmc_write_data_table_group_data(h, editor, 1, 2, added, 1), RC_OK);
    PmcDataGroup all[6];
    EXPECT_EQ(pmc_read_data_table_group_data(h, 0, 0, 6, all), RC_OK);
    EXPECT_EQ(all[1].address, 100);
    EXPECT_EQ(all[3].address, 10);
    EXPECT_EQ(all[5].type, 3);
    EXPECT_EQ(pmc.read<u16>(reserved), 7);
    EXPECT_EQ(pmc.read<u16>(reserved + 2 * 8), 0);
    EXPECT_EQ(pmc_read_data_table_group_data(h, 0, 0, 7, all), RC_NUMBER);
    EXPECT_EQ(pmc_write_data_table_group_data(h, editor, 7, 1, added, 1), RC_NUMBER); // would leave a gap
    EXPECT_EQ(pmc_write_data_table_group_data(h, editor, 9, 2, added, 0), RC_NUMBER); // there are 10 at most
    EXPECT_EQ(pmc_delete_data_table_group_data(h, editor, 1, 2), RC_OK);
    u32 groups = 0;
    EXPECT_EQ(pmc_get_data_table_group_count(h, 0, &groups), RC_OK);
    EXPECT_EQ(groups, 4u);
    EXPECT_EQ(pmc_delete_data_table_group_data(h, 0, 1, 2), RC_PMC_CODE_19);

    EXPECT_EQ(pmc_wrcntlgrp(h, 0), RC_DATA);
    EXPECT_EQ(pmc_set_data_table_group_count(h, editor, 0), RC_NUMBER);
}

TEST_F(PmcDataFunctions, DivideExtraRelaysForThemselves)
{
    divide(h, pmc_wrcntldata, {{0, 10}});
    divide(h, pmc_wrcntlexrelay, {{0, 10}, {1, 20}, {2, 40}});
    u16 count = 0;
    EXPECT_EQ(pmc_rdcntl_exrelay_grp(h, &count), RC_OK);
    EXPECT_EQ(count, 3);
    PmcDataGroups read{};
    EXPECT_EQ(pmc_rdcntlexrelay(h, 2, 9, sizeof read, &read), RC_OK);
    EXPECT_EQ(read.last, 3);
    EXPECT_EQ(read.groups[1].address, 30);

    const u32 editor = request(5, PMC_EXTRA_RELAYS), data_editor = request(5, PMC_DATA_TABLE); // 100, 101
    PmcDataGroup added{.size = 5, .address = 8000}; // there are as many
    EXPECT_EQ(pmc_write_extra_relay_group_data(h, editor, 1, 1, &added, 1), RC_DATA);
    EXPECT_EQ(details(h), Details(4, 1));
    added.address = 7995;
    EXPECT_EQ(pmc_write_extra_relay_group_data(h, data_editor, 1, 1, &added, 1), RC_PMC_CODE_19);
    EXPECT_EQ(pmc_write_extra_relay_group_data(h, editor, 1, 1, &added, 1), RC_OK);
    EXPECT_EQ(pmc_delete_extra_relay_group_data(h, editor, 2, 1), RC_OK);
    PmcDataGroup all[3];
    EXPECT_EQ(pmc_read_extra_relay_group_data(h, editor, 0, 3, all), RC_OK);
    EXPECT_EQ(all[1].address, 7995);
    EXPECT_EQ(all[2].address, 30);

    u32 groups = 0;
    EXPECT_EQ(pmc_get_extra_relay_max_group_count(h, &groups), RC_OK);
    EXPECT_EQ(groups, 5u);
    EXPECT_EQ(pmc_set_extra_relay_group_count(h, editor, 6), RC_NUMBER);
    EXPECT_EQ(pmc_set_extra_relay_group_count(h, editor, 5), RC_OK);
    EXPECT_EQ(pmc_get_extra_relay_group_count(h, 0, &groups), RC_OK);
    EXPECT_EQ(groups, 5u);
    EXPECT_EQ(pmc_wrcntl_exrelay_grp(h, 6), RC_DATA);
    EXPECT_EQ(pmc_wrcntl_exrelay_grp(h, 2), RC_OK);
    EXPECT_EQ(pmc_get_extra_relay_group_count(h, editor, &groups), RC_OK);
    EXPECT_EQ(groups, 2u);
    pmc.object_status(0, 10) = 1; // somebody changes them
    EXPECT_EQ(pmc_get_extra_relay_group_count(h, 0, &groups), RC_REJECTED);

    EXPECT_EQ(pmc_get_data_table_max_group_count(h, &groups), RC_OK);
    EXPECT_EQ(groups, 10u);
    EXPECT_EQ(pmc_get_data_table_group_count(h, 0, &groups), RC_OK);
    EXPECT_EQ(groups, 1u);

    pmc.answer_unknown({});
    machine.posted();
    machine.expect(pmc_initialize_extra_relay_group(h, editor), "PMC A9(0, 100)");
    machine.expect(pmc_initialize_data_table_group(h, data_editor), "PMC 0C(0, 101)");
    machine.expect(pmc_initialize_data_table_group(h, editor), "", RC_PMC_CODE_19);
}

TEST(PmcExtraRelays, AreNotDividedOnEveryPmc)
{
    test::Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    pmc.item(pmc.path_directories[0], 7) = {};
    const u16 h = machine.handle();
    u16 count;
    u32 groups;
    PmcDataGroups read{};
    EXPECT_EQ(pmc_rdcntl_exrelay_grp(h, &count), RC_UNKNOWN);
    EXPECT_EQ(pmc_wrcntl_exrelay_grp(h, 1), RC_UNKNOWN);
    EXPECT_EQ(pmc_rdcntlexrelay(h, 1, 1, sizeof read, &read), RC_UNKNOWN);
    EXPECT_EQ(pmc_get_extra_relay_group_count(h, 0, &groups), RC_UNKNOWN);
    EXPECT_EQ(pmc_read_extra_relay_group_data(h, 0, 0, 1, read.groups), RC_UNKNOWN);
    EXPECT_EQ(pmc_get_extra_relay_max_group_count(h, &groups), RC_OK);
}

TEST_F(PmcDataFunctions, RefuseGroupsThatThePmcCannotUse)
{
    const struct {
        PmcDataGroup group;
        Details details;
    } rows[] = {
        {{.type = 6, .size = 1}, {2, 2}},
        {{.type = 4, .size = 4}, {2, 2}}, // real numbers, when the PMC has none
        {{.size = 1, .address = 3000}, {4, 2}},
        {{.size = 2, .address = 2999}, {3, 2}},
        {{.size = 1, .address = 2999}, {0, 0}},
    };
    for (const auto& [group, wanted] : rows) {
        PmcDataGroups groups{.first = 2, .last = 2, .groups = {group}};
        EXPECT_EQ(pmc_wrcntldata(h, 6 + 8, &groups), wanted.first ? RC_DATA : RC_OK);
        EXPECT_EQ(details(h), wanted);
    }
    const auto two_bytes = std::make_unique<i16>();
    EXPECT_EQ(pmc_wrcntldata(h, 2, reinterpret_cast<const PmcDataGroups*>(two_bytes.get())), RC_LENGTH);
    pmc.answer(0x0D, answer_of<u8>({1}));
    PmcDataGroups reals{.first = 2, .last = 2, .groups = {{.type = 4, .size = 4}}};
    EXPECT_EQ(pmc_wrcntldata(h, 6 + 8, &reals), RC_OK);
    ++*reinterpret_cast<u8*>(pmc.memory(pmc.mailbox, 1)); // works on a command that somebody gave up
    EXPECT_EQ(pmc_wrcntldata(h, 6 + 8, &reals), RC_SYSTEM);
}

TEST_F(PmcDataFunctions, ReadSettings)
{
    u32 value = 0;
    pmc.answer(0x0D, answer_of<u32>({7}));
    machine.expect(pmc_read_setting(h, 5, 3, &value), "PMC 0D(0, 5, 3)");
    EXPECT_EQ(value, 7u);
    machine.expect(pmc_read_setting(h, 5, 2, &value), "PMC 0D(0, 5, 2)", RC_LENGTH);
    machine.expect(pmc_read_setting(h, 5, 4, &value), "", RC_ATTRIBUTE);
    pmc.answer(0x0E, {});
    machine.expect(pmc_write_setting(h, 5, 2, &value), "PMC 0E(0, 5, 2) 07 00");
}

TEST_F(PmcDataOfTheSecondPath, HasSystemParameters)
{
    const u32 editor = request(5, PMC_SYSTEM_PARAMETERS);
    PmcSystemParameter parameter{};
    pmc.answer(0x44, answer_of(Bytes(64, 7)));
    machine.expect(pmc_read_system_parameter(h, 0, &parameter), "PMC 44(1)");
    machine.expect(pmc_read_system_parameter(h, editor, &parameter), "PMC 44(1, 100)");
    pmc.answer(0x45, {});
    machine.expect(pmc_write_system_parameter(h, editor, &parameter), "PMC 45(1, 100) 07*64");
    machine.expect(pmc_write_system_parameter(h, 0, &parameter), "", RC_PMC_CODE_19);
    pmc.answer(0x44, answer_of(Bytes(63)));
    machine.expect(pmc_read_system_parameter(h, 0, &parameter), "PMC 44(1)", RC_SYSTEM);
    pmc.object_status(1, 6) = 1; // somebody changes them
    machine.expect(pmc_read_system_parameter(h, 0, &parameter), "", RC_REJECTED);
}

// ---- Parameters as text ------------------------------------------------------------------------------

namespace
{

// A PMC with all types of data, and settings that divide the extra relays, too.
struct PmcParameterTexts : testing::Test {
    test::Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    u16 h;

    explicit PmcParameterTexts(u32 data_bytes = 3000)
    {
        for (PmcAreaEntry& area : pmc.areas) {
            if (area.letter == 'K') area.size = 1000;
            if (area.letter == 'D') area.size = data_bytes;
        }
        pmc.publish();
        *memory('K', 906) = std::byte{0x80};
        pmc.answer(0x0D, answer_of<u8>({1})); // real numbers
        Bytes model(40);
        model[0] = 15;
        pmc.answer(0x14, answer_of(model));
        h = machine.handle();
        divide(h, pmc_wrcntldata, {{0, 4}, {1, 4}, {2, 8}, {3, 2}, {4, 12}, {5, 24}});
        divide(h, pmc_wrcntlexrelay, {{1, 2}, {3, 1}});
    }

    std::byte* memory(char letter, u32 byte = 0) { return pmc.memory(pmc.area(0, letter).address + byte, 1); }
    template <typename T>
    void put(char letter, u32 byte, T value)
    {
        std::memcpy(memory(letter, byte), &value, sizeof value);
    }

    std::string read(i32 room)
    {
        std::string text;
        std::vector<char> piece(room);
        EXPECT_EQ(pmc_rdprmstart(h), RC_OK);
        i32 length = room;
        for (; pmc_rdpmcparam(h, &length, piece.data()) == RC_OK; length = room)
            text.append(piece.data(), length);
        EXPECT_EQ(pmc_rdpmcparam(h, &length, piece.data()), RC_END_OF_DATA);
        EXPECT_EQ(pmc_rdprmend(h), RC_OK);
        return text;
    }
    i16 write(const std::string& text)
    {
        EXPECT_EQ(pmc_wrprmstart(h), RC_OK);
        i32 length = text.size();
        const i16 result = pmc_wrpmcparam(h, &length, text.data());
        const Details reason = details(h);
        EXPECT_EQ(pmc_wrprmend(h), result);
        EXPECT_EQ(details(h), reason);
        return result;
    }
};

} // namespace

TEST_F(PmcParameterTexts, RestoreEveryByte)
{
    const std::pair<char, u32> areas[] = {{'T', 80}, {'C', 80}, {'K', 1000}, {'D', 54}, {'E', 3}};
    u8 next = 1;
    for (const auto& [letter, bytes] : areas)
        for (u32 byte = 0; byte < bytes; ++byte) *memory(letter, byte) = std::byte{next += 37};
    put('K', 906, u8{0x80}); // divides the extra relays
    put('D', 18, 1.5f);
    put('D', 22, std::numeric_limits<float>::infinity());
    put('D', 26, -std::numeric_limits<float>::quiet_NaN());
    put('D', 30, 1e300);
    put('D', 38, -std::numeric_limits<double>::infinity());
    put('D', 46, 0.1);

    const std::string text = read(100);
    EXPECT_TRUE(text.starts_with("%\n(PMC=KRA-B,MSID=1) \nN600000 P")) << text.substr(0, 50);
    EXPECT_TRUE(text.ends_with("%"));
    for (const char* line : {"N630000 P6 \n", "N640018 P1.5 (3FC00000)\n", "N640022 P(1.#INF) (7F800000) \n",
                             "N640030 P1E+300 (7E37E43C8800759C) \n", "N640046 P0.1 (3FB999999999999A)\n"})
        EXPECT_NE(text.find(line), text.npos) << line;

    std::vector<std::vector<std::byte>> before;
    for (const auto& [letter, bytes] : areas) {
        before.emplace_back(memory(letter), memory(letter) + bytes);
        std::fill_n(memory(letter), bytes, std::byte{0x55});
    }
    PmcDataGroups groups{.first = 1, .last = 1, .groups = {{.type = 3, .size = 54}}};
    EXPECT_EQ(pmc_wrcntldata(h, sizeof groups, &groups), RC_OK);
    EXPECT_EQ(write(text), RC_OK) << details(h).first << " in line " << details(h).second;
    auto saved = before.begin();
    for (const auto& [letter, bytes] : areas)
        EXPECT_EQ(*saved++, std::vector(memory(letter), memory(letter) + bytes)) << letter;
}

namespace
{

struct PmcParameterTextsOfManyData : PmcParameterTexts {
    PmcParameterTextsOfManyData() : PmcParameterTexts(20001) {}
};

} // namespace

TEST_F(PmcParameterTextsOfManyData, HaveLargerNumbers)
{
    put('T', 78, u16{65535});
    put('D', 18, 1.5f);
    const std::string text = read(1000);
    for (const char* line : {"N6000078 P65535\n", "N6200999 P00000000 \n", "N6300006 P0\n", "N6350014 P2\n",
                             "N6400018 P1.5 (3FC00000) \n", "N6900002 P00000000 \n"})
        EXPECT_NE(text.find(line), text.npos) << line;
    put('D', 18, 2.5f);
    EXPECT_EQ(write(text), RC_OK);
    EXPECT_EQ(*memory('D', 21), std::byte{0x3F});
    EXPECT_EQ(write("%\n(PMC=KRA-B,MSID=1)\nN600000 P1\n"), RC_DATA);
    EXPECT_EQ(details(h), Details(10, 2));
}

TEST_F(PmcParameterTexts, TellWhatIsWrong)
{
    const std::string head = "%\n(PMC=KRA-B,MSID=1)\n";
    const struct {
        std::string text;
        Details wanted; // the reason and the line
    } rows[] = {
        {"N600000\n", {1, 0}},
        {"%\n(PMC=KRB-B,MSID=1)\n", {4, 1}},
        {"%\n(PMC=KRA-B,MSID=2)\n", {7, 1}},
        {head + "N600000 P1", {2, 2}}, // no end
        {head + "600000 P1\n", {9, 2}},
        {head + "N99999 P1\n", {10, 2}},
        {head + "N700000 P1\n", {11, 2}},
        {head + "N630050 P1\n", {13, 2}},
        {head + "N630008 P1\n", {14, 2}},
        {head + "N600000\n", {15, 2}},
        {head + "N600000 P0\nN600002 P65536\n", {16, 3}},
        {head + "N600000 P(1)\n", {16, 2}},
        {head + "N600000 P+-1\n", {16, 2}},
        {head + "N620000 P1\n", {17, 2}},
        {head + "N620000 P(00000001)\n", {17, 2}},
        {head + "N620000 P00000001 (3FC00000)\n", {17, 2}},
        {head + "N600500 P1\n", {18, 2}},
        {head + "N630000 P11\n", {19, 2}},
        {head + "N630006 P5000\n", {20, 2}},
        {head + "N640018 PINF\n", {16, 2}},
        {head + "N640018 P1.#INF\n", {21, 2}},
        {head + "N640018 P(1.#INF)\n", {22, 2}},
        {head + "N640018 P(1.#INF)(3FC00000)\n", {23, 2}},
        {head + "N640018 P1E39\n", {24, 2}},
        {head + "N640018 P1e3\n", {25, 2}},
        {head + "N640018 P1.5 (3FC0)\n", {26, 2}},
        {head + "N640018 P2.5 (3FC00000)\n", {0, 0}}, // the text holds
        {head + "N641000 P7\n", {0, 0}},              // is in no group
    };
    for (const auto& [text, wanted] : rows) {
        EXPECT_EQ(write(text), wanted.first ? RC_DATA : RC_OK) << text;
        EXPECT_EQ(details(h), wanted) << text;
    }
    float real;
    std::memcpy(&real, memory('D', 18), sizeof real);
    EXPECT_EQ(real, 2.5f);
}

TEST_F(PmcParameterTexts, TellAtTheEndWhatWasRefused)
{
    const auto offer = [&](std::string_view text) {
        i32 length = text.size();
        return pmc_wrpmcparam(h, &length, text.data());
    };
    EXPECT_EQ(pmc_wrprmstart(h), RC_OK);
    EXPECT_EQ(offer("%\n(PMC=KRA-B,MSID=1)\nN600000 P\n"), RC_DATA);
    EXPECT_EQ(offer("N600000 P1\nN600002 P2\n%"), RC_OK); // mended, and goes on
    EXPECT_EQ(pmc_wrprmend(h), RC_DATA);
    EXPECT_EQ(details(h), Details(15, 2));
}

TEST_F(PmcParameterTexts, AreNeverWithoutTheNameOfAPmcThatIsOnlyBusy)
{
    const std::string head = "%\n(PMC=KRA-B,MSID=1) \n";
    char text[100] = {};
    i32 length = head.size();
    u8& request = *reinterpret_cast<u8*>(pmc.memory(pmc.mailbox, 1));
    EXPECT_EQ(pmc_rdprmstart(h), RC_OK);
    ++request; // works on a command that somebody gave up
    EXPECT_EQ(pmc_rdpmcparam(h, &length, text), RC_SYSTEM);
    --request;
    char* const rest = text + length;
    length = head.size() - length;
    EXPECT_EQ(pmc_rdpmcparam(h, &length, rest), RC_OK);
    EXPECT_EQ(text, head);
    EXPECT_EQ(pmc_rdprmend(h), RC_OK);

    EXPECT_EQ(pmc_wrprmstart(h), RC_OK);
    ++request;
    length = head.size();
    EXPECT_EQ(pmc_wrpmcparam(h, &length, text), RC_SYSTEM);
    --request;
    EXPECT_EQ(length, 2);
    length = head.size() - 2;
    EXPECT_EQ(pmc_wrpmcparam(h, &length, text + 2), RC_OK);
    EXPECT_EQ(pmc_wrprmend(h), RC_OK); // nothing was refused

    // One that doesn't tell it has none.
    pmc.answer(0x14, simulator::refused(RC_NOT_AVAILABLE));
    EXPECT_TRUE(read(100).starts_with("%\n(PMC=,MSID=1)\n"));
}

TEST_F(PmcParameterTexts, BelongToASession)
{
    char text[100];
    i32 length = 2;
    EXPECT_EQ(pmc_rdpmcparam(h, &length, text), RC_NOT_AVAILABLE);
    EXPECT_EQ(pmc_rdprmstart(h), RC_OK);
    EXPECT_EQ(pmc_wrprmstart(h), RC_BUSY);
    EXPECT_EQ(pmc_rdpmcparam(h, &length, text), RC_OK);
    EXPECT_EQ(length, 2);
    EXPECT_EQ(pmc_rdpmcparam(h, &length, text), RC_LENGTH); // the second line has no room
    EXPECT_EQ(length, 0);
}

TEST(PmcReals, LookTheSameEverywhere)
{
    using Limits = std::numeric_limits<double>;
    const struct {
        double value;
        int digits;
        const char* text;
    } rows[] = {{1.5, 7, "1.5"},
                {-0.0, 7, "-0"},
                {1e10, 7, "1E+010"},
                {1.25e-7, 7, "1.25E-007"},
                {1e300, 15, "1E+300"},
                {Limits::infinity(), 7, "1.#INF"},
                {Limits::quiet_NaN(), 7, "1.#QNAN"},
                {-Limits::quiet_NaN(), 7, "-1.#IND"}};
    for (const auto& [value, digits, text] : rows) EXPECT_EQ(real_to_text(value, digits), text);
    EXPECT_EQ(text_to_real("1E+010"), 1e10);
    EXPECT_EQ(text_to_real("1E-999"), 0);
    EXPECT_EQ(text_to_real("-1E+999"), -Limits::infinity());
    EXPECT_EQ(text_to_real("1.5x"), std::nullopt);
    EXPECT_EQ(text_to_real(""), std::nullopt);
}
