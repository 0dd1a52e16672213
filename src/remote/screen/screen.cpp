#include "remote/screen/screen.h"

#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constinit Permanent<std::recursive_mutex> mutex;
constinit ScreenMirror the_screen{};

std::byte* screen_at(CncAddress place) // null: there is none
{
    return place ? view_address(place, ScreenMemory::SIZE) : nullptr;
}

// ---- Modes -------------------------------------------------------------------------------------------

// Where the objects of a kind lie, unless the controller says otherwise.
struct Row {
    u16 count;
    u32 first, distance;
};
using Layout = Row[SCREEN_OBJECTS];
constexpr Layout GRAPHIC = {{}, {}, {12, 512, 32}, {12, 1024, 5312}};
constexpr Layout PAIRS = {{2, 62464, 640}, {2, 32256, 14848}, {2, 512, 32}, {4, 1024, 5312}};
constexpr Layout TEXT = {{3, 62464, 640}, {3, 17408, 14848}, {3, 512, 32}, {3, 1024, 5312}};

constexpr const Layout& layout_of(u16 mode)
{
    return is_graphic(mode) ? GRAPHIC : has_pairs(mode) ? PAIRS : TEXT;
}

constexpr u32 bytes_of(u32 kind, u32 index)
{
    constexpr u32 BYTES[SCREEN_OBJECTS] = {640, 14848, 32, 5312}, LAST_DRAWING_WINDOW = 1028;
    return kind == DRAWING_WINDOW && index == LAST_WINDOW ? LAST_DRAWING_WINDOW : BYTES[kind];
}

constexpr u32 table_place(u32 kind, u32 index)
{
    return 64 * kind + 4 * index;
}

struct Size {
    u16 columns, rows;
};
Size size_of(u16 mode, u16 sub_mode, bool small_text)
{
    constexpr Size GRAPHIC_SIZES[] = {{640, 480}, {800, 600}, {1024, 768}};
    constexpr Size TEXT_SIZES[] = {{}, {100, 37}, {128, 48}};
    const u16 sub = sub_mode < std::size(GRAPHIC_SIZES) ? sub_mode : 0;
    if (mode == 1) return GRAPHIC_SIZES[0];
    if (mode == 4) return GRAPHIC_SIZES[sub];
    if (mode == 3 && sub) return TEXT_SIZES[sub];
    return small_text ? Size{40, 19} : Size{80, 30};
}

void set_text_size(ScreenMirror& screen, u16 text_size)
{
    const ScreenMemory& memory = screen.memory;
    screen.text_size = text_size;
    screen.all_rows = false;
    screen.turn = 0;
    screen.enabled = 1;
    for (ScreenMirror::TextScan& scan : screen.text) scan = {.began = platform::ticks() - TEXT_SCAN_TIME};
    screen.each(PLANE, [&](u32, u32 plane) { memory.clear(plane, bytes_of(PLANE, 0)); });
    screen.each(TEXT_WINDOW, [&](u32 index, u32 window) {
        screen.window_status[index] = 0;
        memory.clear(window, bytes_of(TEXT_WINDOW, index));
        if (index != 0) return;
        const Size size = size_of(screen.mode, memory.word(SUB_MODE), text_size == 0);
        memory.put(window + WINDOW_COLUMNS, size.columns);
        memory.put(window + WINDOW_ROWS, size.rows);
    });
}

// ---- What the client writes --------------------------------------------------------------------------

void open_or_close(ScreenMirror& screen, u32 window, u16 status)
{
    if (status == WINDOW_CLOSES) screen.enable(window, false);
    if (status == WINDOW_OPENS || status == WINDOW_OPENS_AS_IT_IS) screen.enable(window, true);
}

// The client knows what it has written; what the library writes is told to it.
void note_register(ScreenMirror& screen, u32 address, u16 value)
{
    if (address == OTHER_REGISTER) screen.other_register = value;
    const u32 place = (address - SCREEN_REGISTERS) / sizeof(u16);
    if (address >= SCREEN_REGISTERS && place < std::size(screen.registers)) screen.registers[place] = value;
}

