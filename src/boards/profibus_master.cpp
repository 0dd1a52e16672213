#include <algorithm>
#include <cstring>
#include <initializer_list>

#include "boards/board_records.h"
#include "boards/profibus.h"
#include "core/handle/frame.h"

using namespace kalep;

namespace kalep
{

namespace
{

enum Detail : u16 { WRONG_NODE = 1, WRONG_SLOT = 2, WRONG_KIND = 3, WRONG_FUNCTION = 5 };

bool is_one_of(i16 kind, std::initializer_list<i16> kinds)
{
    return std::ranges::find(kinds, kind) != kinds.end();
}

// Some kinds need bytes of the caller's.
i16 refuse_without_bytes(HandleRecord& record)
{
    return refuse(record, RC_ATTRIBUTE, 3, 0);
}

// ---- Parameters --------------------------------------------------------------------------------------

// A u16 count in the record, with the bytes that it counts behind it.
struct CountedBytes {
    u16 offset;
    u16 room;
    u16 detail;          // when there are more
    i8 selected_by = -1; // which byte of the selection; -1: they are only read
};

struct ParamKind {
    i16 kind;
    u16 size;
    u16 sent_at;       // offset in the data that are sent
    u8 selectors;      // bytes that the board needs to find them
    RecordLayout read; // without what is counted
    RecordLayout written;
    RecordLayout selection;
    std::span<const CountedBytes> counted = {};
};

constexpr CountedBytes COUNTED_0[] = {{64, 62, 130, 24}};
constexpr CountedBytes COUNTED_21[] = {{24, 201, 190, 22}, {228, 128, 200}, {358, 30, 210, 26}};
constexpr CountedBytes COUNTED_40[] = {{2, 128, 232, 2}};

constexpr ParamKind PARAM_KINDS[] = {
    {0, 128, 32, 0, "2*u8 3*u16 2*u8 2*x8 u32 4*u8 3*u16 6*x8 t32"_record,
     "2*u8 3*u16 2*u8 2*x8 u32 4*u8 3*u16"_record, "15*u8 9*x8 2*u8"_record, COUNTED_0},
    {1, 6, 16, 0, "2*u8 u16 u8"_record, "2*u8 u16"_record, "3*u8"_record},
    {20, 4, 16, 1, "4*u8"_record, "4*u8"_record, "4*u8"_record},
    {21, 390, 32, 1, "4*u8 12*x8 4*u8 u16 u8"_record, "4*u8 12*x8 4*u8 u16 u8"_record,
     "4*u8 12*x8 8*u8 2*x8 2*u8"_record, COUNTED_21},
    {22, 8, 16, 1, "4*u8 u16 u8"_record, "4*u8 u16 u8"_record, "6*u8"_record},
    {40, 132, 16, 2, "2*u8"_record, "2*u8"_record, "4*u8"_record, COUNTED_40},
    {41, 14, 16, 2, "6*u8 2*u16 3*u8"_record, "6*u8 2*u16 2*u8"_record, "10*u8"_record},
};

const ParamKind* find_kind(i16 kind)
{
    const auto found = std::ranges::find(PARAM_KINDS, kind, &ParamKind::kind);
    return found == std::end(PARAM_KINDS) ? nullptr : found;
}

// Copies the count, and the bytes if it finds room for them.
bool copy_counted(const CountedBytes& bytes, const std::byte* from, std::byte* to)
{
    u16 count;
    std::memcpy(&count, from + bytes.offset, sizeof count);
    std::memcpy(to + bytes.offset, &count, sizeof count);
    if (count > bytes.room) return false;
    std::memcpy(to + bytes.offset + sizeof count, from + bytes.offset + sizeof count, count);
    return true;
}

} // namespace

u16 pbm_param_size(i16 kind)
{
    const ParamKind* const found = find_kind(kind);
    return found ? found->size : 0;
}

i16 pbm_rd_param_impl(HandleRecord& record, i16 kind, const u8* selector, PbmParamRecord* params)
{
    const ParamKind* const found = find_kind(kind);
    if (!found) return refuse(record, RC_DATA, 2, WRONG_KIND);
    if (found->selectors && !selector) return refuse_without_bytes(record);
    const u8 first = found->selectors > 0 ? selector[0] : 0, second = found->selectors > 1 ? selector[1] : 0;

    PbmParamRecord answer;
    if (i16 failed = board_request(record, to_field_bus(0x0101, kind, first, second), answer)) return failed;
    const auto* const from = reinterpret_cast<const std::byte*>(&answer);
    auto* const to = reinterpret_cast<std::byte*>(params);
    std::memset(params, 0, sizeof *params);
    copy_fields(found->read, from, to);
    i16 result = RC_OK;
    for (const CountedBytes& bytes : found->counted)
        if (!copy_counted(bytes, from, to)) result = refuse(record, RC_DATA, 2, bytes.detail);
    return result;
}

i16 pbm_wr_param_impl(HandleRecord& record, i16 kind, const u8* selection, const PbmParamRecord* params)
{
    const ParamKind* const found = find_kind(kind);
    if (!found) return refuse(record, RC_DATA, 2, WRONG_KIND);
    std::byte data[32 + sizeof *params] = {};
    std::byte* const sent = data + found->sent_at;
    const auto* const from = reinterpret_cast<const std::byte*>(params);
    copy_fields(found->selection, selection, data);
    copy_fields(found->written, from, sent);
    i16 result = RC_OK;
    for (const CountedBytes& bytes : found->counted) {
        if (bytes.selected_by < 0 || copy_counted(bytes, from, sent)) continue;
        if (selection[bytes.selected_by])
            result = refuse(record, RC_DATA, 2, bytes.detail);
        else // the board doesn't look at them
            std::memcpy(sent + bytes.offset + sizeof(u16), from + bytes.offset + sizeof(u16), bytes.room);
    }
    if (result != RC_OK) return result;
    BoardRequest request = to_field_bus(0x0102, kind);
    request.data = std::span(data).first(found->sent_at + found->size);
    return board_request(record, request);
}

// ---- What else the master does -----------------------------------------------------------------------

i16 pbm_chg_mode_impl(HandleRecord& record, u8 mode, PbmModeRecord* state)
{
    return read_record(record, to_field_bus(0x0108, mode), "u8 x8 u16"_record, state);
}

namespace
{

// Bytes that have to arrive in full.
i16 read_bytes(HandleRecord& record, const BoardRequest& request, u32 least, u32 most, u8* bytes)
{
    std::byte answer[BOARD_DATA_BYTES];
    const Reply reply = board_request(record, request, answer);
    if (reply != RC_OK) return reply;
    if (reply.bytes < least || reply.bytes > most) return refuse(record, RC_DATA, 0, 0);
    std::memcpy(bytes, answer, least);
    return RC_OK;
}

} // namespace

} // namespace kalep

