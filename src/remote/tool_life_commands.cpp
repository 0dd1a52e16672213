// Remote commands for the life of tools.
#include "cnc/tool_life/group_reads.h"
#include "cnc/tool_life/groups.h"
#include "cnc/tool_life/tool_life_writes.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Clients choose by a flag between how much is used and what the controller told of the path.
i16 read_limits(Call& call)
{
    if (call.request.flags & 1)
        return tlife_read_path_info(call.record, &call.answer<"5*u32", TlifePathInfo>());
    return tlife_read_limits(call.record, &call.answer<"5*u32", TlifeLimits>());
}

i16 read_count_over(HandleRecord& record, u32& count_over)
{
    u16 read = 0;
    const i16 result = cnc_rdcntover_impl(record, &read);
    count_over = read;
    return result;
}

i16 insert_tool(HandleRecord& record, u32 group, u32 at, u32 number)
{
    const TlifeNewTool tool{group, at, number};
    return cnc_instlifedt_impl(record, &tool);
}

constexpr Command COMMANDS[] = {
    {74, read_limits},
    {452, run<tlife_read_limits, answer<"5*u32">>},
    {782, run<read_count_over, answer<U32>>},

    // Groups
    {71, run<cnc_rdgrpid2_impl, A1, answer<U32>>},
    {72, run<cnc_rdusegrpid_impl, answer<"3*u32">>},
    {73, run<tlife_read_current_indexes, changed<A1, U32>, changed<A2>, COUNT, list<U32, Range{A1, A2}>>},
    {139, run<tlife_read_group_rows, changed<A1, U32>, changed<A2>, COUNT, list<"8*u32", Range{A1, A2}>>},
    {212, run<tlife_read_exchange_from1, COUNT, list<"2*u32", A1W>>},
    {447, run<tlife_read_info2_range, changed<A1W, U16>, changed<A2W, U16>, list<U32, Range{A1W, A2W}>>},
    {448, run<tlife_read_info3_range, changed<A1W, U16>, changed<A2W, U16>, list<U32, Range{A1W, A2W}>>},
    {449, run<cnc_rdgrpinfo4_impl, A1W, A2W, A3W, COUNT, list<"7*u32", A3W>>},
    {453, run<cnc_rdtlgrp_impl, A1W, COUNT, list<"9*u32", Range{A1W, A2W}>>},
    {76, run<cnc_wrgrpinfo_impl, A1, A2, COUNT, data_list<"5*u32">>},
    {81, run<cnc_wrcountr_impl, A1, A2, COUNT, data_list<U32>>},
    {82, run<cnc_clrcntinfo_impl, A1, A2>},
    {83, run<cnc_deltlifegrp_impl, A1>},
    {450, run<cnc_wrgrpinfo2_impl, A1W, A2W, data_list<U32, Range{A1W, A2W}>>},
    {451, run<cnc_wrgrpinfo3_impl, A1W, A2W, data_list<U32, Range{A1W, A2W}>>},

    // Tools
    {77, run<tlife_read_tool_entries, changed<A1, U32>, changed<A2, U32>, changed<A3>, COUNT,
             list<"4*u32", Range{A2, A3}>>},
    {79, run<tlife_read_tool_entry, changed<A1, U32>, changed<A2, U32>, answer<"4*u32">>},
    {78, run<cnc_wr2tlifedata_impl, A1, A2, A3, COUNT, data_list<"4*u32">>},
    {80, run<cnc_wr1tlifedat2_impl, A1, A2, data<"4*u32">>},
    {84, run<insert_tool, A1, A2, A3>},
    {85, run<cnc_deltlifedt_impl, A1, A2>},
};

} // namespace

std::span<const Command> tool_life_commands()
{
    return COMMANDS;
}

} // namespace kalep
