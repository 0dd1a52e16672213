#include <gtest/gtest.h>

#include "core/handle/path.h"
#include "core/handle/remote_lock.h"
#include "core/node_work_area.h"
#include "core/tables/params.h"
#include "support/mortal_machine.h"

using namespace kalep;
using test::Machine;

// What a client sends for the code 00012345 after the challenge {1, 2, 3, 4}.
constexpr u8 CODE[8] = {'3' ^ 3, '1' ^ 1, '0' ^ 4, '4' ^ 2, '0' ^ 2, '5' ^ 4, '2' ^ 1, '0' ^ 3};
constexpr u8 OTHER[8] = {'3' ^ 3, '1' ^ 1, '0' ^ 4, '4' ^ 2, '0' ^ 2, '6' ^ 4, '2' ^ 1, '0' ^ 3};

namespace
{

HandleRecord& lock(Machine& machine)
{
    HandleRecord& record = machine.record();
    record.remote_locked = true;
    for (u8 i = 0; i < 4; ++i) record.remote_challenge[i] = i + 1;
    return record;
}

} // namespace

TEST(RemoteLock, OpensForTheCodeAlone)
{
    Machine machine;
    machine.controller.set_parameters({{10344, simulator::TWO_WORD, {12345}}});
    HandleRecord& record = lock(machine);
    EXPECT_EQ(remote_lock_check(record), RC_PROTECTED);
    const u32 begun = platform::ticks();
    EXPECT_EQ(remote_unlock(record, OTHER), RC_PROTECTED);
    EXPECT_EQ(platform::ticks() - begun, 1000u); // so that nobody tries them all
    EXPECT_EQ(remote_lock_check(record), RC_PROTECTED);
    EXPECT_EQ(remote_unlock(record, CODE), RC_OK);
    EXPECT_EQ(platform::ticks() - begun, 1000u);
    EXPECT_EQ(remote_lock_check(record), RC_OK);
}

TEST(RemoteLock, DoesNotWaitForASimulatorThatHasEnded)
{
    test::MortalMachine machine;
    machine.controller.set_parameters({{10344, simulator::TWO_WORD, {12345}}});
    HandleRecord& record = lock(machine);
    machine.at_next_sleep([&] { machine.kill(); });
    const u32 begun = platform::ticks();
    EXPECT_EQ(remote_unlock(record, OTHER), RC_SIMULATOR_GONE);
    EXPECT_LE(platform::ticks() - begun, 1u);
}

TEST(RemoteLock, IsOpenWithoutACode)
{
    Machine machine;
    for (const std::vector<simulator::Parameter>& parameters :
         {std::vector<simulator::Parameter>{}, {{10344, simulator::TWO_WORD, {0}}}}) {
        machine.controller.set_parameters(parameters);
        EXPECT_EQ(remote_lock_check(lock(machine)), RC_OK);
    }
    EXPECT_EQ(remote_unlock(lock(machine), CODE), RC_DATA);
}

TEST(RemoteLock, HoldsWhileTheParametersCannotBeRead)
{
    Machine machine;
    machine.controller.set_parameters({{10344, simulator::TWO_WORD, {12345}}});
    HandleRecord& record = lock(machine);
    const auto expect_locked = [&] {
        EXPECT_EQ(remote_lock_check(record), RC_PROTECTED);
        EXPECT_EQ(remote_unlock(record, CODE), RC_NOT_AVAILABLE);
    };

    // The banks of values: their ranges are empty, or they lie outside of the controller's memory.
    ParamBanks& banks =
        *reinterpret_cast<ParamBanks*>(machine.controller.memory(machine.controller.table(47), sizeof banks));
    const ParamBanks saved = banks;
    banks = {};
    expect_locked();
    banks = saved;
    std::ranges::fill(banks.targets, 0x7F000000);
    expect_locked();
    banks = saved;

    record.node_work_area->symbols.disabled = 1;
    expect_locked();
    record.node_work_area->symbols.disabled = 0;

    // A value for each axis, and no axes.
    machine.controller.set_parameters(
        {{10344, simulator::TWO_WORD | simulator::PER_AXIS, {12345, 12345, 12345}}});
    machine.controller.set<u32>(40, 8, 0);
    select_path(record);
    expect_locked();
    machine.controller.set<u32>(40, 8, 3);
    select_path(record);
    EXPECT_EQ(remote_unlock(record, CODE), RC_OK);
}
