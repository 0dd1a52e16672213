#include "cnc/programs/word_search.h"

#include <cctype>
#include <cstring>

#include <kalep/program_text.h>

#include "cnc/programs/program_folders.h"
#include "cnc/programs/program_locks.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/sessions.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// ---- What the controller calls a search --------------------------------------------------------------

constexpr i16 NONE = -1;
struct SearchModes {
    u16 direction;
    i16 modes[6]; // by kind
};

// Without a word of the caller's.
constexpr i16 FIXED_WORD_1 = 259, FIXED_WORD_2 = 515;

constexpr SearchModes FOREGROUND_MODES[] = {
    {0, {0, 1, 2, NONE, NONE, 11}},
    {1, {3, 4, 5, NONE, NONE, 12}},
    {256, {256, NONE, FIXED_WORD_1, NONE, NONE, NONE}},
    {257, {257, NONE, NONE, NONE, NONE, NONE}},
    {258, {258, NONE, NONE, NONE, NONE, NONE}},
    {512, {512, NONE, FIXED_WORD_2, NONE, NONE, NONE}},
    {513, {513, NONE, NONE, NONE, NONE, NONE}},
    {514, {514, NONE, NONE, NONE, NONE, NONE}},
};
constexpr SearchModes POINTER_MODES[] = {
    {0, {7, 8, 2, NONE, NONE, 13}},
    {1, {9, 10, 5, NONE, NONE, 14}},
};
constexpr SearchModes BACKGROUND_MODES[] = {
    {0, {0, 1, 2, NONE, 6, 11}},
    {1, {3, 4, 5, NONE, 6, 12}},
};

constexpr u32 kind_of(const WordSearch& search)
{
    return search.kind & 0xFF;
}

i16 find_mode(HandleRecord& record, std::span<const SearchModes> table, const WordSearch& search, i16& mode)
{
    const auto row = std::ranges::find(table, search.direction, &SearchModes::direction);
    if (row == table.end()) return refuse(record, RC_DATA, 4);
    const u32 kind = kind_of(search);
    mode = kind < std::size(row->modes) ? row->modes[kind] : NONE;
    return mode == NONE ? refuse(record, RC_DATA, 3) : i16{RC_OK};
}

// ---- Requests ----------------------------------------------------------------------------------------

// `ask_for` sends the question.
template <typename Ask>
i16 ask_search(HandleRecord& record, const Program& program, const WordSearch& search, i16 mode, Ask ask_for)
{
    constexpr u32 PATH = 256, LONGEST = 240;
    const u32 longest = kind_of(search) == 5 ? LONGEST : 127;
    if (search.word.size() > longest) return refuse(record, RC_DATA, 6);
    char data[PATH + LONGEST];
    copy_text(program.path(), std::span(data).first(PATH));
    const u32 length = PATH + search.word.copy(data + PATH, LONGEST);

    const u32 options = search.kind & 0x700;
    const u8 option = record.options[OPTION_SEARCH_FLAG] ? 0x40 : 0;
    return ask_for(Question{.command = 0x2113,
                            .queue = program_queue(record),
                            .arg1 = search.line,
                            .arg2 = mode | options << 8,
                            .arg3 = search.count,
                            .data = std::span<const char>(data, length),
                            .type = DATA_BYTES_4,
                            .flags = static_cast<u8>(IN_FOREGROUND | program.flags() | option)});
}

} // namespace

i16 search_program_word(HandleRecord& record, const Program& program, const WordSearch& search)
{
    const bool by_pointer = search.direction <= 1 && record.options[LIBOPT_SEARCHWORD_PNTR] &&
                            record.node_work_area->config.capability_bits & 0x80;
    std::span<const SearchModes> modes = FOREGROUND_MODES;
    if (by_pointer) modes = POINTER_MODES;
    i16 mode;
    if (i16 refused = find_mode(record, modes, search, mode)) return refused;
    WordSearch wanted = search;
    if (mode == FIXED_WORD_1 || mode == FIXED_WORD_2) {
        wanted.line = 0;
        wanted.count = 1;
        wanted.word = "0/0";
    }
    if (wanted.count == 0) return refuse(record, RC_DATA, 5);
    return ask_search(record, program, wanted, mode, [&](Question question) {
        return ask_quickly(record, 0x20AE, 0x223A, [&](u16 command) -> i16 {
            question.command = command;
            if (record.options[LIBOPT_ASYNC_SEARCHWORD]) return kernel_request_async_start(record, question);
            return ask(record, question);
        });
    });
}

