// Drawing windows. The controller's screen program either commands a single figure, or writes display lists
// into the window's ring. A client gets the lists as they are, or command by command: then its copy of the
// window holds what the command needs.
#include <initializer_list>

#include "core/link/ring.h"
#include "remote/screen/collect.h"
#include "remote/screen/ring.h"

namespace kalep
{

namespace
{

// ---- Display lists -----------------------------------------------------------------------------------
// A command is a code and its parameters, in words. They are told as fields of the window.

constexpr i8 ZERO = -1;
constexpr i8 UNCHANGED = -2; // what the window has there
constexpr i8 BITMAP = -3;    // of as many columns and rows as two parameters say

struct Fields {
    u32 place;
    std::initializer_list<i8> parameters;
};
struct ListCommand {
    std::initializer_list<u16> codes;
    std::initializer_list<Fields> fields;
    i8 last_field;
    i8 data = 0; // that follow: the parameter that tells how many words
};
constexpr u32 LAST_FIELD = 252;

constexpr ListCommand LIST_COMMANDS[] = {
    {{1, 8}, {{128, {0, 1, ZERO, 2, 3, 4}}, {160, {5, 6, 7, 8}}}, UNCHANGED},
    {{129, 136}, {{128, {0, 1, ZERO, 2, 3, 4}}, {160, {5, 6, 7, 8}}}, 9},
    {{2}, {{128, {0, 1, ZERO, 2, 3, 4}}, {168, {5, 6, 7}}}, UNCHANGED},
    {{130}, {{128, {0, 1, ZERO, 2, 3, 4}}, {168, {5, 6, 7}}}, 8},
    {{4}, {{128, {0, 1, ZERO, 2, 3, 4}}, {160, {5, 6, 7, 8, 9, 10, ZERO, ZERO, 11}}}, UNCHANGED},
    {{132, 134}, {{128, {0, 1, ZERO, 2, 3, 4}}, {160, {5, 6, 7, 8, 9, 10, ZERO, ZERO, 11}}}, 12},
    {{9}, {{128, {0, 1, 2, 3, ZERO, ZERO}}, {160, {4, 5}}}, UNCHANGED},
    {{137}, {{128, {0, 1, 2, 3, ZERO, ZERO}}, {160, {4, 5}}}, 6},
    {{22, 150}, {{128, {0, 1, ZERO, 2, 3}}, {164, {4, 5, 6, 7}}}, 8, BITMAP},
    {{25, 153}, {{136, {0}}, {154, {1}}, {164, {2, 3}}, {178, {4}}}, 5, 4},
    {{27, 155},
     {{128, {0, 1, ZERO, 2, 3}}, {150, {4}}, {154, {5}}, {164, {6, 7, 8, 9}}, {178, {10}}},
     11,
     10},
    {{131}, {{128, {0, 1, ZERO, 2, 3, 4}}, {168, {5, 6, 7, 8}}}, 9},
    {{133, 135}, {{128, {0, 1, ZERO, 2, 3, 4}}, {160, {5, 6, 7, 8, 9, 10, 11, 12, 13}}}, 14},
    {{138}, {{130, {0}}}, 1},
    {{139}, {{128, {0, ZERO, ZERO, 1}}, {160, {2, 3}}}, 4},
    {{141, 142}, {{128, {0, 1, ZERO, 2, 3, 4}}}, 6, 5},
    {{144}, {{128, {0, 1, ZERO, 2, 3, 4, ZERO, ZERO, 5, 6}}, {160, {7, 8, 9, 10}}}, 11},
    {{148}, {{136, {0}}, {160, {1, 2, 3, 4, 5, 6}}, {184, {7}}}, 8},
    {{151}, {{136, {0}}, {154, {1}}, {164, {2, 3, 4, 5}}}, 6},
    {{165}, {{200, {0, 1, 2, 3}}}, UNCHANGED},
    {{166}, {{194, {0}}}, UNCHANGED},
    {{167}, {{196, {0, 1}}}, 2},
    {{168}, {{208, {0, 1, 2}}, {240, {3}}}, 4},
    {{172, 173}, {}, 0},
};
constexpr u32 MOST_PARAMETERS = 15;

constexpr u32 parameter_count(const ListCommand& command)
{
    i8 last = command.last_field;
    for (const Fields& fields : command.fields) last = std::max(last, std::max(fields.parameters));
    return last + 1;
}
static_assert(std::ranges::all_of(LIST_COMMANDS, [](const ListCommand& command) {
    return parameter_count(command) <= MOST_PARAMETERS;
}));

// Commands that clients need not know.
struct SkippedCommands {
    u32 bytes; // with the code
    std::initializer_list<u16> codes;
};
constexpr SkippedCommands SKIPPED_COMMANDS[] = {
    {2, {89, 93, 97}},    {4, {90, 91, 92, 101, 102, 103, 109}},
    {6, {96, 115}},       {8, {80}},
    {10, {81, 86}},       {18, {84}},
    {20, {95}},           {22, {82, 104}},
    {26, {94, 105, 106}}, {30, {108, 114}},
    {32, {112}},          {38, {100, 110}},
    {42, {107}},          {50, {85, 87, 88}},
    {54, {111}},          {112, {83}},
    {146, {99}},          {154, {98, 113}},
};

template <typename Row, std::size_t N>
const Row* find_code(const Row (&rows)[N], u16 code)
{
    const auto has_code = [&](const Row& row) {
        return std::ranges::find(row.codes, code) != row.codes.end();
    };
    const Row* const found = std::ranges::find_if(rows, has_code);
    return found == std::end(rows) ? nullptr : found;
}

u32 data_bytes(const ListCommand& command, const u16* parameters)
{
    if (command.data == 0) return 0;
    if (command.data != BITMAP) return sizeof(u16) * parameters[command.data];
    const u32 columns = parameters[6], rows = parameters[7], row = (columns + 7) / 8;
    return rows * (row + row % 2);
}

void tell_fields(const ScreenMemory& memory, u32 window, const ListCommand& command, const u16* parameters,
                 Updates& updates)
{
    for (const Fields& fields : command.fields) {
        u16 words[MOST_PARAMETERS];
        const auto value = [&](i8 parameter) { return parameter == ZERO ? u16{} : parameters[parameter]; };
        std::ranges::transform(fields.parameters, words, value);
        updates.data(window + fields.place, std::as_bytes(std::span(words, fields.parameters.size())));
    }
    const u16 last =
        command.last_field == UNCHANGED ? memory.word(window + LAST_FIELD) : parameters[command.last_field];
    updates.word(window + LAST_FIELD, last);
}

// One command after the other, up to the first that isn't for clients.
Turn convert_list(const ScreenMemory& memory, u32 window, const ScreenRing& ring, Updates& updates)
{
    constexpr u32 CODE_BYTES = 2, LEAST_BYTES = 3;
    const std::span data = memory.part(ring.data(), ring.size);
    for (;;) {
        const u32 read = memory.word(ring.read_position()), write = memory.word(ring.write_position());
        if (read >= ring.size || write >= ring.size) return Turn::done;
        const u32 available = ring.bytes_between(read, write);
        if (available < LEAST_BYTES) return Turn::done;
        const auto go_on_at = [&](u32 position) { memory.put(ring.read_position(), position % ring.size); };

        u16 words[1 + MOST_PARAMETERS];
        const u16 &code = words[0], *const parameters = words + 1;
        const auto read_words = [&](u32 bytes) {
            copy_from_ring(data, read, std::as_writable_bytes(std::span(words)).first(bytes));
        };
        read_words(CODE_BYTES);
        const ListCommand* const command = find_code(LIST_COMMANDS, code);
        if (!command) {
            const SkippedCommands* const skipped = find_code(SKIPPED_COMMANDS, code);
            if (!skipped)
                go_on_at(write);
            else if (available >= skipped->bytes)
                go_on_at(read + skipped->bytes);
            return Turn::done;
        }

        const u32 head = CODE_BYTES + sizeof(u16) * parameter_count(*command);
        if (available < head) return Turn::done;
        read_words(head);
        const u32 bytes = head + data_bytes(*command, parameters);
        if (bytes >= ring.size) { // will never be there
            go_on_at(write);
            return Turn::done;
        }
        if (available < bytes) return Turn::done;
        const u32 next = (read + bytes) % ring.size;
        const bool fits = updates.together([&] {
            updates.part(memory, window + LIST_MARKER, sizeof(u16));
            if (bytes > head) ring.tell(memory, (read + head) % ring.size, bytes - head, updates);
            updates.word(ring.read_position(), next);
            tell_fields(memory, window, *command, parameters, updates);
            updates.word(window + DRAWING_COMMAND, code & 127);
        });
        if (!fits) return Turn::no_room;
        go_on_at(next);
    }
}

// As much as the client's copy of the ring has room for.
Turn pass_list(const ScreenMemory& memory, u32 window, const ScreenRing& ring,
               ScreenMirror::DrawingWindow& known, Updates& updates)
{
    const u16 activity = memory.word(window + DRAWING_ACTIVITY);
    if (activity == 0 && known.activity != 0)
        if (!updates.together([&] { updates.word(window + DRAWING_ACTIVITY, 0); })) return Turn::no_room;
    known.activity = activity;

    const u32 read = memory.word(ring.read_position()), write = memory.word(ring.write_position());
    if (read >= ring.size || write >= ring.size) return Turn::done;
    const u32 room = ring.bytes_between(read + 1, known.client_read);
    const u32 bytes = std::min(ring.bytes_between(read, write), room ? room - 1 : 0);
    if (bytes == 0) return Turn::done;
    const u32 next = (read + bytes) % ring.size;
    const bool fits = updates.together([&] {
        if (ring.at == window + drawing_ring(LAST_WINDOW))
            updates.part(memory, window + LIST_MARKER, sizeof(u16));
        ring.tell(memory, read, bytes, updates);
        updates.word(ring.write_position(), next);
    });
    if (!fits) return Turn::no_room;
    memory.put(ring.read_position(), next);
    return Turn::done;
}

} // namespace

Turn collect_drawing(ScreenMirror& screen, u32 window, Updates& updates)
{
    constexpr u16 LAST_WITH_FIELDS = 47, LAST_COMMAND = 50;
    if (!screen.is_enabled(window)) return Turn::done;
    if (has_pairs(screen.mode) && window != LAST_WINDOW) window = 2 * window + screen.second_in_turn[window];
    const u32 at = screen.objects[DRAWING_WINDOW][window];
    ScreenMirror::DrawingWindow& known = screen.drawing[window];
    if (!at || known.client_status) return Turn::done;

    const ScreenMemory& memory = screen.memory;
    const u16 command = memory.word(at + DRAWING_COMMAND);
    if (command == 0 || command > LAST_COMMAND) {
        known.lists_run = false;
        return Turn::done;
    }
    const u32 field_bytes = window == LAST_WINDOW || command > LAST_WITH_FIELDS ? 0 : 126;
    if (command != DRAWS_LISTS && command != ENDS_LISTS) {
        known.lists_run = false;
        return hand_over(screen, updates, at + DRAWING_COMMAND, at + DRAWING_FIELDS, field_bytes);
    }
    if (!known.lists_run) {
        known.lists_run = updates.together([&] {
            if (field_bytes) updates.part(memory, at + DRAWING_FIELDS, field_bytes);
            updates.part(memory, at + LIST_WORD, sizeof(u16));
            if (command == DRAWS_LISTS) updates.word(at + DRAWING_COMMAND, command);
        });
        if (!known.lists_run) return Turn::no_room;
    }

    const ScreenRing ring{at + drawing_ring(window), drawing_ring_bytes(window)};
    const u16 begin = memory.word(ring.read_position());
    const Turn turn = known.as_it_is ? pass_list(memory, at, ring, known, updates)
                                     : convert_list(memory, at, ring, updates);
    if (turn != Turn::done || command == DRAWS_LISTS) return turn;
    const u16 end = memory.word(ring.read_position());
    const bool no_command_left = !known.as_it_is && end == begin; // at most a part of one
    if (end != memory.word(ring.write_position()) && !no_command_left) return Turn::done;
    known.lists_run = false;
    return hand_over(screen, updates, at + DRAWING_COMMAND, at + LIST_WORD, sizeof(u16));
}

} // namespace kalep
