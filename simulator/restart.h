// The standard controller has three stored places at which its programs can go on. The library counts them
// from 0, and finds the one that was selected as -1.
#pragma once

namespace kalep::simulator
{

class Controller;

void furnish_restart_points(Controller& controller); // answers the requests about them

} // namespace kalep::simulator
