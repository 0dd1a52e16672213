#include <kalep/machine.h>

#include "core/text/text.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using test::Machine;

namespace
{

struct Entry {
    u32 group, mcode, length;
    char name[72];
};

} // namespace

TEST(McodeGroups, AreReadToTheLastEntry)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x1069, [](KernelQueueEntry& entry) -> std::optional<Answer> {
        std::vector<Entry> entries(entry.arg2);
        for (u32 i = 0; i < entry.arg2; ++i) {
            entries[i] = {i + 1, entry.arg1 + i, 100}; // a length that can't be
            copy_text("COOLANT AND MUCH MORE", entries[i].name);
        }
        entries[0].length = 7;
        return answer_of(entries);
    });
    MgrpDataRecord read[100];
    i16 count = 100;
    EXPECT_EQ(cnc_rdmgrpdata(h, 400, &count, read), RC_OK);
    EXPECT_EQ(count, 100);
    EXPECT_STREQ(read[0].name, "COOLANT");
    EXPECT_EQ(read[99].mcode, 499);
    EXPECT_EQ(std::string(read[99].name, 20), "COOLANT AND MUCH MOR");
    count = 10;
    machine.posted();
    machine.expect(cnc_rdmgrpdata(h, 495, &count, read), "1069(495, 5)");
    EXPECT_EQ(count, 5);
    machine.expect(cnc_rdmgrpdata(h, 500, &count, read), "", RC_NUMBER);
    count = 0;
    machine.expect(cnc_rdmgrpdata(h, 0, &count, read), "", RC_LENGTH);
}

TEST(McodeGroups, AreWrittenWithTheirSign)
{
    Machine machine;
    machine.controller.answer(0x2089, {});
    struct {
        i16 first, reserved, count, groups[40];
    } groups{480, 0, 40, {-1, 2}};
    machine.expect(cnc_wrmgrpdata(machine.handle(), reinterpret_cast<MgrpWriteRecord*>(&groups)),
                   "2089(480, 20) -1 2 0*18");
}

TEST(InterferenceChecks, HaveValuesForTheAxesOfAPlane)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x005B, answer_of<u32>({40}));
    controller.set_parameters({{1022, simulator::BYTE | simulator::PER_AXIS, {1, 2, 3}}});
    const u16 h = machine.handle();
    controller.on(0x106E, [](KernelQueueEntry& entry) -> std::optional<Answer> {
        std::vector<i32> pairs;
        for (i32 i = 0; i < entry.data_length; ++i)
            pairs.insert(pairs.end(), {static_cast<i32>(100 * entry.arg1) + i, 3});
        return answer_of(pairs, DATA_PAIRS);
    });
    u32 entries;
    EXPECT_EQ(cnc_rdintinfo(h, &entries), RC_OK);
    EXPECT_EQ(entries, 40u);
    struct {
        i16 first, type, last, reserved;
        i32 values[60];
    } read{};
    auto* record = reinterpret_cast<IntChkRecord*>(&read);
    EXPECT_EQ(cnc_rdintchk(h, 35, -1, 50, 8 + 4 * 36, record), RC_OK);
    EXPECT_EQ(read.last, 40);
    EXPECT_EQ(read.values[29], 3529);
    EXPECT_EQ(read.values[30], 4000); // of the second request
    EXPECT_EQ(cnc_rdintchk(h, 35, -1, 50, 8 + 4 * 36 - 1, record), RC_LENGTH);
    EXPECT_EQ(cnc_rdintchk(h, 41, -1, 50, 1000, record), RC_NUMBER);
    EXPECT_EQ(cnc_rdintchk(h, 1, 6, 1, 1000, record), RC_ATTRIBUTE);

    controller.answer(0x2090, {});
    read = {2, 4, 3, 0, {7, 8}};
    machine.posted();
    machine.expect(cnc_wrintchk(h, 16, record), "2090(2, 3, 4, type 5) 7 3 8 3");
    read.type = -1;
    machine.expect(cnc_wrintchk(h, 55, record), "", RC_LENGTH);
    read = {39, 0, 41, 0, {}}; // of which the last one does not exist
    machine.expect(cnc_wrintchk(h, 8 + 4 * 2, record), "", RC_LENGTH);
    machine.expect(cnc_wrintchk(h, 8 + 4 * 3, record), "2090(39, 40, type 5) 0 3 0 3");
    controller.on(0x2090, [](const KernelQueueEntry& entry) {
        return entry.arg1 == 1 ? Answer{} : simulator::refused(RC_NUMBER);
    });
    read = {1, 0, 40, 0, {}};
    EXPECT_EQ(cnc_wrintchk(h, 8 + 4 * 40, record), RC_NUMBER); // the last 8 have not been written
}

