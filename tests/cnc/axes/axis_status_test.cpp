#include "cnc/axes/axis_status.h"

#include <vector>

#include <kalep/axis_data.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 PATH_STATUS = 1, PATHS = 40, SCALES = 65;
constexpr u32 BIT_15 = 0x8000;

constexpr auto AXES = AxisStatusKind::axes, SPINDLES = AxisStatusKind::spindles;

} // namespace

TEST(AxisStatus, TellsWhatAnAxisShows)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        double display; // parameter 3115
        i32 mode, hides_marked;
        u32 scale_word, status;
    } cases[] = {
        {0, 1, 0, 0, 7},
        {0, 0, 0, 0, 7},
        {0, 2, 0, 0, 7},
        {0, 3, 0, 0, 3},
        {0, -1, 0, 0, 3},
        {2, 1, 0, 0, 1},
        {1, 1, 0, 0, 0},
        {3, 1, 0, 0, 0},
        {0, 1, 0, BIT_15, 7},
        {0, 1, 1, BIT_15, 0},
        {2, 1, 1, BIT_15, 0},
        {0, 1, 1, 0, 7},
        {0, 3, 0, 1u << 22 | 1, 1u << 26 | 16 | 3},
    };
    for (const auto& c : cases) {
        machine.controller.set_parameters({{3115, simulator::BIT | simulator::PER_AXIS, {0, c.display, 0}}});
        machine.controller.set<i32>(PATH_STATUS, 12, c.mode);
        machine.controller.set<u32>(SCALES, 4, c.scale_word);
        record.options[OPTION_HIDE_MARKED_AXES] = c.hides_marked;
        u32 word = 77, count;
        EXPECT_EQ(read_axis_status(record, AXES, 2, {&word, 1}, count), RC_OK);
        EXPECT_EQ(word, c.status) << c.display << ", mode " << c.mode << ", " << c.scale_word;
    }
}

TEST(AxisStatus, ChecksItsArguments)
{
    Machine machine;
    const std::vector<u32> three{7, 7, 7, 0}, one{3, 0};
    const struct {
        AxisStatusKind kind;
        i16 number;
        std::size_t room;
        i16 result;
        u32 count;
        std::vector<u32> words; // the first ones
    } cases[] = {
        {AXES, -1, 32, RC_OK, 32, three},
        {AxisStatusKind::axes2, -1, 32, RC_OK, 32, three},
        {AXES, 3, 1, RC_OK, 1, {7}},
        {AXES, 4, 1, RC_OK, 1, {0}},
        {AXES, 1, 0, RC_LENGTH, 0, {}},
        {AXES, -1, 31, RC_LENGTH, 0, {}},
        {AXES, 0, 32, RC_ATTRIBUTE, 0, {}},
        {AXES, 33, 32, RC_ATTRIBUTE, 0, {}},
        {SPINDLES, -1, 8, RC_OK, 8, one},
        {SPINDLES, 0, 1, RC_OK, 1, {3}},
        {SPINDLES, 1, 1, RC_OK, 1, {3}},
        {SPINDLES, 2, 1, RC_OK, 1, {0}},
        {SPINDLES, -1, 7, RC_LENGTH, 0, {}},
        {SPINDLES, 0, 0, RC_LENGTH, 0, {}},
        {SPINDLES, 9, 8, RC_ATTRIBUTE, 0, {}},
        {SPINDLES, -2, 8, RC_ATTRIBUTE, 0, {}},
        {static_cast<AxisStatusKind>(3), 1, 8, RC_ATTRIBUTE, 0, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "kind " << static_cast<i16>(c.kind) << ", " << c.number);
        std::vector<u32> words(32, 77);
        u32 count = 0;
        EXPECT_EQ(read_axis_status(machine.record(), c.kind, c.number, std::span(words).first(c.room), count),
                  c.result);
        EXPECT_EQ(c.result == RC_OK ? count : 0, c.count);
        words.resize(c.words.size());
        EXPECT_EQ(words, c.words);
    }
    machine.controller.set<i32>(PATHS, 28, -1); // no spindle is selected
    u32 word, count;
    EXPECT_EQ(read_axis_status(machine.record(), SPINDLES, 0, {&word, 1}, count), RC_ATTRIBUTE);
    machine.controller.set_parameters({});
    EXPECT_EQ(read_axis_status(machine.record(), AXES, 1, {&word, 1}, count), RC_UNKNOWN);
}

TEST(AxisStatus, OfTheBackgroundFillsTheRoomOrAllAxes)
{
    constexpr u32 BACKGROUND = 178;
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.remove_table(BACKGROUND);
    i16 two = 2;
    u32 none[2];
    machine.expect(cnc_rdaxisstatus_bg(handle, &two, none), "", RC_NO_OPTION);
    EXPECT_EQ(two, 2);

    machine.controller.set<u32>(BACKGROUND, 0, 5, 6, 7);
    const struct {
        i16 room, result, count;
        std::vector<u32> words;
    } cases[] = {
        {0, RC_LENGTH, 0, {77, 77, 77, 77}},
        {2, RC_OK, 2, {5, 6, 77, 77}},
        {40, RC_OK, 3, {5, 6, 7, 77}},
    };
    for (const auto& c : cases) {
        std::vector<u32> words(40, 77);
        i16 count = c.room;
        machine.expect(cnc_rdaxisstatus_bg(handle, &count, words.data()), "", c.result);
        EXPECT_EQ(count, c.count);
        words.resize(4);
        EXPECT_EQ(words, c.words);
    }
}
