#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <thread>
#include <vector>

#include "platform/platform.h"

namespace kalep::test
{

using platform::CALL_ABORTED;
using platform::guarded;

namespace
{

constexpr auto abort_call = [] { platform::raise(CALL_ABORTED); };

constexpr auto throw_exception = [] { throw std::runtime_error("passes through"); };

} // namespace

TEST(Guard, EndsTheInnermostCallThatIsAborted)
{
    bool done = false;
    EXPECT_TRUE(guarded([&] { done = true; }));
    EXPECT_TRUE(done);

    const bool outer_finished = guarded([] {
        EXPECT_FALSE(guarded(abort_call));
        EXPECT_FALSE(guarded(abort_call)) << "once more";
    });
    EXPECT_TRUE(outer_finished);

    const bool aborted_after_inner = !guarded([] {
        guarded([] {});
        platform::raise(CALL_ABORTED);
    });
    EXPECT_TRUE(aborted_after_inner);
}

TEST(Guard, BelongsToItsThread)
{
    std::vector<std::thread> threads;
    std::atomic<int> aborted = 0;
    const auto abort_calls = [&] {
        for (int i = 0; i < 1000; ++i) aborted += !guarded(abort_call);
    };
    for (int i = 0; i < 4; ++i) threads.emplace_back(abort_calls);
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(aborted, 4000);
}

TEST(Guard, LetsOtherExceptionsPass)
{
    const bool finished = guarded([] {
        EXPECT_THROW(guarded(throw_exception), std::runtime_error);
        platform::raise(CALL_ABORTED); // ends this call: the one left by the exception is gone
    });
    EXPECT_FALSE(finished);
    EXPECT_DEATH(guarded([] { platform::raise(0xC0000005); }), "");
}

} // namespace kalep::test
