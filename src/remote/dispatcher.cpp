#include "remote/dispatcher.h"

#include <array>
#include <cstring>

#include "core/handle/remote_lock.h"
#include "core/handle/settings.h"
#include "remote/commands.h"

namespace kalep
{

namespace
{

constexpr RecordLayout REQUEST_BLOCK = "4*u16 4*u32 2*u16"_record;
constexpr RecordLayout RESPONSE_BLOCK = "8*u16"_record;

constexpr u16 PMC_CLASS = 2;
constexpr u16 REMOTE_UNLOCK = 833;
constexpr u32 COMMANDS = 962;

// Of all families, by number.
using CommandTable = std::array<i16 (*)(Call&), COMMANDS>;

CommandTable join_families()
{
    CommandTable table{};
    for (const std::span<const Command> family : {alarm_commands(), modal_commands(), status_commands()})
        for (const Command& command : family) table[command.number] = command.run;
    return table;
}

i16 run_command(u16 number, Call& call)
{
    static const CommandTable table = join_families();
    return number < COMMANDS && table[number] ? table[number](call) : i16{RC_NOT_AVAILABLE};
}

i16 execute(const RemoteRequestBlock& request, Call& call)
{
    if (request.request_class == PMC_CLASS) {
        if (i16 locked = remote_lock_check(call.record)) return locked;
        return RC_NOT_AVAILABLE;
    }
    if (i16 failed = cnc_setpath_impl(call.record, request.path)) return failed;
    if (request.command != REMOTE_UNLOCK)
        if (i16 locked = remote_lock_check(call.record)) return locked;
    return run_command(request.command, call);
}

} // namespace

PacketError remote_request_dispatch(HandleRecord& record, std::span<const std::byte> block,
                                    std::span<std::byte> response, u32& written)
{
    if (response.size() < sizeof(RemoteResponseBlock)) return PacketError::no_room;
    RemoteRequestBlock request;
    std::memcpy(&request, block.data(), sizeof request);
    swap_record(REQUEST_BLOCK, reinterpret_cast<std::byte*>(&request));
    const std::span data = block.subspan(sizeof request);
    if (request.data_length > data.size()) return PacketError::no_data;

    const std::span answer = response.subspan(sizeof(RemoteResponseBlock));
    Call call(record, request, data.first(request.data_length), answer.size());
    const i16 result = execute(request, call);
    u32 bytes;
    if (const PacketError error = call.finish(result, answer, bytes); error != PacketError::none)
        return error;

    written = sizeof(RemoteResponseBlock) + bytes;
    RemoteResponseBlock head{
        .length = static_cast<u16>(written),
        .request_class = request.request_class,
        .path = request.path,
        .command = request.command,
        .result = result,
        .data_length = static_cast<u16>(bytes),
    };
    get_detail_error(record, &head.detail_error, &head.detail_error2);
    swap_record(RESPONSE_BLOCK, reinterpret_cast<std::byte*>(&head));
    std::memcpy(response.data(), &head, sizeof head);
    return PacketError::none;
}

} // namespace kalep
