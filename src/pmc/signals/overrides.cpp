// Signals of the machine, and values that the PMC gets in their place.
#include <kalep/pmc_signals.h>

#include <algorithm>

#include "pmc/guarded.h"
#include "pmc/signals/values.h"

using namespace kalep;

namespace
{

// ---- The bytes behind a signal byte ------------------------------------------------------------------

constexpr u32 GROUP_DISTANCE = 200; // from the first byte of a group to that of the next one

struct SignalBytes { // as in PmcIoGroup
    std::byte *follows, *values, *machine;
};

i16 find_signals(const HandleRecord& record, PmcAddress address, SignalBytes& found)
{
    const char letter = pmc_type_to_letter(pmc_address_type(address));
    if (letter != 'X' && letter != 'Y') return RC_ATTRIBUTE;
    const PmcPath* path = pmc_path(record, pmc_address_path(address));
    if (!path) return RC_NUMBER;
    u32 offset = pmc_address_byte(address); // beyond every group that begins behind the byte
    for (const PmcIoGroup& group : letter == 'X' ? path->x_groups : path->y_groups) {
        if (offset < group.size) {
            found = {pmc_common_ram_pointer(group.follows + offset, 1),
                     pmc_common_ram_pointer(group.values + offset, 1),
                     pmc_ioram_pointer(record, path->unit_type, group.machine + offset, 1)};
            return found.follows && found.values && found.machine ? RC_OK : RC_UNKNOWN;
        }
        offset -= GROUP_DISTANCE;
    }
    return RC_NUMBER;
}

bool has_io_groups(const PmcPath& path)
{
    const auto exists = [](const PmcIoGroup& group) { return group.size > 0; };
    return std::ranges::any_of(path.x_groups, exists) || std::ranges::any_of(path.y_groups, exists);
}

PmcAddress next_byte(PmcAddress address)
{
    return pmc_address(pmc_address_path(address), pmc_address_type(address), pmc_address_byte(address) + 1,
                       pmc_address_bit(address));
}

// ---- Overriding --------------------------------------------------------------------------------------

// Whoever overrides has a task for it on the signal's path.
PmcGuard overriding(u32 object, PmcAddress address)
{
    return running(PMC_OVERRIDES, object).in(pmc_address_path(address));
}

i16 can_override(HandleRecord& record, PmcAddress address)
{
    pmc_enter_memory(record);
    SignalBytes bytes;
    return pmc_path(record, pmc_address_path(address)) ? find_signals(record, address, bytes)
                                                       : i16{RC_NOT_AVAILABLE};
}

i16 set_override(HandleRecord& record, u32 object, PmcAddress address, u8 mask)
{
    const PmcEntry entry(record, overriding(object, address));
    if (entry.refused()) return entry.refused();
    if (!has_io_groups(*pmc_path(record, entry.path()))) return RC_NUMBER;
    SignalBytes bytes;
    if (i16 failed = find_signals(record, address, bytes)) return failed;
    const std::byte added = *bytes.follows & std::byte{mask};
    pmc_set_bits(bytes.values, static_cast<u8>(added), static_cast<u8>(*bytes.machine));
    pmc_set_bits(bytes.follows, mask, 0);
    return RC_OK;
}

i16 reset_override(HandleRecord& record, u32 object, PmcAddress address, u8 mask)
{
    const PmcEntry entry(record, overriding(object, address));
    if (entry.refused()) return entry.refused();
    SignalBytes bytes;
    if (i16 failed = find_signals(record, address, bytes)) return failed;
    pmc_set_bits(bytes.follows, mask, 0xFF);
    pmc_set_bits(bytes.values, mask, 0);
    return RC_OK;
}

// A group that can't be reached keeps none of the others from being reset.
i16 reset_all_overrides(HandleRecord& record, u32 object)
{
    const PmcEntry entry(record, running(PMC_OVERRIDES, object));
    if (entry.refused()) return entry.refused();
    i16 result = RC_OK;
    const auto release = [&](const PmcIoGroup& group) {
        if (group.size == 0) return;
        std::byte* const follows = pmc_common_ram_pointer(group.follows, group.size);
        std::byte* const values = pmc_common_ram_pointer(group.values, group.size);
        if (!follows || !values) {
            result = RC_UNKNOWN;
            return;
        }
        std::fill_n(follows, group.size, std::byte{0xFF});
        std::fill_n(values, group.size, std::byte{});
    };
    const PmcPath& path = *pmc_path(record, entry.path());
    std::ranges::for_each(path.x_groups, release);
    std::ranges::for_each(path.y_groups, release);
    return result;
}

i16 read_overrides(HandleRecord& record, PmcAddress address, u32 count, u8* masks)
{
    pmc_enter_memory(record);
    if (!pmc_path(record, pmc_address_path(address))) return RC_NOT_AVAILABLE;
    for (; count > 0; --count, address = next_byte(address)) {
        SignalBytes bytes;
        if (i16 failed = find_signals(record, address, bytes)) {
            std::fill_n(masks, count, u8{0});
            return failed;
        }
        *masks++ = static_cast<u8>(~*bytes.follows);
    }
    return RC_OK;
}

// ---- Signals -----------------------------------------------------------------------------------------

// The bits of the mask get those of the value, in the override or in the signal itself.
i16 force(HandleRecord& record, PmcAddress address, u8 mask, u8 value)
{
    pmc_enter_memory(record);
    if (!pmc_path(record, pmc_address_path(address))) return RC_NOT_AVAILABLE;
    SignalBytes bytes{};
    const bool can_override = find_signals(record, address, bytes) == RC_OK;
    const u8 follows = can_override ? static_cast<u8>(*bytes.follows) : 0xFF;

    // The machine sets inputs, and the PMC outputs.
    std::byte* signals = bytes.machine;
    const bool is_input = can_override && pmc_type_to_letter(pmc_address_type(address)) == 'X';
    if (!is_input)
        if (i16 failed = pmc_resolve_pmc_address(record, address, 1, signals)) return failed;
    pmc_set_bits(signals, mask & follows, value);
    if (can_override) pmc_set_bits(bytes.values, mask & ~follows, value);
    return RC_OK;
}

i16 read_machine(HandleRecord& record, PmcAddress address, u32 count, u8* signals)
{
    pmc_enter_memory(record);
    SignalBytes bytes{};
    const bool has_machine = find_signals(record, address, bytes) == RC_OK;
    for (; count > 0; --count, address = next_byte(address)) {
        if (i16 failed = has_machine ? find_signals(record, address, bytes)
                                     : pmc_resolve_pmc_address(record, address, 1, bytes.machine))
            return failed;
        *signals++ = static_cast<u8>(*bytes.machine);
    }
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_can_apply_override(u16 handle, u32 address)
{
    return framed<can_override>(handle, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_set_override(u16 handle, u32 object, u32 address, u8 mask)
{
    return framed<set_override>(handle, object, address, mask);
}

KALEP_EXPORT i16 KALEP_CALL pmc_reset_override(u16 handle, u32 object, u32 address, u8 mask)
{
    return framed<reset_override>(handle, object, address, mask);
}

KALEP_EXPORT i16 KALEP_CALL pmc_reset_all_override(u16 handle, u32 object)
{
    return framed<reset_all_overrides>(handle, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_override_status(u16 handle, u32 address, u32 count, u8* masks)
{
    return framed<read_overrides>(handle, address, count, masks);
}

KALEP_EXPORT i16 KALEP_CALL pmc_force_status_bit(u16 handle, u32 address, u8 value)
{
    return framed<force>(handle, address, static_cast<u8>(1 << pmc_address_bit(address)),
                         static_cast<u8>(value ? 0xFF : 0));
}

KALEP_EXPORT i16 KALEP_CALL pmc_force_status_byte(u16 handle, u32 address, u8 value)
{
    return framed<force>(handle, address, u8{0xFF}, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_machine_signal(u16 handle, u32 address, u32 count, u8* signals)
{
    return framed<read_machine>(handle, address, count, signals);
}
