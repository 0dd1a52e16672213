#include "cnc/axes/positions.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// Symbols of kernel tables.
constexpr u32 UNITS = 2, PATHS = 40, SCALES = 65, SEQ = 148, MODES = 153, FLAGS = 178;
constexpr u32 HALVES_28 = 1u << 28, DOUBLES_29 = 1u << 29, DOUBLES_31 = 1u << 31;

constexpr u32 MAX_AXES_HERE = 32;
constexpr u8 DOUBLES = 1, TENFOLD = 2; // modes

void set_pairs(Machine& machine, u32 symbol, const std::vector<ValuePair>& pairs)
{
    for (u32 axis = 0; axis < pairs.size(); ++axis)
        machine.controller.set<i32>(symbol, 8 * axis, pairs[axis].value, pairs[axis].decimals);
}

// The kernel writes all that the path's bytes tell of, except what one of them tells of.
void set_busy_except(Machine& machine, u32 seq)
{
    for (u32 byte = 0; byte < 32; ++byte) machine.controller.set<u8>(SEQ, byte, byte == seq ? 2 : 1);
}

struct Read {
    i16 result;
    std::vector<ValuePair> positions;
    u8 status;
};

using Reader = i16(HandleRecord&, i16 kind, i16 axis, std::span<ValuePair>, u32& count, u8& status);

Read read(Machine& machine, Reader* reader, i16 kind, i16 axis)
{
    Read read{.positions = std::vector<ValuePair>(MAX_AXES_HERE, {77, 77}), .status = 77};
    u32 count = 0;
    read.result = reader(machine.record(), kind, axis, read.positions, count, read.status);
    read.positions.resize(read.result == RC_OK ? count : 0);
    return read;
}

Read read(Machine& machine, i16 kind, i16 axis = ALL_AXES)
{
    return read(machine, read_positions_ex, kind, axis);
}

} // namespace

// ---- Every kind, by the table that it is read from ---------------------------------------------------

namespace
{

enum Layout { LIKE_MODE, ALWAYS_PAIRS };

struct KindsOfTable {
    u32 symbol;
    std::vector<i16> kinds, scaled_kinds;
    Layout layout = LIKE_MODE;
};

const std::vector<KindsOfTable> KINDS = {
    {4, {2, 6}, {27}},
    {5, {0, 4}, {24}},
    {6, {1, 5}, {26}},
    {7, {3, 7}, {29}},
    {10, {9}, {}},
    {11, {10}, {}},
    {12, {13}, {}},
    {13, {14}, {}},
    {15, {15}, {}, ALWAYS_PAIRS},
    {16, {16}, {}, ALWAYS_PAIRS},
    {18, {11, 12}, {}},
    {22, {37}, {}},
    {39, {22}, {}, ALWAYS_PAIRS},
    {51, {8}, {}},
    {74, {18}, {28}},
    {75, {17}, {25}},
    {151, {23}, {}, ALWAYS_PAIRS},
    {173, {30}, {31}, ALWAYS_PAIRS},
    {222, {38}, {}, ALWAYS_PAIRS},
    {223, {39}, {}, ALWAYS_PAIRS},
    {294, {41, 42}, {44}},
    {295, {43}, {45}},
    {318, {46}, {}, ALWAYS_PAIRS},
};
const std::vector<KindsOfTable> BASIC_KINDS = {
    {5, {0, 4}, {24}},
    {7, {3, 7}, {29}},
    {39, {22}, {}, ALWAYS_PAIRS},
    {151, {23}, {}, ALWAYS_PAIRS},
    {267, {40}, {}, ALWAYS_PAIRS},
    {294, {41, 42}, {44}},
};

const i32 PATH_AXES[][3] = {{0, 1, 2}, {4, 2, 1}}; // of the controller, by numbering

// Odd, so that halving rounds, and of either sign.
i32 raw_value(u32 symbol, i32 node_axis)
{
    const i32 value = 1000 * symbol + 2 * node_axis + 1;
    return node_axis % 2 ? -value : value;
}
i32 pair_decimals(u32 symbol)
{
    return symbol % 7;
}

void fill_tables(Machine& machine, const std::vector<KindsOfTable>& tables, bool doubles)
{
    for (const KindsOfTable& table : tables)
        for (i32 axis = 0; axis < 5; ++axis) {
            const i32 value = raw_value(table.symbol, axis);
            if (doubles && table.layout == LIKE_MODE)
                machine.controller.set<f64>(table.symbol, 8 * axis, value + std::copysign(0.75, value));
            else
                machine.controller.set<i32>(table.symbol, 8 * axis, value, pair_decimals(table.symbol));
        }
}

// Tables 6 and 173 have decimal places and scales of their own.
ValuePair expected_position(const KindsOfTable& table, bool scaled, bool doubles, i32 node_axis)
{
    const bool machine = table.symbol == 6 || table.symbol == 173;
    const i32 raw = raw_value(table.symbol, node_axis);
    const i32 value = !scaled ? raw : machine ? 2 * raw : static_cast<i32>(std::floor(raw / 2.0));
    if (!doubles || table.layout == ALWAYS_PAIRS) return {value, pair_decimals(table.symbol)};
    return {value, node_axis == 2 ? 4 : machine ? 3 : 4};
}

} // namespace

