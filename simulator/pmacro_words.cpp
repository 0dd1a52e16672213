#include "simulator/pmacro_words.h"

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 TABLE = 168;
constexpr CncAddress AREA = cnc_address(12, 0x80000); // in memory that nobody uses otherwise
constexpr u32 RING = 2048;
constexpr u32 AT_ONCE = 700;

} // namespace

WordTransferArea& PmacroWords::area() const
{
    constexpr u32 BYTES = offsetof(WordTransferArea, ring) + RING * sizeof(i16);
    return *reinterpret_cast<WordTransferArea*>(controller_.memory(AREA, BYTES));
}

void PmacroWords::publish(u32 count)
{
    values.assign(count, 0);
    area().control = WordTransferArea::IDLE;
    controller_.set<u32>(TABLE, 4, AREA, 0, 0, count);
    controller_.set<u8>(TABLE, 22, 1, 1); // from #20000 on; the smaller ring
}

void PmacroWords::serve()
{
    if (values.empty()) return;
    WordTransferArea& area = this->area();
    // The counts of the next transfer are 0 before the control word tells that it begins.
    const u32 taken = watched(area.taken), put = watched(area.put);
    const u32 control = watched(area.control);
    if (control == WordTransferArea::IDLE) {
        done_ = count_ = 0;
        return;
    }
    const bool reads = control == WordTransferArea::READ;
    if (done_ == count_) {
        if ((reads ? put : taken) > 0) return; // the library has not ended it yet
        first_ = area.first;
        count_ = area.last - first_ + 1;
        done_ = 0;
    }
    const u32 end = std::min(count_, reads ? watched(area.taken) + RING - 1 : watched(area.put));
    for (u32 i = 0; i < AT_ONCE && done_ < end; ++i, ++done_) {
        i16 &word = area.ring[done_ % RING], &value = values.at(first_ + done_);
        (reads ? word : value) = reads ? value : word;
    }
    kalep::publish(reads ? area.put : area.taken, done_);
}

} // namespace kalep::simulator
