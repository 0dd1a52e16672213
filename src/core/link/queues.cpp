#include "core/link/queues.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/link/ring.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr u16 OPTION_FLAG_BIT2 = 0x0004;
constexpr u32 DEFAULT_RING_BYTES = 512;
constexpr u8 ANSWER_BIT = 0x20; // of file sessions: the kernel's side of the handshake

u32 data_bytes(const KernelRequest& request)
{
    return data_item_size(request.data_type) * std::max<i16>(request.data_length, 0);
}

// The request's arguments and data. False when the data do not fit.
bool write_arguments(KernelQueueEntry& entry, const KernelRequest& request, std::span<const std::byte> sent)
{
    const u32 bytes = data_bytes(request);
    if (bytes > QUEUE_DATA_BYTES) return false;
    std::byte* const rest = std::copy_n(sent.data(), std::min<std::size_t>(bytes, sent.size()), entry.data);
    std::fill(rest, entry.data + bytes, std::byte{});
    entry.arg1 = request.arg1;
    entry.arg2 = request.arg2;
    entry.arg3 = request.arg3;
    return true;
}

// A stream's ring: in the entry itself or elsewhere in controller memory. Empty when there is none, or when
// its positions lie outside it.
struct Ring {
    std::byte* bytes = nullptr;
    u32 size = 0;
    u32 read = 0;
    u32 write = 0;
};

std::byte* ring_bytes(const KernelQueueEntry& entry, u32 size)
{
    if (const CncAddress address = watched(entry.ring_address)) return view_address(address, size);
    return size <= QUEUE_DATA_BYTES ? const_cast<std::byte*>(entry.data) : nullptr;
}

Ring ring_of(const KernelQueueEntry& entry)
{
    const i32 stored = watched(entry.ring_size);
    const u32 size = stored < 0 ? DEFAULT_RING_BYTES : static_cast<u32>(stored);
    const Ring ring{ring_bytes(entry, size), size, watched(entry.ring_read), watched(entry.ring_write)};
    return ring.bytes && ring.read < size && ring.write < size ? ring : Ring{};
}

u32 filled(const Ring& ring)
{
    return ring.size ? (ring.write + ring.size - ring.read) % ring.size : 0;
}

} // namespace

u32 data_item_size(u16 type)
{
    switch (type) {
    case DATA_WORDS:
        return 4;
    case DATA_DOUBLES:
        return 8;
    case DATA_BYTES_3:
    case DATA_BYTES_4:
    case DATA_BYTES:
        return 1;
    case DATA_PAIRS:
        return 8;
    case DATA_QUADS:
        return 16;
    case DATA_RECORDS:
        return 84;
    case DATA_MONITORS:
        return 24;
    default:
        return 0;
    }
}

KernelQueueEntry* queue_entry(HandleRecord& record, int path, int lane, int kind)
{
    if (path < 0 || path >= MAX_PATHS) return nullptr;
    if (lane < 0 || lane >= QUEUE_LANES || kind < 0 || kind >= QUEUE_KINDS) return nullptr;
    const CncAddress address = record.node_work_area->queue_entries[kind][path][lane];
    if (!address) return nullptr;
    return reinterpret_cast<KernelQueueEntry*>(view_address(address, sizeof(KernelQueueEntry)));
}

i16 post_request(const HandleRecord& record, KernelQueueEntry& entry, const KernelRequest& request,
                 std::span<const std::byte> sent)
{
    if (works_on_request(entry)) return RC_BUSY;
    if (!write_arguments(entry, request, sent)) return RC_LENGTH;

    entry.path_index = static_cast<u8>(request.path_index);
    entry.flags = request.flags;
    entry.command = request.command;
    entry.data_type = request.data_type;
    entry.data_length = request.data_length;
    if (record.options[LIBOPT_QUEUE_FLAG_BIT2]) entry.option_flags |= OPTION_FLAG_BIT2;

    // What the kernel will fill in.
    entry.status = entry.detail = entry.third = 0;
    entry.reserved = entry.stream_word_a = entry.ring_address = 0;
    entry.ring_size = -1;
    entry.stream_state = 0;
    entry.cancel = entry.answer_byte = 0;

    publish(entry.request_toggle, static_cast<u8>(entry.request_toggle == 0)); // from here on it may answer
    return RC_OK;
}

