// Files of the data server, which are read and written through a ring in shared memory. The library and the
// controller each move their own position there.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

struct DataServerRing {
    i16 state; // negative: the stream has ended, with -1 well
    std::byte reserved[4090];
    u16 read;  // next byte to be read
    u16 write; // next byte to be written
    std::byte data[40960];
};
static_assert(offsetof(DataServerRing, read) == 4092 && offsetof(DataServerRing, data) == 4096);

// The words beside the ring (DataServerPlaces).
inline constexpr u32 STREAM_RUNS = 1; // writers also find 3
inline constexpr u32 STREAM_READ_OUT = 2;

// The file that a handle has open.
enum : u8 {
    NO_SERVER_FILE = 0,
    READS_SERVER_FILE = 1,
    WRITES_SERVER_FILE = 2,
    OPENS_LATE = 0x80, // added to them: the call that opened it has given up, and could not close it either
};
void close_server_file(HandleRecord& record); // whichever it is

} // namespace kalep
