/*
 * Programs and the controller's other data, moved in segments.
 *
 * A transfer is a start, any number of segments and an end, with one handle on one path:
 *
 *     int16_t result = cnc_dwnstart3(handle, 0);
 *     if (result == RC_OK) {
 *         while (left > 0 && (result == RC_OK || result == RC_NOT_READY)) {
 *             uint32_t count = left;
 *             result = cnc_download3(handle, &count, text);
 *             if (result == RC_OK) text += count, left -= count;
 *             if (result == RC_END_OF_DATA) left = 0;
 *             if (result == RC_NOT_READY) Sleep(10);
 *         }
 *         if (left == 0)
 *             result = cnc_dwnend3(handle);
 *         else
 *             cnc_upend3(handle);
 *     }
 *
 * Once started, a transfer needs its end, whatever became of its segments. If one answers anything else than
 * above, even RC_BUSY, don't repeat it: the transfer has failed. cnc_dwnend3 makes a whole program of the
 * half that has come, and answers RC_OK: to give up a download, call cnc_upend3, which drops it.
 *
 * Programs travel as lines between two "%": "%\nO12\nG0X0\nM30\n%". Each begins with its number, which may
 * come back with zeros, as in O0012; on the memory card, a name can stand there instead, as in <SHAFT>. There
 * can be several, and each may replace the controller's program of its number: look for them all before you
 * send a text. What follows the closing "%" is lost. Lines end with "\n": leave out the "\r" of files from
 * Windows. Letters beyond ASCII have the controller's codes, not those of the PC.
 *
 * A data type tells what is moved: 0 programs, 2 parameters; the others are up to the controller.
 * RC_ATTRIBUTE when it has no such data, RC_PROTECTED for parameters that are protected, RC_DATA or RC_NUMBER
 * for a program that is not there. RC_NOT_AVAILABLE for a segment or an end without a transfer.
 *
 * Until the end, other threads and programs wait when they start a transfer, on some controllers also when
 * they write anything else, or read programs, alarm histories, guidance and some other data, as long as their
 * handles want (LIBOPT_REQUEST_TIMING). In the thread of the transfer, all these answer RC_BUSY, with any
 * handle. A start can also answer RC_BUSY until a job that somebody has started is ended: a transfer of
 * devices.h, or copying, moving, saving or loading (program_folders.h).
 *
 * The thread of your window may be one that waits. If the thread with the transfer then waits for the window,
 * both stand still for good: show the progress by PostMessage, BeginInvoke or Queue, not by SendMessage,
 * Invoke or Synchronize.
 */
#ifndef KALEP_PROGRAMS_H
#define KALEP_PROGRAMS_H

#include <kalep/types.h>

/* ---- Uploads: from the controller --------------------------------------------------------------------- */

/* Starts an upload. For programs, `start` and `end` are the first and the last number, or `start` is -9999
 * for all programs: maybe only those of the current folder. A backup lists the folders (cnc_rdpdf_alldir in
 * program_folders.h) on each path, and brings each program by its path (cnc_upstart4). Other types use
 * neither. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upstart3(uint16_t handle, int16_t type, int32_t start, int32_t end);

/* Starts an upload of a program, or of data of type 85, by a name of at most 240 characters; other types
 * ignore it. A program without a "/" is looked for in the current folder (cnc_rdpdf_curdir, kind 2). NULL is
 * that folder: whether a whole folder can be brought is up to the controller.
 *
 * From the memory card, "//MEMCARD/PARTS/O12" brings a program and "//MEMCARD/PARTS/" all of a folder. Each
 * segment from there needs room for 36 bytes, and some lines get a blank at their end. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upstart4(uint16_t handle, int16_t type, const char* name);

/* Reads a segment. `count` is the room, then the bytes read. RC_NOT_READY when there are none yet,
 * RC_END_OF_DATA when there are no more. Only RC_OK changes `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upload3(uint16_t handle, uint32_t* count, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_upload4(uint16_t handle, uint32_t* count, void* buffer);

/* Ends an upload, even if data are left, or drops a download: it is over, whatever the result. After an
 * upload, this tells when the controller broke it off: what came until then can look complete. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upend3(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_upend4(uint16_t handle);

/* ---- Downloads: to the controller --------------------------------------------------------------------- */

