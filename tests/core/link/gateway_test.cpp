#include "core/link/gateway.h"

#include <algorithm>
#include <numeric>
#include <thread>

#include "core/link/queue_marks.h"
#include "core/link/sessions.h"
#include "core/node_work_area.h"
#include "core/pmc/mailbox.h"
#include "support/channels.h"
#include "support/mortal_machine.h"
#include "support/part.h"
#include "support/system.h"

namespace kalep
{

namespace
{

using test::channel_name;
using test::Holder;
using test::Machine;
using test::taken_channels;

constexpr u16 READ = 0x1012;
constexpr u16 WRITE = 0x2345;

i16 send(HandleRecord& record, u16 command, i16 queue = 1)
{
    return ask(record, {.command = command, .queue = queue});
}

std::optional<simulator::Answer> accept_stream(KernelQueueEntry& entry)
{
    entry.stream_state = 1;
    return std::nullopt;
}

const KernelQueueEntry& last_posted(const Machine& machine)
{
    return machine.controller.posted.back().entry;
}

// ---- Requests ----------------------------------------------------------------------------------------

TEST(Gateway, ChoosesTheQueueOfARequest)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        u16 command;
        i16 queue;
        int lane;
    } cases[] = {{0x0012, 0, 0}, {0x1012, 1, 1}, {0x2345, 1, 2}, {0x3078, 4, 3},
                 {0x5000, 1, 4}, {0x3078, 3, 0}, {0x2345, 2, 0}};
    for (const auto& [command, queue, lane] : cases) {
        send(record, command, queue);
        const simulator::Posted& posted = machine.controller.posted.back();
        EXPECT_EQ(posted.lane, lane) << command;
        EXPECT_EQ(posted.kind, queue) << command;
    }
    EXPECT_EQ(send(record, READ, 5), RC_SYSTEM);
    EXPECT_EQ(send(record, READ, -1), RC_SYSTEM);
}

TEST(Gateway, MarksWritesAndActions)
{
    Machine machine;
    HandleRecord& record = machine.record();
    NodeConfig& config = record.node_work_area->config;
    const struct {
        u16 command;
        i32 option;
        u8 node;
        u8 flags;
    } cases[] = {
        {READ, 0, 0, 0},      {WRITE, 0, 0, 0x14}, {0x3078, 0, 0, 0x14}, {0x2021, 0, 0, 0x10},
        {0x2238, 0, 0, 0x10}, {WRITE, 1, 0, 0x14}, {WRITE, 0, 1, 0x14},  {WRITE, 1, 1, 0x04},
    };
    for (const auto& [command, option, node, flags] : cases) {
        record.options[LIBOPT_REQUEST_NOFLAG10] = option;
        config.class_flag_is_optional = node;
        send(record, command);
        EXPECT_EQ(last_posted(machine).flags, flags) << command << ' ' << option << ' ' << +node;
    }
}

TEST(Gateway, AsksSomeNodesForDataThatOthersAreTold)
{
    Machine machine;
    HandleRecord& record = machine.record();
    for (const bool remap : {false, true}) {
        record.node_work_area->config.request_remap = remap;
        const std::pair<u16, u16> cases[] = {{0x2003, 0x1136}, {0x2008, 0x10B6}, {0x2017, 0x1137},
                                             {0x208D, 0x10B7}, {0x2128, 0x113B}, {0x2144, 0x1138},
                                             {0x2145, 0x1139}, {0x2146, 0x113A}, {0x2004, 0x2004}};
        for (const auto& [command, becomes] : cases) {
            send(record, command);
            EXPECT_EQ(last_posted(machine).command, remap ? becomes : command);
            EXPECT_EQ(machine.controller.posted.back().kind, remap && becomes != command ? 0 : 1);
        }
    }
}

TEST(Gateway, SendsNoMoreThanAnEntryHolds)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(WRITE, {});
    const std::vector<u8> data(QUEUE_DATA_BYTES + 1);
    EXPECT_EQ(ask(record, {.command = WRITE, .data = std::span(data).first(QUEUE_DATA_BYTES)}), RC_OK);
    EXPECT_EQ(ask(record, {.command = WRITE, .data = std::span(data)}), RC_LENGTH);
    EXPECT_EQ(machine.controller.count(WRITE), 1);
}

