#include <kalep/devices.h>

#include <cstring>
#include <functional>
#include <thread>

#include "core/handle/path.h"
#include "core/link/queue_marks.h"
#include "support/busy.h"
#include "support/channels.h"
#include "support/mortal_machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

constexpr u16 MODE = 153; // symbol: whether the controller has the extended commands

struct Devices : testing::Test {
    Machine machine;
    u16 h = machine.handle();
    simulator::Controller& controller = machine.controller;
    i16 status = -100;

    void answer(std::initializer_list<u16> commands)
    {
        for (const u16 command : commands) controller.answer(command, {});
    }
};

// A handle that reads several files closes, maybe while the controller still reads.
struct LeftDevices : Devices {
    const std::string hold = "21AA(path 2)", release = "21AA(1, path 2)";
    const std::string read = "307C(0, 0, 5, type 4) <A>,\"B\" 00";
    char folder[246], file[244];

    void read_and_close(bool done)
    {
        controller.set_parameters({{11364, simulator::BYTE, {0x80}}});
        answer({0x21AA, 0x305C, 0x307C});
        u16 reader;
        ASSERT_EQ(cnc_allclibhndl2(0, &reader), RC_OK);
        EXPECT_EQ(cnc_pdf_read_start(reader, 0, "B", "A", 0), RC_OK);
        if (done) {
            controller.serve();
            EXPECT_EQ(cnc_pdf_read_poll(reader, &status, folder, file), RC_OK);
        }
        machine.posted();
        machine.expect(cnc_freelibhndl(reader), done ? release : "");
    }
};

} // namespace

TEST_F(Devices, GetDataByTheirTypes)
{
    const struct {
        bool extended, punches;
        i16 type;
        const char* request; // none: the type is refused
    } rows[] = {
        {false, true, 27, "20C2(27, 0, 1, type 4) DEV 00"},
        {false, false, 27, ""},
        {false, true, 0, ""},
        {false, false, 2, "20A2(0, 0, 1, type 4) DEV 00"},
        {true, true, 0, "3073(0, 0, 1, type 4) DEV 00"},
        {true, false, 2, "301D(0, 0, 1, flags 40, type 4) DEV 00"},
        {true, false, 4, "3021(0, 0, 1, flags 40, type 4) DEV 00"},
        {true, true, 78, "3073(78, 1, 1, type 4) DEV 00"},
        {true, true, 7, "3027(1, 0, 1, type 4) DEV 00"},
        {true, true, 55, "3070(2, 0, 1, type 4) DEV 00"},
        {true, false, 16, "301F(16, 0, 1, flags 40, type 4) DEV 00"},
        {true, false, 44, "3074(44, 0, 1, type 4) DEV 00"},
    };
    machine.record().options[OPTION_WRITE_FLAG] = 1;
    controller.answer_unknown({});
    for (const auto& [extended, punches, type, request] : rows) {
        controller.set<u16>(MODE, 0, extended);
        machine.expect((punches ? cnc_punch_data : cnc_read_data)(h, type, "DEV"), request,
                       *request ? RC_OK : RC_ATTRIBUTE);
    }

    EXPECT_EQ(cnc_end_async_data_punch(h, 1, &status), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_start_async_data_punch(h, 0, "DEV"), RC_OK);
    EXPECT_EQ(cnc_start_async_data_punch(h, 0, "DEV"), RC_BUSY);
    controller.serve();
    EXPECT_EQ(cnc_end_async_data_punch(h, 0, &status), RC_OK);
    EXPECT_EQ(status, RC_OK);

    controller.answer(0x3066, answer_of<u32>({7, 8}));
    machine.posted();
    machine.expect(cnc_punch_data_start(h, 5, 1, 2, std::string(235, 'A').c_str()), "", RC_DATA); // never cut
    EXPECT_EQ(cnc_punch_data_start(h, 5, 1, 2, "BLOCK"), RC_OK);
    controller.serve();
    u32 value1 = 0, value2 = 0;
    EXPECT_EQ(cnc_punch_data_end(h, &value1, &value2, &status), RC_OK);
    EXPECT_EQ(value2, 8u);
    EXPECT_EQ(machine.posted("2*u32 t234 6*x8"_record), "3066(5, 0, 1) 1 2 BLOCK");
}

