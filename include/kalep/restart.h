/*
 * Going on with a program that was stopped, at a block of the operator's choice or at a point that the
 * controller has stored, and codes that run ahead of a program (overstore).
 *
 * Functions ask the handle's path (cnc_setpath), and answer RC_NO_OPTION where the controller lacks the
 * option. cnc_statinfo2 (status.h) tells whether a restart waits for a confirmation, which
 * cnc_confirm_restart (program_folders.h) gives.
 *
 * A search may go on after its call, and fail. cnc_start (status.h) runs the program all the same, from where
 * it stands: look first where that is.
 *
 * Freeing the handle takes nothing back that you have set, such as an axis that is left out, or the codes of
 * the overstore.
 */
#ifndef KALEP_RESTART_H
#define KALEP_RESTART_H

#include <kalep/modal.h>
#include <kalep/types.h>

/* ---- Program restart ---------------------------------------------------------------------------------- */

typedef struct {
    int32_t reserved;
    uint16_t counts[5]; /* how many values the controller has for each of the five fields that follow */
    uint32_t block_count;
    uint32_t values1[35];
    uint32_t values2[2];
    uint32_t value3;
    uint32_t value4;
    int32_t positions[192];
} RestartInfoRecord;

/* What the controller knows about the place at which the program stopped: block counts, modal information
 * and positions. The positions are max_axes (cnc_sysinfo) of one kind, then as many of another; 8 of each
 * with LIBOPT_AXIS_LIMIT_8. cnc_rdaxisdata (class 1, types 6 and 7) tells the same positions with their
 * decimal places. When a part can't be read, those before it have been written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprstrinfo(uint16_t handle, RestartInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprstrinfom(uint16_t handle, RestartInfoRecord* info);

/* Reads only the block count, which is that of cnc_rdblkcount, and sets counts[0] to 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdblockcount(uint16_t handle, RestartInfoRecord* info);

typedef struct {
    int32_t positions[192]; /* as above */
} RestartPositionsRecord;

/* Two other positions of each axis: the types 8 and 9 of cnc_rdaxisdata. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdbrstrinfo(uint16_t handle, RestartPositionsRecord* positions);

/* Searches the block at which the program goes on. `type` and `mode` are 0 or 1; what the arguments mean is
 * up to the controller. The first form has `option` 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrseqsrch(uint16_t handle, uint32_t first, uint32_t second,
                                                int16_t type, int16_t mode);
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrseqsrch2(uint16_t handle, uint32_t first, uint32_t second,
                                                 int16_t type, int16_t mode, int32_t option);

/* The state of the restart, in the controller's own codes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrdstatus(uint16_t handle, uint16_t* state);

/* Set the axis of the restart, from 1, or clear that again. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setrstraxis(uint16_t handle, int16_t axis);
KALEP_EXPORT int16_t KALEP_CALL cnc_clrrstraxis(uint16_t handle);

/* The path's two counters of resets. Ends of programs may count, too: a change alone proves no reset. */
KALEP_EXPORT int16_t KALEP_CALL cnc_resetcntr(uint16_t handle, uint16_t* counters);

/* ---- Restart points ----------------------------------------------------------------------------------- */

/* The places at which the controller can go on, maybe also in programs of other paths. `point` counts from 0,
 * which can be the newest or the oldest. What a negative one means, and the values, words and bytes, is up to
 * the controller. Texts that fill their field have no terminator. Reserved fields are neither read nor
 * written. */

