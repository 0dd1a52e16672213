#include "cnc/programs/transfer/dnc.h"

#include <kalep/programs.h>
#include <kalep/status.h>

#include "support/mortal_machine.h"

using namespace kalep;
using simulator::Dnc;
using test::Machine;

namespace
{

constexpr u32 RESETS = 314;                             // a table
constexpr u32 RING = (Dnc::SLOTS - 1) * Dnc::SLOT_SIZE; // one slot stays free

std::string long_text()
{
    std::string text = "O12(PART)\n";
    for (int line = 0; text.size() < 5 * RING; ++line) text += "N" + std::to_string(line) + "G01X1.5\n";
    return text;
}

// Starts and feeds all of a text; the controller works whenever its ring is full. Some may count each block
// as a reset.
void feed(Machine& machine, u16 handle, const std::string& text, u32 piece, bool counts_blocks = false)
{
    Dnc& dnc = machine.controller.dnc();
    u16 blocks = 0;
    dnc.wait_for("//STORAGE/O12");
    char program[64];
    ASSERT_EQ(cnc_dncstart2(handle, program), RC_OK);
    EXPECT_STREQ(program, "//STORAGE/O12");
    for (u32 sent = 0; sent < text.size();) {
        u32 count = std::min<u32>(piece, text.size() - sent);
        const i16 result = cnc_dnc2(handle, &count, text.data() + sent);
        ASSERT_TRUE(result == RC_OK || result == RC_NOT_READY) << result;
        if (result == RC_OK) {
            sent += count;
        } else {
            machine.controller.serve();
            if (counts_blocks) machine.controller.set<u16>(RESETS, 0, ++blocks);
        }
    }
    EXPECT_EQ(cnc_dncend2(handle, -1), RC_OK);
    while (dnc.end_code == 0) machine.controller.serve(); // it takes what is left first
    EXPECT_EQ(std::exchange(dnc.end_code, i16{0}), -1);
    EXPECT_EQ(dnc.text, text);
}

// A program that never comes to the end of its text.
const test::Part feeder("feed", [](const std::string& text) {
    u16 handle;
    char program[64];
    u32 count = text.size();
    if (cnc_allclibhndl2(0, &handle) != RC_OK || cnc_dncstart2(handle, program) != RC_OK ||
        cnc_dnc2(handle, &count, text.data()) != RC_OK)
        return 1;
    for (;;) std::this_thread::sleep_for(std::chrono::seconds(1));
    return 2;
});

} // namespace

TEST(DncOperation, BringsMoreThanItsRingHolds)
{
    Machine machine;
    for (const bool counts_blocks : {false, true})
        for (const u32 piece : {1, 64, 100, 100000})
            feed(machine, machine.handle(), long_text(), piece, counts_blocks);
}

TEST(DncOperation, IsWantedOnceItsPathHasBeenReset)
{
    Machine machine;
    machine.controller.store_programs();
    const u16 h = machine.handle();
    EXPECT_EQ(cnc_setpath(h, 2), RC_OK);
    char program[64];
    EXPECT_EQ(cnc_dncstart2(h, program), RC_REJECTED);
    EXPECT_EQ(cnc_reset(h), RC_OK);
    EXPECT_EQ(cnc_dncstart2(h, program), RC_OK);
    EXPECT_STREQ(program, "//STORAGE/JOBS/PATH2/O2000");
    u32 count = 3;
    EXPECT_EQ(cnc_dnc2(h, &count, "O1\n"), RC_OK);
    EXPECT_EQ(cnc_reset(h), RC_OK);
    EXPECT_EQ(cnc_dnc2(h, &count, "O1\n"), RC_END_OF_DATA);
    EXPECT_EQ(cnc_dncend2(h, -0x8000), RC_OK);
}

TEST(DncOperation, TakesWhatFindsRoom)
{
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    char program[64];
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    const std::string text(1000, 'X');
    u32 count = 1000;
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_OK);
    EXPECT_EQ(count, RING);
    EXPECT_EQ(dnc.write_index_copy(), dnc.indices().write);
    count = 5;
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_NOT_READY);
    EXPECT_EQ(count, 5u);
    for (u32 slot = 0; slot < Dnc::SLOTS; ++slot) machine.controller.serve();
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_OK);

    DncDiagnosisRecord shorter;
    DncDiagnosisRecord2 longer;
    shorter.reserved = longer.reserved = 0xA5A5;
    copy_text(std::string(64, 'P'), dnc.header().program);
    EXPECT_EQ(cnc_rddncdgndt(h, &shorter), RC_OK);
    EXPECT_EQ(cnc_rddncdgndt2(h, &longer), RC_OK);
    EXPECT_EQ(Text(shorter.program), std::string(16, 'P'));
    EXPECT_EQ(Text(longer.program), std::string(64, 'P'));
    EXPECT_EQ(longer.reserved, 0xA5A5);
    const std::vector<u32> values = {1, 0, 7, 0, 1, 0xA5A5, RING + 5};
    EXPECT_EQ((std::vector<u32>{shorter.state, shorter.abort_state, shorter.read_index, shorter.write_index,
                                shorter.times_empty, shorter.reserved, shorter.bytes_written}),
              values);
    EXPECT_EQ(longer.bytes_written, RING + 5);
}

