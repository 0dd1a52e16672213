#include "cnc/status/panel.h"

#include <algorithm>

#include <kalep/panel.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

// ---- Signals -----------------------------------------------------------------------------------------
// Callers and the controller number them differently, and see some values differently.

constexpr i32 MODES[] = {2, 1, 6, 0, 4, 3, 7, 5}; // of callers, by those of the controller

i32 mode_read(i32 mode)
{
    return mode >= 0 && mode < 8 ? MODES[mode] : -1;
}
i32 mode_written(i32 mode)
{
    const i32* found = std::ranges::find(MODES, mode);
    return found != std::end(MODES) ? found - MODES : 0xFFFF;
}

constexpr i32 OVERRIDES[] = {0,   10,  14,   20,   27,   37,   52,   72,   100,  140,   200,   270,  370,
                             520, 720, 1000, 1400, 2000, 2700, 3700, 5200, 7200, 10000, 14000, 20000};

i32 step_of_override(i32 value)
{
    return std::max<i32>(std::ranges::upper_bound(OVERRIDES, value) - OVERRIDES - 1, 0);
}
i32 override_of_step(i32 step)
{
    return step >= 0 && std::cmp_less(step, std::size(OVERRIDES)) ? OVERRIDES[step] : -1;
}

struct PanelSignal {
    u8 number; // the controller's
    i32 (*read)(i32 value) = [](i32 value) { return value; };
    i32 (*written)(i32 value) = [](i32 value) { return value; };
};
constexpr PanelSignal SIGNALS[] = {
    {0, mode_read, mode_written},
    {11, [](i32 value) { return static_cast<i16>(value) - 1; }, [](i32 value) { return value + 1; }},
    {12},
    {1},
    {8, step_of_override, override_of_step},
    {9, [](i32 value) { return value / 10; }, [](i32 value) { return value * 10; }},
    {10, [](i32 value) { return value / 10; }, [](i32 value) { return value * 10; }},
    {4},
    {3},
    {5},
    {6},
    {7},
    {2},
};
static_assert(std::size(SIGNALS) == PANEL_SIGNALS);

// ---- General switches --------------------------------------------------------------------------------

// Calls step(i) for every selected switch, up to the first failure.
template <typename Step>
i16 for_switches(HandleRecord& record, u16 mask, Step step)
{
    const u32 switches = path_block(record).opnl_switch_count;
    if (switches < 1) return RC_NO_OPTION;
    for (u32 i = 0; i < switches; ++i)
        if (mask >> i & 1)
            if (i16 failed = step(i)) return failed;
    return RC_OK;
}

} // namespace

i16 cnc_rdopnlsgnl_impl(HandleRecord& record, u16 mask, i16* signals)
{
    i32 values[PANEL_SIGNALS];
    if (i16 failed = ask(record, {.command = 0x101A}, values)) return failed;
    for (u32 i = 0; i < PANEL_SIGNALS; ++i)
        if (mask >> i & 1) signals[i] = static_cast<i16>(SIGNALS[i].read(values[SIGNALS[i].number]));
    return RC_OK;
}

i16 cnc_wropnlsgnl_impl(HandleRecord& record, u16 mask, const i16* signals)
{
    for (u16 i = 0; i < PANEL_SIGNALS; ++i) {
        if (!(mask >> i & 1)) continue;
        const i32 value = SIGNALS[i].written(signals[i]);
        const i16 result = ask(record, {.command = 0x2018, .arg1 = SIGNALS[i].number, .data = value});
        if (result == RC_DATA) return refuse(record, RC_DATA, i);
        if (result != RC_OK) return result;
    }
    return RC_OK;
}

i16 read_opnl_general_switches(HandleRecord& record, u16 mask, u16* switches)
{
    const u32 count = path_block(record).opnl_switch_count;
    if (count < 1) return RC_NO_OPTION;
    i32 states[16];
    if (i16 failed = ask(record, {.command = 0x101B, .arg2 = count - 1}, states)) return failed;
    *switches = 0;
    for (u32 i = 0; i < std::size(states); ++i)
        if (states[i] > 0) *switches |= mask & 1 << i;
    return RC_OK;
}

i16 write_opnl_general_switches(HandleRecord& record, u16 mask, u16 switches)
{
    return for_switches(record, mask, [&](u32 i) {
        const u32 on = switches >> i & 1;
        return ask(record, {.command = 0x2019, .arg1 = i, .arg2 = i, .data = on});
    });
}

i16 read_opnl_switch_names(HandleRecord& record, u16 mask, std::span<SwitchName> names)
{
    return for_switches(record, mask, [&](u32 i) -> i16 {
        if (i >= names.size()) return RC_OK;
        return ask(record, {.command = 0x1022, .arg1 = i}, names[i]);
    });
}

