/*
 * What the controller is and does: system information, status, clock, start and reset.
 *
 * Everything here speaks of the handle's path (cnc_setpath).
 */
#ifndef KALEP_STATUS_H
#define KALEP_STATUS_H

#include <kalep/types.h>

/* ---- System information ------------------------------------------------------------------------------- */

/* What kind of controller this is. The texts are not terminated. */
typedef struct {
    int16_t addinfo;    /* additional information: bits, and a number in the high byte */
    int16_t max_axes;   /* 32, 48, 72 or 96: enough room where calls write a value for each axis */
    char model_code[2]; /* the controller's model */
    char mt_letters[2]; /* [1] of path 1, [0] of path 2 or a blank; T lathe, L laser, P punch press, W, M */
    char series[4];     /* of the controller's software, as its version */
    char version[4];
    char axis_digits[2]; /* how many axes the path has: "03" */
} SysInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_sysinfo(uint16_t handle, SysInfoRecord* info);

/* More about the controller and each of its paths. */
typedef struct {
    uint16_t type_letters; /* low byte: the letter of the machine type; high byte: a blank */
    uint16_t path_kind;    /* 2: functions take the path for a lathe, whatever its letter; else 1 */
    uint16_t word48;
    uint16_t axes;
    uint16_t servo_axes;
    uint16_t spindles;
    uint16_t group_no;
    uint16_t reserved;
} SysInfoExPathEntry;

typedef struct {
    uint16_t max_axes;
    uint16_t max_spindles;
    uint16_t max_paths;
    uint16_t max_path_groups;
    uint16_t ctrl_axes; /* what the controller has */
    uint16_t ctrl_servos;
    uint16_t ctrl_spindles;
    uint16_t path_count;
    uint16_t path_group_count;
    uint16_t addinfo; /* as above, but without the bits 0 to 2 */
    uint16_t reserved[2];
    SysInfoExPathEntry paths[15]; /* the first path_count are written */
} SysInfoExRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_sysinfo_ex(uint16_t handle, SysInfoExRecord* info);

/* Components of the controller's software and hardware. `count` is how many are wanted, from number `start`
 * on, then how many were read, at most as many as stand beside the record: go on behind the last one.
 * Functions with _str count from 1. From where the other two count, and what the fields and the written
 * `word` mean, is up to the controller. A text that fills its field has no terminator. */
typedef struct {
    uint16_t kind;
    char text[10];
} SysSoftRecord; /* up to 40 in a call */

typedef struct {
    uint16_t kind;
    char name[13];
    char series[5];
    char version[5];
    char reserved[3];
} SysSoftTextRecord; /* up to 34 */

typedef struct {
    uint32_t ids[2];
    uint16_t words[6];
} SysHardRecord; /* up to 26 */

typedef struct {
    uint16_t kind;
    char name[14];
    int16_t number;
    char text1[13];
    char text2[11];
    char text3[9];
    char text4[3];
    char reserved[2];
} SysHardTextRecord; /* up to 17 */

