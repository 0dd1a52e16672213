#include "cnc/simulation/simulation.h"

#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/tables/layout.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

constexpr u32 PROGRAM_NAME = 245;

i16 tell_program(HandleRecord& record, u16 command, u8 mode, u32 number, Text name)
{
    if (mode == 0) return ask(record, {.command = command, .data = number});
    if (name.size() >= PROGRAM_NAME) return RC_LENGTH;
    return ask(record, {.command = command, .data = std::span<const char>(name), .type = DATA_BYTES_4});
}

// ---- Elements ----------------------------------------------------------------------------------------
// The controller has the fields in another order than callers.

constexpr LayoutItem ELEMENT[] = {copied<u8>(0, 4),        copied<u32>(4, 13),     moved<u8>(72, 57),
                                  moved<u8>(73, 160),      moved<u32>(76, 60, 18), moved<u8>(148, 56),
                                  moved<u8>(149, 161),     moved<u32>(152, 140),   moved<u32>(160, 148, 3),
                                  moved<u32>(172, 164, 4), moved<u8>(188, 162, 2), moved<u32>(192, 180),
                                  moved<u8>(196, 184, 2)};
static_assert(sizeof(AnmSimuElement) == 200);
constexpr u32 ANSWER = 188; // bytes

template <u32 size, typename Element>
i16 read_element(HandleRecord& record, u16 command, std::span<const LayoutItem> more, Element* element)
{
    std::byte answer[size];
    if (i16 failed = ask(record, {.command = command, .type = DATA_BYTES}, answer)) return failed;
    const auto room = std::as_writable_bytes(std::span(element, 1));
    copy_by_layout(ELEMENT, answer, room);
    copy_by_layout(more, answer, room);
    return RC_OK;
}

} // namespace

i16 step_animation(HandleRecord& record, AnimationStep step)
{
    return ask(record, {.command = static_cast<u16>(step)});
}

i16 step_machining(HandleRecord& record, MachiningStep step)
{
    return ask(record, {.command = static_cast<u16>(step)});
}

i16 anm_simuopen_impl(HandleRecord& record, u8 mode, u32 number, Text name)
{
    return tell_program(record, 0x111F, mode, number, name);
}

i16 anm_simurwd_impl(HandleRecord& record, u8 mode, u32 number, Text name)
{
    return tell_program(record, 0x1121, mode, number, name);
}

i16 anm_rdsimuelm_impl(HandleRecord& record, AnmSimuElement* element)
{
    return read_element<ANSWER>(record, 0x1126, {}, element);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL anm_simuopen(u16 handle, u8 mode, u32 number, const char* name)
{
    return framed<anm_simuopen_impl, Gate::capability>(handle, mode, number, mode ? Text(name) : Text());
}

KALEP_EXPORT i16 KALEP_CALL anm_simurwd(u16 handle, u8 mode, u32 number, const char* name)
{
    return framed<anm_simurwd_impl, Gate::capability>(handle, mode, number, mode ? Text(name) : Text());
}

KALEP_EXPORT i16 KALEP_CALL anm_simuclose(u16 handle)
{
    return framed<step_animation, Gate::capability>(handle, AnimationStep::close);
}

KALEP_EXPORT i16 KALEP_CALL anm_simustart(u16 handle)
{
    return framed<step_animation, Gate::capability>(handle, AnimationStep::start);
}

KALEP_EXPORT i16 KALEP_CALL anm_simustart_copyless(u16 handle)
{
    return framed<step_animation, Gate::capability>(handle, AnimationStep::start_without_copy);
}

KALEP_EXPORT i16 KALEP_CALL anm_simustop(u16 handle)
{
    return framed<step_animation, Gate::capability>(handle, AnimationStep::stop);
}

KALEP_EXPORT i16 KALEP_CALL anm_simuproc(u16 handle)
{
    return framed<step_animation, Gate::capability>(handle, AnimationStep::process);
}

KALEP_EXPORT i16 KALEP_CALL anm_simusngl(u16 handle)
{
    return framed<step_animation, Gate::capability>(handle, AnimationStep::single);
}

KALEP_EXPORT i16 KALEP_CALL anm_rdsimuelm(u16 handle, AnmSimuElement* element)
{
    return framed<anm_rdsimuelm_impl, Gate::capability>(handle, element);
}

KALEP_EXPORT i16 KALEP_CALL anm_rdsimuelm2(u16 handle, AnmSimuElement2* element)
{
    static constexpr LayoutItem MORE[] = {moved<u32>(200, 188, 14)};
    static_assert(sizeof *element == 256);
    return framed<Gate::capability>(handle, {element}, [=](HandleRecord& record) {
        return read_element<244>(record, 0x112E, MORE, element);
    });
}

KALEP_EXPORT i16 KALEP_CALL anm_rdsimuelmactpt(u16 handle, AnmSimuElementActPt* element)
{
    static constexpr LayoutItem MORE[] = {moved<u32>(200, 188, 4), moved<u8>(216, 204, 256),
                                          moved<u32>(472, 460, 11)};
    static_assert(sizeof *element == 516);
    return framed<Gate::capability>(handle, {element}, [=](HandleRecord& record) -> i16 {
        if (i16 failed = read_element<504>(record, 0x113F, MORE, element)) return failed;
        clear_behind_end(element->text);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_msim_start(u16 handle)
{
    return framed<step_machining, Gate::capability>(handle, MachiningStep::start);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msim_end(u16 handle)
{
    return framed<step_machining, Gate::capability>(handle, MachiningStep::end);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msim_rewind(u16 handle)
{
    return framed<step_machining, Gate::capability>(handle, MachiningStep::rewind);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msim_rdprgname(u16 handle, char* name)
{
    return framed<Gate::capability>(handle, {name}, [=](HandleRecord& record) -> i16 {
        char answer[248];
        if (i16 failed = ask(record, {.command = 0x229C}, answer)) return failed;
        copy_text(answer, std::span(name, PROGRAM_NAME));
        return RC_OK;
    });
}
