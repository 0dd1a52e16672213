/*
 * The controller's auxiliary functions: an operation of their own, the data that it works on, and a table of
 * extended data.
 *
 * Functions answer RC_NO_OPTION where the controller lacks the option. With RC_DATA the detail error
 * (cnc_getdtailerr) tells why: 1 or 2 for an argument behind the handle that is null, 3 for data that the
 * controller refused.
 *
 * A count is what there is room for or what is given, then what was read or done; RC_LENGTH for 0 and for
 * more than 1000.
 */
#ifndef KALEP_AUXILIARY_H
#define KALEP_AUXILIARY_H

#include <kalep/types.h>

/* ---- The operation ------------------------------------------------------------------------------------ */

typedef struct {
    uint16_t selector; /* 0, else RC_NUMBER */
    uint16_t values[3];
} AuxStartRecord;

/* Starts the operation; cnc_canaux cancels it. Values that the controller refuses have the detail error 2
 * here. */
KALEP_EXPORT int16_t KALEP_CALL cnc_startaux(uint16_t handle, const AuxStartRecord* start);
KALEP_EXPORT int16_t KALEP_CALL cnc_canaux(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_getstsaux(uint16_t handle, uint16_t* state);

typedef struct {
    uint16_t reserved; /* 0 */
    uint16_t groups[3][6];
} AuxInfoRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_getinfoaux(uint16_t handle, AuxInfoRecord* info);

/* ---- Its data ----------------------------------------------------------------------------------------- */

typedef struct {
    uint16_t number;
    uint8_t data[26];
} AuxDataRecord;

typedef struct {
    uint8_t data[8];
} AuxOverRecord;

typedef struct {
    uint16_t first, second;
} AuxRegNumRecord;

/* How many data are registered. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getauxregnum(uint16_t handle, AuxRegNumRecord* numbers);

/* Reads the data with the numbers from `start` (below 1000) on. `kind` is 0 to 3, or -1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getauxdatar(uint16_t handle, int16_t kind, uint16_t start,
                                                uint16_t* count, AuxDataRecord* records);

/* Reads the records that overflowed. RC_LENGTH for a `count` above 20. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getauxoverdatar(uint16_t handle, uint16_t* count, AuxOverRecord* records);

/* Deletes data: 0 those of the kinds 0 and 2, 1 those of kind 1, 2 those of the kinds 0 to 2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_delallauxdata(uint16_t handle, uint16_t kind);

/* ---- Extended data ------------------------------------------------------------------------------------ */

/* Values are 0 to 99999999, of type 3 also negative. */
typedef struct {
    uint16_t number; /* given by the controller */
    uint16_t type;   /* 0 to 3 */
    int32_t value1, value2;
} ExAuxRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_getexauxregnum(uint16_t handle, uint16_t* number);

/* Reads them as cnc_getauxdatar does the others. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getexauxr(uint16_t handle, int16_t kind, uint16_t start, uint16_t* count,
                                              ExAuxRecord* records);

/* Writes the whole table, or adds to it. The records get their numbers. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setallexauxr(uint16_t handle, ExAuxRecord* records, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_addexauxr(uint16_t handle, ExAuxRecord* records, uint16_t* count);

/* Changes or deletes data by their numbers. */
KALEP_EXPORT int16_t KALEP_CALL cnc_updexauxr(uint16_t handle, const ExAuxRecord* records, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_delexauxr(uint16_t handle, const uint16_t* numbers, uint16_t* count);

#endif
