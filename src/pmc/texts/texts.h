// What the messages of symbols and comments have in common.
#pragma once

#include <kalep/pmc_texts.h>

#include "pmc/guarded.h"
#include "pmc/signals/addresses.h"

namespace kalep
{

// Which texts a message has: each has a bit in its flags.
inline constexpr u32 SYMBOL_TEXT = 0x100, ANY_TEXT = 0xFFFFF100;
inline constexpr i32 COMMENT_TEXTS = 20;
constexpr u32 comment_text(i32 slot)
{
    return 0x1000u << slot;
}

// A search answers a number and a byte.
inline i16 pmc_framed_search(u16 handle, const PmcGuarded& command, u32* number, u8* flag)
{
    u32 answer = 0;
    const i16 result = pmc_framed_numbers(handle, command, {number, flag ? &answer : nullptr});
    if (result == RC_OK) *flag = static_cast<u8>(answer);
    return result;
}

// ---- Texts that remote clients read, too (kalep/pmc_texts.h) -----------------------------------------

i16 pmc_read_symbol(HandleRecord& record, PmcAddress address, u32 whole_byte, char* symbol, i32 symbol_size,
                    char* comment, i32 comment_size);
i16 pmc_read_symbol_comment(HandleRecord& record, const PmcSymbolCommentQuery& query, i32 symbol_size,
                            i32 comment_size, char* symbol, char* comment);
// `value1` and `value2` may be null.
i16 pmc_read_title_of_messages(HandleRecord& record, u32 object, char* title, i32 size, u32* value1,
                               u32* value2, u32 value3);

} // namespace kalep
