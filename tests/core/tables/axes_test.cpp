#include "core/tables/axes.h"

#include "core/node_work_area.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

// The simulator's first path has the axes 0 to 2 and spindle 0, its second path the axes 3 and 4 and
// spindle 1.
constexpr u32 SYSTEM_TABLE = 0, CONFIGURATION = 40, AXES = 41, SPINDLES = 42, SPINDLE_COUNTS = 91;
constexpr u32 OTHER_COUNTS = 265, OTHER_AXES = 264;
constexpr u32 ROW = 4 * 32; // of a path in the maps of axes
constexpr i32 UNTOUCHED = 77;

// In their other numbering the axes change places: the first path has 4, 3 and 2, the second 1 and 0.
void number_axes_anew(simulator::Controller& controller)
{
    controller.set<i32>(OTHER_COUNTS, 0, 3, 2);
    for (u32 place = 0; place < 2 * ROW; place += 4) controller.set<i32>(OTHER_AXES, place, -1);
    controller.set<i32>(OTHER_AXES, 0, 4, 3, 2);
    controller.set<i32>(OTHER_AXES, ROW, 1, 0);
}

TEST(Axes, AnIndexMustBeBelowTheCountOfItsPath)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(CONFIGURATION, 56 + 8, 2, 1, 3); // axes, servos and spindles of path 2
    using Check = i32 (*)(HandleRecord&, u32, i32);
    const struct {
        Check check;
        i32 count;
    } cases[] = {
        {check_axis_index, 2},
        {check_servo_index, 1},
        {[](HandleRecord& r, u32 path, i32 index) { return check_spindle_index(r, path, index); }, 3},
        {check_axis_index_alt, 2},
    };
    EXPECT_EQ(check_axis_index_alt(record, 1, 0), TABLE_ABSENT);
    number_axes_anew(machine.controller);
    for (const auto& [check, count] : cases) {
        EXPECT_EQ(check(record, 1, -1), INDEX_OUT_OF_RANGE);
        EXPECT_EQ(check(record, 1, 0), 0);
        EXPECT_EQ(check(record, 1, count - 1), 0);
        EXPECT_EQ(check(record, 1, count), INDEX_OUT_OF_RANGE);
    }
    EXPECT_EQ(check_spindle_index(record, -1, 0), INDEX_OUT_OF_RANGE);
}

TEST(Axes, MaximaStayWithinWhatTheLibraryHolds)
{
    const struct {
        i32 axes, spindles;
        i32 max_axes, max_spindles;
    } cases[] = {{0, 0, 32, 8}, {-5, -5, 32, 8}, {48, 14, 48, 14}, {96, 32, 96, 32}, {1000000, 33, 96, 32}};
    Machine machine;
    HandleRecord& record = machine.record();
    SystemWords& kept = record.node_work_area->system;
    for (const auto& expected : cases) {
        machine.controller.set<i32>(SYSTEM_TABLE, 4, expected.axes);
        machine.controller.set<i32>(166, 20, expected.spindles);
        kept.cached_max_axes_raw = kept.cached_max_spindles_raw = -1;
        EXPECT_EQ(max_axes_of_node(record), expected.max_axes);
        EXPECT_EQ(max_spindles_of_node(record), expected.max_spindles);
    }
}

TEST(Axes, APathsAxisIsOneOfTheController)
{
    Machine machine;
    HandleRecord& record = machine.record();
    number_axes_anew(machine.controller);
    machine.controller.set<u32>(CONFIGURATION, 56 + 12, 1); // servo axes of path 2
    const struct {
        u32 path;
        i32 index;
        i32 result, standard, alternative; // the axis, or what looking it up answers
    } cases[] = {
        {0, 0, 0, 0, 4},
        {1, 1, 0, 4, 0},
        {1, 2, INDEX_OUT_OF_RANGE, UNTOUCHED, UNTOUCHED},
        {0, 31, INDEX_OUT_OF_RANGE, UNTOUCHED, UNTOUCHED},
        {0, 32, INDEX_OUT_OF_RANGE, UNTOUCHED, UNTOUCHED},
        {1, -1, INDEX_OUT_OF_RANGE, UNTOUCHED, UNTOUCHED},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << expected.path << ' ' << expected.index);
        i32 axis = UNTOUCHED, other = UNTOUCHED, checked = UNTOUCHED;
        EXPECT_EQ(axis_map_lookup(record, expected.path, expected.index, AxisNumbering::standard, axis),
                  expected.result);
        EXPECT_EQ(axis_map_lookup(record, expected.path, expected.index, AxisNumbering::alternative, other),
                  expected.result);
        EXPECT_EQ(map_path_axis(record, expected.path, expected.index, checked), expected.result);
        EXPECT_EQ(axis, expected.standard);
        EXPECT_EQ(other, expected.alternative);
        EXPECT_EQ(checked, expected.standard);
    }

    i32 servo = UNTOUCHED;
    EXPECT_EQ(map_path_servo(record, 1, 1, servo), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(map_path_servo(record, 1, 0, servo), 0);
    EXPECT_EQ(servo, 3);
}

