// What the paths tell of the programs that they run: their names, and the blocks that they have reached.
#include <algorithm>
#include <cstdio>
#include <sstream>

#include "core/tables/path_tables.h"
#include "core/tables/program_tables.h"
#include "core/text/program_names.h"
#include "core/text/text.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 SEQUENCE_NUMBER = 4; // in a path's status
constexpr u32 BLOCK_COUNTS = 14;

// Names of programs, each under a byte that tells of its changes.
struct Names {
    u32 table, size, change;
};
constexpr Names SHORT_NAMES{78, 36, 1}, PATHS{136, 256, 0};
constexpr u32 MAIN_PROGRAMS = 317, MAIN_PROGRAM_BYTES = 244;
constexpr u32 CHANGES = 148, CHANGES_OF_PATH = 32;

// The texts of blocks lie behind the rows of their table.
constexpr u32 TEXTS = 0x10000, SLOTS = 4, SLOT_BYTES = 1024;
constexpr u32 SLOT_COUNT = 4, LENGTHS = 20; // in a row

std::vector<std::string> blocks_of(const std::string& program)
{
    std::vector<std::string> blocks;
    std::istringstream text(program);
    for (std::string block; std::getline(text, block);) blocks.push_back(block);
    return blocks;
}

// Blocks that move axes run in turn, one for each way from corner to corner. The others take no time.
u32 find_running(const std::vector<std::string>& blocks, u32 ways)
{
    std::vector<u32> moves;
    for (u32 i = 0; i < blocks.size(); ++i)
        if (blocks[i].substr(0, blocks[i].find('(')).find_first_of("XYZ") != std::string::npos)
            moves.push_back(i);
    return moves.empty() ? 0 : moves[ways % moves.size()];
}

} // namespace

void Controller::select_program(u32 path, const std::string& program)
{
    const auto set_name = [&](const Names& names, std::string name) {
        name.resize(names.size);
        change_under<u8>(CHANGES, CHANGES_OF_PATH * path + names.change,
                         [&] { set_text(names.table, names.size * path, name); });
    };
    const u32 number = parse_o_number(program);
    set<u32>(PATH_STATUS.symbol, PATH_STATUS.row * path, number, 0, number); // the main program, too
    set_name(SHORT_NAMES, program.substr(program.rfind('/') + 1));
    set_name(PATHS, program);
    std::string main_program = program;
    main_program.resize(MAIN_PROGRAM_BYTES);
    set_text(MAIN_PROGRAMS, MAIN_PROGRAM_BYTES * path, main_program);
    main_programs_[path] = program;
    rewind(path);
}

void Controller::show_block(u32 path)
{
    const u32 status = PATH_STATUS.row * path;
    const std::string* const program = find_program(path, main_programs_[path]);
    if (!program) return;
    const std::vector<std::string> blocks = blocks_of(*program);
    const bool has_begun = run_times_[path] > 0 || runs(path);
    const u32 ways = run_times_[path] / TIME_TO_CORNER, running = has_begun ? find_running(blocks, ways) : 0;

    std::string text;
    for (u32 i = running > 0 ? running - 1 : 0; i < blocks.size(); ++i)
        text += (i == running ? '>' : ' ') + blocks[i] + ';';
    text.resize(std::min<std::size_t>(text.size(), SLOT_BYTES));
    const u32 ring = EXEC_TEXT.row * path, slot = get<u32>(EXEC_TEXT.symbol, ring) / 2 % SLOTS;
    const u32 texts = TEXTS + SLOTS * SLOT_BYTES * path;
    set<u32>(EXEC_TEXT.symbol, ring + SLOT_COUNT, SLOTS, SLOT_BYTES, 0, table(EXEC_TEXT.symbol, texts));
    change_under<u32>(EXEC_TEXT.symbol, ring, [&] {
        set<u32>(EXEC_TEXT.symbol, ring + LENGTHS + 4 * slot, text.size());
        set_text(EXEC_TEXT.symbol, texts + SLOT_BYTES * slot, text);
    });

    u32 number = 0;
    if (!blocks.empty() && (std::sscanf(blocks[running].c_str(), "N%u", &number) == 1 || running == 0))
        set<u32>(PATH_STATUS.symbol, status + SEQUENCE_NUMBER, number);
    set<u32>(BLOCK_COUNTS, 4 * path, ways);
    running_blocks_[path] = running;
}

void Controller::furnish_running_programs()
{
    for (const u16 command : {0x20B0, 0x2149}) // the active program, and the one that is executed
        on(command, [this](const KernelQueueEntry& entry) {
            const std::string& program = main_programs_[entry.path_index];
            if (program.empty()) return refused(RC_REJECTED);
            struct {
                u32 block;
                char program[244];
            } pointer{.block = running_blocks_[entry.path_index]};
            copy_text(program, pointer.program);
            return answer_of(std::vector{pointer});
        });
}

} // namespace kalep::simulator
