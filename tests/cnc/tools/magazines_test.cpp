#include <gtest/gtest.h>

#include "cnc/tools/magazines.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr u16 REGISTER = 0x20B8, DELETE = 0x20B9, READ = 0x1083, WRITE = 0x20BA;
constexpr u16 READ_MAGAZINES = 0x10C9, WRITE_MAGAZINES = 0x2164, DELETE_MAGAZINES = 0x2166;
constexpr u16 READ_POTS = 0x10CA, WRITE_POTS = 0x2165, DELETE_POTS = 0x2167;

static_assert(sizeof(MagazineEntry) == 6 && sizeof(MagazineDelEntry) == 4);
static_assert(offsetof(MagPropertyEntry, field1) == 4 && offsetof(MagPropertyEntry, field2) == 8);
static_assert(sizeof(MagPropertyEntry) == 28 && offsetof(MagPropertyEntry, field4) == 12);
static_assert(sizeof(PotPropertyEntry) == 48 && offsetof(PotPropertyEntry, values) == 8);

// A write that took some bytes; those who delete answer how many, below 0.
Answer taken(i32 bytes, i16 refusal = RC_OK)
{
    return {.type = DATA_BYTES, .length = static_cast<i16>(bytes), .result = refusal};
}

// ---- The magazine table ------------------------------------------------------------------------------

TEST(Magazines, AreRegisteredAndDeletedInPieces)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(REGISTER, {});
    machine.controller.answer(DELETE, {});
    machine.controller.answer(WRITE, {});
    const std::vector<MagazineEntry> entries(300);
    const std::vector<MagazineDelEntry> deleted(400);
    i16 count = 300;
    machine.expect(cnc_regmagazine(handle, &count, entries.data()),
                   "20B8(160) 0*480; 20B8(96) 0*288; 20B8(44) 0*132", "u16"_record);
    EXPECT_EQ(count, 300);
    count = 400;
    machine.expect(cnc_delmagazine(handle, &count, deleted.data()),
                   "20B9(240) 0*480; 20B9(144) 0*288; 20B9(16) 0*32", "u16"_record);
    EXPECT_EQ(count, 400);
    machine.expect(cnc_wrmagazine(handle, 1, -2, 3), "20BA(1, -2, 3)");

    // The bodies have wider fields and no work area.
    const std::vector<MagazineEntryApi> api(200, {0x10001, 0xFFFFFFFE, 3});
    u32 wide_count = 200;
    EXPECT_EQ(cnc_regmagazine_impl(machine.record(), &wide_count, api.data()), RC_OK);
    EXPECT_EQ(machine.controller.posted.front().entry.arg1, 160u);
    const MagazineEntry last = machine.controller.posted.back().data<MagazineEntry>().at(39);
    EXPECT_EQ(last.field1, 1);
    EXPECT_EQ(last.field2, -2);
    EXPECT_EQ(last.field3, 3);
}

TEST(Magazines, AreCountedAsFarAsTheControllerTookThem)
{
    Machine machine;
    const u16 handle = machine.handle();
    int requests = 0;
    machine.controller.on(REGISTER, [&](const KernelQueueEntry&) {
        return requests++ == 0 ? taken(0) : taken(5 * sizeof(MagazineEntry), RC_NUMBER);
    });
    machine.controller.answer(DELETE, taken(7 * sizeof(MagazineDelEntry), RC_NUMBER));
    const std::vector<MagazineEntry> entries(300);
    const std::vector<MagazineDelEntry> deleted(10);
    i16 count = 300;
    EXPECT_EQ(cnc_regmagazine(handle, &count, entries.data()), RC_NUMBER);
    EXPECT_EQ(count, 165);
    count = 10;
    EXPECT_EQ(cnc_delmagazine(handle, &count, deleted.data()), RC_NUMBER);
    EXPECT_EQ(count, 7);
}

