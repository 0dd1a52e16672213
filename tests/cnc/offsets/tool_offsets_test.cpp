#include "cnc/offsets/tool_offsets.h"

#include <vector>

#include <kalep/kalep.h>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

// A record with room for any range.
struct Range {
    alignas(ToolOffsetRangeRecord) std::byte memory[0x7FFF] = {};

    ToolOffsetRangeRecord* operator->() { return reinterpret_cast<ToolOffsetRangeRecord*>(memory); }
    ToolOffsetRangeRecord* get() { return operator->(); }
    i32* values() { return operator->()->values.two_words; }
};

constexpr i16 bytes(i32 values)
{
    return static_cast<i16>(8 + 4 * values);
}

// The second path is a lathe.
u16 handle_on(Machine& machine, i16 path)
{
    EXPECT_EQ(cnc_setpath(machine.handle(), path), RC_OK);
    return machine.handle();
}

PathAnswers& answers_of(Machine& machine)
{
    return path_block(machine.record()).answers;
}

} // namespace

TEST(ToolOffsets, ReadBackAsTheyWereWritten)
{
    const struct {
        i16 path, type, first, last;
        int values; // of each offset
        int requests;
    } cases[] = {
        {1, 0, 1, 400, 1, 13}, // in pieces of 384
        {1, -6, 5, 104, 5, 5 * (3 + 1)},
        {2, -2, 1, 100, 9, 9 * (2 + 2 + 1)}, // in pieces of 42
        {2, -22, 1, 3, 9, 9},
        {2, 1, 50, 50, 1, 1},
    };
    for (const auto& c : cases) {
        Machine machine;
        const u16 h = handle_on(machine, c.path);
        const i32 count = c.values * (c.last - c.first + 1);
        Range written, read;
        written->first = c.first;
        written->type = c.type;
        written->last = c.last;
        // The first of several values is a byte.
        for (i32 i = 0; i < count; ++i) written.values()[i] = c.values > 1 && i % c.values == 0 ? 3 : i - 500;
        EXPECT_EQ(cnc_wrtofsr(h, bytes(count) - 1, written.get()), RC_LENGTH);
        EXPECT_EQ(machine.controller.count(0x2003), 0);
        EXPECT_EQ(cnc_wrtofsr(h, bytes(count), written.get()), RC_OK);
        EXPECT_EQ(machine.controller.count(0x2003), c.requests) << c.type;

        EXPECT_EQ(cnc_rdtofsr(h, c.first, c.type, c.last, bytes(count) - 1, read.get()), RC_LENGTH);
        EXPECT_EQ(cnc_rdtofsr(h, c.first, c.type, c.last, bytes(count), read.get()), RC_OK);
        EXPECT_EQ(std::memcmp(read.memory, written.memory, sizeof read.memory), 0) << c.type;
    }
}

TEST(ToolOffsets, EndWithTheLastOffsetOfThePath)
{
    Machine machine;
    machine.controller.answer(0x0012, answer_of<u32>({2, 390, 2})); // 400 would have room
    const struct {
        i16 first, type, last;
        i16 result, end;
    } cases[] = {
        {389, 0, 500, RC_OK, 390},    {1, 0, 400, RC_OK, 390},       {7, 0, 400, RC_OK, 390},
        {384, -3, 400, RC_OK, 390},   {391, 0, 391, RC_NUMBER, 0},   {0, 0, 5, RC_NUMBER, 0},
        {-5, 0, 5, RC_NUMBER, 0},     {5, 0, 4, RC_NUMBER, 0},       {1, -5, 1, RC_ATTRIBUTE, 0},
        {1, 100, 1, RC_ATTRIBUTE, 0}, {1, 1099, 1, RC_ATTRIBUTE, 0},
    };
    for (const auto& c : cases) {
        Range range;
        const u16 h = machine.handle();
        EXPECT_EQ(cnc_rdtofsr(h, c.first, c.type, c.last, sizeof range.memory, range.get()), c.result)
            << c.first << ", " << c.type;
        EXPECT_EQ(range->last, c.end) << c.first << ", " << c.type;
    }
    Range range;
    range->first = 389;
    range->last = 391;
    for (i32 i = 0; i < 3; ++i) range.values()[i] = i;
    machine.expect(cnc_wrtofsr(machine.handle(), bytes(3), range.get()), "2003(389, 390, 3, type 5) 0 3 1 3");
    range->last = 388;
    machine.expect(cnc_wrtofsr(machine.handle(), bytes(3), range.get()), "", RC_NUMBER);
    machine.expect(cnc_wrtofsr(machine.handle(), 7, range.get()), "", RC_LENGTH);
}

