/*
 * What happened on the machine: the controller's histories, recorded machine states, and what it collects to
 * assist its operator.
 *
 * The histories of operations, alarms and messages are read while they are stopped: stop them, read the
 * counts and the records, start them again. RC_NOT_AVAILABLE tells that this handle has not stopped them.
 *
 * Nothing is recorded meanwhile. Start them again whatever a read has answered, and before you free the
 * handle. Else they stay stopped until another handle stops and starts them. If one does so while you read,
 * records may move to other numbers, and no result tells it.
 *
 * Paths can have histories of their own, or share the same records. Stop, read and start them on one path
 * before you go to the next (cnc_setpath): a start on another path may leave them stopped. In shared records,
 * the axis of an alarm can be that of another path.
 *
 * On older controllers, reading messages or alarms waits while another program transfers; only
 * cnc_rdalmhistry5 doesn't. LIBOPT_REQUEST_TIMING limits that (handles.h).
 *
 * Texts that fill their field have no terminator. What codes, words and numbered fields mean is up to the
 * controller.
 */
#ifndef KALEP_HISTORIES_H
#define KALEP_HISTORIES_H

#include <kalep/types.h>

/* ---- Recording ---------------------------------------------------------------------------------------- */

/* Either pair stops and starts all of these histories. RC_BUSY also when the handle has stopped them already.
 * After any other failure of a stop, there is nothing to start: the next call undoes what it may have done.
 * Repeat a start that answers RC_BUSY or RC_TIMEOUT, however long it takes, or they stay stopped. */
