#include "cnc/servo/learning.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/records.h"
#include "core/tables/service_tables.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

constexpr u8 NOT_IN_USE = 0xFF;

constexpr RecordLayout INFO = "8*u32 u8 3*x8 4*u32 6*u16 8*u32 u8 3*x8"_record;
constexpr RecordLayout INFO2 = "8*u32 u8 3*x8 20*u32 6*u16 8*u32 u8 3*x8"_record;

template <const RecordLayout& layout, typename Info>
i16 read_info(HandleRecord& record, u16 command, i16 number, Info* info)
{
    Info answer;
    const i16 result = ask(
        record, {.command = command, .arg1 = number, .type = DATA_BYTES, .length = sizeof answer}, answer);
    if (result == RC_OK) convert_record<layout, layout>(answer, *info);
    return result;
}

} // namespace

// ---- Information -------------------------------------------------------------------------------------

i16 cnc_rdlrninfo_impl(HandleRecord& record, i16 number, LearnInfo* info)
{
    return read_info<INFO>(record, 0x212C, number, info);
}

i16 cnc_rdlrninfo2_impl(HandleRecord& record, i16 number, LearnInfo2* info)
{
    return read_info<INFO2>(record, 0x2205, number, info);
}

i16 cnc_wrlrninfo_impl(HandleRecord& record, i16 a, i16 b, const char* text)
{
    return ask(record, {.command = 0x212D, .arg1 = a, .arg2 = b, .data = text, .type = DATA_BYTES_4});
}

i16 cnc_rdlrninfol_impl(HandleRecord& record, i16 a, i16 b, i16* count, LearnInfoL* infos)
{
    const std::span room(infos, std::max<i16>(*count, 0));
    std::byte sent[100] = {};
    std::ranges::copy(std::as_bytes(room).first(std::min(room.size_bytes(), sizeof sent)), sent);
    const Piece piece = ask_list(
        record, {.command = 0x2147, .arg1 = a, .arg2 = b, .arg3 = *count, .data = std::span(sent)}, room);
    if (piece.result != RC_OK) return piece.result;
    const std::span came = room.first(piece.count);
    *count = static_cast<i16>(std::ranges::find(came, NOT_IN_USE, &LearnInfoL::state) - came.begin());
    return RC_OK;
}

// ---- Profiles ----------------------------------------------------------------------------------------

i16 cnc_rdlrnprfcmnt_impl(HandleRecord& record, i16 first, i16 b, i16* count, LearnProfileComment* comments)
{
    constexpr u32 PIECE = 48;
    LearnProfileComment entries[PIECE];
    i16 in_use = 0;
    const auto read = [&](u32 done, u32 n) {
        const Piece piece = ask_list(record,
                                     {.command = 0x214C,
                                      .arg1 = first + done,
                                      .arg2 = b,
                                      .arg3 = n,
                                      .type = DATA_BYTES,
                                      .length = static_cast<i16>(n * sizeof *entries)},
                                     std::span(entries, n));
        if (piece.result != RC_OK) return piece;
        for (const LearnProfileComment& entry : std::span(entries, piece.count)) {
            LearnProfileComment& comment = comments[done++];
            comment.number = entry.number;
            copy_text(entry.comment, comment.comment);
            comment.state = entry.state;
            in_use += entry.state != NOT_IN_USE;
        }
        return piece;
    };
    if (*count > 0) {
        const Pieces pieces = {.of = PIECE, .keep_count = true, .until_empty = true};
        if (i16 failed = in_pieces(count, pieces, read)) return failed;
    }
    *count = in_use;
    return RC_OK;
}

i16 cnc_wrlrnprf_impl(HandleRecord& record, i16 a, i16 b, const char* text)
{
    return ask(record, {.command = 0x214D, .arg1 = a, .arg2 = b, .data = text});
}

// ---- Learned data ------------------------------------------------------------------------------------

i16 cnc_clrlrncrnt_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x212E});
}

i16 cnc_backuplrn_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x213C});
}

i16 cnc_restorlrn_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x213D});
}

i16 cnc_punchlrncrnt_impl(HandleRecord& record, const char* text)
{
    return ask(record, {.command = 0x213E, .data = text, .type = DATA_BYTES_4});
}

i16 cnc_readlrncrnt_impl(HandleRecord& record, const char* text)
{
    return ask(record, {.command = 0x213F, .data = text, .type = DATA_BYTES_4});
}

i16 cnc_stoplrntrns_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2140});
}

i16 cnc_statlrntrns_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2141});
}

i16 cnc_rdlrntrnsdata_impl(HandleRecord& record, i16 kind, u16* words)
{
    LearningTransferEntry entry{};
    read_learning_transfer_entry(record, static_cast<u16>(kind), 1, entry);
    std::ranges::copy(entry.words, words);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdlrninfo(u16 handle, i16 number, LearnInfo* info)
{
    return framed<cnc_rdlrninfo_impl, Gate::capability>(handle, number, info);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlrninfo2(u16 handle, i16 number, LearnInfo2* info)
{
    return framed<cnc_rdlrninfo2_impl, Gate::capability>(handle, number, info);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrlrninfo(u16 handle, i16 a, i16 b, const char* text)
{
    return framed<cnc_wrlrninfo_impl, Gate::capability>(handle, a, b, text);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlrninfol(u16 handle, i16 a, i16 b, i16* count, LearnInfoL* infos)
{
    return framed<cnc_rdlrninfol_impl, Gate::capability>(handle, a, b, count, infos);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlrnprfcmnt(u16 handle, i16 first, i16 b, i16* count,
                                             LearnProfileComment* comments)
{
    return framed<cnc_rdlrnprfcmnt_impl, Gate::capability>(handle, first, b, count, comments);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrlrnprf(u16 handle, i16 a, i16 b, const char* text)
{
    return framed<cnc_wrlrnprf_impl, Gate::capability>(handle, a, b, text);
}

KALEP_EXPORT i16 KALEP_CALL cnc_clrlrncrnt(u16 handle)
{
    return framed<cnc_clrlrncrnt_impl, Gate::capability>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_backuplrn(u16 handle)
{
    return framed<cnc_backuplrn_impl, Gate::capability>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_restorlrn(u16 handle)
{
    return framed<cnc_restorlrn_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_punchlrncrnt(u16 handle, const char* text)
{
    return framed<cnc_punchlrncrnt_impl, Gate::capability>(handle, text);
}
KALEP_EXPORT i16 KALEP_CALL cnc_readlrncrnt(u16 handle, const char* text)
{
    return framed<cnc_readlrncrnt_impl, Gate::capability>(handle, text);
}
KALEP_EXPORT i16 KALEP_CALL cnc_stoplrntrns(u16 handle)
{
    return framed<cnc_stoplrntrns_impl, Gate::capability>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_statlrntrns(u16 handle)
{
    return framed<cnc_statlrntrns_impl, Gate::capability>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlrntrnsdata(u16 handle, i16 kind, u16* words)
{
    return framed<cnc_rdlrntrnsdata_impl, Gate::capability>(handle, kind, words);
}
