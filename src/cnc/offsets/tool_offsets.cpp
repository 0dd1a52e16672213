#include "cnc/offsets/tool_offsets.h"

#include <algorithm>

#include <kalep/offsets.h>

#include "cnc/offsets/input_limits.h"
#include "cnc/offsets/tool_offset_kinds.h"
#include "core/handle/connect.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/tables/path_tables.h"
#include "core/tables/tool_offset_tables.h"

namespace kalep
{

namespace
{

// The offsets from `first` to `last`, which becomes the last one that there is, and the items of their kind.
i16 find_offsets(HandleRecord& record, u32 first, i16 kind, u32& last, std::size_t room,
                 ToolOffsetItems& list)
{
    const u32 highest = path_block(record).answers.tofs_count;
    if (first == 0 || first > highest || first > last) return RC_NUMBER;
    last = std::min(last, highest);
    if (i16 refused = tofs_item_list(record, kind, list)) return refused;
    return i64{list.count} * (last - first + 1) > room ? RC_LENGTH : RC_OK;
}

// read(item, number, values): one item of some offsets that follow each other.
template <typename Read>
i16 read_offsets(u32 first, u32 last, const ToolOffsetItems& list, u32* count, ValuePair* values, Read read)
{
    constexpr u32 RUN = 50;
    const u32 offsets = last - first + 1;
    *count = list.count * offsets;
    std::fill_n(values, *count, ValuePair{});
    for (u32 place = 0; place < list.count; ++place)
        for (u32 done = 0; done < offsets && list.items[place] != ToolOffsetItems::ABSENT; done += RUN) {
            ValuePair run[RUN] = {};
            const u32 n = std::min(offsets - done, RUN);
            if (i16 failed = read(list.items[place], first + done, std::span(run, n))) return failed;
            for (u32 i = 0; i < n; ++i) values[(done + i) * list.count + place] = run[i];
        }
    return RC_OK;
}

u8 write_flags(const HandleRecord& record, const ToolOffsetItems& list)
{
    return record.options.write_flags() | (list.shifted ? 0x20 : 0);
}

} // namespace

i16 cnc_rdtofsr_impl(HandleRecord& record, u32 first, i16 kind, u32* last, u32* count, ValuePair* values)
{
    ToolOffsetItems list;
    if (i16 refused = find_offsets(record, first, kind, *last, *count, list)) return refused;
    return read_offsets(first, *last, list, count, values, [&](u32 item, u32 number, auto run) -> i16 {
        switch (read_tofs_items(record, item, list.shifted, number, run)) {
        case 0:
            return RC_OK;
        case TABLE_ABSENT:
            return RC_NO_OPTION;
        case NOT_FOUND:
            return RC_NUMBER;
        default:
            return RC_SYSTEM;
        }
    });
}

i16 cnc_wrtofsr_impl(HandleRecord& record, u32 first, i16 kind, u32 last, std::span<const ValuePair> values)
{
    constexpr u32 PAIRS = 32; // in a request
    ToolOffsetItems list;
    if (i16 refused = find_offsets(record, first, kind, last, values.size(), list)) return refused;
    PathFigures figures;
    if (read_path_figure_info(record, record.path_index, figures) != 0) return RC_UNKNOWN;

    for (u32 place = 0; place < list.count; ++place) {
        if (list.items[place] == ToolOffsetItems::ABSENT) continue;
        u32 offsets = last - first + 1;
        const i16 result = in_pieces(&offsets, {.of = PAIRS}, [&](u32 done, u32 n) -> Piece {
            ValuePair pairs[PAIRS];
            for (u32 i = 0; i < n; ++i) {
                pairs[i] = values[(done + i) * list.count + place];
                if (pairs[i].decimals < 0) pairs[i].decimals = figures.decimals;
            }
            return {ask(record, {.command = 0x2003,
                                 .arg1 = first + done,
                                 .arg2 = first + done + n - 1,
                                 .arg3 = list.items[place],
                                 .data = std::span(pairs, n),
                                 .type = DATA_PAIRS,
                                 .flags = write_flags(record, list)}),
                    n};
        });
        if (result != RC_OK) return result;
    }
    return RC_OK;
}

i16 cnc_clrtofs_impl(HandleRecord& record, i16 kind)
{
    ToolOffsetItems list;
    if (i16 refused = tofs_item_list(record, kind, list)) return refused;
    i16 first_failure = RC_OK;
    for (const u8 item : std::span(list.items, list.count)) {
        if (item == ToolOffsetItems::ABSENT) continue;
        const Question question{.command = 0x20B3, .arg1 = item, .flags = write_flags(record, list)};
        const i16 result = ask(record, question);
        if (first_failure == RC_OK) first_failure = result;
    }
    return first_failure;
}

i16 cnc_rdtofsinfo2_impl(HandleRecord& record, ToolOffsetInfo* info)
{
    const PathAnswers& path = path_block(record).answers;
    if (lacks_tool_offsets(record)) return RC_NO_OPTION; // and not that there are none
    u16 type = path.tofs_type_word;
    u16 features = path.tofs_flag_a ? 0x10 : 0;
    if (path_machine_type_by_offsets(record) == MT_LATHE) {
        type = path.tofs_compound ? 10 : type - 3;
        features |= 0x05;
        if (path.tofs_flag_b) features |= 0x02;
        if (path.tofs_flag_a) features |= 0x08;
        if (path.tofs_flag_c) features |= 0x20;
        if (path.tofs_compound && path.tofs_flag_e) features |= 0x40;
        if (path.tofs_flag_d) {
            if (!param_bit(record, 5040, 7)) features |= 0x80;
            if (param_bit(record, 11400, 1)) features |= 0x100;
        }
    } else if (path.tofs_flag_e) {
        features |= 0x40;
    }
    *info = {path.tofs_count, type, features};
    return RC_OK;
}

i16 cnc_tofs_rnge_impl(HandleRecord& record, u32 number, i16 kind, ValuePair* first, ValuePair* second,
                       u32* attributes)
{
    if (number == 0 || number > path_block(record).answers.tofs_count) return RC_NUMBER;
    ToolOffsetItems list;
    if (kind < 0 || tofs_item_list(record, kind, list) != RC_OK) return RC_ATTRIBUTE;
    return ask_input_limits(record, {.command = 0x1078, .arg1 = number, .arg2 = list.items[0]}, first, second,
                            attributes);
}

// ---- Measurement -------------------------------------------------------------------------------------

i16 cnc_rdtlmsinfo_impl(HandleRecord& record, i32* values)
{
    i32 words[7];
    if (i16 failed = ask(record, {.command = 0x0062}, words)) return failed;
    for (const int word : {0, 2, 4, 5, 6}) *values++ = words[word];
    return RC_OK;
}

i16 cnc_rdtofsenbl_impl(HandleRecord& record, u8* enabled)
{
    return ask(record, {.command = 0x0061}, *enabled);
}

i16 cnc_wrtofsms_impl(HandleRecord& record, u32 value1, u32 value2)
{
    return ask(record,
               {.command = 0x2098, .arg1 = value1, .arg2 = value2, .flags = record.options.write_flags()});
}

// ---- The ranges of callers ---------------------------------------------------------------------------

namespace
{

i16 read_background_offsets(HandleRecord& record, u32 first, i16 kind, u32* last, u32* count,
                            ValuePair* values)
{
    ToolOffsetItems list;
    if (i16 refused = find_offsets(record, first, kind, *last, *count, list)) return refused;
    return read_offsets(first, *last, list, count, values, [&](u32 item, u32 number, auto run) -> i16 {
        return read_tofs_items_bg(record, item, number, run) == 0 ? RC_OK : RC_SYSTEM;
    });
}

struct Offsets {
    decltype(cnc_rdtofsr_impl)* read;
    decltype(tofs_form)* form;
};
constexpr Offsets CURRENT{cnc_rdtofsr_impl, tofs_form};
constexpr Offsets BACKGROUND{read_background_offsets, tofs_form_bg};

constexpr i16 HEADER = offsetof(ToolOffsetRangeRecord, values);
constexpr u32 PIECE = 384; // values

i32 range_bytes(const ToolOffsetForm& form, u32 offsets)
{
    return HEADER + (form.words ? sizeof(i16) : sizeof(i32)) * form.values * offsets;
}

i16 read_range(HandleRecord& record, const Offsets& offsets, i16 first, i16 kind, i16 last, i16 length,
               ToolOffsetRangeRecord* range)
{
    if (first > last) return RC_NUMBER;
    const ToolOffsetForm form = offsets.form(record, kind);
    u32 total = last - first + 1;
    if (length < range_bytes(form, total)) return RC_LENGTH;

    const auto read_piece = [&](u32 done, u32 n) -> Piece {
        ValuePair values[PIECE];
        u32 end = first + done + n - 1, count = n * form.values;
        if (i16 failed = offsets.read(record, first + done, kind, &end, &count, values)) return {failed, 0};
        i16* const words = range->values.words + done * form.values;
        i32* const two_words = range->values.two_words + done * form.values;
        for (u32 i = 0; i < count; ++i)
            if (form.words)
                words[i] = static_cast<i16>(values[i].value);
            else
                two_words[i] = values[i].value;
        return {RC_OK, count / form.values};
    };
    const Pieces pieces{.of = PIECE / form.values, .end = RC_NUMBER};
    if (i16 failed = in_pieces(&total, pieces, read_piece)) return failed;
    range->first = first;
    range->type = kind;
    range->last = first + total - 1;
    return RC_OK;
}

i16 write_range(HandleRecord& record, i16 length, const ToolOffsetRangeRecord* range)
{
    if (length < HEADER) return RC_LENGTH;
    const i16 first = range->first, last = range->last;
    if (first > last) return RC_NUMBER;
    const ToolOffsetForm form = tofs_form(record, range->type);
    u32 total = last - first + 1;
    if (length < range_bytes(form, total)) return RC_LENGTH;

    return in_pieces(&total, {.of = PIECE / form.values}, [&](u32 done, u32 n) -> Piece {
        ValuePair values[PIECE];
        const i16* const words = range->values.words + done * form.values;
        const i32* const two_words = range->values.two_words + done * form.values;
        for (u32 i = 0; i < n * form.values; ++i) {
            const bool is_word = form.begins_with_word && i % form.values == 0;
            values[i] = {form.words ? words[i] : is_word ? static_cast<i16>(two_words[i]) : two_words[i], -1};
        }
        return {cnc_wrtofsr_impl(record, first + done, range->type, first + done + n - 1,
                                 std::span(values, n * form.values)),
                n};
    });
}

// ---- Single offsets ----------------------------------------------------------------------------------
// Their types are older kinds.

constexpr i16 ONE_OFFSET = sizeof(ToolOffsetRecord);

i16 read_one(HandleRecord& record, const Offsets& offsets, i16 number, i16 type, ToolOffsetRecord* offset)
{
    ToolOffsetRangeRecord range{};
    if (i16 failed = read_range(record, offsets, number, type + OLDER_KINDS, number, sizeof range, &range))
        return failed;
    *offset = {number, type, range.values.two_words[0]};
    return RC_OK;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdtofsr(u16 handle, i16 first, i16 type, i16 last, i16 length,
                                        ToolOffsetRangeRecord* range)
{
    return framed<read_range>(handle, CURRENT, first, type, last, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtofsr_bg(u16 handle, i16 first, i16 type, i16 last, i16 length,
                                           ToolOffsetRangeRecord* range)
{
    return framed<read_range, Gate::capability>(handle, BACKGROUND, first, type, last, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtofsr(u16 handle, i16 length, const ToolOffsetRangeRecord* range)
{
    return framed<write_range>(handle, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtofs(u16 handle, i16 number, i16 type, i16 length, ToolOffsetRecord* offset)
{
    if (length < ONE_OFFSET) return RC_LENGTH;
    return framed<read_one>(handle, CURRENT, number, type, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtofs_bg(u16 handle, i16 number, i16 type, i16 length,
                                          ToolOffsetRecord* offset)
{
    if (length < ONE_OFFSET) return RC_LENGTH;
    return framed<read_one, Gate::capability>(handle, BACKGROUND, number, type, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtofs(u16 handle, i16 number, i16 type, i16 length, i32 value)
{
    if (length < ONE_OFFSET) return RC_LENGTH;
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        const i16 kind = type + OLDER_KINDS;
        if (kind < 0) return RC_ATTRIBUTE; // it would stand for several values
        const ToolOffsetRangeRecord range{number, kind, number, 0, {{value}}};
        return write_range(record, sizeof range, &range);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_clrtofs(u16 handle, i16 type)
{
    return framed<cnc_clrtofs_impl>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_tofs_rnge(u16 handle, i16 number, i16 type, OffsetLimitRecord* limits)
{
    return framed<read_input_limits<cnc_tofs_rnge_impl, u32, i16>>(handle, number, type + OLDER_KINDS,
                                                                   limits);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtofsinfo2(u16 handle, ToolOffsetInfo2Record* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        ToolOffsetInfo found;
        if (i16 failed = cnc_rdtofsinfo2_impl(record, &found)) return failed;
        *info = {static_cast<i16>(found.type), static_cast<i16>(found.count), found.features};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtofsinfo(u16 handle, ToolOffsetInfoRecord* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        ToolOffsetInfo found;
        if (i16 failed = cnc_rdtofsinfo2_impl(record, &found)) return failed;
        *info = {static_cast<i16>(found.type), static_cast<i16>(found.count)};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlmsinfo(u16 handle, ToolMeasureInfoRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        return cnc_rdtlmsinfo_impl(record, info->values);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtofsenbl(u16 handle, u8* enabled)
{
    return framed<cnc_rdtofsenbl_impl, Gate::capability>(handle, enabled);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtofsms(u16 handle, i32 value1, i32 value2)
{
    return framed<cnc_wrtofsms_impl, Gate::capability>(handle, value1, value2);
}
