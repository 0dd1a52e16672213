// The controller's screen, and a small program that draws on it for remote clients. It also moves files to
// and from them through its mailbox.
//
//     controller.screen().write(0, 2, "O0012");
//     controller.screen().draw({165, 1, 2, 3, 4});       // a command of a display list
//     controller.screen().post(OPEN_TO_READ, "A:PART");  // answered while the controller serves
//     EXPECT_EQ(controller.screen().answers, ...);
#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "core/link/views.h"
#include "remote/screen/mailbox.h"
#include "simulator/answer.h"

namespace kalep::simulator
{

class Controller;

class Screen
{
public:
    static constexpr CncAddress PLACE = cnc_address(12, 0xC0000);
    // Where the program has its objects.
    static constexpr u32 WINDOW = 512, DRAWING = 1024, PLANE = 17408, RING = 62464, LAST_WINDOW = 896,
                         LAST_DRAWING = 64512;

    explicit Screen(Controller& controller) : controller_(controller) {}

    bool runs = false; // for a remote client

    u16 word(u32 address) const;
    void put(u32 address, u16 value);

    void write(u32 column, u32 row, std::string_view text);
    void draw(const std::vector<u16>& list); // adds it to the first window's ring

    // A command that is posted once those before it are answered: with a path, the bytes of a block, or the
    // size of a block to be filled.
    void post(u8 command, std::string_view text = {}, u16 size = 0);
    std::vector<u32> answers;
    std::string received; // from blocks that clients have filled
    DataMailbox& mailbox() const;

    void furnish(); // publishes the screen, and answers the request about it
    void serve();   // called by the controller's

private:
    struct Letter {
        u8 command;
        std::string text;
        u16 size;
    };

    Answer start_or_end(const KernelQueueEntry& entry);

    Controller& controller_;
    std::deque<Letter> letters_; // the first one is posted, or is the next
};

} // namespace kalep::simulator
