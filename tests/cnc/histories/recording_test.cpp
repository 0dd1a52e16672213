#include <kalep/histories.h>

#include "core/node_work_area.h"
#include "support/busy.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr u16 RECORDING = 0x0051, CLEAR = 0x2042;
constexpr u16 OPERATIONS3 = 0x1042, ALARMS3 = 0x1043, OPERATIONS = 0x1096, ALARMS = 0x1097, MESSAGES = 0x108B;
constexpr const char* COUNTS = "1042(); 1043(); 1096(); 1097(); 108B()";

struct Histories : testing::Test {
    Histories()
    {
        machine.controller.set_parameters(
            {{3112, simulator::BYTE, {0x04}}, {24362, simulator::BYTE, {0x02}}});
        for (const u16 command : {RECORDING, CLEAR}) machine.controller.answer(command, {});
        u32 count = 0;
        for (const u16 command : {OPERATIONS3, ALARMS3, OPERATIONS, ALARMS, MESSAGES})
            machine.controller.answer(command, answer_of<u32>({++count}));
    }

    // The count that a function tells, or minus its result.
    int count(i16(KALEP_CALL* read)(u16, u16*))
    {
        u16 count = 77;
        const i16 result = read(h, &count);
        EXPECT_TRUE(result == RC_OK || count == 77);
        return result ? -result : count;
    }

    Machine machine;
    const u16 h = machine.handle();
};

TEST_F(Histories, AreCountedWhileTheyAreStopped)
{
    i16(KALEP_CALL* const readers[])(u16, u16*) = {cnc_rdophisno3, cnc_rdalmhisno3, cnc_rdophisno,
                                                   cnc_rdalmhisno, cnc_rdomhisno};
    for (const auto read : readers) EXPECT_EQ(count(read), -RC_NOT_AVAILABLE);
    machine.expect(cnc_startophis(h), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_stopomhis(h), std::string("0051(); ") + COUNTS);
    machine.expect(cnc_stopophis(h), "", RC_BUSY);
    for (int i = 0; i < 5; ++i) EXPECT_EQ(count(readers[i]), i + 1);

    machine.controller.set_parameters({{3112, simulator::BYTE, {0}}});
    EXPECT_EQ(count(cnc_rdomhisno), -RC_CNC_CODE_9);

    machine.controller.answer(RECORDING, refused(RC_REJECTED));
    EXPECT_EQ(cnc_startomhis(h), RC_REJECTED);
    EXPECT_EQ(count(cnc_rdophisno), 3) << "still stopped";
    machine.controller.answer(RECORDING, {});
    machine.posted();
    machine.expect(cnc_startophis(h), "0051(1)");
    EXPECT_EQ(count(cnc_rdophisno), -RC_NOT_AVAILABLE);

    machine.controller.answer(RECORDING, refused(RC_REJECTED));
    EXPECT_EQ(cnc_stopophis(h), RC_REJECTED);
    EXPECT_EQ(count(cnc_rdophisno), -RC_NOT_AVAILABLE);
}

TEST_F(Histories, AreCountedOneByOne)
{
    machine.controller.answer(OPERATIONS3, refused(RC_PROTECTED));
    machine.controller.disturb(test::busy_at(3));
    machine.expect(cnc_stopophis(h), "0051(); 1042(); 1043(); 1043(); 1096(); 1097(); 108B()");
    EXPECT_EQ(count(cnc_rdophisno3), 0);
    EXPECT_EQ(count(cnc_rdalmhisno3), 2);
    EXPECT_EQ(count(cnc_rdomhisno), 5);
}

TEST_F(Histories, GoOnWhenTheyCannotBeCounted)
{
    {
        const test::TakenQueue counts(machine.record(), 1, 0);
        machine.controller.disturb(test::busy_at(2));
        machine.expect(cnc_stopophis(h), "0051(); 0051(1); 0051(1)", RC_BUSY);
        machine.expect(cnc_startophis(h), "", RC_NOT_AVAILABLE);
    }
    EXPECT_EQ(cnc_stopophis(h), RC_OK);
    EXPECT_EQ(count(cnc_rdomhisno), 5);
}

TEST_F(Histories, GoOnWhenTheControllerIsTooBusyToCountThem)
{
    for (const u16 command : {OPERATIONS3, ALARMS3, OPERATIONS, ALARMS, MESSAGES})
        machine.controller.answer(command, {.status = test::BUSY});
    EXPECT_EQ(cnc_stopophis(h), RC_BUSY);
    EXPECT_TRUE(machine.posted().ends_with("; 0051(1)"));
    machine.expect(cnc_startophis(h), "", RC_NOT_AVAILABLE);

    machine.controller.answer(MESSAGES, answer_of<u32>({5})); // it just doesn't know the others
    EXPECT_EQ(cnc_stopophis(h), RC_OK);
    EXPECT_EQ(count(cnc_rdophisno), 0);
    EXPECT_EQ(count(cnc_rdomhisno), 5);
}

TEST_F(Histories, GoOnWhenTheirStopComesTooLate)
{
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.controller.answer(RECORDING, {.delay = 15000});
    machine.expect(cnc_stopophis(h), "0051()", RC_BUSY);
    machine.controller.answer(RECORDING, {});
    machine.expect(cnc_startophis(h), "0051(1)", RC_NOT_AVAILABLE);
    machine.expect(cnc_startophis(h), "", RC_NOT_AVAILABLE);
}

