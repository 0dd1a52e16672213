// Where the axes of the standard controller are, and how its programs move them.
#include <cstdlib>

#include "core/tables/axis_tables.h"
#include "core/tables/path_tables.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

// In a path's status.
constexpr u32 RUN_STATE = 20, STOPPED = 0, STARTED = 2;
constexpr u32 STATUS_BITS = 28, AXES_MOVE = 1 << 5;

// Tables with a position for each axis.
constexpr u32 RELATIVE = 4;
constexpr u32 ABSOLUTE = 5;
constexpr u32 MACHINE = 6;
constexpr u32 DISTANCE = 7;
constexpr u32 ALWAYS_ZERO[] = {10, 11, 18, 51}; // delays, overlapping movements and the last skip
constexpr u32 FEED = 8;                         // of each path
constexpr u32 SPEED = 9;                        // of each spindle
constexpr u32 SCALES = 65;                      // none: a word for each axis

// What the drives do, of each axis and each spindle.
constexpr u32 SERVO_SPEEDS = 29;
constexpr u32 SERVO_CURRENTS = 28; // with decimals
constexpr u32 SERVO_LOADS = 25, SERVO_TORQUES = 37;
constexpr u32 SPINDLE_LOADS = 24, SPINDLE_MONITORS = 36, SPINDLE_TORQUES = 38;
constexpr u32 SHOWN_LOADS = 48, SHOWN_SPEEDS = 50; // of spindles, for screens

constexpr i32 HOLDING_LOAD = 4; // percent, of an axis that stands
constexpr i32 PITCH = 10'000;   // a turn of the motor moves an axis so far

constexpr i32 DECIMALS = 3;
constexpr i32 WORK_ORIGIN = -200'000; // where the machine has the origin of the program, on every axis

// All programs go round these corners: X, Y and Z of the mill, X and Z of a lathe. Other axes stand still.
constexpr std::array<i32, 3> CORNERS[2][4] = {
    {{0, 0, 5'000}, {80'000, 0, -2'000}, {80'000, 50'000, -2'000}, {0, 50'000, -2'000}},
    {{40'000, 2'000}, {40'000, -60'000}, {44'000, -60'000}, {60'000, 2'000}},
};

// Those that the stand-in stores command it, too.
constexpr struct {
    u32 number;
    const char* text;
} PROGRAMS[] = {
    {1000, "O1000(CONTOUR)\n"
           "N10 G90 G54 G17 F1200 S500 M3\n"
           "N100 G1 X80. Z-2.\n"
           "N110 Y50.\n"
           "N120 X0.\n"
           "N130 Y0. Z5.\n"
           "N140 M99\n"},
    {2000, "O2000(SHAFT)\n"
           "N5 G98 F1200 S500 M3\n"
           "N10 G1 Z-60.\n"
           "N20 X44.\n"
           "N30 X60. Z2.\n"
           "N40 X40.\n"
           "N50 M99\n"},
};

constexpr i32 LARGEST_POSITION = 999'999'999;

constexpr u16 WRONG_DATA = 9; // as a status

} // namespace

u32 Controller::axes_before(u32 path) const
{
    u32 axes = 0;
    while (path > 0) axes += axes_[--path].size();
    return axes;
}

void Controller::furnish_axes()
{
    for (u32 axis = 0; axis < axes_before(axes_.size()); ++axis)
        for (const u32 table : ALWAYS_ZERO) set<i32>(table, 8 * axis, 0, DECIMALS);
    table(SCALES);
    for (u32 path = 0; path < axes_.size(); ++path) {
        starts_[path] = CORNERS[path > 0][0];
        run_program(path, false);
    }
    move_axes(0);
    answer_preset(0x2001, RELATIVE);
    answer_preset(0x201A, ABSOLUTE);
}

void Controller::run_program(u32 path, bool runs)
{
    const u32 status = PATH_STATUS.row * path;
    set<u32>(PATH_STATUS.symbol, status + RUN_STATE, runs ? STARTED : STOPPED);
    const u32 other_bits = get<u32>(PATH_STATUS.symbol, status + STATUS_BITS) & ~AXES_MOVE;
    set<u32>(PATH_STATUS.symbol, status + STATUS_BITS, runs ? other_bits | AXES_MOVE : other_bits);
    set<i32>(FEED, 8 * path, runs ? 1200 : 0, 0);
    const u32 speed = runs ? 500 : 0; // each path has a spindle
    const u16 load = runs ? 25 + 10 * path : 0;
    set<i32>(SPEED, 8 * path, speed, 0);
    set<i32>(SHOWN_SPEEDS, 8 * path, speed);
    set<i32>(SHOWN_LOADS, 4 * path, load);
    set<u16>(SPINDLE_LOADS, 4 * path, load);
    set<i32>(SPINDLE_MONITORS, 12 * path, load);
    set<i32>(SPINDLE_TORQUES, 4 * path, load);
    show_block(path);
}