TEST(PositionKinds, AreReadFromTheirTables)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.options[OPTION_UNSCALED_POSITIONS] = 1; // the kinds as they are
    machine.controller.set<i32>(264, 0, 4, 2, 1, -1);
    machine.controller.set<u32>(UNITS, 0, 0x10, 0x10, 0x21, 0x10, 0x10);
    for (u32 axis = 0; axis < 5; ++axis)
        machine.controller.set<u32>(SCALES, 4 * axis, HALVES_28 | DOUBLES_31);

    const struct {
        Reader* reader;
        const std::vector<KindsOfTable>& tables;
    } readers[] = {{read_positions_ex, KINDS}, {read_positions_basic, BASIC_KINDS}};
    for (const auto& [reader, tables] : readers)
        for (const bool doubles : {false, true})
            for (const i32 alternative : {0, 1}) {
                machine.controller.set<u8>(MODES, 5, doubles);
                fill_tables(machine, tables, doubles);
                record.options[LIBOPT_ALT_AXIS_MODE] = alternative;
                for (i16 kind = -1; kind <= 47; ++kind) {
                    SCOPED_TRACE(testing::Message()
                                 << "kind " << kind << (reader == read_positions_ex ? "" : ", basic")
                                 << (doubles ? ", doubles" : "") << (alternative ? ", alternative" : ""));
                    // One more decimal place; kind 12 converts when the machine's flag is another.
                    machine.controller.set<u32>(PATHS, 20, 1, kind == 12);
                    const auto has_kind = [&](const std::vector<i16>& kinds) {
                        return std::ranges::count(kinds, kind) > 0;
                    };
                    const auto table = std::ranges::find_if(tables, [&](const KindsOfTable& t) {
                        return has_kind(t.kinds) || has_kind(t.scaled_kinds);
                    });
                    const Read all = read(machine, reader, kind, ALL_AXES),
                               second = read(machine, reader, kind, 2);
                    if (table == tables.end()) {
                        EXPECT_EQ(all.result, RC_NUMBER);
                        EXPECT_EQ(second.result, RC_NUMBER);
                        continue;
                    }
                    ASSERT_EQ(all.result, RC_OK);
                    ASSERT_EQ(second.result, RC_OK);
                    ASSERT_EQ(all.positions.size(), MAX_AXES_HERE);
                    ASSERT_EQ(second.positions.size(), 1u);
                    const i32* const axes = PATH_AXES[alternative];
                    const bool scaled = has_kind(table->scaled_kinds);
                    for (i32 i = 0; i < 3; ++i)
                        EXPECT_EQ(all.positions[i], expected_position(*table, scaled, doubles, axes[i])) << i;
                    EXPECT_EQ(all.positions[3], (ValuePair{0, 0})); // the path has no fourth axis
                    EXPECT_EQ(second.positions[0], all.positions[1]);
                }
            }
}

TEST(PositionKinds, ChangeWithOptions)
{
    Machine machine;
    HandleRecord& record = machine.record();
    fill_tables(machine, KINDS, false);
    for (u32 axis = 0; axis < 5; ++axis)
        machine.controller.set<u32>(SCALES, 4 * axis, HALVES_28 | DOUBLES_31);
    const struct {
        i32 unscaled, others;
        std::map<i16, i16> becomes; // all others stay
    } cases[] = {
        {1, 0, {}},
        {1, 1, {{0, 41}, {4, 42}, {17, 43}, {24, 44}, {25, 45}}},
        {0, 0, {{0, 24}, {4, 24}, {1, 26}, {5, 26}, {2, 27}, {6, 27}, {3, 29}, {7, 29}, {17, 25}, {18, 28}}},
        {0,
         1,
         {{0, 44},
          {4, 44},
          {1, 26},
          {5, 26},
          {2, 27},
          {6, 27},
          {3, 29},
          {7, 29},
          {17, 45},
          {18, 28},
          {24, 44},
          {25, 45}}},
    };
    for (const auto& c : cases)
        for (i16 kind = 0; kind <= 46; ++kind) {
            record.options[OPTION_UNSCALED_POSITIONS] = c.unscaled;
            record.options[OPTION_OTHER_ABSOLUTES] = c.others;
            const Read got = read(machine, kind);
            const auto other = c.becomes.find(kind);
            record.options[OPTION_UNSCALED_POSITIONS] = 1;
            record.options[OPTION_OTHER_ABSOLUTES] = 0;
            const Read expected = read(machine, other == c.becomes.end() ? kind : other->second);
            EXPECT_EQ(got.result, expected.result) << kind;
            EXPECT_EQ(got.positions, expected.positions) << kind << ", options " << c.unscaled << c.others;
        }
}

