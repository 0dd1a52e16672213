/*
 * The laser of a path: what its unit does and has recorded, and its settings.
 *
 * RC_NOT_AVAILABLE: the controller isn't one for lasers. RC_NO_OPTION: it lacks the option. RC_CNC_CODE_9:
 * the path has no laser unit (diagnosis 2548 is 0).
 *
 * What fields such as `words` and `mask` mean is up to the controller, where nothing else is said. So is
 * whether an int16_t has a sign: 40000 comes as -25536.
 */
#ifndef KALEP_LASER_H
#define KALEP_LASER_H

#include <kalep/positions.h>
#include <kalep/types.h>

/* ---- What the unit does ------------------------------------------------------------------------------- */

/* Feeds are in units of their last decimal place, in mm or inch as the path is: `unit` of the actual feed
 * tells (cnc_rdaxisdata). */

/* What the program commands. `feed` is that of the running block: without an F it can be 0, while the feed
 * of an earlier block is in force (cnc_rdcommand, type 105). */
typedef struct {
    uint16_t mask;
    uint16_t reserved1;
    int32_t feed;
    int16_t words[7];
    uint16_t reserved2;
    int32_t values[2];
    uint8_t unit_byte;
    uint8_t feed_decimals;
    uint8_t bytes[2];
    int16_t extension; /* valid when bit 11 of the mask is 1; the others always are */
    int16_t zeros[2];
    uint16_t reserved3;
} LaserCmdRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlcmddat(uint16_t handle, LaserCmdRecord* data);

/* The power and the path's actual feed. */
typedef struct {
    uint16_t mask;
    int16_t words[3]; /* the last one is the unit's diagnosis 906 */
    int32_t feed;
    uint8_t feed_decimals;
    uint8_t reserved[7];
} LaserPowerRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlpwrdat(uint16_t handle, LaserPowerRecord* data);

/* The unit's act numbers. */
typedef struct {
    uint16_t mask;
    int16_t words[3];
    uint8_t reserved[10];
} LaserActNumRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlactnum(uint16_t handle, LaserActNumRecord* numbers);

/* The unit's comment, 25 bytes with the terminator, in the controller's own coding. RC_LENGTH when it is
 * longer: the first 24 are there all the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlcmmt(uint16_t handle, char* comment);

/* The HS state and the power offset: RC_BUSY when the controller keeps changing them. */
typedef struct {
    uint32_t values[2];
    uint16_t words[3];
    uint8_t bytes[6];
    uint32_t reserved[2];
} LaserHsStateRecord;
typedef struct {
    uint16_t words[6];
    uint32_t reserved[2];
} LaserPowerOffsetRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlhsstate(uint16_t handle, LaserHsStateRecord* state);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlpoweroffset(uint16_t handle, LaserPowerOffsetRecord* offset);

/* The error Z; some controllers have it without a laser unit, too. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlerrz(uint16_t handle, uint16_t* error);

/* The mode and the time of aging. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlagingmode(uint16_t handle, uint16_t* mode);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlagingtime(uint16_t handle, uint16_t* time);

/* Where the nozzle is, from the origin of the machine. The arguments are those of cnc_machine (positions.h),
 * but `status` isn't written, and positions are never halved or doubled. To learn their decimal places,
 * compare them with the controller's screen. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlnzlmcn(uint16_t handle, int16_t axis, int16_t length,
                                              AxisPositionRecord* positions);

/* ---- What the unit has recorded ----------------------------------------------------------------------- */

/* Lists with a `count`, the entries wanted, are read from entry `first` on, counted from 0. RC_LENGTH when
 * there are not so many from there on. */

/* 30 power offsets. */
typedef struct {
    uint32_t values[2];
    uint16_t words[6];
} PowerOffsetHistoryEntry;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpwofsthis(uint16_t handle, uint32_t first, int32_t* count,
                                                PowerOffsetHistoryEntry* entries);

/* 30 management times. */
typedef struct {
    uint32_t values[2];
} ManagementTimeEntry;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmngtime(uint16_t handle, uint32_t first, int32_t* count,
                                              ManagementTimeEntry* entries);

/* The discharge. */
typedef struct {
    uint16_t words[11];
    uint16_t reserved;
    uint32_t value;
    uint32_t values[5][8];
} DischargeRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rddischarge(uint16_t handle, DischargeRecord* discharge);

