#include "cnc/histories/machine_states.h"

#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr u16 INFO = 0x2207, PMC = 0x2209, NC_DATA = 0x220A;

// A record whose bytes count up, so that each field tells its place.
template <typename Record>
std::vector<Record> counting(u32 records = 1)
{
    std::vector<Record> all(records);
    u8* const bytes = reinterpret_cast<u8*>(all.data());
    for (u32 i = 0; i < records * sizeof(Record); ++i) bytes[i] = i;
    return all;
}

// Fills a record so that no byte looks written.
template <typename Record>
void blank(Record& record)
{
    u8* const bytes = reinterpret_cast<u8*>(&record);
    for (u32 i = 0; i < sizeof record; ++i) bytes[i] = ~i;
}

template <typename Record>
std::string written(const Record& record)
{
    const u8* const bytes = reinterpret_cast<const u8*>(&record);
    std::string marks;
    for (u32 i = 0; i < sizeof record; ++i)
        marks += bytes[i] == static_cast<u8>(i) ? 'w' : bytes[i] == static_cast<u8>(~i) ? '-' : '?';
    return marks;
}

std::string times(int count, const std::string& text)
{
    std::string all;
    for (int i = 0; i < count; ++i) all += text;
    return all;
}

TEST(MachineStates, AreSampledCountedAndDeleted)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer_unknown(answer_of<u32>({0x20007}));
    u16 count = 0;
    machine.expect(cnc_msr_start_sample(handle), "2221()");
    machine.expect(cnc_msr_stop_sample(handle), "2221(1)");
    machine.expect(cnc_msr_delhis_all(handle), "220B()");
    machine.expect(cnc_msr_rdhis_allnum(handle, &count), "2206()");
    EXPECT_EQ(count, 7);
    count = 0;
    machine.expect(cnc_msr_rdhis_ohisnum(handle, 3, &count), "221F(2)");
    EXPECT_EQ(count, 7);

    machine.record().call.capability = 0;
    EXPECT_EQ(cnc_msr_start_sample(handle), RC_NO_OPTION);
    EXPECT_EQ(cnc_msr_rdhis_allnum(handle, &count), RC_NO_OPTION);
    EXPECT_EQ(cnc_msr_rdhis_ohisnum(handle, 3, &count), RC_OK);
}

TEST(MachineStates, AreAskedForAgainWhileTheControllerIsBusy)
{
    Machine machine;
    int busy = 29;
    machine.controller.on(0x220B, [&](auto&) -> Answer { return busy-- > 0 ? refused(RC_BUSY) : Answer{}; });
    EXPECT_EQ(cnc_msr_delhis_all(machine.handle()), RC_OK);
    busy = 30;
    machine.controller.posted.clear();
    EXPECT_EQ(cnc_msr_delhis_all(machine.handle()), RC_BUSY);
    EXPECT_EQ(machine.controller.count(0x220B), 30);
}

TEST(MachineStates, AreListedInPieces)
{
    Machine machine;
    const u16 handle = machine.handle();
    u32 last = 1000;
    i16 end = RC_OK;
    machine.controller.on(INFO, [&](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 >= last) return refused(RC_NUMBER);
        const u32 n = std::min(entry.arg2, last - entry.arg1);
        std::vector<MsrInfoRecord> infos(n);
        for (u32 i = 0; i < n; ++i) infos[i].word1 = entry.arg1 + i + 1;
        Answer answer = answer_of(infos);
        if (n < entry.arg2) answer.result = end;
        return answer;
    });
    std::vector<MsrInfoRecord> infos(301);
    infos[0].reserved[2] = infos[300].byte = 0xEE;
    u16 count = 300;
    machine.expect(cnc_msr_rdhis_inf(handle, 5, &count, infos.data()),
                   "2207(4, 124); 2207(128, 68); 2207(196, 108)");
    EXPECT_EQ(count, 300);
    for (int i = 0; i < 300; ++i) ASSERT_EQ(infos[i].word1, 5 + i);
    EXPECT_EQ(infos[0].reserved[2], 0xEE);
    EXPECT_EQ(infos[300].byte, 0xEE);

    // The last ones come with a mark of the end, or without.
    for (const auto& [records, mark] : {std::pair(150u, RC_OK), {150, RC_LENGTH}, {124, RC_OK}}) {
        last = records;
        end = mark;
        count = 300;
        EXPECT_EQ(cnc_msr_rdhis_inf(handle, 1, &count, infos.data()), RC_OK);
        EXPECT_EQ(count, records);
    }
    machine.posted();
    for (const u16 wrong : {0, 0xFFFF}) {
        count = wrong;
        machine.expect(cnc_msr_rdhis_inf(handle, 1, &count, infos.data()), "", RC_LENGTH);
    }
    count = 0;
    EXPECT_EQ(cnc_msr_rdhis_inf_impl(machine.record(), 1, &count, infos.data()), RC_OK);

    machine.controller.answer(INFO, refused(RC_PROTECTED));
    count = 300;
    EXPECT_EQ(cnc_msr_rdhis_inf(handle, 1, &count, infos.data()), RC_PROTECTED);
    EXPECT_EQ(count, 300);
}

