// Records of whole numbers that clients get as a number with decimal numbers behind it (NUMBERED_VALUES):
//
//     constexpr RecordLayout POWER_DATA = "4*i16 i32 i8 7*x8"_record;
//
//     {266, run<read_numbered<cnc_rdlpwrdat_impl, POWER_DATA, LaserPowerRecord, 8>,
//               answer<NUMBERED_VALUES<8>>>},
#pragma once

#include <algorithm>
#include <vector>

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

// ---- Bodies, from the functions that know the records ------------------------------------------------

template <auto read, const RecordLayout& fields, typename Record, u32 room>
i16 read_numbered(HandleRecord& record, NumberedValues<room>& wire)
{
    Record data{};
    if (i16 failed = read(record, &data)) return failed;
    to_numbered_values<fields>(data, wire);
    return RC_OK;
}

// From a number on.
template <auto read, const RecordLayout& fields, typename Record, u32 room, typename Count>
i16 read_numbered_list(HandleRecord& record, i16 first, Count* count, std::span<NumberedValues<room>> wire)
{
    std::vector<Record> records(wire.size());
    if (i16 failed = read(record, first, count, records.data())) return failed;
    for (u32 i = 0; i < std::min<u32>(*count, wire.size()); ++i)
        to_numbered_values<fields>(records[i], wire[i]);
    return RC_OK;
}
template <auto write, const RecordLayout& fields, typename Record, u32 room, typename Count>
i16 write_numbered_list(HandleRecord& record, i16 first, Count* count,
                        std::span<const NumberedValues<room>> wire)
{
    std::vector<Record> records(wire.size());
    for (u32 i = 0; i < wire.size(); ++i) from_numbered_values<fields>(wire[i], records[i]);
    return write(record, first, count, records.data());
}

} // namespace kalep
