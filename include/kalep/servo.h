/*
 * What servos and spindles do, what they are, and the functions around their torque, load and heat.
 *
 * Monitors are read in the moment of the call. Lists without a count have an element for each spindle of the
 * path, or for each axis from 1 to the number of servo axes (cnc_axisnum, type 2). 32 spindles and 96 axes
 * always find room. Units, numbers and values without an explanation are up to the controller.
 */
#ifndef KALEP_SERVO_H
#define KALEP_SERVO_H

#include <kalep/types.h>

/* ---- Servos ------------------------------------------------------------------------------------------- */

/* Of each axis: its loop gain, the current of its motor (a whole number), its speed, and two torques: the
 * controller's TSA value and the commanded one. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdloopgain(uint16_t handle, int32_t* gains);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcurrent(uint16_t handle, int16_t* currents);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsrvspeed(uint16_t handle, int32_t* speeds);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsrvtsa(uint16_t handle, int16_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsrvtcmd(uint16_t handle, int16_t* torques);

/* Read the speed (type 0), the load meter (1) or the load torque (2) of an axis or a spindle, from 1 on, or
 * of all of the path with -1. `count` is the room in `values`, then how many were read: 0, with RC_OK, when
 * the path has no such axis. The load meter of an axis can be negative. Speeds of spindles come without
 * their decimal point: class 3, type 2 of cnc_rdaxisdata tells how many places they have (axis_data.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsvmonitor(uint16_t handle, int16_t type, int16_t axis, int16_t* count,
                                                int32_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspmonitor(uint16_t handle, int16_t type, int16_t spindle,
                                                int16_t* count, int32_t* values);

/* ---- Spindles ----------------------------------------------------------------------------------------- */

/* How many spindles the path has, and the operation mode (3: synchronised) and the alarm of each. Of
 * alarms, only the lowest 8 bits come: 749 is read as 237. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdnspdl(uint16_t handle, int16_t* spindles);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopmode(uint16_t handle, int16_t* modes);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspdlalm(uint16_t handle, uint8_t* alarms);

/* The input and the output signals of each spindle's control, four bytes a spindle. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdctrldi(uint16_t handle, uint8_t* inputs);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdctrldo(uint16_t handle, uint8_t* outputs);

/* The position error of each spindle. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdposerrs(uint16_t handle, int32_t* errors);

/* Position errors and synchronous error of the last pair of synchronised spindles; 0 when there is none. */
typedef struct {
    int32_t master, slave;
} SyncPositionErrors;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdposerrs2(uint16_t handle, SyncPositionErrors* errors);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsynerrsy(uint16_t handle, int32_t* error);

/* Both errors of the selected spindle. RC_NO_OPTION when none is selected. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdposerrz(uint16_t handle, int32_t* error);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsynerrrg(uint16_t handle, int32_t* error);

/* ---- Identification of the drives --------------------------------------------------------------------- */

/* Texts, which have no terminator when they fill their field. */
typedef struct {
    char text1[20], text2[10], text3[22], text4[9], text5[22], text6[12], text7[22], text8[12];
} ServoIdRecord;

typedef struct {
    char text1[20], text2[10], text3[20], text4[10], text5[22], text6[12], text7[22], text8[12];
} SpindleIdRecord;

typedef struct {
    char text1[20], text2[10], text3[22], text4[9], text5[22], text6[12], text7[22], text8[12];
    char text9[9], text10[9], text11[22], text12[9], text13[22], text14[9];
} ServoIdRecord2;

typedef struct {
    char text1[20], text2[10], text3[20], text4[10], text5[22], text6[12], text7[22], text8[12];
    char text9[9];
} SpindleIdRecord2;

