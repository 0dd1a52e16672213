// Remote commands for the settings and shapes of the 3D interference check.
#include "cnc/check3d/settings.h"
#include "cnc/check3d/shapes.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// 76 bytes: 13 * 2 + 2 + 11 * 4 + 4. Commands 484 and 485 share it, so that a client can send back
// a shape just as it got it.
constexpr RecordType SHAPE = "13*u16 2*x8 11*u32 4*x8";
// 88 bytes, sent by the client in 488 and answered in 489. The u32 fields begin at bytes 20 and
// 44, both multiples of 4, so the record needs no padding.
constexpr RecordType MOVING_AXES = "10*u16 4*u32 4*u16 4*u32 14*u16";

// Each line names a function and then what its parameters are filled with. Layouts must match the
// records that the function works on, field by field, because the byte order is turned by them:
// the two u8 at the end of "13*u32 u16 2*x8" would trade places if they were written as a u16.
// Commands that write and read the same records, such as 482 and 483 or 511 and 512, have to
// change together. The numbers don't ascend through the table.
constexpr Command COMMANDS[] = {
    // Settings
    {486, run<cnc_wrtdieffectshape_impl, A1W, A2W, A3W>},
    {487, run<cnc_rdtdieffectshape_impl, A1W, A2W, answer<U16>>},
    {492, run<cnc_rdtdicurrentshape_impl, A1W, A2W, answer<U16>>},
    {493, run<cnc_rdtdiseltool_impl, A1, answer<U32>, answer<U32>>},
    {494, run<cnc_settdiobjectshape_impl, A1W, A2W>},
    {495, run<cnc_settditoolshape_impl, A1W, A2W>},
    {496, run<cnc_wrtdinamesetting_impl, A1W, A2W, COUNT, data_list<"4*u16 12*x8", A3>>},
    {497, run<cnc_rdtdinamesetting_impl, A1W, A2W, COUNT, list<"4*u16 12*x8", A3W>>},
    {508, run<cnc_rdtdiinfo_impl, answer<U16, 8>>},
    {509, run<cnc_rdtdifignum_impl, answer<U16>>},
    {510, run<cnc_wrtdifignum_impl, A1W>},
    {511, run<cnc_rdtdidispsetting_impl, A1W, A2W, COUNT, list<"2*u16 2*x8", A3W>>},
    {512, run<cnc_wrtdidispsetting_impl, A1W, A2W, COUNT, data_list<"2*u16 2*x8", A3>>},
    {515, run<cnc_rdtdiinitview_impl, answer<U16>>},
    {516, run<cnc_wrtdiinitview_impl, A1W>},
    {860, run<cnc_chktdistatus_impl, answer<"u32 4*u16">>},
    {872, run<cnc_rdtdiblankfigno_impl, answer<U16>>},

    // Shapes
    {481, run<cnc_rdtdicrntshapeinf_impl, A1W, A2W, A3W, COUNT, list<"u32 4*x8 12*f64 8*x8", A4>>},
    {482, run<cnc_wrtdifiguredata_impl, A1W, COUNT, data_list<"13*u32 u16 2*x8", A2>>},
    {483, run<cnc_rdtdifiguredata_impl, A1W, COUNT, list<"13*u32 u16 2*x8", A2W>>},
    {484, run<cnc_wrtdishapedata_impl, A1W, A2W, A3W, COUNT, data_list<SHAPE, A4>>},
    {485, run<cnc_rdtdishapedata_impl, A1W, A2W, A3W, COUNT, list<SHAPE, A4W>>},
    {488, run<cnc_wrtdimoveaxis_impl, A1W, A2W, data<MOVING_AXES>>},
    {489, run<cnc_rdtdimoveaxis_impl, A1W, A2W, answer<MOVING_AXES>>},
    {513, run<cnc_opentdicubeinfo_impl, answer<U16>, answer<U16>>},
    {514, run<cnc_seqrdtdicubeinfo_impl, A1W, A2W, COUNT, list<"5*u16 14*x8", A3W>>},
};

} // namespace

std::span<const Command> check3d_commands()
{
    return COMMANDS;
}

} // namespace kalep
