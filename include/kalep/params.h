/*
 * Parameters, settings and diagnoses of the controller. Settings are parameters. Diagnoses can't be written.
 *
 * A number has one value, or one for each axis or spindle of the path. `axis` is 1 to n for one of these,
 * whose value stands first in the record, and -1 for all. It is 0 for a number with one value; -1 reads that,
 * too. Paths share such a value, unless cnc_rdparainfo3 tells kind 3: a write changes it for the others, too.
 *
 * While the controller locks its parameters, even reading them is RC_PROTECTED, until cnc_svr_protcancel
 * (protection.h). Diagnoses are never locked. Writes can be RC_PROTECTED for other reasons, too.
 */
#ifndef KALEP_PARAMS_H
#define KALEP_PARAMS_H

#include <kalep/types.h>

/* ---- Values ------------------------------------------------------------------------------------------- */

/* 12.345 is the value 12345 with 3 decimals. Long values can come with fewer.
 *
 * Lengths are in mm or inches. It is the machine's unit where group1 of cnc_rdparainfo2 is 0, and the unit of
 * programs where it is 1 or 3. axis_data.h tells both; for spindles and shared values, ask path 1. For
 * diagnoses, only the controller's screen does. A program can change its unit at any moment: write a length
 * back only in the unit that it was read in. Some lose digits in inches: save them in mm. */
typedef struct {
    int32_t value;
    int32_t decimals;
} ParamRealValue;

/* Types of values. Diagnoses have codes of their own, except in ParamInfo2Record and ParamInfoRecord. */
enum {
    PARAM_TYPE_BITS = 0, /* eight in a byte, with a sign: bit 7 alone is -128 */
    PARAM_TYPE_BYTE = 1,
    PARAM_TYPE_WORD = 2,
    PARAM_TYPE_TWO_WORD = 3,
    PARAM_TYPE_REAL = 4,

    DIAG_TYPE_BYTE = 0,
    DIAG_TYPE_WORD = 1,
    DIAG_TYPE_TWO_WORD = 2,
    DIAG_TYPE_BITS = 3,
    DIAG_TYPE_BITS2 = 4,
    DIAG_TYPE_REAL = 5
};

/* One number. Its type decides which of the arrays holds the values: cnc_rdparainfo2 and cnc_rddiaginfo2 tell
 * it. Some diagnoses have no sign: 140 in a byte reads as -116 here. cnc_rddiag_ext tells 140.
 *
 * With LIBOPT_AXIS_LIMIT_8, real values come and go as two_words, also in lists, without their decimals.
 * Those that are too long, such as a rapid feed with five places, read -1 then: don't write them back. */
typedef struct {
    int16_t number;
    int16_t axis; /* as it was asked for; 0 for a number with one value */
    union {
        int8_t bytes[96]; /* bits, too */
        int16_t words[96];
        int32_t two_words[96];
        ParamRealValue reals[96];
    } values;
} ParamDataRecord;

/* `length` is the size of the record in bytes: `sizeof *record`, or just 4 and what the values take. With
 * `common` 1, the values are those of the whole controller instead of the path. `axis` then counts all its
 * axes, spindles, paths or groups, and -1 means the first of these, as many as the path has axes or spindles
 * (all of them for cnc_rdparar3 and cnc_wrparas3). Functions with `common`, and cnc_rdparainfo3, set
 * LIBOPT_PARAM_COMMON to 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdparam(uint16_t handle, int16_t number, int16_t axis, int16_t length,
                                            ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdparam3(uint16_t handle, int16_t number, int16_t axis, int16_t length,
                                             int16_t common, ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdset(uint16_t handle, int16_t number, int16_t axis, int16_t length,
                                          ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_diagnoss(uint16_t handle, int16_t number, int16_t axis, int16_t length,
                                             ParamDataRecord* record);

/* All numbers that there are from `start` to `end`; RC_NUMBER for none. Some controllers leave numbers out: a
 * `start` among these is RC_NUMBER, whatever follows, unless LIBOPT_NO_GAP_SKIP is 1. `axis` has to fit each
 * number, as -1 does, else RC_ATTRIBUTE. Each begins with this record, at a multiple of 4 bytes, and its
 * values follow, as in ParamDataRecord. With 0xFF for the axis, there are as many as the controller can have
 * axes (`max_axes` of cnc_sysinfo, or 8 with LIBOPT_AXIS_LIMIT_8), some of them unused and 0; else one. */
