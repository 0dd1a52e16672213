#include <numeric>

#include <kalep/machine.h>

#include "support/machine.h"

using namespace kalep;
using namespace kalep::simulator;
using test::Machine;

TEST(FctData, ListsHaveAsManyRecordsAsWereAnswered)
{
    Machine machine;
    machine.controller.on(0x22AE, [](const KernelQueueEntry& entry) { // one item less, and a part of one
        return answer_of(std::vector<u8>(36 * entry.arg1 - 1, 7));
    });
    machine.controller.on(0x22B1, [](const KernelQueueEntry& entry) { // more than was wanted
        return answer_of(std::vector<u8>(20 * entry.arg1 + 20, 7));
    });
    machine.controller.answer(0x22AF, {});
    const u16 h = machine.handle();
    std::vector<FctsItemRecord> items(56);
    i16 count = 55;
    EXPECT_EQ(cnc_rdfctsitem(h, &count, items.data()), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.data_length, 55 * 36);
    EXPECT_EQ(count, 54);
    EXPECT_EQ(items[53].data[35], 7);
    EXPECT_EQ(items[54].data[0], 0) << "half an item";

    std::vector<FctsMsgIdRecord> messages(100);
    count = 99;
    EXPECT_EQ(cnc_rdfctsmsgid(h, &count, messages.data()), RC_OK);
    EXPECT_EQ(count, 99);
    EXPECT_EQ(messages[98].data[19], 7);
    EXPECT_EQ(messages[99].data[0], 0);

    count = 2;
    EXPECT_EQ(cnc_wrfctsitem(h, &count, items.data()), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().data<u8>(), std::vector<u8>(72, 7));
    EXPECT_EQ(machine.controller.posted.back().entry.arg1, 2u);
    count = 1;
    EXPECT_EQ(cnc_wrfctsitem(h, &count, items.data()), RC_OK);
}

TEST(FctData, DetailsTellWhatIsWrong)
{
    Machine machine;
    const u16 h = machine.handle();
    FctsItemRecord item;
    FctsMsgIdRecord message;
    i16 none = 0, items = 56, messages = 100;
    const auto expect = [&](i16 result, i16 wanted, u16 detail) {
        machine.expect(result, "", wanted);
        EXPECT_EQ(std::exchange(machine.record().detail_error, 9), detail);
    };
    machine.record().detail_error = 9;
    expect(cnc_rdfctsitem(h, nullptr, nullptr), RC_DATA, 1);
    expect(cnc_rdfctsmsgid(h, &none, nullptr), RC_DATA, 2);
    expect(cnc_wrfctsitem(h, nullptr, &item), RC_DATA, 1);
    expect(cnc_rdfctsitem(h, &none, &item), RC_LENGTH, 0);
    expect(cnc_rdfctsitem(h, &items, &item), RC_LENGTH, 0);
    expect(cnc_wrfctsitem(h, &items, &item), RC_LENGTH, 0);
    expect(cnc_rdfctsmsgid(h, &messages, &message), RC_LENGTH, 0);
    expect(cnc_rdfctsstat(h, nullptr), RC_DATA, 0);
    expect(cnc_rdfctfssinfo(h, nullptr), RC_DATA, 0);
    expect(cnc_wrfctfssinfo(h, nullptr), RC_DATA, 0);
}

TEST(FctData, InformationComesFromTheKernelOrTheController)
{
    constexpr u32 OF_NODE = 323, OF_PATHS = 324;
    Machine machine;
    Controller& controller = machine.controller;
    std::vector<u16> words(16);
    std::iota(words.begin(), words.end(), 1);
    controller.answer(0x22B2, answer_of(words));
    controller.answer(0x22AD, answer_of(std::vector<u8>(264, 5)));
    for (const u16 command : {0x22B0, 0x22B3}) controller.answer(command, {});
    const u16 h = machine.handle();
    FctFssInfoRecord info{{0xEEEE}};
    controller.set<u16>(OF_NODE, 0, 100, 101, 102, 103, 104, 105, 106, 107); // that of the path is missing
    EXPECT_EQ(cnc_rdfctfssinfo(h, &info), RC_OK);
    EXPECT_TRUE(std::ranges::equal(info.words, words));
    EXPECT_EQ(controller.count(0x22B2), 1);

    controller.set<u16>(OF_PATHS, 0, 200, 201, 202, 203, 204, 205, 206);
    info.words[0] = 0xEEEE;
    EXPECT_EQ(cnc_rdfctfssinfo(h, &info), RC_OK);
    EXPECT_EQ(controller.count(0x22B2), 1);
    const u16 wanted[16] = {0xEEEE, 100, 101, 200, 102, 103, 104, 105,
                            106,    107, 201, 202, 203, 204, 205, 206};
    EXPECT_TRUE(std::ranges::equal(info.words, wanted));

    machine.posted();
    info = {{1}};
    machine.expect(cnc_wrfctfssinfo(h, &info), "22B3() 1 0*15", "16*u16"_record);
    machine.expect(cnc_wrfctfssadjust(h, 7), "22B0(7)");
    FctsStatRecord state;
    EXPECT_EQ(cnc_rdfctsstat(h, &state), RC_OK);
    EXPECT_EQ(state.data[263], 5);
}
