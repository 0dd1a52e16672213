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

void finish(void* done)
{
    *static_cast<bool*>(done) = true;
}

void abort_call(void*)
{
    platform::raise(CALL_ABORTED);
}

void throw_exception(void*)
{
    throw std::runtime_error("passes through");
}

} // namespace

TEST(Guard, EndsTheInnermostCallThatIsAborted)
{
    bool done = false;
    EXPECT_TRUE(guarded(finish, &done));
    EXPECT_TRUE(done);

    const bool outer_finished = guarded(
        [](void*) {
            EXPECT_FALSE(guarded(abort_call, nullptr));
            EXPECT_FALSE(guarded(abort_call, nullptr)) << "once more";
        },
        nullptr);
    EXPECT_TRUE(outer_finished);

    const bool aborted_after_inner = !guarded(
        [](void* inner_done) {
            guarded(finish, inner_done);
            platform::raise(CALL_ABORTED);
        },
        &done);
    EXPECT_TRUE(aborted_after_inner);
}

TEST(Guard, BelongsToItsThread)
{
    std::vector<std::thread> threads;
    std::atomic<int> aborted = 0;
    const auto abort_calls = [&] {
        for (int i = 0; i < 1000; ++i) aborted += !guarded(abort_call, nullptr);
    };
    for (int i = 0; i < 4; ++i) threads.emplace_back(abort_calls);
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(aborted, 4000);
}

TEST(Guard, LetsOtherExceptionsPass)
{
    const bool finished = guarded(
        [](void*) {
            EXPECT_THROW(guarded(throw_exception, nullptr), std::runtime_error);
            platform::raise(CALL_ABORTED); // ends this call: the one left by the exception is gone
        },
        nullptr);
    EXPECT_FALSE(finished);
    EXPECT_DEATH(guarded([](void*) { platform::raise(0xC0000005); }, nullptr), "");
}

} // namespace kalep::test