TEST(Axes, NumbersBeyondTheHighestAreNone)
{
    Machine machine;
    HandleRecord& record = machine.record();
    i32 number = UNTOUCHED;
    machine.controller.set<i32>(AXES, 0, 96);
    machine.controller.set<i32>(SPINDLES, 0, 32);
    EXPECT_EQ(map_path_axis(record, 0, 0, number), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(map_path_spindle(record, 0, 0, number), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(number, UNTOUCHED);
}

TEST(Axes, AnAxisOfTheControllerIsFoundInItsPath)
{
    Machine machine;
    HandleRecord& record = machine.record();
    i32 path = UNTOUCHED, index = UNTOUCHED;
    EXPECT_EQ(axis_find_path(record, 3, AxisNumbering::alternative, path, index), TABLE_ABSENT);
    number_axes_anew(machine.controller);
    const struct {
        i32 axis;
        AxisNumbering numbering;
        i32 result, path, index;
    } cases[] = {
        {3, AxisNumbering::standard, 0, 1, 0},
        {3, AxisNumbering::alternative, 0, 0, 1},
        {5, AxisNumbering::standard, INDEX_OUT_OF_RANGE, UNTOUCHED, UNTOUCHED},
        {-1, AxisNumbering::standard, INDEX_OUT_OF_RANGE, UNTOUCHED, UNTOUCHED}, // marks free places
    };
    for (const auto& expected : cases) {
        path = index = UNTOUCHED;
        EXPECT_EQ(axis_find_path(record, expected.axis, expected.numbering, path, index), expected.result);
        EXPECT_EQ(path, expected.path);
        EXPECT_EQ(index, expected.index);
    }

    index = UNTOUCHED;
    EXPECT_EQ(axis_map_find(record, 0, 3, index), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(index, UNTOUCHED);
    EXPECT_EQ(axis_map_find(record, 1, 4, index), 0);
    EXPECT_EQ(index, 1);
}

TEST(Axes, AnIndexOfTheOtherNumberingLeadsToTheStandardOne)
{
    Machine machine;
    HandleRecord& record = machine.record();
    number_axes_anew(machine.controller);
    i32 path = UNTOUCHED, index = UNTOUCHED;
    EXPECT_EQ(axis_alt_to_path_index(record, 0, 3, path, index), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(path, UNTOUCHED);
    EXPECT_EQ(axis_alt_to_path_index(record, 0, 1, path, index), 0); // axis 3
    EXPECT_EQ(path, 1);
    EXPECT_EQ(index, 0);
}

TEST(Axes, ThePathCountIsHeldToTheRowsOfAMap)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(SYSTEM_TABLE, 32, 1000);
    machine.controller.set<i32>(AXES, 14 * ROW, 90);
    machine.controller.set<i32>(AXES, 15 * ROW, 91);
    i32 path, index;
    EXPECT_EQ(axis_find_path(record, 90, AxisNumbering::standard, path, index), 0);
    EXPECT_EQ(path, 14);
    EXPECT_EQ(axis_find_path(record, 91, AxisNumbering::standard, path, index), INDEX_OUT_OF_RANGE);
    machine.controller.set<i32>(SYSTEM_TABLE, 32, -1);
    EXPECT_EQ(axis_find_path(record, 0, AxisNumbering::standard, path, index), INDEX_OUT_OF_RANGE);
}

// ---- Spindles ----------------------------------------------------------------------------------------

TEST(Axes, AreReadUpToTheFirstThatIsNotThere)
{
    const struct {
        i32 most, end, code;
        i32 returned, calls;
    } cases[] = {
        {3, 9, 0, 3, 3},
        {3, 2, INDEX_OUT_OF_RANGE, 2, 3},
        {3, 0, INDEX_OUT_OF_RANGE, 0, 1},
        {3, 1, TABLE_ABSENT, TABLE_ABSENT, 2},
        {-1, 9, 0, 0, 0},
    };
    for (const auto& c : cases) {
        i32 calls = 0;
        EXPECT_EQ(read_existing(c.most, [&](i32 i) { return ++calls, i < c.end ? 0 : c.code; }), c.returned);
        EXPECT_EQ(calls, c.calls);
    }
}

TEST(Spindles, APathsSpindleIsOneOfTheController)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(CONFIGURATION, 16, 2);    // the first path has two, the second of them unused
    machine.controller.set<u32>(CONFIGURATION, 28, 0, 1); // it has selected the first of path 2
    const struct {
        u32 path;
        i32 index;
        i32 result, spindle;
    } cases[] = {
        {0, 0, 0, 0},
        {1, 0, 0, 1},
        {0, -1, 0, 1},
        {0, 1, INDEX_OUT_OF_RANGE, UNTOUCHED},
        {1, 1, INDEX_OUT_OF_RANGE, UNTOUCHED},
        {1, -2, INDEX_OUT_OF_RANGE, UNTOUCHED},
    };
    for (const auto& expected : cases) {
        i32 spindle = UNTOUCHED;
        EXPECT_EQ(map_path_spindle(record, expected.path, expected.index, spindle), expected.result);
        EXPECT_EQ(spindle, expected.spindle) << expected.path << ' ' << expected.index;
    }
}

TEST(Spindles, ASpindleOfTheControllerIsFoundInItsPath)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<i32>(SPINDLES, 4 * 8 + 4, 5); // of path 2, but beyond its count
    const struct {
        i32 spindle;
        i32 result, path, index;
    } cases[] = {{0, 0, 0, 0}, {1, 0, 1, 0}, {5, INDEX_OUT_OF_RANGE, UNTOUCHED, UNTOUCHED}};
    for (const auto& expected : cases) {
        i32 path = UNTOUCHED, index = UNTOUCHED;
        EXPECT_EQ(spindle_find_path(record, expected.spindle, path, index), expected.result);
        EXPECT_EQ(path, expected.path);
        EXPECT_EQ(index, expected.index);
    }
    i32 path, index;
    machine.controller.set<i32>(SPINDLE_COUNTS, 4, 2);
    EXPECT_EQ(spindle_find_path(record, 5, path, index), 0);
    EXPECT_EQ(index, 1);
    machine.controller.set<i32>(SPINDLE_COUNTS, 4, 1000000);
    EXPECT_EQ(spindle_find_path(record, 99, path, index), INDEX_OUT_OF_RANGE);
}

} // namespace

} // namespace kalep