// False: the word is only noted. The controller may have written a new command or position by now.
bool note_drawing_word(ScreenMirror& screen, u32 index, u32 place, u16 value)
{
    ScreenMirror::DrawingWindow& window = screen.drawing[index];
    if (place == DRAWING_ACTIVITY && window.lists_run) window.activity = value;
    if (place == drawing_ring(index)) {
        window.client_read = value;
        return !window.lists_run && !window.as_it_is;
    }
    if (place != DRAWING_COMMAND) return true;
    if (window.lists_run) return false;
    window.client_status = value;
    if (!has_pairs(screen.mode) || index == LAST_WINDOW) return false;
    bool& second = screen.second_in_turn[index / 2];
    second = index % 2 == 0;
    screen.memory.put(WINDOW_IN_TURN + 4 * (index / 2), second);
    return true;
}

bool note_ring_word(ScreenMirror::StatusRing& ring, u32 place, u16 value)
{
    if (place == RING_ACTIVITY) ring.activity = value;
    if (place != 0 && place != SECOND_RING) return true;
    if (value < STATUS_RING_BYTES) ring.told[place == SECOND_RING] = value;
    return false;
}

// ---- A full picture ----------------------------------------------------------------------------------

void write_object_table(ScreenMirror& screen, u16 mode)
{
    screen.memory.clear(0, table_place(SCREEN_OBJECTS, 0));
    for (u32 kind = 0; kind < SCREEN_OBJECTS; ++kind) {
        const Row& row = layout_of(mode)[kind];
        for (u32 i = 0; i < row.count; ++i)
            screen.memory.put_long(table_place(kind, i), row.first + row.distance * i);
    }
}

// What stands in a ring counts as read.
u16 skip_ring(const ScreenMemory& memory, u32 ring)
{
    const u16 write = memory.word(ring + 2);
    memory.put(ring, write);
    return write;
}

} // namespace

// ---- The screen --------------------------------------------------------------------------------------

LockedScreen::LockedScreen() : lock_(*mutex), screen_(the_screen)
{
    const CncAddress place = screen_.simulator == attached_simulator() ? screen_.place : 0;
    screen_.memory.start = screen_at(place);
}

bool find_screen(ScreenMirror& screen)
{
    constexpr CncAddress START = 0x604008, SCREEN = 0x604068; // the way to it begins in the first area
    constexpr CncAddress ADDRESS = 0x7FFFFFFF;
    const CncAddress place = view_get<u32>(0, view_get<u32>(0, START) + SCREEN) & ADDRESS;
    std::byte* const start = screen_at(place);
    screen = {.place = start ? place : 0, .simulator = attached_simulator(), .memory = {start}};
    if (!start) return false;

    struct Initial {
        u32 address, value;
    };
    for (const auto& [address, value] : {Initial{0x100D0, 4096}, Initial{0x100D4, 256}, Initial{0x100E0, 512},
                                         Initial{0x10200, 768}, Initial{0x10204, 1024}})
        screen.memory.put_long(address, value);
    return true;
}

u32 ScreenMirror::count(ScreenObject kind) const
{
    return layout_of(mode)[kind].count;
}

void set_screen_mode(ScreenMirror& screen, u16 mode)
{
    const ScreenMemory& memory = screen.memory;
    for (u32 kind = 0; kind < SCREEN_OBJECTS; ++kind)
        for (u32 i = 0; i < std::size(screen.objects[kind]); ++i) {
            const u32 address = memory.long_word(table_place(kind, i));
            const bool whole = address && !memory.part(address, bytes_of(kind, i)).empty();
            screen.objects[kind][i] = whole ? address : 0;
        }
    screen.mode = mode;
    set_text_size(screen, memory.word(SUB_MODE) == 0);

    screen.each(DRAWING_WINDOW, [&](u32 index, u32 window) {
        constexpr u32 HEAD = 256, REST = 320;
        screen.drawing[index] = {.as_it_is = index == LAST_WINDOW};
        memory.clear(window, HEAD);
        memory.clear(window + REST, bytes_of(DRAWING_WINDOW, index) - REST);
        memory.put(window, 1);
    });
    for (u32 pair = 0; has_pairs(mode) && pair < std::size(screen.second_in_turn); ++pair) {
        screen.second_in_turn[pair] = false;
        memory.put_long(WINDOW_IN_TURN + 4 * pair, 0);
    }
    screen.each(STATUS_RING, [&](u32 index, u32 ring) {
        screen.rings[index] = {};
        memory.clear(ring, bytes_of(STATUS_RING, index));
    });
}

void write_screen_word(ScreenMirror& screen, u32 address, u16 value)
{
    if (address == SCREEN_MODE && value != screen.mode) set_screen_mode(screen, value);
    if (address == TEXT_SIZE && value != screen.text_size) set_text_size(screen, value);
    screen.memory.put(address, value);
}

