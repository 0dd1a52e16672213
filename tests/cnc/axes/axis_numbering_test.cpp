#include "cnc/axes/axis_numbering.h"

#include <vector>

#include <kalep/kalep.h>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

// The axes of both paths take turns in the controller, and the alternative numbering turns path 1 around.
void number_axes(Machine& machine)
{
    machine.controller.set<i32>(41, 0, 0, 2, 4);
    machine.controller.set<i32>(41, 4 * 32, 1, 3);
    machine.controller.set<i32>(264, 0, 4, 2, 0, 3, -1);
    machine.controller.set<i32>(264, 4 * 32, 1, -1);
    machine.controller.set<i32>(265, 0, 4, 1);
}

} // namespace

TEST(AxisCounts, OfThePathAndTheController)
{
    Machine machine;
    machine.controller.set<u32>(40, 8, 3, 2, 4); // axes, servo axes, spindles
    machine.controller.set<u32>(91, 0, 6);       // spindles, counted by another table
    machine.controller.set<u32>(0, 52, 7);       // of the controller
    machine.controller.set<i32>(265, 0, 9);
    const struct {
        i16 type;
        i16 of_path, alternative; // cnc_axisnum
        i16 of_path2, of_controller;
    } cases[] = {{0, 3, 9, 3, 5}, {1, 4, 4, 6, 7}, {2, 2, 9, -1, -1}, {3, 1, 1, -1, -1}, {4, -1, -1, -1, -1}};
    const auto answer = [](i16 result, u16 number) { return result == RC_OK ? number : -1; };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.type);
        u16 number = 0;
        i16 result = cnc_axisnum(machine.handle(), c.type, &number);
        EXPECT_EQ(answer(result, number), c.of_path);
        result = cnc_axisnum2(machine.handle(), c.type, 0, &number);
        EXPECT_EQ(answer(result, number), c.of_path2);
        EXPECT_TRUE(c.of_path2 >= 0 || result == RC_ATTRIBUTE);
        result = cnc_axisnum2(machine.handle(), c.type, 1, &number);
        EXPECT_EQ(answer(result, number), c.of_controller);
        machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;
        result = cnc_axisnum(machine.handle(), c.type, &number);
        EXPECT_EQ(answer(result, number), c.alternative);
        machine.record().options[LIBOPT_ALT_AXIS_MODE] = 0;
    }
    u16 number = 7;
    EXPECT_EQ(cnc_axisnum(machine.handle(), 4, &number), RC_ATTRIBUTE);
    EXPECT_EQ(number, 7);
    machine.controller.set<i32>(40, 28, -1);
    EXPECT_EQ(cnc_axisnum(machine.handle(), 3, &number), RC_OK);
    EXPECT_EQ(number, 0) << "no active spindle";
    machine.controller.set<i32>(40, 8, 4000);
    EXPECT_EQ(cnc_axisnum(machine.handle(), 0, &number), RC_OK);
    EXPECT_EQ(number, MAX_AXES);
}

TEST(AxisNumbers, OfPathsAndTheController)
{
    Machine machine;
    number_axes(machine);
    using Words = std::vector<u16>;
    const struct {
        i16 numbering, path; // 0: the controller's axes
        i16 axis, room;
        i16 result, count;
        Words words;
    } cases[] = {
        {1, 0, -1, 5, RC_OK, 5, {1, 1, 2, 1, 1, 2, 2, 2, 1, 3}},
        {0, 0, -1, 5, RC_OK, 5, {1, 3, 2, 1, 1, 2, 1, 4, 1, 1}},
        {1, 0, 5, 1, RC_OK, 1, {1, 3}},
        {1, 0, -1, 4, RC_LENGTH, 0, {}},
        {1, 0, 6, 5, RC_ATTRIBUTE, 0, {}},
        {1, 0, 0, 5, RC_ATTRIBUTE, 0, {}},
        {2, 0, 1, 5, RC_NUMBER, 5, {}},
        {1, 1, -1, 5, RC_OK, 3, {1, 3, 5}},
        {1, 2, -1, 2, RC_OK, 2, {2, 4}},
        {0, 1, -1, 4, RC_OK, 4, {5, 3, 1, 4}},
        {0, 1, 3, 1, RC_OK, 1, {1}},
        {0, 1, -1, 3, RC_LENGTH, 0, {}},
        {0, 1, 1, 0, RC_LENGTH, 0, {}},
        {1, 1, 4, 5, RC_ATTRIBUTE, 0, {}},
        {1, 3, 1, 5, RC_PATH, 0, {}},
        {1, -1, 1, 5, RC_PATH, 0, {}},
        {-1, 1, 1, 5, RC_NUMBER, 5, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.numbering << ", " << c.path << ", " << c.axis << ", " << c.room);
        i16 count = c.room;
        Words words(10, 99);
        const i16 result =
            c.path == 0 ? cnc_rdrelaxis(machine.handle(), c.numbering, c.axis, &count, words.data())
                        : cnc_rdabsaxis(machine.handle(), c.numbering, c.path, c.axis, &count, words.data());
        EXPECT_EQ(result, c.result);
        EXPECT_EQ(count, c.count);
        Words expected = c.words;
        expected.resize(10, 99);
        EXPECT_EQ(words, expected);
    }
}

TEST(AxisNumbers, OfTheThirdPath)
{
    Machine machine({.paths = 3});
    u16 words[10];
    i16 count = 5;
    EXPECT_EQ(cnc_rdabsaxis(machine.handle(), 1, 3, -1, &count, words), RC_OK);
    EXPECT_EQ(std::vector(words, words + count), (std::vector<u16>{6, 7}));
    count = 1;
    EXPECT_EQ(cnc_rdrelaxis(machine.handle(), 1, 7, &count, words), RC_OK);
    EXPECT_EQ(std::vector(words, words + 2), (std::vector<u16>{3, 2}));
}

TEST(AxisNumbers, EndWhereTheyCannotBeRead)
{
    Machine machine;
    u16 words[10];
    i16 count = 5;
    EXPECT_EQ(cnc_rdabsaxis(machine.handle(), 0, 1, -1, &count, words), RC_NOT_AVAILABLE)
        << "no such numbering";
    count = 5;
    EXPECT_EQ(cnc_rdrelaxis(machine.handle(), 0, -1, &count, words), RC_UNKNOWN);
    EXPECT_EQ(count, 0);

    number_axes(machine);
    machine.controller.set<i32>(41, 4 * 32, 1, -1); // the fourth axis belongs to no path
    count = 5;
    EXPECT_EQ(cnc_rdrelaxis(machine.handle(), 1, -1, &count, words), RC_UNKNOWN);
    EXPECT_EQ(count, 3);

    machine.record().call.capability = 0;
    EXPECT_EQ(cnc_rdrelaxis(machine.handle(), 1, -1, &count, words), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdabsaxis(machine.handle(), 1, 1, -1, &count, words), RC_NO_OPTION);
}

} // namespace kalep
