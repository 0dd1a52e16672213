// Offsets as the kernel keeps them: a double for each axis of the controller, in millimetres and with more
// decimal places than anybody sees.
#pragma once

#include "cnc/offsets/numbered_offsets.h"

namespace kalep
{

enum class OffsetData : u8 {
    current,
    background, // of background editing
};

// Which values are wanted, and what it takes to show them.
struct StoredOffsets {
    OffsetValues values;
    MappedAxes axes;
    u32 units[MAX_AXES];  // codes
    u32 inches[MAX_AXES]; // 0: millimetres; axes that turn have neither
    bool corrects_tenfold;
};
// Any negative axis means all. Besides the results of find_offset_values, RC_NO_OPTION without tables.
i16 find_stored_offsets(HandleRecord& record, OffsetData data, u32 numbers, i16 axis, u32 per_number,
                        std::size_t room, StoredOffsets& found);

// All values of a number, from what is stored for the axes.
void show_stored(const StoredOffsets& offsets, const f64* stored, ValuePair* values);
void show_stored(const StoredOffsets& offsets, const f64* stored, DoublePosition* values);

} // namespace kalep