/* Read the texts of a connected drive. Two numbers select it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdservoid(uint16_t handle, int16_t number1, int16_t number2,
                                              ServoIdRecord* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdservoid2(uint16_t handle, int16_t number1, int16_t number2,
                                               ServoIdRecord2* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspindleid(uint16_t handle, int16_t number1, int16_t number2,
                                                SpindleIdRecord* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspindleid2(uint16_t handle, int16_t number1, int16_t number2,
                                                 SpindleIdRecord2* drive);

/* The texts that the controller keeps in its FROM. Write by the functions with 2, to lose no text. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfromservoid(uint16_t handle, int16_t number, ServoIdRecord* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfromservoid2(uint16_t handle, int16_t number, ServoIdRecord2* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfromspindleid(uint16_t handle, int16_t number, SpindleIdRecord* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfromspindleid2(uint16_t handle, int16_t number,
                                                     SpindleIdRecord2* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfromservoid(uint16_t handle, int16_t number,
                                                  const ServoIdRecord* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfromservoid2(uint16_t handle, int16_t number,
                                                   const ServoIdRecord2* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfromspindleid(uint16_t handle, int16_t number,
                                                    const SpindleIdRecord* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfromspindleid2(uint16_t handle, int16_t number,
                                                     const SpindleIdRecord2* drive);
KALEP_EXPORT int16_t KALEP_CALL cnc_clrfromsvspid(uint16_t handle); /* forgets all of them */

/* ---- Torque ------------------------------------------------------------------------------------------- */

typedef struct {
    int16_t type;     /* 0: axes, 1: spindles; cnc_wrtrqlimit always limits axes */
    int16_t axis;     /* from 1, or -1 for all */
    int16_t data[96]; /* of a single one always data[0]; with -1, one value for each axis */
} TorqueDataRecord;

/* Reads the lower 16 bits of the load torque: 0, with RC_OK, where there is no servo or spindle. The
 * monitors above have all 32 bits, and all spindles: this reads only as many as the path has axes. `length`
 * is the room at `torques` in bytes: the whole record is enough. */
KALEP_EXPORT int16_t KALEP_CALL cnc_loadtorq(uint16_t handle, int16_t type, int16_t axis, int16_t length,
                                             TorqueDataRecord* torques);

/* Limits the torque of one axis, or of all. No function reads the limits: to change some, write them axis
 * by axis, and never write back the loads of cnc_loadtorq. `length` is as above. When a limit is refused,
 * those before it hold. Freeing the handle lifts none; what else does is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtrqlimit(uint16_t handle, int16_t length,
                                               const TorqueDataRecord* limits);

/* Fine torque sensing: saves its data in the FROM, loads them from there, or copies them. Where to, and
 * what for, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_ftrq_from_save(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_ftrq_from_load(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_ftrq_data_copy(uint16_t handle);

typedef struct {
    uint8_t present; /* 0: mode 1 has neither info nor data (RC_DATA) */
    uint8_t bits;    /* of a sample: 8, 16 or 32 */
    uint8_t data_kind;
    uint8_t reserved;
} FineTorqueInfo;

/* What fine torque sensing has stored, in mode 0 or 1. Mode 1 needs bit 2 of parameter 6350, else
 * RC_CNC_CODE_9. The items lie one behind the other in the controller's memory: number `index`, from 1 to
 * `count`, at `address`. Each has `size` bytes, 2 to 8; 0, and no address, when nothing is stored. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdftrq_info(uint16_t handle, int16_t mode, FineTorqueInfo* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdftrq_storecount(uint16_t handle, int16_t mode, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdftrq_data(uint16_t handle, int16_t mode, int32_t index, int16_t* size,
                                                uint32_t* address);

/* ---- Heat of the spindles: the smart thermal function ------------------------------------------------- */

typedef struct {
    uint32_t value1, value2;
    uint16_t word;
    uint16_t reserved;
} SmrtlmPoint;

/* The characteristic graph of a spindle. */
typedef struct {
    uint16_t select1, select2; /* set them, also for reading */
    uint32_t value;
    uint16_t word;
    uint16_t reserved;
    SmrtlmPoint points1[9], points2[9];
} SmrtlmGraph;

typedef struct {
    uint16_t select1, select2;
    uint16_t has_points;
    uint16_t reserved;
    union {
        SmrtlmPoint points[9]; /* with `has_points` */
        struct {
            uint32_t value;
            uint16_t word;
        } single; /* without */
    } data;
} SmrtlmGraphWrite;

KALEP_EXPORT int16_t KALEP_CALL cnc_smrtlm_rdspchrgrh(uint16_t handle, int16_t number1, int16_t number2,
                                                      SmrtlmGraph* graph);
KALEP_EXPORT int16_t KALEP_CALL cnc_smrtlm_wrspchrgrh(uint16_t handle, int16_t number,
                                                      const SmrtlmGraphWrite* graph);
KALEP_EXPORT int16_t KALEP_CALL cnc_smrtlm_wrfromspchrgrh(uint16_t handle); /* saves them in the FROM */

