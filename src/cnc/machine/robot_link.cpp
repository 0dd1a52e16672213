#include "cnc/machine/robot_link.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/tables/path_tables.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

static_assert(sizeof(RoboSignalRecord) == 80 && sizeof(RoboGroupRecord) == 247);
static_assert(sizeof(RoboComSetting) == 24);

struct SignalKind {
    u8 signals, at_once;
};
constexpr SignalKind SIGNAL_KINDS[] = {{0, 0}, {24, 24},  {24, 24},  {8, 8},
                                       {8, 8}, {216, 32}, {232, 32}, {16, 16}};
constexpr i8 WITHOUT_NAMES = 7;

constexpr u16 HIGHEST_SELECTED[] = {256, 24, 24, 8, 8, 256, 256}; // by kind

constexpr u16 SELECTED_SIGNALS = 16, GROUPS = 16, ALARM_MESSAGES = 4;

// ---- Checks ------------------------------------------------------------------------------------------

i16 check_list(u16 start, u16 count, u16 length, u16 at_once)
{
    if (start >= length) return RC_NUMBER;
    return count >= 1 && count <= at_once ? RC_OK : RC_LENGTH;
}

i16 check_signals(i8 kind, u16 start, u16 count)
{
    if (kind < 1 || kind >= static_cast<i32>(std::size(SIGNAL_KINDS))) return RC_ATTRIBUTE;
    return check_list(start, count, SIGNAL_KINDS[kind].signals, SIGNAL_KINDS[kind].at_once);
}

i16 check_signals2(i8 kind, u16 start, u16 count)
{
    if (kind != 1 && kind != 2) return RC_ATTRIBUTE;
    return check_list(start, count, 256, 16);
}

// ---- Lists that are one request ----------------------------------------------------------------------

template <typename T>
i16 read_list(HandleRecord& record, const Question& question, u16* count, T* records)
{
    const Piece read = ask_list(record, question, room_for(std::span(records, *count)));
    if (read.result == RC_OK) *count = read.count;
    return read.result;
}

template <typename T>
i16 write_list(HandleRecord& record, const Question& question, u16* count, const T* records)
{
    const Piece written = tell_list(record, question, std::span(records, *count));
    if (written.result == RC_OK) *count = std::min<u32>(written.count, *count);
    return written.result;
}

} // namespace

// ---- Signals -----------------------------------------------------------------------------------------

i16 cnc_robo_rdsignals_impl(HandleRecord& record, u8 selector, i8 kind, u16 start, u16* count,
                            RoboSignalRecord* signals)
{
    if (i16 wrong = check_signals(kind, start, *count)) return wrong;
    if (selector > 1) return RC_DATA;
    return in_pieces(count, {.of = 24}, [&](u32 done, u32 n) {
        const Question question{
            .command = 0x21D3, .arg1 = start + done, .arg2 = n, .arg3 = selector << 16 | kind};
        return ask_list(record, question, room_for(std::span(signals + done, n)));
    });
}

i16 cnc_robo_wrsignalname_impl(HandleRecord& record, i8 kind, u16 start, u16* count,
                               const RoboSignalName* names)
{
    if (kind == WITHOUT_NAMES) return RC_ATTRIBUTE;
    if (i16 wrong = check_signals(kind, start, *count)) return wrong;
    const auto is_good = [](const RoboSignalName& name) { return has_end(name.text); };
    if (!std::all_of(names, names + *count, is_good)) return RC_DATA;

    // Names that were not taken don't keep the others back.
    u32 taken = 0;
    const i16 result = in_pieces(count, {.of = 26}, [&](u32 done, u32 n) {
        Piece piece = tell_list(record, {.command = 0x21CD, .arg1 = start + done, .arg2 = n, .arg3 = kind},
                                std::span(names + done, n));
        if (piece.result == RC_OK) taken += std::min(piece.count, n);
        piece.count = n;
        return piece;
    });
    *count = taken;
    return result;
}

i16 cnc_robo_wrsignals2_impl(HandleRecord& record, i8 kind, u16 start, u16 count,
                             const RoboSignalRecord* signals)
{
    record.detail_error = 0;
    if (i16 wrong = check_signals2(kind, start, count)) return wrong;
    return ask(
        record,
        {.command = 0x227B, .arg1 = kind, .arg2 = start, .arg3 = count, .data = std::span(signals, count)});
}

