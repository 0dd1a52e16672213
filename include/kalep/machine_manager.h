/*
 * The machine manager of the controller: its alarm, its data, and parameters of its own.
 *
 *     result = cnc_kmmgetstart(handle, 0, a, b, words);
 *     if (result == RC_OK) {
 *         result = cnc_kmmget(handle, 0, a, 2, &data); // fills values2a to values2d, and values
 *         cnc_kmmgetend(handle, 0, a, b);
 *     }
 *
 * `unit` is one of its units, 0 to 3. What the values and the arguments `a` and `b` mean is up to the
 * controller.
 */
#ifndef KALEP_MACHINE_MANAGER_H
#define KALEP_MACHINE_MANAGER_H

#include <kalep/types.h>

/* Has the controller initialise a unit, whose data and parameters may be lost. Make room for 9 numbers:
 * `values` becomes how many follow, at most 8, and these. */
KALEP_EXPORT int16_t KALEP_CALL cnc_kmminit(uint16_t handle, int32_t unit, int32_t* values);

/* Reads the state of the alarm, which all units share. This and cnc_kmmget answer RC_UNKNOWN when the
 * controller has no machine manager. */
KALEP_EXPORT int16_t KALEP_CALL cnc_kmmchkalm(uint16_t handle, int32_t unit, uint32_t* state);

/* Reads system data. */
typedef struct {
    uint8_t reserved[4]; /* not written */
    uint8_t data[8];
} MachineManagerSystemData;

KALEP_EXPORT int16_t KALEP_CALL cnc_kmmsysdt(uint16_t handle, int32_t unit, int32_t value,
                                             MachineManagerSystemData* data);

/* ---- Data --------------------------------------------------------------------------------------------- */

/* Each kind has fields of its own; the others are not written. */
typedef struct {
    uint32_t values01[2]; /* kinds 0 and 1 */
    uint32_t values2a[20], values2b[20];
    uint16_t values2c[20], values2d[20];
    uint8_t values3a[40];
    uint16_t values3b[40];
    uint32_t values[2]; /* every kind */
} MachineManagerRecord;

/* cnc_kmmgetstart sends 2 `words`. From then on the controller provides data until cnc_kmmgetend; freeing the
 * handle doesn't end that. cnc_kmmget reads what is there, whatever `unit` says: that can still be data from
 * before the start, or those of another program, and no result tells which. While they change, a read can mix
 * old and new ones. */
KALEP_EXPORT int16_t KALEP_CALL cnc_kmmgetstart(uint16_t handle, int32_t unit, int32_t a, int32_t b,
                                                const uint32_t* words);
KALEP_EXPORT int16_t KALEP_CALL cnc_kmmget(uint16_t handle, int32_t unit, int32_t a, int32_t kind,
                                           MachineManagerRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_kmmgetend(uint16_t handle, int32_t unit, int32_t a, int32_t b);

/* ---- Parameters --------------------------------------------------------------------------------------- */

typedef struct {
    uint32_t field1;
    uint16_t field2;
    uint8_t field3, field4;
} MachineManagerParamEntry;

/* Reads a page of up to 20 entries: 0 where the controller has no more. */
KALEP_EXPORT int16_t KALEP_CALL cnc_kmmprmpage(uint16_t handle, int32_t unit, int32_t a, int32_t b,
                                               int16_t count, MachineManagerParamEntry* entries);

/* Writes an entry, which then becomes what the controller has made of it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrkmmprm(uint16_t handle, int32_t unit, int32_t a, int32_t b,
                                             MachineManagerParamEntry* entry);

typedef struct {
    int32_t unit;
    uint32_t value;
    uint8_t data[130];
} MachineManagerTransferBlock;

/* Ask the controller to transfer parameters by itself. The names don't tell in which direction: either
 * function may overwrite its parameters. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdkmmprmtp(uint16_t handle, const MachineManagerTransferBlock* block);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrkmmprmtp(uint16_t handle, const MachineManagerTransferBlock* block);

/* Reads the number of the channel for input and output, which all units share. */
KALEP_EXPORT int16_t KALEP_CALL cnc_kmmiochanl(uint16_t handle, uint32_t* channel);

#endif
