#include <gtest/gtest.h>

#include <functional>

#include <kalep/check3d.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

struct Check3dSettings : testing::Test {
    Machine machine;
    const u16 h = machine.handle();
};

} // namespace

TEST_F(Check3dSettings, ReadNumbers)
{
    u16 number;
    const struct {
        std::function<i16()> read;
        const char* asked;
        u16 after_failure = 0;
    } cases[] = {
        {[&] { return cnc_rdtdifignum(h, &number); }, "2179()"},
        {[&] { return cnc_rdtdiinitview(h, &number); }, "219F()"},
        {[&] { return cnc_rdtdieffectshape(h, -1, 0xFFFE, &number); }, "2182(-1, 65534)"},
        {[&] { return cnc_rdtdicurrentshape(h, -2, 7, &number); }, "218D(-2, 7)"},
        {[&] { return cnc_rdtdiblankfigno(h, &number); }, "229D()", 9},
    };
    for (const auto& [read, asked, after_failure] : cases) {
        machine.controller.answer_unknown(answer_of<u16>({0x8005, 6}));
        number = 9;
        machine.expect(read(), asked);
        EXPECT_EQ(number, 0x8005);
        machine.controller.answer_unknown(refused(RC_REJECTED));
        number = 9;
        machine.expect(read(), asked, RC_REJECTED);
        EXPECT_EQ(number, after_failure) << asked;
    }

    i32 first = 9, second = 9;
    machine.expect(cnc_rdtdiseltool(h, 0x80000000, &first, &second), "2186(0, -2147483648)", RC_REJECTED);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(second, 0);
    machine.controller.answer(0x2186, answer_of<i32>({-5, 6}));
    EXPECT_EQ(cnc_rdtdiseltool(h, 1, &first, &second), RC_OK);
    EXPECT_EQ(first, -5);
    EXPECT_EQ(second, 6);

    TdiInfo info{{9}};
    EXPECT_EQ(cnc_rdtdiinfo(h, &info), RC_REJECTED);
    EXPECT_EQ(info.words[0], 9);
    machine.controller.answer(0x2176, answer_of<u16>({1, 2, 3, 4, 5, 6, 7, 8}));
    EXPECT_EQ(cnc_rdtdiinfo(h, &info), RC_OK);
    EXPECT_EQ(info.words[7], 8);
}

TEST_F(Check3dSettings, WriteNumbers)
{
    machine.controller.answer_unknown({});
    machine.expect(cnc_wrtdifignum(h, 0x1234), "217A() 34 12");
    machine.expect(cnc_wrtdiinitview(h, 0x1234), "21A0() 34 12");
    machine.expect(cnc_wrtdieffectshape(h, -1, 2, 0x1234), "2183(-1, 2) 34 12");
    machine.expect(cnc_settdiobjectshape(h, 0, 0x1234), "21A1() 34 12");
    machine.expect(cnc_settdiobjectshape(h, 3, 0x1234), "21A1(0, 3) 34 12");
    machine.expect(cnc_settditoolshape(h, 3, 0x1234), "2175(0, 3) 34 12");
    machine.expect(cnc_settditoolshape(h, 0, 0x1234), "", RC_NUMBER);
}

TEST_F(Check3dSettings, TellTheState)
{
    TdiStatus status;
    EXPECT_EQ(cnc_chktdistatus(h, &status), RC_UNKNOWN);
    machine.controller.set<u16>(312, 0, 1, 2, 3, 0xFFFF);
    machine.controller.set<u8>(312, 8, 0xFE);
    machine.expect(cnc_chktdistatus(h, &status), "");
    EXPECT_EQ(status.state, -2);
    EXPECT_EQ(status.words[0], 1);
    EXPECT_EQ(status.words[3], 0xFFFF);
}

TEST_F(Check3dSettings, ReadLists)
{
    std::vector<TdiNameSetting> named(20, {{1, 2, 3, 4}, "CHUCK"});
    named[0].name[7] = 'X';
    std::ranges::fill(named[1].name, 'F');
    machine.controller.answer(0x2177, answer_of(named));
    std::vector<TdiDispSetting> shown(20, {{1, 2}, {3, 4}});
    machine.controller.answer(0x217B, answer_of(shown));

    // Whatever the controller answers, nobody gets more than was asked for.
    const struct {
        u16 wanted, names, settings;
    } cases[] = {{3, 3, 3}, {14, 14, 10}, {0xFFFF, 14, 10}};
    for (const auto& [wanted, names_there, settings_there] : cases) {
        std::vector<TdiNameSetting> names(names_there);
        u16 count = wanted;
        EXPECT_EQ(cnc_rdtdinamesetting(h, -1, 2, &count, names.data()), RC_OK);
        EXPECT_EQ(count, names_there);
        EXPECT_EQ(machine.controller.posted.back().entry.arg3, names_there);
        EXPECT_EQ(names[1].words[3], 4);
        EXPECT_EQ(std::string(names[1].name, 12), std::string(12, 'F'));
        EXPECT_EQ(std::string(names[0].name, 12), std::string("CHUCK") + std::string(7, '\0'));
        std::vector<TdiDispSetting> settings(settings_there);
        count = wanted;
        EXPECT_EQ(cnc_rdtdidispsetting(h, -1, 2, &count, settings.data()), RC_OK);
        EXPECT_EQ(count, settings_there);
        for (const TdiDispSetting& setting : settings) EXPECT_EQ(setting.bytes[1], 4);
    }

    machine.posted();
    TdiNameSetting names[14];
    u16 count = 0;
    machine.expect(cnc_rdtdinamesetting(h, -1, 2, &count, names), "2177(-1, 2)");
    EXPECT_EQ(count, 0);
    count = 14;
    named.resize(3);
    machine.controller.answer(0x2177, answer_of(named));
    machine.expect(cnc_rdtdinamesetting(h, -1, 2, &count, names), "2177(-1, 2, 14)");
    EXPECT_EQ(count, 3);
    machine.controller.answer(0x2177, refused(RC_REJECTED));
    EXPECT_EQ(cnc_rdtdinamesetting(h, -1, 2, &count, names), RC_REJECTED);
    EXPECT_EQ(count, 0);
}

