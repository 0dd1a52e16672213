#include "cnc/histories/machine_states.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/records.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

constexpr RecordLayout INFO = "u16 8*u8 u16 u8 3*x8"_record;
constexpr RecordLayout PMC = "u32 5*u8 3*x8"_record;
constexpr RecordLayout PMC_INFO = "2*(3*u8 x8 u32) 64*(u8 x8)"_record;
constexpr RecordLayout PMC_INFO_NOW = "2*(3*u8 x8 u32) 64*u16"_record;
constexpr RecordLayout UNIT = "u8 3*x8 2*u32 16*(4*u8 u32) 16*(u16 2*x8)"_record;
constexpr RecordLayout UNIT_NOW = "u8 3*x8 2*u32 16*(4*u8 u32) 16*u32"_record;
constexpr RecordLayout NC_ITEM = "2*u32 3*u16 2*x8"_record;

// While it takes a sample, the controller is busy for a moment.
template <typename Ask>
auto until_sampled(Ask ask_once)
{
    constexpr int TRIES = 30;
    auto answer = ask_once();
    for (int tries = 1; tries < TRIES && answer.result == RC_BUSY; ++tries) answer = ask_once();
    return answer;
}

Reply ask_sampler(HandleRecord& record, u16 command, i32 arg1 = 0, i32 arg2 = 0, Output answer = {})
{
    return until_sampled(
        [&] { return ask(record, {.command = command, .arg1 = arg1, .arg2 = arg2}, answer); });
}

template <const RecordLayout& layout, typename Record>
i16 read_part(HandleRecord& record, u16 command, i16 sample, i16 part, Record& target)
{
    Record answer;
    const i16 result = ask_sampler(record, command, sample - 1, part - 1, answer);
    if (result == RC_OK) copy_fields<layout>(answer, target);
    return result;
}

i16 monitor_result(i32 missing)
{
    if (missing == 0) return RC_OK;
    return missing == TABLE_ABSENT ? RC_NO_OPTION : missing == BAD_ARGUMENT ? RC_NUMBER : RC_SYSTEM;
}

template <typename Count>
i16 read_infos(HandleRecord& record, u16 first, Count* count, MsrInfoRecord* infos, Pieces pieces)
{
    constexpr u32 IN_REQUEST = 124;
    pieces.of = IN_REQUEST;
    pieces.end = RC_NUMBER;
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        MsrInfoRecord answer[IN_REQUEST];
        Output room = room_for(std::span(answer, n));
        room.also_with[0] = RC_LENGTH;
        Piece piece = until_sampled(
            [&] { return ask_list(record, {.command = 0x2207, .arg1 = first - 1 + done, .arg2 = n}, room); });
        if (piece.result == RC_LENGTH) piece.result = RC_OK;
        for (u32 i = 0; i < piece.count; ++i) copy_fields<INFO>(answer[i], infos[done + i]);
        return piece;
    });
}

} // namespace

i16 msr_sample_control(HandleRecord& record, i16 stop)
{
    return ask_sampler(record, 0x2221, stop);
}

i16 cnc_msr_delhis_all_impl(HandleRecord& record)
{
    return ask_sampler(record, 0x220B);
}

i16 cnc_msr_rdhis_allnum_impl(HandleRecord& record, u16* count)
{
    return ask_sampler(record, 0x2206, 0, 0, *count);
}

i16 cnc_msr_rdhis_ohisnum_impl(HandleRecord& record, i16 sample, u32* count)
{
    return ask_sampler(record, 0x221F, sample - 1, 0, *count);
}

i16 cnc_msr_rdhis_inf_impl(HandleRecord& record, u16 first, u16* count, MsrInfoRecord* infos)
{
    return *count == 0 ? i16{RC_OK} : read_infos(record, first, count, infos, {});
}

i16 read_msr_pmc(HandleRecord& record, i16 sample, MsrPmcRecord* records)
{
    MsrPmcRecord answer[4];
    const i16 result = ask_sampler(record, 0x2209, sample - 1, 0, answer);
    if (result == RC_OK)
        for (u32 i = 0; i < std::size(answer); ++i) copy_fields<PMC>(answer[i], records[i]);
    return result;
}

i16 cnc_msr_rdhis_msudat_impl(HandleRecord& record, i16 sample, i16 unit, MsrUnitRecord* data)
{
    return read_part<UNIT>(record, 0x2208, sample, unit, *data);
}

