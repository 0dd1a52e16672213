#include "core/handle/companion.h"

#include "core/handle/path.h"
#include "core/link/gateway.h"
#include "core/link/taking.h"

namespace kalep
{

i16 download_companion_request(HandleRecord& record, u32 argument)
{
    return ask(record, {.command = 0x21AA, .kind = program_kind(record), .arg1 = argument});
}

void begin_companion(HandleRecord& record)
{
    const auto [result, late] = take(record, [&] { return download_companion_request(record, 0); });
    if (result == RC_OK || late) record.transfer.owes_companion[record.path_index] = true;
}

i16 end_companion(HandleRecord& record)
{
    bool& owed = record.transfer.owes_companion[record.path_index];
    if (!owed) return RC_OK;
    const i16 result = download_companion_request(record, 1);
    owed = result == RC_BUSY || result == RC_TIMEOUT; // the controller has not done it
    return result;
}

void end_all_companions(HandleRecord& record)
{
    for (u16 path = 0; path < MAX_PATHS; ++path) {
        const PathVisit visit(record, path);
        wait_for_answer(Patience(record), [&] { return end_companion(record) != RC_BUSY; });
    }
}

} // namespace kalep
