#include <gtest/gtest.h>

#include <numeric>

#include <kalep/memory.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

TEST(WorkSetError, IsWidenedForTheController)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<i32> kernel(143);
    std::iota(kernel.begin(), kernel.end(), -20);
    machine.controller.answer(0x2128, answer_of(kernel));
    machine.controller.answer(0x2129, {});
    WorkSetErrorRecord error{};
    machine.expect(cnc_rdwseterror(h, 1, -2, 3, &error), "2128(1, -2, 3)");
    EXPECT_EQ(error.words[14], -6);
    EXPECT_EQ(error.entries[0][0].value, -5);
    EXPECT_EQ(error.entries[0][0].word, -4);
    EXPECT_EQ(error.entries[7][7].word, 122);
    EXPECT_EQ(cnc_wrwseterror(h, 4, 5, 6, &error), RC_OK);
    const simulator::Posted& written = machine.controller.posted.back();
    EXPECT_EQ(written.entry.data_type, DATA_BYTES);
    EXPECT_EQ(written.data<i32>(), kernel);

    machine.controller.answer(0x2128, simulator::refused(RC_MODE));
    EXPECT_EQ(cnc_rdwseterror(h, 1, 2, 3, &error), RC_MODE);
    EXPECT_EQ(error.entries[7][7].word, 0);
}
