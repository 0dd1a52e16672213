#include "core/link/sessions.h"

#include <string>
#include <string_view>
#include <thread>

#include "core/link/gateway.h"
#include "core/link/queue_marks.h"
#include "core/link/stream.h"
#include "core/node_work_area.h"
#include "support/channels.h"
#include "support/machine.h"
#include "support/part.h"
#include "support/service.h"
#include "support/system.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u16 JOB = 0x2345; // lane 2
constexpr u16 OTHER_JOB = 0x2346;

Question question(u16 command, i16 queue = 1)
{
    return {.command = command, .queue = queue};
}

KernelQueueEntry& entry_of(HandleRecord& record, int lane = 2, int kind = 1)
{
    return *queue_entry(record, record.path_index, lane, kind);
}

i16 send(HandleRecord& record, u16 command, i16 queue = 1)
{
    return ask(record, {.command = command, .queue = queue});
}

HandleRecord& open(Machine& machine)
{
    return *get_handle_record(machine.open());
}

// ---- Asynchronous requests ---------------------------------------------------------------------------

i16 start_job(HandleRecord& record, u16 command = JOB)
{
    return kernel_request_async_start(record, question(command));
}

i16 end_job(HandleRecord& record, i16& result, u16 command = JOB)
{
    Reply reply{result};
    const i16 ended = kernel_request_async_end(record, question(command), {}, reply);
    result = reply;
    return ended;
}

TEST(AsyncRequests, AreCollectedByAnyHandle)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(OTHER_JOB, {});
    simulator::Answer answer = simulator::answer_of<u32>({42});
    answer.status = 11;
    machine.controller.answer(JOB, answer);
    i16 result = 77;
    EXPECT_EQ(end_job(record, result), RC_NOT_AVAILABLE);

    u16 starter;
    ASSERT_EQ(cnc_allclibhndl2(0, &starter), RC_OK);
    ASSERT_EQ(start_job(*get_handle_record(starter)), RC_OK);
    EXPECT_EQ(cnc_freelibhndl(starter), RC_OK);

    EXPECT_EQ(start_job(record), RC_BUSY);
    EXPECT_EQ(send(record, OTHER_JOB), RC_BUSY);
    EXPECT_EQ(record.lane_busy_state, SESSION_SHARED);
    EXPECT_EQ(end_job(record, result, OTHER_JOB), RC_NOT_AVAILABLE);
    EXPECT_EQ(end_job(record, result), RC_BUSY);
    EXPECT_EQ(result, 77);

    machine.controller.serve();
    u32 value = 0;
    Reply reply{};
    EXPECT_EQ(kernel_request_async_end(record, question(JOB), value, reply), RC_OK);
    EXPECT_EQ(reply, RC_PROTECTED);
    EXPECT_EQ(value, 42u);
    EXPECT_EQ(end_job(record, result), RC_NOT_AVAILABLE);
    EXPECT_EQ(send(record, OTHER_JOB), RC_OK);
}

TEST(AsyncRequests, AreCollectedFromTheirPath)
{
    Machine machine;
    HandleRecord& first = machine.record();
    HandleRecord& second = open(machine);
    second.path_index = 1;
    auto& entries = first.node_work_area->queue_entries[1];
    entries[0][2] = entries[0][3]; // the simulator has the same queues for all paths
    machine.controller.answer(JOB, {});
    ASSERT_EQ(start_job(second), RC_OK);
    i16 result;
    EXPECT_EQ(end_job(first, result), RC_BUSY);
    machine.controller.serve();
    EXPECT_EQ(end_job(first, result), RC_OK);
}

// What an answer means may depend on the request's arguments, which only the start knows.
TEST(AsyncRequests, AreJudgedByWhatWasAsked)
{
    const struct {
        u16 command;
        u32 asked;
        u16 status;
        i16 result;
        u16 detail;
    } cases[] = {{0x307C, 3, 48, RC_DATA, 4}, {0x307C, 5, 48, RC_OK, 77}, {0x2113, 1, 5, RC_DATA, 3}};
    Machine machine;
    HandleRecord& record = machine.record();
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        machine.controller.answer(expected.command, {.status = expected.status});
        ASSERT_EQ(kernel_request_async_start(record, {.command = expected.command, .arg3 = expected.asked}),
                  RC_OK);
        machine.controller.serve();
        record.detail_error = 77;
        Reply reply{};
        EXPECT_EQ(kernel_request_async_end(record, {.command = expected.command, .arg3 = 7}, {}, reply),
                  RC_OK);
        EXPECT_EQ(reply.result, expected.result);
        EXPECT_EQ(record.detail_error, expected.detail);
    }
}

