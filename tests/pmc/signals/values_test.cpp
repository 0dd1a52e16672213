#include <kalep/pmc_signals.h>

#include <limits>
#include <thread>

#include <kalep/pmc.h>
#include <kalep/pmc_permissions.h>

#include "pmc/signals/addresses.h"
#include "pmc/signals/signals.h"

namespace kalep::test
{
namespace
{

TEST_F(PmcSignals, HaveValuesOfEveryWidth)
{
    pmc.write<u32>(at(0, 'D', 4), 0x87654321);
    const u32 d = pmc_address(0, D, 4, 5), vio = pmc_address(0, D, 9, 5);
    for (const bool by_type : {false, true}) {
        SCOPED_TRACE(by_type);
        const u32 address = by_type ? vio : d;
        u32 value32;
        u16 value16;
        u8 value8, bit;
        EXPECT_EQ(
            (by_type ? pmc_read_vio_address_uint32 : pmc_read_pmc_address_uint32)(handle, address, &value32),
            0);
        EXPECT_EQ(
            (by_type ? pmc_read_vio_address_uint16 : pmc_read_pmc_address_uint16)(handle, address, &value16),
            0);
        EXPECT_EQ(
            (by_type ? pmc_read_vio_address_uint8 : pmc_read_pmc_address_uint8)(handle, address, &value8), 0);
        EXPECT_EQ((by_type ? pmc_read_vio_address_bit : pmc_read_pmc_address_bit)(handle, address, &bit), 0);
        EXPECT_EQ(value32, 0x87654321);
        EXPECT_EQ(value16, 0x4321);
        EXPECT_EQ(value8, 0x21);
        EXPECT_EQ(bit, 1);
    }
    const auto written = [&](i16 result) {
        EXPECT_EQ(result, RC_OK);
        return std::exchange(*reinterpret_cast<u32*>(pmc.memory(at(0, 'D', 4), 4)), 0xFFFFFFFF);
    };
    written(RC_OK);
    give_attribute('D', PMC_PROTECTED); // which doesn't count here
    EXPECT_EQ(written(pmc_write_pmc_address_uint32(handle, d, 5)), 5u);
    EXPECT_EQ(written(pmc_write_pmc_address_uint16(handle, d, 5)), 0xFFFF0005);
    EXPECT_EQ(written(pmc_write_pmc_address_uint8(handle, d, 5)), 0xFFFFFF05);
    EXPECT_EQ(written(pmc_write_pmc_address_bit(handle, d, 0)), 0xFFFFFFDF);
    EXPECT_EQ(written(pmc_write_vio_address_uint32(handle, vio, 5)), 5u);
    EXPECT_EQ(written(pmc_write_vio_address_uint16(handle, vio, 5)), 0xFFFF0005);
    EXPECT_EQ(written(pmc_write_vio_address_uint8(handle, vio, 5)), 0xFFFFFF05);
    EXPECT_EQ(written(pmc_write_vio_address_bit(handle, vio, 0)), 0xFFFFFFDF);

    u32 value32 = 7;
    u8 value8 = 7;
    EXPECT_EQ(pmc_read_pmc_address_uint32(handle, pmc_address(0, D, 2998), &value32), RC_NUMBER);
    EXPECT_EQ(pmc_write_pmc_address_uint32(handle, pmc_address(0, D, 2998), 1), RC_NUMBER);
    EXPECT_EQ(value32, 7u);
    EXPECT_EQ(pmc_read_pmc_address_uint8(handle, pmc_address(0, D, 2999), &value8), RC_OK);
    EXPECT_EQ(pmc_read_vio_address_uint8(handle, pmc_address(0, D, 4), &value8), RC_NUMBER);
    machine.record().pmc_handle_area->path = 2;
    EXPECT_EQ(pmc_read_pmc_address_uint8(handle, d, &value8), RC_NOT_AVAILABLE);
}

TEST_F(PmcSignals, AreCombinedWithMasks)
{
    const u32 d = pmc_address(0, D, 4), vio = pmc_address(0, D, 9);
    const struct {
        i16(KALEP_CALL* combine)(u16 handle, u32 address, u8 mask, u8* value);
        u32 address;
        u8 wanted;
    } cases[] = {
        {pmc_logical_or_pmc_address_uint8, d, 0xFC},  {pmc_logical_or_vio_address_uint8, vio, 0xFC},
        {pmc_logical_and_pmc_address_uint8, d, 0x30}, {pmc_logical_and_vio_address_uint8, vio, 0x30},
        {pmc_logical_xor_pmc_address_uint8, d, 0xCC}, {pmc_logical_xor_vio_address_uint8, vio, 0xCC},
    };
    for (const auto& [combine, address, wanted] : cases) {
        pmc.write<u8>(at(0, 'D', 4), 0x3C);
        u8 value = 0;
        EXPECT_EQ(combine(handle, address, 0xF0, &value), RC_OK);
        EXPECT_EQ(value, wanted);
        EXPECT_EQ(pmc.read<u8>(at(0, 'D', 4)), wanted);
    }
}

TEST_F(PmcSignals, CanBeReals)
{
    const u32 d = pmc_address(0, D, 4);
    f64 value = 0;
    const auto stored = [&](f64 written) {
        EXPECT_EQ(pmc_write_pmc_address_real32(handle, d, written), RC_OK);
        return pmc.read<u32>(at(0, 'D', 4));
    };
    EXPECT_EQ(stored(-1.5), 0xBFC00000);
    EXPECT_EQ(pmc_read_pmc_address_real32(handle, d, &value), RC_OK);
    EXPECT_EQ(value, -1.5);
    EXPECT_EQ(stored(1e39), 0x7F800000u);
    EXPECT_EQ(stored(-3.4028235e38), 0xFF800000); // rounds to the largest float, yet is above it
    EXPECT_EQ(stored(3.4028234663852886e38), 0x7F7FFFFFu);
    EXPECT_EQ(stored(std::numeric_limits<f64>::quiet_NaN()), 0x7FC00000u);
    for (const u32 bits : {0x7F800001u, 0xFFC12345u, 0x7FFFFFFFu, 0xFF800000u, 0x80000000u, 0x00000001u}) {
        pmc.write<u32>(at(0, 'D', 4), bits);
        EXPECT_EQ(pmc_read_pmc_address_real32(handle, d, &value), RC_OK);
        EXPECT_EQ(stored(value), bits);
    }
    EXPECT_EQ(pmc_write_pmc_address_real64(handle, d, 1e39), RC_OK);
    EXPECT_EQ(pmc_read_pmc_address_real64(handle, d, &value), RC_OK);
    EXPECT_EQ(value, 1e39);
    EXPECT_EQ(pmc.read<double>(at(0, 'D', 4)), 1e39);
}

TEST_F(PmcSignals, WaitForNobody)
{
    std::thread([] { // ends with a permission, which goes back with the next command
        u16 other;
        u32 object;
        EXPECT_EQ(cnc_allclibhndl2(0, &other), RC_OK);
        EXPECT_EQ(pmc_request_permission(other, PMC_SYMBOLS, 5, &object), RC_OK);
    })
        .join();
    machine.posted();
    const u32 x = pmc_address(0, X, 10);
    PmcRangeRecord range{};
    u8 value;
    machine.expect(pmc_select_pmc(handle, 0), "");
    machine.expect(pmc_write_pmc_address_bit(handle, x, 0), "");
    machine.expect(pmc_read_pmc_address_uint8(handle, x, &value), "");
    machine.expect(pmc_force_status_bit(handle, x, 0), "");
    machine.expect(pmc_rdpmcrng(handle, PMC_X, PMC_BYTES, 10, 10, sizeof range, &range), "");
    machine.expect(pmc_is_writable_pmc_address(handle, x), "");
    machine.expect(pmc_check_permission(handle, PMC_SYMBOLS, 5, 0), "PMC 11(0, 0, 0, 100); PMC 10(0, 5, 14)");
}

TEST_F(PmcSignals, LieInMemoryThatTravelsInParts)
{
    std::vector<u8> bytes(601, 9);
    pmc.on(0x7C, [](const simulator::Pmc::Posted& posted) {
        const u32 length = posted.command.params[2];
        return simulator::answer_of(std::vector<u8>(length == 88 ? 80 : length, 7)); // short at the end
    });
    machine.expect(pmc_read_raw_memory(handle, 1000, 600, bytes.data()),
                   "PMC 7C(0, 1000, 256); PMC 7C(0, 1256, 256); PMC 7C(0, 1512, 88)");
    EXPECT_EQ(bytes[591], 7);
    EXPECT_EQ(bytes[592] + bytes[599], 0);
    EXPECT_EQ(bytes[600], 9);
    pmc.answer(0x7D, {});
    machine.expect(pmc_write_raw_memory(handle, 1000, 257, bytes.data()),
                   "PMC 7D(0, 1000, 256) 07*256; PMC 7D(0, 1256, 1) 07");
    machine.expect(pmc_write_raw_memory(handle, 1000, 0, bytes.data()), "");

    u32 memory = 0;
    pmc.answer(0xAB, simulator::answer_of<u32>({5}));
    machine.expect(pmc_allocate_work_memory(handle, 100, &memory), "PMC AB(0, 100)");
    EXPECT_EQ(memory, 5u);
    machine.expect(pmc_allocate_work_memory(handle, 100, nullptr), "", RC_DATA);
}

} // namespace
} // namespace kalep::test
