#include "cnc/histories/history_signals.h"

#include <thread>

#include <kalep/handles.h>
#include <kalep/histories.h>

#include "support/mortal_machine.h"
#include "support/part.h"
#include "support/service.h"
#include "support/system.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr u16 READ = 0x1047, WRITE = 0x2043;
constexpr u16 KEYS = 147;

// 60 signals of the controller: of each area in turn, and one that nobody knows.
std::vector<u32> recorded_signals()
{
    std::vector<u32> words;
    for (u32 i = 0; i < 60; ++i) {
        const u32 areas[] = {'X', 'G', 'Y', 'F', 0, 'Q'};
        words.insert(words.end(), {areas[i % 6], 100 + i, i % 8, 0xFFFFFF00 + i});
    }
    return words;
}

TEST(HistorySignals, AreReadWithTheAreasOfCallers)
{
    Machine machine;
    machine.controller.answer(READ, answer_of(recorded_signals()));
    HistorySignals list{.reserved = 7, .count = 8};
    machine.expect(cnc_rdhissgnl(machine.handle(), &list), "1047(0, 19)");
    EXPECT_EQ(list.reserved, 7);
    EXPECT_EQ(list.count, 8);
    const i8 areas[] = {HISTORY_X, HISTORY_G, HISTORY_Y, HISTORY_F, HISTORY_NO_SIGNAL, HISTORY_NO_SIGNAL};
    for (int i = 0; i < 20; ++i) {
        EXPECT_EQ(list.entries[i].number, i + 1);
        EXPECT_EQ(list.entries[i].address, 100 + i);
        EXPECT_EQ(list.entries[i].area, areas[i % 6]);
        EXPECT_EQ(list.entries[i].bit, i % 8);
    }

    HistorySignals3 longer{};
    machine.expect(cnc_rdhissgnl3(machine.handle(), &longer), "1047(0, 59)");
    EXPECT_EQ(longer.entries[59].number, 60);
    EXPECT_EQ(longer.entries[59].word, 0xFF00 + 59 - 0x10000);
    EXPECT_EQ(longer.entries[57].area, HISTORY_F);

    // Remote clients bring their room.
    HistorySignalApi3 api[60];
    u32 count = 59;
    machine.expect(cnc_rdhissgnl3_impl(machine.record(), &count, api), "", RC_LENGTH);
    count = 70;
    machine.expect(cnc_rdhissgnl3_impl(machine.record(), &count, api), "1047(0, 59)");
    EXPECT_EQ(count, 60u);
    EXPECT_EQ(api[59].word, 0xFFFFFF00u + 59);
}

TEST(HistorySignals, AreWrittenInRunsOfNeighbours)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(WRITE, {});
    HistorySignals list{.count = 4,
                        .entries = {{3, 10, HISTORY_X, 1}, {4, 11, HISTORY_F, 2}, {5, -1, 7, 3}, {9}}};
    machine.expect(cnc_wrhissgnl(handle, &list), "2043(2, 4, type 6) 88 10 1 0 70 11 2 0 -1 -1 3 0; "
                                                 "2043(8, 8, type 6) 0 0 0 0");
    list = {.count = 2, .entries = {{5, 1, HISTORY_G, 0}, {4, 2, HISTORY_Y, 0}}};
    machine.expect(cnc_wrhissgnl(handle, &list), "2043(4, 4, type 6) 71 1 0 0; 2043(3, 3, type 6) 89 2 0 0");

    const HistorySignals3 longer{.count = 1, .entries = {{60, -5, 1, HISTORY_G, 7}}};
    machine.expect(cnc_wrhissgnl3(handle, &longer), "2043(59, 59, type 6) 71 1 7 -5");

    // What follows a refusal is not sent.
    machine.controller.answer(WRITE, refused(RC_PROTECTED));
    machine.expect(cnc_wrhissgnl(handle, &list), "2043(4, 4, type 6) 71 1 0 0", RC_PROTECTED);
}

TEST(HistorySignals, RefuseWrongCounts)
{
    Machine machine;
    for (const i16 count : {-1, 0, 21}) {
        const HistorySignals list{.count = count};
        machine.expect(cnc_wrhissgnl(machine.handle(), &list), "", RC_ATTRIBUTE);
    }
    const HistorySignals3 longer{.count = 61};
    machine.expect(cnc_wrhissgnl3(machine.handle(), &longer), "", RC_ATTRIBUTE);
}

// ---- Keys --------------------------------------------------------------------------------------------

void take_keys(simulator::Controller& controller, u16 first, u16 next)
{
    controller.set_parameters({{3195, simulator::BIT, {0}}});
    controller.set<u8>(KEYS, 4 + 255, 0);
    controller.set<u16>(KEYS, 0, first, next);
}

TEST(KeyHistory, TakesKeysUntilItIsFull)
{
    Machine machine;
    take_keys(machine.controller, 10, 10);
    const u16 handle = machine.handle();
    for (int i = 0; i < 255; ++i) ASSERT_EQ(cnc_wrkeyhistry(handle, 0x10 + i % 80), RC_OK);
    EXPECT_EQ(cnc_wrkeyhistry(handle, 0x41), RC_NOT_READY);
    EXPECT_EQ(machine.controller.get<u16>(KEYS, 2), 9);
    EXPECT_EQ(machine.controller.get<u8>(KEYS, 4 + 10), 0x10);
    EXPECT_EQ(machine.controller.get<u8>(KEYS, 4 + 255), 0x10 + 245 % 80);
    EXPECT_EQ(machine.controller.get<u8>(KEYS, 4), 0x10 + 246 % 80);
    EXPECT_EQ(machine.controller.get<u8>(KEYS, 4 + 9), 0); // stays free

    machine.controller.set<u16>(KEYS, 0, 11); // the controller has taken one
    EXPECT_EQ(cnc_wrkeyhistry(handle, 0x41), RC_OK);
}