// ---- Answers -----------------------------------------------------------------------------------------

TEST(Gateway, OnlyASuccessFillsTheAnswer)
{
    Machine machine;
    HandleRecord& record = machine.record();
    simulator::Answer answer = simulator::answer_of<u32>({1, 2});
    const auto values_for = [&](std::size_t room) {
        machine.controller.answer(READ, answer);
        std::vector<u32> values(room, 7);
        const Reply reply = ask(record, {.command = READ}, std::span(values));
        EXPECT_EQ(reply.length, 2);
        EXPECT_EQ(reply.detail, answer.detail);
        EXPECT_EQ(reply.third, answer.third);
        return values;
    };
    answer.detail = 5;
    answer.third = 6;
    EXPECT_EQ(values_for(3), (std::vector<u32>{1, 2, 0}));
    EXPECT_EQ(values_for(1), (std::vector<u32>{1}));
    answer.status = 9;
    EXPECT_EQ(values_for(2), (std::vector<u32>{7, 7}));
}

TEST(Gateway, AsksABusyControllerAgain)
{
    constexpr u16 FOR_A_MOMENT = 0x0013, FOR_GOOD = 0x0014;
    Machine machine;
    HandleRecord& record = machine.record();
    int asked = 0;
    machine.controller.on(FOR_A_MOMENT, [&](KernelQueueEntry&) {
        return ++asked % 10 ? simulator::refused(RC_BUSY) : simulator::Answer{};
    });
    machine.controller.answer(FOR_GOOD, simulator::refused(RC_BUSY));
    EXPECT_EQ(ask_patiently(record, {.command = FOR_A_MOMENT}), RC_OK);

    const auto time_to_refuse = [&] {
        const u32 before = platform::ticks();
        const Reply reply = ask_patiently(record, {.command = FOR_GOOD});
        EXPECT_EQ(reply, RC_BUSY);
        EXPECT_FALSE(reply.is_unanswered());
        return platform::ticks() - before;
    };
    EXPECT_NEAR(time_to_refuse(), BUSY_PATIENCE, 50);
    EXPECT_LE(machine.controller.count(FOR_GOOD), BUSY_PATIENCE) << "once a millisecond";
    EXPECT_LE(time_to_refuse(), 2u) << "one patience for all questions of a call";
}

// ---- Time-outs ---------------------------------------------------------------------------------------

TEST(Gateway, WaitsAsLongAsTheHandleWants)
{
    constexpr u16 PATIENT = 0x2094;
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        u16 command;
        i32 timing, seconds;
        i16 result;
        u32 after;
    } cases[] = {
        {READ, 0, 0, RC_OK, 60000},     {READ, 0, 2, RC_OK, 60000},    {READ, 1, 0, RC_BUSY, 10000},
        {READ, 1, 2, RC_TIMEOUT, 2000}, {PATIENT, 1, 2, RC_OK, 60000},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message()
                     << expected.command << ' ' << expected.timing << ' ' << expected.seconds);
        record.options[LIBOPT_REQUEST_TIMING] = expected.timing;
        record.options[LIBOPT_REQUEST_TIMEOUT] = expected.seconds;
        machine.controller.answer(expected.command, {.delay = 60000});
        const u32 before = platform::ticks();
        EXPECT_EQ(send(record, expected.command), expected.result);
        EXPECT_NEAR(platform::ticks() - before, expected.after, 10);

        machine.controller.answer(expected.command, {});
        EXPECT_EQ(send(record, expected.command), RC_OK) << "the queue is free again";
    }
}

TEST(Gateway, LooksAtOnceForAnAnswer)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(READ, {});
    const u32 before = platform::ticks();
    for (int i = 0; i < 5; ++i) EXPECT_EQ(send(record, READ), RC_OK);
    EXPECT_LE(platform::ticks() - before, 1u);
}

