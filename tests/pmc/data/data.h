// What tests of the PMC's data share.
#pragma once

#include <vector>

#include <gtest/gtest.h>

#include <kalep/pmc.h>
#include <kalep/pmc_data.h>

#include "core/types.h"

namespace kalep::test
{

// Groups of the given sizes, one behind the other.
struct Group {
    u8 type;
    u16 size;
};
inline void divide(u16 handle, decltype(pmc_wrcntldata) write, const std::vector<Group>& list)
{
    PmcDataGroups groups{.first = 1, .last = static_cast<i16>(list.size())};
    u16 address = 0;
    for (std::size_t i = 0; i < list.size(); address += list[i++].size)
        groups.groups[i] = {.type = list[i].type, .size = list[i].size, .address = address};
    EXPECT_EQ(write(handle, sizeof groups, &groups), RC_OK);
}

using Details = std::pair<u16, u16>;
inline Details details(u16 handle)
{
    u16 details[2];
    pmc_getdtailerr(handle, details);
    return {details[0], details[1]};
}

} // namespace kalep::test
