#include "cnc/programs/active_program.h"

#include <cstring>

#include <kalep/program_text.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/tables/path_tables.h"
#include "core/tables/program_tables.h"

namespace kalep
{

namespace
{

// As the controller answers it.
struct ProgramPointer {
    u32 block;
    char path[PROGRAM_FIELD];

    i16 copy_to(u32* pointer, char* callers_path)
    {
        path[sizeof path - 1] = '\0';
        std::strcpy(callers_path, path);
        *pointer = block;
        return RC_OK;
    }
};

// ---- Reading the kernel's tables ---------------------------------------------------------------------

// Other controllers are asked.
bool tells_directly(HandleRecord& record)
{
    const NodeWorkArea& node = *record.node_work_area;
    if (node.config.capability_bits & 2) return node.system.program_feature_flags[0] & 1;
    return param_bit(record, 14853, 7);
}

struct PathState {
    i32 operation_mode = 0, manual_mode = 0, run_state = 0;
    u32 bits = 0;

    explicit PathState(HandleRecord& record)
    {
        const u32 path = record.path_index;
        read_operation_mode(record, path, operation_mode);
        read_manual_mode(record, path, manual_mode);
        read_run_state(record, path, run_state);
        read_status_bits(record, path, bits);
    }
    bool is_stopped() const { return bits & 0x10 || run_state == 8; }
};

// `read` finds the kernel writing what it reads: then it reads again, unless the path's state is a reason to
// give up.
template <typename Read, typename Refusal>
i16 read_while(HandleRecord& record, Read read, Refusal refusal)
{
    Patience patience = Patience::endless(record);
    for (int tries = 0; tries < 1000; ++tries) {
        if (i16 refused = refusal(PathState(record), tries > 0)) return refused;
        const i32 unread = read();
        if (unread != NOT_CONSISTENT) return unread;
        if (i16 gone = patience.sleep()) return gone;
    }
    return NOT_CONSISTENT;
}

using ReadName = i32 (*)(HandleRecord& record, u32 path, ProgramPath& name, u32& pointer);

template <typename Refusal>
i16 read_name(HandleRecord& record, ReadName read, ProgramPointer& found, Refusal refusal)
{
    const auto read_path = [&] {
        ProgramPath name;
        const i32 unread = read(record, record.path_index, name, found.block);
        if (unread == 0) copy_text(name, found.path);
        return unread;
    };
    return read_while(record, read_path, refusal);
}

// Of what is told while a program runs.
i16 refuse_active(const PathState& state, bool is_written)
{
    if (state.operation_mode == 1) return RC_MODE;
    if (!is_written) return RC_OK;
    if (state.is_stopped()) return RC_REJECTED;
    return state.operation_mode == -1 && state.manual_mode == -1 ? RC_MODE : RC_OK;
}

// ---- The active program ------------------------------------------------------------------------------
// `flags` are those of requests by a program's number.

i16 ask_for_active(HandleRecord& record, u8 flags, ProgramPointer& found)
{
    return until_free(record, [&]() -> Reply {
        const i32 state = PathState(record).run_state;
        if (state == 2 || state == 13 || state == 15) return {RC_REJECTED};
        return ask(record,
                   {.command = 0x20B0,
                    .queue = program_queue(record),
                    .flags = static_cast<u8>(IN_FOREGROUND | flags)},
                   found);
    });
}

i16 read_active(HandleRecord& record, u8 flags, ProgramPointer& found)
{
    if (!tells_directly(record)) return ask_for_active(record, flags, found);
    if (i16 failed = read_name(record, read_exec_program_name, found, refuse_active)) return failed;
    if (PathState(record).operation_mode == 1) return RC_MODE; // changed meanwhile
    return found.path[0] || record.options[OPTION_EMPTY_POINTER] ? RC_OK : RC_REJECTED;
}

i16 read_executed(HandleRecord& record, u8 flags, ProgramPointer& found)
{
    if (!tells_directly(record))
        return until_free(record, [&] {
            return ask(record,
                       {.command = 0x2149,
                        .queue = program_queue(record),
                        .flags = static_cast<u8>(IN_FOREGROUND | flags)},
                       found);
        });
    return read_name(record, read_exec_program_name, found, [](const PathState& state, bool) -> i16 {
        return state.is_stopped() ? RC_REJECTED : RC_OK;
    });
}

} // namespace

i16 cnc_pdf_rdactpt_impl(HandleRecord& record, u32* pointer, char* path)
{
    ProgramPointer found;
    if (i16 failed = read_active(record, 0, found)) return failed;
    pad_last_o_number(record, found.path);
    return found.copy_to(pointer, path);
}

i16 read_active_prog_number(HandleRecord& record, u32* number, u32* pointer)
{
    ProgramPointer found;
    if (i16 failed = read_active(record, BY_NUMBER, found)) return failed;
    *number = parse_o_number(found.path);
    *pointer = found.block;
    return RC_OK;
}

i16 cnc_pdf_rdactpt_bg_impl(HandleRecord& record, u32* pointer, char* path)
{
    ProgramPointer found;
    const i16 result = ask(record, {.command = 0x20F7, .queue = program_queue(record)}, found);
    return result == RC_OK ? found.copy_to(pointer, path) : result;
}

i16 cnc_pdf_rdactpt_bgedt_impl(HandleRecord& record, Text asked_for, u32* pointer, char* path)
{
    ProgramPointer found;
    const i16 result = ask_by_name(record, {.command = 0x2115, .queue = program_queue(record)},
                                   {{asked_for, PROGRAM_FIELD}}, found);
    return result == RC_OK ? found.copy_to(pointer, path) : result;
}

i16 cnc_rduvactpt2_impl(HandleRecord& record, UvActivePoint* point)
{
    const bool offered =
        path_block(record).punch_feature ? param_bit(record, 16202, 6) : param_bit(record, 15645, 3);
    if (!offered || param_bit(record, 13104, 1)) return RC_CNC_CODE_9;
    UvActivePoint found;
    const auto read = [&] { return read_uv_active_point(record, record.path_index, found); };
    if (i16 failed = read_while(record, read, refuse_active)) return failed;
    if (PathState(record).operation_mode == 1) return RC_MODE; // changed meanwhile
    found.path[sizeof found.path - 1] = '\0';
    pad_last_o_number(record, found.path);
    *point = found;
    return RC_OK;
}

// ---- Pointers that are set ---------------------------------------------------------------------------

namespace
{

i16 write_pointer(HandleRecord& record, u16 command, const Program& program, u16 value, u32* pointer,
                  u8 flags = 0)
{
    return ask_by_name(record,
                       {.command = command,
                        .queue = program_queue(record),
                        .arg1 = value,
                        .arg2 = *pointer,
                        .flags = static_cast<u8>(program.flags() | flags)},
                       {{program.path(), PROGRAM_FIELD, 1}}, *pointer);
}

} // namespace

i16 cnc_pdf_wractpt_impl(HandleRecord& record, Program program, u16 value, u32* pointer)
{
    const u8 flags = IN_FOREGROUND | (record.options[OPTION_POINTER_FLAG] ? 0x40 : 0);
    return until_free(record, [&] { return write_pointer(record, 0x20B1, program, value, pointer, flags); });
}

i16 cnc_pdf_wractpt_bg_impl(HandleRecord& record, Program program, u16 value, u32* pointer)
{
    return write_pointer(record, 0x20F8, program, value, pointer);
}

i16 cnc_pdf_wractpt_bgedt_impl(HandleRecord& record, Program program, u16 value, u32* pointer)
{
    return write_pointer(record, 0x2116, program, value, pointer);
}

// ---- The main program --------------------------------------------------------------------------------

i16 cnc_pdf_rdmainpt_impl(HandleRecord& record, u32* pointer, char* path)
{
    if (!tells_directly(record) || !param_bit(record, 11364, 2)) return RC_CNC_CODE_9;
    ProgramPointer found;
    const auto refusal = [&](const PathState& state, bool) -> i16 {
        if (state.operation_mode != 2 && state.operation_mode != 3) return RC_MODE;
        return state.is_stopped() ? refuse(record, RC_REJECTED, 1) : i16{RC_OK};
    };
    if (i16 failed = read_name(record, read_main_program_name, found, refusal)) return failed;
    if (!found.path[0]) return refuse(record, RC_REJECTED, 2);
    return found.copy_to(pointer, path);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_rdactpt(u16 handle, char* path, u32* pointer)
{
    return framed<cnc_pdf_rdactpt_impl, Gate::capability>(handle, pointer, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdactpt(u16 handle, u32* program, u32* pointer)
{
    return framed<read_active_prog_number, Gate::capability>(handle, program, pointer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdexecpt(u16 handle, ProgramPointerRecord* program,
                                         ProgramPointerRecord* copy)
{
    return framed<Gate::capability>(handle, {program, copy}, [&](HandleRecord& record) -> i16 {
        if (i16 failed = read_active_prog_number(record, &program->program, &program->pointer)) return failed;
        *copy = *program;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdexecptm(u16 handle, ProgramPointerRecord* program,
                                          ProgramPointerRecord* copy)
{
    return cnc_rdexecpt(handle, program, copy);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_rdprgname(u16 handle, char* path)
{
    return framed<Gate::capability>(handle, {path}, [&](HandleRecord& record) -> i16 {
        ProgramPointer found;
        const i16 result = read_executed(record, 0, found);
        return result == RC_OK ? found.copy_to(&found.block, path) : result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdexecprgnum(u16 handle, u32* program)
{
    return framed<Gate::capability>(handle, {program}, [&](HandleRecord& record) -> i16 {
        ProgramPointer found;
        if (i16 failed = read_executed(record, BY_NUMBER, found)) return failed;
        *program = parse_o_number(found.path);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_wractpt(u16 handle, const char* path, u16 value, u32* pointer)
{
    return framed<cnc_pdf_wractpt_impl, Gate::capability>(handle, path, value, pointer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wractpt(u16 handle, u32 program, u16 value, u32* pointer)
{
    return framed<cnc_pdf_wractpt_impl, Gate::capability>(handle, program, value, pointer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_rdactpt_bg(u16 handle, char* path, u32* pointer)
{
    return framed<cnc_pdf_rdactpt_bg_impl, Gate::capability>(handle, pointer, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_wractpt_bg(u16 handle, const char* path, u16 value, u32* pointer)
{
    return framed<cnc_pdf_wractpt_bg_impl, Gate::capability>(handle, path, value, pointer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_rdactpt_bgedt(u16 handle, char* path, u32* pointer)
{
    return framed<cnc_pdf_rdactpt_bgedt_impl, Gate::capability>(handle, path, pointer, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_wractpt_bgedt(u16 handle, const char* path, u16 value, u32* pointer)
{
    return framed<cnc_pdf_wractpt_bgedt_impl, Gate::capability>(handle, path, value, pointer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_rdmainpt(u16 handle, char* path, u32* pointer)
{
    return framed<cnc_pdf_rdmainpt_impl, Gate::capability>(handle, pointer, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rduvactpt2(u16 handle, UvActivePoint* point)
{
    return framed<cnc_rduvactpt2_impl, Gate::capability>(handle, point);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setactptopt(u16 handle, u16 value)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!tells_directly(record)) return RC_CNC_CODE_9;
        if (value != 0) return RC_NUMBER;
        ActptOptions answer;
        if (i32 failed = actpt_option_exchange(record, record.path_index, false, answer))
            return failed == TABLE_ABSENT ? RC_NO_OPTION : RC_SYSTEM;
        return answer.second ? RC_MODE : answer.first ? RC_REJECTED : RC_OK;
    });
}
