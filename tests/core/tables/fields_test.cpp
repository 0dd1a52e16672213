// Where each reader looks.
#include <cstring>

#include "core/tables/axis_tables.h"
#include "core/tables/diagnosis_tables.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"
#include "core/tables/spindle_tables.h"
#include "core/tables/tool_life_tables.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u32 AXIS_MAP_ALT = 264;

// Each check puts bytes that stand nowhere else into the field, and wants to read them. Readers of paths,
// axes and spindles read those of the second path.
struct Fields : testing::Test {
    static constexpr u32 PATH = 1;
    static constexpr i32 AXIS = 1, NODE_AXIS = 4, NODE_AXIS_ALT = 2;
    static constexpr i32 SPINDLE = 0, NODE_SPINDLE = 1;

    Machine machine;
    HandleRecord& record = machine.record();

    Fields() { machine.controller.set<u32>(AXIS_MAP_ALT, 4 * (32 * PATH + AXIS), NODE_AXIS_ALT); }

    template <typename T, typename Read>
    void expect_field(u32 symbol, u32 offset, Read read)
    {
        SCOPED_TRACE(testing::Message() << "symbol " << symbol << ", offset " << offset);
        T value{};
        if (!kernel_symbol_address(record, symbol)) {
            EXPECT_EQ(read(value), TABLE_ABSENT);
        }

        std::byte* field = machine.controller.memory(machine.controller.table(symbol, offset), sizeof(T));
        const std::vector<std::byte> before(field, field + sizeof(T));
        for (u32 i = 0; i < sizeof(T); ++i) field[i] = std::byte(0xA1 + i);
        EXPECT_EQ(read(value), 0);
        EXPECT_EQ(std::memcmp(&value, field, sizeof(T)), 0);
        std::ranges::copy(before, field);
    }

    template <typename T, typename Reader>
    void node(const Reader& reader, u32 symbol, u32 offset)
    {
        expect_field<T>(symbol, offset, [&](T& value) { return reader(record, value); });
    }

    template <typename T, typename Reader>
    void path(const Reader& reader, u32 symbol, u32 row, u32 offset)
    {
        expect_field<T>(symbol, row * PATH + offset, [&](T& value) { return reader(record, PATH, value); });
    }

    template <typename T, typename Reader>
    void axis(const Reader& reader, u32 symbol, u32 row, u32 offset)
    {
        expect_field<T>(symbol, row * NODE_AXIS + offset,
                        [&](T& value) { return reader(record, PATH, AXIS, value); });
    }

    template <typename T, typename Reader>
    void numbered_axis(const Reader& reader, u32 symbol, u32 row, u32 offset)
    {
        expect_field<T>(symbol, row * NODE_AXIS + offset,
                        [&](T& value) { return reader(record, PATH, AXIS, AxisNumbering::standard, value); });
        expect_field<T>(symbol, row * NODE_AXIS_ALT + offset, [&](T& value) {
            return reader(record, PATH, AXIS, AxisNumbering::alternative, value);
        });
    }

    template <typename T, typename Reader>
    void spindle(const Reader& reader, u32 symbol, u32 row, u32 offset)
    {
        expect_field<T>(symbol, row * NODE_SPINDLE + offset,
                        [&](T& value) { return reader(record, PATH, SPINDLE, value); });
    }
};

// What other programs could have written there never leads out of a record.
TEST_F(Fields, CountsAreThoseOfAController)
{
    const auto expect_count = [&](u32 symbol, u32 offset, i32 most, auto read) {
        SCOPED_TRACE(testing::Message() << "symbol " << symbol << ", offset " << offset);
        const i32 before = *reinterpret_cast<i32*>(
            machine.controller.memory(machine.controller.table(symbol, offset), sizeof(i32)));
        for (const auto& [stored, shown] : {std::pair{3, 3}, {-1, 0}, {INT32_MIN, 0}, {INT32_MAX, most}}) {
            machine.controller.set<i32>(symbol, offset, stored);
            i32 count;
            EXPECT_EQ(read(count), 0);
            EXPECT_EQ(count, shown);
        }
        machine.controller.set<i32>(symbol, offset, before);
    };
    const auto of_node = [&](const auto& reader, u32 offset, i32 most) {
        expect_count(0, offset, most, [&](i32& count) { return reader(record, count); });
    };
    const auto of_path = [&](const auto& reader, u32 symbol, u32 row, u32 offset, i32 most) {
        expect_count(symbol, row * PATH + offset, most,
                     [&](i32& count) { return reader(record, PATH, count); });
    };
    of_node(read_node_axis_total, 8, MAX_AXES);
    of_node(read_node_servo_total, 12, MAX_AXES);
    of_node(read_node_spindle_total, 16, MAX_SPINDLES);
    of_node(read_path_count, 32, MAX_PATHS);
    of_node(read_node_group_count, 36, MAX_PATHS);
    of_node(read_spindle_total, 52, MAX_SPINDLES);
    of_path(read_path_axis_count, 40, 56, 8, MAX_AXES);
    of_path(read_path_servo_axis_count, 40, 56, 12, MAX_AXES);
    of_path(read_path_spindle_count, 40, 56, 16, MAX_SPINDLES);
    of_path(read_alt_axis_count, 265, 4, 0, MAX_AXES);
    of_path(read_path_spindle_total, 91, 4, 0, MAX_SPINDLES);
}

