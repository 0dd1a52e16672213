/*
 * Reads and writes single PMC settings and whole system parameter records. The exported functions
 * only describe a command with its guard and buffer; pmc_framed then checks the pointer, runs the
 * guard and sends it.
 */
#include "pmc/data/settings.h"

#include <kalep/pmc_data.h>

#include "pmc/guarded.h"

namespace kalep
{

namespace
{

constexpr u32 SIZES[] = {1, 1, 2, 4}; // by type

constexpr u32 size_of(u32 type)
{
    // 0 marks an unknown type, here any from 4 up; setting() turns it into RC_ATTRIBUTE.
    return type < std::size(SIZES) ? SIZES[type] : 0;
}

// The command; RC_ATTRIBUTE for a type that there isn't.
PmcGuarded setting(u16 code, u32 item, u32 type)
{
    // The guard is judged before wrong, so a program that does not exist gives RC_NOT_AVAILABLE
    // even when the type is unknown too.
    return {.code = code,
            .guard = SELECTED_SCOPE,
            .params = {SCOPE, item, type},
            .wrong = size_of(type) ? i16{RC_OK} : i16{RC_ATTRIBUTE}};
}

} // namespace

i16 pmc_find_real_numbers(HandleRecord& record, bool& has_them)
{
    u8 value = 0;
    const PmcReply reply =
        pmc_ask_patiently(record, {.code = 0x0D, .params = {pmc_current_scope(record), 0x8000C}}, value);
    has_them = reply == RC_OK && value != 0;
    // A refusal is still an answer, so it ends as RC_OK with has_them false.
    return reply.is_unanswered() ? reply.result : i16{RC_OK};
}

} // namespace kalep

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_read_setting(u16 handle, u32 item, u32 type, void* value)
{
    PmcGuarded command = setting(0x0D, item, type);
    // An unknown type makes this span empty, but wrong then ends the command before it is sent.
    command.answer = std::span(static_cast<std::byte*>(value), size_of(type));
    return pmc_framed(handle, command);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_setting(u16 handle, u32 item, u32 type, const void* value)
{
    PmcGuarded command = setting(0x0E, item, type);
    command.data = Input(std::span(static_cast<const std::byte*>(value), size_of(type)));
    // PmcData made from an Input leaves is_null false, so a null value must be marked by hand; the
    // span taken by PmcAnswer above does this itself.
    command.data.is_null = !value;
    return pmc_framed(handle, command);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_system_parameter(u16 handle, u32 object, PmcSystemParameter* parameter)
{
    return pmc_framed(handle, {.code = 0x44,
                               .guard = reading(PMC_SYSTEM_PARAMETERS, object),
                               .params = {SCOPE, PERMISSION},
                               .answer = parameter});
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_system_parameter(u16 handle, u32 object,
                                                       const PmcSystemParameter* parameter)
{
    // Unlike the read, editing needs an object: with 0 it is still looked up, not replaced by what
    // is selected.
    return pmc_framed(handle, {.code = 0x45,
                               .guard = editing(PMC_SYSTEM_PARAMETERS, object),
                               .params = {SCOPE, PERMISSION},
                               .data = parameter});
}
