// What the standard controller has: its tables and the requests that it answers.
#include <algorithm>
#include <array>
#include <string_view>

#include "simulator/clock.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 LATHE = 0, MILL = 1;

constexpr u32 MAX_AXES_HERE = 32; // the length of a path's row in the axis map
constexpr u32 MAX_SPINDLES_HERE = 8;
constexpr u32 NONE = 0xFFFFFFFF;

constexpr u32 AXIS_UNIT = 0x10; // three decimals, metric

// Kernel tables.
constexpr u32 SYSTEM = 0;
constexpr u32 PATH_STATUS = 1;
constexpr u32 AXIS_UNITS = 2;
constexpr u32 PATH_FIGURES = 17;
constexpr u32 PATH_CONFIGURATION = 40;
constexpr u32 AXIS_MAP = 41;
constexpr u32 SPINDLE_MAP = 42;
constexpr u32 AXIS_NAMES = 44;
constexpr u32 DIAGNOSES = 68;
constexpr u32 CLOCK = 70;
constexpr u32 GENERATION = 71;
constexpr u32 SPINDLE_NAMES = 77;
constexpr u32 PATH_SPINDLES = 90;
constexpr u32 PATH_SPINDLE_COUNTS = 91;
constexpr u32 SYSTEM_CONFIGURATION = 153;
constexpr u32 LIMITS = 166;
constexpr u32 RESETS = 314; // two counters of a path

constexpr u32 PATH_STATUS_BYTES = 44;
constexpr u32 MEMORY_OPERATION = 2;

constexpr u32 CLOCK_VALUES = 32; // six u16: year since 2000, month, day, hour, minute, second

constexpr u16 WRONG_KIND = 4; // as a status
constexpr u16 WRONG_DATA = 9;

} // namespace

void Controller::furnish_tables()
{
    const u32 paths = axes_.size(), axis_count = axes_before(paths);
    set<u32>(SYSTEM, 0, 1, MAX_AXES_HERE, axis_count, axis_count, paths);
    set<u32>(SYSTEM, 32, paths, 1);
    set_text(SYSTEM, 40, "KA100100K3"); // series, version and model code
    set<u32>(SYSTEM, 52, paths);        // spindles, one of each path
    set<u32>(LIMITS, 0, 3, 10);
    set<u32>(LIMITS, 20, MAX_SPINDLES_HERE);
    set<u16>(SYSTEM_CONFIGURATION, 0, 0, -1); // without a data server

    u32 axis = 0;
    for (u32 path = 0; path < paths; ++path) {
        const u32 kind = path == 0 ? MILL : LATHE;
        const std::string& axes = axes_[path];
        set<u32>(PATH_CONFIGURATION, 56 * path, kind, kind, axes.size(), axes.size(), 1);
        set<u32>(PATH_CONFIGURATION, 56 * path + 32, path); // of the selected spindle
        set<u32>(PATH_CONFIGURATION, 56 * path + 36, axis); // the reference axis
        set<u32>(PATH_FIGURES, 12 * path + 8, 3);
        set<u32>(PATH_STATUS, PATH_STATUS_BYTES * path + 12, MEMORY_OPERATION);

        for (u32 i = 0; i < MAX_AXES_HERE; ++i)
            set<u32>(AXIS_MAP, 4 * (MAX_AXES_HERE * path + i), i < axes.size() ? axis + i : NONE);
        for (const char name : axes) {
            set<u32>(AXIS_UNITS, 4 * axis, AXIS_UNIT);
            set<u32>(AXIS_NAMES, 16 * axis, 1);
            set<char>(AXIS_NAMES, 16 * axis + 8, name);
            ++axis;
        }

        for (u32 i = 0; i < MAX_SPINDLES_HERE; ++i)
            for (const u32 map : {SPINDLE_MAP, PATH_SPINDLES})
                set<u32>(map, 4 * (MAX_SPINDLES_HERE * path + i), i < 1 ? path : NONE);
        set<u32>(PATH_SPINDLE_COUNTS, 4 * path, 1);
        set<u32>(SPINDLE_NAMES, 36 * path + 4, 1);
        set_text(SPINDLE_NAMES, 36 * path + 20, "S");
    }

    table(GENERATION); // the configuration never changes
    table(DIAGNOSES);  // empty
    table(RESETS);

    for (u32 field = 0; field < 6; ++field) set<u32>(CLOCK, 4 + 4 * field, CLOCK_VALUES + 2 * field);
    set<u32>(CLOCK, 28, table(CLOCK));
    set_clock(std::chrono::sys_days{std::chrono::year{2024} / 1 / 1});

    set_parameters({
        {1006, BIT | PER_AXIS, {}},
        {1013, BIT | PER_AXIS, {}},
        {1023, BYTE | PER_AXIS, {1, 2, 3, 4, 5, 6, 7, 8}}, // the servos of the axes, which can be sampled
        {1320, REAL | PER_AXIS, {500e9, 400e9, 300e9}},
        {3000, TWO_WORD | PER_PATH, {70'000, 80'000}},
        {3104, BIT, {}},
        {3115, BIT | PER_AXIS, {}},
        {3132, BYTE | PER_AXIS, {}}, // the names of the axes, as in their table
        {3133, BYTE | PER_AXIS, {}},
        {4020, WORD | PER_SPINDLE, {6'000, 4'000}},
        {9800, BYTE, {1}}, // how many samples of a channel come at once
        {11931, BIT, {}},  // operator messages of 5 types, not of 17
    });

    std::byte* const inputs = pmc_.signals(0, 'X', Pmc::MACHINE); // some are on
    inputs[0] = std::byte{0x01};
    inputs[1] = std::byte{0x80};
    pmc_.exchange_signals();
}

