#include "cnc/five_axis/data_3d.h"

#include <algorithm>

#include "cnc/axes/axis_numbering.h"
#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

template <std::size_t n>
i16 ask_values(HandleRecord& record, u16 command, i16 kind, ValuePair (&values)[n])
{
    if (!is_kind(kind)) return RC_ATTRIBUTE;
    return ask(record, {.command = command, .arg2 = n - 1, .arg3 = kind}, values);
}

// As the controller tells them: in the standard numbering.
i16 read_standard_numbers(HandleRecord& record, i16 kind, u16 (&axes)[5])
{
    if (read_5ax_data_triplet(record, record.path_index, kind, axes) == 0) return RC_OK;
    u32 numbers[5];
    const Reply reply = ask(record, {.command = 0x0027, .arg2 = 4, .arg3 = kind}, numbers);
    if (reply) return reply;
    for (i16 i = 0; i < 5; ++i) axes[i] = i < reply.length ? static_cast<u16>(numbers[i]) : NO_AXIS;
    return RC_OK;
}

u16 alternative_number(HandleRecord& record, u16 axis)
{
    const u32 path = record.path_index;
    i32 node_axis, index;
    if (axis_map_lookup(record, path, axis, AxisNumbering::standard, node_axis) != 0 ||
        axis_map_find(record, path, node_axis, index, AxisNumbering::alternative) != 0)
        return NO_AXIS;
    return static_cast<u16>(index);
}

} // namespace

i16 read_3d_axis_numbers(HandleRecord& record, i16 kind, u16 (&axes)[5])
{
    if (!is_kind(kind)) return RC_ATTRIBUTE;
    if (i16 failed = read_standard_numbers(record, kind, axes)) return failed;
    if (axis_numbering(record) == AxisNumbering::alternative)
        for (u16& axis : axes) axis = alternative_number(record, axis);
    return RC_OK;
}

i16 cnc_rd3dtooltip_impl(HandleRecord& record, i16 kind, ValuePair (&tips)[5])
{
    return ask_values(record, 0x0028, kind, tips);
}

i16 cnc_rd3dmovrlap_impl(HandleRecord& record, i16 kind, ValuePair (&overlaps)[5])
{
    return ask_values(record, 0x0029, kind, overlaps);
}

i16 read_3d_pulse_values(HandleRecord& record, i16 kind, ValuePair (&values)[6])
{
    return ask_values(record, 0x002A, kind, values);
}

i16 cnc_clr3dplsmov_impl(HandleRecord& record, i16 kind, i16 place)
{
    return ask(record, {.command = 0x2026, .arg1 = place, .arg3 = kind, .type = DATA_PAIRS, .length = 1});
}

// ---- For callers -------------------------------------------------------------------------------------

namespace
{

// The places of the pulses in the order in which callers see and clear them.
constexpr u8 PULSE_PLACES[] = {0, 1, 4, 2, 3};

// Writes a record for each kind. `begin` is asked first, and may refuse the second kind.
template <typename Record, typename Begin, typename Read>
i16 read_both_kinds(Record* records, Begin begin, Read read)
{
    Record found[2]{};
    i16 kinds = 0;
    for (const i16 kind : {1, 2}) {
        const i16 refused = begin(kind);
        if (kind == 2 && refused == RC_NO_OPTION) break;
        if (refused) return refused;
        if (i16 failed = read(kind, found[kinds])) return failed;
        ++kinds;
    }
    std::copy_n(found, kinds, records);
    return RC_OK;
}

template <auto read>
i16 read_tool_tips(HandleRecord& record, Tooltip3D* tips)
{
    u16 axes[5];
    const auto read_axes = [&](i16 kind) { return read_3d_axis_numbers(record, kind, axes); };
    return read_both_kinds(tips, read_axes, [&](i16 kind, Tooltip3D& tip) {
        ValuePair values[5];
        if (i16 failed = read(record, kind, values)) return failed;
        std::ranges::copy(axes, tip.axes);
        std::ranges::transform(values, tip.data, &ValuePair::value);
        return i16{RC_OK};
    });
}

template <typename Record, typename Show>
i16 read_pulses(HandleRecord& record, Record* records, Show show)
{
    ValuePair values[6];
    const auto read_values = [&](i16 kind) { return read_3d_pulse_values(record, kind, values); };
    return read_both_kinds(records, read_values, [&](i16, Record& shown) -> i16 {
        show(values, shown);
        return RC_OK;
    });
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rd3dtooltip(u16 handle, Tooltip3D* tips)
{
    return framed<read_tool_tips<cnc_rd3dtooltip_impl>, Gate::capability>(handle, tips);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd3dmovrlap(u16 handle, Tooltip3D* overlaps)
{
    return framed<read_tool_tips<cnc_rd3dmovrlap_impl>, Gate::capability>(handle, overlaps);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd3dpulse(u16 handle, Pulse3D* pulses)
{
    return framed<Gate::capability>(handle, {pulses}, [&](HandleRecord& record) {
        return read_pulses(record, pulses, [](const ValuePair(&values)[6], Pulse3D& shown) {
            std::ranges::transform(PULSE_PLACES, shown.data, [&](u8 place) { return values[place].value; });
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd3dofschg(u16 handle, i32* changes)
{
    return framed<Gate::capability>(handle, {changes}, [&](HandleRecord& record) {
        return read_pulses(record, changes,
                           [](const ValuePair(&values)[6], i32& change) { change = values[5].value; });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_clr3dplsmov(u16 handle, i16 which)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        constexpr i16 ALL = -1, PLACES = std::size(PULSE_PLACES);
        if (which == ALL) {
            const i16 failed = cnc_clr3dplsmov_impl(record, 1, ALL);
            return failed ? failed : cnc_clr3dplsmov_impl(record, 2, ALL);
        }
        if (which < 1 || which > 2 * PLACES) return RC_DATA;
        return cnc_clr3dplsmov_impl(record, 1 + (which - 1) / PLACES, PULSE_PLACES[(which - 1) % PLACES]);
    });
}