// ---- Exports -----------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pbm_rd_param(u16 handle, i16 kind, const u8* selector, PbmParamRecord* params)
{
    return framed<pbm_rd_param_impl, Gate::capability>(handle, kind, Optional{selector}, params);
}

KALEP_EXPORT i16 KALEP_CALL pbm_wr_param(u16 handle, i16 kind, const u8* selection,
                                         const PbmParamRecord* params)
{
    return framed<pbm_wr_param_impl, Gate::capability>(handle, kind, selection, params);
}

KALEP_EXPORT i16 KALEP_CALL pbm_ini_prm(u16 handle, i16 kind, const u8* value)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        const bool needs_value = is_one_of(kind, {270, 271, 272});
        if (!needs_value && !is_one_of(kind, {0, 1, 2, 3, 4, 6, 7, 8, 9, 260, 999}))
            return refuse(record, RC_DATA, 2, WRONG_KIND);
        if (needs_value && !value) return refuse_without_bytes(record);
        return board_request(record, to_field_bus(0x0103, kind, needs_value ? *value : u8{0}));
    });
}

KALEP_EXPORT i16 KALEP_CALL pbm_rd_subprm(u16 handle, i16 kind, const u8* argument, u8* params)
{
    return framed<Gate::capability>(handle, {params}, [&](HandleRecord& record) -> i16 {
        if (kind != 100) {
            if (!is_one_of(kind, {0, 1, 10, 11, 20})) return refuse(record, RC_DATA, 2, WRONG_FUNCTION);
            return read_record(record, to_field_bus(0x0106, kind), "u8"_record, params);
        }
        if (!argument) return refuse_without_bytes(record);
        return read_record(record, to_field_bus(0x0106, kind, argument[0], argument[1]), "3*u8"_record,
                           params);
    });
}

