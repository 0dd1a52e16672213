/*
 * Tools and zones of punch presses, and of laser machines with the punch function.
 *
 * All calls work on the handle's path. They answer RC_NOT_AVAILABLE on other machines and RC_NO_OPTION
 * where the path lacks the function, on laser machines also where bit 0 of parameter 16242 is 0. Zones and
 * the control of the tools are parameters: a write can change them for other paths, too (params.h).
 *
 * The number of a tool is its place in the controller's table: programs may call it by another one. What its
 * items mean is up to the controller.
 */
#ifndef KALEP_PUNCH_TOOLS_H
#define KALEP_PUNCH_TOOLS_H

#include <kalep/types.h>

/* ---- Tools -------------------------------------------------------------------------------------------- */

/* Which tools there are, from 1 on, and which items they have: the sizes of the stored items in the order of
 * the bits of `items` below, 0 for those that the controller lacks. */
typedef struct {
    int16_t tools;       /* the highest number of a tool */
    int16_t multi_tools; /* the highest number of a multi-tool */
    int16_t reserved;
    int16_t sizes[16];
    int16_t multi_sizes[16];
    int16_t reserved2[16];
} ToolDataInfo;

/* RC_NO_OPTION also for a path that has nothing but multi-tools. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoolinfo(uint16_t handle, ToolDataInfo* info);

/* Values with decimal places are whole numbers in units of the last one; writes need `decimals`, too. A
 * value out of range reads as 0 with -1 decimal places: clear its bit in `items` before you write the
 * record. The items 11, 12, 23 and 24 are in mm or inch as the path is: save `unit` of the actual feed
 * (cnc_rdaxisdata, class 5) with them. Lengths among the items 2, 3, 4, 8, 20 and 21 are in the machine's
 * own unit instead (axis_data.h). The items 9, 13 and 25 are angles below 360. A tool and the multi-tool of
 * the same number share the items 8 and 9. */
typedef struct {
    uint16_t items; /* bit 0: item1, to bit 12: item13. Reads set those that exist, writes take these */
    uint16_t reserved;
    int32_t item1, item2, item3, item4, item5, item6, item7, item8, item9;
    uint8_t item10;
    uint8_t reserved2[3];
    int32_t item11, item12, item13;
    int8_t decimals[8]; /* of the items 2, 3, 4, 8, 9, 11, 12 and 13 */
    uint8_t reserved3[4];
} ToolDataRecord;

typedef struct {
    uint16_t items; /* from bit 0 on: item17, 8, 9, 20, 21, 22, 23, 24 and 25 */
    uint16_t item17;
    int32_t item8, item9, item20, item21;
    uint8_t item22;
    uint8_t reserved[3];
    int32_t item23, item24, item25;
    int8_t decimals[7]; /* of the items 8, 9, 20, 21, 23, 24 and 25 */
    uint8_t reserved2[21];
} MultiToolRecord;

/* Read or write `count` tools from number `first` on. `count` becomes how many were read or written: 0 when
 * one of them doesn't exist. A write can take fewer than wanted also with RC_OK. When it fails, the detail
 * error (cnc_getdtailerr) has the controller's reason. On a path with both kinds of tools, the functions
 * for multi-tools answer RC_NO_OPTION unless bit 5 of parameter 16282 is 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtooldata(uint16_t handle, int16_t first, int16_t* count,
                                               ToolDataRecord* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtooldata(uint16_t handle, int16_t first, int16_t* count,
                                               const ToolDataRecord* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmultitldt(uint16_t handle, int16_t first, int16_t* count,
                                                MultiToolRecord* tools);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrmultitldt(uint16_t handle, int16_t first, int16_t* count,
                                                const MultiToolRecord* tools);

/* ---- Control of the tools ----------------------------------------------------------------------------- */

/* Each item is a parameter of the controller, or two. */
typedef struct {
    uint16_t items;       /* bit 0: item1, to bit 4: item5. Reads set all, writes take these */
    int16_t item1, item2; /* 16265 and 16266: up to 9999 */
    int16_t reserved;
    int32_t item3;    /* 16267: up to 99999999 */
    int32_t item4;    /* 1260 of the axis for the tools: up to 999999999; without one 0, and never written */
    int32_t item5[2]; /* 16269 and 16270, always written together: up to 999999999 */
    int8_t decimals;  /* of item4 */
    uint8_t reserved2[21];
} ToolCtlData;

/* Writes go item by item. One that is refused answers RC_DATA with its number as the detail error; those
 * before it are written. While the controller locks its parameters (cnc_svr_protcancel), the first one is
 * refused, and reads answer RC_DATA, too. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtlctldata(uint16_t handle, ToolCtlData* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtlctldata(uint16_t handle, const ToolCtlData* data);

/* ---- Single items ------------------------------------------------------------------------------------- */

/* Items of 16 bits or less are read into `word` alone: clear `value` before. Of the items 10 and 22, only
 * its lower 8 bits count. */
typedef union {
    int32_t value;
    uint16_t word;
} PunchToolValue;

