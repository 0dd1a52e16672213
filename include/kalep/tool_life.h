/*
 * The life of tools, managed by groups: a path has numbered groups of tools that replace each other.
 *
 * A group has a life, and a count of how much of it is used; a tool has its number, compensation numbers for
 * its length and radius, and a word of information (`info`), which the controller defines. Groups and the
 * tools in them count from 1. Everything here speaks of the handle's path (cnc_setpath). Without tool life
 * management, cnc_rdmaxgrp tells 0 or answers RC_NO_OPTION; others do so, too, or miss the group or tool.
 *
 * RC_NUMBER for a group above the last that there can be (cnc_rdmaxgrp). Reading a group without tools is no
 * failure: its life and its count are 0. RC_ATTRIBUTE for a tool that the group doesn't have.
 *
 * A group can have a tool in use, also while the machine uses that of another group. Where groups are read,
 * group 0 is the one in use; while there is none, its number and values read as 0. But cnc_rdusetlno,
 * cnc_rdgrpinfo2 and cnc_rdgrpinfo3 always tell 0 for it.
 *
 * Never write to group 0, nor delete it: some functions hand it on, and what then changes is up to the
 * controller. What was written before a failure stays.
 */
#ifndef KALEP_TOOL_LIFE_H
#define KALEP_TOOL_LIFE_H

#include <kalep/types.h>

/* ---- Records of reads and writes ---------------------------------------------------------------------- */

/* One value of a group. */
typedef struct {
    int16_t group;
    int16_t reserved;
    int32_t value;
} TlifeGroupValue;

/* One value of a tool: which one, by its number or by its place in the group, depends on the function. */
typedef struct {
    int16_t group;
    int16_t tool;
    int32_t value;
} TlifeToolValue;

/* All values of a tool. `tool` is its number or its place in the group, as above. Reads by the number leave
 * it alone: set it before you write the record back, for 0 would change the tool in use. */
typedef struct {
    int16_t group;
    int16_t tool;
    int32_t tool_number;
    int32_t length_no, radius_no;
    int32_t info;
} TlifeToolRecord;

/* The same for tool numbers of 32 bits. */
typedef struct {
    int16_t group;
    int16_t reserved;
    int32_t tool;
    int32_t tool_number;
    int32_t length_no, radius_no;
    int32_t info;
} TlifeToolRecord2;

/* Values of the groups from `first` to `last`. `length` of the functions is the size of the record in bytes:
 * 8, and what the groups take. Read no further than the last group that there can be (cnc_rdmaxgrp): past it,
 * most reads answer RC_NUMBER, or leave out groups that exist, too. `last` tells how far they came. */
typedef struct {
    int16_t first;
    int16_t reserved;
    int16_t last;
    int16_t reserved2;
    int32_t values[1]; /* and the others */
} TlifeValueRange;

typedef struct {
    int32_t tools; /* in the group */
    int32_t life, count;
} TlifeGroupCounts;

typedef struct {
    int16_t first;
    int16_t reserved;
    int16_t last;
    int16_t reserved2;
    TlifeGroupCounts groups[1]; /* and the others */
} TlifeCountRange;

typedef struct {
    int32_t tools; /* in the group */
    int32_t life, count;
    int32_t count_type; /* 0 or 1 */
} TlifeGroupInfo;

typedef struct {
    int16_t first;
    int16_t reserved;
    int16_t last;
    int16_t reserved2;
    TlifeGroupInfo groups[1]; /* and the others */
} TlifeGroupRange;

/* ---- How many, and how much --------------------------------------------------------------------------- */

typedef struct {
    int32_t reserved;
    int32_t number;
} TlifeNumber;

typedef struct {
    int16_t reserved[2];
    int16_t number;
    int16_t reserved2;
} TlifeMaximum;

typedef struct {
    int32_t max_groups;
    int32_t max_tools;                      /* in each group */
    int32_t max_life_type1, max_life_type0; /* of lives and counts, by the group's count type */
} TlifeInfo;