TEST_F(Devices, HaveARequestForEachTypeOfData)
{
    const struct {
        i16 type;
        std::string punches[2], reads[2]; // the older one and the extended one; empty: refused
    } rows[] = {
        {1, {"20A5(1)", "3020(1)"}, {"20A4(1)", "301F(1)"}},
        {2, {"20A3(0)", "301E(0)"}, {"20A2(0)", "301D(0)"}},
        {3, {"20A9(0)", "3024(0)"}, {"20A8(0)", "3023(0)"}},
        {4, {"20A7(0)", "3022(0)"}, {"20A6(0)", "3021(0)"}},
        {5, {"20AB(0)", "3026(0)"}, {"20AA(0)", "3025(0)"}},
        {7, {"20AC(0)", "3027(1)"}, {"", "3074(7)"}},
        {8, {"20AD(0)", "3028(0)"}, {"2133(0)", "3042(0)"}},
        {10, {"2139(0)", "3046(0)"}, {"2138(0)", "3045(0)"}},
        {11, {"20A5(11)", "3020(11)"}, {"20A4(11)", "301F(11)"}},
        {12, {"20C2(12)", "302A(12)"}, {"20C1(12)", "3029(12)"}},
        {15, {"20C2(15)", "302A(15)"}, {"20C1(15)", "3029(15)"}},
        {17, {"20E1(0)", "302E(0)"}, {"20E0(0)", "302D(0)"}},
        {18, {"20EA(0)", "3030(0)"}, {"20E9(0)", "3074(18)"}},
        {21, {"20C2(21)", "302A(21)"}, {"20C1(21)", "3029(21)"}},
        {22, {"2102(0)", "303A(0)"}, {"2101(0)", "3039(0)"}},
        {23, {"20EC(0)", "3031(0)"}, {"", "3074(23)"}},
        {24, {"210E(0)", "303E(0)"}, {"210D(0)", "303D(0)"}},
        {26, {"20C2(26)", "302A(26)"}, {"20C1(26)", "3029(26)"}},
        {27, {"20C2(27)", "302A(27)"}, {"", "3074(27)"}},
        {28, {"20C2(28)", "302A(28)"}, {"", "3074(28)"}},
        {29, {"2127(0)", "303F(0)"}, {"", "3074(29)"}},
        {30, {"2131(0)", "3040(0)"}, {"", "3074(30)"}},
        {31, {"20A5(31)", "3020(31)"}, {"20A4(31)", "301F(31)"}},
        {32, {"2137(0)", "3044(0)"}, {"", "3074(32)"}},
        {33, {"213B(0)", "3048(0)"}, {"213A(0)", "3047(0)"}},
        {34, {"2151(0)", "304A(0)"}, {"2150(0)", "3049(0)"}},
        {35, {"213E(0)", "304B(0)"}, {"213F(0)", "304C(0)"}},
        {36, {"215C(0)", "3052(0)"}, {"215B(0)", "3051(0)"}},
        {42, {"20C2(42)", "302A(42)"}, {"20C1(42)", "3029(42)"}},
        {43, {"", "3055(0)"}, {"", "3054(0)"}},
        {44, {"", "3059(0)"}, {"", "3074(44)"}},
        {45, {"", "3073(45)"}, {"", "3058(0)"}},
        {46, {"", "305D(0)"}, {"", "305E(0)"}},
        {47, {"", "305F(0)"}, {"", "3060(0)"}},
        {48, {"", "3064(0)"}, {"", "3065(0)"}},
        {49, {"", "3062(0)"}, {"", "3063(0)"}},
        {53, {"", "3070(0)"}, {"", "3074(53)"}},
        {54, {"", "3070(1)"}, {"", "3074(54)"}},
        {55, {"", "3070(2)"}, {"", "3074(55)"}},
        {56, {"", "306E(0)"}, {"", "3074(56)"}},
        {62, {"20C2(62)", "302A(62)"}, {"20C1(62)", "3029(62)"}},
        {69, {"", "3079(0)"}, {"", "307A(0)"}},
        {72, {"", "307D(0)"}, {"", "3074(72)"}},
        {73, {"", "3075(0)"}, {"", "3074(73)"}},
        {99, {"", "3093(2)"}, {"", "3074(99)"}},
    };
    controller.answer_unknown({});
    for (const auto& row : rows)
        for (const bool extended : {false, true}) {
            controller.set<u16>(MODE, 0, extended);
            const auto expect = [&](auto call, std::string request) {
                if (!request.empty()) request.replace(request.size() - 1, 1, ", 0, 1, type 4) DEV 00");
                machine.expect(call(h, row.type, "DEV"), request, request.empty() ? RC_ATTRIBUTE : RC_OK);
            };
            expect(cnc_punch_data, row.punches[extended]);
            expect(cnc_read_data, row.reads[extended]);
        }
}

