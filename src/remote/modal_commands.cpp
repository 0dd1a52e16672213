// Remote commands for modal data, G codes and commanded values.
#include "cnc/status/commanded_values.h"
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

// As many records as there is room for.
template <auto read, u16 type, typename Record>
i16 read_what_fits(Call& call)
{
    const std::span records = call.list<Record>(type, call.room() / sizeof(Record));
    return read(call.record, A1W.get<i16>(call), A2W.get<i16>(call), records, call.count<u32>());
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
template <auto read, u16 type, typename Record>
i16 read_background(Call& call)
{
    constexpr u32 RECORDS = 50;
    u32& count = call.answer<u32>(U32);
    constexpr u32 SENT = RECORDS * sizeof(Record) / record_size(type); // bytes travel one by one
    const std::span records(&call.answer<Record>(type, SENT), RECORDS);
    return read(call.record, ModalSet::background, A1W.get<i16>(call), A2W.get<i16>(call), records, count);
}

i16 read_commands64(Call& call)
{
    call.answer_count(U32);
    const std::span values = call.list<Command64Record>(166, A3.get<u32>(call));
    return cnc_rdcommand64_impl(call.record, A1W.get<i16>(call), A2W.get<i16>(call), values,
                                call.count<u32>());
}

constexpr Command COMMANDS[] = {
    {33, read_what_fits<read_gcodes_in_force, BYTES, ModalGCode>},
    {34, read_what_fits<read_values_in_force, 14, ModalDataItem>},
    {150, read_what_fits<read_gcodes, 42, GCodeNumberItem>},
    {151, read_what_fits<read_commanded_values, 43, CommandRecord>},
    {347, run<read_coordinate_system, answer<U32>>},
    {416, run<cnc_rdhdnxt_impl, answer<U32>, answer<U32>>},
    {710, run<cnc_rdrepeatval_impl, answer<U32>>},
    {783, read_commands64},
    {795, run<cnc_rdrepeatval_ext_impl, answer<U32>, answer<U32>>},
    {819, read_background<read_modal_gcodes, BYTES, ModalGCode>},
    {820, read_background<read_modal_data, 183, ModalDataItem>},
};

} // namespace

std::span<const Command> modal_commands()
{
    return COMMANDS;
}

} // namespace kalep
