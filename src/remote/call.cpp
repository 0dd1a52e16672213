/*
 * Gives a command its memory and builds the answer from what it wrote there. Data are copied out
 * of the packet and turned to the host's order; each piece of the answer becomes a part, kept in
 * the order of sending. Only `finish` copies the parts into the packet and turns them to the
 * wire's order, so until then a command may still change its answer and the count of its last
 * list.
 */
#include "remote/call.h"

#include "core/node_work_area.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#endif

namespace kalep
{

namespace
{

// ---- What the sanitizer sees -------------------------------------------------------------------------
// Between the records of a call lies memory that nobody may touch.

constexpr u32 GAP = 64;

void close_memory([[maybe_unused]] std::span<std::byte> memory)
{
#ifdef __SANITIZE_ADDRESS__
    __asan_poison_memory_region(memory.data(), memory.size());
#endif
}
void open_memory([[maybe_unused]] std::span<std::byte> memory)
{
#ifdef __SANITIZE_ADDRESS__
    __asan_unpoison_memory_region(memory.data(), memory.size());
#endif
}

} // namespace

Call::Call(HandleRecord& handle, const RemoteRequestBlock& sent, std::span<const std::byte> data,
           u32 answer_room)
    : record(handle), request(sent), data_(data), room_(answer_room)
{
    // The memory inside the object serves unless the data or the answer exceed what a packet
    // normally has.
    memory_ = usual_memory_;
    if (data.size() > MAX_REQUEST_BLOCK || answer_room > REMOTE_ANSWER_BUDGET) {
        const u32 bytes = sizeof usual_memory_ + data.size() + 3 * answer_room;
        large_memory_ = std::make_unique_for_overwrite<std::byte[]>(bytes);
        memory_ = {large_memory_.get(), bytes};
    }
    close_memory(memory_);
}

Call::~Call()
{
    // The memory is used for other things after the call, which the sanitizer would otherwise
    // report.
    open_memory(memory_);
}

u32 Call::max_axes() const
{
    return record.node_work_area->system.max_axes;
}

// ---- Memory ------------------------------------------------------------------------------------------

std::byte* Call::allocate(u32 bytes)
{
    // 13 bytes take 16 + 64 = 80. Rounding up to 8 keeps the next record aligned.
    const u32 taken = (bytes + 7) / 8 * 8 + GAP;
    if (taken > memory_.size() - used_) throw PacketError::no_room;
    std::byte* const memory = memory_.data() + used_;
    used_ += taken;
    // Opens just the bytes asked for, so that a step into the rounding or the gap is noticed.
    open_memory({memory, bytes});
    std::memset(memory, 0, bytes);
    return memory;
}

std::byte* Call::take(ConvertRecords* from_wire, u32 records, u32 bytes)
{
    if (bytes > data_.size()) throw PacketError::no_data;
    std::byte* const memory = allocate(bytes + 1); // the last one ends a text
    std::ranges::copy(data_.first(bytes), memory);
    data_ = data_.subspan(bytes);
    from_wire({memory, bytes}, records);
    return memory;
}

Text Call::text(u32 field)
{
    // With 40 bytes left, a field of 128 takes 40. With none left, the extra zero byte from `take`
    // makes an empty text.
    const u32 bytes = std::min<u32>(field, data_.size());
    return reinterpret_cast<const char*>(take(from_wire<BYTES>, bytes, bytes));
}

std::byte* Call::reserve(ConvertRecords* to_wire, u32 records, u32 bytes)
{
    if (bytes > room_) throw PacketError::no_room;
    room_ -= bytes;
    return append(to_wire, records, bytes);
}

std::byte* Call::append(ConvertRecords* to_wire, u32 records, u32 bytes)
{
    if (part_count_ == std::size(parts_)) throw PacketError::no_room;
    std::byte* const memory = allocate(bytes);
    parts_[part_count_++] = {memory, to_wire, records, bytes};
    return memory;
}

u32 Call::get_count() const
{
    u32 records;
    std::memcpy(&records, count_, sizeof records);
    return records;
}

void Call::send_count(u32 width)
{
    reserve(width == sizeof(u16) ? to_wire<U16> : to_wire<U32>, 1, width);
    Part* const count = &parts_[part_count_ - 1];
    // Points at the count itself, so that what is sent is its value at the end and not the one of
    // now.
    count->memory = count_;
    if (list_ == NONE) return;
    // Moves the count before the list: parts A, list, count become A, count, list. The list is
    // then one place further on.
    std::rotate(&parts_[list_], count, count + 1);
    ++list_;
}

// ---- The answer --------------------------------------------------------------------------------------

i16 Call::with_answer(i16 result)
{
    always_answers_ = true;
    return result;
}

u32 Call::finish(i16 result, std::span<std::byte> answer)
{
    if (result != RC_OK && !always_answers_) return 0;
    if (list_ != NONE) {
        Part& list = parts_[list_];
        const u32 written = std::min(get_count(), list.records);
        // 10 records in 80 bytes, of which 3 were written, leave 80 / 10 * 3 = 24. No division by
        // zero: fewer than `records` were written, so there is at least one.
        if (written < list.records) list.bytes = list.bytes / list.records * written;
        list.records = written;
        // Must precede the copying, because a count that is sent is read from here.
        set_count(written);
    }
    u32 length = 0;
    for (const Part& part : std::span(parts_, part_count_)) {
        // Open lists took nothing from `room_`, so this is where their real length is checked.
        if (part.bytes > answer.size() - length) throw PacketError::no_room;
        const std::span records = answer.subspan(length, part.bytes);
        std::copy_n(part.memory, part.bytes, records.data());
        part.to_wire(records, part.records);
        length += part.bytes;
    }
    return length;
}

} // namespace kalep
