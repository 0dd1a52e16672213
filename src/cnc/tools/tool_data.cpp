#include "cnc/tools/tool_data.h"

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"

namespace kalep
{

namespace
{

constexpr u32 TOOLS_IN_REQUEST = 4;
constexpr u32 ITEMS_IN_REQUEST = 248;

// ---- With 20 and with 40 words -----------------------------------------------------------------------

template <typename Count, typename Tool>
i16 register_tools(HandleRecord& record, u32 first, Count* count, const Tool* tools, u32 within = 0)
{
    return in_pieces(count, {.of = TOOLS_IN_REQUEST, .within = within}, [&](u32 done, u32 n) {
        ToolMngExtRecord sent[TOOLS_IN_REQUEST]{};
        for (u32 i = 0; i < n; ++i) to_controller(tools[done + i], sent[i], has_edge_data(record));
        Piece piece =
            tell_list(record, {.command = 0x20B4, .arg1 = first + done, .arg2 = n}, std::span(sent, n));
        if (piece.result == RC_OK) piece.count = n;
        return piece;
    });
}

template <typename Count, typename Tool>
i16 read_tools(HandleRecord& record, u32 first, Count* count, Tool* tools, const Pieces& pieces)
{
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        ToolMngExtRecord answer[TOOLS_IN_REQUEST];
        const Piece piece =
            ask_list(record, {.command = 0x1082, .arg1 = first + done, .arg2 = n}, std::span(answer, n));
        for (u32 i = 0; i < piece.count; ++i)
            from_controller(answer[i], tools[done + i], has_edge_data(record));
        return piece;
    });
}

template <typename Tool, typename ApiTool>
i16 write_api_tool(HandleRecord& record, u32 number, const ApiTool& tool)
{
    Tool sent{};
    tool_record_from_api(tool, sent, has_edge_data(record));
    return ask(record, {.command = 0x20B6, .arg1 = number, .data = sent});
}

} // namespace

i16 cnc_regtool_impl(HandleRecord& record, u32 first, u32* count, const ToolMngApiRecord* tools)
{
    return first == 0 ? i16{RC_NUMBER} : register_tools(record, first, count, tools);
}

i16 cnc_regtool_f2_impl(HandleRecord& record, u32 first, u32* count, const ToolMngApiExtRecord* tools)
{
    return first == 0 ? i16{RC_NUMBER} : register_tools(record, first, count, tools);
}

i16 cnc_rdtool_impl(HandleRecord& record, u32 first, u32* count, ToolMngApiRecord* tools)
{
    return read_tools(record, first, count, tools, {.of = TOOLS_IN_REQUEST});
}

i16 cnc_rdtool_f2_impl(HandleRecord& record, u32 first, u32* count, ToolMngApiExtRecord* tools)
{
    return read_tools(record, first, count, tools, {.of = TOOLS_IN_REQUEST});
}

i16 cnc_wrtool_impl(HandleRecord& record, u32 number, const ToolMngApiRecord* tool)
{
    return write_api_tool<ToolMngRecord>(record, number, *tool);
}

i16 cnc_wrtool_f2_impl(HandleRecord& record, u32 number, const ToolMngApiExtRecord* tool)
{
    return write_api_tool<ToolMngExtRecord>(record, number, *tool);
}

i16 cnc_deltool_impl(HandleRecord& record, i16 first, const u32* count)
{
    if (*count == 0) return RC_LENGTH;
    return ask(record, {.command = 0x20B5, .arg1 = first, .arg2 = *count, .type = DATA_WORDS});
}

// ---- Single items ------------------------------------------------------------------------------------

