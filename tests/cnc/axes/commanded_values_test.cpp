#include "cnc/axes/commanded_values.h"

#include <string>
#include <vector>

#include "support/machine.h"

using namespace kalep;
using simulator::ProgramBlock;
using test::Machine;

namespace
{

constexpr u32 MILL_BUFFER = 66, SECOND_LETTERS = 325, REPEATS = 157;
constexpr u32 VALUE_D = simulator::PROGRAM_ADDRESSES.find('D');

// The records of an export that counts them.
template <typename Record, typename Export>
std::vector<Record> read(Machine& machine, Export* reader, i16 type, i16 block, i16 room, i16 result = RC_OK)
{
    std::vector<Record> records(std::max<i16>(room, 1));
    i16 count = room;
    EXPECT_EQ(reader(machine.handle(), type, block, &count, records.data()), result) << "type " << type;
    records.resize(result == RC_OK ? count : 0);
    return records;
}

std::vector<std::string> gcodes(Machine& machine, i16 type, i16 block, i16 room, i16 result = RC_OK,
                                decltype(cnc_rdgcode)* reader = cnc_rdgcode)
{
    std::vector<std::string> texts;
    for (const GCodeRecord& code : read<GCodeRecord>(machine, reader, type, block, room, result))
        texts.push_back(std::to_string(code.group) + ' ' + code.code + (code.flags & 0x80 ? "*" : ""));
    return texts;
}

using Texts = std::vector<std::string>;

// "M2 30 (1)" is the value 30 with a decimal place, of M with the number 2.
template <typename Record>
std::string text_of(const Record& record)
{
    const std::string name = static_cast<char>(record.letter) + std::to_string(record.number);
    const std::string value = std::to_string(static_cast<i32>(record.value));
    return name + ' ' + value + (record.decimals ? " (" + std::to_string(record.decimals) + ')' : "");
}
Texts values(Machine& machine, i16 type, i16 block, i16 room, i16 result = RC_OK)
{
    Texts texts;
    for (const auto& record : read<CommandRecord>(machine, cnc_rdcommand, type, block, room, result))
        texts.push_back(text_of(record));
    return texts;
}
Texts values64(Machine& machine, i16 type, i16 block, i16 room)
{
    Texts texts;
    for (const auto& record : read<Command64Record>(machine, cnc_rdcommand64, type, block, room))
        texts.push_back(text_of(record));
    return texts;
}

} // namespace

