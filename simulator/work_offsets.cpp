// The work zero offsets of the standard controller: 7 standard ones and 48 extended ones.
#include <cmath>

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 WORK_OFFSETS = 76;
constexpr u32 STANDARD = 7, EXTENDED = 48;

constexpr u32 ENTRIES = 24;
constexpr u32 VALUES = 0x100; // behind the entries
constexpr u32 ROW = 8 * 32;   // a double for each axis that the controller can have
constexpr i32 DECIMALS = 8;   // of these

constexpr u16 WRONG_DATA = 9; // as a status

} // namespace

void Controller::furnish_work_offsets()
{
    answer(0x0013, answer_of<u32>({STANDARD}));
    answer(0x0014, answer_of<u32>({EXTENDED}));
    set<u32>(WORK_OFFSETS, 0, table(WORK_OFFSETS, VALUES + ROW * STANDARD));
    set<u32>(WORK_OFFSETS, 12, STANDARD, EXTENDED);
    for (u32 i = 0; i < STANDARD; ++i)
        set<u32>(WORK_OFFSETS, ENTRIES + 8 * i, table(WORK_OFFSETS, VALUES + ROW * i));

    const auto take = [this](u16 command, u32 first, u32 count) {
        on(command, [=, this](const KernelQueueEntry& entry) -> Answer {
            if (entry.path_index >= axes_.size()) return {.status = WRONG_DATA};
            const u32 axes = axes_[entry.path_index].size(), before = axes_before(entry.path_index);
            const bool doubles = entry.data_type == DATA_MONITORS;
            const u32 size = doubles ? 24 : 16;
            for (i32 i = 0; i < entry.data_length; ++i) {
                const std::byte* const sent = entry.data + size * i;
                const auto word = [&](u32 offset) {
                    i32 value;
                    std::memcpy(&value, sent + offset, sizeof value);
                    return value;
                };
                f64 value = word(0);
                if (doubles) std::memcpy(&value, sent, sizeof value);
                const i32 decimals = word(doubles ? 8 : 4);
                const u32 number = word(size - 8), axis = word(size - 4);
                if (number >= count || axis >= axes) return {.status = WRONG_DATA};
                set<f64>(WORK_OFFSETS, VALUES + ROW * (first + number) + 8 * (before + axis),
                         value * std::pow(10.0, DECIMALS - decimals));
            }
            return {};
        });
    };
    take(0x2015, 0, STANDARD);
    take(0x2016, STANDARD, EXTENDED);
}

} // namespace kalep::simulator
