#include "pmc/signals/values.h"

#include <bit>
#include <cfloat>
#include <cmath>
#include <functional>

#include "core/handle/frame.h"

namespace kalep
{

// ---- Bits --------------------------------------------------------------------------------------------

i16 pmc_read_bit(HandleRecord& record, PmcResolve resolve, PmcAddress address, u8* bit)
{
    u8 byte;
    if (i16 failed = pmc_read_value(record, resolve, address, &byte)) return failed;
    *bit = byte >> pmc_address_bit(address) & 1;
    return RC_OK;
}

i16 pmc_write_bit(HandleRecord& record, PmcResolve resolve, PmcAddress address, u8 bit)
{
    std::byte* place;
    if (i16 failed = pmc_find_value(record, resolve, address, 1, place)) return failed;
    pmc_set_bits(place, 1 << pmc_address_bit(address), bit ? 0xFF : 0);
    return RC_OK;
}

// ---- Reals -------------------------------------------------------------------------------------------

namespace
{

constexpr u32 SIGN = 0x80000000;
constexpr u32 INFINITE = 0x7F800000;  // a float
constexpr u32 PAYLOAD = 0x7FFFFF;     //
constexpr u32 NO_NUMBER = 0x7FC00000; //
constexpr u32 NO_DOUBLE = 0x7FF80000; // the upper half of a double

} // namespace

f64 pmc_real32_to_double(u32 bits)
{
    if ((bits & ~SIGN) <= INFINITE) return std::bit_cast<float>(bits);
    return std::bit_cast<f64>(std::uint64_t{(bits & SIGN) | NO_DOUBLE} << 32 | bits);
}

u32 pmc_double_to_real32(f64 value)
{
    const u32 sign = std::signbit(value) ? SIGN : 0;
    if (std::isnan(value)) {
        const u32 payload = std::bit_cast<std::uint64_t>(value) & PAYLOAD;
        return sign | (payload ? INFINITE | payload : NO_NUMBER);
    }
    if (std::abs(value) > FLT_MAX) return sign | INFINITE;
    return std::bit_cast<u32>(static_cast<float>(value));
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_read_pmc_address_uint32(u16 handle, u32 address, u32* value)
{
    return framed<pmc_read_value<u32>>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_pmc_address_uint16(u16 handle, u32 address, u16* value)
{
    return framed<pmc_read_value<u16>>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_pmc_address_uint8(u16 handle, u32 address, u8* value)
{
    return framed<pmc_read_value<u8>>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_pmc_address_bit(u16 handle, u32 address, u8* value)
{
    return framed<pmc_read_bit>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_pmc_address_uint32(u16 handle, u32 address, u32 value)
{
    return framed<pmc_write_value<u32>>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_pmc_address_uint16(u16 handle, u32 address, u16 value)
{
    return framed<pmc_write_value<u16>>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_pmc_address_uint8(u16 handle, u32 address, u8 value)
{
    return framed<pmc_write_value<u8>>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_pmc_address_bit(u16 handle, u32 address, u8 value)
{
    return framed<pmc_write_bit>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_vio_address_uint32(u16 handle, u32 vio, u32* value)
{
    return framed<pmc_read_value<u32>>(handle, pmc_resolve_vio_address, vio, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_vio_address_uint16(u16 handle, u32 vio, u16* value)
{
    return framed<pmc_read_value<u16>>(handle, pmc_resolve_vio_address, vio, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_vio_address_uint8(u16 handle, u32 vio, u8* value)
{
    return framed<pmc_read_value<u8>>(handle, pmc_resolve_vio_address, vio, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_vio_address_bit(u16 handle, u32 vio, u8* value)
{
    return framed<pmc_read_bit>(handle, pmc_resolve_vio_address, vio, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_vio_address_uint32(u16 handle, u32 vio, u32 value)
{
    return framed<pmc_write_value<u32>>(handle, pmc_resolve_vio_address, vio, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_vio_address_uint16(u16 handle, u32 vio, u16 value)
{
    return framed<pmc_write_value<u16>>(handle, pmc_resolve_vio_address, vio, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_vio_address_uint8(u16 handle, u32 vio, u8 value)
{
    return framed<pmc_write_value<u8>>(handle, pmc_resolve_vio_address, vio, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_vio_address_bit(u16 handle, u32 vio, u8 value)
{
    return framed<pmc_write_bit>(handle, pmc_resolve_vio_address, vio, value);
}

// ---- Reals -------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_read_pmc_address_real32(u16 handle, u32 address, double* value)
{
    return framed(handle, {value}, [&](HandleRecord& record) -> i16 {
        u32 bits;
        if (i16 failed = pmc_read_value(record, pmc_resolve_pmc_address, address, &bits)) return failed;
        *value = pmc_real32_to_double(bits);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_pmc_address_real32(u16 handle, u32 address, double value)
{
    return pmc_write_pmc_address_uint32(handle, address, pmc_double_to_real32(value));
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_pmc_address_real64(u16 handle, u32 address, double* value)
{
    return framed<pmc_read_value<double>>(handle, pmc_resolve_pmc_address, address, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_pmc_address_real64(u16 handle, u32 address, double value)
{
    return framed<pmc_write_value<double>>(handle, pmc_resolve_pmc_address, address, value);
}

// ---- Bytes with masks --------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_logical_or_pmc_address_uint8(u16 handle, u32 address, u8 mask, u8* value)
{
    return framed<pmc_combine_byte<std::bit_or<u8>>>(handle, pmc_resolve_pmc_address, address, mask, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_logical_and_pmc_address_uint8(u16 handle, u32 address, u8 mask, u8* value)
{
    return framed<pmc_combine_byte<std::bit_and<u8>>>(handle, pmc_resolve_pmc_address, address, mask, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_logical_xor_pmc_address_uint8(u16 handle, u32 address, u8 mask, u8* value)
{
    return framed<pmc_combine_byte<std::bit_xor<u8>>>(handle, pmc_resolve_pmc_address, address, mask, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_logical_or_vio_address_uint8(u16 handle, u32 vio, u8 mask, u8* value)
{
    return framed<pmc_combine_byte<std::bit_or<u8>>>(handle, pmc_resolve_vio_address, vio, mask, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_logical_and_vio_address_uint8(u16 handle, u32 vio, u8 mask, u8* value)
{
    return framed<pmc_combine_byte<std::bit_and<u8>>>(handle, pmc_resolve_vio_address, vio, mask, value);
}

KALEP_EXPORT i16 KALEP_CALL pmc_logical_xor_vio_address_uint8(u16 handle, u32 vio, u8 mask, u8* value)
{
    return framed<pmc_combine_byte<std::bit_xor<u8>>>(handle, pmc_resolve_vio_address, vio, mask, value);
}
