// Turns what remote clients send and receive between the host's byte order and the wire's, which is
// big-endian.
//
// All conversions work in place, and only on what lies within the bytes that they are given.
#pragma once

#include <cstring>
#include <span>

#include "core/records.h"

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

// Turns so many records, as far as there are bytes.
using ConvertRecords = void(std::span<std::byte> records, u32 count);

void convert_records(const RecordLayout& fields, std::span<std::byte> records, u32 count = UINT32_MAX);

// ---- Decimal numbers ---------------------------------------------------------------------------------
// The library keeps them as ValuePair. On the wire the decimals take 16 bits, after a word that holds 10.

void value_entries_to_wire(std::span<std::byte> entries, u32 count);
void value_entries_from_wire(std::span<std::byte> entries, u32 count);

// Records of a u32 and so many decimal numbers.
void convert_numbered_values(std::span<std::byte> records, u32 count, u32 values, ConvertRecords& convert);

template <u32 values>
void numbered_values_to_wire(std::span<std::byte> records, u32 count)
{
    convert_numbered_values(records, count, values, value_entries_to_wire);
}
template <u32 values>
void numbered_values_from_wire(std::span<std::byte> records, u32 count)
{
    convert_numbered_values(records, count, values, value_entries_from_wire);
}

// ---- Records that say themselves which fields they have ----------------------------------------------

// An operation of a history.
inline constexpr u32 OPERATION_KINDS = 16;
void convert_operation(std::span<std::byte> operation);

// Operations among recorded machine states.
inline constexpr u32 RECORDED_OPERATION_BYTES = 44;
void recorded_operations_to_wire(std::span<std::byte> operations, u32 count);

// What the operation assist answers, behind its length.
void convert_assist_data(std::span<std::byte> data);

// Parameters of an Ethernet board. Answers tell their kind.
inline constexpr u32 BOARD_PARAM_BYTES = 996;
void convert_board_params(std::span<std::byte> params, i32 kind);
void board_params_to_wire(std::span<std::byte> params, u32 count);

// Entries of a tool table, which tell the type of their value.
inline constexpr u32 SOC_ENTRY_BYTES = 12;
void soc_entries_to_wire(std::span<std::byte> entries, u32 count);
void soc_entries_from_wire(std::span<std::byte> entries, u32 count);

// ---- Records of other shapes -------------------------------------------------------------------------

// Two u16, followed by so many elements: 125 none, 126 u16, 127 u32, 128 pairs of u32.
void convert_variable_records(std::span<std::byte> records, u32 stride, u16 kind, u32 elements, u32 count);

// The arguments of a maintenance guidance request, by their kind.
void convert_argument_byte_order(u16 kind, std::span<std::byte> argument);

} // namespace kalep
