// Copies of kernel tables in the node's block, taken at the connect where the kernel asks for them. Reads
// that fall wholly inside a copy never touch the simulator's memory; writes always do.
#pragma once

#include "core/link/symbols.h"

namespace kalep
{

inline constexpr u32 IMAGE_DATA_BYTES = 542720;
inline constexpr u32 IMAGE_RANGES = 342;

struct ImageRange {
    CncAddress start;
    CncAddress end; // inclusive
    u32 place;      // in `data`
};

struct MemoryImage {
    u8 mode;        // 0 no copies, 1 a fixed set of tables, 2 the tables that the kernel lists
    i32 spare_word; // mode 1: how many parameter descriptors there are
    u32 used;       // bytes of `data`
    u32 range_count;
    ImageRange ranges[IMAGE_RANGES];      // sorted by start
    CncAddress addresses[CACHED_SYMBOLS]; // mode 2: of the tables that the kernel lists; 0: look it up
    std::byte data[IMAGE_DATA_BYTES];
};

void read_image_header(HandleRecord& record);

// Chooses the tables to copy, then copies them.
void image_lay_out(HandleRecord& record, u32 path_count, u32 max_spindles);
void image_copy(HandleRecord& record);

// The copy of the bytes; null unless one range holds all of them.
const std::byte* image_range_lookup(const MemoryImage& image, CncAddress address, ByteCount length);

} // namespace kalep
