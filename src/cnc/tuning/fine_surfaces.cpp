#include "cnc/tuning/fine_surfaces.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/link/queues.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

bool has_name(i8 kind)
{
    return kind >= 100 && kind <= 110;
}

// ---- Answers with records of different lengths -------------------------------------------------------
// How many the controller counts stands behind the last one. `take` moves its record out of the rest of the
// answer; false when that ends before it.

template <typename Item, typename Record>
void take_records(std::span<const Item> answer, u16* num, Record* records,
                  bool (*take)(std::span<const Item>& rest, Record& record))
{
    const u16 wanted = *num;
    for (*num = 0; *num < wanted; ++*num)
        if (!take(answer, records[*num])) return;
    if (!answer.empty()) *num = std::min(static_cast<u16>(answer.front()), wanted);
}

bool take_name(std::span<const u8>& rest, FssPatternName& name)
{
    const bool has_kind = !rest.empty() && rest[0] != 0;
    const bool is_named = has_kind && rest.size() > 1 && has_name(rest[1]);
    const u32 bytes = is_named ? 2 + sizeof name.name : has_kind ? 2 : 1;
    if (bytes > rest.size()) return false;
    name.entry = rest[0];
    if (has_kind) name.kind = rest[1];
    if (is_named) std::ranges::copy(rest.subspan(2, sizeof name.name), name.name);
    rest = rest.subspan(bytes);
    return true;
}

bool take_entry(std::span<const u16>& rest, FssPatternName& name)
{
    if (rest.empty()) return false;
    name.entry = static_cast<u8>(rest.front());
    rest = rest.subspan(1);
    return true;
}

bool take_monitor(std::span<const u32>& rest, FssTuneMonitor& monitor)
{
    const u8 flag = rest.empty() ? 0 : rest[0];
    const u32 words = flag ? 2 : 1;
    if (words > rest.size()) return false;
    monitor.flag = flag;
    if (flag) monitor.value = static_cast<u16>(rest[1]);
    rest = rest.subspan(words);
    return true;
}

// Asks for the records with these keys.
template <typename Item, typename Record, typename Key>
i16 read_records(HandleRecord& record, u16 command, u16* num, Record* records, Key Record::* key,
                 bool (*take)(std::span<const Item>& rest, Record& record))
{
    u32 keys[QUEUE_DATA_BYTES / sizeof(u32)];
    if (*num < 1 || *num > std::size(keys)) return RC_LENGTH;
    std::ranges::transform(std::span(records, *num), keys, key);
    Item answer[QUEUE_DATA_BYTES / sizeof(Item)];
    const Reply reply = ask(record, {.command = command, .data = std::span(keys, *num)}, answer);
    if (reply == RC_OK) take_records({answer, reply.bytes / sizeof(Item)}, num, records, take);
    return reply;
}

} // namespace

// ---- Patterns ----------------------------------------------------------------------------------------

i16 cnc_fss_rdptninfo_impl(HandleRecord& record, FssPatternInfo* info)
{
    u32 words[4];
    if (i16 failed = ask(record, {.command = 0x22B7}, words)) return failed;
    info->a = static_cast<u16>(words[0]);
    info->b = static_cast<u16>(words[1]);
    info->c = static_cast<i16>(words[2]);
    info->d = static_cast<i8>(words[3]);
    return RC_OK;
}

i16 cnc_fss_wrptninfo_impl(HandleRecord& record, const FssPatternInfo* info)
{
    const i32 words[] = {info->selector, info->a, info->c, info->d};
    return ask(record, {.command = 0x22B8, .data = words});
}

i16 cnc_fss_rdptnname_impl(HandleRecord& record, u16* num, FssPatternName* names)
{
    return read_records(record, 0x22B9, num, names, &FssPatternName::number, take_name);
}

