// Diagnosis of the Ethernet board.
#pragma once

#include <kalep/ethernet_board.h>

#include "core/handle_record.h"

namespace kalep
{

// Changes `read` to the entries that were read, at most `count`.
i16 eth_rdlog_impl(HandleRecord& record, i16 kind, i16 start, i16 count, i16* read, EthLogEntry* entries);

} // namespace kalep