TEST(KeyHistory, LosesNoneThatArePressedAtOnce)
{
    constexpr int THREADS = 3, EACH = 80;
    Machine machine;
    take_keys(machine.controller, 0, 0);
    for (int again = 0; again < 50; ++again) {
        machine.controller.set<u16>(KEYS, 0, 0, 0);
        std::vector<std::thread> threads;
        for (int i = 0; i < THREADS; ++i)
            threads.emplace_back([key = static_cast<u8>('A' + i)] {
                u16 handle;
                ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
                for (int i = 0; i < EACH; ++i) EXPECT_EQ(cnc_wrkeyhistry(handle, key), RC_OK);
                EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
            });
        for (std::thread& thread : threads) thread.join();
        ASSERT_EQ(machine.controller.get<u16>(KEYS, 2), THREADS * EACH);
        int keys[THREADS] = {};
        for (u32 i = 0; i < THREADS * EACH; ++i) ++keys[machine.controller.get<u8>(KEYS, 4 + i) - 'A'];
        for (const int count : keys) ASSERT_EQ(count, EACH);
    }
}

constexpr u32 OWN_KEYS = 10'000;
const test::Part presser("press keys", [](const std::string&) {
    u16 handle;
    if (cnc_allclibhndl2(0, &handle) != RC_OK) return 1;
    for (u32 pressed = 0; pressed < OWN_KEYS;) {
        const i16 result = cnc_wrkeyhistry(handle, 'A');
        if (result == RC_OK)
            ++pressed;
        else if (result == RC_NOT_READY)
            std::this_thread::sleep_for(std::chrono::milliseconds(1)); // for the controller to take some
        else
            return 2;
    }
    return cnc_freelibhndl(handle) == RC_OK ? 0 : 3;
});

TEST(KeyHistory, LosesNoneOfAnotherProgram)
{
    test::Service service;
    take_keys(service.controller, 0, 0);
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    std::atomic<bool> over = false;
    std::thread other([&] {
        EXPECT_EQ(test::Child(test::own_program(), {"press keys", ""}).wait(), 0);
        over = true;
    });
    u32 pressed = 0, came[256] = {};
    bool last;
    do {
        last = over;
        pressed += cnc_wrkeyhistry(handle, 'B') == RC_OK;
        u16 first = service.controller.get<u16>(KEYS, 0);
        for (const u16 next = service.controller.get<u16>(KEYS, 2); first != next; first = (first + 1) % 256)
            ++came[service.controller.get<u8>(KEYS, 4 + first)];
        service.controller.set<u16>(KEYS, 0, first);
    } while (!last);
    other.join();
    EXPECT_EQ(came['A'], OWN_KEYS);
    EXPECT_EQ(came['B'], pressed);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

// As when the simulator starts anew while a call waits for others.
TEST(KeyHistory, TakesNoKeyForTheSimulatorsSuccessor)
{
    test::MortalMachine machine;
    take_keys(machine.controller, 0, 0);
    HandleRecord& record = machine.record();
    machine.kill();
    machine.revive();
    EXPECT_EQ(write_key_history(record, 'A'), RC_SIMULATOR_GONE);
    EXPECT_EQ(machine.controller.get<u16>(KEYS, 2), 0);
}

TEST(KeyHistory, HasOnlyCertainKeys)
{
    Machine machine;
    take_keys(machine.controller, 0, 0);
    int accepted = 0;
    for (int key = 0; key < 256; ++key) {
        machine.controller.set<u16>(KEYS, 0, 0, 0);
        const i16 result = cnc_wrkeyhistry(machine.handle(), key);
        EXPECT_TRUE(result == RC_OK || result == RC_DATA);
        accepted += result == RC_OK;
    }
    EXPECT_EQ(accepted, 151);
    EXPECT_EQ(cnc_wrkeyhistry(machine.handle(), 0x00), RC_DATA);
    EXPECT_EQ(cnc_wrkeyhistry(machine.handle(), 0x7F), RC_DATA);
}

TEST(KeyHistory, WritesNothingOutsideOfItself)
{
    Machine machine;
    take_keys(machine.controller, 0, 0);
    const u16 handle = machine.handle();
    for (const u16 next : {256, 0xFFFF}) {
        machine.controller.set<u16>(KEYS, 2, next);
        EXPECT_EQ(cnc_wrkeyhistry(handle, 0x41), RC_NOT_AVAILABLE);
        EXPECT_EQ(machine.controller.get<u16>(KEYS, 2), next);
    }
}

TEST(KeyHistory, NeedsAControllerThatTakesKeys)
{
    Machine machine;
    EXPECT_EQ(cnc_wrkeyhistry(machine.handle(), 0x41), RC_CNC_CODE_9); // nothing tells that it does
    machine.controller.set_parameters({{3195, simulator::BIT, {1 << 5}}});
    EXPECT_EQ(cnc_wrkeyhistry(machine.handle(), 0x41), RC_CNC_CODE_9);
    machine.controller.set_parameters({{3195, simulator::BIT, {0}}});
    EXPECT_EQ(cnc_wrkeyhistry(machine.handle(), 0x41), RC_NOT_AVAILABLE); // but has no place for them
}

} // namespace
