// Data tables and extra relays are divided into groups of values. The control areas that list them lie in the
// controller's memory.
#pragma once

#include <kalep/pmc_data.h>
#include <kalep/pmc_permissions.h>

#include "core/handle_record.h"
#include "core/pmc/work_areas.h"

namespace kalep
{

struct PmcGroup {
    u16 address; // its first byte in the area
    u16 size;
    u16 type;
    u16 parameter;
};

struct PmcGroupTable {
    PmcTable PmcPath::* control;
    u16 PmcPath::* most; // groups
    char letter;         // of the area
    u16 object_kind;
    u16 initialize; // the command
};
inline constexpr PmcGroupTable PMC_DATA_TABLE_GROUPS{&PmcPath::data_table_control,
                                                     &PmcPath::data_table_groups, 'D', PMC_DATA_TABLE, 0x0C};
inline constexpr PmcGroupTable PMC_EXTRA_RELAY_GROUPS{
    &PmcPath::extra_relay_control, &PmcPath::extra_relay_groups, 'E', PMC_EXTRA_RELAYS, 0xA9};

// On the selected path; groups are counted from 0. RC_UNKNOWN when it has no control area, RC_NUMBER for
// groups that there can't be.

i16 pmc_read_group_count(HandleRecord& record, const PmcGroupTable& table, u16* count);
i16 pmc_set_group_count(HandleRecord& record, const PmcGroupTable& table, i32 count);

// `count`: groups wanted, then those that there are.
i16 pmc_read_groups(HandleRecord& record, const PmcGroupTable& table, i32 first, i32* count,
                    PmcGroup* groups);

// Nothing is written when a group is refused: RC_DATA, with the reason in the first PMC detail (2 its type,
// 3 its end, 4 its address) and its number in the second one. `from`: the number of group 0.
struct PmcGroupsToWrite {
    i32 first;
    std::span<const PmcGroup> groups;
    bool insert = false;
    u16 from = 0;
};
i16 pmc_write_groups(HandleRecord& record, const PmcGroupTable& table, const PmcGroupsToWrite& written);

// ---- What callers do with them (kalep/pmc_data.h) ----------------------------------------------------

i16 pmc_read_count(HandleRecord& record, const PmcGroupTable& table, u16* count);
i16 pmc_write_count(HandleRecord& record, const PmcGroupTable& table, i16 count);
i16 pmc_read_most_groups(HandleRecord& record, const PmcGroupTable& table, u32* most);

// `object` holds the groups; 0 reads without one.
i16 pmc_read_count_of(HandleRecord& record, const PmcGroupTable& table, u32 object, u32* count);
i16 pmc_set_count_of(HandleRecord& record, const PmcGroupTable& table, u32 object, i32 count);
i16 pmc_read_group_records(HandleRecord& record, const PmcGroupTable& table, u32 object, i32 first, i32 count,
                           PmcDataGroup* records);
i16 pmc_write_group_records(HandleRecord& record, const PmcGroupTable& table, u32 object, u32 first,
                            i32 count, const PmcDataGroup* records, u32 insert);
i16 pmc_delete_groups(HandleRecord& record, const PmcGroupTable& table, u32 object, i32 first, i32 count);
i16 pmc_initialize_groups(HandleRecord& record, const PmcGroupTable& table, u32 object);

} // namespace kalep
