#include <kalep/pmc.h>
#include <kalep/pmc_permissions.h>

#include <cstring>
#include <numeric>
#include <thread>

#include "core/pmc/permissions.h"
#include "pmc/signals/addresses.h"
#include "remote/pmc_client.h"
#include "remote/session.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

constexpr u16 SECOND_PMC = 0x200, ITS_THIRD_PROGRAM = SECOND_PMC + 6;

struct PmcsWithPrograms : testing::Test {
    Machine machine{{.pmc_paths = 2}};
    simulator::Pmc& pmc = machine.controller.pmc();

    PmcsWithPrograms()
    {
        pmc.paths[1].data_table_groups = 12;
        pmc.paths.push_back({.unit_type = 6}); // without signals
        pmc.programs = {{0, 0}, {0, 7}, {1, 0}, {1, 5}, {1, 6}, {1, 8}};
        pmc.publish();
    }
};

struct PmcCommands : WithPmcClient<PmcsWithPrograms> {
    u8* memory(u32 path, char letter, u32 byte = 0)
    {
        return reinterpret_cast<u8*>(pmc.memory(pmc.area(path, letter).address + byte, 8));
    }
    PmcHandleWorkArea& session() { return static_cast<EthWorkArea*>(client.area())->pmc; }
};

} // namespace

TEST_F(PmcCommands, WorkOnThePathOfTheRequest)
{
    const auto expect = [&](const Response& answer, const Bytes& data, i16 result = RC_OK) {
        EXPECT_EQ(answer.result, result);
        EXPECT_EQ(answer.data, data);
    };
    expect(ask(0x8012), dwords({0}));
    expect(ask(0x8012, {}, {}, SECOND_PMC), dwords({1}));
    expect(ask(0x805D, {}, {}, FIRST_PMC + 7), dwords({7}));
    expect(ask(0x8012, {}, {}, 0x900), {}, RC_NOT_AVAILABLE); // no such PMC
    expect(ask(0x804E), {}, RC_NOT_AVAILABLE);
    expect(ask(0x800F, {2}), dwords({1, 2}));
    expect(ask(0x800A), {}, RC_NO_OPTION);
}

TEST_F(PmcCommands, ReadAndWriteSignals)
{
    // A word and a half, of which the PMC has whole words only.
    for (u8 i = 0; i < 4; ++i) *memory(1, 'R', i) = i + 1;
    EXPECT_EQ(ask(0x8001, {0, 3, PMC_R, PMC_WORDS}, {}, SECOND_PMC).data, words({0x0201, 0x0403}));
    EXPECT_EQ(ask(0x8001, {0, 3, PMC_R, PMC_LONGS}, {}, SECOND_PMC).data, dwords({0x04030201}));
    EXPECT_EQ(ask(0x8002, {0, 3, PMC_R, PMC_WORDS}, words({0x1122, 0x3344})).result, RC_OK);
    EXPECT_EQ(*memory(0, 'R', 3), 0x33);

    const Response address = ask(0x803B, {}, text("R2"));
    ASSERT_EQ(address.result, RC_OK);
    const u32 r2 = static_cast<u32>(word_at(address.data, 0)) << 16 | word_at(address.data, 2);
    EXPECT_EQ(ask(0x8025, {r2}).data, words({0x3344}));
    EXPECT_EQ(ask(0x802D, {r2, 0x80}).data, (Bytes{0xC4}));
    EXPECT_EQ(ask(0x803C, {r2, 1, 4}).data, text("R0002") + Bytes{0});
    EXPECT_EQ(ask(0x801E, {r2 + (1 << 20)}).result, RC_OK);

    // Nothing is touched by a packet that has no room or no data.
    client.send(packet_of({{0x8001, 0, 8000, PMC_E, PMC_BYTES, {}, FIRST_PMC, PMC_REQUEST}}));
    EXPECT_EQ(client.detail, 1);
    client.send(packet_of({{0x804B, 1, 2, 0, 0, words({1}), FIRST_PMC, PMC_REQUEST}}));
    EXPECT_EQ(client.detail, 2);
    EXPECT_EQ(ask(0x8001, {10, 9, PMC_R, PMC_BYTES}).data, Bytes{});
}

