#include "core/pmc/mailbox.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <utility>
#include <vector>

#include "core/handle_record.h"
#include "core/link/gateway.h"
#include "core/permanent.h"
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

bool send(PmcMailbox& mailbox, std::span<std::byte> data, const PmcCommand& command)
{
    const std::span<const std::byte> input = command.data.bytes;
    if (!is_idle(mailbox) || input.size() > data.size()) return false;
    mailbox.code = command.code;
    std::ranges::transform(command.params, mailbox.params, &Argument::bits);
    mailbox.input_length = input.size();
    std::ranges::copy(input, data.begin());
    publish(mailbox.request, static_cast<u8>(mailbox.request + 1)); // from here on the PMC may answer
    return true;
}

PmcReply receive(const PmcMailbox& mailbox, std::span<const std::byte> data, std::span<std::byte> room,
                 std::size_t least)
{
    if (mailbox.status != 0) return {pmc_status_to_result(mailbox.status)};
    const u32 length = mailbox.answer_length;
    if (length > room.size()) return {RC_LENGTH};
    if (length < least) return {RC_SYSTEM};
    std::copy_n(data.begin(), std::min<std::size_t>(length, data.size()), room.begin());
    return {length > data.size() ? i16{RC_SYSTEM} : i16{RC_OK}, length};
}

// ---- What failed calls have left ---------------------------------------------------------------------

struct Unsettled {
    PmcSettle settle;
    PmcLate late;
    bool given_up; // the answer is still to come, in the mailbox
    u8 request;    // as which it was sent
};

// Under the lock of the window.
constinit Permanent<std::vector<Unsettled>> unsettled;
constinit std::atomic<bool> has_unsettled;

std::span<std::byte> data_of(const HandleRecord& record)
{
    return record.pmc_handle_area->node->mailbox.subspan(sizeof(PmcMailbox));
}

// Before another command takes the place of a late answer.
void keep_late_answer(const PmcMailbox& mailbox, std::span<std::byte> data)
{
    for (Unsettled& each : *unsettled) {
        if (!std::exchange(each.given_up, false)) continue;
        if (mailbox.request != each.request) continue; // lost: another process was faster
        std::byte answer[PMC_SCRATCH_SIZE] = {};
        each.late.result = receive(mailbox, data, answer, 0);
        std::memcpy(&each.late.number, answer, sizeof each.late.number);
        std::ranges::fill(data, std::byte{}); // the input may have been secret
    }
}

// ---- Commands ----------------------------------------------------------------------------------------

// With the window held.
PmcReply converse(HandleRecord& record, PmcMailbox& mailbox, const PmcCommand& command,
                  std::span<std::byte> room, std::size_t least, const Patience& patience)
{
    PmcHandleWorkArea& area = *record.pmc_handle_area;
    const std::span<std::byte> data = data_of(record);
    const auto idle = [&] { return is_idle(mailbox); };
    if (record.closing != Closing::no)
        wait_for_answer(patience, idle); // for a command that the handle has given up
    if (idle()) keep_late_answer(mailbox, data);
    if (!send(mailbox, data, command)) return {RC_SYSTEM};
    if (i16 in_vain = wait_for_answer(patience, idle)) return {in_vain};
    area.detail1 = mailbox.detail1;
    area.detail2 = mailbox.detail2;
    const PmcReply reply = receive(mailbox, data, room, least);
    if (command.secret) std::ranges::fill(data.first(command.data.bytes.size()), std::byte{});
    return {if_simulator_lives(record, reply), reply.length};
}

PmcReply exchange(HandleRecord& record, const PmcCommand& command, std::span<std::byte> room,
                  std::size_t least, const PmcSettle* settle = nullptr)
{
    PmcMailbox* const mailbox = mailbox_of(record);
    if (!mailbox) return {RC_UNKNOWN};
    if (record.closing == Closing::gave_up) return {RC_BUSY}; // nobody would wait for the answer
    Patience patience(record);
    const PmcLocked window(record, PmcLock::window, patience);
    if (window.result() != RC_OK) return {window.result()};
    if (i16 gone = if_simulator_lives(record, RC_OK)) return {gone}; // a successor is not to be asked
    const PmcReply reply = converse(record, *mailbox, command, room, least, patience);
    if (settle && *settle && reply != RC_OK && reply != RC_SIMULATOR_GONE) {
        const bool given_up = reply == RC_BUSY || reply == RC_TIMEOUT;
        unsettled->push_back({*settle, {reply, 0}, given_up, mailbox->request});
        has_unsettled = true;
    }
    return reply;
}

} // namespace

i16 pmc_status_to_result(u32 status)
{
    const auto* found = std::ranges::find(RESULTS, status, &StatusResult::status);
    return found != std::end(RESULTS) ? found->result : i16{RC_SYSTEM};
}

bool pmc_is_busy(const HandleRecord& record)
{
    const PmcMailbox* mailbox = mailbox_of(record);
    return mailbox && !is_idle(*mailbox);
}

PmcReply pmc_ask_up_to(HandleRecord& record, const PmcCommand& command, Output room)
{
    return exchange(record, command, room.bytes, 0);
}

i16 pmc_ask(HandleRecord& record, const PmcCommand& command, Output output)
{
    return exchange(record, command, output.bytes, output.bytes.size());
}

i16 pmc_ask(HandleRecord& record, const PmcCommand& command)
{
    std::byte ignored[PMC_SCRATCH_SIZE];
    return pmc_ask_up_to(record, command, ignored);
}

i16 pmc_ask_settled(HandleRecord& record, const PmcCommand& command, const PmcSettle& settle, Output output)
{
    std::byte ignored[PMC_SCRATCH_SIZE];
    const std::size_t least = output.bytes.size();
    const i16 result =
        exchange(record, command, least ? output.bytes : std::span<std::byte>(ignored), least, &settle);
    if (result != RC_OK && !pmc_is_busy(record)) pmc_settle(record);
    return result;
}

void pmc_settle(HandleRecord& record)
{
    if (!has_unsettled) return;
    PmcHandleWorkArea& area = *record.pmc_handle_area;
    PmcMailbox* const mailbox = mailbox_of(record);
    const bool closes = record.closing != Closing::no;
    if (!mailbox || (!is_idle(*mailbox) && !closes)) return;
    // Others look at the objects only afterwards.
    const PmcLocked objects(record, PmcLock::objects), window(record, PmcLock::window);
    if (objects.result() != RC_OK || window.result() != RC_OK) return;
    const auto idle = [&] { return is_idle(*mailbox); };
    if (closes) wait_for_answer(Patience(record), idle);

    const u16 detail1 = area.detail1, detail2 = area.detail2; // tell why the call failed
    while (!unsettled->empty() && idle()) {
        keep_late_answer(*mailbox, data_of(record));
        const Unsettled next = std::move(unsettled->front());
        unsettled->erase(unsettled->begin());
        next.settle(record, next.late);
    }
    has_unsettled = !unsettled->empty();
    area.detail1 = detail1;
    area.detail2 = detail2;
}

void pmc_forget_unsettled()
{
    unsettled->clear();
    has_unsettled = false;
}

} // namespace kalep