// ---- Values ------------------------------------------------------------------------------------------

TEST(Positions, DoublesBecomeWholeNumbers)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.options[OPTION_UNSCALED_POSITIONS] = 1;
    const struct {
        u8 modes;
        u32 unit, one_more;
        f64 stored;
        ValuePair shown;
    } cases[] = {
        {DOUBLES, 0x10, 0, -1234.9, {-1234, 3}},
        {DOUBLES, 0x10, 7, 5, {5, 4}},
        {DOUBLES, 0x11, 7, 5, {5, 3}},
        {DOUBLES, 0x41, 0, 12345, {12345, 6}},
        {DOUBLES | TENFOLD, 0x41, 0, 12345, {1234, 5}},
        {DOUBLES | TENFOLD, 0x41, 0, -12345, {-1234, 5}},
        {DOUBLES | TENFOLD, 0x31, 0, 12345, {12345, 5}},
        {DOUBLES, 0x10, 0, 1e12, {999999999, 3}},
        {DOUBLES, 0x10, 0, -1e12, {-999999999, 3}},
        {DOUBLES | TENFOLD, 0x41, 0, 9e9, {900000000, 5}},
        {DOUBLES, 0x10, 0, std::nan(""), {0, 3}},
    };
    for (const auto& c : cases) {
        machine.controller.set<u8>(MODES, 5, c.modes);
        machine.controller.set<u32>(UNITS, 0, c.unit);
        machine.controller.set<u32>(PATHS, 20, c.one_more);
        machine.controller.set<f64>(5, 0, c.stored);
        EXPECT_EQ(read(machine, POS_ABSOLUTE, 1).positions[0], c.shown) << c.stored << ", unit " << c.unit;
    }
}

TEST(Positions, AreConvertedBetweenInchAndMetric)
{
    Machine machine;
    const struct {
        u32 unit, a, b;
        ValuePair stored, shown;
    } cases[] = {
        {0x10, 1, 0, {1000, 3}, {2540, 2}},
        {0x10, 1, 0, {-1, 3}, {-3, 2}},
        {0x10, 1, 0, {0, 3}, {0, 2}},
        {0x10, 0, 1, {254, 3}, {100, 4}},
        {0x10, 0, 1, {-127, 3}, {-50, 4}},
        {0x10, 0, 1, {2, 3}, {1, 4}},
        {0x10, 1, 1, {1000, 3}, {1000, 3}},
        {0x10, 0, 0, {1000, 3}, {1000, 3}},
        {0x11, 1, 0, {1000, 3}, {1000, 3}},
        {0x10, 1, 0, {20000000, 3}, {50800000, 2}}, // the products need more than 32 bits
        {0x10, 0, 1, {-2000000000, 3}, {-787401575, 4}},
        {0x10, 1, 0, {2000000000, 3}, {INT32_MAX, 2}},
        {0x10, 1, 0, {-2000000000, 3}, {INT32_MIN, 2}},
    };
    for (const auto& c : cases) {
        set_pairs(machine, 18, {c.stored});
        machine.controller.set<u32>(UNITS, 0, c.unit);
        machine.controller.set<u32>(PATHS, 20, c.a, c.b);
        EXPECT_EQ(read(machine, 12, 1).positions[0], c.shown) << c.stored.value << ", unit " << c.unit;
        EXPECT_EQ(read(machine, 11, 1).positions[0], c.stored);
    }
    EXPECT_EQ(read(machine, 12).positions[3], (ValuePair{0, 0}));
}

