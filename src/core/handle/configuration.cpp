// Which optional functions and table sizes a controller has: asked once, at the connect. Each row of the
// tables below loads one fact, in the order in which the controller is asked; what cannot be had stays 0.
//
// Busy is no "no" here either. A fact that nobody tells stays missing and counts as "none" for now; its row
// is loaded again, for a while by the connect, and once by each new handle of the node.
#include <algorithm>
#include <array>
#include <atomic>

#include "core/handle/connect.h"
#include "core/handle/diagnoses.h"
#include "core/handle/node_info.h"
#include "core/handle/nodes.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/link/gateway.h"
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

// Facts that are ASKED belong in NodeAnswers or PathAnswers: elsewhere they stay 0 when the map is valid.
enum Source : u8 {
    OWN,     // each process loads it for itself
    ASKED,   // a request whose answer the node information map keeps: skipped when that is valid
    DERIVED, // also what rows before it were answered: loaded again after them
};

struct Row {
    // RC_OK: the fact is known. RC_UNKNOWN: the controller cannot be used without it. Else nobody answered.
    i16 (*load)(HandleRecord& record);
    Source source = OWN;
};

constexpr u64 rows_from(std::span<const Row> rows, Source source)
{
    u64 bits = 0;
    for (std::size_t row = 0; row < rows.size(); ++row) bits |= u64{rows[row].source == source} << row;
    return bits;
}

// Loads the rows whose bits are set, and clears those that are known now.
i16 load_rows(HandleRecord& record, std::span<const Row> rows, u64& missing)
{
    if (missing) missing |= rows_from(rows, DERIVED);
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const u64 bit = u64{1} << row;
        if (!(missing & bit)) continue;
        const i16 result = rows[row].load(record);
        if (result == RC_OK) missing &= ~bit;
        if (result == RC_UNKNOWN || result == RC_TIMEOUT) return result;
    }
    return RC_OK;
}

// ---- Where facts are kept ----------------------------------------------------------------------------

template <typename T, typename Config> // NodeConfig, or the answers that it begins with
T& place(HandleRecord& record, T Config::* field)
{
    return record.node_work_area->config.*field;
}

template <typename T>
T& place(HandleRecord& record, T PathBlock::* field)
{
    return path_block(record).*field;
}

template <typename T>
T& place(HandleRecord& record, T PathAnswers::* field)
{
    return path_block(record).answers.*field;
}

// Other handles may read a fact while it is loaded late. What tells them that there is something is written
// last, and nothing is cleared first.
template <typename T>
void reveal(T& field, std::type_identity_t<T> value)
{
    std::atomic_ref(field).store(value, std::memory_order_release);
}

// What a row says of its question: a refusal is an answer, too.
i16 unless_missing(const Reply& reply)
{
    return reply == RC_BUSY || reply == RC_TIMEOUT ? reply.result : i16{RC_OK};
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
    i32 value;
    const Reply reply = read_diagnosis(record, number, value);
    place(record, field) = static_cast<u8>(value);
    return unless_missing(reply);
}

// ---- Requests ----------------------------------------------------------------------------------------

