#include <kalep/tuning.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

using Bytes = std::vector<u8>;

Bytes named(std::initializer_list<u8> head, char letter, std::initializer_list<u8> tail = {})
{
    Bytes bytes = head;
    bytes.insert(bytes.end(), 24, letter);
    bytes.insert(bytes.end(), tail);
    return bytes;
}

} // namespace

TEST(FineSurfaces, ReadNamesUpToTheEndOfTheAnswer)
{
    const struct {
        Bytes answer;
        u16 count;
        std::vector<u8> entries; // 7: untouched
        char letter = 'z';       // of the first one
    } cases[] = {
        {named({1, 105}, 'A', {0, 2}), 2, {1, 0}, 'A'},
        {named({1, 100}, 'A', {0, 1}), 1, {1, 0}, 'A'},
        {named({1, 110}, 'A', {0, 0xFF}), 2, {1, 0}, 'A'}, // no more than were asked for
        {{1, 99, 1, 111, 2}, 2, {1, 1}},
        {{0, 0}, 2, {0, 0}},
        {{0}, 1, {0, 7}},
        {{0, 1}, 1, {0, 7}},
        {{1, 105, 'A'}, 0, {7, 7}},
        {{}, 0, {7, 7}},
    };
    Machine machine;
    const u16 h = machine.handle();
    for (const auto& [answer, count, entries, letter] : cases) {
        machine.controller.answer(0x22B9, answer_of(answer));
        FssPatternName names[] = {{.number = -1, .entry = 7, .name = {'z'}}, {.number = 2, .entry = 7}};
        u16 num = 2;
        machine.expect(cnc_fss_rdptnname(h, &num, names), "22B9() -1 2");
        EXPECT_EQ(num, count) << testing::PrintToString(answer);
        EXPECT_EQ((Bytes{names[0].entry, names[1].entry}), entries) << testing::PrintToString(answer);
        EXPECT_EQ(names[0].name[0], letter);
        EXPECT_EQ(names[0].name[23], letter == 'A' ? 'A' : 0);
    }
    u16 num = 0;
    machine.expect(cnc_fss_rdptnname(h, &num, nullptr), "", RC_DATA);
    std::vector<FssPatternName> many(497);
    for (const u16 wrong : {0, 497}) {
        num = wrong;
        machine.expect(cnc_fss_rdptnname(h, &num, many.data()), "", RC_LENGTH);
    }
}

TEST(FineSurfaces, WriteNamesOfTheKindsThatHaveOne)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22BA, answer_of<u16>({1, 0x102, 2}, DATA_BYTES));
    std::vector<FssPatternName> names(40, {.kind = 105});
    names[0] = {.number = -2, .entry = 7, .kind = 50, .name = {'x'}};
    names[1] = {.number = 3, .entry = 7, .kind = 110, .name = {'A', '\xFF'}};
    u16 num = 2;
    machine.expect(cnc_fss_wrptnname(h, &num, names.data()), "22BA(2) -2 50 3 110 65 -1 0*22", "i16"_record);
    EXPECT_EQ(num, 2);
    EXPECT_EQ(names[0].entry, 1);
    EXPECT_EQ(names[1].entry, 2);
    num = 1;
    machine.expect(cnc_fss_wrptnname(h, &num, names.data()), "22BA(1) -2 50", "i16"_record);
    EXPECT_EQ(num, 1); // of 258

    // A request carries 38 patterns with their names, and one without.
    num = 39;
    EXPECT_EQ(cnc_fss_wrptnname(h, &num, names.data()), RC_OK);
    for (const u16 wrong : {0, 40}) {
        num = wrong;
        machine.posted();
        machine.expect(cnc_fss_wrptnname(h, &num, names.data()), "", RC_LENGTH);
    }
}

TEST(FineSurfaces, MonitorTheTuning)
{
    const struct {
        std::vector<u32> answer;
        u16 count;
        u8 flags[2];
        u16 values[2];
    } cases[] = {
        {{0, 1, 0x10007, 2}, 2, {0, 1}, {99, 7}},
        {{1, 5, 0x100, 1}, 1, {1, 0}, {5, 99}},
        {{0, 0, 3}, 2, {0, 0}, {99, 99}},
        {{0, 1}, 1, {0, 7}, {99, 99}},
    };
    Machine machine;
    const u16 h = machine.handle();
    for (const auto& [answer, count, flags, values] : cases) {
        machine.controller.answer(0x22BB, answer_of(answer));
        FssTuneMonitor monitors[] = {{-1, 99, 7}, {300, 99, 7}};
        u16 num = 2;
        machine.expect(cnc_fss_rdtunemoni(h, &num, monitors), "22BB() -1 300");
        EXPECT_EQ(num, count) << testing::PrintToString(answer);
        for (const int i : {0, 1}) {
            EXPECT_EQ(monitors[i].flag, flags[i]) << testing::PrintToString(answer);
            EXPECT_EQ(monitors[i].value, values[i]) << testing::PrintToString(answer);
        }
    }
}

TEST(FineSurfaces, HavePatterns)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x22B8, 0x2288, 0x22BC}) machine.controller.answer(command, {});
    machine.controller.answer(0x22B7, answer_of<u32>({0x10001, 2, 0xFFFFFFFD, 0xFFFFFFFC}));
    FssPatternInfo info{.selector = 9};
    machine.expect(cnc_fss_rdptninfo(h, &info), "22B7()");
    EXPECT_EQ(info.b, 2);
    machine.expect(cnc_fss_wrptninfo(h, &info), "22B8() 9 1 -3 -4");
    machine.expect(cnc_fss_wrptnslct(h, -5), "22BC() -5");

    u16 numbers[3] = {};
    const i16 value = -7;
    const auto adjustments = [&](u16 pattern) {
        return cnc_fss_rdptnadjst(h, pattern, &numbers[0], &numbers[1], &numbers[2]);
    };
    machine.expect(cnc_fss_wrptnadjst(h, 4, &value), "2288(0, -7, 4)");
    for (const u16 pattern : {0, 0x8000}) {
        machine.expect(adjustments(pattern), "", RC_NUMBER);
        machine.expect(cnc_fss_wrptnadjst(h, pattern, &value), "", RC_NUMBER);
    }
    for (const u32 words : {2, 4, 3}) {
        machine.controller.answer(0x2287, answer_of(std::vector<u32>(words, 0x10005)));
        machine.expect(adjustments(4), "2287(0, 0, 4)", words == 3 ? RC_OK : RC_NOT_AVAILABLE);
        EXPECT_EQ(numbers[2], words == 3 ? 5 : 0);
    }
}

TEST(FineSurfaces, TellTheSelectedPattern)
{
    Machine machine;
    const u16 h = machine.handle();
    FssSelectedPattern pattern{};
    EXPECT_EQ(cnc_fss_rdslctptnname(h, &pattern), RC_UNKNOWN);
    machine.controller.set_text(322, 8, "FINE");
    for (const auto& [number, kind, result, name] :
         {std::tuple(3, 110, RC_OK, "FINE"), {4, 111, RC_OK, ""}, {99, 110, RC_CNC_CODE_9, ""}}) {
        machine.controller.set<u16>(322, 0, number, kind);
        EXPECT_EQ(cnc_fss_rdslctptnname(h, &pattern), result);
        EXPECT_STREQ(pattern.name, name);
        EXPECT_EQ(pattern.number, result == RC_OK ? number : 4);
    }
}
