#include <gtest/gtest.h>

#include <kalep/tools.h>

#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

static_assert(sizeof(ToolLifeEntry) == 24 && sizeof(ToolLifeDEntry) == 24);

constexpr RecordLayout SELECTION = "3*u32 948*x8"_record;

TEST(ToolLifeData, AreCounted)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x2117, answer_of<u32>({0x10007}));
    machine.controller.answer(0x2119, answer_of<u32>({8}));
    i16 count = 0;
    machine.expect(cnc_rdtoollife_count(handle, 0x1FF, &count), "2117(-1)");
    EXPECT_EQ(count, 7);
    machine.expect(cnc_rdtoollifed_count(handle, 0x1FF, &count), "2119(511)");
    EXPECT_EQ(count, 8);
}

TEST(ToolLifeData, AreReadInPiecesWithTheirSelection)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.on(0x2118, [](const KernelQueueEntry& entry) {
        return answer_of(std::vector<ToolLifeEntry>(entry.arg2, {{entry.arg1}}));
    });
    machine.controller.on(0x211A, [](const KernelQueueEntry& entry) {
        return answer_of(std::vector<ToolLifeDEntry>(entry.arg3, {1, 2, {entry.arg2}}));
    });
    std::vector<ToolLifeEntry> entries(141);
    i16 count = 140;
    machine.expect(cnc_rdtoollife_data(handle, 5, &count, 0x0302, entries.data()),
                   "2118(5, 40) 2 3 1; 2118(45, 40) 2 3 0; 2118(85, 40) 2 3 0; 2118(125, 8) 2 3 0; "
                   "2118(133, 12) 2 3 0",
                   SELECTION);
    EXPECT_EQ(count, 140);
    EXPECT_EQ(entries[139].values[0], 133u);
    EXPECT_EQ(entries[140].values[0], 0u);
    count = 1;
    machine.expect(cnc_rdtoollife_data(handle, 5, &count, 0x010302, entries.data()), "2118(5, 1) 2 3 0",
                   SELECTION);

    std::vector<ToolLifeDEntry> dated(140);
    count = 140;
    machine.expect(cnc_rdtoollifed_data(handle, 9, 5, &count, dated.data()),
                   "211A(9, 5, 40) 1 0 0; 211A(9, 45, 40) 0 0 0; 211A(9, 85, 40) 0 0 0; "
                   "211A(9, 125, 8) 0 0 0; 211A(9, 133, 12) 1 0 0",
                   SELECTION);
    EXPECT_EQ(dated[139].values[0], 133u);
}

TEST(ToolLifeData, EndWithTheLastOne)
{
    Machine machine;
    const u16 handle = machine.handle();
    const struct {
        u32 there;
        i16 refusal, result, count;
    } cases[] = {{50, RC_NUMBER, RC_OK, 50},
                 {40, RC_NUMBER, RC_OK, 40},
                 {0, RC_NUMBER, RC_NUMBER, 60},
                 {40, RC_DATA, RC_DATA, 60}};
    std::vector<ToolLifeEntry> entries(60);
    std::vector<ToolLifeDEntry> dated(60);
    for (const auto& c : cases) {
        const auto answer = [&](u32 first, u32 n) -> Answer {
            const u32 left = c.there + 1 - std::min(first, c.there + 1);
            return left ? answer_of(std::vector<ToolLifeEntry>(std::min(left, n))) : refused(c.refusal);
        };
        machine.controller.on(0x2118, [&](const KernelQueueEntry& e) { return answer(e.arg1, e.arg2); });
        machine.controller.on(0x211A, [&](const KernelQueueEntry& e) { return answer(e.arg2, e.arg3); });
        i16 count = 60;
        EXPECT_EQ(cnc_rdtoollife_data(handle, 1, &count, 0, entries.data()), c.result);
        EXPECT_EQ(count, c.count);
        count = 60;
        EXPECT_EQ(cnc_rdtoollifed_data(handle, 0, 1, &count, dated.data()), c.result);
        EXPECT_EQ(count, c.count);
    }
    machine.posted();
    i16 none = 0, one = 1;
    machine.expect(cnc_rdtoollife_data(handle, 0, &none, 0, entries.data()), "", RC_LENGTH);
    machine.expect(cnc_rdtoollife_data(handle, 0, &one, 0, entries.data()), "", RC_NUMBER);
    machine.expect(cnc_rdtoollifed_data(handle, 0, 0, &one, dated.data()), "", RC_NUMBER);
}

TEST(ToolLifeData, AreReadOfACode)
{
    Machine machine;
    machine.controller.answer(0x211F, answer_of<ToolLifeEntry>({{{1, 2, 3, 4, 5}, 6, 7, 8}}));
    ToolLifeEntry entry{};
    machine.expect(cnc_rdtoollife_tcodedata(machine.handle(), 12, 0xFF, &entry), "211F(12, 255) 00*6");
    EXPECT_EQ(entry.field3, 8);
}

} // namespace