// An ended thread has left a permission, which goes back with the next command to the PMC.
TEST_F(PmcCommands, SettleWhatOthersHaveLeftOnlyWithThePmc)
{
    const auto leave = [&] {
        std::thread([] {
            u16 other;
            u32 object;
            EXPECT_EQ(cnc_allclibhndl2(0, &other), RC_OK);
            EXPECT_EQ(pmc_request_permission(other, PMC_SYMBOLS, 5, &object), RC_OK);
        }).join();
        machine.posted();
    };
    leave();
    machine.expect(ask(0x802C, {4 << 20, 0}).result, ""); // a signal goes off
    machine.expect(ask(0x8050, {PMC_SYMBOLS, 5}, {0}).result, "PMC 11(0, 0, 0, 100); PMC 10(0, 5, 14)");
    leave();
    pmc.answer(0x0D, answer_of<u8>({1}));
    machine.expect(ask(0x8005, {1, 1}, words({0, 4, 4, 0})).result,
                   "PMC 11(0, 0, 0, 101); PMC 0D(0, 524300)");
}

TEST_F(PmcCommands, AnswerForLengthsThatCannotBe)
{
    constexpr u32 NEGATIVE = 0xFFFFFFFF;
    const struct {
        u16 command;
        std::initializer_list<u32> arguments;
        i16 result;
    } cases[] = {
        {0x8010, {1, NEGATIVE}, RC_DATA},         {0x8010, {0x7FFFFFFF, 2}, RC_DATA},
        {0x801B, {0, NEGATIVE}, RC_NUMBER},       {0x801C, {1, 0, 0, NEGATIVE}, RC_LENGTH},
        {0x801D, {1, 0, 0, NEGATIVE}, RC_LENGTH}, {0x8045, {0, 0, NEGATIVE}, RC_NUMBER},
        {0x8052, {NEGATIVE}, RC_NOT_AVAILABLE}, // nobody has started
        {0x8055, {NEGATIVE}, RC_NOT_AVAILABLE},   {0x8062, {NEGATIVE}, RC_NUMBER},
        {0x8063, {NEGATIVE}, RC_NUMBER},
    };
    for (const auto& [command, arguments, result] : cases)
        EXPECT_EQ(ask(command, arguments).result, result) << std::hex << command;
    EXPECT_EQ(ask(0x8066, {5, NEGATIVE}, Bytes(24)).result, RC_LENGTH);
    EXPECT_EQ(ask(0x8005, {0x80000000, 0x80000000}, Bytes(8)).result, RC_NUMBER);
}

TEST_F(PmcCommands, TakeNumbersOfTimersWith16Bits)
{
    constexpr u32 FIRST_TIMER = 0x10001;
    pmc.areas.push_back({.path = 1, .letter = 'T', .letter_start = 9000, .size = 500, .type = 21});
    pmc.publish();
    EXPECT_GT(client.open(), 0);
    EXPECT_EQ(ask(0x804B, {FIRST_TIMER, 5}, words({1, 2, 3, 4, 5}), SECOND_PMC).result, RC_OK);
    EXPECT_EQ(ask(0x804A, {FIRST_TIMER, 5}, {}, SECOND_PMC).data, words({1, 2, 3, 4, 5}));
}

TEST_F(PmcCommands, TellTheStateOfInstructions)
{
    pmc.answer(0x04, answer_of<u32>({7, 8, 9}));
    const auto question = [&](u32 item, const Bytes& sent, const Bytes& answer) {
        EXPECT_EQ(ask(0x8042, {item}, sent).data, answer);
        return pmc.posted.back().input;
    };
    const auto bytes_of = [](std::initializer_list<u32> values) {
        const auto bytes = std::as_bytes(std::span(values.begin(), values.size()));
        return std::vector(bytes.begin(), bytes.end());
    };
    EXPECT_EQ(question(54, dwords({1, 2, 3}), dwords({7, 8, 9})), bytes_of({1, 2, 3}));
    EXPECT_EQ(question(5, dwords({1, 2, 3}), dwords({7, 8})), bytes_of({1, 0, 0}));
    EXPECT_EQ(question(3, dwords({1, 2, 3}), dwords({7, 8, 9})), bytes_of({1, 0, 0}));
    EXPECT_EQ(question(24, dwords({1, 2, 3}), dwords({7, 8, 9})), bytes_of({1, 2, 0}));
    EXPECT_EQ(question(56, dwords({1, 2, 3}), dwords({7, 8})), bytes_of({1, 2, 0}));
    // What the server doesn't know travels as it is.
    EXPECT_EQ(question(7, {0, 0, 0, 5, 0, 6}, {7, 0, 0, 0, 8, 0, 0, 0, 9, 0, 0, 0}),
              bytes_of({0x05000000, 0x0600, 0}));
}

