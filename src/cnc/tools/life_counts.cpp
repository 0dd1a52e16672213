// Life counts and life data of the tools in the tool management's table.
#include <kalep/tools.h>

#include "core/handle/frame.h"
#include "core/link/pieces.h"

using namespace kalep;

namespace
{

i16 read_count(HandleRecord& record, u16 command, u32 kind, i16* count)
{
    return ask(record, {.command = command, .arg1 = kind, .type = DATA_WORDS}, *count);
}

constexpr u32 WORK_AREA = 128; // entries

// ask_piece(done, n, entries) asks for n of them.
template <typename Entry, typename AskPiece>
i16 read_life_data(i16 first, i16* count, Entry* entries, AskPiece ask_piece)
{
    if (*count >= 1 && first < 1) return RC_NUMBER;
    const Pieces pieces{.of = 40, .within = WORK_AREA, .end = RC_NUMBER, .keep_count = true};
    return in_pieces(count, pieces,
                     [&](u32 done, u32 n) { return ask_piece(done, n, std::span(entries + done, n)); });
}

// What goes with every question for life data. One of the words is 1 where the controller begins anew.
struct Selection {
    u32 words[3];
    u32 rest[237];
};
static_assert(sizeof(Selection) == 960);

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoollife_count(u16 handle, i16 kind, i16* count)
{
    return framed<Gate::capability>(handle, {count}, [&](HandleRecord& record) {
        return read_count(record, 0x2117, static_cast<i8>(kind), count);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoollifed_count(u16 handle, u32 kind, i16* count)
{
    return framed<Gate::capability>(
        handle, {count}, [&](HandleRecord& record) { return read_count(record, 0x2119, kind, count); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoollife_data(u16 handle, i16 first, i16* count, u32 selection,
                                                ToolLifeEntry* entries)
{
    return framed<Gate::capability>(handle, {count, entries}, [&](HandleRecord& record) {
        const bool continues = selection & 0xFF0000;
        return read_life_data(first, count, entries, [&](u32 done, u32 n, std::span<ToolLifeEntry> piece) {
            const Selection sent{{selection & 0xFF, selection >> 8 & 0xFF, done == 0 && !continues}};
            return ask_list(record, {.command = 0x2118, .arg1 = first + done, .arg2 = n, .data = sent},
                            piece);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoollifed_data(u16 handle, u32 kind, i16 first, i16* count,
                                                 ToolLifeDEntry* entries)
{
    return framed<Gate::capability>(handle, {count, entries}, [&](HandleRecord& record) {
        return read_life_data(first, count, entries, [&](u32 done, u32 n, std::span<ToolLifeDEntry> piece) {
            const Selection sent{{done % WORK_AREA == 0}};
            const Question question{
                .command = 0x211A, .arg1 = kind, .arg2 = first + done, .arg3 = n, .data = sent};
            return ask_list(record, question, piece);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoollife_tcodedata(u16 handle, u32 code, u8 kind, ToolLifeEntry* entry)
{
    return framed<Gate::capability>(handle, {entry}, [&](HandleRecord& record) -> i16 {
        return ask(record, {.command = 0x211F, .arg1 = code, .arg2 = kind, .type = DATA_BYTES, .length = 6},
                   *entry);
    });
}
