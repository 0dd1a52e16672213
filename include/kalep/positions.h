/*
 * Where the path's axes are.
 *
 *     AxisPositionRecord positions;
 *     if (cnc_absolute(handle, -1, sizeof positions, &positions) == RC_OK) ...
 *
 * `axis` is the number of an axis in the path, from 1, or -1 for all. For an axis that the path doesn't
 * have (cnc_axisnum in axes.h), some controllers answer RC_ATTRIBUTE, others RC_OK and the position 0.
 * `length` is the room at `positions` in bytes: RC_LENGTH when the values don't fit.
 *
 * Positions are whole numbers in units of their last decimal place: 12345 with three places is 12.345. The
 * places change when a program goes from mm to inches. cnc_rdaxisdata (axis_data.h) tells places and unit
 * with each position. cnc_getfigure (axes.h, type 0) tells the places alone: `machine_decimals` for
 * positions of the machine, `decimals` for all others.
 *
 * Positions can stop at 999999999 while the axis goes on. With six places, that is a metre from the origin.
 * cnc_rdaxisdata64 tells them whole.
 *
 * The controller can mark an axis, so that its positions are halved or doubled when they are read. This
 * holds for cnc_absolute, cnc_relative, cnc_machine, cnc_distance and cnc_nextdistance, and for the same
 * positions in cnc_rdposfig, axis_data.h and background editing, unless library option 5 is 1. Machine
 * positions have marks of their own. All others come as the controller keeps them: those at the skip
 * signal, of a restart (restart.h), of cnc_machine3 with type 0 or 2, of cnc_machine4 and the functions
 * with _exdgt, offsets (offsets.h), and what cnc_nextdistance_bg reads. Don't mix the two kinds.
 */
#ifndef KALEP_POSITIONS_H
#define KALEP_POSITIONS_H

#include <kalep/types.h>

typedef struct {
    int16_t status;   /* 0, except for cnc_machine3 */
    int16_t axis;     /* as it was asked for */
    int32_t data[96]; /* a single axis stands first; the rest is not written */
} AxisPositionRecord;

/* ---- Positions ---------------------------------------------------------------------------------------- */

/* Positions in the coordinate system of the program. Whether they contain tool offsets is up to the
 * controller. Both answer the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_absolute(uint16_t handle, int16_t axis, int16_t length,
                                             AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_absolute2(uint16_t handle, int16_t axis, int16_t length,
                                              AxisPositionRecord* positions);

/* Positions from an origin that can be set (cnc_wrrelpos). Both answer the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_relative(uint16_t handle, int16_t axis, int16_t length,
                                             AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_relative2(uint16_t handle, int16_t axis, int16_t length,
                                              AxisPositionRecord* positions);

/* Positions from the origin of the machine. */
KALEP_EXPORT int16_t KALEP_CALL cnc_machine(uint16_t handle, int16_t axis, int16_t length,
                                            AxisPositionRecord* positions);

