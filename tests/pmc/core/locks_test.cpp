#include "pmc/core/locks.h"

#include <gtest/gtest.h>

#include <future>

#include "core/link/views.h"
#include "pmc_handle.h"
#include "simulator/controller.h"

namespace kalep::test
{
namespace
{

constexpr u16 NODE = 3;

struct LockUnderTest {
    i16 (*take)(HandleRecord&, bool wait);
    void (*release)(HandleRecord&);
    const char* name;
};

template <PmcGeneralLock slot>
constexpr LockUnderTest general(const char* name)
{
    return {[](HandleRecord& record, bool wait) { return pmc_lock_general(record, slot, wait); },
            [](HandleRecord& record) { pmc_release_general_mutex(record, slot); }, name};
}

constexpr LockUnderTest WINDOW{pmc_lock_window, pmc_release_window_mutex, "ZavorPmcLibWindowMutex_3_0"};
constexpr LockUnderTest OBJECTS = general<PmcGeneralLock::objects>("ZavorPmcLibGeneralMutex_3_0");
constexpr LockUnderTest READS = general<PmcGeneralLock::consistent_reads>("ZavorPmcLibGeneralMutex_3_1");
constexpr LockUnderTest LOCKS[] = {WINDOW, OBJECTS, READS};

std::future<i16> take_in_another_thread(const LockUnderTest& lock, bool wait)
{
    return std::async(std::launch::async, [&lock, wait] {
        PmcHandle other(NODE);
        const i16 result = lock.take(other.record, wait);
        if (result == RC_OK) lock.release(other.record);
        return result;
    });
}

bool is_free(const LockUnderTest& lock)
{
    return take_in_another_thread(lock, false).get() == RC_OK;
}

struct PmcLocks : testing::Test {
    PmcLocks() { pmc_create_node_mutexes(NODE); }
    PmcHandle handle{NODE};
};

TEST_F(PmcLocks, EachIsHeldUntilItsLastRelease)
{
    for (const LockUnderTest& lock : LOCKS) {
        SCOPED_TRACE(lock.name);
        ASSERT_EQ(lock.take(handle.record, false), RC_OK);
        ASSERT_EQ(lock.take(handle.record, false), RC_OK);
        for (const LockUnderTest& other : LOCKS) EXPECT_EQ(is_free(other), &other != &lock) << other.name;
        lock.release(handle.record);
        EXPECT_FALSE(is_free(lock));
        lock.release(handle.record);
        EXPECT_TRUE(is_free(lock));
    }
}

TEST_F(PmcLocks, AreSharedWithOtherProgramsByTheirNames)
{
    for (const LockUnderTest& lock : LOCKS) {
        const auto same = platform::NamedMutex::create(lock.name);
        ASSERT_EQ(same.lock(0), platform::Lock::obtained);
        EXPECT_FALSE(is_free(lock)) << lock.name;
        same.release();
    }
}

TEST_F(PmcLocks, GivingOutReleasesWhatTheRecordHoldsAndNothingElse)
{
    PmcHandle neighbour(NODE);
    WINDOW.take(handle.record, false);
    WINDOW.take(handle.record, false);
    OBJECTS.take(neighbour.record, false);
    READS.take(handle.record, false); // no longer the record's own when it is given out
    READS.release(handle.record);
    READS.take(neighbour.record, false);

    EXPECT_EQ(pmc_giveout_node_mutex(&handle.record), RC_OK);
    EXPECT_TRUE(is_free(WINDOW));
    EXPECT_FALSE(is_free(OBJECTS));
    EXPECT_FALSE(is_free(READS));

    pmc_giveout_node_mutex(&neighbour.record);
    EXPECT_TRUE(is_free(OBJECTS));
    EXPECT_TRUE(is_free(READS));
}

TEST_F(PmcLocks, ALockWhoseThreadEndedIsTakenOver)
{
    PmcHandle lost(NODE);
    std::async(std::launch::async, [&] {
        WINDOW.take(lost.record, false);
        WINDOW.take(lost.record, false);
    }).get();

    ASSERT_EQ(WINDOW.take(handle.record, false), RC_OK);
    pmc_giveout_node_mutex(&lost.record); // no longer its own
    EXPECT_FALSE(is_free(WINDOW));
    WINDOW.release(handle.record);
    EXPECT_TRUE(is_free(WINDOW));
}

TEST_F(PmcLocks, WaitWhileThereIsHope)
{
    const auto still_waits = [](std::future<i16>& waiting) {
        return waiting.wait_for(std::chrono::milliseconds(50)) == std::future_status::timeout;
    };
    ASSERT_EQ(WINDOW.take(handle.record, false), RC_OK);
    EXPECT_EQ(take_in_another_thread(WINDOW, true).get(), RC_SIMULATOR_GONE);

    simulator::Controller controller({.node = NODE});
    ASSERT_EQ(attach_views(NODE), RC_OK);
    auto waiting = take_in_another_thread(WINDOW, true);
    EXPECT_TRUE(still_waits(waiting));

    // A handle that has lost its connection may never release the lock.
    handle.record.call.pending_error = RC_SIMULATOR_GONE;
    EXPECT_EQ(take_in_another_thread(WINDOW, true).get(), RC_BUSY);
    WINDOW.release(handle.record);
    EXPECT_EQ(waiting.get(), RC_OK);

    // Once it has released the lock, its state no longer matters.
    ASSERT_EQ(WINDOW.take(handle.record, false), RC_OK);
    WINDOW.release(handle.record);
    const auto other_program = platform::NamedMutex::create(WINDOW.name);
    ASSERT_EQ(other_program.lock(0), platform::Lock::obtained);
    waiting = take_in_another_thread(WINDOW, true);
    EXPECT_TRUE(still_waits(waiting));
    other_program.release();
    EXPECT_EQ(waiting.get(), RC_OK);
    detach_views();
}

} // namespace
} // namespace kalep::test
