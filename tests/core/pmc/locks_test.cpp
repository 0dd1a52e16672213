#include "core/pmc/locks.h"

#include <gtest/gtest.h>

#include <future>

#include "core/link/views.h"
#include "platform/platform.h"
#include "simulator/controller.h"
#include "support/pmc_handle.h"

namespace kalep::test
{
namespace
{

constexpr u16 NODE = 3;

constexpr struct {
    PmcLock lock;
    const char* name;
} LOCKS[] = {
    {PmcLock::mailbox, "ZavorPmcLibWindowMutex_3_0"},
    {PmcLock::objects, "ZavorPmcLibGeneralMutex_3_0"},
    {PmcLock::consistent_reads, "ZavorPmcLibGeneralMutex_3_1"},
};

// As another program sees it.
bool is_free(const char* name)
{
    return std::async(std::launch::async,
                      [=] {
                          const auto mutex = platform::NamedMutex::create(name);
                          const bool free = mutex.lock(0) == platform::Lock::obtained;
                          if (free) mutex.release();
                          return free;
                      })
        .get();
}

struct PmcLocks : testing::Test {
    PmcLocks() { pmc_create_node_mutexes(NODE); }
    PmcHandle handle{NODE};
};

TEST_F(PmcLocks, EachIsHeldForTheLengthOfItsBlock)
{
    for (const auto& [lock, name] : LOCKS) {
        {
            const PmcLocked held(handle.record, lock);
            ASSERT_EQ(held.result(), RC_OK);
            const PmcLocked again(handle.record, lock);
            ASSERT_EQ(again.result(), RC_OK);
            for (const auto& other : LOCKS) EXPECT_EQ(is_free(other.name), other.lock != lock) << name;
        }
        EXPECT_TRUE(is_free(name));
    }
}

TEST_F(PmcLocks, GivingOutReleasesWhatTheRecordHoldsAndNothingElse)
{
    // Of calls that ended without their destructors.
    alignas(PmcLocked) std::byte left[3][sizeof(PmcLocked)];
    PmcHandle neighbour(NODE);
    new (left[0]) PmcLocked(handle.record, PmcLock::mailbox);
    new (left[1]) PmcLocked(handle.record, PmcLock::mailbox);
    new (left[2]) PmcLocked(neighbour.record, PmcLock::objects);

    EXPECT_EQ(pmc_giveout_node_mutex(&handle.record), RC_OK);
    EXPECT_TRUE(is_free(LOCKS[0].name));
    EXPECT_FALSE(is_free(LOCKS[1].name));
    pmc_giveout_node_mutex(&neighbour.record);
    EXPECT_TRUE(is_free(LOCKS[1].name));
}

TEST_F(PmcLocks, AreWaitedForWhileTheSimulatorLives)
{
    const auto take = [] {
        return std::async(std::launch::async, [] {
            PmcHandle other(NODE);
            return PmcLocked(other.record, PmcLock::mailbox).result();
        });
    };
    std::future<i16> waiting;
    {
        const PmcLocked held(handle.record, PmcLock::mailbox);
        EXPECT_EQ(take().get(), RC_SIMULATOR_GONE);

        simulator::Controller controller({.node = NODE});
        ASSERT_EQ(attach_views(NODE), RC_OK);
        waiting = take();
        EXPECT_EQ(waiting.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
    }
    EXPECT_EQ(waiting.get(), RC_OK);
    detach_views();
}

} // namespace
} // namespace kalep::test
