/*
 * Reads tools of a tool life group on the current path, either by tool number or by place in the
 * group. By-number calls end in tlife_read_tool_entry and calls by place in
 * tlife_read_tool_entries, while the whole-group reads first fetch the group row to learn how many
 * tools there are. Group, tool and place travel as pointers, because a request for the current
 * tool is replaced by the real one on the way and the callers report that. The exported functions
 * only pick a reader and a value, and framed supplies the record for the handle.
 */
#include "cnc/tool_life/tool_reads.h"

#include "cnc/tool_life/group_reads.h"
#include "cnc/tool_life/groups.h"
#include "core/handle/frame.h"
#include "core/link/pieces.h"

namespace kalep
{

namespace
{

// The tool number is left out because a search by number already has it; read_tool adds it for
// searches by place.
constexpr u32 VALUES = TLQ_LENGTH | TLQ_RADIUS | TLQ_INFO;

// Zeros when there is no such tool.
i16 read_tool(HandleRecord& record, u32 group, u32 index, TlifeToolRow& tool)
{
    constexpr u32 WANTED = VALUES | TLQ_TOOL_NUMBER | TLQ_BY_INDEX;
    TlifeQueryResult found;
    const i32 result = tlife_query_tool(record, record.path_index, group, index, WANTED, found);
    tool = {found.tool_number, found.length_no, found.radius_no, found.info};
    return tlife_result(result);
}

} // namespace

// `tool` is replaced when it asks for the tool in use, so callers take the number from there:
// `values` carries 0 as its tool number. A group that is 0 after the lookup gives success with
// zeroed values and leaves `tool` as it came.
i16 tlife_read_tool_entry(HandleRecord& record, u32* group, u32* tool, TlifeToolRow* values)
{
    *values = {};
    if (i16 failed = tlife_find_group(record, *group)) return failed;
    if (*group == 0) return RC_OK;
    // Two queries are needed here. Index 0 yields the number of the tool in use, then the search
    // below gets the values for that number. If the group has no tools, the marker stays in `tool`
    // and the values stay zero.
    if (*tool == tlife_tool_in_use(record)) {
        TlifeToolRow in_use;
        const i16 failed = read_tool(record, *group, 0, in_use);
        if (failed) return failed == RC_ATTRIBUTE ? i16{RC_OK} : failed; // a group without tools
        *tool = in_use.tool_number;
    }
    TlifeQueryResult found;
    const i32 result = tool_life_find_tool(record, record.path_index, *group, *tool, VALUES, found);
    *values = {0, found.length_no, found.radius_no, found.info};
    return tlife_result(result);
}

// On entry `count` is the room in `tools`, afterwards the number of rows asked for. A `first` of 0
// stands for the current tool and reads just that one, with `first` and `last` both set to its
// place.
i16 tlife_read_tool_entries(HandleRecord& record, u32* group, u32* first, u32* last, u32* count,
                            TlifeToolRow* tools)
{
    const u32 path = record.path_index;
    TlifePathLimits limits;
    if (read_tlife_path_limits(record, path, limits) != 0 || limits.max_groups == 0) return RC_NO_OPTION;
    // The group given by the caller is held against the limit before the lookup, so a negative i16
    // such as -1, which arrives as 4294967295, ends here.
    if (*group > limits.max_groups) return RC_NUMBER;
    if (i16 failed = tlife_find_group(record, *group)) return failed;
    if (*first > limits.max_tools || *last > limits.max_tools) return RC_ATTRIBUTE;
    if (*first == 0) {
        if (i32 failed = tlife_current_tool_index(record, path, *group, *first)) return tlife_result(failed);
        *last = *first;
    }
    // This has to follow the step for place 0, which overwrites `last`; before it, a valid range
    // could not be told from a request for the current tool.
    if (*first > *last) return RC_ATTRIBUTE;
    // Compares without adding 1: places 3 to 5 differ by 2, so a count of 2 is too small and 3 is
    // enough.
    if (*count <= *last - *first) return RC_LENGTH;
    *count = *last - *first + 1;
    i16 result = RC_OK;
    for (u32 i = 0; i < *count; ++i) result = read_tool(record, *group, *first + i, tools[i]);
    return result;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// ---- By number ---------------------------------------------------------------------------------------

// Short numbers always have 0 for the tool in use.
i16 read_by_short_number(HandleRecord& record, i16 group, i16 number, u32& in_group, u32& tool,
                         TlifeToolRow& values)
{
    in_group = group;
    tool = number == 0 ? tlife_tool_in_use(record) : number;
    if (i16 failed = tlife_read_tool_entry(record, &in_group, &tool, &values)) return failed;
    // A marker that no real tool number replaced, as in a group without tools, goes back to the
    // caller as 0 if it has all bits set.
    if (tool == ~0u) tool = 0;
    return RC_OK;
}

// The member pointer chooses the one value to return, so the exported calls for single values can
// share this function.
i16 read_value_by_number(HandleRecord& record, i16 group, i16 number, u32 TlifeToolRow::* value,
                         TlifeToolValue* found)
{
    u32 in_group, tool;
    TlifeToolRow values;
    if (i16 failed = read_by_short_number(record, group, number, in_group, tool, values)) return failed;
    found->group = in_group;
    found->tool = tool;
    found->value = values.*value;
    return RC_OK;
}

template <typename Record>
void store(u32 group, u32 tool, const TlifeToolRow& values, Record& found)
{
    found.group = group;
    found.tool_number = tool;
    found.length_no = values.length_no;
    found.radius_no = values.radius_no;
    found.info = values.info;
}

i16 read_tool_by_short_number(HandleRecord& record, i16 group, i16 number, TlifeToolRecord* found)
{
    u32 in_group, tool;
    TlifeToolRow values;
    if (i16 failed = read_by_short_number(record, group, number, in_group, tool, values)) return failed;
    store(in_group, tool, values, *found);
    return RC_OK;
}

// Unlike the short form, this neither turns 0 into the marker for the tool in use nor turns a
// leftover marker back into 0. The number goes through as given.
i16 read_tool_by_number(HandleRecord& record, i16 group, i32 number, TlifeToolRecord2* found)
{
    u32 in_group = group, tool = number;
    TlifeToolRow values;
    if (i16 failed = tlife_read_tool_entry(record, &in_group, &tool, &values)) return failed;
    store(in_group, tool, values, *found);
    return RC_OK;
}

// ---- By place ----------------------------------------------------------------------------------------

i16 read_by_index(HandleRecord& record, i16 group, i16 place, u32& in_group, u32& index, TlifeToolRow& tool)
{
    in_group = group;
    index = place;
    // Room for one row and equal ends make this a read of a single tool. With place 0, `index`
    // comes back as the place of the current tool.
    u32 last = index, count = 1;
    return tlife_read_tool_entries(record, &in_group, &index, &last, &count, &tool);
}

i16 read_value_by_index(HandleRecord& record, i16 group, i16 place, u32 TlifeToolRow::* value,
                        TlifeToolValue* found)
{
    u32 in_group, index;
    TlifeToolRow tool;
    if (i16 failed = read_by_index(record, group, place, in_group, index, tool)) return failed;
    found->group = in_group;
    found->tool = index;
    found->value = tool.*value;
    return RC_OK;
}

i16 read_tool_by_index(HandleRecord& record, i16 group, i16 place, TlifeToolRecord* found)
{
    u32 in_group, index;
    TlifeToolRow tool;
    if (i16 failed = read_by_index(record, group, place, in_group, index, tool)) return failed;
    store(in_group, tool.tool_number, tool, *found);
    // store does not set this field, so the place is added here, already resolved if the caller
    // passed 0.
    found->tool = index;
    return RC_OK;
}

// ---- Whole groups ------------------------------------------------------------------------------------

i16 read_group_tools(HandleRecord& record, i16 group, i16 length, TlifeGroupTools* found)
{
    // `length` is in bytes and covers the head as well as the rows, so even a group without tools
    // needs HEAD bytes. A negative length fails the same test.
    constexpr i32 HEAD = offsetof(TlifeGroupTools, tools), TOOL = sizeof found->tools[0];
    if (length < HEAD) return RC_LENGTH;
    u32 number = group, last_group = number, one = 1;
    TlifeGroupRow row;
    if (i16 failed = tlife_read_group_rows(record, &number, &last_group, &one, &row)) return failed;
    found->group = number;
    // The head is filled before any row, so the full number of tools is there even when the rows
    // then fail with RC_LENGTH.
    found->tool_count = row.tools;
    found->life = row.life;
    found->count = row.count;
    if (row.tools == 0) return RC_OK;

    constexpr u32 PIECE = IN_WORK_AREA<TlifeToolRow>;
    return in_pieces(&row.tools, {.of = PIECE, .end = RC_NUMBER}, [&](u32 done, u32 n) -> Piece {
        TlifeToolRow tools[PIECE];
        // Places count from 1 while `done` counts from 0: with 10 done and 5 to go, this reads
        // places 11 to 15.
        u32 first = done + 1, last = done + n;
        if (i16 failed = tlife_read_tool_entries(record, &number, &first, &last, &n, tools))
            return {failed, 0};
        // Checked for each piece before its rows are copied, so nothing is written past `length`.
        // With 10 done and 5 more, the head and 15 rows must fit. Pieces copied earlier remain in
        // the buffer.
        if (length < HEAD + static_cast<i32>(done + n) * TOOL) return {RC_LENGTH, 0};
        for (u32 i = 0; i < n; ++i) {
            auto& tool = found->tools[done + i];
            tool.index = first + i;
            tool.tool_number = tools[i].tool_number;
            tool.length_no = tools[i].length_no;
            tool.radius_no = tools[i].radius_no;
            tool.info = tools[i].info;
        }
        return {RC_OK, n};
    });
}

i16 read_tools_from(HandleRecord& record, i16 group, i16 first, i16* count, TlifeTool* tools)
{
    if (*count < 1) return RC_LENGTH;
    u32 number = group, last_group = number, one = 1;
    TlifeGroupRow row;
    if (i16 failed = tlife_read_group_rows(record, &number, &last_group, &one, &row)) return failed;
    // Place 0 must be refused here, since the read below would take it as the current tool. An
    // empty group fails for every `first`.
    if (first < 1 || static_cast<u32>(first) > row.tools) return RC_ATTRIBUTE;
    // Tools are read one at a time so that a failure costs none of those before it. With 5 tools,
    // `first` 4 and a count of 4, places 4 and 5 are stored, and a failure at place 6 ends the
    // read with RC_OK. Only a failure on the first tool is returned.
    return in_pieces(count, {.of = 1}, [&](u32 done, u32) -> Piece {
        u32 index = first + done, last = index, n = 1;
        TlifeToolRow tool;
        const i16 failed = tlife_read_tool_entries(record, &number, &index, &last, &n, &tool);
        if (failed) return {done > 0 ? i16{RC_OK} : failed, 0}; // behind the last tool
        tools[done] = {static_cast<i32>(tool.tool_number), static_cast<i32>(tool.length_no),
                       static_cast<i32>(tool.radius_no), static_cast<i32>(tool.info)};
        return {RC_OK, 1};
    });
}

} // namespace

// A tool of 0 means the tool in use, and the result names the tool that was found.
KALEP_EXPORT i16 KALEP_CALL cnc_rd1length(u16 handle, i16 group, i16 tool, TlifeToolValue* length_no)
{
    return framed<read_value_by_number, Gate::capability>(handle, group, tool, &TlifeToolRow::length_no,
                                                          length_no);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd1radius(u16 handle, i16 group, i16 tool, TlifeToolValue* radius_no)
{
    return framed<read_value_by_number, Gate::capability>(handle, group, tool, &TlifeToolRow::radius_no,
                                                          radius_no);
}

KALEP_EXPORT i16 KALEP_CALL cnc_t1info(u16 handle, i16 group, i16 tool, TlifeToolValue* info)
{
    return framed<read_value_by_number, Gate::capability>(handle, group, tool, &TlifeToolRow::info, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd1tlifedata(u16 handle, i16 group, i16 tool, TlifeToolRecord* values)
{
    return framed<read_tool_by_short_number, Gate::capability>(handle, group, tool, values);
}

// Takes a 32-bit tool number, for numbers that do not fit the i16 of cnc_rd1tlifedata.
KALEP_EXPORT i16 KALEP_CALL cnc_rd1tlifedat2(u16 handle, i16 group, i32 tool, TlifeToolRecord2* values)
{
    return framed<read_tool_by_number, Gate::capability>(handle, group, tool, values);
}

// Here the tool field of the result holds the place in the group, not the tool number.
KALEP_EXPORT i16 KALEP_CALL cnc_rd2length(u16 handle, i16 group, i16 index, TlifeToolValue* length_no)
{
    return framed<read_value_by_index, Gate::capability>(handle, group, index, &TlifeToolRow::length_no,
                                                         length_no);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd2radius(u16 handle, i16 group, i16 index, TlifeToolValue* radius_no)
{
    return framed<read_value_by_index, Gate::capability>(handle, group, index, &TlifeToolRow::radius_no,
                                                         radius_no);
}

KALEP_EXPORT i16 KALEP_CALL cnc_t2info(u16 handle, i16 group, i16 index, TlifeToolValue* info)
{
    return framed<read_value_by_index, Gate::capability>(handle, group, index, &TlifeToolRow::info, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_toolnum(u16 handle, i16 group, i16 index, TlifeToolValue* tool_number)
{
    return framed<read_value_by_index, Gate::capability>(handle, group, index, &TlifeToolRow::tool_number,
                                                         tool_number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd2tlifedata(u16 handle, i16 group, i16 index, TlifeToolRecord* values)
{
    return framed<read_tool_by_index, Gate::capability>(handle, group, index, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoolgrp(u16 handle, i16 group, i16 length, TlifeGroupTools* tools)
{
    return framed<read_group_tools, Gate::capability>(handle, group, length, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtltool(u16 handle, i16 group, i16 first, i16* count, TlifeTool* tools)
{
    return framed<read_tools_from, Gate::capability>(handle, group, first, count, tools);
}
