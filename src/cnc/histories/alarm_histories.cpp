#include "cnc/histories/alarm_histories.h"

#include <algorithm>
#include <cstring>

#include <kalep/laser.h>

#include "cnc/histories/recording.h"
#include "cnc/laser/laser_unit.h"
#include "core/handle/frame.h"
#include "core/handle/options.h"
#include "core/link/pieces.h"
#include "core/link/queues.h"
#include "core/node_work_area.h"
#include "core/tables/axis_tables.h"
#include "core/tables/layout.h"
#include "core/text/controller_text.h"

namespace kalep
{

namespace
{

// ---- Requests ----------------------------------------------------------------------------------------

struct HistoryRequest {
    u16 command;
    i16 queue;
    u32 most;           // entries
    bool newer = false; // not for every controller that the others are for
    u32 arg3 = 0;
};

struct Entries {
    u32 first, count;
};

// By the first of the requests that the controller knows.
Reply ask_history(HandleRecord& record, std::span<const HistoryRequest> requests, Entries wanted,
                  Output answer)
{
    Reply reply{RC_NOT_AVAILABLE};
    for (const HistoryRequest& request : requests) {
        if (request.newer && record.node_work_area->config.transfer_mode <= 1) continue;
        const u32 last = wanted.first + std::min(wanted.count, request.most) - 1;
        reply = ask_patiently(record,
                              {.command = request.command,
                               .queue = request.queue,
                               .arg1 = wanted.first - 1,
                               .arg2 = last - 1,
                               .arg3 = request.arg3},
                              answer);
        if (reply != RC_NOT_AVAILABLE) break;
    }
    return reply;
}

// `count` becomes that of the entries that there are.
i16 check_range(u32 first, u32 stored, u32* last, u32* count)
{
    if (first == 0 || first > stored || first > *last) return RC_NUMBER;
    *last = std::min(*last, stored);
    const u32 wanted = *last - first + 1;
    if (*count < wanted) return RC_LENGTH;
    *count = wanted;
    return RC_OK;
}

// Calls read(wanted, entries) until all are there. It may bring fewer than are wanted, but not none.
template <typename Entry, typename Read>
i16 read_range(u32 first, u32 stored, u32* last, u32* count, Entry* entries, const Read& read)
{
    if (i16 wrong = check_range(first, stored, last, count)) return wrong;
    const u32 wanted = *count;
    for (u32 done = 0; done < wanted;) {
        const Piece piece = read(Entries{first + done, wanted - done}, entries + done);
        if (piece.result != RC_OK) return piece.result;
        if (piece.count == 0) return RC_SYSTEM;
        done += piece.count;
    }
    return RC_OK;
}

// For answers whose records have one size: calls take(answered, entry) for each.
template <typename Answered, typename Entry, typename Take>
Piece read_some(HandleRecord& record, std::span<const HistoryRequest> requests, Entries wanted,
                Entry* entries, const Take& take)
{
    Answered answer[QUEUE_DATA_BYTES / sizeof(Answered)];
    const Reply reply = ask_history(record, requests, wanted, answer);
    if (reply != RC_OK) return {reply};
    if (reply.bytes % sizeof(Answered)) return {RC_SYSTEM};
    const u32 count = std::min<u32>(reply.bytes / sizeof(Answered), wanted.count);
    for (u32 i = 0; i < count; ++i)
        if (i16 failed = take(answer[i], entries[i])) return {failed};
    return {RC_OK, count};
}

// ---- What all entries have ---------------------------------------------------------------------------

struct TimeWords {
    u32 year, month, day, hour, minute, second;
};

HistoryTime time_of(const TimeWords& time, u32 century)
{
    return {
        static_cast<u16>(time.year + century), static_cast<u16>(time.month),  static_cast<u16>(time.day),
        static_cast<u16>(time.hour),           static_cast<u16>(time.minute), static_cast<u16>(time.second)};
}

HistoryTime time_of(const TimeWords& time)
{
    return time_of(time, time.year < 95 ? 2000 : 1900);
}

struct AlarmWords {
    u32 kind; // of the record, from bit 2 on
    u32 group;
    u32 number;
    i32 axis; // from 0 on
    TimeWords time;
    u32 word;
};

AlarmHistoryHead head_of(const AlarmWords& alarm, const HistoryTime& time)
{
    const u32 axis = static_cast<i16>(alarm.axis) + 1;
    return {.number = alarm.number, .group = static_cast<u16>(alarm.group), .axis = axis, .time = time};
}

// ---- Texts -------------------------------------------------------------------------------------------

constexpr u32 PREFIX = 4;

// "(X) " or "(X1)".
i16 axis_name_prefix(HandleRecord& record, u32 axis, std::span<char, PREFIX> prefix)
{
    u32 code = ' ' << 24 | ' ' << 16;
    const i32 missing =
        read_axis_unit_code_sel(record, record.path_index, axis, AxisNumbering::standard, code);
    if (missing && missing != INDEX_OUT_OF_RANGE) return RC_UNKNOWN;
    const char first = code >> 16 & 0xFF, second = code >> 24;
    const char text[] = {'(', first, second == ' ' ? ')' : second, second == ' ' ? ' ' : ')'};
    std::ranges::copy(text, prefix.begin());
    return RC_OK;
}

i16 put_text(HandleRecord& record, i16 texts, std::span<const char> text, AlarmHistoryHead& head,
             std::span<char> field)
{
    const u32 prefix = texts >= HISTORY_TEXT_WITH_AXIS ? PREFIX : 0;
    if (texts < HISTORY_TEXT) return RC_OK;
    if (prefix)
        if (i16 failed = axis_name_prefix(record, head.axis - 1, field.first<PREFIX>())) return failed;
    head.length =
        prefix + text_field_to_pc(record, std::string_view(text.data(), text.size()), field.subspan(prefix));
    return RC_OK;
}

Reply ask_alarm_text(HandleRecord& record, Argument group, Argument number, std::span<char> text)
{
    return ask_patiently(record, {.command = 0x1046, .arg1 = group, .arg2 = number}, text);
}

// An alarm whose text the controller refuses is one without a text.
i16 read_alarm_text(HandleRecord& record, i16 texts, AlarmHistoryHead& head, std::span<char> field)
{
    char text[QUEUE_DATA_BYTES];
    if (texts < HISTORY_TEXT) return RC_OK;
    const Reply reply = ask_alarm_text(record, head.group, head.number, text);
    if (reply.is_unanswered()) return reply;
    if (reply == RC_OK) put_text(record, texts, std::span(text, reply.bytes), head, field);
    return RC_OK;
}

// ---- Alarms ------------------------------------------------------------------------------------------

struct AlarmWithText {
    AlarmWords alarm;
    u32 length;
    char text[64];
};
static_assert(sizeof(AlarmWithText) == 112);

template <typename Entry>
i16 read_almhis_records(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count, Entry* entries)
{
    static constexpr HistoryRequest REQUESTS[] = {{0x218A, 1, 17, true}, {0x2172, 1, 8}};
    const auto take = [&](const AlarmWithText& found, Entry& entry) {
        entry = {head_of(found.alarm, time_of(found.alarm.time, 2000)), static_cast<u16>(found.alarm.word)};
        const u32 length = std::min<u32>(found.length, sizeof found.text);
        return put_text(record, texts, std::span(found.text, length), entry.head, entry.text);
    };
    return read_range(first, record.history_counts.alarms3, last, count, entries,
                      [&](Entries wanted, Entry* next) {
                          return read_some<AlarmWithText>(record, REQUESTS, wanted, next, take);
                      });
}

template <typename Entry>
i16 read_almhis_records_old(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count, Entry* entries)
{
    const auto take = [&](const AlarmWords& found, Entry& entry) -> i16 {
        entry = {head_of(found, time_of(found.time)), static_cast<u16>(found.word)};
        return read_alarm_text(record, texts, entry.head, entry.text);
    };
    static constexpr HistoryRequest REQUESTS[] = {{0x1045, 0, 11}};
    return read_range(first, record.history_counts.alarms3, last, count, entries,
                      [&](Entries wanted, Entry* next) {
                          return read_some<AlarmWords>(record, REQUESTS, wanted, next, take);
                      });
}

template <typename Entry>
i16 read_alarms(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count, Entry* entries)
{
    const i16 result = read_almhis_records(record, first, texts, last, count, entries);
    if (result != RC_NOT_AVAILABLE) return result;
    return read_almhis_records_old(record, first, texts, last, count, entries);
}

// ---- Alarms with details -----------------------------------------------------------------------------

// Each value lies before its byte.
constexpr LayoutItem DETAILS[] = {
    gathered<u32>(offsetof(AlarmHistoryDetails, values1), 0, 8, 10),
    gathered<u8>(offsetof(AlarmHistoryDetails, bytes1), 4, 8, 10),
    gathered<u32>(offsetof(AlarmHistoryDetails, values2), 80, 8, 10),
    gathered<u8>(offsetof(AlarmHistoryDetails, bytes2), 84, 8, 10),
    gathered<u32>(offsetof(AlarmHistoryDetails, values3), 160, 16, 32),
    gathered<u8>(offsetof(AlarmHistoryDetails, bytes3), 164, 16, 32),
    gathered<u32>(offsetof(AlarmHistoryDetails, values4), 168, 16, 32),
    gathered<u8>(offsetof(AlarmHistoryDetails, bytes4), 172, 16, 32),
};
using AnsweredDetails = std::byte[168 * 4];

struct AlarmWithDetails {
    AlarmWords alarm;
    u32 words[3];
    AnsweredDetails details;
};
struct AlarmWithTextAndDetails {
    AlarmWords alarm;
    u32 words[3];
    char text[64];
    AnsweredDetails details;
};
static_assert(sizeof(AlarmWithDetails) == 182 * 4 && sizeof(AlarmWithTextAndDetails) == 198 * 4);

void clear_details(AlarmHistoryDetails& details)
{
    details = {};
    std::ranges::fill(details.values1, 0xFFFFFFFF);
    std::ranges::fill(details.bytes1, 0xFF);
    std::ranges::fill(details.values2, 0xFFFFFFFF);
    std::ranges::fill(details.bytes2, 0xFF);
}

// Takes the next record from an answer; false when that has no whole one left.
template <typename Record>
bool take_record(std::span<const std::byte>& answer, Record& record)
{
    if (answer.size() < sizeof record) return false;
    std::memcpy(&record, answer.data(), sizeof record);
    answer = answer.subspan(sizeof record);
    return true;
}

template <typename Detailed>
bool take_details(std::span<const std::byte>& answer, Detailed& found, AlarmHistoryEntry5& entry)
{
    if (!take_record(answer, found)) return false;
    entry.words[1] = found.words[0];
    entry.words[2] = found.words[1];
    entry.words[3] = found.words[2] + 1;
    copy_by_layout(DETAILS, found.details, std::as_writable_bytes(std::span(&entry.details, 1)));
    return true;
}

i16 take_almhis5_record(HandleRecord& record, i16 texts, std::span<const std::byte>& answer,
                        AlarmHistoryEntry5& entry)
{
    enum : u32 { SHORT = 5, WITH_DETAILS = 12, WITH_TEXT_AND_DETAILS = 13 };
    AlarmWords alarm;
    std::span<const std::byte> ahead = answer;
    if (!take_record(ahead, alarm)) return RC_SYSTEM;
    entry = {head_of(alarm, time_of(alarm.time)), {static_cast<u16>(alarm.word)}};
    switch (alarm.kind >> 2) {
    case SHORT:
        answer = ahead;
        clear_details(entry.details);
        return read_alarm_text(record, texts, entry.head, entry.text);
    case WITH_DETAILS:
        AlarmWithDetails detailed;
        if (!take_details(answer, detailed, entry)) return RC_SYSTEM;
        return read_alarm_text(record, texts, entry.head, entry.text);
    case WITH_TEXT_AND_DETAILS:
        AlarmWithTextAndDetails whole;
        if (!take_details(answer, whole, entry)) return RC_SYSTEM;
        entry.head.length = text_field_to_pc(record, whole.text, entry.text);
        return RC_OK;
    default:
        return RC_SYSTEM;
    }
}

// ---- Operator messages -------------------------------------------------------------------------------

struct AnsweredMessage {
    u32 word0;
    u32 words[2];
    TimeWords time;
    char text[256];
};
static_assert(sizeof(AnsweredMessage) == 73 * 4);

// ---- Alarms of the laser -----------------------------------------------------------------------------

i16 read_laser_alarm_message(HandleRecord& record, LaserAlarm& alarm)
{
    constexpr u16 WITH_MESSAGE = 1;
    char text[QUEUE_DATA_BYTES];
    u32 bytes = 0;
    if (alarm.kind == WITH_MESSAGE) {
        const Reply reply = ask_alarm_text(record, alarm.message[0], alarm.message[1], text);
        if (reply.is_unanswered()) return reply;
        if (reply == RC_OK) bytes = reply.bytes;
    }
    alarm.length = text_field_to_pc(record, std::string_view(text, bytes), alarm.text);
    std::ranges::fill(alarm.reserved, u16{0});
    return RC_OK;
}

} // namespace

i16 read_almhis3_records(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count,
                         AlarmHistoryEntry3* entries)
{
    return read_alarms(record, first, texts, last, count, entries);
}

i16 read_almhis4_records(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count,
                         AlarmHistoryEntry4* entries)
{
    return read_alarms(record, first, texts, last, count, entries);
}

i16 read_almhis5_records(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count,
                         AlarmHistoryEntry5* entries)
{
    const bool live = alarm_history_live(record);
    u32 recorded;
    if (i16 failed = cnc_rdalmhisno_impl(record, &recorded)) return failed;
    const HistoryRequest requests[] = {{0x218B, 1, 2, true, live}, {0x108D, 0, 1}};
    const auto read = [&](Entries wanted, AlarmHistoryEntry5* next) -> Piece {
        std::byte answer[QUEUE_DATA_BYTES];
        const Reply reply = ask_history(record, requests, wanted, answer);
        if (reply != RC_OK) return {reply};
        std::span<const std::byte> rest(answer, reply.bytes);
        u32 taken = 0;
        for (; !rest.empty() && taken < wanted.count; ++taken)
            if (i16 damaged = take_almhis5_record(record, texts, rest, next[taken])) return {damaged};
        return {RC_OK, taken};
    };
    return read_range(first, recorded, last, count, entries, read);
}

i16 read_omhis_records(HandleRecord& record, u32 first, i16, u32* last, u32* count,
                       OperatorMessageHistoryRecord* entries)
{
    static constexpr HistoryRequest REQUESTS[] = {{0x218C, 1, 6, true}, {0x2173, 1, 3}, {0x108C, 0, 1}};
    const auto take = [&](const AnsweredMessage& found, OperatorMessageHistoryRecord& entry) -> i16 {
        entry = {{static_cast<u16>(found.words[0]), static_cast<u16>(found.words[1])}, time_of(found.time)};
        text_field_to_pc(record, found.text, entry.text);
        return RC_OK;
    };
    return read_range(first, record.history_counts.messages, last, count, entries,
                      [&](Entries wanted, OperatorMessageHistoryRecord* next) {
                          return read_some<AnsweredMessage>(record, REQUESTS, wanted, next, take);
                      });
}

i16 cnc_rdlalmhistry_impl(HandleRecord& record, u32 first, u32* last, u32* count, LaserAlarm* entries)
{
    if (i16 failed = check_stopped(record)) return failed;
    if (i16 failed = check_laser_unit(record)) {
        *count = 0;
        return failed;
    }
    if (i16 wrong = check_range(first, record.history_counts.laser_alarms, last, count)) return wrong;
    return in_pieces(count, {.of = *count, .until_empty = true}, [&](u32 done, u32 n) -> Piece {
        const std::span alarms(entries + done, n);
        const Reply reply =
            ask(record, {.command = 0x222B, .arg1 = first + done - 1, .arg2 = *last - 1}, alarms);
        if (reply != RC_OK) return {reply == RC_PROTECTED ? i16{RC_CNC_CODE_9} : reply.result};
        const u32 came = reply.bytes / sizeof(LaserAlarm);
        for (LaserAlarm& alarm : alarms.first(came))
            if (i16 failed = read_laser_alarm_message(record, alarm)) return {failed};
        return {RC_OK, came};
    });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// What a caller's buffer gets of an entry. Reserved fields stay as they are.
template <typename Record>
void carry_head(const AlarmHistoryHead& head, Record& record)
{
    record.group = head.group;
    record.number = head.number;
    record.axis = head.axis;
    record.time = head.time;
    record.length = head.length;
}

template <u32 bytes, typename Record>
void carry(const AlarmHistoryEntry<bytes>& entry, Record& record)
{
    carry_head(entry.head, record);
    record.word = entry.word;
    std::ranges::copy(entry.text, record.text);
}

void carry(const AlarmHistoryEntry4& entry, AlarmHistoryWideRecord4& record)
{
    carry_head(entry.head, record);
    record.word = entry.word;
    record.length = cnc_text_to_wide({entry.text, entry.head.length}, record.text);
}

void carry(const AlarmHistoryEntry5& entry, AlarmHistoryRecord5& record)
{
    using Details = AlarmHistoryDetails;
    static constexpr LayoutItem UNRESERVED[] = {
        copied<u8>(0, offsetof(Details, reserved1)),
        copied<u8>(offsetof(Details, values2), offsetof(Details, reserved2) - offsetof(Details, values2)),
        copied<u8>(offsetof(Details, values3), sizeof(Details) - offsetof(Details, values3)),
    };
    carry_head(entry.head, record);
    std::ranges::copy(entry.words, record.words);
    std::ranges::copy(entry.text, record.text);
    copy_by_layout(UNRESERVED, std::as_bytes(std::span(&entry.details, 1)),
                   std::as_writable_bytes(std::span(&record.details, 1)));
}

void carry(const OperatorMessageHistoryRecord& entry, OperatorMessageHistoryRecord& record)
{
    record = entry;
}

void carry(const OperatorMessageHistoryRecord& entry, OperatorMessageHistoryWideRecord& record)
{
    std::ranges::copy(entry.words, record.words);
    record.time = entry.time;
    const Text text = entry.text;
    cnc_text_to_wide(text, record.text);
}

void carry(const LaserAlarm& alarm, LaserAlarmEntry& entry)
{
    static_assert(offsetof(LaserAlarm, reserved) == offsetof(LaserAlarmEntry, reserved));
    std::memcpy(&entry, &alarm, offsetof(LaserAlarmEntry, reserved));
}

// How a history is read: by its body, so many entries at a time.
template <typename E, u32 in_piece>
struct History {
    using Entry = E;
    static constexpr u32 IN_PIECE = in_piece;
    i16 (*read)(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count, Entry* entries);
};
constexpr History<AlarmHistoryEntry3, 48> ALARMS3{read_almhis3_records};
constexpr History<AlarmHistoryEntry4, 32> ALARMS4{read_almhis4_records};
constexpr History<AlarmHistoryEntry5, 5> ALARMS5{read_almhis5_records};
constexpr History<OperatorMessageHistoryRecord, 11> MESSAGES{read_omhis_records};
constexpr History<LaserAlarm, 34> LASER_ALARMS{
    [](HandleRecord& record, u32 first, i16, u32* last, u32* count, LaserAlarm* entries) {
        return cnc_rdlalmhistry_impl(record, first, last, count, entries);
    }};

struct Wanted {
    u16 first, last, length;
    void* buffer;
};

template <auto& history, typename Record>
i16 read_history(HandleRecord& record, const Wanted& wanted)
{
    using Kind = std::remove_cvref_t<decltype(history)>;
    if (wanted.first > wanted.last) return RC_NUMBER;
    auto* const range = static_cast<HistoryRange*>(wanted.buffer);
    auto* const records = reinterpret_cast<Record*>(range + 1);
    u32 count = wanted.last - wanted.first + 1;
    const Pieces pieces{.of = Kind::IN_PIECE, .end = RC_NUMBER};
    const i16 result = in_pieces(&count, pieces, [&](u32 done, u32 n) -> Piece {
        typename Kind::Entry entries[Kind::IN_PIECE];
        const u32 first = wanted.first + done;
        u32 last = first + n - 1;
        if (i16 failed = history.read(record, first, HISTORY_TEXT, &last, &n, entries)) return {failed};
        if (wanted.length < (done + n) * sizeof(Record) + sizeof *range) return {RC_LENGTH};
        for (u32 i = 0; i < n; ++i) carry(entries[i], records[done + i]);
        return {RC_OK, n};
    });
    if (result == RC_OK) *range = {wanted.first, static_cast<u16>(wanted.first + count - 1)};
    return result;
}

template <auto& history, typename Record>
i16 read_stopped_history(HandleRecord& record, const Wanted& wanted)
{
    if (i16 failed = check_stopped(record)) return failed;
    return read_history<history, Record>(record, wanted);
}

// `Narrow` is the record that has no wide text.
template <auto& history, typename Record, typename Narrow>
i16 read_wide_history(u16 handle, const Wanted& wanted)
{
    constexpr u32 LIMIT = 0x8000, HEAD = sizeof(HistoryRange);
    const auto body = [&](HandleRecord& record) -> i16 {
        if (wanted.first > wanted.last) return RC_NUMBER;
        const u32 records = (std::max<u32>(wanted.length, HEAD) - HEAD) / sizeof(Record);
        if (records * sizeof(Narrow) + HEAD >= LIMIT) return RC_LENGTH;
        return read_stopped_history<history, Record>(record, wanted);
    };
    return with_option(handle, LIBOPT_WIDE_TEXT, 1, [&] { return framed(handle, {wanted.buffer}, body); });
}

i16 read_no_history(HandleRecord&, u16 first, u16 last, void*)
{
    return first > last ? RC_NUMBER : RC_NOT_AVAILABLE;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmhistry(u16 handle, u16 first, u16 last, u16, void* buffer)
{
    return framed<read_no_history>(handle, first, last, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmhistry2(u16 handle, u16 first, u16 last, u16, void* buffer)
{
    return framed<read_no_history>(handle, first, last, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmhistry3(u16 handle, u16 first, u16 last, u16 length, void* buffer)
{
    return framed(handle, {buffer}, [=](HandleRecord& record) {
        return read_stopped_history<ALARMS3, AlarmHistoryRecord3>(record, {first, last, length, buffer});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmhistry4(u16 handle, u16 first, u16 last, u16 length, void* buffer)
{
    return framed(handle, {buffer}, [=](HandleRecord& record) {
        return read_stopped_history<ALARMS4, AlarmHistoryRecord4>(record, {first, last, length, buffer});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmhistry5(u16 handle, u16 first, u16 last, u16 length, void* buffer)
{
    return framed(handle, {buffer}, [=](HandleRecord& record) -> i16 {
        if (!record.history_path && !alarm_history_live(record)) return RC_NOT_AVAILABLE;
        return read_history<ALARMS5, AlarmHistoryRecord5>(record, {first, last, length, buffer});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdomhistry(u16, u32, u32, u32)
{
    return RC_NOT_AVAILABLE;
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdomhistry2(u16 handle, u16 first, u16 last, u16 length, void* buffer)
{
    return framed(handle, {buffer}, [=](HandleRecord& record) {
        return read_stopped_history<MESSAGES, OperatorMessageHistoryRecord>(record,
                                                                            {first, last, length, buffer});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlalmhistry(u16 handle, u16 first, u16 last, u16 length, void* buffer)
{
    return framed<Gate::capability>(handle, {buffer}, [=](HandleRecord& record) {
        return read_stopped_history<LASER_ALARMS, LaserAlarmEntry>(record, {first, last, length, buffer});
    });
}

// ---- Wide texts --------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmhistry4_w(u16 handle, u16 first, u16 last, u16 length, void* buffer)
{
    return read_wide_history<ALARMS4, AlarmHistoryWideRecord4, AlarmHistoryRecord4>(
        handle, {first, last, length, buffer});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdomhistry2_w(u16 handle, u16 first, u16 last, u16 length, void* buffer)
{
    return read_wide_history<MESSAGES, OperatorMessageHistoryWideRecord, OperatorMessageHistoryRecord>(
        handle, {first, last, length, buffer});
}
