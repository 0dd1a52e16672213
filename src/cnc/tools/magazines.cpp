#include "cnc/tools/magazines.h"

#include <utility>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/records.h"

namespace kalep
{

namespace
{

// ---- The magazine table ------------------------------------------------------------------------------
// The controller has the fields in 16 bits, and so have callers, with signs. `within` is the length of the
// work area through which callers' entries go.

constexpr u16 REGISTER = 0x20B8, DELETE = 0x20B9;
constexpr u32 REQUEST_BYTES = 960;
constexpr u32 PLACES_IN_REQUEST = REQUEST_BYTES / sizeof(MagazineEntry);

constexpr RecordLayout PLACE = "3*u16"_record;
constexpr RecordLayout API_PLACE = "3*u32"_record;
constexpr RecordLayout DELETED = "2*u16"_record;
constexpr RecordLayout API_DELETED = "2*u32"_record;

template <typename Sent, const RecordLayout& layout, const RecordLayout& sent_layout, typename Count,
          typename Entry>
i16 tell_magazines(HandleRecord& record, u16 command, Count* count, const Entry* entries, u32 within = 0)
{
    constexpr u32 IN_REQUEST = REQUEST_BYTES / sizeof(Sent);
    return in_pieces(count, {.of = IN_REQUEST, .within = within}, [&](u32 done, u32 n) {
        Sent sent[IN_REQUEST];
        for (u32 i = 0; i < n; ++i) convert_record<layout, sent_layout>(entries[done + i], sent[i]);
        Piece piece = tell_list(record, {.command = command, .arg1 = n}, std::span(sent, n));
        if (piece.result == RC_OK) piece.count = n;
        return piece;
    });
}

template <const RecordLayout& layout, typename Count, typename Entry>
i16 read_magazines(HandleRecord& record, Count* count, Entry* entries, const Pieces& pieces)
{
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        MagazineEntry places[PLACES_IN_REQUEST];
        for (u32 i = 0; i < n; ++i) convert_record<layout, PLACE>(entries[done + i], places[i]);
        const std::span wanted(places, n);
        const Piece piece = ask_list(record, {.command = 0x1083, .arg1 = n, .data = wanted}, wanted);
        for (u32 i = 0; i < piece.count; ++i) convert_record<PLACE, layout>(places[i], entries[done + i]);
        return piece;
    });
}

// ---- Properties of magazines -------------------------------------------------------------------------

constexpr u32 MAGAZINES = 8;
constexpr i16 ALL = -1;

// Bytes that carry nothing are left out.
constexpr RecordLayout MAGAZINE = "u16 2*x8 u8 3*x8 2*u16 4*u32"_record;
constexpr RecordLayout WRITTEN_MAGAZINE = "u16 2*x8 u8 3*x8 4*x8 4*u32"_record;
constexpr RecordLayout POT = "2*u16 2*u8 2*x8 10*u32"_record;

// How many a count stands for; 0: it is wrong.
u32 magazines_of(i16 count)
{
    if (count == ALL) return MAGAZINES;
    return count >= 1 && count <= i16{MAGAZINES} ? count : 0;
}

// ---- Properties of pots ------------------------------------------------------------------------------

constexpr u32 POTS_IN_REQUEST = 20;

i16 no_pots(i16* count)
{
    *count = 0;
    return RC_LENGTH;
}

i16 read_pots(HandleRecord& record, i16 selector, i16 first, i16* count, PotPropertyEntry* pots, int end)
{
    if (*count < 1) return no_pots(count);
    return in_pieces(count, {.of = POTS_IN_REQUEST, .end = end}, [&](u32 done, u32 n) {
        PotPropertyEntry answer[POTS_IN_REQUEST];
        const Question question{.command = 0x10CA,
                                .arg1 = selector,
                                .arg2 = n,
                                .arg3 = first + done,
                                .length = static_cast<i16>(n * sizeof(PotPropertyEntry))};
        const Piece piece = ask_list(record, question, std::span(answer, n));
        for (u32 i = 0; i < piece.count; ++i) copy_fields<POT>(answer[i], pots[done + i]);
        return piece;
    });
}

} // namespace

i16 cnc_regmagazine_impl(HandleRecord& record, u32* count, const MagazineEntryApi* entries)
{
    return tell_magazines<MagazineEntry, API_PLACE, PLACE>(record, REGISTER, count, entries);
}

i16 cnc_delmagazine_impl(HandleRecord& record, u32* count, const MagazineDelEntryApi* entries)
{
    return tell_magazines<MagazineDelEntry, API_DELETED, DELETED>(record, DELETE, count, entries);
}

i16 cnc_rdmagazine_impl(HandleRecord& record, u32* count, MagazineEntryApi* entries)
{
    return read_magazines<API_PLACE>(record, count, entries, {.of = PLACES_IN_REQUEST});
}

i16 cnc_wrmagazine_impl(HandleRecord& record, u32 field1, u32 field2, u32 field3)
{
    return ask(record,
               {.command = 0x20BA, .arg1 = field1, .arg2 = field2, .arg3 = field3, .type = DATA_BYTES});
}

