// Programs that the controller reads from the folders of a device. The node's other paths are held meanwhile.
#include <kalep/devices.h>

#include <algorithm>

#include "cnc/programs/transfer/devices.h"
#include "cnc/programs/transfer/held_paths.h"
#include "cnc/programs/transfer/segments.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/handle/settings.h"
#include "core/link/gateway.h"
#include "core/link/sessions.h"
#include "core/link/stream.h"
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

constexpr u16 READ_FOLDER = 0x305C, READ_FILES = 0x307C;

// ---- The other paths ---------------------------------------------------------------------------------
// They are held while one path reads. Whoever holds, reads and releases them keeps the queue of the read: no
// other read begins in between.

i16 release_other_paths(HandleRecord& record)
{
    const Question read{.command = READ_FOLDER}; // when a release comes late, somebody else may read
    return release_paths(record, record.node_work_area->folder_reading.holds, &read);
}

// Whether the paths are held for a read that may be between two of its files.
bool reads_several_files(const HandleRecord& record)
{
    const FolderReading& reading = record.node_work_area->folder_reading;
    return reading.reader && reading.alone && std::ranges::count(reading.holds, true) > 0;
}

i16 hold_other_paths(HandleRecord& record)
{
    constexpr u16 NOT_WANTED = 11355;
    release_other_paths(record); // that an aborted read has left
    record.node_work_area->folder_reading.holder = &record;
    if (is_set(record, NOT_WANTED)) return RC_OK;
    const u16 reads = record.path_index;
    u16 own, count;
    cnc_getpath_impl(record, &own, &count);
    i16 failure = RC_OK;
    for (u16 path = 0; path < count; ++path) {
        if (path == reads) continue;
        const PathVisit visit(record, path);
        if (i16 failed = hold_path(record, record.node_work_area->folder_reading.holds)) failure = failed;
    }
    if (failure) release_other_paths(record);
    return failure;
}

// Held while a read that was started ends. Others may look at it, but nobody keeps its queue for long.
struct QueueOfRead {
    Channel channel;

    QueueOfRead(HandleRecord& record, const Question& read)
        : channel(record, request_lane(record, request_of(read)), read.queue, is_outstanding(record, read))
    {
    }
};

// Reads with the other paths held. A read that is only started keeps them until its end.
template <typename Read>
i16 read_alone(HandleRecord& record, const Question& question, Step step, Read read)
{
    const StreamQueue queue(record, question, record.lock_wait);
    if (queue.result() != RC_OK) return queue.result();
    if (reads_several_files(record)) return RC_BUSY; // it is between two of them
    if (i16 failed = hold_other_paths(record)) return failed;
    const i16 result = read();
    if (step == Step::start && result == RC_OK) return RC_OK;
    const i16 released = release_other_paths(record);
    return result == RC_OK ? released : result;
}

// ---- Reading one after the other ---------------------------------------------------------------------

enum : u16 { FROM_START = 5, END = 6, POLL = 7, SAME_FOLDER = 8 }; // modes; others start somewhere else

Question folder_question(const HandleRecord& record, u16 command, u16 background)
{
    return {.command = command,
            .arg2 = background,
            .type = DATA_BYTES_4,
            .flags = record.options[OPTION_TRANSFER_FLAG] ? u8{0x20} : u8{0}};
}

Question files_question(const HandleRecord& record, u16 mode, u16 background = 0)
{
    Question question = folder_question(record, READ_FILES, background);
    question.arg1 = record.options[OPTION_FILES_ARGUMENT] ? 1 : 0;
    question.arg3 = mode;
    return question;
}

i16 start_files(HandleRecord& record, Text folder, Text file, u16 mode, u16 background, bool alone)
{
    FolderArgument target;
    if (i16 refused = put_target(record, folder, file, target)) return refused;
    Question question = files_question(record, mode, background);
    question.data = target;
    const auto start = [&] { return kernel_request_async_start(record, question); };
    return alone ? read_alone(record, question, Step::start, start) : start();
}

i16 start_reading(HandleRecord& record, i16 background, Text file, Text folder, i16 type)
{
    constexpr u16 HOLDS_PATHS = 11364;
    FolderReading& reading = record.node_work_area->folder_reading;
    if (reading.reader) return RC_BUSY;
    if (background != 0 && background != 1) return RC_ATTRIBUTE;
    if (type != 0 && type != 3 && type != 4) return RC_ATTRIBUTE;
    const u16 mode = type ? static_cast<u16>(type) : u16{FROM_START};
    const bool alone = mode == FROM_START && !background && is_set(record, HOLDS_PATHS);
    if (i16 failed = start_files(record, folder, file, mode, background, alone)) return failed;
    copy_string(file, reading.file);
    reading.mode = mode;
    reading.background = background;
    reading.alone = alone;
    reading.reader = &record;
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
    for (const char* text : {folder, file}) touch(text);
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
    const bool left = !reading.reader; // and the paths are released
    if (i16 failed =
            start_files(record, folder, reading.file, mode, reading.background, left && reading.alone))
        return failed;
    reading.mode = mode;
    if (left) reading.reader = &record;
    return RC_OK;
}

i16 end_reading(HandleRecord& record)
{
    FolderReading& reading = record.node_work_area->folder_reading;
    if (!reading.mode) return RC_NOT_AVAILABLE;
    i16 status;
    const Question question = files_question(record, END);
    const QueueOfRead queue(record, question);
    const i16 result = device_transfer(record, question, Step::end, &status);
    const bool polled = result == RC_NOT_AVAILABLE; // a poll has collected the answer already
    if (result != RC_OK && !polled) return result;
    const i16 released = reads_several_files(record) ? release_other_paths(record) : i16{RC_OK};
    reading.alone = false;
    if (owes(record)) return RC_BUSY; // it may be called again, while others hold the paths
    reading.mode = 0;
    reading.reader = nullptr;
    pay_debts(record); // the reader's, if its handle has closed
    return released;
}

} // namespace

// ---- Reading a file as a whole -----------------------------------------------------------------------

i16 read_folder(HandleRecord& record, Text folder, Text file, u16 background, Step step, i16* status)
{
    Question question = folder_question(record, READ_FOLDER, background);
    if (step == Step::end) {
        const QueueOfRead queue(record, question);
        if (i16 failed = device_transfer(record, question, step, status)) return failed;
        const i16 released = release_other_paths(record);
        pay_debts(record); // the reader's, if its handle has closed
        if (*status == RC_OK) *status = released;
        return RC_OK;
    }
    FolderArgument target;
    if (i16 refused = put_target(record, folder, file, target)) return refused;
    question.data = target;
    if (step == Step::start && record.options[OPTION_FILES_ARGUMENT]) question.arg1 = 1;
    return read_alone(record, question, step,
                      [&] { return device_transfer(record, question, step, status); });
}

void release_paths_of_reads(HandleRecord& record)
{
    if (record.node_work_area->folder_reading.holder != &record) return;
    const StreamQueue queue(record, folder_question(record, READ_FOLDER, 0), false);
    if (queue.result() == RC_OK)
        release_other_paths(record);
    else
        leave_reads(record);
}

void leave_reads(HandleRecord& record)
{
    FolderReading& reading = record.node_work_area->folder_reading;
    if (reading.reader == &record) reading.reader = nullptr;
    if (reading.holder != &record) return;
    const Question read = folder_question(record, READ_FOLDER, 0);
    for (u16 path = 0; path < MAX_PATHS; ++path) {
        const PathVisit visit(record, path);
        owe_path(record, reading.holds, read);
    }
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
