#include <gtest/gtest.h>

#include <functional>

#include <kalep/ethernet_board.h>

#include "support/boards.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct EthernetDiagnosis : testing::Test {
    Machine machine;
    const u16 h = machine.handle();
    Boards boards;

    void expect_refused(i16 result, u16 detail, u16 detail2)
    {
        machine.expect(result, "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, detail);
        EXPECT_EQ(machine.record().detail_error2, detail2);
    }
    // A page that counts, with an answer's first words.
    void answer(u16 first, u16 second)
    {
        boards.answer = counting_answer();
        std::memcpy(boards.answer.data, &first, 2);
        std::memcpy(boards.answer.data + 2, &second, 2);
    }
};

// What a counting page holds from a byte on.
u16 word_at(u32 offset)
{
    return static_cast<u16>((offset + 1) % 256 | (offset + 2) % 256 << 8);
}

template <typename T>
T untouched()
{
    T record;
    std::memset(&record, 0xA5, sizeof record);
    return record;
}

} // namespace

TEST_F(EthernetDiagnosis, KnowsItsKinds)
{
    EthPingResult answers;
    EthLsiState chip;
    EthTaskState tasks;
    u32 count = 1;
    const struct {
        std::function<i16(i16 kind)> call;
        const char* asked;
    } cases[] = {
        {[&](i16 kind) { return eth_ping_cancel(h, kind); }, "board 000A(48)"},
        {[&](i16 kind) { return eth_clrlsistate(h, kind); }, "board 000C(48)"},
        {[&](i16 kind) { return eth_clrlog(h, kind); }, "board 000F(48)"},
        {[&](i16 kind) { return eth_ping_result(h, kind, &answers); }, "board 0009(48)"},
        {[&](i16 kind) { return eth_rdlsistate(h, kind, &chip); }, "board 000B(48)"},
        {[&](i16 kind) { return eth_rdtaskstate(h, kind, &tasks); }, "board 000D(48)"},
    };
    for (const auto& [call, asked] : cases) {
        answer(48, 0);
        machine.expect(call(48), asked);
        for (const i16 kind : {0, 6, 47, 1100}) expect_refused(call(kind), 2, 3);
    }
    expect_refused(eth_ping(h, 6, "A", &count), 2, 3);
    for (const i16 kind : {1, 2, 3, 4, 5, 17, 18, 31, 34, 41, 42, 46, 48})
        EXPECT_EQ(eth_clrlog(h, kind), RC_OK);
}

TEST_F(EthernetDiagnosis, RefusesAnswersForAnotherKind)
{
    answer(4, 1);
    auto answers = untouched<EthPingResult>();
    auto chip = untouched<EthLsiState>();
    auto tasks = untouched<EthTaskState>();
    for (const i16 result :
         {eth_ping_result(h, 3, &answers), eth_rdlsistate(h, 3, &chip), eth_rdtaskstate(h, 3, &tasks)}) {
        EXPECT_EQ(result, RC_DATA);
        EXPECT_EQ(machine.record().detail_error2, 3);
    }
    EXPECT_EQ(answers.kind, 0xA5A5);
    EXPECT_EQ(chip.kind, 0xA5A5);
    EXPECT_EQ(tasks.kind, 0xA5A5);
}

TEST_F(EthernetDiagnosis, Pings)
{
    u32 count = 0;
    machine.expect(eth_ping(h, 5, "192.168.1.20", &count), "board 0008(5, 3) 192.168.1.20[64]");
    EXPECT_EQ(count, 3u);
    count = 10;
    const std::string name(70, 'N');
    machine.expect(eth_ping(h, 5, name.c_str(), &count), "board 0008(5, 10) " + name.substr(6));
    count = 11;
    expect_refused(eth_ping(h, 5, "A", &count), 2, 602);
    expect_refused(eth_ping(h, 5, nullptr, &count), 1, 601);
    EXPECT_EQ(count, 11u);

    for (const auto& [answered, stored] : {std::pair(2, 2), {10, 10}, {11, 10}, {0xFFFF, 0}}) {
        answer(5, answered);
        auto answers = untouched<EthPingResult>();
        machine.expect(eth_ping_result(h, 5, &answers), "board 0009(5)");
        EXPECT_EQ(answers.count, stored);
        for (i16 i = 0; i < 10; ++i) {
            EXPECT_EQ(answers.answers[i].value, i < stored ? word_at(4 + 68 * i) : 0xA5A5);
            const u32 text = 8 + 68 * i;
            EXPECT_EQ(static_cast<u8>(answers.answers[i].text[0]), i < stored ? (text + 1) % 256 : 0xA5);
        }
    }
}