/* How many groups have tools, how many groups there can be, and how many tools in each. Groups with tools
 * need not follow each other: cnc_rdgrpinfo4 finds them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdngrp(uint16_t handle, TlifeNumber* groups);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmaxgrp(uint16_t handle, TlifeMaximum* groups);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmaxtool(uint16_t handle, TlifeMaximum* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlinfo(uint16_t handle, TlifeInfo* info);

/* A word about counts that are over. What it means is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcntover(uint16_t handle, uint16_t* count_over);

/* ---- Which group -------------------------------------------------------------------------------------- */

/* Tool 0 is the one in use. With this library option, cnc_rdgrpid2 and cnc_rd1tlifedat2 have -1 for it. */
enum { LIBOPT_TLIFE_TOOL_MINUS1 = 128 };

typedef struct {
    int16_t reserved;
    int16_t tool;
    int32_t group;
} TlifeToolGroup;

typedef struct {
    int32_t reserved;
    int32_t tool;
    int32_t group;
} TlifeToolGroup2;

/* The first group that holds a tool, RC_ATTRIBUTE when none does; of the tool in use, the group in use. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgrpid(uint16_t handle, int16_t tool, TlifeToolGroup* group);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgrpid2(uint16_t handle, int32_t tool, TlifeToolGroup2* group);

typedef struct {
    int32_t reserved;
    int32_t groups[3]; /* the second one is in use (0: none), the others are up to the controller */
} TlifeUseGroups;

typedef struct {
    int32_t groups[3]; /* as above */
    int32_t info2[3];  /* of each of them; -1 where it can't be read */
} TlifeUseGroupInfo;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdusegrpid(uint16_t handle, TlifeUseGroups* use);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlusegrp(uint16_t handle, TlifeUseGroupInfo* use);

/* ---- Groups ------------------------------------------------------------------------------------------- */

/* How many tools a group has, its life, its count, and its count type: 0 or 1. What each type counts is up to
 * the controller; type 1 is the one whose highest life depends on bit 0 of parameter 6805. Of group 0,
 * cnc_rdcnttype doesn't tell the number. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdntool(uint16_t handle, int16_t group, TlifeGroupValue* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlife(uint16_t handle, int16_t group, TlifeGroupValue* life);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcount(uint16_t handle, int16_t group, TlifeGroupValue* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcnttype(uint16_t handle, int16_t group, TlifeGroupValue* type);

/* The same of several groups. With `first` 0 they tell only of the group in use, and not its number. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoolrng(uint16_t handle, int16_t first, int16_t last, int16_t length,
                                              TlifeCountRange* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgrpinfo(uint16_t handle, int16_t first, int16_t last, int16_t length,
                                              TlifeGroupRange* range);

/* Which of its tools each group uses, counted from 1; 0: none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdusetlno(uint16_t handle, int16_t first, int16_t last, int16_t length,
                                              TlifeValueRange* range);

/* Two further values of groups: info2, whose meaning is up to the controller, and info3, for `notice` below.
 * Bit 5 of parameter 6802 switches info2 on, bit 3 info3, and both need bit 4 of 6805; else these reads
 * answer RC_CNC_CODE_9. So does cnc_rdgrpinfo3 when one of the groups is not registered. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgrpinfo2(uint16_t handle, int16_t first, int16_t last, int16_t length,
                                               TlifeValueRange* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgrpinfo3(uint16_t handle, int16_t first, int16_t last, int16_t length,
                                               TlifeValueRange* range);

typedef struct {
    int16_t group;
    int16_t reserved;
    int32_t tools; /* in the group */
    int32_t life, count;
    int32_t count_type;   /* 0 or 1 */
    int32_t info2, info3; /* 0 where they are switched off */
} TlifeUsedGroup;

/* Reads the groups with tools from `start` on, upwards (`direction` 0) or downwards (1). `count` is the room
 * in `groups`; `delivered` tells how many were read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgrpinfo4(uint16_t handle, int16_t start, int16_t direction,
                                               int16_t count, uint16_t* delivered, TlifeUsedGroup* groups);

typedef struct {
    int32_t tools;       /* in the group */
    int32_t info1_tools; /* those whose `info` is 1 */
    int32_t life, count;
    int32_t tool_in_use;  /* counted from 1; 0: none */
    int32_t info2, info3; /* -1 where they are switched off */
    int16_t notice;       /* 1 when the rest of the life has come down to info3 */
    int16_t count_type;   /* 0 or 1 */
} TlifeGroupState;

