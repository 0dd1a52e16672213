#include <cstring>

#include <kalep/program_folders.h>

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
