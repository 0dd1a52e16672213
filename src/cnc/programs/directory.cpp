#include "cnc/programs/directory.h"

#include <cstdio>

#include <kalep/program_folders.h>

#include "cnc/programs/program.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/link/stream.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

// ---- The directory -----------------------------------------------------------------------------------

namespace
{

constexpr u32 HIGHEST_NUMBER = 99999999;

// The directory comes as a stream of these. Each tells something about the program that was named last.
struct DirectoryItem {
    u16 length; // with these four bytes
    u16 tag;
    union {
        char text[48];
        u32 number;
        struct {
            u16 year;
            u8 others[5]; // month to second
        } date;
    };
};
enum : u16 { PROGRAM, COMMENT, SIZE, DATE, TIME }; // tags

// The directory may end before an item, but not within one.
i16 read_item(Stream& stream, DirectoryItem& item)
{
    item = {};
    const std::span bytes = std::as_writable_bytes(std::span(&item, 1));
    if (i16 ended = stream.read(bytes.first(1))) return ended;
    i16 result = stream.read(bytes.subspan(1, 1));
    if (result == RC_OK) {
        if (item.length < offsetof(DirectoryItem, text) || item.length > sizeof item) return RC_SYSTEM;
        result = stream.read(bytes.first(item.length).subspan(sizeof item.length));
    }
    return result == SESSION_ENDED ? i16{RC_SYSTEM} : result;
}

void format_paren_text(std::span<char> field, int most, const char* text)
{
    std::snprintf(field.data(), field.size(), "(%.*s)", most, text);
}

template <typename Entry>
void add_item(Entry& program, const DirectoryItem& item)
{
    switch (item.tag) {
    case COMMENT:
        return format_paren_text(program.comment, sizeof item.text, item.text);
    case SIZE:
        program.size = item.number;
        return;
    case DATE:
        program.date[0] = item.date.year;
        std::ranges::copy(item.date.others, program.date + 1);
        return;
    case TIME:
        if constexpr (requires { program.time; }) format_paren_text(program.time, 10, item.text);
    }
}

template <typename Entry>
i16 read_directory(HandleRecord& record, i16 type, u32 start, std::span<Entry> programs, u32& count)
{
    if (start > HIGHEST_NUMBER) return RC_NUMBER;
    if (programs.empty()) return RC_LENGTH;
    Stream stream(record, {.command = 0x2071,
                           .queue = program_queue(record),
                           .arg1 = std::max(start, 1u),
                           .arg2 = programs.size(),
                           .arg3 = type,
                           .flags = record.options[OPTION_FOLDERS_FLAG] ? BY_NUMBER : u8{0}});
    if (stream.result() != RC_OK) return stream.result();

    count = 0;
    Entry* program = nullptr;
    i16 ended;
    for (DirectoryItem item; (ended = read_item(stream, item)) == RC_OK;) {
        if (item.tag == PROGRAM) {
            program = count < programs.size() ? &programs[count++] : nullptr;
            if (program) *program = {.number = item.number};
        } else if (program)
            add_item(*program, item);
    }
    const i16 result = stream.end();
    return ended == SESSION_ENDED ? result : ended;
}

} // namespace

i16 read_program_directory(HandleRecord& record, i16 type, u32 start, std::span<ProgramEntry> programs,
                           u32& count)
{
    if (type < 0 || type > 13 || (type > 3 && type < 10)) return RC_ATTRIBUTE;
    return read_directory(record, type, start, programs, count);
}

i16 read_program_directory_time(HandleRecord& record, u32 start, std::span<ProgramTimeEntry> programs,
                                u32& count)
{
    return read_directory(record, 4, start, programs, count);
}

// ---- Numbers -----------------------------------------------------------------------------------------

i16 cnc_rdprgnumo8_impl(HandleRecord& record, u32* running, u32* main)
{
    u32 running_number, main_number;
    if (read_running_program_number(record, record.path_index, running_number) ||
        read_main_program_number(record, record.path_index, main_number))
        return RC_UNKNOWN;
    *running = running_number;
    *main = main_number;
    return RC_OK;
}

