#include "core/tables/spindle_tables.h"

#include <algorithm>

namespace kalep
{

// ---- Which spindles there are ------------------------------------------------------------------------

i32 active_spindle_checked(HandleRecord& record, u32 path, i32& index, i32& spindle_path)
{
    i32 selected, selected_path;
    if (i32 absent = path_active_spindle(record, path, selected, selected_path)) return absent;
    if (i32 outside = check_spindle_index(record, selected_path, selected)) return outside;
    index = selected;
    spindle_path = selected_path;
    return 0;
}

i32 locate_node_spindle(HandleRecord& record, i32 node_spindle, i32& path, i32& index)
{
    i32 spindles;
    if (read_node_spindle_total(record, spindles) != 0 || node_spindle >= spindles) return TABLE_ABSENT;
    return spindle_find_path(record, node_spindle, path, index);
}

// ---- Speed and load ----------------------------------------------------------------------------------

i32 read_smrtlm_spindle_data(HandleRecord& record, u32 path, i32 spindle, SmrtlmItem (&items)[12])
{
    CncAddress table;
    i32 node_spindle;
    if (NodeField<CncAddress>{{.symbol = 336}, 4}(record, table) != 0) return TABLE_ABSENT;
    if (i32 missing = map_path_spindle(record, path, spindle, node_spindle)) return missing;
    kread(record, table + node_spindle * sizeof items, items, 12);
    return 0;
}

// ---- States ------------------------------------------------------------------------------------------

i32 read_spindle_sync_partner(HandleRecord& record, u32 node_spindle, i32& partner)
{
    constexpr u32 SYNCHRONISED = 3;
    u32 mode;
    partner = -1;
    if (i32 absent = read_row(record, {.symbol = 30, .row = 4}, node_spindle, 0, mode)) return absent;
    return mode == SYNCHRONISED ? read_row(record, {.symbol = 3, .row = 8}, node_spindle, 4, partner) : 0;
}

i32 read_spindle_sync_errors(HandleRecord& record, u32 path, SpindleSyncErrors& errors)
{
    constexpr RowField<u32[2]> read_errors{{.symbol = 53, .row = 8}};
    errors = {};
    i32 spindles, all;
    if (read_path_spindle_count(record, path, spindles) != 0 || read_node_spindle_total(record, all) != 0)
        return TABLE_ABSENT;

    i32 slave = -1; // of the pair that was found last
    for (i32 i = 0; i < spindles; ++i) {
        i32 spindle, master, other_master;
        if (i32 missing = map_path_spindle(record, path, i, spindle)) return missing;
        if (i32 absent = read_spindle_sync_partner(record, spindle, master)) return absent;
        if (master < 0) continue;
        if (master != spindle) slave = spindle;
        for (i32 other = 0; master == spindle && other < all; ++other)
            if (other != spindle && read_spindle_sync_partner(record, other, other_master) == 0 &&
                other_master == spindle) {
                slave = other;
                break;
            }
        if (slave < 0) continue;
        u32 of_master[2], of_slave[2];
        if (i32 absent = read_errors(record, master, of_master)) return absent;
        read_errors(record, slave, of_slave);
        errors = {of_master[0], of_slave[0], slave == spindle ? of_slave[1] : of_master[1]};
    }
    return 0;
}

// ---- Names -------------------------------------------------------------------------------------------

i32 read_spindle_name(HandleRecord& record, u32 path, i32 spindle, KernelName& name)
{
    struct Row {
        u32 word;
        u32 lengths[2];
        u32 words[2];
        char texts[2][8];
    } row;
    u8 signals[4] = {};
    if (i32 missing = SpindleField<Row>{SPINDLE_NAMES}(record, path, spindle, row)) return missing;
    read_spindle_control_do(record, path, spindle, signals);
    const int which = signals[1] >> 1 & 1;
    name = kernel_name(row.lengths[which], row.texts[which]);
    return 0;
}

} // namespace kalep
