#include "cnc/tools/tool_records.h"

#include <cstring>

namespace kalep
{

namespace
{

struct ItemBytes {
    i32 item;
    u8 bytes[3]; // by ItemUse
};

// All others have 4 bytes.
constexpr ItemBytes ITEMS[] = {
    {5, {1, 1, 1}},  {6, {1, 1, 1}},  {7, {2, 2, 4}},  {8, {2, 2, 2}},  {9, {2, 2, 2}},
    {12, {2, 2, 2}}, {13, {2, 2, 2}}, {14, {2, 2, 4}}, {15, {2, 2, 4}}, {16, {2, 2, 4}},
    {17, {2, 2, 4}}, {18, {2, 2, 4}}, {19, {4, 1, 4}}, {79, {1, 1, 4}}, {80, {1, 1, 4}},
};

} // namespace

u32 tool_item_bytes(i32 item, ItemUse use)
{
    const auto found = std::ranges::find(ITEMS, item, &ItemBytes::item);
    return found != std::end(ITEMS) ? found->bytes[static_cast<int>(use)] : 4;
}

u32 tool_item_value(i32 item, ItemUse use, u32 value)
{
    switch (tool_item_bytes(item, use)) {
    case 1:
        return static_cast<u8>(value);
    case 2:
        return static_cast<i16>(value);
    default:
        return value;
    }
}

ToolItemBlock tool_item_block(i32 item, ItemUse use, u32 value)
{
    ToolItemBlock block{static_cast<u16>(item)};
    std::memcpy(&block.value, &value, tool_item_bytes(item, use));
    return block;
}

} // namespace kalep
