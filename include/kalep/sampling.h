/*
 * Samples of what the servo drives and spindles do, taken by the controller in its own time. For a look at
 * speeds, loads and torques now and then, the monitors of servo.h are enough.
 *
 * Up to eight channels are declared first, then a sampling is started, read while it runs, and ended:
 *
 *     cnc_sdsetchnl(handle, 2, channels);
 *     cnc_sdstartsmpl(handle, 1, value, words);
 *     do {
 *         result = cnc_sdreadsmpl(handle, &status, 100, buffers);
 *         if (result == RC_OK) use(buffers);
 *     } while (result == RC_OK && status != 0);
 *     cnc_sdcancelsmpl(handle);
 *
 * The controller has one set of channels, which stays after a sampling. Whoever declares channels replaces
 * those of all other handles and programs: declare yours again before each start, with the handle that
 * starts. Don't declare channels while a sampling runs, whoever started it: it may bring wrong samples then,
 * or end early, and nothing tells. Where several programs sample, they need a lock of their own.
 *
 * One sampling runs at a time. Only the handle that started it reads it and ends it, at the latest when it is
 * freed. Until then, other threads and programs wait when they start one, also with cnc_stpossmpl;
 * LIBOPT_REQUEST_TIMING limits that (handles.h).
 *
 * What data numbers, codes of signals and the arguments of the starts mean is up to the controller: to find
 * the data that you want, sample a movement that you know. Positions of all axes together are sampled by
 * cnc_start_grppos2 (positions.h).
 */
#ifndef KALEP_SAMPLING_H
#define KALEP_SAMPLING_H

#include <kalep/types.h>

/* ---- Channels ----------------------------------------------------------------------------------------- */

/* Bits of a channel's flags. Without SD_CHANNEL_USED, it brings no samples. Its rate tells how many come at a
 * time: with 0, the value of parameter 9800 for the path's first axis. Each higher rate doubles them, up to
 * rate 4 for axes and 2 for spindles; others are as 0. Of other signals, one comes at a time, whatever the
 * rate; but cnc_sdsetchnl2 treats -118 to -120, -125 to -127 and 1001 to 1015 as axes, and all others below
 * -88 as spindles. The other bits are the controller's: cnc_sdtsetchnl always sets 0x0800, and puts its
 * `mode` into 0xF000. */
enum { SD_CHANNEL_USED = 0x0400, SD_CHANNEL_RATE = 0x000F };

/* Axes (cnc_rdabsaxis in axes.h) and spindles are numbered over all paths of the controller. */
typedef struct {
    int8_t number; /* 1 to 8 */
    int8_t signal; /* a servo axis from 1 on, a spindle from -1 down, or a code of another signal */
    uint8_t reserved[2];
    uint32_t samples; /* in all; 0xFFFFFFFF for no end */
    uint16_t flags;
    int16_t data; /* what is sampled; negative for an axis whose parameter 1023 is 2, 4, 6 ... */
} SdChannel;

/* A part of a channel whose signal consists of several: -127 has up to 16 of them, 8 beside -126 or -125,
 * which have one each. */
typedef struct {
    uint16_t first; /* 0: no more parts */
    uint8_t second, third;
    uint16_t fourth;
} SdChannelPart;

typedef struct {
    uint16_t number; /* 1 to 8 */
    int16_t signal;  /* also 1001 to 1015, with data 1 or 2 */
    uint32_t samples;
    uint16_t flags;
    int16_t data;
    SdChannelPart parts[16];
} SdChannel2;

/* Declare 1 to 8 channels. The `words` of a start and the `buffers` of a read have their order, whatever
 * their numbers. RC_UNKNOWN when parameter 9800 is missing or 0, or a channel lacks its parts. RC_DATA with
 * detail 24 (cnc_getdtailerr) for too many parts, 26 for a second channel with signal -127. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdsetchnl(uint16_t handle, int16_t count, const SdChannel* channels);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdsetchnl2(uint16_t handle, int16_t count, const SdChannel2* channels);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdclrchnl(uint16_t handle); /* there are none afterwards */

/* ---- Samplings ---------------------------------------------------------------------------------------- */

