/*
 * Macro variables: custom macros, P-code macros and real-time macros.
 *
 * Everything here speaks of the handle's path (cnc_setpath), but paths can share common variables: a write
 * then changes them for all. Common variables have no unit: a program takes a length as one in its own unit.
 *
 * `count` is the room or the values given, then those that were read or written: fewer, with RC_OK, where a
 * block of variables ends, as with #499. RC_NUMBER for one that the path doesn't have; others can follow
 * behind it (cnc_rdmacroinfo).
 */
#ifndef KALEP_MACROS_H
#define KALEP_MACROS_H

#include <kalep/types.h>

/* ---- Custom macro variables --------------------------------------------------------------------------- */

/* The variable is value / 10^decimals: 12 is {120000000, 7}. Round it to get an integer, or 12 can become 11.
 * {0, -1} is an empty variable. With a macro type other than 0 (cnc_setmactype, cnc_setpmactype), the
 * variable is value / 2^decimals. Reads keep nine digits, and writes of more are RC_DATA. To save and restore
 * variables, use cnc_rdmacror2 and cnc_wrmacror2, which keep all. */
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

/* One variable. `length` is 10. Write local variables (below #100) with cnc_wrmacror2: only machines of type
 * W (cnc_sysinfo) take them here. Where bit 3 of parameter 24306 is 1, cnc_wrmacror2 refuses #1 to #33, and
 * these can read as empty, whatever they hold. From #32768 on, use cnc_rdmacror2 and cnc_wrmacror2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacro(uint16_t handle, int16_t number, int16_t length,
                                            MacroRecord* macro);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmacro(uint16_t handle, int16_t number, int16_t length, int32_t value,
                                            int16_t decimals);

/* Several variables. `length` is 8, and 8 for each of them. A range ends with #99, #499 or #999, and where
 * the path has no more variables: after a read `last` tells, after a write nothing does. From #1000 on, all
 * but common variables (cnc_rdmacroinfo) are read and written one by one, else RC_NUMBER. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacror(uint16_t handle, int16_t first, int16_t last, int16_t length,
                                             MacroRangeRecord* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmacror(uint16_t handle, int16_t length, const MacroRangeRecord* range);

/* The same for background editing. Whether a write reaches the running program is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacro_bg(uint16_t handle, int16_t number, int16_t length,
                                               MacroRecord* macro);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmacro_bg(uint16_t handle, int16_t number, int16_t length, int32_t value,
                                               int16_t decimals);

/* ---- Custom macro variables as doubles ---------------------------------------------------------------- */

/* An empty variable is not a number: all of its bits are 1, or all but the lowest one. C's NAN has other
 * bits: don't write it. From #1000 on, the rule of cnc_rdmacror holds, too, unless bit 4 of parameter 11369
 * is 1. Variables of another path have its number * 10,000,000 added. A write that fails doesn't tell
 * how many it has written: write all of them again. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacror2(uint16_t handle, uint32_t start, uint32_t* count,
                                              double* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmacror2(uint16_t handle, uint32_t start, uint32_t* count,
                                              const double* values);

/* With their names, which end with a NUL when they are shorter than their field. cnc_rdmacror3 can leave out
 * names from #550 on: begin another call there. Where bits 1 and 2 of parameter 9847 are both 0, it tells
 * only those of #500 to #549, to a call that begins there, and cnc_rdmacror4 none. */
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

/* Only #500 to #549, else RC_NUMBER. RC_NO_OPTION where names are longer: use cnc_rdmacror3 there. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacror2_name(uint16_t handle, uint32_t start, uint32_t* count,
                                                   MacroShortNameRecord* macros);

/* The number of a variable by its name; RC_DATA when none has it. Names of system variables begin with "_":
 * for them, `index` goes to the controller, too. `attribute` is 0xFFFF for all others. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacronum(uint16_t handle, const char* name, uint32_t index,
                                               uint32_t* number, uint16_t* attribute);

/* ---- What custom macros there are --------------------------------------------------------------------- */

