#include "core/handle/settings.h"

#include <algorithm>

#include "core/handle/path.h"

namespace kalep
{

i16 cnc_getpath_impl(HandleRecord& record, u16* path, u16* path_count)
{
    const NodeWorkArea& node = *record.node_work_area;
    *path = record.path_no;
    *path_count = node.system.path_count;
    if (record.options[LIBOPT_PATHCOUNT_HIDDEN])
        *path_count -= std::min(node.config.hidden_path_count, node.system.path_count);
    return RC_OK;
}

i16 cnc_setpath_impl(HandleRecord& record, u16 path)
{
    if (path == 0) path = 1;
    if (path > visible_path_count(record)) return RC_PATH;
    if (record.dnc.path) return RC_BUSY;
    record.path_no = path;
    select_path(record);
    return RC_OK;
}

i16 get_detail_error(HandleRecord& record, u16* error, u16* detail)
{
    *error = record.detail_error;
    *detail = record.detail_error2;
    return RC_OK;
}

} // namespace kalep
