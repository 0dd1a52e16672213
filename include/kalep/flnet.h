/*
 * The controller's FL-net boards.
 *
 * The simulator has no such boards: calls whose arguments are right answer RC_REJECTED, and all of them
 * RC_NO_OPTION where the controller lacks the option.
 *
 * `unit` is the number of the board, from 0 to 3, whatever path the handle addresses. What the fields of the
 * records mean is up to the board. A value out of its range answers RC_DATA, and the second detail word
 * (cnc_getdtailerr) tells which: 601 the unit, 201 the node, 301 the kind, 302 the start, 303 the count.
 */
#ifndef KALEP_FLNET_H
#define KALEP_FLNET_H

#include <kalep/types.h>

/* ---- Parameters --------------------------------------------------------------------------------------- */

typedef struct {
    uint8_t bytes[2];
    uint16_t word;
} FlnetArea1;

typedef struct {
    uint8_t bytes[2];
    uint16_t words[2];
    uint16_t reserved;
} FlnetArea2;

typedef struct {
    uint8_t bytes[2];
    uint16_t words[3];
} FlnetArea3;

typedef struct {
    char text1[40]; /* full texts have no terminator */
    char text2[12];
    uint16_t words1[4];
    uint8_t bytes[2];
    uint16_t reserved;
    FlnetArea1 areas1[2];
    FlnetArea3 areas2[2];
    FlnetArea2 area3;
    FlnetArea1 areas4[2];
    FlnetArea3 area5;
    FlnetArea2 areas6[2];
    uint16_t words2[2];
} FlnetParamWriteRecord;

typedef struct {
    char text[16];
    FlnetParamWriteRecord writable;
} FlnetParamRecord;

/* Reads the parameters. */
KALEP_EXPORT int16_t KALEP_CALL flnt_rdparam2(uint16_t handle, int16_t unit, FlnetParamRecord* params);
/* Writes all but the first text. `head`: 29 bytes that the board gets with the record. */
KALEP_EXPORT int16_t KALEP_CALL flnt_wrparam2(uint16_t handle, int16_t unit, const uint8_t* head,
                                              const FlnetParamWriteRecord* params);

/* ---- The network -------------------------------------------------------------------------------------- */

typedef struct {
    uint8_t byte;
    uint8_t reserved[3];
    uint32_t words[8];
} FlnetEntryRecord;
/* Reads the entry data. */
KALEP_EXPORT int16_t KALEP_CALL flnt_rdentry2(uint16_t handle, int16_t unit, FlnetEntryRecord* entry);

typedef struct {
    char texts[3][12]; /* full ones have no terminator */
    uint16_t words[6];
    uint8_t bytes[4];
} FlnetNodeRecord;
/* Reads what is known of a node, 1 to 254. */
KALEP_EXPORT int16_t KALEP_CALL flnt_rdnodeinfo2(uint16_t handle, int16_t unit, uint8_t node,
                                                 FlnetNodeRecord* info);

typedef struct {
    uint8_t bytes[2];
    uint16_t words[4];
} FlnetNetworkRecord;
/* Reads the data of the network, or clears them. */
KALEP_EXPORT int16_t KALEP_CALL flnt_rdnetwork2(uint16_t handle, int16_t unit, FlnetNetworkRecord* network);
KALEP_EXPORT int16_t KALEP_CALL flnt_clrnetwork2(uint16_t handle, int16_t unit);

/* The SF state and the nodes with SF errors, for units 1 and 2 only. */
typedef struct {
    uint8_t bytes1[3];
    uint8_t reserved1;
    uint8_t bytes2[3];
    uint8_t reserved2;
    uint16_t word;
    uint16_t reserved3;
} FlnetSfStatusRecord;
KALEP_EXPORT int16_t KALEP_CALL flnt_rdsfstatus(uint16_t handle, int16_t unit, FlnetSfStatusRecord* status);

typedef struct {
    uint8_t bytes1[2];
    uint8_t reserved1[2];
    uint8_t bytes2[2];
    uint8_t reserved2[2];
} FlnetSfErrorNode;
typedef struct {
    uint8_t byte;
    uint8_t reserved[3];
    uint32_t count;             /* of the nodes that came */
    FlnetSfErrorNode nodes[30]; /* left as they are when the count is 0 */
} FlnetSfErrorNodeRecord;
KALEP_EXPORT int16_t KALEP_CALL flnt_rdsferrnode(uint16_t handle, int16_t unit,
                                                 FlnetSfErrorNodeRecord* errors);

/* ---- Log and messages --------------------------------------------------------------------------------- */

typedef struct {
    uint32_t words[17];
    uint16_t word; /* left as it is for unit 0 */
    uint16_t reserved;
} FlnetLogRecord;
/* Reads the log, or clears it. */
KALEP_EXPORT int16_t KALEP_CALL flnt_rdlog2(uint16_t handle, int16_t unit, FlnetLogRecord* log);
KALEP_EXPORT int16_t KALEP_CALL flnt_clrlog2(uint16_t handle, int16_t unit);

typedef struct {
    uint16_t word;
    uint8_t bytes[6];
    char text[32]; /* a full one has no terminator */
} FlnetMessage;
typedef struct {
    uint16_t count; /* of the messages that came */
    uint8_t reserved[14];
    FlnetMessage messages[15]; /* needs room for as many as are asked for */
} FlnetMessageRecord;
/* Reads up to `count` messages, 1 to 15, from number `start` on, 0 to 249. `kind`: 0 or 1. */
KALEP_EXPORT int16_t KALEP_CALL flnt_rdmsg2(uint16_t handle, int16_t unit, int16_t kind, int16_t start,
                                            int16_t count, FlnetMessageRecord* messages);
/* Clears the messages. */
KALEP_EXPORT int16_t KALEP_CALL flnt_clrmsg2(uint16_t handle, int16_t unit);

/* ---- Not available ------------------------------------------------------------------------------------ */

/* The same without a unit. They always answer RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL flnt_rdparam(uint16_t handle, void* params);
KALEP_EXPORT int16_t KALEP_CALL flnt_wrparam(uint16_t handle, const void* head, const void* params);
KALEP_EXPORT int16_t KALEP_CALL flnt_rdentry(uint16_t handle, void* entry);
KALEP_EXPORT int16_t KALEP_CALL flnt_rdnodeinfo(uint16_t handle, uint8_t node, void* info);
KALEP_EXPORT int16_t KALEP_CALL flnt_rdnetwork(uint16_t handle, void* network);
KALEP_EXPORT int16_t KALEP_CALL flnt_rdlog(uint16_t handle, void* log);
KALEP_EXPORT int16_t KALEP_CALL flnt_clrlog(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL flnt_rdmsg(uint16_t handle, int16_t kind, int16_t start, int16_t count,
                                           void* messages);
KALEP_EXPORT int16_t KALEP_CALL flnt_clrmsg(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL flnt_rddeviceinfo(uint16_t handle, void* info);

#endif