TEST(AsyncRequests, SomeAreMostlyAnsweredAtOnce)
{
    Machine machine;
    HandleRecord& record = machine.record();
    i16 result;
    for (const u16 command : {0x20AE, 0x223A}) {
        machine.controller.answer(command, {});
        const u32 before = platform::ticks();
        EXPECT_EQ(start_job(record, command), RC_OK);
        EXPECT_LE(platform::ticks() - before, 1u);
        EXPECT_EQ(end_job(record, result, command), RC_NOT_AVAILABLE);

        machine.controller.answer(command, {.delay = 900, .result = RC_PROTECTED});
        EXPECT_EQ(start_job(record, command), RC_PROTECTED);
        EXPECT_EQ(end_job(record, result, command), RC_NOT_AVAILABLE);
        EXPECT_EQ(machine.controller.posted.back().entry.flags, 0x14);

        machine.controller.answer(command, {.delay = 1100, .result = RC_PROTECTED});
        EXPECT_EQ(start_job(record, command), RC_OK);
        platform::sleep(200);
        EXPECT_EQ(end_job(record, result, command), RC_OK);
        EXPECT_EQ(result, RC_PROTECTED);
    }
}

// ---- Busy marks --------------------------------------------------------------------------------------

// All of its page: the system maps more than the 161 bytes that belong to the map.
std::string busy_map()
{
    const auto map = platform::SharedMemory::open("ZavorKalep1ProcCommonVarMap");
    return {reinterpret_cast<const char*>(map.data()), 4096};
}

constexpr int MARK_OF_JOB = 1 + (0 * 5 + 2) * 4 + 1; // node 0, lane 2, kind 1

TEST(BusyMarks, AreSharedWithOtherPrograms)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(JOB, {});
    ASSERT_EQ(start_job(record), RC_OK);
    std::string expected(4096, '\0');
    expected[MARK_OF_JOB] = 1;
    EXPECT_EQ(busy_map(), expected);
    machine.controller.serve();
    i16 result;
    EXPECT_EQ(end_job(record, result), RC_OK);
    EXPECT_EQ(busy_map(), std::string(4096, '\0'));

    const auto map = platform::SharedMemory::open("ZavorKalep1ProcCommonVarMap");
    map.data()[MARK_OF_JOB] = std::byte{1};
    EXPECT_EQ(send(record, JOB), RC_BUSY);
    EXPECT_EQ(record.lane_busy_state, SESSION_SHARED);
    EXPECT_EQ(end_job(record, result), RC_NOT_AVAILABLE) << "it belongs to another program";
    map.data()[MARK_OF_JOB] = std::byte{};
    EXPECT_EQ(send(record, JOB), RC_OK);
}

TEST(BusyMarks, OfTheLastNodesStayInTheProcess)
{
    Machine machine({.node = 127});
    HandleRecord& record = machine.record();
    machine.controller.answer(JOB, {});
    ASSERT_EQ(start_job(record), RC_OK);
    EXPECT_EQ(busy_map(), std::string(4096, '\0'));
    HandleRecord& other = open(machine);
    EXPECT_EQ(send(other, OTHER_JOB), RC_BUSY);
    EXPECT_EQ(other.lane_busy_state, SESSION_SHARED);
}

TEST(BusyMarks, GoWithTheLastHandle)
{
    Machine machine;
    u16 handles[2];
    for (u16& handle : handles) ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    machine.controller.answer(JOB, {.silent = true});
    ASSERT_EQ(start_job(*get_handle_record(handles[0])), RC_OK);
    machine.controller.serve();
    EXPECT_EQ(cnc_freelibhndl(handles[0]), RC_OK);
    EXPECT_EQ(busy_map()[MARK_OF_JOB], 1);
    EXPECT_EQ(cnc_freelibhndl(handles[1]), RC_OK);
    EXPECT_EQ(busy_map()[MARK_OF_JOB], 0);

    machine.controller.answer(JOB, {});
    EXPECT_EQ(send(machine.record(), JOB), RC_OK) << "the request was cancelled";
}

