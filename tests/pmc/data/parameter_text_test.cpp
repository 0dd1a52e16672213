#include <kalep/pmc_data.h>

#include <algorithm>
#include <cstring>

#include <kalep/pmc.h>

#include "pmc/data/data.h"
#include "support/pmc_machine.h"

using namespace kalep;
using simulator::answer_of;
using test::details;
using test::Details;
using test::divide;
using test::host::Bytes;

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

TEST_F(PmcParameterTexts, HoldTheExtraRelaysAsTheyAreDivided)
{
    const struct {
        u8 settings; // K906
        bool has_groups;
        std::string_view first; // line of the relays; else the text ends there
    } rows[] = {
        {0, false, "N690000 P-2\n"}, {0x80, true, "N690000 P510 \n"}, {8, false, "%"}, {0x88, false, "%"}};
    for (const auto& [settings, has_groups, first] : rows) {
        SCOPED_TRACE(testing::Message() << u32{settings});
        put('K', 906, settings);
        put('E', 0, u16{510});
        const std::string text = read(1000);
        EXPECT_EQ(text.find("N635000 ") != text.npos, has_groups);
        EXPECT_EQ(text.substr(std::min(text.find("N69"), text.size() - 1), first.size()), first);
        put('E', 0, u16{0});
        EXPECT_EQ(write(text), RC_OK);
        EXPECT_EQ(*memory('E'), std::byte{first == "%" ? u8{0} : u8{0xFE}});
    }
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

    pmc.answer(0x14, simulator::refused(RC_BUSY));
    EXPECT_EQ(pmc_rdprmstart(h), RC_OK);
    length = head.size();
    EXPECT_EQ(pmc_rdpmcparam(h, &length, text), RC_BUSY);
    EXPECT_EQ(pmc_rdprmend(h), RC_OK);

    // One that doesn't tell it has none.
    pmc.answer(0x14, simulator::refused(RC_NOT_AVAILABLE));
    EXPECT_TRUE(read(100).starts_with("%\n(PMC=,MSID=1)\n"));
}

TEST_F(PmcParameterTexts, BelongToASession)
{
    char text[100];
    i32 length = 2;
    EXPECT_EQ(pmc_rdpmcparam(h, &length, text), RC_NOT_AVAILABLE);
    pmc.answer(0x10, {.status = 38, .detail = 3, .third = 6}); // is not permitted
    machine.posted();
    machine.expect(pmc_wrprmstart(h), "PMC 10(0, 17, 12)", RC_REJECTED);
    machine.expect(pmc_rdprmstart(h), "PMC 10(0, 17, 5)"); // anybody may read
    EXPECT_EQ(pmc_wrprmstart(h), RC_BUSY);
    EXPECT_EQ(pmc_rdpmcparam(h, &length, text), RC_OK);
    EXPECT_EQ(length, 2);
    EXPECT_EQ(pmc_rdpmcparam(h, &length, text), RC_LENGTH); // the second line has no room
    EXPECT_EQ(length, 0);
}
