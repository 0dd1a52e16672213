#include "simulator/from.h"

#include <algorithm>

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 DIRECTORY = 159, MANAGEMENT = 180; // symbols
constexpr CncAddress WINDOW = cnc_address(20, 0x100), DATA = cnc_address(20, 0x1000);
constexpr u32 ENTRIES = 0x100, ENTRY_BYTES = 20; // in the table of the first one
constexpr u32 BLOCK = 0x20000;

} // namespace

FromWindow& From::window() const
{
    return *reinterpret_cast<FromWindow*>(controller_.memory(WINDOW, sizeof(FromWindow)));
}

bool From::is_open() const
{
    return (window().open_answer & FromWindow::OPEN) != 0;
}

void From::publish()
{
    controller_.set<u32>(MANAGEMENT, 4, WINDOW);
    controller_.set<u32>(MANAGEMENT, 12, DATA);
    controller_.set<u32>(DIRECTORY, 4, controller_.table(DIRECTORY, ENTRIES), files.size(), files.size());
    controller_.set<u16>(DIRECTORY, 16, ENTRY_BYTES, 0, 2, 4, 6, 7, 8, 16);
    for (u32 i = 0; i < files.size(); ++i) {
        const u32 place = ENTRIES + i * ENTRY_BYTES;
        controller_.set<u16>(DIRECTORY, place + 4, files[i].data.size() / BLOCK);
        controller_.set<u8>(DIRECTORY, place + 6, !files[i].name.empty(), files[i].is_protected ? 1 : 2);
        std::string name = files[i].name;
        name.resize(8);
        controller_.set_text(DIRECTORY, place + 8, name);
    }
    window() = {};
    exists_ = true;
}

void From::serve()
{
    if (!exists_ || silent) return;
    FromWindow& window = this->window();
    if ((watched(window.open_request) ^ window.open_answer) & FromWindow::TURN) {
        kalep::publish(window.answer, window.command);
        kalep::publish(window.open_answer, window.open_request); // as it was asked for
        written_.clear();
    }
    if (!is_open() || watched(window.command) == window.answer) return;
    posted.push_back(window.code);
    window.status = status.value_or(0) ? *status : work_on(window.code);
    kalep::publish(window.answer, window.command);
}

u32 From::work_on(u32 command)
{
    const FromWindow& window = this->window();
    char* const data = reinterpret_cast<char*>(controller_.memory(DATA, window.block_size));
    const auto file = std::ranges::find(files, std::string(Text(window.name)), &File::name);
    switch (static_cast<FromCommand>(command)) {
    case FromCommand::read:
    case FromCommand::read_other_form:
    case FromCommand::read_backup:
        if (file == files.end()) return 5;
        file->data.copy(data, window.block_size, window.offset);
        return 0;
    case FromCommand::remove:
        if (file == files.end()) return 5;
        files.erase(file);
        return 0;
    case FromCommand::write:
    case FromCommand::write_other_form:
        written_.append(data, window.block_size);
        return 0;
    default:
        written_.append(data, window.block_size);
        files.push_back({std::string(Text(written_.substr(0, 8).c_str())), written_});
        return 0;
    }
}

} // namespace kalep::simulator
