// Programs that the controller reads from the folders of a device. The node's other paths are held meanwhile.
#include <kalep/devices.h>

#include <algorithm>

#include "cnc/programs/transfer/devices.h"
#include "cnc/programs/transfer/segments.h"
#include "core/handle/companion.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/handle/settings.h"
#include "core/link/gateway.h"
#include "core/link/sessions.h"
#include "core/link/taking.h"

namespace kalep
{

namespace
{

bool is_set(HandleRecord& record, u16 parameter)
{
    u8 set = 0;
    return read_param_bit(record, parameter, 0x80, set) == RC_OK && set;
}

// ---- The other paths ---------------------------------------------------------------------------------
// They are held while one path reads. Any handle may release them, whatever its own path is by then.

enum Companion : u32 { HOLD = 0, RELEASE = 1 };

// RC_BUSY: the controller has not seen it.
i16 tell_path(HandleRecord& record, u16 path, Companion companion)
{
    const PathVisit visit(record, path);
    const auto [result, late] = take(record, [&] { return download_companion_request(record, companion); });
    const bool still_held = companion == HOLD || late;
    if (result != RC_BUSY || late) record.node_work_area->folder_reading.owes_release[path] = still_held;
    return result;
}

// Releases those that are held. What stays busy for too long is owed until the next release.
i16 release_other_paths(HandleRecord& record)
{
    FolderReading& reading = record.node_work_area->folder_reading;
    i16 failure = RC_OK;
    const auto all_told = [&] {
        bool busy = false;
        for (u16 path = 0; path < MAX_PATHS; ++path) {
            if (!reading.owes_release[path]) continue;
            const i16 result = tell_path(record, path, RELEASE);
            if (result == RC_BUSY)
                busy = true;
            else if (result != RC_OK)
                failure = result;
        }
        return !busy;
    };
    reading.holder = nullptr;
    const i16 in_vain = wait_for_answer(Patience::to_drain(record), all_told);
    return in_vain == RC_TIMEOUT ? i16{RC_BUSY} : in_vain ? in_vain : failure;
}

i16 hold_other_paths(HandleRecord& record)
{
    constexpr u16 NOT_WANTED = 11355;
    if (is_set(record, NOT_WANTED)) return RC_OK;
    u16 path, count;
    cnc_getpath_impl(record, &path, &count);
    record.node_work_area->folder_reading.holder = &record;
    i16 failure = RC_OK;
    for (u16 other = 0; other < count; ++other)
        if (other != path - 1)
            if (i16 failed = tell_path(record, other, HOLD)) failure = failed;
    if (failure) release_other_paths(record);
    return failure;
}

// Reads with the other paths held. A read that is only started keeps them until its end.
template <typename Read>
i16 read_alone(HandleRecord& record, Step step, Read read)
{
    const bool holds = !record.node_work_area->folder_reading.holder; // else another read does
    if (holds)
        if (i16 failed = hold_other_paths(record)) return failed;
    const i16 result = read();
    if (!holds || (step == Step::start && result == RC_OK)) return result;
    const i16 released = release_other_paths(record);
    return result == RC_OK ? released : result;
}

// ---- Reading one after the other ---------------------------------------------------------------------

constexpr u16 READ_FOLDER = 0x305C, READ_FILES = 0x307C;
enum : u16 { FROM_START = 5, END = 6, POLL = 7, SAME_FOLDER = 8 }; // modes; others start somewhere else

Question folder_question(const HandleRecord& record, u16 command, u16 background)
{
    return {.command = command,
            .kind = EXTENDED_COMMANDS,
            .arg2 = background,
            .type = DATA_BYTES_4,
            .flags = record.options[8] ? u8{0x20} : u8{0}};
}

Question files_question(const HandleRecord& record, u16 mode)
{
    Question question = folder_question(record, READ_FILES, record.node_work_area->folder_reading.background);
    question.arg1 = record.options[18] ? 1 : 0;
    question.arg3 = mode;
    return question;
}

i16 start_files(HandleRecord& record, Text folder, Text file, u16 mode, bool alone = false)
{
    FolderArgument target;
    if (i16 refused = put_target(record, folder, file, target)) return refused;
    Question question = files_question(record, mode);
    question.data = target;
    const auto start = [&] { return kernel_request_async_start(record, question); };
    return alone ? read_alone(record, Step::start, start) : start();
}

i16 start_reading(HandleRecord& record, i16 background, Text file, Text folder, i16 type)
{
    constexpr u16 HOLDS_PATHS = 11364;
    FolderReading& reading = record.node_work_area->folder_reading;
    if (reading.mode) return RC_BUSY;
    if (background != 0 && background != 1) return RC_ATTRIBUTE;
    if (type != 0 && type != 3 && type != 4) return RC_ATTRIBUTE;
    const u16 mode = type ? static_cast<u16>(type) : u16{FROM_START};
    reading.background = background;
    const bool alone = mode == FROM_START && !background && is_set(record, HOLDS_PATHS);
    if (i16 failed = start_files(record, folder, file, mode, alone)) return failed;
    copy_string(file, reading.file);
    reading.mode = mode;
    return RC_OK;
}

i16 poll_reading(HandleRecord& record, i16* status, char* folder, char* file)
{
    struct {
        char folder[246];
        char file[244];
    } answer{};
    FolderReading& reading = record.node_work_area->folder_reading;
    if (!reading.mode) return RC_NOT_AVAILABLE;
    if (i16 result = device_transfer(record, files_question(record, POLL), Step::end, status, answer))
        return result;
    copy_string(answer.folder, reading.folder);
    folder[Text(answer.folder).copy(folder, sizeof answer.folder - 1)] = '\0';
    file[Text(answer.file).copy(file, sizeof answer.file - 1)] = '\0';
    return RC_OK;
}

// Goes on from a folder; the reading stays as it is when that is refused.
i16 restart_reading(HandleRecord& record, i16 mode, Text folder)
{
    constexpr u32 KNOWS_SAME_FOLDER = 0x4000; // a capability
    const auto parent = [](Text path) { return path.substr(0, path.rfind('/') + 1); };
    FolderReading& reading = record.node_work_area->folder_reading;
    if (!reading.mode) return RC_NOT_AVAILABLE;
    if (mode == SAME_FOLDER && !(record.node_work_area->config.capability_bits & KNOWS_SAME_FOLDER))
        return RC_NOT_AVAILABLE;
    if (mode != SAME_FOLDER && (mode < 1 || mode > 4)) return RC_ATTRIBUTE;
    if (folder.empty()) return RC_DATA;
    if (mode == SAME_FOLDER && parent(folder) != parent(reading.folder)) return RC_DATA;
    if (i16 failed = start_files(record, folder, reading.file, mode)) return failed;
    reading.mode = mode;
    return RC_OK;
}

i16 end_reading(HandleRecord& record)
{
    FolderReading& reading = record.node_work_area->folder_reading;
    if (!reading.mode) return RC_NOT_AVAILABLE;
    i16 status;
    const i16 result = device_transfer(record, files_question(record, END), Step::end, &status);
    const bool polled = result == RC_NOT_AVAILABLE; // a poll has collected the answer already
    if (result != RC_OK && !polled) return result;
    const i16 released = release_other_paths(record);
    if (released != RC_BUSY) reading.mode = 0;
    return released;
}

} // namespace

// ---- Reading a file as a whole -----------------------------------------------------------------------

i16 read_folder(HandleRecord& record, Text folder, Text file, u16 background, Step step, i16* status)
{
    Question question = folder_question(record, READ_FOLDER, background);
    if (step == Step::end) {
        const i16 ended = device_transfer(record, question, step, status);
        // It may be called again when the controller was too busy to release the paths.
        const bool again = ended == RC_NOT_AVAILABLE && !record.node_work_area->folder_reading.holder;
        if (ended != RC_OK && !again) return ended;
        const i16 released = release_other_paths(record);
        if (ended == RC_OK && *status == RC_OK) *status = released;
        return ended;
    }
    FolderArgument target;
    if (i16 refused = put_target(record, folder, file, target)) return refused;
    question.data = target;
    if (step == Step::start && record.options[18]) question.arg1 = 1;
    return read_alone(record, step, [&] { return device_transfer(record, question, step, status); });
}

void release_held_paths(HandleRecord& record)
{
    const HandleRecord* const holder = record.node_work_area->folder_reading.holder;
    if (!holder || holder == &record) release_other_paths(record);
}

void leave_held_paths(HandleRecord& record)
{
    if (!record.node_work_area) return;
    const HandleRecord*& holder = record.node_work_area->folder_reading.holder;
    if (holder == &record) holder = nullptr;
}

} // namespace kalep

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_read(u16 handle, const char* folder, const char* file)
{
    return framed<read_folder, Gate::capability>(handle, folder, file, u16{0}, Step::whole, NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_read_bg(u16 handle, const char* folder, const char* file)
{
    return framed<read_folder, Gate::capability>(handle, folder, file, u16{1}, Step::whole, NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_pdf_read(u16 handle, const char* folder, const char* file)
{
    return framed<read_folder, Gate::capability>(handle, Text(folder), file, u16{0}, Step::start, NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_pdf_read(u16 handle, i16* result)
{
    return framed<read_folder, Gate::capability>(handle, "", "", u16{0}, Step::end, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_read_start(u16 handle, i16 background, const char* file,
                                               const char* folder, i16 type)
{
    return framed<start_reading, Gate::capability>(handle, background, Text(file), folder, type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_read_poll(u16 handle, i16* status, char* folder, char* file)
{
    return framed<poll_reading, Gate::capability>(handle, status, folder, file);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_read_restart(u16 handle, i16 mode, const char* folder)
{
    return framed<restart_reading, Gate::capability>(handle, mode, Text(folder));
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_read_end(u16 handle)
{
    return framed<end_reading, Gate::capability>(handle);
}