TEST(ToolOffsets, SendSmallValuesAsWords)
{
    Machine machine;
    const u16 h = handle_on(machine, 2);
    ToolOffsetRangeRecord range{.first = 7, .type = -21, .last = 7, .values = {{0x70003, 0x70003, -2, 3, 4}}};
    PathAnswers& answers = answers_of(machine);
    answers.tofs_type_word = 3;
    answers.tofs_flag_b = 0;
    machine.record().options[OPTION_WRITE_FLAG] = 1;
    machine.expect(cnc_wrtofsr(h, bytes(5), &range), "2003(7, 7, 19, path 2, flags 60, type 5) 3 3; "
                                                     "2003(7, 7, 7, path 2, flags 60, type 5) 458755 3; "
                                                     "2003(7, 7, 8, path 2, flags 60, type 5) 3 3; "
                                                     "2003(7, 7, 13, path 2, flags 60, type 5) 4 3");
    EXPECT_EQ(cnc_rdtofsr(h, 7, -21, 7, bytes(5), &range), RC_OK);
    EXPECT_EQ(range.values.two_words[2], 0); // absent

    range = {.first = 1, .type = 0, .last = 2, .values = {.words = {8, 9}}};
    machine.expect(cnc_wrtofsr(h, 12, &range), "2003(1, 2, 19, path 2, flags 40, type 5) 8 3 9 3");
    EXPECT_EQ(cnc_rdtofsr(h, 1, 0, 2, 11, &range), RC_LENGTH);
    range.values.words[1] = 0;
    EXPECT_EQ(cnc_rdtofsr(h, 1, 0, 2, 12, &range), RC_OK);
    EXPECT_EQ(range.values.words[1], 9);

    answers.tofs_count = 400;
    machine.controller.answer(0x2003, {});
    Range many; // in pieces of 384
    many->first = 1;
    many->last = 385;
    i16* const words = many->values.words;
    words[384] = 7;
    EXPECT_EQ(cnc_wrtofsr(h, 8 + 2 * 385, many.get()), RC_OK);
    machine.controller.posted.erase(machine.controller.posted.begin(), machine.controller.posted.end() - 1);
    EXPECT_EQ(machine.posted(), "2003(385, 385, 19, path 2, flags 40, type 5) 7 3");
}

TEST(ToolOffsets, StandForTheItemsThatThePathHas)
{
    enum { A = 1, B = 2, C = 4, E = 8, COMPOUND = 16 };
    const struct {
        i16 path;
        u16 type;
        int features;
        i16 kind;
        std::string_view cleared; // or refused
    } cases[] = {
        {1, 0, 0, 0, "20B3()"},
        {1, 0, A, -4, "20B3(19); 20B3()"},
        {1, 1, 0, -5, "20B3(1); 20B3(2)"},
        {1, 2, 0, 9, ""},
        {1, 2, E, 1010, "20B3(24)"},
        {1, 2, A, 1007, "20B3(19)"},
        {1, 2, 0, 1000, "20B3(6)"},
        {1, 2, A, 20, ""},
        {2, 3, 0, -12, "20B3(25, path 2)"},
        {2, 3, B, 1008, "20B3(16, path 2)"},
        {2, 3, 0, 1001, ""},
        {2, 4, 0, 1015, "20B3(10, path 2, flags 20)"},
        {2, 4, C, -120, "20B3(20, path 2, flags 20); 20B3(21, path 2, flags 20)"},
        {2, 4, C, 1101, "20B3(21, path 2)"},
        {2, 4, 0, 14, "20B3(29, path 2)"},
        {2, 4, E | COMPOUND, -10, "20B3(23, path 2); 20B3(24, path 2)"},
        {2, 4, E, -10, ""},
        {1, 4, 0, 5, "20B3(10)"}, // a mill with the offsets of a lathe
    };
    Machine machine;
    machine.controller.answer(0x20B3, {});
    for (const auto& c : cases) {
        const u16 h = handle_on(machine, c.path);
        PathAnswers& answers = answers_of(machine);
        answers.tofs_type_word = c.type;
        answers.tofs_flag_a = c.features & A;
        answers.tofs_flag_b = c.features & B;
        answers.tofs_flag_c = c.features & C;
        answers.tofs_flag_e = c.features & E;
        answers.tofs_compound = c.features & COMPOUND;
        machine.expect(cnc_clrtofs(h, c.kind), c.cleared, c.cleared.empty() ? RC_ATTRIBUTE : RC_OK);
    }
}