/* Reads the groups from `start` on, one after the other, also those without tools. `count` is the room in
 * `groups`, then the groups read; a failure leaves it. `notice` stays 0 unless bit 4 of parameter 6805 is 1.
 * Where bit 7 of parameter 6802 is 1, it is 1 only as long as the rest is exactly info3. It can also be 1 for
 * groups whose `life` is 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlgrp(uint16_t handle, int16_t start, int16_t* count,
                                            TlifeGroupState* groups);

typedef struct {
    int32_t group;
    int32_t info2; /* 0 where it is switched off */
} TlifeExchangeGroup;

/* The groups whose tools are due to be exchanged. `count` is the room in `groups`, at most what
 * cnc_rdmaxgrp tells, then the groups read. A failure behind 384 groups only ends the list, with RC_OK. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdexchgtgrp(uint16_t handle, int16_t* count, TlifeExchangeGroup* groups);

/* The same from group `start` on, their numbers alone. Zeros follow the last one. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoolchggrp(uint16_t handle, int16_t start, int16_t count,
                                                 uint32_t* groups);

/* ---- Tools -------------------------------------------------------------------------------------------- */

/* A tool of a group by its number; 0 is the tool in use, or the first one while none is. In a group without
 * tools, all values of tool 0 are 0. Of two tools with one number, reads tell the first, even with 0; a write
 * with 0 changes the one in use. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd1length(uint16_t handle, int16_t group, int16_t tool,
                                              TlifeToolValue* length_no);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd1radius(uint16_t handle, int16_t group, int16_t tool,
                                              TlifeToolValue* radius_no);
KALEP_EXPORT int16_t KALEP_CALL cnc_t1info(uint16_t handle, int16_t group, int16_t tool,
                                           TlifeToolValue* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd1tlifedata(uint16_t handle, int16_t group, int16_t tool,
                                                 TlifeToolRecord* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd1tlifedat2(uint16_t handle, int16_t group, int32_t tool,
                                                 TlifeToolRecord2* values);

/* The same by its place in the group. 0 always reads the tool in use, or the first one while none is. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd2length(uint16_t handle, int16_t group, int16_t index,
                                              TlifeToolValue* length_no);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd2radius(uint16_t handle, int16_t group, int16_t index,
                                              TlifeToolValue* radius_no);
KALEP_EXPORT int16_t KALEP_CALL cnc_t2info(uint16_t handle, int16_t group, int16_t index,
                                           TlifeToolValue* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_toolnum(uint16_t handle, int16_t group, int16_t index,
                                            TlifeToolValue* tool_number);
KALEP_EXPORT int16_t KALEP_CALL cnc_rd2tlifedata(uint16_t handle, int16_t group, int16_t index,
                                                 TlifeToolRecord* values);

typedef struct {
    int16_t group;
    int16_t reserved[3];
    int32_t tool_count;
    int32_t life, count;
    struct {
        int32_t index; /* from 1 */
        int32_t tool_number;
        int32_t length_no, radius_no;
        int32_t info;
    } tools[1]; /* and the others */
} TlifeGroupTools;

/* A group with all its tools. `length` is the size of the record in bytes: 20, and 20 for each tool.
 * RC_LENGTH when they don't fit, but tool_count tells how many there are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoolgrp(uint16_t handle, int16_t group, int16_t length,
                                              TlifeGroupTools* tools);

typedef struct {
    int32_t tool_number;
    int32_t length_no, radius_no;
    int32_t info;
} TlifeTool;

/* The tools of a group from place `first` on. `count` is the room in `tools`, then the tools read.
 * RC_ATTRIBUTE when there is no tool at `first`, as in an empty group, or in group 0 while none is in use. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtltool(uint16_t handle, int16_t group, int16_t first, int16_t* count,
                                             TlifeTool* tools);

/* ---- Write groups ------------------------------------------------------------------------------------- */