TEST_F(PmcCommands, CarryRecordsAndTexts)
{
    EXPECT_EQ(ask(0x8005, {1, 2}, words({0, 4, 1, 0, 4, 2, 0, 0})).result, RC_OK);
    EXPECT_EQ(ask(0x8004, {2, 2}).data, words({4, 2, 0, 0}));
    EXPECT_EQ(ask(0x8045, {0, 0, 2}).data, (Bytes{0, 1, 0, 4, 0, 0, 0, 0} + Bytes{0, 0, 0, 2, 0, 4, 0, 0}));
    EXPECT_EQ(ask(0x8006).data, dwords({2}));

    pmc.answer(0x2E, answer_of<char>({'O', 'F', 'F', 0, 'S', 'T', 'O', 'P', 0}));
    EXPECT_EQ(ask(0x8064, {0, 0, 3}).data, text("OFF", 255) + text("ST", 257));
    pmc.answer(0xCD, answer_of<char>({'O', 'F', 'F', 0, 'S', 'T', 'O', 'P', 0}));
    EXPECT_EQ(ask(0x8066, {5, 3}, Bytes(24)).data, text("OFF", 5) + text("ST", 3));
    EXPECT_EQ(ask(0x8010, {0x7FFFFFFF, 2}).result, RC_DATA); // there is no second number
    pmc.answer(0xBB, answer_of<char>({'C', 'H', 'A', 'I', 'N', 0}));
    EXPECT_EQ(ask(0x8062, {8}).data, text("CHAIN", 8));

    EXPECT_EQ(ask(0x8051).result, RC_OK);
    EXPECT_EQ(ask(0x8052, {10}).data, text("%\n"));
    EXPECT_EQ(ask(0x8053).result, RC_OK);
    EXPECT_EQ(ask(0x8054).result, RC_OK);
    const Bytes cut = text("%\n(PMC=,MS\nN600000 P1\n");
    EXPECT_EQ(ask(0x8055, {static_cast<u32>(cut.size())}, cut).result, RC_LENGTH); // only one line was taken
    EXPECT_EQ(ask(0x8056).result, RC_OK);
    EXPECT_EQ(ask(0x8054).result, RC_OK);
    EXPECT_EQ(ask(0x8055, {2}, cut).result, RC_OK);
    EXPECT_EQ(ask(0x8056).result, RC_OK);
}

TEST_F(PmcCommands, SelectPathsProgramsAndLanguages)
{
    expect(
        {
            {0x800D, {}, dwords({2})},
            {0x800E, {}, dwords({3})},
            {0x800F, {5}, dwords({1, 2, 6})},
            {0x8017, {2}, dwords({6})},
            {0x8018, {6}, dwords({2})},
            {0x805E, {}, dwords({4})},
            {0x805F, {3}, dwords({0, 5, 6})},
            {0x8013, {}, dwords({0})},
            {0x8014, {9}, {}},
            {0x8015, {}, dwords({9})},
        },
        SECOND_PMC);
    expect({{0x805C, {6}, {}}}, SECOND_PMC);
    EXPECT_EQ(session().program, 2);
    expect({{0x8011, {2}, {}}});
    EXPECT_EQ(session().path, 2);
    expect({{0x800C, {2}, {}}});
    EXPECT_EQ(session().path, 1);
}