TEST_F(Devices, GetPrograms)
{
    answer({0x209D, 0x209E, 0x209F, 0x20A1, 0x20EF, 0x3056, 0x3057, 0x305B});
    for (const u16 command : {0x20A0, 0x20F0}) controller.answer(command, answer_of<char>({'O', '1', '2'}));
    char name[256];
    machine.expect(cnc_punch_prog(h, 12), "209D(12, 0, 1, type 4) 00");
    machine.expect(cnc_punch_prog_bg(h, 12), "209D(12, 1, 1, type 4) 00");
    machine.expect(cnc_punch_prog2_bg(h, 0xFFFFFFFF, "DEV"), "209E(0, 1, 1, type 4) DEV 00");
    machine.expect(cnc_punch_prog2(h, 12, ""), "", RC_DATA);
    machine.expect(cnc_read_prog(h, 12), "20A0(12, 0, 1, type 4) 00");
    machine.expect(cnc_read_prog(h, 0xFFFFFFFF), "20A1(0, 0, 1, type 4) 00");
    machine.expect(cnc_read_prog2(h, 12, "DEV"), "20A0(12, 0, 1, type 4) DEV 00");
    machine.expect(cnc_read_prog2(h, 12, ""), "", RC_DATA);
    const std::pair<std::function<i16()>, const char*> named[] = {
        {[&] { return cnc_read_prog_bg(h, 12, name); }, "20A0(12, 1, 1, type 4) 00"},
        {[&] { return cnc_read_prog2_bg(h, 12, "DEV", name); }, "20A0(12, 1, 1, type 4) DEV 00"},
        {[&] { return cnc_read_prog3_bg(h, "A", "B", name); }, "20F0(0, 1, 1, type 4) <A>\"B\" 00"},
    };
    for (const auto& [read, request] : named) {
        std::strcpy(name, "old");
        machine.expect(read(), request);
        EXPECT_STREQ(name, "O12");
    }

    machine.expect(cnc_punch_prog3_bg(h, "O10,O20", "DEV"), "209F(10, 20, 1, flags 20, type 4) DEV 00");
    for (const char* range : {"O20,O10", "O123456789,O20", "O0,O5", "O1,Ox"}) {
        machine.record().detail_error = 0;
        machine.expect(cnc_punch_prog3(h, range, "DEV"), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, 1) << range;
    }
    machine.expect(cnc_punch_prog3(h, "//A/O12", "DEV"), "20EF(0, 0, 1, type 4) //A/O12,\"DEV\" 00");
    machine.expect(cnc_punch_prog3(h, nullptr, "DEV"), "209E(0, 0, 1, type 4) DEV 00");
    machine.expect(cnc_punch_prog3(h, "", "DEV"), "20EF(0, 0, 1, type 4) \"DEV\" 00"); // not all
    machine.expect(cnc_read_prog3(h, "A", "B"), "20F0(0, 0, 1, type 4) <A>\"B\" 00");

    // A name that were cut could be that of another file.
    const std::string longer(600, 'A');
    machine.expect(cnc_punch_prog3(h, nullptr, longer.c_str()), "209E(0, 0, 1, type 4) " + longer + " 00");
    for (const auto read : {cnc_read_prog3, cnc_verify_prog}) {
        machine.expect(read(h, longer.c_str(), "B"), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, 1);
        machine.expect(read(h, "A", longer.c_str()), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, 2);
    }

    char folder[] = "A";
    machine.expect(cnc_verify_prog(h, folder, "B"), "3057(0, 0, 1, type 4) <A>\"B\" 00");
    machine.expect(cnc_verify_prog_bg(h, folder, "B"), "3057(0, 1, 1, type 4) <A>\"B\" 00");
    machine.expect(cnc_verify_prog(h, folder, ""), "3056(0, 0, 1, type 4) 00");
    EXPECT_STREQ(folder, "A");
    machine.expect(cnc_pdf_punch_bg(h, 2, "A", "B"), "305B(2, 1, type 4) <A>,\"B\" 00");
    machine.expect(cnc_pdf_punch(h, 3, "A", "B"), "", RC_ATTRIBUTE);
    machine.expect(cnc_pdf_punch(h, 2, "A", std::string(235, 'B').c_str()), "", RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 2);

    controller.set<u16>(MODE, 0, 1);
    answer({0x3018, 0x301A, 0x301B, 0x301C, 0x3034, 0x3035});
    machine.expect(cnc_punch_prog(h, 12), "3018(12, 0, 1, type 4) 00");
    machine.expect(cnc_punch_prog3(h, "O10,O20", "DEV"), "301A(10, 20, 1, type 4) DEV 00");
    machine.expect(cnc_punch_prog3(h, "//A/O12", "DEV"), "3034(0, 0, 1, type 4) //A/O12,\"DEV\" 00");
    machine.expect(cnc_read_prog(h, 12), "301B(12, 0, 1, type 4) 00");
    machine.expect(cnc_read_prog(h, 0xFFFFFFFF), "301C(0, 0, 1, type 4) 00");
    machine.expect(cnc_read_prog3(h, "A", "B"), "3035(0, 0, 1, type 4) <A>\"B\" 00");
}

