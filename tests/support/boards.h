// Boards that answer, where the simulator has none. What they are asked stands among the machine's requests:
//
//     Boards boards;
//     boards.answer = board_answer<u16>({7});
//     machine.expect(eth_rdhost(h, 2, &host), "board 0012(2)");
//
// The path, the second word and the bits for missing outputs stand there by their names if they are not
// usual: "board 0C01(1, path 0, value 2, missing 4) 05 00".
#pragma once

#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

#include "core/link/board.h"

namespace kalep::test
{

template <typename T>
BoardAnswer board_answer(const std::vector<T>& items)
{
    BoardAnswer answer{.length = static_cast<u16>(items.size() * sizeof(T))};
    std::memcpy(answer.data, items.data(), answer.length);
    return answer;
}

// A whole page, or so many bytes, that count from 1 on: each field of a record tells where it came from.
inline BoardAnswer counting_answer(u16 length = BOARD_DATA_BYTES)
{
    BoardAnswer answer{.length = length};
    for (u32 i = 0; i < length; ++i) answer.data[i] = static_cast<std::byte>(i + 1);
    return answer;
}

// What such a page holds from an offset on, as a remote client sees it: bytes, and numbers of 2 (w) or 4 (d)
// bytes, which are big-endian there. A dot is a byte that stays 0.
inline std::vector<u8> counted(std::string_view fields, u32 offset = 0)
{
    std::vector<u8> bytes;
    for (const char field : fields) {
        const u32 width = field == 'w' ? 2 : field == 'd' ? 4 : 1;
        const u32 next = offset + bytes.size() + width;
        for (u32 i = 0; i < width; ++i) bytes.push_back(field == '.' ? 0 : static_cast<u8>(next - i));
    }
    return bytes;
}

class Boards
{
public:
    Boards()
    {
        current = this;
        board_exchange = [](const BoardMessage& message) {
            current->posted.push_back(message);
            return current->answer;
        };
    }
    ~Boards()
    {
        board_exchange = reject_board_message;
        current = nullptr;
    }
    Boards(const Boards&) = delete;

    BoardAnswer answer{}; // to every request
    std::vector<BoardMessage> posted;

    static inline Boards* current = nullptr;
};

} // namespace kalep::test
