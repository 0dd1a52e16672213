#include <gtest/gtest.h>

#include "platform/platform.h"
#include "support/system.h"

namespace kalep::test
{

using platform::read_setting;
using platform::Settings;

TEST(Settings, AreNumbersOfTheUserOrTheMachine)
{
    for (const Settings where : {Settings::user, Settings::machine}) {
        const Settings other = where == Settings::user ? Settings::machine : Settings::user;
        EXPECT_EQ(read_setting(where, "SOME_OPTION"), std::nullopt);
        write_setting(where, "SOME_OPTION_2", 5);
        write_setting(where, "SOME_OPTION", 0xFFFFFFFF);
        EXPECT_EQ(read_setting(where, "SOME_OPTION"), 0xFFFFFFFF);
        EXPECT_EQ(read_setting(where, "SOME_OPTION_2"), 5u);
        EXPECT_EQ(read_setting(other, "SOME_OPTION"), std::nullopt);
        write_text_setting(where, "SOME_OPTION", "many");
        EXPECT_EQ(read_setting(where, "SOME_OPTION"), std::nullopt);
        remove_setting(where, "SOME_OPTION");
        EXPECT_EQ(read_setting(where, "SOME_OPTION"), std::nullopt);
        remove_setting(where, "SOME_OPTION_2");
    }
}

TEST(Settings, AreTextsOfOtherPrograms)
{
    for (const Settings where : {Settings::pgdock, Settings::visorel}) {
        EXPECT_EQ(platform::read_text_setting(where, "SomePlace"), "");
        write_text_setting(where, "SomePlace", "C:\\the card\\a=b.bin");
        EXPECT_EQ(platform::read_text_setting(where, "SomePlace"), "C:\\the card\\a=b.bin");
        remove_setting(where, "SomePlace");
    }
}

TEST(Text, OfEveryCodePageBecomesUtf16)
{
    struct Case {
        u16 code_page;
        std::string_view text;
        std::u16string_view wide;
    };
    constexpr Case CASES[] = {
        {932, "\x83\x65\\~\xB1", u"\u30C6\\~\uFF71"},
        {936, "\xD6\xD0", u"\u4E2D"},
        {54936, "\xD6\xD0", u"\u4E2D"},
        {949, "\xB0\xA1", u"\uAC00"},
        {950, "\xA4\xA4", u"\u4E2D"},
        {1250, "\xB9", u"\u0105"},
        {1251, "\xC6", u"\u0416"},
        {1252, "A\x80", u"A\u20AC"},
        {1253, "\xE1", u"\u03B1"},
        {1254, "\xF0", u"\u011F"},
        {1255, "\xE0", u"\u05D0"},
        {1256, "\xC7", u"\u0627"},
        {1257, "\xE0", u"\u0105"},
        {1258, "\xF0", u"\u0111"},
        {65001, "\xE2\x82\xAC\xF0\x9F\x98\x80", u"\u20AC\U0001F600"},
        {65001, "a\xFF!", u"a\uFFFD!"}, // a byte that means nothing
        {5, "A", u""},                  // no code page
        {1252, "", u""},
    };
    for (const Case& c : CASES) {
        u16 wide[8];
        const u32 length = platform::to_utf16(c.code_page, c.text, wide);
        EXPECT_EQ(std::u16string(wide, wide + length), c.wide) << c.code_page;
    }
}

TEST(Text, IsNeverCut)
{
    u16 wide[3];
    EXPECT_EQ(platform::to_utf16(1252, "abc", wide), 3u);
    EXPECT_EQ(platform::to_utf16(1252, "abcd", wide), 0u);
    EXPECT_EQ(platform::to_utf16(65001, "abc\xFF", wide), 0u);
    EXPECT_EQ(platform::to_utf16(1252, "a", {}), 0u);
}

} // namespace kalep::test
