#include <kalep/pmc_signals.h>

#include <kalep/pmc.h>
#include <kalep/pmc_permissions.h>

#include "pmc/signals/addresses.h"
#include "pmc/signals/signals.h"

namespace kalep::test
{
namespace
{

// Bytes 0 to 127 of X and Y can be overridden.
struct PmcOverrides : PmcSignals {
    using enum simulator::Pmc::SignalPart;

    u8& part(u32 path, char letter, simulator::Pmc::SignalPart part, u32 byte)
    {
        return reinterpret_cast<u8&>(pmc.signals(path, letter, part)[byte]);
    }
    u32 task(u32 path)
    {
        u32 object = 0;
        EXPECT_EQ(pmc_select_pmc(handle, path), RC_OK);
        EXPECT_EQ(pmc_request_permission(handle, PMC_OVERRIDES, 12, &object), RC_OK);
        return object;
    }
};

TEST_F(PmcOverrides, KeepThePresentStateAtFirst)
{
    const u32 task1 = task(1), task0 = task(0), x = pmc_address(1, X, 10);
    part(1, 'X', MACHINE, 10) = 0b0101;
    EXPECT_EQ(pmc_set_override(handle, task1, x, 0b0011), RC_OK);
    EXPECT_EQ(part(1, 'X', FOLLOWS, 10), 0xFC);
    EXPECT_EQ(part(1, 'X', VALUES, 10), 0b0001);
    part(1, 'X', MACHINE, 10) = 0b1110;
    EXPECT_EQ(pmc_set_override(handle, task1, x, 0b0110), RC_OK);
    EXPECT_EQ(part(1, 'X', VALUES, 10), 0b0101) << "only the new bit";

    u8 masks[3] = {};
    EXPECT_EQ(pmc_get_override_status(handle, pmc_address(1, X, 9), 3, masks), RC_OK);
    EXPECT_EQ(std::to_array(masks), (std::array<u8, 3>{0, 0b0111, 0}));
    EXPECT_EQ(pmc_reset_override(handle, task1, x, 0b0100), RC_OK);
    EXPECT_EQ(part(1, 'X', FOLLOWS, 10), 0xFC);
    EXPECT_EQ(part(1, 'X', VALUES, 10), 0b0001);

    EXPECT_EQ(pmc_set_override(handle, task0, pmc_address(0, Y, 3), 1), RC_OK);
    EXPECT_EQ(pmc_reset_all_override(handle, task0), RC_OK);
    EXPECT_EQ(part(0, 'Y', FOLLOWS, 3), 0xFF);
    EXPECT_EQ(part(1, 'X', FOLLOWS, 10), 0xFC) << "of another path";
    EXPECT_EQ(pmc_reset_all_override(handle, task1), RC_PMC_CODE_19);
    for (const u32 object : {0u, task0}) {
        EXPECT_EQ(pmc_set_override(handle, object, x, 1), RC_PMC_CODE_19);
        EXPECT_EQ(pmc_reset_override(handle, object, x, 1), RC_PMC_CODE_19);
    }
}

TEST_F(PmcOverrides, AreOnlyForMachineSignals)
{
    const u32 object = task(0);
    const std::pair<u32, i16> cases[] = {{pmc_address(0, X, 127), RC_OK},
                                         {pmc_address(0, X, 128), RC_NUMBER},
                                         {pmc_address(0, Y, 200), RC_NUMBER},
                                         {pmc_address(0, R, 0), RC_ATTRIBUTE}};
    for (const auto& [address, result] : cases) {
        EXPECT_EQ(pmc_can_apply_override(handle, address), result);
        EXPECT_EQ(pmc_set_override(handle, object, address, 0), result);
    }
    EXPECT_EQ(pmc_can_apply_override(handle, pmc_address(2, X, 0)), RC_NOT_AVAILABLE);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(2, X, 0), 0), RC_PMC_CODE_19)
        << "has no task there";
    u8 bytes[] = {9, 9, 9, 9};
    part(0, 'X', FOLLOWS, 126) = 0x0F;
    EXPECT_EQ(pmc_get_override_status(handle, pmc_address(0, X, 126), 4, bytes), RC_NUMBER);
    EXPECT_EQ(std::to_array(bytes), (std::array<u8, 4>{0xF0, 0, 0, 0}));

    // Machine signals, and those of the PMC where there are none.
    part(0, 'X', MACHINE, 127) = 5;
    pmc.write<u8>(at(0, 'G', 1), 6, 7);
    EXPECT_EQ(pmc_read_machine_signal(handle, pmc_address(0, X, 127), 1, bytes), RC_OK);
    EXPECT_EQ(bytes[0], 5);
    EXPECT_EQ(pmc_read_machine_signal(handle, pmc_address(0, X, 127), 2, bytes), RC_NUMBER);
    EXPECT_EQ(pmc_read_machine_signal(handle, pmc_address(0, G, 1), 2, bytes), RC_OK);
    EXPECT_EQ(bytes[0] * 10 + bytes[1], 67);
    for (const u32 type : {G, X})
        EXPECT_EQ(pmc_read_machine_signal(handle, pmc_address(2, type, 1), 1, bytes), RC_NOT_AVAILABLE);
}

