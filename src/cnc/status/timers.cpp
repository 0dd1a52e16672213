#include "cnc/status/timers.h"

#include <algorithm>
#include <array>

#include <kalep/status.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/tables/consistent.h"
#include "core/tables/node_tables.h"

namespace kalep
{

namespace
{

constexpr int MENU_SWITCHES = 16;

bool has_date(i16 type)
{
    return type == DATE || type == DATE_AND_TIME;
}
bool has_time(i16 type)
{
    return type == TIME || type == DATE_AND_TIME;
}

i16 set_clock(HandleRecord& record, u16 command, const u16* values)
{
    const u32 words[] = {values[0], values[1], values[2]};
    return ask(record, {.command = command, .data = words});
}

} // namespace

i16 read_date_time(HandleRecord& record, i16 type, u16 (&clock)[6])
{
    if (!has_date(type) && !has_time(type)) return RC_NUMBER;
    std::array<u32, 6> values{};
    bool absent = false;
    const auto read = [&] { // until it stays the same, as the clock goes on meanwhile
        const std::span all(values);
        if (has_date(type)) absent |= read_cnc_date(record, all.first<3>()) != 0;
        if (has_time(type)) absent |= read_cnc_time(record, all.last<3>()) != 0;
        return std::optional(values);
    };
    if (read_consistently(read, [] {}) != 0 || absent) return RC_UNKNOWN;
    if (has_date(type)) std::copy_n(values.begin(), 3, clock);
    if (has_time(type)) std::copy_n(values.begin() + 3, 3, clock + 3);
    return RC_OK;
}

i16 cnc_settimer_impl(HandleRecord& record, i16 type, const u16 (&clock)[6])
{
    if (!has_date(type) && !has_time(type)) return RC_NUMBER;
    if (has_date(type))
        if (i16 failed = set_clock(record, 0x2009, clock)) return failed;
    if (has_time(type)) return set_clock(record, 0x200A, clock + 3);
    return RC_OK;
}

i16 cnc_rdtimer_impl(HandleRecord& record, i16 type, u32* values)
{
    return ask(record, {.command = 0x0056, .arg1 = type, .flags = 0x80}, std::span(values, 2));
}

i16 cnc_wrtimer_impl(HandleRecord& record, i16 type, const u32* values)
{
    return ask(record, {.command = 0x205A, .arg1 = type, .data = std::span(values, 2), .flags = 0x80});
}

i16 cnc_start_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x104C, .type = DATA_WORDS});
}

i16 cnc_reset_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x0057, .type = DATA_WORDS});
}

i16 cnc_reset2_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x0065, .type = DATA_WORDS});
}

i16 cnc_rdmenuswitch_impl(HandleRecord& record, u32* switches)
{
    u32 states[MENU_SWITCHES];
    if (i16 failed = ask(record, {.command = 0x1021, .arg2 = MENU_SWITCHES - 1}, std::span(states)))
        return failed;
    *switches = 0;
    for (int i = 0; i < MENU_SWITCHES; ++i) *switches |= u32{states[i] != 0} << i;
    return RC_OK;
}

// Neighbouring switches of the mask travel in one request.
i16 cnc_wrmenuswitch_impl(HandleRecord& record, u32 mask, u32 switches)
{
    u32 states[MENU_SWITCHES];
    for (int first = 0; first < MENU_SWITCHES; ++first) {
        int last = first;
        for (; last < MENU_SWITCHES && mask >> last & 1; ++last) states[last] = switches >> last & 1;
        if (last == first) continue;
        const std::span run(states + first, states + last);
        if (i16 failed = ask(record, {.command = 0x2027, .arg1 = first, .arg2 = last - 1, .data = run}))
            return failed;
        first = last;
    }
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_gettimer(u16 handle, TimerRecord* timer)
{
    return framed(handle, {timer}, [&](HandleRecord& record) -> i16 {
        if (timer->type != DATE && timer->type != TIME) return RC_NUMBER;
        u16 clock[6];
        if (i16 failed = read_date_time(record, timer->type, clock)) return failed;
        const u16* values = clock + 3 * timer->type;
        timer->data.date = {values[0], values[1], values[2]};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_settimer(u16 handle, const TimerRecord* timer)
{
    return framed(handle, {timer}, [&](HandleRecord& record) -> i16 {
        if (timer->type != DATE && timer->type != TIME) return RC_NUMBER;
        const auto& [first, second, third] = timer->data.date;
        return cnc_settimer_impl(record, timer->type, {first, second, third, first, second, third});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtimer(u16 handle, i16 type, u32* values)
{
    return framed<cnc_rdtimer_impl>(handle, type, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtimer(u16 handle, i16 type, const u32* values)
{
    return framed<cnc_wrtimer_impl>(handle, type, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start(u16 handle)
{
    return framed<cnc_start_impl>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_reset(u16 handle)
{
    return framed<cnc_reset_impl>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_reset2(u16 handle)
{
    return framed<cnc_reset2_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmenuswitch(u16 handle, u16* switches)
{
    return framed<Gate::capability>(handle, {switches}, [&](HandleRecord& record) -> i16 {
        u32 all;
        const i16 result = cnc_rdmenuswitch_impl(record, &all);
        if (result == RC_OK) *switches = static_cast<u16>(all);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmenuswitch(u16 handle, i16 mask, i16 switches)
{
    return framed<cnc_wrmenuswitch_impl, Gate::capability>(handle, mask, switches);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sendkey(u16 handle, const u8* key)
{
    return framed<Gate::capability>(handle, {key}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x2143, .data = std::span(key, 8)});
    });
}
