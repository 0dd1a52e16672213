// The word variables of path 1's P-code macros. The stand-in exchanges up to 700 of them at each serve().
//
//     controller.words().publish(5000);
//     controller.words().values[3] = 7; // #20003
#pragma once

#include <vector>

#include "core/handle/word_transfer.h"

namespace kalep::simulator
{

class Controller;

class PmacroWords
{
public:
    explicit PmacroWords(Controller& controller) : controller_(controller) {}

    std::vector<i16> values;
    WordTransferArea& area() const;

    void publish(u32 count); // all 0; parameter 9896 tells that they are exchanged through the area
    void serve();            // called by the controller's

private:
    Controller& controller_;
    // The transfer that it works on, until that is complete or it sees the area idle.
    u32 first_ = 0, count_ = 0, done_ = 0;
};

} // namespace kalep::simulator
