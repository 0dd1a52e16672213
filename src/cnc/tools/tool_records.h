// Tool management records. Callers and the controller have them in the same bytes (kalep/tools.h); between
// the two, the bodies and the remote server have nearly every field in 32 bits.
#pragma once

#include <algorithm>
#include <iterator>
#include <type_traits>

#include <kalep/tools.h>

#include "core/handle_record.h"
#include "core/node_work_area.h"
#include "core/records.h"

namespace kalep
{

struct ToolMngApiFields {
    u32 field1, field2, field3, field4, field5, field6, field7, field8;
    u32 field9, field10, field11, field12, field13, field14, field15, field16;
    u16 field17, field18;
    u32 field19, field20;
};

struct ToolMngApiRecord {
    ToolMngApiFields fields;
    u32 words[20];
};

struct ToolMngApiExtRecord {
    ToolMngApiFields fields;
    u32 words[40];
};

template <typename Tool>
concept CallersTool = std::is_same_v<Tool, ToolMngRecord> || std::is_same_v<Tool, ToolMngExtRecord>;

// What a caller's record is to the bodies.
template <CallersTool Tool>
using ApiForm =
    std::conditional_t<std::is_same_v<Tool, ToolMngRecord>, ToolMngApiRecord, ToolMngApiExtRecord>;

// ---- Conversion --------------------------------------------------------------------------------------
// Records with 20 and with 40 words go together: the words that only one of them has are left as they are.

// `edge_data` of the converters: whether the record's `edges` stands for field 18.
inline bool has_edge_data(const HandleRecord& record)
{
    return record.node_work_area->config.tool_edge_data_flag;
}

inline constexpr RecordLayout CALLERS_TOOL = "4*u32 2*u8 u16 2*i16 2*u32 5*i16 2*u16 2*i16 10*x8"_record;
inline constexpr RecordLayout CONTROLLERS_TOOL = "4*u32 2*u8 3*u16 2*u32 9*u16 10*x8"_record; // without signs
inline constexpr RecordLayout API_TOOL = "16*u32 2*u16 2*u32"_record;

template <const RecordLayout& layout, typename Tool, typename ApiTool>
void widen_tool(const Tool& tool, ApiTool& api, bool edge_data)
{
    convert_record<layout, API_TOOL>(tool.fields, api.fields);
    if (edge_data) api.fields.field18 = tool.fields.edges;
    std::copy_n(tool.words, std::min(std::size(tool.words), std::size(api.words)), api.words);
}

template <typename Tool, typename ApiTool>
void tool_record_caller_to_api(const Tool& tool, ApiTool& api, bool edge_data)
{
    widen_tool<CALLERS_TOOL>(tool, api, edge_data);
}

template <typename Tool, typename ApiTool>
void tool_record_to_api(const Tool& tool, ApiTool& api, bool edge_data)
{
    widen_tool<CONTROLLERS_TOOL>(tool, api, edge_data);
}

template <typename ApiTool, typename Tool>
void tool_record_api_to_caller(const ApiTool& api, Tool& tool, bool edge_data)
{
    convert_record<API_TOOL, CALLERS_TOOL>(api.fields, tool.fields);
    tool.fields.edges = edge_data ? static_cast<u8>(api.fields.field18) : 0;
    if (edge_data) tool.fields.field18 = 0;
    std::copy_n(api.words, std::min(std::size(api.words), std::size(tool.words)), tool.words);
}

template <typename ApiTool, typename Tool>
void tool_record_from_api(const ApiTool& api, Tool& tool, bool edge_data)
{
    tool_record_api_to_caller(api, tool, edge_data);
    tool.fields.reserved[0] = 0;
}

// Tools of callers take the form of the bodies on their way to the controller and back.
template <typename ApiTool>
void to_controller(const ApiTool& tool, ToolMngExtRecord& sent, bool edge_data)
{
    tool_record_from_api(tool, sent, edge_data);
}

template <CallersTool Tool>
void to_controller(const Tool& tool, ToolMngExtRecord& sent, bool edge_data)
{
    ApiForm<Tool> api;
    tool_record_caller_to_api(tool, api, edge_data);
    tool_record_from_api(api, sent, edge_data);
}

template <typename ApiTool>
void from_controller(const ToolMngExtRecord& answer, ApiTool& tool, bool edge_data)
{
    tool_record_to_api(answer, tool, edge_data);
}

template <CallersTool Tool>
void from_controller(const ToolMngExtRecord& answer, Tool& tool, bool edge_data)
{
    ApiForm<Tool> api;
    tool_record_to_api(answer, api, edge_data);
    tool_record_api_to_caller(api, tool, edge_data);
}

// ---- Items -------------------------------------------------------------------------------------------

// Who sends an item's value. Each has widths of its own.
enum class ItemUse { search, write, write_edge };

u32 tool_item_bytes(i32 item, ItemUse use);            // 1, 2 or 4
u32 tool_item_value(i32 item, ItemUse use, u32 value); // cut to its width; two bytes keep their sign

// An item as it is sent, with zeros behind its width.
struct ToolItemBlock {
    u16 item, reserved;
    u32 value;
};
ToolItemBlock tool_item_block(i32 item, ItemUse use, u32 value);

inline void tool_item_set(u32& target, i16 item, u32 value)
{
    target = tool_item_value(item, ItemUse::search, value);
}

} // namespace kalep
