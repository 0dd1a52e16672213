#include "core/pmc/permissions.h"

#include <algorithm>
#include <atomic>
#include <initializer_list>
#include <utility>

#include "core/handle_record.h"
#include "core/link/views.h"
#include "core/pmc/locks.h"
#include "core/pmc/settle.h"

namespace kalep
{

namespace
{

// ---- Codes -------------------------------------------------------------------------------------------

struct Codes {
    u16 bits = 0;

    constexpr Codes(std::initializer_list<int> codes)
    {
        for (const int code : codes) bits |= 1 << code;
    }
    bool has(u32 code) const { return code < 16 && bits >> code & 1; }
};
constexpr Codes OF_UNCHANGED = {3, 4}; // of an object that may not change meanwhile
constexpr Codes READING = {1, 2, 3, 4, 5, 6, 10, 14, 15};
constexpr Codes WRITING = {5, 6, 7, 11, 14};
constexpr Codes TASKS = {12};
constexpr Codes ONLY_CHECKED = {8, 9, 13}; // the PMC gives nothing for them
constexpr Codes OF_NEW_OBJECTS = {1, 2, 3, 4, 6, 10, 12, 13, 14, 15};
constexpr Codes SELECTABLE = {1, 2, 3, 4, 5, 6, 7, 10, 11, 12, 14, 15};

constexpr u8 OPERATIONS[] = {0, 9, 8, 7, 6, 14, 13, 11, 1, 2, 4, 12, 16, 3, 15, 5}; // as the PMC numbers them

u32 operation_of(u32 code)
{
    return code < std::size(OPERATIONS) ? OPERATIONS[code] : 0;
}

// Whether two operations exclude each other.
bool conflict(u32 wanted, u32 held)
{
    const auto edits = [](u32 operation) { return operation >= 13 && operation <= 15; };
    const auto watches = [](u32 operation) { return operation == 8 || operation == 9; };
    return (edits(wanted) && (edits(held) || watches(held))) || (watches(wanted) && edits(held));
}

// ---- The tables --------------------------------------------------------------------------------------

constexpr u32 MAX_PASSWORD = 407; // with its terminator behind eight bound permissions

// What the PMC gave for an object.
struct Permission {
    bool in_use;
    u32 operation; // the highest that a reference wants
    u32 kind;
    PmcScope scope;
    u32 number; // 0: the PMC only checked it
};

struct Reference {
    PmcObject object;               // 0: free
    const PmcHandleWorkArea* owner; // null: left over
    Permission* permission;
    PmcObject bound_to; // a reference that took this one with it
    u16 counter;        // of changes, when the object was taken
    u32 code;
    bool gone, changed;
    bool was_awaited;                // a closing handle has waited for the PMC to take it back
    char password[MAX_PASSWORD + 1]; // the PMC may want it again
};

// Under the lock of the objects.
constinit Permission permissions[128]{};
constinit Reference references[128]{};
constinit PmcObject last_object = 0;

constinit std::atomic<bool> has_left; // references without an owner

constexpr i16 NO_ROOM = 8;

// Why the PMC refuses what is in use, as it says so itself.
i16 refuse_use(HandleRecord& record, i16 result, u16 detail)
{
    record.pmc_handle_area->detail1 = detail;
    return result;
}
i16 is_gone(HandleRecord& record)
{
    return refuse_use(record, RC_PMC_CODE_18, 4);
}
i16 is_in_use(HandleRecord& record)
{
    return refuse_use(record, RC_PMC_CODE_18, 6);
}

Reference* find_reference(const HandleRecord& record, PmcObject object)
{
    const auto found = std::ranges::find_if(references, [&](const Reference& reference) {
        return object && reference.object == object && reference.owner == record.pmc_handle_area;
    });
    return found != std::end(references) ? &*found : nullptr;
}

Permission* find_permission(PmcScope scope, u32 kind)
{
    const auto found = std::ranges::find_if(permissions, [&](const Permission& permission) {
        return permission.in_use && permission.kind == kind && permission.scope == scope;
    });
    return found != std::end(permissions) ? &*found : nullptr;
}

void free_reference(Reference& reference)
{
    wipe(reference.password);
    reference = {};
}

PmcObject new_object()
{
    do ++last_object;
    while (last_object == 0 ||
           std::ranges::find(references, last_object, &Reference::object) != std::end(references));
    return last_object;
}

// ---- What the PMC is asked ---------------------------------------------------------------------------

enum Command : u16 { REQUEST = 0x0F, CHECK = 0x10, RETURN = 0x11, CHANGE = 0x12, EXCHANGE = 0x13 };

Input password_input(const char* password)
{
    return *password ? Input(password) : Input();
}

struct BoundPermissions {
    u32 count;
    struct {
        u32 number, operation;
    } entries[8];

