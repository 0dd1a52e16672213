// Remote commands for the waveform diagnosis, and the tool table, data and waves of SOC.
#include <algorithm>
#include <array>
#include <vector>

#include "cnc/servo/soc_data.h"
#include "cnc/servo/soc_tool_table.h"
#include "cnc/servo/wave_data.h"
#include "cnc/servo/wave_params.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr OwnRecords SOC_ENTRIES{SOC_ENTRY_BYTES, soc_entries_to_wire, soc_entries_from_wire};

constexpr RecordType WAVE_PARAMS = "3*u16 2*x8 u32 4*u16 2*u32 2*u16 u32 40*(2*u16 2*x8 u16 2*u32)";

// ---- The tool table of SOC ---------------------------------------------------------------------------

// A cell behind its type, which also tells its byte order.
struct SocEntry {
    u8 type;
    u8 reserved[3];
    SocDataCell cell;
};

// Cut already, as the client gets or sends only the cells that a request carries.
i16 get_window(const Call& call, const SocLimits& limits, SocToolWindow& window)
{
    window = {.row_start = A1W.get<i16>(call),
              .column_start = A3W.get<i16>(call),
              .row_count = A2W.get<i16>(call),
              .column_count = A4W.get<i16>(call),
              .row_max = -1,
              .column_max = -1};
    return cut_soc_window(call.record, limits, window);
}

i16 read_attributes(Call& call)
{
    SocToolWindow window;
    if (i16 refused = get_window(call, SOC_ATTRIBUTES, window)) return refused;
    const std::span cells = call.list<BYTES, SocAttrCell>(cell_count(window));
    const i16 result = cnc_rdsoc_tlatrr_impl(call.record, window, cells.data());
    for (SocAttrCell& cell : cells) cell.attribute = bswap16(cell.attribute);
    return result;
}

// Clients read the attributes in the host's byte order here.
i16 read_attributes2(Call& call)
{
    SocToolWindow window;
    if (i16 refused = get_window(call, SOC_ATTRIBUTES2, window)) return refused;
    i16(&place)[4] = call.answer<U16, i16[4]>();
    const std::span cells = call.list<BYTES, SocAttrCell>(cell_count(window));
    if (i16 failed = cnc_rdsoc_tlattr2_impl(call.record, window, cells.data())) return failed;
    std::ranges::copy(
        std::to_array({window.row_start, window.column_start, window.row_count, window.column_count}), place);
    call.count() = cell_count(window);
    return RC_OK;
}

using ReadAttributes = i16(HandleRecord&, SocToolWindow&, SocAttrCell*);
using ReadCells = i16(HandleRecord&, SocToolWindow&, SocDataCell*);

i16 read_entries(HandleRecord& record, ReadAttributes& read_types, ReadCells& read_cells,
                 SocToolWindow& window, std::span<SocEntry> entries)
{
    SocAttrCell attributes[SOC_DATA.cells]{};
    SocDataCell cells[SOC_DATA.cells]{};
    if (i16 failed = read_types(record, window, attributes)) return failed;
    const SocToolWindow with_types = window;
    if (i16 failed = read_cells(record, window, cells)) return failed;
    const bool fits =
        window.row_count == with_types.row_count && window.column_count == with_types.column_count;
    if (!fits) return RC_LENGTH;
    for (u32 i = 0; i < cell_count(window); ++i) entries[i] = {attributes[i].type, {}, cells[i]};
    return RC_OK;
}

i16 read_tool_data(Call& call)
{
    SocToolWindow window;
    if (i16 refused = get_window(call, SOC_DATA, window)) return refused;
    const std::span entries = call.list<SOC_ENTRIES, SocEntry>(cell_count(window));
    return read_entries(call.record, cnc_rdsoc_tlatrr_impl, cnc_rdsoc_tldat_impl, window, entries);
}

