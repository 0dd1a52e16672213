#include "core/tables/paged.h"

#include <algorithm>
#include <bit>

#include "core/handle_record.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr u32 PAGE_TABLE = 131;
constexpr u32 PAGE_SIZES = 135;
constexpr u32 FIRST_ENTRY = 16;
constexpr u32 PAGES_PER_WORD = 32;

bool in_page(const PagedReader& reader, CncAddress address)
{
    return address - reader.logical < reader.map->logical_size;
}

void load_entry(PagedReader& reader, u32 page)
{
    const PageMap& map = *reader.map;
    reader.entry_address = map.table + FIRST_ENTRY + 4 * page;
    reader.entry = kread<u32>(reader.record, reader.entry_address);
    reader.logical = map.logical_base + ((reader.entry & 0xFFFFF) - 1) * map.logical_size;
    reader.physical = map.physical_base + (reader.entry >> 20) * map.physical_size;
}

// The page that holds the address; NO_PAGE when there is none.
i32 search_page(PagedReader& reader, CncAddress address)
{
    for (u32 word = 0; word < reader.map->bitmap_words; ++word)
        for (u32 bits = reader.bitmap[word]; bits != 0; bits &= bits - 1) {
            const u32 page = PAGES_PER_WORD * word + std::countr_zero(bits);
            if (page >= reader.map->pages) return NO_PAGE;
            load_entry(reader, page);
            if (reader.entry == 0)
                reader.bitmap[word] &= ~(bits & -bits);
            else if (in_page(reader, address))
                return static_cast<i32>(page);
        }
    return NO_PAGE;
}

} // namespace

void load_page_map_descriptor(HandleRecord& record)
{
    PageMap& map = record.node_work_area->page_map;
    map = {};
    const CncAddress sizes = kernel_symbol_address(record, PAGE_SIZES);
    const CncAddress table = kernel_symbol_address(record, PAGE_TABLE);
    if (!sizes || !table) return;
    u32 words[5];
    kread(record, sizes + 4, words, 5);
    if (words[3] == 0) return; // a page has no bytes
    const u32 pages = std::min(words[4], MAX_PAGE_WORDS * PAGES_PER_WORD);
    map = {.table = table,
           .physical_base = words[0],
           .physical_size = words[1],
           .logical_base = words[2],
           .logical_size = words[3],
           .pages = pages,
           .bitmap = sizes + 24,
           .bitmap_words = (pages + PAGES_PER_WORD - 1) / PAGES_PER_WORD};
}

PagedReader paged_reader_init(HandleRecord& record)
{
    const PageMap& map = record.node_work_area->page_map;
    PagedReader reader{.record = record, .map = map.table ? &map : nullptr};
    if (reader.map) kread(record, map.bitmap, reader.bitmap, map.bitmap_words);
    return reader;
}

PagedReader paged_reader_init_direct(HandleRecord& record)
{
    return {.record = record, .map = nullptr};
}

CncAddress find_page(PagedReader& reader, CncAddress address)
{
    if (!reader.map) return address;
    if (reader.page == NOT_SEARCHED || !in_page(reader, address)) {
        reader.page = search_page(reader, address);
        if (reader.page == NO_PAGE)
            reader.logical = address - (address - reader.map->logical_base) % reader.map->logical_size;
    }
    return reader.page == NO_PAGE ? address : reader.physical + (address - reader.logical);
}

bool page_moved(PagedReader& reader)
{
    if (reader.page < 0 || kread<u32>(reader.record, reader.entry_address) == reader.entry) return false;
    reader.bitmap[reader.page / PAGES_PER_WORD] &= ~(1u << reader.page % PAGES_PER_WORD);
    reader.page = NO_PAGE;
    return true;
}

} // namespace kalep
