#include <vector>

#include <kalep/kalep.h>

#include "support/machine.h"

namespace kalep
{

namespace
{

using namespace simulator;
using test::Machine;
using Doubles = std::vector<f64>;
using Asked = std::vector<std::pair<u32, u32>>;

// 100 variables in the first set and 5 in the second.
struct RtmMachine : Machine {
    RtmMachine()
    {
        controller.answer(0x0069, answer_of<u32>({1, 100, 5}));
        handle();
    }
    Asked asked(u16 command)
    {
        Asked numbers;
        for (const Posted& posted : controller.posted)
            if (posted.entry.command == command) numbers.emplace_back(posted.entry.arg1, posted.entry.arg2);
        return numbers;
    }
};

} // namespace

TEST(RtmVariables, AreReadUpToTheLastOne)
{
    RtmMachine machine;
    machine.controller.on(0x10A1, [](const KernelQueueEntry& entry) {
        Doubles values;
        for (u32 number = entry.arg1; number <= std::min(entry.arg2, 99u); ++number) values.push_back(number);
        Answer answer = answer_of(values);
        if (entry.arg2 > 99) answer.status = 5; // the end of the list, with its last values
        return answer;
    });
    u32 count = 0;
    EXPECT_EQ(cnc_getrtmrvars(machine.handle(), &count), RC_OK);
    EXPECT_EQ(count, 100u);
    EXPECT_EQ(cnc_getrtmrvar(machine.handle(), &count), RC_OK);
    EXPECT_EQ(count, 5u);

    Doubles values(200, -1);
    count = 200;
    EXPECT_EQ(cnc_rdrtmrvars(machine.handle(), 60, &count, values.data()), RC_OK);
    EXPECT_EQ(count, 40u);
    EXPECT_EQ(machine.asked(0x10A1), (Asked{{60, 91}, {92, 100}}));
    EXPECT_EQ(values[39], 99);
    EXPECT_EQ(values[40], -1);
    count = 200;
    EXPECT_EQ(cnc_rdrtmrvars(machine.handle(), 68, &count, values.data()), RC_OK);
    EXPECT_EQ(count, 32u) << "exactly a piece";
    EXPECT_EQ(cnc_rdrtmrvars(machine.handle(), 101, &count, values.data()), RC_NUMBER);
    EXPECT_EQ(cnc_rdrtmrvar(machine.handle(), 6, &count, values.data()), RC_NUMBER);
    count = 0;
    EXPECT_EQ(cnc_rdrtmrvars(machine.handle(), 0, &count, values.data()), RC_LENGTH);
}

TEST(RtmVariables, NeedTheirOption)
{
    Machine machine;
    u32 count = 1;
    f64 value;
    EXPECT_EQ(cnc_getrtmrvars(machine.handle(), &count), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdrtmrvar(machine.handle(), 0, &count, &value), RC_NO_OPTION);
    EXPECT_EQ(cnc_getrtmiorngnum(machine.handle(), &count), RC_NO_OPTION);
}

TEST(RtmVariables, CountWhatTheControllerTook)
{
    RtmMachine machine;
    machine.controller.on(0x20FD, [](const KernelQueueEntry& entry) -> Answer {
        return {.type = DATA_DOUBLES, .length = static_cast<i16>(-entry.data_length)};
    });
    Doubles values(40, 2.5);
    u32 count = 40;
    EXPECT_EQ(cnc_wrrtmrvars(machine.handle(), 1, &count, values.data()), RC_OK);
    EXPECT_EQ(count, 40u);
    EXPECT_EQ(machine.asked(0x20FD), (Asked{{1, 32}, {33, 40}}));
    EXPECT_EQ(machine.controller.posted.back().data<f64>(), Doubles(8, 2.5));

    machine.controller.answer(0x20FD, {.status = 5, .type = DATA_DOUBLES, .length = -7});
    EXPECT_EQ(cnc_wrrtmrvars(machine.handle(), 1, &count, values.data()), RC_OK);
    EXPECT_EQ(count, 7u);
    machine.controller.answer(0x20FE, {.status = 4});
    EXPECT_EQ(cnc_wrrtmrvar(machine.handle(), 1, &count, values.data()), RC_NUMBER);
    EXPECT_EQ(count, 0u);
}

TEST(RtmAddresses, AreReadAndWritten)
{
    RtmMachine machine;
    Controller& controller = machine.controller;
    const u16 handle = machine.handle();
    controller.on(0x10A9, [](const KernelQueueEntry& entry) {
        return answer_of(std::vector<u8>(entry.arg3 - entry.arg2 + 1, static_cast<u8>(entry.arg2)),
                         DATA_BYTES_4);
    });
    controller.on(0x2108, [](const KernelQueueEntry& entry) -> Answer {
        return {.type = DATA_BYTES_4, .length = static_cast<i16>(-entry.data_length)};
    });
    const RtmIoRangeRecord range{.area = 3, .reserved = 0, .first = 10};
    std::vector<u8> flags(41, 99);
    u32 count = 40;
    EXPECT_EQ(cnc_rdrtmiowrenbl(handle, &range, &count, flags.data()), RC_OK);
    EXPECT_EQ(count, 40u);
    EXPECT_EQ((std::vector<u8>{flags[31], flags[32], flags[39], flags[40]}),
              (std::vector<u8>{10, 42, 42, 99}));
    EXPECT_EQ(cnc_wrrtmiowrenbl(handle, &range, &count, flags.data()), RC_OK);
    EXPECT_EQ(count, 40u);
    EXPECT_EQ(controller.posted.back().entry.arg1, 3u);
    EXPECT_EQ(controller.posted.back().entry.arg2, 42u);
    EXPECT_EQ(controller.posted.back().data<u8>(), std::vector<u8>(8, 42));

    controller.answer(0x10AA, answer_of<u8>({1, 2, 3}, DATA_BYTES_4));
    controller.answer(0x2109, answer_of<u32>({3, 10, 2, 1, 0x101}));
    const RtmIoBitRecord bit{3, 10, 2};
    u8 flag[2] = {0, 77};
    EXPECT_EQ(cnc_rdrtmiowrenblbit(handle, &bit, flag), RC_OK);
    EXPECT_EQ(flag[0], 1);
    EXPECT_EQ(flag[1], 77);
    EXPECT_EQ(cnc_wrrtmiowrenblbit(handle, &bit, flag, 9), RC_OK);
    EXPECT_EQ(controller.posted.back().data<u32>(), (std::vector<u32>{3, 10, 2, 9, 0}));
    EXPECT_EQ(flag[0], 1);
}

TEST(RtmAddresses, AreListedAsRanges)
{
    RtmMachine machine;
    Controller& controller = machine.controller;
    const u16 handle = machine.handle();
    controller.answer(0x10AC, answer_of<u32>({35}));
    u32 count = 0;
    EXPECT_EQ(cnc_getrtmiorngnum(handle, &count), RC_OK);
    EXPECT_EQ(count, 35u);

    controller.on(0x10AB, [](const KernelQueueEntry& entry) -> Answer { // 35 entries
        std::vector<RtmIoEnableRangeRecord> ranges;
        for (u32 i = entry.arg1; i < std::min(entry.arg1 + entry.arg2, 35u); ++i)
            ranges.push_back({.area = 1, .reserved = {}, .first = i, .last = i + 1});
        return answer_of(ranges);
    });
    controller.on(0x210A, [](const KernelQueueEntry& entry) -> Answer {
        return {.type = DATA_BYTES, .length = static_cast<i16>(-static_cast<i32>(entry.arg2))};
    });
    std::vector<RtmIoEnableRangeRecord> ranges(40);
    count = 40;
    EXPECT_EQ(cnc_rdrtmiowrenblrng(handle, ranges.data(), 1, &count), RC_OK);
    EXPECT_EQ(count, 34u);
    EXPECT_EQ(ranges[33].last, 35u);
    ranges[33].reserved[1] = 7; // is not sent
    EXPECT_EQ(cnc_wrrtmiowrenblrng(handle, ranges.data(), 1, &count), RC_OK);
    EXPECT_EQ(count, 34u);
    EXPECT_EQ(controller.posted.back().data<u32>(), (std::vector<u32>{1, 0, 33, 34, 1, 0, 34, 35}));

    // The areas end where nothing comes any more, not with a short answer.
    controller.on(0x210F, [](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 >= 3) return {.type = DATA_BYTES};
        return answer_of<RtmIoInfoRecord>(
            {{.area = static_cast<u16>(entry.arg1), .reserved = 0, .values = {}}});
    });
    RtmIoInfoRecord areas[5];
    count = 5;
    EXPECT_EQ(cnc_getrtmioinfo(handle, 2, areas, &count), RC_OK);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(areas[2].area, 2);
    EXPECT_EQ(controller.posted.back().entry.arg3, 2u);
}

} // namespace kalep
