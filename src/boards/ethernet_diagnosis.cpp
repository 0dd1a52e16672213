#include "boards/ethernet_diagnosis.h"

#include "boards/board_records.h"
#include "boards/ethernet_params.h"
#include "core/handle/frame.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

constexpr i16 DIAGNOSIS_KINDS[] = {1, 2, 3, 4, 5, 17, 18, 31, 34, 41, 42, 46, 48};
// Beside those of the parameters.
constexpr i16 LOG_KINDS[] = {0,   20,  40,  51,  52,  60,  80,  320, 321, 322,  323,
                             324, 325, 326, 327, 328, 329, 330, 331, 332, 340,  341,
                             357, 601, 602, 611, 612, 621, 622, 660, 671, 1000, 1100};

constexpr u32 MAX_PINGS = 10;
constexpr i32 LOG_LENGTH = 300;

bool is_listed(std::span<const i16> kinds, i16 kind)
{
    return std::ranges::find(kinds, kind) != kinds.end();
}

i16 refuse_kind(HandleRecord& record)
{
    return refuse(record, RC_DATA, 2, 3);
}

i16 tell_kind(HandleRecord& record, u16 command, i16 kind)
{
    if (!is_listed(DIAGNOSIS_KINDS, kind)) return refuse_kind(record);
    return board_request(record, {.command = command, .arguments = {kind}});
}

// Answers begin with the kind that they are for.
template <typename Answer>
i16 ask_for_kind(HandleRecord& record, u16 command, i16 kind, Answer& answer)
{
    if (!is_listed(DIAGNOSIS_KINDS, kind)) return refuse_kind(record);
    const i16 result = board_request(record, {.command = command, .arguments = {kind}}, answer);
    return result == RC_OK && static_cast<i16>(answer.kind) != kind ? refuse_kind(record) : result;
}

} // namespace

i16 eth_rdlog_impl(HandleRecord& record, i16 kind, i16 start, i16 count, i16* read, EthLogEntry* entries)
{
    const u16 first = static_cast<u16>(start);
    if (!has_ethernet_params(kind) && !is_listed(LOG_KINDS, kind)) return refuse(record, RC_DATA, 2, 4);
    if (first >= LOG_LENGTH) return refuse(record, RC_DATA, 2, 5);
    if (count < 1 || count > 15) return refuse(record, RC_DATA, 2, 6);
    if (first + count > LOG_LENGTH) return refuse(record, RC_DATA, 2, 5);

    EthLog log;
    const i16 result = board_request(record, {.command = 0x000E, .arguments = {kind, start, count}}, log);
    if (result != RC_OK) return result;
    *read = std::clamp<i16>(log.count, 0, count);
    for (i16 i = 0; i < *read; ++i) {
        log.entries[i].reserved = entries[i].reserved;
        entries[i] = log.entries[i];
        copy_string(log.entries[i].text, entries[i].text);
    }
    return RC_OK;
}

} // namespace kalep

using namespace kalep;

// ---- Ping --------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL eth_ping(u16 handle, i16 kind, const char* address, u32* count)
{
    return framed<Gate::capability>(handle, {count}, [&](HandleRecord& record) -> i16 {
        if (!is_listed(DIAGNOSIS_KINDS, kind)) return refuse_kind(record);
        if (!address) return refuse(record, RC_DATA, 1, 601);
        if (*count > MAX_PINGS) return refuse(record, RC_DATA, 2, 602);
        const u32 sent = *count ? *count : 3;
        char name[64];
        copy_text(address, name);
        const i16 result =
            board_request(record, {.command = 0x0008, .arguments = {kind, sent}, .data = std::span(name)});
        if (result == RC_OK) *count = sent;
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL eth_ping_result(u16 handle, i16 kind, EthPingResult* answers)
{
    return framed<Gate::capability>(handle, {answers}, [&](HandleRecord& record) -> i16 {
        struct {
            u16 kind;
            i16 count;
            struct {
                u16 value, reserved;
                char text[64];
            } answers[MAX_PINGS];
        } answer;
        const i16 result = ask_for_kind(record, 0x0009, kind, answer);
        if (result != RC_OK) return result;
        answers->kind = answer.kind;
        answers->count = std::clamp<i16>(answer.count, 0, MAX_PINGS);
        for (i16 i = 0; i < answers->count; ++i) {
            answers->answers[i].value = answer.answers[i].value;
            copy_string(answer.answers[i].text, answers->answers[i].text);
        }
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL eth_ping_cancel(u16 handle, i16 kind)
{
    return framed<tell_kind, Gate::capability>(handle, 0x000A, kind);
}

// ---- States ------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL eth_rdlsistate(u16 handle, i16 kind, EthLsiState* state)
{
    return framed<Gate::capability>(handle, {state}, [&](HandleRecord& record) -> i16 {
        struct {
            u16 kind, words[4], reserved[3], words2[5], reserved2[3], words3[6];
        } answer;
        static_assert(offsetof(decltype(answer), words2) == 16 && offsetof(decltype(answer), words3) == 32);
        const i16 result = ask_for_kind(record, 0x000B, kind, answer);
        if (result != RC_OK) return result;
        state->kind = answer.kind;
        std::ranges::copy(answer.words, state->words);
        std::ranges::copy(answer.words2, state->words2);
        const bool has_more = is_listed(std::array<i16, 4>{3, 17, 18, 34}, kind);
        std::copy_n(answer.words3, has_more ? 6 : 5, state->words3);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL eth_clrlsistate(u16 handle, i16 kind)
{
    return framed<tell_kind, Gate::capability>(handle, 0x000C, kind);
}

KALEP_EXPORT i16 KALEP_CALL eth_rdtaskstate(u16 handle, i16 kind, EthTaskState* state)
{
    return framed<Gate::capability>(handle, {state}, [&](HandleRecord& record) -> i16 {
        EthTaskState answer;
        const i16 result = ask_for_kind(record, 0x000D, kind, answer);
        if (result != RC_OK) return result;
        for (auto& task : answer.tasks) task.text[sizeof task.text - 1] = '\0';
        std::ranges::copy(state->reserved, answer.reserved);
        *state = answer;
        return RC_OK;
    });
}

// ---- Logs --------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL eth_rdlog(u16 handle, i16 kind, i16 start, i16 count, EthLog* log)
{
    return framed<Gate::capability>(handle, {log}, [&](HandleRecord& record) {
        return eth_rdlog_impl(record, kind, start, count, &log->count, log->entries);
    });
}

KALEP_EXPORT i16 KALEP_CALL eth_clrlog(u16 handle, i16 kind)
{
    return framed<tell_kind, Gate::capability>(handle, 0x000F, kind);
}

// ---- The board's type --------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL eth_rdtype(u16 handle, u16* types)
{
    return framed<Gate::capability>(handle, {types}, [&](HandleRecord& record) {
        return board_request(record, {.command = 0x0010}, std::span(types, 4));
    });
}

KALEP_EXPORT i16 KALEP_CALL eth_rdtype2(u16 handle, EthBoardType* type)
{
    return framed<read_record, Gate::capability>(handle, BoardRequest{.command = 0x0023},
                                                 "u16 2*x8 5*u32"_record, type);
}