TEST(Positions, ComeFromAnotherTableWhereTheAxisSaysSo)
{
    Machine machine;
    HandleRecord& record = machine.record();
    constexpr u32 OTHER = 1u << 22;
    set_pairs(machine, 6, {{11, 3}, {12, 3}, {13, 3}});
    machine.controller.set<u32>(SCALES, 0, 0, OTHER | DOUBLES_31, DOUBLES_31);
    record.options[OPTION_OTHER_MACHINE_POSITIONS] = 1;
    record.options[OPTION_UNSCALED_POSITIONS] = 1;
    EXPECT_EQ(read(machine, POS_MACHINE).result, RC_NO_OPTION); // without the other table

    set_pairs(machine, 173, {{21, 2}, {22, 2}, {23, 2}});
    const auto first_three = [&](i16 kind) {
        const Read all = read(machine, kind);
        return std::vector<ValuePair>(all.positions.begin(), all.positions.begin() + 3);
    };
    EXPECT_EQ(first_three(POS_MACHINE), (std::vector<ValuePair>{{11, 3}, {22, 2}, {13, 3}}));
    EXPECT_EQ(read(machine, POS_MACHINE, 2).positions[0], (ValuePair{22, 2}));
    record.options[OPTION_UNSCALED_POSITIONS] = 0;
    EXPECT_EQ(first_three(POS_MACHINE), (std::vector<ValuePair>{{11, 3}, {44, 2}, {26, 3}}));
    record.options[OPTION_OTHER_MACHINE_POSITIONS] = 0;
    EXPECT_EQ(first_three(POS_MACHINE), (std::vector<ValuePair>{{11, 3}, {24, 3}, {26, 3}}));
}

TEST(Positions, OfAllAxesAreOfOneMoment)
{
    Machine machine;
    machine.record().options[OPTION_POSITIONS_AT_ONCE] = 1;
    set_pairs(machine, 5, {{1, 3}, {1, 3}, {1, 3}});
    machine.controller.set<u8>(SEQ, 5, 3); // the kernel writes
    machine.at_next_sleep([&] {
        set_pairs(machine, 5, {{2, 3}, {2, 3}, {2, 3}});
        machine.controller.set<u8>(SEQ, 5, 4);
    });
    const Read all = read(machine, POS_ABSOLUTE);
    EXPECT_EQ(all.positions[0], (ValuePair{2, 3}));
    EXPECT_EQ(all.positions[2], (ValuePair{2, 3}));
    EXPECT_EQ(all.status, 0);

    machine.controller.set<u8>(SEQ, 5, 5);
    EXPECT_EQ(read(machine, POS_ABSOLUTE).result, RC_NO_OPTION); // the kernel never ends
    EXPECT_EQ(read(machine, POS_ABSOLUTE, 1).result, RC_OK);
    machine.record().options[OPTION_POSITIONS_AT_ONCE] = 0;
    EXPECT_EQ(read(machine, POS_ABSOLUTE).result, RC_OK);

    fill_tables(machine, BASIC_KINDS, false);
    const std::pair<i16, u32> seqs[] = {{0, 5},  {3, 6},  {4, 5},  {7, 6},  {22, 2}, {23, 3},
                                        {24, 5}, {29, 6}, {40, 3}, {41, 5}, {42, 5}, {44, 5}};
    for (const auto& [kind, seq] : seqs) {
        set_busy_except(machine, seq);
        const Read all = read(machine, read_positions_basic, kind, ALL_AXES);
        EXPECT_EQ(all.result, RC_OK) << kind;
        EXPECT_EQ(all.status, kind == POS_MACHINE_TYPE0 ? 1 : 0) << kind;
    }
}

TEST(Positions, OfTheMachineHaveAFallback)
{
    Machine machine;
    set_pairs(machine, 6, {{5, 3}});
    EXPECT_EQ(read(machine, POS_MACHINE_TYPE2, 1).positions[0], (ValuePair{5, 3}));
    machine.controller.set<u8>(MODES, 5, DOUBLES);
    machine.controller.set<f64>(6, 0, 7);
    EXPECT_EQ(read(machine, POS_MACHINE_TYPE2, 1).positions[0], (ValuePair{7, 3}));
    set_pairs(machine, 151, {{6, 3}});
    EXPECT_EQ(read(machine, POS_MACHINE_TYPE2, 1).positions[0], (ValuePair{6, 3}));
}

TEST(Positions, CheckTheirArguments)
{
    Machine machine;
    HandleRecord& record = machine.record();
    fill_tables(machine, KINDS, false);
    ValuePair positions[MAX_AXES_HERE];
    const struct {
        i16 kind, axis;
        std::size_t room;
        i16 result;
        u32 count;
    } cases[] = {
        {0, 1, 1, RC_OK, 1},           {0, 32, 1, RC_OK, 1},         {0, -1, 32, RC_OK, 32},
        {0, 1, 0, RC_LENGTH, 0},       {0, -1, 31, RC_LENGTH, 0},    {0, 0, 32, RC_ATTRIBUTE, 0},
        {0, 33, 32, RC_ATTRIBUTE, 0},  {0, -2, 32, RC_ATTRIBUTE, 0}, {47, 0, 32, RC_ATTRIBUTE, 0},
        {22, 33, 32, RC_ATTRIBUTE, 0},
    };
    for (const auto& c : cases) {
        u32 count = 0;
        EXPECT_EQ(read_positions(record, c.kind, c.axis, std::span(positions, c.room), count), c.result)
            << c.axis;
        EXPECT_EQ(count, c.count) << c.axis;
    }
}

