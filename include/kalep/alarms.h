/*
 * What the controller tells its operator: alarms and messages. And its analog values.
 *
 * Everything here speaks of the handle's path (cnc_setpath). Texts are padded with zeros; one that fills its
 * field has no terminator. The `length` of a text in UTF-16 counts characters.
 */
#ifndef KALEP_ALARMS_H
#define KALEP_ALARMS_H

#include <kalep/types.h>

/* ---- Which alarms are pending ------------------------------------------------------------------------- */

/* Alarms are of 32 kinds, 0 to 31. Here each kind that is pending has its bit. */
KALEP_EXPORT int16_t KALEP_CALL cnc_alarm2(uint16_t handle, uint32_t* kinds);

typedef struct {
    int16_t reserved[2]; /* not written */
    int16_t kinds;       /* 0 to 15; with LIBOPT_AXIS_LIMIT_8, 14 stands for all from 16 on, too */
} AlarmRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_alarm(uint16_t handle, AlarmRecord* alarm);

/* ---- Each alarm --------------------------------------------------------------------------------------- */

/* In all that follow, `type` is a kind of alarms, or -1 for all kinds. Kind 14 can't be asked for alone: 14
 * is RC_ATTRIBUTE, and stands for the kinds 16 to 31 with LIBOPT_AXIS_LIMIT_8. Alarms that find no room are
 * left out, with RC_OK. A record's `length` is that of its text, without a terminator. */

typedef struct {
    int32_t number;
    int16_t kind;
    int16_t axis; /* from 1 on; 0: of no axis. For kind 9 a spindle */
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

/* `count` is the room, then the alarms written. The first reads at most 64 alarms and the second 38. The
 * third may have written some of them when it fails. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmmsg(uint16_t handle, int16_t type, int16_t* count,
                                             AlarmMessageRecord* alarms);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmmsg2(uint16_t handle, int16_t type, int16_t* count,
                                              AlarmMessageRecord2* alarms);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmmsg3(uint16_t handle, int16_t type, int16_t* count,
                                              AlarmMessageRecord3* alarms);

/* The same with texts in UTF-16. LIBOPT_WIDE_TEXT is 0 after each function that has them. */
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

/* With form 0: alarms without their texts. */
typedef struct {
    uint32_t axis; /* bit 0 stands for axis 1; 0: of no axis, or of one above 32 */
    uint16_t number;
    uint16_t reserved; /* not written */
} AlarmInfoShortRecord;

/* With form 1, and with form 2, where `axis` is a number from 1 on and comes first in the text, too. */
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

/* At most 64 alarms, and behind them an end mark: -1, as wide as `axis`. `length` is the buffer's, in bytes.
 */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalminfo(uint16_t handle, int16_t form, int16_t type, int16_t length,
                                              void* buffer);

/* The same for background editing. RC_LENGTH when there are more alarms than the buffer holds, which is full
 * then. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalminfo_bg(uint16_t handle, int16_t form, int16_t type, int16_t length,
                                                 void* buffer);

/* The same with texts in UTF-16. With form 0 it writes AlarmInfoShortRecord, whatever LIBOPT_AXIS_LIMIT_8. */
typedef struct {
    uint32_t axis;
    uint16_t number;
    uint16_t length;
    uint16_t text[32];
} AlarmInfoWideRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdalminfo_bg_w(uint16_t handle, int16_t form, int16_t type,
                                                   int16_t length, void* buffer);

/* ---- Clearing ----------------------------------------------------------------------------------------- */

/* Alarms of the path. The controller is only told whether `flag` is 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clearalm(uint16_t handle, int16_t flag);

/* Only alarms of this kind, which is 0 or 2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clralm(uint16_t handle, int16_t kind);

/* ---- Requests and system alarms ----------------------------------------------------------------------- */

/* Asks the controller for an alarm by two numbers, which go to it as they are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_req_alarm(uint16_t handle, int16_t first, int16_t second);

/* The power-off alarm: the same with 0 and 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pwoff_alarm(uint16_t handle);

/* The text of a system alarm, from number 1 on and of kind 1 or 2, in a field of `length` bytes, of which
 * 1724 are always enough. What finds no room is cut off. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsysalm(uint16_t handle, int16_t kind, int16_t number, int16_t length,
                                             char* text);

/* Deletes system alarms. */
KALEP_EXPORT int16_t KALEP_CALL cnc_delsysalm(uint16_t handle);

/* ---- Operator messages -------------------------------------------------------------------------------- */

/* There is one message of each type. Types are 0 to 4, or 0 to 16 with bit 1 of parameter 11931. `length`
 * counts a terminator that follows the text, and is that of the whole text where the field is shorter. */
typedef struct {
    int16_t number; /* -1: no message of this type */
    int16_t type;
    int16_t length;
    char text[256]; /* of type 4 only 28 bytes are written */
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

/* One type, or the types 0 to 3 with type -1. `length` is that of all records, in bytes; for the four types
 * cnc_rdopmsg wants 1082, an array of five. Both answer RC_CNC_CODE_9 on controllers with 17 types. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopmsg(uint16_t handle, int16_t type, uint16_t length,
                                            OpMsgRecord* messages);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdopmsg2(uint16_t handle, int16_t type, int16_t length,
                                             OpMsgRecord2* messages);

/* One type, or with type -1 as many as there are, from type 0 on. `count` is the room, then the records
 * written. */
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

/* An analog input, 0 or 1 (kind 0), or the load of an axis by its number from 1 on (kind 2). */
KALEP_EXPORT int16_t KALEP_CALL cnc_adcnv(uint16_t handle, int16_t kind, int16_t number, AdcnvRecord* value);

#endif
