#include "cnc/programs/file_sessions.h"

#include <cstring>

#include <kalep/program_folders.h>

#include "cnc/programs/program.h"
#include "core/handle/frame.h"
#include "core/handle/handles.h"
#include "core/handle/param_readers.h"
#include "core/link/sessions.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr u32 PATH_FIELD = 256;
constexpr u16 BY_NAME = 6; // a selector

i16 start_session(HandleRecord& record, const Question& question, std::initializer_list<NameField> names)
{
    return send_by_name(record, question, names,
                        [&](const Question& named) { return Reply{file_session_start(record, named)}; });
}

} // namespace

// ---- Copying and moving ------------------------------------------------------------------------------

i16 start_file_copy_session(HandleRecord& record, FileJob job, u16 operation, Text source, Text destination,
                            u16 mode, u16 options)
{
    if (mode != 0 && mode != 3 && mode != 4) return refuse(record, RC_ATTRIBUTE, 2);
    if (operation > 1) return refuse(record, RC_ATTRIBUTE, 1);
    return start_session(record, {.command = job, .arg1 = operation, .arg2 = mode, .arg3 = options},
                         {{source, PATH_FIELD, 1}, {destination, PATH_FIELD, 2}});
}

i16 cnc_file_cpmv_start_impl(HandleRecord& record, u16 operation, Text source, Text destination, u16 options)
{
    constexpr u16 MODES[] = {0, 3, 4};
    const u16 choice = options & 3;
    if (options > 7 || choice == 3) return refuse(record, RC_ATTRIBUTE, 2);
    return start_file_copy_session(record, COPY_FILES, operation, source, destination, MODES[choice],
                                   options);
}

i16 poll_file_copy_session(HandleRecord& record, FileJob job, i16* state, char* name)
{
    char told[sizeof NodeWorkArea::last_copied] = {};
    Reply reply{};
    const i16 result =
        file_session_poll(record, {.command = job}, std::span(told).first(sizeof told - 1), reply);
    *state = static_cast<i16>(reply.status);
    if (reply.bytes > 0) {
        std::strcpy(name, told);
        const LibraryLock lock; // all handles of the node may restart by it
        copy_text(told, record.node_work_area->last_copied);
    }
    return result;
}

namespace
{

bool in_last_folder(const HandleRecord& record, Text name)
{
    const LibraryLock lock;
    std::string_view last = Text(record.node_work_area->last_copied);
    if (last.ends_with('/')) last.remove_suffix(1);
    return name.starts_with(last.substr(0, last.rfind('/') + 1));
}

} // namespace

i16 restart_file_copy_session(HandleRecord& record, FileJob job, u16 selector, const char* name)
{
    constexpr u32 RESTARTS_BY_NAME = 0x4000;
    const Question question{.command = job, .arg1 = selector};
    if (selector >= 1 && selector <= 4) return file_session_restart(record, question);
    if (selector != BY_NAME) return RC_ATTRIBUTE;
    if (!(record.node_work_area->config.capability_bits & RESTARTS_BY_NAME)) return RC_NOT_AVAILABLE;
    if (!name) return RC_ATTRIBUTE;
    if (!in_last_folder(record, name)) return RC_DATA;
    return send_by_name(record, question, {{name, PATH_FIELD, 1}},
                        [&](const Question& named) { return Reply{file_session_restart(record, named)}; });
}

i16 end_file_session(HandleRecord& record, FileJob job)
{
    Reply reply{};
    return file_session_end(record, {.command = job, .arg2 = 5}, {}, reply);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_cpmv_start(u16 handle, u16 operation, const char* source,
                                               const char* destination, u16 mode)
{
    return framed<start_file_copy_session, Gate::capability>(handle, COPY_IN_FOLDERS, operation, source,
                                                             destination, mode, 0);
}

KALEP_EXPORT i16 KALEP_CALL cnc_file_cpmv_start(u16 handle, u16 operation, const char* source,
                                                const char* destination, u16 options)
{
    return framed<cnc_file_cpmv_start_impl, Gate::capability>(handle, operation, source, destination,
                                                              options);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_cpmv_poll(u16 handle, i16* state, char* name)
{
    return framed<poll_file_copy_session, Gate::capability>(handle, COPY_IN_FOLDERS, state, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_file_cpmv_poll(u16 handle, i16* state, char* name)
{
    return framed<poll_file_copy_session, Gate::capability>(handle, COPY_FILES, state, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_cpmv_restart(u16 handle, u16 selector)
{
    return framed<restart_file_copy_session, Gate::capability>(handle, COPY_IN_FOLDERS, selector, nullptr);
}

KALEP_EXPORT i16 KALEP_CALL cnc_file_cpmv_restart(u16 handle, u16 selector)
{
    return framed<restart_file_copy_session, Gate::capability>(handle, COPY_FILES, selector, nullptr);
}

namespace
{

i16 restart_by_name(u16 handle, FileJob job, u16 selector, const char* name)
{
    return framed<Gate::capability>(handle, {selector == BY_NAME ? name : ""}, [&](HandleRecord& record) {
        return restart_file_copy_session(record, job, selector, name);
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_cpmv_restart2(u16 handle, u16 selector, const char* name)
{
    return restart_by_name(handle, COPY_IN_FOLDERS, selector, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_file_cpmv_restart2(u16 handle, u16 selector, const char* name)
{
    return restart_by_name(handle, COPY_FILES, selector, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_cpmv_end(u16 handle)
{
    return framed<end_file_session, Gate::capability>(handle, COPY_IN_FOLDERS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_file_cpmv_end(u16 handle)
{
    return framed<end_file_session, Gate::capability>(handle, COPY_FILES);
}

KALEP_EXPORT i16 KALEP_CALL cnc_usb_load_start(u16 handle, const char* path)
{
    return framed<Gate::capability>(handle, {path}, [&](HandleRecord& record) -> i16 {
        u8 usb;
        if (read_param_axis_bytes(record, 24364, {&usb, 1}) != RC_OK || usb > 1) return RC_CNC_CODE_9;
        return start_session(record, {.command = LOAD_FROM_USB}, {{path, PATH_FIELD, 1}});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_usb_load_poll(u16 handle, i16* state, u32* value)
{
    return framed<Gate::capability>(handle, {state, value}, [&](HandleRecord& record) -> i16 {
        u32 told = 0xFFFFFFFF;
        Reply reply{};
        const i16 result =
            file_session_poll(record, {.command = LOAD_FROM_USB, .type = DATA_WORDS}, told, reply);
        *state = static_cast<i16>(reply.status);
        if (reply.length > i16{sizeof told}) told = 0xFFFFFFFF; // not told yet: there is still the path
        *value = result == RC_OK || result == RC_BUSY ? told : 0;
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_usb_load_end(u16 handle)
{
    return framed<end_file_session, Gate::capability>(handle, LOAD_FROM_USB);
}
