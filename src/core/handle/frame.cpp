#include "core/handle/frame.h"

#include "core/handle/handles.h"
#include "core/handle/nodes.h"
#include "core/handle/path.h"
#include "core/link/channels.h"
#include "core/link/taking.h"
#include "core/link/views.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

// Processor cycles, within which no simulator ends and its successor starts. A look at it is a system call,
// which short calls are spared.
constexpr u64 A_MOMENT = 100'000;

// RC_OK, or the error that the handle's connection already has.
i16 begin_call(HandleRecord& record)
{
    LibraryLock lock;
    give_back_left_channels();
    if (record.call.pending_error == RC_OK) {
        record.call.busy = true;
        return RC_OK;
    }
    // Another handle found the connection lost. Nobody may map the memory of a new simulator meanwhile.
    release_node_locks(record, Drain::no);
    return record.call.pending_error;
}

i16 end_call(HandleRecord& record, i16 result)
{
    LibraryLock lock;
    record.call.busy = false;
    return record.call.pending_error != RC_OK ? record.call.pending_error : result;
}

// After a body that did not come to its end, or lost the simulator on its way.
void look_at_connection(HandleRecord& record)
{
    record.call.pending_error = check_node_connection(record);
    release_handle_on_error(record);
}

i16 check_and_run(HandleRecord& record, Gate gate, bool null_argument, BoundBody body)
{
    if (check_node_connection(record) != RC_OK) {
        look_at_connection(record);
        return RC_SIMULATOR_GONE;
    }
    if (gate == Gate::capability && !record.call.capability) return RC_NO_OPTION;
    if (null_argument) return RC_DATA;
    return run_guarded(record, body, [&] { end_call(record, RC_OK); });
}

} // namespace

i16 run_framed(u16 handle, Gate gate, bool null_argument, BoundBody body)
{
    HandleRecord* record = get_handle_record(handle);
    if (!record) return RC_BAD_HANDLE;
    if (i16 pending = begin_call(*record)) return pending;
    return end_call(*record, check_and_run(*record, gate, null_argument, body));
}

i16 run_guarded(HandleRecord& record, BoundBody body, FunctionRef<void()> left)
{
    const LibraryOptions options = record.options; // some bodies change one for a while
    const u32 streams = latest_stream();
    i16 result = RC_SYSTEM;
    const u64 begun = __builtin_ia32_rdtsc();
    const bool finished = platform::guarded(
        [&] {
            record.closing = Closing::no; // an aborted call may have left it so
            record.busy_patience = BUSY_PATIENCE;
            pay_debts(record);
            select_path(record);
            result = body(record);
        },
        [&] {
            record.options = options;
            release_node_locks(record, Drain::yes, streams);
            left();
        });
    give_back_left_channels(); // that others have left to this thread meanwhile
    if (!finished) record.options = options;
    // A body that took its time may have read the memory of the simulator's successor. One that closed the
    // record has no connection to look at.
    const bool open = record.node_work_area != nullptr;
    if (open && __builtin_ia32_rdtsc() - begun > A_MOMENT && check_node_connection(record) != RC_OK)
        result = RC_SIMULATOR_GONE;
    if (!finished || result == RC_SIMULATOR_GONE) look_at_connection(record);
    return result;
}

i16 check_node_connection(const HandleRecord& record)
{
    return simulator_lives(record.node) ? RC_OK : RC_SIMULATOR_GONE;
}

i16 release_handle_on_error(HandleRecord& record)
{
    if (record.call.pending_error != RC_OK) lose_node(record.node, record.call.pending_error);
    release_node_locks(record, Drain::yes);
    return record.call.pending_error;
}

} // namespace kalep
