#include <gtest/gtest.h>

#include <atomic>
#include <string>
#include <thread>

#include <kalep/kalep.h>

#include "cnc/programs/card.h"
#include "cnc/programs/transfer/moves.h"
#include "remote/connected.h"
#include "remote/session.h"
#include "support/channels.h"
#include "support/mortal_machine.h"

using namespace kalep;
using simulator::Answer;
using test::Bytes;
using test::Client;
using test::Machine;
using test::operator+;

namespace
{

// What a client does with a session, and the errors that it gets: "error detail detail2" after a failure.
struct Transfers {
    Client& client;

    std::string outcome(i32 answer, i32 success = 0)
    {
        if (answer == success && client.error == RC_OK) return "ok";
        return (answer == -1 ? "" : std::to_string(answer) + ": ") + std::to_string(client.error) + " " +
               std::to_string(client.detail) + " " + std::to_string(client.detail2);
    }
    static Bytes named(u16 type, const std::string& argument, u16 path = 1)
    {
        return test::words({type, path}) + test::text(argument, argument.size() + 1);
    }

    std::string start_download(u16 type, const std::string& argument, u16 path = 1)
    {
        return outcome(eth_initiatedownload(client.area(), named(type, argument, path).data(), 0, 0,
                                            &client.error, &client.detail, &client.detail2),
                       256);
    }
    std::string send(const std::string& data)
    {
        return outcome(eth_downloadsegment(client.area(), data.data(), data.size(), 0, &client.error,
                                           &client.detail, &client.detail2));
    }
    std::string start_dnc(u16 path = 1)
    {
        return outcome(eth_initiatednc(client.area(), named(0, "", path).data(), program, 0, &client.error,
                                       &client.detail, &client.detail2),
                       256);
    }
    std::string feed(const std::string& data)
    {
        return outcome(eth_dncsegment(client.area(), data.data(), data.size(), 0, &client.error,
                                      &client.detail, &client.detail2));
    }
    std::string end_dnc(bool abort = false)
    {
        return outcome((abort ? eth_abortdnc : eth_terminatednc)(client.area(), 0, &client.error,
                                                                 &client.detail, &client.detail2));
    }
    std::string end(i32(KALEP_CALL* call)(void*, u32, i16*, u16*, u16*) = eth_terminatedownload)
    {
        return outcome(call(client.area(), 0, &client.error, &client.detail, &client.detail2));
    }
    std::string start_upload(u16 type, const std::string& argument, u16 path = 1)
    {
        return outcome(eth_initiateupload(client.area(), named(type, argument, path).data(), size, 0,
                                          &client.error, &client.detail, &client.detail2),
                       256);
    }
    // One segment; `more` tells whether others follow.
    std::string receive()
    {
        char buffer[1450];
        const i32 bytes = eth_uploadsegment(client.area(), buffer, 0, &more, &client.error, &client.detail,
                                            &client.detail2);
        return bytes < 0 ? "failed: " + outcome(bytes) : std::string(buffer, bytes);
    }
    std::string receive_all()
    {
        std::string data;
        do data += receive();
        while (more);
        return data;
    }

    u8 size[4];
    char program[64];
    u8 more = 0;
};

struct RemoteTransfers : testing::Test {
    test::Connected<> machine;
    Client& client = machine.client;
    Transfers remote{client};
};

std::string program_text()
{
    std::string text = "O1234(A PART)\n";
    for (int line = 0; line < 400; ++line) text += "N" + std::to_string(line) + "G01X1.5\n";
    return text;
}

} // namespace

// It would look like a whole backup.
TEST_F(RemoteTransfers, BringNoEmptyBackupOfTheSram)
{
    machine.controller.on(0x216F, [](KernelQueueEntry& entry) {
        test::open_stream(entry);
        stream_mark_end(entry);
        return simulator::Answer{};
    });
    EXPECT_EQ(remote.start_upload(0x8003, ":NAME;"), "ok");
    EXPECT_EQ(remote.receive(), "failed: 13 0 0");
}

