// Searching the sequence program and the texts of the PMC. The caller keeps the place where the next call
// goes on.
#include <kalep/pmc_texts.h>

#include <algorithm>
#include <bit>

#include "pmc/guarded.h"

using namespace kalep;

namespace
{

// ---- In one table ------------------------------------------------------------------------------------

i16 search(HandleRecord& record, PmcGuarded command, PmcSearchPosition* position)
{
    PmcSearchPosition found;
    command.answer = &found;
    const i16 result = pmc_run(record, command);
    if (result == RC_OK) *position = found;
    return result;
}

i16 search_ladder(u16 handle, const PmcGuarded& command, PmcSearchPosition* position)
{
    return framed(handle, {position},
                  [&](HandleRecord& record) { return search(record, command, position); });
}

i16 search_text(u16 handle, const PmcGuarded& command, const char* text, PmcSearchPosition* position)
{
    return framed(handle, {position}, [&](HandleRecord& record) {
        PmcMessage message;
        message << *position;
        if (text) message << Text(text);
        PmcGuarded with_text = command;
        with_text.data = message;
        with_text.wrong = message.fault();
        return search(record, with_text, position);
    });
}

// ---- In the symbols of several programs --------------------------------------------------------------

// Programs have numbers, which callers name; elsewhere they are named by their place.
constexpr u32 NO_PROGRAM = 0xFFFF;

u32 place_of_program(const HandleRecord& record, u32 path, u32 number)
{
    const PmcNodeWorkArea& node = *record.pmc_handle_area->node;
    for (u32 place = 0;; ++place) {
        const PmcProgramRecord* program = pmc_program_record(node, path, place);
        if (!program) return NO_PROGRAM;
        if (program->number == number) return place;
    }
}

struct SymbolText {
    const char* text;
    u32 value;
    const PmcTextKey* key;
    const u8* bytes;
    i16 count;
};

void put(PmcMessage& message, const PmcSymbolSearch& search, const SymbolText& wanted)
{
    const PmcTextKey key = wanted.key ? *wanted.key : PmcTextKey{};
    message << search << wanted.value << key.bytes << u16{} << Text(wanted.text) << Text(key.text);
    for (i32 i = 0; wanted.bytes && i < wanted.count; ++i) message << wanted.bytes[i];
    message << u8{};
}

// An object is for all symbols, or for those of one program: then only its path can be searched.
i16 look_at_symbols(HandleRecord& record, u32 object, bool& all)
{
    const PmcHeld held = pmc_check_held(record, object, PmcAccess::any);
    all = held.kind == PMC_ALL_SYMBOLS;
    return held.verdict == PmcVerdict::busy ? RC_BUSY : RC_OK;
}

i16 search_symbols(HandleRecord& record, u32 object, const SymbolText& wanted, PmcSymbolSearch* search)
{
    bool all;
    if (i16 busy = look_at_symbols(record, object, all)) return busy;
    PmcEntry entry(record, searching(all ? PMC_ALL_SYMBOLS : PMC_SYMBOLS, object));
    if (!all && entry.path() != search->current) return RC_DATA;
    if (entry.refused()) return entry.refused();
    const i32 paths[] = {i32(search->first), i32(search->current), i32(search->last),
                         record.pmc_handle_area->node->path_count - 1};
    if (!std::ranges::is_sorted(paths)) return RC_DATA;
    if (Text(wanted.text).empty()) return RC_NUMBER;
    PmcMessage message;
    put(message, *search, wanted);
    if (message.fault()) return message.fault();
    PmcSymbolSearch found;
    if (i16 failed = pmc_ask(
            record, {.code = 0x87, .params = {entry.path(), entry.permission, wanted.count}, .data = message},
            found))
        return failed;
    *search = found;
    return entry.leave(RC_OK);
}

// ---- A search that the PMC makes by itself -----------------------------------------------------------

constexpr PmcGuard searching_task(u32 task)
{
    return running(PMC_SYMBOL_SEARCH, task);
}

i16 start_search(HandleRecord& record, u32 task, u32 object, const SymbolText& wanted,
                 const PmcSymbolSearch* search)
{
    const PmcEntry worker(record, searching_task(task));
    if (worker.refused()) return worker.refused();
    bool all;
    if (i16 busy = look_at_symbols(record, object, all)) return busy;
    const PmcEntry entry(record, searching(all ? PMC_ALL_SYMBOLS : PMC_SYMBOLS, object));
    const u32 path = search->current & 0xFFFF;
    if (!all && entry.path() != path) return RC_DATA;
    if (entry.refused()) return entry.refused();
    // By path, and by program number within a path.
    const u32 programs[] = {std::rotl(search->first, 16), std::rotl(search->current, 16),
                            std::rotl(search->last, 16)};
    if (!std::ranges::is_sorted(programs)) return RC_DATA;
    if (place_of_program(record, path, search->current >> 16) == NO_PROGRAM) return RC_DATA;
    if (Text(wanted.text).empty()) return RC_NUMBER;
    PmcMessage message;
    put(message, *search, wanted);
    if (message.fault()) return message.fault();
    const PmcScope scope = all ? pmc_current_scope(record) : entry.scope;
    return pmc_ask(record, {.code = 0x9B,
                            .params = {scope, worker.permission, entry.permission, wanted.count},
                            .data = message});
}

i16 take_results(HandleRecord& record, u32 task, PmcSymbolsFound* found)
{
    const PmcEntry entry(record, searching_task(task));
    if (entry.refused()) return entry.refused();
    if (found->count > 0 && !found->symbols) return RC_DATA;
    std::byte bytes[PMC_SCRATCH_SIZE];
    const PmcReply reply =
        pmc_ask_up_to(record, {.code = 0x9D, .params = {entry.scope, entry.permission, found->count}}, bytes);
    if (reply != RC_OK) return reply;
    if (reply.length < 4) return RC_SYSTEM;
    PmcAnswered answer(std::span(bytes, reply.length));
    answer.take<u32>();
    const u32 room = found->count;
    found->count = 0;
    while (found->count < room && answer.left() >= sizeof(PmcSymbolFound))
        found->symbols[found->count++] = answer.take<PmcSymbolFound>();
    return answer.left() ? i16{RC_NOT_READY} : i16{RC_OK};
}

// ---- In several programs -----------------------------------------------------------------------------

i16 search_ladders(HandleRecord& record, u32 object, i32 mode, PmcMultiLadderSearch* search, u8* found)
{
    const bool by_text = mode == 4 || mode == 5;
    const u32 path = search->program & 0xFFFF;
    PmcMultiLadderSearch request = *search;
    request.program = pmc_scope(path, place_of_program(record, path, search->program >> 16));
    const PmcEntry entry(record, SELECTED_SCOPE.in(request.program));
    if (entry.refused()) return entry.refused();
    if (by_text && !search->text) {
        record.pmc_handle_area->detail1 = 1;
        return RC_DATA;
    }
    PmcMessage message;
    message << request;
    if (by_text) message << Text(search->text);
    if (message.fault()) return message.fault();
    const PmcHeld held = pmc_check_held(record, object, PmcAccess::any);
    if (held.verdict == PmcVerdict::busy) return RC_BUSY;
    struct {
        PmcMultiLadderSearch search;
        u8 found;
    } answer;
    static_assert(sizeof answer == 32);
    if (i16 failed = pmc_ask(
            record, {.code = 0xD0, .params = {entry.scope, held.permission, mode}, .data = message}, answer))
        return failed;
    const u32 found_in = answer.search.program;
    if (const auto* program =
            pmc_program_record(*record.pmc_handle_area->node, found_in & 0xFFFF, found_in >> 16))
        search->program = pmc_scope(found_in & 0xFFFF, program->number);
    std::ranges::copy(answer.search.words, search->words);
    *found = answer.found;
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_search_ladder_address(u16 handle, u32 object, u32 value1, i8 value2,
                                                      PmcSearchPosition* position)
{
    return search_ladder(handle,
                         {.code = 0x46,
                          .guard = searching(PMC_SEQUENCE_PROGRAM, object),
                          .params = {SCOPE, PERMISSION, value1, value2},
                          .data = position},
                         position);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_ladder_function(u16 handle, u32 object, u32 value,
                                                       PmcSearchPosition* position)
{
    return search_ladder(handle,
                         {.code = 0x47,
                          .guard = searching(PMC_SEQUENCE_PROGRAM, object),
                          .params = {SCOPE, PERMISSION, value},
                          .data = position},
                         position);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_symcmt_string(u16 handle, u32 object, const char* text,
                                                     PmcSearchPosition* position)
{
    return search_text(handle,
                       {.code = 0x48, .guard = searching(PMC_SYMBOLS, object), .params = {SCOPE, PERMISSION}},
                       text, position);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_message_string(u16 handle, u32 object, const char* text,
                                                      PmcSearchPosition* position)
{
    return search_text(handle,
                       {.code = 0x49, .guard = searching(PMC_MESSAGES, object), .params = {PATH, PERMISSION}},
                       text, position);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_scoped_symcmt_string(u16 handle, u32 object, const char* text,
                                                            u32 value, PmcSearchPosition* position)
{
    return search_text(
        handle, {.code = 0x98, .guard = searching(PMC_SYMBOLS, object), .params = {SCOPE, PERMISSION, value}},
        text, position);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_symbol_string(u16 handle, u32 object, const char* text, u32 value,
                                                     const PmcTextKey* key, const u8* bytes, i16 count,
                                                     PmcSymbolSearch* search)
{
    return framed(handle, {search}, [&](HandleRecord& record) {
        return search_symbols(record, object, {text, value, key, bytes, count}, search);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_multi_ladder(u16 handle, u32 object, i32 mode,
                                                    PmcMultiLadderSearch* search, u8* found)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        return search && found ? search_ladders(record, object, mode, search, found) : i16{RC_PMC_CODE_18};
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_search_symbol(u16 handle, u32 task, u32 object, const char* text,
                                                    u32 value, const PmcTextKey* key, const u8* bytes,
                                                    i16 count, const PmcSymbolSearch* search)
{
    return framed(handle, {search}, [&](HandleRecord& record) {
        return start_search(record, task, object, {text, value, key, bytes, count}, search);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_search_symbol_status(u16 handle, u32 task, PmcSymbolSearchStatus* status)
{
    return pmc_framed(
        handle,
        {.code = 0x9C, .guard = searching_task(task), .params = {PATH, PERMISSION}, .answer = status});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_search_symbol_result(u16 handle, u32 task, PmcSymbolsFound* found)
{
    return framed<take_results>(handle, task, found);
}

KALEP_EXPORT i16 KALEP_CALL pmc_end_search_symbol(u16 handle, u32 task)
{
    return pmc_framed(handle, {.code = 0x9E, .guard = searching_task(task), .params = {PATH, PERMISSION}});
}
