#include "cnc/offsets/work_offsets.h"

#include <numeric>
#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using simulator::answer_of;
using test::Machine;

const simulator::Setup TEN_AXES{.axes = "XYZABCUVWE"};
constexpr u32 SLOTS = 32; // axes that this node could have
constexpr u32 WORK_OFFSETS = 76, BACKGROUND = 121, ALTERNATIVE = 237;

// A record with room for any range.
template <typename Record>
struct Range {
    alignas(Record) std::byte memory[8 + 60 * SLOTS * sizeof(Record::data[0])] = {};

    Record& operator*() { return *reinterpret_cast<Record*>(memory); }
    Record* operator->() { return &**this; }
    auto* data() { return (*this)->data; }
};

std::vector<i32> read_one(Machine& machine, i16 number, u32 axes)
{
    WorkOffsetRecord read;
    EXPECT_EQ(cnc_rdzofs(machine.handle(), number, -1, sizeof read, &read), RC_OK);
    EXPECT_EQ(read.number, number);
    EXPECT_EQ(read.axis, -1);
    return {read.data, read.data + axes};
}

} // namespace

TEST(WorkOffsets, ReadBackAsTheyWereWritten)
{
    Machine machine;
    const u16 h = machine.handle();
    i16 count;
    EXPECT_EQ(cnc_rdzofsinfo(h, &count), RC_OK);
    EXPECT_EQ(count, 55);

    const WorkOffsetRecord all{.number = 1, .axis = -1, .data = {12345, -1, 2147483647}};
    const WorkOffsetRecord y{.number = 54, .axis = 2, .data = {-678}};
    machine.expect(cnc_wrzofs(h, 16, &all), "2015(type 6) 12345 3 1 0 -1 3 1 1 2147483647 3 1 2");
    machine.expect(cnc_wrzofs(h, 8, &y), "2016(type 6) -678 3 47 1");
    EXPECT_EQ(read_one(machine, 1, 3), (std::vector<i32>{12345, -1, 2147483647}));
    EXPECT_EQ(read_one(machine, 54, 3), (std::vector<i32>{0, -678, 0}));
    WorkOffsetRecord read;
    EXPECT_EQ(cnc_rdzofs(h, 54, 2, 8, &read), RC_OK);
    EXPECT_EQ(read.data[0], -678);
    EXPECT_EQ(machine.posted(), "");

    machine.record().node_work_area->config.function64_gate = 1;
    const WorkOffset64Record doubles{
        .number = 7, .axis = -1, .data = {{1.25, 4, 9}, {-3, -1, 9}, {1e10, 3, 9}}};
    machine.expect(cnc_wrzofs64(h, 56, &doubles), "2016(type 9) 1.25 4 0 0 0 -3 3 0 0 1 10000000000 3 0 0 2");
    Range<WorkOffset64RangeRecord> doubles_read;
    doubles_read.data()[0].reserved = 7;
    EXPECT_EQ(cnc_rdzofsr64(h, 7, -1, 7, 8 + 16 * SLOTS, &*doubles_read), RC_OK);
    for (const auto& [i, value] : {std::pair(0, 0.125), {1, -3.0}, {2, 1e10}, {3, 0.0}})
        EXPECT_EQ(doubles_read.data()[i].value, value) << i;
    EXPECT_EQ(doubles_read.data()[0].decimals, 3);
    EXPECT_EQ(doubles_read.data()[0].reserved, 7);
}

