/*
 * What the blocks of a program command: the G codes that are in force, the values of all other addresses, and
 * the compensations that they switch on.
 *
 * Everything here speaks of the handle's path (cnc_setpath). While its program runs, a call can mix values
 * of two blocks. The tool in the spindle need not be the one that T commands.
 */
#ifndef KALEP_MODAL_H
#define KALEP_MODAL_H

#include <kalep/types.h>

/* ---- Modal data --------------------------------------------------------------------------------------- */

typedef struct {
    int32_t value;
    uint8_t flags;   /* bits 0 to 3: digits; for M, S, T and B those of parameters 3030 to 3033 */
    int8_t decimals; /* decimal places; -1 means tens, of values with more than 9 digits */
    uint8_t reserved[2];
} ModalValue;

typedef struct {
    int16_t type; /* what was asked for */
    int16_t block;
    union {
        uint8_t gcodes[25]; /* bits 0 to 6: the code, counted within its group; 7: a flag of the controller */
        ModalValue values[27];
    } data;
} ModalRecord;

/* What the current block (0) commands, or one of the two that follow (1, 2). `type`:
 *
 *   -1, -5      the G codes of groups 0 to 20, or 0 to 24
 *   0 to 24     the G code of one group
 *   -4, 300     the G code that holds in this block only
 *   -2          the values of all letters, in the order of the next line
 *   100 to 126  one of B D E F H L M S T R P Q A C I J K N O U V W X Y Z, the second and the third M code
 *   -3          the values of all axes, of paths with up to 8 axes
 *   200 to 207  the value of one axis
 *
 * A single one stands in gcodes[0] or values[0]. What the controller doesn't have is 0, and such a letter
 * has no `flags`. What stays in force from an earlier block, such as H or D, can read so, too: look at type
 * -2 of cnc_rdcommand as well. With -2, M, S and T can be 0 here although 106 to 108 tell them. cnc_rdgcode
 * names G codes.
 *
 * Read axes with -3 or 200 to 207. By their letters, Z1000 is 1000 even where it means 1.000 (see
 * cnc_rdcommand). An axis without bit 7 in `flags` has no value. The others have as many decimal places as
 * cnc_getfigure tells with library option 11, whatever `decimals` is. Values with more than 9 digits look
 * smaller than they are: cnc_rdcommand64 tells them whole. */
KALEP_EXPORT int16_t KALEP_CALL cnc_modal(uint16_t handle, int16_t type, int16_t block, ModalRecord* modal);

/* The same for the program that is edited in the background. Type -5 is -1 there. */
KALEP_EXPORT int16_t KALEP_CALL cnc_modal_bg(uint16_t handle, int16_t type, int16_t block,
                                             ModalRecord* modal);

/* A number of the current block. `type`:
 *
 *   0           the main program
 *   1, 2        the addresses O and N
 *   200 to 249  bits 0 to 6: the G code of one group, counted within it; 16: a flag
 *   300 to 303  the same for G codes that hold in this block only */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmodalval(uint16_t handle, int16_t type, int32_t* value);

/* ---- G codes and commanded values --------------------------------------------------------------------- */

/* Here `block` is 1 for the current one and 2 for the next (cnc_modal: 0 and 1). `count` is the room, then
 * the records written: at most 50 G codes, and 20 values or one for each axis. The rest is left out. */

typedef struct {
    int16_t group; /* from 100 on: of G codes that hold in this block only */
    int16_t flags;
    char code[8]; /* G01, G05.1 */
} GCodeRecord;

/* The G code of a group (`type` 0 to 103), or of all groups from 0 on (-1) or from 100 on (-2). */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgcode(uint16_t handle, int16_t type, int16_t block, int16_t* count,
                                            GCodeRecord* codes);

/* The same, but with -1, codes[n] is group n. Missing groups are no failure: their text is empty. Only for
 * a single one from 100 on, `count` is 0 instead. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgcodem(uint16_t handle, int16_t type, int16_t block, int16_t* count,
                                             GCodeRecord* codes);

typedef struct {
    uint8_t letter;
    uint8_t number; /* of the M code in its block, the second letter of the address, or the axis from 1 on */
    uint16_t flags; /* as the controller has them */
    int32_t value;
    int32_t decimals; /* the number is value / 10^decimals, also in the next record */
} CommandRecord;

typedef struct {
    uint8_t letter;
    uint8_t number; /* as above, but 6 and 7 for some that have 2 and 3 there */
    uint16_t flags;
    int32_t decimals;
    double value;
} Command64Record;

