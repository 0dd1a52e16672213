// Remote commands for the tool management: tools, their edges and magazines.
#include <algorithm>
#include <cstring>

#include "cnc/tools/edges.h"
#include "cnc/tools/magazines.h"
#include "cnc/tools/movements.h"
#include "cnc/tools/names_and_figures.h"
#include "cnc/tools/tool_data.h"
#include "cnc/tools/tool_search.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr RecordType TOOL = "16*u32 2*u16 22*u32";
constexpr RecordType TOOL_F2 = "16*u32 2*u16 42*u32";
constexpr RecordType MAGAZINE_PROPERTIES = "2*u16 4*x8 2*u16 4*u32";
constexpr RecordType POT_PROPERTIES = "2*u16 4*x8 10*u32";

// ---- Tools -------------------------------------------------------------------------------------------

// The client sends its own count before the tools.
template <auto body, RecordType type>
i16 register_tools(Call& call)
{
    call.data<U32>();
    return run<body, A1, COUNT32, data_list<type>>(call);
}

// The client names the tools, unless it wants those from a number on.
i16 read_tool_items(Call& call)
{
    const std::span items = call.list<"u16 2*x8 u32", ToolItemEntry>(A3W.value(call));
    const i16 first = A2W.get<i16>(call);
    if (first == 0) {
        const std::span numbers = call.data_list<U16>(items.size());
        for (u32 i = 0; i < items.size(); ++i) items[i].number = numbers[i];
    }
    return cnc_rdtool2_impl(call.record, A1W.get<i16>(call), first, &call.count<i16>(), items.data());
}

i16 put_tool_in(Call& call)
{
    constexpr u32 WITH_ALL_WORDS = 1;
    constexpr u32 WORDS = std::size(ToolMngRecord().words); // else
    ToolMngExtRecord& tool = call.data<"4*u32 2*x8 3*u16 2*u32 9*u16 2*x8 42*u32", ToolMngExtRecord>();
    if (A1.value(call) != WITH_ALL_WORDS) std::ranges::fill(std::span(tool.words).subspan(WORDS), 0);
    const u32 edges = has_edge_data(call.record) ? tool.fields.edges : 0;
    const std::span sent = call.data_list<"3*u32 2*x8 3*u16 2*u32 2*u16 4*u32", ToolEdgeRecord>(
        edges <= MAX_TOOL_EDGES ? edges : 0);
    i32& answer = call.answer<U32, i32>();
    u16 number = 0;
    const i16 result = cnc_tool_in3_impl(call.record, &number, &tool, sent.data());
    answer = static_cast<i16>(number);
    return result;
}

i16 count_listed_tools(HandleRecord& record, i16 list, u32 key1, u32 key2, u32& number)
{
    u16 found = 0;
    const i16 result = cnc_srttl_getnum_impl(record, list, key1, key2, &found);
    number = found;
    return result;
}

// ---- Magazines ---------------------------------------------------------------------------------------

i16 read_magazines(Call& call)
{
    const std::span asked = call.data_list<"3*u32", MagazineEntryApi>();
    const std::span places = call.list<"3*u32", MagazineEntryApi>(asked.size());
    call.send_count(sizeof(u32));
    std::ranges::copy(asked, places.begin());
    return call.with_answer(cnc_rdmagazine_impl(call.record, &call.count(), places.data()));
}

i16 read_magazine_properties(Call& call)
{
    constexpr i16 ALL = -1;
    constexpr u32 MAGAZINES = 8;
    const std::span magazines = call.list<MAGAZINE_PROPERTIES, MagPropertyEntry>(MAGAZINES);
    const i16 wanted = A1W.get<i16>(call);
    if (wanted != ALL) {
        const u16(&numbers)[MAGAZINES] = call.data<U16, u16[MAGAZINES]>();
        for (u32 i = 0; i < MAGAZINES; ++i) magazines[i].magazine = numbers[i];
    }
    i16& count = call.count<i16>();
    count = wanted;
    return cnc_rdmag_property_impl(call.record, &count, magazines.data());
}

// ---- Edges -------------------------------------------------------------------------------------------

template <RecordType type>
i16 read_edges_as(Call& call)
{
    call.answer<U32>(); // always 0
    return run<cnc_rdedgedata_impl, A1W, changed<A2W>, COUNT, list<type, A3W>>(call);
}

i16 read_edges(Call& call)
{
    switch (A1W.value(call)) {
    case 2:
        return read_edges_as<"2*u16 5*u32 u16 38*x8">(call);
    case 3:
        return read_edges_as<"4*u16 4*u32 2*x8 u16 36*x8">(call);
    default:
        return read_edges_as<"2*u16 15*u32">(call);
    }
}

// Remote clients never get the last byte.
i16 read_active_edge(HandleRecord& record, u16 kind, u8 (&sent)[4])
{
    u8 active[5] = {};
    const i16 result = cnc_rdedgeactive_impl(record, kind, active);
    std::copy_n(active, std::size(sent), sent);
    return result;
}

// ---- Names -------------------------------------------------------------------------------------------