TEST(DncOperation, BelongsToAHandleAndItsPath)
{
    Machine machine;
    const u16 h = machine.handle(), other = machine.open();
    Dnc& dnc = machine.controller.dnc();
    char program[64];
    u32 count = 1;
    EXPECT_EQ(cnc_dncstart2(h, program), RC_REJECTED); // it doesn't wait
    EXPECT_EQ(cnc_dnc2(h, &count, "X"), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_dncend2(h, -1), RC_NOT_AVAILABLE);

    dnc.wait_for("O12");
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    EXPECT_EQ(cnc_dncstart2(h, program), RC_BUSY);
    EXPECT_EQ(cnc_dncstart2(other, program), RC_BUSY);
    EXPECT_EQ(cnc_dnc2(other, &count, "X"), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_setpath(h, 2), RC_BUSY);
    count = 0;
    EXPECT_EQ(cnc_dnc2(h, &count, "X"), RC_LENGTH);
    EXPECT_EQ(cnc_dncend2(h, 7), RC_DATA);
    EXPECT_EQ(dnc.header().state, DNC_WAITS);

    count = 1;
    EXPECT_EQ(cnc_dnc2(h, &count, "X"), RC_OK);
    dnc.abort();
    EXPECT_EQ(cnc_dnc2(h, &count, "X"), RC_END_OF_DATA);
    dnc.header().state = DNC_ENDED;
    EXPECT_EQ(cnc_dnc2(h, &count, "X"), RC_END_OF_DATA);
    EXPECT_EQ(cnc_dncend2(h, 7), RC_OK); // it has ended by itself
    EXPECT_EQ(dnc.header().state, DNC_ENDED);
    feed(machine, other, "O1\n", 10);
}

// The operator has begun again, while the feeder stood still.
TEST(DncOperation, BringsTheMiddleOfItsTextToNoOther)
{
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    const auto empty_and_count = [&](u16 first, u16 second) {
        dnc.indices().read = dnc.indices().write;
        machine.controller.set<u16>(RESETS, 0, first, second);
    };
    const std::function<void()> signs[] = {
        [&] { dnc.wait_for("O12"); },   // the ring begins anew
        [&] { empty_and_count(1, 0); }, // it looks as if all was read, but for the resets
        [&] { empty_and_count(1, 1); },
    };
    for (const auto& begin_again : signs) {
        dnc.wait_for("O12");
        char program[64];
        u32 count = 4;
        ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
        EXPECT_EQ(cnc_dnc2(h, &count, "G0Z1"), RC_OK);
        begin_again();
        for (int call = 0; call < 2; ++call) EXPECT_EQ(cnc_dnc2(h, &count, "00G1"), RC_END_OF_DATA);
        EXPECT_EQ(cnc_dncend2(h, DNC_ABORTED), RC_OK);
        EXPECT_EQ(dnc.header().state, DNC_ABORTED); // whatever has begun, the controller gets the code
        feed(machine, h, "G1X5\n", 10);
    }
}

// Nothing tells what else the path counts as a reset.
TEST(DncOperation, GoesOnAfterItsTextWasRead)
{
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    char program[64];
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    const std::string text(2 * Dnc::SLOT_SIZE, 'X');
    u32 count = text.size();
    for (const u16 resets : {0, 1, 1, 1}) {
        machine.controller.set<u16>(RESETS, 0, resets);
        EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_OK);
        machine.controller.serve(); // half of it
    }
    while (dnc.indices().read != dnc.indices().write) machine.controller.serve();
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_OK);
    EXPECT_EQ(cnc_dncend2(h, DNC_COMPLETE), RC_OK);
}

TEST(DncOperation, EndsAlsoWhenTheResetCameBeforeTheLastSlotWasRead)
{
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    char program[64];
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    const std::string text(RING, 'X');
    u32 count = text.size();
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_OK);
    machine.controller.set<u16>(RESETS, 0, 1);
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_NOT_READY);
    machine.controller.serve();
    for (const i16 result : {RC_OK, RC_NOT_READY}) EXPECT_EQ(cnc_dnc2(h, &count, text.data()), result);
    dnc.indices().read = dnc.indices().write; // another operation begins
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_END_OF_DATA);
}

