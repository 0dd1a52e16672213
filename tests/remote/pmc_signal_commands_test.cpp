#include "pmc/signals/addresses.h"
#include "pmc/signals/signals.h"
#include "remote/pmc_client.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

constexpr u16 SECOND_PMC = SAFETY_PMC << 8;

struct PmcSignalCommands : WithPmcClient<PmcSignals> {
    std::span<u8> memory(u32 path, char letter, u32 byte, u32 bytes) const
    {
        return {reinterpret_cast<u8*>(pmc.memory(at(path, letter, byte), bytes)), bytes};
    }
};

} // namespace

// By both names of a byte: one tells its path, the other is looked up on that of the request.
TEST_F(PmcSignalCommands, ReachValuesOfEveryWidth)
{
    const Bytes before = {9, 0x3C, 0x62, 0x53, 0x44, 8};
    constexpr u32 VALUE = 0x17263596;
    const struct {
        u16 command, vio_command;
        u32 value;
        Bytes answer, after;
    } cases[] = {
        {0x8024, 0x8030, 0, {0x44, 0x53, 0x62, 0x3C}, before},
        {0x8025, 0x8031, 0, {0x62, 0x3C}, before},
        {0x8026, 0x8032, 0, {0x3C}, before},
        {0x8027, 0x8033, 0, {1}, before},
        {0x8029, 0x8034, VALUE, {}, {9, 0x96, 0x35, 0x26, 0x17, 8}},
        {0x802A, 0x8035, VALUE, {}, {9, 0x96, 0x35, 0x53, 0x44, 8}},
        {0x802B, 0x8036, VALUE, {}, {9, 0x96, 0x62, 0x53, 0x44, 8}},
        {0x802C, 0x8037, 0, {}, {9, 0x1C, 0x62, 0x53, 0x44, 8}},
        {0x802D, 0x8038, VALUE, {0xBE}, {9, 0xBE, 0x62, 0x53, 0x44, 8}},
        {0x802E, 0x8039, VALUE, {0x14}, {9, 0x14, 0x62, 0x53, 0x44, 8}},
        {0x802F, 0x803A, VALUE, {0xAA}, {9, 0xAA, 0x62, 0x53, 0x44, 8}},
    };
    const std::span d3 = memory(1, 'D', 3, before.size());
    for (const auto& [command, vio_command, value, answer, after] : cases) {
        std::ranges::copy(before, d3.begin());
        expect({{command, {pmc_address(1, D, 4, 5), value}, answer}});
        EXPECT_EQ(Bytes(d3.begin(), d3.end()), after) << std::hex << command;
        std::ranges::copy(before, d3.begin());
        expect({{vio_command, {pmc_address(0, D, 9, 5), value}, answer}}, SECOND_PMC);
        EXPECT_EQ(Bytes(d3.begin(), d3.end()), after) << std::hex << vio_command;
    }
}

TEST_F(PmcSignalCommands, MoveRangesOfEveryType)
{
    const Bytes sent = {1, 2, 3, 4, 5, 6, 7, 8};
    const struct {
        u16 type;
        Bytes stored;
    } cases[] = {
        {PMC_BYTES, sent},
        {PMC_WORDS, {2, 1, 4, 3, 6, 5, 8, 7}},
        {PMC_LONGS, {4, 3, 2, 1, 8, 7, 6, 5}},
        {PMC_REALS, {4, 3, 2, 1, 8, 7, 6, 5}},
        {PMC_DOUBLES, {8, 7, 6, 5, 4, 3, 2, 1}},
    };
    give_attribute('D', PMC_PROTECTED); // which doesn't count here
    const std::span d9 = memory(0, 'D', 9, 10);
    for (const auto& [type, stored] : cases)
        for (const u16 write : {0x8002, 0x8061}) {
            std::ranges::fill(d9, 99);
            expect({{write, {10, 17, PMC_D, type}, {}, "", sent}, {0x8001, {10, 17, PMC_D, type}, sent}});
            EXPECT_EQ(Bytes(d9.begin(), d9.end()), Bytes{99} + stored + Bytes{99}) << type;
        }
}

