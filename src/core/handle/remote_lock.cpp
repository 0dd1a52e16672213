#include "core/handle/remote_lock.h"

#include <array>

#include "core/handle/param_readers.h"
#include "core/handle/path.h"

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

// The code of the first path guards all of them.
i16 read_unlock_code(HandleRecord& record, u32& code)
{
    const PathVisit first_path(record, 0);
    std::array<u32, 1> value{};
    const i16 result = read_param_axis_dwords(record, UNLOCK_CODE, value);
    code = value[0];
    return result;
}

} // namespace

i16 remote_lock_check(HandleRecord& record)
{
    if (!record.remote_locked) return RC_OK;
    u32 code;
    const i16 result = read_unlock_code(record, code);
    if (result == RC_UNKNOWN || code != 0) return RC_PROTECTED; // without parameter tables nobody knows
    record.remote_locked = false;
    return RC_OK;
}

i16 remote_unlock(HandleRecord& record, const u8 (&code)[8])
{
    u32 expected;
    if (read_unlock_code(record, expected) != RC_OK) return RC_NOT_AVAILABLE;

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
    return expected ? RC_PROTECTED : RC_DATA;
}

} // namespace kalep