/* Starts a download. Into which folder (cnc_dwnstart4 names one), and whether it replaces programs of the
 * same numbers, is up to the controller. Type 57 is programs, too, but the controller holds the path until
 * the end, unless bit 6 of parameter 11355 is 1. Don't end it by cnc_dwnend3m, which leaves the path held. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart3(uint16_t handle, int16_t type);

/* Starts a download into a folder, "//DRIVE/FOLDER/", or with NULL into the current one (cnc_rdpdf_curdir,
 * kind 2). With a program's name behind the folder, the controller may still go by the number in the text,
 * and replace that program. A folder that isn't there may show only at the end: RC_DATA. Otherwise, types and
 * names are as for cnc_upstart4.
 *
 * The memory card takes programs for a folder only, "//MEMCARD/PARTS/". One of the same name is replaced only
 * while bit 2 of parameter 3201 is 1, and the main program never: a segment or the end answers RC_DATA. When
 * a download of several programs is broken off, the first ones may be on the card. Half a program is deleted,
 * unless the thread or the process that sent it has ended. The one that it was to replace may be gone.
 *
 * With library option 58, the detail error says what is wrong with the card: 100 the path is too long, 101 it
 * isn't mounted (cnc_mcdp_mount), 102 a program's name follows the folder, 103 its image isn't found, 104 or
 * can't be opened, 105 the folder can't be selected, 106 a line is too long, 107 and 108 the text can't be
 * written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart4(uint16_t handle, int16_t type, const char* name);

/* Starts a download of the program of this number, which can be selected at the end; 0xFFFFFFFF for any
 * programs. While bit 2 of parameter 3201 is 1, in the modes 3, 6 and 7 of cnc_statinfo, the start deletes
 * the main program if it has this number: a download that fails then leaves none. RC_REJECTED when it can't
 * be deleted. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart3m(uint16_t handle, int16_t type, uint32_t number);

/* Sends a segment. `count` is the bytes offered, then the bytes taken. RC_NOT_READY when none can be taken
 * now, RC_END_OF_DATA behind the closing "%", when the download is complete. Only RC_OK changes `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_download3(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_download4(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_download3m(uint16_t handle, uint32_t* count, const void* data);

/* Ends a download that is complete with a closing "%", and tells whether the controller has taken the data.
 * After RC_BUSY and RC_TIMEOUT, call it again until the result is another one: RC_OK when the data have been
 * taken, RC_NOT_AVAILABLE when not. But after RC_TIMEOUT they may have been taken all the same: look for
 * them. An open upload is ended as by cnc_upend3. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend3(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend4(uint16_t handle);

/* The same. Mode 1 also selects the program whose number cnc_dwnstart3m was given, but answers RC_OK even
 * when the controller refuses that, and a start would run another program. cnc_search2 selects it, too, and
 * tells. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend3m(uint16_t handle, uint16_t mode);

/* ---- Verification ------------------------------------------------------------------------------------- */

/* As a download, but the controller only compares the programs with its own. Which failures of the segments
 * and of the end mean a difference is up to it; on the memory card, RC_DATA with detail 3 does. cnc_upend3
 * breaks it off. After RC_BUSY or RC_TIMEOUT from the end, verify again. `name` is as for cnc_dwnstart4. */