TEST_F(RemoteTransfers, BringAProgramThereAndBackWhileOtherPathsAreAskedAbout)
{
    const std::string program = program_text();
    const auto ask_path_2 = [&] { EXPECT_EQ(client.ask({.command = 2, .path = 2}).result, RC_OK); };
    EXPECT_EQ(remote.start_download(0, ""), "ok");
    EXPECT_EQ(remote.start_download(0, ""), "-1 0 0"); // one at a time
    EXPECT_EQ(remote.start_upload(0, ""), "-1 0 0");
    EXPECT_EQ(remote.send(""), "ok");
    for (std::size_t sent = 0; sent < program.size(); sent += 1000) {
        EXPECT_EQ(remote.send((sent ? "" : "%\n") + program.substr(sent, 1000)), "ok");
        ask_path_2();
    }
    EXPECT_EQ(remote.receive(), "failed: 1 0 0");
    EXPECT_EQ(remote.end(), "ok");
    EXPECT_EQ(remote.end(), "1 0 0");
    EXPECT_EQ(remote.send("M30"), "1 0 0");
    EXPECT_EQ(machine.controller.programs[1234], program);

    EXPECT_EQ(remote.start_upload(0, "O1234"), "ok");
    std::string back;
    do {
        back += remote.receive();
        ask_path_2();
    } while (remote.more);
    EXPECT_EQ(back, "%\n" + program + "%");
    EXPECT_EQ(remote.receive(), "failed: 1 0 0");
}

// Waves have a queue of their own beside the older commands.
const test::Request start_wave{.command = 898, .data = test::dwords({1, 2, 3, 4}), .path = 2};
const test::Request end_wave{.command = 846, .path = 2};

TEST_F(RemoteTransfers, AreNotMixedWithWaves)
{
    machine.controller.programs = {{7, "O7\n"}};
    machine.controller.on(0x308E, simulator::stream_of("wave"));
    ASSERT_EQ(remote.start_upload(0, ""), "ok");
    EXPECT_EQ(client.ask(start_wave).result, RC_BUSY);
    EXPECT_EQ(remote.receive_all(), "%\nO7\n%");
    ASSERT_EQ(client.ask(start_wave).result, RC_OK);
    EXPECT_EQ(remote.start_upload(0, ""), "-1 1 0");
    EXPECT_EQ(client.ask(end_wave).result, RC_OK);
    EXPECT_EQ(remote.start_upload(0, ""), "ok");
}

TEST_F(RemoteTransfers, RefuseWhatTheyCantRead)
{
    struct Case {
        u16 type;
        const char* argument;
        const char* outcome;
    };
    for (const auto& [type, argument, outcome] : std::initializer_list<Case>{
             {0, "X1", "5 1 0"},
             {0, "O10-20", "5 1 0"},
             {0, "O99999999999", "5 1 0"},
             {0x8002, "0:NAME", "5 0 0"},
             {0x8002, "S1:NAME;", "5 10 0"},
             {0x8002, ":1234567890123456789012345678901234567890123456789012345678901234;", "5 0 0"},
             {0x8003, "NAME;", "5 0 0"},
             {0x8009, "5:FILE", "4 0 0"},
             {0x8009, "0:LONGFILENAME1", "5 1 0"},
             {0x8009, "FILE", "5 0 0"},
         }) {
        EXPECT_EQ(remote.start_upload(type, argument), outcome) << argument;
        EXPECT_EQ(machine.posted(), "") << argument;
    }
    EXPECT_EQ(remote.start_download(0x8009, "5:FILE"), "4 0 0");
    EXPECT_EQ(remote.start_download(0x800A, "1:NAME;"), "5 10 0");
    EXPECT_EQ(remote.start_download(0, "", 9), "11 0 0");
    EXPECT_EQ(remote.start_upload(0, "", 9), "11 0 0");
    EXPECT_EQ(machine.posted(), "");
}

