#include "cnc/machine/fct_data.h"

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/link/queues.h"
#include "core/tables/service_tables.h"

namespace kalep
{

i16 cnc_rdfctfssinfo_impl(HandleRecord& record, FctFssInfoRecord* info)
{
    FctFssInfoRecord known = *info;
    if (read_fct_fss_info(record, record.path_index, std::as_writable_bytes(std::span(known.words))) == 0) {
        *info = known;
        return RC_OK;
    }
    return ask(record, {.command = 0x22B2, .type = DATA_BYTES, .length = sizeof *info}, *info);
}

namespace
{

// ---- Lists -------------------------------------------------------------------------------------------
// They travel in one request. The detail error tells which pointer is missing.

template <typename Record>
i16 check_list(HandleRecord& record, const i16* count, const Record* records)
{
    constexpr i16 MOST = QUEUE_DATA_BYTES / sizeof(Record);
    if (!count) return refuse(record, RC_DATA, 1);
    if (!records) return refuse(record, RC_DATA, 2);
    return *count < 1 || *count > MOST ? refuse(record, RC_LENGTH, 0) : i16{RC_OK};
}

template <typename Record>
i16 read_list(HandleRecord& record, u16 command, i16* count, Record* records)
{
    if (i16 wrong = check_list(record, count, records)) return wrong;
    const i16 length = *count * sizeof(Record);
    const Piece piece =
        ask_list(record, {.command = command, .arg1 = *count, .type = DATA_BYTES, .length = length},
                 std::span(records, *count));
    if (piece.result == RC_OK) *count = piece.count;
    return piece.result;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdfctsstat(u16 handle, FctsStatRecord* state)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        if (!state) return refuse(record, RC_DATA, 0);
        return ask(record, {.command = 0x22AD, .type = DATA_BYTES, .length = sizeof *state}, *state);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfctsitem(u16 handle, i16* count, FctsItemRecord* items)
{
    return framed<read_list<FctsItemRecord>, Gate::capability>(handle, 0x22AE, Optional{count},
                                                               Optional{items});
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfctsitem(u16 handle, const i16* count, const FctsItemRecord* items)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        if (i16 wrong = check_list(record, count, items)) return wrong;
        return ask(record, {.command = 0x22AF, .arg1 = *count, .data = std::span(items, *count)});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfctsmsgid(u16 handle, i16* count, FctsMsgIdRecord* messages)
{
    return framed<read_list<FctsMsgIdRecord>, Gate::capability>(handle, 0x22B1, Optional{count},
                                                                Optional{messages});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfctfssinfo(u16 handle, FctFssInfoRecord* info)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        return info ? cnc_rdfctfssinfo_impl(record, info) : refuse(record, RC_DATA, 0);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfctfssinfo(u16 handle, const FctFssInfoRecord* info)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        if (!info) return refuse(record, RC_DATA, 0);
        return ask(record, {.command = 0x22B3, .data = *info});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfctfssadjust(u16 handle, u32 value)
{
    return framed<Gate::capability>(
        handle, {}, [=](HandleRecord& record) { return ask(record, {.command = 0x22B0, .arg1 = value}); });
}
