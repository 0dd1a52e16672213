#include "core/handle/companion.h"

#include <utility>

#include "core/handle/path.h"

namespace kalep
{

namespace
{

constexpr u32 HOLD = 0, RELEASE = 1;

Question companion(const HandleRecord& record, u32 what)
{
    return {.command = 0x21AA, .kind = program_kind(record), .arg1 = what};
}

} // namespace

Taking hold_path(HandleRecord& record)
{
    const Taking taking = take(record, [&] { return ask(record, companion(record, HOLD)); });
    if (taking.result == RC_OK || taking.late) cancel_debt(record, companion(record, RELEASE));
    return taking;
}

i16 release_path(HandleRecord& record)
{
    return give_back(record, companion(record, RELEASE));
}

void owe_release(HandleRecord& record, const Question* after)
{
    owe(record, companion(record, RELEASE), after);
}

void begin_companion(HandleRecord& record)
{
    const auto [result, late] = hold_path(record);
    if (result == RC_OK || late) record.transfer.owes_companion[record.path_index] = true;
}

i16 end_companion(HandleRecord& record)
{
    const bool held = std::exchange(record.transfer.owes_companion[record.path_index], false);
    return held ? release_path(record) : i16{RC_OK};
}

void end_all_companions(HandleRecord& record)
{
    for (u16 path = 0; path < MAX_PATHS; ++path) {
        const PathVisit visit(record, path);
        end_companion(record);
    }
}

} // namespace kalep
