#include <gtest/gtest.h>

#include <algorithm>
#include <span>
#include <thread>

#include <kalep/kalep.h>

#include "core/link/queue_marks.h"
#include "core/link/queues.h"
#include "core/link/sessions.h"
#include "support/channels.h"
#include "support/mortal_machine.h"
#include "support/system.h"

using namespace kalep;
using test::Machine;
using test::MortalMachine;

namespace
{

// Requests of a session that the controller never ends by itself.
constexpr u16 STREAM = 0x2010;
const Question THE_STREAM{.command = STREAM};

void open_stream(Machine& machine, HandleRecord& record, const Question& stream = THE_STREAM)
{
    machine.controller.on(stream.command, [](KernelQueueEntry& entry) {
        entry.stream_state = 1;
        return std::nullopt;
    });
    ASSERT_EQ(stream_session_start(record, stream), RC_OK);
}

i16 state_of(u16 handle)
{
    u16 path, paths;
    return cnc_getpath(handle, &path, &paths);
}

} // namespace

TEST(Handles, AreTheLowestFreePlaceAndBelongToTheirThread)
{
    Machine machine;
    u16 first, second, again;
    ASSERT_EQ(cnc_allclibhndl(&first), RC_OK);
    ASSERT_EQ(cnc_allclibhndl2(0, &second), RC_OK);
    EXPECT_EQ(first, 1);
    EXPECT_EQ(second, 2);

    for (u16 wrong : {0, 3, 1025, 65535}) EXPECT_EQ(state_of(wrong), RC_BAD_HANDLE) << wrong;
    std::thread([&] {
        EXPECT_EQ(state_of(first), RC_BAD_HANDLE);
        EXPECT_EQ(cnc_freelibhndl(first), RC_BAD_HANDLE);
    }).join();

    EXPECT_EQ(cnc_freelibhndl(first), RC_OK);
    EXPECT_EQ(state_of(first), RC_BAD_HANDLE);
    EXPECT_EQ(cnc_freelibhndl(first), RC_BAD_HANDLE);
    ASSERT_EQ(cnc_allclibhndl2(0, &again), RC_OK);
    EXPECT_EQ(again, first);
    EXPECT_EQ(cnc_freelibhndl(again), RC_OK);
    EXPECT_EQ(cnc_freelibhndl(second), RC_OK);
}

TEST(Handles, AreRefusedWithoutTouchingTheVariable)
{
    u16 handle = 77;
    EXPECT_EQ(cnc_allclibhndl2(0, &handle), RC_NO_SHARED_MEMORY);
    for (i32 node : {-1, 128, 65536}) EXPECT_EQ(cnc_allclibhndl2(node, &handle), RC_NO_SHARED_MEMORY) << node;
    {
        Machine machine;
        machine.controller.remove_table(79); // the connect cannot do without it
        EXPECT_EQ(cnc_allclibhndl2(0, &handle), RC_UNKNOWN);
    }
    {
        Machine machine;
        machine.open();
        EXPECT_EQ(cnc_allclibhndl2(1, &handle), RC_SIMULATOR_GONE); // one simulator a process
        EXPECT_EQ(cnc_allclibhndl2(0, nullptr), RC_DATA);
    }
    EXPECT_EQ(handle, 77);
}

TEST(Handles, OpenANodeByItsFixedAreaNamesToo)
{
    for (u16 node : {0, 1, 9, 127}) {
        Machine machine({.node = node, .area_list = false});
        EXPECT_EQ(state_of(machine.handle()), RC_OK) << node;
    }
}

TEST(Handles, StartWithDefaultsWhateverTheirPlaceHeld)
{
    Machine machine;
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    u32 value = 5;
    EXPECT_EQ(cnc_setlibopt(handle, LIBOPT_REQUEST_TIMEOUT, &value, 4), RC_OK);
    EXPECT_EQ(cnc_setmactype(handle, 3), RC_OK);
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);

    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    u32 size = 4;
    u16 type, path, paths;
    EXPECT_EQ(cnc_getlibopt(handle, 53, &value, &size), RC_OK);
    EXPECT_EQ(cnc_getmactype(handle, &type), RC_OK);
    EXPECT_EQ(cnc_getpath(handle, &path, &paths), RC_OK);
    EXPECT_EQ(value, 0u);
    EXPECT_EQ(type, 0);
    EXPECT_EQ(path, 1);
    EXPECT_EQ(paths, 2);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

