#include <optional>

#include <kalep/program_text.h>

#include "support/busy.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using test::Machine;

namespace
{

constexpr char PATH[] = "//STORAGE/O12";

} // namespace

TEST(WordSearch, HasAModeForEachKindAndDirection)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    for (const u16 command : {0x20AE, 0x2113}) machine.controller.answer(command, {});
    constexpr i32 WRONG_KIND = -3, WRONG_DIRECTION = -4;
    const auto mode = [&](i16 result) -> i32 { // as it was sent, or the detail word
        if (result != RC_OK) return -record.detail_error;
        const u32 sent = machine.controller.posted.back().entry.arg2;
        return static_cast<i32>(sent);
    };
    constexpr i32 K = WRONG_KIND;
    const struct {
        bool by_pointer;
        i16 direction;
        i32 modes[7];
    } normal[] = {
        {false, 0, {0, 1, 2, K, K, 11, K}},
        {false, 1, {3, 4, 5, K, K, 12, K}},
        {true, 0, {7, 8, 2, K, K, 13, K}},
        {true, 1, {9, 10, 5, K, K, 14, K}},
    };
    for (const auto& [by_pointer, direction, modes] : normal) {
        record.options[LIBOPT_SEARCHWORD_PNTR] = by_pointer;
        record.node_work_area->config.capability_bits = 0x80;
        for (u32 kind = 0; kind < 7; ++kind)
            EXPECT_EQ(mode(cnc_pdf_searchword(h, PATH, 1, kind, direction, 1, "X0")), modes[kind]);
    }
    for (const i16 direction : {2, -1})
        EXPECT_EQ(mode(cnc_pdf_searchword(h, PATH, 1, 0, direction, 1, "X0")), WRONG_DIRECTION);
    for (const i16 family : {0, 1})
        for (i16 direction = 0; direction < 3; ++direction) {
            const i32 first = family ? 512 : 256;
            const i32 modes[] = {first + direction, K, first + 3, K, K, K};
            for (u32 kind = 0; kind < 6; ++kind) {
                const i32 found = mode(cnc_pdf_dssearch(h, PATH, 1, kind, direction, 1, "X0", family));
                EXPECT_EQ(found, modes[kind]) << kind;
            }
        }
    const i32 background[][7] = {{0, 1, 2, K, 6, 11, K}, {3, 4, 5, K, 6, 12, K}};
    for (const i16 direction : {0, 1})
        for (u32 kind = 0; kind < 7; ++kind)
            EXPECT_EQ(mode(cnc_pdf_searchword_bgedt(h, PATH, 1, kind, direction, 0, "X0")),
                      background[direction][kind]);
}

