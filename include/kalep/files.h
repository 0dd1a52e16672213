/*
 * Files and memories of the controller: FROM, SRAM, the memory card and the C executor.
 *
 * Whatever the handle's time-out, a call for files in FROM or on the memory card can last 20 minutes.
 */
#ifndef KALEP_FILES_H
#define KALEP_FILES_H

#include <kalep/types.h>

/* ---- FROM --------------------------------------------------------------------------------------------- */

/* The controller's flash ROM, with its system files and the user's. `device` is 0 or -1, which mean the same.
 * Names that are read may end with blanks, names that are given need none. Of names like CEX1, FPF1 and PD01,
 * only the first four characters count: CEX1NEW also finds CEX1OLD. RC_DATA with detail 5 for a file that is
 * not there, RC_PROTECTED for a protected one. */
typedef struct {
    int32_t device;
    char device_name[12];
    uint32_t count;
    struct {
        char name[12];
        uint32_t size; /* bytes */
        uint32_t kind; /* 1: protected; else 2 */
    } files[128];
} FromInfoRecord;

/* `devices` becomes 1: there is only one. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getfrominfo(uint16_t handle, int16_t device, uint16_t* devices,
                                                FromInfoRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromremove(uint16_t handle, int16_t device, const char* name);

/* Reads a file in as many segments as it takes; `more` is 0 after the last one:
 *
 *     cnc_fromgetstart(handle, 0, "CEX1");
 *     do {
 *         count = sizeof buffer;
 *         failed = cnc_fromget(handle, &more, buffer, &count) || fwrite(buffer, 1, count, file) != count;
 *     } while (!failed && more);
 *     cnc_fromgetend(handle);
 *
 * The end closes the file whatever it answers, such as RC_DATA with detail 144: there was more to read.
 * Until the end, a handle that reads or writes a file answers RC_BUSY to all else in FROM. Other handles
 * wait, also for files on the memory card, but those of the same thread answer RC_REJECTED. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fromgetstart(uint16_t handle, int16_t device, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromget(uint16_t handle, uint16_t* more, void* buffer, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromgetend(uint16_t handle);

/* Writes a file: the same bytes that a read gave. Its name, and whether it replaces another one, are up to
 * the controller. A call takes all of `count`. After a failure, call the end and begin anew.
 *
 * The file is written as it comes, and what has been written stays. Only the end tells that it was no file
 * for this controller: RC_DATA with detail 146. Where data are missing, the end writes 0xFF and answers
 * RC_OK. To give up, first call cnc_fromput with a `count` of 0, which answers RC_LENGTH: then the end adds
 * nothing, and answers RC_SYSTEM. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fromputstart(uint16_t handle, int16_t device);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromput(uint16_t handle, const void* data, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromputend(uint16_t handle);

/* The same with other commands for the segments. What they change is up to the controller: write a file with
 * the kind that has read it. The start doesn't tell whether the controller has them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fromgetstart2(uint16_t handle, int16_t device, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromget2(uint16_t handle, uint16_t* more, void* buffer, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromgetend2(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromputstart2(uint16_t handle, int16_t device);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromput2(uint16_t handle, const void* data, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_fromputend2(uint16_t handle);

/* When the controller made its automatic backup "AT1 BKUP", "AT2 BKUP" or "AT3 BKUP": six numbers, whose
 * order it alone knows. */
KALEP_EXPORT int16_t KALEP_CALL cnc_atbk_rdtime(uint16_t handle, const char* name, uint16_t* time);

/* ---- SRAM --------------------------------------------------------------------------------------------- */

/* The controller's battery-backed memory, as one read-only file: its name, and its size in bytes. */
typedef struct {
    uint32_t devices;
    char device_name[12];
    uint32_t size;
    uint16_t files;
    char name[14];
} SramInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_getsraminfo(uint16_t handle, SramInfoRecord* info);

