// Fixed-width names for every field and argument of the library.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include <kalep/types.h>

namespace kalep
{

using i8 = std::int8_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;

// In records, 8-byte values lie on 8-byte boundaries in both builds. The alignment belongs to these names
// and is lost inside templates: a record holds `f64 values[4]`, never `std::array<f64, 4>`.
using i64 [[gnu::aligned(8)]] = std::int64_t;
using u64 [[gnu::aligned(8)]] = std::uint64_t;
using f64 [[gnu::aligned(8)]] = double;

inline constexpr int MAX_NODES = 128;
inline constexpr int MAX_PATHS = 15;
inline constexpr int MAX_AXES = 96;
inline constexpr int MAX_SPINDLES = 32;

} // namespace kalep
