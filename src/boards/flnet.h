// What FL-net boards are asked, also by remote clients.
#pragma once

#include <kalep/flnet.h>

#include "boards/board_records.h"

namespace kalep
{

struct FlnetRead {
    u16 command;
    RecordLayout fields;
    u16 first_unit = 0, last_unit = 3;
};

// With the text before them, which only reads have.
inline constexpr RecordLayout FLNET_PARAM_FIELDS =
    "t16 t40 t12 4*u16 2*u8 2*x8 2*(2*u8 u16) 2*(2*u8 3*u16) 2*u8 2*u16 2*x8 2*(2*u8 u16) 2*u8 3*u16 "
    "2*(2*u8 2*u16 2*x8) 2*u16"_record;

inline constexpr FlnetRead FLNET_PARAM{0x0301, FLNET_PARAM_FIELDS};
inline constexpr FlnetRead FLNET_ENTRY{0x0303, "u8 3*x8 8*u32"_record};
inline constexpr FlnetRead FLNET_NETWORK{0x0305, "2*u8 4*u16"_record};
inline constexpr FlnetRead FLNET_SF_STATUS{0x030E, "3*u8 x8 3*u8 x8 u16 2*x8"_record, 1, 2};
inline constexpr FlnetRead FLNET_0310{0x0310, "2*u16 u32"_record, 0, 0xFFFF}; // only for remote clients

i16 read_flnet(HandleRecord& record, const FlnetRead& what, i16 unit, void* answer);

enum FlnetClear : u16 { CLEAR_NETWORK = 0x0306, CLEAR_LOG = 0x0308, CLEAR_MESSAGES = 0x030A };
i16 clear_flnet(HandleRecord& record, FlnetClear what, i16 unit);

i16 flnt_wrparam2_impl(HandleRecord& record, i16 unit, const u8* head, const FlnetParamWriteRecord* params);
i16 flnt_rdnodeinfo2_impl(HandleRecord& record, i16 unit, u16 node, FlnetNodeRecord* info);
i16 flnt_rdlog2_impl(HandleRecord& record, i16 unit, FlnetLogRecord* log);
i16 flnt_rdmsg2_impl(HandleRecord& record, i16 unit, i16 kind, i16 start, i16 count,
                     FlnetMessageRecord* messages);
i16 flnt_rdsferrnode_impl(HandleRecord& record, i16 unit, FlnetSfErrorNodeRecord* errors);

} // namespace kalep