/* 5 alarms of the discharge. */
typedef struct {
    uint16_t words1[6];
    uint32_t values1[2];
    uint16_t words2[4];
    uint32_t value;
    uint16_t words3[4];
    uint32_t values2[5][8];
    uint16_t words4[8];
} DischargeAlarmEntry;
KALEP_EXPORT int16_t KALEP_CALL cnc_rddischrgalm(uint16_t handle, uint32_t first, int32_t* count,
                                                 DischargeAlarmEntry* entries);

/* The history of the laser's alarms, from entry 1 on. It is read like those in histories.h, into a
 * HistoryRange and the entries behind it: RC_NOT_AVAILABLE also while this handle hasn't stopped them. */
typedef struct {
    uint16_t kind;          /* 1: has a message */
    uint16_t group, number; /* of the alarm, with kind 1 */
    uint16_t words[6];
    uint16_t length; /* of the message, in bytes */
    char text[64];   /* without a terminator when it is full */
    uint8_t reserved[8];
} LaserAlarmEntry;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlalmhistry(uint16_t handle, uint16_t first, uint16_t last,
                                                 uint16_t length, void* buffer);

/* ---- Trend data --------------------------------------------------------------------------------------- */

/* RC_NO_OPTION: the unit doesn't record them. RC_CNC_CODE_9: parameters 29900 and 29901 switch that off.
 * RC_PATH: the path has no laser unit. RC_REJECTED: bit 0 of diagnosis 8774 was 0 when the program opened its
 * first handle, and this stays so until it has freed all handles and opens a new one. */

/* How the unit records them, in three words. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdltrendrec(uint16_t handle, uint16_t* state);

/* What it recorded of processes, and what it measured. `count` is the records wanted, then those that were
 * read: fewer also when the controller has refused the others. Whether `start` counts from 0 or 1 is up to
 * the controller. */
