#include <gtest/gtest.h>

#include <kalep/restart.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(StandardController, HasRestartPointsWithTheirModalData)
{
    Machine machine;
    const u16 handle = machine.handle();
    u16 points;
    EXPECT_EQ(cnc_rstrt_getpntcnt(handle, &points), RC_OK);
    RestartListEntry list[20];
    i16 count = 20;
    EXPECT_EQ(cnc_rstrt_rdpntlist(handle, 0, &count, list), RC_OK);
    ASSERT_EQ(count, points);

    i16 point = 0;
    while (point < count && list[point].values[0] != 120) ++point;
    EXPECT_EQ(cnc_rstrt_selectpnt(handle, point), RC_OK);

    RestartPointRecord selected;
    EXPECT_EQ(cnc_rstrt_rdpnt(handle, -1, &selected), RC_OK);
    EXPECT_STREQ(selected.text1, list[point].text);
    EXPECT_EQ(selected.values[0], 120u);
    GCodeRecord gcodes[37];
    CommandRecord values[13];
    u16 gcode_count = 37, value_count = 13;
    EXPECT_EQ(cnc_rstrt_rdmodal(handle, -1, &gcode_count, &value_count, gcodes, values), RC_OK);
    ASSERT_EQ(gcode_count, 2);
    EXPECT_STREQ(gcodes[0].code, "G01");
    EXPECT_STREQ(gcodes[1].code, "G54.1");
    ASSERT_EQ(value_count, 1);
    EXPECT_EQ(values[0].letter, 'F');
    EXPECT_EQ(values[0].value, 8005);

    EXPECT_EQ(cnc_rstrt_selectpnt(handle, count), RC_NUMBER);
}
