#include "cnc/status/sysinfo.h"

#include <algorithm>
#include <cstring>

#include <kalep/servo.h>

#include "cnc/status/timers.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/records.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

struct ModelSeries {
    char code[2];
    u16 number;
};
constexpr ModelSeries MODEL_SERIES[] = {
    {{'K', '1'}, 7},  {{'K', '2'}, 8},  {{'K', '3'}, 9},  {{'K', '4'}, 13}, {{'K', '5'}, 14},
    {{'K', '6'}, 15}, {{'K', '7'}, 16}, {{'K', '8'}, 17}, {{'K', '9'}, 18}, {{'L', '1'}, 19},
    {{'L', '2'}, 20}, {{'L', '3'}, 21}, {{'L', '4'}, 22},
};

// Models whose custom macros have codes of their own.
constexpr u16 MACRO_MODELS[] = {letters_word({'K', '8'}), letters_word({'K', '9'})};

constexpr u32 PANEL_LANGUAGE_LOCKED = 3280; // parameter, bit 0

// Axes of the record's path, as system information reports them.
u16 reported_axes(HandleRecord& record)
{
    const PathSystemRow& row = path_row(record);
    const bool alternative = record.node_work_area->config.alt_axis_feature;
    const bool hidden = record.node_work_area->config.hidden_path_flag;
    if (!alternative && !hidden) return row.axes;
    if (record.options[LIBOPT_ALT_AXIS_MODE]) return row.alt_axes;
    const bool live = ((record.sysinfo_flag & 1) && alternative) || ((record.sysinfo_flag & 2) && hidden);
    return live ? static_cast<u16>(path_axes_count(record)) : row.alt_axes;
}

constexpr u16 dos_date(const u16 (&clock)[6])
{
    return static_cast<u16>((clock[0] - 1980) % 128 << 9 | (clock[1] & 15) << 5 | (clock[2] & 31));
}

constexpr u16 dos_time(const u16 (&clock)[6])
{
    return static_cast<u16>(clock[3] << 11 | (clock[4] & 63) << 5 | (clock[5] / 2 & 31));
}

PathSummary summarize_path(HandleRecord& record)
{
    const NodeConfig& config = record.node_work_area->config;
    const PathSystemRow& row = path_row(record);
    const PathBlock& block = path_block(record);
    PathSummary path{};
    path.type_letters = letters_word(row.type_letters);
    path.path_kind = row.path_kind;
    path.word48 = row.path_word48;
    path.axes = reported_axes(record);
    const u16 words[] = {row.servo_axes, row.spindles,  row.group_no,
                         row.row_word7,  row.row_word8, row.row_word9};
    std::ranges::copy(words, path.row_words);
    path.tofs_type_word = block.answers.tofs_type_word;
    path.tofs_compound = static_cast<u16>(static_cast<i8>(block.answers.tofs_compound));
    path.flags = (block.laser_pscd_enabled != 0) | (block.laser_pscd_gen2 != 0) << 1 |
                 (config.opens_laser != 0) << 2 | (config.opens_punch_too != 0) << 3;
    return path;
}

} // namespace

i16 cnc_sysinfo_impl(HandleRecord& record, SysInfoRecord* info)
{
    const NodeWorkArea& node = *record.node_work_area;
    const SystemWords& system = node.system;
    info->addinfo = static_cast<i16>(system.addinfo);
    info->max_axes = static_cast<i16>(system.max_axes);
    std::memcpy(info->model_code, system.model_code, sizeof info->model_code);
    std::memcpy(info->mt_letters, system.mt_letters, sizeof info->mt_letters);
    std::memcpy(info->series, system.series, sizeof info->series);
    std::memcpy(info->version, system.version, sizeof info->version);
    const u16 second_path = node.path_rows[1].path_word48;
    if (record.options[LIBOPT_HIDE_PATHS] && second_path >= 2 && second_path <= 4) info->mt_letters[0] = ' ';
    const u16 axes = reported_axes(record);
    info->axis_digits[0] = static_cast<char>('0' + axes / 10);
    info->axis_digits[1] = static_cast<char>('0' + axes % 10);
    return RC_OK;
}

