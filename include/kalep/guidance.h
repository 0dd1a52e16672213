/*
 * What the controller advises to its alarms, its maintenance data and its remote diagnosis.
 *
 * All calls work on the handle's path (cnc_setpath). What isn't explained here is up to the controller. All
 * but the remote diagnosis answers RC_NO_OPTION where the controller lacks the option. A text that fills its
 * field has no terminator.
 */
#ifndef KALEP_GUIDANCE_H
#define KALEP_GUIDANCE_H

#include <kalep/types.h>

/* ---- Guidance to alarms ------------------------------------------------------------------------------- */

/* Stands for an alarm with guidance, or for a message. Hand it on as it was read. */
typedef struct {
    uint32_t value;
    uint16_t words[4]; /* the last one is 0 in keys that were read */
} MdgMessageKey;

/* How many alarms have guidance, and their keys from number `start` on, from 0. `count` is the room for keys,
 * then how many were read: 0 to 20. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdalmnum(uint16_t handle, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdalminfo(uint16_t handle, int32_t start, int32_t* count,
                                                  MdgMessageKey* keys);

/* A message. */
typedef struct {
    uint32_t value;
    uint16_t attribute;
    uint16_t reserved;
    char texts[4][4];
    char title[20];
    char short_text[100];
    char text[300];
} MdgMessageRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdmsg(uint16_t handle, const MdgMessageKey* key,
                                              MdgMessageRecord* message);

/* Its guidance flow. */
typedef struct {
    uint16_t words1[3];
    uint16_t reserved;
    char text[400];
    uint16_t words2[2];
} MdgFlowRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdflow(uint16_t handle, int16_t a, int16_t b,
                                               const MdgMessageKey* key, MdgFlowRecord* flow);

/* Its detail text. */
typedef struct {
    char text[1600];
    uint32_t value;
} MdgDetailMessage;
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rddtmsg(uint16_t handle, int16_t a, const MdgMessageKey* key,
                                                MdgDetailMessage* detail);

/* The messages in their order: cnc_mdg_rdmsgnum counts them, cnc_mdg_msgsrch searches for one, and
 * cnc_mdg_rdmsgordr reads those from number `start` on, from 0. There, `count` is the messages wanted, then
 * those that were read, even 0. After a failure it is as it was, though some may have been read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdmsgnum(uint16_t handle, int16_t a, int32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_msgsrch(uint16_t handle, int16_t a, int32_t b, int32_t* found);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdmsgordr(uint16_t handle, int16_t a, int32_t start, int32_t* count,
                                                  MdgMessageRecord* messages);

/* Three numbers and a key, as the controller has them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdcontinfo(uint16_t handle, uint16_t* word, int32_t* value1,
                                                   int32_t* value2, MdgMessageKey* key);

/* An alarm's number in the controller's order, and what is latched of it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdorderalmno(uint16_t handle, const MdgMessageKey* key,
                                                     int32_t* number);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdlatchedalm(uint16_t handle, const MdgMessageKey* key,
                                                     uint16_t* word);

/* One of the controller's views of its alarms. Types 1 to 7 are those of an axis, 101 to 108 of a spindle,
 * `number` from 1 on: RC_ATTRIBUTE for one that the node can't have. Type 201 takes any number. Mode 0 asks
 * nothing and reads zeros. */
