// What the PMC of a node is, and which of its paths and programs a handle addresses (kalep/pmc.h).
#pragma once

#include "core/handle_record.h"

namespace kalep
{

// ---- Paths -------------------------------------------------------------------------------------------

i16 pmc_get_number_of_pmc_impl(HandleRecord& record, u32* count);
i16 pmc_get_unit_type_impl(HandleRecord& record, i32 path, u32* type);
i16 pmc_get_pmc_unit_types_impl(HandleRecord& record, u32* types, i32* count);
i16 pmc_search_unit_type_impl(HandleRecord& record, u32 type, u32* path);
i16 pmc_select_pmc_impl(HandleRecord& record, i32 path);
i16 pmc_select_pmc_unit_impl(HandleRecord& record, u32 type);
i16 pmc_get_current_pmc_impl(HandleRecord& record, u32* path);
i16 pmc_get_current_pmc_unit_impl(HandleRecord& record, u32* type);

// ---- Programs ----------------------------------------------------------------------------------------

i16 pmc_get_number_of_ladder_impl(HandleRecord& record, u32* count);
i16 pmc_get_divided_ladders_impl(HandleRecord& record, u32* numbers, u32* count);
i16 pmc_select_divided_ladder_impl(HandleRecord& record, u32 number);
i16 pmc_get_current_divided_ladder_impl(HandleRecord& record, u32* number);

// ---- Versions and alarms -----------------------------------------------------------------------------

i16 pmc_read_pmc_software_version_impl(HandleRecord& record, u8* version);
i16 pmc_get_alarm_status_impl(HandleRecord& record, i32 path, u32* status);
i16 pmc_rdalmmsg_impl(HandleRecord& record, i32 start, u16* count, u16* next, char (*messages)[128]);

// ---- The handle's state ------------------------------------------------------------------------------

i16 pmc_set_language_impl(HandleRecord& record, u32 language);

} // namespace kalep
