// Remote commands for tool offsets and measured tools.
#include "cnc/offsets/tool_offset_kinds.h"
#include "cnc/offsets/tool_offsets.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// How many values the client's kind has for each offset.
struct ValuesOfKind {
    Sent<u16> kind;

    u32 value(const Call& call) const { return tofs_form(call.record, kind.value(call)).values; }
};

constexpr Command COMMANDS[] = {
    {8, run<cnc_rdtofsr_impl, A1, A3W, changed<A2>, COUNT, list<VALUES, Range{A1, A2}, ValuesOfKind{A3W}>>},
    {9, run<cnc_wrtofsr_impl, A1, A3W, A2, data_list<VALUES>>},
    {10, run<cnc_rdtofsinfo2_impl, answer<6>>},
    {200, run<cnc_tofs_rnge_impl, A1, A3W, answer<VALUES>, answer<VALUES>, answer<U32>>},
    {404, run<cnc_rdtlmsinfo_impl, answer<54>>},
    {405, run<cnc_rdtofsenbl_impl, answer<BYTES>>},
    {406, run<cnc_wrtofsms_impl, A1, A2>},
    {439, run<cnc_clrtofs_impl, A1W>},
};

} // namespace

std::span<const Command> tool_offset_commands()
{
    return COMMANDS;
}

} // namespace kalep
