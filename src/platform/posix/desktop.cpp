// The programs whose windows the library uses exist on Windows only.
#include "platform/platform.h"

namespace kalep::platform
{

const Desktop SYSTEM_DESKTOP = {
    .find = [](const char*) { return u32{0}; },
    .send = [](u32, u32, u32, u32, u32) { return std::optional<u32>(); },
    .show = [](u32, i32) {},
};

} // namespace kalep::platform
