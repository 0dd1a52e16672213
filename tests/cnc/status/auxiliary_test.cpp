#include <gtest/gtest.h>

#include <kalep/auxiliary.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

} // namespace

TEST(Auxiliary, OperationIsStartedAndWatched)
{
    Machine machine;
    const u16 handle = machine.handle();
    for (const u16 command : {0x22A2, 0x22A3}) machine.controller.answer(command, {});
    machine.controller.answer(0x22A1, answer_of<u32>({0x10007}));
    std::vector<u16> block;
    for (u16 i = 0; i < 21; ++i) block.push_back(i);
    machine.controller.answer(0x22A4, answer_of(block));

    AuxStartRecord start{.selector = 0, .values = {11, 12, 13}};
    EXPECT_EQ(cnc_startaux(handle, &start), RC_OK);
    EXPECT_EQ(cnc_canaux(handle), RC_OK);
    u16 state[] = {0, 77}, number;
    EXPECT_EQ(cnc_getstsaux(handle, state), RC_OK);
    EXPECT_EQ(state[0], 7);
    EXPECT_EQ(state[1], 77);
    EXPECT_EQ(machine.posted(), "22A2() 1 0 13 11 12; 22A3(); 22A1()");

    AuxInfoRecord info;
    EXPECT_EQ(cnc_getinfoaux(handle, &info), RC_OK);
    EXPECT_EQ(info.reserved, 0);
    EXPECT_EQ(info.groups[0][1], 1);
    EXPECT_EQ(info.groups[2][5], 17);
    AuxRegNumRecord numbers;
    EXPECT_EQ(cnc_getauxregnum(handle, &numbers), RC_OK);
    EXPECT_EQ(numbers.first, 19);
    EXPECT_EQ(numbers.second, 18);
    EXPECT_EQ(cnc_getexauxregnum(handle, &number), RC_OK);
    EXPECT_EQ(number, 20);

    start.selector = 1;
    EXPECT_EQ(cnc_startaux(handle, &start), RC_NUMBER);
    start.selector = 0;
    machine.controller.answer(0x22A2, refused(RC_DATA));
    EXPECT_EQ(cnc_startaux(handle, &start), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 2);
}

TEST(Auxiliary, DataAreReadByTheirNumbers)
{
    Machine machine;
    const u16 handle = machine.handle();
    // Every second number is in use, up to 279.
    machine.controller.on(0x22A5, [](const KernelQueueEntry& entry) {
        std::vector<AuxDataRecord> records;
        for (u32 number = entry.arg2 | 1; number < 280 && records.size() < entry.arg3; number += 2)
            records.push_back({static_cast<u16>(number), {}});
        return answer_of(records);
    });
    std::vector<AuxDataRecord> records(150);
    u16 count = 150;
    EXPECT_EQ(cnc_getauxdatar(handle, -1, 4, &count, records.data()), RC_OK);
    EXPECT_EQ(count, 138);
    EXPECT_EQ(records[137].number, 279);
    EXPECT_EQ(machine.posted(), "22A5(-1, 4, 70); 22A5(-1, 144, 70)");

    machine.controller.answer(0x22A5, refused(RC_DATA));
    EXPECT_EQ(cnc_getauxdatar(handle, 0, 4, &count, records.data()), RC_DATA);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(machine.record().detail_error, 3);

    machine.controller.answer(0x22AC, answer_of<ExAuxRecord>({{5, 1, 2, 3}, {9, 3, -4, -5}}));
    ExAuxRecord values[3] = {{}, {}, {77, 0, 0, 0}};
    count = 3;
    EXPECT_EQ(cnc_getexauxr(handle, 2, 1, &count, values), RC_OK);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(values[1].value2, -5);
    EXPECT_EQ(values[2].number, 77);

    machine.controller.answer(0x22A6, answer_of<AuxOverRecord>({{{1, 2}}}));
    AuxOverRecord over[20];
    count = 20;
    EXPECT_EQ(cnc_getauxoverdatar(handle, &count, over), RC_OK);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(over[0].data[1], 2);
}