void read_sysinfo_ex(HandleRecord& record, SummaryFor reader, NodeSystemSummary& summary)
{
    const NodeWorkArea& node = *record.node_work_area;
    const SystemWords& system = node.system;
    summary = {};
    const auto model = std::ranges::find(MODEL_SERIES, model_code_word(record),
                                         [](const ModelSeries& row) { return letters_word(row.code); });
    if (model != std::end(MODEL_SERIES)) summary.series_number = model->number;
    summary.constant5 = 5;
    summary.constant3 = 3;
    summary.max_axes = system.max_axes;
    summary.max_spindles = system.max_spindles;
    summary.max_paths = system.max_paths;
    summary.max_path_groups = system.max_path_groups;
    summary.system_word5 = system.system_word5;
    summary.ctrl_axes = system.ctrl_axes;
    summary.ctrl_servos = system.ctrl_servos;
    summary.ctrl_spindles = system.ctrl_spindles;
    summary.path_count = visible_path_count(record);
    summary.path_group_count = system.path_group_count;
    summary.system_word11 = system.system_word11;
    summary.capability_word = reader == SummaryFor::application
                                  ? system.capability_word
                                  : static_cast<u16>(system.option_word_9968 | 1);
    summary.addinfo = system.addinfo & ~7;
    summary.has_tool_edges = node.config.tool_edge_data_flag != 0;

    u16 clock[6] = {1980, 1, 1};
    read_date_time(record, DATE_AND_TIME, clock); // without a clock the summary has the earliest date
    summary.date = dos_date(clock);
    summary.time = dos_time(clock);
    std::memcpy(record.remote_challenge, &summary.date, sizeof record.remote_challenge);

    for (u16 path = 0; path < system.path_count; ++path) {
        const PathVisit visit(record, path);
        summary.paths[path] = summarize_path(record);
    }
}

// ---- Components --------------------------------------------------------------------------------------

namespace
{

// Most records that one request asks for.
constexpr i16 SOFT_RECORDS = 40;
constexpr i16 SOFT_TEXT_RECORDS = 34;
constexpr i16 HARD_RECORDS = 26;
constexpr i16 HARD_TEXT_RECORDS = 17;

constexpr RecordLayout SOFT_TEXTS = "u16 t13 2*t5 3*x8"_record;
constexpr RecordLayout HARD_TEXTS = "u16 t14 i16 t13 t11 t9 t3 2*x8"_record;

template <typename Record, i16 most>
struct ComponentAnswer {
    u16 word;
    Record records[most];
};

// Asks for up to *count components and stores how many came.
template <typename Record, typename Answer>
i16 ask_components(HandleRecord& record, Question question, i16 start, i16 most, i16* count, Answer& answer)
{
    const i16 wanted = std::min(*count, most);
    *count = 0;
    if (wanted < 1) return RC_LENGTH;
    question.arg1 = start;
    question.arg2 = wanted;
    question.type = DATA_BYTES;
    const Reply reply = ask(record, question, answer);
    if (reply == RC_OK) *count = static_cast<i16>(std::min<u32>(reply.bytes / sizeof(Record), wanted));
    return reply;
}

} // namespace

i16 cnc_rdsyssoft3_impl(HandleRecord& record, i16 start, i16* count, i16* word, SysSoftRecord* records)
{
    ComponentAnswer<SysSoftRecord, SOFT_RECORDS> answer;
    if (i16 failed =
            ask_components<SysSoftRecord>(record, {.command = 0x1089}, start, SOFT_RECORDS, count, answer))
        return failed;
    std::copy_n(answer.records, *count, records);
    *word = static_cast<i16>(answer.word);
    return RC_OK;
}

i16 cnc_rdsyshard_impl(HandleRecord& record, i16 start, i16* count, SysHardRecord* records)
{
    SysHardRecord answer[HARD_RECORDS];
    if (i16 failed =
            ask_components<SysHardRecord>(record, {.command = 0x10A3}, start, HARD_RECORDS, count, answer))
        return failed;
    std::copy_n(answer, *count, records);
    return RC_OK;
}

i16 cnc_rdsyssoft3_str_impl(HandleRecord& record, i16 start, i16* count, i16* word,
                            SysSoftTextRecord* records)
{
    if (start < 1) {
        *count = 0;
        return RC_NUMBER;
    }
    ComponentAnswer<SysSoftTextRecord, SOFT_TEXT_RECORDS> answer;
    if (i16 failed = ask_components<SysSoftTextRecord>(record, {.command = 0x21C0}, start, SOFT_TEXT_RECORDS,
                                                       count, answer))
        return failed;
    for (i16 i = 0; i < *count; ++i) copy_fields<SOFT_TEXTS>(answer.records[i], records[i]);
    *word = static_cast<i16>(answer.word);
    return RC_OK;
}

i16 cnc_rdsyshard_str_impl(HandleRecord& record, i16 start, i16* count, i16* word, SysHardTextRecord* records)
{
    if (start < 1) {
        *count = 0;
        return RC_NUMBER;
    }
    ComponentAnswer<SysHardTextRecord, HARD_TEXT_RECORDS> answer;
    if (i16 failed = ask_components<SysHardTextRecord>(record, {.command = 0x21C1}, start, HARD_TEXT_RECORDS,
                                                       count, answer))
        return failed;
    for (i16 i = 0; i < *count; ++i) copy_fields<HARD_TEXTS>(answer.records[i], records[i]);
    *word = static_cast<i16>(answer.word);
    return RC_OK;
}

// ---- Small facts -------------------------------------------------------------------------------------

namespace
{

i16 read_interpolation_type(HandleRecord& record, const PathField<u8[2]>& read_bytes, u8* a, u8* b)
{
    u8 bytes[2];
    if (read_bytes(record, record.path_index, bytes) != 0) return RC_BUSY;
    *a = bytes[0];
    *b = bytes[1];
    return RC_OK;
}

} // namespace

