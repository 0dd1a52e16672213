#include "cnc/check3d/rings.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <thread>

#include <kalep/handles.h>

#include "core/link/views.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 AXES = 32, PATHS = 10; // that the controller can have

// The caller's records, filled with a value that nothing delivers, and with a margin on both sides.
constexpr u32 UNTOUCHED = 0xA5A5A5A5;

struct Path {
    u32 words[15];
    u32 count;
    Chk3dAxisData axes[AXES];
};
struct Block {
    u32 paths;
    Path path[PATHS];
};

struct Records {
    static constexpr u32 BLOCKS = 20, MARGIN = 64, WORDS = BLOCKS * sizeof(Block) / 4;

    std::vector<u32> memory = std::vector<u32>(WORDS + 2 * MARGIN, UNTOUCHED);

    u32* data() { return memory.data() + MARGIN; }
    const Block& operator[](u32 index) { return reinterpret_cast<const Block*>(data())[index]; }
    bool untouched_from(u32 block) const
    {
        const auto is_untouched = [](u32 word) { return word == UNTOUCHED; };
        return std::all_of(memory.begin(), memory.begin() + MARGIN, is_untouched) &&
               std::all_of(memory.begin() + MARGIN + block * sizeof(Block) / 4, memory.end(), is_untouched);
    }
};

struct CheckedMachine : Machine {
    simulator::Check3d& check = controller.check3d();
    u16 h = 0;
    Records records;

    CheckedMachine() { check.pauses = true; }
    void start()
    {
        h = handle();
        ASSERT_EQ(cnc_3dchk_start2(h), RC_OK);
        posted();
    }
    // The ring that the next start finds.
    void start_with(const Check3dHeader& header)
    {
        controller.on(0x21F3, [=, this](const KernelQueueEntry&) {
            check.header() = header;
            return simulator::Answer{};
        });
        start();
    }
    DetailErrorRecord detail()
    {
        DetailErrorRecord detail{};
        EXPECT_EQ(cnc_getdtailerr(h, &detail), RC_OK);
        return detail;
    }
    std::string described(i16 result) // "5/4": with its detail
    {
        return std::to_string(result) + (result == RC_DATA ? "/" + std::to_string(detail().error) : "");
    }

    // The unread slots, without events: "5/4: 11 12".
    std::string read(u32 room)
    {
        records = {};
        i16 no_events = -1;
        std::string text = described(cnc_3dchk_rddata4(h, &room, records.data(), &no_events, nullptr));
        for (u32 i = 0; i < room; ++i) text += (i ? " " : ": ") + std::to_string(records[i].path[0].words[0]);
        EXPECT_TRUE(records.untouched_from(room));
        return text;
    }
    // The events that belong to the newest slot, in order: "5/1: 1 2 3".
    std::string read_events(i16 room)
    {
        records = {};
        u32 slots = 1;
        std::vector<Chk3dEventRecord> events(room);
        i16 count = room;
        std::string text = described(cnc_3dchk_rddata4(h, &slots, records.data(), &count, events.data()));
        for (i16 i = 0; i < std::min(count, room); ++i)
            text += (i ? " " : ": ") + std::to_string(events[i].words[0]);
        return text + (count > room ? " ..." : "");
    }
};

// Reads on and on, and misses a number only when it is told so.
struct Reader {
    CheckedMachine& machine;
    u32 next_slot = 1, next_event = 1; // 0: any
    u32 slots_read = 0, events_read = 0;

