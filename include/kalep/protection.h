/*
 * Who may operate the controller and change its data.
 *
 * What items, levels and codes there are is up to the controller. Passwords are sent up to the length that is
 * told for them; what follows is left out. The library keeps none.
 */
#ifndef KALEP_PROTECTION_H
#define KALEP_PROTECTION_H

#include <kalep/types.h>

/* ---- Operation levels --------------------------------------------------------------------------------- */

/* The level that holds now. pswinp enters a password of up to 8 characters, and pswcan cancels it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdope_lvl(uint16_t handle, int16_t* level);
KALEP_EXPORT int16_t KALEP_CALL cnc_prot_pswinp(uint16_t handle, const char* password);
KALEP_EXPORT int16_t KALEP_CALL cnc_prot_pswcan(uint16_t handle);

/* Changes the password of an item by three texts of up to 8 characters, whose meaning is up to the
 * controller. pswinit initialises it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_prot_pswchg(uint16_t handle, int16_t item, const char* text1,
                                                const char* text2, const char* text3);
KALEP_EXPORT int16_t KALEP_CALL cnc_prot_pswinit(uint16_t handle, int16_t item);

/* ---- What is protected -------------------------------------------------------------------------------- */

/* The two protection levels of an item, and its protection data: one word. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprt_lvl(uint16_t handle, int16_t item, uint16_t* level1,
                                              uint16_t* level2);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrprt_lvl(uint16_t handle, int16_t item, int16_t level1, int16_t level2);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprt_data(uint16_t handle, int16_t item, uint16_t* data);

/* Makes parameters accessible for all handles of the node, where the controller has locked them: functions
 * for parameters answer RC_PROTECTED then. The text has up to 32 characters. RC_OK without asking anybody
 * when they aren't locked. */
KALEP_EXPORT int16_t KALEP_CALL cnc_svr_protcancel(uint16_t handle, const char* text, int32_t code);

/* Sets and resets a PRPS item with a text of 1 to 32 characters, and reads its status. RC_DATA for other
 * texts, with 2 as the detail error (cnc_getdtailerr), and with 4 for a missing status. */
KALEP_EXPORT int16_t KALEP_CALL cnc_set_prps(uint16_t handle, int16_t number, const char* text,
                                             uint32_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_reset_prps(uint16_t handle, int16_t number, const char* text);
KALEP_EXPORT int16_t KALEP_CALL cnc_status_prps(uint16_t handle, int16_t number, uint32_t* status);

/* ---- MTDTN -------------------------------------------------------------------------------------------- */

/* Its identification, and its start. */
typedef struct {
    uint32_t values[2];
} MtdtnId;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmtdtnid(uint16_t handle, MtdtnId* id);
KALEP_EXPORT int16_t KALEP_CALL cnc_mtdtnstart(uint16_t handle);

#endif
