/*
 * Runs PMC commands behind a guard. A PmcEntry checks the handle's path, scope and object and
 * keeps the scope and permission it found; pmc_run_up_to puts these into the command's parameters,
 * sends it and lets the entry judge the result by leave(). The other run functions add rules for
 * the answer's length, and the framed ones start from a handle and check for null pointers first.
 */
#include "pmc/guarded.h"

#include <algorithm>

#include "core/handle_record.h"

namespace kalep
{

// ---- Guards ------------------------------------------------------------------------------------------

PmcEntry::PmcEntry(HandleRecord& record, const PmcGuard& guard) : record_(record), guard_(guard)
{
    const bool has_path = pmc_enter(record) != nullptr;
    scope = guard.place.value_or(pmc_current_scope(record));
    // look() reads guard_ and scope, so both must be set before it runs.
    refused_ = guard.rule == PmcGuard::path && !has_path ? i16{RC_NOT_AVAILABLE} : look();
}

i16 PmcEntry::look()
{
    const PmcNodeWorkArea& node = *record_.pmc_handle_area->node;
    // Guards that need an object leave this check to the end of look(), so there a refusal of the
    // object comes first.
    if (guard_.place && !guard_.needed && path() >= node.path_count) return RC_NOT_AVAILABLE;
    if (guard_.object || guard_.needed) {
        if (i16 refused = look_at_object()) return refused;
    } else if (guard_.rule == PmcGuard::read) {
        scope = pmc_scope_of(guard_.kind, scope);
        // Without an object, the change counter is remembered here for leave() to compare.
        if (i16 failed = pmc_read_object_status(record_, scope, guard_.kind, counter_)) return failed;
    }
    // Only now, as the object had to be checked against its own scope before the command's scope
    // replaces it.
    if (guard_.sends_selected) scope = pmc_current_scope(record_);
    const bool by_program =
        guard_.rule == PmcGuard::scope || guard_.sends_selected || pmc_is_of_program(guard_.kind);
    const bool exists = by_program ? pmc_scope_valid(record_, scope) : path() < node.path_count;
    return exists ? RC_OK : RC_NOT_AVAILABLE;
}

i16 PmcEntry::look_at_object()
{
    // Indexed by Rule, so a new or moved rule must change this table too.
    constexpr PmcAccess ACCESS[] = {PmcAccess::any,   PmcAccess::any,  PmcAccess::any, PmcAccess::read,
                                    PmcAccess::write, PmcAccess::task, PmcAccess::any}; // as in Rule
    const PmcAccess access = ACCESS[guard_.rule];
    PmcHeld held = pmc_check_held(record_, guard_.object, PmcAccess::any);
    // The first look finds the object's own scope; the second checks access and kind. Unless
    // selected is set, it is given that own scope instead of the guard's.
    if (access != PmcAccess::any && held.verdict != PmcVerdict::busy)
        held =
            pmc_check_held(record_, guard_.object, access, guard_.kind, guard_.selected ? scope : held.scope);
    if (held.verdict == PmcVerdict::busy) return RC_BUSY;
    scope = held.scope;
    permission = held.permission;
    if (guard_.rule == PmcGuard::follow) return RC_OK;
    if (guard_.rule == PmcGuard::known && !permission) return RC_PMC_CODE_19;
    // With told_once only the verdict changed keeps its own result; with not_told each failure
    // past this point becomes RC_PMC_CODE_19. RC_BUSY has already returned above.
    const bool told = guard_.changes == PmcGuard::told ||
                      (guard_.changes == PmcGuard::told_once && held.verdict == PmcVerdict::changed);
    const i16 result = pmc_object_check_result(held.verdict);
    return result != RC_OK && !told ? i16{RC_PMC_CODE_19} : result;
}

i16 PmcEntry::leave(i16 result)
{
    // An earlier failure is kept and not covered by a later change.
    if (result != RC_OK || guard_.rule != PmcGuard::read || !guard_.looks_again) return result;
    if (guard_.object)
        return pmc_object_check_result(pmc_check_held(record_, guard_.object, PmcAccess::read).verdict);
    u16 counter;
    // With sends_selected, look() has put the selected scope back after mapping it, so it is
    // mapped again.
    const PmcScope looked_at = pmc_scope_of(guard_.kind, scope);
    if (i16 failed = pmc_read_object_status(record_, looked_at, guard_.kind, counter)) return failed;
    return counter == counter_ ? RC_OK : RC_REJECTED;
}

// ---- Commands ----------------------------------------------------------------------------------------

PmcReply pmc_run_up_to(HandleRecord& record, const PmcGuarded& guarded, Output room)
{
    PmcEntry entry(record, guarded.guard);
    if (entry.refused()) return {entry.refused()};
    // Comes after the guard, whose refusal takes precedence over wrong arguments.
    if (guarded.wrong) return {guarded.wrong};
    // In the order of PmcFromGuard, whose values are the indices: SCOPE is 0, PATH 1, PERMISSION
    // 2.
    const u32 from_guard[] = {entry.scope, entry.path(), entry.permission};
    PmcCommand command{.code = guarded.code, .data = guarded.data.input};
    std::ranges::transform(guarded.params, command.params, [&](const PmcParam& param) {
        return param.from_guard < 0 ? param.value : Argument(from_guard[param.from_guard]);
    });
    PmcReply reply = pmc_ask_up_to(record, command, room);
    // A good reply can still become RC_REJECTED here, so callers must look at the result before
    // using the bytes in room.
    reply.result = entry.leave(reply);
    return reply;
}

i16 pmc_run(HandleRecord& record, const PmcGuarded& guarded)
{
    const std::span wanted = guarded.answer.room.bytes;
    touch(wanted);
    // The answer lands in a buffer of its own, so the caller's memory is filled only after success
    // and with the full length. A command that wants no answer gets scratch room, and what arrives
    // there is dropped.
    std::vector<std::byte> answer(wanted.empty() ? PMC_SCRATCH_SIZE : wanted.size());
    const PmcReply reply = pmc_run_up_to(record, guarded, std::span(answer));
    if (reply != RC_OK || wanted.empty()) return reply;
    if (reply.length != wanted.size()) return RC_SYSTEM;
    std::ranges::copy(answer, wanted.begin());
    return RC_OK;
}

i16 pmc_run_for_text(HandleRecord& record, const PmcGuarded& command, std::span<char> text)
{
    char answer[PMC_SCRATCH_SIZE];
    const PmcReply reply = pmc_run_up_to(record, command, answer);
    if (reply != RC_OK) return reply;
    // The copy below keeps one place for the terminator: with room for 8, a reply of 20 gives 7
    // characters. text must not be empty, or size() - 1 would wrap around.
    if (reply.length == 0) return RC_SYSTEM;
    *std::copy_n(answer, std::min<std::size_t>(reply.length, text.size() - 1), text.data()) = '\0';
    return RC_OK;
}

i16 pmc_framed_numbers(u16 handle, PmcGuarded command, std::initializer_list<u32*> numbers)
{
    return run_framed(handle, Gate::none, std::ranges::count(numbers, nullptr) > 0,
                      [&](HandleRecord& record) -> i16 {
                          // Bounds numbers to four. The reply must match their size exactly, so
                          // three pointers need 12 bytes, and none is written on failure.
                          u32 answer[4];
                          command.answer = std::span(answer, numbers.size());
                          if (i16 failed = pmc_run(record, command)) return failed;
                          for (const u32* next = answer; u32 * number : numbers) *number = *next++;
                          return RC_OK;
                      });
}

i16 pmc_framed(u16 handle, const PmcGuarded& command)
{
    return run_framed(handle, Gate::none, command.data.is_null || command.answer.is_null,
                      [&](HandleRecord& record) { return pmc_run(record, command); });
}

i16 pmc_framed_result(u16 handle, i16 result)
{
    return framed(handle, {}, [=](HandleRecord& record) {
        // Only enters the PMC; the given result stands whether or not a path was found.
        pmc_enter(record);
        return result;
    });
}

} // namespace kalep