TEST(BackgroundPositions, AreScaledByTheirAxes)
{
    Machine machine;
    HandleRecord& record = machine.record();
    constexpr u32 BIT_6 = 1u << 6, BIT_14 = 1u << 14;
    ValuePair position;
    u32 count;
    const auto read = [&](i16 kind) { return read_positions_bg(record, kind, 1, {&position, 1}, count); };
    EXPECT_EQ(read(POS_ABSOLUTE_BG), RC_NOT_AVAILABLE);
    EXPECT_EQ(read(POS_ABSOLUTE), RC_NUMBER);
    const struct {
        i32 unscaled;
        double parameter;
        i16 kind;
        u32 symbol, flags;
        bool halves;
        i32 shown; // of a 5
    } cases[] = {
        {0, 0, POS_ABSOLUTE_BG, 105, BIT_6, true, 2},   {0, 0, POS_ABSOLUTE_BG, 105, BIT_6, false, 10},
        {0, 0, POS_ABSOLUTE_BG, 105, ~BIT_6, true, 5},  {0, 4, POS_ABSOLUTE_BG, 105, BIT_6, true, 5},
        {1, 0, POS_ABSOLUTE_BG, 105, BIT_6, true, 5},   {0, 8, POS_RELATIVE_BG, 106, BIT_6, true, 2},
        {0, 4, POS_RELATIVE_BG, 106, BIT_6, true, 5},   {0, 8, POS_MACHINE_BG, 176, BIT_14, true, 2},
        {0, 8, POS_MACHINE_BG, 176, BIT_14, false, 10}, {0, 4, POS_MACHINE_BG, 176, BIT_14, true, 5},
        {0, 0, POS_ABSOLUTE_QGD, 125, 0, false, 2},     {1, 0, POS_ABSOLUTE_QGD, 125, 0, false, 5},
    };
    machine.controller.set<u32>(SCALES, 0, HALVES_28);
    for (const auto& c : cases) {
        record.options[OPTION_UNSCALED_POSITIONS] = c.unscaled;
        record.node_work_area->paths[0].halved_axes = c.halves;
        machine.controller.set_parameters({{3194, simulator::BIT, {c.parameter}}});
        machine.controller.set<u32>(FLAGS, 0, c.flags);
        set_pairs(machine, c.symbol, {{5, 3}});
        EXPECT_EQ(read(c.kind), RC_OK) << c.kind;
        EXPECT_EQ(position, (ValuePair{c.shown, 3})) << c.kind << ", parameter " << c.parameter;
    }
}

// ---- Doubles -----------------------------------------------------------------------------------------

TEST(DoublePositions, ComeFromTheirTables)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(PATHS, 20, 1, 0);
    machine.controller.set<u32>(SCALES, 0, 0, HALVES_28 | DOUBLES_31, DOUBLES_29 | 1u << 30);
    const u32 symbols[] = {5, 75, 6, 173, 151, 4, 74, 7, 18, 12, 13, 51, 10, 11, 22, 294, 295};
    const std::map<u32, u32> seqs = {{5, 5}, {151, 3}, {7, 6}, {294, 5}};
    for (u32 type = 0; type < std::size(symbols); ++type) {
        SCOPED_TRACE(type);
        const bool of_machine = symbols[type] == 6 || symbols[type] == 151 || symbols[type] == 173;
        DoublePosition positions[4] = {};
        u32 count = 0;
        const auto read = [&](i32 axis, Scaled scaled) {
            return read_axis_positions_f64(record, 0, type, axis, Consistent::yes, scaled, positions, count);
        };
        machine.controller.remove_table(symbols[type]);
        EXPECT_EQ(read(ALL_AXES, Scaled::no), TABLE_ABSENT);
        machine.controller.set<f64>(symbols[type], 0, 3e12, -7.5, 7);
        set_busy_except(machine, seqs.contains(symbols[type]) ? seqs.at(symbols[type]) : 0);

        EXPECT_EQ(read(ALL_AXES, Scaled::no), 0);
        EXPECT_EQ(count, 3u);
        EXPECT_EQ(positions[0].value, 3e12);
        EXPECT_EQ(positions[1].value, -7.5);
        EXPECT_EQ(positions[1].decimals, of_machine ? 3 : 4);
        EXPECT_EQ(read(ALL_AXES, Scaled::yes), 0);
        EXPECT_EQ(positions[1].value, of_machine ? -15 : -4);
        EXPECT_EQ(positions[2].value, of_machine ? 4 : 14);
        EXPECT_EQ(read(2, Scaled::no), 0);
        EXPECT_EQ(count, 1u);
        EXPECT_EQ(positions[0].value, 7);
        EXPECT_EQ(read(3, Scaled::no), INDEX_OUT_OF_RANGE);
    }
    DoublePosition position;
    u32 count;
    EXPECT_EQ(read_axis_positions_f64(record, 0, std::size(symbols), 0, Consistent::no, Scaled::no,
                                      {&position, 1}, count),
              TABLE_ABSENT);
    machine.controller.set<u8>(SEQ, 5, 1);
    EXPECT_EQ(read_axis_positions_f64(record, 0, 0, 0, Consistent::yes, Scaled::no, {&position, 1}, count),
              NOT_CONSISTENT);
    EXPECT_EQ(read_axis_positions_f64(record, 0, 0, 0, Consistent::no, Scaled::no, {&position, 1}, count), 0);
}

