#include <cstring>
#include <string>
#include <vector>

#include <kalep/alarms.h>

#include "support/machine.h"

using namespace kalep;
using namespace std::string_literals;
using simulator::Answer;
using test::Machine;

namespace
{

constexpr i16 ALL = -1;

struct Told {
    i16 number, type;
    std::string text;
    bool operator==(const Told&) const = default;
    friend void PrintTo(const Told& told, std::ostream* out)
    {
        *out << told.number << " of type " << told.type << ": " << told.text;
    }
};
using Messages = std::vector<Told>;

// Messages with their terminators, which their lengths count.
template <typename Record>
Messages told(std::span<const Record> records)
{
    Messages messages;
    for (const Record& record : records) {
        EXPECT_EQ(record.length, record.number == -1 ? 0 : strnlen(record.text, sizeof record.text) + 1);
        messages.push_back({record.number, record.type, record.text});
    }
    return messages;
}

Messages read3(Machine& machine, i16 type, i16 count, i16 result = RC_OK)
{
    std::vector<OpMsgRecord3> records(std::max<i16>(count, 1));
    const i16 room = count;
    EXPECT_EQ(cnc_rdopmsg3(machine.handle(), type, &count, records.data()), result);
    if (result == RC_OK) return told(std::span<const OpMsgRecord3>(records).first(count));
    EXPECT_EQ(count, room);
    return {};
}

constexpr u16 WITH_17_TYPES = 1 << 1; // of parameter 11931
void have_17_types(simulator::Controller& controller)
{
    controller.set_parameters({{11931, simulator::BIT, {WITH_17_TYPES}}});
}

} // namespace

TEST(OperatorMessages, AppearInEveryRecordAndAreGoneWhenCleared)
{
    Machine machine;
    const u16 handle = machine.handle();
    const auto expect = [&](const Messages& messages, i16 number2) {
        OpMsgRecord records[5];
        EXPECT_EQ(cnc_rdopmsg(handle, ALL, 1082, records), RC_OK);
        EXPECT_EQ(told(std::span<const OpMsgRecord>(records, 4)), messages);
        EXPECT_EQ(cnc_rdopmsg(handle, 2, sizeof *records, records), RC_OK);
        EXPECT_EQ(told(std::span<const OpMsgRecord>(records, 1)), Messages{messages[2]});
        OpMsgRecord2 records2[4];
        EXPECT_EQ(cnc_rdopmsg2(handle, ALL, sizeof records2, records2), RC_OK);
        EXPECT_EQ(records2[2].number, number2);
        EXPECT_EQ(std::string(records2[2].text), messages[2].text);
        EXPECT_EQ(read3(machine, 2, 20), Messages{messages[2]});
        Messages all = messages;
        all.push_back({-1, 4});
        EXPECT_EQ(read3(machine, ALL, 20), all);
    };
    expect({{-1, 0}, {-1, 1}, {-1, 2}, {-1, 3}}, -1);
    machine.controller.show_message(0, 2, 1500, "DOOR IS OPEN");
    expect({{-1, 0}, {-1, 1}, {1500, 2, "DOOR IS OPEN"}, {-1, 3}}, 0);
    machine.controller.show_message(0, 2, 2099, "OIL IS LOW");
    expect({{-1, 0}, {-1, 1}, {2099, 2, "OIL IS LOW"}, {-1, 3}}, 2099);
    machine.controller.clear_messages(0);
    expect({{-1, 0}, {-1, 1}, {-1, 2}, {-1, 3}}, -1);
}

TEST(OperatorMessages, StayWithinTheirRecords)
{
    Machine machine;
    const std::string text(300, 'A');
    for (const u32 type : {1, 4}) machine.controller.show_message(0, type, 7, text);
    struct {
        OpMsgRecord record;
        u8 behind = 0xA5;
    } one;
    EXPECT_EQ(cnc_rdopmsg(machine.handle(), 1, sizeof one.record, &one.record), RC_OK);
    EXPECT_EQ(one.record.length, 256);
    EXPECT_EQ(std::string(one.record.text, 256), text.substr(0, 256));

    std::memset(&one.record, 0xA5, sizeof one.record);
    EXPECT_EQ(cnc_rdopmsg(machine.handle(), 4, 34, &one.record), RC_OK);
    EXPECT_EQ(std::string(one.record.text, 29), text.substr(0, 28) + '\xA5');

    const struct {
        i16 type;
        u16 length;
        i16 result, result2;
    } cases[] = {
        {ALL, 1081, RC_LENGTH, RC_OK},        {ALL, 279, RC_LENGTH, RC_LENGTH},
        {4, 33, RC_LENGTH, RC_LENGTH},        {4, 70, RC_OK, RC_OK},
        {0, 261, RC_LENGTH, RC_OK},           {0, 69, RC_LENGTH, RC_LENGTH},
        {5, 262, RC_ATTRIBUTE, RC_ATTRIBUTE}, {-2, 1082, RC_ATTRIBUTE, RC_ATTRIBUTE},
    };
    for (const auto& c : cases) {
        OpMsgRecord records[4];
        OpMsgRecord2 records2[4];
        EXPECT_EQ(cnc_rdopmsg(machine.handle(), c.type, c.length, records), c.result) << c.type;
        EXPECT_EQ(cnc_rdopmsg2(machine.handle(), c.type, c.length, records2), c.result2) << c.type;
    }
}

