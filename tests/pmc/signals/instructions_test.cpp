#include <kalep/pmc_signals.h>

#include <kalep/pmc.h>

#include "pmc/signals/addresses.h"
#include "pmc/signals/signals.h"

namespace kalep::test
{
namespace
{

TEST_F(PmcSignals, SetTheTypesOfTimers)
{
    const auto setting = [&](u32 timer) { return pmc.areas[11].address + 2 * (timer - 1); };
    ASSERT_EQ(pmc.areas[11].letter_start, 9000u);
    const u16 types[] = {4, 5, 0};
    EXPECT_EQ(pmc_set_timer_type(handle, 1, 3, types), RC_OK);
    EXPECT_EQ(pmc.read<u32>(setting(1)), 0x00050004u);
    u16 read[2] = {};
    EXPECT_EQ(pmc_get_timer_type(handle, 2, 3, read), RC_OK);
    EXPECT_EQ(read[0] + read[1], 5);

    const u16 strange[] = {0, 6, 1};
    u16 details[2] = {};
    EXPECT_EQ(pmc_set_timer_type(handle, 1, 3, strange), RC_DATA);
    EXPECT_EQ(pmc_getdtailerr(handle, details), RC_OK);
    EXPECT_EQ(details[0], 2);
    EXPECT_EQ(pmc.read<u16>(setting(1)), 4);
    for (const auto& [first, last] : {std::pair(5, 4), {0, 1}, {250, 251}}) {
        EXPECT_EQ(pmc_set_timer_type(handle, first, last, types), RC_NUMBER) << first;
        EXPECT_EQ(pmc_get_timer_type(handle, first, last, read), RC_NUMBER) << first;
    }

    const struct {
        u16 timer, setting;
        u32 accuracy;
    } accuracies[] = {{40, 0, 1}, {41, 0, 0}, {41, 1, 5},     {1, 2, 6}, {1, 3, 7},
                      {1, 4, 2},  {1, 5, 4},  {1, 0x0105, 4}, {1, 6, 0}, {1, 255, 0}};
    u32 accuracy = 0;
    for (const auto& [timer, value, wanted] : accuracies) {
        pmc.write<u16>(setting(timer), value);
        EXPECT_EQ(pmc_get_tmr_instruction_accuracy(handle, timer, &accuracy), RC_OK);
        EXPECT_EQ(accuracy, wanted) << timer << ' ' << value;
    }
    EXPECT_EQ(pmc_get_tmr_instruction_accuracy(handle, 0, &accuracy), RC_NUMBER);
}

TEST_F(PmcSignals, AreMonitored)
{
    const u32 question[] = {1, 2, 3};
    u32 answer[] = {9, 9, 9};
    pmc.answer(0x04, simulator::answer_of<u32>({4, 5}));
    machine.expect(pmc_read_instruction_monitor_status(handle, 54, question, answer), "PMC 04(0, 54) 1 2 3",
                   "3*u32"_record);
    EXPECT_EQ(std::to_array(answer), (std::array<u32, 3>{4, 5, 9}));
    pmc.answer(0x04, simulator::answer_of<u32>({4, 5, 6, 7}));
    EXPECT_EQ(pmc_read_instruction_monitor_status(handle, 54, question, answer), RC_LENGTH);
}

} // namespace
} // namespace kalep::test