TEST(Auxiliary, ExtendedDataGetTheirNumbers)
{
    Machine machine;
    const u16 handle = machine.handle();
    // Numbers them from 100 on, and answers more numbers than records came.
    machine.controller.on(0x22A8, [next = u16{100}](const KernelQueueEntry& entry) mutable {
        std::vector<u16> answer{static_cast<u16>(entry.arg1 + 3)};
        for (u32 i = 0; i < entry.arg1 + 3; ++i) answer.push_back(i < entry.arg1 ? next++ : 0);
        return answer_of(answer);
    });
    std::vector<ExAuxRecord> records(301, {0, 3, -1, 2});
    records[300].number = 77;
    u16 count = 300;
    EXPECT_EQ(cnc_setallexauxr(handle, records.data(), &count), RC_OK);
    EXPECT_EQ(count, 300);
    EXPECT_EQ(records[0].number, 100);
    EXPECT_EQ(records[299].number, 399);
    EXPECT_EQ(records[300].number, 77);
    EXPECT_EQ(machine.posted("4*x8 i32 4*x8"_record), "22A8(165, 1) -1*165; 22A8(135) -1*135");

    machine.controller.on(0x22A9, [](const KernelQueueEntry& entry) {
        return entry.arg2 == 3 ? refused(RC_DATA) : answer_of<u32>({entry.arg2 + 10});
    });
    for (const u16 command : {0x22AA, 0x22AB, 0x22A7}) machine.controller.answer(command, {});
    ExAuxRecord added[] = {{0, 0, 1, 9}, {0, 1, 2, 9}, {0, 2, 3, 9}, {0, 2, 4, 9}};
    count = 4;
    EXPECT_EQ(cnc_addexauxr(handle, added, &count), RC_DATA);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(added[1].number, 12);
    EXPECT_EQ(added[2].number, 0);
    EXPECT_EQ(cnc_updexauxr(handle, added, &count), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.data_length, 12);
    const u16 numbers[] = {11, 12};
    EXPECT_EQ(cnc_delexauxr(handle, numbers, &count), RC_OK);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(cnc_delallauxdata(handle, 2), RC_OK);
    EXPECT_EQ(cnc_delallauxdata(handle, 3), RC_NUMBER);
    EXPECT_EQ(machine.posted(),
              "22A9(0, 1, 9); 22A9(1, 2, 9); 22A9(2, 3, 9); 22AA(0, 1, 9); 22AA(1, 2, 9); 22AB(11); "
              "22AB(12); 22A7(); 22A7(2); 22A7(1)");
}

TEST(Auxiliary, WrongArgumentsAreNamed)
{
    Machine machine;
    const u16 handle = machine.handle();
    u16 count;
    AuxDataRecord data[1];
    AuxOverRecord over[1];
    const auto values = [](u16 type, i32 value1, i32 value2) { return ExAuxRecord{0, type, value1, value2}; };
    ExAuxRecord good = values(3, -99999999, 99999999), negative = values(0, 0, -1),
                high = values(3, 100000000, 0), unknown = values(4, 0, 0);
    const struct {
        std::function<i16()> call;
        u16 count;
        i16 result;
        u16 detail = 0, count_after = 0;
    } cases[] = {
        {[&] { return cnc_getauxdatar(handle, 0, 0, nullptr, data); }, 1, RC_DATA, 1, 1},
        {[&] { return cnc_getauxdatar(handle, 0, 0, &count, nullptr); }, 1, RC_DATA, 2},
        {[&] { return cnc_getauxdatar(handle, 0, 1000, &count, data); }, 0, RC_NUMBER},
        {[&] { return cnc_getauxdatar(handle, 4, 0, &count, data); }, 1001, RC_LENGTH},
        {[&] { return cnc_getauxdatar(handle, 4, 0, &count, data); }, 1, RC_NUMBER},
        {[&] { return cnc_getauxdatar(handle, -2, 0, &count, data); }, 1, RC_NUMBER},
        {[&] { return cnc_getauxoverdatar(handle, &count, over); }, 21, RC_LENGTH},
        {[&] { return cnc_setallexauxr(handle, &good, nullptr); }, 1, RC_DATA, 2, 1},
        {[&] { return cnc_addexauxr(handle, nullptr, &count); }, 1, RC_DATA, 1},
        {[&] { return cnc_setallexauxr(handle, &good, &count); }, 0, RC_LENGTH},
        {[&] { return cnc_setallexauxr(handle, &negative, &count); }, 1, RC_NUMBER},
        {[&] { return cnc_addexauxr(handle, &high, &count); }, 1, RC_NUMBER},
        {[&] { return cnc_updexauxr(handle, &unknown, &count); }, 1, RC_NUMBER},
        {[&] { return cnc_delexauxr(handle, nullptr, &count); }, 1, RC_DATA, 1},
        {[&] { return cnc_getstsaux(handle, nullptr); }, 1, RC_DATA, 1, 1},
    };
    for (const auto& c : cases) {
        const auto place = &c - cases;
        machine.record().detail_error = 0;
        count = c.count;
        EXPECT_EQ(c.call(), c.result) << place;
        EXPECT_EQ(machine.record().detail_error, c.detail) << place;
        EXPECT_EQ(count, c.count_after) << place;
    }
    EXPECT_TRUE(machine.controller.posted.empty());
}
