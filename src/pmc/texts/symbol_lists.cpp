// Many symbols and comments at once.
#include <kalep/pmc_texts.h>

#include <algorithm>

#include "pmc/guarded.h"
#include "pmc/messages.h"

using namespace kalep;

namespace
{

// The bytes of a key, then its text.
void add_key(PmcMessage& message, const PmcTextKey* key)
{
    constexpr PmcTextKey NONE{};
    const PmcTextKey& added = key ? *key : NONE;
    message << added.bytes << u16{} << Text(added.text);
}

constexpr u32 BY_TEXT = 2; // the mode of a search key

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_get_all_associated_symbols(u16 handle, u32 address, char** symbols, i32 size)
{
    return framed(handle, {symbols}, [&](HandleRecord& record) -> i16 {
        PmcEntry entry(record, reading(PMC_SYMBOLS, 0));
        if (entry.refused()) return entry.refused();
        std::byte bytes[PMC_SCRATCH_SIZE];
        const PmcReply reply = pmc_ask_up_to(record, {.code = 0x3A, .params = {entry.scope, address}}, bytes);
        if (reply != RC_OK) return reply;
        PmcAnswered answer(std::span(bytes, reply.length));
        for (char* symbol : std::span(symbols, 9)) answer.take_text(symbol, size);
        return entry.leave(RC_OK);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_multiple_symcmts(u16 handle, u32 object,
                                                     const PmcMultipleRequest* request,
                                                     PmcMultipleSymcmts* found)
{
    constexpr u32 IN_ANSWER = 384;
    return framed(handle, {request, found}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        const u32 wanted = std::exchange(found->count, 0);
        PmcSearchKey* const key = request->key;
        if (!key || !found->items) return RC_DATA;
        PmcEntry entry(record, reading(PMC_SYMBOLS, object));
        if (entry.refused()) return entry.refused();
        const u64 bytes_of_one = u64{found->symbol_size} + found->comment_size + 16;
        if (bytes_of_one > IN_ANSWER) return RC_LENGTH;

        for (u32 came = 1; came > 0 && found->count < wanted;) {
            PmcMessage message;
            message << key->mode << key->words << key->position << request->words;
            message << found->symbol_size << found->comment_size << found->word;
            add_key(message, request->text);
            const bool by_text = key->mode == BY_TEXT;
            message << (by_text ? Text(reinterpret_cast<const char*>(std::uintptr_t{key->position}))
                                : Text());
            if (message.fault()) return message.fault();

            const u32 n = std::min<u32>(wanted - found->count, IN_ANSWER / bytes_of_one);
            std::byte bytes[PMC_SCRATCH_SIZE];
            const PmcReply reply = pmc_ask_up_to(
                record, {.code = 0x85, .params = {entry.scope, entry.permission, n}, .data = message}, bytes);
            if (reply != RC_OK) return reply;
            PmcAnswered answer(std::span(bytes, reply.length));
            for (came = 0; answer.left() >= sizeof found->items->words && found->count < wanted; ++came) {
                PmcSymcmtItem& item = found->items[found->count++];
                for (u32& word : item.words) word = answer.take<u32>();
                answer.take_text(item.symbol, static_cast<i32>(found->symbol_size));
                answer.take_text(item.comment, static_cast<i32>(found->comment_size));
                const bool backwards = request->words[3] & 1;
                *key = {1, {key->words[0], key->words[1]}, backwards ? item.words[0] - 1 : item.words[0] + 1};
            }
        }
        return entry.leave(RC_OK);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_all_associated_symcmts(u16 handle, u32 object, u32 value1, u32 value2,
                                                           const PmcTextKey* key, PmcAssocSymcmts* found)
{
    return framed(handle, {found}, [&](HandleRecord& record) -> i16 {
        PmcEntry entry(record, reading(PMC_SYMBOLS, object));
        if (entry.refused()) return entry.refused();
        // First those of the address, then those of its bits.
        for (i32 next = -1; next < 8;) {
            PmcMessage message;
            message << found->symbol_size << found->comment_size << found->value1 << next << found->value2;
            add_key(message, key);
            if (message.fault()) return message.fault();
            std::byte bytes[PMC_SCRATCH_SIZE];
            const PmcReply reply = pmc_ask_up_to(
                record,
                {.code = 0x86, .params = {entry.scope, entry.permission, value1, value2}, .data = message},
                bytes);
            if (reply != RC_OK) return reply;
            PmcAnswered answer(std::span(bytes, reply.length));
            const u32 head = answer.take<u32>();
            u32 bits[8];
            for (u32& bit : bits) bit = answer.take<u32>();
            const u32 tail[] = {answer.take<u32>(), answer.take<u32>()};
            if (answer.left() == 0) return RC_NOT_READY;
            for (; answer.left() > 0 && next < 8; ++next) {
                if (next < 0) {
                    found->head = head;
                    std::ranges::copy(tail, found->tail);
                } else
                    found->bits[next] = bits[next];
                answer.take_text(next < 0 ? found->symbol : found->bit_symbols[next], found->symbol_size);
                answer.take_text(next < 0 ? found->comment : found->bit_comments[next], found->comment_size);
            }
        }
        return entry.leave(RC_OK);
    });
}
