#include "cnc/machine/mcode_groups.h"

#include <algorithm>

#include <kalep/machine.h>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/text/controller_text.h"

namespace kalep
{

namespace
{

constexpr u32 ENTRIES = 500;

// As the controller answers it.
struct AnsweredGroup {
    u32 group, mcode;
    u32 name_length;
    char name[72]; // in its own characters
};

} // namespace

i16 cnc_rdmgrpdata_impl(HandleRecord& record, u32 first, u32* count, McodeGroup* groups)
{
    if (first >= ENTRIES) return RC_NUMBER;
    *count = std::min(*count, ENTRIES - first);
    return in_pieces(count, {.of = 11}, [&](u32 done, u32 n) {
        AnsweredGroup answered[11];
        const Piece piece = ask_list(record, {.command = 0x1069, .arg1 = first + done, .arg2 = n},
                                     room_for(std::span(answered, n)));
        for (u32 i = 0; i < piece.count; ++i) {
            const auto& [group, mcode, length, name] = answered[i];
            McodeGroup& to = groups[done + i];
            to = {group, mcode};
            const std::span text(name, std::min<u32>(length, sizeof name));
            to.name_length = cnc_text_to_pc(record, text, to.name);
        }
        return piece;
    });
}

i16 cnc_wrmgrpdata_impl(HandleRecord& record, u32 first, u32 count, const u32* groups)
{
    if (first >= ENTRIES) return RC_NUMBER;
    count = std::min(count, ENTRIES - first);
    return in_pieces(&count, {.of = 32}, [&](u32 done, u32 n) -> Piece {
        return {
            ask(record,
                {.command = 0x2089, .arg1 = first + done, .arg2 = n, .data = std::span(groups + done, n)}),
            n};
    });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdmgrpdata(u16 handle, i16 first, i16* count, MgrpDataRecord* entries)
{
    constexpr u32 PIECE = 96;
    return framed<Gate::capability>(handle, {count, entries}, [&](HandleRecord& record) {
        return in_pieces(count, {.of = PIECE, .end = RC_NUMBER}, [&](u32 done, u32 n) -> Piece {
            McodeGroup groups[PIECE];
            const i16 result = cnc_rdmgrpdata_impl(record, first + done, &n, groups);
            if (result != RC_OK) return {result, 0};
            for (u32 i = 0; i < n; ++i) {
                MgrpDataRecord& entry = entries[done + i];
                entry = {static_cast<i32>(groups[i].mcode), static_cast<i16>(groups[i].group)};
                std::ranges::copy(groups[i].name, entry.name);
            }
            return {RC_OK, n};
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmgrpdata(u16 handle, const MgrpWriteRecord* groups)
{
    return framed<Gate::capability>(handle, {groups}, [&](HandleRecord& record) -> i16 {
        if (groups->count < 1) return RC_LENGTH;
        u32 sent[ENTRIES];
        const u32 count = std::min<u32>(groups->count, ENTRIES);
        std::copy_n(groups->groups, count, reinterpret_cast<i32*>(sent));
        return cnc_wrmgrpdata_impl(record, groups->first, count, sent);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdexecmcode(u16, u32, u32, u32)
{
    return RC_NOT_AVAILABLE;
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdrstrmcode(u16, u32, u32, u32)
{
    return RC_NOT_AVAILABLE;
}
