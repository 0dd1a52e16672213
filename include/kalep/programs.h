/*
 * Programs and the controller's other data, moved in segments.
 *
 * A transfer is a start, any number of segments and an end, with one handle on one path:
 *
 *     if (cnc_dwnstart3(handle, 0) == RC_OK) {
 *         int16_t result = RC_OK;
 *         while (left > 0 && (result == RC_OK || result == RC_NOT_READY)) {
 *             uint32_t count = left;
 *             result = cnc_download3(handle, &count, text);
 *             if (result == RC_OK) text += count, left -= count;
 *         }
 *         cnc_dwnend3(handle);
 *     }
 *
 * Once started, a transfer wants its end, whatever became of its segments. It keeps other transfers out until
 * then.
 *
 * What is moved is told by a data type: 0 for programs, 2 for parameters; the controller knows the others.
 * RC_ATTRIBUTE when it has no such data, RC_PROTECTED for parameters that are protected.
 */
#ifndef KALEP_PROGRAMS_H
#define KALEP_PROGRAMS_H

#include <kalep/types.h>

/* ---- Uploads: from the controller --------------------------------------------------------------------- */

/* Starts an upload. For programs, `start` and `end` are the first and the last number; -9999 as `start` means
 * all programs. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upstart3(uint16_t handle, int16_t type, int32_t start, int32_t end);

/* Starts an upload of what has a name of at most 240 characters, for instance a program. NULL: without a
 * name. From the memory card, "//MEMCARD/PARTS/O12" brings a program and "//MEMCARD/PARTS/" all of a folder;
 * then each segment needs room for 36 bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upstart4(uint16_t handle, int16_t type, const char* name);

/* Reads a segment. `count` is the room, then the bytes read. RC_NOT_READY when there are none yet,
 * RC_END_OF_DATA when there are no more; these and failures leave `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upload3(uint16_t handle, uint32_t* count, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_upload4(uint16_t handle, uint32_t* count, void* buffer);

/* Ends the upload, also before all data were read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upend3(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_upend4(uint16_t handle);

/* ---- Downloads: to the controller --------------------------------------------------------------------- */

KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart3(uint16_t handle, int16_t type);

/* Starts a download of what has a name or a folder of at most 240 characters. NULL: without a name. The
 * memory card takes programs for a folder only, "//MEMCARD/PARTS/". */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart4(uint16_t handle, int16_t type, const char* name);

/* Starts a download of the program of this number, which can be selected at the end. The controller may let
 * it replace the main program; RC_REJECTED when that could not be deleted. 0xFFFFFFFF: any programs. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart3m(uint16_t handle, int16_t type, uint32_t number);

/* Sends a segment. `count` is the bytes offered, then the bytes taken. RC_NOT_READY when none can be taken
 * now; this and failures leave `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_download3(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_download4(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_download3m(uint16_t handle, uint32_t* count, const void* data);

/* Ends the download with a closing "%", and tells whether the controller has taken the data. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend3(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend4(uint16_t handle);

/* The same. Mode 1 selects the program whose number cnc_dwnstart3m was given. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend3m(uint16_t handle, uint16_t mode);

/* ---- Version data ------------------------------------------------------------------------------------- */

/* Transfers of the controller's version data; segments and ends as above. */
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_getstart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_get(uint16_t handle, uint32_t* count, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_getend(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_putstart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_put(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_putend(uint16_t handle);

/* ---- Older functions ---------------------------------------------------------------------------------- */
/* For programs only. Many refusals are RC_SYSTEM or RC_BUSY here. */

KALEP_EXPORT int16_t KALEP_CALL cnc_upstart(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_upstarto8(uint16_t handle, int32_t number);

/* Reads a segment to `buffer` + 4. `count` is the room there, then the bytes read. cnc_upload waits while
 * there are none, cnc_cupload answers RC_NOT_READY. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upload(uint16_t handle, void* buffer, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_cupload(uint16_t handle, void* buffer, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_upend(uint16_t handle);

KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart(uint16_t handle);

/* Sends all of a segment, at most 256 bytes. cnc_download waits while the controller takes none,
 * cnc_cdownload answers RC_NOT_READY. */
KALEP_EXPORT int16_t KALEP_CALL cnc_download(uint16_t handle, const void* data, int16_t count);
KALEP_EXPORT int16_t KALEP_CALL cnc_cdownload(uint16_t handle, const void* data, int16_t count);
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend(uint16_t handle);

/* ---- Folders ------------------------------------------------------------------------------------------ */

/* How many folders belong to the controller itself. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getsysfolder_num(uint16_t handle, uint16_t* count);

#endif
