/*
 * Servo drives and spindles.
 */
#ifndef KALEP_SERVO_H
#define KALEP_SERVO_H

#include <kalep/types.h>

/* ---- Transfer of servo data --------------------------------------------------------------------------- */

/* Servo data travel in segments: a start, which names them by their number, any number of segments, and an
 * end. `size` is the bytes wanted or offered, then those that were moved; it stays as it was on any result
 * but RC_OK. RC_NOT_READY: nothing can be moved yet, call again. RC_NOT_AVAILABLE: no such transfer is open.
 */
enum {
    SVDT_FAILED = 0,
    SVDT_READ = 1,
    SVDT_WRITTEN = 2,
    SVDT_END_OF_DATA = 3,   /* nothing follows what was read now */
    SVDT_ENDED_EARLIER = 4, /* the controller takes no more */
};

KALEP_EXPORT int16_t KALEP_CALL cnc_svdtstartrd(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtrddata(uint16_t handle, uint16_t* status, int32_t* size,
                                               void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtendrd(uint16_t handle);

/* A write is ended by two calls: the first one answers RC_BUSY, the second what became of the data. */
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtstartwr(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtwrdata(uint16_t handle, uint16_t* status, int32_t* size,
                                               const void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtendwr(uint16_t handle);

/* Has the controller stop what it does for a transfer. */
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtstopexec(uint16_t handle);

#endif
