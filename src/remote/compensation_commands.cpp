// Remote commands for compensation data.
#include <algorithm>

#include "cnc/compensation/pitch_errors.h"
#include "cnc/compensation/tilted_plane.h"
#include "cnc/compensation/volumetric.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// The client gets two empty bytes.
i16 write_pitch_errors(Call& call)
{
    // Data and answer are both asked for before the write. If either fails, the packet ends with
    // nothing changed.
    const std::span values = call.data_list<U16, i16>(A3.value(call));
    call.answer<BYTES, std::byte[2]>();
    // Variables, because the function takes their addresses. What it may store there isn't sent.
    u32 last = A2.value(call), count = values.size();
    return cnc_wrpitchr2_impl(call.record, A1.value(call), &last, &count, values.data());
}

VolcPosition position_of(const Call& call)
{
    return {A1.value(call), A2.value(call), A3.value(call), A4.value(call)};
}

// The values begin with the component that was asked for; the controller answers whole points.
i16 read_volumetric(Call& call)
{
    const VolcPosition position = position_of(call);
    // Comes first, since the position then tells how many values to make room for.
    if (i16 wrong = check_volc_position(call.record, position)) return wrong;
    const std::span values = call.list<U32, i32>(position.values());
    // 4948 / 4 + 6 = 1243 values: more than a packet's answers hold, as whole points bring values
    // that nobody asked for.
    i32 points[REMOTE_ANSWER_BUDGET / sizeof(i32) + 6];
    if (i16 failed = read_volc_data(call.record, position, points)) return failed;
    // Components count from 1: a start at 3 skips points[0] and points[1].
    std::copy_n(points + position.start_component - 1, values.size(), values.data());
    return RC_OK;
}

i16 write_volumetric(Call& call)
{
    const VolcPosition position = position_of(call);
    if (i16 wrong = check_volc_position(call.record, position)) return wrong;
    // The values are taken before the write begins, so a client that sent too few changes nothing.
    return write_volc_data(call.record, position, call.data_list<U32, i32>(position.values()).data());
}

i16 read_plane_feature(HandleRecord& record, u8 kind, TwpFeature& feature)
{
    return cnc_twp_rdfcoord_impl(record, kind, &feature);
}

// 222, 223 and 615 have functions of their own, because they check a position or answer bytes that
// no function fills.
constexpr Command COMMANDS[] = {
    {18, run<read_pitch_comp, A1, changed<A2>, COUNT, list<U16, Range{A1, A2}>>},
    {19, run<write_pitch_comp, A1, A2, COUNT, data_list<U16>>},
    {20, run<cnc_rdpitchinfo_impl, answer<U32>>},
    {222, read_volumetric},
    {223, write_volumetric},
    {224, run<cnc_rdvolccomp_impl, list<U32, 5>, COUNT>},
    {614, run<cnc_rdpitchr2_impl, A1, changed<A2>, COUNT, list<U16, A3>>},
    {615, write_pitch_errors},
    {633, run<read_plane_feature, A1B, answer<"3*u32 9*u16 2*x8">>},
};

} // namespace

std::span<const Command> compensation_commands()
{
    return COMMANDS;
}

} // namespace kalep
