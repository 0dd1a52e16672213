// One question to the controller, as nearly every body asks it:
//
//     return ask(record, {.command = 0x0056, .arg1 = type, .flags = 0x80}, std::span(values, 2));
#pragma once

#include <concepts>
#include <span>

#include "core/link/gateway.h"

namespace kalep
{

// An argument of any integer type, extended to 32 bits by its sign.
struct Argument {
    u32 bits = 0;
    constexpr Argument() = default;
    constexpr Argument(std::integral auto value) : bits(static_cast<u32>(value)) {}
};

struct Question {
    u16 command;
    i16 kind = 0;
    Argument arg1 = {}, arg2 = {}, arg3 = {};
    u16 type = DATA_NONE; // layout of the data sent; tell() takes it from the data
    u8 flags = 0;
};

KernelRequest request_of(const Question& question);

// Stands for its result wherever a result is wanted.
struct Reply {
    i16 result;
    i16 length = 0; // items answered
    u16 detail = 0;
    u16 third = 0;
    u32 bytes = 0; // of the answer that found room

    constexpr operator i16() const { return result; }
};

// The answer fills `answer` on RC_OK only, with zeros where the controller answered less.
Reply ask(HandleRecord& record, const Question& question, std::span<const std::byte> sent,
          std::span<std::byte> answer);

template <typename T>
concept PlainData = std::is_trivially_copyable_v<T>;

// How data of an element type travel, unless the question says otherwise.
template <PlainData T>
constexpr u16 data_type_of()
{
    if constexpr (std::is_integral_v<T> && sizeof(T) == 4)
        return DATA_WORDS;
    else if constexpr (std::is_arithmetic_v<T> && sizeof(T) == 8)
        return DATA_DOUBLES;
    else
        return DATA_BYTES;
}

// Asks without an answer, for several items, or for one record.
inline Reply ask(HandleRecord& record, const Question& question)
{
    return ask(record, question, {}, {});
}

template <PlainData T, std::size_t N>
Reply ask(HandleRecord& record, const Question& question, std::span<T, N> answer)
{
    return ask(record, question, {}, std::as_writable_bytes(answer));
}

template <PlainData T>
Reply ask(HandleRecord& record, const Question& question, T& answer)
{
    return ask(record, question, {}, std::as_writable_bytes(std::span(&answer, 1)));
}

// Sends items or one record.
template <PlainData T, std::size_t N>
Reply tell(HandleRecord& record, Question question, std::span<T, N> data)
{
    if (question.type == DATA_NONE) question.type = data_type_of<std::remove_const_t<T>>();
    return ask(record, question, std::as_bytes(data), {});
}

} // namespace kalep