typedef struct {
    uint32_t value;
    uint16_t state; /* 3: no spindle is selected */
    uint16_t word;
} SmrtlmValue;

typedef struct {
    int32_t mode; /* set it: `values2` has four values for 0, and four others for 1 */
    SmrtlmValue values1[4], values2[4];
} SmrtlmData;

/* Reads the heat data of the path's selected spindle (type 0), or of number `spindle`, from 1 on (type 1).
 * RC_ATTRIBUTE with detail error 1 (cnc_getdtailerr): wrong spindle, 2: wrong mode. */
KALEP_EXPORT int16_t KALEP_CALL cnc_smrtlm_rddata(uint16_t handle, int16_t type, int16_t spindle,
                                                  SmrtlmData* data);

/* ---- Load data of the spindles ------------------------------------------------------------------------ */

/* The controller's data as they come. */
typedef struct {
    uint8_t bytes[120];
} SpindleLoadData;

typedef struct {
    uint8_t bytes[110];
} SpindleLoadPlot;

KALEP_EXPORT int16_t KALEP_CALL cnc_wrslodata(uint16_t handle, int16_t number1, uint32_t value,
                                              int16_t number2);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdslodata(uint16_t handle, SpindleLoadData* data);
/* `count` is the room in `plots`, 1 to 8, then those that were read. RC_DATA when there are none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsloplot(uint16_t handle, SpindleLoadPlot* plots, int16_t* count);

/* ---- States of the paths ------------------------------------------------------------------------------ */

/* The interpolation type, and that of background editing. Each call writes two bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdipltp(uint16_t handle, uint8_t* type);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdipltp_bg(uint16_t handle, uint8_t* type);

/* The tool offset length, two values; the path selected on the controller, which may count from 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdofslength(uint16_t handle, uint32_t* lengths);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdselected_path_no(uint16_t handle, uint16_t* path);

/* A word of states. With library option 35, its bits 0 to 9 can be the alarm 10 of cnc_statinfo: parameters
 * 8900, 8901 and 8903 decide. */
KALEP_EXPORT int16_t KALEP_CALL cnc_aux_statinfo(uint16_t handle, uint32_t* states);

/* The head check of all paths with -1, or of a single one, from 1 on: only paths[0] is filled then. */
typedef struct {
    uint16_t count;
    struct {
        uint16_t state;
        uint16_t cause; /* 0: none, else 1 to 11; of several, the lowest */
    } paths[15];
} HeadCheckInfo;

KALEP_EXPORT int16_t KALEP_CALL cnc_hdck_nochange_info(uint16_t handle, int16_t path, HeadCheckInfo* info);

/* ---- Transfer of servo data --------------------------------------------------------------------------- */

/* Servo data travel in segments: a start, which names them by their number, any number of segments, and an
 * end. Until then, others wait as for the transfers of programs.h, and the handle can start none of those.
 *
 * `size` is the bytes wanted or offered, then those that were moved; only RC_OK changes it. RC_NOT_READY:
 * nothing can be moved yet, call again. Stop at any other failure: `status` may not be written then. Only
 * `status` tells the end: the result stays RC_OK, and `size` becomes 0 when nothing is moved any more. */
enum {
    SVDT_FAILED = 0,
    SVDT_READ = 1,
    SVDT_WRITTEN = 2,
    SVDT_END_OF_DATA = 3,  /* nothing follows what was read now; cnc_svdtendrd fails if it was broken off */
    SVDT_ENDED_EARLIER = 4 /* the controller takes no more; cnc_svdtendwr tells what became of the data */
};

KALEP_EXPORT int16_t KALEP_CALL cnc_svdtstartrd(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtrddata(uint16_t handle, uint16_t* status, int32_t* size,
                                               void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtendrd(uint16_t handle);

/* The first cnc_svdtendwr tells the controller that the data are complete, even after a half, and answers
 * RC_BUSY. Call it again until the result is another one, which tells what became of them. To give up
 * instead, call cnc_upend3 (programs.h), then cnc_svdtstopexec. */
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtstartwr(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtwrdata(uint16_t handle, uint16_t* status, int32_t* size,
                                               const void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtendwr(uint16_t handle);

/* Tells the controller to stop its part of a transfer. End yours first: until then, this can be RC_BUSY. */
KALEP_EXPORT int16_t KALEP_CALL cnc_svdtstopexec(uint16_t handle);

#endif
