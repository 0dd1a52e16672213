#include <cstring>

#include <kalep/program_folders.h>
#include <kalep/programs.h>

#include "core/node_work_area.h"
#include "core/text/text.h"
#include "support/machine.h"

using namespace kalep;
using namespace std::string_literals;
using test::Machine;

namespace
{

// An item of the directory.
std::string item(u16 tag, const std::string& value)
{
    const u16 head[2] = {static_cast<u16>(sizeof head + value.size()), tag};
    return std::string(reinterpret_cast<const char*>(head), sizeof head) + value;
}
std::string program(char number)
{
    return item(0, {number, 0, 0, 0});
}

template <typename Program>
Program untouched()
{
    Program program;
    std::memset(&program, 0x55, sizeof program);
    return program;
}

} // namespace

TEST(Directory, ArrivesWholeAcrossAllPieces)
{
    Machine machine;
    const u16 h = machine.handle();
    for (u32 i = 1; i <= 100; ++i) machine.controller.programs[2 * i] = "O\n";

    const auto expect = [&](auto program, auto top, const auto& read, const std::string& requests) {
        std::vector programs(300, program);
        i16 count = 300;
        machine.expect(read(&top, &count, programs.data()), requests);
        EXPECT_EQ(top, 2);
        ASSERT_EQ(count, 100);
        for (i32 i = 0; i < count; ++i) EXPECT_EQ(programs[i].number, 2 * (i + 1));

        count = 42; // as many as a piece has
        top = 99;
        EXPECT_EQ(read(&top, &count, programs.data()), RC_OK);
        EXPECT_EQ(count, 42);
        EXPECT_EQ(top, 100);
        EXPECT_EQ(programs[41].number, 182);

        top = 201;
        EXPECT_EQ(read(&top, &count, programs.data()), RC_NUMBER);
        EXPECT_EQ(count, 42);
        count = 0;
        EXPECT_EQ(read(&top, &count, programs.data()), RC_LENGTH);
        machine.posted();
    };
    expect(
        ProgDirEntry2{}, i16{}, [=](auto... rest) { return cnc_rdprogdir2(h, 0, rest...); },
        "2071(1, 42); 2071(85, 42); 2071(169, 42)");
    expect(
        ProgDirEntry2{}, u32{}, [=](auto... rest) { return cnc_rdprogdir2o8(h, 2, rest...); },
        "2071(1, 42, 2); 2071(85, 42, 2); 2071(169, 42, 2)");
    expect(
        ProgDirEntry3{}, u32{}, [=](auto... rest) { return cnc_rdprogdir3(h, 2, rest...); },
        "2071(1, 42, 3); 2071(85, 42, 3); 2071(169, 42, 3)");
    expect(
        ProgDirTimeEntry{}, u32{}, [=](auto... rest) { return cnc_rdprgdirtime(h, rest...); },
        "2071(1, 34, 4); 2071(69, 34, 4); 2071(137, 34, 4)");

    ProgDirEntry3 programs[60];
    i16 count = 60;
    machine.record().options[OPTION_FOLDERS_FLAG] = 1;
    machine.expect(cnc_rdprogdir4(h, 2, 117, &count, programs),
                   "2071(117, 42, 13, flags 20); 2071(201, 18, 13, flags 20)"); // nothing follows the piece
    EXPECT_EQ(count, 42);
}

TEST(Directory, TellsWhatIsAskedFor)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.programs = {{12, "O12(PART)\nM30\n"}};
    for (const i16 type : {0, 1, 2}) {
        auto expected2 = untouched<ProgDirEntry2>();
        auto expected3 = untouched<ProgDirEntry3>();
        const auto expect = [&](auto& expected) {
            expected.number = 12;
            if (type >= 1) copy_text("(PART)", expected.comment);
            if (type == 2) expected.size = 14;
        };
        expect(expected2);
        expect(expected3);
        if (type == 2) std::ranges::copy(std::initializer_list<i16>{2024, 1, 2, 3, 4, 5}, expected3.date);

        auto read2 = untouched<ProgDirEntry2>();
        auto read3 = untouched<ProgDirEntry3>();
        u32 top = 1;
        i16 count = 1;
        EXPECT_EQ(cnc_rdprogdir2o8(h, type, &top, &count, &read2), RC_OK);
        EXPECT_EQ(std::memcmp(&read2, &expected2, sizeof read2), 0) << type;
        EXPECT_EQ(cnc_rdprogdir3(h, type, &top, &count, &read3), RC_OK);
        EXPECT_EQ(std::memcmp(&read3, &expected3, sizeof read3), 0) << type;
    }
    ProgDirTimeEntry read;
    u32 top = 1;
    i16 count = 1;
    EXPECT_EQ(cnc_rdprgdirtime(h, &top, &count, &read), RC_OK);
    EXPECT_STREQ(read.comment, "(PART)");
    EXPECT_STREQ(read.time, "(1:02:03)");
    for (const i16 type : {-1, 3}) EXPECT_EQ(cnc_rdprogdir3(h, type, &top, &count, nullptr), RC_DATA);
}