TEST(BusyMarks, GoWithTheSimulator)
{
    Machine machine;
    test::Child simulator(test::own_program(), {"idle", ""});
    machine.controller.set_process(simulator.id());
    const u16 handle = machine.open();
    ASSERT_EQ(start_job(*get_handle_record(handle)), RC_OK);
    simulator.kill();
    EXPECT_EQ(cnc_setpath(handle, 1), RC_SIMULATOR_GONE);
    EXPECT_EQ(busy_map()[MARK_OF_JOB], 0);
}

// A program may die while it only looks whether a request has been answered.
TEST(BusyMarks, ProtectTheirRequestWhenAnotherHolderOfTheChannelDies)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(JOB, {.silent = true});
    ASSERT_EQ(start_job(record), RC_OK);
    std::thread([] { platform::NamedMutex::create("ZavorKRAXLibMutex_0_2_1").lock(0); }).join();
    i16 result;
    EXPECT_EQ(end_job(record, result), RC_BUSY);
    EXPECT_EQ(entry_of(record).cancel, 0);
}

// ---- Streams -----------------------------------------------------------------------------------------

constexpr u16 STREAM = 0x2010;
constexpr u16 SAMPLING = 0x005C;

// A kernel that accepts the stream and waits.
i16 open_stream(Machine& machine, HandleRecord& record, u16 command = STREAM, i16 queue = 1)
{
    machine.controller.on(command, [](KernelQueueEntry& entry) {
        entry.ring_read = entry.ring_write = 0;
        entry.stream_state = 1;
        return std::nullopt;
    });
    return stream_session_start(record, question(command, queue));
}

i16 end_stream(HandleRecord& record, u16 command = STREAM, i16 queue = 1, Ending ending = Ending::cancel)
{
    return stream_session_end(record, question(command, queue), ending);
}

i16 write(HandleRecord& record, std::string_view text, u32& size, u16 command = STREAM)
{
    return stream_write_segment(record, question(command), reinterpret_cast<const std::byte*>(text.data()),
                                size);
}

TEST(Streams, CarryDataToTheKernel)
{
    Machine machine;
    HandleRecord& record = machine.record();
    std::string program, received;
    for (int i = 0; i < 3000; ++i) program += static_cast<char>('A' + i % 23);
    machine.controller.on(STREAM, [&](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        std::byte bytes[100];
        received.append(reinterpret_cast<char*>(bytes), stream_ring_read(entry, bytes));
        if (entry.stream_state == 0) {
            entry.ring_read = entry.ring_write = 0;
            entry.stream_state = 1;
        }
        if (entry.stream_state < 0 && stream_pending(entry) == 0) return simulator::Answer{};
        return {};
    });
    ASSERT_EQ(stream_session_start(record, question(STREAM)), RC_OK);

    std::string_view left = program;
    while (!left.empty()) {
        u32 size = left.size();
        const i16 result = write(record, left, size);
        left.remove_prefix(size);
        if (result != RC_OK) {
            ASSERT_EQ(result, RC_NOT_READY);
            ASSERT_EQ(size, 0u);
            platform::sleep(3);
        }
    }
    EXPECT_EQ(end_stream(record, STREAM, 1, Ending::terminate), RC_OK);
    EXPECT_EQ(received, program);
}

