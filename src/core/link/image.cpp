#include "core/link/image.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr u32 IMAGE_SYMBOL = 292; // the kernel's wishes

struct ImageHeader {
    u16 layout_version;
    u8 flags;
    u8 mode;
    i32 spare_word;
    CncAddress symbol_list;
    u32 symbol_count;
    CncAddress record_list;
    u32 record_count;
};
constexpr u32 MAX_LISTED_SYMBOLS = 128;
constexpr u32 MAX_LISTED_RECORDS = 170;

// Entries of the two lists. Their words hold the upper half first.
struct ListedSymbol {
    u16 symbol, unused;
    u32 address;
};
struct ListedRecord {
    u16 symbol, unused;
    u32 address, length;
};
constexpr u32 swap_halves(u32 word)
{
    return word << 16 | word >> 16;
}

constexpr i32 MAX_COPIED_DESCRIPTORS = 12000;
constexpr u32 MAX_COPIED_SPINDLES = 24;

// Tables that find no room, or lie outside the simulator's memory, are read there.
void image_map_add(MemoryImage& image, CncAddress start, u32 bytes)
{
    if (bytes == 0 || bytes > IMAGE_DATA_BYTES - image.used || image.range_count == IMAGE_RANGES) return;
    if (!view_address(start, bytes)) return;
    ImageRange* const end = image.ranges + image.range_count++;
    ImageRange* const place = std::ranges::upper_bound(image.ranges, end, start, {}, &ImageRange::start);
    std::move_backward(place, end, end + 1);
    *place = {start, start + bytes - 1, image.used};
    image.used += (bytes + 3) & ~3u; // the next table starts at a word, too
}

void add_table(HandleRecord& record, u32 symbol, u32 offset, u32 bytes)
{
    if (CncAddress address = kernel_symbol_address(record, symbol))
        image_map_add(record.node_work_area->image, address + offset, bytes);
}

void lay_out_fixed_tables(HandleRecord& record, u32 path_count, u32 max_spindles)
{
    add_table(record, 0, 0, 20);
    add_table(record, 0, 24, 32); // the word between changes while the kernel runs
    add_table(record, 153, 0, 8);
    add_table(record, 166, 0, 32);
    add_table(record, 45, 0, 80000);
    add_table(record, 46, 0,
              8 * std::clamp(record.node_work_area->image.spare_word, 0, MAX_COPIED_DESCRIPTORS));
    add_table(record, 47, 0, 64);
    if (path_count < 1 || path_count > MAX_PATHS) return;
    if (max_spindles >= 1 && max_spindles <= MAX_COPIED_SPINDLES) {
        add_table(record, 42, 0, 4 * max_spindles * path_count);
        add_table(record, 90, 0, 4 * max_spindles * path_count);
    }
    add_table(record, 91, 0, 4 * path_count);
}

void lay_out_listed_tables(HandleRecord& record)
{
    const CncAddress header_address = kernel_symbol_address(record, IMAGE_SYMBOL);
    if (!header_address) return;
    const auto header = kread_direct<ImageHeader>(header_address);
    if (header.symbol_count > MAX_LISTED_SYMBOLS || header.record_count > MAX_LISTED_RECORDS) return;

    MemoryImage& image = record.node_work_area->image;
    for (u32 i = 0; i < header.record_count; ++i) {
        const auto entry = kread_direct<ListedRecord>(header.record_list + i * sizeof(ListedRecord));
        if (entry.symbol >= CACHED_SYMBOLS) continue;
        image.addresses[entry.symbol] = swap_halves(entry.address);
        image_map_add(image, swap_halves(entry.address), swap_halves(entry.length));
    }
    for (u32 i = 0; i < header.symbol_count; ++i) {
        const auto entry = kread_direct<ListedSymbol>(header.symbol_list + i * sizeof(ListedSymbol));
        if (entry.symbol < CACHED_SYMBOLS) image.addresses[entry.symbol] = swap_halves(entry.address);
    }
}

} // namespace

void read_image_header(HandleRecord& record)
{
    const CncAddress address = kernel_symbol_address(record, IMAGE_SYMBOL);
    if (!address) return;
    const auto header = kread_direct<ImageHeader>(address);
    record.node_work_area->image.mode = header.mode;
    record.node_work_area->image.spare_word = header.spare_word;
}

void image_lay_out(HandleRecord& record, u32 path_count, u32 max_spindles)
{
    const NodeWorkArea& node = *record.node_work_area;
    if (node.image.mode == 1) lay_out_fixed_tables(record, path_count, max_spindles);
    if (node.image.mode == 2 && node.symbols.disabled <= 0) lay_out_listed_tables(record);
}

void image_copy(HandleRecord& record)
{
    MemoryImage& image = record.node_work_area->image;
    for (const ImageRange& range : std::span(image.ranges, image.range_count))
        kread_direct(range.start, image.data + range.place, range.end - range.start + 1);
}

const std::byte* image_range_lookup(const MemoryImage& image, CncAddress address, ByteCount length)
{
    const std::span ranges(image.ranges, image.range_count);
    auto after = std::ranges::upper_bound(ranges, address, {}, &ImageRange::start);
    if (after == ranges.begin()) return nullptr;
    const ImageRange& range = *--after;
    if (std::uint64_t{address} + length.bytes > std::uint64_t{range.end} + 1) return nullptr;
    return image.data + range.place + (address - range.start);
}

} // namespace kalep
