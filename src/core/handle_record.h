// The state of one library handle. Exported functions find it by the handle; everything below them works on
// it and never looks a handle up again.
#pragma once

#include <array>
#include <type_traits>

#include "core/handle/options.h"
#include "core/types.h"

#include <kalep/axes.h>

namespace kalep
{

struct NodeWorkArea;
struct PmcNodeWorkArea;
struct PmcHandleWorkArea;

// Written by the call frame (handle/frame.cpp) and the allocation, under the library lock.
struct CallState {
    u16 handle_value;
    u16 capability;    // bit 0 of the node's capability word
    u32 owner_thread;  // the only thread that may use the handle
    i16 pending_error; // the connection is lost; stays until the handle is freed
    bool in_use;
    bool busy;     // a call, or the allocation itself, runs
    bool orphaned; // its thread has ended; whoever holds the library lock next closes it
};

// Counts of the path that the call works on, read once; -1: stale.
struct PathCounts {
    i32 axes, servos, spindles;
};

// Which pending alarm the status shows, by path (cnc/status/statinfo.cpp).
struct AlarmRotation {
    u32 stamp[MAX_PATHS];
    i8 row[MAX_PATHS];
};

// What the axes of a path are called, and their units (cnc/axes/axis_data.cpp).
struct AxisCache {
    // What they were read for; all zeros: for nothing yet.
    struct Key {
        bool read;
        u16 path_index;
        u32 generation; // of the controller's configuration
        u32 programs_in_inch, machine_in_inch;
        i32 numbering, second_names; // options
        u32 numbering_changes;       // of the alternative one
        bool operator==(const Key&) const = default;
    } key;
    u16 axes;
    ExAxisNameRecord names[4 * MAX_AXES]; // of each axis all four
    u16 units[MAX_AXES], machine_units[MAX_AXES], shown_machine_units[MAX_AXES];
};

// The text of an upload, between two of its bytes (core/text/controller_text.h).
struct UploadText {
    u8 set;    // character set in which it goes on; 0: it has not begun
    u8 page;   // code page that it named last
    char half; // first byte of a character whose second has not come yet
    u8 waiting;
    char bytes[3]; // converted, and not yet delivered
};

// Whether the handle reads what the 3D interference check finds (cnc/check3d/rings.cpp).
enum class Check3d : u8 {
    none,
    started,
    end_refused, // by the controller: it has to be ended again
};

inline constexpr u32 NO_PROGRAM = 0xFFFFFFFF;

// A transfer in segments (cnc/programs/transfer/segments.h).
struct Transfer {
    u16 command; // of its stream
    i16 queue;
    enum Way : u8 { upload, download } way;
    bool at_end;    // an upload has delivered everything
    bool is_text;   // an upload that is converted for the PC
    bool has_begun; // a backup of the SRAM has delivered something
    UploadText text;
    i16 failure;         // why the controller broke servo data off: told once it knows of the end
    u16 unfinished_path; // from 1: where the end of its download has to be called again; 0: nowhere
    u32 program;         // to be selected when the download has ended, or NO_PROGRAM
};

// A file in the controller's flash ROM that the handle reads or writes (cnc/programs/files/from_files.h).
struct FromFile {
    enum Use : u8 { none, read, written } use;
    bool closed;        // its window, after a failure: nothing more is moved
    bool has_signature; // what is written is a file for this controller
    u8 blocks;          // of the file
    u32 window, data;   // addresses of controller memory
    u32 block_size;
    u32 size; // with its head; 0 while nobody knows
    u32 position;
    i16 failure;                 // told again at the end
    const struct FromForm* form; // of what was written last
};

struct TransferState {
    Transfer last;             // the open one, or the last that was
    struct CardTransfer* card; // cnc/programs/transfer/memory_card_route.h; null: none is open
    FromFile from;
    u8 sram_flag;          // request flag of SRAM backups: 1 for those of the second form
    bool holds[MAX_PATHS]; // paths, for a download (cnc/programs/transfer/held_paths.h)
};

// How many records the controller's histories held when the handle stopped them (cnc/histories/recording.h).
// The numbers are those of the functions that read them.
struct HistoryCounts {
    u32 operations3, operations, operations_extended;
    u32 alarms3, alarms;
    u32 messages;
    u32 laser_alarms;
    u16 path_index; // whose records they are; MAX_PATHS: they are not complete
};

// How often a path was reset, in two counters of the controller's own.
struct ResetCounter {
    u16 first, second;
    bool operator==(const ResetCounter&) const = default;
};

// A program that the handle feeds in DNC operation (cnc/programs/transfer/dnc.h).
struct DncFeed {
    u8 path;              // from 1, and the handle stays on it; 0: none is fed
    i32 next;             // where its next text goes in the ring; -1 before the first
    ResetCounter resets;  // of the path, when the machine surely worked on this program
    u16 end;              // a later end of the text in the ring,
    ResetCounter counted; // and what the path had counted by then
    bool was_empty;       // the ring had run empty there: a reset may still be counted
};

// A handle that closes gives back what it holds, but not for ever.
enum class Closing : u8 {
    no,
    waits,   // for some seconds at most
    gave_up, // as it has waited in vain: nothing is sent or waited for any more
};

inline constexpr u32 SAMPLING_CHANNELS = 8;

// A channel as it was declared to the controller (cnc/servo/sampling.h).
struct SampledChannel {
    u32 total; // samples in all
    u16 words; // samples in each record; 0: not in use
    i16 signal;
    i16 data; // of the signal
    bool operator==(const SampledChannel&) const = default;
};
using SampledChannels = std::array<SampledChannel, SAMPLING_CHANNELS>;

// Also lives in memory that a caller of the remote server brings: it stays trivial, and its size is fixed.
struct HandleRecord {
    NodeWorkArea* node_work_area; // shared by the node's handles; null before and after the connection
    PmcNodeWorkArea* pmc_node_area;
    PmcHandleWorkArea* pmc_handle_area;
    CallState call;

