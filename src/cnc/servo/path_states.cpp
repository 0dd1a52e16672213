// Small states of the paths.
#include <algorithm>

#include <kalep/servo.h>

#include "core/handle/frame.h"
#include "core/node_work_area.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"
#include "core/tables/service_tables.h"

using namespace kalep;

namespace
{

u16 cause_of(u32 state)
{
    // The first bit that is set tells it.
    constexpr struct {
        u8 bit;
        u16 cause;
    } CAUSES[] = {{0, 1}, {3, 2}, {27, 3}, {8, 4}, {5, 5}, {11, 6}, {1, 7}, {2, 8}, {12, 9}, {6, 10}};
    constexpr u32 OTHERS = 0x1FFF;
    for (const auto& [bit, cause] : CAUSES)
        if (state >> bit & 1) return cause;
    return state & OTHERS ? 11 : 0;
}

i16 read_head_check(HandleRecord& record, i16 path, HeadCheckInfo* info)
{
    constexpr i16 ALL = -1;
    static_assert(std::size(HeadCheckInfo{}.paths) == MAX_PATHS);
    const u16 paths = std::min<u16>(record.node_work_area->system.path_count, MAX_PATHS);
    if (path != ALL && (path < 1 || path > paths)) return RC_ATTRIBUTE;
    i32 states[MAX_PATHS];
    if (read_hdck_nochange_info(record, path, paths, states) != 0) return RC_SYSTEM;
    info->count = path == ALL ? paths : 1;
    for (u16 i = 0; i < info->count; ++i) {
        const u32 state = states[i];
        info->paths[i] = {static_cast<u16>(state >> 28), cause_of(state)};
    }
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_hdck_nochange_info(u16 handle, i16 path, HeadCheckInfo* info)
{
    return framed<read_head_check, Gate::capability>(handle, path, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_aux_statinfo(u16 handle, u32* states)
{
    return framed(handle, {states}, [=](HandleRecord& record) -> i16 {
        return read_aux_status(record, record.path_index, *states) ? RC_UNKNOWN : RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdselected_path_no(u16 handle, u16* path)
{
    return framed(handle, {path}, [=](HandleRecord& record) -> i16 {
        return read_selected_path_no(record, *path) ? RC_UNKNOWN : RC_OK;
    });
}
