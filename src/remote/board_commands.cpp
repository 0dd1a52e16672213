// Remote commands for the controller's boards.
#include <cstring>

#include "boards/ethernet_diagnosis.h"
#include "boards/ethernet_params.h"
#include "boards/ethernet_settings.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr OwnRecords BOARD_PARAMS{BOARD_PARAM_BYTES, board_params_to_wire};

// ---- Ethernet ----------------------------------------------------------------------------------------

// The record's kind is an argument, and its last bytes may be missing.
i16 write_ethernet_params(Call& call)
{
    const u32 kind = A1.value(call);
    const auto& mask = call.data<BYTES, u8[88]>();
    EthParam& param = call.rest<EthParam>();
    convert_board_params(std::as_writable_bytes(std::span(&param, 1)), kind);
    return eth_wrparam_impl(call.record, static_cast<i16>(kind), mask, &param);
}

i16 read_m198_folder(HandleRecord& record, u16 number, std::span<char> folder, u32* length)
{
    const i16 result = eth_rddsm198dir_impl(record, number, folder);
    *length = std::strlen(folder.data()) + 1;
    return result;
}

struct LogHead {
    i16 count;
    u16 reserved[7];
};

i16 read_ethernet_log(HandleRecord& record, i16 kind, i16 start, i16 wanted, LogHead* head,
                      EthLogEntry* entries, u32* count)
{
    const i16 result = eth_rdlog_impl(record, kind, start, wanted, &head->count, entries);
    *count = head->count;
    return result;
}

constexpr Command COMMANDS[] = {
    // Ethernet
    {673, run<read_m198_folder, A1W, list<BYTES>, COUNT>},
    {674, run<eth_wrdsm198dir_impl, A1W, TEXT>},
    {687, run<eth_rdhost_impl, A1W, answer<U16>>},
    {688, run<eth_wrhost_impl, A1W, A2W>},
    {699, run<eth_rddsmode_impl, answer<U16, 10>>},
    {700, run<read_ethernet_log, A1W, A2W, A3W, answer<"u16 14*x8">, list<"2*u16 92*x8">, COUNT>},
    {701, run<eth_rddsm198host_impl, A1W, answer<U16>, answer<BYTES, 256>>},
    {702, run<eth_wrdsm198host_impl, A1W, A2W, TEXT>},
    {728, run<eth_rdparam_impl, A1W, answer<BOARD_PARAMS>>},
    {729, write_ethernet_params},
    {906, run<eth_rdembdev_impl, answer<U16>>},
    {907, run<eth_rdembm198host_impl, A1W, answer<U16>, answer<BYTES, 256>>},
    {908, run<eth_wrembm198host_impl, A1W, A2W, TEXT>},
};

} // namespace

std::span<const Command> board_commands()
{
    return COMMANDS;
}

} // namespace kalep