KALEP_EXPORT int16_t KALEP_CALL cnc_rdsyssoft3(uint16_t handle, int16_t start, int16_t* count, int16_t* word,
                                               SysSoftRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsyssoft3_str(uint16_t handle, int16_t start, int16_t* count,
                                                   int16_t* word, SysSoftTextRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsyshard(uint16_t handle, int16_t start, int16_t* count,
                                              SysHardRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsyshard_str(uint16_t handle, int16_t start, int16_t* count,
                                                  int16_t* word, SysHardTextRecord* records);

/* Older forms that no controller of this kind answers: RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsyssoft(uint16_t handle, void* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsyssoft2(uint16_t handle, void* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmdlconfig2(uint16_t handle, void* record);

/* ---- Status ------------------------------------------------------------------------------------------- */

/* What the path does, in codes of this library. Compare those that aren't told here with what the
 * controller's screen shows. While the controller hangs, everything stays as it was, with RC_OK (handles.h).
 * Library options 15, 35 and 37 change some codes (handles.h).
 *
 * A `run_state` other than 3 doesn't mean that the program has ended. It can be held, as by a feed hold or
 * at M0, and go on later with what you have changed. To tell the two apart, read the PMC signals that the
 * controller's manual names for them (pmc_signals.h). */
typedef struct {
    int16_t state_word0;
    int16_t state_word1;
    int16_t mode;         /* 0: MDI; 4, 5, 8, 9: manual operation */
    int16_t run_state;    /* 3: a program runs; 0 whenever `emergency` isn't 0 */
    int16_t motion;       /* 1, 2: motion, of two kinds */
    int16_t aux_function; /* 1: an auxiliary function (M, S, T or B) */
    int16_t emergency;    /* 1: emergency stop */
    int16_t alarm;        /* 1 to 14: codes of its own, not the kinds in alarms.h; 0: none of these */
    int16_t edit_state;
} StatInfoRecord;

typedef struct {
    StatInfoRecord stat;
    int16_t restart_state; /* of the path; 2 instead of 0 when another path has 2 */
    int16_t state38;
    int16_t word172;
    int16_t restart_confirm; /* 1: the restart waits for a confirmation */
} StatInfo2Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_statinfo(uint16_t handle, StatInfoRecord* status);
KALEP_EXPORT int16_t KALEP_CALL cnc_statinfo2(uint16_t handle, StatInfo2Record* status);

/* The same fields and codes for background editing, but `state_word0` is 0, and `state_word1` not written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_statinfo_bg(uint16_t handle, StatInfoRecord* status);

/* The path's state in eight bits: 0 is `aux_function`, 1 and 2 are `motion` 1 and 2, 6 is `emergency` 1 or 2,
 * and 7 mostly `edit_state` 2. What 3 to 5 mean is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcmstatdata(uint16_t handle, uint32_t* bits);

/* How axes move, in a byte each, whose codes are up to the controller: one axis, from 1 on, or all with -1.
 * `count` is the room, then the bytes written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmovestate(uint16_t handle, int16_t axis, int16_t* count,
                                                uint8_t* states);

/* A state of the path, in codes of the controller, in the second of two words. The first isn't written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_statinfo_kvt(uint16_t handle, uint16_t* words);

/* The state of the data server. RC_NO_OPTION without one. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dtsvinfo(uint16_t handle, uint16_t* state);

/* Reads anew which functions the controller has, a bit each, also for the calls that follow. Without its bit,
 * a call answers RC_NOT_AVAILABLE:
 *
 *   0x0400   cnc_reg_toolstrage with LIBOPT_TOOLSTRAGE_EXT
 *   0x4000   cnc_pdf_read_restart with mode 8; cnc_pdf_cpmv_restart2 and its like with selector 6 */
KALEP_EXPORT int16_t KALEP_CALL cnc_chkversion(uint16_t handle, uint32_t* functions);

/* Two words that tell how the path's signals are assigned, in codes of the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdioassigned(uint16_t handle, uint16_t* first, uint16_t* second);

/* ---- Clock and timers --------------------------------------------------------------------------------- */

/* The controller's calendar clock. */
typedef struct {
    int16_t type; /* 0: date, 1: time */
    uint16_t reserved;
    union {
        struct {
            uint16_t year, month, day; /* 2026, 12, 31 */
        } date;
        struct {
            uint16_t hour, minute, second;
        } time;
    } data;
} TimerRecord;

/* Reads or sets the date or the time, as timer->type says. For a timestamp, read the date, the time, and the
 * date again: midnight may have come between them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_gettimer(uint16_t handle, TimerRecord* timer);
KALEP_EXPORT int16_t KALEP_CALL cnc_settimer(uint16_t handle, const TimerRecord* timer);

/* Reads or sets one of the controller's run-time timers: two values. Which timer a `type` is, in which units
 * it counts, and whether paths share it, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtimer(uint16_t handle, int16_t type, uint32_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtimer(uint16_t handle, int16_t type, const uint32_t* values);

/* ---- Start, reset and switches ------------------------------------------------------------------------ */

/* Starts the path's program (cycle start), maybe without the checks of the PMC's program: a door can be open.
 * It begins at the block where it stands: look first which one (cnc_rdexecprog in program_text.h). The call
 * can answer 16 in an emergency stop or while `run_state` (cnc_statinfo) is 2, and 15 while `alarm` is 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_start(uint16_t handle);

/* Resets the path. Don't rely on it to stop a machine: while another program is in the way, as with
 * cnc_start_grppos, the answer is RC_BUSY, and the path runs on. cnc_reset answers 16 in an emergency stop,
 * and RC_BUSY for every other refusal, too. How cnc_reset2 differs is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_reset(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_reset2(uint16_t handle);

/* Presses a key of the controller's keyboard: 8 bytes, in codes of the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sendkey(uint16_t handle, const uint8_t* key);

/* Changes the language of the controller's screen, to a number from 0 on. RC_NOT_AVAILABLE while bit 0 of
 * parameter 3280 is 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_chglang(uint16_t handle, int8_t language);

/* Calibrates the touch panel. The value goes to the controller as it is. */
KALEP_EXPORT int16_t KALEP_CALL cnc_settpnlcalib(uint16_t handle, int16_t value);

/* The 16 menu switches, the first in bit 0; 1 for on. Writing changes those whose bit is 1 in `mask`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmenuswitch(uint16_t handle, uint16_t* switches);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmenuswitch(uint16_t handle, int16_t mask, int16_t switches);

#endif
