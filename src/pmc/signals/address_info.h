// What is known of an address, and its other names (kalep/pmc_signals.h).
#pragma once

#include "core/handle_record.h"
#include "pmc/signals/addresses.h"

namespace kalep
{

// RC_ATTRIBUTE when the area of the address has one of these attributes (PMC_PROTECTED ...).
i16 pmc_check_area(HandleRecord& record, u16 refused, PmcAddress address);

// RC_OK, or RC_ATTRIBUTE for what is no instance of a function block.
i16 pmc_is_fb_instance(const HandleRecord& record, PmcAddress address);

i16 pmc_convert_address_pmc_to_vio_impl(HandleRecord& record, PmcAddress address, PmcAddress* vio, u32* path);
i16 pmc_convret_address_vio_to_pmc_impl(HandleRecord& record, PmcAddress vio, i32 path, PmcAddress* address);

// To a signal's twin or back: pmc_address_to_sync or pmc_address_from_sync.
using PmcToTwin = i16 (*)(const HandleRecord& record, PmcAddress address, PmcAddress& twin);
i16 pmc_find_twin(HandleRecord& record, PmcToTwin to_twin, PmcAddress address, PmcAddress* twin);
i16 pmc_find_vio_twin(HandleRecord& record, PmcToTwin to_twin, PmcAddress vio, PmcAddress* twin);

} // namespace kalep