TEST_F(Devices, AreNotWaitedForWhereWanted)
{
    char name[256] = "old";
    const struct {
        const char* request;
        std::function<i16()> start, end;
    } rows[] = {
        {"20A2(0, 0, 1, type 4) DEV 00", [&] { return cnc_start_async_data_read(h, 2, "DEV"); },
         [&] { return cnc_end_async_data_read(h, 2, &status); }},
        {"209F(10, 20, 1, type 4) DEV 00", [&] { return cnc_start_async_punch_prog3(h, "O10,O20", "DEV"); },
         [&] { return cnc_end_async_punch_prog3(h, "O10,O20", &status); }},
        {"209E(0, 1, 1, type 4) DEV 00", [&] { return cnc_start_async_punch_prog3_bg(h, nullptr, "DEV"); },
         [&] { return cnc_end_async_punch_prog3_bg(h, nullptr, &status); }},
        {"20A1(0, 0, 1, type 4) DEV 00", [&] { return cnc_start_async_read_prog3(h, nullptr, "DEV"); },
         [&] { return cnc_end_async_read_prog3(h, nullptr, &status); }},
        {"20F0(0, 1, 1, type 4) <A>,\"B\" 00", [&] { return cnc_start_async_read_prog3_bg(h, "A", "B"); },
         [&] { return cnc_end_async_read_prog3_bg(h, "A", name, &status); }},
        {"305B(1, type 4) <A>,\"B\" 00", [&] { return cnc_start_async_pdf_punch(h, 1, "A", "B"); },
         [&] { return cnc_end_async_pdf_punch(h, &status); }},
    };
    answer({0x20A2, 0x209F, 0x209E, 0x20A1, 0x305B});
    controller.answer(0x20F0, answer_of<char>({'O', '1', '2'}));
    for (const auto& [request, start, end] : rows) {
        SCOPED_TRACE(request);
        status = -100;
        EXPECT_EQ(end(), RC_NOT_AVAILABLE);
        EXPECT_EQ(start(), RC_OK);
        EXPECT_EQ(end(), RC_BUSY);
        controller.serve();
        machine.expect(end(), request);
        EXPECT_EQ(status, RC_OK);
    }
    EXPECT_STREQ(name, "O12");
}

