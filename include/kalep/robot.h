/*
 * The robot link: signals between the controller and a robot, with their names, groups of signals, alarm
 * messages and the settings of the link. What kinds, selectors, bytes and words mean is up to the controller.
 *
 * Numbers count from 0. `count` is the number of records that are wanted or given, then of those that were
 * read or taken: also with RC_OK, these may be fewer. Functions refuse a wrong kind with RC_ATTRIBUTE, a
 * wrong number with RC_NUMBER and a wrong count with RC_LENGTH. Texts are in the controller's own coding:
 * keep to ASCII. They must end within their fields, else RC_DATA.
 */
#ifndef KALEP_ROBOT_H
#define KALEP_ROBOT_H

#include <kalep/types.h>

/* ---- Signals ------------------------------------------------------------------------------------------ */

/*  kind              1   2  3  4    5    6   7
 *  signals          24  24  8  8  216  232  16
 *  at once, up to   24  24  8  8   32   32  16 */

typedef struct {
    uint8_t bytes[2];
    uint16_t word;
    uint8_t data[76];
} RoboSignalRecord;

/* Reads signals. `selector`: 0 or 1, else RC_DATA. After a failure `count` tells how many came before it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_rdsignals(uint16_t handle, uint8_t selector, int8_t kind,
                                                   uint16_t start, uint16_t* count,
                                                   RoboSignalRecord* records);

/* Names signals of all kinds but 7. When fewer are taken, `count` doesn't tell which: write all again. */
typedef struct {
    char text[76];
} RoboSignalName;
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_wrsignalname(uint16_t handle, int8_t kind, uint16_t start,
                                                      uint16_t* count, const RoboSignalName* names);

/* Read, write and clear signals of the kinds 1 and 2, which have 256 each here, up to 16 at once. They may
 * be others than above: write back only what cnc_robo_rdsignals2 has read. `selector`, 0 or 1, makes no
 * difference. What a write changes, names or states, and what is cleared, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_rdsignals2(uint16_t handle, uint8_t selector, int8_t kind,
                                                    uint16_t start, uint16_t* count,
                                                    RoboSignalRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_wrsignals2(uint16_t handle, int8_t kind, uint16_t start,
                                                    uint16_t count, const RoboSignalRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_clrsignals(uint16_t handle);

/* A selection of 16 signals, of which `number` is the first one that is wanted. The numbers in the records
 * may count from 1: read a selection that you know before you write any. */
typedef struct {
    int8_t kind; /* 0 to 6 */
    uint8_t byte;
    uint16_t number; /* up to 24 with the kinds 1 and 2, 8 with 3 and 4, else 256 */
} RoboSelectedSignal;
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_rdselectedsignals(uint16_t handle, uint16_t number, uint16_t* count,
                                                           RoboSelectedSignal* records);

/* RC_DATA with the detail (cnc_getdtailerr) 1 for a wrong kind and 2 for a wrong number. */
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_wrselectedsignals(uint16_t handle, uint16_t number, uint16_t* count,
                                                           const RoboSelectedSignal* records);

/* ---- Groups ------------------------------------------------------------------------------------------- */

/* There are 16 of them. What stands where in an entry of the list is up to the controller. */

typedef struct {
    uint8_t data[300];
} RoboGroupListEntry;
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_rdgrouplist(uint16_t handle, uint16_t start, uint16_t* count,
                                                     RoboGroupListEntry* groups);

/* Replaces the whole group. RC_DATA with the detail 2 or 3 when the first or the second text is too long. */
typedef struct {
    uint8_t byte;
    char text1[213];
    char text2[33];
} RoboGroupRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_wrgroup(uint16_t handle, uint16_t group,
                                                 const RoboGroupRecord* data);

/* Selects a group. All paths must be in the mode 1 or 3 of cnc_statinfo (RC_MODE), and none may have a
 * program that runs or is held. Look for one before, in the way that status.h tells: the call refuses only
 * some, with RC_REJECTED. */
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_selectgroup(uint16_t handle, uint16_t group);

/* ---- Alarm messages ----------------------------------------------------------------------------------- */

/* There are 4 of them. */
typedef struct {
    char text[152];
} RoboAlarmMessage;
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_rdalmmsg(uint16_t handle, uint16_t number, uint16_t* count,
                                                  RoboAlarmMessage* messages);
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_wralmmsg(uint16_t handle, uint16_t number, uint16_t* count,
                                                  const RoboAlarmMessage* messages);

/* ---- Settings ----------------------------------------------------------------------------------------- */

typedef struct {
    struct {
        uint8_t kind; /* 1 to 5; 0: the entry is not checked */
        uint8_t type; /* 5 or 12; in the first entry also 2, in the others also 3 */
        uint16_t value;
    } entries[3];
    int8_t byte; /* of the last entry, below 8 */
    uint8_t bytes[3];
    uint16_t words[2]; /* below 1000 */
    uint8_t bytes2[4];
} RoboComSetting;
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_rdcomsetting(uint16_t handle, RoboComSetting* setting);

/* Bits 0 to 2 of `mask` stand for the entries, 3 and 4 for the words. The controller gets the whole record:
 * change one that you have read. The detail of RC_DATA is 1, 4, 7 for the kind of an entry, 2, 5, 8 for its
 * type, 10 for the byte, 11 and 12 for the words; 3, 6 and 9 are up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_wrcomsetting(uint16_t handle, uint16_t mask,
                                                      const RoboComSetting* setting);

/* The properties that the link has when the power comes on. Only as many bytes are written as the controller
 * answers, but there has to be room for 1984. */
KALEP_EXPORT int16_t KALEP_CALL cnc_robo_rdponprop(uint16_t handle, void* properties);

#endif
