// Bytes that are longer than a command to the PMC travel in parts.
#pragma once

#include <algorithm>

#include "core/pmc/work_areas.h"

namespace kalep
{

// Calls step(path, done, part) for one part after the other, with the selected path.
template <typename Bytes, typename Step>
i16 pmc_in_parts(HandleRecord& record, Bytes bytes, std::size_t of, Step step)
{
    const PmcPath* path = pmc_enter(record);
    if (!path) return RC_NOT_AVAILABLE;
    for (u32 done = 0; done < bytes.size();) {
        const auto part = bytes.subspan(done, std::min(bytes.size() - done, of));
        if (i16 failed = step(path->index, done, part)) return failed;
        done += part.size();
    }
    return RC_OK;
}

} // namespace kalep
