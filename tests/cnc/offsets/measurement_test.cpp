#include <gtest/gtest.h>

#include <numeric>

#include <kalep/offsets.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

TEST(Measurement, IsAskedInOneRequestEach)
{
    Machine machine;
    const u16 h = machine.handle();
    simulator::Controller& controller = machine.controller;
    std::vector<i32> words(14);
    std::iota(words.begin(), words.end(), -1);
    controller.answer(0x107E, answer_of(words));
    controller.answer(0x0063, answer_of<u8>({3, 9}));
    controller.answer(0x0064, answer_of<u8>({4, 9}));
    controller.answer(0x107F, answer_of<i32>({7, -8}, DATA_PAIRS));
    controller.answer(0x107D, answer_of<u32>({5, 6, 7}));
    controller.answer(0x2097, {});
    controller.answer(0x1080, answer_of<u32>({11, 12, 13, 14, 15, 16, 17}));

    TamrixRecord tamrix;
    machine.expect(cnc_rdtamrix(h, &tamrix), "107E()");
    EXPECT_EQ(tamrix.bytes[3], 0xFF);
    EXPECT_EQ(tamrix.values[11], 11);
    u8 infos[2];
    machine.expect(cnc_rdenblinfo(h, &infos[0]), "0063()");
    machine.expect(cnc_rdcenblinfo(h, &infos[1]), "0064()");
    EXPECT_EQ(infos[0], 3);
    EXPECT_EQ(infos[1], 4);
    u32 first, second;
    machine.expect(cnc_rdzofsmes(h, 1, 2, 3, &first, &second), "107F(1, type 5) 2 3");
    EXPECT_EQ(first, 7u);
    EXPECT_EQ(static_cast<i32>(second), -8);
    ToolDataPair data;
    machine.expect(cnc_rdtldata(h, &data), "107D()");
    EXPECT_EQ(data.words[1], 6u);
    machine.expect(cnc_wrtldata(h, 1, 2, 3), "2097(1, type 5) 2 3");

    u32 c[6] = {};
    machine.expect(cnc_rdcenter(h, &c[0], &c[1], &c[2], &c[3], &c[4], &c[5]), "1080()");
    EXPECT_EQ(std::vector(c, c + 6), (std::vector<u32>{11, 12, 13, 14, 15, 16}));
    controller.answer(0x1080, simulator::refused(RC_MODE));
    c[5] = 77;
    machine.expect(cnc_rdcenter(h, &c[5], &c[4], &c[3], &c[2], &c[1], &c[0]), "1080()", RC_MODE);
    EXPECT_EQ(c[5], 77u);
}
