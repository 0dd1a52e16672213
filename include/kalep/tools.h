/*
 * The controller's tool management.
 *
 * Tool data have numbers from 1 on. Controllers without the function answer RC_NO_OPTION.
 */
#ifndef KALEP_TOOLS_H
#define KALEP_TOOLS_H

#include <kalep/types.h>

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

/* Registers new tool data from number `first` on. `count` becomes what the controller took. */
KALEP_EXPORT int16_t KALEP_CALL cnc_regtool(uint16_t handle, int16_t first, int16_t* count,
                                            const ToolMngRecord* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_regtool_f2(uint16_t handle, int16_t first, int16_t* count,
                                               const ToolMngExtRecord* tools);

/* Deletes tool data. `count` is only read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_deltool(uint16_t handle, int16_t first, const int16_t* count);

/* Reads tool data. `count` is the room in `tools`, then the records read; a failure leaves it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool(uint16_t handle, int16_t first, int16_t* count,
                                           ToolMngRecord* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool_f2(uint16_t handle, int16_t first, int16_t* count,
                                              ToolMngExtRecord* tools);

/* Writes over registered tool data. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtool(uint16_t handle, int16_t number, const ToolMngRecord* tool);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtool_f2(uint16_t handle, int16_t number, const ToolMngExtRecord* tool);

/* ---- Single items of tool data ------------------------------------------------------------------------ */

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
    } value; /* the other items have none */
} ToolItemEntry;

/* Reads item `item` of the tool data from number `first` on, or of those that `entries` name when `first` is
 * 0. `count` is the number of entries, then of those read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtool2(uint16_t handle, int16_t item, int16_t first, int16_t* count,
                                            ToolItemEntry* entries);

#endif
