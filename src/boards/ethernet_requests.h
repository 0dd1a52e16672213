// What several commands of the Ethernet board have in common.
#pragma once

#include "core/handle_record.h"
#include "core/link/board.h"
#include "core/text/text.h"

namespace kalep
{

inline i16 check_number(HandleRecord& record, i16 number)
{
    return number < 1 || number > 5 ? refuse(record, RC_DATA, 2, 3) : i16{RC_OK};
}
inline i16 write_numbered(HandleRecord& record, i16 number, const BoardRequest& request)
{
    if (i16 refused = check_number(record, number)) return refused;
    return board_request(record, request);
}

// The board takes the name's length from that of the data.
inline i16 tell_name(HandleRecord& record, BoardRequest request, const char* name)
{
    const Text sent = name;
    if (!name || sent.size() >= 512) return refuse(record, RC_PROTECTED, 18, 9);
    request.data = std::span(sent);
    return board_request(record, request);
}

// A count with up to ten entries, which begin with a name.
template <typename Names>
i16 read_names(HandleRecord& record, const BoardRequest& request, Names* names)
{
    Names answer;
    if (i16 failed = board_request(record, request, answer)) return failed;
    *names = {.count = answer.count};
    if (answer.count < 0 || answer.count > 10) return refuse(record, RC_DATA, 2, 0);
    for (i16 i = 0; i < answer.count; ++i) {
        names->entries[i] = answer.entries[i];
        copy_string(answer.entries[i].name, names->entries[i].name);
    }
    return RC_OK;
}

} // namespace kalep
