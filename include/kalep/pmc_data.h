/*
 * Data that the PMC keeps: data tables, extra relays, settings, and its memories.
 *
 * Everything here works on the path that the handle addresses (pmc_select_pmc).
 */
#ifndef KALEP_PMC_DATA_H
#define KALEP_PMC_DATA_H

#include <kalep/types.h>

/* ---- Data tables -------------------------------------------------------------------------------------- */

/* ---- Extra relays ------------------------------------------------------------------------------------- */

/* ---- Parameters as text ------------------------------------------------------------------------------- */

/* ---- Settings ----------------------------------------------------------------------------------------- */

/* ---- Nonvolatile memory ------------------------------------------------------------------------------- */

/* Blocks with identifiers. What `size`, `mode` and `data` of a new block mean, the PMC knows; RC_DATA for a
 * mode whose lower byte is 0. */
KALEP_EXPORT int16_t KALEP_CALL pmc_reserve_nonvolatile_memory(uint16_t handle, uint32_t block, uint32_t size,
                                                               uint32_t mode, uint32_t data);
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_nonvolatile_memory(uint16_t handle, uint32_t block);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_nonvolatile_memory_status(uint16_t handle, uint32_t block,
                                                                  uint32_t* value, uint8_t* state);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_nonvolatile_memory(uint16_t handle, uint32_t block, uint32_t length,
                                                            uint32_t offset, void* bytes);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_nonvolatile_memory(uint16_t handle, uint32_t block, uint32_t length,
                                                             uint32_t offset, const void* bytes);

/* ---- Keep memory -------------------------------------------------------------------------------------- */

/* RC_NO_OPTION: the controllers of this family have none. */
KALEP_EXPORT int16_t KALEP_CALL pmc_kpmsiz(uint16_t handle, uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdkpm(uint16_t handle, uint32_t offset, void* bytes, uint16_t length);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrkpm(uint16_t handle, uint32_t offset, const void* bytes,
                                          uint16_t length);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdkpm2(uint16_t handle, uint32_t offset, void* bytes, uint32_t length);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrkpm2(uint16_t handle, uint32_t offset, const void* bytes,
                                           uint32_t length);

#endif
