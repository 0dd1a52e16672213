#include "pmc/data/groups.h"

#include <algorithm>

#include <kalep/pmc_data.h>

#include "pmc/data/settings.h"
#include "pmc/guarded.h"

namespace kalep
{

namespace
{

// The control area, as the PMC has it.
struct Listed {
    u8 parameter;
    u8 type;
    u16 size;
    u16 address;
    u8 reserved[2]; // stay where they are when groups move

    Listed& operator=(const Listed& group)
    {
        parameter = group.parameter;
        type = group.type;
        size = group.size;
        address = group.address;
        return *this;
    }
};

class ControlArea
{
public:
    ControlArea(HandleRecord& record, const PmcGroupTable& table)
    {
        const PmcPath* path = pmc_path(record, -1);
        if (!path || (path->*table.control).size == 0) return;
        most_ = path->*table.most;
        area_ = pmc_cnc_memory_pointer((path->*table.control).address, 2 + most_ * sizeof(Listed));
    }

    bool exists() const { return area_; }
    i32 most() const { return most_; }
    i32 count() const { return std::min<i32>(count_(), most_); }
    void set_count(i32 count) { count_() = static_cast<u16>(count); }
    Listed* groups() const { return reinterpret_cast<Listed*>(area_ + 2); }

private:
    u16& count_() const { return *reinterpret_cast<u16*>(area_); }

