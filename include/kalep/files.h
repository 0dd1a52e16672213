/*
 * Files and memories of the controller: FROM, SRAM, the memory card and the C executor.
 */
#ifndef KALEP_FILES_H
#define KALEP_FILES_H

#include <kalep/types.h>

/* ---- FROM --------------------------------------------------------------------------------------------- */

/* The controller's flash ROM. `device` is 0 or -1. */
typedef struct {
    int32_t device;
    char device_name[12];
    uint32_t count;
    struct {
        char name[12];
        uint32_t size;
        uint32_t kind; /* 1: protected */
    } files[128];
} FromInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_getfrominfo(uint16_t handle, int16_t device, uint16_t* devices,
                                                FromInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromremove(uint16_t handle, int16_t device, const char* name);

/* Reads a file in as many segments as it takes; `more` is 0 after the last one:
 *
 *     cnc_fromgetstart(handle, 0, "CEX1.0M");
 *     do {
 *         count = sizeof buffer;
 *         failed = cnc_fromget(handle, &more, buffer, &count);
 *     } while (!failed && more && fwrite(buffer, 1, count, file) == count);
 *     cnc_fromgetend(handle);
 *
 * A handle reads or writes one file at a time, and all others wait: RC_REJECTED. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fromgetstart(uint16_t handle, int16_t device, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromget(uint16_t handle, uint16_t* more, void* buffer, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromgetend(uint16_t handle);

/* Writes a file as it was read. Its own data tell its name and its length. RC_DATA with detail 146 when it is
 * no file for this controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fromputstart(uint16_t handle, int16_t device);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromput(uint16_t handle, const void* data, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromputend(uint16_t handle);

/* The same with the controller's other commands. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fromgetstart2(uint16_t handle, int16_t device, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromget2(uint16_t handle, uint16_t* more, void* buffer, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromgetend2(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromputstart2(uint16_t handle, int16_t device);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromput2(uint16_t handle, const void* data, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromputend2(uint16_t handle);

/* When an automatic backup was made: `name` is "AT1 BKUP", "AT2 BKUP" or "AT3 BKUP"; six numbers. */
KALEP_EXPORT int16_t KALEP_CALL cnc_atbk_rdtime(uint16_t handle, const char* name, uint16_t* time);

/* ---- SRAM --------------------------------------------------------------------------------------------- */

/* The controller's battery-backed memory, as a file. */
typedef struct {
    uint32_t devices;
    char device_name[12];
    uint32_t size;
    uint16_t files;
    char name[14];
} SramInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_getsraminfo(uint16_t handle, SramInfoRecord* info);

/* Reads it in segments, as a file in FROM. The end answers RC_DATA when it was not read to its end. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sramgetstart(uint16_t handle, uint32_t reserved);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramget(uint16_t handle, uint16_t* more, void* buffer, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramgetend(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramgetstart2(uint16_t handle, uint32_t reserved);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramget2(uint16_t handle, uint16_t* more, void* buffer, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramgetend2(uint16_t handle);

/* ---- The memory card ---------------------------------------------------------------------------------- */

/* ---- The C executor ----------------------------------------------------------------------------------- */

#endif
