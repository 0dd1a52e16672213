/*
 * The serial buses that connect the controller to its servo amplifiers, spindle amplifiers and pulse modules.
 * There are two generations of them: functions have vlnk in their names for the first, and qvlk for the
 * second. What has no explanation here, and when settings take effect, is up to the controller.
 *
 * Lists are read from `start` on. `count` is the rows wanted, then those that were read: fewer, when the
 * list ends before. Behind its end, a read answers RC_NUMBER, or RC_OK with a `count` of 0. Lines, axes and
 * rows are numbered from 1 on. After a write that fails, some rows may have been written. In the first
 * generation, one that reaches beyond the last axis or amplifier writes those that there are, with RC_OK.
 *
 * Some rows have 32-bit fields at odd places. Copy such a field instead of taking a pointer or a reference to
 * it.
 */
#ifndef KALEP_SERVO_BUS_H
#define KALEP_SERVO_BUS_H

#include <kalep/types.h>

/* ---- The first generation: what is connected ---------------------------------------------------------- */

/* The lines and what they connect, as the controller told it when the process opened its first handle. Only
 * the first `line_count` lines are written: none, with RC_OK, where there are none. */
typedef struct {
    uint16_t line_count; /* up to 8 */
    struct {
        uint16_t amplifiers, pulse_modules;
    } lines[8];
} VlnkInfo;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdvlnk_info(uint16_t handle, VlnkInfo* info);

#pragma pack(push, 1)
typedef struct {
    uint16_t words[2];
    uint32_t values[8];
    uint16_t word;
    uint32_t value;
} VlnkAmpRow;
typedef struct {
    uint16_t word;
    uint8_t reserved[2];
    uint32_t values[11];
    uint16_t words[5];
} VlnkMainteRow;
#pragma pack(pop)
typedef struct {
    uint16_t words[2];
    uint32_t values[14];
} VlnkPlsmodRow;

/* The amplifiers and the pulse modules of a line. RC_ATTRIBUTE when there is no such line. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdvlnk_amp(uint16_t handle, int16_t line, int16_t start, int16_t* count,
                                               VlnkAmpRow* rows);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdvlnk_plsmod(uint16_t handle, int16_t line, int16_t start,
                                                  int16_t* count, VlnkPlsmodRow* rows);

/* Maintenance data of the controller's axes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdvlnk_mainte(uint16_t handle, int16_t start, int16_t* count,
                                                  VlnkMainteRow* rows);

/* ---- The first generation: settings ------------------------------------------------------------------- */

/* Gives the amplifiers of a line their axis numbers. Which axis a number means is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrvlnk_axis_num(uint16_t handle, int16_t line, int16_t start,
                                                    int16_t count, const uint16_t* numbers);

/* The settings of the controller's axes. A write takes all `settings` of a row, and nothing else of it. */
typedef struct {
    uint16_t word;
    uint8_t reserved[2];
    uint32_t values[3];
    uint16_t settings[7];
    uint8_t reserved2[2];
} VlnkAxisRow;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdvlnk_axis(uint16_t handle, int16_t start, int16_t* count,
                                                VlnkAxisRow* rows);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrvlnk_axis(uint16_t handle, int16_t start, int16_t selector,
                                                int16_t count, const VlnkAxisRow* rows);

/* Have the controller set up the bus by itself, or reset the bus. Whether that is over when the call returns
 * is up to it. Free all handles afterwards, and open a new one: until then, new lines are refused, and writes
 * leave new amplifiers out. With CREATE_PFI_MEMORYMAP (README.md), all processes have to free theirs. */
