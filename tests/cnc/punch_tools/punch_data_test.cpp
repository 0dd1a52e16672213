#include "cnc/punch_tools/punch_data.h"

#include <gtest/gtest.h>

#include <cmath>

#include "punch_press.h"

using namespace kalep;
using namespace test;
using simulator::Answer;
using simulator::refused;

namespace
{

constexpr u32 PATH_CONFIGURATION = 40, INCHES = 20, MACHINE_INCHES = 24;

// Of each tool that was sent: its items and the first of them, then two that are not carried.
constexpr RecordLayout TOOL = "2*u16 i32 32*x8 u8 23*x8 u32"_record;

TEST(PunchTools, AreReadWithTheirDecimals)
{
    constexpr u32 UNIT2 = 5, UNIT3 = 6, ANY_UNIT = 9, NO_MORE2 = 10, NO_MORE = 14;
    const struct {
        const char* what;
        std::vector<std::pair<u32, i32>> words; // of the axes
        bool inches, machine_inches;
        u32 bit;
        double stored;
        i32 value;
        i8 decimals;
    } cases[] = {
        {"halves away from zero", {{UNIT2, 1}}, false, false, 1, 1.25e8, 13, 2},
        {"with a sign", {{UNIT2, 1}}, false, false, 1, -1.25e8, -13, 2},
        {"no sign for this item", {}, false, false, 3, -1.25e8, 0, -1},
        {"one more decimal", {}, false, true, 1, 1e9, 10000, 4},
        {"but not in this unit", {{NO_MORE2, 1}}, false, true, 1, 1e9, 1000, 3},
        {"nor for angles", {}, true, true, 8, 1e9, 1000, 3},
        {"eight digits at most", {{UNIT2, 1}}, false, false, 1, 999999.99e9, 99999999, 2},
        {"not nine", {{UNIT2, 1}}, false, false, 1, 1e15, 0, -1},
        {"nine digits at most", {}, false, false, 1, -999999.999e9, -999999999, 3},
        {"no unit of its own", {{UNIT3, -1}, {ANY_UNIT, 4}, {NO_MORE, 1}}, false, true, 2, 2e9, 2000000, 6},
        {"a unit that nobody knows", {{UNIT2, 5}}, false, true, 1, 7e9, 7, 0},
        {"the largest angle", {}, false, false, 8, 359.999e9, 359999, 3},
        {"a full circle", {}, false, false, 8, 360e9, 0, -1},
        {"an angle without a unit", {{ANY_UNIT, 9}}, false, false, 8, 1e9, 0, -1},
        {"a fine angle", {{ANY_UNIT, 1}}, false, false, 12, 45e8, 4500, 2},
        {"a length in inches", {}, true, false, 10, 2.54e9, 10000, 4},
        {"the same in millimetres", {}, false, true, 10, 2.54e9, 25400, 3},
        {"no number", {}, false, false, 1, std::nan(""), 0, -1},
    };
    for (const auto& c : cases) {
        PunchPress machine;
        simulator::PunchTool stored(13);
        stored[c.bit] = c.stored;
        set_punch_tools(machine.controller, {stored});
        for (const auto& [word, value] : c.words) machine.set_axis_word(word, value);
        machine.controller.set<u32>(PATH_CONFIGURATION, INCHES, c.inches, c.machine_inches);
        ToolDataRecord tool;
        i16 count = 1;
        EXPECT_EQ(cnc_rdtooldata(machine.handle(), 1, &count, &tool), RC_OK);
        const i32 values[] = {0, tool.item2, tool.item3, tool.item4,  0, 0,          0,
                              0, tool.item9, 0,          tool.item11, 0, tool.item13};
        const i8* const decimals = tool.decimals;
        const i8 places[] = {0, decimals[0], decimals[1], decimals[2], 0, 0,          0,
                             0, decimals[4], 0,           decimals[5], 0, decimals[7]};
        EXPECT_EQ(values[c.bit], c.value) << c.what;
        EXPECT_EQ(places[c.bit], c.decimals) << c.what;
    }
}

TEST(PunchTools, AreReadAsRecords)
{
    PunchPress machine({{16282, simulator::BYTE, {BOTH_KINDS}}}, TOOL_DATA | MULTI_TOOL_DATA);
    set_punch_tools(machine.controller,
                    {{70001, 1e9, 2e9, 3e9, 4, -5, 6, 7e9, 8e9, 200, 10e8, 11e8, 12e8}, {2}},
                    {{65535, 7e9, 8e9, 20e9, 21e9, 22, 23e8, 24e8, 25e8}});
    machine.set_size(5, 2); // an integer of 2 bytes
    machine.set_size(6, 8); // none at all
    machine.set_size(4, 0); // an item that the controller lacks
    for (const u32 unit : {1, 2, 3}) machine.set_axis_word(4 + unit, unit);
    const u16 h = machine.handle();

    ToolDataInfo info;
    EXPECT_EQ(cnc_rdtoolinfo(h, &info), RC_OK);
    EXPECT_EQ(info.tools, 2);
    EXPECT_EQ(info.multi_tools, 1);
    EXPECT_EQ(info.sizes[5], 2);
    EXPECT_EQ(info.sizes[9], 1);
    EXPECT_EQ(info.sizes[13], 0);
    EXPECT_EQ(info.multi_sizes[0], 2);

    ToolDataRecord tools[2];
    i16 count = 2;
    EXPECT_EQ(cnc_rdtooldata(h, 1, &count, tools), RC_OK);
    EXPECT_EQ(count, 2);
    const ToolDataRecord& tool = tools[0];
    EXPECT_EQ(tool.items, 0x1FFF & ~0x10);
    const i32 values[] = {tool.item1,  tool.item2,  tool.item3, tool.item4, tool.item5,
                          tool.item6,  tool.item7,  tool.item8, tool.item9, tool.item10,
                          tool.item11, tool.item12, tool.item13};
    const i32 expected[] = {70001, 100, 20000, 300000, 0, 65531, 0, 7000, 8000, 200, 10000, 11000, 12000};
    EXPECT_TRUE(std::ranges::equal(values, expected));
    EXPECT_EQ(tools[1].item1, 2);

    MultiToolRecord multi;
    count = 1;
    EXPECT_EQ(cnc_rdmultitldt(h, 1, &count, &multi), RC_OK);
    EXPECT_EQ(multi.items, 0x1FF);
    const i32 multi_values[] = {multi.item17, multi.item8,  multi.item9,  multi.item20, multi.item21,
                                multi.item22, multi.item23, multi.item24, multi.item25};
    const i32 multi_expected[] = {65535, 7000, 8000, 2000, 210000, 22, 23000, 24000, 25000};
    EXPECT_TRUE(std::ranges::equal(multi_values, multi_expected));
    EXPECT_EQ(multi.decimals[6], 3);
}

// Two items belong to both kinds; which of them says how far they lie apart depends on what the path has.
TEST(PunchTools, ShareItemsWithMultiTools)
{
    constexpr u32 ITEM8 = 7, MULTI_ITEM8 = 16 + 1;
    for (const bool side_by_side : {false, true}) {
        PunchPress machine({{16282, simulator::BYTE, {side_by_side ? double{BOTH_KINDS} : 0}}},
                           TOOL_DATA | MULTI_TOOL_DATA);
        set_punch_tools(machine.controller,
                        {{0, 0, 0, 0, 0, 0, 0, 1e9}, {0, 0, 0, 0, 0, 0, 0, 2e9}, {0, 0, 0, 0, 0, 0, 0, 3e9}});
        machine.set_size(side_by_side ? MULTI_ITEM8 : ITEM8, 16);
        ToolDataRecord tool;
        i16 count = 1;
        EXPECT_EQ(cnc_rdtooldata(machine.handle(), 2, &count, &tool), RC_OK);
        EXPECT_EQ(tool.item8, 3000);
    }
}

TEST(PunchTools, OfAPathWithoutMultiToolsHaveTheirOwnSizes)
{
    PunchPress machine({{16282, simulator::BYTE, {0}}}, TOOL_DATA);
    set_punch_tools(machine.controller, {{0, 0, 0, 0, 0, 0, 0, 1e9}, {0, 0, 0, 0, 0, 0, 0, 2e9}});
    for (const u32 multi_item : {16 + 1, 16 + 2}) machine.set_size(multi_item, 0);
    ToolDataRecord tool;
    i16 count = 1;
    EXPECT_EQ(cnc_rdtooldata(machine.handle(), 2, &count, &tool), RC_OK);
    EXPECT_EQ(tool.item8, 2000);
}

TEST(PunchTools, MustExist)
{
    PunchPress machine({}, TOOL_DATA | MULTI_TOOL_DATA);
    set_punch_tools(machine.controller, std::vector<simulator::PunchTool>(30), {{1}});
    const u16 h = machine.handle();
    std::vector<ToolDataRecord> tools(30);
    const struct {
        i16 first, count, result;
    } cases[] = {{1, 30, RC_OK},     {30, 1, RC_OK},     {30, 2, RC_LENGTH}, {1, 0, RC_LENGTH},
                 {1, -1, RC_LENGTH}, {31, 1, RC_NUMBER}, {0, 1, RC_NUMBER},  {-1, 5, RC_NUMBER}};
    machine.controller.answer(0x21B4, {.length = 30});
    for (const auto& [first, wanted, result] : cases) {
        i16 count = wanted;
        EXPECT_EQ(cnc_rdtooldata(h, first, &count, tools.data()), result) << first;
        EXPECT_EQ(count, result == RC_OK ? wanted : 0) << first;
        count = wanted;
        EXPECT_EQ(cnc_wrtooldata(h, first, &count, tools.data()), result) << first;
        EXPECT_EQ(count, result == RC_OK ? wanted : 0) << first;
    }

    // Both kinds side by side need a parameter of their own.
    MultiToolRecord multi;
    i16 count = 1;
    EXPECT_EQ(cnc_rdmultitldt(h, 1, &count, &multi), RC_NO_OPTION);
    path_block(machine.record()).has_punch_tool_data = 0;
    EXPECT_EQ(cnc_rdmultitldt(h, 1, &count, &multi), RC_OK);
    EXPECT_EQ(multi.item17, 1);
}

TEST(PunchTools, AreWrittenUntilAllAreTaken)
{
    PunchPress machine({}, MULTI_TOOL_DATA);
    set_punch_tools(machine.controller, std::vector<simulator::PunchTool>(40),
                    std::vector<simulator::PunchTool>(40));
    const u16 h = machine.handle();
    std::vector<ToolDataRecord> tools(16);
    for (u16 i = 0; i < tools.size(); ++i)
        tools[i] = {.items = 0x201, .reserved = 99, .item1 = i + 1, .item10 = 5};
    std::memset(tools[0].reserved3, 0xFF, sizeof tools[0].reserved3);
    i16 count = 16;
    machine.controller.on(
        0x21B4, [](const KernelQueueEntry& entry) { return Answer{.length = static_cast<i16>(entry.arg2)}; });
    EXPECT_EQ(cnc_wrtooldata(h, 3, &count, tools.data()), RC_OK);
    EXPECT_EQ(count, 16);
    EXPECT_EQ(machine.controller.posted.back().entry.arg1, 17u);
    EXPECT_TRUE(machine.posted(TOOL).starts_with("21B4(3, 14) 513 0 1 5 0 513 0 2 5 0 "));

    std::vector<MultiToolRecord> multi(20);
    for (u16 i = 0; i < multi.size(); ++i) multi[i] = {.items = 1, .item17 = i};
    i16 taken[] = {10, 10, 0};
    u32 asked = 0;
    machine.controller.on(0x21B5,
                          [&](const KernelQueueEntry&) { return Answer{.length = taken[asked++ % 3]}; });
    count = 20;
    EXPECT_EQ(cnc_wrmultitldt(h, 1, &count, multi.data()), RC_OK);
    EXPECT_EQ(count, 20);
    EXPECT_EQ(asked, 2u);
    EXPECT_EQ(machine.controller.posted.back().entry.arg1, 11u);
    EXPECT_EQ(machine.controller.posted.back().data<MultiToolRecord>()[0].item17, 10);

    taken[1] = 0; // a controller that takes no more
    asked = 0;
    EXPECT_EQ(cnc_wrmultitldt(h, 1, &count, multi.data()), RC_OK);
    EXPECT_EQ(count, 10);

    machine.controller.on(0x21B5, [&](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 == 1) return {.length = 15};
        Answer answer = refused(RC_PROTECTED, 7);
        answer.third = 8;
        answer.length = 2;
        return answer;
    });
    count = 20;
    EXPECT_EQ(cnc_wrmultitldt(h, 1, &count, multi.data()), RC_PROTECTED);
    EXPECT_EQ(count, 17);
    EXPECT_EQ(machine.record().detail_error, 7);
    EXPECT_EQ(machine.record().detail_error2, 8);
}

