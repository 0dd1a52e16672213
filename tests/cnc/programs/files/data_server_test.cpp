#include <kalep/data_server.h>

#include "core/link/board.h"
#include "core/text/text.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr char SERVER[] = "DATA_SV", HOST[] = "DTSVR_HOST", EMBEDDED[] = "EMB_ETHER";

// A folder that tells of so many files, and names no more than three at once. The last ones may be gone.
void serve_folder(simulator::Controller& controller, u32 files, u32 gone = 0)
{
    const auto answer = [=](const KernelQueueEntry& asked) {
        if (asked.arg1 == 0)
            return simulator::answer_of<DsFolderEntry>({{.value1 = 1,
                                                         .reserved = 2,
                                                         .value2 = 3,
                                                         .files = files,
                                                         .value3 = 5,
                                                         .value4 = 6,
                                                         .name = "PARTS"}});
        std::vector<DsFileEntry> piece;
        for (u32 i = asked.arg2; i < files - gone && piece.size() < std::min(asked.arg3, 3u); ++i) {
            DsFileEntry file{
                .values = {11, 12, 13, 14, 15, 16}, .value1 = i, .value2 = i % 2 << 30, .name = "O12"};
            piece.push_back(file);
        }
        return simulator::answer_of(piece);
    };
    for (const u16 command : {0x20D0, 0x20D4, 0x224C, 0x224E}) controller.on(command, answer);
}

} // namespace

// ---- Requests ----------------------------------------------------------------------------------------

TEST(DataServer, TakesRequests)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown({});
    const char block[128] = "A\0B";
    machine.expect(cnc_dsmkdir(h, SERVER, "/A/"), "20D1() DATA_SV[256] /A/[256]");
    machine.expect(cnc_dsrmdir(h, SERVER, "/A/"), "20D2() DATA_SV[256] /A/[256]");
    machine.expect(cnc_dsremove(h, SERVER, "/A/F"), "20D3() DATA_SV[256] /A/F[256]");
    machine.expect(cnc_dscopyfile(h, "/A/F", "/B/F"), "20D6() /A/F[256] /B/F[256]");
    machine.expect(cnc_dsrename(h, SERVER, "/A/F", "G"), "20D5() DATA_SV[20] /A/F[256] G[128]");
    machine.expect(cnc_dsget_req(h, "/A/F", "/B/F", 1), "20D7(1) /A/F[256] /B/F[256]");
    machine.expect(cnc_dsget_req(h, "/A/F", "/B/F", 2), "", RC_NUMBER);
    machine.expect(cnc_dsput_req(h, "/A/F", "/B/F"), "20D8() /A/F[256] /B/F[256]");
    machine.expect(cnc_dsmget_req(h, block), "20D9(type 4) A B[126]");
    machine.expect(cnc_dslistget_req(h, block), "20DB(type 4) A B[126]");
    machine.expect(cnc_dsmput_req(h, "F"), "20DA(type 4) F[33]");
    machine.expect(cnc_dslistput_req(h, "F"), "20DC(type 4) F[33]");
    machine.expect(cnc_dslistdel_req(h, "F"), "20DD(type 4) F[33]");
    machine.expect(cnc_dsftpstat(h), "20DE()");
    machine.expect(cnc_dsftpcancel(h), "20EB()");
    machine.expect(cnc_wrdsdncfile(h, SERVER, "/A/F"), "20CD(type 4) DATA_SV[256] /A/F[256]");
    machine.expect(cnc_wrdsdncfile2(h, SERVER, "/A/F", 7), "214B(7, type 4) DATA_SV[256] /A/F[256]");
}

