#include "core/handle/word_transfer.h"

#include "core/handle/param_readers.h"
#include "core/link/ask.h"
#include "core/link/channels.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr CncAddress NO_ADDRESS = 0x84000000; // from here on

class WordTransfer
{
    using Area = WordTransferArea;

public:
    WordTransfer(HandleRecord& record, const PmacroWordTable& table)
        : record_(record), channel_(record, MEMORY_LANE, WORD_TRANSFERS, true),
          size_(table.transfer_size == 2 ? 8192 : 2048),
          area_(reinterpret_cast<Area*>(
              view_address(table.transfer_area, offsetof(Area, ring) + sizeof(i16) * size_)))
    {
    }
    ~WordTransfer()
    {
        if (begun_) publish(area_->control, u32{Area::IDLE});
    }
    WordTransfer(const WordTransfer&) = delete;

    i16 begin(u32 direction, u32 path, u32 index, u32 count)
    {
        if (i16 failed = if_simulator_lives(record_, channel_.result())) return failed;
        if (!area_) return RC_SYSTEM;
        if (i16 failed = await_idle()) return failed;
        if (watched(area_->taken) != area_->last - area_->first + 1)
            if (i16 failed = let_kernel_forget()) return failed;
        area_->path = path;
        area_->first = index;
        area_->last = index + count - 1;
        area_->taken = area_->put = area_->unused = 0;
        publish(area_->control, direction);
        begun_ = true;
        return RC_OK;
    }

    i16 read(std::span<i16> words)
    {
        const u32 count = words.size();
        for (u32 taken = 0; taken < count;) {
            u32 ready = 0;
            if (i16 failed = wait([&] { return (ready = (watched(area_->put) - taken) % size_) > 0; }))
                return failed;
            for (ready = std::min(ready, count - taken); ready > 0; --ready, ++taken)
                words[taken] = ring()[taken % size_];
            publish(area_->taken, taken);
        }
        return RC_OK;
    }

    i16 write(std::span<const i16> words)
    {
        const u32 count = words.size();
        for (u32 put = 0; put < count;) {
            u32 room = 0;
            if (i16 failed =
                    wait([&] { return (room = size_ - 1 - (put - watched(area_->taken)) % size_) > 0; }))
                return failed;
            for (room = std::min(room, count - put); room > 0; --room, ++put)
                ring()[put % size_] = words[put];
            publish(area_->put, put);
        }
        return wait([&] { return watched(area_->taken) == count; });
    }

private:
    i16* ring() const { return area_->ring; }

    // Programs that were killed leave the area as it was, and older versions of this library use it without
    // the channel.
    i16 await_idle()
    {
        constexpr u32 LONGEST_PAUSE = 4000; // of a transfer, in milliseconds
        while (watched(area_->control) != Area::IDLE) {
            const u32 taken = watched(area_->taken), put = watched(area_->put);
            const i16 still = wait_for_answer(Patience::up_to(record_, LONGEST_PAUSE), [&] {
                return watched(area_->control) == Area::IDLE || watched(area_->taken) != taken ||
                       watched(area_->put) != put;
            });
            if (still == RC_TIMEOUT)
                publish(area_->control, u32{Area::IDLE});
            else if (still != RC_OK)
                return still;
        }
        return RC_OK;
    }

    // The last transfer broke off, or there was none yet. The kernel would go on with it in the next one,
    // unless it has seen the area idle.
    i16 let_kernel_forget()
    {
        const Reply alive = ask(record_, {.command = 0x1128}); // no stream ever keeps this question's queue
        if (alive.is_unanswered()) return alive;
        platform::sleep(100);
        return if_simulator_lives(record_, RC_OK);
    }

    // 4000 idle looks, a millisecond or more apart, are too many for one transfer. They are counted, as a PC
    // that stood still is no reason to end it.
    template <typename Ready>
    i16 wait(Ready ready)
    {
        bool stalled = false;
        const auto done = [&] { return ready() || (stalled = idle_++ > 4000); };
        if (i16 in_vain = try_until(Patience::endless(record_), done)) return in_vain;
        return stalled ? RC_SYSTEM : RC_OK;
    }

    HandleRecord& record_;
    Channel channel_;
    u32 size_; // words of the ring
    Area* area_;
    bool begun_ = false;
    u32 idle_ = 0;
};

i16 find_words(HandleRecord& record, u32 path, PmacroWordTable& table)
{
    if (i32 missing = read_pmacro_word_table(record, path, table))
        return missing == TABLE_ABSENT ? RC_NOT_AVAILABLE : RC_SYSTEM;
    u8 through_area;
    if (read_param_bit(record, 9896, 1 << 4, through_area) != RC_OK || table.words >= NO_ADDRESS)
        return RC_NOT_AVAILABLE;
    if (table.words) return RC_OK;
    if (!through_area) return RC_SYSTEM;
    if (table.transfer_size < 1 || table.transfer_size > 2 || table.transfer_area >= NO_ADDRESS)
        return RC_NOT_AVAILABLE;
    return table.transfer_area ? RC_OK : RC_SYSTEM;
}

} // namespace

i16 read_pmacro_words_direct(HandleRecord& record, u32 path, u32 index, std::span<i16> words)
{
    PmacroWordTable table;
    if (i16 missing = find_words(record, path, table)) return missing;
    if (table.words) {
        kread(record, table.words + 2 * index, words.data(), words.size());
        return RC_OK;
    }
    WordTransfer transfer(record, table);
    const i16 failed = transfer.begin(WordTransferArea::READ, path, index, words.size());
    return failed ? failed : transfer.read(words);
}

i16 write_pmacro_words_direct(HandleRecord& record, u32 path, u32 index, std::span<const i16> words)
{
    PmacroWordTable table;
    if (i16 missing = find_words(record, path, table)) return missing;
    if (table.words) return kwrite(table.words + 2 * index, words.data(), words.size()) ? RC_OK : RC_SYSTEM;
    WordTransfer transfer(record, table);
    const i16 failed = transfer.begin(WordTransferArea::WRITE, path, index, words.size());
    return failed ? failed : transfer.write(words);
}

u32 pmacro_words_at_once(HandleRecord& record, u32 path)
{
    PmacroWordTable table;
    const bool large = param_bit(record, 9896, 4) && read_pmacro_word_table(record, path, table) == 0 &&
                       table.transfer_area && table.transfer_area < NO_ADDRESS && table.transfer_size == 2;
    return large ? 8192 : 1536;
}

} // namespace kalep