    void read(u32 room)
    {
        Records records;
        std::array<Chk3dEventRecord, 256> events;
        i16 count = events.size();
        const i16 result = cnc_3dchk_rddata4(machine.h, &room, records.data(), &count, events.data());
        if (result == RC_NOT_READY) return;
        ASSERT_TRUE(result == RC_OK || result == RC_DATA) << result;
        const auto detail = result == RC_DATA ? machine.detail() : DetailErrorRecord{};
        if (std::max(detail.error, detail.detail) >= CHK3D_SLOTS_LOST) next_slot = 0;
        const bool lost = detail.error == CHK3D_EVENTS_LOST;
        ASSERT_GT(room, 0u);
        for (u32 i = 0; i < room; ++i) take(records[i]);
        for (i16 i = 0; !lost && i < count; ++i) take(events[i]);
        if (lost) next_event = 0;
    }
    void take(const Block& slot)
    {
        const u32 number = slot.path[0].words[0];
        if (next_slot) {
            ASSERT_EQ(number, next_slot);
        }
        next_slot = number + 1;
        ++slots_read;
        ASSERT_EQ(slot.paths, 2u);
        for (u32 path = 0; path < 2; ++path) {
            for (u32 word = 0; word < 15; ++word)
                if (path > 0 || word != CHECK3D_EVENTS_END) {
                    ASSERT_EQ(slot.path[path].words[word], number);
                }
            ASSERT_EQ(slot.path[path].count, 3 - path);
            for (u32 axis = 0; axis < 3 - path; ++axis) {
                ASSERT_EQ(slot.path[path].axes[axis].word3, number);
                ASSERT_EQ(slot.path[path].axes[axis].word7, number);
                ASSERT_EQ(slot.path[path].axes[axis].word2, axis);
            }
        }
    }
    void take(const Chk3dEventRecord& event)
    {
        if (next_event) {
            ASSERT_EQ(event.words[0], next_event);
        }
        ASSERT_EQ(event.words[14], event.words[0]);
        ASSERT_EQ(event.path, (event.words[0] - 1) % 2 + 1);
        next_event = event.words[0] + 1;
        ++events_read;
    }
};

} // namespace

TEST(Check3d, StartsAndEnds)
{
    CheckedMachine machine;
    u32 data[sizeof(Block) / 4];
    const u16 h = machine.h = machine.handle();
    EXPECT_EQ(cnc_3dchk_rddata(h, data), RC_NOT_AVAILABLE);
    machine.expect(cnc_3dchk_start(h, 1, -2), "216C(1, -2)");
    machine.expect(cnc_3dchk_start2(h), "", RC_BUSY);
    machine.check.run(1);
    EXPECT_EQ(cnc_3dchk_rddata(h, data), RC_OK);

    machine.controller.answer(0x216D, simulator::refused(RC_REJECTED));
    machine.expect(cnc_3dchk_end(h), "216D()", RC_REJECTED);
    EXPECT_EQ(cnc_3dchk_rddata(h, data), RC_SYSTEM);
    machine.expect(cnc_3dchk_start2(h), "", RC_BUSY);
    machine.controller.answer(0x216D, {});
    machine.expect(cnc_3dchk_end(h), "216D()");
    EXPECT_EQ(cnc_3dchk_rddata(h, data), RC_NOT_AVAILABLE);

    machine.check.slots = 3; // found by the next start
    machine.expect(cnc_3dchk_start2(h), "21F3()");
    machine.check.run(3);
    EXPECT_EQ(machine.read(8), "5/3: 3");
    // All handles of the node read what the last one has started.
    machine.check.slots = 5;
    EXPECT_EQ(cnc_3dchk_start2(machine.open()), RC_OK);
    machine.check.run(4);
    EXPECT_EQ(machine.read(8), "0: 1 2 3 4");
    machine.controller.answer(0x21F3, simulator::refused(RC_REJECTED));
    machine.h = machine.open();
    EXPECT_EQ(cnc_3dchk_start2(machine.h), RC_REJECTED);
    EXPECT_EQ(cnc_3dchk_rddata(machine.h, data), RC_NOT_AVAILABLE);
}

TEST(Check3d, ReadsAllSlotsInTheirOrder)
{
    CheckedMachine machine;
    machine.check.gap = 12;
    machine.start();
    Check3dCounters& counters = machine.check.header().counters;
    const struct {
        u32 cycles, room;
        const char* read;
    } steps[] = {
        {0, 8, "10"}, // the ring is empty
        {3, 8, "0: 1 2 3"},
        {0, 8, "10"},
        {3, 2, "5/4: 5 6"},
        {4, 0xFFFFFFFF, "0: 7 8 9 10"}, // around the end
        {7, 7, "0: 11 12 13 14 15 16 17"},
        {8, 8, "5/3: 25"}, // the oldest may be overwritten already
        {1, 1, "0: 26"},
    };
    for (const auto& [cycles, room, read] : steps) {
        machine.check.run(cycles);
        EXPECT_EQ(machine.read(room), read) << cycles << " " << room;
    }
    EXPECT_EQ(counters.reads, 7u); // without the first
    u32 no_room = 0;
    i16 no_events = -1;
    EXPECT_EQ(cnc_3dchk_rddata4(machine.h, &no_room, machine.records.data(), &no_events, nullptr), RC_NUMBER);

    // Numbers begin again behind the last multiple of 8.
    counters = {0xFFFFFFF7, 0xFFFFFFFF, 0xFFFFFFF7};
    machine.check.run(3);
    EXPECT_EQ(machine.read(8), "0: 4294967288 1 2");
    EXPECT_EQ(counters.reads, 1u);
    counters.taken = 0xFFFFFFF8;
    EXPECT_EQ(machine.read(8), "0: 1 2");
    counters.taken = 0xFFFFFFF6;
    EXPECT_EQ(machine.read(3), "5/4: 4294967288 1 2");
}

