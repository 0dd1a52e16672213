#include <kalep/compensation.h>

#include <numeric>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using test::Machine;

namespace
{

// Points 0 to 127 and 1000 to 3127, with their lower bits as their values.
struct PitchErrors : testing::Test {
    Machine machine;
    u16 h = 0;

    void furnish(u16 symbol, u32 size)
    {
        simulator::Controller& controller = machine.controller;
        const CncAddress values = controller.table(symbol, 100);
        controller.set<u32>(symbol, 0, 2, 0, 127, 0, values);
        controller.set<u16>(symbol, 20, 1);
        controller.set<u32>(symbol, 24, 1000, 3127, 0, values + 1000 * size);
        for (u32 point = 0; point < 3128; ++point)
            if (size == 1)
                controller.set<u8>(symbol, 100 + point, point);
            else
                controller.set<u16>(symbol, 100 + 2 * point, point);
        h = machine.handle();
    }
};

} // namespace

TEST_F(PitchErrors, AreReadUpToTheEndOfTheirRange)
{
    furnish(92, 1);
    std::vector<std::byte> memory(6 + 2128);
    auto& range = *reinterpret_cast<PitchRecord*>(memory.data());
    EXPECT_EQ(cnc_rdpitchr(h, 100, 200, 6 + 28, &range), RC_OK);
    EXPECT_EQ(range.first, 100);
    EXPECT_EQ(range.last, 127);
    EXPECT_EQ(range.values[27], 127);
    EXPECT_EQ(cnc_rdpitchr(h, 100, 200, 6 + 27, &range), RC_LENGTH);
    EXPECT_EQ(cnc_rdpitchr(h, 500, 600, 2000, &range), RC_NUMBER);
    EXPECT_EQ(cnc_rdpitchr(h, 1000, 4000, 6 + 2128, &range), RC_OK); // in pieces
    EXPECT_EQ(range.last, 3127);
    EXPECT_EQ(range.values[2127], static_cast<i8>(3127));

    u16 points, count = 3;
    i16 values[3];
    EXPECT_EQ(cnc_rdpitchr2(h, 199 - 72, &count, values), RC_OK);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(values[0], 127);
    for (const i16 first : {-1, 500}) {
        count = 3;
        EXPECT_EQ(cnc_rdpitchr2(h, first, &count, values), RC_NUMBER);
        EXPECT_EQ(count, 0);
    }
    EXPECT_EQ(cnc_rdpitchinfo(h, &points), RC_OK);
    EXPECT_EQ(points, 128);
    PitchBlockInfoRecord info;
    EXPECT_EQ(cnc_rdpitchblkinfo(h, &info), RC_OK);
    EXPECT_EQ(info.count, 2);
    EXPECT_EQ(info.ranges[1].first, 1000u);
    EXPECT_EQ(info.ranges[1].last, 3127u);
    machine.expect(RC_OK, ""); // nothing was asked for
}

TEST_F(PitchErrors, AreWrittenAsFarAsTheyFit)
{
    furnish(92, 1);
    machine.controller.answer(0x2007, {});
    struct {
        i16 first, reserved, last;
        i8 values[4];
    } range{126, 0, 129, {1, -2, 3, 4}};
    const auto* record = reinterpret_cast<const PitchRecord*>(&range);
    machine.expect(cnc_wrpitchr(h, 10, record), "2007(126, 127) 1 -2"); // the range ends there
    machine.expect(cnc_wrpitchr(h, 9, record), "", RC_LENGTH);

    const i16 values[] = {1, 2, 200, 3};
    u16 count = 4;
    machine.expect(cnc_wrpitchr2(h, 10, &count, values), "2007(10, 11) 1 2", RC_DATA);
    EXPECT_EQ(count, 2);
    count = 2;
    machine.expect(cnc_wrpitchr2(h, 10, &count, values + 2), "", RC_DATA);
    EXPECT_EQ(count, 0);
    count = 40;
    const std::vector<i16> zeros(40);
    machine.expect(cnc_wrpitchr2(h, 126, &count, zeros.data()), "2007(126, 127) 0 0");
    EXPECT_EQ(count, 2);
    count = 40;
    machine.expect(cnc_wrpitchr2(h, 0, &count, zeros.data()), "2007(0, 31) 0*32; 2007(32, 39) 0*8");
    machine.expect(cnc_wrpitchr2(h, -1, &count, zeros.data()), "", RC_NUMBER);
    EXPECT_EQ(count, 0);
}

