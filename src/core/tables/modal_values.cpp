#include "core/tables/modal_values.h"

#include <algorithm>
#include <string_view>

#include "core/tables/axis_rows.h"
#include "core/tables/axis_tables.h"
#include "core/tables/command_buffer.h"
#include "core/tables/path_tables.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

// ---- Values that stay in force -----------------------------------------------------------------------

struct ModalEntry {
    f64 value;
    i32 decimals;
    u32 letter;
    u32 flags;
    char text[8]; // the address as it is written, where it has more than a letter
    u32 length;
};
static_assert(sizeof(ModalEntry) == 32);

struct ModalEntries {
    ModalEntry entries[MAX_MODAL_VALUES];
    u32 count;
};

// All but the G codes among them.
i32 read_entries(HandleRecord& record, ModalSet set, u32 path, i32 block, ModalEntries& read)
{
    if (block < 0 || block > LAST_BLOCK) return INDEX_OUT_OF_RANGE;
    const bool last = block == LAST_BLOCK;
    const Table table = last ? modal_tables(set).last_values : modal_tables(set).values;
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;

    // A count for each block comes first. Then the blocks lie side by side in each entry.
    const u32 index = last ? 0 : block;
    const u32 first = last ? 8 : 16;
    const u32 blocks = last ? 1 : 3;
    const CncAddress row = address + path * table.row;
    const u32 count = std::min(kread<u32>(record, row + 4 * index), MAX_MODAL_VALUES);
    read.count = 0;
    for (u32 i = 0; i < count; ++i) {
        const CncAddress place = row + first + (blocks * i + index) * sizeof(ModalEntry);
        const auto entry = kread<ModalEntry>(record, place);
        if (entry.letter != 'G') read.entries[read.count++] = entry;
    }
    return 0;
}

void take_value(const ModalEntry& entry, ModalValueItem& item)
{
    item.value = entry.value;
    item.decimals = entry.decimals;
    item.flags = entry.flags | VALUE_GIVEN | VALUE_COMMANDED;
}

// The address with two letters that the path may have.
CmdBufferItem find_two_letters(HandleRecord& record, u32 path)
{
    CmdBufferItem items[std::size(CmdCache{}.items)];
    u32 count = 0;
    read_cmd_buffer_items(record, path, items, count);
    const auto end = items + count;
    const auto found = std::find_if(items, end, [](const CmdBufferItem& item) { return item.second_letter; });
    return found == end ? CmdBufferItem{} : *found;
}

// ---- Values in the command buffer --------------------------------------------------------------------

// Unused addresses have no letter, and many paths take one M code a block.
bool is_left_out(const CmdBufferItem& item, ModalSet set, const ModalLayout& layout)
{
    constexpr u8 NO_LETTER = 255;
    if (set == ModalSet::background)
        return item.number > 1 ? !layout.several_m_codes : item.number == 1 && item.letter == NO_LETTER;
    const bool later_m_code = item.letter == 'M' && !item.second_letter && item.number > 1;
    return (later_m_code && !layout.several_m_codes) || (item.number > 0 && item.letter == NO_LETTER);
}

ModalValueItem read_item_value(HandleRecord& record, const ModalBlock& block, const CmdBufferItem& item)
{
    const ModalLayout& layout = block.layout;
    const CncAddress entry = block.values + item.value_index * layout.entry_size;
    const u8 flags = kread<u8>(record, entry + layout.flags);
    const u8 more_flags = kread<u8>(record, entry + layout.more_flags);
    return {.letter = item.letter,
            .second_letter = item.second_letter,
            .number = item.number,
            .value = kread<f64>(record, entry + layout.value),
            .decimals = kread<i8>(record, entry + layout.decimals),
            .flags = (flags & 0x88u) << 8 | (more_flags & 0x70u)};
}

// ---- Values of axes ----------------------------------------------------------------------------------

std::string_view name_of(const AxisNameRow& name)
{
    return Text(name.text).substr(0, name.is_long ? name.length : 1);
}

