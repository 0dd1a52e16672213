#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include <kalep/alarms.h>

#include "cnc/status/alarms.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr i16 ALL = -1;
constexpr u32 NONE = 0xFFFFFFFF;

void set_option(Machine& machine, i32 option, u32 value)
{
    EXPECT_EQ(cnc_setlibopt(machine.handle(), option, &value, sizeof value), RC_OK);
}

// An alarm as all records tell it. Some don't have all fields.
struct Told {
    i32 number, kind, axis;
    std::string text;
    bool operator==(const Told&) const = default;
    friend void PrintTo(const Told& told, std::ostream* out)
    {
        *out << told.number << " of kind " << told.kind << ", axis " << told.axis << ": " << told.text;
    }
};
using Alarms = std::vector<Told>;

template <typename Record>
Told told(const Record& record)
{
    Told told{.number = record.number, .axis = static_cast<i32>(record.axis)};
    if constexpr (requires { record.kind; }) told.kind = record.kind;
    if constexpr (requires { record.text; }) told.text.assign(record.text, record.length);
    return told;
}

template <typename Record>
Alarms messages(Machine& machine, i16 KALEP_CALL read(u16, i16, i16*, Record*), i16 type = ALL,
                i16 count = 64)
{
    std::vector<Record> records(count);
    EXPECT_EQ(read(machine.handle(), type, &count, records.data()), RC_OK);
    Alarms alarms;
    for (i16 i = 0; i < count; ++i) alarms.push_back(told(records[i]));
    return alarms;
}

template <typename Record, typename Mark>
Alarms infos(Machine& machine, i16 KALEP_CALL read(u16, i16, i16, i16, void*), i16 form)
{
    constexpr i16 ROOM = 3;
    Record records[ROOM + 1] = {};
    const i16 length = ROOM * sizeof(Record) + sizeof(Mark);
    EXPECT_EQ(read(machine.handle(), form, ALL, length, records), RC_OK);
    Alarms alarms;
    for (const Record& record : records) {
        Mark mark;
        std::memcpy(&mark, &record, sizeof mark);
        if (mark == static_cast<Mark>(-1)) return alarms;
        alarms.push_back(told(record));
    }
    ADD_FAILURE() << "no end mark";
    return alarms;
}

// The numbers that a body finds.
struct Found {
    i16 result;
    std::vector<u32> numbers;
    bool operator==(const Found&) const = default;
    friend void PrintTo(const Found& found, std::ostream* out)
    {
        *out << found.result << " and " << testing::PrintToString(found.numbers);
    }
};
template <auto body>
Found find(Machine& machine, i16 form, i16 type, u32 count)
{
    Found found;
    found.result = body(machine.record(), form, type, 32, count,
                        [&](const Alarm& alarm) { found.numbers.push_back(alarm.number); });
    EXPECT_EQ(count, found.numbers.size());
    return found;
}

} // namespace

