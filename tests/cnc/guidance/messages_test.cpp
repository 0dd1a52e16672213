#include <kalep/guidance.h>

#include <cstring>
#include <numeric>
#include <string>
#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr MdgMessageKey KEY{70000, {1, 2, 3, 4}};
const std::string KEY_DATA = "70000 1 2 3 4 "; // as it is posted, with zeros behind it
constexpr RecordLayout KEY_FIELDS = "u32 4*u16 1604*u8"_record;

// Bytes that count from 'A', of an answer that begins with the key.
std::vector<u8> counted(u32 bytes)
{
    std::vector<u8> answer(12 + bytes);
    std::iota(answer.begin() + 12, answer.end(), 'A');
    return answer;
}

template <typename Record>
Record filled(u8 byte)
{
    Record record;
    std::memset(&record, byte, sizeof record);
    return record;
}

} // namespace

TEST(Guidance, TellsWhatToDoAboutPendingAlarms)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.raise_alarm(0, {.kind = 4, .number = 500, .text = "AT ITS LIMIT"});
    machine.controller.raise_alarm(
        0, {.kind = 2, .number = 500, .text = "A TITLE OF OVER 20 CHARACTERS", .guidance = "Call us."});

    u32 alarms;
    machine.expect(cnc_mdg_rdalmnum(h, &alarms), "21DB()");
    EXPECT_EQ(alarms, 1u);
    MdgMessageKey keys[5];
    i32 count = 5;
    machine.expect(cnc_mdg_rdalminfo(h, 0, &count, keys), "21DC(0, 5)");
    ASSERT_EQ(count, 1);
    auto message = filled<MdgMessageRecord>(0xA5);
    EXPECT_EQ(cnc_mdg_rdmsg(h, keys, &message), RC_OK);
    EXPECT_EQ(std::string(message.title, sizeof message.title), "A TITLE OF OVER 20 C");
    EXPECT_STREQ(message.text, "Call us.");
    EXPECT_EQ(message.text[299], '\0');
    EXPECT_EQ(message.reserved, 0);

    machine.controller.clear_alarms(0);
    EXPECT_EQ(cnc_mdg_rdmsg(h, keys, &message), RC_NUMBER);
    EXPECT_STREQ(message.text, "Call us.");
    EXPECT_EQ(cnc_mdg_rdalminfo(h, 0, &count, keys), RC_OK);
    EXPECT_EQ(count, 0);
}

TEST(Guidance, IsAnOption)
{
    Machine machine;
    machine.record().call.capability = 0;
    MdgMessageRecord message;
    u16 state;
    machine.expect(cnc_mdg_rdmsg(machine.handle(), &KEY, &message), "", RC_NO_OPTION);
    machine.expect(cnc_mdg_monistat(machine.handle(), &state), "", RC_NO_OPTION);
    machine.expect(cnc_mdd_lock(machine.handle(), 1), "", RC_NO_OPTION);
}

TEST(Guidance, NeverHasMoreKeysThanWanted)
{
    Machine machine;
    const auto read = [&](i32 wanted, u32 bytes) {
        machine.controller.answer(0x21DC, answer_of(std::vector<u8>(bytes, 7)));
        std::vector<MdgMessageKey> keys(30, KEY);
        i32 count = wanted;
        machine.expect(cnc_mdg_rdalminfo(machine.handle(), 3, &count, keys.data()),
                       "21DC(3, " + std::to_string(wanted) + ")");
        EXPECT_EQ(keys[0].value, 0x07070707u);
        EXPECT_EQ(keys[0].words[2], 0x0707);
        EXPECT_EQ(keys[0].words[3], 0);
        EXPECT_EQ(keys[count].value, KEY.value);
        return count;
    };
    EXPECT_EQ(read(30, 300), 20);
    EXPECT_EQ(read(5, 300), 5);
    EXPECT_EQ(read(5, 30), 2);

    const struct {
        i32 start, count;
        i16 result;
    } refusals[] = {{-1, 0, RC_NUMBER}, {0, 0, RC_LENGTH}, {0, -1, RC_LENGTH}};
    for (auto [start, count, result] : refusals) {
        MdgMessageKey key;
        machine.expect(cnc_mdg_rdalminfo(machine.handle(), start, &count, &key), "", result);
    }
}

