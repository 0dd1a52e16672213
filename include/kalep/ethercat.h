/*
 * The controller's EtherCAT master board: its maintenance information.
 *
 * The simulator has no such board: both calls answer RC_REJECTED, or RC_NO_OPTION where the controller lacks
 * the option. They work on the handle's path. What the kinds and the fields of the records mean is up to the
 * board.
 */
#ifndef KALEP_ETHERCAT_H
#define KALEP_ETHERCAT_H

#include <kalep/types.h>

typedef struct {
    uint16_t word;
    uint8_t bytes[2];
    uint32_t values[2];
    uint16_t words[4];
} EcatMntRecord1;

typedef struct {
    uint16_t words[2];
    uint32_t values[2];
} EcatMntGroup;

typedef struct {
    uint16_t word;
    uint16_t reserved;
    char text[84]; /* always with its terminator */
    EcatMntGroup groups[2];
    uint16_t words[2];
    uint32_t value;
    uint8_t byte;
} EcatMntRecord3;

/* Reads the information of a kind, or clears it. `second` has 32 bytes, `fourth` 8 words. Each record may be
 * NULL when it isn't wanted. */
KALEP_EXPORT int16_t KALEP_CALL ecatm_rdmntinfo(uint16_t handle, int16_t kind, EcatMntRecord1* first,
                                                uint8_t* second, EcatMntRecord3* third, uint16_t* fourth);
KALEP_EXPORT int16_t KALEP_CALL ecatm_clrmntinfo(uint16_t handle, int16_t kind);

#endif