TEST(Magazines, AreReadAsFarAsThereAreSome)
{
    Machine machine;
    const u16 handle = machine.handle();
    const struct {
        const char* what;
        u32 there;
        i16 refusal, result, count;
    } cases[] = {
        {"a short answer", 6, RC_NUMBER, RC_OK, 6},
        {"no more after the first request", 160, RC_NUMBER, RC_OK, 160},
        {"none at all", 0, RC_NUMBER, RC_NUMBER, 0},
        {"another refusal tells what was delivered", 160, RC_PROTECTED, RC_PROTECTED, 160},
        {"all, and more than wanted", 1000, RC_NUMBER, RC_OK, 300},
    };
    for (const auto& c : cases) {
        u32 left = c.there;
        machine.controller.on(READ, [&](const KernelQueueEntry& entry) -> Answer {
            if (left == 0) return refused(c.refusal);
            const u32 n = c.there == 1000 ? 162 : std::min(left, entry.arg1);
            left -= n;
            return answer_of(std::vector<MagazineEntry>(n, {1, 2, -3}));
        });
        std::vector<MagazineEntry> entries(301, {7, 8, 9});
        i16 count = 300;
        EXPECT_EQ(cnc_rdmagazine(handle, &count, entries.data()), c.result) << c.what;
        EXPECT_EQ(count, c.count) << c.what;
        EXPECT_EQ(machine.controller.posted.back().data<MagazineEntry>().back().field1, 7);
        EXPECT_EQ(entries[0].field3, count > 0 ? -3 : 9) << c.what;
        EXPECT_EQ(entries[count].field3, 9) << c.what;
    }

    // Bodies have the controller's numbers without sign.
    machine.controller.answer(READ, answer_of<MagazineEntry>({{1, 2, -3}}));
    MagazineEntryApi api[2]{};
    u32 count = 2;
    EXPECT_EQ(cnc_rdmagazine_impl(machine.record(), &count, api), RC_OK);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(api[0].fields[2], 0xFFFDu);
}

// ---- Properties --------------------------------------------------------------------------------------

TEST(MagazineProperties, AreThoseOfNamedMagazinesOrOfAll)
{
    Machine machine;
    const u16 handle = machine.handle();
    const MagPropertyEntry property{5, 0xAAAA, 1, {0xAA, 0xAA, 0xAA}, 2, 3, 4, 5, 6, 7};
    machine.controller.answer(READ_MAGAZINES, answer_of(std::vector<MagPropertyEntry>(9, property)));
    machine.controller.answer(WRITE_MAGAZINES, taken(2 * sizeof property));
    machine.controller.answer(DELETE_MAGAZINES, taken(-3));

    MagPropertyEntry entries[9]{{11}, {12}, {13}};
    i16 count = 2;
    machine.expect(cnc_rdmag_property(handle, &count, entries), "10C9(0, 2) 11 0*13 12 0*97", "u16"_record);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(entries[1].field7, 7u);
    EXPECT_EQ(entries[1].reserved1, 0);
    EXPECT_EQ(entries[2].magazine, 13);
    count = -1;
    machine.expect(cnc_rdmag_property(handle, &count, entries), "10C9(0, -1) 00*224");
    EXPECT_EQ(count, 8);
    EXPECT_EQ(entries[8].magazine, 0);

    std::ranges::fill(entries, property);
    constexpr RecordLayout FIELDS = "u16 2*x8 u8 3*x8 2*u16 4*u32"_record;
    count = 2;
    machine.expect(cnc_wrmag_property(handle, &count, entries),
                   "2164(0, 2) 5 1 0 0 4 5 6 7 5 1 0 0 4 5 6 7 0*48", FIELDS);
    EXPECT_EQ(count, 2);
    count = -1;
    EXPECT_EQ(cnc_wrmag_property(handle, &count, entries), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.arg2, 0xFFFFFFFF);
    const auto sent = machine.controller.posted.back().data<MagPropertyEntry>();
    ASSERT_EQ(sent.size(), 8u);
    EXPECT_EQ(sent[7].field4, 4u);
    EXPECT_EQ(sent[7].reserved1, 0);
    machine.posted();

    const MagazineNumber magazines[] = {{7, 9}, {8, 9}, {9, 9}};
    count = 3;
    machine.expect(cnc_delmag_property(handle, &count, magazines), "2166(0, 3) 7 0 8 0 9 0*11", "u16"_record);
    EXPECT_EQ(count, 3);
    count = -1;
    machine.expect(cnc_delmag_property(handle, &count, nullptr), "2166(0, -1) 00*32");
    EXPECT_EQ(count, 3);
}