TEST(Alarms, AppearInEveryRecordAndAreGoneWhenCleared)
{
    Machine machine;
    const u16 handle = machine.handle();
    const auto expect = [&](const Alarms& numbers, const Alarms& texts, const Alarms& with_axes,
                            const Alarms& with_kinds) {
        for (const auto read : {cnc_rdalminfo, cnc_rdalminfo_bg}) {
            EXPECT_EQ((infos<AlarmInfoShortRecord, u32>(machine, read, 0)), numbers);
            EXPECT_EQ((infos<AlarmInfoRecord, u32>(machine, read, 1)), texts);
            EXPECT_EQ((infos<AlarmInfoRecord, u32>(machine, read, 2)), with_axes);
            set_option(machine, LIBOPT_AXIS_LIMIT_8, 1);
            EXPECT_EQ((infos<AlarmInfoShortRecord16, u16>(machine, read, 0)), numbers);
            EXPECT_EQ((infos<AlarmInfoRecord16, u16>(machine, read, 1)), texts);
            EXPECT_EQ((infos<AlarmInfoRecord16, u16>(machine, read, 2)), with_axes);
            set_option(machine, LIBOPT_AXIS_LIMIT_8, 0);
        }
        EXPECT_EQ(messages(machine, cnc_rdalmmsg), with_kinds);
        EXPECT_EQ(messages(machine, cnc_rdalmmsg2), with_kinds);
        EXPECT_EQ(messages(machine, cnc_rdalmmsg3), with_kinds);
    };

    expect({}, {}, {}, {});
    machine.controller.raise_alarm(0, {.kind = 4, .number = 500, .text = "AXIS LIMIT", .axis = 2});
    machine.controller.raise_alarm(0, {.kind = 4, .number = 501, .text = "TOO HOT"});
    u32 kinds;
    EXPECT_EQ(cnc_alarm2(handle, &kinds), RC_OK);
    EXPECT_EQ(kinds, 1u << 4);
    expect({{500, 0, 4}, {501}}, {{500, 0, 4, "AXIS LIMIT"}, {501, 0, 0, "TOO HOT"}},
           {{500, 0, 3, "(Z)AXIS LIMIT"}, {501, 0, 0, "TOO HOT"}},
           {{500, 4, 3, "(Z)AXIS LIMIT"}, {501, 4, 0, "TOO HOT"}});

    machine.posted();
    machine.expect(cnc_clearalm(handle, 5), "2148(1)");
    expect({}, {}, {}, {});
}

TEST(Alarms, AreClearedByTheirKind)
{
    Machine machine;
    for (const u32 kind : {0, 2, 3}) machine.controller.raise_alarm(0, {.kind = kind, .number = kind + 10});
    EXPECT_EQ(cnc_clralm(machine.handle(), 2), RC_OK);
    EXPECT_EQ(messages(machine, cnc_rdalmmsg), (Alarms{{10, 0}, {13, 3}}));
    EXPECT_EQ(cnc_clralm(machine.handle(), 0), RC_OK);
    EXPECT_EQ(messages(machine, cnc_rdalmmsg), (Alarms{{13, 3}}));
    EXPECT_EQ(cnc_clralm(machine.handle(), 3), RC_ATTRIBUTE);
}

TEST(Alarms, HaveABitForEachKind)
{
    Machine machine;
    machine.controller.set<u32>(1, 32, 0x20005);
    AlarmRecord alarm{{7, 8}, 9};
    EXPECT_EQ(cnc_alarm(machine.handle(), &alarm), RC_OK);
    EXPECT_EQ(alarm.kinds, 5);
    set_option(machine, LIBOPT_AXIS_LIMIT_8, 1);
    EXPECT_EQ(cnc_alarm(machine.handle(), &alarm), RC_OK);
    EXPECT_EQ(alarm.kinds, 0x4005);
    EXPECT_EQ(alarm.reserved[0], 7);
    EXPECT_EQ(alarm.reserved[1], 8);
}

