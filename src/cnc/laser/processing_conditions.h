// The conditions by which a path's laser cuts, pierces and works around edges.
#pragma once

#include <kalep/laser_conditions.h>

#include "core/handle_record.h"
#include "core/records.h"

namespace kalep
{

// The pairs of x8 are filler that brings each i32 to a multiple of 4: the first stands at byte 4,
// the next ones at 24 and 36, and the record ends after 44 bytes.
inline constexpr RecordLayout PSCD_PROC = "i16 2*x8 i32 7*i16 2*x8 i32 3*i16 2*x8 i32 4*i8"_record;
// No filler is needed here: 8 words put the first i32 at byte 16 and 4 more put the second at 28.
inline constexpr RecordLayout PSCD_PIRC = "8*i16 i32 4*i16 i32 2*i8 i16"_record;

i16 cnc_rdpscdproc_impl(HandleRecord& record, i16 first, i16* count, PscdProcRecord* conditions);
// The writers take count by pointer as the readers do, so they can change it, while the conditions
// are const.
i16 cnc_wrpscdproc_impl(HandleRecord& record, i16 first, i16* count, const PscdProcRecord* conditions);
i16 cnc_rdpscdproc2_impl(HandleRecord& record, i16 first, i16* count, PscdProc2Record* conditions);
i16 cnc_wrpscdproc2_impl(HandleRecord& record, i16 first, i16* count, const PscdProc2Record* conditions);
i16 cnc_rdpscdpirc_impl(HandleRecord& record, i16 first, i16* count, PscdPircRecord* conditions);
i16 cnc_wrpscdpirc_impl(HandleRecord& record, i16 first, i16* count, const PscdPircRecord* conditions);
i16 cnc_rdpscdedge2_impl(HandleRecord& record, i16 first, i16* count, PscdEdge2Record* conditions);
i16 cnc_wrpscdedge2_impl(HandleRecord& record, i16 first, i16* count, const PscdEdge2Record* conditions);

} // namespace kalep
