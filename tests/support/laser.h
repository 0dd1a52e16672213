// A machine whose first path has a laser.
#pragma once

#include "simulator/laser.h"
#include "support/machine.h"

namespace kalep::test
{

struct LaserMachine : Machine {
    explicit LaserMachine(std::vector<simulator::Parameter> parameters = {})
    {
        parameters.push_back({9958, simulator::BYTE, {0x04}});
        controller.set_parameters(parameters);
        simulator::add_laser_unit(controller);
    }

    template <PlainData T>
    void set_table(LaserTable table, const std::vector<T>& records)
    {
        simulator::set_laser_table(controller, table, std::as_bytes(std::span(records)));
    }
};

} // namespace kalep::test
