#include "simulator/laser.h"

#include <cmath>

namespace kalep::simulator
{

namespace
{

constexpr u32 DIRECTORY = 200, DIRECTORY_ROW = 112;
constexpr u32 STEPS = 331, STEPS_ROW = 8;
constexpr u32 TABLE_ROOM = 0x800; // for each word of the directory's row, behind it

// Tables that have a row for each unit, axis or path.
constexpr u32 COMMON_TABLES[] = {191, 201, 202, 203, 207, 208, 209, 234, 241, 242, 248, 267, 300, 301, 331};

constexpr LaserTable TABLES[] = {
    LaserTable::cutting,          LaserTable::piercing,        LaserTable::edge,
    LaserTable::power_control,    LaserTable::comment,         LaserTable::power_offset_history,
    LaserTable::management_times, LaserTable::discharge,       LaserTable::discharge_alarms,
    LaserTable::power_feedback1,  LaserTable::power_feedback2, LaserTable::power_feedback3,
    LaserTable::power_feedback4};

constexpr u32 place_of(LaserTable table)
{
    return TABLE_ROOM * static_cast<u32>(table) / sizeof(CncAddress);
}

// ---- Conditions --------------------------------------------------------------------------------------
// How those that are written become those of the tables.

struct Copied {
    u32 from, to, bytes;
};
struct Length {
    u32 from, decimals, to;
    bool metric = false; // in mm on all paths
};
struct Sent {
    u16 command;
    u32 first, size; // of the records
};
struct Kept {
    u32 symbol, place, size;
};
struct Conditions {
    Sent sent;
    Kept kept;
    std::vector<Copied> copied;
    std::vector<Length> lengths;
};

constexpr Kept CUTTING{DIRECTORY, place_of(LaserTable::cutting), 72};
constexpr Kept PIERCING{DIRECTORY, place_of(LaserTable::piercing), 64};
constexpr Kept EDGES{DIRECTORY, place_of(LaserTable::edge), 80};
constexpr Kept POWER{DIRECTORY, place_of(LaserTable::power_control), 48};
constexpr Kept POWER_STEPS{STEPS, TABLE_ROOM, 52};

const std::vector<Conditions> CONDITIONS = {
    {{0x21B7, 1, 44}, CUTTING, {{8, 24, 12}, {28, 36, 6}}, {{4, 41, 0}, {24, 42, 8}, {36, 43, 16}}},
    {{0x2278, 1, 64},
     CUTTING,
     {{8, 24, 12}, {28, 36, 6}, {44, 42, 2}},
     {{4, 41, 0}, {24, 42, 8}, {36, 43, 16}}},
    {{0x21B8, 101, 36}, PIERCING, {{2, 12, 14}, {16, 8, 4}, {20, 26, 6}, {34, 40, 2}}, {{28, 33, 0}}},
    {{0x21B9, 201, 48},
     EDGES,
     {{2, 36, 10}, {12, 32, 4}, {32, 46, 4}, {42, 52, 2}},
     {{16, 37, 0, true}, {20, 38, 8}, {24, 39, 16}, {28, 40, 24}}},
    {{0x21BA, 901, 32}, POWER, {{2, 8, 12}, {20, 20, 8}}, {{16, 14, 0}}},
    {{0x22C9, 901, 76}, POWER, {{12, 8, 2}, {14, 12, 2}, {16, 16, 2}, {42, 20, 2}}, {{8, 48, 0}}},
    {{0x22C9, 901, 76}, POWER_STEPS, {{18, 0, 24}, {44, 24, 4}, {49, 28, 24}}, {}},
};

void store(Controller& controller, const Conditions& conditions, const KernelQueueEntry& entry)
{
    constexpr u32 PATHS = 40, PATHS_ROW = 56;
    const bool inch = controller.get<u32>(PATHS, PATHS_ROW * entry.path_index + 20) != 0;
    const auto& [command, first, sent_size] = conditions.sent;
    const auto& [symbol, place, size] = conditions.kept;
    for (u32 i = 0; i < entry.arg2; ++i) {
        const std::byte* const record = entry.data + sent_size * i;
        std::byte* const row =
            controller.memory(controller.table(symbol, place + size * (entry.arg1 - first + i)), size);
        for (const auto& [from, to, bytes] : conditions.copied) std::copy_n(record + from, bytes, row + to);
        for (const auto& [from, decimals, to, metric] : conditions.lengths) {
            i32 value;
            std::memcpy(&value, record + from, sizeof value);
            const f64 length = value / std::pow(10, std::to_integer<int>(record[decimals])) *
                               (inch && !metric ? 2.54e9 : 1e8);
            std::memcpy(row + to, &length, sizeof length);
        }
    }
}

} // namespace

void add_laser_unit(Controller& controller)
{
    controller.set_diagnoses({{2548, 1, 0, {LASER_UNIT + 1}}});
    for (const Conditions& written : CONDITIONS)
        controller.on(written.sent.command, [&controller](const KernelQueueEntry& entry) -> Answer {
            for (const Conditions& conditions : CONDITIONS)
                if (conditions.sent.command == entry.command) store(controller, conditions, entry);
            return {};
        });
}

void add_laser_tables(Controller& controller)
{
    for (const u32 symbol : COMMON_TABLES) controller.table(symbol);
    for (const LaserTable table : TABLES) set_laser_table(controller, table, {});
    controller.set<CncAddress>(STEPS, STEPS_ROW * LASER_UNIT + 4, controller.table(STEPS, TABLE_ROOM));
}

void set_laser_table(Controller& controller, LaserTable table, std::span<const std::byte> content)
{
    const CncAddress address = controller.table(DIRECTORY, place_of(table));
    std::ranges::copy(content, controller.memory(address, content.size()));
    controller.set<CncAddress>(DIRECTORY, DIRECTORY_ROW * LASER_UNIT + static_cast<u32>(table), address);
}

} // namespace kalep::simulator
