#include "cnc/servo/wave_params.h"

#include <algorithm>
#include <bit>
#include <cctype>
#include <string_view>

#include "core/handle/frame.h"

namespace kalep
{

// ---- Numbers -------------------------------------------------------------------------------------------

namespace
{

constexpr u16 KINDS[] = {WAVE_KIND_NONE, 0, 1, 2, 4, 5, 6, 7, 9, 10, 11, 12,
                         WAVE_KIND_NONE, 14}; // by the controller's kind

constexpr std::string_view LETTERS{"\0XGYFMN", 7}; // by their codes
constexpr u8 CODES_OF_CONTROLLER = 5;
constexpr u8 OTHER_LETTER = 0xFF; // M and N for the controller: it goes there and back as it is

} // namespace

u16 wave_kind_to_api(u32 kind)
{
    return kind < std::size(KINDS) ? KINDS[kind] : u16{WAVE_KIND_NONE};
}

i32 wave_kind_to_kernel(u16 kind)
{
    if (kind == WAVE_KIND_NONE) return -1;
    const auto found = std::ranges::find(KINDS, kind);
    return found != std::end(KINDS) ? found - std::begin(KINDS) : -1;
}

u8 wave_letter_code(u32 letter)
{
    if (letter == OTHER_LETTER) return OTHER_LETTER;
    const std::size_t code = LETTERS.substr(0, CODES_OF_CONTROLLER).find(static_cast<char>(letter));
    return code != LETTERS.npos ? code : 0;
}

u8 wave_letter_char(u8 code)
{
    return code < CODES_OF_CONTROLLER ? LETTERS[code] : OTHER_LETTER;
}

char wave_letter_to_api(u8 code)
{
    if (code == OTHER_LETTER) return static_cast<char>(OTHER_LETTER);
    return code < LETTERS.size() ? LETTERS[code] : '\0';
}

u8 wave_letter_from_api(char letter)
{
    const int upper = std::toupper(static_cast<unsigned char>(letter));
    const std::size_t code = LETTERS.find(static_cast<char>(upper));
    return code != LETTERS.npos ? code : OTHER_LETTER;
}

// ---- Conditions ----------------------------------------------------------------------------------------

namespace
{

struct ConditionCode {
    u16 code;
    u8 mode, sub_type;
    bool numbered;
};
constexpr ConditionCode CONDITIONS[] = {
    {0, 1, 0, false},   {1, 2, 2, false},   {2, 2, 3, false},  {3, 2, 4, false},   {10, 2, 1, true},
    {11, 2, 5, true},   {12, 2, 6, true},   {13, 2, 7, true},  {20, 2, 0, false},  {100, 3, 1, true},
    {101, 3, 5, true},  {102, 3, 6, true},  {103, 3, 7, true}, {111, 3, 2, false}, {112, 3, 3, false},
    {113, 3, 4, false}, {120, 3, 0, false},
};

u16 condition_code(const WaveCondition& condition)
{
    const u32 mode = condition.mode, number = condition.number, sub_type = condition.sub_type;
    if (mode != 2 && mode != 3) return 0;
    for (const ConditionCode& known : CONDITIONS)
        if (known.mode == mode && known.sub_type == sub_type && (known.numbered || number == 0))
            return known.code;
    // Nobody writes the others.
    if (mode == 2) return sub_type % 4 + (number ? 10 : 0);
    const u32 code = 100 + (sub_type == 4 ? 4 : sub_type % 4);
    return code + (number == 0 && code != 101 ? 9 : 0);
}

bool set_condition(WaveCondition& condition, u16 code, u16 number)
{
    const auto known = std::ranges::find(CONDITIONS, code, &ConditionCode::code);
    if (known == std::end(CONDITIONS)) return false;
    condition.mode = known->mode;
    condition.number = known->numbered ? number : 0;
    condition.sub_type = known->sub_type;
    return true;
}

} // namespace

// ---- Requests ------------------------------------------------------------------------------------------

Reply wave_read_condition(HandleRecord& record, WaveCondition& condition)
{
    return ask(record, {.command = 0x1040, .type = DATA_QUADS}, condition);
}

Reply wave_read_channels(HandleRecord& record, u32 first, u32 last, Output channels)
{
    return ask(record, {.command = 0x1041, .arg1 = first, .arg2 = last, .type = DATA_QUADS}, channels);
}

namespace
{

i16 wave_write_condition(HandleRecord& record, const WaveCondition& condition)
{
    return ask(record, {.command = 0x203D, .data = condition, .type = DATA_QUADS});
}

i16 wave_write_channel(HandleRecord& record, u32 number, const WaveChannelRecord& channel)
{
    return ask(record,
               {.command = 0x203E, .arg1 = number, .arg2 = number, .data = channel, .type = DATA_QUADS});
}

// ---- Reading -------------------------------------------------------------------------------------------

u32 axis_mask(u32 axis)
{
    return axis >= 1 && axis <= 32 ? 1u << (axis - 1) : 0;
}

WaveParamEntry entry_of(const WaveSignal& signal)
{
    return {.signal_word = static_cast<u16>(signal.word),
            .kind = WAVE_KIND_SIGNAL,
            .letter = wave_letter_code(signal.letter),
            .bit = static_cast<u8>(signal.bit),
            .address = signal.address};
}

} // namespace

i16 cnc_rdwaveprm3_impl(HandleRecord& record, WaveParamRecord* settings)
{
    *settings = {};
    WaveCondition condition;
    if (i16 failed = wave_read_condition(record, condition)) return failed;
    settings->condition = condition_code(condition);
    settings->condition_word = static_cast<u16>(condition.word);
    settings->signal_letter = wave_letter_code(condition.letter);
    settings->signal_bit = static_cast<u8>(condition.bit);
    settings->signal_address = condition.address;
    settings->condition_number = static_cast<u16>(condition.condition_number);
    settings->condition_word2 = static_cast<u16>(condition.word2);
    settings->condition_word3 = static_cast<u16>(condition.word3);
    settings->condition_value1 = condition.value1;
    settings->condition_value2 = condition.value2;
    settings->wave_channel_word = static_cast<u16>(condition.wave_channel_word);
    settings->signal_channel_word = static_cast<u16>(condition.signal_channel_word);
    settings->entry_count = WAVE_CHANNELS;
    for (WaveParamEntry& entry : settings->entries) entry.kind = WAVE_KIND_NONE;

    WaveChannelRecord channels[WAVEFORM_CHANNELS];
    if (i16 failed = wave_read_channels(record, 0, WAVEFORM_CHANNELS - 1, channels)) return failed;
    for (u32 i = 0; i < WAVEFORM_CHANNELS; ++i) {
        settings->entries[i].kind = wave_kind_to_api(channels[i].kind);
        settings->entries[i].axis_mask = axis_mask(channels[i].axis);
        if (channels[i].signal.letter)
            settings->entries[FIRST_SIDE_SIGNAL + i] = entry_of(channels[i].signal);
    }

    WaveSignal signals[WAVE_CHANNELS - FIRST_SIGNAL];
    const Reply reply = wave_read_channels(record, FIRST_SIGNAL, WAVE_CHANNELS - 1, signals);
    if (reply != RC_OK) return reply;
    for (u32 i = 0; i < reply.bytes / sizeof(WaveSignal); ++i)
        if (static_cast<i32>(signals[i].address) >= 0)
            settings->entries[FIRST_SIGNAL + i] = entry_of(signals[i]);
    return RC_OK;
}

// ---- Writing -------------------------------------------------------------------------------------------

namespace
{

WaveSignal signal_of(const WaveParamEntry& entry)
{
    const u32 letter = wave_letter_char(entry.letter);
    if (entry.kind == WAVE_KIND_NONE) return {letter, 0, 0, 0};
    return {letter, entry.address, entry.bit, entry.signal_word};
}

// False for a kind that can't be sampled.
bool set_source(WaveChannelRecord& channel, const WaveParamEntry& entry)
{
    if (entry.kind == WAVE_KIND_NONE) return true;
    if (entry.axis_mask == 0) {
        // The mask has no bit for axes after the 32nd: what reads so stays when it is written back.
        const bool as_read = entry.kind == wave_kind_to_api(channel.kind) && axis_mask(channel.axis) == 0;
        if (!as_read) channel.kind = 0;
        return true;
    }
    const i32 kind = wave_kind_to_kernel(entry.kind);
    if (kind < 0) return false;
    channel.kind = kind;
    channel.axis = 1 + std::countr_zero(entry.axis_mask);
    return true;
}

i16 write_waveform_channel(HandleRecord& record, u16 number, const WaveParamEntry& entry,
                           const WaveParamEntry& signal)
{
    constexpr u16 WRONG_KIND = 7;
    if (entry.kind == WAVE_KIND_NONE && signal.kind == WAVE_KIND_NONE) return RC_OK;
    WaveChannelRecord channel;
    if (i16 failed = wave_read_channels(record, number, number, channel)) return failed;
    if (!set_source(channel, entry)) return refuse(record, RC_DATA, WRONG_KIND, number);
    if (signal.kind != WAVE_KIND_NONE && signal.kind != WAVE_KIND_SIGNAL)
        return refuse(record, RC_DATA, WRONG_KIND, FIRST_SIDE_SIGNAL + number);
    channel.signal = signal_of(signal);
    return wave_write_channel(record, number, channel);
}

} // namespace

i16 cnc_wrwaveprm3_impl(HandleRecord& record, const WaveParamRecord* settings)
{
    constexpr u16 WRONG_CONDITION = 1, NO_CHANNEL = 0xFFFF;
    record.detail_error = record.detail_error2 = 0;
    WaveCondition condition{
        .letter = wave_letter_char(settings->signal_letter),
        .address = settings->signal_address,
        .bit = settings->signal_bit,
        .word = settings->condition_word,
        .value2 = settings->condition_value2,
        .value1 = settings->condition_value1,
        .condition_number = settings->condition_number,
        .word2 = settings->condition_word2,
        .word3 = settings->condition_word3,
        .wave_channel_word = settings->wave_channel_word & 0xFFFEu,
        .signal_channel_word = settings->signal_channel_word & 0xFFFEu,
    };
    if (!set_condition(condition, settings->condition, settings->condition_number))
        return refuse(record, RC_DATA, WRONG_CONDITION, NO_CHANNEL);
    if (i16 failed = wave_write_condition(record, condition)) return failed;

    const WaveParamEntry* entries = settings->entries;
    for (u32 i = 0; i < WAVEFORM_CHANNELS; ++i)
        if (i16 failed = write_waveform_channel(record, i, entries[i], entries[FIRST_SIDE_SIGNAL + i]))
            return failed;
    for (u32 i = FIRST_SIGNAL; i < std::min(settings->entry_count, WAVE_CHANNELS); ++i) {
        if (entries[i].kind == WAVE_KIND_NONE) continue;
        if (i16 failed = wave_write_channel(record, i, {signal_of(entries[i])})) return failed;
    }
    return RC_OK;
}

// ---- Callers' settings ---------------------------------------------------------------------------------

namespace
{

void to_caller(const WaveParamEntry& entry, WaveChannel3& channel)
{
    channel = {.kind = entry.kind};
    if (entry.kind == WAVE_KIND_SIGNAL)
        channel.source.signal = {.signal_word = entry.signal_word,
                                 .letter = wave_letter_to_api(entry.letter),
                                 .bit = entry.bit,
                                 .address = static_cast<u16>(entry.address)};
    else
        channel.source.axis_mask = entry.axis_mask;
}

void to_caller(const WaveParamRecord& settings, WaveParam3& caller)
{
    caller = {.condition = settings.condition,
              .condition_word = settings.condition_word,
              .signal_letter = wave_letter_to_api(settings.signal_letter),
              .signal_bit = settings.signal_bit,
              .signal_address = static_cast<u16>(settings.signal_address),
              .condition_number = settings.condition_number,
              .condition_word2 = settings.condition_word2,
              .condition_word3 = settings.condition_word3,
              .condition_value1 = static_cast<i32>(settings.condition_value1),
              .condition_value2 = static_cast<i32>(settings.condition_value2),
              .wave_channel_word = settings.wave_channel_word,
              .signal_channel_word = settings.signal_channel_word};
    for (u32 i = 0; i < WAVE_CHANNELS; ++i) to_caller(settings.entries[i], caller.channels[i]);
}

// Addresses keep their sign: a negative one stands for no signal.
u32 signed_address(u16 address)
{
    return static_cast<i16>(address);
}

WaveParamEntry from_caller(const WaveChannel3& channel)
{
    if (channel.kind != WAVE_KIND_SIGNAL)
        return {.kind = channel.kind, .axis_mask = static_cast<u32>(channel.source.axis_mask)};
    const auto& signal = channel.source.signal;
    return {.signal_word = signal.signal_word,
            .kind = WAVE_KIND_SIGNAL,
            .letter = wave_letter_from_api(signal.letter),
            .bit = signal.bit,
            .address = signed_address(signal.address)};
}

WaveParamRecord from_caller(const WaveParam3& caller)
{
    WaveParamRecord settings{.condition = caller.condition,
                             .condition_word = caller.condition_word,
                             .signal_letter = wave_letter_from_api(caller.signal_letter),
                             .signal_bit = caller.signal_bit,
                             .signal_address = signed_address(caller.signal_address),
                             .condition_number = caller.condition_number,
                             .condition_word2 = caller.condition_word2,
                             .condition_word3 = caller.condition_word3,
                             .condition_value1 = static_cast<u32>(caller.condition_value1),
                             .condition_value2 = static_cast<u32>(caller.condition_value2),
                             .wave_channel_word = caller.wave_channel_word,
                             .signal_channel_word = caller.signal_channel_word,
                             .entry_count = WAVE_CHANNELS};
    for (u32 i = 0; i < WAVE_CHANNELS; ++i) settings.entries[i] = from_caller(caller.channels[i]);
    return settings;
}

i16 not_served(HandleRecord&, const void*)
{
    return RC_NOT_AVAILABLE;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdwaveprm3(u16 handle, WaveParam3* settings)
{
    return framed<Gate::capability>(handle, {settings}, [&](HandleRecord& record) -> i16 {
        WaveParamRecord read;
        if (i16 failed = cnc_rdwaveprm3_impl(record, &read)) return failed;
        to_caller(read, *settings);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwaveprm3(u16 handle, const WaveParam3* settings)
{
    return framed<Gate::capability>(handle, {settings}, [&](HandleRecord& record) {
        const WaveParamRecord written = from_caller(*settings);
        return cnc_wrwaveprm3_impl(record, &written);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwaveprm(u16 handle, void* settings)
{
    return framed<not_served, Gate::capability>(handle, settings);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwaveprm2(u16 handle, void* settings)
{
    return framed<not_served, Gate::capability>(handle, settings);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwaveprm(u16 handle, const void* settings)
{
    return framed<not_served, Gate::capability>(handle, settings);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwaveprm2(u16 handle, const void* settings)
{
    return framed<not_served, Gate::capability>(handle, settings);
}
