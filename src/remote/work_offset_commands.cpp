// Remote commands for work zero offsets, shifts and fixture offsets. Clients have a value for each axis that
// the node can have.
#include "cnc/offsets/fixture_offsets.h"
#include "cnc/offsets/work_offsets.h"
#include "cnc/offsets/work_shift.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Clients also say how many bytes they can take. They get none when the answer has no room for so many.
i16 read_shift_of_length(Call& call)
{
    const auto& [axis, length, set, count] = call.request.arguments;
    if (static_cast<i16>(length) > static_cast<i32>(call.room())) throw PacketError::no_room;
    const auto values = call.list<"2*u32", ValuePair>(static_cast<u16>(count));
    return read_wkcdshft_values(call.record, set, axis, call.max_axes(), values, call.count());
}

// Here they say how many values they send.
i16 write_shift_up_to(HandleRecord& record, u16 set, i16 axis, u32 per_number, u32 count,
                      std::span<const ValuePair> values)
{
    return write_wkcdshft_values(record, set, axis, per_number,
                                 values.first(std::min<std::size_t>(count, values.size())));
}

constexpr Command COMMANDS[] = {
    // Work zero offsets
    {11, run<read_zofs, A1, A3W, A2, AXES, list<VALUES, Range{A1, A2}, AXES>, COUNT>},
    {12, run<write_zofs, A1, A3W, A2, AXES, data_list<VALUES>>},
    {13, run<cnc_rdzofsinfo_impl, answer<U32>>},
    {201, run<cnc_zofs_rnge_impl, A1, A3W, answer<VALUES>, answer<VALUES>, answer<U32>>},
    {858, run<cnc_zofs_rnge64_impl, A1, A2W, answer<"f64 2*u32">, answer<"f64 2*u32">, answer<U32, 2>>},

    // Shifts
    {99, run<read_wkcdshft_values, 0, A1W, AXES, list<VALUES>, COUNT>},
    {100, run<write_wkcdshft_values, 0, A1W, AXES, data_list<VALUES>>},
    {101, run<read_wkcdsfms_values, 0, A1W, AXES, list<VALUES>, COUNT>},
    {102, run<write_wkcdsfms_values, 0, A1W, AXES, data_list<VALUES>>},
    {202, run<cnc_wksft_rnge_impl, A1W, answer<VALUES>, answer<VALUES>, answer<U32>>},
    {802, read_shift_of_length},
    {817, run<write_shift_up_to, A1W, A2W, AXES, A3, data_list<"2*u32">>},
    {859, run<cnc_wksft_rnge64_impl, A1W, answer<"f64 2*u32">, answer<"f64 2*u32">, answer<U32, 2>>},

    // Fixture offsets
    {297, run<cnc_rdactfixofs_impl, A1W, AXES, answer<BYTES, 4>, list<VALUES, AXES>, COUNT>},
    {298, run<cnc_rdfixofs_impl, A1, A3W, A2, AXES, list<VALUES, Range{A1, A2}, AXES>, COUNT>},
    {299, run<cnc_wrfixofs_impl, A1, A3W, A2, AXES, data_list<VALUES>>},
};

} // namespace

std::span<const Command> work_offset_commands()
{
    return COMMANDS;
}

} // namespace kalep
