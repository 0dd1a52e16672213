// The kernel keeps each item for one tool after the other.
#include "simulator/punch_tools.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 AXES = 197, PLACES = 198, ITEMS = 199;

// In the table of places, behind those of the paths.
constexpr u32 SIZES = 0x1000, TOOLS = 0x2000;
constexpr u32 ITEM_ROOM = 0x1000; // for one item of all tools
constexpr u32 ITEM_COUNT = 20;

struct Item {
    u32 number; // in the table of items
    i16 size;
};
constexpr Item OF_TOOLS[] = {{15, 4}, {0, 8}, {1, 8},  {2, 8}, {16, 4}, {13, 4}, {14, 4},
                             {3, 8},  {4, 8}, {18, 1}, {5, 8}, {6, 8},  {7, 8}};
constexpr Item OF_MULTI_TOOLS[] = {{17, 2}, {3, 8},  {4, 8},  {8, 8}, {9, 8},
                                   {19, 1}, {10, 8}, {11, 8}, {12, 8}};

void lay_out(Controller& controller, const std::vector<PunchTool>& tools, std::span<const Item> items,
             u32 sizes)
{
    for (u32 i = 0; i < items.size(); ++i) {
        const auto& [number, size] = items[i];
        controller.set<i16>(PLACES, sizes + sizeof size * i, size);
        for (u32 tool = 0; tool < tools.size(); ++tool) {
            const double value = i < tools[tool].size() ? tools[tool][i] : 0;
            const u32 place = TOOLS + ITEM_ROOM * number + size * tool;
            const auto integer = static_cast<i32>(value);
            if (size == sizeof value)
                controller.set<f64>(PLACES, place, value);
            else
                std::memcpy(controller.memory(controller.table(PLACES, place), size), &integer, size);
        }
    }
}

} // namespace

void set_punch_tools(Controller& controller, const std::vector<PunchTool>& tools,
                     const std::vector<PunchTool>& multi_tools)
{
    controller.table(AXES);
    controller.set<u32>(PLACES, 4, controller.table(PLACES, SIZES));
    controller.set<u32>(PLACES, 12, controller.table(PLACES, TOOLS));
    for (u32 i = 0; i < ITEM_COUNT; ++i) controller.set<u32>(ITEMS, 4 * i, ITEM_ROOM * i);
    controller.set<i16>(PLACES, SIZES, tools.size(), multi_tools.size());
    lay_out(controller, multi_tools, OF_MULTI_TOOLS, SIZES + 38);
    lay_out(controller, tools, OF_TOOLS, SIZES + 6);
}

} // namespace kalep::simulator
