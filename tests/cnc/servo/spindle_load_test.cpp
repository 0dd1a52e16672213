#include <cstring>

#include <kalep/servo.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(SpindleLoad, PassesThrough)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22D0, {});
    machine.expect(cnc_wrslodata(h, -1, 0x80000000, 3), "22D0(-1, -2147483648, 3)");
    machine.controller.answer(0x22D1, simulator::answer_of(std::vector<u8>(120, 9)));
    SpindleLoadData data{};
    machine.expect(cnc_rdslodata(h, &data), "22D1() 00*120");
    EXPECT_EQ(data.bytes[119], 9);
}

TEST(SpindleLoad, HasAsManyPlotsAsTheControllerSays)
{
    Machine machine;
    const u16 h = machine.handle();
    const auto plots_of = [](i16 records, i16 result, u16 detail) {
        simulator::Answer answer = simulator::answer_of(std::vector<u8>(110 * records, 9), DATA_BYTES_4);
        answer.result = result;
        answer.detail = detail;
        return answer;
    };
    const struct {
        i16 wanted, answered, result;
        u16 detail;
        i16 called, count;
    } cases[] = {
        {8, 8, RC_OK, 0, RC_OK, 8},     {8, 3, RC_DATA, 3, RC_OK, 3},   {2, 2, RC_DATA, 60000, RC_OK, 2},
        {8, 0, RC_DATA, 0, RC_DATA, 8}, {1, 0, RC_BUSY, 3, RC_BUSY, 1}, {0, 0, RC_OK, 0, RC_LENGTH, 0},
        {9, 0, RC_OK, 0, RC_LENGTH, 9},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.wanted << " plots, detail " << c.detail);
        machine.controller.answer(0x22D2, plots_of(c.answered, c.result, c.detail));
        SpindleLoadPlot plots[9];
        std::memset(plots, 0x77, sizeof plots);
        i16 count = c.wanted;
        EXPECT_EQ(cnc_rdsloplot(h, plots, &count), c.called);
        EXPECT_EQ(count, c.count);
        const i16 read = c.called == RC_OK ? count : 0;
        for (i16 i = 0; i < read; ++i) EXPECT_EQ(plots[i].bytes[109], 9);
        EXPECT_EQ(plots[read < 9 ? read : 8].bytes[0], 0x77);
    }
}
