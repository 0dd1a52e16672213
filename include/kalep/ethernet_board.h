/*
 * The controller's Ethernet board: its settings, its services and its diagnosis.
 *
 * The simulator has no such board: calls whose arguments are right answer RC_REJECTED, and all of them
 * RC_NO_OPTION where the controller lacks the option.
 *
 * An argument that is refused answers RC_DATA with the detail errors 2 and a code of its own
 * (cnc_getdtailerr). What the fields of the records mean is up to the board.
 *
 * After a failure, single words that are read are 0xFFFF and single texts empty; records stay as they are. A
 * `number` of type int16_t is one from 1 to 5; only writes check it.
 */
#ifndef KALEP_ETHERNET_BOARD_H
#define KALEP_ETHERNET_BOARD_H

#include <kalep/types.h>

/* ---- Parameters --------------------------------------------------------------------------------------- */
/* They come in groups of several kinds: 1 to 3, 5 to 7, 9, 10, 13 to 15, 18, 46, 48, and most of them again
 * under higher numbers. The numbers of the structs are the lowest kinds that they serve.
 *
 * Where a range is named, a write refuses other numbers, but never 0. */

typedef struct { /* also 21, 41, 61, 81, 661 */
    char text1[13];
    char text2[40];
    char text3[16];
    char text4[40];
    char text5[40];
    char text6[40];
    char text7[32];
    char text8[63];
} EthParam1;

typedef struct { /* also 22, 42, 62, 82 */
    /* the first two 5001 to 65535, the last one 10 to 65535 */
    uint32_t numbers[3];
} EthParam2;

typedef struct {
    char text1[64];
    uint32_t number; /* up to 65535 */
    uint32_t reserved;
    char text2[32];
    char text3[32];
    char text4[128];
} EthParamHost;

typedef struct { /* also 23, 43, 63, 83 */
    EthParamHost hosts[3];
} EthParam3;

typedef struct { /* also 25, 45, 65, 85 */
    char text1[17];
    char text2[19];
    struct {
        char text1[64];
        uint32_t number; /* 5001 to 65535 */
        char text2[64];
    } entries[3];
} EthParam5;

typedef struct { /* also 26, 66, 86 */
    char text[64];
    uint32_t number; /* 5001 to 65535 */
} EthParam6;

typedef struct { /* also 27, 47, 67, 87, 667 */
    char text[64];
    uint16_t number; /* up to 10 */
} EthParam7;

typedef struct {
    uint16_t type; /* 1 and 2 have all that follows, 3 to 5 all but word2, others nothing */
    uint16_t reserved;
    uint16_t word1;
    uint16_t word2;
    uint32_t number1;
    uint32_t number2; /* only in `areas` */
} EthParamArea;

typedef struct { /* also 29, 49, 69, 89 */
    char text[64];
    uint32_t number; /* 5001 to 65535 */
    uint16_t words[3];
    uint16_t reserved[5];
    EthParamArea area; /* type 5 has nothing here */
    uint16_t word;
    uint16_t reserved2[7];
    EthParamArea areas[3];
} EthParam9;

typedef struct { /* also 30, 44, 70, 90 */
    EthParamHost hosts[3];
    char text1[32];
    char text2[32];
    char text3[128];
} EthParam10;

typedef struct { /* also 73 */
    /* up to 65535 and 32767 */
    uint32_t numbers[2];
    char texts[4][32];
} EthParam13;

typedef struct { /* also 50, 74 */
    /* up to 65535 */
    uint32_t number1;
    uint16_t words[4];
    uint32_t number2;
    struct {
        uint32_t number1; /* up to 65536 */
        uint32_t number2;
        uint16_t words[2];
        uint32_t number3;
    } entries[3];
} EthParam14;

typedef struct { /* also 75 */
    /* up to 65535 */
    uint32_t numbers[2];
    char texts[2][32];
} EthParam15;

typedef struct { /* also 58, 78 */
    struct {
        char text[64];
        uint16_t words[2];
        uint32_t reserved;
    } entries[3];
} EthParam18;

typedef struct {
    EthParam6 entries[3];
} EthParam46;

typedef struct {
    char text[64];
    uint32_t numbers[3]; /* 5001 to 65535, 10 to 100, up to 60 */
    char texts[3][32];
} EthParam48;

typedef struct {
    uint16_t reserved; /* these first fields are only read */
    uint16_t kind;
    uint16_t words[4];
    union {
        EthParam1 kind1;
        EthParam2 kind2;
        EthParam3 kind3;
        EthParam5 kind5;
        EthParam6 kind6;
        EthParam7 kind7;
        EthParam9 kind9;
        EthParam10 kind10;
        EthParam13 kind13;
        EthParam14 kind14;
        EthParam15 kind15;
        EthParam18 kind18;
        EthParam46 kind46;
        EthParam48 kind48;
    } of;
} EthParam;

