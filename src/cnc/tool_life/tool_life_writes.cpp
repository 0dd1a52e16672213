/*
 * Changes tool life groups and their tools by requests to the controller. A single value is first
 * compared with what the tables show, and tell() sends it only when it differs or must go out in
 * any case; lists of info2 or info3 go out in blocks. Work over several groups or tools runs
 * upwards, and what was sent before a refusal stays written, so the counts tell how far it came.
 * The exported functions turn the callers' signed records into unsigned rows and run under framed
 * with Gate::capability.
 */
#include "cnc/tool_life/tool_life_writes.h"

#include <kalep/tool_life.h>

#include "cnc/tool_life/groups.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/gateway.h"
#include "core/link/pieces.h"
#include "core/tables/tool_life_tables.h"

namespace kalep
{

namespace
{

// Marks a field to be left alone. A caller's -1 in a signed field becomes this value when it is
// cast to u32.
constexpr u32 UNCHANGED = 0xFFFFFFFF;
constexpr u32 HIGHEST_TOOL = 99'999'999;
// Blocks of this size split a longer range: 1000 values from group 1 on go out as 1 to 496, 497 to
// 992 and 993 to 1000.
constexpr u32 VALUES_IN_REQUEST = 496;
// Not only internal: cnc_instlifedt_impl and add_tool hand it to the caller as their return code,
// while write_tool_number goes on with it where no new tool is needed.
constexpr i16 GROUP_FULL = 8; // as a result

// Reasons for RC_DATA.
constexpr u16 WRONG_LIFE = 1, WRONG_COUNT = 2;

// ---- Checks ------------------------------------------------------------------------------------------

i16 check_groups(HandleRecord& record, u32 first, u32 last)
{
    // Group 0 is refused here, although reads take it for the group in use. Negative numbers from
    // the callers arrive as large u32 and fail against the number of groups.
    const u32 groups = tlife_group_count(record);
    if (groups == 0) return RC_NO_OPTION;
    return first >= 1 && first <= last && last <= groups ? RC_OK : RC_NUMBER;
}

// `count`: the values that there are for the groups, then 0.
i16 begin_groups(HandleRecord& record, u32 first, u32 last, u32& count)
{
    if (i16 wrong = check_groups(record, first, last)) return wrong;
    // first <= last is settled by now, so the difference cannot wrap. The caller's room stays in
    // count until this check has passed.
    if (count < last - first + 1) return RC_LENGTH;
    count = 0;
    return RC_OK;
}

i16 query(HandleRecord& record, u32 group, u32 tool, u32 flags, TlifeQueryResult& found)
{
    return tlife_result(tlife_query_tool(record, record.path_index, group, tool, flags, found));
}

// ---- Single values -----------------------------------------------------------------------------------

// A group, or one of its tools by its number or by its index.
struct Target {
    u32 group;
    u32 tool = 0;
    bool by_index = false;
};

u8 request_flags(const HandleRecord& record)
{
    return record.options[OPTION_TOOL_LIFE_FLAG];
}

i16 tell(HandleRecord& record, u16 command, const Target& target, Input data = {})
{
    // With by_index set, the third argument holds the place in the group instead of the tool's
    // number, and this bit tells the controller so. It is added to the flags kept in the record's
    // options, not put in their place.
    constexpr u8 BY_INDEX = 0x80;
    const u8 flags = request_flags(record);
    return ask(record, {.command = command,
                        .arg1 = target.group,
                        .arg3 = target.tool,
                        .data = data,
                        .type = DATA_WORDS,
                        .flags = static_cast<u8>(target.by_index ? flags | BY_INDEX : flags)});
}

// What a group or a tool has: how it is written, and what it is now.
struct TlifeValue {
    u16 command;
    u32 flag;
    u32 (*now)(const TlifeQueryResult& found);
};
constexpr TlifeValue LIFE{0x2032, TLQ_LIFE, [](const TlifeQueryResult& found) { return found.life; }};
constexpr TlifeValue COUNT{0x2033, TLQ_COUNT, [](const TlifeQueryResult& found) { return found.count; }};
// The tables hold 2 where callers use 1, so the present type is brought to 0 or 1 before it is
// compared.
constexpr TlifeValue COUNT_TYPE{0x2034, TLQ_COUNT_TYPE,
                                [](const TlifeQueryResult& found) -> u32 { return found.count_type == 2; }};
constexpr TlifeValue LENGTH{0x2035, TLQ_LENGTH,
                            [](const TlifeQueryResult& found) { return found.length_no; }};
constexpr TlifeValue RADIUS{0x2036, TLQ_RADIUS,
                            [](const TlifeQueryResult& found) { return found.radius_no; }};
constexpr TlifeValue INFO{0x2037, TLQ_INFO, [](const TlifeQueryResult& found) { return found.info; }};
constexpr u16 RENUMBER_TOOL = 0x2038, ADD_TOOL = 0x203A;

// What is there already is not sent again, unless it is sent `always`.
i16 write_value(HandleRecord& record, const TlifeValue& value, const Target& target, u32 wanted,
                bool always = false)
{
    if (i16 wrong = check_groups(record, target.group, target.group)) return wrong;
    TlifeQueryResult found;
    const u32 flags = target.by_index ? value.flag | TLQ_BY_INDEX : value.flag;
    // A group or tool that is missing in the tables ends the call here, before a request is sent,
    // even when the value would be sent always.
    if (i16 missing = query(record, target.group, target.tool, flags, found)) return missing;
    if (value.now(found) == wanted && !always) return RC_OK;
    return tell(record, value.command, target, wanted);
}

i16 write_life(HandleRecord& record, u16 group, u32 life)
{
    if (i16 wrong = check_groups(record, group, group)) return wrong;
    u32 info3;
    // The life may not fall below info3: with info3 at 50, a life of 40 is refused and 50 passes.
    // If info3 is switched off or cannot be read, there is nothing to compare with, and the write
    // goes on.
    if (tlife_read_info3_range(record, &group, &group, &info3) == RC_OK && info3 > life)
        return refuse(record, RC_DATA, WRONG_LIFE);
    return write_value(record, LIFE, {group}, life);
}

// ---- Groups ------------------------------------------------------------------------------------------

i16 write_group(HandleRecord& record, u32 group, const TlifeGroupValues& values, const TlifeBounds& bounds)
{
    TlifeQueryResult found;
    if (i16 missing = query(record, group, 0, TLQ_COUNT_TYPE, found)) return missing;
    // Either the present or the wanted type being 0 is enough for the wider limit. A count_type of
    // UNCHANGED is not 0, so then the present type decides alone.
    const bool type0 = COUNT_TYPE.now(found) == 0 || values.count_type == 0; // allows more
    const u32 highest = type0 ? bounds.type0 : bounds.type1;
    // Life and count are both checked before the first request, so a value above the limit leaves
    // the group as it was.
    if (values.life != UNCHANGED && values.life > highest) return refuse(record, RC_DATA, WRONG_LIFE);
    if (values.count != UNCHANGED && values.count > highest) return refuse(record, RC_DATA, WRONG_COUNT);

    // Each looks at the group anew, as the count type can change what its values mean.
    i16 result = RC_OK;
    if (values.count_type != UNCHANGED) result = write_value(record, COUNT_TYPE, {group}, values.count_type);
    // write_life compares with info3 as well and can refuse after the new count type has been
    // sent.
    if (result == RC_OK && values.life != UNCHANGED) result = write_life(record, group, values.life);
    if (result == RC_OK && values.count != UNCHANGED)
        result = write_value(record, COUNT, {group}, values.count);
    return result;
}

i16 write_info_values(HandleRecord& record, u16 command, u16 first, u16 last, const u32* values)
{
    if (tlife_group_count(record) == 0) return RC_NO_OPTION;
    // Only the order of the numbers is checked, not whether the groups exist; that is left to the
    // controller's answer.
    if (first > last) return RC_NUMBER;
    u32 count = last - first + 1;
    return in_pieces(&count, {.of = VALUES_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        const u32 start = first + done;
        return {ask(record, {.command = command,
                             .arg1 = start,
                             .arg3 = start + n - 1,
                             .data = std::span(values + done, n),
                             .flags = request_flags(record)}),
                n};
    });
}

// ---- Tools -------------------------------------------------------------------------------------------

i16 write_tool(HandleRecord& record, const Target& target, const TlifeToolRow& wanted)
{
    // To the tool in use, which is number 0, everything is sent.
    TlifeToolRow now{target.tool, UNCHANGED, UNCHANGED, UNCHANGED};
    if (target.tool != 0) {
        // The count of tools is asked for to tell an empty group from a missing tool. By index,
        // the tool's number is needed too, since the target holds only its place.
        const u32 flags = TLQ_TOOL_COUNT | TLQ_LENGTH | TLQ_RADIUS | TLQ_INFO |
                          (target.by_index ? TLQ_BY_INDEX | TLQ_TOOL_NUMBER : 0);
        TlifeQueryResult found;
        const i32 missing =
            tlife_query_tool(record, record.path_index, target.group, target.tool, flags, found);
        // In a group without tools a missing tool is RC_NUMBER; in a group that has some it
        // becomes RC_ATTRIBUTE through tlife_result.
        if (missing == NOT_FOUND && found.tool_count == 0) return RC_NUMBER;
        if (missing) return tlife_result(missing);
        now = {target.by_index ? found.tool_number : target.tool, found.length_no, found.radius_no,
               found.info};
    }
    // An unchanged 1 would be skipped below; UNCHANGED as the present value can never equal the
    // wanted 1.
    if (wanted.info == 1) now.info = UNCHANGED; // is sent always, too

    // The new number must come last. A target by number finds its tool by the old one, and after
    // renumbering the other requests would no longer reach it.
    const struct {
        u16 command;
        u32 now, wanted;
    } values[] = {
        {LENGTH.command, now.length_no, wanted.length_no},
        {RADIUS.command, now.radius_no, wanted.radius_no},
        {INFO.command, now.info, wanted.info},
        {RENUMBER_TOOL, now.tool_number, wanted.tool_number},
    };
    for (const auto& value : values) {
        // For the tool in use the present number is 0, so a wanted number of 0 counts as no
        // change.
        if (value.wanted == value.now || value.wanted == UNCHANGED) continue;
        if (i16 refused = tell(record, value.command, target, value.wanted)) return refused;
    }
    return RC_OK;
}

u32 most_tools(HandleRecord& record)
{
    u32 most = 0;
    tlife_read_max_tools(record, record.path_index, most);
    return most;
}

// GROUP_FULL when there is no room for another tool.
i16 count_tools(HandleRecord& record, u32 group, u32& tools)
{
    if (tlife_group_count(record) == 0) return RC_NO_OPTION;
    TlifeQueryResult found;
    if (i16 missing = query(record, group, 0, TLQ_TOOL_COUNT, found)) return missing;
    // Set before the result is chosen, so that it is valid with GROUP_FULL too; write_tool_number
    // depends on that.
    tools = found.tool_count;
    return tools < most_tools(record) ? i16{RC_OK} : GROUP_FULL;
}

} // namespace

i16 cnc_wrgrpinfo_impl(HandleRecord& record, u32 first, u32 last, u32* count, const TlifeGroupValues* values)
{
    if (i16 wrong = begin_groups(record, first, last, *count)) return wrong;
    TlifeBounds bounds = tlife_bounds(record);
    // With this bit the limit for type 1 is ten times what tlife_bounds reports, for long lives
    // 600000 instead of 60000.
    if (param_bit(record, 6805, 0)) bounds.type1 *= 10;
    // count is both the place in values and the number of groups done. After a refusal first +
    // count is the group refused: first 5 and count 2 mean group 7.
    for (u32 group = first; group <= last; ++group, ++*count)
        if (i16 refused = write_group(record, group, values[*count], bounds)) return refused;
    return RC_OK;
}

i16 cnc_wrcountr_impl(HandleRecord& record, u32 first, u32 last, u32* count, const u32* values)
{
    if (i16 wrong = begin_groups(record, first, last, *count)) return wrong;
    // Other than in write_group, the count is sent without a look at the present one or at its
    // limit, which saves a query per group.
    for (u32 group = first; group <= last; ++group, ++*count)
        if (i16 refused = tell(record, COUNT.command, {group}, values[*count])) return refused;
    return RC_OK;
}

i16 cnc_wrgrpinfo2_impl(HandleRecord& record, u16 first, u16 last, const u32* values)
{
    return write_info_values(record, 0x2121, first, last, values);
}

i16 cnc_wrgrpinfo3_impl(HandleRecord& record, u16 first, u16 last, const u32* values)
{
    return write_info_values(record, 0x2122, first, last, values);
}

// Sends one request per group. The request is built here and not by ask, because its status
// decides whether the loop goes on and which details are recorded.
i16 cnc_clrcntinfo_impl(HandleRecord& record, i32 first, i32 last)
{
    constexpr u16 WRONG_DATA = 9, NO_SUCH_GROUP = 22, REJECTED = 24; // statuses
    if (i16 wrong = check_groups(record, first, last)) return wrong;
    for (i32 group = first; group <= last; ++group) {
        KernelRequest request = request_of(
            {.command = 0x10B0, .arg1 = group, .type = DATA_WORDS, .flags = request_flags(record)});
        u32 copied;
        const i16 result = kernel_request_sync(record, request, {}, {}, copied);
        // A group that the kernel does not know is passed over, so gaps in the range do not end
        // the clearing.
        if (result == RC_OK || request.status == NO_SUCH_GROUP) continue;
        if (request.status == REJECTED) return refuse(record, result, group, 0);
        if (request.status != WRONG_DATA) return result;
        if (request.detail) record.detail_error = request.detail;
        record.detail_error2 = request.arg1;
        return RC_DATA;
    }
    return RC_OK;
}

i16 cnc_deltlifegrp_impl(HandleRecord& record, i32 group)
{
    if (tlife_group_count(record) == 0) return RC_NO_OPTION;
    return tell(record, 0x2039, {static_cast<u32>(group)});
}

i16 cnc_deltlifedt_impl(HandleRecord& record, i32 group, i32 tool)
{
    if (tlife_group_count(record) == 0) return RC_NO_OPTION;
    // The target is built without by_index, so tool is taken as a number and not as a place.
    return tell(record, 0x203B, {static_cast<u32>(group), static_cast<u32>(tool)});
}

i16 cnc_wr1tlifedat2_impl(HandleRecord& record, i32 group, u32 tool, const TlifeToolRow* values)
{
    if (tlife_group_count(record) == 0) return RC_NO_OPTION;
    return write_tool(record, {static_cast<u32>(group), tool}, *values);
}

i16 cnc_wr2tlifedata_impl(HandleRecord& record, i32 group, u32 first, u32 last, u32* count,
                          const TlifeToolRow* values)
{
    if (i16 wrong = check_groups(record, group, group)) return wrong;
    const u32 most = most_tools(record);
    if (first == 0 || first > most || first > last) return RC_ATTRIBUTE;
    // The range is cut to what a group can hold before the room is checked: with 16 tools at most,
    // 3 to 100 becomes 3 to 16 and needs 14 rows.
    last = std::min(last, most);
    if (*count < last - first + 1) return RC_LENGTH;
    *count = 0;
    for (u32 index = first; index <= last; ++index, ++*count)
        if (i16 refused = write_tool(record, {static_cast<u32>(group), index, true}, values[*count]))
            return refused;
    return RC_OK;
}

i16 cnc_instlifedt_impl(HandleRecord& record, const TlifeNewTool* tool)
{
    u32 tools;
    if (i16 wrong = count_tools(record, tool->group, tools)) return wrong;
    // The position only counts in a group with tools; for an empty one 0 is sent, whatever at
    // says.
    return tell(record, ADD_TOOL, {tool->group, tools ? tool->at : 0}, tool->number);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// ---- Groups ------------------------------------------------------------------------------------------

// `row`: the bytes of a group. `groups` becomes how many there are.
i16 count_groups(i16 first, i16 last, i16 length, u32 row, u32& groups)
{
    // Bytes in front of the rows. Three groups of 4 bytes each need a length of 8 + 12 = 20.
    constexpr u32 HEAD = 8;
    if (first > last) return RC_NUMBER;
    groups = last - first + 1;
    return length >= static_cast<i32>(HEAD + groups * row) ? RC_OK : RC_LENGTH;
}

i16 write_counts(HandleRecord& record, i16 length, const TlifeCountRange* range)
{
    const auto* rows = range->groups;
    u32 groups;
    if (i16 wrong = count_groups(range->first, range->last, length, sizeof *rows, groups)) return wrong;
    return in_pieces(&groups, {.of = IN_WORK_AREA<u32>}, [&](u32 done, u32 n) -> Piece {
        u32 counts[IN_WORK_AREA<u32>];
        for (u32 i = 0; i < n; ++i) counts[i] = rows[done + i].count;
        const u32 first = range->first + done;
        // n goes in as the room and comes back as the groups written, so it must be read after the
        // call; the piece then reports the true number along with a refusal.
        const i16 result = cnc_wrcountr_impl(record, first, first + n - 1, &n, counts);
        return {result, n};
    });
}

i16 write_groups(HandleRecord& record, i16 length, const TlifeGroupRange* range)
{
    const auto* rows = range->groups;
    u32 groups;
    if (i16 wrong = count_groups(range->first, range->last, length, sizeof *rows, groups)) return wrong;
    return in_pieces(&groups, {.of = IN_WORK_AREA<TlifeGroupValues>}, [&](u32 done, u32 n) -> Piece {
        TlifeGroupValues values[IN_WORK_AREA<TlifeGroupValues>];
        for (u32 i = 0; i < n; ++i) {
            const auto& row = rows[done + i];
            values[i] = {static_cast<u32>(row.life), static_cast<u32>(row.count_type),
                         static_cast<u32>(row.count)};
        }
        const u32 first = range->first + done;
        const i16 result = cnc_wrgrpinfo_impl(record, first, first + n - 1, &n, values);
        return {result, n};
    });
}

using InfoWriter = i16 (*)(HandleRecord& record, u16 first, u16 last, const u32* values);

template <InfoWriter write>
i16 write_info(HandleRecord& record, i16 length, const TlifeValueRange* range)
{
    u32 groups;
    // Must come before the call, as the numbers are turned into u16 there: -1 would become 65535,
    // and write_info_values does not look for a group 0.
    if (range->first < 1) return RC_NUMBER;
    if (i16 wrong = count_groups(range->first, range->last, length, sizeof(i32), groups)) return wrong;
    return write(record, range->first, range->last, reinterpret_cast<const u32*>(range->values));
}

i16 write_life_of(HandleRecord& record, const TlifeGroupValue* life)
{
    return write_life(record, static_cast<u16>(life->group), life->value);
}

i16 write_group_value(HandleRecord& record, const TlifeValue* value, const TlifeGroupValue* wanted)
{
    return write_value(record, *value, {static_cast<u16>(wanted->group)}, wanted->value);
}

// ---- Tools -------------------------------------------------------------------------------------------

// The tool in use can be another one when the request arrives, so it is sent always.
i16 write_by_number(HandleRecord& record, const TlifeValue* value, const TlifeToolValue2* wanted)
{
    const Target tool{static_cast<u32>(wanted->group), static_cast<u32>(wanted->tool)};
    return write_value(record, *value, tool, wanted->value, tool.tool == 0);
}

i16 write_by_index(HandleRecord& record, const TlifeValue* value, const TlifeToolValue* wanted)
{
    const Target tool{static_cast<u32>(wanted->group), static_cast<u32>(wanted->tool), true};
    return write_value(record, *value, tool, wanted->value);
}

i16 write_tool_number(HandleRecord& record, const TlifeToolValue* number)
{
    const u32 group = number->group, index = number->tool, value = number->value;
    if (i16 wrong = check_groups(record, group, group)) return wrong;
    u32 tools;
    const i16 full = count_tools(record, group, tools);
    // A full group is no failure yet, because renumbering needs no room.
    if (full != RC_OK && full != GROUP_FULL) return full;
    if (number->tool < 1) return RC_ATTRIBUTE;
    // A place that is taken gets a new number, and the first free one gets a new tool. In a group
    // of 4 tools, index 3 renumbers, 5 adds and 6 is RC_ATTRIBUTE; when 4 is the most, both 5 and
    // 6 give GROUP_FULL.
    if (index <= tools) return tell(record, RENUMBER_TOOL, {group, index, true}, value);
    if (full) return full;
    return index == tools + 1 ? tell(record, ADD_TOOL, {group, tools}, value) : i16{RC_ATTRIBUTE};
}

template <typename Tool>
TlifeToolRow values_of(const Tool* tool)
{
    return {static_cast<u32>(tool->tool_number), static_cast<u32>(tool->length_no),
            static_cast<u32>(tool->radius_no), static_cast<u32>(tool->info)};
}

template <typename Tool>
i16 write_numbered_tool(HandleRecord& record, const Tool* tool)
{
    const TlifeToolRow values = values_of(tool);
    return cnc_wr1tlifedat2_impl(record, tool->group, tool->tool, &values);
}

i16 write_indexed_tool(HandleRecord& record, const TlifeToolRecord* tool)
{
    const TlifeToolRow values = values_of(tool);
    const u32 index = tool->tool;
    u32 count = 1;
    // A range of one, so an index of 0 or beyond the most tools a group can hold gives
    // RC_ATTRIBUTE.
    return cnc_wr2tlifedata_impl(record, tool->group, index, index, &count, &values);
}

i16 insert_tool(HandleRecord& record, const TlifeToolValue* tool)
{
    const TlifeNewTool item{static_cast<u32>(tool->group), static_cast<u32>(tool->tool),
                            static_cast<u32>(tool->value)};
    return cnc_instlifedt_impl(record, &item);
}

i16 add_tool(HandleRecord& record, i32 tool, const TlifeNewGroup* added)
{
    const u32 group = added->group, number = tool;
    if (i16 wrong = check_groups(record, group, group)) return wrong;
    // Compared unsigned, so a negative tool number fails here as well.
    if (number > HIGHEST_TOOL) return RC_ATTRIBUTE;
    u32 tools;
    if (i16 wrong = count_tools(record, group, tools)) return wrong;
    // The number of tools as the position puts the new one at the end.
    if (tools > 0) return tell(record, ADD_TOOL, {group, tools}, number);
    // Only an empty group takes the request with the two further fields; once the group has tools,
    // field2 and field3 are ignored.
    const i32 registered[] = {added->group, tool, added->field2, added->field3};
    return ask(record,
               {.command = 0x203C, .data = registered, .type = DATA_QUADS, .flags = request_flags(record)});
}

} // namespace

// Goes through write_life and not write_group_value, because the life must be compared with info3
// first.
KALEP_EXPORT i16 KALEP_CALL cnc_wrlife(u16 handle, const TlifeGroupValue* life)
{
    return framed<write_life_of, Gate::capability>(handle, life);
}

// The limits of tlife_bounds are not applied to a single count; cnc_wrgrpinfo checks them.
KALEP_EXPORT i16 KALEP_CALL cnc_wrcount(u16 handle, const TlifeGroupValue* count)
{
    return framed<write_group_value, Gate::capability>(handle, &COUNT, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcnttype(u16 handle, const TlifeGroupValue* count_type)
{
    return framed<write_group_value, Gate::capability>(handle, &COUNT_TYPE, count_type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcountr(u16 handle, i16 length, const TlifeCountRange* range)
{
    return framed<write_counts, Gate::capability>(handle, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrgrpinfo(u16 handle, i16 length, const TlifeGroupRange* range)
{
    return framed<write_groups, Gate::capability>(handle, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrgrpinfo2(u16 handle, i16 length, const TlifeValueRange* range)
{
    return framed<write_info<cnc_wrgrpinfo2_impl>, Gate::capability>(handle, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrgrpinfo3(u16 handle, i16 length, const TlifeValueRange* range)
{
    return framed<write_info<cnc_wrgrpinfo3_impl>, Gate::capability>(handle, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_clrcntinfo(u16 handle, i16 first, i16 last)
{
    return framed<cnc_clrcntinfo_impl, Gate::capability>(handle, first, last);
}

KALEP_EXPORT i16 KALEP_CALL cnc_deltlifegrp(u16 handle, i16 group)
{
    return framed<cnc_deltlifegrp_impl, Gate::capability>(handle, group);
}

// The three by number take a tool of 0 for the tool in use and then send even an equal value.
KALEP_EXPORT i16 KALEP_CALL cnc_wr1length(u16 handle, const TlifeToolValue2* length)
{
    return framed<write_by_number, Gate::capability>(handle, &LENGTH, length);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wr1radius(u16 handle, const TlifeToolValue2* radius)
{
    return framed<write_by_number, Gate::capability>(handle, &RADIUS, radius);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrt1info(u16 handle, const TlifeToolValue2* info)
{
    return framed<write_by_number, Gate::capability>(handle, &INFO, info);
}

// These three address the tool by its place in the group, so renumbering it does not change what
// they reach.
KALEP_EXPORT i16 KALEP_CALL cnc_wr2length(u16 handle, const TlifeToolValue* length)
{
    return framed<write_by_index, Gate::capability>(handle, &LENGTH, length);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wr2radius(u16 handle, const TlifeToolValue* radius)
{
    return framed<write_by_index, Gate::capability>(handle, &RADIUS, radius);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrt2info(u16 handle, const TlifeToolValue* info)
{
    return framed<write_by_index, Gate::capability>(handle, &INFO, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtoolnum(u16 handle, const TlifeToolValue* number)
{
    return framed<write_tool_number, Gate::capability>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wr1tlifedat2(u16 handle, const TlifeToolRecord2* tool)
{
    return framed<write_numbered_tool<TlifeToolRecord2>, Gate::capability>(handle, tool);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wr1tlifedata(u16 handle, const TlifeToolRecord* tool)
{
    return framed<write_numbered_tool<TlifeToolRecord>, Gate::capability>(handle, tool);
}

// Takes the same record as cnc_wr1tlifedata, but its tool field is a place in the group and not a
// number.
KALEP_EXPORT i16 KALEP_CALL cnc_wr2tlifedata(u16 handle, const TlifeToolRecord* tool)
{
    return framed<write_indexed_tool, Gate::capability>(handle, tool);
}

KALEP_EXPORT i16 KALEP_CALL cnc_instlifedt(u16 handle, const TlifeToolValue* tool)
{
    return framed<insert_tool, Gate::capability>(handle, tool);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtoolgrp(u16 handle, i32 tool, const TlifeNewGroup* group)
{
    return framed<add_tool, Gate::capability>(handle, tool, group);
}

KALEP_EXPORT i16 KALEP_CALL cnc_deltlifedt(u16 handle, i16 group, i16 tool)
{
    return framed<cnc_deltlifedt_impl, Gate::capability>(handle, group, tool);
}
