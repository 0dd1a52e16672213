// Records of whole numbers that clients get as a number with decimal numbers behind it (NUMBERED_VALUES). A
// small body stands between such a command and its function:
//
//     constexpr RecordLayout ZONE = "i16 2*x8 3*i32"_record;
//
//     i16 read_zone(HandleRecord& record, NumberedValues<3>& wire)
//     {
//         ZoneRecord zone;
//         if (i16 failed = cnc_rdzone_impl(record, &zone)) return failed;
//         to_numbered_values<ZONE>(zone, wire);
//         return RC_OK;
//     }
#pragma once

#include "core/records.h"
#include "remote/call.h"

namespace kalep
{

// The first field becomes the number; the others become values without decimals, and zeros follow them.
template <const RecordLayout& fields, typename Record, u32 room>
void to_numbered_values(const Record& record, NumberedValues<room>& wire)
{
    static_assert(fields.size == sizeof(Record) && fields.field_count() <= 1 + room);
    static constexpr FieldRun WORDS[] = {{static_cast<u16>(fields.field_count()), sizeof(i32), 'i'}};
    i32 words[1 + room] = {};
    convert_record(fields, reinterpret_cast<const std::byte*>(&record),
                   {WORDS, sizeof(i32) * fields.field_count()}, reinterpret_cast<std::byte*>(words));
    wire.number = words[0];
    for (u32 i = 0; i < room; ++i) wire.values[i] = {words[1 + i], 0};
}

// The decimals that the client sends mean nothing.
template <const RecordLayout& fields, typename Record, u32 room>
void from_numbered_values(const NumberedValues<room>& wire, Record& record)
{
    static_assert(fields.size == sizeof(Record) && fields.field_count() <= 1 + room);
    static constexpr FieldRun WORDS[] = {{static_cast<u16>(fields.field_count()), sizeof(i32), 'i'}};
    i32 words[1 + room] = {wire.number};
    for (u32 i = 0; i < room; ++i) words[1 + i] = wire.values[i].value;
    convert_record({WORDS, sizeof(i32) * fields.field_count()}, reinterpret_cast<const std::byte*>(words),
                   fields, reinterpret_cast<std::byte*>(&record));
}

} // namespace kalep
