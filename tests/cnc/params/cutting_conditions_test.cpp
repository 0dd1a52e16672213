#include <kalep/params.h>

#include <cstddef>
#include <vector>

#include "support/busy.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::simulator;
using test::Machine;

namespace
{

constexpr u16 SELECTION = 9909;

std::vector<Parameter> parameters(double selection)
{
    std::vector<Parameter> all = {{SELECTION, BIT, {selection}}, {9925, BIT, {8}}};
    for (u16 number = 13610; number <= 13627; ++number)
        all.push_back({number, TWO_WORD | PER_AXIS, {double(number), double(number + 100)}});
    all.push_back({13628, WORD, {13624}});
    for (u16 number : {13630, 13631}) all.push_back({number, TWO_WORD | PER_AXIS, {double(number), 7}});
    return all;
}

} // namespace

static_assert(offsetof(CutCondSelectRecord, value1) == 256 && offsetof(CutCondSelectRecord, values2) == 264 &&
              offsetof(CutCondSelectRecord, values3) == 520 && offsetof(CutCondSelectRecord, value4) == 776 &&
              offsetof(CutCondSelectRecord, values5) == 780 &&
              offsetof(CutCondSelectRecord, values6) == 1036 &&
              offsetof(CutCondSelectRecord, values7) == 1100 &&
              offsetof(CutCondSelectRecord, values8) == 1356 &&
              offsetof(CutCondSelectRecord, ranges) == 1612 && sizeof(CutCondSelectRecord) == 2132);

TEST(CuttingConditions, AreReadFromTheParametersOfTheirType)
{
    Machine machine;
    machine.controller.set_parameters(parameters(0x18));
    u16 flags = 0;
    CutCondSelectRecord read;
    std::memset(&read, 7, sizeof read);
    EXPECT_EQ(cnc_rdcdslctprmm(machine.handle(), 1, &flags, &read), RC_OK);
    EXPECT_EQ(flags, 0x1E3 | 0x1C | 0x200);
    EXPECT_EQ(read.values0[0].value, 13610);
    EXPECT_EQ(read.values0[1].value, 13710);
    EXPECT_EQ(read.values0[3].value, 0); // the path has no such axis
    EXPECT_EQ(read.value1, static_cast<i8>(13612 & 0xFF));
    EXPECT_EQ(read.values2[0].value, 13614);
    EXPECT_EQ(read.values3[0].value, 13616);
    EXPECT_EQ(read.value4, 13618 & 0xFF);
    EXPECT_EQ(read.values5[0].value, 13620);
    EXPECT_EQ(read.values6[1], 13722);
    EXPECT_EQ(read.values7[0].value, 13624);
    EXPECT_EQ(read.values8[0].value, 13626);
    EXPECT_EQ(read.ranges[0].head.number, 13630);
    EXPECT_EQ(read.ranges[0].head.type_and_axis, 1023);
    EXPECT_EQ(read.ranges[0].values[1], 7);
    EXPECT_EQ(read.ranges[1].head.number, 13631);

    EXPECT_EQ(cnc_rdcdslctprmm(machine.handle(), 2, &flags, &read), RC_OK);
    EXPECT_EQ(read.values0[0].value, 13611);
    EXPECT_EQ(read.ranges[0].head.number, 13632);
    EXPECT_EQ(read.ranges[0].values[0], 0); // the controller lacks it

    EXPECT_EQ(cnc_rdcdslctprmm(machine.handle(), 3, &flags, &read), RC_OK);
    EXPECT_EQ(read.values0[0].value, 0);
    EXPECT_EQ(read.ranges[0].head.number, 13624); // parameter 13628 names it
    EXPECT_EQ(read.ranges[0].values[0], 13624);
    EXPECT_EQ(read.ranges[1].head.number, 0);
}

// A controller with more axes than the record has room for.
TEST(CuttingConditions, ShowARangeAsFarAsThereIsRoom)
{
    Machine machine;
    machine.controller.set<u32>(0, 4, 48);
    std::vector<Parameter> all = parameters(0x18);
    all.push_back({13628, WORD, {13624}});
    machine.controller.set_parameters(all);
    u16 flags;
    CutCondSelectRecord read;
    EXPECT_EQ(cnc_rdcdslctprmm(machine.handle(), 3, &flags, &read), RC_OK);
    EXPECT_EQ(read.ranges[0].head.number, 13624);
    EXPECT_EQ(read.ranges[0].values[1], 13724);
}

TEST(CuttingConditions, AreThoseOfThePathWhateverTheHandleReadsElse)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.set_parameters(
        {{SELECTION, BIT | PER_PATH, {0, 8}}, {9925, BIT, {8}}, {9928, BIT | PER_PATH, {0, 1}}});
    const u32 common = 1;
    ASSERT_EQ(cnc_setlibopt(h, LIBOPT_PARAM_COMMON, &common, sizeof common), RC_OK);
    u16 flags;
    CutCondSelectRecord read;
    for (const auto& [path, result] : {std::pair(1, RC_NO_OPTION), {2, RC_OK}}) {
        ASSERT_EQ(cnc_setpath(h, path), RC_OK);
        EXPECT_EQ(cnc_rdcdslctprmm(h, 1, &flags, &read), result);
        EXPECT_EQ(cnc_rdoptfuncinfo(h, 0), result);
    }
}

TEST(CuttingConditions, NeedTheFunction)
{
    Machine machine;
    u16 flags;
    CutCondSelectRecord read;
    const auto result = [&](i16 type) { return cnc_rdcdslctprmm(machine.handle(), type, &flags, &read); };
    EXPECT_EQ(result(0), RC_NO_OPTION);
    machine.controller.set_parameters(parameters(0x10));
    EXPECT_EQ(result(1), RC_NO_OPTION);
    machine.controller.set_parameters({{SELECTION, BIT, {8}}});
    EXPECT_EQ(result(1), RC_NO_OPTION);
    machine.controller.set_parameters({{SELECTION, BIT, {8}}, {9972, BIT, {0x80}}});
    EXPECT_EQ(result(1), RC_OK);
    EXPECT_EQ(flags, 0x1E3);
    for (const i16 type : {0, 4}) EXPECT_EQ(result(type), RC_ATTRIBUTE);
}

TEST(CuttingConditions, ALevelIsWrittenAndTakenOver)
{
    Machine machine;
    std::vector<Parameter> all = parameters(0x18);
    machine.controller.answer(0x2099, {});
    const u16 h = machine.handle();
    machine.expect(cnc_cdautoset(h, 0, 5), "", RC_NO_OPTION);
    machine.controller.set_parameters(all);
    machine.expect(cnc_cdautoset(h, 1, 11), "", RC_ATTRIBUTE);
    machine.expect(cnc_cdautoset(h, 1, 0), "", RC_ATTRIBUTE);
    machine.expect(cnc_cdautoset(h, 1, 5), "", RC_DATA);
    machine.expect(cnc_cdautoset(h, 0, 5), "", RC_SYSTEM); // without the parameter
    all.push_back({13634, BYTE, {}});
    machine.controller.set_parameters(all);
    machine.expect(cnc_cdautoset(h, 0, 5),
                   "2017(flags 20, type 6) 5 0 13634 " + std::to_string(0x101FF) + "; 2099()");
    machine.controller.disturb(test::busy_at(1));
    EXPECT_EQ(cnc_cdautoset(h, 0, 5), RC_BUSY);
}