TEST_F(PmcCommands, TellStatesVersionsAndTitles)
{
    pmc.answer(0x03, answer_of<u32>({0x01020304}));
    pmc.answer(0x18, answer_of<u8>({5}));
    Bytes types(80);
    std::iota(types.begin(), types.end(), u8{1});
    pmc.answer(0xAC, answer_of(types));
    const Bytes first_types = dwords({0x04030201, 0x08070605, 0x0C0B0A09, 0x100F0E0D});
    std::ranges::copy(first_types, types.begin());
    const SimulatorAddress title = pmc.item(pmc.program_directories[4], 2).address;
    std::ranges::copy(std::string_view("BUILDER"), reinterpret_cast<char*>(pmc.memory(title, 7)));
    pmc.write<u8>(title + 255, 7);
    const Bytes whole_title = text("BUILDER", 255) + Bytes{7};
    expect(
        {
            {0x8016, {}, text("KP10 0100   "), "PMC 01(1)"},
            {0x8019, {2}, dwords({0x01020304}), "PMC 03(2)"},
            {0x8028, {}, {5}, "PMC 18(1)"},
            {0x804C, {}, types, "PMC AC(131073)"},
            {0x800B, {}, whole_title},
            {0x8060, {}, whole_title},
        },
        ITS_THIRD_PROGRAM);
    EXPECT_EQ(ask(0x8008, {1, 2}).result, RC_NO_OPTION);
    EXPECT_EQ(ask(0x8009, {1}, {2}).result, RC_NO_OPTION);
}

TEST_F(PmcCommands, DivideDataTablesAndExtraRelays)
{
    // Their addresses, sizes, types and parameters; the PMC keeps them the other way round.
    const Bytes groups = words({0x0102, 0x0304, 1, 5, 0x0506, 0x0607, 2, 6});
    const Bytes stored = {5, 1, 4, 3, 2, 1, 0, 0, 6, 2, 7, 6, 6, 5, 0, 0};
    const struct {
        u16 write_count, read_count, write, read;
        u32 place; // of their control area
        u32 count, first;
    } tables[] = {{0x8007, 0x8006, 0x8005, 0x8004, 0, 4, 2}, {0x805A, 0x8059, 0x8058, 0x8057, 7, 5, 3}};
    for (const auto& [write_count, read_count, write, read, place, count, first] : tables) {
        expect(
            {
                {write_count, {count}, {}},
                {read_count, {}, dwords({count})},
                {write, {first, first + 1}, {}, "", groups},
                {read, {first, first + 1}, groups},
            },
            SECOND_PMC);
        const SimulatorAddress control = pmc.item(pmc.program_directories[2], place).address;
        const u8* const bytes =
            reinterpret_cast<u8*>(pmc.memory(control + 2 + 8 * (first - 1), stored.size()));
        EXPECT_EQ(Bytes(bytes, bytes + stored.size()), stored);
    }
}

TEST_F(PmcCommands, EditDataTablesThatTheirSessionHolds)
{
    pmc.answer(0x0C, {});
    const Bytes first = Bytes{5, 1} + words({0x0304, 0x0102, 0}),
                second = Bytes{6, 2} + words({0x0607, 0x0506, 0});
    expect({{0x8043, {}, dwords({12})}, {0x8007, {5}, {}}}, SECOND_PMC);
    constexpr u32 EDIT = 5, EDIT_WITH_OTHERS = 7;
    u32 object = 0;
    const auto request = [&](u32 kind, u32 code) {
        EXPECT_EQ(pmc_request_object(*session().record, kind, code, "", &object), RC_OK);
        return object;
    };
    while (request(PMC_SYMBOLS, EDIT_WITH_OTHERS) < 12) continue; // which could be the number of a group
    request(PMC_DATA_TABLE, EDIT);
    machine.posted();
    expect(
        {
            {0x8046, {object, 4}, {}},
            {0x8044, {object}, dwords({4})},
            {0x8047, {object, 3, 2, 1}, {}, "", first + second},
            {0x8044, {object}, dwords({6})},
            {0x8045, {object, 3, 2}, first + second},
            {0x8048, {object, 1, 3}, {}},
            {0x8045, {object, 1, 2}, second + Bytes(8)},
            {0x8049, {object}, {}, "PMC 0C(1, 101)"},
            {0x8050, {PMC_DATA_TABLE, EDIT, object}, {}, "PMC 10(1, 16, 14, 101) PASS 00", text("PASS")},
        },
        SECOND_PMC);
    EXPECT_EQ(ask(0x8044, {object + 1}, {}, SECOND_PMC).result, RC_PMC_CODE_19);
}

