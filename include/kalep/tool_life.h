/*
 * The life of tools, managed by groups: a path has numbered groups of tools that replace each other.
 *
 * A group has a life, and a count of how much of it is used; a tool has its number, compensation numbers for
 * its length and radius, and a word of information. Groups and the tools in them count from 1. Everything
 * here speaks of the handle's path (cnc_setpath). RC_NO_OPTION when it has no tool life management, RC_NUMBER
 * for a group and RC_ATTRIBUTE for a tool that it doesn't have.
 *
 * Where groups are read, group 0 is the one in use. It stays 0 when there is none, and so does its value.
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

/* All values of a tool. `tool` is its number or its place in the group, as above. */
typedef struct {
    int16_t group;
    int16_t tool;
    int32_t tool_number;
    int32_t length_no, radius_no;
    int32_t info;
} TlifeToolRecord;

/* The same for tool numbers of 32 bits. `tool` serves writes only. */
typedef struct {
    int16_t group;
    int16_t reserved;
    int32_t tool;
    int32_t tool_number;
    int32_t length_no, radius_no;
    int32_t info;
} TlifeToolRecord2;

/* Values of the groups from `first` to `last`. `length` of the functions is the size of the record in bytes:
 * 8, and what the groups take. */
typedef struct {
    int16_t first;
    int16_t reserved;
    int16_t last;
    int16_t reserved2;
    int32_t values[1]; /* and the others */
} TlifeValueRange;

typedef struct {
    int16_t first;
    int16_t reserved;
    int16_t last;
    int16_t reserved2;
    struct {
        int32_t tools; /* in the group */
        int32_t life, count;
    } groups[1]; /* and the others */
} TlifeCountRange;

typedef struct {
    int16_t first;
    int16_t reserved;
    int16_t last;
    int16_t reserved2;
    struct {
        int32_t tools; /* in the group */
        int32_t life, count;
        int32_t count_type; /* 0 or 1 */
    } groups[1];            /* and the others */
} TlifeGroupRange;

#endif
