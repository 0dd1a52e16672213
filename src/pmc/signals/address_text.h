// Addresses as operators write them: "X10.3", "2:D100" (kalep/pmc_signals.h).
#pragma once

#include "core/handle_record.h"
#include "pmc/signals/addresses.h"

namespace kalep
{

i16 pmc_parse_string_into_pmc_address_impl(HandleRecord& record, const char* text, PmcAddress* address,
                                           u8* is_byte);
i16 pmc_convert_from_string_to_address_impl(HandleRecord& record, const char* text,
                                            PmcParsedAddress* address);

// RC_LENGTH for a text that may need more bytes than these.
inline constexpr u32 PMC_ADDRESS_TEXT = 256;
i16 pmc_convert_pmc_address_to_string_impl(HandleRecord& record, PmcAddress address, u32 kind, i32 digits,
                                           i32 flags, char* text);
i16 pmc_convert_vio_address_to_string_impl(HandleRecord& record, PmcAddress vio, i32 path, u32 kind,
                                           i32 digits, i32 flags, char* text);

} // namespace kalep
