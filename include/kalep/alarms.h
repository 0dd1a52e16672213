/*
 * What the controller tells its operator: alarms and messages. And its analog values.
 *
 *     AlarmMessageRecord2 alarms[10];
 *     int16_t count = 10;
 *     if (cnc_rdalmmsg2(handle, -1, &count, alarms) == RC_OK)
 *         for (int i = 0; i < count; i++) printf("%d %.64s\n", alarms[i].number, alarms[i].text);
 *
 * Everything here speaks of the handle's path (cnc_setpath). Texts are padded with zeros; one that fills its
 * field has no terminator. In UTF-16, `length` counts characters, and Japanese, Chinese and Korean texts can
 * be cut off at half of their field.
 */
#ifndef KALEP_ALARMS_H
#define KALEP_ALARMS_H

#include <kalep/types.h>

/* ---- Which alarms are pending ------------------------------------------------------------------------- */

/* Alarms are of 32 kinds, 0 to 31. A kind of which one is pending has its bit set. */
KALEP_EXPORT int16_t KALEP_CALL cnc_alarm2(uint16_t handle, uint32_t* kinds);

typedef struct {
    int16_t reserved[2]; /* not written */
    int16_t kinds;       /* without those from 16 on; with LIBOPT_AXIS_LIMIT_8, bit 14 stands for them, too */
} AlarmRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_alarm(uint16_t handle, AlarmRecord* alarm);

/* ---- Each alarm --------------------------------------------------------------------------------------- */

/* Here and in the next section, `type` is a kind of alarms, or -1 for all. With LIBOPT_AXIS_LIMIT_8,
 * 14 means the kinds 16 to 31; without, it is RC_ATTRIBUTE. A record's `length` leaves out the terminator.
 *
 * While there are alarms, these calls ask the controller, and can wait (handles.h).
 *
 * With RC_OK, alarms can be missing: those without room, and one whose text the controller refuses, with
 * the rest of its kind. cnc_alarm2 still tells all kinds, and cnc_rdalminfo with `form` 0 all numbers. */

typedef struct {
    int32_t number;
    int16_t kind;
    int16_t axis; /* from 1 on, of kind 9 a spindle; 0: none */
    int16_t reserved;
    int16_t length;
    char text[32]; /* an axis comes first: (X)AXIS LIMIT */
} AlarmMessageRecord;

typedef struct {
    int32_t number;
    int16_t kind;
    int16_t axis;
    int16_t reserved;
    int16_t length;
    char text[64];
} AlarmMessageRecord2;

typedef struct {
    int32_t number;
    int16_t kind;
    int16_t axis;
    int16_t reserved;
    int16_t length;
    char text[256];
} AlarmMessageRecord3;

/* `count` is the room, then the alarms written. cnc_rdalmmsg stops at 64 of them, cnc_rdalmmsg2 at 38. Some
 * controllers don't know cnc_rdalmmsg3: as soon as there is an alarm, it answers RC_NOT_AVAILABLE. Then call
 * cnc_rdalmmsg2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmmsg(uint16_t handle, int16_t type, int16_t* count,
                                             AlarmMessageRecord* alarms);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmmsg2(uint16_t handle, int16_t type, int16_t* count,
                                              AlarmMessageRecord2* alarms);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmmsg3(uint16_t handle, int16_t type, int16_t* count,
                                              AlarmMessageRecord3* alarms);

/* The same with texts in UTF-16. */
typedef struct {
    int32_t number;
    int16_t kind;
    int16_t axis;
    int16_t reserved;
    int16_t length;
    uint16_t text[64];
} AlarmMessageWideRecord2;

typedef struct {
    int32_t number;
    int16_t kind;
    int16_t axis;
    int16_t reserved;
    int16_t length;
    uint16_t text[256];
} AlarmMessageWideRecord3;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmmsg2_w(uint16_t handle, int16_t type, int16_t* count,
                                                AlarmMessageWideRecord2* alarms);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmmsg3_w(uint16_t handle, int16_t type, int16_t* count,
                                                AlarmMessageWideRecord3* alarms);

/* ---- Records with an end mark ------------------------------------------------------------------------- */

/* The same alarms without their kinds, which cnc_rdalmmsg2 tells. In kind 9, `axis` is a spindle. */

/* With `form` 0: alarms without their texts. */
typedef struct {
    uint32_t axis; /* bit 0 stands for axis 1; 0: none, or one above 32 */
    uint16_t number;
    uint16_t reserved; /* not written */
} AlarmInfoShortRecord;

/* With form 1 or 2. In form 2, `axis` is no bit but a number from 1 on, and its name begins the text. */
typedef struct {
    uint32_t axis;
    uint16_t number;
    uint16_t length;
    char text[32];
} AlarmInfoRecord;

