// Remote commands for the controller's histories, recorded machine states and operation assist.
#include <cstring>

#include "cnc/histories/alarm_histories.h"
#include "cnc/histories/history_signals.h"
#include "cnc/histories/machine_states.h"
#include "cnc/histories/operation_assist.h"
#include "cnc/histories/operations.h"
#include "cnc/histories/recording.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr OwnRecords RECORDED_OPERATIONS{RECORDED_OPERATION_BYTES, recorded_operations_to_wire};

constexpr RecordType MACHINE_STATE = "4*x8 2*u32 16*(4*x8 u32) 32*u16";

i16 count_messages(HandleRecord& record, u16& count)
{
    u32 messages = 0;
    const i16 result = cnc_rdomhisno_impl(record, &messages);
    count = static_cast<u16>(messages);
    return result;
}

// ---- Operations --------------------------------------------------------------------------------------

// As many as clients take: less than 1432 bytes, with the two numbers before them.
i16 read_operations(Call& call)
{
    constexpr u32 ROOM_FOR_RECORDS = 1423;
    constexpr u32 NO_MORE_ROOM = 1, UNKNOWN_TYPE = 0xFFFFFFFF;
    if (i16 failed = check_stopped(call.record)) return failed;
    u32& status = call.answer<U32>();
    u32& records = call.answer<U32>();
    const std::span answer = call.list<BYTES>(ROOM_FOR_RECORDS);
    u32& filled = call.count<u32>() = 0;

    const u32 last = A2W.value(call);
    u32 next = A1.value(call);
    do {
        std::byte work[3072];
        u32 last_read = last, size = sizeof work;
        const i16 result = read_ophis4_records(call.record, next, &last_read, &size, work);
        if (result == RC_NUMBER && records > 0) break;
        if (result != RC_OK) return result;
        for (const std::byte* operation = work; next <= last_read; ++next, ++records) {
            u32 type;
            std::memcpy(&type, operation, sizeof type);
            const u32 bytes = operation_type(type).size;
            if (type >= OPERATION_KINDS)
                status = UNKNOWN_TYPE;
            else if (bytes > answer.size() - filled)
                status = NO_MORE_ROOM;
            if (status != 0) return RC_OK;
            const std::span record = answer.subspan(filled, bytes);
            std::memcpy(record.data(), operation, bytes);
            convert_operation(record);
            filled += bytes;
            operation += bytes;
        }
    } while (next <= last);
    return RC_OK;
}

// ---- Alarms and messages -----------------------------------------------------------------------------

template <typename Entry, auto read>
i16 read_while_stopped(HandleRecord& record, u32 first, i16 texts, u32 last, u16& last_read, u32* count,
                       Entry* entries)
{
    if (i16 failed = check_stopped(record)) return failed;
    const i16 result = read(record, first, texts, &last, count, entries);
    last_read = static_cast<u16>(last);
    return result;
}

i16 read_alarm_details(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count,
                       AlarmHistoryEntry5* entries)
{
    if (!record.history_path && !alarm_history_live(record)) return RC_NOT_AVAILABLE;
    return read_almhis5_records(record, first, texts, last, count, entries);
}

// ---- Recorded machine states -------------------------------------------------------------------------

struct PmcRecords {
    MsrPmcRecord records[4];
};

i16 read_pmc_records(HandleRecord& record, i16 sample, PmcRecords& pmc)
{
    return read_msr_pmc(record, sample, pmc.records);
}

// ---- Operation assist --------------------------------------------------------------------------------

// The client sends its room and how often to try, and gets both back before the data.
i16 read_assist_data(Call& call)
{
    u16(&numbers)[2] = call.data<U16, u16[2]>();
    const std::span answer = call.list<BYTES>(sizeof numbers + numbers[0]);
    std::byte* const data = answer.data() + sizeof numbers;
    if (i16 failed = cnc_vassist_getdata_impl(call.record, &numbers[0], &numbers[1], data)) return failed;
    call.count<u32>() = sizeof numbers + numbers[0];
    std::memcpy(answer.data(), numbers, sizeof numbers);
    convert_assist_data(answer); // takes the length before the data
    convert_records("u16"_record, answer, std::size(numbers));
    return RC_OK;
}

constexpr Command COMMANDS[] = {
    // Recording
    {103, run<history_stop>},
    {104, run<history_start>},
    {105, run<cnc_rdophisno_impl, answer<U32>>},
    {107, run<cnc_rdalmhisno_impl, answer<U32>>},
    {109, run<history_clear, A1W>},
    {112, run<history_stop>},
    {113, run<history_start>},
    {116, run<history_clear, A1W>},
    {214, run<cnc_rdalmhisno3_impl, answer<U32>>},
    {215, run<cnc_rdophisno3_impl, answer<U32>>},
    {436, run<count_messages, answer<U16>>},

    // Records
    {432, read_operations},
    {433, run<read_while_stopped<AlarmHistoryEntry4, read_almhis4_records>, A1, A4W, A2, answer<U16>, COUNT16,
              list<"3*u32 6*u16 u32 u16 66*x8", A3>>},
    {437, run<read_while_stopped<OperatorMessageHistoryRecord, read_omhis_records>, A1, A4W, A2, answer<U16>,
              COUNT16, list<"8*u16 256*x8", A3>>},
    {465, run<read_alarm_details, A1, A4W, changed<A2>, COUNT,
              list<"3*u32 6*u16 u32 4*u16 64*x8 2*(10*u32 12*x8) 32*u32 32*x8 32*u32 36*x8", A3>>},

    // Signals and keys
    {110, run<cnc_rdhissgnl_impl, COUNT, list<"2*u32 u16 2*x8">>},
    {111, run<cnc_wrhissgnl_impl, COUNT, data_list<"2*u32 u16 2*x8">>},
    {434, run<cnc_rdhissgnl3_impl, COUNT, list<"3*u32 u16 2*x8">>},
    {435, run<cnc_wrhissgnl3_impl, COUNT, data_list<"3*u32 u16 2*x8", A1>>},
    {698, run<write_key_history, A1B>},

    // Recorded machine states
    {570, run<msr_sample_control, 1>}, // stops it
    {571, run<msr_sample_control, 0>},
    {572, run<cnc_msr_rdhis_allnum_impl, answer<U16>>},
    {573, run<cnc_msr_rdhis_inf_impl, A1W, COUNT, list<"u16 14*x8", A2W>>},
    {574, run<cnc_msr_rdhis_msudat_impl, A1W, A2W, answer<MACHINE_STATE>>},
    {575, run<read_pmc_records, A1W, answer<"3*(u32 8*x8) u32 8*x8">>},
    {576, run<cnc_msr_rdhis_ncdat_impl, A1W, A2W,
              answer<"2*u16 73*(4*x8 u32 4*u16) 248*x8 u32 2*u16 8*(2*x8 u16 2*u32)">>},
    {577, run<cnc_msr_rdhis_ohisnum_impl, A1W, answer<U32>>},
    {578, run<read_msr_ophis_records, A1W, A2, changed<A3>, COUNT, list<RECORDED_OPERATIONS, A4>>},
    {579, run<cnc_msr_delhis_all_impl>},
    {580, run<cnc_msr_rdmon_msunum_impl, answer<U16>>},
    {581, run<cnc_msr_rdmon_msudat_impl, A1W, answer<MACHINE_STATE>>},

    // Operation assist
    {951, run<cnc_vassist_start_impl>},
    {952, run<cnc_vassist_stop_impl>},
    {953, read_assist_data},
};

} // namespace

std::span<const Command> history_commands()
{
    return COMMANDS;
}

} // namespace kalep
