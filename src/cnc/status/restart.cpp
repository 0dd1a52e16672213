#include "cnc/status/restart.h"

#include <algorithm>

#include "cnc/axes/axis_numbering.h"
#include "cnc/axes/presets.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

constexpr struct {
    u16 command;
    u16 values;
} INFO_TYPES[] = {{}, {0x1015, 35}, {0x1016, 2}, {0x1017, 1}, {0x1018, 1}}; // the first needs no request

constexpr i16 PROGRAM_RESTART_POSITIONS[] = {13, 14}; // kinds
constexpr i16 BLOCK_RESTART_POSITIONS[] = {15, 16};

// The positions of one kind directly behind those of the other.
i16 copy_restart_positions(HandleRecord& record, const i16 (&kinds)[2], i32 (&positions)[2 * MAX_AXES])
{
    i32* next = positions;
    for (const i16 kind : kinds) {
        ValuePair read[MAX_AXES];
        u32 count;
        if (i16 failed = read_positions(record, kind, ALL_AXES, read, count)) return failed;
        count = std::min<u32>(count, shown_axis_limit(record));
        next = std::transform(read, read + count, next, [](const ValuePair& pair) { return pair.value; });
    }
    return RC_OK;
}

struct OverstoreData {
    i32 values[4];
    u8 codes[4];
};
static_assert(sizeof(OverstoreData) == 20);

} // namespace

i16 read_restart_block_info(HandleRecord& record, i16 type, std::span<u32> values, u32& count)
{
    if (type < 0 || type > 4) return RC_ATTRIBUTE;
    if (type == 0) {
        if (values.empty()) return RC_LENGTH;
        count = 1;
        return read_block_count(record, record.path_index, values[0]) == 0 ? RC_OK : RC_UNKNOWN;
    }
    const auto [command, wanted] = INFO_TYPES[type];
    const Reply reply = ask(record, {.command = command, .arg2 = wanted - 1}, values);
    if (reply != RC_OK) return reply;
    count = std::max<i16>(reply.length, 0);
    return count <= values.size() ? RC_OK : RC_LENGTH;
}

i16 cnc_rstrseqsrch2_impl(HandleRecord& record, i32 option, u32 first, u32 second, u16 type, u16 mode)
{
    if (type > 1) return RC_NUMBER;
    if (mode > 1) return RC_ATTRIBUTE;
    return ask(record, {.command = 0x2020,
                        .arg1 = 2 * type + mode,
                        .arg2 = option,
                        .arg3 = second,
                        .data = first,
                        .flags = option == 0 ? u8{0x80} : u8{0}});
}

i16 cnc_rstrdstatus_impl(HandleRecord& record, u16* state)
{
    return read_restart_state(record, record.path_index, *state) == 0 ? RC_OK : RC_UNKNOWN;
}

i16 cnc_setrstraxis_impl(HandleRecord& record, i16 axis)
{
    i32 place = axis - 1; // the controller checks it
    if (axis_numbering(record) == AxisNumbering::alternative) {
        if (axis < 1) return RC_ATTRIBUTE;
        WrittenAxes axes;
        if (i16 wrong = find_callers_axes(record, axis, AllAxes::of_path, 1, axes)) return wrong;
        if (i16 wrong = axes.check_standard_places()) return wrong;
        place = axes.standard_places()[0];
    }
    return ask(record, {.command = 0x2198, .arg2 = place});
}

i16 cnc_clrrstraxis_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2198, .arg1 = 1});
}

i16 cnc_resetcntr_impl(HandleRecord& record, ResetCounter* counter)
{
    return read_reset_counter(record, record.path_index, *counter) == 0 ? RC_OK : RC_UNKNOWN;
}

i16 cnc_rdoverstore_impl(HandleRecord& record, OverstoreRecord* overstore)
{
    OverstoreData data{};
    for (int i = 0; i < 4; ++i) data.codes[i] = overstore->entries[i].code;
    if (i16 failed = ask(record, {.command = 0x1091, .data = data}, data)) return failed;
    for (int i = 0; i < 4; ++i) {
        auto& entry = overstore->entries[i];
        if (entry.code == 0) entry.code = data.codes[i];
        entry.value = data.values[i];
    }
    return RC_OK;
}

