#include <cmath>
#include <numeric>
#include <thread>
#include <vector>

#include <kalep/kalep.h>

#include "cnc/macros/pmacros.h"
#include "core/handle/frame.h"
#include "core/link/channels.h"
#include "support/machine.h"
#include "support/part.h"
#include "support/service.h"
#include "support/system.h"

namespace kalep
{

namespace
{

using namespace simulator;
using namespace std::chrono_literals;
using test::Machine;
using Doubles = std::vector<f64>;
using Values = std::vector<MacroValue>;
using Asked = std::vector<std::pair<u32, u32>>;

Asked asked(Machine& machine, u16 command)
{
    Asked numbers;
    for (const Posted& posted : machine.controller.posted)
        if (posted.entry.command == command) numbers.emplace_back(posted.entry.arg1, posted.entry.arg2);
    return numbers;
}

constexpr u32 MEMORY = 250; // a table that the library doesn't know: variables lie there
constexpr u32 INTEGERS = 0, DOUBLES = 0x1000, FROM_90000 = 0x2000;

// P-code macros of the kinds 0 and 2, with 10 integers from #10000 and 40 doubles from #20000 on.
struct PcodeMachine : Machine {
    explicit PcodeMachine(std::vector<Parameter> parameters = {})
    {
        controller.set_parameters(std::move(parameters));
        controller.set<u8>(123, 0, 1, 0, 1);
        controller.answer(0x108A, {});
        blocks(82);
        controller.set<u32>(82, 36, controller.table(MEMORY, FROM_90000));
        handle();
    }

    void blocks(u32 symbol)
    {
        controller.set<u32>(symbol, 0, 1, controller.table(MEMORY, INTEGERS), 10, 2);
        controller.set<u32>(symbol, 16, 1, controller.table(MEMORY, DOUBLES), 40, 8);
    }
    PathBlock& path() { return record().node_work_area->paths[0]; }
};

struct Range {
    alignas(PmacroRangeRecord) std::byte memory[12 + 8 * 2000] = {};

    PmacroRangeRecord* get() { return reinterpret_cast<PmacroRangeRecord*>(memory); }
    PmacroRangeRecord* operator->() { return get(); }
    MacroEntry& operator[](u32 index) { return reinterpret_cast<MacroEntry*>(memory + 12)[index]; }
};

} // namespace

TEST(Pmacros, AreAskedForInRanges)
{
    PcodeMachine machine;
    u32 there = 9999; // the last one
    machine.controller.on(0x105D, [&](const KernelQueueEntry& entry) {
        if (entry.arg1 > there) return simulator::refused(RC_NUMBER);
        Values values;
        for (u32 number = entry.arg1; number <= std::min(entry.arg2, there); ++number)
            values.push_back(number == 101 ? MacroValue{0, 1} : MacroValue{static_cast<i32>(number * 10), 1});
        return answer_of(values, DATA_PAIRS);
    });
    Range range;
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 90, 200, 8 * 10 + 10, range.get()), RC_OK); // up to #99
    EXPECT_EQ(range->first, 90);
    EXPECT_EQ(range->last, 99);
    EXPECT_EQ(range[9].value, 990);
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 100, 150, 8 * 51 + 9, range.get()), RC_LENGTH);
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 100, 150, 8 * 51 + 10, range.get()), RC_OK);
    EXPECT_EQ(asked(machine, 0x105D).back(), (std::pair<u32, u32>{132, 150}));
    EXPECT_EQ(range[1].decimals, -1); // empty
    EXPECT_EQ(range[50].value, 1500);
    for (const auto& [first, last] : {std::pair(100, 131), {500, 883}}) { // a request; a work area
        there = last;
        EXPECT_EQ(cnc_rdpmacror(machine.handle(), first, 999, sizeof range.memory, range.get()), RC_OK);
        EXPECT_EQ(range->last, last);
    }
    there = 9999;

    PmacroRecord macro{};
    EXPECT_EQ(cnc_rdpmacro(machine.handle(), 1234, &macro), RC_OK);
    EXPECT_EQ(macro.number, 1234);
    EXPECT_EQ(macro.value, 12340);
    machine.controller.answer(0x105D, {.type = DATA_PAIRS}); // without a value
    EXPECT_EQ(cnc_rdpmacro(machine.handle(), 1234, &macro), RC_OK);
    EXPECT_EQ(macro.value, 0);
    EXPECT_EQ(cnc_rdpmacro(machine.handle(), 1234, nullptr), RC_DATA);
    for (const auto& [first, last] : std::vector<std::pair<i32, i32>>{
             {0, 5}, {-3, -3}, {1000, 1001}, {5, 4}, {98000, 98001}, {1000000, 1000001}, {6000000, 6000000}})
        EXPECT_EQ(cnc_rdpmacror(machine.handle(), first, last, 100, range.get()), RC_NUMBER) << first;
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 200000, 200001, 100, range.get()), RC_NO_OPTION);
}

