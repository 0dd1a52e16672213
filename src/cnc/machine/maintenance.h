// Maintenance items, numbered from 1 on. A range that reaches beyond the last one is cut.
#pragma once

#include <span>

#include "core/handle_record.h"

#include <kalep/maintenance.h>

namespace kalep
{

i16 cnc_rdpm_mcnitem_impl(HandleRecord& record, i32 first, std::span<MaintItemName> names, u32& count);
i16 cnc_wrpm_mcnitem_impl(HandleRecord& record, i32 first, std::span<const MaintItemName> names);
i16 cnc_rdpm_item_impl(HandleRecord& record, i32 first, std::span<MaintItemRecord> items, u32& count);
i16 cnc_wrpm_item_impl(HandleRecord& record, i32 first, u16 kind, std::span<const MaintItemRecord> items);

i16 cnc_save_maint_impl(HandleRecord& record);

} // namespace kalep
