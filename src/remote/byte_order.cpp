/*
 * Swaps the byte order of records where they lie, led by layouts that list their fields.
 * for_each_record cuts the bytes into whole records and convert turns one of them. Swapping twice
 * restores a record, so a plain layout serves both directions. Decimal numbers also change their
 * fields, so they need a function for each direction, which others take as a parameter. Where a
 * record tells its own kind as a number of several bytes, that kind is read while it is in the
 * host's order.
 */
#include "remote/byte_order.h"

#include <algorithm>
#include <cstring>

#include "core/tables/table.h"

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

// All or nothing: a record with fewer bytes than its layout keeps its order in every field.
void convert(const RecordLayout& layout, Bytes record)
{
    if (record.size() >= layout.size) swap_record(layout, record.data());
}

// Calls `convert_one` for each record that lies within the bytes.
template <typename ConvertOne>
void for_each_record(Bytes records, std::uint64_t size, u32 count, const ConvertOne& convert_one)
{
    // 30 bytes with a size of 12 and a count of 5 give two calls, and the last 6 bytes stay
    // untouched. A size of 0 has to stop the loop, because it would never use up the bytes and the
    // count can be as high as UINT32_MAX.
    for (; count > 0 && size > 0 && records.size() >= size; --count, records = behind(records, size))
        convert_one(records.first(size));
}

} // namespace

void convert_records(const RecordLayout& fields, Bytes records, u32 count)
{
    for_each_record(records, fields.size, count, [&](Bytes record) { convert(fields, record); });
}

// ---- Records that say themselves which fields they have ----------------------------------------------

namespace
{

// The kind is the index, so the order of the rows matters, and each row begins with the u32 that
// holds the kind.
constexpr RecordLayout OPERATIONS[OPERATION_KINDS] = {
    "u32 7*u16"_record, // 0
    "2*u32 2*u16 2*x8 3*u16"_record,
    "2*u32 11*u16"_record,
    "u32 7*u16"_record,
    "u32 5*u16 2*x8 2*u32 2*u16"_record,
    "u32 6*u16 3*u32 2*u16"_record, // 5
    "u32 8*u16"_record,
    "2*u32 5*u16 2*x8 2*u32 2*u16"_record,
    "2*u32 6*u16 4*x8 2*u32 2*u16"_record,
    "2*u32 12*u16 10*u32 12*x8 10*u32 12*x8 32*u32 32*x8 32*u32"_record,
    "2*u32 12*u16 64*x8 10*u32 12*x8 10*u32 12*x8 32*u32 32*x8 32*u32"_record, // 10
    "2*u32 4*u16 2*u32 2*u16"_record,
    "u32 6*u16"_record,
    "u32 2*u16 8*x8 6*u16"_record,
    "u32 7*u16"_record,
    "u32 6*u16"_record, // 15
};

constexpr RecordLayout RECORDED_OPERATIONS[] = {
    "u32 3*u16"_record, // 0
    "2*u32 2*u16"_record,
    "2*u32 9*u16"_record,
    "u32 7*u16"_record,
};

// Records begin with a u32 that tells their kind. Others have no more fields.
void convert_by_kind(std::span<const RecordLayout> kinds, Bytes record)
{
    // Has to come before the swap: on a little-endian host, kind 2 in the wire's order would read
    // as 33554432 and match no row.
    const u32 kind = load<u32>(record);
    convert(kind < kinds.size() ? kinds[kind] : "u32"_record, record);
}

// The type is a single byte and reads the same in both orders, so this serves both directions, and
// only decimals need the caller's `convert_values`. The 4 bytes of the head leave 8 for the value,
// which is one ValuePair. Values of other types stay as they are.
void convert_soc_entries(Bytes entries, u32 count, ConvertRecords& convert_values)
{
    for_each_record(entries, SOC_ENTRY_BYTES, count, [&](Bytes entry) {
        const Bytes value = behind(entry, 4);
        switch (load<u8>(entry)) {
        case 2:
            return convert("u16"_record, value);
        case 3:
            return convert("u32"_record, value);
        case 4:
            return convert_values(value, 1);
        }
    });
}

} // namespace