TEST(Alarms, AreReadAsFarAsTheyFit)
{
    Machine machine;
    for (u32 i = 0; i < 70; ++i) machine.controller.raise_alarm(0, {.kind = 3 + i % 2, .number = i});
    const u16 handle = machine.handle();
    const struct {
        i16 form, type, length, result;
        u32 axis_limit;
        i16 written;
    } cases[] = {
        {1, ALL, 3, RC_LENGTH, 0, -1},     {1, ALL, 43, RC_LENGTH, 0, -1},
        {1, ALL, 44, RC_OK, 0, 1},         {0, ALL, 4 + 7, RC_LENGTH, 0, -1},
        {0, ALL, 4 + 8 * 3, RC_OK, 0, 3},  {0, ALL, 4 + 8 * 70, RC_OK, 0, 64},
        {3, ALL, 400, RC_NUMBER, 0, -1},   {-1, ALL, 400, RC_NUMBER, 0, -1},
        {1, 32, 400, RC_ATTRIBUTE, 0, -1}, {1, -2, 400, RC_ATTRIBUTE, 0, -1},
        {1, 14, 400, RC_ATTRIBUTE, 0, -1}, {1, 14, 400, RC_OK, 1, 0},
        {1, ALL, 2, RC_LENGTH, 1, -1},     {1, ALL, 2 + 38 * 2, RC_OK, 1, 2},
        {0, ALL, 2 + 4 * 2, RC_OK, 1, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message()
                     << "form " << c.form << ", type " << c.type << ", length " << c.length);
        set_option(machine, LIBOPT_AXIS_LIMIT_8, c.axis_limit);
        std::vector<u8> buffer(600, 0xA5), untouched = buffer;
        EXPECT_EQ(cnc_rdalminfo(handle, c.form, c.type, c.length, buffer.data()), c.result);
        u32 size = 0;
        if (c.written >= 0) {
            const u32 mark = c.axis_limit ? 2 : 4;
            const u32 record = mark == 2 ? (c.form ? 38 : 4) : (c.form ? 40 : 8);
            size = record * c.written + mark;
            EXPECT_EQ(std::vector(buffer.begin() + size - mark, buffer.begin() + size),
                      std::vector<u8>(mark, 0xFF));
        }
        EXPECT_TRUE(std::equal(buffer.begin() + size, buffer.end(), untouched.begin()));
    }
    set_option(machine, LIBOPT_AXIS_LIMIT_8, 0);
    EXPECT_EQ(messages(machine, cnc_rdalmmsg, ALL, 70).size(), 64u);
    EXPECT_EQ(messages(machine, cnc_rdalmmsg2, ALL, 70).size(), 38u);
    EXPECT_EQ(messages(machine, cnc_rdalmmsg3, ALL, 71).size(), 70u);
    EXPECT_EQ(messages(machine, cnc_rdalmmsg3, 4, 2), (Alarms{{1, 4}, {3, 4}}));

    // Background editing tells when there are more.
    AlarmInfoRecord infos[3];
    EXPECT_EQ(cnc_rdalminfo_bg(handle, 1, 4, 84, infos), RC_LENGTH);
    EXPECT_EQ(infos[1].number, 3);
    EXPECT_EQ(infos[2].axis, NONE);
    EXPECT_EQ(find<cnc_rdalminfo_bg_impl>(machine, 0, 4, 0), (Found{RC_LENGTH, {}}));
    EXPECT_EQ(find<read_alarm_messages>(machine, 0, 4, 0), (Found{RC_OK, {}}));
}

TEST(Alarms, NameTheirAxesAndSpindles)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters(
        {{11368, simulator::BIT, {1 << 3}}, {3132, simulator::BYTE | simulator::PER_AXIS, {0, 'A', 7, 'a'}}});
    constexpr u32 SPINDLES = 9;
    controller.raise_alarm(0, {.kind = 1, .number = 1, .text = "SLOW", .axis = 0});
    controller.raise_alarm(0, {.kind = 1, .number = 2, .text = "SLOW", .axis = 1});
    controller.raise_alarm(0, {.kind = 1, .number = 3, .text = "SLOW", .axis = 2});
    controller.raise_alarm(0, {.kind = 1, .number = 4, .text = "SLOW", .axis = 40});
    controller.raise_alarm(0, {.kind = 1, .number = 5, .text = "SLOW", .axis = 1000});
    controller.raise_alarm(0, {.kind = SPINDLES, .number = 6, .text = std::string(300, 'A'), .axis = 0});
    const std::string a(300, 'A');
    EXPECT_EQ(messages(machine, cnc_rdalmmsg), (Alarms{{1, 1, 1, "(X)SLOW"},
                                                       {2, 1, 2, "(A)SLOW"},
                                                       {3, 1, 3, "(7)SLOW"},
                                                       {4, 1, 41, "()SLOW"},
                                                       {5, 1, 1001, "()SLOW"},
                                                       {6, 9, 1, "(S)" + a.substr(0, 29)}}));
    EXPECT_EQ(messages(machine, cnc_rdalmmsg3, SPINDLES), (Alarms{{6, 9, 1, "(S)" + a.substr(0, 253)}}));

    AlarmInfoRecord infos[7];
    EXPECT_EQ(cnc_rdalminfo(machine.handle(), 1, ALL, sizeof infos, infos), RC_OK);
    EXPECT_EQ(infos[2].axis, 4u);
    EXPECT_EQ(infos[3].axis, 0u); // there are 32 bits
    EXPECT_EQ(std::string(infos[5].text, 32), a.substr(0, 32));
}

