/*
 * The controller itself, and functions that serve the machine around it.
 */
#ifndef KALEP_MACHINE_H
#define KALEP_MACHINE_H

#include <kalep/positions.h>

/* ---- The controller ----------------------------------------------------------------------------------- */

/* The controller's identification. */
typedef struct {
    uint32_t words[4];
} CncIdRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdcncid(uint16_t handle, CncIdRecord* id);

/* The status list of the controller's SRAM. `start` counts from 0; `count` is the room, then the entries that
 * were read: fewer also when the controller has refused the others. */
typedef struct {
    uint16_t word;
    uint8_t data[30];
} SramStatusRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_sramstat(uint16_t handle, int16_t start, uint16_t* count,
                                             SramStatusRecord* entries);

/* Makes the controller validate its options. What that changes, with `mode` 0 or 1, is up to it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_validate_opt(uint16_t handle, uint16_t mode);

/* The value of a pallet axis, by its number in the path (axes.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpalaxis(uint16_t handle, int16_t axis, int32_t* value);

/* Sets the work zeros of axes, not the work zero offsets (offsets.h). The record and its decimal places are
 * those of cnc_prstwkcd. The values first go to parameter 7182, on some controllers 17003, and stay there
 * when the controller refuses to use them. With library option 13 they don't go there: the controller is
 * only asked to use what the parameter has. */
KALEP_EXPORT int16_t KALEP_CALL cnc_workzero(uint16_t handle, int16_t length, const AxisPresetRecord* zeros);

/* Writes a signal. Both arguments go to the controller as they are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrsignal_f(uint16_t handle, int16_t a, uint32_t b);

/* Have the controller set extended values: those of the cutting conditions, as cnc_cdautoset (params.h) does
 * after it has written its parameter, or those of SMTH. */
