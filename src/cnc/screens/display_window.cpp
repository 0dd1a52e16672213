// The window of the program that shows the controller's screens. It publishes what others need to know in
// shared memory, and so does the program in which it may be docked.
#include <cstring>

#include <kalep/screens.h>

#include "cnc/screens/current_screen.h"
#include "core/handle/frame.h"
#include "core/link/channels.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

platform::SharedMemory open_published(const HandleRecord& record, const char* name)
{
    return platform::SharedMemory::open(name + std::to_string(record.node), platform::Access::read);
}

std::optional<u32> published_window(const HandleRecord& record, const char* name)
{
    const auto published = open_published(record, name);
    u32 window;
    if (published.size() < sizeof window) return {};
    std::memcpy(&window, published.data(), sizeof window);
    return window;
}

// ---- Finding it --------------------------------------------------------------------------------------

struct DisplayWindow {
    u32 window;
    i16 last_message; // that it takes: 1 or 2
    bool at_once;     // it was there already
};

enum class DockFirst : bool { no, yes };

i16 find_display_window(const HandleRecord& record, u32 milliseconds, DockFirst dock_first,
                        DisplayWindow& found)
{
    constexpr const char* DOCK = "ZAVOR Pgdock Control Service HWND - Node ";
    constexpr const char* FRAME = "Zavor Visorel Display Function HWND - Node ";
    constexpr const char* DISPLAY = "Zavor Visorel Display Function - Node ";
    constexpr u32 PAUSE = 32;

    const u32 started = platform::ticks();
    const auto is_there = [&](std::optional<u32> window, i16 last_message) {
        if (window) found = {*window, last_message, found.at_once};
        return window.has_value();
    };
    const bool docked =
        dock_first == DockFirst::yes && platform::desktop->find("AfxZavorPgDockCtrlClass") != 0;
    found.at_once = true;
    if (docked && is_there(published_window(record, DOCK), 2)) return RC_OK;
    for (;; found.at_once = false) {
        const u32 waited = platform::ticks() - started;
        const auto frame = published_window(record, FRAME);
        if (!docked && is_there(frame, 2)) return RC_OK;
        if (is_there(published_window(record, DISPLAY), 1)) {
            const bool has_frame_now = !frame && published_window(record, FRAME);
            if (has_frame_now) found.last_message = 2;
            return RC_OK;
        }
        if (waited >= milliseconds) return RC_NOT_AVAILABLE;
        platform::sleep(PAUSE);
        if (i16 gone = if_simulator_lives(record, RC_OK)) return gone;
    }
}

i16 tell_window(u32 window, u32 message, u32 first, u32 second = 0)
{
    constexpr u32 PATIENCE = 5000;
    const auto answer = platform::desktop->send(window, message, first, second, PATIENCE);
    return answer == 0u ? RC_OK : RC_NOT_AVAILABLE;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_vdfstatchg(u16 handle, i16 mode, i16 screen, i32 show, u32 seconds)
{
    constexpr u32 CLOSE = 0x0010, CHANGE_STATE = 0x80C8;
    constexpr u32 START_UP = 500; // milliseconds until a new window can be shown
    return framed(handle, {}, [=](HandleRecord& record) -> i16 {
        const u32 patience = std::min<std::uint64_t>(std::uint64_t{1000} * seconds, 0xFFFFFFFF);
        DisplayWindow display;
        if (i16 missing = find_display_window(record, patience, DockFirst::no, display)) return missing;
        switch (mode) {
        case DISPLAY_CLOSE:
            return tell_window(display.window, CLOSE, 0);
        case DISPLAY_SHOW: {
            if (!display.at_once) platform::sleep(START_UP);
            const i16 result = set_current_screen(record, screen);
            platform::desktop->show(display.window, show);
            return result;
        }
        case DISPLAY_STATE:
            return tell_window(display.window, CHANGE_STATE, show);
        default:
            return RC_ATTRIBUTE;
        }
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_vdfmnghwnd(u16 handle, i16 mode, u32 word, u32 value)
{
    constexpr u32 PATIENCE = 3000, FIRST_MESSAGE = 0x8064, HIGHEST_VALUE = 16383;
    return framed(handle, {}, [=](HandleRecord& record) -> i16 {
        const DockFirst dock_first{mode != 0};
        DisplayWindow display;
        if (i16 missing = find_display_window(record, PATIENCE, dock_first, display)) return missing;
        if (mode < 0 || mode > display.last_message) return RC_ATTRIBUTE;
        if (value > HIGHEST_VALUE) return RC_NUMBER;
        return tell_window(display.window, FIRST_MESSAGE + mode, word, value);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getprntname(u16 handle, char* name)
{
    constexpr u32 ROOM = 260;
    return framed(handle, {name}, [=](HandleRecord& record) -> i16 {
        const auto published = open_published(record, "File Name for BPRNT/DPRNT - node ");
        if (!published) return RC_NOT_AVAILABLE;
        const char* const text = reinterpret_cast<const char*>(published.data());
        const std::string_view shown(text, strnlen(text, std::min(published.size(), ROOM - 1)));
        name[shown.copy(name, ROOM - 1)] = '\0';
        return RC_OK;
    });
}