// The text of one call may be in the ring by then.
TEST(DncOperation, EndsAlsoWhenTheResetIsCountedAfterTheRingWasEmptied)
{
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    char program[64];
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    const std::string text(RING, 'X');
    u32 count = text.size();
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_OK);
    dnc.indices().read = dnc.indices().write;
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_OK);
    machine.controller.set<u16>(RESETS, 0, 1);
    EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_END_OF_DATA);
}

// What happens in the middle of a call, which may not notice it any more, shows in the next one.
TEST(DncOperation, EndsOnlyForAnotherThatBeginsWithinACall)
{
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    const std::string text(RING / 3, 'X');
    const auto count_reset = [&] { machine.controller.set<u16>(RESETS, 0, 1); };
    const auto empty = [&] { dnc.indices().read = dnc.indices().write, count_reset(); };
    const struct {
        bool was_read; // all that came before the call
        std::function<void()> event;
        i16 next_result;
    } cases[] = {
        {false, empty, RC_END_OF_DATA},
        {true, empty, RC_END_OF_DATA},
        {false, [&] { dnc.indices() = {}, count_reset(); }, RC_END_OF_DATA},
        {false, [&] { ++dnc.indices().read, count_reset(); }, RC_OK}, // the machine reads on
        {false, [&] { dnc.header().state = DNC_ENDED, dnc.indices().read = dnc.indices().write; },
         RC_END_OF_DATA},
    };
    for (const auto& [was_read, event, next_result] : cases) {
        bool in_time = true;
        u32 steps = 0; // with sanitizers they are many
        for (u32 moment = 1; in_time; moment += std::max(40u, steps / 25)) {
            steps = 0;
            machine.controller.set<u16>(RESETS, 0, 0);
            dnc.wait_for("O12");
            char program[64];
            u32 count = text.size();
            ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
            EXPECT_EQ(cnc_dnc2(h, &count, text.data()), RC_OK);
            while (was_read && dnc.indices().read != dnc.indices().write) dnc.serve();
            HandleRecord& record = machine.record();
            const auto at_moment = [&] {
                if (++steps == moment) event();
            };
            test::between_instructions(at_moment, [&] { dnc_write(record, &count, text.data()); });
            in_time = steps >= moment;
            if (dnc.header().state == DNC_ENDED) {
                EXPECT_EQ(dnc.indices().read, dnc.indices().write) << moment; // else the next one finds text
            }
            if (in_time) {
                EXPECT_EQ(cnc_dnc2(h, &count, text.data()), next_result) << moment;
            }
            EXPECT_EQ(cnc_dncend2(h, DNC_ABORTED), RC_OK);
        }
    }
}

// All of it was taken, but not read yet.
TEST(DncOperation, IsNotCompleteWhenAnotherHasBegun)
{
    Machine machine;
    machine.controller.store_programs();
    const u16 h = machine.handle();
    EXPECT_EQ(cnc_setpath(h, 2), RC_OK);
    EXPECT_EQ(cnc_reset(h), RC_OK);
    char program[64];
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    u32 count = 4;
    EXPECT_EQ(cnc_dnc2(h, &count, "G0Z1"), RC_OK);
    EXPECT_EQ(cnc_reset(h), RC_OK);
    EXPECT_EQ(cnc_dncend2(h, DNC_COMPLETE), RC_END_OF_DATA);
    EXPECT_EQ(machine.controller.dnc().header().state, DNC_ABORTED);
    EXPECT_EQ(cnc_dncend2(h, DNC_COMPLETE), RC_NOT_AVAILABLE);
}

TEST(DncOperation, OfAKilledProgramRunsAndEndsBeforeTheNext)
{
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    const std::string left(4 * Dnc::SLOT_SIZE, 'X');
    char program[64];
    {
        test::Child killed(test::own_program(), {"feed", left});
        ASSERT_TRUE(test::comes_true([&] {
            machine.controller.serve();
            return !dnc.text.empty();
        }));
    }
    for (; dnc.text != left; machine.controller.serve()) {
        EXPECT_EQ(cnc_dncstart2(h, program), RC_REJECTED);
        ASSERT_EQ(dnc.header().state, DNC_WAITS);
    }
    EXPECT_EQ(cnc_dncstart2(h, program), RC_REJECTED);
    machine.controller.serve();
    EXPECT_EQ(std::exchange(dnc.end_code, i16{0}), DNC_ABORTED);
    feed(machine, h, "G1X5\n", 10);
}

