/*
 * The software operator panel: signals that would otherwise come from switches at the machine (operation
 * mode, overrides, jog and handle selections and the like), and up to 16 general switches with names of their
 * own.
 *
 * Bit n of a mask selects signal or switch n. For a write, select only what you change: others may have
 * changed the rest since you read it. What you write stays when your program ends, also a jog selection.
 * Before it ends, write back what stood there: 0 can select something, too.
 */
#ifndef KALEP_PANEL_H
#define KALEP_PANEL_H

#include <kalep/types.h>

/* ---- Signals ------------------------------------------------------------------------------------------ */

typedef struct {
    int16_t values[13];
} OpnlSignalRecord;

/* Signals of the panel. It has those whose bit of parameter 7200 is 1; reads of others can be wrong:
 *
 *   signals   0   1, 2   3 to 6   7 to 10   11   12
 *       bit   0      2        3         4    5    6
 *
 *   0      the operation mode, 0 to 7, in other codes than cnc_statinfo; -1 is any other: don't write it
 *   4      the step of an override: 0 to 24 stand for 0, 10, 14, 20, 27, 37, 52, 72, 100, 140, 200 ...
 *          20000; seven steps are ten times as much
 *   5, 6   in units of 10
 *
 * What the others mean is up to the controller. Reading leaves those alone that the mask doesn't select. When
 * the controller refuses to write a signal, the result is RC_DATA and the detail error (cnc_getdtailerr) its
 * number; those before it have been written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopnlsgnl(uint16_t handle, int16_t mask, OpnlSignalRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_wropnlsgnl(uint16_t handle, int16_t mask, const OpnlSignalRecord* record);

/* ---- General switches --------------------------------------------------------------------------------- */

/* The switches and their names. Reading stores the mask in the record, and clears the switches and names
 * there that it doesn't select. Writing takes the mask from the record: set it anew, to those that you
 * change. `reserved` is not used. RC_NO_OPTION on paths without switches. */

typedef struct {
    int16_t reserved;
    uint16_t mask;
    int8_t switches; /* a bit each, 1 for on. Select only the first 8: others are written like switch 7 */
} OpnlGeneralRecord;

typedef struct {
    int16_t reserved;
    uint16_t mask;
    uint16_t switches;
} OpnlGeneralRecord2;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdopnlgnrl(uint16_t handle, uint16_t mask, OpnlGeneralRecord* general);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopnlgnrl2(uint16_t handle, uint16_t mask, OpnlGeneralRecord2* general);
KALEP_EXPORT int16_t KALEP_CALL cnc_wropnlgnrl(uint16_t handle, const OpnlGeneralRecord* general);
KALEP_EXPORT int16_t KALEP_CALL cnc_wropnlgnrl2(uint16_t handle, const OpnlGeneralRecord2* general);

typedef struct {
    int16_t reserved;
    uint16_t mask;
    char names[8][9]; /* up to 8 characters, then zeros */
} OpnlNameRecord;

typedef struct {
    int16_t reserved;
    uint16_t mask;
    char names[16][9];
} OpnlNameRecord2;

/* The names of the switches. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopnlgsname(uint16_t handle, uint16_t mask, OpnlNameRecord* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopnlgsname2(uint16_t handle, uint16_t mask, OpnlNameRecord2* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_wropnlgsname(uint16_t handle, const OpnlNameRecord* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_wropnlgsname2(uint16_t handle, const OpnlNameRecord2* names);

#endif