bool poll_request(const KernelQueueEntry& entry, KernelRequest& request)
{
    if (works_on_request(entry)) return false;
    peek_answer(entry, request);
    return true;
}

u32 read_answer(const KernelQueueEntry& entry, const KernelRequest& request, Output room)
{
    const u32 there = std::max(view_bytes_from(entry.data), QUEUE_DATA_BYTES);
    const u32 answered = room.whole ? there : data_bytes(request);
    const u32 fitting = std::min<std::size_t>({answered, room.bytes.size(), there});
    const u32 bytes = fitting - fitting % room.record;
    std::copy_n(entry.data, bytes, room.bytes.data());
    return bytes;
}

bool cancel_request(KernelQueueEntry& entry)
{
    if (!works_on_request(entry)) return false;
    publish(entry.cancel, u8{1});
    return true;
}

bool works_on_request(const KernelQueueEntry& entry)
{
    return watched(entry.answer_toggle) != watched(entry.request_toggle);
}

bool is_cancelled(const KernelQueueEntry& entry)
{
    return works_on_request(entry) && watched(entry.cancel) != 0;
}

// ---- Streams -----------------------------------------------------------------------------------------

StreamState stream_state(const KernelQueueEntry& entry)
{
    const i16 state = watched(entry.stream_state);
    return state == 0 ? StreamState::not_yet : state > 0 ? StreamState::ready : StreamState::ended;
}

void stream_mark_end(KernelQueueEntry& entry)
{
    publish(entry.stream_state, i16{-1});
}

u32 stream_ring_read(KernelQueueEntry& entry, std::span<std::byte> buffer)
{
    const Ring ring = ring_of(entry);
    const u32 count = std::min<u32>(filled(ring), buffer.size());
    if (count == 0) return 0;
    publish(entry.ring_read, copy_from_ring({ring.bytes, ring.size}, ring.read, buffer.first(count)));
    return count;
}

u32 stream_ring_write(KernelQueueEntry& entry, std::span<const std::byte> source)
{
    const Ring ring = ring_of(entry);
    if (!ring.size) return 0;
    const u32 room = ring.size - filled(ring) - 1; // one byte always stays free
    const u32 count = std::min<u32>(room, source.size());
    if (count == 0) return 0;
    publish(entry.ring_write, copy_to_ring({ring.bytes, ring.size}, ring.write, source.first(count)));
    return count;
}

u32 stream_pending(const KernelQueueEntry& entry)
{
    return filled(ring_of(entry));
}

// ---- File sessions -----------------------------------------------------------------------------------

bool answer_waits(const KernelQueueEntry& entry)
{
    const bool kernels_bit = watched(entry.answer_byte) & ANSWER_BIT;
    const bool own_bit = entry.flags & SESSION_BIT;
    return kernels_bit != own_bit;
}

void peek_answer(const KernelQueueEntry& entry, KernelRequest& request)
{
    // What an answer means may depend on them, and whoever collects it need not know them.
    request.arg1 = entry.arg1;
    request.arg2 = entry.arg2;
    request.arg3 = entry.arg3;
    request.status = entry.status;
    request.detail = entry.detail;
    request.third = entry.third;
    request.data_type = entry.data_type;
    request.data_length = entry.data_length;
    request.answer_byte = entry.answer_byte;
}

i16 continue_request(KernelQueueEntry& entry, const KernelRequest& request, std::span<const std::byte> sent)
{
    if (!write_arguments(entry, request, sent)) return RC_LENGTH;
    publish(entry.flags, static_cast<u8>(entry.flags ^ SESSION_BIT));
    return RC_OK;
}

} // namespace kalep
