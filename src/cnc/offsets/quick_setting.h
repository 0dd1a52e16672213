// Offsets that operators set by measuring, at the machine.
#pragma once

#include <kalep/offsets.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_settolnum_qset_impl(HandleRecord& record, i16 number);
i16 cnc_setzofsnum_qset_impl(HandleRecord& record, i16 number);
i16 cnc_gettolnum_qset_impl(HandleRecord& record, u16* number);
i16 cnc_getzofsnum_qset_impl(HandleRecord& record, u16* number);

i16 cnc_wrtofsdrctinp_impl(HandleRecord& record, i16 number, u16 kind, const MeasuredValue* value);

} // namespace kalep