i16 search_program_data(HandleRecord& record, const Program& program, WordSearch search, u16 family)
{
    if (kind_of(search) == 2) search.direction = 0;
    search.direction += family == 0 ? 256 : 512;
    return search_program_word(record, program, search);
}

i16 search_program_result(HandleRecord& record, u32* result)
{
    const i16 queue = program_queue(record);
    for (const u16 command : {0x20AE, 0x223A}) { // a search that still runs
        Reply found;
        const i16 collected =
            kernel_request_async_end(record, {.command = command, .queue = queue}, {}, found);
        if (collected == RC_NOT_AVAILABLE) continue;
        if (collected != RC_OK) return collected;
        if (found != RC_OK) return found;
    }
    return ask(record, {.command = 0x20AF, .queue = queue}, *result);
}

i16 search_program_word_bgedt(HandleRecord& record, const Program& program, const WordSearch& search)
{
    i16 mode;
    if (i16 refused = find_mode(record, BACKGROUND_MODES, search, mode)) return refused;
    return ask_search(record, program, search, mode, [&](const Question& question) -> i16 {
        return until_free(record, [&] { return ask(record, question); });
    });
}

i16 search_program_result_bgedt(HandleRecord& record, u32* result)
{
    return ask(record, {.command = 0x2114, .queue = program_queue(record)}, *result);
}

i16 cnc_pdf_replaceword_all_impl(HandleRecord& record, Text path, u32 first, u32 second, u16 kind,
                                 Text old_word, Text new_word)
{
    constexpr u32 LONGEST = 28, WORD = 128;
    if (kind > 4 || kind == 2) return refuse(record, RC_DATA, 3);
    if (old_word.empty() || old_word.size() > LONGEST) return refuse(record, RC_DATA, 4);
    if (new_word.size() > LONGEST) return refuse(record, RC_DATA, 5);
    return until_free(record, [&] {
        return ask_by_name(record,
                           {.command = 0x214F,
                            .queue = program_queue(record),
                            .arg1 = first,
                            .arg2 = second,
                            .arg3 = kind,
                            .flags = IN_FOREGROUND},
                           {{path, 256, 1}, {old_word, WORD}, {new_word, WORD}});
    });
}

// ---- Searches that keep the program from being executed ----------------------------------------------

