#include "cnc/machine/c_board.h"

#include <cstring>

#include <kalep/machine.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/tables/file_tables.h"

namespace kalep
{

// ---- Memory ------------------------------------------------------------------------------------------

namespace
{

constexpr u32 MOST_BYTES = 4096;

i16 check_place(HandleRecord& record, i16 type, i32 start, std::size_t length)
{
    constexpr u32 ENDS[2][2] = {{47'185'920, 60'817'408}, {20'971'520, 34'603'008}}; // by layout and area
    const bool other_area = type >= 100;
    const i16 unit = other_area ? type - 100 : type;
    const u32 end = ENDS[path_block(record).small_c_board][other_area];
    if (unit < 0 || unit > 3) return RC_ATTRIBUTE;
    if (start < 0 || static_cast<u32>(start) >= end || start % (1 << unit)) return RC_NUMBER;
    return length < 1 || length > MOST_BYTES || start + length > end ? RC_LENGTH : RC_OK;
}

i16 result_of(i32 transferred)
{
    return transferred == 0 ? RC_OK : transferred == TABLE_ABSENT ? RC_NO_OPTION : RC_LENGTH;
}

} // namespace

i16 cnc_rdcbmem2_impl(HandleRecord& record, i16 type, i32 start, std::span<std::byte> data)
{
    if (i16 wrong = check_place(record, type, start, data.size())) return wrong;
    return result_of(cbmem_read(record, start, type, data));
}

i16 cnc_wrcbmem2_impl(HandleRecord& record, i16 type, i32 start, std::span<const std::byte> data)
{
    if (i16 wrong = check_place(record, type, start, data.size())) return wrong;
    return result_of(cbmem_write(record, start, type, data));
}

// ---- Parameters --------------------------------------------------------------------------------------

namespace
{

constexpr i16 THOUSAND = 1000;

// The parameters of a thousand, from its first number on.
struct Parameters {
    i16 count;
    bool of_axes;
    u16 value_type;
    u16 kind; // one more for the values of all axes
    u16 value_size;