i16 cnc_robo_clrsignals_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x227C});
}

i16 cnc_robo_rdselectedsignals_impl(HandleRecord& record, u16 number, u16* count, RoboSelectedSignal* signals)
{
    if (i16 wrong = check_list(number, *count, SELECTED_SIGNALS, SELECTED_SIGNALS)) return wrong;
    return read_list(record, {.command = 0x10E3, .arg1 = number, .arg2 = *count}, count, signals);
}

// ---- Alarm messages ----------------------------------------------------------------------------------

i16 cnc_robo_rdalmmsg_impl(HandleRecord& record, u16 number, u16* count, RoboAlarmMessage* messages)
{
    if (i16 wrong = check_list(number, *count, ALARM_MESSAGES, ALARM_MESSAGES)) return wrong;
    return read_list(record, {.command = 0x21D4, .arg1 = number, .arg2 = *count}, count, messages);
}

i16 cnc_robo_wralmmsg_impl(HandleRecord& record, u16 number, u16* count, const RoboAlarmMessage* messages)
{
    if (i16 wrong = check_list(number, *count, ALARM_MESSAGES, ALARM_MESSAGES)) return wrong;
    const auto is_good = [](const RoboAlarmMessage& message) { return has_end(message.text); };
    if (!std::all_of(messages, messages + *count, is_good)) return RC_DATA;
    return write_list(record, {.command = 0x21CE, .arg1 = number, .arg2 = *count}, count, messages);
}

// ---- Settings ----------------------------------------------------------------------------------------

namespace
{

// The detail that tells what is wrong; 0: nothing.
u16 find_fault(const RoboComSetting& setting, u16 mask)
{
    for (u16 i = 0; i < std::size(setting.entries); ++i) {
        const auto& entry = setting.entries[i];
        if (!(mask >> i & 1) || entry.kind == 0) continue;
        if (entry.kind > 5) return 3 * i + 1;
        if (entry.type != 5 && entry.type != 12 && entry.type != (i == 0 ? 2 : 3)) return 3 * i + 2;
        if (i == 2 && setting.byte >= 8) return 10;
    }
    if (mask & 0x08 && setting.words[0] >= 1000) return 11;
    if (mask & 0x10 && setting.words[1] >= 1000) return 12;
    return 0;
}

} // namespace

