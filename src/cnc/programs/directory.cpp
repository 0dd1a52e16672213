#include "cnc/programs/directory.h"

#include "core/handle/path.h"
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

} // namespace kalep