// A millisecond of sleep takes 16 on some systems.
TEST(Gateway, CountsTheTimeThatItsSleepsTake)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    machine.controller.answer(READ, {.delay = 60000});
    const std::function<void()> oversleep = [&] {
        platform::sleep(15);
        machine.at_next_sleep(oversleep);
    };
    machine.at_next_sleep(oversleep);
    const u32 before = platform::ticks();
    EXPECT_EQ(send(record, READ), RC_BUSY);
    EXPECT_NEAR(platform::ticks() - before, 10000, 50);
    machine.at_next_sleep({});
}

TEST(Gateway, WaitsTwoSecondsForACancelledRequest)
{
    Machine machine;
    test::Child simulator(test::own_program(), {"idle", ""});
    machine.controller.set_process(simulator.id());
    HandleRecord& record = machine.record();
    KernelQueueEntry entry{.request_toggle = 1}; // that no kernel looks at
    const auto time_to_free = [&](Drain drain) {
        const u32 before = platform::ticks();
        entry.cancel = 0;
        free_entry(record, entry, drain);
        return platform::ticks() - before;
    };
    for (const i32 seconds : {0, 5}) {
        record.options[LIBOPT_REQUEST_TIMEOUT] = seconds;
        EXPECT_EQ(time_to_free(Drain::yes), 2000u);
        EXPECT_EQ(time_to_free(Drain::no), 0u);
        EXPECT_EQ(entry.cancel, 1);
    }
    simulator.kill();
    EXPECT_EQ(time_to_free(Drain::yes), 0u);
    EXPECT_EQ(entry.cancel, 0) << "a successor may work on another request there";
}

// ---- Channels ----------------------------------------------------------------------------------------

TEST(Channels, AreWaitedForUnlessTheHandleOnlyTries)
{
    constexpr u16 ALWAYS_WAITS = 0x2021;
    Machine machine;
    HandleRecord& record = machine.record();
    for (const u16 command : {WRITE, ALWAYS_WAITS}) machine.controller.answer(command, {});

    const struct {
        u16 command;
        bool lock_wait;
        bool waits;
    } cases[] = {{WRITE, false, false}, {WRITE, true, true}, {ALWAYS_WAITS, false, true}};
    for (const auto& [command, lock_wait, waits] : cases) {
        Holder holder;
        record.lock_wait = lock_wait;
        record.lane_busy_state = SESSION_SHARED;
        std::thread later;
        if (waits)
            later = std::thread([&] {
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
                EXPECT_EQ(machine.controller.count(command), 0);
                holder.release();
            });
        EXPECT_EQ(send(record, command), waits ? RC_OK : RC_BUSY) << command << lock_wait;
        EXPECT_EQ(record.lane_busy_state, 0);
        if (waits) later.join();
        machine.controller.posted.clear();
    }
}

TEST(Channels, AreWaitedForWithinTheTimeout)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    const Holder holder;
    EXPECT_EQ(send(record, WRITE), RC_BUSY) << "nothing was sent";
    EXPECT_EQ(machine.controller.count(WRITE), 0);
}

TEST(Channels, AreNotWaitedForWhenTheSimulatorHasEnded)
{
    Machine machine;
    test::Child simulator(test::own_program(), {"idle", ""});
    machine.controller.set_process(simulator.id());
    HandleRecord& record = machine.record();
    const Holder holder;
    simulator.kill();
    EXPECT_EQ(send(record, WRITE), RC_SIMULATOR_GONE);
}

TEST(Channels, BelongToTheFirstHandleUntilTheLastUnlock)
{
    Machine machine;
    HandleRecord& first = machine.record();
    HandleRecord& second = *get_handle_record(machine.open());
    ASSERT_EQ(lock_channel(first, 7, 4, false), RC_OK);
    ASSERT_EQ(lock_channel(second, 7, 4, false), RC_OK);
    std::thread([&] { unlock_channel(second, 7, 4); }).join(); // not its thread
    unlock_channel(second, 7, 4);
    EXPECT_EQ(taken_channels(), "7/4 ");
    unlock_channel(first, 7, 4);
    EXPECT_EQ(taken_channels(), "");
    unlock_channel(first, 7, 4); // nobody holds it

    ASSERT_EQ(lock_channel(second, 7, 4, false), RC_OK);
    release_channels(first, Drain::yes);
    EXPECT_EQ(taken_channels(), "7/4 ") << "it belongs to the second now";
    release_channels(second, Drain::yes);
    EXPECT_EQ(taken_channels(), "");
}

