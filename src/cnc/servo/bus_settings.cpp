#include "cnc/servo/bus_settings.h"

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/records.h"

namespace kalep
{

namespace
{

constexpr RecordLayout AMPLIFIER = "2*u16 8*u32 u16 u32"_record;
constexpr RecordLayout PULSE_MODULE = "2*u16 14*u32"_record;
constexpr RecordLayout AXIS = "u16 2*x8 3*u32 7*u16 2*x8"_record;
constexpr RecordLayout MAINTENANCE = "u16 2*x8 11*u32 5*u16"_record;

// What is written of the axes.
constexpr RecordLayout AXIS_SETTINGS = "16*x8 7*u16 2*x8"_record;
constexpr RecordLayout SERVO_AXIS_SETTINGS = "16*x8 10*u16"_record;

const ChannelPairs& lines_of(const HandleRecord& record)
{
    return record.node_work_area->config.channel_pairs;
}

u32 count_lines(const HandleRecord& record)
{
    const ChannelPairs& lines = lines_of(record);
    return std::min<u32>(lines.count, std::size(lines.first));
}

bool has_line(const HandleRecord& record, u32 line)
{
    return line >= 1 && line <= count_lines(record);
}

u32 axes_of(const HandleRecord& record)
{
    return record.node_work_area->system.ctrl_axes;
}

i16 cut_range(u32 start, u32 last, u32& count)
{
    if (start < 1 || start > last) return RC_NUMBER;
    count = std::min(count, last - start + 1);
    return RC_OK;
}

// ---- Reads -------------------------------------------------------------------------------------------

template <typename Row>
i16 read_rows(HandleRecord& record, Question question, u32 in_request, u32 start, u32 last, u32* count,
              Row* rows)
{
    if (i16 wrong = cut_range(start, last, *count)) return wrong;
    return in_pieces(count, {.of = in_request, .end = RC_NUMBER}, [&](u32 done, u32 n) {
        question.arg1 = start + done;
        question.arg2 = n;
        return ask_list(record, question, std::span(rows + done, n));
    });
}

// Callers keep what lies between the fields of their rows. read(done, n, work) reads the next n rows.
template <const RecordLayout& fields, u32 work_area, typename Row, typename Read>
i16 read_for_caller(i16* count, Row* rows, Read read)
{
    const Pieces pieces{.of = work_area, .end = RC_NUMBER, .keep_count = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) -> Piece {
        Row work[work_area];
        if (i16 failed = read(done, &n, work)) return {failed, 0};
        for (u32 i = 0; i < n; ++i) copy_fields<fields>(work[i], rows[done + i]);
        return {RC_OK, n};
    });
}

// ---- Writes ------------------------------------------------------------------------------------------

i16 write_numbers(HandleRecord& record, u16 command, u32 line, u32 start, u32 count, const u16* numbers)
{
    constexpr u32 IN_REQUEST = 32;
    return in_pieces(&count, {.of = IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        u32 sent[IN_REQUEST];
        std::copy_n(numbers + done, n, sent);
        return {ask(record, {.command = command,
                             .arg1 = start + done,
                             .arg2 = n,
                             .arg3 = line,
                             .data = std::span(sent, n)}),
                n};
    });
}

// question(done, n) asks to write the next n rows.
template <const RecordLayout& settings, u32 in_request, typename Row, typename MakeQuestion>
i16 write_settings(HandleRecord& record, u32 count, const Row* rows, MakeQuestion question)
{
    return in_pieces(&count, {.of = in_request}, [&](u32 done, u32 n) -> Piece {
        Row sent[in_request] = {};
        for (u32 i = 0; i < n; ++i) copy_fields<settings>(rows[done + i], sent[i]);
        Question asked = question(done, n);
        asked.data = std::span(sent, n);
        return {ask(record, asked), n};
    });
}

i16 write_line_numbers(HandleRecord& record, u16 command, i16 line, i16 start, i16 count, const u16* numbers)
{
    if (line < 0) return RC_ATTRIBUTE;
    if (start < 1) return RC_NUMBER;
    if (count < 1) return RC_LENGTH;
    return write_numbers(record, command, line, start, count, numbers);
}

i16 act(HandleRecord& record, u16 command, i32 value)
{
    return ask(record, {.command = command, .arg1 = value});
}

} // namespace

