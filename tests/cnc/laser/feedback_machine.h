// A laser unit whose power feedback tells its places: the word of entry e is 1000 * e, column 2 has 1000 * e
// + 102, row 3 has 1000 * e + 203, and row 3 in column 2 has 1000 * e + 332.
#pragma once

#include "support/laser.h"

namespace kalep::test
{

struct PowerFeedbackMachine : LaserMachine {
    PowerFeedbackMachine() : LaserMachine({{29000, simulator::BIT, {0x01}}})
    {
        std::vector<u16> words, columns, rows, cells;
        for (u16 entry = 0; entry < 8000; entry += 1000) {
            words.push_back(entry);
            for (u16 i = 0; i < 10; ++i) columns.push_back(entry + 100 + i), rows.push_back(entry + 200 + i);
            for (u16 i = 0; i < 100; ++i) cells.push_back(entry + 300 + i);
        }
        set_table(LaserTable::power_feedback1, words);
        set_table(LaserTable::power_feedback2, columns);
        set_table(LaserTable::power_feedback3, rows);
        set_table(LaserTable::power_feedback4, cells);
    }
};

} // namespace kalep::test
