#include <kalep/machine.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/node_work_area.h"
#include "core/records.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

constexpr i16 SERVOS = 1, SPINDLES = 2;

} // namespace

TEST(SafetyValues, HaveTheNamesOfTheirAxes)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const struct {
        i16 kind, type;
        u32 symbol;
        std::string name;
        i16 count;
    } cases[] = {{1, SERVOS, 141, "X", 3},
                 {1, SPINDLES, 142, "S1", 1},
                 {2, SERVOS, 143, "X", 3},
                 {3, SERVOS, 144, "X", 3}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.symbol);
        SafetyStsRecord values[4];
        std::ranges::fill(values, SafetyStsRecord{.name = {'o', 'l', 'd'}, .reserved = 7});
        i16 count = 4;
        const auto read = [&] { return cnc_get_safetysts(machine.handle(), c.kind, c.type, &count, values); };
        EXPECT_EQ(read(), RC_NO_OPTION);
        EXPECT_EQ(count, 4);
        controller.set<i32>(c.symbol, 0, c.symbol, -2, 3, 4);
        EXPECT_EQ(read(), RC_OK);
        EXPECT_EQ(count, c.count);
        EXPECT_EQ(values[0].name, c.name);
        EXPECT_EQ(values[0].reserved, 0);
        EXPECT_EQ(values[0].values[0], c.symbol);
        EXPECT_EQ(values[0].values[1], -2);
        EXPECT_EQ(values[c.count].reserved, 7);
    }
    const struct {
        i16 kind, type;
    } refused[] = {{0, SERVOS}, {4, SERVOS}, {1, 0}, {1, 3}, {2, SPINDLES}, {3, SPINDLES}};
    for (const auto& [kind, type] : refused) {
        SafetyStsRecord value;
        i16 count = 1;
        EXPECT_EQ(cnc_get_safetysts(machine.handle(), kind, type, &count, &value), RC_ATTRIBUTE) << kind;
    }
}

TEST(SafetyValues, MayBeInUnitsOfTheLastDecimalPlace)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const u32 symbol : {141, 143}) controller.set<i32>(symbol, 0, 12345, -1, 12345, -1, 12345, -1);
    controller.set<u32>(2, 0, 0x10, 0x20, 0x10); // 3, 4 and 3 places
    controller.set<u8>(268, 2, 1);               // not the third one
    const auto read = [&](i16 kind) {
        SafetyStsRecord values[3];
        i16 count = 3;
        EXPECT_EQ(cnc_get_safetysts(machine.handle(), kind, SERVOS, &count, values), RC_OK);
        return std::vector{values[0].values[0], values[1].values[0], values[2].values[0],
                           values[0].values[1]};
    };
    const std::vector<double> plain{12345, 12345, 12345, -1};
    EXPECT_EQ(read(1), plain);
    controller.set<u8>(188, 0, 1);
    EXPECT_EQ(read(1), (std::vector<double>{12.345, 1.2345, 12345, -0.001}));
    EXPECT_EQ(read(2), plain);
}

TEST(SafetyValues, AreAskedForByTheirSelector)
{
    Machine machine;
    const std::vector<SafetySts2Record> answered(3, {{1.5, -2}, {3, 4}});
    machine.controller.answer(0x006D, answer_of(answered, DATA_BYTES_4));
    const struct {
        i16 kind, type, room, result, count;
        std::string asked;
    } cases[] = {
        {1, SERVOS, 96, RC_OK, 3, "006D(1, 1, 3, path 2, type 4)"},
        {1, SPINDLES, 2, RC_OK, 1, "006D(11, 1, 1, path 2, type 4)"},
        {2, SERVOS, 1, RC_OK, 1, "006D(2, 1, 1, path 2, type 4)"},
        {3, SERVOS, 1, RC_OK, 1, "006D(3, 1, 1, path 2, type 4)"},
        {4, SERVOS, 1, RC_OK, 1, "006D(4, 1, 1, path 2, type 4)"},
        {4, SPINDLES, 1, RC_OK, 1, "006D(11, 1, 1, path 2, type 4)"},
        {0, SERVOS, 1, RC_NUMBER, 1, ""},
        {5, SERVOS, 1, RC_NUMBER, 1, ""},
        {1, 3, 1, RC_ATTRIBUTE, 1, ""},
        {2, SPINDLES, 1, RC_ATTRIBUTE, 1, ""},
        {1, SERVOS, 0, RC_LENGTH, 0, ""},
    };
    EXPECT_EQ(cnc_setpath(machine.handle(), 2), RC_OK);
    machine.controller.set<u32>(40, 56 + 12, 3); // servos
    for (const auto& c : cases) {
        SCOPED_TRACE(c.asked);
        SafetySts2Record values[3];
        i16 count = c.room;
        const i16 result = cnc_get_safetysts2(machine.handle(), c.kind, c.type, &count, values);
        machine.expect(result, c.asked.empty() ? "" : c.asked + " 0*" + std::to_string(24 * c.count),
                       "u8"_record, c.result);
        EXPECT_EQ(count, c.count);
        if (result != RC_OK) continue;
        EXPECT_EQ(values[c.count - 1].values[1], -2);
        EXPECT_EQ(values[c.count - 1].words[1], 4);
    }
}

