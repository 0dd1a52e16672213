#include <gtest/gtest.h>

#include <kalep/status.h>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 STATUS = 1, BACKGROUND = 110, EXTENDED = 234;

struct State {
    i32 operation_mode, manual_mode, run_state, edit_code;
    u32 bits;
};

void set_state(Machine& machine, const State& state, u32 table = STATUS)
{
    machine.controller.set<i32>(table, 12, state.operation_mode, state.manual_mode, state.run_state,
                                state.edit_code);
    machine.controller.set<u32>(table, 28, state.bits);
}

StatInfoRecord statinfo(Machine& machine)
{
    StatInfoRecord status{};
    EXPECT_EQ(cnc_statinfo(machine.handle(), &status), RC_OK);
    return status;
}

} // namespace

TEST(StatInfo, TranslatesTheKernelsState)
{
    Machine machine;
    const struct {
        State state;
        StatInfoRecord expected; // edit_state last
    } cases[] = {
        {{0, 0, 0, 0, 0}, {0, 0, 0, 1, 0, 0, 0, 0, 1}},
        {{-1, 7, 3, 1, 0}, {0, 0, 2, 4, 0, 0, 0, 0, 2}},
        {{-1, 2, 13, 2, 1u << 12 | 1u << 7}, {2, 0, 4, 3, 0, 1, 0, 0, 5}},
        {{4, 3, 2, 6, 1u << 13 | 1u << 5}, {3, 0, 6, 3, 1, 0, 0, 0, 0}},
        {{4, 2, 1, 41, 1u << 11 | 1u << 6 | 1u << 7}, {1, 0, 7, 2, 2, 1, 0, 0, 60}},
        {{5, 0, 4, 41, 0}, {0, 0, 1, 0, 0, 0, 0, 0, 7}},
        {{1, 0, 3, 44, 1u << 4}, {0, 0, 10, 0, 0, 0, 1, 0, 76}}, // emergency: nothing runs
        {{1, 0, 17, 0, 0}, {0, 0, 10, 0, 0, 0, 3, 0, 1}},
        {{1, 0, 8, 0, 0}, {0, 0, 10, 0, 0, 0, 2, 0, 1}},
        {{1, 0, 5, 6, 0}, {0, 0, 10, 0, 0, 0, 0, 0, 7}}, // a mill
        {{1, 0, 15, 39, 0}, {0, 0, 10, 3, 0, 0, 0, 0, 39}},
    };
    for (const auto& c : cases) {
        set_state(machine, c.state);
        const StatInfoRecord status = statinfo(machine);
        const std::vector<i16> got(&status.state_word0, &status.edit_state + 1);
        const std::vector<i16> expected(&c.expected.state_word0, &c.expected.edit_state + 1);
        EXPECT_EQ(got, expected) << "mode " << c.state.operation_mode << ", edit code " << c.state.edit_code;
    }
    path_block(machine.record()).cmd_cache.enabled = 1;
    EXPECT_EQ(statinfo(machine).state_word1, 1);
}

TEST(StatInfo, LetsTheExtendedStateDecideTheEditState)
{
    Machine machine;
    machine.controller.set<u32>(EXTENDED, 8, 0);
    HandleRecord& record = machine.record();
    record.node_work_area->paths[0].laser_unit_index = 1;
    set_state(machine, {1, 0, 0, 6, 0});
    const std::pair<u32, i16> cases[] = {
        {1u << 21, 71}, {1u << 22 | 1u << 3, 50}, {1u << 24 | 1u, 75}, {0, 0}};
    for (const auto& [bits, edit_state] : cases) {
        machine.controller.set<u32>(EXTENDED, 8, bits);
        EXPECT_EQ(statinfo(machine).edit_state, edit_state) << bits;
    }
}

TEST(StatInfo, ShowsTheMostUrgentAlarm)
{
    Machine machine;
    const std::pair<u32, i16> cases[] = {{0x00000001, 1}, {0x0000000C, 2},  {0x02100000, 3},
                                         {0x0A000000, 8}, {0x60000000, 14}, {0x20000000, 13}};
    for (const auto& [bits, alarm] : cases) {
        set_state(machine, {1, 0, 0, 0, bits});
        EXPECT_EQ(statinfo(machine).alarm, alarm) << bits;
    }

    u32 on = 1;
    machine.controller.set<u32>(STATUS, 40, 0x10000);
    set_state(machine, {1, 0, 0, 0, 0});
    EXPECT_EQ(statinfo(machine).alarm, 0);
    EXPECT_EQ(cnc_setlibopt(machine.handle(), OPTION_MESSAGES_AS_ALARMS, &on, 4), RC_OK);
    EXPECT_EQ(statinfo(machine).alarm, 11);
}

