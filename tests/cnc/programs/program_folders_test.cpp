#include <kalep/program_folders.h>

#include "cnc/programs/program_folders.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr char PATH[] = "//STORAGE/PARTS/O12";

// A folder that has so many entries, which it tells piece by piece.
template <typename Entry>
simulator::Handler folder_of(u32 entries, Entry (*entry)(u32 index))
{
    return [=](KernelQueueEntry& asked) -> std::optional<simulator::Answer> {
        std::vector<Entry> piece;
        for (u32 i = asked.arg2; i < entries && piece.size() < asked.arg1; ++i) piece.push_back(entry(i));
        return piece.empty() ? simulator::refused(RC_NUMBER) : simulator::answer_of(piece);
    };
}

void accept_changes(simulator::Controller& controller)
{
    for (const u16 command :
         {0x2077, 0x207A, 0x207B, 0x2080, 0x2081, 0x2082, 0x2083, 0x2094, 0x2095, 0x212B, 0x21F4})
        controller.answer(command, {});
}

simulator::Answer text_answer(std::string_view text)
{
    return simulator::answer_of(std::vector<char>(text.begin(), text.end()));
}

} // namespace

TEST(ProgramFolders, TellTheDrives)
{
    Machine machine;
    const u16 h = machine.handle();
    u32 drives = 2;
    machine.controller.on(0x2074, [&](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        if (entry.arg1 >= drives) return simulator::refused(RC_NUMBER);
        return text_answer(entry.arg1 == 0 ? "STORAGE" : "DATA_SV");
    });
    DriveListRecord list;
    machine.expect(cnc_rdpdf_drive(h, &list), "2074(); 2074(1); 2074(2)");
    EXPECT_EQ(list.count, 2);
    EXPECT_STREQ(list.names[0], "STORAGE");
    EXPECT_STREQ(list.names[1], "DATA_SV");
    for (const u32 there : {0, 100}) {
        drives = there;
        EXPECT_EQ(cnc_rdpdf_drive(h, &list), RC_OK);
        EXPECT_EQ(list.count, std::min(there, 16u));
    }
    machine.controller.answer(0x2074, simulator::refused(RC_PROTECTED));
    EXPECT_EQ(cnc_rdpdf_drive(h, &list), RC_PROTECTED);

    machine.posted();
    for (const u16 command : {0x2075, 0x214E})
        machine.controller.answer(command, simulator::answer_of<u32>({10, 11, 12, 13, 14}));
    u32 values[4] = {};
    machine.expect(cnc_rdpdf_inf(h, "STORAGE", 3, values), "2075(3, type 4) STORAGE 00 00");
    EXPECT_TRUE(std::ranges::equal(values, std::to_array<u32>({12, 11, 14, 13})));
    values[2] = 0;
    machine.expect(cnc_rdembedf_inf(h, "STORAGE", 0, values), "214E(type 4) STORAGE 00 00");
    EXPECT_TRUE(std::ranges::equal(values, std::to_array<u32>({12, 11, 0, 13})));
}

TEST(ProgramFolders, TellTheirFolders)
{
    Machine machine;
    const u16 h = machine.handle();
    const auto subfolder = [](u32 index) {
        SubfolderEntry folder{0x10000 + index, {}};
        std::snprintf(folder.name, sizeof folder.name, "FOLDER%u", index);
        return folder;
    };
    machine.controller.on(0x2078, folder_of<SubfolderEntry>(130, subfolder));

    const SubfolderRequestRecord wanted{.folder = "//STORAGE/", .first = 106};
    SubfolderRecord folders[130];
    i16 count = 100;
    machine.expect(cnc_rdpdf_subdir(h, &count, &wanted, folders),
                   "2078(24, 106, type 4) //STORAGE/[212]; 2078(24, 130, type 4) //STORAGE/[212]");
    EXPECT_EQ(count, 24);
    EXPECT_EQ(folders[23].value, 129);
    EXPECT_STREQ(folders[23].name, "FOLDER129");

    const SubfolderRequestRecord all{.folder = "//STORAGE/"}, none{.first = 130};
    count = 130;
    EXPECT_EQ(cnc_rdpdf_subdir(h, &count, &all, folders), RC_OK);
    EXPECT_EQ(count, 130);
    EXPECT_EQ(folders[129].value, 129);
    EXPECT_EQ(cnc_rdpdf_subdir(h, &count, &none, folders), RC_NUMBER);
    EXPECT_EQ(count, 130);
    const SubfolderRequestRecord last{.folder = "//STORAGE/", .first = 100};
    count = 30; // no whole number of pieces
    EXPECT_EQ(cnc_rdpdf_subdir(h, &count, &last, folders), RC_OK);
    EXPECT_EQ(count, 30);
    EXPECT_EQ(folders[29].value, 129);
    count = 0;
    EXPECT_EQ(cnc_rdpdf_subdir(h, &count, &all, folders), RC_LENGTH);

    machine.posted();
    machine.controller.answer(0x208A, simulator::answer_of<u32>({0x10003, 4}));
    machine.record().options[OPTION_FOLDERS_FLAG] = 1;
    u16 counts[2];
    machine.expect(cnc_rdpdf_subdirn(h, "//STORAGE/", counts), "208A(flags 20, type 4) //STORAGE/[212]");
    EXPECT_EQ(counts[0], 3);
    EXPECT_EQ(counts[1], 4);
}

