// Data on their way to the controller, its PMC or a board, and the room for what is answered. Bodies name a
// record, several items as a span, or a text:
//
//     ask(record, {.command = 0x2027, .data = std::span(switches, count)});
//     ask(record, {.command = 0x0056, .arg1 = type}, timer);
#pragma once

#include <algorithm>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

#include "core/types.h"

namespace kalep
{

// How the controller takes data.
enum DataType : u16 {
    DATA_NONE = 0,
    DATA_WORDS = 1,    // u32
    DATA_DOUBLES = 2,  // 8-byte values
    DATA_BYTES_3 = 3,  //
    DATA_BYTES_4 = 4,  // bytes, too
    DATA_PAIRS = 5,    // two u32
    DATA_QUADS = 6,    // four u32
    DATA_RECORDS = 7,  // {u32, u32, 16 bytes, 60 bytes}
    DATA_BYTES = 8,    //
    DATA_MONITORS = 9, // {8-byte value, four u32}
};
u32 data_item_size(u16 type); // 0 for a type that carries nothing

// Records and items; no pointers, texts or copies of the two types below.
template <typename T>
concept PlainData = std::is_trivially_copyable_v<T> && !std::is_pointer_v<T> &&
                    !std::is_convertible_v<T&, std::string_view> && !std::is_same_v<T, struct Input> &&
                    !std::is_same_v<T, struct Output>;

// How items travel, unless somebody says otherwise.
template <PlainData T>
constexpr u16 data_type_of()
{
    using Item = std::remove_all_extents_t<T>;
    if constexpr (std::is_integral_v<Item> && sizeof(Item) == 4)
        return DATA_WORDS;
    else if constexpr (std::is_arithmetic_v<Item> && sizeof(Item) == 8)
        return DATA_DOUBLES;
    else
        return DATA_BYTES;
}

template <typename T>
concept TextPointer = std::is_same_v<T, char*> || std::is_same_v<T, const char*>;

struct Input {
    std::span<const std::byte> bytes;
    u16 type = DATA_NONE;

    Input() = default;
    // A text with its terminator, or a field that may be full and have none.
    template <TextPointer Pointer>
    Input(const Pointer& text) : Input(std::span<const char>(text, std::strlen(text) + 1))
    {
    }
    template <std::size_t N>
    Input(const char (&field)[N]) : Input(std::span<const char>(field, std::min(strnlen(field, N) + 1, N)))
    {
    }
    template <PlainData T>
    Input(const T& record) : bytes(std::as_bytes(std::span(&record, 1))), type(data_type_of<T>())
    {
    }
    template <PlainData T>
    Input(const T&&) = delete; // a question in a variable would outlive it
    template <PlainData T, std::size_t N>
    Input(std::span<T, N> items) : bytes(std::as_bytes(items)), type(data_type_of<std::remove_const_t<T>>())
    {
    }
};

struct Output {
    std::span<std::byte> bytes;
    u32 record = 1;        // bytes; a part of one is left out
    i16 also_with[2] = {}; // refusals that bring data, too, as the end of a list can
    bool whole = false;    // read to its end, as the answer's length doesn't count what is in it

    Output() = default;
    template <PlainData T>
    Output(T& record) : bytes(std::as_writable_bytes(std::span(&record, 1)))
    {
    }
    template <PlainData T, std::size_t N>
    Output(std::span<T, N> items) : bytes(std::as_writable_bytes(items))
    {
    }
    template <std::size_t N>
    Output(char (&field)[N]) : Output(std::span(field))
    {
    }
};

// A wrong pointer shows here, before anything is taken: others would wait while the program tells its user,
// and what was taken would be lost.
inline void touch(std::span<const std::byte> bytes)
{
    if (!bytes.empty()) static_cast<void>(*static_cast<const volatile std::byte*>(bytes.data()));
}
template <PlainData T>
void touch(const T* variable)
{
    touch(std::as_bytes(std::span(variable, 1)));
}

} // namespace kalep