i16 cnc_wroverstore_impl(HandleRecord& record, const OverstoreRecord* overstore)
{
    OverstoreData data;
    for (int i = 0; i < 4; ++i) {
        data.values[i] = overstore->entries[i].value;
        data.codes[i] = overstore->entries[i].code;
    }
    return ask(record, {.command = 0x20E4, .data = data});
}

i16 cnc_clroverstore_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x20E5});
}

i16 cnc_chgoverstore_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x20E6});
}

// The controller wants four words and answers as many; only the first has a meaning.
i16 cnc_rdoverstoremode_impl(HandleRecord& record, u32* mode)
{
    u32 words[4] = {*mode};
    const i16 result = ask(record, {.command = 0x1092, .data = words}, words);
    if (result == RC_OK) *mode = words[0];
    return result;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdprstrinfo(u16 handle, RestartInfoRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        const std::span<u32> values[] = {
            {&info->block_count, 1}, info->values1, info->values2, {&info->value3, 1}, {&info->value4, 1}};
        for (i16 type = 0; type < 5; ++type) {
            u32 count;
            if (i16 failed = read_restart_block_info(record, type, values[type], count)) return failed;
            info->counts[type] = count;
        }
        return copy_restart_positions(record, PROGRAM_RESTART_POSITIONS, info->positions);
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdprstrinfom(u16 handle, RestartInfoRecord* info)
{
    return cnc_rdprstrinfo(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdblockcount(u16 handle, RestartInfoRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        u32 count;
        if (i16 failed = read_restart_block_info(record, 0, {&info->block_count, 1}, count)) return failed;
        info->counts[0] = count;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdbrstrinfo(u16 handle, RestartPositionsRecord* positions)
{
    return framed<Gate::capability>(handle, {positions}, [&](HandleRecord& record) {
        return copy_restart_positions(record, BLOCK_RESTART_POSITIONS, positions->positions);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrseqsrch(u16 handle, u32 first, u32 second, i16 type, i16 mode)
{
    return cnc_rstrseqsrch2(handle, first, second, type, mode, 0);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrseqsrch2(u16 handle, u32 first, u32 second, i16 type, i16 mode,
                                             i32 option)
{
    return framed<cnc_rstrseqsrch2_impl, Gate::capability>(handle, option, first, second, type, mode);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrdstatus(u16 handle, u16* state)
{
    return framed<cnc_rstrdstatus_impl, Gate::capability>(handle, state);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdoverstore(u16 handle, OverstoreRecord* overstore)
{
    return framed<cnc_rdoverstore_impl, Gate::capability>(handle, overstore);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wroverstore(u16 handle, const OverstoreRecord* overstore)
{
    return framed<cnc_wroverstore_impl, Gate::capability>(handle, overstore);
}

KALEP_EXPORT i16 KALEP_CALL cnc_clroverstore(u16 handle)
{
    return framed<cnc_clroverstore_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_chgoverstore(u16 handle)
{
    return framed<cnc_chgoverstore_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdoverstoremode(u16 handle, u32* mode)
{
    return framed<cnc_rdoverstoremode_impl, Gate::capability>(handle, mode);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setrstraxis(u16 handle, i16 axis)
{
    return framed<cnc_setrstraxis_impl, Gate::capability>(handle, axis);
}
KALEP_EXPORT i16 KALEP_CALL cnc_clrrstraxis(u16 handle)
{
    return framed<cnc_clrrstraxis_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_resetcntr(u16 handle, u16* counters)
{
    return framed(handle, {counters}, [=](HandleRecord& record) {
        ResetCounter counter;
        const i16 result = cnc_resetcntr_impl(record, &counter);
        if (result == RC_OK) {
            counters[0] = counter.first;
            counters[1] = counter.second;
        }
        return result;
    });
}
