// The software operator panel, as remote clients need it, too.
#pragma once

#include <span>

#include "core/handle_record.h"

namespace kalep
{

inline constexpr u32 PANEL_SIGNALS = 13;

// The signals that the mask selects, by its bits.
i16 cnc_rdopnlsgnl_impl(HandleRecord& record, u16 mask, i16* signals);
i16 cnc_wropnlsgnl_impl(HandleRecord& record, u16 mask, const i16* signals);

// General switches, by the bits of masks.
i16 read_opnl_general_switches(HandleRecord& record, u16 mask, u16* switches);
i16 write_opnl_general_switches(HandleRecord& record, u16 mask, u16 switches);

// Their names fill the whole field or end with zeros. Switches beyond the names are left out.
using SwitchName = char[8];
i16 read_opnl_switch_names(HandleRecord& record, u16 mask, std::span<SwitchName> names);
i16 write_opnl_switch_names(HandleRecord& record, u16 mask, std::span<const SwitchName> names);

struct OpnlConfigRecord {
    u16 signals; // those that the panel has, as a mask
    u16 switches;
};
i16 read_opnl_config(HandleRecord& record, OpnlConfigRecord& config);

} // namespace kalep
