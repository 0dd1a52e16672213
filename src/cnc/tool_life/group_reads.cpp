/*
 * Reads the tool life groups of the current path from the kernel's tables, and asks the controller
 * which groups are due for exchange. read_group gathers one group; the rows, details and summaries
 * are built on it, and the last two add the further values where these are switched on. Longer
 * lists are read group by group or in pieces, so they are not one snapshot. The exported functions
 * run under framed with Gate::capability and fill the callers' records from these internal forms.
 */
#include "cnc/tool_life/group_reads.h"

#include <algorithm>
#include <vector>

#include "cnc/tool_life/groups.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/records.h"

namespace kalep
{

// ---- Which group -------------------------------------------------------------------------------------

i16 cnc_rdusegrpid_impl(HandleRecord& record, i32 (&groups)[3])
{
    return tlife_result(tlife_read_use_groups(record, record.path_index, groups));
}

// 0 is replaced by the second of the three use groups. Another number comes back unchanged and
// unchecked, so whether such a group exists shows only in a later read.
i16 tlife_find_group(HandleRecord& record, u32& group)
{
    if (group != 0) return RC_OK;
    i32 groups[3];
    if (i16 failed = cnc_rdusegrpid_impl(record, groups)) return failed;
    group = groups[1];
    return RC_OK;
}

i16 cnc_rdgrpid2_impl(HandleRecord& record, u32 tool, u32* group)
{
    // The number for the tool in use depends on an option: 0, or 0xFFFFFFFF when it is set. In the
    // second case tool 0 is not special and goes to the search below.
    if (tool == tlife_tool_in_use(record)) {
        *group = 0;
        return tlife_find_group(record, *group);
    }
    u32 found;
    return tlife_result(tlife_find_tool_groups(record, record.path_index, tool, {group, 1}, found));
}

// ---- Groups ------------------------------------------------------------------------------------------

namespace
{

// Builds a row from three table reads: the query for the main values, the count of tools whose
// information is 1, and the index of the tool in use. The row is already filled when the last of
// them fails, so callers go by the result and not by the row.
i16 read_group(HandleRecord& record, u32 group, TlifeGroupRow& row)
{
    constexpr u32 WANTED = TLQ_TOOL_COUNT | TLQ_LIFE | TLQ_COUNT | TLQ_COUNT_TYPE;
    const u32 path = record.path_index;
    TlifeQueryResult found;
    if (i32 failed = tlife_query_tool(record, path, group, 0, WANTED, found)) return tlife_result(failed);
    // The table's count type is 2 for what callers know as type 1; other values become 0.
    row = {.tools = found.tool_count,
           .info1_tools = 0,
           .life = found.life,
           .count_type = found.count_type == 2,
           .count = found.count,
           .tool_in_use = 0,
           .unused = {}};
    tlife_count_info1_tools(record, path, group, row.info1_tools);
    return tlife_result(tlife_current_tool_index(record, path, group, row.tool_in_use));
}

// Values that are switched off stay as they are.
i16 read_info_values(HandleRecord& record, u16 group, u32& info2, u32& info3)
{
    // Each value has its own switch, so info2 being off must not keep info3 from being read. Only
    // another failure ends the reading early.
    i16 result = tlife_read_info2_range(record, &group, &group, &info2);
    if (result == RC_OK || result == TLIFE_SWITCHED_OFF)
        result = tlife_read_info3_range(record, &group, &group, &info3);
    // TLIFE_SWITCHED_OFF becomes success, and a missing value is recognised by what the caller put
    // there beforehand: -1 in cnc_rdtlgrp_impl, 0 in cnc_rdgrpinfo4_impl.
    return result == TLIFE_SWITCHED_OFF ? i16{RC_OK} : result;
}

bool notice_is_due(HandleRecord& record, const TlifeGroupDetail& group)
{
    const i32 rest = group.life - group.count;
    const i32 notice = group.info3;
    // With the bit set the notice holds only while the rest is exactly info3, otherwise from there
    // on. With life 100 and info3 5, count 95 gives the notice both ways, count 97 only without
    // the bit.
    return param_bit(record, 6802, 7) ? rest == notice : rest <= notice;
}

} // namespace

// Stops at the first failure, and count and last then tell how far it came: with first 3 and a
// failure at group 5, count is 2 and last is 4. A refused argument leaves count as the room.
i16 tlife_read_group_rows(HandleRecord& record, u32* first, u32* last, u32* count, TlifeGroupRow* groups)
{
    // Group 0 makes the range a single group, whatever last was, and the real number is written
    // back into first for the caller to report.
    if (*first == 0) {
        if (i16 failed = tlife_find_group(record, *first)) return failed;
        *last = *first;
    }
    if (*first > *last) return RC_NUMBER;
    // The difference is one less than the number of groups, hence <=: groups 1 to 10 differ by 9
    // and need a room of 10.
    if (*count <= *last - *first) return RC_LENGTH;
    const u32 wanted = *last - *first + 1;
    i16 result = RC_OK;
    for (*count = 0; *count < wanted; ++*count) {
        result = read_group(record, *first + *count, groups[*count]);
        if (result != RC_OK) break;
    }
    *last = *first + *count - 1;
    return result;
}

// Like tlife_read_group_rows, but for the index of the tool in use alone, and last is cut to the
// groups there are instead of running into a refusal. With 128 groups, 120 to 200 becomes 120 to
// 128 and needs room for 9.
i16 tlife_read_current_indexes(HandleRecord& record, u32* first, u32* last, u32* count, u32* tools)
{
    const u32 there = tlife_group_count(record);
    if (there == 0) return RC_NO_OPTION;
    if (*first > there || *first > *last) return RC_NUMBER;
    *last = std::min(*last, there);
    const u32 wanted = *last - *first + 1;
    if (*count < wanted) return RC_LENGTH;
    i32 result = 0;
    for (*count = 0; *count < wanted; ++*count) {
        result = tlife_current_tool_index(record, record.path_index, *first + *count, tools[*count]);
        if (result != 0) break;
    }
    *last = *first + *count - 1;
    return tlife_result(result);
}

i16 cnc_rdtlgrp_impl(HandleRecord& record, u16 start, i16* count, TlifeGroupDetail* groups)
{
    // The cast refuses 0 and also numbers from 32768 on, which are negative as the callers' i16.
    if (static_cast<i16>(start) < 1) return RC_NUMBER;
    const bool long_lives = tlife_has_long_lives(record);
    // Each piece is one group, as a group needs several table reads of its own. A number outside
    // the groups comes back from read_group as RC_NUMBER, which is named here as the end.
    return in_pieces(count, {.of = 1, .end = RC_NUMBER}, [&](u32 done, u32) -> Piece {
        const u32 number = start + done;
        TlifeGroupRow row;
        if (i16 failed = read_group(record, number, row)) return {failed, 0};
        TlifeGroupDetail group{.tools = row.tools,
                               .info1_tools = row.info1_tools,
                               .life = row.life,
                               .count = row.count,
                               .tool_in_use = row.tool_in_use,
                               .info2 = ~0u,
                               .info3 = ~0u,
                               .notice = 0,
                               .count_type = row.count_type};
        if (long_lives) {
            if (i16 failed = read_info_values(record, number, group.info2, group.info3)) return {failed, 0};
            group.notice = notice_is_due(record, group);
        }
        groups[done] = group;
        return {RC_OK, 1};
    });
}

// Walks from start one number at a time, skipping groups without tools. count grows only after an
// entry is complete, which makes it valid when a read fails on the way; the argument checks come
// before it is touched.
i16 cnc_rdgrpinfo4_impl(HandleRecord& record, i16 start, i16 direction, i16 room, u16* count,
                        TlifeGroupSummary* groups)
{
    if (room < 1) return RC_LENGTH;
    const i32 there = tlife_group_count(record);
    u32 used = 0;
    if (there == 0) return RC_NO_OPTION;
    if (start < 1 || start > there) return RC_NUMBER;
    if (direction != 0 && direction != 1) return RC_ATTRIBUTE;
    if (tlife_count_used_groups(record, record.path_index, used) != 0) return RC_NO_OPTION;

    *count = 0;
    // No more than the used groups can turn up, so the walk stops once it has that many: with 3
    // used groups and room for 50 it ends at the third instead of looking at the rest.
    const u32 wanted = std::min<u32>(room, used);
    const i32 step = direction == 0 ? 1 : -1;
    for (i32 number = start; number >= 1 && number <= there && *count < wanted; number += step) {
        TlifeGroupRow row;
        if (i16 failed = read_group(record, number, row)) return failed;
        if (row.tools == 0) continue;
        TlifeGroupSummary group{.group = static_cast<u32>(number),
                                .tools = row.tools,
                                .life = row.life,
                                .count = row.count,
                                .count_type = row.count_type,
                                .info2 = 0,
                                .info3 = 0};
        if (i16 failed = read_info_values(record, number, group.info2, group.info3)) return failed;
        groups[(*count)++] = group;
    }
    return RC_OK;
}

// ---- Exchange ----------------------------------------------------------------------------------------

namespace
{

constexpr u32 GROUPS_IN_REQUEST = 64;

// Calls store(place, group) for each. `at_least`: so many are asked for, also when fewer are wanted.
template <typename Store>
i16 read_exchange_groups(HandleRecord& record, u32 start, i16* count, u32 at_least, Store store)
{
    const Pieces pieces{.of = GROUPS_IN_REQUEST, .end = RC_NUMBER};
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        u32 groups[GROUPS_IN_REQUEST];
        const Piece piece = ask_list(
            record, {.command = 0x10AF, .arg1 = start, .arg2 = std::max(n, at_least)}, std::span(groups));
        // An answer can hold more groups than wanted when at_least was the larger number; the
        // surplus is dropped.
        for (u32 i = 0; i < std::min(piece.count, n); ++i) store(done + i, groups[i]);
        // The next request starts behind the last group of this answer. start is this function's
        // own copy and lives across the pieces by reference.
        if (piece.count > 0) start = groups[piece.count - 1] + 1;
        return piece;
    });
}

