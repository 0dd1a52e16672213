// The custom macro variables of the standard controller: #1 to #33, #100 to #199 and #500 to #999 of each
// path.
#include <cmath>

#include "core/tables/macro_tables.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 MACROS = 83;
constexpr u32 ROW = 52;
constexpr u32 VALUES = 0x1000; // of path 1, behind the rows
constexpr u32 PATH_VALUES = 0x2000;

constexpr u32 LOCAL_BYTES = 16, LOCAL_SCALE = 8; // a local variable has a scale behind its value
constexpr u32 FROM_100 = 0x400, FROM_500 = 0x800;

constexpr u16 WRONG_NUMBER = 12; // as a status

struct DecimalPair {
    i32 value, decimals; // {0, 1}: empty
};

std::optional<u32> place_of(u32 path, u32 number)
{
    const u32 values = VALUES + PATH_VALUES * path;
    if (number >= 1 && number <= 33) return values + LOCAL_BYTES * (number - 1);
    if (number >= 100 && number <= 199) return values + FROM_100 + 8 * (number - 100);
    if (number >= 500 && number <= 999) return values + FROM_500 + 8 * (number - 500);
    return {};
}

} // namespace

void Controller::furnish_macros()
{
    answer(0x0016, answer_of<u32>({1, 33}));
    answer(0x0017, answer_of<u32>({1})); // both #150 to #199 and #550 to #999 exist
    for (u32 path = 0; path < axes_.size(); ++path) {
        const u32 row = ROW * path;
        const CncAddress values = table(MACROS, VALUES + PATH_VALUES * path);
        set<u16>(MACROS, row, LOCAL_BYTES, 8);
        set<u8>(MACROS, row + 12, 1, 1);
        set<u16>(MACROS, row + 14, LOCAL_SCALE);
        set<u32>(MACROS, row + 20, values, 33);
        set<u32>(MACROS, row + 32, values + FROM_100, 199);
        set<u32>(MACROS, row + 44, values + FROM_500, 999);
    }

    // Written as decimal pairs or as doubles.
    const auto write_all = [this](const KernelQueueEntry& entry, auto value_of) -> Answer {
        for (u32 number = entry.arg1; number <= entry.arg2; ++number) {
            const std::optional<u32> place = place_of(entry.path_index, number);
            if (!place) return {.status = WRONG_NUMBER};
            set<f64>(MACROS, *place, value_of(number - entry.arg1));
        }
        return {};
    };
    on(0x2008, [=](const KernelQueueEntry& entry) {
        return write_all(entry, [&](u32 index) -> f64 {
            DecimalPair pair;
            std::memcpy(&pair, entry.data + index * sizeof pair, sizeof pair);
            if (pair.value == 0 && pair.decimals == 1) return EMPTY_VARIABLE;
            return pair.value / std::pow(10.0, pair.decimals);
        });
    });
    on(0x208D, [=](const KernelQueueEntry& entry) {
        return write_all(entry, [&](u32 index) {
            f64 value;
            std::memcpy(&value, entry.data + index * sizeof value, sizeof value);
            return value;
        });
    });
}

} // namespace kalep::simulator
