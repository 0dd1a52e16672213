#include "remote/remote_items.h"

#include <algorithm>
#include <cstdlib>

#include "core/handle/path.h"
#include "core/link/pieces.h"

namespace kalep
{

namespace
{

constexpr u32 ITEMS_A_REQUEST = 32;
constexpr u16 RECORDS_A_REQUEST = 25;

i16 answered(HandleRecord& record, const Reply& reply)
{
    record.detail_error = reply.detail;
    return reply.result;
}

// `transfer` asks for some items at once, from number `first` to `last`. The controller may take or give
// less.
template <typename T, typename Transfer>
i16 transfer_items(HandleRecord& record, u32 first, std::span<T> items, u32& count, Transfer transfer)
{
    count = 0;
    const PathAnswers& table = path_block(record).answers;
    if (!table.item_table_present) return RC_NO_OPTION;
    if (first >= table.item_table_size) return RC_NUMBER;

    count = std::min<u32>(items.size(), table.item_table_size - first);
    return in_pieces(&count, {.of = ITEMS_A_REQUEST}, [&](u32 done, u32 n) -> Piece {
        const u32 start = first + done;
        const Reply reply = transfer(start, start + n - 1, items.subspan(done, n));
        const i16 result = answered(record, reply);
        const bool ended = done > 0 && (result == RC_LENGTH || result == RC_NUMBER); // the table is shorter
        if (result != RC_OK) return {ended ? i16{RC_OK} : result, 0};
        return {RC_OK, static_cast<u32>(std::abs(reply.length))};
    });
}

} // namespace

i16 remote_read_item_table(HandleRecord& record, u32 first, std::span<u32> items, u32& count)
{
    return transfer_items(record, first, items, count, [&](u32 from, u32 to, std::span<u32> part) {
        return ask(record, {.command = 0x1134, .arg1 = from, .arg2 = to}, part);
    });
}

i16 remote_write_item_table(HandleRecord& record, u32 first, std::span<const u32> items, u32& count)
{
    return transfer_items(record, first, items, count, [&](u32 from, u32 to, std::span<const u32> part) {
        return ask(record, {.command = 0x227F, .arg1 = from, .arg2 = to, .data = part});
    });
}

i16 remote_read_record_2293(HandleRecord& record, std::span<std::byte, 12> data)
{
    return answered(record, ask(record, {.command = 0x2293, .type = DATA_BYTES}, data));
}

i16 remote_list_records(HandleRecord& record, u16& index, std::span<RemoteRecord> records, u32& count)
{
    struct {
        u16 first, wanted, end;
    } page{static_cast<u16>(index + 1), 0, 0}; // the controller counts from 1
    struct {
        u16 last, count, end;
        RemoteRecord records[RECORDS_A_REQUEST];
    } answer;
    static_assert(sizeof answer <= QUEUE_DATA_BYTES);

    count = records.size();
    if (count == 0) return RC_OK;
    return in_pieces(&count, {.of = RECORDS_A_REQUEST, .until_empty = true}, [&](u32 done, u32 n) -> Piece {
        page.wanted = static_cast<u16>(n);
        const Reply reply = ask(record, {.command = 0x3085, .arg2 = 1, .data = page}, answer);
        if (i16 failed = answered(record, reply)) return {failed, 0};
        const u32 found = std::min<u32>(answer.count, n);
        std::copy_n(answer.records, found, records.begin() + done);
        if (found > 0) index = answer.last - 1;
        page.first = answer.last + 1;
        return {RC_OK, found, answer.end != 0};
    });
}

} // namespace kalep