TEST(Streams, TellHowFarTheyAre)
{
    constexpr u16 WAVEFORM = 0x006C;
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        u16 command;
        bool answered;
        u16 status;
        i16 state;
        u32 bytes, word_b;
        i16 result;
        u16 end;
    } cases[] = {
        {STREAM, false, 0, 1, 0, 0, RC_NOT_READY, STREAM_OPEN},
        {STREAM, false, 0, 1, 4, 0, RC_OK, STREAM_OPEN},
        {STREAM, false, 0, -1, 4, 0, RC_OK, STREAM_ENDED},
        {STREAM, false, 0, -1, 9, 0, RC_OK, STREAM_OPEN}, // one byte stays
        {STREAM, false, 0, -1, 0, 0, SESSION_ENDED, STREAM_ENDED},
        {STREAM, true, 0, 1, 4, 0, RC_OK, STREAM_OPEN},
        {STREAM, true, 0, 1, 0, 0, SESSION_ENDED, STREAM_ENDED},
        {STREAM, true, 11, -1, 0, 0, RC_PROTECTED, STREAM_ENDED},
        {SAMPLING, false, 0, 1, 0, 0x20, RC_NOT_READY, STREAM_OPEN},
        {SAMPLING, false, 0, 1, 0, 0x00, RC_OK, STREAM_DRAINED},
        {SAMPLING, false, 0, 1, 0, 0x30, RC_OK, STREAM_FINISHED},
        {SAMPLING, false, 0, 1, 4, 0x30, RC_OK, STREAM_OPEN},
        {SAMPLING, true, 0, 1, 0, 0x00, SESSION_ENDED, STREAM_ENDED},
        {WAVEFORM, true, 11, -1, 0, 0x10, RC_OK, STREAM_FINISHED},
        {STREAM, false, 0, 1, 0, 0x10, RC_NOT_READY, STREAM_OPEN},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        ASSERT_EQ(open_stream(machine, record, expected.command), RC_OK);
        KernelQueueEntry& entry = entry_of(record, expected.command >> 12);
        const u8 working = entry.answer_toggle;
        if (expected.answered) entry.answer_toggle = entry.request_toggle;
        entry.status = expected.status;
        entry.stream_state = expected.state;
        entry.ring_write = expected.bytes;
        entry.stream_word_b = expected.word_b;

        std::byte buffer[8];
        u32 size = sizeof buffer;
        u16 end = 77;
        EXPECT_EQ(stream_read_segment(record, question(expected.command), buffer, size, end),
                  expected.result);
        EXPECT_EQ(size, std::min(expected.bytes, 8u));
        EXPECT_EQ(end, expected.end);
        size = 4;
        EXPECT_EQ(write(record, "abcd", size, expected.command) == RC_OK, !expected.answered);
        EXPECT_EQ(size, expected.answered ? 0u : 4u);
        entry.answer_toggle = working;
        end_stream(record, expected.command);
    }
}

TEST(Streams, BelongToTheirHandleCommandAndPath)
{
    Machine machine;
    HandleRecord& record = machine.record();
    HandleRecord& other = open(machine);
    ASSERT_EQ(open_stream(machine, record), RC_OK);
    u32 size = 1;
    EXPECT_EQ(write(other, "a", size), RC_NOT_AVAILABLE);
    EXPECT_EQ(write(record, "a", size, 0x2011), RC_NOT_AVAILABLE);
    EXPECT_EQ(end_stream(other), RC_NOT_AVAILABLE);
    record.path_index = 1;
    EXPECT_EQ(write(record, "a", size), RC_NOT_AVAILABLE);
    record.path_index = 0;
    for (u32 wrong : {0u, 0x80000000u}) EXPECT_EQ(write(record, "a", wrong), RC_LENGTH);
    EXPECT_EQ(write(record, "a", size), RC_OK);

    // The thread's other handles get through to the queue, but not to the kernel.
    for (const auto& [command, detail] : {std::pair(JOB, 0), {0x200B, 6}, {0x200D, 6}}) {
        other.detail_error = 77;
        other.lane_busy_state = SESSION_SHARED;
        EXPECT_EQ(send(other, command), RC_BUSY);
        EXPECT_EQ(other.detail_error, detail) << command;
        EXPECT_EQ(other.lane_busy_state, SESSION_STREAM);
    }
    end_stream(record);
    EXPECT_EQ(open_stream(machine, other), RC_OK);
}

TEST(Streams, MayBeRefused)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        simulator::Answer answer;
        bool node_ready;
        i16 result;
    } cases[] = {
        {simulator::refused(RC_DATA), true, RC_DATA},
        {{}, true, RC_SYSTEM}, // answered, but not opened
        {{}, false, RC_OK},
        {{.silent = true}, true, RC_TIMEOUT},
    };
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    for (const auto& [answer, node_ready, result] : cases) {
        machine.controller.answer(STREAM, answer);
        record.node_ready = node_ready;
        EXPECT_EQ(stream_session_start(record, question(STREAM)), result);
        EXPECT_FALSE(stream_session_owned(record, question(STREAM)));
        machine.controller.answer(JOB, {});
        EXPECT_EQ(send(record, JOB), RC_OK);
    }
}