TEST_F(RemoteTransfers, AskForThePrograms)
{
    machine.controller.programs = {{7, "O7\nM30\n"}, {12, "O12\n"}, {20, "O20\n"}};
    struct Case {
        const char* argument;
        const char* programs;
    };
    for (const auto& [argument, programs] : std::initializer_list<Case>{
             {"", "%\nO7\nM30\nO12\nO20\n%"},
             {"O-9999", "%\nO7\nM30\nO12\nO20\n%"},
             {"o12", "%\nO12\n%"},
             {"O+10-O20", "%\nO12\nO20\n%"},
             {"O8-O12", "%\nO12\n%"},
             {"O13-", "%\nO20\n%"},
         }) {
        ASSERT_EQ(remote.start_upload(0, argument), "ok") << argument;
        EXPECT_EQ(remote.receive_all(), programs) << argument;
    }

    // Nothing behind the 256th character belongs to it.
    ASSERT_EQ(remote.start_upload(0, "O" + std::string(254, '0') + "72"), "ok");
    EXPECT_EQ(remote.receive_all(), "%\nO7\nM30\n%");
}

TEST_F(RemoteTransfers, BringFilesByTheirNames)
{
    machine.controller.on(0x3082, simulator::stream_of("READ"));
    ASSERT_EQ(remote.start_upload(0x8009, "0:FILE"), "ok");
    EXPECT_EQ(machine.posted(), "3082(queue 1, type 4) FILE");
    EXPECT_EQ(remote.receive_all(), "READ");

    std::string written;
    machine.controller.on(0x3083, [&](KernelQueueEntry& entry) {
        const auto answer = test::open_stream(entry);
        char piece[64];
        written.append(piece, stream_ring_read(entry, std::as_writable_bytes(std::span(piece))));
        return answer;
    });
    ASSERT_EQ(remote.start_download(0x8009, "70000:FILE"), "ok");
    EXPECT_EQ(machine.posted(), "3083(0, 7, queue 1, type 4) FILE");
    EXPECT_EQ(remote.send("WRITTEN"), "ok");
    EXPECT_EQ(remote.end(), "ok");
    EXPECT_EQ(written, "WRITTEN");
}

TEST_F(RemoteTransfers, BringFilesOfTheFlashRomToTheirLastByte)
{
    simulator::From& from = machine.controller.from();
    std::string data(0x20000, 'A');
    data.replace(256, 8, "TDG-DATA");
    data[267] = 1;
    data[270] = 0;
    data.back() = 'Z';
    from.files = {{"PART", data}};
    from.publish();
    for (const u16 type : {0x8002, 0x800A}) {
        ASSERT_EQ(remote.start_upload(type, "S0:PART;"), "ok");
        EXPECT_EQ(Bytes(remote.size, remote.size + 4), test::dwords({0x20080}));
        EXPECT_EQ(client.ask({.command = 2, .path = 2}).result, RC_OK);
        const std::string file = remote.receive_all();
        ASSERT_EQ(file.size(), 0x20080u);
        EXPECT_TRUE(file.ends_with(data));

        from.posted.clear();
        ASSERT_EQ(remote.start_download(type, "0:PART;"), "ok");
        for (std::size_t sent = 0; sent < file.size(); sent += 60000)
            EXPECT_EQ(remote.send(file.substr(sent, 60000)), "ok");
        EXPECT_EQ(remote.send("more"), "5 145 0");
        EXPECT_EQ(remote.end(), "1 0 0");

        // What is missing is filled up in the same form.
        ASSERT_EQ(remote.start_download(type, "0:PART;"), "ok");
        EXPECT_EQ(remote.send(file.substr(0, 60000)), "ok");
        EXPECT_EQ(remote.end(), "ok");
        const u32 write = type == 0x8002 ? 5 : 9;
        EXPECT_EQ(from.posted.front(), write);
        EXPECT_EQ(from.posted.back(), write + 1); // the last block
        EXPECT_FALSE(from.is_open());
    }
}

