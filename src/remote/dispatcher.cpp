#include "remote/dispatcher.h"

#include <cstring>

#include "core/handle/remote_lock.h"
#include "core/handle/settings.h"
#include "core/link/ask.h"
#include "core/pmc/work_areas.h"
#include "pmc/information.h"
#include "remote/commands.h"

namespace kalep
{

namespace
{

constexpr RecordLayout REQUEST_BLOCK = "4*u16 4*u32 2*u16"_record;
constexpr RecordLayout RESPONSE_BLOCK = "8*u16"_record;

constexpr u16 PMC_CLASS = 2;
constexpr u16 REMOTE_UNLOCK = 833;

// Commands by their numbers.
template <typename Command>
struct CommandTable {
    i16 (*commands[Command::LAST - Command::FIRST + 1])(Call&) = {};

    void add(std::span<const Command> family)
    {
        for (const Command& command : family) commands[command.number.value - Command::FIRST] = command.run;
    }
    i16 run(Call& call) const
    {
        const u32 place = call.request.command - Command::FIRST;
        return place < std::size(commands) && commands[place] ? commands[place](call) : i16{RC_NOT_AVAILABLE};
    }
};

struct Outcome {
    i16 result;
    u16 detail, detail2;
};

// The path names a PMC by its unit type, and one of its programs by its number.
Outcome execute_for_pmc(Call& call)
{
    static const auto table = [] {
        CommandTable<CommandToPmc> table;
        table.add(pmc_commands());
        return table;
    }();
    const u16 unit_type = call.request.path >> 8, program = call.request.path & 0xFF;
    i16 result = pmc_select_pmc_unit_impl(call.record, unit_type);
    if (result == RC_OK) {
        pmc_select_divided_ladder_impl(call.record, program); // without that program, the first one is meant
        result = table.run(call);
    }
    const PmcHandleWorkArea& area = *call.record.pmc_handle_area;
    return {result, area.detail1, area.detail2};
}

i16 run_command(Call& call)
{
    static const auto table = [] {
        CommandTable<Command> table;
        for (const auto& family : COMMAND_FAMILIES) table.add(family());
        return table;
    }();
    if (i16 failed = cnc_setpath_impl(call.record, call.request.path)) return failed;
    if (call.request.command != REMOTE_UNLOCK)
        if (i16 locked = remote_lock_check(call.record)) return locked;
    return table.run(call);
}

Outcome execute(Call& call)
{
    const bool for_pmc = call.request.request_class == PMC_CLASS;
    const i16 locked = for_pmc ? remote_lock_check(call.record) : i16{RC_OK};
    if (for_pmc && !locked) return execute_for_pmc(call);
    Outcome outcome{locked ? locked : run_command(call)};
    get_detail_error(call.record, &outcome.detail, &outcome.detail2);
    return outcome;
}

u32 answer_request(HandleRecord& record, std::span<const std::byte> block, std::span<std::byte> response,
                   Outcome (*execute)(Call&))
{
    if (response.size() < sizeof(RemoteResponseBlock)) throw PacketError::no_room;
    RemoteRequestBlock request;
    std::memcpy(&request, block.data(), sizeof request);
    swap_record(REQUEST_BLOCK, reinterpret_cast<std::byte*>(&request));
    const std::span data = block.subspan(sizeof request);
    if (request.data_length > data.size()) throw PacketError::no_data;

    const std::span answer = response.subspan(sizeof(RemoteResponseBlock));
    Call call(record, request, data.first(request.data_length), answer.size());
    // Each request is a call of its own. But after one that has used its patience up, the others of its
    // packet wait only for a moment: a controller may call each of them busy that it doesn't know.
    constexpr u16 A_MOMENT = 100;
    record.busy_patience = record.busy_patience > A_MOMENT ? BUSY_PATIENCE : A_MOMENT;
    const Outcome outcome = execute(call);
    const u32 bytes = call.finish(outcome.result, answer), written = sizeof(RemoteResponseBlock) + bytes;

    RemoteResponseBlock head{
        .length = static_cast<u16>(written),
        .request_class = request.request_class,
        .path = request.path,
        .command = request.command,
        .result = outcome.result,
        .detail_error = outcome.detail,
        .detail_error2 = outcome.detail2,
        .data_length = static_cast<u16>(bytes),
    };
    swap_record(RESPONSE_BLOCK, reinterpret_cast<std::byte*>(&head));
    std::memcpy(response.data(), &head, sizeof head);
    return written;
}

} // namespace

u32 remote_request_dispatch(HandleRecord& record, std::span<const std::byte> block,
                            std::span<std::byte> response)
{
    return answer_request(record, block, response, execute);
}

u32 pmc_request_dispatch(HandleRecord& record, std::span<const std::byte> block,
                         std::span<std::byte> response)
{
    return answer_request(record, block, response, execute_for_pmc);
}

} // namespace kalep
