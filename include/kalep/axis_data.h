/*
 * What operator screens show of the axes and spindles of the path, and read again and again.
 *
 * Begin with cnc_rddynamic2 for positions, feed and speed, with cnc_rdsvmonitor (servo.h) and cnc_rdspmeter
 * for loads. Some axes have halved or doubled positions: see positions.h.
 *
 * Values are whole numbers in units of their last decimal place; `dec` or cnc_getfigure tells how many places
 * there are. For speeds of spindles only `dec` does, of cnc_rdspeed or cnc_rdaxisdata.
 */
#ifndef KALEP_AXIS_DATA_H
#define KALEP_AXIS_DATA_H

#include <kalep/types.h>

/* ---- All in one call ---------------------------------------------------------------------------------- */

/* `axis` is the number of an axis, from 1, or -1 for all. `length` is the room at `data` in bytes: the whole
 * record is enough. `pos` holds the absolute positions of the axes, then the machine's, the relative ones and
 * the distances to go: 4 values for one axis; for all, max_axes (cnc_sysinfo) of each, or 8 with
 * LIBOPT_AXIS_LIMIT_8. They are 0 for axes that the path doesn't have. On machines of type W (cnc_sysinfo)
 * the distances are not written, but must have room. The three functions answer the same. */
typedef struct {
    int16_t reserved;
    int16_t axis;
    uint32_t alarm;  /* the states of cnc_alarm2 */
    int32_t prgnum;  /* the running program */
    int32_t prgmnum; /* the main program */
    int32_t seqnum;
    int32_t actf; /* actual feed */
    int32_t acts; /* actual speed of the selected spindle */
    int32_t pos[4 * 96];
} Dynamic2Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_rddynamic2(uint16_t handle, int16_t axis, int16_t length,
                                               Dynamic2Record* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddynamic3(uint16_t handle, int16_t axis, int16_t length,
                                               Dynamic2Record* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddynamic3m(uint16_t handle, int16_t axis, int16_t length,
                                                Dynamic2Record* data);

/* The same with 16 bits of the alarm states, and in the first record of the program numbers, too. */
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

/* A word of the controller for each axis. It marks those for which cnc_absolute_bg and cnc_relative_bg (bit
 * 6) or cnc_machine_bg (bit 14) tell half or twice the value (positions.h). `count` is the room, then the
 * words written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdaxisstatus_bg(uint16_t handle, int16_t* count, uint32_t* words);

/* ---- Feed and speed ----------------------------------------------------------------------------------- */

typedef struct {
    int16_t reserved[2];
    int32_t data;
} ActValueRecord;

/* The actual feed, and the actual speed of the selected spindle: 0 when there is none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_actf(uint16_t handle, ActValueRecord* feed);
KALEP_EXPORT int16_t KALEP_CALL cnc_acts(uint16_t handle, ActValueRecord* speed);

/* Three values of the path. What they mean is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspcss(uint16_t handle, int32_t* values);

/* How the path feeds: the code of G code group 4, counted within the group. `kind` is the block, 0 to 2; 1 is
 * the current one. cnc_rdgcode (modal.h) tells the code's name, with the same block. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfeedmode(uint16_t handle, int16_t kind, uint16_t* mode);

/* ---- Spindles ----------------------------------------------------------------------------------------- */

/* Of one spindle of the path, from 1, of the selected one with 0, or of all with -1. RC_NO_OPTION on a path
 * without spindles. */
typedef struct {
    int16_t spindle; /* as it was asked for */
    int16_t reserved;
    uint16_t data[32]; /* only as many as were asked for are written */
} SpindleValuesRecord;

typedef struct {
    int16_t spindle;
    int16_t reserved;
    int32_t data[32];
} SpindleSpeedsRecord;

/* Load, highest speed, gear and actual speed. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspload(uint16_t handle, int16_t spindle, SpindleValuesRecord* loads);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspmaxrpm(uint16_t handle, int16_t spindle, SpindleValuesRecord* speeds);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspgear(uint16_t handle, int16_t spindle, SpindleValuesRecord* gears);
KALEP_EXPORT int16_t KALEP_CALL cnc_acts2(uint16_t handle, int16_t spindle, SpindleSpeedsRecord* speeds);

/* The selected spindle and its path, both from 0. RC_CNC_CODE_9 when there is none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdactspdl(uint16_t handle, uint16_t* spindle, uint16_t* path);

/* ---- Values with their names and units ---------------------------------------------------------------- */

/* Names are padded with zeros and not terminated. Relative positions on lathes can have other names than
 * their axes, U for X and W for Z. */
typedef struct {
    char name[4];
    int32_t data;
    int16_t dec;
    int16_t unit; /* 0 mm, 1 inch, 2 degrees; 3 and 4 feeds, in mm and inches; 5 speeds, 8 loads */
    int16_t flag; /* of positions only, bit 0: to be shown (parameter 3115) */
    uint8_t attr; /* only written with positions */
    uint8_t reserved;
} AxisDataRecord;

typedef struct {
    char name[4];
    int32_t data;
} AxisDataItemRecord;

/* Up to four types of data of a class:
 *   1  positions: 0 absolute, 1 machine, 2 relative, 3 distance to go, 4 and 5 overlapping movements, 6 and 7
 *      those of cnc_rdprstrinfo (restart.h), 8 and 9 of cnc_rdbrstrinfo, 12 at the skip signal, 13 and 14
 *      delays of servos and of acceleration, 16 slides, 17 allowances ... 18
 *   7  the same as the controller keeps them, whatever the handle's options say: 0 to 14
 *   2  servos: 0 load, 1 load with its sign, 2 another value
 *   3  all spindles: 0 load, 2 actual speed, 1 and 3 other speeds ... 9, without 8
 *   4  the selected spindle, the same types and 8
 *   5  speeds: 0 actual feed, 1 actual speed of the selected spindle, 2 the feed of cnc_rdjogdrun, 3 and 5
 *      other feeds, 4 another speed
 *   6  an item of the servos with type 1, of the spindles with type 2; its number stands in `type_count`
 * `count` is how many axes or spindles have room; it becomes those that were written. `data` is an array of
 * AxisDataRecord, and of AxisDataItemRecord for class 6: for each type a row, as long as `count` was before.
 */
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

/* Positions with all their digits: class 1, types 0 to 15 without 8 and 9. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdaxisdata64(uint16_t handle, uint16_t data_class, const uint16_t* types,
                                                 int16_t type_count, int16_t* count, AxisData64Record* data);

/* A speed of a spindle of the path, from 1 on, or of all with -1: up to 24 values. It is not the actual one,
 * which cnc_acts2 reads. `type` is 1 to 3, and all mean the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspdlspeed(uint16_t handle, int16_t spindle, int16_t type,
                                                int32_t* speeds);

/* ---- The same in short records ------------------------------------------------------------------------ */

/* `type` is the place of a value in the function's list, from 0 on, or -1 for all. `count` is how many axes
 * have room, then those that were written. Each axis has a record for every value of the list, in that order,
 * also when only one is written: cnc_rdposition needs room for 4 times `count` records, cnc_rdhndintrpt and
 * cnc_rdspmeter for twice `count`. */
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

/* Absolute, machine and relative position, distance to go: types 0 to 3. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdposition(uint16_t handle, int16_t type, int16_t* count,
                                               PosElementRecord* positions);

/* Overlapping movements in units of the program, and in those of the machine. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdhndintrpt(uint16_t handle, int16_t type, int16_t* count,
                                                PosElementRecord* distances);

/* Feed, and speed of the spindle; there must be room for both, whatever the type. Types 2 and -2 are 1 and -1
 * with another speed. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspeed(uint16_t handle, int16_t type, PosElementRecord* speeds);

/* The feed that is called JF or DF. `type` means nothing. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdjogdrun(uint16_t handle, int16_t type, PosElementRecord* feed);

/* The loads of the servos: the currents of cnc_rdcurrent without their signs. cnc_rdsvmonitor tells the load
 * meter (servo.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsvmeter(uint16_t handle, int16_t* count, LoadElementRecord* loads);

/* A load and a speed of each spindle. cnc_acts2 reads the actual speeds. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspmeter(uint16_t handle, int16_t type, int16_t* count,
                                              LoadElementRecord* loads);

#endif
