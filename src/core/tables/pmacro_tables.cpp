#include "core/tables/pmacro_tables.h"

#include "core/tables/paged.h"

namespace kalep
{

namespace
{

constexpr PathField<PmacroBlocks> read_background_blocks{{.symbol = 261, .row = 32}};

constexpr PathField<CncAddress> read_doubles{read_pmacro_blocks.table, 36};
constexpr PathField<CncAddress> read_background_doubles{{.symbol = 107, .row = 8}, 4};

constexpr u32 DOUBLES = 8000;
constexpr u32 FIRST_DOUBLE = 90'000;

i32 find_doubles(HandleRecord& record, u32 path, PmacroSet set, PmacroBlock& block)
{
    const auto& read = set == PmacroSet::foreground ? read_doubles : read_background_doubles;
    block = {.present = 1, .address = 0, .count = DOUBLES, .size = sizeof(f64), .unused = 0};
    return read(record, path, block.address);
}

// The block that holds a variable, and its place there.
i32 find_block(HandleRecord& record, u32 path, PmacroSet set, u32 number, PmacroBlock& block, u32& index)
{
    if (is_pmacro_double(number)) {
        index = number - FIRST_DOUBLE;
        return find_doubles(record, path, set, block);
    }
    const bool foreground = set == PmacroSet::foreground;
    if (number < 10'000 || number >= (foreground ? 90'000u : 30'000u)) return NOT_FOUND;
    PmacroBlocks blocks;
    if (i32 absent = (foreground ? read_pmacro_blocks : read_background_blocks)(record, path, blocks))
        return absent;
    block = number < 20'000 ? blocks.from_10000 : blocks.from_20000;
    index = number - (number < 20'000 ? 10'000 : 20'000);
    return 0;
}

} // namespace

i32 read_pmacro_values_direct(HandleRecord& record, u32 path, PmacroSet set, u32 start, u32& count,
                              f64* values)
{
    if (count < 1) return BAD_ARGUMENT;
    PmacroBlock block;
    u32 index;
    if (i32 missing = find_block(record, path, set, start, block, index)) return missing;
    if (block.address == 0 || index >= block.count) return NOT_FOUND;
    count = std::min(count, block.count - index);

    PagedReader reader =
        set == PmacroSet::foreground ? paged_reader_init(record) : paged_reader_init_direct(record);
    for (u32 i = 0; i < count; ++i) {
        const CncAddress address = block.address + block.size * (index + i);
        i16 word;
        if (block.size != sizeof word) {
            paged_read(reader, address, values + i, 1);
        } else {
            paged_read(reader, address, &word, 1);
            values[i] = word;
        }
    }
    return 0;
}

i32 write_pmacro_doubles(HandleRecord& record, u32 path, PmacroSet set, u32 start, u32& count,
                         const f64* values)
{
    if (!is_pmacro_double(start)) return NOT_FOUND;
    PmacroBlock block;
    if (i32 absent = find_doubles(record, path, set, block)) return absent;
    const u32 index = start - FIRST_DOUBLE;
    count = std::min(count, DOUBLES - index);
    if (block.address == 0) return TABLE_ABSENT;
    return kwrite(block.address + block.size * index, values, count) ? 0 : NOT_CONSISTENT;
}

} // namespace kalep