// As threads do that have streams open, and ask for more.
TEST(Channels, AreNotWaitedForByTwoThreadsThatHoldThem)
{
    Machine machine;
    HandleRecord& record = machine.record();
    HandleRecord& other = *get_handle_record(machine.open());
    ASSERT_EQ(lock_channel(record, 0, 0, true), RC_OK);
    std::atomic<bool> holds = false;
    const auto ask_for_more = [](HandleRecord& asking, int lane) {
        const i16 result = lock_channel(asking, lane, 0, true);
        if (result == RC_OK) unlock_channel(asking, lane, 0);
        return result;
    };
    i16 first, second;
    std::thread thread([&] {
        EXPECT_EQ(lock_channel(other, 2, 0, true), RC_OK);
        holds = true;
        second = ask_for_more(other, 0);
        unlock_channel(other, 2, 0);
    });
    while (!holds) std::this_thread::yield();
    first = ask_for_more(record, 2);
    unlock_channel(record, 0, 0);
    thread.join();
    EXPECT_EQ(std::min(first, second), RC_BUSY);
    EXPECT_EQ(std::max(first, second), RC_OK); // once the other one has given up
}

// Two programs that have streams open, and ask for the queue of the other's.
TEST(Channels, AreNotWaitedForWithoutEndByWhoHasAStreamOpen)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.on(READ, [](KernelQueueEntry& entry) {
        entry.stream_state = 1;
        return std::nullopt;
    });
    ASSERT_EQ(stream_session_start(record, {.command = READ}), RC_OK);
    const Holder other_program;
    EXPECT_EQ(send(record, WRITE), RC_BUSY);
}

TEST(Channels, HaveLockCodes)
{
    const std::pair<u32, int> cases[] = {{0x0007, 5}, {0x8000, 5}, {0x0106, 6}, {0x8001, 6},
                                         {0x8003, 4}, {0x8002, 7}, {0, 7}};
    for (const auto& [code, lane] : cases) EXPECT_EQ(lane_of_code(code), lane) << code;

    Machine machine;
    HandleRecord& record = machine.record();
    HandleRecord& other = *get_handle_record(machine.open());
    const Channel channel(record, 0x8002, false);
    EXPECT_EQ(channel.result(), RC_OK);
    EXPECT_EQ(lock_channel(other, 0x8002, true), RC_BUSY) << "its own thread has it: it would wait for ever";
    unlock_channel(other, 0x8002);
    std::thread([&] {
        EXPECT_EQ(lock_channel(record, 0x8002, false), RC_OK) << "its handle has it in all threads";
        EXPECT_EQ(platform::NamedMutex::create(channel_name(7, 1)).lock(0), platform::Lock::timed_out);
        unlock_channel(record, 0x8002);
    }).join();
    give_back_left_channels(); // which that thread could not release
    EXPECT_EQ(taken_channels(), "");
}

// ---- Holders that died -------------------------------------------------------------------------------

TEST(Channels, AreTakenOverFromAThreadThatEnded)
{
    Machine machine;
    HandleRecord& dead = machine.record();
    HandleRecord& heir = *get_handle_record(machine.open());
    std::thread([&] {
        for (int times = 0; times < 2; ++times) ASSERT_EQ(lock_channel(dead, 2, 1, false), RC_OK);
    }).join();
    ASSERT_EQ(lock_channel(heir, 2, 1, false), RC_OK);
    release_channels(dead, Drain::no); // has none any more
    EXPECT_EQ(taken_channels(), "2/1 ");
    unlock_channel(heir, 2, 1);
    EXPECT_EQ(taken_channels(), "");
}

