// Remote commands for the tuning of cutting conditions and fine surfaces.
#include <algorithm>

#include "cnc/tuning/cutting_tuning.h"
#include "cnc/tuning/fine_surfaces.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Clients send the keys of the records alone.
template <auto read, auto key, RecordType type, typename Record>
i16 read_by_keys(Call& call)
{
    const std::span keys = call.data_list<U16>();
    const u16 wanted = A1W.value(call);
    if (keys.empty()) return RC_OK;
    if (wanted > keys.size()) throw PacketError::no_data;
    const std::span records = call.list<type, Record>(keys.size());
    for (u32 i = 0; i < keys.size(); ++i) records[i].*key = keys[i];
    return read(call.record, wanted, records.data());
}

// Clients send a count and so many records, and get them back with what is answered.
template <auto exchange, RecordType count_type, RecordType sent_type, RecordType answered_type,
          typename Record>
i16 exchange_records(Call& call)
{
    const u16 wanted = call.data<count_type, u16>();
    const std::span sent = call.data_list<sent_type, Record>(wanted);
    u16& count = call.answer<count_type, u16>() = wanted;
    const std::span records = call.list<answered_type, Record>(wanted);
    std::ranges::copy(sent, records.begin());
    const i16 result = exchange(call.record, &count, records.data());
    call.count() = count;
    return result;
}

// Clients get 16 bytes back: those that they sent, with the record over them.
i16 read_pattern_info(Call& call)
{
    struct Answer {
        FssPatternInfo info;
        u8 others[6];
    };
    Answer& answer = call.answer<BYTES, Answer>() = call.rest<Answer>();
    const i16 result = cnc_fss_rdptninfo_impl(call.record, &answer.info);
    // The selector is still in the wire's byte order.
    const std::span bytes = std::as_writable_bytes(std::span(&answer, 1));
    convert_records("u16"_record, bytes.subspan(offsetof(FssPatternInfo, a)), 3);
    return result;
}

i16 write_pattern_info(HandleRecord& record, const u16 (&words)[4], i8 d)
{
    const FssPatternInfo info = {
        .selector = words[0], .a = words[1], .c = static_cast<i16>(words[3]), .d = d};
    return cnc_fss_wrptninfo_impl(record, &info);
}

constexpr Command COMMANDS[] = {
    // Cutting conditions
    {866, run<cnc_rct_rdCtgInfo_impl, A1W, data_list<U16, A1W>, list<U16, A1W>>},
    {867, read_by_keys<cnc_rct_rdGrpName_impl, &RctGroupName::number, "u16 66*x8", RctGroupName>},
    {868, read_by_keys<cnc_rct_rdPtnSlct_impl, &RctPatternSelect::key, "2*u16", RctPatternSelect>},
    {869, run<cnc_rct_wrPtnSlct_impl, A1W, data_list<"2*u16", A1W>>},

    // Fine surfaces. Some numbers have the host's byte order on the wire, too: those of the patterns that 944
    // and 945 answer, and the count of 950.
    {940, read_pattern_info},
    {941, run<write_pattern_info, data<U16, 4>, data<BYTES>>},
    {942, run<cnc_fss_rdslctptnname_impl, answer<"u16 30*x8">>},
    {943, run<cnc_fss_wrptnslct_impl, A1W>},
    {944, exchange_records<cnc_fss_rdptnname_impl, U16, "u16 30*x8", BYTES, FssPatternName>},
    {945, exchange_records<cnc_fss_wrptnname_impl, U16, "u16 30*x8", BYTES, FssPatternName>},
    {946, run<fss_read_adjust, A1W, answer<U16>, answer<U16>, answer<U16>>},
    {947, run<fss_write_adjust, A1W, changed<A2W>>},
    {950, exchange_records<cnc_fss_rdtunemoni_impl, BYTES, "2*u16 4*x8", "2*u16 4*x8", FssTuneMonitor>},
};

} // namespace

std::span<const Command> tuning_commands()
{
    return COMMANDS;
}

} // namespace kalep
