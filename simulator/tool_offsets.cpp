// The tool offsets of the standard controller: 400 of the mill and 100 of the first lathe. Each has a slot
// with a double for every item and its second copy, and two bytes for the item that is one.
#include <cmath>

#include "core/tables/table.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 PATH_FIGURES = 17;
constexpr u32 LAYOUT = 79, LAYOUT_OF_BACKGROUND = 120;
constexpr u32 PATH_OFFSETS = 80, PATH_ROW = 140;
constexpr u32 COPIES = 170; // how far behind the items they lie

constexpr u32 ITEMS = 32;
constexpr u32 SMALL = 19;
constexpr u32 SLOT = 2 * 8 * ITEMS;

constexpr CncAddress DOUBLES = cnc_address(16, 0);
constexpr CncAddress BYTES = cnc_address(16, 0x80000);

constexpr u8 SHIFTED = 0x20; // as a flag: the second copy is meant

struct PathOffsets {
    u32 first_slot, count;
    u32 type;
    u32 features[4];
};
constexpr PathOffsets MILL{0, 400, 2, {2}}, LATHE{400, 100, 4, {2, 1, 1}}, NONE{};

const PathOffsets& offsets_of(u32 path)
{
    return path == 0 ? MILL : path == 1 ? LATHE : NONE;
}

} // namespace

void Controller::furnish_tool_offsets()
{
    constexpr u32 slots = MILL.count + LATHE.count;
    for (const u32 layout : {LAYOUT, LAYOUT_OF_BACKGROUND}) {
        set<u32>(layout, 4, DOUBLES, 0, 8, SLOT, slots);
        set<u32>(layout, 24, BYTES, 0, 1, 2, slots);
    }
    set<u16>(COPIES, 0, ITEMS, ITEMS, ITEMS, 1, ITEMS);
    for (u32 path = 0; path < axes_.size(); ++path) {
        set<u32>(PATH_FIGURES, 12 * path + 4, offsets_of(path).count);
        set<u32>(PATH_OFFSETS, PATH_ROW * path, offsets_of(path).first_slot + 1);
        for (u32 item = 0; item < ITEMS; ++item) {
            const bool is_double = item != SMALL;
            set<u8>(PATH_OFFSETS, PATH_ROW * path + 12 + 4 * item, 1, is_double ? 0 : 1,
                    is_double ? item : 0);
        }
    }

    on(0x0012, [](const KernelQueueEntry& entry) {
        const auto& [slot, count, type, features] = offsets_of(entry.path_index);
        return answer_of<u32>({type, count, features[0], features[1], features[2], features[3]});
    });

    on(0x2003, [this](const KernelQueueEntry& entry) -> Answer {
        const PathOffsets& path = offsets_of(entry.path_index);
        const u32 count = entry.arg2 - entry.arg1 + 1, item = entry.arg3;
        if (entry.arg1 < 1 || entry.arg1 > entry.arg2 || entry.arg2 > path.count || item >= ITEMS)
            return refused(RC_NUMBER);
        if (count != static_cast<u32>(entry.data_length)) return refused(RC_LENGTH);
        const u32 copy = entry.flags & SHIFTED ? 1 : 0;
        for (u32 i = 0; i < count; ++i) {
            ValuePair pair;
            std::memcpy(&pair, entry.data + i * sizeof pair, sizeof pair);
            const u32 slot = path.first_slot + entry.arg1 + i - 1;
            if (item == SMALL)
                write<u8>(BYTES + 2 * slot + copy, pair.value);
            else // in 50ths of the last of three decimal places
                write<f64>(DOUBLES + SLOT * slot + 8 * (item + ITEMS * copy),
                           pair.value * std::pow(10.0, 3 - pair.decimals) * 50);
        }
        return {};
    });
}

} // namespace kalep::simulator
