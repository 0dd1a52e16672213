// Marks of queues that an asynchronous request or a file session holds from one call to the next. All
// processes see them. Set with the queue's channel taken; a handle that closes, or a lost node, changes
// those of its process without.
#pragma once

#include "core/types.h"

namespace kalep
{

bool create_queue_marks(); // at load
void close_queue_marks();

void mark_queue(u16 node, int lane, int kind);
void unmark_queue(u16 node, int lane, int kind); // only a mark of this process, or a left one
bool queue_is_own(u16 node, int lane, int kind); // marked by this process

bool queue_is_marked(u16 node, int lane, int kind);

// What becomes of the mark when the handle that started the job closes. Whoever needs the queue takes such a
// mark away once the controller has answered; until then any handle may collect the job.
enum class Left : u32 { no, request, file_session };
void leave_queue(u16 node, int lane, int kind, Left what);
Left left_in_queue(u16 node, int lane, int kind);

// Takes away a mark whose process was killed, or whose simulator has ended. True when there was one.
bool clear_dead_mark(u16 node, int lane, int kind);

} // namespace kalep
