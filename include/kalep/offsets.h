/*
 * Tool offsets, work zero offsets and the shift of the work coordinates.
 *
 * Everything here speaks of the handle's path (cnc_setpath), but paths can share tool offsets: then a write
 * changes them for the other paths, too.
 *
 * `axis` is the number of an axis in the path, from 1, or -1 for all. `length` is that of the record in
 * bytes: RC_LENGTH when the values don't fit. They travel in pieces: those before a failure have been read or
 * written. Whether a write is refused while a program runs, or takes effect at once, is up to the controller.
 *
 * Values are whole numbers in units of their last decimal place: 1.5 is 1500 with three places. Round what
 * you calculate: 1.001 * 1000 can be cut to 1000. The unit, mm, inches or degrees, is the `unit` of absolute
 * positions (cnc_rdaxisdata). A program can change unit and places at any moment: ask each time, and save the
 * unit with the values. Written back in inches, 25.400 mm would become 2.5400. Reads don't halve or double
 * values as they do positions (positions.h). Whether a write does so is up to the controller.
 *
 * Tool offsets can be written back as they were read: cnc_getfigure (axes.h) with type 1 tells their places.
 *
 * Work offsets and shifts: read them by the functions that have a 64 in their names, and round. There,
 * `decimals` are the places that every write expects. Other reads can leave out the last place: 1.5 mm,
 * written back, would become 0.15. In inches, they can be one unit too small. cnc_getfigure with type 0 tells
 * the places of such reads or, while library option 11 is 1, of writes and of reads for background editing.
 */
#ifndef KALEP_OFFSETS_H
#define KALEP_OFFSETS_H

#include <kalep/types.h>

/* A value with decimal places of its own. Not every controller takes it in a write: RC_NO_OPTION. */
typedef struct {
    double value;     /* 1.5 is 1500 with 3 decimals; can have a fraction */
    int32_t decimals; /* of `value`; -1 in a write: as many as the axis has */
    int32_t reserved;
} AxisOffset64;

/* ---- Input limits ------------------------------------------------------------------------------------- */

/* Between which values an offset may lie. Which of them is the lower one, how many decimal places each has,
 * and what the attributes mean, is up to the controller. The longer record tells the places of one limit, not
 * of the other, and not every controller has it: RC_NO_OPTION. */
typedef struct {
    int32_t first_limit;
    int32_t second_limit;
    int32_t attributes;
} OffsetLimitRecord;

typedef struct {
    double first_limit;
    double second_limit;
    int32_t decimals; /* of first_limit; from cnc_wksft_rnge64, of second_limit */
    int32_t attributes;
} OffsetLimit64Record;

/* ---- Tool offsets ------------------------------------------------------------------------------------- */

/* Tool offsets count from 1, and each has several values: `type` tells which are meant. Which is a length, a
 * radius or a wear, only the controller's own screen shows: compare its values with those that you read.
 * Don't guess: a wrong one breaks tools. Types from 0 on stand for one value each, negative types for several
 * that are exchanged side by side. Which types a path has depends on its offset_type (RC_ATTRIBUTE for
 * others), and on feature_bits: with 0x01, a path has the offsets of a lathe, else those of a mill. In
 * other sections, lathes are the paths whose `path_kind` is 2 (cnc_sysinfo_ex).
 *
 *            offset_type   types
 *   mills    0             0                      -1: 0            -4: 9, 0
 *            1             0, 1                   -2: 0, 1         -5: 9, 0, 1
 *            2             0 to 3                 -3: 0 to 3       -6: 9, 0 to 3
 *   lathes   0             0 to 4, 12, 14         -1: 0 to 4       -12: 12, none     -14: 14, none
 *            1, 10         0 to 8, 12 to 15       -2: 0 to 8       -13: 12, 13       -15: 14, 15
 *
 * These types are there only with their bit, also where the table has them. Values that are missing among
 * several read 0 and are not written.
 *
 *   0x02   2 and 6 of lathes
 *   0x10   0, 4 and 8 of lathes; 9 of mills
 *   0x20   100 to 102 of lathes (101 needs 0x02, too)        -100: 100 to 102
 *   0x40   10, 11 (of mills only with offset_type 2)         -10: 10, 11
 *
 * Other bits name no types.
 *
 * Lathes can have second copies of 0 to 8 and 100 to 102, which are 20 to 28 and 120 to 122, and together
 * -21, -22 and -120. Reads answer RC_NO_OPTION where they are missing. */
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

