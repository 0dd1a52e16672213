#include "cnc/offsets/tool_sizes.h"

#include <algorithm>
#include <cstring>

#include <kalep/servo.h>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/tables/file_tables.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

// ---- Sizes -------------------------------------------------------------------------------------------

struct SizeForm {
    u16 read, write; // commands
    u32 in_request;
    u32 bytes; // that travel
};
template <typename Size>
constexpr SizeForm FORM{};
template <>
constexpr SizeForm FORM<ToolGeomSizeRecord>{0x10CE, 0x2170, 48, offsetof(ToolGeomSizeRecord, reserved)};
template <>
constexpr SizeForm FORM<ToolGeomSizeExtRecord>{0x10CF, 0x2187, 34, sizeof(ToolGeomSizeExtRecord)};
template <>
constexpr SizeForm FORM<ToolGeomSizeExt2Record>{0x1102, 0x21FC, 18, sizeof(ToolGeomSizeExt2Record)};

template <typename Size>
void copy_sizes(const Size* from, Size* to, u32 count)
{
    for (u32 i = 0; i < count; ++i) std::memcpy(to + i, from + i, FORM<Size>.bytes);
}

template <typename Size>
i16 read_sizes(HandleRecord& record, i16 select, i16 start, i16* count, Size* sizes)
{
    constexpr SizeForm form = FORM<Size>;
    return in_pieces(count, {.of = form.in_request, .end = RC_NUMBER}, [&](u32 done, u32 n) {
        Size answer[form.in_request];
        const Question question{.command = form.read,
                                .arg1 = select,
                                .arg2 = start + done,
                                .type = DATA_BYTES,
                                .length = static_cast<i16>(n * sizeof(Size))};
        const Piece piece = ask_list(record, question, std::span(answer, n));
        copy_sizes(answer, sizes + done, piece.count);
        return piece;
    });
}

template <typename Size>
i16 write_sizes(HandleRecord& record, i16 select, i16 option, i16 start, i16* count, const Size* sizes)
{
    constexpr SizeForm form = FORM<Size>;
    return in_pieces(count, {.of = form.in_request}, [&](u32 done, u32 n) -> Piece {
        Size sent[form.in_request] = {};
        copy_sizes(sizes + done, sent, n);
        const Question question{.command = form.write,
                                .arg1 = select,
                                .arg2 = start + done,
                                .arg3 = option,
                                .data = std::span(sent, n)};
        const Reply reply = ask(record, question);
        const u32 taken = std::max<i16>(reply.length, 0) / sizeof(Size);
        const bool no_more = done > 0 && reply == RC_NUMBER && reply.detail == 1;
        return {no_more ? i16{RC_OK} : reply.result, taken, no_more};
    });
}

} // namespace

i16 cnc_rdtlgeomsize_impl(HandleRecord& record, i16 select, i16 start, i16* count, ToolGeomSizeRecord* sizes)
{
    return read_sizes(record, select, start, count, sizes);
}

i16 cnc_rdtlgeomsize_ext_impl(HandleRecord& record, i16 select, i16 start, i16* count,
                              ToolGeomSizeExtRecord* sizes)
{
    return read_sizes(record, select, start, count, sizes);
}

i16 cnc_rdtlgeomsize_ext2_impl(HandleRecord& record, i16 select, i16 start, i16* count,
                               ToolGeomSizeExt2Record* sizes)
{
    return read_sizes(record, select, start, count, sizes);
}

i16 cnc_wrtlgeomsize_ext_impl(HandleRecord& record, i16 select, i16 option, i16 start, i16* count,
                              const ToolGeomSizeExtRecord* sizes)
{
    return write_sizes(record, select, option, start, count, sizes);
}

i16 cnc_wrtlgeomsize_ext2_impl(HandleRecord& record, i16 select, i16 option, i16 start, i16* count,
                               const ToolGeomSizeExt2Record* sizes)
{
    return write_sizes(record, select, option, start, count, sizes);
}

// ---- Lengths -----------------------------------------------------------------------------------------

i16 cnc_rdofslength_impl(HandleRecord& record, u32 (&words)[2])
{
    return read_ofs_length_entry(record, record.path_index, words) == 0 ? RC_OK : RC_BUSY;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

constexpr i16 ANIMATED_TOOLS = 24; // of a kind

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlgeomsize(u16 handle, i16 select, i16 start, i16* count,
                                             ToolGeomSizeRecord* sizes)
{
    return framed<cnc_rdtlgeomsize_impl>(handle, select, start, count, sizes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlgeomsize_ext(u16 handle, i16 select, i16 start, i16* count,
                                                 ToolGeomSizeExtRecord* sizes)
{
    return framed<cnc_rdtlgeomsize_ext_impl>(handle, select, start, count, sizes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlgeomsize_ext2(u16 handle, i16 select, i16 start, i16* count,
                                                  ToolGeomSizeExt2Record* sizes)
{
    return framed<cnc_rdtlgeomsize_ext2_impl>(handle, select, start, count, sizes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtlgeomsize(u16 handle, i16 select, i16 option, i16 start, i16* count,
                                             const ToolGeomSizeRecord* sizes)
{
    return framed<write_sizes<ToolGeomSizeRecord>>(handle, select, option, start, count, sizes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtlgeomsize_ext(u16 handle, i16 select, i16 option, i16 start, i16* count,
                                                 const ToolGeomSizeExtRecord* sizes)
{
    return framed<cnc_wrtlgeomsize_ext_impl>(handle, select, option, start, count, sizes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtlgeomsize_ext2(u16 handle, i16 select, i16 option, i16 start, i16* count,
                                                  const ToolGeomSizeExt2Record* sizes)
{
    return framed<cnc_wrtlgeomsize_ext2_impl>(handle, select, option, start, count, sizes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdofslength(u16 handle, u32* lengths)
{
    return framed<Gate::capability>(handle, {lengths}, [=](HandleRecord& record) -> i16 {
        u32 words[2];
        if (i16 failed = cnc_rdofslength_impl(record, words)) return failed;
        std::ranges::copy(words, lengths);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_anmtlradius(u16 handle, u16 kind, i16 start, i16* count,
                                               AnmToolRadiusRecord* tools)
{
    return framed(handle, {count, tools}, [&](HandleRecord& record) -> i16 {
        if (kind > 1) return RC_ATTRIBUTE;
        if (start < 1 || start > ANIMATED_TOOLS) return RC_NUMBER;
        if (*count < 1 || *count > ANIMATED_TOOLS) return RC_LENGTH;
        u32 places = std::min<i32>(*count, ANIMATED_TOOLS + 1 - start); // of this kind's list
        if (read_anm_tool_radius(record, record.path_index, kind, start, places, std::span(tools, places)) !=
            0)
            return RC_UNKNOWN;
        *count = static_cast<i16>(places);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wr_anmtlradius(u16 handle, u16 kind, const i16* count,
                                               const AnmToolRadiusRecord* tools)
{
    return framed(handle, {count, tools}, [&](HandleRecord& record) -> i16 {
        if (kind > 1) return RC_ATTRIBUTE;
        if (*count < 1 || *count > ANIMATED_TOOLS) return RC_LENGTH;
        return ask(record,
                   {.command = 0x22CA, .arg1 = kind, .arg2 = *count, .data = std::span(tools, *count)});
    });
}
