// Learning control.
#include <algorithm>

#include <kalep/learning.h>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/records.h"
#include "core/tables/service_tables.h"
#include "core/text/text.h"

using namespace kalep;

namespace
{

constexpr u8 NOT_IN_USE = 0xFF;

// ---- Information -------------------------------------------------------------------------------------

constexpr RecordLayout INFO = "8*u32 u8 3*x8 4*u32 6*u16 8*u32 u8 3*x8"_record;
constexpr RecordLayout INFO2 = "8*u32 u8 3*x8 20*u32 6*u16 8*u32 u8 3*x8"_record;

template <const RecordLayout& layout, typename Info>
i16 read_info(HandleRecord& record, u16 command, i16 number, Info* info)
{
    Info answer;
    const i16 result = ask(
        record, {.command = command, .arg1 = number, .type = DATA_BYTES, .length = sizeof answer}, answer);
    if (result == RC_OK) copy_fields<layout>(answer, *info);
    return result;
}

// ---- Profiles ----------------------------------------------------------------------------------------

i16 read_profile_comments(HandleRecord& record, i16 first, i16 b, i16* count, LearnProfileComment* comments)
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

// ---- Learned data ------------------------------------------------------------------------------------

i16 tell(HandleRecord& record, u16 command)
{
    return ask(record, {.command = command});
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdlrninfo(u16 handle, i16 number, LearnInfo* info)
{
    return framed<read_info<INFO, LearnInfo>, Gate::capability>(handle, 0x212C, number, info);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlrninfo2(u16 handle, i16 number, LearnInfo2* info)
{
    return framed<read_info<INFO2, LearnInfo2>, Gate::capability>(handle, 0x2205, number, info);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrlrninfo(u16 handle, i16 a, i16 b, const char* text)
{
    return framed<Gate::capability>(handle, {text}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x212D, .arg1 = a, .arg2 = b, .data = text, .type = DATA_BYTES_4});
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlrninfol(u16 handle, i16 a, i16 b, i16* count, LearnInfoL* infos)
{
    return framed<Gate::capability>(handle, {count, infos}, [&](HandleRecord& record) -> i16 {
        const std::span room(infos, std::max<i16>(*count, 0));
        std::byte sent[100] = {};
        std::ranges::copy(std::as_bytes(room).first(std::min(room.size_bytes(), sizeof sent)), sent);
        const Piece piece = ask_list(
            record, {.command = 0x2147, .arg1 = a, .arg2 = b, .arg3 = *count, .data = std::span(sent)}, room);
        if (piece.result != RC_OK) return piece.result;
        const std::span came = room.first(piece.count);
        *count = static_cast<i16>(std::ranges::find(came, NOT_IN_USE, &LearnInfoL::state) - came.begin());
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlrnprfcmnt(u16 handle, i16 first, i16 b, i16* count,
                                             LearnProfileComment* comments)
{
    return framed<read_profile_comments, Gate::capability>(handle, first, b, count, comments);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrlrnprf(u16 handle, i16 a, i16 b, const char* text)
{
    return framed<Gate::capability>(handle, {text}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x214D, .arg1 = a, .arg2 = b, .data = text});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_clrlrncrnt(u16 handle)
{
    return framed<tell, Gate::capability>(handle, 0x212E);
}
KALEP_EXPORT i16 KALEP_CALL cnc_backuplrn(u16 handle)
{
    return framed<tell, Gate::capability>(handle, 0x213C);
}
KALEP_EXPORT i16 KALEP_CALL cnc_restorlrn(u16 handle)
{
    return framed<tell, Gate::capability>(handle, 0x213D);
}

KALEP_EXPORT i16 KALEP_CALL cnc_punchlrncrnt(u16 handle, const char* device)
{
    return framed<Gate::capability>(handle, {device}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x213E, .data = device, .type = DATA_BYTES_4});
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_readlrncrnt(u16 handle, const char* device)
{
    return framed<Gate::capability>(handle, {device}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x213F, .data = device, .type = DATA_BYTES_4});
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_stoplrntrns(u16 handle)
{
    return framed<tell, Gate::capability>(handle, 0x2140);
}
KALEP_EXPORT i16 KALEP_CALL cnc_statlrntrns(u16 handle)
{
    return framed<tell, Gate::capability>(handle, 0x2141);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlrntrnsdata(u16 handle, i16 kind, u16* words)
{
    return framed<Gate::capability>(handle, {words}, [&](HandleRecord& record) -> i16 {
        LearningTransferEntry entry{};
        read_learning_transfer_entry(record, static_cast<u16>(kind), 1, entry);
        std::ranges::copy(entry.words, words);
        return RC_OK;
    });
}