/* The life, count or count type of a group. Another count type can change the life and the count: write it
 * first. RC_DATA for a life below the group's info 3 value. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrlife(uint16_t handle, const TlifeGroupValue* life);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcount(uint16_t handle, const TlifeGroupValue* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcnttype(uint16_t handle, const TlifeGroupValue* type);

/* Writes only the counts of groups. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrcountr(uint16_t handle, int16_t length, const TlifeCountRange* range);

/* Writes the life, count and count type of groups. Only here, -1 leaves the group's own value. RC_DATA when
 * one is out of range: cnc_getdtailerr tells 1 for the life, 2 for the count, 3 for the type, or the
 * controller's reason. With bit 0 of parameter 6805, groups of type 1 take ten times max_life_type1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrgrpinfo(uint16_t handle, int16_t length, const TlifeGroupRange* range);

/* Write the info2 or the info3 of groups. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrgrpinfo2(uint16_t handle, int16_t length, const TlifeValueRange* range);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrgrpinfo3(uint16_t handle, int16_t length, const TlifeValueRange* range);

/* Clears the counts of groups; whether that changes the `info` of their tools is up to the controller. `last`
 * is at most the last group that there can be (cnc_rdmaxgrp); groups that the controller doesn't find are
 * passed over. */
KALEP_EXPORT int16_t KALEP_CALL cnc_clrcntinfo(uint16_t handle, int16_t first, int16_t last);

/* Deletes a group. */
KALEP_EXPORT int16_t KALEP_CALL cnc_deltlifegrp(uint16_t handle, int16_t group);

/* ---- Write tools -------------------------------------------------------------------------------------- */

/* A tool whose `info` is written as 0 leaves its group, and all tools behind it do, too. */

/* One value of a tool by its number; 0 is the tool in use. Which of two tools with the same number changes is
 * up to the controller: write them by their places. */
typedef struct {
    int16_t group;
    int16_t reserved;
    int32_t tool;
    int32_t value;
} TlifeToolValue2;

KALEP_EXPORT int16_t KALEP_CALL cnc_wr1length(uint16_t handle, const TlifeToolValue2* length_no);
KALEP_EXPORT int16_t KALEP_CALL cnc_wr1radius(uint16_t handle, const TlifeToolValue2* radius_no);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrt1info(uint16_t handle, const TlifeToolValue2* info);

/* Values of -1 leave the tool's own; another tool_number gives the tool a new one. Tool 0 is the one in use
 * here, too. RC_DATA when the controller refuses a value: cnc_getdtailerr has its reason. Where it gives
 * none, 1 to 4 stand for tool_number, length_no, radius_no and info.
 *
 * The tool number is written last. Until then, and after a failure before it, the old tool has the new
 * one's compensation numbers. Don't replace a tool that the machine could take meanwhile. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wr1tlifedata(uint16_t handle, const TlifeToolRecord* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_wr1tlifedat2(uint16_t handle, const TlifeToolRecord2* values);

/* The same by the tool's place in the group, from 1 on. To write to the tool in use, take number 0 above:
 * place 0 may change nothing, with RC_OK, and cnc_wr2tlifedata refuses it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wr2length(uint16_t handle, const TlifeToolValue* length_no);
KALEP_EXPORT int16_t KALEP_CALL cnc_wr2radius(uint16_t handle, const TlifeToolValue* radius_no);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrt2info(uint16_t handle, const TlifeToolValue* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_wr2tlifedata(uint16_t handle, const TlifeToolRecord* values);

/* ---- Add and delete tools ----------------------------------------------------------------------------- */

/* A group that is full answers 8.
 *
 * Only the tool's number is written. Its compensation numbers and its `info` can be missing, or be those of
 * the tool that it replaces. Write them all (cnc_wr2tlifedata) before the machine can take it. */

/* Gives the tool at a place another number; the place behind the last tool adds one. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtoolnum(uint16_t handle, const TlifeToolValue* tool_number);

/* Adds the tool number `value`. `tool` is the number of one that the group has, and tells the controller
 * where the new one goes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_instlifedt(uint16_t handle, const TlifeToolValue* tool);

/* What the two fields mean is up to the controller, which takes them for a new group only. */
typedef struct {
    int16_t group;
    int16_t field2;
    int32_t field3;
} TlifeNewGroup;

/* Adds a tool behind the others of a group, or registers a new group with it. No other function registers
 * groups. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtoolgrp(uint16_t handle, int32_t tool, const TlifeNewGroup* group);

/* Deletes a tool by its number, from 1 to 32767, not by its place. Which of two tools with the same number
 * goes is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_deltlifedt(uint16_t handle, int16_t group, int16_t tool);

#endif
