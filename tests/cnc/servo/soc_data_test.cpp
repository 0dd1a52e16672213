#include "cnc/servo/soc_data.h"

#include "core/node_work_area.h"
#include "waving_machine.h"

using namespace kalep;
using test::Machine;
using test::WavingMachine;

TEST(SocData, IsReadGroupByGroup)
{
    Machine machine;
    const u16 h = machine.handle();
    SocCurrentData data;
    std::memset(&data, 0xEE, sizeof data);
    machine.expect(cnc_rdsoc_curdat(h, 0, &data), "", RC_NO_OPTION);
    const CncAddress table = machine.controller.table(390);
    for (u32 i = 0; i < 72; ++i) machine.controller.set<u8>(390, i, i);
    machine.controller.set<u32>(304, 4, table);
    for (const i16 wrong : {-2, 7}) machine.expect(cnc_rdsoc_curdat(h, wrong, &data), "", RC_ATTRIBUTE);

    EXPECT_EQ(cnc_rdsoc_curdat(h, 3, &data), RC_OK);
    EXPECT_EQ(data.group3[0], 0x1110);
    EXPECT_EQ(data.group3[3], 0x1716);
    EXPECT_EQ(data.group2[2], 0xEEEE);
    EXPECT_EQ(cnc_rdsoc_curdat(h, -1, &data), RC_OK);
    EXPECT_EQ(data.group1, 0x0302);
    EXPECT_EQ(data.group2[0], 0x0908);
    EXPECT_EQ(data.group4[0], 0x1D1C);
    EXPECT_EQ(data.group5[1], 0x2B2A);
    EXPECT_EQ(data.group6, 0x30);
    EXPECT_EQ(data.group6_words[0], 0x3534);
    EXPECT_EQ(data.group6_values[1], 0x43424140u);
    EXPECT_EQ(data.reserved7, 0xEEEEEEEE);
}

TEST(SocWaves, StartWithTheirParameters)
{
    WavingMachine machine;
    const u16 h = machine.handle();
    i32 count = 1;
    u16 word;
    machine.expect(cnc_rdsoc_wave(h, &count, &word), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_rdsoc_wave_end(h), "", RC_NOT_AVAILABLE);

    EXPECT_EQ(cnc_rdsoc_wave_start(h, -7), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.data_type, DATA_WORDS);
    EXPECT_EQ(machine.posted(), "3084(-7)");
    const u32 params[] = {1, 2, 3, 4};
    machine.expect(cnc_rdsoc_wave_start2(h, 7, params), "", RC_BUSY);
    machine.expect(cnc_rdsoc_wave_end(h), "");
    machine.expect(cnc_rdsoc_wave_start2(h, 7, params), "308E(7) 1 2 3 4");
    machine.expect(cnc_rdsoc_wave_end(h), "");

    machine.controller.answer(0x2286, {});
    machine.expect(cnc_soc_wave_setchnl(h, 5), "2286(5)");
    machine.record().node_work_area->system.ctrl_spindles = 0;
    machine.expect(cnc_rdsoc_wave_start(h, 0), "", RC_NO_OPTION);
    machine.expect(cnc_rdsoc_wave_start2(h, 0, params), "", RC_NO_OPTION);
}

TEST(SocWaves, ComeInWholeWords)
{
    WavingMachine machine;
    const u16 h = machine.handle();
    u16 words[100];
    i32 count = 0;
    const auto expect_words = [&](i32 wanted, i16 result, i32 came) {
        count = wanted;
        EXPECT_EQ(cnc_rdsoc_wave(h, &count, words), result);
        EXPECT_EQ(count, came);
    };
    machine.pieces = {std::vector<u8>(60), {1, 2, 3}, {4}, {5, 6, 7, 8}, {9, 10, 11}};
    ASSERT_EQ(cnc_rdsoc_wave_start(h, 0), RC_OK);
    expect_words(0, RC_LENGTH, 0);
    expect_words(-1, RC_LENGTH, 0);
    expect_words(16384, RC_LENGTH, 0);
    expect_words(100, RC_NOT_READY, 0);
    machine.controller.serve();
    expect_words(100, RC_OK, 30);

    machine.controller.serve();
    expect_words(100, RC_OK, 2); // waits for the second half of a word
    EXPECT_EQ(words[1], 0x0403);
    machine.controller.serve();
    expect_words(1, RC_OK, 1);
    expect_words(100, RC_OK, 1);
    EXPECT_EQ(words[0], 0x0807);
    machine.controller.serve();
    expect_words(100, RC_OK, 1); // the end comes within a word
    EXPECT_EQ(words[0], 0x0A09);
    expect_words(100, RC_END_OF_DATA, 0);
    EXPECT_EQ(cnc_rdsoc_wave_end(h), RC_OK);
    expect_words(100, RC_NOT_AVAILABLE, 0);
    EXPECT_EQ(cnc_rdsoc_wave_end(h), RC_NOT_AVAILABLE);
}
