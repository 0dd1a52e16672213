#include <gtest/gtest.h>

#include <kalep/machine_manager.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

constexpr u32 MACHINE_MANAGER = 97; // symbol
constexpr u32 TRANSFER_MODE = 153;

TEST(MachineManager, SendsWhatItsUnitsAreTold)
{
    Machine machine;
    machine.controller.answer_unknown({});
    const u16 h = machine.handle();
    const u32 words[] = {7, 8};
    i32 values[9];
    u32 channel;
    MachineManagerSystemData system;
    MachineManagerParamEntry entries[20], entry{0x01020304, 5, 6, 7};
    machine.expect(cnc_kmminit(h, 3, values), "20C4(3)");
    machine.expect(cnc_kmmsysdt(h, 2, -5, &system), "20C5(2, -5)");
    machine.expect(cnc_kmmgetstart(h, 1, 4, 5, words), "20C6(1, 4, 5) 7 8", "2*u32"_record);
    machine.expect(cnc_kmmgetend(h, 1, 4, 5), "20C7(1, 4, 5)");
    machine.expect(cnc_kmmprmpage(h, 0, 4, 5, 3, entries), "20C8(0, 4, 5) 00 00 00");
    machine.expect(cnc_kmmprmpage(h, 0, 4, 5, 0, entries), "20C8(0, 4, 5)");
    machine.expect(cnc_kmmprmpage(h, 0, 4, 5, 21, entries), "", RC_LENGTH);
    machine.expect(cnc_wrkmmprm(h, 3, 4, 5, &entry), "20C9(3, 4, 5) 04 03 02 01 05 00 06 07");
    machine.expect(cnc_kmmiochanl(h, &channel), "20E3() 00 00 00 00");
}

TEST(MachineManager, HasFourUnits)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.set<u32>(MACHINE_MANAGER, 0, 5);
    const u32 words[2] = {};
    i32 values[9];
    u32 state;
    MachineManagerSystemData system;
    MachineManagerRecord data;
    MachineManagerParamEntry entry;
    for (const i32 unit : {-1, 4}) {
        const MachineManagerTransferBlock block{unit};
        const i16 results[] = {
            cnc_kmminit(h, unit, values),
            cnc_kmmchkalm(h, unit, &state),
            cnc_kmmsysdt(h, unit, 0, &system),
            cnc_kmmgetstart(h, unit, 0, 0, words),
            cnc_kmmget(h, unit, 0, 0, &data),
            cnc_kmmgetend(h, unit, 0, 0),
            cnc_kmmprmpage(h, unit, 0, 0, 1, &entry),
            cnc_wrkmmprm(h, unit, 0, 0, &entry),
            cnc_rdkmmprmtp(h, &block),
            cnc_wrkmmprmtp(h, &block),
        };
        for (const i16 result : results) EXPECT_EQ(result, RC_NUMBER);
    }
    EXPECT_EQ(machine.posted(), "");
}

TEST(MachineManager, HandsOutTheValuesThatCame)
{
    Machine machine;
    const u16 h = machine.handle();
    const struct {
        std::vector<i32> answer, expected;
    } cases[] = {
        {{2, 11, 12, 13}, {2, 11, 12, 99}},
        {{0, 11}, {0, 99}},
        {{-1, 11}, {-1, 99}},
        {{3, 11, 12}, {2, 11, 12, 99}},
        {{9, 1, 2, 3, 4, 5, 6, 7, 8, 9}, {8, 1, 2, 3, 4, 5, 6, 7, 8, 99}},
        {{}, {0, 99}},
    };
    for (const auto& [answer, expected] : cases) {
        std::vector<i32> values(10, 99);
        machine.controller.answer(0x20C4, answer_of(answer, DATA_BYTES));
        EXPECT_EQ(cnc_kmminit(h, 0, values.data()), RC_OK);
        values.resize(expected.size());
        EXPECT_EQ(values, expected);
    }
}