KALEP_EXPORT int16_t KALEP_CALL cnc_vlnk_autoset(uint16_t handle, int16_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_vlnk_reset(uint16_t handle, int16_t value);

/* ---- The second generation: what is connected --------------------------------------------------------- */

/* `mode` is 0 or 1, else RC_DATA. Where the controller has 3 lines, the fourth stays as it was. */
typedef struct {
    uint8_t byte;
    uint8_t reserved;
    uint16_t word;
    struct {
        uint16_t words[4];
    } lines[4];
} QvlkInfo;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_info(uint16_t handle, uint16_t mode, QvlkInfo* info);

/* The slave units of a line. `mode` as above. */
typedef struct {
    uint16_t word;
    uint8_t bytes[2];
} QvlkSlvuntRow;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_slvunt(uint16_t handle, int16_t mode, int16_t line, int16_t start,
                                                  int16_t* count, QvlkSlvuntRow* rows);

/* Its servos, spindles and pulse modules. */
typedef struct {
    uint16_t words[2];
    uint32_t value;
    uint8_t reserved[4]; /* stays as it was */
} QvlkSluSvRow;
typedef struct {
    uint16_t words[2];
    uint32_t value;
} QvlkSluSpRow;
#pragma pack(push, 1)
typedef struct {
    uint16_t words[9];
    uint32_t values[8];
} QvlkSluPmRow;
#pragma pack(pop)
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_slu_sv(uint16_t handle, int16_t line, int16_t start,
                                                  int16_t* count, QvlkSluSvRow* rows);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_slu_sp(uint16_t handle, int16_t line, int16_t start,
                                                  int16_t* count, QvlkSluSpRow* rows);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_slu_pm(uint16_t handle, int16_t line, int16_t start,
                                                  int16_t* count, QvlkSluPmRow* rows);

/* The units of the bus itself, which begin with 0. */
typedef struct {
    uint16_t words[2];
    uint32_t value;
} QvlkVlnkuntRow;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_vlnkunt(uint16_t handle, int16_t line, int16_t start,
                                                   int16_t* count, QvlkVlnkuntRow* rows);

/* ---- The second generation: settings ------------------------------------------------------------------ */
/* Data of the automatic setting (cnc_qvlk_autoset). */

#pragma pack(push, 1)
typedef struct {
    uint16_t word1;
    uint32_t values[7];
    uint16_t word2;
    uint32_t value;
} QvlkAsAmpRow;
typedef struct {
    uint16_t word1;
    uint32_t values1[4];
    uint16_t word2;
    uint32_t values2[6];
} QvlkAsPlsmodRow;
typedef struct {
    uint16_t word1;
    uint32_t value;
    uint16_t word2;
    uint32_t values[2];
    uint16_t settings[10];
} QvlkAsSvAxisRow;
#pragma pack(pop)

/* How the servo amplifiers, spindle amplifiers and pulse modules of a line are set. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_as_amp_sv(uint16_t handle, int16_t line, int16_t start,
                                                     int16_t* count, QvlkAsAmpRow* rows);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_as_amp_sp(uint16_t handle, int16_t line, int16_t start,
                                                     int16_t* count, QvlkAsAmpRow* rows);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_as_plsmod(uint16_t handle, int16_t line, int16_t start,
                                                     int16_t* count, QvlkAsPlsmodRow* rows);

/* Gives the amplifiers of a line their axis or spindle numbers. What these mean is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrqvlk_as_axis_num(uint16_t handle, int16_t line, int16_t start,
                                                       int16_t count, const uint16_t* numbers);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrqvlk_as_spdl_num(uint16_t handle, int16_t line, int16_t start,
                                                       int16_t count, const uint16_t* numbers);

/* The settings of the servo axes. A write takes all `settings` of a row, and nothing else of it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_as_sv_axis(uint16_t handle, int16_t start, int16_t* count,
                                                      QvlkAsSvAxisRow* rows);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrqvlk_as_sv_axis(uint16_t handle, int16_t start, int16_t selector,
                                                      int16_t count, const QvlkAsSvAxisRow* rows);

/* One more word of the settings. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_as_hrv(uint16_t handle, uint16_t* value);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrqvlk_as_hrv(uint16_t handle, uint16_t value);

/* Have the controller set up the bus by itself, or reset the bus. Here no handle has to be freed. */
KALEP_EXPORT int16_t KALEP_CALL cnc_qvlk_autoset(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_qvlk_reset(uint16_t handle);

/* ---- The second generation: its condition ------------------------------------------------------------- */

/* Maintenance data of the servos and the spindles. */
#pragma pack(push, 1)
typedef struct {
    uint16_t word1;
    uint32_t value;
    uint16_t word2;
    uint32_t values1[9];
    uint16_t word3;
    uint8_t bytes[23];
    uint32_t values2[3];
    uint8_t byte;
} QvlkMainteRow;
#pragma pack(pop)
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_mainte_sv(uint16_t handle, int16_t start, int16_t* count,
                                                     QvlkMainteRow* rows);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_mainte_sp(uint16_t handle, int16_t start, int16_t* count,
                                                     QvlkMainteRow* rows);

/* How many warnings there are, and the warnings. */
typedef struct {
    uint16_t words[4];
    uint32_t values1[8], values2[8];
} QvlkWarningRow;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_warning_cnt(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_warning_msg(uint16_t handle, int16_t start, int16_t* count,
                                                       QvlkWarningRow* rows);

/* The same for the warnings of the past. */
typedef struct {
    uint16_t word;
    uint8_t bytes[5];
    uint8_t reserved; /* stays as it was */
    QvlkWarningRow warning;
} QvlkWarnhstRow;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_warnhst_cnt(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_warnhst_msg(uint16_t handle, int16_t start, int16_t* count,
                                                       QvlkWarnhstRow* rows);

/* Alarms of the bus: its state, and the data of a system alarm. */
#pragma pack(push, 1)
typedef struct {
    uint32_t value;
    uint16_t words[9];
    uint32_t values[25];
} QvlkSysAlarm;
#pragma pack(pop)
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_almstate(uint16_t handle, uint8_t* first, uint8_t* second);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_sysalm(uint16_t handle, int16_t selector, QvlkSysAlarm* alarm);

/* The state of the communication on a line. `kind` is 1 or 2, each with details 0 to 32: detail 0 of kind 1
 * repeats detail 1, that of kind 2 is the line's own. After a failure, `count` tells how many were read. */
typedef struct {
    uint32_t values[2];
    uint8_t bytes[2];
    uint8_t reserved[2];
} QvlkComStatDetail;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdqvlk_comstatdtl(uint16_t handle, int16_t line, int16_t kind,
                                                      int16_t start, int16_t* count,
                                                      QvlkComStatDetail* details);

#endif
