#include <cstring>

#include <kalep/cclr_board.h>

#include "support/boards.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

// Each byte tells where it lies in the board's data; what doesn't travel stays as it was.
TEST(CclrBoard, ParametersKeepTheirPlaces)
{
    Machine machine;
    const u16 h = machine.handle();
    Boards boards;
    boards.answer = counting_answer();
    u8 bytes[sizeof(CclrParamRecord)];
    std::ranges::fill(bytes, 0xEE);
    CclrParamRecord parameters;
    std::memcpy(&parameters, bytes, sizeof bytes);
    machine.expect(cclr_rdparam(h, &parameters), "board 0601(path 0)");
    std::memcpy(bytes, &parameters, sizeof bytes);
    for (u32 i = 0; i < 42; ++i) {
        const bool travels = i / 2 != 9 && i / 2 != 13 && i / 2 != 17;
        EXPECT_EQ(bytes[i], travels ? i + 1 : 0xEE) << i;
    }

    const u8 head[13] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13};
    EXPECT_EQ(cclr_wrparam(h, head, &parameters), RC_OK);
    const BoardMessage& sent = boards.posted.back();
    EXPECT_EQ(sent.command, 0x0602);
    EXPECT_EQ(sent.path, 0);
    ASSERT_EQ(sent.length, 60);
    for (u32 i = 0; i < 60; ++i) {
        const u32 unused[] = {13, 14, 15, 34, 35, 42, 43, 50, 51, 58, 59};
        const u32 wanted = std::ranges::find(unused, i) != std::end(unused) ? 0 : i < 13 ? i + 1 : i - 15;
        EXPECT_EQ(static_cast<u32>(sent.data[i]), wanted) << i;
    }

    CclrInfoRecord info;
    machine.posted();
    machine.expect(cclr_rdinfo(h, &info), "board 0603(path 0)");
    EXPECT_EQ(info.bytes[1], 2);
    EXPECT_EQ(info.words[1], 0x0605);
}

TEST(CclrBoard, IsMissing)
{
    Machine machine;
    const u16 h = machine.handle();
    CclrParamRecord parameters{.word = 7};
    const u8 head[13] = {};
    CclrInfoRecord info;
    EXPECT_EQ(cclr_rdparam(h, &parameters), RC_REJECTED);
    EXPECT_EQ(parameters.word, 7);
    EXPECT_EQ(cclr_wrparam(h, head, &parameters), RC_REJECTED);
    EXPECT_EQ(cclr_rdinfo(h, &info), RC_REJECTED);
    EXPECT_EQ(machine.record().detail_error, 5);
    EXPECT_EQ(machine.record().detail_error2, 347);
}
