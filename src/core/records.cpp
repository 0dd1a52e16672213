#include "core/records.h"

#include <algorithm>
#include <cstring>

#include "core/text/text.h"

namespace kalep
{

namespace
{

// Walks through the fields of a record, past the bytes that carry nothing.
template <typename Byte>
struct FieldWalk {
    const FieldRun* next_run;
    Byte* at;
    const FieldRun* run = nullptr; // that of the last field
    u16 left = 0;                  // fields of the run

    FieldWalk(const RecordLayout& layout, Byte* record) : next_run(layout.runs.data()), at(record) {}

    Byte* next()
    {
        while (left == 0) {
            run = next_run++;
            if (run->kind == 'x')
                at += run->count;
            else
                left = run->count;
        }
        --left;
        at += run->width;
        return at - run->width;
    }
};

Text text_in(const std::byte* field, u16 width)
{
    const auto* text = reinterpret_cast<const char*>(field);
    return std::string_view(text, strnlen(text, width));
}

} // namespace

void swap_record(const RecordLayout& layout, std::byte* record)
{
    for (const FieldRun& run : layout.runs)
        for (u16 i = 0; i < run.count; ++i, record += run.width)
            if (run.kind != 't') std::reverse(record, record + run.width);
}

void swap_records(const RecordLayout& layout, std::byte* records, u32 count)
{
    for (u32 i = 0; i < count; ++i) swap_record(layout, records + i * layout.size);
}

void convert_record(const RecordLayout& from, const std::byte* source, const RecordLayout& to,
                    std::byte* target)
{
    FieldWalk sources(from, source);
    FieldWalk targets(to, target);
    for (u32 i = from.field_count(); i > 0; --i) {
        const std::byte* field = sources.next();
        std::byte* place = targets.next();
        const u16 width = sources.run->width, room = targets.run->width;
        if (sources.run->kind == 't') {
            copy_text(text_in(field, width), {reinterpret_cast<char*>(place), room});
            continue;
        }
        const bool negative = sources.run->kind == 'i' && static_cast<u8>(field[width - 1]) & 0x80;
        std::memset(place, negative ? 0xFF : 0, room);
        std::memcpy(place, field, std::min(width, room));
    }
}

} // namespace kalep