typedef struct {
    uint32_t values1[2];
    uint16_t words1[5];
    uint8_t bytes1[26];
    uint16_t words2[16];
    uint8_t bytes2[6];
    uint16_t words3[31];
    uint8_t bytes3[6];
    uint16_t words4[5];
    uint8_t bytes4[4];
    uint16_t words5[10];
    uint32_t values2[28];
    uint16_t words6[104];
    uint8_t bytes5[8];
} LaserTrendProcess;
typedef struct {
    uint32_t values[2];
    uint16_t words1[5];
    uint8_t bytes1[26];
    uint16_t words2[378];
    uint8_t bytes2[36];
    uint16_t words3[84];
    uint8_t bytes3[20];
} LaserTrendMeasurement;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdltrendprcs(uint16_t handle, uint16_t start, uint16_t* count,
                                                 LaserTrendProcess* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdltrendamsr(uint16_t handle, uint16_t start, uint16_t* count,
                                                 LaserTrendMeasurement* records);

/* ---- Settings ----------------------------------------------------------------------------------------- */

/* They are parameters of the controller, which other paths can share (params.h). Reads set the mask to the
 * items that they fill, bit 0 for item1; the others are 0. Writes take the items of the mask, one after the
 * other, until one is refused: RC_DATA, and `error` of cnc_getdtailerr is 1 for item1 and so on. A read that
 * fails is RC_DATA, too, as is every call while the controller locks its parameters (cnc_svr_protcancel). */

/* The duty of the power. */
typedef struct {
    uint16_t mask;
    int16_t item1; /* parameter 15093; can't be read */
    int16_t item2; /* parameter 15092: 0 to 100 */
    uint16_t reserved[6];
} LaserDutyRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlpwrdty(uint16_t handle, LaserDutyRecord* duty);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlpwrdty(uint16_t handle, const LaserDutyRecord* duty);

/* How edges are processed. */
typedef struct {
    uint16_t mask;
    int16_t item1; /* parameter 15040: 0 to 9999, on some controllers to 32767 */
    int16_t item2; /* parameter 15041: 1 to 32767 */
    int16_t item3; /* parameter 15042: 0 to 100, or 10000 when bit 5 of parameter 15017 is 1 */
    uint16_t reserved[5];
} LaserEdgeProcRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdledgprc(uint16_t handle, LaserEdgeProcRecord* edges);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrledgprc(uint16_t handle, const LaserEdgeProcRecord* edges);

/* How the material is pierced. */
typedef struct {
    uint16_t mask;
    int16_t item1; /* parameter 15080: as 15040 */
    int16_t item2; /* parameter 15081: 1 to 32767 */
    int16_t item3; /* parameter 15083: 0 to 100 */
    int32_t item4; /* parameter 15087: 0 to 99999999 */
    uint32_t reserved[2];
} LaserPierceProcRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlprcprc(uint16_t handle, LaserPierceProcRecord* piercing);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlprcprc(uint16_t handle, const LaserPierceProcRecord* piercing);

/* The gas. */
typedef struct {
    uint16_t mask;
    int16_t item1; /* parameter 15100: 0 to 15 */
    int16_t item2; /* 0; writes refuse it */
    int16_t item3; /* parameter 15136: 0 to 9999 */
    int16_t item4; /* parameter 15135: 0 to 32767 */
    uint16_t reserved[4];
} LaserGasSelectRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlagslt(uint16_t handle, LaserGasSelectRecord* gas);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlagslt(uint16_t handle, const LaserGasSelectRecord* gas);

/* The displacement sensor, which needs no laser unit. Its value can be in mm or inches (ParamRealValue in
 * params.h). A write takes `value` and `decimals` when bit 0 of the mask is set, within the limits in
 * parameters 15531 and 15532; `sensor` is 0xFF afterwards. */
typedef struct {
    uint16_t mask;
    uint16_t reserved;
    int32_t value;    /* parameter 15530, in units of its last decimal place */
    int16_t decimals; /* of the value */
    uint8_t sensor;   /* its state; 0xFF where the controller doesn't tell */
    uint8_t reserved2;
    uint32_t reserved3[2];
} LaserDisplacementRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdldsplc2(uint16_t handle, LaserDisplacementRecord* displacement);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrldsplc2(uint16_t handle, LaserDisplacementRecord* displacement);

/* Power selection and power control, 0 or 1: bit 6 of parameter 15002, and bit 0 of parameter 15000. Don't
 * write them with LIBOPT_PARAM_ALT_FIELD (handles.h): this can change the other bits, too. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlpwrslt(uint16_t handle, uint16_t* selection);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlpwrslt(uint16_t handle, int16_t selection);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlpwrctrl(uint16_t handle, uint16_t* on);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlpwrctrl(uint16_t handle, int16_t on);

/* An older form of cnc_rdldsplc2 and cnc_wrldsplc2 that no controller has: RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdldsplc(uint16_t handle, void* displacement);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrldsplc(uint16_t handle, const void* displacement);

/* ---- What the unit is told ---------------------------------------------------------------------------- */

/* The mode of aging. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlagingmode(uint16_t handle, int16_t mode);

/* One of the 30 management times, from 0. RC_CNC_CODE_9: while bit 1 of parameter 15160 is 0, the first value
 * must be 0xFFFFFFFF. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmngtime(uint16_t handle, uint32_t number,
                                              const ManagementTimeEntry* entry);

/* Two words about the work. When the controller refuses them or a management time, `error` of cnc_getdtailerr
 * is its reason. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlswork(uint16_t handle, const uint16_t* words);

/* Data of a fiber laser, of a kind from 1 to 6. What `number` selects, and how many there are, is up to the
 * controller. `count` is how many are wanted, then how many were read. Each has 16 bits with a sign: 40000
 * comes as -25536. RC_CNC_CODE_9 also where bits 0 and 1 of parameter 29900 aren't both 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlfiberdata(uint16_t handle, int16_t kind, int16_t number,
                                                 int16_t* count, int32_t* data);

/* cnc_lctcdcstm writes the two names that belong to a pair of selectors, each of up to 6 ASCII characters;
 * longer ones are cut, two empty ones clear them. cnc_rdlcstmname reads them, with room for 7. */
KALEP_EXPORT int16_t KALEP_CALL cnc_lctcdcstm(uint16_t handle, uint16_t selector1, uint16_t selector2,
                                              const char* name1, const char* name2);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlcstmname(uint16_t handle, uint16_t selector1, uint16_t selector2,
                                                char* name1, char* name2);

#endif