    std::byte* area_ = nullptr;
    i32 most_ = 0;
};

i32 last_byte(const HandleRecord& record, char letter)
{
    i32 last = -1;
    for (const PmcAreaEntry& area : pmc_path(record, -1)->areas)
        if (area.letter == letter) last = std::max<i32>(last, area.letter_start + area.size - 1);
    return last;
}

bool is_real(const PmcGroup& group)
{
    return group.type == 4 || group.type == 5;
}

// Why the PMC would not work with a group; 0 for a good one.
u16 fault_of(const PmcGroup& group, i32 last, bool has_reals)
{
    constexpr u16 TYPES = 6;
    if (group.type >= TYPES || (is_real(group) && !has_reals)) return 2;
    if (group.address > last) return 4;
    return group.address + group.size - 1 > last ? 3 : 0;
}

} // namespace

i16 pmc_read_group_count(HandleRecord& record, const PmcGroupTable& table, u16* count)
{
    const ControlArea area(record, table);
    if (!area.exists()) return RC_UNKNOWN;
    *count = static_cast<u16>(area.count());
    return RC_OK;
}

i16 pmc_set_group_count(HandleRecord& record, const PmcGroupTable& table, i32 count)
{
    ControlArea area(record, table);
    if (!area.exists()) return RC_UNKNOWN;
    if (count < 1 || count > area.most()) return RC_NUMBER;
    area.set_count(count);
    return RC_OK;
}

i16 pmc_read_groups(HandleRecord& record, const PmcGroupTable& table, i32 first, i32* count, PmcGroup* groups)
{
    const ControlArea area(record, table);
    if (!area.exists()) return RC_UNKNOWN;
    if (first < 0 || *count < 0 || first > area.count()) return RC_NUMBER;
    *count = std::min(*count, area.count() - first);
    std::transform(area.groups() + first, area.groups() + first + *count, groups, [](const Listed& group) {
        return PmcGroup{group.address, group.size, group.type, group.parameter};
    });
    return RC_OK;
}

i16 pmc_write_groups(HandleRecord& record, const PmcGroupTable& table, const PmcGroupsToWrite& written)
{
    ControlArea area(record, table);
    if (!area.exists()) return RC_UNKNOWN;
    const auto& [first, groups, insert, from] = written;
    const i32 old_count = area.count(), written_count = groups.size();
    if (first < 0 || first > (insert ? old_count : area.most() - written_count)) return RC_NUMBER;
    const i32 count = insert ? old_count + written_count : std::max(old_count, first + written_count);
    if (count > area.most()) return RC_NUMBER;

    bool has_reals = false;
    if (std::ranges::any_of(groups, is_real))
        if (i16 unknown = pmc_find_real_numbers(record, has_reals)) return unknown;
    const i32 last = last_byte(record, table.letter);
    u16& detail1 = record.pmc_handle_area->detail1;
    for (i32 i = 0; i < written_count; ++i) {
        const u16 fault = fault_of(groups[i], last, has_reals);
        detail1 = fault;
        record.pmc_handle_area->detail2 = fault ? from + first + i : 0;
        if (fault) return RC_DATA;
    }
    area.set_count(count);
    Listed* const place = area.groups() + first;
    if (insert) std::copy_backward(place, area.groups() + old_count, area.groups() + count);
    for (i32 i = 0; i < written_count; ++i) {
        place[i].parameter = static_cast<u8>(groups[i].parameter);
        place[i].type = static_cast<u8>(groups[i].type);
        place[i].size = groups[i].size;
        place[i].address = groups[i].address;
    }
    return RC_OK;
}

namespace
{

// ---- Callers' records --------------------------------------------------------------------------------

constexpr i32 MOST = std::extent_v<decltype(PmcDataGroups::groups)>;
constexpr u16 HEAD = offsetof(PmcDataGroups, groups);
static_assert(HEAD == 6);

void give(const PmcGroup& group, PmcDataGroup& record)
{
    record.parameter = static_cast<u8>(group.parameter);
    record.type = static_cast<u8>(group.type);
    record.size = group.size;
    record.address = group.address;
}
PmcGroup take(const PmcDataGroup& record)
{
    return {record.address, record.size, record.type, record.parameter};
}

// How many groups find room in a record of this length; below 0 when its length is wrong.
i32 room(u16 length)
{
    const i32 groups = length < HEAD ? -1 : static_cast<i32>((length - HEAD) / sizeof(PmcDataGroup));
    return groups <= MOST ? groups : -1;
}

} // namespace

// ---- What callers do with them -----------------------------------------------------------------------

i16 pmc_read_count(HandleRecord& record, const PmcGroupTable& table, u16* count)
{
    pmc_enter(record);
    return pmc_read_group_count(record, table, count);
}

i16 pmc_write_count(HandleRecord& record, const PmcGroupTable& table, i16 count)
{
    pmc_enter(record);
    const i16 result = pmc_set_group_count(record, table, count);
    return result == RC_NUMBER ? i16{RC_DATA} : result;
}

i16 pmc_read_most_groups(HandleRecord& record, const PmcGroupTable& table, u32* most)
{
    const PmcPath* path = pmc_enter(record);
    if (!path) return RC_NOT_AVAILABLE;
    *most = path->*table.most;
    return RC_OK;
}

i16 pmc_read_count_of(HandleRecord& record, const PmcGroupTable& table, u32 object, u32* count)
{
    PmcEntry entry(record, reading_selected(table.object_kind, object, PmcGuard::not_told));
    if (entry.refused()) return entry.refused();
    u16 groups;
    if (i16 failed = pmc_read_group_count(record, table, &groups)) return failed;
    *count = groups;
    return entry.leave(RC_OK);
}

i16 pmc_set_count_of(HandleRecord& record, const PmcGroupTable& table, u32 object, i32 count)
{
    const PmcEntry entry(record, editing(table.object_kind, object));
    return entry.refused() ? entry.refused() : pmc_set_group_count(record, table, count);
}

i16 pmc_read_group_records(HandleRecord& record, const PmcGroupTable& table, u32 object, i32 first, i32 count,
                           PmcDataGroup* records)
{
    PmcEntry entry(record, reading_selected(table.object_kind, object, PmcGuard::not_told));
    if (entry.refused()) return entry.refused();
    if (count > MOST) return RC_NUMBER;
    PmcGroup groups[MOST];
    i32 read = count;
    if (i16 failed = pmc_read_groups(record, table, first, &read, groups)) return failed;
    if (read < count) return RC_NUMBER;
    for (i32 i = 0; i < count; ++i) give(groups[i], records[i]);
    return entry.leave(RC_OK);
}

i16 pmc_write_group_records(HandleRecord& record, const PmcGroupTable& table, u32 object, u32 first,
                            i32 count, const PmcDataGroup* records, u32 insert)
{
    const PmcEntry entry(record, editing(table.object_kind, object));
    if (entry.refused()) return entry.refused();
    if (count < 0 || count > MOST) return RC_NUMBER;
    PmcGroup groups[MOST];
    std::transform(records, records + count, groups, take);
    return pmc_write_groups(record, table, {static_cast<i32>(first), std::span(groups, count), insert != 0});
}

i16 pmc_delete_groups(HandleRecord& record, const PmcGroupTable& table, u32 object, i32 first, i32 count)
{
    const PmcEntry entry(record, editing(table.object_kind, object));
    if (entry.refused()) return entry.refused();
    ControlArea area(record, table);
    if (!area.exists()) return RC_UNKNOWN;
    const i32 old_count = area.count();
    if (first < 0 || count < 0 || first >= old_count || count > old_count - first) return RC_NUMBER;
    Listed* const place = area.groups() + first;
    std::copy(place + count, area.groups() + old_count, place);
    area.set_count(old_count - count);
    return RC_OK;
}

i16 pmc_initialize_groups(HandleRecord& record, const PmcGroupTable& table, u32 object)
{
    return pmc_run(record, {.code = table.initialize,
                            .guard = editing(table.object_kind, object),
                            .params = {PATH, PERMISSION}});
}

namespace
{

i16 read_control(HandleRecord& record, const PmcGroupTable& table, i16 first, i16 last, u16 length,
                 PmcDataGroups* read)
{
    pmc_enter(record);
    if (room(length) < 0) return RC_LENGTH;
    i32 count = last - first + 1;
    if (first < 1 || count < 1) return RC_NUMBER;
    if (count > room(length)) return RC_LENGTH;
    PmcGroup groups[MOST];
    if (i16 failed = pmc_read_groups(record, table, first - 1, &count, groups)) return failed;
    read->first = first;
    read->reserved = 0;
    read->last = static_cast<i16>(first + count - 1);
    for (i32 i = 0; i < count; ++i) {
        read->groups[i] = {};
        give(groups[i], read->groups[i]);
    }
    return RC_OK;
}

i16 write_control(HandleRecord& record, const PmcGroupTable& table, u16 length, const PmcDataGroups* written)
{
    pmc_enter(record);
    if (room(length) < 0) return RC_LENGTH;
    const i32 count = written->last - written->first + 1;
    if (count > room(length)) return RC_LENGTH;
    if (count < 1) return RC_NUMBER;
    PmcGroup groups[MOST];
    std::transform(written->groups, written->groups + count, groups, take);
    return pmc_write_groups(record, table, {written->first - 1, std::span(groups, count), false, 1});
}

} // namespace
} // namespace kalep

