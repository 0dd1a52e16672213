#include "cnc/laser/unit_requests.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "cnc/laser/laser_unit.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

// A refusal leaves the controller's reason.
i16 tell(HandleRecord& record, const Question& question)
{
    const Reply reply = ask(record, question);
    return reply == RC_OK ? i16{RC_OK} : refuse(record, reply, reply.detail);
}

constexpr u32 NAME = 6; // characters; it may have no terminator

} // namespace

i16 cnc_wrlagingmode_impl(HandleRecord& record, i16 mode)
{
    if (i16 failed = check_laser_unit(record)) return failed;
    const i32 words[4] = {mode};
    return ask(record, {.command = 0x21BD, .data = std::span(words), .flags = MARKED_WRITE});
}

i16 cnc_wrmngtime_impl(HandleRecord& record, u32 number, const ManagementTimeEntry* entry)
{
    constexpr u32 ENTRIES = 30, CLEARED = 0xFFFFFFFF;
    constexpr u16 FUNCTIONS = 15160; // parameter
    constexpr u8 TAKES_TIMES = 0x02;
    if (i16 failed = check_laser_unit(record)) return failed;
    if (number >= ENTRIES) return RC_NUMBER;
    u8 takes_times;
    if (read_param_bit(record, FUNCTIONS, TAKES_TIMES, takes_times) != RC_OK) return RC_CNC_CODE_9;
    if (!takes_times && entry->values[0] != CLEARED) return RC_CNC_CODE_9;
    return tell(record,
                {.command = 0x21C3, .arg1 = number, .data = std::span(entry->values), .flags = MARKED_WRITE});
}

i16 cnc_wrlswork_impl(HandleRecord& record, const u16* words)
{
    if (i16 failed = check_laser_unit(record)) return failed;
    const u16 sent[16] = {words[0], words[1]};
    return tell(record, {.command = 0x2224, .data = std::span(sent), .flags = 0x10});
}

i16 cnc_rdlfiberdata_impl(HandleRecord& record, i16 kind, i16 number, i16* count, i32* data)
{
    constexpr u8 HAS_DATA = 0x03; // of parameter 29900
    const i16 wanted = std::exchange(*count, i16{0});
    if (i16 failed = check_laser_unit(record)) return failed;
    if ((path_block(record).laser_bits_29900 & HAS_DATA) != HAS_DATA) return RC_CNC_CODE_9;
    if (kind < 1 || kind > 6) return RC_ATTRIBUTE;
    if (wanted < 0) return RC_LENGTH;

    i16 words[0x7FFF / sizeof(i16)]; // the longest answer
    Question question{.command = 0x227D, .arg1 = number, .arg2 = wanted, .flags = 0x04};
    if (kind != 1) question.command = 0x228A, question.arg3 = kind - 1;
    const std::span room(words, std::min<u32>(wanted, std::size(words)));
    const Reply reply = ask(record, question, room);
    if (reply != RC_OK) return reply;
    if (reply.length < 0) return RC_LENGTH;
    *count = static_cast<i16>(reply.bytes / sizeof(i16));
    std::copy_n(words, *count, data);
    return RC_OK;
}

i16 cnc_rdlcstmname_impl(HandleRecord& record, u16 selector1, u16 selector2, char* name1, char* name2)
{
    if (i16 failed = check_laser_unit(record)) return failed;
    char names[2 * NAME];
    const Question question{.command = 0x228D, .arg1 = selector1, .arg2 = selector2, .type = DATA_BYTES_4};
    if (i16 failed = ask(record, question, std::span(names))) return failed;
    *std::copy_n(names, NAME, name1) = '\0';
    *std::copy_n(names + NAME, NAME, name2) = '\0';
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_wrlagingmode(u16 handle, i16 mode)
{
    return framed<cnc_wrlagingmode_impl, Gate::capability>(handle, mode);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmngtime(u16 handle, u32 number, const ManagementTimeEntry* entry)
{
    return framed<cnc_wrmngtime_impl, Gate::capability>(handle, number, entry);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlswork(u16 handle, const u16* words)
{
    return framed<cnc_wrlswork_impl, Gate::capability>(handle, words);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlfiberdata(u16 handle, i16 kind, i16 number, i16* count, i32* data)
{
    return framed<cnc_rdlfiberdata_impl, Gate::capability>(handle, kind, number, count, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_lctcdcstm(u16 handle, u16 selector1, u16 selector2, const char* name1,
                                          const char* name2)
{
    return framed<Gate::capability>(handle, {name1, name2}, [&](HandleRecord& record) -> i16 {
        if (i16 failed = check_laser_unit(record)) return failed;
        if (!*name1 && !*name2) return ask(record, {.command = 0x228C, .arg1 = selector1, .arg2 = selector2});
        char names[2 * NAME];
        copy_text(std::string_view(name1, strnlen(name1, NAME)), std::span(names).first(NAME));
        copy_text(std::string_view(name2, strnlen(name2, NAME)), std::span(names).last(NAME));
        return ask(record, {.command = 0x228B,
                            .arg1 = selector1,
                            .arg2 = selector2,
                            .data = std::span(names),
                            .type = DATA_BYTES_4});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlcstmname(u16 handle, u16 selector1, u16 selector2, char* name1,
                                            char* name2)
{
    return framed<cnc_rdlcstmname_impl, Gate::capability>(handle, selector1, selector2, name1, name2);
}
