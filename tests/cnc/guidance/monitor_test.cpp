#include <kalep/guidance.h>

#include <cstring>
#include <numeric>
#include <vector>

#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

// So many samples, which count on from part to part, and the words behind them.
Answer wave_part(const KernelQueueEntry& entry, u16 samples)
{
    struct {
        u32 samples[125];
        u16 words[7];
        u8 bytes[2];
    } part;
    std::iota(part.samples, std::end(part.samples), 125 * (entry.arg3 - 1));
    const u16 words[] = {static_cast<u16>(10 * entry.arg3), samples, 1, 2, 3, 4, 5};
    std::ranges::copy(words, part.words);
    part.bytes[0] = 6;
    part.bytes[1] = 7;
    return answer_of(std::vector{part});
}

} // namespace

TEST(GuidanceData, ReadsAWaveInParts)
{
    Machine machine;
    const u16 h = machine.handle();
    const Answer end = refused(RC_DATA);
    const struct {
        std::vector<u16> parts; // their samples; then the end
        const char* asked;
        u16 samples, word;
    } cases[] = {
        {{125, 10, 125}, "21E7(3, 1, 1); 21E7(3, 1, 2)", 135, 20},
        {{125, 0}, "21E7(3, 1, 1); 21E7(3, 1, 2)", 125, 20},
        {{125}, "21E7(3, 1, 1); 21E7(3, 1, 2)", 125, 10},
        {{}, "21E7(3, 1, 1)", 0, 0},
        {{125, 126, 0xFFFF, 500, 125}, "21E7(3, 1, 1); 21E7(3, 1, 2); 21E7(3, 1, 3); 21E7(3, 1, 4)", 500, 40},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.samples);
        machine.controller.on(0x21E7, [&](const KernelQueueEntry& entry) {
            return entry.arg3 <= c.parts.size() ? wave_part(entry, c.parts[entry.arg3 - 1]) : end;
        });
        MdgWaveData wave;
        std::memset(&wave, 0xA5, sizeof wave);
        machine.expect(cnc_mdg_rdwvdata(h, 3, 1, &wave), c.asked);
        EXPECT_EQ(wave.sample_count, c.samples);
        for (u32 i = 0; i < 500; ++i) ASSERT_EQ(wave.samples[i], i < c.samples ? i : 0);
        EXPECT_EQ(wave.word, c.word);
        EXPECT_EQ(wave.words[4], c.word ? 5 : 0);
        EXPECT_EQ(wave.bytes[1], c.word ? 7 : 0);
    }

    MdgWaveData wave;
    machine.controller.answer(0x21E7, refused(RC_REJECTED));
    machine.expect(cnc_mdg_rdwvdata(h, 0, 0, &wave), "21E7(0, 0, 1)", RC_REJECTED);
    machine.expect(cnc_mdg_rdwvdata(h, -1, 2, &wave), "", RC_NUMBER);
    machine.expect(cnc_mdg_rdwvdata(h, 0, 2, &wave), "", RC_ATTRIBUTE);
}

TEST(GuidanceData, HasRoomForEachAxisOrSpindle)
{
    Machine machine; // with 3 axes and a spindle
    const u16 h = machine.handle();
    const struct {
        u16 kind;
        i16 number, length, result;
        u32 values;
    } cases[] = {
        {0, -1, 10, RC_OK, 3},         {0, -1, 9, RC_LENGTH, 0},     {0, 3, 6, RC_OK, 1},
        {0, 3, 5, RC_LENGTH, 0},       {0, 4, 100, RC_ATTRIBUTE, 0}, {0, 0, 100, RC_ATTRIBUTE, 0},
        {0, -2, 100, RC_ATTRIBUTE, 0}, {1, 1, 6, RC_OK, 1},          {1, 2, 100, RC_ATTRIBUTE, 0},
        {2, 1, 100, RC_NUMBER, 0},     {0, -1, -1, RC_LENGTH, 0},
    };
    for (const auto& c : cases)
        for (const auto read : {cnc_mdg_rdheatsimlt, cnc_mdg_rdloadlvl}) {
            MdgAxisValues values;
            std::memset(&values, 0xA5, sizeof values);
            machine.expect(read(h, c.kind, c.number, c.length, &values), "", c.result);
            if (c.result == RC_OK) {
                EXPECT_EQ(values.kind, c.kind);
                EXPECT_EQ(values.number, c.number);
                EXPECT_EQ(values.values[c.values - 1], 0);
            }
            EXPECT_EQ(values.values[c.values], 0xA5A5);
        }
}

TEST(GuidanceData, NeverLeaveTheCallersRecord)
{
    Machine machine;
    machine.controller.set<i32>(40, 8, INT32_MAX); // axes of the path
    MdgAxisValues values;
    machine.expect(cnc_mdg_rdloadlvl(machine.handle(), 0, -1, 3 + 2 * MAX_AXES, &values), "", RC_LENGTH);
    machine.expect(cnc_mdg_rdheatsimlt(machine.handle(), 0, -1, 4 + 2 * MAX_AXES, &values), "");
}

TEST(GuidanceData, AreEmptyWithoutASpindle)
{
    Machine machine;
    machine.controller.set<u32>(40, 16, 0);
    MdgAxisValues values;
    machine.expect(cnc_mdg_rdloadlvl(machine.handle(), 1, -1, 4, &values), "");
    machine.expect(cnc_mdg_rdloadlvl(machine.handle(), 1, 1, 6, &values), "", RC_ATTRIBUTE);
}

TEST(GuidanceData, AreWrittenAsFarAsTheyWereAnswered)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x222E, answer_of<u8>({1, 2, 3}));
    std::vector<u8> info(2000, 9);
    machine.expect(cnc_mdg_rdsysinfo(h, -5, info.data()), "222E(-5)");
    EXPECT_EQ(std::vector(info.begin(), info.begin() + 4), (std::vector<u8>{1, 2, 3, 9}));
    machine.controller.answer(0x222E, answer_of(std::vector<u8>(1990, 1)));
    EXPECT_EQ(cnc_mdg_rdsysinfo(h, 0, info.data()), RC_OK);
    EXPECT_EQ(info[1983], 1);
    EXPECT_EQ(info[1984], 9);
    machine.posted();
    machine.expect(cnc_mdg_rdsysinfo(h, 0, nullptr), "", RC_DATA);

    machine.controller.answer(0x21E9, {});
    machine.expect(cnc_mdg_moniclear(h), "21E9()");
    u16 state = 1;
    machine.expect(cnc_mdg_monistat(h, &state), "");
    EXPECT_EQ(state, 0);
}
