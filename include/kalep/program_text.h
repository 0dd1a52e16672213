/*
 * The text of programs: read, searched and edited, and what of it runs.
 *
 * Everything here speaks of the handle's path (cnc_setpath). Programs are named as in program_folders.h; a
 * path that is read needs 256 bytes. For the running program, see cnc_exeprgname2 and cnc_rdexecprog2. Name
 * it by its path: its number can mean another one. What isn't explained is up to the controller.
 */
#ifndef KALEP_PROGRAM_TEXT_H
#define KALEP_PROGRAM_TEXT_H

#include <kalep/types.h>

/* ---- Lines and characters ----------------------------------------------------------------------------- */

/* Texts consist of lines that end with "\n"; a "%" outside of comments ends the program. The controller
 * decides how lines and columns are counted, whether written text replaces what stands there, and whether a
 * running program can be changed. Lines move with each edit, also by others: lock the program
 * (program_folders.h), and read a line again right before you change it. A write can wait for a transfer of
 * others, and then change what that has left.
 *
 * Read lines from `line` on. `lines` is how many are wanted, then how many came; `length` is the room for
 * the text, then its length: it has no terminator. A last line that doesn't fit is cut, and not counted:
 * read it again, with more room when `lines` is 0. The program has ended when `lines` is one more than the
 * text has "\n": the closing "%" counts as a line, a "%" in a comment doesn't. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_line(uint16_t handle, const char* path, uint32_t line, char* text,
                                               uint32_t* lines, uint32_t* length);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogline(uint16_t handle, uint32_t program, uint32_t line, char* text,
                                               uint32_t* lines, uint32_t* length);

/* The same with library option 1 at 0. They leave it at 1. What it changes is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_line2(uint16_t handle, const char* path, uint32_t line, char* text,
                                                uint32_t* lines, uint32_t* length);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogline2(uint16_t handle, uint32_t program, uint32_t line, char* text,
                                                uint32_t* lines, uint32_t* length);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdprogdata(uint16_t handle, uint32_t program, uint32_t line, char* text,
                                               uint32_t* lines, uint32_t* length);

/* Read lines of a program that is executed, and of one that is edited in the background. For texts that the
 * controller marks, cnc_rdpdf_execline answers 16 instead of RC_OK. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_execline(uint16_t handle, const char* path, uint32_t line,
                                                   char* text, uint32_t* lines, uint32_t* length);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpdf_line_bgedt(uint16_t handle, const char* path, uint32_t line,
                                                     char* text, uint32_t* lines, uint32_t* length);

/* Write or delete whole lines. A line that is written may come in front of the old one. `length` is that of
 * the text without a terminator, at most 1740. When you write back what you have read, leave out a line that
 * was cut, and the closing "%": it would end the program there. RC_REJECTED while the memory card's program
 * is in use. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpdf_line(uint16_t handle, const char* path, uint32_t line,
                                               const char* text, int32_t length);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_delline(uint16_t handle, const char* path, uint32_t line,
                                                uint32_t count);
KALEP_EXPORT int16_t KALEP_CALL cnc_delprogline(uint16_t handle, uint32_t program, uint32_t line,
                                                uint32_t count);

/* As cnc_wrpdf_line. When the controller refuses a text with RC_DATA and detail 5, the second detail word
 * tells which of these signs comes first in it: 1 "\", 2 ":", 3 ";", 0 none of them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrprogline(uint16_t handle, uint32_t program, uint32_t line,
                                               const char* text, int32_t length);

/* Write, delete or replace characters within a line. RC_DATA for a text of more than 716. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpdf_char(uint16_t handle, const char* path, uint32_t line,
                                               uint32_t column, const char* text, int32_t length);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_delchar(uint16_t handle, const char* path, uint32_t line,
                                                uint32_t column, uint32_t count);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_replacechar(uint16_t handle, const char* path, uint32_t line,
                                                    uint32_t column, uint32_t count, const char* text,
                                                    int32_t length);

/* ---- The active program ------------------------------------------------------------------------------- */

