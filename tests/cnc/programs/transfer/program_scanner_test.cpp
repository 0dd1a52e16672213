#include "cnc/programs/transfer/program_scanner.h"

#include <gtest/gtest.h>

using kalep::ProgramScanner;
using Found = ProgramScanner::Found;

namespace
{

// What is found, in pieces of a size: "[O1]" for a program, then its text.
std::string found_in(std::string_view text, std::size_t piece)
{
    ProgramScanner scanner;
    std::string found;
    const auto look = [&] {
        while (const ProgramScanner::Item item = scanner.next()) {
            if (item.found == Found::program) found += "[" + std::string(item.text) + "]";
            if (item.found == Found::text) found += item.text;
            if (item.found == Found::wrong_text) return found += "wrong", false;
            if (item.found == Found::long_line) return found += "long", false;
        }
        return true;
    };
    for (; !text.empty(); text.remove_prefix(std::min(piece, text.size()))) {
        scanner.add(text.substr(0, piece));
        if (!look()) return found;
    }
    scanner.finish();
    look();
    EXPECT_TRUE(scanner.at_end());
    return found;
}

} // namespace

TEST(ProgramScanner, FindsProgramsHoweverTheirTextIsCut)
{
    const std::string line(2047, 'X'), name(32, 'N');
    const std::pair<std::string, std::string> cases[] = {
        {"%\nO0001(ONE)\nG0\n\n\nO2\nM30\n%\nO3\n", "[O0001]O0001(ONE)\nG0\n\n\n[O2]O2\nM30\n"},
        {"\n \t\r\n  :12\nM30%", "[O12]:12\nM30"},
        {"\n<PART>(A)\nM30\r\n<" + name + ">\n%", "[PART]<PART>(A)\nM30\r\n[" + name + "]<" + name + ">\n"},
        {"\nO1(\nO2 % (\n) %\n:3\n)\nO4", "[O1]O1(\nO2 % (\n) %\n:3\n)\n[O4]O4"},
        {"\nO1\n)\nO2\n%", "[O1]O1\n)\n[O2]O2\n"},
        {"\nO1\n" + line + "\n%", "[O1]O1\n" + line + "\n"},
        {"\nO1\n" + line + "X\n%", "[O1]O1\nlong"},
        {"\nG0\nO1\n%", "wrong"},
        {"\n(ONE)\nO1\n%", "wrong"},
        {"\nO\n%", "wrong"},
        {"\nO1\nOTHER\n%", "[O1]O1\nwrong"},
        {"\n<PART\n%", "wrong"},
        {"\n<../PART>\n%", "wrong"},
        {"\n<N" + name + ">\n%", "wrong"},
        {"%\n%", ""},
        {"\n%\nO1\nM30\n%\nO2\n", "[O1]O1\nM30\n"},
        {"%\n%\nO1\nM30\n%\n%", "[O1]O1\nM30\n"},
        {"%", ""},
        {"", ""},
    };
    for (const auto& [text, found] : cases)
        for (const std::size_t piece : {1, 3, 7, 5000})
            EXPECT_EQ(found_in(text, piece), found) << text.substr(0, 50) << ' ' << piece;
}