i16 cnc_chglang_impl(HandleRecord& record, i8 language)
{
    if (param_bit(record, PANEL_LANGUAGE_LOCKED, 0)) return RC_NOT_AVAILABLE;
    if (language < 0) return RC_NUMBER;
    return ask(record, {.command = 0x20C3, .arg1 = language});
}

i16 cnc_rdipltp_impl(HandleRecord& record, u8* a, u8* b)
{
    return read_interpolation_type(record, read_interpolation_types, a, b);
}

i16 cnc_rdipltp_bg_impl(HandleRecord& record, u8* a, u8* b)
{
    return read_interpolation_type(record, read_interpolation_types_bg, a, b);
}

i16 cnc_rdioassigned_impl(HandleRecord& record, u16* a, u16* b)
{
    u16 words[2];
    if (read_io_assignment(record, record.path_index, words) != 0) return RC_UNKNOWN;
    *a = words[0];
    *b = words[1];
    return RC_OK;
}

i16 cnc_chkversion_impl(HandleRecord& record, u32* bits)
{
    u32& known = record.node_work_area->config.capability_bits;
    read_capability_bits(record, known);
    *bits = known;
    return RC_OK;
}

bool macroinfo_model_check(HandleRecord& record)
{
    return std::ranges::find(MACRO_MODELS, model_code_word(record)) != std::end(MACRO_MODELS);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

i16 not_supported(HandleRecord&, void*)
{
    return RC_NOT_AVAILABLE;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_sysinfo(u16 handle, SysInfoRecord* info)
{
    return framed<cnc_sysinfo_impl>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sysinfo_ex(u16 handle, SysInfoExRecord* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        NodeSystemSummary summary;
        read_sysinfo_ex(record, SummaryFor::application, summary);
        info->max_axes = summary.max_axes;
        info->max_spindles = summary.max_spindles;
        info->max_paths = summary.max_paths;
        info->max_path_groups = summary.max_path_groups;
        info->ctrl_axes = summary.ctrl_axes;
        info->ctrl_servos = summary.ctrl_servos;
        info->ctrl_spindles = summary.ctrl_spindles;
        info->path_count = summary.path_count;
        info->path_group_count = summary.path_group_count;
        info->addinfo = summary.addinfo;
        for (u16 i = 0; i < summary.path_count; ++i) {
            const PathSummary& path = summary.paths[i];
            SysInfoExPathEntry& entry = info->paths[i];
            entry.type_letters = path.type_letters;
            entry.path_kind = path.path_kind;
            entry.word48 = path.word48;
            entry.axes = path.axes;
            entry.servo_axes = path.row_words[0];
            entry.spindles = path.row_words[1];
            entry.group_no = path.row_words[2];
        }
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsyssoft3(u16 handle, i16 start, i16* count, i16* word,
                                           SysSoftRecord* records)
{
    return framed<cnc_rdsyssoft3_impl>(handle, start, count, word, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsyssoft3_str(u16 handle, i16 start, i16* count, i16* word,
                                               SysSoftTextRecord* records)
{
    return framed<cnc_rdsyssoft3_str_impl>(handle, start, count, word, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsyshard(u16 handle, i16 start, i16* count, SysHardRecord* records)
{
    return framed<cnc_rdsyshard_impl>(handle, start, count, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsyshard_str(u16 handle, i16 start, i16* count, i16* word,
                                              SysHardTextRecord* records)
{
    return framed<cnc_rdsyshard_str_impl>(handle, start, count, word, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_chglang(u16 handle, i8 language)
{
    return framed<cnc_chglang_impl, Gate::capability>(handle, language);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdipltp(u16 handle, u8* type)
{
    return framed<Gate::capability>(
        handle, {type}, [=](HandleRecord& record) { return cnc_rdipltp_impl(record, &type[0], &type[1]); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdipltp_bg(u16 handle, u8* type)
{
    return framed<Gate::capability>(handle, {type}, [=](HandleRecord& record) {
        return cnc_rdipltp_bg_impl(record, &type[0], &type[1]);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_settpnlcalib(u16 handle, i16 value)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x20DF, .arg1 = value, .type = DATA_WORDS});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsyssoft(u16 handle, void* record)
{
    return framed<not_supported>(handle, record);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdsyssoft2(u16 handle, void* record)
{
    return framed<not_supported>(handle, record);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdmdlconfig2(u16 handle, void* record)
{
    return framed<not_supported>(handle, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dtsvinfo(u16 handle, u16* state)
{
    return framed<Gate::capability>(handle, {state}, [&](HandleRecord& record) -> i16 {
        return read_dtsv_state(record, *state) == 0 ? RC_OK : RC_NO_OPTION;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_chkversion(u16 handle, u32* functions)
{
    return framed<cnc_chkversion_impl>(handle, functions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdioassigned(u16 handle, u16* first, u16* second)
{
    return framed<cnc_rdioassigned_impl, Gate::capability>(handle, first, second);
}
