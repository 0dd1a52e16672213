#include "cnc/programs/executing_program.h"

#include <cstring>

#include <kalep/program_text.h>

#include "cnc/programs/program.h"
#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/tables/path_tables.h"
#include "core/tables/program_tables.h"

namespace kalep
{

i16 cnc_exeprgname_impl(HandleRecord& record, u32* number, char (&name)[36])
{
    const u32 path = record.path_index;
    const bool read =
        !read_exeprgname_record(record, path, name) && !read_running_program_number(record, path, *number);
    return read ? RC_OK : RC_UNKNOWN;
}

i16 cnc_exeprgname2_impl(HandleRecord& record, char (&path)[256])
{
    if (read_exeprgname2_record(record, record.path_index, path) != 0) return RC_UNKNOWN;
    path[255] = '\0';
    return RC_OK;
}

i16 cnc_rdseqnum_impl(HandleRecord& record, u32* number)
{
    return read_sequence_number(record, record.path_index, *number) == 0 ? RC_OK : RC_UNKNOWN;
}

i16 cnc_rdseqnum_bg_impl(HandleRecord& record, u32* number)
{
    return read_sequence_number_bg(record, record.path_index, *number) == 0 ? RC_OK : RC_UNKNOWN;
}

i16 cnc_rdblkcount_impl(HandleRecord& record, i32* count)
{
    u32 blocks;
    if (read_block_count(record, record.path_index, blocks) != 0) return RC_UNKNOWN;
    *count = static_cast<i32>(blocks);
    return RC_OK;
}

// ---- The text around the running block ---------------------------------------------------------------

namespace
{

// Where a sign stands outside of comments; the text's size without one.
std::size_t find_sign(std::string_view text, char sign)
{
    bool in_comment = false;
    std::size_t place = 0;
    for (; place < text.size(); ++place) {
        const char letter = text[place];
        if (letter == sign && !in_comment) break;
        if (letter == '(' || letter == ')') in_comment = letter == '(';
    }
    return place;
}

// Takes the text up to a sign outside of comments, and the sign.
std::string_view take_until(std::string_view& text, char sign)
{
    const std::string_view taken = text.substr(0, find_sign(text, sign) + 1);
    text.remove_prefix(taken.size());
    return taken;
}

struct ExecSource {
    char bytes[2048];
    std::string_view text;

