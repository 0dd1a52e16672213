/*
 * The controller's tool management. Punch presses have tools of another kind (punch_tools.h).
 *
 * Tool data are numbered by their place in a table, from 1 on: T12 need not have the number 12. Controllers
 * without the function answer cnc_tool_srh_free_min_num with RC_NO_OPTION; other calls can fail otherwise.
 * Some have edge data, too: those where cnc_rdedgeactive answers RC_OK for kind 1. After RC_DATA, the detail
 * error (cnc_getdtailerr) often has the controller's reason.
 *
 * Calls ask the handle's path (cnc_setpath); whether paths share their tools is up to the controller. A read
 * of more entries than there are ends with the last one; RC_NUMBER only when none came. A write can end with
 * RC_OK though the controller has not taken all entries: `count` tells how many.
 */
#ifndef KALEP_TOOLS_H
#define KALEP_TOOLS_H

#include <kalep/types.h>

/* Library options (cnc_setlibopt) of these functions. */
enum {
    LIBOPT_SRTTL_REQUEST_FLAG = 27,
    LIBOPT_TOOLSTRAGE_EXT = 48 /* cnc_reg_toolstrage sends all three words */
};

/* ---- Tool data ---------------------------------------------------------------------------------------- */

/* What the fields mean is up to the controller. */
typedef struct {
    uint32_t field1, field2, field3, field4;
    uint8_t field5, field6;
    uint16_t field7;
    int16_t field8, field9;
    uint32_t field10, field11;
    int16_t field12, field13, field14, field15, field16;
    uint16_t field17;
    uint16_t field18; /* 0 on controllers with edge data */
    int16_t field19, field20;
    uint8_t edges; /* stands for field18 on controllers with edge data: the tool's cutting edges */
    uint8_t reserved[9];
} ToolMngFields;

typedef struct {
    ToolMngFields fields;
    uint32_t words[20];
} ToolMngRecord;

typedef struct {
    ToolMngFields fields;
    uint32_t words[40];
} ToolMngExtRecord;

/* Registers new tool data from number `first` on. `count` becomes what the controller took, also when it
 * refuses the rest. cnc_regtool leaves the words 21 to 40 at 0: copy tools by the functions with _f2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_regtool(uint16_t handle, int16_t first, int16_t* count,
                                            const ToolMngRecord* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_regtool_f2(uint16_t handle, int16_t first, int16_t* count,
                                               const ToolMngExtRecord* tools);

/* Deletes tool data. `count` is only read: nothing tells how many were deleted. */
KALEP_EXPORT int16_t KALEP_CALL cnc_deltool(uint16_t handle, int16_t first, const int16_t* count);

/* Reads tool data. `count` is the room in `tools`, then the records read; a failure leaves it. A number
 * without data can end the list, though others follow. To read them all, ask for each number alone, and go
 * on after one without data. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool(uint16_t handle, int16_t first, int16_t* count,
                                           ToolMngRecord* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool_f2(uint16_t handle, int16_t first, int16_t* count,
                                              ToolMngExtRecord* tools);

/* Writes over registered tool data. cnc_wrtool sends the first 20 words only: what becomes of the others is
 * up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtool(uint16_t handle, int16_t number, const ToolMngRecord* tool);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtool_f2(uint16_t handle, int16_t number, const ToolMngExtRecord* tool);

/* ---- Single items of tool data ------------------------------------------------------------------------ */

/* Items are numbers for single fields: 1 to 18, and some higher ones. Which field each of them means is up to
 * the controller; of tool data, items 1 to 18 are as wide as field1 to field18. */
typedef struct {
    int16_t item;
    uint16_t reserved;
    int32_t value; /* cut to the item's 8, 16 or 32 bits */
} ToolItemValue;

KALEP_EXPORT int16_t KALEP_CALL cnc_wrtool2(uint16_t handle, int16_t number, const ToolItemValue* value);

typedef struct {
    uint16_t number;
    uint16_t reserved;
    union {
        uint32_t item1;
        uint16_t item7;
    } value; /* of other items, only the numbers come */
} ToolItemEntry;

/* Reads item `item` of the tool data from number `first` on, or of those that `entries` name when `first`
 * is 0. `count` is the number of entries, then of those read. A number without data can end them, as for
 * cnc_rdtool. When fewer come than were named, ask for each alone: nothing tells which are missing. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool2(uint16_t handle, int16_t item, int16_t first, int16_t* count,
                                            ToolItemEntry* entries);

/* ---- Magazines ---------------------------------------------------------------------------------------- */
/* What their fields mean, and which of them find an entry, is up to the controller, too. */