TEST(DataServer, IsNeverToldHalfAName)
{
    Machine machine;
    const u16 h = machine.handle();
    const std::string text(257, 'A');
    const char *const name = text.c_str(), *const of_129 = name + 128, *const of_34 = name + 223;
    const auto refuses = [&](i16 result, u16 detail,
                             std::source_location row = std::source_location::current()) {
        machine.expect(result, "", RC_DATA, row);
        EXPECT_EQ(std::exchange(machine.record().detail_error, 0), detail) << "line " << row.line();
    };
    const DsFolderRecord wanted{};
    DsFolderEntry folder;
    refuses(cnc_dsmkdir(h, name, "A"), 1);
    refuses(cnc_dscopyfile(h, "A", name), 2);
    refuses(cnc_dsrename(h, SERVER, name, "A"), 2);
    refuses(cnc_dsrename(h, SERVER, "A", of_129), 3);
    refuses(cnc_dsget_req(h, of_129, "A", 0), 1);
    refuses(cnc_dsput_req(h, "A", of_129), 2);
    refuses(cnc_dsmput_req(h, of_34), 1);
    refuses(cnc_wrdsdncfile(h, SERVER, name), 2);
    refuses(cnc_dschdir(h, SERVER, name, &wanted, &folder, nullptr), 2);
    machine.controller.set_parameters({{24309, simulator::BYTE, {0x80}}});
    refuses(cnc_wrdsdncfile(h, SERVER, name), 2);
}

TEST(DataServer, TellsNames)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<char> answer(388, 'N');
    answer[384] = 7;
    answer[385] = 1;
    for (const u16 command : {0x20CC, 0x20CF})
        machine.controller.answer(command, simulator::answer_of(answer));
    u16 value = 0;
    char name[257] = {};
    name[256] = 'x';
    machine.expect(cnc_rddsdncfile(h, SERVER, &value, name), "20CC() DATA_SV[388]");
    EXPECT_EQ(value, 0x107);
    EXPECT_EQ(std::string_view(name), std::string(255, 'N'));
    EXPECT_EQ(name[256], 'x');
    machine.expect(cnc_rddsdir(h, SERVER, &value, name), "20CF() DATA_SV[388]");

    machine.controller.answer(0x20CE, simulator::answer_of<u32>({1, 2, 3, 4}));
    u32 values[4] = {};
    machine.expect(cnc_rddsdevinfo(h, 0x0302, values), "20CE(770)");
    EXPECT_EQ(values[3], 4u);
    for (const u16 selector : {0x0004, 0x0400})
        machine.expect(cnc_rddsdevinfo(h, selector, values), "", RC_NUMBER);
}

TEST(DataServer, GetsItsDncFileFromTheBoardThatHasIt)
{
    Machine machine;
    machine.controller.set_parameters({{24309, simulator::BYTE, {0x80}}});
    machine.controller.answer_unknown({});
    const u16 h = machine.handle();
    static BoardMessage sent;
    board_exchange = [](const BoardMessage& message) {
        sent = message;
        return BoardAnswer{.status = -6};
    };
    machine.expect(cnc_wrdsdncfile2(h, HOST, "/A/F", 7), "", RC_MODE);
    board_exchange = reject_board_message;
    EXPECT_EQ(sent.command, 0x004D);
    EXPECT_EQ(sent.path, 1);
    EXPECT_EQ(sent.arguments[0], 2u);
    EXPECT_EQ(sent.arguments[1], 7u);
    EXPECT_EQ(sent.length, 5);
    EXPECT_STREQ(reinterpret_cast<const char*>(sent.data), "/A/F");
    machine.expect(cnc_wrdsdncfile(h, SERVER, "/A/F"), "", RC_REJECTED);
    machine.expect(cnc_wrdsdncfile(h, EMBEDDED, "/A/F"), "20CD(type 4) EMB_ETHER[256] /A/F[256]");
}