// The first word of an answer.
template <auto field, u16 command>
i16 answer_of(HandleRecord& record)
{
    u32 answer = 0;
    const Reply reply = ask(record, {.command = command}, answer);
    place(record, field) = answer;
    return unless_missing(reply);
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
    const Reply reply = ask(record, {.command = 0x1067, .type = DATA_BYTES}, answer);
    const u16 count = std::min<u16>(answer.count, std::size(answer.pairs));
    ChannelPairs& pairs = record.node_work_area->config.channel_pairs;
    for (int i = 0; i < count; ++i) {
        pairs.first[i] = answer.pairs[i].first;
        pairs.second[i] = answer.pairs[i].second;
    }
    reveal(pairs.count, count);
    return unless_missing(reply);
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
    return read_diagnosis_range(record, record.node_work_area->config.diag_stats) == 0 ? RC_OK : RC_UNKNOWN;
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
    config.has_pitch_error_words = param_bit(record, 9809, 0) && param_bit(record, 9922, 5);
    const auto read = config.has_pitch_error_words ? read_pitch_ranges_ext : read_pitch_ranges;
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
    const Reply reply = ask(record, {.command = 0x0074, .type = DATA_WORDS}, answer);
    // Another handle may add bits at the same time (cnc_chkversion).
    std::atomic_ref(record.node_work_area->config.capability_bits).fetch_or(answer & 0xFF007FF7);
    return unless_missing(reply);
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
    record.node_work_area->config.function64_gate = has_double_positions(record);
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

// Transfers of other programs can have its queue for minutes. Nobody waits for them here: who needs the
// answer and has none asks again (read_mcs_counts).
i16 ask_mcs_counts(HandleRecord& record)
{
    record.lock_wait = false;
    ask(record, {.command = 0x2218}, std::span(record.node_work_area->config.mcs_counts));
    record.lock_wait = true;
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
    const Reply reply = ask(record, {.command = 0x1128}, locked);
    record.node_work_area->config.param_lock = locked > 0;
    return unless_missing(reply);
}

constexpr Row NODE_ROWS[] = {
    {ask_channel_pairs, ASKED},
    {load_param_statistics, ASKED},
    {load_diagnosis_statistics},
    {load_diagnosis_index},
    {load_tool_offset_layouts},
    {load_pitch_ranges},
    {load_option_word},
    {bit_of<&NodeConfig::request_remap, 10339, 7>},
    {bit_of<&NodeConfig::class_flag_is_optional, 9918, 0>},
    {load_flag_11350},
    {load_transfer_mode},
    {bit_of<&NodeConfig::flag_9947, 9947, 3>},
    {ask_capability_bits, ASKED},
    {load_combined_flags},
    {bit_of<&NodeConfig::has_su_offsets, 9860, 5>},
    {bit_of<&NodeConfig::has_nutator_offsets, 9861, 6>},
    {bit_of<&NodeConfig::hidden_path_flag, 9888, 1>},
    {load_function64_gate},
    {bit_of<&NodeConfig::feature_14_30, 9916, 7>},
    {bit_of<&NodeConfig::axis_letters_in_alarms, 11368, 3>},
    {bit_of<&NodeConfig::flag_11356, 11356, 5>},
    {apply_feature_13104, DERIVED},
    {ask_mcs_counts, ASKED},
    {load_bg_macro_enabled},
    {bit_of<&NodeConfig::flag_11375, 11375, 6>},
    {bit_of<&NodeConfig::opens_laser, 9958, 2>},
    {bit_of<&NodeConfig::opens_punch_too, 9958, 3>},
    {load_config_words},
    {read_param_lock},
    {bit_of<&NodeConfig::flag_9915, 9915, 1>},
    {bit_of<&NodeConfig::has_program_queue, 24353, 7>},
    {bit_of<&NodeConfig::flag_11354, 11354, 2>},
    {bit_of<&NodeConfig::macro_ext_a, 9987, 6>},
    {bit_of<&NodeConfig::flag_9976, 9976, 2>},
    {bit_of<&NodeConfig::macro_ext_b, 9987, 3>},
};

// ---- A path ------------------------------------------------------------------------------------------

constexpr u32 COMPOUND_TOOL_OFFSETS = 10;

i16 ask_tool_offsets(HandleRecord& record)
{
    PathAnswers& answers = path_block(record).answers;
    u32 answer[6] = {};
    const Reply reply = ask(record, {.command = 0x0012}, std::span(answer));
    const bool compound = answer[0] == COMPOUND_TOOL_OFFSETS;
    answers.tofs_compound = compound;
    answers.tofs_type_word = compound ? 4 : static_cast<u16>(answer[0]);
    answers.tofs_flag_a = answer[2] == 2;
    answers.tofs_flag_b = answer[3] != 0;
    answers.tofs_flag_c = answer[4] != 0;
    answers.tofs_flag_d = answer[5] != 0;
    reveal(answers.tofs_count, answer[1]);
    return unless_missing(reply);
}

i16 load_tool_offset_layout(HandleRecord& record)
{
    const i32 result = load_path_offset_layout(record, record.path_index, path_block(record).tofs_path_desc);
    return result == 0 ? RC_OK : RC_UNKNOWN;
}

i16 ask_tool_offset_flag_e(HandleRecord& record)
{
    u32 answer = 0;
    const Reply reply = ask(record, {.command = 0x0070}, answer);
    path_block(record).answers.tofs_flag_e = answer != 0;
    return unless_missing(reply);
}

i16 ask_macro_range(HandleRecord& record)
{
    PathAnswers& answers = path_block(record).answers;
    u32 range[2] = {};
    const Reply reply = ask(record, {.command = 0x0016}, std::span(range));
    answers.macro_local_first = range[0];
    reveal(answers.macro_local_last, range[1]);
    return unless_missing(reply);
}

i16 ask_macro_code(HandleRecord& record)
{
    u32 code = 0xFFFF;
    const Reply reply = ask(record, {.command = 0x0017}, code);
    path_block(record).answers.macro_code = static_cast<u16>(code);
    return unless_missing(reply);
}

i16 load_macro_name_table(HandleRecord& record)
{
    path_block(record).macro_name_table = (param_byte(record, 9847) & 0x06) != 0;
    return RC_OK;
}

i16 ask_1035(HandleRecord& record)
{
    PathAnswers& answers = path_block(record).answers;
    const Reply reply = ask(record, {.command = 0x1035}, std::span(answers.answer_1035));
    if (reply != RC_OK) return unless_missing(reply);
    answers.max_1035_a = 999;
    answers.max_1035_b = 99999999;
    return RC_OK;
}

i16 load_operator_panel(HandleRecord& record)
{
    const u8 panel = param_byte(record, 9928);
    path_block(record).opnl_enabled = panel >> 7;
    path_block(record).opnl_switch_count = (panel & 0xA0) == 0xA0 ? 16 : 0;
    return RC_OK;
}

// The path can change between mill and lathe. Learned late, this makes the next reader renew the cache.
i16 load_change_of_kind(HandleRecord& record)
{
    PathBlock& block = path_block(record);
    block.cmd_cache.enabled = param_bit(record, 9820, 6) && block.answers.tofs_compound;
    return RC_OK;
}

i16 load_command_cache(HandleRecord& record)
{
    PathBlock& block = path_block(record);
    CmdCache& cache = block.cmd_cache;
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

// Succeeds when the variable exists.
Reply ask_pmacro_variable(HandleRecord& record, int kind, u32 number)
{
    return ask(record, {.command = 0x108A, .arg1 = number, .arg2 = number, .arg3 = kind, .flags = 0x80});
}

template <int kind>
i16 ask_pmacro_kind(HandleRecord& record)
{
    if (!read_pmacro_kind_flag(record, kind)) return RC_OK;
    const Reply first = ask_pmacro_variable(record, kind, 1);
    if (first != RC_OK) return unless_missing(first);
    const Reply last = ask_pmacro_variable(record, kind, 999);
    PathAnswers& answers = path_block(record).answers;
    answers.pmacro_local_count[kind] = 33;
    answers.pmacro_common1_count[kind] = 100;
    answers.pmacro_common5_count[kind] = last == RC_OK ? 500 : 50;
    reveal(answers.pmacro_kind_present[kind], 1);
    return unless_missing(last);
}

i16 read_pmacro_block_info(HandleRecord& record)
{
    PmacroBlocks blocks;
    if (read_pmacro_blocks(record, record.path_index, blocks) != 0) return RC_OK;
    PathBlock& path = path_block(record);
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
        path_block(record).pmacro_words = {1, table.flag != 0, table.attr, table.count};
    return RC_OK;
}

i16 ask_real_time_macros(HandleRecord& record)
{
    PathAnswers& answers = path_block(record).answers;
    u32 answer[3] = {};
    const Reply reply = ask(record, {.command = 0x0069}, std::span(answer));
    answers.rtm_vars_count = answer[1];
    answers.rtm_var_count = answer[2];
    reveal(answers.rtm_present, reply == RC_OK);
    return unless_missing(reply);
}

i16 load_message_types(HandleRecord& record)
{
    u8 sixteen = 1;
    read_param_bit(record, 11931, 1 << 1, sixteen);
    path_block(record).opmsg_16_types = sixteen;
    return RC_OK;
}

i16 ask_message_types(HandleRecord& record)
{
    u32 rows[17][4] = {};
    const Reply reply = ask(record, {.command = 0x0038}, rows);
    path_block(record).answers.opmsg_types_present = rows[0][0] != 0;
    path_block(record).answers.opmsg_type4_present = rows[4][0] != 0;
    return unless_missing(reply);
}

i16 load_halved_axes(HandleRecord& record)
{
    u32& mask = path_block(record).halved_axes;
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
    PathBlock& block = path_block(record);
    const char letter = record.node_work_area->system.mt_letters[1];
    block.punch_feature =
        letter == 'P' || (letter == 'L' && param_bit(record, 9958, 3) && param_bit(record, 16242, 0));
    block.laser_inch_power_flag =
        (letter == 'L' || letter == 'P') && (param_bit(record, 9980, 3) || param_bit(record, 16242, 7));
    return RC_OK;
}

i16 load_axis_parameters(HandleRecord& record)
{
    PathBlock& block = path_block(record);
    block.laser_increment_bits = param_byte(record, 5042);
    std::array<u8, MAX_AXES> values{};
    read_param_axis_bytes(record, 1013, values);
    std::ranges::copy(values, block.laser_axis_flags);
    return RC_OK;
}

// The laser unit of the path, if it has one.
i16 load_laser_unit(HandleRecord& record)
{
    PathBlock& block = path_block(record);
    i32 number;
    const Reply reply = read_diagnosis(record, 2548, number);
    const u16 unit = static_cast<u16>(number - 1);
    u8 flags[2] = {};
    if (unit != LASER_UNIT_NONE) read_laser_unit_flags(record, unit, flags);
    block.laser_unit_ext1 = flags[0] == 1;
    block.laser_unit_ext2 = flags[1] == 1;
    reveal(block.laser_unit_index, unit);
    return unless_missing(reply);
}

i16 load_laser_pierce_limit(HandleRecord& record)
{
    if (param_bit(record, 29900, 0)) return RC_OK;
    i32 limit;
    const Reply reply = read_diagnosis(record, 908, limit);
    path_block(record).laser_pierce_limit = limit > 0;
    return unless_missing(reply);
}

i16 load_path_combined_flags(HandleRecord& record)
{
    PathBlock& block = path_block(record);
    block.small_c_board =
        param_bit(record, 15901, 3) && param_bit(record, 9886, 0) && param_bit(record, 9961, 4);
    const u8 byte_9906 = param_byte(record, 9906);
    const bool applies = (param_bit(record, 9995, 7) || (byte_9906 & 0x18)) && (byte_9906 & 0x02);
    block.free_tool_numbers_by_path = applies && param_bit(record, 13210, 2);
    return RC_OK;
}

i16 ask_item_table(HandleRecord& record)
{
    PathAnswers& answers = path_block(record).answers;
    const Reply reply = ask(record, {.command = 0x1133}, answers.item_table_size);
    reveal(answers.item_table_present, reply == RC_OK);
    return unless_missing(reply);
}

constexpr Row PATH_ROWS[] = {
    {ask_tool_offsets, ASKED},
    {load_tool_offset_layout},
    {ask_tool_offset_flag_e, ASKED},
    {answer_of<&PathAnswers::zofs_count, 0x0013>, ASKED},
    {answer_of<&PathAnswers::zofs_ext_count, 0x0014>, ASKED},
    {ask_macro_range, ASKED},
    {ask_macro_code, ASKED},
    {load_macro_name_table},
    {ask_1035, ASKED},
    {load_operator_panel},
    {load_change_of_kind, DERIVED},
    {load_command_cache},
    {answer_of<&PathAnswers::intchk_count, 0x005B>, ASKED},
    {bit_of<&PathBlock::o8_programs, 11317, 0>},
    {ask_pmacro_kind<0>, ASKED},
    {ask_pmacro_kind<1>, ASKED},
    {ask_pmacro_kind<2>, ASKED},
    {read_pmacro_block_info},
    {ask_real_time_macros, ASKED},
    {read_pmacro_word_info},
    {load_message_types},
    {ask_message_types, ASKED},
    {load_halved_axes},
    {bit_of<&PathBlock::has_punch_tool_data, 9957, 0>},
    {bit_of<&PathBlock::has_punch_multi_tools, 9957, 4>},
    {bit_of<&PathBlock::allows_both_punch_kinds, 16282, 5>},
    {bit_of<&PathBlock::has_punch_zones, 9957, 2>},
    {bit_of<&PathBlock::allows_more_punch_zones, 9982, 0>},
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
    {load_laser_pierce_limit},
    {load_path_combined_flags},
    {diagnosis_of<&PathBlock::laser_trend_ready, 8774>},
    {diagnosis_of<&PathBlock::diag8777_byte, 8777>},
    {bit_of<&PathBlock::has_edm_cram, 9821, 7>},
    {bit_of<&PathBlock::screen_may_close_files_early, 301, 1>},
    {bit_of<&PathBlock::index_table_large, 9831, 0>},
    {byte_of<&PathBlock::laser_bits_29900, 29900>},
    {byte_of<&PathBlock::laser_bits_29901, 29901>},
    {byte_of<&PathBlock::laser_bits_26202, 26202>},
    {ask_item_table, ASKED},
};

static_assert(std::size(NODE_ROWS) < 64 && std::size(PATH_ROWS) < 64);

// ---- The node and its paths --------------------------------------------------------------------------

constexpr u64 rows_to_load(std::span<const Row> rows, bool map_is_valid)
{
    const u64 all = (u64{1} << rows.size()) - 1;
    return map_is_valid ? all & ~rows_from(rows, ASKED) : all;
}

// Whether one of these rows is missing.
bool lacks(const HandleRecord& record, u64 node_rows, u64 path_rows)
{
    const MissingFacts& missing = record.node_work_area->missing;
    return missing.of_node & node_rows ||
           std::ranges::any_of(missing.of_paths, [&](u64 rows) { return rows & path_rows; });
}

bool lacks_facts(const HandleRecord& record)
{
    return lacks(record, ~u64{}, ~u64{});
}

i16 load_missing(HandleRecord& record)
{
    NodeWorkArea& node = *record.node_work_area;
    i16 result = load_rows(record, NODE_ROWS, node.missing.of_node);
    for (u16 path = 0; result == RC_OK && path < node.system.path_count; ++path) {
        const PathVisit visit(record, path);
        result = load_rows(record, PATH_ROWS, node.missing.of_paths[path]);
    }
    return result;
}

} // namespace

i16 configure_paths(HandleRecord& record)
{
    NodeWorkArea& node = *record.node_work_area;
    node.missing.of_node = rows_to_load(NODE_ROWS, restore_node_info(record));
    for (u16 path = 0; path < node.system.path_count; ++path) {
        const PathVisit visit(record, path);
        node.missing.of_paths[path] = rows_to_load(PATH_ROWS, restore_path_info(record));
    }

    record.node_ready = false;
    i16 result = load_missing(record);
    Patience patience = Patience::up_to(record, BUSY_PATIENCE);
    constexpr u32 PAUSE = 10; // for the controller, which gets many questions in each round
    while (result == RC_OK && lacks_facts(record) && patience.sleep(PAUSE) == RC_OK)
        result = load_missing(record);
    record.node_ready = true;
    return result;
}

void ask_again(HandleRecord& record)
{
    if (!lacks_facts(record)) return;
    // The library lock is held. Whoever has a channel may be waiting for it, and a controller that hangs must
    // not keep everybody waiting.
    const auto load = [&] {
        const Channel lane0(record, 0, 0, false), lane1(record, 1, 0, false);
        if (lane0.result() == RC_OK && lane1.result() == RC_OK) load_missing(record);
    };
    const LibraryOptions options = record.options;
    record.options[LIBOPT_REQUEST_TIMING] = record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    if (!platform::guarded(load)) release_node_locks(record, Drain::yes);
    record.options = options;
}

bool lacks_tool_offsets(const HandleRecord& record)
{
    static_assert(PATH_ROWS[0].load == ask_tool_offsets);
    return record.node_work_area->missing.of_paths[record.path_index] & 1;
}

bool lacks_shared_facts(const HandleRecord& record)
{
    return lacks(record, rows_from(NODE_ROWS, ASKED), rows_from(PATH_ROWS, ASKED));
}

} // namespace kalep
