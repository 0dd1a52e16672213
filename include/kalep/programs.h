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
 * Once started, a transfer needs its end, whatever became of its segments. When a segment answers anything
 * else than above, even RC_BUSY, the transfer has failed: don't repeat the segment. To give up a download,
 * call cnc_upend3: cnc_dwnend3 makes a whole program of the half that has come, and answers RC_OK.
 *
 * Programs travel as lines between two "%": "%\nO12\nG0X0\nM30\n%". What follows the closing "%" is lost.
 * Lines end with "\n", without the "\r" of Windows. Letters beyond ASCII have the controller's codes.
 *
 * A text can bring several programs. Each begins with its number, which may come back with zeros, as in
 * O0012; on the memory card, a name can stand there instead, as in <SHAFT>. Each may replace the
 * controller's program of its number: look through the whole text before you send it.
 *
 * A data type tells what is moved of the handle's path: 0 programs, 2 parameters; the others are up to the
 * controller. Uploads of the types 7, 78, 99, 103 and 104 can have the PC's letters: don't send them back.
 *
 * RC_ATTRIBUTE when the controller has no such data, RC_PROTECTED for parameters that are protected, RC_DATA
 * or RC_NUMBER for a program that is not there. RC_NOT_AVAILABLE for a segment or an end without a transfer,
 * also when the handle is on another path now: go back and end it there.
 *
 * Until the end, other threads and programs wait when they start a transfer, as long as their handles want
 * (LIBOPT_REQUEST_TIMING). On some controllers they also wait when they write anything, or read programs,
 * alarm histories, guidance and some other data. In the thread of the transfer, all these answer RC_BUSY,
 * with any handle. A start can also answer RC_BUSY until somebody's job has ended: a transfer of devices.h,
 * or copying, moving, saving or loading (program_folders.h).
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
 * for all programs. Either way, only those of the current folder may come. Other types use neither. For a
 * backup, go to each path, bring its data, list its folders (cnc_rdpdf_alldir in program_folders.h), and
 * bring each program by its path (cnc_upstart4). */
KALEP_EXPORT int16_t KALEP_CALL cnc_upstart3(uint16_t handle, int16_t type, int32_t start, int32_t end);

/* Starts an upload of a program, or of data of type 85, by a name of at most 240 characters; other types
 * ignore it. A program without a "/" is looked for in the current folder (cnc_rdpdf_curdir, kind 2). NULL is
 * that folder: whether a whole folder can be brought is up to the controller.
 *
 * From the memory card, "//MEMCARD/PARTS/O12" brings a program and "//MEMCARD/PARTS/" those of a folder, but
 * not of the folders in it. Segments from there need room for 36 bytes, and some lines end with a blank. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upstart4(uint16_t handle, int16_t type, const char* name);

/* Reads a segment. `count` is the room, then the bytes read. RC_NOT_READY when there are none yet,
 * RC_END_OF_DATA when there are no more. Only RC_OK changes `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upload3(uint16_t handle, uint32_t* count, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_upload4(uint16_t handle, uint32_t* count, void* buffer);

/* Ends an upload, even if data are left, or drops a download: it is over, whatever the result. An upload is
 * complete only if a segment has answered RC_END_OF_DATA, and the end RC_OK. */