TEST_F(EthernetDiagnosis, ReadsStates)
{
    for (const i16 kind : {3, 5, 17, 18, 34, 48}) {
        answer(kind, word_at(2));
        auto chip = untouched<EthLsiState>();
        machine.expect(eth_rdlsistate(h, kind, &chip), "board 000B(" + std::to_string(kind) + ")");
        EXPECT_EQ(chip.kind, kind);
        EXPECT_EQ(chip.words[3], word_at(8));
        EXPECT_EQ(chip.words2[0], word_at(16));
        EXPECT_EQ(chip.words2[4], word_at(24));
        EXPECT_EQ(chip.words3[4], word_at(40));
        EXPECT_EQ(chip.words3[5], kind == 5 || kind == 48 ? 0xA5A5 : word_at(42));
    }

    answer(1, 7);
    auto tasks = untouched<EthTaskState>();
    machine.expect(eth_rdtaskstate(h, 1, &tasks), "board 000D(1)");
    EXPECT_EQ(tasks.value, 7);
    EXPECT_EQ(tasks.reserved[5], 0xA5A5);
    EXPECT_EQ(tasks.tasks[31].state, word_at(16 + 31 * 32));
    EXPECT_EQ(static_cast<u8>(tasks.tasks[31].text[0]), 0xF3);
    EXPECT_EQ(tasks.tasks[31].text[29], '\0');

    u16 types[5] = {};
    boards.answer = counting_answer();
    machine.expect(eth_rdtype(h, types), "board 0010()");
    EXPECT_EQ(types[3], word_at(6));
    EXPECT_EQ(types[4], 0);
    auto type = untouched<EthBoardType>();
    machine.expect(eth_rdtype2(h, &type), "board 0023()");
    EXPECT_EQ(type.value, word_at(0));
    EXPECT_EQ(type.reserved, 0xA5A5);
    EXPECT_EQ(type.values[4], 0x18171615u);
}

TEST_F(EthernetDiagnosis, ReadsLogs)
{
    for (const i16 kind : {0, 661, 332, 1100}) {
        answer(12, 0);
        auto log = untouched<EthLog>();
        machine.expect(eth_rdlog(h, kind, 290, 10, &log),
                       "board 000E(" + std::to_string(kind) + ", 290, 10)");
        EXPECT_EQ(log.count, 10) << "no more than it was asked for";
        EXPECT_EQ(log.reserved[0], 0xA5A5);
        const EthLogEntry& last = log.entries[9];
        constexpr u32 AT = 16 + 9 * 96;
        EXPECT_EQ(last.value2, word_at(AT + 2));
        EXPECT_EQ(last.bytes[5], (AT + 10) % 256);
        EXPECT_EQ(last.reserved, 0xA5A5);
        EXPECT_EQ(static_cast<u8>(last.text[0]), (AT + 13) % 256);
        EXPECT_EQ(log.entries[10].value1, 0xA5A5);
    }
    boards.answer = {};
    EthLog log{.count = 9};
    EXPECT_EQ(eth_rdlog(h, 1, 0, 15, &log), RC_OK);
    EXPECT_EQ(log.count, 0);
    machine.posted();
    const struct {
        i16 kind, start, count;
        u16 code;
    } refused[] = {
        {4, 0, 1, 4},    {333, 0, 1, 4}, {1, -1, 16, 5},  {1, 300, 1, 5},
        {1, 291, 10, 5}, {1, 0, 16, 6},  {1, 291, 16, 6}, {1, 0, 0, 6},
    };
    for (const auto& [kind, start, count, code] : refused)
        expect_refused(eth_rdlog(h, kind, start, count, &log), 2, code);
}
