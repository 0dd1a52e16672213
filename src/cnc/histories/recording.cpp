#include "cnc/histories/recording.h"

#include <kalep/histories.h>

#include "cnc/laser/laser_unit.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/gateway.h"
#include "core/link/taking.h"
#include "core/node_work_area.h"
#include "core/path_visit.h"

namespace kalep
{

namespace
{

constexpr i16 MESSAGES = 2; // a kind of history_clear

constexpr Question recording(bool on)
{
    return {.command = 0x0051, .arg1 = on, .type = DATA_WORDS};
}

// With the queue held: nobody pays a debt of starting the recording between its stop and the cancellation.
i16 stop_recording(HandleRecord& record)
{
    const Question stop = recording(false), start = recording(true);
    const Channel channel(record, request_lane(record, request_of(stop)), stop.queue, true);
    if (channel.result() != RC_OK) return channel.result();
    const auto [result, late] = take(record, [&] { return ask(record, stop); });
    if (result == RC_OK) {
        cancel_debt(record, start);
        record.node_work_area->histories_stopped_by = &record;
    }
    if (late) owe(record, start);
    return result;
}

Question alarm_count(HandleRecord& record)
{
    return {.command = 0x1097, .arg1 = alarm_history_live(record)};
}

template <u32 HistoryCounts::* counted>
i16 stopped_count(HandleRecord& record, u32* count)
{
    if (i16 failed = check_stopped(record)) return failed;
    *count = record.history_counts.*counted;
    return RC_OK;
}

} // namespace

bool alarm_history_live(HandleRecord& record)
{
    return record.options[LIBOPT_ALARM_HISTORY_LIVE] && param_bit(record, 24362, 1);
}

bool has_extended_numbers(const HandleRecord& record)
{
    return record.node_work_area->config.capability_bits & 0x10;
}

i16 check_stopped(HandleRecord& record)
{
    if (!record.history_path) return RC_NOT_AVAILABLE;
    if (record.history_counts.path_index == record.path_index) return RC_OK;
    const Reply counted = refresh_history_counts(record);
    return counted.is_unanswered() ? counted.result : i16{RC_OK};
}

Reply refresh_history_counts(HandleRecord& record)
{
    const struct {
        Question question;
        u32 HistoryCounts::* count;
        bool exists = true;
    } histories[] = {
        {{.command = 0x1042}, &HistoryCounts::operations3},
        {{.command = 0x1043}, &HistoryCounts::alarms3},
        {{.command = 0x1096}, &HistoryCounts::operations},
        {alarm_count(record), &HistoryCounts::alarms},
        {{.command = 0x108B}, &HistoryCounts::messages},
        {{.command = 0x1108}, &HistoryCounts::laser_alarms, check_laser_option(record) == RC_OK},
        {{.command = 0x1115}, &HistoryCounts::operations_extended, has_extended_numbers(record)},
    };
    Reply refusal{RC_OK};
    bool only_busy = true;
    record.history_counts.path_index = MAX_PATHS;
    for (const auto& [question, count, exists] : histories) {
        if (!exists) continue;
        const Reply reply = ask_patiently(record, question, record.history_counts.*count);
        if (reply.is_unanswered()) return reply;
        if (reply != RC_BUSY) only_busy = false;
        if (reply == RC_OK) continue;
        record.history_counts.*count = 0;
        if (refusal == RC_OK && reply != RC_NOT_AVAILABLE) refusal = reply;
    }
    if (only_busy) return {RC_BUSY};
    record.history_counts.path_index = record.path_index;
    return refusal;
}

i16 history_stop(HandleRecord& record)
{
    if (record.history_path) return RC_BUSY;
    if (i16 failed = stop_recording(record)) return failed;
    const Reply counted = refresh_history_counts(record);
    if (counted.is_unanswered()) { // there would be nothing to read
        give_back(record, recording(true));
        return counted;
    }
    record.history_path = static_cast<u8>(record.path_index + 1);
    return RC_OK;
}

i16 history_start(HandleRecord& record)
{
    if (!record.history_path) return RC_NOT_AVAILABLE;
    if (i16 failed = ask(record, recording(true))) return failed;
    record.history_path = 0;
    return RC_OK;
}

void history_leave(HandleRecord& record)
{
    if (!record.history_path || record.node_work_area->histories_stopped_by != &record) return;
    const PathVisit visit(record, record.history_path - 1); // paths may have histories of their own
    give_back(record, recording(true));
}

i16 history_clear(HandleRecord& record, i16 kind)
{
    const i32 cleared = kind < 0 ? kind : kind + 1;
    const i16 result = ask(record, {.command = 0x2042, .arg1 = cleared, .type = DATA_WORDS});
    const i16 recounted = record.history_path ? refresh_history_counts(record) : Reply{RC_OK};
    return result != RC_OK ? result : recounted;
}

i16 cnc_rdophisno_impl(HandleRecord& record, u32* count)
{
    return stopped_count<&HistoryCounts::operations>(record, count);
}

i16 cnc_rdophisno3_impl(HandleRecord& record, u32* count)
{
    return stopped_count<&HistoryCounts::operations3>(record, count);
}

i16 cnc_rdalmhisno_impl(HandleRecord& record, u32* count)
{
    if (!alarm_history_live(record)) return stopped_count<&HistoryCounts::alarms>(record, count);
    return ask(record, alarm_count(record), *count);
}

i16 cnc_rdalmhisno3_impl(HandleRecord& record, u32* count)
{
    return stopped_count<&HistoryCounts::alarms3>(record, count);
}

i16 cnc_rdomhisno_impl(HandleRecord& record, u32* count)
{
    if (!param_bit(record, 3112, 2)) return RC_CNC_CODE_9;
    return stopped_count<&HistoryCounts::messages>(record, count);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

template <i16 (*read)(HandleRecord&, u32*)>
i16 read_count16(HandleRecord& record, u16* count)
{
    u32 all;
    const i16 result = read(record, &all);
    if (result == RC_OK) *count = static_cast<u16>(all);
    return result;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_stopophis(u16 handle)
{
    return framed<history_stop>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_stopomhis(u16 handle)
{
    return framed<history_stop>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_startophis(u16 handle)
{
    return framed<history_start>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_startomhis(u16 handle)
{
    return framed<history_start>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_clearophis(u16 handle, i16 kind)
{
    return framed<history_clear>(handle, kind);
}
KALEP_EXPORT i16 KALEP_CALL cnc_clearomhis(u16 handle)
{
    return framed<history_clear>(handle, MESSAGES);
}
KALEP_EXPORT i16 KALEP_CALL cnc_backupophis(u16 handle)
{
    return framed(handle, {}, [](HandleRecord& record) { return ask(record, {.command = 0x3081}); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdophisno(u16 handle, u16* count)
{
    return framed<read_count16<cnc_rdophisno_impl>>(handle, count);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdophisno3(u16 handle, u16* count)
{
    return framed<read_count16<cnc_rdophisno3_impl>>(handle, count);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdalmhisno(u16 handle, u16* count)
{
    return framed<read_count16<cnc_rdalmhisno_impl>>(handle, count);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdalmhisno3(u16 handle, u16* count)
{
    return framed<read_count16<cnc_rdalmhisno3_impl>>(handle, count);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdomhisno(u16 handle, u16* count)
{
    return framed<read_count16<cnc_rdomhisno_impl>>(handle, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdomhisinfo(u16, void*)
{
    return RC_NOT_AVAILABLE;
}