TEST(Check3d, ReadsTheNewestSlot)
{
    CheckedMachine machine;
    machine.check.slots = 4;
    machine.start();
    Records& records = machine.records;
    EXPECT_EQ(cnc_3dchk_rddata(machine.h, records.data()), RC_NOT_READY);
    EXPECT_TRUE(records.untouched_from(0));
    for (const u32 cycles : {5, 3, 64}) {
        machine.check.run(cycles);
        const u32 number = machine.check.header().counters.written;
        ASSERT_EQ(cnc_3dchk_rddata(machine.h, records.data()), RC_OK);
        EXPECT_EQ(records[0].path[0].words[0], number & ~0x40u);
        EXPECT_EQ(records[0].path[0].words[1], number);
        EXPECT_EQ(records[0].path[1].words[0], number & ~0x40u);
        EXPECT_EQ(records[0].path[1].axes[1].word3, number);
        EXPECT_EQ(machine.check.header().counters.taken, number);
    }
    EXPECT_EQ(machine.read(1), "10");
    EXPECT_TRUE(records.untouched_from(1));
}

TEST(Check3d, PutsAxesInTheirPlaces)
{
    CheckedMachine machine;
    machine.check.axes = {{0, 4}, {1, 1}, {0, 1}, {5, 0}};
    machine.start();
    machine.check.run(1);
    machine.read(1);
    const Block& slot = machine.records[0];
    const auto values = [&](u32 path) {
        std::vector<u32> values;
        for (u32 axis = 0; axis < 6; ++axis) values.push_back(slot.path[path].axes[axis].word3);
        return values;
    };
    EXPECT_EQ(slot.path[0].count, 2u);
    EXPECT_EQ(values(0), (std::vector<u32>{0, 1, 0, 0, 1, UNTOUCHED}));
    EXPECT_EQ(slot.path[1].count, 1u);
    EXPECT_EQ(values(1), (std::vector<u32>{0, 1, UNTOUCHED, UNTOUCHED, UNTOUCHED, UNTOUCHED}));
}

TEST(Check3d, ReadsEventsInTheirOrder)
{
    CheckedMachine machine;
    machine.start();
    const auto cycle_with = [&](u32 events) {
        machine.check.events = events;
        machine.check.run(1);
    };
    cycle_with(3);
    EXPECT_EQ(machine.read_events(2), "5/1: 1 2 ...");
    cycle_with(0);
    EXPECT_EQ(machine.read_events(3), "0: 1 2 3");
    cycle_with(0);
    EXPECT_EQ(machine.read_events(3), "0");

    cycle_with(247);
    machine.read_events(256); // up to 250
    cycle_with(10);
    EXPECT_EQ(machine.read_events(10), "0: 251 252 253 254 255 256 257 258 259 260");
    cycle_with(256);
    EXPECT_EQ(machine.read_events(256), "5/2");
    cycle_with(1);
    EXPECT_EQ(machine.read_events(256), "0: 517");

    // A full ring that has never been read.
    machine.expect(cnc_3dchk_end(machine.h), "216D()");
    machine.start();
    cycle_with(256);
    EXPECT_TRUE(machine.read_events(256).ends_with(" 255 256"));
    cycle_with(2);
    EXPECT_EQ(machine.read_events(256), "0: 257 258");

    // Why slots are missing stands beside what happened to the events.
    cycle_with(2);
    cycle_with(0);
    EXPECT_EQ(machine.read_events(1), "5/1: 259 ...");
    EXPECT_EQ(machine.detail().detail, CHK3D_SLOTS_SKIPPED);
}

