// What the second generation's servo bus connects, and how it does.
#include <kalep/servo_bus.h>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/records.h"
#include "core/tables/service_tables.h"

using namespace kalep;

namespace
{

struct List {
    u16 command;
    u16 in_request, in_work_area; // rows
    RecordLayout row;
    i16 first_line = 1, first = 1;
    bool sends_zeros = true; // as many as it wants to be answered
};

constexpr RecordLayout UNIT = "2*u16 u32"_record;
constexpr RecordLayout AMPLIFIER_SETTINGS = "u16 7*u32 u16 u32"_record;
constexpr RecordLayout MAINTENANCE = "u16 u32 u16 9*u32 u16 23*u8 3*u32 u8"_record;

constexpr List SLAVES{0x10ED, 240, 256, "u16 2*u8"_record};
constexpr List SERVOS{0x10EE, 80, 85, "2*u16 u32 4*x8"_record};
constexpr List SPINDLES{0x10EF, 120, 128, UNIT};
constexpr List PULSE_MODULES{0x10F0, 19, 20, "9*u16 8*u32"_record};
constexpr List BUS_UNITS{.command = 0x1103, .in_request = 120, .in_work_area = 128, .row = UNIT, .first = 0};
constexpr List SERVO_AMPLIFIER_SETTINGS{0x10F1, 26, 28, AMPLIFIER_SETTINGS};
constexpr List SPINDLE_AMPLIFIER_SETTINGS{0x10F3, 26, 28, AMPLIFIER_SETTINGS};
constexpr List PULSE_MODULE_SETTINGS{0x10F4, 21, 23, "u16 4*u32 u16 6*u32"_record};

// These are of no line.
constexpr i16 NO_LINE = 0;
constexpr List AXIS_SETTINGS{.command = 0x10F5,
                             .in_request = 26,
                             .in_work_area = 28,
                             .row = "u16 u32 u16 2*u32 10*u16"_record,
                             .first_line = NO_LINE,
                             .sends_zeros = false};
constexpr List SERVO_MAINTENANCE{0x10F6, 11, 12, MAINTENANCE, NO_LINE};
constexpr List SPINDLE_MAINTENANCE{0x10F7, 11, 20, MAINTENANCE, NO_LINE};
constexpr List WARNINGS{0x1105, 13, 14, "4*u16 16*u32"_record, NO_LINE};
constexpr List WARNING_HISTORY{0x1107, 12, 12, "u16 5*u8 x8 4*u16 16*u32"_record, NO_LINE};

constexpr u16 USUAL_MODE = 0;

i16 check_mode(HandleRecord& record, u16 mode)
{
    return mode > 1 ? refuse(record, RC_DATA, 1) : i16{RC_OK};
}

constexpr u8 flags_of(u16 mode)
{
    return mode == 1 ? 0x80 : 0;
}

i16 read_list(HandleRecord& record, const List& list, u16 mode, i16 line, i16 start, i16* count, void* rows)
{
    if (!count || !rows || *count < 1) return RC_LENGTH;
    if (start < list.first) return RC_NUMBER;
    if (line < list.first_line) return RC_ATTRIBUTE;
    if (i16 wrong = check_mode(record, mode)) return wrong;

    const u32 size = list.row.size;
    const Pieces pieces{
        .of = list.in_request, .within = list.in_work_area, .end = RC_NUMBER, .keep_count = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        std::byte answer[960];
        Output room = std::span(answer).first(n * size);
        room.record = size;
        const Piece piece = ask_list(record,
                                     {.command = list.command,
                                      .arg1 = start + done,
                                      .arg2 = n,
                                      .arg3 = line,
                                      .type = DATA_BYTES,
                                      .length = static_cast<i16>(list.sends_zeros ? n * size : 0),
                                      .flags = flags_of(mode)},
                                     room);
        // Callers keep what lies between the fields of their rows.
        std::byte* target = static_cast<std::byte*>(rows) + done * size;
        for (u32 i = 0; i < piece.count; ++i) copy_fields(list.row, answer + i * size, target + i * size);
        return piece;
    });
}

i16 read_count(HandleRecord& record, u16 command, u16* count)
{
    return ask(record, {.command = command}, *count);
}

} // namespace

