#include "remote/byte_order.h"

#include <algorithm>
#include <cstring>

#include "core/tables/table.h"
#include "remote/record_types.h"

namespace kalep
{

namespace
{

using Bytes = std::span<std::byte>;

template <typename T>
T load(Bytes bytes, u32 offset = 0)
{
    T value{};
    if (bytes.size() >= offset + sizeof(T)) std::memcpy(&value, bytes.data() + offset, sizeof(T));
    return value;
}

// The bytes behind; none when there are fewer.
Bytes behind(Bytes bytes, std::uint64_t size)
{
    return bytes.subspan(std::min<std::uint64_t>(size, bytes.size()));
}

void convert(const RecordLayout& layout, Bytes record)
{
    if (record.size() >= layout.size) swap_record(layout, record.data());
}

// Calls `convert_one` for each record that lies within the bytes.
template <typename ConvertOne>
void for_each_record(Bytes records, std::uint64_t size, u32 count, const ConvertOne& convert_one)
{
    for (; count > 0 && size > 0 && records.size() >= size; --count, records = behind(records, size))
        convert_one(records.first(size));
}

} // namespace

void convert_record_byte_order(u16 type, Bytes records, u32 count)
{
    if (type >= std::size(RECORD_TYPES)) return;
    const auto& [number, fields, kinds, convert_all] = RECORD_TYPES[type];
    if (convert_all) return convert_all(records, count);

    for (; count > 0 && fields.size > 0 && !records.empty();
         --count, records = behind(records, fields.size)) {
        const u32 kind = load<u32>(records);
        convert(kinds.empty() ? fields : kind < kinds.size() ? kinds[kind] : "u32"_record, records);
    }
}

// ---- Types with a walk of their own ------------------------------------------------------------------

namespace
{

void convert_board_parameters(Bytes record, i32 kind)
{
    convert("6*u16"_record, record);
    switch (kind % 10) {
    case 2:
        return convert("3*u32"_record, behind(record, 12));
    case 3:
    case 4:
        return convert("3*(2*u32 256*x8)"_record, behind(record, 76));
    }
}

void convert_tool_values(Bytes records, u32 count, void (*convert_entries)(Bytes, u32))
{
    for_each_record(records, 12, count, [&](Bytes record) {
        const Bytes value = behind(record, 4);
        switch (load<u8>(record)) {
        case 2:
            return convert("u16"_record, value);
        case 3:
            return convert("u32"_record, value);
        case 4:
            return convert_entries(value, 1);
        }
    });
}

} // namespace

void convert_record_152(Bytes record, u32)
{
    convert_board_parameters(record, load<i16>(record, 2));
}
void convert_record_153(Bytes record, u32 kind)
{
    convert_board_parameters(record, static_cast<i32>(kind));
}
void convert_records_187(Bytes records, u32 count)
{
    convert_tool_values(records, count, value_entries_to_wire);
}
void convert_records_188(Bytes records, u32 count)
{
    convert_tool_values(records, count, value_entries_from_wire);
}

// Items that each begin with their kind and the number of their entries. The record's first word is the
// length of all.
void convert_record_220(Bytes record, u32)
{
    static constexpr RecordLayout ENTRIES[] = {
        "2*x8 u16 12*x8"_record, // 0
        "8*x8"_record,
        "u16 70*x8"_record,
        "2*x8 u16 2*u32 2*u16 4*x8"_record,
        "2*x8 u16 2*u32 2*u16 4*x8"_record,
        "u16 2*x8 2*u32 2*u16 4*x8"_record, // 5
        "3*u32 2*u16 4*x8"_record,
        "3*u32 2*u16 4*x8"_record,
        "u16 6*x8"_record, // always one
    };
    constexpr u32 HEAD = 4;
    Bytes items = behind(record.first(std::min<std::size_t>(record.size(), HEAD + load<u16>(record))), HEAD);
    while (items.size() > HEAD) {
        const u8 kind = load<u8>(items), entries = load<u8>(items, 1);
        items = behind(items, HEAD);
        if (kind >= std::size(ENTRIES)) continue;
        const RecordLayout& layout = ENTRIES[kind];
        const u32 count = kind == 8 ? 1 : entries;
        for_each_record(items, layout.size, count, [&](Bytes entry) { convert(layout, entry); });
        items = behind(items, count * layout.size);
    }
}

// ---- Decimal numbers ---------------------------------------------------------------------------------

namespace
{

// In the wire's order, but still in the host's byte order.
struct WireEntry {
    i32 value;
    u16 base;
    i16 decimals;
};
constexpr RecordLayout WIRE_ENTRY = "u32 2*u16"_record;
static_assert(sizeof(WireEntry) == sizeof(ValuePair));

constexpr u16 DECIMAL = 10;

void store_entry(Bytes entry, i32 value, i32 decimals)
{
    const WireEntry wire{value, DECIMAL, static_cast<i16>(decimals)};
    std::memcpy(entry.data(), &wire, sizeof wire);
    convert(WIRE_ENTRY, entry);
}

constexpr RecordLayout GROUP_HEAD = "u32 2*u16"_record;

void convert_groups(Bytes groups, u32 count, u32 entries, void (*convert_entries)(Bytes, u32))
{
    for_each_record(groups, GROUP_HEAD.size + std::uint64_t{sizeof(ValuePair)} * entries, count,
                    [&](Bytes group) {
                        convert(GROUP_HEAD, group);
                        convert_entries(behind(group, GROUP_HEAD.size), entries);
                    });
}

} // namespace

void value_entries_to_wire(Bytes entries, u32 count)
{
    for_each_record(entries, sizeof(ValuePair), count, [](Bytes entry) {
        const auto [value, decimals] = load<ValuePair>(entry);
        store_entry(entry, value, decimals);
    });
}

void value_entries_from_wire(Bytes entries, u32 count)
{
    for_each_record(entries, sizeof(ValuePair), count, [](Bytes entry) {
        convert(WIRE_ENTRY, entry);
        const WireEntry wire = load<WireEntry>(entry);
        const ValuePair value{wire.value, wire.decimals};
        std::memcpy(entry.data(), &value, sizeof value);
    });
}

void values_to_wire_entries(std::span<const u32> values, Bytes entries)
{
    auto value = values.begin();
    for_each_record(entries, sizeof(ValuePair), values.size(),
                    [&](Bytes entry) { store_entry(entry, static_cast<i32>(*value++), 0); });
}

void value_groups_to_wire(Bytes groups, u32 count, u32 entries)
{
    convert_groups(groups, count, entries, value_entries_to_wire);
}

void value_groups_from_wire(Bytes groups, u32 count, u32 entries)
{
    convert_groups(groups, count, entries, value_entries_from_wire);
}

// ---- Records of other shapes -------------------------------------------------------------------------

void convert_variable_records(Bytes records, u32 stride, u16 kind, u32 elements, u32 count)
{
    static constexpr RecordLayout ELEMENTS[] = {{}, "u16"_record, "u32"_record, "2*u32"_record};
    const u16 row = kind - 125;
    if (row >= std::size(ELEMENTS)) return;
    const RecordLayout& element = ELEMENTS[row];
    for_each_record(records, stride, count, [&](Bytes record) {
        convert("2*u16"_record, record);
        for_each_record(behind(record, 4), element.size, elements,
                        [&](Bytes each) { convert(element, each); });
    });
}

void convert_argument_byte_order(u16 kind, Bytes argument)
{
    struct Row {
        u16 kind;
        RecordLayout layout;
    };
    static constexpr Row ARGUMENTS[] = {
        {1, "4*u32 2*(u16 2*x8) u16"_record},
        {2, "u32 u16 2*x8 6*u16"_record},
        {3, "6*(u16 2*x8) 3*u16"_record},
        {4, "u16 2*x8 u16"_record},
        {5, "3*u16"_record},
        {6, "16*u16"_record},
        {7, "10*u16"_record},
        {101, "u32 u16"_record},
        {102, "5*u32 u16 2*x8 2*u16"_record},
        {103, "6*(u16 2*x8) 3*u16"_record},
        {104, "u16 2*x8 u16"_record},
        {105, "3*u16"_record},
        {106, "8*u16"_record},
        {107, "4*x8 u16 6*x8 u16 2*x8 6*u16"_record},
        {108, "10*u16"_record},
        {201, "u32"_record},
    };
    const auto row = std::ranges::find(ARGUMENTS, kind, &Row::kind);
    if (row != std::end(ARGUMENTS)) convert(row->layout, argument);
}

} // namespace kalep
