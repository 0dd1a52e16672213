#include "core/tables/node_tables.h"

#include <algorithm>
#include <atomic>

#include "core/handle_record.h"
#include "core/node_work_area.h"

namespace kalep
{

// ---- What the controller is --------------------------------------------------------------------------

i32 read_system_header(HandleRecord& record, SystemHeader& header)
{
    struct Row {
        u32 kind;
        u32 counts[9];
        char series[4], version[4], model_code[4];
    } row;
    if (i32 absent = NodeField<Row>{SYSTEM}(record, row)) return absent;
    header.kind = row.kind == 1 ? 1 : row.kind == 2 ? 3 : 2;
    std::ranges::copy(row.series, header.series);
    std::ranges::copy(row.version, header.version);
    std::ranges::copy(row.model_code, header.model_code);
    return 0;
}

namespace
{

struct MachineKind {
    u32 code;
    u8 kind; // 2 for all other codes
};
constexpr MachineKind MACHINE_KINDS[] = {{1, 1}, {2, 3}, {10, 4}, {11, 5}, {12, 6}};

} // namespace

i32 read_machine_kind(HandleRecord& record, u8& kind)
{
    u32 code;
    if (i32 absent = NodeField<u32>{{.symbol = 236}}(record, code)) return absent;
    const auto known = std::ranges::find(MACHINE_KINDS, code, &MachineKind::code);
    kind = known == std::end(MACHINE_KINDS) ? 2 : known->kind;
    return 0;
}

// ---- What it has -------------------------------------------------------------------------------------

namespace
{

i32 read_kept_count(HandleRecord& record, Table table, u32 offset, i32& slot, i32& count)
{
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;
    count = kread_cached(record, address + offset, slot);
    return 0;
}

} // namespace

i32 read_max_axes(HandleRecord& record, i32& count)
{
    return read_kept_count(record, SYSTEM, 4, record.node_work_area->system.cached_max_axes_raw, count);
}

i32 read_max_spindles(HandleRecord& record, i32& count)
{
    return read_kept_count(record, LIMITS, 20, record.node_work_area->system.cached_max_spindles_raw, count);
}

// ---- How it is configured ----------------------------------------------------------------------------

namespace
{

constexpr NodeFieldOrZero<u8> read_pos_mode{SYSTEM_CONFIGURATION, 5};

}

bool has_double_positions(HandleRecord& record)
{
    return read_pos_mode(record) & 1;
}
bool corrects_tenfold_units(HandleRecord& record)
{
    return read_pos_mode(record) & 2;
}

i32 read_dtsv_state(HandleRecord& record, u16& state)
{
    i16 word;
    if (NodeField<i16>{SYSTEM_CONFIGURATION, 2}(record, word) != 0 || word < 0) return TABLE_ABSENT;
    state = static_cast<u16>(word);
    return 0;
}

i32 read_capability_bits(HandleRecord& record, u32& bits)
{
    u32 more;
    if (i32 absent = NodeField<u32>{{.symbol = 250}}(record, more)) return absent;
    std::atomic_ref(bits).fetch_or(more & 0xFF007FF7); // another handle may learn more at the same time
    return 0;
}

// ---- Macro variables that the kernel shares ----------------------------------------------------------

i32 read_mapped_macro_count(HandleRecord& record, u32& count)
{
    if (i32 absent = NodeField<u32>{MAPPED_MACROS, 0}(record, count)) return absent;
    count = std::min(count, MAX_MAPPED_MACROS);
    return 0;
}

i32 read_mapped_macro_numbers(HandleRecord& record, std::span<u32> numbers)
{
    const CncAddress address = kernel_symbol_address(record, MAPPED_MACROS.symbol);
    if (!address) return TABLE_ABSENT;
    kread(record, address + 4, numbers.data(), numbers.size());
    return 0;
}

i32 read_mapped_macro_value(HandleRecord& record, u32 path, u32 index, f64& value)
{
    return read_row(record, MAPPED_MACRO_VALUES, index + MAX_MAPPED_MACROS * path, 0, value);
}

// ---- States ------------------------------------------------------------------------------------------

namespace
{

// The clock's table says where its values stand.
i32 read_clock(HandleRecord& record, u32 first_field, std::span<u32, 3> values)
{
    const CncAddress address = kernel_symbol_address(record, 70);
    if (!address) return TABLE_ABSENT;
    const u32 bias = kread<u32>(record, address + 28);
    CncAddress places[3];
    kread(record, address + first_field, places, 3);
    for (int i = 0; i < 3; ++i) values[i] = kread<i16>(record, places[i] + bias);
    return 0;
}

} // namespace

i32 read_cnc_date(HandleRecord& record, std::span<u32, 3> date)
{
    if (i32 absent = read_clock(record, 4, date)) return absent;
    date[0] += 2000;
    return 0;
}

i32 read_cnc_time(HandleRecord& record, std::span<u32, 3> time)
{
    return read_clock(record, 16, time);
}

i32 read_analog_input(HandleRecord& record, u32 input, u16& value)
{
    return input > 1 ? INDEX_OUT_OF_RANGE : read_row(record, {.symbol = 23, .row = 4}, input, 0, value);
}

} // namespace kalep
