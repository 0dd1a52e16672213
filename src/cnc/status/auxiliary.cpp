#include <kalep/auxiliary.h>

#include <utility>

#include "core/handle/frame.h"
#include "core/link/pieces.h"

using namespace kalep;

namespace
{

constexpr u16 REFUSED_DATA = 3; // a detail word

i16 with_detail(HandleRecord& record, i16 result, u16 detail)
{
    return result == RC_DATA ? refuse(record, RC_DATA, detail) : result;
}

struct AuxInfo {
    u16 groups[3][6];
    u16 registered[2];
    u16 registered_extended;
};

i16 read_aux_info(HandleRecord& record, AuxInfo& info)
{
    return ask(record, {.command = 0x22A4, .type = DATA_BYTES}, info);
}

// ---- Lists of callers --------------------------------------------------------------------------------
// The caller's count is 0 from the first look at the list until the work on it begins.

constexpr u16 MAX_RECORDS = 1000;

// The place of the list among the arguments; its count has the other one.
enum class List : u16 { first = 1, second = 2 };

i16 take_count(HandleRecord& record, List list, const void* records, u16* count, u16& wanted)
{
    const u16 place = static_cast<u16>(list);
    if (!count) return refuse(record, RC_DATA, 3 - place);
    wanted = std::exchange(*count, 0);
    return records ? i16{RC_OK} : refuse(record, RC_DATA, place);
}

i16 check_count(u16 wanted, u16 most = MAX_RECORDS)
{
    return wanted >= 1 && wanted <= most ? RC_OK : RC_LENGTH;
}

// Records with numbers from `start` on. Numbers may be missing: each question begins behind the last answer.
template <typename Record, typename Question>
i16 read_numbered(HandleRecord& record, i16 kind, u16 start, u16* count, Record* records,
                  const Pieces& pieces, Question question)
{
    u16 wanted;
    if (i16 refused = take_count(record, List::second, records, count, wanted)) return refused;
    if (start >= MAX_RECORDS) return RC_NUMBER;
    if (i16 refused = check_count(wanted)) return refused;
    if (kind < -1 || kind > 3) return RC_NUMBER;

    *count = wanted;
    u32 next = start;
    const i16 result = in_pieces(count, pieces, [&](u32 done, u32 n) {
        const Piece piece = ask_list(record, question(next, n), room_for(std::span(records + done, n)));
        if (piece.count > 0) next = records[done + piece.count - 1].number + 1;
        return piece;
    });
    return with_detail(record, result, REFUSED_DATA);
}

// ---- Extended data -----------------------------------------------------------------------------------

i16 check_values(const ExAuxRecord& values)
{
    constexpr i32 HIGHEST = 99999999;
    const i32 lowest = values.type == 3 ? -HIGHEST : 0;
    const auto fits = [=](i32 value) { return value >= lowest && value <= HIGHEST; };
    return values.type <= 3 && fits(values.value1) && fits(values.value2) ? RC_OK : RC_NUMBER;
}

i16 take_values(HandleRecord& record, const ExAuxRecord* records, u16* count)
{
    u16 wanted;
    if (i16 refused = take_count(record, List::first, records, count, wanted)) return refused;
    if (i16 refused = check_count(wanted)) return refused;
    for (u32 i = 0; i < wanted; ++i)
        if (i16 refused = check_values(records[i])) return refused;
    *count = wanted;
    return RC_OK;
}

// Calls step(i) for each record, up to the first failure.
template <typename Step>
i16 one_by_one(HandleRecord& record, u16* count, Step step)
{
    const i16 result = in_pieces(count, {.of = 1}, [&](u32 i, u32) -> Piece {
        const i16 failed = step(i);
        return {failed, failed ? 0u : 1u};
    });
    return with_detail(record, result, REFUSED_DATA);
}

} // namespace

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_startaux(u16 handle, const AuxStartRecord* start)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!start) return refuse(record, RC_DATA, 1);
        if (start->selector != 0) return RC_NUMBER;
        const auto& [a, b, c] = start->values;
        const u32 words[] = {1, 0, c, a, b};
        return with_detail(record, ask(record, {.command = 0x22A2, .data = words}), 2);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_canaux(u16 handle)
{
    return framed<Gate::capability>(
        handle, {}, [](HandleRecord& record) -> i16 { return ask(record, {.command = 0x22A3}); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getstsaux(u16 handle, u16* state)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!state) return refuse(record, RC_DATA, 1);
        return ask(record, {.command = 0x22A1, .type = DATA_WORDS}, *state);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getinfoaux(u16 handle, AuxInfoRecord* info)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!info) return refuse(record, RC_DATA, 1);
        AuxInfo read;
        if (i16 failed = read_aux_info(record, read)) return failed;
        info->reserved = 0;
        std::memcpy(info->groups, read.groups, sizeof info->groups);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getauxregnum(u16 handle, AuxRegNumRecord* numbers)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!numbers) return refuse(record, RC_DATA, 1);
        AuxInfo info;
        if (i16 failed = read_aux_info(record, info)) return failed;
        *numbers = {.first = info.registered[1], .second = info.registered[0]};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getexauxregnum(u16 handle, u16* number)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!number) return refuse(record, RC_DATA, 1);
        AuxInfo info;
        if (i16 failed = read_aux_info(record, info)) return failed;
        *number = info.registered_extended;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getauxdatar(u16 handle, i16 kind, u16 start, u16* count,
                                            AuxDataRecord* records)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        return read_numbered(
            record, kind, start, count, records, {.of = 70, .within = 109}, [=](u32 next, u32 n) {
                return Question{.command = 0x22A5, .arg1 = kind, .arg2 = next, .arg3 = n, .type = DATA_BYTES};
            });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getexauxr(u16 handle, i16 kind, u16 start, u16* count, ExAuxRecord* records)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        return read_numbered(record, kind, start, count, records, {.of = 165, .within = 256},
                             [=](u32 next, u32 n) {
                                 return Question{.command = 0x22AC, .arg1 = n, .arg2 = next, .arg3 = kind};
                             });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getauxoverdatar(u16 handle, u16* count, AuxOverRecord* records)
{
    constexpr u16 MOST = 20;
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        u16 wanted;
        if (i16 refused = take_count(record, List::second, records, count, wanted)) return refused;
        if (i16 refused = check_count(wanted, MOST)) return refused;
        const Piece piece =
            ask_list(record, {.command = 0x22A6, .arg1 = wanted}, room_for(std::span(records, wanted)));
        *count = piece.count;
        return with_detail(record, piece.result, REFUSED_DATA);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_delallauxdata(u16 handle, u16 kind)
{
    static constexpr std::initializer_list<u16> DELETED[] = {{0, 2}, {1}, {0, 2, 1}};
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (kind >= std::size(DELETED)) return RC_NUMBER;
        for (const u16 deleted : DELETED[kind])
            if (i16 failed = ask(record, {.command = 0x22A7, .arg1 = deleted})) return failed;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_setallexauxr(u16 handle, ExAuxRecord* records, u16* count)
{
    struct Sent {
        u16 type, reserved;
        i32 value1, value2;
    };
    constexpr u32 MOST = 165; // in a request
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (i16 refused = take_values(record, records, count)) return refused;
        const i16 result = in_pieces(count, {.of = MOST, .within = 256}, [&](u32 done, u32 n) -> Piece {
            Sent sent[MOST];
            for (u32 i = 0; i < n; ++i) {
                const ExAuxRecord& values = records[done + i];
                sent[i] = {values.type, 0, values.value1, values.value2};
            }
            struct {
                u16 count;
                u16 numbers[MOST];
            } taken;
            const bool first = done == 0;
            if (i16 failed = ask(
                    record, {.command = 0x22A8, .arg1 = n, .arg2 = first, .data = std::span(sent, n)}, taken))
                return {failed, 0};
            const u32 numbered = std::min<u32>(taken.count, n);
            for (u32 i = 0; i < numbered; ++i) records[done + i].number = taken.numbers[i];
            return {RC_OK, numbered};
        });
        return with_detail(record, result, REFUSED_DATA);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_addexauxr(u16 handle, ExAuxRecord* records, u16* count)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (i16 refused = take_values(record, records, count)) return refused;
        return one_by_one(record, count, [&](u32 i) {
            auto& [number, type, value1, value2] = records[i];
            return ask(record,
                       {.command = 0x22A9, .arg1 = type, .arg2 = value1, .arg3 = value2, .type = DATA_WORDS},
                       number);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_updexauxr(u16 handle, const ExAuxRecord* records, u16* count)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (i16 refused = take_values(record, records, count)) return refused;
        return one_by_one(record, count, [&](u32 i) {
            const auto& [number, type, value1, value2] = records[i];
            return ask(record, {.command = 0x22AA,
                                .arg1 = type,
                                .arg2 = value1,
                                .arg3 = value2,
                                .length = static_cast<i16>(number)}); // instead of data
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_delexauxr(u16 handle, const u16* numbers, u16* count)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        u16 wanted;
        if (i16 refused = take_count(record, List::first, numbers, count, wanted)) return refused;
        if (i16 refused = check_count(wanted)) return refused;
        *count = wanted;
        return one_by_one(record, count,
                          [&](u32 i) { return ask(record, {.command = 0x22AB, .arg1 = numbers[i]}); });
    });
}