TEST(ToolOffsets, ClearWhatTheyCan)
{
    Machine machine;
    machine.controller.on(0x20B3, [](const KernelQueueEntry& entry) {
        return entry.arg1 == 3   ? simulator::refused(RC_PROTECTED)
               : entry.arg1 == 5 ? simulator::refused(RC_MODE)
                                 : simulator::Answer{};
    });
    machine.expect(cnc_clrtofs(machine.handle(), -3), "20B3(3); 20B3(4); 20B3(5); 20B3(6)", RC_PROTECTED);
}

TEST(ToolOffsets, OfTheBackgroundAreACopy)
{
    Machine machine;
    const CncAddress copy = machine.controller.table(138);
    machine.controller.set<u32>(120, 4, copy, 0, 8, 64, 3); // its groups don't count
    machine.controller.write<f64>(copy + 4 * 64 + 8 * 6, 350);
    const u16 h = machine.handle();
    ToolOffsetRecord offset{};
    EXPECT_EQ(cnc_rdtofs_bg(h, 5, 0, 8, &offset), RC_OK);
    EXPECT_EQ(offset.value, 7);
    Range range;
    EXPECT_EQ(cnc_rdtofsr_bg(h, 1, -3, 100, bytes(400), range.get()), RC_OK);
    EXPECT_EQ(range.values()[4 * 4 + 3], 7);
    EXPECT_EQ(range->last, 100);
    EXPECT_EQ(cnc_rdtofsr_bg(h, 1, 0, 1, bytes(1), range.get()), RC_OK);
    EXPECT_EQ(cnc_rdtofsr(h, 5, 3, 5, bytes(1), range.get()), RC_OK);
    EXPECT_EQ(range.values()[0], 0);

    machine.record().node_work_area->config.tofs_layout_bg = {};
    EXPECT_EQ(cnc_rdtofs_bg(h, 5, 0, 8, &offset), RC_SYSTEM);
    machine.record().node_work_area->config.tofs_layout = {};
    EXPECT_EQ(cnc_rdtofs(h, 5, 0, 8, &offset), RC_NO_OPTION);
}

TEST(ToolOffsets, CanBeSingle)
{
    Machine machine;
    const u16 h = machine.handle();
    ToolOffsetRecord offset{};
    machine.expect(cnc_wrtofs(h, 12, 0, 8, -1500), "2003(12, 12, 6, type 5) -1500 3");
    EXPECT_EQ(cnc_rdtofs(h, 12, 0, 8, &offset), RC_OK);
    EXPECT_EQ(offset.number, 12);
    EXPECT_EQ(offset.type, 0);
    EXPECT_EQ(offset.value, -1500);

    // Below -1000 a type would stand for more values than the caller gives.
    for (const i16 type : {-1006, -1003, 32000, 50})
        machine.expect(cnc_wrtofs(h, 12, type, 8, 1), "", RC_ATTRIBUTE);
    EXPECT_EQ(cnc_wrtofs(h, 12, 0, 7, 1), RC_LENGTH);
    EXPECT_EQ(cnc_wrtofs(h, 401, 0, 8, 1), RC_NUMBER);
    for (const auto read : {cnc_rdtofs, cnc_rdtofs_bg}) {
        EXPECT_EQ(read(h + 1, 12, 0, 7, nullptr), RC_LENGTH);
        EXPECT_EQ(read(h, 12, 0, 8, nullptr), RC_DATA);
    }
    EXPECT_EQ(cnc_rdtofsinfo(h, nullptr), RC_DATA);
}

