#include "core/handle/param_readers.h"

#include <algorithm>

#include "core/tables/axis_tables.h"
#include "core/tables/params.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

i16 read_current(HandleRecord& record, u16 number, i32 axis, ParamReadRecord& read,
                 AxisNumbering numbering = AxisNumbering::standard)
{
    ParamCursor cursor;
    if (param_cursor_init(record, cursor, {.path = record.path_index, .numbering = numbering}) != 0)
        return RC_UNKNOWN;
    return param_read(cursor, number, axis, read) == 0 ? RC_OK : RC_NUMBER;
}

template <typename T>
i16 read_all_axes(HandleRecord& record, u16 number, std::span<T> values,
                  AxisNumbering numbering = AxisNumbering::standard)
{
    ParamReadRecord read;
    if (i16 failed = read_current(record, number, ALL_ELEMENTS, read, numbering)) return failed;
    for (u32 i = 0; i < values.size(); ++i)
        values[i] = i < read.count ? static_cast<T>(read.values[i].value) : 0;
    return RC_OK;
}

// An axis whose unit is unknown has three places.
u32 decimal_digits(HandleRecord& record, u32 path, i32 axis, const PathField<u32>& read_one_more)
{
    u32 code = 0x10, one_more = 0;
    read_axis_unit_code_sel(record, path, axis, AxisNumbering::standard, code);
    if (!(code & 1)) read_one_more(record, path, one_more);
    return unit_decimals(code) + (one_more != 0);
}

} // namespace

i16 read_param_bit(HandleRecord& record, u16 number, u8 mask, u8& set)
{
    return read_param_bit_on(record, number, 0, mask, set);
}

bool param_bit(HandleRecord& record, u16 number, int bit)
{
    u8 set = 0;
    read_param_bit(record, number, 1 << bit, set);
    return set != 0;
}

i16 read_param_bit_on(HandleRecord& record, u16 number, i32 axis, u8 mask, u8& set)
{
    ParamReadRecord read;
    if (i16 failed = read_current(record, number, axis, read)) return failed;
    set = (read.values[0].value & mask) != 0;
    return RC_OK;
}

i16 read_param_axis_bytes(HandleRecord& record, u16 number, std::span<u8> values, AxisNumbering numbering)
{
    return read_all_axes(record, number, values, numbering);
}

i16 read_param_axis_words(HandleRecord& record, u16 number, std::span<u16> values)
{
    return read_all_axes(record, number, values);
}

i16 read_param_axis_dwords(HandleRecord& record, u16 number, std::span<u32> values)
{
    return read_all_axes(record, number, values);
}

u32 axis_decimal_digits(HandleRecord& record, i32 axis)
{
    return decimal_digits(record, record.path_index, axis, read_programs_in_inch);
}

u32 axis_decimal_digits_alt(HandleRecord& record, i32 axis)
{
    return decimal_digits(record, record.path_index, axis, read_machine_in_inch);
}

u32 axis_decimal_digits_mapped(HandleRecord& record, i32 axis)
{
    i32 path = record.path_index, index = -1;
    axis_alt_to_path_index(record, record.path_index, axis, path, index);
    return decimal_digits(record, path, index, read_programs_in_inch);
}

} // namespace kalep
