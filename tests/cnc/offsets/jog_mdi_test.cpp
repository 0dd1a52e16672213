#include <gtest/gtest.h>

#include <cstring>
#include <numeric>

#include <kalep/offsets.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

constexpr u32 AXES = 32; // that the controller can have
constexpr u32 ENTRIES = 12 * AXES;

// The bytes of a caller whose record ends with the controller's axes.
template <typename Record>
struct Caller {
    std::vector<u8> bytes;
    explicit Caller(u32 size) : bytes(size, 0xA5) {}
    Record* record() { return reinterpret_cast<Record*>(bytes.data()); }
    u32 word(u32 offset) const
    {
        u32 value;
        std::memcpy(&value, &bytes[offset], sizeof value);
        return value;
    }
};

} // namespace

TEST(JogMdi, TellsItsItemsAndEntries)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u8> answer(ENTRIES + 64);
    for (u32 i = 0; i < AXES; ++i) answer[12 * i] = answer[12 * i + 4] = static_cast<u8>(i + 1);
    std::iota(answer.begin() + ENTRIES, answer.end(), 100); // the tail: each byte tells its place
    machine.controller.answer(0x1081, answer_of(answer));

    Caller<JogMdiRecord> caller(88 + ENTRIES + 4);
    machine.expect(cnc_rdjogmdi(h, caller.record()), "1081() 00*448");
    const struct {
        u32 offset, byte, word; // of the tail
    } items[] = {{0, 56, 32}, {8, 57, 36}, {16, 58, 40}, {24, 59, 44}, {32, 60, 48}, {48, 62, 52}};
    for (const auto& [offset, byte, word] : items) {
        EXPECT_EQ(caller.word(offset), 100 + byte);
        EXPECT_EQ(caller.word(offset + 4), (100 + word) * 0x01010101 + 0x03020100);
    }
    EXPECT_EQ(caller.word(40), 0xA1A0u);
    for (u32 offset = 56; offset < 88; ++offset) EXPECT_EQ(caller.bytes[offset], 0);
    EXPECT_EQ(caller.record()->entries[31].values[0], 32u);
    EXPECT_EQ(caller.word(88 + ENTRIES), AXES);

    answer[12 * 3] = 0; // a free entry ends the others
    machine.controller.answer(0x1081, answer_of(answer));
    EXPECT_EQ(cnc_rdjogmdi(h, caller.record()), RC_OK);
    EXPECT_EQ(caller.word(88 + ENTRIES), 3u);
    EXPECT_EQ(caller.record()->entries[4].values[0], 0u);

    machine.controller.answer(0x1081, simulator::refused(RC_MODE));
    EXPECT_EQ(cnc_rdjogmdi(h, caller.record()), RC_MODE);
    EXPECT_EQ(caller.bytes, std::vector<u8>(caller.bytes.size()));
}

TEST(JogMdi, TellsMoreInItsSecondForm)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u8> answer(712 + ENTRIES, 0x11);
    const u32 counts[] = {2, 1000};
    Caller<JogMdi2Record> caller(answer.size());
    for (const u32 count : counts) {
        std::memcpy(&answer[708], &count, sizeof count);
        machine.controller.answer(0x22D3, answer_of(answer));
        machine.expect(cnc_rdjogmdi2(h, caller.record()), "22D3() 00*1096");

        std::vector<u8> wanted = answer;
        for (u32 i = 0; i < 20; ++i) wanted[36 + 12 * i + 10] = wanted[36 + 12 * i + 11] = 0;
        for (u32 i = 0; i < 30; ++i) wanted[348 + 12 * i + 10] = wanted[348 + 12 * i + 11] = 0;
        const u32 shown = std::min(count, AXES);
        std::memcpy(&wanted[708], &shown, sizeof shown);
        std::fill(wanted.begin() + 712 + 12 * shown, wanted.end(), 0);
        EXPECT_EQ(caller.bytes, wanted);
    }
    machine.controller.answer(0x22D3, simulator::refused(RC_MODE));
    EXPECT_EQ(cnc_rdjogmdi2(h, caller.record()), RC_MODE);
    EXPECT_EQ(caller.bytes, std::vector<u8>(caller.bytes.size()));
}

TEST(JogMdi, TakesBlocks)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x209A, {});
    machine.controller.answer(0x209B, {});
    machine.expect(cnc_wrjogmdi(h, "G01"), "209A(type 4) G01 00");
    machine.expect(cnc_wrjogmdiclr(h), "209B()");
}

TEST(BlockDistance, IsReadWhenTheControllerHasWrittenIt)
{
    Machine machine;
    const u16 h = machine.handle();
    BlockDistanceRecord distance{1, 2};
    EXPECT_EQ(cnc_rdblkdist(h, &distance), RC_NO_OPTION);
    machine.controller.set<f64>(278, 0, -12.5);
    machine.controller.set<u32>(278, 8, 7, 1);
    EXPECT_EQ(cnc_rdblkdist(h, &distance), RC_BUSY);
    EXPECT_EQ(distance.value, 1);
    machine.controller.set<u32>(278, 12, 2);
    EXPECT_EQ(cnc_rdblkdist(h, &distance), RC_OK);
    EXPECT_EQ(distance.value, -12.5);
    EXPECT_EQ(distance.word, 7u);
}