/* The active program, and the pointer to its block, which need not be a line. RC_REJECTED when there is
 * none; on some controllers also while a program runs, which bit 7 of parameter 14853 can prevent. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_rdactpt(uint16_t handle, char* path, uint32_t* pointer);

/* The same by the program's number: 0xFFFFFFFF in MDI mode, 0 for a name without a number. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdactpt(uint16_t handle, uint32_t* program, uint32_t* pointer);

typedef struct {
    uint32_t program;
    uint32_t pointer;
} ProgramPointerRecord;

/* The same again, written to both records. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecpt(uint16_t handle, ProgramPointerRecord* program,
                                             ProgramPointerRecord* copy);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecptm(uint16_t handle, ProgramPointerRecord* program,
                                              ProgramPointerRecord* copy);

/* Only the program, also while it runs. Without one, the path can be empty, and the number 0, as for a
 * name without a number. RC_REJECTED can also mean an emergency stop. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_rdprgname(uint16_t handle, char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprgnum(uint16_t handle, uint32_t* program);

/* Activate a program at a block. `pointer` is the block, as the functions above tell it, and becomes the
 * one that the controller has chosen. The commands of earlier blocks, such as a tool offset, need not be in
 * force then: see cnc_seqsrch. cnc_wrmdipntr does the same with `value` 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_wractpt(uint16_t handle, const char* path, uint16_t value,
                                                uint32_t* pointer);
KALEP_EXPORT int16_t KALEP_CALL cnc_wractpt(uint16_t handle, uint32_t program, uint16_t value,
                                            uint32_t* pointer);

/* The same for background editing, of which there are two kinds. For cnc_pdf_rdactpt_bgedt, put a program's
 * path into `path` before the call, which overwrites it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_rdactpt_bg(uint16_t handle, char* path, uint32_t* pointer);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_wractpt_bg(uint16_t handle, const char* path, uint16_t value,
                                                   uint32_t* pointer);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_rdactpt_bgedt(uint16_t handle, char* path, uint32_t* pointer);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_wractpt_bgedt(uint16_t handle, const char* path, uint16_t value,
                                                      uint32_t* pointer);

/* The main program, also while a subprogram is active. RC_CNC_CODE_9 without bit 2 of parameter 11364, on
 * some controllers also without bit 7 of 14853, or always. It wants `mode` 1 or 3 of cnc_statinfo. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_rdmainpt(uint16_t handle, char* path, uint32_t* pointer);

/* Sets an option of the active program's pointer. There is only the `value` 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setactptopt(uint16_t handle, uint16_t value);

/* ---- The running program ------------------------------------------------------------------------------ */

typedef struct {
    char name[36]; /* such as O1234, and a zero */
    int32_t number;
} ExePrgNameRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_exeprgname(uint16_t handle, ExePrgNameRecord* program);

/* Its path. */
KALEP_EXPORT int16_t KALEP_CALL cnc_exeprgname2(uint16_t handle, char* path);

/* The one that background editing runs. `name` is made of its number, and empty when there is none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_exeprgname_bg(uint16_t handle, ExePrgNameRecord* program);

/* The one that DNC operation feeds to the controller. Without one, the result is RC_CNC_CODE_9 or RC_DATA. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dncprgname(uint16_t handle, ExePrgNameRecord* program);

/* What else the controller knows about the running program. */
typedef struct {
    uint16_t words[6];
    uint32_t value1, value2;
    char text1[260];
    char text2[52];
    char text3[12];
} ExePrgInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_exeprginf(uint16_t handle, ExePrgInfoRecord* info);

typedef struct {
    int32_t reserved; /* not written */
    int32_t number;
} SeqNumRecord;

/* The sequence number that it has reached, and the controller's counter of its blocks. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdseqnum(uint16_t handle, SeqNumRecord* sequence);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdseqnum_bg(uint16_t handle, SeqNumRecord* sequence);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdblkcount(uint16_t handle, int32_t* count);

/* ---- Its text around the running block ---------------------------------------------------------------- */

