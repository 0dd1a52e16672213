#include "cnc/histories/alarm_histories.h"

#include <cstring>
#include <string>

#include <kalep/histories.h>

#include "support/machine.h"

using namespace kalep;
using namespace std::string_literals;
using simulator::Answer;
using simulator::answer_of;
using test::Machine;

namespace
{

using Words = std::vector<u32>;

void append(Words& words, const std::string& text, u32 bytes)
{
    std::string field = text;
    field.resize(bytes);
    for (u32 i = 0; i < bytes; i += 4) {
        u32 word;
        std::memcpy(&word, &field[i], 4);
        words.push_back(word);
    }
}

// Alarm N of group 3 and axis 2, from the Nth second of an hour.
Words alarm(u32 number, u32 kind = 0, u32 year = 26)
{
    return {kind << 2, 3, number, 1, year, 12, 23, 21, number / 60, number % 60, 77};
}

Words alarm_with_text(u32 number)
{
    Words words = alarm(number);
    const std::string text = "ALARM " + std::to_string(number);
    words.push_back(text.size());
    append(words, text, 64);
    return words;
}

Words message(u32 number)
{
    Words words{0, 2, number, 95, 12, 23, 21, 0, number};
    append(words, "MESSAGE " + std::to_string(number), 256);
    return words;
}

// Answers as many records as it is asked for.
void have(Machine& machine, u16 command, Words (*record)(u32 number))
{
    machine.controller.on(command, [=](const KernelQueueEntry& entry) {
        Words words;
        for (u32 i = entry.arg1; i <= entry.arg2; ++i) {
            const Words next = record(i + 1);
            words.insert(words.end(), next.begin(), next.end());
        }
        return answer_of(words);
    });
}

// A controller of some generation, whose histories have been stopped with so many entries.
struct Stopped : Machine {
    Stopped(u32 entries, u16 transfer_mode = 2)
    {
        controller.set<u16>(153, 0, transfer_mode);
        for (const u16 command : {0x1042, 0x1043, 0x1096, 0x1097, 0x108B})
            controller.answer(command, answer_of<u32>({entries}));
        for (const u16 newer : {0x218A, 0x2172, 0x218C, 0x2173})
            controller.answer(newer, simulator::refused(RC_NOT_AVAILABLE));
        controller.answer(0x0051, {});
        EXPECT_EQ(cnc_stopophis(handle()), RC_OK);
        posted();
    }
};

template <typename Record>
struct Buffer {
    HistoryRange range{9, 9};
    Record records[100];
};

TEST(AlarmHistory, IsReadInPieces)
{
    Stopped machine(100);
    have(machine, 0x218A, alarm_with_text);
    Buffer<AlarmHistoryRecord3> read{};
    read.records[0].reserved = 7;
    machine.expect(cnc_rdalmhistry3(machine.handle(), 1, 100, sizeof read, &read),
                   "218A(0, 16); 218A(17, 33); 218A(34, 47); 218A(48, 64); 218A(65, 81); 218A(82, 95); "
                   "218A(96, 99)");
    EXPECT_EQ(read.range.first, 1);
    EXPECT_EQ(read.range.last, 100);
    for (int i = 0; i < 100; ++i) {
        const AlarmHistoryRecord3& alarm = read.records[i];
        EXPECT_EQ(alarm.number, i + 1);
        EXPECT_EQ(alarm.group, 3);
        EXPECT_EQ(alarm.axis, 2);
        EXPECT_EQ(alarm.time.year, 2026);
        EXPECT_EQ(alarm.time.second, (i + 1) % 60);
        EXPECT_EQ(alarm.word, 77);
        EXPECT_EQ(std::string(alarm.text), "ALARM " + std::to_string(i + 1));
        EXPECT_EQ(alarm.length, std::strlen(alarm.text));
    }
    EXPECT_EQ(read.records[0].reserved, 7);

    Buffer<AlarmHistoryRecord3> shorter{};
    EXPECT_EQ(cnc_rdalmhistry3(machine.handle(), 1, 100, sizeof read - 1, &shorter), RC_LENGTH);
    EXPECT_EQ(shorter.range.first, 9);
    EXPECT_EQ(shorter.records[95].number, 96);
    EXPECT_EQ(shorter.records[96].number, 0);
}

TEST(AlarmHistory, EndsWithItsLastEntry)
{
    for (const u32 entries : {5, 49, 97}) {
        Stopped machine(entries);
        have(machine, 0x218A, alarm_with_text);
        Buffer<AlarmHistoryRecord3> read{};
        EXPECT_EQ(cnc_rdalmhistry3(machine.handle(), 2, 100, sizeof read, &read), RC_OK);
        EXPECT_EQ(read.range.last, entries);
        EXPECT_EQ(read.records[entries - 1].number, 0);
    }
}

TEST(AlarmHistory, IsTheSameOnOlderControllers)
{
    const struct {
        u16 transfer_mode, command;
        const char* asked;
    } cases[] = {
        {2, 0x218A, "218A(1, 2)"},
        {2, 0x2172, "218A(1, 2); 2172(1, 2)"},
        {1, 0x2172, "2172(1, 2)"},
        {2, 0x1045, "218A(1, 2); 2172(1, 2); 1045(1, 2); 1046(3, 2); 1046(3, 2); 1046(3, 3)"},
    };
    for (const auto& c : cases) {
        Stopped machine(3, c.transfer_mode);
        have(machine, c.command, c.command == 0x1045 ? [](u32 i) { return alarm(i); } : alarm_with_text);
        machine.controller.on(0x1046, [busy = true](const KernelQueueEntry& entry) mutable {
            if (std::exchange(busy, false)) return simulator::refused(RC_BUSY);
            const std::string text = "ALARM " + std::to_string(entry.arg2);
            return answer_of(std::vector<char>(text.begin(), text.end()));
        });
        Buffer<AlarmHistoryRecord4> read{};
        machine.expect(cnc_rdalmhistry4(machine.handle(), 2, 3, sizeof read, &read), c.asked);
        EXPECT_EQ(read.records[1].time.year, 2026);
        EXPECT_STREQ(read.records[0].text, "ALARM 2");
        EXPECT_STREQ(read.records[1].text, "ALARM 3");
        EXPECT_EQ(read.records[1].length, 7);
        EXPECT_EQ(read.records[2].number, 0);
    }
}

TEST(AlarmHistory, KnowsTheCenturyOfTwoDigits)
{
    Stopped machine(2);
    have(machine, 0x1045, [](u32 i) { return alarm(i, 0, 93 + i); });
    Buffer<AlarmHistoryRecord3> read{};
    EXPECT_EQ(cnc_rdalmhistry3(machine.handle(), 1, 2, sizeof read, &read), RC_OK);
    EXPECT_EQ(read.records[0].time.year, 2094);
    EXPECT_EQ(read.records[1].time.year, 1995);
    EXPECT_EQ(read.records[0].length, 0); // nobody knows its text
}

TEST(AlarmHistory, HasDetails)
{
    Stopped machine(3);
    have(machine, 0x218B, [](u32 i) {
        constexpr u32 KINDS[] = {5, 12, 13};
        Words words = alarm(i, KINDS[i - 1]);
        if (i > 1) words.insert(words.end(), {78, 79, 80});
        if (i > 2) append(words, "OWN TEXT", 64);
        if (i > 1)
            for (u32 detail = 0; detail < 84; ++detail) words.insert(words.end(), {1000 + detail, detail});
        return words;
    });
    machine.controller.answer(0x1046, answer_of(std::vector<char>{'A', 'S', 'K', 'E', 'D'}));
    Buffer<AlarmHistoryRecord5> read{};
    std::memset(read.records, 0xEE, sizeof read.records);
    machine.expect(cnc_rdalmhistry5(machine.handle(), 1, 3, sizeof read, &read),
                   "218B(0, 1); 1046(3, 1); 1046(3, 2); 218B(2, 2)");
    EXPECT_EQ(read.range.last, 3);
    const AlarmHistoryRecord5 &plain = read.records[0], &whole = read.records[2];
    EXPECT_STREQ(plain.text, "ASKED");
    EXPECT_EQ(plain.words[0], 77);
    EXPECT_EQ(plain.words[3], 0);
    EXPECT_EQ(plain.details.values1[9], 0xFFFFFFFF);
    EXPECT_EQ(plain.details.bytes2[9], 0xFF);
    EXPECT_EQ(plain.details.values4[31], 0u);
    EXPECT_STREQ(read.records[1].text, "ASKED");
    EXPECT_STREQ(whole.text, "OWN TEXT");
    EXPECT_EQ(whole.length, 8);
    EXPECT_EQ(whole.words[3], 81);
    EXPECT_EQ(whole.details.values1[9], 1009u);
    EXPECT_EQ(whole.details.bytes2[9], 19);
    EXPECT_EQ(whole.details.values3[31], 1082u);
    EXPECT_EQ(whole.details.bytes4[31], 83);
    EXPECT_EQ(whole.details.reserved1[0], 0xEE);
}

TEST(AlarmHistory, IsReadWhileItRunsWhereTheMachineAllows)
{
    Machine machine;
    machine.controller.set_parameters({{24362, simulator::BYTE, {0x02}}});
    machine.controller.set<u16>(153, 0, 2);
    machine.controller.answer(0x1097, answer_of<u32>({2}));
    have(machine, 0x218B, [](u32 i) { return alarm(i, 5); });
    const u16 h = machine.handle();
    Buffer<AlarmHistoryRecord5> read{};
    machine.expect(cnc_rdalmhistry5(h, 1, 9, sizeof read, &read), "", RC_NOT_AVAILABLE);
    const u32 live = 1;
    EXPECT_EQ(cnc_setlibopt(h, LIBOPT_ALARM_HISTORY_LIVE, &live, sizeof live), RC_OK);
    machine.expect(cnc_rdalmhistry5(h, 1, 9, sizeof read, &read),
                   "1097(1); 218B(0, 1, 1); 1046(3, 1); 1046(3, 2)");
    EXPECT_EQ(read.range.last, 2);
    EXPECT_EQ(read.records[1].number, 2);
}

// Remote clients can have the axis in the text.
TEST(AlarmHistory, HasAxesBeforeItsTexts)
{
    Stopped machine(2);
    have(machine, 0x218A, alarm_with_text);
    for (const auto& [code, text] : {std::pair{0x20580000u, "(X) ALARM 1"}, {0x32580000u, "(X2)ALARM 1"}}) {
        machine.controller.set<u32>(2, 4, code);
        AlarmHistoryEntry4 entry;
        u32 last = 1, count = 1;
        EXPECT_EQ(read_almhis4_records(machine.record(), 1, HISTORY_TEXT_WITH_AXIS, &last, &count, &entry),
                  RC_OK);
        EXPECT_STREQ(entry.text, text);
        EXPECT_EQ(entry.head.length, 11u);
        EXPECT_EQ(read_almhis4_records(machine.record(), 1, HISTORY_NO_TEXT, &last, &count, &entry), RC_OK);
        EXPECT_STREQ(entry.text, "");
    }
}

TEST(OperatorMessageHistory, IsReadFromAllControllers)
{
    const struct {
        u16 command;
        const char* asked;
    } cases[] = {
        {0x218C, "218C(1, 6); 218C(7, 7)"},
        {0x2173, "218C(1, 6); 2173(1, 3); 218C(4, 7); 2173(4, 6); 218C(7, 7); 2173(7, 7)"},
    };
    for (const auto& c : cases) {
        Stopped machine(8);
        have(machine, c.command, message);
        Buffer<OperatorMessageHistoryRecord> read{};
        machine.expect(cnc_rdomhistry2(machine.handle(), 2, 20, sizeof read, &read), c.asked);
        EXPECT_EQ(read.range.last, 8);
        EXPECT_EQ(read.records[6].words[1], 8);
        EXPECT_EQ(read.records[6].time.year, 1995);
        EXPECT_EQ(read.records[6].time.second, 8);
        EXPECT_STREQ(read.records[6].text, "MESSAGE 8");
    }
    Stopped machine(3, 0);
    have(machine, 0x108C, message);
    Buffer<OperatorMessageHistoryRecord> read{};
    machine.expect(cnc_rdomhistry2(machine.handle(), 3, 3, sizeof read, &read), "2173(2, 2); 108C(2, 2)");
}

TEST(AlarmHistory, HasWideTexts)
{
    Stopped machine(2);
    machine.record().code_page = 1252;
    have(machine, 0x218A, alarm_with_text);
    have(machine, 0x218C, [](u32) {
        Words words(9);
        append(words, "A\x83\x41\x0D\xA8", 256);
        return words;
    });
    Buffer<AlarmHistoryWideRecord4> alarms{};
    EXPECT_EQ(cnc_rdalmhistry4_w(machine.handle(), 1, 2, sizeof alarms, &alarms), RC_OK);
    EXPECT_EQ(alarms.range.last, 2);
    EXPECT_EQ(alarms.records[1].length, 7);
    EXPECT_EQ(std::u16string(alarms.records[1].text, alarms.records[1].text + 8), u"ALARM 2\0"s);
    Buffer<OperatorMessageHistoryWideRecord> messages{};
    EXPECT_EQ(cnc_rdomhistry2_w(machine.handle(), 1, 2, sizeof messages, &messages), RC_OK);
    EXPECT_EQ(std::u16string(messages.records[1].text, messages.records[1].text + 4), u"A\u30A2\u00CA\0"s);
    EXPECT_EQ(machine.record().options[LIBOPT_WIDE_TEXT], 0);

    EXPECT_EQ(cnc_rdomhistry2_w(machine.handle(), 5, 4, sizeof messages, &messages), RC_NUMBER);
    EXPECT_EQ(cnc_rdomhistry2_w(machine.handle(), 1, 2, 4 + 2 * 528 - 1, &messages), RC_LENGTH);
    EXPECT_EQ(cnc_rdomhistry2_w(machine.handle(), 1, 2, 0xFFFF, &messages), RC_LENGTH);
}

TEST(AlarmHistory, IsReadOnlyWhileItIsStopped)
{
    Stopped machine(2);
    const u16 running = machine.open();
    have(machine, 0x218A, alarm_with_text);
    have(machine, 0x218C, message);
    Buffer<AlarmHistoryRecord5> read{};
    for (const auto function : {cnc_rdalmhistry3, cnc_rdalmhistry4, cnc_rdalmhistry5, cnc_rdomhistry2,
                                cnc_rdalmhistry4_w, cnc_rdomhistry2_w}) {
        machine.expect(function(running, 1, 2, 20000, &read), "", RC_NOT_AVAILABLE);
        machine.expect(function(machine.handle(), 2, 1, 20000, &read), "", RC_NUMBER);
        machine.expect(function(machine.handle(), 0, 1, 20000, &read), "", RC_NUMBER);
        machine.expect(function(machine.handle(), 3, 4, 20000, &read), "", RC_NUMBER);
    }
    EXPECT_EQ(cnc_rdalmhistry(machine.handle(), 1, 2, 20000, &read), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_rdalmhistry2(machine.handle(), 2, 1, 20000, &read), RC_NUMBER);
    EXPECT_EQ(cnc_rdomhistry(machine.handle(), 1, 2, 0), RC_NOT_AVAILABLE);
    EXPECT_EQ(read.range.first, 9);
}

TEST(AlarmHistory, SurvivesAnswersOfAnyLength)
{
    const struct {
        const char* what;
        u32 words;
        i16 alarms, details, messages;
    } cases[] = {
        {"nothing", 0, RC_SYSTEM, RC_SYSTEM, RC_SYSTEM},
        {"a part of a record", 10, RC_SYSTEM, RC_SYSTEM, RC_SYSTEM},
        {"too many records", 28 * 11, RC_OK, RC_OK, RC_SYSTEM},
    };
    for (const auto& c : cases) {
        Stopped machine(2);
        Words words(c.words);
        for (u32 i = 0; i < c.words; i += 11) words[i] = 5 << 2;
        for (const u16 command : {0x218A, 0x218B, 0x218C})
            machine.controller.answer(command, answer_of(words));
        Buffer<AlarmHistoryRecord5> read{};
        EXPECT_EQ(cnc_rdalmhistry3(machine.handle(), 1, 2, 20000, &read), c.alarms) << c.what;
        EXPECT_EQ(cnc_rdalmhistry5(machine.handle(), 1, 2, 20000, &read), c.details) << c.what;
        EXPECT_EQ(read.records[2].number, 0) << c.what;
        EXPECT_EQ(cnc_rdomhistry2(machine.handle(), 1, 2, 20000, &read), c.messages) << c.what;
    }
}

} // namespace
