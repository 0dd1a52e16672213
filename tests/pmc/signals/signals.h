// A machine whose PMCs have signals of all kinds.
#pragma once

#include <utility>

#include <kalep/pmc.h>
#include <kalep/pmc_signals.h>

#include "support/machine.h"

namespace kalep::test
{

inline constexpr u32 X = 1, Y = 2, G = 4, R = 7, T = 10, D = 12, V = 16, P = 18;

// The second path is a safety PMC with signals in a memory of their own. Both have settings of timers, and
// the instances of function blocks. VIO types are those of the letters, and 64 of D begin at 5.
struct PmcSignals : testing::Test {
    PmcSignals()
    {
        pmc.safety_memory = true;
        pmc.paths[1].unit_type = SAFETY_PMC;
        const std::vector<PmcAreaEntry> areas = std::exchange(pmc.areas, {});
        for (u16 path = 0; path < 2; ++path) {
            for (const PmcAreaEntry& area : areas)
                if (area.path == path) pmc.areas.push_back(area);
            pmc.areas.push_back({.path = path, .letter = 'T', .letter_start = 9000, .size = 500, .type = 21});
            pmc.areas.push_back({.path = path, .letter = 'V', .size = 128, .type = 22});
            pmc.areas.push_back(
                {.path = path, .letter = 'P', .size = 16, .attribute = PMC_FB_INSTANCES, .type = 23});
        }
        for (PmcAreaEntry& area : pmc.areas)
            if (area.letter == 'D') area.type_start = 5;
        pmc.publish();
        handle = machine.handle();
        pmc.answer(0x39, simulator::answer_of<u32>({0, 0})); // no symbol has the name
    }
    SimulatorAddress at(u32 path, char letter, u32 byte) const
    {
        return pmc.area(path, letter).address + byte;
    }
    void give_attribute(char letter, u16 attribute)
    {
        for (const PmcAreaEntry& area : machine.record().pmc_node_area->paths[0].areas)
            if (area.letter == letter) const_cast<PmcAreaEntry&>(area).attribute = attribute;
    }

    Machine machine{{.pmc_paths = 2}};
    simulator::Pmc& pmc = machine.controller.pmc();
    u16 handle;
};

} // namespace kalep::test