/* `commons` tells which common variables there are, by its remainder and its quotient:
 *
 *   % 6                                         / 6
 *   0   #100-149, #500-549                      0   no others
 *   1   #100-199, #500-999                      1   #4800-4819, #4900-4904
 *   2   #100-149, #200-499, #500-549            2   #4800-4869, #4900-4954
 *   3   #100-499, #500-999                      3   #184000-186119
 *   4   as 1, and #98000-98499                  4   those of 2 and 3
 *   5   as 3, and #98000-98499
 *
 * The quotient is always 0 with bit 7 of parameter 6022. Some models tell 3 as 2, but 9 as 9. Machines of
 * type W (cnc_sysinfo) tell all above 4 as 4 less: 10 as 6, and 5 as 1, so that 1 to 4 have two meanings. */
typedef struct {
    uint16_t locals; /* how many */
    uint16_t commons;
} MacroInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacroinfo(uint16_t handle, MacroInfoRecord* info);

/* The level of calls that runs, and the local variables #1 to #33 of a level from 0 to 10, as doubles like
 * those above. For a level above 0, cnc_rdmacrolcval wants 11 - level: compare the variables with the
 * controller's screen before you rely on it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacrolclevel(uint16_t handle, uint16_t* level);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmacrolcval(uint16_t handle, uint16_t level, int16_t first, int16_t last,
                                                 double* values);

/* ---- P-code macro variables --------------------------------------------------------------------------- */

/* Variables from #1000 to #9999 and from #100000 to #199999 have to be read and written one by one.
 * RC_NO_OPTION: the path has no such macros. */

/* Of the lowest kind of P-code macros (0 to 2) that the path has. Integers and word variables (see
 * cnc_rdpmacroinfo2) are whole numbers whatever the macro type. A word variable takes the lower 16 bits of
 * `value` and ignores `decimals`. Local variables (below #100) can't be written here. */
typedef struct {
    int32_t number;
    int32_t reserved;
    int32_t value;
    int16_t decimals;
} PmacroRecord;

typedef struct {
    int32_t first; /* number */
    int32_t reserved;
    int32_t last;
    MacroEntry values[5]; /* or as many as there are */
} PmacroRangeRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdpmacro(uint16_t handle, int32_t number, PmacroRecord* macro);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpmacro(uint16_t handle, int32_t number, int32_t value,
                                             int16_t decimals);

/* `length` is the size of the record in bytes: 12, and 8 for each variable. A range ends with #99, #499,
 * #999, #19999 or #99999, and where the path has no more variables: after a read `last` tells, after a write
 * nothing does. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpmacror(uint16_t handle, int32_t first, int32_t last, uint16_t length,
                                              PmacroRangeRecord* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpmacror(uint16_t handle, uint16_t length,
                                              const PmacroRangeRecord* range);

/* As doubles, of any kind of P-code macros: 0, 1 or 2. Empty variables are as for cnc_rdmacror2. Local ones
 * can be written here, unless bit 3 of parameter 24306 is 1. When the controller refuses a value, `count`
 * tells how many it has taken. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpmacror2(uint16_t handle, uint32_t start, uint32_t* count,
                                               uint16_t kind, double* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpmacror2(uint16_t handle, uint32_t start, uint32_t* count,
                                               uint16_t kind, const double* values);

/* The copies of #10000 to #29999 and #90000 to #97999 for the background. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpmacror_bg(uint16_t handle, uint32_t start, uint32_t* count,
                                                 double* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpmacror_bg(uint16_t handle, uint32_t start, uint32_t* count,
                                                 const double* values);

/* How many variables there are from #10000 and from #20000 on, and how many word variables. Their types: 0
 * doubles, 1 integers, 2 word variables. The first word variable is #200000, and also #2000000 (2 million);
 * where type_20000 is 2, it is #20000, too. */