TEST(Pmacros, AreWrittenUpToTheFirstThatIsRefused)
{
    PcodeMachine machine;
    machine.controller.on(0x2072, [](const KernelQueueEntry& entry) -> Answer { // up to #140
        const i16 taken =
            static_cast<i16>(entry.arg1 > 140 ? 0 : std::min(entry.arg2, 140u) - entry.arg1 + 1);
        return {.status = static_cast<u16>(taken ? 0 : 5),
                .type = DATA_PAIRS,
                .length = static_cast<i16>(-taken)};
    });
    Range range;
    range->first = 100;
    range->last = 499;
    for (u32 i = 0; i < 400; ++i) range[i].value = i + 1;
    EXPECT_EQ(cnc_wrpmacror(machine.handle(), 8 * 400 + 10, range.get()), RC_OK);
    EXPECT_EQ(asked(machine, 0x2072), (Asked{{100, 131}, {132, 163}, {141, 172}}));
    for (const u32 request : {0, 1, 2}) {
        const Posted& posted = machine.controller.posted[machine.controller.posted.size() - 3 + request];
        EXPECT_EQ(posted.data<MacroValue>().front(),
                  (MacroValue{static_cast<i32>(posted.entry.arg1) - 99, 0}));
    }

    EXPECT_EQ(cnc_wrpmacro(machine.handle(), 100, 0, -1), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().data<MacroValue>(), (Values{{0, 1}}));
    EXPECT_EQ(cnc_wrpmacro(machine.handle(), 300, 1, 0), RC_NUMBER);
    EXPECT_EQ(cnc_wrpmacro(machine.handle(), 50, 1, 0), RC_NUMBER);
    EXPECT_EQ(cnc_wrpmacro(machine.handle(), 100, 1000000000, 0), RC_DATA);
    EXPECT_EQ(cnc_wrpmacror(machine.handle(), 11, range.get()), RC_LENGTH);
}

TEST(Pmacros, InMemoryAreIntegersOrDoubles)
{
    PcodeMachine machine;
    for (u32 i = 0; i < 10; ++i) machine.controller.set<i16>(MEMORY, INTEGERS + 2 * i, -i);
    for (u32 i = 0; i < 40; ++i) machine.controller.set<f64>(MEMORY, DOUBLES + 8 * i, i + 0.5);
    Range range;
    EXPECT_EQ(cnc_setpmactype(machine.handle(), 1), RC_OK); // not for integers
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 10000, 10100, sizeof range.memory, range.get()), RC_OK);
    EXPECT_EQ(range->last, 10009);
    EXPECT_EQ(range[9].value, -9);
    EXPECT_EQ(range[9].decimals, 0);
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 20000, 20100, sizeof range.memory, range.get()), RC_OK);
    EXPECT_EQ(range->last, 20039);
    EXPECT_NEAR(std::ldexp(range[39].value, -range[39].decimals), 39.5, 1e-6);

    // Those from #90000 on are doubles, whatever the others are.
    machine.path().pmacro_block2_size = 2;
    machine.controller.set<f64>(MEMORY, FROM_90000, 1.5);
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 90000, 90000, sizeof range.memory, range.get()), RC_OK);
    EXPECT_NEAR(std::ldexp(range[0].value, -range[0].decimals), 1.5, 1e-8);
    machine.path().pmacro_block2_size = 8;

    Doubles values(50, -1), written = {1.25, 2.5};
    u32 count = 50;
    EXPECT_EQ(cnc_rdpmacror2(machine.handle(), 10008, &count, 1, values.data()), RC_OK); // of all kinds
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(values[1], -9);
    count = 2;
    EXPECT_EQ(cnc_wrpmacror2(machine.handle(), 97998, &count, 0, written.data()), RC_OK);
    EXPECT_EQ(cnc_rdpmacror2(machine.handle(), 97998, &count, 0, values.data()), RC_OK);
    EXPECT_EQ(Doubles(values.begin(), values.begin() + 2), written);
    EXPECT_EQ(machine.controller.get<f64>(MEMORY, FROM_90000 + 8 * 7999), 2.5);

    EXPECT_EQ(cnc_rdpmacror2(machine.handle(), 10010, &count, 0, values.data()), RC_NUMBER);
    EXPECT_EQ(cnc_rdpmacror2(machine.handle(), 97998, &count, 1, values.data()), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdpmacror2(machine.handle(), 10000, &count, 3, values.data()), RC_ATTRIBUTE);
    count = 0;
    EXPECT_EQ(cnc_rdpmacror2(machine.handle(), 10000, &count, 0, values.data()), RC_LENGTH);
    machine.controller.set<u32>(82, 36, 0);
    count = 5;
    EXPECT_EQ(cnc_wrpmacror2(machine.handle(), 97998, &count, 0, written.data()), RC_NUMBER);
    EXPECT_EQ(count, 5u);
}

