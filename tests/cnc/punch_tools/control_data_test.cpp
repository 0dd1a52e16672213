#include "cnc/punch_tools/control_data.h"

#include <gtest/gtest.h>

#include "punch_press.h"

using namespace kalep;
using namespace test;
using namespace simulator;

namespace
{

constexpr u32 TOOL_AXIS = 2; // word of the axes

std::vector<Parameter> control_parameters()
{
    return {{16265, WORD, {11}},     {16266, WORD, {12}},
            {16267, TWO_WORD, {13}}, {1260, REAL | PER_AXIS, {1e9, 2e9, 3e9, 4e9, 5e9}},
            {16269, TWO_WORD, {15}}, {16270, TWO_WORD, {16}}};
}

std::vector<i32> read_all(u16 handle)
{
    ToolCtlData data{};
    EXPECT_EQ(cnc_rdtlctldata(handle, &data), RC_OK);
    EXPECT_EQ(data.items, 0x1F);
    return {data.item1, data.item2, data.item3, data.item4, data.decimals, data.item5[0], data.item5[1]};
}

} // namespace

TEST(ToolControl, IsReadAndWritten)
{
    PunchPress machine(control_parameters());
    machine.set_axis_word(TOOL_AXIS, 1);
    const u16 h = machine.handle();
    EXPECT_EQ(read_all(h), (std::vector<i32>{11, 12, 13, 2000, 3, 15, 16}));
    alignas(ToolCtlData) u8 caller[sizeof(ToolCtlData)];
    std::memset(caller, 0xEE, sizeof caller);
    EXPECT_EQ(cnc_rdtlctldata(h, reinterpret_cast<ToolCtlData*>(caller)), RC_OK);
    EXPECT_EQ(caller[45], 0);
    EXPECT_EQ(caller[46], 0xEE) << "callers have 46 bytes";
    const ToolCtlData data{.items = 0x1F,
                           .item1 = 9999,
                           .item2 = 0,
                           .item3 = 99999999,
                           .item4 = 25,
                           .item5 = {999999999, 7},
                           .decimals = 1};
    EXPECT_EQ(cnc_wrtlctldata(h, &data), RC_OK);
    EXPECT_EQ(read_all(h), (std::vector<i32>{9999, 0, 99999999, 2500, 3, 999999999, 7}));
}

// The kernel names the axis by its number in the controller; the handle's options number axes otherwise.
TEST(ToolControl, HasItsAxisWhateverTheHandleNumbers)
{
    PunchPress machine(control_parameters());
    constexpr u32 ALTERNATIVE_MAP = 264, ALTERNATIVE_COUNT = 265;
    machine.controller.set<i32>(ALTERNATIVE_MAP, 0, 2, 1, 0, -1);
    machine.controller.set<i32>(ALTERNATIVE_COUNT, 0, 3, 0);
    machine.set_axis_word(TOOL_AXIS, 0);
    for (const i32 option : {LIBOPT_PARAM_COMMON, LIBOPT_ALT_AXIS_MODE}) {
        HandleRecord& record = machine.record();
        record.options[option] = 1;
        EXPECT_EQ(read_all(machine.handle())[3], 1000) << option;
        const ToolCtlData data{.items = 0x08, .item4 = 1000, .decimals = 3};
        EXPECT_EQ(cnc_wrtlctldata(machine.handle(), &data), RC_OK);
        EXPECT_EQ(read_all(machine.handle())[3], 1000) << option;
        EXPECT_EQ(record.options[option], 1);
        record.options[option] = 0;
    }
}

TEST(ToolControl, MayHaveNoAxis)
{
    PunchPress machine(control_parameters());
    const u16 h = machine.handle();
    ToolCtlData data{};
    EXPECT_EQ(cnc_rdtlctldata(h, &data), RC_DATA) << "without the table of axes";
    for (const i32 axis : {-1, 77}) {
        machine.set_axis_word(TOOL_AXIS, axis);
        EXPECT_EQ(read_all(h), (std::vector<i32>{11, 12, 13, 0, 0, 15, 16}));
        data = {.items = 0x08, .item4 = 5};
        machine.posted();
        machine.expect(cnc_wrtlctldata(h, &data), "");
    }
}

TEST(ToolControl, TellsWhichItemIsWrong)
{
    PunchPress machine(control_parameters());
    machine.set_axis_word(TOOL_AXIS, 1);
    const u16 h = machine.handle();
    const struct {
        ToolCtlData data;
        u16 item;
    } cases[] = {
        {{.items = 0x01, .item1 = 10000}, 1},           {{.items = 0x03, .item1 = 5, .item2 = -1}, 2},
        {{.items = 0x04, .item3 = 100000000}, 3},       {{.items = 0x08, .item4 = 1000000000}, 4},
        {{.items = 0x10, .item5 = {6, 1000000000}}, 5},
    };
    for (const auto& [data, item] : cases) {
        EXPECT_EQ(cnc_wrtlctldata(h, &data), RC_DATA);
        EXPECT_EQ(machine.record().detail_error, item);
        EXPECT_EQ(machine.record().detail_error2, 0);
    }
    EXPECT_EQ(read_all(h), (std::vector<i32>{5, 12, 13, 2000, 3, 6, 16})) << "those before it are written";

    machine.controller.answer(0x2017, refused(RC_PROTECTED));
    const ToolCtlData data{.items = 0x02, .item2 = 1};
    EXPECT_EQ(cnc_wrtlctldata(h, &data), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 2);
    machine.controller.answer(0x2017, refused(RC_BUSY));
    EXPECT_EQ(cnc_wrtlctldata(h, &data), RC_BUSY);
}
