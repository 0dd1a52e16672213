#include "core/tables/consistent.h"

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

struct Consistent : testing::Test {
    Machine machine;
    HandleRecord& record = machine.record();
    int reads = 0;

    void set_byte(u8 value) { machine.controller.set<u8>(148, 32 + 3, value); }
    BusyByte byte() { return path_seq_byte(record, 1, 3); }
};

TEST_F(Consistent, ReadsOnceWhereThereIsNoByte)
{
    EXPECT_EQ(read_consistently(byte(), [&] { ++reads; }), 0);
    EXPECT_EQ(reads, 1);
}

TEST_F(Consistent, WaitsWhileTheKernelWrites)
{
    set_byte(5);
    machine.at_next_sleep([&] {
        EXPECT_EQ(reads, 0);
        set_byte(6);
    });
    EXPECT_EQ(read_consistently(byte(), [&] { ++reads; }), 0);
    EXPECT_EQ(reads, 1);
}

TEST_F(Consistent, ReadsAgainWhenTheKernelHasWritten)
{
    set_byte(2);
    EXPECT_EQ(read_consistently(byte(), [&] { set_byte(++reads == 1 ? 4 : 6); }), 0);
    EXPECT_EQ(reads, 3); // the byte changed during the second, too
}

TEST_F(Consistent, GivesUp)
{
    set_byte(1);
    const u32 start = platform::ticks();
    EXPECT_EQ(read_consistently(byte(), [&] { ++reads; }), NOT_CONSISTENT);
    EXPECT_EQ(platform::ticks() - start, 1000u);
    EXPECT_EQ(reads, 0);

    set_byte(0);
    EXPECT_EQ(read_consistently(byte(), [&] { set_byte(2 * ++reads); }), NOT_CONSISTENT);
    EXPECT_EQ(reads, 1000);
}

} // namespace

} // namespace kalep