// Integers are answered as pairs, too, when they come from the controller.
TEST(Pmacros, OfRequestsAreCutToTheirType)
{
    PcodeMachine machine;
    machine.path().pmacro_words = {.present = 1, .flag = 0, .attr = 0, .count = 2'000'000};
    const struct {
        i32 number;
        MacroValue answered;
        i16 result;
        MacroValue read;
    } cases[] = {
        {2'000'000, {12345, 2}, RC_OK, {123, 0}},
        {2'000'000, {5, -1}, RC_DATA, {}},
        {1'000'000, {1234567890, 3}, RC_OK, {123456789, 2}},
    };
    for (const auto& c : cases) {
        machine.controller.answer(0x105D, answer_of<MacroValue>({c.answered}, DATA_PAIRS));
        PmacroRecord macro{};
        EXPECT_EQ(cnc_rdpmacro(machine.handle(), c.number, &macro), c.result) << c.number;
        EXPECT_EQ((MacroValue{macro.value, macro.decimals}), c.read) << c.number;
    }
}

TEST(Pmacros, OfAnyNumberAreAskedForWhenTheControllerChecksThem)
{
    PcodeMachine machine({{24306, BYTE, {0x08}}});
    machine.controller.on(0x108A, [](const KernelQueueEntry& entry) {
        Doubles values;
        for (u32 number = entry.arg1; number <= entry.arg2; ++number) values.push_back(number);
        return answer_of(values);
    });
    const auto set_option = [&](u32 value) {
        return cnc_setlibopt(machine.handle(), OPTION_CHECK_PMACROS, &value, 4);
    };
    Doubles values(40);
    const auto read = [&](u32 start, u32 count) {
        return cnc_rdpmacror2(machine.handle(), start, &count, 2, values.data());
    };
    EXPECT_EQ(read(0, 1), RC_NUMBER);
    EXPECT_EQ(read(1000, 6), RC_NUMBER);
    EXPECT_EQ(read(100, 6), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.flags, 0x80);
    u32 count = 60;
    EXPECT_EQ(cnc_wrpmacror2(machine.handle(), 50, &count, 2, values.data()), RC_PROTECTED);
    EXPECT_EQ(count, 60u); // none was written
    EXPECT_EQ(set_option(0), RC_OK);
    EXPECT_EQ(read(1000, 40), RC_OK);
    EXPECT_EQ(values[39], 1039);
    EXPECT_EQ(machine.controller.posted.back().entry.flags, 0);
    EXPECT_EQ(machine.controller.posted.back().entry.arg3, 2u);
    EXPECT_EQ(read(98000, 1), RC_NUMBER);

    EXPECT_EQ(read(1, 1), RC_NOT_AVAILABLE); // these lie in memory, where there are none
    machine.controller.table(259);
    EXPECT_EQ(read(1, 1), RC_OK);
    EXPECT_TRUE(std::isnan(values[0]));
}

