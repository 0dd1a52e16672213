// Remote commands for alarms, operator messages and analog values.
#include <algorithm>
#include <cstring>

#include "cnc/status/alarms.h"
#include "cnc/status/analog_values.h"
#include "cnc/status/operator_messages.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

using ReadAlarms = i16 (*)(HandleRecord&, i16 form, i16 type, u32 text_room, u32& count, AlarmSink take);

// Up to `most` alarms: four numbers each, then a text as long as the client wants it.
i16 answer_alarms(Call& call, ReadAlarms read, i16 form, i16 type, u32 text_room, u32 most)
{
    constexpr u32 NUMBERS = offsetof(Alarm, text);
    const std::uint64_t entry_bytes = std::uint64_t{NUMBERS} + text_room;
    const std::span entries = call.list<BYTES>(std::min<std::uint64_t>(entry_bytes * most, 0xFFFFFFFF));

    u32& written = call.count<u32>() = 0;
    return read(call.record, form, type, text_room, most, [&](const Alarm& alarm) {
        const std::span entry = entries.subspan(written);
        std::memcpy(entry.data(), &alarm, NUMBERS + std::min<u32>(text_room, sizeof alarm.text));
        convert_records("u32"_record, entry, 4);
        written += static_cast<u32>(entry_bytes);
    });
}

i16 read_pending_alarms(Call& call)
{
    return answer_alarms(call, read_alarm_messages, A3W.get<i16>(call), A1W.get<i16>(call), A4.get<u32>(call),
                         A2.get<u32>(call));
}

i16 read_background_alarms(Call& call)
{
    constexpr i16 MOST = 64;
    const i16 most = std::clamp<i16>(A3W.get<i16>(call), 0, MOST);
    const i16 result =
        answer_alarms(call, cnc_rdalminfo_bg_impl, A1W.get<i16>(call), A2W.get<i16>(call), 32, most);
    return result == RC_LENGTH && most == MOST ? i16{RC_OK} : result;
}

i16 read_long_alarms(Call& call)
{
    call.send_count(sizeof(u32));
    const u32 most = std::max<i16>(A2W.get<i16>(call), 0);
    const std::span alarms = call.list<"u32 4*u16 256*x8", AlarmMessageRecord3>(most);
    const i16 result = cnc_rdalmmsg3_impl(call.record, A1W.get<i16>(call), alarms, call.count<u32>());
    return result == RC_LENGTH ? i16{RC_OK} : result;
}

i16 read_messages(Call& call)
{
    const std::span messages = call.list<"3*u32 256*x8", OperatorMessageEntry>(A3.get<u32>(call));
    const i16 result =
        read_opmsg_records(call.record, A1.get<u32>(call), A2W.get<i16>(call), messages, call.count<u32>());
    if (result == RC_LENGTH) throw PacketError::no_room;
    return result;
}

constexpr Command COMMANDS[] = {
    {26, run<read_alarm_status, answer<U32>>},
    {35, read_pending_alarms},
    {51, run<cnc_adcnv_impl, A1W, A2W, list<VALUES>, COUNT>},
    {52, run<read_opmsg, A1W, list<"3*u32 256*x8">, COUNT>},
    {135, run<cnc_clralm_impl, A1W>},
    {206, run<cnc_pwoff_alarm_impl>},
    {208, read_messages},
    {426, run<cnc_pwoff_alarm_impl>},
    {781, read_long_alarms},
    {826, read_background_alarms},
};

} // namespace

std::span<const Command> alarm_commands()
{
    return COMMANDS;
}

} // namespace kalep