i16 cnc_rdvlnk_info_impl(HandleRecord& record, u32* lines, u32* amplifiers, u32* pulse_modules)
{
    const ChannelPairs& found = lines_of(record);
    *lines = count_lines(record);
    std::ranges::copy(found.first, amplifiers);
    std::ranges::copy(found.second, pulse_modules);
    return RC_OK;
}

i16 cnc_rdvlnk_amp_impl(HandleRecord& record, u32 line, u32 start, u32* count, VlnkAmpRow* rows)
{
    if (!has_line(record, line)) return RC_ATTRIBUTE;
    return read_rows(record, {.command = 0x1063, .arg3 = line}, 22, start, lines_of(record).first[line - 1],
                     count, rows);
}

i16 cnc_rdvlnk_plsmod_impl(HandleRecord& record, u32 line, u32 start, u32* count, VlnkPlsmodRow* rows)
{
    if (!has_line(record, line)) return RC_ATTRIBUTE;
    return read_rows(record, {.command = 0x1064, .arg3 = line}, 16, start, lines_of(record).second[line - 1],
                     count, rows);
}

i16 cnc_rdvlnk_axis_impl(HandleRecord& record, u32 start, u32* count, VlnkAxisRow* rows)
{
    return read_rows(record, {.command = 0x1065}, 30, start, axes_of(record), count, rows);
}

i16 cnc_rdvlnk_mainte_impl(HandleRecord& record, u32 start, u32* count, VlnkMainteRow* rows)
{
    return read_rows(record, {.command = 0x1066}, 16, start, axes_of(record), count, rows);
}

i16 cnc_wrvlnk_axis_num_impl(HandleRecord& record, u32 line, u32 start, u32 count, const u16* numbers)
{
    if (!has_line(record, line)) return RC_ATTRIBUTE;
    if (i16 wrong = cut_range(start, lines_of(record).first[line - 1], count)) return wrong;
    return write_numbers(record, 0x207C, line, start, count, numbers);
}

i16 cnc_wrvlnk_axis_impl(HandleRecord& record, u32 start, i16 selector, u32 count, const VlnkAxisRow* rows)
{
    if (i16 wrong = cut_range(start, axes_of(record), count)) return wrong;
    return write_settings<AXIS_SETTINGS, 30>(record, count, rows, [&](u32 done, u32 n) -> Question {
        return {.command = 0x207D, .arg1 = start + done, .arg2 = selector, .arg3 = n};
    });
}

i16 cnc_vlnk_autoset_impl(HandleRecord& record, i16 value)
{
    return act(record, 0x207E, value);
}

} // namespace kalep

