// The stand-in runs a program whose text comes while it runs. It is slow: each serve() takes one slot of the
// ring.
//
//     controller.dnc().wait_for("//STORAGE/O12");
//     ...
//     EXPECT_EQ(controller.dnc().text, ...);
#pragma once

#include <string>
#include <string_view>

#include "cnc/programs/transfer/dnc.h"
#include "core/link/views.h"

namespace kalep::simulator
{

class Controller;

class Dnc
{
public:
    static constexpr u32 SLOTS = 8, SLOT_SIZE = 64;

    explicit Dnc(Controller& controller) : controller_(controller) {}

    void wait_for(std::string_view program); // leaves what the library counts
    void abort();

    std::string text;          // that came so far
    i16 end_code = 0;          // of the last operation that was ended
    DncHeader& header() const; // for what the library shall find
    DncIndices& indices() const;
    u16 write_index_copy() const;

    void publish(); // the ring, empty
    void serve();   // called by the controller's

private:
    Controller& controller_;
};

} // namespace kalep::simulator
