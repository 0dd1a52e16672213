#include "core/handle/param_readers.h"

#include <vector>

#include "core/handle/path.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using namespace simulator;
using test::Machine;

TEST(ParamReaders, ReadTheCurrentPath)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set_parameters({
        {1, BIT, {0x12}},
        {2, BIT | PER_AXIS, {0, 0, 0, 0x01, 0x81}},
        {3, TWO_WORD | PER_AXIS, {0, 0, 0, 0x12345678, -1}},
    });
    const PathVisit visit(record, 1);

    u8 set = 7;
    EXPECT_EQ(read_param_bit(record, 1, 0x02, set), RC_OK);
    EXPECT_EQ(set, 1);
    EXPECT_EQ(read_param_bit(record, 1, 0x0D, set), RC_OK);
    EXPECT_EQ(set, 0);
    EXPECT_EQ(read_param_bit_on(record, 2, 2, 0x80, set), RC_OK);
    EXPECT_EQ(set, 1);
    EXPECT_EQ(read_param_bit_on(record, 2, 1, 0x80, set), RC_OK);
    EXPECT_EQ(set, 0);

    set = 7;
    EXPECT_EQ(read_param_bit(record, 2, 0xFF, set), RC_NUMBER) << "a parameter of axes";
    EXPECT_EQ(read_param_bit(record, 4, 0xFF, set), RC_NUMBER) << "no parameter";
    EXPECT_EQ(set, 7);

    std::vector<u8> bytes(4, 7);
    EXPECT_EQ(read_param_axis_bytes(record, 3, bytes), RC_OK);
    EXPECT_EQ(bytes, (std::vector<u8>{0x78, 0xFF, 0, 0}));
    std::vector<u16> words(1);
    EXPECT_EQ(read_param_axis_words(record, 3, words), RC_OK);
    EXPECT_EQ(words, (std::vector<u16>{0x5678})) << "as many as there is room for";
    std::vector<u32> dwords(2);
    EXPECT_EQ(read_param_axis_dwords(record, 3, dwords), RC_OK);
    EXPECT_EQ(dwords, (std::vector<u32>{0x12345678, 0xFFFFFFFF}));
    EXPECT_EQ(read_param_axis_bytes(record, 4, bytes), RC_NUMBER);
    EXPECT_EQ(bytes[0], 0x78);
}

TEST(ParamReaders, AnAxisHasTheDecimalPlacesOfItsUnitAndPath)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(2, 0, 0x00, 0x21, 0x10, 0x30, 0x10);
    machine.controller.set<u32>(40, 20, 1, 0);                 // the flags of the first path
    machine.controller.set<u32>(40, 56 + 20, 0, 1);            // and of the second
    machine.controller.set<i32>(264, 0, 3, 2, 95, -1, -1, -1); // the first path in the alternative numbering

    const struct {
        i32 axis;
        u32 standard, alt, mapped;
    } cases[] = {
        {0, 3, 2, 5}, // mapped to an axis of the other path
        {1, 4, 4, 4},
        {2, 4, 3, 4}, // an axis that no path has
        {5, 4, 3, 4}, // no axis
    };
    for (const auto& [axis, standard, alt, mapped] : cases) {
        EXPECT_EQ(axis_decimal_digits(record, axis), standard) << axis;
        EXPECT_EQ(axis_decimal_digits_alt(record, axis), alt) << axis;
        EXPECT_EQ(axis_decimal_digits_mapped(record, axis), mapped) << axis;
    }
}

} // namespace

} // namespace kalep