TEST(DataServer, SearchesFiles)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2210, simulator::answer_of<u32>({12}));
    const std::string name(128, 'F');
    const char *const of_33 = name.c_str() + 95, *const of_127 = name.c_str() + 1;
    const struct {
        const char *device, *name;
        i16 kind;
        u32 value;
        i16 result;
        u16 detail;
    } cases[] = {
        {SERVER, "F", 2, 5, RC_OK},
        {SERVER, of_33, 2, 5, RC_LENGTH},
        {SERVER, "F", 4, 5, RC_ATTRIBUTE, 1},
        {SERVER, "F", -1, 5, RC_ATTRIBUTE, 1},
        {SERVER, "F", 3, 0, RC_ATTRIBUTE, 2},
        {SERVER, "F", 3, 0x80000000, RC_NUMBER},
        {HOST, of_127, 3, 1, RC_OK},
        {HOST, name.c_str(), 3, 1, RC_LENGTH},
        {HOST, "F", 2, 1, RC_ATTRIBUTE, 1},
        {HOST, "F", 3, 2, RC_ATTRIBUTE, 2},
        {EMBEDDED, "F", 3, 1, RC_NOT_AVAILABLE},
        {"DATA_S", "F", 3, 1, RC_DATA},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        machine.record().detail_error = 0;
        u32 value = expected.value;
        EXPECT_EQ(cnc_dssearch(h, expected.device, expected.name, expected.kind, &value), expected.result);
        EXPECT_EQ(value, expected.result == RC_OK ? 12 : expected.value);
        EXPECT_EQ(machine.record().detail_error, expected.detail);
    }
    u32 value = 5;
    machine.posted();
    machine.expect(cnc_dssearch(h, SERVER, "F", 2, &value), "2210(2, 5) DATA_SV[20] F[128]");
}

// ---- Folders -----------------------------------------------------------------------------------------

TEST(DataServer, ListsFiles)
{
    Machine machine;
    const u16 h = machine.handle();
    serve_folder(machine.controller, 8);
    machine.record().options[OPTION_PADDED_NAMES] = 1;
    const DsFolderRecord wanted{
        .path = "/PARTS/", .value1 = 21, .value2 = 22, .count = 32, .kind = 3, .value3 = 1};
    DsFolderEntry folder;
    DsFileEntry files[32] = {};
    EXPECT_EQ(cnc_rddsfile(h, SERVER, &wanted, &folder, files), RC_OK);
    EXPECT_EQ(folder.value1, 1);
    EXPECT_EQ(folder.reserved, 0);
    EXPECT_EQ(folder.value4, 6u);
    EXPECT_STREQ(folder.name, "PARTS");
    EXPECT_EQ(files[7].value1, 7u);
    EXPECT_STREQ(files[7].name, "O0012") << "padded, programs have all their digits";
    EXPECT_STREQ(files[6].name, "O12");
    EXPECT_STREQ(files[8].name, "");

    const auto& posted = machine.controller.posted;
    const KernelQueueEntry& last = posted.back().entry;
    EXPECT_EQ(last.arg1, 1u);
    EXPECT_EQ(last.arg2, 6u);
    EXPECT_EQ(last.arg3, 2u);
    EXPECT_EQ(posted.back().data<DsFileEntry>()[0].values[0], 3);
    EXPECT_STREQ(posted.back().data<DsFileEntry>()[0].name, SERVER);
    EXPECT_EQ(machine.posted("t256 2*u32 3*u16 2*x8 t20"_record).substr(0, 43),
              "20D0() /PARTS/ 21 22 32 3 1 DATA_SV; 20D0(1");
}

TEST(DataServer, ChangesTheFolder)
{
    Machine machine;
    const u16 h = machine.handle();
    serve_folder(machine.controller, 38, 2);
    const DsFolderRecord wanted{.path = "/OTHER/", .count = 40};
    DsFolderEntry folder;
    DsFileEntry files[40];
    std::ranges::fill(files, DsFileEntry{.name = "OLD"});
    EXPECT_EQ(cnc_dschdir(h, SERVER, "/PARTS/", &wanted, &folder, files), RC_OK);
    EXPECT_EQ(folder.value1, 0);
    EXPECT_EQ(folder.value2, 3u);
    EXPECT_EQ(folder.files, 38u);
    EXPECT_EQ(folder.value4, 0u);
    EXPECT_STREQ(files[35].name, "O12");
    for (const u32 gone : {36, 37}) EXPECT_STREQ(files[gone].name, "");
    EXPECT_STREQ(files[38].name, "OLD");
    EXPECT_EQ(files[35].values[0], 0);
    EXPECT_EQ(files[35].value1, 0u);
    EXPECT_TRUE(machine.posted("t256 2*u32 3*u16 2*x8 t20"_record)
                    .starts_with("20D4() /PARTS/ 0 0 40 0 0 DATA_SV; 20D4(1"));
}

