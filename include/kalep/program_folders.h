/*
 * The controller's programs and the folders in which they lie.
 *
 * Everything here speaks of the handle's path (cnc_setpath). Each path can have its own programs.
 *
 * A program is named by its path, as in "//DRIVE/FOLDER/O1234", or by its number from 1 on; "MDI" and
 * 0xFFFFFFFF are the program of the MDI mode. Where folders have programs of the same number, this number
 * can mean another one than the one that runs. A program without a number is read as 0. Use paths then.
 *
 * A folder is named as in "//DRIVE/FOLDER/". A path has at most 244 characters, that of a folder 212. With
 * RC_DATA, `error` of cnc_getdtailerr tells what was wrong: 1 or 2 is mostly a name or number.
 *
 * The controller may let you delete, rename or replace a program that is in use. Look first, on each path:
 * cnc_exeprgname2 (program_text.h) tells the program that runs, is held or only selected, cnc_pdf_rdmain the
 * main program, which may have called it, and cnc_pdf_rdactpt_bg the one edited in the background. They may
 * call others.
 *
 * Functions with numbers of 16 bits cut those above 32767: O65548 becomes O12. Where cnc_progdigit tells 8
 * digits, use the functions with "o8" in their names.
 *
 * Paths that are read need room for 256 bytes. Texts in the records of folders and drives may fill their
 * fields, without a zero at the end. With library option 10, program numbers have leading zeros (O0012) in
 * listings of folders and from cnc_pdf_rdactpt and cnc_pdf_rdmain, but not from cnc_exeprgname2. What most
 * values mean is up to the controller.
 */
#ifndef KALEP_PROGRAM_FOLDERS_H
#define KALEP_PROGRAM_FOLDERS_H

#include <kalep/types.h>

/* ---- Which programs there are ------------------------------------------------------------------------- */

/* Which folders these lists cover is up to the controller, and programs without a number can be missing: to
 * see all of a folder, use cnc_rdpdf_alldir. Comments and times are texts in parentheses. Only the
 * controller knows the units of sizes and memory. */

typedef struct {
    int32_t number;
    int32_t size;     /* with type 2 */
    char comment[51]; /* with types 1 and 2 */
    char reserved;    /* not written */
} ProgDirEntry2;

typedef struct {
    int32_t number;
    int32_t size;         /* with type 2 */
    int32_t reserved;     /* not written */
    char comment[52];     /* with types 1 and 2 */
    int16_t date[6];      /* year, month, day, hour, minute and second; with type 2 */
    int16_t reserved2[6]; /* not written */
} ProgDirEntry3;

/* List the programs by their numbers. `type` is 0 to 2, `top` the number to begin with, then that of the
 * first program; cnc_rdprogdir4 only takes it. `count` is the room, then the programs that were written. To
 * go on, begin with the last one's number + 1. RC_NUMBER, or a `count` of 0, when there are no more. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogdir2(uint16_t handle, int16_t type, int16_t* top, int16_t* count,
                                               ProgDirEntry2* programs);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogdir2o8(uint16_t handle, int16_t type, uint32_t* top, int16_t* count,
                                                 ProgDirEntry2* programs);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogdir3(uint16_t handle, int16_t type, uint32_t* top, int16_t* count,
                                               ProgDirEntry3* programs);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogdir4(uint16_t handle, int16_t type, uint32_t top, int16_t* count,
                                               ProgDirEntry3* programs);

typedef struct {
    int32_t number;
    char comment[51];
    char time[13];
} ProgDirTimeEntry;

/* The same, always with comments, and with a time that the controller tells of each program. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprgdirtime(uint16_t handle, uint32_t* top, int16_t* count,
                                                 ProgDirTimeEntry* programs);

/* The programs from `start` to `end` as a text that ends with "%". It has no terminator: clear `text` first,
 * with a byte more than `length`. Type 1 writes "%" and a line for each program, "O12(PART)"; type 0 writes
 * "O12O13", and type 2 adds the sizes, "O12(PART)3400O13(LID)800". Without a comment, number and size run
 * together there: "O13800". RC_LENGTH when the text is too long: the programs that fit have been written.
 * When there are none, it is only "%", or the call answers RC_NUMBER. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogdir(uint16_t handle, int16_t type, int16_t start, int16_t end,
                                              uint16_t length, char* text);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogdiro8(uint16_t handle, int16_t type, int32_t start, int32_t end,
                                                uint16_t length, char* text);

typedef struct {
    int16_t reserved[2]; /* not written */
    int16_t running;
    int16_t main;
} ProgNumberRecord16;

