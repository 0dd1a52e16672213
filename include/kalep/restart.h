/*
 * Going on with a program that was stopped, at a block of the operator's choice, and codes that the operator
 * has run ahead of it (overstore).
 *
 * Functions answer RC_NO_OPTION where the controller lacks the option.
 */
#ifndef KALEP_RESTART_H
#define KALEP_RESTART_H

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
    int32_t positions[192]; /* a first one of each axis, then a second one of each */
} RestartInfoRecord;

/* What the controller knows about the place at which the program stopped. The axes are as many as the
 * controller could have (cnc_sysinfo), at most 8 with LIBOPT_AXIS_LIMIT_8; only their positions are written.
 * When a part cannot be read, those before it have been written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprstrinfo(uint16_t handle, RestartInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprstrinfom(uint16_t handle, RestartInfoRecord* info);

/* Writes only the block count and counts[0]. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdblockcount(uint16_t handle, RestartInfoRecord* info);

typedef struct {
    int32_t positions[192]; /* as above */
} RestartPositionsRecord;

/* The positions for a restart at a block. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdbrstrinfo(uint16_t handle, RestartPositionsRecord* positions);

/* Searches the block at which the program goes on. `type` and `mode` are 0 or 1 (else RC_NUMBER and
 * RC_ATTRIBUTE); the other arguments go to the controller as they are. The first form has `option` 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrseqsrch(uint16_t handle, uint32_t number, uint32_t count,
                                                int16_t type, int16_t mode);
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrseqsrch2(uint16_t handle, uint32_t number, uint32_t count,
                                                 int16_t type, int16_t mode, int32_t option);

/* The state of the restart, in the controller's own codes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rstrdstatus(uint16_t handle, uint16_t* state);

/* Which axis returns to the place at which the program stopped, from 1 on; none any more. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setrstraxis(uint16_t handle, int16_t axis);
KALEP_EXPORT int16_t KALEP_CALL cnc_clrrstraxis(uint16_t handle);

/* How often the path has been reset: two counters. */
KALEP_EXPORT int16_t KALEP_CALL cnc_resetcntr(uint16_t handle, uint16_t* counters);

/* ---- Overstore ---------------------------------------------------------------------------------------- */

typedef struct {
    struct {
        uint8_t code;
        uint8_t reserved[3];
        int32_t value;
    } entries[4];
} OverstoreRecord;

/* Reads the values of the codes that the caller names. Entries with code 0 get their code, too. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdoverstore(uint16_t handle, OverstoreRecord* overstore);
KALEP_EXPORT int16_t KALEP_CALL cnc_wroverstore(uint16_t handle, const OverstoreRecord* overstore);
KALEP_EXPORT int16_t KALEP_CALL cnc_clroverstore(uint16_t handle);

/* Switches between running the codes and entering them; `mode` is the state. The controller sees what `mode`
 * was before. */
KALEP_EXPORT int16_t KALEP_CALL cnc_chgoverstore(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdoverstoremode(uint16_t handle, uint32_t* mode);

#endif