TEST(Guidance, AsksWithAKey)
{
    Machine machine;
    const u16 h = machine.handle();
    const std::string rest = KEY_DATA + "0*1604";
    for (const u16 command : {0x21DD, 0x21DE, 0x21DF, 0x21E4, 0x21E5})
        machine.controller.answer(command, answer_of(counted(1604)));

    auto flow = filled<MdgFlowRecord>(0xA5);
    machine.expect(cnc_mdg_rdflow(h, -1, 2, &KEY, &flow), "21DE(-1, 2) " + rest, KEY_FIELDS);
    EXPECT_EQ(flow.words1[2], 0x4645);
    EXPECT_EQ(flow.reserved, 0);
    EXPECT_EQ(flow.text[0], 'I');
    EXPECT_EQ(flow.words2[1], 0xDCDB);

    MdgDetailMessage detail;
    machine.expect(cnc_mdg_rddtmsg(h, 3, &KEY, &detail), "21DF(3) " + rest, KEY_FIELDS);
    EXPECT_EQ(detail.text[0], 'A');
    EXPECT_EQ(detail.value, 0x84838281u);

    i32 number;
    machine.expect(cnc_mdg_rdorderalmno(h, &KEY, &number), "21E4() " + rest, KEY_FIELDS);
    EXPECT_EQ(number, 0x44434241);
    u16 word;
    machine.expect(cnc_mdg_rdlatchedalm(h, &KEY, &word), "21E5() " + rest, KEY_FIELDS);
    EXPECT_EQ(word, 0x4241);

    machine.controller.answer(0x21E5, refused(RC_DATA));
    machine.expect(cnc_mdg_rdlatchedalm(h, &KEY, &word), "21E5() " + rest, KEY_FIELDS, RC_DATA);
    EXPECT_EQ(word, 0x4241);
}

TEST(Guidance, FindsMessagesInTheirOrder)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x21E0, answer_of<u32>({12}));
    machine.controller.answer(0x21E1, answer_of<u32>({7}));
    i32 value;
    machine.expect(cnc_mdg_rdmsgnum(h, 2, &value), "21E0(2)");
    EXPECT_EQ(value, 12);
    machine.expect(cnc_mdg_msgsrch(h, 2, 100000, &value), "21E1(2, 100000)");
    EXPECT_EQ(value, 7);

    machine.controller.answer(0x21E3, answer_of<u16>({1, 0, 2, 3, 4, 5, 6, 7, 8, 0, 9, 0}));
    u16 word;
    i32 value1, value2;
    MdgMessageKey key;
    machine.expect(cnc_mdg_rdcontinfo(h, &word, &value1, &value2, &key), "21E3()");
    EXPECT_EQ(key.value, 1u);
    EXPECT_EQ(key.words[2], 4);
    EXPECT_EQ(key.words[3], 0);
    EXPECT_EQ(std::vector({i32{word}, value1, value2}), (std::vector{6, 8, 9}));
}

// The next number is that of the first message that hasn't arrived.
TEST(Guidance, GoesOnAfterShortAnswers)
{
    Machine machine;
    const u16 h = machine.handle();
    u32 existing = 10, most = 3;
    bool refuses = false; // numbers behind the last message
    machine.controller.on(0x21E2, [&](const KernelQueueEntry& entry) -> simulator::Answer {
        if (refuses && entry.arg2 >= existing) return refused(RC_NUMBER);
        std::vector<MdgMessageRecord> messages;
        for (u32 i = entry.arg2; i < existing && messages.size() < most; ++i) {
            messages.push_back({.value = i, .reserved = 9});
            std::strcpy(messages.back().title, "TITLE");
        }
        return answer_of(messages);
    });
    const auto read = [&](i32 start, i32 wanted, const char* asked, i32 came) {
        std::vector<MdgMessageRecord> messages(8, filled<MdgMessageRecord>(0xA5));
        i32 count = wanted;
        machine.expect(cnc_mdg_rdmsgordr(h, 1, start, &count, messages.data()), asked);
        EXPECT_EQ(count, came);
        for (i32 i = 0; i < came; ++i) {
            EXPECT_EQ(messages[i].value, u32(start + i));
            EXPECT_STREQ(messages[i].title, "TITLE");
        }
        EXPECT_EQ(messages[came].value, 0xA5A5A5A5);
    };
    read(2, 5, "21E2(1, 2, 4); 21E2(1, 5, 2)", 5);
    read(7, 5, "21E2(1, 7, 4); 21E2(1, 10, 2)", 3);
    refuses = true;
    read(7, 5, "21E2(1, 7, 4); 21E2(1, 10, 2)", 3);
    most = 9; // more than it is asked for
    read(0, 5, "21E2(1, 0, 4); 21E2(1, 4, 1)", 5);

    machine.controller.answer(0x21E2, refused(RC_DATA));
    MdgMessageRecord message;
    i32 count = 5;
    EXPECT_EQ(cnc_mdg_rdmsgordr(h, 1, 0, &count, &message), RC_DATA);
    machine.controller.answer(0x21E2, refused(RC_NUMBER));
    EXPECT_EQ(cnc_mdg_rdmsgordr(h, 1, 10, &count, &message), RC_NUMBER) << "there is none at all";
    EXPECT_EQ(count, 5);
    machine.posted();
    machine.expect(cnc_mdg_rdmsgordr(h, 1, -1, &count, &message), "", RC_NUMBER);
    count = 0;
    machine.expect(cnc_mdg_rdmsgordr(h, 1, -1, &count, &message), "", RC_LENGTH);
}