// With its terminator.
template <auto read, u32 length>
i16 read_name(Call& call)
{
    const std::span name = call.list<BYTES, char>(length + 1);
    const i16 result = read(call.record, A1W.get<i16>(call), name.data());
    call.count() = strnlen(name.data(), length) + 1;
    return result;
}

i16 read_names(Call& call)
{
    constexpr i16 ALL = -1;
    const i16 list = A1W.get<i16>(call);
    const ToolNameList& form = tool_name_list(list);
    i16 count = A3W.get<i16>(call);
    const u16 room = count == ALL ? form.all : count;
    const std::span names = call.list<BYTES, char>(room * form.name_size);
    const i16 result = cnc_rdtlmgr_name_impl(call.record, list, A2W.get<i16>(call), &count, names.data());
    call.count() = count * form.name_size;
    return result;
}

// ---- The table ---------------------------------------------------------------------------------------

constexpr Command COMMANDS[] = {
    // Tools
    {329, register_tools<cnc_regtool_impl, TOOL>},
    {330, run<cnc_deltool_impl, A1W, changed<A2, U32>>},
    {331, run<cnc_rdtool_impl, A1, COUNT32, list<TOOL, A2>>},
    {332, run<cnc_wrtool_impl, A1, data<TOOL>>},
    {333, run<cnc_wrtool2_impl, A1, data<U32, 2>>},
    {389, register_tools<cnc_regtool_f2_impl, TOOL_F2>},
    {390, run<cnc_rdtool_f2_impl, A1, COUNT32, list<TOOL_F2, A2>>},
    {391, run<cnc_wrtool_f2_impl, A1, data<TOOL_F2>>},
    {798, run<cnc_rdtlmgr_check_impl, answer<"u32 2*u16">>},
    {806, run<count_listed_tools, A1W, A2, A3, answer<U32>>},
    {874, read_tool_items},

    // Their way in and out
    {544, run<cnc_tool_move_impl, data<U16, 2>, data<U16, 2>>},
    {547, run<cnc_reg_toolstrage_impl, A1B, data<U32, 3>>},
    {799, run<cnc_rdtool_cause_impl, answer<BYTES, 40>>},
    {800,
     run<cnc_rdtool_inhis_impl, A1W, COUNT32, list<"8*u16 4*u32 2*x8 3*u16 2*u32 9*u16 2*x8 42*u32", A2W>>},
    {801,
     run<cnc_rdtool_outhis_impl, A1W, COUNT32, list<"8*u16 4*u32 2*x8 3*u16 2*u32 9*u16 10*x8 40*u32", A2W>>},
    {808, run<cnc_tool_in2_impl, A1W, A2W, A3W>},
    {809, put_tool_in},
    {810, run<cnc_tool_out_impl, A1B, A2W, A3W>},
    {811, run<cnc_tool_temp_in_impl, A1W, A2W>},
    {895, run<cnc_tool_temp_out_impl, A1W, A2W>},

    // Magazines and their pots
    {239, run<cnc_btlfpotsrh_impl, A1W, A2W, A3W, changed<A4W, U16>>},
    {334, run<cnc_regmagazine_impl, COUNT32, data_list<"3*u32">>},
    {335, run<cnc_delmagazine_impl, COUNT32, data_list<"2*u32">>},
    {336, read_magazines},
    {337, run<cnc_wrmagazine_impl, A1, A2, A3>},
    {536, read_magazine_properties},
    {537, run<cnc_wrmag_property_impl, changed<A1W, U16>, data<MAGAZINE_PROPERTIES, 8>>},
    {538, run<cnc_delmag_property_impl, changed<A1W, U16>, data<U16, 16>>},
    {539, run<cnc_rdpot_property_impl, A1W, A2W, COUNT, list<POT_PROPERTIES, A3W>>},
    {540, run<cnc_wrpot_property_impl, A1W, A2W, COUNT16, data_list<POT_PROPERTIES, A3W>>},
    {541, run<cnc_delpot_property_impl, A1W, A2W, changed<A3W, U16>>},

    // Edges
    {651, run<cnc_wredgedata2_impl, A1W, A2W, data<U32, 2>>},
    {785, run<read_active_edge, A1W, answer<BYTES, 4>>},
    {837, run<cnc_wredgedata_impl, data<U16>, data<U16>, data<U32, 15>>},
    {922, read_edges},

    // Names, figures and geometry
    {236, run<cnc_rdinterference_impl, answer<"2*u16">>},
    {237, run<cnc_wrtoolgeom_tlm_impl, A1W, COUNT16, data_list<BYTES, A2W>>},
    {238, run<cnc_rdtoolgeom_tlm_impl, A1W, COUNT, list<BYTES, A2W>>},
    {414, read_name<cnc_rdctname_impl, 16>},
    {415, read_name<cnc_rdtlname_impl, 13>},
    {784, run<cnc_rdcstmdecfig_impl, answer<BYTES, 40>>},
    {870, run<cnc_rdcstm_decfig_impl, A1W, A2W, COUNT, list<BYTES, A3W>>},
    {873, read_names},
};

} // namespace

std::span<const Command> tool_commands()
{
    return COMMANDS;
}

} // namespace kalep
