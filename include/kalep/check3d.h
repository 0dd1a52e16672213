/*
 * The 3D interference check: what it finds while the machine moves.
 *
 * All calls answer RC_NO_OPTION on nodes without the capability flag.
 */
#ifndef KALEP_CHECK3D_H
#define KALEP_CHECK3D_H

#include <kalep/types.h>

/* ---- What the check finds ----------------------------------------------------------------------------- */

/* Words of the controller for one axis. */
typedef struct {
    uint16_t word1, word2;
    uint32_t word3, word4;
    uint16_t word5, word6;
    uint32_t word7;
    uint16_t word8, word9;
} Chk3dAxisData;

/* A path in a slot. Records follow each other without a gap, and have as many axes as the controller can have
 * (cnc_sysinfo): 64 + 24 * max_axes bytes. */
typedef struct {
    uint32_t words[15]; /* words[5] of the first path: how far the events went when the slot was written */
    uint32_t count;     /* of the axes with data */
    Chk3dAxisData axes[96]; /* at the place of each axis; 0 for those without data before the last one with */
} Chk3dPathData;

/* Why a read answers RC_DATA: the detail error (cnc_getdtailerr). With 0, the controller's data make no sense
 * or find no room, and nothing of them is copied. */
enum {
    CHK3D_EVENTS_LEFT = 1,  /* there are more events than room: the same ones come again */
    CHK3D_EVENTS_LOST = 2,  /* the controller was faster; the next read goes on behind them */
    CHK3D_SLOTS_LOST = 3,   /* the controller was faster: only the newest slot was read */
    CHK3D_SLOTS_SKIPPED = 4 /* there were more slots than room: only the newest were read */
};

/* ---- ... with the new events, by path ----------------------------------------------------------------- */

typedef struct {
    uint32_t words1[11];
    uint32_t number; /* from 1 on, in the order in which they came, among those of all paths */
    uint32_t words2[3];
} Chk3dPathEvent;

/* ---- ... or as they came ------------------------------------------------------------------------------ */

typedef struct {
    uint32_t path; /* from 1 on */
    uint32_t words[15];
} Chk3dEventRecord;

#endif
