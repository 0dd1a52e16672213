#include "core/pmc/mailbox.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "core/handle_record.h"
#include "core/link/gateway.h"
#include "core/permanent.h"
#include "core/pmc/late_answers.h"
#include "core/pmc/locks.h"
#include "core/pmc/settle.h"

namespace kalep
{

namespace
{

// Statuses that have a result; all others are RC_SYSTEM.
struct StatusResult {
    u32 status;
    i16 result;
};
constexpr StatusResult RESULTS[] = {
    {0, RC_OK},
    {1, RC_NOT_AVAILABLE},
    {14, RC_LENGTH},
    {15, RC_LENGTH},
    {18, RC_UNKNOWN},
    {21, RC_NOT_AVAILABLE},
    {22, RC_LENGTH},
    {23, RC_NUMBER},
    {24, RC_ATTRIBUTE},
    {25, RC_DATA},
    {26, RC_NO_OPTION},
    {27, RC_PROTECTED},
    {28, 8},
    {33, RC_REJECTED},
    {38, RC_PMC_CODE_18},
    {39, RC_PMC_CODE_19},
    {100, RC_BUSY},
};

bool is_idle(const PmcMailbox& mailbox)
{
    return watched(mailbox.answer) == watched(mailbox.request);
}

PmcMailbox* mailbox_of(const HandleRecord& record)
{
    const std::span<std::byte> memory = record.pmc_handle_area->node->mailbox;
    return memory.size() < sizeof(PmcMailbox) ? nullptr : reinterpret_cast<PmcMailbox*>(memory.data());
}

std::span<std::byte> data_of(const HandleRecord& record)
{
    return record.pmc_handle_area->node->mailbox.subspan(sizeof(PmcMailbox));
}

void send(PmcMailbox& mailbox, std::span<std::byte> data, const PmcCommand& command)
{
    const std::span<const std::byte> input = command.data.bytes;
    mailbox.code = command.code;
    std::ranges::transform(command.params, mailbox.params, &Argument::bits);
    mailbox.input_length = input.size();
    std::ranges::copy(input, data.begin());
    publish(mailbox.request, static_cast<u8>(mailbox.request + 1)); // from here on the PMC may answer
}

// What stands, however often the command is sent.
PmcReply answered(i16 result, u32 length = 0)
{
    return {result, length, PmcReply::answered};
}

PmcReply receive(const PmcMailbox& mailbox, std::span<const std::byte> data, std::span<std::byte> room,
                 std::size_t least)
{
    if (mailbox.status != 0) return answered(pmc_status_to_result(mailbox.status));
    const u32 length = mailbox.answer_length;
    if (length > room.size()) return answered(RC_LENGTH);
    if (length < least) return answered(RC_SYSTEM);
    std::copy_n(data.begin(), std::min<std::size_t>(length, data.size()), room.begin());
    return answered(length > data.size() ? RC_SYSTEM : RC_OK, length);
}

// ---- What failed calls have left ---------------------------------------------------------------------

struct Unsettled {
    PmcSettle settle;
    PmcLate late;
    u32 late_answer = 0; // the number under which `late` will be found; 0: it is known
    u32 tries = 0;       // for which the PMC was too busy
};

// A call that doesn't get the PMC's locks leaves something, too.
constinit Permanent<std::recursive_mutex> list_lock;
constinit Permanent<std::vector<Unsettled>> unsettled;
constinit std::atomic<bool> has_unsettled;

void leave(Unsettled left)
{
    const std::lock_guard lock(*list_lock);
    unsettled->push_back(std::move(left));
    has_unsettled = true;
}

std::optional<Unsettled> take_first()
{
    const std::lock_guard lock(*list_lock);
    std::optional<Unsettled> first;
    if (!unsettled->empty()) {
        first = std::move(unsettled->front());
        unsettled->erase(unsettled->begin());
    }
    has_unsettled = !unsettled->empty();
    return first;
}

// Whether it is done with. What the PMC is too busy for stays first.
bool take_back(HandleRecord& record, Unsettled left)
{
    constexpr u32 TRIES = 10000 / BUSY_PATIENCE; // a PMC that is always busy must not keep all others out
    const u16 callers_patience = std::exchange(record.busy_patience, BUSY_PATIENCE);
    const PmcReply reply = left.settle.run(record, left.late);
    record.busy_patience = callers_patience;
    if (!reply.was_in_vain() || ++left.tries == TRIES) return true;
    const std::lock_guard lock(*list_lock);
    unsettled->insert(unsettled->begin(), std::move(left));
    has_unsettled = true;
    return false;
}

// ---- Commands ----------------------------------------------------------------------------------------

// The mailbox, which nobody else uses meanwhile.
struct HeldMailbox {
    HandleRecord& record;
    Patience patience; // what the lock has left of it
    PmcLocked lock{record, PmcLock::mailbox, patience};
};

PmcReply exchange(HeldMailbox& held, const PmcCommand& command, std::span<std::byte> room, std::size_t least)
{
    HandleRecord& record = held.record;
    PmcMailbox* const mailbox = mailbox_of(record);
    if (!mailbox) return answered(RC_UNKNOWN);
    if (record.closing == Closing::gave_up) return {RC_BUSY}; // nobody would wait for the answer
    if (held.lock.result() != RC_OK) return {held.lock.result()};
    if (i16 gone = if_simulator_lives(record, RC_OK)) return {gone}; // a successor is not to be asked

    const std::span<std::byte> data = data_of(record);
    if (command.data.bytes.size() > data.size()) return answered(RC_SYSTEM);
    const auto idle = [&] { return is_idle(*mailbox); };
    if (record.closing != Closing::no)
        wait_for_answer(held.patience, idle); // for a command that the handle has given up
    // What takes something back goes first: it is sent by who has the lock already.
    const bool has_turn = !has_unsettled || held.lock.is_inner();
    if (!idle() || !has_turn) return {RC_SYSTEM};

    pmc_keep_late_answer(record.node, *mailbox, data);
    send(*mailbox, data, command);
    if (i16 in_vain = wait_for_answer(held.patience, idle)) {
        if (command.secret) pmc_expect_late_answer(record.node, *mailbox); // which wipes it
        return {in_vain, 0, PmcReply::sent};
    }
    record.pmc_handle_area->detail1 = mailbox->detail1;
    record.pmc_handle_area->detail2 = mailbox->detail2;
    const PmcReply reply = receive(*mailbox, data, room, least);
    if (command.secret) std::ranges::fill(data.first(command.data.bytes.size()), std::byte{});
    if (i16 gone = if_simulator_lives(record, RC_OK)) return {gone};
    return reply;
}

// Without an output, any answer will do.
PmcReply exchange(HeldMailbox& held, const PmcCommand& command, Output output)
{
    std::byte ignored[PMC_SCRATCH_SIZE];
    const std::size_t least = output.bytes.size();
    return exchange(held, command, least ? output.bytes : std::span<std::byte>(ignored), least);
}

} // namespace

i16 pmc_status_to_result(u32 status)
{
    const auto* found = std::ranges::find(RESULTS, status, &StatusResult::status);
    return found != std::end(RESULTS) ? found->result : i16{RC_SYSTEM};
}

PmcReply pmc_ask_up_to(HandleRecord& record, const PmcCommand& command, Output room)
{
    touch(command.data.bytes);
    touch(room.bytes);
    HeldMailbox held{record, Patience(record)};
    return exchange(held, command, room.bytes, 0);
}

PmcReply pmc_ask(HandleRecord& record, const PmcCommand& command, Output output)
{
    touch(command.data.bytes);
    touch(output.bytes);
    HeldMailbox held{record, Patience(record)};
    return exchange(held, command, output);
}

PmcReply pmc_ask_patiently(HandleRecord& record, const PmcCommand& command, Output output)
{
    return pmc_until_answered(record, [&] { return pmc_ask(record, command, output); });
}

PmcReply pmc_until_answered(HandleRecord& record, FunctionRef<PmcReply()> ask_once)
{
    PmcReply reply{};
    const i16 result = until_answered(record, [&] {
        reply = ask_once();
        return Reply{.result = reply, .status = reply.stage == PmcReply::answered};
    });
    return result == reply ? reply : PmcReply{result}; // the simulator has gone meanwhile
}

PmcReply pmc_ask_settled(HandleRecord& record, const PmcCommand& command, const PmcSettle& settle,
                         Output output)
{
    Patience patience(record);
    const PmcLocked objects(record, PmcLock::objects, patience);
    HeldMailbox held{record, patience};
    PmcHandleWorkArea& area = *record.pmc_handle_area;
    const PmcReply reply =
        objects.result() != RC_OK ? PmcReply{objects.result()} : exchange(held, command, output);
    if (reply == RC_OK || reply == RC_SIMULATOR_GONE || !settle.run) return reply;
    if (reply.stage == PmcReply::answered) {
        const u16 detail1 = area.detail1, detail2 = area.detail2; // tell why the command failed
        take_back(record, {settle, {reply, 0}});
        area.detail1 = detail1;
        area.detail2 = detail2;
    } else if (reply.stage == PmcReply::sent) {
        leave({settle, {reply, 0}, pmc_expect_late_answer(record.node, *mailbox_of(record))});
    } else if (!settle.only_if_sent) {
        leave({settle, {reply, 0}});
    }
    return reply;
}

void pmc_settle(HandleRecord& record)
{
    if (!has_unsettled) return;
    PmcMailbox* const mailbox = mailbox_of(record);
    if (!mailbox) return;
    Patience patience = pmc_patience_to_settle(record);
    const PmcLocked objects(record, PmcLock::objects, patience),
        mailbox_lock(record, PmcLock::mailbox, patience);
    if (objects.result() != RC_OK || mailbox_lock.result() != RC_OK) return;
    const auto idle = [&] { return is_idle(*mailbox); };
    if (record.closing != Closing::no) wait_for_answer(patience, idle);
    while (idle() && record.closing != Closing::gave_up) {
        std::optional<Unsettled> next = take_first();
        if (!next) return;
        pmc_keep_late_answer(record.node, *mailbox, data_of(record));
        if (const u32 number = std::exchange(next->late_answer, 0))
            next->late = pmc_find_late_answer(record.node, number);
        if (!take_back(record, std::move(*next))) return;
    }
}

Patience pmc_patience_to_settle(HandleRecord& record)
{
    constexpr u32 A_MOMENT = 100; // milliseconds
    return record.closing == Closing::no ? Patience::up_to(record, A_MOMENT) : Patience(record);
}

bool pmc_is_settled()
{
    return !has_unsettled;
}

void pmc_forget_unsettled()
{
    while (take_first()) {
    }
}

} // namespace kalep
