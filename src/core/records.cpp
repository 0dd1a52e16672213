#include "core/records.h"

#include <algorithm>
#include <cstring>

namespace kalep
{

namespace
{

// The fields of a layout, one after the other.
struct FieldWalk {
    const FieldRun* run;
    u16 left;

    explicit FieldWalk(const RecordLayout& layout) : run(layout.runs.data()), left(run->count) {}

    const FieldRun& next()
    {
        if (left == 0) left = (++run)->count;
        --left;
        return *run;
    }
};

u32 field_count(const RecordLayout& layout)
{
    u32 fields = 0;
    for (const FieldRun& run : layout.runs) fields += run.count;
    return fields;
}

} // namespace

void swap_record(const RecordLayout& layout, std::byte* record)
{
    for (const FieldRun& run : layout.runs)
        for (u16 i = 0; i < run.count; ++i, record += run.width) std::reverse(record, record + run.width);
}

void swap_records(const RecordLayout& layout, std::byte* records, u32 count)
{
    for (u32 i = 0; i < count; ++i) swap_record(layout, records + i * layout.size);
}

void convert_record(const RecordLayout& from, const std::byte* source, const RecordLayout& to,
                    std::byte* target)
{
    FieldWalk source_fields(from), target_fields(to);
    for (u32 i = field_count(from); i > 0; --i) {
        const FieldRun& field = source_fields.next();
        const u8 width = target_fields.next().width;
        const bool negative = field.is_signed && static_cast<u8>(source[field.width - 1]) & 0x80;
        std::memset(target, negative ? 0xFF : 0, width);
        std::memcpy(target, source, std::min(field.width, width));
        source += field.width;
        target += width;
    }
}

} // namespace kalep
