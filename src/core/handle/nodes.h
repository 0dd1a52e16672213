// Nodes: the controllers that this process has open, each with the block that its handles share.
#pragma once

#include "core/handle_record.h"
#include "core/link/sessions.h"

namespace kalep
{

// ---- Under the library lock --------------------------------------------------------------------------

// The last allocation for the node succeeded and no handle has lost it since.
bool get_node_connected(u16 node);
void set_node_connected(u16 node, bool connected);
i32 node_open_count(u16 node); // open records

// Opens the record for its node and connects the node where that is due; closes it again, once its work is
// finished (below). The record is a place of the handle table or memory that a caller brings.
i16 open_connection(HandleRecord& record);
void close_connection(HandleRecord& record, Drain drain);

// When the simulator has ended that the process is attached to: its handles get their pending error, so that
// the memory of its successor can be mapped. RC_BUSY while one of them is inside a call.
i16 forget_ended_simulator();

// A call runs on the node.
bool call_runs(u16 node);

// The node's connection is lost: every handle of it answers `error` from now on. Takes the lock itself.
void lose_node(u16 node, i16 error);

// ---- A call of its own -------------------------------------------------------------------------------

// Before the record closes: its streams end, and it gives back what it has taken from others. It waits for
// the controller for some seconds, so never under the library lock, and what it owes then stays owed.
i16 finish_work(HandleRecord& record);

// ---- Records that callers bring ----------------------------------------------------------------------
// The handle table does not know them: a lost connection is not told to them, and their calls are counted.

u32 connections_lost(u16 node); // so far

// Around a call on such a record.
void begin_guest_call(u16 node);
void end_guest_call(u16 node);

// ---- Locks -------------------------------------------------------------------------------------------

// Gives back what the record holds on its node: streams, channels, locks of the PMC. What another thread has
// taken is left to it (link/channels.h), and so are streams up to the number `older_streams`.
void release_node_locks(HandleRecord& record, Drain drain, u32 older_streams = 0);

// ---- Transfers that are still open -------------------------------------------------------------------
// A handle may close in the middle of one, or the thread of a remote session end. What the transfer holds is
// given back by those who know it (cnc/programs/transfer/open_transfers.cpp).

void forget_lost_transfers(HandleRecord& record);         // begun by a thread that has ended
void cancel_transfers(HandleRecord& record);              // before others get the queue; asks the controller
void close_windows(HandleRecord& record, Drain drain);    // before others get their locks
void end_transfers(HandleRecord& record);                 // asks the controller, for some seconds at most
void forget_transfers(HandleRecord& record, Drain drain); // asks nobody

} // namespace kalep