// What is posted there by now belongs to somebody else.
TEST(Channels, OfAnEndedThreadAreLeftToWhoeverTakesThemNext)
{
    Machine machine;
    HandleRecord& dead = machine.record();
    HandleRecord& heir = *get_handle_record(machine.open());
    machine.controller.on(WRITE, accept_stream);
    const Question stream{.command = WRITE};
    std::thread([&] { ASSERT_EQ(stream_session_start(dead, stream), RC_OK); }).join();
    // Another program's, which takes the channel by its name alone.
    std::atomic<bool> holds = false, may_end = false;
    std::thread program([&] {
        const auto mutex = platform::NamedMutex::create(channel_name(2, 1));
        EXPECT_EQ(mutex.lock(0), platform::Lock::abandoned);
        holds = true;
        while (!may_end) std::this_thread::yield();
        mutex.release();
    });
    while (!holds) std::this_thread::yield();
    release_channels(dead, Drain::no);
    EXPECT_EQ(queue_entry(heir, 0, 2, 1)->cancel, 0);
    EXPECT_FALSE(stream_session_owned(dead, stream));
    may_end = true;
    program.join();
}

// As a server with a pool of threads does it.
TEST(Channels, OfAStreamThatAnotherThreadEndsAreReleasedByTheirOwnThread)
{
    Machine machine;
    HandleRecord& session = machine.record();
    machine.controller.on(WRITE, accept_stream);
    const Question stream{.command = WRITE};
    ASSERT_EQ(stream_session_start(session, stream), RC_OK);
    std::thread([&] {
        EXPECT_EQ(ask(session, {.command = WRITE}), RC_BUSY) << "it would wait for itself";
        EXPECT_EQ(stream_session_end(session, stream, Ending::cancel), RC_OK);
    }).join();
    EXPECT_EQ(taken_channels(), "2/1 ");
    std::thread([&] {
        EXPECT_EQ(ask(session, {.command = WRITE}), RC_BUSY) << "that thread may never call again";
    }).join();
    u16 path, paths;
    EXPECT_EQ(cnc_getpath(machine.handle(), &path, &paths), RC_OK);
    EXPECT_EQ(taken_channels(), "");
}

// The thread is in a call meanwhile, which then opens a stream of its own on the same queue.
TEST(Channels, ThatWereLeftAreReleasedWithTheNextStream)
{
    Machine machine;
    HandleRecord& session = machine.record();
    HandleRecord& next = *get_handle_record(machine.open());
    machine.controller.on(WRITE, accept_stream);
    const Question stream{.command = WRITE};
    ASSERT_EQ(stream_session_start(session, stream), RC_OK);
    std::thread([&] { EXPECT_EQ(stream_session_end(session, stream, Ending::cancel), RC_OK); }).join();
    ASSERT_EQ(stream_session_start(next, stream), RC_OK);
    give_back_left_channels();
    EXPECT_EQ(taken_channels(), "2/1 ");
    EXPECT_EQ(stream_session_end(next, stream, Ending::cancel), RC_OK);
    EXPECT_EQ(taken_channels(), "");
}

// Programs that are killed while they wait for an answer, and before they collect one.
const test::Part waiter("ask and wait", [](const std::string& collects) {
    u16 handle;
    if (cnc_allclibhndl2(0, &handle) != RC_OK) return 1;
    HandleRecord& record = *get_handle_record(handle);
    if (collects.empty()) send(record, WRITE);
    kernel_request_async_start(record, {.command = WRITE});
    for (;;) std::this_thread::sleep_for(std::chrono::seconds(1));
    return 2;
});

TEST(Channels, AreTakenOverFromAKilledProgram)
{
    for (const char* collects : {"", "later"}) {
        Machine machine;
        HandleRecord& record = machine.record();
        machine.controller.answer(WRITE, {.silent = true});
        {
            test::Child program(test::own_program(), {"ask and wait", collects});
            ASSERT_TRUE(test::comes_true([&] {
                machine.controller.serve();
                const bool marked = queue_is_marked(0, request_lane(record, {.command = WRITE}), 1);
                return machine.controller.count(WRITE) > 0 && (marked || !*collects);
            }));
            if (*collects) {
                EXPECT_EQ(send(record, WRITE), RC_BUSY);
            }
            program.kill();
        }
        ASSERT_EQ(machine.controller.count(WRITE), 1);
        machine.controller.answer(WRITE, {});
        EXPECT_EQ(send(record, WRITE), RC_OK) << collects;
    }
}

