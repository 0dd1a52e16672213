// The image of the memory card, as Pgdock.dll opens it: with one folder and one program at a time. It knows
// nothing of the controller.
#pragma once

#include <optional>

#include "cnc/programs/transfer/pgdock.h"

namespace kalep
{

class CardImage
{
public:
    explicit CardImage(const Pgdock& pgdock) : pgdock_(pgdock) {}
    ~CardImage(); // closes all that is open
    CardImage(const CardImage&) = delete;

    bool open(const std::string& location, Pgdock::Mode mode);
    bool enter(const std::string& folder);                // its path, which begins with "//MEMCARD/"
    const std::string& folder() const { return folder_; } // the same, as the library has it

    std::string next_name(); // of the folder's programs, one after the other; empty after the last

    // ---- The open program --------------------------------------------------------------------------------

    i16 open_program(const std::string& name); // RC_DATA: there is none; RC_SYSTEM: it has no beginning
    bool has_program() const { return program_.has_value(); }
    u32 close_program(); // returns the first word of its entry, for the controller

    bool read(std::string_view& unread); // gives what follows: nothing at the end of the program
    void skip(std::size_t size) { unread_.remove_prefix(size); }
    i16 write(std::string_view text); // returns the library's answer: 0 for a success

    bool accepts(std::string_view text, bool has_head); // such a text could be stored

private:
    const Pgdock& pgdock_;
    bool is_open_ = false;
    std::string folder_;
    std::optional<u32> listing_, program_;
    char text_[4096];
    std::string_view unread_; // of the text
};

} // namespace kalep