    u16 node;
    u16 path_no;    // the handle's path, from 1
    u16 path_index; // the path that the call works on, from 0 (handle/path.h)
    PathCounts counts;

    bool first_connection; // this open connects the node
    bool node_ready;       // false while the connect asks for the path configuration
    Closing closing;
    bool lock_wait; // whether writes wait for their channel; false for one question of the connect only
    u16 lane_count;
    u8 lane_busy_state;   // the SESSION_... for which the last request was refused; 0 also when it wasn't
    bool gave_up_request; // the last one, after the controller had got it (link/taking.h)
    u16 busy_patience;    // milliseconds left for asking a busy controller again (link/ask.h)

    LibraryOptions options;
    u8 ledt_speedup; // working copy of LIBOPT_PROG_LEDT_SPUP
    u16 code_page;   // the PC's, for texts of the controller

    u16 detail_error, detail_error2;
    u16 macro_type, pmacro_type;
    u8 sysinfo_flag; // 1 for applications, 0 for remote sessions
    DncFeed dnc;
    AxisCache axis_cache;
    TransferState transfer;
    u8 data_server_stream; // cnc/programs/files/data_server_streams.h; 0: none is open

    SampledChannels sampled_channels;         // those that the handle declared last
    u32 delivered_samples[SAMPLING_CHANNELS]; // of each, since the sampling's start

    bool remote_locked;
    u8 remote_challenge[4];
    AlarmRotation alarm_rotation;
    u8 history_path; // on which this handle has stopped the histories, from 1; 0: on none
    Check3d check3d;
    HistoryCounts history_counts;
};
static_assert(std::is_trivial_v<HandleRecord>);
static_assert(sizeof(HandleRecord) <= 3104);

// A refusal that leaves its reason in the detail words: return refuse(record, RC_DATA, 2, 601);
inline i16 refuse(HandleRecord& record, i16 result, u16 detail)
{
    record.detail_error = detail;
    return result;
}
inline i16 refuse(HandleRecord& record, i16 result, u16 detail, u16 detail2)
{
    record.detail_error2 = detail2;
    return refuse(record, result, detail);
}

} // namespace kalep
