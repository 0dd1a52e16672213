// Load data of the spindles, which only the controller and its user understand.
#include <algorithm>

#include <kalep/servo.h>

#include "core/handle/frame.h"
#include "core/link/ask.h"

using namespace kalep;

namespace
{

i16 read_plots(HandleRecord& record, SpindleLoadPlot* plots, i16* count)
{
    constexpr i16 MOST = 8;
    if (*count < 1 || *count > MOST) return RC_LENGTH;
    SpindleLoadPlot read[MOST]{};
    Output room = std::span(read, *count);
    room.record = sizeof(SpindleLoadPlot);
    room.also_with[0] = RC_DATA; // there are fewer: the detail tells how many
    const auto bytes = static_cast<i16>(sizeof(SpindleLoadPlot) * *count);
    const Reply reply =
        ask(record, {.command = 0x22D2, .arg1 = *count, .type = DATA_BYTES_4, .length = bytes}, room);
    if (reply.result == RC_DATA && reply.detail > 0)
        *count = static_cast<i16>(std::min<i32>(*count, reply.detail));
    else if (reply.result != RC_OK)
        return reply;
    std::copy_n(read, *count, plots);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_wrslodata(u16 handle, i16 number1, u32 value, i16 number2)
{
    return framed(handle, {}, [=](HandleRecord& record) -> i16 {
        return ask(record, {.command = 0x22D0, .arg1 = number1, .arg2 = value, .arg3 = number2});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdslodata(u16 handle, SpindleLoadData* data)
{
    return framed(handle, {data}, [=](HandleRecord& record) -> i16 {
        return ask(record, {.command = 0x22D1, .type = DATA_BYTES, .length = sizeof *data}, *data);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsloplot(u16 handle, SpindleLoadPlot* plots, i16* count)
{
    return framed<read_plots>(handle, plots, count);
}