TEST_F(RemoteTransfers, OfTheFlashRomMayBeEndedByAnotherThread)
{
    machine.controller.from().files = {{"PART", std::string(0x20000, 'A')}};
    machine.controller.from().publish();
    ASSERT_EQ(remote.start_upload(0x8002, "S0:PART;"), "ok");
    std::thread([&] { EXPECT_EQ(remote.end(), "5 144 0"); }).join();
    EXPECT_FALSE(machine.controller.from().is_open());
    EXPECT_EQ(client.ask({.command = 2}).result, RC_OK); // the thread that started it calls again
    EXPECT_EQ(test::taken_channels(), "");

    // Once that thread has ended, the next one has its turn.
    std::thread([&] { ASSERT_EQ(remote.start_upload(0x8002, "S0:PART;"), "ok"); }).join();
    ASSERT_EQ(cnc_fromgetstart(machine.handle(), 0, "PART"), RC_OK);
    EXPECT_EQ(client.close(), 0);
    EXPECT_TRUE(machine.controller.from().is_open());
    EXPECT_EQ(cnc_fromgetend(machine.handle()), RC_DATA);
}

// Somebody else may have the queue by then.
TEST_F(RemoteTransfers, AreLostWithTheThreadThatBeganThem)
{
    const u16 other = machine.handle();
    const std::string own = "%\nO1\nG0X1\n", others = "%\nO2\nG0X2\n%";
    std::thread([&] {
        ASSERT_EQ(remote.start_download(0, ""), "ok");
        EXPECT_EQ(remote.send(own), "ok");
    }).join();
    u32 count = others.size();
    ASSERT_EQ(cnc_dwnstart3(other, 0), RC_OK);
    ASSERT_EQ(cnc_download3(other, &count, others.data()), RC_OK);
    EXPECT_EQ(remote.send("G1Z-50\n"), "1 0 0");
    EXPECT_EQ(remote.end(), "1 0 0");
    EXPECT_EQ(remote.start_download(0, ""), "-1 1 0");
    EXPECT_EQ(cnc_dwnend3(other), RC_OK);
    EXPECT_EQ(machine.controller.programs, (std::map<u32, std::string>{{2, "O2\nG0X2\n"}}));

    std::thread([&] { ASSERT_EQ(remote.start_upload(0, "O2"), "ok"); }).join();
    EXPECT_EQ(remote.receive(), "failed: 1 0 0");

    machine.controller.from().files = {{"A", std::string(0x20000, 'A')}, {"B", std::string(0x20000, 'B')}};
    machine.controller.from().publish();
    std::thread([&] { ASSERT_EQ(remote.start_upload(0x8002, "0:A;"), "ok"); }).join();
    ASSERT_EQ(cnc_fromgetstart(other, 0, "B"), RC_OK);
    EXPECT_EQ(remote.receive(), "failed: 1 0 0");
    EXPECT_EQ(cnc_fromgetend(other), RC_DATA);

    auto& dnc = machine.controller.dnc();
    dnc.wait_for("//STORAGE/O12");
    std::thread([&] {
        ASSERT_EQ(remote.start_dnc(), "ok");
        EXPECT_EQ(remote.feed("G0X1\n"), "ok");
    }).join();
    machine.controller.serve();
    char program[64];
    ASSERT_EQ(cnc_dncstart2(other, program), RC_REJECTED) << "it ends the operation";
    dnc.wait_for("//STORAGE/O13");
    ASSERT_EQ(cnc_dncstart2(other, program), RC_OK);
    EXPECT_EQ(remote.feed("G1Z-50\n"), "1 0 0");
    EXPECT_EQ(cnc_dncend2(other, -1), RC_OK);
    EXPECT_EQ(dnc.text, "");
}

TEST_F(RemoteTransfers, ThatWereLostKeepNobodyFromTheQueueThatOthersHaveUsed)
{
    const u16 h = machine.handle();
    std::thread([&] { ASSERT_EQ(remote.start_download(0, ""), "ok"); }).join();
    const auto use_queue_of_writes = [] {
        const auto mutex = platform::NamedMutex::create(test::channel_name(2, 1));
        EXPECT_EQ(mutex.lock(0), platform::Lock::abandoned);
        mutex.release();
    };
    std::thread(use_queue_of_writes).join(); // as another program
    EXPECT_EQ(cnc_dwnstart3(h, 0), RC_OK);
}