// The system gives the numbers of ended processes to others: here the mark is made older than this program.
TEST(Channels, AreNotHeldByALaterProcessOfTheSameNumber)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(WRITE, {.silent = true});
    ASSERT_EQ(kernel_request_async_start(record, {.command = WRITE}), RC_OK);
    machine.controller.answer(WRITE, {});
    EXPECT_EQ(send(record, WRITE), RC_BUSY);

    const auto marks = platform::SharedMemory::open("ZavorKalepQueueHolders2");
    const auto words = reinterpret_cast<u64*>(marks.data());
    const u64 start = platform::process_start();
    std::replace(words, words + marks.size() / sizeof start, start, start - 1);
    EXPECT_EQ(send(record, WRITE), RC_OK);
}

// The mutex of a channel is gone with the last program that had it open, but not what that has posted.
TEST(Channels, AreFreedOfWhatTheLastProgramLeft)
{
    static u16 unused_node = 20; // its mutexes are new
    Machine machine({.node = unused_node++});
    HandleRecord& record = machine.record();
    constexpr u16 TRANSFER = 0x3004, LEFT = 0x3002; // the connect has none of this kind
    KernelQueueEntry& entry = *queue_entry(record, 0, 0, 3);
    const auto leave_request = [&] {
        entry.command = LEFT;
        entry.request_toggle = entry.answer_toggle == 0;
    };
    machine.controller.answer(LEFT, {.silent = true});
    machine.controller.answer(TRANSFER, {});
    leave_request();
    EXPECT_EQ(send(record, TRANSFER, 3), RC_OK);
    leave_request();
    EXPECT_EQ(send(record, TRANSFER, 3), RC_BUSY) << "now somebody may wait for it";
}

// ---- A simulator that ends and starts again ----------------------------------------------------------

// Its successor clears the queues: what was on its way looks answered then.
TEST(Gateway, TakesNoAnswerFromTheSimulatorsSuccessor)
{
    const std::pair<const char*, i16 (*)(HandleRecord&, u32&)> cases[] = {
        {"request",
         [](HandleRecord& record, u32& value) -> i16 { return ask(record, {.command = READ}, value); }},
        {"stream",
         [](HandleRecord& record, u32&) { return stream_session_start(record, {.command = READ}); }},
        {"job",
         [](HandleRecord& record, u32& value) {
             if (i16 failed = kernel_request_async_start(record, {.command = READ})) return failed;
             platform::sleep(1);
             Reply reply{};
             return kernel_request_async_end(record, {.command = READ}, value, reply);
         }},
        {"command",
         [](HandleRecord& record, u32& value) -> i16 { return pmc_ask(record, {.code = 0xA5}, value); }},
    };
    for (const auto& [name, call] : cases) {
        test::MortalMachine machine;
        HandleRecord& record = machine.record();
        machine.at_next_sleep([&] {
            machine.kill();
            machine.controller.clear_queues();
        });
        u32 value = 7;
        EXPECT_EQ(call(record, value), RC_SIMULATOR_GONE) << name;

        const std::size_t posted = machine.controller.posted.size();
        machine.controller.set_process(platform::process_id());
        EXPECT_EQ(call(record, value), RC_SIMULATOR_GONE) << name;
        EXPECT_EQ(machine.controller.posted.size(), posted) << "the successor is not asked";
    }
}

TEST(Gateway, TakesAnswersThatAreLongerThanARequest)
{
    Machine machine;
    HandleRecord& record = machine.record();
    std::vector<u32> sent(648), values(sent.size() + 1, 7);
    std::iota(sent.begin(), sent.end(), 1);
    machine.controller.answer(READ, simulator::answer_of(sent));
    EXPECT_EQ(ask(record, {.command = READ}, std::span(values)).bytes, 2592u);
    sent.push_back(0);
    EXPECT_EQ(values, sent);
}

} // namespace

} // namespace kalep
