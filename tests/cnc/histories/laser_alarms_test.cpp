#include <cstring>
#include <string>

#include <kalep/histories.h>
#include <kalep/laser.h>

#include "cnc/histories/alarm_histories.h"
#include "support/busy.h"
#include "support/laser.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;

namespace
{

// Every tenth alarm has a message.
u16 kind_of(u32 number)
{
    return number % 10 == 0 ? 1 : 2;
}

// A controller that answers so many alarms at a time.
struct LaserWithAlarms : test::LaserMachine {
    explicit LaserWithAlarms(u32 alarms, u32 at_a_time = 20)
    {
        for (const u16 command : {0x1042, 0x1043, 0x1096, 0x1097, 0x108B})
            controller.answer(command, answer_of<u32>({0}));
        controller.answer(0x1108, answer_of<u32>({alarms}));
        controller.answer(0x0051, {});
        controller.on(0x1046, [busy = true](const KernelQueueEntry&) mutable {
            return std::exchange(busy, false) ? simulator::refused(RC_BUSY)
                                              : answer_of<char>({'H', 'O', 'T'});
        });
        controller.on(0x222B, [=](const KernelQueueEntry& entry) {
            std::vector<u16> words;
            for (u32 i = entry.arg1; i <= entry.arg2 && i < entry.arg1 + at_a_time; ++i) {
                const auto number = static_cast<u16>(i + 1);
                words.insert(words.end(), {kind_of(number), 0xFFFF, number, 4, 5, 6, 7, 8, 9});
                words.resize(words.size() + 36, 0xEEEE);
            }
            const auto* bytes = reinterpret_cast<const u8*>(words.data());
            return answer_of<u8>({bytes, bytes + 2 * words.size()});
        });
    }
    void stop()
    {
        EXPECT_EQ(cnc_stopophis(handle()), RC_OK);
        posted();
    }
};

struct Buffer {
    HistoryRange range{9, 9};
    LaserAlarmEntry entries[41];
};

TEST(LaserAlarms, AreReadToTheirEndWithTheirMessages)
{
    LaserWithAlarms machine(40);
    Buffer read{};
    read.entries[39].reserved[0] = 7;
    machine.expect(cnc_rdlalmhistry(machine.handle(), 1, 100, sizeof read, &read), "", RC_NOT_AVAILABLE);
    machine.stop();
    machine.expect(cnc_rdlalmhistry(machine.handle(), 1, 100, sizeof read, &read),
                   "222B(0, 33); 1046(-1, 10); 1046(-1, 10); 1046(-1, 20); 222B(20, 33); 1046(-1, 30); "
                   "222B(34, 39); 1046(-1, 40)");
    EXPECT_EQ(read.range.first, 1);
    EXPECT_EQ(read.range.last, 40);
    for (u16 i = 0; i < 40; ++i) {
        const LaserAlarmEntry& alarm = read.entries[i];
        const u16 number = i + 1, words[] = {4, 5, 6, 7, 8, 9};
        const std::string text = kind_of(number) == 1 ? "HOT" : "";
        EXPECT_EQ(alarm.kind, kind_of(number));
        EXPECT_EQ(alarm.group, 0xFFFF);
        EXPECT_EQ(alarm.number, number);
        EXPECT_EQ(std::memcmp(alarm.words, words, sizeof words), 0) << number;
        EXPECT_EQ(std::string(alarm.text, 64), text + std::string(64 - text.size(), '\0'));
        EXPECT_EQ(alarm.length, text.size());
    }
    EXPECT_EQ(read.entries[39].reserved[0], 7);
    EXPECT_EQ(read.entries[40].kind, 0);
}

TEST(LaserAlarms, AreRefused)
{
    LaserWithAlarms machine(40);
    machine.stop();
    const u16 h = machine.handle();
    Buffer read{};
    const u16 two = sizeof read.range + 2 * sizeof(LaserAlarmEntry);
    EXPECT_EQ(cnc_rdlalmhistry(h, 39, 100, two, &read), RC_OK);
    EXPECT_EQ(cnc_rdlalmhistry(h, 39, 100, two - 1, &read), RC_LENGTH);
    EXPECT_EQ(cnc_rdlalmhistry(h, 41, 100, sizeof read, &read), RC_NUMBER);
    EXPECT_EQ(cnc_rdlalmhistry(h, 0, 1, sizeof read, &read), RC_NUMBER);
    EXPECT_EQ(cnc_rdlalmhistry(h, 3, 2, sizeof read, &read), RC_NUMBER);
    {
        const test::TakenQueue texts(machine.record(), 1, 0);
        EXPECT_EQ(cnc_rdlalmhistry(h, 40, 40, sizeof read, &read), RC_BUSY);
    }
    machine.controller.answer(0x222B, simulator::refused(RC_PROTECTED));
    EXPECT_EQ(cnc_rdlalmhistry(h, 1, 2, sizeof read, &read), RC_CNC_CODE_9);
    machine.controller.answer(0x222B, simulator::refused(RC_MODE));
    EXPECT_EQ(cnc_rdlalmhistry(h, 1, 2, sizeof read, &read), RC_MODE);
    path_block(machine.record()).laser_unit_index = LASER_UNIT_NONE;
    EXPECT_EQ(cnc_rdlalmhistry(h, 1, 2, sizeof read, &read), RC_CNC_CODE_9);
}

// Remote clients call it without the exported function.
TEST(LaserAlarms, AreCountedOverAllAnswers)
{
    LaserWithAlarms machine(50);
    LaserAlarm alarms[50];
    u32 last = 60, count = 50;
    EXPECT_EQ(cnc_rdlalmhistry_impl(machine.record(), 1, &last, &count, alarms), RC_NOT_AVAILABLE);
    machine.stop();
    EXPECT_EQ(cnc_rdlalmhistry_impl(machine.record(), 1, &last, &count, alarms), RC_OK);
    EXPECT_EQ(last, 50u);
    EXPECT_EQ(count, 50u);
    EXPECT_EQ(alarms[49].message[1], 50);
    count = 49;
    EXPECT_EQ(cnc_rdlalmhistry_impl(machine.record(), 1, &last, &count, alarms), RC_LENGTH);

    // An answer without any ends the history, and what a message can't tell stays empty.
    machine.controller.on(0x222B, [first = true](const KernelQueueEntry&) mutable {
        const std::vector<u8> one(std::exchange(first, false) ? 90 : 0, 1);
        return answer_of(one);
    });
    count = 50;
    EXPECT_EQ(cnc_rdlalmhistry_impl(machine.record(), 1, &last, &count, alarms), RC_OK);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(alarms[0].length, 0);
    EXPECT_EQ(alarms[0].text[0], 0);
}

} // namespace