typedef struct {
    uint16_t number;
    uint16_t type_and_axis; /* in the high and the low byte */
} ParamRangeRecord;

/* `length` is the room in the buffer in bytes. When the call succeeds, it is what was used, and `start` and
 * `end` are the first and the last number that were read. RC_LENGTH when not all find room: the three
 * arguments stay as they were. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdparar(uint16_t handle, int16_t* start, int16_t axis, int16_t* end,
                                            int16_t* length, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdparar3(uint16_t handle, int16_t* start, int16_t axis, int16_t* end,
                                             int16_t* length, int16_t common, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsetr(uint16_t handle, int16_t* start, int16_t axis, int16_t* end,
                                           int16_t* length, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_diagnosr(uint16_t handle, int16_t* start, int16_t axis, int16_t* end,
                                             int16_t* length, void* buffer);

/* The parameters by which the controller selects cutting conditions. Values with a flag below count only when
 * `flags` has it. What can't be read is 0, and the result RC_OK, also while parameters are locked.
 *
 *   type   ranges                           values0 to values8
 *      1   13630, 13631                     13610, 13612, 13614 ... 13626
 *      2   13632, 13633                     13611, 13613, 13615 ... 13627
 *      3   the numbers in 13628 and 13629   1660, 1772, 1788, 1789, 1790, 1737, 1769, 1783, 1432 */
typedef struct {
    ParamRangeRecord head;
    int32_t values[64];
} CutCondRange;

typedef struct {
    ParamRealValue values0[32]; /* of the axes, as all arrays */
    int32_t value1;
    int32_t reserved;
    ParamRealValue values2[32]; /* with flag 0x04 */
    ParamRealValue values3[32]; /* with flag 0x08 */
    uint8_t value4;             /* with flag 0x10 */
    uint8_t reserved4[3];
    ParamRealValue values5[32];
    uint16_t values6[32];
    ParamRealValue values7[32];
    ParamRealValue values8[32];
    CutCondRange ranges[2]; /* as cnc_rdparar writes them; those of type 3 with flags 0x200 and 0x400 */
} CutCondSelectRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdcdslctprmm(uint16_t handle, int16_t type, uint16_t* flags,
                                                 CutCondSelectRecord* conditions);
/* Sets parameter 13634 to `value`, 1 to 10 (RC_SYSTEM when that fails), and applies it. `kind` is 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_cdautoset(uint16_t handle, int16_t kind, int16_t value);

/* As many numbers as you like, each with what it is and its first 32 values. One that can't be read has type
 * -1, and the result is RC_OK all the same. With LIBOPT_AXIS_LIMIT_8, `type` tells nothing else.
 * `kind` is 0 instead of 5 and 7, except for parameters while LIBOPT_PARAM_COMMON is 1. */