TEST_F(PmcSignalCommands, TellWhichAreasThereAre)
{
    give_attribute('T', PMC_HIDDEN);
    give_attribute('E', PMC_PROTECTED | PMC_WRITE_RANGES2);
    const Bytes timers = words({'T', 0x20}) + dwords({0, 79}),
                more_timers = words({'T', 0x20}) + dwords({9000, 9499});
    expect({
        {0x8003, {PMC_T}, dwords({2}) + timers + more_timers + Bytes(62 * 12)},
        {0x801A, {}, dwords({14})},
        {0x801B, {10, 2}, words({'E', 0x180}) + dwords({0, 8000}) + words({'T', 0x20}) + dwords({9000, 500})},
    });
    const struct {
        u16 command, refused;
    } tests[] = {{0x801E, 0}, {0x801F, PMC_PROTECTED}, {0x8020, PMC_WHOLE_BYTES}, {0x8021, PMC_HIDDEN}};
    for (const u16 attribute : {PMC_PROTECTED, PMC_WHOLE_BYTES, PMC_HIDDEN, PMC_FB_INSTANCES}) {
        give_attribute('R', attribute);
        for (const auto& [command, refused] : tests) {
            EXPECT_EQ(ask(command, {pmc_address(0, R, 5)}).result,
                      attribute == refused ? RC_ATTRIBUTE : RC_OK)
                << std::hex << command << ' ' << attribute;
            EXPECT_EQ(ask(command, {pmc_address(1, R, 5)}).result, RC_OK);
            EXPECT_EQ(ask(command, {pmc_address(0, R, 1500)}).result, RC_NUMBER);
        }
    }
}

TEST_F(PmcSignalCommands, ReachThoseOfTheCnc)
{
    const SimulatorAddress tables = pmc.item(pmc.node_directory, 3).address; // two of each path
    const SimulatorAddress into = pmc.item(tables, 2).address, out_of = pmc.item(tables, 3).address;
    pmc.write<u8>(out_of + 50, 1, 2, 3, 4);
    expect({{0x801C, {2, 1, 50, 4}, {1, 2, 3, 4}}, {0x801D, {2, 0, 7, 3}, {}, "", {5, 6, 7}}});
    EXPECT_EQ(pmc.read<u32>(into + 7), 0x070605u);
}

TEST_F(PmcSignalCommands, ConvertAddresses)
{
    const u32 d = pmc_address(1, D, 10, 3), vio_d = pmc_address(0, D, 15, 3);
    const u32 x = pmc_address(1, X, 10, 3), twin = pmc_address(1, V, 10, 3);
    constexpr u32 VIO_V = 22;
    const u32 vio_x = pmc_address(0, X, 10, 3), vio_twin = pmc_address(0, VIO_V, 10, 3);
    pmc.answer(0x9A, answer_of<u32>({0, pmc_address(1, R, 10, 3), 4, 0}));
    expect({
        {0x8022, {d}, dwords({vio_d, 1})},
        {0x8023, {vio_d, 1}, dwords({d})},
        {0x803E, {x}, dwords({twin})},
        {0x803F, {twin}, dwords({x})},
        {0x803B, {}, dwords({pmc_address(0, D, 10)}) + Bytes{1}, "PMC 39() D10 00", text("D10")},
        {0x803C, {d, 1, 4, 2}, text("S:D0010", 8)},
        {0x803C, {d, 0, 4, 1}, text("S:D0010.3", 10)},
        {0x803D, {vio_d, 1, 0, 4}, text("S:D0010.3", 10), "", dwords({2})},
        {0x803D, {vio_d, 0, 1, 4}, text("D0010", 6), "", dwords({2})},
        {0x805B,
         {},
         words({SAFETY_PMC, PMC_R}) + dwords({10}) + words({3, PMC_LONGS}),
         "PMC 9A() SYMBOL",
         text("SYMBOL")},
    });
    expect({{0x8040, {vio_x}, dwords({vio_twin})}, {0x8041, {vio_twin}, dwords({vio_x})}}, SECOND_PMC);
}