typedef struct {
    uint16_t from_10000;
    uint16_t from_20000; /* half of the count, the lower, with type 2 the upper: cnc_rdpmacroinfo2 has all */
    uint16_t type_20000;
} PmacroInfoRecord;

typedef struct {
    uint32_t from_10000, from_20000, words;
    uint16_t type_10000, type_20000, type_words;
} PmacroInfo2Record;

typedef struct {
    uint16_t from_10000;
    uint16_t reserved;
    uint32_t from_20000;
    uint16_t type_10000, type_20000;
} PmacroInfo3Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdpmacroinfo(uint16_t handle, PmacroInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpmacroinfo2(uint16_t handle, PmacroInfo2Record* info); /* 18 bytes */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpmacroinfo3(uint16_t handle, PmacroInfo3Record* info);

/* Which kinds of P-code macros the path has; each 0 or 1. */
typedef struct {
    uint16_t kind2, kind1, kind0;
} PmacroValFlagRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdpmacvalflag(uint16_t handle, PmacroValFlagRecord* kinds);

/* ---- Real-time macro variables ------------------------------------------------------------------------ */

/* Two sets, each numbered from 0 on. The first function of a set tells its count n; whether there is a number
 * n, too, is up to the controller. RC_NO_OPTION where the path has no real-time macros. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getrtmrvars(uint16_t handle, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrtmrvars(uint16_t handle, uint32_t start, uint32_t* count,
                                               double* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrtmrvars(uint16_t handle, uint32_t start, uint32_t* count,
                                               const double* values);

KALEP_EXPORT int16_t KALEP_CALL cnc_getrtmrvar(uint16_t handle, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrtmrvar(uint16_t handle, uint32_t start, uint32_t* count,
                                              double* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrtmrvar(uint16_t handle, uint32_t start, uint32_t* count,
                                              const double* values);

/* ---- PMC addresses that real-time macros may write ---------------------------------------------------- */

/* `area` is the controller's number for an area of the PMC, perhaps another one than in pmc_signals.h. How it
 * counts addresses, and what `type`, flags and `value` mean, is up to it, too. RC_NO_OPTION as above. */
typedef struct {
    uint16_t area;
    uint16_t reserved;
    uint32_t values[3];
} RtmIoInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_getrtmioinfo(uint16_t handle, int16_t type, RtmIoInfoRecord* areas,
                                                 uint32_t* count);

/* Addresses from `first` on, with a byte of flags for each. */
typedef struct {
    int16_t area;
    int16_t reserved;
    uint32_t first;
} RtmIoRangeRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdrtmiowrenbl(uint16_t handle, const RtmIoRangeRecord* range,
                                                  uint32_t* count, uint8_t* flags);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrtmiowrenbl(uint16_t handle, const RtmIoRangeRecord* range,
                                                  uint32_t* count, const uint8_t* flags);

/* One bit. A write sends `value`, and `flag` becomes the controller's answer. */
typedef struct {
    uint32_t area, address, bit;
} RtmIoBitRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdrtmiowrenblbit(uint16_t handle, const RtmIoBitRecord* bit,
                                                     uint8_t* flag);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrtmiowrenblbit(uint16_t handle, const RtmIoBitRecord* bit,
                                                     uint8_t* flag, uint32_t value);

/* The table as ranges of addresses, from its entry `start` on. Whether the first entry is 0 or 1 is up to the
 * controller. */
typedef struct {
    uint16_t area;
    uint16_t reserved[3];
    uint32_t first, last;
} RtmIoEnableRangeRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_getrtmiorngnum(uint16_t handle, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrtmiowrenblrng(uint16_t handle, RtmIoEnableRangeRecord* ranges,
                                                     uint32_t start, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrrtmiowrenblrng(uint16_t handle, const RtmIoEnableRangeRecord* ranges,
                                                     uint32_t start, uint32_t* count);

#endif