TEST(WordSearch, SendsTheWord)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    for (const u16 command : {0x20AE, 0x214F}) machine.controller.answer(command, {});
    machine.controller.answer(0x20AF, simulator::answer_of<u32>({7}));
    machine.controller.answer(0x2114, simulator::answer_of<u32>({8}));

    machine.expect(cnc_pdf_searchword(h, PATH, 5, 1, 0, 3, "X0"),
                   "20AE(5, 1, 3, flags 80, type 4) //STORAGE/O12[256] X0");
    for (const i32 option : {OPTION_SEARCH_FLAG, OPTION_SEARCH_KIND_100, OPTION_DATA_SEARCH_KIND_200,
                             OPTION_DATA_SEARCH_KIND_400})
        record.options[option] = 1;
    machine.expect(cnc_searchword(h, 12, 5, 1, 0, 3, "X0"),
                   "20AE(5, 65537, 3, flags E0, type 4) O12[256] X0");
    machine.expect(cnc_pdf_dssearch(h, "O12", 5, 2, 1, 0, nullptr, 0), // needs no word
                   "20AE(0, 393475, 1, flags C0, type 4) O12[256] 0/0");
    u32 result;
    for (const auto read : {cnc_searchresult, cnc_pdf_searchresult}) {
        machine.expect(read(h, &result), "20AF()");
        EXPECT_EQ(result, 7u);
    }
    for (const auto read : {cnc_searchresult2, cnc_pdf_searchresult2}) {
        machine.expect(read(h, &result), "2114()");
        EXPECT_EQ(result, 8u);
    }
    machine.expect(cnc_pdf_replaceword_all(h, PATH, 1, 9, 3, "X0", "Y0"),
                   "214F(1, 9, 3, flags 80, type 4) //STORAGE/O12[256] X0[128] Y0[128]");

    const auto word = [](u32 length) { return std::string(length, 'A'); };
    const struct {
        std::function<i16()> call;
        u16 detail;
    } cases[] = {
        {[&] { return cnc_pdf_searchword(h, PATH, 1, 0, 0, 0, "X0"); }, 5},
        {[&] { return cnc_pdf_searchword(h, PATH, 1, 0, 0, 1, word(127).c_str()); }, 0},
        {[&] { return cnc_pdf_searchword(h, PATH, 1, 0, 0, 1, word(128).c_str()); }, 6},
        {[&] { return cnc_pdf_searchword(h, PATH, 1, 5, 0, 1, word(240).c_str()); }, 0},
        {[&] { return cnc_pdf_searchword(h, PATH, 1, 5, 0, 1, word(241).c_str()); }, 6},
        {[&] { return cnc_pdf_replaceword_all(h, PATH, 1, 9, 2, "X0", "Y0"); }, 3},
        {[&] { return cnc_pdf_replaceword_all(h, PATH, 1, 9, 5, "X0", "Y0"); }, 3},
        {[&] { return cnc_pdf_replaceword_all(h, PATH, 1, 9, 0, "", "Y0"); }, 4},
        {[&] { return cnc_pdf_replaceword_all(h, PATH, 1, 9, 0, word(29).c_str(), "Y0"); }, 4},
        {[&] { return cnc_pdf_replaceword_all(h, PATH, 1, 9, 0, "X0", ""); }, 0},
        {[&] { return cnc_pdf_replaceword_all(h, PATH, 1, 9, 0, "X0", word(29).c_str()); }, 5},
        {[&] { return cnc_pdf_replaceword_all(h, word(257).c_str(), 1, 9, 0, "X0", "Y0"); }, 1},
    };
    for (const auto& [call, detail] : cases) {
        record.detail_error = 0;
        EXPECT_EQ(call(), detail ? RC_DATA : RC_OK);
        EXPECT_EQ(record.detail_error, detail);
    }
}

TEST(WordSearch, GoesOnAfterTheCallIfWanted)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    machine.controller.answer(0x20AF, simulator::answer_of<u32>({7}));
    record.options[LIBOPT_ASYNC_SEARCHWORD] = 1;
    const auto search = [&] { return cnc_pdf_searchword(h, PATH, 5, 1, 0, 3, "X0"); };
    u32 result = 0;

    machine.controller.answer(0x20AE, {.status = 9, .delay = 500}); // within the call
    EXPECT_EQ(search(), RC_DATA);
    EXPECT_EQ(cnc_searchresult(h, &result), RC_OK);

    for (const bool quickly : {false, true}) {
        record.node_work_area->config.capability_bits = 0x20;
        record.ledt_speedup = quickly;
        const u16 command = quickly ? 0x223A : 0x20AE;
        result = 0;
        machine.controller.answer(command, {.delay = 5000});
        EXPECT_EQ(search(), RC_OK);
        EXPECT_EQ(cnc_searchresult(h, &result), RC_BUSY);
        EXPECT_EQ(result, 0u);
        platform::sleep(5000);
        EXPECT_EQ(cnc_searchresult(h, &result), RC_OK);
        EXPECT_EQ(result, 7u);

        machine.controller.answer(command, {.status = 9, .delay = 5000}); // finds nothing
        EXPECT_EQ(search(), RC_OK);
        platform::sleep(5000);
        EXPECT_EQ(cnc_searchresult(h, &result), RC_DATA);
        EXPECT_EQ(cnc_searchresult(h, &result), RC_OK);
    }
}