KALEP_EXPORT i16 KALEP_CALL pbm_exe_subfunc(u16 handle, i16 function, const u8* argument)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (is_one_of(function, {20, 21, 100})) return board_request(record, to_field_bus(0x0105, function));
        if (!is_one_of(function, {0, 1, 10})) return refuse(record, RC_DATA, 2, WRONG_FUNCTION);
        if (!argument) return refuse_without_bytes(record);
        return board_request(record, to_field_bus(0x0105, function, argument[0], argument[1]));
    });
}

KALEP_EXPORT i16 KALEP_CALL pbm_chg_mode(u16 handle, u8 mode, PbmModeRecord* state)
{
    return framed<pbm_chg_mode_impl, Gate::capability>(handle, mode, state);
}

KALEP_EXPORT i16 KALEP_CALL pbm_rd_errcode(u16 handle, u16* codes)
{
    return framed<read_record, Gate::capability>(handle, to_field_bus(0x0107), "8*u16"_record, codes);
}

KALEP_EXPORT i16 KALEP_CALL pbm_rd_cominfo(u16 handle, i16 kind, PbmComInfo* info)
{
    const RecordLayout fields = kind == 0 ? "u8"_record : kind == 1 ? "3*u16"_record : ""_record;
    return framed<read_record, Gate::capability>(handle, to_field_bus(0x0109, kind), fields, info);
}

KALEP_EXPORT i16 KALEP_CALL pbm_rd_allslvtbl(u16 handle, u8* table)
{
    return framed<read_record, Gate::capability>(handle, to_field_bus(0x0104), "800*u8"_record, table);
}

KALEP_EXPORT i16 KALEP_CALL pbm_rd_nodetable(u16 handle, i16 node, u8* table)
{
    return framed<Gate::capability>(handle, {table}, [&](HandleRecord& record) -> i16 {
        const BoardRequest request = to_field_bus(0x010B, node);
        if (node == -1) return read_bytes(record, request, 126, BOARD_DATA_BYTES, table);
        if (i16 failed = check_ranges(record, {{node, 0, 125, WRONG_NODE}}, RC_ATTRIBUTE)) return failed;
        return read_bytes(record, request, 1, 1, table);
    });
}

KALEP_EXPORT i16 KALEP_CALL pbm_rd_nodeinfo(u16 handle, i16 node, i16 count, u8* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        if (i16 failed = check_ranges(record, {{node, 0, 125, WRONG_NODE}, {count, 1, 126, 9}}, RC_ATTRIBUTE))
            return failed;
        return read_bytes(record, to_field_bus(0x010C, node, count), count * 8, count * 8, info);
    });
}

KALEP_EXPORT i16 KALEP_CALL pbm_rd_slot(u16 handle, u16* slot)
{
    return framed<read_word, Gate::capability>(handle, to_field_bus(0x010D), slot);
}

KALEP_EXPORT i16 KALEP_CALL pbm_rd_slotinfo(u16 handle, i16 slot, i16 count, u8* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        if (i16 failed =
                check_ranges(record, {{slot, 0, 127, WRONG_SLOT}, {count, 1, 128, 10}}, RC_ATTRIBUTE))
            return failed;
        return read_bytes(record, to_field_bus(0x010E, slot, count), count * 16, count * 16, info);
    });
}
