// Looks for what has changed in the screen since the client was told.
#pragma once

#include "remote/screen/screen.h"
#include "remote/screen/updates.h"

namespace kalep
{

// Goes on where the last call ended, until there is no room or every object had its turn. False without a
// screen.
bool collect_updates(Updates& updates);

enum class Turn {
    done,
    no_room, // there is more
    told,    // something that the client has to deal with first
};

// Tells the client a word that is not 0 with the data that belong to it, and clears it in the screen.
Turn hand_over(const ScreenMirror& screen, Updates& updates, u32 word, u32 data = 0, u32 bytes = 0);

Turn collect_drawing(ScreenMirror& screen, u32 window, Updates& updates); // drawing.cpp

} // namespace kalep
