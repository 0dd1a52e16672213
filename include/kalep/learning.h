/*
 * Learning control: the controller keeps what it has learned as numbered data, for each path. What the fields
 * and the arguments `a`, `b` and `text` mean, and whether numbers count from 0 or 1, is up to the controller.
 */
#ifndef KALEP_LEARNING_H
#define KALEP_LEARNING_H

#include <kalep/types.h>

/* ---- Information -------------------------------------------------------------------------------------- */

/* What the controller knows about numbered data. The second record has room for more values. */
typedef struct {
    uint32_t values[8];
    uint8_t byte;
    uint32_t more_values[4];
    uint16_t words[6];
    uint32_t last_values[8];
    uint8_t last_byte;
} LearnInfo;
typedef struct {
    uint32_t values[8];
    uint8_t byte;
    uint32_t more_values[20];
    uint16_t words[6];
    uint32_t last_values[8];
    uint8_t last_byte;
} LearnInfo2;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlrninfo(uint16_t handle, int16_t number, LearnInfo* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlrninfo2(uint16_t handle, int16_t number, LearnInfo2* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlrninfo(uint16_t handle, int16_t a, int16_t b, const char* text);

/* A list of this information. `count` is the room in records, then how many were read, up to the first that
 * is not in use. Clear the records before: what they hold goes to the controller. */
typedef struct {
    uint8_t data[70];
    uint8_t state; /* 0xFF: not in use */
    uint8_t reserved;
} LearnInfoL;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlrninfol(uint16_t handle, int16_t a, int16_t b, int16_t* count,
                                               LearnInfoL* infos);

/* ---- Profiles ----------------------------------------------------------------------------------------- */

typedef struct {
    uint8_t number;
    char comment[17];
    uint8_t state; /* 0xFF: not in use */
    uint8_t reserved;
} LearnProfileComment;

/* Profiles from `first` on. `count` is the room in records, then how many are in use. Others may stand
 * between them: set all states to 0xFF before, look at each afterwards, and go on at `first` + room. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlrnprfcmnt(uint16_t handle, int16_t first, int16_t b, int16_t* count,
                                                 LearnProfileComment* comments);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlrnprf(uint16_t handle, int16_t a, int16_t b, const char* text);

/* ---- Learned data ------------------------------------------------------------------------------------- */

/* Clear the current data; back up what has been learned; restore it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clrlrncrnt(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_backuplrn(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_restorlrn(uint16_t handle);

/* The controller sends the current data to a device or file, named as for cnc_punch_data (devices.h), or
 * reads them in from there. The transfer may go on after the call; cnc_stoplrntrns stops it. cnc_statlrntrns
 * tells its state by its result, in codes of the controller: RC_OK needn't mean that it is complete. */
KALEP_EXPORT int16_t KALEP_CALL cnc_punchlrncrnt(uint16_t handle, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_readlrncrnt(uint16_t handle, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_stoplrntrns(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_statlrntrns(uint16_t handle);
/* Three words about the transfer, of kind 0 to 2; others mean 0. Where there are none, the words are 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlrntrnsdata(uint16_t handle, int16_t kind, uint16_t* words);

#endif
