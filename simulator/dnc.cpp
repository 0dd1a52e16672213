#include "simulator/dnc.h"

#include <algorithm>

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr CncAddress common(u32 offset)
{
    return cnc_address(COMMON_AREA, offset);
}

// Places in the common memory. The first ones belong to the interface, the others are free to choose.
constexpr CncAddress TASK_DIRECTORY_OFFSET = common(12);
constexpr CncAddress TABLE_ENTRIES = common(0x4C), TABLE_OFFSET = common(0x50);
constexpr u32 TASK = 1 * 512 + 6 * 32; // in the task directory
constexpr u32 TABLE = 0x30000, HEADER = 0x30100, INDICES = 0x30200, SLOT_TABLE = 0x30300, TEXT = 0x31000;
constexpr u16 COPY_AREA = 24;
constexpr u32 COPY = 0x8000; // of the write index

} // namespace

void Dnc::publish()
{
    controller_.write<u16>(TABLE_ENTRIES, 2);
    controller_.write<u32>(TABLE_OFFSET, TABLE);
    controller_.write<u32>(common(TABLE), 0, 0, 1, HEADER); // the second entry is that of the ring
    const CncAddress task = common(controller_.read<u32>(TASK_DIRECTORY_OFFSET) + TASK);
    controller_.write<u16>(task, SLOTS);
    controller_.write<u32>(task + 4, SLOT_TABLE);
    controller_.write<u16>(task + 8, SLOT_SIZE);
    controller_.write<u16>(task + 18, COPY_AREA / 4);
    controller_.write<u32>(task + 20, COPY);
    controller_.write<u32>(task + 28, INDICES);
    for (u32 slot = 0; slot < SLOTS; ++slot)
        controller_.write<u32>(common(SLOT_TABLE + 8 * slot), 0, TEXT + SLOT_SIZE * slot);
    header() = {};
    indices() = {};
    text.clear();
}

DncHeader& Dnc::header() const
{
    return *reinterpret_cast<DncHeader*>(controller_.memory(common(HEADER), sizeof(DncHeader)));
}

DncIndices& Dnc::indices() const
{
    return *reinterpret_cast<DncIndices*>(controller_.memory(common(INDICES), sizeof(DncIndices)));
}

u16 Dnc::write_index_copy() const
{
    return controller_.read<u16>(cnc_address(COPY_AREA, COPY));
}

void Dnc::wait_for(std::string_view program)
{
    indices() = {};
    text.clear();
    copy_text(program, header().program);
    header().abort_state = 0;
    header().state = DNC_WAITS;
}

void Dnc::abort()
{
    header().abort_state = -1;
}

void Dnc::serve()
{
    const i16 state = watched(header().state); // first: its end comes behind the last text
    auto& [read, write] = indices();
    if (read != watched(write)) {
        const auto slot = controller_.read<DncSlot>(common(SLOT_TABLE + sizeof(DncSlot) * read));
        text.append(reinterpret_cast<const char*>(controller_.memory(common(slot.text), slot.bytes)),
                    slot.bytes);
        kalep::publish(read, static_cast<u16>((read + 1) % SLOTS));
    } else if (state != DNC_WAITS && state != DNC_ENDED) {
        end_code = state;
        header().state = DNC_ENDED;
    }
}

} // namespace kalep::simulator