std::chrono::sys_seconds Controller::clock() const
{
    using namespace std::chrono;
    const auto value = [&](u32 field) { return get<i16>(CLOCK, CLOCK_VALUES + 2 * field); };
    return sys_days{year{2000 + value(0)} / value(1) / value(2)} + hours{value(3)} + minutes{value(4)} +
           seconds{value(5)};
}

void Controller::set_clock(std::chrono::sys_seconds moment)
{
    set<std::array<u16, 6>>(CLOCK, CLOCK_VALUES, clock_values(moment));
}

void Controller::furnish_answers()
{
    const auto sent = [](const KernelQueueEntry& entry, u32 index) {
        u32 value;
        std::memcpy(&value, entry.data + 4 * index, sizeof value);
        return value;
    };

    on(0x104C, [this](const KernelQueueEntry& entry) -> Answer {
        constexpr u16 NOT_IN_THIS_STATE = 24;
        if (!alarms_[entry.path_index].empty()) return {.status = NOT_IN_THIS_STATE};
        run_program(entry.path_index, true);
        return {};
    });
    for (const u16 command : {0x0057, 0x0065})
        on(command, [this](const KernelQueueEntry& entry) {
            constexpr u32 FED_PATH = 1; // takes programs in DNC operation
            const u32 path = entry.path_index, counter = 4 * path;
            set<u16>(RESETS, counter, get<u16>(RESETS, counter) + 1);
            clear_alarms(path);
            run_program(path, false);
            rewind(path);
            if (path == FED_PATH && !main_programs_[path].empty()) dnc_.wait_for(main_programs_[path]);
            return Answer{};
        });
    on(0x201C, [this](const KernelQueueEntry& entry) {
        if (runs(entry.path_index)) return refused(RC_REJECTED);
        rewind(entry.path_index);
        return Answer{};
    });

    on(0x2009, [=, this](const KernelQueueEntry& entry) -> Answer {
        using namespace std::chrono;
        const year_month_day date = year{static_cast<int>(sent(entry, 0))} / sent(entry, 1) / sent(entry, 2);
        if (!date.ok()) return {.status = WRONG_DATA};
        set_clock(sys_days{date} + (clock() - floor<days>(clock())));
        return {};
    });
    on(0x200A, [=, this](const KernelQueueEntry& entry) -> Answer {
        using namespace std::chrono;
        if (sent(entry, 0) > 23 || sent(entry, 1) > 59 || sent(entry, 2) > 59) return {.status = WRONG_DATA};
        set_clock(floor<days>(clock()) + hours{sent(entry, 0)} + minutes{sent(entry, 1)} +
                  seconds{sent(entry, 2)});
        return {};
    });

    // Run-time timers, by their types.
    const auto timers = std::make_shared<std::array<std::array<u32, 2>, 4>>();
    on(0x0056, [=](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 >= timers->size()) return {.status = WRONG_KIND};
        const auto& [first, second] = (*timers)[entry.arg1];
        return answer_of<u32>({first, second});
    });
    on(0x205A, [=](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 >= timers->size()) return {.status = WRONG_KIND};
        (*timers)[entry.arg1] = {sent(entry, 0), sent(entry, 1)};
        return {};
    });

    const auto menu_switches = std::make_shared<std::vector<u32>>(16);
    on(0x1021, [=](const KernelQueueEntry&) { return answer_of(*menu_switches); });
    on(0x2027, [=](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 > entry.arg2 || entry.arg2 >= menu_switches->size()) return {.status = WRONG_DATA};
        for (u32 i = entry.arg1; i <= entry.arg2; ++i) (*menu_switches)[i] = sent(entry, i - entry.arg1);
        return {};
    });
}

} // namespace kalep::simulator
