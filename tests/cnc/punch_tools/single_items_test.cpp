#include "cnc/punch_tools/single_items.h"

#include <gtest/gtest.h>

#include "cnc/punch_tools/punch_data.h"
#include "punch_press.h"
#include "support/busy.h"

using namespace kalep;
using namespace test;
using namespace simulator;

namespace
{

constexpr i32 UNTOUCHED = 0x77777777;

// What a caller gets, whose fields held something before.
PunchToolItem read(u16 handle, u16 number, u16 item, i16 result = RC_OK)
{
    PunchToolItem value{number, item, {.value = UNTOUCHED}, UNTOUCHED, 77, 0};
    EXPECT_EQ(cnc_rd1punchtl_ex(handle, &value), result) << number << ", " << item;
    return value;
}

const std::vector<Parameter> PARAMETERS = {
    {16265, WORD, {11}},         {16266, WORD, {12}},
    {16267, TWO_WORD, {-1}},     {1260, REAL | PER_AXIS, {14e9}},
    {16269, TWO_WORD, {15}},     {16270, TWO_WORD, {16}},
    {16282, BYTE, {BOTH_KINDS}},
};
const PunchTool TOOL = {70001, 2e9, 3e9, -4e9, 5, 6, 7, 8e9, 9e9, 200, 11e8, 12e8, 13e8};
const PunchTool MULTI_TOOL = {65535, 8e9, 9e9, 20e9, 21e9, 200, 23e8, 24e8, 25e8};

} // namespace

TEST(PunchItems, AreReadOneByOne)
{
    PunchPress machine(PARAMETERS, TOOL_DATA | MULTI_TOOL_DATA);
    set_punch_tools(machine.controller, {TOOL}, {MULTI_TOOL});
    machine.set_size(5, 2);
    const u16 h = machine.handle();
    constexpr i32 WORD_OF = 0x77770000; // the upper half stays
    const struct {
        u16 number;
        std::vector<std::pair<i32, i16>> items; // values with their decimals
    } cases[] = {
        {0, {{WORD_OF + 11, 0}, {WORD_OF + 12, 0}, {-1, 0}, {14000, 3}, {15, 0}}},
        {1,
         {{70001, 0},
          {WORD_OF + 6, 0},
          {2000, 3},
          {3000, 3},
          {0, -1},
          {5, 0},
          {7, 0},
          {WORD_OF + 0xFFC8, 0},
          {11000, 3},
          {12000, 3},
          {13000, 3},
          {9000, 3},
          {8000, 3}}},
        {5001,
         {{WORD_OF + 0xFFFF, 0},
          {9000, 3},
          {21000, 3},
          {WORD_OF + 0xFFC8, 0},
          {23000, 3},
          {24000, 3},
          {25000, 3},
          {8000, 3},
          {20000, 3}}},
    };
    for (const auto& [number, items] : cases) {
        for (u16 i = 0; i < items.size(); ++i) {
            const PunchToolItem value = read(h, number, i);
            EXPECT_EQ(value.first.value, items[i].first) << number << ", " << i;
            EXPECT_EQ(value.decimals, items[i].second) << number << ", " << i;
            EXPECT_EQ(value.second, number == 0 && i == 4 ? 16 : UNTOUCHED);
        }
        for (const u32 beyond : {items.size(), std::size_t{16}, std::size_t{0xFFFF}}) {
            const PunchToolItem value = read(h, number, static_cast<u16>(beyond), RC_ATTRIBUTE);
            EXPECT_EQ(value.decimals, 77) << "nothing is written";
        }
    }

    // Remote clients get all bits.
    PunchToolItem value{.number = 1, .item = 7};
    u16 form = 0;
    EXPECT_EQ(cnc_rd1punchtl_ex_impl(machine.record(), &form, &value), RC_OK);
    EXPECT_EQ(form, READ_WORD);
    EXPECT_EQ(value.first.value, -56);

    machine.set_size(5, 0);
    read(h, 1, 1, RC_ATTRIBUTE);
    machine.set_size(0, 3); // an integer that nobody knows to read
    EXPECT_EQ(read(h, 1, 0).first.value, UNTOUCHED);
    EXPECT_EQ(read(h, 0, 2).first.value, UNTOUCHED);
}

