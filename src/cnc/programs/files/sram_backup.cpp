// The controller's SRAM as a file. Reading it is an upload like that of other data.
#include <kalep/files.h>

#include "cnc/programs/files/sram_backup.h"
#include "cnc/programs/transfer/data_sets.h"
#include "cnc/programs/transfer/segments.h"
#include "core/handle/frame.h"
#include "core/tables/file_tables.h"

namespace kalep
{

i16 read_sram_size(HandleRecord& record, u32& size)
{
    return read_sram_backup_size(record, size) == 0 ? RC_OK : RC_NOT_AVAILABLE;
}

i16 sram_get_start(HandleRecord& record, u8 flag)
{
    record.transfer.sram_flag = flag;
    return upload_start(record, SRAM_BACKUP);
}

i16 sram_get_end(HandleRecord& record)
{
    const bool at_end = record.transfer.last.at_end;
    const i16 result = upload_end(record);
    return result == RC_OK && !at_end ? refuse(record, RC_DATA, 1) : result;
}

i16 sram_get_data(HandleRecord& record, u32* count, void* buffer)
{
    const i16 result = upload_data(record, count, buffer);
    bool& has_begun = record.transfer.last.has_begun;
    has_begun |= result == RC_OK;
    return result == RC_END_OF_DATA && !has_begun ? i16{RC_REJECTED} : result;
}

namespace
{

i16 read_segment(HandleRecord& record, u16* more, void* buffer, u32* count)
{
    const i16 result = move_soon(count, [&] { return sram_get_data(record, count, buffer); });
    *more = !record.transfer.last.at_end;
    return result == RC_END_OF_DATA ? i16{RC_OK} : result; // it may come after the last segment
}

} // namespace
} // namespace kalep

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_getsraminfo(u16 handle, SramInfoRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        u32 size;
        if (i16 failed = read_sram_size(record, size)) return failed;
        *info = {1, "MAIN       ", size, 1, "SRAM_BAK.001"};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_sramgetstart(u16 handle, u32)
{
    return framed<sram_get_start>(handle, u8{0});
}

KALEP_EXPORT i16 KALEP_CALL cnc_sramgetstart2(u16 handle, u32)
{
    return framed<sram_get_start>(handle, u8{1});
}

KALEP_EXPORT i16 KALEP_CALL cnc_sramget(u16 handle, u16* more, void* buffer, u32* count)
{
    return framed<read_segment>(handle, more, buffer, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sramget2(u16 handle, u16* more, void* buffer, u32* count)
{
    return cnc_sramget(handle, more, buffer, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sramgetend(u16 handle)
{
    return framed<sram_get_end>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sramgetend2(u16 handle)
{
    return cnc_sramgetend(handle);
}
