/*
 * Who may operate the controller and change its data.
 *
 * What items, levels, codes, texts, PRPS and MTDTN mean is up to the controller.
 */
#ifndef KALEP_PROTECTION_H
#define KALEP_PROTECTION_H

#include <kalep/types.h>

/* ---- Operation levels --------------------------------------------------------------------------------- */

/* The level that holds now. pswinp enters a password, of which 8 characters count, and pswcan cancels it:
 * freeing the handle doesn't. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdope_lvl(uint16_t handle, int16_t* level);
KALEP_EXPORT int16_t KALEP_CALL cnc_prot_pswinp(uint16_t handle, const char* password);
KALEP_EXPORT int16_t KALEP_CALL cnc_prot_pswcan(uint16_t handle);

/* Changes the password of an item by three texts, which are cut to 8 characters. pswinit initialises it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_prot_pswchg(uint16_t handle, int16_t item, const char* text1,
                                                const char* text2, const char* text3);
KALEP_EXPORT int16_t KALEP_CALL cnc_prot_pswinit(uint16_t handle, int16_t item);

/* ---- What is protected -------------------------------------------------------------------------------- */

/* Read and write the two protection levels of an item, and read its protection data, a word. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprt_lvl(uint16_t handle, int16_t item, uint16_t* level1,
                                              uint16_t* level2);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrprt_lvl(uint16_t handle, int16_t item, int16_t level1, int16_t level2);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprt_data(uint16_t handle, int16_t item, uint16_t* data);

/* While the controller has locked parameters, their functions answer RC_PROTECTED. This unlocks them, by a
 * text of up to 32 characters, for all handles of the process until the last one is freed. RC_OK for any text
 * when they aren't locked. */
KALEP_EXPORT int16_t KALEP_CALL cnc_svr_protcancel(uint16_t handle, const char* text, int32_t code);

/* Set and reset a PRPS item by a text of 1 to 32 characters, and read its status. Keep the text after a set:
 * the reset may need it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_set_prps(uint16_t handle, int16_t number, const char* text,
                                             uint32_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_reset_prps(uint16_t handle, int16_t number, const char* text);
KALEP_EXPORT int16_t KALEP_CALL cnc_status_prps(uint16_t handle, int16_t number, uint32_t* status);

/* ---- MTDTN -------------------------------------------------------------------------------------------- */

/* Read the identification of MTDTN, and start it. */
typedef struct {
    uint32_t values[2];
} MtdtnId;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmtdtnid(uint16_t handle, MtdtnId* id);
KALEP_EXPORT int16_t KALEP_CALL cnc_mtdtnstart(uint16_t handle);

#endif