TEST_F(Fields, OfTheNode)
{
    node<i32>(read_max_groups, 166, 0);
    node<i32>(read_max_paths, 166, 4);
    node<u16>(read_layout_version, 292, 0);
    node<u8>(read_connect_layout_flags, 292, 2);
    node<u16>(read_word172, 172, 0);
    node<TdiState>(read_tdi_status, 312, 0);
    node<u16>(read_selected_path_no, 333, 0);
    node<u32>(read_vc_program_number, 311, 0);
    node<u16>(read_sysfolder_num, 165, 0);
    node<u32>(read_axis_generation, 71, 0);
    node<u32>(read_diagnosis_4900, 238, 0);
    node<u16[10]>(read_paxis_path_table, 249, 0);
    node<u32>(read_alt_axis_map_counter, 263, 0);
    node<u32[4]>(read_config_words_269, 269, 0);
    node<NumberRange>(read_diagnosis_range, 68, 4);
    node<TlifeLayout>(read_tlife_layout, 139, 0);
}

TEST_F(Fields, OfAPath)
{
    path<u32>(read_running_program_number, 1, 44, 0);
    path<u32>(read_sequence_number, 1, 44, 4);
    path<u32>(read_main_program_number, 1, 44, 8);
    path<i32>(read_operation_mode, 1, 44, 12);
    path<i32>(read_manual_mode, 1, 44, 16);
    path<i32>(read_edit_code, 1, 44, 24);
    path<u32>(read_status_bits, 1, 44, 28);
    path<u32>(read_pending_alarm_kinds, 1, 44, 32);
    path<u32>(read_pending_messages, 1, 44, 40);
    path<u32>(read_running_program_number_bg, 110, 44, 0);
    path<u32>(read_sequence_number_bg, 110, 44, 4);
    path<i32>(read_operation_mode_bg, 110, 44, 12);
    path<i32>(read_manual_mode_bg, 110, 44, 16);
    path<i32>(read_run_state_bg, 110, 44, 20);
    path<i32>(read_edit_code_bg, 110, 44, 24);
    path<u32>(read_status_bits_bg, 110, 44, 28);
    path<u32>(read_pending_alarm_kinds_bg, 110, 44, 32);

    path<u32>(read_programs_in_inch, 40, 56, 20);
    path<u32>(read_machine_in_inch, 40, 56, 24);
    path<u32>(read_reference_axis, 40, 56, 36);
    path<u32>(read_path_group_index, 40, 56, 40);
    path<u32>(read_gcode_system, 40, 56, 44);
    path<u32>(read_path_word48, 40, 56, 48);
    path<PathFigures>(read_path_figure_info, 17, 12, 0);

    path<u32>(read_block_count, 14, 4, 0);
    path<u16>(read_restart_state, 308, 2, 0);
    path<u32>(read_aux_status, 219, 4, 0);
    path<u32>(read_laser_status_word, 234, 8, 0);
    path<u16>(read_restart_confirm_state, 164, 8, 2);
    path<u16>(read_exdigit_features, 164, 8, 4);
    path<u8>(read_position_attribute, 164, 8, 6);

    path<ValuePair>(read_path_actual_feed, 8, 8, 0);
    path<PathSpeed>(read_path_speed186, 186, 8, 0);
    path<ValuePair>(read_path_pair155, 155, 8, 0);
    path<ValuePair>(read_path_pair89, 89, 8, 0);
    path<u32[3]>(read_spcss_values, 72, 12, 0);

    path<TlifePathLimits>(read_tlife_path_limits, 138, 8, 0);
    path<TlifePathRow>(read_tlife_path_row, 140, 44, 0);
    path<u32>(tlife_read_max_groups, 138, 8, 0);
    path<u32>(tlife_read_max_tools, 138, 8, 4);
    path<u16>(tlife_read_count_over, 140, 44, 32);
}