// ---- What is connected -------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_info(u16 handle, u16 mode, QvlkInfo* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        if (i16 wrong = check_mode(record, mode)) return wrong;
        QvlkInfo answer;
        if (i16 failed =
                ask(record,
                    {.command = 0x10EC, .type = DATA_BYTES, .length = sizeof answer, .flags = flags_of(mode)},
                    answer))
            return failed;
        info->byte = answer.byte;
        info->word = answer.word;
        const u32 lines = record.node_work_area->system.kernel_layout_version;
        std::copy_n(answer.lines, std::min<u32>(lines, std::size(answer.lines)), info->lines);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_slvunt(u16 handle, i16 mode, i16 line, i16 start, i16* count,
                                              QvlkSlvuntRow* rows)
{
    return framed<read_list, Gate::capability>(handle, SLAVES, mode, line, start, Optional{count},
                                               Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_slu_sv(u16 handle, i16 line, i16 start, i16* count, QvlkSluSvRow* rows)
{
    return framed<read_list, Gate::capability>(handle, SERVOS, USUAL_MODE, line, start, Optional{count},
                                               Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_slu_sp(u16 handle, i16 line, i16 start, i16* count, QvlkSluSpRow* rows)
{
    return framed<read_list, Gate::capability>(handle, SPINDLES, USUAL_MODE, line, start, Optional{count},
                                               Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_slu_pm(u16 handle, i16 line, i16 start, i16* count, QvlkSluPmRow* rows)
{
    return framed<read_list, Gate::capability>(handle, PULSE_MODULES, USUAL_MODE, line, start,
                                               Optional{count}, Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_vlnkunt(u16 handle, i16 line, i16 start, i16* count,
                                               QvlkVlnkuntRow* rows)
{
    return framed<read_list, Gate::capability>(handle, BUS_UNITS, USUAL_MODE, line, start, Optional{count},
                                               Optional{rows});
}

// ---- How it is set -----------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_as_amp_sv(u16 handle, i16 line, i16 start, i16* count,
                                                 QvlkAsAmpRow* rows)
{
    return framed<read_list, Gate::capability>(handle, SERVO_AMPLIFIER_SETTINGS, USUAL_MODE, line, start,
                                               Optional{count}, Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_as_amp_sp(u16 handle, i16 line, i16 start, i16* count,
                                                 QvlkAsAmpRow* rows)
{
    return framed<read_list, Gate::capability>(handle, SPINDLE_AMPLIFIER_SETTINGS, USUAL_MODE, line, start,
                                               Optional{count}, Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_as_plsmod(u16 handle, i16 line, i16 start, i16* count,
                                                 QvlkAsPlsmodRow* rows)
{
    return framed<read_list, Gate::capability>(handle, PULSE_MODULE_SETTINGS, USUAL_MODE, line, start,
                                               Optional{count}, Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_as_sv_axis(u16 handle, i16 start, i16* count, QvlkAsSvAxisRow* rows)
{
    return framed<read_list, Gate::capability>(handle, AXIS_SETTINGS, USUAL_MODE, NO_LINE, start,
                                               Optional{count}, Optional{rows});
}

// ---- How it does -------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_mainte_sv(u16 handle, i16 start, i16* count, QvlkMainteRow* rows)
{
    return framed<read_list, Gate::capability>(handle, SERVO_MAINTENANCE, USUAL_MODE, NO_LINE, start,
                                               Optional{count}, Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_mainte_sp(u16 handle, i16 start, i16* count, QvlkMainteRow* rows)
{
    return framed<read_list, Gate::capability>(handle, SPINDLE_MAINTENANCE, USUAL_MODE, NO_LINE, start,
                                               Optional{count}, Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_warning_msg(u16 handle, i16 start, i16* count, QvlkWarningRow* rows)
{
    return framed<read_list, Gate::capability>(handle, WARNINGS, USUAL_MODE, NO_LINE, start, Optional{count},
                                               Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_warnhst_msg(u16 handle, i16 start, i16* count, QvlkWarnhstRow* rows)
{
    return framed<read_list, Gate::capability>(handle, WARNING_HISTORY, USUAL_MODE, NO_LINE, start,
                                               Optional{count}, Optional{rows});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_warning_cnt(u16 handle, u16* count)
{
    return framed<read_count, Gate::capability>(handle, 0x1104, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_warnhst_cnt(u16 handle, u16* count)
{
    return framed<read_count, Gate::capability>(handle, 0x1106, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_almstate(u16 handle, u8* first, u8* second)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!first) return RC_NUMBER;
        if (!second) return RC_LENGTH;
        u8 answer[4];
        if (i16 failed = ask(record, {.command = 0x10F8}, answer)) return failed;
        *first = answer[0];
        *second = answer[1];
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_sysalm(u16 handle, i16 selector, QvlkSysAlarm* alarm)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!alarm) return RC_LENGTH;
        return ask(record, {.command = 0x10F9, .arg1 = selector, .type = DATA_BYTES}, *alarm);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdqvlk_comstatdtl(u16 handle, i16 line, i16 kind, i16 start, i16* count,
                                                  QvlkComStatDetail* details)
{
    constexpr i32 LAST = 32;
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!count || !details || *count < 1) return RC_LENGTH;
        if (start < 0 || start > LAST) return RC_NUMBER;
        if (kind < 1 || kind > 2) return RC_DATA;
        if (line < 1 || line > record.node_work_area->system.kernel_layout_version) return RC_ATTRIBUTE;

        const i32 wanted = std::min(*count, static_cast<i16>(LAST + 1 - start));
        i32 missing = 0;
        i16 done = 0;
        for (; done < wanted; ++done) {
            QvlkComstatDetail found;
            if ((missing = read_qvlk_comstat_detail(record, line, kind, start + done, found))) break;
            std::ranges::copy(found.words, details[done].values);
            std::ranges::copy(found.bytes, details[done].bytes);
        }
        *count = done;
        return missing == 0 ? RC_OK : missing == NOT_CONSISTENT ? RC_BUSY : RC_SYSTEM;
    });
}
