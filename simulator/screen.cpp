#include "simulator/screen.h"

#include <utility>

#include "remote/screen/screen.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

// The way to the screen begins at fixed places.
constexpr CncAddress START = 0x604008, SCREEN = 0x604068;
constexpr u32 STEP = 0x20;

constexpr u32 COLUMNS = 80;

} // namespace

u16 Screen::word(u32 address) const
{
    return controller_.read<u16>(PLACE + address);
}

void Screen::put(u32 address, u16 value)
{
    controller_.write<u16>(PLACE + address, value);
}

DataMailbox& Screen::mailbox() const
{
    return *reinterpret_cast<DataMailbox*>(controller_.memory(PLACE + SCREEN_MAILBOX, sizeof(DataMailbox)));
}

void Screen::furnish()
{
    controller_.write<u32>(START, STEP);
    controller_.write<u32>(SCREEN + STEP, PLACE | 1u << 31); // the top bit says nothing

    const auto put_address = [&](u32 kind, u32 index, u32 address) {
        put(64 * kind + 4 * index, address >> 16);
        put(64 * kind + 4 * index + 2, address);
    };
    for (u32 i = 0; i < 3; ++i) {
        put_address(STATUS_RING, i, RING + 640 * i);
        put_address(kalep::PLANE, i, PLANE + 14848 * i);
        put_address(TEXT_WINDOW, i, WINDOW + 32 * i);
        put_address(DRAWING_WINDOW, i, DRAWING + 5312 * i);
    }
    put_address(TEXT_WINDOW, kalep::LAST_WINDOW, LAST_WINDOW);
    put_address(DRAWING_WINDOW, kalep::LAST_WINDOW, LAST_DRAWING);
    controller_.on(0x104B, [this](const KernelQueueEntry& entry) { return start_or_end(entry); });
}

Answer Screen::start_or_end(const KernelQueueEntry& entry)
{
    constexpr u32 FOR_REMOTE_CLIENT = 2;
    if (entry.arg2 != FOR_REMOTE_CLIENT) return {};
    const bool ran = std::exchange(runs, entry.arg1 != 0);
    if (ran == runs) return {.status = static_cast<u16>(runs ? 5 : 4)};
    if (runs) write(0, 0, "MAIN MENU");
    return {};
}

void Screen::write(u32 column, u32 row, std::string_view text)
{
    u32 cell = PLANE + PLANE_HEAD + 4 * (row * COLUMNS + column);
    for (const char character : text) {
        put(cell, 7); // white
        put(cell + 2, character);
        cell += 4;
    }
    put(PLANE + 2 * row, 1);
}

void Screen::draw(const std::vector<u16>& list)
{
    constexpr u32 RING = DRAWING + DRAWING_RING;
    u32 position = word(RING + 2);
    for (const u16 value : list) {
        put(RING + 4 + position, value);
        position = (position + 2) % drawing_ring_bytes(0);
    }
    put(RING + 2, position);
    put(DRAWING + DRAWING_COMMAND, DRAWS_LISTS);
}

void Screen::post(u8 command, std::string_view text, u16 size)
{
    letters_.push_back({command, std::string(text), size});
}

void Screen::serve()
{
    DataMailbox& box = mailbox();
    if (box.requested && watched(box.acknowledged)) {
        answers.push_back(box.answer);
        if (box.command == WRITE_BLOCK) received.append(reinterpret_cast<const char*>(box.block), box.moved);
        if (!letters_.empty()) letters_.pop_front();
        publish(box.requested, u16{0});
    } else if (!box.requested && !watched(box.acknowledged) && !letters_.empty()) {
        const auto& [command, text, size] = letters_.front();
        box.command = command;
        box.moved = 0;
        if (command == READ_BLOCK || command == WRITE_BLOCK) {
            box.block_size = size ? size : text.size();
            text.copy(reinterpret_cast<char*>(box.block), sizeof box.block);
        } else
            copy_text(text, box.path);
        publish(box.requested, u16{1});
    }
}

} // namespace kalep::simulator