i16 cnc_rdmag_property_impl(HandleRecord& record, i16* count, MagPropertyEntry* entries)
{
    const i16 wanted = std::exchange(*count, i16{0});
    const u32 n = magazines_of(wanted);
    if (n == 0) return RC_LENGTH;
    MagPropertyEntry magazines[MAGAZINES]{};
    for (i16 i = 0; i < wanted; ++i) magazines[i].magazine = entries[i].magazine;
    const Question question{.command = 0x10C9, .arg2 = wanted, .data = std::span(magazines)};
    const Piece read = ask_list(record, question, std::span(magazines, n));
    for (u32 i = 0; i < read.count; ++i) copy_fields<MAGAZINE>(magazines[i], entries[i]);
    *count = static_cast<i16>(read.count);
    return read.result;
}

i16 cnc_wrmag_property_impl(HandleRecord& record, i16* count, const MagPropertyEntry* entries)
{
    const i16 wanted = std::exchange(*count, i16{0});
    const u32 n = magazines_of(wanted);
    if (n == 0) return RC_LENGTH;
    MagPropertyEntry sent[MAGAZINES]{};
    for (u32 i = 0; i < n; ++i) copy_fields<WRITTEN_MAGAZINE>(entries[i], sent[i]);
    const Piece written = tell_list(record, {.command = 0x2164, .arg2 = wanted}, std::span(sent));
    if (written.result == RC_OK) *count = static_cast<i16>(std::min(written.count, n));
    return written.result;
}

i16 cnc_delmag_property_impl(HandleRecord& record, i16* count, const MagazineNumber* magazines)
{
    const i16 wanted = std::exchange(*count, i16{0});
    if (magazines_of(wanted) == 0) return RC_LENGTH;
    if (wanted != ALL && !magazines) return RC_DATA;
    MagazineNumber sent[MAGAZINES]{};
    for (i16 i = 0; i < wanted; ++i) sent[i].magazine = magazines[i].magazine;
    const Reply reply = ask(record, {.command = 0x2166, .arg2 = wanted, .data = std::span(sent)});
    if (reply == RC_OK) *count = static_cast<i16>(taken_values(reply));
    return reply;
}

// ---- Pots --------------------------------------------------------------------------------------------

i16 cnc_rdpot_property_impl(HandleRecord& record, i16 selector, i16 first, i16* count, PotPropertyEntry* pots)
{
    return read_pots(record, selector, first, count, pots, RC_OK);
}

i16 cnc_wrpot_property_impl(HandleRecord& record, i16 selector, i16 first, i16* count,
                            const PotPropertyEntry* pots)
{
    if (*count < 1) return no_pots(count);
    return in_pieces(count, {.of = POTS_IN_REQUEST}, [&](u32 done, u32 n) {
        PotPropertyEntry sent[POTS_IN_REQUEST]{};
        for (u32 i = 0; i < n; ++i) copy_fields<POT>(pots[done + i], sent[i]);
        return tell_list(record, {.command = 0x2165, .arg1 = selector, .arg2 = n, .arg3 = first + done},
                         std::span(sent, n));
    });
}

i16 cnc_delpot_property_impl(HandleRecord& record, i16 selector, i16 first, i16* count)
{
    if (*count < 1) return no_pots(count);
    const Reply reply = ask(record, {.command = 0x2167, .arg1 = selector, .arg2 = *count, .arg3 = first});
    if (reply == RC_OK) *count = static_cast<i16>(taken_values(reply));
    return reply;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_regmagazine(u16 handle, i16* count, const MagazineEntry* entries)
{
    const auto body = [=](HandleRecord& record) {
        return tell_magazines<MagazineEntry, PLACE, PLACE>(record, REGISTER, count, entries, 256);
    };
    return framed<Gate::capability>(handle, {count, entries}, body);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delmagazine(u16 handle, i16* count, const MagazineDelEntry* entries)
{
    const auto body = [=](HandleRecord& record) {
        return tell_magazines<MagazineDelEntry, DELETED, DELETED>(record, DELETE, count, entries, 384);
    };
    return framed<Gate::capability>(handle, {count, entries}, body);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmagazine(u16 handle, i16* count, MagazineEntry* entries)
{
    constexpr Pieces PIECES{.of = PLACES_IN_REQUEST, .within = 256, .end = RC_NUMBER};
    const auto body = [=](HandleRecord& record) {
        return read_magazines<PLACE>(record, count, entries, PIECES);
    };
    return framed<Gate::capability>(handle, {count, entries}, body);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmagazine(u16 handle, i16 field1, i16 field2, i16 field3)
{
    return framed<cnc_wrmagazine_impl, Gate::capability>(handle, field1, field2, field3);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmag_property(u16 handle, i16* count, MagPropertyEntry* entries)
{
    return framed<cnc_rdmag_property_impl, Gate::capability>(handle, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmag_property(u16 handle, i16* count, const MagPropertyEntry* entries)
{
    return framed<cnc_wrmag_property_impl, Gate::capability>(handle, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delmag_property(u16 handle, i16* count, const MagazineNumber* magazines)
{
    return framed<cnc_delmag_property_impl, Gate::capability>(handle, count, Optional{magazines});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpot_property(u16 handle, i16 selector, i16 first, i16* count,
                                               PotPropertyEntry* pots)
{
    return framed<read_pots, Gate::capability>(handle, selector, first, count, pots, RC_NUMBER);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpot_property(u16 handle, i16 selector, i16 first, i16* count,
                                               const PotPropertyEntry* pots)
{
    return framed<cnc_wrpot_property_impl, Gate::capability>(handle, selector, first, count, pots);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delpot_property(u16 handle, i16 selector, i16 first, i16* count)
{
    return framed<cnc_delpot_property_impl, Gate::capability>(handle, selector, first, count);
}