TEST_F(Devices, StopTransfersOfPrograms)
{
    controller.set<u16>(MODE, 0, 1);
    answer({0x3019, 0x3027, 0x0072});
    machine.expect(cnc_stop_async_read_punch(h), "", RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_start_async_punch_prog3(h, nullptr, "DEV"), RC_OK);
    machine.expect(cnc_stop_async_read_punch(h), "0072(); 3019(0, 0, 1, type 4) DEV 00");
    EXPECT_EQ(cnc_end_async_punch_prog3(h, nullptr, &status), RC_OK);

    EXPECT_EQ(cnc_start_async_punch_prog3(h, nullptr, "DEV"), RC_OK);
    controller.serve();
    unmark_queue(0, 0, 3); // another program has taken the job away, and may have one of its own there
    machine.expect(cnc_stop_async_read_punch(h), "3019(0, 0, 1, type 4) DEV 00", RC_NOT_AVAILABLE);

    EXPECT_EQ(cnc_start_async_data_punch(h, 7, "DEV"), RC_OK); // not a program
    machine.expect(cnc_stop_async_read_punch(h), "", RC_NOT_AVAILABLE);
    controller.serve();
    EXPECT_EQ(cnc_end_async_data_punch(h, 7, &status), RC_OK);
}

TEST_F(Devices, HoldTheOtherPathsMeanwhile)
{
    const std::string hold = "21AA(path 2)", read = "305C(type 4) <A>,\"B\" 00", release = "21AA(1, path 2)";
    const std::string whole = hold + "; " + read + "; " + release;
    answer({0x21AA, 0x305C, 0x307C});
    machine.expect(cnc_pdf_read(h, "A", "B"), whole);
    machine.expect(cnc_pdf_read_bg(h, "A", "B"), hold + "; 305C(0, 1, type 4) <A>,\"B\" 00; " + release);
    controller.answer(0x305C, simulator::refused(RC_REJECTED));
    machine.expect(cnc_pdf_read(h, "A", "B"), whole, RC_REJECTED);

    // Until the end of a read that is only started, whoever ends it and whatever is tried meanwhile.
    EXPECT_EQ(cnc_start_async_pdf_read(h, "A", "B"), RC_OK);
    const u16 other = machine.open();
    EXPECT_EQ(cnc_setpath(other, 2), RC_OK);
    EXPECT_EQ(cnc_start_async_pdf_read(other, "A", "B"), RC_BUSY);
    EXPECT_EQ(cnc_pdf_read_start(other, 0, "B", "A", 0), RC_BUSY);
    EXPECT_EQ(cnc_pdf_read_end(other), RC_NOT_AVAILABLE);
    controller.serve();
    EXPECT_EQ(machine.posted(), read);
    machine.expect(cnc_end_async_pdf_read(other, &status), release);
    EXPECT_EQ(status, RC_REJECTED);
    machine.expect(cnc_end_async_pdf_read(h, &status), "", RC_NOT_AVAILABLE);
}

TEST(Folders, AreReadWhileAllOtherPathsAreHeld)
{
    Machine machine({.paths = 3});
    const u16 h = machine.handle();
    for (const u16 command : {0x21AA, 0x305C}) machine.controller.answer(command, {});
    ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
    machine.expect(cnc_pdf_read(h, "A", "B"), "21AA(); 21AA(path 3); 305C(path 2, type 4) <A>,\"B\" 00; "
                                              "21AA(1); 21AA(1, path 3)");
}

// The queue that tells the other paths may be busy.
TEST_F(Devices, HoldTheOtherPathsOnceTheyCanBeTold)
{
    const std::string hold = "21AA(path 2)", read = "305C(type 4) <A>,\"B\" 00", release = "21AA(1, path 2)";
    answer({0x21AA, 0x20A3, 0x305C});
    const u16 other = machine.open();
    const auto occupy = [this, other] { EXPECT_EQ(cnc_start_async_data_punch(other, 2, "DEV"), RC_OK); };
    const auto free = [this, other] {
        controller.serve();
        EXPECT_EQ(cnc_end_async_data_punch(other, 2, &status), RC_OK);
    };
    occupy();
    EXPECT_EQ(cnc_pdf_read(h, "A", "B"), RC_BUSY);
    free();
    machine.posted();
    machine.expect(cnc_pdf_read(h, "A", "B"), hold + "; " + read + "; " + release);

    // While they are held: a short time is waited for, and a long one is made up for.
    for (const bool for_long : {false, true}) {
        EXPECT_EQ(cnc_start_async_pdf_read(h, "A", "B"), RC_OK);
        occupy();
        controller.serve();
        machine.posted();
        if (!for_long) machine.at_next_sleep(free);
        machine.expect(cnc_end_async_pdf_read(h, &status), for_long ? "" : release);
        EXPECT_EQ(status, for_long ? RC_BUSY : RC_OK);
    }
    free();
    machine.expect(cnc_end_async_pdf_read(h, &status), release, RC_NOT_AVAILABLE);
    machine.expect(cnc_end_async_pdf_read(h, &status), "", RC_NOT_AVAILABLE);
}