i16 cnc_rdproginfo_impl(HandleRecord& record, ProgramStore* store)
{
    struct {
        u32 programs, free_programs, memory, free_memory; // those in use and the free ones together
    } answer;
    if (i16 failed = ask(record, {.command = 0x2021}, answer)) return failed;
    u16 system_folders = 0; // the controller may count them as programs
    if (param_bit(record, 11300, 4))
        if (i16 failed = read_sysfolder_count(record, &system_folders)) return failed;
    *store = {answer.programs - answer.free_programs - system_folders, answer.free_programs,
              answer.memory - answer.free_memory, answer.free_memory};
    return RC_OK;
}

i16 read_sysfolder_count(HandleRecord& record, u16* count)
{
    return read_sysfolder_num(record, *count) == 0 ? RC_OK : RC_UNKNOWN;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

// ---- The directory in records ------------------------------------------------------------------------

namespace
{

// How the directory is asked for what callers want: numbers, comments, or all.
constexpr i16 WITH_SIZES[] = {0, 1, 2}, WITH_DATES[] = {0, 1, 3}, NEWER[] = {10, 11, 13};

void carry(const ProgramEntry& entry, i16 type, auto& program)
{
    program.number = entry.number;
    if (type >= 1) std::copy_n(entry.comment, sizeof program.comment, program.comment);
    if (type < 2) return;
    program.size = entry.size;
    if constexpr (requires { program.date; }) std::ranges::copy(entry.date, program.date);
}

void carry(const ProgramTimeEntry& entry, i16, ProgDirTimeEntry& program)
{
    program.number = entry.number;
    std::copy_n(entry.comment, sizeof program.comment, program.comment);
    std::copy_n(entry.time, sizeof program.time, program.time);
}

// `top` is the number to begin with, then that of the first program.
template <typename Entry, typename Top, typename Program>
i16 list_pieces(HandleRecord& record, i16 asked, i16 type, Top* top, i16* count, Program* programs)
{
    constexpr u32 PIECE = 3024 / sizeof(Entry); // 42, or 34 with times
    u32 next = *top;
    const i16 result =
        in_pieces(count, {.of = PIECE, .end = RC_NUMBER, .keep_count = true}, [&](u32 done, u32 n) -> Piece {
            Entry entries[PIECE];
            u32 read = 0;
            if (i16 failed = read_directory(record, asked, next, std::span(entries, n), read))
                return {failed, 0};
            for (u32 i = 0; i < read; ++i) carry(entries[i], type, programs[done + i]);
            if (read > 0) next = entries[read - 1].number + 1;
            return {RC_OK, read};
        });
    if (result == RC_OK && *count > 0) *top = static_cast<Top>(programs->number);
    return result;
}

template <typename Top, typename Program>
i16 list_programs(HandleRecord& record, const i16* types, i16 type, Top* top, i16* count, Program* programs)
{
    if (*count < 1) return RC_LENGTH;
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    return list_pieces<ProgramEntry>(record, types[type], type, top, count, programs);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogdir2(u16 handle, i16 type, i16* top, i16* count,
                                           ProgDirEntry2* programs)
{
    return framed<list_programs<i16, ProgDirEntry2>>(handle, WITH_SIZES, type, top, count, programs);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogdir2o8(u16 handle, i16 type, u32* top, i16* count,
                                             ProgDirEntry2* programs)
{
    return framed<list_programs<u32, ProgDirEntry2>>(handle, WITH_SIZES, type, top, count, programs);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogdir3(u16 handle, i16 type, u32* top, i16* count,
                                           ProgDirEntry3* programs)
{
    return framed<list_programs<u32, ProgDirEntry3>>(handle, WITH_DATES, type, top, count, programs);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogdir4(u16 handle, i16 type, u32 top, i16* count, ProgDirEntry3* programs)
{
    return framed<list_programs<u32, ProgDirEntry3>>(handle, NEWER, type, &top, count, programs);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprgdirtime(u16 handle, u32* top, i16* count, ProgDirTimeEntry* programs)
{
    return framed<list_pieces<ProgramTimeEntry, u32, ProgDirTimeEntry>, Gate::capability>(handle, 4, 0, top,
                                                                                          count, programs);
}

// ---- The directory as a text -------------------------------------------------------------------------

namespace
{

i16 write_directory(HandleRecord& record, i16 type, i32 start, i32 end, std::span<char> text)
{
    constexpr const char* LINES[] = {"%sO%u", "%sO%u%s\n", "%sO%u%s%u"};
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    if (text.empty()) return RC_LENGTH;
    if (start > end) return RC_NUMBER;

    u32 written = 0;
    const auto close = [&](i16 result) {
        text[written] = '%';
        return result;
    };
    do {
        ProgramEntry programs[16];
        u32 count = 0;
        const i16 result = read_program_directory(record, type, start, programs, count);
        if (result == RC_NUMBER && written > 0) break;
        if (result != RC_OK) return result;
        if (count == 0) break;
        for (const ProgramEntry& program : std::span(programs, count)) {
            if (static_cast<i32>(program.number) > end) return close(RC_OK);
            char line[96];
            const char* const head = type == 1 && written == 0 ? "%\n" : "";
            const u32 length = std::snprintf(line, sizeof line, LINES[type], head, program.number,
                                             program.comment, program.size);
            if (written + length >= text.size()) return close(RC_LENGTH);
            std::copy_n(line, length, &text[written]);
            written += length;
        }
        start = static_cast<i32>(programs[count - 1].number + 1);
    } while (start <= end);
    return close(RC_OK);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogdir(u16 handle, i16 type, i16 start, i16 end, u16 length, char* text)
{
    return cnc_rdprogdiro8(handle, type, start, end, length, text);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogdiro8(u16 handle, i16 type, i32 start, i32 end, u16 length, char* text)
{
    return framed(handle, {text}, [&](HandleRecord& record) {
        return write_directory(record, type, start, end, {text, length});
    });
}

// ---- Numbers -----------------------------------------------------------------------------------------

namespace
{

template <typename Numbers>
i16 read_numbers(HandleRecord& record, Numbers* numbers)
{
    u32 running, main;
    if (i16 failed = cnc_rdprgnumo8_impl(record, &running, &main)) return failed;
    numbers->running = static_cast<decltype(numbers->running)>(running);
    numbers->main = static_cast<decltype(numbers->main)>(main);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdprgnum(u16 handle, ProgNumberRecord16* numbers)
{
    return framed<read_numbers<ProgNumberRecord16>>(handle, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprgnumo8(u16 handle, ProgNumberRecord* numbers)
{
    return framed<read_numbers<ProgNumberRecord>>(handle, numbers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprgnumo8_bg(u16 handle, ProgNumberRecord* numbers)
{
    return framed<Gate::capability>(handle, {numbers}, [&](HandleRecord& record) -> i16 {
        i32 read[2];
        if (i16 failed = ask(record, {.command = 0x10A4}, read)) return failed;
        numbers->running = read[0];
        numbers->main = read[1];
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdproginfo(u16 handle, i16 type, i16 length, void* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        constexpr i16 SHORTEST_TEXT = 31;
        if (type != 0 && type != 1) return RC_ATTRIBUTE;
        if (length < (type ? SHORTEST_TEXT : i16{sizeof(ProgInfoRecord)})) return RC_LENGTH;
        ProgramStore store;
        if (i16 failed = cnc_rdproginfo_impl(record, &store)) return failed;
        if (type == 0) {
            *static_cast<ProgInfoRecord*>(info) = {
                static_cast<i16>(store.programs), static_cast<i16>(store.free_programs),
                static_cast<i32>(store.used_memory), static_cast<i32>(store.free_memory)};
            return RC_OK;
        }
        char text[64];
        const i32 end = std::snprintf(text, sizeof text, "%%\n%d\n%d\n%d\n%d\n%%", store.programs,
                                      store.free_programs, store.used_memory, store.free_memory);
        if (end >= length) return RC_LENGTH;
        std::copy_n(text, end + 1, static_cast<char*>(info));
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getsysfolder_num(u16 handle, u16* count)
{
    return framed<read_sysfolder_count, Gate::capability>(handle, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_progdigit(u16 handle, i16* digits)
{
    return framed<Gate::capability>(handle, {digits}, [&](HandleRecord& record) -> i16 {
        *digits = static_cast<i16>(program_digits(record));
        return RC_OK;
    });
}
