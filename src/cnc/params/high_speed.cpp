// Parameters that a caller describes once, to read their values again and again.
#include <algorithm>
#include <cstring>

#include <kalep/params.h>

#include "cnc/params/param_values.h"
#include "core/handle/frame.h"
#include "core/node_work_area.h"

using namespace kalep;

namespace
{

constexpr u16 NOT_USABLE = 0xFFFF; // as a number
constexpr u16 ALL_AXES_OF_NODE = 0xFFFF;

constexpr i32 NEVER_DESCRIBED[] = {3211, 3221};
constexpr u16 SECRETS[] = {3210, 3220}; // callers learn only whether they are 0

// The size of what cnc_rdparar writes, by the attributes of cnc_rdparainfo.
u16 range_size(u16 attributes, u32 values)
{
    constexpr u32 REAL = 0x1000;
    constexpr u8 BYTES[] = {1, 1, 2, 4};
    const u32 bytes = attributes & REAL ? sizeof(ParamRealValue) : BYTES[attributes & 3];
    return sizeof(ParamRangeRecord) + (bytes * values + 3) / 4 * 4;
}

i16 read_described(HandleRecord& record, const HsParamInfoRecord& info, std::span<std::byte> values)
{
    struct {
        ParamRangeRecord head;
        ParamRealValue values[MAX_AXES];
    } read{};
    std::ranges::fill(values, std::byte{});
    if (info.number == NOT_USABLE) return RC_NUMBER;
    i16 first = info.number, last = first, length = std::min<u32>(info.size, sizeof read);
    if (i16 failed = read_range(record, PARAM_ITEMS, &first, info.axis, &last, &length, &read)) return failed;

    const bool is_secret = std::ranges::find(SECRETS, info.number) != std::end(SECRETS);
    if (is_secret && read.values[0].value != 0) return RC_PROTECTED;
    std::memcpy(values.data(), read.values, std::min(length - sizeof read.head, values.size()));
    return RC_OK;
}

i16 read_list(HandleRecord& record, i32 count, const HsParamInfoRecord* infos, void* values)
{
    if (count < 1) return RC_LENGTH;
    const u32 size = sizeof(ParamRealValue) * record.node_work_area->system.max_axes;
    std::byte* place = static_cast<std::byte*>(values);
    for (i32 i = 0; i < count; ++i, place += size)
        if (i16 failed = read_described(record, infos[i], {place, size})) return failed;
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdhsprminfo(u16 handle, i32 number, HsParamInfoRecord* info)
{
    if (!info) return RC_DATA;
    *info = {.number = NOT_USABLE};
    if (number < 0 || number > 0x7FFF) return RC_NUMBER;
    if (std::ranges::find(NEVER_DESCRIBED, number) != std::end(NEVER_DESCRIBED)) return RC_PROTECTED;
    ParamInfoRecord list;
    if (i16 failed = cnc_rdparainfo(handle, static_cast<i16>(number), 1, &list)) return failed;
    const auto& [found, attributes] = list.entries[0];
    if (found != number) return RC_NUMBER;

    constexpr u16 SEVERAL = 0x04;
    const bool several = attributes & SEVERAL;
    *info = {.number = found,
             .axis = several ? ALL_AXES_OF_NODE : u16{0},
             .size = range_size(attributes, several ? MAX_AXES : 1)};
    return RC_OK;
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdhsparam(u16 handle, i32 count, const HsParamInfoRecord* infos, void* values)
{
    return framed<read_list>(handle, count, infos, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdhsparamm(u16 handle, i32 count, const HsParamInfoRecord* infos,
                                           void* values)
{
    return cnc_rdhsparam(handle, count, infos, values);
}
