/*
 * The controller's programs and the folders in which they lie.
 *
 * Everything here speaks of the handle's path (cnc_setpath). A program is named by its path, as in
 * "//DRIVE/FOLDER/O1234", or by its number from 1 on: 0xFFFFFFFF is the program of the MDI mode. A path has
 * at most 244 characters. With RC_DATA, the detail word tells which argument was wrong.
 */
#ifndef KALEP_PROGRAM_FOLDERS_H
#define KALEP_PROGRAM_FOLDERS_H

#include <kalep/types.h>

/* ---- Which programs there are ------------------------------------------------------------------------- */

/* ---- Programs by their numbers ------------------------------------------------------------------------ */

/* ---- Locks -------------------------------------------------------------------------------------------- */

/* A locked program can't be edited by others; with cnc_setpdf_pglockexec it can't be executed either. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setpdf_pglock(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_setpdf_pglockexec(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_resetpdf_pglock(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_setpglock(uint16_t handle, uint32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_resetpglock(uint16_t handle, uint32_t number);

/* Which programs are locked. There must be room for 12 paths. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_pglockstat(uint16_t handle, int32_t* count, char (*paths)[256]);

/* `count` is the room for numbers, at least 4, then those that were read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpglockstat(uint16_t handle, int32_t* count, uint32_t* numbers);

/* ---- Folders ------------------------------------------------------------------------------------------ */

/* ---- Drives ------------------------------------------------------------------------------------------- */

/* ---- Copying and moving ------------------------------------------------------------------------------- */

/* ---- The memory card as a program folder -------------------------------------------------------------- */

#endif