i16 cnc_robo_wrcomsetting_impl(HandleRecord& record, u16 mask, const RoboComSetting* setting)
{
    if (u16 fault = find_fault(*setting, mask)) return refuse(record, RC_DATA, fault);
    return ask(record, {.command = 0x21D1, .arg1 = mask, .data = *setting});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_robo_rdsignals(u16 handle, u8 selector, i8 kind, u16 start, u16* count,
                                               RoboSignalRecord* signals)
{
    return framed<cnc_robo_rdsignals_impl, Gate::capability>(handle, selector, kind, start, count, signals);
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_wrsignalname(u16 handle, i8 kind, u16 start, u16* count,
                                                  const RoboSignalName* names)
{
    return framed<cnc_robo_wrsignalname_impl, Gate::capability>(handle, kind, start, count, names);
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_rdsignals2(u16 handle, u8 selector, i8 kind, u16 start, u16* count,
                                                RoboSignalRecord* signals)
{
    return framed<Gate::capability>(handle, {count, signals}, [=](HandleRecord& record) -> i16 {
        record.detail_error = 0;
        if (selector > 1) return RC_DATA;
        if (i16 wrong = check_signals2(kind, start, *count)) return wrong;
        return read_list(record, {.command = 0x227A, .arg1 = kind, .arg2 = start, .arg3 = *count}, count,
                         signals);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_wrsignals2(u16 handle, i8 kind, u16 start, u16 count,
                                                const RoboSignalRecord* signals)
{
    return framed<cnc_robo_wrsignals2_impl, Gate::capability>(handle, kind, start, count, signals);
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_clrsignals(u16 handle)
{
    return framed<cnc_robo_clrsignals_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_rdselectedsignals(u16 handle, u16 number, u16* count,
                                                       RoboSelectedSignal* signals)
{
    return framed<cnc_robo_rdselectedsignals_impl, Gate::capability>(handle, number, count, signals);
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_wrselectedsignals(u16 handle, u16 number, u16* count,
                                                       const RoboSelectedSignal* signals)
{
    return framed<Gate::capability>(handle, {count, signals}, [=](HandleRecord& record) -> i16 {
        if (i16 wrong = check_list(number, *count, SELECTED_SIGNALS, SELECTED_SIGNALS)) return wrong;
        for (const RoboSelectedSignal& signal : std::span(signals, *count)) {
            const auto kind = static_cast<u8>(signal.kind);
            if (kind >= std::size(HIGHEST_SELECTED)) return refuse(record, RC_DATA, 1);
            if (signal.number > HIGHEST_SELECTED[kind]) return refuse(record, RC_DATA, 2);
        }
        return write_list(record, {.command = 0x21D2, .arg1 = number, .arg2 = *count}, count, signals);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_rdgrouplist(u16 handle, u16 start, u16* count,
                                                 RoboGroupListEntry* groups)
{
    return framed<Gate::capability>(handle, {count, groups}, [=](HandleRecord& record) -> i16 {
        if (i16 wrong = check_list(start, *count, GROUPS, GROUPS)) return wrong;
        return in_pieces(count, {.of = 6, .keep_count = true}, [&](u32 done, u32 n) {
            return ask_list(
                record, {.command = 0x21D5, .queue = program_queue(record), .arg1 = start + done, .arg2 = n},
                room_for(std::span(groups + done, n)));
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_wrgroup(u16 handle, u16 group, const RoboGroupRecord* data)
{
    return framed<Gate::capability>(handle, {data}, [=](HandleRecord& record) -> i16 {
        if (group >= GROUPS) return RC_NUMBER;
        if (!has_end(data->text1)) return refuse(record, RC_DATA, 2);
        if (!has_end(data->text2)) return refuse(record, RC_DATA, 3);
        return ask(record, {.command = 0x21CF, .arg1 = group, .data = *data});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_selectgroup(u16 handle, u16 group)
{
    constexpr i32 RUNS = 2, GOOD_MODES[] = {2, 3};
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        if (group >= GROUPS) return RC_NUMBER;
        for (u32 path = record.node_work_area->system.path_count; path-- > 0;) {
            i32 run_state, mode;
            if (read_run_state(record, path, run_state) != 0) return RC_UNKNOWN;
            if (run_state == RUNS) return RC_REJECTED;
            if (read_operation_mode(record, path, mode) != 0) return RC_UNKNOWN;
            if (std::ranges::find(GOOD_MODES, mode) == std::end(GOOD_MODES)) return RC_MODE;
        }
        return ask(record, {.command = 0x21D0, .queue = program_queue(record), .arg1 = group, .length = 2});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_rdalmmsg(u16 handle, u16 number, u16* count, RoboAlarmMessage* messages)
{
    return framed<cnc_robo_rdalmmsg_impl, Gate::capability>(handle, number, count, messages);
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_wralmmsg(u16 handle, u16 number, u16* count,
                                              const RoboAlarmMessage* messages)
{
    return framed<cnc_robo_wralmmsg_impl, Gate::capability>(handle, number, count, messages);
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_rdcomsetting(u16 handle, RoboComSetting* setting)
{
    return framed<Gate::capability>(handle, {setting}, [=](HandleRecord& record) -> i16 {
        return ask(record, {.command = 0x10E2}, *setting);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_wrcomsetting(u16 handle, u16 mask, const RoboComSetting* setting)
{
    return framed<cnc_robo_wrcomsetting_impl, Gate::capability>(handle, mask, setting);
}

KALEP_EXPORT i16 KALEP_CALL cnc_robo_rdponprop(u16 handle, void* properties)
{
    return framed<Gate::capability>(handle, {properties}, [=](HandleRecord& record) -> i16 {
        const std::span room(static_cast<std::byte*>(properties), QUEUE_DATA_BYTES);
        return ask_list(record, {.command = 0x1132}, Output(room)).result;
    });
}
