/*
 * Learning control: the controller keeps what it has learned as numbered data. Everything here speaks of the
 * handle's path (cnc_setpath). What is called `a`, `b` and `text` means what the controller's learning
 * function says.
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

/* A list of it. `count` is the room in records, then how many were read, up to the first that is not in use.
 * The first 100 bytes of the records also go to the controller, so clear what you don't mean to send. */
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

/* `count` is the room in records, then how many of those that were read are in use. The others stand between
 * them, and nothing tells how many were read: set all states to 0xFF before, and look at each afterwards. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlrnprfcmnt(uint16_t handle, int16_t first, int16_t b, int16_t* count,
                                                 LearnProfileComment* comments);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlrnprf(uint16_t handle, int16_t a, int16_t b, const char* text);

/* ---- Learned data ------------------------------------------------------------------------------------- */

/* The controller clears the current data, backs up what it has learned, and restores it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clrlrncrnt(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_backuplrn(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_restorlrn(uint16_t handle);

/* It punches the current data out to a device or file, named as for cnc_punch_data (devices.h), and reads
 * them in again. The transfer runs by itself: the last three stop it, answer its state as their result, and
 * read its three words, of kind 0 to 2. The words are 0 on a controller that doesn't tell them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_punchlrncrnt(uint16_t handle, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_readlrncrnt(uint16_t handle, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_stoplrntrns(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_statlrntrns(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlrntrnsdata(uint16_t handle, int16_t kind, uint16_t* words);

#endif