/* The running block and those to run next, each in a line. `length` is the room for the text and its
 * terminator, then the text's length; `blocks` tells how many came, of which the last one may be cut. When
 * none came, the running block can stand in part b of cnc_rdexecprog3. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprog(uint16_t handle, uint16_t* length, int16_t* blocks,
                                               char* text);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprog_bg(uint16_t handle, uint16_t* length, int16_t* blocks,
                                                  char* text);

/* The same from the block before the running one on. `current` is the running block, counted from 1. Give
 * room for 2049 bytes: with less, or where the controller divides the text, it can be missing, and `current`
 * name another block. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprog2(uint16_t handle, uint16_t* length, int16_t* blocks,
                                                int16_t* current, char* text);

typedef struct {
    uint16_t length;
    uint16_t blocks;
    uint16_t current; /* 1 also when the running block isn't in this part */
    uint16_t reserved;
    char text[512];
} ExecProgPart;

typedef struct {
    ExecProgPart a;
    ExecProgPart b;
} ExecProgRecord3;

/* The same text. Where it is divided, the functions above leave out its first part, which can hold the
 * running block. `parts` is 0 for b alone, from the running block on; 1 for a alone; 2 for b, then a. With 2,
 * the running block is in b when cnc_rdexecprog tells 0 blocks, else in a. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprog3(uint16_t handle, int16_t* parts, ExecProgRecord3* program);

/* ---- Machining times ---------------------------------------------------------------------------------- */

/* The first 10 of the machining times that the controller keeps of programs. */
typedef struct {
    int16_t count; /* of entries that are written */
    struct {
        int32_t program;
        int16_t time1;
        uint8_t time2;
        uint8_t time3;
    } entries[10];
} ProcTimeRecord;

typedef struct {
    int16_t count;
    struct {
        char program[36]; /* fills its field, or is followed by zeros */
        int16_t time1;
        uint8_t time2;
        uint8_t time3;
    } entries[10];
} ProcTimeRecord2;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdproctime(uint16_t handle, ProcTimeRecord* times);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdproctime2(uint16_t handle, ProcTimeRecord2* times);

/* The three times of one program. Whether `program` is its path or its name above is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdproctime3(uint16_t handle, const char* program, uint16_t* time);

/* ---- Where an alarm came ------------------------------------------------------------------------------ */

/* The alarm character, in two values of the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalarmchar(uint16_t handle, int16_t* a, uint16_t* b);

/* Where an alarm was raised: a text, which needs room for 249 bytes, and a value for the block. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmblkinfo(uint16_t handle, char* text, uint32_t* block, uint16_t* c,
                                                 uint16_t* d);

/* ---- The schedule ------------------------------------------------------------------------------------- */

typedef struct {
    uint8_t data[24];
} ScheduleRecord;

/* The entries `first` to `last` of the path's schedule, from 1 to 20. `entries` is always an array of 20:
 * entry n is entries[n - 1]. If `first` is above `last`, nothing is done, with RC_OK. `size` isn't read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdscdldat(uint16_t handle, uint16_t first, uint16_t last, uint16_t size,
                                              ScheduleRecord* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrscdldat(uint16_t handle, uint16_t first, uint16_t last, uint16_t size,
                                              const ScheduleRecord* entries);

/* Three values and 40 bytes of `data`. What isn't wanted is NULL. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdscdlinfo(uint16_t handle, uint16_t* a, uint16_t* b, uint16_t* c,
                                               uint8_t* data);

/* ---- The MDI program ---------------------------------------------------------------------------------- */

/* The short program that is typed in MDI mode. `length` is the room for its text, then its length: 0 in
 * other modes. Give room for 501 bytes, or the end of a long program can be missing. The text has no
 * terminator, but this leaves room for one. RC_LENGTH for less than 255. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmdiprog(uint16_t handle, int16_t* length, char* text);

/* Writes it: at most 255 characters, or 500 on newer controllers. Separate the blocks as cnc_rdmdiprog
 * does. A "%" at the end is left out. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmdiprog(uint16_t handle, int16_t length, const char* text);

/* Where it goes on. While another program is active, the pointers read are that program's. These three and
 * cnc_rdmdiprgstat answer RC_MODE in other modes. */
typedef struct {
    int32_t mdi_program; /* 0 when it is the active program, else -1 */
    uint32_t mdi_pointer;
    int32_t program;  /* always 0 */
    uint32_t pointer; /* the same as mdi_pointer */
} MdiPointerRecord8;