/* Type 1 is cnc_machine. Types 0 and 2 are other positions of the machine, with the decimal places of
 * background editing (see below). Type 0 also gives a `status` when all axes are read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_machine3(uint16_t handle, int16_t axis, int16_t length, int16_t type,
                                             AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_machine3_ex(uint16_t handle, int16_t axis, int16_t length, int32_t type,
                                                AxisPositionRecord* positions);

/* How far the axes still go in the running block. Both answer the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_distance(uint16_t handle, int16_t axis, int16_t length,
                                             AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_distancem(uint16_t handle, int16_t axis, int16_t length,
                                              AxisPositionRecord* positions);

/* Where the axes were when the last skip signal came. In which coordinates is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_skip(uint16_t handle, int16_t axis, int16_t length,
                                         AxisPositionRecord* positions);

/* How far the servos, and acceleration and deceleration, are behind the command. */
KALEP_EXPORT int16_t KALEP_CALL cnc_srvdelay(uint16_t handle, int16_t axis, int16_t length,
                                             AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_accdecdly(uint16_t handle, int16_t axis, int16_t length,
                                              AxisPositionRecord* positions);

/* The slides and the allowances of the axes. Their decimal places are `dec` of cnc_rdaxisdata, types 16 and
 * 17. These leave `status` alone. */
KALEP_EXPORT int16_t KALEP_CALL cnc_slide(uint16_t handle, int16_t axis, int16_t length,
                                          AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_allowance(uint16_t handle, int16_t axis, int16_t length,
                                              AxisPositionRecord* positions);

typedef struct {
    int32_t data;
    int32_t dec; /* decimal places */
} PositionFigureRecord;

/* Positions with their decimal places. `kind` is 0 for those in the program, 1 of the machine, 2 relative,
 * 3 for the distance to go, 8 at the skip signal, 9 and 10 for the delays of servos and of acceleration.
 * `count` is the room, then the records written. For all axes these are max_axes (cnc_sysinfo), and 0 for
 * those that the path doesn't have. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdposfig(uint16_t handle, int16_t kind, int16_t axis, int16_t* count,
                                             PositionFigureRecord* positions);

/* How far the next block goes, of the running program and of the one that is edited in the background. Here
 * `axis` counts from 0. `length` is 12 for one axis, and the size of the record with -1. The record must be
 * whole in any case, as `dec` is written where it stands here. */
typedef struct {
    int32_t count; /* axes that follow; only as many are written */
    int32_t data[96];
    int32_t dec[96]; /* decimal places */
} NextDistance;
KALEP_EXPORT int16_t KALEP_CALL cnc_nextdistance(uint16_t handle, int16_t axis, int16_t length,
                                                 NextDistance* distances);
KALEP_EXPORT int16_t KALEP_CALL cnc_nextdistance_bg(uint16_t handle, int16_t axis, int16_t length,
                                                    NextDistance* distances);

/* ---- Overlapping movements ---------------------------------------------------------------------------- */

/* How far movements overlap those of the program, for all axes: `axis` must be -1. These are max_axes
 * values (cnc_sysinfo) in units of the program, then as many in units of the machine (`machine_decimals` of
 * cnc_getfigure). With LIBOPT_AXIS_LIMIT_8, they are 8 of each. Both functions answer the same. */
typedef struct {
    int16_t reserved;
    int16_t axis;
    int32_t data[2 * 96];
} OverlapRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdmovrlap(uint16_t handle, int16_t axis, int16_t length,
                                              OverlapRecord* overlaps);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmovrlapm(uint16_t handle, int16_t axis, int16_t length,
                                               OverlapRecord* overlaps);

/* Cancels the overlap of an axis, or of all with -1. Whether this moves them is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_canmovrlap(uint16_t handle, int16_t axis);

/* ---- Positions of background editing ------------------------------------------------------------------ */

/* The positions that background editing shows. `status` isn't written. Where library option 11 changes the
 * decimal places that cnc_getfigure tells, only the controller's screen shows which of them these have. All
 * but cnc_absolute_qgd are halved or doubled by marks of their own: compare them with the positions above
 * only while library option 5 is 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_absolute_bg(uint16_t handle, int16_t axis, int16_t length,
                                                AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_relative_bg(uint16_t handle, int16_t axis, int16_t length,
                                                AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_machine_bg(uint16_t handle, int16_t axis, int16_t length,
                                               AxisPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_absolute_qgd(uint16_t handle, int16_t axis, int16_t length,
                                                 AxisPositionRecord* positions);

/* ---- Positions with more digits ----------------------------------------------------------------------- */

typedef struct {
    double value; /* in units of its last decimal place */
    int32_t dec;  /* decimal places */
    int32_t dgt;  /* digits */
} ExDigitPositionRecord;

/* The positions of all axes of the path: make room for as many records as cnc_axisnum tells. RC_NO_OPTION
 * or RC_UNKNOWN on controllers that don't have these positions. */
KALEP_EXPORT int16_t KALEP_CALL cnc_absolute2_exdgt(uint16_t handle, ExDigitPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_relative2_exdgt(uint16_t handle, ExDigitPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_machine_exdgt(uint16_t handle, ExDigitPositionRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_distance_exdgt(uint16_t handle, ExDigitPositionRecord* positions);

typedef struct {
    int16_t status;
    int16_t axis;
    int32_t reserved;
    ExDigitPositionRecord data[96]; /* a single axis stands first; the rest is not written */
} ExDigitMachineRecord;

/* Machine positions, with the types of cnc_machine3. Type 0 always gives a `status`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_machine4(uint16_t handle, int16_t axis, int16_t length, int16_t type,
                                             ExDigitMachineRecord* positions);

/* ---- Presets ------------------------------------------------------------------------------------------ */

/* Give axes new positions where they stand: cnc_wrrelpos relative ones, cnc_prstwkcd those in the work
 * coordinates. For one axis, preset->axis is its number, and its value always stands in data[0]. With axis
 * -1, data has a value for each axis of the path. `length` is the size of the record.
 *
 * The values have as many decimal places as `decimals` of cnc_getfigure tells with library option 11. Where
 * that is one more than positions are read with, multiply what was read by 10. Whether the controller
 * halves or doubles the values of marked axes is up to it. */
typedef AxisPositionRecord AxisPresetRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrelpos(uint16_t handle, int16_t length, const AxisPresetRecord* preset);
KALEP_EXPORT int16_t KALEP_CALL cnc_prstwkcd(uint16_t handle, int16_t length, const AxisPresetRecord* preset);

/* The same with doubles, on controllers that have them. They are in units of their last decimal place, too:
 * 1.5 is 1500 with `dec` 3. A negative `dec` stands for the places of cnc_wrrelpos. `dgt` isn't read. */
typedef ExDigitMachineRecord AxisPreset64Record;
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrelpos64(uint16_t handle, int16_t length,
                                               const AxisPreset64Record* preset);
KALEP_EXPORT int16_t KALEP_CALL cnc_prstwkcd64(uint16_t handle, int16_t length,
                                               const AxisPreset64Record* preset);

/* Sets the FRP of an axis, or of all with -1. What that is and does is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setfrp(uint16_t handle, int16_t axis);

/* ---- Sampled positions -------------------------------------------------------------------------------- */

/* The controller samples all its axes together, in one of three ways. How these differ, and what the fields
 * mean, is up to it. A sample has a record for each axis of the controller, by its number there. `count` is
 * the room, then the records written. */
typedef struct {
    uint32_t values[4];
    uint16_t word;
    uint8_t byte;
    uint8_t reserved;
} GrpPosRecord;

/* Every sample from the start on, one after the other. A read waits for its sample, without a limit. Only
 * the handle that started the sampling reads and stops it, on the same path.
 *
 * Always stop it, also when the controller has ended it (RC_END_OF_DATA). Until then many functions, such
 * as cnc_rdtimer, wait or answer RC_BUSY, and no other program can connect. To sample for long, take one of
 * the ways below. */
KALEP_EXPORT int16_t KALEP_CALL cnc_start_grppos(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_grppos(uint16_t handle, uint16_t* count, GrpPosRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_stop_grppos(uint16_t handle);

/* Two ways that keep nobody waiting. All handles share the samples: each one is read once, and a stop ends
 * the sampling for all. Up to four wait to be read, and can come in another order than they were taken.
 * RC_UNKNOWN: there is no new one, or the controller takes none.
 *
 * Set `mode` of cnc_rd_grppos2 to 0. Modes 1 and 2 read two other values, each of them twice, of a sample
 * that may be old. A later read with mode 0 leaves this sample out. */
KALEP_EXPORT int16_t KALEP_CALL cnc_start_grppos2(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_grppos2(uint16_t handle, uint16_t* count, GrpPosRecord* positions,
                                               int16_t mode);
KALEP_EXPORT int16_t KALEP_CALL cnc_stop_grppos2(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_grppos3(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_grppos3(uint16_t handle, uint16_t* count, GrpPosRecord* positions);
KALEP_EXPORT int16_t KALEP_CALL cnc_stop_grppos3(uint16_t handle);

typedef struct {
    uint16_t path; /* that the axis belongs to, from 1 on */
    uint16_t word; /* the lower half of its parameter 24855 */
} GrpAxisInfo;

/* To which path each axis of a sample belongs, in the same order. For an axis without a path, nothing is
 * written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_grpaxisinfo(uint16_t handle, uint16_t* count, GrpAxisInfo* axes);

#endif