/* How many points there are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_getpntcnt(uint16_t handle, uint16_t* count);

typedef struct {
    char text[245];
    uint8_t reserved[3];
    uint32_t values[2];
} RestartListEntry;
typedef struct {
    char text[245];
    uint8_t reserved;
    uint8_t byte;
    uint8_t reserved2;
    uint32_t values[3];
    uint8_t bytes[4];
    uint32_t value4;
    uint32_t reserved3[3];
} RestartListEntry2;

/* Lists the points from `start` on. `count` is the room, 1 to 20 entries (else RC_NUMBER), then the entries
 * written. Ask for no more than there are: the controller may refuse the whole call. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_rdpntlist(uint16_t handle, int16_t start, int16_t* count,
                                                    RestartListEntry* list);
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_rdpntlist2(uint16_t handle, int16_t start, int16_t* count,
                                                     RestartListEntry2* list);

typedef struct {
    uint32_t values[5];
    uint16_t words[4];
    char text1[245];
    uint8_t reserved1[3];
    char text2[245];
    uint8_t reserved2[3];
    uint8_t byte;
    uint8_t reserved3;
    uint16_t word5;
    uint32_t value6;
} RestartPointRecord;
typedef struct {
    RestartPointRecord point;
    uint8_t bytes[4];
    uint32_t value7;
    uint32_t reserved[3];
} RestartPointRecord2;
/* Reads a point. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_rdpnt(uint16_t handle, int16_t point, RestartPointRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_rdpnt2(uint16_t handle, int16_t point, RestartPointRecord2* data);

/* Writes a point. The one that the other functions call 0 is 0 or 1 here, which is up to the controller: with
 * the wrong number, another point is lost. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_wrpnt(uint16_t handle, int16_t point,
                                                const RestartPointRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_wrpnt2(uint16_t handle, int16_t point,
                                                 const RestartPointRecord2* data);

/* What is in force at a point: up to 37 G codes and 13 values of other addresses. The counts are the room,
 * then how many were written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_rdmodal(uint16_t handle, int16_t point, uint16_t* gcode_count,
                                                  uint16_t* value_count, GCodeRecord* gcodes,
                                                  CommandRecord* values);

/* Create a point, select one, and search one; what `value` is for the search is up to the controller. Read a
 * point (cnc_rstrt_rdpnt) before you select it: its place in the list may not be its number. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_createpnt(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_selectpnt(uint16_t handle, int16_t point);
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_search(uint16_t handle, int16_t value);

/* Leaves an axis out of the restart (`on` 1) or takes it in again (0): one, from 1 on in the standard
 * numbering (axes.h), or all with -1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_setsuppress(uint16_t handle, int16_t axis, int16_t on);

/* The text of the point's DNC program. It needs 100 characters, and has no terminator when it fills them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_getdncprg(uint16_t handle, int16_t point, char* text);

/* Further values of a point, one for each of `items`: `count` is 1 to 5, items are 0 to 4. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_rdaddinfo(uint16_t handle, int16_t point, const int16_t* items,
                                                    int16_t count, int32_t* values);

/* Writes a further value of the restart. There is only one: `count` is 1, and its item 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_wrsubinfo(uint16_t handle, const int16_t* items, int16_t count,
                                                    const uint32_t* values);

/* A value of one axis of the controller, from 1, or of all its axes with -1. What `number` counts, from 0, is
 * up to the controller. `count` is the room, enough for them (else RC_LENGTH), then the values written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_rdrelaxis(uint16_t handle, int16_t number, int16_t axis,
                                                    int16_t* count, int32_t* values);

/* On laser and punch machines; on others RC_NOT_AVAILABLE. */
typedef struct {
    uint32_t values[3];
    char text[246];
    uint8_t reserved[2];
} RestartLpPoint;
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_rdlpmppnt(uint16_t handle, int16_t point, RestartLpPoint* data);

typedef struct {
    uint16_t word;
    uint16_t reserved;
    struct {
        char text[36];
        uint32_t value;
        uint16_t word;
        uint16_t reserved;
    } entries[16];
} RestartBlockSelection;

/* Selects blocks on such a machine. `error` of cnc_getdtailerr has the controller's code, with RC_OK, too. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrt_lpslctblk(uint16_t handle, const RestartBlockSelection* selection);

/* ---- Overstore ---------------------------------------------------------------------------------------- */

/* M, S, T and similar codes, which run ahead of the program; their `code` is up to the controller. */
typedef struct {
    struct {
        uint8_t code;
        uint8_t reserved[3];
        int32_t value;
    } entries[4];
} OverstoreRecord;

/* A read tells the value of each `code` that you have set, and names a code itself where that is 0. A write
 * sends all four entries: to add one, read the others first. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdoverstore(uint16_t handle, OverstoreRecord* overstore);
KALEP_EXPORT int16_t KALEP_CALL cnc_wroverstore(uint16_t handle, const OverstoreRecord* overstore);
KALEP_EXPORT int16_t KALEP_CALL cnc_clroverstore(uint16_t handle);

/* Switch the state of the overstore, and tell it. Which states there are, and when the codes run, is up to
 * the controller. Set `mode` before you read it: the controller gets its value, too. */
KALEP_EXPORT int16_t KALEP_CALL cnc_chgoverstore(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdoverstoremode(uint16_t handle, uint32_t* mode);

#endif
