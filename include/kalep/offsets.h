/*
 * Tool offsets, work zero offsets and the shift of the work coordinates.
 *
 * Everything here speaks of the handle's path (cnc_setpath).
 */
#ifndef KALEP_OFFSETS_H
#define KALEP_OFFSETS_H

#include <kalep/types.h>

/* ---- Input limits ------------------------------------------------------------------------------------- */

/* Between which values an offset may lie. */
typedef struct {
    int32_t first_limit;
    int32_t second_limit;
    int32_t attributes;
} OffsetLimitRecord;

typedef struct {
    double first_limit;
    double second_limit;
    int32_t decimals;
    int32_t attributes;
} OffsetLimit64Record;

/* ---- Tool offsets ------------------------------------------------------------------------------------- */

/* ---- Measured tool offsets, and further data of tools ------------------------------------------------- */

/* ---- Work zero offsets -------------------------------------------------------------------------------- */

/* ---- Work coordinate shift ---------------------------------------------------------------------------- */

/* ---- Measurement -------------------------------------------------------------------------------------- */

/* ---- Fixture offsets and dynamic offsets -------------------------------------------------------------- */

/* ---- JOG-MDI ------------------------------------------------------------------------------------------ */

#endif
