// Remote commands for tool offsets and measured tools.
#include <algorithm>
#include <cstring>

#include "cnc/offsets/jog_mdi.h"
#include "cnc/offsets/measurement.h"
#include "cnc/offsets/quick_setting.h"
#include "cnc/offsets/tool_offset_kinds.h"
#include "cnc/offsets/tool_offsets.h"
#include "cnc/offsets/tool_sizes.h"
#include "cnc/params/work_set_error.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr RecordType WORK_SET_ERROR = "16*u32 63*(2*u16 u32) 2*u16";

// How many values the client's kind has for each offset.
struct ValuesOfKind {
    SentArgument<u16> kind;

    u32 value(const Call& call) const { return tofs_form(call.record, kind.value(call)).values; }
};

i16 read_tamrix(HandleRecord& record, u8 (&bytes)[4], i32 (&values)[12])
{
    TamrixRecord tamrix;
    if (i16 failed = cnc_rdtamrix_impl(record, &tamrix)) return failed;
    std::ranges::copy(tamrix.bytes, bytes);
    std::ranges::copy(tamrix.values, values);
    return RC_OK;
}

i16 read_quick_tool_offset(HandleRecord& record, u32& number)
{
    u16 read = 0;
    const i16 result = cnc_gettolnum_qset_impl(record, &read);
    number = read;
    return result;
}

i16 read_jog_mdi(Call& call)
{
    constexpr RecordLayout ANSWER = "6*(4*x8 u32) 32*x8 96*(4*x8 2*u32) u32"_record;
    constexpr u32 LEFT_OUT = offsetof(JogMdiRecord, bytes), REST = offsetof(JogMdiRecord, last_item);
    std::byte(&answer)[ANSWER.size] = call.answer<BYTES, std::byte[ANSWER.size]>();
    JogMdiRecord jog;
    if (i16 failed = cnc_rdjogmdi_impl(call.record, &jog)) return failed;
    std::memcpy(answer, &jog, LEFT_OUT);
    std::memcpy(answer + LEFT_OUT, &jog.last_item, sizeof jog - REST);
    swap_record(ANSWER, answer);
    return RC_OK;
}

// The client gets an empty byte for each record that was taken.
i16 write_tool_sizes(Call& call)
{
    const std::span sizes = call.data_list<"4*u32 12*x8", ToolGeomSizeExtRecord>(A4W.value(call));
    call.list<BYTES>(sizes.size());
    return cnc_wrtlgeomsize_ext_impl(call.record, A1W.get<i16>(call), A2W.get<i16>(call), A3W.get<i16>(call),
                                     &call.count<i16>(), sizes.data());
}

constexpr Command COMMANDS[] = {
    {8, run<cnc_rdtofsr_impl, A1, A3W, changed<A2>, COUNT, list<VALUES, Range{A1, A2}, ValuesOfKind{A3W}>>},
    {9, run<cnc_wrtofsr_impl, A1, A3W, A2, data_list<VALUES>>},
    {10, run<cnc_rdtofsinfo2_impl, answer<"u32 2*u16">>},
    {200, run<cnc_tofs_rnge_impl, A1, A3W, answer<VALUES>, answer<VALUES>, answer<U32>>},
    {404, run<cnc_rdtlmsinfo_impl, answer<"5*u32">>},
    {405, run<cnc_rdtofsenbl_impl, answer<BYTES>>},
    {406, run<cnc_wrtofsms_impl, A1, A2>},
    {439, run<cnc_clrtofs_impl, A1W>},

    // Measurement
    {397, run<read_tamrix, answer<BYTES, 4>, answer<U32, 12>>},
    {398, run<cnc_rdenblinfo_impl, answer<BYTES>>},
    {399, run<cnc_rdcenblinfo_impl, answer<BYTES>>},
    {400, run<cnc_rdzofsmes_impl, A1, A2, A3, answer<U32>, answer<U32>>},
    {401, run<cnc_rdtldata_impl, answer<U32, 2>>},
    {402, run<cnc_wrtldata_impl, A1, A2, A3>},
    {403,
     run<cnc_rdcenter_impl, answer<U32>, answer<U32>, answer<U32>, answer<U32>, answer<U32>, answer<U32>>},
    {636, run<cnc_rdwseterror_impl, A1W, A2W, A3W, answer<WORK_SET_ERROR>>},
    {637, run<cnc_wrwseterror_impl, A1W, A2W, A3W, data<WORK_SET_ERROR>>},

    // Quick setting
    {665, run<cnc_wrtofsdrctinp_impl, A1W, A2W, data<U32, 2>>},
    {752, run<read_quick_tool_offset, answer<U32>>},
    {805, run<cnc_settolnum_qset_impl, A1W>},
    {856, run<cnc_setzofsnum_qset_impl, A1W>},
    {857, run<cnc_getzofsnum_qset_impl, answer<U16>>},

    // Sizes of tools
    {490, write_tool_sizes},
    {491, run<cnc_rdtlgeomsize_ext_impl, A1W, A2W, COUNT, list<"4*u32 12*x8", A3W>>},
    {789, run<cnc_rdofslength_impl, answer<"2*u32">>},
    {797, run<cnc_rdtlgeomsize_ext2_impl, A1W, A2W, COUNT32, list<"10*u32 12*x8", A3W>>},
    {816, run<cnc_wrtlgeomsize_ext2_impl, A1W, A2W, A3W, COUNT32, data_list<"10*u32 12*x8", A4W>>},
    {910, run<cnc_rdtlgeomsize_impl, A1W, A2W, COUNT, list<"2*u32 12*x8", A3W>>},

    // JOG-MDI
    {407, read_jog_mdi},
    {408, run<cnc_wrjogmdi_impl, data_list<BYTES>>},
    {409, run<cnc_wrjogmdiclr_impl>},
};

} // namespace

std::span<const Command> tool_offset_commands()
{
    return COMMANDS;
}

} // namespace kalep
