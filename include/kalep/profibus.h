/*
 * The controller's PROFIBUS boards, as master (pbm_) and as slave (pbs_).
 *
 * The simulator has no such boards: calls whose arguments are right answer RC_REJECTED, and all of them
 * RC_NO_OPTION where the controller lacks the option. What the kinds and the fields of the records mean is up
 * to the board.
 *
 * What is out of its range answers RC_DATA or RC_ATTRIBUTE. The first detail word (cnc_getdtailerr) is 2
 * then, and the second tells what it was: 1 the node, 2 the slot, 3 the kind, 5 the function or the kind of
 * pbm_rd_subprm, 9 and 10 the number of nodes and slots, from 130 on a count in the parameters. A NULL for
 * bytes that a kind needs answers RC_ATTRIBUTE with 3.
 */
#ifndef KALEP_PROFIBUS_H
#define KALEP_PROFIBUS_H

#include <kalep/types.h>

/* ---- The master's parameters -------------------------------------------------------------------------- */

/* Counts tell how many of the bytes behind them are used. */
typedef union {
    uint8_t bytes[392];
    struct {
        uint8_t bytes1[2];
        uint16_t words1[3];
        uint8_t bytes2[2];
        uint8_t reserved1[2];
        uint32_t value;
        uint8_t bytes3[4];
        uint16_t words2[3];
        uint8_t reserved2[6];
        char text[32]; /* only read; a full one has no terminator */
        uint16_t count;
        uint8_t data[62];
    } kind0;
    struct {
        uint8_t bytes[2];
        uint16_t word;
        uint8_t byte; /* only read */
        uint8_t reserved;
    } kind1;
    uint8_t kind20[4];
    struct {
        uint8_t bytes1[4];
        uint8_t reserved1[12];
        uint8_t bytes2[4];
        uint16_t word;
        uint8_t byte;
        uint8_t reserved2;
        uint16_t count1;
        uint8_t data1[201];
        uint8_t reserved3;
        uint16_t count2; /* this and its data are only read */
        uint8_t data2[128];
        uint16_t count3;
        uint8_t data3[30];
    } kind21;
    struct {
        uint8_t bytes[4];
        uint16_t word;
        uint8_t byte;
        uint8_t reserved;
    } kind22;
    struct {
        uint8_t bytes[2];
        uint16_t count;
        uint8_t data[128];
    } kind40;
    struct {
        uint8_t bytes1[6];
        uint16_t words[2];
        uint8_t bytes2[3]; /* the last one is only read */
        uint8_t reserved;
    } kind41;
} PbmParamRecord;

/* Reads parameters. `selector` has a byte for kinds 20, 21 and 22, two for 40 and 41, and may be NULL for 0
 * and 1. The whole record is written. RC_DATA with the first detail word 2 when a count of the board is too
 * high; its bytes are left out. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_param(uint16_t handle, int16_t kind, const uint8_t* selector,
                                             PbmParamRecord* params);
/* Writes parameters. `selection`: 28 bytes that the board gets with the record. A count in the record is
 * checked if its byte there is not 0: 24 for kind 0, 22 and 26 for kind 21, 2 for kind 40. */
KALEP_EXPORT int16_t KALEP_CALL pbm_wr_param(uint16_t handle, int16_t kind, const uint8_t* selection,
                                             const PbmParamRecord* params);
/* Initialises parameters of a kind: 0 to 4, 6 to 9, 260, 999, or 270 to 272, which need a byte at `value`. */
KALEP_EXPORT int16_t KALEP_CALL pbm_ini_prm(uint16_t handle, int16_t kind, const uint8_t* value);
/* Reads a byte for kinds 0, 1, 10, 11 and 20, and 3 bytes for kind 100, which needs two at `argument`. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_subprm(uint16_t handle, int16_t kind, const uint8_t* argument,
                                              uint8_t* params);

/* ---- What the master does ----------------------------------------------------------------------------- */

/* Runs a function of the board: 20, 21, 100, or 0, 1 and 10, which need two bytes at `argument`. */
KALEP_EXPORT int16_t KALEP_CALL pbm_exe_subfunc(uint16_t handle, int16_t function, const uint8_t* argument);

typedef struct {
    uint8_t byte;
    uint8_t reserved;
    uint16_t word;
} PbmModeRecord;
/* Changes the board's mode. */
KALEP_EXPORT int16_t KALEP_CALL pbm_chg_mode(uint16_t handle, uint8_t mode, PbmModeRecord* state);

/* Reads 8 error codes. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_errcode(uint16_t handle, uint16_t* codes);

typedef union {
    uint8_t kind0;
    uint16_t kind1[3];
} PbmComInfo;
/* Reads the state of the communication. Nothing is written for other kinds. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_cominfo(uint16_t handle, int16_t kind, PbmComInfo* info);

/* ---- Its slaves, nodes and slots ---------------------------------------------------------------------- */

/* Reads the table of all slaves, 800 bytes. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_allslvtbl(uint16_t handle, uint8_t* table);
/* The byte of a node, 0 to 125, or all 126 with node -1. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_nodetable(uint16_t handle, int16_t node, uint8_t* table);
/* 8 bytes for each of 1 to 126 nodes from `node` on, 0 to 125. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_nodeinfo(uint16_t handle, int16_t node, int16_t count, uint8_t* info);
/* Reads a word about the slots: 0xFFFF after a failure. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_slot(uint16_t handle, uint16_t* slot);
/* 16 bytes for each of 1 to 126 slots from `slot` on, 0 to 127. */
KALEP_EXPORT int16_t KALEP_CALL pbm_rd_slotinfo(uint16_t handle, int16_t slot, int16_t count, uint8_t* info);

/* ---- The slave ---------------------------------------------------------------------------------------- */

typedef struct {
    uint8_t byte;
    uint8_t reserved;
    uint8_t bytes[6];
    uint16_t words[2];
} PbsParamRecord;
/* Reads the parameters, or writes them. `selection`: a byte for each field of the record, the reserved one
 * too; 10 here, 13 below. */
KALEP_EXPORT int16_t KALEP_CALL pbs_rd_param(uint16_t handle, PbsParamRecord* params);
KALEP_EXPORT int16_t KALEP_CALL pbs_wr_param(uint16_t handle, const uint8_t* selection,
                                             const PbsParamRecord* params);

typedef struct {
    PbsParamRecord params;
    uint8_t bytes[2];
    uint16_t word;
} PbsParam2Record;
KALEP_EXPORT int16_t KALEP_CALL pbs_rd_param2(uint16_t handle, PbsParam2Record* params);
KALEP_EXPORT int16_t KALEP_CALL pbs_wr_param2(uint16_t handle, const uint8_t* selection,
                                              const PbsParam2Record* params);

/* Initialises the parameters of a kind. */
KALEP_EXPORT int16_t KALEP_CALL pbs_ini_prm(uint16_t handle, int16_t kind);

typedef struct {
    uint8_t bytes[3];
    uint8_t reserved;
    uint16_t word;
} PbsComInfo;
/* Reads the state of the communication. */
KALEP_EXPORT int16_t KALEP_CALL pbs_rd_cominfo(uint16_t handle, PbsComInfo* info);

typedef struct {
    PbsComInfo info;
    uint8_t byte;
    uint8_t reserved;
} PbsComInfo2;
KALEP_EXPORT int16_t KALEP_CALL pbs_rd_cominfo2(uint16_t handle, PbsComInfo2* info);

#endif
