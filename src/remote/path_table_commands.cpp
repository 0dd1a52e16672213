// Remote commands for path table operation.
#include "cnc/path_tables/path_tables.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Clients have less room for the second text.
i16 read_conversion_alarm(HandleRecord& record, u32& alarm, char (&text1)[256], char (&text2)[128])
{
    char whole[130] = {};
    const i16 result = cnc_rdptcnvalm_impl(record, &alarm, text1, whole);
    copy_text(whole, text2);
    return result;
}

constexpr Command COMMANDS[] = {
    // Conversion
    {468, run<cnc_startptcnv_impl, data<U16, 10>>},
    {469, run<cnc_rdptcnvinfo_impl, answer<U16, 10>, answer<U32, 10>, answer<U16, 10>>},
    {470, run<read_conversion_alarm, answer<U32>, answer<BYTES, 256>, answer<BYTES, 128>>},

    // What runs
    {471, run<cnc_rdptaxitablestatus_impl, A1W, A2W, answer<"4*f64 7*u16 2*x8">>},
    {472, run<cnc_rdptsptablestatus_impl, A1W, A2W, answer<"4*f64 3*u32 5*u16 2*x8">>},
    {473, run<cnc_rdptaxfunctablestatus_impl, A1W, answer<"3*f64 3*u32 8*u16 4*x8">>},
    {474, run<cnc_rdptexedistalm_impl, answer<U32>>},

    // Tables
    {517, run<cnc_clrptdata_impl>},
    {518, run<cnc_ptlink_impl, A1W>},
    {634, run<cnc_rdptstoptime_impl, answer<F64>>},
    {635, run<cnc_wrptstoptime_impl, data<F64>>},
};

} // namespace

std::span<const Command> path_table_commands()
{
    return COMMANDS;
}

} // namespace kalep