// Reads into its own list first and hands it over only when the groups and their info2 have
// arrived, so a failure leaves the caller's array untouched. The list has the size asked for, so
// places behind the last group read are overwritten with empty entries.
i16 read_exchange_from(HandleRecord& record, u32 start, i16* count, TlifeExchangeGroup* groups)
{
    const i32 there = tlife_group_count(record);
    if (*count >= 1 && there == 0) return RC_NO_OPTION;
    if (*count < 1 || *count > there) return RC_LENGTH;
    std::vector<TlifeExchangeGroup> read(*count);
    i16 result = read_exchange_groups(record, start, count, GROUPS_IN_REQUEST,
                                      [&](u32 place, u32 group) { read[place].group = group; });
    // Each group needs a read of its own for info2, because the groups due need not be neighbours.
    // A switched-off value stays 0.
    for (i16 i = 0; i < *count && result == RC_OK; ++i) {
        u16 group = read[i].group;
        u32 info2 = 0;
        result = tlife_read_info2_range(record, &group, &group, &info2);
        if (result == TLIFE_SWITCHED_OFF) result = RC_OK;
        read[i].info2 = info2;
    }
    if (result == RC_OK) std::ranges::copy(read, groups);
    return result == RC_NUMBER ? i16{RC_LENGTH} : result;
}

} // namespace

