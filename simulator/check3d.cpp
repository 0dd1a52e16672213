#include "simulator/check3d.h"

#include <algorithm>
#include <cstring>

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

template <typename T>
T& common(const Controller& controller, u32 offset)
{
    return *reinterpret_cast<T*>(controller.memory(cnc_address(COMMON_AREA, offset), sizeof(T)));
}

} // namespace

Check3dHeader& Check3d::header() const
{
    return common<Check3dHeader>(controller_, CHECK3D_HEADER);
}

Check3dEventState& Check3d::event_state() const
{
    return common<Check3dEventState>(controller_, CHECK3D_EVENT_STATE);
}

std::byte* Check3d::slot(u32 place) const
{
    const u32 offset = check3d_slots(header().version) + place * header().slot_bytes;
    return controller_.memory(cnc_address(COMMON_AREA, offset), header().slot_bytes);
}

Check3dEvent& Check3d::event(u32 place) const
{
    return common<Check3dEvent>(controller_, CHECK3D_EVENT_RING + place * sizeof(Check3dEvent));
}

void Check3d::furnish()
{
    const auto begin = [this](const KernelQueueEntry&) {
        start();
        return Answer{};
    };
    controller_.on(0x216C, begin);
    controller_.on(0x21F3, begin);
    controller_.on(0x216D, [this](const KernelQueueEntry&) {
        runs_ = false;
        return Answer{};
    });
}

void Check3d::start()
{
    const u32 used = paths * sizeof(Check3dPath) + axes.size() * sizeof(Check3dEntry);
    header() = {version, level, slots, used + gap, paths, static_cast<i16>(axes.size())};
    event_state() = {};
    events_end_ = all_events_ = 0;
    checked_at_ = platform::ticks();
    runs_ = true;
}

void Check3d::serve()
{
    const u32 cycles = (platform::ticks() - checked_at_) / CYCLE;
    checked_at_ += cycles * CYCLE;
    if (runs_ && !pauses) run(cycles);
}

void Check3d::run(u32 cycles)
{
    for (; cycles > 0; --cycles) {
        for (u32 i = 0; i < events; ++i) add_event();
        add_slot();
    }
}

void Check3d::add_event()
{
    // The library can't tell a full ring from an empty one, unless it has read nothing of it yet.
    const u32 read = watched(event_state().read);
    const u32 unread = events_end_ - read + (events_end_ < read ? CHECK3D_EVENTS : 0);
    if (unread + (read > 0) >= CHECK3D_EVENTS) publish(event_state().lost, 1u);

    events_end_ %= CHECK3D_EVENTS;
    Check3dEvent& next = event(events_end_++);
    next.path = all_events_++ % paths;
    std::ranges::fill(next.words, all_events_);
}

void Check3d::add_slot()
{
    const u32 last = 0xFFFFFFFF / slots * slots, written = header().counters.written;
    const u32 number = written == last ? 1 : written + 1;
    std::byte* to = slot((number - 1) % slots);
    const auto append = [&](const auto& record) {
        std::memcpy(to, &record, sizeof record);
        to += sizeof record;
    };
    for (i16 path = 0; path < paths; ++path) {
        Check3dPath record;
        std::ranges::fill(record.words, number);
        if (path == 0) record.words[CHECK3D_EVENTS_END] = events_end_;
        append(record);
    }
    for (const auto& [path, axis] : axes)
        append(Check3dEntry{path,
                            axis,
                            {.word1 = static_cast<u16>(path),
                             .word2 = static_cast<u16>(axis),
                             .word3 = number,
                             .word7 = number}});
    publish(header().counters.written, number);
}

} // namespace kalep::simulator