typedef struct {
    uint32_t number;
    int16_t type; /* PARAM_TYPE_..., of a diagnosis DIAG_TYPE_... */
    int16_t kind; /* what it has a value for each of: 0 one value, 1 axes, 3 spindles, 5 paths, 7 groups */
    int16_t attributes; /* bits; 0x0002 marks a setting */
    int16_t attribute_code;
    ParamRealValue values[32]; /* whatever the type; 0 for those that it doesn't have */
} ParamExtRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdparam_ext(uint16_t handle, const uint32_t* numbers, int16_t count,
                                                ParamExtRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddiag_ext(uint16_t handle, const uint32_t* numbers, int16_t count,
                                               ParamExtRecord* records);

/* ---- Values with all digits --------------------------------------------------------------------------- */

/* Some controllers keep real values with more digits than 32 bits hold. All others answer RC_NO_OPTION. */
typedef struct {
    double value; /* 1.5 is 1500 with 3 decimals; can have a fraction */
    int32_t decimals;
    int32_t reserved;
} ParamReal64Value;

typedef struct {
    int16_t number;
    int16_t type; /* PARAM_TYPE_..., of a diagnosis DIAG_TYPE_... */
    int16_t axis;
    int16_t reserved;
    union {
        int8_t bytes[96];
        int16_t words[96];
        int32_t two_words[96];
        ParamReal64Value reals[96];
    } values;
} ParamData64Record;

/* `length` is the size of the record in bytes: 8, and what the values take. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdparam64(uint16_t handle, int16_t number, int16_t axis, int16_t length,
                                              int16_t common, ParamData64Record* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_diagnoss64(uint16_t handle, int16_t number, int16_t axis, int16_t length,
                                               ParamData64Record* record);

/* As cnc_diagnosr, with this record before the values of each number. */
typedef struct {
    int16_t number;
    int16_t type;
    int16_t axis; /* -1, not 0xFF, before the values of all */
    int16_t reserved;
} ParamRange64Record;

KALEP_EXPORT int16_t KALEP_CALL cnc_diagnosr64(uint16_t handle, int16_t* start, int16_t axis, int16_t* end,
                                               int16_t* length, void* buffer);

/* ---- A list of parameters, read again and again ------------------------------------------------------- */

/* What a parameter is, filled once by cnc_rdhsprminfo. */
typedef struct {
    uint16_t number; /* 0xFFFF: can't be read */
    uint16_t axis;   /* 0, or 0xFFFF for all */
    uint16_t size;   /* of what cnc_rdparar writes */
    uint16_t reserved[61];
} HsParamInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdhsprminfo(uint16_t handle, int32_t number, HsParamInfoRecord* info);

/* Both read the list. Each parameter has 8 bytes in `values` for every axis that the controller can have
 * (`max_axes` of cnc_sysinfo, also with LIBOPT_AXIS_LIMIT_8). They begin with its values, as in
 * ParamDataRecord. The first failure ends the list: 3210 and 3220 are RC_PROTECTED, unless they are 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdhsparam(uint16_t handle, int32_t count, const HsParamInfoRecord* infos,
                                              void* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdhsparamm(uint16_t handle, int32_t count, const HsParamInfoRecord* infos,
                                               void* values);

/* ---- Writing ------------------------------------------------------------------------------------------ */

/* One number, in the record in which it is read. `length` is exactly 4 and what the values take: 6 for one
 * word. With axis -1, there is a value for each axis or each spindle of the path. Where that is RC_LENGTH,
 * the controller wants max_axes values (cnc_sysinfo), also for spindles. Negative `decimals` stand for the
 * parameter's own; what it has no places for can be cut off. `common` is as above. Write settings with
 * cnc_wrset: the controller may take them while it refuses parameters. Don't write with
 * LIBOPT_PARAM_ALT_FIELD: reads give the second set of values then, but a write may change the first. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrparam(uint16_t handle, int16_t length, const ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrparam3(uint16_t handle, int16_t length, int16_t common,
                                             const ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrset(uint16_t handle, int16_t length, const ParamDataRecord* record);

/* The same with all digits. `length` is 8 and what the values take. The type means nothing here. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrparam64(uint16_t handle, int16_t length, int16_t common,
                                              const ParamData64Record* record);

/* Any numbers, in the list that cnc_rdparar and cnc_rdsetr fill; `length` is its size in bytes. A failure can
 * leave some of them written.
 *
 * Write a list that was read with axis -1 back on the same path: another one can have more axes, and gets 0
 * for these. It fits only controllers that can have as many axes, and handles with the same
 * LIBOPT_AXIS_LIMIT_8. Elsewhere parameters are missed or get values of others, even with RC_OK. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrparas(uint16_t handle, int16_t length, const void* list);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrparas3(uint16_t handle, int16_t length, int16_t common,
                                             const void* list);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrsets(uint16_t handle, int16_t length, const void* list);

/* As cnc_wrparam3, for a guidance parameter by its own number: 0, or 100 to 1399. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrglvnparam(uint16_t handle, int16_t length, int16_t common,
                                                const ParamDataRecord* record);

/* One number, without waiting for the controller. A real value needs PARAM_TYPE_REAL: with another type, its
 * `decimals` don't count, and 1.5 can become 0.015. What the controller makes of a value that is too large
 * for the parameter is up to it: 300 can become 44. */
typedef struct {
    uint32_t number;
    int16_t type; /* PARAM_TYPE_BITS to PARAM_TYPE_REAL; -1: the parameter's own type and decimals */
    int16_t axis;
    int32_t reserved;
    ParamRealValue values[96]; /* with axis -1, for as many axes as the controller can have */
} AsyncParamRecord;

/* cnc_end_async_wrparam answers RC_BUSY while the write runs, then RC_OK: how the write went is
 * (int16_t)*result, in the codes of types.h. Any handle of the process can fetch it, once: after that, it is
 * RC_NOT_AVAILABLE. Until then many other calls answer RC_BUSY, such as those that write, also in other
 * programs. */
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_wrparam(uint16_t handle, const AsyncParamRecord* parameter);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_wrparam(uint16_t handle, uint16_t* result);
/* 1 when the last call of the handle was refused because of such a write, or of another job that goes on
 * between calls, such as a transfer (devices.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_async_busy_state(uint16_t handle, uint16_t* state);

/* Settings that the controller collects until they are validated or cancelled. What they and the arguments
 * mean is up to the controller. */
typedef struct {
    uint8_t data[12];
} PresetParamRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_preset_prm(uint16_t handle, uint32_t count,
                                               const PresetParamRecord* settings);
KALEP_EXPORT int16_t KALEP_CALL cnc_validate_prm(uint16_t handle, uint16_t argument);
KALEP_EXPORT int16_t KALEP_CALL cnc_cancel_prm(uint16_t handle, uint16_t argument);

/* ---- Which numbers there are -------------------------------------------------------------------------- */

typedef struct {
    uint16_t lowest;
    uint16_t highest;
    uint16_t count; /* of the numbers that exist */
} ParamNumRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdparanum(uint16_t handle, ParamNumRecord* numbers);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsetnum(uint16_t handle, ParamNumRecord* numbers);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddiagnum(uint16_t handle, ParamNumRecord* numbers);

/* What each number from `start` on is. `previous` and `next` are the numbers before and behind those that
 * came. While `next` is above them, there are more: ask again from there. Else the list is complete. */
typedef struct {
    uint16_t number;
    uint16_t type; /* PARAM_TYPE_...; 5 of a diagnosis is eight bits, too */
    uint16_t kind; /* what it has a value for each of: 0 one value, 1 axes, 2 spindles, 3 paths, 4 groups */
    uint16_t group1, group2, group3, group4, group5; /* further attributes; group3 is 1 for a setting */
} ParamInfo2Record;

/* `count` is the room, then the records written. Only cnc_rdparainfo3 tells kinds 3 and 4: others say 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdparainfo2(uint16_t handle, int16_t start, int16_t* count,
                                                uint16_t* previous, uint16_t* next,
                                                ParamInfo2Record* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdparainfo3(uint16_t handle, int16_t start, int16_t* count,
                                                uint16_t* previous, uint16_t* next,
                                                ParamInfo2Record* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsetinfo2(uint16_t handle, int16_t start, int16_t* count,
                                               uint16_t* previous, uint16_t* next, ParamInfo2Record* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddiaginfo2(uint16_t handle, int16_t start, int16_t* count,
                                                uint16_t* previous, uint16_t* next,
                                                ParamInfo2Record* records);

/* The same in one word for each number. Bits 0 and 1 are the type (real: 0x1003). 0x0004 is added when each
 * axis has a value, 0x0104 when each spindle has one. */
typedef struct {
    uint16_t count;
    uint16_t previous;
    uint16_t next;
    struct {
        uint16_t number;
        uint16_t attributes;
    } entries[1]; /* and the others */
} ParamInfoRecord;

/* `count` is the entries that the list has room for. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdparainfo(uint16_t handle, int16_t start, uint16_t count,
                                               ParamInfoRecord* list);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsetinfo(uint16_t handle, int16_t start, uint16_t count,
                                              ParamInfoRecord* list);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddiaginfo(uint16_t handle, int16_t start, uint16_t count,
                                               ParamInfoRecord* list);

/* RC_OK when the controller has an optional function, else RC_NO_OPTION. Functions are bits of parameters:
 *
 *    function      0      1      2      3      4      5      6      7      8
 *   parameter   9928   9932   9922   9930   9933   9945   9945   9927   9943
 *         bit      0      6      7      0      3      1      4      1      4 */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdoptfuncinfo(uint16_t handle, int16_t function);

/* ---- Sets of parameters ------------------------------------------------------------------------------- */

/* Parameters can have other values in numbered sets, one of which is active. There are MCS sets, 1 to 6, and
 * S5S sets, 1 to 10; RC_NUMBER for others. Values and records are those of cnc_rdparam, cnc_wrparam and
 * cnc_rdparainfo2. While the controller locks its parameters, values of sets can be read, but not written.
 * cnc_mcs_wrparam and cnc_s5s_wrparam take -1 for set 1. cnc_s5s_rdparam can give the value of another axis,
 * either with -1 or with 1 to n. Before you write one back, see on the controller's screen which is right. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_rdparam(uint16_t handle, uint8_t set, int16_t number, int16_t axis,
                                                int16_t length, ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_s5s_rdparam(uint16_t handle, uint8_t set, int16_t number, int16_t axis,
                                                int16_t length, ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_wrparam(uint16_t handle, int16_t set, int16_t length,
                                                const ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_s5s_wrparam(uint16_t handle, int16_t set, int16_t length,
                                                const ParamDataRecord* record);

/* The active set. What -1 from cnc_mcs_rdactset means is up to the controller: don't hand it to a write. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_rdactset(uint16_t handle, int16_t* set);
KALEP_EXPORT int16_t KALEP_CALL cnc_s5s_rdactset(uint16_t handle, int16_t* set);
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_wractset(uint16_t handle, int16_t set);
KALEP_EXPORT int16_t KALEP_CALL cnc_s5s_wractset(uint16_t handle, int16_t set);

/* Which parameters the sets have, if any. Of MCS sets, a call tells 30 at most: ask again from `next` on. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_rdparainfo2(uint16_t handle, int16_t start, int16_t* count,
                                                    uint16_t* previous, uint16_t* next,
                                                    ParamInfo2Record* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_s5s_rdparainfo2(uint16_t handle, int16_t start, int16_t* count,
                                                    uint16_t* previous, uint16_t* next,
                                                    ParamInfo2Record* records);

/* The controller's counts of these parameters: 3 words for MCS sets, up to 1984 bytes for S5S sets. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_rdparanum(uint16_t handle, uint16_t* words);
KALEP_EXPORT int16_t KALEP_CALL cnc_s5s_rdparanum(uint16_t handle, void* counts);

/* The header of an MCS set: 103 bytes. A read may fill fewer, and a write sends all: clear them first. What
 * they and the flag of a write mean is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_rdheader(uint16_t handle, int16_t set, void* header);
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_wrheader(uint16_t handle, int16_t set, const void* header,
                                                 int8_t flag);

/* The parameters by which MCS sets are compared: up to 1984 bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcs_rdcompparam(uint16_t handle, void* parameters);

/* The name of an S5S set: up to 12 characters and a terminator. */
KALEP_EXPORT int16_t KALEP_CALL cnc_s5s_rdname(uint16_t handle, int16_t set, char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_s5s_wrname(uint16_t handle, int16_t set, const char* name);

/* ---- Guidance ----------------------------------------------------------------------------------------- */

/* The guidance functions of the controller have numbers of their own. Parameter 0 is 982, and 100 to 1399 are
 * 3700 to 4999; the diagnoses 0 to 3 are 1570, 710, 712 and 1543. Some controllers know these only here:
 * other functions answer RC_NUMBER, unless LIBOPT_NO_GAP_SKIP is 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdglvnparam(uint16_t handle, uint16_t number, int16_t axis,
                                                int16_t length, int16_t common, ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_glvndiagnoss(uint16_t handle, int16_t number, int16_t axis,
                                                 int16_t length, ParamDataRecord* record);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdglvnparainfo(uint16_t handle, int16_t start, int16_t* count,
                                                   uint16_t* previous, uint16_t* next,
                                                   ParamInfo2Record* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdglvndiaginfo(uint16_t handle, int16_t start, int16_t* count,
                                                   uint16_t* previous, uint16_t* next,
                                                   ParamInfo2Record* records);

#endif