TEST_F(Fields, OfAnAxis)
{
    numbered_axis<ValuePair>(read_axis_current, 28, 16, 0);
    numbered_axis<ValuePair>(read_axis_pair28b, 28, 16, 8);
    numbered_axis<u32>(read_axis_scale_word, 65, 4, 0);
    numbered_axis<u32>(read_axis_status_word, 178, 4, 0);
    numbered_axis<u32>(read_axis_unit_code_sel, 2, 4, 0);
    numbered_axis<i32>(read_axis_load_torque, 37, 4, 0);
    numbered_axis<u16>(read_axis_load_meter, 25, 4, 0);
    numbered_axis<u16>(read_axis_tsa, 98, 8, 0);
    axis<u16>(read_axis_torque_command, 98, 8, 2);
    axis<i32>(read_axis_loop_gain, 27, 4, 0);
    axis<i32>(read_axis_servo_speed, 29, 4, 0);
    axis<u8>(read_axis_movement, 211, 1, 0);
    axis<u32[3]>(read_manual_feed, 43, 12, 0);
    axis<u32>(read_axis_name_is_long, 44, 16, 4);
    numbered_axis<u8>(read_axis_name_cut, 279, 4, 0);
    path<u8>(read_node_axis_name_cut, 279, 4, 0);
}

TEST_F(Fields, OfASpindle)
{
    spindle<ValuePair>(read_spindle_actual_speed, 9, 8, 0);
    spindle<i32>(read_spindle_kind_word, 3, 8, 0);
    spindle<u16>(read_spindle_load_meter, 24, 4, 0);
    spindle<u32>(read_spindle_opmode, 30, 4, 0);
    spindle<i32>(read_spindle_position_error, 31, 4, 0);
    spindle<i32>(read_spindle_position_error2, 32, 4, 0);
    spindle<i32>(read_spindle_sync_error, 33, 4, 0);
    spindle<u32>(read_spindle_alarm, 34, 4, 0);
    spindle<u8[4]>(read_spindle_control_di, 35, 8, 0);
    spindle<u8[4]>(read_spindle_control_do, 35, 8, 4);
    spindle<i32[3]>(read_spindle_monitor_row, 36, 12, 0);
    spindle<i32>(read_spindle_load_torque, 38, 4, 0);
    spindle<i32>(read_spindle_load, 48, 4, 0);
    spindle<i32>(read_spindle_word49, 49, 4, 0);
    spindle<i32[2]>(read_spindle_speeds, 50, 8, 0);
    spindle<SpindleCommand>(read_spindle_command, 327, 16, 0);
    spindle<i32[2]>(read_spindle_pair335, 335, 8, 0);
    spindle<SpindleValues>(read_spindle_entry283, 283, 16, 0);
    spindle<u32>(read_spindle_name_word, 77, 36, 12);
}

TEST_F(Fields, BeyondThePathsAxesAndSpindles)
{
    constexpr u32 PATHS = 40, AXIS_MAP = 41, SPINDLE_MAP = 42;
    constexpr AxisField<ValuePair> read_axis{{.symbol = 15, .row = 8}};
    constexpr NumberedAxisField<ValuePair> read_numbered_axis{{.symbol = 105, .row = 8}};
    simulator::Controller& controller = machine.controller;
    controller.table(15);
    controller.table(27);
    controller.table(105);
    controller.set<u32>(9, 0, 1200, 1, 800, 0);
    ValuePair pair{7, 7};
    i32 word = 7;

    EXPECT_EQ(read_axis(record, PATH, 2, pair), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(read_axis(record, PATH, -1, pair), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(read_numbered_axis(record, PATH, 32, AxisNumbering::alternative, pair), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(read_spindle_actual_speed(record, PATH, 1, pair), INDEX_OUT_OF_RANGE);
    controller.set<u32>(PATHS, 56 * PATH + 12, 1); // servo axes
    EXPECT_EQ(read_axis_loop_gain(record, PATH, 0, word), 0);
    word = 7;
    EXPECT_EQ(read_axis_loop_gain(record, PATH, 1, word), INDEX_OUT_OF_RANGE);

    controller.set<i32>(AXIS_MAP, 4 * (32 * PATH + 1), -1);
    EXPECT_EQ(read_axis(record, PATH, 1, pair), INDEX_OUT_OF_RANGE);
    controller.set<i32>(AXIS_MAP, 4 * (32 * PATH + 1), MAX_AXES);
    EXPECT_EQ(read_axis(record, PATH, 1, pair), INDEX_OUT_OF_RANGE);
    controller.set<i32>(SPINDLE_MAP, 4 * 8 * PATH, -1);
    EXPECT_EQ(read_spindle_actual_speed(record, PATH, 0, pair), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(pair, (ValuePair{7, 7}));
    EXPECT_EQ(word, 7);

    // The selected spindle belongs to the first path.
    controller.set<u32>(PATHS, 56 * PATH + 28, 0, 0);
    EXPECT_EQ(read_spindle_actual_speed(record, PATH, -1, pair), 0);
    EXPECT_EQ(pair, (ValuePair{1200, 1}));
}

} // namespace

} // namespace kalep