TEST(MachineManager, AnswersFillOnlyTheirFields)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u8> bytes(200);
    for (u32 i = 0; i < bytes.size(); ++i) bytes[i] = i + 1;
    for (const u16 command : {0x20C5, 0x20C8, 0x20C9, 0x20E3})
        machine.controller.answer(command, answer_of(bytes));

    MachineManagerSystemData system{{99, 99, 99, 99}, {}};
    EXPECT_EQ(cnc_kmmsysdt(h, 0, 0, &system), RC_OK);
    EXPECT_EQ(system.reserved[3], 99);
    EXPECT_EQ(system.data[0], 5);
    EXPECT_EQ(system.data[7], 12);

    MachineManagerParamEntry entries[3] = {{}, {}, {99}};
    EXPECT_EQ(cnc_kmmprmpage(h, 0, 0, 0, 2, entries), RC_OK);
    EXPECT_EQ(entries[1].field2, 0x0E0D);
    EXPECT_EQ(entries[1].field4, 16);
    EXPECT_EQ(entries[2].field1, 99u);
    EXPECT_EQ(cnc_wrkmmprm(h, 0, 0, 0, &entries[2]), RC_OK);
    EXPECT_EQ(entries[2].field1, 0x04030201u);
    u32 channel;
    EXPECT_EQ(cnc_kmmiochanl(h, &channel), RC_OK);
    EXPECT_EQ(channel, 0x04030201u);

    machine.controller.answer(0x20C9, {}); // says nothing about the entry
    EXPECT_EQ(cnc_wrkmmprm(h, 0, 0, 0, &entries[2]), RC_OK);
    EXPECT_EQ(entries[2].field1, 0x04030201u);
}

TEST(MachineManager, ShowsItsDataByKind)
{
    Machine machine;
    const u16 h = machine.handle();
    u32 state;
    MachineManagerRecord data{};
    EXPECT_EQ(cnc_kmmchkalm(h, 0, &state), RC_UNKNOWN);
    EXPECT_EQ(cnc_kmmget(h, 0, 0, 0, &data), RC_UNKNOWN);
    for (u32 i = 0; i < 95; ++i) machine.controller.set<u32>(MACHINE_MANAGER, 4 * i, 100 + i);
    EXPECT_EQ(cnc_kmmchkalm(h, 0, &state), RC_OK);
    EXPECT_EQ(state, 100u);
    for (const i32 kind : {5, -1}) {
        data = {{99, 99}};
        EXPECT_EQ(cnc_kmmget(h, 0, 0, kind, &data), RC_OK);
        EXPECT_EQ(data.values[1], 194u);
        EXPECT_EQ(data.values01[1], 99u);
    }
    EXPECT_EQ(cnc_kmmget(h, 0, 0, 2, &data), RC_OK);
    EXPECT_EQ(data.values2a[0], 103u);
    EXPECT_EQ(data.values2b[19], 142u);
    EXPECT_EQ(data.values2d[0], 153);
    EXPECT_EQ(data.values01[1], 99u);
    EXPECT_EQ(cnc_kmmget(h, 0, 0, 3, &data), RC_OK);
    EXPECT_EQ(data.values3a[0], 163);
    EXPECT_EQ(data.values3b[0], 173);
}

TEST(MachineManager, TransfersParametersAsTheControllerCan)
{
    Machine machine;
    machine.controller.answer_unknown({});
    const u16 h = machine.handle();
    MachineManagerTransferBlock block{.unit = 2, .value = 7};
    std::ranges::fill(block.data, 5);
    const std::string sent = " 2 7 5*130 0*6";
    constexpr RecordLayout BLOCK = "2*u32 136*u8"_record;
    machine.controller.set<u16>(TRANSFER_MODE, 0, 0);
    machine.expect(cnc_rdkmmprmtp(h, &block), "20CA()" + sent, BLOCK);
    machine.expect(cnc_wrkmmprmtp(h, &block), "20CB()" + sent, BLOCK);
    machine.controller.set<u16>(TRANSFER_MODE, 0, 1);
    machine.expect(cnc_rdkmmprmtp(h, &block), "302B()" + sent, BLOCK);
    machine.expect(cnc_wrkmmprmtp(h, &block), "302C()" + sent, BLOCK);
}

} // namespace