// ---- Beside other programs ---------------------------------------------------------------------------

constexpr u16 ENDLESS = 0x1010; // a stream on a queue that the connect needs

const test::Part streamer("stream", [](const std::string&) {
    u16 handle;
    if (cnc_allclibhndl2(0, &handle) != RC_OK) return 1;
    if (stream_session_start(*get_handle_record(handle), {.command = ENDLESS}) != RC_OK) return 2;
    for (;;) std::this_thread::sleep_for(std::chrono::seconds(1));
    return 0;
});

TEST(Handles, AreRefusedWithinSecondsWhileAnotherProgramIsInTheWay)
{
    Machine machine;
    bool streams = false;
    machine.controller.on(ENDLESS, [&](KernelQueueEntry& entry) {
        entry.stream_state = 1;
        streams = true;
        return std::nullopt;
    });
    u16 handle;
    {
        test::Child program(test::own_program(), {"stream", ""});
        ASSERT_TRUE(test::comes_true([&] {
            machine.controller.serve();
            return streams;
        }));
        EXPECT_EQ(cnc_allclibhndl2(0, &handle), RC_BUSY);
    }
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK) << "what a killed program leaves is ended";
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

// ---- A simulator that ends ---------------------------------------------------------------------------

TEST(LostSimulator, IsToldByEveryHandleUntilItIsFreed)
{
    MortalMachine machine;
    const u16 handles[] = {machine.open(), machine.open(), machine.open()};
    machine.kill();
    for (u16 handle : handles) EXPECT_EQ(state_of(handle), RC_SIMULATOR_GONE);
    u16 refused;
    EXPECT_EQ(cnc_allclibhndl2(0, &refused), RC_SIMULATOR_GONE);

    machine.revive();
    const u16 fresh = machine.open();
    EXPECT_EQ(state_of(fresh), RC_OK);
    for (u16 handle : handles) EXPECT_EQ(state_of(handle), RC_SIMULATOR_GONE);
}

TEST(LostSimulator, EndsACallThatWaitsForIt)
{
    MortalMachine machine;
    const u16 caller = machine.open(), other = machine.open();
    machine.controller.answer(0x104C, {.silent = true});
    machine.at_next_sleep([&] { machine.kill(); });
    const u32 before = platform::ticks();
    EXPECT_EQ(cnc_start(caller), RC_SIMULATOR_GONE);
    EXPECT_LT(platform::ticks() - before, 1100u);
    EXPECT_EQ(state_of(other), RC_SIMULATOR_GONE);

    machine.revive();
    machine.controller.answer(0x104C, {});
    EXPECT_EQ(cnc_start(machine.open()), RC_OK);
}