TEST_F(RemoteTransfers, AreLostAlsoInTheMiddleOfACall)
{
    std::atomic<bool> has_begun = false, ends = false;
    std::thread first([&] {
        EXPECT_EQ(remote.start_download(0, ""), "ok");
        has_begun = true;
        while (!ends) std::this_thread::yield();
    });
    while (!has_begun) std::this_thread::yield();
    machine.at_next_sleep([&] {
        ends = true;
        first.join();
    });
    EXPECT_EQ(remote.send(std::string(1400, 'X')), "1 0 0");
}

// One thread may serve both sessions.
TEST_F(RemoteTransfers, ThatWereLostReleaseNoPathOfAnotherSession)
{
    constexpr u16 HOLDS_PATH = 57;
    machine.controller.set<u16>(153, 0, 1); // transfers have a queue of their own
    machine.controller.answer(0x21AA, {});
    Client other;
    ASSERT_GT(other.open(), 0);
    Transfers others{other};
    std::thread([&] { ASSERT_EQ(remote.start_download(HOLDS_PATH, ""), "ok"); }).join();
    ASSERT_EQ(others.start_download(HOLDS_PATH, ""), "ok");
    machine.posted();
    EXPECT_EQ(client.ask({.command = 2}).result, RC_OK);
    EXPECT_EQ(machine.controller.count(0x21AA), 0);
    EXPECT_EQ(others.send("%\nO2\n"), "ok");
    EXPECT_EQ(others.end(), "ok");
    EXPECT_EQ(machine.controller.count(0x21AA), 1);
    EXPECT_EQ(client.ask({.command = 2}).result, RC_OK);
    EXPECT_EQ(machine.controller.count(0x21AA), 2);
}

TEST(RemoteCardTransfers, BringProgramsWithoutAByteTooMany)
{
    test::Connected<test::CardMachine<>> machine;
    Transfers remote{machine.client};
    ASSERT_EQ(remote.start_upload(0, "N:" + test::CARD_FOLDER), "ok");
    EXPECT_EQ(remote.receive_all(), "%\nO0001(ONE) \nG0 \nX12\n \nM30\nO0012\nM99\n%");
    EXPECT_EQ(remote.receive(), "failed: 1 0 0");
}

TEST(RemoteCardTransfers, EndAgainOnceTheControllerIsNoLongerBusy)
{
    test::Connected<test::CardMachine<>> machine;
    Transfers remote{machine.client};
    machine.controller.set<u16>(153, 0, 1); // transfers have a queue of their own
    ASSERT_EQ(remote.start_download(0, "N:" + test::CARD_FOLDER), "ok");
    EXPECT_EQ(remote.send("%\nO5\n" + std::string(50000, '\n')), "ok");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(remote.send(std::string(50000, '\n')), "ok"); // O5 is open now
    {
        const test::RunningWrite write(machine.handle());
        EXPECT_EQ(remote.end(), "-1 0 0");
        EXPECT_EQ(remote.end(), "-1 0 0");
    }
    EXPECT_EQ(machine.client.ask({.command = 2, .path = 2}).result, RC_OK);
    EXPECT_EQ(remote.end(), "ok");
    EXPECT_EQ(remote.end(), "1 0 0");
}

TEST(RemoteCardTransfers, KeepNothingElseFromBeingGivenBack)
{
    test::Connected<test::CardMachine<>> machine;
    Transfers remote{machine.client};
    machine.controller.answer(0x0051, {});
    machine.controller.answer(0x207B, simulator::refused(RC_BUSY)); // half a program can't be deleted
    ASSERT_EQ(remote.start_download(0, "N:" + test::CARD_FOLDER), "ok");
    EXPECT_EQ(remote.send("%\nO5\n" + std::string(50000, '\n')), "ok");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(remote.send(std::string(50000, '\n')), "ok");
    EXPECT_EQ(machine.client.ask({.command = 103}).result, RC_OK); // stops the histories
    machine.posted();
    EXPECT_EQ(machine.client.close(), 0);
    EXPECT_TRUE(machine.posted().ends_with("0051(1)"));
}