TEST(DataServer, ReadsAFolderOfTheHost)
{
    Machine machine;
    const u16 h = machine.handle();
    serve_folder(machine.controller, 2);
    const DsFileRequest request{.count = 32, .kind = 1};
    DsFolderEntry folder;
    DsFileEntry files[32] = {};
    EXPECT_EQ(cnc_dsstat_rdfile(h, HOST, &request, &folder, files), RC_OK);
    EXPECT_EQ(folder.files, 2u);
    EXPECT_STREQ(files[1].name, "O12");
    EXPECT_TRUE(machine.posted("2*u16 t20"_record).starts_with("224E() 32 1 DTSVR_HOST; 20D0(1, 0, 2)"));

    machine.record().options[OPTION_HOST_FILES] = 1;
    const DsFolderRecord wanted{.path = "/PARTS/"};
    machine.expect(cnc_rddsfile(h, HOST, &wanted, &folder, nullptr), "224C() /PARTS/ 0*5 DTSVR_HOST",
                   "t256 2*u32 3*u16 2*x8 t20"_record);
}

TEST(DataServer, RefusesWrongFolders)
{
    Machine machine;
    const u16 h = machine.handle();
    serve_folder(machine.controller, 1);
    DsFolderEntry folder;
    const auto change = [&](const char* device, const DsFolderRecord& wanted) {
        return cnc_dschdir(h, device, "/", &wanted, &folder, nullptr);
    };
    const auto read = [&](const char* device, const DsFolderRecord& wanted) {
        return cnc_rddsfile(h, device, &wanted, &folder, nullptr);
    };
    EXPECT_EQ(change(SERVER, {.count = -1, .value3 = 2}), RC_OK);
    EXPECT_EQ(change(SERVER, {.count = 1}), RC_DATA) << "no room for the file";
    machine.posted();
    machine.expect(change(HOST, {.count = 40}), "", RC_LENGTH);
    machine.expect(change(EMBEDDED, {.value3 = 2}), "", RC_NUMBER);
    machine.expect(read(SERVER, {.count = -1}), "", RC_LENGTH);
    machine.expect(read(SERVER, {.value3 = -1}), "", RC_NUMBER);
    machine.expect(read(SERVER, {.kind = 4}), "", RC_NUMBER);
    machine.record().options[OPTION_HOST_FILES] = 1;
    machine.expect(read(SERVER, {}), "", RC_DATA);
    machine.expect(read(HOST, {.value2 = 1}), "", RC_ATTRIBUTE);
    DsFolderRecord deep{};
    std::fill_n(deep.path, 128, 'A');
    machine.expect(read(HOST, deep), "", RC_LENGTH);

    const DsFileRequest many{.count = 33};
    machine.expect(cnc_dsstat_rdfile(h, HOST, &many, &folder, nullptr), "", RC_LENGTH);
    machine.expect(cnc_dsstat_rdfile(h, SERVER, &many, &folder, nullptr), "", RC_DATA);

    const struct {
        const char* device;
        DsFileQuery query;
        i16 result;
    } queries[] = {
        {HOST, {.value2 = 5, .value3 = 1}, RC_NOT_AVAILABLE}, // as for all that are right
        {HOST, {.name = "F", .kind = 3}, RC_NOT_AVAILABLE},
        {SERVER, {}, RC_DATA},
        {HOST, {.value2 = -1}, RC_ATTRIBUTE},
        {HOST, {.kind = 3}, RC_ATTRIBUTE},
        {HOST, {.name = "F", .value2 = 1, .kind = 3}, RC_ATTRIBUTE},
        {HOST, {.name = "F", .kind = 2}, RC_ATTRIBUTE},
        {HOST, {.value3 = 2}, RC_NUMBER},
    };
    for (const auto& [device, query, result] : queries)
        machine.expect(cnc_dsfile_req(h, device, &query), "", result);
}
