/*
 * 3D and 5-axis machining on a path: where the tip of the tool is, how far the machine has moved, and how far
 * pulses have moved it. The setting error of a part stands in memory.h.
 *
 * Five axes of the path take part. Fields give their numbers in the path, from 0 on, and 0xFFFF where there
 * is none. Values are whole numbers in units of their last decimal place. Only the controller's screen
 * shows whether they are in mm or inches, and how many places those of 3D machining have.
 *
 * RC_NO_OPTION: the controller lacks the option (for 5-axis machining, bit 6 of parameter 9908 is 0).
 */
#ifndef KALEP_FIVE_AXIS_H
#define KALEP_FIVE_AXIS_H

#include <kalep/types.h>

/* ---- 3D machining ------------------------------------------------------------------------------------- */

/* The controller has two kinds of these data, and reads need room for a record of each. Where it has only the
 * first kind, they answer RC_OK and leave the second record as it was. What the kinds are is up to it. */

typedef struct {
    uint16_t axes[5];
    uint16_t reserved;
    int32_t data[5];
} Tooltip3D;

/* Where the tip of the tool is, and how much movements overlap: two records. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd3dtooltip(uint16_t handle, Tooltip3D* tips);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd3dmovrlap(uint16_t handle, Tooltip3D* overlaps);

/* How far pulses have moved the path: two records. Their values need not belong to the `axes` above. */
typedef struct {
    int32_t data[5];
} Pulse3D;
KALEP_EXPORT int16_t KALEP_CALL cnc_rd3dpulse(uint16_t handle, Pulse3D* pulses);

/* How much the offset has changed: two values. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd3dofschg(uint16_t handle, int32_t* changes);

/* Clears a value of cnc_rd3dpulse, by its place: 1 to 5 of the first kind, 6 to 10 of the second, or all with
 * -1. When the controller refuses those of the second kind, it has cleared the first. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clr3dplsmov(uint16_t handle, int16_t which);

/* ---- 5-axis machining --------------------------------------------------------------------------------- */

typedef struct {
    char name[4]; /* of the axis, padded with zeros and not terminated */
    int32_t data;
    int16_t dec;    /* decimal places */
    uint16_t state; /* bit 0: hidden (but see below); others: the controller's */
    uint16_t axis;
    uint16_t reserved;
} Axis5Value;

/* Where the tip of the tool is, in three records, and how far the machine has moved, in five. There must be
 * room for all of them: `count` isn't read, and becomes 3 or 5. In manual operation and some other modes, all
 * axes are told as hidden, but with their values. Where there is no axis, `axis` is 0xFFFF, `dec` is -1, and
 * the rest 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd5dtooltip(uint16_t handle, int16_t* count, Axis5Value* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd5dmacmov(uint16_t handle, int16_t* count, Axis5Value* values);

typedef struct {
    char name[3]; /* such as "TD" */
    char reserved;
    int32_t data;
    int16_t dec; /* decimal places */
    int16_t reserved2;
} Pulse5Entry;

/* How far pulses have moved the path. `type` is 0 for TD, R1 and R2, 1 for C1 and C2, 2 for VR, H1 and H2.
 * `count` isn't read, and becomes 3 or 2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd5dpulse(uint16_t handle, int16_t type, int16_t* count,
                                              Pulse5Entry* pulses);

/* The tip of the tool and all pulses at once; cnc_rd5dtooltip and cnc_rd5dpulse tell their decimal places. */
typedef struct {
    int32_t tip[3];
    int32_t c1, c2;
    int32_t reserved;
    int32_t td, r1, r2;
    int32_t vr, h1, h2;
} Manual5Values;
typedef struct {
    int16_t axes[3]; /* those of the tip; -1 where there is none */
    int16_t reserved;
    Manual5Values data;
} Manual5Axis;
KALEP_EXPORT int16_t KALEP_CALL cnc_rd5axmandt(uint16_t handle, Manual5Axis* manual);

/* The values of cnc_rd5dmacmov in the order of the axes, with 0 for those that take no part. Only
 * cnc_rd5dmacmov tells their decimal places. `axis` counts from 1 here; -1 reads all that the controller can
 * have or, with LIBOPT_AXIS_LIMIT_8, those of the path, at most 8. `length` is the room at `overlaps` in
 * bytes, and all of it is written: RC_LENGTH when the values don't fit. */
typedef struct {
    int16_t reserved;
    int16_t axis; /* as it was asked for */
    int32_t data[96];
} Overlap5Axis;
KALEP_EXPORT int16_t KALEP_CALL cnc_rd5axovrlap(uint16_t handle, int16_t axis, int16_t length,
                                                Overlap5Axis* overlaps);

/* Both clear one of eight pulses, or all with -1, but number them differently: 1 to 8 of cnc_clr5dplsmov are
 * 4, 5, 3, 1, 2, 7, 8 and 6 of cnc_clr5axpls. 1 to 5 of cnc_clr5dplsmov are those of cnc_clr3dplsmov, too.
 * Only the controller knows which names of cnc_rd5dpulse belong to them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clr5dplsmov(uint16_t handle, int16_t which);
KALEP_EXPORT int16_t KALEP_CALL cnc_clr5axpls(uint16_t handle, int16_t which);

#endif