TEST_F(PitchErrors, AreNotWrittenWhereTheControllerRefuses)
{
    furnish(92, 1);
    u32 refused_from = 1512;
    machine.controller.on(0x2007, [&](const KernelQueueEntry& entry) {
        return entry.arg1 < refused_from ? Answer{} : simulator::refused(RC_NUMBER);
    });
    std::vector<std::byte> memory(6 + 2500);
    auto& range = *reinterpret_cast<PitchRecord*>(memory.data());
    range.first = 1000;
    range.last = 1599;
    const std::vector<i16> values(2500);
    u16 count = 600;
    EXPECT_EQ(cnc_wrpitchr(h, 606, &range), RC_NUMBER);
    EXPECT_EQ(cnc_wrpitchr2(h, 1000, &count, values.data()), RC_NUMBER);
    EXPECT_EQ(count, 512);

    // The range itself may end together with a piece.
    refused_from = 5000;
    range.first = 3128 - 512;
    range.last = 3200;
    count = 600;
    EXPECT_EQ(cnc_wrpitchr(h, 606, &range), RC_OK);
    EXPECT_EQ(cnc_wrpitchr2(h, 3128 - 512, &count, values.data()), RC_OK);
    EXPECT_EQ(count, 512);
}

TEST_F(PitchErrors, HaveWordsOnControllersOfHighResolution)
{
    machine.controller.set_parameters({{9809, simulator::BYTE, {0x01}}, {9922, simulator::BYTE, {0x20}}});
    furnish(233, 2);
    machine.controller.answer(0x2007, {});
    PitchRecord range{.first = 100, .last = 100};
    EXPECT_EQ(cnc_rdpitchr(h, 100, 100, 7, &range), RC_NO_OPTION);
    EXPECT_EQ(cnc_wrpitchr(h, 7, &range), RC_NO_OPTION);
    i16 value;
    u16 count = 1;
    EXPECT_EQ(cnc_rdpitchr2(h, 3000, &count, &value), RC_OK);
    EXPECT_EQ(value, 3000);
    machine.posted();
    machine.expect(cnc_wrpitchr2(h, 3000, &count, &value), "2007(3000, 3000, flags 20) 3000");
}

TEST(LongPitchErrors, TravelInPieces)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u32> values(500);
    u32 count = 500;
    machine.expect(cnc_rdhipitchr(h, 5, &count, values.data()), "", RC_NO_OPTION);
    EXPECT_EQ(count, 0u);

    machine.controller.set_parameters({{9872, simulator::BYTE, {0x02}}});
    // There are 600 points.
    machine.controller.on(0x10C5, [](KernelQueueEntry& entry) -> std::optional<Answer> {
        if (entry.arg1 >= 600) return simulator::refused(RC_NUMBER);
        std::vector<u32> points(std::min(entry.arg2, 600 - entry.arg1));
        std::iota(points.begin(), points.end(), entry.arg1);
        return answer_of(points);
    });
    count = 500;
    machine.expect(cnc_rdhipitchr(h, 5, &count, values.data()),
                   "10C5(5, 240); 10C5(245, 240); 10C5(485, 20)");
    EXPECT_EQ(count, 500u);
    EXPECT_EQ(values[499], 504u);
    count = 500;
    EXPECT_EQ(cnc_rdhipitchr(h, 360, &count, values.data()), RC_OK); // the second piece finds no more
    EXPECT_EQ(count, 240u);
    count = 1;
    EXPECT_EQ(cnc_rdhipitchr(h, 600, &count, values.data()), RC_LENGTH);

    machine.controller.on(0x215D, [](KernelQueueEntry& entry) -> std::optional<Answer> {
        return Answer{.type = DATA_WORDS,
                      .length = static_cast<i16>(-std::min<i32>(entry.arg2, 600 - entry.arg1))};
    });
    i32 given = 500;
    EXPECT_EQ(cnc_wrhipitchr(h, 300, &given, values.data()), RC_OK);
    EXPECT_EQ(given, 300);
    given = -1;
    EXPECT_EQ(cnc_wrhipitchr(h, 300, &given, values.data()), RC_LENGTH);
    EXPECT_EQ(given, 0);

    u32 info;
    machine.posted();
    machine.controller.answer(0x006F, answer_of<u32>({600}));
    machine.expect(cnc_rdhipitchinfo(h, &info), "006F() 0");
    EXPECT_EQ(info, 600u);
}
