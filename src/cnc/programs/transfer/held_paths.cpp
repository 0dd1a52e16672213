#include "cnc/programs/transfer/held_paths.h"

#include <utility>

#include "core/handle/path.h"
#include "core/link/taking.h"

namespace kalep
{

namespace
{

constexpr u32 HOLD = 0, RELEASE = 1;

Question path_question(const HandleRecord& record, u32 what)
{
    return {.command = 0x21AA, .queue = program_queue(record), .arg1 = what};
}

} // namespace

i16 hold_path(HandleRecord& record, HeldPaths& held)
{
    const auto [result, late] = take(record, [&] { return ask(record, path_question(record, HOLD)); });
    if (result == RC_OK || late) {
        cancel_debt(record, path_question(record, RELEASE));
        held[record.path_index] = true;
    }
    return result;
}

i16 release_path(HandleRecord& record, HeldPaths& held)
{
    if (!std::exchange(held[record.path_index], false)) return RC_OK;
    return give_back(record, path_question(record, RELEASE));
}

void owe_path(HandleRecord& record, HeldPaths& held, const Question& job)
{
    if (std::exchange(held[record.path_index], false)) owe(record, path_question(record, RELEASE), &job);
}

i16 release_paths(HandleRecord& record, HeldPaths& held, const Question* job)
{
    const Question release = path_question(record, RELEASE);
    i16 failure = RC_OK;
    for (u16 path = 0; path < MAX_PATHS; ++path) {
        const PathVisit visit(record, path);
        if (!std::exchange(held[path], false)) continue;
        if (!is_unseen(failure)) // nor would the controller see this one now
            if (i16 failed = give_back(record, release)) failure = failed;
        if (is_unseen(failure)) owe(record, release, job);
    }
    return failure;
}

} // namespace kalep
