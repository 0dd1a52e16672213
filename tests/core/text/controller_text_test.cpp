#include "core/text/controller_text.h"

#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace kalep
{
namespace
{

using namespace std::string_literals;

constexpr int CONVERT = 4;
constexpr int LANGUAGE = 6;

HandleRecord record_for(u16 code_page, i32 language)
{
    HandleRecord record{};
    record.code_page = code_page;
    record.options[CONVERT] = 1;
    record.options[LANGUAGE] = language;
    return record;
}

std::string to_pc(const HandleRecord& record, std::string_view source, std::size_t room = 64)
{
    std::string text(room, '#');
    text.resize(cnc_text_to_pc(record, source, text));
    return text;
}

std::u16string to_wide(std::string_view text, std::size_t room = 64)
{
    std::vector<u16> wide(room);
    wide.resize(cnc_text_to_wide(text, wide));
    return {wide.begin(), wide.end()};
}

TEST(ControllerText, IsCopiedWithoutACodePageOrConversion)
{
    HandleRecord record = record_for(0, 16);
    record.options[CONVERT] = 0;
    EXPECT_EQ(to_pc(record, "\1\2\0\15\20 6789"s, 4), "\1\2\0\15"s);
}

TEST(ControllerText, ByLanguageWithoutACodePage)
{
    const struct {
        i32 language;
        std::string source, text;
    } cases[] = {
        {0, "A\x0D\x10\xA8", "A\x0D\n\xA8"}, // knows no set 13
        {0, "AB\0C"s, "AB"},
        {1, "\x0D\xA8", "\xA8"},                                           // knows it, and changes nothing
        {16, "\x0D\x9F\xA8\xDC\xDD\xE0\x01\xA8", "\x9F\xCA\xA1 \xE0\xA8"}, // set 13
        {8, "\x0D\xA8\xA9\xE0", " \xA8\xE0"},
        {64, "\x0E\x9F\xA0\xC8\xFC\xFD", "\x9F \xCA\xA1 "}, // set 14
        {8, "\x0E\xA0\xB6\xB7\xC9", "\xC1\xDF \xA8"},
        {8, "\x05_a\xD0\xE4\xE5", "_ \xC1\xDF "}, // set 5
        {16, "\x05k\xBE\xFF", "\xD0\xB5 "},
        {64, "\x05`\xED\xF0", "\xA5\xA7 "},
        {128, "\x05`f\xF0", " \xD0 "},
        {16, "\x0F\xF8\x60\xF2\xF3\xC2", "  \xF2  "}, // set 15
        {16, "\x0FX\xF3", "X"},                       // ends in the middle of a character
    };
    for (const auto& [language, source, text] : cases)
        EXPECT_EQ(to_pc(record_for(0, language), source), text)
            << language << ' ' << testing::PrintToString(source);
}

TEST(ControllerText, ToACodePage)
{
    const struct {
        u16 code_page;
        i32 language;
        std::string source, text;
    } cases[] = {
        {932, 0, "A\x10\x83\x5C\xB1\0B"s, "A\n\x83\x5C\xB1"},
        {932, 0, "\x02\x10", "\x10"},
        {932, 0, "\x81\x8B\xEB\x40", "\x81\x8B  "},
        {1252, 0, "20\x81\x8B\x43", "20\xB0\x43"},
        {950, 32, "\x82\x60\x88\x9F\xEC", "\xA2\xCF  \xEC"},
        {950, 32, "\x8C\x78\x95\xF1\x81\x40", "\xC4\xB5\xB3\xF8  "},
        {936, 0, "\x04\xD6\xD0\xA0", "\xD6\xD0\xA0"},
        {1251, 0, "\x0D\xA9\x0E\xC9", "\xA8\xA8"},
        {1252, 0, "\x0D\xA9\xDD\x0E\xC9\xB7", "\xCB \xCB\xB7"},
        {1252, 16, "\x05k\xD0\x01k", "\xD0\xD0k"},
        {1252, 0, "A\x83", "A"}, // the last character lacks its second byte
        {1252, 0, "A\x83\0AB"s, "A"},
    };
    for (const auto& [code_page, language, source, text] : cases)
        EXPECT_EQ(to_pc(record_for(code_page, language), source), text)
            << code_page << ' ' << language << ' ' << testing::PrintToString(source);
}

TEST(ControllerText, TerminatorIsWrittenButNotCounted)
{
    char text[4] = {'#', '#', '#', '#'};
    EXPECT_EQ(cnc_text_to_pc(record_for(1252, 0), "AB\0C"s, text), 2u);
    EXPECT_EQ(std::string(text, 4), "AB\0#"s);
}

TEST(ControllerText, NoCharacterIsCutByTheRoom)
{
    EXPECT_EQ(to_pc(record_for(932, 0), "AB\x83\x5C", 3), "AB");
    EXPECT_EQ(to_pc(record_for(0, 16), "\x0FXY\xF3\xC2", 3), "XY");
}

// Every character set in the wide text that the user sees.
TEST(ControllerText, ToWide)
{
    const struct {
        i32 language;
        std::string source;
        std::u16string wide;
    } cases[] = {
        {0, "A\x83\x41", u"A\u30A2"},
        {0, "20\x81\x8B\x43 \x83\x41", u"20\u00B0C \u30A2"},
        {32, "\x82\x60X\x83\xBF", u"\uFF21X\u03B1"},
        {32, "\x8C\x78\x95\xF1", u"\u8B66\u5831"}, // "alarm"
        {0, "\x04\xD6\xD0\x01\x83\x41", u"\u4E2D\u30A2"},
        {0, "\x05k\xD0", u"\u011E\u0411"},
        {64, "\x05`", u"\u0104"},
        {128, "\x05\xB2", u"\u00FE"},
        {0, "\x0D\xA8\x0E\xC8\xA0", u"\u00CA\u00CA\u0411"},
        {0, "\x0F\xF3\xC2X", u"  X"},
    };
    for (const auto& [language, source, wide] : cases) {
        HandleRecord record = record_for(1252, language);
        record.options[LIBOPT_WIDE_TEXT] = 1;
        EXPECT_EQ(to_wide(to_pc(record, source)), wide) << language << ' ' << testing::PrintToString(source);
    }
}

TEST(ControllerText, NamesACodePageOnlyWhenItChanges)
{
    HandleRecord record = record_for(1252, 0);
    record.options[LIBOPT_WIDE_TEXT] = 1;
    EXPECT_EQ(to_pc(record, "AB\x83\x41"), "AB\x83\x41");
    EXPECT_EQ(to_pc(record, "A\x0D\xA8\xA8Y\x01Z"), "A\x07\xCA\xCAY\x01Z");
    EXPECT_EQ(to_pc(record, "A\x0D\xA8", 2), "A"); // no room for the page and the letter
}

// With the names of its code pages this text is longer than before.
TEST(ControllerText, MayOutgrowItsSourceInTheSameBuffer)
{
    HandleRecord record = record_for(1252, 0);
    record.options[LIBOPT_WIDE_TEXT] = 1;
    std::string text = "\x81\x8BX\x81\x8BY\x81\x8BZ_______";
    text.resize(cnc_text_to_pc(record, {text.data(), 9}, text));
    EXPECT_EQ(text, "\x07\xB0\x01X\x07\xB0\x01Y\x07\xB0\x01Z");
}

TEST(ControllerText, FillsItsField)
{
    const struct {
        char text[4], next[4];
    } record{{'\x0D', '\xA8', 'A', 'B'}, "CD"};
    char field[] = "########";
    EXPECT_EQ(text_field_to_pc(record_for(1252, 0), record.text, std::span(field).first(6)), 3u);
    EXPECT_EQ(std::string(field, 8), "\xCA"
                                     "AB\0\0\0##"s);
    EXPECT_EQ(text_field_to_pc(record_for(1252, 0), record.text, std::span(field).first(2)), 2u);
}

TEST(WideText, EndsWithItsTerminatorWhenThereIsRoom)
{
    const struct {
        std::string text;
        std::size_t room;
        std::u16string wide;
    } cases[] = {
        {"AB\0C"s, 8, u"AB\0"s}, {"A\2B", 8, u"AB"}, {"A\7\0"s, 8, u"A\0"s}, {"AB\0"s, 2, u"AB"},
        {"\0"s, 8, u"\0"s},      {"", 8, u""},       {"AB\2C", 2, u"AB"},    {"\0"s, 0, u""},
    };
    for (const auto& [text, room, wide] : cases)
        EXPECT_EQ(to_wide(text, room), wide) << testing::PrintToString(text);
}

// Whatever the controller sends: the sanitizers watch the ends of the buffers.
TEST(ControllerText, StaysWithinItsBuffers)
{
    std::minstd_rand random;
    for (int round = 0; round < 5000; ++round) {
        const i32 languages[] = {0, 1, 8, 16, 32, 64, 128, 129};
        const u16 code_pages[] = {0, 932, 1251, 1252};
        HandleRecord record = record_for(code_pages[random() % 4], languages[random() % 8]);
        record.options[LIBOPT_WIDE_TEXT] = random() % 2;

        std::vector<char> source(random() % 12), text(random() % 12);
        for (char& byte : source) byte = static_cast<char>(random() % 3 ? random() : random() % 16);
        const u32 length = cnc_text_to_pc(record, {source.data(), source.size()}, text);
        ASSERT_LE(length, text.size());

        std::vector<u16> wide(random() % 12);
        ASSERT_LE(cnc_text_to_wide({text.data(), length}, wide), wide.size());

        UploadText upload{};
        for (const char byte : source) {
            upload_text_to_pc(record, upload, byte);
            ASSERT_LE(upload.waiting, sizeof upload.bytes);
        }
    }
}

} // namespace
} // namespace kalep
