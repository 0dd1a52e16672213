// The stand-in looks for collisions of the moving machine while time passes. Everything in a slot tells the
// slot's number, and so does an event, so that none can be missed or mixed up:
//
//     controller.check3d().pauses = true; // no slots by themselves
//     cnc_3dchk_start2(handle);
//     controller.check3d().run(3);        // but these
#pragma once

#include <utility>
#include <vector>

#include "cnc/check3d/rings.h"

namespace kalep::simulator
{

class Controller;

class Check3d
{
public:
    static constexpr u32 CYCLE = 8; // milliseconds

    explicit Check3d(Controller& controller) : controller_(controller) {}

    // From the next start on.
    i16 version = 2, level = 2;
    u32 slots = 8;
    u32 gap = 0; // bytes between two slots
    i16 paths = 2;
    std::vector<std::pair<i16, i16>> axes{{0, 0}, {0, 1}, {0, 2}, {1, 0}, {1, 1}}; // with their paths

    u32 events = 1; // in each cycle, of one path after the other
    bool pauses = false;

    void run(u32 cycles);
    Check3dHeader& header() const;
    Check3dEventState& event_state() const;
    std::byte* slot(u32 place) const; // from 0
    Check3dEvent& event(u32 place) const;

    void furnish(); // answers the requests that start and end it
    void serve();   // called by the controller's

private:
    void start();
    void add_event();
    void add_slot();

    Controller& controller_;
    bool runs_ = false;
    u32 checked_at_ = 0; // ticks
    u32 events_end_ = 0; // 0 to 256
    u32 all_events_ = 0;
};

} // namespace kalep::simulator