// From the standard offsets into the extended ones.
TEST(WorkOffsets, RangesTakeSeveralRequests)
{
    Machine machine(TEN_AXES);
    const u16 h = machine.handle();
    Range<WorkOffsetRangeRecord> written, read;
    *written = {.first = 0, .axis = -1, .last = 54};
    std::iota(written.data(), written.data() + 55 * SLOTS, 1);
    EXPECT_EQ(cnc_wrzofsr(h, 8 + 4 * 55 * SLOTS - 1, &*written), RC_LENGTH);
    EXPECT_EQ(cnc_wrzofsr(h, 8 + 4 * 55 * SLOTS, &*written), RC_OK);
    EXPECT_EQ(machine.controller.count(0x2015), 3);  // 7 of 10 values
    EXPECT_EQ(machine.controller.count(0x2016), 17); // 5, 12, 12, 12 and 7 of 10

    EXPECT_EQ(cnc_rdzofsr(h, 0, -1, 54, 8 + 4 * 55 * SLOTS - 1, &*read), RC_LENGTH);
    EXPECT_EQ(read->last, 0);
    EXPECT_EQ(cnc_rdzofsr(h, 7, -1, 99, 8 + 4 * 55 * SLOTS, &*read), RC_OK); // four whole pieces
    EXPECT_EQ(cnc_rdzofsr(h, 0, -1, 99, 8 + 4 * 55 * SLOTS, &*read), RC_OK);
    EXPECT_EQ(read->first, 0);
    EXPECT_EQ(read->axis, -1);
    EXPECT_EQ(read->last, 54);
    for (u32 i = 0; i < 55 * SLOTS; ++i)
        ASSERT_EQ(read.data()[i], i % SLOTS < 10 ? written.data()[i] : 0) << i;

    EXPECT_EQ(cnc_rdzofsr(h, 50, 10, 52, 20, &*read), RC_OK);
    for (u32 i = 0; i < 3; ++i) EXPECT_EQ(read.data()[i], written.data()[(50 + i) * SLOTS + 9]);
    *written = {.first = 50, .axis = 10, .last = 52};
    written.data()[2] = -5;
    EXPECT_EQ(cnc_wrzofsr(h, 20, &*written), RC_OK);
    EXPECT_EQ(read_one(machine, 52, 10).back(), -5);
}

// The caller names eight axes; the others keep their offsets.
TEST(WorkOffsets, ChangeTheAxesThatHaveValues)
{
    Machine machine(TEN_AXES);
    const u16 h = machine.handle();
    const WorkOffsetRecord ten{.number = 8, .axis = -1, .data = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}};
    EXPECT_EQ(cnc_wrzofs(h, sizeof ten, &ten), RC_OK);

    const auto set_limit = [&](bool set) { machine.record().options[LIBOPT_AXIS_LIMIT_8] = set; };
    set_limit(true);
    const WorkOffsetRecord eight{.number = 8, .axis = -1, .data = {10, 20, 30, 40, 50, 60, 70, 80, 666, 666}};
    EXPECT_EQ(cnc_wrzofs(h, 4 + 4 * 8, &eight), RC_OK);
    set_limit(false);
    EXPECT_EQ(read_one(machine, 8, 10), (std::vector<i32>{10, 20, 30, 40, 50, 60, 70, 80, 9, 10}));

    set_limit(true);
    Range<WorkOffsetRangeRecord> range;
    *range = {.first = 7, .axis = -1, .last = 8};
    std::iota(range.data(), range.data() + 20, 100);
    EXPECT_EQ(cnc_wrzofsr(h, 8 + 4 * 16, &*range), RC_OK);
    EXPECT_EQ(cnc_rdzofsr(h, 8, -1, 8, 8 + 4 * 8, &*range), RC_OK);
    EXPECT_EQ(range.data()[7], 115);
    set_limit(false);
    EXPECT_EQ(read_one(machine, 7, 10), (std::vector<i32>{100, 101, 102, 103, 104, 105, 106, 107, 0, 0}));
    EXPECT_EQ(read_one(machine, 8, 10), (std::vector<i32>{108, 109, 110, 111, 112, 113, 114, 115, 9, 10}));
}

