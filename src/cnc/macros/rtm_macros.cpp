// Real-time macros: their variables, and the PMC addresses that they may write.
#include "cnc/macros/rtm_macros.h"

#include "cnc/macros/requests.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"

namespace kalep
{

namespace
{

bool has_rtm(HandleRecord& record)
{
    return path_block(record).answers.rtm_present;
}

// ---- Lists -------------------------------------------------------------------------------------------
// RC_LENGTH is the end of a list: what came with it counts, too.

constexpr Pieces RTM_LIST{.of = MACROS_IN_REQUEST, .end = RC_LENGTH};

Piece ended_list(Piece piece)
{
    return piece.result == RC_LENGTH && piece.count > 0 ? Piece{RC_OK, piece.count, true} : piece;
}

template <typename T>
Piece ask_rtm(HandleRecord& record, const Question& question, std::span<T> items)
{
    Output room = room_for(items);
    room.also_with[0] = RC_LENGTH;
    return ended_list(ask_list(record, question, room));
}

Piece tell_rtm(HandleRecord& record, const Question& question)
{
    const Reply reply = ask(record, question);
    return ended_list({reply, taken_values(reply)});
}

// ---- Variables ---------------------------------------------------------------------------------------

struct RtmVariables {
    u32 PathAnswers::* count;
    u16 read, write; // commands
};
constexpr RtmVariables VARS{&PathAnswers::rtm_vars_count, 0x10A1, 0x20FD};
constexpr RtmVariables VAR{&PathAnswers::rtm_var_count, 0x10A2, 0x20FE};

i16 count_variables(HandleRecord& record, const RtmVariables& set, u32* count)
{
    if (!has_rtm(record)) return RC_NO_OPTION;
    *count = path_block(record).answers.*set.count;
    return RC_OK;
}

// `count` is lowered to the variables that there are.
i16 check_rtm_range(HandleRecord& record, const RtmVariables& set, u32 start, u32* count)
{
    u32 last;
    if (i16 failed = count_variables(record, set, &last)) return failed;
    if (*count < 1) return RC_LENGTH;
    if (start > last || start > INT32_MAX) return RC_NUMBER;
    *count = static_cast<u32>(std::min<std::uint64_t>(*count, std::uint64_t{last} - start + 1));
    return RC_OK;
}

i16 read_rtm_values(HandleRecord& record, const RtmVariables& set, u32 start, u32* count, f64* values)
{
    if (i16 failed = check_rtm_range(record, set, start, count)) return failed;
    return in_pieces(count, RTM_LIST, [&](u32 done, u32 n) {
        const u32 first = start + done;
        return ask_rtm(record, {.command = set.read, .arg1 = first, .arg2 = first + n - 1},
                       std::span(values + done, n));
    });
}

i16 write_rtm_values(HandleRecord& record, const RtmVariables& set, u32 start, u32* count, const f64* values)
{
    if (i16 failed = check_rtm_range(record, set, start, count)) return failed;
    return in_pieces(count, RTM_LIST, [&](u32 done, u32 n) {
        const u32 first = start + done;
        return tell_rtm(record, {.command = set.write,
                                 .arg1 = first,
                                 .arg2 = first + n - 1,
                                 .data = std::span(values + done, n),
                                 .flags = record.options.write_flags()});
    });
}

} // namespace

i16 cnc_getrtmrvars_impl(HandleRecord& record, u32* count)
{
    return count_variables(record, VARS, count);
}
i16 cnc_getrtmrvar_impl(HandleRecord& record, u32* count)
{
    return count_variables(record, VAR, count);
}
i16 cnc_rdrtmrvars_impl(HandleRecord& record, u32 start, u32* count, f64* values)
{
    return read_rtm_values(record, VARS, start, count, values);
}
i16 cnc_rdrtmrvar_impl(HandleRecord& record, u32 start, u32* count, f64* values)
{
    return read_rtm_values(record, VAR, start, count, values);
}
i16 cnc_wrrtmrvars_impl(HandleRecord& record, u32 start, u32* count, const f64* values)
{
    return write_rtm_values(record, VARS, start, count, values);
}
i16 cnc_wrrtmrvar_impl(HandleRecord& record, u32 start, u32* count, const f64* values)
{
    return write_rtm_values(record, VAR, start, count, values);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_getrtmrvars(u16 handle, u32* count)
{
    return framed<cnc_getrtmrvars_impl>(handle, count);
}
KALEP_EXPORT i16 KALEP_CALL cnc_getrtmrvar(u16 handle, u32* count)
{
    return framed<cnc_getrtmrvar_impl>(handle, count);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdrtmrvars(u16 handle, u32 start, u32* count, f64* values)
{
    return framed<cnc_rdrtmrvars_impl>(handle, start, count, values);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdrtmrvar(u16 handle, u32 start, u32* count, f64* values)
{
    return framed<cnc_rdrtmrvar_impl>(handle, start, count, values);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrrtmrvars(u16 handle, u32 start, u32* count, const f64* values)
{
    return framed<cnc_wrrtmrvars_impl>(handle, start, count, values);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrrtmrvar(u16 handle, u32 start, u32* count, const f64* values)
{
    return framed<cnc_wrrtmrvar_impl>(handle, start, count, values);
}

// ---- The addresses that may be written ---------------------------------------------------------------

// A frame whose body runs on paths with real-time macros.
static i16 rtm_framed(u16 handle, std::initializer_list<const void*> needed, BoundBody body)
{
    return framed(handle, needed,
                  [&](HandleRecord& record) { return has_rtm(record) ? body(record) : i16{RC_NO_OPTION}; });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getrtmioinfo(u16 handle, i16 type, RtmIoInfoRecord* areas, u32* count)
{
    return rtm_framed(handle, {areas, count}, [&](HandleRecord& record) {
        return in_pieces(count, {.of = MACROS_IN_REQUEST, .until_empty = true}, [&](u32 done, u32 n) {
            return ask_list(record, {.command = 0x210F, .arg1 = done, .arg2 = n, .arg3 = type},
                            std::span(areas + done, n));
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_getrtmiorngnum(u16 handle, u32* count)
{
    return rtm_framed(handle, {count}, [&](HandleRecord& record) {
        return i16{ask(record, {.command = 0x10AC, .type = DATA_WORDS}, *count)};
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdrtmiowrenbl(u16 handle, const RtmIoRangeRecord* range, u32* count,
                                              u8* flags)
{
    return rtm_framed(handle, {range, count, flags}, [&](HandleRecord& record) {
        return in_pieces(count, RTM_LIST, [&](u32 done, u32 n) {
            const u32 first = range->first + done;
            return ask_rtm(record,
                           {.command = 0x10A9,
                            .arg1 = range->area,
                            .arg2 = first,
                            .arg3 = first + n - 1,
                            .type = DATA_BYTES_4},
                           std::span(flags + done, n));
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrrtmiowrenbl(u16 handle, const RtmIoRangeRecord* range, u32* count,
                                              const u8* flags)
{
    return rtm_framed(handle, {range, count, flags}, [&](HandleRecord& record) {
        return in_pieces(count, RTM_LIST, [&](u32 done, u32 n) {
            const u32 first = range->first + done;
            return tell_rtm(record, {.command = 0x2108,
                                     .arg1 = range->area,
                                     .arg2 = first,
                                     .arg3 = first + n - 1,
                                     .data = std::span(flags + done, n),
                                     .type = DATA_BYTES_4});
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdrtmiowrenblbit(u16 handle, const RtmIoBitRecord* bit, u8* flag)
{
    return rtm_framed(handle, {bit, flag}, [&](HandleRecord& record) {
        const Question question{.command = 0x10AA,
                                .arg1 = bit->area,
                                .arg2 = bit->address,
                                .arg3 = bit->bit,
                                .type = DATA_BYTES_4};
        return i16{ask(record, question, *flag)};
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrrtmiowrenblbit(u16 handle, const RtmIoBitRecord* bit, u8* flag, u32 value)
{
    return rtm_framed(handle, {bit, flag}, [&](HandleRecord& record) -> i16 {
        u32 words[5] = {bit->area, bit->address, bit->bit, value};
        const i16 result = ask(record, {.command = 0x2109, .data = std::span(words)}, std::span(words));
        if (result == RC_OK) *flag = static_cast<u8>(words[4]);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdrtmiowrenblrng(u16 handle, RtmIoEnableRangeRecord* ranges, u32 start,
                                                 u32* count)
{
    return rtm_framed(handle, {ranges, count}, [&](HandleRecord& record) {
        return in_pieces(count, RTM_LIST, [&](u32 done, u32 n) {
            return ask_rtm(record, {.command = 0x10AB, .arg1 = start + done, .arg2 = n, .type = DATA_BYTES},
                           std::span(ranges + done, n));
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrrtmiowrenblrng(u16 handle, const RtmIoEnableRangeRecord* ranges, u32 start,
                                                 u32* count)
{
    return rtm_framed(handle, {ranges, count}, [&](HandleRecord& record) {
        return in_pieces(count, RTM_LIST, [&](u32 done, u32 n) {
            RtmIoEnableRangeRecord sent[MACROS_IN_REQUEST] = {};
            for (u32 i = 0; i < n; ++i) {
                const RtmIoEnableRangeRecord& range = ranges[done + i];
                sent[i] = {.area = range.area, .first = range.first, .last = range.last};
            }
            return tell_rtm(record,
                            {.command = 0x210A, .arg1 = start + done, .arg2 = n, .data = std::span(sent, n)});
        });
    });
}