TEST(MagazineProperties, RefuseOtherCounts)
{
    Machine machine;
    const u16 handle = machine.handle();
    MagPropertyEntry entry{};
    const MagazineNumber magazine{};
    PotPropertyEntry pot{};
    for (const i16 wrong : {0, -2, 9}) {
        i16 counts[] = {wrong, wrong, wrong};
        machine.expect(cnc_rdmag_property(handle, &counts[0], &entry), "", RC_LENGTH);
        machine.expect(cnc_wrmag_property(handle, &counts[1], &entry), "", RC_LENGTH);
        machine.expect(cnc_delmag_property(handle, &counts[2], &magazine), "", RC_LENGTH);
        for (const i16 count : counts) EXPECT_EQ(count, 0);
    }
    i16 counts[] = {-1, -1, -1};
    machine.expect(cnc_rdpot_property(handle, 1, 1, &counts[0], &pot), "", RC_LENGTH);
    machine.expect(cnc_wrpot_property(handle, 1, 1, &counts[1], &pot), "", RC_LENGTH);
    machine.expect(cnc_delpot_property(handle, 1, 1, &counts[2]), "", RC_LENGTH);
    for (const i16 count : counts) EXPECT_EQ(count, 0);
    i16 one = 1;
    machine.expect(cnc_delmag_property(handle, &one, nullptr), "", RC_DATA);
}

TEST(PotProperties, AreReadWrittenAndDeleted)
{
    Machine machine;
    const u16 handle = machine.handle();
    const PotPropertyEntry property{1, 2, 3, 4, {0xAA, 0xAA}, {5, 6, 7, 8, 9, 10, 11, 12, 13, 14}};
    machine.controller.on(READ_POTS, [&](const KernelQueueEntry& entry) -> Answer {
        return entry.arg3 < 50 ? answer_of(std::vector(entry.arg2, property)) : refused(RC_NUMBER);
    });
    machine.controller.on(WRITE_POTS, [&](const KernelQueueEntry& entry) {
        return entry.arg3 < 50 ? taken(entry.data_length) : taken(2 * sizeof property, RC_NUMBER);
    });
    machine.controller.answer(DELETE_POTS, {.length = -4});

    std::vector<PotPropertyEntry> pots(46);
    i16 count = 45;
    machine.expect(cnc_rdpot_property(handle, 1, 5, &count, pots.data()),
                   "10CA(1, 20, 5) 00*960; 10CA(1, 20, 25) 00*960; 10CA(1, 5, 45) 00*240");
    EXPECT_EQ(count, 45);
    EXPECT_EQ(pots[44].values[9], 14u);
    EXPECT_EQ(pots[44].reserved[0], 0);
    EXPECT_EQ(pots[45].field1, 0);

    // Pots that do not exist end the list for callers, not for bodies.
    EXPECT_EQ(cnc_rdpot_property(handle, 1, 30, &count, pots.data()), RC_OK);
    EXPECT_EQ(count, 20);
    count = 45;
    EXPECT_EQ(cnc_rdpot_property_impl(machine.record(), 1, 30, &count, pots.data()), RC_NUMBER);
    EXPECT_EQ(count, 20);
    machine.posted();

    pots.assign(45, property);
    count = 1;
    machine.expect(cnc_wrpot_property(handle, 2, 7, &count, pots.data()),
                   "2165(2, 1, 7) 1 2 3 4 5 6 7 8 9 10 11 12 13 14", "2*u16 2*u8 2*x8 10*u32"_record);
    count = 45;
    EXPECT_EQ(cnc_wrpot_property(handle, 2, 30, &count, pots.data()), RC_NUMBER);
    EXPECT_EQ(count, 22);
    machine.posted();

    machine.expect(cnc_delpot_property(handle, 2, 7, &count), "2167(2, 22, 7)");
    EXPECT_EQ(count, 4);
}

} // namespace
