#include "cnc/programs/memory_card.h"

#include "cnc/programs/transfer/pgdock.h"

namespace kalep
{

i16 memcard_check_path(HandleRecord& record, Text path, u32 kind)
{
    if (record.options[LIBOPT_NO_MEMCARD] || !path.starts_with(MEMORY_CARD)) return RC_OK;
    const Pgdock* pgdock = load_pgdock_entries();
    if (!pgdock || !pgdock->open_program_check) return RC_OK;
    u32 in_use = 0;
    const i16 result = pgdock->open_program_check(pgdock_path(path).c_str(), kind, &in_use);
    return result == 0 && in_use ? RC_REJECTED : RC_OK;
}

} // namespace kalep
