// How records travel between remote clients and bodies: in memory they are what bodies fill and read, on the
// wire their fields are big-endian. A type stands where it is wanted, as its fields (core/records.h):
//
//     {441, run<cnc_rdsyshard_impl, A1W, COUNT32, list<"2*u32 6*u16", A2W>>},
#pragma once

#include "core/records.h"
#include "core/tables/table.h"
#include "remote/byte_order.h"

namespace kalep
{

// Records that are no row of fields.
struct OwnRecords {
    u32 size; // of one
    ConvertRecords* to_wire;
    ConvertRecords* from_wire = nullptr; // for those that clients send
};

struct RecordType {
    char fields[160] = {};
    const OwnRecords* own = nullptr; // instead

    template <std::size_t length>
    consteval RecordType(const char (&text)[length])
    {
        std::copy_n(text, length, fields);
    }
    consteval RecordType(const OwnRecords& records) : own(&records) {}
    constexpr bool operator==(const RecordType&) const = default;

    constexpr bool has_fields() const { return fields[0] != '\0'; }
};

inline constexpr RecordType U16 = "u16", U32 = "u32", F64 = "f64";
inline constexpr RecordType BYTES = "x8"; // travel as they are

// Decimal numbers: ValuePair.
inline constexpr OwnRecords VALUES{sizeof(ValuePair), value_entries_to_wire, value_entries_from_wire};

// A number with decimal numbers behind it (numbered_values.h).
template <u32 count>
struct NumberedValues {
    i32 number;
    ValuePair values[count];
};
template <u32 count>
inline constexpr OwnRecords NUMBERED_VALUES{sizeof(NumberedValues<count>), numbered_values_to_wire<count>,
                                            numbered_values_from_wire<count>};

// ---- What a type says --------------------------------------------------------------------------------

template <RecordType type>
inline constexpr RecordLayout fields_of = record_layout<RecordText(type.fields)>;

template <RecordType type>
inline constexpr u32 record_size = type.has_fields() ? fields_of<type>.size : type.own->size;

// Whether a T is made of whole records of this type. Its numbers must be as wide as theirs; what a struct is
// made of, only its size can tell.
template <typename T, RecordType type>
constexpr bool holds = [] {
    using Item = std::remove_all_extents_t<T>;
    if (sizeof(T) % record_size<type> != 0) return false;
    if (type == BYTES || std::is_same_v<Item, std::byte>) return true;
    if (!std::is_arithmetic_v<Item>) return sizeof(Item) % record_size<type> == 0;
    return type.has_fields() && std::ranges::all_of(fields_of<type>.runs, [](const FieldRun& run) {
               return run.kind == 'x' || run.width == sizeof(Item);
           });
}();

// Whether a T is one such record.
template <typename T, RecordType type>
constexpr bool is_record = type == BYTES || (holds<T, type> && sizeof(T) == record_size<type>);

template <RecordType type>
consteval auto number_of()
{
    if constexpr (type == U16)
        return u16{};
    else if constexpr (type == U32)
        return u32{};
    else if constexpr (type == F64)
        return f64{};
    else if constexpr (type == VALUES)
        return ValuePair{};
    else
        return std::byte{};
}
template <RecordType type>
using Number = decltype(number_of<type>());

// ---- Conversion --------------------------------------------------------------------------------------

template <RecordType type>
void convert_fields(std::span<std::byte> records, u32 count)
{
    convert_records(fields_of<type>, records, count);
}

template <RecordType type>
inline constexpr ConvertRecords* to_wire = type.has_fields() ? convert_fields<type> : type.own->to_wire;
template <RecordType type>
inline constexpr ConvertRecords* from_wire = type.has_fields() ? convert_fields<type> : type.own->from_wire;

} // namespace kalep
