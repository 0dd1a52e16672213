/*
 * The controller's screens, and the program that shows them. With pmc_signals.h:
 *
 *     PmcladTarget target = {1, 0, {{PMC_X, 0, 7}}};
 *     PmcladMessage message = {"The door is open", 1, 0, 0};
 *     cnc_vdfstatchg(handle, DISPLAY_SHOW, screen, SW_SHOW, 10); // waits up to 10 seconds for the program
 *     cnc_pmclad_screen(handle, PMCLAD_ADDRESS, &target, &message); // goes to X0.7 in the ladder
 */
#ifndef KALEP_SCREENS_H
#define KALEP_SCREENS_H

#include <kalep/types.h>

/* ---- What is shown ------------------------------------------------------------------------------------ */

/* Selects a screen by its number; 3075 is the ladder screen. */
KALEP_EXPORT int16_t KALEP_CALL cnc_setcurscrn(uint16_t handle, int16_t screen);

/* The display mode, in codes of the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getdspmode(uint16_t handle, uint16_t* mode);

/* Start and stop NC commands, whatever the controller means by that. Freeing the handle doesn't stop them. */
KALEP_EXPORT int16_t KALEP_CALL cnc_startnccmd(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_stopnccmd(uint16_t handle);

/* Tell the controller 8 bytes about the current screen, and a value. What they mean is up to it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_panx_setcurscrninfo(uint16_t handle, const uint8_t* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_panx_stopgetofsnumfromvdf(uint16_t handle, int16_t value);

/* ---- The program that shows the screens ---------------------------------------------------------------- */

/* It runs beside the simulator and has a window of its own. RC_NOT_AVAILABLE when it isn't found, or doesn't
 * do what it is told within 5 seconds. Where its window is part of one of yours, call from another thread
 * than that of your window, which may be needed for the answer. */

enum {
    DISPLAY_CLOSE = 0,
    DISPLAY_SHOW = 1, /* selects `screen` and shows the window; `show` is a command of ShowWindow */
    DISPLAY_STATE = 2 /* leaves it to the program what it does with `show` */
};

/* Closes or shows the window. Waits up to `seconds` for a program that is about to start. RC_OK doesn't mean
 * that the window can be seen: one that hangs is shown later. */
KALEP_EXPORT int16_t KALEP_CALL cnc_vdfstatchg(uint16_t handle, int16_t mode, int16_t screen, int32_t show,
                                               uint32_t seconds);

/* Sends a message that only the program understands; `value` is at most 16383. With `mode` 1 and 2 it goes to
 * the program-control service, when that runs; 2 is RC_ATTRIBUTE where the window doesn't take it. Waits up
 * to 3 seconds for the program. */
KALEP_EXPORT int16_t KALEP_CALL cnc_vdfmnghwnd(uint16_t handle, int16_t mode, uint32_t word, uint32_t value);

/* The file for the output of BPRNT and DPRNT: make room for 260 bytes. RC_NOT_AVAILABLE while there is
 * none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getprntname(uint16_t handle, char* name);

/* ---- The ladder screen -------------------------------------------------------------------------------- */

/* A place in a ladder program. */
typedef struct {
    int32_t pmc;     /* 1 to 5, or 9 for a safety PMC */
    int32_t program; /* its number, or 0 to -4: what the screen calls G, L1, L2, L3 and C */
    union {
        struct {
            int32_t area;        /* PMC_G and the others (pmc_signals.h) */
            int32_t byte_number; /* from 0 on */
            int32_t bit;         /* 0 to 7; others: the whole byte */
        } address;
        const char* text; /* printable ASCII, of which 128 characters count */
    } search;
} PmcladTarget;

typedef struct {
    const char* text;   /* or null. About 235 characters find room, the others are left out */
    int32_t ln, cl, bg; /* as the screen names them: ln 1 to 8, cl and bg 0 to 15 */
} PmcladMessage;

enum {
    PMCLAD_MESSAGE = 0, /* shows the message only */
    PMCLAD_ADDRESS = 1, /* also goes to where the target's address is used, */
    PMCLAD_TEXT = 2     /* or to its text */
};

/* Shows the ladder screen. The message may be null, and in mode 0 the target, too. RC_DATA: the detail error
 * (cnc_getdtailerr) is 1 for a wrong mode, 2 without a target, 3 for its PMC, 4 its program, 5 its area, 6
 * its byte number, 7 its text; 8 for `ln`, 9 for `cl` or `bg`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pmclad_screen(uint16_t handle, int32_t mode, const PmcladTarget* target,
                                                  const PmcladMessage* message);

/* ---- Dynamic graphics --------------------------------------------------------------------------------- */

/* RC_NO_OPTION where the controller has none. They have paths of their own, whichever the handle has. */

/* Start and stop the writing of graphic commands, which goes on when the handle is freed. */
KALEP_EXPORT int16_t KALEP_CALL cnc_startdyngrph(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_stopdyngrph(uint16_t handle);

/* Takes graphic commands out of the controller's buffer: let only one handle read them. `count` is the bytes
 * wanted, then those that were there, maybe 0. RC_LENGTH: the buffer never has so many, ask for fewer. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdgrphcmd(uint16_t handle, int16_t* count, uint8_t* commands);

/* Six words about the position, in 24 bytes: `length`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdactpos_w(uint16_t handle, uint16_t length, uint32_t* words);

/* Copies data of a kind, 1 to 6, between the path whose position cnc_rdactpos_w tells and the one that draws;
 * which way is up to the controller. To find the two, try all pairs from 1 to 16 with `kind` 0, which copies
 * nothing: RC_ATTRIBUTE for the right one, RC_DATA for others. */
KALEP_EXPORT int16_t KALEP_CALL cnc_data_copy(uint16_t handle, uint16_t position_path, uint16_t graphics_path,
                                              uint16_t kind);

#endif