    i16 read(HandleRecord& record, Table ring)
    {
        constexpr i32 TRIES = 10;
        u32 length;
        if (read_exec_program_text(record, ring, record.path_index, bytes, length, TRIES) != 0)
            return RC_UNKNOWN;
        text = {bytes, strnlen(bytes, length)};
        return RC_OK;
    }
};

// As cnc_rdexecprog3 counts them. Where nothing is known, the text tells: a "|" divides it in two.
u8 count_parts(const HandleRecord& record, std::string_view text)
{
    const u8 known = record.node_work_area->config.exec_text_parts;
    return known == 0 && find_sign(text, '|') < text.size() ? u8{2} : known;
}

i16 read_exec_text(HandleRecord& record, ExecTextForm form, std::span<char> text, ExecBlocks& blocks)
{
    if (text.empty()) return RC_LENGTH;
    ExecSource source;
    if (i16 failed = source.read(record, EXEC_TEXT)) return failed;
    const u8 parts = count_parts(record, source.text);
    if (parts == 2) take_until(source.text, '|');
    blocks = copy_exec_text(source.text, form, parts > 0, text);
    return RC_OK;
}

ExecTextForm form_from_running(const HandleRecord& record)
{
    return record.options[OPTION_MARKED_BLOCKS] ? ExecTextForm::with_marks : ExecTextForm::from_running;
}

i16 read_whole_exec_text(HandleRecord& record, std::span<char> text, ExecBlocks& blocks)
{
    return read_exec_text(record, ExecTextForm::whole, text, blocks);
}

i16 read_exec_text_from_running(HandleRecord& record, std::span<char> text, ExecBlocks& blocks)
{
    return read_exec_text(record, form_from_running(record), text, blocks);
}

i16 read_exec_text_bg(HandleRecord& record, std::span<char> text, ExecBlocks& blocks)
{
    if (text.empty()) return RC_LENGTH;
    ExecSource source;
    if (i16 failed = source.read(record, EXEC_TEXT_BG)) return failed;
    blocks = copy_exec_text(source.text, ExecTextForm::from_running, false, text);
    return RC_OK;
}

} // namespace

ExecBlocks copy_exec_text(std::string_view source, ExecTextForm form, bool split, std::span<char> text)
{
    constexpr char RUNNING = '>', OTHER = ' ';
    const bool with_marks = form == ExecTextForm::with_marks;
    if (!with_marks && source.starts_with(" >"))
        source.remove_prefix(1); // nothing ran before
    else if (form == ExecTextForm::from_running && source.starts_with(OTHER))
        do take_until(source, ';');
        while (split && !source.empty() && source[0] != RUNNING);

    const std::span room = text.first(text.size() - 1);
    u32 length = 0;
    u16 blocks = 0, running = 0;
    while (!source.empty() && length < room.size()) {
        std::string_view block = take_until(source, ';');
        if (block[0] == RUNNING || block[0] == OTHER) {
            ++blocks;
            if (block[0] == RUNNING) running = blocks;
            if (!with_marks) block.remove_prefix(1);
        }
        length += block.copy(&room[length], room.size() - length);
    }
    std::ranges::replace(room.first(length), ';', '\n');
    text[length] = '\0';
    // Without its mark, the running block is the one behind the first.
    const bool follows = form == ExecTextForm::whole && !split && blocks > 0;
    return {static_cast<u16>(length), blocks, running ? running : follows ? u16{2} : u16{1}};
}

i16 cnc_rdexecprog_impl(HandleRecord& record, u32* blocks, std::span<char> text, u32* length)
{
    ExecBlocks read;
    if (i16 failed = read_exec_text_from_running(record, text, read)) return failed;
    *blocks = read.blocks;
    *length = read.length;
    return RC_OK;
}

i16 cnc_rdexecprog2_impl(HandleRecord& record, u32* length, u16* blocks, u16* current, std::span<char> text)
{
    ExecBlocks read;
    if (i16 failed = read_whole_exec_text(record, text, read)) return failed;
    *length = read.length;
    *blocks = read.blocks;
    *current = read.current;
    return RC_OK;
}

// ---- Machining times ---------------------------------------------------------------------------------

i16 cnc_rdproctime_impl(HandleRecord& record, std::span<ProcTime> times, u32* count)
{
    struct {
        u32 program, times[3];
    } answer[PROC_TIMES];
    const std::span wanted(answer, std::min<u32>(times.size(), PROC_TIMES));
    const Piece read = ask_list(record, {.command = 0x1020, .arg2 = wanted.size() - 1}, room_for(wanted));
    if (read.result != RC_OK) return read.result;
    *count = read.count;
    for (u32 i = 0; i < read.count; ++i) {
        times[i] = {.program = answer[i].program};
        std::ranges::transform(answer[i].times, times[i].times,
                               [](u32 time) { return static_cast<u16>(time); });
    }
    return RC_OK;
}

i16 cnc_rdproctime2_impl(HandleRecord& record, std::span<ProcTime2> times, u32* count)
{
    if (times.size() < PROC_TIMES) return RC_LENGTH;
    const Output room = room_for(times.first(PROC_TIMES));
    const Piece read = ask_list(record, {.command = 0x10AE, .arg2 = PROC_TIMES - 1}, room);
    *count = read.count;
    return read.result;
}

i16 cnc_rdproctime3_impl(HandleRecord& record, Text program, u16 (&times)[4])
{
    if (program.empty()) return RC_DATA;
    return ask_by_name(record, {.command = 0x211E}, {{program, 255, 1}, {"", 1}}, times);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

// ---- Names and numbers -------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_exeprgname(u16 handle, ExePrgNameRecord* program)
{
    return framed(handle, {program}, [&](HandleRecord& record) -> i16 {
        char name[36];
        u32 number;
        if (i16 failed = cnc_exeprgname_impl(record, &number, name)) return failed;
        copy_string(name, program->name);
        program->number = static_cast<i32>(number);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_exeprgname2(u16 handle, char* path)
{
    return framed(handle, {path}, [&](HandleRecord& record) -> i16 {
        char read[256];
        if (i16 failed = cnc_exeprgname2_impl(record, read)) return failed;
        std::strcpy(path, read);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_exeprgname_bg(u16 handle, ExePrgNameRecord* program)
{
    return framed(handle, {program}, [&](HandleRecord& record) -> i16 {
        u32 number;
        if (read_running_program_number_bg(record, record.path_index, number) != 0) return RC_UNKNOWN;
        ProgramName name = "";
        if (number >= 1 && number <= 99999999) format_o_number(number, name);
        copy_text(name, program->name);
        program->number = static_cast<i32>(number);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_exeprginf(u16 handle, ExePrgInfoRecord* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        ExePrgInfoRecord read;
        if (read_exec_program_info(record, record.path_index, read) != 0) return RC_UNKNOWN;
        for (char* end : {std::end(read.text1), std::end(read.text2), std::end(read.text3)}) end[-1] = '\0';
        *info = read;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dncprgname(u16 handle, ExePrgNameRecord* program)
{
    return framed<Gate::capability>(handle, {program}, [&](HandleRecord& record) -> i16 {
        char name[36];
        i32 number;
        if (read_dnc_program_name(record, record.path_index, name, number) != 0) return RC_NOT_AVAILABLE;
        if (number == -2) return RC_CNC_CODE_9; // it runs without a program
        if (number < 0) return refuse(record, RC_DATA, number == -1);
        copy_string(name, program->name);
        program->number = number;
        return RC_OK;
    });
}

namespace
{

template <auto read>
i16 read_seqnum(HandleRecord& record, SeqNumRecord* sequence)
{
    u32 number;
    const i16 result = read(record, &number);
    if (result == RC_OK) sequence->number = static_cast<i32>(number);
    return result;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdseqnum(u16 handle, SeqNumRecord* sequence)
{
    return framed<read_seqnum<cnc_rdseqnum_impl>>(handle, sequence);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdseqnum_bg(u16 handle, SeqNumRecord* sequence)
{
    return framed<read_seqnum<cnc_rdseqnum_bg_impl>, Gate::capability>(handle, sequence);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdblkcount(u16 handle, i32* count)
{
    return framed<cnc_rdblkcount_impl, Gate::capability>(handle, count);
}

// ---- The text around the running block ---------------------------------------------------------------

namespace
{

using ReadBlocks = i16 (*)(HandleRecord& record, std::span<char> text, ExecBlocks& blocks);

i16 copy_blocks(HandleRecord& record, ReadBlocks read, u16* length, i16* blocks, i16* current, char* text)
{
    ExecBlocks found;
    if (i16 failed = read(record, {text, *length}, found)) return failed;
    *length = found.length;
    *blocks = static_cast<i16>(found.blocks);
    if (current) *current = static_cast<i16>(found.current);
    return RC_OK;
}

void fill_part(ExecProgPart& part, std::string_view source, ExecTextForm form, bool split)
{
    const ExecBlocks found = copy_exec_text(source, form, split, part.text);
    part.length = found.length;
    part.blocks = found.blocks;
    part.current = found.current;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdexecprog(u16 handle, u16* length, i16* blocks, char* text)
{
    return framed<copy_blocks, Gate::capability>(handle, read_exec_text_from_running, length, blocks,
                                                 Optional<i16>{}, text);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdexecprog2(u16 handle, u16* length, i16* blocks, i16* current, char* text)
{
    return framed<copy_blocks, Gate::capability>(handle, read_whole_exec_text, length, blocks, current, text);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdexecprog3(u16 handle, i16* parts, ExecProgRecord3* program)
{
    return framed<Gate::capability>(handle, {parts, program}, [&](HandleRecord& record) -> i16 {
        ExecSource source;
        if (i16 failed = source.read(record, EXEC_TEXT)) return failed;
        *program = {};
        *parts = count_parts(record, source.text);
        if (*parts == 0) {
            fill_part(program->b, source.text, form_from_running(record), false);
            return RC_OK;
        }
        if (*parts == 2) {
            std::string_view first = take_until(source.text, '|');
            if (first.ends_with('|')) first.remove_suffix(1);
            fill_part(program->b, first, ExecTextForm::whole, true);
        }
        fill_part(program->a, source.text, ExecTextForm::whole, true);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdexecprog_bg(u16 handle, u16* length, i16* blocks, char* text)
{
    return framed<copy_blocks, Gate::capability>(handle, read_exec_text_bg, length, blocks, Optional<i16>{},
                                                 text);
}

// ---- Machining times ---------------------------------------------------------------------------------

namespace
{

template <typename Time, auto read, typename Record>
i16 copy_times(HandleRecord& record, Record* times)
{
    Time found[PROC_TIMES];
    u32 count;
    if (i16 failed = read(record, std::span(found), &count)) return failed;
    times->count = static_cast<i16>(count);
    for (u32 i = 0; i < count; ++i) {
        auto& entry = times->entries[i];
        std::memcpy(&entry.program, &found[i].program, sizeof entry.program);
        entry.time1 = static_cast<i16>(found[i].times[0]);
        entry.time2 = static_cast<u8>(found[i].times[1]);
        entry.time3 = static_cast<u8>(found[i].times[2]);
    }
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdproctime(u16 handle, ProcTimeRecord* times)
{
    return framed<copy_times<ProcTime, cnc_rdproctime_impl, ProcTimeRecord>, Gate::capability>(handle, times);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdproctime2(u16 handle, ProcTimeRecord2* times)
{
    return framed<copy_times<ProcTime2, cnc_rdproctime2_impl, ProcTimeRecord2>, Gate::capability>(handle,
                                                                                                  times);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdproctime3(u16 handle, const char* program, u16* time)
{
    return framed<Gate::capability>(handle, {program, time}, [&](HandleRecord& record) -> i16 {
        u16 times[4];
        if (i16 failed = cnc_rdproctime3_impl(record, program, times)) return failed;
        std::copy_n(times, 3, time);
        return RC_OK;
    });
}

// ---- Alarms ------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdalarmchar(u16 handle, i16* a, u16* b)
{
    return framed<Gate::capability>(handle, {a, b}, [&](HandleRecord& record) -> i16 {
        struct Row {
            i16 a;
            u16 b;
        } row;
        constexpr PathField<Row> read_alarm_char{{.symbol = 251, .row = sizeof(Row)}};
        if (read_alarm_char(record, record.path_index, row) != 0) return RC_UNKNOWN;
        *a = row.a > 0 && row.b == 0 ? i16{0} : row.a;
        *b = row.b;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdalmblkinfo(u16 handle, char* text, u32* block, u16* c, u16* d)
{
    return framed<Gate::capability>(handle, {text, block, c, d}, [&](HandleRecord& record) -> i16 {
        struct Row {
            char text1[212], text2[36];
            u32 block; // from 1 on
            u16 c, d;
        } row;
        constexpr PathField<Row> read_alarm_block_info{{.symbol = 316, .row = sizeof(Row)}};
        if (read_alarm_block_info(record, record.path_index, row) != 0) return RC_UNKNOWN;
        const Text parts[] = {row.text1, row.text2};
        for (const Text& part : parts) text += part.copy(text, part.size());
        *text = '\0';
        *block = row.block - 1;
        *c = row.c;
        *d = row.d;
        return RC_OK;
    });
}

// ---- The schedule ------------------------------------------------------------------------------------

namespace
{

// Records that are read are sent, too.
template <typename Entry>
i16 move_schedule(HandleRecord& record, u16 command, u16 first, u16 last, Entry* entries)
{
    constexpr u16 ENTRIES = 20;
    if (first < 1 || first > ENTRIES || last < 1 || last > ENTRIES) return RC_DATA;
    if (first > last) return RC_OK;
    const std::span moved(entries + first - 1, entries + last);
    Output answer;
    if constexpr (!std::is_const_v<Entry>) answer = moved;
    return ask(record, {.command = command, .arg1 = first, .arg2 = last, .data = moved}, answer);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdscdldat(u16 handle, u16 first, u16 last, u16, ScheduleRecord* entries)
{
    return framed<move_schedule<ScheduleRecord>>(handle, 0x10B8, first, last, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrscdldat(u16 handle, u16 first, u16 last, u16, const ScheduleRecord* entries)
{
    return framed<move_schedule<const ScheduleRecord>>(handle, 0x10B9, first, last, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdscdlinfo(u16 handle, u16* a, u16* b, u16* c, uint8_t* data)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        struct {
            u16 a, b, c, unused[3];
            u8 data[40];
            u16 unused2;
        } answer;
        if (i16 failed =
                ask(record, {.command = 0x10BA, .type = DATA_BYTES, .length = sizeof answer}, answer))
            return failed;
        if (a) *a = answer.a;
        if (b) *b = answer.b;
        if (c) *c = answer.c;
        if (data) std::ranges::copy(answer.data, data);
        return RC_OK;
    });
}
