// The Ethernet board's parameters, as records for callers and as blocks for the board.
#pragma once

#include <kalep/ethernet_board.h>

#include "core/handle_record.h"

namespace kalep
{

bool has_ethernet_params(i16 kind);

i16 eth_rdparam_impl(HandleRecord& record, i16 kind, EthParam* param);
i16 eth_wrparam_impl(HandleRecord& record, i16 kind, const u8* mask, const EthParam* param);

} // namespace kalep
