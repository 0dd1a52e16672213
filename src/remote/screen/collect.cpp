#include "remote/screen/collect.h"

#include <cstring>

#include "platform/platform.h"
#include "remote/screen/ring.h"

namespace kalep
{

namespace
{

Turn collect_registers(ScreenMirror& screen, u32, Updates& updates)
{
    constexpr u32 ROOM = 46;
    if (!updates.has_room(ROOM)) return Turn::no_room;
    const ScreenMemory& memory = screen.memory;
    const auto changed = [&](u32 address) {
        return memory.word(address) != screen.registers[(address - SCREEN_REGISTERS) / sizeof(u16)];
    };
    for (const u32 copied : {306, 310})
        if (changed(copied)) memory.put(copied + 2, memory.word(copied));
    if (changed(314)) memory.put(314, 0);

    const std::span now = memory.part(SCREEN_REGISTERS, sizeof screen.registers);
    if (std::memcmp(screen.registers, now.data(), now.size()) != 0) {
        std::memcpy(screen.registers, now.data(), now.size());
        updates.data(SCREEN_REGISTERS, std::as_bytes(std::span(screen.registers)));
    }
    if (const u16 other = memory.word(OTHER_REGISTER); other != screen.other_register) {
        screen.other_register = other;
        updates.word(OTHER_REGISTER, other);
    }
    return Turn::done;
}

// ---- Text --------------------------------------------------------------------------------------------

// From the first byte that has changed to the last one, in whole cells. An uncertain row is told to its end.
void collect_row(std::span<std::byte> known, bool uncertain, u32 address, std::span<const std::byte> row,
                 Updates& updates)
{
    u32 begin = 0, end = known.size();
    if (!uncertain) {
        begin = std::ranges::mismatch(known, row).in1 - known.begin();
        if (begin == end) return;
        while (known[end - 1] == row[end - 1]) --end;
    }
    const u32 first = begin / CELL_BYTES * CELL_BYTES;
    const std::span changed = row.subspan(first, (end - first + CELL_BYTES - 1) / CELL_BYTES * CELL_BYTES);
    std::ranges::copy(changed, known.begin() + first);
    updates.data(address + first, changed);
}

Turn collect_text(ScreenMirror& screen, u32 index, Updates& updates)
{
    const ScreenMemory& memory = screen.memory;
    const u32 plane = screen.objects[PLANE][index], window = screen.objects[TEXT_WINDOW][index];
    if (!plane || !window) return Turn::done;
    ScreenMirror::TextScan& scan = screen.text[index];
    const u32 now = platform::ticks();
    if (scan.next_row == 0 && now - scan.began < TEXT_SCAN_TIME) return Turn::done;
    scan.began = now;

    for (u32 i = 0; i < 16; ++i)
        if (hand_over(screen, updates, plane + PLANE_MARKS + 2 * i, plane + PLANE_MARKS + 32 + 6 * i, 6) !=
            Turn::done)
            return Turn::no_room;
    for (u32 i = 0; i < 2; ++i) {
        const u32 mark = plane + PLANE_MARKS2 + 16 * i;
        if (hand_over(screen, updates, mark, mark + 2, 12) != Turn::done) return Turn::no_room;
    }

    constexpr u32 ROWS_AT_ONCE = 15;
    const u32 columns = std::min<u32>(memory.word(window + WINDOW_COLUMNS), MOST_COLUMNS);
    const u32 rows = std::min<u32>(memory.word(window + WINDOW_ROWS), MOST_ROWS);
    for (u32 i = 0; i < ROWS_AT_ONCE && scan.next_row < rows; ++i, ++scan.next_row) {
        const u32 bytes = CELL_BYTES * columns, place = scan.next_row * bytes,
                  at = plane + PLANE_HEAD + place;
        if (!updates.has_room(14 + bytes)) return Turn::no_room;
        const u32 mark = plane + 2 * scan.next_row;
        if (!memory.word(mark) && !screen.all_rows) continue;
        memory.put(mark, 0); // first: what is written from now on marks the row again
        std::byte row[CELL_BYTES * MOST_COLUMNS];
        std::ranges::copy(memory.part(at, bytes), row);
        const u32 bit = 1u << scan.next_row;
        collect_row(std::span(scan.cells).subspan(place, bytes), scan.uncertain_rows & bit, at, {row, bytes},
                    updates);
        scan.uncertain_rows &= ~bit;
    }
    if (scan.next_row >= rows) scan.next_row = 0;
    return Turn::done;
}

// ---- Status rings ------------------------------------------------------------------------------------

Turn collect_status_ring(ScreenMirror& screen, u32 index, Updates& updates)
{
    const ScreenMemory& memory = screen.memory;
    const u32 at = screen.objects[STATUS_RING][index];
    if (!at) return Turn::done;
    ScreenMirror::StatusRing& known = screen.rings[index];
    const u16 heads[] = {memory.word(at + RING_HEADS), memory.word(at + RING_HEADS + 2)};
    const u16 activity = memory.word(at + RING_ACTIVITY);
    const bool told = updates.together([&] {
        for (u32 i = 0; i < 2; ++i)
            if (heads[i] != known.heads[i]) updates.word(at + RING_HEADS + 2 * i, heads[i]);
        if (activity == 0 && known.activity != 0) updates.word(at + RING_ACTIVITY, 0);
    });
    if (!told) return Turn::no_room;
    std::ranges::copy(heads, known.heads);
    known.activity = activity;

    const u32 rings = index == 0 ? 2 : 1;
    for (u32 i = 0; i < rings; ++i) {
        const ScreenRing ring{at + SECOND_RING * i, STATUS_RING_BYTES};
        const u32 from = known.told[i], to = memory.word(ring.write_position());
        if (from == to || from >= ring.size || to >= ring.size) continue;
        const bool fits = updates.together([&] {
            ring.tell(memory, from, ring.bytes_between(from, to), updates);
            updates.word(ring.read_position(), to);
        });
        if (!fits) return Turn::no_room;
        known.told[i] = to;
        memory.put(ring.read_position(), to);
    }
    return Turn::done;
}

// ---- Operations on planes ----------------------------------------------------------------------------

// The client learns the outcome, whether it carries the operation out or not.
void tell_row_anew(ScreenMirror& screen, u32 index, u32 plane, u32 row)
{
    screen.text[index].uncertain_rows |= 1u << row;
    screen.memory.put(plane + 2 * row, 1);
}

void move_cells(ScreenMirror& screen, u32 index, u32 plane)
{
    const ScreenMemory& memory = screen.memory;
    const auto parameter = [&](u32 i) -> u32 { return memory.word(plane + PLANE_OPERATION + 2 + 2 * i); };
    const u32 from_column = parameter(0), from_row = parameter(1), to_column = parameter(2),
              to_row = parameter(3), width = parameter(4), height = parameter(5);
    const u32 window = screen.objects[TEXT_WINDOW][index];
    const u32 columns = std::min<u32>(memory.word(window + WINDOW_COLUMNS), MOST_COLUMNS);
    const u32 rows = std::min<u32>(memory.word(window + WINDOW_ROWS), MOST_ROWS);
    if (std::max(from_column, to_column) + width > columns || std::max(from_row, to_row) + height > rows)
        return;
    for (u32 i = 0; i < height; ++i) {
        const u32 row = to_row > from_row ? height - 1 - i : i; // none is overwritten before it has moved
        const auto cells = [&](u32 column, u32 first_row) {
            return memory.part(plane + PLANE_HEAD + CELL_BYTES * ((first_row + row) * columns + column),
                               CELL_BYTES * width);
        };
        std::memmove(cells(to_column, to_row).data(), cells(from_column, from_row).data(),
                     CELL_BYTES * width);
        tell_row_anew(screen, index, plane, to_row + row);
    }
}

void fill_cells(ScreenMirror& screen, u32 index, u32 plane)
{
    const ScreenMemory& memory = screen.memory;
    const u32 cell = memory.long_word(plane + PLANE_OPERATION + 2);
    memory.clear(plane, PLANE_HEAD);
    for (u32 i = 0; i < MOST_ROWS * MOST_COLUMNS; ++i)
        memory.put_long(plane + PLANE_HEAD + CELL_BYTES * i, cell);
    for (u32 row = 0; row < MOST_ROWS; ++row) tell_row_anew(screen, index, plane, row);
}

Turn collect_operation(ScreenMirror& screen, u32 index, Updates& updates)
{
    enum : u16 { MOVE = 1, COMPARE_ALL_ROWS = 3, FILL = 5 };
    constexpr u32 PARAMETER_BYTES[] = {0, 12, 220, 2, 16, 4, 2};
    const ScreenMemory& memory = screen.memory;
    const u32 plane = screen.objects[PLANE][index];
    const u32 place = plane + PLANE_OPERATION;
    const u16 operation = plane ? memory.word(place) : 0;
    if (operation == 0) return Turn::done;
    if (operation >= std::size(PARAMETER_BYTES)) {
        memory.put(place, 0);
        return Turn::done;
    }
    if (!updates.has_room(16 + PARAMETER_BYTES[operation])) return Turn::no_room;
    if (operation == MOVE) move_cells(screen, index, plane);
    if (operation == COMPARE_ALL_ROWS) screen.all_rows = memory.word(place + 2) != 0;
    if (operation == FILL) fill_cells(screen, index, plane);
    return hand_over(screen, updates, place, place + 2, PARAMETER_BYTES[operation]);
}

// ---- Windows -----------------------------------------------------------------------------------------

Turn collect_window(ScreenMirror& screen, u32 index, Updates& updates)
{
    const auto is_news = [](u16 status) { return status != 0 && status != 0xFFFF; };
    const ScreenMemory& memory = screen.memory;
    const u32 window = screen.objects[TEXT_WINDOW][index];
    if (index == 0 || !window || is_news(screen.window_status[index])) return Turn::done;
    const u16 status = memory.word(window + WINDOW_STATUS);
    if (!is_news(status)) return Turn::done;
    const bool fits = updates.together([&] {
        updates.part(memory, window, 2);
        updates.part(memory, window + 4, 12);
        updates.word(window + WINDOW_STATUS, status);
    });
    if (!fits) return Turn::no_room;
    screen.window_status[index] = status;
    if (status == WINDOW_OPENS || status == WINDOW_OPENS_AS_IT_IS) begin_window(screen, index, status);
    return Turn::told;
}

// ---- Turns -------------------------------------------------------------------------------------------

// Objects that are looked at one after the other, round by round.
struct Group {
    Turn (*collect)(ScreenMirror& screen, u32 index, Updates& updates);
    u32 count;
    bool with_last_window = false;
    u32 rounds = 1;
};

enum class Next {
    turn,
    pause, // the controller's screen program shall run, too
    end,
};

Next take_turn(ScreenMirror& screen, Updates& updates)
{
    const u32 planes = screen.count(PLANE), drawing_windows = screen.count(DRAWING_WINDOW);
    const bool pairs = has_pairs(screen.mode);
    const Group groups[] = {
        {collect_registers, 1},
        {collect_text, planes},
        {collect_drawing, pairs ? drawing_windows / 2 : drawing_windows, true,
         is_graphic(screen.mode) || pairs ? 20u : 8u},
        {collect_status_ring, screen.count(STATUS_RING)},
        {collect_operation, planes},
        {collect_window, screen.count(TEXT_WINDOW), true},
    };
    const bool mode_has_changed = screen.memory.word(CONTROLLER_MODE) != screen.mode;
    if (screen.turn > planes && mode_has_changed) { // the client asks for a full picture when it learns of it
        screen.turn = 0;
        return Next::end;
    }

    u32 place = screen.turn;
    for (const auto& [collect, count, with_last_window, rounds] : groups) {
        const u32 in_round = count + with_last_window;
        if (place >= rounds * in_round) {
            place -= rounds * in_round;
            continue;
        }
        const u32 index = place % in_round;
        const u16 records = updates.records();
        const Turn turn = collect(screen, index < count ? index : LAST_WINDOW, updates);
        // Who finds no room at all is the first one next time.
        if (turn != Turn::no_room || updates.records() != records) ++screen.turn;
        if (turn != Turn::done) return Next::end;
        return rounds > 1 && index == count ? Next::pause : Next::turn;
    }
    screen.turn = 0;
    return Next::end;
}

} // namespace

Turn hand_over(const ScreenMirror& screen, Updates& updates, u32 word, u32 data, u32 bytes)
{
    const ScreenMemory& memory = screen.memory;
    const u16 value = memory.word(word);
    if (value == 0) return Turn::done;
    const bool fits = updates.together([&] {
        if (bytes) updates.part(memory, data, bytes);
        updates.word(word, value);
    });
    if (!fits) return Turn::no_room;
    memory.put(word, 0); // last: from now on the controller may write the next data
    return Turn::done;
}

bool collect_updates(Updates& updates)
{
    for (Next next = Next::turn; next != Next::end;) {
        if (next == Next::pause) platform::sleep(1);
        const LockedScreen screen;
        if (!screen) return false;
        next = take_turn(*screen, updates);
    }
    return true;
}

} // namespace kalep
