/*
 * Fetches trend records of processes and measurements, and a short state, from the controller.
 * Each request first passes check_trend, which decides from the path's option bits whether that
 * kind of data exists and is ready. The exported list functions split a long request into pieces
 * through read_all, so the check is repeated for each piece.
 */
#include "cnc/laser/trend.h"

#include "cnc/laser/laser_unit.h"
#include "core/handle/frame.h"

namespace kalep
{

namespace
{

// The number of records received is worked out from the bytes of the reply, so these sizes must
// match what the controller sends.
static_assert(sizeof(LaserTrendProcess) == 512 && sizeof(LaserTrendMeasurement) == 1024);

enum class TrendData { processes, measurements };

// Goes from the lasting reasons to the passing one: missing option, kind of data not enabled, no
// unit, and last RC_REJECTED while bit 0 of laser_trend_ready is clear.
i16 check_trend(HandleRecord& record, TrendData data)
{
    if (i16 failed = check_laser_option(record)) return failed;
    const PathBlock& path = path_block(record);
    if (path.laser_trend_enabled != 1) return RC_NO_OPTION;

    // Bits 0 and 2 must both be set: 7 qualifies, 4 does not. Processes then need just bit 0 of
    // laser_bits_29900; otherwise bits 0 and 1 are both needed.
    const bool processes_only = (path.laser_bits_26202 & 5) == 5;
    if (data == TrendData::processes && processes_only) {
        if (!(path.laser_bits_29900 & 1)) return RC_CNC_CODE_9;
    } else {
        const bool is_excluded = path.laser_trend_alt == 1 && path.laser_bits_29901 & 4;
        if ((path.laser_bits_29900 & 3) != 3 || is_excluded) return RC_CNC_CODE_9;
    }

    if (laser_unit(record) == LASER_UNIT_NONE) return RC_PATH;
    return path.laser_trend_ready & 1 ? RC_OK : RC_REJECTED;
}

// On return count holds the whole records that arrived, so 1024 bytes of LaserTrendProcess make 2.
template <typename Record>
i16 read_records(HandleRecord& record, u16 command, u16 start, u16* count, Record* records)
{
    const std::span room(records, *count);
    const Reply reply = ask_patiently(record, {.command = command, .arg1 = start, .arg2 = *count}, room);
    *count = static_cast<u16>(reply.bytes / sizeof(Record));
    return reply;
}

} // namespace

i16 cnc_rdltrendrec_impl(HandleRecord& record, u16* state)
{
    const std::span words(state, 3);
    if (i16 failed = check_trend(record, TrendData::processes)) return failed;
    // Cleared after the check: a failed check leaves the words alone, a refused request leaves
    // zeros.
    std::ranges::fill(words, u16{0});
    return ask(record, {.command = 0x22C3}, words);
}

i16 cnc_rdltrendprcs_impl(HandleRecord& record, u16 start, u16* count, LaserTrendProcess* records)
{
    if (i16 failed = check_trend(record, TrendData::processes)) return failed;
    return read_records(record, 0x3090, start, count, records);
}

i16 cnc_rdltrendamsr_impl(HandleRecord& record, u16 start, u16* count, LaserTrendMeasurement* records)
{
    if (i16 failed = check_trend(record, TrendData::measurements)) return failed;
    return read_records(record, 0x3091, start, count, records);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Asks for at most in_piece records at a time: 3 processes make 1536 bytes, 1 measurement makes
// 1024.
template <auto read, u32 in_piece, typename Record>
i16 read_all(HandleRecord& record, u16 start, u16* count, Record* records)
{
    if (*count == 0) return RC_OK;
    const Pieces pieces{.of = in_piece, .end = ANY_REFUSAL, .until_empty = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) -> Piece {
        // Goes in as the number wanted and comes back as the number received, which may be
        // smaller.
        u16 came = static_cast<u16>(n);
        if (i16 failed = read(record, static_cast<u16>(start + done), &came, records + done)) return {failed};
        return {RC_OK, came};
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdltrendrec(u16 handle, u16* state)
{
    return framed<cnc_rdltrendrec_impl, Gate::capability>(handle, state);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdltrendprcs(u16 handle, u16 start, u16* count, LaserTrendProcess* records)
{
    return framed<read_all<cnc_rdltrendprcs_impl, 3, LaserTrendProcess>, Gate::capability>(handle, start,
                                                                                           count, records);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdltrendamsr(u16 handle, u16 start, u16* count,
                                             LaserTrendMeasurement* records)
{
    return framed<read_all<cnc_rdltrendamsr_impl, 1, LaserTrendMeasurement>, Gate::capability>(
        handle, start, count, records);
}
