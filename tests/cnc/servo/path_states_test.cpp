#include <cstring>

#include <kalep/servo.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(HeadCheck, TellsTheFirstCauseOfEachPath)
{
    Machine machine({.paths = 3});
    const u16 h = machine.handle();
    HeadCheckInfo info{};
    machine.controller.remove_table(189);
    EXPECT_EQ(cnc_hdck_nochange_info(h, -1, &info), RC_SYSTEM);
    const struct {
        u32 state;
        u16 high, cause;
    } cases[] = {
        {0x10000009, 1, 1}, {0x08001FFE, 0, 2},  {0x08001FF6, 0, 3}, {0x1FF6, 0, 4}, {0x1EF6, 0, 5},
        {0x1ED6, 0, 6},     {0x16D6, 0, 7},      {0x16D4, 0, 8},     {0x16D0, 0, 9}, {0x06D0, 0, 10},
        {0x10, 0, 11},      {0xF0100000, 15, 0}, {0x50, 0, 10},      {0xE000, 0, 0},
    };
    for (const auto& c : cases) {
        machine.controller.set<u32>(189, 4, 1, c.state, 2);
        std::memset(&info, 0x77, sizeof info);
        EXPECT_EQ(cnc_hdck_nochange_info(h, -1, &info), RC_OK);
        EXPECT_EQ(info.count, 3);
        EXPECT_EQ(info.paths[0].cause, 1);
        EXPECT_EQ(info.paths[1].state, c.high) << std::hex << c.state;
        EXPECT_EQ(info.paths[1].cause, c.cause) << std::hex << c.state;
        EXPECT_EQ(info.paths[2].cause, 7);
        EXPECT_EQ(info.paths[3].state, 0x7777);
    }

    machine.controller.set<u32>(189, 4, 1, 0x20000008);
    std::memset(&info, 0x77, sizeof info);
    EXPECT_EQ(cnc_hdck_nochange_info(h, 2, &info), RC_OK);
    EXPECT_EQ((std::vector<u16>{info.count, info.paths[0].state, info.paths[0].cause, info.paths[1].state}),
              (std::vector<u16>{1, 2, 2, 0x7777}));
    for (const i16 wrong : {0, 4, -2}) EXPECT_EQ(cnc_hdck_nochange_info(h, wrong, &info), RC_ATTRIBUTE);
}

TEST(PathStates, AreThoseOfTheHandlesPath)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    for (const u32 symbol : {99, 118, 128, 219, 333}) controller.remove_table(symbol);
    u8 type[2] = {7, 7};
    u32 states = 7, lengths[2] = {7, 7};
    u16 path = 7;
    EXPECT_EQ(cnc_rdipltp(h, type), RC_BUSY);
    EXPECT_EQ(cnc_rdofslength(h, lengths), RC_BUSY);
    EXPECT_EQ(cnc_aux_statinfo(h, &states), RC_UNKNOWN);
    EXPECT_EQ(cnc_rdselected_path_no(h, &path), RC_UNKNOWN);
    EXPECT_EQ((std::vector<u32>{type[0], type[1], lengths[0], lengths[1], states, path}),
              std::vector<u32>(6, 7));

    controller.set<u8>(99, 4, 1, 2);
    controller.set<u8>(118, 4, 3, 4);
    controller.set<u32>(128, 8, 5, 6);
    controller.set<u32>(219, 4, 70000);
    controller.set<u16>(333, 0, 8);
    ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
    EXPECT_EQ(cnc_rdipltp(h, type), RC_OK);
    EXPECT_EQ(std::pair(type[0], type[1]), std::pair(u8{1}, u8{2}));
    EXPECT_EQ(cnc_rdipltp_bg(h, type), RC_OK);
    EXPECT_EQ(std::pair(type[0], type[1]), std::pair(u8{3}, u8{4}));
    EXPECT_EQ(cnc_rdofslength(h, lengths), RC_OK);
    EXPECT_EQ(std::pair(lengths[0], lengths[1]), std::pair(5u, 6u));
    EXPECT_EQ(cnc_aux_statinfo(h, &states), RC_OK);
    EXPECT_EQ(states, 70000u);
    EXPECT_EQ(cnc_rdselected_path_no(h, &path), RC_OK);
    EXPECT_EQ(path, 8);
}
