#include "core/tables/file_tables.h"

#include <algorithm>
#include <iterator>

namespace kalep
{

// ---- Files in SRAM -----------------------------------------------------------------------------------

i32 locate_sram_file(HandleRecord& record, u32 file, MemoryBlock& block)
{
    constexpr u16 DIRECTORY = 129;
    constexpr struct {
        u8 file;
        u16 symbol;
        u16 offset = 0;
    } FILES[] = {
        {24, DIRECTORY, 0},  {35, DIRECTORY, 8},  {36, DIRECTORY, 16}, {37, DIRECTORY, 24},
        {38, DIRECTORY, 32}, {39, DIRECTORY, 40}, {40, DIRECTORY, 48}, {53, DIRECTORY, 56},
        {75, 332},           {90, 179},           {100, 206},          {130, 240},
        {134, 247},          {135, 252},          {136, 258},          {140, 280},
        {141, 277},          {143, 290},          {148, 305},          {156, 315},
        {157, 319},          {159, 326},
    };
    if (!kernel_symbol_address(record, DIRECTORY)) return TABLE_ABSENT;
    const auto* const found = std::ranges::find_if(FILES, [&](const auto& row) { return row.file == file; });
    if (found == std::end(FILES)) return BAD_ARGUMENT;
    return read_row(record, {found->symbol}, 0, found->offset, block);
}

i32 read_cexe_info(HandleRecord& record, u32 row, u32 (&info)[4])
{
    CncAddress table;
    if (i32 absent = NodeField<CncAddress>{{.symbol = 175}}(record, table)) return absent;
    kread(record, table + 32 * row, info, std::size(info));
    return 0;
}

// ---- Files in FROM -----------------------------------------------------------------------------------

i32 read_from_file_entry(HandleRecord& record, i32 number, FromFileEntry& entry)
{
    struct Directory {
        u32 unused;
        CncAddress table;
        u32 count_word;
        i32 entries;
        u16 entry_size;
        u16 word1, word2, blocks, in_use, kind, name, attribute; // where they stand in an entry
    } directory;
    if (i32 absent = NodeField<Directory>{{.symbol = 159}}(record, directory)) return absent;
    if (number < 1 || number > directory.entries) return BAD_ARGUMENT;
    if (!directory.table) return TABLE_ABSENT;
    const CncAddress place = directory.table + (number - 1) * directory.entry_size;
    entry.word1 = kread<u16>(record, place + directory.word1);
    entry.word2 = kread<u16>(record, place + directory.word2);
    entry.blocks = kread<u16>(record, place + directory.blocks);
    entry.in_use = kread<u8>(record, place + directory.in_use);
    entry.kind = kread<u8>(record, place + directory.kind);
    kread(record, place + directory.name, entry.name, std::size(entry.name));
    entry.attribute = kread<u16>(record, place + directory.attribute);
    return 0;
}

namespace
{

i32 read_management(HandleRecord& record, u16 symbol, u32 first, u32 kind, CncAddress& address)
{
    address = 0;
    if (kind > 1) return TABLE_ABSENT;
    if (i32 absent = read_row(record, {symbol}, 0, first + 8 * kind, address)) return absent;
    return static_cast<i32>(address) > 0 ? 0 : TABLE_ABSENT;
}

} // namespace

i32 read_from_mgmt_address(HandleRecord& record, u32 kind, CncAddress& address)
{
    return read_management(record, 180, 4, kind, address);
}

i32 read_mcd_mgmt_address(HandleRecord& record, u32 kind, CncAddress& address)
{
    return read_management(record, 196, 0, kind, address);
}

// ---- The memory of the C board -----------------------------------------------------------------------

namespace
{

constexpr u32 WHOLE_MEMORY = 100; // added to the type
constexpr u32 UNITS = 4;

i32 find_board_memory(HandleRecord& record, u32 offset, u32 type, std::size_t length, CncAddress& address)
{
    constexpr NodeField<MemoryBlock> read_usual{{.symbol = 149}}, read_whole{{.symbol = 245}},
        read_more{{.symbol = 246}};
    MemoryBlock usual, block;
    if (i32 absent = read_usual(record, usual)) return absent;
    std::uint64_t size = usual.size;
    if (type >= WHOLE_MEMORY) {
        MemoryBlock more;
        if (read_whole(record, block) != 0 || read_more(record, more) != 0) return TABLE_ABSENT;
        size += std::uint64_t{block.size} + more.size;
    } else {
        block = usual;
    }
    if (std::uint64_t{offset} + length > size) return BAD_ARGUMENT;
    address = block.address + offset;
    return 0;
}

u32 unit_of(u32 type)
{
    return type < WHOLE_MEMORY ? type : type - WHOLE_MEMORY;
}

// The bytes of whole units; none for a type without one.
u32 whole_units(u32 type, u32 length)
{
    const u32 unit = unit_of(type);
    return unit < UNITS ? length >> unit << unit : 0;
}

} // namespace

i32 cbmem_read(HandleRecord& record, u32 offset, u32 type, std::span<std::byte> data)
{
    CncAddress address;
    if (i32 failed = find_board_memory(record, offset, type, data.size(), address)) return failed;
    if (unit_of(type) >= UNITS) return 0;
    const u32 bytes = whole_units(type, data.size());
    kread(record, address, data.data(), bytes);
    std::ranges::fill(data.subspan(bytes), std::byte{});
    return 0;
}

i32 cbmem_write(HandleRecord& record, u32 offset, u32 type, std::span<const std::byte> data)
{
    CncAddress address;
    if (i32 failed = find_board_memory(record, offset, type, data.size(), address)) return failed;
    kwrite(address, data.data(), whole_units(type, data.size()));
    return 0;
}

} // namespace kalep
