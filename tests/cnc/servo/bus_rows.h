// Lists of the servo buses, in which every byte tells its place.
#pragma once

#include <algorithm>
#include <vector>

#include "support/machine.h"

namespace kalep::test
{

struct BusList {
    const char* name;
    u16 command;
    u32 row; // bytes
    i16 (*read)(u16 handle, i16 start, i16* count, void* rows);
    i16 wanted, came;
    const char* requests;
    std::vector<u32> kept = {}; // bytes of a row that stay as the caller had them
};

// Reads from row 5 on.
inline void expect_rows(Machine& machine, const BusList& list)
{
    constexpr i16 START = 5;
    SCOPED_TRACE(list.name);
    const auto byte_at = [](u32 row, u32 at) { return static_cast<u8>(1 + (row * 31 + at) % 200); };
    machine.controller.on(list.command, [=, size = list.row](const KernelQueueEntry& entry) {
        std::vector<u8> rows;
        for (u32 row = 0; row < entry.arg2; ++row)
            for (u32 at = 0; at < size; ++at) rows.push_back(byte_at(entry.arg1 + row, at));
        return simulator::answer_of(rows);
    });

    std::vector<u8> rows((list.wanted + 1) * list.row, 0xFF);
    std::vector<u8> right = rows;
    for (i16 row = 0; row < list.came; ++row)
        for (u32 at = 0; at < list.row; ++at)
            if (!std::ranges::count(list.kept, at)) right[row * list.row + at] = byte_at(START + row, at);
    i16 count = list.wanted;
    machine.expect(list.read(machine.handle(), START, &count, rows.data()), list.requests);
    EXPECT_EQ(count, list.came);
    EXPECT_EQ(rows, right);
}

} // namespace kalep::test
