// Where the axes of the standard controller are, and how its programs move them.
#include "core/tables/path_tables.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 RUN_STATE = 20; // in a path's status
constexpr u32 STOPPED = 0;
constexpr u32 STARTED = 3;

// Tables with a position for each axis.
constexpr u32 RELATIVE = 4;
constexpr u32 ABSOLUTE = 5;
constexpr u32 MACHINE = 6;
constexpr u32 DISTANCE = 7;
constexpr u32 ALWAYS_ZERO[] = {10, 11, 51}; // delays and the last skip
constexpr u32 SCALES = 65;                  // none: a word for each axis

constexpr i32 DECIMALS = 3;
constexpr i32 WORK_ORIGIN = -200'000; // where the machine has the origin of the program, on every axis

// The programs go round these corners: X, Y and Z of the mill, X and Z of the lathe.
constexpr u32 PATH_OF_AXIS[] = {0, 0, 0, 1, 1};
constexpr i32 CORNERS[][std::size(PATH_OF_AXIS)] = {
    {0, 0, 5'000, 40'000, 2'000},
    {80'000, 0, -2'000, 40'000, -60'000},
    {80'000, 50'000, -2'000, 44'000, -60'000},
    {0, 50'000, -2'000, 60'000, 2'000},
};
constexpr i32 TIME_TO_CORNER = 4000; // milliseconds

} // namespace

void Controller::furnish_axes()
{
    for (u32 axis = 0; axis < std::size(PATH_OF_AXIS); ++axis)
        for (const u32 table : ALWAYS_ZERO) set<i32>(table, 8 * axis, 0, DECIMALS);
    table(SCALES);
    move_axes(0);
}

void Controller::run_program(u32 path, bool runs)
{
    set<u32>(PATH_STATUS.symbol, PATH_STATUS.row * path + RUN_STATE, runs ? STARTED : STOPPED);
}

void Controller::move_axes(u32 milliseconds)
{
    for (u32 path = 0; path < std::size(run_times_); ++path)
        if (get<u32>(PATH_STATUS.symbol, PATH_STATUS.row * path + RUN_STATE) == STARTED)
            run_times_[path] += milliseconds;

    for (u32 axis = 0; axis < std::size(PATH_OF_AXIS); ++axis) {
        const u32 time = run_times_[PATH_OF_AXIS[axis]];
        const u32 corner = time / TIME_TO_CORNER;
        const i32 on_way = time % TIME_TO_CORNER;
        const i32 from = CORNERS[corner % std::size(CORNERS)][axis];
        const i32 to = CORNERS[(corner + 1) % std::size(CORNERS)][axis];
        const i32 position = from + (to - from) * on_way / TIME_TO_CORNER;
        set<i32>(RELATIVE, 8 * axis, position, DECIMALS);
        set<i32>(ABSOLUTE, 8 * axis, position, DECIMALS);
        set<i32>(MACHINE, 8 * axis, position + WORK_ORIGIN, DECIMALS);
        set<i32>(DISTANCE, 8 * axis, to - position, DECIMALS);
    }
}

} // namespace kalep::simulator