/* Values of tool offsets, from `first` to `last`. With one type, values[0] is that of the first offset,
 * whichever type it is. Several types are always exchanged in two_words: each offset has all of its values,
 * in the order above, before the next one follows. Types that have `words` by themselves have no decimal
 * places. */
typedef struct {
    int16_t first; /* number */
    int16_t type;
    int16_t last;
    int16_t reserved;
    union {
        int32_t two_words[9];
        int16_t words[9]; /* instead, for 0 or 20 of lathes or 9 of mills by itself */
    } values;             /* or as many as there are */
} ToolOffsetRangeRecord;

/* `length` is the size of the record in bytes: 8, and what the values take. A read ends with the last offset
 * that the path has, as range->last tells. Write no further than that: the rest is left out, with RC_OK or
 * RC_NUMBER. Several types are written one after the other, each to all offsets: a failure can leave every
 * offset half new. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofsr(uint16_t handle, int16_t first, int16_t type, int16_t last,
                                            int16_t length, ToolOffsetRangeRecord* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtofsr(uint16_t handle, int16_t length,
                                            const ToolOffsetRangeRecord* range);

/* The same from the copy for background editing. Of the types with several values, it has -1, -2 and -100 on
 * lathes and -2 to -6 on mills: RC_LENGTH for others. Types of second copies read the first ones, 20 in
 * two_words. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofsr_bg(uint16_t handle, int16_t first, int16_t type, int16_t last,
                                               int16_t length, ToolOffsetRangeRecord* range);

typedef struct {
    int16_t number;
    int16_t type;
    int32_t value;
} ToolOffsetRecord;

/* One value. `length` is 8. Here and for the limits of an offset, `type` has the numbers of older
 * controllers, 0 to 9 in the first line. Below each stands the type of cnc_rdtofsr that it means.
 *
 *            offset_type   0   1   2   3   4   5   6   7   8   9
 *   mills    0             0                       9   9       9
 *            1             1   0                   9   9       9
 *            2             3   2   1   0           9   9       9
 *   lathes   0             1       3       4       0       2
 *            1, 10         5   1   7   3   8   4   0   0   6   2
 *
 * 10 stands for 11, 11 for 10, 101 for 102 and 102 for 101. On lathes, 15 to 24 and 110 to 112 are the second
 * copies of 0 to 9 and 100 to 102 (cnc_rdtofs_bg reads the first ones), and 30 to 33 stand for 13, 12, 15 and
 * 14 (30 and 32 for 12 and 14 where offset_type is 0). */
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

/* For measuring tools: five values and a byte to read, and two values to write. What they mean is up to the
 * controller. */