// The bytes of the answer count from 1, and each view takes those that it has.
TEST(Guidance, ShowsAlarmsAsTheirViewsHaveThem)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u8> answer(60);
    std::iota(answer.begin(), answer.end(), 1);
    machine.controller.answer(0x21E6, answer_of(answer));
    const struct {
        u16 type;
        std::vector<u32> left_out; // before the end
        u32 size;
    } views[] = {
        {1, {18, 19}, 28},
        {2, {}, 20},
        {3, {2, 3, 10, 11, 18, 19}, 32},
        {4, {2, 3}, 16},
        {5, {}, 12},
        {6, {}, 32},
        {7, {}, 20},
        {101, {}, 20},
        {102, {}, 32},
        {103, {2, 3, 10, 11, 18, 19}, 32},
        {104, {2, 3}, 16},
        {105, {}, 12},
        {106, {}, 16},
        {107, {1, 2, 3, 9, 10, 11}, 32},
        {108, {}, 20},
        {201, {}, 46},
    };
    for (const auto& [type, left_out, size] : views) {
        std::vector<u8> wanted(answer.begin(), answer.begin() + size);
        for (const u32 byte : left_out) wanted[byte] = 0;
        wanted.resize(48);
        std::vector<u8> shown(48, 0xA5);
        auto* const view = reinterpret_cast<MdgAlarmView*>(shown.data());
        machine.expect(cnc_mdg_rdalminfoview2(h, type, 9, 2, view),
                       "21E6(" + std::to_string(type) + ", 9, 1)");
        EXPECT_EQ(shown, wanted) << type;
        machine.expect(cnc_mdg_rdalminfoview2(h, type, 0, 2, view), "");
        EXPECT_EQ(shown, std::vector<u8>(48)) << type;
    }

    // A text ends at its first zero byte.
    answer[6] = 0;
    machine.controller.answer(0x21E6, answer_of(answer));
    MdgAlarmView view;
    machine.expect(cnc_mdg_rdalminfoview2(h, 201, 1, 0, &view), "21E6(201, 1, -1)");
    EXPECT_EQ(std::string(view.type201.text, 4), std::string("\5\6\0\0", 4));
    EXPECT_EQ(view.type201.bytes[0], 41);

    const auto& system = machine.record().node_work_area->system;
    const struct {
        u16 type;
        i32 number;
        i16 result;
    } refusals[] = {
        {0, 1, RC_NUMBER},           {8, 1, RC_NUMBER},
        {100, 1, RC_NUMBER},         {109, 1, RC_NUMBER},
        {202, 1, RC_NUMBER},         {1, 0, RC_ATTRIBUTE},
        {101, 0, RC_ATTRIBUTE},      {7, system.max_axes + 1, RC_ATTRIBUTE},
        {7, system.max_axes, RC_OK}, {108, system.max_spindles + 1, RC_ATTRIBUTE},
    };
    for (const auto& [type, number, result] : refusals)
        machine.expect(cnc_mdg_rdalminfoview2(h, type, 0, static_cast<i16>(number), &view), "", result);
}
