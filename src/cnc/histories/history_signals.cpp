#include "cnc/histories/history_signals.h"

#include <algorithm>

#include <kalep/histories.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/gateway.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

// ---- Signals -----------------------------------------------------------------------------------------

constexpr u32 AREA_LETTERS[] = {0, 'X', 'G', 'Y', 'F'}; // by HISTORY_NO_SIGNAL, HISTORY_X and the others

u32 area_letter(i32 area)
{
    constexpr u32 UNKNOWN = 0xFFFFFFFF;
    return area >= 0 && area < i32{std::size(AREA_LETTERS)} ? AREA_LETTERS[area] : UNKNOWN;
}

u16 area_of(u32 letter)
{
    const u32 area = std::ranges::find(AREA_LETTERS, letter) - AREA_LETTERS;
    return area < std::size(AREA_LETTERS) ? area : u32{HISTORY_NO_SIGNAL};
}

// As the controller has them.
struct RecordedSignal {
    u32 area, address, bit, word;
};

// The functions below serve the signals of callers and those of remote clients. The longer list has a word
// more about each.
template <typename Signal>
concept WithWord = requires(Signal signal) { signal.word; };
template <typename Signal>
constexpr u32 ENTRIES = WithWord<Signal> ? 60 : 20;

template <typename Signal>
i16 read_signals(HandleRecord& record, Signal* signals)
{
    constexpr u32 ALL = ENTRIES<Signal>;
    RecordedSignal recorded[ALL];
    if (i16 failed = ask(record, {.command = 0x1047, .arg2 = ALL - 1}, recorded)) return failed;
    for (u32 i = 0; i < ALL; ++i) {
        signals[i].number = i + 1;
        signals[i].address = recorded[i].address;
        signals[i].area = area_of(recorded[i].area);
        signals[i].bit = recorded[i].bit;
        if constexpr (WithWord<Signal>) signals[i].word = recorded[i].word;
    }
    return RC_OK;
}

template <typename Signal>
i16 read_counted_signals(HandleRecord& record, u32* count, Signal* signals)
{
    if (*count < ENTRIES<Signal>) return RC_LENGTH;
    *count = ENTRIES<Signal>;
    return read_signals(record, signals);
}

template <typename Signal>
i16 write_signals(HandleRecord& record, u32 count, const Signal* signals)
{
    if (count < 1 || count > ENTRIES<Signal>) return RC_ATTRIBUTE;
    RecordedSignal sent[ENTRIES<Signal>] = {};
    for (u32 i = 0; i < count; ++i) {
        sent[i].area = area_letter(signals[i].area);
        sent[i].address = signals[i].address;
        sent[i].bit = signals[i].bit;
        if constexpr (WithWord<Signal>) sent[i].word = signals[i].word;
    }
    for (u32 first = 0, end; first < count; first = end) {
        for (end = first + 1; end < count && signals[end].number == signals[end - 1].number + 1;) ++end;
        const i16 result = ask(record, {.command = 0x2043,
                                        .arg1 = signals[first].number - 1,
                                        .arg2 = signals[end - 1].number - 1,
                                        .data = std::span(sent + first, end - first),
                                        .type = DATA_QUADS});
        if (result != RC_OK) return result;
    }
    return RC_OK;
}

// ---- Keys --------------------------------------------------------------------------------------------

struct KeyCodes {
    u8 first, last;
};
constexpr KeyCodes PRESSABLE[] = {{0x09, 0x0A}, {0x10, 0x60}, {0x7B, 0x7E}, {0x84, 0x84}, {0x86, 0x86},
                                  {0x88, 0x8B}, {0x8E, 0x90}, {0x94, 0x9C}, {0xA0, 0xA8}, {0xD0, 0xDF},
                                  {0xE4, 0xE4}, {0xE8, 0xF9}, {0xFE, 0xFF}};

} // namespace

i16 cnc_rdhissgnl_impl(HandleRecord& record, u32* count, HistorySignalApi* signals)
{
    return read_counted_signals(record, count, signals);
}

i16 cnc_rdhissgnl3_impl(HandleRecord& record, u32* count, HistorySignalApi3* signals)
{
    return read_counted_signals(record, count, signals);
}

i16 cnc_wrhissgnl_impl(HandleRecord& record, u32 count, const HistorySignalApi* signals)
{
    return write_signals(record, count, signals);
}

i16 cnc_wrhissgnl3_impl(HandleRecord& record, u32 count, const HistorySignalApi3* signals)
{
    return write_signals(record, count, signals);
}

i16 write_key_history(HandleRecord& record, u8 key)
{
    u8 takes_none = 1;
    read_param_bit(record, 3195, 1 << 5, takes_none);
    if (takes_none) return RC_CNC_CODE_9;

    const Channel channel(record, MEMORY_LANE, KEY_PRESSES, true); // two keys must not take the same place
    if (i16 failed = if_simulator_lives(record, channel.result())) return failed;
    KeyHistoryRing ring;
    if (read_key_history_ring(record, ring) != 0 || ring.next >= ring.size) return RC_NOT_AVAILABLE;
    if (std::ranges::none_of(PRESSABLE,
                             [&](KeyCodes codes) { return key >= codes.first && key <= codes.last; }))
        return RC_DATA;
    const i32 first = static_cast<i16>(ring.first), next = ring.next, most = ring.size - 1;
    const i32 free = first > next ? first - next - 1 : first - next + most;
    if (free < 1) return RC_NOT_READY;
    key_history_put_byte(ring.buffer + ring.next, key);
    key_history_set_index(record, (ring.next + 1) % ring.size);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdhissgnl(u16 handle, HistorySignals* list)
{
    return framed(handle, {list}, [&](HandleRecord& record) { return read_signals(record, list->entries); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdhissgnl3(u16 handle, HistorySignals3* list)
{
    return framed(handle, {list}, [&](HandleRecord& record) { return read_signals(record, list->entries); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrhissgnl(u16 handle, const HistorySignals* list)
{
    return framed(handle, {list},
                  [&](HandleRecord& record) { return write_signals(record, list->count, list->entries); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrhissgnl3(u16 handle, const HistorySignals3* list)
{
    return framed(handle, {list},
                  [&](HandleRecord& record) { return write_signals(record, list->count, list->entries); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrkeyhistry(u16 handle, i16 key)
{
    return framed<write_key_history>(handle, key);
}
