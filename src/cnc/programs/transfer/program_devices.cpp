// Programs that the controller sends to a device or file, reads from there, or compares with it.
#include <kalep/devices.h>

#include <algorithm>
#include <charconv>
#include <cstring>

#include "cnc/programs/transfer/devices.h"
#include "cnc/programs/transfer/segments.h"
#include "core/link/sessions.h"

namespace kalep
{

namespace
{

using ProgramText = char[256]; // the name of a program, as the controller answers it

// The controller answers the name of what it has read for the background. Others pass a null pointer.
void give_name(const ProgramText& answer, char* name)
{
    if (!name) return;
    const std::size_t length = Text(answer).copy(name, sizeof answer - 1);
    name[length] = '\0';
}

i16 exchange_program(HandleRecord& record, const DeviceCommands& one, const DeviceCommands& all, u32 number,
                     Text device, u16 background, Output answer)
{
    Question question = device_question(record, number == ALL_PROGRAMS ? all : one);
    const std::string text(device);
    question.arg1 = number == ALL_PROGRAMS ? 0 : number;
    question.arg2 = background;
    question.data = text.c_str();
    return ask(record, question, answer);
}

constexpr DeviceCommands PUNCH_ONE{0x209D, 0x3018}, PUNCH_ALL{0x209E, 0x3019}, PUNCH_RANGE{0x209F, 0x301A},
    PUNCH_PATH{0x20EF, 0x3034};
constexpr DeviceCommands READ_ONE{0x20A0, 0x301B}, READ_ALL{0x20A1, 0x301C}, READ_FOLDER{0x20F0, 0x3035};
constexpr u16 VERIFY_NAME = 0x3056, VERIFY_IN_FOLDER = 0x3057, PUNCH_FOLDER = 0x305B;

// ---- Ranges of programs ------------------------------------------------------------------------------
// Two numbers: "O10,O20".

struct Numbers {
    u32 first = 0, last = 0;
};

bool starts_number(Text text)
{
    return text.starts_with('O') || text.starts_with('o');
}

bool is_range(Text text)
{
    const std::size_t comma = text.find(',');
    return text.size() < 20 && starts_number(text) && comma != text.npos && comma >= 2 &&
           starts_number(text.substr(comma + 1));
}

bool read_number(std::string_view text, u32& number)
{
    text.remove_prefix(1);
    const char* const end = text.data() + text.size();
    return text.size() <= 8 && std::from_chars(text.data(), end, number).ptr == end && !text.empty();
}

bool read_range(Text text, Numbers& numbers)
{
    const std::size_t comma = text.find(',');
    return read_number(text.substr(0, comma), numbers.first) &&
           read_number(text.substr(comma + 1), numbers.last) && numbers.first >= 1 &&
           numbers.last >= numbers.first;
}

// ---- Files in folders --------------------------------------------------------------------------------

// <folder>"name" for a transfer, refused like put_target: what is cut names another file.
i16 put_quoted_target(HandleRecord& record, Text folder, Text name, FolderArgument& target)
{
    const u32 written = build_quoted_folder_arg(folder, name, target);
    if (written < folder.size() + 2) return refuse(record, RC_DATA, 1);
    if (!name.empty() && written < folder.size() + name.size() + 4) return refuse(record, RC_DATA, 2);
    return RC_OK;
}

i16 verify(HandleRecord& record, Text folder, Text name, u16 background)
{
    const bool in_folder = !folder.empty() && !name.empty();
    const std::string file(name);
    FolderArgument target;
    if (in_folder)
        if (i16 refused = put_quoted_target(record, folder, name, target)) return refused;
    return ask(record, {.command = in_folder ? VERIFY_IN_FOLDER : VERIFY_NAME,
                        .arg2 = background,
                        .arg3 = 1,
                        .data = in_folder ? target : file.c_str(),
                        .type = DATA_BYTES_4,
                        .flags = 4});
}

i16 read_into_folder(HandleRecord& record, Text folder, Text name, u16 background, char* answered)
{
    if (folder.empty()) return refuse(record, RC_DATA, 1);
    FolderArgument target;
    if (i16 refused = put_quoted_target(record, folder, name, target)) return refused;
    Question question = device_question(record, READ_FOLDER);
    question.arg2 = background;
    question.data = target;
    ProgramText answer{};
    const i16 result = ask(record, question, answer);
    if (result == RC_OK) give_name(answer, answered);
    return result;
}

// The functions for a device need one.
template <auto exchange, typename... Name>
i16 with_device(HandleRecord& record, u32 number, Text device, u16 background, Name... name)
{
    return device.empty() ? refuse(record, RC_DATA, 1)
                          : exchange(record, number, device, background, name...);
}

} // namespace

i16 punch_program(HandleRecord& record, u32 number, Text device, u16 background)
{
    return exchange_program(record, PUNCH_ONE, PUNCH_ALL, number, device, background, {});
}

i16 read_program(HandleRecord& record, u32 number, Text device, u16 background, char* name)
{
    ProgramText answer{};
    const i16 result = exchange_program(record, READ_ONE, READ_ALL, number, device, background, answer);
    if (result == RC_OK) give_name(answer, name);
    return result;
}

i16 punch_programs(HandleRecord& record, Text programs, Text device, u16 background, Step step, i16* status)
{
    const std::string text(device);
    FolderArgument target;
    Question question{};
    if (!programs.data()) {
        question = device_question(record, PUNCH_ALL);
        question.arg2 = background;
        question.data = text.c_str();
    } else if (is_range(programs)) {
        Numbers numbers;
        if (!read_range(programs, numbers)) return refuse(record, RC_DATA, 1);
        question = device_question(record, PUNCH_RANGE);
        question.arg1 = numbers.first;
        question.arg2 = numbers.last;
        if (background) question.flags = 0x24;
        question.data = text.c_str();
    } else {
        if (i16 refused = put_target(record, programs, device, target)) return refused;
        question = device_question(record, PUNCH_PATH);
        question.arg2 = background;
        question.data = target;
    }
    return device_transfer(record, question, step, status);
}

i16 start_reading_programs(HandleRecord& record, Text folder, Text name, u16 background)
{
    const bool all = !folder.data();
    const std::string device(name);
    FolderArgument target;
    if (!all)
        if (i16 refused = put_target(record, folder, name, target)) return refused;
    Question question = device_question(record, all ? READ_ALL : READ_FOLDER);
    question.arg2 = background;
    question.data = all ? device.c_str() : target;
    if (!all && record.options[OPTION_FOLDER_READ_FLAG]) question.flags = 0x44;
    return device_transfer(record, question, Step::start, nullptr);
}

i16 end_reading_programs(HandleRecord& record, Text folder, u16 background, i16* status, char* name)
{
    Question question = device_question(record, folder.data() ? READ_FOLDER : READ_ALL);
    question.arg2 = background;
    ProgramText answer{};
    if (name) touch(name);
    const i16 result = device_transfer(record, question, Step::end, status, answer);
    if (result == RC_OK) give_name(answer, name);
    return result;
}

i16 punch_folder(HandleRecord& record, i16 type, Text folder, Text name, u16 background, Step step,
                 i16* status)
{
    FolderArgument target{};
    if (step != Step::end) {
        if (type < 0 || type > 2) return RC_ATTRIBUTE;
        if (i16 refused = put_target(record, folder, name, target)) return refused;
    }
    return device_transfer(record,
                           {.command = PUNCH_FOLDER,
                            .arg1 = type,
                            .arg2 = background,
                            .data = target,
                            .type = DATA_BYTES_4,
                            .flags = record.options[OPTION_TRANSFER_FLAG] ? u8{0x20} : u8{0}},
                           step, status);
}

} // namespace kalep

