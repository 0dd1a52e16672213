/*
 * The controller's memory, and the work setting error.
 *
 * Memory is read and written in items of a type: 0 bytes, 1 words of 16 bits, 2 double words; RC_ATTRIBUTE
 * for others. `count` counts items; offsets and addresses count bytes. Items are not converted.
 */
#ifndef KALEP_MEMORY_H
#define KALEP_MEMORY_H

#include <kalep/types.h>

/* ---- Memory ------------------------------------------------------------------------------------------- */

/* Read and write an area that the simulator shares; cnc_rdfsraminfo2 (files.h) tells where a file in SRAM
 * lies. RC_NUMBER for an area that isn't shared, and for an offset outside of it; RC_LENGTH for more items
 * than follow there. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfbusmem(uint16_t handle, int16_t type, uint32_t area, int32_t offset,
                                              int32_t count, void* items);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfbusmem(uint16_t handle, int16_t type, uint32_t area, int32_t offset,
                                              int32_t count, const void* items);

/* The same by the controller's own addresses. RC_NUMBER when the first item lies beyond the last address,
 * RC_LENGTH when another one does; RC_SYSTEM when the controller tells fewer than asked for. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcncmem(uint16_t handle, int16_t type, uint32_t address, uint32_t count,
                                             void* items);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcncmem(uint16_t handle, int16_t type, uint32_t address, uint32_t count,
                                             const void* items);

/* The same with a `mode` of 0 or 1: what it changes is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcncmem2(uint16_t handle, int16_t type, uint32_t address, uint32_t count,
                                              void* items, int16_t mode);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcncmem2(uint16_t handle, int16_t type, uint32_t address, uint32_t count,
                                              const void* items, int16_t mode);

/* ---- Work setting error ------------------------------------------------------------------------------- */

typedef struct {
    int32_t words[15];
    struct {
        int32_t value;
        int16_t word;
        int16_t reserved;
    } entries[8][8];
} WorkSetErrorRecord;

/* What the three numbers and the fields mean is up to the controller. When reading fails, the record holds
 * zeros: don't write them back. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwseterror(uint16_t handle, int16_t a, int16_t b, int16_t c,
                                                WorkSetErrorRecord* error);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwseterror(uint16_t handle, int16_t a, int16_t b, int16_t c,
                                                const WorkSetErrorRecord* error);

#endif
