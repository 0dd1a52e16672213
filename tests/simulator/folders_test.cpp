#include <cstring>

#include <kalep/program_folders.h>
#include <kalep/program_text.h>
#include <kalep/programs.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(StoredPrograms, LieInFoldersOfTheirOwn)
{
    Machine machine;
    machine.controller.store_programs();
    const u16 h = machine.handle();
    const auto list = [&](const char* folder) {
        FolderRequestRecord wanted{};
        std::strcpy(wanted.folder, folder);
        FolderEntryRecord entries[9];
        i16 count = 9;
        std::string names;
        if (const i16 failed = cnc_rdpdf_alldir(h, &count, &wanted, entries)) return std::to_string(failed);
        for (i16 i = 0; i < count; ++i) names += entries[i].name + std::string(entries[i].type ? " " : "/ ");
        return names;
    };
    EXPECT_EQ(list("//STORAGE/JOBS/"), "PATH1/ PATH2/ ");
    EXPECT_EQ(list("//STORAGE/NONE/"), std::to_string(RC_DATA));

    constexpr char O7[] = "//STORAGE/JOBS/PATH2/O7";
    EXPECT_EQ(cnc_pdf_copy(h, "//STORAGE/JOBS/PATH1/O1000", O7), RC_OK);
    EXPECT_EQ(list("//STORAGE/JOBS/PATH1/"), "O1000 ");
    EXPECT_EQ(list("//STORAGE/JOBS/PATH2/"), "O7 O2000 ");
    EXPECT_EQ(cnc_search(h, 7), RC_DATA);
    EXPECT_EQ(cnc_pdf_slctmain(h, O7), RC_OK);
    char path[256];
    EXPECT_EQ(cnc_pdf_rdmain(h, path), RC_OK);
    EXPECT_STREQ(path, O7);

    EXPECT_EQ(cnc_wrpdf_curdir(h, 2, "//STORAGE/JOBS/PATH2/"), RC_OK);
    EXPECT_EQ(cnc_rdpdf_curdir(h, 2, path), RC_OK);
    EXPECT_STREQ(path, "//STORAGE/JOBS/PATH2/");
    EXPECT_EQ(cnc_delete(h, 7), RC_OK);
    EXPECT_EQ(list(path), "O2000 ");
}

TEST(StoredPrograms, StayWholeWhateverIsSent)
{
    Machine machine;
    const u16 h = machine.handle();
    const struct {
        const char* name;
        std::string text;
        i16 result;
    } downloads[] = {
        {"//STORAGE/", "O7\nX1.", RC_OK}, // without a line end
        {"//STORAGE/O8", "O8\nX2.", RC_OK},
        {"//STORAGE/NONE/", "O7\n", RC_DATA},
        {"//STORAGE/NONE", "O7\n", RC_DATA},
    };
    for (const auto& [name, text, result] : downloads) {
        ASSERT_EQ(cnc_dwnstart4(h, 0, name), RC_OK);
        u32 count = text.size();
        EXPECT_EQ(cnc_download4(h, &count, text.data()), RC_OK);
        EXPECT_EQ(cnc_dwnend4(h), result) << name;
    }
    EXPECT_EQ(cnc_delprogline(h, 7, 0, 2), RC_DATA) << "with its number";
    EXPECT_EQ(cnc_wrprogline(h, 7, 2, "X3.", 3), RC_OK);
    EXPECT_EQ(cnc_copyprog(h, 7, 9), RC_OK);
    EXPECT_EQ(machine.controller.programs,
              (std::map<u32, std::string>{{7, "O7\nX1.\nX3.\n"}, {8, "O8\nX2.\n"}, {9, "O9\nX1.\nX3.\n"}}));
}
