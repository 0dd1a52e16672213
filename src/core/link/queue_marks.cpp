#include "core/link/queue_marks.h"

#include "core/link/queues.h"
#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr int LANES = MAX_NODES * QUEUE_LANES; // of all nodes

// Who holds a queue, and at which simulator. In shared memory: another layout needs another name.
struct Mark {
    u32 process; // 0: nobody
    u32 simulator;
    Left left;
    u64 process_start;
};
struct Marks {
    Mark queues[LANES][QUEUE_KINDS];
};
constinit Permanent<platform::SharedMemory> marks;

// Other versions of the library know only this map: a byte for each queue of the first nodes. A lane takes 4
// bytes, so that kind 4 of a lane shares its byte with kind 0 of the next.
constexpr int COMMON_MAP_BYTES = 161;
constinit Permanent<platform::SharedMemory> common_map;

Mark& mark_of(u16 node, int lane, int kind)
{
    return reinterpret_cast<Marks*>(marks->data())->queues[node * QUEUE_LANES + lane][kind];
}

bool sharer_is_marked(u16 node, int lane, int kind)
{
    const int sharer = node * QUEUE_LANES + lane + (kind == 4 ? 1 : -1);
    if ((kind != 0 && kind != 4) || sharer < 0 || sharer >= LANES) return false;
    return reinterpret_cast<Marks*>(marks->data())->queues[sharer][4 - kind].process != 0;
}

// Null beyond the map.
std::byte* common_mark(u16 node, int lane, int kind)
{
    const int place = 1 + (node * QUEUE_LANES + lane) * 4 + kind;
    return place < COMMON_MAP_BYTES ? common_map->data() + place : nullptr;
}

// Takes away the mark of a process, unless another one has set its own meanwhile. The common mark is set last
// and cleared first, so that none is left without its holder.
void clear(u16 node, int lane, int kind, u32 process)
{
    if (std::byte* common = common_mark(node, lane, kind); common && !sharer_is_marked(node, lane, kind))
        *common = {};
    std::atomic_ref(mark_of(node, lane, kind).process).compare_exchange_strong(process, 0);
}

} // namespace

bool create_queue_marks()
{
    *common_map = platform::SharedMemory::create("ZavorKalep1ProcCommonVarMap", COMMON_MAP_BYTES);
    *marks = platform::SharedMemory::create("ZavorKalepQueueHolders2", sizeof(Marks));
    return common_map->size() >= COMMON_MAP_BYTES && marks->size() >= sizeof(Marks);
}

void close_queue_marks()
{
    *common_map = {};
    *marks = {};
}

void mark_queue(u16 node, int lane, int kind)
{
    Mark& mark = mark_of(node, lane, kind);
    mark.simulator = attached_simulator();
    mark.left = Left::no;
    mark.process_start = platform::process_start();
    publish(mark.process, platform::process_id());
    if (std::byte* common = common_mark(node, lane, kind)) *common = std::byte{1};
}

bool queue_is_own(u16 node, int lane, int kind)
{
    const Mark& mark = mark_of(node, lane, kind);
    return mark.process == platform::process_id() && mark.simulator == attached_simulator();
}

void unmark_queue(u16 node, int lane, int kind)
{
    const u32 process = watched(mark_of(node, lane, kind).process);
    if (queue_is_own(node, lane, kind) || left_in_queue(node, lane, kind) != Left::no)
        clear(node, lane, kind, process);
}

void leave_queue(u16 node, int lane, int kind, Left what)
{
    if (queue_is_own(node, lane, kind)) publish(mark_of(node, lane, kind).left, what);
}

Left left_in_queue(u16 node, int lane, int kind)
{
    const Mark& mark = mark_of(node, lane, kind);
    return watched(mark.process) ? watched(mark.left) : Left::no;
}

bool queue_is_marked(u16 node, int lane, int kind)
{
    if (mark_of(node, lane, kind).process != 0) return true;
    const std::byte* const common = common_mark(node, lane, kind);
    return common && *common != std::byte{} && !sharer_is_marked(node, lane, kind);
}

bool clear_dead_mark(u16 node, int lane, int kind)
{
    const Mark mark = mark_of(node, lane, kind);
    if (mark.process == 0) return false;
    if (mark.simulator == attached_simulator() && platform::may_live(mark.process, mark.process_start))
        return false;
    clear(node, lane, kind, mark.process);
    return true;
}

} // namespace kalep
