// One command of a remote packet at work.
//
// Most commands are the remote form of an exported function and take one line (run.h). The others are
// functions on a Call, which is their only way to the packet:
//
//     i16 read_node_words(Call& call)
//     {
//         if (i16 failed = ...) return failed;
//         call.answer<u16>(U16) = word;
//         return RC_OK;
//     }
#pragma once

#include <algorithm>
#include <cstring>

#include "core/handle_record.h"
#include "core/tables/table.h"
#include "remote/record_types.h"

namespace kalep
{

inline constexpr u32 MAX_REQUEST_BLOCK = 5000;    // bytes
inline constexpr u32 REMOTE_ANSWER_BUDGET = 4948; // bytes of all answers of a packet

// Why a packet fails as a whole. Everything else is answered in the command's own block.
enum class PacketError : u16 {
    none = 0,
    no_room = 1, // the answer doesn't fit
    no_data = 2, // the client sent less than the command needs
    refused = 40,
};

// ---- Types of records --------------------------------------------------------------------------------
// Commands name them by their numbers in record_types.h. The simplest have names, and two are no records.

enum : u16 {
    U16 = 0,
    U32 = 1,
    F64 = 2,
    BYTES = 0xFFFE,  // travel as they are
    VALUES = 0xFFFF, // ValuePair
};

constexpr u32 record_size(u16 type)
{
    if (type == VALUES) return sizeof(ValuePair);
    return type < std::size(RECORD_TYPES) ? RECORD_TYPES[type].fields.size : 1;
}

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
// Where the client sent less than a command asks for, or the answer finds no room, the packet fails. The
// command gets memory all the same, and empty lists: it needs to look at failed() only before it changes
// something.
class Call
{
public:
    Call(HandleRecord& handle, const RemoteRequestBlock& sent, std::span<const std::byte> data,
         u32 answer_room)
        : record(handle), request(sent), data_(data), room_(answer_room)
    {
    }
    Call(const Call&) = delete;

    HandleRecord& record;
    const RemoteRequestBlock& request;

    i16 fail(PacketError error); // RC_OK, as nobody will see the command's own result
    bool failed() const { return error_ != PacketError::none; }

    // T is a struct that holds the records, or the first of several numbers.

    // The next records that the client sent, or all that are left. A text among them always ends.
    template <typename T>
    const T& data(u16 type, u32 records = 1)
    {
        return *reinterpret_cast<const T*>(take(type, records, size_of<T>(type, records)));
    }
    template <typename T>
    std::span<const T> data_list(u16 type)
    {
        const u32 size = size_of<T>(type), records = data_.size() / size;
        set_count(records);
        return {reinterpret_cast<const T*>(take(type, records, records * size)), records};
    }

    // The next records of the answer.
    template <typename T>
    T& answer(u16 type, u32 records = 1)
    {
        return *reinterpret_cast<T*>(reserve(type, records, size_of<T>(type, records)));
    }
    template <typename T>
    std::span<T> list(u16 type, u32 records)
    {
        std::byte* const first = reserve(type, records, std::uint64_t{records} * size_of<T>(type));
        return begin_list<T>(first, records);
    }
    u32 room() const { return room_; } // bytes that the answer has left
    // As many as a packet carries. It fails when those that are written don't fit.
    template <typename T>
    std::span<T> list(u16 type)
    {
        const u32 size = size_of<T>(type), records = REMOTE_ANSWER_BUDGET / size;
        return begin_list<T>(append(type, records, records * size), records);
    }

    // The records in the list: whoever writes less lowers it. T is any whole number.
    template <typename T>
    T& count()
    {
        return *reinterpret_cast<T*>(count_);
    }
    void answer_count(u16 type); // sends it, too, as a U16 or U32

    // Writes the answer in the wire's byte order; `bytes` is its length.
    PacketError finish(i16 result, std::span<std::byte> answer, u32& bytes);

private:
    struct Part {
        std::byte* memory;
        u16 type;
        u32 records, bytes;
    };

    template <typename T>
    static constexpr u32 size_of(u16 type, u32 records = 1)
    {
        return std::max<u32>(records * record_size(type), sizeof(T));
    }
    template <typename T>
    std::span<T> begin_list(std::byte* first, u32 records)
    {
        if (failed()) return {};
        list_ = &parts_[part_count_ - 1];
        set_count(records);
        return {reinterpret_cast<T*>(first), records};
    }
    void set_count(u32 records) { std::memcpy(count_, &records, sizeof records); }

    std::byte* allocate(u32 bytes);
    std::byte* take(u16 type, u32 records, u32 bytes);
    std::byte* reserve(u16 type, u32 records, std::uint64_t bytes); // there must be room for it
    std::byte* append(u16 type, u32 records, u32 bytes);

    std::span<const std::byte> data_; // not yet taken
    u32 room_;                        // not yet reserved
    PacketError error_ = PacketError::none;
    alignas(u32) std::byte count_[sizeof(u32)] = {};

    u32 part_count_ = 0;
    Part parts_[8];
    Part* list_ = nullptr;

    u32 used_ = 0;
    alignas(8) std::byte memory_[3 * REMOTE_ANSWER_BUDGET / 8 * 8];
};

} // namespace kalep