TEST(PunchTools, NeedThePunchFunction)
{
    const struct {
        u32 kind;
        std::vector<simulator::Parameter> parameters;
        i16 result;
    } cases[] = {
        {PUNCH_PRESS, {}, RC_OK},
        {MILL, {}, RC_NOT_AVAILABLE},
        {MILL, {{9958, simulator::BYTE, {0x08}}}, RC_NOT_AVAILABLE},
        {MILL, {{9958, simulator::BYTE, {0x0C}}}, RC_OK},
        {LASER, {}, RC_NO_OPTION},
        {LASER, {{9958, simulator::BYTE, {0x08}}, {16242, simulator::BYTE, {0x01}}}, RC_OK},
    };
    for (const auto& [kind, parameters, result] : cases) {
        PunchPress machine(parameters, TOOL_DATA, kind);
        set_punch_tools(machine.controller, {{1}});
        ToolDataInfo info;
        ToolDataRecord tool;
        i16 count = 1;
        EXPECT_EQ(cnc_rdtoolinfo(machine.handle(), &info), result);
        EXPECT_EQ(cnc_rdtooldata(machine.handle(), 1, &count, &tool), result);
        EXPECT_EQ(count, 1);
    }

    PunchPress without_tools({}, MULTI_TOOL_DATA);
    set_punch_tools(without_tools.controller, {{1}}, {{1}});
    ToolDataInfo info;
    EXPECT_EQ(cnc_rdtoolinfo(without_tools.handle(), &info), RC_NO_OPTION);
    without_tools.record().call.capability = 0;
    EXPECT_EQ(cnc_rdtoolinfo(without_tools.handle(), &info), RC_NO_OPTION);
}

TEST(PunchTools, NeedTheKernelsTables)
{
    for (const u32 missing : {197, 198, 199}) {
        PunchPress machine;
        set_punch_tools(machine.controller, {{1}});
        machine.controller.remove_table(missing);
        ToolDataRecord tool{};
        i16 count = 1;
        EXPECT_EQ(cnc_rdtooldata(machine.handle(), 1, &count, &tool), RC_NOT_AVAILABLE) << missing;
        EXPECT_EQ(tool.items, 0);
    }
}

} // namespace
