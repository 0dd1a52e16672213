// Some kernels keep part of their tables in pages that lie elsewhere than the tables' addresses say, and move
// them while they run. A paged reader finds them.
#pragma once

#include "core/link/symbols.h"

namespace kalep
{

inline constexpr u32 MAX_PAGE_WORDS = 256; // of the bitmap

inline constexpr i32 NO_PAGE = -1; // addresses are used as they are
inline constexpr i32 NOT_SEARCHED = -2;

void load_page_map_descriptor(HandleRecord& record);

struct PagedReader {
    HandleRecord& record;
    const PageMap* map;      // null: addresses are used as they are
    i32 page = NOT_SEARCHED; // the last address was in
    u32 logical = 0;         // where the page begins by its addresses
    u32 physical = 0;        // and where it lies
    CncAddress entry_address = 0;
    u32 entry = 0;
    u32 bitmap[MAX_PAGE_WORDS] = {}; // pages that may exist
};

PagedReader paged_reader_init(HandleRecord& record);
PagedReader paged_reader_init_direct(HandleRecord& record); // without the page map

CncAddress find_page(PagedReader& reader, CncAddress address); // where the address lies now
bool page_moved(PagedReader& reader);                          // since find_page; the page is forgotten then

template <typename T>
void paged_read(PagedReader& reader, CncAddress address, T* items, u32 count)
{
    kread(reader.record, find_page(reader, address), items, count);
    if (page_moved(reader)) kread(reader.record, address, items, count);
}

} // namespace kalep