TEST(WorkOffsets, ShowWhatTheKernelStores)
{
    Machine machine;
    const u16 h = machine.handle();
    simulator::Controller& controller = machine.controller;
    const CncAddress x = controller.get<CncAddress>(WORK_OFFSETS, 24);
    const struct {
        f64 stored;
        u32 unit, inches;
        u8 mode;
        i32 value;
        f64 exact;
        i32 decimals;
    } cases[] = {
        {1234567800, 0x10, 0, 0, 12345, 12345.678, 3},       {-1234567800, 0x10, 0, 0, -12345, -12345.678, 3},
        {1234567800, 0x10, 1, 0, 4860, 4860.503, 4}, // inches
        {1234567800, 0x11, 1, 0, 12345, 12345.678, 3},       {1234567800, 0x40, 0, 0, 12345678, 12345678, 6},
        {1234567800, 0x40, 0, 2, 1234567, 12345678, 6}, // corrected, but not as a double
        {1234567800, 0x70, 0, 0, 1234567800, 1234567800, 9}, {3e14, 0x10, 0, 0, 2147483647, 3e9, 3},
        {-3e14, 0x10, 0, 0, -2147483648, -3e9, 3},
    };
    for (const auto& c : cases) {
        controller.write<f64>(x, c.stored);
        controller.set<u32>(2, 0, c.unit);
        controller.set<u32>(40, 20, c.inches);
        controller.set<u8>(153, 5, c.mode);
        WorkOffsetRecord value;
        WorkOffset64RangeRecord exact;
        EXPECT_EQ(cnc_rdzofs(h, 0, 1, 8, &value), RC_OK);
        EXPECT_EQ(cnc_rdzofsr64(h, 0, 1, 0, 24, &exact), RC_OK);
        EXPECT_EQ(value.data[0], c.value) << c.stored << ", " << c.unit;
        EXPECT_NEAR(exact.data[0].value, c.exact, 0.001) << c.stored << ", " << c.unit;
        EXPECT_EQ(exact.data[0].decimals, c.decimals);
    }
}

// Extended and alternative offsets lie in pages that the kernel moves, background editing has tables of its
// own.
TEST(WorkOffsets, AreFoundWhereTheKernelKeepsThem)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    constexpr f64 UNIT = 100'000; // of X, Y and Z
    constexpr u32 MOVED = 200, PAGE_BYTES = 0x100, STRIDE = 0x400;
    const CncAddress extended = controller.get<CncAddress>(WORK_OFFSETS, 0);
    controller.set<u32>(135, 4, controller.table(MOVED), PAGE_BYTES, extended, PAGE_BYTES, 1);
    controller.set<u32>(135, 24, 1);
    controller.set<u32>(131, 16, 1u << 20 | 1); // the first page lies in the second place
    controller.set<f64>(MOVED, PAGE_BYTES, 7 * UNIT, 8 * UNIT);
    controller.write<f64>(extended, 666, 666, 666);
    controller.write<f64>(extended + 8 * SLOTS, 9 * UNIT); // not moved

    controller.set<u32>(ALTERNATIVE, 0, controller.table(ALTERNATIVE, 0x100),
                        controller.table(ALTERNATIVE, 0x8000));
    controller.set<f64>(ALTERNATIVE, 0x100 + 8 * SLOTS * 7, 17 * UNIT, 18 * UNIT);
    controller.set<f64>(ALTERNATIVE, 0x8000 + 8 * 7 + STRIDE, 28 * UNIT);

    controller.set<u32>(BACKGROUND, 0, controller.table(BACKGROUND, 0x100), STRIDE);
    controller.set<u32>(BACKGROUND, 12, 7, 48);
    controller.set<u32>(BACKGROUND, 20 + 8 * 6, controller.table(BACKGROUND, 0x80));
    controller.set<f64>(BACKGROUND, 0x80 + STRIDE, 36 * UNIT);
    controller.set<f64>(BACKGROUND, 0x100, 37 * UNIT, 39 * UNIT);

    using Body = decltype(read_zofs);
    const struct {
        Body* read;
        u32 number;
        std::vector<i32> values;
    } cases[] = {
        {read_zofs, 7, {7, 8, 0}},         {read_zofs, 8, {9, 0, 0}},     {read_zofs, 10007, {17, 18, 0}},
        {read_zofs_bg, 6, {0, 36, 0}},     {read_zofs_bg, 7, {37, 0, 0}}, {read_zofs_bg, 8, {39, 0, 0}},
        {read_zofs_bg, 10007, {0, 28, 0}},
    };
    for (const auto& [read, number, wanted] : cases) {
        ValuePair values[3];
        u32 count;
        EXPECT_EQ(read(machine.record(), number, ALL_AXES, number, 3, std::span(values), count), RC_OK);
        EXPECT_EQ(count, 3u);
        for (u32 i = 0; i < 3; ++i) EXPECT_EQ(values[i], (ValuePair{wanted[i], 3})) << number;
    }

    Range<WorkOffsetRangeRecord> range;
    EXPECT_EQ(cnc_rdzofsr(machine.handle(), 10007, 1, 10099, 8 + 4 * 48, &*range), RC_OK);
    EXPECT_EQ(range->first, 10007);
    EXPECT_EQ(range->last, 10054);
    EXPECT_EQ(range.data()[0], 17);

    WorkOffsetRecord y;
    EXPECT_EQ(cnc_rdzofs_bg(machine.handle(), 6, 2, 8, &y), RC_OK);
    EXPECT_EQ(y.data[0], 36);
    EXPECT_EQ(cnc_rdzofsr_bg(machine.handle(), 6, 1, 8, 20, &*range), RC_OK);
    EXPECT_EQ(range.data()[1], 37);
    EXPECT_EQ(range.data()[2], 39);
}