TEST(OperatorMessages, HaveWideTextsOfAllCharacterSets)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.record().code_page = 1252;
    machine.controller.show_message(0, 1, 7, "A\x83\x41\x0D\xA8");
    OpMsgWideRecord3 messages[20];
    std::memset(messages, 0xA5, sizeof messages);
    i16 count = 20;
    EXPECT_EQ(cnc_rdopmsg3_w(handle, ALL, &count, messages), RC_OK);
    EXPECT_EQ(count, 5);
    EXPECT_EQ(messages[1].number, 7);
    EXPECT_EQ(messages[1].type, 1);
    EXPECT_EQ(messages[1].length, 4); // with its terminator
    EXPECT_EQ(std::u16string(messages[1].text, messages[1].text + 4), u"A\u30A2\u00CA\0"s);
    EXPECT_EQ(messages[4].number, -1);
    EXPECT_EQ(messages[4].length, 0);
    EXPECT_EQ(messages[4].text[0], 0);
    EXPECT_EQ(machine.record().options[LIBOPT_WIDE_TEXT], 0);
}

TEST(OperatorMessages, HaveABlankBeforeTheFourthType)
{
    Machine machine;
    for (const u32 length : {3, 253, 254, 255, 256, 300}) {
        SCOPED_TRACE(length);
        const std::string text(length, 'A');
        for (const u32 type : {1, 4}) machine.controller.show_message(0, type, 7, text);
        OpMsgRecord3 messages[5];
        i16 count = 5;
        EXPECT_EQ(cnc_rdopmsg3m(machine.handle(), ALL, &count, messages), RC_OK);
        EXPECT_EQ(std::string(messages[1].text, 256).substr(0, length), text.substr(0, 256));
        EXPECT_STREQ(messages[4].text, (' ' + text.substr(0, 254)).c_str());
        EXPECT_EQ(messages[4].length, std::strlen(messages[4].text) + 1);
    }
}

TEST(OperatorMessages, WithoutATextAreEmpty)
{
    Machine machine;
    machine.controller.show_message(0, 0, 7, "A");
    machine.controller.answer(0x0039, simulator::refused(RC_DATA));
    EXPECT_EQ(read3(machine, 0, 1), (Messages{{7, 0, ""}}));

    // Nobody knows a text that has not come in time.
    const u32 on = 1;
    EXPECT_EQ(cnc_setlibopt(machine.handle(), LIBOPT_REQUEST_TIMING, &on, sizeof on), RC_OK);
    EXPECT_EQ(cnc_setlibopt(machine.handle(), LIBOPT_REQUEST_TIMEOUT, &on, sizeof on), RC_OK);
    machine.controller.answer(0x0039, {.silent = true});
    read3(machine, 0, 1, RC_TIMEOUT);
    read3(machine, ALL, 5, RC_TIMEOUT);
}

// What there is stands in a table that is asked for, or in what the connect has learned.
TEST(OperatorMessages, AreOf17TypesOnSomeControllers)
{
    for (const u16 transfer_mode : {0, 3}) {
        Machine machine;
        simulator::Controller& controller = machine.controller;
        have_17_types(controller);
        controller.set<u16>(153, 0, transfer_mode);
        controller.show_message(0, 16, 2016, "LAST");
        const Messages messages = read3(machine, ALL, 20);
        ASSERT_EQ(messages.size(), 17u);
        EXPECT_EQ(messages[11], (Told{-1, 11}));
        EXPECT_EQ(messages[16], (Told{2016, 16, "LAST"}));
        EXPECT_EQ(controller.count(0x0039), 1);
        EXPECT_EQ(read3(machine, 16, 1), (Messages{{2016, 16, "LAST"}}));
        EXPECT_EQ(read3(machine, ALL, 12).size(), 12u);
        read3(machine, 17, 1, RC_ATTRIBUTE);
        read3(machine, ALL, 0, RC_LENGTH);

        OpMsgRecord records[5];
        OpMsgRecord2 records2[5];
        controller.posted.clear();
        EXPECT_EQ(cnc_rdopmsg(machine.handle(), ALL, sizeof records, records), RC_CNC_CODE_9);
        EXPECT_EQ(cnc_rdopmsg2(machine.handle(), ALL, sizeof records2, records2), RC_CNC_CODE_9);
        EXPECT_TRUE(controller.posted.empty());
    }
}

TEST(OperatorMessages, NeedATypeThatTheControllerHas)
{
    const struct {
        std::vector<u32> available;
        i16 one, type4, all, type5; // results
    } cases[] = {
        {{}, RC_NO_OPTION, RC_NO_OPTION, RC_NO_OPTION, RC_NO_OPTION},
        {{0}, RC_OK, RC_NO_OPTION, RC_OK, RC_ATTRIBUTE},
        {{4}, RC_NO_OPTION, RC_OK, RC_OK, RC_NO_OPTION},
    };
    for (const bool all_types : {false, true})
        for (const auto& c : cases) {
            Machine machine;
            if (all_types) have_17_types(machine.controller);
            std::vector<u32> rows(17 * 4);
            for (const u32 type : c.available) rows[4 * type] = 1;
            machine.controller.answer(0x0038, simulator::answer_of(rows));
            read3(machine, 0, 1, c.one);
            read3(machine, 4, 1, c.type4);
            read3(machine, ALL, 1, c.all);
            read3(machine, 5, 1, all_types ? i16{RC_NO_OPTION} : c.type5);
        }
}
