// Remote commands for macro variables.
#include "cnc/macros/custom_macros.h"
#include "cnc/macros/pmacros.h"
#include "cnc/macros/rtm_macros.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// All values that were asked for come first, then the names of those that there are.
i16 read_named(Call& call)
{
    const u32 wanted = A2.value(call);
    const std::span values = call.list<F64>(wanted);
    const std::span names = call.list<BYTES, MacroName32>(wanted);
    return read_macro_with_names(call.record, A1.value(call), &call.count(), names.data(), values.data());
}

constexpr Command COMMANDS[] = {
    {21, run<cnc_rdmacror_impl, A1, A2, COUNT, list<VALUES, Range{A1, A2}>>},
    {22, run<cnc_wrmacror_impl, A1, A2, COUNT, data_list<VALUES>>},
    {23, run<cnc_rdmacroinfo_impl, answer<"2*u32">>},
    {45, run<cnc_rdpmacror_impl, A1, A2, COUNT, list<VALUES, Range{A1, A2}>>},
    {46, run<write_all_pmacros, A1, A2, COUNT, data_list<VALUES>>},
    {47, run<read_pmacro_info, answer<"5*u32 2*u16">>},
    {167, run<cnc_rdmacror2_impl, A1, COUNT, list<F64, A2>>},
    {168, run<cnc_wrmacror2_impl, A1, COUNT32, data_list<F64>>},
    {169, run<cnc_rdpmacror2_impl, A1, A3W, COUNT, list<F64, A2>>},
    {170, run<cnc_wrpmacror2_impl, A1, A3W, COUNT32, data_list<F64>>},
    {231, run<read_pmacro_info2, answer<"6*u32 3*u16 2*x8">>},
    {300, run<read_pmacro_words, A1, A2, COUNT, list<U16, Range{A1, A2}>>},
    {301, run<write_pmacro_words, A1, A2, COUNT, data_list<U16>>},
    {475, run<cnc_getrtmrvars_impl, answer<U32>>},
    {476, run<cnc_rdrtmrvars_impl, A1, COUNT, list<F64, A2>>},
    {477, run<cnc_wrrtmrvars_impl, A1, COUNT32, data_list<F64>>},
    {478, run<cnc_getrtmrvar_impl, answer<U32>>},
    {479, run<cnc_rdrtmrvar_impl, A1, COUNT, list<F64, A2>>},
    {480, run<cnc_wrrtmrvar_impl, A1, COUNT32, data_list<F64>>},
    {629, read_named},
    {671, run<cnc_rdmacronum_impl, data_list<BYTES>, A1, answer<U32>, answer<U16>>},
    {793, run<cnc_rdpmacror_bg_impl, A1, COUNT32, list<F64, A2>>},
    {814, run<cnc_wrpmacror_bg_impl, A1, COUNT32, data_list<F64, A2>>},
};

} // namespace

std::span<const Command> macro_commands()
{
    return COMMANDS;
}

} // namespace kalep
