#include <gtest/gtest.h>

#include <kalep/offsets.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(QuickSetting, TakesNumbersThatOffsetsCanHave)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x108F, {});
    machine.controller.answer(0x1090, {});
    machine.expect(cnc_settolnum_qset(h, 2000), "108F(2000)");
    machine.expect(cnc_settolnum_qset(h, 0), "", RC_DATA);
    machine.expect(cnc_settolnum_qset(h, 2001), "", RC_DATA);
    for (const i16 number : {0, 54, 59, 1001, 1300}) EXPECT_EQ(cnc_setzofsnum_qset(h, number), RC_OK);
    machine.posted();
    for (const i16 number : {-1, 1, 53, 60, 1000, 1301})
        machine.expect(cnc_setzofsnum_qset(h, number), "", RC_DATA);

    const u32 on = 1;
    ASSERT_EQ(cnc_setlibopt(h, OPTION_WRITE_FLAG, &on, sizeof on), RC_OK);
    machine.expect(cnc_settolnum_qset(h, 1), "108F(1, flags 40)");
    machine.expect(cnc_setzofsnum_qset(h, 54), "1090(54)");
}

TEST(QuickSetting, TellsItsNumbers)
{
    Machine machine;
    const u16 h = machine.handle();
    const struct {
        i16(KALEP_CALL* read)(u16 handle, u16* number);
        u32 symbol;
    } kinds[] = {{cnc_gettolnum_qset, 101}, {cnc_getzofsnum_qset, 102}};
    for (const auto& [read, symbol] : kinds) {
        u16 number = 7;
        EXPECT_EQ(read(h, &number), RC_BUSY);
        for (const auto& [stored, result] : {std::pair{-1, RC_MODE}, {-2, RC_NO_OPTION}}) {
            machine.controller.set<i16>(symbol, 0, stored);
            EXPECT_EQ(read(h, &number), result);
        }
        EXPECT_EQ(number, 7);
        machine.controller.set<i16>(symbol, 0, 1300, 0, 54);
        EXPECT_EQ(read(h, &number), RC_OK);
        EXPECT_EQ(number, 1300);
        ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
        EXPECT_EQ(read(h, &number), RC_OK);
        EXPECT_EQ(number, 54);
        ASSERT_EQ(cnc_setpath(h, 1), RC_OK);
    }
}

TEST(QuickSetting, WritesOneMeasuredValue)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2111, {});
    machine.expect(cnc_wrftl(h, -3, 200), "2111(-3, 200)");
    machine.controller.answer(0x20E7, {});
    const MeasuredValue value{-12, 3};
    machine.expect(cnc_wrtofsdrctinp(h, 9, 3, &value), "20E7(9, 3, 1, type 5) -12 3 0*14");
    machine.expect(cnc_wrtofsdrctinp(h, 9, 4, &value), "20E7(9, 1, type 5) -12 3 0*14");
    machine.expect(cnc_wrtofsdrctinp(h, 9, 0, &value), "", RC_ATTRIBUTE);
    machine.expect(cnc_wrtofsdrctinp(h, 9, 7, &value), "", RC_ATTRIBUTE);

    const MeasuredValue64 value64{1.5, 3, 4};
    machine.expect(cnc_wrtofsdrctinp64(h, 9, 1, &value64), "", RC_NO_OPTION);
    machine.record().node_work_area->config.function64_gate = 1;
    const u32 on = 1;
    ASSERT_EQ(cnc_setlibopt(h, OPTION_WRITE_FLAG, &on, sizeof on), RC_OK);
    machine.expect(cnc_wrtofsdrctinp64(h, 9, 1, &value64), "20E7(9, 1, 1, flags 40, type 9) 1.5 3 4 0*77");
}