/* The same with LIBOPT_AXIS_LIMIT_8. */
typedef struct {
    uint16_t axis;
    uint16_t number;
} AlarmInfoShortRecord16;

typedef struct {
    uint16_t axis;
    uint16_t number;
    uint16_t length;
    char text[32];
} AlarmInfoRecord16;

/* Writes at most 64 records, then an end mark: -1, as wide as `axis`. `length` is the room in bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalminfo(uint16_t handle, int16_t form, int16_t type, int16_t length,
                                              void* buffer);

/* The same for background editing, but an alarm whose text is refused comes without it. RC_LENGTH: some found
 * no room; the others and the end mark are there. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalminfo_bg(uint16_t handle, int16_t form, int16_t type, int16_t length,
                                                 void* buffer);

/* The same with texts in UTF-16. LIBOPT_AXIS_LIMIT_8 doesn't change its records. */
typedef struct {
    uint32_t axis;
    uint16_t number;
    uint16_t length;
    uint16_t text[32];
} AlarmInfoWideRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdalminfo_bg_w(uint16_t handle, int16_t form, int16_t type,
                                                   int16_t length, void* buffer);

/* ---- Clearing ----------------------------------------------------------------------------------------- */

/* Clears alarms of the path. What `flag` changes is up to the controller; it only learns whether it is 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clearalm(uint16_t handle, int16_t flag);

/* Clears only alarms of this kind: 0 or 2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clralm(uint16_t handle, int16_t kind);

/* ---- Requests and system alarms ----------------------------------------------------------------------- */

/* Requests an alarm. What the two numbers mean is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_req_alarm(uint16_t handle, int16_t first, int16_t second);

/* Requests the power-off alarm: the same with 0 and 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pwoff_alarm(uint16_t handle);

/* The text of a system alarm, by its kind, 1 or 2, and its number, from 1 on. `length` is the room in bytes:
 * 1724 are always enough, and what finds no room is cut off. The text is terminated, and can be empty. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsysalm(uint16_t handle, int16_t kind, int16_t number, int16_t length,
                                             char* text);

/* Deletes system alarms. */
KALEP_EXPORT int16_t KALEP_CALL cnc_delsysalm(uint16_t handle);

/* ---- Operator messages -------------------------------------------------------------------------------- */

/* There is one message of each type: 0 to 4, or 0 to 16 where bit 1 of parameter 11931 is 1. Controllers
 * can lack some, for instance only type 4: RC_NO_OPTION when it is asked for alone. `length` includes the
 * terminator; if it is not below the size of `text`, the text may be cut off, without one. */
typedef struct {
    int16_t number; /* -1: no message of this type */
    int16_t type;
    int16_t length;
    char text[256]; /* of type 4 only 28 bytes are written, even if `length` is more */
} OpMsgRecord;

typedef struct {
    int16_t number; /* 0 where it is not -1 or 2000 to 2099 */
    int16_t type;
    int16_t length;
    char text[64];
} OpMsgRecord2;

typedef struct {
    int16_t number;
    int16_t type;
    int16_t length;
    char text[256];
} OpMsgRecord3;

/* One type, or the types 0 to 3 with type -1: then give cnc_rdopmsg room for five records. `length` is the
 * room in bytes. Where there are 17 types, both always answer RC_CNC_CODE_9: use cnc_rdopmsg3. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopmsg(uint16_t handle, int16_t type, uint16_t length,
                                            OpMsgRecord* messages);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopmsg2(uint16_t handle, int16_t type, int16_t length,
                                             OpMsgRecord2* messages);

/* One type, or all with type -1, also those without a message: make room for 17. `count` is the room, then
 * the records written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopmsg3(uint16_t handle, int16_t type, int16_t* count,
                                             OpMsgRecord3* messages);

/* The same, with a blank before the text of type 4. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopmsg3m(uint16_t handle, int16_t type, int16_t* count,
                                              OpMsgRecord3* messages);

/* The same with texts in UTF-16. */
typedef struct {
    int16_t number;
    int16_t type;
    int16_t length;
    uint16_t text[256];
} OpMsgWideRecord3;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdopmsg3_w(uint16_t handle, int16_t type, int16_t* count,
                                               OpMsgWideRecord3* messages);

/* ---- Analog values ------------------------------------------------------------------------------------ */

typedef struct {
    int16_t kind; /* as they were asked for */
    int16_t number;
    int16_t value;
} AdcnvRecord;

/* An analog input, 0 or 1 (kind 0), or the load meter of an axis, from 1 on (kind 2), with its sign. */
KALEP_EXPORT int16_t KALEP_CALL cnc_adcnv(uint16_t handle, int16_t kind, int16_t number, AdcnvRecord* value);

#endif
