#include <gtest/gtest.h>

#include "core/handle/remote_lock.h"
#include "core/node_work_area.h"
#include "support/machine.h"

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
    EXPECT_EQ(remote_unlock(record, OTHER), RC_PROTECTED);
    EXPECT_EQ(remote_lock_check(record), RC_PROTECTED);
    EXPECT_EQ(remote_unlock(record, CODE), RC_OK);
    EXPECT_EQ(remote_lock_check(record), RC_OK);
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
    HandleRecord& record = lock(machine);
    record.node_work_area->symbols.disabled = 1;
    EXPECT_EQ(remote_lock_check(record), RC_PROTECTED);
    EXPECT_EQ(remote_unlock(record, CODE), RC_NOT_AVAILABLE);
}
