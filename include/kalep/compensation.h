/*
 * Compensation of the machine's errors: pitch errors of its axes, and errors over its working volume. The
 * units of the values are up to the controller.
 */
#ifndef KALEP_COMPENSATION_H
#define KALEP_COMPENSATION_H

#include <kalep/types.h>

/* ---- Pitch errors ------------------------------------------------------------------------------------- */

/* Corrections along the axes, a value for each compensation point. The points have numbers, in up to eight
 * ranges (cnc_rdpitchblkinfo), and are the same for all paths. Which points an axis uses is up to the
 * controller. A read or write ends where its range ends, with RC_OK: `last` or `count` tells, but after
 * cnc_wrpitchr nothing does.
 *
 * Use cnc_rdpitchr2 and cnc_wrpitchr2: controllers with high resolution have 16 bits for each value, and
 * answer RC_NO_OPTION to cnc_rdpitchr and cnc_wrpitchr. */
typedef struct {
    int16_t first; /* point */
    int16_t reserved;
    int16_t last;
    int8_t values[1]; /* and the others, right behind it */
} PitchRecord;

/* `length` is the size of the record in bytes: 6, and one for each point. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpitchr(uint16_t handle, int16_t first, int16_t last, int16_t length,
                                             PitchRecord* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpitchr(uint16_t handle, int16_t length, const PitchRecord* range);

/* `count` is the values wanted or given, then those that were read or written. Without high resolution,
 * RC_DATA when a value needs more than 8 bits: those before it are written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpitchr2(uint16_t handle, int16_t first, uint16_t* count,
                                              int16_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpitchr2(uint16_t handle, int16_t first, uint16_t* count,
                                              const int16_t* values);

/* How many points the first range has, and which ranges there are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpitchinfo(uint16_t handle, uint16_t* points);

typedef struct {
    uint16_t count;
    uint16_t reserved;
    struct {
        uint32_t first, last;
        uint16_t attribute; /* up to the controller */
        uint16_t reserved;
    } ranges[8];
} PitchBlockInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdpitchblkinfo(uint16_t handle, PitchBlockInfoRecord* info);

/* Separate values with 32 bits each, where the controller has that option (bit 1 of parameter 9872). `count`
 * as for cnc_rdpitchr2. `info` is a word of the controller about them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdhipitchr(uint16_t handle, int32_t first, uint32_t* count,
                                               uint32_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrhipitchr(uint16_t handle, int32_t first, int32_t* count,
                                               const uint32_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdhipitchinfo(uint16_t handle, uint32_t* info);

/* ---- Volumetric compensation -------------------------------------------------------------------------- */

/* Corrections over the working volume: points from 1 to 15625 with three components each, for the linear
 * axes. A range goes from a component of a point to one of another, and has at most 78 values. values[0] is
 * the first of them. RC_DATA for a range that can't be; `error` of cnc_getdtailerr tells the wrong field,
 * from 1 on, and 7 for the values. Writes go point by point: when one fails, those before it are written. */
typedef struct {
    int32_t start_point;
    int32_t start_component; /* 1 to 3 */
    int32_t end_point;
    int32_t end_component;
    int32_t count; /* of values; cnc_rdvolc tells how many it has read */
    uint8_t mode;  /* 1: the end is given, 0: the count, and the end is filled in */
} VolcRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdvolc(uint16_t handle, VolcRecord* range, int32_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrvolc(uint16_t handle, VolcRecord* range, const int32_t* values);

/* For rotary axes, points from 1 to 7812 with six values each. Point n lies where the linear points
 * 2n - 1 and 2n lie: writing one kind overwrites the other. `count` is the points wanted or given, at most
 * 13, or 80 with cnc_wrrotvolc2, which sends them all at once. Writes leave `count` as it is. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrotvolc(uint16_t handle, int32_t start, uint32_t* count,
                                              int32_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrotvolc(uint16_t handle, int32_t start, uint32_t* count,
                                              const int32_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrotvolc2(uint16_t handle, int32_t start, uint32_t* count,
                                               const int32_t* values);

/* The corrections that are in effect now. Make room for five, though only three are written unless bit 7 of
 * parameter 10796 is 1 and also bit 4 of 9991 or bit 7 of 9827. RC_SYSTEM where the controller has none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdvolccomp(uint16_t handle, int32_t* amounts);

/* The controller sends the compensation data to a device that it chooses, or loads them from there. Whether
 * that is over when the call returns is up to it. While another transfer is open (programs.h), the call waits
 * or answers RC_BUSY. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dvpunchvolc(uint16_t handle, uint32_t reserved);
KALEP_EXPORT int16_t KALEP_CALL cnc_dvreadvolc(uint16_t handle, uint32_t reserved);

#endif
