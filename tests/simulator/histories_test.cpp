#include <kalep/histories.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

template <typename Record>
struct Records {
    HistoryRange range;
    Record records[8];
};

struct Generation {
    const char* name;
    u16 transfer_mode;
    std::vector<u16> unknown; // commands
};
const Generation GENERATIONS[] = {
    {"new", 3, {}},
    {"oldest", 0, {0x1096, 0x1097, 0x108E, 0x218A, 0x2172, 0x218B, 0x108D, 0x218C, 0x2173}},
};

} // namespace

TEST(StandardController, HasHistoriesThatAreStoppedReadAndStarted)
{
    using namespace std::chrono;
    for (const Generation& generation : GENERATIONS) {
        SCOPED_TRACE(generation.name);
        Machine machine;
        simulator::Controller& controller = machine.controller;
        controller.set<u16>(153, 0, generation.transfer_mode);
        for (const u16 command : generation.unknown)
            controller.answer(command, simulator::refused(RC_NOT_AVAILABLE));
        controller.set_parameters({{3112, simulator::BYTE, {0x04}}});
        controller.set_clock(sys_days{2026y / 12 / 23} + 22h + 5min + 9s);
        controller.raise_alarm(0, {.kind = 4, .number = 500, .text = "AT ITS LIMIT", .axis = 1});
        controller.show_message(0, 0, 2001, "REFILL THE COOLANT");
        controller.raise_alarm(0, {.kind = 3, .number = 77, .text = "NO AXIS"});

        const u16 h = machine.handle();
        EXPECT_EQ(cnc_stopophis(h), RC_OK);
        controller.raise_alarm(0, {.kind = 1, .number = 1, .text = "NOT RECORDED"});
        u16 operations = 0, alarms = 0, messages = 0;
        EXPECT_EQ(cnc_rdophisno3(h, &operations), RC_OK);
        EXPECT_EQ(cnc_rdalmhisno3(h, &alarms), RC_OK);
        EXPECT_EQ(cnc_rdomhisno(h, &messages), RC_OK);
        EXPECT_EQ(operations, 2);
        EXPECT_EQ(alarms, 2);
        EXPECT_EQ(messages, 1);

        OperationRecord operation{};
        u16 last = 1, length = sizeof operation;
        EXPECT_EQ(cnc_rdophistry3(h, 1, &last, &length, &operation), RC_OK);
        EXPECT_EQ(operation.type, 2);
        EXPECT_EQ(operation.data.alarm.number, 500);
        EXPECT_EQ(operation.data.alarm.axis, 2);

        Records<AlarmHistoryRecord4> read{};
        EXPECT_EQ(cnc_rdalmhistry4(h, 1, 8, sizeof read, &read), RC_OK);
        EXPECT_EQ(read.range.last, 2);
        EXPECT_STREQ(read.records[0].text, "AT ITS LIMIT");
        EXPECT_EQ(read.records[0].group, 4);
        EXPECT_EQ(read.records[0].time.year, 2026);
        EXPECT_EQ(read.records[0].time.second, 9);
        EXPECT_STREQ(read.records[1].text, "NO AXIS");
        EXPECT_EQ(read.records[1].axis, 0);

        Records<OperatorMessageHistoryRecord> shown{};
        EXPECT_EQ(cnc_rdomhistry2(h, 1, 1, sizeof shown, &shown), RC_OK);
        EXPECT_STREQ(shown.records[0].text, "REFILL THE COOLANT");
        EXPECT_EQ(shown.records[0].time.hour, 22);

        EXPECT_EQ(cnc_startophis(h), RC_OK);
        controller.raise_alarm(0, {.kind = 1, .number = 2, .text = "RECORDED AGAIN"});
        EXPECT_EQ(cnc_stopophis(h), RC_OK);
        EXPECT_EQ(cnc_rdalmhisno3(h, &alarms), RC_OK);
        EXPECT_EQ(alarms, 3);
    }
}
