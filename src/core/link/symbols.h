// Kernel symbols: the numbered data tables that the simulated kernel publishes, and how to read them.
//
// Readers answer 0, -1 when a table is absent, -2 when an index is out of range or its entry is empty,
// -3 and -4 for other arguments out of range, -5 when no consistent read was had. On failure they leave
// their outputs as they were.
#pragma once

#include "core/link/views.h"

namespace kalep
{

struct HandleRecord;

inline constexpr i32 TABLE_ABSENT = -1;
inline constexpr i32 INDEX_OUT_OF_RANGE = -2;
inline constexpr i32 NOT_FOUND = -3;
inline constexpr i32 BAD_ARGUMENT = -4;
inline constexpr i32 NOT_CONSISTENT = -5;

inline constexpr u32 CACHED_SYMBOLS = 342;

// Where the node's kernel keeps its directory of tables, and what was read of it.
struct SymbolDirectory {
    CncAddress address;
    i32 disabled;              // the directory's first word; positive: no table can be looked up
    i32 count;                 // numbers that the directory covers; -1 until read
    i32 cache[CACHED_SYMBOLS]; // the directory's entries of tables that were found; else 0 or less
};

// Pages of kernel memory that lie elsewhere than their addresses say.
struct PageMap {
    CncAddress table; // 0: no page map
    u32 physical_base;
    u32 physical_size;
    u32 logical_base;
    u32 logical_size;
    u32 pages;
    CncAddress bitmap; // which pages exist
    u32 bitmap_words;  // at most 256
};

// The table's address; 0 when the node's kernel has no such table.
CncAddress kernel_symbol_address(HandleRecord& record, u32 symbol);

void load_symbol_directory(HandleRecord& record, CncAddress address);

// ---- Typed access ------------------------------------------------------------------------------------

// The place of the bytes in the node's own copy of kernel tables, else in the mapped areas; null when they
// lie in neither.
const std::byte* kernel_memory(HandleRecord& record, CncAddress address, ByteCount length);

// Zeros where there is no memory.
template <typename T>
void kread(HandleRecord& record, CncAddress address, T* items, u32 count)
{
    copy_items(kernel_memory(record, address, sizeof(T) * std::uint64_t{count}), items, count);
}

template <typename T>
T kread(HandleRecord& record, CncAddress address)
{
    T value;
    kread(record, address, &value, 1);
    return value;
}

// The same, always from the mapped areas.
template <typename T>
void kread_direct(CncAddress address, T* items, u32 count)
{
    view_read(address_area(address), address_offset(address), items, count);
}

template <typename T>
T kread_direct(CncAddress address)
{
    return view_get<T>(address_area(address), address_offset(address));
}

// Writes to the simulator's memory; false when there is none, as for address 0.
template <typename T>
bool kwrite(CncAddress address, const T* items, u32 count)
{
    return address && view_write(address_area(address), address_offset(address), items, count);
}

// Some callers pack an address in another way: the area in bits 28 to 31, the offset in bits 0 to 27.
template <typename T>
void kread_packed(u32 address, T* items, u32 count)
{
    view_read(static_cast<u16>(address >> 28), address & 0x0FFFFFFF, items, count);
}

template <typename T>
void kwrite_packed(u32 address, const T* items, u32 count)
{
    if (address) view_write(static_cast<u16>(address >> 28), address & 0x0FFFFFFF, items, count);
}

// Reads a count once and keeps it: a negative slot is stale.
i32 kread_cached(HandleRecord& record, CncAddress address, i32& slot);

} // namespace kalep
