// Turns what remote clients send and receive between the host's byte order and the wire's, which is
// big-endian.
//
// All conversions work in place, and only on what lies within the bytes that they are given.
#pragma once

#include <cstring>
#include <span>

#include "core/types.h"

namespace kalep
{

inline u16 bswap16(u16 value)
{
    return __builtin_bswap16(value);
}

// At any address.
inline u16 load_u16(const std::byte* bytes)
{
    u16 value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}
inline void store_u16(std::byte* bytes, u16 value)
{
    std::memcpy(bytes, &value, sizeof value);
}

// Records by the number of their type (record_types.h), in either direction.
void convert_record_byte_order(u16 type, std::span<std::byte> records, u32 count);

// ---- Decimal numbers ---------------------------------------------------------------------------------
// The library keeps them as ValuePair. On the wire the decimals take 16 bits, after a word that holds 10.

void value_entries_to_wire(std::span<std::byte> entries, u32 count);
void value_entries_from_wire(std::span<std::byte> entries, u32 count);
void values_to_wire_entries(std::span<const u32> values, std::span<std::byte> entries); // without decimals

// Groups of a u32 and two u16, followed by `entries` decimal numbers each.
void value_groups_to_wire(std::span<std::byte> groups, u32 count, u32 entries);
void value_groups_from_wire(std::span<std::byte> groups, u32 count, u32 entries);

// ---- Records of other shapes -------------------------------------------------------------------------

// Two u16, followed by so many elements: 125 none, 126 u16, 127 u32, 128 pairs of u32.
void convert_variable_records(std::span<std::byte> records, u32 stride, u16 kind, u32 elements, u32 count);

// The arguments of a maintenance guidance request, by their kind.
void convert_argument_byte_order(u16 kind, std::span<std::byte> argument);

} // namespace kalep
