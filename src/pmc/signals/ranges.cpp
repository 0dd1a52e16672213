#include "pmc/signals/ranges.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/views.h"

namespace kalep
{

// ---- Ranges ------------------------------------------------------------------------------------------

namespace
{

// The bytes of a range in the PMC's memory.
struct RangeMemory {
    std::span<std::byte> bytes;
    u16 attribute; // of their area
};

i16 find_range(HandleRecord& record, const PmcRange& range, std::size_t room, RangeMemory& memory)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    const u32 width = pmc_data_type_width(range.type);
    if (width == 0 || range.type == PMC_BITS) return RC_ATTRIBUTE;
    if (range.last < range.first) return RC_NUMBER;
    const std::int64_t wanted = std::int64_t{range.last} - range.first + 1;
    if (wanted > static_cast<std::int64_t>(room)) return RC_LENGTH;
    const u32 length = static_cast<u32>(wanted - wanted % width);

    const char letter = pmc_legacy_code_to_letter(range.area);
    if (!letter) return RC_ATTRIBUTE;
    PmcPlace place;
    if (i16 failed = pmc_find_area_by_letter(*path, letter, range.first, length, place)) return failed;
    std::byte* bytes = pmc_place_memory(record, place, length);
    if (!bytes) return RC_UNKNOWN;
    memory = {{bytes, length}, place.area->attribute};
    return RC_OK;
}

bool may_write(u16 attribute, PmcWriteClass write_class)
{
    if (!(attribute & PMC_PROTECTED) || write_class == PmcWriteClass::any) return true;
    const bool extended = write_class == PmcWriteClass::extended && attribute & PMC_WRITE_RANGES2;
    return extended || attribute & PMC_WRITE_RANGES;
}

} // namespace

i16 pmc_rdpmcrng_impl(HandleRecord& record, const PmcRange& range, std::span<std::byte> data)
{
    RangeMemory memory;
    if (i16 failed = find_range(record, range, data.size(), memory)) return failed;
    copy_shared(memory.bytes.data(), data.data(), memory.bytes.size());
    return RC_OK;
}

i16 pmc_wrpmcrng_impl(HandleRecord& record, const PmcRange& range, std::span<const std::byte> data,
                      PmcWriteClass write_class)
{
    RangeMemory memory;
    if (i16 failed = find_range(record, range, data.size(), memory)) return failed;
    if (!may_write(memory.attribute, write_class)) return RC_ATTRIBUTE;
    copy_shared(data.data(), memory.bytes.data(), memory.bytes.size());
    return RC_OK;
}

// ---- Several ranges ----------------------------------------------------------------------------------

namespace
{

constexpr i16 MOST_ITEMS = 32;
constexpr i32 MOST_BYTES_WRITTEN = 2880 - 28; // of a single item

i16 check_item(const PmcRangeItem& item)
{
    if (item.write != 0 && item.write != 1) return RC_DATA;
    if (item.type != PMC_BYTES && item.type != PMC_WORDS && item.type != PMC_LONGS) return RC_ATTRIBUTE;
    if (item.first % 4 != 0) return RC_NUMBER;
    if (item.length < 0 || item.length % 4 != 0) return RC_LENGTH;
    return item.data || item.length == 0 ? RC_OK : RC_DATA;
}

void swap_values(const PmcRangeItem& item, std::span<std::byte> data)
{
    const u32 width = pmc_data_type_width(item.type);
    for (; !data.empty(); data = data.subspan(width)) std::ranges::reverse(data.first(width));
}

i16 run_item(HandleRecord& record, const PmcRangeItem& item)
{
    const PmcRange range{item.area, static_cast<u16>(item.type), item.first, item.first + item.length - 1};
    const std::span data(static_cast<std::byte*>(item.data), item.length);
    if (!item.write) {
        const i16 result = pmc_rdpmcrng_impl(record, range, data);
        if (result == RC_OK && item.big_endian == 1) swap_values(item, data);
        return result;
    }
    std::byte written[MOST_BYTES_WRITTEN];
    const std::span values = std::span(written).first(data.size());
    std::ranges::copy(data, values.begin());
    if (item.big_endian == 1) swap_values(item, values);
    return pmc_wrpmcrng_impl(record, range, values, PmcWriteClass::usual);
}

i16 run_items(HandleRecord& record, i16 count, PmcRangeItem* first)
{
    pmc_enter_memory(record);
    if (count < 1 || count > MOST_ITEMS) return RC_NUMBER;
    const std::span items(first, count);
    i32 room[] = {2892 - 16 * count, 2880 - 28 * count}; // for what is read, and for what is written
    for (PmcRangeItem& item : items) {
        item.result = check_item(item);
        if (item.result == RC_OK && (room[item.write] -= item.length) < 0) item.result = RC_NOT_READY;
    }
    for (PmcRangeItem& item : items)
        if (item.result == RC_OK) item.result = run_item(record, item);
    return RC_OK;
}

} // namespace