i16 cnc_fss_wrptnname_impl(HandleRecord& record, u16* num, FssPatternName* names)
{
    if (*num < 1) return RC_LENGTH;
    i16 items[QUEUE_DATA_BYTES / sizeof(i16)];
    u32 count = 0;
    for (const FssPatternName& name : std::span(names, *num)) {
        const u32 characters = has_name(name.kind) ? sizeof name.name : 0;
        if (count + 2 + characters > std::size(items)) return RC_LENGTH;
        items[count++] = name.number;
        items[count++] = name.kind;
        for (u32 i = 0; i < characters; ++i) items[count++] = static_cast<i8>(name.name[i]);
    }
    u16 answer[std::size(items)];
    const Reply reply =
        ask(record, {.command = 0x22BA, .arg1 = *num, .data = std::span(items, count)}, answer);
    if (reply == RC_OK) take_records({answer, reply.bytes / sizeof(u16)}, num, names, take_entry);
    return reply;
}

i16 fss_read_adjust(HandleRecord& record, u16 pattern, u16* first, u16* second, u16* third)
{
    if (static_cast<i16>(pattern) < 1) return RC_NUMBER;
    u32 words[3];
    const Reply reply = ask(record, {.command = 0x2287, .arg3 = pattern}, words);
    if (reply != RC_OK) return reply;
    if (reply.length != std::ssize(words)) return RC_NOT_AVAILABLE;
    *first = static_cast<u16>(words[0]);
    *second = static_cast<u16>(words[1]);
    *third = static_cast<u16>(words[2]);
    return RC_OK;
}

i16 fss_write_adjust(HandleRecord& record, u16 pattern, const i16* value)
{
    if (static_cast<i16>(pattern) < 1) return RC_NUMBER;
    return ask(record, {.command = 0x2288, .arg2 = *value, .arg3 = pattern});
}

i16 cnc_fss_rdslctptnname_impl(HandleRecord& record, FssSelectedPattern* pattern)
{
    constexpr u16 NONE_SELECTED = 99;
    FssSelection selected;
    if (read_fss_pattern_select(record, record.path_index, selected) != 0) return RC_UNKNOWN;
    if (selected.pattern == NONE_SELECTED) return RC_CNC_CODE_9;
    *pattern = {.number = selected.pattern, .kind = selected.kind};
    if (has_name(selected.kind)) std::ranges::copy(selected.name, pattern->name);
    return RC_OK;
}

i16 cnc_fss_wrptnslct_impl(HandleRecord& record, i16 pattern)
{
    const i32 sent = pattern;
    return ask(record, {.command = 0x22BC, .data = sent});
}

// ---- The tuning monitor ------------------------------------------------------------------------------

i16 cnc_fss_rdtunemoni_impl(HandleRecord& record, u16* num, FssTuneMonitor* monitors)
{
    return read_records(record, 0x22BB, num, monitors, &FssTuneMonitor::key, take_monitor);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_fss_rdptninfo(u16 handle, FssPatternInfo* info)
{
    return framed<cnc_fss_rdptninfo_impl>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_wrptninfo(u16 handle, const FssPatternInfo* info)
{
    return framed<cnc_fss_wrptninfo_impl>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_rdptnname(u16 handle, u16* num, FssPatternName* names)
{
    return framed<cnc_fss_rdptnname_impl>(handle, num, names);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_wrptnname(u16 handle, u16* num, FssPatternName* names)
{
    return framed<cnc_fss_wrptnname_impl>(handle, num, names);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_rdptnadjst(u16 handle, u16 pattern, u16* first, u16* second, u16* third)
{
    return framed<fss_read_adjust>(handle, pattern, first, second, third);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_wrptnadjst(u16 handle, u16 pattern, const i16* value)
{
    return framed<fss_write_adjust>(handle, pattern, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_rdslctptnname(u16 handle, FssSelectedPattern* pattern)
{
    return framed<cnc_fss_rdslctptnname_impl>(handle, pattern);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_wrptnslct(u16 handle, i16 pattern)
{
    return framed<cnc_fss_wrptnslct_impl>(handle, pattern);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_rdtunemoni(u16 handle, u16* num, FssTuneMonitor* monitors)
{
    return framed<cnc_fss_rdtunemoni_impl>(handle, num, monitors);
}