TEST_F(PmcCommands, ReadTextsOfThePmc)
{
    pmc.on(0x02, [](const simulator::Pmc::Posted& posted) {
        const u8 number = posted.command.params[1];
        return answer_of<u8>(
            {1, 0, static_cast<u8>(number == 3 ? 4 : 7), 0, 'A', 'L', static_cast<u8>('0' + number), 0});
    });
    pmc.answer(0x2E, answer_of<char>({'O', 'F', 'F', 0, 'S', 'T', 'O', 'P', 0}));
    pmc.answer(0xCD, answer_of<char>({'O', 'F', 'F', 0, 'S', 'T', 'O', 'P', 0}));
    pmc.answer(0xBB, answer_of<char>({'C', 'H', 'A', 'I', 'N', 0}));
    pmc.answer(0xD3, answer_of<char>({1, 2, 3, 4, 5, 6, 7, 8, 'M', 'E', 'S', 'S', 'A', 'G', 'E', 0}));
    const u32 address = pmc_address(1, 7, 20, 5); // R20.5
    const std::string of_symbol = "PMC 2E(1, " + std::to_string(address);
    const Bytes query = Bytes{1, 9} + words({0xFFFE}) + dwords({0x01020304}) + Bytes{3, 0, 0, 0} +
                        dwords({11}) + Bytes{12, 0, 0, 0} + dwords({13});
    expect({{0x8014, {9}, {}}}, SECOND_PMC);
    expect(
        {
            {0x8010,
             {3, 2},
             dwords({2, 7}) + text("AL3", 128) + text("AL4", 128),
             "PMC 02(1, 3, 9); PMC 02(1, 4, 9)"},
            {0x8062, {4}, text("CHA", 4), "PMC BB()"},
            {0x8063, {6}, text("MESSA", 6), "PMC D3(1, 0, -2147483648)"},
            {0x8064, {address, 3, 4}, text("OF", 255) + text("STO", 257), of_symbol + ")"},
            {0x8065, {address, 3, 4}, text("OF", 255) + text("STO", 257), of_symbol + ", 1)"},
            {0x8066,
             {3, 4},
             text("OF", 3) + text("STO", 4),
             "PMC CD(1, -2, 16909060, 3) 0B 00 00 00 0C 00 00 00 0D 00 00 00",
             query},
        },
        SECOND_PMC);

    const std::string long_symbol(300, 'A');
    pmc.answer(0x2E, answer_of(text(long_symbol, 301) + text("STOP", 5)));
    const Bytes both = text(long_symbol.substr(0, 254), 255) + text("STOP", 257);
    expect({{0x8064, {address}, both, of_symbol + ")"}}, SECOND_PMC);
}

TEST_F(PmcCommands, AreAlsoExecutedOneByOne)
{
    const Bytes packet = packet_of({{0x8012, 0, 0, 0, 0, {}, SECOND_PMC, 0}});
    Bytes answer(20);
    EXPECT_EQ(PmcProcessCB(client.area(), packet.data() + 2, answer.data(), 20), 0);
    EXPECT_EQ(answer, words({20, 0, SECOND_PMC, 0x8012, 0, 0, 0, 4}) + dwords({1}));
    EXPECT_EQ(PmcProcessCB(client.area(), packet.data() + 2, answer.data(), 19), 1);

    // More than a packet of requests has room for.
    const Bytes large = packet_of({{0x8001, 0, 7999, PMC_E, PMC_BYTES, {}, FIRST_PMC, 0}});
    *memory(0, 'E', 7990) = 5;
    answer.resize(8016);
    EXPECT_EQ(PmcProcessCB(client.area(), large.data() + 2, answer.data(), answer.size()), 0);
    EXPECT_EQ(answer[16 + 7990], 5);
    Request write{0x8002, 0, 1, PMC_E, PMC_BYTES, Bytes(20000, 6), FIRST_PMC, 0};
    EXPECT_EQ(PmcProcessCB(client.area(), packet_of({write}).data() + 2, answer.data(), 16), 0);
    EXPECT_EQ(*memory(0, 'E', 1), 6);
    client.close();
    EXPECT_EQ(PmcProcessCB(client.area(), large.data() + 2, answer.data(), answer.size()), RC_BAD_HANDLE);
}