TEST(Streams, EndInThreeWays)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        u16 command;
        Ending ending;
        bool data_left;
        i16 result;
        u8 cancel;
        i16 state;
    } cases[] = {
        {STREAM, Ending::finish, true, RC_PROTECTED, 0, 1},
        {STREAM, Ending::terminate, true, RC_PROTECTED, 0, -1},
        {STREAM, Ending::cancel, true, RC_OK, 1, 1},
        {SAMPLING, Ending::finish, true, RC_NOT_READY, 0, 1},
        {SAMPLING, Ending::cancel, true, RC_OK, 1, 1},
        {SAMPLING, Ending::finish, false, RC_PROTECTED, 0, -1},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        ASSERT_EQ(open_stream(machine, record, expected.command), RC_OK);
        KernelQueueEntry& entry = entry_of(record, expected.command >> 12);
        if (!expected.data_left) entry.stream_state = -1;
        machine.controller.answer(expected.command, simulator::refused(RC_PROTECTED));
        EXPECT_EQ(end_stream(record, expected.command, 1, expected.ending), expected.result);
        EXPECT_EQ(entry.cancel, expected.cancel);
        EXPECT_EQ(entry.stream_state, expected.state);
        const bool goes_on = expected.result == RC_NOT_READY;
        EXPECT_EQ(stream_session_owned(record, question(expected.command)), goes_on);
        EXPECT_EQ(!test::taken_channels().empty(), goes_on);
        end_stream(record, expected.command);
    }
}

TEST(Streams, CanBeReadInOneCall)
{
    Machine machine;
    HandleRecord& record = machine.record();
    std::string rest = "0123456789";
    machine.controller.on(STREAM, [&](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        if (entry.stream_state == 0) entry.ring_read = entry.ring_write = 0;
        entry.stream_state = rest.empty() ? -1 : 1;
        rest.erase(
            0, stream_ring_write(entry, std::as_bytes(std::span(rest).first(std::min<int>(rest.size(), 3)))));
        return {};
    });
    Stream stream(record, question(STREAM));
    ASSERT_EQ(stream.result(), RC_OK);
    char text[8] = {};
    EXPECT_EQ(stream.read(std::span(text).first(7)), RC_OK);
    EXPECT_STREQ(text, "0123456");
    EXPECT_EQ(stream.read(text), SESSION_ENDED) << "there is less";
    EXPECT_EQ(stream.end(), RC_OK);
    machine.controller.answer(JOB, {});
    EXPECT_EQ(send(record, JOB), RC_OK);
}

// ---- Streams whose handle ends -----------------------------------------------------------------------

TEST(Streams, EndWithTheirHandle)
{
    constexpr u16 SHORT_COMMAND = 0x0012;
    Machine machine;
    machine.open();
    for (i16 queue = 0; queue < QUEUE_KINDS; ++queue) {
        SCOPED_TRACE(queue);
        u16 handle;
        ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
        ASSERT_EQ(open_stream(machine, *get_handle_record(handle), SAMPLING, queue), RC_OK);
        EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
        machine.controller.answer(SHORT_COMMAND, {});
        std::thread([&] { // which could not take a channel that is still held
            u16 next;
            ASSERT_EQ(cnc_allclibhndl2(0, &next), RC_OK);
            get_handle_record(next)->lock_wait = false;
            EXPECT_EQ(send(*get_handle_record(next), SHORT_COMMAND, queue), RC_OK);
            EXPECT_EQ(cnc_freelibhndl(next), RC_OK);
        })
            .join();
    }
}

TEST(Streams, AreNotWaitedForWhenTheirThreadEnds)
{
    Machine machine;
    HandleRecord& record = machine.record();
    u32 before = 0;
    std::thread([&] {
        u16 handle;
        ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
        ASSERT_EQ(open_stream(machine, *get_handle_record(handle)), RC_OK);
        before = platform::ticks();
    }).join();
    EXPECT_EQ(platform::ticks(), before);
    EXPECT_EQ(entry_of(record).cancel, 1);
    machine.controller.serve();
    machine.controller.answer(JOB, {});
    EXPECT_EQ(send(record, JOB), RC_OK);
}

// ---- File sessions -----------------------------------------------------------------------------------

constexpr u16 COPY = 0x3086;
constexpr u16 COPY_WITH_PROGRESS = 0x308F;

