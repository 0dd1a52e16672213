// The table of symbols and comments.
#include <kalep/pmc_texts.h>

#include <algorithm>

#include "pmc/texts/texts.h"

namespace kalep
{

i16 pmc_read_symbol(HandleRecord& record, PmcAddress address, u32 whole_byte, char* symbol, i32 symbol_size,
                    char* comment, i32 comment_size)
{
    // Symbols of another path are those of its first program.
    const PmcGuard guard = reading(PMC_SYMBOLS, 0).in(pmc_scope_on(record, pmc_address_path(address)));
    std::byte answer[PMC_SCRATCH_SIZE];
    const PmcReply reply =
        pmc_run_up_to(record, {.code = 0x2E, .guard = guard, .params = {SCOPE, address, whole_byte}}, answer);
    if (reply != RC_OK) return reply;
    PmcAnswered texts(std::span(answer, reply.length));
    texts.take_text(symbol_size < 0 ? nullptr : symbol, symbol_size);
    texts.take_text(comment_size < 0 ? nullptr : comment, comment_size);
    return RC_OK;
}

i16 pmc_read_symbol_comment(HandleRecord& record, const PmcSymbolCommentQuery& query, i32 symbol_size,
                            i32 comment_size, char* symbol, char* comment)
{
    pmc_enter(record);
    if (symbol_size < 0 || comment_size < 0) return RC_LENGTH;
    const u32 selection[] = {query.value4, query.value5, query.value6};
    std::byte answer[PMC_SCRATCH_SIZE];
    const PmcReply reply = pmc_run_up_to(
        record,
        {.code = 0xCD,
         .params = {pmc_scope(query.path, query.program), query.value1, query.value2, query.value3},
         .data = Input(selection)},
        answer);
    if (reply != RC_OK) return reply;
    if (reply.length < 2) return RC_SYSTEM;
    PmcAnswered texts(std::span(answer, reply.length));
    texts.take_text(symbol_size ? symbol : nullptr, symbol_size);
    texts.take_text(comment_size ? comment : nullptr, comment_size);
    return RC_OK;
}

} // namespace kalep

using namespace kalep;

