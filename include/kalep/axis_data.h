/*
 * What operator screens show of the axes and spindles of the path, and read again and again.
 *
 * Begin with cnc_rddynamic2 for positions, feed and speed, or with cnc_rdaxisdata, which also tells their
 * units. For loads, begin with cnc_rdsvmonitor (servo.h) and cnc_rdspmeter. Positions can be halved or
 * doubled, or stop before the axis does: see positions.h.
 *
 * Values are whole numbers in units of their last decimal place: 12345 with three places is 12.345. `dec`
 * or cnc_getfigure (axes.h) tells how many places there are.
 *
 * Programs can be in inches while the machine is in mm. `unit` of cnc_rdaxisdata tells the unit of a value,
 * but can be wrong for machine positions while bit 0 of parameter 3104 is 1: compare one with the
 * controller's screen. The machine's own unit is that of class 1, type 5.
 */
#ifndef KALEP_AXIS_DATA_H
#define KALEP_AXIS_DATA_H

#include <kalep/types.h>

/* ---- All in one call ---------------------------------------------------------------------------------- */

/* What the path does now. `axis` is the number of an axis, from 1, or -1 for all. `length` is the room at
 * `data` in bytes: `sizeof *data` is enough. The three functions answer the same.
 *
 * `pos` holds n absolute positions, then n of the machine, n relative ones and n distances to go: the first
 * axis has pos[0], pos[n], pos[2 * n] and pos[3 * n]. n is 1 for one axis. For all it is max_axes
 * (cnc_sysinfo), or 8 with LIBOPT_AXIS_LIMIT_8; axes that the path doesn't have are 0. Machines of type W
 * (cnc_sysinfo) have no distances: these are not written. The machine may move on while all this is read. */
