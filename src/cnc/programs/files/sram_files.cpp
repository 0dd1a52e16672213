#include "cnc/programs/files/sram_files.h"

#include <kalep/files.h>

#include "core/handle/frame.h"
#include "core/tables/file_tables.h"

namespace kalep
{

namespace
{

constexpr u32 NUMBERS_END = 0x80000000;

i16 find_file(HandleRecord& record, u32 file, MemoryBlock& found)
{
    const bool exists = file < NUMBERS_END && locate_sram_file(record, file, found) == 0;
    return exists && found.size > 0 ? RC_OK : RC_DATA;
}

// Where a part of a file lies; RC_UNKNOWN without memory behind it.
i16 find_part(HandleRecord& record, u32 file, u32 offset, i32 length, std::byte*& part)
{
    MemoryBlock found;
    if (file >= NUMBERS_END || offset >= NUMBERS_END) return RC_DATA;
    if (length < 1 || length > 960) return RC_LENGTH;
    if (i16 missing = find_file(record, file, found)) return missing;
    if (offset + length > found.size) return RC_LENGTH;
    const u32 begin = address_offset(found.address) + offset;
    part = found.address ? view_address(address_area(found.address), begin, length) : nullptr;
    return part ? RC_OK : RC_UNKNOWN;
}

} // namespace

i16 cnc_rdfsraminfo_impl(HandleRecord& record, u32 file, u32* size)
{
    MemoryBlock found;
    if (i16 missing = find_file(record, file, found)) return missing;
    *size = found.size;
    return RC_OK;
}

i16 cnc_rdfile_sram_impl(HandleRecord& record, u32 file, u32 offset, i32 length, void* buffer)
{
    std::byte* part;
    if (i16 wrong = find_part(record, file, offset, length, part)) return wrong;
    copy_shared(part, static_cast<std::byte*>(buffer), length);
    return RC_OK;
}

i16 cnc_wrfile_sram_impl(HandleRecord& record, u32 file, u32 offset, i32 length, const void* data)
{
    std::byte* part;
    if (i16 wrong = find_part(record, file, offset, length, part)) return wrong;
    copy_shared(static_cast<const std::byte*>(data), part, length);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdfsraminfo(u16 handle, u32 file, SramFileRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [=](HandleRecord& record) {
        return cnc_rdfsraminfo_impl(record, file, &info->size);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfsraminfo2(u16 handle, u32 file, SramFileAddressRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        MemoryBlock found;
        if (i16 missing = find_file(record, file, found)) return missing;
        if (found.address == 0) return RC_DATA;
        info->address = found.address;
        info->size = found.size;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfile_sram(u16 handle, u32 file, u32 offset, i32 length, void* buffer)
{
    return framed<cnc_rdfile_sram_impl, Gate::capability>(handle, file, offset, length, buffer);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrfile_sram(u16 handle, u32 file, u32 offset, i32 length, const void* data)
{
    return framed<cnc_wrfile_sram_impl, Gate::capability>(handle, file, offset, length, data);
}