// Their end keeps the queue until the other paths are released: the next read may begin at once.
TEST_F(Devices, EndAlsoWhileAnotherHandleLooksAtThem)
{
    answer({0x21AA, 0x305C});
    EXPECT_EQ(cnc_start_async_pdf_read(h, "A", "B"), RC_OK);
    controller.serve();
    test::Holder other(0, 3);
    std::thread later([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        other.release();
    });
    EXPECT_EQ(cnc_end_async_pdf_read(h, &status), RC_OK);
    later.join();
}

TEST_F(Devices, HoldNoPathWhoseReleaseTookTooLong)
{
    answer({0x21AA, 0x305C});
    u16 other;
    ASSERT_EQ(cnc_allclibhndl2(0, &other), RC_OK);
    HandleRecord& record = *get_handle_record(other);
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    EXPECT_EQ(cnc_start_async_pdf_read(other, "A", "B"), RC_OK);
    controller.serve();
    controller.answer(0x21AA, {.silent = true});
    EXPECT_EQ(cnc_end_async_pdf_read(other, &status), RC_OK);
    EXPECT_EQ(status, RC_TIMEOUT);
    answer({0x21AA});
    machine.posted();
    machine.expect(cnc_freelibhndl(other), "21AA(1, path 2)");
}

TEST_F(Devices, ReleaseAPathThatIsHeldLate)
{
    controller.on(0x21AA,
                  [](const KernelQueueEntry& entry) { return simulator::Answer{.silent = entry.arg1 == 0}; });
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    for (const auto& [seconds, result] : {std::pair(1, RC_TIMEOUT), {0, RC_BUSY}}) {
        machine.record().options[LIBOPT_REQUEST_TIMEOUT] = seconds;
        machine.expect(cnc_pdf_read(h, "A", "B"), "21AA(path 2); 21AA(1, path 2)", result);
    }
}

// The controller goes on with the read of a handle that has closed: whoever collects it releases the paths.
TEST_F(Devices, HoldTheOtherPathsAlsoAfterTheHandleHasClosed)
{
    answer({0x21AA, 0x305C});
    const auto read_and_close = [](bool frees) {
        std::thread([=] {
            u16 other;
            ASSERT_EQ(cnc_allclibhndl2(0, &other), RC_OK);
            EXPECT_EQ(cnc_start_async_pdf_read(other, "A", "B"), RC_OK);
            if (frees) {
                EXPECT_EQ(cnc_freelibhndl(other), RC_OK);
            }
        }).join();
    };
    for (const bool frees : {true, false}) {
        read_and_close(frees);
        controller.serve();
        EXPECT_EQ(machine.posted(), "21AA(path 2); 305C(type 4) <A>,\"B\" 00");
        machine.expect(cnc_end_async_pdf_read(h, &status), "21AA(1, path 2)");
    }
}

TEST_F(Devices, AreNotWaitedForOnceForEachPath)
{
    controller.answer(0x21AA, simulator::refused(RC_BUSY));
    bool(&holds)[MAX_PATHS] = machine.record().node_work_area->folder_reading.holds;
    holds[0] = holds[1] = true;
    const u32 before = platform::ticks();
    EXPECT_EQ(cnc_pdf_read(h, "A", "B"), RC_BUSY);
    EXPECT_LT(platform::ticks() - before, 2500u);
    answer({0x21AA});
    machine.posted();
    {
        const test::Holder other(0, 3); // reads by now, and holds them itself
        machine.expect(cnc_setpath(h, 1), "");
    }
    machine.expect(cnc_setpath(h, 1), "21AA(1); 21AA(1, path 2)");
}

