/*
 * What the laser of a path works by: tables of its unit.
 *
 * RC_NOT_AVAILABLE: the controller isn't one for lasers. RC_CNC_CODE_9: the path has no laser unit, or not
 * these tables.
 */
#ifndef KALEP_LASER_CONDITIONS_H
#define KALEP_LASER_CONDITIONS_H

#include <kalep/types.h>

/* ---- Power feedback ----------------------------------------------------------------------------------- */

/* A unit has 8 entries, from 0. Each has four tables: a word, one word for each of 10 columns, one for each
 * of 10 rows, and one for each row and column. */
typedef struct {
    int16_t first;                     /* the first entry */
    uint16_t tables;                   /* bit 0: the word, to bit 3: the last table */
    int16_t first_column, last_column; /* 0 to 9; all when the first one is -1 */
    int16_t first_row, last_row;
} LaserPpfbSelector;

typedef struct {
    uint16_t word;
    uint16_t word2; /* only written */
    uint16_t columns[10];
    uint16_t rows[10];
    uint16_t cells[10][10]; /* by row and column */
} LaserPpfbRecord;

/* `count` entries from the first one on, a record for each; `count` becomes how many were read or written.
 * Only what is selected is read into the records, and bits without a table are cleared in `tables`. RC_NUMBER
 * leaves what is wrong as the detail error (cnc_getdtailerr): 1 the first entry, 2 the tables, 3 the first
 * and 4 the last column, 5 the first and 6 the last row. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlppfbdt(uint16_t handle, LaserPpfbSelector* selector, int16_t* count,
                                              LaserPpfbRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlppfbdt(uint16_t handle, const LaserPpfbSelector* selector,
                                              int16_t* count, const LaserPpfbRecord* records);

#endif
