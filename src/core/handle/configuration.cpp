// Which optional functions and table sizes a controller has: asked once, at the connect. Each row of the
// tables below loads one fact, in the order in which the controller is asked; what cannot be had stays 0.
#include <algorithm>
#include <array>

#include "core/handle/connect.h"
#include "core/handle/diagnoses.h"
#include "core/handle/node_info.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/tables/command_buffer.h"
#include "core/tables/diagnosis_tables.h"
#include "core/tables/node_tables.h"
#include "core/tables/params.h"
#include "core/tables/path_tables.h"
#include "core/tables/pitch_tables.h"
#include "core/tables/pmacro_tables.h"
#include "core/tables/tool_offset_tables.h"

namespace kalep
{

namespace
{

struct Row {
    i16 (*load)(HandleRecord& record); // only RC_OK, or RC_UNKNOWN when the controller cannot be used without
    bool asked = false;                // by a request: skipped when the node information map knows the answer
};
constexpr bool ASKED = true;

i16 load_rows(HandleRecord& record, std::span<const Row> rows, bool known)
{
    for (const Row& row : rows)
        if (!row.asked || !known)
            if (i16 failed = row.load(record)) return failed;
    return RC_OK;
}

// ---- Where facts are kept ----------------------------------------------------------------------------

template <typename T>
T& place(HandleRecord& record, T NodeConfig::*field)
{
    return record.node_work_area->config.*field;
}

template <typename T>
T& place(HandleRecord& record, T PathBlock::*field)
{
    return nwa_path_block(record).*field;
}

template <typename T>
T& place(HandleRecord& record, T PathAnswers::*field)
{
    return nwa_path_block(record).answers.*field;
}

// ---- Parameters and diagnoses ------------------------------------------------------------------------

u8 param_byte(HandleRecord& record, u16 number)
{
    std::array<u8, MAX_AXES> values{};
    read_param_axis_bytes(record, number, values);
    return values[0];
}

// A bit of a parameter.
template <auto field, u16 number, int bit>
i16 bit_of(HandleRecord& record)
{
    place(record, field) = param_bit(record, number, bit);
    return RC_OK;
}

template <auto field, u16 number>
i16 byte_of(HandleRecord& record)
{
    place(record, field) = param_byte(record, number);
    return RC_OK;
}

template <auto field, u32 number>
i16 diagnosis_of(HandleRecord& record)
{
    place(record, field) = read_diagnosis(record, number);
    return RC_OK;
}

// ---- Requests ----------------------------------------------------------------------------------------

// The first word of an answer.
template <auto field, u16 command>
i16 answer_of(HandleRecord& record)
{
    u32 answer = 0;
    ask(record, {.command = command}, answer);
    place(record, field) = answer;
    return RC_OK;
}

// ---- The node ----------------------------------------------------------------------------------------

i16 ask_channel_pairs(HandleRecord& record)
{
    struct {
        u16 count;
        struct {
            u16 first, second;
        } pairs[8];
    } answer{};
    ChannelPairs& pairs = record.node_work_area->config.channel_pairs;
    pairs = {};
    if (ask(record, {.command = 0x1067, .type = DATA_BYTES}, answer) != RC_OK) return RC_OK;
    pairs.count = std::min<u16>(answer.count, std::size(answer.pairs));
    for (int i = 0; i < pairs.count; ++i) {
        pairs.first[i] = answer.pairs[i].first;
        pairs.second[i] = answer.pairs[i].second;
    }
    return RC_OK;
}

i16 load_param_statistics(HandleRecord& record)
{
    constexpr i32 HIGHEST_NUMBER = 29999;
    ParamStatistics& stats = record.node_work_area->config.param_stats;
    const bool read =
        param_table_stats(record, ParamClass::parameters, stats.params_table) == 0 &&
        param_scan_stats(record, ParamClass::parameters, HIGHEST_NUMBER, stats.params_scan) == 0 &&
        param_table_stats(record, ParamClass::settings, stats.settings_table) == 0 &&
        param_scan_stats(record, ParamClass::settings, HIGHEST_NUMBER, stats.settings_scan) == 0;
    return read ? RC_OK : RC_UNKNOWN;
}

i16 load_diagnosis_statistics(HandleRecord& record)
{
    return read_param_table_header(record, record.node_work_area->config.diag_stats) == 0 ? RC_OK
                                                                                          : RC_UNKNOWN;
}

// Where in the diagnosis table the numbers begin that callers mostly ask for.
i16 load_diagnosis_index(HandleRecord& record)
{
    constexpr i32 STARTS[] = {0, 200, 400, 600, 800, 1000, 3000, 5000, 8000};
    NodeConfig& config = record.node_work_area->config;
    DiagDescriptor found{};
    for (i32 start : STARTS) {
        const i32 result = find_diag_descriptor(record, start, found.row, found);
        if (result == NOT_FOUND) break;
        if (result != 0) return RC_UNKNOWN;
        config.diag_index_number[config.diag_index_count] = found.number;
        config.diag_index_row[config.diag_index_count] = found.row;
        ++config.diag_index_count;
    }
    return RC_OK;
}

i16 load_tool_offset_layouts(HandleRecord& record)
{
    NodeConfig& config = record.node_work_area->config;
    if (read_tofs_layout_table(record, config.tofs_layout) != 0) return RC_UNKNOWN;
    read_tofs_layout_table_bg(record, config.tofs_layout_bg);
    return RC_OK;
}

i16 load_pitch_ranges(HandleRecord& record)
{
    NodeConfig& config = record.node_work_area->config;
    const auto read = config.flag_9809 && config.flag_9922 ? read_pitch_ranges_ext : read_pitch_ranges;
    read(record, std::span(config.pitch_ranges), config.pitch_range_count);
    return RC_OK;
}

i16 load_option_word(HandleRecord& record)
{
    std::array<u8, MAX_AXES> values{};
    if (read_param_axis_bytes(record, 9968, values) != RC_OK) return RC_UNKNOWN;
    record.node_work_area->system.option_word_9968 = values[0];
    return RC_OK;
}

i16 load_flag_11350(HandleRecord& record)
{
    const bool by_model = record.node_work_area->system.program_feature_flags[0] & 2;
    record.node_work_area->config.flag_11350 = by_model || param_bit(record, 11350, 1);
    return RC_OK;
}

i16 load_transfer_mode(HandleRecord& record)
{
    record.node_work_area->config.transfer_mode = read_transfer_mode(record);
    return RC_OK;
}

i16 ask_capability_bits(HandleRecord& record)
{
    u32 answer = 0;
    ask(record, {.command = 0x0074, .type = DATA_WORDS}, answer);
    record.node_work_area->config.capability_bits = answer & 0xFF007FF7;
    return RC_OK;
}

i16 load_combined_flags(HandleRecord& record)
{
    NodeConfig& config = record.node_work_area->config;
    config.tool_mng_flag = param_bit(record, 9995, 7) || (param_byte(record, 9906) & 0x18);
    config.tool_edge_option_flag = param_bit(record, 9905, 4);
    config.tool_edge_data_flag = config.tool_edge_option_flag && param_bit(record, 13210, 3);
    config.alt_axis_feature = param_bit(record, 9823, 2) && param_bit(record, 11561, 0);
    return RC_OK;
}

i16 load_function64_gate(HandleRecord& record)
{
    record.node_work_area->config.function64_gate = read_pos_mode_bit0(record);
    return RC_OK;
}

// A function that the controller reports may be switched off by a parameter.
i16 apply_feature_13104(HandleRecord& record)
{
    u8 off = 1;
    const bool reported = record.node_work_area->config.capability_bits & 2;
    if (reported && read_param_bit(record, 13104, 1 << 1, off) == RC_OK && !off)
        record.node_work_area->system.program_feature_flags[0] |= 1;
    return RC_OK;
}

i16 ask_2218(HandleRecord& record)
{
    u16(&answer)[3] = record.node_work_area->config.answer_2218;
    std::ranges::fill(answer, 0);
    ask(record, {.command = 0x2218, .kind = 1}, std::span(answer));
    return RC_OK;
}

i16 load_bg_macro_enabled(HandleRecord& record)
{
    NodeConfig& config = record.node_work_area->config;
    config.bg_macro_enabled = config.feature_14_30 || param_bit(record, 9935, 5);
    return RC_OK;
}

i16 load_config_words(HandleRecord& record)
{
    read_config_words_269(record, record.node_work_area->config.config_words_269);
    return RC_OK;
}

i16 read_param_lock(HandleRecord& record)
{
    i16 locked = 0;
    ask(record, {.command = 0x1128}, locked);
    record.node_work_area->config.param_lock = locked > 0;
    return RC_OK;
}

constexpr Row NODE_ROWS[] = {
    {ask_channel_pairs, ASKED},
    {load_param_statistics, ASKED},
    {load_diagnosis_statistics},
    {load_diagnosis_index},
    {load_tool_offset_layouts},
    {bit_of<&NodeConfig::flag_9809, 9809, 0>},
    {bit_of<&NodeConfig::flag_9922, 9922, 5>},
    {load_pitch_ranges},
    {load_option_word},
    {bit_of<&NodeConfig::request_remap, 10339, 7>},
    {bit_of<&NodeConfig::request_flag10_cond, 9918, 0>},
    {load_flag_11350},
    {load_transfer_mode},
    {bit_of<&NodeConfig::flag_9947, 9947, 3>},
    {ask_capability_bits, ASKED},
    {load_combined_flags},
    {bit_of<&NodeConfig::flag_9860, 9860, 5>},
    {bit_of<&NodeConfig::flag_9861, 9861, 6>},
    {bit_of<&NodeConfig::hidden_path_flag, 9888, 1>},
    {load_function64_gate},
    {bit_of<&NodeConfig::feature_14_30, 9916, 7>},
    {bit_of<&NodeConfig::flag_11368, 11368, 3>},
    {bit_of<&NodeConfig::flag_11356, 11356, 5>},
    {apply_feature_13104},
    {ask_2218, ASKED},
    {load_bg_macro_enabled},
    {bit_of<&NodeConfig::flag_11375, 11375, 6>},
    {bit_of<&NodeConfig::flag_9958_b2, 9958, 2>},
    {bit_of<&NodeConfig::flag_9958_b3, 9958, 3>},
    {load_config_words},
    {read_param_lock},
    {bit_of<&NodeConfig::flag_9915, 9915, 1>},
    {bit_of<&NodeConfig::request_kind4, 24353, 7>},
    {bit_of<&NodeConfig::flag_11354, 11354, 2>},
    {bit_of<&NodeConfig::macro_ext_a, 9987, 6>},
    {bit_of<&NodeConfig::flag_9976, 9976, 2>},
    {bit_of<&NodeConfig::macro_ext_b, 9987, 3>},
};

// ---- A path ------------------------------------------------------------------------------------------

constexpr u32 COMPOUND_TOOL_OFFSETS = 10;

i16 ask_tool_offsets(HandleRecord& record)
{
    PathAnswers& answers = nwa_path_block(record).answers;
    u32 answer[6] = {};
    ask(record, {.command = 0x0012}, std::span(answer));
    answers.tofs_compound = answer[0] == COMPOUND_TOOL_OFFSETS;
    answers.tofs_type_word = answers.tofs_compound ? 4 : static_cast<u16>(answer[0]);
    answers.tofs_count = answer[1];
    answers.tofs_flag_a = answer[2] == 2;
    answers.tofs_flag_b = answer[3] != 0;
    answers.tofs_flag_c = answer[4] != 0;
    answers.tofs_flag_d = answer[5] != 0;
    return RC_OK;
}

i16 load_tool_offset_layout(HandleRecord& record)
{
    const i32 result =
        load_path_offset_layout(record, record.path_index, nwa_path_block(record).tofs_path_desc);
    return result == 0 ? RC_OK : RC_UNKNOWN;
}

i16 ask_tool_offset_flag_e(HandleRecord& record)
{
    u32 answer = 0;
    ask(record, {.command = 0x0070}, answer);
    nwa_path_block(record).answers.tofs_flag_e = answer != 0;
    return RC_OK;
}

i16 ask_macro_range(HandleRecord& record)
{
    PathAnswers& answers = nwa_path_block(record).answers;
    u32 range[2] = {};
    ask(record, {.command = 0x0016}, std::span(range));
    answers.macro_local_first = range[0];
    answers.macro_local_last = range[1];
    u32 code = 0xFFFF;
    ask(record, {.command = 0x0017}, code);
    answers.macro_code = static_cast<u16>(code);
    return RC_OK;
}

i16 load_macro_name_table(HandleRecord& record)
{
    nwa_path_block(record).macro_name_table = (param_byte(record, 9847) & 0x06) != 0;
    return RC_OK;
}

i16 ask_1035(HandleRecord& record)
{
    PathAnswers& answers = nwa_path_block(record).answers;
    if (ask(record, {.command = 0x1035}, std::span(answers.answer_1035)) != RC_OK) return RC_OK;
    answers.max_1035_a = 999;
    answers.max_1035_b = 99999999;
    return RC_OK;
}

i16 load_operator_panel(HandleRecord& record)
{
    const u8 panel = param_byte(record, 9928);
    nwa_path_block(record).opnl_enabled = panel >> 7;
    nwa_path_block(record).opnl_switch_count = (panel & 0xA0) == 0xA0 ? 16 : 0;
    return RC_OK;
}

i16 load_command_cache(HandleRecord& record)
{
    PathBlock& block = nwa_path_block(record);
    CmdCache& cache = block.cmd_cache;
    cache.enabled = param_bit(record, 9820, 6) && block.answers.tofs_compound;
    if (cache.enabled) read_path_mt_kind(record, record.path_index, cache.kind);
    block.on_value.kind = cache.kind;
    const bool read = read_cmd_buffer_items(record, record.path_index, cache.items, cache.count) == 0 &&
                      read_cmd_on_numbers(record, record.path_index, block.on_value.offsets) == 0;
    return read ? RC_OK : RC_UNKNOWN;
}

// The flag byte of a P-code macro kind.
bool read_pmacro_kind_flag(HandleRecord& record, int kind)
{
    struct KindFlags {
        u8 by_kind_from_last[4];
    };
    constexpr PathField<KindFlags> read_flags{{.symbol = 123, .row = 4}};
    KindFlags flags;
    return read_flags(record, record.path_index, flags) == 0 && flags.by_kind_from_last[2 - kind] != 0;
}

bool pmacro_variable_exists(HandleRecord& record, int kind, u32 number)
{
    return ask(record, {.command = 0x108A, .arg1 = number, .arg2 = number, .arg3 = kind, .flags = 0x80}) ==
           RC_OK;
}

i16 ask_pmacro_kinds(HandleRecord& record)
{
    PathAnswers& answers = nwa_path_block(record).answers;
    for (int kind = 0; kind < 3; ++kind) {
        if (!read_pmacro_kind_flag(record, kind) || !pmacro_variable_exists(record, kind, 1)) continue;
        answers.pmacro_kind_present[kind] = 1;
        answers.pmacro_local_count[kind] = 33;
        answers.pmacro_common1_count[kind] = 100;
        answers.pmacro_common5_count[kind] = pmacro_variable_exists(record, kind, 999) ? 500 : 50;
    }
    return RC_OK;
}

i16 read_pmacro_block_info(HandleRecord& record)
{
    PmacroBlocks blocks;
    if (read_pmacro_blocks(record, record.path_index, blocks) != 0) return RC_OK;
    PathBlock& path = nwa_path_block(record);
    if (blocks.from_10000.present) {
        path.pmacro_block1_count = blocks.from_10000.count;
        path.pmacro_block1_size = blocks.from_10000.size;
    }
    if (blocks.from_20000.present) {
        path.pmacro_block2_count = blocks.from_20000.count;
        path.pmacro_block2_size = blocks.from_20000.size;
    }
    return RC_OK;
}

i16 read_pmacro_word_info(HandleRecord& record)
{
    PmacroWordTable table;
    u8 through_transfer_area;
    if (read_pmacro_word_table(record, record.path_index, table) != 0 ||
        read_param_bit(record, 9896, 1 << 4, through_transfer_area) != RC_OK)
        return RC_OK;
    if (table.transfer_area && (table.words || through_transfer_area))
        nwa_path_block(record).pmacro_words = {1, table.flag != 0, table.attr, table.count};
    return RC_OK;
}

i16 ask_real_time_macros(HandleRecord& record)
{
    PathAnswers& answers = nwa_path_block(record).answers;
    u32 answer[3] = {};
    answers.rtm_present = ask(record, {.command = 0x0069}, std::span(answer)) == RC_OK;
    answers.rtm_vars_count = answer[1];
    answers.rtm_var_count = answer[2];
    return RC_OK;
}

i16 load_message_types(HandleRecord& record)
{
    u8 sixteen = 1;
    read_param_bit(record, 11931, 1 << 1, sixteen);
    nwa_path_block(record).opmsg_16_types = sixteen;
    return RC_OK;
}

i16 ask_message_types(HandleRecord& record)
{
    u32 rows[17][4] = {};
    ask(record, {.command = 0x0038}, rows);
    nwa_path_block(record).answers.opmsg_types_present = rows[0][0] != 0;
    nwa_path_block(record).answers.opmsg_type4_present = rows[4][0] != 0;
    return RC_OK;
}

i16 load_axis_mask_1006(HandleRecord& record)
{
    u32& mask = nwa_path_block(record).axis_mask_1006;
    mask = 0;
    for (int axis = 1; axis <= 32; ++axis) {
        u8 set = 0;
        read_param_bit_on(record, 1006, axis, 1 << 3, set);
        mask |= u32{set} << (axis - 1);
    }
    return RC_OK;
}

// Functions of laser and punch machines, told by the letter of the first path.
i16 load_node_letter_flags(HandleRecord& record)
{
    PathBlock& block = nwa_path_block(record);
    const char letter = record.node_work_area->system.mt_letters[1];
    block.punch_feature =
        letter == 'P' || (letter == 'L' && param_bit(record, 9958, 3) && param_bit(record, 16242, 0));
    block.laser_inch_power_flag =
        (letter == 'L' || letter == 'P') && (param_bit(record, 9980, 3) || param_bit(record, 16242, 7));
    return RC_OK;
}

i16 load_axis_parameters(HandleRecord& record)
{
    PathBlock& block = nwa_path_block(record);
    block.laser_increment_bits = param_byte(record, 5042);
    std::array<u8, MAX_AXES> values{};
    read_param_axis_bytes(record, 1013, values);
    std::ranges::copy(values, block.laser_axis_flags);
    return RC_OK;
}

// The laser unit of the path, if it has one.
i16 load_laser_unit(HandleRecord& record)
{
    PathBlock& block = nwa_path_block(record);
    block.laser_unit_index = static_cast<u16>(read_diagnosis(record, 2548) - 1);
    block.laser_pierce_limit = !param_bit(record, 29900, 0) && read_diagnosis(record, 908) > 0;
    u8 flags[2] = {};
    if (block.laser_unit_index != LASER_UNIT_NONE)
        read_laser_unit_flags(record, block.laser_unit_index, flags);
    block.laser_unit_ext1 = flags[0] == 1;
    block.laser_unit_ext2 = flags[1] == 1;
    return RC_OK;
}

i16 load_path_combined_flags(HandleRecord& record)
{
    PathBlock& block = nwa_path_block(record);
    block.flag_15901_9886_9961 =
        param_bit(record, 15901, 3) && param_bit(record, 9886, 0) && param_bit(record, 9961, 4);
    const u8 byte_9906 = param_byte(record, 9906);
    const bool applies = (param_bit(record, 9995, 7) || (byte_9906 & 0x18)) && (byte_9906 & 0x02);
    block.flag_13210_b2 = applies && param_bit(record, 13210, 2);
    return RC_OK;
}

i16 ask_item_table(HandleRecord& record)
{
    PathAnswers& answers = nwa_path_block(record).answers;
    answers.item_table_present = ask(record, {.command = 0x1133}, answers.item_table_size) == RC_OK;
    return RC_OK;
}

constexpr Row PATH_ROWS[] = {
    {ask_tool_offsets, ASKED},
    {load_tool_offset_layout},
    {ask_tool_offset_flag_e, ASKED},
    {answer_of<&PathAnswers::zofs_count, 0x0013>, ASKED},
    {answer_of<&PathAnswers::zofs_ext_count, 0x0014>, ASKED},
    {ask_macro_range, ASKED},
    {load_macro_name_table},
    {ask_1035, ASKED},
    {load_operator_panel},
    {load_command_cache},
    {answer_of<&PathAnswers::intchk_count, 0x005B>, ASKED},
    {bit_of<&PathBlock::o8_programs, 11317, 0>},
    {ask_pmacro_kinds, ASKED},
    {read_pmacro_block_info},
    {ask_real_time_macros, ASKED},
    {read_pmacro_word_info},
    {load_message_types},
    {ask_message_types, ASKED},
    {load_axis_mask_1006},
    {bit_of<&PathBlock::flag_9957_b0, 9957, 0>},
    {bit_of<&PathBlock::flag_9957_b4, 9957, 4>},
    {bit_of<&PathBlock::flag_16282_b5, 16282, 5>},
    {bit_of<&PathBlock::flag_9957_b2, 9957, 2>},
    {bit_of<&PathBlock::flag_9982_b0, 9982, 0>},
    {bit_of<&PathBlock::flag_16500_b0, 16500, 0>},
    {load_node_letter_flags},
    {bit_of<&PathBlock::laser_pscd_enabled, 9983, 4>},
    {bit_of<&PathBlock::laser_pscd_gen2, 9980, 2>},
    {bit_of<&PathBlock::laser_edge2_enabled, 9983, 2>},
    {bit_of<&PathBlock::laser_nozzle_a, 9960, 3>},
    {bit_of<&PathBlock::laser_nozzle_b, 9991, 1>},
    {bit_of<&PathBlock::laser_nozzle_c, 9992, 0>},
    {bit_of<&PathBlock::laser_trend_alt, 9961, 3>},
    {bit_of<&PathBlock::laser_trend_enabled, 9961, 6>},
    {load_axis_parameters},
    {load_laser_unit},
    {load_path_combined_flags},
    {diagnosis_of<&PathBlock::laser_trend_ready, 8774>},
    {diagnosis_of<&PathBlock::diag8777_byte, 8777>},
    {bit_of<&PathBlock::flag_9821_b7, 9821, 7>},
    {bit_of<&PathBlock::flag_301_b1, 301, 1>},
    {bit_of<&PathBlock::index_table_large, 9831, 0>},
    {byte_of<&PathBlock::laser_bits_29900, 29900>},
    {byte_of<&PathBlock::laser_bits_29901, 29901>},
    {byte_of<&PathBlock::laser_bits_26202, 26202>},
    {ask_item_table, ASKED},
};

} // namespace

i16 configure_paths(HandleRecord& record)
{
    record.node_ready = false;
    i16 result = load_rows(record, NODE_ROWS, restore_node_info(record));

    const u16 paths = record.node_work_area->system.path_count;
    for (u16 path = 0; result == RC_OK && path < paths; ++path) {
        const PathVisit visit(record, path);
        nwa_path_block(record) = {};
        result = load_rows(record, PATH_ROWS, restore_path_info(record));
    }
    record.node_ready = true;
    return result;
}

} // namespace kalep
