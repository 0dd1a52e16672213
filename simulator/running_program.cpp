// What the paths tell of the programs that they run: their names, and the blocks that they have reached.
#include <algorithm>
#include <cstdio>
#include <sstream>

#include "core/tables/path_tables.h"
#include "core/tables/program_tables.h"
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

std::string name_of(u32 program)
{
    return 'O' + std::to_string(program);
}

std::string path_of(u32 path, u32 program)
{
    return "//STORAGE/JOBS/PATH" + std::to_string(path + 1) + '/' + name_of(program);
}

} // namespace

void Controller::select_program(u32 path, u32 number)
{
    const auto set_name = [&](const Names& names, std::string name) {
        name.resize(names.size);
        change_under<u8>(CHANGES, CHANGES_OF_PATH * path + names.change,
                         [&] { set_text(names.table, names.size * path, name); });
    };
    set<u32>(PATH_STATUS.symbol, PATH_STATUS.row * path, number, 0, number); // the main program, too
    set_name(SHORT_NAMES, name_of(number));
    set_name(PATHS, path_of(path, number));
    show_block(path);
}

void Controller::show_block(u32 path)
{
    const u32 status = PATH_STATUS.row * path;
    const auto program = programs.find(get<u32>(PATH_STATUS.symbol, status));
    if (program == programs.end()) return;
    const std::vector<std::string> blocks = blocks_of(program->second);
    const u32 ways = run_times_[path] / TIME_TO_CORNER, running = find_running(blocks, ways);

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

    u32 number;
    if (!blocks.empty() && std::sscanf(blocks[running].c_str(), "N%u", &number) == 1)
        set<u32>(PATH_STATUS.symbol, status + SEQUENCE_NUMBER, number);
    set<u32>(BLOCK_COUNTS, 4 * path, ways);
    running_blocks_[path] = running;
}

void Controller::furnish_running_programs()
{
    const auto on_program = [this](u16 command, auto answer) {
        on(command, [=, this](const KernelQueueEntry& entry) -> Answer {
            const u32 path = entry.path_index, number = get<u32>(PATH_STATUS.symbol, PATH_STATUS.row * path);
            return number == 0 ? refused(RC_REJECTED) : answer(path, path_of(path, number));
        });
    };
    for (const u16 command : {0x20B0, 0x2149}) // the active program, and the one that is executed
        on_program(command, [this](u32 path, const std::string& program) {
            struct {
                u32 block;
                char program[244];
            } pointer{.block = running_blocks_[path]};
            copy_text(program, pointer.program);
            return answer_of(std::vector{pointer});
        });
    on_program(0x208B, [](u32, const std::string& program) { // the main program
        return answer_of(std::vector<char>(program.begin(), program.end()));
    });
}

} // namespace kalep::simulator