TEST(FileSessions, HandOutAnswersWhileTheyRun)
{
    Machine machine;
    HandleRecord& record = machine.record();
    for (const u16 command : {COPY, COPY_WITH_PROGRESS}) {
        machine.controller.answer(command, {.silent = true});
        const Question job{.command = command, .flags = 0x40};
        u8 progress = 77;
        Reply reply{};
        EXPECT_EQ(file_session_poll(record, job, progress, reply), RC_NOT_AVAILABLE);
        ASSERT_EQ(file_session_start(record, job), RC_OK);
        EXPECT_EQ(file_session_start(record, job), RC_BUSY);
        EXPECT_EQ(record.lane_busy_state, SESSION_SHARED);

        KernelQueueEntry& entry = entry_of(record, 0, 3);
        EXPECT_EQ(entry.flags, 0x10);
        entry.data_type = DATA_BYTES;
        entry.data_length = 1;
        entry.data[0] = std::byte{50};
        EXPECT_EQ(file_session_poll(record, job, progress, reply), RC_BUSY);
        EXPECT_EQ(progress, command == COPY ? 77 : 50);
        entry.answer_byte = 0x20;
        EXPECT_EQ(file_session_poll(open(machine), job, progress, reply), RC_OK);
        EXPECT_EQ(progress, 50);

        const u32 sent = 2;
        EXPECT_EQ(file_session_restart(record, {.command = command, .arg1 = 1, .data = sent}), RC_OK);
        EXPECT_EQ(entry.arg1, 1u);
        EXPECT_EQ(entry.data[0], std::byte{2});
        EXPECT_EQ(file_session_poll(record, job, progress, reply), RC_BUSY);

        machine.controller.on(command, [](const KernelQueueEntry& entry) {
            EXPECT_FALSE(entry.flags & 0x40) << "handed back a second time";
            return simulator::Answer{.status = 9};
        });
        EXPECT_EQ(file_session_end(record, job, progress, reply), RC_OK);
        EXPECT_EQ(reply.status, 9);
        EXPECT_EQ(file_session_end(record, job, progress, reply), RC_NOT_AVAILABLE);
    }
}

// ---- Jobs that are left ------------------------------------------------------------------------------

i16 start_and_close(const Question& job)
{
    u16 starter;
    if (i16 failed = cnc_allclibhndl2(0, &starter)) return failed;
    HandleRecord& record = *get_handle_record(starter);
    const i16 started =
        job.command == COPY ? file_session_start(record, job) : kernel_request_async_start(record, job);
    EXPECT_EQ(cnc_freelibhndl(starter), RC_OK);
    return started;
}

