/*
 * The controller's CCLR board: its parameters and its information, whatever path the handle addresses. What
 * they mean is up to the board.
 *
 * The simulator has no such board: calls answer RC_REJECTED, or RC_NO_OPTION where the controller lacks the
 * option.
 */
#ifndef KALEP_CCLR_BOARD_H
#define KALEP_CCLR_BOARD_H

#include <kalep/types.h>

typedef struct {
    uint8_t bytes[2];
    uint16_t words[2];
} CclrInfoRecord;

typedef struct {
    uint16_t words[4];
    uint8_t bytes[2];
    uint16_t word;
    CclrInfoRecord group1;
    uint16_t reserved1; /* what is reserved stays as it is */
    CclrInfoRecord group2;
    uint16_t reserved2;
    CclrInfoRecord group3;
    uint16_t reserved3;
    CclrInfoRecord group4;
} CclrParamRecord;

/* Reads or writes the parameters. `head`: 13 bytes that the board gets with them. */
KALEP_EXPORT int16_t KALEP_CALL cclr_rdparam(uint16_t handle, CclrParamRecord* parameters);
KALEP_EXPORT int16_t KALEP_CALL cclr_wrparam(uint16_t handle, const uint8_t* head,
                                             const CclrParamRecord* parameters);
/* Reads the information. */
KALEP_EXPORT int16_t KALEP_CALL cclr_rdinfo(uint16_t handle, CclrInfoRecord* info);

#endif
