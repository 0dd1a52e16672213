// Remote commands for modal data, G codes and commanded values.
#include "cnc/axes/commanded_values.h"
#include "cnc/status/modal.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

i16 read_coordinate_system(HandleRecord& record, i32& number)
{
    i16 word = 0;
    const i16 result = cnc_rdcoordnum_impl(record, &word);
    number = word;
    return result;
}

i16 read_gcodes_in_force(HandleRecord& record, i16 type, i16 block, std::span<ModalGCode> codes, u32& count)
{
    constexpr i16 ALL = -3, MOST = -1; // groups
    constexpr u32 MOST_GROUPS = 21;
    const i16 groups = type == ALL ? MOST : type;
    if (i16 failed = read_modal_gcodes(record, ModalSet::foreground, groups, block, codes, count))
        return failed;
    if (type == MOST) count = std::min(count, MOST_GROUPS);
    return RC_OK;
}

i16 read_values_in_force(HandleRecord& record, i16 type, i16 block, std::span<ModalDataItem> items,
                         u32& count)
{
    return read_modal_data(record, ModalSet::foreground, type, block, items, count);
}

// Always 50 records, behind the count of those that mean something.
template <auto read, RecordType type, typename Record>
i16 read_background(Call& call)
{
    u32& count = call.answer<U32>();
    const std::span records = call.answer<type, Record[50]>();
    return read(call.record, ModalSet::background, A1W.get<i16>(call), A2W.get<i16>(call), records, count);
}

constexpr Command COMMANDS[] = {
    {33, run<read_gcodes_in_force, A1W, A2W, list<BYTES, ROOM>, COUNT>},
    {34, run<read_values_in_force, A1W, A2W, list<"u32 2*u16", ROOM>, COUNT>},
    {150, run<read_gcodes, A1W, A2W, list<"2*u16 2*u32", ROOM>, COUNT>},
    {151, run<read_commanded_values, A1W, A2W, list<"2*x8 u16 2*u32", ROOM>, COUNT>},
    {347, run<read_coordinate_system, answer<U32>>},
    {416, run<cnc_rdhdnxt_impl, answer<U32>, answer<U32>>},
    {710, run<cnc_rdrepeatval_impl, answer<U32>>},
    {783, run<cnc_rdcommand64_impl, A1W, A2W, list<"2*x8 u16 u32 f64", A3>, COUNT32>},
    {795, run<cnc_rdrepeatval_ext_impl, answer<U32>, answer<U32>>},
    {819, read_background<read_modal_gcodes, BYTES, ModalGCode>},
    {820, read_background<read_modal_data, "u32 2*u16", ModalDataItem>},
};

} // namespace

std::span<const Command> modal_commands()
{
    return COMMANDS;
}

} // namespace kalep
