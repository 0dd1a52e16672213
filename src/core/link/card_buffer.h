// Where the memory card has its data. The word that tells it holds something else while a file is read
// (cnc/programs/files/card_files.cpp), and any process can put it back when the one that reads is killed.
// Used with the card's channel taken.
#pragma once

#include "core/link/views.h"

namespace kalep
{

bool create_card_buffers(); // at load
void close_card_buffers();

CncAddress& known_card_buffer(); // at the attached simulator; 0: nobody has read a file yet

} // namespace kalep