// ---- Exported functions ------------------------------------------------------------------------------

namespace
{

constexpr AxisPositionRecord OLD_MEMORY = [] {
    AxisPositionRecord record{77, 77, {}};
    std::ranges::fill(record.data, 77);
    return record;
}();

// The first values, and whether all after them are still old memory.
std::vector<i32> written(const AxisPositionRecord& record)
{
    const auto end = std::ranges::find(record.data, 77);
    EXPECT_EQ(std::ranges::count(end, std::end(record.data), 77), std::end(record.data) - end);
    return {std::begin(record.data), end};
}

} // namespace

TEST(PositionExports, AnswerByTheirArguments)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const u16 handle = machine.handle();
    record.options[OPTION_UNSCALED_POSITIONS] = 1;
    const struct {
        i16(KALEP_CALL* call)(u16, i16, i16, AxisPositionRecord*);
        u32 symbol;
        bool background;
    } exports[] = {
        {cnc_absolute, 5, false},      {cnc_absolute2, 5, false},    {cnc_relative, 4, false},
        {cnc_relative2, 4, false},     {cnc_machine, 6, false},      {cnc_distance, 7, false},
        {cnc_skip, 51, false},         {cnc_srvdelay, 10, false},    {cnc_accdecdly, 11, false},
        {cnc_absolute_bg, 105, true},  {cnc_relative_bg, 106, true}, {cnc_machine_bg, 176, true},
        {cnc_absolute_qgd, 125, true}, {cnc_distancem, 7, false},
    };
    AxisPositionRecord positions;
    for (const auto& [call, symbol, background] : exports) machine.controller.remove_table(symbol);
    for (const auto& [call, symbol, background] : exports)
        EXPECT_EQ(call(handle, -1, 16, &positions), background ? RC_NOT_AVAILABLE : RC_NO_OPTION) << symbol;

    const std::vector<i32> none;
    for (const auto& [call, symbol, background] : exports) {
        const i32 x = 10 * symbol;
        const struct {
            i16 axis, length, result;
            std::vector<i32> values;
        } cases[] = {
            {-1, 16, RC_OK, {x, x + 1, x + 2}},
            {-1, -1, RC_OK, {x, x + 1, x + 2}},
            {-1, 15, RC_LENGTH, none},
            {2, 8, RC_OK, {x + 1}},
            {2, 7, RC_LENGTH, none},
            {4, 16, RC_ATTRIBUTE, none},
            {0, 16, RC_ATTRIBUTE, none},
            {-2, 16, RC_ATTRIBUTE, none},
        };
        set_pairs(machine, symbol, {{x, 3}, {x + 1, 3}, {x + 2, 3}});
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message()
                         << "table " << symbol << ", axis " << c.axis << ", length " << c.length);
            positions = OLD_MEMORY;
            EXPECT_EQ(call(handle, c.axis, c.length, &positions), c.result);
            EXPECT_EQ(written(positions), c.values);
            EXPECT_EQ(positions.axis, c.result == RC_OK ? c.axis : 77);
            EXPECT_EQ(positions.status, c.result == RC_OK && !background ? 0 : 77);
        }
        record.call.capability = 0;
        EXPECT_EQ(call(handle, 1, 8, &positions), background ? RC_NO_OPTION : RC_OK) << symbol;
        record.call.capability = 1;
    }
}

