#include "core/text/text.h"

#include <string>

#include <gtest/gtest.h>

namespace kalep
{
namespace
{

TEST(Texts, NeverReachBeyondTheirField)
{
    const struct {
        char full[4], shorter[4], next[4];
    } record{{'A', 'B', 'C', 'D'}, {'E', 'F', 0, 'G'}, "XYZ"};
    const char* const none = nullptr;
    const std::string string = "IJ";
    const struct {
        Text text;
        std::string_view characters;
    } cases[] = {
        {record.full, "ABCD"},
        {record.shorter, "EF"},
        {"LITERAL", "LITERAL"},
        {&record.next[1], "YZ"},
        {string, "IJ"},
        {none, ""},
        {{}, ""},
    };
    for (const auto& c : cases) EXPECT_EQ(c.text, c.characters);
}

TEST(Texts, AreCutOrFilled)
{
    const struct {
        Text text;
        std::string field, blanks, string;
    } cases[] = {
        {"", {0, 0, 0, 0}, "    ", {0, 0, 0, 0}},
        {"AB", {'A', 'B', 0, 0}, "AB  ", {'A', 'B', 0, 0}},
        {"ABCD", "ABCD", "ABCD", {'A', 'B', 'C', 0}},
        {"ABCDEF", "ABCD", "ABCD", {'A', 'B', 'C', 0}},
    };
    for (const auto& c : cases) {
        char fields[3][4];
        copy_text(c.text, fields[0]);
        copy_text(c.text, fields[1], ' ');
        copy_string(c.text, fields[2]);
        EXPECT_EQ(std::string(fields[0], 4), c.field);
        EXPECT_EQ(std::string(fields[1], 4), c.blanks);
        EXPECT_EQ(std::string(fields[2], 4), c.string);
    }
}

} // namespace
} // namespace kalep
