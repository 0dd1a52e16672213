#include "simulator/memory_card.h"

#include <algorithm>
#include <utility>

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr CncAddress MAILBOX = cnc_address(24, 0x100);
constexpr CncAddress NAME = cnc_address(24, 0x200);
constexpr CncAddress DATA = cnc_address(24, 0x1000);
constexpr u32 SECTOR = 512; // reads whole ones, whatever is wanted

constexpr u16 NO_SUCH_FILE = 14; // as a status
constexpr u16 OPEN = 2, OPEN_TURN = 1, COMMAND_TURN = 0x8000;

} // namespace

void MemoryCard::publish()
{
    constexpr u32 ADDRESSES = 196; // kernel table
    controller_.set<u32>(ADDRESSES, 0, MAILBOX, 0, NAME);
    mailbox() = {.buffer = DATA};
}

CardMailbox& MemoryCard::mailbox() const
{
    return *reinterpret_cast<CardMailbox*>(controller_.memory(MAILBOX, sizeof(CardMailbox)));
}

bool MemoryCard::is_open() const
{
    return mailbox().open_answer & OPEN;
}

void MemoryCard::serve()
{
    CardMailbox& box = mailbox();
    if (silent) return;
    kalep::publish(box.status_answer, watched(box.status_taken));
    kalep::publish(box.open_answer, static_cast<u16>(watched(box.open_request) & (OPEN | OPEN_TURN)));
    const u16 command = watched(box.command);
    if (((command ^ box.command_answer) & COMMAND_TURN) == 0) return;
    posted.push_back(command & ~COMMAND_TURN);
    const bool fails = fault && (failing == 0 || failing == posted.back());
    box.status = fails ? *fault : work_on(posted.back());
    box.result = box.status ? -1 : 0;
    kalep::publish(box.command_answer, static_cast<u16>(command & COMMAND_TURN));
}

// Returns its status.
u16 MemoryCard::work_on(u16 command)
{
    CardMailbox& box = mailbox();
    std::byte* const data = controller_.memory(DATA, SECTOR);
    const auto* const name = reinterpret_cast<const char*>(controller_.memory(NAME, box.name_size));
    const bool by_name = command == card_command::SELECT || command == card_command::REMOVE;
    if (by_name)
        selected_ =
            std::ranges::find(files, std::string(name, box.name_size - 1), &File::name) - files.begin();
    if (command == card_command::REMOVE_NUMBER) selected_ = box.file_number - 1;
    if (command == card_command::LIST_FIRST) selected_ = 0;
    if (command == card_command::LIST_NUMBER) selected_ = box.file_number - 1;
    const bool exists = selected_ < files.size();

    switch (command) {
    case card_command::SELECT:
        return exists ? 0 : NO_SUCH_FILE;
    case card_command::READ: {
        const std::string text = files.at(selected_).text.substr(0, SECTOR);
        std::ranges::copy(std::as_bytes(std::span(text)), data);
        box.last_byte = text.size() - 1;
        return 0;
    }
    case card_command::LIST_FIRST:
    case card_command::LIST_NUMBER: {
        CardFileEntry entry{};
        if (exists) {
            const File& file = files[selected_];
            entry = {.present = 1,
                     .time = __builtin_bswap16(file.time),
                     .date = __builtin_bswap16(file.date),
                     .size = static_cast<u32>(file.text.size())};
            copy_text(file.name, entry.name);
        }
        controller_.write<CardFileEntry>(DATA, entry);
        return 0;
    }
    case card_command::REMOVE:
    case card_command::REMOVE_NUMBER:
        if (!exists) return NO_SUCH_FILE;
        files.erase(files.begin() + selected_);
        return 0;
    default:
        return 0;
    }
}

} // namespace kalep::simulator
