#include "cnc/params/param_sets.h"

#include <algorithm>
#include <array>

#include <kalep/params.h>

#include "cnc/params/param_source.h"
#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/text/text.h"

namespace kalep
{

// ---- Values ------------------------------------------------------------------------------------------

i16 send_group_param_query(HandleRecord& record, const ParamSetQuery& query, std::span<ValuePair> values)
{
    constexpr u32 MOST = 32;
    struct {
        ValuePair value;
        u32 unused[2];
    } answer[MOST];
    const std::span wanted = values.first(std::min<std::size_t>(values.size(), MOST));
    const i16 result =
        ask(record, {.command = 0x2216, .arg1 = wanted.size(), .data = query, .type = DATA_QUADS}, answer);
    if (result != RC_OK) return result;
    for (u32 i = 0; i < wanted.size(); ++i) wanted[i] = answer[i].value;
    return RC_OK;
}

i16 send_group_param_record(HandleRecord& record, i16 set, ParamSetValue& value)
{
    return ask(record, {.command = 0x2217, .arg1 = set, .data = value, .type = DATA_MONITORS}, value);
}

namespace
{

i16 read_mcs_values(HandleRecord& record, ParamSetQuery query, std::span<ValuePair> values)
{
    if (query.axis == ALL_ELEMENTS) query.axis = 1;
    return send_group_param_query(record, query, values);
}

// All axes count from 0 here, though a single one is named by its number from 1.
i16 read_s5s_values(HandleRecord& record, ParamSetQuery query, std::span<ValuePair> values)
{
    const bool all = query.axis == ALL_ELEMENTS;
    for (u32 i = 0; i < values.size(); ++i) {
        if (all) query.axis = i;
        const Question question{.command = 0x21FD, .data = query, .type = DATA_QUADS};
        if (i16 failed = ask(record, question, values[i])) return failed;
    }
    return RC_OK;
}

i16 write_s5s_value(HandleRecord& record, i16 set, ParamSetValue& value)
{
    return ask(record, {.command = 0x21FE, .arg1 = set, .data = value, .type = DATA_MONITORS});
}

} // namespace

constexpr ParamSetFamily MCS_SETS{6, read_mcs_values, send_group_param_record};
constexpr ParamSetFamily S5S_SETS{10, read_s5s_values, write_s5s_value};

i16 read_set_param(HandleRecord& record, const ItemRange& range, TakeItem take)
{
    if (!range.set.exists()) return RC_NUMBER;
    ParamCursor cursor;
    if (param_cursor_init(record, cursor, {.path = record.path_index}) != 0) return RC_UNKNOWN;
    ParamReadRecord item;
    switch (param_read(cursor, range.first, range.axis, item)) {
    case 0:
        break;
    case NO_SUCH_PARAM:
        return RC_NUMBER;
    case INDEX_OUT_OF_RANGE:
        return RC_ATTRIBUTE;
    default:
        return RC_UNKNOWN;
    }
    const std::span values(item.values, item.count);
    std::ranges::fill(values, ValuePair{});
    const ParamSetQuery query{item.type, range.set.number, item.number, range.axis};
    if (i16 failed = range.set.family->read(record, query, values)) return failed;
    return take(item);
}

// ---- Which parameters there are ----------------------------------------------------------------------

namespace
{

struct NumberList {
    u32 previous, next;
    u32 numbers[30];
};
constexpr u32 LIST_ROOM = std::size(NumberList().numbers);

// The controller tells the numbers, the tables tell the rest. `count`: the numbers wanted, then those that
// came.
i16 read_listed(HandleRecord& record, ParamCursor& cursor, const Question& question, u32& count,
                NumberList& list, TakeInfo take)
{
    const Reply reply = ask(record, question, list);
    if (reply != RC_OK) return reply;
    const u32 words = reply.bytes / sizeof(u32);
    count = std::min(count, std::max(words, 2u) - 2);
    for (const u32 number : std::span(list.numbers).first(count)) {
        ParamInfo info;
        if (param_cursor_info(cursor, number, info) != 0 || info.number < number) return RC_NUMBER;
        if (info.kind == PARAM_PER_PATH || info.kind == PARAM_PER_GROUP) info.kind = PARAM_SINGLE;
        take(info);
    }
    return RC_OK;
}

using McsCounts = std::array<u16, 3>;

i16 read_mcs_counts(HandleRecord& record, McsCounts& counts)
{
    counts = std::to_array(record.node_work_area->config.mcs_counts);
    if (counts != McsCounts{}) return RC_OK;
    // There are none, or the connect could not ask.
    const Reply reply = ask_patiently(record, {.command = 0x2218}, std::span(counts));
    return reply.is_unanswered() ? reply.result : i16{RC_OK};
}

} // namespace

i16 read_mcs_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take)
{
    McsCounts counts;
    if (i16 failed = read_mcs_counts(record, counts)) return failed;
    ParamCursor cursor;
    if (param_cursor_init(record, cursor, {.highest = HIGHEST_SHOWN_PARAM}) != 0) return RC_UNKNOWN;
    u32 count = std::min<u32>({room, counts[2], LIST_ROOM});
    NumberList list;
    const Question question{.command = 0x2219, .arg1 = start, .arg2 = count};
    if (i16 failed = read_listed(record, cursor, question, count, list, take)) return failed;
    around = {list.previous, list.next};
    return RC_OK;
}