TEST(PunchItems, NameToolsAndMultiTools)
{
    const struct {
        u8 functions;
        u16 number;
        i16 result;
    } cases[] = {
        {TOOL_DATA, 2, RC_OK},
        {TOOL_DATA, 3, RC_NUMBER},
        {TOOL_DATA, 5001, RC_NUMBER},
        {TOOL_DATA | MULTI_TOOL_DATA, 5000, RC_NUMBER},
        {TOOL_DATA | MULTI_TOOL_DATA, 5001, RC_OK},
        {TOOL_DATA | MULTI_TOOL_DATA, 5002, RC_NUMBER},
        {MULTI_TOOL_DATA, 2, RC_OK},
        {MULTI_TOOL_DATA, 201, RC_NUMBER},
        {MULTI_TOOL_DATA, 5000, RC_NUMBER},
        {MULTI_TOOL_DATA, 5001, RC_OK},
    };
    for (const auto& [functions, number, result] : cases) {
        PunchPress machine({}, functions);
        set_punch_tools(machine.controller, {TOOL, TOOL}, {MULTI_TOOL});
        machine.controller.answer(0x21B4, {.length = 1});
        machine.controller.answer(0x21B5, {.length = 1});
        read(machine.handle(), number, 0, result);
        const PunchToolItem value{.number = number, .item = 0, .first = {.value = 1}};
        EXPECT_EQ(cnc_wrpunchtl_ex(machine.handle(), PUNCH_VALUE, &value), result);
    }
}

TEST(PunchItems, AreWrittenOneByOne)
{
    PunchPress machine(PARAMETERS, TOOL_DATA | MULTI_TOOL_DATA);
    set_punch_tools(machine.controller, {TOOL}, {MULTI_TOOL});
    machine.set_size(5, 2);
    machine.set_size(6, 2);
    machine.set_axis_word(2, 0);
    for (const u16 command : {0x21B4, 0x21B5}) machine.controller.answer(command, {.length = 1});
    const u16 h = machine.handle();
    const auto write = [&](u16 number, u16 item, i16 form, i32 value = -2) {
        const PunchToolItem written{number, item, {.value = value}, 9, 2, 0};
        return cnc_wrpunchtl_ex(h, form, &written);
    };
    constexpr RecordLayout TOOL_SENT = "u16 2*x8 9*i32 u8 3*x8 3*i32 8*i8 4*x8"_record;
    constexpr RecordLayout MULTI_SENT = "2*u16 4*i32 u8 3*x8 3*i32 7*i8 21*x8"_record;
    const struct {
        u16 number, item;
        i16 form;
        const char* sent;
    } cases[] = {
        {1, 0, PUNCH_VALUE, "21B4(1, 1) 1 -2 0*20"},
        {1, 1, PUNCH_WORD, "21B4(1, 1) 32 0*5 -2 0*15"},
        {1, 2, PUNCH_VALUE, "21B4(1, 1) 2 0 -2 0*11 2 0*7"},
        {1, 3, PUNCH_WORD, "21B4(1, 1) 4 0 0 65534 0*11 2 0*6"},
        {1, 6, PUNCH_VALUE, "21B4(1, 1) 64 0*6 -2 0*14"},
        {1, 7, PUNCH_VALUE, "21B4(1, 1) 512 0*9 254 0*11"},
        {1, 12, PUNCH_VALUE, "21B4(1, 1) 128 0*7 -2 0*8 2 0 0 0 0"},
        {5001, 0, PUNCH_WORD, "21B5(1, 1) 1 65534 0*15"},
        {5001, 3, PUNCH_WORD, "21B5(1, 1) 32 0*5 254 0*10"},
        {5001, 8, PUNCH_VALUE, "21B5(1, 1) 8 0 0 0 -2 0*7 2 0 0 0 0"},
    };
    for (const auto& [number, item, form, sent] : cases)
        machine.expect(write(number, item, form), sent, number == 1 ? TOOL_SENT : MULTI_SENT);

    // Some items only come in their own form.
    const struct {
        u16 number, item;
        i16 form;
    } wrong[] = {{0, 0, PUNCH_VALUE}, {0, 1, PUNCH_TWO_VALUES}, {0, 2, PUNCH_WORD},
                 {0, 3, PUNCH_WORD},  {0, 4, PUNCH_VALUE},      {1, 0, PUNCH_WORD},
                 {1, 1, PUNCH_VALUE}, {1, 2, PUNCH_WORD},       {1, 2, PUNCH_TWO_VALUES},
                 {1, 3, 0},           {1, 3, READ_VALUE},       {5001, 1, 11}}; // no forms of a write
    for (const auto& [number, item, form] : wrong) machine.expect(write(number, item, form), "", RC_LENGTH);
    for (const u16 number : {0, 1, 5001})
        machine.expect(write(number, 0xFFFF, PUNCH_VALUE), "", RC_ATTRIBUTE);

    EXPECT_EQ(write(0, 1, PUNCH_WORD, 22), RC_OK);
    EXPECT_EQ(write(0, 2, PUNCH_VALUE, 33), RC_OK);
    EXPECT_EQ(write(0, 3, PUNCH_VALUE, 44), RC_OK);
    EXPECT_EQ(write(0, 4, PUNCH_TWO_VALUES, 55), RC_OK);
    EXPECT_EQ(read(h, 0, 1).first.word, 22);
    EXPECT_EQ(read(h, 0, 2).first.value, 33);
    EXPECT_EQ(read(h, 0, 3).first.value, 440) << "with three decimals";
    EXPECT_EQ(read(h, 0, 4).first.value, 55);
    EXPECT_EQ(read(h, 0, 4).second, 9);
    EXPECT_EQ(write(0, 1, PUNCH_WORD, 10000), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 2);
}

