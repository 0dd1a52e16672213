#include <kalep/sampling.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

struct SampledMachine : Machine {
    SampledMachine(u8 rate = 4)
    {
        controller.set_parameters({{9800, simulator::BYTE, {double(rate)}},
                                   {1023, simulator::BYTE | simulator::PER_AXIS, {1, 2, 0, -2, 4}}});
    }
};

} // namespace

TEST(SamplingByKind, FindsTheDataOfAxesAndSpindles)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    const SdtChannelRecord channels[] = {
        {9, 1, 2, 3, 0}, {46, 2, 5, 0, 0}, {0, 3, 4, 0, 0}, {23, 4, -2, 15, 0}, {99, 8, -126, 0, 1}};
    machine.expect(cnc_sdtsetchnl(h, 5, 1000, channels),
                   "2092() 1 2 1000 15360 -99 2 5 1000 3072 -139 3 4 1000 3072 5 4 -2 1000 64512 51 "
                   "8 -126 1000 3073 0");

    const SdtChannel2Record wide[] = {{{2, 1, 101, 0, 2}, {}}, {{1, 2, -127, 0, 0}, {{5, 6, 7, 8}}}};
    machine.expect(cnc_sdtsetchnl2(h, 2, -1, wide), "21A9(2, 1) 1 1001 -1 3074 2 2 -127 -1 3072 0 5 6 7 8");
}

TEST(SamplingByKind, TellsWhatIsWrongWithAChannel)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    const SdtChannelRecord axis{0, 1, 1, 0, 0}, fast{0, 1, 1, 0, 2}, spindle{0, 1, -1, 0, 0};
    const struct {
        i32 samples;
        std::vector<SdtChannelRecord> channels;
        u16 detail;
    } cases[] = {
        {7, {axis}, 3},
        {0, {axis}, 3},
        {100, {fast, spindle}, 3},
        {8, {{47, 1, 1, 0, 0}}, 20},
        {8, {{24, 1, -1, 0, 0}}, 20},
        {8, {{0, 0, 1, 0, 0}}, 21},
        {8, {{0, 9, 1, 0, 0}}, 21},
        {8, {{0, 1, 6, 0, 0}}, 22},
        {8, {{0, 1, 0, 0, 0}}, 22},
        {8, {{0, 1, -3, 0, 0}}, 22},
        {8, {{0, 1, -128, 0, 0}}, 22},
        {8, {axis, {1, 1, 115, 0, 0}}, 22},
        {8, {{0, 1, 1, 16, 0}}, 23},
        {8, {{0, 1, 1, 0, 1}}, 24},
        {8, {axis, fast}, 24},
        {8, {{0, 1, -1, 0, 2}}, 24},
    };
    for (const auto& [samples, channels, detail] : cases) {
        SCOPED_TRACE(&samples - &cases[0].samples);
        machine.record().detail_error = 0;
        machine.expect(cnc_sdtsetchnl(h, channels.size(), samples, channels.data()), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, detail);
    }
    const SdtChannelRecord mixed[] = {fast, spindle};
    EXPECT_EQ(cnc_sdtsetchnl(h, 2, -1, mixed), RC_OK) << "without an end the rates may differ";

    const SdtChannel2Record two_groups[] = {{{0, 1, -127, 0, 0}, {}}, {{0, 1, -127, 0, 0}, {}}};
    EXPECT_EQ(cnc_sdtsetchnl2(h, 2, 8, two_groups), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 56);
    const SdtChannel2Record wrong_kind{{3, 1, 115, 0, 0}, {}};
    EXPECT_EQ(cnc_sdtsetchnl2(h, 1, 8, &wrong_kind), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 20);

    for (const i16 count : {0, 9, -1}) {
        EXPECT_EQ(cnc_sdtsetchnl(h, count, 8, mixed), RC_NUMBER);
        EXPECT_EQ(cnc_sdtsetchnl2(h, count, 8, two_groups), RC_NUMBER);
    }
    machine.controller.set_parameters({});
    EXPECT_EQ(cnc_sdtsetchnl(h, 1, 8, &axis), RC_SYSTEM);
}

TEST(SamplingByKind, HasTheOtherFunctionsOfSamplings)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x229E, 0x229F, 0x22A0, 0x2093}) machine.controller.answer(command, {});
    machine.controller.answer(0x10D1, simulator::answer_of<u32>({11, 12}));
    u16 values[8];
    machine.expect(cnc_sdtread1shot(h, values), "10D1()");
    EXPECT_EQ(values[1], 12);
    machine.expect(cnc_sdtstartocp(h, 5), "229E(5)");
    machine.expect(cnc_sdtendocp(h), "229F()");
    machine.expect(cnc_sdtclrocp(h), "22A0()");

    const SdtChannel2Record channel{{0, 1, 1, 0, 0}, {}};
    const SdStart2Params params{-1, -2, -3, 0xFC, 0xFFFB};
    EXPECT_EQ(cnc_sdtsetchnl2(h, 1, 1000, &channel), RC_OK);
    machine.posted();
    machine.expect(cnc_sdtstartsmpl2(h, 2, -1, &params), "0073(2, -1, queue 2) -1 -2 -3 252 65531");
    EXPECT_EQ(cnc_sdtendsmpl2(h), RC_OK);
    machine.expect(cnc_sdtclrchnl(h), "2093()");
}

TEST(SamplingByKind, ReadsByTheLengthOfABasicChannel)
{
    SampledMachine machine(2);
    const u16 h = machine.handle();
    const SdtChannelRecord channel{0, 1, 1, 0, 0};
    ASSERT_EQ(cnc_sdtsetchnl(h, 1, 1000, &channel), RC_OK);
    ASSERT_EQ(cnc_sdtstartsmpl(h, 1, 0), RC_OK);
    u16 status, samples[100];
    u32 count = 0;
    const SdReadBuffer buffer{samples, &count};
    EXPECT_EQ(cnc_sdtreadsmpl(h, &status, 7, &buffer), RC_NUMBER);
    EXPECT_EQ(cnc_sdtreadsmpl(h, &status, 20, &buffer), RC_OK);
    EXPECT_EQ(count, 16u);                                              // eight times two
    machine.controller.set_parameters({{9800, simulator::BYTE, {16}}}); // more than 8 samples in a record
    EXPECT_EQ(cnc_sdtreadsmpl(h, &status, 15, &buffer), RC_NUMBER);
    EXPECT_EQ(cnc_sdtreadsmpl(h, &status, 40, &buffer), RC_OK);
    EXPECT_EQ(count, 4u); // of two records, as they were declared with two each
    machine.controller.set_parameters({{9800, simulator::BYTE, {0}}});
    EXPECT_EQ(cnc_sdtreadsmpl(h, &status, 20, &buffer), RC_UNKNOWN);
    EXPECT_EQ(cnc_sdtreadsmpl2(h, &status, 20, &buffer), RC_UNKNOWN);
    EXPECT_EQ(cnc_sdtcancelsmpl(h), RC_OK);
    EXPECT_EQ(cnc_sdtendsmpl2(h), RC_REJECTED);
    ASSERT_EQ(cnc_sdtstartsmpl(h, 1, 0), RC_OK);
    EXPECT_EQ(cnc_sdtendsmpl(h), RC_REJECTED) << "it still samples";
    EXPECT_EQ(cnc_sdtcancelsmpl(h), RC_OK);
}