TEST(Pmacros, AreWrittenAsDoubles)
{
    PcodeMachine machine;
    machine.controller.on(0x20E2, [](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 == 532)
            return {.status = 5, .type = DATA_DOUBLES, .length = -3}; // the last that it takes
        return {.type = DATA_DOUBLES, .length = static_cast<i16>(-entry.data_length)};
    });
    Doubles values(50);
    std::iota(values.begin(), values.end(), 1.5);
    u32 count = 50;
    EXPECT_EQ(cnc_wrpmacror2(machine.handle(), 500, &count, 0, values.data()), RC_OK);
    EXPECT_EQ(count, 35u);
    EXPECT_EQ(asked(machine, 0x20E2), (Asked{{500, 531}, {532, 549}}));
    EXPECT_EQ(machine.controller.posted.back().data<f64>(), Doubles(values.begin() + 32, values.end()));
    machine.controller.answer(0x20E2, {.status = 5});
    EXPECT_EQ(cnc_wrpmacror2(machine.handle(), 500, &count, 0, values.data()), RC_LENGTH);
    EXPECT_EQ(count, 0u);
}

TEST(Pmacros, HaveACopyForTheBackground)
{
    PcodeMachine machine;
    machine.record().call.capability = 1;
    Doubles values = {7, 8}, read(3);
    u32 count = 2;
    EXPECT_EQ(cnc_rdpmacror_bg(machine.handle(), 10000, &count, read.data()), RC_NO_OPTION);
    machine.record().node_work_area->config.bg_macro_enabled = 1;
    machine.blocks(261);
    machine.controller.set<u32>(107, 4, machine.controller.table(MEMORY, FROM_90000));
    machine.controller.set<i16>(MEMORY, INTEGERS + 18, -5);
    machine.controller.answer(0x222F, {.type = DATA_DOUBLES, .length = -2});
    const auto exchange = [&](auto function, u32 start, u32 wanted, Doubles& data) {
        count = wanted;
        return function(machine.handle(), start, &count, data.data());
    };
    EXPECT_EQ(exchange(cnc_rdpmacror_bg, 10009, 3, read), RC_OK);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(read[0], -5);
    EXPECT_EQ(exchange(cnc_wrpmacror_bg, 90000, 2, values), RC_OK);
    EXPECT_EQ(exchange(cnc_rdpmacror_bg, 90001, 1, read), RC_OK);
    EXPECT_EQ(read[0], 8);
    machine.posted();
    machine.expect(exchange(cnc_wrpmacror_bg, 10000, 2, values), "222F(10000, 10001, 2, type 2) 7 8");
    EXPECT_EQ(exchange(cnc_wrpmacror_bg, 30000, 2, values), RC_NUMBER);
    EXPECT_EQ(exchange(cnc_rdpmacror_bg, 98000, 2, read), RC_NUMBER);
    EXPECT_EQ(exchange(cnc_rdpmacror_bg, 10000, 0, read), RC_LENGTH);
}

TEST(Pmacros, TellWhatThereIs)
{
    PcodeMachine machine;
    machine.record().call.capability = 1;
    PmacroInfoRecord info{};
    PmacroInfo2Record info2{};
    PmacroInfo3Record info3{};
    PmacroValFlagRecord kinds{};
    EXPECT_EQ(cnc_rdpmacroinfo(machine.handle(), &info), RC_OK);
    EXPECT_EQ(info.from_10000, 10);
    EXPECT_EQ(info.from_20000, 40);
    EXPECT_EQ(info.type_20000, 0);
    machine.path().pmacro_words = {.present = 1, .flag = 1, .attr = 0, .count = 0x20003};
    EXPECT_EQ(cnc_rdpmacroinfo(machine.handle(), &info), RC_OK);
    EXPECT_EQ(info.from_20000, 2);
    EXPECT_EQ(info.type_20000, 2);
    EXPECT_EQ(cnc_rdpmacroinfo2(machine.handle(), &info2), RC_OK);
    EXPECT_EQ(info2.words, 0x20003u);
    EXPECT_EQ(info2.type_10000, 1);
    EXPECT_EQ(info2.type_words, 2);
    EXPECT_EQ(cnc_rdpmacroinfo3(machine.handle(), &info3), RC_OK);
    EXPECT_EQ(info3.from_20000, 0x20003u);
    EXPECT_EQ(cnc_rdpmacvalflag(machine.handle(), &kinds), RC_OK);
    EXPECT_EQ(kinds.kind2, 1);
    EXPECT_EQ(kinds.kind1, 0);
    EXPECT_EQ(kinds.kind0, 1);
}

