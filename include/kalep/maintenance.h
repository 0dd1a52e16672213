/*
 * Maintenance items, and what the machine and its devices consume.
 */
#ifndef KALEP_MAINTENANCE_H
#define KALEP_MAINTENANCE_H

#include <kalep/types.h>

/* ---- Maintenance items -------------------------------------------------------------------------------- */

/* The controller keeps two lists of ten, numbered from 1 on: the names of machine items, and maintenance
 * items, which have a name and four values. `count` is the items wanted, then those that were read. Items
 * beyond the last one are left out, also by a write. Names have up to 61 characters and a zero; those of
 * machine items may be empty. */
typedef struct {
    char name[62];
} MaintItemName;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdpm_mcnitem(uint16_t handle, int16_t first, int16_t* count,
                                                 MaintItemName* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpm_mcnitem(uint16_t handle, int16_t first, int16_t count,
                                                 const MaintItemName* names);

typedef struct {
    char name[62];
    uint8_t reserved[2];
    int32_t values[4];
} MaintItemRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdpm_item(uint16_t handle, int16_t first, int16_t* count,
                                              MaintItemRecord* items);

/* Writes what `kind` names: 1 the names, 3 the second value, 4 the third one, 65535 everything. 0 clears
 * the items, whatever `items` holds, but not with NULL. Cleared items have empty names, which can't be
 * written: clear such an item instead.
 *
 * RC_DATA for a name that is empty or too long, or when the second or the third value is negative: nothing
 * is written, and the detail words (cnc_getdtailerr) are its kind and the number of the item. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpm_item(uint16_t handle, int16_t first, uint16_t kind, int16_t count,
                                              const MaintItemRecord* items);

/* Have the controller save or clear its maintenance data. Which data these are, is up to it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_save_maint(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_clear_maint(uint16_t handle);

/* ---- The power consumption monitor -------------------------------------------------------------------- */

/* What the values mean, and what `cycle`, `form`, `kind` and `what` select, is up to the controller. */

typedef struct {
    uint32_t values[4];
} PowcRecord;

/* Read or delete the data of a cycle, 0 to 7. Only a deletion also takes -1. `form` is 0 or 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_powc_rd_cycle_data(uint16_t handle, uint16_t cycle, uint16_t form,
                                                       PowcRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_powc_del_cycle_data(uint16_t handle, int16_t cycle);

/* Reads the history, in an order of the controller. `kind` is 0 to 3. `count` is the rows wanted, 1 to 30,
 * then those that were read. Always make room for 30: all are written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_powc_rd_history(uint16_t handle, uint16_t kind, int16_t* count,
                                                    PowcRecord* rows);

/* The first clears the integrated values, the second tells when that was last done. */
KALEP_EXPORT int16_t KALEP_CALL cnc_powc_clear_inte(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_powc_rd_clear_time(uint16_t handle, uint32_t* time);

/* The outer settings. `what` is 0 to 7, 100 or 110. Read them before you write: all of them are sent. */
typedef struct {
    uint32_t values[8];
    uint16_t word;
    uint8_t bytes[2];
} PowcOuterSetting;
KALEP_EXPORT int16_t KALEP_CALL cnc_powc_rd_outer_set(uint16_t handle, PowcOuterSetting* setting);
KALEP_EXPORT int16_t KALEP_CALL cnc_powc_wr_outer_set(uint16_t handle, uint16_t what,
                                                      const PowcOuterSetting* setting);

/* ---- The power consumption meter ---------------------------------------------------------------------- */

/* What the values mean, and which number a `device` has, is up to the controller. `kind` is 0. */
typedef struct {
    uint32_t head;
    uint16_t words[2];
    uint32_t values[484];
} PwcmConsumption;
typedef struct {
    uint32_t head;
    uint16_t words[4];
    uint32_t values[645];
} PwcmConsumption2;
typedef struct {
    uint32_t head;
    struct {
        uint8_t bytes[36];
        uint32_t values[18];
    } entries[3];
} PwcmHistory;
KALEP_EXPORT int16_t KALEP_CALL cnc_pwcm_rd_consump(uint16_t handle, uint16_t kind, PwcmConsumption* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_pwcm_rd_consump2(uint16_t handle, uint16_t kind, PwcmConsumption2* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_pwcm_rd_consump_his(uint16_t handle, PwcmHistory* history);
KALEP_EXPORT int16_t KALEP_CALL cnc_pwcm_clear_consump(uint16_t handle);

/* The names of the peripheral devices that it reports: 168 bytes as the controller has them. `length` is that
 * of the new name, 1 to 20 bytes. RC_DATA when the controller refuses it, for whatever reason. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_peripheral_name(uint16_t handle, char* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_wr_peripheral_name(uint16_t handle, int16_t device, uint32_t length,
                                                       const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_clear_peripheral_name(uint16_t handle, int16_t device);

#endif
