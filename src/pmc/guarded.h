// Commands to the PMC behind a guard, which sees first whether the handle may send them. Many exported
// functions are nothing else:
//
//     return pmc_framed(handle, {.code = 0x2F, .guard = reading(PMC_SYMBOLS, object),
//                                .params = {SCOPE, PERMISSION}, .answer = count});
//
// A function that does more works inside of the same guard:
//
//     PmcEntry entry(record, editing(PMC_SEQUENCE_PROGRAM, object));
//     if (entry.refused()) return entry.refused();
//     return pmc_ask(record, {.code = 0x3C, .params = {entry.scope, entry.permission}, .data = piece});
#pragma once

#include <optional>

#include "core/handle/frame.h"
#include "core/pmc/permissions.h"
#include "pmc/messages.h"

namespace kalep
{

// ---- Guards ------------------------------------------------------------------------------------------

struct PmcGuard {
    enum Rule : u8 {
        path,   // the selected path exists
        scope,  // and so does the selected program
        known,  // the handle holds the object
        read,   // nothing changes while it is read: the object, or what is selected
        edit,   // the handle holds the object to change it
        task,   // the PMC works on something for the handle
        follow, // whatever the object is, the PMC judges it
    } rule = path;
    u16 kind = 0;
    PmcObject object = 0;
    bool selected = false; // the object must lie in the selected scope, or in that of `place`
    bool needed = false;   // there must be one
    // A change is RC_REJECTED, and every other refusal RC_PMC_CODE_19. Some functions don't tell them apart,
    // some only at first.
    enum Changes : u8 { told, told_once, not_told } changes = told;
    bool looks_again = true; // a read, when it has ended: has anything changed?

    bool sends_selected = false; // the command names what is selected, wherever the object lies

    std::optional<PmcScope> place = {}; // instead of the selected scope

    constexpr PmcGuard in(PmcScope scope) const
    {
        PmcGuard guard = *this;
        guard.place = scope;
        return guard;
    }
    constexpr PmcGuard at_selected() const
    {
        PmcGuard guard = *this;
        guard.sends_selected = true;
        return guard;
    }
    constexpr PmcGuard only_before() const
    {
        PmcGuard guard = *this;
        guard.looks_again = false;
        return guard;
    }
};

// RC_NOT_AVAILABLE for a path or program that does not exist, else as said above.
inline constexpr PmcGuard SELECTED_PATH{PmcGuard::path};
inline constexpr PmcGuard SELECTED_SCOPE{PmcGuard::scope};
constexpr PmcGuard holding(PmcObject object) // 0: none is needed
{
    return {PmcGuard::known, 0, object};
}
constexpr PmcGuard reading(u16 kind, PmcObject object) // 0: what is selected
{
    return {PmcGuard::read, kind, object};
}
constexpr PmcGuard reading_selected(u16 kind, PmcObject object, PmcGuard::Changes changes = PmcGuard::told)
{
    return {PmcGuard::read, kind, object, true, false, changes};
}
constexpr PmcGuard searching(u16 kind, PmcObject object, PmcGuard::Changes changes = PmcGuard::told)
{
    return {PmcGuard::read, kind, object, true, true, changes};
}
constexpr PmcGuard editing(u16 kind, PmcObject object)
{
    return {PmcGuard::edit, kind, object, true, true, PmcGuard::not_told};
}
constexpr PmcGuard running(u16 kind, PmcObject task)
{
    return {PmcGuard::task, kind, task, true, true, PmcGuard::not_told};
}
constexpr PmcGuard following(PmcObject object) // one that isn't held: on path 0
{
    return {PmcGuard::follow, 0, object, false, true};
}

// A guard that has looked.
class PmcEntry
{
public:
    PmcEntry(HandleRecord& record, const PmcGuard& guard);

    i16 refused() const { return refused_; } // RC_OK: go on
    u32 path() const { return scope & 0xFFFF; }

    // The result of what was done. A read is RC_REJECTED when its object has changed meanwhile.
    i16 leave(i16 result);

    PmcScope scope = 0;
    u32 permission = 0; // 0 without an object

private:
    i16 look();
    i16 look_at_object();

    HandleRecord& record_;
    PmcGuard guard_;
    u16 counter_ = 0; // of changes, without an object
    i16 refused_;
};

// ---- Commands ----------------------------------------------------------------------------------------

enum PmcFromGuard : u8 { SCOPE, PATH, PERMISSION };

struct PmcParam {
    Argument value;
    i8 from_guard = -1;

    constexpr PmcParam() = default;
    constexpr PmcParam(std::integral auto value) : value(value) {}
    constexpr PmcParam(PmcFromGuard from) : from_guard(static_cast<i8>(from)) {}
};

// Where an answer goes: a caller's pointer, or a span. The PMC must fill it.
struct PmcAnswer {
    Output room;
    bool is_null = false;

    PmcAnswer() = default;
    template <PlainData T>
    PmcAnswer(T* record) : is_null(!record)
    {
        if (record) room = *record;
    }
    template <PlainData T>
    PmcAnswer(Optional<T> record)
    {
        if (record) room = *record;
    }
    template <PlainData T, std::size_t N>
    PmcAnswer(std::span<T, N> records) : room(records), is_null(!records.data())
    {
    }
};

// What goes along: a caller's pointer, or anything that a request can send.
struct PmcData {
    Input input;
    bool is_null = false;

    PmcData() = default;
    template <PlainData T>
        requires(!std::is_same_v<T, char>)
    PmcData(const T* record) : is_null(!record)
    {
        if (record) input = *record;
    }
    PmcData(const char* text) : is_null(!text)
    {
        if (text) input = text;
    }
    PmcData(const Input& input) : input(input) {}
    PmcData(const PmcMessage& message) : input(message) {}
};

struct PmcGuarded {
    u16 code;
    PmcGuard guard = SELECTED_PATH;
    PmcParam params[4] = {};
    PmcData data = {};
    PmcAnswer answer = {};
    i16 wrong = RC_OK; // of the arguments: what is answered instead once the guard has let them pass
};

i16 pmc_run(HandleRecord& record, const PmcGuarded& command);
i16 pmc_framed(u16 handle, const PmcGuarded& command);
i16 pmc_framed_result(u16 handle, i16 result); // of a call that has nothing to send

// The answer is some numbers, at most four.
i16 pmc_framed_numbers(u16 handle, PmcGuarded command, std::initializer_list<u32*> numbers);

// The answer may have any length; `answer` of the command is not used.
PmcReply pmc_run_up_to(HandleRecord& record, const PmcGuarded& command, Output room);

// It is a text, which is cut to its room; RC_SYSTEM when there is none.
i16 pmc_run_for_text(HandleRecord& record, const PmcGuarded& command, std::span<char> text);

} // namespace kalep