TEST(Pmacros, NeedTheirOption)
{
    Machine machine;
    PmacroInfoRecord info{};
    PmacroRecord macro{};
    EXPECT_EQ(cnc_rdpmacroinfo(machine.handle(), &info), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdpmacro(machine.handle(), 100, &macro), RC_NO_OPTION);
    EXPECT_EQ(cnc_wrpmacro(machine.handle(), 100, 1, 0), RC_NO_OPTION);
}

// ---- Word variables ----------------------------------------------------------------------------------

namespace
{

constexpr CncAddress WORDS = cnc_address(12, 0x90000); // word variables don't lie where all tables are

const std::vector<Parameter> THROUGH_AREA = {{9896, BYTE, {0x10}}};

struct WordMachine : PcodeMachine {
    explicit WordMachine(u32 count) : PcodeMachine(THROUGH_AREA)
    {
        controller.words().publish(count);
        area().taken = 1; // somebody has read #20000
        path().pmacro_words = {.present = 1, .flag = 1, .attr = 0, .count = count};
    }
    WordTransferArea& area() { return controller.words().area(); }
};

} // namespace

TEST(PmacroWords, TravelThroughTheTransferArea)
{
    constexpr u32 COUNT = 5000;
    WordMachine machine(COUNT);
    std::vector<i16> written(COUNT), read(COUNT + 1, 77);
    for (u32 i = 0; i < COUNT; ++i) written[i] = static_cast<i16>(3 * i - 100);
    u32 count = COUNT;
    EXPECT_EQ(write_pmacro_words(machine.record(), 200000, 200000 + COUNT - 1, &count, written.data()),
              RC_OK);
    EXPECT_EQ(count, COUNT);
    EXPECT_EQ(machine.controller.words().values, written);
    EXPECT_EQ(machine.area().control, WordTransferArea::IDLE);

    count = COUNT + 1;
    EXPECT_EQ(read_pmacro_words(machine.record(), 20000, 20000 + COUNT, &count, read.data()), RC_OK);
    EXPECT_EQ(count, COUNT);
    EXPECT_EQ(read[COUNT], 77);
    read.resize(COUNT);
    EXPECT_EQ(read, written);
    EXPECT_EQ(machine.area().control, WordTransferArea::IDLE);
}

// Another program writes words of its own again and again, and reads them back. It sleeps so little that it
// is nearly always at it.
constexpr i32 OWN_WORDS = 3;
constexpr platform::Clock HASTY{
    [] { return static_cast<u32>(std::chrono::steady_clock::now().time_since_epoch() / 1ms); },
    [](u64 microseconds) { std::this_thread::sleep_for(microseconds * 100ns); }};
const test::Part exchanger("exchange words", [](const std::string& first) {
    platform::replace_clock(&HASTY);
    u16 handle;
    if (cnc_allclibhndl2(0, &handle) != RC_OK) return 1;
    Range written, read;
    written->first = std::stoi(first);
    written->last = written->first + OWN_WORDS - 1;
    for (i32 round = 0; round < 1000; ++round) {
        for (i32 i = 0; i < OWN_WORDS; ++i) written[i].value = (written->first + i + round) % 30'000;
        if (cnc_wrpmacror(handle, sizeof written.memory, written.get()) != RC_OK) return 2;
        if (cnc_rdpmacror(handle, written->first, written->last, sizeof read.memory, read.get()) != RC_OK)
            return 3;
        for (i32 i = 0; i < OWN_WORDS; ++i)
            if (read[i].value != written[i].value) return 4;
    }
    return cnc_freelibhndl(handle) == RC_OK ? 0 : 5;
});

TEST(PmacroWords, AreExchangedByProgramsSideBySide)
{
    test::Service service;
    service.controller.set_parameters(THROUGH_AREA);
    service.controller.words().publish(5000);
    test::Child first(test::own_program(), {"exchange words", "200000"});
    test::Child second(test::own_program(), {"exchange words", "203000"});
    EXPECT_EQ(first.wait(), 0);
    EXPECT_EQ(second.wait(), 0);
}

