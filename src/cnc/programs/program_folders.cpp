#include "cnc/programs/program_folders.h"

#include <cstring>

#include "cnc/programs/memory_card.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/records.h"
#include "core/tables/program_tables.h"

namespace kalep
{

// ---- Drives ------------------------------------------------------------------------------------------

i16 cnc_rdpdf_drive_impl(HandleRecord& record, u32* count, DriveName* drives)
{
    for (*count = 0; *count < MAX_DRIVES; ++*count) {
        const i16 result = ask_patiently(record, {.command = 0x2074, .arg1 = *count}, drives[*count]);
        if (result == RC_NUMBER) break; // there are no more
        if (result != RC_OK) return result;
    }
    return RC_OK;
}

namespace
{

i16 read_drive(HandleRecord& record, u16 command, Text drive, u16 kind, std::span<u32> values)
{
    constexpr u32 PLACES[] = {2, 1, 4, 3}; // of the values in the answer
    u32 answer[5];
    if (i16 failed = ask_by_name(record, {.command = command, .arg1 = kind}, {{drive, 9}}, answer))
        return failed;
    for (u32 i = 0; i < values.size(); ++i) values[i] = answer[PLACES[i]];
    return RC_OK;
}

} // namespace

i16 cnc_rdpdf_inf_impl(HandleRecord& record, Text drive, u16 kind, u32* values)
{
    return read_drive(record, 0x2075, drive, kind, {values, 4});
}

// ---- Folders -----------------------------------------------------------------------------------------

Reply cnc_rdpdf_curdir_impl(HandleRecord& record, u16 kind, char* path)
{
    char answer[256] = {};
    const std::span room = std::span(answer).first(255);
    const Reply reply = ask(record, {.command = 0x2076, .arg1 = kind}, room);
    if (reply == RC_OK) std::strcpy(path, answer);
    return reply;
}

i16 cnc_wrpdf_curdir_impl(HandleRecord& record, u16 kind, Text path)
{
    return ask_by_name(record, {.command = 0x2077, .queue = program_queue(record), .arg1 = kind},
                       {{path, FOLDER_FIELD, 1}});
}

namespace
{

u8 folder_flags(const HandleRecord& record)
{
    return record.options[OPTION_FOLDERS_FLAG] ? 0x20 : 0;
}

template <typename Entry>
Piece read_entries(HandleRecord& record, const Question& question, Text folder, std::span<Entry> entries)
{
    const Reply reply = send_by_name(record, question, {{folder, FOLDER_FIELD}}, [&](const Question& named) {
        return ask_patiently(record, named, entries);
    });
    return {reply, reply.bytes / u32{sizeof(Entry)}};
}

} // namespace

i16 cnc_rdpdf_subdir_impl(HandleRecord& record, Text folder, u32 first, u32* count, SubfolderEntry* folders)
{
    return in_pieces(count, {.of = 24, .end = RC_NUMBER}, [&](u32 done, u32 n) {
        const Question question = {
            .command = 0x2078, .queue = program_queue(record), .arg1 = n, .arg2 = first + done};
        return read_entries(record, question, folder, std::span(folders + done, n));
    });
}

i16 cnc_rdpdf_alldir_impl(HandleRecord& record, Text folder, u32 first, u16 option, u16 kind, u32* count,
                          FolderEntryRecord* entries)
{
    static constexpr RecordLayout ENTRY = "7*u16 6*x8 2*u32 100*u8"_record;
    constexpr u16 PROGRAM = 1;
    return in_pieces(count, {.of = 7, .end = RC_NUMBER}, [&](u32 done, u32 n) -> Piece {
        if (kind > 2) return {RC_ATTRIBUTE, 0};
        const Question question = {.command = u16(kind == 2 ? 0x22C8 : 0x2079),
                                   .queue = program_queue(record),
                                   .arg1 = n,
                                   .arg2 = first + done,
                                   .arg3 = kind == 0 ? 4 : option,
                                   .flags = folder_flags(record)};
        FolderEntryRecord read[7];
        const Piece piece = read_entries(record, question, folder, std::span(read, n));
        for (u32 i = 0; i < piece.count; ++i) {
            if (read[i].type == PROGRAM) pad_last_o_number(record, read[i].name);
            copy_fields<ENTRY>(read[i], entries[done + i]);
        }
        return piece;
    });
}

i16 cnc_rdpdf_subdirn_impl(HandleRecord& record, Text folder, u32* counts)
{
    return ask_by_name(record,
                       {.command = 0x208A, .queue = program_queue(record), .flags = folder_flags(record)},
                       {{folder, FOLDER_FIELD}}, std::span(counts, 2));
}

// ---- What is known of a program ----------------------------------------------------------------------

i16 cnc_rdpdf_prginf_impl(HandleRecord& record, Text path, u16 value, u16 kind, ProgramInfoRecord& info)
{
    static constexpr RecordLayout ENTRY = "2*x8 6*u16 6*x8 2*u32 36*x8 64*u8"_record;
    static constexpr RecordLayout INFO = "6*u16 2*u32 64*u8"_record;
    if (kind > 1) return RC_ATTRIBUTE;
    FolderEntryRecord entry;
    const Question question = {
        .command = 0x20FB, .queue = program_queue(record), .arg1 = kind == 0 ? 4 : value};
    if (i16 failed = ask_by_name(record, question, {{path, PROGRAM_FIELD}}, entry)) return failed;
    convert_record<ENTRY, INFO>(entry, info);
    return RC_OK;
}

namespace
{

// Controllers may know four values or five.
i16 read_program_protection(HandleRecord& record, Text path, u16 kind, std::span<u16> values)
{
    constexpr u32 PLACES[] = {1, 0, 2, 3, 4}; // of the values in the answer
    const bool five = values.size() == 5;
    u32 answer[5];
    const Reply reply =
        ask_by_name(record, {.command = 0x20FC, .queue = program_queue(record), .arg1 = kind, .arg2 = five},
                    {{kind == 0 ? path : Text(), PROGRAM_FIELD}}, answer);
    if (reply != RC_OK) return reply;
    if (five && reply.bytes < sizeof answer) return RC_NOT_AVAILABLE;
    for (u32 i = 0; i < values.size(); ++i) values[i] = static_cast<u16>(answer[PLACES[i]]);
    return RC_OK;
}

} // namespace

i16 cnc_rdprotect_impl(HandleRecord& record, Text path, u16 kind, u16* values)
{
    return read_program_protection(record, path, kind, {values, 4});
}

i16 cnc_wrpdf_attr_impl(HandleRecord& record, Text path, u32 first, u32 second)
{
    return ask_by_name(record,
                       {.command = 0x2083, .queue = program_queue(record), .arg1 = second, .arg2 = first},
                       {{path, PROGRAM_FIELD, 1}});
}

// ---- Changes -----------------------------------------------------------------------------------------

namespace
{

enum Change { ADD, DELETE, RENAME, CONDENSE, COPY }; // or move

struct Refusal {
    i16 result = RC_OK; // RC_OK: the same as for paths
    u16 detail = 0;
};

// What the controller's statuses mean to callers who name programs by their numbers.
constexpr struct {
    u16 status;
    Refusal meanings[5]; // for each Change
} REFUSALS_BY_NUMBER[] = {
    {9, {{3}, {5}, {5, 1}, {5, 2}, {5, 1}}},
    {11, {{7}, {7}, {7}, {7}, {7}}},
    {15, {{8}, {}, {}, {}, {8}}},
    {17, {{-1}, {-1}, {-1, 2}, {13}, {-1}}},
    {19, {{12}, {-1}, {-1, 4}, {12}, {12}}},
    {22, {{3}, {5}, {5, 1}, {5, 2}, {5, 1}}},
    {26, {{5, 4}, {}, {5, 2}, {}, {5, 14}}},
    {30, {{5, 3}, {}, {}, {}, {5, 13}}},
    {31, {{-1}, {-1}, {-1, 7}, {5, 3}, {5, 15}}},
    {33, {{-1}, {-1}, {-1}, {13}, {-1}}},
};

i16 change_program(HandleRecord& record, Change change, const Program& program, Question question,
                   std::initializer_list<NameField> names)
{
    question.queue = program_queue(record);
    question.flags = program.flags();
    const Reply reply = ask_by_name(record, question, names);
    if (reply == RC_OK || program.flags() != BY_NUMBER) return reply;

    const auto row =
        std::ranges::find(REFUSALS_BY_NUMBER, reply.status, [](auto& row) { return row.status; });
    const Refusal refusal = row == std::end(REFUSALS_BY_NUMBER) ? Refusal() : row->meanings[change];
    return refuse(record, refusal.result == RC_OK ? reply.result : refusal.result, refusal.detail);
}

// Gives a program, or its copy, another name.
i16 name_anew(HandleRecord& record, Change change, u16 command, const Program& from, u32 from_size,
              const Program& to, u32 to_size)
{
    if (!to.is_possible(record)) return refuse(record, RC_DATA, 2);
    if (i16 in_use = memcard_check_path(record, from.path())) return in_use;
    return change_program(record, change, from, {.command = command},
                          {{to.path(), to_size, 2}, {from.path(), from_size, 1}});
}

} // namespace

i16 cnc_pdf_add_impl(HandleRecord& record, Program program)
{
    return change_program(record, ADD, program, {.command = 0x207A}, {{program.path(), PROGRAM_FIELD, 1}});
}

i16 cnc_pdf_add_bgedt_impl(HandleRecord& record, Program program)
{
    return change_program(record, ADD, program, {.command = 0x212B}, {{program.path(), PROGRAM_FIELD, 1}});
}

i16 cnc_pdf_del_impl(HandleRecord& record, Program program)
{
    if (i16 in_use = memcard_check_path(record, program.path())) return in_use;
    return change_program(record, DELETE, program,
                          {.command = 0x207B, .arg1 = record.options[OPTION_DELETE_ARGUMENT]},
                          {{program.path(), PROGRAM_FIELD, 1}});
}

i16 cnc_pdf_rename_impl(HandleRecord& record, Program program, Program new_name)
{
    return name_anew(record, RENAME, 0x2080, program, PROGRAM_FIELD, new_name, 32);
}

i16 cnc_pdf_copy_impl(HandleRecord& record, Program source, Program destination)
{
    return name_anew(record, COPY, 0x2094, source, 256, destination, 256);
}

i16 cnc_pdf_move_impl(HandleRecord& record, Program source, Program destination)
{
    return name_anew(record, COPY, 0x2095, source, 256, destination, 256);
}

i16 cnc_pdf_cond_impl(HandleRecord& record, Program program, bool all)
{
    const i32 choice = record.options[OPTION_CONDENSE_WAY]; // 0: the node's, 1: yes, 2: no
    const bool chosen = choice == 0 ? record.node_work_area->config.condense_choice != 0 : choice == 1;
    return change_program(record, CONDENSE, program, {.command = 0x2082, .arg1 = all, .arg2 = chosen},
                          {{all ? Text() : program.path(), PROGRAM_FIELD, 1}});
}

// ---- The main program --------------------------------------------------------------------------------

i16 cnc_pdf_rdmain_impl(HandleRecord& record, char* path)
{
    char known[244], answer[256] = {};
    if (read_pdf_main_path(record, record.path_index, known) == 0)
        copy_text(known, answer);
    else if (i16 failed = ask(record, {.command = 0x208B, .queue = program_queue(record)},
                              std::span(answer).first(255)))
        return failed;
    pad_last_o_number(record, answer);
    std::strcpy(path, answer);
    return RC_OK;
}

i16 cnc_pdf_slctmain_impl(HandleRecord& record, Text path)
{
    const u8 flags = record.options[OPTION_MAIN_PROGRAM_FLAG] ? 0x40 : 0;
    return ask_by_name(record, {.command = 0x2081, .queue = program_queue(record), .flags = flags},
                       {{path, PROGRAM_FIELD, 1}});
}

i16 cnc_pdf_relsmain_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x21F4, .queue = program_queue(record)});
}