/* The values of addresses. `type`:
 *
 *   -1          all of the block, and maybe some that it doesn't command
 *   0 to 25     the letter A to Z; 26 to 29 the second to the fifth M code, 30 the address with two letters;
 *               RC_NUMBER when there is none, or RC_OK and the value 0: that need not be an M0
 *   -2          those that stay in force; with -1, they can be 0 or missing
 *   100 to 130  one of those, counted like 0 to 30; `count` is 0 when there is none
 *   -3          the axes that are commanded
 *   200 ...     one axis, from the first one on; `count` is 0 when it isn't commanded
 *
 * Axes can have values in units of their last decimal place, whatever `decimals` tells: 1000 is 1.000 where
 * it has three. This is so while bit 0 of parameter 3401 and bit 4 of `flags` are 0. Other lengths, such as
 * R1000, can be so, too: compare them with the controller's screen. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcommand(uint16_t handle, int16_t type, int16_t block, int16_t* count,
                                              CommandRecord* values);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcommand64(uint16_t handle, int16_t type, int16_t block, int16_t* count,
                                                Command64Record* values);

/* The repeat count, and the value of the address L, 0 without one. Without a count, both are -1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrepeatval(uint16_t handle, int32_t* count);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdrepeatval_ext(uint16_t handle, int32_t* count, int32_t* value);

/* Which blocks have been prepared: prepared[1] is for the current one, prepared[2] for the next. Until a
 * block is prepared, the functions above tell the G codes of the one before it. */
typedef struct {
    uint16_t prepared[3]; /* [0] is always 1 */
} BlockStatusRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_block_status(uint16_t handle, BlockStatusRecord* status);

/* Two words of the next block. RC_BUSY: the controller never tells them, don't try again. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdhdnxt(uint16_t handle, int32_t* first, int32_t* second);

/* The values of the active canned cycle. RC_MODE while there is none. */
typedef struct {
    struct {
        double value;
        int32_t word;
        int32_t reserved;
    } entries[4];
} CannedCycleRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_cannedcycle(uint16_t handle, CannedCycleRecord* cycle);

/* The number of the coordinate system, as the controller counts them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcoordnum(uint16_t handle, int16_t* number);

/* ---- Compensations and coordinate systems ------------------------------------------------------------- */

/* What the words and values mean is up to the controller. RC_NO_OPTION where it lacks the function. */

/* Cutter radius offset. */
typedef struct {
    int16_t words[3];
    int32_t values[2];
} RadiusOffsetRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdradofs(uint16_t handle, RadiusOffsetRecord* offset);

/* Canned cycle. */
typedef struct {
    int16_t words[4];
    int32_t values[8];
} FixedCycleRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdfixcycle(uint16_t handle, FixedCycleRecord* cycle);

/* Rotation of the coordinate system. */
typedef struct {
    int16_t words[3];
    int32_t values[3];
} CoordRotationRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdcdrotate(uint16_t handle, CoordRotationRecord* rotation);

/* Three-dimensional conversion of the coordinate system. */
typedef struct {
    int16_t words[5];
    int32_t values[14];
} ThreeDConversionRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rd3dcdcnv(uint16_t handle, ThreeDConversionRecord* conversion);

/* Three-dimensional tool offset. */
typedef struct {
    int16_t words[4];
    int32_t values[3];
} ThreeDToolOffsetRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rd3dtofs(uint16_t handle, ThreeDToolOffsetRecord* offset);

/* The next three write max_axes values (cnc_sysinfo), or 8 with LIBOPT_AXIS_LIMIT_8: 0 for axes that the path
 * doesn't have. */

/* Tool length offset. */
typedef struct {
    int16_t word;
    int32_t values[96];
} LengthOffsetRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdlenofs(uint16_t handle, LengthOffsetRecord* offset);

/* Mirror image. */
typedef struct {
    int16_t word;
    uint32_t axes; /* a bit for each of the first 32 */
    int32_t values[96];
} MirrorImageRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdmirimage(uint16_t handle, MirrorImageRecord* mirror);

/* Scaling. */
typedef struct {
    int16_t word;
    int32_t values[192]; /* max_axes first values, or 8, then as many second ones */
} ScalingRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdscaling(uint16_t handle, ScalingRecord* scaling);

/* ---- The tilted working plane -------------------------------------------------------------------------- */

/* Its feature coordinates, of kind 0 or 1. What they mean is up to the controller. RC_REJECTED while it has
 * none. */
typedef struct {
    uint32_t values[3];
    uint16_t words[3][3]; /* the same for both kinds */
} TwpFeatureRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_twp_rdfcoord(uint16_t handle, int32_t kind, TwpFeatureRecord* feature);

/* The matrix of a plane, which is described in one of five formats, 0 to 4. What the values and items mean is
 * up to the controller. `items` are numbers of 32 bits, but begin with two of 16 bits in format 1, with seven
 * doubles in format 2, and with three doubles in format 3. */
typedef struct {
    double values[6]; /* not used in format 3 */
    uint8_t items[96];
} TwpPlaneRecord;
KALEP_EXPORT int16_t KALEP_CALL cnc_twp_rdfmt_mtrx(uint16_t handle, int16_t format,
                                                   const TwpPlaneRecord* plane,
                                                   double* matrix); /* 12 values */

#endif