TEST(ProgramFolders, TellAllThatIsInThem)
{
    Machine machine;
    const u16 h = machine.handle();
    const auto entry = [](u32 index) {
        FolderEntryRecord entry{.type = u16(index % 2), .reserved = {1}, .values2 = {index, 7}};
        std::snprintf(entry.name, sizeof entry.name, "O%u", index);
        copy_text("A COMMENT", entry.text1);
        return entry;
    };
    for (const u16 command : {0x2079, 0x22C8})
        machine.controller.on(command, folder_of<FolderEntryRecord>(30, entry));

    FolderRequestRecord wanted{.folder = "//STORAGE/", .option = 2};
    FolderEntryRecord entries[40] = {};
    i16 count = 40;
    machine.expect(cnc_rdpdf_alldir(h, &count, &wanted, entries),
                   "2079(7, 0, 4, type 4) //STORAGE/[212]; 2079(7, 7, 4, type 4) //STORAGE/[212]; "
                   "2079(7, 14, 4, type 4) //STORAGE/[212]; 2079(3, 21, 4, type 4) //STORAGE/[212]; "
                   "2079(7, 24, 4, type 4) //STORAGE/[212]");
    EXPECT_EQ(count, 30);
    EXPECT_EQ(entries[29].values2[0], 29u);
    EXPECT_STREQ(entries[29].name, "O29");
    EXPECT_STREQ(entries[29].text1, "A COMMENT");
    EXPECT_EQ(entries[29].reserved[0], 0);

    machine.record().options[OPTION_PADDED_NAMES] = 1; // only those of programs
    wanted.kind = 2;
    count = 2;
    machine.expect(cnc_rdpdf_alldir(h, &count, &wanted, entries), "22C8(2, 0, 2, type 4) //STORAGE/[212]");
    EXPECT_STREQ(entries[0].name, "O0");
    EXPECT_STREQ(entries[1].name, "O0001");
    for (const i16 first : {6, 23}) { // the last piece is whole
        wanted.first = first;
        count = 40;
        EXPECT_EQ(cnc_rdpdf_alldir(h, &count, &wanted, entries), RC_OK);
        EXPECT_EQ(count, 30 - first);
    }

    machine.controller.on(0x2079, [&](KernelQueueEntry& asked) -> std::optional<simulator::Answer> {
        if (asked.arg2 > 24) return simulator::refused(RC_PROTECTED);
        return folder_of<FolderEntryRecord>(40, entry)(asked);
    });
    wanted = {.folder = "//STORAGE/", .kind = 1};
    count = 40;
    EXPECT_EQ(cnc_rdpdf_alldir(h, &count, &wanted, entries), RC_PROTECTED);
    EXPECT_EQ(count, 31); // as far as it came
    wanted.kind = 3;
    EXPECT_EQ(cnc_rdpdf_alldir(h, &count, &wanted, entries), RC_ATTRIBUTE);
    EXPECT_EQ(count, 0);
}