using namespace kalep;

namespace
{

constexpr Optional<char> NO_NAME{nullptr};

} // namespace

// ---- One program, or all -----------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_punch_prog(u16 handle, u32 number)
{
    return framed<punch_program, Gate::capability>(handle, number, "", FOREGROUND);
}

KALEP_EXPORT i16 KALEP_CALL cnc_punch_prog2(u16 handle, u32 number, const char* device)
{
    return framed<with_device<punch_program>, Gate::capability>(handle, number, device, FOREGROUND);
}

KALEP_EXPORT i16 KALEP_CALL cnc_punch_prog_bg(u16 handle, u32 number)
{
    return framed<punch_program, Gate::capability>(handle, number, "", BACKGROUND);
}

KALEP_EXPORT i16 KALEP_CALL cnc_punch_prog2_bg(u16 handle, u32 number, const char* device)
{
    return framed<with_device<punch_program>, Gate::capability>(handle, number, device, BACKGROUND);
}

KALEP_EXPORT i16 KALEP_CALL cnc_read_prog(u16 handle, u32 number)
{
    return framed<read_program, Gate::capability>(handle, number, "", FOREGROUND, NO_NAME);
}

KALEP_EXPORT i16 KALEP_CALL cnc_read_prog2(u16 handle, u32 number, const char* device)
{
    return framed<with_device<read_program, char*>, Gate::capability>(handle, number, device, FOREGROUND,
                                                                      NO_NAME);
}

