#include "cnc/programs/transfer/program_scanner.h"

#include <algorithm>

namespace kalep
{

namespace
{

// The name in a program's head; empty when no program can have it. Nothing for other lines.
std::optional<std::string> name_in(std::string_view line)
{
    if (!line.starts_with('O') && !line.starts_with(':') && !line.starts_with('<')) return {};
    const bool by_number = line[0] != '<';
    const std::string_view rest = line.substr(1);
    const std::size_t end = by_number ? rest.find_first_not_of("0123456789") : rest.find('>');
    const std::string_view name = rest.substr(0, end);
    const bool is_closed = by_number || end != rest.npos;
    if (name.empty() || !is_closed || name.find('/') != name.npos) return "";
    const std::string whole = (by_number ? "O" : "") + std::string(name);
    return whole.size() <= ProgramScanner::LONGEST_NAME ? whole : "";
}

} // namespace

void ProgramScanner::add(std::string_view piece)
{
    text_.erase(0, place_);
    place_ = 0;
    text_ += piece;
}

// Up to its end, or to the end of the text.
ProgramScanner::Line ProgramScanner::line_at(std::size_t place) const
{
    Line line{.comments = comments_};
    for (const char character : std::string_view(text_).substr(place)) {
        if (line.is_whole || (character == '%' && line.comments == 0))
            return {line.size, true, line.comments};
        if (character == '(') ++line.comments;
        if (character == ')' && line.comments > 0) --line.comments;
        line.is_whole = character == '\n';
        ++line.size;
    }
    line.is_whole |= finished_;
    return line;
}

ProgramScanner::Item ProgramScanner::next()
{
    std::size_t size = 0; // of the lines to be handed out
    while (!at_end_) {
        if (in_first_line_) {
            const std::size_t end = text_.find('\n', place_);
            in_first_line_ = end == text_.npos;
            place_ = in_first_line_ ? text_.size() : end + 1;
        }
        const std::size_t place = place_ + size;
        const Line line = line_at(place);
        const bool is_long = line.size > LONGEST_LINE;
        if (is_long && size == 0) return {Found::long_line};
        if (is_long || !line.is_whole || size + line.size > MOST_TEXT) break;
        if (line.size == 0) {
            in_first_line_ = !in_program_ && place < text_.size(); // the opening "%" comes only now
            at_end_ = !in_first_line_;
            continue;
        }

        const std::string_view text = std::string_view(text_).substr(place, line.size);
        const std::size_t blanks = std::min(text.find_first_not_of(" \t\r\n"), text.size());
        const auto name = comments_ == 0 ? name_in(text.substr(blanks)) : std::nullopt;
        if (name && name_.empty()) {
            if (size > 0) break; // first the text of the program before
            if (name->empty()) return {Found::wrong_text};
            place_ += blanks;
            name_ = *name;
            in_program_ = true;
            return {Found::program, name_};
        }
        if (!in_program_) {
            if (blanks < text.size()) return {Found::wrong_text};
            place_ += text.size();
            continue;
        }
        name_.clear();
        comments_ = line.comments;
        size += line.size;
    }
    if (size == 0) return {};
    place_ += size;
    return {Found::text, std::string_view(text_).substr(place_ - size, size)};
}

} // namespace kalep
