#include <gtest/gtest.h>

#include <atomic>
#include <string>
#include <thread>

#include <kalep/servo.h>

#include "cnc/programs/transfer/moves.h"
#include "support/busy.h"
#include "support/channels.h"
#include "support/machine.h"

using namespace kalep;
using namespace std::string_literals;
using simulator::Answer;
using simulator::refused;
using test::Machine;
using test::open_stream;

namespace
{

struct ServoTransfer : testing::TestWithParam<bool> {
    Machine machine;
    const u16 h = machine.handle();
    // Of the stream, as requests are shown.
    const std::string read = GetParam() ? "304D()" : "2153()", write = GetParam() ? "304E()" : "2156()";
    std::string received;
    u16 status = 99;

    ServoTransfer()
    {
        machine.controller.set<u16>(153, 0, GetParam());
        for (const u16 command : {0x2152, 0x2154, 0x2155, 0x2157, 0x2158})
            machine.controller.answer(command, {});
        for (const u16 command : {0x2156, 0x304E})
            machine.controller.on(command, [this](KernelQueueEntry& entry) {
                const auto end = open_stream(entry);
                std::byte piece[64];
                while (const u32 bytes = stream_ring_read(entry, piece))
                    received.append(reinterpret_cast<const char*>(piece), bytes);
                return end;
            });
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(, ServoTransfer, testing::Bool());

TEST_P(ServoTransfer, BringsDataFromTheController)
{
    const std::string data(10000, 'S');
    for (const u16 command : {0x2153, 0x304D})
        machine.controller.on(command, simulator::stream_of(data + "END"));
    char buffer[1000];
    i32 size = sizeof buffer;
    machine.expect(cnc_svdtrddata(h, &status, &size, buffer), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_svdtstartrd(h, -7), "2152(-7); " + read);

    std::string text;
    for (status = SVDT_READ; status == SVDT_READ;) {
        size = sizeof buffer;
        const i16 result = cnc_svdtrddata(h, &status, &size, buffer);
        if (result == RC_OK)
            text.append(buffer, size);
        else if (result == RC_NOT_READY)
            machine.controller.serve();
        else
            FAIL() << result;
    }
    EXPECT_EQ(status, SVDT_END_OF_DATA);
    EXPECT_EQ(text, data + "END");

    size = sizeof buffer;
    machine.expect(cnc_svdtrddata(h, &status, &size, buffer), "");
    EXPECT_EQ(status, SVDT_END_OF_DATA);
    EXPECT_EQ(size, 0);
    size = 0;
    machine.expect(cnc_svdtwrdata(h, &status, &size, buffer), "", RC_NOT_AVAILABLE);
    EXPECT_EQ(status, SVDT_FAILED);
    machine.expect(cnc_svdtendwr(h), "", RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_setpath(h, 2), RC_OK);
    machine.expect(cnc_svdtendrd(h), "", RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_setpath(h, 1), RC_OK);
    machine.expect(cnc_svdtendrd(h), "2154()");
    machine.expect(cnc_svdtendrd(h), "2154()");
}

TEST_P(ServoTransfer, TellsWhenTheControllerBreaksTheDataOff)
{
    Answer answer = refused(RC_REJECTED);
    for (const u16 command : {0x2153, 0x304D})
        machine.controller.on(command, [&](KernelQueueEntry& entry) {
            open_stream(entry);
            stream_ring_write(entry, std::as_bytes(std::span("HALF", 4)));
            stream_mark_end(entry);
            return answer;
        });
    ASSERT_EQ(cnc_svdtstartrd(h, 1), RC_OK);
    char buffer[8];
    i32 size = sizeof buffer;
    machine.posted();
    machine.expect(cnc_svdtrddata(h, &status, &size, buffer), "");
    EXPECT_EQ(status, SVDT_END_OF_DATA);
    EXPECT_EQ(size, 4);
    machine.controller.answer(0x2154, {.status = test::BUSY});
    EXPECT_EQ(cnc_svdtendrd(h), RC_BUSY);
    machine.posted();
    machine.controller.answer(0x2154, {});
    machine.expect(cnc_svdtendrd(h), "2154()", RC_REJECTED);

    answer = {.status = test::BUSY};
    ASSERT_EQ(cnc_svdtstartrd(h, 1), RC_OK);
    EXPECT_EQ(cnc_svdtrddata(h, &status, &size, buffer), RC_OK);
    EXPECT_EQ(cnc_svdtendrd(h), RC_REJECTED) << "no end to be called again";
}

// A controller may wait for the end of the transfer before it answers, and refuse what is cancelled.
TEST_P(ServoTransfer, IsWholeAlsoWhenItsEndIsRefused)
{
    for (const u16 command : {0x2153, 0x304D})
        machine.controller.on(command, [](KernelQueueEntry& entry) -> std::optional<Answer> {
            open_stream(entry);
            stream_ring_write(entry, std::as_bytes(std::span("SERVO", 5)));
            stream_mark_end(entry);
            return std::nullopt;
        });
    machine.controller.to_cancelled_streams = refused(RC_REJECTED);
    ASSERT_EQ(cnc_svdtstartrd(h, 1), RC_OK);
    char buffer[8];
    i32 size = sizeof buffer;
    EXPECT_EQ(cnc_svdtrddata(h, &status, &size, buffer), RC_OK);
    EXPECT_EQ(status, SVDT_END_OF_DATA);
    EXPECT_EQ(cnc_svdtendrd(h), RC_OK);
}

// Another program waits for the queue. It must not begin before the controller knows of the end.
TEST_P(ServoTransfer, KeepsTheQueueToItsEnd)
{
    for (const u16 command : {0x2153, 0x304D}) machine.controller.on(command, simulator::stream_of("SERVO"));
    machine.record().lock_wait = false;
    for (int i = 0; i < 50; ++i) {
        ASSERT_EQ(cnc_svdtstartrd(h, 1), RC_OK);
        std::atomic<bool> waits = false, over = false;
        std::thread other([&] {
            const auto queue = platform::NamedMutex::create(GetParam() ? test::channel_name(0, 3)
                                                                       : test::channel_name(2, 1));
            while (queue.lock(0) == platform::Lock::timed_out) waits = true;
            while (!over) std::this_thread::yield();
            queue.release();
        });
        while (!waits) std::this_thread::yield();
        const i16 result = cnc_svdtendrd(h);
        over = true;
        other.join();
        ASSERT_EQ(result, RC_OK);
    }
}

TEST_P(ServoTransfer, TakesDataToTheController)
{
    machine.expect(cnc_svdtstartwr(h, 3), "2155(3); " + write);
    i32 size = 5;
    machine.expect(cnc_svdtwrdata(h, &status, &size, "SERVO"), "");
    EXPECT_EQ(status, SVDT_WRITTEN);
    EXPECT_EQ(size, 5);
    char buffer[8];
    machine.expect(cnc_svdtrddata(h, &status, &size, buffer), "", RC_NOT_AVAILABLE);

    machine.controller.answer(0x2157, refused(RC_REJECTED));
    machine.expect(cnc_svdtendwr(h), "", RC_BUSY);
    EXPECT_EQ(received, "SERVO%\n%");
    machine.expect(cnc_svdtendwr(h), "2157()", RC_REJECTED);
    machine.expect(cnc_svdtwrdata(h, &status, &size, "SERVO"), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_svdtstartwr(h, 3), "2155(3); " + write);
}

TEST_P(ServoTransfer, TellsWhenTheControllerTakesNoMore)
{
    for (const u16 command : {0x2156, 0x304E})
        machine.controller.on(command, [](KernelQueueEntry& entry) -> std::optional<Answer> {
            if (open_stream(entry); stream_pending(entry) == 0) return {};
            return Answer{};
        });
    ASSERT_EQ(cnc_svdtstartwr(h, 3), RC_OK);
    i32 size = 5;
    EXPECT_EQ(cnc_svdtwrdata(h, &status, &size, "SERVO"), RC_OK);
    machine.controller.serve();
    size = 5;
    EXPECT_EQ(cnc_svdtwrdata(h, &status, &size, "SERVO"), RC_OK);
    EXPECT_EQ(status, SVDT_ENDED_EARLIER);
    EXPECT_EQ(size, 0);
}

TEST_P(ServoTransfer, IsStoppedByARequest)
{
    machine.expect(cnc_svdtstopexec(h), "2158()");
}

TEST_P(ServoTransfer, TakesBackAStartThatFails)
{
    machine.controller.answer(0x2152, refused(RC_NUMBER));
    machine.expect(cnc_svdtstartrd(h, 1), "2152(1)", RC_NUMBER);
    machine.controller.answer(0x2152, {});
    for (const u16 command : {0x2153, 0x304D}) machine.controller.answer(command, refused(RC_DATA));
    machine.expect(cnc_svdtstartrd(h, 1), "2152(1); " + read + "; 2158()", RC_DATA);
    machine.expect(cnc_svdtendrd(h), "", RC_NOT_AVAILABLE);

    // What is open already goes on, whoever has it.
    ASSERT_EQ(cnc_svdtstartwr(h, 1), RC_OK);
    const u16 other = machine.open();
    for (const u16 handle : {h, other}) machine.expect(cnc_svdtstartrd(handle, 1), "", RC_BUSY);
    i32 size = 5;
    EXPECT_EQ(cnc_svdtwrdata(h, &status, &size, "SERVO"), RC_OK);
    EXPECT_EQ(cnc_svdtendwr(h), RC_BUSY);
    EXPECT_EQ(received, "SERVO%\n%");

    // ... also when another one has ended, or is about to.
    ASSERT_EQ(cnc_svdtstartwr(other, 1), RC_OK);
    machine.posted();
    machine.expect(cnc_svdtendwr(h), "", RC_BUSY);
    ASSERT_EQ(cnc_svdtendwr(other), RC_BUSY);
    machine.expect(cnc_svdtendwr(h), "2157()");
}