// Z of path 2, then Y. Each has the unit of its own path.
TEST(WorkOffsets, KnowTheAlternativeNumbering)
{
    Machine machine;
    const u16 h = machine.handle();
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(264, 0, 4, 1, -1);
    controller.set<u32>(265, 0, 2);
    controller.set<u32>(266, 4 * 1, 0, 0, 0, 1);
    controller.set<u32>(40, 56 + 20, 1); // path 2 has inches
    controller.write<f64>(controller.get<CncAddress>(WORK_OFFSETS, 24), 666, 5e5, 666, 666, 25.5e5);
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;

    WorkOffsetRecord offset{};
    EXPECT_EQ(cnc_rdzofs(h, 0, -1, sizeof offset, &offset), RC_OK);
    EXPECT_EQ(offset.data[0], 10); // ten-thousandths of an inch
    EXPECT_EQ(offset.data[1], 5);
    EXPECT_EQ(cnc_rdzofs(h, 0, 3, sizeof offset, &offset), RC_ATTRIBUTE);

    controller.answer_unknown({});
    offset = {.number = 6, .axis = -1, .data = {1, 2, 3}};
    machine.expect(cnc_wrzofs(h, 16, &offset), "2234(type 6) 1 4 6 0 2 3 6 1");
    offset = {.number = 10008, .axis = 2, .data = {1}};
    machine.expect(cnc_wrzofs(h, 16, &offset), "2235(type 6) 1 3 10001 1");

    // Doubles are sent in the standard one, for the same axes.
    machine.record().node_work_area->config.function64_gate = 1;
    const WorkOffset64Record first{.number = 6, .axis = 1, .data = {{0.5, -1}}},
        second{.number = 6, .axis = 2, .data = {{0.5, -1}}},
        all{.number = 6, .axis = -1, .data = {{1, 3}, {2, 3}, {3, 3}}};
    machine.expect(cnc_wrzofs64(h, 24, &second), "", RC_UNKNOWN); // nothing tells of changes
    controller.set<u32>(263, 0, 1);
    machine.expect(cnc_wrzofs64(h, 24, &second), "2015(type 9) 0.5 3 0 6 1");
    machine.expect(cnc_wrzofs64(h, 24, &first), "", RC_ATTRIBUTE); // of path 2
    controller.set<i32>(264, 0, 2, 0, 1);
    controller.set<u32>(265, 0, 3);
    machine.expect(cnc_wrzofs64(h, 56, &all), "2015(type 9) 1 3 0 6 2 2 3 0 6 0 3 3 0 6 1");
}