/* `number` is that of a tool, 5000 more than that of a multi-tool, or 0 for the control of the tools.
 * `item` is the place of the item in this order, from 0 on:
 * - control: 1, 2, 3, 4, 5. Item 3 can be cut to 16 bits: use cnc_rdtlctldata and cnc_wrtlctldata for it
 * - tools: 1, 6, 2, 3, 4, 5, 7, 10, 11, 12, 13, 9, 8
 * - multi-tools: 17, 9, 21, 22, 23, 24, 25, 8, 20
 * RC_ATTRIBUTE for an item that the controller lacks. */
typedef struct {
    uint16_t number;
    uint16_t item;
    PunchToolValue first;
    int32_t second;   /* only item 5 of the control has two values */
    int16_t decimals; /* writes need them, too. -1: the stored value is out of range */
    uint16_t reserved;
} PunchToolItem;

KALEP_EXPORT int16_t KALEP_CALL cnc_rd1punchtl_ex(uint16_t handle, PunchToolItem* item);

/* Writes an item. `form` is PUNCH_WORD for the items 1 and 2 of the control, and for the items 1 and 6 of
 * tools when cnc_rdtoolinfo tells a size of 2 for them. It is PUNCH_TWO_VALUES for item 5 of the control,
 * else PUNCH_VALUE. RC_LENGTH refuses only some wrong forms: as a word, 70000 arrives as 4464. */
enum { PUNCH_WORD = 10, PUNCH_VALUE = 12, PUNCH_TWO_VALUES = 16 };
KALEP_EXPORT int16_t KALEP_CALL cnc_wrpunchtl_ex(uint16_t handle, int16_t form, const PunchToolItem* item);

/* Reads from the tool that the controller knows by a key; RC_NUMBER for a key that it doesn't know. Item 0 is
 * the tool's `number`, a `word`; the others are as above. */
typedef struct {
    uint32_t key;
    uint16_t item;
    uint16_t reserved;
    PunchToolValue first;
    int32_t second;
    int16_t decimals;
    uint16_t reserved2;
} PunchToolItem2;

KALEP_EXPORT int16_t KALEP_CALL cnc_rd2punchtl_ex(uint16_t handle, PunchToolItem2* item);

/* ---- Zones -------------------------------------------------------------------------------------------- */

/* Counted from 1, there are 4 safety zones, or 8 with bit 4 of parameter 16503, and 12 tool zones, or 16 with
 * bit 5. `count` is how many are wanted, then how many were read or written: 0, with RC_NUMBER or RC_LENGTH,
 * when one of them doesn't exist. When a value can't be written, the detail errors are its place in the zone,
 * from 1 on, and the number of the zone.
 *
 * Values have the decimal places and the unit of their parameters (between 16505 and 16558, and between
 * 16930 and 16953). cnc_rdparam tells the places; params.h says how to find the unit. Both can change: look
 * before each write.
 *
 * With this library option (cnc_setlibopt), calls use the controller's own tables of zones instead. What the
 * values mean there, with their unit and decimal places, is up to the controller. cnc_rdtoolzone and the
 * selection of a zone keep to the parameters: don't write back what cnc_rdtoolzone tells then. */
enum { LIBOPT_ZONE_DIRECT = 22 };

/* The first two values are a zone's lower and upper limit. While bit 0 of parameter 16500 is 1, they are
 * its width and its centre: look at that before each write, too. The limits of zone 1 are the parameters
 * 16506 and 16505, its third value is 16507. The zones 2 to 4 follow, and 5 to 8 from 16930 on in the same
 * order. The widths are 16540 to 16543, and 16950 to 16953. A write that fails can leave one limit old and
 * the other new: mend the cause, then write both. */
typedef struct {
    uint16_t flags; /* bit 0: values[0], and so on. Reads set all, writes take these */
    uint16_t reserved;
    int32_t values[3];
} SafetyZone;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdsafetyzone(uint16_t handle, int16_t first, uint16_t* count,
                                                 SafetyZone* zones);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrsafetyzone(uint16_t handle, int16_t first, uint16_t* count,
                                                 const SafetyZone* zones);

typedef struct {
    uint16_t flags; /* as above */
    uint16_t reserved;
    int32_t values[2]; /* of zone 1, parameters 16517 and 16518; not below 0 */
} ToolZone;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdtoolzone(uint16_t handle, int16_t first, uint16_t* count,
                                               ToolZone* zones);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtoolzone(uint16_t handle, int16_t first, uint16_t* count,
                                               const ToolZone* zones);

/* The safety zone that is selected (parameter 16534): 0 for none, 0xFFFF when the controller names one that
 * doesn't exist. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsetzone(uint16_t handle, uint16_t* zone);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrsetzone(uint16_t handle, int16_t zone);

typedef struct {
    int16_t zone; /* from 1 on */
    uint16_t reserved;
    int32_t values[2]; /* those of its ToolZone */
} ActiveToolZone;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdacttlzone(uint16_t handle, ActiveToolZone* zone);

/* ---- The U/V active point ----------------------------------------------------------------------------- */

typedef struct {
    char path[248];   /* of the program */
    uint32_t pointer; /* to its block, as cnc_pdf_rdactpt tells it */
    uint32_t words[2];
} UvActivePoint;

/* Any machine may have it. RC_CNC_CODE_9 where it is off: bit 3 of parameter 15645 must be 1 (on paths with
 * the punch function, bit 6 of 16202), and bit 1 of 13104 must be 0. RC_MODE in mode 10 of cnc_statinfo. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rduvactpt2(uint16_t handle, UvActivePoint* point);

#endif
