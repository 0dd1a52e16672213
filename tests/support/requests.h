// What the library asked of the controller, in lines that a test can compare:
//
//     2020:1(3, 0, 7) 5 | 80
//
// is command 0x2020 of kind 1 with its arguments, the word 5 as data and the flags 0x80. Other data than
// words stand as bytes: "<41 42>".
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "support/machine.h"

namespace kalep::test
{

using Lines = std::vector<std::string>;

inline std::string request_line(const simulator::Posted& posted)
{
    const auto number = [](const char* format, auto... values) {
        char text[64];
        std::snprintf(text, sizeof text, format, values...);
        return std::string(text);
    };
    const KernelQueueEntry& entry = posted.entry;
    std::string line =
        number("%04X:%d(%d, %d, %d)", entry.command, posted.kind, entry.arg1, entry.arg2, entry.arg3);
    if (entry.data_type == DATA_WORDS) {
        for (const i32 word : posted.data<i32>()) line += number(" %d", word);
    } else if (const auto bytes = posted.data<u8>(); !bytes.empty()) {
        line += " <";
        for (const u8 byte : bytes) line += number("%02X ", byte);
        line.back() = '>';
    }
    if (const int flags = entry.flags & ~0x14)
        line += number(" | %X", flags); // those of the gateway left out
    return line;
}

// All that was posted since the last time.
inline Lines take_requests(Machine& machine)
{
    Lines lines;
    for (const simulator::Posted& posted : machine.controller.posted) lines.push_back(request_line(posted));
    machine.controller.posted.clear();
    return lines;
}

} // namespace kalep::test