TEST(SafetyTest, FillsTheCallersItems)
{
    Machine machine;
    const u16 h = machine.handle();
    MccTestItemRecord items[3];
    items[2].values[0] = 99;
    MccTestStsRecord test{0, items};
    const auto read = [&](i16 count) { return cnc_get_mccteststs(h, &count, &test); };
    machine.controller.answer(0x0066, answer_of<u32>({7, 1, 2, 3, 4, 5, 6}));
    machine.expect(read(2), "0066(2)");
    EXPECT_EQ(test.status, 7u);
    EXPECT_EQ(items[0].values[4], 5u);
    EXPECT_EQ(items[1].values[0], 6u);
    EXPECT_EQ(items[1].values[1], 0u); // no more was answered
    EXPECT_EQ(items[2].values[0], 99u);
    machine.expect(read(0), "0066()");
    for (const i16 count : {-1, 3277}) machine.expect(read(count), "", RC_LENGTH);
    std::vector<MccTestItemRecord> many(3276);
    test.items = many.data();
    machine.expect(read(3276), "0066(3276)");
    test.items = nullptr;
    machine.expect(read(2), "", RC_DATA);
}

TEST(FlowMonitor, NeverHasMoreRecordsThanRoom)
{
    Machine machine;
    const auto read = [&](u16 room, i16 wanted) {
        FlowMonitorRecord records[4] = {};
        EXPECT_EQ(cnc_get_flowmonitor(machine.handle(), 5, &room, records), wanted);
        EXPECT_EQ(records[0].values[1], room ? 2u : 0u);
        EXPECT_EQ(records[3].values[1], 0u);
        return room;
    };
    machine.controller.answer(0x0067, answer_of<u32>({1, 2, 3, 4, 5, 6, 7, 8}, DATA_PAIRS));
    EXPECT_EQ(read(3, RC_OK), 3);
    EXPECT_EQ(machine.posted(), "0067(5, 3)");
    machine.controller.answer(0x0067, answer_of<u32>({1, 2}, DATA_PAIRS));
    EXPECT_EQ(read(3, RC_OK), 1);
    machine.controller.answer(0x0067, simulator::refused(RC_NO_OPTION));
    EXPECT_EQ(read(3, RC_NO_OPTION), 0);
}

TEST(CrossChecks, ShowTheSignalsThatDiffer)
{
    Machine machine;
    const u16 h = machine.handle();
    // The state, a value, bits, letter and number of the first signal; the same of the second.
    const auto find = [&](u8 first, u8 second) {
        machine.controller.on(0x0068, [=](const KernelQueueEntry& entry) {
            const bool is_first = entry.arg1 == 1;
            return answer_of<u8>({is_first ? first : second, 6, 0x81, u8(is_first ? 'X' : 'G'), 12, 0, 0, 0,
                                  0, 0, 0x02, u8(is_first ? 'Y' : 'F'), 0x0F, 0x27, 0, 0},
                                 DATA_BYTES_4);
        });
        CrossChkAlarmRecord alarm;
        std::memset(&alarm, 0, sizeof alarm);
        EXPECT_EQ(cnc_get_crosschk_alarm(h, &alarm), RC_OK);
        return alarm;
    };
    const struct {
        u8 first, second;
        u32 state;
        std::vector<std::string> addresses; // as they lie in the record
    } cases[] = {
        {0, 0, 0, {"", "", "", ""}},           {1, 0, 2, {"X0012", "Y9999", "", ""}},
        {0, 1, 3, {"", "", "F9999", "G0012"}}, {1, 1, 1, {"X0012", "Y9999", "F9999", "G0012"}},
        {5, 1, 5, {"X0012", "Y9999", "", ""}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.addresses));
        const CrossChkAlarmRecord alarm = find(c.first, c.second);
        EXPECT_EQ(alarm.state, c.state);
        EXPECT_EQ(alarm.value, c.first ? 6u : 0u);
        const auto& [first, second] = alarm.first_check;
        const auto& [other_second, other_first] = alarm.second_check;
        EXPECT_EQ((std::vector<std::string>{first.address, second.address, other_second.address,
                                            other_first.address}),
                  c.addresses);
        const u32 shown = c.first ? 1 : 0;
        EXPECT_EQ(first.bits[0], shown);
        EXPECT_EQ(first.bits[1], 0u);
        EXPECT_EQ(first.bits[7], shown);
        EXPECT_EQ(second.bits[1], shown);
    }
    const std::string no_data = " 0*16";
    machine.posted();
    find(0, 0);
    EXPECT_EQ(machine.posted("u8"_record), "0068(1, type 4)" + no_data + "; 0068(9, type 4)" + no_data);

    machine.controller.on(0x0068, [](const KernelQueueEntry& entry) {
        if (entry.arg1 == 9) return simulator::refused(RC_NO_OPTION);
        return answer_of<u8>({1, 0, 0, 'R', 0x10, 0x27, 0, 0, 0, 0, 0, 'R', 0xFF, 0xFF, 0xFF, 0xFF},
                             DATA_BYTES_4);
    });
    CrossChkAlarmRecord alarm{};
    EXPECT_EQ(cnc_get_crosschk_alarm(h, &alarm), RC_NO_OPTION);
    EXPECT_EQ(alarm.state, 1u);
    for (const CrossChkSignal& signal : alarm.first_check) EXPECT_STREQ(signal.address, "*****");
}