i16 tlife_read_exchange_from1(HandleRecord& record, i16* count, TlifeExchangeGroup* groups)
{
    return read_exchange_from(record, 1, count, groups);
}

// ---- The path ----------------------------------------------------------------------------------------

i16 cnc_rdcntover_impl(HandleRecord& record, u16* count_over)
{
    return tlife_result(tlife_read_count_over(record, record.path_index, *count_over));
}

i16 tlife_read_path_info(HandleRecord& record, TlifePathInfo* info)
{
    TlifePathLimits limits;
    if (read_tlife_path_limits(record, record.path_index, limits) != 0 || limits.max_groups == 0)
        return RC_NO_OPTION;
    const PathAnswers& answers = path_block(record).answers;
    *info = {0, limits.max_groups, limits.max_tools, {answers.max_1035_a, answers.max_1035_b}};
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// ---- How many, and how much --------------------------------------------------------------------------

template <typename Number>
i16 read_limit(HandleRecord& record, u32 TlifeLimits::* limit, Number* number)
{
    // The member pointer picks the limit, so one body serves the used groups, the most groups and
    // the most tools. The caller's number is written only on success.
    TlifeLimits limits;
    if (i16 failed = tlife_read_limits(record, &limits)) return failed;
    number->number = limits.*limit;
    return RC_OK;
}

i16 read_info(HandleRecord& record, TlifeInfo* info)
{
    TlifeLimits limits;
    if (i16 failed = tlife_read_limits(record, &limits)) return failed;
    info->max_groups = limits.max_groups;
    info->max_tools = limits.max_tools;
    info->max_life_type1 = limits.bounds.type1;
    info->max_life_type0 = limits.bounds.type0;
    return RC_OK;
}

// ---- Which group -------------------------------------------------------------------------------------

i16 find_group_of(HandleRecord& record, i32 tool, TlifeToolGroup2* found)
{
    u32 group;
    // A negative number is allowed only when it is the one for the tool in use, that is -1 with
    // the option set.
    if (tool < 0 && static_cast<u32>(tool) != tlife_tool_in_use(record)) return RC_ATTRIBUTE;
    if (i16 failed = cnc_rdgrpid2_impl(record, tool, &group)) return failed;
    found->tool = tool;
    found->group = group;
    return RC_OK;
}

i16 find_group_of_short(HandleRecord& record, i16 tool, TlifeToolGroup* found)
{
    TlifeToolGroup2 group;
    // Here 0 means the tool in use even when the option makes that -1, so it is translated first.
    // The answer reports the tool as 0 in both cases, also when the caller gave -1.
    if (i16 failed = find_group_of(record, tool == 0 ? tlife_tool_in_use(record) : tool, &group))
        return failed;
    *found = {0, std::max<i16>(tool, 0), group.group};
    return RC_OK;
}

i16 read_use_groups(HandleRecord& record, TlifeUseGroups* use)
{
    return cnc_rdusegrpid_impl(record, use->groups);
}

// Delivers info2 for the three groups together or not at all: one failing read leaves the three at
// -1 and still returns RC_OK, as the group numbers themselves were read.
i16 read_use_group_info(HandleRecord& record, TlifeUseGroupInfo* use)
{
    if (i16 failed = cnc_rdusegrpid_impl(record, use->groups)) return failed;
    std::ranges::fill(use->info2, -1);
    u32 info2[3] = {~0u, ~0u, ~0u};
    for (int i = 0; i < 3; ++i) {
        u16 group = use->groups[i];
        if (use->groups[i] > 0 && tlife_read_info2_range(record, &group, &group, &info2[i]) != RC_OK)
            return RC_OK;
    }
    std::ranges::copy(info2, use->info2);
    return RC_OK;
}

// ---- Groups ------------------------------------------------------------------------------------------

i16 read_group_value(HandleRecord& record, i16 group, u32 TlifeGroupRow::* value, TlifeGroupValue* found)
{
    // A range of one group. For group 0, first comes back as the number of the group in use, and
    // that is what the caller gets.
    u32 first = group, last = first, count = 1;
    TlifeGroupRow row;
    if (i16 failed = tlife_read_group_rows(record, &first, &last, &count, &row)) return failed;
    found->group = first;
    found->value = row.*value;
    return RC_OK;
}

i16 read_count_type(HandleRecord& record, i16 group, TlifeGroupValue* found)
{
    TlifeQueryResult read;
    // Asks for the count type alone, which spares the other reads of a row. Unlike
    // read_group_value, it hands group 0 to the table as it is and reports it as 0.
    const i32 missing = tlife_query_tool(record, record.path_index, group, 0, TLQ_COUNT_TYPE, read);
    if (i16 failed = tlife_result(missing)) return failed;
    found->group = group;
    found->value = read.count_type == 2;
    return RC_OK;
}

// `values` of the range are made of the rows that `read` finds.
template <typename Row, auto read, typename Range, typename Value, typename Convert>
i16 read_range(HandleRecord& record, i16 first, i16 last, i16 length, Range* range, Value* values,
               Convert convert)
{
    if (first < 0 || first > last) return RC_NUMBER;
    u32 groups = last - first + 1;
    const auto piece = [&](u32 done, u32 n) -> Piece {
        // One work area full: a TlifeGroupRow has 32 bytes, so 96 rows fit, against 768 plain u32.
        Row rows[IN_WORK_AREA<Row>];
        // These are copies for read to change: it may move start and end, and it sets n to the
        // rows it delivered.
        u32 start = first + done, end = start + n - 1;
        if (i16 failed = read(record, &start, &end, &n, rows)) return {failed, 0};
        // The Range record already contains one value, hence one less: a piece that ends with the
        // tenth group needs room for nine more. The length is checked after the read, for the rows
        // that really came.
        const i32 bytes = sizeof(Range) + (done + n - 1) * sizeof(Value);
        if (length < bytes) return {RC_LENGTH, 0};
        std::transform(rows, rows + n, values + done, convert);
        return {RC_OK, n};
    };
    if (i16 failed = in_pieces(&groups, {.of = IN_WORK_AREA<Row>, .end = RC_NUMBER}, piece)) return failed;
    range->first = first;
    range->last = static_cast<i16>(first + groups - 1);
    return RC_OK;
}

i16 read_counts(HandleRecord& record, i16 first, i16 last, i16 length, TlifeCountRange* range)
{
    return read_range<TlifeGroupRow, tlife_read_group_rows>(
        record, first, last, length, range, range->groups, [](const TlifeGroupRow& row) {
            return TlifeGroupCounts{static_cast<i32>(row.tools), static_cast<i32>(row.life),
                                    static_cast<i32>(row.count)};
        });
}

i16 read_groups(HandleRecord& record, i16 first, i16 last, i16 length, TlifeGroupRange* range)
{
    return read_range<TlifeGroupRow, tlife_read_group_rows>(
        record, first, last, length, range, range->groups, [](const TlifeGroupRow& row) {
            return TlifeGroupInfo{static_cast<i32>(row.tools), static_cast<i32>(row.life),
                                  static_cast<i32>(row.count), static_cast<i32>(row.count_type)};
        });
}

i16 read_tools_in_use(HandleRecord& record, i16 first, i16 last, i16 length, TlifeValueRange* range)
{
    return read_range<u32, tlife_read_current_indexes>(record, first, last, length, range, range->values,
                                                       [](u32 tool) { return static_cast<i32>(tool); });
}

template <auto read>
i16 read_infos(HandleRecord& record, i16 first, i16 last, i16 length, TlifeValueRange* range)
{
    if (first < 0 || first > last) return RC_NUMBER;
    // The reader fills the caller's record directly and for the whole range at once, so the room
    // must be checked before it runs.
    if (length < static_cast<i32>(sizeof *range + (last - first) * sizeof(i32))) return RC_LENGTH;
    u16 start = first, end = last;
    // TLIFE_SWITCHED_OFF goes out as the result here, where the functions for whole groups turn it
    // into a placeholder. The cast only changes the signedness of the values.
    if (i16 failed = read(record, &start, &end, reinterpret_cast<u32*>(range->values))) return failed;
    range->first = first;
    range->last = last;
    return RC_OK;
}

// The seven fields of TlifeGroupSummary become a short group number, two bytes that take no value,
// and six i32.
constexpr RecordLayout SUMMARY = "7*u32"_record, CALLERS_SUMMARY = "i16 2*x8 6*i32"_record;
constexpr RecordLayout DETAIL = "9*u32"_record, CALLERS_DETAIL = "7*i32 2*i16"_record;

i16 read_used_groups(HandleRecord& record, i16 start, i16 direction, i16 count, u16* delivered,
                     TlifeUsedGroup* groups)
{
    if (start < 1) return RC_NUMBER;
    if (count < 1) return RC_LENGTH;
    if (direction != 0 && direction != 1) return RC_ATTRIBUTE;
    constexpr u32 PIECE = IN_WORK_AREA<TlifeGroupSummary>;
    const auto piece = [&](u32 done, u32 n) -> Piece {
        TlifeGroupSummary rows[PIECE];
        u16 came = 0;
        if (i16 failed = cnc_rdgrpinfo4_impl(record, start, direction, n, &came, rows)) return {failed, 0};
        for (u32 i = 0; i < came; ++i) convert_record<SUMMARY, CALLERS_SUMMARY>(rows[i], groups[done + i]);
        // start moves past the last group delivered, which need not be start + came because empty
        // groups are skipped: after group 7 the next piece begins at 8, or at 6 when going down.
        if (came > 0) start = rows[came - 1].group + (direction == 0 ? 1 : -1);
        return {RC_OK, came};
    };
    if (i16 failed = in_pieces(&count, {.of = PIECE, .end = RC_NUMBER}, piece)) return failed;
    *delivered = count;
    return RC_OK;
}

i16 read_group_states(HandleRecord& record, i16 start, i16* count, TlifeGroupState* groups)
{
    constexpr u32 PIECE = IN_WORK_AREA<TlifeGroupDetail>;
    const Pieces pieces{.of = PIECE, .end = RC_NUMBER, .keep_count = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) -> Piece {
        TlifeGroupDetail rows[PIECE];
        i16 came = n;
        if (i16 failed = cnc_rdtlgrp_impl(record, start + done, &came, rows)) return {failed, 0};
        for (i16 i = 0; i < came; ++i) convert_record<DETAIL, CALLERS_DETAIL>(rows[i], groups[done + i]);
        return {RC_OK, static_cast<u32>(came)};
    });
}