KALEP_EXPORT int16_t KALEP_CALL cnc_set_cutcnd_exval(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_set_smth_exval(uint16_t handle);

/* A state, and two values that are written only when it isn't 0. RC_NO_OPTION where the controller has none,
 * RC_CNC_CODE_9 and 15 while it gives none. */
typedef struct {
    uint8_t state;
    uint8_t reserved[3];
    uint16_t values[2];
} TplStateRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_tpl_read(uint16_t handle, TplStateRecord* state);

/* The hidden paths (handles.h); entries of 0 are empty. `count` is the room, then the entries that were
 * read: at most 10. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getpaxispath(uint16_t handle, int16_t* count, uint16_t* paths);

/* The first `count` of 18 update counters. counts[2], 5, 7, 8 and 14 to 16 are those of the controller, the
 * others those of the path. What they count is up to the controller. RC_UNKNOWN: it only has 17 of them, or
 * none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getupdcount(uint16_t handle, int16_t count, uint32_t* counts);

/* The number of the VC program. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getvcprg(uint16_t handle, uint32_t* number);

/* ---- Index tables ------------------------------------------------------------------------------------- */

/* The tables of the indexing function: 4, on controllers with several paths 8, counted from 1. What their
 * values mean is up to the controller. */

typedef struct {
    uint32_t values[2];
    uint16_t words[3];
    uint8_t bytes[6];
} IndexPrmRecord;

typedef struct {
    uint32_t values[2];
    uint16_t word;
    uint8_t bytes[2];
} IndexDataRecord;

typedef struct {
    uint32_t values[2];
    uint8_t bytes[4];
} IndexPosDataRecord;

typedef struct {
    uint16_t words[4];
} IndexInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdindexinfo(uint16_t handle, int16_t table, IndexInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdindexprm(uint16_t handle, int16_t table, IndexPrmRecord* parameters);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdindexofs(uint16_t handle, int16_t table, int32_t* offset);

/* A table has 60 data, with an option of the path 300, and 16 positions, both counted from 0. `count` is how
 * many are wanted, all of which must exist; it becomes 0 when the call fails. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdindexdata(uint16_t handle, int16_t table, int16_t start, int16_t* count,
                                                IndexDataRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdindexposdata(uint16_t handle, int16_t table, int16_t start,
                                                   int16_t* count, IndexPosDataRecord* positions);

/* What `select` does is up to the controller. When it refuses, the detail error (cnc_getdtailerr) has its
 * reason, but not for an offset. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrindexprm(uint16_t handle, int16_t table, int16_t select,
                                               const IndexPrmRecord* parameters);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrindexofs(uint16_t handle, int16_t table, const int32_t* offset);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrindexdata(uint16_t handle, int16_t table, int16_t select, int16_t index,
                                                const IndexDataRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrindexposdata(uint16_t handle, int16_t table, int16_t select,
                                                   int16_t index, const IndexPosDataRecord* position);

/* ---- Conditions and messages -------------------------------------------------------------------------- */

typedef struct {
    int16_t reserved; /* not written */
    int16_t axis;     /* as it was asked for */
    uint8_t data[96]; /* one for each axis that was asked for: data[0] for a single one */
} AllowCndRecord;

/* The allowable condition of one axis (from 1 on) or of every axis (-1), in codes of the controller. `length`
 * is sizeof *conditions. */
KALEP_EXPORT int16_t KALEP_CALL cnc_allowcnd(uint16_t handle, int16_t axis, int16_t length,
                                             AllowCndRecord* conditions);

/* The message that belongs to the path's T code: 27 bytes in the controller's own coding, without a
 * terminator when it fills them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtcodemsg(uint16_t handle, char* message);

/* ---- Safety functions --------------------------------------------------------------------------------- */

/* RC_NO_OPTION where the controller has none. What most values mean is up to it. */

typedef struct {
    char name[4];     /* of the axis or spindle; four letters have no terminator */
    int32_t reserved; /* 0 */
    double values[2];
} SafetyStsRecord;

/* Two safety values of each servo axis (`type` 1) or spindle (2) of the path. `kind` is 1 to 3; spindles only
 * have 1. `count` is the room, then the records written. The values are whole numbers, but for some axes,
 * with kind 1, 12.345 instead of 12345. The controller decides for which, and nothing tells. */
KALEP_EXPORT int16_t KALEP_CALL cnc_get_safetysts(uint16_t handle, int16_t kind, int16_t type, int16_t* count,
                                                  SafetyStsRecord* values);

typedef struct {
    double values[2];
    uint16_t words[2];
    uint8_t reserved[4];
} SafetySts2Record;

/* The same as the controller answers it. `kind` is 1 to 4; spindles have 1 and 4, which are the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_get_safetysts2(uint16_t handle, int16_t kind, int16_t type,
                                                   int16_t* count, SafetySts2Record* values);

typedef struct {
    uint32_t values[5];
} MccTestItemRecord;

typedef struct {
    uint32_t status;
    MccTestItemRecord* items; /* the caller's array, as long as the count; not NULL */
} MccTestStsRecord;

/* The test of the safety contactor. `count` is 0 to 3276 items, all of which are written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_get_mccteststs(uint16_t handle, const int16_t* count,
                                                   MccTestStsRecord* test);

typedef struct {
    uint32_t values[2];
} FlowMonitorRecord;

/* `select` goes to the controller as it is. `count` is the room, then the records that were answered. */
KALEP_EXPORT int16_t KALEP_CALL cnc_get_flowmonitor(uint16_t handle, int16_t select, uint16_t* count,
                                                    FlowMonitorRecord* records);

typedef struct {
    char address[8]; /* X0012, or ***** for a number that four digits can't show */
    uint32_t bits[8];
} CrossChkSignal;

/* Signals that should have been equal. There are two checks, and each may have found a pair. */
typedef struct {
    uint32_t state; /* 0: neither check found one, 1: both did, 2: only the first, 3: only the second */
    uint32_t value; /* comes with the signals of the first check */
    CrossChkSignal first_check[2];
    CrossChkSignal second_check[2]; /* the second signal stands first */
} CrossChkAlarmRecord;

/* Only the signals of the checks that found some are written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_get_crosschk_alarm(uint16_t handle, CrossChkAlarmRecord* alarm);

/* ---- M-code groups ------------------------------------------------------------------------------------ */

/* The table of M codes in groups: 500 entries, from 0 on. */
typedef struct {
    int32_t mcode;
    int16_t group;
    char name[20]; /* a full one has no terminator */
    uint8_t reserved[2];
} MgrpDataRecord;

/* `count` is the entries wanted, then those that were read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmgrpdata(uint16_t handle, int16_t first, int16_t* count,
                                               MgrpDataRecord* entries);

typedef struct {
    int16_t first; /* entry */
    int16_t reserved;
    int16_t count;
    int16_t groups[1]; /* and the others */
} MgrpWriteRecord;

