#include "simulator/laser.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 DIRECTORY = 200, DIRECTORY_ROW = 112;
constexpr u32 TABLE_ROOM = 0x800; // for each word of the directory's row, behind it

// Tables that have a row for each unit, axis or path.
constexpr u32 COMMON_TABLES[] = {191, 201, 202, 203, 207, 208, 209, 234, 241, 242, 248, 267, 300, 301, 331};

constexpr LaserTable TABLES[] = {
    LaserTable::cutting,          LaserTable::piercing,        LaserTable::edge,
    LaserTable::power_control,    LaserTable::comment,         LaserTable::power_offset_history,
    LaserTable::management_times, LaserTable::discharge,       LaserTable::discharge_alarms,
    LaserTable::power_feedback1,  LaserTable::power_feedback2, LaserTable::power_feedback3,
    LaserTable::power_feedback4};

} // namespace

void add_laser_unit(Controller& controller)
{
    controller.set_diagnoses({{2548, 1, 0, {LASER_UNIT + 1}}});
}

void add_laser_tables(Controller& controller)
{
    for (const u32 symbol : COMMON_TABLES) controller.table(symbol);
    for (const LaserTable table : TABLES) set_laser_table(controller, table, {});
}

void set_laser_table(Controller& controller, LaserTable table, std::span<const std::byte> content)
{
    const auto entry = static_cast<u32>(table);
    const CncAddress address = controller.table(DIRECTORY, TABLE_ROOM * entry / sizeof(CncAddress));
    std::ranges::copy(content, controller.memory(address, content.size()));
    controller.set<CncAddress>(DIRECTORY, DIRECTORY_ROW * LASER_UNIT + entry, address);
}

} // namespace kalep::simulator
