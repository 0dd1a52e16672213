#include <kalep/pmc.h>
#include <kalep/pmc_permissions.h>

#include <cstring>
#include <thread>

#include "client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

constexpr u16 PMC = 2;                       // the class of these requests
constexpr u16 FIRST = 0x100, SECOND = 0x200; // unit types in the upper byte, programs in the lower one

struct PmcCommands : testing::Test {
    Machine machine{{.pmc_paths = 2}};
    simulator::Pmc& pmc = machine.controller.pmc();
    Client client;

    PmcCommands()
    {
        pmc.programs = {{0, 0}, {0, 7}, {1, 0}};
        pmc.publish();
        EXPECT_GT(client.open(), 0);
    }

    Response ask(u16 command, std::initializer_list<u32> arguments = {}, const Bytes& data = {},
                 u16 path = FIRST)
    {
        u32 a[4] = {};
        std::ranges::copy(arguments, a);
        return client.ask({command, a[0], a[1], a[2], a[3], data, path, PMC});
    }
    u8* memory(u32 path, char letter, u32 byte = 0)
    {
        return reinterpret_cast<u8*>(pmc.memory(pmc.area(path, letter).address + byte, 8));
    }
};

} // namespace

TEST_F(PmcCommands, WorkOnThePathOfTheRequest)
{
    const auto expect = [&](const Response& answer, const Bytes& data, i16 result = RC_OK) {
        EXPECT_EQ(answer.result, result);
        EXPECT_EQ(answer.data, data);
    };
    expect(ask(0x8012), dwords({0}));
    expect(ask(0x8012, {}, {}, SECOND), dwords({1}));
    expect(ask(0x805D, {}, {}, FIRST + 7), dwords({7}));
    expect(ask(0x8012, {}, {}, 0x900), {}, RC_NOT_AVAILABLE); // no such PMC
    expect(ask(0x804E), {}, RC_NOT_AVAILABLE);
    expect(ask(0x800F, {2}), dwords({1, 2}));
    expect(ask(0x800A), {}, RC_NO_OPTION);
}

TEST_F(PmcCommands, ReadAndWriteSignals)
{
    // A word and a half, of which the PMC has whole words only.
    for (u8 i = 0; i < 4; ++i) *memory(1, 'R', i) = i + 1;
    EXPECT_EQ(ask(0x8001, {0, 3, PMC_R, PMC_WORDS}, {}, SECOND).data, words({0x0201, 0x0403}));
    EXPECT_EQ(ask(0x8001, {0, 3, PMC_R, PMC_LONGS}, {}, SECOND).data, dwords({0x04030201}));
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
    client.send(packet_of({{0x8001, 0, 8000, PMC_E, PMC_BYTES, {}, FIRST, PMC}}));
    EXPECT_EQ(client.detail, 1);
    client.send(packet_of({{0x804B, 1, 2, 0, 0, words({1}), FIRST, PMC}}));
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
    EXPECT_EQ(ask(0x804B, {FIRST_TIMER, 5}, words({1, 2, 3, 4, 5}), SECOND).result, RC_OK);
    EXPECT_EQ(ask(0x804A, {FIRST_TIMER, 5}, {}, SECOND).data, words({1, 2, 3, 4, 5}));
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

    pmc.answer(0x2E, answer_of<char>({'E', 'S', 'P', 0, 'S', 'T', 'O', 'P', 0}));
    EXPECT_EQ(ask(0x8064, {0, 0, 3}).data, text("ESP", 255) + text("ST", 257));
    pmc.answer(0xCD, answer_of<char>({'E', 'S', 'P', 0, 'S', 'T', 'O', 'P', 0}));
    EXPECT_EQ(ask(0x8066, {5, 3}, Bytes(24)).data, text("ESP", 5) + text("ST", 3));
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
}

TEST_F(PmcCommands, AreAlsoExecutedOneByOne)
{
    const Bytes packet = packet_of({{0x8012, 0, 0, 0, 0, {}, SECOND, 0}});
    Bytes answer(20);
    EXPECT_EQ(PmcProcessCB(client.area(), packet.data() + 2, answer.data(), 20), 0);
    EXPECT_EQ(answer, words({20, 0, SECOND, 0x8012, 0, 0, 0, 4}) + dwords({1}));
    EXPECT_EQ(PmcProcessCB(client.area(), packet.data() + 2, answer.data(), 19), 1);

    // More than a packet of requests has room for.
    const Bytes large = packet_of({{0x8001, 0, 7999, PMC_E, PMC_BYTES, {}, FIRST, 0}});
    *memory(0, 'E', 7990) = 5;
    answer.resize(8016);
    EXPECT_EQ(PmcProcessCB(client.area(), large.data() + 2, answer.data(), answer.size()), 0);
    EXPECT_EQ(answer[16 + 7990], 5);
    Request write{0x8002, 0, 1, PMC_E, PMC_BYTES, Bytes(20000, 6), FIRST, 0};
    EXPECT_EQ(PmcProcessCB(client.area(), packet_of({write}).data() + 2, answer.data(), 16), 0);
    EXPECT_EQ(*memory(0, 'E', 1), 6);
    client.close();
    EXPECT_EQ(PmcProcessCB(client.area(), large.data() + 2, answer.data(), answer.size()), RC_BAD_HANDLE);
}
