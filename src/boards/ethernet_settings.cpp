#include "boards/ethernet_settings.h"

#include "boards/board_records.h"
#include "boards/ethernet_requests.h"
#include "core/handle/frame.h"

namespace kalep
{

namespace
{

// ---- Texts -------------------------------------------------------------------------------------------

// Callers may have room for no more than the text.
void hand_out(Text text, std::span<char> room)
{
    const std::size_t length = text.copy(room.data(), room.size() - 1);
    room[length] = '\0';
}

struct Host {
    u16 value;
    char name[BOARD_DATA_BYTES - sizeof(u16)];
};

i16 read_host(HandleRecord& record, u16 command, u16 number, u16* value, std::span<char> name)
{
    Host host;
    const i16 result = board_request(record, {.command = command, .path = number}, host);
    *value = result == RC_OK ? host.value : NO_VALUE;
    hand_out(result == RC_OK ? Text(host.name) : Text(), name);
    return result;
}

enum class Terminator { left_out, sent };

i16 write_host(HandleRecord& record, u16 command, u16 number, u16 value, Text name, Terminator terminator)
{
    Host host{value, {}};
    const std::size_t length = name.size() + (terminator == Terminator::sent);
    if (length > sizeof host.name) return refuse(record, RC_LENGTH, 0, 0);
    copy_text(name, host.name);
    const auto sent = std::as_bytes(std::span(&host, 1)).first(sizeof value + length);
    return board_request(record, {.command = command, .data = sent, .path = number});
}

i16 move_params(HandleRecord& record, u16 command, i16 kind, const char* text)
{
    const bool has_params = (kind >= 0 && kind <= 15 && kind != 8) || kind == 26 || kind == 27;
    if (!has_params) return refuse(record, RC_DATA, 2, 2);
    return tell_name(record, {.command = command, .arguments = {kind}, .path = 0}, text);
}

} // namespace

// ---- What remote clients use, too --------------------------------------------------------------------

i16 eth_rdembdev_impl(HandleRecord& record, u16* value)
{
    return read_word(record, {.command = 0x0003}, value);
}

i16 eth_rddsmode_impl(HandleRecord& record, u16* modes)
{
    return board_request(record, {.command = 0x0006}, std::span(modes, 10));
}

i16 eth_rdhost_impl(HandleRecord& record, i16 number, u16* host)
{
    return read_word(record, {.command = 0x0012, .arguments = {number}}, host);
}

i16 eth_wrhost_impl(HandleRecord& record, i16 number, u16 host)
{
    return write_numbered(record, number, {.command = 0x0013, .arguments = {number}, .data = host});
}

i16 eth_rddsm198dir_impl(HandleRecord& record, u16 number, std::span<char> folder)
{
    char answer[BOARD_DATA_BYTES];
    const i16 result = board_request(record, {.command = 0x0014, .path = number}, answer);
    hand_out(result == RC_OK ? Text(answer) : Text(), folder);
    return result;
}

i16 eth_wrdsm198dir_impl(HandleRecord& record, u16 number, Text folder)
{
    return board_request(record, {.command = 0x0015, .data = std::span(folder), .path = number});
}

i16 eth_rddsm198host_impl(HandleRecord& record, u16 number, u16* value, std::span<char> host)
{
    return read_host(record, 0x0016, number, value, host);
}

i16 eth_wrdsm198host_impl(HandleRecord& record, u16 number, u16 value, Text host)
{
    return write_host(record, 0x0017, number, value, host, Terminator::left_out);
}

i16 eth_rdembm198host_impl(HandleRecord& record, u16 number, u16* value, std::span<char> host)
{
    return read_host(record, 0x004B, number, value, host);
}

i16 eth_wrembm198host_impl(HandleRecord& record, u16 number, u16 value, Text host)
{
    return write_host(record, 0x004C, number, value, host, Terminator::sent);
}

} // namespace kalep