TEST(Alarms, HaveWideTextsOfAllCharacterSets)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.record().code_page = 1252;
    const auto raise = [&](u32 number, const std::string& text) {
        machine.controller.raise_alarm(0, {.kind = 4, .number = number, .text = text, .axis = 1});
    };
    raise(500, "A\x83\x41\x0D\xA8");
    raise(501, std::string(300, 'A'));
    const auto expect_text = [](const auto& record, std::u16string text) {
        text.resize(std::min(text.size(), std::size(record.text)));
        EXPECT_EQ(std::u16string(record.text, record.text + record.length), text);
        for (u32 i = record.length; i < std::size(record.text); ++i) EXPECT_EQ(record.text[i], 0);
    };
    const auto expect_messages = [&](auto* read, auto record) {
        decltype(record) records[3];
        std::memset(records, 0xA5, sizeof records);
        i16 count = 3;
        EXPECT_EQ(read(handle, ALL, &count, records), RC_OK);
        EXPECT_EQ(count, 2);
        EXPECT_EQ(records[1].number, 501);
        EXPECT_EQ(records[1].kind, 4);
        EXPECT_EQ(records[1].axis, 2);
        expect_text(records[0], u"(Y)A\u30A2\u00CA");
        expect_text(records[1], u"(Y)" + std::u16string(300, u'A'));
        EXPECT_EQ(machine.record().options[LIBOPT_WIDE_TEXT], 0);
        count = 0;
        EXPECT_EQ(read(handle, ALL, &count, records), RC_LENGTH);
    };
    expect_messages(cnc_rdalmmsg2_w, AlarmMessageWideRecord2{});
    expect_messages(cnc_rdalmmsg3_w, AlarmMessageWideRecord3{});

    for (const u32 axis_limit : {0, 1}) { // always the same records
        set_option(machine, LIBOPT_AXIS_LIMIT_8, axis_limit);
        AlarmInfoWideRecord infos[3] = {};
        EXPECT_EQ(cnc_rdalminfo_bg_w(handle, 1, ALL, 2 * sizeof *infos + 4, infos), RC_OK);
        EXPECT_EQ(infos[0].number, 500);
        EXPECT_EQ(infos[0].axis, 2u);
        expect_text(infos[0], u"A\u30A2\u00CA");
        EXPECT_EQ(infos[2].axis, NONE);
        AlarmInfoShortRecord short_infos[3] = {};
        EXPECT_EQ(cnc_rdalminfo_bg_w(handle, 0, ALL, 2 * sizeof *short_infos + 4, short_infos), RC_OK);
        EXPECT_EQ(short_infos[1].number, 501);
        EXPECT_EQ(short_infos[2].axis, NONE);
        EXPECT_EQ(cnc_rdalminfo_bg_w(handle, 1, ALL, 75, infos), RC_LENGTH);
        EXPECT_EQ(cnc_rdalminfo_bg_w(handle, 0, ALL, 11, infos), RC_LENGTH);
    }
}

