#include <optional>
#include <thread>

#include <kalep/waves.h>

#include "cnc/programs/card.h"
#include "cnc/programs/memory_card.h"
#include "cnc/programs/transfer/moves.h"
#include "support/busy.h"
#include "support/channels.h"
#include "support/mortal_machine.h"
#include "support/system.h"

using namespace kalep;
using simulator::Answer;
using test::CardMachine;
using test::download;
using test::Machine;
using test::RunningWrite;
using test::upload;

namespace
{

const std::string FOLDER = test::CARD_FOLDER;
constexpr i16 VERIFY = static_cast<i16>(0x8006);

// A result with its detail word.
using Outcome = std::pair<i16, u16>;
Outcome outcome(Machine& machine, i16 result)
{
    return {result, std::exchange(machine.record().detail_error, u16{0})};
}

} // namespace

TEST(MemoryCardRoute, BringsAFolderThereAndBack)
{
    CardMachine machine;
    const u16 h = machine.handle();
    // Lines have an even length.
    const std::string text = "%\nO0001(ONE) \nG0 \nX12\n \nM30\nO0012\nM99\n%";
    for (const u32 segment : {36, 37, 100, 100000}) {
        ASSERT_EQ(cnc_upstart4(h, 0, FOLDER.c_str()), RC_OK);
        EXPECT_EQ(upload(machine, segment), text);
    }
    const auto old_programs = machine.card.programs();
    for (const u32 segment : {1, 7, 100000}) {
        for (const char* program : {"PARTS/O1", "PARTS/O12"})
            std::filesystem::remove(machine.card.image / program);
        ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
        EXPECT_EQ(download(machine, text, segment), RC_OK);
        EXPECT_EQ(machine.card.programs()["O1"], "O00000001(ONE) \nG0 \nX12\n \nM30\n");
        EXPECT_EQ(machine.card.programs()["O12"], machine.SECOND);
    }
    ASSERT_EQ(cnc_upstart4(h, 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(upload(machine, 50), text);
}

TEST(MemoryCardRoute, ShortensNumbersWhereTheyHaveFourDigits)
{
    CardMachine machine;
    const u16 h = machine.handle();
    machine.card.add("OLD/O3", "O00000003\nM30");
    machine.card.add("OLD/O4", "O00010004\n");
    machine.card.add("OLD/O5", "O000000005\n");
    machine.card.add("OLD/SHAFT", "<SHAFT>\n");
    constexpr const char* TEXTS[] = {"%\nO0003\nM30\nO00010004\nO000000005 \n<SHAFT>\n%",
                                     "%\nO00000003\nM30\nO00010004\nO000000005 \n<SHAFT>\n%"};
    for (const bool eight : {false, true}) {
        path_block(machine.record()).o8_programs = eight;
        ASSERT_EQ(cnc_upstart4(h, 0, "//MEMCARD/OLD/"), RC_OK);
        u32 count = 35;
        EXPECT_EQ(cnc_upload4(h, &count, &count), RC_LENGTH);
        EXPECT_EQ(upload(machine, 36), TEXTS[eight]);
    }
}

TEST(MemoryCardRoute, FindsTheImageOfTheFileMenu)
{
    CardMachine machine;
    const std::string folder = machine.card.image.string(), image = folder + "\\ZAVORPRG.bin";
    std::filesystem::create_directory(image);
    test::write_text_setting(platform::Settings::visorel, "Folder", folder);
    for (const double bits : {0x01, 0x02}) {
        machine.controller.set_parameters({{300, simulator::BIT, {bits}}});
        ASSERT_EQ(cnc_dwnstart4(machine.handle(), 0, "//MEMCARD/"), RC_OK);
        EXPECT_EQ(download(machine, "%\nO6\n%", 100), RC_OK);
        EXPECT_TRUE(std::filesystem::remove(std::filesystem::path(image) / "O6"));
    }
    test::remove_setting(platform::Settings::visorel, "Folder");
    std::filesystem::remove(image);
}

TEST(MemoryCardRoute, TellsTheControllerOfEachProgram)
{
    CardMachine machine;
    const u16 h = machine.handle();
    ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    machine.expect(
        download(machine, "%\nO0001\nM30\n<SHAFT>\n%", 100),
        "208B(); 212B(type 4) //MEMCARD/PARTS/O1[244]; 211B(type 4) //MEMCARD/PARTS/O1[244]; "
        "20EE(type 4) //MEMCARD/PARTS/; 226B(1); 211C(type 4) //MEMCARD/PARTS/O1[244]; "
        "208B(); 212B(type 4) //MEMCARD/PARTS/SHAFT[244]; 211B(type 4) //MEMCARD/PARTS/SHAFT[244]; "
        "20EE(type 4) //MEMCARD/PARTS/; 226B(); 211C(type 4) //MEMCARD/PARTS/SHAFT[244]");

    // Programs may have a name only.
    machine.controller.on(0x20ED, test::open_stream);
    machine.expect(cnc_upstart4(h, 0, "O12"), "2076(2); 20ED(type 4) O12");
    EXPECT_EQ(upload(machine, 100), "%\nO0012\nM99\n%");
    const std::string elsewhere = "//DRIVE/" + std::string(33, 'N'); // on the card it would be too long
    machine.expect(cnc_upstart4(h, 0, elsewhere.c_str()), "20ED(type 4) " + elsewhere);
    EXPECT_EQ(cnc_upend4(h), RC_OK);
}

TEST(MemoryCardRoute, WaitsWhileOthersKeepTheControllerBusy)
{
    CardMachine machine;
    const u16 h = machine.handle();
    std::optional<test::TakenQueue> taken;
    for (const u16 command : {0x208B, 0x212B, 0x211B, 0x226B}) // the request after it finds the queue taken
        machine.controller.on(command, [&](KernelQueueEntry&) {
            taken.emplace(machine.record(), 2, 1);
            machine.at_next_sleep([&] { taken.reset(); });
            return Answer{};
        });
    ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(download(machine, "%\nO5\nO6\n%", 100), RC_OK);
    EXPECT_EQ(machine.controller.count(0x211C), 2); // unlocked
    EXPECT_EQ(machine.card.programs().count("O6"), 1u);
}

TEST(MemoryCardRoute, KnowsTheMainProgramOfABusyController)
{
    CardMachine machine;
    const std::string main = FOLDER + "O6";
    machine.controller.answer(0x208B, simulator::answer_of(std::vector<char>(main.begin(), main.end())));
    std::optional<test::TakenQueue> taken;
    machine.controller.on(0x211C, [&](KernelQueueEntry&) { // comes before the question for it
        taken.emplace(machine.record(), 2, 1);
        machine.at_next_sleep([&] { taken.reset(); });
        return Answer{};
    });
    ASSERT_EQ(cnc_dwnstart4(machine.handle(), 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(outcome(machine, download(machine, "%\nO5\nO6\n%", 100)), (Outcome{RC_DATA, 5}));
    EXPECT_EQ(machine.card.programs().count("O6"), 0u);
}

TEST(MemoryCardRoute, KnowsTheCurrentFolderOfABusyController)
{
    CardMachine machine;
    machine.controller.set<u16>(153, 0, 1); // transfers have a queue of their own
    const u16 h = machine.handle(), other = machine.open();
    machine.record().options[LIBOPT_REQUEST_TIMING] = machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 3;
    const auto start = [&](i16 result, bool on_card) {
        const int elsewhere = machine.controller.count(0x3033);
        EXPECT_EQ(cnc_dwnstart4(h, 0, nullptr), result);
        EXPECT_EQ(machine.controller.count(0x3033) > elsewhere, !on_card);
        cnc_dwnend4(h);
    };
    {
        const RunningWrite write(other);
        start(RC_BUSY, true);
        EXPECT_EQ(cnc_upstart4(h, 0, "O12"), RC_BUSY);
        EXPECT_EQ(cnc_dwnstart4(h, VERIFY, nullptr), RC_BUSY);
    }
    int busy = 3;
    machine.controller.on(0x2076, [&](KernelQueueEntry&) {
        return busy-- > 0 ? simulator::refused(RC_BUSY)
                          : simulator::answer_of(std::vector<char>(FOLDER.begin(), FOLDER.end()));
    });
    start(RC_OK, true);
    machine.controller.answer(0x2076, {.silent = true});
    start(RC_TIMEOUT, true);
    for (const i16 refusal : {RC_NOT_AVAILABLE, RC_BUSY}) { // some say so to what they don't know
        machine.controller.answer(0x2076, simulator::refused(refusal));
        start(RC_OK, false);
    }
}

TEST(MemoryCardRoute, ReplacesProgramsWhereAParameterAllowsIt)
{
    CardMachine machine;
    const u16 h = machine.handle();
    constexpr u16 EXISTS = 26;
    bool exists = true;
    machine.controller.on(0x212B,
                          [&](KernelQueueEntry&) { return Answer{.status = exists ? EXISTS : u16{0}}; });
    machine.controller.on(0x207B, [&](KernelQueueEntry&) {
        exists = false;
        return Answer{};
    });
    const auto bring_o1 = [&] {
        EXPECT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
        return outcome(machine, download(machine, "%\nO1\n%", 100));
    };
    EXPECT_EQ(bring_o1(), (Outcome{RC_DATA, 4}));
    machine.allow_to_replace(true);
    EXPECT_EQ(bring_o1().first, RC_OK);
    EXPECT_EQ(machine.card.programs()["O1"], "O00000001\n");

    machine.controller.answer(0x208B, simulator::refused(RC_BUSY)); // which one is the main program
    EXPECT_EQ(bring_o1().first, RC_BUSY);
    machine.controller.set_text(317, 0, "//MEMCARD/PARTS/O0001");
    EXPECT_EQ(bring_o1(), (Outcome{RC_DATA, 5}));
    EXPECT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(outcome(machine, download(machine, "%\nO0000000001\n%", 100)), (Outcome{RC_DATA, 5}));
    EXPECT_EQ(machine.card.programs()["O1"], "O00000001\n");
}

TEST(MemoryCardRoute, ReplacesNothingWhileAnotherTransferIsOpen)
{
    CardMachine machine;
    machine.allow_to_replace(true);
    machine.controller.set<u16>(153, 0, 1);            // the extended commands have a queue of their own
    machine.controller.answer(0x212B, {.status = 26}); // the program exists
    const u16 h = machine.handle(), other = machine.open();
    ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    machine.controller.on(0x3012, test::open_stream);
    ASSERT_EQ(cnc_dwnstart3(other, 3), RC_OK);
    EXPECT_EQ(download(machine, "%\nO1\n%", 100), RC_BUSY);
    EXPECT_EQ(machine.controller.count(0x207B), 0);
    EXPECT_EQ(cnc_dwnend3(other), RC_OK);
}

TEST(MemoryCardRoute, UnlocksAProgramThatIsLockedLate)
{
    for (const auto& [seconds, result] : {std::pair(1, RC_TIMEOUT), {0, RC_BUSY}}) {
        CardMachine machine;
        const u16 h = machine.handle();
        machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
        machine.record().options[LIBOPT_REQUEST_TIMEOUT] = seconds;
        machine.controller.answer(0x211B, {.delay = 15000});
        ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
        EXPECT_EQ(download(machine, "%\nO5\n%", 100), result);
        EXPECT_EQ(cnc_dwnend4(h), RC_NOT_AVAILABLE);
        EXPECT_EQ(machine.controller.count(0x211C), 1);
    }
}

TEST(MemoryCardRoute, SaysWhyItDoesNotStart)
{
    CardMachine machine;
    const u16 h = machine.handle();
    const std::string long_name(33, 'N'), long_path = FOLDER + std::string(230, 'N') + "/";
    struct Case {
        std::string path;
        u16 upload, download; // details; 0: it starts
        std::function<void()> prepare = [] {};
    };
    const Case cases[] = {
        {"//MEMCARD/PARTS/O1", 0, 102},
        {"//MEMCARD/PARTS/O2", 1, 102},
        {"//MEMCARD/OTHER/", 1, 105},
        {"//MEMCARD/../", 1, 105},
        {"//MEMCARD/" + long_name, 1, 102},
        {long_path, 1, 100},
        {FOLDER, 1, 104,
         [] { test::write_text_setting(platform::Settings::pgdock, "ZbinLocation", "/no/card"); }},
        {FOLDER, 1, 103, [] { test::remove_setting(platform::Settings::pgdock, "ZbinLocation"); }},
        {FOLDER, 1, 101, [&] { machine.controller.set<u8>(127, 0, 0); }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.path);
        c.prepare();
        const auto expected = [](u16 detail) { return Outcome{detail ? RC_DATA : RC_OK, detail}; };
        EXPECT_EQ(outcome(machine, cnc_upstart4(h, 0, c.path.c_str())), expected(c.upload));
        cnc_upend4(h);
        for (const bool detailed : {false, true}) {
            machine.record().options[OPTION_CARD_FAULTS] = detailed;
            const u16 detail = detailed ? c.download : 1;
            EXPECT_EQ(outcome(machine, cnc_dwnstart4(h, 0, c.path.c_str())), expected(detail));
            EXPECT_EQ(outcome(machine, cnc_dwnstart4(h, VERIFY, c.path.c_str())), expected(1));
        }
    }
    // A controller without a card does with such names what it wants.
    machine.controller.set_parameters({});
    machine.posted();
    machine.expect(cnc_upstart4(h, 0, "//MEMCARD/O9"), "20ED(type 4) //MEMCARD/O9");
    EXPECT_EQ(cnc_upend4(h), RC_OK);
}

TEST(MemoryCardRoute, SaysWhyItDoesNotWrite)
{
    CardMachine machine;
    const u16 h = machine.handle();
    const std::pair<std::string, Outcome> cases[] = {
        {"(ANSWER 34)\n", {8, 0}},
        {"(ANSWER 35)\n", {RC_DATA, 1}},
        {"(ANSWER 48)\n", {RC_SYSTEM, 108}},
        {"(ANSWER 1)\n", {RC_SYSTEM, 107}},
        {std::string(2049, 'X'), {RC_SYSTEM, 106}},
        {"OTHER\n", {RC_DATA, 1}},
        {"<A:B>\n", {RC_DATA, 2}}, // the library knows no such names
    };
    for (const bool detailed : {true, false})
        for (auto [text, expected] : cases) {
            SCOPED_TRACE(text.substr(0, 20));
            machine.record().options[OPTION_CARD_FAULTS] = detailed;
            if (!detailed && expected.second > 100) expected.second = 1;
            ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
            machine.controller.posted.clear();
            EXPECT_EQ(outcome(machine, download(machine, "%\nO5\n" + text, 100000)), expected);
            EXPECT_GE(machine.controller.count(0x211B), 1);
            EXPECT_EQ(machine.controller.count(0x211C), machine.controller.count(0x211B));
        }
}

TEST(MemoryCardRoute, ComparesPrograms)
{
    CardMachine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x20F6, test::open_stream);
    const std::pair<std::string, u16> cases[] = {
        {"%\nO0001(ONE)\nG0\nX12\n\nM30\nO12\nM99\n%", 0},
        {"%\n:12\nM99\n%", 0},
        {"%\nO0001(ONE) \nG0 \nX12\n \nM30\n%", 0}, // as an upload brings it
        {"%\n%", 0},
        {"%\nO12\nM98\n%", 3},
        {"%\nO12\nM99\nM99\n%", 3},
        {"%\nO12\n%", 3},
        {"%\nO12\nO1\n%", 3},
        {"%\nO13\n%", 2},
        {"%\nM99\n%", 1},
    };
    for (const auto& [text, detail] : cases)
        for (const u32 segment : {1, 100}) {
            machine.posted();
            ASSERT_EQ(cnc_dwnstart4(h, VERIFY, FOLDER.c_str()), RC_OK);
            EXPECT_EQ(outcome(machine, download(machine, text, segment)),
                      (Outcome{detail ? RC_DATA : RC_OK, detail}))
                << text;
            EXPECT_EQ(machine.posted(), "20F6(type 4) //MEMCARD/PARTS/");
        }
}

// ---- Transfers that do not come to their end ---------------------------------------------------------

namespace
{

// A folder is brought there and back, so nothing is still taken.
void expect_free_card(Machine& machine, u16 handle)
{
    for (const auto start : {cnc_upstart4, cnc_dwnstart4}) {
        EXPECT_EQ(start(handle, 0, FOLDER.c_str()), RC_OK);
        EXPECT_EQ(start == cnc_upstart4 ? cnc_upend4(handle) : cnc_dwnend4(handle), RC_OK);
    }
    EXPECT_EQ(machine.controller.count(0x211B), machine.controller.count(0x211C)); // locks
}

// Leaves a program open.
void begin(u16 handle, bool upload)
{
    if (upload) {
        char text[36];
        u32 count = sizeof text;
        ASSERT_EQ(cnc_upstart4(handle, 0, FOLDER.c_str()), RC_OK);
        ASSERT_EQ(cnc_upload4(handle, &count, text), RC_OK);
    } else {
        const std::string text = "%\nO5\n" + std::string(0x20000, '\n');
        u32 count = text.size();
        ASSERT_EQ(cnc_dwnstart4(handle, 0, FOLDER.c_str()), RC_OK);
        ASSERT_EQ(cnc_download4(handle, &count, text.data()), RC_OK);
    }
}

} // namespace

TEST(MemoryCardRoute, KeepsNoHalfProgram)
{
    CardMachine machine;
    const u16 h = machine.handle();
    const std::string deletion = "211C(type 4) //MEMCARD/PARTS/O5[244]; 207B(type 4) //MEMCARD/PARTS/O5[244]";
    std::string taken; // nobody else may transfer a program of that name before
    machine.controller.on(0x207B, [&](const KernelQueueEntry&) {
        taken = test::taken_channels();
        return simulator::Answer{};
    });
    begin(h, false);
    machine.posted();
    machine.expect(cnc_upend4(h), deletion);

    u16 closing;
    ASSERT_EQ(cnc_allclibhndl(&closing), RC_OK);
    begin(closing, false);
    machine.posted();
    taken.clear();
    machine.expect(cnc_freelibhndl(closing), deletion);
    EXPECT_EQ(taken, "2/1 ");

    for (const auto& [text, deletes] : {std::pair("(ANSWER 34)\n%", true), std::pair("O\n%", false)}) {
        ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
        machine.posted();
        EXPECT_NE(download(machine, "%\nO5\nM30\n" + std::string(text), 100), RC_OK);
        EXPECT_EQ(machine.posted().ends_with(deletion), deletes) << text;
    }

    // What waits is not looked at.
    for (const i16 type : {i16{0}, VERIFY}) {
        u32 count = 7;
        ASSERT_EQ(cnc_dwnstart4(h, type, FOLDER.c_str()), RC_OK);
        ASSERT_EQ(cnc_download4(h, &count, "%\nO1\nG0"), RC_OK);
        machine.posted();
        machine.expect(cnc_upend4(h), "");
    }
    EXPECT_EQ(machine.card.programs()["O1"], machine.FIRST);
}

// Later, another program may have its name.
TEST(MemoryCardRoute, DoesNotOweTheDeletionOfHalfAProgram)
{
    CardMachine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x207B, simulator::refused(RC_BUSY));
    begin(h, false);
    EXPECT_EQ(cnc_upend4(h), RC_BUSY);
    EXPECT_EQ(machine.controller.count(0x226B), 1);
    machine.posted();
    machine.expect(cnc_upend4(h), "", RC_NOT_AVAILABLE);
}

TEST(MemoryCardRoute, OwesWhatABusyControllerDoesNotSeeOfItsEnd)
{
    CardMachine machine;
    machine.controller.set<u16>(153, 0, 1); // transfers have a queue of their own
    const u16 h = machine.handle(), other = machine.open();
    begin(h, false);
    machine.posted();
    {
        const RunningWrite write(other);
        machine.posted();
        EXPECT_EQ(cnc_dwnend4(h), RC_BUSY);
        EXPECT_EQ(cnc_dwnstart4(other, 0, FOLDER.c_str()), RC_OK); // the card is free
        EXPECT_EQ(cnc_dwnend4(other), RC_OK);
        machine.expect(cnc_dwnend4(h), "", RC_BUSY);
        ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
        EXPECT_EQ(cnc_dwnend4(h), RC_NOT_AVAILABLE);
        ASSERT_EQ(cnc_setpath(h, 1), RC_OK);
    }
    machine.expect(cnc_dwnend4(h), "226B(5); 211C(type 4) //MEMCARD/PARTS/O5[244]");
    machine.expect(cnc_dwnend4(h), "", RC_NOT_AVAILABLE);
}

TEST(MemoryCardRoute, OwesTheNoticeOfEachProgram)
{
    CardMachine machine;
    const u16 h = machine.handle();
    machine.record().options[LIBOPT_REQUEST_TIMING] = machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 3;
    machine.controller.answer(0x226B, {.silent = true});
    ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(download(machine, "%\nO5\nO6\n%", 100), RC_BUSY);
    machine.controller.answer(0x226B, {});
    machine.posted();
    machine.expect(cnc_dwnend4(h), "226B(5); 226B(6)");

    // Some controllers call it busy for ever because they don't know it.
    machine.controller.answer(0x226B, simulator::refused(RC_BUSY));
    ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(download(machine, "%\nO5\n%", 100), RC_OK);
    machine.posted();
    machine.expect(cnc_dwnend4(h), "", RC_NOT_AVAILABLE);
}

TEST(MemoryCardRoute, HasNothingToDoWithTheTransferBeforeIt)
{
    CardMachine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x3084, test::open_stream);
    ASSERT_EQ(cnc_rdsoc_wave_start(h, 1), RC_OK);
    ASSERT_EQ(cnc_rdsoc_wave_end(h), RC_OK);
    ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(cnc_rdsoc_wave_end(h), RC_NOT_AVAILABLE);
    EXPECT_EQ(download(machine, "%\nO5\n%", 100), RC_OK);

    ASSERT_EQ(cnc_dwnstart3m(h, 0, 7), RC_OK);
    cnc_dwnend3m(h, 0);
    ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    machine.posted();
    machine.expect(cnc_dwnend3m(h, 1), ""); // selects none
}

TEST(MemoryCardRoute, GivesTheCardBackWhenTheControllerRefuses)
{
    CardMachine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x20ED, 0x20EE, 0x20F6})
        machine.controller.answer(command, simulator::refused(RC_REJECTED));
    EXPECT_EQ(cnc_upstart4(h, 0, FOLDER.c_str()), RC_REJECTED);
    EXPECT_EQ(cnc_dwnstart4(h, VERIFY, FOLDER.c_str()), RC_REJECTED);
    ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(download(machine, "%\nO5\n", 100), RC_REJECTED);
    machine.controller.on(0x20ED, test::open_stream);
    expect_free_card(machine, h);
}