// ---- Exported functions: the first generation --------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdvlnk_info(u16 handle, VlnkInfo* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        u32 lines, amplifiers[8], pulse_modules[8];
        cnc_rdvlnk_info_impl(record, &lines, amplifiers, pulse_modules);
        info->line_count = lines;
        for (u32 i = 0; i < lines; ++i)
            info->lines[i] = {static_cast<u16>(amplifiers[i]), static_cast<u16>(pulse_modules[i])};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdvlnk_amp(u16 handle, i16 line, i16 start, i16* count, VlnkAmpRow* rows)
{
    return framed<Gate::capability>(handle, {count, rows}, [&](HandleRecord& record) {
        return read_for_caller<AMPLIFIER, 73>(count, rows, [&](u32 done, u32* n, VlnkAmpRow* work) {
            return cnc_rdvlnk_amp_impl(record, line, start + done, n, work);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdvlnk_plsmod(u16 handle, i16 line, i16 start, i16* count,
                                              VlnkPlsmodRow* rows)
{
    return framed<Gate::capability>(handle, {count, rows}, [&](HandleRecord& record) {
        return read_for_caller<PULSE_MODULE, 51>(count, rows, [&](u32 done, u32* n, VlnkPlsmodRow* work) {
            return cnc_rdvlnk_plsmod_impl(record, line, start + done, n, work);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdvlnk_axis(u16 handle, i16 start, i16* count, VlnkAxisRow* rows)
{
    return framed<Gate::capability>(handle, {count, rows}, [&](HandleRecord& record) {
        return read_for_caller<AXIS, 96>(count, rows, [&](u32 done, u32* n, VlnkAxisRow* work) {
            return cnc_rdvlnk_axis_impl(record, start + done, n, work);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdvlnk_mainte(u16 handle, i16 start, i16* count, VlnkMainteRow* rows)
{
    return framed<Gate::capability>(handle, {count, rows}, [&](HandleRecord& record) {
        return read_for_caller<MAINTENANCE, 52>(count, rows, [&](u32 done, u32* n, VlnkMainteRow* work) {
            return cnc_rdvlnk_mainte_impl(record, start + done, n, work);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrvlnk_axis_num(u16 handle, i16 line, i16 start, i16 count,
                                                const u16* numbers)
{
    return framed<Gate::capability>(handle, {numbers}, [&](HandleRecord& record) {
        return count < 1 ? i16{RC_LENGTH} : cnc_wrvlnk_axis_num_impl(record, line, start, count, numbers);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrvlnk_axis(u16 handle, i16 start, i16 selector, i16 count,
                                            const VlnkAxisRow* rows)
{
    return framed<Gate::capability>(handle, {rows}, [&](HandleRecord& record) {
        return count < 1 ? i16{RC_LENGTH} : cnc_wrvlnk_axis_impl(record, start, selector, count, rows);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_vlnk_autoset(u16 handle, i16 value)
{
    return framed<cnc_vlnk_autoset_impl, Gate::capability>(handle, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_vlnk_reset(u16 handle, i16 value)
{
    return framed<act, Gate::capability>(handle, 0x207F, value);
}

// ---- Exported functions: the second generation -------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_wrqvlk_as_axis_num(u16 handle, i16 line, i16 start, i16 count,
                                                   const u16* numbers)
{
    return framed<write_line_numbers, Gate::capability>(handle, 0x21ED, line, start, count, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrqvlk_as_spdl_num(u16 handle, i16 line, i16 start, i16 count,
                                                   const u16* numbers)
{
    return framed<write_line_numbers, Gate::capability>(handle, 0x21EF, line, start, count, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrqvlk_as_sv_axis(u16 handle, i16 start, i16 selector, i16 count,
                                                  const QvlkAsSvAxisRow* rows)
{
    return framed<Gate::capability>(handle, {rows}, [&](HandleRecord& record) -> i16 {
        if (count < 1) return RC_LENGTH;
        if (start < 1) return RC_NUMBER;
        return write_settings<SERVO_AXIS_SETTINGS, 14>(record, count, rows, [&](u32 done, u32 n) -> Question {
            return {.command = 0x21F0, .arg1 = start + done, .arg2 = n, .arg3 = selector};
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_as_hrv(u16 handle, u16* value)
{
    return framed<Gate::capability>(
        handle, {value}, [&](HandleRecord& record) { return ask(record, {.command = 0x10F2}, *value); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrqvlk_as_hrv(u16 handle, u16 value)
{
    return framed<act, Gate::capability>(handle, 0x21EE, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_qvlk_autoset(u16 handle)
{
    return framed<act, Gate::capability>(handle, 0x21F1, 0);
}

KALEP_EXPORT i16 KALEP_CALL cnc_qvlk_reset(u16 handle)
{
    return framed<act, Gate::capability>(handle, 0x21F2, 0);
}
