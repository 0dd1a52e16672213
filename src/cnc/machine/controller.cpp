#include "cnc/machine/controller.h"

#include "cnc/params/param_writer.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/pieces.h"
#include "core/tables/consistent.h"
#include "core/tables/node_tables.h"
#include "core/tables/program_tables.h"

namespace kalep
{

i16 cnc_rdcncid_impl(HandleRecord& record, CncIdRecord* id)
{
    return ask(record, {.command = 0x2188, .type = DATA_WORDS}, *id);
}

i16 cnc_validate_opt_impl(HandleRecord& record, u16 mode)
{
    if (mode > 1) return RC_DATA;
    return ask(record, {.command = 0x218F, .arg1 = mode});
}

i16 cnc_sramstat_impl(HandleRecord& record, i16 start, u16* count, SramStatusRecord* entries)
{
    constexpr u32 ENTRIES = 30;
    if (*count < 1) return RC_NUMBER;
    if (start < 0) return RC_DATA;
    const i32 end = start + *count;
    const Pieces pieces{.of = ENTRIES, .end = ANY_REFUSAL, .keep_count = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        return ask_list(record, {.command = 0x218E, .arg1 = start + done + 1, .arg2 = end, .arg3 = ENTRIES},
                        std::span(entries + done, n));
    });
}

// ---- The work zero -----------------------------------------------------------------------------------

namespace
{

// Parameters.
constexpr u16 HAS_WORK_ZERO = 9825; // bit 3
constexpr u16 WORK_ZEROS = 7182;
constexpr u16 OTHER_WORK_ZEROS = 17003;

i16 write_work_zeros(HandleRecord& record, i16 axis, const WrittenAxes& axes,
                     std::span<const ValuePair> values)
{
    ValuePair zeros[MAX_AXES];
    for (u32 i = 0; i < axes.range.count; ++i) zeros[i] = {values[i].value, axes.decimals.of(i, values[i])};
    const bool other = record.node_work_area->system.table153_flag6;
    return write_params(record,
                        {.number = other ? OTHER_WORK_ZEROS : WORK_ZEROS,
                         .axis = axis,
                         .values = {zeros, axes.range.count},
                         .type = PARAM_REAL},
                        {.of_path = true});
}

} // namespace

i16 cnc_workzero_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all)
{
    u8 available;
    if (read_param_bit(record, HAS_WORK_ZERO, 0x08, available) != RC_OK) return RC_UNKNOWN;
    if (!available) return RC_NO_OPTION;
    WrittenAxes axes;
    if (i16 wrong = find_callers_axes(record, axis, all, values.size(), axes)) return wrong;
    if (i16 wrong = axes.check_standard_places()) return wrong;

    if (!record.options[OPTION_KEEP_WORK_ZEROS])
        if (i16 failed = write_work_zeros(record, axis, axes, values)) return failed;
    return for_neighbours(axes.standard_places(), [&](i32 first, i32 last) -> i16 {
        return ask(record, {.command = 0x21C2, .arg1 = first, .arg2 = last, .type = DATA_WORDS});
    });
}

// ---- Actions -----------------------------------------------------------------------------------------

i16 cnc_set_cutcnd_exval_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2099});
}

// ---- What the kernel tells ---------------------------------------------------------------------------

i16 cnc_getpaxispath_impl(HandleRecord& record, i16* count, u16* paths)
{
    u16 table[10];
    if (read_paxis_path_table(record, table) != 0) return RC_NO_OPTION;
    if (*count < 1) return RC_NUMBER;
    *count = std::min<i16>(*count, std::size(table));
    std::copy_n(table, *count, paths);
    return RC_OK;
}

i16 cnc_getupdcount_impl(HandleRecord& record, std::span<u32> counts)
{
    return read_update_counts(record, record.path_index, counts) == 0 ? RC_OK : RC_UNKNOWN;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdcncid(u16 handle, CncIdRecord* id)
{
    return framed<cnc_rdcncid_impl>(handle, id);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sramstat(u16 handle, i16 start, u16* count, SramStatusRecord* entries)
{
    return framed<cnc_sramstat_impl>(handle, start, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_validate_opt(u16 handle, u16 mode)
{
    return framed<cnc_validate_opt_impl>(handle, mode);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpalaxis(u16 handle, i16 axis, i32* value)
{
    return framed(handle, {value}, [=](HandleRecord& record) -> i16 {
        if (axis < 1 || axis > shown_axis_count(record)) return RC_ATTRIBUTE;
        return ask(record, {.command = 0x10D8, .arg1 = axis - 1, .type = DATA_WORDS}, *value);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_workzero(u16 handle, i16 length, const AxisPresetRecord* zeros)
{
    return framed<write_preset<cnc_workzero_impl, AxisPresetRecord>>(handle, length, zeros);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrsignal_f(u16 handle, i16 a, u32 b)
{
    return framed(handle, {}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x1116, .arg1 = a, .arg2 = b});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_set_cutcnd_exval(u16 handle)
{
    return framed<cnc_set_cutcnd_exval_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_set_smth_exval(u16 handle)
{
    return framed<Gate::capability>(
        handle, {}, [](HandleRecord& record) { return ask(record, {.command = 0x2099, .arg1 = 1}); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_tpl_read(u16 handle, TplStateRecord* state)
{
    return framed<Gate::capability>(handle, {state}, [=](HandleRecord& record) -> i16 {
        struct Row {
            u16 values[2];
            u8 state, refusal, unused, busy;
        };
        const CncAddress place = kernel_symbol_address(record, 205);
        if (!place) return RC_NO_OPTION;
        Row row = kread<Row>(record, place);
        if (row.refusal & 1) return RC_CNC_CODE_9;
        if (row.refusal & 2) return 15;
        const BusyByte busy{record, place + offsetof(Row, busy)};
        if (read_consistently(busy, [&] { row = kread<Row>(record, place); }) != 0) return RC_BUSY;
        state->state = row.state;
        if (row.state) std::ranges::copy(row.values, state->values);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getpaxispath(u16 handle, i16* count, u16* paths)
{
    return framed<cnc_getpaxispath_impl, Gate::capability>(handle, count, paths);
}

KALEP_EXPORT i16 KALEP_CALL cnc_getupdcount(u16 handle, i16 count, u32* counts)
{
    return framed<Gate::capability>(handle, {counts}, [=](HandleRecord& record) {
        return cnc_getupdcount_impl(record, std::span(counts, std::max<i16>(count, 0)));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getvcprg(u16 handle, u32* number)
{
    return framed<Gate::capability>(handle, {number}, [=](HandleRecord& record) -> i16 {
        return read_vc_program_number(record, *number) == 0 ? RC_OK : RC_UNKNOWN;
    });
}
