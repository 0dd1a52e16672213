// One command of a remote packet at work.
//
// Most commands are the remote form of an exported function and take one line (run.h). The others are
// functions on a Call, which is their only way to the packet:
//
//     i16 read_executed_program(Call& call)
//     {
//         u32& number = call.answer<U32>();
//         return cnc_exeprgname_impl(call.record, &number, call.answer<BYTES, char[36]>());
//     }
#pragma once

#include <algorithm>
#include <cstring>
#include <memory>

#include "core/handle_record.h"
#include "core/text/text.h"
#include "remote/record_types.h"

namespace kalep
{

inline constexpr u32 MAX_REQUEST_BLOCK = 5000;    // bytes
inline constexpr u32 REMOTE_ANSWER_BUDGET = 4948; // bytes of all answers of a packet

// Thrown when a packet fails as a whole. Everything else is answered in the command's own block.
enum class PacketError : u16 {
    no_room = 1, // the answer doesn't fit
    no_data = 2, // the client sent less than the command needs
    refused = 40,
};

// ---- The call ----------------------------------------------------------------------------------------

struct RemoteRequestBlock {
    u16 length; // of the whole block
    u16 request_class;
    u16 path;
    u16 command;
    u32 arguments[4];
    u16 flags;
    u16 data_length; // of the data that follow
};
static_assert(sizeof(RemoteRequestBlock) == 28);

// Commands never see the packet itself. They read from memory that holds the client's records in the host's
// byte order, and write to memory that begins as zeros; what they wrote is sent if they succeed.
//
// A command ends at once, and its packet with it, where the client sent less than it asks for or its answer
// finds no room. So it asks for all that it needs before it changes anything.
class Call
{
public:
    Call(HandleRecord& handle, const RemoteRequestBlock& sent, std::span<const std::byte> data,
         u32 answer_room);
    ~Call();
    Call(const Call&) = delete;

    HandleRecord& record;
    const RemoteRequestBlock& request;

    // ---- What the client sent ----------------------------------------------------------------------------
    // T holds one record or several: a number, an array or a struct. Lists have a T for each record.

    // The next records. A text among them always ends.
    template <RecordType type, typename T = Number<type>>
    T& data()
    {
        static_assert(holds<T, type>, "T is not made of such records");
        return *reinterpret_cast<T*>(take(from_wire<type>, sizeof(T) / record_size<type>, sizeof(T)));
    }
    template <RecordType type, typename T = Number<type>>
    std::span<T> data_list(std::uint64_t records)
    {
        static_assert(is_record<T, type>, "T is not such a record");
        if (records > data_.size() / sizeof(T)) throw PacketError::no_data;
        set_count(records);
        return {reinterpret_cast<T*>(take(from_wire<type>, records, records * sizeof(T))),
                static_cast<u32>(records)};
    }
    template <RecordType type, typename T = Number<type>>
    std::span<T> data_list() // all that are left
    {
        return data_list<type, T>(data_.size() / sizeof(T));
    }
    // All bytes that are left, as the beginning of a T: zeros follow them, and more than a T is ignored.
    template <typename T>
    T& rest()
    {
        T& record = unsent<T>();
        const std::span sent = data_list<BYTES>();
        std::ranges::copy(sent.first(std::min(sent.size(), sizeof record)),
                          reinterpret_cast<std::byte*>(&record));
        return record;
    }

    // The next text, in a field of so many bytes. It may end with the data, and behind them it is empty.
    Text text(u32 field = MAX_REQUEST_BLOCK);

    // ---- The answer, in the order in which the client gets it --------------------------------------------

    template <RecordType type, typename T = Number<type>>
    T& answer()
    {
        static_assert(holds<T, type>, "T is not made of such records");
        return *reinterpret_cast<T*>(reserve(to_wire<type>, sizeof(T) / record_size<type>, sizeof(T)));
    }
    template <RecordType type, typename T = Number<type>>
    std::span<T> list(std::uint64_t records)
    {
        if (records > room_ / sizeof(T)) throw PacketError::no_room;
        room_ -= records * sizeof(T);
        return open_list<type, T>(records);
    }
    // A list that needs room only for what is written. By default it is as long as a packet can be.
    template <RecordType type, typename T = Number<type>>
    std::span<T> open_list(u32 records = REMOTE_ANSWER_BUDGET / sizeof(T))
    {
        static_assert(is_record<T, type>, "T is not such a record");
        std::byte* const first = append(to_wire<type>, records, records * sizeof(T));
        list_ = part_count_ - 1;
        set_count(records);
        return {reinterpret_cast<T*>(first), records};
    }
    u32 room() const { return room_; } // bytes that are left for the answer
    u32 max_axes() const;              // that the node can have

    // The records in the last list: whoever writes less lowers it. T is any whole number.
    template <typename T = u32>
    T& count()
    {
        return *reinterpret_cast<T*>(count_);
    }
    u32 get_count() const;
    void send_count(u32 width); // in so many bytes, here or before the list that has begun

    // To return a failure with which the client gets the answer all the same.
    i16 with_answer(i16 result);

    // Memory that is not sent.
    template <typename T>
    T& unsent()
    {
        return *reinterpret_cast<T*>(allocate(sizeof(T)));
    }

    // Writes the answer in the wire's byte order, and tells its length.
    u32 finish(i16 result, std::span<std::byte> answer);

private:
    struct Part {
        std::byte* memory;
        ConvertRecords* to_wire;
        u32 records, bytes;
    };

    void set_count(u32 records) { std::memcpy(count_, &records, sizeof records); }

    std::byte* allocate(u32 bytes);
    std::byte* take(ConvertRecords* from_wire, u32 records, u32 bytes);
    std::byte* reserve(ConvertRecords* to_wire, u32 records, u32 bytes); // there must be room for it
    std::byte* append(ConvertRecords* to_wire, u32 records, u32 bytes);

    std::span<const std::byte> data_; // not yet taken
    u32 room_;                        // not yet reserved
    bool always_answers_ = false;
    alignas(u32) std::byte count_[sizeof(u32)] = {};

    static constexpr u32 NONE = ~0u;
    u32 part_count_ = 0;
    u32 list_ = NONE; // the part that `count` counts
    Part parts_[16];

    u32 used_ = 0;
    std::span<std::byte> memory_;
    std::unique_ptr<std::byte[]> large_memory_; // for more than a packet can have
    alignas(8) std::byte usual_memory_[(MAX_REQUEST_BLOCK + 3 * REMOTE_ANSWER_BUDGET) / 8 * 8];
};

} // namespace kalep