/* Reads the parameters of a kind. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdparam(uint16_t handle, int16_t kind, EthParam* param);

/* Writes the fields that `mask` marks: a byte for each field in their order, also the reserved ones, not 0
 * for those to be written. EthParam14 has 4 bytes for all that stands before its entries, and 4 for each of
 * them. The mask has 32 bytes, for kinds 9, 29, 49, 69 and 89 it has 44. Texts are cut so that they end
 * within their fields. Of several values that are refused, the last one is told. */
KALEP_EXPORT int16_t KALEP_CALL eth_wrparam(uint16_t handle, int16_t kind, const uint8_t* mask,
                                            const EthParam* param);

/* ---- Settings ----------------------------------------------------------------------------------------- */

/* The embedded device, from 1 to 5, and its restart. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdembdev(uint16_t handle, uint16_t* value);
KALEP_EXPORT int16_t KALEP_CALL eth_wrembdev(uint16_t handle, int16_t value);
KALEP_EXPORT int16_t KALEP_CALL eth_embrestart(uint16_t handle, int16_t value);

/* The host of a number. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdhost(uint16_t handle, int16_t number, uint16_t* host);
KALEP_EXPORT int16_t KALEP_CALL eth_wrhost(uint16_t handle, int16_t number, uint16_t host);

/* The switch for remote inquiries. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdrmdinquiry(uint16_t handle, int16_t number, uint16_t* value);
KALEP_EXPORT int16_t KALEP_CALL eth_wrrmdinquiry(uint16_t handle, int16_t number, uint16_t value);

/* Backs up the network parameters of a kind (0 to 7, 9 to 15, 26, 27), or restores them. What `text` names is
 * up to the board. It has at most 511 characters; a longer one answers RC_PROTECTED with the detail errors 18
 * and 9. */
KALEP_EXPORT int16_t KALEP_CALL net_backup_param(uint16_t handle, int16_t kind, const char* text);
KALEP_EXPORT int16_t KALEP_CALL net_restore_param(uint16_t handle, int16_t kind, const char* text);

/* ---- Data server -------------------------------------------------------------------------------------- */
/* The board gets `number` in place of the handle's path. */

/* Reads the modes of the server, 10 words, which stay after a failure; sets a mode, from 0 to 3. */
KALEP_EXPORT int16_t KALEP_CALL eth_rddsmode(uint16_t handle, uint16_t* modes);
KALEP_EXPORT int16_t KALEP_CALL eth_wrdsmode(uint16_t handle, uint16_t number, int16_t mode);

typedef struct {
    uint16_t number;
    uint16_t reserved; /* not written */
    uint16_t word1;
    uint16_t word2;
    uint32_t value;
    uint16_t word3;
    uint16_t word4;
} EthServerState;

/* The state of a server. RC_PATH: the board answered for another one. */
KALEP_EXPORT int16_t KALEP_CALL eth_rddsstate(uint16_t handle, uint16_t number, EthServerState* state);

/* Formats the server's disk, with the mode 1 or 2; reads its format; checks it. Each gets a word from the
 * board. */
KALEP_EXPORT int16_t KALEP_CALL eth_dsformat(uint16_t handle, int16_t mode, uint16_t* answer);
KALEP_EXPORT int16_t KALEP_CALL eth_rddsformat(uint16_t handle, uint16_t* answer);
KALEP_EXPORT int16_t KALEP_CALL eth_dschkdsk(uint16_t handle, uint16_t* answer);

/* The folder and the host of the service dsm198, and the host of embm198. Texts that are read take up to
 * 2016 bytes with their terminator; no more than they need is written. Texts of up to 2013 characters can be
 * sent; RC_LENGTH when one is too long. */
KALEP_EXPORT int16_t KALEP_CALL eth_rddsm198dir(uint16_t handle, uint16_t number, char* folder);
KALEP_EXPORT int16_t KALEP_CALL eth_wrdsm198dir(uint16_t handle, uint16_t number, const char* folder);
KALEP_EXPORT int16_t KALEP_CALL eth_rddsm198host(uint16_t handle, uint16_t number, uint16_t* value,
                                                 char* host);
KALEP_EXPORT int16_t KALEP_CALL eth_wrdsm198host(uint16_t handle, uint16_t number, uint16_t value,
                                                 const char* host);
KALEP_EXPORT int16_t KALEP_CALL eth_rdembm198host(uint16_t handle, uint16_t number, uint16_t* value,
                                                  char* host);
