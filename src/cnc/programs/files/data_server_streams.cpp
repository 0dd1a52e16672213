#include "cnc/programs/files/data_server_streams.h"

#include <utility>

#include <kalep/data_server.h>

#include "cnc/programs/program.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/ring.h"
#include "core/link/taking.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr u32 RING_BYTES = sizeof DataServerRing::data;
constexpr i16 SERVER_FAILED = 14;

// The ring as it is at one moment.
struct RingView {
    DataServerRing* ring; // null: there is none, or its positions lie outside of it
    i16 state = 0;
    u32 read = 0, write = 0;

    explicit RingView(CncAddress address)
        : ring(reinterpret_cast<DataServerRing*>(view_address(address, sizeof(DataServerRing))))
    {
        if (!ring) return;
        state = watched(ring->state); // first: what was written before the end counts
        read = watched(ring->read);
        write = watched(ring->write);
        if (read >= RING_BYTES || write >= RING_BYTES) ring = nullptr;
    }
};

i16 open_stream(HandleRecord& record, u8 use, const Question& question, Text path)
{
    if (!param_bit(record, 9990, 3)) return RC_NO_OPTION;
    if (!record.node_work_area->data_server.ring) return RC_UNKNOWN;
    if (record.data_server_stream & OPENS_LATE) close_server_file(record);
    if (record.data_server_stream != NO_SERVER_FILE) return RC_BUSY;
    const auto [result, late] =
        take(record, [&]() -> i16 { return ask_by_name(record, question, {{path, 256, 1}}); });
    if (result == RC_OK) record.data_server_stream = use;
    if (late) {
        record.data_server_stream = use | OPENS_LATE;
        close_server_file(record);
    }
    return result;
}

i16 close_reader(HandleRecord& record)
{
    if ((record.data_server_stream & ~OPENS_LATE) != READS_SERVER_FILE) return RC_NOT_AVAILABLE;
    const i16 result = ask(record, {.command = 0x2248});
    if (result == RC_OK || result == RC_END_OF_DATA || result == RC_NOT_AVAILABLE)
        record.data_server_stream = NO_SERVER_FILE;
    return result;
}

i16 close_writer(HandleRecord& record)
{
    if ((record.data_server_stream & ~OPENS_LATE) != WRITES_SERVER_FILE) return RC_NOT_AVAILABLE;
    const i16 result = ask(record, {.command = 0x224A});
    if (result == RC_OK || result == RC_NOT_AVAILABLE) record.data_server_stream = NO_SERVER_FILE;
    return result;
}

} // namespace

void close_server_file(HandleRecord& record)
{
    close_reader(record);
    close_writer(record);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_dsrdopen(u16 handle, const char* path)
{
    return framed<Gate::capability>(handle, {path}, [&](HandleRecord& record) {
        return open_stream(record, READS_SERVER_FILE, {.command = 0x2247}, path);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dswropen(u16 handle, u32 value, const char* path)
{
    return framed<Gate::capability>(handle, {path}, [&](HandleRecord& record) {
        return open_stream(record, WRITES_SERVER_FILE, {.command = 0x2249, .arg1 = value}, path);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsread(u16 handle, i32* size, void* buffer)
{
    return framed<Gate::capability>(handle, {buffer}, [&](HandleRecord& record) -> i16 {
        if (record.data_server_stream != READS_SERVER_FILE) return RC_NOT_AVAILABLE;
        if (!size || *size < 1) return RC_LENGTH;
        const u32 room = std::exchange(*size, 0);
        const DataServerPlaces& places = record.node_work_area->data_server;
        if (kread_direct<u32>(places.read_state) != STREAM_RUNS) return RC_NOT_AVAILABLE;
        const RingView at(places.ring);
        if (!at.ring) return RC_UNKNOWN;
        if (at.read == at.write) {
            if (at.state >= 0) return RC_NOT_READY;
            publish(at.ring->state, i16{0});
            kwrite(places.read_state, &STREAM_READ_OUT, 1);
            return at.state == -1 ? i16{RC_END_OF_DATA} : refuse(record, SERVER_FAILED, -at.state);
        }
        const u32 count = std::min(room, (at.write + RING_BYTES - at.read) % RING_BYTES);
        const u32 next = copy_from_ring(at.ring->data, at.read, {static_cast<std::byte*>(buffer), count});
        publish(at.ring->read, static_cast<u16>(next));
        *size = count;
        return if_simulator_lives(record, RC_OK);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dswrite(u16 handle, i32* size, const void* buffer)
{
    constexpr u32 GAP = 1024; // stays free
    return framed<Gate::capability>(handle, {size, buffer}, [&](HandleRecord& record) -> i16 {
        if (record.data_server_stream != WRITES_SERVER_FILE) return RC_NOT_AVAILABLE;
        if (*size < 1) return RC_LENGTH;
        const u32 offered = std::exchange(*size, 0);
        const DataServerPlaces& places = record.node_work_area->data_server;
        const RingView at(places.ring);
        if (!at.ring) return RC_UNKNOWN;
        if (at.state < -1) return refuse(record, SERVER_FAILED, -at.state);
        const u32 state = kread_direct<u32>(places.write_state);
        if (state != STREAM_RUNS && state != 3) return RC_NOT_AVAILABLE;
        const u32 room = (at.read + RING_BYTES - at.write - 1) % RING_BYTES + 1; // all of it when it is empty
        if (room <= GAP) return RC_NOT_READY;
        const u32 count = std::min(offered, room - GAP);
        const u32 next =
            copy_to_ring(at.ring->data, at.write, {static_cast<const std::byte*>(buffer), count});
        publish(at.ring->write, static_cast<u16>(next));
        *size = count;
        return if_simulator_lives(record, RC_OK);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsrdclose(u16 handle)
{
    return framed<close_reader, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dswrclose(u16 handle)
{
    return framed<close_writer, Gate::capability>(handle);
}