// More words than the ring has room for: what remains has to wait for the controller.
i16 write_many_words(u16 handle)
{
    return framed(handle, {}, [](HandleRecord& record) {
        const i16 words[5000] = {};
        u32 count = std::size(words);
        return write_pmacro_words(record, 200000, 204999, &count, words);
    });
}

const test::Part writer("write many words", [](const std::string&) {
    u16 handle;
    return cnc_allclibhndl2(0, &handle) == RC_OK ? i32{write_many_words(handle)} : 1;
});

void kill_writer(WordMachine& machine)
{
    test::Child program(test::own_program(), {"write many words", ""});
    EXPECT_TRUE(test::comes_true([&] {
        for (int i = 0; i < 100 && machine.area().put == 0; ++i) machine.controller.serve();
        return machine.area().put > 0;
    }));
    program.kill();
}

TEST(PmacroWords, AreFreeWithinSecondsWhenATransferBreaksOff)
{
    const std::pair<const char*, void (*)(WordMachine&)> cases[] = {
        {"killed", kill_writer},
        {"aborted",
         [](WordMachine& machine) {
             machine.at_next_sleep([] { platform::raise(platform::CALL_ABORTED); });
             EXPECT_EQ(write_many_words(machine.handle()), RC_SYSTEM);
         }},
    };
    for (const auto& [name, break_off] : cases) {
        SCOPED_TRACE(name);
        WordMachine machine(5000);
        machine.controller.words().values[4000] = 12;
        const u16 other = machine.open();
        break_off(machine);
        EXPECT_EQ(machine.area().control, WordTransferArea::WRITE);
        const u32 before = platform::ticks();
        PmacroRecord macro{};
        EXPECT_EQ(cnc_rdpmacro(other, 204000, &macro), RC_OK);
        EXPECT_EQ(macro.value, 12);
        EXPECT_LE(platform::ticks() - before, 5000u);
    }
}

// The controller is silent in the middle of a transfer, and would go on with it in the next one.
TEST(PmacroWords, AreNotThoseOfATransferThatBrokeOff)
{
    const auto stall = [](WordMachine& machine) {
        const auto fall_silent = [&] { machine.controller.hangs = true; };
        machine.at_next_sleep([&] { machine.at_next_sleep(fall_silent); });
        EXPECT_EQ(write_many_words(machine.handle()), RC_SYSTEM);
    };
    const std::pair<const char*, std::function<void(WordMachine&)>> cases[] = {
        {"stalled", stall},
        {"killed",
         [](WordMachine& machine) {
             kill_writer(machine);
             machine.controller.serve();
             machine.controller.hangs = true;
         }},
        {"stalled, and the next one timed out",
         [&](WordMachine& machine) {
             stall(machine);
             LibraryOptions& options = machine.record().options;
             options[LIBOPT_REQUEST_TIMING] = options[LIBOPT_REQUEST_TIMEOUT] = 1;
             PmacroRecord macro;
             EXPECT_EQ(cnc_rdpmacro(machine.handle(), 204000, &macro), RC_TIMEOUT);
         }},
    };
    for (const auto& [name, break_off] : cases) {
        SCOPED_TRACE(name);
        WordMachine machine(5000);
        machine.controller.words().values[4000] = 12;
        const u16 other = machine.open();
        break_off(machine);
        const u32 broken_off = platform::ticks();
        const std::function<void()> wake = [&] {
            machine.controller.hangs = platform::ticks() - broken_off < 5000;
            if (machine.controller.hangs) machine.at_next_sleep(wake);
        };
        machine.at_next_sleep(wake);
        PmacroRecord macro{};
        i16 result;
        while ((result = cnc_rdpmacro(other, 204000, &macro)) == RC_BUSY) platform::sleep(1);
        EXPECT_EQ(result, RC_OK);
        EXPECT_EQ(macro.value, 12);
    }
}

// As older versions of this library do.
TEST(PmacroWords, WaitForProgramsThatUseOnlyTheArea)
{
    WordMachine machine(5000);
    machine.controller.words().values[4000] = 12;
    WordTransferArea& area = machine.area();
    area.last = 2;
    area.control = WordTransferArea::READ;
    const u32 begun = platform::ticks();
    const std::function<void()> take_slowly = [&] {
        area.taken = (platform::ticks() - begun) / 3000;
        if (area.taken > area.last)
            area.control = WordTransferArea::IDLE;
        else
            machine.at_next_sleep(take_slowly);
    };
    machine.at_next_sleep(take_slowly);
    PmacroRecord macro{};
    EXPECT_EQ(cnc_rdpmacro(machine.handle(), 204000, &macro), RC_OK);
    EXPECT_EQ(macro.value, 12);
    EXPECT_GE(platform::ticks() - begun, 9000u);
}