i16 cnc_rdtool2_impl(HandleRecord& record, i16 item, i16 first, i16* count, ToolItemEntry* entries)
{
    const bool in_range = first != 0; // else the entries name the tools
    const Pieces pieces{.of = ITEMS_IN_REQUEST, .end = in_range ? RC_NUMBER : RC_OK};
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        ToolItemEntry items[ITEMS_IN_REQUEST]{};
        for (u32 i = 0; i < n; ++i) items[i].number = entries[done + i].number;
        const Question question{.command = 0x2232,
                                .arg1 = item,
                                .arg2 = in_range ? first + done : 0,
                                .arg3 = n,
                                .data = std::span(items, in_range ? 0 : n)};
        const Piece piece = ask_list(record, question, std::span(items, n));
        for (u32 i = 0; i < piece.count; ++i) {
            ToolItemEntry& entry = entries[done + i];
            if (in_range) entry.number = items[i].number;
            if (item == 1) entry.value.item1 = items[i].value.item1;
            if (item == 7) entry.value.item7 = items[i].value.item7;
        }
        return piece;
    });
}

i16 cnc_wrtool2_impl(HandleRecord& record, u32 number, const ToolItemValueApi* value)
{
    const ToolItemBlock sent = tool_item_block(value->item, ItemUse::write, value->value);
    return ask(record, {.command = 0x20B7, .arg1 = number, .data = sent});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Callers' tools also pass through a work area, whose end cuts a request short.
template <typename Tool>
constexpr u32 TOOLS_IN_WORK_AREA = 3072 / sizeof(ApiForm<Tool>);

template <typename Tool>
i16 register_callers_tools(HandleRecord& record, i16 first, i16* count, const Tool* tools)
{
    if (*count > 0 && first == 0) return RC_NUMBER;
    return register_tools(record, first, count, tools, TOOLS_IN_WORK_AREA<Tool>);
}

template <typename Tool>
i16 read_callers_tools(HandleRecord& record, i16 first, i16* count, Tool* tools)
{
    return read_tools(
        record, first, count, tools,
        {.of = TOOLS_IN_REQUEST, .within = TOOLS_IN_WORK_AREA<Tool>, .end = RC_NUMBER, .keep_count = true});
}

template <typename Tool>
i16 write_tool(HandleRecord& record, i16 number, const Tool* tool)
{
    ApiForm<Tool> api;
    tool_record_caller_to_api(*tool, api, has_edge_data(record));
    return write_api_tool<Tool>(record, number, api);
}

i16 delete_tools(HandleRecord& record, i16 first, const i16* count)
{
    if (*count < 1) return RC_LENGTH;
    const u32 wanted = *count;
    return cnc_deltool_impl(record, first, &wanted);
}

i16 write_item(HandleRecord& record, i16 number, const ToolItemValue* value)
{
    const ToolItemValueApi api{value->item, tool_item_value(value->item, ItemUse::write, value->value)};
    return cnc_wrtool2_impl(record, number, &api);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_regtool(u16 handle, i16 first, i16* count, const ToolMngRecord* tools)
{
    return framed<register_callers_tools<ToolMngRecord>, Gate::capability>(handle, first, count, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_regtool_f2(u16 handle, i16 first, i16* count, const ToolMngExtRecord* tools)
{
    return framed<register_callers_tools<ToolMngExtRecord>, Gate::capability>(handle, first, count, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_deltool(u16 handle, i16 first, const i16* count)
{
    return framed<delete_tools, Gate::capability>(handle, first, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtool(u16 handle, i16 first, i16* count, ToolMngRecord* tools)
{
    return framed<read_callers_tools<ToolMngRecord>, Gate::capability>(handle, first, count, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtool_f2(u16 handle, i16 first, i16* count, ToolMngExtRecord* tools)
{
    return framed<read_callers_tools<ToolMngExtRecord>, Gate::capability>(handle, first, count, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtool2(u16 handle, i16 item, i16 first, i16* count, ToolItemEntry* entries)
{
    return framed<cnc_rdtool2_impl, Gate::capability>(handle, item, first, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtool(u16 handle, i16 number, const ToolMngRecord* tool)
{
    return framed<write_tool<ToolMngRecord>, Gate::capability>(handle, number, tool);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtool_f2(u16 handle, i16 number, const ToolMngExtRecord* tool)
{
    return framed<write_tool<ToolMngExtRecord>, Gate::capability>(handle, number, tool);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtool2(u16 handle, i16 number, const ToolItemValue* value)
{
    return framed<write_item, Gate::capability>(handle, number, value);
}
