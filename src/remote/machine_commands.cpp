// Remote commands for the controller itself and for functions around the machine.
#include <algorithm>

#include "cnc/machine/c_board.h"
#include "cnc/machine/conditions.h"
#include "cnc/machine/contour_control.h"
#include "cnc/machine/controller.h"
#include "cnc/machine/edm_cram.h"
#include "cnc/machine/fct_data.h"
#include "cnc/machine/mcode_groups.h"
#include "cnc/machine/safety.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Clients only learn whether the check can be made.
i16 make_cross_check(HandleRecord& record, i16 check)
{
    CrossCheck unsent;
    return cnc_get_crosschk_alarm_impl(record, check, unsent);
}

// The client tells the first word.
i16 read_fct_information(HandleRecord& record, u16 first, FctFssInfoRecord& info)
{
    info.words[0] = first;
    return cnc_rdfctfssinfo_impl(record, &info);
}

// ---- Memories ----------------------------------------------------------------------------------------
// A type tells how wide their items are. Those of 8 bytes travel as they are.

void turn_items(i16 type, std::span<std::byte> items)
{
    if (type == 1) convert_records("u16"_record, items);
    if (type == 2) convert_records("u32"_record, items);
}

i16 read_board_memory(Call& call)
{
    const i16 type = A1W.get<i16>(call);
    const std::span data = call.list<BYTES>(std::max(A3.get<i32>(call), 0));
    const i16 result = cnc_rdcbmem2_impl(call.record, type, A2.get<i32>(call), data);
    turn_items(type % 100, data);
    return result;
}

i16 write_board_memory(Call& call)
{
    const i16 type = A1W.get<i16>(call);
    const std::span data = call.data_list<BYTES>();
    turn_items(type % 100, data);
    return cnc_wrcbmem2_impl(call.record, type, A2.get<i32>(call), data);
}

i16 read_edm_memory(Call& call)
{
    const i16 type = A2W.get<i16>(call);
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    i32 count = A3.get<i32>(call);
    const std::span items = call.list<BYTES>(std::uint64_t(std::max(count, 0)) << type);
    const i16 result = cnc_rdedmcram_impl(call.record, A1.get<u32>(call), type, &count, items.data());
    call.count() = count << type;
    turn_items(type, items.first(count << type));
    return result == RC_LENGTH && count > 0 ? call.with_answer(result) : result;
}

i16 write_edm_memory(Call& call)
{
    const i16 type = A2W.get<i16>(call);
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    const std::span items = call.data_list<BYTES>();
    i32& count = call.answer<U32, i32>();
    count = items.size() >> type;
    turn_items(type, items);
    return cnc_wredmcram_impl(call.record, A1.get<u32>(call), type, &count, items.data());
}

// ---- Parameters of the C board -----------------------------------------------------------------------

void turn_board_params(const CbprmInfo& info, std::span<std::byte> records)
{
    constexpr u32 HEAD = 4;
    const u32 values = info.record_size - HEAD, count = records.size() / info.record_size;
    const auto turn = [&](u16 kind, u32 elements) {
        convert_variable_records(records, info.record_size, kind, elements, count);
    };
    switch (info.value_type) {
    case 3:
        return turn(127, values / 4);
    case 4:
        return turn(128, values / 8);
    default:
        return turn(125, 0);
    }
}

i16 read_board_params(Call& call)
{
    const i16 start = A1W.get<i16>(call), axis = A2W.get<i16>(call);
    i16 end = A3W.get<i16>(call);
    CbprmInfo info;
    if (i16 wrong = cbprm_info(call.record, start, axis, info)) return wrong;
    const std::span records = call.list<BYTES>(std::max(end - start + 1, 0) * info.record_size);
    i16 length = records.size();
    const i16 result = cnc_rdcbprm_impl(call.record, start, axis, &end, &length, records.data());
    if (result != RC_OK) return result;
    call.count() = length;
    turn_board_params(info, records.first(length));
    return RC_OK;
}

i16 write_board_params(Call& call)
{
    CbprmInfo info;
    if (i16 wrong = cbprm_info(call.record, A1W.get<i16>(call), A2W.get<i16>(call), info)) return wrong;
    const std::span records = call.data_list<BYTES>();
    turn_board_params(info, records);
    i16 length = records.size();
    return cnc_wrcbprm_impl(call.record, &length, A3B.get<u8>(call), records.data());
}

constexpr Command COMMANDS[] = {
    // M-code groups and contour control
    {119, run<cnc_rdmgrpdata_impl, A1, COUNT, list<"3*u32 20*x8", A2>>},
    {120, run<cnc_wrmgrpdata_impl, A1, COUNT, data_list<U32>>},
    {291, run<cnc_hpccatset_impl>},
    {292, run<cnc_hpccattune_impl, A1W, answer<U16>>},
    {293, run<cnc_hpccactfine_impl, answer<U16>>},
    {294, run<cnc_hpccselfine_impl, A1W>},

    // Conditions and safety functions
    {302, run<cnc_allowcnd_impl, A1W, list<U16>, COUNT>},
    {713, run<cnc_get_mccteststs_impl, A1W, answer<U32>, list<"5*u32", A1W>>},
    {714, run<cnc_get_flowmonitor_impl, A1W, COUNT, list<"2*u32", A2W>>},
    {715, run<make_cross_check, A1W>},
    {716, run<cnc_get_safetysts_impl, A1W, A2W, A3W, list<F64, A3W, 2>>},
    {717, run<cnc_get_safetysts2_impl, A1W, A2W, A3W, list<"2*f64 2*u16 4*x8", A3W>>},

    // The controller
    {232, run<cnc_rdcncid_impl, answer<U32, 4>>},
    {233, run<cnc_sramstat_impl, A1W, COUNT, list<"u16 30*x8", A2>>},
    {234, run<cnc_validate_opt_impl, A1W>},
    {303, run<cnc_workzero_impl, A1W, data_list<VALUES>, AllAxes::of_path>},
    {751, run<cnc_getpaxispath_impl, COUNT32, list<U16, A1W>>},
    {861, run<cnc_getupdcount_impl, list<U32, A1>>},
    {871, run<read_fct_information, A1W, answer<"16*u16">>},

    // Its memories, and the parameters of the C board
    {209, run<cnc_rdcbmem2_impl, 2, A1, list<BYTES, A2>>},
    {210, run<cnc_wrcbmem2_impl, 2, A1, data_list<BYTES>>},
    {563, read_board_memory},
    {564, write_board_memory},
    {550, read_edm_memory},
    {551, write_edm_memory},
    {626, read_board_params},
    {627, write_board_params},
    {628, run<cbprm_info, A1W, A2W, answer<U16, 3>>},
};

} // namespace

std::span<const Command> machine_commands()
{
    return COMMANDS;
}

} // namespace kalep