i16 cnc_msr_rdhis_ncdat_impl(HandleRecord& record, i16 sample, i16 item, MsrNcData* data)
{
    MsrNcData answer;
    if (i16 failed = ask_sampler(record, 0x220A, sample - 1, item - 1, answer)) return failed;
    const auto carry = [](std::span<const MsrNcItem> items, MsrNcItem* target) {
        for (const MsrNcItem& item : items) copy_fields<NC_ITEM>(item, *target++);
    };
    data->count = std::min<u16>(answer.count, std::size(answer.items1));
    data->count3 = std::min<u16>(answer.count3, std::size(answer.items3));
    carry(std::span(answer.items1, data->count), data->items1);
    carry(std::span(answer.items2, data->count), data->items2);
    carry(std::span(answer.items3, data->count3), data->items3);
    carry(std::span(&answer.item4, 1), &data->item4);
    std::ranges::copy(answer.words, data->words);
    data->word = answer.word;
    std::ranges::copy(answer.values, data->values);
    std::ranges::copy(answer.items5, data->items5);
    data->item6 = answer.item6;
    data->item7 = answer.item7;
    data->item8 = answer.item8;
    return RC_OK;
}

// ---- The state now -----------------------------------------------------------------------------------

i16 cnc_msr_rdmon_msunum_impl(HandleRecord& record, u16* counts)
{
    u8 packed;
    if (i16 failed = monitor_result(read_msr_monitor_counts(record, packed))) return failed;
    *counts = (packed >> 4) << 8 | (packed & 0x0F);
    return RC_OK;
}

i16 cnc_msr_rdmon_msudat_impl(HandleRecord& record, i16 unit, MsrUnitRecord* data)
{
    MsrMonitorUnit found;
    const i16 result = monitor_result(read_msr_monitor_unit(record, unit - 1, found));
    if (result == RC_OK) convert_record<UNIT_NOW, UNIT>(found, *data);
    return result;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_msr_start_sample(u16 handle)
{
    return framed<msr_sample_control, Gate::capability>(handle, 0);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_stop_sample(u16 handle)
{
    return framed<msr_sample_control, Gate::capability>(handle, 1);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdhis_allnum(u16 handle, u16* count)
{
    return framed<cnc_msr_rdhis_allnum_impl, Gate::capability>(handle, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_delhis_all(u16 handle)
{
    return framed<cnc_msr_delhis_all_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdhis_ohisnum(u16 handle, i16 sample, u16* count)
{
    return framed(handle, {count}, [&](HandleRecord& record) {
        u32 records;
        const i16 result = cnc_msr_rdhis_ohisnum_impl(record, sample, &records);
        if (result == RC_OK) *count = records;
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdhis_inf(u16 handle, u16 first, u16* count, MsrInfoRecord* infos)
{
    return framed<Gate::capability>(handle, {count, infos}, [&](HandleRecord& record) -> i16 {
        if (static_cast<i16>(*count) < 1) return RC_LENGTH;
        return read_infos(record, first, count, infos, {.within = 192, .keep_count = true});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdhis_pmc(u16 handle, i16 sample, MsrPmcRecord* records)
{
    return framed<Gate::capability>(handle, {records}, [&](HandleRecord& record) {
        return sample < 1 ? i16{RC_DATA} : read_msr_pmc(record, sample, records);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdmon_pmcinf(u16 handle, MsrPmcRecord* records)
{
    return framed<read_msr_pmc, Gate::capability>(handle, STATE_NOW, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdhis_pmc_ex(u16 handle, i16 sample, i16 item, MsrPmcInfo* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) {
        return read_part<PMC_INFO>(record, 0x2282, sample, item, *info);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdhis_ncdat(u16 handle, i16 sample, i16 item, MsrNcData* data)
{
    return framed<cnc_msr_rdhis_ncdat_impl, Gate::capability>(handle, sample, item, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdhis_msudat(u16 handle, i16 sample, i16 unit, MsrUnitRecord* data)
{
    return framed<cnc_msr_rdhis_msudat_impl, Gate::capability>(handle, sample, unit, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdmon_msunum(u16 handle, u16* counts)
{
    return framed<cnc_msr_rdmon_msunum_impl, Gate::capability>(handle, counts);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdmon_msudat(u16 handle, i16 unit, MsrUnitRecord* data)
{
    return framed<cnc_msr_rdmon_msudat_impl, Gate::capability>(handle, unit, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdmon_pmcinf_ex(u16 handle, i16 block, MsrPmcInfo* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) {
        MsrMonitorPmcInfo found;
        const i16 result = monitor_result(read_msr_monitor_pmcinfo(record, block - 1, found));
        if (result == RC_OK) convert_record<PMC_INFO_NOW, PMC_INFO>(found, *info);
        return result;
    });
}
