// Finds the programs in an NC text that comes in pieces, which may end anywhere:
//
//     scanner.add(piece);
//     while (const ProgramScanner::Item item = scanner.next()) ...
//
// A text begins with a line that does not count, as a rule "%", and ends at the "%" behind its programs. A
// line that begins with "O1234", ":1234" or "<NAME>" is the head of a program. None of these counts within a
// comment.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/types.h"

namespace kalep
{

class ProgramScanner
{
public:
    static constexpr std::size_t LONGEST_LINE = 2048, LONGEST_NAME = 32;
    static constexpr std::size_t MOST_TEXT = 4096; // that comes at once

    enum class Found {
        nothing, // until more is added
        program, // whose name is "O1234" or "NAME"
        text,    // whole lines of it; the first ones begin with its head
        wrong_text,
        long_line,
    };
    struct Item {
        Found found = Found::nothing;
        std::string_view text = {}; // until the next call

        explicit operator bool() const { return found != Found::nothing; }
    };

    void add(std::string_view piece);
    void finish() { finished_ = true; } // nothing more comes: the last line may have no end
    Item next();

    std::size_t waiting() const { return text_.size() - place_; }
    bool at_end() const { return at_end_; } // whatever still comes

private:
    struct Line {
        std::size_t size = 0;
        bool is_whole = false;
        u32 comments; // open after it
    };
    Line line_at(std::size_t place) const;

    std::string text_;
    std::size_t place_ = 0; // of what has not been handed out
    std::string name_;      // of the program whose head comes next
    u32 comments_ = 0;      // that are open
    bool in_first_line_ = true, in_program_ = false, finished_ = false, at_end_ = false;
};

} // namespace kalep
