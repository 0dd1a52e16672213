// The robot link of the standard controller: signals that have a record each, whichever functions write and
// read them. Their names are in the records' data.
#pragma once

namespace kalep::simulator
{

class Controller;

void furnish_robot_link(Controller& controller); // answers the requests about them

} // namespace kalep::simulator