typedef struct {
    int16_t reserved[2]; /* not written */
    int32_t running;
    int32_t main;
} ProgNumberRecord;

/* The running program and its main program; the last function tells those of background editing. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprgnum(uint16_t handle, ProgNumberRecord16* numbers);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprgnumo8(uint16_t handle, ProgNumberRecord* numbers);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprgnumo8_bg(uint16_t handle, ProgNumberRecord* numbers);

typedef struct {
    int16_t programs;
    int16_t free_programs; /* how many more there can be */
    int32_t used_memory;
    int32_t free_memory;
} ProgInfoRecord;

/* How full the program memory is. `info` is a ProgInfoRecord with type 0; with type 1 it is a text of the
 * same numbers, each in a line, between two "%". `length` is its room in bytes, with type 1 at least 31. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdproginfo(uint16_t handle, int16_t type, int16_t length, void* info);

/* How many digits program numbers can have on the path: 4 or 8. */
KALEP_EXPORT int16_t KALEP_CALL cnc_progdigit(uint16_t handle, int16_t* digits);

/* ---- Programs by their numbers ------------------------------------------------------------------------ */

/* Select or delete a program. cnc_search2 does the same as cnc_searcho8. */
KALEP_EXPORT int16_t KALEP_CALL cnc_search(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_search2(uint16_t handle, uint32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_searcho8(uint16_t handle, uint32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_delete(uint16_t handle, int16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_deleteo8(uint16_t handle, uint32_t number);

/* Deletes all programs of the path; whether in all of its folders, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_delall(uint16_t handle);

/* Adds an empty program. RC_NUMBER if none can have the number, RC_DATA with detail 4 if one has it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_newprog(uint16_t handle, uint32_t number);

/* Copy or rename a program. RC_DATA when the new number is wrong (detail 2) or taken (detail 14 from
 * cnc_copyprog, 2 from cnc_renameprog). */
KALEP_EXPORT int16_t KALEP_CALL cnc_copyprog(uint16_t handle, uint32_t source, uint32_t destination);
KALEP_EXPORT int16_t KALEP_CALL cnc_renameprog(uint16_t handle, uint32_t number, uint32_t new_number);

/* Condenses the memory of a program with type 1, of all programs with type 2. Type 0 does nothing. */
KALEP_EXPORT int16_t KALEP_CALL cnc_condense(uint16_t handle, int16_t type, uint32_t number);

/* Has the controller save its programs; where is up to it. To copy them to the PC, see programs.h. Poll the
 * end until it no longer answers RC_BUSY; `outcome` is the result of the save then. RC_REJECTED when the
 * handle has not collected its last save. */
KALEP_EXPORT int16_t KALEP_CALL cnc_saveprog_start(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_saveprog_end(uint16_t handle, int16_t* outcome);

/* Counts the changes of programs. Which ones count is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprgrmupdtcnt(uint16_t handle, uint32_t* count);

/* Sets the text of the sum data. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setsumdt(uint16_t handle, int16_t type, const char* text);

/* ---- The running program ------------------------------------------------------------------------------ */

/* Go to a sequence number (N), or back to the program's start. The first two are the same, and can take
 * some seconds. RC_MODE: they want `mode` 1 or 10 of cnc_statinfo, and cnc_rewind 1 or 3. What earlier
 * blocks set, such as a tool offset, may not be in force: to go on after a stop, see restart.h. */
KALEP_EXPORT int16_t KALEP_CALL cnc_seqsrch(uint16_t handle, int32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_seqsrch2(uint16_t handle, int32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_rewind(uint16_t handle);

/* Confirms a restart. `type` is 0 or 1. RC_CNC_CODE_9 or RC_REJECTED in states that have none to confirm. */
KALEP_EXPORT int16_t KALEP_CALL cnc_confirm_restart(uint16_t handle, int16_t type);

/* Always RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_buff(uint16_t handle, void* record);

typedef struct {
    uint32_t value1;
    uint32_t value2;
} ScrollWaitMCodeRecord;

/* At most 30 scroll-wait M codes. `count` is the room or the codes offered, then those read or written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_scrlwaitmcode(uint16_t handle, int16_t number, int16_t* count,
                                                     ScrollWaitMCodeRecord* codes);
KALEP_EXPORT int16_t KALEP_CALL cnc_wr_scrlwaitmcode(uint16_t handle, int16_t number, int16_t* count,
                                                     const ScrollWaitMCodeRecord* codes);
KALEP_EXPORT int16_t KALEP_CALL cnc_del_scrlwaitmcode(uint16_t handle);

/* ---- Locks -------------------------------------------------------------------------------------------- */

/* Lock and unlock a program. Other users of the controller can't edit a locked one. Whether callers of this
 * library can, even you, and what a lock for execution prevents, is up to the controller.
 *
 * Locks stay when the handle is freed. Lock without a time-out (LIBOPT_REQUEST_TIMING 0): after one, the
 * library unlocks the program, which may undo the lock of somebody else. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setpdf_pglock(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_setpdf_pglockexec(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_resetpdf_pglock(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_setpglock(uint16_t handle, uint32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_resetpglock(uint16_t handle, uint32_t number);

/* The first 12 locked programs. There must be room for 12 paths; `count` tells how many are written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_pglockstat(uint16_t handle, int32_t* count, char (*paths)[256]);

/* The same by numbers. `count` is the room for them, at least 4, then those that were read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpglockstat(uint16_t handle, int32_t* count, uint32_t* numbers);

/* ---- Folders ------------------------------------------------------------------------------------------ */

/* The current folder of each kind. They are the controller's, not the handle's: others can change them, too.
 * That of kind 2 is meant where a transfer names no folder (programs.h), and where cnc_searchword2 gets a
 * number; it is read with a "/" at its end. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_curdir(uint16_t handle, uint16_t kind, char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpdf_curdir(uint16_t handle, uint16_t kind, const char* path);

/* How many system folders there are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getsysfolder_num(uint16_t handle, uint16_t* count);

typedef struct {
    char folder[212];
    int16_t first; /* entry, from 0 */
} SubfolderRequestRecord;

typedef struct {
    uint16_t value;
    uint16_t reserved;
    char name[36];
} SubfolderRecord;

/* The folders in a folder. `count` is the room, then those that were read; a failure leaves it. Here and
 * below, RC_NUMBER, or a `count` of 0, means that there are none from `first` on, as in an empty folder.
 * Entries may move when some are added or deleted: read the whole list before you delete, and again to see
 * whether others have changed it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_subdir(uint16_t handle, int16_t* count,
                                                 const SubfolderRequestRecord* wanted,
                                                 SubfolderRecord* folders);

typedef struct {
    char folder[212];
    int16_t first;   /* entry, from 0 */
    uint16_t option; /* only for kinds 1 and 2, in a code of the controller */
    uint16_t kind;   /* 0 to 2; 0 needs no option */
} FolderRequestRecord;

typedef struct {
    uint16_t type; /* 1: a program */
    uint16_t values1[6];
    uint8_t reserved[6];
    uint32_t values2[2];
    char name[36];
    char text1[52];
    char text2[12];
} FolderEntryRecord;

/* The folders and programs in a folder. `count` is the room, then those that were read. cnc_rdprogdir3 tells
 * sizes, comments and dates, but maybe of the same numbers in another folder. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_alldir(uint16_t handle, int16_t* count,
                                                 const FolderRequestRecord* wanted,
                                                 FolderEntryRecord* entries);

/* Two counts of a folder's subfolders. What each of them counts is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_subdirn(uint16_t handle, const char* folder, uint16_t* counts);

typedef struct {
    char path[244];
    uint16_t value;    /* only for selector 0, in a code of the controller */
    uint16_t selector; /* 0 or 1; 1 needs no value */
} ProgramInfoRequestRecord;

typedef struct {
    uint16_t values1[6];
    uint32_t values2[2];
    char text1[52];
    char text2[12];
} ProgramInfoRecord;

/* What cnc_rdpdf_alldir tells, for one program. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_prginf(uint16_t handle, const ProgramInfoRequestRecord* wanted,
                                                 ProgramInfoRecord* info);

/* How a program is protected: 4 values, from cnc_rdprotect2 5, or RC_NOT_AVAILABLE where there are only 4.
 * Kinds other than 0 need no path. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprotect(uint16_t handle, uint16_t kind, const char* path,
                                              uint16_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprotect2(uint16_t handle, uint16_t kind, const char* path,
                                               uint16_t* values);

typedef struct {
    uint32_t value1;
    uint32_t value2;
} ProgramAttributeRecord;

/* Writes an attribute of a program. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpdf_attr(uint16_t handle, const char* path,
                                               const ProgramAttributeRecord* attribute);

/* Adds an empty program; the second form for background editing. The path of a folder may add a folder.
 * RC_DATA with detail 4 when there is one of this name, also from cnc_pdf_rename, _copy and _move. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_add(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_add_bgedt(uint16_t handle, const char* path);

/* Deletes a program. With the path of a folder, it may delete that and all that lies there. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_del(uint16_t handle, const char* path);

/* Deletes all programs in a folder; whether in its subfolders, too, is up to the controller. An empty
 * `folder` may mean all programs of the path. `kind` is not used. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_delall(uint16_t handle, uint16_t kind, const char* folder);

/* Renames a program. The new name has at most 32 characters, and no folder. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_rename(uint16_t handle, const char* path, const char* new_name);

/* Copy or move a program. Here and in cnc_pdf_mergeprog, paths may have 256 characters. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_copy(uint16_t handle, const char* source, const char* destination);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_move(uint16_t handle, const char* source, const char* destination);

/* Merges two programs. How, and which of them is changed, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_mergeprog(uint16_t handle, int16_t mode, const char* path,
                                                  uint32_t value1, uint32_t value2, const char* second_path);

/* Condenses the memory of a program. NULL: of all programs. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_cond(uint16_t handle, const char* path);

/* Tell, select and release the main program; its path is empty when there is none. Whether cnc_start runs it,
 * and from its first block, is up to the controller. It may also run a program from another path's folder:
 * look at the path twice. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_rdmain(uint16_t handle, char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_slctmain(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_relsmain(uint16_t handle);

/* The file for DNC operation: at most 19 characters, and a zero. NULL: none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_dncset(uint16_t handle, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_dncset2(uint16_t handle, const char* name, uint16_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_dncread(uint16_t handle, char* name);

/* ---- Drives ------------------------------------------------------------------------------------------- */

typedef struct {
    uint16_t count;
    uint16_t reserved;
    char names[16][12];
} DriveListRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_drive(uint16_t handle, DriveListRecord* drives);

/* What a drive holds, by its name, not a path: 4 values, or 2 from cnc_rdembedf_inf, for embedded drives. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_inf(uint16_t handle, const char* drive, uint16_t kind,
                                              uint32_t* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdembedf_inf(uint16_t handle, const char* drive, uint16_t kind,
                                                 uint32_t* values);

/* ---- Copying and moving ------------------------------------------------------------------------------- */

/* Copying and moving are jobs of the controller. Start one, poll it while that answers RC_BUSY, and end it in
 * any case, again after RC_BUSY or RC_TIMEOUT: until then nothing else can start. Whether an end breaks off a
 * job that runs is up to the controller.
 *
 * The poll and the end answer RC_OK also when the job has failed or wants a restart: only `state` tells that,
 * in the controller's codes. They work on the job of any handle of the process, so call them only after your
 * own start. RC_NOT_AVAILABLE: there is none.
 *
 * RC_BUSY at the start: another job has not ended, or a transfer (programs.h, devices.h). Paths have at most
 * 256 characters. */

/* The first one is for programs and their folders, the other for any files. `operation` is 0 or 1, `mode` 0,
 * 3 or 4. What they mean, also whether the source is kept or a file replaced, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_cpmv_start(uint16_t handle, uint16_t operation, const char* source,
                                                   const char* destination, uint16_t mode);
/* Option bit 0 is mode 3, and bit 1 mode 4: never both. What bit 2 means is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_file_cpmv_start(uint16_t handle, uint16_t operation, const char* source,
                                                    const char* destination, uint16_t options);

/* `state` is 0 unless the poll is RC_OK. `name` has room for 256 bytes and becomes the file that the answer
 * speaks of; without one it stays as it is. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_cpmv_poll(uint16_t handle, int16_t* state, char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_file_cpmv_poll(uint16_t handle, int16_t* state, char* name);

/* `selector` is 1 to 4. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_cpmv_restart(uint16_t handle, uint16_t selector);
KALEP_EXPORT int16_t KALEP_CALL cnc_file_cpmv_restart(uint16_t handle, uint16_t selector);
/* Also takes selector 6, where the controller knows it (else RC_NOT_AVAILABLE), with a path in the folder of
 * the file that a poll told last: RC_DATA for any other. With 1 to 4, `name` may be NULL. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_cpmv_restart2(uint16_t handle, uint16_t selector, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_file_cpmv_restart2(uint16_t handle, uint16_t selector, const char* name);

KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_cpmv_end(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_file_cpmv_end(uint16_t handle);

/* Loading from a USB memory is such a job, too. RC_CNC_CODE_9 unless parameter 24364 is 0 or 1. `value` tells
 * how far it is, also while the poll answers RC_BUSY; 0xFFFFFFFF: not known. */
KALEP_EXPORT int16_t KALEP_CALL cnc_usb_load_start(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_usb_load_poll(uint16_t handle, int16_t* state, uint32_t* value);
KALEP_EXPORT int16_t KALEP_CALL cnc_usb_load_end(uint16_t handle);

/* ---- The memory card as a program folder -------------------------------------------------------------- */

/* The controller can run programs from the card. Their paths begin with "//MEMCARD/". Transfers (programs.h)
 * look for them in the card's image with bit 0 or 1 of parameter 300, or with bit 2 of 301 and bit 3 of 9968;
 * else they ask the controller for them. */

KALEP_EXPORT int16_t KALEP_CALL cnc_mcdp_mount(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_mcdp_unmount(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_mcdp_mountchk(uint16_t handle, uint8_t* mounted); /* 0: it is not */

/* Makes the place for programs on a card: `size` is 63 to 1000, on some controllers only 63; `count` is 2 to
 * 2048. It may delete what is on the card. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcdp_create(uint16_t handle, int32_t size, int32_t count);

/* Tells the controller that a program's entry has changed, as transfers do. No function tells `entry`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcdp_update_entry(uint16_t handle, uint32_t entry);

/* Selects a program on the card, and the block from 0 on at which it goes on. It also takes four values that
 * only the controller knows, and no function reads. */
KALEP_EXPORT int16_t KALEP_CALL cnc_mcdp_wractpt(uint16_t handle, const char* path, int32_t block,
                                                 const uint32_t* values);

#endif
