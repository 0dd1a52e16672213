#include "cnc/programs/program_text.h"

#include <optional>

#include <kalep/program_text.h>

#include "cnc/programs/memory_card.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/stream.h"

namespace kalep
{

namespace
{

// ---- Reading -----------------------------------------------------------------------------------------

// Takes what comes, up to the end of the program: the "%" outside of comments, which end with their line.
Reply take_lines(Stream& stream, u32* lines, char* text, u32* length)
{
    u32 room = *length;
    u32 comments = 0; // that are open
    bool at_end = false;
    *lines = *length = 0;
    while (!at_end && room > 0) {
        u32 bytes;
        if (stream.read_some(std::span(text + *length, room), bytes) != RC_OK) break;
        room -= bytes;
        char last;
        do {
            last = text[(*length)++];
            if (last == '(') ++comments;
            if (last == ')' && comments > 0) --comments;
            if (last == '\n') comments = 0;
            at_end = last == '%' && comments == 0;
            if (last == '\n' || at_end) ++*lines;
        } while (--bytes > 0 && !at_end && last != '\0');
    }
    const i16 read = stream.result();
    Reply end = stream.end();
    if (end == RC_OK && read != SESSION_ENDED) end.result = read;
    return end;
}

// `start` completes the question and opens its stream.
template <typename Start>
Reply read_lines(HandleRecord& record, const Program& program, u32 line, u32* lines, char* text, u32* length,
                 Start start)
{
    char path[PROGRAM_FIELD];
    copy_text(program.path(), path);
    const u8 option = record.options[OPTION_LINES_FLAG] ? 0x40 : 0;
    Question question = {.command = 0x208F,
                         .queue = program_queue(record),
                         .arg1 = line,
                         .arg2 = *lines,
                         .data = std::span<const char>(path),
                         .type = DATA_BYTES_4,
                         .flags = static_cast<u8>(program.flags() | option)};
    std::optional<Stream> stream;
    const auto open = [&] { return stream.emplace(record, question).result(); };
    const i16 started = start(question, open);
    return started == RC_OK ? take_lines(*stream, lines, text, length) : Reply{started};
}

i16 read_program_exec_lines(HandleRecord& record, Program program, u32 line, u32* lines, char* text,
                            u32* length)
{
    const Reply end =
        read_lines(record, program, line, lines, text, length, [&](Question& question, auto open) {
            question.flags |= IN_FOREGROUND;
            question.arg3 = 1;
            return until_free(record, open);
        });
    return end == RC_OK && end.answer_byte & 0x40 ? i16{16} : end;
}

} // namespace

i16 read_program_lines(HandleRecord& record, Program program, u32 line, u32* lines, char* text, u32* length)
{
    return read_lines(record, program, line, lines, text, length, [&](Question& question, auto open) {
        question.flags |= IN_FOREGROUND;
        return ask_quickly(record, 0x208F, 0x2238, [&](u16 command) {
            question.command = command;
            return open();
        });
    });
}

i16 read_program_lines2(HandleRecord& record, Program program, u32 line, u32* lines, char* text, u32* length)
{
    record.options[OPTION_LINES_FLAG] = 0;
    const i16 result = read_program_lines(record, program, line, lines, text, length);
    record.options[OPTION_LINES_FLAG] = 1;
    return result;
}

i16 cnc_rdpdf_line_bgedt_impl(HandleRecord& record, Program program, u32 line, u32* lines, char* text,
                              u32* length)
{
    return read_lines(record, program, line, lines, text, length, [](Question& question, auto open) {
        question.command = 0x2112;
        return open();
    });
}

// ---- Editing -----------------------------------------------------------------------------------------

namespace
{

constexpr u32 LONGEST_LINES = 1740, LONGEST_CHARACTERS = 716;

struct Edit {
    u16 command;
    u32 line, argument2 = 0, argument3 = 0;
    std::span<const char> text = {};
    u8 flags = 0;
};

i16 send_edit(HandleRecord& record, const Program& program, const Edit& edit)
{
    return ask_by_name(record,
                       {.command = edit.command,
                        .queue = program_queue(record),
                        .arg1 = edit.line,
                        .arg2 = edit.argument2,
                        .arg3 = edit.argument3,
                        .flags = static_cast<u8>(IN_FOREGROUND | program.flags() | edit.flags)},
                       {{program.path(), PROGRAM_FIELD, 1},
                        {std::string_view(edit.text.data(), edit.text.size()), edit.text.size()}});
}

i16 edit_characters(HandleRecord& record, const Program& program, const Edit& edit)
{
    if (edit.text.size() > LONGEST_CHARACTERS) return refuse(record, RC_DATA, 3);
    return until_free(record, [&] { return send_edit(record, program, edit); });
}

} // namespace

i16 write_program_lines(HandleRecord& record, Program program, u32 line, std::span<const char> text)
{
    if (i16 in_use = memcard_check_path(record, program.path())) return in_use;
    if (text.size() > LONGEST_LINES) return refuse(record, RC_DATA, 3);
    const u8 option = record.options[LIBOPT_PROG_CHECK_CMNT] ? 0x40 : 0;
    return ask_quickly(record, 0x208C, 0x2237, [&](u16 command) {
        return send_edit(record, program, {command, line, 0, 0, text, option});
    });
}

i16 delete_program_lines(HandleRecord& record, Program program, u32 line, u32 count)
{
    if (i16 in_use = memcard_check_path(record, program.path())) return in_use;
    return ask_quickly(record, 0x2091, 0x2239,
                       [&](u16 command) { return send_edit(record, program, {command, line, count}); });
}

i16 cnc_wrpdf_char_impl(HandleRecord& record, Program program, u32 line, u32 column,
                        std::span<const char> text)
{
    return edit_characters(record, program, {0x2168, line, column, 0, text});
}

i16 cnc_pdf_delchar_impl(HandleRecord& record, Program program, u32 line, u32 column, u32 count)
{
    if (i16 in_use = memcard_check_path(record, program.path())) return in_use;
    return edit_characters(record, program, {0x2169, line, column, count});
}

i16 cnc_pdf_replacechar_impl(HandleRecord& record, Program program, u32 line, u32 column, u32 count,
                             std::span<const char> text)
{
    return edit_characters(record, program, {0x216A, line, column, count, text});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_line(u16 handle, const char* path, u32 line, char* text, u32* lines,
                                           u32* length)
{
    return framed<read_program_lines, Gate::capability>(handle, path, line, lines, text, length);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogline(u16 handle, u32 program, u32 line, char* text, u32* lines,
                                           u32* length)
{
    return framed<read_program_lines, Gate::capability>(handle, program, line, lines, text, length);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_line2(u16 handle, const char* path, u32 line, char* text, u32* lines,
                                            u32* length)
{
    return framed<read_program_lines2, Gate::capability>(handle, path, line, lines, text, length);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogline2(u16 handle, u32 program, u32 line, char* text, u32* lines,
                                            u32* length)
{
    return framed<read_program_lines2, Gate::capability>(handle, program, line, lines, text, length);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprogdata(u16 handle, u32 program, u32 line, char* text, u32* lines,
                                           u32* length)
{
    return cnc_rdprogline2(handle, program, line, text, lines, length);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_execline(u16 handle, const char* path, u32 line, char* text, u32* lines,
                                               u32* length)
{
    return framed<read_program_exec_lines, Gate::capability>(handle, path, line, lines, text, length);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_line_bgedt(u16 handle, const char* path, u32 line, char* text,
                                                 u32* lines, u32* length)
{
    return framed<cnc_rdpdf_line_bgedt_impl, Gate::capability>(handle, path, line, lines, text, length);
}

namespace
{

// A length that callers make negative is too long for every text.
std::span<const char> text_of(const char* text, i32 length)
{
    return {text, static_cast<u32>(length)};
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_wrpdf_line(u16 handle, const char* path, u32 line, const char* text,
                                           i32 length)
{
    return framed<Gate::capability>(handle, {path, text}, [&](HandleRecord& record) {
        return write_program_lines(record, path, line, text_of(text, length));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrprogline(u16 handle, u32 program, u32 line, const char* text, i32 length)
{
    return framed<Gate::capability>(handle, {text}, [&](HandleRecord& record) {
        const i16 result = write_program_lines(record, program, line, text_of(text, length));
        if (result == RC_DATA && record.detail_error == 5) {
            constexpr std::string_view SIGNS = "\\:;";
            const std::string_view start(text, std::min(length, 200));
            const std::size_t sign = start.find_first_of(SIGNS);
            record.detail_error2 = sign == start.npos ? 0 : SIGNS.find(start[sign]) + 1;
        }
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_delline(u16 handle, const char* path, u32 line, u32 count)
{
    return framed<delete_program_lines, Gate::capability>(handle, path, line, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delprogline(u16 handle, u32 program, u32 line, u32 count)
{
    return framed<delete_program_lines, Gate::capability>(handle, program, line, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpdf_char(u16 handle, const char* path, u32 line, u32 column,
                                           const char* text, i32 length)
{
    return framed<Gate::capability>(handle, {path, text}, [&](HandleRecord& record) {
        return cnc_wrpdf_char_impl(record, path, line, column, text_of(text, length));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_delchar(u16 handle, const char* path, u32 line, u32 column, u32 count)
{
    return framed<cnc_pdf_delchar_impl, Gate::capability>(handle, path, line, column, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_replacechar(u16 handle, const char* path, u32 line, u32 column, u32 count,
                                                const char* text, i32 length)
{
    return framed<Gate::capability>(handle, {path, text}, [&](HandleRecord& record) {
        return cnc_pdf_replacechar_impl(record, path, line, column, count, text_of(text, length));
    });
}
