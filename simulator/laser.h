// A laser for path 1 of the stand-in controller:
//
//     controller.set_parameters({{9958, BYTE, {0x04}}}); // opens the functions of lasers on a mill, too
//     add_laser_unit(controller);                        // before the library opens the node
//     set_laser_table(controller, LaserTable::cutting, std::as_bytes(std::span(conditions)));
#pragma once

#include <span>

#include "cnc/laser/laser_unit.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

inline constexpr u32 LASER_UNIT = 1; // its row in the tables of all units

// Conditions that are written go to its tables.
void add_laser_unit(Controller& controller);

// All tables that it can have, full of zeros.
void add_laser_tables(Controller& controller);

// One of those that only this unit has.
void set_laser_table(Controller& controller, LaserTable table, std::span<const std::byte> content);

} // namespace kalep::simulator