i16 read_tool_data2(Call& call)
{
    SocToolWindow window;
    if (i16 refused = get_window(call, SOC_READ_DATA2, window)) return refused;
    i16(&counts)[2] = call.answer<U16, i16[2]>();
    const std::span entries = call.list<SOC_ENTRIES, SocEntry>(cell_count(window));
    if (i16 failed =
            read_entries(call.record, cnc_rdsoc_tlattr2_impl, cnc_rdsoc_tldat2_impl, window, entries))
        return failed;
    counts[0] = window.row_count;
    counts[1] = window.column_count;
    call.count() = cell_count(window);
    return RC_OK;
}

std::vector<SocDataCell> sent_cells(std::span<const SocEntry> entries)
{
    std::vector<SocDataCell> cells(entries.size());
    std::ranges::transform(entries, cells.begin(), &SocEntry::cell);
    return cells;
}

// As far as a cut window goes among the client's entries, whose rows are as wide as it said.
u32 cells_sent(const Call& call, const SocToolWindow& cut)
{
    return cell_count(cut) ? (cut.row_count - 1) * A4W.get<i16>(call) + cut.column_count : 0;
}

i16 write_tool_data(Call& call)
{
    SocToolWindow window;
    if (i16 refused = get_window(call, SOC_DATA, window)) return refused;
    const std::vector cells = sent_cells(call.data_list<SOC_ENTRIES, SocEntry>(cells_sent(call, window)));
    window.column_count = A4W.get<i16>(call);
    return cnc_wrsoc_tldat_impl(call.record, window, cells.data());
}

// The first row tells the types of the columns. Clients read the counts in the host's byte order.
i16 write_tool_data2(Call& call)
{
    SocToolWindow window;
    if (i16 refused = get_window(call, SOC_WRITE_DATA2, window)) return refused;
    const std::span entries = call.data_list<SOC_ENTRIES, SocEntry>(cell_count(window));
    i16(&counts)[2] = call.answer<BYTES, i16[2]>();
    i8 types[SOC_WRITE_DATA2.cells];
    std::ranges::transform(entries, types, [](const SocEntry& entry) { return static_cast<i8>(entry.type); });
    const i16 result = cnc_wrsoc_tldat2_impl(call.record, window, types, sent_cells(entries).data());
    counts[0] = window.row_count;
    counts[1] = window.column_count;
    return result;
}

// ---- Waves of SOC ------------------------------------------------------------------------------------

i16 read_soc_wave(Call& call)
{
    call.answer<U32>(); // always 0
    return run<cnc_rdsoc_wave_impl, COUNT, list<U16, A1>>(call);
}

// ---- The table ---------------------------------------------------------------------------------------

constexpr Command COMMANDS[] = {
    // The waveform diagnosis
    {130, run<cnc_wavestart_impl>},
    {131, run<cnc_wavestop_impl>},
    {132, run<cnc_wavestat_impl, answer<U16>>},
    {552, run<cnc_rdwaveprm3_impl, answer<WAVE_PARAMS>>},
    {553, run<cnc_wrwaveprm3_impl, data<WAVE_PARAMS>>},
    {554, run<read_wave_channel_info, A1W, answer<"3*u16 2*x8 4*u32 6*u16">>},
    {555, run<read_wave_samples, A1W, A2, COUNT, list<U16, A3>>},

    // SOC
    {839, run<cnc_rdsoc_curdat_impl, A1W,
              answer<"2*u16 4*x8 3*u16 2*x8 2*(4*u16 4*x8) 2*u16 8*x8 4*u16 2*u32 4*x8">>},
    {840, read_attributes},
    {841, read_tool_data},
    {842, write_tool_data},
    {845, read_soc_wave},
    {846, run<cnc_rdsoc_wave_end_impl>},
    {898, run<cnc_rdsoc_wave_start2_impl, A1W, data<"4*u32">>},
    {899, read_attributes2},
    {900, read_tool_data2},
    {901, write_tool_data2},
};

} // namespace

std::span<const Command> wave_commands()
{
    return COMMANDS;
}

} // namespace kalep
