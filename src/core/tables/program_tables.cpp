#include "core/tables/program_tables.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "core/tables/consistent.h"
#include "core/tables/layout.h"
#include "platform/platform.h"

namespace kalep
{

// ---- Their text --------------------------------------------------------------------------------------

namespace
{

// Blocks of a program, written in turn. The counter is odd while the kernel writes.
struct TextRing {
    u32 counter, slots, slot_size, unused;
    CncAddress texts;
};
constexpr u32 TEXT_LENGTHS = sizeof(TextRing);
constexpr u32 MOST_SLOTS = (EXEC_TEXT.row - TEXT_LENGTHS) / 4;
constexpr i32 MOST_TRIES = 1000;

} // namespace

i32 read_exec_program_text(HandleRecord& record, Table ring, u32 path, std::span<char> text, u32& length,
                           i32 retries)
{
    TextRing found;
    if (i32 absent = read_row(record, ring, path, 0, found)) return absent;
    if (retries == 0) return 0;
    length = 0;
    if (found.slots == 0 || found.slots > MOST_SLOTS) return 0;

    const i32 tries = retries < 0 ? MOST_TRIES : std::min(retries, MOST_TRIES);
    for (i32 i = 0; i < tries; ++i) {
        u32 before, after, written;
        read_row(record, ring, path, 0, before);
        const u32 slot = (before - 2) / 2 % found.slots;
        read_row(record, ring, path, TEXT_LENGTHS + 4 * slot, written);
        length = std::min<u32>({written, found.slot_size, text.size()});
        kread(record, found.texts + slot * found.slot_size, text.data(), length);
        read_row(record, ring, path, 0, after);
        if (after < (before / 2 + found.slots) * 2 + 1) break;
    }
    return 0;
}

// ---- Their names -------------------------------------------------------------------------------------

namespace
{

// A program's number, bytes that tell of changes, and its path.
struct ProgramTable {
    u16 symbol, marks; // how many such bytes
};
constexpr ProgramTable EXECUTED{137, 4}, MAIN{212, 2};

// `read_more` reads what the kernel changes together with the name.
template <typename ReadMore>
i32 read_program(HandleRecord& record, u32 path, ProgramTable table, ProgramPath& name, u32& number,
                 ReadMore read_more)
{
    constexpr u32 ROW = 256, MARKS = 4;
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;
    const CncAddress place = address + path * ROW;
    const auto steady_marks = [&] {
        std::array<u8, 4> marks{};
        kread(record, place + MARKS, marks.data(), table.marks);
        const auto [writing, last, begun, done] = marks;
        return writing & 1 || writing == last || begun != done ? std::nullopt : std::optional(marks);
    };
    struct {
        u32 number;
        ProgramPath path;
    } read;
    i32 absent = 0;
    const auto read_all = [&] {
        read.number = kread<u32>(record, place);
        kread(record, place + MARKS + table.marks, read.path, std::size(read.path));
        absent = read_more();
    };
    const i32 unsteady = read_consistently(steady_marks, read_all, ONCE);
    if (absent || unsteady) return absent ? absent : unsteady;
    number = read.number;
    std::ranges::copy(read.path, name);
    return 0;
}

constexpr auto NOTHING_MORE = [] { return 0; };

} // namespace

i32 read_exec_program_name(HandleRecord& record, u32 path, ProgramPath& name, u32& number)
{
    return read_program(record, path, EXECUTED, name, number, NOTHING_MORE);
}

i32 read_uv_active_point(HandleRecord& record, u32 path, UvActivePoint& point)
{
    constexpr PathField<u32[2]> read_words{{.symbol = 262, .row = 12}};
    return read_program(record, path, EXECUTED, point.path, point.pointer,
                        [&] { return read_words(record, path, point.words); });
}

i32 read_main_program_name(HandleRecord& record, u32 path, ProgramPath& name, u32& number)
{
    return read_program(record, path, MAIN, name, number, NOTHING_MORE);
}

namespace
{

template <typename Name>
i32 read_name_record(HandleRecord& record, u32 path, u16 symbol, u32 seq, Name& name)
{
    const PathField<Name> read_name{{symbol, sizeof name}};
    Name read;
    i32 absent = 0;
    const i32 unsteady =
        read_consistently(path_seq_byte(record, path, seq), [&] { absent = read_name(record, path, read); });
    if (absent || unsteady) return absent ? absent : unsteady;
    std::ranges::copy(read, name);
    return 0;
}

} // namespace

i32 read_exeprgname_record(HandleRecord& record, u32 path, char (&name)[36])
{
    return read_name_record(record, path, 78, 1, name);
}

i32 read_exeprgname2_record(HandleRecord& record, u32 path, char (&name)[256])
{
    return read_name_record(record, path, 136, 0, name);
}

// ---- Other facts -------------------------------------------------------------------------------------

i32 actpt_option_exchange(HandleRecord& record, u32 path, bool only_wait, ActptOptions& options)
{
    struct Exchange {
        u8 question, answer;
        ActptOptions options;
        u16 unused, argument;
    } row;
    constexpr PathField<Exchange> read_exchange{{.symbol = 150, .row = sizeof(Exchange)}};
    if (i32 absent = read_exchange(record, path, row)) return absent;
    const auto wait = [&] {
        for (int tries = 0; tries < 1000; ++tries) {
            read_exchange(record, path, row);
            if (row.answer == row.question) return true;
            platform::sleep(1);
        }
        return false;
    };
    if (!wait()) return NOT_CONSISTENT;
    if (only_wait) return 0;

    const CncAddress address = kernel_symbol_address(record, read_exchange.table.symbol) + path * sizeof row;
    const u16 argument = 0;
    const u8 question = ~row.question;
    kwrite(address + offsetof(Exchange, argument), &argument, 1);
    kwrite(address, &question, 1);
    if (!wait()) return NOT_CONSISTENT;
    options = row.options;
    return 0;
}

i32 read_exec_program_info(HandleRecord& record, u32 path, ExePrgInfoRecord& info)
{
    constexpr Table PROGRAM_INFO{.symbol = 328, .row = 356};
    constexpr LayoutItem FIELDS[] = {moved<u16>(0, 0, 6),      moved<u32>(12, 16),
                                     moved<u32>(16, 28),       moved<u32>(20, 32, 65),
                                     moved<u32>(280, 292, 13), moved<u32>(332, 344, 3)};
    const CncAddress address = kernel_symbol_address(record, PROGRAM_INFO.symbol);
    if (!address) return TABLE_ABSENT;
    return read_consistently(path_seq_byte(record, path, 23), [&] {
        copy_by_layout(record, FIELDS, address + path * PROGRAM_INFO.row, PROGRAM_INFO.row,
                       std::as_writable_bytes(std::span(&info, 1)));
    });
}

i32 read_block_distance(HandleRecord& record, u32 row, BlockDistance& distance)
{
    constexpr Table DISTANCES{.symbol = 278, .row = 16};
    const CncAddress address = kernel_symbol_address(record, DISTANCES.symbol);
    if (!address) return TABLE_ABSENT;
    const CncAddress place = address + row * DISTANCES.row;
    BlockDistance read;
    if (i32 unsteady = read_consistently(BusyByte{record, place + 12}, [&] {
            read = {kread<f64>(record, place), kread<u32>(record, place + 8)};
        }))
        return unsteady;
    distance = read;
    return 0;
}

i32 read_update_counts(HandleRecord& record, u32 path, std::span<u32> counts)
{
    constexpr Table OF_PATH{.symbol = 310, .row = 52}, OF_NODE{.symbol = 313};
    constexpr struct {
        Table table;
        u16 offset;
    } COUNTERS[] = {
        {OF_PATH, 0},  {OF_PATH, 4},  {OF_NODE, 0},  {OF_PATH, 8},  {OF_PATH, 12}, {OF_NODE, 12},
        {OF_PATH, 16}, {OF_NODE, 4},  {OF_NODE, 8},  {OF_PATH, 20}, {OF_PATH, 24}, {OF_PATH, 28},
        {OF_PATH, 32}, {OF_PATH, 36}, {OF_NODE, 16}, {OF_NODE, 20}, {OF_NODE, 24}, {OF_PATH, 40},
    };
    i32 version;
    if (!kernel_symbol_address(record, OF_PATH.symbol) || read_row(record, OF_NODE, 0, 108, version) != 0)
        return TABLE_ABSENT;
    if (counts.size() > std::size(COUNTERS)) return NOT_FOUND;
    if (version < 1 || (counts.size() == std::size(COUNTERS) && version < 2)) return TABLE_ABSENT;
    for (u32 i = 0; i < counts.size(); ++i)
        read_row(record, COUNTERS[i].table, path, COUNTERS[i].offset, counts[i]);
    return 0;
}

} // namespace kalep
