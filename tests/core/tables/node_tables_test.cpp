#include "core/tables/node_tables.h"

#include <string_view>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(NodeTables, TheKindsOfSystemAndMachine)
{
    Machine machine;
    HandleRecord& record = machine.record();
    u8 kind = 7;
    EXPECT_EQ(read_machine_kind(record, kind), TABLE_ABSENT);
    EXPECT_EQ(kind, 7);

    const struct {
        u32 code;
        u8 system, machine;
    } cases[] = {{0, 2, 2}, {1, 1, 1}, {2, 3, 3}, {3, 2, 2}, {10, 2, 4}, {11, 2, 5}, {12, 2, 6}, {13, 2, 2}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.code);
        machine.controller.set<u32>(0, 0, expected.code);
        machine.controller.set<u32>(236, 0, expected.code);
        SystemHeader header;
        EXPECT_EQ(read_system_header(record, header), 0);
        EXPECT_EQ(header.kind, expected.system);
        EXPECT_EQ(std::string_view(header.series, 4), "KA10");
        EXPECT_EQ(std::string_view(header.version, 4), "0100");
        EXPECT_EQ(std::string_view(header.model_code, 2), "K3");
        EXPECT_EQ(read_machine_kind(record, kind), 0);
        EXPECT_EQ(kind, expected.machine);
    }
}

TEST(NodeTables, TheSystemConfigurationMayBeAbsent)
{
    Machine machine;
    machine.controller.remove_table(153);
    HandleRecord& record = machine.record();
    u16 state = 7;
    EXPECT_EQ(read_transfer_mode(record), 0);
    EXPECT_FALSE(has_double_positions(record));
    EXPECT_EQ(read_dtsv_state(record, state), TABLE_ABSENT);

    machine.controller.set<u16>(153, 0, 2, -1);
    machine.controller.set<u8>(153, 4, 4, 2, 6, 7);
    EXPECT_EQ(read_transfer_mode(record), 2);
    EXPECT_EQ(read_addinfo_high(record), 4);
    EXPECT_EQ(read_sysconfig_byte6(record), 6);
    EXPECT_EQ(read_sysconfig_byte7(record), 7);
    EXPECT_FALSE(has_double_positions(record));
    EXPECT_TRUE(corrects_tenfold_units(record));
    EXPECT_EQ(read_dtsv_state(record, state), TABLE_ABSENT);
    EXPECT_EQ(state, 7);
    machine.controller.set<u16>(153, 2, 3);
    EXPECT_EQ(read_dtsv_state(record, state), 0);
    EXPECT_EQ(state, 3);

    machine.controller.set<u8>(306, 0, 5);
    EXPECT_EQ(read_zofs_option_byte(record), 5);
}

TEST(NodeTables, CapabilitiesAreAdded)
{
    Machine machine;
    u32 bits = 8;
    EXPECT_EQ(read_capability_bits(machine.record(), bits), TABLE_ABSENT);
    EXPECT_EQ(bits, 8u);
    machine.controller.set<u32>(250, 0, 0xFFFFFFFF);
    EXPECT_EQ(read_capability_bits(machine.record(), bits), 0);
    EXPECT_EQ(bits, 0xFF007FFFu);
}

TEST(NodeTables, AtMostTenMacrosAreMapped)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(298, 0, 25, 100, 500, 501);
    machine.controller.set<f64>(299, 8 * (2 + 10), 1.5);
    u32 count, numbers[3];
    f64 value;
    EXPECT_EQ(read_mapped_macro_count(record, count), 0);
    EXPECT_EQ(count, 10u);
    EXPECT_EQ(read_mapped_macro_numbers(record, numbers), 0);
    EXPECT_EQ(numbers[0], 100u);
    EXPECT_EQ(numbers[2], 501u);
    EXPECT_EQ(read_mapped_macro_value(record, 1, 2, value), 0);
    EXPECT_EQ(value, 1.5);
}

TEST(NodeTables, TheClockStandsWhereItsTableSays)
{
    Machine machine;
    machine.controller.remove_table(70);
    HandleRecord& record = machine.record();
    u32 date[3] = {1, 2, 3}, time[3];
    EXPECT_EQ(read_cnc_date(record, date), TABLE_ABSENT);
    EXPECT_EQ(read_cnc_time(record, time), TABLE_ABSENT);
    EXPECT_EQ(date[0], 1u);

    const CncAddress bias = machine.controller.table(71, 100);
    machine.controller.set<u32>(70, 4, 0, 4, 8, 10, 14, 20, bias);
    machine.controller.write<i16>(bias, 25, 0, 12, 0, 31, 23, 0, 59, 0, 0, 58);
    EXPECT_EQ(read_cnc_date(record, date), 0);
    EXPECT_EQ(read_cnc_time(record, time), 0);
    EXPECT_EQ(std::vector(date, date + 3), (std::vector<u32>{2025, 12, 31}));
    EXPECT_EQ(std::vector(time, time + 3), (std::vector<u32>{23, 59, 58}));
}

TEST(NodeTables, ThereAreTwoAnalogInputs)
{
    Machine machine;
    machine.controller.set<u32>(23, 0, 10, 0xFFFF0014, 30);
    u16 value;
    EXPECT_EQ(read_analog_input(machine.record(), 1, value), 0);
    EXPECT_EQ(value, 20);
    EXPECT_EQ(read_analog_input(machine.record(), 2, value), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(value, 20);
}

} // namespace

} // namespace kalep