typedef struct {
    int16_t field1, field2, field3;
} MagazineEntry;

typedef struct {
    int16_t field1, field2;
} MagazineDelEntry;

/* Register, delete, read and write entries of the magazine table. `count` becomes those that were
 * registered, deleted or read, also after a failure. cnc_wrmagazine writes over a registered entry.
 *
 * cnc_rdmagazine sends `entries` as its question, and writes the answer over them. Ask for all that you
 * need in one call, up to 160: a tool that moves between two calls can come twice, or not at all. */
KALEP_EXPORT int16_t KALEP_CALL cnc_regmagazine(uint16_t handle, int16_t* count,
                                                const MagazineEntry* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_delmagazine(uint16_t handle, int16_t* count,
                                                const MagazineDelEntry* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmagazine(uint16_t handle, int16_t* count, MagazineEntry* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmagazine(uint16_t handle, int16_t field1, int16_t field2,
                                               int16_t field3);

typedef struct {
    uint16_t magazine;
    uint16_t reserved1;
    uint8_t field1;
    uint8_t reserved2[3];
    uint16_t field2, field3; /* writes leave them out */
    uint32_t field4, field5, field6, field7;
} MagPropertyEntry;

typedef struct {
    uint16_t magazine;
    uint16_t reserved;
} MagazineNumber;

/* Properties of the magazines that 1 to 8 entries name. A `count` of -1 means all: reads and writes need 8
 * entries then, deletions none. `count` becomes the magazines that were read, written or deleted, and 0
 * when the call fails. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmag_property(uint16_t handle, int16_t* count,
                                                   MagPropertyEntry* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmag_property(uint16_t handle, int16_t* count,
                                                   const MagPropertyEntry* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_delmag_property(uint16_t handle, int16_t* count,
                                                    const MagazineNumber* magazines);

typedef struct {
    uint16_t field1, field2;
    uint8_t field3, field4;
    uint8_t reserved[2];
    uint32_t values[10];
} PotPropertyEntry;

/* Properties of the pots from number `first` on; what `selector` means is up to the controller. `count`
 * becomes the pots that were read, written or deleted, also after a failure; but after a failed deletion it
 * tells nothing. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdpot_property(uint16_t handle, int16_t selector, int16_t first,
                                                   int16_t* count, PotPropertyEntry* pots);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpot_property(uint16_t handle, int16_t selector, int16_t first,
                                                   int16_t* count, const PotPropertyEntry* pots);
KALEP_EXPORT int16_t KALEP_CALL cnc_delpot_property(uint16_t handle, int16_t selector, int16_t first,
                                                    int16_t* count);

/* ---- Movements ---------------------------------------------------------------------------------------- */

/* These functions tell the tool management that a tool is put in, taken out or moved. What the words and
 * `kind` mean is up to the controller. */
typedef struct {
    int16_t words[2];
} ToolWordBlock2;

typedef struct {
    int16_t words[3];
} ToolWordBlock3;

/* A cutting edge of a tool. */
typedef struct {
    uint32_t field1, field2, field3;
    uint8_t field4, field5;
    uint8_t reserved[2];
    int16_t field6, field7;
    uint32_t field8, field9;
    int16_t field10, field11;
    uint32_t field12, field13, field14, field15;
} ToolEdgeRecord;

/* Puts a tool into the machine. `number` is only written: it becomes the one that the controller answers.
 * `field18` is sent, and never `edges`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_tool_in(uint16_t handle, uint16_t* number, const ToolMngExtRecord* tool);

/* The same with the tool's edges, on controllers with edge data: as many as `edges` in the tool's fields
 * says, up to 5. When that is 0, the argument may be null. */
KALEP_EXPORT int16_t KALEP_CALL cnc_tool_in3(uint16_t handle, uint16_t* number, const ToolMngExtRecord* tool,
                                             const ToolEdgeRecord* edges);

/* Puts in a tool by three words instead of its data. */
KALEP_EXPORT int16_t KALEP_CALL cnc_tool_in2(uint16_t handle, const ToolWordBlock3* tool);

/* Takes a tool out, for a cause from 1 to 5 or 102. The other two take one out and put one in for a while. */
KALEP_EXPORT int16_t KALEP_CALL cnc_tool_out(uint16_t handle, int16_t cause, const ToolWordBlock2* tool);
KALEP_EXPORT int16_t KALEP_CALL cnc_tool_temp_out(uint16_t handle, const ToolWordBlock2* tool);
KALEP_EXPORT int16_t KALEP_CALL cnc_tool_temp_in(uint16_t handle, const ToolWordBlock2* tool);

/* Moves a tool between two places of two words each. */
KALEP_EXPORT int16_t KALEP_CALL cnc_tool_move(uint16_t handle, const int16_t* from, const int16_t* to);

/* Registers a tool in the storage. The third word only counts with LIBOPT_TOOLSTRAGE_EXT; then the answer is
 * RC_NOT_AVAILABLE on controllers that don't know it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_reg_toolstrage(uint16_t handle, int16_t kind, const ToolWordBlock3* tool);

typedef struct {
    uint16_t field1;
    uint16_t reserved;
    uint32_t field2, field3, field4;
    ToolMngExtRecord tool;
} ToolInHisEntry;

typedef struct {
    uint16_t field1, field2;
    uint32_t field3, field4, field5;
    ToolMngExtRecord tool;
} ToolOutHisEntry;

/* Reads which tools were put in and taken out, from entry `first` on, which counts from 1. `count` is the
 * room in `entries`, then the entries read; a failure leaves it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool_inhis(uint16_t handle, int16_t first, int16_t* count,
                                                 ToolInHisEntry* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool_outhis(uint16_t handle, int16_t first, int16_t* count,
                                                  ToolOutHisEntry* entries);

typedef struct {
    char names[5][8]; /* up to 7 characters and a zero */
} ToolCauseNames;

/* Reads the names of the causes 1 to 5 for taking tools out. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool_cause(uint16_t handle, ToolCauseNames* causes);

/* ---- Edge data ---------------------------------------------------------------------------------------- */

typedef struct {
    uint32_t values[5];
    uint16_t field1;
    uint8_t field2, field3;
} ToolEdgeValues2;

typedef struct {
    uint16_t field1, field2;
    uint32_t values[4];
    uint8_t field3, field4;
    uint16_t reserved; /* 0 */
} ToolEdgeValues3;

typedef struct {
    uint16_t number;
    uint16_t field;
    union {
        ToolEdgeRecord edge; /* kinds 0, 1, 4 and 5 */
        ToolEdgeValues2 kind2;
        ToolEdgeValues3 kind3;
    } data;
} ToolEdgeData;

/* Reads edge data of a kind, 0 to 5, from number `first` on. `count` is the room in `entries`, then the
 * entries read; a failure leaves it. Go on behind the `number` of the last one, but read kind 1 in one call:
 * its entries don't tell how it goes on. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdedgedata(uint16_t handle, int16_t kind, uint16_t first, int16_t* count,
                                               ToolEdgeData* entries);

/* Writes an edge, or one item of it. How `a` and `b` name the edge is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wredgedata(uint16_t handle, int16_t a, int16_t b,
                                               const ToolEdgeRecord* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_wredgedata2(uint16_t handle, int16_t a, int16_t b,
                                                const ToolItemValue* value);

/* Reads the path's active edge: five bytes for kind 0, only the first of them for kind 1. RC_CNC_CODE_9 where
 * bit 4 of parameter 9905 is 1, but bit 3 of parameter 13210 is 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdedgeactive(uint16_t handle, int16_t kind, uint8_t* active);

/* ---- Search ------------------------------------------------------------------------------------------- */

/* Finds a place in a magazine by the value of an item of tool data. The first four of five `words` belong to
 * the question, and the last three become the answer; a failure leaves them. What they, `selector` and
 * `range` mean is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_magazinesrch(uint16_t handle, int16_t selector, int16_t item,
                                                 uint32_t value, uint32_t range, int16_t* words);

/* Finds a tool in the same way. `kind` is 0 or 1. `word` belongs to the question and becomes the answer. */
KALEP_EXPORT int16_t KALEP_CALL cnc_toolsrch(uint16_t handle, int16_t selector, int16_t kind, int16_t item,
                                             uint32_t value, uint32_t range, int16_t* word);

/* Reads the lowest free numbers of the tool management's tables: eight words. */
KALEP_EXPORT int16_t KALEP_CALL cnc_tool_srh_free_min_num(uint16_t handle, uint16_t* numbers);

/* Finds a pot for a tool. `mode` is -1, 0, 1 or 100. `pot` belongs to the question; 0 after a failure. What
 * `a` and `b` are is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_btlfpotsrh(uint16_t handle, int16_t mode, uint16_t a, int16_t b,
                                               uint16_t* pot);

typedef struct {
    uint16_t field1, field2;
    ToolMngExtRecord tool;
} SrttlEntry;

/* Sorted lists of tools. `list` and the two keys choose one. What they mean, and the number that the first
 * function reads, is up to the controller. The second reads from place `first` of the list on, 0 or 1 for the
 * first tool as the controller counts. `count` is the room, then the entries read, also after a failure. */
KALEP_EXPORT int16_t KALEP_CALL cnc_srttl_getnum(uint16_t handle, int16_t list, uint32_t key1, uint32_t key2,
                                                 uint16_t* number);
KALEP_EXPORT int16_t KALEP_CALL cnc_srttl_getdata(uint16_t handle, int16_t first, int16_t* count,
                                                  int16_t list, uint32_t key1, uint32_t key2,
                                                  SrttlEntry* entries);

/* ---- Names and figures -------------------------------------------------------------------------------- */

/* A name that fills its field has no terminator. */

/* Read the name of a number: 16 characters, the second function 13. What it names is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdctname(uint16_t handle, int16_t number, char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlname(uint16_t handle, int16_t number, char* name);

/* Reads names of a list from `number` on, one field behind the other: up to 4 of 4 characters from list 6, up
 * to 8 of 4 from list 7, and up to 10 of 17 from others. `count` and `number` -1 read all of list 6 or 7, up
 * to 40 and 80. `count` becomes the names read, and 0 when the call fails. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlmgr_name(uint16_t handle, int16_t list, int16_t number,
                                                 int16_t* count, char* names);

typedef struct {
    struct {
        char names[8][5];
    } paths[10];
} SpindleWaitNames;

/* Reads the names of the spindle waiting positions: up to 4 characters and a zero. Those of paths that the
 * controller doesn't have are empty. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdspdlwaitname(uint16_t handle, SpindleWaitNames* names);

/* Reads how customer data are shown: up to 200 words. Clear them first: nothing tells how many came. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtldspcstms(uint16_t handle, uint16_t* words);

/* Reads the decimal places of customer data: ten, or up to 40 of a list from `number` on. `count` becomes how
 * many were read, and 0 when the call fails. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcstmdecfig(uint16_t handle, uint32_t* figures);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcstm_decfig(uint16_t handle, int16_t list, int16_t number,
                                                  int16_t* count, uint8_t* figures);

typedef struct {
    uint8_t bytes[5];
} ToolGeometryEntry;

/* Up to 100 entries of the tools' geometry; which ones `a` names is up to the controller. `count` becomes
 * those that were read, or that the controller took, also after a failure. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoolgeom_tlm(uint16_t handle, int16_t a, int16_t* count,
                                                   ToolGeometryEntry* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtoolgeom_tlm(uint16_t handle, int16_t a, int16_t* count,
                                                   const ToolGeometryEntry* entries);

/* Reads the new-status word, which the controller defines. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlnewstatus(uint16_t handle, uint32_t* status);

/* Reads the state of interference: two words. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdinterference(uint16_t handle, uint16_t* words);

typedef struct {
    uint32_t word;
    uint16_t half; /* the last that is written */
} ToolCheckResult;

/* Reads what the controller found when it checked its tool management. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlmgr_check(uint16_t handle, ToolCheckResult* check);

/* ---- Life data ---------------------------------------------------------------------------------------- */

typedef struct {
    uint32_t values[5];
    uint16_t field1;
    uint8_t field2, field3;
} ToolLifeEntry;

typedef struct {
    uint16_t field1, field2;
    uint32_t values[4];
    uint8_t field3, field4;
    uint8_t reserved[2];
} ToolLifeDEntry;

/* Reads how many life data there are. They belong to the tools here, not to the groups of tool_life.h. What
 * the kinds mean is up to the controller. RC_DATA of cnc_rdtoollife_count, cnc_rdtoollife_data and
 * cnc_rdtoollifed_data can also mean that it is busy: try again before you give up. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoollife_count(uint16_t handle, int16_t kind, int16_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoollifed_count(uint16_t handle, uint32_t kind, int16_t* count);

/* Reads life data from number `first` on, which counts from 1. `count` is the room in `entries`, then the
 * entries read; a failure leaves it. The lowest two bytes of `selection` choose what is read. The third is
 * 0 to begin a list, and not 0 to go on with that of the last call. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoollife_data(uint16_t handle, int16_t first, int16_t* count,
                                                    uint32_t selection, ToolLifeEntry* entries);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoollifed_data(uint16_t handle, uint32_t kind, int16_t first,
                                                     int16_t* count, ToolLifeDEntry* entries);

/* Reads the life data of a tool code. RC_OK can also mean that there are none: the entry is all 0 then. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoollife_tcodedata(uint16_t handle, uint32_t code, uint8_t kind,
                                                         ToolLifeEntry* entry);

#endif