using namespace kalep;

// ---- Settings ----------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL eth_rdembdev(u16 handle, u16* value)
{
    return framed<eth_rdembdev_impl, Gate::capability>(handle, value);
}
KALEP_EXPORT i16 KALEP_CALL eth_wrembdev(u16 handle, i16 value)
{
    const BoardRequest request{.command = 0x0004, .arguments = {value}};
    return framed<write_numbered, Gate::capability>(handle, value, request);
}
KALEP_EXPORT i16 KALEP_CALL eth_embrestart(u16 handle, i16 value)
{
    const BoardRequest request{.command = 0x0005, .arguments = {value}};
    return framed<write_numbered, Gate::capability>(handle, value, request);
}

KALEP_EXPORT i16 KALEP_CALL eth_rdhost(u16 handle, i16 number, u16* host)
{
    return framed<eth_rdhost_impl, Gate::capability>(handle, number, host);
}
KALEP_EXPORT i16 KALEP_CALL eth_wrhost(u16 handle, i16 number, u16 host)
{
    return framed<eth_wrhost_impl, Gate::capability>(handle, number, host);
}

KALEP_EXPORT i16 KALEP_CALL eth_rdrmdinquiry(u16 handle, i16 number, u16* value)
{
    const BoardRequest request{.command = 0x001B, .arguments = {number}};
    return framed<read_word, Gate::capability>(handle, request, value);
}
KALEP_EXPORT i16 KALEP_CALL eth_wrrmdinquiry(u16 handle, i16 number, u16 value)
{
    const BoardRequest request{.command = 0x001C, .arguments = {number}, .data = value};
    return framed<write_numbered, Gate::capability>(handle, number, request);
}

KALEP_EXPORT i16 KALEP_CALL net_backup_param(u16 handle, i16 kind, const char* text)
{
    return framed<move_params, Gate::capability>(handle, u16{0x0021}, kind, Optional{text});
}
KALEP_EXPORT i16 KALEP_CALL net_restore_param(u16 handle, i16 kind, const char* text)
{
    return framed<move_params, Gate::capability>(handle, u16{0x0022}, kind, Optional{text});
}

// ---- Data server -------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL eth_rddsmode(u16 handle, u16* modes)
{
    return framed<eth_rddsmode_impl, Gate::capability>(handle, modes);
}
KALEP_EXPORT i16 KALEP_CALL eth_wrdsmode(u16 handle, u16 number, i16 mode)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (mode < 0 || mode > 3) return refuse(record, RC_DATA, 2, 302);
        return board_request(record, {.command = 0x0007, .arguments = {mode}, .path = number});
    });
}

