// Remote commands for the controller's status, clock, names and positions.
#include <cstring>

#include "cnc/axes/axis_names.h"
#include "cnc/axes/axis_numbering.h"
#include "cnc/axes/axis_status.h"
#include "cnc/axes/axis_units.h"
#include "cnc/axes/exdigit_positions.h"
#include "cnc/axes/figures.h"
#include "cnc/axes/positions.h"
#include "cnc/axes/spindle_data.h"
#include "cnc/status/statinfo.h"
#include "cnc/status/sysinfo.h"
#include "cnc/status/timers.h"
#include "core/handle/remote_lock.h"
#include "core/link/views.h"
#include "core/node_work_area.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/remote_items.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// ---- Bodies that only remote clients reach -----------------------------------------------------------

i16 read_system_information(HandleRecord& record, SysInfoRecord& info)
{
    const i16 result = cnc_sysinfo_impl(record, &info);
    if (info.mt_letters[0] == ' ' && info.mt_letters[1] == 'W') info.mt_letters[0] = '_';
    return result;
}

i16 open_session(HandleRecord& record, const u8 (&code)[8], SysInfoRecord& info)
{
    if (i16 refused = remote_unlock(record, code)) return refused;
    return read_system_information(record, info);
}

i16 read_open_words(HandleRecord& record, u16& a, u16& b)
{
    a = static_cast<u16>(record.node_work_area->open_word_a);
    b = static_cast<u16>(record.node_work_area->open_word_b);
    return RC_OK;
}

i16 read_option(HandleRecord& record, i32 option, u32& value)
{
    u32 size = sizeof value;
    return cnc_getlibopt_impl(record, option, &value, &size);
}

// The status without its first two words.
template <typename Status, i16 (*read)(HandleRecord&, Status*), std::size_t count>
i16 read_from_mode_on(HandleRecord& record, i16 (&words)[count])
{
    constexpr std::size_t SKIPPED = offsetof(StatInfoRecord, mode);
    static_assert(sizeof words == sizeof(Status) - SKIPPED);
    Status status{};
    const i16 result = read(record, &status);
    std::memcpy(words, reinterpret_cast<const std::byte*>(&status) + SKIPPED, sizeof words);
    return result;
}

// ---- Commands with a shape of their own --------------------------------------------------------------

i16 accept(Call&)
{
    return RC_OK;
}
i16 refuse_packet(Call&)
{
    throw PacketError::refused;
}

// Two words for each axis.
void answer_pairs(Call& call, std::span<const u16> first, std::span<const u16> second)
{
    struct Pair {
        u16 first, second;
    };
    const std::span pairs = call.list<"2*u16", Pair>(first.size());
    for (u32 i = 0; i < pairs.size(); ++i) pairs[i] = {first[i], second[i]};
}

i16 read_figures(Call& call)
{
    const i16 kind = A1W.get<i16>(call);
    const u32 axes = kind == FIGURES_OF_AXES || kind == FIGURES_OF_AXES_SHOWN ? call.max_axes() : 1;
    u16 digits, decimals[MAX_AXES] = {}, machine_decimals[MAX_AXES] = {};
    const std::span programs(decimals, axes), machine(machine_decimals, axes);
    if (i16 failed = read_figure_data(call.record, kind, digits, programs, machine)) return failed;
    call.answer<U32>() = digits;
    answer_pairs(call, programs, machine);
    return RC_OK;
}

i16 read_units(Call& call)
{
    const i16 kind = A1W.get<i16>(call);
    const u32 axes = kind > UNITS_OF_PATH ? call.max_axes() : 1;
    u16 units[MAX_AXES] = {}, machine_units[MAX_AXES] = {};
    const std::span programs(units, axes), machine(machine_units, axes);
    if (i16 failed = read_axis_unit_codes(call.record, kind, programs, machine)) return failed;
    answer_pairs(call, programs, machine);
    return RC_OK;
}

i16 read_spindle_entries(Call& call)
{
    struct Entry {
        ValuePair value;
        u16 word, unused;
    };
    ValuePair values[MAX_SPINDLES] = {};
    u16 words[MAX_SPINDLES] = {};
    u32 count;
    if (i16 failed =
            read_spindle_data(call.record, A1W.get<i16>(call), A2W.get<i16>(call), values, words, count))
        return failed;
    value_entries_to_wire(std::as_writable_bytes(std::span(values)), count);
    const std::span entries = call.list<BYTES, Entry>(count);
    for (u32 i = 0; i < entries.size(); ++i) entries[i] = {values[i], bswap16(words[i]), 0};
    return RC_OK;
}

i16 read_exdigit_positions(Call& call)
{
    u32 axes; // of the path; zeros follow for the rest
    return read_positions_exdgt(call.record, A1W.get<i16>(call),
                                call.list<"f64 2*u32", ExDigitPositionRecord>(call.max_axes()), axes);
}

// ---- The controller's memory -------------------------------------------------------------------------

// RC_ATTRIBUTE for an area that isn't there, RC_NUMBER for bytes outside of it.
i16 find_shared(const Call& call, std::uint64_t bytes, std::byte*& memory)
{
    const u16 area = A1W.get<u16>(call);
    if (!view_address(area, 0, 0)) return RC_ATTRIBUTE;
    memory = view_address(area, A2.get<u32>(call), bytes);
    return memory ? RC_OK : RC_NUMBER;
}

template <RecordType type>
i16 read_items(Call& call)
{
    const std::span items = std::as_writable_bytes(call.list<type>(A4.get<u32>(call)));
    std::byte* memory;
    if (i16 wrong = find_shared(call, items.size(), memory)) return wrong;
    copy_shared(memory, items.data(), items.size());
    return RC_OK;
}