TEST(Alarms, AreAskedForAsTheControllerKnowsThem)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    machine.handle();
    constexpr u32 SINGLE = 8, LISTED = 15, HIGH = 20;
    for (const u32 table : {1, 110}) controller.set<u32>(table, 32, 1 << SINGLE | 1 << LISTED | 1 << HIGH);

    // Only some places have an alarm, which is numbered by all that was asked.
    const auto at_places = [&](std::vector<u32> places) {
        return [=](const KernelQueueEntry& entry) -> Answer {
            const u32 asked = entry.arg1 + entry.arg2 + entry.arg3;
            if (std::ranges::find(places, asked) == places.end()) return refused(RC_ATTRIBUTE);
            return answer_of<u32>({asked, NONE});
        };
    };
    controller.on(0x10EA, at_places({8, 15, 16, 18, 20}));
    EXPECT_EQ(find<read_alarm_messages>(machine, 0, ALL, 99), (Found{RC_OK, {8, 15, 16, 20}}));
    EXPECT_EQ(machine.posted(), "10EA(8); 10EA(15); 10EA(15, 0, 1); 10EA(15, 0, 2); 10EA(20)");

    // Background editing has four places, under numbers of their own. Like older commands it has gaps there.
    controller.on(0x1094, at_places({8, 16, 18, 19, 20}));
    EXPECT_EQ(find<cnc_rdalminfo_bg_impl>(machine, 0, ALL, 99), (Found{RC_OK, {8, 16, 18, 20}}));
    EXPECT_EQ(machine.posted(), "1094(8); 1094(15); 1094(16); 1094(17); 1094(18); 1094(20)");
    controller.answer(0x10EA, refused(RC_NOT_AVAILABLE));
    controller.on(0x101C, at_places({8, 15, 17, 30, 31, 20}));
    EXPECT_EQ(find<read_alarm_messages>(machine, 0, ALL, 99), (Found{RC_OK, {8, 15, 17, 20, 30, 20}}));
    EXPECT_EQ(controller.count(0x10EA), 1);
}

// In the alternative numbering, all kinds are asked for whether they are pending or not.
TEST(Alarms, FollowTheNumberingOfAxes)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(264, 0, 1);
    controller.set<u32>(265, 0, 1); // Y is the only axis there
    controller.raise_alarm(0, {.kind = 3, .number = 500, .text = "AXIS LIMIT", .axis = 0});
    controller.set<u32>(1, 32, 0);
    EXPECT_EQ(messages(machine, cnc_rdalmmsg), Alarms{});
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;
    EXPECT_EQ(messages(machine, cnc_rdalmmsg), (Alarms{{500, 3, 1, "(Y)AXIS LIMIT"}}));
    EXPECT_EQ(controller.count(0x1111), 32);
    EXPECT_EQ(messages(machine, cnc_rdalmmsg2), (Alarms{{500, 3, 1, "(X)AXIS LIMIT"}}));
    EXPECT_EQ(controller.count(0x1111), 32);

    controller.set_parameters({{3132, simulator::BYTE | simulator::PER_AXIS, {'A', 'B', 'C'}}});
    machine.record().node_work_area->config.axis_letters_in_alarms = 1;
    EXPECT_EQ(messages(machine, cnc_rdalmmsg), (Alarms{{500, 3, 1, "(B)AXIS LIMIT"}}));
    EXPECT_EQ(messages(machine, cnc_rdalmmsg2), (Alarms{{500, 3, 1, "(A)AXIS LIMIT"}}));
}

