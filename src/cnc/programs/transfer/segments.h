// Data that travel in segments. A transfer is a start, any number of segments and an end, on one handle and
// one path: it owns a stream (core/link/sessions.h), and its channel stays taken until the end.
//
//     const Question start{.command = 0x3082, .queue = transfer_queue(record)};
//     if (i16 refused = start_transfer(record, Transfer::upload, start, name)) return refused;
//
// What a data type asks the controller for is a row in the tables of data_sets.cpp. A handle may close in the
// middle: what a transfer holds besides its stream is given back in open_transfers.cpp.
#pragma once

#include <initializer_list>

#include "core/function_ref.h"
#include "core/handle_record.h"
#include "core/link/stream.h"
#include "core/text/text.h"

namespace kalep
{

// The queue of transfers. It also tells which commands the controller has for them.
inline constexpr i16 OLDER_COMMANDS = 1;
inline constexpr i16 EXTENDED_COMMANDS = 3;
i16 transfer_queue(HandleRecord& record);

// Opens the stream that the question asks for, with its data or else with the name of what is moved. That has
// at most 240 characters; RC_DATA.
i16 start_transfer(HandleRecord& record, Transfer::Way way, const Question& start, Text name = {});

// Keeps the queue of transfers for the length of a block, so that one can start after what must go before it.
class TransferQueue
{
public:
    explicit TransferQueue(HandleRecord& record);
    i16 result() const { return queue_.result(); } // RC_BUSY: another transfer is open

private:
    StreamQueue queue_;
};

// Whether the handle has such a stream open on its path.
bool has_open_stream(const HandleRecord& record);
// Whether it moves anything, on whatever path: it can't start another transfer.
bool has_open_transfer(const HandleRecord& record);

// Move as much as they can: `count` is the bytes wanted, then those that were moved. RC_NOT_READY when there
// were none for now, RC_END_OF_DATA when nothing more comes; RC_NOT_AVAILABLE without such a transfer of
// this handle and path.
i16 upload_data(HandleRecord& record, u32* count, void* buffer);
i16 download_data(HandleRecord& record, u32* count, const void* data);

// Exported functions wait for a moment before they answer RC_NOT_READY: the controller is mostly ready at
// once, and callers would sleep longer.
i16 move_soon(u32* count, FunctionRef<i16()> move);

// The same for those whose failures leave `count`.
i16 upload_segment(HandleRecord& record, u32* count, void* buffer);
i16 download_segment(HandleRecord& record, u32* count, const void* data);

// Sends all of it, and waits for room as long as it takes once it has begun: the caller could only repeat
// what the controller has already got. RC_NOT_READY: it has not.
i16 download_whole(HandleRecord& record, const void* data, u32 count);

// To be called whatever became of the segments. The end of a download ends an upload, too; that of an upload
// cancels a download.
i16 upload_end(HandleRecord& record);
i16 download_end(HandleRecord& record);

// The end of a download whose path stays held (held_paths.h), and that of its stream alone.
i16 finish_download(HandleRecord& record);
i16 end_download_stream(HandleRecord& record);

// The handle closes in the middle of a download whose path is held.
void cancel_held_download(HandleRecord& record);

// Of a download that was lost with its thread, once nobody else moves anything: now, or by a later call.
void release_lost_paths(HandleRecord& record);
void leave_paths(HandleRecord& record); // asks nobody

// The last step of an end that owes the controller something (core/link/taking.h). RC_BUSY: it still does,
// and the end has to be called again.
i16 end_when_paid(HandleRecord& record);
i16 end_again(HandleRecord& record); // RC_NOT_AVAILABLE: no end waits for it

// The older functions know fewer results: some of the others become RC_SYSTEM, some RC_BUSY.
i16 older_result(i16 result, std::initializer_list<i16> system, std::initializer_list<i16> busy = {});
i16 older_start_result(i16 result); // of a download

// They may also wait until something can be moved.
i16 until_ready(FunctionRef<i16()> call);

} // namespace kalep
