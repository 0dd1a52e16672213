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

/* Offsets count from 1. `type` tells which of an offset's values are meant. Types from 0 on stand for one
 * value each, negative types for several that are exchanged side by side. Values are whole numbers in units
 * of the path's last decimal place; those that the path does not have read 0. */
typedef struct {
    int16_t first; /* number */
    int16_t type;
    int16_t last;
    int16_t reserved;
    union {
        int32_t two_words[9];
        int16_t words[9]; /* instead, for the types 0 and 20 on lathes and 9 on mills */
    } values;             /* or as many as there are */
} ToolOffsetRangeRecord;

/* `length` is the size of the record in bytes: 8, and what the values take. Reading ends with the last offset
 * that the path has: range->last tells. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofsr(uint16_t handle, int16_t first, int16_t type, int16_t last,
                                            int16_t length, ToolOffsetRangeRecord* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtofsr(uint16_t handle, int16_t length,
                                            const ToolOffsetRangeRecord* range);

/* The copy for the background. Of the types with several values it has -1, -2 and -100 on lathes and -2 to -6
 * on mills; type 20 has two_words. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofsr_bg(uint16_t handle, int16_t first, int16_t type, int16_t last,
                                               int16_t length, ToolOffsetRangeRecord* range);

typedef struct {
    int16_t number;
    int16_t type;
    int32_t value;
} ToolOffsetRecord;

/* One value. `length` is 8. The types are others than above: here, and for the limits of an offset, they have
 * the numbers of older controllers. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofs(uint16_t handle, int16_t number, int16_t type, int16_t length,
                                           ToolOffsetRecord* offset);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofs_bg(uint16_t handle, int16_t number, int16_t type, int16_t length,
                                              ToolOffsetRecord* offset);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtofs(uint16_t handle, int16_t number, int16_t type, int16_t length,
                                           int32_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_tofs_rnge(uint16_t handle, int16_t number, int16_t type,
                                              OffsetLimitRecord* limits);

/* Clears the values of a type, as cnc_rdtofsr knows it, in all offsets. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clrtofs(uint16_t handle, int16_t type);

/* Which offsets the path has. */
typedef struct {
    int16_t offset_type;
    int16_t offset_count;
} ToolOffsetInfoRecord;

typedef struct {
    int16_t offset_type;
    int16_t offset_count;
    uint16_t feature_bits;
} ToolOffsetInfo2Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofsinfo(uint16_t handle, ToolOffsetInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofsinfo2(uint16_t handle, ToolOffsetInfo2Record* info);

/* For measuring tools. */
typedef struct {
    int32_t values[5];
} ToolMeasureInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlmsinfo(uint16_t handle, ToolMeasureInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofsenbl(uint16_t handle, uint8_t* enabled);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtofsms(uint16_t handle, int32_t value1, int32_t value2);

/* ---- Measured tool offsets, and further data of tools ------------------------------------------------- */

/* ---- Work zero offsets -------------------------------------------------------------------------------- */

/* ---- Work coordinate shift ---------------------------------------------------------------------------- */

/* ---- Measurement -------------------------------------------------------------------------------------- */

/* ---- Fixture offsets and dynamic offsets -------------------------------------------------------------- */

/* ---- JOG-MDI ------------------------------------------------------------------------------------------ */

#endif