    u16 record_size(i16 axis) const
    {
        constexpr u16 HEAD = 4, AXES = 32;
        return HEAD + value_size * (for_all_axes(axis) ? AXES : 1);
    }
    bool for_all_axes(i16 axis) const { return of_axes && axis <= 0; }
};

const Parameters* find_parameters(i16 number)
{
    static constexpr Parameters PARAMETERS[] = {
        {16, false, 0, 1, 4},  //
        {256, false, 3, 2, 4}, //
        {128, true, 3, 2, 4},  //
        {128, false, 4, 4, 8}, //
        {32, true, 4, 4, 8},
    };
    const u32 thousand = number / THOUSAND;
    return thousand < std::size(PARAMETERS) ? &PARAMETERS[thousand] : nullptr;
}

// How the records travel. Callers' records go through a work area of 3,072 bytes.
constexpr Pieces pieces_of(u32 record_size)
{
    return {.of = 960 / record_size, .within = 3072 / record_size, .keep_count = true, .until_empty = true};
}

struct RecordHead {
    i16 number, axis;
};

RecordHead read_head(const std::byte* record)
{
    RecordHead head;
    std::memcpy(&head, record, sizeof head);
    return head;
}

} // namespace

i16 cbprm_info(HandleRecord& record, i16 number, i16 axis, CbprmInfo& info)
{
    const Parameters* const parameters = find_parameters(number);
    if (axis < -1 || axis > record.node_work_area->system.max_axes) return RC_ATTRIBUTE;
    if (parameters && parameters->of_axes != (axis != 0)) return RC_ATTRIBUTE;
    const i16 place = number % THOUSAND;
    if (!parameters || place < 0 || place >= parameters->count) return RC_NUMBER;
    const u16 kind = parameters->kind + parameters->for_all_axes(axis);
    info = {parameters->value_type, kind, parameters->record_size(axis)};
    return RC_OK;
}

i16 cnc_rdcbprm_impl(HandleRecord& record, i16 start, i16 axis, i16* end, i16* length, std::byte* records)
{
    CbprmInfo info;
    if (i16 wrong = cbprm_info(record, start, axis, info)) return wrong;
    const u32 size = info.record_size;
    i32 count = *end - start + 1;
    if (count < 1 || *length < static_cast<i32>(count * size)) return RC_LENGTH;

    const i16 result = in_pieces(&count, pieces_of(size), [&](u32 done, u32 n) {
        const u32 first = start + done;
        Output room = std::span(records + done * size, n * size);
        room.record = size;
        return ask_list(record,
                        {.command = 0x105A,
                         .arg1 = first,
                         .arg2 = first + n - 1,
                         .arg3 = axis,
                         .type = DATA_BYTES,
                         .length = static_cast<i16>(n * size)},
                        room);
    });
    if (result != RC_OK) return result;
    *end = start + count - 1;
    *length = count * size;
    return RC_OK;
}

i16 cnc_wrcbprm_impl(HandleRecord& record, i16* length, u8 flag, const std::byte* records)
{
    constexpr u8 LAST = 1;
    if (*length < i16{sizeof(RecordHead)}) return RC_LENGTH;
    const RecordHead first = read_head(records);
    CbprmInfo info;
    if (i16 wrong = cbprm_info(record, first.number, first.axis, info)) return wrong;
    const u32 size = info.record_size;
    i32 count = *length / size;
    if (count < 1) return RC_LENGTH;
    const i16 last = read_head(records + (count - 1) * size).number;
    if (last < first.number) return RC_LENGTH;
    if (last / THOUSAND != first.number / THOUSAND) return RC_NUMBER;
    if (count < last - first.number + 1) return RC_LENGTH;

    const Pieces pieces = pieces_of(size);
    const u32 all = count;
    const i16 result = in_pieces(&count, pieces, [&](u32 done, u32 n) -> Piece {
        const bool is_last = done + n == all || (done + n) % pieces.within == 0;
        return {ask(record, {.command = 0x2070,
                             .data = std::span(records + done * size, n * size),
                             .flags = is_last ? LAST : flag}),
                n};
    });
    if (result == RC_OK) *length = count * size;
    return result;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

constexpr i16 USUAL_TYPE = 2;

template <auto body, typename Bytes>
i16 reach_memory(HandleRecord& record, i16 type, i32 start, u32 size, Bytes* data)
{
    if (start < 0) return RC_NUMBER;
    if (size < 1 || size > MOST_BYTES) return RC_LENGTH;
    return body(record, type, start, std::span(data, size));
}
constexpr auto read_memory = reach_memory<cnc_rdcbmem2_impl, std::byte>;
constexpr auto write_memory = reach_memory<cnc_wrcbmem2_impl, const std::byte>;

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdcbmem(u16 handle, i32 start, u32 size, void* data)
{
    return framed<read_memory, Gate::capability>(handle, USUAL_TYPE, start, size,
                                                 static_cast<std::byte*>(data));
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcbmem2(u16 handle, i16 type, i32 start, u32 size, void* data)
{
    return framed<read_memory, Gate::capability>(handle, type, start, size, static_cast<std::byte*>(data));
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcbmem(u16 handle, i32 start, u32 size, const void* data)
{
    return framed<write_memory, Gate::capability>(handle, USUAL_TYPE, start, size,
                                                  static_cast<const std::byte*>(data));
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcbmem2(u16 handle, i16 type, i32 start, u32 size, const void* data)
{
    return framed<write_memory, Gate::capability>(handle, type, start, size,
                                                  static_cast<const std::byte*>(data));
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcbprm(u16 handle, const i16* start, i16 axis, i16* end, i16* length,
                                        void* records)
{
    return framed(handle, {start, end, length, records}, [=](HandleRecord& record) -> i16 {
        if (*start > *end || *start / THOUSAND != *end / THOUSAND) return RC_NUMBER;
        const Parameters* const parameters = find_parameters(*start);
        if (!parameters) return RC_ATTRIBUTE;
        if (*length < (*end - *start + 1) * parameters->record_size(axis)) return RC_LENGTH;
        return cnc_rdcbprm_impl(record, *start, axis, end, length, static_cast<std::byte*>(records));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcbprm(u16 handle, i16* length, const void* records)
{
    constexpr u8 NO_FLAG = 0;
    return framed(handle, {length, records}, [=](HandleRecord& record) -> i16 {
        const std::byte* const bytes = static_cast<const std::byte*>(records);
        if (*length < i16{sizeof(RecordHead)}) return RC_LENGTH;
        if (!find_parameters(read_head(bytes).number)) return RC_ATTRIBUTE;
        return cnc_wrcbprm_impl(record, length, NO_FLAG, bytes);
    });
}