// ---- Of an address -----------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_symcmt_bit(u16 handle, u32 address, char* symbol, i32 symbol_size,
                                               char* comment, i32 comment_size)
{
    return framed<pmc_read_symbol>(handle, address, 0u, Optional{symbol}, symbol_size, Optional{comment},
                                   comment_size);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_symcmt_byte(u16 handle, u32 address, char* symbol, i32 symbol_size,
                                                char* comment, i32 comment_size)
{
    return framed<pmc_read_symbol>(handle, address, 1u, Optional{symbol}, symbol_size, Optional{comment},
                                   comment_size);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_symbol_comment(u16 handle, const PmcSymbolCommentQuery* query,
                                                   i32 symbol_size, i32 comment_size, char* symbol,
                                                   char* comment)
{
    return framed(handle, {query}, [&](HandleRecord& record) {
        PmcSymbolCommentQuery of_first_program = *query;
        of_first_program.program = 0;
        return pmc_read_symbol_comment(record, of_first_program, symbol_size, comment_size, symbol, comment);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_symbol_comment2(u16 handle, const PmcSymbolCommentQuery* query,
                                                    i32 symbol_size, i32 comment_size, char* symbol,
                                                    char* comment)
{
    return framed(handle, {query}, [&](HandleRecord& record) {
        return pmc_read_symbol_comment(record, *query, symbol_size, comment_size, symbol, comment);
    });
}

// ---- The whole table ---------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_symcmt_entry_count(u16 handle, u32 object, u32* count)
{
    return pmc_framed(handle, {.code = 0x2F,
                               .guard = reading(PMC_SYMBOLS, object),
                               .params = {SCOPE, PERMISSION},
                               .answer = count});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_symcmt_data_size(u16 handle, u32 object, u32* size1, u32* size2)
{
    return pmc_framed_numbers(
        handle, {.code = 0x30, .guard = reading(PMC_SYMBOLS, object), .params = {SCOPE, PERMISSION}},
        {size1, size2});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_symcmt_remain_memory(u16 handle, u32 object, u32* size)
{
    return pmc_framed(
        handle,
        {.code = 0x31, .guard = reading(PMC_SYMBOLS, object), .params = {SCOPE, PERMISSION}, .answer = size});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_symcmt_maximum_size(u16 handle, u32* size1, u32* size2)
{
    return pmc_framed_numbers(handle, {.code = 0x32, .guard = SELECTED_SCOPE, .params = {SCOPE}},
                              {size1, size2});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_symbol_object_version(u16 handle, u32 object, u32* version)
{
    return pmc_framed(handle, {.code = 0x8A,
                               .guard = reading(PMC_SYMBOLS, object),
                               .params = {SCOPE, PERMISSION},
                               .answer = version});
}

// ---- Sets of comments --------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_available_comment_set(u16 handle, u32 object, u32* sets)
{
    return pmc_framed(handle, {.code = 0x33,
                               .guard = reading_selected(PMC_SYMBOLS, object, PmcGuard::told_once),
                               .params = {SCOPE, PERMISSION},
                               .answer = sets});
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_comment_set(u16 handle, u32 object, u32 value1, u32 value2, u32* set)
{
    return pmc_framed(handle, {.code = 0x34,
                               .guard = reading_selected(PMC_SYMBOLS, object, PmcGuard::told_once),
                               .params = {SCOPE, PERMISSION, value1, value2},
                               .answer = set});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_current_comment(u16 handle, u32 object, u32* set)
{
    return pmc_framed(handle,
                      {.code = 0x9F,
                       .guard = reading_selected(PMC_SYMBOLS, object, PmcGuard::told_once).only_before(),
                       .params = {SCOPE, PERMISSION},
                       .answer = set});
}

// ---- Entries -----------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_read_symcmt_entry(u16 handle, u32 object, u32 position,
                                                  PmcSymcmtEntry* symcmt)
{
    return framed(handle, {symcmt}, [&](HandleRecord& record) -> i16 {
        std::byte bytes[PMC_SCRATCH_SIZE];
        const PmcReply reply = pmc_run_up_to(
            record,
            {.code = 0x35, .guard = reading(PMC_SYMBOLS, object), .params = {SCOPE, PERMISSION, position}},
            bytes);
        if (reply != RC_OK) return reply;
        PmcAnswered answer(std::span(bytes, reply.length));
        symcmt->address = answer.take<u32>();
        symcmt->kind = answer.take<u16>();
        answer.take<u16>();
        answer.take_text(symcmt->symbol);
        for (i32 i = 0; i < symcmt->comment_count; ++i) answer.take_text(symcmt->comments[i]);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_symcmt_entry(u16 handle, u32 object, u32 position,
                                                   const PmcSymcmtEntry* symcmt, u8 mode)
{
    return framed(handle, {symcmt}, [&](HandleRecord& record) -> i16 {
        const PmcEntry entry(record, editing(PMC_SYMBOLS, object));
        if (entry.refused()) return entry.refused();
        if (symcmt->kind > 1) {
            record.pmc_handle_area->detail1 = 1;
            return RC_DATA;
        }
        PmcMessage message;
        message << symcmt->address;
        u32 flags = symcmt->kind | (mode == 1) << 4;
        if (symcmt->symbol) {
            message << Text(symcmt->symbol);
            flags |= SYMBOL_TEXT;
        }
        for (i32 i = 0; i < symcmt->comment_count; ++i) {
            if (!symcmt->comments[i]) continue;
            if (i >= COMMENT_TEXTS) return RC_DATA;
            message << Text(symcmt->comments[i]);
            flags |= comment_text(i);
        }
        if (message.fault()) return message.fault();
        return pmc_ask(
            record,
            {.code = 0x36, .params = {entry.scope, entry.permission, position, flags}, .data = message});
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_symcmt_entry_position(u16 handle, u32 object, u32 value1, i8 value2,
                                                             u32* position, u8* flag)
{
    return pmc_framed_search(handle,
                             {.code = 0x37,
                              .guard = searching(PMC_SYMBOLS, object, PmcGuard::not_told),
                              .params = {SCOPE, PERMISSION, value1, value2}},
                             position, flag);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_symcmt_entry_by_symbol(u16 handle, u32 object, const char* symbol,
                                                              u32* position)
{
    return pmc_framed(handle, {.code = 0x39,
                               .guard = searching(PMC_SYMBOLS, object, PmcGuard::not_told),
                               .params = {SCOPE, PERMISSION, 1},
                               .data = symbol,
                               .answer = position});
}

namespace
{

constexpr i32 ALL_ENTRIES = -1;

i16 delete_entries(u16 handle, u32 object, i32 position)
{
    return pmc_framed(
        handle,
        {.code = 0x38, .guard = editing(PMC_SYMBOLS, object), .params = {SCOPE, PERMISSION, position}});
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_delete_symcmt_entry(u16 handle, u32 object, i32 position)
{
    return position < 0 ? pmc_framed_result(handle, RC_NUMBER) : delete_entries(handle, object, position);
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_all_symcmt_data(u16 handle, u32 object)
{
    return delete_entries(handle, object, ALL_ENTRIES);
}