TEST(PunchItems, AreFoundByAKey)
{
    PunchPress machine(PARAMETERS);
    set_punch_tools(machine.controller, {{}, {}, TOOL});
    machine.controller.answer(0x220C, answer_of<u32>({0x10003, 1, 2, 3, 4, 5, 6, 7}));
    const u16 h = machine.handle();
    PunchToolItem2 item{.key = 1234, .item = 0};
    machine.expect(cnc_rd2punchtl_ex(h, &item), "220C(1234)");
    EXPECT_EQ(item.first.word, 3);
    item = {.key = 1234, .item = 2};
    EXPECT_EQ(cnc_rd2punchtl_ex(h, &item), RC_OK);
    EXPECT_EQ(item.first.value, 2000);
    EXPECT_EQ(item.decimals, 3);
    item.item = 13;
    EXPECT_EQ(cnc_rd2punchtl_ex(h, &item), RC_ATTRIBUTE);
    machine.posted();
    item.key = 0;
    machine.expect(cnc_rd2punchtl_ex(h, &item), "", RC_NUMBER);
    item.key = 1;
    machine.controller.disturb(test::busy_at(1));
    EXPECT_EQ(cnc_rd2punchtl_ex(h, &item), RC_ATTRIBUTE);
    machine.controller.answer(0x220C, refused(RC_PROTECTED));
    EXPECT_EQ(cnc_rd2punchtl_ex(h, &item), RC_NUMBER);
    machine.controller.answer(0x220C, refused(RC_BUSY));
    EXPECT_EQ(cnc_rd2punchtl_ex(h, &item), RC_BUSY);
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.controller.answer(0x220C, {.silent = true});
    EXPECT_EQ(cnc_rd2punchtl_ex(h, &item), RC_BUSY) << "nobody said that the key is wrong";
}
