#include "cnc/status/alarms.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>

#include "cnc/axes/axis_names.h"
#include "cnc/axes/axis_numbering.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/link/queues.h"
#include "core/tables/axis_tables.h"
#include "core/tables/spindle_tables.h"
#include "core/text/controller_text.h"

namespace kalep
{

i16 read_alarm_status(HandleRecord& record, u32& kinds)
{
    return read_pending_alarm_kinds(record, record.path_index, kinds) == 0 ? RC_OK : RC_UNKNOWN;
}

i16 read_alarm_word(HandleRecord& record, u32& kinds)
{
    constexpr u32 OTHERS = 1 << 14;
    const i16 result = read_alarm_status(record, kinds);
    if (result == RC_OK && record.options[LIBOPT_AXIS_LIMIT_8] && kinds >> 16) kinds |= OTHERS;
    return result;
}

// ---- How the controller is asked ---------------------------------------------------------------------

namespace
{

constexpr u32 KINDS = 32;
constexpr u32 SPINDLE_KIND = 9;
constexpr u32 LISTED_KIND = 15; // its alarms have fixed places, and some can be empty

// An alarm takes two requests. The second command of each pair is for the alternative numbering of axes.
struct AlarmRequests {
    u16 number[2], text[2];
    bool tells_last; // the last alarm of a kind; else the place after it is refused, as empty places are
};
constexpr AlarmRequests USUAL{{0x10EA, 0x1111}, {0x10EB, 0x1112}, true};
constexpr AlarmRequests OLDER{{0x101C, 0x110F}, {0x101D, 0x1110}, false}; // where the usual ones are unknown
constexpr AlarmRequests LONG_TEXTS{{0x10EA}, {0x1129}, true};
constexpr AlarmRequests BACKGROUND{{0x1094, 0x1113}, {0x1095, 0x1114}, false};

struct AlarmSource {
    const AlarmRequests& requests;
    bool standard_axes = false;      // in any case
    bool background = false;         // of background editing
    bool needs_text_command = false; // else a text that cannot be had ends its kind

