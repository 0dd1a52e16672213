#include "cnc/programs/files/from_window.h"

#include <algorithm>
#include <utility>

#include "core/link/gateway.h"
#include "core/link/symbols.h"
#include "core/tables/file_tables.h"

namespace kalep
{

namespace
{

// ---- Where it is -------------------------------------------------------------------------------------

i16 find_window(HandleRecord& record, FromFile& file)
{
    u32 block_size = 16384;
    if (read_from_mgmt_address(record, 0, file.window) == 0) {
        if (read_from_mgmt_address(record, 1, file.data) != 0) return RC_SYSTEM;
    } else {
        // Older controllers lead there step by step.
        constexpr CncAddress START = 0x604008, LISTS = 0x604014;
        block_size = 512;
        const CncAddress list = kread_direct<u32>(kread_direct<u32>(START) + LISTS);
        const u8 place = list ? kread_direct<u8>(list) : 0;
        const CncAddress entry = place ? kread_direct<u32>(list + 4 * place + 4) : 0;
        file.window = entry ? kread_direct<u32>(entry + 4) : 0;
        if (!file.window) return RC_NOT_AVAILABLE;
        file.data = kread_direct<u32>(file.window + offsetof(FromWindow, data));
        if (!file.data) return RC_NOT_AVAILABLE;
    }
    if (!view_address(file.window, sizeof(FromWindow))) return RC_NOT_AVAILABLE;
    FromWindow& window = from_window(file);
    publish(window.block_size, block_size);
    file.block_size = watched(window.block_size);
    const bool has_data = view_address(file.data, file.block_size);
    return file.block_size && has_data ? RC_OK : RC_NOT_AVAILABLE;
}

// ---- The handshake -----------------------------------------------------------------------------------

constexpr u32 SHORT = 128, LONG = 1024, COMMAND = 600'000; // milliseconds

template <typename Answered>
i16 wait_for_window(HandleRecord& record, u32 milliseconds, i16 in_vain, Answered answered)
{
    const i16 result = wait_for_answer(Patience::up_to(record, milliseconds), answered);
    return if_simulator_lives(record, result == RC_TIMEOUT ? in_vain : result);
}

// Asks for the window to be opened or closed.
i16 turn(HandleRecord& record, FromWindow& window, u8 open)
{
    const auto answered = [&] {
        return ((watched(window.open_answer) ^ window.open_request) & FromWindow::TURN) == 0;
    };
    if (i16 busy =
            wait_for_window(record, open ? SHORT : LONG, open ? RC_NOT_AVAILABLE : RC_SYSTEM, answered))
        return busy;
    if (open) {
        window.command = 0;
        window.code = 0;
    } else {
        const auto done = [&] { return watched(window.answer) == window.command; };
        if (i16 busy = wait_for_window(record, LONG, RC_SYSTEM, done)) return busy;
        window.status = 0;
    }
    const u8 turned = ~window.open_request & FromWindow::TURN;
    publish(window.open_request, static_cast<u8>(turned | open));
    const i16 late = wait_for_window(record, SHORT, RC_NOT_AVAILABLE, answered);
    if (late == RC_NOT_AVAILABLE) window.open_request = window.open_answer = 0;
    return late;
}

bool is_open(const FromWindow& window)
{
    return (window.open_answer & FromWindow::OPEN) != 0;
}

// ---- What the controller answers ---------------------------------------------------------------------

struct Refusal {
    u32 status;
    u16 detail;
    i16 result;
};
constexpr Refusal READ_REFUSALS[] = {
    {2, 9, RC_DATA}, {4, 9, RC_DATA}, {5, 5, RC_DATA}, {8, 0, RC_PROTECTED}, {6, 0, RC_OK}};
constexpr Refusal REMOVE_REFUSALS[] = {{3, 3, RC_DATA}, {5, 5, RC_DATA}};
constexpr Refusal WRITE_REFUSALS[] = {{1, 1, RC_DATA}, {4, 1, RC_DATA}, {7, 6, RC_DATA}, {6, 0, RC_OK}};

std::span<const Refusal> refusals_of(FromCommand command)
{
    switch (command) {
    case FromCommand::read:
    case FromCommand::read_other_form:
    case FromCommand::read_backup:
        return READ_REFUSALS;
    case FromCommand::remove:
        return REMOVE_REFUSALS;
    default:
        return WRITE_REFUSALS;
    }
}

} // namespace

FromWindow& from_window(const FromFile& file)
{
    return *reinterpret_cast<FromWindow*>(view_address(file.window, sizeof(FromWindow)));
}

std::byte* from_data(const FromFile& file)
{
    return view_address(file.data, file.block_size);
}

void name_from_file(const FromFile& file, Text name)
{
    copy_text(name, from_window(file).name);
}

i16 open_from_window(HandleRecord& record, FromFile& file)
{
    if (i16 missing = find_window(record, file)) return missing;
    if (i16 taken = lock_channel(record, FROM_LOCK, record.lock_wait))
        return taken == RC_BUSY ? i16{RC_REJECTED} : taken;
    FromWindow& window = from_window(file);
    i16 failed = turn(record, window, FromWindow::OPEN);
    if (failed == RC_OK && !is_open(window)) failed = RC_REJECTED;
    if (failed) unlock_channel(record, FROM_LOCK);
    return failed;
}

i16 close_from_window(HandleRecord& record, FromFile& file)
{
    if (std::exchange(file.closed, true)) return RC_OK;
    FromWindow& window = from_window(file);
    const i16 failed = turn(record, window, 0);
    return failed == RC_OK && is_open(window) ? i16{RC_SYSTEM} : failed;
}

void leave_from_window(HandleRecord& record, FromFile& file)
{
    // When the thread that opened it has ended, the window may be somebody else's by now.
    if (!file.closed && lock_channel(record, FROM_LOCK, false) == RC_OK) close_from_window(record, file);
    unlock_channel(record, FROM_LOCK);
    file = {};
}

i16 ask_from_window(HandleRecord& record, FromFile& file, FromCommand command, u32 offset)
{
    if (file.closed) return file.failure ? file.failure : i16{RC_SYSTEM};
    FromWindow& window = from_window(file);
    const auto done = [&] { return watched(window.answer) == window.command; };
    i16 result = wait_for_window(record, COMMAND, RC_SYSTEM, done);
    if (result == RC_OK) {
        window.blocks = file.blocks;
        window.block_size = file.block_size;
        window.zero = 0;
        window.one = 1;
        window.status = 0;
        window.offset = offset;
        window.code = static_cast<u32>(command);
        publish(window.command, static_cast<u8>(window.command + 1));
        result = wait_for_window(record, COMMAND, RC_SYSTEM, done);
    }
    if (result == RC_OK) {
        const std::span known = refusals_of(command);
        const auto refusal = std::ranges::find(known, window.status, &Refusal::status);
        if (window.status == 0) return RC_OK;
        if (refusal == known.end())
            result = RC_SYSTEM;
        else if (refusal->result == RC_OK)
            return RC_OK;
        else
            result = refusal->detail ? refuse(record, refusal->result, refusal->detail) : refusal->result;
    }
    file.failure = result;
    close_from_window(record, file);
    return result;
}

} // namespace kalep