TEST(Directory, TakesOnlyWhatCanBeAnItem)
{
    const std::string longest(48, 'A');
    const struct {
        std::string items;
        i16 result;
        std::vector<std::string> comments;
    } cases[] = {
        {item(1, "OF NOTHING"), RC_OK, {}},
        {item(1, "OF NOTHING") + program(1) + item(9, "NEW") + item(1, longest),
         RC_OK,
         {'(' + longest + ')'}},
        {program(1) + item(1, "A\0B"s) + program(2) + program(3) + item(1, "C"),
         RC_OK,
         {"(A)", ""}}, // one too many
        {program(1) + "\3\0A"s, RC_SYSTEM, {}},
        {program(1) + item(1, longest + 'A'), RC_SYSTEM, {}},
        {program(1) + "\x08"s, RC_SYSTEM, {}}, // ends within an item
        {program(1) + "\x08\0"s, RC_SYSTEM, {}},
        {program(1) + "\x08\0\1\0A"s, RC_SYSTEM, {}},
    };
    for (const auto& c : cases) {
        Machine machine;
        machine.controller.on(0x2071, simulator::stream_of(c.items));
        ProgDirEntry2 programs[2] = {};
        u32 top = 7;
        i16 count = 2;
        EXPECT_EQ(cnc_rdprogdir2o8(machine.handle(), 1, &top, &count, programs), c.result);
        EXPECT_EQ(top, c.comments.empty() ? 7u : 1u);
        ASSERT_EQ(count, c.result ? 2 : c.comments.size());
        for (u32 i = 0; i < c.comments.size(); ++i) EXPECT_EQ(programs[i].comment, c.comments[i]);
    }
}

// What came before a failure is no directory.
TEST(Directory, FailsWithItsStream)
{
    Machine machine;
    machine.controller.on(0x2071, [](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        simulator::stream_of(program(1))(entry);
        return simulator::refused(RC_REJECTED);
    });
    ProgDirEntry2 programs[2];
    u32 top = 7;
    i16 count = 2;
    EXPECT_EQ(cnc_rdprogdir2o8(machine.handle(), 1, &top, &count, programs), RC_REJECTED);
    EXPECT_EQ(top, 7u);
    EXPECT_EQ(count, 2);
}

