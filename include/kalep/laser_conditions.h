/*
 * What the laser of a path works by: tables of its unit.
 *
 *     PscdProcRecord cutting[10];
 *     int16_t count = 10;
 *     if (cnc_rdpscdproc(handle, 1, &count, cutting) == RC_OK)
 *         feed = cutting[0].feed / pow(10, cutting[0].feed_decimals);
 *
 * RC_NOT_AVAILABLE: the controller isn't one for lasers. RC_NO_OPTION: it lacks the option, or the path has
 * no such conditions. RC_CNC_CODE_9: the path has no laser unit (diagnosis 2548 is 0), or no power feedback
 * (bit 0 of parameter 29000 is 0).
 *
 * `count` is the records wanted or given. When a write fails, it becomes how many were surely written (the
 * controller may have taken more), and `error` of cnc_getdtailerr is the controller's reason.
 */
#ifndef KALEP_LASER_CONDITIONS_H
#define KALEP_LASER_CONDITIONS_H

#include <kalep/types.h>

/* ---- Processing conditions ---------------------------------------------------------------------------- */

/* Conditions are read and written from number `first` on. They have these numbers, or the second ones where
 * bit 2 of parameter 9980 is 1:
 *
 *     cutting         1 to 10      1 to 30
 *     piercing        101 to 103   101 to 110
 *     edge            201 to 205   201 to 220
 *     power control   901 to 910   901 to 910
 *
 * RC_NUMBER: there is no condition `first`. RC_LENGTH: there are not so many.
 *
 * Lengths, increments and feeds are in units of their last decimal place, in mm or inch as the path is. No
 * field tells which: save `unit` of the actual feed (cnc_rdaxisdata), and write back only while it is the
 * same. What doesn't fit is 0 with the decimals LASER_NOT_REPRESENTABLE: don't write that condition back.
 *
 * Where a record has short_length, too, that is the same length. Only the controller knows which of the two
 * counts: change both, and read the condition again after a write. The other fields are up to it, and
 * whether an int16_t has a sign: 40000 comes as -25536, and goes back so.
 *
 * `mask`, with `mask2`, tells which fields are valid, and on writing which ones to take. Only the controller
 * knows their bits: write a condition with the mask that it was read with. Where it asks for an extension
 * field that the laser unit lacks, nothing is written: RC_DATA, `error` is the record's place in the call,
 * from 0, and `detail` that of the bit, from 1. No other refusal sets `detail`. */
#define LASER_NOT_REPRESENTABLE 0xFF

