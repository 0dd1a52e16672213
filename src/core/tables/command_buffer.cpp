#include "core/tables/command_buffer.h"

#include <algorithm>
#include <mutex>

#include "core/numbers.h"
#include "core/permanent.h"
#include "core/tables/modal_blocks.h"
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

// Handles of a node share what it remembers.
constinit Permanent<std::recursive_mutex> cache_lock;

// The path is of another kind than when the node last read its block.
bool is_stale(HandleRecord& record, u32 path, u8 kind_then, u8& kind)
{
    const CmdCache& cache = record.node_work_area->paths[path].cmd_cache;
    return cache.enabled && read_path_mt_kind(record, path, kind) == 0 && kind != kind_then;
}

// Reads the letters that may have changed. The first of them can have a second one.
void update_letters(HandleRecord& record, u32 path, std::span<CmdBufferItem> items)
{
    u32 second_letter = 0;
    read_row(record, {.symbol = 325, .row = 4}, path, 0, second_letter);
    for (CmdBufferItem& item : items) {
        if (!item.address) continue;
        item.letter = static_cast<u8>(kread<u32>(record, item.address));
        if (item.number != 1 && !item.second_letter) continue;
        item.second_letter = static_cast<u8>(second_letter);
        item.number = std::max<u8>(item.second_letter, 1);
    }
}

} // namespace

i32 read_cmd_buffer_items(HandleRecord& record, u32 path, std::span<CmdBufferItem> items, u32& count)
{
    u32 kind;
    if (i32 absent = read_path_kind(record, path, kind)) return absent;
    const Table table = kind != 0 ? MILL_BUFFER : LATHE_BUFFER;
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;
    const CncAddress row = address + path * table.row;
    CommandBuffer buffer;
    kread(record, row, reinterpret_cast<std::byte*>(&buffer), table.row);

    constexpr u32 ITEMS = offsetof(CommandBuffer, items), ITEM = sizeof buffer.items[0];
    count = std::min<u32>({buffer.count, (table.row - ITEMS) / ITEM, items.size()});
    i32 marked = 0, m_codes = 0;
    for (u32 i = 0; i < count; ++i) {
        const auto& [letter, value_index] = buffer.items[i];
        CmdBufferItem& item = items[i] = {.letter = static_cast<u8>(letter), .value_index = value_index};
        if (value_index == buffer.marked_index || marked == 1 || marked == 2) {
            item.address = row + ITEMS + i * ITEM;
            item.number = marked > 0 ? marked + 5 : 1;
            ++marked;
        } else if (item.letter == 'M' && ++m_codes > 1) {
            item.number = m_codes;
        }
    }
    update_letters(record, path, items.first(count));
    return 0;
}

i32 read_cmd_on_numbers(HandleRecord& record, u32 path, u32 (&offsets)[2])
{
    CmdBufferItem items[std::size(CommandBuffer{}.items)];
    u32 count;
    ModalLayout layout;
    if (i32 absent = read_cmd_buffer_items(record, path, items, count)) return absent;
    if (i32 absent = read_modal_layout(record, path, layout)) return absent;

    const auto programmed = std::span(items).first(count);
    const auto o = std::ranges::find(programmed, 'O', &CmdBufferItem::letter);
    const auto n = std::ranges::find(programmed, 'N', &CmdBufferItem::letter);
    if (o == programmed.end() || n == programmed.end()) return TABLE_ABSENT;
    offsets[0] = layout.start + layout.value + o->value_index * layout.entry_size;
    offsets[1] = layout.start + layout.value + n->value_index * layout.entry_size;
    return 0;
}

CmdItems current_cmd_items(HandleRecord& record, u32 path)
{
    CmdCache& cache = record.node_work_area->paths[path].cmd_cache;
    CmdItems current;
    {
        const std::lock_guard lock(*cache_lock);
        u8 kind;
        if (is_stale(record, path, cache.kind, kind) &&
            read_cmd_buffer_items(record, path, cache.items, cache.count) == 0)
            cache.kind = kind;
        std::ranges::copy(cache.items, current.items);
        current.count = cache.count;
    }
    update_letters(record, path, std::span(current.items).first(current.count));
    return current;
}

i32 read_on_value(HandleRecord& record, u32 path, OnAddress address, i32& value)
{
    OnValues& known = record.node_work_area->paths[path].on_value;
    ModalLayout layout;
    u32 offset;
    {
        const std::lock_guard lock(*cache_lock);
        u8 kind;
        if (is_stale(record, path, known.kind, kind)) {
            if (i32 absent = read_cmd_on_numbers(record, path, known.offsets)) return absent;
            known.kind = kind;
        }
        offset = known.offsets[static_cast<u8>(address)];
    }
    if (i32 absent = read_modal_layout(record, path, layout)) return absent;
    value = f64_to_i32(kread<f64>(record, layout.values[CURRENT_BLOCK] + offset));
    return 0;
}

} // namespace kalep