TEST(LastDevices, HoldNothingWhenNobodyCanCollectTheRead)
{
    const std::function<i16(u16)> reads[] = {
        [](u16 handle) { return cnc_start_async_pdf_read(handle, "A", "B"); },
        [](u16 handle) { return cnc_pdf_read_start(handle, 0, "B", "A", 0); },
    };
    Machine machine;
    machine.controller.set_parameters({{11364, simulator::BYTE, {0x80}}});
    machine.controller.answer(0x21AA, {});
    for (const u16 command : {0x305C, 0x307C}) machine.controller.answer(command, {.silent = true});
    for (const auto& read : reads)
        for (const bool hangs : {false, true}) {
            u16 handle;
            ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
            EXPECT_EQ(read(handle), RC_OK);
            machine.controller.serve();
            machine.posted();
            machine.controller.hangs = hangs;
            machine.expect(cnc_freelibhndl(handle), hangs ? "" : "21AA(1, path 2)");
            if (!hangs) continue;
            machine.controller.hangs = false;
            ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK); // the next one makes up for it
            machine.posted();
            machine.expect(cnc_freelibhndl(handle), "21AA(1, path 2)");
        }
}

// Two reads at a time would hold each other's path, and one would release it under the other.
TEST_F(Devices, ReadOnlyOneAfterTheOther)
{
    const std::string read = "305C(type 4) <A>,\"B\" 00";
    answer({0x21AA});
    std::thread second;
    controller.on(0x305C, [&](const KernelQueueEntry& entry) {
        if (entry.path_index == 0 && !second.joinable())
            second = std::thread([] {
                u16 other;
                ASSERT_EQ(cnc_allclibhndl2(0, &other), RC_OK);
                EXPECT_EQ(cnc_setpath(other, 2), RC_OK);
                EXPECT_EQ(cnc_pdf_read(other, "A", "B"), RC_OK);
            });
        return simulator::Answer{.delay = 1000};
    });
    EXPECT_EQ(cnc_pdf_read(h, "A", "B"), RC_OK);
    second.join();
    EXPECT_EQ(machine.posted(), "21AA(path 2); " + read + "; 21AA(1, path 2); 21AA(); " +
                                    "305C(path 2, type 4) <A>,\"B\" 00; 21AA(1)");
}

TEST(LostDevices, LeaveNothingHeld)
{
    test::MortalMachine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x21AA, {});
    EXPECT_EQ(cnc_start_async_pdf_read(h, "A", "B"), RC_OK);
    machine.kill();
    i16 status;
    EXPECT_EQ(cnc_end_async_pdf_read(h, &status), RC_SIMULATOR_GONE);

    machine.revive();
    machine.controller.answer(0x305C, {});
    const u16 fresh = machine.open();
    machine.expect(cnc_pdf_read(fresh, "A", "B"), "21AA(path 2); 305C(type 4) <A>,\"B\" 00; 21AA(1, path 2)");
}

TEST_F(Devices, HoldTheOtherPathsForSeveralFilesWhereWanted)
{
    controller.set_parameters({{11364, simulator::BYTE, {0x80}}});
    answer({0x21AA, 0x307C});
    EXPECT_EQ(cnc_pdf_read_start(h, 0, "B", "A", 0), RC_OK);
    EXPECT_EQ(cnc_pdf_read_restart(h, 1, "A"), RC_BUSY); // leaves the read as it is
    controller.serve();
    char folder[246], file[244];
    EXPECT_EQ(cnc_pdf_read_poll(h, &status, folder, file), RC_OK);
    EXPECT_EQ(cnc_pdf_read_restart(h, 1, "C"), RC_OK);
    controller.serve();
    machine.expect(cnc_pdf_read_end(h), "21AA(path 2); 307C(0, 0, 5, type 4) <A>,\"B\" 00; "
                                        "307C(0, 0, 1, type 4) <C>,\"B\" 00; 21AA(1, path 2)");

    controller.set_parameters({{11364, simulator::BYTE, {0x80}}, {11355, simulator::BYTE, {0x80}}});
    EXPECT_EQ(cnc_pdf_read_start(h, 0, "B", "A", 0), RC_OK);
    controller.serve();
    machine.expect(cnc_pdf_read_end(h), "307C(0, 0, 5, type 4) <A>,\"B\" 00");
}

