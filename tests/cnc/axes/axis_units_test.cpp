#include "cnc/axes/axis_units.h"

#include <vector>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

struct Units {
    i16 result;
    std::vector<u16> programs, machine;
    bool operator==(const Units&) const = default;
};

Units read_units(Machine& machine, i16 kind)
{
    Units units{.programs = std::vector<u16>(4, 9), .machine = std::vector<u16>(4, 9)};
    units.result = read_axis_unit_codes(machine.record(), kind, units.programs, units.machine);
    return units;
}

} // namespace

TEST(AxisUnits, AreThoseOfTheirPathUnlessTheyTurn)
{
    Machine machine;
    machine.controller.set_parameters({{3104, simulator::BIT, {1}}});
    machine.controller.set<u32>(2, 4, 0x11);   // Y turns
    machine.controller.set<u32>(40, 20, 0, 1); // the machine has another unit than programs
    EXPECT_EQ(read_units(machine, 0), (Units{RC_OK, {0, 9, 9, 9}, {1, 9, 9, 9}}));
    EXPECT_EQ(read_units(machine, 1), (Units{RC_OK, {0, 2, 0, 9}, {1, 2, 1, 9}}));
    EXPECT_EQ(read_units(machine, 2), (Units{RC_OK, {0, 2, 0, 9}, {0, 2, 0, 9}}));
    for (i16 kind : {3, 4}) EXPECT_EQ(read_units(machine, kind), (Units{RC_OK, {3, 9, 9, 9}, {3, 9, 9, 9}}));
    machine.controller.set<u32>(40, 20, 1);
    EXPECT_EQ(read_units(machine, 3).programs[0], 4);
    for (i16 kind : {-1, 5}) EXPECT_EQ(read_units(machine, kind).result, RC_ATTRIBUTE);
}
