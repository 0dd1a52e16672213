/*
 * The text of programs: read, searched and edited, and what of it runs.
 *
 * Everything here speaks of the handle's path (cnc_setpath). Programs are named as in program_folders.h.
 */
#ifndef KALEP_PROGRAM_TEXT_H
#define KALEP_PROGRAM_TEXT_H

#include <kalep/types.h>

/* ---- Lines and characters ----------------------------------------------------------------------------- */

/* ---- The active program ------------------------------------------------------------------------------- */

/* ---- The running program ------------------------------------------------------------------------------ */

typedef struct {
    char name[36]; /* O1234 */
    int32_t number;
} ExePrgNameRecord;

KALEP_EXPORT int16_t KALEP_CALL cnc_exeprgname(uint16_t handle, ExePrgNameRecord* program);

/* Its path, of at most 255 characters. */
KALEP_EXPORT int16_t KALEP_CALL cnc_exeprgname2(uint16_t handle, char* path);

/* The one that background editing runs; without a name when there is none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_exeprgname_bg(uint16_t handle, ExePrgNameRecord* program);

/* The one that DNC operation feeds to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dncprgname(uint16_t handle, ExePrgNameRecord* program);

/* What else the controller knows about it. */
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

/* The sequence number that it has reached, and how many blocks it has run. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdseqnum(uint16_t handle, SeqNumRecord* sequence);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdseqnum_bg(uint16_t handle, SeqNumRecord* sequence);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdblkcount(uint16_t handle, int32_t* count);

/* ---- Its text around the running block ---------------------------------------------------------------- */

/* The running block and those that follow, each in a line. `length` is the room for the text, which always
 * has a terminator, then its length; `blocks` tells how many there are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprog(uint16_t handle, uint16_t* length, int16_t* blocks,
                                               char* text);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprog_bg(uint16_t handle, uint16_t* length, int16_t* blocks,
                                                  char* text);

/* The same from the block before the running one on. `current` is the running block, counted from 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprog2(uint16_t handle, uint16_t* length, int16_t* blocks,
                                                int16_t* current, char* text);

typedef struct {
    uint16_t length;
    uint16_t blocks;
    uint16_t current;
    uint16_t reserved;
    char text[512];
} ExecProgPart;

typedef struct {
    ExecProgPart a;
    ExecProgPart b;
} ExecProgRecord3;

/* Some controllers divide the text. `parts` tells which are written: 0 only b, 1 only a, 2 both. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexecprog3(uint16_t handle, int16_t* parts, ExecProgRecord3* program);

/* ---- Machining times ---------------------------------------------------------------------------------- */

/* How long the programs took that ran last. */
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

/* The three times of a program by its path. RC_DATA for one of more than 255 characters, and for none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdproctime3(uint16_t handle, const char* program, uint16_t* time);

/* ---- Where an alarm came ------------------------------------------------------------------------------ */

/* What the values mean is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalarmchar(uint16_t handle, int16_t* a, uint16_t* b);

/* The program and the block that raised an alarm. There must be room for a text of 249 bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdalmblkinfo(uint16_t handle, char* text, uint32_t* block, uint16_t* c,
                                                 uint16_t* d);

/* ---- The schedule ------------------------------------------------------------------------------------- */

typedef struct {
    uint8_t data[24];
} ScheduleRecord;

/* The entries `first` to `last` of the path's schedule, from 1 to 20. `entries` is an array of all 20, of
 * which only these are touched; `size` means nothing. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdscdldat(uint16_t handle, uint16_t first, uint16_t last, uint16_t size,
                                              ScheduleRecord* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrscdldat(uint16_t handle, uint16_t first, uint16_t last, uint16_t size,
                                              const ScheduleRecord* entries);

/* Three values and 40 bytes of `data`. What isn't wanted is NULL. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdscdlinfo(uint16_t handle, uint16_t* a, uint16_t* b, uint16_t* c,
                                               uint8_t* data);

/* ---- The MDI program ---------------------------------------------------------------------------------- */

/* ---- Searching ---------------------------------------------------------------------------------------- */

#endif
