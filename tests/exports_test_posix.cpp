// Calls every exported function that takes a handle, with senseless arguments and a controller that answers
// senselessly. The sanitizers watch that it touches nothing but its caller's memory.
#include <csignal>
#include <iostream>
#include <random>

#include <unistd.h>

#include <kalep/check3d.h>

#include "core/link/sessions.h"
#include "support/boards.h"
#include "support/exports.h"
#include "support/machine.h"

namespace kalep::test
{

namespace
{

std::minstd_rand chance;

int any_of(std::initializer_list<int> numbers)
{
    return numbers.begin()[chance() % numbers.size()];
}

// What callers' pointers lead to: a small number, as it may be a count, and behind it zeros and pointers,
// which are senseless numbers, too. There is room for as many records as the numbers below can ask for.
class CallersMemory
{
public:
    CallersMemory()
    {
        for (u32& word : content_)
            if (const int half = any_of({0, 0, 8, 304, 0xFFF8})) word = elsewhere_ + half;
    }
    u32 place(u32 index, bool begins_with_pointer)
    {
        content_[0] = begins_with_pointer ? elsewhere_ : any_of({0, 1, 4, 300});
        std::ranges::copy(content_, &memory_[index * ROOM]);
        return address(index);
    }

private:
    static constexpr u32 ROOM = 0x100000; // words

    u32 address(u32 index) { return reinterpret_cast<u32>(&memory_[index * ROOM]); }

    std::vector<u32> memory_ = std::vector<u32>((Places().size() + 1) * ROOM);
    std::vector<u32> content_ = std::vector<u32>(0x1000);
    const u32 elsewhere_ = (address(Places().size()) + 0xFFFF) & ~0xFFFFu;
};

// Their first record begins with a pointer and not with a count.
constexpr std::string_view WITH_POINTER_FIRST[] = {
    "pmc_get_all_associated_symcmts", "pmc_get_multiple_symcmts", "pmc_read_actual_io_assignment_data"};

std::string running;

void call_everything(Machine& machine)
{
    std::signal(SIGALRM, [](int) {
        std::cerr << running << " does not end\n";
        _exit(1);
    });
    CallersMemory memory;
    for (const Export& called : exports_with_a_handle()) {
        running = called.name;
        ASSERT_NE(called.function, nullptr) << running;
        u16 handle;
        ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK) << running;
        ASSERT_EQ(cnc_3dchk_start2(handle), RC_OK) << running; // there is nothing to read without it
        alarm(600); // some lists take thousands of requests, and machines may be slow
        const u32 first = std::ranges::find(called.places, Argument::pointer) - called.places.begin();
        const bool pointer_first = std::ranges::count(WITH_POINTER_FIRST, running) > 0;
        for (int times = 0; times < 8; ++times) {
            Places places{};
            for (u32 i = 0; i < called.places.size(); ++i)
                if (called.places[i] != Argument::pointer)
                    places[i] = any_of({0, 1, 2, 3, 8, 300, called.places[i] == Argument::number ? -1 : 0});
                else if (chance() % 16)
                    places[i] = memory.place(i, pointer_first && i == first);
            called.function(handle, places);
            machine.controller.posted.clear(); // a busy controller is asked thousands of times
        }
        alarm(0);
        cnc_freelibhndl(handle); // one of them has done it
        // What it left open is free for any handle to end, and keeps its queue till then.
        release_all_sessions(machine.record(), Drain::yes);
    }
    EXPECT_FALSE(running.empty());
}

// A controller with all options, a laser and boards.
struct SenselessMachine : Machine {
    Boards boards;

    explicit SenselessMachine(const simulator::Answer& answer)
    {
        give_options(controller);
        controller.answer_unknown(answer);
        controller.pmc().answer_unknown(answer);
        const std::byte filling = answer.data.empty() ? std::byte{} : answer.data[0];
        boards.answer = board_answer(std::vector(BOARD_DATA_BYTES, filling));
        boards.answer.status = static_cast<i16>(answer.status);
        handle();
    }
};

simulator::Answer page(u8 byte)
{
    return simulator::answer_of(std::vector<u8>(1000, byte));
}

} // namespace

TEST(Exports, TouchNothingElseWhenRefused)
{
    SenselessMachine machine({.status = 1});
    call_everything(machine);
}

TEST(Exports, TouchNothingElseWhenAnsweredWithZeros)
{
    SenselessMachine machine(page(0));
    call_everything(machine);
}

TEST(Exports, TouchNothingElseWhenAnsweredWithOnes)
{
    SenselessMachine machine(page(0xFF));
    call_everything(machine);
}

TEST(Exports, TouchNothingElseWhenTheTablesAreSenseless)
{
    SenselessMachine machine(page(0));
    constexpr u32 BYTES = 0x10000;
    for (u32 symbol = 0; symbol < 400; ++symbol)
        std::memset(machine.controller.memory(machine.controller.table(symbol), BYTES), 0xFF, BYTES);
    call_everything(machine);
}

} // namespace kalep::test