KALEP_EXPORT i16 KALEP_CALL cnc_read_prog_bg(u16 handle, u32 number, char* name)
{
    return framed<read_program, Gate::capability>(handle, number, "", BACKGROUND, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_read_prog2_bg(u16 handle, u32 number, const char* device, char* name)
{
    return framed<with_device<read_program, char*>, Gate::capability>(handle, number, device, BACKGROUND,
                                                                      name);
}

// ---- Several programs --------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_punch_prog3(u16 handle, const char* programs, const char* device)
{
    return framed<punch_programs, Gate::capability>(handle, Text(programs), device, FOREGROUND, Step::whole,
                                                    NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_punch_prog3(u16 handle, const char* programs, const char* device)
{
    return framed<punch_programs, Gate::capability>(handle, Text(programs), device, FOREGROUND, Step::start,
                                                    NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_punch_prog3(u16 handle, const char* programs, i16* result)
{
    return framed<punch_programs, Gate::capability>(handle, Text(programs), "", FOREGROUND, Step::end,
                                                    result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_punch_prog3_bg(u16 handle, const char* programs, const char* device)
{
    return framed<punch_programs, Gate::capability>(handle, Text(programs), device, BACKGROUND, Step::whole,
                                                    NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_punch_prog3_bg(u16 handle, const char* programs,
                                                           const char* device)
{
    return framed<punch_programs, Gate::capability>(handle, Text(programs), device, BACKGROUND, Step::start,
                                                    NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_punch_prog3_bg(u16 handle, const char* programs, i16* result)
{
    return framed<punch_programs, Gate::capability>(handle, Text(programs), "", BACKGROUND, Step::end,
                                                    result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_read_prog3(u16 handle, const char* folder, const char* name)
{
    return framed<read_into_folder, Gate::capability>(handle, folder, name, FOREGROUND, NO_NAME);
}

KALEP_EXPORT i16 KALEP_CALL cnc_read_prog3_bg(u16 handle, const char* folder, const char* name,
                                              char* read_name)
{
    return framed<read_into_folder, Gate::capability>(handle, folder, name, BACKGROUND, read_name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_read_prog3(u16 handle, const char* folder, const char* name)
{
    return framed<start_reading_programs, Gate::capability>(handle, Text(folder), name, FOREGROUND);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_read_prog3_bg(u16 handle, const char* folder, const char* name)
{
    return framed<start_reading_programs, Gate::capability>(handle, Text(folder), name, BACKGROUND);
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_read_prog3(u16 handle, const char* folder, i16* result)
{
    return framed<end_reading_programs, Gate::capability>(handle, Text(folder), FOREGROUND, result, NO_NAME);
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_read_prog3_bg(u16 handle, const char* folder, char* name,
                                                        i16* result)
{
    return framed<end_reading_programs, Gate::capability>(handle, Text(folder), BACKGROUND, result, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_verify_prog(u16 handle, const char* folder, const char* name)
{
    return framed<verify, Gate::capability>(handle, folder, name, FOREGROUND);
}

KALEP_EXPORT i16 KALEP_CALL cnc_verify_prog_bg(u16 handle, const char* folder, const char* name)
{
    return framed<verify, Gate::capability>(handle, folder, name, BACKGROUND);
}

// ---- Folders -----------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_punch(u16 handle, i16 type, const char* folder, const char* name)
{
    return framed<punch_folder, Gate::capability>(handle, type, folder, name, FOREGROUND, Step::whole,
                                                  NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_punch_bg(u16 handle, i16 type, const char* folder, const char* name)
{
    return framed<punch_folder, Gate::capability>(handle, type, folder, name, BACKGROUND, Step::whole,
                                                  NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_pdf_punch(u16 handle, i16 type, const char* folder,
                                                      const char* name)
{
    return framed<punch_folder, Gate::capability>(handle, type, Text(folder), name, FOREGROUND, Step::start,
                                                  NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_pdf_punch(u16 handle, i16* result)
{
    return framed<punch_folder, Gate::capability>(handle, i16{0}, "", "", FOREGROUND, Step::end, result);
}
