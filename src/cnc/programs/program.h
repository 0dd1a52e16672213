// NC programs as callers name them, and requests that name programs and folders:
//
//     return ask_by_name(record,
//                        {.command = 0x207B, .queue = program_queue(record), .flags = program.flags()},
//                        {{program.path(), PROGRAM_FIELD, 1}});
//
// The controller may put them off for a while: until_free asks again, and ask_quickly does so for commands
// that have a quicker form, too.
#pragma once

#include <initializer_list>

#include "core/function_ref.h"
#include "core/link/gateway.h"
#include "core/text/program_names.h"

namespace kalep
{

// Flags of requests.
inline constexpr u8 BY_NUMBER = 0x20;     // they name programs by their numbers
inline constexpr u8 IN_FOREGROUND = 0x80; // they read or edit, but not in the background

// A program's path, or its number. Exported functions and remote commands hand over whichever they have:
//
//     KALEP_EXPORT i16 KALEP_CALL cnc_setpdf_pglock(u16 handle, const char* path)
//     {
//         return framed<pglock_set>(handle, path);
//     }
class Program
{
public:
    Program(u32 number); // MDI_PROGRAM: the one of the MDI mode
    template <std::convertible_to<std::string_view> Path>
    Program(const Path& path) : path_(path)
    {
    }

    Text path() const { return by_number_ ? Text(name_) : path_; }
    u8 flags() const { return by_number_ ? BY_NUMBER : 0; } // of the requests that name it

    // Whether the handle's path can have such a program. It judges numbers only.
    bool is_possible(HandleRecord& record) const;

private:
    Text path_;
    bool by_number_ = false;
    u32 number_ = 0;
    ProgramName name_ = {};
};

// ---- Requests ----------------------------------------------------------------------------------------

// A text in a request, in a field of its own. What would be changed has a `fault`: a text that is too long is
// refused with RC_DATA and this detail word. Without one it is cut.
struct NameField {
    Text name;
    u32 size; // bytes
    u16 fault = 0;
};
inline constexpr u32 PROGRAM_FIELD = 244;
inline constexpr u32 FOLDER_FIELD = 212;

// Sends the fields one after the other.
Reply ask_by_name(HandleRecord& record, const Question& question, std::initializer_list<NameField> fields,
                  Output answer = {});
// The same for requests that go another way than ask.
Reply send_by_name(HandleRecord& record, const Question& question, std::initializer_list<NameField> fields,
                   FunctionRef<Reply(const Question& named)> send);

// The controller answers RC_MODE with detail 1 to put a request off: it is asked again.
template <typename Ask>
auto until_free(HandleRecord& record, Ask ask_once)
{
    decltype(ask_once()) reply{};
    const i16 in_vain = try_until(Patience(record), [&] {
        record.detail_error = 0;
        reply = ask_once();
        return reply != RC_MODE || record.detail_error != 1;
    });
    return in_vain ? decltype(reply){in_vain} : reply;
}

// For what the caller can't begin or end again: other requests may keep the controller from seeing it at
// first.
template <typename Send>
auto until_seen(HandleRecord& record, Send send)
{
    decltype(send()) reply{};
    try_until(Patience::to_drain(record), [&] { return (reply = send()) != RC_BUSY; });
    return reply;
}

// Whether the handle wants them (LIBOPT_PROG_LEDT_SPUP) and the controller may have them.
bool has_quick_commands(HandleRecord& record);

// For commands that have a quicker form: `ask_once` gets the command to send. A handle whose controller turns
// out not to know such a form doesn't try again.
template <typename Ask>
auto ask_quickly(HandleRecord& record, u16 command, u16 quick_command, Ask ask_once)
{
    if (has_quick_commands(record)) {
        auto reply = until_free(record, [&] { return ask_once(quick_command); });
        if (reply != RC_NOT_AVAILABLE) return reply;
        record.ledt_speedup = 0;
    }
    return until_free(record, [&] { return ask_once(command); });
}

} // namespace kalep