KALEP_EXPORT int16_t KALEP_CALL cnc_upend3(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_upend4(uint16_t handle);

/* ---- Downloads: to the controller --------------------------------------------------------------------- */

/* Starts a download. Into which folder (cnc_dwnstart4 names one), and whether it replaces programs of the
 * same numbers, even while they run (program_folders.h), is up to the controller. If it keeps the old one,
 * the download can fail with RC_DATA and detail 4 (cnc_getdtailerr). Delete the old one only then, and keep
 * a copy: the next download can fail, too.
 *
 * Type 57 is programs, too, but the controller holds the path until the end, unless bit 6 of parameter
 * 11355 is 1. Whether that stops its machining is up to the controller. Don't end it by cnc_dwnend3m, which
 * leaves the path held. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart3(uint16_t handle, int16_t type);

/* Starts a download into a folder, "//DRIVE/FOLDER/", or with NULL into the current one (cnc_rdpdf_curdir,
 * kind 2). Leave out the program's name: with one, the controller may still go by the number in the text, and
 * replace that program. Otherwise, types and names are as for cnc_upstart4.
 *
 * The memory card takes programs for a folder only, "//MEMCARD/PARTS/". One of the same name is replaced only
 * while bit 2 of parameter 3201 is 1, and the main program never: a segment or the end answers RC_DATA.
 *
 * When a download is broken off, the card may keep programs that have come whole. Half a program is deleted,
 * unless the thread or the process that sent it has ended. The old one that it was to replace may be gone.
 *
 * With library option 58, the detail error says what is wrong with the card: 100 the path is too long, 101 it
 * isn't mounted (cnc_mcdp_mount), 102 a program's name follows the folder, 103 its image isn't found, 104 or
 * can't be opened, 105 the folder can't be selected, 106 a line is too long, 107 and 108 a write failed. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart4(uint16_t handle, int16_t type, const char* name);

/* Starts a download of the program of this number, which can be selected at the end; 0xFFFFFFFF for any
 * programs. While bit 2 of parameter 3201 is 1 and `mode` of cnc_statinfo is 3, 6 or 7, the start deletes a
 * main program of this number: if the download fails, there is none. RC_REJECTED if it can't delete it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnstart3m(uint16_t handle, int16_t type, uint32_t number);

/* Sends a segment. `count` is the bytes offered, then the bytes taken. RC_NOT_READY when none can be taken
 * now, RC_END_OF_DATA behind the closing "%", when the download is complete. Only RC_OK changes `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_download3(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_download4(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_download3m(uint16_t handle, uint32_t* count, const void* data);

/* Ends a download, with a closing "%", and tells whether the controller has taken the data. After RC_BUSY
 * and RC_TIMEOUT, call it again until the result is another one: RC_OK when the data have been taken,
 * RC_NOT_AVAILABLE when not. But after RC_TIMEOUT they may have been taken all the same: look for them. An
 * open upload is ended as by cnc_upend3. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend3(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend4(uint16_t handle);

/* The same. Mode 1 also selects the program whose number cnc_dwnstart3m was given. It doesn't tell when
 * that fails, and the machine would then run another program: better select it by cnc_search2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dwnend3m(uint16_t handle, uint16_t mode);

/* ---- Verification ------------------------------------------------------------------------------------- */

/* As a download, but the controller only compares the programs with its own. Which failures of the segments
 * and of the end mean a difference is up to it; on the memory card, RC_DATA with detail 3 does. cnc_upend3
 * breaks it off. After RC_BUSY or RC_TIMEOUT from the end, verify again. `name` is as for cnc_dwnstart4. */
KALEP_EXPORT int16_t KALEP_CALL cnc_vrfstart4(uint16_t handle, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_verify4(uint16_t handle, uint32_t* count, const void* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_vrfend4(uint16_t handle);

/* ---- Files and path tables ---------------------------------------------------------------------------- */

/* Uploads a file by its name of at most 12 characters, as by cnc_upload3 and cnc_upend3. `type` is 0. Which
 * files there are is up to the controller. */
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
/* For programs only. Ends are as cnc_upend3 and cnc_dwnend3. A start answers RC_BUSY also when it is refused:
 * try again only while `error` of cnc_getdtailerr is 1. It is 4 in a wrong mode, else 2 or 3. RC_SYSTEM can
 * be a refusal, too. */

/* Start an upload of the program of this number; -9999: of all. cnc_upstart cuts numbers above 32767. */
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
/* The path runs a program while its text comes. You can start once the controller waits for the text; then
 * the handle keeps its path until the end. Whether the text needs its "%" is up to the controller. For
 * files that it reads itself, see cnc_pdf_dncset (program_folders.h) and cnc_wrdsdncfile (data_server.h).
 *
 *     char program[64];
 *     DncDiagnosisRecord now = {0, 0x8000}; // if it can't be read, the operation counts as aborted
 *     if (cnc_dncstart2(handle, program) == RC_OK) {
 *         ... cnc_dnc2(handle, &count, text) while text is left and it answers RC_OK or RC_NOT_READY
 *         ... then wait until the machine has read all, or the operation is over:
 *         while (left == 0 && cnc_rddncdgndt(handle, &now) == RC_OK && now.read_index != now.write_index &&
 *                now.state != 0 && now.abort_state < 0x8000)
 *             Sleep(10);
 *         complete = left == 0 && now.read_index == now.write_index && now.abort_state < 0x8000;
 *         cnc_dncend2(handle, complete ? -1 : -32768);
 *     }
 *
 * If the operator resets the path and begins another operation before you call the end, this ends the new
 * operation, too: he has to begin it again. */

/* Begins to feed the program that the controller waits for, and tells its name: the first 64 characters,
 * with a zero only behind a shorter one. RC_REJECTED while the controller does not wait.
 *
 * It may be the program of another path. Look before you start (cnc_rddncdgndt2): after that, you can only
 * feed it or break it off. Feed it on the path that runs it (cnc_setpath). On another one, a reset goes
 * unnoticed, and the machine may run the rest of your text as its next program.
 *
 * One program can be fed at a time, beside uploads and downloads. While another thread or program feeds,
 * the call waits for its end, or for the handle's time-out: RC_BUSY. In the thread that feeds, this comes
 * at once.
 *
 * A handle that was freed, or whose process was killed, leaves its operation open, and new starts answer
 * RC_REJECTED. So does the first one after the machine has read all that came, but it ends the old
 * operation with -32768, and also one that the operator has begun by then: he has to begin it again. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dncstart2(uint16_t handle, char* program);

/* Sends text; `count` is as for cnc_download3. Offer all that you have: small pieces leave the machine
 * little to run on. RC_NOT_READY until it has read on: try again after a millisecond or two.
 *
 * RC_END_OF_DATA: the operation is over. See why, then end it with -32768. Take the program for broken off
 * if `abort_state` of cnc_rddncdgndt is 0x8000 or more, or if cnc_resetcntr (restart.h) tells other numbers
 * than before the start. Otherwise it may have come to its end. Before RC_END_OF_DATA, these numbers prove
 * nothing: they may count more than resets. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dnc2(uint16_t handle, uint32_t* count, const void* text);

/* Ends the operation. Wait first, as above: the machine may leave out what it has not read by then. `code`
 * tells why: -1 when the text is complete, -32768 when it breaks off; also -514, -516 and -517. Others
 * answer RC_DATA and end nothing. Break off behind a whole line: the machine may still run half a line.
 *
 * RC_OK doesn't prove that the machine has run all: the operator may have reset the path (see cnc_dnc2).
 * RC_END_OF_DATA, only with -1: he has also begun another operation. Nothing tells how far the machine had
 * read: look at the part before he begins again. */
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

/* Tell how an operation stands, also without a start. It may be that of another path. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rddncdgndt(uint16_t handle, DncDiagnosisRecord* diagnosis);
KALEP_EXPORT int16_t KALEP_CALL cnc_rddncdgndt2(uint16_t handle, DncDiagnosisRecord2* diagnosis);

#endif