TEST(MemoryCardRoute, ServesOneTransferAtATime)
{
    CardMachine machine;
    const u16 h = machine.handle(), other = machine.open();
    for (const bool upload : {true, false}) {
        begin(h, upload);
        EXPECT_EQ(cnc_upstart4(h, 0, FOLDER.c_str()), RC_BUSY);
        EXPECT_EQ(cnc_dwnstart3(h, 0), RC_BUSY);
        EXPECT_EQ(cnc_dwnstart4(other, 0, FOLDER.c_str()), RC_BUSY);
        char text[100] = {};
        u32 count = 100;
        EXPECT_EQ(upload ? cnc_download4(h, &count, text) : cnc_upload4(h, &count, text), RC_NOT_AVAILABLE);
        ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
        EXPECT_EQ(cnc_upload4(h, &count, text), RC_NOT_AVAILABLE);
        EXPECT_EQ(cnc_dwnend4(h), RC_NOT_AVAILABLE);
        ASSERT_EQ(cnc_setpath(h, 1), RC_OK);
        EXPECT_EQ(upload ? cnc_upend4(h) : cnc_dwnend4(h), RC_OK);
        expect_free_card(machine, other);
    }
    ASSERT_EQ(cnc_dwnstart3(h, 0), RC_OK);
    EXPECT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_BUSY);
    EXPECT_EQ(download(machine, "%\nO77\n%", 100), RC_OK);
    EXPECT_EQ(machine.controller.programs.count(77), 1u);
}

TEST(MemoryCardRoute, GivesTheCardBackWhenItsHandleCloses)
{
    CardMachine machine;
    const u16 h = machine.handle();
    for (const bool upload : {true, false}) {
        u16 closing;
        ASSERT_EQ(cnc_allclibhndl(&closing), RC_OK);
        begin(closing, upload);
        EXPECT_EQ(cnc_freelibhndl(closing), RC_OK);
        expect_free_card(machine, h);

        std::thread([upload] {
            u16 handle;
            ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
            begin(handle, upload);
        }).join();
        machine.controller.serve();
        expect_free_card(machine, h);
    }
}

TEST(MemoryCardRoute, GivesTheCardBackWhenTheSimulatorEnds)
{
    for (const bool upload : {true, false}) {
        CardMachine<test::MortalMachine> machine;
        const u16 h = machine.handle();
        begin(h, upload);
        machine.kill();
        EXPECT_EQ(upload ? cnc_upend4(h) : cnc_dwnend4(h), RC_SIMULATOR_GONE);
        machine.revive();
        const u16 fresh = machine.open();
        machine.controller.posted.clear();
        expect_free_card(machine, fresh);
    }
}
