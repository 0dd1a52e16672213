#include "remote/call.h"

#include "remote/byte_order.h"

namespace kalep
{

i16 Call::fail(PacketError error)
{
    if (!failed()) error_ = error;
    return RC_OK;
}

// ---- Memory ------------------------------------------------------------------------------------------

// Zeros, and one more behind them. A failed call gets memory that nobody reads.
std::byte* Call::allocate(u32 bytes)
{
    if (used_ + bytes >= sizeof memory_) fail(PacketError::no_room);
    if (failed()) return memory_;
    std::byte* const memory = memory_ + used_;
    std::fill_n(memory, bytes + 1, std::byte{});
    used_ = (used_ + bytes) / 8 * 8 + 8;
    return memory;
}

std::byte* Call::take(u16 type, u32 records, u32 bytes)
{
    if (bytes > data_.size()) fail(PacketError::no_data);
    std::byte* const memory = allocate(bytes);
    if (failed()) return memory;
    std::ranges::copy(data_.first(bytes), memory);
    data_ = data_.subspan(bytes);
    if (type == VALUES)
        value_entries_from_wire({memory, bytes}, records);
    else
        convert_record_byte_order(type, {memory, bytes}, records);
    return memory;
}

std::byte* Call::reserve(u16 type, u32 records, std::uint64_t bytes)
{
    if (bytes > room_) fail(PacketError::no_room);
    if (failed()) return memory_;
    room_ -= bytes;
    return append(type, records, bytes);
}

std::byte* Call::append(u16 type, u32 records, u32 bytes)
{
    if (part_count_ == std::size(parts_)) fail(PacketError::no_room);
    std::byte* const memory = allocate(bytes);
    if (!failed()) parts_[part_count_++] = {memory, type, records, bytes};
    return memory;
}

void Call::answer_count(u16 type)
{
    const u32 bytes = record_size(type);
    reserve(type, 1, bytes);
    if (!failed()) parts_[part_count_ - 1].memory = count_;
}

// ---- The answer --------------------------------------------------------------------------------------

PacketError Call::finish(i16 result, std::span<std::byte> answer, u32& bytes)
{
    bytes = 0;
    if (failed() || result != RC_OK) return error_;

    if (list_ && list_->records > 0) {
        u32 written;
        std::memcpy(&written, count_, sizeof written);
        written = std::min(written, list_->records);
        set_count(written);
        list_->bytes = list_->bytes / list_->records * written;
        list_->records = written;
    }
    for (const Part& part : std::span(parts_, part_count_)) {
        const std::span records(part.memory, part.bytes);
        if (part.bytes > answer.size() - bytes) return PacketError::no_room;
        if (part.type == VALUES)
            value_entries_to_wire(records, part.records);
        else
            convert_record_byte_order(part.type, records, part.records);
        std::ranges::copy(records, answer.data() + bytes);
        bytes += part.bytes;
    }
    return PacketError::none;
}

} // namespace kalep
