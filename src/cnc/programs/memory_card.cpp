#include "cnc/programs/memory_card.h"

#include <kalep/program_folders.h>

#include "cnc/programs/program.h"
#include "cnc/programs/transfer/pgdock.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/file_tables.h"

namespace kalep
{

i16 memcard_check_path(HandleRecord& record, Text path)
{
    constexpr u32 CHANGE = 1; // the operation
    if (record.options[LIBOPT_NO_MEMCARD] || !path.starts_with(MEMORY_CARD)) return RC_OK;
    const Pgdock* pgdock = load_pgdock_entries();
    if (!pgdock || !pgdock->open_program_check) return RC_OK;
    u32 in_use = 0;
    const i16 result = pgdock->open_program_check(pgdock_path(path).c_str(), CHANGE, &in_use);
    return result == 0 && in_use ? RC_REJECTED : RC_OK;
}

i16 cnc_mcdp_mount_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2104});
}

i16 cnc_mcdp_unmount_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2103, .queue = program_queue(record)});
}

i16 cnc_mcdp_mountchk_impl(HandleRecord& record, u8* mounted)
{
    *mounted = 0;
    read_mcdp_mount_state(record, *mounted);
    return RC_OK;
}

i16 cnc_mcdp_create_impl(HandleRecord& record, i32 size, i32 count)
{
    if (size < 63 || size > 1000) return refuse(record, RC_DATA, 1);
    if (count < 2 || count > 2048) return refuse(record, RC_DATA, 2);
    return ask(record, {.command = 0x3087, .arg1 = size, .arg2 = count});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_mcdp_mount(u16 handle)
{
    return framed<cnc_mcdp_mount_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcdp_unmount(u16 handle)
{
    return framed<cnc_mcdp_unmount_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcdp_mountchk(u16 handle, u8* mounted)
{
    return framed<cnc_mcdp_mountchk_impl>(handle, mounted);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcdp_create(u16 handle, i32 size, i32 count)
{
    return framed<cnc_mcdp_create_impl, Gate::capability>(handle, size, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcdp_update_entry(u16 handle, u32 entry)
{
    return framed(handle, {}, [&](HandleRecord& record) { return ask(record, changed_entry(entry)); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mcdp_wractpt(u16 handle, const char* path, i32 block, const u32* values)
{
    return framed(handle, {path, values}, [&](HandleRecord& record) -> i16 {
        struct {
            char path[PROGRAM_FIELD];
            u32 values[4];
        } pointer;
        const Text program(path);
        if (block < 0) return RC_NUMBER;
        if (!program.starts_with(MEMORY_CARD) || program.size() > PROGRAM_FIELD)
            return refuse(record, RC_DATA, 1);
        copy_text(program, pointer.path);
        std::copy_n(values, 4, pointer.values);
        return until_free(record, [&] {
            return ask(record, {.command = 0x226D,
                                .queue = program_queue(record),
                                .arg1 = block,
                                .data = pointer,
                                .type = DATA_BYTES_4,
                                .flags = 0x80});
        });
    });
}