TEST(LeftJobs, FreeTheirQueueForWhoeverNeedsIt)
{
    Machine machine;
    HandleRecord& record = machine.record();
    for (const u16 command : {OTHER_JOB, u16{0x3087}}) machine.controller.answer(command, {});
    machine.controller.answer(JOB, {.delay = 30'000});
    machine.controller.answer(COPY, {.silent = true});
    i16 result;

    // While the controller works on it, the queue is taken.
    ASSERT_EQ(start_and_close(question(JOB)), RC_OK);
    machine.controller.serve();
    EXPECT_EQ(send(record, OTHER_JOB), RC_BUSY);
    platform::sleep(30'000);
    EXPECT_EQ(send(record, OTHER_JOB), RC_OK);
    EXPECT_EQ(end_job(record, result), RC_NOT_AVAILABLE);

    // A copy that has come to its end waits for somebody to tell it so.
    const Question copy{.command = COPY};
    ASSERT_EQ(start_and_close(copy), RC_OK);
    machine.controller.serve();
    EXPECT_EQ(send(record, 0x3087, 3), RC_BUSY);
    entry_of(record, 0, 3).answer_byte = 0x20;
    EXPECT_EQ(send(record, 0x3087, 3), RC_OK);

    // Whoever asks for it has it from then on.
    ASSERT_EQ(start_and_close(question(JOB)), RC_OK);
    machine.controller.serve();
    EXPECT_EQ(end_job(record, result), RC_BUSY);
    platform::sleep(30'000);
    EXPECT_EQ(send(record, OTHER_JOB), RC_BUSY);
    EXPECT_EQ(end_job(record, result), RC_OK);
}

const test::Part leaver("leave a job", [](const std::string&) {
    u16 kept;
    if (cnc_allclibhndl2(0, &kept) != RC_OK || start_and_close(question(JOB)) != RC_OK) return 1;
    while (queue_is_marked(0, 2, 1)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    HandleRecord& record = *get_handle_record(kept);
    i16 result;
    return end_job(record, result) == RC_NOT_AVAILABLE && send(record, OTHER_JOB) == RC_OK ? 0 : 2;
});

TEST(LeftJobs, AreTakenAwayByOtherPrograms)
{
    test::Service service;
    for (const u16 command : {JOB, OTHER_JOB}) service.controller.answer(command, {});
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    test::Child program(test::own_program(), {"leave a job", ""});
    ASSERT_TRUE(test::comes_true([] { return left_in_queue(0, 2, 1) != Left::no; }));
    EXPECT_TRUE(test::comes_true([&] { return send(*get_handle_record(handle), OTHER_JOB) == RC_OK; }));
    EXPECT_EQ(program.wait(), 0);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

// Another program has taken the job away, and has its own there.
const test::Part absent("leave a job and close later", [](const std::string&) {
    u16 last;
    if (cnc_allclibhndl2(0, &last) != RC_OK || start_and_close(question(JOB)) != RC_OK) return 1;
    while (!queue_is_marked(0, 2, 1) || left_in_queue(0, 2, 1) != Left::no)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return static_cast<int>(cnc_freelibhndl(last));
});

TEST(LeftJobs, AreNotMistakenForThoseOfOtherPrograms)
{
    test::Service service;
    service.controller.answer(JOB, {});
    service.controller.answer(OTHER_JOB, {.silent = true});
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    HandleRecord& record = *get_handle_record(handle);
    test::Child program(test::own_program(), {"leave a job and close later", ""});
    ASSERT_TRUE(test::comes_true([] { return left_in_queue(0, 2, 1) != Left::no; }));
    EXPECT_TRUE(test::comes_true([&] { return start_job(record, OTHER_JOB) == RC_OK; }));
    EXPECT_EQ(program.wait(), 0);
    EXPECT_EQ(entry_of(record).cancel, 0);
    EXPECT_TRUE(queue_is_own(0, 2, 1));
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

// A handle that is opened while the last one still waits for the end of its jobs.
TEST(LeftJobs, EndWithoutThoseOfTheNextHandle)
{
    constexpr u16 FIRST_JOB = 0x0345; // lane 0
    Machine machine;
    machine.controller.answer(FIRST_JOB, {.silent = true});
    machine.controller.answer(JOB, {});
    u16 last;
    ASSERT_EQ(cnc_allclibhndl2(0, &last), RC_OK);
    ASSERT_EQ(start_job(*get_handle_record(last), FIRST_JOB), RC_OK);
    machine.at_next_sleep([&] { EXPECT_EQ(start_job(machine.record()), RC_OK); });
    EXPECT_EQ(cnc_freelibhndl(last), RC_OK);
    machine.controller.serve();
    i16 result;
    EXPECT_EQ(end_job(machine.record(), result), RC_OK);
    EXPECT_EQ(result, RC_OK);
}

// ---- File sessions that end --------------------------------------------------------------------------

TEST(FileSessions, TellThatTheKernelRefusedThem)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(COPY, {.status = 9});
    const Question job = question(COPY, 3);
    Reply reply{};
    ASSERT_EQ(file_session_start(record, job), RC_OK);
    EXPECT_EQ(file_session_poll(record, job, {}, reply), RC_BUSY);
    machine.controller.serve();
    EXPECT_EQ(file_session_poll(record, job, {}, reply), RC_OK);
    EXPECT_EQ(reply.status, 9);
    EXPECT_EQ(file_session_end(record, job, {}, reply), RC_OK);
}

TEST(FileSessions, StayWhenTheirEndTimesOut)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    machine.controller.answer(COPY, {.silent = true});
    const Question job = question(COPY, 3);
    Reply reply{};
    ASSERT_EQ(file_session_start(record, job), RC_OK);
    EXPECT_EQ(file_session_end(record, job, {}, reply), RC_BUSY);
    EXPECT_EQ(file_session_end(record, job, {}, reply), RC_OK) << "it has been cancelled meanwhile";
    EXPECT_EQ(file_session_end(record, job, {}, reply), RC_NOT_AVAILABLE);
}

} // namespace

} // namespace kalep