typedef struct {
    int16_t reserved;
    int16_t axis;    /* as it was asked for */
    uint32_t alarm;  /* a bit for each kind that is pending, as cnc_alarm2 tells them */
    int32_t prgnum;  /* the running program */
    int32_t prgmnum; /* the main program, which may have called it */
    int32_t seqnum;  /* the sequence number that it has reached */
    int32_t actf;    /* as cnc_actf tells it */
    int32_t acts;    /* as cnc_acts tells it */
    int32_t pos[4 * 96];
} Dynamic2Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_rddynamic2(uint16_t handle, int16_t axis, int16_t length,
                                               Dynamic2Record* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddynamic3(uint16_t handle, int16_t axis, int16_t length,
                                               Dynamic2Record* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddynamic3m(uint16_t handle, int16_t axis, int16_t length,
                                                Dynamic2Record* data);

/* Older forms: `alarm` leaves out the kinds from 16 on, as cnc_alarm does. cnc_rddynamic also cuts program
 * numbers to 16 bits. */
typedef struct {
    int16_t reserved;
    int16_t axis;
    uint16_t alarm;
    uint16_t prgnum;
    uint16_t prgmnum;
    uint16_t reserved2;
    int32_t seqnum;
    int32_t actf;
    int32_t acts;
    int32_t pos[4 * 96];
} DynamicRecord;

typedef struct {
    int16_t reserved;
    int16_t axis;
    uint16_t alarm;
    uint16_t reserved2;
    int32_t prgnum;
    int32_t prgmnum;
    int32_t seqnum;
    int32_t actf;
    int32_t acts;
    int32_t pos[4 * 96];
} DynamicO8Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_rddynamic(uint16_t handle, int16_t axis, int16_t length,
                                              DynamicRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddynamico8(uint16_t handle, int16_t axis, int16_t length,
                                                DynamicO8Record* data);

/* How background editing marks each axis: bit 6 of its word when absolute and relative positions are halved
 * or doubled, bit 14 when machine positions are. `count` is the room, then the words written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdaxisstatus_bg(uint16_t handle, int16_t* count, uint32_t* words);

/* ---- Feed and speed ----------------------------------------------------------------------------------- */

typedef struct {
    int16_t reserved[2];
    int32_t data;
} ActValueRecord;

/* The actual feed, in mm or inches like the program, and the actual speed of the selected spindle.
 * cnc_rdspeed tells both with their decimal places and units. The speed is 0 also when no spindle is
 * selected, or it can't be read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_actf(uint16_t handle, ActValueRecord* feed);
KALEP_EXPORT int16_t KALEP_CALL cnc_acts(uint16_t handle, ActValueRecord* speed);

/* Three values of the path. What they mean is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspcss(uint16_t handle, int32_t* values);

/* How the path feeds: the code of G code group 4, counted within the group. `kind` is the block, 0 to 2; 1 is
 * the current one. cnc_rdgcode (modal.h) tells the code's name, with the same block. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfeedmode(uint16_t handle, int16_t kind, uint16_t* mode);

/* ---- Spindles ----------------------------------------------------------------------------------------- */

/* `spindle` is one of the path's, from 1, 0 for the selected one, or -1 for all (cnc_axisnum tells how
 * many). A single one always stands in data[0]. RC_NO_OPTION on a path without spindles. */
typedef struct {
    int16_t spindle; /* as it was asked for */
    int16_t reserved;
    uint16_t data[32];
} SpindleValuesRecord;

typedef struct {
    int16_t spindle;
    int16_t reserved;
    int32_t data[32];
} SpindleSpeedsRecord;

/* Load, highest speed, gear, and actual speed: cnc_rdaxisdata (class 3, type 2) tells its decimal
 * places. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspload(uint16_t handle, int16_t spindle, SpindleValuesRecord* loads);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspmaxrpm(uint16_t handle, int16_t spindle, SpindleValuesRecord* speeds);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspgear(uint16_t handle, int16_t spindle, SpindleValuesRecord* gears);
KALEP_EXPORT int16_t KALEP_CALL cnc_acts2(uint16_t handle, int16_t spindle, SpindleSpeedsRecord* speeds);

/* The selected spindle and its path, both from 0. RC_CNC_CODE_9 when there is none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdactspdl(uint16_t handle, uint16_t* spindle, uint16_t* path);

/* ---- Values with their names and units ---------------------------------------------------------------- */

/* Axes come in the order of their numbers. Their names are those on screens, and can differ from
 * cnc_rdaxisname: on lathes, relative positions of X can be called U. Names are padded with zeros and not
 * terminated. */
typedef struct {
    char name[4];
    int32_t data;
    int16_t dec;
    int16_t unit; /* 0 mm, 1 inch, 2 degrees; 3 and 4 feeds, in mm and inches; 5 speeds, 8 loads */
    int16_t flag; /* of positions only, bit 0: to be shown (parameter 3115) */
    uint8_t attr; /* of positions only; others leave it alone */
    uint8_t reserved;
} AxisDataRecord;

typedef struct {
    char name[4];
    int32_t data;
} AxisDataItemRecord;

/* Reads up to four types of data of a class:
 *   1  positions, types 0 to 18: 0 absolute, 1 machine, 2 relative, 3 distance to go, 4 and 5 overlapping
 *      movements, 6 and 7 those of cnc_rdprstrinfo (restart.h), 8 and 9 of cnc_rdbrstrinfo, 12 at the skip
 *      signal, 13 and 14 delays of servos and of acceleration, 16 slides, 17 allowances
 *   2  servos, types 0 to 2: 0 load as cnc_rdsvmeter tells it, 1 the same with its sign
 *   3  all spindles of the path, types 0 to 9 without 8: 0 load, 2 actual speed, 1 and 3 other speeds
 *   4  the selected spindle, types as in class 3, and 8
 *   5  speeds, types 0 to 5: 0 actual feed, 1 actual speed of the selected spindle, 2 the feed of
 *      cnc_rdjogdrun, 3 and 5 other feeds, 4 another speed
 *   6  an item of the servos (type 1) or of the spindles (type 2): `type_count` is the number of the item
 *   7  positions as the controller keeps them, whatever the handle's options say: types 0 to 14 of class 1
 *
 * `count` is how many axes or spindles have room, then how many were written. `data` is an array of
 * AxisDataRecord with a row for each type, as long as `count` was before: with types {0, 1} and a `count` of
 * 8, the machine positions begin at data[8]. The machine may move on between two types. For class 6, it is
 * one row of AxisDataItemRecord. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdaxisdata(uint16_t handle, uint16_t data_class, const uint16_t* types,
                                               int16_t type_count, int16_t* count, void* data);

typedef struct {
    char name[4];
    int32_t reserved;
    double data; /* in units of its last decimal place */
    int16_t dec;
    int16_t unit;
    int16_t flag;
    int16_t reserved2;
} AxisData64Record;

/* Positions with all their digits: class 1, types 0 to 15 without 8 and 9. RC_NO_OPTION on controllers that
 * don't have them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdaxisdata64(uint16_t handle, uint16_t data_class, const uint16_t* types,
                                                 int16_t type_count, int16_t* count, AxisData64Record* data);

/* A speed of one spindle of the path, from 1, or of all with -1: at most 24 values. It is not the actual one,
 * which cnc_acts2 reads. `type` is 1, 2 or 3: they all mean the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspdlspeed(uint16_t handle, int16_t spindle, int16_t type,
                                                int32_t* speeds);

/* ---- The same in short records ------------------------------------------------------------------------ */

/* The comment of each function lists its values. `type` is the place of one in this list, from 0, or -1 for
 * all. `count` is how many axes or spindles have room, then how many were written. Each of them has a record
 * for every value of the list, and a single value is written at its place, too: cnc_rdposition needs room for
 * 4 times `count` records, and the machine position of the second axis is always positions[4 + 1].
 * cnc_rdhndintrpt and cnc_rdspmeter need room for twice `count`. */
typedef struct {
    int32_t data;
    int16_t dec;
    int16_t unit; /* 0 mm, 1 inch, 2 degrees; feeds have 0 or 1, too, speeds of spindles 2 */
    int16_t disp; /* of positions only, 1: to be shown */
    char name;
    char suffix;
} PosElementRecord;

typedef struct {
    int32_t data;
    int16_t dec;
    int16_t unit; /* 0 for loads, 1 for speeds */
    char name;
    char suffix1;
    char suffix2;
    char reserved;
} LoadElementRecord;

/* Absolute, machine and relative position, distance to go. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdposition(uint16_t handle, int16_t type, int16_t* count,
                                               PosElementRecord* positions);

/* Overlapping movements in units of the program, and the same in those of the machine: see each `unit`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdhndintrpt(uint16_t handle, int16_t type, int16_t* count,
                                                PosElementRecord* distances);

/* Actual feed, and actual speed of the selected spindle. There must be room for both records, whatever the
 * type. Types 2 and -2 are 1 and -1 with another speed. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspeed(uint16_t handle, int16_t type, PosElementRecord* speeds);

/* The feed that is called JF or DF: only that of the path's first axis. `type` isn't read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdjogdrun(uint16_t handle, int16_t type, PosElementRecord* feed);

/* The loads of the servos: the currents of cnc_rdcurrent without their signs. The load meter is another
 * value, which cnc_rdsvmonitor tells (servo.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsvmeter(uint16_t handle, int16_t* count, LoadElementRecord* loads);

/* The load of each spindle, and a speed that is not the actual one: cnc_acts2 reads that. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspmeter(uint16_t handle, int16_t type, int16_t* count,
                                              LoadElementRecord* loads);

#endif
