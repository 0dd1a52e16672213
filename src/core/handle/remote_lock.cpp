#include "core/handle/remote_lock.h"

#include "core/link/channels.h"
#include "core/tables/params.h"

namespace kalep
{

namespace
{

constexpr u16 UNLOCK_CODE = 10344; // parameter

// Which byte of the challenge each byte of the code is mixed with, and which digit it then is.
struct Mixing {
    u8 challenge;
    u8 digit;
};
constexpr Mixing MIXING[8] = {{2, 5}, {0, 3}, {3, 0}, {1, 6}, {1, 1}, {3, 7}, {0, 4}, {2, 2}};

// The code of the first path guards all of them. Results are those of parameters.
i32 read_unlock_code(HandleRecord& record, u32& code)
{
    ParamCursor cursor;
    ParamReadRecord read;
    if (i32 absent = param_cursor_init(record, cursor, {.path = 0})) return absent;
    if (i32 missing = param_read(cursor, UNLOCK_CODE, ALL_ELEMENTS, read)) return missing;
    if (read.count == 0) return TABLE_ABSENT;
    code = read.values[0].value;
    return 0;
}

// Codes have eight digits: one session needs years to try them all, but hundreds at once only days, so eth.h
// tells servers to limit them. Others don't wait for this session, but a simulator that has ended is
// not kept.
i16 refuse_after_a_second(HandleRecord& record)
{
    const i16 waited = wait_for_answer(Patience::up_to(record, 1000), [] { return false; });
    return waited == RC_SIMULATOR_GONE ? waited : i16{RC_PROTECTED};
}

} // namespace

i16 remote_lock_check(HandleRecord& record)
{
    if (!record.remote_locked) return RC_OK;
    u32 code;
    const i32 failed = read_unlock_code(record, code);
    const bool has_code = failed ? failed != NO_SUCH_PARAM : code != 0; // as long as nobody knows, it has one
    if (has_code) return RC_PROTECTED;
    record.remote_locked = false;
    return RC_OK;
}

i16 remote_unlock(HandleRecord& record, const u8 (&code)[8])
{
    u32 expected;
    if (read_unlock_code(record, expected) != 0) return RC_NOT_AVAILABLE;

    u8 digits[8];
    for (int i = 0; i < 8; ++i)
        digits[MIXING[i].digit] = code[i] ^ record.remote_challenge[MIXING[i].challenge];
    u32 sent = 0;
    bool number = true;
    for (u8 digit : digits) {
        number = number && digit >= '0' && digit <= '9';
        sent = sent * 10 + (digit - '0');
    }
    if (number && sent == expected) {
        record.remote_locked = false;
        return RC_OK;
    }
    return expected ? refuse_after_a_second(record) : i16{RC_DATA};
}

} // namespace kalep