TEST(MachineStates, HavePartsThatKeepTheirPlaces)
{
    Machine machine;
    const u16 handle = machine.handle();

    MsrPmcRecord pmc[4];
    blank(pmc);
    machine.controller.answer(PMC, answer_of(counting<MsrPmcRecord>(4)));
    machine.expect(cnc_msr_rdhis_pmc(handle, 2, pmc), "2209(1)");
    EXPECT_EQ(written(pmc), times(4, "wwwwwwwww---"));
    machine.expect(cnc_msr_rdmon_pmcinf(handle, pmc), "2209(-2)");
    machine.expect(cnc_msr_rdhis_pmc(handle, 0, pmc), "", RC_DATA);

    MsrPmcInfo info;
    blank(info);
    machine.controller.answer(0x2282, answer_of(counting<MsrPmcInfo>()));
    machine.expect(cnc_msr_rdhis_pmc_ex(handle, 2, 3, &info), "2282(1, 2)");
    EXPECT_EQ(written(info), times(2, "www-wwww") + times(64, "w-"));

    MsrUnitRecord unit;
    blank(unit);
    machine.controller.answer(0x2208, answer_of(counting<MsrUnitRecord>()));
    machine.expect(cnc_msr_rdhis_msudat(handle, 2, 3, &unit), "2208(1, 2)");
    EXPECT_EQ(written(unit), "w---" + times(136, "w") + times(16, "ww--"));
}

TEST(MachineStates, HaveAsManyNcItemsAsTheyCount)
{
    Machine machine;
    const struct {
        u16 told, told3, count, count3;
    } cases[] = {{3, 1, 3, 1}, {0, 0, 0, 0}, {33, 9, 32, 8}, {0xFFFF, 0xFFFF, 32, 8}};
    for (const auto& c : cases) {
        auto answer = counting<MsrNcData>();
        answer[0].count = c.told;
        answer[0].count3 = c.told3;
        machine.controller.answer(NC_DATA, answer_of(answer));
        MsrNcData read;
        blank(read);
        machine.expect(cnc_msr_rdhis_ncdat(machine.handle(), 2, 3, &read), "220A(1, 2)");
        EXPECT_EQ(read.count, c.count);
        EXPECT_EQ(read.count3, c.count3);
        const std::string item = times(14, "w") + "--", none = times(16, "-");
        EXPECT_EQ(written(read).substr(4), times(c.count, item) + times(32 - c.count, none) +
                                               times(c.count, item) + times(32 - c.count, none) +
                                               times(c.count3, item) + times(8 - c.count3, none) + item +
                                               times(1524 - 1172, "w"));
    }
}

TEST(MachineStates, CanBeSeenAsTheyAreNow)
{
    constexpr u32 MONITOR = 235, BLOCKS = 303;
    Machine machine;
    const u16 handle = machine.handle();
    u16 counts = 0;
    MsrUnitRecord unit{};
    MsrPmcInfo info{};
    EXPECT_EQ(cnc_msr_rdmon_msunum(handle, &counts), RC_NO_OPTION);
    EXPECT_EQ(cnc_msr_rdmon_msudat(handle, 1, &unit), RC_NO_OPTION);
    EXPECT_EQ(cnc_msr_rdmon_pmcinf_ex(handle, 1, &info), RC_NO_OPTION);

    machine.controller.set<u8>(MONITOR, 4 + 3 * 172, 0);
    machine.controller.set<u8>(MONITOR, 0, 0x23);
    machine.controller.set<u16>(MONITOR, 172 + 144 + 2 * 15, 0x1234);
    machine.controller.set<u8>(BLOCKS, 4 + 2 * 144, 0);
    machine.controller.set<u8>(BLOCKS, 144 + 20 + 2 * 33, 0x56);
    EXPECT_EQ(cnc_msr_rdmon_msunum(handle, &counts), RC_OK);
    EXPECT_EQ(counts, 0x0203);
    EXPECT_EQ(cnc_msr_rdmon_msudat(handle, 2, &unit), RC_OK);
    EXPECT_EQ(unit.values[15].value, 0x1234);
    EXPECT_EQ(cnc_msr_rdmon_pmcinf_ex(handle, 2, &info), RC_OK);
    EXPECT_EQ(info.values[1][1].value, 0x56);
    for (const i16 wrong : {0, 4}) {
        EXPECT_EQ(cnc_msr_rdmon_msudat(handle, wrong, &unit), RC_NUMBER);
        EXPECT_EQ(cnc_msr_rdmon_pmcinf_ex(handle, wrong, &info), RC_NUMBER);
    }
}

} // namespace
