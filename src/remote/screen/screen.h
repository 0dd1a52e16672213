// The mirror of the controller's screen: what remote clients have been told of it. A client keeps a copy of
// the screen's memory. The library reads what the controller's screen program changes, and tells it in
// records that say what to write where (collect.h); what the client writes goes back into the screen.
#pragma once

#include <mutex>

#include "core/link/views.h"
#include "remote/screen/memory.h"

namespace kalep
{

// What the screen consists of. Its memory begins with a table of addresses for each of these.
enum ScreenObject : u8 { STATUS_RING, PLANE, TEXT_WINDOW, DRAWING_WINDOW, SCREEN_OBJECTS };

// Places in the screen.
enum : u32 {
    SCREEN_REGISTERS = 288,
    CONTROLLER_MODE = 290,
    SCREEN_MODE = 292,
    SUB_MODE = 298,
    CONTROLLER_TEXT_SIZE = 300,
    TEXT_SIZE = 302,
    CLIENT_FLAGS = 346,
    CLIENT_CHOICE = 348,
    SESSION_COUNTER = 350,
    WINDOW_IN_TURN = 352, // of each pair, 4 bytes apart
    OTHER_REGISTER = 360, // is mirrored like the first ones
    CONTROL_WORDS = 0x10100,
    CONTROLLER_STATUS = 0x10110,
    CLIENT_STATUS = 0x10112,
    KEY_FLAG = 0x10410,
    KEY_CODES = 0x10412,
    SCREEN_MAILBOX = 0x11000,
};
// Places in a text window.
enum : u32 { WINDOW_STATUS = 2, WINDOW_COLUMNS = 24, WINDOW_ROWS = 26 };
// Places in a plane.
enum : u32 { PLANE_HEAD = 4864, PLANE_MARKS = 14464, PLANE_MARKS2 = 14592, PLANE_OPERATION = 14624 };
// Places in a drawing window.
enum : u32 {
    LIST_MARKER = 4,
    DRAWING_COMMAND = 16,
    DRAWING_ACTIVITY = 22,
    LIST_WORD = 124,
    DRAWING_FIELDS = 128, // or the ring of the last window
    DRAWING_RING = 1216,
};
// Places in a status ring.
enum : u32 { SECOND_RING = 288, RING_HEADS = 576, RING_ACTIVITY = 580 };
inline constexpr u32 STATUS_RING_BYTES = 256;

// What the controller says of a window. 0 and 0xFFFF: nothing new.
enum WindowStatus : u16 { WINDOW_CLOSES = 1, WINDOW_OPENS = 2, WINDOW_OPENS_AS_IT_IS = 5 };
// Commands of a drawing window whose ring is read.
enum DrawingCommand : u16 { DRAWS_LISTS = 46, ENDS_LISTS = 47 };

inline constexpr u32 LAST_WINDOW = 12; // every mode has it beside the others
constexpr u32 drawing_ring(u32 window)
{
    return window == LAST_WINDOW ? DRAWING_FIELDS : DRAWING_RING;
}
constexpr u32 drawing_ring_bytes(u32 window)
{
    return window == LAST_WINDOW ? 896 : 4048;
}
inline constexpr u32 MOST_COLUMNS = 80, MOST_ROWS = 30, CELL_BYTES = 4;
inline constexpr u32 TEXT_SCAN_TIME = 32; // milliseconds, from the start of a scan to the next one

constexpr bool is_graphic(u16 mode)
{
    return mode == 1 || mode == 4;
}
constexpr bool has_pairs(u16 mode) // of drawing windows, which take turns
{
    return mode == 2;
}

struct ScreenMirror {
    CncAddress place; // 0: no client has found it yet
    u32 simulator;    // to which it belongs
    ScreenMemory memory;

    u16 sessions; // raised when the controller's screen session starts, lowered when it ends
    bool session_runs;

    u16 mode, text_size;
    u32 objects[SCREEN_OBJECTS][16];   // their addresses; 0: there is none
    u16 enabled;                       // windows, by their bits
    u16 registers[16], other_register; // as the client knows them
    u16 client_flags, client_choice;   // as it wants them
    u32 turn;                          // which object is looked at next (collect.cpp)
    bool all_rows;                     // are compared, not only those that are marked

    u16 window_status[LAST_WINDOW + 1]; // told to the client, until it has taken note
    struct TextScan {
        u32 began; // ticks
        u32 next_row;
        u32 uncertain_rows; // by their bits: the client may have carried out an operation on them
        std::byte cells[MOST_ROWS * MOST_COLUMNS * CELL_BYTES];
    } text[3];
    struct DrawingWindow {
        u16 client_status; // not 0: the client wants nothing new
        u16 client_read;   // how far it has read its copy of the ring
        u16 activity;
        bool lists_run; // the window is drawn by the commands in its ring
        bool as_it_is;  // the client reads the ring itself
    } drawing[LAST_WINDOW + 1];
    bool second_in_turn[2]; // of the pairs
    struct StatusRing {
        u16 told[2]; // how far the rings have been
        u16 heads[2];
        u16 activity;
    } rings[3];

    u32 count(ScreenObject kind) const; // without the last window
    // Calls action(index, address) for all objects of a kind that there are.
    template <typename Action>
    void each(ScreenObject kind, Action action) const
    {
        for (u32 i = 0; i < count(kind); ++i)
            if (objects[kind][i]) action(i, objects[kind][i]);
        if (kind >= TEXT_WINDOW && objects[kind][LAST_WINDOW])
            action(LAST_WINDOW, objects[kind][LAST_WINDOW]);
    }
    // The drawing windows that belong to a text window.
    template <typename Action>
    void each_drawing_window_of(u32 window, Action action) const
    {
        const bool pair = has_pairs(mode) && window != LAST_WINDOW;
        for (u32 i = pair ? 2 * window : window, end = i + 1 + pair; i < end; ++i)
            if (objects[DRAWING_WINDOW][i]) action(i, objects[DRAWING_WINDOW][i]);
    }
    void enable(u32 window, bool on) { enabled = (enabled & ~(1u << window)) | on << window; }
    bool is_enabled(u32 window) const { return enabled >> window & 1; }
};

// The process has one screen, whichever sessions use it. Don't wait for the controller while you hold it.
class LockedScreen
{
public:
    LockedScreen();

    explicit operator bool() const { return screen_.memory.start != nullptr; }
    ScreenMirror& operator*() const { return screen_; }
    ScreenMirror* operator->() const { return &screen_; }

private:
    std::lock_guard<std::recursive_mutex> lock_;
    ScreenMirror& screen_;
};

bool find_screen(ScreenMirror& screen); // begins anew; false when the controller shares none

void set_screen_mode(ScreenMirror& screen, u16 mode);
void write_screen_word(ScreenMirror& screen, u32 address, u16 value); // its registers have effects
void write_for_client(ScreenMirror& screen, u32 address, u16 value);
void begin_window(ScreenMirror& screen, u32 window, u16 status); // the controller has opened it anew
void prepare_full_picture(ScreenMirror& screen);

} // namespace kalep
