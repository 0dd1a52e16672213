// Where the kernel keeps what the blocks of a program command: the G codes that are in force, and the values
// of all other addresses. A path has four such blocks: 0 is the one before the current block, 1 the current
// one, and 2 and 3 follow it.
#pragma once

#include "core/tables/table.h"

namespace kalep
{

inline constexpr i32 CURRENT_BLOCK = 1;
inline constexpr i32 LAST_BLOCK = 3; // has tables of its own

// Of the program that runs, or of the one that is edited in the background.
enum class ModalSet : u8 { foreground, background };

struct ModalTables {
    Table layout, last_layout;
    Table marks; // of the current block: a byte for each G-code group, then one for each value
    Table one_shot_gcodes, last_one_shot_gcodes;
    Table values, last_values;
};
inline constexpr ModalTables MODAL_TABLES[] = {
    {.layout = {.symbol = 54, .row = 68},
     .last_layout = {.symbol = 94, .row = 8},
     .marks = {.symbol = 104, .row = 80},
     .one_shot_gcodes = {.symbol = 63, .row = 192},
     .last_one_shot_gcodes = {.symbol = 95, .row = 64},
     .values = {.symbol = 64, .row = 5776},
     .last_values = {.symbol = 96, .row = 1928}},
    {.layout = {.symbol = 111, .row = 68},
     .last_layout = {.symbol = 114, .row = 8},
     .marks = {.symbol = 117, .row = 80},
     .one_shot_gcodes = {.symbol = 112, .row = 192},
     .last_one_shot_gcodes = {.symbol = 115, .row = 64},
     .values = {.symbol = 113, .row = 5776},
     .last_values = {.symbol = 116, .row = 1928}},
};
constexpr const ModalTables& modal_tables(ModalSet set)
{
    return MODAL_TABLES[static_cast<u8>(set)];
}

// How the two arrays of each block lie in memory: a byte for each G-code group, and entries with values.
struct ModalLayout {
    u32 unused[2];
    u32 decimals, value, flags, more_flags; // within an entry
    u32 entry_size;
    u32 gcodes[3]; // of the blocks 0 to 2, counted from `start`, as `values` are
    u32 unused2;
    u32 values[3];
    u8 unused3[5];
    u8 several_m_codes; // in one block
    u8 gcode_variant;
    u8 unused4;
    CncAddress start;
};
inline constexpr PathField<ModalLayout> read_modal_layout{modal_tables(ModalSet::foreground).layout};
static_assert(sizeof(ModalLayout) == 68);

struct ModalBlock {
    ModalLayout layout;
    CncAddress gcodes, values;
};
// -2 for a block that paths don't have.
i32 find_modal_block(HandleRecord& record, ModalSet set, u32 path, i32 block, ModalBlock& place);

// Bit 0 of a byte marks a G code or a value of the current block. Other blocks have no marks.
struct ModalMarks {
    u8 gcodes[50];
    u8 values[30];
};
ModalMarks read_modal_marks(HandleRecord& record, ModalSet set, u32 path, i32 block);
inline constexpr u32 MODAL_MARK = 0x08; // in the flags of G codes and values

} // namespace kalep