// Its text may be complete, so that the operation stays open until the next start.
TEST(DncOperation, OfAClosedHandleIsEndedByTheNextStart)
{
    const struct {
        i16 state, abort_state; // what has become of it before the text was read
        i16 next_state;
    } cases[] = {
        {DNC_WAITS, 0, DNC_WAITS},
        {DNC_WAITS, -1, DNC_ABORTED}, // nothing more will be read
        {DNC_ENDED, 0, DNC_ENDED},
        {DNC_COMPLETE, 0, DNC_COMPLETE}, // its program was killed while it ended
    };
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    char program[64];
    for (const auto& c : cases) {
        u16 closing;
        u32 count = 4;
        ASSERT_EQ(cnc_allclibhndl(&closing), RC_OK);
        dnc.wait_for("O12");
        ASSERT_EQ(cnc_dncstart2(closing, program), RC_OK);
        EXPECT_EQ(cnc_dnc2(closing, &count, "G0Z1"), RC_OK);
        EXPECT_EQ(cnc_freelibhndl(closing), RC_OK);
        EXPECT_EQ(dnc.header().state, DNC_WAITS);

        dnc.header().state = c.state;
        dnc.header().abort_state = c.abort_state;
        EXPECT_EQ(cnc_dncstart2(h, program), RC_REJECTED);
        EXPECT_EQ(dnc.header().state, c.next_state);
        for (int served = 0; served < 2; ++served) machine.controller.serve(); // the text, then the code
        EXPECT_EQ(cnc_dncstart2(h, program), RC_REJECTED);
        dnc.end_code = 0;
        feed(machine, h, "G1X5\n", 10);
    }
}

// An aborted call gives back all that its handle holds, so that others may feed the path.
TEST(DncOperation, IsLostByAnAbortedCall)
{
    Machine machine;
    const u16 h = machine.handle(), other = machine.open();
    Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    char program[64];
    u32 count = 4;
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    EXPECT_EQ(cnc_dnc2(h, &count, "G0Z1"), RC_OK);
    machine.controller.answer(0x104C, {.silent = true});
    machine.at_next_sleep([] { platform::raise(platform::CALL_ABORTED); });
    EXPECT_EQ(cnc_start(h), RC_SYSTEM);
    machine.controller.serve();
    EXPECT_EQ(cnc_dncstart2(other, program), RC_REJECTED);
    dnc.wait_for("O12");
    EXPECT_EQ(cnc_dncstart2(other, program), RC_OK);
    EXPECT_EQ(cnc_dnc2(h, &count, "G0Z1"), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_setpath(h, 2), RC_OK);
    EXPECT_EQ(cnc_dncend2(other, DNC_COMPLETE), RC_OK);
}

TEST(DncOperation, MovesNothingThroughASenselessRing)
{
    Machine machine;
    const u16 h = machine.handle();
    Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    char program[64];
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    TaskDescriptor& ring = machine.record().node_work_area->dnc_tasks[0];
    const TaskDescriptor sound = ring;
    const auto expect_nothing = [&] {
        const DncIndices before = dnc.indices();
        u32 count = 1;
        EXPECT_EQ(cnc_dnc2(h, &count, "X"), RC_UNKNOWN);
        EXPECT_EQ(dnc.indices().write, before.write);
        EXPECT_EQ(dnc.header().bytes_written, 0u);
        ring = sound;
    };
    for (const DncIndices wrong : {DncIndices{Dnc::SLOTS, 0}, DncIndices{0, Dnc::SLOTS}}) {
        dnc.indices() = wrong;
        expect_nothing();
    }
    dnc.indices() = {};
    ring.first_word = 0; // slots
    expect_nothing();
    ring.second_word = 0; // their size
    expect_nothing();
    ring.offsets[0] = 0x3FFFFFF; // their table
    expect_nothing();

    DncTable& table = machine.record().node_work_area->dnc_tables[0];
    const u32 entry = table.address + 8;
    view_put<u32>(COMMON_AREA, entry + 4, 0);
    EXPECT_EQ(cnc_dncstart2(h, program), RC_NO_OPTION);
    view_put<u16>(COMMON_AREA, entry, 0);
    EXPECT_EQ(cnc_dncstart2(h, program), RC_CNC_CODE_9);
    table.entries = 1;
    EXPECT_EQ(cnc_dncstart2(h, program), RC_UNKNOWN);
}

TEST(DncOperation, EndsWithTheSimulator)
{
    test::MortalMachine machine;
    const u16 h = machine.handle();
    machine.controller.dnc().wait_for("O12");
    char program[64];
    ASSERT_EQ(cnc_dncstart2(h, program), RC_OK);
    u32 count = 3;
    EXPECT_EQ(cnc_dnc2(h, &count, "O1\n"), RC_OK);
    machine.kill();
    EXPECT_EQ(cnc_dnc2(h, &count, "O1\n"), RC_SIMULATOR_GONE);
    EXPECT_EQ(cnc_dncend2(h, -1), RC_SIMULATOR_GONE);
    machine.revive();
    feed(machine, machine.open(), "O1\n", 10);
}
