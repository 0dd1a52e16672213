#include "core/tables/command_buffer.h"

#include <algorithm>

#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

struct CommandBuffer {
    u32 count;
    u32 marked_index; // value index of the first of the three items whose letters may change
    struct {
        u32 letter, value_index;
    } items[20];
};

constexpr Table MILL_BUFFER{.symbol = 66, .row = 168};
constexpr Table LATHE_BUFFER{.symbol = 67, .row = 160}; // one item less
static_assert(sizeof(CommandBuffer) == MILL_BUFFER.row);

// How the values of a path's blocks lie in memory.
struct ValueLayout {
    u32 unused[3];
    u32 value; // within an entry
    u32 unused2[2];
    u32 entry_size;
    u32 unused3[9];
    u32 start;
};
constexpr PathField<ValueLayout> read_value_layout{{.symbol = 54, .row = 68}};
static_assert(sizeof(ValueLayout) == 68);

} // namespace

i32 read_cmd_buffer_items(HandleRecord& record, u32 path, std::span<CmdBufferItem> items, u32& count)
{
    u32 kind;
    if (i32 absent = read_row(record, PATH_CONFIGURATION, path, 0, kind)) return absent;
    const Table table = kind != 0 ? MILL_BUFFER : LATHE_BUFFER;
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;
    const CncAddress row = address + path * table.row;
    CommandBuffer buffer;
    kread(record, row, reinterpret_cast<std::byte*>(&buffer), table.row);
    i32 second_letter = 0; // of the path's address with two letters
    read_row(record, {.symbol = 325, .row = 4}, path, 0, second_letter);

    constexpr u32 ITEMS = offsetof(CommandBuffer, items), ITEM = sizeof buffer.items[0];
    count = std::min<u32>({buffer.count, (table.row - ITEMS) / ITEM, items.size()});
    i32 marked = 0, m_codes = 0;
    for (u32 i = 0; i < count; ++i) {
        const auto& [letter, value_index] = buffer.items[i];
        CmdBufferItem& item = items[i] = {.letter = static_cast<u8>(letter), .value_index = value_index};
        if (value_index == buffer.marked_index || marked == 1 || marked == 2) {
            item.address = row + ITEMS + i * ITEM;
            item.number = marked > 0 ? marked + 5 : std::max(second_letter, 1);
            if (marked++ == 0 && second_letter > 0) item.second_letter = static_cast<u8>(second_letter);
        } else if (item.letter == 'M' && ++m_codes > 1) {
            item.number = m_codes;
        }
    }
    return 0;
}

i32 read_cmd_on_numbers(HandleRecord& record, u32 path, u32 (&offsets)[2])
{
    CmdBufferItem items[std::size(CommandBuffer{}.items)];
    u32 count;
    ValueLayout layout;
    if (i32 absent = read_cmd_buffer_items(record, path, items, count)) return absent;
    if (i32 absent = read_value_layout(record, path, layout)) return absent;

    const auto programmed = std::span(items).first(count);
    const auto o = std::ranges::find(programmed, 'O', &CmdBufferItem::letter);
    const auto n = std::ranges::find(programmed, 'N', &CmdBufferItem::letter);
    if (o == programmed.end() || n == programmed.end()) return TABLE_ABSENT;
    offsets[0] = layout.start + layout.value + o->value_index * layout.entry_size;
    offsets[1] = layout.start + layout.value + n->value_index * layout.entry_size;
    return 0;
}

} // namespace kalep
