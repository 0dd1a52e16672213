#include <gtest/gtest.h>

#include <kalep/signal_history.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

TEST(SignalHistory, TellsAboutTheRecording)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u16> answer(20);
    for (u32 i = 0; i < answer.size(); ++i) answer[i] = i + 1;
    machine.controller.answer_unknown(answer_of(answer));
    const struct {
        decltype(cnc_rd_sfsg_loginf)* read;
        const char* request;
        u32 words;
    } cases[] = {
        {cnc_rd_sfsg_loginf, "10FA()", 16},
        {cnc_rd_sfsg_signal_num, "10FD()", 2},
        {cnc_rd_sfsg_update_count, "10FE()", 1},
        {cnc_rd_sfsg_disp_stat, "1100()", 3},
    };
    for (const auto& [read, request, words] : cases) {
        std::vector<u16> got(words + 1, 99), expected(answer.begin(), answer.begin() + words);
        machine.expect(read(h, got.data()), request);
        expected.push_back(99);
        EXPECT_EQ(got, expected);
    }

    const u16 state[] = {1, 2, 3};
    const SignalSearchCondition condition{{1, 2}, {3, 4}};
    u16 found = 0;
    machine.expect(cnc_wr_sfsg_disp_stat(h, state, -7), "1101(-7) 1 2 3", "3*u16"_record);
    machine.expect(cnc_wr_sfsg_extractslct(h, 5, -6, 7), "21FB(5, -6, 7)");
    machine.expect(cnc_rd_sfsg_search(h, &condition, 9, &found), "10FF(9) 1 2 3 4", "2*u32 2*u16"_record);
    EXPECT_EQ(found, 1);
}

TEST(SignalHistory, ReadsSignalsInPieces)
{
    Machine machine;
    const u16 h = machine.handle();
    // Fields of a signal tell its number.
    u32 most = 100;
    machine.controller.on(0x10FB, [&](KernelQueueEntry& entry) {
        std::vector<u32> signals;
        for (u32 i = 0; i < std::min(entry.arg2, most); ++i)
            signals.insert(signals.end(), {entry.arg1 + i, 0, 0, 0, 0, 0, 0, 100 + entry.arg1 + i});
        return answer_of(signals, DATA_BYTES);
    });
    SignalInfoHalf first[66] = {}, second[66] = {};
    i16 count = 65;
    machine.expect(cnc_rd_sfsg_siginf(h, 7, &count, -2, first, second),
                   "10FB(7, 30, -2); 10FB(37, 30, -2); 10FB(67, 5, -2)");
    EXPECT_EQ(count, 65);
    EXPECT_EQ(first[64].fields1[0], 71u);
    EXPECT_EQ(second[30].fields2[2], 137);

    most = 12;
    machine.expect(cnc_rd_sfsg_siginf(h, 0, &count, 0, first, second), "10FB(0, 30)");
    EXPECT_EQ(count, 12);
    for (const i16 none : {0, -3}) {
        count = none;
        machine.expect(cnc_rd_sfsg_siginf(h, 0, &count, 0, first, second), "");
        EXPECT_EQ(count, 0);
    }
}

// Whatever the controller answers, and what came before a failure counts.
TEST(SignalHistory, ReadsNoMoreSignalsThanWanted)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x10FB, [](KernelQueueEntry& entry) {
        return entry.arg1 == 30 ? refused(RC_MODE) : answer_of(std::vector<u8>(30 * 32, 1));
    });
    SignalInfoHalf first[31] = {}, second[31] = {};
    i16 count = 2;
    EXPECT_EQ(cnc_rd_sfsg_siginf(h, 0, &count, 0, first, second), RC_OK);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(second[1].fields2[0], 0x0101);
    EXPECT_EQ(first[2].fields1[0], 0u);
    EXPECT_EQ(second[2].fields1[0], 0u);
    count = 31;
    EXPECT_EQ(cnc_rd_sfsg_siginf(h, 0, &count, 0, first, second), RC_MODE);
    EXPECT_EQ(count, 30);
}

TEST(SignalHistory, ReadsTheBitsOfSamples)
{
    constexpr u32 LONGEST = 3840;
    Machine machine;
    const u16 h = machine.handle();
    u16 bits = 13, last = 6;
    machine.controller.on(0x10FC, [&](KernelQueueEntry& entry) -> simulator::Answer {
        const u8 sample = static_cast<u8>(entry.data[0]);
        if (sample > last) return {.type = DATA_BYTES}; // there are no more
        auto answer = answer_of(std::vector<u8>(LONGEST, sample));
        const u32 bytes = std::min<u32>((bits + 7) / 8, LONGEST / 2);
        std::fill_n(answer.data.begin() + bytes, bytes, std::byte(100 + sample));
        answer.length = bits;
        return answer;
    });
    std::vector<u8> bits1(1000, 99), bits2(1000, 99);
    SignalHistoryRequest request{.start = 5, .count = 3, .field1 = 8, .bits = 7, .field2 = 9};
    machine.expect(cnc_rd_sfsg_sighis(h, &request, bits1.data(), bits2.data()),
                   "10FC() 5 1 8 7 9; 10FC() 6 1 8 7 9; 10FC() 7 1 8 7 9", "5*u16"_record);
    EXPECT_EQ(request.count, 2);
    EXPECT_EQ(request.bits, 13);
    EXPECT_EQ(std::vector(bits1.begin(), bits1.begin() + 5), (std::vector<u8>{5, 5, 6, 6, 99}));
    EXPECT_EQ(std::vector(bits2.begin(), bits2.begin() + 5), (std::vector<u8>{105, 105, 106, 106, 99}));

    bits = 1; // a byte in each string
    request = {.start = 5, .count = 1};
    EXPECT_EQ(cnc_rd_sfsg_sighis(h, &request, bits1.data(), bits2.data()), RC_OK);
    EXPECT_EQ(bits1[0], 5);
    EXPECT_EQ(bits2[0], 105);

    const struct {
        u16 bits;
        i16 result;
        u16 count, last_bits;
    } cases[] = {{LONGEST, RC_OK, 2, LONGEST}, {LONGEST + 1, RC_LENGTH, 0, 0}, {0xFFFF, RC_LENGTH, 0, 0}};
    for (const auto& [length, result, count, last_bits] : cases) {
        bits = length;
        request = {.start = 5, .count = 2};
        EXPECT_EQ(cnc_rd_sfsg_sighis(h, &request, bits1.data(), bits2.data()), result);
        EXPECT_EQ(request.count, count);
        EXPECT_EQ(request.bits, last_bits);
    }
    EXPECT_EQ(bits2[959], 106);
    EXPECT_EQ(bits2[960], 99);
}

} // namespace
