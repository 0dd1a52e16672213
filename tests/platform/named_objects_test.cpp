#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "platform/platform.h"
#include "support/part.h"
#include "support/system.h"

namespace kalep::test
{

using platform::Lock;
using platform::NamedMutex;
using platform::SharedMemory;

namespace
{

constexpr std::byte HOLDS{1};
constexpr std::byte ENDS{2};

// Holds a mutex and shared memory of the name until it is killed or told to end.
const Part holder("hold", [](const std::string& name) {
    const NamedMutex mutex = NamedMutex::create(name);
    const SharedMemory memory = SharedMemory::create(name + " memory", 100);
    mutex.lock(0);
    *memory.data() = HOLDS;
    comes_true([&] { return *memory.data() == ENDS; });
    return 0;
});

bool holds(const std::string& name)
{
    const SharedMemory memory = SharedMemory::open(name + " memory");
    return memory && *memory.data() == HOLDS;
}

Lock lock_in_thread(const NamedMutex& mutex, u32 milliseconds)
{
    Lock result;
    std::thread([&] {
        result = mutex.lock(milliseconds);
        if (result != Lock::timed_out) mutex.release();
    }).join();
    return result;
}

} // namespace

// ---- Shared memory -----------------------------------------------------------------------------------

TEST(SharedMemory, IsOneForAllThatOpenItsName)
{
    EXPECT_FALSE(SharedMemory::open("one"));
    SharedMemory first = SharedMemory::create("one", 5000);
    ASSERT_TRUE(first);
    EXPECT_TRUE(first.created());
    EXPECT_GE(first.size(), 5000u);
    std::memcpy(first.data() + 4990, "text", 5);

    const SharedMemory second = SharedMemory::create("one", 100'000);
    ASSERT_TRUE(second);
    EXPECT_FALSE(second.created());
    EXPECT_EQ(second.size(), first.size());
    first = {};
    const SharedMemory third = SharedMemory::open("one");
    ASSERT_TRUE(third);
    EXPECT_STREQ(reinterpret_cast<const char*>(third.data()) + 4990, "text");
}

TEST(SharedMemory, VanishesWithItsLastUser)
{
    SharedMemory memory = SharedMemory::create("brief", 10);
    *memory.data() = HOLDS;
    memory = {};
    EXPECT_FALSE(SharedMemory::open("brief"));
    memory = SharedMemory::create("brief", 10);
    EXPECT_TRUE(memory.created());
    EXPECT_EQ(*memory.data(), std::byte{0});
}

TEST(SharedMemory, VanishesWhenItsLastUserIsKilled)
{
    for (const bool open_first : {true, false}) {
        Child child(own_program(), {"hold", "killed"});
        ASSERT_TRUE(comes_true([] { return holds("killed"); }));
        child.kill();
        const SharedMemory opened = open_first ? SharedMemory::open("killed memory") : SharedMemory();
        EXPECT_FALSE(opened); // and is not in the way while it lives
        const SharedMemory memory = SharedMemory::create("killed memory", 100);
        EXPECT_TRUE(memory.created());
        EXPECT_EQ(*memory.data(), std::byte{0});
    }
}

TEST(SharedMemory, OutlivesAKilledUserWhileAnotherOneHasIt)
{
    Child child(own_program(), {"hold", "shared"});
    ASSERT_TRUE(comes_true([] { return holds("shared"); }));
    const SharedMemory memory = SharedMemory::open("shared memory");
    child.kill();
    EXPECT_TRUE(holds("shared"));
}

// ---- Mutexes -----------------------------------------------------------------------------------------

TEST(NamedMutex, BelongsToTheThreadThatLockedIt)
{
    const NamedMutex mutex = NamedMutex::create("thread's");
    const NamedMutex same = NamedMutex::create("thread's");
    const NamedMutex other = NamedMutex::create("thread's own");
    EXPECT_EQ(mutex.lock(0), Lock::obtained);
    EXPECT_EQ(same.lock(0), Lock::obtained);
    EXPECT_EQ(lock_in_thread(mutex, 0), Lock::timed_out);
    EXPECT_EQ(lock_in_thread(other, 0), Lock::obtained);

    std::thread([&] { mutex.release(); }).join();
    mutex.release();
    EXPECT_EQ(lock_in_thread(same, 0), Lock::timed_out) << "one of two locks is left";
    mutex.release();
    EXPECT_EQ(lock_in_thread(same, 0), Lock::obtained);
    mutex.release();
    EXPECT_EQ(lock_in_thread(same, 0), Lock::obtained) << "after a release too many";
}

TEST(NamedMutex, WaitsAsLongAsItWasTold)
{
    const NamedMutex mutex = NamedMutex::create("waited for");
    mutex.lock(0);
    const u32 started = platform::ticks();
    EXPECT_EQ(lock_in_thread(mutex, 1100), Lock::timed_out);
    const u32 waited = platform::ticks() - started;
    EXPECT_GE(waited, 1080u);
    EXPECT_LT(waited, 5000u);

    for (const u32 limit : {10'000u, platform::NO_LIMIT}) {
        std::thread waiting([&] { EXPECT_EQ(lock_in_thread(mutex, limit), Lock::obtained); });
        platform::sleep(20);
        mutex.release();
        waiting.join();
        mutex.lock(0);
    }
    mutex.release();
}

TEST(NamedMutex, TellsThatItsOwnerDied)
{
    const NamedMutex mutex = NamedMutex::create("left");
    const auto expect_abandoned = [&] {
        EXPECT_EQ(mutex.lock(10'000), Lock::abandoned);
        EXPECT_EQ(mutex.lock(0), Lock::obtained);
        mutex.release();
        EXPECT_EQ(lock_in_thread(mutex, 0), Lock::timed_out);
        mutex.release();
        EXPECT_EQ(lock_in_thread(mutex, 0), Lock::obtained) << "told once only";
    };

    std::thread([&] {
        mutex.lock(0);
        mutex.lock(0);
    }).join();
    expect_abandoned();

    Child killed(own_program(), {"hold", "left"});
    ASSERT_TRUE(comes_true([] { return holds("left"); }));
    EXPECT_EQ(mutex.lock(0), Lock::timed_out);
    std::thread killer([&] {
        platform::sleep(20);
        killed.kill();
    });
    expect_abandoned(); // after waiting for it
    killer.join();

    Child ending(own_program(), {"hold", "left"});
    ASSERT_TRUE(comes_true([] { return holds("left"); }));
    *SharedMemory::open("left memory").data() = ENDS;
    EXPECT_EQ(ending.wait(), 0);
    expect_abandoned();
}

TEST(NamedMutex, ExistsInAnyNumberAProcessNeeds)
{
    std::vector<NamedMutex> mutexes;
    for (int i = 0; i < 1000; ++i) {
        mutexes.push_back(NamedMutex::create("Global\\Many_" + std::to_string(i)));
        ASSERT_EQ(mutexes.back().lock(0), Lock::obtained) << i;
    }
    for (const NamedMutex& mutex : mutexes) mutex.release();
}

} // namespace kalep::test
