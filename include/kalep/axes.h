/*
 * What the axes and spindles are called, how they are numbered, and how many decimal places values have.
 *
 * The number of an axis is its place among the names of cnc_rdaxisname, from 1 on: each path counts its own.
 * The controller as a whole numbers all its axes from 1, too.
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

/* Those of the path (`scope` 0) or of the whole controller (1). `type` is 0 for axes, 1 for spindles and 2
 * for axes, some with their first letter alone. RC_END_OF_DATA without spindles; those above tell 0 names. */
KALEP_EXPORT int16_t KALEP_CALL cnc_exaxisname2(uint16_t handle, int16_t type, uint32_t scope, int16_t* count,
                                                ExAxisNameRecord* names);

/* ---- Numbers ------------------------------------------------------------------------------------------ */

/* How many the path has. `type` is 0 for axes, 1 for spindles and 2 for servo axes. With 3, `number` only
 * tells whether a spindle is selected: 1 or 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_axisnum(uint16_t handle, int16_t type, uint16_t* number);

/* How many the path (`scope` 0) or the whole controller (1) has. `type` is 0 for axes and 1 for spindles. */
KALEP_EXPORT int16_t KALEP_CALL cnc_axisnum2(uint16_t handle, int16_t type, int16_t scope, uint16_t* number);

/* Some controllers can number the axes of their paths in a second way. With LIBOPT_ALT_AXIS_MODE
 * (handles.h), calls use that one everywhere. Some actions then refuse an axis that belongs to another path
 * in the standard numbering (RC_ATTRIBUTE). These functions keep to the standard numbering:
 *
 *   cnc_rdaxisdata with class 7, cnc_rdaxisdata64
 *   cnc_rdparam64, cnc_wrparam64, and the sets of cnc_mcs_rdparam and cnc_s5s_rdparam
 *   fixture offsets, dynamic offsets and the input limits of offsets
 *   cnc_rdloopgain, cnc_rdsrvspeed, cnc_rdsrvtsa, cnc_rdsrvtcmd, cnc_rdsvmonitor, cnc_loadtorq
 *   cnc_rdpressure, cnc_rdsuofs_vect, cnc_rdnutatortofs_vect, cnc_rdlenofs, cnc_rdmirimage, cnc_rdscaling
 *   cnc_allowcnd, cnc_rdptaxitablestatus, cnc_get_safetysts2, cnc_rdpalaxis, cnc_rstrt_setsuppress
 *   cnc_rdalmmsg2, cnc_rdalmmsg3 and the histories of alarms, which name the axis
 *   cnc_modal, cnc_rdcommand and their likes: the axes of a block
 *   waves, samplings, the 3D interference check and cnc_mdg_rdalminfoview2 */

/* These turn the controller's numbers into those of the paths, and back: for one axis, or for all with -1.
 * `numbering` is 1 for the standard numbering, or 0 for the second one, which fails where there is none.
 * `count` is how many axes have room, then those written: RC_LENGTH when not all have room. */

/* Two words for each axis of the controller, its path and its number there: room for twice `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrelaxis(uint16_t handle, int16_t numbering, int16_t axis,
                                              int16_t* count, uint16_t* axes);

/* One word for each axis of a path: its number in the controller. RC_PATH when there is no such path. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdabsaxis(uint16_t handle, int16_t numbering, int16_t path, int16_t axis,
                                              int16_t* count, uint16_t* axes);

/* ---- Figures ------------------------------------------------------------------------------------------ */

/* How many digits values have, and how many of them are decimal places. Ask again with each read: when a
 * program goes from mm to inches, they change. `type`:
 *
 *   0, 3        positions of all axes
 *   5           the same as screens show them (parameter 3104): use type 0 for what cnc_machine reads
 *   -1, -2 ...  positions of axis 1, 2 ... alone, in the first element
 *   6           positions of the path's reference axis, sometimes with a place too many: prefer type 0
 *   1, 4        tool offsets, feed
 *   2           other values: 8 digits where bit 0 of parameter 6008 is 1, else 12
 *
 * `digits` is one value. With 0, 3 or 5, the others get an element for each axis of the path: make room for
 * max_axes (cnc_sysinfo). `machine_decimals` is for machine positions. Types 1, 2 and 4 don't write it, but
 * it has to be there. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getfigure(uint16_t handle, int16_t type, uint16_t* digits,
                                              uint16_t* decimals, uint16_t* machine_decimals);

#endif