// The thread that began to send it goes on with something else.
TEST(RemoteCardTransfers, LeaveNoHalfProgramWhenAnotherThreadClosesTheSession)
{
    test::Connected<test::CardMachine<>> machine;
    Transfers remote{machine.client};
    const u16 h = machine.handle();
    ASSERT_EQ(remote.start_download(0, "N:" + test::CARD_FOLDER), "ok");
    EXPECT_EQ(remote.send("%\nO5\n" + std::string(50000, '\n')), "ok");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(remote.send(std::string(50000, '\n')), "ok");
    std::atomic<bool> closed = false;
    std::atomic<u32> calls = 0;
    // Waiting takes no time: each sleep lets this thread make a whole call first.
    std::function<void()> let_call = [&, caller = std::this_thread::get_id()] {
        if (closed) return;
        machine.at_next_sleep(let_call);
        if (std::this_thread::get_id() == caller) return;
        for (const u32 before = calls; calls - before < 2;) std::this_thread::yield();
    };
    machine.at_next_sleep(let_call);
    std::thread other([&] {
        EXPECT_EQ(machine.client.close(), 0);
        closed = true;
    });
    u16 path, paths;
    for (; !closed; ++calls) EXPECT_EQ(cnc_getpath(h, &path, &paths), RC_OK);
    other.join();
    EXPECT_EQ(machine.controller.count(0x207B), 1);
}

TEST(RemoteCardTransfers, AreNotMixedWithWaves)
{
    test::Connected<test::CardMachine<>> machine;
    Transfers remote{machine.client};
    machine.controller.on(0x308E, simulator::stream_of("wave"));
    ASSERT_EQ(remote.start_download(0, "N:" + test::CARD_FOLDER), "ok");
    EXPECT_EQ(remote.send("%\nO5\nM30\n%"), "ok");
    EXPECT_EQ(machine.client.ask(start_wave).result, RC_BUSY);
    EXPECT_EQ(remote.end(), "ok");
    ASSERT_EQ(machine.client.ask(start_wave).result, RC_OK);
    EXPECT_EQ(remote.start_download(0, "N:" + test::CARD_FOLDER), "-1 0 0");
}

TEST_F(RemoteTransfers, TellWhenAnUploadBreaks)
{
    machine.controller.on(0x200F, [](KernelQueueEntry& entry) -> std::optional<Answer> {
        const std::string half = "O1\nG0";
        if (stream_state(entry) == StreamState::not_yet) {
            entry.ring_read = entry.ring_write = 0;
            publish(entry.stream_state, i16{1});
            stream_ring_write(entry, std::as_bytes(std::span(half)));
            return {};
        }
        return Answer{.status = 5};
    });
    ASSERT_EQ(remote.start_upload(0, ""), "ok");
    EXPECT_EQ(remote.receive(), "failed: -6 0 0");
    EXPECT_EQ(remote.more, 0);
    EXPECT_EQ(remote.end(), "1 0 0");
}

// Nothing more comes, and the controller ends the upload as if it were complete.
TEST_F(RemoteTransfers, TellThatAnUploadStopped)
{
    machine.controller.on(0x200F, [](KernelQueueEntry& entry) {
        const bool begins = stream_state(entry) == StreamState::not_yet;
        const std::optional<Answer> answer = test::open_stream(entry);
        if (begins) stream_ring_write(entry, std::as_bytes(std::span("O1\nG0", 5)));
        return answer;
    });
    HandleRecord& record = static_cast<EthWorkArea*>(client.area())->session.record;
    record.options[LIBOPT_REQUEST_TIMING] = record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    ASSERT_EQ(remote.start_upload(0, ""), "ok");
    EXPECT_EQ(remote.receive(), "failed: " + std::to_string(RC_TIMEOUT) + " 0 0");
    EXPECT_EQ(remote.more, 0);
    EXPECT_EQ(remote.end(), "1 0 0");
}

