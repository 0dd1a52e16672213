/*
 * The PMC, the programmable machine controller inside the CNC.
 */
#ifndef KALEP_PMC_H
#define KALEP_PMC_H

#include <kalep/types.h>

/* ---- Work areas --------------------------------------------------------------------------------------- */
/*
 * What a handle needs to reach the PMC. The library calls these itself when handles are allocated and freed;
 * they are exported for servers that bring the memory of a handle. A record without a work area is answered
 * RC_SYSTEM.
 */

/* The state behind a handle, known to the library only. */
#if defined(__cplusplus)
namespace kalep
{
struct HandleRecord;
}
using kalep::HandleRecord;
#else
struct HandleRecord;
#endif

/* Bytes that a node's PMC work area takes. */
KALEP_EXPORT int16_t KALEP_CALL pmc_node_work_area_size(uint32_t* size);

/* Bytes that a handle's PMC work area takes. */
KALEP_EXPORT int16_t KALEP_CALL pmc_handle_work_area_size(uint32_t* size);

/* Loads the PMC's configuration from the simulator of the record's node. RC_PATH when it has no PMC. */
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_node_work_area(struct HandleRecord* record);

/* Prepares the record's own work area: the first program of the first PMC path is selected. */
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_handle_work_area(struct HandleRecord* record);

/* Tells the PMC part that the handle is about to be closed. */
KALEP_EXPORT int16_t KALEP_CALL pmc_notify_handle_close(struct HandleRecord* record);

/* Forgets the configuration of the record's node and unmaps the PMC's memory. */
KALEP_EXPORT int16_t KALEP_CALL pmc_release_node_work_area(struct HandleRecord* record);

/* Creates the PMC locks of the record's node, once per process. */
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_node_mutex(struct HandleRecord* record);

/* Does nothing: the PMC locks live as long as the process. */
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_node_mutex(struct HandleRecord* record);

/* Releases every PMC lock that the record still holds. */
KALEP_EXPORT int16_t KALEP_CALL pmc_giveout_node_mutex(struct HandleRecord* record);

#endif
