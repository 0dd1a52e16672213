// A laser whose conditions tell their places: in the kernel, each word behind the lengths and feeds is its
// offset in the record, and these are 1.5, -2.5, 3.5 and 4.5 mm or inch. Condition n has 100 * n more in each
// word.
#pragma once

#include "support/laser.h"

namespace kalep::test
{

struct LaserConditions {
    bool inch = false;
    bool second_generation = true;
    u8 extensions = 1;
    int metric_power = 0, inverted = 0; // bits of their parameters
};

struct ConditionsMachine : LaserMachine {
    explicit ConditionsMachine(const LaserConditions& laser = {})
        : LaserMachine({{9980, simulator::BYTE, {laser.second_generation ? 4.0 : 0.0}},
                        {9983, simulator::BYTE, {0x14}},
                        {15096, simulator::BIT, {double(laser.metric_power)}},
                        {15454, simulator::BIT, {double(laser.inverted)}}}),
          unit_(laser.inch ? 2.54e9 : 1e8)
    {
        simulator::add_laser_tables(controller);
        controller.set<u32>(40, 20, laser.inch);
        controller.set<u8>(201, 4 * simulator::LASER_UNIT, 0, 0, 0, 7);
        controller.set<u8>(248, 36 * simulator::LASER_UNIT, laser.extensions, laser.extensions);
        set_table(LaserTable::cutting, conditions(30, 72, 3));
        set_table(LaserTable::piercing, conditions(10, 64, 1));
        set_table(LaserTable::edge, conditions(20, 80, 4));
        set_table(LaserTable::power_control, conditions(10, 48, 1));
        const std::vector<u16> steps = conditions(10, 52, 0);
        std::memcpy(controller.memory(controller.get<u32>(331, 8 * simulator::LASER_UNIT + 4), 520),
                    steps.data(), 520);
    }

private:
    std::vector<u16> conditions(u32 count, u32 size, u32 lengths) const
    {
        std::vector<u16> words(count * size / 2);
        for (u32 i = 0; i < words.size(); ++i)
            words[i] = static_cast<u16>(100 * (2 * i / size) + 2 * i % size);
        for (u32 i = 0; i < count; ++i)
            for (u32 k = 0; k < lengths; ++k) {
                const f64 length = (k == 1 ? -2.5 : 1.5 + k) * unit_;
                std::memcpy(&words[(i * size + 8 * k) / 2], &length, sizeof length);
            }
        return words;
    }

    f64 unit_;
};

} // namespace kalep::test
