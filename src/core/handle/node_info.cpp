#include "core/handle/node_info.h"

#include <array>
#include <cstdio>
#include <cstring>
#include <string>

#include "core/handle/connect.h"
#include "core/handle/nodes.h"
#include "core/link/views.h"
#include "core/node_work_area.h"
#include "core/permanent.h"

namespace kalep
{

namespace
{

struct Answers {
    NodeAnswers node;
    PathAnswers paths[MAX_PATHS];
};

struct NodeInfoMap {
    u8 valid;
    union {
        Answers answers;
        std::byte room[1672]; // for more of them
    };
    u32 image_used;
    u32 simulator; // that was asked
    std::byte image[IMAGE_DATA_BYTES];
};
static_assert(offsetof(NodeInfoMap, answers.node.param_stats) == 4);
static_assert(offsetof(NodeInfoMap, answers.node.channel_pairs) == 52);
static_assert(offsetof(NodeInfoMap, answers.node.capability_bits) == 88);
static_assert(offsetof(NodeInfoMap, answers.node.mcs_counts) == 92);
static_assert(offsetof(NodeInfoMap, image) == 1684, "no room for so many answers: some must be OWN");
static_assert(sizeof(NodeInfoMap) == 544404);

struct NodeInfo {
    platform::NamedMutex mutex;
    platform::SharedMemory map;
};
struct AllNodeInfo {
    bool on = false;
    std::string version; // of the library: other versions have maps of their own
    std::array<NodeInfo, MAX_NODES> nodes;
};
constinit Permanent<AllNodeInfo> info;

NodeInfoMap* map_of(u16 node)
{
    const platform::SharedMemory& map = info->nodes[node].map;
    return map.size() >= sizeof(NodeInfoMap) ? reinterpret_cast<NodeInfoMap*>(map.data()) : nullptr;
}

// Only the connect of a node without other handles takes over what the map holds.
const NodeInfoMap* map_to_restore(const HandleRecord& record)
{
    if (!node_info_valid(record.node) || node_open_count(record.node) > 1) return nullptr;
    NodeInfoMap* const map = map_of(record.node);
    if (map->simulator == attached_simulator()) return map;
    // The simulator was started anew, and no process that uses the map has noticed yet.
    map->valid = 0;
    return nullptr;
}

void save(const NodeWorkArea& node, NodeInfoMap& map)
{
    map.answers.node = node.config;
    for (int path = 0; path < MAX_PATHS; ++path) map.answers.paths[path] = node.paths[path].answers;
    map.image_used = node.image.used;
    map.simulator = attached_simulator();
    std::memcpy(map.image, node.image.data, node.image.used);
}

} // namespace

void prepare_node_info()
{
    info->on = platform::read_setting(platform::Settings::user, "CREATE_PFI_MEMORYMAP").value_or(0) != 0;
    const auto version = platform::own_version();
    if (!info->on || !version) return;
    char text[32];
    std::snprintf(text, sizeof text, "%d.%d.%d.%d", version->major, version->minor, version->build,
                  version->revision);
    info->version = text;
    for (int node = 0; node < MAX_NODES; ++node)
        info->nodes[node].mutex = platform::NamedMutex::create("ZavorAllclibhndlMutex_" + info->version +
                                                               "_" + std::to_string(node));
}

void close_node_info(u16 node)
{
    info->nodes[node].map = {};
}

void close_all_node_info()
{
    *info = {};
}

bool node_info_valid(u16 node)
{
    const NodeInfoMap* map = map_of(node);
    return map && map->valid;
}

void invalidate_node_info(u16 node)
{
    if (NodeInfoMap* map = map_of(node)) map->valid = 0;
}

bool restore_node_info(HandleRecord& record)
{
    const NodeInfoMap* map = map_to_restore(record);
    if (!map) return false;
    NodeAnswers& answers = record.node_work_area->config;
    answers = map->answers.node;
    return true;
}

bool restore_path_info(HandleRecord& record)
{
    const NodeInfoMap* map = map_to_restore(record);
    if (!map) return false;
    record.node_work_area->paths[record.path_index].answers = map->answers.paths[record.path_index];
    return true;
}

bool restore_node_image(HandleRecord& record)
{
    const NodeInfoMap* map = map_to_restore(record);
    MemoryImage& image = record.node_work_area->image;
    if (!map || map->image_used != image.used) return false;
    std::memcpy(image.data, map->image, image.used);
    return true;
}

NodeInfoFill::NodeInfoFill(u16 node)
{
    if (!info->on) return;
    NodeInfo& own = info->nodes[node];
    if (own.mutex) {
        // Whoever has it may be waiting for somebody who waits for the library lock.
        const platform::Lock lock = own.mutex.lock(CONNECT_TURN);
        is_of_others_ = lock == platform::Lock::timed_out;
        if (lock == platform::Lock::obtained || lock == platform::Lock::abandoned) mutex_ = &own.mutex;
    }
    if (!own.map)
        own.map = platform::SharedMemory::create("ZavorAllclibhndlInformation32_" + info->version + "_" +
                                                     std::to_string(node),
                                                 sizeof(NodeInfoMap));
    fills_ = (mutex_ || !own.mutex) && map_of(node) && !node_info_valid(node);
    if (!fills_ && mutex_) {
        mutex_->release();
        mutex_ = nullptr;
    }
}

void NodeInfoFill::finish(HandleRecord& record, i16 result)
{
    if (!fills_ || result != RC_OK || lacks_shared_facts(record)) return;
    NodeInfoMap& map = *map_of(record.node);
    save(*record.node_work_area, map);
    map.valid = 1;
}

NodeInfoFill::~NodeInfoFill()
{
    if (mutex_) mutex_->release();
}

} // namespace kalep