TEST(PositionExports, ShowNothingOldForAxesThatDoNotExist)
{
    Machine machine;
    HandleRecord& record = machine.record();
    set_pairs(machine, 5, {{1, 3}, {2, 3}, {3, 3}, {4, 3}, {5, 3}});
    std::ranges::copy(std::string_view("M1"), record.node_work_area->system.model_code); // reports 32 axes
    std::vector<i32> expected(32);
    std::iota(expected.begin(), expected.begin() + 3, 1);
    AxisPositionRecord positions = OLD_MEMORY;
    EXPECT_EQ(cnc_absolute(machine.handle(), -1, sizeof positions, &positions), RC_OK);
    EXPECT_EQ(written(positions), expected);
    EXPECT_EQ(cnc_absolute(machine.handle(), 4, 8, &positions), RC_OK);
    EXPECT_EQ(positions.data[0], 0);
}

TEST(PositionExports, OfTheMachineHaveTypes)
{
    Machine machine;
    set_pairs(machine, 39, {{1, 3}});
    set_pairs(machine, 6, {{2, 3}});
    set_pairs(machine, 151, {{3, 3}});
    machine.controller.set<u8>(SEQ, 2, 0xF4);
    const struct {
        i16 type, axis;
        i32 value;
        i16 status;
    } cases[] = {{0, -1, 1, 0x7A}, {0, 1, 1, 0}, {1, -1, 2, 0}, {2, -1, 3, 0}};
    AxisPositionRecord positions;
    for (const auto& c : cases) {
        EXPECT_EQ(cnc_machine3(machine.handle(), c.axis, 16, c.type, &positions), RC_OK);
        EXPECT_EQ(positions.data[0], c.value);
        EXPECT_EQ(positions.status, c.status);
        EXPECT_EQ(cnc_machine3_ex(machine.handle(), c.axis, 16, 0x10000 + c.type, &positions), RC_OK);
        EXPECT_EQ(positions.data[0], c.value);
    }
    EXPECT_EQ(cnc_machine3(0, 1, 8, 3, &positions), RC_ATTRIBUTE); // before the handle is looked at
    EXPECT_EQ(cnc_machine3(0, 1, 8, -1, &positions), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_machine3(0, 1, 8, 2, &positions), RC_BAD_HANDLE);
    EXPECT_EQ(cnc_machine3_ex(0, 1, 8, 3, &positions), RC_ATTRIBUTE);
}

TEST(PositionExports, TellTheirDecimalPlaces)
{
    Machine machine;
    const u16 handle = machine.handle();
    set_pairs(machine, 7, {{10, 3}, {11, 4}, {12, 3}});
    PositionFigureRecord positions[33] = {};
    positions[32].data = 77;
    const struct {
        i16 kind, axis, count, result, written;
    } cases[] = {
        {3, -1, 40, RC_OK, 32},   {3, 2, 1, RC_OK, 1},       {3, -1, 31, RC_LENGTH, 31},
        {3, 1, 0, RC_LENGTH, 0},  {3, 1, -1, RC_LENGTH, -1}, {3, 0, 1, RC_ATTRIBUTE, 1},
        {4, 1, 1, RC_NUMBER, 1},  {7, 1, 1, RC_NUMBER, 1},   {11, 1, 1, RC_NUMBER, 1},
        {-1, 1, 1, RC_NUMBER, 1},
    };
    for (const auto& c : cases) {
        i16 count = c.count;
        EXPECT_EQ(cnc_rdposfig(handle, c.kind, c.axis, &count, positions), c.result) << c.kind;
        EXPECT_EQ(count, c.written);
    }
    EXPECT_EQ(positions[0].data, 11); // the second axis alone
    EXPECT_EQ(positions[0].dec, 4);
    EXPECT_EQ(positions[2].data, 12);
    EXPECT_EQ(positions[32].data, 77);
}

TEST(PositionExports, OfSlidesAndAllowancesHaveNoStatus)
{
    Machine machine;
    const struct {
        i16(KALEP_CALL* call)(u16, i16, i16, AxisPositionRecord*);
        u32 symbol;
    } exports[] = {{cnc_slide, 222}, {cnc_allowance, 223}};
    machine.record().call.capability = 0; // is not needed
    for (const auto& [call, symbol] : exports) {
        SCOPED_TRACE(symbol);
        AxisPositionRecord positions = OLD_MEMORY;
        EXPECT_EQ(call(machine.handle(), -1, 16, &positions), RC_NO_OPTION);
        set_pairs(machine, symbol, {{1, 3}, {-2, 3}, {3, 3}});
        EXPECT_EQ(call(machine.handle(), -1, 15, &positions), RC_LENGTH);
        EXPECT_EQ(call(machine.handle(), 4, 16, &positions), RC_ATTRIBUTE);
        EXPECT_EQ(call(machine.handle(), -1, 16, &positions), RC_OK);
        EXPECT_EQ(written(positions), (std::vector<i32>{1, -2, 3}));
        EXPECT_EQ(positions.axis, -1);
        EXPECT_EQ(positions.status, 77);
    }
}