TEST(WorkOffsets, CheckTheirArguments)
{
    Machine machine;
    const u16 h = machine.handle();
    const struct {
        i16 number, axis, length, read, written;
    } cases[] = {
        {0, -1, 16, RC_OK, RC_OK},
        {0, -1, 15, RC_LENGTH, RC_LENGTH},
        {0, 1, 7, RC_LENGTH, RC_LENGTH},
        {0, -2, 16, RC_OK, RC_ATTRIBUTE},
        {0, 0, 16, RC_ATTRIBUTE, RC_ATTRIBUTE},
        {0, 4, 16, RC_ATTRIBUTE, RC_ATTRIBUTE},
        {55, 1, 16, RC_NUMBER, RC_NUMBER},
        {-1, 1, 16, RC_NUMBER, RC_NUMBER},
        {10055, 1, 16, RC_NUMBER, RC_NUMBER},
    };
    for (const auto& c : cases) {
        WorkOffsetRecord offset{.number = c.number, .axis = c.axis};
        EXPECT_EQ(cnc_wrzofs(h, c.length, &offset), c.written) << c.number << ", " << c.axis;
        EXPECT_EQ(cnc_rdzofs(h, c.number, c.axis, c.length, &offset), c.read) << c.number << ", " << c.axis;
    }
    WorkOffsetRangeRecord range{.first = 2, .axis = 1, .last = 1};
    EXPECT_EQ(cnc_rdzofsr(h, 2, 1, 1, sizeof range, &range), RC_NUMBER);
    EXPECT_EQ(cnc_wrzofsr(h, sizeof range, &range), RC_NUMBER);
    EXPECT_EQ(cnc_wrzofsr(h, 7, &range), RC_LENGTH);
    const WorkOffset64Record doubles{.axis = 1};
    EXPECT_EQ(cnc_wrzofs64(h, sizeof doubles, &doubles), RC_NO_OPTION);

    // A body needs room for each number.
    ValuePair values[8];
    u32 count;
    EXPECT_EQ(read_zofs(machine.record(), 0, ALL_AXES, 2, 3, values, count), RC_LENGTH);
    EXPECT_EQ(write_zofs(machine.record(), 0, ALL_AXES, 2, 3, values), RC_LENGTH);
    EXPECT_EQ(write_zofs(machine.record(), 53, ALL_AXES, 99, 3, values), RC_OK);
}

TEST(WorkOffsets, AreAnOption)
{
    Machine machine;
    machine.controller.answer(0x0013, answer_of<u32>({0}));
    const u16 h = machine.handle();
    i16 count;
    WorkOffsetRecord offset{.axis = 1};
    OffsetLimitRecord limits;
    EXPECT_EQ(cnc_rdzofsinfo(h, &count), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdzofs(h, 0, 1, 8, &offset), RC_NO_OPTION);
    EXPECT_EQ(cnc_wrzofs(h, 8, &offset), RC_NO_OPTION);
    EXPECT_EQ(cnc_zofs_rnge(h, 0, 1, &limits), RC_NO_OPTION);

    // Here only the alternative ones are missing.
    path_block(machine.record()).answers.zofs_count = 7;
    EXPECT_EQ(cnc_rdzofs(h, 0, 1, 8, &offset), RC_OK);
    EXPECT_EQ(cnc_rdzofs(h, 10000, 1, 8, &offset), RC_NO_OPTION);
}

TEST(WorkOffsets, TellTheirLimits)
{
    Machine machine;
    const u16 h = machine.handle();
    simulator::Controller& controller = machine.controller;
    const auto limits = answer_of<i32>({-100, 3, 1, 0, 200, 4, 2});
    for (const u16 command : {0x1079, 0x107A}) controller.answer(command, limits);
    OffsetLimitRecord read;
    machine.expect(cnc_zofs_rnge(h, 6, 3, &read), "1079(2, 6)");
    EXPECT_EQ(read.first_limit, -100);
    EXPECT_EQ(read.second_limit, 200);
    EXPECT_EQ(read.attributes, 3);
    machine.expect(cnc_zofs_rnge(h, 10007, 1, &read), "107A(0, 10000)");
    machine.expect(cnc_zofs_rnge(h, 55, 1, &read), "", RC_NUMBER);
    machine.expect(cnc_zofs_rnge(h, 0, -1, &read), "", RC_ATTRIBUTE);

    OffsetLimit64Record read64;
    machine.expect(cnc_zofs_rnge64(h, 0, 1, &read64), "", RC_NO_OPTION);
    machine.record().node_work_area->config.function64_gate = 1;
    struct Limit {
        f64 value;
        i32 decimals, unused, attributes, unused2;
    };
    const std::vector<Limit> limits64 = {{-0.5, 3, 0, 4}, {1e12, 5, 0, 1}};
    controller.answer(0x1079, answer_of(limits64, DATA_MONITORS));
    EXPECT_EQ(cnc_zofs_rnge64(h, 0, 1, &read64), RC_OK);
    EXPECT_EQ(controller.posted.back().entry.data_type, DATA_MONITORS);
    EXPECT_EQ(read64.first_limit, -0.5);
    EXPECT_EQ(read64.second_limit, 1e12);
    EXPECT_EQ(read64.decimals, 3);
    EXPECT_EQ(read64.attributes, 5);
}

} // namespace kalep
