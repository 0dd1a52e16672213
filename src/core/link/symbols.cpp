#include "core/link/symbols.h"

#include <utility>

#include "core/handle_record.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr u32 DIRECTORY_COUNT = 4;
constexpr u32 DIRECTORY_ENTRIES = 128;

// The numbers that the directory covers; a kernel without a memory image may change them.
i32 symdir_read_count(const NodeWorkArea& node)
{
    if (node.image.mode != 0 && node.symbols.count > 0) return node.symbols.count;
    return kread_direct<i32>(node.symbols.address + DIRECTORY_COUNT);
}

i32 directory_entry(SymbolDirectory& symbols, u32 symbol)
{
    if (symbols.disabled > 0 || std::cmp_greater_equal(symbol, symbols.count)) return 0;
    const CncAddress place = symbols.address + DIRECTORY_ENTRIES + 4 * symbol;
    if (symbol >= CACHED_SYMBOLS) return kread_direct<i32>(place);
    i32& cached = symbols.cache[symbol];
    if (cached <= 0) cached = kread_direct<i32>(place); // the table may come later
    return cached;
}

} // namespace

void load_symbol_directory(HandleRecord& record, CncAddress address)
{
    SymbolDirectory& symbols = record.node_work_area->symbols;
    symbols = {};
    symbols.address = address;
    symbols.disabled = kread_direct<i32>(address);
    symbols.count = kread_direct<i32>(address + DIRECTORY_COUNT);
}

CncAddress kernel_symbol_address(HandleRecord& record, u32 symbol)
{
    NodeWorkArea& node = *record.node_work_area;
    if (std::cmp_greater_equal(symbol, symdir_read_count(node))) return 0;
    if (symbol < CACHED_SYMBOLS && node.image.addresses[symbol]) return node.image.addresses[symbol];
    const i32 entry = directory_entry(node.symbols, symbol);
    return entry > 0 ? node.symbols.address + static_cast<u32>(entry) : 0;
}

const std::byte* kernel_memory(HandleRecord& record, CncAddress address, ByteCount length)
{
    const MemoryImage& image = record.node_work_area->image;
    if (image.range_count > 0)
        if (const std::byte* copy = image_range_lookup(image, address, length)) return copy;
    return view_address(address, length);
}

i32 kread_cached(HandleRecord& record, CncAddress address, i32& slot)
{
    if (slot < 0) slot = kread<i32>(record, address);
    return slot;
}

} // namespace kalep