KALEP_EXPORT int16_t KALEP_CALL cnc_stopophis(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_stopomhis(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_startophis(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_startomhis(uint16_t handle);

/* Deletes the records of a history, stopped or not: kind 2 those of the messages, as cnc_clearomhis does.
 * What other kinds delete is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clearophis(uint16_t handle, int16_t kind);
KALEP_EXPORT int16_t KALEP_CALL cnc_clearomhis(uint16_t handle);

/* Backs up the operation history. Where to, and whether it must be stopped, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_backupophis(uint16_t handle);

/* How many records there are, modulo 65536, for the functions that read them:
 *
 *   cnc_rdophisno     cnc_rdophistry4; wrong on some controllers: read with `end` 65535 until RC_NUMBER
 *   cnc_rdophisno3    cnc_rdophistry3
 *   cnc_rdalmhisno    cnc_rdalmhistry5
 *   cnc_rdalmhisno3   cnc_rdalmhistry3 and 4
 *   cnc_rdomhisno     cnc_rdomhistry2; RC_CNC_CODE_9 without bit 2 of parameter 3112 */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdophisno(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdophisno3(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmhisno(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmhisno3(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdomhisno(uint16_t handle, uint16_t* count);

/* Always RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdomhisinfo(uint16_t handle, void* info);

/* ---- Operations --------------------------------------------------------------------------------------- */

typedef struct {
    uint16_t year, month, day, hour, minute, second;
} HistoryTime;

/* Records of the operation history come in the order in which things happened. Of each, only `length` bytes
 * are there: the next one begins behind them. */
typedef struct {
    uint16_t length; /* bytes of this record */
    uint16_t type;   /* 65535: the controller has a type that the library doesn't know */
    union {
        struct { /* type 0 */
            uint8_t code, field1;
            uint16_t field2;
            uint16_t fields[4]; /* cnc_rdophistry4 */
        } operation;
        struct { /* type 1: signals that changed */
            uint16_t kind, number;
            uint8_t changed, value; /* which bits did, and all bits afterwards */
            uint16_t field1;
            uint16_t fields[3]; /* cnc_rdophistry4 */
        } signal;
        struct { /* type 2; alarms also come as types 9 and 10 */
            uint16_t group, number, axis;
            HistoryTime time;
            uint16_t field1;
        } alarm;
        struct { /* type 3 */
            uint16_t event;
            HistoryTime time;
        } date;
        struct {
            uint16_t fields1[5];
            uint32_t fields2[2];
            uint16_t fields3[2];
        } type4;
        struct {
            uint16_t fields1[6];
            uint32_t fields2[3];
            uint16_t fields3[2];
        } type5;
        struct { /* type 6 */
            uint16_t fields[2];
            HistoryTime time;
            char text[256];
        } message;
        struct {
            uint16_t fields1[6];
            uint32_t fields2[2];
            uint16_t fields3[2];
        } type7;
        struct {
            uint16_t fields1[7];
            uint32_t fields2[2];
            uint16_t fields3[2];
        } type8;
        struct { /* type 9: an alarm with details */
            uint16_t group, number, axis;
            HistoryTime time;
            uint16_t fields[4];
            uint32_t values1[10];
            uint8_t bytes1[10];
            uint32_t values2[10];
            uint8_t bytes2[10];
            uint32_t values3[32];
            uint8_t bytes3[32];
            uint32_t values4[32];
            uint8_t bytes4[32];
        } alarm_state;
        struct { /* type 10: the same with a text */
            uint16_t group, number, axis;
            HistoryTime time;
            uint16_t fields[4];
            char text[64];
            uint32_t values1[10];
            uint8_t bytes1[10];
            uint32_t values2[10];
            uint8_t bytes2[10];
            uint32_t values3[32];
            uint8_t bytes3[32];
            uint32_t values4[32];
            uint8_t bytes4[32];
        } alarm_text_state;
        struct {
            uint32_t field1;
            uint16_t fields2[4];
            uint32_t fields3[2];
            uint16_t fields4[2];
        } type11;
        struct {
            uint16_t fields1[2];
            uint16_t reserved;
            uint16_t fields2[3];
        } type12;
        struct {
            uint16_t fields1[2];
            uint8_t fields2[8];
            HistoryTime time;
        } type13;
        struct { /* type 14 of cnc_rdophistry3 and cnc_msr_rdhis_ohisrec */
            uint8_t code, field1;
            uint16_t field2;
            char text[13];
        } operation_text;
        struct { /* type 14 of cnc_rdophistry4 */
            uint8_t field1, field2;
            uint16_t field3;
            int16_t field4;
            uint16_t fields5[3];
            uint32_t fields6[3];
            uint8_t field7;
        } type14;
        struct {
            uint16_t fields1[2];
            uint16_t reserved;
            uint16_t fields2[3];
            uint32_t values1[4];
            uint8_t byte1;
            uint8_t values2[4][4]; /* 32-bit numbers */
            uint8_t byte2;
        } type15;
    } data;
} OperationRecord;

/* Reads the records `start` to `end`, counted from 1, or as many of them as there are and find room; 520
 * bytes take any record. `end` becomes the number of the last one that was read. `length` is the size of
 * `records` in bytes, then the bytes written. RC_NUMBER when there is no record `start`, RC_LENGTH when it
 * finds no room.
 *
 * cnc_rdophistry3 knows only the types 0 to 3, 13 and 14: RC_SYSTEM when it comes to another one. On older
 * controllers, cnc_rdophistry4 can answer that, too: read the records one by one then, and leave out those
 * that fail. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdophistry3(uint16_t handle, uint16_t start, uint16_t* end,
                                                uint16_t* length, void* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdophistry4(uint16_t handle, uint16_t start, uint16_t* end,
                                                uint16_t* length, void* records);

/* The same as cnc_rdophistry3 for the operations that were recorded with a sample of the machine's state (see
 * below). No history has to be stopped. RC_OK with a `length` of 0: there is no record `start`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdhis_ohisrec(uint16_t handle, int16_t sample, uint16_t start,
                                                      uint16_t* end, uint16_t* length, void* records);

/* Always RC_NOT_AVAILABLE, or RC_NUMBER when `start` is above `end`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdophistry2(uint16_t handle, uint16_t start, uint16_t* end,
                                                uint16_t* length, void* records);

/* Always RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdophistry(uint16_t handle, uint32_t, uint32_t, uint32_t, uint32_t);

/* ---- Alarms and operator messages --------------------------------------------------------------------- */

/* These functions read the entries `first` to `last`, or as many as there are. Whether entry 1 is the newest
 * or the oldest is up to the controller. The buffer, of `length` bytes, gets a HistoryRange and the records
 * behind it: RC_LENGTH when they don't all find room. RC_NUMBER when there is no entry `first`, as in an
 * empty history. */
typedef struct {
    uint16_t first, last; /* entries that were read */
} HistoryRange;

typedef struct {
    uint16_t group;
    uint16_t number;
    uint16_t axis; /* from 1 on; 0: of no axis */
    HistoryTime time;
    uint16_t length; /* of the text, in bytes */
    uint16_t word;
    uint16_t reserved;
    char text[32];
} AlarmHistoryRecord3;

typedef struct {
    uint16_t group;
    uint16_t number;
    uint16_t axis;
    HistoryTime time;
    uint16_t length;
    uint16_t word;
    uint16_t reserved;
    char text[64];
} AlarmHistoryRecord4;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmhistry3(uint16_t handle, uint16_t first, uint16_t last,
                                                 uint16_t length, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmhistry4(uint16_t handle, uint16_t first, uint16_t last,
                                                 uint16_t length, void* buffer);

/* What the controller knows about an alarm besides. When it knows nothing, values1 and values2 are
 * 0xFFFFFFFF, their bytes 255, and all others 0. */
typedef struct {
    uint32_t values1[10];
    uint8_t bytes1[10];
    uint8_t reserved1[2];
    uint32_t values2[10];
    uint8_t bytes2[10];
    uint8_t reserved2[2];
    uint32_t values3[32];
    uint8_t bytes3[32];
    uint32_t values4[32];
    uint8_t bytes4[32];
} AlarmHistoryDetails;

typedef struct {
    uint16_t group;
    uint16_t number;
    uint16_t axis;
    HistoryTime time;
    uint16_t length;
    uint16_t words[4];
    char text[64];
    AlarmHistoryDetails details;
} AlarmHistoryRecord5;

/* Reads alarms with their details. RC_SYSTEM for one that the library doesn't know: stop the histories
 * then, and use cnc_rdalmhistry4. With LIBOPT_ALARM_HISTORY_LIVE and bit 1 of parameter 24362, this
 * function and cnc_rdalmhisno need no stop. But a new alarm can then hide another one, or make it come
 * twice. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmhistry5(uint16_t handle, uint16_t first, uint16_t last,
                                                 uint16_t length, void* buffer);

typedef struct {
    uint16_t words[2];
    HistoryTime time;
    char text[256];
} OperatorMessageHistoryRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdomhistry2(uint16_t handle, uint16_t first, uint16_t last,
                                                uint16_t length, void* buffer);

/* The same with texts in UTF-16, which can be cut off as in alarms.h. RC_LENGTH also for a buffer with room
 * for more than 372 alarms or 120 messages. */
typedef struct {
    uint16_t group;
    uint16_t number;
    uint16_t axis;
    HistoryTime time;
    uint16_t length; /* characters */
    uint16_t word;
    uint16_t reserved;
    uint16_t text[64];
} AlarmHistoryWideRecord4;

typedef struct {
    uint16_t words[2];
    HistoryTime time;
    uint16_t text[256];
} OperatorMessageHistoryWideRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmhistry4_w(uint16_t handle, uint16_t first, uint16_t last,
                                                   uint16_t length, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdomhistry2_w(uint16_t handle, uint16_t first, uint16_t last,
                                                  uint16_t length, void* buffer);

/* Older forms, which no controller has any more: RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmhistry(uint16_t handle, uint16_t first, uint16_t last,
                                                uint16_t length, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmhistry2(uint16_t handle, uint16_t first, uint16_t last,
                                                 uint16_t length, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdomhistry(uint16_t handle, uint32_t, uint32_t, uint32_t);

/* ---- Signals in the operation history ----------------------------------------------------------------- */

/* A list tells the signals whose changes the operation history records. Its entries count from 1. Signals
 * of other areas are read as HISTORY_NO_SIGNAL, too: an entry that has an address may be in use. */
enum { HISTORY_NO_SIGNAL = 0, HISTORY_X = 1, HISTORY_G = 2, HISTORY_Y = 3, HISTORY_F = 4 };

typedef struct {
    int16_t number; /* of the entry */
    int16_t address;
    int8_t area; /* HISTORY_X and the others */
    uint8_t bit;
} HistorySignal;

typedef struct {
    int16_t reserved;
    int16_t count; /* entries to be written; not changed by reading, which fills all */
    HistorySignal entries[20];
} HistorySignals;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdhissgnl(uint16_t handle, HistorySignals* list);

/* Writes the first `count` of `entries`, each to the entry that its `number` names. Give only those that
 * you change: HISTORY_NO_SIGNAL removes a signal. Some may have been written before a failure. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrhissgnl(uint16_t handle, const HistorySignals* list);

/* The same for a longer list, with a word more about each signal. cnc_wrhissgnl sets that word to 0. */
typedef struct {
    int16_t number;
    int16_t word;
    int16_t address;
    int8_t area;
    uint8_t bit;
} HistorySignal3;

typedef struct {
    int16_t reserved;
    int16_t count;
    HistorySignal3 entries[60];
} HistorySignals3;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdhissgnl3(uint16_t handle, HistorySignals3* list);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrhissgnl3(uint16_t handle, const HistorySignals3* list);

/* Presses a key, as the operator would. `key` is its code, which may differ from that in the histories.
 * RC_DATA for one that may not be pressed from here, RC_NOT_READY when the controller has not taken the
 * last 255 keys yet, and RC_CNC_CODE_9 while bit 5 of parameter 3195 forbids it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrkeyhistry(uint16_t handle, int16_t key);

/* ---- Recorded machine states -------------------------------------------------------------------------- */

/* From a start to a stop, the controller takes samples of the machine's state, with PMC and NC data,
 * monitor units and an operation history. All have numbers from 1. Which sample is the newest, how many
 * items and units one has, and what comes behind the last one, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_start_sample(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_stop_sample(uint16_t handle);

/* How many samples there are. The second function deletes them all. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdhis_allnum(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_delhis_all(uint16_t handle);

/* How many records the operation history of a sample has. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdhis_ohisnum(uint16_t handle, int16_t sample, uint16_t* count);

typedef struct {
    uint16_t word1;
    uint8_t bytes[8];
    uint16_t word2;
    uint8_t byte;
    uint8_t reserved[3];
} MsrInfoRecord;

/* What the samples are, from number `first` on. `count` is the room, then the records read, perhaps 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdhis_inf(uint16_t handle, uint16_t first, uint16_t* count,
                                                  MsrInfoRecord* infos);

typedef struct {
    uint32_t word;
    uint8_t bytes[5];
    uint8_t reserved[3];
} MsrPmcRecord;

/* Four records, of a sample or of the state now. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdhis_pmc(uint16_t handle, int16_t sample, MsrPmcRecord* records);
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdmon_pmcinf(uint16_t handle, MsrPmcRecord* records);

typedef struct {
    struct {
        uint8_t bytes[3];
        uint8_t reserved;
        uint32_t word;
    } heads[2];
    struct {
        uint8_t value;
        uint8_t reserved;
    } values[2][32]; /* of each head */
} MsrPmcInfo;

/* An item of a sample, or a block of the state now. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdhis_pmc_ex(uint16_t handle, int16_t sample, int16_t item,
                                                     MsrPmcInfo* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdmon_pmcinf_ex(uint16_t handle, int16_t block, MsrPmcInfo* info);

typedef struct {
    uint8_t byte;
    uint8_t reserved[3];
    uint32_t words[2];
    struct {
        uint8_t bytes[4];
        uint32_t word;
    } items[16];
    struct {
        uint16_t value;
        uint16_t reserved;
    } values[16];
} MsrUnitRecord;

/* A monitor unit, of a sample or as it is now. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdhis_msudat(uint16_t handle, int16_t sample, int16_t unit,
                                                     MsrUnitRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdmon_msudat(uint16_t handle, int16_t unit, MsrUnitRecord* data);

/* How many monitor units (low byte) and blocks for cnc_msr_rdmon_pmcinf_ex (high byte) there are now. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdmon_msunum(uint16_t handle, uint16_t* counts);

typedef struct {
    uint32_t words[2];
    uint16_t values[3];
    uint16_t reserved;
} MsrNcItem;

typedef struct {
    uint8_t bytes[2];
    uint16_t value;
    uint32_t words[2];
} MsrNcShortItem;

typedef struct {
    uint16_t count;  /* of items1 and of items2; only so many are written */
    uint16_t count3; /* the same of items3 */
    MsrNcItem items1[32], items2[32];
    MsrNcItem items3[8];
    MsrNcItem item4;
    uint32_t words[62];
    uint32_t word;
    uint16_t values[2];
    MsrNcShortItem items5[5];
    MsrNcShortItem item6, item7, item8;
} MsrNcData;

KALEP_EXPORT int16_t KALEP_CALL cnc_msr_rdhis_ncdat(uint16_t handle, int16_t sample, int16_t item,
                                                    MsrNcData* data);

/* ---- Operation assist --------------------------------------------------------------------------------- */

/* The controller collects data that assist its operator between a start and a stop. */
KALEP_EXPORT int16_t KALEP_CALL cnc_vassist_start(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_vassist_stop(uint16_t handle);

/* What stands before each item of the data. */
typedef struct {
    uint8_t type;  /* 0 to 8 */
    uint8_t count; /* elements that follow */
    uint8_t reserved[2];
} AssistItemHead;

/* An element has 16 bytes in items of type 0, 8 with type 1, 72 with type 2, the last 64 of which are a text,
 * and 20 with the types 3 to 7. With type 8, 8 bytes follow, whatever the count.
 *
 * `size` is the room in bytes, then what was written; 1984 are always enough. While the controller is busy,
 * the call asks again every 8 ms, up to `tries` times; `tries` becomes how often it did. RC_END_OF_DATA: it
 * was busy all the time, call again. */
KALEP_EXPORT int16_t KALEP_CALL cnc_vassist_getdata(uint16_t handle, uint16_t* size, uint16_t* tries,
                                                    void* data);

#endif