typedef struct {
    int32_t first;
    int16_t second;
    int8_t third;
    uint8_t fourth;
    uint16_t fifth;
} SdStart2Params;

/* Start a sampling. What `value` means is up to the controller, most likely a period. `words` becomes how
 * many samples of each of the eight channels come at a time. With the other starts, calculate that from the
 * rates (SD_CHANNEL_RATE).
 *
 * RC_DATA or RC_REJECTED: there are no channels, or somebody else has replaced the handle's. RC_BUSY while
 * another handle of the thread has a sampling. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdstartsmpl(uint16_t handle, int16_t path, int32_t value, int16_t* words);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdstartsmpl2(uint16_t handle, int16_t path, int16_t second,
                                                 const SdStart2Params* params);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdstartsmplb(uint16_t handle, int16_t a, int32_t b, int16_t c,
                                                 int16_t path, uint32_t d);

/* End the sampling, whether all has been read or not; cnc_sdendsmpl2 is for one of cnc_sdstartsmpl2.
 * RC_REJECTED when the handle has none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdcancelsmpl(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdendsmpl2(uint16_t handle);
/* Ends it only when it is over and all has been read, else RC_REJECTED. RC_OK when the handle has none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdendsmpl(uint16_t handle);

/* Where the samples of a channel go. */
typedef struct {
    uint16_t* samples;
    uint32_t* count; /* how many this call has brought */
} SdReadBuffer;

/* Reads a sampling of cnc_sdstartsmpl or cnc_sdstartsmplb: up to `count` times as many samples as come at a
 * time. `buffers` has an element with room for them for each declared channel, up to the last one in use.
 * RC_NOT_READY: all has been read. RC_REJECTED: the handle has no such sampling.
 *
 * `status` becomes 1 when more will come, 0xFFFF when nothing is there yet, and 0 at the end. The
 * controller may have broken off there: count the samples. The call may wait until all `count` have come,
 * whatever the handle's time-out: keep it small. cnc_sdclrocp from another thread ends that. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdreadsmpl(uint16_t handle, uint16_t* status, int32_t count,
                                               const SdReadBuffer* buffers);
/* The same for cnc_sdstartsmpl2, but it always waits for samples. `status` is a word of the controller about
 * the last ones: the call ends when it is not 0. Bit 15 is set when no more comes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdreadsmpl2(uint16_t handle, uint16_t* status, int32_t count,
                                                const SdReadBuffer* buffers);

/* Reads the current values of the channels, without a sampling. How many come, up to 8, and in which order,
 * is up to the controller. RC_REJECTED once any handle of the program has called cnc_sdstartsmplb, even if
 * that failed, until one calls cnc_sdcancelsmpl, cnc_sdendsmpl or cnc_sdclrocp. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdread1shot(uint16_t handle, uint16_t* values);

/* ---- The key ------------------------------------------------------------------------------------------ */
/* For `value`, the controller gives the program a key, which goes along with the samplings of all its handles
 * until cnc_sdendocp. What it is good for is up to the controller. */

