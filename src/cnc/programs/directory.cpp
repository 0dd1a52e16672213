#include "cnc/programs/directory.h"

#include <kalep/programs.h>

#include "core/handle/frame.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

i16 cnc_rdprgnumo8_impl(HandleRecord& record, u32* running, u32* main)
{
    u32 running_number, main_number;
    if (read_running_program_number(record, record.path_index, running_number) ||
        read_main_program_number(record, record.path_index, main_number))
        return RC_UNKNOWN;
    *running = running_number;
    *main = main_number;
    return RC_OK;
}

i16 cnc_rdseqnum_impl(HandleRecord& record, u32* number)
{
    return read_sequence_number(record, record.path_index, *number) == 0 ? RC_OK : RC_UNKNOWN;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_getsysfolder_num(u16 handle, u16* count)
{
    return framed<Gate::capability>(handle, {count}, [&](HandleRecord& record) -> i16 {
        return read_sysfolder_num(record, *count) == 0 ? RC_OK : RC_UNKNOWN;
    });
}