TEST(Check3d, SortsEventsByPath)
{
    CheckedMachine machine;
    machine.check.events = 5;
    machine.start();
    const auto expect_events = [&](auto read) {
        machine.check.run(1);
        const u32 first = 5 * machine.check.header().counters.written - 4;
        const u32 path = (first - 1) % 2; // of the first event
        constexpr u16 ROOM = 3;
        std::vector<Chk3dPathEvent> events(ROOM * 2);
        std::array<u16, PATHS> counts;
        counts.fill(ROOM);
        ASSERT_EQ(read(counts.data(), events.data()), RC_OK);
        EXPECT_EQ(counts[path], 3);
        EXPECT_EQ(counts[1 - path], 2);
        EXPECT_EQ(counts[9], 0);
        for (u32 i = 0; i < 5; ++i) {
            const Chk3dPathEvent& event = events[(path + i) % 2 * ROOM + i / 2];
            EXPECT_EQ(event.words1[0], first + i);
            EXPECT_EQ(event.number, i + 1);
            EXPECT_EQ(event.words2[2], first + i);
        }
        machine.check.run(1);
        counts = {2, 2};
        EXPECT_EQ(machine.described(read(counts.data(), events.data())), "5/1");
        EXPECT_EQ(counts[1 - path], 3);
        machine.check.run(1);
        counts = {2, 1};
        EXPECT_EQ(read(counts.data(), events.data()), RC_NUMBER);
        machine.check.event_state().read = 15 * (machine.check.header().counters.written / 3);
    };
    expect_events([&](u16* counts, Chk3dPathEvent* events) {
        return cnc_3dchk_rddata2(machine.h, machine.records.data(), counts, events);
    });
    expect_events([&](u16* counts, Chk3dPathEvent* events) {
        u32 slots = 8;
        return cnc_3dchk_rddata3(machine.h, &slots, machine.records.data(), counts, events);
    });
}

TEST(Check3d, TellsAReaderWhatItMissed)
{
    CheckedMachine machine;
    machine.start();
    Reader reader{machine};
    for (u32 turn = 0; turn < 3000 && !testing::Test::HasFatalFailure(); ++turn) {
        machine.check.events = turn % 50 == 0 ? 200 : turn % 7;
        machine.check.run(turn % 11);
        reader.read(1 + turn % 9);
    }
    EXPECT_GT(reader.slots_read, 3000u);
    EXPECT_GT(reader.events_read, 3000u);
}

TEST(Check3d, ReadsWhatTheControllerIsWriting)
{
    CheckedMachine machine;
    machine.start();
    std::atomic<bool> over = false;
    std::thread writer([&] {
        for (u32 cycle = 0; !over; ++cycle) {
            machine.check.run(1);
            if (cycle % 5 == 0) std::this_thread::yield();
        }
    });
    Reader reader{machine};
    for (u32 turn = 0; turn < 20000 && !testing::Test::HasFatalFailure(); ++turn) reader.read(7);
    over = true;
    writer.join();
    EXPECT_GT(reader.slots_read, 0u);
}

TEST(Check3d, TakesNothingThatFindsNoRoom)
{
    constexpr u32 USED = sizeof(Check3dPath) + sizeof(Check3dEntry);
    const struct {
        const char* what;
        Check3dHeader header;
        i16 path = 0, axis = 0; // of the entry
        const char *read = "5/0", *newest = "5/0";
    } rows[] = {
        {"sound", {2, 2, 8, USED, 1, 1}, 0, 31, "0: 0 0 0", "0"},
        {"no version", {0, 2, 8, USED, 1, 1}, 0, 0, "-7: 0 0 0", "-7"},
        {"no level", {2, 0, 8, USED, 1, 1}, 0, 0, "-7: 0 0 0", "-7"},
        {"no slots", {2, 2, 0, USED, 1, 1}},
        {"slots without a byte", {2, 2, 8, 0, 0, 0}},
        {"a ring beyond the memory", {2, 2, 0x80000000, USED, 1, 1}},
        {"records beyond their slot", {2, 2, 8, USED - 1, 1, 1}},
        {"slots of 64 KB", {2, 2, 8, 0x10001, 1, 1}},
        {"three slots in more than 64 KB", {2, 2, 8, 0x8000, 1, 1}, 0, 0, "5/0", "0"},
        {"fewer than no paths", {2, 2, 8, USED, -1, 1}},
        {"fewer than no entries", {2, 2, 8, USED, 1, -1}},
        {"too many paths", {2, 2, 8, 0x1000, 11, 1}},
        {"all paths", {2, 2, 8, 0x10000, 32767, 32767}},
        {"an entry before the first path", {2, 2, 8, USED, 1, 1}, -1, 0},
        {"an entry behind the last path", {2, 2, 8, USED, 1, 1}, 15, 0},
        {"an entry before the first axis", {2, 2, 8, USED, 1, 1}, 0, -1},
        {"an entry behind the last axis", {2, 2, 8, USED, 1, 1}, 0, 32},
    };
    for (const auto& [what, header, path, axis, read, newest] : rows) {
        SCOPED_TRACE(what);
        CheckedMachine machine;
        machine.start_with(header);
        machine.check.header().counters.written = 3;
        const Check3dEntry entry{path, axis};
        for (u32 slot = 0; slot < 3; ++slot)
            std::memcpy(machine.controller.memory(cnc_address(COMMON_AREA, 0xE0000), 0x100000) +
                            slot * std::min(header.slot_bytes, 0x10000u) + sizeof(Check3dPath),
                        &entry, sizeof entry);
        machine.records = {};
        EXPECT_EQ(machine.described(cnc_3dchk_rddata(machine.h, machine.records.data())), newest);
        EXPECT_TRUE(machine.records.untouched_from(*newest == '0'));
        machine.check.header().counters.taken = 0;
        if (*read != '-') {
            EXPECT_EQ(machine.read(3), read);
        }
    }
}