// What was read before a failure is delivered.
i16 read_groups_to_exchange(HandleRecord& record, i16* count, TlifeExchangeGroup* groups)
{
    u32 start = 1;
    const Pieces pieces{.of = IN_WORK_AREA<TlifeExchangeGroup>, .end = ANY_REFUSAL};
    return in_pieces(count, pieces, [&](u32 done, u32 n) -> Piece {
        i16 came = n;
        if (i16 failed = read_exchange_from(record, start, &came, groups + done)) return {failed, 0};
        // The following piece must not deliver the same groups again, so it asks from the number
        // after the last one.
        if (came > 0) start = groups[done + came - 1].group + 1;
        return {RC_OK, static_cast<u32>(came)};
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdngrp(u16 handle, TlifeNumber* groups)
{
    return framed<read_limit<TlifeNumber>, Gate::capability>(handle, &TlifeLimits::used_groups, groups);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmaxgrp(u16 handle, TlifeMaximum* groups)
{
    return framed<read_limit<TlifeMaximum>, Gate::capability>(handle, &TlifeLimits::max_groups, groups);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmaxtool(u16 handle, TlifeMaximum* tools)
{
    return framed<read_limit<TlifeMaximum>, Gate::capability>(handle, &TlifeLimits::max_tools, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlinfo(u16 handle, TlifeInfo* info)
{
    return framed<read_info, Gate::capability>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcntover(u16 handle, u16* count_over)
{
    return framed<cnc_rdcntover_impl, Gate::capability>(handle, count_over);
}

// Takes the short tool number, where 0 is the tool in use with either setting of the option;
// cnc_rdgrpid2 expects the number that the option prescribes.
KALEP_EXPORT i16 KALEP_CALL cnc_rdgrpid(u16 handle, i16 tool, TlifeToolGroup* group)
{
    return framed<find_group_of_short, Gate::capability>(handle, tool, group);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdgrpid2(u16 handle, i32 tool, TlifeToolGroup2* group)
{
    return framed<find_group_of, Gate::capability>(handle, tool, group);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdusegrpid(u16 handle, TlifeUseGroups* use)
{
    return framed<read_use_groups, Gate::capability>(handle, use);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlusegrp(u16 handle, TlifeUseGroupInfo* use)
{
    return framed<read_use_group_info, Gate::capability>(handle, use);
}

// This and the next two differ only in the member of the row that they pick.
KALEP_EXPORT i16 KALEP_CALL cnc_rdntool(u16 handle, i16 group, TlifeGroupValue* tools)
{
    return framed<read_group_value, Gate::capability>(handle, group, &TlifeGroupRow::tools, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlife(u16 handle, i16 group, TlifeGroupValue* life)
{
    return framed<read_group_value, Gate::capability>(handle, group, &TlifeGroupRow::life, life);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcount(u16 handle, i16 group, TlifeGroupValue* count)
{
    return framed<read_group_value, Gate::capability>(handle, group, &TlifeGroupRow::count, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcnttype(u16 handle, i16 group, TlifeGroupValue* type)
{
    return framed<read_count_type, Gate::capability>(handle, group, type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoolrng(u16 handle, i16 first, i16 last, i16 length, TlifeCountRange* range)
{
    return framed<read_counts, Gate::capability>(handle, first, last, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdgrpinfo(u16 handle, i16 first, i16 last, i16 length, TlifeGroupRange* range)
{
    return framed<read_groups, Gate::capability>(handle, first, last, length, range);
}

// A last beyond the groups is cut here, other than in cnc_rdtoolrng and cnc_rdgrpinfo, whose
// reader goes on until a group is refused.
KALEP_EXPORT i16 KALEP_CALL cnc_rdusetlno(u16 handle, i16 first, i16 last, i16 length, TlifeValueRange* range)
{
    return framed<read_tools_in_use, Gate::capability>(handle, first, last, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdgrpinfo2(u16 handle, i16 first, i16 last, i16 length,
                                           TlifeValueRange* range)
{
    return framed<read_infos<tlife_read_info2_range>, Gate::capability>(handle, first, last, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdgrpinfo3(u16 handle, i16 first, i16 last, i16 length,
                                           TlifeValueRange* range)
{
    return framed<read_infos<tlife_read_info3_range>, Gate::capability>(handle, first, last, length, range);
}

// count is the room, and delivered is written only on success.
KALEP_EXPORT i16 KALEP_CALL cnc_rdgrpinfo4(u16 handle, i16 start, i16 direction, i16 count, u16* delivered,
                                           TlifeUsedGroup* groups)
{
    return framed<read_used_groups, Gate::capability>(handle, start, direction, count, delivered, groups);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlgrp(u16 handle, i16 start, i16* count, TlifeGroupState* groups)
{
    return framed<read_group_states, Gate::capability>(handle, start, count, groups);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdexchgtgrp(u16 handle, i16* count, TlifeExchangeGroup* groups)
{
    return framed<read_groups_to_exchange, Gate::capability>(handle, count, groups);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoolchggrp(u16 handle, i16 start, i16 count, u32* groups)
{
    return framed<Gate::capability>(handle, {groups}, [&](HandleRecord& record) -> i16 {
        // A count below 1 is not refused here: the request goes out with it and without room for
        // an answer, and the reply decides the result.
        if (count < 1)
            return ask(record, {.command = 0x10AF, .arg1 = start, .arg2 = count, .type = DATA_WORDS});
        // Collected apart, so that the caller's array changes only on success; the full count of
        // places is copied then, with 0 behind the last group.
        std::vector<u32> read(count);
        const i16 result = read_exchange_groups(record, start, &count, 1,
                                                [&](u32 place, u32 group) { read[place] = group; });
        if (result == RC_OK) std::ranges::copy(read, groups);
        return result;
    });
}