namespace
{

i16 search_mdi_program(HandleRecord& record, const WordSearch& search)
{
    i32 mode;
    if (read_operation_mode(record, record.path_index, mode) != 0) return RC_UNKNOWN;
    return mode == 0 ? search_program_word_bgedt(record, "MDI", search) : i16{RC_MODE};
}

i16 search_locked(HandleRecord& record, Text path, const WordSearch& search)
{
    constexpr i16 LOCKED_BY_OTHERS = 8;
    const i16 locked = pglock_set_exec(record, path);
    const bool needs_none = locked == RC_DATA && record.detail_error == 3;
    if (locked != RC_OK && !needs_none) {
        if (locked == RC_DATA) return refuse(record, RC_DATA, 1);
        return locked == LOCKED_BY_OTHERS ? locked : i16{RC_SYSTEM};
    }
    const i16 result = search_program_word_bgedt(record, path, search);
    if (locked != RC_OK) return result;
    const u16 detail = record.detail_error;
    const i16 unlocked = pglock_give_back(record, path);
    return result == RC_OK ? unlocked : refuse(record, result, detail);
}

bool is_mdi(Text path)
{
    return std::ranges::equal(path, std::string_view("MDI"), {},
                              [](u8 letter) { return std::toupper(letter); });
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

i16 search_word(HandleRecord& record, Program program, u32 line, u32 kind, i16 direction, u32 count,
                const char* word)
{
    const u32 option = record.options[OPTION_SEARCH_KIND_100] ? 0x100 : 0;
    return search_program_word(record, program,
                               {line, kind | option, static_cast<u16>(direction), count, word});
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_searchword(u16 handle, u32 program, u32 line, u32 kind, i16 direction,
                                           u32 count, const char* word)
{
    return framed<search_word, Gate::capability>(handle, program, line, kind, direction, count, word);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_searchword(u16 handle, const char* path, u32 line, u32 kind,
                                               i16 direction, u32 count, const char* word)
{
    return framed<search_word, Gate::capability>(handle, path, line, kind, direction, count, word);
}

KALEP_EXPORT i16 KALEP_CALL cnc_searchresult(u16 handle, u32* result)
{
    return framed<search_program_result, Gate::capability>(handle, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_searchresult(u16 handle, u32* result)
{
    return cnc_searchresult(handle, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_dssearch(u16 handle, const char* path, u32 line, u32 kind, i16 direction,
                                             u32 count, const char* word, i16 family)
{
    return framed<Gate::capability>(handle, {path, kind == 2 ? "" : word}, [&](HandleRecord& record) {
        const u32 options = (record.options[OPTION_DATA_SEARCH_KIND_200] ? 0x200 : 0) |
                            (record.options[OPTION_DATA_SEARCH_KIND_400] ? 0x400 : 0);
        return search_program_data(record, path,
                                   {line, kind | options, static_cast<u16>(direction), count, word}, family);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_searchword_bgedt(u16 handle, const char* path, u32 line, u32 kind,
                                                     i16 direction, u32 count, const char* word)
{
    return framed<Gate::capability>(handle, {path, word}, [&](HandleRecord& record) {
        return search_program_word_bgedt(record, path,
                                         {line, kind, static_cast<u16>(direction), count, word});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_searchresult_bgedt(u16 handle, u32* result)
{
    return framed<search_program_result_bgedt, Gate::capability>(handle, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_searchword2(u16 handle, u32 program, u32 line, u32 kind, i16 direction,
                                            u32 count, const char* word)
{
    return framed<Gate::capability>(handle, {word}, [&](HandleRecord& record) -> i16 {
        const WordSearch search = {line, kind, static_cast<u16>(direction), count, word};
        if (program == MDI_PROGRAM) return search_mdi_program(record, search);
        char path[256 + sizeof(ProgramName)];
        if (i16 failed = cnc_rdpdf_curdir_impl(record, 2, path)) return failed;
        ProgramName name;
        return search_locked(record, std::strcat(path, format_o_number(program, name)), search);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_searchword2(u16 handle, const char* path, u32 line, u32 kind,
                                                i16 direction, u32 count, const char* word)
{
    return framed<Gate::capability>(handle, {word}, [&](HandleRecord& record) -> i16 {
        if (!path) return RC_NOT_AVAILABLE;
        const WordSearch search = {line, kind, static_cast<u16>(direction), count, word};
        if (is_mdi(path)) return search_mdi_program(record, search);
        if (!Text(path).starts_with("//")) return refuse(record, RC_DATA, 1);
        return search_locked(record, path, search);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_searchresult2(u16 handle, u32* result)
{
    return cnc_pdf_searchresult_bgedt(handle, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_searchresult2(u16 handle, u32* result)
{
    return cnc_pdf_searchresult_bgedt(handle, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_replaceword_all(u16 handle, const char* path, u32 first, u32 second,
                                                    u16 kind, const char* old_word, const char* new_word)
{
    return framed<cnc_pdf_replaceword_all_impl, Gate::capability>(handle, path, first, second, kind, old_word,
                                                                  new_word);
}