typedef union {
    struct {
        uint32_t values[4];
        uint16_t word, reserved, words[4];
    } type1;
    struct {
        uint32_t value;
        uint16_t words[8];
    } type2;
    struct {
        struct {
            uint16_t word, reserved, words[2];
        } parts[3];
        uint16_t words[3];
        uint8_t bytes[2];
    } type3, type103;
    struct {
        uint16_t word, reserved, words[2];
        uint8_t bytes[8];
    } type4, type104;
    struct {
        uint16_t words[3];
        uint8_t bytes[6];
    } type5, type105;
    uint16_t type6[16], type7[10], type106[8], type108[10];
    struct {
        uint32_t value;
        uint16_t word;
        uint8_t bytes[6];
        uint32_t values[2];
    } type101;
    struct {
        uint32_t values[5];
        uint16_t words[4];
        uint8_t bytes[4];
    } type102;
    struct {
        struct {
            uint8_t byte, reserved[3];
        } first;
        uint16_t words1[2];
        struct {
            uint8_t byte, reserved[3];
        } second;
        uint16_t words2[10];
    } type107;
    struct {
        uint32_t value;
        char text[36];
        uint8_t bytes[6];
    } type201;
} MdgAlarmView;
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdalminfoview2(uint16_t handle, uint16_t type, int16_t mode,
                                                       int16_t number, MdgAlarmView* view);

/* ---- Data behind the guidance ------------------------------------------------------------------------- */

/* A recorded wave of kind 0 or 1, by its number from 0 on. When the controller refuses it or its rest, the
 * result can be RC_OK with fewer samples, or none. */
typedef struct {
    uint32_t samples[500];
    uint16_t word;
    uint16_t sample_count;
    uint16_t words[5];
    uint8_t bytes[2];
} MdgWaveData;
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdwvdata(uint16_t handle, int16_t number, int8_t kind,
                                                 MdgWaveData* wave);

/* The simulated heat and the load levels of an axis (kind 0) or a spindle (kind 1) of the path, from 1 on, or
 * of all with number -1. `length` is the room in bytes: 4, and 2 for each value. These controllers have no
 * such values, and all read 0. */
typedef struct {
    uint16_t kind;
    int16_t number;
    uint16_t values[96];
} MdgAxisValues;
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdheatsimlt(uint16_t handle, uint16_t kind, int16_t number,
                                                    int16_t length, MdgAxisValues* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdloadlvl(uint16_t handle, uint16_t kind, int16_t number,
                                                  int16_t length, MdgAxisValues* values);

/* Read the state of the guidance's monitor, always 0 on these controllers, and clear the monitor. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_monistat(uint16_t handle, uint16_t* state);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_moniclear(uint16_t handle);

/* What the controller tells about its guidance. `info` needs room for 1984 bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mdg_rdsysinfo(uint16_t handle, int16_t a, void* info);

/* ---- Maintenance data --------------------------------------------------------------------------------- */

/* They are locked by a password of up to 16 characters; what follows isn't sent. `selector` tells which data
 * are meant. Freeing the handle doesn't lock them again. After RC_DATA, the detail error (cnc_getdtailerr)
 * often has the controller's reason. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mdd_unlock(uint16_t handle, int16_t selector, const char* password);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdd_lock(uint16_t handle, int16_t selector);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdd_setpassword(uint16_t handle, int16_t selector, const char* password);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdd_register(uint16_t handle, int16_t selector);

/* What is known about them, and their switch. */
typedef struct {
    uint16_t words[8];
    uint32_t values[2];
    uint16_t word;
} MddInfo;
KALEP_EXPORT int16_t KALEP_CALL cnc_mdd_rdinfo(uint16_t handle, int16_t selector, MddInfo* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdd_setswitch(uint16_t handle, int16_t selector, uint16_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_mdd_getswitch(uint16_t handle, int16_t selector, uint16_t* value);

/* ---- Remote diagnosis --------------------------------------------------------------------------------- */

/* Start and stop the diagnosis, read its state, and change its setting for inquiries. Freeing the handle
 * doesn't stop it. `diagnosis` is an output. */
typedef struct {
    uint8_t bytes[48];
} RemoteDiagRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_startrmtdgn(uint16_t handle, int8_t selector, int16_t mode,
                                                    RemoteDiagRecord* diagnosis);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_stoprmtdgn(uint16_t handle, int8_t selector, int16_t mode);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_rdrmtdgn(uint16_t handle, int8_t selector, uint16_t* state,
                                                 RemoteDiagRecord* diagnosis);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_chginquiry(uint16_t handle, int8_t selector, int16_t setting);

#endif