TEST(Directory, IsWrittenAsAText)
{
    Machine machine;
    const u16 h = machine.handle();
    for (u32 number : {1, 2, 300}) machine.controller.programs[number] = "O(A)\n";
    std::string all = "%\n";
    for (u32 number = 1000; number < 1040; ++number) {
        machine.controller.programs[number] = "O(B)\n";
        all += "O" + std::to_string(number) + "(B)\n";
    }
    const struct {
        i16 type;
        i32 start, end;
        u16 length;
        std::string text;
        i16 result = RC_OK;
    } cases[] = {
        {0, 0, 300, 100, "O1O2O300%"},
        {1, 0, 300, 100, "%\nO1(A)\nO2(A)\nO300(A)\n%"},
        {2, 1, 299, 100, "O1(A)5O2(A)5%"},
        {1, 1000, 9999, 1000, all + "%"},
        {1, 3, 5, 100, "%"},
        {0, 0, 2, 5, "O1O2%"},
        {0, 0, 2, 4, "O1%", RC_LENGTH},
        {1, 1, 1, 9, "%\nO1(A)\n%"},
        {1, 1, 1, 8, "%", RC_LENGTH},
        {0, 2000, 3000, 100, "", RC_NUMBER},
        {0, 5, 4, 100, "", RC_NUMBER},
        {0, -1, 4, 100, "", RC_NUMBER},
        {3, 0, 4, 100, "", RC_ATTRIBUTE},
        {-1, 0, 4, 100, "", RC_ATTRIBUTE},
        {0, 0, 4, 0, "", RC_LENGTH},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.type << ", " << c.start << " to " << c.end << ", " << c.length);
        std::vector<char> text(c.length + 1);
        EXPECT_EQ(cnc_rdprogdiro8(h, c.type, c.start, c.end, c.length, text.data()), c.result);
        EXPECT_EQ(std::string(text.data()), c.text);
        std::ranges::fill(text, '\0');
        EXPECT_EQ(cnc_rdprogdir(h, c.type, c.start, c.end, c.length, text.data()), c.result);
        EXPECT_EQ(std::string(text.data()), c.text);
    }
    machine.controller.on(0x2071, simulator::stream_of(item(1, "OF NOTHING"))); // no program
    char text[9] = {};
    EXPECT_EQ(cnc_rdprogdiro8(h, 0, 1, 9999, sizeof text, text), RC_OK);
    EXPECT_STREQ(text, "%");
}

TEST(Directory, KnowsTheNumbersThatRun)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.set<u32>(1, 0, 12345678, 0, 100);
    machine.controller.answer(0x10A4, simulator::answer_of<u32>({7, 8}));
    ProgNumberRecord numbers;
    EXPECT_EQ(cnc_rdprgnumo8(h, &numbers), RC_OK);
    EXPECT_EQ(numbers.running, 12345678);
    EXPECT_EQ(numbers.main, 100);
    ProgNumberRecord16 narrow;
    EXPECT_EQ(cnc_rdprgnum(h, &narrow), RC_OK);
    EXPECT_EQ(narrow.running, static_cast<i16>(12345678));
    EXPECT_EQ(narrow.main, 100);
    machine.expect(cnc_rdprgnumo8_bg(h, &numbers), "10A4()");
    EXPECT_EQ(numbers.running, 7);
    EXPECT_EQ(numbers.main, 8);

    i16 digits;
    EXPECT_EQ(cnc_progdigit(h, &digits), RC_OK);
    EXPECT_EQ(digits, 4);
    path_block(machine.record()).o8_programs = 1;
    EXPECT_EQ(cnc_progdigit(h, &digits), RC_OK);
    EXPECT_EQ(digits, 8);
}

TEST(Directory, TellsHowFullItIs)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.answer(0x2021, simulator::answer_of<u32>({400, 380, 512000, 500000}));
    ProgInfoRecord info;
    machine.expect(cnc_rdproginfo(h, 0, sizeof info, &info), "2021()");
    EXPECT_EQ(info.programs, 20);
    EXPECT_EQ(info.free_programs, 380);
    EXPECT_EQ(info.used_memory, 12000);
    EXPECT_EQ(info.free_memory, 500000);

    // The controller's own folders may be among them.
    controller.set_parameters({{11300, simulator::BIT, {0x10}}});
    EXPECT_EQ(cnc_rdproginfo(h, 0, sizeof info, &info), RC_UNKNOWN);
    controller.set<u16>(165, 0, 4);
    u16 folders;
    EXPECT_EQ(cnc_getsysfolder_num(h, &folders), RC_OK);
    EXPECT_EQ(folders, 4);
    char text[31];
    EXPECT_EQ(cnc_rdproginfo(h, 1, sizeof text, text), RC_OK);
    EXPECT_STREQ(text, "%\n16\n380\n12000\n500000\n%");

    controller.answer(0x2021, simulator::answer_of<u32>({4000000, 1000000, 4000000000, 2000000000}));
    EXPECT_EQ(cnc_rdproginfo(h, 1, sizeof text, text), RC_LENGTH);
    EXPECT_EQ(cnc_rdproginfo(h, 1, 30, text), RC_LENGTH);
    EXPECT_EQ(cnc_rdproginfo(h, 0, 11, &info), RC_LENGTH);
    EXPECT_EQ(cnc_rdproginfo(h, 2, 100, &info), RC_ATTRIBUTE);
}