i16 read_s5s_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take)
{
    ParamCursor cursor;
    if (param_cursor_init(record, cursor, {.highest = HIGHEST_SHOWN_PARAM}) != 0) return RC_UNKNOWN;
    for (u32 asked = 0; asked < room; asked += LIST_ROOM) {
        u32 count = std::min(room - asked, LIST_ROOM);
        NumberList list;
        const Question question{.command = 0x2202,
                                .arg1 = static_cast<u16>(start),
                                .arg2 = count,
                                .length = static_cast<i16>(count)};
        if (i16 failed = read_listed(record, cursor, question, count, list, take)) return failed;
        if (asked == 0) around = {list.previous, list.next};
        if (count == 0) break;
        around.next = list.next;
        start = list.numbers[count - 1] + 1;
    }
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

constexpr u32 HEADER_BYTES = 103;
constexpr u32 LONGEST_NAME = 12;

// Nobody knows the caller's room: only what was answered is written.
i16 ask_bytes(HandleRecord& record, const Question& question, void* bytes, u32 most)
{
    return ask_list(record, question, Output(std::span(static_cast<std::byte*>(bytes), most))).result;
}

i16 select_set(HandleRecord& record, const ParamSetFamily& family, u16 command, i16 set)
{
    if (!ParamSet{&family, set}.exists()) return RC_NUMBER;
    return ask(record, {.command = command, .arg1 = set});
}

// `Number`: a byte, as the family counts.
template <typename Number>
i16 read_selected_set(HandleRecord& record, u16 command, i16* set)
{
    Number answer;
    const i16 result = ask(record, {.command = command}, answer);
    if (result == RC_OK) *set = answer;
    return result;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_mcs_rdactset(u16 handle, i16* set)
{
    return framed<read_selected_set<i8>, Gate::capability>(handle, 0x221A, set);
}
KALEP_EXPORT i16 KALEP_CALL cnc_s5s_rdactset(u16 handle, i16* set)
{
    return framed<read_selected_set<u8>, Gate::capability>(handle, 0x2203, set);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcs_wractset(u16 handle, i16 set)
{
    return framed<select_set, Gate::capability>(handle, MCS_SETS, 0x221B, set);
}
KALEP_EXPORT i16 KALEP_CALL cnc_s5s_wractset(u16 handle, i16 set)
{
    return framed<select_set, Gate::capability>(handle, S5S_SETS, 0x2204, set);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcs_rdparanum(u16 handle, u16* words)
{
    return framed<Gate::capability>(handle, {words}, [=](HandleRecord& record) -> i16 {
        McsCounts counts;
        const i16 result = read_mcs_counts(record, counts);
        if (result == RC_OK) std::ranges::copy(counts, words);
        return result;
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_s5s_rdparanum(u16 handle, void* counts)
{
    return framed<Gate::capability>(handle, {counts}, [=](HandleRecord& record) {
        return ask_bytes(record, {.command = 0x2201}, counts, QUEUE_DATA_BYTES);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcs_rdcompparam(u16 handle, void* parameters)
{
    return framed<Gate::capability>(handle, {parameters}, [=](HandleRecord& record) {
        return ask_bytes(record, {.command = 0x221E}, parameters, QUEUE_DATA_BYTES);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcs_rdheader(u16 handle, i16 set, void* header)
{
    return framed<Gate::capability>(handle, {header}, [=](HandleRecord& record) -> i16 {
        if (!ParamSet{&MCS_SETS, set}.exists()) return RC_NUMBER;
        return ask_bytes(record, {.command = 0x221C, .arg1 = set}, header, HEADER_BYTES);
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_mcs_wrheader(u16 handle, i16 set, const void* header, i8 flag)
{
    return framed<Gate::capability>(handle, {header}, [=](HandleRecord& record) -> i16 {
        if (!ParamSet{&MCS_SETS, set}.exists()) return RC_NUMBER;
        return ask(record, {.command = 0x221D,
                            .arg1 = set,
                            .arg2 = flag,
                            .data = std::span(static_cast<const std::byte*>(header), HEADER_BYTES)});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_s5s_rdname(u16 handle, i16 set, char* name)
{
    return framed<Gate::capability>(handle, {name}, [=](HandleRecord& record) -> i16 {
        if (!ParamSet{&S5S_SETS, set}.exists()) return RC_NUMBER;
        char answer[LONGEST_NAME];
        const i16 result = ask(record, {.command = 0x21FF, .arg1 = set}, answer);
        if (result == RC_OK) copy_string(answer, std::span(name, Text(answer).size() + 1));
        return result;
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_s5s_wrname(u16 handle, i16 set, const char* name)
{
    return framed<Gate::capability>(handle, {name}, [=](HandleRecord& record) -> i16 {
        if (!ParamSet{&S5S_SETS, set}.exists()) return RC_NUMBER;
        const Text text = name;
        if (text.size() > LONGEST_NAME) return RC_LENGTH;
        return ask(record, {.command = 0x2200, .arg1 = set, .data = std::span(text), .type = DATA_BYTES_4});
    });
}
