#include <kalep/machine_manager.h>

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/tables/node_tables.h"
#include "core/tables/service_tables.h"

using namespace kalep;

namespace
{

bool is_unit(i32 unit)
{
    return unit >= 0 && unit <= 3;
}

i16 framed_for_unit(u16 handle, i32 unit, std::initializer_list<const void*> needed, BoundBody body)
{
    return run_framed(handle, Gate::capability, std::ranges::count(needed, nullptr) > 0,
                      [&](HandleRecord& record) { return is_unit(unit) ? body(record) : i16{RC_NUMBER}; });
}

// `extended`: the command where the controller has the newer ones.
i16 transfer_params(HandleRecord& record, u16 command, u16 extended, const MachineManagerTransferBlock* block)
{
    if (!is_unit(block->unit)) return RC_NUMBER;
    struct {
        i32 unit;
        u32 value;
        u8 data[136];
    } sent{block->unit, block->value};
    std::ranges::copy(block->data, sent.data);
    const bool has_extended = read_transfer_mode(record) != 0;
    return ask(record, {.command = has_extended ? extended : command, .data = sent});
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_kmminit(u16 handle, i32 unit, i32* values)
{
    return framed_for_unit(handle, unit, {values}, [=](HandleRecord& record) -> i16 {
        i32 answer[9];
        const Reply reply = ask(record, {.command = 0x20C4, .arg1 = unit, .type = DATA_BYTES}, answer);
        if (reply != RC_OK) return reply;
        const i32 came = std::max<i32>(reply.bytes / sizeof(i32), 1) - 1;
        values[0] = std::min(answer[0], came);
        for (i32 i = 1; i <= values[0]; ++i) values[i] = answer[i];
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_kmmchkalm(u16 handle, i32 unit, u32* state)
{
    return framed_for_unit(handle, unit, {state}, [=](HandleRecord& record) -> i16 {
        return read_kmm_alarm(record, *state) == 0 ? RC_OK : RC_UNKNOWN;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_kmmsysdt(u16 handle, i32 unit, i32 value, MachineManagerSystemData* data)
{
    return framed_for_unit(handle, unit, {data}, [=](HandleRecord& record) -> i16 {
        MachineManagerSystemData answer;
        const i16 result =
            ask(record, {.command = 0x20C5, .arg1 = unit, .arg2 = value, .type = DATA_BYTES}, answer);
        if (result == RC_OK) std::ranges::copy(answer.data, data->data);
        return result;
    });
}

// ---- Data --------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_kmmgetstart(u16 handle, i32 unit, i32 a, i32 b, const u32* words)
{
    return framed_for_unit(handle, unit, {words}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x20C6,
                            .arg1 = unit,
                            .arg2 = a,
                            .arg3 = b,
                            .data = std::span(words, 2),
                            .type = DATA_BYTES});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_kmmget(u16 handle, i32 unit, i32, i32 kind, MachineManagerRecord* data)
{
    return framed_for_unit(handle, unit, {data}, [=](HandleRecord& record) -> i16 {
        const auto bytes = std::as_writable_bytes(std::span<MachineManagerRecord, 1>(data, 1));
        return read_kmm_data(record, kind, bytes) == 0 ? RC_OK : RC_UNKNOWN;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_kmmgetend(u16 handle, i32 unit, i32 a, i32 b)
{
    return framed_for_unit(handle, unit, {}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x20C7, .arg1 = unit, .arg2 = a, .arg3 = b, .type = DATA_BYTES});
    });
}

// ---- Parameters --------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_kmmprmpage(u16 handle, i32 unit, i32 a, i32 b, i16 count,
                                           MachineManagerParamEntry* entries)
{
    return framed_for_unit(handle, unit, {entries}, [=](HandleRecord& record) -> i16 {
        constexpr i16 MOST = 20;
        if (count > MOST) return RC_LENGTH;
        const i16 wanted = std::max<i16>(count, 0);
        return ask(record,
                   {.command = 0x20C8,
                    .arg1 = unit,
                    .arg2 = a,
                    .arg3 = b,
                    .type = DATA_BYTES,
                    .length = wanted}, // entries, not bytes
                   std::span(entries, wanted));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrkmmprm(u16 handle, i32 unit, i32 a, i32 b, MachineManagerParamEntry* entry)
{
    return framed_for_unit(handle, unit, {entry}, [=](HandleRecord& record) {
        const Question question{.command = 0x20C9, .arg1 = unit, .arg2 = a, .arg3 = b, .data = *entry};
        return ask_list(record, question, std::span(entry, 1)).result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdkmmprmtp(u16 handle, const MachineManagerTransferBlock* block)
{
    return framed<transfer_params, Gate::capability>(handle, 0x20CA, 0x302B, block);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrkmmprmtp(u16 handle, const MachineManagerTransferBlock* block)
{
    return framed<transfer_params, Gate::capability>(handle, 0x20CB, 0x302C, block);
}

KALEP_EXPORT i16 KALEP_CALL cnc_kmmiochanl(u16 handle, u32* channel)
{
    return framed<Gate::capability>(handle, {channel}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x20E3, .type = DATA_BYTES, .length = sizeof *channel}, *channel);
    });
}