TEST(Check3d, TakesNoEventsThatMakeNoSense)
{
    CheckedMachine machine;
    machine.check.events = 2;
    machine.start();
    const auto expect_refused = [&](u32& place, u32 value) {
        machine.check.run(1);
        const u32 before = std::exchange(place, value);
        EXPECT_EQ(machine.read_events(256), "5/0");
        place = before;
    };
    expect_refused(machine.check.event(0).path, PATHS);
    expect_refused(machine.check.event_state().read, 257);
    expect_refused(reinterpret_cast<Check3dPath*>(machine.check.slot(2))->words[CHECK3D_EVENTS_END], 257);
    machine.check.run(1);
    EXPECT_EQ(machine.read_events(256), "0: 1 2 3 4 5 6 7 8");
}

TEST(Check3d, TellsAboutPrograms)
{
    CheckedMachine machine;
    const u16 h = machine.handle();
    const u8 key[16] = {1, 0, 0, 0, 2};
    std::array<char, 957> text;
    u32 value = 0;
    std::vector<u32> answer(240, 0x41414141); // no end
    answer[0] = 12;
    machine.controller.answer(0x216E, simulator::answer_of(answer, DATA_QUADS));
    text.fill('x');
    machine.expect(cnc_3dchk_getprginfo(h, key, text.data(), &value), "216E(type 6) 1 2 0 0");
    EXPECT_EQ(value, 12u);
    EXPECT_EQ(std::string(text.data()), std::string(955, 'A'));
    EXPECT_EQ(text[956], 'x');

    answer[2] = 0x42;
    machine.controller.answer(0x216E, simulator::answer_of(answer, DATA_QUADS));
    text.fill('x');
    EXPECT_EQ(cnc_3dchk_getprginfo(h, key, text.data(), &value), RC_OK);
    EXPECT_EQ(std::string(text.data()), "AAAAB");
    EXPECT_EQ(text[6], 'x');
}

TEST(Check3d, StopsTheMachineByPath)
{
    CheckedMachine machine;
    std::vector<u32> words(2 * PATHS, 7);
    const auto written = [&](u32 word) {
        return machine.controller.read<u32>(cnc_address(COMMON_AREA, CHECK3D_STOPS + 4 * word));
    };
    EXPECT_EQ(cnc_3dchk_mchn_stop(machine.handle(), words.data()), RC_OK);
    EXPECT_EQ(written(0), 0u); // no check yet
    machine.start();
    EXPECT_EQ(cnc_3dchk_mchn_stop(machine.h, words.data()), RC_OK);
    EXPECT_EQ(written(3), 7u);
    EXPECT_EQ(written(4), 0u);
    machine.expect(cnc_3dchk_end(machine.h), "216D()");
    machine.start_with({2, 2, 8, 1000, 12, 0});
    EXPECT_EQ(cnc_3dchk_mchn_stop(machine.h, words.data()), RC_OK);
    EXPECT_EQ(written(2 * PATHS - 1), 7u);
    EXPECT_EQ(written(2 * PATHS), 0u);
}