/* Writes only the groups of entries. Those beyond the last entry are left out. RC_DATA: `detail` of
 * cnc_getdtailerr is the refused entry. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmgrpdata(uint16_t handle, const MgrpWriteRecord* groups);

/* Always RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecmcode(uint16_t handle, uint32_t, uint32_t, uint32_t);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrstrmcode(uint16_t handle, uint32_t, uint32_t, uint32_t);

/* ---- Interference check ------------------------------------------------------------------------------- */

/* The check's data of the path: entries from 1 on, with 8 values each on a lathe's path and 6 on others.
 * Shapes of the machine have another check (check3d.h).
 *
 * `type` is one of these values, from 0 on, or -1 for all. A single one always stands in values[0].
 * RC_NOT_AVAILABLE on a controller with one path.
 *
 * A write takes each value with the decimal places of its axis. The values belong in turn to the axes whose
 * parameter 1022 is 1 and 3 on a lathe's path, and 1, 2 and 3 on others. `decimals` of cnc_getfigure (axes.h,
 * type 0) tells the places while library option 11 is 1. Ask before each write: a program that goes from mm
 * to inches can change them.
 *
 * A read doesn't tell how many places its values have. Compare them with the controller's screen before you
 * write them back, and don't write them back after such a change. */
typedef struct {
    int16_t first; /* entry */
    int16_t type;
    int16_t last;
    int16_t reserved;
    int32_t values[8]; /* or as many as are wanted, entry by entry */
} IntChkRecord;

/* `length` is the size of the record in bytes: 8, and 4 for each value. A range ends with the last entry that
 * there is: after a read `last` tells, after a write nothing does. When a write of type -1 answers RC_DATA,
 * the detail error (cnc_getdtailerr) is the entry and the type of the value that was refused. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdintchk(uint16_t handle, int16_t first, int16_t type, int16_t last,
                                             int16_t length, IntChkRecord* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrintchk(uint16_t handle, int16_t length, const IntChkRecord* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdintinfo(uint16_t handle, uint32_t* entries); /* how many there are */

/* ---- High-precision contour control ------------------------------------------------------------------- */

/* Its tuning function. cnc_hpccactfine reads parameter 31519. What the others do, and `select` means, is up
 * to the controller; cnc_hpccattune always sets `value` to 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_hpccatset(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_hpccattune(uint16_t handle, uint16_t select, uint16_t* value);
KALEP_EXPORT int16_t KALEP_CALL cnc_hpccselfine(uint16_t handle, uint16_t select);
KALEP_EXPORT int16_t KALEP_CALL cnc_hpccactfine(uint16_t handle, uint16_t* value);

/* ---- The C board -------------------------------------------------------------------------------------- */

/* Its memory: up to 4096 bytes from address `start` on. `type` is the unit of the data, of which `start` is a
 * multiple: 0 to 3 for 1, 2, 4 and 8 bytes, and 100 to 103 for those of the second area. Functions without it
 * use 2. What is left after the last whole unit is read as 0, and not written. The areas have at most 45 and
 * 58 MB, on some controllers 20 and 33: RC_LENGTH or RC_NUMBER behind the end. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcbmem(uint16_t handle, int32_t start, uint32_t size, void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcbmem2(uint16_t handle, int16_t type, int32_t start, uint32_t size,
                                             void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcbmem(uint16_t handle, int32_t start, uint32_t size, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcbmem2(uint16_t handle, int16_t type, int32_t start, uint32_t size,
                                             const void* data);

/* Its parameters. Each is a record: int16_t number, int16_t axis, and its values. The next one follows at
 * once.
 *
 *     numbers           axis    values
 *     0 to 15           0       4 bytes
 *     1000 to 1255      0       int32_t
 *     2000 to 2127      1 to n  int32_t
 *                       -1      int32_t[32]
 *     3000 to 3127      0       int32_t[2]
 *     4000 to 4031      1 to n  int32_t[2]
 *                       -1      int32_t[32][2]
 *
 * Reads those from `start` to `end`, which are in the same thousand. `length` is the room in bytes. When the
 * call succeeds, it is what was used, and `end` the last number that was read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcbprm(uint16_t handle, const int16_t* start, int16_t axis, int16_t* end,
                                            int16_t* length, void* records);
/* `length` is that of the records in bytes, then what was written. A failed call leaves it as it was, but may
 * have written some. All are as long as the first, with numbers without gaps within the same thousand. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcbprm(uint16_t handle, int16_t* length, const void* records);

/* ---- The EDM memory ----------------------------------------------------------------------------------- */