// Two threads that wait for each other's channels: one of them has to give up.
TEST(PmacroWords, AreNotAskedForWhileOthersHaveTheArea)
{
    WordMachine machine(8);
    HandleRecord& record = machine.record();
    HandleRecord& other = *get_handle_record(machine.open());
    ASSERT_EQ(lock_channel(record, 0, 0, true), RC_OK);
    std::atomic<bool> holds = false;
    i16 others_result;
    std::thread thread([&] {
        const Channel words(other, MEMORY_LANE, WORD_TRANSFERS, true);
        holds = true;
        others_result = Channel(other, 0, 0, true).result();
    });
    while (!holds) std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    PmacroRecord macro{};
    const i16 result = cnc_rdpmacro(machine.handle(), 200000, &macro);
    unlock_channel(record, 0, 0);
    thread.join();
    EXPECT_EQ(std::min(result, others_result), RC_BUSY);
    EXPECT_EQ(std::max(result, others_result), RC_OK);
    EXPECT_EQ(machine.posted(), "");
}

TEST(PmacroWords, AreGivenUpWhereNobodyAnswers)
{
    WordMachine machine(8);
    machine.controller.words().values.clear();
    i16 words[10];
    u32 count = 10;
    EXPECT_EQ(read_pmacro_words(machine.record(), 20005, 20014, &count, words), RC_SYSTEM); // stalled
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(machine.area().control, WordTransferArea::IDLE);

    machine.controller.set<u32>(168, 12, WORDS); // they are in memory now
    const i16 written[] = {-1, -2};
    count = 2;
    EXPECT_EQ(write_pmacro_words(machine.record(), 2000006, 2000007, &count, written), RC_OK);
    EXPECT_EQ(machine.controller.read<i16>(WORDS + 14), -2);
    count = 1;
    EXPECT_EQ(read_pmacro_words(machine.record(), 20007, 20007, &count, words), RC_OK);
    EXPECT_EQ(words[0], -2);
    for (const u32 number : {19999u, 20008u, 85536u, 200008u, 6000000u})
        EXPECT_EQ(read_pmacro_words(machine.record(), number, number, &count, words), RC_NUMBER) << number;
    EXPECT_EQ(read_pmacro_words(machine.record(), 20001, 20000, &count, words), RC_NUMBER);
    EXPECT_EQ(read_pmacro_words(machine.record(), 20000, 20001, &count, words), RC_LENGTH);
}

TEST(PmacroWords, AreTriedFirstForTheRangesOfCallers)
{
    WordMachine machine(1600);
    machine.controller.set<u32>(168, 12, WORDS);
    Range range;
    range->first = 20000;
    range->last = 21700;
    for (u32 i = 0; i <= 1700; ++i) range[i] = {static_cast<i32>(i) - 5, 3, 0};
    EXPECT_EQ(cnc_wrpmacror(machine.handle(), 8 * 1701 + 10, range.get()), RC_OK);
    EXPECT_EQ(machine.controller.read<i16>(WORDS + 2 * 1599), 1594);
    EXPECT_EQ(machine.controller.read<i16>(WORDS + 2 * 1600), 0);
    Range read;
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 200000, 201700, 8 * 1600 + 9, read.get()), RC_LENGTH);
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 200000, 201700, 8 * 1600 + 10, read.get()), RC_OK);
    EXPECT_EQ(read->last, 201599);
    EXPECT_EQ(read[0].value, -5);
    EXPECT_EQ(read[1599].value, 1594);

    // Without the table they are asked for.
    machine.controller.set<u32>(168, 12, 0x84000000);
    machine.controller.answer(0x105D, answer_of<MacroValue>({{42, 0}}, DATA_PAIRS));
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 20000, 20000, 18, read.get()), RC_OK);
    EXPECT_EQ(read[0].value, 42);
    EXPECT_EQ(cnc_rdpmacror(machine.handle(), 90000, 90000, 18, read.get()), RC_NUMBER);
}

} // namespace kalep