TEST(GCodes, AreTexts)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const u32 block : {0, 1, 2}) {
        controller.set_gcode({.number = block}, 0, block);
        controller.set_gcode({.number = block}, 10, 0x81);
    }
    controller.set_one_shot_gcode({}, 1, {.number = 651, .decimals = 1});
    controller.set_one_shot_gcode({}, 3, {.number = 4});

    EXPECT_EQ(gcodes(machine, -1, 2, 5), (Texts{"0 G02", "1 G17", "2 G90", "4 G94"}))
        << "group 3 is not there";
    EXPECT_EQ(gcodes(machine, -1, -1, 32'767).size(), 10u);
    EXPECT_EQ(gcodes(machine, 0, -3, 1), (Texts{"0 G01"})) << "the current block";
    EXPECT_EQ(gcodes(machine, 10, 0, 1), (Texts{"10 G51.1*"}));
    EXPECT_EQ(gcodes(machine, -2, 1, 4), (Texts{"101 G65.1*", "103 G04*"}));
    EXPECT_EQ(gcodes(machine, 103, 1, 4), (Texts{"103 G04*"}));

    const struct {
        i16 type, block, room, result;
    } refused[] = {{-1, 3, 9, RC_ATTRIBUTE}, {-1, 1, 0, RC_LENGTH},  {-1, 3, -1, RC_LENGTH},
                   {-3, 1, 9, RC_NUMBER},    {104, 1, 9, RC_NUMBER}, {3, 1, 9, RC_NUMBER},
                   {99, 1, 9, RC_NUMBER},    {100, 1, 9, RC_NUMBER}};
    for (const auto& [type, block, room, result] : refused) gcodes(machine, type, block, room, result);
    controller.set<u16>(56, 0, 0xFFFF); // the code in force has no number
    gcodes(machine, 0, 0, 1, RC_SYSTEM);
}

TEST(GCodes, MayBeMissing)
{
    Machine machine;
    machine.controller.set_gcode({.number = 2}, 0, 2);
    machine.controller.set_one_shot_gcode({}, 1, {.number = 651, .decimals = 1});
    const struct {
        i16 type, block, room, result;
        Texts codes;
    } cases[] = {
        {-1, 2, 5, RC_OK, {"0 G02", "1 G17", "2 G90", "3 ", "4 G94"}}, // group 3 is not there
        {-1, 2, 4, RC_OK, {"0 G02", "1 G17", "2 G90"}},
        {0, 2, 1, RC_OK, {"0 G02"}},
        {3, 2, 1, RC_OK, {"3 "}},
        {-2, 1, 4, RC_OK, {"101 G65.1*"}},
        {101, 1, 4, RC_OK, {"101 G65.1*"}},
        {102, 1, 4, RC_OK, {}},
        {199, 1, 4, RC_OK, {}},
        {200, 1, 4, RC_NUMBER, {}},
        {-3, 1, 4, RC_NUMBER, {}},
        {3, 3, 1, RC_ATTRIBUTE, {}},
        {3, 2, 0, RC_LENGTH, {}},
        {-1, 2, -1, RC_LENGTH, {}},
    };
    for (const auto& [type, block, room, result, codes] : cases)
        EXPECT_EQ(gcodes(machine, type, block, room, result, cnc_rdgcodem), codes) << type;
}

TEST(GCodes, FitTheirRecord)
{
    const struct {
        i32 number, decimals;
        const char* text;
    } cases[] = {{1, 0, "G01"},  {651, 1, "G65.1"}, {1005, 2, "G10.5"}, {123'456'789, 0, "G123456"},
                 {7, 10, "G07"}, {7, -1, "G07"}};
    for (const auto& [number, decimals, text] : cases)
        EXPECT_STREQ(format_gcode_text({.number = number, .decimals = decimals}).code, text);
}

TEST(CommandedValues, OfLetters)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u8>(54, 61, 1);                // several M codes in a block
    controller.set<u32>(MILL_BUFFER, 4, VALUE_D); // D and the next two, H and L, may get other letters
    controller.set<u32>(REPEATS, 0, 12);
    controller.set_value({}, 'F', 1'234'567'890);
    controller.set_value({}, 'M', 8);
    controller.set_value({}, 'M', 30, 0, 1);
    controller.set_value({}, 'D', 25, 1);
    controller.set_value({}, 'H', 7);
    controller.set_value({.number = 2}, 'F', 300);

    const struct {
        i16 type, block;
        const char *value, *value64;
    } cases[] = {
        {5, 1, "F0 123456789 (-1)", "F0 1234567890"},
        {5, 2, "F0 300", "F0 300"},
        {12, 1, "M1 8", "M1 8"},
        {26, 1, "M2 30", "M2 30"},
        {3, 1, "D1 25 (1)", "D1 25 (1)"},
        {7, 1, "H2 7", "H6 7"},
        {11, -1, "L3 12", "L7 12"},
    };
    for (const auto& [type, block, value, value64] : cases) {
        EXPECT_EQ(values(machine, type, block, 5), (Texts{value}));
        EXPECT_EQ(values64(machine, type, block, 5), (Texts{value64}));
    }
    EXPECT_EQ(values(machine, -1, 1, 32'767).size(), simulator::PROGRAM_ADDRESSES.size());
    EXPECT_EQ(values(machine, -1, 1, 3), (Texts{"O0 0", "N0 0", "F0 123456789 (-1)"}));
    EXPECT_EQ(values(machine, 30, 1, 1, RC_NUMBER), Texts{});

    controller.set<u32>(MILL_BUFFER, 8 + 8 * VALUE_D, 'B');
    EXPECT_EQ(values(machine, 1, 1, 1), (Texts{"B1 25 (1)"}));
    controller.set<u32>(SECOND_LETTERS, 0, 'A');
    EXPECT_EQ(values(machine, 30, 1, 1), (Texts{"B65 25 (1)"}));
    EXPECT_EQ(values(machine, 1, 1, 1, RC_NUMBER), Texts{});
    controller.set<u8>(54, 61, 0);
    EXPECT_EQ(values(machine, 26, 1, 1, RC_NUMBER), Texts{});
}

TEST(CommandedValues, ThatStayInForce)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(MILL_BUFFER, 4, VALUE_D);
    controller.set<u32>(MILL_BUFFER, 8 + 8 * VALUE_D, 'B');
    controller.set<u32>(SECOND_LETTERS, 0, 'A');
    for (const auto& [address, value] :
         {std::pair("M", 3), std::pair("G", 1), std::pair("BA", 45), std::pair("M", 8), std::pair("S", 1200)})
        controller.keep_value({}, address, value);

    EXPECT_EQ(values(machine, -2, 1, 9), (Texts{"M1 3", "B65 45", "M2 8", "S0 1200"}));
    EXPECT_EQ(values(machine, -2, 1, 1), (Texts{"M1 3"}));
    EXPECT_EQ(values(machine, 112, 1, 9), (Texts{"M1 3"}));
    EXPECT_EQ(values(machine, 126, 1, 9), (Texts{"M2 8"}));
    EXPECT_EQ(values(machine, 130, 1, 9), (Texts{"B65 45"}));
    EXPECT_EQ(values(machine, 105, 1, 9), Texts{});
    EXPECT_EQ(values(machine, 131, 1, 9, RC_NUMBER), Texts{});
    EXPECT_EQ(values(machine, -2, 2, 9), Texts{});
}

TEST(CommandedValues, OfAxes)
{
    Machine machine;
    machine.controller.keep_value({}, "Z", -70.5, 1);
    machine.controller.keep_value({}, "X", 3'000'000'000);
    EXPECT_EQ(values(machine, -3, 1, 9), (Texts{"X1 300000000 (-1)", "Z3 -70 (1)"}));
    EXPECT_EQ(values(machine, -3, 1, 1).size(), 1u);
    EXPECT_EQ(values64(machine, 202, 1, 9), (Texts{"Z3 -70 (1)"}));
    EXPECT_EQ(values(machine, 201, 1, 9), Texts{}) << "Y is not programmed";
    EXPECT_EQ(values(machine, 203, 1, 9, RC_NUMBER), Texts{});
    EXPECT_EQ(values(machine, 232, 1, 9, RC_NUMBER), Texts{});
    EXPECT_EQ(values(machine, -3, 3, 9, RC_ATTRIBUTE), Texts{});
    EXPECT_EQ(values(machine, -3, 1, 0, RC_LENGTH), Texts{});
}

TEST(Repeats, AreCounted)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 handle = machine.handle();
    i32 count = 7, wanted = 7;
    EXPECT_EQ(cnc_rdrepeatval(handle, &count), RC_NO_OPTION);
    EXPECT_EQ(count, -1);
    controller.set<u32>(152, 0, 5);
    EXPECT_EQ(cnc_rdrepeatval(handle, &count), RC_NOT_AVAILABLE);
    controller.table(130);
    EXPECT_EQ(cnc_rdrepeatval(handle, &count), RC_OK);
    EXPECT_EQ(count, 5);

    controller.set_value({}, 'L', 0);
    controller.set<u32>(REPEATS, 0, 12);
    EXPECT_EQ(cnc_rdrepeatval_ext(handle, &count, &wanted), RC_OK);
    EXPECT_EQ(count, 5);
    EXPECT_EQ(wanted, 12);
    controller.set<i32>(152, 0, -1);
    EXPECT_EQ(cnc_rdrepeatval_ext(handle, &count, &wanted), RC_OK);
    EXPECT_EQ(wanted, -1);
}

TEST(Blocks, TellMoreAboutThemselves)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();

    i16 number = 7;
    EXPECT_EQ(cnc_rdcoordnum(h, &number), RC_NO_OPTION);
    controller.set<u16>(134, 0, 54);
    EXPECT_EQ(cnc_rdcoordnum(h, &number), RC_OK);
    EXPECT_EQ(number, 54);

    BlockStatusRecord status;
    controller.set<u32>(54, 28, 0x10, 0x20, 0x20);
    EXPECT_EQ(cnc_block_status(h, &status), RC_OK);
    EXPECT_EQ(status.prepared[0], 1);
    EXPECT_EQ(status.prepared[1], 1);
    EXPECT_EQ(status.prepared[2], 0);

    i32 first, second;
    EXPECT_EQ(cnc_rdhdnxt(h, &first, &second), RC_BUSY);
    controller.set<i32>(81, 0, 3, -4);
    EXPECT_EQ(cnc_rdhdnxt(h, &first, &second), RC_OK);
    EXPECT_EQ(first, 3);
    EXPECT_EQ(second, -4);
}

TEST(Blocks, TellTheirCannedCycle)
{
    constexpr u32 CYCLES = 271;
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    CannedCycleRecord cycle{.entries = {{.word = 7}}};
    EXPECT_EQ(cnc_cannedcycle(h, &cycle), RC_NO_OPTION);
    controller.table(CYCLES);
    EXPECT_EQ(cnc_cannedcycle(h, &cycle), RC_MODE);
    EXPECT_EQ(cycle.entries[0].word, 7);

    controller.set<u8>(CYCLES, 0, 1, 1); // the kernel writes
    EXPECT_EQ(cnc_cannedcycle(h, &cycle), RC_BUSY);
    controller.set<f64>(CYCLES, 8 + 3 * 16, 2.5);
    controller.set<i32>(CYCLES, 16 + 3 * 16, 3, 99);
    machine.at_next_sleep([&] { controller.set<u8>(CYCLES, 0, 2); });
    EXPECT_EQ(cnc_cannedcycle(h, &cycle), RC_OK);
    EXPECT_EQ(cycle.entries[3].value, 2.5);
    EXPECT_EQ(cycle.entries[3].word, 3);
    EXPECT_EQ(cycle.entries[3].reserved, 0);
}
