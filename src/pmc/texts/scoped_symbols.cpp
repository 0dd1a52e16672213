// Symbols and comments that hold in a part of a program only.
#include <kalep/pmc_texts.h>

#include <algorithm>
#include <cstring>

#include "pmc/texts/texts.h"

using namespace kalep;

namespace
{

constexpr PmcGuard reading_symbols(u32 object)
{
    return reading_selected(PMC_SYMBOLS, object, PmcGuard::told_once);
}

// ---- Reading all texts -------------------------------------------------------------------------------

// What doesn't find room in an answer comes with the next one.
i16 read_texts(HandleRecord& record, u16 code, u32 object, u32 value1, u32 value2,
               std::initializer_list<u32> values, PmcScopedSymcmt* symcmt)
{
    PmcEntry entry(record, reading_symbols(object));
    const i32 comments = std::min<i32>(symcmt->comment_count, COMMENT_TEXTS);
    if (symcmt->symbol) *symcmt->symbol = '\0';
    for (i32 i = 0; i < symcmt->comment_count; ++i)
        if (symcmt->comments[i]) *symcmt->comments[i] = '\0';
    if (entry.refused()) return entry.refused();
    for (u32 wanted = ~0u;;) {
        PmcMessage message;
        message << wanted;
        for (const u32 value : values) message << value;
        std::byte bytes[PMC_SCRATCH_SIZE];
        const PmcReply reply = pmc_ask_up_to(
            record,
            {.code = code, .params = {entry.scope, entry.permission, value1, value2}, .data = message},
            bytes);
        if (reply != RC_OK) return reply;
        if (reply.length < 24) return RC_SYSTEM;
        PmcAnswered answer(std::span(bytes, reply.length));
        for (u32& word : symcmt->words) word = answer.take<u32>();
        const u32 included = answer.take<u32>(), available = answer.take<u32>();
        symcmt->byte = static_cast<u8>(answer.take<u32>());
        if (included & SYMBOL_TEXT) answer.take_text(symcmt->symbol);
        for (i32 i = 0; i < comments; ++i)
            if (included & comment_text(i)) answer.take_text(symcmt->comments[i]);
        const bool nothing_new = !(included & wanted);
        wanted &= ~included;
        if (!(available & wanted & ANY_TEXT)) return entry.leave(RC_OK);
        if (nothing_new) return RC_NOT_READY; // the others would never come
    }
}

// ---- Writing all texts -------------------------------------------------------------------------------

struct TextHeader {
    u32 words[3];
    u32 byte;
    u32 flags;
};
constexpr u32 TEXT_ROOM = PMC_SCRATCH_SIZE - sizeof(TextHeader);
constexpr u32 FIRST_MESSAGE = 0x10, CONTINUATION = 0x20; // flags

u32 text_bytes(const char* text)
{
    return text ? std::strlen(text) + 1 : 0;
}

// No text is cut, so that none may be longer than a message.
i16 check_texts(const PmcScopedSymcmt& symcmt)
{
    u32 longest = text_bytes(symcmt.symbol);
    for (i32 i = 0; i < symcmt.comment_count; ++i) {
        if (symcmt.comments[i] && i >= COMMENT_TEXTS) return RC_DATA;
        longest = std::max(longest, text_bytes(symcmt.comments[i]));
    }
    return longest > TEXT_ROOM ? RC_SYSTEM : RC_OK;
}

// Calls send(message) with as many texts as find room, until all are sent.
template <typename Send>
i16 send_texts(const PmcScopedSymcmt& symcmt, bool marks_first, Send send)
{
    bool first = true;
    for (i32 next = 0; first || next < symcmt.comment_count; first = false) {
        u32 left = TEXT_ROOM;
        const auto fits = [&](const char* text) {
            const u32 bytes = text_bytes(text);
            if (bytes > left) return false;
            left -= bytes;
            return true;
        };
        const bool has_symbol = first && symcmt.symbol && fits(symcmt.symbol);
        i32 end = next;
        u32 flags = !first ? CONTINUATION : marks_first ? FIRST_MESSAGE : 0;
        if (has_symbol) flags |= SYMBOL_TEXT;
        for (; end < symcmt.comment_count && fits(symcmt.comments[end]); ++end)
            if (symcmt.comments[end]) flags |= comment_text(end);

        PmcMessage message;
        message << TextHeader{{symcmt.words[0], symcmt.words[1], symcmt.words[2]}, symcmt.byte, flags};
        if (has_symbol) message << Text(symcmt.symbol);
        for (; next < end; ++next)
            if (symcmt.comments[next]) message << Text(symcmt.comments[next]);
        if (i16 failed = send(message)) return failed;
    }
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_get_scoped_symcmt(u16 handle, u32 object, u32* value1, u32 address,
                                                  u32* value2, u32 value3, char* symbol, i32 symbol_size,
                                                  char* comment, i32 comment_size, u32 value4)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!value1 || !value2) return RC_ATTRIBUTE;
        PmcEntry entry(record, reading_symbols(object).in(pmc_scope_on(record, pmc_address_path(address))));
        if (entry.refused()) return entry.refused();
        const u32 request[] = {2, *value1, *value2, value3};
        std::byte bytes[PMC_SCRATCH_SIZE];
        const PmcReply reply = pmc_ask_up_to(
            record,
            {.code = 0x8B, .params = {entry.scope, entry.permission, address, value4}, .data = request},
            bytes);
        if (reply != RC_OK) return reply;
        if (reply.length < 8) return RC_SYSTEM;
        PmcAnswered answer(std::span(bytes, reply.length));
        *value1 = answer.take<u32>();
        *value2 = answer.take<u32>();
        answer.take_text(symbol_size < 0 ? nullptr : symbol, symbol_size);
        answer.take_text(comment_size < 0 ? nullptr : comment, comment_size);
        return entry.leave(RC_OK);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_scoped_symcmt_by_address(u16 handle, u32 object, u32 value1,
                                                                u32 value2, u32 value3, u32 value4,
                                                                u32 value5, u32* answer, u8* flag)
{
    const u32 request[] = {value1, value2, value4, value5};
    return pmc_framed_search(handle,
                             {.code = 0x8C,
                              .guard = reading_symbols(object),
                              .params = {SCOPE, PERMISSION, value3},
                              .data = Input(request)},
                             answer, flag);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_scoped_symcmt_by_symbol(u16 handle, u32 object, u32 value1, u32 value2,
                                                               const char* symbol, u32 value3, u32* value4,
                                                               u8* flag)
{
    PmcMessage message;
    message << value1 << value2 << value3 << Text(symbol);
    return pmc_framed_search(handle,
                             {.code = 0x8D,
                              .guard = reading_symbols(object),
                              .params = {SCOPE, PERMISSION, value4 ? *value4 : 0},
                              .data = message,
                              .wrong = message.fault()},
                             value4, flag);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_scoped_symcmt(u16 handle, u32 object, u32 value1, u32 value2,
                                                   PmcScopedSymcmt* symcmt)
{
    return framed(handle, {symcmt}, [&](HandleRecord& record) {
        return read_texts(record, 0x8E, object, value1, value2, {}, symcmt);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_scoped_symcmt_ext(u16 handle, u32 object, u32 value1, u32 value2,
                                                       u32 value3, PmcScopedSymcmt* symcmt)
{
    return framed(handle, {symcmt}, [&](HandleRecord& record) {
        return read_texts(record, 0xD1, object, value1, value2, {value3}, symcmt);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_scoped_symcmt(u16 handle, u32 object, u32 value1, u32 value2,
                                                    const PmcScopedSymcmt* symcmt, u8 mode)
{
    return framed(handle, {symcmt}, [&](HandleRecord& record) -> i16 {
        const PmcEntry entry(record, editing(PMC_SYMBOLS, object));
        if (entry.refused()) return entry.refused();
        if (i16 wrong = check_texts(*symcmt)) return wrong;
        return send_texts(*symcmt, mode != 0, [&](const PmcMessage& message) {
            return pmc_ask(
                record,
                {.code = 0x8F, .params = {entry.scope, entry.permission, value1, value2}, .data = message});
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_change_scoped_symcmt(u16 handle, u32 object, u32 value1, u32* value2,
                                                     const PmcScopedSymcmt* symcmt)
{
    return framed(handle, {value2, symcmt}, [&](HandleRecord& record) -> i16 {
        const PmcEntry entry(record, editing(PMC_SYMBOLS, object));
        if (entry.refused()) return entry.refused();
        if (i16 wrong = check_texts(*symcmt)) return wrong;
        return send_texts(*symcmt, true, [&](const PmcMessage& message) {
            return pmc_ask(
                record,
                {.code = 0x99, .params = {entry.scope, entry.permission, value1, *value2}, .data = message},
                *value2);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_scoped_symcmt(u16 handle, u32 object, u32 value1, u32 value2)
{
    return pmc_framed(
        handle,
        {.code = 0x90, .guard = editing(PMC_SYMBOLS, object), .params = {SCOPE, PERMISSION, value1, value2}});
}