// ---- The file for DNC operation ----------------------------------------------------------------------

namespace
{

i16 set_dnc_file(HandleRecord& record, u16 command, Text name, u16 value)
{
    if (name.size() >= sizeof(DncFileName)) return RC_DATA;
    return ask_by_name(record, {.command = command, .arg1 = value}, {{name, sizeof(DncFileName)}});
}

} // namespace

i16 cnc_pdf_dncset_impl(HandleRecord& record, Text name)
{
    return set_dnc_file(record, 0x10B4, name, 0);
}

i16 cnc_pdf_dncread_impl(HandleRecord& record, char* name)
{
    DncFileName answer;
    if (i16 failed = ask(record, {.command = 0x10B5}, answer)) return failed;
    copy_string(answer, {name, sizeof answer});
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_drive(u16 handle, DriveListRecord* drives)
{
    return framed<Gate::capability>(handle, {drives}, [&](HandleRecord& record) -> i16 {
        u32 count;
        if (i16 failed = cnc_rdpdf_drive_impl(record, &count, drives->names)) return failed;
        drives->count = static_cast<u16>(count);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_inf(u16 handle, const char* drive, u16 kind, u32* values)
{
    return framed<cnc_rdpdf_inf_impl, Gate::capability>(handle, drive, kind, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdembedf_inf(u16 handle, const char* drive, u16 kind, u32* values)
{
    return framed<Gate::capability>(handle, {drive, values}, [&](HandleRecord& record) {
        return read_drive(record, 0x214E, drive, kind, {values, 2});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_curdir(u16 handle, u16 kind, char* path)
{
    return framed<cnc_rdpdf_curdir_impl, Gate::capability>(handle, kind, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpdf_curdir(u16 handle, u16 kind, const char* path)
{
    return framed<cnc_wrpdf_curdir_impl, Gate::capability>(handle, kind, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_subdir(u16 handle, i16* count, const SubfolderRequestRecord* wanted,
                                             SubfolderRecord* folders)
{
    return framed<Gate::capability>(handle, {count, wanted, folders}, [&](HandleRecord& record) {
        return in_pieces(
            count, {.of = 24, .end = RC_NUMBER, .keep_count = true}, [&](u32 done, u32 n) -> Piece {
                SubfolderEntry read[24];
                const i16 result =
                    cnc_rdpdf_subdir_impl(record, wanted->folder, wanted->first + done, &n, read);
                for (u32 i = 0; i < n; ++i) {
                    folders[done + i].value = static_cast<u16>(read[i].value);
                    copy_text(read[i].name, folders[done + i].name);
                }
                return {result, n};
            });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_alldir(u16 handle, i16* count, const FolderRequestRecord* wanted,
                                             FolderEntryRecord* entries)
{
    return framed<Gate::capability>(handle, {count, wanted, entries}, [&](HandleRecord& record) {
        return in_pieces(count, {.of = 24, .end = RC_NUMBER}, [&](u32 done, u32 n) -> Piece {
            const i16 result = cnc_rdpdf_alldir_impl(record, wanted->folder, wanted->first + done,
                                                     wanted->option, wanted->kind, &n, entries + done);
            return {result, n};
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_subdirn(u16 handle, const char* folder, u16* counts)
{
    return framed<Gate::capability>(handle, {folder, counts}, [&](HandleRecord& record) -> i16 {
        u32 read[2];
        if (i16 failed = cnc_rdpdf_subdirn_impl(record, folder, read)) return failed;
        std::copy_n(read, 2, counts);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpdf_prginf(u16 handle, const ProgramInfoRequestRecord* wanted,
                                             ProgramInfoRecord* info)
{
    return framed<Gate::capability>(handle, {wanted, info}, [&](HandleRecord& record) {
        return cnc_rdpdf_prginf_impl(record, wanted->path, wanted->value, wanted->selector == 0, *info);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprotect(u16 handle, u16 kind, const char* path, u16* values)
{
    return framed<Gate::capability>(handle, {kind == 0 ? path : "", values}, [&](HandleRecord& record) {
        return cnc_rdprotect_impl(record, path, kind, values);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprotect2(u16 handle, u16 kind, const char* path, u16* values)
{
    return framed<Gate::capability>(handle, {kind == 0 ? path : "", values}, [&](HandleRecord& record) {
        return read_program_protection(record, path, kind, {values, 5});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpdf_attr(u16 handle, const char* path,
                                           const ProgramAttributeRecord* attribute)
{
    return framed<Gate::capability>(handle, {path, attribute}, [&](HandleRecord& record) {
        return cnc_wrpdf_attr_impl(record, path, attribute->value1, attribute->value2);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_add(u16 handle, const char* path)
{
    return framed<cnc_pdf_add_impl, Gate::capability>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_add_bgedt(u16 handle, const char* path)
{
    return framed<cnc_pdf_add_bgedt_impl, Gate::capability>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_del(u16 handle, const char* path)
{
    return framed<cnc_pdf_del_impl, Gate::capability>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_rename(u16 handle, const char* path, const char* new_name)
{
    return framed<cnc_pdf_rename_impl, Gate::capability>(handle, path, new_name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_copy(u16 handle, const char* source, const char* destination)
{
    return framed<cnc_pdf_copy_impl, Gate::capability>(handle, source, destination);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_move(u16 handle, const char* source, const char* destination)
{
    return framed<cnc_pdf_move_impl, Gate::capability>(handle, source, destination);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_cond(u16 handle, const char* path)
{
    return framed<Gate::capability>(
        handle, {}, [&](HandleRecord& record) { return cnc_pdf_cond_impl(record, path, path == nullptr); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_rdmain(u16 handle, char* path)
{
    return framed<cnc_pdf_rdmain_impl, Gate::capability>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_slctmain(u16 handle, const char* path)
{
    return framed<cnc_pdf_slctmain_impl, Gate::capability>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_relsmain(u16 handle)
{
    return framed<cnc_pdf_relsmain_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_dncset(u16 handle, const char* name)
{
    return framed<Gate::capability>(handle, {},
                                    [&](HandleRecord& record) { return cnc_pdf_dncset_impl(record, name); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_dncset2(u16 handle, const char* name, u16 value)
{
    return framed<Gate::capability>(
        handle, {}, [&](HandleRecord& record) { return set_dnc_file(record, 0x10C0, name, value); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_dncread(u16 handle, char* name)
{
    return framed<cnc_pdf_dncread_impl, Gate::capability>(handle, name);
}
