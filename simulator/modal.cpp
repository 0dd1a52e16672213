// What the blocks of the standard controller's programs command.
#include <array>

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

struct Tables {
    u32 layout, last_layout;
    u32 marks;
    u32 one_shot_gcodes, last_one_shot_gcodes;
    u32 values, last_values;
};
constexpr Tables FOREGROUND = {54, 94, 104, 63, 95, 64, 96};
constexpr Tables BACKGROUND = {111, 114, 117, 112, 115, 113, 116};

const Tables& tables_of(const ProgramBlock& block)
{
    return block.background ? BACKGROUND : FOREGROUND;
}

constexpr u32 LAST_BLOCK = 3; // has tables of its own
constexpr u32 NONE = 0xFFFFFFFF;

// Mills and lathes have the same groups of G codes here. The fourth one is missing.
constexpr u32 GROUP_TABLES[] = {55, 57}; // their codes are in the next table
constexpr u32 CODES = 4;                 // of a group, at most
constexpr u16 TENTHS = 0x8000;
constexpr u16 GROUPS[][CODES] = {{0, 1, 2, 3},
                                 {17, 18, 19},
                                 {90, 91},
                                 {},
                                 {94, 95},
                                 {21, 20},
                                 {40, 41, 42},
                                 {43, 44, 49},
                                 {80, 81, 82, 83},
                                 {98, 99},
                                 {TENTHS | 501, TENTHS | 511}};
constexpr u32 MISSING_GROUP = 3;

constexpr u32 MILL_BUFFER = 66, LATHE_BUFFER = 67;
constexpr u32 REPEATS = 157;

// The arrays of a path's blocks lie behind the rows of the layout tables.
constexpr u32 LAYOUT_BYTES = 68;
constexpr u32 PATH_ARRAYS = 0x1000, BLOCK_ARRAYS = 0x400;
constexpr u32 VALUES = 0x40; // behind the G codes
constexpr u32 VALUE_BYTES = 16, DECIMALS = 8, FLAGS = 9, MORE_FLAGS = 10;
constexpr u8 COMMANDED = 0x88, WITH_POINT = 0x10;

constexpr u32 arrays_of(const ProgramBlock& block)
{
    return PATH_ARRAYS * (1 + block.path) + BLOCK_ARRAYS * block.number;
}

} // namespace

void Controller::furnish_modal_data()
{
    for (const u32 table : GROUP_TABLES) {
        set<u32>(table, 0, std::size(GROUPS));
        for (u32 group = 0; group < std::size(GROUPS); ++group) {
            set<u32>(table, 4 + 4 * group, group == MISSING_GROUP ? NONE : CODES * group);
            for (u32 i = 0; i < CODES; ++i) set<u16>(table + 1, 2 * (CODES * group + i), GROUPS[group][i]);
        }
    }

    // The place of an address in its block is the number of its value, too.
    std::array<u32, 2 + 2 * PROGRAM_ADDRESSES.size()> buffer = {PROGRAM_ADDRESSES.size(), NONE};
    for (u32 i = 0; i < PROGRAM_ADDRESSES.size(); ++i) {
        buffer[2 + 2 * i] = PROGRAM_ADDRESSES[i];
        buffer[3 + 2 * i] = i;
    }
    for (u32 path = 0; path < MAX_PATHS; ++path) {
        write<decltype(buffer)>(table(MILL_BUFFER, 168 * path), buffer);
        write<decltype(buffer)>(table(LATHE_BUFFER, 160 * path), buffer);
    }
    table(REPEATS);

    for (const Tables& tables : {FOREGROUND, BACKGROUND}) {
        table(tables.marks);
        table(tables.values);
        table(tables.last_values);
        for (u32 path = 0; path < axes_.size(); ++path) {
            const u32 row = LAYOUT_BYTES * path;
            set<u32>(tables.layout, row + 8, DECIMALS, 0, FLAGS, MORE_FLAGS, VALUE_BYTES);
            set<u32>(tables.layout, row + 28, 0, BLOCK_ARRAYS, 2 * BLOCK_ARRAYS);
            set<u32>(tables.layout, row + 44, VALUES, BLOCK_ARRAYS + VALUES, 2 * BLOCK_ARRAYS + VALUES);
            set<u32>(tables.layout, row + 64, table(tables.layout, arrays_of({.path = path, .number = 0})));
            set<u32>(tables.last_layout, 8 * path, 3 * BLOCK_ARRAYS, 3 * BLOCK_ARRAYS + VALUES);
        }
        for (u32 i = 0; i < axes_.size() * 4 * 3; ++i) set<u32>(tables.one_shot_gcodes, 16 * i, NONE);
        for (u32 i = 0; i < axes_.size() * 4; ++i) set<u32>(tables.last_one_shot_gcodes, 16 * i, NONE);
    }
}

void Controller::set_gcode(const ProgramBlock& block, u32 group, u8 code)
{
    set<u8>(tables_of(block).layout, arrays_of(block) + group, code);
}

void Controller::set_one_shot_gcode(const ProgramBlock& block, u32 group, const OneShotGCode& code)
{
    const auto& [number, decimals, flags, index] = code;
    const Tables& tables = tables_of(block);
    if (block.number == LAST_BLOCK)
        set<u32>(tables.last_one_shot_gcodes, 64 * block.path + 16 * group, number, decimals, flags, index);
    else
        set<u32>(tables.one_shot_gcodes, 192 * block.path + 48 * group + 16 * block.number, number, decimals,
                 flags, index);
}

void Controller::set_value(const ProgramBlock& block, char letter, double value, i32 decimals, u32 which)
{
    std::size_t index = PROGRAM_ADDRESSES.find(letter);
    for (; which > 0; --which) index = PROGRAM_ADDRESSES.find(letter, index + 1);
    const u32 entry = arrays_of(block) + VALUES + VALUE_BYTES * index;
    const u32 layout = tables_of(block).layout;
    set<double>(layout, entry, value);
    set<i8>(layout, entry + DECIMALS, decimals);
    set<u8>(layout, entry + FLAGS, COMMANDED);
    set<u8>(layout, entry + MORE_FLAGS, decimals > 0 ? WITH_POINT : 0);
}

void Controller::keep_value(const ProgramBlock& block, std::string_view address, double value, i32 decimals)
{
    const bool last = block.number == LAST_BLOCK;
    const u32 table = last ? tables_of(block).last_values : tables_of(block).values;
    const u32 row = (last ? 1928 : 5776) * block.path;
    const u32 count = row + (last ? 0 : 4 * block.number);
    const u32 index = get<u32>(table, count);
    const u32 entry = row + (last ? 8 + 32 * index : 16 + 96 * index + 32 * block.number);
    set<u32>(table, count, index + 1);
    set<double>(table, entry, value);
    set<u32>(table, entry + 8, decimals, address[0], decimals > 0 ? WITH_POINT : 0);
    set_text(table, entry + 20, address);
    set<u32>(table, entry + 28, address.size());
}

} // namespace kalep::simulator
