// Records described by their fields, in the order in which they lie:
//
//     constexpr RecordLayout TIMER = "u32 2*u16 t14"_record;
//
// A field is u8, i8, u16, i16, u32, i32 or f64; t14 is a text of 14 bytes, and x8 a byte that carries
// nothing. `3*` before a field or a group in parentheses repeats it. The descriptions are read at compile
// time. They serve to turn the byte order of records, and to carry them between two layouts that hold the
// same fields in other widths.
#pragma once

#include <array>
#include <span>

#include "core/types.h"

namespace kalep
{

// Neighbouring fields of one type.
struct FieldRun {
    u16 count;
    u16 width;
    char kind; // u, i, f, t or x
};

struct RecordLayout {
    std::span<const FieldRun> runs;
    u32 size; // bytes

    constexpr u32 field_count() const
    {
        u32 fields = 0;
        for (const FieldRun& run : runs) fields += run.kind == 'x' ? 0 : run.count;
        return fields;
    }

    constexpr char kind_of(u32 field) const // u for all integers
    {
        for (const FieldRun& run : runs) {
            if (run.kind == 'x') continue;
            if (field < run.count) return run.kind == 'i' ? 'u' : run.kind;
            field -= run.count;
        }
        return 'x';
    }
};

// Integers are carried into integers, all others into their own kind.
constexpr bool have_same_fields(const RecordLayout& a, const RecordLayout& b)
{
    for (u32 field = 0; field < a.field_count(); ++field)
        if (a.kind_of(field) != b.kind_of(field)) return false;
    return a.field_count() == b.field_count();
}

// ---- Reading a description ---------------------------------------------------------------------------

template <std::size_t size>
struct RecordText {
    char text[size];
    consteval RecordText(const char (&from)[size])
    {
        for (std::size_t i = 0; i < size; ++i) text[i] = from[i];
    }
};

namespace record_text
{

// Walks through a description and calls `add` for every run, again and again for repeated groups. A mistake
// in the text stops the compiler at the throw.
template <typename Add>
constexpr const char* read_fields(const char* at, Add& add)
{
    for (;;) {
        while (*at == ' ') ++at;
        if (*at == '\0' || *at == ')') return at;

        u16 count = 0;
        while (*at >= '0' && *at <= '9') count = count * 10 + (*at++ - '0');
        if (count && *at++ != '*') throw "a number without a *";
        if (!count) count = 1;

        if (*at == '(') {
            const char* group = at + 1;
            for (u16 i = 0; i < count; ++i) at = read_fields(group, add);
            if (*at++ != ')') throw "a group without its end";
            continue;
        }
        const char kind = *at++;
        u16 size = 0; // bits, of texts bytes
        while (*at >= '0' && *at <= '9') size = size * 10 + (*at++ - '0');
        const bool integer = (kind == 'u' || kind == 'i') && (size == 8 || size == 16 || size == 32);
        const bool text = kind == 't' && size > 0;
        if (!integer && !text && !(kind == 'f' && size == 64) && !(kind == 'x' && size == 8))
            throw "not a field";
        add(FieldRun{count, text ? size : static_cast<u16>(size / 8), kind});
    }
}

template <RecordText text>
consteval std::size_t count_runs()
{
    std::size_t runs = 0;
    auto add = [&](FieldRun) { ++runs; };
    if (*read_fields(text.text, add) != '\0') throw "a ) too many";
    return runs;
}

template <RecordText text>
consteval auto read_runs()
{
    std::array<FieldRun, count_runs<text>()> runs{};
    std::size_t next = 0;
    auto add = [&](FieldRun run) { runs[next++] = run; };
    read_fields(text.text, add);
    return runs;
}

template <RecordText text>
inline constexpr auto runs = read_runs<text>();

} // namespace record_text

template <RecordText text>
inline constexpr RecordLayout record_layout = [] {
    u32 size = 0;
    for (const FieldRun& run : record_text::runs<text>) size += run.count * run.width;
    return RecordLayout{record_text::runs<text>, size};
}();

template <RecordText text>
consteval RecordLayout operator""_record()
{
    return record_layout<text>;
}

// ---- Records -----------------------------------------------------------------------------------------

// Turns every field from the host's byte order to the other one, and back.
void swap_record(const RecordLayout& layout, std::byte* record);
void swap_records(const RecordLayout& layout, std::byte* records, u32 count); // side by side

// Copies field by field. Wider fields are filled by the sign of the source's type; narrower ones keep the low
// bits. Texts are cut or filled with zeros, also behind their terminator. Both layouts have the same fields
// in the same order. Bytes that carry nothing stay as they are.
void convert_record(const RecordLayout& from, const std::byte* source, const RecordLayout& to,
                    std::byte* target);

// Between records of one layout, so that what carries nothing does not come along.
inline void copy_fields(const RecordLayout& fields, const void* from, void* to)
{
    convert_record(fields, static_cast<const std::byte*>(from), fields, static_cast<std::byte*>(to));
}

// The same for structs, checked against their descriptions: convert_record<NARROW, WIDE>(narrow, wide), and
// copy_fields<ITEM>(from, to).
template <const RecordLayout& from, const RecordLayout& to, typename Source, typename Target>
void convert_record(const Source& source, Target& target)
{
    static_assert(from.size == sizeof(Source) && to.size == sizeof(Target));
    static_assert(have_same_fields(from, to));
    convert_record(from, reinterpret_cast<const std::byte*>(&source), to,
                   reinterpret_cast<std::byte*>(&target));
}
template <const RecordLayout& fields, typename Source, typename Target>
void copy_fields(const Source& from, Target& to)
{
    convert_record<fields, fields>(from, to);
}

} // namespace kalep
