// Transfers of programs on the memory card. They have the starts, segments and ends of all others
// (segments.h), but it is Pgdock.dll that reads and writes the programs, and the controller is told of each.
// A folder of programs becomes one text, and a text becomes programs in a folder.
//
// A process has one such transfer at a time. It belongs to a handle and a path, as others do.
#pragma once

#include "core/handle_record.h"
#include "core/link/queues.h"
#include "core/text/text.h"

namespace kalep
{

// Take the transfer over, if it is one of the card. RC_NOT_AVAILABLE: it is none; RC_BUSY: one is open
// already. After an upload's the usual start follows, for the controller wants a stream, too.
i16 memcard_upload_setup(HandleRecord& record, Text name);
i16 memcard_download_start(HandleRecord& record, i16 type, Text folder);

// The rest is for a transfer that was taken over.
bool memcard_transfers(const HandleRecord& record);
bool memcard_wants_stream(HandleRecord& record); // a stream that starts now belongs to it; true once for each
i16 memcard_upload_read(HandleRecord& record, u32* count, char* buffer);
i16 memcard_write(HandleRecord& record, u32 count, const char* text);
i16 memcard_end(HandleRecord& record);
i16 memcard_cancel(HandleRecord& record); // drops what waits, and deletes the program that is being written

// When the handle closes in the middle (open_transfers.cpp).
void memcard_leave(HandleRecord& record);               // ends what the controller knows of it
void memcard_forget(HandleRecord& record, Drain drain); // the rest; asks nobody

} // namespace kalep
