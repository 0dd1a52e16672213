// Offsets as the kernel keeps them: a double for each axis of the controller, in millimetres and with more
// decimal places than anybody sees.
#pragma once

#include "cnc/status/positions.h"

namespace kalep
{

enum class OffsetData : u8 {
    current,
    background, // of background editing
};

// Axes of the path, and how their offsets are shown.
struct StoredAxes {
    MappedAxes mapped;
    u32 units[MAX_AXES];  // their codes
    u32 inches[MAX_AXES]; // nonzero: unless the unit says otherwise
    bool corrects_tenfold;
};
// Results are those of core/link/symbols.h.
i32 find_stored_axes(HandleRecord& record, const AxisRange& range, OffsetData data, StoredAxes& axes);

void show_stored(const StoredAxes& axes, const f64* stored, ValuePair* values);
void show_stored(const StoredAxes& axes, const f64* stored, DoublePosition* values);

} // namespace kalep
