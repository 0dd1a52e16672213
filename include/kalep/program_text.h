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

/* ---- The MDI program ---------------------------------------------------------------------------------- */

/* ---- Searching ---------------------------------------------------------------------------------------- */

#endif
