// Tools of punch presses as the kernel keeps them: each item is stored for one tool after the other.
#pragma once

#include <cstring>
#include <span>

#include <kalep/punch_tools.h>

#include "core/handle_record.h"
#include "core/records.h"

namespace kalep
{

// Whether the path has the punch function: RC_OK, RC_NO_OPTION, or RC_NOT_AVAILABLE on other machines.
i16 check_punch_option(const HandleRecord& record);

// ---- Items of a record -------------------------------------------------------------------------------

enum class ItemForm : u8 {
    byte,
    word,
    plain_word, // without a sign
    integer,    // of 2 or 4 bytes, as the controller tells
    two_values,
    // Doubles of the kernel; callers get whole numbers with decimal places.
    signed_value,
    value,
    length, // in units of the path's programs
    angle,
    fine_angle,
};

struct PunchItem {
    u8 place; // in the record
    ItemForm form;
    u8 decimals = 0;    // their place in the record; 0: the item has none
    u8 slot = 0;        // in the kernel's table of items
    u8 unit = ANY_UNIT; // some items have a unit of their own

    static constexpr u8 ANY_UNIT = 4;
};

template <typename T, typename Record>
T get_field(const Record& record, u8 place)
{
    T value;
    std::memcpy(&value, reinterpret_cast<const std::byte*>(&record) + place, sizeof value);
    return value;
}
template <typename T, typename Record>
void put_field(Record& record, u8 place, T value)
{
    std::memcpy(reinterpret_cast<std::byte*>(&record) + place, &value, sizeof value);
}

struct ToolKind {
    std::span<const PunchItem> items; // in the order of their bits
    i16 ToolDataInfo::* highest;
    i16 (ToolDataInfo::*sizes)[16]; // of the items
    RecordLayout layout;
    u16 write; // command
    u32 in_request;

    u16 items_of(const ToolDataInfo& info) const; // a bit for each that the controller has
};
extern const ToolKind TOOLS, MULTI_TOOLS;

template <typename Tool>
inline constexpr const ToolKind& KIND_OF = TOOLS;
template <>
inline constexpr const ToolKind& KIND_OF<MultiToolRecord> = MULTI_TOOLS;

// ---- Reading -----------------------------------------------------------------------------------------
// Results are those of core/link/symbols.h.

i32 read_tool_data_info(HandleRecord& record, ToolDataInfo& info);

// The tools from a number on. Nobody looks whether they exist.
template <typename Tool>
i32 read_tool_records(HandleRecord& record, const ToolDataInfo& info, i32 first, std::span<Tool> tools);

} // namespace kalep