// ---- Areas -------------------------------------------------------------------------------------------

i16 pmc_rdpmcinfo_impl(HandleRecord& record, u16 area, PmcAreaList& list)
{
    const PmcPath* path = pmc_enter_memory(record);
    return path ? pmc_list_areas(*path, area, list) : i16{RC_NOT_AVAILABLE};
}

i16 pmc_get_number_of_address_entries_impl(HandleRecord& record, u32* count)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    *count = path->areas.size();
    return RC_OK;
}

i16 pmc_get_address_entry_impl(HandleRecord& record, i32 first, i32 count, PmcAddressEntryRecord* entries)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    if (first < 0 || count < 0 || std::uint64_t(first) + count > path->areas.size()) return RC_NUMBER;
    for (const PmcAreaEntry& area : path->areas.subspan(first, count))
        *entries++ = {area.letter, area.attribute, area.letter_start, area.size};
    return RC_OK;
}

// ---- Signals of the CNC ------------------------------------------------------------------------------

namespace
{

enum Direction : u16 { INTO_CNC = 0, OUT_OF_CNC = 1 };

i16 find_cnc_signals(HandleRecord& record, u16 path, u16 direction, Direction last_allowed, i32 first,
                     i32 length, std::byte*& signals)
{
    pmc_enter_memory(record);
    if (path < 1 || path > MAX_PATHS) return RC_PATH;
    if (length < 0) return RC_LENGTH;
    if (direction > last_allowed) return RC_ATTRIBUTE;
    const CncSignals& tables = record.pmc_handle_area->node->cnc_signals[path - 1];
    const PmcTable& table = direction == INTO_CNC ? tables.into_cnc : tables.out_of_cnc;
    if (table.size == 0) return RC_PATH;
    if (first < 0 || first >= table.size || std::int64_t{first} + length > table.size) return RC_NUMBER;
    constexpr u32 NO_SAFETY_PMC = 0;
    signals = pmc_ioram_pointer(record, NO_SAFETY_PMC, table.address + first, length);
    return signals ? RC_OK : RC_UNKNOWN;
}

} // namespace

i16 pmc_read_cnc_dido_impl(HandleRecord& record, u16 path, u16 direction, i32 first, i32 length, u8* signals)
{
    std::byte* memory;
    if (i16 failed = find_cnc_signals(record, path, direction, OUT_OF_CNC, first, length, memory))
        return failed;
    copy_shared(memory, reinterpret_cast<std::byte*>(signals), length);
    return RC_OK;
}