TEST(ProgramFolders, TellAboutAProgram)
{
    Machine machine;
    const u16 h = machine.handle();
    FolderEntryRecord entry{.type = 1, .values1 = {2, 3, 4, 5, 6, 7}, .values2 = {8, 9}, .name = "O12"};
    copy_text("A COMMENT", entry.text1);
    copy_text("OWNER", entry.text2);
    machine.controller.answer(0x20FB, simulator::answer_of<FolderEntryRecord>({entry}));

    ProgramInfoRequestRecord wanted{.value = 2};
    copy_text(PATH, wanted.path);
    ProgramInfoRecord info;
    machine.expect(cnc_rdpdf_prginf(h, &wanted, &info), "20FB(2, type 4) //STORAGE/PARTS/O12[244]");
    EXPECT_EQ(info.values1[5], 7);
    EXPECT_EQ(info.values2[1], 9u);
    EXPECT_STREQ(info.text1, "A COMMENT");
    EXPECT_STREQ(info.text2, "OWNER");
    wanted.selector = 5;
    machine.expect(cnc_rdpdf_prginf(h, &wanted, &info), "20FB(4, type 4) //STORAGE/PARTS/O12[244]");

    u16 values[5] = {};
    machine.controller.answer(0x20FC, simulator::answer_of<u32>({10, 11, 12, 13}));
    machine.expect(cnc_rdprotect(h, 0, PATH, values), "20FC(type 4) //STORAGE/PARTS/O12[244]");
    EXPECT_TRUE(std::ranges::equal(values, std::to_array<u16>({11, 10, 12, 13, 0})));
    machine.expect(cnc_rdprotect(h, 0, nullptr, values), "", RC_DATA);
    EXPECT_EQ(cnc_rdprotect2(h, 0, PATH, values), RC_NOT_AVAILABLE);
    machine.controller.answer(0x20FC, simulator::answer_of<u32>({10, 11, 12, 13, 14}));
    machine.posted();
    machine.expect(cnc_rdprotect2(h, 1, nullptr, values), "20FC(1, 1, type 4) 00*244");
    EXPECT_EQ(values[4], 14);

    machine.controller.answer(0x2083, {});
    const ProgramAttributeRecord attribute{.value1 = 1, .value2 = 2};
    machine.expect(cnc_wrpdf_attr(h, PATH, &attribute), "2083(2, 1, type 4) //STORAGE/PARTS/O12[244]");
}

TEST(ProgramFolders, AreChangedByPaths)
{
    Machine machine;
    const u16 h = machine.handle();
    accept_changes(machine.controller);
    HandleRecord& record = machine.record();

    machine.expect(cnc_wrpdf_curdir(h, 1, "//STORAGE/"), "2077(1, type 4) //STORAGE/[212]");
    record.node_work_area->config.has_program_queue = 1;
    machine.expect(cnc_wrpdf_curdir(h, 1, "//STORAGE/"), "2077(1, queue 4, type 4) //STORAGE/[212]");
    record.node_work_area->config.has_program_queue = 0;
    machine.expect(cnc_pdf_add(h, PATH), "207A(type 4) //STORAGE/PARTS/O12[244]");
    machine.expect(cnc_pdf_add_bgedt(h, PATH), "212B(type 4) //STORAGE/PARTS/O12[244]");
    machine.expect(cnc_pdf_rename(h, PATH, "O13"), "2080(type 4) O13[32] //STORAGE/PARTS/O12[244]");
    machine.expect(cnc_pdf_copy(h, PATH, "//A/O1"), "2094(type 4) //A/O1[256] //STORAGE/PARTS/O12[256]");
    machine.expect(cnc_pdf_move(h, PATH, "//A/O1"), "2095(type 4) //A/O1[256] //STORAGE/PARTS/O12[256]");
    machine.expect(cnc_pdf_slctmain(h, PATH), "2081(type 4) //STORAGE/PARTS/O12[244]");
    machine.expect(cnc_pdf_relsmain(h), "21F4()");
    machine.expect(cnc_pdf_del(h, PATH), "207B(type 4) //STORAGE/PARTS/O12[244]");
    for (const i32 option : {OPTION_DELETE_ARGUMENT, OPTION_MAIN_PROGRAM_FLAG}) record.options[option] = 1;
    machine.expect(cnc_pdf_slctmain(h, PATH), "2081(flags 40, type 4) //STORAGE/PARTS/O12[244]");
    machine.expect(cnc_pdf_del(h, PATH), "207B(1, type 4) //STORAGE/PARTS/O12[244]");

    machine.expect(cnc_pdf_cond(h, PATH), "2082(type 4) //STORAGE/PARTS/O12[244]");
    record.node_work_area->config.condense_choice = 4;
    machine.expect(cnc_pdf_cond(h, nullptr), "2082(1, 1, type 4) 00*244");
    record.options[OPTION_CONDENSE_WAY] = 2;
    machine.expect(cnc_pdf_cond(h, nullptr), "2082(1, type 4) 00*244");
    record.options[OPTION_CONDENSE_WAY] = 1;
    machine.expect(cnc_pdf_cond(h, PATH), "2082(0, 1, type 4) //STORAGE/PARTS/O12[244]");
}

