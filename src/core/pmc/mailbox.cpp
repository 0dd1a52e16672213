#include "core/pmc/mailbox.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/link/gateway.h"
#include "core/pmc/locks.h"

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

PmcReply exchange(HandleRecord& record, const PmcCommand& command, std::span<std::byte> room,
                  std::size_t least)
{
    PmcHandleWorkArea& area = *record.pmc_handle_area;
    PmcMailbox* const found = mailbox_of(record);
    if (!found) return {RC_UNKNOWN};
    PmcMailbox& mailbox = *found;
    const std::span<std::byte> data = area.node->mailbox.subspan(sizeof mailbox);

    const PmcLocked window(record, PmcLock::window);
    if (window.result() != RC_OK) return {window.result()};
    if (i16 gone = if_simulator_lives(record, RC_OK)) return {gone}; // a successor is not to be asked
    const Patience patience = area.closes ? Patience::up_to(record, PMC_LAST_WAIT) : Patience(record);
    const auto idle = [&] { return is_idle(mailbox); };
    if (area.closes) wait_for_answer(patience, idle); // for a command that the handle has given up
    if (!send(mailbox, data, command)) return {RC_SYSTEM};
    if (i16 in_vain = wait_for_answer(patience, idle)) return {in_vain};
    area.detail1 = mailbox.detail1;
    area.detail2 = mailbox.detail2;
    const PmcReply reply = receive(mailbox, data, room, least);
    if (command.secret) std::ranges::fill(data.first(command.data.bytes.size()), std::byte{});
    return {if_simulator_lives(record, reply), reply.length};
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

} // namespace kalep