TEST(PositionExports, OfTheNextBlockTellWhyTheyFail)
{
    Machine machine;
    const u16 handle = machine.handle();
    constexpr u32 DISTANCES = 100, DISTANCES_BG = 119;
    for (const u32 table : {DISTANCES, DISTANCES_BG}) {
        machine.controller.set<i32>(table, 0, 10, 20, 31);
        machine.controller.set<i32>(table, 128, 3, 4, 3);
    }
    machine.controller.set<u32>(SCALES, 8, HALVES_28);
    const struct {
        decltype(cnc_nextdistance)* read;
        i16 axis, length;
        i16 result;
        std::vector<i32> distances;
    } cases[] = {
        {cnc_nextdistance, -1, 772, RC_OK, {10, 20, 15}}, {cnc_nextdistance, 2, 12, RC_OK, {15}},
        {cnc_nextdistance, 2, 11, RC_LENGTH, {}},         {cnc_nextdistance, -1, 27, RC_LENGTH, {}},
        {cnc_nextdistance, 3, 12, RC_ATTRIBUTE, {}},      {cnc_nextdistance_bg, -1, 28, RC_OK, {10, 20, 31}},
        {cnc_nextdistance_bg, 1, 772, RC_LENGTH, {}},     {cnc_nextdistance_bg, -2, 12, RC_ATTRIBUTE, {}},
    };
    for (const auto& [read, axis, length, result, distances] : cases) {
        SCOPED_TRACE(testing::Message() << "axis " << axis << ", length " << length);
        NextDistance next{};
        EXPECT_EQ(read(handle, axis, length, &next), result);
        EXPECT_EQ(std::vector(next.data, next.data + next.count), distances);
        EXPECT_EQ(next.dec[1], next.count == 3 ? 4 : 0);
    }

    NextDistance next;
    machine.record().options[OPTION_UNSCALED_POSITIONS] = 1;
    EXPECT_EQ(cnc_nextdistance(handle, 2, 12, &next), RC_OK);
    EXPECT_EQ(next.data[0], 31);
}

TEST(PositionExports, OfTheNextBlockMayBeMissing)
{
    Machine machine;
    machine.controller.remove_table(100);
    NextDistance next;
    EXPECT_EQ(cnc_nextdistance(machine.handle(), -1, 772, &next), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_nextdistance_bg(machine.handle(), -1, 772, &next), RC_READER_FAILED);
}

TEST(PositionExports, OfOverlapsHaveTwoValuesForEachAxis)
{
    Machine machine;
    const u16 handle = machine.handle();
    set_pairs(machine, 18, {{1000, 3}, {-1, 3}, {3, 3}});
    machine.controller.set<u32>(PATHS, 20, 1, 0); // the second ones are converted
    for (const auto& [limit, axes] : {std::pair(0, MAX_AXES_HERE), {1, 8u}}) {
        machine.record().options[LIBOPT_AXIS_LIMIT_8] = limit;
        OverlapRecord overlaps{77, 77, {}};
        std::ranges::fill(overlaps.data, 77);
        const i16 length = static_cast<i16>(4 + 8 * axes);
        EXPECT_EQ(cnc_rdmovrlap(handle, 1, length, &overlaps), RC_ATTRIBUTE);
        EXPECT_EQ(cnc_rdmovrlap(handle, -1, length - 1, &overlaps), RC_LENGTH);
        EXPECT_EQ(overlaps.axis, 77);
        EXPECT_EQ(cnc_rdmovrlapm(handle, -1, length, &overlaps), RC_OK);
        EXPECT_EQ(overlaps.reserved, 77);
        EXPECT_EQ(overlaps.axis, -1);
        std::vector<i32> expected(2 * axes + 1);
        std::ranges::copy(std::vector<i32>{1000, -1, 3}, expected.begin());
        std::ranges::copy(std::vector<i32>{2540, -3, 8}, expected.begin() + axes);
        expected.back() = 77;
        EXPECT_EQ(std::vector(overlaps.data, overlaps.data + expected.size()), expected);
    }
}