TEST_F(Histories, AreStoppedForOneHandle)
{
    const u16 other = machine.open();
    EXPECT_EQ(cnc_stopophis(h), RC_OK);
    u16 count;
    EXPECT_EQ(cnc_rdophisno(other, &count), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_startophis(other), RC_NOT_AVAILABLE);
}

TEST_F(Histories, AreCountedAgainWhenTheyWereCleared)
{
    machine.expect(cnc_clearophis(h, 0), "2042(1)");
    machine.expect(cnc_clearophis(h, -1), "2042(-1)");
    machine.expect(cnc_clearomhis(h), "2042(3)");
    EXPECT_EQ(cnc_stopophis(h), RC_OK);
    machine.posted();

    machine.controller.answer(OPERATIONS, answer_of<u32>({65538}));
    machine.expect(cnc_clearophis(h, 1), std::string("2042(2); ") + COUNTS);
    EXPECT_EQ(count(cnc_rdophisno), 2);

    machine.controller.answer(OPERATIONS, {});
    machine.controller.answer(ALARMS, refused(RC_PROTECTED));
    EXPECT_EQ(cnc_clearophis(h, 1), RC_PROTECTED);
    machine.controller.answer(CLEAR, refused(RC_ATTRIBUTE));
    EXPECT_EQ(cnc_clearophis(h, 1), RC_ATTRIBUTE);
    EXPECT_EQ(count(cnc_rdophisno), 0);
}

TEST_F(Histories, AreCountedAgainOnAnotherPath)
{
    EXPECT_EQ(cnc_stopophis(h), RC_OK);
    machine.posted();
    machine.controller.answer(ALARMS3, answer_of<u32>({7}));
    machine.expect(cnc_setpath(h, 2), "");
    EXPECT_EQ(count(cnc_rdalmhisno3), 7);
    EXPECT_EQ(count(cnc_rdophisno), 3);
    EXPECT_EQ(machine.posted(), "1042(path 2); 1043(path 2); 1096(path 2); 1097(path 2); 108B(path 2)");

    EXPECT_EQ(cnc_setpath(h, 1), RC_OK);
    for (const u16 command : {OPERATIONS3, ALARMS3, OPERATIONS, ALARMS, MESSAGES})
        machine.controller.answer(command, {.status = test::BUSY});
    EXPECT_EQ(count(cnc_rdomhisno), -RC_BUSY);
    machine.controller.answer(MESSAGES, answer_of<u32>({9}));
    EXPECT_EQ(count(cnc_rdomhisno), 9);
}

TEST_F(Histories, ThatAnOlderControllerDoesNotKnowHaveNoRecords)
{
    EXPECT_EQ(cnc_stopophis(h), RC_OK);
    for (const u16 command : {OPERATIONS, ALARMS})
        machine.controller.answer(command, refused(RC_NOT_AVAILABLE));
    machine.controller.answer(MESSAGES, answer_of<u32>({6}));
    EXPECT_EQ(cnc_clearophis(h, 0), RC_OK);
    EXPECT_EQ(count(cnc_rdalmhisno3), 2);
    EXPECT_EQ(count(cnc_rdophisno), 0);
    EXPECT_EQ(count(cnc_rdalmhisno), 0);
    EXPECT_EQ(count(cnc_rdomhisno), 6);
}

TEST_F(Histories, OfSomeMachinesHaveMoreCounts)
{
    NodeWorkArea& node = *machine.record().node_work_area;
    node.system.mt_letters[1] = 'L';
    node.config.capability_bits = 0x10;
    machine.controller.answer(0x1108, answer_of<u32>({6}));
    machine.controller.answer(0x1115, answer_of<u32>({7}));
    machine.expect(cnc_stopophis(h), std::string("0051(); ") + COUNTS + "; 1108(); 1115()");
    EXPECT_EQ(machine.record().history_counts.laser_alarms, 6u);
    EXPECT_EQ(machine.record().history_counts.operations_extended, 7u);
}

TEST_F(Histories, OfAlarmsAreCountedWhileTheyRunWhereTheMachineAllows)
{
    const u32 live = 1;
    EXPECT_EQ(cnc_setlibopt(h, LIBOPT_ALARM_HISTORY_LIVE, &live, sizeof live), RC_OK);
    EXPECT_EQ(count(cnc_rdalmhisno), 4);
    EXPECT_EQ(machine.posted(), "1097(1)");
    machine.controller.answer(ALARMS, answer_of<u32>({5}));
    EXPECT_EQ(count(cnc_rdalmhisno), 5);
    machine.controller.answer(ALARMS, refused(RC_PROTECTED));
    EXPECT_EQ(count(cnc_rdalmhisno), -RC_PROTECTED);
    EXPECT_EQ(count(cnc_rdophisno), -RC_NOT_AVAILABLE);

    machine.controller.set_parameters({{24362, simulator::BYTE, {0x01}}});
    EXPECT_EQ(count(cnc_rdalmhisno), -RC_NOT_AVAILABLE);
}

TEST_F(Histories, OfOperationsAreBackedUp)
{
    machine.controller.answer(0x3081, {});
    machine.expect(cnc_backupophis(h), "3081()");
    machine.expect(cnc_rdomhisinfo(h, nullptr), "", RC_NOT_AVAILABLE);
}

} // namespace
