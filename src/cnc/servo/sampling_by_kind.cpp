// Samplings whose channels name their data by kinds of their own, and their axes and spindles by numbers.
#include <algorithm>

#include "cnc/servo/sampling.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/tables/params.h"

namespace kalep
{

namespace
{

// The data numbers of the servo software, by kind.
constexpr u8 AXIS_DATA[] = {5,  4,  1,   2,   3,   22,  7,  25, 50, 99, 23,  113, 114, 48,  75, 78,
                            81, 84, 49,  76,  79,  82,  85, 51, 52, 65, 66,  104, 105, 106, 8,  15,
                            16, 99, 100, 101, 102, 103, 17, 12, 13, 14, 127, 128, 131, 118, 139};
constexpr u8 SPINDLE_DATA[] = {13, 1,  3,  4,  22, 31, 32, 2,  39, 60, 33, 34,
                               62, 25, 26, 27, 28, 5,  24, 68, 69, 70, 59, 51};
static_assert(std::size(AXIS_DATA) == 47 && std::size(SPINDLE_DATA) == 24);

constexpr u16 SERVO_NUMBER = 1023; // parameter of each axis
constexpr i32 WITHOUT_END = -1;    // as a number of samples

enum Detail : u16 { SAMPLES_OR_RATES = 3, KIND = 20, NUMBER, TARGET, MODE, RATE };

enum class Target { axis, spindle, code, wide, unknown };

bool is_wide(i8 target)
{
    return target >= 101 && target <= 115;
}

Target classify(const HandleRecord& record, i8 target)
{
    const SystemWords& system = record.node_work_area->system;
    if (target >= 1 && target <= system.ctrl_servos) return Target::axis;
    if (target <= -1 && target >= -system.ctrl_spindles) return Target::spindle;
    if (target >= -127 && target <= -125) return Target::code;
    return is_wide(target) ? Target::wide : Target::unknown;
}

// The second axis of an amplifier has the same data under negative numbers.
i16 find_axis_data(HandleRecord& record, i8 axis, u16 kind, i16& data)
{
    ParamCursor cursor;
    ParamReadRecord number;
    if (param_cursor_init(record, cursor, {.path = WHOLE_NODE}) ||
        param_read(cursor, SERVO_NUMBER, axis, number))
        return RC_SYSTEM;
    const auto servo = static_cast<i8>(number.values[0].value);
    data = AXIS_DATA[kind];
    if (servo > 0 && servo % 2 == 0) data = -data;
    return RC_OK;
}

i16 find_data(HandleRecord& record, const SdtChannelRecord& channel, Target target, i16& data)
{
    const u16 kind = channel.kind;
    data = 0;
    switch (target) {
    case Target::axis:
        if (kind >= std::size(AXIS_DATA)) return refuse(record, RC_DATA, KIND);
        return find_axis_data(record, channel.target, kind, data);
    case Target::spindle:
        if (kind >= std::size(SPINDLE_DATA)) return refuse(record, RC_DATA, KIND);
        data = SPINDLE_DATA[kind];
        return RC_OK;
    case Target::wide:
        if (kind != 1 && kind != 2) return refuse(record, RC_DATA, KIND);
        data = kind;
        return RC_OK;
    default:
        return RC_OK;
    }
}

// `channel_at` gives the caller's channels by their places.
i16 translate_channels(HandleRecord& record, i32 samples, std::span<ChannelToSample> channels,
                       FunctionRef<const SdtChannelRecord&(u32)> channel_at)
{
    if (samples < 8 && samples != WITHOUT_END) return refuse(record, RC_DATA, SAMPLES_OR_RATES);
    constexpr i16 NONE = -1;
    i16 axis_rate = NONE;
    bool has_spindles = false;
    for (u32 i = 0; i < channels.size(); ++i) {
        const SdtChannelRecord& channel = channel_at(i);
        if (channel.number < 1 || channel.number > 8) return refuse(record, RC_DATA, NUMBER);
        const Target target = classify(record, channel.target);
        if (target == Target::unknown) return refuse(record, RC_DATA, TARGET);
        if (channel.mode > 15) return refuse(record, RC_DATA, MODE);

        if (target == Target::axis) {
            if (axis_rate == NONE) axis_rate = channel.rate;
            if ((channel.rate != 0 && channel.rate != 2) || channel.rate != axis_rate)
                return refuse(record, RC_DATA, RATE);
        } else if (target == Target::spindle) {
            if (channel.rate != 0) return refuse(record, RC_DATA, RATE);
            has_spindles = true;
        }

        const u16 flags = channel.mode << 12 | 0x0800 | SD_CHANNEL_USED | (channel.rate & SD_CHANNEL_RATE);
        channels[i] = {channel.number, channel.target, static_cast<u32>(samples), flags, 0};
        if (i16 failed = find_data(record, channel, target, channels[i].data)) return failed;
    }
    if (samples >= 1 && axis_rate > 0 && has_spindles) return refuse(record, RC_DATA, SAMPLES_OR_RATES);
    return RC_OK;
}

// Reads as many records as hold so many samples of the basic rate.
template <auto read>
i16 read_length(HandleRecord& record, u16* status, i32 length, const SdReadBuffer* buffers)
{
    u8 in_record;
    if (read_param_axis_bytes(record, BASIC_RATE, {&in_record, 1}) != RC_OK || in_record == 0)
        return RC_UNKNOWN;
    const i32 records = in_record > 8 ? length / in_record : 8 / in_record * (length / 8);
    return length < 8 || records == 0 ? i16{RC_NUMBER} : read(record, status, records, buffers);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_sdtsetchnl(u16 handle, i16 count, i32 samples,
                                           const SdtChannelRecord* channels)
{
    return framed<Gate::capability>(handle, {channels}, [&](HandleRecord& record) -> i16 {
        if (!is_channel_count(count)) return RC_NUMBER;
        const std::span given(channels, count);
        if (std::ranges::any_of(given, is_wide, &SdtChannelRecord::target))
            return refuse(record, RC_DATA, TARGET);
        ChannelToSample declared[SAMPLING_CHANNELS];
        const auto channel_at = [&](u32 i) -> const SdtChannelRecord& { return given[i]; };
        if (i16 failed = translate_channels(record, samples, std::span(declared).first(count), channel_at))
            return failed;
        return cnc_sdsetchnl_impl(record, count, declared);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtsetchnl2(u16 handle, i16 count, i32 samples,
                                            const SdtChannel2Record* channels)
{
    constexpr u16 OTHER_DETAILS = 30;
    return framed<Gate::capability>(handle, {channels}, [&](HandleRecord& record) -> i16 {
        if (!is_channel_count(count)) return RC_NUMBER;
        ChannelToSample places[SAMPLING_CHANNELS];
        const std::span declared = std::span(places).first(count);
        const auto channel_at = [&](u32 i) -> const SdtChannelRecord& { return channels[i].channel; };
        if (i16 failed = translate_channels(record, samples, declared, channel_at)) return failed;

        const SdChannelPart* parts[SAMPLING_CHANNELS];
        for (i16 i = 0; i < count; ++i) {
            parts[i] = channels[i].parts;
            if (is_wide(channels[i].channel.target)) declared[i].signal += 900;
        }
        record.detail_error = 0;
        const i16 result = declare_with_parts(record, declared, parts);
        if (result == RC_DATA && record.detail_error >= KIND) record.detail_error += OTHER_DETAILS;
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtclrchnl(u16 handle)
{
    return cnc_sdclrchnl(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtstartsmpl(u16 handle, i16 path, i32 value)
{
    i16 words[SAMPLING_CHANNELS];
    return cnc_sdstartsmpl(handle, path, value, words);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtstartsmpl2(u16 handle, i16 path, i16 second, const SdStart2Params* params)
{
    return cnc_sdstartsmpl2(handle, path, second, params);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtendsmpl(u16 handle)
{
    return cnc_sdendsmpl(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtendsmpl2(u16 handle)
{
    return cnc_sdendsmpl2(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtcancelsmpl(u16 handle)
{
    return cnc_sdcancelsmpl(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtreadsmpl(u16 handle, u16* status, i32 length, const SdReadBuffer* buffers)
{
    return framed<read_length<read_samples>, Gate::capability>(handle, status, length, buffers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtreadsmpl2(u16 handle, u16* status, i32 length, const SdReadBuffer* buffers)
{
    return framed<read_length<read_samples2>, Gate::capability>(handle, status, length, buffers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtread1shot(u16 handle, u16* values)
{
    return cnc_sdread1shot(handle, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtstartocp(u16 handle, u32 value)
{
    return cnc_sdstartocp(handle, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtendocp(u16 handle)
{
    return cnc_sdendocp(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtclrocp(u16 handle)
{
    return cnc_sdclrocp(handle);
}

} // namespace kalep
