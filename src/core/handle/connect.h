// The connect: what the first handle of a node learns about the controller, in the order in which it is read.
#pragma once

#include <chrono>

#include "core/handle_record.h"

namespace kalep
{

// As a connect holds the library lock, it waits for others only in short turns (until_connected). But the
// first one of a node waits for the controller's answers without a limit, and all other calls of the process
// with it.
inline constexpr std::chrono::seconds CONNECT_WAIT{3}; // all turns together, at least
inline constexpr int CONNECT_TURNS = 30;               // at least, as they take longer on a busy machine
inline constexpr u32 CONNECT_TURN = 100;               // milliseconds

// Fills the node's block; the first failing step's result. Under the library lock.
i16 node_connect(HandleRecord& record);

i16 load_node_system_info(HandleRecord& record); // RC_OK or RC_UNKNOWN
void load_queue_tables(HandleRecord& record);

// Asks for the optional functions and table sizes of the node and its paths (configuration.cpp).
i16 configure_paths(HandleRecord& record); // RC_OK or RC_UNKNOWN

// Another handle of an open node asks once more for what nobody answered so far.
void ask_again(HandleRecord& record);

// Whether the controller was too busy to tell of the path's tool offsets.
bool lacks_tool_offsets(const HandleRecord& record);

// Whether something is missing that the node information map would tell others.
bool lacks_shared_facts(const HandleRecord& record);

} // namespace kalep