TEST_F(Devices, AreReadFileByFile)
{
    std::vector<char> told(490);
    std::strcpy(told.data(), "//USB/A/O1");
    std::strcpy(told.data() + 246, "PART");
    controller.answer(0x307C, answer_of(told));
    char folder[246], file[244];
    EXPECT_EQ(cnc_pdf_read_poll(h, &status, folder, file), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_pdf_read_start(h, 0, "LIST", "//USB/", 2), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_pdf_read_start(h, 0, "LIST", "//USB/", 0), RC_OK);
    EXPECT_EQ(cnc_pdf_read_start(h, 0, "LIST", "//USB/", 0), RC_BUSY);
    controller.serve();
    EXPECT_EQ(cnc_pdf_read_poll(h, &status, folder, file), RC_OK);
    EXPECT_STREQ(folder, "//USB/A/O1");
    EXPECT_STREQ(file, "PART");
    EXPECT_EQ(cnc_pdf_read_restart(h, 8, "//USB/A/O2"), RC_NOT_AVAILABLE);
    machine.record().node_work_area->config.capability_bits |= 0x4000;
    EXPECT_EQ(cnc_pdf_read_restart(h, 8, "//USB/B/O2"), RC_DATA);
    EXPECT_EQ(cnc_pdf_read_restart(h, 8, "//USB/A/O2"), RC_OK);
    controller.serve();
    EXPECT_EQ(cnc_pdf_read_poll(h, &status, folder, file), RC_OK);
    EXPECT_EQ(cnc_pdf_read_end(h), RC_OK); // the poll has taken the answer
    EXPECT_EQ(cnc_pdf_read_end(h), RC_NOT_AVAILABLE);
}

TEST_F(LeftDevices, StandInNobodysWay)
{
    const u16 other = machine.open();
    for (const bool done : {false, true}) {
        read_and_close(done);
        if (!done) {
            EXPECT_EQ(cnc_pdf_read_start(h, 0, "B", "A", 0), RC_BUSY);
            controller.serve();
            machine.expect(cnc_setpath(h, 1), read + "; " + release);
        }
        EXPECT_EQ(cnc_pdf_read(h, "A", "B"), RC_OK);
        machine.posted();
        EXPECT_EQ(cnc_pdf_read_start(h, 0, "B", "A", 0), RC_OK);
        EXPECT_EQ(cnc_pdf_read_start(other, 0, "B", "A", 0), RC_BUSY);
        controller.serve();
        machine.expect(cnc_pdf_read_end(h), hold + "; " + read + "; " + release);
    }
}

TEST_F(LeftDevices, AreReadOnByOthers)
{
    read_and_close(false);
    EXPECT_EQ(cnc_pdf_read_start(h, 1, "E", "D", 0), RC_BUSY); // leaves it as it is
    controller.serve();
    EXPECT_EQ(cnc_pdf_read_poll(h, &status, folder, file), RC_OK);
    machine.posted();
    EXPECT_EQ(cnc_pdf_read_restart(h, 1, "C"), RC_OK);
    controller.serve();
    machine.expect(cnc_pdf_read_end(h), hold + "; 307C(0, 0, 1, type 4) <C>,\"B\" 00; " + release);
}

TEST_F(Devices, ReleaseNoPathsThatAnotherReadHolds)
{
    answer({0x21AA, 0x305C, 0x307C});
    EXPECT_EQ(cnc_pdf_read_start(h, 0, "B", "A", 0), RC_OK); // without the other paths
    controller.serve();
    char folder[246], file[244];
    EXPECT_EQ(cnc_pdf_read_poll(h, &status, folder, file), RC_OK);
    EXPECT_EQ(cnc_start_async_pdf_read(machine.open(), "A", "B"), RC_OK);
    controller.serve();
    machine.posted();
    machine.expect(cnc_pdf_read_end(h), "");
    machine.expect(cnc_end_async_pdf_read(h, &status), "21AA(1, path 2)");

    // Nor when the end has to be called again, as the controller was busy.
    controller.set_parameters({{11364, simulator::BYTE, {0x80}}});
    EXPECT_EQ(cnc_pdf_read_start(h, 0, "B", "A", 0), RC_OK);
    controller.serve();
    controller.answer(0x21AA, {.status = test::BUSY});
    EXPECT_EQ(cnc_pdf_read_end(h), RC_BUSY);
    controller.answer(0x21AA, {});
    EXPECT_EQ(cnc_start_async_pdf_read(machine.open(), "A", "B"), RC_OK);
    controller.serve();
    machine.posted();
    machine.expect(cnc_pdf_read_end(h), "");
}