TEST_F(Check3dSettings, WriteLists)
{
    machine.controller.answer_unknown({});
    constexpr RecordLayout NAME = "4*u16 t12"_record, SHOWN = "2*u16 2*u8"_record;
    const std::vector<TdiNameSetting> names(15, {{1, 2, 3, 4}, {'T', 'A', 'B', 'L', 'E', 0, 'X'}});
    machine.expect(cnc_wrtdinamesetting(h, -1, 2, 2, names.data()),
                   "2178(-1, 2, 2) 0 0 3 4 TABLE 0 0 3 4 TABLE", NAME);
    EXPECT_EQ(cnc_wrtdinamesetting(h, -1, 2, 14, names.data()), RC_OK);
    const auto sent = machine.controller.posted.back().data<TdiNameSetting>();
    ASSERT_EQ(sent.size(), 14u);
    EXPECT_EQ(sent[13].name[6], '\0');
    machine.posted();
    machine.expect(cnc_wrtdinamesetting(h, -1, 2, 15, names.data()), "", RC_LENGTH);

    const std::vector<TdiDispSetting> shown(11, {{1, 2}, {3, 4}});
    machine.expect(cnc_wrtdidispsetting(h, -1, 2, 2, shown.data()), "217C(-1, 2, 2) 0 0 3 4 0 0 3 4", SHOWN);
    EXPECT_EQ(cnc_wrtdidispsetting(h, -1, 2, 10, shown.data()), RC_OK);
    machine.posted();
    machine.expect(cnc_wrtdidispsetting(h, -1, 2, 11, shown.data()), "", RC_LENGTH);
}

TEST_F(Check3dSettings, ReadAndWriteTheComment)
{
    const struct {
        i16 room;
        i16 length;
        std::string text; // with what follows it
    } cases[] = {
        {20, 10, std::string("TURNING 12") + std::string(11, '\0') + '#'},
        {10, 10, std::string("TURNING 12") + '\0' + '#'},
        {4, 4, std::string("TURN") + '\0' + '#'},
        {0, 0, std::string(1, '\0') + '#'},
    };
    machine.controller.answer(
        0x220D, answer_of(std::vector<char>{'T', 'U', 'R', 'N', 'I', 'N', 'G', ' ', '1', '2', 0}));
    for (const auto& [room, length, text] : cases) {
        std::string read(room + 2, '#');
        i16 count = room;
        EXPECT_EQ(cnc_rdtdicomment(h, &count, read.data()), RC_OK);
        EXPECT_EQ(machine.controller.posted.back().entry.arg3, static_cast<u32>(room));
        EXPECT_EQ(count, length);
        EXPECT_EQ(read, text);
    }
    machine.posted();
    char text[] = "##";
    i16 count = -1;
    machine.expect(cnc_rdtdicomment(h, &count, text), "", RC_LENGTH);
    EXPECT_EQ(count, 0);
    machine.controller.answer(0x220D, refused(RC_REJECTED));
    count = 1;
    EXPECT_EQ(cnc_rdtdicomment(h, &count, text), RC_REJECTED);
    EXPECT_EQ(count, 0);
    EXPECT_STREQ(text, "##");
    machine.posted();

    machine.controller.answer(0x220E, {.length = 3});
    u16 sent = 4;
    machine.expect(cnc_wrtdicomment(h, &sent, "TURN"), "220E(type 4) TURN 00");
    EXPECT_EQ(sent, 3);
    machine.controller.answer(0x220E, refused(RC_REJECTED));
    EXPECT_EQ(cnc_wrtdicomment(h, &sent, "TURN"), RC_REJECTED);
    EXPECT_EQ(sent, 0);
    machine.posted();
    const std::string longest(0x10000, 'A');
    sent = 0xFFFF;
    machine.expect(cnc_wrtdicomment(h, &sent, longest.c_str()), "", RC_LENGTH);
}