KALEP_EXPORT int16_t KALEP_CALL cnc_sdstartocp(uint16_t handle, uint32_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdendocp(uint16_t handle);
/* Clears the key, and ends the program's sampling, whichever thread started it: its reader gets
 * RC_REJECTED. Nobody can start a new one before that thread has made another call, or has ended. While the
 * controller hangs, the call waits, too, unless its handle has a time-out (handles.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdclrocp(uint16_t handle);

/* ---- Amplifiers --------------------------------------------------------------------------------------- */

typedef struct {
    uint16_t first, second, third;
    uint8_t fourth, fifth;
    uint16_t reserved[3]; /* not written */
} SdTiroInfo;

/* Amplifier data in codes of the controller. `count`: the room in `records`, then those read, at most 8. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtiroinfo(uint16_t handle, int16_t* count, SdTiroInfo* records);

/* ---- Channels with other numbers for their data ------------------------------------------------------- */
/* cnc_sdtendsmpl2 does what cnc_sdendsmpl2 does, and so on. Only declarations and reads differ: data are
 * named by kinds of their own, and all channels take the same number of samples. */

/* `kind` stands for the `data` of SdChannel, whose sign comes by itself. This table has the data by kinds;
 * the number at the left is the kind of the first in its row:
 *
 *   axes       0   5, 4, 1, 2, 3, 22, 7, 25, 50, 99, 23, 113, 114, 48, 75, 78, 81, 84, 49, 76
 *             20   79, 82, 85, 51, 52, 65, 66, 104, 105, 106, 8, 15, 16, 99, 100, 101, 102, 103, 17, 12
 *             40   13, 14, 127, 128, 131, 118, 139
 *   spindles   0   13, 1, 3, 4, 22, 31, 32, 2, 39, 60, 33, 34, 62, 25, 26, 27, 28, 5, 24, 68
 *             20   69, 70, 59, 51
 */
typedef struct {
    uint16_t kind;  /* 1 or 2 for the targets 101 to 115; means nothing for -127 to -125 */
    uint8_t number; /* 1 to 8 */
    int8_t target;  /* an axis, a spindle from -1 down, -127 to -125; for cnc_sdtsetchnl2 also 101 to 115 */
    uint8_t mode;   /* 0 to 15 */
    uint8_t rate;   /* 0, or 2 for all axes: beside spindles only when `samples` is -1 */
} SdtChannelRecord;

typedef struct {
    SdtChannelRecord channel;
    SdChannelPart parts[16];
} SdtChannel2Record;

/* `samples`: at least 8, or -1 for no end. RC_DATA with a detail (cnc_getdtailerr): 3 samples, or axes at
 * rate 2 beside spindles; 20 kind, 21 number, 22 target, 23 mode, 24 rate; 54 too many parts, 56 a second
 * channel with target -127. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtsetchnl(uint16_t handle, int16_t count, int32_t samples,
                                               const SdtChannelRecord* channels);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtsetchnl2(uint16_t handle, int16_t count, int32_t samples,
                                                const SdtChannel2Record* channels);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtclrchnl(uint16_t handle);

KALEP_EXPORT int16_t KALEP_CALL cnc_sdtstartsmpl(uint16_t handle, int16_t path, int32_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtstartsmpl2(uint16_t handle, int16_t path, int16_t second,
                                                  const SdStart2Params* params);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtendsmpl(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtendsmpl2(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtcancelsmpl(uint16_t handle);

/* `length`: how many samples of a channel with rate 0, a multiple of 8. Of one with rate 2, four times as
 * many come. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtreadsmpl(uint16_t handle, uint16_t* status, int32_t length,
                                                const SdReadBuffer* buffers);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtreadsmpl2(uint16_t handle, uint16_t* status, int32_t length,
                                                 const SdReadBuffer* buffers);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtread1shot(uint16_t handle, uint16_t* values);

KALEP_EXPORT int16_t KALEP_CALL cnc_sdtstartocp(uint16_t handle, uint32_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtendocp(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_sdtclrocp(uint16_t handle);

/* ---- Positions ---------------------------------------------------------------------------------------- */

/* Starts a sampling of up to six items, which are named by a byte each, in codes of the controller. For the
 * positions of axes, see cnc_start_grppos2 (positions.h). RC_BUSY while another handle of the thread has a
 * sampling. */
KALEP_EXPORT int16_t KALEP_CALL cnc_stpossmpl(uint16_t handle, uint16_t count, const uint8_t* items);

typedef struct {
    uint16_t head[2];
    uint16_t values[6]; /* of the items; with fewer than six, the rest stays as it was */
} PosSample;

/* `count`: the room in `samples`, then how many have come. It doesn't wait for more. RC_NOT_READY: all has
 * been read. RC_OK with 0 samples: none have come yet, or the controller has ended the sampling, so don't
 * wait for ever. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpossmpl(uint16_t handle, int32_t* count, PosSample* samples);
KALEP_EXPORT int16_t KALEP_CALL cnc_endpossmpl(uint16_t handle);

/* The same functions by other names. */
KALEP_EXPORT int16_t KALEP_CALL cnc_stkeldasmpl(uint16_t handle, uint16_t count, const uint8_t* items);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdkeldasmpl(uint16_t handle, int32_t* count, PosSample* samples);
KALEP_EXPORT int16_t KALEP_CALL cnc_edkeldasmpl(uint16_t handle);

#endif
