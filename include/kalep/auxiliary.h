/*
 * The controller's auxiliary functions: an operation of their own, the data that it works on, and a table of
 * extended data.
 *
 * RC_NO_OPTION where the controller lacks the option. RC_DATA: the controller refused the data, and the
 * detail error (cnc_getdtailerr) is 3; it is 1 or 2 for an argument that is null.
 *
 * `count` is the room, or the records given: 1 to 1000. It becomes how many were read or done, also after a
 * failure. What numbers, kinds and values mean is up to the controller.
 */
#ifndef KALEP_AUXILIARY_H
#define KALEP_AUXILIARY_H

#include <kalep/types.h>

/* ---- The operation ------------------------------------------------------------------------------------ */

typedef struct {
    uint16_t selector; /* 0, else RC_NUMBER */
    uint16_t values[3];
} AuxStartRecord;

/* Starts the operation, cancels it, and reads its state. Freeing the handle doesn't cancel it. When the
 * controller refuses the values of a start, the detail error is 2, not 3. */
KALEP_EXPORT int16_t KALEP_CALL cnc_startaux(uint16_t handle, const AuxStartRecord* start);
KALEP_EXPORT int16_t KALEP_CALL cnc_canaux(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_getstsaux(uint16_t handle, uint16_t* state);

typedef struct {
    uint16_t reserved;     /* 0 */
    uint16_t groups[3][6]; /* a summary of the operation */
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

/* Reads the data from number `start` on, which is below 1000. `kind` is 0 to 3, or -1. To go on, start
 * behind the number of the last record, as numbers can be missing. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getauxdatar(uint16_t handle, int16_t kind, uint16_t start,
                                                uint16_t* count, AuxDataRecord* records);

/* Reads the records that overflowed, with a `count` of at most 20. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getauxoverdatar(uint16_t handle, uint16_t* count, AuxOverRecord* records);

/* Deletes all data of some kinds: `kind` 0 deletes kinds 0 and 2, 1 deletes kind 1, and 2 kinds 0 to 2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_delallauxdata(uint16_t handle, uint16_t kind);

/* ---- Extended data ------------------------------------------------------------------------------------ */

/* Values are 0 to 99999999, of type 3 also negative. */
typedef struct {
    uint16_t number; /* given by the controller */
    uint16_t type;   /* 0 to 3 */
    int32_t value1, value2;
} ExAuxRecord;

/* The same as cnc_getauxregnum and cnc_getauxdatar, for these data. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getexauxregnum(uint16_t handle, uint16_t* number);
KALEP_EXPORT int16_t KALEP_CALL cnc_getexauxr(uint16_t handle, int16_t kind, uint16_t start, uint16_t* count,
                                              ExAuxRecord* records);

/* Write the whole table anew, or add to it. The records get their numbers. cnc_setallexauxr can be RC_OK
 * though the controller took fewer records: look at `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setallexauxr(uint16_t handle, ExAuxRecord* records, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_addexauxr(uint16_t handle, ExAuxRecord* records, uint16_t* count);

/* Change or delete data by their numbers. */
KALEP_EXPORT int16_t KALEP_CALL cnc_updexauxr(uint16_t handle, const ExAuxRecord* records, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_delexauxr(uint16_t handle, const uint16_t* numbers, uint16_t* count);

#endif
