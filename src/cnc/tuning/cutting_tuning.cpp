#include "cnc/tuning/cutting_tuning.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

constexpr u32 MOST_CATEGORIES = 12;
constexpr u32 MOST_RECORDS = 10; // groups and patterns

} // namespace

i16 cnc_rct_rdCtgInfo_impl(HandleRecord& record, u16 num, const u16* keys, u16* values)
{
    u32 words[MOST_CATEGORIES];
    if (num > std::size(words)) return RC_DATA;
    std::copy_n(keys, num, words);
    const std::span all(words, num);
    const Piece read = ask_list(record, {.command = 0x2255, .data = all}, all);
    if (read.result == RC_OK) std::copy_n(words, read.count, values);
    return read.result;
}

i16 cnc_rct_rdGrpName_impl(HandleRecord& record, u16 num, RctGroupName* groups)
{
    struct {
        u8 byte;
        char fields[4]; // the first character of each
    } names[MOST_RECORDS];
    u32 numbers[MOST_RECORDS];
    if (num > std::size(names)) return RC_DATA;
    std::ranges::transform(std::span(groups, num), numbers, &RctGroupName::number);
    const Question question = {.command = 0x2263, .data = std::span(numbers, num), .type = DATA_WORDS};
    const Piece read = ask_list(record, question, std::span(names, num));
    if (read.result != RC_OK) return read.result;
    for (u32 i = 0; i < read.count; ++i) {
        const auto& [byte, fields] = names[i];
        groups[i] = {.number = groups[i].number,
                     .byte = byte,
                     .fields = {{fields[0]}, {fields[1]}, {fields[2]}, {fields[3]}}};
    }
    return RC_OK;
}

i16 cnc_rct_rdPtnSlct_impl(HandleRecord& record, u16 num, RctPatternSelect* selects)
{
    u32 words[MOST_RECORDS];
    if (num > std::size(words)) return RC_DATA;
    std::ranges::transform(std::span(selects, num), words, &RctPatternSelect::key);
    const std::span all(words, num);
    const Piece read = ask_list(record, {.command = 0x2267, .data = all}, all);
    if (read.result != RC_OK) return read.result;
    for (u32 i = 0; i < read.count; ++i) selects[i].selection = static_cast<u16>(words[i]);
    return RC_OK;
}

i16 cnc_rct_wrPtnSlct_impl(HandleRecord& record, u16 num, const RctPatternSelect* selects)
{
    u32 words[MOST_RECORDS][2];
    if (num > std::size(words)) return RC_DATA;
    for (u32 i = 0; i < num; ++i) {
        words[i][0] = selects[i].key;
        words[i][1] = selects[i].selection;
    }
    return ask(record, {.command = 0x2268, .arg1 = num, .data = std::span(words, num)});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rct_rdCtgInfo(u16 handle, u16 num, const u16* keys, u16* values)
{
    return framed<cnc_rct_rdCtgInfo_impl>(handle, num, keys, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rct_rdGrpName(u16 handle, u16 num, RctGroupName* groups)
{
    return framed<cnc_rct_rdGrpName_impl>(handle, num, groups);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rct_rdPtnSlct(u16 handle, u16 num, RctPatternSelect* selects)
{
    return framed<cnc_rct_rdPtnSlct_impl>(handle, num, selects);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rct_wrPtnSlct(u16 handle, u16 num, const RctPatternSelect* selects)
{
    return framed<cnc_rct_wrPtnSlct_impl>(handle, num, selects);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rct_rdslctptnname(u16 handle, RctSelectedPattern* pattern)
{
    return framed(handle, {pattern}, [&](HandleRecord& record) -> i16 {
        constexpr u32 WITHOUT_PATTERNS = 9;
        RctSelection selected;
        if (read_rct_pattern_select(record, record.path_index, selected) != 0) return RC_UNKNOWN;
        if (selected.pattern == WITHOUT_PATTERNS) return RC_NO_OPTION;
        *pattern = {selected.pattern, selected.value};
        return RC_OK;
    });
}