bool Controller::runs(u32 path) const
{
    return get<u32>(PATH_STATUS.symbol, PATH_STATUS.row * path + RUN_STATE) == STARTED;
}

void Controller::store_programs()
{
    folders["//STORAGE/JOBS/"]; // in which the others lie
    for (u32 path = 0; path < axes_.size(); ++path) {
        const auto& [number, text] = PROGRAMS[path > 0];
        std::string& folder = current_folders_[path];
        folder = "//STORAGE/JOBS/PATH" + std::to_string(path + 1) + '/';
        folders[folder][number] = text;
        select_program(path, folder + 'O' + std::to_string(number));
        set_gcode({.path = path}, 0, 1); // what all its moves have in force: G1 F1200 S500
        keep_value({.path = path}, "F", 1200);
        keep_value({.path = path}, "S", 500);
    }
}

// The program begins anew. Its first way leads the axes from where they are.
void Controller::rewind(u32 path)
{
    for (u32 i = 0; i < axes_[path].size() && i < starts_[path].size(); ++i)
        starts_[path][i] = get<i32>(MACHINE, 8 * (axes_before(path) + i)) - WORK_ORIGIN;
    run_times_[path] = 0;
    show_block(path);
}

void Controller::move_axes(u32 milliseconds)
{
    u32 axis = 0;
    for (u32 path = 0; path < axes_.size(); ++path) {
        u32& time = run_times_[path];
        const bool runs = this->runs(path);
        if (runs) {
            use_tool(path, (time % 1000 + milliseconds) / 1000);
            const u32 ways = time / TIME_TO_CORNER;
            time += milliseconds;
            if (time / TIME_TO_CORNER != ways) show_block(path);
        }
        const auto& corners = CORNERS[path > 0];
        const auto& from =
            time < TIME_TO_CORNER ? starts_[path] : corners[time / TIME_TO_CORNER % std::size(corners)];
        const auto& to = corners[(time / TIME_TO_CORNER + 1) % std::size(corners)];
        const auto& next = corners[(time / TIME_TO_CORNER + 2) % std::size(corners)];
        for (u32 i = 0; i < axes_[path].size(); ++i, ++axis) {
            const i32 start = i < std::size(from) ? from[i] : 0, end = i < std::size(to) ? to[i] : 0;
            const i32 position =
                start + (end - start) * static_cast<i32>(time % TIME_TO_CORNER) / TIME_TO_CORNER;
            set<i32>(RELATIVE, 8 * axis, position + shifts_[RELATIVE][axis], DECIMALS);
            set<i32>(ABSOLUTE, 8 * axis, position + shifts_[ABSOLUTE][axis], DECIMALS);
            set<i32>(MACHINE, 8 * axis, position + WORK_ORIGIN, DECIMALS);
            set<i32>(DISTANCE, 8 * axis, end - position, DECIMALS);
            const u32 next_distance = NEXT_DISTANCES.row * path + 4 * i; // its decimals lie 128 bytes behind
            set<i32>(NEXT_DISTANCES.symbol, next_distance, runs && i < std::size(next) ? next[i] - end : 0);
            set<i32>(NEXT_DISTANCES.symbol, next_distance + 128, DECIMALS);

            const i32 turns_a_minute = runs ? (end - start) * (60'000 / TIME_TO_CORNER) / PITCH : 0;
            const u16 load = HOLDING_LOAD + std::abs(turns_a_minute) / 5;
            set<i32>(SERVO_SPEEDS, 4 * axis, turns_a_minute);
            set<i32>(SERVO_CURRENTS, 16 * axis, load, 0);
            set<u16>(SERVO_LOADS, 4 * axis, load);
            set<i32>(SERVO_TORQUES, 4 * axis, load);
        }
    }
}

// Neighbouring axes of a path get new positions where they stand.
void Controller::answer_preset(u16 command, u32 table)
{
    on(command, [=, this](const KernelQueueEntry& entry) -> Answer {
        const u32 first = entry.arg1, last = entry.arg2;
        if (entry.path_index >= axes_.size() || first > last || last >= axes_[entry.path_index].size() ||
            entry.data_type != DATA_PAIRS || entry.data_length != static_cast<i32>(last - first + 1))
            return {.status = WRONG_DATA};
        std::map<u32, i32> shifts = shifts_[table];
        for (u32 i = first; i <= last; ++i) {
            i32 value[2]; // and its decimals
            std::memcpy(value, entry.data + sizeof value * (i - first), sizeof value);
            if (value[1] != DECIMALS || value[0] < -LARGEST_POSITION || value[0] > LARGEST_POSITION)
                return {.status = WRONG_DATA};
            const u32 axis = axes_before(entry.path_index) + i;
            shifts[axis] += value[0] - get<i32>(table, 8 * axis);
        }
        shifts_[table] = shifts;
        move_axes(0);
        return {};
    });
}

} // namespace kalep::simulator