/* 128 KB, from any byte `start` on, in bytes, words or two-words (`type` 0 to 2). `count` is the items
 * wanted, then those that were read or written: fewer, with RC_LENGTH, when the memory ends before.
 * RC_NO_OPTION or RC_NOT_AVAILABLE where there is none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdedmcram(uint16_t handle, uint32_t start, int16_t type, int32_t* count,
                                              void* items);
KALEP_EXPORT int16_t KALEP_CALL cnc_wredmcram(uint16_t handle, uint32_t start, int16_t type, int32_t* count,
                                              const void* items);

/* ---- Functions of the machine ------------------------------------------------------------------------- */

/* What their data mean is up to the controller. */

typedef struct {
    uint8_t data[264];
} FctsStatRecord;
typedef struct {
    uint8_t data[36];
} FctsItemRecord;
typedef struct {
    uint8_t data[20];
} FctsMsgIdRecord;
typedef struct {
    uint16_t words[16]; /* some controllers don't tell the first one: a read skips it, but a write sends it */
} FctFssInfoRecord;

/* FCTS: its state, its items and its message identifiers. `count` is how many, from the first one on, at most
 * 55 items or 99 identifiers; after a read, how many were answered. RC_DATA and RC_ATTRIBUTE: `error` of
 * cnc_getdtailerr is the controller's reason. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfctsstat(uint16_t handle, FctsStatRecord* state);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfctsitem(uint16_t handle, int16_t* count, FctsItemRecord* items);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfctsitem(uint16_t handle, const int16_t* count,
                                               const FctsItemRecord* items);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfctsmsgid(uint16_t handle, int16_t* count, FctsMsgIdRecord* messages);

/* FSS: its information and its adjustment. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfctfssinfo(uint16_t handle, FctFssInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfctfssinfo(uint16_t handle, const FctFssInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfctfssadjust(uint16_t handle, uint32_t value);

/* 12.345 is the value 12345 with 3 decimals. */
typedef struct {
    int32_t value;
    int32_t decimals;
} OffsetVectorRecord;

/* The vectors of SU offsets and of the nutator, by axis: `count` axes from `start` on. `start` 0 reads all
 * axes of the path, whatever the count: make room for 24. `count` becomes the axes that were read. Not on
 * lathes: RC_NOT_AVAILABLE. RC_DATA also for an offset with more than nine digits. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsuofs_vect(uint16_t handle, int16_t start, int16_t* count,
                                                 OffsetVectorRecord* vector);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdnutatortofs_vect(uint16_t handle, int16_t start, int16_t* count,
                                                       OffsetVectorRecord* vector);

/* What the parameters of SU offsets are called: `index` 0 to 27, or -1 for all. `length` is the room, 12
 * bytes for each name and at most 336 (else RC_LENGTH), then what was answered. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsuo_prm_name(uint16_t handle, int16_t index, char* names,
                                                   int16_t* length);

/* The pressure of one axis, from 1 on, or of all axes of the path with -1, for which there has to be room.
 * `count` is not read; it becomes the records that were written, 0 after a failure. */
typedef struct {
    uint32_t values[2];
} PressureRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpressure(uint16_t handle, int16_t axis, uint16_t* count,
                                               PressureRecord* pressures);

#endif
