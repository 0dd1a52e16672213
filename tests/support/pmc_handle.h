// A handle with nothing but its PMC side, for tests that need no open node.
#pragma once

#include "core/handle_record.h"
#include "core/pmc/work_areas.h"

namespace kalep::test
{

struct PmcHandle {
    explicit PmcHandle(u16 node = 0)
    {
        record.node = node;
        record.pmc_handle_area = &area;
    }
    ~PmcHandle() { pmc_release_node_work_area(&record); }
    PmcHandle(const PmcHandle&) = delete;

    // As the first handle of a node does it.
    i16 connect()
    {
        const i16 result = pmc_initialize_node_work_area(&record);
        return result ? result : pmc_initialize_handle_work_area(&record);
    }

    HandleRecord record{};
    PmcHandleWorkArea area{};
};

} // namespace kalep::test
