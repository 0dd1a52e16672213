// The node information map: what the first connect of a node learned, shared with other processes so that
// they need not ask again. It exists only with the setting CREATE_PFI_MEMORYMAP.
#pragma once

#include "core/handle_record.h"
#include "platform/platform.h"

namespace kalep
{

void prepare_node_info(); // at load
void close_node_info(u16 node);
void close_all_node_info();

bool node_info_valid(u16 node);
void invalidate_node_info(u16 node);

// Valid data go into the node's block. False: ask the controller.
bool restore_node_info(HandleRecord& record);
bool restore_path_info(HandleRecord& record); // of the record's current path
bool restore_node_image(HandleRecord& record);

// One allocation's turn at the node's map. Whoever finds it empty keeps other processes waiting until it is
// filled. In their last turn, they ask the controller themselves, and leave the map as it is.
class NodeInfoFill
{
public:
    explicit NodeInfoFill(u16 node);
    ~NodeInfoFill();
    NodeInfoFill(const NodeInfoFill&) = delete;
    NodeInfoFill& operator=(const NodeInfoFill&) = delete;

    bool is_of_others() const { return is_of_others_; }
    void finish(HandleRecord& record, i16 result);

private:
    const platform::NamedMutex* mutex_ = nullptr;
    bool is_of_others_ = false;
    bool fills_ = false;
};

} // namespace kalep