typedef struct {
    int16_t mdi_program;
    uint32_t mdi_pointer;
    int16_t program;
    uint32_t pointer;
} MdiPointerRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdmdipntro8(uint16_t handle, MdiPointerRecord8* pointer);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmdipntr(uint16_t handle, MdiPointerRecord* pointer);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmdipntr(uint16_t handle, uint32_t pointer);

/* Its state, as bits of the controller. While bit 2 is 1, the pointers above are 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmdiprgstat(uint16_t handle, uint16_t* state);

/* ---- Searching ---------------------------------------------------------------------------------------- */

/* Searches a program for a word, from `line` on, forward (`direction` 0) or backward (1). `kind` is 0, 1, 2
 * or 5; a word has at most 127 characters, or 240 with kind 5. `count` must not be 0. With RC_DATA, `error`
 * of cnc_getdtailerr tells what was wrong: 3 the kind, 4 the direction, 5 the count, 6 the word.
 *
 * cnc_searchresult gives the controller's answer to the last search, whoever began it. Whether it is a
 * line, how it tells that nothing was found, and whether T12 is also found in T120, is up to the controller:
 * look before you change the text.
 *
 * With LIBOPT_ASYNC_SEARCHWORD, a long search goes on after the call: cnc_searchresult is RC_BUSY until it
 * ends, and tells a failure once. Always call it, or all who write or read programs get RC_BUSY. */
KALEP_EXPORT int16_t KALEP_CALL cnc_searchword(uint16_t handle, uint32_t program, uint32_t line,
                                               uint32_t kind, int16_t direction, uint32_t count,
                                               const char* word);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_searchword(uint16_t handle, const char* path, uint32_t line,
                                                   uint32_t kind, int16_t direction, uint32_t count,
                                                   const char* word);
KALEP_EXPORT int16_t KALEP_CALL cnc_searchresult(uint16_t handle, uint32_t* result);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_searchresult(uint16_t handle, uint32_t* result);

/* Searches one of two families of data: `family` is 0 for the first, else the second. `kind` is 0, with
 * `direction` 0 to 2, or 2, which uses neither `line` nor `word`. cnc_pdf_searchresult tells the result. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_dssearch(uint16_t handle, const char* path, uint32_t line,
                                                 uint32_t kind, int16_t direction, uint32_t count,
                                                 const char* word, int16_t family);

/* By background editing: the call always waits until the search ends. `kind` may be 4, too, and `count` 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_searchword_bgedt(uint16_t handle, const char* path, uint32_t line,
                                                         uint32_t kind, int16_t direction, uint32_t count,
                                                         const char* word);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_searchresult_bgedt(uint16_t handle, uint32_t* result);

/* The same, with the program locked for execution (cnc_setpdf_pglockexec) until the call returns. That can
 * also end a lock that you had set: set it again. Result 8: it could not be locked. If the process is
 * killed during the call, the lock stays until cnc_resetpdf_pglock.
 *
 * Numbers mean programs in the current folder (cnc_rdpdf_curdir, kind 2). The MDI program can only be
 * searched in MDI mode, and isn't locked. */
KALEP_EXPORT int16_t KALEP_CALL cnc_searchword2(uint16_t handle, uint32_t program, uint32_t line,
                                                uint32_t kind, int16_t direction, uint32_t count,
                                                const char* word);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_searchword2(uint16_t handle, const char* path, uint32_t line,
                                                    uint32_t kind, int16_t direction, uint32_t count,
                                                    const char* word);
KALEP_EXPORT int16_t KALEP_CALL cnc_searchresult2(uint16_t handle, uint32_t* result);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_searchresult2(uint16_t handle, uint32_t* result);

/* Replaces a word of 1 to 28 characters by another one, which may be empty. `kind` is 0, 1, 3 or 4. What
 * range `first` and `second` are, and whether T12 is also replaced within T120, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_replaceword_all(uint16_t handle, const char* path, uint32_t first,
                                                        uint32_t second, uint16_t kind, const char* old_word,
                                                        const char* new_word);

#endif