std::string_view name_of(const ModalEntry& entry)
{
    if (entry.length == 0) return {reinterpret_cast<const char*>(&entry.letter), 1};
    return Text(entry.text).substr(0, entry.length);
}

} // namespace

i32 read_modal_value_table(HandleRecord& record, ModalSet set, u32 path, i32 block,
                           std::span<ModalValueItem> values, u32& count)
{
    if (values.empty()) return BAD_ARGUMENT;
    ModalEntries read;
    if (i32 failed = read_entries(record, set, path, block, read)) return failed;
    CmdBufferItem two{};
    if (set == ModalSet::foreground) two = find_two_letters(record, path);
    const char two_letters[] = {static_cast<char>(two.letter), static_cast<char>(two.second_letter)};

    count = std::min<u32>(read.count, values.size());
    for (u32 i = 0; i < count; ++i) {
        const ModalEntry& entry = read.entries[i];
        ModalValueItem& item = values[i] = {.letter = static_cast<u8>(entry.letter)};
        take_value(entry, item);
        if (!two.second_letter ||
            Text(entry.text).substr(0, entry.length) != std::string_view(two_letters, 2))
            continue;
        item.letter = two.letter;
        item.second_letter = two.second_letter;
        item.number = two.second_letter;
    }
    return 0;
}

i32 read_item_values(HandleRecord& record, ModalSet set, u32 path, i32 block,
                     std::span<const CmdBufferItem> items, std::span<ModalValueItem> values, u32& count)
{
    const u32 wanted = std::min(items.size(), values.size());
    if (wanted == 0) return BAD_ARGUMENT;
    ModalBlock place;
    if (i32 failed = find_modal_block(record, set, path, block, place)) return failed;
    const ModalMarks marks = read_modal_marks(record, set, path, block);

    u32 read = 0;
    for (const CmdBufferItem& item : items.first(wanted)) {
        if (is_left_out(item, set, place.layout)) continue;
        ModalValueItem& value = values[read++] = read_item_value(record, place, item);
        if (item.value_index < std::size(marks.values) && marks.values[item.value_index] & 1)
            value.flags |= MODAL_MARK;
        if (item.letter != 'L' || item.second_letter) continue;
        u32 repeats;
        if (read_row(record, {.symbol = 157, .row = 4}, path, 0, repeats) == 0)
            value.value = repeats;
        else if (set == ModalSet::background)
            return TABLE_ABSENT;
    }
    if (wanted == 1 && read == 0) return NOT_FOUND;
    count = read;
    return 0;
}

i32 read_axis_modal_values(HandleRecord& record, ModalSet set, u32 path, i32 block, i32 axis,
                           std::span<ModalValueItem> values, u32& count)
{
    i32 path_axes;
    ModalEntries read;
    if (i32 failed = read_entries(record, set, path, block, read)) return failed;
    if (i32 absent = read_path_axis_count(record, path, path_axes)) return absent;
    if (axis >= path_axes) return NOT_FOUND;
    const u32 wanted = axis < 0 ? path_axes : 1;
    if (values.empty() || values.size() < wanted) return BAD_ARGUMENT;

    MappedAxes axes;
    AxisNameRow names[MAX_AXES];
    if (i32 absent = map_path_axes(record, path, AxisNumbering::standard, std::max(axis, 0), wanted, axes))
        return absent;
    if (i32 absent = read_axis_rows(record, AXIS_NAMES, axes, names)) return absent;
    for (u32 i = 0; i < axes.count; ++i)
        values[i] = {.letter = static_cast<u8>(names[i].text[0]),
                     .number = axes.first + static_cast<i32>(i) + 1};
    for (const ModalEntry& entry : std::span(read.entries, read.count)) {
        const auto has_its_name = [&](const AxisNameRow& name) { return name_of(name) == name_of(entry); };
        const auto found = std::find_if(names, names + axes.count, has_its_name);
        if (found != names + axes.count) take_value(entry, values[found - names]);
    }
    count = axes.count;
    return 0;
}

} // namespace kalep
