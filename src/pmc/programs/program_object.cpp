// The sequence program itself: its bytes, and the PMC's END process, which makes it ready to run.
#include <kalep/pmc_programs.h>

#include <cstring>

#include "core/link/pieces.h"
#include "core/pmc/locks.h"
#include "core/pmc/settle.h"
#include "pmc/guarded.h"

using namespace kalep;

namespace
{

// ---- Reading -----------------------------------------------------------------------------------------

// The program lies in the memory that the PMC shares.
i16 find_bytes(const HandleRecord& record, PmcScope scope, std::span<const std::byte>& bytes)
{
    constexpr u32 SEQUENCE_PROGRAM = 3; // its place in the program's directory
    const PmcProgramRecord* program =
        pmc_program_record(*record.pmc_handle_area->node, scope & 0xFFFF, scope >> 16);
    if (!program) return RC_NOT_AVAILABLE;
    bytes = pmc_resolve_dir_entry(program->directory, SEQUENCE_PROGRAM);
    return bytes.data() ? RC_OK : RC_UNKNOWN; // it may be empty
}

i16 read_size(HandleRecord& record, u32 object, u32* size)
{
    const PmcGuard guard = reading_selected(PMC_SEQUENCE_PROGRAM, object, PmcGuard::not_told);
    PmcEntry entry(record, object ? guard.only_before() : guard);
    if (entry.refused()) return entry.refused();
    std::span<const std::byte> bytes;
    if (i16 missing = find_bytes(record, entry.scope, bytes)) return missing;
    *size = bytes.size();
    return entry.leave(RC_OK);
}

i16 read_bytes(HandleRecord& record, u32 object, u32 offset, u32 length, void* buffer)
{
    PmcEntry entry(record, searching(PMC_SEQUENCE_PROGRAM, object));
    if (entry.refused()) return entry.refused();
    std::span<const std::byte> bytes;
    if (i16 missing = find_bytes(record, entry.scope, bytes)) return missing;
    if (offset > bytes.size()) return RC_NUMBER;
    if (length > bytes.size() - offset) return RC_LENGTH;
    std::memcpy(buffer, bytes.data() + offset, length);
    return entry.leave(RC_OK);
}

// ---- Editing -----------------------------------------------------------------------------------------

enum : u16 {
    INSERT = 0x3B,
    WRITE = 0x3C,
    DELETE = 0x3D,
    RESTORE = 0x3F,
    START_END = 0x40,
    ABORT_END = 0x41,
    END_STATUS = 0x42,
    RESUME_END = 0x43
};

i16 edit(u16 handle, u16 code, u32 object, u32 value1 = 0, u32 value2 = 0)
{
    return pmc_framed(handle, {.code = code,
                               .guard = editing(PMC_SEQUENCE_PROGRAM, object),
                               .params = {SCOPE, PERMISSION, value1, value2}});
}

// Of a write that breaks off, nothing stays, unless the program belongs to somebody else by then.
i16 write_bytes(HandleRecord& record, u32 object, u32 offset, u32 length, const void* data, i8 flag)
{
    constexpr u32 IN_COMMAND = 384;
    const PmcEntry entry(record, editing(PMC_SEQUENCE_PROGRAM, object));
    if (entry.refused() || length == 0) return entry.refused();
    const std::byte* const bytes = static_cast<const std::byte*>(data);
    touch(bytes + length - 1); // a wrong length would show only once a part is written
    const PmcScope scope = entry.scope;
    for (u32 done = 0; done < length;) {
        const u32 n = std::min(length - done, IN_COMMAND);
        const auto take_back = [=](HandleRecord& record, const PmcLate& late) -> PmcReply {
            const u32 written = done + (late.result == RC_OK ? n : 0);
            const u32 permission = pmc_permission_number(object);
            if (!written || !permission) return {RC_OK};
            return pmc_ask_patiently(record,
                                     {.code = DELETE, .params = {scope, permission, offset, written}});
        };
        const PmcLocked objects(record, PmcLock::objects);
        const u32 permission = pmc_permission_number(object); // others who share it change it
        if (!permission) return RC_PMC_CODE_19;
        const PmcCommand piece{.code = WRITE,
                               .params = {scope, permission, offset + done, flag},
                               .data = std::span(bytes + done, n)};
        if (i16 failed = pmc_ask_settled(record, piece, {.run = take_back, .only_if_sent = done == 0}))
            return failed;
        done += n;
    }
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_read_seq_object_size(u16 handle, u32 object, u32* size)
{
    return framed<read_size>(handle, object, size);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_seq_program_object(u16 handle, u32 object, u32 offset, u32 length,
                                                        void* bytes)
{
    return framed<read_bytes>(handle, object, offset, length, bytes);
}

KALEP_EXPORT i16 KALEP_CALL pmc_insert_seq_program_space(u16 handle, u32 object, u32 offset, u32 length)
{
    return length ? edit(handle, INSERT, object, offset, length) : pmc_framed_result(handle, RC_OK);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_seq_program_object(u16 handle, u32 object, u32 offset, u32 length,
                                                         const void* bytes, i8 flag)
{
    return framed<write_bytes>(handle, object, offset, length, bytes, flag);
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_seq_program_object(u16 handle, u32 object, u32 offset, u32 length)
{
    return length ? edit(handle, DELETE, object, offset, length) : pmc_framed_result(handle, RC_OK);
}

KALEP_EXPORT i16 KALEP_CALL pmc_restore_seq_program_edit(u16 handle, u32 object)
{
    return edit(handle, RESTORE, object);
}

// ---- The END process ---------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_start_end_process(u16 handle, u32 object)
{
    return edit(handle, START_END, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_end_process2(u16 handle, u32 object, u32 option)
{
    return edit(handle, START_END, object, 1, option);
}

KALEP_EXPORT i16 KALEP_CALL pmc_abort_end_process(u16 handle, u32 object)
{
    return edit(handle, ABORT_END, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_resume_end_process(u16 handle, u32 object)
{
    return edit(handle, RESUME_END, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_end_process_status(u16 handle, u32 object, PmcEndProcessStatus* status)
{
    return pmc_framed(handle,
                      {.code = END_STATUS,
                       .guard = searching(PMC_SEQUENCE_PROGRAM, object, PmcGuard::not_told).only_before(),
                       .params = {SCOPE, PERMISSION},
                       .answer = status});
}