using namespace kalep;

// ---- Data tables -------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_rdcntldata(u16 handle, i16 first, i16 last, u16 length, PmcDataGroups* groups)
{
    return framed<read_control>(handle, PMC_DATA_TABLE_GROUPS, first, last, length, groups);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrcntldata(u16 handle, u16 length, const PmcDataGroups* groups)
{
    return framed<write_control>(handle, PMC_DATA_TABLE_GROUPS, length, groups);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdcntlgrp(u16 handle, u16* count)
{
    return framed<pmc_read_count>(handle, PMC_DATA_TABLE_GROUPS, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrcntlgrp(u16 handle, i16 count)
{
    return framed<pmc_write_count>(handle, PMC_DATA_TABLE_GROUPS, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_data_table_max_group_count(u16 handle, u32* most)
{
    return framed<pmc_read_most_groups>(handle, PMC_DATA_TABLE_GROUPS, most);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_data_table_group_count(u16 handle, u32 object, u32* count)
{
    return framed<pmc_read_count_of>(handle, PMC_DATA_TABLE_GROUPS, object, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_set_data_table_group_count(u16 handle, u32 object, i32 count)
{
    return framed<pmc_set_count_of>(handle, PMC_DATA_TABLE_GROUPS, object, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_data_table_group_data(u16 handle, u32 object, i32 first, i32 count,
                                                           PmcDataGroup* groups)
{
    return framed<pmc_read_group_records>(handle, PMC_DATA_TABLE_GROUPS, object, first, count, groups);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_data_table_group_data(u16 handle, u32 object, u32 first, i32 count,
                                                            const PmcDataGroup* groups, u32 insert)
{
    return framed<pmc_write_group_records>(handle, PMC_DATA_TABLE_GROUPS, object, first, count, groups,
                                           insert);
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_data_table_group_data(u16 handle, u32 object, i32 first, i32 count)
{
    return framed<pmc_delete_groups>(handle, PMC_DATA_TABLE_GROUPS, object, first, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_initialize_data_table_group(u16 handle, u32 object)
{
    return framed<pmc_initialize_groups>(handle, PMC_DATA_TABLE_GROUPS, object);
}

// ---- Extra relays ------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_rdcntlexrelay(u16 handle, i16 first, i16 last, u16 length,
                                              PmcDataGroups* groups)
{
    return framed<read_control>(handle, PMC_EXTRA_RELAY_GROUPS, first, last, length, groups);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrcntlexrelay(u16 handle, u16 length, const PmcDataGroups* groups)
{
    return framed<write_control>(handle, PMC_EXTRA_RELAY_GROUPS, length, groups);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdcntl_exrelay_grp(u16 handle, u16* count)
{
    return framed<pmc_read_count>(handle, PMC_EXTRA_RELAY_GROUPS, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrcntl_exrelay_grp(u16 handle, i16 count)
{
    return framed<pmc_write_count>(handle, PMC_EXTRA_RELAY_GROUPS, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_extra_relay_max_group_count(u16 handle, u32* most)
{
    return framed<pmc_read_most_groups>(handle, PMC_EXTRA_RELAY_GROUPS, most);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_extra_relay_group_count(u16 handle, u32 object, u32* count)
{
    return framed<pmc_read_count_of>(handle, PMC_EXTRA_RELAY_GROUPS, object, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_set_extra_relay_group_count(u16 handle, u32 object, i32 count)
{
    return framed<pmc_set_count_of>(handle, PMC_EXTRA_RELAY_GROUPS, object, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_extra_relay_group_data(u16 handle, u32 object, i32 first, i32 count,
                                                            PmcDataGroup* groups)
{
    return framed<pmc_read_group_records>(handle, PMC_EXTRA_RELAY_GROUPS, object, first, count, groups);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_extra_relay_group_data(u16 handle, u32 object, u32 first, i32 count,
                                                             const PmcDataGroup* groups, u32 insert)
{
    return framed<pmc_write_group_records>(handle, PMC_EXTRA_RELAY_GROUPS, object, first, count, groups,
                                           insert);
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_extra_relay_group_data(u16 handle, u32 object, i32 first, i32 count)
{
    return framed<pmc_delete_groups>(handle, PMC_EXTRA_RELAY_GROUPS, object, first, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_initialize_extra_relay_group(u16 handle, u32 object)
{
    return framed<pmc_initialize_groups>(handle, PMC_EXTRA_RELAY_GROUPS, object);
}