TEST(ToolOffsets, HaveLimits)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x1078, answer_of<i32>({-999, 3, 1, 77, 999, 3, 4}));
    OffsetLimitRecord limits{};
    machine.expect(cnc_tofs_rnge(h, 400, 3, &limits), "1078(400, 3)");
    EXPECT_EQ(limits.first_limit, -999);
    EXPECT_EQ(limits.second_limit, 999);
    EXPECT_EQ(limits.attributes, 5);
    machine.expect(cnc_tofs_rnge(h, 401, 3, &limits), "", RC_NUMBER);
    machine.expect(cnc_tofs_rnge(h, 0, 3, &limits), "", RC_NUMBER);
    machine.expect(cnc_tofs_rnge(h, 1, -1003, &limits), "", RC_ATTRIBUTE);
    machine.expect(cnc_tofs_rnge(h, 1, 5, &limits), "", RC_ATTRIBUTE);
}

TEST(ToolOffsets, TellWhatThePathHas)
{
    const struct {
        i16 path;
        std::vector<u32> answer;
        u32 answer_e;
        u8 param_5040, param_11400;
        ToolOffsetInfo2Record info;
    } cases[] = {
        {1, {2, 400, 2, 1, 1, 1}, 0, 0, 0, {2, 400, 0x10}},
        {1, {0, 70000, 0, 0, 0, 0}, 1, 0, 0, {0, 4464, 0x40}},
        {2, {3, 99, 0, 1, 0, 0}, 1, 0, 2, {0, 99, 0x07}},
        {2, {4, 99, 2, 0, 1, 1}, 1, 0x80, 2, {1, 99, 0x13D}},
        {2, {10, 99, 0, 0, 0, 1}, 1, 0x7F, 0xFD, {10, 99, 0xC5}},
    };
    for (const auto& c : cases) {
        Machine machine;
        machine.controller.answer(0x0012, answer_of(c.answer));
        machine.controller.answer(0x0070, answer_of<u32>({c.answer_e}));
        machine.controller.set_parameters({{5040, simulator::BYTE, {double(c.param_5040)}},
                                           {11400, simulator::BYTE, {double(c.param_11400)}}});
        const u16 h = handle_on(machine, c.path);
        ToolOffsetInfo2Record info{};
        EXPECT_EQ(cnc_rdtofsinfo2(h, &info), RC_OK);
        EXPECT_EQ(info.offset_type, c.info.offset_type);
        EXPECT_EQ(info.offset_count, c.info.offset_count);
        EXPECT_EQ(info.feature_bits, c.info.feature_bits) << &c - cases;
        ToolOffsetInfoRecord short_info{};
        EXPECT_EQ(cnc_rdtofsinfo(h, &short_info), RC_OK);
        EXPECT_EQ(short_info.offset_type, c.info.offset_type);
        EXPECT_EQ(short_info.offset_count, c.info.offset_count);
    }
}

TEST(ToolOffsets, TellWhatTheParametersSayWhereTheyCanBeRead)
{
    Machine machine;
    machine.controller.answer(0x0012, answer_of<u32>({4, 99, 0, 0, 0, 1}));
    ToolOffsetInfo2Record info{};
    EXPECT_EQ(cnc_rdtofsinfo2(handle_on(machine, 2), &info), RC_OK);
    EXPECT_EQ(info.feature_bits, 0x85);
}

TEST(ToolMeasurement, AsksAndTells)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x0062, answer_of<i32>({10, 11, 12, 13, -14, 15, 16}));
    machine.controller.answer(0x0061, answer_of<u8>({3, 4}));
    machine.controller.answer(0x2098, {});
    ToolMeasureInfoRecord info{};
    machine.expect(cnc_rdtlmsinfo(h, &info), "0062()");
    EXPECT_EQ(std::vector(info.values, info.values + 5), (std::vector<i32>{10, 12, -14, 15, 16}));
    u8 enabled = 0;
    machine.expect(cnc_rdtofsenbl(h, &enabled), "0061()");
    EXPECT_EQ(enabled, 3);
    machine.record().options[OPTION_WRITE_FLAG] = 1;
    machine.expect(cnc_wrtofsms(h, 5, 6), "2098(5, 6, flags 40)");
}