    void add(const Reference& reference)
    {
        if (count < std::size(entries))
            entries[count++] = {reference.permission ? reference.permission->number : 0,
                                operation_of(reference.code)};
    }
};
static_assert(sizeof(BoundPermissions) == 68);

// Gives a permission back, or hands it on to those that were bound to it.
PmcReply return_number(HandleRecord& record, PmcScope scope, u32 number, const BoundPermissions& bound,
                       const PmcSettle& settle)
{
    if (number == 0) return {RC_OK};
    PmcCommand command{.code = RETURN, .params = {scope, 0, 0, number}};
    if (bound.count) command = {.code = EXCHANGE, .params = {scope, 2, number, 0}, .data = bound};
    return pmc_ask_settled(record, command, settle);
}

// The reference that wants the highest operation; null without one.
const Reference* find_highest(const Permission& permission, const Reference* except = nullptr)
{
    const Reference* highest = nullptr;
    for (const Reference& each : references)
        if (each.object && &each != except && each.permission == &permission &&
            (!highest || operation_of(each.code) > operation_of(highest->code)))
            highest = &each;
    return highest;
}

// Whoever still refers to it finds that it is gone.
void drop(Permission& permission)
{
    for (Reference& reference : references)
        if (reference.permission == &permission) reference.permission = nullptr;
    permission = {};
}

PmcReply set_operation(HandleRecord& record, Permission& permission, u32 operation, const char* password);

// For a command that sets the operation of a permission, 0 when it is returned, and gives it a new number.
// When that comes late, the references still want what they did before; one that was returned is gone.
PmcSettle restoring(PmcScope scope, u32 old_number, u32 operation, const BoundPermissions& bound = {})
{
    const auto restore = [=](HandleRecord& record, const PmcLate& late) -> PmcReply {
        if (late.result != RC_OK) return {RC_OK};
        const u32 new_number = operation ? late.number : old_number; // which a first try may have noted
        const auto held = std::ranges::find_if(permissions, [=](const Permission& permission) {
            return old_number && permission.in_use && permission.scope == scope && // each may count its own
                   (permission.number == old_number || permission.number == new_number);
        });
        if (held == std::end(permissions)) // it belongs to nobody
            return pmc_until_answered(
                record, [&] { return return_number(record, scope, operation ? late.number : 0, bound, {}); });
        if (operation == 0) {
            drop(*held);
            return {RC_OK};
        }
        held->number = late.number;
        held->operation = operation;
        const Reference* highest = find_highest(*held);
        if (!highest || operation_of(highest->code) == operation) return {RC_OK};
        return pmc_until_answered(record, [&] {
            return set_operation(record, *held, operation_of(highest->code), highest->password);
        });
    };
    return {.run = restore, .only_if_sent = true};
}

// Changes what the PMC gave, or asks it for the first time.
PmcReply set_operation(HandleRecord& record, Permission& permission, u32 operation, const char* password)
{
    const u32 scope = permission.scope, kind = permission.kind;
    const PmcSettle settle = restoring(scope, permission.number, operation);
    u32 number = 0;
    PmcReply reply;
    if (operation == 0) {
        reply = return_number(record, scope, permission.number, {}, settle);
    } else {
        const Command command = permission.number ? CHANGE : REQUEST;
        reply = pmc_ask_settled(record,
                                {.code = command,
                                 .params = {scope, kind, operation, permission.number},
                                 .data = password_input(password),
                                 .secret = true},
                                settle, number);
    }
    if (reply == RC_OK) {
        permission.number = number;
        permission.operation = operation;
    }
    return reply;
}

i16 check(HandleRecord& record, PmcScope scope, u32 kind, u32 operation, u32 number, const char* password)
{
    return pmc_ask(record, {.code = CHECK,
                            .params = {scope, kind, operation, number},
                            .data = password_input(password),
                            .secret = true});
}

// ---- Taking and giving back --------------------------------------------------------------------------

// Whether an object in this state may be taken.
i16 check_state(HandleRecord& record, PmcState state, u32 code)
{
    switch (state) {
    case PmcState::good:
        return RC_OK;
    case PmcState::gone:
        return OF_NEW_OBJECTS.has(code) ? i16{RC_OK} : is_gone(record);
    case PmcState::changing:
        return OF_UNCHANGED.has(code) ? i16{RC_OK} : is_in_use(record);
    default:
        return RC_UNKNOWN;
    }
}

// Whether other references exclude an operation.
bool is_excluded(const Permission& permission, u32 operation, const Reference* except = nullptr)
{
    return std::ranges::any_of(references, [&](const Reference& each) {
        return each.object && &each != except && each.permission == &permission &&
               conflict(operation, operation_of(each.code));
    });
}

// The permission for an object. `set` asks the PMC for the operation where it didn't give as much yet.
template <typename Set>
i16 obtain(HandleRecord& record, PmcScope scope, u32 kind, u32 operation, const char* password,
           Permission*& permission, Set set)
{
    permission = find_permission(scope, kind);
    if (permission) {
        if (is_excluded(*permission, operation)) return is_in_use(record);
        if (operation > permission->operation) return set(*permission, password);
        return check(record, scope, kind, operation, permission->number, password);
    }
    const auto free = std::ranges::find(permissions, false, &Permission::in_use);
    if (free == std::end(permissions)) return NO_ROOM;
    permission = &*free;
    *permission = {.in_use = true, .kind = kind, .scope = scope};
    const i16 result = operation ? set(*permission, password) : check(record, scope, kind, 0, 0, password);
    if (result != RC_OK) *permission = {};
    return result;
}

template <typename Set>
i16 take(HandleRecord& record, u32 kind, u32 code, const char* password, PmcObject* object, Set set)
{
    const PmcScope scope = pmc_scope_of(kind, pmc_current_scope(record));
    u16 counter;
    if (i16 refused = check_state(record, pmc_object_state(record, scope, kind, counter), code))
        return refused;
    const auto free = std::ranges::find(references, 0u, &Reference::object);
    if (free == std::end(references)) return NO_ROOM;

    Reference& reference = *free;
    copy_string(password, reference.password);
    if (i16 failed =
            obtain(record, scope, kind, operation_of(code), reference.password, reference.permission, set)) {
        free_reference(reference);
        return failed;
    }
    reference.object = *object = new_object();
    reference.owner = record.pmc_handle_area;
    reference.counter = counter;
    reference.code = code;
    return RC_OK;
}

PmcReply give_back(HandleRecord& record, Reference& reference)
{
    if (!pmc_is_settled()) return {RC_SYSTEM}; // what is taken back may need it
    PmcReply reply{RC_OK};
    Permission* const permission = reference.permission;
    const Reference* const other = permission ? find_highest(*permission, &reference) : nullptr;
    BoundPermissions bound{};
    for (const Reference& each : references)
        if (each.object && each.bound_to == reference.object) bound.add(each);
    if (permission && !other)
        reply = return_number(record, permission->scope, permission->number, bound,
                              restoring(permission->scope, permission->number, 0));
    else if (permission && operation_of(other->code) != permission->operation)
        reply = set_operation(record, *permission, operation_of(other->code), other->password);
    // The reference stays until the PMC knows.
    if (reply.is_unanswered() && reply != RC_SIMULATOR_GONE) return reply;

    for (Reference& each : references)
        if (each.bound_to == reference.object) each.bound_to = 0;
    if (permission && !other) *permission = {};
    free_reference(reference);
    return reply;
}

// ---- What a reference allows -------------------------------------------------------------------------

// Whether a reference to an object that may not change is still good.
PmcVerdict check_unchanged(const HandleRecord& record, Reference& reference)
{
    if (!OF_UNCHANGED.has(reference.code)) return PmcVerdict::good;
    u16 counter;
    switch (pmc_object_state(record, reference.permission->scope, reference.permission->kind, counter)) {
    case PmcState::gone:
        reference.gone = true;
        break;
    case PmcState::changing:
        reference.changed = true;
        break;
    case PmcState::unknown:
        return PmcVerdict::not_held;
    case PmcState::good:
        if (counter == reference.counter) break;
        reference.changed = true;
        return PmcVerdict::changed;
    }
    return reference.gone ? PmcVerdict::gone : reference.changed ? PmcVerdict::changing : PmcVerdict::good;
}

bool allows(u32 code, PmcAccess access)
{
    switch (access) {
    case PmcAccess::read:
        return READING.has(code);
    case PmcAccess::write:
        return WRITING.has(code);
    case PmcAccess::task:
        return TASKS.has(code);
    default:
        return true;
    }
}

// Some permissions are for other kinds of objects, too.
bool is_for(const Permission& permission, u32 kind)
{
    const u32 held = permission.kind;
    const bool of_program = (held >= 2 && held <= 7) || held == 9;
    switch (kind) {
    case 1:
        return held == 1 || of_program;
    case 8:
        return held == 8 || held == 5;
    case 17:
        return held == 17 || held == 16 || (held >= 18 && held <= 21) || held == 25 || held == 26;
    case 32:
        return held == 32 || held == 1 || of_program || held == 16 || held == 25;
    default:
        return held == kind;
    }
}

PmcHeld check_held(const HandleRecord& record, Reference& reference, PmcAccess access)
{
    const Permission& permission = *reference.permission;
    const PmcVerdict verdict = !allows(reference.code, access) ? PmcVerdict::not_held
                               : access == PmcAccess::any      ? PmcVerdict::good
                                                               : check_unchanged(record, reference);
    return {verdict, permission.scope, permission.number, permission.kind};
}

// Takes the reference's object as it is now, unless it is gone or being changed.
PmcState refresh(const HandleRecord& record, Reference& reference)
{
    u16 counter;
    const Permission& permission = *reference.permission;
    const PmcState state = pmc_object_state(record, permission.scope, permission.kind, counter);
    if (state != PmcState::good) return state;
    reference.counter = counter;
    reference.gone = reference.changed = false;
    return state;
}

// Callers are told these refusals of the PMC. Every other one means that something is wrong.
i16 told(const HandleRecord& record, i16 result)
{
    const u16 reason = record.pmc_handle_area->detail1;
    switch (result) {
    case RC_DATA:
        return reason == 1 || reason == 2 ? result : i16{RC_SYSTEM};
    case RC_PMC_CODE_18:
        return reason >= 1 && reason <= 6 ? result : i16{RC_SYSTEM};
    case RC_LENGTH:
    case RC_NUMBER:
    case RC_ATTRIBUTE:
    case RC_NO_OPTION:
    case RC_PROTECTED:
    case RC_REJECTED:
        return RC_SYSTEM;
    default:
        return result;
    }
}

// Runs a body on the tables. Its copy of the password ends with it.
template <typename Body>
i16 with_tables(HandleRecord& record, Text password, Body body)
{
    if (password.size() > MAX_PASSWORD) return RC_SYSTEM;
    const PmcLocked lock(record, PmcLock::objects);
    if (lock.result() != RC_OK) return lock.result();
    struct Secret {
        char text[MAX_PASSWORD + 1];
        ~Secret() { wipe(text); }
    } secret;
    copy_string(password, secret.text);
    return told(record, body(secret.text));
}
template <typename Body>
i16 with_tables(HandleRecord& record, Body body)
{
    return with_tables(record, {}, [&](const char*) { return body(); });
}

} // namespace

// ---- References --------------------------------------------------------------------------------------

i16 pmc_request_object(HandleRecord& record, u32 kind, u32 code, Text password, PmcObject* object)
{
    touch(object);
    if (ONLY_CHECKED.has(code)) {
        *object = 0;
        return pmc_check_object(record, kind, code, password, 0);
    }
    return with_tables(record, password, [&](const char* secret) {
        return take(record, kind, code, secret, object, [&](Permission& permission, const char* text) {
            return set_operation(record, permission, operation_of(code), text);
        });
    });
}

i16 pmc_exchange_objects(HandleRecord& record, u32 kind, u32 code, PmcBoundObjects objects, PmcObject* object)
{
    touch(object);
    return with_tables(record, [&]() -> i16 {
        const auto end = std::ranges::find(objects, 0u);
        struct {
            BoundPermissions bound;
            char no_password;
        } block{};
        for (auto each = objects.begin(); each != end; ++each) {
            const Reference* reference = find_reference(record, *each);
            if (!reference || reference->bound_to) return RC_PMC_CODE_19;
            block.bound.add(*reference);
        }
        const u32 operation = operation_of(code);
        const auto exchange = [&](Permission& permission, const char*) -> i16 {
            const bool first = permission.number == 0;
            const u32 form = first ? 0 : 1, what = first ? kind : permission.number;
            const i16 result = pmc_ask_settled(
                record,
                {.code = EXCHANGE,
                 .params = {permission.scope, form, what, operation},
                 .data = std::span(reinterpret_cast<const std::byte*>(&block), 69)},
                restoring(permission.scope, permission.number, operation, block.bound), permission.number);
            if (result == RC_OK) permission.operation = operation;
            return result;
        };
        if (i16 failed = take(record, kind, code, "", object, exchange)) return failed;
        for (auto each = objects.begin(); each != end; ++each)
            find_reference(record, *each)->bound_to = *object;
        return RC_OK;
    });
}

i16 pmc_check_object(HandleRecord& record, u32 kind, u32 code, Text password, PmcObject object)
{
    return with_tables(record, password, [&](const char* secret) -> i16 {
        PmcScope scope = pmc_scope_of(kind, pmc_current_scope(record));
        u32 number = 0;
        if (object) {
            const Reference* reference = find_reference(record, object);
            const bool is_it = reference && reference->permission && reference->permission->kind == kind &&
                               reference->code == code;
            if (!is_it) return RC_PMC_CODE_19;
            scope = reference->permission->scope;
            number = reference->permission->number;
        }
        return check(record, scope, kind, operation_of(code), number, secret);
    });
}

i16 pmc_return_object(HandleRecord& record, PmcObject object)
{
    return with_tables(record, [&]() -> i16 {
        Reference* reference = find_reference(record, object);
        return reference ? give_back(record, *reference) : i16{RC_PMC_CODE_19};
    });
}

i16 pmc_change_object(HandleRecord& record, u32 code, Text password, PmcObject object)
{
    return with_tables(record, password, [&](const char* secret) -> i16 {
        if (!SELECTABLE.has(code)) return refuse_use(record, RC_DATA, 2);
        Reference* reference = find_reference(record, object);
        if (!reference || !reference->permission) return RC_PMC_CODE_19;
        Permission& permission = *reference->permission;
        const u32 wanted = operation_of(code);
        if (is_excluded(permission, wanted, reference)) return is_in_use(record);
        const Reference* other = find_highest(permission, reference);
        const u32 highest = std::max(wanted, other ? operation_of(other->code) : 0);
        const char* known = *secret ? secret : reference->password;
        if (highest != permission.operation)
            if (i16 failed = set_operation(record, permission, highest, known)) return failed;
        if (*secret) copy_string(password, reference->password);
        reference->code = code;
        refresh(record, *reference);
        return RC_OK;
    });
}

i16 pmc_refresh_object(HandleRecord& record, PmcObject object)
{
    return with_tables(record, [&]() -> i16 {
        Reference* reference = find_reference(record, object);
        if (!reference || !reference->permission) return RC_PMC_CODE_19;
        constexpr u32 AS_IT_IS = 0; // not even an object that is gone
        const bool has_changed = reference->changed || reference->gone;
        if (!has_changed || !OF_UNCHANGED.has(reference->code)) return RC_OK;
        return check_state(record, refresh(record, *reference), AS_IT_IS);
    });
}

i16 pmc_release_object(HandleRecord& record, u32 kind)
{
    return with_tables(record, [&]() -> i16 {
        const PmcScope scope = pmc_scope_of(kind, pmc_current_scope(record));
        const auto lose = [=](HandleRecord&, const PmcLate& late) -> PmcReply {
            Permission* permission = find_permission(scope, kind);
            if (late.result == RC_OK && permission) drop(*permission);
            return {RC_OK};
        };
        const i16 result = pmc_ask_settled(record, {.code = RETURN, .params = {scope, kind}},
                                           {.run = lose, .only_if_sent = true});
        lose(record, {result, 0});
        return result;
    });
}

void pmc_leave_objects(const HandleRecord& record)
{
    for (Reference& reference : references)
        if (watched(reference.owner) == record.pmc_handle_area) {
            publish<const PmcHandleWorkArea*>(reference.owner, nullptr);
            has_left = true;
        }
}

void pmc_return_left_objects(HandleRecord& record)
{
    pmc_settle(record);
    if (!has_left) return;
    Patience patience = pmc_patience_to_settle(record);
    const PmcLocked lock(record, PmcLock::objects, patience);
    if (lock.result() != RC_OK) return;
    has_left = false;
    for (Reference& reference : references) {
        if (!reference.object || reference.owner) continue;
        const auto ask = [&] { return give_back(record, reference); };
        // A closing handle waits for a busy PMC, but others want the lock: each object is waited for once.
        const bool waits = record.closing != Closing::no && !std::exchange(reference.was_awaited, true);
        const PmcReply reply = waits ? pmc_until_answered(record, ask) : ask();
        if (reference.object) has_left = true;
        if (reply != RC_OK && reply.stage != PmcReply::answered) return; // the PMC doesn't listen now
    }
}

u32 pmc_permission_number(PmcObject object)
{
    const auto* reference = std::ranges::find(references, object, &Reference::object);
    const bool holds = reference != std::end(references) && reference->permission;
    return holds ? reference->permission->number : 0;
}

void pmc_forget_objects()
{
    std::ranges::for_each(references, free_reference);
    std::ranges::fill(permissions, Permission{});
}

// ---- What a reference allows -------------------------------------------------------------------------

PmcHeld pmc_check_held(HandleRecord& record, PmcObject object, PmcAccess access)
{
    const PmcLocked lock(record, PmcLock::objects);
    if (lock.result() != RC_OK) return {PmcVerdict::busy};
    Reference* reference = find_reference(record, object);
    return reference && reference->permission ? check_held(record, *reference, access)
                                              : PmcHeld{PmcVerdict::not_held};
}

PmcHeld pmc_check_held(HandleRecord& record, PmcObject object, PmcAccess access, u32 kind, PmcScope scope)
{
    const PmcLocked lock(record, PmcLock::objects);
    if (lock.result() != RC_OK) return {PmcVerdict::busy};
    Reference* reference = find_reference(record, object);
    if (!reference || !reference->permission) return {PmcVerdict::not_held};
    const Permission& permission = *reference->permission;
    if (is_for(permission, kind) && permission.scope == pmc_scope_of(permission.kind, scope))
        return check_held(record, *reference, access);
    return {PmcVerdict::not_held, permission.scope, permission.number, permission.kind};
}

i16 pmc_object_check_result(PmcVerdict verdict)
{
    switch (verdict) {
    case PmcVerdict::good:
        return RC_OK;
    case PmcVerdict::changing:
    case PmcVerdict::changed:
        return RC_REJECTED;
    case PmcVerdict::busy:
        return RC_BUSY;
    default:
        return RC_PMC_CODE_19;
    }
}

} // namespace kalep
