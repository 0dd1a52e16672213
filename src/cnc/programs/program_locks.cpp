#include "cnc/programs/program_locks.h"

#include <utility>

#include <kalep/program_folders.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/taking.h"

namespace kalep
{

namespace
{

constexpr u32 MAX_LOCKED = 12;

i16 send_lock_command(HandleRecord& record, u16 command, const Program& program, u8 flags,
                      FunctionRef<Reply(const Question& named)> send)
{
    if (!program.is_possible(record)) return refuse(record, RC_DATA, 1);
    const bool once = std::exchange(record.options[OPTION_LOCK_ONCE], 0) != 0; // an option for one request
    const u32 options = once | (record.options[OPTION_LOCK_ARGUMENT2] != 0) << 1 |
                        (record.options[OPTION_LOCK_ARGUMENT4] != 0) << 2;
    return send_by_name(record,
                        {.command = command, .queue = program_queue(record), .arg1 = options, .flags = flags},
                        {{program.path(), PROGRAM_FIELD, 1}}, send);
}

i16 unlock(HandleRecord& record, const Program& program, FunctionRef<Reply(const Question& named)> send)
{
    return send_lock_command(record, 0x211C, program, program.flags(), send);
}

// With the queue held: nobody pays a debt of the same program between the lock and its cancellation.
i16 lock(HandleRecord& record, const Program& program, u8 flags)
{
    const Question question{.command = 0x211B, .queue = program_queue(record)};
    const Channel channel(record, request_lane(record, request_of(question)), question.queue,
                          record.lock_wait);
    if (channel.result() != RC_OK) return channel.result();
    const auto [result, late] = take(record, [&] {
        return send_lock_command(record, question.command, program, flags,
                                 [&](const Question& named) { return ask(record, named); });
    });
    const u16 detail = record.detail_error;
    if (result == RC_OK || late)
        unlock(record, program, [&](const Question& named) -> Reply {
            late ? owe(record, named) : cancel_debt(record, named);
            return {RC_OK};
        });
    record.detail_error = detail;
    return result;
}

i16 read_locked(HandleRecord& record, u8 flags, u32* count, LockedProgram* programs)
{
    const u32 most = std::min(*count, MAX_LOCKED);
    if (most == 0) return RC_LENGTH;
    for (*count = 0; *count < most; ++*count) {
        LockedProgram& path = programs[*count];
        const Question question{.command = 0x211D, .arg1 = *count, .type = DATA_BYTES_4, .flags = flags};
        const i16 result = ask_patiently(record, question, path);
        if (is_refusal(result)) break; // there are no more
        if (result != RC_OK) return result;
        path[sizeof path - 1] = '\0';
    }
    return RC_OK;
}

} // namespace

i16 pglock_set(HandleRecord& record, Program program)
{
    const u8 option = record.options[OPTION_LOCK_FLAG] ? 0x40 : 0;
    return lock(record, program, program.flags() | option);
}

i16 pglock_set_exec(HandleRecord& record, Program program)
{
    return lock(record, program, 0xC0);
}

i16 pglock_reset(HandleRecord& record, Program program)
{
    return unlock(record, program, [&](const Question& named) {
        const Reply reply = ask(record, named);
        if (reply == RC_OK) cancel_debt(record, named);
        return reply;
    });
}

i16 pglock_give_back(HandleRecord& record, Program program)
{
    return unlock(record, program, [&](const Question& named) { return give_back(record, named); });
}

void pglock_owe(HandleRecord& record, Program program)
{
    unlock(record, program, [&](const Question& named) -> Reply {
        owe(record, named);
        return {RC_OK};
    });
}

i16 cnc_rdpdf_pglockstat_impl(HandleRecord& record, u32* count, LockedProgram* programs)
{
    return read_locked(record, 0, count, programs);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_setpdf_pglock(u16 handle, const char* path)
{
    return framed<pglock_set>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setpdf_pglockexec(u16 handle, const char* path)
{
    return framed<pglock_set_exec>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_resetpdf_pglock(u16 handle, const char* path)
{
    return framed<pglock_reset>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setpglock(u16 handle, u32 number)
{
    return framed<pglock_set>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_resetpglock(u16 handle, u32 number)
{
    return framed<pglock_reset>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_pglockstat(u16 handle, i32* count, char (*paths)[256])
{
    return framed(handle, {count, paths}, [&](HandleRecord& record) -> i16 {
        u32 locked = MAX_LOCKED;
        if (i16 failed = cnc_rdpdf_pglockstat_impl(record, &locked, paths)) return failed;
        *count = static_cast<i32>(locked);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpglockstat(u16 handle, i32* count, u32* numbers)
{
    return framed(handle, {count, numbers}, [&](HandleRecord& record) -> i16 {
        if (*count < 4) return RC_LENGTH;
        u32 locked = *count;
        LockedProgram paths[MAX_LOCKED];
        if (i16 failed = read_locked(record, BY_NUMBER, &locked, paths)) return failed;
        std::transform(paths, paths + locked, numbers, [](const auto& path) { return parse_o_number(path); });
        *count = static_cast<i32>(locked);
        return RC_OK;
    });
}