/* Reads it in segments, as a file in FROM. RC_NOT_READY: nothing has come yet, set `count` anew and try
 * again. RC_REJECTED: nothing comes at all. Other transfers (programs.h) wait or answer RC_BUSY until the
 * end.
 *
 * Call the end once, and look at its result, too. It is RC_DATA when you have not read everything, and
 * another failure when the controller broke off: what came until then can look complete. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sramgetstart(uint16_t handle, uint32_t reserved);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramget(uint16_t handle, uint16_t* more, void* buffer, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramgetend(uint16_t handle);
/* The same with another request: what it changes is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_sramgetstart2(uint16_t handle, uint32_t reserved);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramget2(uint16_t handle, uint16_t* more, void* buffer, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_sramgetend2(uint16_t handle);

/* Files in SRAM have numbers: 24, 35 to 40, 53, 75, 90, 100, 130, 134 to 136, 140, 141, 143, 148, 156, 157
 * and 159. RC_DATA for one that is not there. */
typedef struct {
    uint32_t reserved;
    uint32_t size; /* bytes */
} SramFileRecord;
typedef struct {
    uint32_t reserved;
    uint32_t address; /* for cnc_rdfbusmem (memory.h): area address >> 26, offset address & 0x3FFFFFF */
    uint32_t size;
} SramFileAddressRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfsraminfo(uint16_t handle, uint32_t file, SramFileRecord* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfsraminfo2(uint16_t handle, uint32_t file, SramFileAddressRecord* info);

/* Read and write 1 to 960 bytes of a file, all within it; else RC_LENGTH. Nothing keeps the controller from
 * using and changing the file meanwhile. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfile_sram(uint16_t handle, uint32_t file, uint32_t offset,
                                                int32_t length, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrfile_sram(uint16_t handle, uint32_t file, uint32_t offset,
                                                int32_t length, const void* data);

/* ---- The memory card ---------------------------------------------------------------------------------- */

/* The data files on the memory card, which the controller reads and writes itself. Their names have 1 to 19
 * characters; RC_DATA for others and for a file that is not there. RC_REJECTED: the card is in use or the
 * controller refuses without a reason (detail -1), it doesn't answer (-2), or it has a reason (another
 * detail). This and RC_NOT_READY can stay for ever. */

typedef struct {
    uint32_t size;
    uint8_t minute;
    uint8_t hour;
    uint8_t day;
    uint8_t month;
    uint16_t year;
    uint16_t reserved;
    char name[20]; /* empty behind the last file */
} CardFileRecord;

/* Lists the files by their numbers, from 1 on, one with each call. Numbers may change when files are added
 * or deleted. cnc_canmcdfinfo ends the listing, also behind the last file. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmcdfinfo(uint16_t handle, uint32_t number, CardFileRecord* file);
KALEP_EXPORT int16_t KALEP_CALL cnc_canmcdfinfo(uint16_t handle);

/* `found` is 1 when there is such a file, else 0, both with RC_OK. */
KALEP_EXPORT int16_t KALEP_CALL cnc_chkmcdfile(uint16_t handle, const char* name, uint8_t* found);

/* Delete a file, better by its name. After detail -2, it may be gone all the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_delmcdfile(uint16_t handle, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_delmcdfilebynum(uint16_t handle, uint32_t number);

/* The comment in a file's second line, mostly that of its first program. `comment` needs 52 bytes. Without
 * a comment, cnc_rdmcdprgcmnt gives an empty text, cnc_rdmcdprgcmnt3 the next lines, joined by ";". */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmcdprgcmnt(uint16_t handle, const char* name, char* comment);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmcdprgcmnt3(uint16_t handle, const char* name, char* comment);

/* ---- The C executor ----------------------------------------------------------------------------------- */

/* The memory that the C executor keeps without power: RC_NOT_AVAILABLE while there is none. */

/* Its size in bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_cexesramsize(uint16_t handle, int32_t* size);

/* `count`: the bytes wanted, then those moved, fewer at the memory's end (RC_OK). Behind it, RC_NUMBER. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcexesram(uint16_t handle, int32_t offset, void* buffer, int32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcexesram(uint16_t handle, int32_t offset, const void* data,
                                               int32_t* count);

/* What it tells about itself: four values for each `kind` from 0 to 5. RC_NO_OPTION without it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_read_cexeinfo(uint16_t handle, int16_t kind, uint32_t* info);

#endif
