/*
 * What the axes and spindles are called, how they are numbered, and how many decimal places values have.
 *
 * Each path numbers its axes from 1. The controller as a whole numbers all its axes from 1, too.
 */
#ifndef KALEP_AXES_H
#define KALEP_AXES_H

#include <kalep/types.h>

/* ---- Names -------------------------------------------------------------------------------------------- */

/* Names are padded with zeros and not terminated. `count` is the room, then the names written; the rest is
 * left out. */
typedef struct {
    char name; /* X, Y, Z ... */
    char suffix;
} AxisNameRecord;

typedef struct {
    char name; /* S ... */
    char suffix1, suffix2, suffix3;
} SpindleNameRecord;

typedef struct {
    char name[4];
} ExAxisNameRecord;

/* The axes or the spindles of the path. The last two answer the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdaxisname(uint16_t handle, int16_t* count, AxisNameRecord* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspdlname(uint16_t handle, int16_t* count, SpindleNameRecord* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspdlnamem(uint16_t handle, int16_t* count, SpindleNameRecord* names);

/* The same with all characters of the names. `type` is 0 for axes and 1 for spindles. */
KALEP_EXPORT int16_t KALEP_CALL cnc_exaxisname(uint16_t handle, int16_t type, int16_t* count,
                                               ExAxisNameRecord* names);

/* With `scope` 0 those of the path, else those of the whole controller. `type` is 0 for axes, 1 for spindles
 * and 2 for axes with their short names. The result is -2 when there are no spindles. */
KALEP_EXPORT int16_t KALEP_CALL cnc_exaxisname2(uint16_t handle, int16_t type, uint32_t scope, int16_t* count,
                                                ExAxisNameRecord* names);

/* ---- Numbers ------------------------------------------------------------------------------------------ */

/* How many the path has. `type` is 0 for axes, 1 for spindles, 2 for servo axes and 3 for the selected
 * spindle, of which there is one or none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_axisnum(uint16_t handle, int16_t type, uint16_t* number);

/* How many the path has with `scope` 0, else the whole controller. `type` is 0 for axes and 1 for spindles.
 */
KALEP_EXPORT int16_t KALEP_CALL cnc_axisnum2(uint16_t handle, int16_t type, int16_t scope, uint16_t* number);

/* From the controller's numbers to those of the paths and back, for one axis or all with axis -1. `numbering`
 * is 1 for the standard one and 0 for the alternative one that some controllers have. `count` is how many
 * axes have room, then those written: none when they don't all have room (RC_LENGTH). */

/* Two words for each axis of the controller, its path and its number there: room for twice `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrelaxis(uint16_t handle, int16_t numbering, int16_t axis,
                                              int16_t* count, uint16_t* axes);

/* One word for each axis of a path: its number in the controller. RC_PATH for a path that is not there. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdabsaxis(uint16_t handle, int16_t numbering, int16_t path, int16_t axis,
                                              int16_t* count, uint16_t* axes);

/* ---- Figures ------------------------------------------------------------------------------------------ */

/* How many digits a value has, and how many of them are decimal places. `type`:
 *   0, 3        positions of each axis
 *   -1, -2 ...  positions of that axis
 *   5           positions of each axis, as parameter 3104 wants them shown
 *   6           positions of the path's reference axis
 *   1, 4        tool offsets, feed
 *   2           other values: 8 digits where bit 0 of parameter 6008 is 1, else 12
 * Type 6 can tell one place more than positions have; 0 tells theirs. Machine positions have decimal places
 * of their own; types 1, 2 and 4 leave them alone. Types 0, 3 and 5 write an element for each axis of the
 * path, so `decimals` and `machine_decimals` need max_axes (cnc_sysinfo) elements. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getfigure(uint16_t handle, int16_t type, uint16_t* digits,
                                              uint16_t* decimals, uint16_t* machine_decimals);

#endif