    PathField<u32> pending = read_pending_alarm_kinds;
    u32 single_kinds = 1u << 0 | 1u << 8 | 1u << 20; // of one alarm at most
    u32 listed = 16;                                 // places of the listed kind
};
constexpr AlarmSource MESSAGES{.requests = USUAL};
constexpr AlarmSource MESSAGES_2{.requests = USUAL, .standard_axes = true};
constexpr AlarmSource MESSAGES_3{.requests = LONG_TEXTS, .standard_axes = true, .needs_text_command = true};
constexpr AlarmSource MESSAGES_BG{
    .requests = BACKGROUND,
    .background = true,
    .pending = read_pending_alarm_kinds_bg,
    .single_kinds = 1u << 0 | 1u << 3 | 1u << 8 | 1u << 20,
    .listed = 4,
};

constexpr i16 FROM_16_ON = 14; // a type for the kinds that 16 bits cannot name

i16 alarm_kind_range(i16 form, i16 type, u32& kinds)
{
    constexpr i16 ALL = -1;
    if (form < ALARM_NUMBERS || form > ALARM_TEXTS_WITH_AXES) return RC_NUMBER;
    if (type < ALL || type >= i16{KINDS}) return RC_ATTRIBUTE;
    kinds = type == ALL ? 0xFFFFFFFF : type == FROM_16_ON ? 0xFFFF0000 : 1u << type;
    return RC_OK;
}

// ---- Names -------------------------------------------------------------------------------------------

struct AlarmNames {
    KernelName axes[MAX_AXES], spindles[MAX_SPINDLES];
};

// Up to the first one that the path does not have.
template <typename Read>
i16 read_names(std::span<KernelName> names, const Read& read)
{
    for (u32 i = 0; i < names.size(); ++i) {
        const i32 missing = read(i, names[i]);
        if (missing == INDEX_OUT_OF_RANGE) return RC_OK;
        if (missing) return RC_UNKNOWN;
    }
    return RC_OK;
}

i16 load_axis_name_table(HandleRecord& record, const AlarmSource& source, AxisNumbering numbering,
                         std::span<KernelName> names)
{
    u8 letters[MAX_AXES] = {};
    if (record.node_work_area->config.axis_letters_in_alarms && !source.background)
        if (read_param_axis_bytes(record, AXIS_LETTER, letters, numbering)) return RC_UNKNOWN;
    return read_names(names, [&](u32 axis, KernelName& name) {
        const i32 missing = read_axis_name(record, record.path_index, axis, numbering, name);
        if (const char letter = axis_name_char(letters[axis]); letter && !missing) name.text[0] = letter;
        return missing;
    });
}

i16 load_spindle_name_table(HandleRecord& record, std::span<KernelName> names)
{
    return read_names(names, [&](u32 spindle, KernelName& name) {
        return read_spindle_name(record, record.path_index, spindle, name);
    });
}

// ---- One alarm ---------------------------------------------------------------------------------------

struct AlarmWalk {
    HandleRecord& record;
    const AlarmSource& source;
    i16 form;
    u32 text_room;
    AxisNumbering numbering;
    const AlarmRequests* requests;
    AlarmNames names;
};

Reply ask_for(const AlarmWalk& walk, const u16 (&commands)[2], u32 kind, u32 place, Output answer)
{
    Question question{.command = commands[walk.numbering == AxisNumbering::alternative], .arg1 = kind};
    if (kind != LISTED_KIND)
        question.arg2 = place;
    else if (walk.source.background)
        question.arg1 = kind + place;
    else
        question.arg3 = place;
    return ask_patiently(walk.record, question, answer);
}

struct FoundAlarm {
    u32 number;
    i32 axis; // from 0 on; -1: none
};

Reply find_alarm(AlarmWalk& walk, u32 kind, u32 place, FoundAlarm& found)
{
    const Reply reply = ask_for(walk, walk.requests->number, kind, place, found);
    if (reply != RC_NOT_AVAILABLE || walk.requests != &USUAL) return reply;
    walk.requests = &OLDER;
    return ask_for(walk, OLDER.number, kind, place, found);
}

u32 axis_shown(i16 form, i32 axis)
{
    if (axis < 0) return 0;
    if (form == ALARM_TEXTS_WITH_AXES) return axis + 1;
    return axis < 32 ? 1u << axis : 0;
}

std::string owner_of(const AlarmWalk& walk, u32 kind, u32 axis)
{
    std::span<const KernelName> names = walk.names.axes;
    if (kind == SPINDLE_KIND) names = walk.names.spindles;
    const KernelName name = axis < names.size() ? names[axis] : KernelName{};
    return '(' + std::string(name.text, name.length) + ')';
}

Reply read_text(const AlarmWalk& walk, u32 kind, u32 place, i32 axis, Alarm& alarm)
{
    char text[1024];
    const Reply reply = ask_for(walk, walk.requests->text, kind, place, text);
    if (reply != RC_OK) return reply;
    const std::span room(alarm.text, std::min<u32>(walk.text_room, sizeof alarm.text));
    if (walk.form == ALARM_TEXTS_WITH_AXES && axis >= 0)
        alarm.length = owner_of(walk, kind, axis).copy(room.data(), room.size());
    alarm.length += cnc_text_to_pc(walk.record, {text, reply.bytes}, room.subspan(alarm.length));
    return reply;
}

// ---- All alarms --------------------------------------------------------------------------------------

i16 read_kind(AlarmWalk& walk, u32 kind, u32 wanted, u32& count, AlarmSink take)
{
    constexpr u16 LAST_OF_KIND = 46;
    const AlarmSource& source = walk.source;
    const u32 places = source.single_kinds >> kind & 1 ? 1 : kind == LISTED_KIND ? source.listed : ~0u;
    for (u32 place = 0; place < places; ++place) {
        if (count == wanted && !source.background) return RC_OK;
        FoundAlarm found;
        Reply reply = find_alarm(walk, kind, place, found);
        if (reply == RC_ATTRIBUTE && kind == LISTED_KIND && !walk.requests->tells_last) continue;
        if (reply == RC_ATTRIBUTE || reply == RC_NUMBER) return RC_OK;
        if (reply != RC_OK) return reply;
        if (count == wanted) return RC_LENGTH;

        Alarm alarm{found.number, kind, axis_shown(walk.form, found.axis)};
        if (walk.form != ALARM_NUMBERS) {
            reply = read_text(walk, kind, place, found.axis, alarm);
            if (reply.is_unanswered() || (reply == RC_NOT_AVAILABLE && source.needs_text_command))
                return reply;
            if (reply != RC_OK && !source.background) return RC_OK;
        }
        take(alarm);
        ++count;
        if (reply.status == LAST_OF_KIND && walk.requests->tells_last) return RC_OK;
    }
    return RC_OK;
}

i16 read_alarms(HandleRecord& record, const AlarmSource& source, i16 form, i16 type, u32 text_room,
                u32& count, AlarmSink take)
{
    const u32 wanted = std::exchange(count, 0);
    u32 kinds, pending;
    if (i16 wrong = alarm_kind_range(form, type, kinds)) return wrong;
    if (source.pending(record, record.path_index, pending) != 0) return RC_UNKNOWN;
    if (!record.options[LIBOPT_ALT_AXIS_MODE]) kinds &= pending;

    const SystemWords& system = record.node_work_area->system;
    const auto numbering = source.standard_axes ? AxisNumbering::standard : axis_numbering(record);
    AlarmWalk walk{record, source, form, text_room, numbering, &source.requests, {}};
    const std::span axes(walk.names.axes, system.max_axes),
        spindles(walk.names.spindles, system.max_spindles);
    if (i16 failed = load_axis_name_table(record, source, numbering, axes)) return failed;
    if (i16 failed = load_spindle_name_table(record, spindles)) return failed;

    for (u32 kind = 0; kind < KINDS; ++kind)
        if (kinds >> kind & 1)
            if (i16 ended = read_kind(walk, kind, wanted, count, take)) return ended;
    return RC_OK;
}

// Carries an alarm into a record, as far as that has fields for it.
template <typename From, typename Record>
void carry(const From& alarm, Record& record)
{
    record.axis = alarm.axis;
    record.number = alarm.number;
    if constexpr (requires { record.kind; }) {
        record.kind = alarm.kind;
        record.reserved = 0;
    }
    if constexpr (requires { record.text; }) {
        if constexpr (sizeof *record.text > sizeof *alarm.text)
            record.length = cnc_text_to_wide({alarm.text, alarm.length}, record.text);
        else {
            record.length = alarm.length;
            std::copy_n(alarm.text, std::size(record.text), record.text);
        }
    }
}

template <typename Record>
constexpr u32 text_room()
{
    if constexpr (requires { Record::text; })
        return std::extent_v<decltype(Record::text)>; // a byte makes one wide character at most
    else
        return 0;
}

// `count` becomes the alarms written, also after a failure.
template <typename Record>
i16 read_records(HandleRecord& record, const AlarmSource& source, i16 form, i16 type,
                 std::span<Record> alarms, u32& count)
{
    count = alarms.size();
    return read_alarms(record, source, form, type, text_room<Record>(), count,
                       [&](const Alarm& alarm) { carry(alarm, alarms[count]); });
}

} // namespace

i16 read_alarm_messages(HandleRecord& record, i16 form, i16 type, u32 text_room, u32& count, AlarmSink take)
{
    return read_alarms(record, MESSAGES, form, type, text_room, count, take);
}

i16 cnc_rdalminfo_bg_impl(HandleRecord& record, i16 form, i16 type, u32 text_room, u32& count, AlarmSink take)
{
    return read_alarms(record, MESSAGES_BG, form, type, text_room, count, take);
}

i16 cnc_rdalmmsg3_impl(HandleRecord& record, i16 type, std::span<AlarmMessageRecord3> alarms, u32& count)
{
    return read_records(record, MESSAGES_3, ALARM_TEXTS_WITH_AXES, type, alarms, count);
}

// ---- Clearing ----------------------------------------------------------------------------------------

i16 cnc_clralm_impl(HandleRecord& record, i16 kind)
{
    if (kind != 0 && kind != 2) return RC_ATTRIBUTE;
    const u16 command = kind == 0 ? 0x20F5 : 0x22C7;
    return ask(record, {.command = command, .arg1 = kind});
}

// ---- Requests ----------------------------------------------------------------------------------------

static i16 request_alarm(HandleRecord& record, i16 first, i16 second)
{
    return ask(record, {.command = 0x0060, .arg1 = first, .arg2 = second});
}

i16 cnc_pwoff_alarm_impl(HandleRecord& record)
{
    return request_alarm(record, 0, 0);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_alarm(u16 handle, AlarmRecord* alarm)
{
    return framed(handle, {alarm}, [&](HandleRecord& record) -> i16 {
        u32 kinds;
        const i16 result = read_alarm_word(record, kinds);
        if (result == RC_OK) alarm->kinds = static_cast<i16>(kinds);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_alarm2(u16 handle, u32* kinds)
{
    return framed(handle, {kinds}, [&](HandleRecord& record) { return read_alarm_status(record, *kinds); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_clearalm(u16 handle, i16 flag)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x2148, .arg1 = flag != 0, .type = DATA_WORDS});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_clralm(u16 handle, i16 kind)
{
    return framed<cnc_clralm_impl>(handle, kind);
}

// ---- Requests and system alarms ----------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_pwoff_alarm(u16 handle)
{
    return framed<cnc_pwoff_alarm_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_req_alarm(u16 handle, i16 first, i16 second)
{
    return framed<request_alarm, Gate::capability>(handle, first, second);
}

namespace
{

i16 read_system_alarm(HandleRecord& record, i16 kind, u16 number, i16 length, char* text)
{
    constexpr u32 LONGEST = 1723;
    if (length < 1) return RC_LENGTH;
    if (number == 0) return refuse(record, RC_DATA, 2);
    if (kind != 1 && kind != 2) return refuse(record, RC_DATA, 1);
    const u32 room = std::min<u32>(length - 1, LONGEST);
    u32 characters = 0;
    char answer[QUEUE_DATA_BYTES];
    if (room > 0) {
        const std::span wanted(answer, std::min<u32>(length, sizeof answer));
        const Reply reply =
            ask(record,
                {.command = 0x21A8, .arg1 = kind << 16 | number, .arg3 = wanted.size(), .type = DATA_BYTES_4},
                wanted);
        if (reply != RC_OK) return reply;
        characters = strnlen(answer, std::min(reply.bytes, room));
    }
    *std::copy_n(answer, characters, text) = '\0';
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdsysalm(u16 handle, i16 kind, i16 number, i16 length, char* text)
{
    return framed<read_system_alarm, Gate::capability>(handle, kind, number, length, text);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delsysalm(u16 handle)
{
    const auto clear = [](HandleRecord& record) { return ask(record, {.command = 0x21A7}); };
    return framed<Gate::capability>(handle, {}, clear);
}

// ---- Records of alarms -------------------------------------------------------------------------------

namespace
{

bool knows_type(const HandleRecord& record, i16 type)
{
    return type != FROM_16_ON || record.options[LIBOPT_AXIS_LIMIT_8];
}

// The caller gets all that were wanted, or nothing.
template <u32 most, typename Record>
i16 read_and_copy(HandleRecord& record, const AlarmSource& source, i16 form, i16 type,
                  std::span<Record> alarms, u32& count)
{
    Record found[most] = {};
    const std::span room(found, std::min<u32>(alarms.size(), most));
    const i16 result = read_records(record, source, form, type, room, count);
    if (result == RC_OK || result == RC_LENGTH)
        for (u32 i = 0; i < count; ++i) carry(found[i], alarms[i]);
    return result;
}

template <typename Record, typename Mark>
i16 read_with_end_mark(HandleRecord& record, const AlarmSource& source, i16 form, i16 type, u32 length,
                       void* buffer)
{
    constexpr u32 MOST = 64;
    constexpr Mark END = static_cast<Mark>(-1);
    const std::span infos(static_cast<Record*>(buffer), std::min<u32>(length / sizeof(Record), MOST));
    if (infos.empty()) return RC_LENGTH;
    u32 count;
    const i16 result = read_and_copy<MOST>(record, source, form, type, infos, count);
    if (result != RC_OK && result != RC_LENGTH) return result;
    std::memcpy(infos.data() + count, &END, sizeof END);
    return infos.size() < MOST ? result : i16{RC_OK};
}

template <typename Record, typename ShortRecord, typename Mark>
i16 read_infos_of(HandleRecord& record, const AlarmSource& source, i16 form, i16 type, i16 length,
                  void* buffer)
{
    const i32 room = length - i32{sizeof(Mark)};
    if (room < 1) return RC_LENGTH;
    if (!knows_type(record, type)) return RC_ATTRIBUTE;
    const auto read = form ? read_with_end_mark<Record, Mark> : read_with_end_mark<ShortRecord, Mark>;
    return read(record, source, form, type, room, buffer);
}

i16 read_infos(HandleRecord& record, const AlarmSource& source, i16 form, i16 type, i16 length, void* buffer)
{
    const auto read = shown_axis_limit(record) <= 16
                          ? read_infos_of<AlarmInfoRecord16, AlarmInfoShortRecord16, u16>
                          : read_infos_of<AlarmInfoRecord, AlarmInfoShortRecord, u32>;
    return read(record, source, form, type, length, buffer);
}

template <typename Record, typename Read>
i16 framed_alarms(u16 handle, i16 type, i16* count, Record* alarms, const Read& read)
{
    return framed(handle, {count, alarms}, [&](HandleRecord& record) -> i16 {
        if (*count < 1) return RC_LENGTH;
        if (!knows_type(record, type)) return RC_ATTRIBUTE;
        u32 written;
        const i16 result = read(record, std::span(alarms, *count), written);
        if (result != RC_OK && result != RC_LENGTH) return result;
        *count = static_cast<i16>(written);
        return RC_OK;
    });
}

template <typename Record>
i16 read_alarms2(u16 handle, i16 type, i16* count, Record* alarms)
{
    return framed_alarms(handle, type, count, alarms, [&](HandleRecord& record, auto room, u32& written) {
        return read_and_copy<38>(record, MESSAGES_2, ALARM_TEXTS_WITH_AXES, type, room, written);
    });
}

template <typename Record>
i16 read_alarms3(u16 handle, i16 type, i16* count, Record* alarms)
{
    return framed_alarms(handle, type, count, alarms, [&](HandleRecord& record, auto room, u32& written) {
        return read_records(record, MESSAGES_3, ALARM_TEXTS_WITH_AXES, type, room, written);
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdalminfo(u16 handle, i16 form, i16 type, i16 length, void* buffer)
{
    return framed(handle, {buffer}, [&](HandleRecord& record) {
        return read_infos(record, MESSAGES, form, type, length, buffer);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalminfo_bg(u16 handle, i16 form, i16 type, i16 length, void* buffer)
{
    return framed<Gate::capability>(handle, {buffer}, [&](HandleRecord& record) {
        return read_infos(record, MESSAGES_BG, form, type, length, buffer);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmmsg(u16 handle, i16 type, i16* count, AlarmMessageRecord* alarms)
{
    return framed_alarms(handle, type, count, alarms, [&](HandleRecord& record, auto room, u32& written) {
        return read_and_copy<64>(record, MESSAGES, ALARM_TEXTS_WITH_AXES, type, room, written);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmmsg2(u16 handle, i16 type, i16* count, AlarmMessageRecord2* alarms)
{
    return read_alarms2(handle, type, count, alarms);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmmsg3(u16 handle, i16 type, i16* count, AlarmMessageRecord3* alarms)
{
    return read_alarms3(handle, type, count, alarms);
}

// ---- Wide texts --------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdalminfo_bg_w(u16 handle, i16 form, i16 type, i16 length, void* buffer)
{
    return with_option(handle, LIBOPT_WIDE_TEXT, 1, [=] {
        return framed<read_infos_of<AlarmInfoWideRecord, AlarmInfoShortRecord, u32>, Gate::capability>(
            handle, MESSAGES_BG, form, type, length, buffer);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmmsg2_w(u16 handle, i16 type, i16* count, AlarmMessageWideRecord2* alarms)
{
    return with_option(handle, LIBOPT_WIDE_TEXT, 1,
                       [=] { return read_alarms2(handle, type, count, alarms); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmmsg3_w(u16 handle, i16 type, i16* count, AlarmMessageWideRecord3* alarms)
{
    return with_option(handle, LIBOPT_WIDE_TEXT, 1,
                       [=] { return read_alarms3(handle, type, count, alarms); });
}
