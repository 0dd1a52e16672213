#include <gtest/gtest.h>

#include <cstring>
#include <numeric>

#include <kalep/learning.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

struct Learning : testing::Test {
    Machine machine;
    const u16 h = machine.handle();
};

} // namespace

TEST_F(Learning, AsksTheController)
{
    machine.controller.answer_unknown({});
    const std::string full(20000, 'A');
    machine.expect(cnc_wrlrninfo(h, -1, 2, "AB"), "212D(-1, 2, type 4) AB 00");
    machine.expect(cnc_wrlrnprf(h, 1, -2, "AB"), "214D(1, -2) AB 00");
    machine.expect(cnc_punchlrncrnt(h, ""), "213E(type 4) 00");
    machine.expect(cnc_readlrncrnt(h, "AB"), "213F(type 4) AB 00");
    machine.expect(cnc_readlrncrnt(h, full.c_str()), "", RC_LENGTH);
    machine.expect(cnc_clrlrncrnt(h), "212E()");
    machine.expect(cnc_backuplrn(h), "213C()");
    machine.expect(cnc_restorlrn(h), "213D()");
    machine.expect(cnc_stoplrntrns(h), "2140()");
    machine.expect(cnc_statlrntrns(h), "2141()");
    machine.controller.answer(0x2141, refused(RC_REJECTED));
    EXPECT_EQ(cnc_statlrntrns(h), RC_REJECTED);
}

TEST_F(Learning, ReadsInformation)
{
    std::vector<u8> bytes(164);
    std::iota(bytes.begin(), bytes.end(), 1);
    machine.controller.answer(0x2205, answer_of(bytes));
    bytes.resize(100);
    machine.controller.answer(0x212C, answer_of(bytes));

    LearnInfo info;
    machine.expect(cnc_rdlrninfo(h, 5, &info), "212C(5) 00*100");
    EXPECT_EQ(info.values[7], 0x201F1E1Du);
    EXPECT_EQ(info.byte, 33);
    EXPECT_EQ(info.more_values[0], 0x28272625u);
    EXPECT_EQ(info.words[0], 0x3635);
    EXPECT_EQ(info.last_values[0], 0x44434241u);
    EXPECT_EQ(info.last_byte, 97);

    LearnInfo2 info2;
    machine.expect(cnc_rdlrninfo2(h, 5, &info2), "2205(5) 00*164");
    EXPECT_EQ(info2.words[0], 0x7675);
    EXPECT_EQ(info2.last_values[0], 0x84838281u);
    EXPECT_EQ(info2.last_byte, 161);

    machine.controller.answer(0x212C, refused(RC_NUMBER));
    EXPECT_EQ(cnc_rdlrninfo(h, 5, &info), RC_NUMBER);
    EXPECT_EQ(info.byte, 33);
}

TEST_F(Learning, ListsInformationUpToTheFirstUnusedRecord)
{
    constexpr u8 UNTOUCHED = 7;
    const struct {
        int wanted, answered, unused, count;
    } cases[] = {
        {5, 5, 2, 2}, {5, 5, 9, 5}, {5, 3, 9, 3}, // the caller's own records don't count
        {2, 5, 9, 2}, {1, 1, 0, 0}, {0, 5, 9, 0}, {-1, 5, 9, 0},
    };
    for (const auto& [wanted, answered, unused, expected] : cases) {
        SCOPED_TRACE(testing::Message() << wanted << ' ' << answered << ' ' << unused);
        std::vector<LearnInfoL> answer(answered);
        if (unused < answered) answer[unused].state = 0xFF;
        machine.controller.answer(0x2147, answer_of(answer));

        LearnInfoL infos[6];
        std::memset(infos, UNTOUCHED, sizeof infos);
        i16 count = wanted;
        EXPECT_EQ(cnc_rdlrninfol(h, 1, 2, &count, infos), RC_OK);
        EXPECT_EQ(count, expected);
        EXPECT_EQ(infos[std::max(wanted, 0)].data[0], UNTOUCHED);

        std::vector<u8> sent(100);
        std::fill_n(sent.begin(), std::clamp(wanted * 72, 0, 100), UNTOUCHED);
        EXPECT_EQ(machine.controller.posted.back().data<u8>(), sent);
        EXPECT_EQ(machine.controller.posted.back().entry.arg3, static_cast<u32>(wanted));
    }
}

TEST_F(Learning, ListsCommentsOfProfiles)
{
    u32 there = 100; // entries of the controller; every fourth is not in use
    machine.controller.on(0x214C, [&](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        std::vector<LearnProfileComment> entries;
        for (u32 i = entry.arg1; i < std::min(there, entry.arg1 + entry.arg3); ++i) {
            entries.push_back({static_cast<u8>(i), "PROFILE", i % 4 ? u8{0} : u8{0xFF}, 1});
            if (i == 1) std::memset(entries.back().comment, 'C', sizeof entries.back().comment);
        }
        return answer_of(entries);
    });
    LearnProfileComment comments[101] = {};
    comments[1].reserved = 77;
    i16 count = 100;
    EXPECT_EQ(cnc_rdlrnprfcmnt(h, 0, 6, &count, comments), RC_OK);
    EXPECT_EQ(count, 75);
    machine.expect(RC_OK, "214C(0, 6, 48) 00*960; 214C(48, 6, 48) 00*960; 214C(96, 6, 4) 00*80");
    EXPECT_EQ(comments[99].number, 99);
    EXPECT_STREQ(comments[99].comment, "PROFILE");
    EXPECT_EQ(comments[96].state, 0xFF);
    EXPECT_EQ(std::string(comments[1].comment, 17), std::string(17, 'C'));
    EXPECT_EQ(comments[1].state, 0);
    EXPECT_EQ(comments[1].reserved, 77);

    there = 30; // what is left is asked for until nothing comes
    count = 100;
    EXPECT_EQ(cnc_rdlrnprfcmnt(h, 0, 6, &count, comments), RC_OK);
    EXPECT_EQ(count, 22);
    machine.expect(RC_OK, "214C(0, 6, 48) 00*960; 214C(30, 6, 48) 00*960");

    for (const i16 none : {0, -1}) {
        count = none;
        machine.expect(cnc_rdlrnprfcmnt(h, 0, 6, &count, comments), "");
        EXPECT_EQ(count, 0);
    }
    machine.controller.answer(0x214C, refused(RC_NUMBER));
    count = 100;
    EXPECT_EQ(cnc_rdlrnprfcmnt(h, 0, 6, &count, comments), RC_NUMBER);
    EXPECT_EQ(count, 100);
}

TEST_F(Learning, ReadsWhatItsTransferTells)
{
    u16 words[4] = {9, 9, 9, 9};
    EXPECT_EQ(cnc_rdlrntrnsdata(h, 0, words), RC_OK);
    EXPECT_EQ(std::vector<u16>(words, words + 4), (std::vector<u16>{0, 0, 0, 9}));
    machine.controller.set<u16>(146, 0, 10, 11, 12, 0, 20, 21, 22, 0, 30, 31, 32, 0);
    for (const auto& [kind, first] : {std::pair<i16, u16>{0, 10}, {1, 20}, {2, 30}, {5, 10}, {-1, 10}}) {
        EXPECT_EQ(cnc_rdlrntrnsdata(h, kind, words), RC_OK);
        EXPECT_EQ(words[0], first) << kind;
        EXPECT_EQ(words[2], first + 2) << kind;
        EXPECT_EQ(words[3], 9);
    }
}