i16 write_opnl_switch_names(HandleRecord& record, u16 mask, std::span<const SwitchName> names)
{
    return for_switches(record, mask, [&](u32 i) -> i16 {
        if (i >= names.size()) return RC_OK;
        return ask(record, {.command = 0x2028, .arg1 = i, .data = std::span(names[i]), .type = DATA_BYTES_4});
    });
}

i16 read_opnl_config(HandleRecord& record, OpnlConfigRecord& config)
{
    // By the bits of parameter 7200.
    constexpr u16 SIGNALS_OF_BITS[] = {0x0001, 0, 0x0006, 0x0078, 0x0780, 0x0800, 0x1000, 0};
    if (!path_block(record).opnl_enabled) return RC_NO_OPTION;
    u8 groups = 0;
    read_param_axis_bytes(record, 7200, std::span(&groups, 1));
    config = {.signals = 0, .switches = path_block(record).opnl_switch_count};
    for (int bit = 0; bit < 8; ++bit)
        if (groups >> bit & 1) config.signals |= SIGNALS_OF_BITS[bit];
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

template <typename Record>
i16 read_switches(HandleRecord& record, u16 mask, Record* general)
{
    u16 switches;
    if (i16 failed = read_opnl_general_switches(record, mask, &switches)) return failed;
    constexpr u16 IN_RECORD = (1u << 8 * sizeof general->switches) - 1; // others would be written back wrong
    general->mask = mask & IN_RECORD;
    general->switches = switches;
    return RC_OK;
}

template <typename Record>
i16 write_switches(HandleRecord& record, const Record* general)
{
    return write_opnl_general_switches(record, general->mask, general->switches);
}

template <typename Record>
constexpr u32 NAMES = std::extent_v<decltype(Record::names)>;

// Callers have a zero behind each name.
template <typename Record>
i16 read_names(HandleRecord& record, u16 mask, Record* names)
{
    SwitchName read[NAMES<Record>] = {};
    if (i16 failed = read_opnl_switch_names(record, mask, read)) return failed;
    names->mask = mask;
    for (u32 i = 0; i < NAMES<Record>; ++i) copy_string(read[i], names->names[i]);
    return RC_OK;
}

template <typename Record>
i16 write_names(HandleRecord& record, const Record* names)
{
    SwitchName written[NAMES<Record>];
    for (u32 i = 0; i < NAMES<Record>; ++i) copy_text(names->names[i], written[i]);
    return write_opnl_switch_names(record, names->mask, written);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdopnlsgnl(u16 handle, i16 mask, OpnlSignalRecord* signals)
{
    return framed<Gate::capability>(handle, {signals}, [&](HandleRecord& record) {
        return cnc_rdopnlsgnl_impl(record, mask, signals->values);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wropnlsgnl(u16 handle, i16 mask, const OpnlSignalRecord* signals)
{
    return framed<Gate::capability>(handle, {signals}, [&](HandleRecord& record) {
        return cnc_wropnlsgnl_impl(record, mask, signals->values);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdopnlgnrl(u16 handle, u16 mask, OpnlGeneralRecord* general)
{
    return framed<read_switches<OpnlGeneralRecord>, Gate::capability>(handle, mask, general);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdopnlgnrl2(u16 handle, u16 mask, OpnlGeneralRecord2* general)
{
    return framed<read_switches<OpnlGeneralRecord2>, Gate::capability>(handle, mask, general);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wropnlgnrl(u16 handle, const OpnlGeneralRecord* general)
{
    return framed<write_switches<OpnlGeneralRecord>, Gate::capability>(handle, general);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wropnlgnrl2(u16 handle, const OpnlGeneralRecord2* general)
{
    return framed<write_switches<OpnlGeneralRecord2>, Gate::capability>(handle, general);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdopnlgsname(u16 handle, u16 mask, OpnlNameRecord* names)
{
    return framed<read_names<OpnlNameRecord>, Gate::capability>(handle, mask, names);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdopnlgsname2(u16 handle, u16 mask, OpnlNameRecord2* names)
{
    return framed<read_names<OpnlNameRecord2>, Gate::capability>(handle, mask, names);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wropnlgsname(u16 handle, const OpnlNameRecord* names)
{
    return framed<write_names<OpnlNameRecord>, Gate::capability>(handle, names);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wropnlgsname2(u16 handle, const OpnlNameRecord2* names)
{
    return framed<write_names<OpnlNameRecord2>, Gate::capability>(handle, names);
}
