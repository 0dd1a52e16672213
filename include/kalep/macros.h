/*
 * Macro variables: custom macros, P-code macros and real-time macros.
 *
 * Everything here speaks of the handle's path (cnc_setpath). `count` is the room or the values given, then
 * those that were read or written.
 */
#ifndef KALEP_MACROS_H
#define KALEP_MACROS_H

#include <kalep/types.h>

/* ---- Custom macro variables --------------------------------------------------------------------------- */

/* value * 10^-decimals; {0, -1} is an empty variable. With a macro type other than 0 (cnc_setmactype,
 * cnc_setpmactype) it is value * 2^-decimals. */
typedef struct {
    int32_t value;
    int16_t decimals;
    int16_t reserved;
} MacroEntry;

typedef struct {
    int16_t number;
    int16_t reserved;
    int32_t value;
    int16_t decimals;
} MacroRecord;

typedef struct {
    int16_t first; /* number */
    int16_t reserved;
    int16_t last;
    int16_t reserved2;
    MacroEntry values[5]; /* or as many as there are */
} MacroRangeRecord;

/* `length` is 10. The local variables (below #100) can't be written on most machines. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacro(uint16_t handle, int16_t number, int16_t length,
                                            MacroRecord* macro);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmacro(uint16_t handle, int16_t number, int16_t length, int32_t value,
                                            int16_t decimals);

/* `length` is the size of the record, at least 6 bytes and 8 for each variable. A range ends with its
 * hundreds
 * (#1 to #99, #100 to #499, #500 to #999) or where the path has no more variables: `last` tells. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacror(uint16_t handle, int16_t first, int16_t last, int16_t length,
                                             MacroRangeRecord* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmacror(uint16_t handle, int16_t length, const MacroRangeRecord* range);

/* The same for what runs in the background. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacro_bg(uint16_t handle, int16_t number, int16_t length,
                                               MacroRecord* macro);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmacro_bg(uint16_t handle, int16_t number, int16_t length, int32_t value,
                                               int16_t decimals);

/* ---- Custom macro variables as doubles ---------------------------------------------------------------- */

/* An empty variable is not a number. Variables of another path have its number * 10,000,000 added. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacror2(uint16_t handle, uint32_t start, uint32_t* count,
                                              double* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmacror2(uint16_t handle, uint32_t start, uint32_t* count,
                                              const double* values);

/* With their names, which end with a NUL when they are shorter than their field. */
typedef struct {
    double value;
    char name[32];
} MacroName32Record;

typedef struct {
    double value;
    char name[64];
} MacroName64Record;

typedef struct {
    double value;
    char name[10];
    char reserved[6];
} MacroShortNameRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacror3(uint16_t handle, uint32_t start, uint32_t* count,
                                              MacroName32Record* macros);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacror4(uint16_t handle, uint32_t start, uint32_t* count,
                                              MacroName64Record* macros);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacror2_name(uint16_t handle, uint32_t start, uint32_t* count,
                                                   MacroShortNameRecord* macros); /* #500 to #549 */

/* The number of a variable by its name. Names of system variables begin with "_"; `index` counts those that
 * have the same name. `attribute` is 0xFFFF for all others. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacronum(uint16_t handle, const char* name, uint32_t index,
                                               uint32_t* number, uint16_t* attribute);

/* ---- What custom macros there are --------------------------------------------------------------------- */

typedef struct {
    uint16_t locals;
    uint16_t commons; /* a code: which common variables there are */
} MacroInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacroinfo(uint16_t handle, MacroInfoRecord* info);

/* The level of calls that runs, and the local variables #1 to #33 of a level from 0 to 10. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacrolclevel(uint16_t handle, uint16_t* level);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacrolcval(uint16_t handle, uint16_t level, int16_t first, int16_t last,
                                                 double* values);

#endif
