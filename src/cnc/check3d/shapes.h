// The shapes of the 3D interference check.
#pragma once

#include "core/handle_record.h"

#include <kalep/check3d.h>

namespace kalep
{

i16 cnc_rdtdishapedata_impl(HandleRecord& record, i16 mode, u16 group, u16 index, u16* count,
                            TdiShapeData* shapes);
i16 cnc_wrtdishapedata_impl(HandleRecord& record, i16 mode, u16 group, u16 index, u16 count,
                            const TdiShapeData* shapes);

i16 cnc_rdtdimoveaxis_impl(HandleRecord& record, i16 a, u16 b, TdiMoveAxis* axes);
i16 cnc_wrtdimoveaxis_impl(HandleRecord& record, i16 a, u16 b, const TdiMoveAxis* axes);
i16 cnc_rdtdifiguredata_impl(HandleRecord& record, u16 a, u16* count, TdiFigureData* figures);
i16 cnc_wrtdifiguredata_impl(HandleRecord& record, u16 a, u16 count, const TdiFigureData* figures);
i16 cnc_rdtdicrntshapeinf_impl(HandleRecord& record, i16 a, u16 b, u16 c, u16* count, TdiShapeInfo* infos);
i16 cnc_opentdicubeinfo_impl(HandleRecord& record, u16* first, u16* second);
i16 cnc_seqrdtdicubeinfo_impl(HandleRecord& record, u16 a, u16 b, u16* count, TdiCubeInfo* infos);

} // namespace kalep
