/*
 * Puts single questions about measurement to the controller and hands the answers on without
 * converting them. Each body sends one question, and the exported function of the same name runs
 * it through `framed` behind the capability gate. Nothing is kept between calls, so they may come
 * in any order.
 */
#include "cnc/offsets/measurement.h"

#include "core/handle/frame.h"
#include "core/link/ask.h"

namespace kalep
{

// The answer goes straight into the caller's record, so the layout of TamrixRecord has to be that
// of the answer.
i16 cnc_rdtamrix_impl(HandleRecord& record, TamrixRecord* tamrix)
{
    return ask(record, {.command = 0x107E}, *tamrix);
}

// Differs from cnc_rdcenblinfo_impl in the command alone; both fetch a single byte, so one u8 is
// room enough.
i16 cnc_rdenblinfo_impl(HandleRecord& record, u8* info)
{
    return ask(record, {.command = 0x0063}, *info);
}

i16 cnc_rdcenblinfo_impl(HandleRecord& record, u8* info)
{
    return ask(record, {.command = 0x0064}, *info);
}

// One pair serves both ways: it carries b and c to the controller, and the answer then overwrites
// it. `a` goes as an argument instead.
i16 cnc_rdzofsmes_impl(HandleRecord& record, u32 a, u32 b, u32 c, u32* out1, u32* out2)
{
    u32 pair[] = {b, c};
    if (i16 failed = ask(record, {.command = 0x107F, .arg1 = a, .data = pair, .type = DATA_PAIRS}, pair))
        return failed;
    *out1 = pair[0];
    *out2 = pair[1];
    return RC_OK;
}

i16 cnc_rdtldata_impl(HandleRecord& record, ToolDataPair* data)
{
    return ask(record, {.command = 0x107D}, *data);
}

// Splits its values as cnc_rdzofsmes_impl does: `a` as an argument, b and c as one pair of data.
i16 cnc_wrtldata_impl(HandleRecord& record, u32 a, u32 b, u32 c)
{
    const u32 pair[] = {b, c};
    return ask(record, {.command = 0x2097, .arg1 = a, .data = pair, .type = DATA_PAIRS});
}

// The six words arrive together but callers want them in six places. They pass through `center`,
// so a failed question leaves all of the caller's values as they were; value1 gets center[0],
// value6 center[5].
i16 cnc_rdcenter_impl(HandleRecord& record, u32* value1, u32* value2, u32* value3, u32* value4, u32* value5,
                      u32* value6)
{
    u32 center[6];
    if (i16 failed = ask(record, {.command = 0x1080}, center)) return failed;
    u32* const values[] = {value1, value2, value3, value4, value5, value6};
    for (u32 i = 0; i < std::size(values); ++i) *values[i] = center[i];
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdtamrix(u16 handle, TamrixRecord* record)
{
    return framed<cnc_rdtamrix_impl, Gate::capability>(handle, record);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdenblinfo(u16 handle, u8* info)
{
    return framed<cnc_rdenblinfo_impl, Gate::capability>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcenblinfo(u16 handle, u8* info)
{
    return framed<cnc_rdcenblinfo_impl, Gate::capability>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdzofsmes(u16 handle, u32 a, u32 b, u32 c, u32* out1, u32* out2)
{
    return framed<cnc_rdzofsmes_impl, Gate::capability>(handle, a, b, c, out1, out2);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtldata(u16 handle, ToolDataPair* data)
{
    return framed<cnc_rdtldata_impl, Gate::capability>(handle, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtldata(u16 handle, u32 a, u32 b, u32 c)
{
    return framed<cnc_wrtldata_impl, Gate::capability>(handle, a, b, c);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcenter(u16 handle, u32* value1, u32* value2, u32* value3, u32* value4,
                                         u32* value5, u32* value6)
{
    return framed<cnc_rdcenter_impl, Gate::capability>(handle, value1, value2, value3, value4, value5,
                                                       value6);
}
