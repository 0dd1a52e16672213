// Settings and services of the Ethernet board.
#pragma once

#include <kalep/ethernet_board.h>

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

i16 eth_rdembdev_impl(HandleRecord& record, u16* value);
i16 eth_rddsmode_impl(HandleRecord& record, u16* modes);
i16 eth_rdhost_impl(HandleRecord& record, i16 number, u16* host);
i16 eth_wrhost_impl(HandleRecord& record, i16 number, u16 host);

i16 eth_rddsm198dir_impl(HandleRecord& record, u16 number, std::span<char> folder);
i16 eth_wrdsm198dir_impl(HandleRecord& record, u16 number, Text folder);

i16 eth_rddsm198host_impl(HandleRecord& record, u16 number, u16* value, std::span<char> host);
i16 eth_wrdsm198host_impl(HandleRecord& record, u16 number, u16 value, Text host);
i16 eth_rdembm198host_impl(HandleRecord& record, u16 number, u16* value, std::span<char> host);
i16 eth_wrembm198host_impl(HandleRecord& record, u16 number, u16 value, Text host);

} // namespace kalep