typedef struct {
    int32_t values[5];
} ToolMeasureInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlmsinfo(uint16_t handle, ToolMeasureInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtofsenbl(uint16_t handle, uint8_t* enabled);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtofsms(uint16_t handle, int32_t value1, int32_t value2);

/* ---- Measured tool offsets, and further data of tools ------------------------------------------------- */

/* The tool offset (1 to 2000) and the work offset (0, 54 to 59 or 1001 to 1300) that the path's quick setting
 * changes. RC_DATA for other numbers. The reads answer RC_MODE while no number is set, and RC_BUSY for
 * ever where the controller has no such numbers. */
KALEP_EXPORT int16_t KALEP_CALL cnc_settolnum_qset(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_setzofsnum_qset(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_gettolnum_qset(uint16_t handle, uint16_t* number);
KALEP_EXPORT int16_t KALEP_CALL cnc_getzofsnum_qset(uint16_t handle, uint16_t* number);

/* A measured value goes directly into tool offset `number`. Which of its values a `kind` from 1 to 6 means,
 * and what the words mean, is up to the controller; the first word stands where other offsets have their
 * decimal places. Not every controller takes the longer record: RC_NO_OPTION. */
typedef struct {
    int32_t value;
    int32_t word;
} MeasuredValue;

typedef struct {
    double value;
    int32_t word1, word2;
} MeasuredValue64;

KALEP_EXPORT int16_t KALEP_CALL cnc_wrtofsdrctinp(uint16_t handle, int16_t number, uint16_t kind,
                                                  const MeasuredValue* value);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtofsdrctinp64(uint16_t handle, int16_t number, uint16_t kind,
                                                    const MeasuredValue64* value);

/* Machine offsets 1 to 10 of a mill; other machines answer RC_NOT_AVAILABLE. The values have the decimal
 * places of tool offsets, but those of some types may have none. A read tells five values of a type from 0 to
 * 7; types 0, 1 and 3 are the same, and so are 2 and 4. A write changes one value, which need not be one that
 * the same type reads, if any does. What types, values and `option` mean is up to the controller. */
typedef struct {
    int32_t values[5];
} MachineOffsetRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdmofs(uint16_t handle, int16_t number, int16_t type,
                                           MachineOffsetRecord* offset);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmofs(uint16_t handle, int16_t number, int16_t type, int16_t option,
                                           int32_t value);

/* Clears offsets by a type from 0 to 4, not one of cnc_rdmofs: RC_ATTRIBUTE when the path doesn't have it.
 * Which offsets a type or -1 means, maybe tool offsets, too, is up to the controller, and so is `first`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clrmofs(uint16_t handle, int16_t first, int16_t type);

/* What this does is up to the controller, which gets both arguments as they are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrftl(uint16_t handle, int16_t first, uint8_t second);

/* The sizes of tools. What the fields mean is up to the controller. */
typedef struct {
    int32_t values[2];
    uint8_t bytes[11];
    uint8_t reserved; /* stays as it is */
} ToolGeomSizeRecord;

typedef struct {
    int32_t values[4];
    uint8_t bytes[12];
} ToolGeomSizeExtRecord;

typedef struct {
    int32_t values[10];
    uint8_t bytes[12];
} ToolGeomSizeExt2Record;

/* `count` is the records wanted or given, then those that the controller had or took. There can be fewer,
 * with RC_OK or after a failure. `select`, `option` and `start` go to it as they are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlgeomsize(uint16_t handle, int16_t select, int16_t start,
                                                 int16_t* count, ToolGeomSizeRecord* sizes);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlgeomsize_ext(uint16_t handle, int16_t select, int16_t start,
                                                     int16_t* count, ToolGeomSizeExtRecord* sizes);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlgeomsize_ext2(uint16_t handle, int16_t select, int16_t start,
                                                      int16_t* count, ToolGeomSizeExt2Record* sizes);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtlgeomsize(uint16_t handle, int16_t select, int16_t option,
                                                 int16_t start, int16_t* count,
                                                 const ToolGeomSizeRecord* sizes);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtlgeomsize_ext(uint16_t handle, int16_t select, int16_t option,
                                                     int16_t start, int16_t* count,
                                                     const ToolGeomSizeExtRecord* sizes);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtlgeomsize_ext2(uint16_t handle, int16_t select, int16_t option,
                                                      int16_t start, int16_t* count,
                                                      const ToolGeomSizeExt2Record* sizes);

/* The radii of tools in the animation of machining, in lists of 24 for kind 0 and kind 1. */
typedef struct {
    uint16_t number;
    uint16_t word;
    uint32_t values[2];
} AnmToolRadiusRecord;

/* A read looks at `count` places from `start` (1 to 24) on. Only those with a tool of the path give a record:
 * `count` becomes how many. The controller adds 1000 to the tool numbers of path 2, 2000 to those of path 3,
 * and so on. A read takes that away, a write sends the numbers as they are. What the controller makes of them
 * then, and of the tools that aren't written, is up to it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_anmtlradius(uint16_t handle, uint16_t kind, int16_t start,
                                                   int16_t* count, AnmToolRadiusRecord* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_wr_anmtlradius(uint16_t handle, uint16_t kind, const int16_t* count,
                                                   const AnmToolRadiusRecord* tools);

/* ---- Work zero offsets -------------------------------------------------------------------------------- */

/* Where the origins of the work coordinate systems lie. The numbers begin with 0; cnc_rdzofsinfo tells how
 * many there are. Which system each of them moves, only the controller's own screen shows: compare its values
 * with those that you read. On some controllers there are as many alternative offsets, from 10000 on. */

/* One offset: its value for one axis in data[0], or with axis -1 those for all axes of the path. The whole
 * record is always long enough. A write leaves other axes alone, here and below. */
typedef struct {
    int16_t number;
    int16_t axis;
    int32_t data[96]; /* only as many as were asked for are written */
} WorkOffsetRecord;

typedef struct {
    int16_t number;
    int16_t axis;
    int32_t reserved;
    AxisOffset64 data[96];
} WorkOffset64Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdzofs(uint16_t handle, int16_t number, int16_t axis, int16_t length,
                                           WorkOffsetRecord* offset);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrzofs(uint16_t handle, int16_t length, const WorkOffsetRecord* offset);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrzofs64(uint16_t handle, int16_t length,
                                             const WorkOffset64Record* offset);

/* Several offsets, one after the other. A read ends with the last offset that there is, as `last` tells.
 * Write no further than that: the rest is left out, with RC_OK or RC_NUMBER.
 *
 * For one axis, each offset has one value. With axis -1, it has max_axes (cnc_sysinfo), or 8 with
 * LIBOPT_AXIS_LIMIT_8: those of axes that the path doesn't have are 0. What was read fits only where that
 * number is the same: elsewhere values go to other offsets, and the result may be RC_OK. */
typedef struct {
    int16_t first; /* number */
    int16_t axis;
    int16_t last;
    int16_t reserved;
    int32_t data[8 * 96]; /* or as many as there are */
} WorkOffsetRangeRecord;

typedef struct {
    int16_t first;
    int16_t axis;
    int16_t last;
    int16_t reserved;
    AxisOffset64 data[8 * 96];
} WorkOffset64RangeRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdzofsr(uint16_t handle, int16_t first, int16_t axis, int16_t last,
                                            int16_t length, WorkOffsetRangeRecord* offsets);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdzofsr64(uint16_t handle, int16_t first, int16_t axis, int16_t last,
                                              int16_t length, WorkOffset64RangeRecord* offsets);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrzofsr(uint16_t handle, int16_t length,
                                            const WorkOffsetRangeRecord* offsets);

/* As background editing sees them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdzofs_bg(uint16_t handle, int16_t number, int16_t axis, int16_t length,
                                              WorkOffsetRecord* offset);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdzofsr_bg(uint16_t handle, int16_t first, int16_t axis, int16_t last,
                                               int16_t length, WorkOffsetRangeRecord* offsets);

KALEP_EXPORT int16_t KALEP_CALL cnc_rdzofsinfo(uint16_t handle, int16_t* count);

/* For one axis, not for -1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_zofs_rnge(uint16_t handle, int16_t number, int16_t axis,
                                              OffsetLimitRecord* limits);
KALEP_EXPORT int16_t KALEP_CALL cnc_zofs_rnge64(uint16_t handle, int16_t number, int16_t axis,
                                                OffsetLimit64Record* limits);

/* ---- Work coordinate shift ---------------------------------------------------------------------------- */

/* Lathes can shift the work coordinates: RC_NOT_AVAILABLE on other machines. There are two kinds of shifts,
 * "shft" and "sfms", and two sets of each: 0, which functions without a `set` mean, and 1; reads answer
 * RC_NO_OPTION where it is missing. To see which is which, compare them with the controller's own screen.
 * Functions with 2 and 3 do the same. `axis` and `data` are as for one work zero offset. */
typedef struct {
    int16_t reserved;
    int16_t axis;
    int32_t data[96]; /* only as many as were asked for are written */
} WorkShiftRecord;

typedef struct {
    int16_t reserved;
    int16_t axis;
    int32_t reserved2;
    AxisOffset64 data[96];
} WorkShift64Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdshft(uint16_t handle, int16_t axis, int16_t length,
                                               WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdshft2(uint16_t handle, int16_t axis, int16_t length, int16_t set,
                                                WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdshft3(uint16_t handle, int16_t set, int16_t axis, int16_t length,
                                                WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdshft64(uint16_t handle, int16_t set, int16_t axis, int16_t length,
                                                 WorkShift64Record* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwkcdshft(uint16_t handle, int16_t length, const WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwkcdshft2(uint16_t handle, int16_t set, int16_t length,
                                                const WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwkcdshft3(uint16_t handle, int16_t set, int16_t length,
                                                const WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwkcdshft64(uint16_t handle, int16_t set, int16_t length,
                                                 const WorkShift64Record* shift);

KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdsfms(uint16_t handle, int16_t axis, int16_t length,
                                               WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdsfms2(uint16_t handle, int16_t axis, int16_t length, int16_t set,
                                                WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdsfms3(uint16_t handle, int16_t set, int16_t axis, int16_t length,
                                                WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdsfms64(uint16_t handle, int16_t set, int16_t axis, int16_t length,
                                                 WorkShift64Record* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwkcdsfms(uint16_t handle, int16_t length, const WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwkcdsfms2(uint16_t handle, int16_t set, int16_t length,
                                                const WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwkcdsfms3(uint16_t handle, int16_t set, int16_t length,
                                                const WorkShiftRecord* shift);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwkcdsfms64(uint16_t handle, int16_t set, int16_t length,
                                                 const WorkShift64Record* shift);

/* As background editing sees it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwkcdshft_bg(uint16_t handle, int16_t axis, int16_t length,
                                                  WorkShiftRecord* shift);

/* For one axis, not for -1. What they answer on machines without shifts is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wksft_rnge(uint16_t handle, int16_t axis, OffsetLimitRecord* limits);
KALEP_EXPORT int16_t KALEP_CALL cnc_wksft_rnge64(uint16_t handle, int16_t axis, OffsetLimit64Record* limits);

/* ---- Measurement -------------------------------------------------------------------------------------- */

/* What the controller knows while offsets are measured: a record, two bytes that tell what is enabled, and
 * six values of the centre. What they mean is up to it, and so are the items and words below. */
typedef struct {
    uint8_t bytes[4];
    int32_t values[12];
} TamrixRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdtamrix(uint16_t handle, TamrixRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdenblinfo(uint16_t handle, uint8_t* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcenblinfo(uint16_t handle, uint8_t* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcenter(uint16_t handle, uint32_t* value1, uint32_t* value2,
                                             uint32_t* value3, uint32_t* value4, uint32_t* value5,
                                             uint32_t* value6);

/* Sends `b` and `c` for item `a`, and gets two words. Whether it changes offsets is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdzofsmes(uint16_t handle, uint32_t a, uint32_t b, uint32_t c,
                                              uint32_t* out1, uint32_t* out2);

/* Two words of tool data. A write sends them as `b` and `c`, with an item `a`; a read names no item. */
typedef struct {
    uint32_t words[2];
} ToolDataPair;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdtldata(uint16_t handle, ToolDataPair* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtldata(uint16_t handle, uint32_t a, uint32_t b, uint32_t c);

/* ---- Fixture offsets and dynamic offsets -------------------------------------------------------------- */

/* Both have the numbers 1 to 8. Their records are used as those of work zero offsets. Writes expect all
 * decimal places, too; whether reads give them, only the controller's own screen shows. */
typedef WorkOffsetRecord FixtureOffsetRecord;
typedef WorkOffsetRangeRecord FixtureOffsetRangeRecord;

/* The active one, with its number. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdactfixofs(uint16_t handle, int16_t axis, FixtureOffsetRecord* offset);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdactdofs(uint16_t handle, int16_t axis, FixtureOffsetRecord* offset);

KALEP_EXPORT int16_t KALEP_CALL cnc_rdfixofs(uint16_t handle, int16_t first, int16_t axis, int16_t last,
                                             int16_t length, FixtureOffsetRangeRecord* offsets);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfixofs(uint16_t handle, int16_t length,
                                             const FixtureOffsetRangeRecord* offsets);

/* RC_NUMBER when `last` is above 8. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rddofs(uint16_t handle, int16_t first, int16_t axis, int16_t last,
                                           int16_t length, FixtureOffsetRangeRecord* offsets);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrdofs(uint16_t handle, int16_t length,
                                           const FixtureOffsetRangeRecord* offsets);

/* ---- JOG-MDI ------------------------------------------------------------------------------------------ */

/* The JOG-MDI buffer. What its fields mean is up to the controller. */
typedef struct {
    uint8_t byte;
    uint8_t reserved[3];
    uint32_t value;
} JogMdiItem;

typedef struct {
    uint8_t bytes[4];
    uint32_t values[2];
} JogMdiEntry;

typedef struct {
    JogMdiItem items[5];
    uint8_t bytes[3];
    uint8_t reserved[5];
    JogMdiItem last_item;
    uint8_t reserved2[32];
    JogMdiEntry entries[96]; /* max_axes (cnc_sysinfo) of them are written */
    uint32_t count;          /* of those in use. It stands here only with 96, else at entries + max_axes */
} JogMdiRecord;

typedef struct {
    uint8_t bytes[4];
    uint32_t value;
    uint16_t word;
    uint16_t reserved;
} JogMdi2Item;

typedef struct {
    uint8_t bytes[4];
    uint32_t value;
    uint16_t words[2];
} JogMdi2Entry;

typedef struct {
    JogMdiEntry groups[3];
    JogMdi2Item items1[20];
    JogMdiEntry blocks[6];
    JogMdi2Item items2[30];
    uint32_t count;
    JogMdi2Entry entries[96]; /* max_axes of them are written */
} JogMdi2Record;

/* When the controller refuses, the records hold zeros. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdjogmdi(uint16_t handle, JogMdiRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdjogmdi2(uint16_t handle, JogMdi2Record* record);

/* The first writes a text. Which texts the buffer takes, and whether they replace each other, is up to the
 * controller. The second clears it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrjogmdi(uint16_t handle, const char* text);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrjogmdiclr(uint16_t handle);

/* The block distance and a word. Their meaning and unit are up to the controller. */
typedef struct {
    double value;
    uint32_t word;
} BlockDistanceRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdblkdist(uint16_t handle, BlockDistanceRecord* distance);

#endif