/* Cutting. */
typedef struct {
    uint16_t mask;
    uint16_t reserved;
    int32_t feed;
    int16_t words[6];
    int16_t short_length; /* the length in 1/1000 mm or 1/10000 inch; 0 when it doesn't fit */
    uint16_t reserved2;
    int32_t increment;
    int16_t words2[3];
    uint16_t reserved3;
    int32_t length;
    uint8_t unit_byte; /* of the laser unit, in all its conditions */
    uint8_t feed_decimals, increment_decimals, length_decimals;
} PscdProcRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpscdproc(uint16_t handle, int16_t first, int16_t* count,
                                               PscdProcRecord* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpscdproc(uint16_t handle, int16_t first, int16_t* count,
                                               const PscdProcRecord* conditions);

/* The same with one word more. When there are not so many, these read or write those that there are, with
 * RC_OK: `count` becomes how many. */
typedef struct {
    uint32_t mask;
    int32_t feed;
    int16_t words[6];
    int16_t short_length;
    uint16_t reserved2;
    int32_t increment;
    int16_t words2[3];
    uint16_t reserved3;
    int32_t length;
    uint8_t unit_byte;
    uint8_t feed_decimals, increment_decimals, length_decimals;
    int16_t extension; /* mask bit 14 */
    uint16_t reserved4[9];
} PscdProc2Record;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpscdproc2(uint16_t handle, int16_t first, int16_t* count,
                                                PscdProc2Record* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpscdproc2(uint16_t handle, int16_t first, int16_t* count,
                                                const PscdProc2Record* conditions);

/* Piercing. */
typedef struct {
    uint16_t mask;
    int16_t words[7];
    int32_t value;
    int16_t words2[3];
    int16_t short_length; /* as above */
    int32_t length;
    uint8_t unit_byte;
    uint8_t length_decimals;
    int16_t extension; /* mask bit 14 */
} PscdPircRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpscdpirc(uint16_t handle, int16_t first, int16_t* count,
                                               PscdPircRecord* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpscdpirc(uint16_t handle, int16_t first, int16_t* count,
                                               const PscdPircRecord* conditions);

/* Edges. */
typedef struct {
    uint16_t mask;
    int16_t words[5];
    int32_t value;
    int32_t metric_length; /* in mm on all paths, 0 or more */
    int32_t lengths[2];
    int32_t feed;
    int16_t words2[2];
    uint8_t unit_byte;
    uint8_t metric_length_decimals, length_decimals[2], feed_decimals;
    uint8_t reserved;
    int16_t extension; /* mask bit 13 */
    uint32_t reserved2;
} PscdEdge2Record;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpscdedge2(uint16_t handle, int16_t first, int16_t* count,
                                                PscdEdge2Record* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpscdedge2(uint16_t handle, int16_t first, int16_t* count,
                                                const PscdEdge2Record* conditions);

/* Older forms, and conditions for slopes, that no controller has: RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpscdedge(uint16_t handle, int16_t first, int16_t* count,
                                               void* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpscdedge(uint16_t handle, int16_t first, int16_t* count,
                                               const void* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpscdslop(uint16_t handle, int16_t first, int16_t* count,
                                               void* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpscdslop(uint16_t handle, int16_t first, int16_t* count,
                                               const void* conditions);

/* ---- Power control ------------------------------------------------------------------------------------ */

/* On an inch path, the feeds of both records are in mm while bit 6 of parameter 15096 and bit 6 of 15454
 * are 1. Where bit 3 of 9980 and bit 7 of 16242 are both 0, that of 15454 must be 0 instead. Reads answer
 * RC_DATA while the controller locks its parameters (cnc_svr_protcancel). */

typedef struct {
    uint16_t mask;
    int16_t words[6];
    uint8_t feed_decimals;
    uint8_t reserved;
    int32_t feed;
    int16_t extension1[2]; /* mask bits 7 and 8 */
    int16_t extension2[2]; /* mask bits 9 and 10 */
    uint32_t reserved2;
} PscdPwrCtlRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlpscdpwrctl(uint16_t handle, int16_t first, int16_t* count,
                                                  PscdPwrCtlRecord* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlpscdpwrctl(uint16_t handle, int16_t first, int16_t* count,
                                                  const PscdPwrCtlRecord* conditions);

/* The same conditions in steps. Except for 901, `steps` and what follows it can be read wrong: compare all of
 * it with the controller's screen before you write any back. */
typedef struct {
    uint32_t mask, mask2;
    int32_t feed;
    int16_t words[3];
    int16_t steps[2][3];
    int16_t words2[6];
    int16_t steps2[3];
    uint8_t feed_decimals;
    uint8_t byte_steps[8][3];
    uint8_t reserved[3];
} PscdPwc4StepRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlpscdpwc4step(uint16_t handle, int16_t first, int16_t* count,
                                                    PscdPwc4StepRecord* conditions);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlpscdpwc4step(uint16_t handle, int16_t first, int16_t* count,
                                                    const PscdPwc4StepRecord* conditions);

/* ---- Power feedback ----------------------------------------------------------------------------------- */

/* A unit has 8 entries, from 0. Each has four tables: a word, one word for each of 10 columns, one for each
 * of 10 rows, and one for each row and column. */
typedef struct {
    int16_t first;                     /* the first entry */
    uint16_t tables;                   /* bit 0: the word, to bit 3: the last table. Reads clear the others */
    int16_t first_column, last_column; /* 0 to 9; all when the first one is -1 */
    int16_t first_row, last_row;       /* as the columns */
} LaserPpfbSelector;

typedef struct {
    uint16_t word;
    uint16_t word2; /* goes to the controller with each write; no read tells it */
    uint16_t columns[10];
    uint16_t rows[10];
    uint16_t cells[10][10]; /* by row and column */
} LaserPpfbRecord;

/* `count` entries from the first one on, a record for each. A read fills only what is selected. After
 * RC_NUMBER, `error` of cnc_getdtailerr is what was wrong: 1 the first entry, 2 the tables, 3 the first and 4
 * the last column, 5 the first and 6 the last row. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlppfbdt(uint16_t handle, LaserPpfbSelector* selector, int16_t* count,
                                              LaserPpfbRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlppfbdt(uint16_t handle, const LaserPpfbSelector* selector,
                                              int16_t* count, const LaserPpfbRecord* records);

#endif
