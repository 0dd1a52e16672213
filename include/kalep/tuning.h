/*
 * Tuning of cutting conditions (cnc_rct_...) and fine surface setting (cnc_fss_...) of a path. What the
 * items, groups, patterns, kinds and other numbers mean is up to the controller.
 *
 *     RctItem item = {0};
 *     item.number = 12;
 *     item.unit = 255;
 *     if (cnc_rct_rdItem(handle, 1, &item) == RC_OK && item.units[0].flag && item.type == 2)
 *         value = item.units[0].values.words[0];
 *
 * Both have items, with one or more values for each of up to 6 units. `num` is the number of records given;
 * RC_LENGTH or RC_DATA when they are too many. Where it is a pointer, it becomes how many the controller
 * answered. What the controller leaves out stays as it was: clear records before you read.
 */
#ifndef KALEP_TUNING_H
#define KALEP_TUNING_H

#include <kalep/types.h>

/* The type of an item tells which one holds its values. How many there are, only the controller knows. */
typedef union {
    uint8_t bytes[768];      /* 0 and 1 */
    uint16_t words[384];     /* 2 */
    uint32_t two_words[192]; /* 3 */
    uint32_t pairs[96][2];   /* 4 */
} TuningValues;

/* ---- Cutting conditions: items ------------------------------------------------------------------------ */

typedef struct {
    uint8_t flag; /* 0: the unit has no values */
    uint8_t reserved[3];
    uint32_t word;
    TuningValues values;
} RctUnit;
typedef struct {
    uint16_t number; /* wanted */
    uint8_t type;
    uint8_t option; /* wanted */
    uint8_t unit;   /* wanted: 0 to 5, or 255 for all */
    uint8_t reserved;
    uint16_t word;
    RctUnit units[6]; /* by their numbers, also when only one is wanted */
} RctItem;

/* Up to 165 items. RC_DATA when the controller also sent something else, or more than an item can hold.
 * Nothing tells at which item: read them one at a time then. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rct_rdItem(uint16_t handle, uint16_t num, RctItem* items);

/* Writes the first value of one unit of each item, in the field of its type, up to the first item that is
 * refused. Here `unit` is 0 to 5, else RC_DATA. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rct_wrItem(uint16_t handle, uint16_t num, const RctItem* items);

/* ---- Cutting conditions: categories, groups and patterns ---------------------------------------------- */
/* When the controller leaves an answer out, those behind it move up, and no field tells: ask one by one. */

/* The values of up to 12 keys. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rct_rdCtgInfo(uint16_t handle, uint16_t num, const uint16_t* keys,
                                                  uint16_t* values);

/* The names of up to 10 groups, whose numbers stand in the records. Of each field, only the first character
 * comes. */
typedef struct {
    uint16_t number;
    uint8_t byte;
    uint8_t reserved;
    char fields[4][16];
} RctGroupName;
KALEP_EXPORT int16_t KALEP_CALL cnc_rct_rdGrpName(uint16_t handle, uint16_t num, RctGroupName* groups);

/* What is selected for up to 10 keys. */
typedef struct {
    uint16_t key; /* wanted */
    uint16_t selection;
} RctPatternSelect;
KALEP_EXPORT int16_t KALEP_CALL cnc_rct_rdPtnSlct(uint16_t handle, uint16_t num, RctPatternSelect* selects);
KALEP_EXPORT int16_t KALEP_CALL cnc_rct_wrPtnSlct(uint16_t handle, uint16_t num,
                                                  const RctPatternSelect* selects);

/* The path's selected pattern: two numbers, no name. */
#pragma pack(push, 1)
typedef struct {
    uint32_t pattern;
    uint16_t value;
} RctSelectedPattern;
#pragma pack(pop)
KALEP_EXPORT int16_t KALEP_CALL cnc_rct_rdslctptnname(uint16_t handle, RctSelectedPattern* pattern);

/* ---- Fine surfaces: items ----------------------------------------------------------------------------- */

/* One unit of an item. */
typedef struct {
    uint32_t words[96]; /* one beside each value */
    uint32_t item_word;
    uint8_t type;
    uint8_t reserved[7];
    uint8_t flag; /* 0: the unit has no values */
    uint8_t reserved2[95];
    TuningValues values;
} FssItem;

/* Up to 494 items by their numbers. `a`, -128 to 127, and `b` are up to the controller. Make room for 6 units
 * an item. They follow each other, also those without values, and nothing tells where the next item begins:
 * if you don't know how many units each has, read one at a time. RC_DATA as for cnc_rct_rdItem. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_rditem(uint16_t handle, uint16_t num, const uint16_t* items,
                                               int16_t a, int16_t b, FssItem* records);

/* Writes the first value of up to 82 items, in the field of its type. Each item has one record here, but
 * can have several after a read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_writem(uint16_t handle, uint16_t num, const uint16_t* items,
                                               int16_t a, int16_t b, const FssItem* records);

/* ---- Fine surfaces: patterns -------------------------------------------------------------------------- */

typedef struct {
    uint16_t selector; /* set it before a write: no read tells it */
    uint16_t a;
    uint16_t b; /* can't be written */
    int16_t c;
    int8_t d;
    uint8_t reserved;
} FssPatternInfo;
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_rdptninfo(uint16_t handle, FssPatternInfo* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_wrptninfo(uint16_t handle, const FssPatternInfo* info);

/* Patterns of the kinds 100 to 110 have a name. A write takes the number, the kind and the name, and changes
 * `entry`. 38 patterns always fit into a call. */
typedef struct {
    int16_t number; /* wanted */
    uint8_t entry;  /* 0: the rest is not filled, so don't write it back */
    int8_t kind;
    uint8_t reserved[4];
    char name[24]; /* a full one has no terminator; clear the rest of a shorter one */
} FssPatternName;
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_rdptnname(uint16_t handle, uint16_t* num, FssPatternName* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_wrptnname(uint16_t handle, uint16_t* num, FssPatternName* names);

/* The adjustment of a pattern, from 1 on: three numbers to read, one to write. Whether that is a new value or
 * a difference, only the controller knows: don't repeat a write that may have been carried out. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_rdptnadjst(uint16_t handle, uint16_t pattern, uint16_t* first,
                                                   uint16_t* second, uint16_t* third);
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_wrptnadjst(uint16_t handle, uint16_t pattern, const int16_t* value);

/* The selected pattern, and how to select one. RC_CNC_CODE_9 when none is. */
typedef struct {
    uint16_t number;
    int8_t kind;
    uint8_t reserved[5];
    char name[24];
} FssSelectedPattern;
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_rdslctptnname(uint16_t handle, FssSelectedPattern* pattern);
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_wrptnslct(uint16_t handle, int16_t pattern);

/* ---- Fine surfaces: the tuning monitor ---------------------------------------------------------------- */

typedef struct {
    int16_t key; /* wanted */
    uint16_t value;
    uint8_t flag; /* 0: there is no value */
    uint8_t reserved[3];
} FssTuneMonitor;
KALEP_EXPORT int16_t KALEP_CALL cnc_fss_rdtunemoni(uint16_t handle, uint16_t* num, FssTuneMonitor* monitors);

#endif
