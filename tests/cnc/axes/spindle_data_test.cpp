#include "cnc/axes/spindle_data.h"

#include <vector>

#include <kalep/axis_data.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

struct Spindles {
    i16 result;
    std::vector<ValuePair> values;
    std::vector<u16> words;
    bool operator==(const Spindles&) const = default;
};

constexpr u32 MAX_SPINDLES_HERE = 8;

Spindles read_spindles(Machine& machine, i16 kind, i16 spindle, u32 room = MAX_SPINDLES_HERE)
{
    Spindles read{.values = std::vector<ValuePair>(room, {7, 7}), .words = std::vector<u16>(room, 7)};
    u32 count = 0;
    read.result = read_spindle_data(machine.record(), kind, spindle, read.values, read.words, count);
    read.values.resize(count);
    read.words.resize(count);
    return read;
}

} // namespace

TEST(SpindleData, AreReadFromTheirTables)
{
    Machine machine;
    // Each for the first spindle; the second one belongs to the other path.
    machine.controller.set<i32>(36, 0, 100, 101, 102);
    machine.controller.set<i32>(9, 0, 103, 3);
    machine.controller.set<i32>(48, 0, 104);
    machine.controller.set<i32>(50, 0, 105, 107);
    machine.controller.set<i32>(49, 0, 106);
    machine.controller.set<i32>(283, 0, 0x50005, 108, 109, 110);
    machine.controller.set<i32>(327, 0, 111, 0, 0x0102);
    machine.controller.set<i32>(335, 0, 112, 12);
    for (i16 kind = 0; kind < 13; ++kind) {
        SCOPED_TRACE(kind);
        const i32 decimals = kind == 3 ? 3 : kind == 12 ? 12 : 0;
        const u16 word = kind >= 8 && kind <= 10 ? 5 : 0;
        const Spindles expected{RC_OK, {{100 + kind, decimals}}, {word}};
        EXPECT_EQ(read_spindles(machine, kind, 0), expected); // the path's active one
        if (kind == 11) {
            for (i16 spindle : {1, -1}) EXPECT_EQ(read_spindles(machine, kind, spindle).result, RC_ATTRIBUTE);
            continue;
        }
        EXPECT_EQ(read_spindles(machine, kind, 1), expected);
        const Spindles all = read_spindles(machine, kind, -1);
        ASSERT_EQ(all.values.size(), MAX_SPINDLES_HERE);
        EXPECT_EQ(all.values[0], expected.values[0]);
        EXPECT_EQ(all.values[1], (ValuePair{0, 0})); // of the other path
    }

    machine.controller.set<u8>(327, 8, 2, 0); // commanded elsewhere?
    EXPECT_EQ(read_spindles(machine, 11, 0).values[0].value, 111);
    machine.controller.set<u32>(327, 4, 1);
    EXPECT_EQ(read_spindles(machine, 11, 0).values[0].value, -1);
}

TEST(SpindleData, AreRefusedForWrongArguments)
{
    Machine machine;
    machine.controller.set<i32>(48, 0, 1);
    const struct {
        i16 kind, spindle;
        u32 room;
        i16 result;
    } cases[] = {
        {13, 1, 8, RC_ATTRIBUTE}, {-1, 1, 8, RC_ATTRIBUTE}, {4, 9, 8, RC_NUMBER},  {4, -2, 8, RC_NUMBER},
        {4, -1, 7, RC_LENGTH},    {4, 1, 0, RC_LENGTH},     {6, 1, 8, RC_UNKNOWN}, // its table is missing
    };
    for (const auto& [kind, spindle, room, result] : cases)
        EXPECT_EQ(read_spindles(machine, kind, spindle, room).result, result) << kind << ' ' << spindle;
    machine.controller.set<u32>(40, 28, -1); // no spindle is active
    EXPECT_EQ(read_spindles(machine, 4, 0).result, RC_ATTRIBUTE);
}

TEST(SpindleExports, ShowThePathsSpindles)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const u16 handle = machine.handle();
    machine.controller.set<i32>(36, 0, 70000, 101, 102);
    machine.controller.set<i32>(9, 0, 70003, 3);
    SpindleValuesRecord values;
    SpindleSpeedsRecord speeds;
    const struct {
        i16(KALEP_CALL* call)(u16, i16, SpindleValuesRecord*);
        u16 value;
    } exports[] = {{cnc_rdspload, 70000 & 0xFFFF}, {cnc_rdspmaxrpm, 101}, {cnc_rdspgear, 102}};
    for (const auto& [call, value] : exports)
        for (const i16 spindle : {-1, 0, 1}) {
            values = {.reserved = 7, .data = {7, 7}};
            EXPECT_EQ(call(handle, spindle, &values), RC_OK);
            EXPECT_EQ(values.spindle, spindle);
            EXPECT_EQ(values.reserved, 7);
            EXPECT_EQ(values.data[0], value);
            EXPECT_EQ(values.data[1], 7);
        }
    EXPECT_EQ(cnc_acts2(handle, 1, &speeds), RC_OK);
    EXPECT_EQ(speeds.data[0], 70003);
    EXPECT_EQ(cnc_acts2(handle, 2, &speeds), RC_NUMBER);
    EXPECT_EQ(cnc_acts2(handle, -2, &speeds), RC_NUMBER);

    u16 spindle = 7, path = 7;
    EXPECT_EQ(cnc_rdactspdl(handle, &spindle, &path), RC_OK);
    EXPECT_EQ(spindle, 0);
    EXPECT_EQ(path, 0);
    machine.controller.set<u32>(40, 28, -1); // none is selected
    EXPECT_EQ(cnc_rdactspdl(handle, &spindle, &path), RC_CNC_CODE_9);
    machine.controller.set<u32>(40, 16, 0); // nor is there one
    EXPECT_EQ(cnc_rdspload(handle, -1, &values), RC_NO_OPTION);
    record.call.capability = 0;
    EXPECT_EQ(cnc_rdactspdl(handle, &spindle, &path), RC_NO_OPTION);
}
