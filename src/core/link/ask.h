// One question to the controller, as nearly every body asks it:
//
//     return ask(record, {.command = 0x0056, .arg1 = type, .flags = 0x80}, std::span(values, 2));
#pragma once

#include <concepts>

#include "core/function_ref.h"
#include "core/link/data.h"

namespace kalep
{

struct HandleRecord;

// An argument of any integer type, extended to 32 bits by its sign.
struct Argument {
    u32 bits = 0;
    constexpr Argument() = default;
    constexpr Argument(std::integral auto value) : bits(static_cast<u32>(value)) {}
};

// Flags of a request that is marked as a write even when the handle leaves the mark out.
inline constexpr u8 MARKED_WRITE = 0x14;

// The queue of its path in which a request waits, by the first digit of its command.
constexpr i16 usual_queue(u16 command)
{
    constexpr i16 QUEUES[] = {0, 0, 1, 3};
    return QUEUES[command >> 12 & 3];
}

struct Question {
    u16 command;
    i16 queue = usual_queue(command);
    Argument arg1 = {}, arg2 = {}, arg3 = {};
    Input data = {};
    u16 type = DATA_NONE; // of the data, where it is not the usual one of their items
    i16 length = 0;       // items that are announced without data; zeros go along
    u8 flags = 0;
};

// Stands for its result wherever a result is wanted.
struct Reply {
    i16 result;
    i16 length = 0; // items answered
    u16 detail = 0;
    u16 third = 0;
    u32 bytes = 0;      // of the answer that found room
    u16 status = 0;     // the controller's own word; some that are not 0 mean a success, too
    u8 answer_byte = 0; // further marks of the controller

    constexpr operator i16() const { return result; }

    // The controller never answered: the queue is taken, or the call gave up.
    constexpr bool is_unanswered() const { return result != RC_OK && status == 0; }
};

// The answer is written on RC_OK only, with zeros where the controller answered less. A record may be sent
// and answered in one variable.
Reply ask(HandleRecord& record, const Question& question, Output answer = {});

// ---- Busy is no "no" ---------------------------------------------------------------------------------
// A body may go on after a refusal: there is no such text, the list ends here. It may not after a question
// that was never answered, and a busy controller answers in a moment:
//
//     const Reply reply = ask_patiently(record, {.command = 0x0099, .arg1 = number}, text);
//     if (reply.is_unanswered()) return reply;
//     if (reply != RC_OK) text = {}; // there is none
//
// Some controllers call a request busy that they don't know. After BUSY_PATIENCE, which all questions of a
// call share, that counts as a refusal.

inline constexpr u16 BUSY_PATIENCE = 2000; // milliseconds

Reply ask_patiently(HandleRecord& record, const Question& question, Output answer = {});

// The same for questions that go another way than ask.
Reply until_answered(HandleRecord& record, FunctionRef<Reply()> ask_once);

// Whether a result is the controller's "no". It isn't when the controller was busy, or never answered.
constexpr bool is_refusal(i16 result)
{
    return result != RC_OK && result != RC_BUSY && result != RC_TIMEOUT && result != RC_SIMULATOR_GONE;
}

// For callers who learn by one result that the controller has refused, whatever its reason.
constexpr i16 refused_as(i16 told, i16 result)
{
    return is_refusal(result) ? told : result;
}

} // namespace kalep
