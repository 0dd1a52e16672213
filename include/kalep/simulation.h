/*
 * Two simulations of machining, which run inside the controller. One is an animation: callers read its
 * elements, and draw them.
 *
 *     anm_simuopen(handle, 0, 1234, NULL);
 *     anm_simustart(handle);
 *     anm_rdsimuelm(handle, &element);
 *     anm_simuclose(handle);
 *
 * The controller decides what may be called when, and refuses the rest. Freeing the handle ends neither
 * simulation: any handle of the path can. All calls answer RC_NO_OPTION where the controller lacks the
 * option.
 */
#ifndef KALEP_SIMULATION_H
#define KALEP_SIMULATION_H

#include <kalep/types.h>

/* ---- Animation ---------------------------------------------------------------------------------------- */

/* Open the simulation of a program, and go back to the start of one. With `mode` 0 its number tells which
 * program, else its name of up to 244 characters; the other argument is not looked at. */
KALEP_EXPORT int16_t KALEP_CALL anm_simuopen(uint16_t handle, uint8_t mode, uint32_t number,
                                             const char* name);
KALEP_EXPORT int16_t KALEP_CALL anm_simurwd(uint16_t handle, uint8_t mode, uint32_t number, const char* name);
KALEP_EXPORT int16_t KALEP_CALL anm_simuclose(uint16_t handle);

/* Start it, start it without copying, stop it, and step through it in two ways. How these differ is up to the
 * controller. */
KALEP_EXPORT int16_t KALEP_CALL anm_simustart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL anm_simustart_copyless(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL anm_simustop(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL anm_simuproc(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL anm_simusngl(uint16_t handle);

/* The element that is simulated now. What its fields mean, whether elements wait until they are read, and
 * what tells the end, is up to the controller. Reserved fields are not written. */
typedef struct {
    uint8_t bytes1[4];
    uint32_t values1[13];
    uint32_t reserved1[4];
    uint8_t bytes2[2];
    uint8_t reserved2[2];
    uint32_t values2[18];
    uint8_t bytes3[2];
    uint8_t reserved3[2];
    uint32_t value3;
    uint32_t reserved4;
    uint32_t values4[7];
    uint8_t bytes4[2];
    uint8_t reserved5[2];
    uint32_t value5;
    uint8_t bytes5[2];
    uint8_t reserved6[2];
} AnmSimuElement;

typedef struct {
    AnmSimuElement element;
    uint32_t values[14];
} AnmSimuElement2;

typedef struct {
    AnmSimuElement element;
    uint32_t values1[4];
    char text[256]; /* has no terminator when it fills the field */
    uint32_t values2[11];
} AnmSimuElementActPt;

/* RC_NOT_READY when there is no element now: call again, but not for ever. */
KALEP_EXPORT int16_t KALEP_CALL anm_rdsimuelm(uint16_t handle, AnmSimuElement* element);
KALEP_EXPORT int16_t KALEP_CALL anm_rdsimuelm2(uint16_t handle, AnmSimuElement2* element);
KALEP_EXPORT int16_t KALEP_CALL anm_rdsimuelmactpt(uint16_t handle, AnmSimuElementActPt* element);

/* ---- Machining ---------------------------------------------------------------------------------------- */

/* Start the simulation; end it; take it back to its start. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msim_start(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_msim_end(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_msim_rewind(uint16_t handle);

/* The program that is simulated. All 245 characters of `name` are written, zeros behind the text; one that
 * fills them has no terminator. */
KALEP_EXPORT int16_t KALEP_CALL cnc_msim_rdprgname(uint16_t handle, char* name);

#endif