TEST(StatInfo, RotatesThroughPendingAlarms)
{
    Machine machine;
    u32 on = 1;
    EXPECT_EQ(cnc_setlibopt(machine.handle(), OPTION_ALARMS_IN_TURN, &on, 4), RC_OK);
    set_state(machine, {1, 0, 0, 0, 0x00200008});
    for (i16 alarm : {9, 4, 9, 4}) {
        platform::sleep(1001);
        EXPECT_EQ(statinfo(machine).alarm, alarm);
        EXPECT_EQ(statinfo(machine).alarm, alarm); // not twice within a second
    }

    machine.controller.set<u32>(219, 0, 0x001);
    machine.controller.set_parameters(
        {{8900, simulator::BYTE, {8}}, {8901, simulator::BYTE, {0x7F}}, {8903, simulator::BYTE, {1}}});
    set_state(machine, {1, 0, 0, 0, 0});
    platform::sleep(1001);
    EXPECT_EQ(statinfo(machine).alarm, 10);
    set_state(machine, {1, 0, 0, 0, 1});
    EXPECT_EQ(statinfo(machine).alarm, 1);
}

TEST(StatInfo, KnowsLessOfTheBackground)
{
    Machine machine;
    machine.controller.remove_table(BACKGROUND);
    StatInfoRecord status{.state_word1 = 7};
    EXPECT_EQ(cnc_statinfo_bg(machine.handle(), &status), RC_UNKNOWN);
    set_state(machine, {1, 0, 17, 44, 0x02000004}, BACKGROUND);
    EXPECT_EQ(cnc_statinfo_bg(machine.handle(), &status), RC_OK);
    EXPECT_EQ(status.state_word1, 7);
    EXPECT_EQ(status.mode, 10);
    EXPECT_EQ(status.emergency, 0);
    EXPECT_EQ(status.alarm, 2);
    EXPECT_EQ(status.edit_state, 0);
}

TEST(StatInfo2, AddsTheRestart)
{
    Machine machine({.paths = 3});
    StatInfo2Record status{};
    EXPECT_EQ(cnc_statinfo2(machine.handle(), &status), RC_UNKNOWN); // without its tables
    EXPECT_EQ(status.stat.mode, 0);
    // Path 3 restarts, path 1 waits to be confirmed.
    machine.controller.set<u16>(164, 0, 0, 2, 0, 0, 0, 0, 0, 0, 2);
    machine.controller.set<u16>(172, 0, 9);
    machine.controller.set<u16>(STATUS, 38, 3);
    EXPECT_EQ(cnc_statinfo2(machine.handle(), &status), RC_OK);
    EXPECT_EQ(status.restart_state, 2);
    EXPECT_EQ(status.state38, 2);
    EXPECT_EQ(status.word172, 9);
    EXPECT_EQ(status.restart_confirm, 1);
}

TEST(StateBits, SumUpThePath)
{
    Machine machine;
    u32 bits = 0;
    const CncAddress state_byte = machine.controller.table(300);
    machine.controller.write<u8>(state_byte, 0x11);
    machine.controller.set<u32>(214, 0, state_byte);
    set_state(machine, {1, 0, 8, 1, 1u << 5});
    EXPECT_EQ(cnc_rdcmstatdata(machine.handle(), &bits), RC_OK);
    EXPECT_EQ(bits, 0b11101010u);
}

TEST(MoveState, IsOneByteAnAxis)
{
    Machine machine;
    machine.controller.set<u8>(211, 0, 5, 6, 7, 8, 9);
    const struct {
        i16 axis, count, result, read;
        std::vector<u8> states;
    } cases[] = {
        {-1, 8, RC_OK, 3, {5, 6, 7}}, {-1, 2, RC_OK, 2, {5, 6}},   {2, 1, RC_OK, 1, {6}},
        {4, 1, RC_ATTRIBUTE, 0, {}},  {0, 1, RC_ATTRIBUTE, 1, {}}, {33, 1, RC_ATTRIBUTE, 1, {}},
        {1, 0, RC_LENGTH, 0, {}},
    };
    for (const auto& c : cases) {
        u8 states[8] = {};
        i16 count = c.count;
        EXPECT_EQ(cnc_rdmovestate(machine.handle(), c.axis, &count, states), c.result) << c.axis;
        EXPECT_EQ(count, c.read) << c.axis;
        EXPECT_EQ(std::vector<u8>(states, states + c.states.size()), c.states) << c.axis;
    }
}

TEST(StatInfo, TellsHowThePathStandsWithItsProgram)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const auto& [bits, state] : {std::pair(1, 1), {3, 0}, {8 + 4, 4}, {20, 20}, {21, 0}, {0, 0}}) {
        machine.controller.set<u32>(1, 28, static_cast<u32>(bits) << 15);
        u16 words[] = {7, 7, 7};
        EXPECT_EQ(cnc_statinfo_kvt(h, words), RC_OK);
        EXPECT_EQ(std::vector(words, words + 3), (std::vector<u16>{7, static_cast<u16>(state), 7})) << bits;
    }
}
