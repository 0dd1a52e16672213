// Offsets that belong to the machine; only mills have them.
#include <kalep/offsets.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/tables/path_tables.h"
#include "core/tables/tool_offset_tables.h"

using namespace kalep;

namespace
{

constexpr u32 NUMBERS = 10; // of a path

// Where the values of each type lie.
constexpr struct {
    // The index is the caller's type: type 6 is the fourth element of a slot in layout row 0, type
    // 7 the first one in row 1.
    u8 layout_row, position;
} TYPES[] = {{0, 0}, {0, 0}, {0, 1}, {0, 0}, {0, 1}, {0, 2}, {0, 3}, {1, 0}};

// What is cleared, by the type word of the path's tool offsets and the caller's type from -1 on.
constexpr i16 CLEARED[][6] = {
    {-1, 100, 0, 0, 0, 107},
    {-2, 101, 102, 0, 0, 107},
    {-3, 103, 104, 105, 106, 107},
};

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdmofs(u16 handle, i16 number, i16 type, MachineOffsetRecord* offset)
{
    return framed(handle, {offset}, [&](HandleRecord& record) -> i16 {
        if (number < 1 || number > static_cast<i32>(NUMBERS)) return RC_NUMBER;
        if (type < 0 || type >= static_cast<i32>(std::size(TYPES))) return RC_DATA;
        if (path_machine_type(record) != MT_MILL) return RC_NOT_AVAILABLE;
        ToolOffsetLayout layout;
        if (read_mofs_layout_table(record, layout) != 0) return RC_NO_OPTION;
        const auto& row = layout.rows[TYPES[type].layout_row];
        // Also keeps the divisions by per_group below from dividing by zero.
        if (row.per_group == 0) return RC_NO_OPTION;

        OffsetReader reader(paged_reader_init(record), path_block(record).tofs_path_desc);
        // Slots run on over all paths, with NUMBERS numbers for each. Number 3 of path index 1 has
        // 2 + 10 = 12 numbers before it, so it begins at slot 12 times the values of a number.
        u32 slot = (number - 1 + NUMBERS * record.path_index) * std::size(offset->values);
        for (i32& value : offset->values) {
            // Slots lie in groups. With 5 in a group, slot 13 is place 3 of group 2: two group
            // strides and three number strides from the base.
            const CncAddress address = row.base + slot / row.per_group * layout.group_stride +
                                       slot % row.per_group * row.number_stride;
            value = reader.read(address + TYPES[type].position * row.element_size, row.element_size).value;
            ++slot;
        }
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmofs(u16 handle, i16 number, i16 type, i16 option, i32 value)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        if (path_machine_type(record) != MT_MILL) return RC_NOT_AVAILABLE;
        // The value travels as a pair with the decimal places of the path, so callers give it in
        // the path's own figures.
        PathFigures figures;
        if (read_path_figure_info(record, record.path_index, figures) != 0) return RC_UNKNOWN;
        const ValuePair pair{value, static_cast<i32>(figures.decimals)};
        return ask(record, {.command = 0x212F,
                            .arg1 = number,
                            .arg2 = type,
                            .arg3 = option,
                            .data = pair,
                            .type = DATA_PAIRS});
    });
}

// Translates the caller's type into the controller's code before it asks. With type word 1, type 1
// is column 2 of row 1, which gives 102; type -1 gives -2 there.
KALEP_EXPORT i16 KALEP_CALL cnc_clrmofs(u16 handle, i16 first, i16 type)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        if (path_machine_type(record) != MT_MILL) return RC_NOT_AVAILABLE;
        const PathAnswers& path = path_block(record).answers;
        // Comes before the lookup, since the type word is the row of CLEARED; a word of 3 or more
        // has none.
        const bool is_known = path.tofs_count > 0 && path.tofs_type_word < std::size(CLEARED);
        if (!is_known || type < -1 || type > 4) return RC_ATTRIBUTE;
        const i16 cleared = CLEARED[path.tofs_type_word][type + 1];
        // A 0 in the table marks a type that tool offsets of this type word do not have.
        if (cleared == 0) return RC_ATTRIBUTE;
        return ask(record, {.command = 0x2130, .arg1 = first, .arg2 = cleared});
    });
}