void write_for_client(ScreenMirror& screen, u32 address, u16 value)
{
    bool written = true;
    screen.each(TEXT_WINDOW, [&](u32 index, u32 window) {
        if (address != window + WINDOW_STATUS) return;
        if (value == 0 && index != 0) open_or_close(screen, index, screen.window_status[index]);
        screen.window_status[index] = value;
    });
    screen.each(DRAWING_WINDOW, [&](u32 index, u32 window) {
        written = note_drawing_word(screen, index, address - window, value) && written;
    });
    screen.each(STATUS_RING, [&](u32 index, u32 ring) {
        written = note_ring_word(screen.rings[index], address - ring, value) && written;
    });
    if (address == CLIENT_FLAGS)
        screen.client_flags = value;
    else if (address == CLIENT_CHOICE)
        screen.client_choice = value;
    else if (written) {
        write_screen_word(screen, address, value);
        note_register(screen, address, value);
    }
}

void begin_window(ScreenMirror& screen, u32 window, u16 status)
{
    const ScreenMemory& memory = screen.memory;
    const bool as_it_is = status == WINDOW_OPENS_AS_IT_IS || window == LAST_WINDOW;
    screen.each_drawing_window_of(window, [&](u32 index, u32 drawing) {
        screen.drawing[index] = {.client_read = memory.word(drawing + drawing_ring(index)),
                                 .as_it_is = as_it_is};
        memory.put_long(drawing + DRAWING_COMMAND, 0);
    });
    if (is_graphic(screen.mode) || has_pairs(screen.mode) || window == LAST_WINDOW) return;
    screen.text[window] = {.began = screen.text[window].began};
    if (const u32 ring = screen.objects[STATUS_RING][window]) {
        screen.rings[window] = {.told = {memory.word(ring), memory.word(ring + SECOND_RING)}};
        memory.put_long(ring + RING_HEADS, 0);
    }
}

void prepare_full_picture(ScreenMirror& screen)
{
    const ScreenMemory& memory = screen.memory;
    if (const u16 mode = memory.word(CONTROLLER_MODE); mode != screen.mode) {
        write_object_table(screen, mode);
        write_screen_word(screen, SCREEN_MODE, mode);
    }
    if (const u16 size = memory.word(CONTROLLER_TEXT_SIZE); size != screen.text_size)
        write_screen_word(screen, TEXT_SIZE, size);
    for (const u32 copied : {306, 310, 360}) write_screen_word(screen, copied + 2, memory.word(copied));
    write_screen_word(screen, 314, 0);

    screen.each(TEXT_WINDOW, [&](u32 index, u32 window) {
        const u16 status = memory.word(window + WINDOW_STATUS);
        if (index != 0) open_or_close(screen, index, status);
        if (status == WINDOW_OPENS || status == WINDOW_OPENS_AS_IT_IS) begin_window(screen, index, status);
        screen.window_status[index] = 0;
        memory.put(window + WINDOW_STATUS, 0);
    });
    screen.each(PLANE, [&](u32 index, u32 plane) {
        if (!screen.is_enabled(index)) return;
        memory.clear(plane, PLANE_HEAD);
        memory.clear(plane + PLANE_MARKS, 32);
        for (const u32 word : std::initializer_list<u32>{PLANE_MARKS2, PLANE_MARKS2 + 16, PLANE_OPERATION})
            memory.put(plane + word, 0);
    });
    for (u32 window = 0; window <= LAST_WINDOW; ++window) {
        if (!screen.is_enabled(window)) continue;
        screen.each_drawing_window_of(window, [&](u32 index, u32 drawing) {
            const u16 command = memory.word(drawing + DRAWING_COMMAND);
            if (command == DRAWS_LISTS || command == ENDS_LISTS)
                screen.drawing[index].client_read = skip_ring(memory, drawing + drawing_ring(index));
            if (command != DRAWS_LISTS) memory.put_long(drawing + DRAWING_COMMAND, 0);
        });
    }
    screen.each(STATUS_RING, [&](u32 index, u32 ring) {
        if (!screen.is_enabled(index)) return;
        screen.rings[index].told[0] = skip_ring(memory, ring);
        screen.rings[index].told[1] = skip_ring(memory, ring + SECOND_RING);
    });
}

} // namespace kalep
