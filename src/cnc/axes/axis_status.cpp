#include "cnc/axes/axis_status.h"

#include <algorithm>
#include <array>

#include <kalep/axis_data.h>

#include "cnc/axes/axis_numbering.h"
#include "cnc/axes/positions.h"
#include "cnc/axes/spindle_data.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/tables/axis_rows.h"
#include "core/tables/axis_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

constexpr u16 AXIS_DISPLAY = 3115; // parameter: bit 0 hides the axis, bit 1 its current position
constexpr u32 SCALE_WORD_BIT15 = 0x8000;

// Bits 0 to 3 of the word.
u32 shown_positions(const HandleRecord& record, u8 display, i32 operation_mode, u32 scale_word)
{
    if (display & 1) return 0;
    if (record.options[OPTION_HIDE_MARKED_AXES] && (scale_word & SCALE_WORD_BIT15)) return 0;
    if (display & 2) return 1;
    return operation_mode >= 0 && operation_mode <= 2 ? 7 : 3;
}

constexpr u32 SPINDLE_STATUS = 3;

i16 read_spindle_words(HandleRecord& record, i16 spindle, std::span<u32> words, u32& count)
{
    i32 path = record.path_index;
    const i16 max_spindles = static_cast<i16>(record.node_work_area->system.max_spindles);
    i32 first = spindle - 1;
    count = 1;
    if (spindle == ACTIVE_SPINDLE) {
        if (path_active_spindle(record, record.path_index, first, path) != 0) return RC_UNKNOWN;
        if (first < 0) return RC_ATTRIBUTE;
    } else if (spindle == ALL_SPINDLES) {
        first = 0;
        count = max_spindles;
    } else if (spindle < 1 || spindle > max_spindles) {
        return RC_ATTRIBUTE;
    }
    if (words.size() < count) return RC_LENGTH;
    std::ranges::fill(words.first(count), 0);
    const i32 spindles =
        read_existing(count, [&](i32 i) { return check_spindle_index(record, path, first + i); });
    if (spindles < 0) return RC_UNKNOWN;
    std::ranges::fill(words.first(spindles), SPINDLE_STATUS);
    return RC_OK;
}

} // namespace

i16 read_axis_status_in(HandleRecord& record, AxisNumbering numbering, i16 axis, std::span<u32> words,
                        u32& count)
{
    AxisRange axes;
    if (i16 wrong = check_axis_argument(record, axis, words.size(), axes)) return wrong;
    count = axes.count;
    std::ranges::fill(words.first(count), 0);

    std::array<u8, MAX_AXES> display{};
    i32 operation_mode;
    if (read_param_axis_bytes(record, AXIS_DISPLAY, display, numbering) != RC_OK ||
        read_operation_mode(record, record.path_index, operation_mode) != 0)
        return RC_UNKNOWN;
    MappedAxes mapped;
    u32 scale_words[MAX_AXES];
    if (map_path_axes(record, record.path_index, numbering, axes.first, axes.count, mapped) != 0 ||
        read_axis_rows(record, read_axis_scale_word.table, mapped, scale_words) != 0)
        return RC_OK;
    for (u32 i = 0; i < mapped.count; ++i)
        words[i] = shown_positions(record, display[axes.first + i], operation_mode, scale_words[i]) |
                   (scale_words[i] & ~SCALE_WORD_BIT15) << 4;
    return RC_OK;
}

i16 read_axis_status(HandleRecord& record, AxisStatusKind kind, i16 number, std::span<u32> words, u32& count)
{
    switch (kind) {
    case AxisStatusKind::axes:
    case AxisStatusKind::axes2:
        return read_axis_status_in(record, axis_numbering(record), number, words, count);
    case AxisStatusKind::spindles:
        return read_spindle_words(record, number, words, count);
    }
    return RC_ATTRIBUTE;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdaxisstatus_bg(u16 handle, i16* count, u32* words)
{
    return framed<Gate::capability>(handle, {count, words}, [&](HandleRecord& record) -> i16 {
        if (*count < 1) return RC_LENGTH;
        MappedAxes axes;
        if (map_path_axes(record, record.path_index, axis_numbering(record), 0, *count, axes) != 0 ||
            read_axis_rows(record, read_axis_status_word.table, axes, words) != 0)
            return RC_NO_OPTION;
        *count = static_cast<i16>(axes.count);
        return RC_OK;
    });
}