i16 pmc_write_cnc_dido_impl(HandleRecord& record, u16 path, u16 direction, i32 first, i32 length,
                            const u8* signals)
{
    std::byte* memory;
    if (i16 failed = find_cnc_signals(record, path, direction, INTO_CNC, first, length, memory))
        return failed;
    copy_shared(reinterpret_cast<const std::byte*>(signals), memory, length);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

constexpr u16 RANGE_HEAD = offsetof(PmcRangeRecord, data);
static_assert(RANGE_HEAD == 8);
static_assert(sizeof(PmcRangeItem) == 20);
static_assert(sizeof(PmcInfoRecord) == 386);

i16 read_range(HandleRecord& record, const PmcRange& range, u16 length, PmcRangeRecord* read)
{
    if (length < RANGE_HEAD) return RC_LENGTH;
    read->area = range.area;
    read->type = range.type;
    read->first = static_cast<u16>(range.first);
    read->last = static_cast<u16>(range.last);
    const std::span data(reinterpret_cast<std::byte*>(read), length);
    return pmc_rdpmcrng_impl(record, range, data.subspan(RANGE_HEAD));
}

template <PmcWriteClass write_class>
i16 write_range(HandleRecord& record, u16 length, const PmcRangeRecord* written)
{
    if (length < RANGE_HEAD) return RC_LENGTH;
    const std::span data(reinterpret_cast<const std::byte*>(written), length);
    return pmc_wrpmcrng_impl(record, {written->area, written->type, written->first, written->last},
                             data.subspan(RANGE_HEAD), write_class);
}

i16 read_info(HandleRecord& record, u16 area, PmcInfoRecord* info)
{
    PmcAreaList list;
    if (i16 failed = pmc_rdpmcinfo_impl(record, area, list)) return failed;
    const auto number = [](u32 byte) { return static_cast<u16>(std::min(byte, 0xFFFFu)); }; // as ranges have
    info->count = static_cast<u16>(list.count);
    for (u32 i = 0; i < list.count; ++i) {
        const auto& [letter, attribute, first, last] = list.areas[i];
        info->areas[i] = {static_cast<u8>(letter), static_cast<u8>(attribute), number(first), number(last)};
    }
    return RC_OK;
}

i16 find_address(HandleRecord& record, u32 unit_type, u16 letter, u32 byte, PmcAreaEntry* area)
{
    pmc_enter_memory(record);
    const PmcPath* path = pmc_path_of_unit(record, unit_type);
    if (!path) return RC_NOT_AVAILABLE;
    if (!letter) return RC_ATTRIBUTE; // some areas have none
    PmcPlace place;
    if (i16 failed = pmc_find_area_by_letter(*path, letter, byte, 0, place)) return failed;
    *area = *place.area;
    return RC_OK;
}

i16 read_address(HandleRecord& record, u16 unit_type, u16 letter, u32 byte, PmcAddressRecord* address)
{
    PmcAreaEntry area;
    if (i16 failed = find_address(record, unit_type, letter, byte, &area)) return failed;
    *address = {area.letter, area.attribute, area.second_address, area.letter_start, area.size};
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_rdpmcrng(u16 handle, u16 area, u16 type, u16 first, u16 last, u16 length,
                                         PmcRangeRecord* range)
{
    return framed<read_range>(handle, PmcRange{area, type, first, last}, length, range);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrpmcrng(u16 handle, u16 length, const PmcRangeRecord* range)
{
    return framed<write_range<PmcWriteClass::usual>>(handle, length, range);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrpmcrng2(u16 handle, u16 length, const PmcRangeRecord* range)
{
    return framed<write_range<PmcWriteClass::extended>>(handle, length, range);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdwrpmcrng(u16 handle, i16 count, PmcRangeItem* items)
{
    return framed<run_items>(handle, count, items);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdpmcinfo(u16 handle, u16 area, PmcInfoRecord* info)
{
    return framed<read_info>(handle, area, info);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_number_of_address_entries(u16 handle, u32* count)
{
    return framed<pmc_get_number_of_address_entries_impl>(handle, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_address_entry(u16 handle, i32 first, i32 count,
                                                  PmcAddressEntryRecord* entries)
{
    return framed<pmc_get_address_entry_impl>(handle, first, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_pmc_address_map(u16 handle, u16 unit_type, u16 letter, u32 byte,
                                                    PmcAreaEntry* area)
{
    return framed<find_address>(handle, unit_type, letter, byte, area);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdpmcaddr(u16 handle, u16 unit_type, u16 letter, u32 byte,
                                          PmcAddressRecord* area)
{
    return framed<read_address>(handle, unit_type, letter, byte, area);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_cnc_dido(u16 handle, u16 path, u16 direction, i32 first, i32 length,
                                              u8* signals)
{
    return framed<pmc_read_cnc_dido_impl>(handle, path, direction, first, length, signals);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_cnc_dido(u16 handle, u16 path, u16 direction, i32 first, i32 length,
                                               const u8* signals)
{
    return framed<pmc_write_cnc_dido_impl>(handle, path, direction, first, length, signals);
}
