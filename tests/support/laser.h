// A machine whose first path has the second laser unit.
#pragma once

#include "cnc/laser/laser_unit.h"
#include "support/machine.h"

namespace kalep::test
{

struct LaserMachine : Machine {
    static constexpr u32 UNIT = 1;

    explicit LaserMachine(std::vector<simulator::Parameter> parameters = {})
    {
        parameters.push_back({9958, simulator::BYTE, {0x04}});
        controller.set_parameters(parameters);
        controller.set_diagnoses({{2548, 1, 0, {UNIT + 1}}});
    }

    // Adds a table to the unit's directory.
    template <PlainData T>
    void set_table(LaserTable table, const std::vector<T>& records)
    {
        constexpr u32 DIRECTORY = 200, ROW = 112, TABLE = 0x800;
        const auto entry = static_cast<u32>(table);
        const u32 place = TABLE * entry / 4;
        const std::span bytes = std::as_bytes(std::span(records));
        const CncAddress address = controller.table(DIRECTORY, place);
        controller.table(DIRECTORY, place + bytes.size());
        std::ranges::copy(bytes, controller.memory(address, bytes.size()));
        controller.set<u32>(DIRECTORY, ROW * UNIT + entry, address);
    }
};

} // namespace kalep::test