void convert_operation(Bytes operation)
{
    convert_by_kind(OPERATIONS, operation);
}
void recorded_operations_to_wire(Bytes operations, u32 count)
{
    for_each_record(operations, RECORDED_OPERATION_BYTES, count,
                    [](Bytes operation) { convert_by_kind(RECORDED_OPERATIONS, operation); });
}

// The last digit of the kind chooses what follows the first 12 bytes, so 3 and 13 are alike: three
// groups of 2 * 4 + 256 = 264 bytes, from byte 76 to byte 868. If the bytes end earlier, none of
// the three groups is turned.
void convert_board_params(Bytes params, i32 kind)
{
    convert("6*u16"_record, params);
    switch (kind % 10) {
    case 2:
        return convert("3*u32"_record, behind(params, 12));
    case 3:
    case 4:
        return convert("3*(2*u32 256*x8)"_record, behind(params, 76));
    }
}
void board_params_to_wire(Bytes params, u32)
{
    // The kind is loaded as an argument, so before the call swaps the word that holds it.
    convert_board_params(params, load<i16>(params, 2));
}

void soc_entries_to_wire(Bytes entries, u32 count)
{
    convert_soc_entries(entries, count, value_entries_to_wire);
}
void soc_entries_from_wire(Bytes entries, u32 count)
{
    convert_soc_entries(entries, count, value_entries_from_wire);
}

// Items that each begin with their kind and the number of their entries. The first word is the length of all.
void convert_assist_data(Bytes data)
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
    // The length is read in the host's order and doesn't include its own 4 bytes. One that is too
    // large is cut to the data.
    Bytes items = behind(data.first(std::min<std::size_t>(data.size(), HEAD + load<u16>(data))), HEAD);
    while (items.size() > HEAD) {
        const u8 kind = load<u8>(items), entries = load<u8>(items, 1);
        items = behind(items, HEAD);
        // Without a layout there is no entry size to skip by, so the next 4 bytes are read as
        // another head. Each round uses up at least one head, so the loop ends.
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
// Entries are rewritten in place, so both forms must have the same size.
static_assert(sizeof(WireEntry) == sizeof(ValuePair));

constexpr u16 DECIMAL = 10;

void store_entry(Bytes entry, i32 value, i32 decimals)
{
    // Value 1234 with 3 decimals ends up as 00 00 04 D2 00 0A 00 03.
    const WireEntry wire{value, DECIMAL, static_cast<i16>(decimals)};
    std::memcpy(entry.data(), &wire, sizeof wire);
    convert(WIRE_ENTRY, entry);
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
        // Swapped first and rearranged afterwards, the reverse of store_entry, because the fields
        // can't be read before.
        convert(WIRE_ENTRY, entry);
        const WireEntry wire = load<WireEntry>(entry);
        const ValuePair value{wire.value, wire.decimals};
        std::memcpy(entry.data(), &value, sizeof value);
    });
}

void convert_numbered_values(Bytes records, u32 count, u32 values, ConvertRecords& convert_values)
{
    for_each_record(records, sizeof(u32) + sizeof(ValuePair) * values, count, [&](Bytes record) {
        convert("u32"_record, record);
        convert_values(behind(record, sizeof(u32)), values);
    });
}

// ---- Records of other shapes -------------------------------------------------------------------------

void convert_variable_records(Bytes records, u32 stride, u16 kind, u32 elements, u32 count)
{
    static constexpr RecordLayout ELEMENTS[] = {{}, "u16"_record, "u32"_record, "2*u32"_record};
    // Kinds below 125 wrap round in a u16, 124 to 65535, so the one comparison below turns away
    // what is too low as well as too high. Such records stay wholly as they are.
    const u16 row = kind - 125;
    if (row >= std::size(ELEMENTS)) return;
    const RecordLayout& element = ELEMENTS[row];
    for_each_record(records, stride, count, [&](Bytes record) {
        convert("2*u16"_record, record);
        // The stride limits the elements: with 12 bytes, kind 127 has at most (12 - 4) / 4 = 2,
        // whatever `elements` says.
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
    // The kinds have gaps, so they are searched for and not used as an index. An unknown one
    // leaves the argument unchanged.
    const auto row = std::ranges::find(ARGUMENTS, kind, &Row::kind);
    if (row != std::end(ARGUMENTS)) convert(row->layout, argument);
}

} // namespace kalep
