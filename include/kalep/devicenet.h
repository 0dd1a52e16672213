/*
 * The controller's DeviceNet boards, as master (dnm_) and as slave (dns_).
 *
 * The simulator has no such boards: calls whose arguments are right answer RC_REJECTED, and all of them
 * RC_NO_OPTION where the controller lacks the option. What the kinds and the fields of the records mean is up
 * to the board.
 *
 * Nodes are numbered from 0 to 63. A wrong kind or node answers RC_DATA, with 1 or 2 in the second detail
 * word (cnc_getdtailerr).
 */
#ifndef KALEP_DEVICENET_H
#define KALEP_DEVICENET_H

#include <kalep/types.h>

/* ---- The master --------------------------------------------------------------------------------------- */

/* Its parameters, of one of two kinds. */
typedef union {
    struct {
        uint16_t words1[4];
        uint8_t bytes[2];
        uint16_t words2[3];
        uint16_t words3[4]; /* only read */
    } kind1;                /* the node may be any */
    struct {
        uint16_t word1; /* only read */
        uint16_t word2;
        uint8_t reserved1[12];
        uint8_t bytes1[2];
        uint16_t word3;
        uint8_t reserved2[4];
        uint8_t bytes2[2];
        uint16_t words1[2];
        uint8_t reserved3[2];
        uint8_t bytes3[2];
        uint16_t words2[2];
    } kind2; /* of a node */
} DnmParamRecord;
/* Reads parameters, or writes them. `head`: 16 bytes that the board gets with the record. */
KALEP_EXPORT int16_t KALEP_CALL dnm_rdparam(uint16_t handle, int16_t kind, int16_t node,
                                            DnmParamRecord* params);
KALEP_EXPORT int16_t KALEP_CALL dnm_wrparam(uint16_t handle, int16_t kind, int16_t node, const uint8_t* head,
                                            const DnmParamRecord* params);

/* Reads a byte for each of the 64 nodes. */
KALEP_EXPORT int16_t KALEP_CALL dnm_rdnodetable(uint16_t handle, uint8_t* table);
/* Reads 6 words about a node. */
KALEP_EXPORT int16_t KALEP_CALL dnm_rdnodeinfo(uint16_t handle, int16_t node, uint16_t* info);
/* Reads 8 words about the board's firmware. */
KALEP_EXPORT int16_t KALEP_CALL dnm_rdfirminfo(uint16_t handle, uint16_t* info);
/* Reads the record of errors, 16 words, or clears it. */
KALEP_EXPORT int16_t KALEP_CALL dnm_rderrorrecord(uint16_t handle, uint16_t* errors);
KALEP_EXPORT int16_t KALEP_CALL dnm_clrerrorrecord(uint16_t handle);

/* ---- The slave ---------------------------------------------------------------------------------------- */

/* Its parameters. */
typedef struct {
    uint16_t words[3];
    uint16_t reserved;
    struct {
        uint8_t bytes[2];
        uint16_t words[2];
        uint16_t reserved;
    } areas[2];
    struct {
        uint8_t bytes[2];
        uint16_t words[2];
    } last_area;
} DnsParamRecord;
/* Reads the parameters, or writes them. `head`: 9 bytes that the board gets with the record. */
KALEP_EXPORT int16_t KALEP_CALL dns_rdparam(uint16_t handle, DnsParamRecord* params);
KALEP_EXPORT int16_t KALEP_CALL dns_wrparam(uint16_t handle, const uint8_t* head,
                                            const DnsParamRecord* params);

typedef struct {
    uint16_t words[3];
    uint8_t bytes1[2];
    uint32_t value;
    char text[36]; /* a full one has no terminator */
    uint8_t bytes2[5];
} DnsInfoRecord;
/* Reads what the board is and does. */
KALEP_EXPORT int16_t KALEP_CALL dns_rdinfo(uint16_t handle, DnsInfoRecord* info);

/* Restarts the board. */
KALEP_EXPORT int16_t KALEP_CALL dns_restart(uint16_t handle);

#endif
