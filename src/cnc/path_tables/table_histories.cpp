// Histories of the path tables that ran. Callers count everything from 1.
#include <kalep/path_tables.h>

#include "cnc/path_tables/path_history.h"
#include "core/handle/frame.h"

namespace kalep
{

namespace
{

i32 open_histories(PthisContext& context)
{
    context.directory = kernel_symbol_address(*context.record, 244);
    return context.directory ? 0 : TABLE_ABSENT;
}

i32 open_history(PthisContext& context, i16 history)
{
    if (i32 absent = open_histories(context)) return absent;
    return pthis_select_record(context, history - 1);
}

i16 result_of(HandleRecord& record, i32 code)
{
    if (code == 0) return RC_OK;
    if (code == TABLE_ABSENT) return RC_NO_OPTION;
    if (code == PTHIS_NO_LOG) return RC_ATTRIBUTE;
    if (code == PTHIS_BAD_ROOM) return RC_LENGTH;
    const bool missing = code >= PTHIS_NO_ENTRY && code <= PTHIS_NO_AXIS;
    const bool changing = code >= PTHIS_BAD_MAP && code <= PTHIS_LOG_CHANGED;
    return refuse(record, missing ? RC_NUMBER : changing ? RC_BUSY : RC_NOT_AVAILABLE, code);
}

template <typename Item>
i16 read_item(u16 handle, i16 history, Item* item, FunctionRef<i32(PthisContext&)> read)
{
    return framed<Gate::capability>(handle, {item}, [&](HandleRecord& record) {
        PthisContext context{.record = &record, .out = item, .capacity = sizeof *item};
        const i32 missing = open_history(context, history);
        return result_of(record, missing ? missing : read(context));
    });
}

static_assert(sizeof(PtHistoryGeneral) == 20 && sizeof(PtHistoryPath) == 24 && sizeof(PtHistoryAxis) == 96 &&
              sizeof(PtHistorySpindle) == 96 && sizeof(PtHistoryAuxiliary) == 72);

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdpthis_num(u16 handle, i32* count)
{
    return framed<Gate::capability>(handle, {count}, [=](HandleRecord& record) {
        PthisContext context{.record = &record};
        const i32 absent = open_histories(context);
        return result_of(record, absent ? absent : pthis_read_count(context, count));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpthis_gb(u16 handle, i16 history, PtHistoryGeneral* general)
{
    return read_item(handle, history, general, &pthis_read_gb);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpthis_pt(u16 handle, i16 history, i16 path, PtHistoryPath* data)
{
    return read_item(handle, history, data,
                     [=](PthisContext& context) { return pthis_read_pt(context, path - 1); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpthis_ax(u16 handle, i16 history, i16 path, i16 axis, PtHistoryAxis* data)
{
    return read_item(handle, history, data,
                     [=](PthisContext& context) { return pthis_read_ax(context, path - 1, axis - 1); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpthis_sp(u16 handle, i16 history, i16 path, i16 spindle,
                                           PtHistorySpindle* data)
{
    return read_item(handle, history, data,
                     [=](PthisContext& context) { return pthis_read_sp(context, path - 1, spindle - 1); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpthis_aux(u16 handle, i16 history, i16 path, PtHistoryAuxiliary* data)
{
    return read_item(handle, history, data,
                     [=](PthisContext& context) { return pthis_read_aux(context, path - 1); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpthis_log(u16 handle, i16 history, i16 log, i16 path, i16 second,
                                            u32* count, PtHistoryLogEntry* entries)
{
    return framed<Gate::capability>(handle, {count, entries}, [=](HandleRecord& record) {
        PthisContext context{.record = &record, .out = entries};
        const i32 missing = open_history(context, history);
        return result_of(record,
                         missing ? missing : pthis_read_log(context, log, path - 1, second - 1, count));
    });
}
