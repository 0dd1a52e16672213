// Sizes and radii of tools.
#pragma once

#include <kalep/offsets.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdtlgeomsize_impl(HandleRecord& record, i16 select, i16 start, i16* count, ToolGeomSizeRecord* sizes);
i16 cnc_rdtlgeomsize_ext_impl(HandleRecord& record, i16 select, i16 start, i16* count,
                              ToolGeomSizeExtRecord* sizes);
i16 cnc_rdtlgeomsize_ext2_impl(HandleRecord& record, i16 select, i16 start, i16* count,
                               ToolGeomSizeExt2Record* sizes);
i16 cnc_wrtlgeomsize_ext_impl(HandleRecord& record, i16 select, i16 option, i16 start, i16* count,
                              const ToolGeomSizeExtRecord* sizes);
i16 cnc_wrtlgeomsize_ext2_impl(HandleRecord& record, i16 select, i16 option, i16 start, i16* count,
                               const ToolGeomSizeExt2Record* sizes);

i16 cnc_rdofslength_impl(HandleRecord& record, u32 (&words)[2]);

} // namespace kalep