// What another call has started, stays for whoever collects it.
TEST(WordSearch, CollectsOnlyItsOwnRequest)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x20AF, simulator::answer_of<u32>({7}));
    machine.controller.answer(0x200E, {});
    const Question other = {.command = 0x200E, .queue = program_queue(machine.record())};
    ASSERT_EQ(kernel_request_async_start(machine.record(), other), RC_OK);
    machine.controller.serve();
    u32 result;
    EXPECT_EQ(cnc_searchresult(h, &result), RC_BUSY);
    Reply reply;
    EXPECT_EQ(kernel_request_async_end(machine.record(), other, {}, reply), RC_OK);
    EXPECT_EQ(cnc_searchresult(h, &result), RC_OK);
}

TEST(WordSearch, KeepsTheProgramFromBeingExecuted)
{
    Machine machine;
    const u16 h = machine.handle();
    simulator::Controller& controller = machine.controller;
    for (const u16 command : {0x211B, 0x211C, 0x2113}) controller.answer(command, {});
    controller.answer(0x2076, simulator::answer_of(std::vector<char>{'/', '/', 'A', '/'}));
    const auto by_path = [&](const char* path) { return cnc_pdf_searchword2(h, path, 5, 1, 0, 3, "X0"); };
    const auto by_number = [&](u32 number) { return cnc_searchword2(h, number, 5, 1, 0, 3, "X0"); };

    constexpr char LOCKED[] = "211B(flags C0, type 4) //A/O12[244]; 2113(5, 1, 3, flags 80, type 4) "
                              "//A/O12[256] X0; 211C(type 4) //A/O12[244]";
    machine.expect(by_path("//A/O12"), LOCKED);
    machine.expect(by_number(12), std::string("2076(2); ") + LOCKED);
    controller.set<u32>(1, 12, 0); // MDI mode
    constexpr char MDI[] = "2113(5, 1, 3, flags 80, type 4) MDI[256] X0";
    machine.expect(by_path("mdi"), MDI);
    machine.expect(by_number(0xFFFFFFFF), MDI);
    controller.set<u32>(1, 12, 2); // another mode
    machine.expect(by_path("MDI"), "", RC_MODE);
    machine.expect(by_path(nullptr), "", RC_NOT_AVAILABLE);
    machine.expect(by_path("O12"), "", RC_DATA);

    const struct {
        simulator::Answer lock;
        i16 result;
        int searches;
    } cases[] = {
        {{.status = 9}, RC_OK, 1}, // can't be locked
        {{.status = 22}, RC_DATA, 0},
        {{.status = 23}, 8, 0},
        {simulator::refused(RC_MODE), RC_SYSTEM, 0},
    };
    for (const auto& [lock, result, searches] : cases) {
        controller.answer(0x211B, lock);
        machine.posted();
        EXPECT_EQ(by_path("//A/O12"), result);
        EXPECT_EQ(controller.count(0x2113), searches);
        EXPECT_EQ(controller.count(0x211C), 0);
    }
    controller.answer(0x211B, {});
    controller.answer(0x2113, {.status = 9});
    EXPECT_EQ(by_path("//A/O12"), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 7);
    EXPECT_EQ(controller.count(0x211C), 1); // given back all the same
}

TEST(WordSearch, LeavesNoProgramLocked)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    simulator::Controller& controller = machine.controller;
    for (const u16 command : {0x211B, 0x211C}) controller.answer(command, {});
    std::optional<test::TakenQueue> taken;
    bool for_ever = false;
    controller.on(0x2113, [&](KernelQueueEntry&) { // the request after it finds the queue taken
        taken.emplace(record, 2, 1);
        if (!for_ever) machine.at_next_sleep([&] { taken.reset(); });
        return Answer{};
    });
    const auto search = [&] { return cnc_pdf_searchword2(h, "//A/O12", 5, 1, 0, 3, "X0"); };
    EXPECT_EQ(search(), RC_OK);
    EXPECT_EQ(controller.count(0x211C), 1);
    for_ever = true;
    EXPECT_EQ(search(), RC_BUSY) << "it stays locked";
    taken.reset();

    // A lock that comes when nobody waits for it any more.
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    controller.answer(0x211B, {.delay = 15000});
    for (const int seconds : {1, 0}) {
        record.options[LIBOPT_REQUEST_TIMEOUT] = seconds;
        controller.posted.clear();
        EXPECT_EQ(search(), RC_SYSTEM);
        EXPECT_EQ(controller.count(0x211C), 1);
    }
}
