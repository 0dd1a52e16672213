#include "cnc/servo/soc_data.h"

#include <utility>

#include "cnc/programs/transfer/segments.h"
#include "core/handle/frame.h"
#include "core/node_work_area.h"
#include "core/tables/service_tables.h"

namespace kalep
{

i16 cnc_rdsoc_curdat_impl(HandleRecord& record, i16 group, SocCurrentData* data)
{
    if (group < -1 || group > 6) return RC_ATTRIBUTE;
    const auto bytes = std::as_writable_bytes(std::span<SocCurrentData, 1>(data, 1));
    return read_soc_current_data(record, group, record.path_index, bytes) == 0 ? RC_OK : RC_NO_OPTION;
}

// ---- Waves -------------------------------------------------------------------------------------------

namespace
{

constexpr u16 WAVE = 0x3084, WAVE2 = 0x308E;

// Whether the handle's last transfer was one.
bool is_wave(const HandleRecord& record)
{
    const Transfer& transfer = record.transfer.last;
    return transfer.command == WAVE || transfer.command == WAVE2;
}

i16 start_wave(HandleRecord& record, const Question& question)
{
    if (record.node_work_area->system.ctrl_spindles == 0) return RC_NO_OPTION;
    return start_transfer(record, Transfer::upload, question);
}

// The second byte of a word that has begun: left behind, it would be taken for the first of the next one.
i16 read_rest_of_word(HandleRecord& record, u32& bytes, std::byte* buffer)
{
    i16 result = RC_OK;
    const i16 in_vain = wait_for_answer(Patience::endless(record), [&] {
        u32 one = 1;
        result = upload_data(record, &one, buffer + bytes);
        return result != RC_NOT_READY;
    });
    if (in_vain) return in_vain;
    if (result == RC_OK) ++bytes;
    return result == RC_END_OF_DATA ? i16{RC_OK} : result;
}

} // namespace

i16 cnc_rdsoc_wave_start2_impl(HandleRecord& record, i16 value, const u32* params)
{
    return start_wave(record, {.command = WAVE2, .arg1 = value, .data = std::span(params, 4)});
}

i16 cnc_rdsoc_wave_impl(HandleRecord& record, u32* count, u16* words)
{
    const i16 room = static_cast<i16>(2 * std::exchange(*count, 0));
    if (!is_wave(record)) return RC_NOT_AVAILABLE;
    if (room <= 0) return RC_LENGTH;
    if (!has_open_stream(record)) return RC_NOT_AVAILABLE;
    u32 bytes = room;
    i16 result = upload_data(record, &bytes, words);
    if (result == RC_OK && bytes % 2 != 0)
        result = read_rest_of_word(record, bytes, reinterpret_cast<std::byte*>(words));
    *count = bytes / 2;
    return result;
}

i16 cnc_rdsoc_wave_end_impl(HandleRecord& record)
{
    return is_wave(record) ? upload_end(record) : i16{RC_NOT_AVAILABLE};
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_curdat(u16 handle, i16 group, SocCurrentData* data)
{
    return framed<cnc_rdsoc_curdat_impl, Gate::capability>(handle, group, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_wave_start(u16 handle, i16 value)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        return start_wave(record, {.command = WAVE, .arg1 = value, .type = DATA_WORDS});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_wave_start2(u16 handle, i16 value, const u32* params)
{
    return framed<cnc_rdsoc_wave_start2_impl, Gate::capability>(handle, value, params);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_wave(u16 handle, i32* count, u16* words)
{
    return framed<cnc_rdsoc_wave_impl, Gate::capability>(handle, reinterpret_cast<u32*>(count), words);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_wave_end(u16 handle)
{
    return framed<cnc_rdsoc_wave_end_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_soc_wave_setchnl(u16 handle, u32 channel)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x2286, .arg1 = channel, .type = DATA_WORDS});
    });
}