template <RecordType type>
i16 write_items(Call& call)
{
    const std::span items = std::as_bytes(call.data_list<type>());
    std::byte* memory;
    if (i16 wrong = find_shared(call, items.size(), memory)) return wrong;
    copy_shared(items.data(), memory, items.size());
    return RC_OK;
}

// By the width of the items that travel, which is argument 3. Other widths are answered with nothing.
i16 read_memory(Call& call)
{
    constexpr i16 (*READERS[])(Call&) = {read_items<BYTES>, read_items<U16>, read_items<U32>};
    const u32 width = A3.get<u32>(call);
    return width < std::size(READERS) ? READERS[width](call) : i16{RC_OK};
}
i16 write_memory(Call& call)
{
    constexpr i16 (*WRITERS[])(Call&) = {write_items<BYTES>, write_items<U16>, write_items<U32>};
    const u32 width = A3.get<u32>(call);
    return width < std::size(WRITERS) ? WRITERS[width](call) : i16{RC_OK};
}

// ---- The table ---------------------------------------------------------------------------------------

constexpr Command COMMANDS[] = {
    // Actions
    {1, run<cnc_start_impl>},
    {2, run<cnc_reset_impl>},
    {244, run<cnc_chglang_impl, A1B>},
    {709, run<cnc_reset2_impl>},

    // What the controller is
    {24, run<read_system_information, answer<"2*u16 14*x8">>},
    {247, run<cnc_chkversion_impl, answer<U32>>},
    {345, run<read_open_words, answer<U16>, answer<U16>>},
    {440, run<cnc_rdsyssoft3_impl, A1W, COUNT16, answer<U16>, list<"u16 10*x8", A2W>>},
    {441, run<cnc_rdsyshard_impl, A1W, COUNT32, list<"2*u32 6*u16", A2W>>},
    {558, run<cnc_rdsyssoft3_str_impl, A1W, COUNT16, answer<U16>, list<"u16 26*x8", A2W>>},
    {559, run<cnc_rdsyshard_str_impl, A1W, COUNT16, answer<U16>, list<"u16 14*x8 u16 38*x8", A2W>>},
    {787, run<cnc_rdioassigned_impl, answer<U16>, answer<U16>>},
    {788, run<cnc_rdipltp_impl, answer<BYTES>, answer<BYTES>>},
    {833, run<open_session, data<BYTES, 8>, answer<"2*u16 14*x8">>},

    // Status
    {25, run<read_from_mode_on<StatInfoRecord, read_statinfo_words, 7>, answer<"7*u16">>},
    {152, run<read_statinfo_word1, answer<U16>>},
    {225, run<read_statinfo_word0, answer<U16>>},
    {226, run<read_from_mode_on<StatInfo2Record, cnc_statinfo2_impl, 11>, answer<U16, 11>>},
    {807, run<cnc_statinfo_bg_impl, answer<"9*u16">>},

    // Clock, timers and switches
    {69, run<read_date_time, A1W, answer<"6*u16">>},
    {70, run<cnc_settimer_impl, A1W, data<"6*u16">>},
    {277, run<cnc_rdmenuswitch_impl, answer<U32>>},
    {278, run<cnc_wrmenuswitch_impl, A1, data<U32>>},
    {288, run<cnc_rdtimer_impl, A1W, answer<BYTES, 8>>},
    {289, run<cnc_wrtimer_impl, A1W, data<BYTES, 8>>},

    // Axes and spindles
    {27, read_figures},
    {64, run<read_spindle_values, A1W, A2W, list<VALUES>, COUNT>},
    {136, read_units},
    {137, run<read_axis_names, A1W, list<BYTES>, COUNT>},
    {138, run<read_spindle_names, A1W, list<BYTES>, COUNT>},
    {163, run<read_axis_status, A1W, A2W, list<U32>, COUNT>},
    {164, run<read_axis_count, A1W, answer<U16>>},
    {394, run<read_exaxis_names, 1, list<BYTES>, COUNT>},
    {395, run<read_exspindle_names, 1, list<BYTES>, COUNT>},
    {669, run<cnc_rdrelaxis_impl, A1W, A2W, COUNT, list<"2*u16", A3W>>},
    {670, run<cnc_rdabsaxis_impl, A1W, A2W, A3W, COUNT, list<U16, A4W>>},
    {832, read_spindle_entries},
    {920, run<read_exaxis_names_cut, 0, list<BYTES>, COUNT>},
    {921, run<read_exaxis_names_cut, 1, list<BYTES>, COUNT>},

    // Positions
    {38, run<read_positions, A1W, A2W, list<VALUES>, COUNT>},
    {718, read_exdigit_positions},
    {742, run<read_positions_bg, A1W, A2W, list<VALUES>, COUNT>},

    // The path's item table, and records that only remote clients read
    {724, run<remote_read_item_table, A1, list<U32, A2>, COUNT>},
    {725, run<remote_write_item_table, A1, data_list<U32, A2>, COUNT32>},
    {732, run<remote_read_record_2293, answer<"2*u16 8*x8">>},
    {733, run<remote_list_records, changed<A1W, U16>, list<"24*x8 27*u16", A2W>, COUNT>},

    // The library
    {39, read_memory},
    {40, write_memory},
    {410, accept},
    {411, accept},
    {425, refuse_packet},
    {730, run<read_option, A1, answer<U32>>},
    {731, run<cnc_setlibopt_impl, A1, data<U32>, 4>},
};

} // namespace

std::span<const Command> status_commands()
{
    return COMMANDS;
}

} // namespace kalep