TEST(InterferenceChecks, AreSentWithTheDecimalsOfTheirAxes)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x005B, answer_of<u32>({40}));
    controller.answer(0x2090, {});
    // X is the third axis of space, Y the first, and Z stands for the one that is missing. On the lathe, X is
    // the third, Z the first.
    controller.set_parameters(
        {{1022, simulator::BYTE | simulator::PER_AXIS, {3, 1, 0, 3, 1}}, {1031, simulator::BYTE, {3}}});
    controller.set<u32>(2, 0, 0x00, 0x10, 0x20, 0x30, 0x40); // 2 to 6 decimals
    controller.set<u32>(40, 24, 1);                          // one more on the mill, for option 12
    const u16 h = machine.handle();

    constexpr struct {
        i16 path, type;
        u32 option;
        const char* sent;
    } CASES[] = {
        {1, -1, 0, "2090(1, 1, -1, type 5) 1 3 2 4 3 2 4 3 5 4 6 2"},
        {1, 4, 0, "2090(1, 1, 4, type 5) 1 4"},
        {1, 5, 1, "2090(1, 1, 5, type 5) 1 3"},
        {2, -1, 0, "2090(1, 1, -1, path 2, type 5) 1 6 2 5 3 6 4 5 5 6 6 5 7 6 8 5"},
        {2, 2, 0, "2090(1, 1, 2, path 2, type 5) 1 6"},
        {2, 3, 0, "2090(1, 1, 3, path 2, type 5) 1 5"},
    };
    struct {
        i16 first, type, last, reserved;
        i32 values[8];
    } written{1, 0, 1, 0, {1, 2, 3, 4, 5, 6, 7, 8}};
    for (const auto& c : CASES) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, c.sent);
        ASSERT_EQ(cnc_setpath(h, c.path), RC_OK);
        ASSERT_EQ(cnc_setlibopt(h, 12, &c.option, sizeof c.option), RC_OK);
        written.type = c.type;
        machine.expect(cnc_wrintchk(h, sizeof written, reinterpret_cast<IntChkRecord*>(&written)), c.sent);
    }
}

TEST(ContourControl, AsksForItsTuning)
{
    Machine machine;
    const u16 h = machine.handle();
    u16 level = 7;
    machine.expect(cnc_hpccattune(h, 2, &level), "2054(2)", RC_NOT_AVAILABLE);
    EXPECT_EQ(level, 0);
    for (const u16 command : {0x2053, 0x2055}) machine.controller.answer(command, {});
    machine.expect(cnc_hpccselfine(h, 3), "2053(3)");
    machine.expect(cnc_hpccatset(h), "2055()");
    machine.controller.set_parameters({{31519, simulator::TWO_WORD, {9}}});
    EXPECT_EQ(cnc_hpccactfine(h, &level), RC_OK);
    EXPECT_EQ(level, 9);
    EXPECT_EQ(cnc_rdexecmcode(h, 0, 0, 0), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_rdrstrmcode(h, 0, 0, 0), RC_NOT_AVAILABLE);
}
