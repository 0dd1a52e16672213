#include "cnc/programs/mdi_program.h"

#include <algorithm>

#include "cnc/programs/active_program.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

constexpr u32 SHORT_TEXT = 255, LONG_TEXT = 500;

bool in_mdi_mode(HandleRecord& record)
{
    i32 mode;
    return read_operation_mode(record, record.path_index, mode) == 0 && mode == 0;
}

} // namespace

i16 cnc_rdmdiprog_impl(HandleRecord& record, std::span<char> text, u32* length)
{
    if (text.size() < SHORT_TEXT) return RC_LENGTH;
    char answer[1024];
    const Reply reply = ask(record, {.command = 0x202D, .queue = program_queue(record)}, answer);
    *length = 0;
    if (reply == RC_MODE) return RC_OK; // there is none
    if (reply != RC_OK) return reply;
    u32 written = reply.bytes;
    if (written > 0 && answer[written - 1] == '\0') --written;
    *length = std::min<u32>(written, std::max<u32>(SHORT_TEXT, text.size() - 1)); // callers may add a zero
    std::copy_n(answer, *length, text.data());
    return RC_OK;
}

i16 cnc_wrmdiprog_impl(HandleRecord& record, std::span<const char> text)
{
    const u32 most = read_transfer_mode(record) ? LONG_TEXT : SHORT_TEXT;
    if (text.empty() || text.size() > most) return RC_LENGTH;
    if (text.back() == '%') text = text.first(text.size() - 1);
    char sent[LONG_TEXT + 1];
    *std::ranges::copy(text, sent).out = '\0';
    return ask(record, {.command = 0x2025,
                        .queue = program_queue(record),
                        .data = std::span<const char>(sent, text.size() + 1),
                        .type = DATA_BYTES_4});
}

i16 cnc_rdmdipntro8_impl(HandleRecord& record, MdiPointerRecord8& pointer)
{
    constexpr u16 AT_ITS_START = 0x04;
    if (!in_mdi_mode(record)) return RC_MODE;
    char path[PROGRAM_FIELD];
    u32 block;
    if (i16 failed = cnc_pdf_rdactpt_impl(record, &block, path)) return failed;
    const bool is_active = Text(path) == "MDI";
    u16 state;
    if (is_active && read_mdi_program_state(record, record.path_index, state) == 0 && state & AT_ITS_START)
        block = 0;
    pointer = {.mdi_program = is_active ? 0 : -1, .mdi_pointer = block, .program = 0, .pointer = block};
    return RC_OK;
}

i16 cnc_wrmdipntr_impl(HandleRecord& record, u32 pointer)
{
    return in_mdi_mode(record) ? cnc_pdf_wractpt_impl(record, "MDI", 0, &pointer) : i16{RC_MODE};
}

i16 cnc_rdmdiprgstat_impl(HandleRecord& record, u16* state)
{
    return read_mdi_program_state(record, record.path_index, *state) == 0 ? RC_OK : RC_MODE;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdmdiprog(u16 handle, i16* length, char* text)
{
    return framed<Gate::capability>(handle, {length, text}, [&](HandleRecord& record) {
        u32 read;
        const i16 result =
            cnc_rdmdiprog_impl(record, {text, static_cast<u32>(std::max<i16>(*length, 0))}, &read);
        if (result == RC_OK) *length = static_cast<i16>(read);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmdiprog(u16 handle, i16 length, const char* text)
{
    return framed<Gate::capability>(handle, {text}, [&](HandleRecord& record) {
        return cnc_wrmdiprog_impl(record, {text, static_cast<u16>(length)}); // a negative one is too long
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmdipntro8(u16 handle, MdiPointerRecord8* pointer)
{
    return framed<Gate::capability>(
        handle, {pointer}, [&](HandleRecord& record) { return cnc_rdmdipntro8_impl(record, *pointer); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmdipntr(u16 handle, MdiPointerRecord* pointer)
{
    return framed<Gate::capability>(handle, {pointer}, [&](HandleRecord& record) -> i16 {
        MdiPointerRecord8 read;
        if (i16 failed = cnc_rdmdipntro8_impl(record, read)) return failed;
        pointer->mdi_program = static_cast<i16>(read.mdi_program);
        pointer->mdi_pointer = read.mdi_pointer;
        pointer->program = static_cast<i16>(read.program);
        pointer->pointer = read.pointer;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmdipntr(u16 handle, u32 pointer)
{
    return framed<cnc_wrmdipntr_impl, Gate::capability>(handle, pointer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmdiprgstat(u16 handle, u16* state)
{
    return framed<cnc_rdmdiprgstat_impl, Gate::capability>(handle, state);
}