TEST(Alarms, WithoutATextEndTheirKind)
{
    const struct {
        Answer text;
        i16 short_texts, long_texts, background; // results
    } cases[] = {
        {refused(RC_ATTRIBUTE), RC_OK, RC_OK, RC_OK},
        {refused(RC_NOT_AVAILABLE), RC_OK, RC_NOT_AVAILABLE, RC_OK},
        {{.silent = true}, RC_TIMEOUT, RC_TIMEOUT, RC_TIMEOUT},
    };
    for (const auto& c : cases) {
        Machine machine;
        machine.controller.raise_alarm(0, {.kind = 4, .number = 1});
        machine.controller.raise_alarm(0, {.kind = 4, .number = 2});
        for (const u16 command : {0x10EB, 0x1129, 0x1095}) machine.controller.answer(command, c.text);
        set_option(machine, LIBOPT_REQUEST_TIMING, 1);
        set_option(machine, LIBOPT_REQUEST_TIMEOUT, 2);
        i16 count = 5;
        AlarmMessageRecord records[5];
        AlarmMessageRecord3 long_records[5];
        EXPECT_EQ(cnc_rdalmmsg(machine.handle(), 4, &count, records), c.short_texts);
        EXPECT_EQ(count, c.short_texts ? 5 : 0);
        count = 5;
        EXPECT_EQ(cnc_rdalmmsg3(machine.handle(), 4, &count, long_records), c.long_texts);
        EXPECT_EQ(count, c.long_texts ? 5 : 0);
        const Found background = find<cnc_rdalminfo_bg_impl>(machine, 1, 4, 5);
        EXPECT_EQ(background.result, c.background);
        EXPECT_EQ(background.numbers.size(), c.background ? 0u : 2u);
    }
}

TEST(Alarms, NeedTheTablesThatTheyAreReadFrom)
{
    for (const u32 table : {110, 44, 77}) { // pending kinds, names of axes and spindles
        Machine machine;
        machine.controller.remove_table(table);
        u8 buffer[100];
        EXPECT_EQ(cnc_rdalminfo_bg(machine.handle(), 1, ALL, sizeof buffer, buffer), RC_UNKNOWN) << table;
    }
}

TEST(Alarms, AreRaisedOnRequest)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x0060, Answer{});
    machine.expect(cnc_req_alarm(handle, 3, -2), "0060(3, -2)");
    machine.expect(cnc_pwoff_alarm(handle), "0060()");
}

TEST(SystemAlarms, AreTextsOfLimitedLength)
{
    Machine machine;
    const u16 h = machine.handle();
    const std::string longest(1984, 'A');
    const struct {
        std::string answer;
        u32 length;
        std::string text;
        u32 asked;
    } cases[] = {
        {longest, 5000, longest.substr(0, 1723), 1984},
        {longest, 10, "AAAAAAAAA", 10},
        {"AB", 10, "AB", 10},
        {{"AB\0CD", 5}, 10, "AB", 10},
        {"", 10, "", 10},
        {"AB", 1, "", 0},
    };
    for (const auto& c : cases) {
        machine.controller.posted.clear();
        machine.controller.answer(0x21A8, answer_of(std::vector<char>(c.answer.begin(), c.answer.end())));
        std::vector<char> text(c.length, '?');
        EXPECT_EQ(cnc_rdsysalm(h, 2, 5, c.length, text.data()), RC_OK);
        EXPECT_EQ(std::string(text.data()), c.text);
        u32 asked = 0;
        for (const simulator::Posted& posted : machine.controller.posted) {
            EXPECT_EQ(posted.entry.arg1, 0x20005u);
            asked += posted.entry.arg3;
        }
        EXPECT_EQ(asked, c.asked);
    }

    char text[10];
    HandleRecord& record = machine.record();
    EXPECT_EQ(cnc_rdsysalm(h, 2, 5, 0, text), RC_LENGTH);
    EXPECT_EQ(cnc_rdsysalm(h, 3, 5, 10, text), RC_DATA);
    EXPECT_EQ(record.detail_error, 1);
    EXPECT_EQ(cnc_rdsysalm(h, 3, 0, 10, text), RC_DATA);
    EXPECT_EQ(record.detail_error, 2);
    text[0] = '?';
    machine.controller.answer(0x21A8, refused(RC_MODE));
    EXPECT_EQ(cnc_rdsysalm(h, 2, 5, 10, text), RC_MODE);
    EXPECT_EQ(text[0], '?');
    machine.posted();
    machine.expect(cnc_delsysalm(h), "21A7()", RC_NOT_AVAILABLE);
}