TEST_F(PmcOverrides, StandBetweenThePmcAndTheMachine)
{
    for (const char letter : {'X', 'Y'}) {
        part(0, letter, FOLLOWS, 10) = 0x0F;
        part(0, letter, VALUES, 10) = 0x33;
    }
    part(0, 'X', MACHINE, 10) = 0x55;
    pmc.write<u8>(at(0, 'Y', 10), 0x55);
    pmc.exchange_signals();
    EXPECT_EQ(pmc.read<u8>(at(0, 'X', 10)), 0x35);
    EXPECT_EQ(part(0, 'Y', MACHINE, 10), 0x35);
}

TEST_F(PmcOverrides, AreForced)
{
    part(0, 'X', FOLLOWS, 10) = part(0, 'Y', FOLLOWS, 10) = 0x0F;
    const auto bytes = [&](char letter) {
        const u8 signal = letter == 'X' ? part(0, 'X', MACHINE, 10) : pmc.read<u8>(at(0, 'Y', 10));
        return signal << 8 | part(0, letter, VALUES, 10);
    };
    for (const auto& [letter, type] : {std::pair('X', X), {'Y', Y}}) {
        SCOPED_TRACE(letter);
        EXPECT_EQ(pmc_force_status_byte(handle, pmc_address(0, type, 10), 0xA5), RC_OK);
        EXPECT_EQ(bytes(letter), 0x05A0);
        EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(0, type, 10, 2), 0), RC_OK);
        EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(0, type, 10, 4), 2), RC_OK);
        EXPECT_EQ(bytes(letter), 0x01B0);
    }
    EXPECT_EQ(pmc.read<u8>(at(0, 'X', 10)), 0) << "the PMC reads its inputs itself";
    EXPECT_EQ(part(0, 'Y', MACHINE, 10), 0);

    EXPECT_EQ(pmc_force_status_byte(handle, pmc_address(0, R, 1), 0xA5), RC_OK);
    EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(0, R, 1, 1), 1), RC_OK);
    EXPECT_EQ(pmc.read<u8>(at(0, 'R', 1)), 0xA7);
    EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(0, R, 1500, 1), 1), RC_NUMBER);
    EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(2, X, 1, 1), 1), RC_NOT_AVAILABLE);
}

TEST_F(PmcOverrides, LieInGroupsOf200Numbers)
{
    PmcPath& path = machine.record().pmc_node_area->paths[0];
    path.x_groups[5] = path.x_groups[0]; // X1000 to X1002 are the bytes of X0 to X2
    path.x_groups[5].size = 3;
    part(0, 'X', MACHINE, 2) = 0xFF;
    const u32 object = task(0);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(0, X, 1002), 0b0110), RC_OK);
    EXPECT_EQ(part(0, 'X', FOLLOWS, 2), 0b11111001);
    EXPECT_EQ(part(0, 'X', VALUES, 2), 0b0110);
    for (const u32 byte : {200, 999, 1003, 1200})
        EXPECT_EQ(pmc_can_apply_override(handle, pmc_address(0, X, byte)), RC_NUMBER) << byte;
}

TEST_F(PmcOverrides, AreResetAlsoWhereAGroupCannotBeReached)
{
    PmcPath& path = machine.record().pmc_node_area->paths[0];
    const u32 object = task(0);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(0, X, 10), 1), RC_OK);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(0, Y, 10), 1), RC_OK);
    path.x_groups[1] = {12, 12, 12, 8}; // outside of the shared memory
    EXPECT_EQ(pmc_reset_override(handle, object, pmc_address(0, X, 200), 1), RC_UNKNOWN);
    EXPECT_EQ(pmc_reset_all_override(handle, object), RC_UNKNOWN);
    EXPECT_EQ(part(0, 'X', FOLLOWS, 10), 0xFF);
    EXPECT_EQ(part(0, 'Y', FOLLOWS, 10), 0xFF);
}

TEST_F(PmcOverrides, MayNotExist)
{
    for (PmcPath& path : machine.record().pmc_node_area->paths)
        for (PmcIoGroup* groups : {path.x_groups, path.y_groups}) groups[0].size = 0;
    const u32 object = task(0), x = pmc_address(0, X, 10, 3);
    EXPECT_EQ(pmc_can_apply_override(handle, x), RC_NUMBER);
    EXPECT_EQ(pmc_set_override(handle, object, x, 1), RC_NUMBER);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(0, R, 0), 1), RC_NUMBER);
    EXPECT_EQ(pmc_reset_override(handle, object, x, 1), RC_NUMBER);
    EXPECT_EQ(pmc_reset_all_override(handle, object), RC_OK);
    EXPECT_EQ(pmc_force_status_bit(handle, x, 1), RC_OK);
    EXPECT_EQ(pmc.read<u8>(at(0, 'X', 10)), 8);
    u8 signal = 0;
    EXPECT_EQ(pmc_read_machine_signal(handle, x, 1, &signal), RC_OK);
    EXPECT_EQ(signal, 8);
}

} // namespace
} // namespace kalep::test
