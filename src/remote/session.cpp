#include "remote/session.h"

#include <algorithm>
#include <cstring>

#include <kalep/eth.h>

#include "cnc/histories/recording.h"
#include "cnc/status/sysinfo.h"
#include "core/handle/frame.h"
#include "core/handle/handles.h"
#include "core/handle/library.h"
#include "core/handle/node_info.h"
#include "core/handle/nodes.h"
#include "core/link/channels.h"
#include "core/node_work_area.h"
#include "core/records.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr u16 TEXT_CODE_PAGE = 932;

bool is_open(const HandleRecord& record)
{
    return record.node_work_area != nullptr;
}

void close_session(HandleRecord& record, Drain drain)
{
    const LibraryLock lock;
    close_connection(record, drain);
    if (node_open_count(record.node) == 0) close_node_info(record.node);
}

i16 open_session(EthWorkArea& area, bool last_turn)
{
    if (i16 failed = initialisation_error()) return failed;
    auto& [record, lost, transfer, mailbox] = area.session;
    if (record.call.pending_error != RC_OK) return record.call.pending_error;
    if (record.node >= MAX_NODES) return RC_NO_SHARED_MEMORY;

    if (i16 busy = prepare_connect(record.node)) return busy;
    if (i16 failed = connect_record(record, last_turn)) return failed;
    lost = connections_lost(record.node);
    transfer = {};
    mailbox = {};
    record.remote_locked = true;
    record.code_page = TEXT_CODE_PAGE;
    record.sysinfo_flag = 0;
    if (record.node_work_area->system.table153_flag7) record.options[LIBOPT_PARAM_ALT_FIELD] = 1;
    return RC_OK;
}

// The summary of the node as the client gets it: as long as its paths could be.
u32 summary_to_wire(NodeSystemSummary& summary)
{
    const u32 paths = std::min<u32>(summary.max_paths, std::size(summary.paths));
    const u32 bytes = offsetof(NodeSystemSummary, paths) + paths * sizeof(PathSummary);
    swap_records("u16"_record, reinterpret_cast<std::byte*>(&summary), bytes / 2);
    return bytes;
}

} // namespace

i32 ErrorWords::report(i16 code, u16 first_detail, u16 second_detail) const
{
    if (error) *error = code;
    if (detail) *detail = first_detail;
    if (detail2) *detail2 = second_detail;
    return code == RC_OK ? 0 : -1;
}

i32 run_in_session(void* work_area, const ErrorWords& errors, FunctionRef<i32(HandleRecord&)> body)
{
    if (!work_area) return errors.report(RC_DATA);
    auto& [record, lost, transfer, mailbox] = static_cast<EthWorkArea*>(work_area)->session;
    i16& pending = record.call.pending_error;
    if (pending != RC_OK) return errors.report(pending);
    if (!is_open(record) || platform::process_ends()) return errors.report(RC_BAD_HANDLE);

    begin_guest_call(record.node);
    give_back_left_channels();
    i32 answer = -1;
    const auto checked = [&](HandleRecord& record) -> i16 {
        if (i16 gone = check_node_connection(record)) return gone;
        forget_lost_transfers(record);
        answer = body(record);
        return RC_OK;
    };
    i16 failed = RC_SIMULATOR_GONE;
    if (lost == connections_lost(record.node))
        failed = run_guarded(record, checked, [&] { end_guest_call(record.node); });
    else
        pending = RC_SIMULATOR_GONE; // another call has found out
    if (pending != RC_OK) close_session(record, Drain::no);
    end_guest_call(record.node);
    return failed == RC_OK ? answer : errors.report(failed);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i32 KALEP_CALL eth_workinit(void* work_area, u16 node, u32, i16* error, u16* detail,
                                         u16* detail2)
{
    ErrorWords{error, detail, detail2}.report(RC_OK);
    if (work_area) {
        EthWorkArea& area = *static_cast<EthWorkArea*>(work_area);
        std::memset(&area, 0, sizeof area);
        area.session.record.node = node;
        area.session.record.pmc_handle_area = &area.pmc;
    }
    return sizeof(EthWorkArea);
}

KALEP_EXPORT i32 KALEP_CALL eth_init(void* work_area, u16* summary, u16, i16* error, u16* detail,
                                     u16* detail2)
{
    const ErrorWords errors{error, detail, detail2};
    if (!work_area || !summary) return errors.report(RC_DATA);
    EthWorkArea& area = *static_cast<EthWorkArea*>(work_area);
    if (is_open(area.session.record)) eth_exit(work_area, 0, nullptr, nullptr, nullptr);
    NodeSystemSummary node;
    const auto open = [&](bool last_turn) -> i16 {
        if (i16 failed = open_session(area, last_turn)) return failed;
        read_sysinfo_ex(area.session.record, SummaryFor::remote_session, node); // nobody connects it anew now
        return RC_OK;
    };
    if (i16 failed = until_connected(open)) return errors.report(failed);
    const u32 bytes = summary_to_wire(node);
    std::memcpy(summary, &node, sizeof node); // without the library lock: the pointer may be wrong
    errors.report(RC_OK);
    return bytes;
}

KALEP_EXPORT i32 KALEP_CALL eth_exit(void* work_area, u32, i16* error, u16* detail, u16* detail2)
{
    const ErrorWords errors{error, detail, detail2};
    return run_in_session(work_area, errors, [&](HandleRecord& record) {
        finish_work(record);
        history_leave(record);
        close_session(record, Drain::yes);
        return errors.report(RC_OK);
    });
}

KALEP_EXPORT i32 KALEP_CALL eth_getlockstat1(u32, u32, u32, u32, u32, u32, u32)
{
    return -1;
}
KALEP_EXPORT i32 KALEP_CALL eth_changelockstat1(u32, u32, u32, u32, u32, u32, u32)
{
    return -1;
}
KALEP_EXPORT i32 KALEP_CALL eth_getlockstat2(u32, u32, u32, u32, u32, u32, u32)
{
    return -1;
}
KALEP_EXPORT i32 KALEP_CALL eth_changelockstat2(u32, u32, u32, u32, u32, u32, u32)
{
    return -1;
}