KALEP_EXPORT i16 KALEP_CALL eth_rddsstate(u16 handle, u16 number, EthServerState* state)
{
    return framed<Gate::capability>(handle, {state}, [&](HandleRecord& record) -> i16 {
        EthServerState answer;
        const i16 result = board_request(record, {.command = 0x0011, .path = number}, answer);
        if (result != RC_OK) return result;
        if (answer.number != number) return refuse(record, RC_PATH, 0, 0);
        copy_fields("u16 2*x8 2*u16 u32 2*u16"_record, &answer, state);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL eth_dsformat(u16 handle, i16 mode, u16* answer)
{
    return framed<Gate::capability>(handle, {answer}, [&](HandleRecord& record) -> i16 {
        *answer = NO_VALUE;
        if (mode < 1 || mode > 2) return refuse(record, RC_DATA, 2, 304);
        return read_word(record, {.command = 0x0019, .arguments = {mode}, .data = mode}, answer);
    });
}
KALEP_EXPORT i16 KALEP_CALL eth_rddsformat(u16 handle, u16* answer)
{
    return framed<read_word, Gate::capability>(handle, BoardRequest{.command = 0x0018}, answer);
}
KALEP_EXPORT i16 KALEP_CALL eth_dschkdsk(u16 handle, u16* answer)
{
    return framed<read_word, Gate::capability>(handle, BoardRequest{.command = 0x001A}, answer);
}

KALEP_EXPORT i16 KALEP_CALL eth_rddsm198dir(u16 handle, u16 number, char* folder)
{
    return framed<Gate::capability>(handle, {folder}, [&](HandleRecord& record) {
        return eth_rddsm198dir_impl(record, number, {folder, BOARD_DATA_BYTES});
    });
}
KALEP_EXPORT i16 KALEP_CALL eth_wrdsm198dir(u16 handle, u16 number, const char* folder)
{
    return framed<eth_wrdsm198dir_impl, Gate::capability>(handle, number, folder);
}
KALEP_EXPORT i16 KALEP_CALL eth_rddsm198host(u16 handle, u16 number, u16* value, char* host)
{
    return framed<Gate::capability>(handle, {value, host}, [&](HandleRecord& record) {
        return eth_rddsm198host_impl(record, number, value, {host, BOARD_DATA_BYTES});
    });
}
KALEP_EXPORT i16 KALEP_CALL eth_wrdsm198host(u16 handle, u16 number, u16 value, const char* host)
{
    return framed<eth_wrdsm198host_impl, Gate::capability>(handle, number, value, host);
}
KALEP_EXPORT i16 KALEP_CALL eth_rdembm198host(u16 handle, u16 number, u16* value, char* host)
{
    return framed<Gate::capability>(handle, {value, host}, [&](HandleRecord& record) {
        return eth_rdembm198host_impl(record, number, value, {host, BOARD_DATA_BYTES});
    });
}
KALEP_EXPORT i16 KALEP_CALL eth_wrembm198host(u16 handle, u16 number, u16 value, const char* host)
{
    return framed<eth_wrembm198host_impl, Gate::capability>(handle, number, value, host);
}

// ---- Unsolicited messages ----------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL eth_rdunsolicmode(u16 handle, i16 number, u16* mode)
{
    const BoardRequest request{.command = 0x001D, .arguments = {number}};
    return framed<read_word, Gate::capability>(handle, request, mode);
}
KALEP_EXPORT i16 KALEP_CALL eth_wrunsolicmode(u16 handle, i16 number, i16 mode)
{
    const BoardRequest request{.command = 0x001E, .arguments = {number, mode}};
    return framed<write_numbered, Gate::capability>(handle, number, request);
}
KALEP_EXPORT i16 KALEP_CALL eth_rdunsolicstate(u16 handle, i16 number, EthUnsolicitedState* state)
{
    return framed<Gate::capability>(handle, {state}, [&](HandleRecord& record) -> i16 {
        EthUnsolicitedState answer;
        const i16 result = board_request(record, {.command = 0x001F, .arguments = {number}}, answer);
        if (result != RC_OK) return result;
        copy_string(answer.text, state->text);
        state->value = answer.value;
        return RC_OK;
    });
}
KALEP_EXPORT i16 KALEP_CALL eth_applyunsolicprm(u16 handle, i16 number)
{
    const BoardRequest request{.command = 0x0020, .arguments = {number}};
    return framed<write_numbered, Gate::capability>(handle, number, request);
}

// ---- Clients of the file server ----------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL eth_rdqavclntinfo(u16 handle, EthClients* clients)
{
    return framed<read_names<EthClients>, Gate::capability>(handle, BoardRequest{.command = 0x0024}, clients);
}
KALEP_EXPORT i16 KALEP_CALL eth_disconqavclnt(u16 handle, u32 client)
{
    return framed<tell_board, Gate::capability>(handle,
                                                BoardRequest{.command = 0x0025, .arguments = {client}});
}
KALEP_EXPORT i16 KALEP_CALL eth_disconqavclntall(u16 handle)
{
    return framed<tell_board, Gate::capability>(handle, BoardRequest{.command = 0x0026});
}
