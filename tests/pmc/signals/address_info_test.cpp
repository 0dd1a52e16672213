#include <kalep/pmc_signals.h>

#include <string>

#include <kalep/pmc.h>

#include "pmc/signals/addresses.h"
#include "pmc/signals/signals.h"

namespace kalep::test
{
namespace
{

TEST_F(PmcSignals, HaveOtherNames)
{
    u32 vio = 0, path = 9, back = 0;
    EXPECT_EQ(pmc_convert_address_pmc_to_vio(handle, pmc_address(1, D, 10, 3), &vio, &path), RC_OK);
    EXPECT_EQ(vio, pmc_address(0, D, 15, 3));
    EXPECT_EQ(path, 1u);
    EXPECT_EQ(pmc_convret_address_vio_to_pmc(handle, vio, 1, &back), RC_OK);
    EXPECT_EQ(back, pmc_address(1, D, 10, 3));
    EXPECT_EQ(pmc_convret_address_vio_to_pmc(handle, vio, -1, &back), RC_OK);
    EXPECT_EQ(back, pmc_address(0, D, 10, 3));

    const u32 x = pmc_address(1, X, 10, 3), none = pmc_address(2, R, 0);
    u32 sync = 0;
    EXPECT_EQ(pmc_convert_pmc_address_to_sync(handle, x, &sync), RC_OK);
    EXPECT_EQ(sync, pmc_address(1, V, 10, 3));
    EXPECT_EQ(pmc_convert_pmc_address_from_sync(handle, sync, &back), RC_OK);
    EXPECT_EQ(back, x);
    EXPECT_EQ(pmc_convert_pmc_address_to_sync(handle, none, &sync), RC_NOT_AVAILABLE); // whatever its letter

    EXPECT_EQ(pmc_convert_vio_address_to_sync(handle, pmc_address(0, X, 10, 3), &sync), RC_OK);
    EXPECT_EQ(sync, pmc_address(0, 22, 10, 3));
    EXPECT_EQ(pmc_convert_vio_address_from_sync(handle, sync, &back), RC_OK);
    EXPECT_EQ(back, pmc_address(0, X, 10, 3));
    EXPECT_EQ(pmc_convert_vio_address_to_sync(handle, pmc_address(0, D, 15), &sync), RC_ATTRIBUTE);
    EXPECT_EQ(pmc_convert_vio_address_to_sync(handle, pmc_address(0, 3, 1), &sync), RC_ATTRIBUTE) << "no U";
}

TEST_F(PmcSignals, TellWhatTheirAreaAllows)
{
    const struct {
        i16(KALEP_CALL* is)(u16 handle, u32 address);
        u16 refused;
    } tests[] = {{pmc_is_effective_pmc_address, 0},
                 {pmc_is_writable_pmc_address, 0x80},
                 {pmc_is_bit_accessible_pmc_address, 0x40},
                 {pmc_is_visible_pmc_address, 0x20}};
    for (const auto& [is, refused] : tests) {
        for (const u16 attribute : {0, 0x80, 0x40, 0x20}) {
            give_attribute('D', attribute);
            const i16 result = attribute && attribute == refused ? RC_ATTRIBUTE : RC_OK;
            EXPECT_EQ(is(handle, pmc_address(0, D, 1)), result) << refused << ' ' << attribute;
        }
        EXPECT_EQ(is(handle, pmc_address(0, D, 3000)), RC_NUMBER);
        EXPECT_EQ(is(handle, pmc_address(0, 5, 0)), RC_ATTRIBUTE);
        EXPECT_EQ(is(handle, pmc_address(2, D, 0)), RC_NOT_AVAILABLE);
    }
    EXPECT_EQ(pmc_is_fb_instance_id(handle, pmc_address(0, P, 5)), RC_OK);
    EXPECT_EQ(pmc_is_fb_instance_id(handle, pmc_address(0, P, 16)), RC_NUMBER);
    give_attribute('R', PMC_FB_INSTANCES);
    EXPECT_EQ(pmc_is_fb_instance_id(handle, pmc_address(0, R, 0)), RC_ATTRIBUTE);

    u32 attribute = 0;
    pmc.answer(0xCF, simulator::answer_of<u32>({5}));
    const std::string address = std::to_string(pmc_address(1, D, 8));
    machine.expect(pmc_get_pmc_address_attribute(handle, 3, pmc_address(1, D, 8), &attribute),
                   "PMC CF(3, " + address + ")");
    EXPECT_EQ(attribute, 5u);
    machine.expect(pmc_get_pmc_address_attribute(handle, 3, pmc_address(2, D, 8), &attribute), "",
                   RC_NOT_AVAILABLE);
}

TEST_F(PmcSignals, HaveAPlaceInTheSimulator)
{
    u32 address = 0, size = 0, first = 9, attribute = 9;
    EXPECT_EQ(pmc_get_pmc_address_info(1, 'R', 4, &address, &size, &first, &attribute), RC_OK);
    EXPECT_EQ(address, at(1, 'R', 0));
    EXPECT_EQ(size, 1500u);
    EXPECT_EQ(first | attribute, 0u);
    EXPECT_EQ(pmc_get_pmc_address_info(1, 'R', 4, &address, &size, &first, nullptr), RC_DATA);

    PmcPointer pointer;
    EXPECT_EQ(pmc_getpmcptr(handle, PMC_D, 10, 4, &pointer), RC_OK);
    EXPECT_EQ(pointer.flags, 0xC0000004);
    EXPECT_EQ(pointer.address, at(0, 'D', 10));
    give_attribute('D', PMC_PROTECTED);
    EXPECT_EQ(pmc_getpmcptr(handle, PMC_D, 10, 4, &pointer), RC_OK);
    EXPECT_EQ(pointer.flags, 0x80000004);
    give_attribute('D', PMC_HIDDEN);
    const struct {
        u16 area;
        u32 first;
        u16 length;
        i16 result;
    } refused[] = {{PMC_D, 10, 4, RC_NUMBER}, // hidden
                   {14, 10, 4, RC_ATTRIBUTE},
                   {PMC_R, 10, 0, RC_LENGTH},
                   {PMC_R, 1499, 2, RC_NUMBER},
                   {PMC_Z, 0, 1, RC_NUMBER}};
    for (const auto& [area, start, length, result] : refused) {
        pointer = {1, 1};
        EXPECT_EQ(pmc_getpmcptr(handle, area, start, length, &pointer), result) << area;
        EXPECT_EQ(pointer.flags | pointer.address, 0u);
    }
}

} // namespace
} // namespace kalep::test
