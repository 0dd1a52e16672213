#include "cnc/tools/tool_search.h"

#include "cnc/tools/tool_records.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

// ---- By an item --------------------------------------------------------------------------------------

struct Search {
    ToolItemBlock item;
    u32 range;
    u16 words[6];
};
static_assert(sizeof(Search) == 24);

i16 search_tools(HandleRecord& record, i32 mode, i16 selector, const Search& search, u16 (&found)[3])
{
    return ask(record, {.command = 0x10D7, .arg1 = mode, .arg2 = selector, .data = search}, found);
}

// ---- Lists of tools ----------------------------------------------------------------------------------

u8 list_flags(const HandleRecord& record)
{
    return record.options[LIBOPT_SRTTL_REQUEST_FLAG] ? 0x20 : 0;
}

i16 read_listed_tools(HandleRecord& record, i16 first, i16* count, i16 list, u32 key1, u32 key2,
                      SrttlEntry* entries)
{
    constexpr u32 IN_REQUEST = 4;
    const u32 keys[] = {key1, key2};
    return in_pieces(count, {.of = IN_REQUEST, .within = 12, .end = RC_NUMBER}, [&](u32 done, u32 n) {
        SrttlEntry answer[IN_REQUEST];
        const Question question{.command = 0x10BF,
                                .arg1 = first + done,
                                .arg2 = n,
                                .arg3 = list,
                                .data = std::span(keys),
                                .type = DATA_BYTES,
                                .flags = list_flags(record)};
        const Piece piece = ask_list(record, question, std::span(answer, n));
        for (u32 i = 0; i < piece.count; ++i) {
            SrttlEntry& entry = entries[done + i];
            entry.field1 = answer[i].field1;
            entry.field2 = answer[i].field2;
            from_controller(answer[i].tool, entry.tool, has_edge_data(record));
        }
        return piece;
    });
}

} // namespace

i16 cnc_srttl_getnum_impl(HandleRecord& record, i16 list, u32 key1, u32 key2, u16* number)
{
    const u32 keys[] = {key1, key2};
    return ask(record,
               {.command = 0x10BE, .arg3 = list, .data = std::span(keys), .flags = list_flags(record)},
               *number);
}

// ---- Pots --------------------------------------------------------------------------------------------

i16 cnc_btlfpotsrh_impl(HandleRecord& record, i16 mode, u16 tool, i16 magazine, u16* pot)
{
    const struct {
        u16 tool, pot;
        i32 mode;
    } search{tool, std::exchange(*pot, u16{0}), mode};
    if (mode != -1 && mode != 0 && mode != 1 && mode != 100) return RC_NUMBER;
    u16 found[2];
    const Question question{.command = 0x2110, .arg1 = mode, .arg2 = magazine, .data = search, .flags = 0x20};
    if (i16 failure = ask(record, question, found)) return failure;
    *pot = found[1];
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_magazinesrch(u16 handle, i16 selector, i16 item, u32 value, u32 range,
                                             i16* words)
{
    return framed<Gate::capability>(handle, {words}, [&](HandleRecord& record) -> i16 {
        Search search{tool_item_block(item, ItemUse::search, value), range};
        std::copy_n(words, 2, search.words);
        std::copy_n(words + 2, 2, search.words + 3);
        u16 found[3];
        if (i16 failure = search_tools(record, 0, selector, search, found)) return failure;
        std::ranges::copy(found, words + 2);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_toolsrch(u16 handle, i16 selector, i16 kind, i16 item, u32 value, u32 range,
                                         i16* word)
{
    return framed<Gate::capability>(handle, {word}, [&](HandleRecord& record) -> i16 {
        if (kind != 0 && kind != 1) return RC_ATTRIBUTE;
        Search search{tool_item_block(item, ItemUse::search, value), range};
        search.words[2] = *word;
        u16 found[3];
        if (i16 failure = search_tools(record, kind + 1, selector, search, found)) return failure;
        *word = static_cast<i16>(found[2]);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_tool_srh_free_min_num(u16 handle, u16* numbers)
{
    return framed<Gate::capability>(handle, {numbers}, [&](HandleRecord& record) -> i16 {
        if (!record.node_work_area->config.tool_mng_flag) return RC_NO_OPTION;
        u16 free[8];
        const u8 by_path = path_block(record).free_tool_numbers_by_path;
        if (i32 absent = read_tool_free_min_num(record, record.path_index, by_path, free))
            return static_cast<i16>(absent);
        std::ranges::copy(free, numbers);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_btlfpotsrh(u16 handle, i16 mode, u16 tool, i16 magazine, u16* pot)
{
    return framed<cnc_btlfpotsrh_impl>(handle, mode, tool, magazine, pot);
}

KALEP_EXPORT i16 KALEP_CALL cnc_srttl_getnum(u16 handle, i16 list, u32 key1, u32 key2, u16* number)
{
    return framed<cnc_srttl_getnum_impl, Gate::capability>(handle, list, key1, key2, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_srttl_getdata(u16 handle, i16 first, i16* count, i16 list, u32 key1, u32 key2,
                                              SrttlEntry* entries)
{
    return framed<read_listed_tools, Gate::capability>(handle, first, count, list, key1, key2, entries);
}