KALEP_EXPORT int16_t KALEP_CALL cnc_vrfstart4(uint16_t handle, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_verify4(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_vrfend4(uint16_t handle);

/* ---- Files and path tables ---------------------------------------------------------------------------- */

/* Uploads a file by its name of at most 12 characters; segments are as for cnc_upload3. `type` is 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_fileread_start(uint16_t handle, int16_t type, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_fileread(uint16_t handle, uint32_t* count, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_fileread_end(uint16_t handle);

/* Downloads a path table, as by cnc_download3, but results other than RC_OK can change `count`, too.
 * RC_ATTRIBUTE on controllers that can't take one. */
KALEP_EXPORT int16_t KALEP_CALL cnc_ptdwnstart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_ptdownload(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_ptdwnend(uint16_t handle);

/* ---- Version data ------------------------------------------------------------------------------------- */

/* The controller's version data, moved as by cnc_upload3 and cnc_download3; cnc_upend3 drops a download. */
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_getstart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_get(uint16_t handle, uint32_t* count, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_getend(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_putstart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_put(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_panxversion_putend(uint16_t handle);

/* ---- Older functions ---------------------------------------------------------------------------------- */
/* For programs only. A start answers RC_BUSY also when it is refused: try again only while `error` of
 * cnc_getdtailerr is 1. It is 4 in a wrong mode, else 2 or 3. RC_SYSTEM can be a refusal, too. */

/* The program of this number; -9999: all programs. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upstart(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_upstarto8(uint16_t handle, int32_t number);

/* Reads a segment to `buffer` + 4; the first 4 bytes stay as they are. `count` is the room behind them, then
 * the bytes read. While there are none, cnc_cupload answers RC_NOT_READY, and cnc_upload waits, whatever the
 * handle's time-out. RC_END_OF_DATA when there are no more. Only RC_OK changes `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upload(uint16_t handle, void* buffer, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_cupload(uint16_t handle, void* buffer, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_upend(uint16_t handle);

KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart(uint16_t handle);

/* Sends all of a segment, at most 256 bytes. While the controller takes none of it, cnc_cdownload answers
 * RC_NOT_READY and cnc_download waits. For the rest of a segment both wait, whatever the handle's time-out.
 * RC_END_OF_DATA is no failure, as for cnc_download3. cnc_upend drops a download. */
KALEP_EXPORT int16_t KALEP_CALL cnc_download(uint16_t handle, const void* data, int16_t count);
KALEP_EXPORT int16_t KALEP_CALL cnc_cdownload(uint16_t handle, const void* data, int16_t count);
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend(uint16_t handle);

/* As cnc_vrfstart4, but segments are as for cnc_download and cnc_cdownload; cnc_upend breaks it off. */
KALEP_EXPORT int16_t KALEP_CALL cnc_vrfstart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_verify(uint16_t handle, const void* data, int16_t count);
KALEP_EXPORT int16_t KALEP_CALL cnc_cverify(uint16_t handle, const void* data, int16_t count);
KALEP_EXPORT int16_t KALEP_CALL cnc_vrfend(uint16_t handle);

/* ---- DNC operation ------------------------------------------------------------------------------------ */
/* The path runs a program whose text comes while it runs. The controller has to wait for it; once started,
 * the handle keeps its path until the end. Whether the text needs its "%" is up to the controller. For files
 * that the controller reads itself, see cnc_pdf_dncset (program_folders.h) and cnc_wrdsdncfile
 * (data_server.h).
 *
 *     char program[64];
 *     if (cnc_dncstart2(handle, program) == RC_OK) {
 *         ... cnc_dnc2(handle, &count, text) while text is left and it answers RC_OK or RC_NOT_READY
 *         cnc_dncend2(handle, left == 0 ? -1 : -32768);
 *     }
 */

/* Tells which program the controller wants: a path of at most 64 characters, without a zero behind the
 * longest. cnc_rddncdgndt2 tells it without a start. RC_REJECTED while the controller does not wait.
 *
 * It may be that of another path. Then the operation is taken from there all the same, and you can only break
 * it off: look with cnc_rddncdgndt2 before you start. The handle has to be on the path that runs the program
 * (cnc_setpath), or a reset goes unnoticed, and half a program may count as complete.
 *
 * Only one path of a controller can be fed at a time, beside uploads and downloads. While another thread or
 * program feeds, the call waits for its end, or for the handle's time-out: RC_BUSY. In the thread that feeds,
 * this comes at once.
 *
 * A handle that was closed, or whose program was killed, leaves its operation open, and starts answer
 * RC_REJECTED. The first one after the machine has read all that came ends the operation with -32768. If the
 * operator has begun a new one by then, it ends that, and he has to begin again. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dncstart2(uint16_t handle, char* program);

/* Sends text. `count` is the bytes offered, then the bytes taken. Offer all that you have: small pieces leave
 * the machine little to run on. RC_NOT_READY until it has read on: try again after a millisecond or two.
 *
 * RC_END_OF_DATA when the operation is over, also when the operator has reset the path and begun another: end
 * yours with -32768, and let him begin again. If cnc_resetcntr (restart.h) tells the same as before the
 * start, the program has ended by itself. Only RC_OK changes `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dnc2(uint16_t handle, uint32_t* count, const void* text);

/* Ends the operation, without waiting for the machine. `code` tells it why: -1 when the text is complete,
 * -32768 when it breaks off; also -514, -516 and -517. Others answer RC_DATA and end nothing. Break off at
 * the end of a line: the machine may still run half a one.
 *
 * RC_END_OF_DATA: the operator has reset the path, and another operation waits, which ends, too. Nothing
 * tells whether the machine had read all before: look at the part before he begins again.
 *
 * Whether the machine still runs what it has not read by then is up to the controller. To be sure, wait
 * first: cnc_rddncdgndt tells when it has read all (`read_index` is `write_index`, but also after a reset),
 * or has aborted. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dncend2(uint16_t handle, int16_t code);

typedef struct {
    uint16_t state;       /* 0: no operation, from 0x8000 on: the code of the end; else it waits or runs */
    uint16_t abort_state; /* from 0x8000 on: aborted by the controller */
    char program[16];     /* cut to 16 characters, then without a zero */
    uint16_t read_index;  /* places in the ring through which the text goes */
    uint16_t write_index;
    uint16_t times_empty;   /* how often the controller had read all when more text came */
    uint16_t reserved;      /* not written */
    uint32_t bytes_written; /* by cnc_dnc2, read or not; 0 once it has ended */
} DncDiagnosisRecord;

typedef struct {
    uint16_t state;
    uint16_t abort_state;
    char program[64];
    uint16_t read_index;
    uint16_t write_index;
    uint16_t times_empty;
    uint16_t reserved; /* not written */
    uint32_t bytes_written;
} DncDiagnosisRecord2;

/* With and without an operation; as cnc_dncstart2, maybe that of another path. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rddncdgndt(uint16_t handle, DncDiagnosisRecord* diagnosis);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddncdgndt2(uint16_t handle, DncDiagnosisRecord2* diagnosis);

/* ---- Folders ------------------------------------------------------------------------------------------ */

/* How many system folders there are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getsysfolder_num(uint16_t handle, uint16_t* count);

#endif
