#include "core/tables/consistent.h"

#include <cstring>
#include <thread>

#include "core/tables/program_tables.h"
#include "core/tables/service_tables.h"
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

// The kernel writes each text anew, all of it in one letter, at some moment of each try to read it.
TEST_F(Consistent, TextsAreNeverHalfOldAndHalfNew)
{
    simulator::Controller& controller = machine.controller;
    controller.set<u8>(137, 4, 2, 1);
    controller.set<u8>(212, 4, 2, 1);
    controller.set<u32>(221, 4, controller.table(399));
    controller.set<u8>(399, 4, 10, 0, 2);
    ProgramPath name;
    u32 number;
    PtCommentRecord comment;
    const struct {
        const char* what;
        u32 symbol, mark, first;
        std::span<const char> text;
        std::function<i32()> read;
    } cases[] = {
        {"executed program", 137, 4, 8, name,
         [&] { return read_exec_program_name(record, 0, name, number); }},
        {"main program", 212, 4, 6, name, [&] { return read_main_program_name(record, 0, name, number); }},
        {"comments",
         399,
         6,
         8,
         {comment.lines[0], sizeof comment.lines},
         [&] {
             comment.count = 10;
             return read_pt_comment(record, 0, comment);
         }},
    };
    for (const auto& [what, symbol, mark, first, text, read] : cases) {
        std::byte* const row = controller.memory(controller.table(symbol), first + text.size());
        std::memset(row + first, 'A', text.size());
        std::atomic<int> tries = 0;
        std::jthread kernel([&](std::stop_token ended) {
            const std::atomic_ref writing(*reinterpret_cast<u8*>(row + mark));
            for (int written = 0; !ended.stop_requested();) {
                if (tries == written) continue;
                written = tries;
                for (int i = 0; i < written % 1000; ++i) std::atomic_signal_fence(std::memory_order_seq_cst);
                ++writing;
                std::memset(row + first, 'A' + written % 2, text.size());
                ++writing;
            }
        });
        int whole = 0, mixed = 0;
        while (++tries < 50'000)
            if (read() == 0) ++(std::memcmp(&text[0], &text[1], text.size() - 1) == 0 ? whole : mixed);
        EXPECT_GT(whole, 0) << what;
        EXPECT_EQ(mixed, 0) << what;
    }
}

} // namespace

} // namespace kalep