// A name that was cut could be that of another program.
TEST(ProgramFolders, AreNotChangedByCutNames)
{
    Machine machine;
    accept_changes(machine.controller);
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    const ProgramAttributeRecord attribute{};
    const struct {
        u32 room;
        u16 detail;
        std::function<i16(const char*)> change;
    } names[] = {
        {212, 1, [&](const char* name) { return cnc_wrpdf_curdir(h, 0, name); }},
        {244, 1, [&](const char* name) { return cnc_pdf_add(h, name); }},
        {244, 1, [&](const char* name) { return cnc_pdf_add_bgedt(h, name); }},
        {244, 1, [&](const char* name) { return cnc_pdf_del(h, name); }},
        {244, 1, [&](const char* name) { return cnc_pdf_cond(h, name); }},
        {244, 1, [&](const char* name) { return cnc_pdf_slctmain(h, name); }},
        {244, 1, [&](const char* name) { return cnc_wrpdf_attr(h, name, &attribute); }},
        {244, 1, [&](const char* name) { return cnc_pdf_rename(h, name, "O1"); }},
        {32, 2, [&](const char* name) { return cnc_pdf_rename(h, PATH, name); }},
        {256, 1, [&](const char* name) { return cnc_pdf_copy(h, name, PATH); }},
        {256, 2, [&](const char* name) { return cnc_pdf_move(h, PATH, name); }},
    };
    for (const auto& [room, detail, change] : names) {
        record.detail_error = 0;
        machine.expect(change(std::string(room + 1, 'A').c_str()), "", RC_DATA);
        EXPECT_EQ(record.detail_error, detail);
        EXPECT_EQ(change(std::string(room, 'A').c_str()), RC_OK);
        machine.posted();
    }
}

TEST(ProgramFolders, RefuseNumbersInTheirOwnWay)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        i16 (*change)(HandleRecord& record, Program program);
        u16 command, status;
        i16 by_number;
        u16 detail;
        i16 by_path;
        u16 path_detail;
    } cases[] = {
        {cnc_pdf_add_impl, 0x207A, 22, RC_NUMBER, 0, RC_DATA, 2},
        {cnc_pdf_add_bgedt_impl, 0x212B, 31, RC_BUSY, 0, RC_DATA, 5},
        {cnc_pdf_del_impl, 0x207B, 19, RC_BUSY, 0, RC_MODE, 0},
        {cnc_pdf_del_impl, 0x207B, 30, RC_DATA, 0, RC_DATA, 3}, // no other result
    };
    for (const auto& [change, command, status, by_number, detail, by_path, path_detail] : cases) {
        machine.controller.answer(command, {.status = status});
        EXPECT_EQ(change(record, 12u), by_number) << command << ", status " << status;
        EXPECT_EQ(record.detail_error, detail);
        EXPECT_EQ(change(record, PATH), by_path) << command << ", status " << status;
        EXPECT_EQ(record.detail_error, path_detail);
    }
}

TEST(ProgramFolders, TellWhatIsCurrent)
{
    Machine machine;
    const u16 h = machine.handle();
    struct {
        char path[256];
        char beyond = 'X';
    } read;

    machine.controller.answer(0x2076, text_answer(std::string(300, 'A')));
    machine.expect(cnc_rdpdf_curdir(h, 2, read.path), "2076(2)");
    EXPECT_EQ(std::strlen(read.path), 255u);
    EXPECT_EQ(read.beyond, 'X');

    machine.controller.answer(0x208B, text_answer(PATH));
    machine.expect(cnc_pdf_rdmain(h, read.path), "208B()");
    EXPECT_STREQ(read.path, PATH);
    machine.controller.set_text(317, 0, "//STORAGE/O13");
    machine.record().options[OPTION_PADDED_NAMES] = 1;
    machine.expect(cnc_pdf_rdmain(h, read.path), "");
    EXPECT_STREQ(read.path, "//STORAGE/O0013");

    for (const u16 command : {0x10B4, 0x10C0}) machine.controller.answer(command, {});
    machine.controller.answer(0x10B5, text_answer("A FILE WITH 20 CHARS"));
    machine.expect(cnc_pdf_dncset(h, "A FILE OF 19 LETTER"), "10B4(type 4) A FILE OF 19 LETTER 00");
    machine.expect(cnc_pdf_dncset(h, "A FILE OF 20 LETTERS"), "", RC_DATA);
    machine.expect(cnc_pdf_dncset2(h, nullptr, 3), "10C0(3, type 4) 00*20");
    machine.expect(cnc_pdf_dncread(h, read.path), "10B5()");
    EXPECT_STREQ(read.path, "A FILE WITH 20 CHAR");
}
