#include "cnc/machine/safety.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "cnc/axes/axis_names.h"
#include "cnc/axes/figures.h"
#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/numbers.h"
#include "core/tables/axis_rows.h"
#include "core/tables/axis_tables.h"
#include "core/tables/service_tables.h"
#include "core/tables/spindle_tables.h"
#include "core/text/text.h"

namespace kalep
{

// ---- Axes and spindles -------------------------------------------------------------------------------

namespace
{

CountType counted(i16 type)
{
    return type == SAFETY_OF_SERVOS ? COUNT_SERVOS : COUNT_SPINDLES;
}

i32 read_values(HandleRecord& record, i16 kind, i16 type, i32 index, i32 (&values)[2])
{
    if (kind == 1 && type == SAFETY_OF_SPINDLES)
        return read_spindle_safety(record, record.path_index, index, values);
    if (kind < 1 || kind > 3 || (kind == 1 && type != SAFETY_OF_SERVOS)) return BAD_ARGUMENT;
    MappedAxes servo;
    if (i32 absent = map_path_axes(record, record.path_index, axis_numbering(record), index, 1, servo))
        return absent;
    return servo.count == 0 ? INDEX_OUT_OF_RANGE
                            : read_axis_rows(record, SERVO_SAFETY[kind - 1], servo, &values);
}

} // namespace

i16 cnc_get_safetysts_impl(HandleRecord& record, i16 kind, i16 type, i16 count, f64* values)
{
    // Some controllers give the values of most servos in units of their last decimal place.
    u8 in_units = 0;
    u16 digits, decimals[MAX_AXES], machine_decimals[MAX_AXES];
    if (kind == 1 && type == SAFETY_OF_SERVOS) read_safety_status_byte(record, in_units);
    if (in_units)
        in_units = read_figure_data(record, FIGURES_OF_AXES, digits, decimals, machine_decimals) == RC_OK;

    for (i32 i = 0; i < count; ++i) {
        i32 read[2];
        switch (read_values(record, kind, type, i, read)) {
        case 0:
            break;
        case INDEX_OUT_OF_RANGE:
            return RC_END_OF_DATA;
        case TABLE_ABSENT:
            return RC_NO_OPTION;
        default:
            return RC_UNKNOWN;
        }
        const bool scaled =
            in_units && !read_axis_safety_byte(record, record.path_index, i, axis_numbering(record));
        for (const i32 value : read) {
            u32 places = scaled ? decimals[i] : 0;
            *values = value;
            set_decimals(*values++, places, 0);
        }
    }
    return RC_OK;
}

i16 cnc_get_safetysts2_impl(HandleRecord& record, i16 kind, i16 type, i16 count, SafetySts2Record* values)
{
    constexpr struct {
        i16 kind, type;
        u16 selector;
    } SELECTORS[] = {{1, SAFETY_OF_SERVOS, 1}, {1, SAFETY_OF_SPINDLES, 11}, {2, SAFETY_OF_SERVOS, 2},
                     {3, SAFETY_OF_SERVOS, 3}, {4, SAFETY_OF_SERVOS, 4},    {4, SAFETY_OF_SPINDLES, 11}};
    for (const auto& known : SELECTORS)
        if (known.kind == kind && known.type == type)
            return ask(record,
                       {.command = 0x006D,
                        .arg1 = known.selector,
                        .arg2 = record.path_index,
                        .arg3 = count,
                        .type = DATA_BYTES_4,
                        .length = static_cast<i16>(count * sizeof *values)},
                       std::span(values, count));
    return RC_NUMBER;
}

// ---- Tests and monitors ------------------------------------------------------------------------------

i16 cnc_get_mccteststs_impl(HandleRecord& record, i16 count, u32* status, MccTestItemRecord* items)
{
    constexpr i16 MOST = 3276; // the answer's length has 16 bits
    if (count < 0 || count > MOST) return RC_LENGTH;
    u32 answer[1 + MOST * sizeof *items / 4]; // the status, then the items
    const std::span answered(answer, 1 + count * sizeof *items / 4);
    if (i16 failed = ask(record, {.command = 0x0066, .arg1 = count}, answered)) return failed;
    *status = answer[0];
    std::memcpy(items, answer + 1, count * sizeof *items);
    return RC_OK;
}

i16 cnc_get_flowmonitor_impl(HandleRecord& record, i16 select, u16* count, FlowMonitorRecord* records)
{
    const u16 wanted = std::exchange(*count, 0);
    const Reply reply =
        ask(record, {.command = 0x0067, .arg1 = select, .arg2 = wanted}, std::span(records, wanted));
    if (reply == RC_OK) *count = std::clamp<i32>(reply.length, 0, wanted);
    return reply;
}

i16 cnc_get_crosschk_alarm_impl(HandleRecord& record, i16 check, CrossCheck& answer)
{
    return ask(record, {.command = 0x0068, .arg1 = check, .type = DATA_BYTES_4, .length = sizeof answer},
               answer);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

void show_signal(const CrossCheck::Signal& signal, CrossChkSignal& shown)
{
    char address[sizeof shown.address] = "*****";
    if (signal.number >= 0 && signal.number <= 9999)
        std::snprintf(address, sizeof address, "%.1s%04d", &signal.letter, signal.number);
    copy_text(address, shown.address);
    for (u32 bit = 0; bit < std::size(shown.bits); ++bit) shown.bits[bit] = signal.bits >> bit & 1;
}

i16 read_cross_checks(HandleRecord& record, CrossChkAlarmRecord* alarm)
{
    CrossCheck first, second;
    if (i16 failed = cnc_get_crosschk_alarm_impl(record, 1, first)) return failed;
    const u8 state = first.signals[0].state;
    alarm->state = state;
    if (state) {
        alarm->value = first.signals[0].value;
        for (u32 i = 0; i < 2; ++i) show_signal(first.signals[i], alarm->first_check[i]);
    }

    if (i16 failed = cnc_get_crosschk_alarm_impl(record, 9, second)) return failed;
    const u8 second_state = second.signals[0].state;
    if (state == 1 && second_state == 0) alarm->state = 2;
    if (state == 0 && second_state == 1) alarm->state = 3;
    if (alarm->state == 1 || alarm->state == 3)
        for (u32 i = 0; i < 2; ++i) show_signal(second.signals[i], alarm->second_check[1 - i]);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_get_safetysts(u16 handle, i16 kind, i16 type, i16* count,
                                              SafetyStsRecord* values)
{
    return framed<Gate::capability>(handle, {count, values}, [&](HandleRecord& record) -> i16 {
        if (kind < 1 || kind > 3 || type < SAFETY_OF_SERVOS || type > SAFETY_OF_SPINDLES) return RC_ATTRIBUTE;
        if (type == SAFETY_OF_SPINDLES && kind != 1) return RC_ATTRIBUTE;
        u16 existing;
        ExAxisNameRecord names[MAX_AXES];
        f64 read[2 * MAX_AXES];
        if (i16 failed = read_counted_names(record, counted(type), names, existing)) return failed;
        const i16 shown = static_cast<i16>(std::min<i32>(*count, existing));
        if (i16 failed = cnc_get_safetysts_impl(record, kind, type, shown, read)) return failed;
        for (i16 i = 0; i < shown; ++i) {
            copy_text(names[i].name, values[i].name);
            values[i].reserved = 0;
            std::copy_n(read + 2 * i, 2, values[i].values);
        }
        *count = shown;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_get_safetysts2(u16 handle, i16 kind, i16 type, i16* count,
                                               SafetySts2Record* values)
{
    return framed<Gate::capability>(handle, {count, values}, [&](HandleRecord& record) -> i16 {
        if (kind < 1 || kind > 4) return RC_NUMBER;
        if (type < SAFETY_OF_SERVOS || type > SAFETY_OF_SPINDLES) return RC_ATTRIBUTE;
        if (type == SAFETY_OF_SPINDLES && kind != 1 && kind != 4) return RC_ATTRIBUTE;
        if (*count < 1) return RC_LENGTH;
        u16 existing;
        if (i16 failed = read_axis_count(record, counted(type), &existing)) return failed;
        const i16 shown = static_cast<i16>(std::min<i32>(*count, existing));
        if (i16 failed = cnc_get_safetysts2_impl(record, kind, type, shown, values)) return failed;
        *count = shown;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_get_mccteststs(u16 handle, const i16* count, MccTestStsRecord* test)
{
    return framed<Gate::capability>(handle, {count, test}, [&](HandleRecord& record) -> i16 {
        if (!test->items) return RC_DATA;
        return cnc_get_mccteststs_impl(record, *count, &test->status, test->items);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_get_flowmonitor(u16 handle, i16 select, u16* count,
                                                FlowMonitorRecord* records)
{
    return framed<cnc_get_flowmonitor_impl, Gate::capability>(handle, select, count, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_get_crosschk_alarm(u16 handle, CrossChkAlarmRecord* alarm)
{
    return framed<read_cross_checks, Gate::capability>(handle, alarm);
}
