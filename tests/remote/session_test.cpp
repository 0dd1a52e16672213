#include <gtest/gtest.h>

#include <thread>

#include <kalep/kalep.h>

#include "core/link/sessions.h"
#include "remote/client.h"
#include "remote/session.h"
#include "support/mortal_machine.h"

using namespace kalep;
using test::Client;
using test::Machine;
using test::MortalMachine;

namespace
{

u16 big(u16 word)
{
    return __builtin_bswap16(word);
}

i16 state_of(u16 handle)
{
    u16 path, paths;
    return cnc_getpath(handle, &path, &paths);
}

} // namespace

TEST(RemoteSession, TellsTheNodeAndWorksOnItUntilItsEnd)
{
    i16 error = 7;
    u16 detail = 7, detail2 = 7;
    EXPECT_EQ(eth_workinit(nullptr, 0, 0, &error, &detail, &detail2), 3144);
    EXPECT_EQ(error, 0);
    EXPECT_EQ(detail, 0);
    EXPECT_EQ(detail2, 0);

    struct Case {
        u32 max_paths;
        i32 bytes;
    };
    for (const auto& [max_paths, bytes] : {Case{10, 360}, Case{15, 520}}) {
        Machine machine;
        machine.controller.set<u32>(166, 4, max_paths);
        Client client;
        EXPECT_EQ(client.ask({.command = 1}).command, 0);
        EXPECT_EQ(client.error, RC_BAD_HANDLE);

        std::ranges::fill(client.summary, 0xFFFF);
        EXPECT_EQ(client.open(), bytes);
        EXPECT_EQ(client.error, RC_OK);
        EXPECT_EQ(client.summary[1], big(5));
        EXPECT_EQ(client.summary[5], big(max_paths));
        EXPECT_EQ(client.summary[11], big(2)); // paths
        EXPECT_EQ(client.summary[20], big(' ' << 8 | 'M'));
        EXPECT_EQ(client.summary[36], big(' ' << 8 | 'T'));
        EXPECT_EQ(client.summary[259], 0);

        EXPECT_EQ(client.ask({.command = 2}).command, 2);
        EXPECT_EQ(client.open(), bytes); // gives up the session that is open
        EXPECT_EQ(client.close(), 0);
        EXPECT_EQ(client.close(), -1);
        EXPECT_EQ(client.error, RC_BAD_HANDLE);
    }
}

TEST(RemoteSession, IsRefusedWithoutASimulatorOrMemory)
{
    Client client;
    EXPECT_EQ(client.open(), -1);
    EXPECT_EQ(client.error, RC_NO_SHARED_MEMORY);
    EXPECT_EQ(eth_init(client.area(), nullptr, 0, &client.error, nullptr, nullptr), -1);
    EXPECT_EQ(client.error, RC_DATA);
    EXPECT_EQ(eth_init(nullptr, client.summary, 0, nullptr, nullptr, nullptr), -1);
    EXPECT_EQ(eth_exit(nullptr, 0, nullptr, nullptr, nullptr), -1);

    Machine machine;
    client.prepare(200);
    EXPECT_EQ(client.open(), -1);
    EXPECT_EQ(client.error, RC_NO_SHARED_MEMORY);
    client.prepare(); // a failed open leaves nothing behind
    EXPECT_GT(client.open(), 0);
    for (const auto function : {eth_getlockstat1, eth_changelockstat1, eth_getlockstat2, eth_changelockstat2})
        EXPECT_EQ(function(0, 0, 0, 0, 0, 0, 0), -1);
}

TEST(RemoteSession, EndsWithItsSimulatorAndOpensAgain)
{
    {
        MortalMachine machine;
        Client client;
        ASSERT_GT(client.open(), 0);
        machine.kill();
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(client.ask({.command = 152}).command, 0);
            EXPECT_EQ(client.error, RC_SIMULATOR_GONE);
            EXPECT_EQ(client.detail, 0);
        }
        EXPECT_EQ(client.close(), -1);
        EXPECT_EQ(client.open(), -1);
        EXPECT_EQ(client.error, RC_SIMULATOR_GONE);

        machine.revive();
        client.prepare();
        ASSERT_GT(client.open(), 0);
        EXPECT_EQ(client.ask({.command = 152}).command, 152);
        EXPECT_EQ(client.close(), 0);
    }
    Machine other({.node = 1}); // can be opened because nothing of the first node is open any more
    EXPECT_EQ(state_of(other.handle()), RC_OK);
}

TEST(RemoteSession, EndsWhenAnotherCallFindsTheSimulatorGone)
{
    {
        MortalMachine machine;
        Client client, other;
        ASSERT_GT(client.open(), 0);
        ASSERT_GT(other.open(), 0);
        machine.open();
        machine.kill();
        machine.revive();
        EXPECT_EQ(state_of(machine.open()), RC_OK); // connects the node anew

        EXPECT_EQ(client.ask({.command = 152}).command, 0);
        EXPECT_EQ(client.error, RC_SIMULATOR_GONE);
        client.prepare();
        ASSERT_GT(client.open(), 0);
        EXPECT_EQ(client.ask({.command = 152}).command, 152);
        EXPECT_EQ(other.close(), -1);
        EXPECT_EQ(other.error, RC_SIMULATOR_GONE);
    }
    Machine other({.node = 1});
    EXPECT_EQ(state_of(other.handle()), RC_OK);
}

TEST(RemoteSession, KeepsTheMemoryWhileACallRuns)
{
    MortalMachine machine;
    const auto set_busy = [&](u32 busy) { // while the kernel writes positions, readers wait
        for (u32 byte = 0; byte < 32; ++byte) machine.controller.set<u8>(148, byte, busy);
    };
    set_busy(1);
    machine.controller.set<i32>(39, 0, 1234, 3);
    Client client;
    ASSERT_GT(client.open(), 0);
    i16 result = 77;
    u16 handle;
    machine.at_next_sleep([&] {
        machine.kill();
        machine.revive();
        result = cnc_allclibhndl2(0, &handle);
        set_busy(0);
    });
    client.ask({.command = 38, .a1 = 22, .a2 = 0xFFFF});
    EXPECT_EQ(client.error, RC_SIMULATOR_GONE) << "the positions may be those of its successor";
    EXPECT_EQ(result, RC_BUSY);
    EXPECT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

TEST(RemoteSession, SurvivesAnAbortedCall)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.at_next_sleep([] { platform::raise(platform::CALL_ABORTED); });
    EXPECT_EQ(client.ask({.command = 288}).command, 0);
    EXPECT_EQ(client.error, RC_SYSTEM);
    EXPECT_EQ(client.ask({.command = 288}).result, RC_OK);
    EXPECT_EQ(client.close(), 0);
}

// A client that vanishes in the middle keeps nobody waiting.
TEST(RemoteSession, ClosesWithoutKeepingOthersFromTheLibrary)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    HandleRecord& record = static_cast<EthWorkArea*>(client.area())->session.record;
    machine.controller.on(0x2010, [](KernelQueueEntry& entry) {
        entry.stream_state = 1;
        return std::nullopt;
    });
    ASSERT_EQ(stream_session_start(record, {.command = 0x2010}), RC_OK);
    machine.controller.hangs = true;
    bool waited = false;
    machine.at_next_sleep([&] {
        std::thread([&] {
            const LibraryLock nobody_waits_with_it;
            waited = true;
        }).join();
    });
    EXPECT_EQ(client.close(), 0);
    EXPECT_TRUE(waited);
}
