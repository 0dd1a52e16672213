#include "core/handle/word_transfer.h"

#include <atomic>

#include "core/handle/param_readers.h"
#include "core/link/gateway.h"

namespace kalep
{

namespace
{

constexpr CncAddress NO_ADDRESS = 0x84000000; // from here on

// ---- The area ----------------------------------------------------------------------------------------
// One side puts words into the ring and counts them, the other one takes them and counts, too. Both counts at
// the same place of the ring mean that it is empty, so one place stays free.

enum : u32 { READ = 0, WRITE = 1, IDLE = 0xFFFFFFFF };

struct TransferArea {
    u32 control;
    u32 path;
    u32 first, last; // words
    u32 taken, put;
    u32 unused;
    u16 ring[1]; // or as many as there are
};
constexpr u32 AREA_HEAD = offsetof(TransferArea, ring);

// Who uses the area of a path. The kernel knows only one user, and its word can't tell two threads apart.
constinit std::atomic<HandleRecord*> users[MAX_PATHS];

class WordTransfer
{
public:
    WordTransfer(HandleRecord& record, u32 path, const PmacroWordTable& table)
        : record_(record), user_(users[path]), size_(table.transfer_size == 2 ? 8192 : 2048)
    {
        const CncAddress address = table.transfer_area;
        std::byte* const memory = view_address(address, AREA_HEAD + 2 * size_);
        HandleRecord* nobody = nullptr;
        if (memory && user_.compare_exchange_strong(nobody, &record))
            area_ = reinterpret_cast<TransferArea*>(memory);
    }
    ~WordTransfer()
    {
        if (begun_) publish(area_->control, u32{IDLE});
        if (area_) user_ = nullptr;
    }
    WordTransfer(const WordTransfer&) = delete;

    bool begin(u32 direction, u32 path, u32 index, u32 count)
    {
        if (!area_ || watched(area_->control) != IDLE) return false;
        area_->path = path;
        area_->first = index;
        area_->last = index + count - 1;
        area_->taken = area_->put = area_->unused = 0;
        publish(area_->control, direction);
        return begun_ = true;
    }

    i32 read(std::span<i16> words)
    {
        const u32 count = words.size();
        for (u32 taken = 0; taken < count;) {
            u32 ready = 0;
            if (i32 failed = wait([&] { return (ready = (watched(area_->put) - taken) % size_) > 0; }))
                return failed;
            for (ready = std::min(ready, count - taken); ready > 0; --ready, ++taken)
                words[taken] = static_cast<i16>(ring()[taken % size_]);
            publish(area_->taken, taken);
        }
        return 0;
    }

    i32 write(std::span<const i16> words)
    {
        const u32 count = words.size();
        for (u32 put = 0; put < count;) {
            u32 room = 0;
            if (i32 failed =
                    wait([&] { return (room = size_ - 1 - (put - watched(area_->taken)) % size_) > 0; }))
                return failed;
            for (room = std::min(room, count - put); room > 0; --room, ++put)
                ring()[put % size_] = static_cast<u16>(words[put]);
            publish(area_->put, put);
        }
        return wait([&] { return watched(area_->taken) == count; });
    }

private:
    u16* ring() const { return area_->ring; }

    // 4000 idle milliseconds are too many for one transfer.
    template <typename Ready>
    i32 wait(Ready ready)
    {
        bool stalled = false;
        const auto done = [&] { return ready() || (stalled = idle_++ > 4000); };
        if (i16 in_vain = wait_for_answer(Patience(record_, false), done)) return in_vain;
        return stalled ? NOT_CONSISTENT : 0;
    }

    HandleRecord& record_;
    std::atomic<HandleRecord*>& user_;
    u32 size_; // words of the ring
    TransferArea* area_ = nullptr;
    bool begun_ = false;
    u32 idle_ = 0;
};

i32 find_words(HandleRecord& record, u32 path, PmacroWordTable& table)
{
    u8 through_area;
    if (i32 absent = read_pmacro_word_table(record, path, table)) return absent;
    if (read_param_bit(record, 9896, 1 << 4, through_area) != RC_OK || table.words >= NO_ADDRESS)
        return TABLE_ABSENT;
    if (table.words) return 0;
    if (!through_area) return NOT_FOUND;
    if (table.transfer_size < 1 || table.transfer_size > 2 || table.transfer_area >= NO_ADDRESS)
        return TABLE_ABSENT;
    return table.transfer_area ? 0 : NOT_FOUND;
}

} // namespace

i32 read_pmacro_words_direct(HandleRecord& record, u32 path, u32 index, std::span<i16> words)
{
    PmacroWordTable table;
    if (i32 missing = find_words(record, path, table)) return missing;
    if (table.words) {
        kread(record, table.words + 2 * index, words.data(), words.size());
        return 0;
    }
    WordTransfer transfer(record, path, table);
    return transfer.begin(READ, path, index, words.size()) ? transfer.read(words) : NOT_CONSISTENT;
}

i32 write_pmacro_words_direct(HandleRecord& record, u32 path, u32 index, std::span<const i16> words)
{
    PmacroWordTable table;
    if (i32 missing = find_words(record, path, table)) return missing;
    if (table.words) return kwrite(table.words + 2 * index, words.data(), words.size()) ? 0 : NOT_CONSISTENT;
    WordTransfer transfer(record, path, table);
    return transfer.begin(WRITE, path, index, words.size()) ? transfer.write(words) : NOT_CONSISTENT;
}

u32 pmacro_words_at_once(HandleRecord& record, u32 path)
{
    PmacroWordTable table;
    const bool large = param_bit(record, 9896, 4) && read_pmacro_word_table(record, path, table) == 0 &&
                       table.transfer_area && table.transfer_area < NO_ADDRESS && table.transfer_size == 2;
    return large ? 8192 : 1536;
}

void release_word_transfers(HandleRecord& record)
{
    for (std::atomic<HandleRecord*>& user : users) {
        HandleRecord* holder = &record;
        user.compare_exchange_strong(holder, nullptr);
    }
}

} // namespace kalep
