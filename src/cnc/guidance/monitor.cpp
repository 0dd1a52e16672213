#include "cnc/guidance/monitor.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"

namespace kalep
{

i16 cnc_mdg_monistat_impl(HandleRecord&, u16* state)
{
    *state = 0;
    return RC_OK;
}

i16 cnc_mdg_moniclear_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x21E9});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

i16 read_wave(HandleRecord& record, i16 number, i8 kind, MdgWaveData* wave)
{
    constexpr i32 PARTS = 4;
    constexpr u16 PART_SAMPLES = std::size(MdgWaveData{}.samples) / PARTS;
    struct {
        u32 samples[PART_SAMPLES];
        u16 word, sample_count, words[5];
        u8 bytes[2];
    } part = {};
    if (number < 0) return RC_NUMBER;
    if (kind != 0 && kind != 1) return RC_ATTRIBUTE;

    u32* end = wave->samples;
    for (i32 i = 1; i <= PARTS; ++i) {
        const Question question{.command = 0x21E7, .arg1 = number, .arg2 = kind, .arg3 = i};
        const i16 result = ask_patiently(record, question, part);
        if (result == RC_DATA) break; // there are no more
        if (result != RC_OK) return result;
        const u16 count = std::min(part.sample_count, PART_SAMPLES);
        end = std::copy_n(part.samples, count, end);
        if (count < PART_SAMPLES) break;
    }
    wave->sample_count = static_cast<u16>(end - wave->samples);
    std::fill(end, std::end(wave->samples), 0);
    wave->word = part.word;
    std::ranges::copy(part.words, wave->words);
    std::ranges::copy(part.bytes, wave->bytes);
    return RC_OK;
}

// Without any values that could be read.
i16 read_axis_values(HandleRecord& record, u16 kind, i16 number, i16 length, MdgAxisValues* values)
{
    if (kind > 1) return RC_NUMBER;
    const i32 existing = kind == 0 ? path_axes_count(record) : path_spindle_count(record);
    if (number != -1 && (number < 1 || number > existing)) return RC_ATTRIBUTE;
    const i32 count = number == -1 ? existing : 1;
    if (length < static_cast<i32>(offsetof(MdgAxisValues, values) + count * sizeof(u16))) return RC_LENGTH;
    values->kind = kind;
    values->number = number;
    std::fill_n(values->values, count, 0);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdwvdata(u16 handle, i16 number, i8 kind, MdgWaveData* wave)
{
    return framed<read_wave, Gate::capability>(handle, number, kind, wave);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdheatsimlt(u16 handle, u16 kind, i16 number, i16 length,
                                                MdgAxisValues* values)
{
    return framed<read_axis_values, Gate::capability>(handle, kind, number, length, values);
}
KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdloadlvl(u16 handle, u16 kind, i16 number, i16 length,
                                              MdgAxisValues* values)
{
    return framed<read_axis_values, Gate::capability>(handle, kind, number, length, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_monistat(u16 handle, u16* state)
{
    return framed<cnc_mdg_monistat_impl, Gate::capability>(handle, state);
}
KALEP_EXPORT i16 KALEP_CALL cnc_mdg_moniclear(u16 handle)
{
    return framed<cnc_mdg_moniclear_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdsysinfo(u16 handle, i16 a, void* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) {
        const Output room = std::span(static_cast<std::byte*>(info), QUEUE_DATA_BYTES);
        return ask_list(record, {.command = 0x222E, .arg1 = a}, room).result;
    });
}