TEST_F(RemoteTransfers, MayTakeLongerThanATimeoutWhileTheyMove)
{
    u32 taken = 0;
    machine.controller.on(0x2011, [&](KernelQueueEntry& entry) {
        const std::optional<Answer> answer = test::open_stream(entry);
        std::byte piece[20]; // in a millisecond
        if (taken < 60000) taken += stream_ring_read(entry, piece);
        return answer;
    });
    HandleRecord& record = static_cast<EthWorkArea*>(client.area())->session.record;
    record.options[LIBOPT_REQUEST_TIMING] = record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    ASSERT_EQ(remote.start_download(0, ""), "ok");
    EXPECT_EQ(remote.send(std::string(60000, 'X')), "ok");
    EXPECT_EQ(remote.send(std::string(2000, 'X')), "22 0 0");
}

TEST_F(RemoteTransfers, LeaveNoHalfProgramWhenTheControllerStandsStill)
{
    machine.controller.programs = {{8, "O8\nG0X1\nM30\n"}};
    HandleRecord& record = static_cast<EthWorkArea*>(client.area())->session.record;
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    for (const auto& [seconds, told] : {std::pair{2, "22 0 0"}, {0, "-1 0 0"}}) {
        record.options[LIBOPT_REQUEST_TIMEOUT] = seconds;
        ASSERT_EQ(remote.start_download(0, ""), "ok");
        EXPECT_EQ(remote.send("%\nO8\nG1Z-20\n"), "ok");
        machine.controller.hangs = true;
        EXPECT_EQ(remote.send(std::string(2000, 'X')), told);
        machine.controller.hangs = false;
        machine.controller.serve();
        EXPECT_EQ(machine.controller.programs[8], "O8\nG0X1\nM30\n");
        EXPECT_EQ(remote.end(), "1 0 0");
    }
}

TEST_F(RemoteTransfers, AreOverWhateverTheirEndAnswers)
{
    machine.controller.on(0x2011, [](KernelQueueEntry& entry) {
        const std::optional<Answer> answer = test::open_stream(entry);
        return answer ? std::optional(simulator::refused(RC_PROTECTED)) : answer;
    });
    ASSERT_EQ(remote.start_download(0, ""), "ok");
    EXPECT_EQ(remote.send("%\nO8\n"), "ok");
    EXPECT_EQ(remote.end(), "7 0 0");
    EXPECT_EQ(remote.end(), "1 0 0");
    EXPECT_EQ(remote.send("M30"), "1 0 0");
    EXPECT_EQ(remote.start_upload(0, ""), "ok");
}

TEST_F(RemoteTransfers, LeaveNothingTakenWhenTheSessionIsClosed)
{
    for (const bool upload : {false, true}) {
        ASSERT_EQ(upload ? remote.start_upload(0, "") : remote.start_download(0, "", 2), "ok");
        EXPECT_EQ(client.close(), 0);
        EXPECT_EQ(cnc_upstart3(machine.handle(), 0, -9999, 0), RC_OK);
        EXPECT_EQ(cnc_upend3(machine.handle()), RC_OK);
        ASSERT_GT(client.open(), 0);
        EXPECT_EQ(remote.end(), "1 0 0");
    }
}

TEST_F(RemoteTransfers, MayBeAborted)
{
    machine.controller.programs = {{7, program_text()}};
    ASSERT_EQ(remote.start_upload(0, ""), "ok");
    EXPECT_EQ(remote.receive().size(), 1450u);
    EXPECT_EQ(remote.end(eth_abortupload), "ok");
    ASSERT_EQ(remote.start_download(0, ""), "ok");
    EXPECT_EQ(remote.send("%\nO8\n"), "ok");
    EXPECT_EQ(remote.end(eth_abortdownload), "ok");
    EXPECT_EQ(machine.controller.programs[8], "O8\n"); // it is closed like any other
}

