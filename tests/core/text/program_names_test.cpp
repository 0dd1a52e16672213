#include "core/text/program_names.h"

#include <memory>
#include <string>

#include <gtest/gtest.h>

#include "core/node_work_area.h"

namespace kalep
{
namespace
{

TEST(ProgramNames, NumbersAndBack)
{
    const struct {
        u32 number;
        const char* name;
    } cases[] = {{0, "O0"}, {123, "O123"}, {99999999, "O99999999"}, {MDI_PROGRAM, "MDI"}};
    for (const auto& [number, expected] : cases) {
        ProgramName name;
        EXPECT_STREQ(format_o_number(number, name), expected);
        EXPECT_EQ(parse_o_number(name), number);
    }
}

TEST(ProgramNames, NumberAtTheEndOfAPath)
{
    const struct {
        const char* path;
        u32 number;
    } cases[] = {
        {"//STORAGE/JOBS/O123", 123},
        {"O0012", 12},
        {"O12A", 0},
        {"O", 0},
        {"O-1", 0},
        {"12", 0},
        {"", 0},
        {"//STORAGE/O12/", 0},
        {"//STORAGE/MDI", 0},
        {"MDIX", 0},
        {"O4294967295", 0}, // not "MDI"
        {"O4294967297", 0},
    };
    for (const auto& [path, number] : cases) EXPECT_EQ(parse_o_number(path), number) << path;
}

TEST(ProgramNames, ONumberText)
{
    for (const char* text : {"O1", "O0012", "O12345678"}) EXPECT_TRUE(is_o_number_text(text)) << text;
    for (const char* text : {"", "O", "O123456789", "O12A", "12", "o12"})
        EXPECT_FALSE(is_o_number_text(text)) << text;
}

TEST(ProgramNames, PaddedToTheDigitsOfThePath)
{
    const auto area = std::make_unique<NodeWorkArea>();
    area->paths[1].o8_programs = 1;
    HandleRecord record{};
    record.node_work_area = area.get();

    const struct {
        u16 path_index;
        const char* name;
        i32 result;
        const char* padded;
    } cases[] = {
        {0, "O12", 0, "O0012"},     {0, "O1234", 0, "O1234"},         {0, "O12345", -1, "O0000"},
        {1, "O12", 0, "O00000012"}, {1, "O12345678", 0, "O12345678"}, {1, "O123456789", -1, "O00000000"},
    };
    for (const auto& [path_index, name, result, expected] : cases) {
        record.path_index = path_index;
        ProgramName padded;
        EXPECT_EQ(pad_o_number(record, name, padded), result) << name;
        EXPECT_STREQ(padded, expected);
    }
}

TEST(ProgramNames, LeadingZerosAtTheEndOfPaths)
{
    const auto area = std::make_unique<NodeWorkArea>();
    HandleRecord record{};
    record.node_work_area = area.get();
    const struct {
        i32 wanted;
        const char *path, *padded;
    } cases[] = {
        {1, "//A/O2/O12", "//A/O2/O0012"}, {1, "O12", "O0012"}, {1, "//A/PART", "//A/PART"},
        {1, "//A/O12/", "//A/O12/"},       {1, "", ""},         {0, "//A/O12", "//A/O12"},
        {1, "//ABCDEF/O1", "//ABCDEF/O1"}, // no room
    };
    for (const auto& [wanted, path, padded] : cases) {
        record.options[OPTION_PADDED_NAMES] = wanted;
        char field[14] = {};
        copy_text(path, field);
        pad_last_o_number(record, field);
        EXPECT_EQ(Text(field), Text(padded)) << path;
    }
}

TEST(ProgramNames, FolderArguments)
{
    const std::string folder(245, 'F'), name(234, 'N');
    const struct {
        std::string folder, name, argument;
        u32 result;
    } cases[] = {
        {"//STORAGE/JOBS/", "PRG", "//STORAGE/JOBS/,\"PRG\"", 22},
        {"LIBRARY", "PRG", "<LIBRARY>,\"PRG\"", 16},
        {"LIBRARY", "", "<LIBRARY>", 10},
        {"", "PRG", "\"PRG\"", 6},
        {"", "", "", 1},
        {folder, name, "<" + folder + ">,\"" + name + "\"", 485},
        {folder + "F", "", "untouched", FOLDER_TOO_LONG},
        {"", name + "N", "untouched", NAME_TOO_LONG},
    };
    for (const auto& [folder, name, expected, result] : cases) {
        FolderArgument argument = "untouched";
        EXPECT_EQ(build_folder_name_arg(folder, name, argument), result) << expected;
        EXPECT_EQ(argument, expected);
    }
}

TEST(ProgramNames, QuotedFolderArguments)
{
    const std::string folder(268, 'F');
    const struct {
        std::string folder, name, argument;
    } cases[] = {
        {"//STORAGE/JOBS/", "PRG", "<//STORAGE/JOBS/>\"PRG\""},
        {"LIBRARY", "", "<LIBRARY>"},
        {folder, "PRG", "<" + folder + ">\""},
        {folder + folder, "PRG", "<" + folder + "FF"},
    };
    for (const auto& [folder, name, expected] : cases) {
        FolderArgument argument;
        EXPECT_EQ(build_quoted_folder_arg(folder, name, argument), expected.size());
        EXPECT_EQ(argument, expected);
    }
}

} // namespace
} // namespace kalep
