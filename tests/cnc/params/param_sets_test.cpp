#include "cnc/params/param_sets.h"

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

constexpr RecordLayout VALUE = "f64 4*i32"_record;

TEST(ParamSets, AreAskedForWithTheirSet)
{
    Machine machine;
    std::vector<u32> quads;
    for (u32 i = 0; i < 33; ++i) quads.insert(quads.end(), {100 + i, i, 0xEEEE, 0xEEEE});
    std::vector<ValuePair> values(40, ValuePair{7, 7});
    const ParamSetQuery query{.type = -1, .set = 3, .number = 1320, .axis = 1};

    machine.controller.answer(0x2216, simulator::refused(RC_MODE));
    machine.expect(send_group_param_query(machine.record(), query, values), "2216(32, type 6) -1 3 1320 1",
                   RC_MODE);
    EXPECT_EQ(values[0], (ValuePair{7, 7}));

    machine.controller.answer(0x2216, answer_of(quads));
    machine.expect(send_group_param_query(machine.record(), query, std::span(values).first(2)),
                   "2216(2, type 6) -1 3 1320 1");
    EXPECT_EQ(values[1], (ValuePair{101, 1}));
    EXPECT_EQ(values[2], (ValuePair{7, 7}));
    EXPECT_EQ(send_group_param_query(machine.record(), query, values), RC_OK);
    EXPECT_EQ(values[31], (ValuePair{131, 31}));
    EXPECT_EQ(values[32], (ValuePair{7, 7}));
}

TEST(ParamSets, AreWrittenOneByOne)
{
    Machine machine;
    ParamSetValue value{.value = 12.5, .decimals = 1, .type = 4, .number = 1320, .axis = 2};
    const ParamSetValue answered{.value = 13.5, .decimals = 1, .type = 4, .number = 1320, .axis = 2};
    const auto* bytes = reinterpret_cast<const u8*>(&answered);
    machine.controller.answer(0x2217, answer_of<u8>({bytes, bytes + sizeof answered}));
    machine.expect(send_group_param_record(machine.record(), -3, value), "2217(-3, type 9) 12.5 1 4 1320 2",
                   VALUE);
    EXPECT_EQ(value.value, 13.5);
}

} // namespace
