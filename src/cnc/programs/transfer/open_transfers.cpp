// What transfers hold besides their streams, and give back when their handle closes in the middle.
#include "cnc/programs/files/data_server_streams.h"
#include "cnc/programs/files/from_files.h"
#include "cnc/programs/files/from_window.h"
#include "cnc/programs/transfer/devices.h"
#include "cnc/programs/transfer/dnc.h"
#include "cnc/programs/transfer/held_paths.h"
#include "cnc/programs/transfer/memory_card_route.h"
#include "cnc/programs/transfer/segments.h"
#include "core/handle/nodes.h"
#include "core/link/channels.h"

namespace kalep
{

void forget_lost_transfers(HandleRecord& record)
{
    forget_lost_streams(record);
    release_lost_paths(record);
    if (!has_channel(record, FROM_LOCK)) leave_from_files(record, Drain::yes);
    if (!has_channel(record, DNC_OPERATION)) record.dnc.path = 0;
}

void close_windows(HandleRecord& record, Drain drain)
{
    leave_from_files(record, drain);
}

void cancel_transfers(HandleRecord& record)
{
    memcard_leave(record);
    cancel_held_download(record);
}

void end_transfers(HandleRecord& record)
{
    release_paths_of_reads(record);
    close_server_file(record);
    release_paths(record, record.transfer.holds);
}

void forget_transfers(HandleRecord& record, Drain drain)
{
    memcard_forget(record, drain);
    // The successor of a simulator that has ended holds nothing.
    if (!record.node_work_area || record.call.pending_error != RC_OK) return;
    leave_reads(record);
    leave_paths(record);
}

} // namespace kalep