// They notice it within a moment, which is long on a busy machine.
TEST(LostSimulator, IsReplacedOnceAllCallsHaveNoticedItsEnd)
{
    MortalMachine machine;
    const u16 caller = machine.open();
    machine.controller.answer(0x104C, {.silent = true});
    std::thread other;
    machine.at_next_sleep([&] {
        machine.kill();
        machine.revive();
        other = std::thread([] {
            u16 handle;
            ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
            EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
    });
    EXPECT_EQ(cnc_start(caller), RC_SIMULATOR_GONE);
    other.join();
}

// When many programs start at once, each turn takes long.
TEST(Handles, WaitForOthersAlsoOnABusyMachine)
{
    int turns = 0;
    const auto connect = [&](bool) -> i16 {
        if (++turns == 1) std::this_thread::sleep_for(std::chrono::milliseconds(3100));
        return turns < 10 ? RC_BUSY : RC_OK;
    };
    EXPECT_EQ(until_connected(connect), RC_OK);
}

// Streams are held by their threads, also when their simulator has ended: a thread gives them back when it
// calls again. Only those matter that are in the way of the connect.
TEST(LostSimulator, IsReplacedAlsoWhileItsStreamsAreHeld)
{
    constexpr u16 READ_BY_THE_CONNECT = 0x1010;
    MortalMachine machine;
    const struct {
        Question stream;
        bool own_thread;
    } cases[] = {{THE_STREAM, false},
                 {THE_STREAM, true},
                 {{READ_BY_THE_CONNECT}, false},
                 {{READ_BY_THE_CONNECT}, true}};
    for (const auto& [stream, own_thread] : cases) {
        const auto connect = [] {
            u16 handle;
            ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
            EXPECT_EQ(cnc_start(handle), RC_OK);
            EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
        };
        std::thread([&] {
            u16 streaming;
            ASSERT_EQ(cnc_allclibhndl2(0, &streaming), RC_OK);
            open_stream(machine, *get_handle_record(streaming), stream);
            machine.kill();
            machine.revive();
            std::thread other;
            own_thread ? connect() : void(other = std::thread(connect));
            if (other.joinable() && stream.command == STREAM) other.join();
            EXPECT_EQ(state_of(streaming), RC_SIMULATOR_GONE);
            if (other.joinable()) other.join();
            EXPECT_EQ(cnc_freelibhndl(streaming), RC_OK);
        }).join();
        EXPECT_EQ(test::taken_channels(), "") << stream.command;
    }
}

// ---- Handles that close ------------------------------------------------------------------------------

// It gives back what it holds as far as the controller listens, and nobody else waits for that.
TEST(Handles, CloseWithinSecondsWhenTheControllerHangs)
{
    Machine machine;
    const u16 other = machine.open();
    std::thread([&] {
        u16 handle;
        ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
        HandleRecord& record = *get_handle_record(handle);
        open_stream(machine, record);
        open_stream(machine, record, {.command = 0x3010});
        std::ranges::fill(record.transfer.holds, true);
        machine.controller.hangs = true;
        machine.at_next_sleep([] { std::thread([] { const LibraryLock nobody_waits_with_it; }).join(); });
        const u32 before = platform::ticks();
        EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
        EXPECT_LE(platform::ticks() - before, 2100u);
    }).join();
    EXPECT_EQ(state_of(other), RC_OK);
}

// Paths that nobody releases stand still.
TEST(Handles, ReleasePathsAlsoAfterAWriteThatHangs)
{
    Machine machine;
    machine.controller.set_parameters({{1, simulator::WORD, {}}});
    machine.controller.answer(0x2017, {.silent = true});
    machine.controller.answer(0x21AA, {});
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    get_handle_record(handle)->transfer.holds[1] = true;
    const AsyncParamRecord parameter{.number = 1, .type = PARAM_TYPE_WORD};
    EXPECT_EQ(cnc_start_async_wrparam(handle, &parameter), RC_OK);
    machine.posted();
    machine.expect(cnc_freelibhndl(handle), "2017(flags 20, type 6) 0 0 1 66303; 21AA(1, path 2)");
}

TEST(Handles, CancelNoJobThatAnotherProgramHasBegunWhenTheirsWasDone)
{
    Machine machine;
    machine.controller.answer(0x3078, {});
    machine.controller.answer(0x3087, {.silent = true});
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    EXPECT_EQ(cnc_saveprog_start(handle), RC_OK);
    KernelQueueEntry& entry = *queue_entry(*get_handle_record(handle), 0, 0, 3);
    machine.at_next_sleep([&] {
        machine.controller.serve();
        unmark_queue(0, 0, 3); // another program takes it
        entry.command = 0x3087;
        entry.request_toggle ^= 1;
    });
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    const u16 other = machine.open();
    EXPECT_TRUE(works_on_request(*queue_entry(*get_handle_record(other), 0, 0, 3)));
}

// It may do so at any moment.
TEST(Handles, LeaveAJobAloneThatBeginsWhileTheyLookAtTheirs)
{
    Machine machine;
    machine.controller.answer(0x3078, {});
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    KernelQueueEntry& entry = *queue_entry(record, 0, 0, 3);
    const auto map = platform::SharedMemory::open("ZavorKalepQueueHolders2");
    const std::span marks(reinterpret_cast<u32*>(map.data()), map.size() / sizeof(u32));
    u32 steps = 0; // with sanitizers they are many
    for (u32 moment = 1; moment <= steps + 1; moment += std::max(10u, steps / 40)) {
        ASSERT_EQ(cnc_saveprog_start(h), RC_OK);
        machine.controller.serve();
        leave_sessions(record);
        steps = 0;
        const auto take_over = [&] {
            if (++steps != moment) return;
            unmark_queue(0, 0, 3);
            entry.request_toggle ^= 1;
            mark_queue(0, 0, 3);
            std::ranges::replace(marks, platform::process_id(), 1u); // another program's
        };
        test::between_instructions(take_over, [&] { release_left_sessions(record); });
        ASSERT_EQ(entry.cancel, 0) << moment;
        ASSERT_EQ(queue_is_marked(0, 0, 3), steps >= moment) << moment;
        machine.controller.serve();
    }
}

// ---- The frame ---------------------------------------------------------------------------------------

TEST(Frame, ChecksTheCapabilityBeforeTheArguments)
{
    Machine machine;
    const u16 handle = machine.handle();
    EXPECT_EQ(cnc_rdmenuswitch(handle, nullptr), RC_DATA);
    machine.record().call.capability = 0;
    EXPECT_EQ(cnc_rdmenuswitch(handle, nullptr), RC_NO_OPTION);
    EXPECT_FALSE(machine.record().call.busy);
    EXPECT_EQ(cnc_sysinfo(handle, nullptr), RC_DATA); // needs no capability
}

TEST(Frame, SurvivesAnAbortedCall)
{
    Machine machine;
    const u16 handle = machine.handle(), other = machine.open();
    machine.controller.answer(0x104C, {.silent = true});
    machine.at_next_sleep([] { platform::raise(platform::CALL_ABORTED); });
    EXPECT_EQ(cnc_start(handle), RC_SYSTEM);
    EXPECT_FALSE(machine.record().call.busy);

    // Its channel is free again, for this handle and for others.
    EXPECT_EQ(state_of(other), RC_OK);
    machine.controller.answer(0x0057, {});
    EXPECT_EQ(cnc_reset(other), RC_OK);
    EXPECT_EQ(cnc_reset(handle), RC_OK);

    // And what it has set for a while is as before.
    machine.controller.set_parameters({{1, simulator::WORD, {}}});
    machine.controller.answer(0x2017, {.silent = true});
    machine.at_next_sleep([] { platform::raise(platform::CALL_ABORTED); });
    const ParamDataRecord parameter{.number = 1};
    EXPECT_EQ(cnc_wrparam3(handle, 6, 1, &parameter), RC_SYSTEM);
    EXPECT_EQ(machine.record().options[LIBOPT_PARAM_COMMON], 0);
}

// ---- Threads -----------------------------------------------------------------------------------------

TEST(Threads, ShareANode)
{
    Machine machine;
    machine.controller.answer(0x0056, simulator::answer_of<u32>({12, 3000}));
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            for (int round = 0; round < 20; ++round) {
                u16 handle;
                ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
                u32 values[2];
                EXPECT_EQ(cnc_rdtimer(handle, 0, values), RC_OK);
                EXPECT_EQ(values[1], 3000u);
                EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
            }
        });
    for (std::thread& thread : threads) thread.join();
}

TEST(Threads, LeaveNoHandleBehind)
{
    Machine machine;
    const u16 kept = machine.open();
    u16 left[3] = {};
    const auto allocate = [&] {
        for (u16& handle : left) ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    };
    const auto count_used = [&] {
        return std::ranges::count_if(left, [](u16 h) { return handle_table()[h - 1].call.in_use; });
    };
    std::thread(allocate).join();
    EXPECT_EQ(count_used(), 0);

    // The same while another thread holds the library lock: the next holder closes them.
    {
        std::thread thread;
        std::atomic<bool> allocated = false, may_end = false;
        thread = std::thread([&] {
            allocate();
            allocated = true;
            while (!may_end) std::this_thread::yield();
        });
        while (!allocated) std::this_thread::yield();
        LibraryLock lock;
        may_end = true;
        thread.join();
        EXPECT_EQ(count_used(), 3);
        for (const u16 handle : left) {
            handle_table()[handle - 1].call.owner_thread = platform::thread_id(); // numbers are given again
            EXPECT_EQ(get_handle_record(handle), nullptr);
        }
    }
    EXPECT_EQ(state_of(kept), RC_OK);
    EXPECT_EQ(count_used(), 0);
}
