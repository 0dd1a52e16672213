#include "core/link/queues.h"

#include <algorithm>
#include <atomic>

#include "core/handle_record.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr u16 OPTION_FLAG_BIT2 = 0x0004;
constexpr u32 DEFAULT_RING_BYTES = 512;

// The other side watches these fields: what was written before them is seen before them.
template <typename T>
T watched(const T& field)
{
    return std::atomic_ref(const_cast<T&>(field)).load(std::memory_order_acquire);
}

template <typename T>
void publish(T& field, T value)
{
    std::atomic_ref(field).store(value, std::memory_order_release);
}

// Idle before posting, answered after it.
bool settled(const KernelQueueEntry& entry)
{
    return watched(entry.answer_toggle) == watched(entry.request_toggle);
}

std::uint64_t data_bytes(u16 type, i16 length)
{
    return length > 0 ? std::uint64_t{data_item_size(type)} * static_cast<u16>(length) : 0;
}

void write_data(KernelQueueEntry& entry, const KernelRequest& request, std::span<const std::byte> sent)
{
    std::copy_n(sent.data(), data_bytes(request.data_type, request.data_length), entry.data);
}

// A stream's ring: in the entry itself or elsewhere in controller memory. No bytes when there is none, or when
// its positions lie outside it.
struct Ring {
    std::byte* bytes = nullptr;
    u32 size = 0;
    u32 read = 0;
    u32 write = 0;
};

Ring ring_of(const KernelQueueEntry& entry)
{
    const i32 stored = watched(entry.ring_size);
    Ring ring;
    ring.size = stored < 0 ? DEFAULT_RING_BYTES : static_cast<u32>(stored);
    ring.read = watched(entry.ring_read);
    ring.write = watched(entry.ring_write);
    if (ring.read >= ring.size || ring.write >= ring.size) return {};

    if (entry.ring_address)
        ring.bytes = view_address(address_area(entry.ring_address), address_offset(entry.ring_address), ring.size);
    else if (ring.size <= QUEUE_DATA_BYTES)
        ring.bytes = const_cast<std::byte*>(entry.data);
    return ring.bytes ? ring : Ring{};
}

u32 filled(const Ring& ring) { return ring.size ? (ring.write + ring.size - ring.read) % ring.size : 0; }

} // namespace

u32 data_item_size(u16 type)
{
    switch (type) {
    case DATA_WORDS: return 4;
    case DATA_DOUBLES: return 8;
    case DATA_BYTES_3:
    case DATA_BYTES_4:
    case DATA_BYTES: return 1;
    case DATA_PAIRS: return 8;
    case DATA_QUADS: return 16;
    case DATA_RECORDS: return 84;
    case DATA_MONITORS: return 24;
    default: return 0;
    }
}

KernelQueueEntry* queue_entry(HandleRecord& record, int path, int lane, int kind)
{
    if (path < 0 || path >= MAX_PATHS) return nullptr;
    if (lane < 0 || lane >= QUEUE_LANES || kind < 0 || kind >= QUEUE_KINDS) return nullptr;
    const CncAddress address = record.node_work_area->queue_entries[kind][path][lane];
    if (!address) return nullptr;
    return reinterpret_cast<KernelQueueEntry*>(
        view_address(address_area(address), address_offset(address), sizeof(KernelQueueEntry)));
}

bool request_fits(const KernelRequest& request, std::span<const std::byte> sent)
{
    const std::uint64_t bytes = data_bytes(request.data_type, request.data_length);
    return bytes <= sent.size() && bytes <= QUEUE_DATA_BYTES;
}

bool post_request(const HandleRecord& record, KernelQueueEntry& entry, const KernelRequest& request,
                  std::span<const std::byte> sent)
{
    if (!settled(entry)) return false;

    entry.status = entry.detail = entry.third = 0;
    entry.reserved = entry.stream_word_a = entry.ring_address = 0;
    entry.ring_size = -1;
    entry.cancel = entry.answer_byte = 0;

    entry.path_index = static_cast<u8>(request.path_index);
    entry.flags = request.flags;
    entry.command = request.command;
    entry.data_type = request.data_type;
    entry.data_length = request.data_length;
    entry.arg1 = request.arg1;
    entry.arg2 = request.arg2;
    entry.arg3 = request.arg3;
    entry.stream_state = 0;
    write_data(entry, request, sent);
    if (record.options[LIBOPT_QUEUE_FLAG_BIT2]) entry.option_flags |= OPTION_FLAG_BIT2;

    publish(entry.request_toggle, static_cast<u8>(entry.request_toggle == 0)); // from here on the kernel may answer
    return true;
}

bool poll_request(const KernelQueueEntry& entry, KernelRequest& request, RequestData& data)
{
    if (!settled(entry)) return false;
    peek_answer(entry, request, data);
    return true;
}

void peek_answer(const KernelQueueEntry& entry, KernelRequest& request, RequestData& data)
{
    request.status = entry.status;
    request.detail = entry.detail;
    request.third = entry.third;
    request.data_type = entry.data_type;
    request.data_length = entry.data_length;
    request.answer_byte = entry.answer_byte;
    const std::uint64_t answered = data_bytes(request.data_type, request.data_length);
    data.copied = static_cast<u32>(std::min<std::uint64_t>({answered, data.answer.size(), QUEUE_DATA_BYTES}));
    std::copy_n(entry.data, data.copied, data.answer.data());
}

bool cancel_request(KernelQueueEntry& entry)
{
    if (settled(entry)) return false;
    publish(entry.cancel, u8{1});
    return true;
}

void rewrite_arguments(KernelQueueEntry& entry, const KernelRequest& request, std::span<const std::byte> sent)
{
    entry.arg1 = request.arg1;
    entry.arg2 = request.arg2;
    entry.arg3 = request.arg3;
    write_data(entry, request, sent);
}

StreamState stream_state(const KernelQueueEntry& entry)
{
    const i16 state = watched(entry.stream_state);
    return state == 0 ? StreamState::not_yet : state > 0 ? StreamState::ready : StreamState::ended;
}

void stream_mark_end(KernelQueueEntry& entry) { publish(entry.stream_state, i16{-1}); }

u32 stream_ring_read(KernelQueueEntry& entry, std::span<std::byte> buffer)
{
    const Ring ring = ring_of(entry);
    const u32 count = std::min<u32>(filled(ring), buffer.size());
    if (count == 0) return 0;
    const u32 before_end = std::min(count, ring.size - ring.read);
    std::copy_n(ring.bytes + ring.read, before_end, buffer.data());
    std::copy_n(ring.bytes, count - before_end, buffer.data() + before_end);
    publish(entry.ring_read, (ring.read + count) % ring.size);
    return count;
}

u32 stream_ring_write(KernelQueueEntry& entry, std::span<const std::byte> source)
{
    const Ring ring = ring_of(entry);
    if (!ring.size) return 0;
    const u32 room = ring.size - filled(ring) - 1; // one byte always stays free
    const u32 count = std::min<u32>(room, source.size());
    if (count == 0) return 0;
    const u32 before_end = std::min(count, ring.size - ring.write);
    std::copy_n(source.data(), before_end, ring.bytes + ring.write);
    std::copy_n(source.data() + before_end, count - before_end, ring.bytes);
    publish(entry.ring_write, (ring.write + count) % ring.size);
    return count;
}

u32 stream_pending(const KernelQueueEntry& entry) { return filled(ring_of(entry)); }

} // namespace kalep
