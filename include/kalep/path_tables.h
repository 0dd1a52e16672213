/*
 * Path table operation: tables for axes, spindles and auxiliary functions. cnc_ptdwnstart (programs.h)
 * downloads them.
 *
 * What tables, values, times and codes mean is up to the controller. Fields that are called reserved are not
 * written. Calls that name no path work on the handle's. All calls but those that clear, select and link
 * tables answer RC_NO_OPTION where the controller lacks the option.
 */
#ifndef KALEP_PATH_TABLES_H
#define KALEP_PATH_TABLES_H

#include <kalep/types.h>

/* ---- Conversion --------------------------------------------------------------------------------------- */

/* Starts the conversion of table data. `paths` has 10 flags, one for each path: 0 or 1, else RC_ATTRIBUTE.
 * What the controller answers takes their place. */
KALEP_EXPORT int16_t KALEP_CALL cnc_startptcnv(uint16_t handle, uint16_t* paths);

/* What the controller tells about the conversion: 10 of each. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptcnvinfo(uint16_t handle, uint16_t* words1, uint32_t* values,
                                                uint16_t* words2);

typedef struct {
    uint16_t words1[2][10];
    uint32_t values[2][10];
    uint16_t words2[2][10];
} PtConversionInfo2;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptcnvinfo2(uint16_t handle, PtConversionInfo2* info);

/* The alarm of a conversion, and two texts, which need 242 and 130 bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptcnvalm(uint16_t handle, uint32_t* alarm, char* text1, char* text2);

/* Another alarm, without texts. When it comes is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptexedistalm(uint16_t handle, uint32_t* alarm);

/* ---- Tables ------------------------------------------------------------------------------------------- */

/* Clear the tables, select their data, select their type, and link them, with a value or without. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clrptdata(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_slctptdata(uint16_t handle, int16_t data);
KALEP_EXPORT int16_t KALEP_CALL cnc_slctpttype(uint16_t handle, int16_t type);
KALEP_EXPORT int16_t KALEP_CALL cnc_ptlink(uint16_t handle, int16_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_ptlink2(uint16_t handle);

/* The stop time of the tables: 0 to 99999999.999999, else RC_DATA. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptstoptime(uint16_t handle, double* time);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrptstoptime(uint16_t handle, double time);

/* The size of a table's commands. Only as many bytes are written as the controller answers, but there has to
 * be room for 1984. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptcmdsize(uint16_t handle, int16_t value, void* size);

typedef struct {
    uint32_t word;
    int8_t count; /* comments wanted, 0 to 10, then those that were read */
    uint8_t byte;
    uint8_t reserved[2];
    char lines[10][32]; /* have no terminator when they fill their fields */
} PtCommentRecord;

/* The first comments. Only `count` has to be set before. RC_BUSY while the controller changes them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptcomment(uint16_t handle, PtCommentRecord* comment);

/* ---- What runs ---------------------------------------------------------------------------------------- */

/* The states of the tables that an axis, a spindle or the auxiliary functions run. There are two kinds of
 * tables, 0 and 1 (else RC_ATTRIBUTE). Axes and spindles are those of the path, from 1 on (else RC_DATA).
 * Clear the record before: where there are no tables of the kind, RC_OK leaves it as it was. */
typedef union {
    struct {
        double values[4];
        uint16_t words[7];
        uint16_t reserved;
    } kind0;
    struct {
        double values[3];
        uint32_t dwords[2];
        uint16_t words[6];
        uint16_t reserved[2];
    } kind1;
} PtAxisStatus;

typedef union {
    struct {
        double values[4];
        uint32_t dwords[3];
        uint16_t words[4];
        uint8_t byte1, reserved1;
        uint8_t byte2, reserved2;
    } kind0;
    struct {
        double values[3];
        uint32_t dwords[2];
        uint16_t words[4];
    } kind1;
} PtSpindleStatus;

typedef union {
    struct {
        double values[3];
        uint32_t dwords[3];
        uint16_t words[8];
        uint16_t reserved[2];
    } kind0;
    struct {
        double values[2];
        uint32_t dwords[2];
        uint16_t words[6];
        uint16_t reserved[2];
    } kind1;
} PtFunctionStatus;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdptaxitablestatus(uint16_t handle, uint16_t kind, int16_t axis,
                                                       PtAxisStatus* status);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptsptablestatus(uint16_t handle, uint16_t kind, int16_t spindle,
                                                      PtSpindleStatus* status);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdptaxfunctablestatus(uint16_t handle, uint16_t kind,
                                                          PtFunctionStatus* status);

/* ---- What ran ----------------------------------------------------------------------------------------- */

/* The controller keeps histories of the tables that ran, each for all paths. Which one is the newest is up
 * to it. Histories, paths, and the axes and spindles of a path count from 1; RC_NUMBER for one that is not
 * there. RC_BUSY when the controller has changed the history meanwhile: read it again. If RC_BUSY stays,
 * with a detail error (cnc_getdtailerr) from 21 to 27, the history has no such data. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpthis_num(uint16_t handle, int32_t* count);

typedef struct {
    uint16_t word;
    uint8_t bytes[5];
    uint8_t reserved1;
    uint8_t zeros1[1];
    uint8_t reserved2[3];
    uint32_t dword;
    uint8_t byte;
    uint8_t zeros2[3];
} PtHistoryGeneral;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpthis_gb(uint16_t handle, int16_t history, PtHistoryGeneral* general);

typedef struct {
    double value;
    uint16_t words1[2];
    uint32_t dword;
    uint16_t word2;
    uint8_t bytes[5];
    uint8_t zero;
} PtHistoryPath;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpthis_pt(uint16_t handle, int16_t history, int16_t path,
                                               PtHistoryPath* data);

typedef struct {
    double values[8];
    uint32_t dwords[3];
    uint16_t words[4];
    uint8_t bytes[11];
    uint8_t zero;
} PtHistoryAxis;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpthis_ax(uint16_t handle, int16_t history, int16_t path, int16_t axis,
                                               PtHistoryAxis* data);

/* The values, the first two dwords, the words and the last two bytes belong to the spindle's axis. They are 0
 * when it has none; bytes[6] is above 127 then. */
typedef struct {
    double values[6];
    uint32_t dwords[7];
    uint16_t words[3];
    uint8_t bytes[11];
    uint8_t zeros[3];
} PtHistorySpindle;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpthis_sp(uint16_t handle, int16_t history, int16_t path,
                                               int16_t spindle, PtHistorySpindle* data);

typedef struct {
    double values[4];
    uint32_t dwords[6];
    uint16_t words[3];
    uint8_t bytes[4];
    uint8_t zeros[6];
} PtHistoryAuxiliary;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpthis_aux(uint16_t handle, int16_t history, int16_t path,
                                                PtHistoryAuxiliary* data);

typedef struct {
    uint8_t flag;
    int8_t value;
    uint16_t number;
} PtHistoryLogEntry;

/* The last entries of a log, which has up to 127. `log` is 1 for that of an axis and 2 of a spindle, whose
 * number is `second`, or 3 for that of the path; else RC_ATTRIBUTE. `count` is the room, then the entries
 * read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpthis_log(uint16_t handle, int16_t history, int16_t log, int16_t path,
                                                int16_t second, uint32_t* count, PtHistoryLogEntry* entries);

#endif