TEST_F(RemoteTransfers, FeedARunningProgram)
{
    simulator::Dnc& dnc = machine.controller.dnc();
    const std::string program = program_text();
    EXPECT_EQ(remote.start_dnc(), "13 0 0"); // nobody waits for it
    EXPECT_EQ(remote.feed("M30"), "1 0 0");
    for (const bool abort : {false, true}) {
        dnc.wait_for("//STORAGE/O12");
        ASSERT_EQ(remote.start_dnc(), "ok");
        EXPECT_STREQ(remote.program, "//STORAGE/O12");
        EXPECT_EQ(remote.start_download(0, ""), "-1 0 0");
        for (std::size_t sent = 0; sent < program.size(); sent += 1400)
            EXPECT_EQ(remote.feed(program.substr(sent, 1400)), "ok"); // more than the ring holds
        EXPECT_EQ(remote.end_dnc(abort), "ok");
        while (dnc.end_code == 0) machine.controller.serve();
        EXPECT_EQ(std::exchange(dnc.end_code, i16{0}), abort ? -0x8000 : -1);
        if (!abort) {
            EXPECT_EQ(dnc.text, program);
        }
        EXPECT_EQ(remote.end_dnc(), "1 0 0");
    }
    dnc.wait_for("O12");
    ASSERT_EQ(remote.start_dnc(), "ok");
    dnc.abort();
    EXPECT_EQ(remote.feed("M30"), "0 0 0"); // it ended well, but the text was not taken
    EXPECT_EQ(remote.end_dnc(), "1 0 0");
}

TEST_F(RemoteTransfers, NeverGoOnWithTheProgramOfAClosedSession)
{
    simulator::Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    ASSERT_EQ(remote.start_dnc(), "ok");
    EXPECT_EQ(remote.feed("G0Z1"), "ok");
    EXPECT_EQ(client.close(), 0);
    machine.controller.serve();
    EXPECT_EQ(dnc.header().state, DNC_WAITS);
    client.prepare();
    ASSERT_GT(client.open(), 0);
    EXPECT_EQ(remote.start_dnc(), "13 0 0");
    machine.controller.serve();
    EXPECT_EQ(dnc.end_code, DNC_ABORTED);
    dnc.wait_for("O12");
    EXPECT_EQ(remote.start_dnc(), "ok");
}

// The machine cuts as long as it needs.
TEST_F(RemoteTransfers, FeedAProgramWithoutATimeout)
{
    simulator::Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    ASSERT_EQ(remote.start_dnc(), "ok");
    HandleRecord& record = static_cast<EthWorkArea*>(client.area())->session.record;
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    const std::string program(0xFFFF, 'X'); // takes more than a second
    EXPECT_EQ(remote.feed(program), "ok");
    EXPECT_EQ(remote.end_dnc(), "ok");
    while (dnc.end_code == 0) machine.controller.serve();
    EXPECT_EQ(dnc.text, program);
}

// The operator starts again while a segment waits: its rest isn't for the new operation.
TEST_F(RemoteTransfers, NeverGoOnWithAProgramAfterAReset)
{
    simulator::Dnc& dnc = machine.controller.dnc();
    machine.controller.set<u16>(314, 0, 3, 4);
    dnc.wait_for("O12");
    ASSERT_EQ(remote.start_dnc(), "ok");
    machine.at_next_sleep([&] {
        machine.controller.set<u16>(314, 0, 3, 5);
        dnc.indices().read = dnc.indices().write;
    });
    EXPECT_EQ(remote.feed(program_text()), "0 0 0");
    EXPECT_EQ(remote.end_dnc(), "1 0 0");
}

TEST(RemoteTransfersInVain, EndWithTheSimulator)
{
    test::MortalMachine machine;
    Client client;
    Transfers remote{client};
    machine.handle();
    ASSERT_GT(client.open(), 0);
    machine.controller.dnc().wait_for("O12");
    ASSERT_EQ(remote.start_dnc(), "ok");
    machine.at_next_sleep([&] { machine.kill(); });
    EXPECT_EQ(remote.feed(std::string(2000, 'X')), "-9 0 0");
}
