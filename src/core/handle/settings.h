// The settings of a handle that callers change directly.
#pragma once

#include "core/handle_record.h"

#include <kalep/handles.h>

namespace kalep
{

i16 cnc_getpath_impl(HandleRecord& record, u16* path, u16* path_count);
i16 cnc_setpath_impl(HandleRecord& record, u16 path);
i16 get_detail_error(HandleRecord& record, u16* error, u16* detail);

} // namespace kalep