KALEP_EXPORT int16_t KALEP_CALL eth_wrembm198host(uint16_t handle, uint16_t number, uint16_t value,
                                                  const char* host);

/* ---- Unsolicited messages ----------------------------------------------------------------------------- */

typedef struct {
    char text[64];
    uint16_t value;
} EthUnsolicitedState;

/* Their mode and their state. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdunsolicmode(uint16_t handle, int16_t number, uint16_t* mode);
KALEP_EXPORT int16_t KALEP_CALL eth_wrunsolicmode(uint16_t handle, int16_t number, int16_t mode);
KALEP_EXPORT int16_t KALEP_CALL eth_rdunsolicstate(uint16_t handle, int16_t number,
                                                   EthUnsolicitedState* state);
/* Puts their parameters into force. */
KALEP_EXPORT int16_t KALEP_CALL eth_applyunsolicprm(uint16_t handle, int16_t number);

/* ---- Clients of the file server ----------------------------------------------------------------------- */

typedef struct {
    char name[64];
    uint32_t values[2];
} EthClient;

typedef struct {
    int16_t count;
    uint16_t reserved;
    EthClient entries[10];
} EthClients;

/* The clients that are connected; ends the connection of one or of all. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdqavclntinfo(uint16_t handle, EthClients* clients);
KALEP_EXPORT int16_t KALEP_CALL eth_disconqavclnt(uint16_t handle, uint32_t client);
KALEP_EXPORT int16_t KALEP_CALL eth_disconqavclntall(uint16_t handle);

/* ---- Diagnosis ---------------------------------------------------------------------------------------- */
/* `kind` names the function of the board: 1 to 5, 17, 18, 31, 34, 41, 42, 46 or 48. */

/* Sends `count` echo requests, up to 10; 0 becomes 3. `address` has at most 63 characters. */
KALEP_EXPORT int16_t KALEP_CALL eth_ping(uint16_t handle, int16_t kind, const char* address, uint32_t* count);
/* Stops sending them. */
KALEP_EXPORT int16_t KALEP_CALL eth_ping_cancel(uint16_t handle, int16_t kind);

typedef struct {
    uint16_t kind;
    int16_t count;
    struct {
        uint16_t value;
        char text[64];
    } answers[10]; /* only `count` are written */
} EthPingResult;

/* What has been answered so far. */
KALEP_EXPORT int16_t KALEP_CALL eth_ping_result(uint16_t handle, int16_t kind, EthPingResult* answers);

typedef struct {
    uint16_t kind;
    uint16_t words[4];
    uint16_t words2[5];
    uint16_t words3[6]; /* the last one is written for kinds 3, 17, 18 and 34 only */
} EthLsiState;

/* The state of the board's communication chip. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdlsistate(uint16_t handle, int16_t kind, EthLsiState* state);
KALEP_EXPORT int16_t KALEP_CALL eth_clrlsistate(uint16_t handle, int16_t kind);

typedef struct {
    uint16_t kind;
    uint16_t value;
    uint16_t reserved[6]; /* not written */
    struct {
        uint16_t state;
        char text[30];
    } tasks[32];
} EthTaskState;

/* The state of the board's tasks. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdtaskstate(uint16_t handle, int16_t kind, EthTaskState* state);

typedef struct {
    uint16_t value1;
    uint16_t value2;
    uint8_t bytes[6];
    uint16_t reserved; /* not written */
    char text[84];
} EthLogEntry;

typedef struct {
    int16_t count;
    uint16_t reserved[7];    /* not written */
    EthLogEntry entries[15]; /* needs room for as many as are asked for */
} EthLog;

/* Reads 1 to 15 of the 300 entries of a log, from `start` on, which counts from 0. Here, `kind` is one
 * of the parameters, or 0, 20, 40, 51, 52, 60, 80, 320 to 332, 340, 341, 357, 601, 602, 611, 612, 621, 622,
 * 660, 671, 1000 or 1100. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdlog(uint16_t handle, int16_t kind, int16_t start, int16_t count,
                                          EthLog* log);
/* Clears a log, but only of a kind at the head of this section. */
KALEP_EXPORT int16_t KALEP_CALL eth_clrlog(uint16_t handle, int16_t kind);

typedef struct {
    uint16_t value;
    uint16_t reserved; /* not written */
    uint32_t values[5];
} EthBoardType;

/* The board's type. `types` has 4 words. */
KALEP_EXPORT int16_t KALEP_CALL eth_rdtype(uint16_t handle, uint16_t* types);
KALEP_EXPORT int16_t KALEP_CALL eth_rdtype2(uint16_t handle, EthBoardType* type);

#endif
