// Servo data on their way from and to the controller. A handle has one transfer in segments at a time,
// whatever it moves.
#include <kalep/servo.h>

#include "cnc/programs/transfer/segments.h"
#include "core/handle/frame.h"
#include "core/link/gateway.h"
#include "core/link/taking.h"

using namespace kalep;

namespace
{

// A transfer is prepared by one request, and then opened as a stream.
struct Direction {
    Transfer::Way way;
    u16 prepare, older, extended; // commands
};
constexpr Direction READ = {Transfer::upload, 0x2152, 0x2153, 0x304D};
constexpr Direction WRITE = {Transfer::download, 0x2155, 0x2156, 0x304E};
constexpr u16 END_READ = 0x2154, END_WRITE = 0x2157, STOP = 0x2158;

bool is_last(const HandleRecord& record, const Direction& direction)
{
    const u16 command = record.transfer.last.command;
    return command == direction.older || command == direction.extended;
}

// The controller doesn't tell whose transfer is ended: it must not be that of another handle.
i16 end(HandleRecord& record, u16 command)
{
    const TransferQueue queue(record);
    if (queue.result() != RC_OK) return queue.result();
    // Nobody ends a read again as a matter of course, as with a write.
    return command == END_READ ? ask_patiently(record, {.command = command})
                               : ask(record, {.command = command});
}

// Whether the controller has ended the stream by an answer of its own, which tells if the data are whole: a
// cancelled request may just be refused. The answer follows the last data.
bool is_answered(HandleRecord& record, const Question& stream)
{
    constexpr u32 A_MOMENT = 20; // milliseconds
    const int lane = request_lane(record, request_of(stream));
    return wait_for_answer(Patience::up_to(record, A_MOMENT),
                           [&] { return !controller_works(record, lane, stream.queue); }) == RC_OK;
}

i16 start(HandleRecord& record, const Direction& direction, i16 number)
{
    const TransferQueue kept_queue(record); // the stop must not reach a transfer that is already open
    if (kept_queue.result() != RC_OK) return kept_queue.result();
    if (has_open_transfer(record)) return RC_BUSY;
    if (i16 refused = ask(record, {.command = direction.prepare, .arg1 = number})) return refused;
    const i16 queue = transfer_queue(record);
    const u16 command = queue == EXTENDED_COMMANDS ? direction.extended : direction.older;
    const i16 result = start_transfer(record, direction.way, {.command = command, .queue = queue});
    if (result != RC_OK) ask(record, {.command = STOP});
    return result;
}

// The end of the data is told by the status alone.
i16 with_status(i16 result, u16* status, u16 moved, u16 ended)
{
    *status = result == RC_OK || result == RC_NOT_READY ? moved
              : result == RC_END_OF_DATA                ? ended
                                                        : u16{SVDT_FAILED};
    return result == RC_END_OF_DATA ? i16{RC_OK} : result;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_svdtstartrd(u16 handle, i16 number)
{
    return framed<start>(handle, READ, number);
}
KALEP_EXPORT i16 KALEP_CALL cnc_svdtrddata(u16 handle, u16* status, i32* size, void* buffer)
{
    return framed(handle, {status, size, buffer}, [&](HandleRecord& record) -> i16 {
        if (!is_last(record, READ)) return RC_NOT_AVAILABLE;
        u32 moved = *size;
        const i16 read = move_soon(&moved, [&] { return upload_data(record, &moved, buffer); });
        const u16 came = record.transfer.last.at_end ? SVDT_END_OF_DATA : SVDT_READ;
        const i16 result = with_status(read, status, came, SVDT_END_OF_DATA);
        if (result == RC_OK) *size = static_cast<i32>(moved);
        return result;
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_svdtendrd(u16 handle)
{
    return framed(handle, {}, [](HandleRecord& record) -> i16 {
        const bool on_other_path = has_open_transfer(record) && !has_open_stream(record);
        if (!is_last(record, READ) || on_other_path) return RC_NOT_AVAILABLE;
        Transfer& last = record.transfer.last;
        const Question stream{.command = last.command, .queue = last.queue};
        // No other transfer may begin before the controller knows that this one is over.
        const StreamQueue kept_queue(record, stream, false);
        const bool tells = last.at_end && has_open_stream(record) && is_answered(record, stream);
        const i16 ended = upload_end(record);
        if (tells)
            last.failure = is_unseen(ended) ? i16{RC_REJECTED} : ended; // RC_BUSY would ask for another end
        const i16 result = end(record, END_READ);
        return is_unseen(result) || last.failure == RC_OK ? result : last.failure;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_svdtstartwr(u16 handle, i16 number)
{
    return framed<start>(handle, WRITE, number);
}
KALEP_EXPORT i16 KALEP_CALL cnc_svdtwrdata(u16 handle, u16* status, i32* size, const void* buffer)
{
    return framed(handle, {status, size, buffer}, [&](HandleRecord& record) {
        u32 moved = *size;
        const i16 written = move_soon(&moved, [&] {
            return is_last(record, WRITE) ? download_data(record, &moved, buffer) : i16{RC_NOT_AVAILABLE};
        });
        const i16 result = with_status(written, status, SVDT_WRITTEN, SVDT_ENDED_EARLIER);
        if (result == RC_OK) *size = static_cast<i32>(moved);
        return result;
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_svdtendwr(u16 handle)
{
    return framed(handle, {}, [](HandleRecord& record) -> i16 {
        u16& command = record.transfer.last.command;
        if (command == END_WRITE) return end(record, END_WRITE);
        if (!is_last(record, WRITE) || !has_open_stream(record)) return RC_NOT_AVAILABLE;
        download_end(record); // the controller tells with the second end what became of the data
        command = END_WRITE;
        return RC_BUSY;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_svdtstopexec(u16 handle)
{
    return framed(handle, {}, [](HandleRecord& record) { return ask(record, {.command = STOP}); });
}
