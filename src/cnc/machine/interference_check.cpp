// Values that keep the paths of a machine from running into each other.
#include <kalep/machine.h>

#include <algorithm>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/tables/table.h"

using namespace kalep;

namespace
{

constexpr u32 IN_REQUEST = 32; // values
constexpr u32 IN_WORK_AREA = 384;

bool is_lathe(HandleRecord& record)
{
    return path_machine_type(record) == MT_LATHE;
}

i16 count_entries(HandleRecord& record, u32& entries)
{
    if (record.node_work_area->system.path_count < 2) return RC_NOT_AVAILABLE;
    entries = path_block(record).answers.intchk_count;
    return entries ? RC_OK : RC_NO_OPTION;
}

// The entries and their values that a call is about.
struct Selection {
    u32 first, entries;
    i16 type;
    u32 values; // of each entry

    Pieces pieces(int end = RC_OK) const
    {
        return {.of = IN_REQUEST / values, .within = IN_WORK_AREA / values, .end = end};
    }
    Question question(u16 command, i16 queue, u32 done, u32 n) const
    {
        return {.command = command,
                .queue = queue,
                .arg1 = first + done,
                .arg2 = first + done + n - 1,
                .arg3 = type,
                .type = DATA_PAIRS};
    }
};

u32 values_of_entry(HandleRecord& record, i16 type)
{
    if (type >= 0) return 1;
    return is_lathe(record) ? 8 : 6;
}

constexpr i32 record_bytes(u32 values)
{
    return offsetof(IntChkRecord, values) + sizeof(i32) * values;
}

i16 select(HandleRecord& record, i16 first, i16 type, i16 last, i16 length, Selection& selection)
{
    if (first > last) return RC_NUMBER;
    u32 entries;
    if (i16 missing = count_entries(record, entries)) return missing;
    if (first < 1 || static_cast<u32>(first) > entries) return RC_NUMBER;
    if (type < -1 || type >= static_cast<i32>(values_of_entry(record, -1))) return RC_ATTRIBUTE;
    const u32 values = values_of_entry(record, type);
    selection = {static_cast<u32>(first), std::min<u32>(last, entries) - first + 1, type, values};
    return length < record_bytes(values * selection.entries) ? RC_LENGTH : RC_OK;
}

// Values stand for the axes of a plane: two on a lathe, X and Z, else three.
struct AxesOfValues {
    i32 axes[3];
    bool lathe;

    explicit AxesOfValues(HandleRecord& record) : lathe(is_lathe(record))
    {
        u8 reference[MAX_AXES] = {}, places[MAX_AXES] = {};
        read_param_axis_bytes(record, 1031, reference);
        read_param_axis_bytes(record, 1022, places);
        std::ranges::fill(axes, reference[0] ? reference[0] - 1 : 0);
        for (i32 axis = 0; axis < MAX_AXES; ++axis)
            if (places[axis] >= 1 && places[axis] <= 3) axes[places[axis] - 1] = axis;
    }
    i32 operator[](u32 value) const { return axes[lathe ? value % 2 * 2 : value % 3]; }
};

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdintchk(u16 handle, i16 first, i16 type, i16 last, i16 length,
                                         IntChkRecord* entries)
{
    return framed<Gate::capability>(handle, {entries}, [&](HandleRecord& record) -> i16 {
        Selection selection;
        if (i16 wrong = select(record, first, type, last, length, selection)) return wrong;
        u32 count = selection.entries;
        const auto read = [&](u32 done, u32 n) -> Piece {
            ValuePair values[IN_REQUEST];
            Question question = selection.question(0x106E, 0, done, n);
            question.length = static_cast<i16>(n * selection.values);
            const Piece piece = ask_list(record, question, std::span(values, n * selection.values));
            i32* to = entries->values + done * selection.values;
            for (u32 i = 0; i < piece.count; ++i) *to++ = values[i].value;
            return {piece.result, piece.count / selection.values};
        };
        if (i16 failed = in_pieces(&count, selection.pieces(RC_NUMBER), read)) return failed;
        entries->first = first;
        entries->type = type;
        entries->last = static_cast<i16>(first + count - 1);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrintchk(u16 handle, i16 length, const IntChkRecord* entries)
{
    return framed<Gate::capability>(handle, {entries}, [&](HandleRecord& record) -> i16 {
        if (length < record_bytes(0)) return RC_LENGTH;
        const i16 first = entries->first, type = entries->type, last = entries->last;
        if (first > last) return RC_NUMBER;
        const u32 given = (last - first + 1) * values_of_entry(record, type);
        if (length < record_bytes(given)) return RC_LENGTH; // also where entries do not exist
        Selection selection;
        if (i16 wrong = select(record, first, type, last, length, selection)) return wrong;
        const AxesOfValues axes(record);
        const auto digits =
            record.options[OPTION_CHECK_AS_MACHINE] ? axis_decimal_digits_alt : axis_decimal_digits;
        return in_pieces(&selection.entries, selection.pieces(), [&](u32 done, u32 n) -> Piece {
            ValuePair values[IN_REQUEST];
            const i32* from = entries->values + done * selection.values;
            const u32 total = n * selection.values;
            for (u32 i = 0; i < total; ++i)
                values[i] = {from[i],
                             static_cast<i32>(digits(
                                 record, axes[selection.type < 0 ? i % selection.values : selection.type]))};
            Question question = selection.question(0x2090, 1, done, n);
            question.data = std::span(values, total);
            return {ask(record, question), n};
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdintinfo(u16 handle, u32* entries)
{
    return framed<Gate::capability>(handle, {entries}, [&](HandleRecord& record) -> i16 {
        u32 count;
        if (i16 missing = count_entries(record, count)) return missing;
        *entries = count;
        return RC_OK;
    });
}
